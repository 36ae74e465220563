#pragma once

#include "kernel/primitives/TubeGP.h"

#include <memory>

namespace zel {
struct CylinderNormals;
}

// A right circular cylinder with caps. It keeps one ring of points and the axis.
class Zel3DCylinderGP : public zel::TubeGP {
    ZEL_CLASS(Zel3DCylinderGP, Zel3DBoundingGP)
    Zel3DCylinderGP() = default; // without sides, until it is read from a stream
    // The axis leads from the base to the top. The sag decides on the number of sides; one that isn't between 0 and the
    // radius is replaced.
    Zel3DCylinderGP(const float* basePoint, const float* axis, float radius, float sag);
    ~Zel3DCylinderGP() override;

    void Draw(ZelRender& render) override;

    using zel::TubeGP::Get;
    int GetNumberOfSides() const { return int(m_base.size()); }
    bool TurnsAboutAxis() const; // seen from the top, the ring runs counter-clockwise
    // Not copies, but for the axes: the base ring and a normal for each of its points.
    void Get(const float** points, int* count, const float** normals, float* axis, float* unitAxis) const;
    // The same for pointers that aren't const. Nobody may write there: cylinders share the normals.
    void Get(float** points, int* count, float** normals, float* axis, float* unitAxis) const
    {
        Get(const_cast<const float**>(points), count, const_cast<const float**>(normals), axis, unitAxis);
    }
    // Unit vectors: the axis, and two across it that make a right-handed frame with it.
    void Get(float* axis, float* firstBase, float* secondBase, float* height, float* center) const;

    // Four rings of texture coordinates: for the base, for the top, then for both ends of the side.
    void ComputeTextureCoordinates(const ZelMappingOperator& mapping) override;
    size_t GetPlaceOfTexture(size_t vertex) const override;
    void ComputeBox() override;

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    Mesh MakeMesh() const override; // base ring, pairs of base and top points around the side, top ring
    size_t GetMeshSize() const override { return 4 * m_base.size(); }
    std::vector<ZelMathPointf> GetTop() const;
    ZelMathVectorf GetUnitAxis() const { return m_axis / m_axis.Norm(); }

    std::vector<ZelMathPointf> m_base;
    ZelMathVectorf m_axis;
    std::shared_ptr<const zel::CylinderNormals> m_normals;
};
