/*
 * Makes a scene ready for writing by bringing in the solids behind its proxies and noting which
 * are lost. The caller has to ask WouldLoseSolids() before it writes, and must write GetRep(),
 * since the root itself may have been exchanged.
 */
#include "kernel/streaming/WholeScene.h"

#include "kernel/reps/ZelLightSolids.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/streaming/ZelIWQSErrorReporter.h"
#include "kernel/streaming/ZelWqsNames.h"
#include "platform/storage/ZelStorage.h"

#include <cstdio>

using namespace zel;

WholeScene::WholeScene(ZelRep& rep, const std::string& target) : m_rep(&rep)
{
    SourceFile::Keep(target); // the solids may be in there, whatever its name was when they were read
    MissingSolids missing = ZelBringInSolids(rep);
    // A root proxy is replaced by pointing m_rep at the solid that m_solid owns.
    if (auto* proxy = dynamic_cast<ZelVizSurfacicRepProxy*>(&rep); proxy && proxy->GetFullRepPosition() >= 0) {
        m_solid.reset(ZelReadSolid(*proxy));
        if (m_solid)
            m_rep = m_solid.get();
        else
            ++missing.count, missing.files.push_back(proxy->GetSolidsFile());
    }
    if (missing.count == 0) return;

    m_isWhole = false;
    ZelReportWqsError("ERR_0015");
    for (const auto& file : missing.files) {
        std::fprintf(stderr, "The solids of a light scene can't be read from %s any more\n", file->GetName().c_str());
        // One matching file is enough; an empty target matches none.
        m_wouldLoseSolids |= !target.empty() && file->IsNamed(target);
    }
}

WholeScene::~WholeScene() = default;

std::string ZelGetFileOf(ZelStorage& storage)
{
    tagSTATSTG record;
    if (storage.Stat(record, 0) < 0) return {};
    // Stat with 0 also returns the name, which the caller must free.
    const std::unique_ptr<unsigned short[]> units(record.name);
    const std::unique_ptr<char[]> name(units ? ConvertUnicodeToCharPtr(units.get()) : nullptr);
    return name ? name.get() : "";
}
