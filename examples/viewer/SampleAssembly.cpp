#include "examples/viewer/SampleAssembly.h"

#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCloudOfPointsRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"

#include <cmath>
#include <new>
#include <numbers>
#include <vector>

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

struct Point2D {
    float x, y;
};
using Outline = std::vector<Point2D>; // counterclockwise around the origin,
                                      // which sees all of it

Outline MakeRing(int count, float (*radius)(int), float scale, float turn = 0)
{
    Outline outline;
    for (int i = 0; i < count; ++i) {
        const float angle = turn + 2 * Pi * float(i) / float(count), r = scale * radius(i);
        outline.push_back({r * std::cos(angle), r * std::sin(angle)});
    }
    return outline;
}

Outline MakeCircle(float radius)
{
    return MakeRing(
        48, [](int) { return 1.0f; }, radius);
}

Outline MakeGear(int teeth, float module, float turn)
{
    // Eight points a tooth: its tip, a flank, the root, a flank.
    static constexpr float depths[] = {1, 1, 0, -1.25f, -1.25f, -1.25f, 0, 1};
    Outline outline;
    for (int i = 0; i < 8 * teeth; ++i) {
        const float angle = turn + 2 * Pi * float(i) / float(8 * teeth);
        const float radius = module * (float(teeth) / 2 + 0.9f * depths[i % 8]);
        outline.push_back({radius * std::cos(angle), radius * std::sin(angle)});
    }
    return outline;
}

Outline MakePolygon(const Outline& corners) // with points along the sides, so
                                            // that holes are round
{
    constexpr int steps = 8;
    Outline outline;
    for (size_t i = 0; i < corners.size(); ++i) {
        const Point2D a = corners[i], b = corners[(i + 1) % corners.size()];
        for (int step = 0; step < steps; ++step) {
            const float t = float(step) / steps;
            outline.push_back({a.x + t * (b.x - a.x), a.y + t * (b.y - a.y)});
        }
    }
    return outline;
}

Outline MakeHexagon(float radius)
{
    return MakePolygon(MakeRing(
        6, [](int) { return 1.0f; }, radius));
}

struct Material {
    float red, green, blue;
    float shininess;
    int alpha = 255;
};

// Builds a solid between two heights over an outline, with a round hole or
// none.
class Solid {
public:
    Solid(const Outline& outline, float hole, float bottom, float top)
        : m_outline(outline), m_hole(hole), m_bottom(bottom), m_top(top)
    {
    }

    ZelSurfacicRep* Build(const Material& look)
    {
        auto* rep = new ZelSurfacicRep;
        Outline inner = m_outline;
        for (Point2D& point : inner) {
            const float scale = m_hole / std::hypot(point.x, point.y);
            point = {point.x * scale, point.y * scale};
        }
        const int corners = int(m_outline.size());
        Zel3DFaceGP* ends[] = {MakeEnd(inner, m_bottom, -1), MakeEnd(inner, m_top, 1)};
        std::vector<Zel3DFaceGP*> faces{ends[0], ends[1], MakeSide(m_outline, 1)};
        if (m_hole > 0) faces.push_back(MakeSide(inner, -1));

        ZelGraphicAttributeSet attributes;
        attributes.SetColorRGBA(unsigned(255 * look.red), unsigned(255 * look.green), unsigned(255 * look.blue),
                                unsigned(look.alpha));
        if (look.alpha < 255) attributes.SetTransparentMode(1);
        attributes.SetGeometryKind(ZelKindVolume);
        for (Zel3DFaceGP* face : faces)
            if (rep->AddGeomFace(face, new ZelGraphicAttributeSet(attributes)) != S_OK)
                throw std::bad_alloc(); // the face has ended

        ZelGraphicAttributeSet edges;
        edges.SetColor(ZelColorBlack);
        edges.SetGeometryKind(ZelKindEdge); // else they are drawn over everything
        rep->SetGeomEdgesAttribut(edges);

        // The rims, and the sharp edges between the ends.
        for (Zel3DFaceGP* end : ends) {
            AddRim(*rep, end, faces[2], 0, corners);
            if (m_hole > 0) AddRim(*rep, end, faces[3], corners, corners);
        }
        for (int i = 0; i < corners; ++i) {
            const int offsets[] = {12 * i, 12 * i + 3};
            if (IsSharp(m_outline, i)) rep->AddGeomEdge(new Zel3DEdgeGP(faces[2], nullptr, offsets, 2));
        }

        const float specular[] = {0.8f, 0.8f, 0.8f}, color[] = {look.red, look.green, look.blue};
        auto* material = new ZelGraphicMaterial(color, color, specular, look.shininess, 0.7f, 1, 0.7f,
                                                1 - float(look.alpha) / 255, 0);
        material->SetMaterialPropertiesActivation(1);
        rep->SetGraphicMaterial(material);
        rep->SetMaterialInheritance(1);
        rep->SetGraphicAttributes(attributes);
        rep->SetBoundingElement(GetSphere());
        return rep;
    }

private:
    static Point2D GetNormal(const Outline& outline, int side)
    {
        const int count = int(outline.size());
        const Point2D a = outline[(side + count) % count], b = outline[(side + 1) % count];
        const float length = std::hypot(b.x - a.x, b.y - a.y);
        return {(b.y - a.y) / length, (a.x - b.x) / length};
    }

    static bool IsSharp(const Outline& outline, int corner)
    {
        const Point2D before = GetNormal(outline, corner - 1), after = GetNormal(outline, corner);
        return before.x * after.x + before.y * after.y < 0.94f;
    }

    Zel3DFaceGP* MakeEnd(const Outline& inner, float z, int up) const
    {
        const int count = int(inner.size());
        std::vector<float> vertices, normals;
        for (const Outline* ring : {&m_outline, &inner})
            for (const Point2D& point : *ring) {
                vertices.insert(vertices.end(), {point.x, point.y, z});
                normals.insert(normals.end(), {0, 0, float(up)});
            }
        std::vector<int> triangles;
        for (int i = 0; i < count; ++i) {
            const int next = (i + 1) % count, in = count + i, nextIn = count + next;
            AddTriangle(triangles, i, next, nextIn, up);
            if (m_hole > 0) AddTriangle(triangles, i, nextIn, in, up);
        }
        return MakeFace(vertices, normals, triangles);
    }

    // Four vertices for each piece: both ends of its first line, then of its
    // second.
    Zel3DFaceGP* MakeSide(const Outline& outline, int outwards) const
    {
        std::vector<float> vertices, normals;
        std::vector<int> triangles;
        for (int side = 0; side < int(outline.size()); ++side) {
            for (const int corner : {side, side + 1}) {
                const Point2D& point = outline[size_t(corner) % outline.size()];
                Point2D normal = GetNormal(outline, side);
                if (!IsSharp(outline, corner % int(outline.size()))) {
                    const Point2D other = GetNormal(outline, corner == side ? side - 1 : side + 1);
                    const float length = std::hypot(normal.x + other.x, normal.y + other.y);
                    normal = {(normal.x + other.x) / length, (normal.y + other.y) / length};
                }
                for (const float z : {m_bottom, m_top}) {
                    vertices.insert(vertices.end(), {point.x, point.y, z});
                    normals.insert(normals.end(), {float(outwards) * normal.x, float(outwards) * normal.y, 0});
                }
            }
            AddTriangle(triangles, 4 * side, 4 * side + 2, 4 * side + 3, outwards);
            AddTriangle(triangles, 4 * side, 4 * side + 3, 4 * side + 1, outwards);
        }
        return MakeFace(vertices, normals, triangles);
    }

    static void AddTriangle(std::vector<int>& triangles, int a, int b, int c, int sense)
    {
        if (sense < 0) std::swap(b, c);
        triangles.insert(triangles.end(), {3 * a, 3 * b, 3 * c}); // offsets of floats
    }

    static Zel3DFaceGP* MakeFace(const std::vector<float>& vertices, const std::vector<float>& normals,
                                 const std::vector<int>& triangles)
    {
        return new Zel3DFaceGP(vertices.data(), int(vertices.size()), normals.data(), int(normals.size()),
                               triangles.data(), int(triangles.size()) / 3, nullptr, 0, nullptr, nullptr, 0, nullptr,
                               nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
    }

    static void AddRim(ZelSurfacicRep& rep, Zel3DFaceGP* end, Zel3DFaceGP* side, int first, int count)
    {
        std::vector<int> offsets;
        for (int i = 0; i <= count; ++i) offsets.push_back(3 * (first + i % count));
        rep.AddGeomEdge(new Zel3DEdgeGP(end, side, offsets.data(), int(offsets.size())));
    }

    Zel3DBoundingSphere GetSphere() const
    {
        float radius = 0;
        for (const Point2D& point : m_outline) radius = std::max(radius, std::hypot(point.x, point.y));
        return {ZelMathPointf(0, 0, (m_bottom + m_top) / 2), std::hypot(radius, (m_top - m_bottom) / 2), 0};
    }

    const Outline& m_outline;
    float m_hole, m_bottom, m_top;
};

constexpr Material Steel{0.62f, 0.66f, 0.72f, 0.7f}, Brass{0.85f, 0.65f, 0.25f, 0.8f}, Paint{0.36f, 0.52f, 0.42f, 0.4f},
    DarkSteel{0.32f, 0.33f, 0.36f, 0.6f}, Glass{0.55f, 0.8f, 0.85f, 0.9f, 90};

Zel3DBagRep* MakeBag(std::initializer_list<Zel3DRep*> reps)
{
    auto* bag = new Zel3DBagRep;
    for (Zel3DRep* rep : reps) bag->AddChild(*rep);
    return bag;
}

Zel3DBagRep* Place(Zel3DRep* rep, float x, float y, float z)
{
    Zel3DBagRep* bag = MakeBag({rep});
    bag->SetMatrix(Zel4x4Matrix(ZelMathVectorf(x, y, z)));
    return bag;
}

Zel3DBagRep* MakeShaft(int teeth, float turn, float bottom)
{
    const Outline gear = MakeGear(teeth, 2.5f, turn), shaft = MakeCircle(6), hub = MakeCircle(11);
    auto* axis = new Zel3DLineRep(ZelMathPointf(0, 0, -20), ZelMathPointf(0, 0, 45));
    axis->SetLineType(4);
    axis->SetColor(ZelColorRed);
    ZelGraphicAttributeSet attributes = axis->GetGraphicAttributes();
    attributes.SetGeometryKind(ZelKindEdge);
    axis->SetGraphicAttributes(attributes);
    const bool isLarge = teeth > 20;
    const float top = isLarge ? 16 : 15; // in one plane they would flicker when one is dragged into the other
    return MakeBag({Solid(gear, 6, 6, top).Build(isLarge ? Brass : Steel), Solid(shaft, 0, bottom, 34).Build(DarkSteel),
                    Solid(hub, 6, top, 22).Build(Steel), axis});
}

Zel3DBagRep* MakePump()
{
    Zel3DBagRep* assembly = MakeBag({});
    const Outline plate = MakePolygon({{-50, -45}, {90, -45}, {90, 45}, {-50, 45}});
    assembly->AddChild(*Solid(plate, 10, -10, 0).Build(Paint));
    assembly->AddChild(*Place(MakeShaft(24, 0, -14), 0, 0, 0));
    assembly->AddChild(*Place(MakeShaft(16, Pi / 16, 0), 50, 0, 0)); // half a tooth further: they mesh

    // One bolt in four places.
    const Outline head = MakeHexagon(6), washer = MakeCircle(7.5f);
    Zel3DBagRep* bolt = MakeBag({Solid(washer, 3, 0, 1.2f).Build(Steel), Solid(head, 0, 1.2f, 6).Build(DarkSteel)});
    float centres[12], *at = centres;
    for (const float x : {-41.0f, 81.0f})
        for (const float y : {-36.0f, 36.0f}) {
            assembly->AddChild(*Place(bolt, x, y, 0));
            for (const float value : {x, y, 8.0f}) *at++ = value;
        }
    auto* marks = new Zel3DCloudOfPointsRep(centres, 4, CROSS);
    marks->SetColor(ZelColorYellow);
    ZelGraphicAttributeSet attributes = marks->GetGraphicAttributes();
    attributes.SetGeometryKind(ZelKindEdge); // else they shine through everything
    marks->SetGraphicAttributes(attributes);
    assembly->AddChild(*marks);

    const Outline window = MakeCircle(24);
    assembly->AddChild(*Place(Solid(window, 7, 24, 26).Build(Glass), 50, 0, 0));
    return assembly;
}

} // namespace

Zel3DBagRep* MakeSampleAssembly(int copies)
{
    Zel3DBagRep* all = MakeBag({});
    const int columns = int(std::ceil(std::sqrt(double(copies))));
    for (int i = 0; i < copies; ++i)
        all->AddChild(*Place(MakePump(), 160.0f * float(i % columns), 110.0f * float(i / columns), 0));

    auto* light = new Zel3DLightSourceRep(ZelDirectionalLight, ZelLightInScene, {0, 0, 0}, {0.8f, -0.4f, 0.7f}, 180);
    const float ambient[] = {0, 0, 0, 1}, dim[] = {0.3f, 0.3f, 0.33f, 1};
    light->SetColorParameters(ambient, dim, dim);
    all->AddChild(*light);
    return all;
}

ZelSurfacicRep* MakeSamplePlate(float width, float depth, float height, float hole, bool isGlass)
{
    const Outline outline = depth > 0
                                ? MakePolygon({{-width, -depth}, {width, -depth}, {width, depth}, {-width, depth}})
                                : MakeCircle(width);
    return Solid(outline, hole, 0, height).Build(isGlass ? Glass : Steel);
}
