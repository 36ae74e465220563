#include "kernel/render/Zel3DBoundingElementRender.h"

#include "kernel/reps/Zel3DRep.h"

#include <utility>

int Zel3DBoundingElementRender::FilterRepresentation(ZelRep& rep)
{
    m_isFiltered = ZelCullingRender::FilterRepresentation(rep);
    return m_isFiltered;
}

int Zel3DBoundingElementRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    m_isFiltered = false;
    const int answer = ZelCullingRender::DrawRepresentation(rep, inside, cookie);
    if (!m_assemblies.empty() && rep.IsA3DRep()) {
        Assembly& assembly = m_assemblies.back();
        assembly.isFiltered |= m_isFiltered;
        if (!m_isFiltered) assembly.shown += InScene(static_cast<Zel3DRep&>(rep).GetBoundingElement());
    }
    if (rep.GetChildren()) m_assemblies.push_back({std::exchange(m_isSeen, false)});
    return answer;
}

int Zel3DBoundingElementRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    const bool isAssembly = rep.GetChildren() != nullptr;
    if (m_isSeen && (isAssembly || m_assemblies.empty()) && rep.IsA3DRep()) {
        const bool isFiltered = isAssembly && m_assemblies.back().isFiltered;
        m_sphere += isFiltered ? m_assemblies.back().shown : InScene(static_cast<Zel3DRep&>(rep).GetBoundingElement());
        m_isSeen = false;
    }
    if (isAssembly) {
        m_isSeen = m_assemblies.back().isSeenAround;
        m_assemblies.pop_back();
    }
    return ZelCullingRender::EndDrawRepresentation(rep, cookie);
}
