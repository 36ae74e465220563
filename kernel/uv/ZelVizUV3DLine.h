#pragma once

#include "kernel/uv/TangentBlock.h"
#include "kernel/uv/ZelUVGeometry.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "platform/framework/ZelRef.h"

// A line that renders can refine for their view. Its duplicates are plain lines.
class ZelVizUV3DLine : public ZelViz3DLine {
public:
    using ZelViz3DLine::ZelViz3DLine;

    unsigned int GetId() override { return m_id; }
    virtual void SetId(unsigned int id) { m_id = id; }
    ZelUVGeometry* GetGeometry() override; // of two points: a new line, which says only that it is straight

    void Draw(ZelRender& render) override;
    void Draw(ZelRender& render, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport) override;

private:
    unsigned int m_id = 0;
};

// A line on an exact curve.
class ZelVizUV3DCanonicalLine : public ZelVizUV3DLine {
public:
    using ZelVizUV3DLine::ZelVizUV3DLine;

    void SetGeometry(ZelUVGeometry* geometry); // shared
    ZelUVGeometry* GetGeometry() override;     // with a reference for the caller
    HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, int allocate) override;

private:
    ZelRef<ZelUVGeometry> m_geometry;
};

// A line that keeps its tangents, one for each of its points. SetTangents takes over a block from ZelVizArrayPool.
class ZelVizUV3DStdLine : public ZelVizUV3DLine {
public:
    using ZelVizUV3DLine::ZelVizUV3DLine;

    void SetTangents(float* tangents) { m_tangents.Take(tangents, GetNumberOfPoints()); }
    HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, int allocate) override
    {
        return m_tangents.Get(tangents, count, allocated, allocate, GetNumberOfPoints());
    }

private:
    zel::TangentBlock m_tangents{zel::TangentBlock::Floats};
};

// The same in polar codes.
class ZelVizUV3DStdLineWithPolarTangents : public ZelVizUV3DLine {
public:
    using ZelVizUV3DLine::ZelVizUV3DLine;

    void SetTangents(unsigned short* tangents) { m_tangents.Take(tangents, GetNumberOfPoints()); }
    HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, int allocate) override
    {
        return ComputeTangents(tangents, count, allocated, allocate, 1);
    }
    virtual HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, int allocate,
                                    int renormalise)
    {
        return m_tangents.Get(tangents, count, allocated, allocate, GetNumberOfPoints(), renormalise);
    }
    virtual HRESULT ComputeTangents(double*& tangents, unsigned int& count, unsigned int& allocated, int allocate)
    {
        return m_tangents.Get(tangents, count, allocated, allocate, GetNumberOfPoints());
    }

private:
    zel::TangentBlock m_tangents{zel::TangentBlock::Polar};
};
