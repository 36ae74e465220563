// The cell of the clipping volume's partition. Face i lies opposite corner i and lists the others in rising order; the
// edges are (0,1) (0,2) (0,3) (1,2) (1,3) (2,3), numbered from 0 here and from 1 where a plane cuts them.
#pragma once

#include "kernel/clipping/ZelVisPolyhedron.h"
#include "platform/framework/ZelColl.h"

#include <memory>
#include <vector>

class ZelMathPlane;
class ZelVisClippingGeom;
class ZelVisPentahedron;

class ZelVisTetrahedron : public ZelVisPolyhedron {
public:
    enum Validity : unsigned char { Degenerate = 0, Valid = 1, Removed = 2 };
    static constexpr int EdgeEnds[6][2] = {{0, 1}, {0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}};
    static constexpr int FaceCorners[4][3] = {{1, 2, 3}, {0, 2, 3}, {0, 1, 3}, {0, 1, 2}};

    // Null for a missing or repeated corner.
    static ZelVisTetrahedron* Create(const ZelVisPolyhedronVertex** corners);
    static ZelVisTetrahedron* Create(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                                     const ZelVisPolyhedronVertex* c, const ZelVisPolyhedronVertex* d);
    ~ZelVisTetrahedron() override;

    int GetNumberOfVertices() const override { return 4; }
    double GetVolume() const override;
    int BelongToPolyhedron(const ZelVisPolyhedronVertex* vertex) const override // 1, 2, 4 or 8 names the corner
    {
        for (int i = 0; i < 4; ++i)
            if (m_corners[i] == vertex) return 1 << i;
        return 0;
    }
    bool HoldsTriangle(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                       const ZelVisPolyhedronVertex* c) const
    {
        return BelongToPolyhedron(a) && BelongToPolyhedron(b) && BelongToPolyhedron(c);
    }
    // Above 0 when the corners 1, 2, 3 turn counter-clockwise seen from corner 0's far side.
    double GetSignedVolume() const;

    // Corners, faces, edges.
    ZelVisPolyhedronVertex* GetVertex(int i, HRESULT& result) const;
    ZelVisPolyhedronVertex* const* GetVertices() const { return m_corners; }
    HRESULT GetOthersVertices(const ZelVisPolyhedronVertex* vertex, const ZelVisPolyhedronVertex** others) const;
    HRESULT GetOthersVertices(int i, const ZelVisPolyhedronVertex** others) const;
    HRESULT GetVerticesFromEdge(int edge, const ZelVisPolyhedronVertex** ends) const;
    HRESULT GetEdgeFromVertices(const ZelVisPolyhedronVertex** ends, int& edge) const;
    HRESULT GetFaceNumFromVertices(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                                   const ZelVisPolyhedronVertex* c, int& face) const; // -1 on failure
    HRESULT GetFaceNumFromVertices(const ZelVisPolyhedronVertex** corners, int& face) const;
    HRESULT GetNumFaceFromPoint(const ZelVisPolyhedronVertex** corners, int& face); // as it was on failure

    // Neighbours across the faces; no references are held.
    ZelVisTetrahedron* GetAdjacentTetrahedronFromOppositeVertex(const ZelVisPolyhedronVertex* vertex);
    ZelVisTetrahedron* GetAdjacentTetrahedronFromFace(int i) const;
    HRESULT GetAdjacentTetrahedron(int i, ZelVisTetrahedron*& neighbour) const;
    HRESULT SetAdjacentTetrahedron(int i, ZelVisTetrahedron* neighbour);
    void ReplaceAdjacentTetrahedron(const ZelVisTetrahedron* old, ZelVisTetrahedron* neighbour);
    int GetNumberOfNeighbour() const;
    // Both name each other across the triangle; E_FAIL, with nothing changed, unless both hold it.
    static HRESULT Join(ZelVisTetrahedron* a, ZelVisTetrahedron* b, const ZelVisPolyhedronVertex* const* triangle);

    // An edge shorter than 0.0002 makes a degenerate cell. The flags clear the edges that may be collapsed: those, or
    // the shortest one when none is that short.
    static int ComputeValidity(const ZelVisPolyhedronVertex* const* corners);
    int ComputeValidity(int* edges);
    Validity GetValidity() const { return m_validity; }
    void SetValidity(Validity validity) { m_validity = validity; }
    void ReplacePoint(const ZelVisPolyhedronVertex* old, const ZelVisPolyhedronVertex* vertex);

    // Zones count from 1. SetZoneNum keeps a signed byte of what it is given; AssignZone takes any number.
    HRESULT SetZoneNum(int zone);
    void AssignZone(int zone) { m_zone = zone; }
    HRESULT GetZoneNum(int& zone) const;
    int IsZoneNumDefined() const { return m_zone >= 0; }

    // The cut by a section plane. `cutPoints` and `cutEdges` have room for 4, `onPlane` for 3; the caller releases the
    // points. The result is a cut type of the table in ZelVisClipGeomTetrahedraGenerator.h.
    void InitForSubdivision();
    bool IsSubdivisionDone() const { return m_subdivision && m_subdivision->done; }
    void SetSubdivisionDone(bool done);
    int IntersectWithPlane(const ZelVisClippingGeom* geometry, const ZelMathPlane& plane, int geometryNumber,
                           int sectionNumber, ZelVisPolyhedronVertex** cutPoints, int* cutEdges, int* onPlane);
    // For cells that the section doesn't reach: they follow the cuts of their neighbours. `computed` is 1 when these
    // didn't close, and the cell cut its other edges itself.
    int IntersectWithPlaneForLimitrophTetrahedron(const ZelVisClippingGeom* geometry, const ZelMathPlane& plane,
                                                  int geometryNumber, int sectionNumber,
                                                  ZelVisPolyhedronVertex** cutPoints, int* cutEdges, int* onPlane,
                                                  int& computed);
    // 0 nothing, 1 a new cut point, 2 a on the plane, 3 b, 4 both, 5 cut before, -1 no memory.
    int ComputeIntersectionPointWithEdge(int& count, const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                                         ZelVisPolyhedronVertex** cutPoints, const ZelMathPlane& plane, int* cutEdges,
                                         int edge, int sectionNumber, int geometryNumber) const;
    void UpdateNeighbourEdge(const ZelVisPolyhedronVertex** ends, ZelVisPolyhedronVertex* cut);
    ZelVisPolyhedronVertex* GetCutVertex(int edge) const; // 1 to 6; null when the edge isn't cut

    // The cells that replace this one. A link tells for each face of a child on which face of this cell it lies, -1 for
    // inside.
    HRESULT SetNewSubdivision(ZelVisTetrahedron* child, char* link);
    HRESULT SetNewSubdivision(ZelVisPentahedron* child, char* link);
    virtual HRESULT GetNewSubdivision(ZelVisPolyhedron** children) const;
    HRESULT GetNewSubdivisionFaceLink(int i, char* link) const;
    // 0 none, 1 two tetrahedra, 2 three, 3 a tetrahedron and a pentahedron, 4 two pentahedra, 5 anything else.
    int GetSubdivisionType() const;
    ZelVisTetrahedron* GetSubTetraForFace(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                                          const ZelVisPolyhedronVertex* c);
    HRESULT ComputeNeighbourForChildren();
    HRESULT UpdateLinkForPentahedronSubdivision(ZelVisPentahedron* child, char* link);
    HRESULT UpdateLinkForTetraFromPenta(ZelVisTetrahedron* t1, ZelVisTetrahedron* t2, ZelVisTetrahedron* t3,
                                        ZelVisTetrahedron* t4, const ZelVisPolyhedronVertex** f1,
                                        const ZelVisPolyhedronVertex** f2, const ZelVisPolyhedronVertex** f3,
                                        const ZelVisPolyhedronVertex** f4);

    // On which sections the faces lie. State of a face: 0 not examined, 1 on no section, 2 on at least one.
    void InitForFullZoneComputing();
    void EmptyForFullZoneComputing();
    bool IsListedAsLimitroph() const { return m_faces && m_faces->listed; }
    void SetListedAsLimitroph();
    void GetGeomAndSectionNumToFaceAsDone(int face, int& state) const;
    void SetGeomAndSectionNumToFaceAsDone(int face, int state);
    HRESULT SetGeomAndSectionNumToFaceAsDone(const ZelVisPolyhedronVertex** corners, ZelRawCollint& geometries,
                                             ZelRawCollint& sections);
    HRESULT GetGeomAndSectionNumForFace(int face, ZelRawCollint& geometries, ZelRawCollint& sections) const;
    HRESULT AddGeomAndSectionNumToFace(int face, int geometry, int section);
    HRESULT AddGeomAndSectionNum(unsigned int packed);
    HRESULT RemoveGeomAndSectionNum(unsigned int packed);
    HRESULT ConvertGeomAndSectionNum(int geometry, int section, int face, unsigned int& packed) const;
    HRESULT ConvertGeomAndSectionNum(unsigned int packed, int& geometry, int& section, int& face) const;

private:
    struct Subdivision {
        bool done = false;
        ZelVisPolyhedronVertex* cuts[6] = {};
        ZelVisPolyhedron* children[3] = {};
        short links[3] = {}; // three bits a face, 4 for inside
        ~Subdivision() { Clear(); }
        void Clear();
    };
    struct FaceSections {
        bool listed = false;
        unsigned char states = 0;           // two bits a face
        std::vector<unsigned int> sections; // face, geometry, section
    };

    explicit ZelVisTetrahedron(const ZelVisPolyhedronVertex* const* corners);
    HRESULT SetChild(ZelVisPolyhedron* child, const char* link, int faceCount, int places);
    void JoinDescendant(ZelVisTetrahedron& descendant);
    void MarkCorners(const ZelMathPlane& plane, int geometryNumber, int sectionNumber);
    int TakeRecordedCuts(ZelVisPolyhedronVertex** cutPoints, int* cutEdges) const;
    bool CutOtherEdges(const ZelMathPlane& plane, int geometryNumber, int sectionNumber, int& count,
                       ZelVisPolyhedronVertex** cutPoints, int* cutEdges, int* onPlane, int& onPlaneCount) const;
    void ShareCuts(ZelVisPolyhedronVertex** cutPoints, const int* cutEdges);

    ZelVisPolyhedronVertex* m_corners[4];
    ZelVisTetrahedron* m_neighbours[4] = {};
    Validity m_validity = Valid;
    int m_zone = -1;
    std::unique_ptr<Subdivision> m_subdivision;
    std::unique_ptr<FaceSections> m_faces;
};
