#pragma once

#include "kernel/reps/ZelRep.h"

// How much of file-backed reps is shown to this thread, as long as the scope lives.
class ZelSemanticLevelScope {
public:
    static constexpr ZelVizSemanticLevel OutsideOnly = -1, Everything = 6;

    explicit ZelSemanticLevelScope(ZelVizSemanticLevel level) : m_former(ZelRep::GetSemanticLevel())
    {
        ZelRep::SetSemanticLevel(level);
    }
    ~ZelSemanticLevelScope() { ZelRep::SetSemanticLevel(m_former); }
    ZelSemanticLevelScope(const ZelSemanticLevelScope&) = delete;
    ZelSemanticLevelScope& operator=(const ZelSemanticLevelScope&) = delete;

private:
    const ZelVizSemanticLevel m_former;
};
