// A triangular prism, left when a plane cuts a tetrahedron, and its division into tetrahedra. Lateral edge i joins
// corner i of both bases. Faces: 0 first base, 1 to 3 the sides of the lateral edges (0,1) (1,2) (0,2), 4 second base.
#pragma once

#include "kernel/clipping/ZelVisPolyhedron.h"

class ZelVisTetrahedron;

class ZelVisPentahedron : public ZelVisPolyhedron {
public:
    static ZelVisPentahedron* Create(const ZelVisPolyhedronVertex** base1, const ZelVisPolyhedronVertex** base2);
    ~ZelVisPentahedron() override;

    int GetNumberOfVertices() const override { return 6; }
    double GetVolume() const override;
    int BelongToPolyhedron(const ZelVisPolyhedronVertex* vertex) const override; // 1 to 3, 4 to 6 by base

    HRESULT GetPoint(int base, int i, const ZelVisPolyhedronVertex*& vertex) const;     // both count from 1
    HRESULT GetPointsFromFace(int face, const ZelVisPolyhedronVertex** corners) const;  // in order around it
    HRESULT GetFaceFromPoints(const ZelVisPolyhedronVertex** corners, int& face) const; // the fourth may be null

    // A side face is split by the diagonal that the cell behind it uses already, or else by one of its own choice. When
    // the three diagonals leave no split into three, eight cells around an added centre do it.
    HRESULT DivideInTetrahedron(const ZelVisTetrahedron* parent, char* link);
    HRESULT DivideInTetrahedronWithNeighboursInfo(HRESULT r1, HRESULT r2, HRESULT r3, const ZelVisPolyhedronVertex* d1a,
                                                  const ZelVisPolyhedronVertex* d1b, const ZelVisPolyhedronVertex* d2a,
                                                  const ZelVisPolyhedronVertex* d2b, const ZelVisPolyhedronVertex* d3a,
                                                  const ZelVisPolyhedronVertex* d3b);
    ZelVisTetrahedron* const* GetTetrahedra() const { return m_tetrahedra; } // 8 places, null after the last

    // The diagonal that the cell behind a side face imposes; the one that this division uses.
    HRESULT FaceSubdivision(int face, const ZelVisTetrahedron* parent, char* link, const ZelVisPolyhedronVertex*& a,
                            const ZelVisPolyhedronVertex*& b) const;
    HRESULT FaceSubdivision(const ZelVisPolyhedronVertex* p0, const ZelVisPolyhedronVertex* p1,
                            const ZelVisPolyhedronVertex* p2, const ZelVisPolyhedronVertex* p3,
                            const ZelVisPolyhedronVertex*& a, const ZelVisPolyhedronVertex*& b) const;
    HRESULT GetSubdivisionTetrahedraFromFace(int face, const ZelVisPolyhedronVertex** triangle1, ZelVisTetrahedron*& t1,
                                             const ZelVisPolyhedronVertex** triangle2, ZelVisTetrahedron*& t2) const;
    ZelVisTetrahedron* GetTetraLinkWithFace(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                                            const ZelVisPolyhedronVertex* c, int exclude) const;
    void CreateInternalLink();

    static int ComputeValidity(const ZelVisPolyhedronVertex** base1, const ZelVisPolyhedronVertex** base2);
    // Which corner of the second base lies on the lateral edge of corner i of the first.
    static int DefineLinkPointInSecondBase(const ZelVisPolyhedronVertex** base1, const ZelVisPolyhedronVertex** base2,
                                           int i);

private:
    ZelVisPentahedron(const ZelVisPolyhedronVertex** base1, const ZelVisPolyhedronVertex** base2);

    const ZelVisPolyhedronVertex* m_corners[2][3];
    ZelVisTetrahedron* m_tetrahedra[8] = {};
};
