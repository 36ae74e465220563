#include "kernel/reps/ZelVizIterators.h"

#include "kernel/core/ZelVizBaseCodeExtensionID.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DGeomRep.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizVertexBufferRep.h"

#include <cmath>

constinit const ZelVizMetaClass ZelVizMetaIteratorPrimitive("ZelVizIteratorPrimitive", &ZelVizMetaUnknown);
constinit const ZelVizMetaClass ZelVizMetaIteratorBounding("ZelVizIteratorBounding", &ZelVizMetaUnknown);
constinit const ZelVizMetaClass ZelVizMetaIteratorFace("ZelVizIteratorFace", &ZelVizMetaIteratorBounding);
constinit const ZelVizMetaClass ZelVizMetaIteratorCurve("ZelVizIteratorCurve", &ZelVizMetaIteratorPrimitive);
constinit const ZelVizMetaClass ZelVizMetaIteratorEdge("ZelVizIteratorEdge", &ZelVizMetaIteratorPrimitive);
constinit const ZelVizMetaClass ZelVizMetaIteratorPoint("ZelVizIteratorPoint", &ZelVizMetaIteratorPrimitive);

ZelVizBaseCodeExtensionID
    ZelVizPrimitiveIteratorFactory::_ZelVizPrimitiveIteratorFactoryID(nullptr, nullptr,
                                                                      "ZelVizPrimitiveIteratorFactory", nullptr);

namespace {
class BagIterator : public ZelVizSceneGraphIterator {
public:
    explicit BagIterator(ZelRep& rep)
        : m_bag(rep.IsAKindOf(Zel3DBagRep::ClassName()) ? static_cast<Zel3DBagRep*>(&rep) : nullptr)
    {
    }
    HRESULT GetMatrix(Zel4x4Matrix& matrix) const override
    {
        const Zel4x4Matrix* const own = m_bag ? m_bag->GetMatrix() : nullptr;
        if (!own) return E_FAIL;
        matrix = *own;
        return S_OK;
    }
    // A drawing lies flat in the plane z = 0 of its own coordinates.
    HRESULT IsInPlane(const ZelMathPointf& origin, const ZelMathVectorf& normal) const override
    {
        constexpr float thickness = 0.005f, parallel = 0.99999f;
        if (!m_bag || !m_bag->IsAKindOf(Zel2DTo3DRep::ClassName())) return E_NOTIMPL;
        return std::fabs(normal.z) >= parallel * normal.Norm() && std::fabs(origin.z) < thickness ? S_OK : S_FALSE;
    }
    ZelVizCollectionIterator* GetCollection() const override { return nullptr; }

private:
    Zel3DBagRep* m_bag; // not owned
};
}

ZelVizSceneGraphIterator* CreateSceneGraphIterator(ZelRep& rep)
{
    return rep.GetChildren() ? new BagIterator(rep) : nullptr;
}

ZelVizMeasurableIterator* CreateMeasurableIterator(ZelVizPrimitive& primitive, ZelVizVertexBuffer* buffer)
{
    return new ZelVizMeasurableIterator(primitive, buffer);
}

// --- Sub-elements ---

ZelVizPrimitive* GetVizPrimitiveFromIndex(ZelVizVertexBufferRep* rep, unsigned int index)
{
    ZelVizGeomType kind;
    return rep ? rep->GetSubElement(index, kind) : nullptr;
}

ZelVizPrimitive* GetVizPrimitiveFromIndex(ZelVizMonoWireRep& rep, unsigned int index)
{
    switch (index) {
    case 0: return rep.GetFirstPoint();
    case 1: return rep.GetLastPoint();
    case 2: return rep.GetWireEdge();
    default: return nullptr;
    }
}

HRESULT GetCanonicalInformation(ZelRep& rep, list<int>& indices, list<ZelVizMeasurableIterator>& iterators)
{
    const auto append = [&](auto find, ZelVizVertexBuffer* buffer) {
        for (int i = 0; i < indices.Count(); ++i) {
            ZelVizPrimitive* const primitive = indices[i] ? find(unsigned(*indices[i])) : nullptr;
            iterators.Append(primitive ? CreateMeasurableIterator(*primitive, buffer) : nullptr);
        }
        return S_OK;
    };
    if (rep.IsAKindOf(ZelVizVertexBufferRep::MetaObject())) {
        auto& solid = static_cast<ZelVizVertexBufferRep&>(rep);
        return append([&](unsigned int i) { return GetVizPrimitiveFromIndex(&solid, i); }, solid.GetVertexBuffer());
    }
    if (rep.IsAKindOf(ZelVizMonoWireRep::MetaObject())) {
        auto& wire = static_cast<ZelVizMonoWireRep&>(rep);
        return append([&](unsigned int i) { return GetVizPrimitiveFromIndex(wire, i); }, nullptr);
    }
    return rep.IsAKindOf(Zel3DGeomRep::MetaObject()) ? E_NOTIMPL : E_FAIL;
}
