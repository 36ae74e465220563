#include "kernel/hiddenlines/ZelVisHLR3DGPCountRender.h"

#include "kernel/reps/Zel3DRep.h"

void ZelVisHLR3DGPCountRender::Draw(Zel3DRep& rep)
{
    m_surfaces = 0;
    rep.Draw(*this, 1);
}
