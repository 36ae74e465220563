#pragma once

#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/vertexbuffers/ZelOutlineBuilder.h"

#include <array>
#include <memory>
#include <vector>

// A parallelepiped, given by a corner and the three edge vectors that start there, in any order. A mask chooses its
// faces, in the bits 0 to 5, and the four edges along each vector, in the bits 6 to 8. Without all faces it is no
// solid, and one sees into it. Views of lines alone show the edges of its faces, too. It goes by the class name of its
// base.
class Zel3DCuboidRep : public Zel3DRep {
public:
    explicit Zel3DCuboidRep(const int mask); // draws nothing until it is modified
    Zel3DCuboidRep(const ZelMathPointf& corner, const ZelMathVectorf& vector1, const ZelMathVectorf& vector2,
                   const ZelMathVectorf& vector3, const int color); // all faces, no edges

    void Modify(const ZelMathPointf& corner);
    void Modify(const ZelMathPointf& corner, const ZelMathVectorf& vector1, const ZelMathVectorf& vector2,
                const ZelMathVectorf& vector3);
    int GetMask() const { return m_mask; }
    const ZelMathPointf& GetCorner() const { return m_corner; }
    const ZelMathVectorf& GetVector(int index) const { return m_vectors[index]; }
    int GetFaceCount() const { return int(m_faces.size()); }
    Zel3DPlanarFaceGP* GetFace(int index) const { return m_faces[size_t(index)].gp.get(); } // in the order of the mask

    const ZelOutlineBuilder* GetOutlineBuilder() override;
    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override; // the edges
    void DrawShading(ZelRender& render, int inside) override;

private:
    struct Face {
        ZelPrimitivePtr<Zel3DPlanarFaceGP> gp;
        float shorterSide;
    };
    void BuildFaces();
    void AddFace(const ZelMathPointf& corner, const ZelMathVectorf& a, const ZelMathVectorf& b);
    void AddEdges(int along, int aside, int beside); // numbers of the vectors
    void BuildWires();
    bool IsSolid() const { return (m_mask & 0x3F) == 0x3F; }
    std::array<ZelMathVectorf, 3> FindNormals() const;

    std::vector<Face> m_faces;
    std::vector<ZelPrimitivePtr<Zel3DLineGP>> m_edges;
    ZelPrimitivePtr<Zel3DLineGP> m_wires; // the other edges of the faces; null: there are none
    std::unique_ptr<ZelOutlineBuilder> m_outlineBuilder;
    ZelMathPointf m_corner;
    ZelMathVectorf m_vectors[3] = {{1, 0, 0}, {1, 0, 0}, {1, 0, 0}};
    const int m_mask;
};
