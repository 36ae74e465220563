#pragma once

#include "kernel/core/ZelGeomType.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelVizAllocator.h"
#include "kernel/vertexbuffers/ZelVizPrimitive.h"

// The viz primitives of one kind that a vertex-buffer rep draws over one buffer. It owns them; entries may be null.
class ZelVizPrimitiveSet {
    ZEL_VIZ_POOL_STORAGE
    ZelVizPrimitiveSet() = default;
    // The array becomes the set's: from ZelVizArrayPool when poolArray isn't 0, else from new[].
    ZelVizPrimitiveSet(unsigned int count, ZelVizPrimitive** primitives, ZelVizGeomType kind, unsigned char poolArray);
    ZelVizPrimitiveSet(const ZelVizPrimitiveSet&) = delete;
    ZelVizPrimitiveSet& operator=(const ZelVizPrimitiveSet&) = delete;
    virtual ~ZelVizPrimitiveSet();
    void Destroy(); // frames that may draw it keep it until they have ended

    ZelVizGeomType GetKind() const { return ZelVizGeomType(m_kind); }
    unsigned int GetCount() const { return m_count; }
    ZelVizPrimitive* GetPrimitive(unsigned int i) const { return i < m_count ? m_primitives[i] : nullptr; }
    void SetPrimitive(unsigned int i, ZelVizPrimitive* primitive)
    {
        m_primitives[i] = primitive;
    } // the old one is the caller's
    void SetOwnsPrimitives(bool on) { m_ownsPrimitives = on; }
    void DuplicateBorrowed(); // before a change: primitives that aren't the set's give way to copies that are

    virtual void Stream(ZelStreamer& streamer, int tag); // entries without a record of their own are left out
    virtual void UnStream(ZelStreamer& streamer);        // into an empty set, behind the tag
    static bool HasRecord(ZelVizPrimitive* primitive);
    virtual ZelGraphicAttributeSet* GetGraphicAttributeSet(unsigned int) { return nullptr; }
    virtual ZelGraphicAttributeSet* GetGraphicAttributeSet() { return nullptr; }
    virtual int WithGAS(); // 1: each primitive has attributes of its own

protected:
    template<class Item> static void FreeArray(Item* items, unsigned int count, bool pooled)
    {
        if (pooled)
            ZelVizArrayPool::FreeArray(unsigned(count * sizeof(Item)), items);
        else
            delete[] items;
    }
    bool IsPooled() const { return m_poolArray; }

private:
    unsigned int m_kind : 5 = ZelGeomNone;
    unsigned int m_ownsPrimitives : 1 = 1;
    unsigned int m_poolArray : 1 = 0;
    unsigned int m_count : 25 = 0;
    ZelVizPrimitive** m_primitives = nullptr;
};

// All primitives share one set of attributes.
class ZelVizSimplePrimitiveSet : public ZelVizPrimitiveSet {
public:
    ZelVizSimplePrimitiveSet() = default;
    // Null attributes: the defaults of the kind.
    ZelVizSimplePrimitiveSet(unsigned int count, ZelVizPrimitive** primitives, const ZelGraphicAttributeSet* attributes,
                             ZelVizGeomType kind, unsigned char poolArray);

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;
    void ComputeAttribute();
    ZelGraphicAttributeSet* GetGraphicAttributeSet(unsigned int) override { return &m_attributes; }
    ZelGraphicAttributeSet* GetGraphicAttributeSet() override { return &m_attributes; }
    int WithGAS() override { return 0; }

private:
    ZelGraphicAttributeSet m_attributes;
};

// Each primitive has its own.
class ZelVizExtendedPrimitiveSet : public ZelVizPrimitiveSet {
public:
    ZelVizExtendedPrimitiveSet() = default;
    ZelVizExtendedPrimitiveSet(unsigned int count, ZelVizPrimitive** primitives, ZelGraphicAttributeSet* attributes,
                               ZelVizGeomType kind, unsigned char poolArray); // both arrays become the set's
    ~ZelVizExtendedPrimitiveSet() override;

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;
    using ZelVizPrimitiveSet::GetGraphicAttributeSet;
    ZelGraphicAttributeSet* GetGraphicAttributeSet(unsigned int i) override
    {
        return m_attributes && i < GetCount() ? &m_attributes[i] : nullptr;
    }
    int WithGAS() override { return 1; }
    void OptimizeAttributesArray() {} // they are as small as they get

private:
    ZelGraphicAttributeSet* m_attributes = nullptr;
};
