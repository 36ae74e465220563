#include "kernel/viewpoints/Zel3DViewpoint.h"

#include "kernel/interaction/ZelIndicator.h"
#include "kernel/interaction/ZelTimeStampedEvent.h"
#include "kernel/reps/ZelSorted3DBagRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewpoints/ViewpointBag.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/framework/ZelEnvironment.h"

#include <utility>

using namespace zel;

struct Zel3DViewpoint::Bags {
    struct Bag : Zel3DBagRep, ViewpointBag {};
    struct SortedBag : ZelSorted3DBagRep, ViewpointBag {};
    Bag main, dialog, furtive;
    SortedBag highlight;
};

namespace {
// Whether copies stay the main viewpoint of the source's viewer.
bool CopiesStayMain()
{
    static const bool stay = ZelGetEnv("ZelVisuIsMain") != nullptr;
    return stay;
}
}

// --- Life and copies ---

Zel3DViewpoint::Zel3DViewpoint()
    : Zel3DViewpoint(ZelMathPointf(), ZelMathDirectionf(-1, -1, -1), ZelMathDirectionf(0, 0, 1), 1, 1000,
                     ZelPerspective, 1)
{
}

Zel3DViewpoint::Zel3DViewpoint(const ZelMathPointf& eye, const ZelMathDirectionf& sight, const ZelMathDirectionf& up,
                               float nearDistance, float farDistance, ZelProjectionType type, float focus)
{
    m_view.eye = eye;
    m_view.sight = sight;
    m_view.up = up;
    m_view.projectionDirection = sight;
    m_view.nearDistance = m_view.minimumNear = m_view.clippingNear = nearDistance;
    m_view.farDistance = m_view.clippingFar = farDistance;
    m_view.type = type;
    m_view.focus = focus;
    m_view.gravityMode = ZelViewpointGravityMode(ZelGetGravity());
    const int axis = ZelGetGravityAxis();
    m_view.gravity = ZelMathDirectionf(axis == 1, axis == 2, axis != 1 && axis != 2);
    MakeBags();
    SetViewport(new Zel3DViewport);
    m_view.Orthogonalize();
}

Zel3DViewpoint::Zel3DViewpoint(const Zel3DViewpoint& other)
    : ZelViewpoint(other), m_view(other.m_view), m_main(CopiesStayMain() ? other.m_main : 0)
{
    if (other.m_left) m_left = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*other.m_left));
    if (other.m_right) m_right = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*other.m_right));
    MakeBags();
}

Zel3DViewpoint::Zel3DViewpoint(const Zel3DViewpoint& source, Frozen)
    : m_view(source.m_view), m_bags(source.m_bags), m_left(source.m_left), m_right(source.m_right),
      m_main(source.m_main), m_frozen(true)
{
    Freeze(source);
}

Zel3DViewpoint& Zel3DViewpoint::operator=(const Zel3DViewpoint& other)
{
    if (this == &other) return *this;
    const auto alive = Arrive();
    m_view = other.m_view;
    m_stretchFactor = other.m_stretchFactor;
    const ZelRef<Zel3DViewpoint> former[] = {m_left, m_right}; // the other one may be one of them
    m_left = other.m_left ? ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*other.m_left)) : ZelRef<Zel3DViewpoint>();
    m_right =
        other.m_right ? ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint(*other.m_right)) : ZelRef<Zel3DViewpoint>();
    if (CopiesStayMain()) m_main = other.m_main;
    ZelViewpoint::operator=(other);
    return *this;
}

Zel3DViewpoint::~Zel3DViewpoint()
{
    if (m_frozen) return;
    ZelTimeStampedEvent event;
    Dispatch(VIEWPOINT3D_DESTROYED(), &event);
    UnreferenceViewpointFromManager();

    // Frames may hold the bags through frozen copies; the application's reps leave them now.
    for (Zel3DBagRep* bag : {&m_bags->main, &m_bags->dialog, &m_bags->furtive}) bag->Empty();
    m_bags->highlight.Empty();
}

void Zel3DViewpoint::MakeBags()
{
    m_bags = std::make_shared<Bags>();
    m_reps = m_bags->main.GetChildren();
    m_dialogReps = m_bags->dialog.GetChildren();
    m_furtiveReps = m_bags->furtive.GetChildren();
    m_highlightReps = m_bags->highlight.GetChildren();
}

Zel3DViewpoint* Zel3DViewpoint::Clone() const
{
    auto* copy = new Zel3DViewpoint(*this);
    copy->m_main = m_main;
    return copy;
}

Zel3DViewpoint* Zel3DViewpoint::FullClone()
{
    auto copy = ZelRef<Zel3DViewpoint>::Take(Clone());
    copy->m_bags->main.AddChild(m_bags->main);
    copy->m_bags->dialog.AddChild(m_bags->dialog);
    copy->m_bags->furtive.AddChild(m_bags->furtive);
    copy->m_bags->highlight.AddChild(m_bags->highlight);
    copy->SetDisplayListPool(GetDisplayListPool()); // frames draw clones: the lists keep their memory
    return copy.Detach();
}

ZelViewpoint* Zel3DViewpoint::Clone(ZelViewpoint** target) const
{
    if (*target && !(*target)->IsAKindOf(MetaObject())) std::exchange(*target, nullptr)->Release();
    if (!*target) return *target = new Zel3DViewpoint(*this, Frozen());
    auto* const copy = static_cast<Zel3DViewpoint*>(*target);
    copy->m_view = m_view;
    copy->m_main = m_main;
    if (!copy->m_frozen) { // its reps stay its own
        copy->CopyState(*this);
        return copy;
    }
    copy->m_bags = m_bags;
    copy->m_left = m_left;
    copy->m_right = m_right;
    copy->Freeze(*this);
    return copy;
}

// --- Reps ---

Zel3DBagRep* Zel3DViewpoint::GetMainBag() { return &m_bags->main; }
Zel3DBagRep* Zel3DViewpoint::GetFurtiveBag() { return &m_bags->furtive; }
Zel3DBagRep* Zel3DViewpoint::GetDialogBag() { return &m_bags->dialog; }
Zel3DBagRep* Zel3DViewpoint::GetHighlightBag() { return &m_bags->highlight; }

void Zel3DViewpoint::AddRep(Zel3DRep* rep)
{
    if (rep) (m_addToDialog ? m_bags->dialog : m_bags->main).AddChild(*rep);
}
void Zel3DViewpoint::RemoveRep(Zel3DRep* rep)
{
    if (!rep) return;
    Zel3DBagRep& bag = m_addToDialog ? m_bags->dialog : m_bags->main;
    bag.RemoveChildren(*rep); // frames show whole scenes in other viewpoints for a while: their textures stay
    bag.SetInvalid();
}
void Zel3DViewpoint::RemoveReps(Zel3DRep* rep)
{
    if (rep) m_bags->main.RemoveChildren(*rep);
}
void Zel3DViewpoint::EndRemoveReps() { m_bags->main.ComputeBoundingElement(IsShowSpace()); }

void Zel3DViewpoint::AddFurtiveRep(Zel3DRep* rep)
{
    if (rep) m_bags->furtive.AddChild(*rep);
}
void Zel3DViewpoint::RemoveFurtiveRep(Zel3DRep* rep)
{
    if (rep) m_bags->furtive.RemoveChild(*rep);
}
void Zel3DViewpoint::RemoveFurtiveReps(Zel3DRep* rep)
{
    if (rep) m_bags->furtive.RemoveChildren(*rep);
}
void Zel3DViewpoint::EndRemoveFurtiveReps() { m_bags->furtive.ComputeBoundingElement(IsShowSpace()); }

void Zel3DViewpoint::AddRepForHighlight(Zel3DRep* rep)
{
    if (rep) m_bags->highlight.AddChild(*rep);
}
void Zel3DViewpoint::RemoveRepFromHighlight(Zel3DRep* rep)
{
    if (rep) m_bags->highlight.RemoveChildren(*rep);
}
void Zel3DViewpoint::EndRemoveRepsFromHighlight() { m_bags->highlight.EndRemoveChildren(); }
void Zel3DViewpoint::EmptyHighlightBag() { m_bags->highlight.EmptyHighlightBag(); }

Zel3DBoundingSphere Zel3DViewpoint::GetBoundingSphere()
{
    Zel3DBoundingSphere sphere;
    for (Zel3DBagRep* bag : {&m_bags->main, &m_bags->furtive}) {
        if (bag->IsInvalid()) bag->ComputeBoundingElement(IsShowSpace());
        sphere += bag->GetBoundingElement();
    }
    return sphere;
}

// --- Others that belong to it ---

void Zel3DViewpoint::SetStereoViewpoint(Zel3DViewpoint* left, Zel3DViewpoint* right)
{
    // A viewpoint that is held already comes with the reference that the holder has.
    const ZelRef<Zel3DViewpoint> old[] = {m_left, m_right};
    auto take = [&](Zel3DViewpoint* viewpoint) {
        const bool held = viewpoint && (viewpoint == old[0].Get() || viewpoint == old[1].Get());
        return held ? ZelRef<Zel3DViewpoint>::Share(viewpoint) : ZelRef<Zel3DViewpoint>::Take(viewpoint);
    };
    m_left = take(left);
    m_right = take(right);
}

void Zel3DViewpoint::GetStereoViewpoint(Zel3DViewpoint** left, Zel3DViewpoint** right) const
{
    *left = m_left.Get();
    *right = m_right.Get();
}

void Zel3DViewpoint::AttachIndicator(ZelIndicator* indicator)
{
    if (indicator && indicator->IsAKindOf("Zel3DIndicator")) ZelViewpoint::AttachIndicator(indicator);
}
