#pragma once

#include "kernel/reps/ZelRep.h"

namespace zel {
// How much of file-backed reps is shown to this thread, as long as the scope lives.
class SemanticLevelScope {
public:
    static constexpr ZelVizSemanticLevel OutsideOnly = -1, Everything = 6;

    explicit SemanticLevelScope(ZelVizSemanticLevel level) : m_former(ZelRep::GetSemanticLevel())
    {
        ZelRep::SetSemanticLevel(level);
    }
    ~SemanticLevelScope() { ZelRep::SetSemanticLevel(m_former); }
    SemanticLevelScope(const SemanticLevelScope&) = delete;
    SemanticLevelScope& operator=(const SemanticLevelScope&) = delete;

private:
    const ZelVizSemanticLevel m_former;
};
}
