#include "kernel/picking/ZelPickOptions.h"

#include "kernel/picking/ZelEPickingAlgo.h"
#include "kernel/settings/ZelVisualizationSettings.h"

void ZelPickOptions::GetSimplePickWindowSize(int& pixels) { pixels = ZelGetPickingWindowSize(); }

ZelVizPickOptions::ZelVizPickOptions() = default;
ZelVizPickOptions::ZelVizPickOptions(const ZelVizPickOptions&) : ZelPickOptions() {}
ZelVizPickOptions::~ZelVizPickOptions() = default;

ZelVizPickOptions& ZelVizPickOptions::operator=(const ZelVizPickOptions& other)
{
    if (this != &other) m_algorithm.reset();
    return *this;
}

void ZelVizPickOptions::SetPickingAlgo(ZelEPickingAlgo* algorithm)
{
    if (algorithm && algorithm != m_algorithm.get()) m_algorithm.reset(algorithm);
}
