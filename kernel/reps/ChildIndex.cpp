#include "kernel/reps/ChildIndex.h"

#include "kernel/render/RepRecorder.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/ChildBoxes.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/SharedBagWalk.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/Zel3DCloudOfPointsRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCurveRep.h"
#include "kernel/reps/Zel3DCurvedPipeRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/Zel3DPLMBagRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/Zel3DSemanticBagRep.h"
#include "kernel/reps/ZelMonoWireRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/reps/ZelVizVoxelRep.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <new>
#include <typeinfo>
#include <utility>

using namespace zel;

using Box = BoxPyramid::Box;

std::atomic<bool> ChildIndex::s_isSwitchedOff = false;

namespace {
// Whether lengths in all directions grow alike.
bool IsSimilarity(const Zel4x4Matrix& matrix)
{
    const auto& m = matrix.m;
    const float square = matrix.scaling * matrix.scaling, slack = 1e-4f * square;
    for (int i = 0; i < 3; ++i)
        for (int k = i; k < 3; ++k) {
            const float dot = m[i][0] * m[k][0] + m[i][1] * m[k][1] + m[i][2] * m[k][2];
            if (!(std::abs(dot - (i == k ? square : 0)) <= slack)) return false;
        }
    return true;
}

Box Move(const Box& box, const Zel4x4Matrix& matrix)
{
    Box moved;
    for (int k = 0; k < 3; ++k) {
        float centre = matrix.m[3][k], half = 0;
        for (int i = 0; i < 3; ++i) {
            centre += 0.5f * (box.low[i] + box.high[i]) * matrix.m[i][k];
            half += 0.5f * (box.high[i] - box.low[i]) * std::abs(matrix.m[i][k]);
        }
        half += 1e-5f * (std::abs(centre) + half);
        moved.low[k] = centre - half, moved.high[k] = centre + half;
    }
    return moved;
}

WalkVolume Move(const WalkVolume& volume, const Zel4x4Matrix& matrix) // into the frame below the matrix
{
    WalkVolume local = volume;
    local.isNarrow = false;
    const auto& m = matrix.m;
    for (int p = 0; p < volume.count; ++p) {
        const float a = volume.a[p], b = volume.b[p], c = volume.c[p];
        local.a[p] = m[0][0] * a + m[0][1] * b + m[0][2] * c;
        local.b[p] = m[1][0] * a + m[1][1] * b + m[1][2] * c;
        local.c[p] = m[2][0] * a + m[2][1] * b + m[2][2] * c;
        local.d[p] = m[3][0] * a + m[3][1] * b + m[3][2] * c + volume.d[p];
    }
    local.scaling *= matrix.scaling;
    return local;
}

// What is kept relies also on what wasn't visited, because it is hidden or filtered. False: there are shown reps of
// other classes, which may draw nothing for reasons of their own and tell nobody when these have gone.
bool MarkAll(ZelRep& rep, const ZelRep& bag, const ZelRender& walk)
{
    rep.MarkKept();
    bool tells = ChildIndex::KeepsWithinBounds(rep, bag);
    const list<ZelRep>* const below = rep.GetChildren();
    for (int i = 0; below && i < below->Count(); ++i) tells &= MarkAll(*(*below)[i], rep, walk);
    return tells || rep.GetGraphicAttributes().IsHidden() || (rep.IsFiltered() && !walk.DrawsFilteredReps());
}

std::vector<int> Unite(const std::vector<int>& a, const std::vector<int>& b)
{
    std::vector<int> both;
    both.reserve(a.size() + b.size());
    std::set_union(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(both));
    return both;
}

ChildIndex* GetIndexOf(ZelRep& rep) // null for other reps than plain bags, and for small ones
{
    return typeid(rep) == typeid(Zel3DBagRep) ? static_cast<Zel3DBagRep&>(rep).GetIndex() : nullptr;
}
}

ChildIndex::ChildIndex(ZelRep& bag) : m_bag(bag) {}
ChildIndex::~ChildIndex() = default;

// Reps of other classes may draw anywhere, and so may those of applications.
bool ChildIndex::KeepsWithinBounds(const ZelRep& rep, const ZelRep& bag)
{
    static const std::type_info* const classes[] = {&typeid(ZelSurfacicRep),        &typeid(Zel3DBagRep),
                                                    &typeid(Zel3DCuboidRep),        &typeid(Zel3DCylinderRep),
                                                    &typeid(Zel3DCurvedPipeRep),    &typeid(Zel3DCustomRep),
                                                    &typeid(ZelVizVertexBufferRep), &typeid(ZelVizUV3DRep),
                                                    &typeid(Zel3DLineRep),          &typeid(Zel3DPointRep),
                                                    &typeid(Zel3DCloudOfPointsRep), &typeid(Zel3DPlanRep),
                                                    &typeid(Zel3DArcCircleRep),     &typeid(Zel3DArcEllipseRep),
                                                    &typeid(Zel3DCurveRep),         &typeid(ZelMonoWireRep),
                                                    &typeid(ZelVizMonoWireRep),     &typeid(ZelVizVoxelRep),
                                                    &typeid(Zel3DLodRep),           &typeid(ZelVizSurfacicRepProxy),
                                                    &typeid(Zel3DFilterBagRep),     &typeid(Zel3DSemanticBagRep),
                                                    &typeid(Zel3DPLMBagRep),        &typeid(Zel3DBagRepWithBox)};
    static constinit thread_local const std::type_info* s_latest = nullptr; // most children of a bag are alike
    const std::type_info& type = typeid(rep);
    // An application has put it into the list itself: the bag doesn't hear of its changes.
    if (rep.GetRepParents(0) != &bag && rep.GetNbParents() < 2) return false;
    if (&type == s_latest) return true;
    for (const std::type_info* each : classes)
        if (*each == type) return s_latest = &type, true;
    return false;
}

const list<ZelRep>& ChildIndex::GetChildren() const { return *m_bag.GetChildren(); }

// --- Changes ---

void ChildIndex::Forget()
{
    const std::scoped_lock lock(m_mutex);
    ForgetAll();
}

// Applications may change the list itself: whoever uses what is kept asks first.
void ChildIndex::CheckList()
{
    const list<ZelRep>& children = GetChildren();
    const int count = children.Count();
    const ZelRep* const last = children[count - 1];
    if (count == m_count && last == m_last) return;
    m_count = count;
    m_last = last;
    ForgetAll();
}

void ChildIndex::ForgetAll()
{
    m_isOneShare = Unknown;
    m_sorted = {};
    m_boxes = nullptr;
    End();
}

void ChildIndex::Forget(const ZelRep& child)
{
    const std::scoped_lock lock(m_mutex);
    ++m_change;
    if (!m_bounds && !m_boxes) return;
    CheckList();
    try {
        const int place = Locate(child);
        if (place < 0) m_boxes = nullptr;
        if (m_boxes) m_boxes->Forget(place);
        if (!m_bounds) return;
        if (place < 0 || m_changed.size() > size_t(GetChildren().Count()) / 2) return End();
        const auto at = std::ranges::lower_bound(m_changed, place);
        if (at == m_changed.end() || *at != place) m_changed.insert(at, place);
    } catch (const std::bad_alloc&) {
        m_boxes = nullptr;
        End();
    }
}

// A few are looked for in the whole list. From then on it pays to have it sorted.
int ChildIndex::Locate(const ZelRep& child)
{
    constexpr int maxLookups = 32; // between two walks
    const list<ZelRep>& children = GetChildren();
    if (m_sorted.empty() && m_lookups++ < maxLookups) return children.LocateOnly(&child);
    if (m_sorted.empty()) {
        m_sorted.reserve(size_t(children.Count()));
        for (int i = 0; i < children.Count(); ++i) m_sorted.emplace_back(children[i], i);
        std::ranges::sort(m_sorted);
    }
    const auto at = std::ranges::lower_bound(m_sorted, std::pair<const ZelRep*, int>(&child, 0));
    return at != m_sorted.end() && at->first == &child ? at->second : -1;
}

void ChildIndex::End()
{
    ++m_change;
    if (!m_bounds) return;
    constexpr int longLife = 16, longestRest = 64; // in walks
    m_nextRest = m_age >= longLife ? 1 : std::min(2 * m_nextRest, longestRest);
    m_rest = m_nextRest;
    m_bounds = nullptr;
    m_changed.clear();
    for (Slot& slot : m_slots) slot = {slot.key};
}

// --- What is kept ---

// What a child keeps within, but for what keeps its size on the screen, in millimetres: its sphere, or for a bag with
// an index the box of that, as far as the sphere reaches.
BoxPyramid::Rounded ChildIndex::GetBounds(ZelRep& child, float& onScreen) const
{
    BoxPyramid::Rounded bounds = BoxPyramid::Everywhere();
    onScreen = 0;
    if (!KeepsWithinBounds(child, m_bag) || child.ViewMode(~0, nullptr) != 0) return bounds;
    const Zel3DBoundingSphere& sphere = static_cast<Zel3DRep&>(child).GetBoundingElement();
    const float* const centre = sphere.center.Data();
    const bool isUsual = std::isfinite(centre[0] + centre[1] + centre[2]) && sphere.radius >= 0;
    if (sphere.GetState() != ZelBoundingElement::Finite || !isUsual || !(sphere.pixelSize >= 0)) return bounds;

    std::copy_n(centre, 3, bounds.low);
    std::copy_n(centre, 3, bounds.high);
    bounds.rim = sphere.radius;
    onScreen = sphere.pixelSize;
    if (onScreen > 0) return bounds;
    ChildIndex* const below = GetIndexOf(child);
    const Zel4x4Matrix* const matrix = below ? static_cast<Zel3DBagRep&>(child).GetMatrix() : nullptr;
    if (!below || (matrix && !IsSimilarity(*matrix))) return bounds;
    const Box box = below->GetBox(), inner = matrix ? Move(box, *matrix) : box;
    for (int k = 0; k < 3; ++k) {
        bounds.low[k] = std::max(bounds.low[k] - sphere.radius, inner.low[k]);
        bounds.high[k] = std::max(std::min(bounds.high[k] + sphere.radius, inner.high[k]), bounds.low[k]);
    }
    bounds.rim = 0;
    return bounds;
}

// Without an index, too: the bag above keeps the answer for as long as its own lasts.
Box ChildIndex::GetBox()
{
    std::unique_lock lock(m_mutex);
    CheckList();
    if (!m_bounds && m_nextRest == 1) MakeBounds(lock);
    const std::shared_ptr<const Bounds> kept = m_bounds;
    const std::vector<int> changed = m_changed;
    lock.unlock();
    Box box = kept ? kept->boxes.GetBox() : Box();
    const auto add = [&](ZelRep& child) {
        child.MarkKept();
        float onScreen = 0;
        BoxPyramid::Rounded bounds = GetBounds(child, onScreen);
        if (onScreen > 0) bounds = BoxPyramid::Everywhere();
        if (bounds.low[0] > bounds.high[0]) return; // empty
        box.Add(bounds.low, bounds.rim);
        box.Add(bounds.high, bounds.rim);
    };
    const list<ZelRep>& children = GetChildren();
    if (kept)
        for (const int i : changed) add(*children[i]);
    else
        for (int i = 0; i < children.Count(); ++i) add(*children[i]);
    return box;
}

// Made without the lock. A change that comes meanwhile is never lost: then the work was in vain.
void ChildIndex::MakeBounds(std::unique_lock<std::mutex>& lock)
{
    const unsigned change = m_change;
    const std::shared_ptr<const Bounds> former = m_bounds;
    lock.unlock();
    const list<ZelRep>& children = GetChildren();
    for (int i = 0; i < children.Count(); ++i) children[i]->MarkKept();
    std::vector<BoxPyramid::Rounded> boxes;
    boxes.reserve(size_t(children.Count()));
    std::vector<int> onScreen;
    float largest = 0;
    for (int i = 0; i < children.Count(); ++i) {
        float size = 0;
        boxes.push_back(GetBounds(*children[i], size));
        if (size > 0) onScreen.push_back(i);
        largest = std::max(largest, size);
    }
    std::unique_ptr<const BoxPyramid> inModel;
    if (!onScreen.empty()) inModel = std::make_unique<const BoxPyramid>(boxes);
    for (const int i : onScreen) boxes[size_t(i)] = BoxPyramid::Everywhere();
    auto made = std::make_shared<const Bounds>(BoxPyramid(std::move(boxes)), std::move(inModel), largest);
    lock.lock();
    if (m_bounds != former || change != m_change) return;
    m_bounds = std::move(made);
    if (!former) m_age = 0;
    for (Slot& slot : m_slots)
        if (slot.records) slot.changed = Unite(slot.changed, m_changed);
    m_changed.clear();
    m_visits = 0;
}

// Copies what was recorded before of children that haven't changed since.
void ChildIndex::MakeRecords(const WalkVolume& volume, std::unique_lock<std::mutex>& lock)
{
    Slot* slot = FindSlot(volume.key);
    if (!m_bounds || !slot) return; // ended meanwhile
    const unsigned change = m_change;
    const std::shared_ptr<const Bounds> bounds = m_bounds;
    const std::shared_ptr<const RepRecords> former = slot->records;
    const std::vector<int> changed = Unite(slot->changed, m_changed);
    lock.unlock();
    const list<ZelRep>& children = GetChildren();
    // What was never seen stays as it is: visits make copies for the graphics card.
    std::vector<bool> isWanted(size_t(children.Count()));
    for (size_t i = 0; former && i < isWanted.size(); ++i) isWanted[i] = former->reps[i].taken;
    bounds->boxes.Visit(volume, false, [&](int child, bool, float) { return isWanted[size_t(child)] = true, true; });
    RepRecorder recorder(*volume.recorder, children.Count());
    for (int i = 0; i < children.Count(); ++i) {
        const list<ZelRep>* const below = children[i]->GetChildren();
        if (below && below->Count() >= Worthwhile) {
            recorder.LeaveOut(true); // it has records of its own
        } else if (!isWanted[size_t(i)]) {
            recorder.LeaveOut(false);
        } else if (former && former->reps[size_t(i)].taken && !std::binary_search(changed.begin(), changed.end(), i)) {
            recorder.Copy(*former, i);
        } else if (MarkAll(*children[i], m_bag, recorder)) {
            recorder.Take(*children[i]);
        } else {
            recorder.LeaveOut(true);
        }
    }
    std::shared_ptr<const RepRecords> made = recorder.Finish();
    lock.lock();
    if (change != m_change) return End(); // drawing itself may change reps
    if ((slot = FindSlot(volume.key))) *slot = {volume.key, std::move(made)};
}

ChildIndex::Slot* ChildIndex::FindSlot(const WalkKey& key)
{
    const auto found = std::find_if(m_slots.begin(), m_slots.end(), [&](const Slot& slot) { return slot.key == key; });
    if (found == m_slots.end()) return nullptr;
    if (found + 1 == m_slots.end()) m_idle = 0;
    std::rotate(m_slots.begin(), found, found + 1);
    return &m_slots.front();
}

// A walk of a new kind only leaves its key: what is walked once is never taken down.
ChildIndex::Kept ChildIndex::Find(const WalkVolume& volume)
{
    std::unique_lock lock(m_mutex);
    CheckList();
    m_lookups = 0;
    ++m_age;
    const bool isKnown = volume.recorder && FindSlot(volume.key);
    if (volume.recorder) {
        if (!isKnown) m_slots.insert(m_slots.begin(), Slot{volume.key, nullptr});
        constexpr size_t few = 4, many = 16; // more than a few stay only while they are used, as by windows in turn
        constexpr int maxIdle = 64;
        if (m_slots.size() > many || (m_slots.size() > few && ++m_idle > maxIdle)) {
            m_slots.pop_back();
            m_idle = 0;
        }
    }
    if (!m_bounds) {
        if (m_rest > 0) {
            --m_rest;
            return {};
        }
        MakeBounds(lock);
        if (!m_bounds) return {};
    }
    const int maxVisits = GetChildren().Count() / 8 + Worthwhile; // which cost as much as to make it anew
    m_visits += int(m_changed.size());
    const bool isDue = m_visits > maxVisits;
    if (isDue) MakeBounds(lock);
    const Slot* slot = isKnown ? FindSlot(volume.key) : nullptr;
    if (slot && (isDue || !slot->records || slot->visits > maxVisits)) {
        MakeRecords(volume, lock);
        slot = FindSlot(volume.key);
    }
    if (!m_bounds) return {};
    if (!slot || !slot->records) return {m_bounds, nullptr, m_changed, m_change};
    return {m_bounds, slot->records, Unite(slot->changed, m_changed), m_change};
}

bool ChildIndex::IsOneShare()
{
    const std::scoped_lock lock(m_mutex);
    CheckList();
    if (m_isOneShare == Unknown) {
        constexpr int maxChildren = 1000;
        const list<ZelRep>& children = GetChildren();
        m_isOneShare = children.Count() <= maxChildren ? Yes : No;
        for (int i = 0; i < children.Count() && m_isOneShare == Yes; ++i)
            if (const list<ZelRep>* below = children[i]->GetChildren(); below && below->Count() >= Worthwhile)
                m_isOneShare = No;
    }
    return m_isOneShare == Yes;
}

std::size_t ChildIndex::GetSizeInBytes()
{
    const std::scoped_lock lock(m_mutex);
    std::size_t size = sizeof *this + m_sorted.capacity() * sizeof m_sorted[0];
    if (m_boxes) size += m_boxes->GetSizeInBytes();
    if (m_bounds) size += m_bounds->boxes.GetSizeInBytes();
    if (m_bounds && m_bounds->inModel) size += m_bounds->inModel->GetSizeInBytes();
    for (const Slot& slot : m_slots)
        if (slot.records) size += slot.records->GetSizeInBytes();
    return size;
}

// --- The walk ---

class ChildIndex::Walk {
public:
    Walk(ChildIndex& index, Kept kept, const BoxPyramid& boxes, ZelRender& below, const WalkVolume& view, int inside)
        : m_index(index), m_children(index.GetChildren()), m_kept(std::move(kept)), m_boxes(boxes), m_below(below),
          m_view(view), m_inside(inside), m_nextChanged(m_kept.changed.begin())
    {
    }

    int Draw() // answers how many children were visited because nobody has taken them down as they are now
    {
        m_boxes.Visit(m_view, m_inside != 0, [&](int child, bool within, float distance) {
            AddChangedBefore(child);
            if (m_nextChanged != m_kept.changed.end() && *m_nextChanged == child)
                Add({*m_nextChanged++, true, false, 0});
            else
                Add({child, false, within, distance});
            return true;
        });
        AddChangedBefore(m_children.Count());
        DrawFound();
        return m_visits;
    }

private:
    // Children found, before they are drawn: what a walk waits for is memory, so it asks for the next ones early.
    struct Found {
        int child;
        bool hasChanged, isInside;
        float distance;
    };
    void Add(const Found& found)
    {
        if (m_foundCount == Room) DrawFound();
        m_found[m_foundCount++] = found;
    }
    void AddChangedBefore(int child)
    {
        while (m_nextChanged != m_kept.changed.end() && *m_nextChanged < child) Add({*m_nextChanged++, true, false, 0});
    }
    void DrawFound();
    void LeaveOutBags();
    bool Repeat(const Found& found);
    void Check(ZelRep& child, const RepRecords::Rep& kept);

    [[maybe_unused]] ChildIndex& m_index; // for checks
    const list<ZelRep>& m_children;
    const Kept m_kept;
    const BoxPyramid& m_boxes; // of what is kept
    ZelRender& m_below;
    const WalkVolume& m_view;
    const int m_inside;
    std::vector<int>::const_iterator m_nextChanged;
    bool m_isShared = false; // the display list keeps the records
    EyePlace m_eye;          // for them
    bool m_repeats = false;  // the last child was repeated
    std::unique_ptr<RepRecorder> m_checker;
    int m_visits = 0;
    static constexpr int Room = 128;
    int m_foundCount = 0;
    Found m_found[Room];
};

bool ChildIndex::Draw(ZelRender& below, int inside)
{
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly); // asking for children brings nothing in
    if (typeid(below) == typeid(Zel3DBoundingBoxRender))
        return Measure(static_cast<Zel3DBoundingBoxRender&>(below), inside);
    WalkVolume view;
    if (s_isSwitchedOff || !below.GetWalkVolume(view)) return false;
    Kept kept = Find(view);
    if (!kept.bounds) return false;
    const BoxPyramid* boxes = &kept.bounds->boxes;
    if (kept.bounds->inModel && view.millimetre > 0) {
        boxes = kept.bounds->inModel.get();
        view.Grow(kept.bounds->largest * view.millimetre);
    }
    if (const int visits = Walk(*this, std::move(kept), *boxes, below, view, inside).Draw()) {
        const std::scoped_lock lock(m_mutex);
        if (Slot* const slot = FindSlot(view.key)) slot->visits += visits;
    }
    return true;
}

bool ChildIndex::Measure(Zel3DBoundingBoxRender& walk, int inside)
{
    if (s_isSwitchedOff) return false;
    std::shared_ptr<ChildBoxes> boxes;
    {
        const std::scoped_lock lock(m_mutex);
        CheckList();
        m_lookups = 0;
        if (!m_boxes) m_boxes = std::make_shared<ChildBoxes>();
        boxes = m_boxes;
    }
    return boxes->Draw(m_bag, walk, inside);
}

void ChildIndex::Walk::DrawFound()
{
    if (!m_kept.records && !m_inside) LeaveOutBags();
    for (int i = 0; i < m_foundCount; ++i)
        if (!(m_repeats = Repeat(m_found[i]))) DrawOneChild(*m_children[m_found[i].child], m_below, m_inside);
    m_foundCount = 0;
}

namespace {
void Fetch(const ZelRep* rep)
{
    constexpr int lineSize = 64, lines = 4;
    for (int line = 0; line < lines; ++line) __builtin_prefetch(reinterpret_cast<const char*>(rep) + line * lineSize);
}
}

// Bags without a child that the walk can see. Asking all of them first also fetches what will be drawn next.
void ChildIndex::Walk::LeaveOutBags()
{
    constexpr int ahead = 8;
    const auto fetch = [&](int i) {
        if (i < m_foundCount) Fetch(m_children[m_found[i].child]);
    };
    for (int i = 0; i < ahead; ++i) fetch(i);
    int kept = 0;
    for (int i = 0; i < m_foundCount; ++i) {
        fetch(i + ahead);
        ZelRep& child = *m_children[m_found[i].child];
        ChildIndex* const below = child.ViewMode(~0, nullptr) == 0 ? GetIndexOf(child) : nullptr;
        if (below) {
            const int first = below->FindFirst(m_view, static_cast<Zel3DBagRep&>(child).GetMatrix());
            if (first < 0) continue;
            Fetch((*child.GetChildren())[first]);
        }
        m_found[kept++] = m_found[i];
    }
    m_foundCount = kept;
}

// The first child that may touch the volume, which is given in the frame above the matrix; -1: there is none.
int ChildIndex::FindFirst(const WalkVolume& volume, const Zel4x4Matrix* matrix)
{
    std::shared_ptr<const Bounds> bounds;
    {
        const std::scoped_lock lock(m_mutex);
        CheckList();
        if (m_changed.empty()) bounds = m_bounds;
    }
    if (!bounds || (matrix && !IsSimilarity(*matrix))) return 0;
    int first = -1;
    bounds->boxes.Visit(matrix ? Move(volume, *matrix) : volume, false, [&first](int place, bool, float) {
        first = place;
        return false;
    });
    return first;
}

// The sanitizer build compares each repeat with a visit: whoever changes a rep without telling it finds out at once.
void ChildIndex::Walk::Check([[maybe_unused]] ZelRep& child, [[maybe_unused]] const RepRecords::Rep& kept)
{
#ifdef __SANITIZE_ADDRESS__
    if (!m_checker) m_checker = std::make_unique<RepRecorder>(*m_view.recorder, 1);
    m_checker->Take(child);
    const RepRecords& now = m_checker->GetRecords();
    if (now.IsSame(now.reps.back(), *m_kept.records, kept)) return;
    const std::scoped_lock lock(m_index.m_mutex);
    if (m_index.m_change != m_kept.change) return; // told since: another window has merged its lines anew
    std::fprintf(stderr, "A %s was changed, but Changed() wasn't called: walks repeat what it recorded before.\n",
                 child.IsA());
    std::abort();
#endif
}

// When the core of a child is seen and large enough, then so is everything.
bool ChildIndex::Walk::Repeat(const Found& found)
{
    if (!m_kept.records) return false;
    const RepRecords::Rep& rep = m_kept.records->reps[size_t(found.child)];
    m_visits += found.hasChanged || !rep.taken;
    if (found.hasChanged) return false;
    const float core = rep.core * m_view.scaling, *const small = m_view.small, *const c = rep.centre;
    if (!rep.steady || (!found.isInside && found.distance >= core) ||
        core <= small[0] * c[0] + small[1] * c[1] + small[2] * c[2] + small[3])
        return false;
    ZelCullingRender& walk = *m_view.recorder;
    if (!std::exchange(m_isShared, true)) {
        walk.Share(m_kept.records);
        if (!m_kept.records->extras.empty()) m_eye = walk.GetEye();
    }
    if (walk.HasCuts() && !walk.BeginRepeat(*m_children[found.child])) return false;
    if (!walk.Repeat(*m_kept.records, rep, m_eye, m_repeats)) return false;
    Check(*m_children[found.child], rep);
    return true;
}
