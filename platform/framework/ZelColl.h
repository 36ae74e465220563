#pragma once

#include "platform/framework/ZelString.h"
#include "platform/framework/ZelUnicodeString.h"

#include <cstdlib>
#include <utility>
#include <vector>

struct ZelCollec {
    enum MemoryHandling { Keep = 0, Free = 1 }; // accepted and ignored
};

// Ordered values, positions from 1, 0 for absent. A reference from operator[] dies with the next Append.
template<class T> class ZelColl {
public:
    explicit ZelColl(int capacity = 0, int = 0) { m_items.reserve(capacity > 0 ? capacity : 0); }
    int Size() const { return int(m_items.size()); }
    T& operator[](int position) { return m_items[position - 1]; }
    const T& operator[](int position) const { return m_items[position - 1]; }

    void Append(const T& item) { m_items.push_back(item); }
    void Append(const ZelColl& other)
    {
        auto copy = other.m_items; // other may be this one
        m_items.insert(m_items.end(), copy.begin(), copy.end());
    }
    void InsertAt(int position, const T& item) { m_items.insert(m_items.begin() + (position - 1), T(item)); }
    void RemovePosition(int position) { m_items.erase(m_items.begin() + (position - 1)); }
    void RemoveAll(ZelCollec::MemoryHandling = ZelCollec::Keep) { m_items.clear(); }

    int Locate(const T& item, int from = 1) const
    {
        for (int i = from; i <= Size(); ++i)
            if (m_items[i - 1] == item) return i;
        return 0;
    }
    int RemoveValue(const T& item) // its former position
    {
        int at = Locate(item);
        if (at) RemovePosition(at);
        return at;
    }
    void QuickSort()
    {
        // Sorted through pointers by the C library, which keeps the heavy algorithm header out of here.
        std::vector<T*> order;
        order.reserve(m_items.size());
        for (T& item : m_items) order.push_back(&item);
        if (order.empty()) return;
        std::qsort(order.data(), order.size(), sizeof(T*), [](const void* left, const void* right) {
            const T &a = **static_cast<T*const*>(left), &b = **static_cast<T*const*>(right);
            return a < b ? -1 : int(b < a);
        });
        std::vector<T> sorted;
        sorted.reserve(m_items.size());
        for (T* item : order) sorted.push_back(std::move(*item));
        m_items.swap(sorted);
    }
    int RemoveDuplicates() // keeps the first of equals and the order; answers how many went
    {
        int before = Size();
        for (int i = 1; i <= Size(); ++i)
            for (int at; (at = Locate((*this)[i], i + 1)) != 0;) RemovePosition(at);
        return before - Size();
    }
    friend bool operator==(const ZelColl& a, const ZelColl& b) { return a.m_items == b.m_items; }

private:
    std::vector<T> m_items;
};

class ZelRawCollint : public ZelColl<int> {
public:
    using ZelColl::ZelColl;
};
class ZelRawCollPV : public ZelColl<void*> {
public:
    using ZelColl::ZelColl;
    virtual ~ZelRawCollPV() = default;
};
class ZelListValZelString : public ZelColl<ZelString> {
public:
    using ZelColl::ZelColl;
};
class ZelListValZelUnicodeString : public ZelColl<ZelUnicodeString> {
public:
    using ZelColl::ZelColl;
};
class ZelListPtrZelString : public ZelColl<ZelString*> {
public:
    using ZelColl::ZelColl;
};
