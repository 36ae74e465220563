/*
 * Edges that store their tangents instead of computing them from a curve, in three encodings:
 * floats, shorts and polar codes. Each class hands its block to a TangentBlock, which is told the
 * encoding once, and reads it back through ComputeTangents as floats, or for polar codes also as
 * doubles. The number of tangents is never passed in but taken from the indices, so these have to
 * be set first.
 */
#pragma once

#include "kernel/uv/TangentBlock.h"
#include "kernel/uv/ZelVizUV3DEdge.h"

// An edge that keeps its tangents, one for each of its indices, in their order. SetTangents follows the indices and
// takes over a block from ZelVizArrayPool.
class ZelVizUV3DStdEdge : public ZelVizUV3DEdge {
    ZEL_VIZ_KIND(ZelVizUV3DStdEdge, ZelVizMetaEdge)
    using ZelVizUV3DEdge::ZelVizUV3DEdge;
    ZelVizPrimitive* Duplicate() override { return new ZelVizUV3DStdEdge(*this); }

    // The count is read at this moment. If the edge later gets another number of indices, it needs
    // a new block, since ComputeTangents asks with the count of that later time.
    void SetTangents(float* tangents) { m_tangents.Take(tangents, GetIndices().count); }
    int HasExplicitTangents() override { return 1; }
    // The vertex buffer stays unnamed because stored tangents don't depend on the points.
    HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, ZelVizVertexBuffer*,
                            int allocate) override
    {
        return m_tangents.Get(tangents, count, allocated, allocate, GetIndices().count);
    }

private:
    zel::TangentBlock m_tangents{zel::TangentBlock::Floats};
};

// The same in half the memory.
class ZelVizUV3DStdEdgeWithShortTangents : public ZelVizUV3DEdge {
    ZEL_VIZ_KIND(ZelVizUV3DStdEdgeWithShortTangents, ZelVizMetaEdge)
    ZelVizPrimitive* Duplicate() override { return new ZelVizUV3DStdEdgeWithShortTangents(*this); }

    void SetTangents(short* tangents) { m_tangents.Take(tangents, GetIndices().count); }
    // Tells callers that the tangents are stored, where the base class answers 0.
    int HasExplicitTangents() override { return 1; }
    HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, ZelVizVertexBuffer*,
                            int allocate) override
    {
        return m_tangents.Get(tangents, count, allocated, allocate, GetIndices().count);
    }

private:
    zel::TangentBlock m_tangents{zel::TangentBlock::Shorts};
};

// The same in polar codes.
class ZelVizUV3DStdEdgeWithPolarTangents : public ZelVizUV3DEdge {
    ZEL_VIZ_KIND(ZelVizUV3DStdEdgeWithPolarTangents, ZelVizMetaEdge)
    ZelVizPrimitive* Duplicate() override { return new ZelVizUV3DStdEdgeWithPolarTangents(*this); }

    void SetTangents(unsigned short* tangents) { m_tangents.Take(tangents, GetIndices().count); }
    int HasExplicitTangents() override { return 1; }
    HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, ZelVizVertexBuffer* buffer,
                            int allocate) override
    {
        // Callers who only know the common signature get renormalised tangents; the overload below
        // leaves that choice to them.
        return ComputeTangents(tangents, count, allocated, buffer, allocate, 1);
    }
    virtual HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, ZelVizVertexBuffer*,
                                    int allocate, int renormalise)
    {
        return m_tangents.Get(tangents, count, allocated, allocate, GetIndices().count, renormalise);
    }
    // The type of the tangents pointer selects this overload. It has no renormalise argument.
    virtual HRESULT ComputeTangents(double*& tangents, unsigned int& count, unsigned int& allocated,
                                    ZelVizVertexBuffer*, int allocate)
    {
        return m_tangents.Get(tangents, count, allocated, allocate, GetIndices().count);
    }

private:
    zel::TangentBlock m_tangents{zel::TangentBlock::Polar};
};
