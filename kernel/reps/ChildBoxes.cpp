#include "kernel/reps/ChildBoxes.h"

#include "kernel/reps/ChildIndex.h"
#include "kernel/reps/Zel3DRep.h"

#include <algorithm>

using namespace zel;

namespace {
constexpr size_t maxSlots = 4; // for the shadows and grounds of several windows
}

void ChildBoxes::Forget(int child)
{
    const std::scoped_lock lock(m_mutex);
    ++m_change;
    for (Slot& slot : m_slots)
        if (!slot.parts.empty()) slot.parts[size_t(child)] = {};
}

std::size_t ChildBoxes::GetSizeInBytes()
{
    const std::scoped_lock lock(m_mutex);
    std::size_t size = sizeof *this;
    for (const Slot& slot : m_slots) size += sizeof slot + slot.parts.capacity() * sizeof(Part);
    return size;
}

bool ChildBoxes::Draw(ZelRep& bag, Zel3DBoundingBoxRender& walk, int inside)
{
    const list<ZelRep>& children = *bag.GetChildren();
    const Zel3DBoundingBoxRender::Key key = walk.GetKey();
    std::unique_lock lock(m_mutex);
    const auto known = std::ranges::find(m_slots, key, &Slot::key);
    if (known == m_slots.end()) {
        if (m_slots.size() == maxSlots) m_slots.pop_back();
        m_slots.insert(m_slots.begin(), Slot{key, {}});
        return false;
    }
    // This walk has them to itself. A change that comes meanwhile is never lost: then the work was in vain.
    Slot slot = std::move(*known);
    m_slots.erase(known);
    const unsigned change = m_change;
    lock.unlock();

    std::vector<Part>& parts = slot.parts;
    if (parts.empty()) {
        parts.resize(size_t(children.Count()));
        for (size_t i = 0; i < parts.size(); ++i) {
            ZelRep& child = *children[int(i)];
            child.MarkKept();
            if (ChildIndex::KeepsWithinBounds(child, bag))
                parts[i].box = walk.GetBox(static_cast<Zel3DRep&>(child).GetBoundingElement());
        }
    }
    for (const Part& part : parts)
        if (part.isMeasured) walk.Add(part.box);
    for (size_t i = 0; i < parts.size(); ++i) {
        if (parts[i].isMeasured || walk.Contains(parts[i].box)) continue;
        ZelRep& child = *children[int(i)];
        child.MarkKept();
        parts[i] = {walk.Measure(child, inside), true};
        walk.Add(parts[i].box);
    }

    lock.lock();
    if (change != m_change) return true;
    if (m_slots.size() == maxSlots) m_slots.pop_back(); // another walk has come meanwhile
    m_slots.insert(m_slots.begin(), std::move(slot));
    return true;
}
