#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"

#include <memory>
#include <vector>

class ZelGraphicPrimitive;

namespace zel {
// The primitives of a rep with their attributes. They end with the list.
class PrimitiveList {
public:
    struct Entry {
        ZelGraphicPrimitive* gp;
        std::unique_ptr<ZelGraphicAttributeSet> attributes; // callers keep pointers to it
    };

    PrimitiveList() = default;
    PrimitiveList(const PrimitiveList&) = delete;
    PrimitiveList& operator=(const PrimitiveList&) = delete;
    ~PrimitiveList();

    void Add(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set);
    void Remove(const ZelGraphicPrimitive* gp); // the last one
    void Replace(const ZelGraphicPrimitive* former, ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet* set);
    void Reserve(int count);

    int GetCount() const { return int(m_entries.size()); }
    ZelGraphicPrimitive* Get(int index) const;
    ZelGraphicAttributeSet* GetAttributes(int index) const;
    const Entry& operator[](int index) const { return m_entries[size_t(index)]; }
    auto begin() const { return m_entries.begin(); }
    auto end() const { return m_entries.end(); }

private:
    std::vector<Entry>::iterator FindLast(const ZelGraphicPrimitive* gp);

    std::vector<Entry> m_entries;
};
}
