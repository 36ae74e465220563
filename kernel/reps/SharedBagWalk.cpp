#include "kernel/reps/SharedBagWalk.h"

#include "kernel/render/SharedWalk.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ChildIndex.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/ZelMPRenderingFlags.h"
#include "kernel/reps/ZelRep.h"

#include <algorithm>
#include <mutex>
#include <utility>

// Each place of a rep in the scene has an entry for the walk: the number of threads inside, and the stamp of the last
// walk that has finished it. Bags are entered one by one. Leaves go in chunks, which count as finished as soon as
// somebody takes them; the entry of a chunk's first leaf stands for all.

using namespace zel;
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
    bool Enter(bool alsoWithOthers)
    {
        return Ask(!alsoWithOthers, [&](auto& entry) {
            const bool free = entry.stamp != m_walk.stamp && (alsoWithOthers || entry.count == 0);
            if (free) ++entry.count;
            return free;
        });
    }
    void Leave()
    {
        Ask(true, [&](auto& entry) {
            if (--entry.count == 0) entry.stamp = m_walk.stamp;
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

void DrawOneChild(const ZelRep& bag, ZelRep& child, ZelRender& render, int inside)
{
    if (!render.IsMultiThreadMode()) return child.Draw(render, inside);
    const int occurrence = render.GetSharedWalk().occurrence;
    render.GetSharedWalk().occurrence = child.GetChildren() ? GetOccurrence(child, bag, occurrence) : 0;
    child.Draw(render, inside);
    render.GetSharedWalk().occurrence = occurrence;
}

void DrawSharedChildren(const ZelRep& bag, const list<ZelRep>& children, ZelRender& render, int inside,
                        ChildIndex* index)
{
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly); // asking for children brings nothing in
    const SharedWalk walk = render.GetSharedWalk();
    if (index && index->IsOneShare()) { // what is repeated together belongs to one thread
        if (!Place(*children[0], walk, GetOccurrence(*children[0], bag, walk.occurrence)).Take()) return;
        if (index->Draw(render, inside)) return;
        for (int i = 0; i < children.Count(); ++i) DrawOneChild(bag, *children[i], render, inside);
        return;
    }

    const auto draw = [&](ZelRep& child, int occurrence) {
        render.GetSharedWalk().occurrence = occurrence;
        child.Draw(render, inside);
    };
    int leaves = children.Count(); // with whatever stands between them; only bags stand behind
    while (leaves > 0 && children[leaves - 1]->GetChildren()) --leaves;

    // First the bags that nobody has entered, then those that others are still drawing, to help them.
    for (const bool withOthers : {false, true})
        for (int i = children.Count(); --i >= leaves;) {
            ZelRep& child = *children[i];
            const int occurrence = GetOccurrence(child, bag, walk.occurrence);
            Place place(child, walk, occurrence);
            if (!place.Enter(withOthers)) continue;
            draw(child, occurrence);
            place.Leave();
        }

    // Each thread starts at a chunk of its own and goes on until it meets one that is taken.
    const int chunks = (leaves + chunkSize - 1) / chunkSize;
    for (int i = 0; i < chunks; ++i) {
        const int first = (i + walk.thread) % chunks * chunkSize, end = std::min(first + chunkSize, leaves);
        if (!Place(*children[first], walk, GetOccurrence(*children[first], bag, walk.occurrence)).Take()) break;
        for (int k = first; k < end; ++k) {
            ZelRep& child = *children[k];
            draw(child, child.GetChildren() ? GetOccurrence(child, bag, walk.occurrence) : 0);
        }
    }
    render.GetSharedWalk().occurrence = walk.occurrence;
}
