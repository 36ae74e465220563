#include "kernel/picking/ZelPickPathList.h"

#include "kernel/picking/ZelPickPath.h"
#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/reps/ZelVizVertexBufferRep.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <tuple>
#include <vector>

namespace {
constexpr float Edges = 1, Faces = 2; // dimensions

bool IsVisible(const ZelPickPath& path, float dimension)
{
    return path.GetZBuffer() && path.GetDimension() == dimension;
}
}

// --- The list ---

ZelPickPathList& ZelPickPathList::operator=(const ZelPickPathList& other)
{
    if (this == &other) return *this;
    Reset();
    for (int i = 0; i < other.m_paths.Count(); ++i) {
        m_paths.Append(other.m_paths[i]);
        other.m_paths[i]->AddRef();
    }
    return *this;
}

void ZelPickPathList::operator+=(ZelPickPath& path)
{
    if (GetPathCount() < m_limit) m_paths.Append(&path);
}

void ZelPickPathList::operator-=(ZelPickPath& path) { m_paths.Remove(&path); }

void ZelPickPathList::Replace(int place, ZelPickPath& path)
{
    m_paths[place]->Release();
    m_paths.Replace(place, &path);
}

void ZelPickPathList::Reset()
{
    const list<ZelPickPath> paths = std::exchange(m_paths, {});
    for (int i = 0; i < paths.Count(); ++i) paths[i]->Release();
}

int ZelPickPathList::GetOverlapInformation() const
{
    return GetPathCount() >= 2 && m_paths[0]->GetDeep() == m_paths[1]->GetDeep();
}

// --- Sorting ---

namespace {

// What is drawn without depths lies under all faces at this place that were drawn later. The latest comes first.
void SortAsDrawn(std::vector<ZelPickPath*>& paths)
{
    struct Place { // in the order of drawing
        int layer, turn;
        auto operator<=>(const Place&) const = default;
    };
    struct Hit {
        ZelPickPath* path;
        Place place;
        int depth = 0; // faces over it
    };
    std::vector<Hit> hits;
    std::vector<Place> covering;
    for (ZelPickPath* path : paths) {
        hits.push_back({path, {path->GetLayer(), -int(hits.size())}});
        if (path->IsCovering()) covering.push_back(hits.back().place);
    }
    std::ranges::sort(covering);
    for (Hit& hit : hits) hit.depth = int(covering.end() - std::ranges::upper_bound(covering, hit.place));
    std::ranges::stable_sort(hits, {}, [](const Hit& hit) {
        return std::tuple(!hit.path->IsRaised(), hit.depth, hit.path->GetPriority(), hit.path->GetDimension());
    });
    std::ranges::transform(hits, paths.begin(), &Hit::path);
}

// --- What lies on something else comes before it, and rounding decides nothing ---

constexpr float rounding = 3e-7f; // of depths, and of coordinates

// Where a cut goes through several solids at once, the one that ends first is seen. Those that end together stay equal.
void SortCuts(const std::vector<ZelPickPath*>& paths)
{
    std::vector<ZelPickPath*> cuts;
    std::ranges::copy_if(paths, std::back_inserter(cuts),
                         [](const ZelPickPath* path) { return path->GetSolidEnd() > 0; });
    std::ranges::sort(cuts, {}, [](const ZelPickPath* cut) { return std::pair(cut->GetDeep(), cut->GetSolidEnd()); });
    const ZelPickPath* before = nullptr;
    for (float place = -1; ZelPickPath* const cut : cuts) {
        if (cut->GetDeep() == place)
            cut->SetDeep(cut->GetSolidEnd() > before->GetSolidEnd() + rounding ? std::nextafter(before->GetDeep(), 2.f)
                                                                               : before->GetDeep());
        else
            place = cut->GetDeep();
        before = cut;
    }
}

// A hit as the scene has it. Only lines and faces have a direction: along the line, or away from the face.
struct PlacedHit {
    explicit PlacedHit(ZelPickPath& path)
        : path(&path), point(path.GetGlobalIntersection()), direction(path.GetGlobalNormal())
    {
    }
    float GetRounding() const { return rounding * std::max({std::abs(point.x), std::abs(point.y), std::abs(point.z)}); }

    ZelPickPath* path;
    ZelMathPointf point;
    ZelMathVectorf direction;
};

// Lines and points at the border of a face count where the ray meets it, so that they come before it and nothing else
// does.
void MoveOntoFaces(const std::vector<ZelPickPath*>& paths)
{
    struct Face {
        float deep, farthest; // the latter of all faces up to this one
    };
    std::vector<Face> faces;
    for (const ZelPickPath* path : paths)
        if (path->GetDimension() == Faces) faces.push_back({path->GetDeep(), path->GetPlaceDeep()});
    std::ranges::sort(faces, {}, &Face::deep);
    for (size_t i = 1; i < faces.size(); ++i) faces[i].farthest = std::max(faces[i].farthest, faces[i - 1].farthest);
    for (ZelPickPath* path : paths) {
        if (path->GetDimension() >= Faces) continue;
        const auto face = std::ranges::lower_bound(faces, path->GetDeep() - rounding, {}, &Face::farthest);
        if (face != faces.end() && face->deep < path->GetDeep()) path->SetDeep(face->deep);
    }
}

ZelMathVectorf GetSight(const PlacedHit& hit, const Zel3DViewpoint& viewpoint)
{
    return viewpoint.GetProjectionType() == ZelParallel ? ZelMathVectorf(viewpoint.GetSightDirection())
                                                        : hit.point - viewpoint.GetOrigin();
}

bool IsBehind(const PlacedHit& hit, const PlacedHit& face, const Zel3DViewpoint& viewpoint)
{
    const ZelMathVectorf sight = GetSight(face, viewpoint);
    const ZelMathVectorf offset = hit.point - face.point;
    const float behind = face.direction * sight > 0 ? offset * face.direction : -(offset * face.direction);
    constexpr float slant = 0.01f; // of normals on curved surfaces
    return behind > slant * offset.Norm() + 3 * std::max(hit.GetRounding(), face.GetRounding());
}

// Then all that lies in its plane is in one place of the picture, however far behind the face.
bool IsSeenEdgeOn(const PlacedHit& face, const Zel3DViewpoint& viewpoint)
{
    constexpr float edgeOn = 1e-4f;
    const ZelMathVectorf sight = GetSight(face, viewpoint);
    return std::abs(face.direction * sight) < edgeOn * sight.Norm();
}

// The same in the middle of faces that run away from the eye: what the zone holds of a line may lie deeper than the
// place where the ray meets the face.
void MoveBeforeFaces(const std::vector<PlacedHit>& lines, const std::vector<ZelPickPath*>& paths)
{
    std::vector<PlacedHit> faces;
    for (ZelPickPath* path : paths)
        if (!lines.empty() && path->GetDimension() == Faces) faces.emplace_back(*path);
    const auto getDepth = [](const PlacedHit& face) { return face.path->GetDeep(); };
    std::ranges::sort(faces, {}, getDepth);
    for (const PlacedHit& line : lines)
        for (auto face = std::ranges::lower_bound(faces, getDepth(line), {}, getDepth); face != faces.begin();) {
            --face;
            const auto* const viewpoint = dynamic_cast<const Zel3DViewpoint*>(face->path->GetViewpoint());
            if (viewpoint && IsSeenEdgeOn(*face, *viewpoint)) continue;
            if (!viewpoint || IsBehind(line, *face, *viewpoint)) break;
            line.path->SetDeep(getDepth(*face));
        }
}

bool IsSeenEndOn(const PlacedHit& line)
{
    const auto* const viewpoint = dynamic_cast<const Zel3DViewpoint*>(line.path->GetViewpoint());
    if (!viewpoint || line.path->GetDimension() != Edges) return false;
    constexpr float endOn = 0.1f;
    const ZelMathVectorf sight = GetSight(line, *viewpoint);
    return (line.direction ^ sight).Norm() < endOn * sight.Norm();
}

// Lines that lie on each other count at one place, with the points on them: of each the zone may hold another part.
// Among many the nearest ones are enough, since one of them is chosen. The nearest face hides what lies behind it.
void JoinLines(std::vector<PlacedHit> lines, const std::vector<ZelPickPath*>& paths)
{
    float nearestFace = 1;
    for (const ZelPickPath* path : paths)
        if (path->GetDimension() == Faces && !path->IsUnseen()) nearestFace = std::min(nearestFace, path->GetDeep());
    constexpr size_t most = 50;
    if (lines.size() > most) {
        std::ranges::nth_element(lines, lines.begin() + most, {},
                                 [](const PlacedHit& line) { return line.path->GetDeep(); });
        lines.erase(lines.begin() + most, lines.end());
    }
    constexpr float slant = 1e-3f;
    for (size_t i = 0; i < lines.size(); ++i) {
        const bool isEndOn = IsSeenEndOn(lines[i]); // then the other may lie far behind
        for (size_t k = 0; k < lines.size(); ++k) {
            const PlacedHit &line = lines[i], &other = lines[k];
            const bool isLine = other.path->GetDimension() == Edges;
            if (i == k || line.path->GetDimension() != Edges || (isLine && k < i)) continue;
            if (isEndOn && (isLine || other.path->GetDeep() > nearestFace)) continue;
            const ZelMathVectorf offset = other.point - line.point;
            if ((offset ^ line.direction).Norm() > slant * offset.Norm() + 3 * line.GetRounding()) continue;
            if (isLine && (other.direction ^ line.direction).Norm() > slant) continue;
            const float deep = std::min(line.path->GetDeep(), other.path->GetDeep());
            line.path->SetDeep(deep);
            other.path->SetDeep(deep);
        }
    }
}

// A surface that lies on a solid is seen before it, as glass is that lies on either.
void MoveOntoSolids(const std::vector<ZelPickPath*>& paths)
{
    std::vector<ZelPickPath*> faces;
    std::ranges::copy_if(paths, std::back_inserter(faces),
                         [](const ZelPickPath* path) { return path->GetDimension() == Faces; });
    std::ranges::stable_sort(faces, {}, &ZelPickPath::GetDeep);
    for (size_t i = 1, first = 0; i < faces.size(); ++i) {
        while (faces[first]->GetDeep() < faces[i]->GetDeep() - rounding) ++first;
        const auto below =
            std::find_if(faces.begin() + std::ptrdiff_t(first), faces.begin() + std::ptrdiff_t(i),
                         [&](const ZelPickPath* face) { return face->GetLayer() < faces[i]->GetLayer(); });
        if (*below != faces[i]) faces[i]->SetDeep((*below)->GetDeep());
    }
}

// From a corner or border of the face, most likely behind it.
bool LeadsAway(const PlacedHit& line, const PlacedHit& face)
{
    constexpr float slant = 0.01f; // of normals on curved surfaces
    const ZelMathVectorf offset = line.point - face.point;
    const float distance = std::abs(offset * face.direction);
    return distance <= slant * offset.Norm() + 3 * std::max(line.GetRounding(), face.GetRounding()) &&
           std::abs(line.direction * face.direction) > slant;
}

// Those of one sheet.
void AppendSorted(const std::vector<ZelPickPath*>& latestFirst, ZelPickPriority priority, list<ZelPickPath>& sorted)
{
    std::vector<ZelPickPath*> hidden, visible;
    for (ZelPickPath* path : latestFirst) (path->GetZBuffer() ? visible : hidden).push_back(path);
    for (ZelPickPath* path : hidden) path->SetDeep(0);
    SortAsDrawn(hidden);
    SortCuts(visible);
    MoveOntoSolids(visible);
    MoveOntoFaces(visible);
    std::vector<PlacedHit> lines;
    for (ZelPickPath* path : visible)
        if (path->GetDimension() < Faces) lines.emplace_back(*path);
    MoveBeforeFaces(lines, visible);
    JoinLines(lines, visible);

    const auto keys = [&](const ZelPickPath* path) {
        const float depth = path->GetDeep(), dimension = path->GetDimension();
        const bool byDimension = priority == ZelPickByDimension;
        return std::tuple(byDimension ? dimension : depth, path->GetPriority(), byDimension ? depth : dimension);
    };
    std::ranges::stable_sort(visible, {}, keys);
    const auto face = std::ranges::find(visible, Faces, &ZelPickPath::GetDimension);
    const auto isSeen = [&](ZelPickPath* path) {
        const PlacedHit line(*path);
        return !IsSeenEndOn(line) && (face == visible.end() || !LeadsAway(line, PlacedHit(**face)));
    };
    // Of equal lines the last one is seen, of equal faces the first.
    for (auto begin = visible.begin(), end = begin; begin != visible.end(); begin = end) {
        end = std::find_if(begin, visible.end(), [&](const ZelPickPath* path) { return keys(path) != keys(*begin); });
        if ((*begin)->GetDimension() == Faces) std::reverse(begin, end);
        if ((*begin)->GetDimension() == Edges && end - begin > 1) std::stable_partition(begin, end, isSeen);
        std::stable_sort(begin, end,
                         [](const ZelPickPath* a, const ZelPickPath* b) { return a->GetLayer() > b->GetLayer(); });
    }
    // Through faces that the picture leaves out one clicks what is seen behind them.
    const auto isSeenFace = [](const ZelPickPath* path) { return path->GetDimension() >= Faces && !path->IsUnseen(); };
    const auto end = std::ranges::find_if(visible, isSeenFace);
    std::stable_partition(visible.begin(), end == visible.end() ? end : end + 1,
                          [](const ZelPickPath* path) { return !path->IsUnseen(); });

    for (const auto* group : {&hidden, &visible})
        for (ZelPickPath* path : *group) sorted.Append(path);
}

} // namespace

void ZelPickPathList::SortGraphicAttributeSet(ZelPickPriority priority)
{
    std::vector<ZelPickPath*> latestFirst(m_paths.Items(), m_paths.Items() + GetPathCount());
    std::ranges::reverse(latestFirst);
    std::ranges::stable_sort(latestFirst, std::greater(), &ZelPickPath::GetSheet);
    list<ZelPickPath> sorted;
    for (auto begin = latestFirst.begin(), end = begin; begin != latestFirst.end(); begin = end) {
        end = std::find_if(begin, latestFirst.end(),
                           [begin](const ZelPickPath* path) { return path->GetSheet() != (*begin)->GetSheet(); });
        AppendSorted({begin, end}, priority, sorted);
    }
    std::swap(m_paths, sorted);
}

// --- Faces beside edges ---

void ZelPickPathList::SelectFacesFromConnectedEdges()
{
    ZelRawCollint kept, faces, edges, connected;
    for (int i = 0; i < GetPathCount(); ++i)
        (IsVisible(*m_paths[i], Faces) ? faces : IsVisible(*m_paths[i], Edges) ? edges : kept).Append(i);
    if (!faces.Size() || !edges.Size()) return;

    ComputeRepPathesAdjacency(*this, edges, faces, connected);
    kept.Append(connected);
    kept.QuickSort();
    list<ZelPickPath> chosen, others;
    for (int i = 0; i < GetPathCount(); ++i) (kept.Locate(i) ? chosen : others).Append(m_paths[i]);
    std::swap(m_paths, chosen);
    for (int i = 0; i < others.Count(); ++i) others[i]->Release();
}

ZelVizPrimitive* GetVizPrimitiveFromIndex(ZelVizVertexBufferRep* rep, unsigned int index, ZelVizGeomType& type)
{
    return rep ? rep->GetSubElement(index, type) : nullptr;
}

namespace {

bool Bounds(ZelGraphicPrimitive* primitive, ZelGraphicPrimitive* face)
{
    if (!primitive->IsAKindOf(Zel3DEdgeGP::MetaObject())) return false;
    const auto* edge = static_cast<Zel3DEdgeGP*>(primitive);
    return face == edge->GetFirstFace() || face == edge->GetSecondFace();
}

bool Bounds(const ZelVizPrimitive* edge, ZelVizPrimitive* face, ZelVizGeomType faceType)
{
    unsigned int count = 0;
    ZelViz3DEdge** edges = nullptr;
    if (faceType != ZelGeomFaces) return false;
    // Faces of light solids don't know them, and may be beside any edge of their solid.
    if (static_cast<ZelViz3DFace*>(face)->GetBorderEdges(count, edges) < 0) return true;
    return edges && std::find(edges, edges + count, edge) != edges + count;
}

bool AreAdjacent(const ZelPickPath& a, const ZelPickPath& b)
{
    if (!a.HasSameReps(b)) return false;
    ZelRep* leaf = a[a.Size() - 1];
    if (!leaf) return false;
    const int indexA = a.GetCurrentSubElement(), indexB = b.GetCurrentSubElement();
    ZelGraphicPrimitive *elementA = leaf->GetGeomElement(indexA), *elementB = leaf->GetGeomElement(indexB);
    if (elementA && elementB) return Bounds(elementA, elementB) || Bounds(elementB, elementA);

    if (!leaf->IsAKindOf(ZelVizVertexBufferRep::MetaObject())) return false;
    auto* rep = static_cast<ZelVizVertexBufferRep*>(leaf);
    ZelVizGeomType typeA, typeB;
    ZelVizPrimitive* primitiveA = GetVizPrimitiveFromIndex(rep, unsigned(indexA), typeA);
    ZelVizPrimitive* primitiveB = GetVizPrimitiveFromIndex(rep, unsigned(indexB), typeB);
    if (!primitiveA || !primitiveB) return false;
    return Bounds(primitiveB, primitiveA, typeA) || Bounds(primitiveA, primitiveB, typeB);
}

} // namespace

HRESULT ComputeRepPathesAdjacency(ZelPickPathList& list, const ZelRawCollint& edges, const ZelRawCollint& faces,
                                  ZelRawCollint& result)
{
    ZelRawCollint left = faces;
    if (!left.Size()) return S_OK;
    result = edges;
    if (list.GetPathCount() < edges.Size() + faces.Size()) return E_FAIL;

    for (int i = 1; i <= result.Size(); ++i) { // grows meanwhile: edges of connected faces lead on
        const ZelPickPath* from = list.GetPickPathList()[result[i]];
        for (int f = 1; from && f <= left.Size();) {
            const ZelPickPath* face = list.GetPickPathList()[left[f]];
            if (face && AreAdjacent(*from, *face)) {
                result.Append(int(left[f]));
                left.RemovePosition(f);
            } else {
                ++f;
            }
        }
    }
    return S_OK;
}
