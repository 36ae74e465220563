#include "kernel/reps/SharedBagWalk.h"

#include "kernel/render/SharedWalk.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ChildIndex.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/ZelMPRenderingFlags.h"
#include "kernel/reps/ZelRep.h"

#include <algorithm>
#include <mutex>
#include <thread>
#include <utility>

using namespace zel;

// Each place of a rep in the scene has an entry for the walk: the number of threads inside, and the stamp of the last
// walk that has finished it. Bags are entered one by one; others help once the bag has begun to share its children.
// Leaves go in chunks, which count as finished as soon as somebody takes them; the entry of a chunk's first leaf stands
// for all. What a leaf draws, or a bag that draws its children itself, belongs to the thread that is there.

namespace {
constexpr int chunkSize = 100;

class Place {
public:
    Place(ZelRep& rep, const SharedWalk& walk, int occurrence)
        : m_flags(*rep.GetMPRenderingFlags(1)), m_walk(walk), m_entry(occurrence + 1)
    {
    }
    // A rep with too many places has no entry for some: then whoever meets it draws it, rather than nobody.
    template<class Change> bool Ask(bool withoutEntry, Change change)
    {
        std::scoped_lock lock(m_flags.GetMutex());
        if (!m_flags.checkStructure(m_walk.id, m_entry)) return withoutEntry;
        return change(m_flags.GetEntry(m_walk.id, m_entry));
    }
    bool Enter() // where nobody else is
    {
        return Ask(true, [&](auto& entry) {
            const bool isFree = entry.stamp != m_walk.stamp && entry.count == 0;
            if (isFree) ++entry.count;
            return isFree;
        });
    }
    bool Help() // those who are there, as soon as they know that they share it
    {
        for (;; std::this_thread::yield()) {
            bool isKnown = true;
            const bool isShared = Ask(false, [&](auto& entry) {
                isKnown = entry.count == 0 || entry.isShared;
                if (entry.isShared) ++entry.count;
                return entry.isShared != 0;
            });
            if (isKnown) return isShared;
        }
    }
    void BeginSharing()
    {
        Ask(false, [](auto& entry) { return entry.isShared = entry.count > 0; });
    }
    void Leave()
    {
        Ask(true, [&](auto& entry) {
            if (--entry.count > 0) return true;
            entry.stamp = m_walk.stamp;
            entry.isShared = 0;
            return true;
        });
    }
    bool Take()
    {
        return Ask(true, [&](auto& entry) { return std::exchange(entry.stamp, m_walk.stamp) != m_walk.stamp; });
    }

private:
    ZelMPRenderingFlags& m_flags;
    const SharedWalk& m_walk;
    const int m_entry;
};

// Numbers the places of a child: one for each place of each of its parents.
int GetOccurrence(const ZelRep& child, const ZelRep& bag, int bagOccurrence)
{
    const int parents = child.GetNbParents();
    if (parents <= 1) return bagOccurrence;
    int position = 0;
    while (position < parents && child.GetRepParents(position) != &bag) ++position;
    const int64_t occurrence = int64_t(bagOccurrence) * parents + position;
    return int(std::min<int64_t>(occurrence, ZelMPRenderingFlags::MaxEntries));
}
}

void DrawOneChild(ZelRep& child, ZelRender& render, int inside)
{
    const struct Alone {
        explicit Alone(ZelRender& render) : render(render) { render.SetMultiThreadMode(0); }
        ~Alone() { render.SetMultiThreadMode(threads); }
        ZelRender& render;
        const int threads = render.IsMultiThreadMode();
    } alone(render);
    child.Draw(render, inside);
}

void DrawSharedChildren(ZelRep& bag, const list<ZelRep>& children, ZelRender& render, int inside, ChildIndex* index)
{
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly); // asking for children brings nothing in
    const SharedWalk walk = render.GetSharedWalk();
    const auto drawAll = [&] {
        for (int i = 0; i < children.Count(); ++i) DrawOneChild(*children[i], render, inside);
    };
    if (walk.entered && walk.entered != &bag) return drawAll(); // another rep draws it
    if (walk.entered) Place(bag, walk, walk.occurrence).BeginSharing();
    if (index && index->IsOneShare()) { // what is repeated together belongs to one thread
        if (!Place(*children[0], walk, GetOccurrence(*children[0], bag, walk.occurrence)).Take()) return;
        if (!index->Draw(render, inside)) drawAll();
        return;
    }

    int leaves = children.Count(); // with whatever stands between them; only bags stand behind
    while (leaves > 0 && children[leaves - 1]->GetChildren()) --leaves;

    // First the bags that nobody has entered, then those that others are still drawing.
    for (const bool helps : {false, true})
        for (int i = children.Count(); --i >= leaves;) {
            ZelRep& child = *children[i];
            const int occurrence = GetOccurrence(child, bag, walk.occurrence);
            Place place(child, walk, occurrence);
            if (!(helps ? place.Help() : place.Enter())) continue;
            const struct Stay { // others may wait for its end, also when memory is short
                ~Stay() { place.Leave(); }
                Place& place;
            } stay{place};
            render.GetSharedWalk().occurrence = occurrence;
            render.GetSharedWalk().entered = &child;
            child.Draw(render, inside);
        }
    render.GetSharedWalk() = walk;

    // Each thread starts at a chunk of its own and goes on until it meets one that is taken.
    const int chunks = (leaves + chunkSize - 1) / chunkSize;
    for (int i = 0; i < chunks; ++i) {
        const int first = (i + walk.thread) % chunks * chunkSize, end = std::min(first + chunkSize, leaves);
        if (!Place(*children[first], walk, GetOccurrence(*children[first], bag, walk.occurrence)).Take()) break;
        for (int k = first; k < end; ++k) DrawOneChild(*children[k], render, inside);
    }
}
