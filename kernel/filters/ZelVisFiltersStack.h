#pragma once

#include "kernel/filters/ZelVisFilterMergeMode.h"
#include "kernel/filters/l_ZelVisFilter.h"
#include "platform/framework/ZelRef.h"

#include <array>
#include <cstdint>
#include <vector>

class ZelRender;
class ZelRep;

// The filters of a walk: letters, which are asked about every rep, and layer masks. A render shares it with the child
// renders copied from it.
//
// A mask has a byte for each layer from 0 to 1023; one that isn't 0 hides the layer.
class ZelVisFiltersStack {
public:
    static constexpr int LayerCount = 1024;
    using LayerMask = std::array<unsigned char, LayerCount>;

    static ZelVisFiltersStack* Create() { return new ZelVisFiltersStack; }
    void AddRef() { ++m_references; }
    void Release()
    {
        if (--m_references == 0) delete this;
    }

    // --- Letters ---
    void Push(l_ZelVisFilter* letter);
    void Pop();
    l_ZelVisFilter* GetLast() const { return HasLetters() ? m_letters.back().Get() : nullptr; }
    bool HasLetters() const { return !m_letters.empty(); }
    bool IsFiltered(ZelRep& rep, ZelRender& render); // the last pushed is asked first, up to the first that hides it
    void FilterRepresentation(ZelRep& rep, ZelRender& render);
    void EndFilterRepresentation(ZelRep& rep, ZelRender& render); // in the opposite order

    // --- Layer masks ---
    void PushLayersFilter(const unsigned char* mask, ZelVisFilterMergeMode mode);
    void PopLayersFilter();
    void GetLayersFilter(unsigned char* mask) const; // hides nothing when there is none

    // --- Cuts that the render has got. A filter may lose what it cuts with before the walk comes back to it ---
    void BeginCut(const l_ZelVisFilter& filter) { m_cuts.push_back(&filter); }
    bool EndCut(const l_ZelVisFilter& filter); // false: this filter has given none

protected:
    ZelVisFiltersStack() = default;
    virtual ~ZelVisFiltersStack();

private:
    std::vector<LayerMask> m_masks;
    std::vector<ZelRef<l_ZelVisFilter>> m_letters;
    std::vector<const l_ZelVisFilter*> m_cuts;
    uint32_t m_references = 1;
};
