#include "kernel/render/Zel3DBoundingElementRender.h"

#include "kernel/reps/Zel3DRep.h"

#include <utility>

int Zel3DBoundingElementRender::DrawRepresentation(ZelRep& rep, int inside, void*& cookie)
{
    if (rep.GetChildren()) m_seenAround.push_back(std::exchange(m_isSeen, false));
    return ZelCullingRender::DrawRepresentation(rep, inside, cookie);
}

int Zel3DBoundingElementRender::EndDrawRepresentation(ZelRep& rep, void*& cookie)
{
    const bool isAssembly = rep.GetChildren() != nullptr;
    if (m_isSeen && (isAssembly || m_seenAround.empty()) && rep.IsA3DRep()) {
        m_sphere += InScene(static_cast<Zel3DRep&>(rep).GetBoundingElement());
        m_isSeen = false;
    }
    if (isAssembly) {
        m_isSeen = m_seenAround.back();
        m_seenAround.pop_back();
    }
    return ZelCullingRender::EndDrawRepresentation(rep, cookie);
}
