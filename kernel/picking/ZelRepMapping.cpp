/*
 * Aims a small parallel view at each surface of the mapped scene in turn and picks what the
 * reference scene shows there. DoMapping puts the reference into the view, Map walks the mapped
 * bags and gathers their matrices, MapLeaf finds the surfaces of a leaf, and Pick aims, picks and
 * notes the result. The view and the support are made once and shared by all picks, so each pick
 * sets the view anew before it draws. The results stay until the next mapping or the end of the
 * object.
 */
#include "kernel/picking/ZelRepMapping.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelTubeRep.h"
#include "kernel/reps/ZelVizVertexBufferRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <cmath>

namespace {
constexpr float size = 300, zone = 1;
}

ZelRepMapping::ZelRepMapping()
    : m_viewpoint(ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint)),
      m_support(ZelRef<ZelSupport>::Take(new ZelSupport(size, size, nullptr)))
{
    // In a parallel view the depth grows evenly between the clipping planes, and the near plane
    // may lie behind the origin. Pick needs both.
    m_viewpoint->SetProjectionType(ZelParallel);
    constexpr int fixedDistances = 3;
    m_viewpoint->SetClippingMode(fixedDistances);
}

ZelRepMapping::~ZelRepMapping() { Empty(); }

// The index lists hold pointers to ints that Pick has made with new, so each is deleted before its
// list is emptied.
void ZelRepMapping::Empty()
{
    m_hitReps.Empty();
    m_mappedReps.Empty();
    for (list<int>* indices : {&m_hitIndices, &m_mappedIndices}) {
        for (int i = 0; i < indices->Count(); ++i) delete (*indices)[i];
        indices->Empty();
    }
}

// Hands out the object's own lists, not copies: the caller must not delete them, and the next
// DoMapping empties them. A null argument is passed over.
int ZelRepMapping::GetMapping(const list<ZelRep>** hitReps, const list<int>** hitIndices,
                              const list<ZelRep>** mappedReps, const list<int>** mappedIndices) const
{
    if (hitReps) *hitReps = &m_hitReps;
    if (hitIndices) *hitIndices = &m_hitIndices;
    if (mappedReps) *mappedReps = &m_mappedReps;
    if (mappedIndices) *mappedIndices = &m_mappedIndices;
    return 0;
}

HRESULT ZelRepMapping::DoMapping(Zel3DBagRep* reference, Zel3DBagRep* mapped)
{
    // Checked before Empty, so a call that fails leaves the former results as they are.
    if (!reference || !mapped) return E_FAIL;
    Empty();
    // Only the reference is put into the view, so a surface of the mapped scene does not find
    // itself.
    m_viewpoint->AddRep(reference);
    Map(*mapped, {});
    m_viewpoint->RemoveRep(reference);
    return S_OK;
}

void ZelRepMapping::Map(Zel3DBagRep& bag, const Zel4x4Matrix& above)
{
    const Zel4x4Matrix* const own = bag.GetMatrix();
    // A bag without a matrix hands on the one from above unchanged.
    const Zel4x4Matrix toScene = own ? *own * above : above;
    const list<ZelRep>& children = *bag.GetChildren();
    for (int i = 0; i < children.Count(); ++i) {
        ZelRep* const child = children[i];
        if (child && child->IsAKindOf(Zel3DBagRep::MetaObject()))
            Map(static_cast<Zel3DBagRep&>(*child), toScene);
        else if (child)
            MapLeaf(*child, toScene);
    }
}

// Solids are asked face by face. A tube counts as a whole, so its first level stands for it and
// the index is -1. A custom rep stops at its first primitive that finds something; it gives no
// sag, and 0 makes Pick use its own. A primitive of another kind becomes null in the cast, which
// Pick turns down.
void ZelRepMapping::MapLeaf(ZelRep& rep, const Zel4x4Matrix& toScene)
{
    if (auto* const solid = dynamic_cast<ZelSurfacicRep*>(&rep)) {
        for (int i = 0; i < solid->GeomNumberOfFaces(); ++i)
            Pick(rep, i, solid->GeomFace(i), solid->GetGeomSag(), toScene);
    } else if (auto* const tube = dynamic_cast<ZelTubeRep*>(&rep)) {
        if (tube->GetLevelCount() > 0)
            Pick(rep, -1, dynamic_cast<Zel3DBoundingGP*>(tube->GetLevel(0)), *tube->GetSags(), toScene);
    } else if (auto* const custom = dynamic_cast<Zel3DCustomRep*>(&rep)) {
        for (int i = 0; i < custom->GetGPSize(); ++i)
            if (Pick(rep, i, dynamic_cast<Zel3DBoundingGP*>(custom->GetGP(i)), 0, toScene)) return;
    }
}

bool ZelRepMapping::Pick(ZelRep& rep, int index, Zel3DBoundingGP* surface, float sag, const Zel4x4Matrix& toScene)
{
    if (!surface) return false;
    const zel::Mesh mesh(*surface);
    ZelMathPointf a, b, c;
    bool hasTriangle = false;
    mesh.ForEachTriangle([&](unsigned int p, unsigned int q, unsigned int r) {
        // Only the first triangle is taken; for the later ones the flag is already set.
        if (std::exchange(hasTriangle, true)) return;
        a = toScene * mesh.Point(p);
        b = toScene * mesh.Point(q);
        c = toScene * mesh.Point(r);
    });
    if (!hasTriangle) return false;

    constexpr float unknownSag = 0.2f;
    // The sag is a length of the model, so the scaling brings it into the scene. With a sag of 0.1
    // and a scaling of 2 the reach is 0.6; with an unknown sag it is 1.2.
    const float reach = 3 * (sag > 0 ? sag : unknownSag) * toScene.scaling;
    const ZelMathPointf middle = 1 / 3.f * (a + b + c);
    m_viewpoint->Set(middle, ZelMathDirectionf((b - a) ^ (c - a)), ZelMathDirectionf(b - a));
    // The planes lie equally far before and behind the triangle, which puts it at depth 0.5. With
    // a reach of 0.6, something 0.3 behind it has depth 0.75.
    m_viewpoint->SetClippingValue(-reach, reach);
    m_viewpoint->SetFocus(reach);

    ZelPickPathList found;
    ZelPickingRender render(*m_support, size / 2, size / 2, zone, zone, found);
    // Without edges the pick finds faces, whose numbers TakeColor looks up.
    render.SetViewModeWord(render.GetViewModeWord() & ~unsigned(ZelViewEdges));
    list<ZelViewpoint> viewpoints;
    viewpoints.Append(m_viewpoint.Get());
    m_support->DrawWithRender(render, viewpoints);

    const ZelPickPath* nearest = nullptr; // to the surface, which lies half-way
    const auto distance = [](const ZelPickPath& path) { return std::abs(path.GetDeep() - 0.5f); };
    // The list gives null past its end, which ends the loop. Hits before and behind the surface
    // count alike, and of two equally near ones the first stays.
    for (int i = 0; const ZelPickPath* path = found.GetPickPathList()[i]; ++i)
        if (!nearest || distance(*path) < distance(*nearest)) nearest = path;
    ZelRep* const hit = nearest ? (*nearest)[nearest->Size() - 1] : nullptr;
    if (!hit) return false;

    const int hitIndex = nearest->GetCurrentSubElement();
    // The four lists grow together or not at all, so one position means the same hit in each.
    m_hitReps.Append(hit);
    m_hitIndices.Append(new int(hitIndex));
    m_mappedReps.Append(&rep);
    m_mappedIndices.Append(new int(index));
    if (m_mapsColors) TakeColor(*hit, hitIndex, rep, index);
    return true;
}

void ZelRepMapping::TakeColor(ZelRep& from, int fromIndex, ZelRep& to, int toIndex) const
{
    // The attributes of the whole rep serve for kinds that have none for each element; the
    // branches below replace them by those of the element, or give up without a change.
    ZelGraphicAttributeSet source = from.GetGraphicAttributes();
    if (auto* const solid = dynamic_cast<ZelSurfacicRep*>(&from)) {
        const ZelGraphicAttributeSet* const face = solid->GeomFaceAttribut(fromIndex);
        if (!face) return;
        source = *face;
    } else if (auto* const custom = dynamic_cast<Zel3DCustomRep*>(&from)) {
        if (fromIndex < 0 || fromIndex >= custom->GetGPSize()) return;
        source = *custom->GetAttribut(fromIndex);
    } else if (auto* const buffered = dynamic_cast<ZelVizVertexBufferRep*>(&from)) {
        ZelVizPrimitiveSet* const faces = buffered->FindPrimitiveSet(ZelGeomFaces);
        const ZelGraphicAttributeSet* const face =
            faces && fromIndex >= 0 ? faces->GetGraphicAttributeSet(unsigned(fromIndex)) : nullptr;
        if (!face) return;
        source = *face;
    }

    // The target's attributes are read, given the new colour and written back, so the others stay.
    // Outside a solid the whole rep is coloured and the index plays no part.
    if (auto* const solid = dynamic_cast<ZelSurfacicRep*>(&to)) {
        ZelGraphicAttributeSet face;
        if (solid->GetGeomFaceAttribut(toIndex, face) < 0) return;
        face.SetColorOf(source);
        solid->SetGeomFaceAttribut(toIndex, face);
    } else {
        ZelGraphicAttributeSet own = to.GetGraphicAttributes();
        own.SetColorOf(source);
        to.SetGraphicAttributes(own);
    }
}
