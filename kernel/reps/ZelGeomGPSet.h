#pragma once

#include "kernel/core/ZelGeomType.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelResult.h"

#include <memory>
#include <vector>

class Zel3DIndexedLineGPVBO;
class ZelGraphicPrimitive;

// The primitives of one type in a surfacic rep, and the attributes that they are drawn with. The sets of a rep are
// chained in ascending order of type; each owns the sets after it.
class ZelGeomGPSet {
public:
    static ZelGeomGPSet* Allocate(int count, ZelGeomType type); // of the class for the type, with empty slots
    virtual ~ZelGeomGPSet();
    ZelGeomGPSet(const ZelGeomGPSet&) = delete;
    ZelGeomGPSet& operator=(const ZelGeomGPSet&) = delete;

    ZelGeomType GetType() const { return m_type; }
    int GetCount() const { return int(m_gps.size()); }
    ZelGeomGPSet* GetNext() const { return m_next.get(); }
    void SetNext(ZelGeomGPSet* next); // owned from then on; the caller has the sets that were there

    virtual HRESULT Reallocate(int count); // only grows
    ZelGraphicPrimitive* GetGP(int index) const;
    HRESULT SetGP(int index, ZelGraphicPrimitive* gp); // takes over a reference

    virtual int HasGASPerGP() const { return 0; }
    virtual int IsNotStreamedGAS() const { return 0; }                              // computed for drawing, no data
    virtual ZelGraphicAttributeSet* GetGAS() const { return nullptr; }              // of all primitives
    virtual ZelGraphicAttributeSet* GetGAS(int /*index*/) const { return nullptr; } // of one
    virtual HRESULT SetGAS(ZelGraphicAttributeSet*) { return E_FAIL; }              // takes the set over
    virtual HRESULT SetGAS(int /*index*/, ZelGraphicAttributeSet*) { return E_FAIL; }

    // All lines of the set in one, for the GPU. Gone as soon as a primitive changes.
    Zel3DIndexedLineGPVBO* GetRegroupedLine() const { return m_regroupedLine.Get(); }
    void SetRegroupedLine(Zel3DIndexedLineGPVBO* line); // takes over a reference

protected:
    ZelGeomGPSet(int count, ZelGeomType type);
    // Takes the place of another set in the chain, with its primitives; the other one is left empty.
    void Replace(ZelGeomGPSet& other, ZelGeomGPSet* previous);

private:
    std::vector<ZelRef<ZelGraphicPrimitive>> m_gps;
    std::unique_ptr<ZelGeomGPSet> m_next;
    ZelRef<Zel3DIndexedLineGPVBO> m_regroupedLine;
    ZelGeomType m_type;
};

// Each primitive has attributes of its own.
class ZelGeomGPSetWithGAS : public ZelGeomGPSet {
public:
    ZelGeomGPSetWithGAS(int count, ZelGeomType type);
    HRESULT Reallocate(int count) override;
    int HasGASPerGP() const override { return 1; }
    using ZelGeomGPSet::GetGAS;
    using ZelGeomGPSet::SetGAS;
    ZelGraphicAttributeSet* GetGAS(int index) const override;
    HRESULT SetGAS(int index, ZelGraphicAttributeSet* set) override; // takes the set over

private:
    std::vector<std::unique_ptr<ZelGraphicAttributeSet>> m_sets;
};

class ZelGeomGPSetWithNotStreamedGAS;

// All primitives share one attribute set, which may be missing.
class ZelGeomGPSetWithoutGAS : public ZelGeomGPSet {
public:
    ZelGeomGPSetWithoutGAS(int count, ZelGeomType type) : ZelGeomGPSet(count, type) {}
    // In the place of the other set, which is deleted. previous is the set before it; without one the caller has the
    // head of the chain, and replaces it.
    ZelGeomGPSetWithoutGAS(ZelGeomGPSetWithNotStreamedGAS& other, ZelGeomGPSet* previous);
    using ZelGeomGPSet::GetGAS;
    using ZelGeomGPSet::SetGAS;
    ZelGraphicAttributeSet* GetGAS() const override { return m_set.get(); }
    HRESULT SetGAS(ZelGraphicAttributeSet* set) override;

private:
    friend class ZelGeomGPSetWithNotStreamedGAS;
    std::unique_ptr<ZelGraphicAttributeSet> m_set;
};

// Its primitives are drawn with attributes computed for each, such as the colours that edges take from their faces.
class ZelGeomGPSetWithNotStreamedGAS : public ZelGeomGPSetWithoutGAS {
public:
    ZelGeomGPSetWithNotStreamedGAS(ZelGeomGPSetWithoutGAS& other, ZelGeomGPSet* previous); // as above
    HRESULT Reallocate(int count) override;
    int IsNotStreamedGAS() const override { return 1; }
    using ZelGeomGPSetWithoutGAS::GetGAS;
    using ZelGeomGPSetWithoutGAS::SetGAS;
    ZelGraphicAttributeSet* GetGAS(int index) const override;
    HRESULT SetGAS(int index, ZelGraphicAttributeSet* set) override; // copies

private:
    friend class ZelGeomGPSetWithoutGAS;
    mutable std::vector<ZelGraphicAttributeSet> m_values;
};
