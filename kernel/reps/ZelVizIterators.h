// Walks over reps and their elements from outside: what lies in a plane, and exact geometry for measuring tools.
#pragma once

#include "kernel/core/ZelVizBaseCodeExtension.h"
#include "kernel/core/ZelVizMetaClass.h"
#include "platform/framework/ZelList.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel4x4Matrix;
class ZelDynamicGP;
class ZelRep;
class ZelVizMonoWireRep;
class ZelVizPrimitive;
class ZelVizVertexBuffer;
class ZelVizVertexBufferRep;

extern const ZelVizMetaClass ZelVizMetaIteratorPrimitive, ZelVizMetaIteratorBounding, ZelVizMetaIteratorFace,
    ZelVizMetaIteratorCurve, ZelVizMetaIteratorEdge, ZelVizMetaIteratorPoint;

// One element met on the way. Plane tests: 0 in the plane, other codes that don't fail: not, E_NOTIMPL: can't tell.
class ZelVizIteratorItem : public ZelVizBaseIUnknown {
public:
    using ZelVizBaseIUnknown::IsAKindOf;
    virtual int IsAKindOf(const ZelVizMetaClass& kind) const = 0;
    virtual HRESULT IsInPlane(const ZelMathPointf&, const ZelMathVectorf&) const { return E_NOTIMPL; }
    // Kinds 2, 3 and 4 never lie in a plane; E_NOTIMPL: tessellated.
    virtual HRESULT GetCanonicalGeometry(int&) const { return E_NOTIMPL; }
    virtual int GetNumberOfPoints() const { return 0; } // of curves, edges and point sets; 0 counts as in the plane
    virtual ZelMathPoint GetPoint(int) const { return {}; }
};

class ZelVizCollectionIterator : public ZelVizBaseIUnknown {
public:
    // One reference; null at the end. E_NOTIMPL there: not all could be walked.
    virtual HRESULT GetNext(ZelVizIteratorItem*& item) = 0;
};

class ZelVizSceneGraphIterator : public ZelVizBaseIUnknown {
public:
    virtual HRESULT GetMatrix(Zel4x4Matrix& matrix) const = 0; // the rep's own; fails without one
    // In coordinates below the matrix. A code that fails: ask the children.
    virtual HRESULT IsInPlane(const ZelMathPointf& origin, const ZelMathVectorf& normal) const = 0;
    virtual ZelVizCollectionIterator* GetCollection() const = 0; // one reference, or null
};
// One reference; null for a rep that can't have children.
ZelVizSceneGraphIterator* CreateSceneGraphIterator(ZelRep& rep);

// Elements of dynamic primitives come from whoever registers this.
class ZelVizPrimitiveIteratorFactory : public ZelVizBaseCodeExtension {
public:
    static ZelVizBaseCodeExtensionID _ZelVizPrimitiveIteratorFactoryID;
    virtual ZelVizIteratorItem* CreateIterator(ZelDynamicGP& primitive) = 0; // one reference, or null
};

// One primitive with what its numbers refer to, for measuring tools.
class ZelVizMeasurableIterator {
public:
    ZelVizMeasurableIterator(ZelVizPrimitive& primitive, ZelVizVertexBuffer* buffer)
        : m_primitive(primitive), m_buffer(buffer)
    {
    }
    virtual ~ZelVizMeasurableIterator() = default;
    ZelVizPrimitive& GetPrimitive() const { return m_primitive; }
    ZelVizVertexBuffer* GetVertexBuffer() const { return m_buffer; } // null for the primitives of a wire rep

private:
    ZelVizPrimitive& m_primitive;
    ZelVizVertexBuffer* m_buffer;
};
ZelVizMeasurableIterator* CreateMeasurableIterator(ZelVizPrimitive& primitive, ZelVizVertexBuffer* buffer);

// --- Sub-elements by the numbers that picks give them; null outside ---
ZelVizPrimitive* GetVizPrimitiveFromIndex(ZelVizVertexBufferRep* rep, unsigned int index);
ZelVizPrimitive* GetVizPrimitiveFromIndex(ZelVizMonoWireRep& rep, unsigned int index);
// An iterator for each number, the caller's; null for a number that names nothing. Reps of other kinds refuse.
HRESULT GetCanonicalInformation(ZelRep& rep, list<int>& indices, list<ZelVizMeasurableIterator>& iterators);
