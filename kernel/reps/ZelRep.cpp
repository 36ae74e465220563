#include "kernel/reps/ZelRep.h"

#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelVizBaseAbstractManager.h"
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/BothSpacesScope.h"
#include "kernel/reps/RepClimb.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/ZelMPRenderingFlags.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelRepWeakRef.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/viewpoints/ZelVisuRepAppearAnimation.h"
#include "platform/framework/ZelStackTrace.h"
#include "platform/threads/ZelMutex.h"

#include <cstdio>
#include <mutex>
#include <utility>

using namespace zel;

int* ZelVisIAmInDevStage = nullptr;
const char* ZelVisLogFile = nullptr;

namespace {
constinit ZelMutex s_lazyPartsLock; // guards what culling threads may make at once: parent lists, rendering flags
constinit ZelMutex s_tellingLock;   // guards the way of a change up through the marks of what is kept
thread_local ZelVizSemanticLevel s_semanticLevel = 6; // a reader on one thread changes nothing for frames on others
constinit thread_local std::pair<const ZelRep*, const ZelRep*> s_newLink; // parent and child, for AddParent

void ReportLeak()
{
    if (!ZelVisIAmInDevStage || !*ZelVisIAmInDevStage) return;
    const char* heading = "--- Generation de Stack Par la Visu ----\n";
    if (!ZelVisLogFile) {
        std::printf("%s--- Pbm detecte dans le highlight des Reps\n--- MLK d'une rep \n", heading);
        ZelStackTrace::DirectTrace(stderr);
        return;
    }
    std::FILE* log = std::fopen(ZelVisLogFile, "a");
    if (!log) return;
    std::fprintf(log, "%s--- Pbm detecte dans le highlight des Reps\n--- MLK d'une rep\n", heading);
    ZelStackTrace::DirectTrace(log);
    std::fputs(" \n------------------------------------\n\n", log);
    std::fclose(log);
    std::printf("%s--- Pbm detecte dans le highlight des Reps\n"
                "--- MLK d'une rep cf fichier %s  pour recuperer la stack\n",
                heading, ZelVisLogFile);
}
}

ZelRep::ZelRep() = default;
ZelRep::ZelRep(ZelModelIdentificator& id, void*) : m_identificator(id) {}

ZelRep::~ZelRep()
{
    LeaveParents();
    DetachManipulator();
    UnreferenceRepFromManager(0);
    UnreferenceWeakRef();
    delete m_parentList.load();
    ReleaseMPRenderingFlags();
}

void ZelRep::Destroy()
{
    LeaveParents();
    DetachManipulator();
    UnreferenceRepFromManager(IsA3DRep() ? 0 : 1);
    if (m_holdCount <= 1)
        delete this;
    else
        ReportLeak();
}

void ZelRep::LeaveParents()
{
    Changed();
    while (ZelRep* parent = GetRepParents(GetNbParents() - 1)) {
        ZelRep::RemoveParent(*parent); // an override may end the rep, which ends here already
        parent->ForgetChild(*this);
    }
}

void ZelRep::ForgetChild(ZelRep& child)
{
    ForgetKept(nullptr);
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly); // a light scene stays light
    if (list<ZelRep>* const children = GetChildren()) children->RemoveOnly(&child);
    SetInvalid();
}

// One change after the other: a mark that is gone means that everything above has been told, not that it will be.
void ZelRep::TellParents()
{
    const std::scoped_lock lock(s_tellingLock);
    m_mode.fetch_and(~unsigned(Kept), std::memory_order_relaxed);
    for (int i = 0; ZelRep* parent = GetRepParents(i); ++i) {
        parent->ForgetKept(this);
        parent->Changed();
    }
}

void ZelRep::DetachManipulator()
{
    if (m_manipulator) m_manipulator->DereferenceRep(this);
    m_manipulator = nullptr;
}

// --- Parents ---

void ZelRep::AddParent(ZelRep& parent)
{
    const bool isNew = std::exchange(s_newLink, {}) == std::pair<const ZelRep*, const ZelRep*>(&parent, this);
    if (&parent == this) return;

    // A bag's geometry kind is the smallest of its children's.
    if (const list<ZelRep>* siblings = parent.GetChildren()) {
        const ZelGeometryKind kind = m_attributes.GetGeometryKind();
        const ZelGeometryKind former = parent.m_attributes.GetGeometryKind();
        if (kind < former || (kind > former && siblings->Count() < 2)) parent.EditAttributes().SetGeometryKind(kind);
    }

    if (!m_parentList && m_parent == &parent) return;
    if (!m_parentList && !m_parent) {
        m_parent = &parent;
    } else {
        list<ZelRep>* parents = GetParents();
        if (!isNew && parents->Locate(&parent) >= 0) return;
        parents->Append(&parent);
    }
    parent.ForgetKept(nullptr); // applications may have changed its list themselves
    parent.Changed();
}

void ZelRep::AddNewParent(ZelRep& parent)
{
    s_newLink = {&parent, this};
    AddParent(parent);
}

void ZelRep::RemoveParent(ZelRep& parent)
{
    const int parents = GetNbParents();
    if (m_parentList)
        m_parentList.load()->RemoveOnly(&parent);
    else if (m_parent == &parent)
        m_parent = nullptr;
    if (GetNbParents() == parents || !(GetMode() & Kept)) return; // it was none, and may have ended
    parent.ForgetKept(nullptr);
    parent.Changed();
}

list<ZelRep>* ZelRep::GetParents()
{
    if (!m_parentList) {
        std::scoped_lock lock(s_lazyPartsLock);
        if (!m_parentList) {
            auto parents = std::make_unique<list<ZelRep>>();
            if (m_parent) parents->Append(m_parent);
            m_parentList = parents.release();
        }
    }
    return m_parentList;
}

int ZelRep::GetNbParents() const
{
    const list<ZelRep>* parents = m_parentList;
    return parents ? parents->Count() : m_parent != nullptr;
}

ZelRep* ZelRep::GetRepParents(int index) const
{
    if (const list<ZelRep>* parents = m_parentList) return (*parents)[index];
    return index == 0 ? m_parent : nullptr;
}

list<ZelRep>* ZelRep::GetParentListCopy() const
{
    if (const list<ZelRep>* parents = m_parentList) return new list<ZelRep>(*parents);
    if (!m_parent) return nullptr;
    auto* copy = new list<ZelRep>;
    copy->Append(m_parent);
    return copy;
}

void ZelRep::Climb(void (ZelRep::*tell)())
{
    static constinit thread_local RepClimb* s_climb = nullptr; // since the ways parted
    if (s_climb) {
        for (int i = 0; ZelRep* parent = GetRepParents(i); ++i)
            if (s_climb->Enters(*parent, *this)) (parent->*tell)();
    } else if (GetNbParents() > 1) {
        RepClimb climb;
        const struct Scope {
            explicit Scope(RepClimb& begun) { s_climb = &begun; }
            ~Scope() { s_climb = nullptr; }
        } scope(climb);
        Climb(tell);
    } else if (ZelRep* parent = GetRepParents(0)) {
        (parent->*tell)();
    }
}

void ZelRep::SetParentsInvalid() { Climb(&ZelRep::SetInvalid); }

void ZelRep::CoverChanged()
{
    Changed();
    if (IsA3DRep()) Climb(&ZelRep::CoverChanged);
}

// --- Drawing ---

bool ZelRep::IsVisitedBy(const ZelRender& render) const
{
    if (IsFiltered() && !render.DrawsFilteredReps()) return false;

    // A show-free element lives in both spaces but is never seen hidden; others are drawn in their own space, shown
    // ones also in a no-show walk that asks for both.
    const bool hidden = m_attributes.IsHidden();
    const bool wantsShown = m_attributes.IsShowFree() || render.IsShowSpace();
    return wantsShown ? !hidden : hidden || render.DrawsBothSpaces();
}

void ZelRep::Draw(ZelRender& render, int inside)
{
    if (!IsVisitedBy(render)) return;
    const BothSpacesScope both(render, !render.IsShowSpace() && m_attributes.IsHidden()); // for reps that it is made of
    void* cookie = nullptr;
    if (render.DrawRepresentation(*this, inside, cookie)) DrawShading(render, inside);
    render.EndDrawRepresentation(*this, cookie);
}

void ZelRep::DrawPath(ZelRender& render, int inside, ZelRepPath&) { Draw(render, inside); }

HRESULT ZelRep::BuildHightlightLook(const ZelPathElement&, ZelRepPath& path)
{
    path.AddRep(this, 0);
    return S_OK;
}

HRESULT ZelRep::BuildRepPath(const ZelPathElement&, ZelRepPath& path)
{
    path.AddRep(this, 0);
    return S_OK;
}

// --- Attributes ---

void ZelRep::SetColor(unsigned int index) { EditAttributes().SetColor(index); }
void ZelRep::SetColorRGBA(unsigned int r, unsigned int g, unsigned int b, unsigned int a)
{
    EditAttributes().SetColorRGBA(r, g, b, a);
}
void ZelRep::SetLineType(unsigned int type) { EditAttributes().SetLineType(type); }
void ZelRep::SetThickness(unsigned int thickness) { EditAttributes().SetThickness(thickness); }
void ZelRep::SetFixedThickness(unsigned int thickness) { EditAttributes().SetFixedThickness(thickness); }
void ZelRep::SetTransparentMode(unsigned int mode)
{
    ZelGraphicAttributeSet set = GetGraphicAttributes();
    set.SetTransparentMode(mode);
    ZelRep::SetGraphicAttributes(set);
}
void ZelRep::SetGraphicAttributes(const ZelGraphicAttributeSet& set)
{
    const ZelGraphicAttributeSet before = std::exchange(EditAttributes(), set);
    if (set.IsHidden() != before.IsHidden())
        SetInvalid();
    else if (!set.HidesAs(before))
        CoverChanged();
}

void ZelRep::SetHighlightMode(int mode, int) { EditAttributes().SetHighlightMode(mode); }
void ZelRep::SetLowlightMode(unsigned int mode) { EditAttributes().SetLowlightMode(mode); }
void ZelRep::SetPickMode(unsigned int mode) { EditAttributes().SetPickMode(mode); }
void ZelRep::SetShowFreeMode(unsigned int mode)
{
    ZelGraphicAttributeSet set = GetGraphicAttributes();
    set.SetShowFreeMode(mode);
    ZelRep::SetGraphicAttributes(set);
}
void ZelRep::SetShowMode(int mode, int)
{
    EditAttributes().SetShowMode(mode);
    SetInvalid();
}

void ZelRep::SetInheritanceMode(unsigned int mode)
{
    unsigned int inheritance = GetInheritanceMode();
    switch (mode) {
    case 0: inheritance = 0; break;
    case 1:
    case ZelEndColor: inheritance &= ~ZelInheritColor; break;
    case 2:
    case ZelEndThickness: inheritance &= ~ZelInheritThickness; break;
    case 3:
    case ZelEndLineType: inheritance &= ~ZelInheritLineType; break;
    case ZelEndSeparateColor: inheritance &= ~ZelInheritSeparateColor; break;
    case ZelEndTransparency: inheritance &= ~ZelInheritTransparency; break;
    default: inheritance |= mode;
    }
    StoreInheritanceMode(inheritance);
}

void ZelRep::StoreInheritanceMode(unsigned int inheritance)
{
    const unsigned int changed = GetInheritanceMode() ^ inheritance;
    m_mode = (GetMode() & FlagMask) | inheritance << InheritanceShift;
    Changed();
    if (changed & (ZelInheritTransparency | ZelInheritSuppression | ZelInheritFilteredReps)) CoverChanged();
}

void ZelRep::SetModeBit(ModeBit bit, int on)
{
    const unsigned int before = GetMode();
    m_mode = on ? before | bit : before & ~bit;
    Changed();
    if (bit != CollectPath && (GetMode() ^ before) & bit) CoverChanged();
}

unsigned int ZelRep::GetBracketsToOpen() const
{
    const bool highlight = m_attributes.IsHighlighted(), lowlight = m_attributes.IsLowlighted();
    constexpr unsigned int beginBits = 0x55555; // a stored end bit would open a bracket that nobody closes
    unsigned int mode = GetInheritanceMode() & beginBits;
    if (highlight) mode |= ZelInheritHighlight;
    if (lowlight && !highlight) mode |= ZelInheritColor;
    return mode;
}

void ZelRep::StreamAttributes(ZelStreamer& streamer)
{
    const RepLook look = ZelVisuRepAppearAnimation::GetOwnLook(*this);
    streamer.WriteUInt(look.inheritance);
    const int words[] = {int(look.attributes.attributes), int(look.attributes.rgba)};
    streamer.WriteInt(words, 2);
}

void ZelRep::UnStreamAttributes(ZelStreamer& streamer)
{
    unsigned int mode = 0;
    int words[2] = {};
    streamer.ReadUInt(mode);
    streamer.ReadInt(words, 2);
    StoreInheritanceMode(mode);
    EditAttributes() = {uint32_t(words[0]), uint32_t(words[1])};
    m_identificator.SetModelId(0);
}

// --- Identity and what is attached ---

void ZelRep::SetNewId(ZelModelIdentificator& id) { m_identificator = id; }

void ZelRep::SetSemanticLevel(ZelVizSemanticLevel level) { s_semanticLevel = level; }
ZelVizSemanticLevel ZelRep::GetSemanticLevel() { return s_semanticLevel; }

void ZelRep::SetManipulator(ZelManipulator* manipulator)
{
    if (m_manipulator) m_manipulator->DereferenceRep(this);
    m_manipulator = manipulator;
}

void ZelRep::UnreferenceRepFromManager(int flag)
{
    if (ZelVizBaseAbstractManager* manager = sGetVizBaseManager())
        manager->UnreferenceRep(this, &m_identificator, flag);
}

ZelMPRenderingFlags* ZelRep::GetMPRenderingFlags(short create)
{
    if (create && !m_renderingFlags) {
        std::scoped_lock lock(s_lazyPartsLock);
        if (!m_renderingFlags) m_renderingFlags = new ZelMPRenderingFlags;
    }
    return m_renderingFlags;
}

void ZelRep::ReleaseMPRenderingFlags() { delete m_renderingFlags.exchange(nullptr); }
