#pragma once

#include "kernel/core/BoxPyramid.h"
#include "kernel/render/WalkVolume.h"
#include "platform/framework/ZelList.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

class Zel3DBagRep;
class Zel3DBoundingBoxRender;
class Zel4x4Matrix;
class ZelRender;
class ZelRep;
namespace zel {
class ChildBoxes;
struct RepRecords;

// The children of a bag, side by side in the order of the walk: what they keep within, and what they record when they
// are seen whole. A walk leaves out and repeats only what is certain, and visits the others as ever.
//
// What is kept never changes; walks on several threads share it. Children that have changed are visited, until that has
// cost as much as to make it anew and copy what the others have recorded. It ends as a whole when the list of children
// changes or too many of them do at once, and is made again when a walk has found everything as it was. The more often
// it ends early, the longer it stays away: a scene that changes all the time costs no more than without.
class ChildIndex {
public:
    static constexpr int Worthwhile = 4;      // children, from which on a bag has an index
    static std::atomic<bool> s_isSwitchedOff; // for comparisons: every walk visits everything

    explicit ChildIndex(ZelRep& bag);
    ~ChildIndex();
    ChildIndex(const ChildIndex&) = delete;
    ChildIndex& operator=(const ChildIndex&) = delete;

    bool Draw(ZelRender& below, int inside); // false: nothing was drawn, and the walk has to visit all children
    void Forget();                           // the list of children has changed
    void Forget(const ZelRep& child);        // a child has changed: it is visited from now on

    // Whether the rep draws nothing when its sphere isn't seen, and tells the bag of its changes.
    static bool KeepsWithinBounds(const ZelRep& rep, const ZelRep& bag);
    // Whether the children are small enough to be drawn by one of several threads.
    bool IsOneShare();
    std::size_t GetSizeInBytes();

private:
    // Some children have parts that keep their size on the screen, so that only walks that know how large these may be
    // can leave them out. The others take them for unbounded.
    struct Bounds {
        BoxPyramid boxes;
        std::unique_ptr<const BoxPyramid> inModel; // without such parts; null: nobody has any
        float largest;                             // of these, in millimetres
    };
    // What one walk uses.
    struct Kept {
        std::shared_ptr<const Bounds> bounds; // null: there is no index
        std::shared_ptr<const RepRecords> records;
        std::vector<int> changed; // children, in order
        unsigned change = 0;      // the last one before the walk
    };
    // Shadows, mirrors and other windows walk with keys of their own.
    struct Slot {
        WalkKey key;
        std::shared_ptr<const RepRecords> records; // null before the second walk with this key
        std::vector<int> changed; // children, in order: after the records were made, but before the bounds
        int visits = 0;           // of changed and new children since
    };
    class Walk;

    bool Measure(Zel3DBoundingBoxRender& walk, int inside);
    const list<ZelRep>& GetChildren() const;
    Kept Find(const WalkVolume& volume);
    Slot* FindSlot(const WalkKey& key);
    int Locate(const ZelRep& child);
    void MakeBounds(std::unique_lock<std::mutex>& lock);
    void MakeRecords(const WalkVolume& volume, std::unique_lock<std::mutex>& lock);
    void CheckList();
    void ForgetAll();
    void End();
    BoxPyramid::Box GetBox(); // around all children
    int FindFirst(const WalkVolume& volume, const Zel4x4Matrix* matrix);
    BoxPyramid::Rounded GetBounds(ZelRep& child, float& onScreen) const;

    ZelRep& m_bag;
    std::mutex m_mutex; // guards what follows
    int m_count = 0;    // of children, when they were last asked for
    const ZelRep* m_last = nullptr;
    std::shared_ptr<const Bounds> m_bounds;
    std::vector<Slot> m_slots;                           // the last one used first
    std::vector<int> m_changed;                          // since the bounds were made
    int m_visits = 0;                                    // of these, by all walks
    int m_idle = 0;                                      // walks that haven't used the last slot
    std::vector<std::pair<const ZelRep*, int>> m_sorted; // all children with their places, or none
    int m_lookups = 0;                                   // of changed children in the list, since the last walk
    unsigned m_change = 0;                               // number of the last change
    unsigned m_age = 0;                                  // walks since the index was made
    int m_rest = 1;                                      // walks until it is made again
    int m_nextRest = 1;
    enum : char { Unknown, Yes, No } m_isOneShare = Unknown;
    std::shared_ptr<ChildBoxes> m_boxes; // from a walk on that measures, until the list of children changes
};
}
