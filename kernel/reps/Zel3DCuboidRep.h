#pragma once

#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelRef.h"

#include <vector>

class Zel3DLineGP;
class Zel3DPlanarFaceGP;

// A box, perhaps an oblique one, given by a corner and the three edges that start there. The mask chooses what is
// shown: bits 0 to 5 the faces (bits 0 to 2 those at the corner), bits 6 to 8 the edges along each of the three.
class Zel3DCuboidRep : public Zel3DRep {
public:
    explicit Zel3DCuboidRep(const int mask); // empty until Modify
    Zel3DCuboidRep(const ZelMathPointf& corner, const ZelMathVectorf& edge1, const ZelMathVectorf& edge2,
                   const ZelMathVectorf& edge3, const int color); // its faces
    ~Zel3DCuboidRep() override;

    void Modify(const ZelMathPointf& corner);
    void Modify(const ZelMathPointf& corner, const ZelMathVectorf& edge1, const ZelMathVectorf& edge2,
                const ZelMathVectorf& edge3);
    void BuildFaces();
    const ZelMathPointf& GetCentre() const { return m_centre; }

    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override;
    void DrawShading(ZelRender& render, int inside) override;

private:
    std::vector<ZelRef<Zel3DPlanarFaceGP>> m_faces; // in the order of their bits
    std::vector<ZelRef<Zel3DLineGP>> m_edges;
    ZelMathPointf m_corner, m_centre;
    ZelMathVectorf m_vectors[3];
    int m_mask;
};
