#pragma once

#include <vector>

// Ordered T*, positions from 0; owns nothing, copies share the elements, null may be stored. No iterators on purpose:
// callbacks change lists under a walk, so walk by index.
template<class T> class list {
public:
    int Count() const { return int(m_items.size()); }
    T* operator[](int i) const { return i >= 0 && i < Count() ? m_items[i] : nullptr; }
    T* const* Items() const { return m_items.data(); }

    void Append(T* item) { m_items.push_back(item); }
    void Prepend(T* item) { Insert(0, item); }
    void Insert(int at, T* item) { m_items.insert(m_items.begin() + at, item); }
    void Replace(int at, T* item) { m_items[at] = item; }

    int Locate(const T* item) const // the last one; -1 when absent
    {
        int i = Count();
        while (--i >= 0 && m_items[i] != item) {}
        return i;
    }
    int Remove(const T* item) // its former position, or -1
    {
        int i = Locate(item);
        if (i >= 0) RemoveAt(i);
        return i;
    }
    T* RemoveAt(int at)
    {
        T* item = m_items[at];
        m_items.erase(m_items.begin() + at);
        m_cursor -= at < m_cursor;
        return item;
    }
    void Empty() { std::vector<T*>().swap(m_items); } // frees the room, not the elements; the cursor stays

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
    std::vector<T*> m_items;
    int m_cursor = 0;
};

// The same under its second name.
template<class T> class ZelVizPtrList : public list<T> {
public:
    explicit ZelVizPtrList(int /*step*/ = 10) {}
};
