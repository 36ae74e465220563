/*
 * Keeps one four-cornered cell of the partition: its corners, faces, neighbours, validity, zone
 * and the sections on its faces. Create turns bad corners away before the constructor takes a
 * reference on each; the destructor and ReplacePoint give these back. Lookups by vertex compare
 * pointers, not positions, and lead to a corner number, which also numbers the opposite face and
 * the neighbour across it. The face records exist only between InitForFullZoneComputing and
 * EmptyForFullZoneComputing; outside that span the functions that read or write them fail or do
 * nothing.
 */
#include "kernel/clipping/ZelVisTetrahedron.h"

#include "kernel/clipping/ZelVisPolyhedronVertex.h"

#include <cmath>

namespace {
// Compared with squared lengths, which saves the roots: 0.0002 * 0.0002 = 4e-8.
constexpr double squaredShortEdge = 4e-8;
// The two top bits of a 32-bit entry hold the face, 0 to 3; the 30 below are left for geometry and
// section.
constexpr int faceShift = 30;

// Serves for corner numbers too, since face i and corner i share their number.
bool isFace(int i) { return i >= 0 && i < 4; }

// The squared lengths in the order of the edges; false for a missing corner.
bool squaredEdges(const ZelVisPolyhedronVertex* const* corners, double (&squares)[6])
{
    // All corners are checked before the first distance is taken, so on false the squares are left
    // unwritten.
    for (int i = 0; i < 4; ++i)
        if (!corners[i]) return false;
    for (int e = 0; e < 6; ++e) {
        const auto& [from, to] = ZelVisTetrahedron::EdgeEnds[e];
        squares[e] = corners[from]->point.SquareDistanceTo(corners[to]->point);
    }
    return true;
}
}

ZelVisTetrahedron* ZelVisTetrahedron::Create(const ZelVisPolyhedronVertex** corners)
{
    // Each pair is compared once, by pointer. Two different vertices at the same place pass here
    // and make a cell that is marked Degenerate.
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j <= i; ++j)
            if (!corners[i] || (j < i && corners[i] == corners[j])) return nullptr;
    return new ZelVisTetrahedron(corners);
}

ZelVisTetrahedron* ZelVisTetrahedron::Create(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                                             const ZelVisPolyhedronVertex* c, const ZelVisPolyhedronVertex* d)
{
    const ZelVisPolyhedronVertex* corners[] = {a, b, c, d};
    return Create(corners);
}

ZelVisTetrahedron::ZelVisTetrahedron(const ZelVisPolyhedronVertex* const* corners)
{
    for (int i = 0; i < 4; ++i) {
        // Cells mark their shared corners with the sections that come through them.
        m_corners[i] = const_cast<ZelVisPolyhedronVertex*>(corners[i]);
        // One reference for each place in m_corners; ReplacePoint has to keep that balance for the
        // destructor.
        m_corners[i]->AddRef();
    }
    // A cell with a short edge is still built, so callers have to ask GetValidity.
    m_validity = ComputeValidity(m_corners) ? Valid : Degenerate;
}

ZelVisTetrahedron::~ZelVisTetrahedron()
{
    for (auto* corner : m_corners) corner->Release();
}

double ZelVisTetrahedron::GetSignedVolume() const
{
    const ZelMathPoint& origin = m_corners[0]->point;
    const ZelMathVector a = m_corners[1]->point - origin, b = m_corners[2]->point - origin,
                        c = m_corners[3]->point - origin;
    // The triple product of the edges from corner 0 is six times the volume. Corners at the origin
    // and one unit along x, y and z give 1/6; swapping two corners turns the sign.
    return (a ^ b) * c / 6.0;
}

double ZelVisTetrahedron::GetVolume() const { return std::abs(GetSignedVolume()); }

// Corners, faces, edges

ZelVisPolyhedronVertex* ZelVisTetrahedron::GetVertex(int i, HRESULT& result) const
{
    result = isFace(i) ? S_OK : E_FAIL;
    return isFace(i) ? m_corners[i] : nullptr;
}

HRESULT ZelVisTetrahedron::GetOthersVertices(const ZelVisPolyhedronVertex* vertex,
                                             const ZelVisPolyhedronVertex** others) const
{
    // Turns the vertex into its corner number; a vertex that isn't a corner leaves `others`
    // untouched.
    for (int i = 0; i < 4; ++i)
        if (m_corners[i] == vertex) return GetOthersVertices(i, others);
    return E_FAIL;
}

HRESULT ZelVisTetrahedron::GetOthersVertices(int i, const ZelVisPolyhedronVertex** others) const
{
    if (!isFace(i)) return E_FAIL;
    // The three others are the corners of face i, in rising order: for corner 1 they are 0, 2 and
    // 3. No references are added.
    for (int k = 0; k < 3; ++k) others[k] = m_corners[FaceCorners[i][k]];
    return S_OK;
}

HRESULT ZelVisTetrahedron::GetVerticesFromEdge(int edge, const ZelVisPolyhedronVertex** ends) const
{
    if (edge < 0 || edge > 5) return E_FAIL;
    for (int k = 0; k < 2; ++k) ends[k] = m_corners[EdgeEnds[edge][k]];
    return S_OK;
}

HRESULT ZelVisTetrahedron::GetEdgeFromVertices(const ZelVisPolyhedronVertex** ends, int& edge) const
{
    // Each answer is a single bit, so the sum names the pair whatever its order: corners 0 and 3
    // give 1 + 8 = 9, which only edge 2 has. The same vertex twice gives 2, 4, 8 or 16, which no
    // edge has, and fails.
    const int first = BelongToPolyhedron(ends[0]), second = BelongToPolyhedron(ends[1]);
    if (!first || !second) return E_FAIL;
    for (int e = 0; e < 6; ++e)
        if (first + second == (1 << EdgeEnds[e][0]) + (1 << EdgeEnds[e][1])) {
            edge = e;
            return S_OK;
        }
    return E_FAIL;
}

HRESULT ZelVisTetrahedron::GetFaceNumFromVertices(const ZelVisPolyhedronVertex* a, const ZelVisPolyhedronVertex* b,
                                                  const ZelVisPolyhedronVertex* c, int& face) const
{
    face = -1;
    if (!HoldsTriangle(a, b, c)) return E_FAIL;
    // Stops at the first corner that isn't in the triangle, which is the one opposite the face:
    // corners 0, 1 and 3 give face 2. Three vertices can't match four different corners, so the
    // loop ends at 3 at the latest.
    for (face = 0; m_corners[face] == a || m_corners[face] == b || m_corners[face] == c;) ++face;
    return S_OK;
}

HRESULT ZelVisTetrahedron::GetFaceNumFromVertices(const ZelVisPolyhedronVertex** corners, int& face) const
{
    return GetFaceNumFromVertices(corners[0], corners[1], corners[2], face);
}

HRESULT ZelVisTetrahedron::GetNumFaceFromPoint(const ZelVisPolyhedronVertex** corners, int& face)
{
    // The overload called here writes -1 when it fails; the local keeps that from the caller.
    int found = -1;
    if (GetFaceNumFromVertices(corners, found) != S_OK) return E_FAIL;
    face = found;
    return S_OK;
}

// Neighbours

ZelVisTetrahedron* ZelVisTetrahedron::GetAdjacentTetrahedronFromOppositeVertex(const ZelVisPolyhedronVertex* vertex)
{
    // Null means either that the vertex isn't a corner or that no cell lies across its face.
    for (int i = 0; i < 4; ++i)
        if (m_corners[i] == vertex) return m_neighbours[i];
    return nullptr;
}

ZelVisTetrahedron* ZelVisTetrahedron::GetAdjacentTetrahedronFromFace(int i) const
{
    return isFace(i) ? m_neighbours[i] : nullptr;
}

HRESULT ZelVisTetrahedron::GetAdjacentTetrahedron(int i, ZelVisTetrahedron*& neighbour) const
{
    // Unlike the function above, this tells a bad number from a face without neighbour: the latter
    // gives S_OK and null.
    if (!isFace(i)) return E_FAIL;
    neighbour = m_neighbours[i];
    return S_OK;
}

HRESULT ZelVisTetrahedron::SetAdjacentTetrahedron(int i, ZelVisTetrahedron* neighbour)
{
    if (!isFace(i)) return E_FAIL;
    // Sets this side only; the neighbour's own entry stays as it is. Join sets both.
    m_neighbours[i] = neighbour;
    return S_OK;
}

void ZelVisTetrahedron::ReplaceAdjacentTetrahedron(const ZelVisTetrahedron* old, ZelVisTetrahedron* neighbour)
{
    // A null `old` would match each face without a neighbour and link them all to the new cell.
    if (!old) return;
    for (auto*& place : m_neighbours)
        if (place == old) place = neighbour;
}

int ZelVisTetrahedron::GetNumberOfNeighbour() const
{
    int count = 0;
    for (const auto* neighbour : m_neighbours) count += neighbour != nullptr;
    return count;
}

HRESULT ZelVisTetrahedron::Join(ZelVisTetrahedron* a, ZelVisTetrahedron* b,
                                const ZelVisPolyhedronVertex* const* triangle)
{
    // The triangle may have a different face number in each cell, so each looks it up among its
    // own corners.
    int faceOfA = 0, faceOfB = 0;
    if (!a || !b || a->GetFaceNumFromVertices(triangle[0], triangle[1], triangle[2], faceOfA) != S_OK ||
        b->GetFaceNumFromVertices(triangle[0], triangle[1], triangle[2], faceOfB) != S_OK)
        return E_FAIL;
    a->m_neighbours[faceOfA] = b;
    b->m_neighbours[faceOfB] = a;
    return S_OK;
}

// Validity

int ZelVisTetrahedron::ComputeValidity(const ZelVisPolyhedronVertex* const* corners)
{
    double squares[6];
    if (!squaredEdges(corners, squares)) return 0;
    // An edge of exactly the limit still counts as long enough.
    for (double square : squares)
        if (square < squaredShortEdge) return 0;
    return 1;
}

// Reports on the edges without storing anything in m_validity. A missing corner gives 0 with all
// flags cleared.
int ZelVisTetrahedron::ComputeValidity(int* edges)
{
    for (int e = 0; e < 6; ++e) edges[e] = 0;
    double squares[6];
    if (!squaredEdges(m_corners, squares)) return 0;

    double shortest = squares[0];
    for (double square : squares) shortest = square < shortest ? square : shortest;
    const bool degenerate = shortest < squaredShortEdge;
    // Without a short edge, equal shortest ones are all cleared: squares 4, 4, 9, 9, 9, 9 give 0,
    // 0, 1, 1, 1, 1.
    for (int e = 0; e < 6; ++e) edges[e] = degenerate ? squares[e] >= squaredShortEdge : squares[e] > shortest;
    return !degenerate;
}

void ZelVisTetrahedron::ReplacePoint(const ZelVisPolyhedronVertex* old, const ZelVisPolyhedronVertex* vertex)
{
    if (!old || !vertex || old == vertex) return;
    for (auto*& corner : m_corners)
        if (corner == old) {
            // Each place that held the old vertex takes its own reference on the new one and gives
            // one back. After Release `old` is only compared as a pointer, never read.
            vertex->AddRef();
            corner = const_cast<ZelVisPolyhedronVertex*>(vertex);
            old->Release();
        }
    // Removed outlasts a change of corners; the other two states are worked out afresh, so a
    // degenerate cell can become valid again.
    if (m_validity != Removed) m_validity = ComputeValidity(m_corners) ? Valid : Degenerate;
}

// Zones

HRESULT ZelVisTetrahedron::SetZoneNum(int zone)
{
    // 300 is kept as 44, and 200 as -56, which IsZoneNumDefined takes for no zone.
    m_zone = static_cast<signed char>(zone);
    return S_OK;
}

HRESULT ZelVisTetrahedron::GetZoneNum(int& zone) const
{
    // Gives -1, still with S_OK, while no zone has been set.
    zone = m_zone;
    return S_OK;
}

// Sections of the faces

void ZelVisTetrahedron::InitForFullZoneComputing() { m_faces = std::make_unique<FaceSections>(); }
void ZelVisTetrahedron::EmptyForFullZoneComputing() { m_faces.reset(); }

void ZelVisTetrahedron::SetListedAsLimitroph()
{
    if (m_faces) m_faces->listed = true;
}

void ZelVisTetrahedron::GetGeomAndSectionNumToFaceAsDone(int face, int& state) const
{
    // The shift comes before the mask: with states 36, face 1 gives 36 >> 2 & 3 = 1 and face 2
    // gives 36 >> 4 & 3 = 2. Without records or with a bad face `state` keeps the caller's value.
    if (m_faces && isFace(face)) state = m_faces->states >> 2 * face & 3;
}

void ZelVisTetrahedron::SetGeomAndSectionNumToFaceAsDone(int face, int state)
{
    if (!m_faces || !isFace(face)) return;
    // Clears the two bits of this face and keeps the rest. State 2 on face 2 then puts in 2 << 4 =
    // 32.
    const int others = m_faces->states & ~(3 << 2 * face);
    m_faces->states = static_cast<unsigned char>(others | (state & 3) << 2 * face);
}

HRESULT ZelVisTetrahedron::SetGeomAndSectionNumToFaceAsDone(const ZelVisPolyhedronVertex** corners,
                                                            ZelRawCollint& geometries, ZelRawCollint& sections)
{
    // The lists run in parallel, entry i of one belonging to entry i of the other.
    if (!m_faces || geometries.Size() != sections.Size()) return E_FAIL;
    int face = 0;
    if (GetFaceNumFromVertices(corners, face) != S_OK) face = 0;

    SetGeomAndSectionNumToFaceAsDone(face, geometries.Size() ? 2 : 1);
    // The new lists replace what this face had; entries of the other faces stay.
    std::erase_if(m_faces->sections, [face](unsigned int entry) { return int(entry >> faceShift) == face; });
    // The collections count from 1.
    for (int i = 1; i <= geometries.Size(); ++i) AddGeomAndSectionNumToFace(face, geometries[i], sections[i]);
    return S_OK;
}

HRESULT ZelVisTetrahedron::GetGeomAndSectionNumForFace(int face, ZelRawCollint& geometries,
                                                       ZelRawCollint& sections) const
{
    if (!m_faces) return E_FAIL;
    // Emptied only once the records are known to exist, so on failure the caller's lists are
    // unchanged.
    geometries.RemoveAll();
    sections.RemoveAll();
    for (unsigned int entry : m_faces->sections) {
        int geometry = 0, section = 0, itsFace = 0;
        ConvertGeomAndSectionNum(entry, geometry, section, itsFace);
        if (itsFace != face) continue;
        geometries.Append(geometry);
        sections.Append(section);
    }
    return S_OK;
}

HRESULT ZelVisTetrahedron::AddGeomAndSectionNumToFace(int face, int geometry, int section)
{
    unsigned int packed = 0;
    ConvertGeomAndSectionNum(geometry, section, face, packed);
    return AddGeomAndSectionNum(packed);
}

HRESULT ZelVisTetrahedron::AddGeomAndSectionNum(unsigned int packed)
{
    if (!m_faces) return E_FAIL;
    // Neither looks for an equal entry nor touches the state of the face.
    m_faces->sections.push_back(packed);
    return S_OK;
}

HRESULT ZelVisTetrahedron::RemoveGeomAndSectionNum(unsigned int packed)
{
    if (!m_faces) return E_FAIL;
    auto& entries = m_faces->sections;
    for (size_t i = 0; i < entries.size(); ++i)
        if (entries[i] == packed) {
            entries.erase(entries.begin() + i);
            // Takes out one entry at most, so one added twice has to be removed twice. Finding
            // none is no failure.
            break;
        }
    return S_OK;
}

HRESULT ZelVisTetrahedron::ConvertGeomAndSectionNum(int geometry, int section, int face, unsigned int& packed) const
{
    // Unsigned, because faces 2 and 3 reach the top bit. A number that is no face is packed as 0.
    packed = unsigned(isFace(face) ? face : 0) << faceShift | ZelVisPolyhedronVertex::Pack(geometry, section);
    return S_OK;
}

HRESULT ZelVisTetrahedron::ConvertGeomAndSectionNum(unsigned int packed, int& geometry, int& section, int& face) const
{
    // Two bits of face, 14 of geometry, 16 of section: 0x80050007 gives face 2, geometry 5,
    // section 7.
    face = int(packed >> faceShift);
    geometry = packed >> 16 & 0x3FFF;
    section = packed & 0xFFFF;
    return S_OK;
}
