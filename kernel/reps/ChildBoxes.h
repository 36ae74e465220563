#pragma once

#include "kernel/render/Zel3DBoundingBoxRender.h"

#include <mutex>
#include <vector>

class ZelRep;
namespace zel {
// How far each child of a bag reaches, for walks that measure boxes again and again. Only children that have changed
// are visited, and of the others those that nobody had to measure so far, because all of them lay within the rest. It
// ends with the list of children: a walk that still runs holds it.
class ChildBoxes {
public:
    bool Draw(ZelRep& bag, Zel3DBoundingBoxRender& walk, int inside); // false: the walk has to visit all children
    void Forget(int child);                                           // it has changed
    std::size_t GetSizeInBytes();

private:
    struct Part {
        BoxPyramid::Box box = BoxPyramid::Everywhere(); // at most
        bool isMeasured = false;
    };
    struct Slot {
        Zel3DBoundingBoxRender::Key key;
        std::vector<Part> parts; // none before the second walk with this key
    };
    std::mutex m_mutex;        // guards what follows
    std::vector<Slot> m_slots; // the last one used first
    unsigned m_change = 0;
};
}
