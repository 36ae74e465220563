#pragma once

#include <algorithm>
#include <vector>

// Ordered T*, positions from 0; owns nothing, copies share the elements, null may be stored. No iterators on purpose:
// callbacks change lists under a walk, so walk by index.
template<class T> class list {
public:
    int Count() const { return int(m_items.size()) - m_reserve; }
    T* operator[](int i) const { return i >= 0 && i < Count() ? Items()[i] : nullptr; }
    T* const* Items() const { return m_items.data() + m_reserve; }

    void Append(T* item)
    {
        // A queue, filled behind and emptied in front, uses its room again.
        if (m_items.size() == m_items.capacity() && m_reserve > Count()) SetReserve(0);
        m_items.push_back(item);
    }
    void Prepend(T* item)
    {
        if (m_reserve == 0) SetReserve(Count() + 1);
        m_items[--m_reserve] = item;
    }
    void Insert(int at, T* item) { at == 0 ? Prepend(item) : void(m_items.insert(At(at), item)); }
    void Replace(int at, T* item) { *At(at) = item; }

    int Locate(const T* item) const // the last one; -1 when absent
    {
        int i = Count();
        while (--i >= 0 && Items()[i] != item) {}
        return i;
    }
    int LocateOnly(const T* item) const // the same for one that occurs once, quickly found near both ends
    {
        T* const* items = Items();
        for (int front = 0, back = Count() - 1; front <= back; ++front, --back) {
            if (items[back] == item) return back;
            if (items[front] == item) return front;
        }
        return -1;
    }
    int Remove(const T* item) // its former position, or -1
    {
        int i = Locate(item);
        if (i >= 0) RemoveAt(i);
        return i;
    }
    T* RemoveAt(int at) // moves the shorter side
    {
        T* item = *At(at);
        if (at < Count() / 2) {
            std::move_backward(At(0), At(at), At(at + 1));
            ++m_reserve;
        } else {
            m_items.erase(At(at));
        }
        m_cursor -= at < m_cursor;
        return item;
    }
    void Empty() // frees the room, not the elements; the cursor stays
    {
        std::vector<T*>().swap(m_items);
        m_reserve = 0;
    }

    // One cursor a list: nested walks disturb each other.
    void First() { m_cursor = 0; }
    T* Current() const { return (*this)[m_cursor]; }
    T* Next() // null at the end
    {
        T* item = Current();
        m_cursor += item != nullptr;
        return item;
    }

private:
    auto At(int i) { return m_items.begin() + m_reserve + i; }
    void SetReserve(int room)
    {
        std::vector<T*> items;
        items.reserve(size_t(room + 2 * Count()));
        items.resize(size_t(room));
        items.insert(items.end(), At(0), m_items.end());
        m_items.swap(items);
        m_reserve = room;
    }

    std::vector<T*> m_items; // a reserve for elements to come in front, then the elements
    int m_reserve = 0;
    int m_cursor = 0;
};

// The same under its second name.
template<class T> class ZelVizPtrList : public list<T> {
public:
    explicit ZelVizPtrList(int /*step*/ = 10) {}
};
