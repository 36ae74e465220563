#pragma once

#include "kernel/reps/Zel3DBagRep.h"

#include <vector>

class ZelVisFilter;

// A bag whose filters act on what lies below it, not on the bag itself. It shares its filters; when a scene is read
// from a file, each bag has filters of its own.
class Zel3DFilterBagRep : public Zel3DBagRep {
    ZEL_CLASS(Zel3DFilterBagRep, Zel3DBagRep)
    Zel3DFilterBagRep();
    Zel3DFilterBagRep& operator=(const Zel3DFilterBagRep& other); // takes over the filters, and nothing else
    ~Zel3DFilterBagRep() override;

    HRESULT AddFilter(ZelVisFilter* filter); // E_FAIL for one that is there
    HRESULT RemoveFilter(ZelVisFilter* filter);
    void EmptyFilters();
    const std::vector<ZelRef<ZelVisFilter>>& GetFilters() const { return m_filters; }
    int GetFilterNumber(unsigned int type) const; // filters of that type

    // Tables of 1024 layers: the hidden ones of the first layer filter, the visible ones for all of them.
    HRESULT GetLayerFilter(unsigned char* hidden) const;  // E_FAIL without a layer filter
    void UpdateLayerFilter(const unsigned char* visible); // of those whose mode is an Updated one

    void ComputeBoundingElement(int shownOnly) override;          // filters with automatic update follow the change
    void PlaceBounds(Zel3DBoundingSphere& bounds) const override; // with what filters draw themselves

protected:
    void BeginChildren(ZelRender& below) override;
    void EndChildren(ZelRender& below) override;

private:
    std::vector<ZelRef<ZelVisFilter>> m_filters; // as they are pushed
};
