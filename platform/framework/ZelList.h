#pragma once

#include "platform/framework/ListPlaces.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <utility>

// Ordered T*, positions from 0; owns nothing, copies share the elements, null may be stored. No iterators on purpose:
// callbacks change lists under a walk, so walk by index.
template<class T> class list {
public:
    list() = default;
    list(const list& other)
    {
        if (other.m_count > 0) MoveInto(other.m_count, 0);
        std::copy_n(other.Items(), other.m_count, At(0));
        m_count = other.m_count;
        m_cursor = other.m_cursor;
    }
    list(list&& other) noexcept { Swap(other); }
    list& operator=(list other) noexcept
    {
        Swap(other);
        return *this;
    }

    int Count() const { return m_count; }
    T* operator[](int i) const // the former element or the new one while another thread calls Replace
    {
        if (i < 0 || i >= m_count) return nullptr;
        return std::atomic_ref(const_cast<T*&>(Items()[i])).load(std::memory_order_acquire);
    }
    T* const* Items() const
    {
        if (m_places) [[unlikely]]
            CloseGaps();
        return m_room.get() + m_first;
    }

    void Append(T* item)
    {
        if (m_places && m_places->AreKnown() && AppendKnown(item)) [[unlikely]]
            return;
        Insert(m_count, item);
    }
    void Prepend(T* item) { Insert(0, item); }
    void Insert(int at, T* item) // moves the shorter side
    {
        Settle();
        if (at < m_count / 2) {
            if (m_first == 0) MoveInto(m_size + m_count, m_count);
            std::copy(At(0), At(at), At(-1));
            --m_first;
        } else {
            if (m_first + m_count == m_size) MakeRoomBehind();
            std::copy_backward(At(at), At(m_count), At(m_count + 1));
        }
        *At(at) = item;
        ++m_count;
    }
    void Replace(int at, T* item)
    {
        Settle();
        std::atomic_ref(*At(at)).store(item, std::memory_order_release);
    }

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
    bool RemoveOnly(const T* item) // one that occurs once; many may leave a long list like that, in any order
    {
        if (m_places && m_places->AreKnown() && m_cursor == 0) return RemoveKnown(item);
        const int at = LocateOnly(item);
        if (at < 0) return false;
        RemoveAt(at);
        if (m_count >= zel::ListPlaces::Worthwhile) NoteSearch(std::min(at, m_count - at));
        return true;
    }
    T* RemoveAt(int at) // moves the shorter side
    {
        Settle();
        T* item = *At(at);
        if (at < m_count / 2) {
            std::copy_backward(At(0), At(at), At(at + 1));
            ++m_first;
        } else {
            std::copy(At(at + 1), At(m_count), At(at));
        }
        --m_count;
        m_cursor -= at < m_cursor;
        return item;
    }
    void Empty() // frees the room, not the elements; the cursor stays
    {
        const int cursor = m_cursor;
        *this = list();
        m_cursor = cursor;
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
    T** At(int i) const { return m_room.get() + m_first + i; }
    void Swap(list& other) noexcept
    {
        std::swap(m_room, other.m_room);
        std::swap(m_places, other.m_places);
        std::swap(m_size, other.m_size);
        std::swap(m_first, other.m_first);
        std::swap(m_count, other.m_count);
        std::swap(m_cursor, other.m_cursor);
    }
    void MoveInto(int size, int first)
    {
        auto room = std::make_unique_for_overwrite<T*[]>(size_t(size));
        std::copy_n(At(0), m_count, room.get() + first);
        m_room = std::move(room);
        m_size = size;
        m_first = first;
    }
    void MakeRoomBehind()
    {
        // A queue, filled behind and emptied in front, uses its room again.
        if (m_first <= m_count) return MoveInto(m_size + m_count + 1, m_first);
        std::copy_n(At(0), m_count, m_room.get());
        m_first = 0;
    }

    // --- Gaps that RemoveOnly has left ---
    T* GetGap() const { return reinterpret_cast<T*>(m_places.get()); } // an address that no element has
    // By readers, maybe on several threads. Out of line, or readers of lists without gaps no longer inline.
    [[gnu::cold, gnu::noinline]] void CloseGaps() const
    {
        m_places->Close([this](int extent) { (void)std::remove(At(0), At(extent), GetGap()); });
    }
    [[gnu::noinline]] bool RemoveKnown(const T* item)
    {
        int at = m_places->Find(item), steps = 0;
        if (at < 0 || *At(at) != item) { // it may have come later
            int front = m_places->GetKnown(), back = m_places->GetExtent() - 1;
            for (; front <= back && *At(front) != item && *At(back) != item; ++front, --back) ++steps;
            if (front > back) return false;
            at = *At(back) == item ? back : front;
        }
        *At(at) = GetGap();
        --m_count;
        m_places->LeaveGap();
        if (steps > 0) NoteSearch(steps);
        return true;
    }
    [[gnu::noinline]] bool AppendKnown(T* item) // behind all gaps; false where there is no room
    {
        const int extent = m_places->GetExtent();
        if (m_first + extent == m_size) {
            Settle();
            if (m_size < 2 * m_count) MoveInto(2 * m_count, 0); // so that the places are known for long the next time
            return false;
        }
        *At(extent) = item;
        ++m_count;
        m_places->Extend();
        return true;
    }
    void Settle()
    {
        if (!m_places) return;
        CloseGaps();
        m_places->Forget();
    }
    void NoteSearch(int steps)
    {
        try {
            if (!m_places) m_places = std::make_unique<zel::ListPlaces>();
            if (!m_places->IsWorthKnowing(steps, m_count)) return;
            CloseGaps();
            m_places->Know(m_count, [this](int i) { return *At(i); });
        } catch (const std::bad_alloc&) {
        } // the next one is looked for, too
    }

    std::unique_ptr<T*[]> m_room; // some free places, the elements, more free places
    std::unique_ptr<zel::ListPlaces> m_places;
    int m_size = 0, m_first = 0, m_count = 0;
    int m_cursor = 0;
};

// The same under its second name.
template<class T> class ZelVizPtrList : public list<T> {
public:
    explicit ZelVizPtrList(int /*step*/ = 10) {}
};
