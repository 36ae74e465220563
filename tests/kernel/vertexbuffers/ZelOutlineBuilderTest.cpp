#include "kernel/vertexbuffers/ZelOutlineBuilder.h"

#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/ZelSurfacicRep.h"

#include <cmath>
#include <memory>

#include <gtest/gtest.h>

namespace {
// A cube of two units about the origin: its sides as triangles, as strips or as fans.
const float cube[] = {-1, -1, -1, 1, -1, -1, 1, 1, -1, -1, 1, -1, -1, -1, 1, 1, -1, 1, 1, 1, 1, -1, 1, 1};
const int sides[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4}, {2, 3, 7, 6}, {0, 4, 7, 3}, {1, 2, 6, 5}};

enum Form { Triangles, Strips, Fans };

using Outline = ZelOutlineBuilder::Outline;

class Solid {
public:
    void Add(const std::vector<float>& points, std::vector<int> corners, Form form = Triangles)
    {
        for (int& corner : corners) corner *= 3;
        const int count = int(corners.size());
        auto* const face =
            new Zel3DFaceGP(points.data(), int(points.size()), points.data(), int(points.size()), corners.data(),
                            form == Triangles ? count / 3 : 0, corners.data(), form == Strips, &count, corners.data(),
                            form == Fans, &count, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
        m_owned.push_back(ZelRef<Zel3DFaceGP>::Take(face));
        m_faces.push_back(face);
    }
    void AddSides(Form form, int count = 6)
    {
        for (int i = 0; i < count; ++i) {
            const int(&s)[4] = sides[i];
            const std::vector<int> corners = form == Triangles ? std::vector{s[0], s[1], s[2], s[0], s[2], s[3]}
                                             : form == Strips  ? std::vector{s[0], s[1], s[3], s[2]}
                                                               : std::vector{s[0], s[1], s[2], s[3]};
            Add({cube, cube + 24}, corners, form);
        }
    }
    Outline From(float x, float y, float z, bool perspective) const
    {
        return ZelOutlineBuilder(m_faces).ComputeOutlines({{x, y, z}, {-x, -y, -z}, perspective});
    }
    const std::vector<Zel3DBoundingGP*>& GetFaces() const { return m_faces; }

private:
    std::vector<ZelRef<Zel3DFaceGP>> m_owned;
    std::vector<Zel3DBoundingGP*> m_faces;
};

float GetLength(const Outline& outline)
{
    float length = 0;
    for (int i = 0; i < outline.GetCount(); ++i) {
        const float* const p = &outline.points[size_t(6 * i)];
        length += std::hypot(p[0] - p[3], p[1] - p[4], p[2] - p[5]);
    }
    return length;
}

TEST(OutlineBuilder, FindsTheSilhouetteOfASolidFromEachEye)
{
    for (const Form form : {Triangles, Strips, Fans}) {
        Solid solid;
        solid.AddSides(form);
        const Outline outline = solid.From(9, 8, 7, true);
        EXPECT_EQ(outline.GetCount(), 6);                       // three sides show
        for (size_t i = 0; i < outline.owners.size(); i += 2) { // one side shows, the other one doesn't
            EXPECT_NE(outline.owners[i], outline.owners[i + 1]);
            EXPECT_TRUE(outline.owners[i] && outline.owners[i + 1]);
        }
        EXPECT_EQ(solid.From(9, 0, 0, true).GetCount(), 4);
        EXPECT_EQ(solid.From(9, 0, 0, false).GetCount(), 4); // the others are seen edge-on
        EXPECT_EQ(solid.From(9, 8, 0, false).GetCount(), 6);
    }
}

TEST(OutlineBuilder, KeepsItsLineAsLongAsTheEyeSeesTheSame)
{
    Solid solid;
    solid.AddSides(Triangles);
    const ZelOutlineBuilder builder(solid.GetFaces());
    const ZelMathPointf here(9, 8, 7), there(9, 0, 0);
    const ZelMathVectorf sight(-9, -8, -7), aside(-9, 0, 0);
    const auto count = [&](const ZelOutlineBuilder::Eye& eye) {
        return builder.GetLine(eye, true)->GetNumberOfPoints() / 2;
    };
    for (const bool perspective : {false, true}) {
        const auto line = builder.GetLine({here, sight, perspective}, true);
        EXPECT_EQ(line, builder.GetLine({perspective ? here : there, perspective ? aside : sight, perspective}, true));
        EXPECT_EQ(count({there, aside, perspective}), 4);
        EXPECT_EQ(count({here, sight, perspective}), 6);
    }
}

// Mirrored copies keep the order of their corners, and closed surfaces needn't be solids.
TEST(OutlineBuilder, KnowsOnWhichSideASolidLies)
{
    for (const ZelGeometryKind kind : {ZelKindSkin, ZelKindVolume})
        for (const float mirrored : {1.f, -1.f}) {
            std::vector<float> points(cube, cube + 24);
            for (size_t i = 0; i < points.size(); i += 3) points[i] *= mirrored;
            ZelSurfacicRep rep;
            for (const auto& s : sides) {
                const int fan[] = {3 * s[0], 3 * s[1], 3 * s[2], 3 * s[3]}, size = 4;
                auto* const look = new ZelGraphicAttributeSet;
                look->SetGeometryKind(kind);
                rep.AddGeomFace(new Zel3DFaceGP(points.data(), 24, points.data(), 24, nullptr, 0, nullptr, 0, nullptr,
                                                fan, 1, &size, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr),
                                look);
            }
            const Outline outline = rep.GetOutlineBuilder()->ComputeOutlines({{9, 8, 7}, {}, true});
            ASSERT_EQ(outline.outwards.size(), kind == ZelKindVolume ? 6 : 0);
            for (size_t i = 0; i < outline.outwards.size(); ++i) {
                const float* const p = &outline.points[6 * i];
                const ZelMathVectorf fromMiddle(p[0] + p[3], p[1] + p[4], p[2] + p[5]);
                EXPECT_GT(zel::ToVector(outline.outwards[i]) * fromMiddle, 0) << mirrored;
            }
        }
}

TEST(OutlineBuilder, ShowsFreeBorders)
{
    Solid square, open, nothing;
    square.AddSides(Triangles, 1);
    EXPECT_EQ(square.From(0, 0, 9, false).GetCount(), 4);
    EXPECT_EQ(square.From(0, 0, -9, false).GetCount(), 4);
    open.AddSides(Triangles, 5); // without the side at x = 1
    EXPECT_EQ(open.From(-9, 0, 0, false).GetCount(), 8);
    nothing.Add({cube, cube + 24}, {0, 1}, Strips);
    nothing.Add({cube, cube + 24}, {0, 0, 1});
    EXPECT_EQ(nothing.From(0, 0, 9, false).GetCount(), 0);
}

TEST(OutlineBuilder, FacesThatWereTessellatedApartHaveNoSeam)
{
    for (const float x : {0.01f, 100.0f, 1e6f}) {
        Solid solid; // two squares side by side; one has its border a step of rounding further right
        const float apart = std::nextafter(x, 2 * x);
        solid.Add({0, 0, 0, x, 0, 0, x, x, 0, 0, x, 0}, {0, 1, 2, 0, 2, 3});
        solid.Add({apart, 0, 0, 2 * x, 0, 0, 2 * x, x, 0, apart, x, 0}, {0, 1, 2, 0, 2, 3});
        EXPECT_EQ(solid.From(0, 0, 9, false).GetCount(), 6) << x;
    }
}

// A roof whose two sides meet along points 0, 1, 2; triangles without height lie between the sides' different points.
TEST(OutlineBuilder, FlatTrianglesLeaveNeitherGapsNorLines)
{
    const std::vector<float> points{0, 0, 1, 1, 0, 1, 2, 0, 1, 1, -1, 0, 1, 1, 0, 0.5f, 0, 1};
    const std::vector<std::vector<int>> gaps[] = {{{0, 1, 2}}, {{0, 5, 2}, {0, 2, 1}}}; // mutual neighbours, too
    for (const auto& flat : gaps) {
        Solid roof;
        const bool both = flat.size() == 2;
        roof.Add(points, both ? std::vector{0, 3, 5, 5, 3, 2} : std::vector{0, 3, 2}); // looks towards -y
        roof.Add(points, {1, 4, 0, 2, 4, 1});                                          // towards y
        for (const auto& corners : flat) roof.Add(points, corners);
        constexpr float borders = 4 * 1.7320508f;
        EXPECT_NEAR(GetLength(roof.From(0, 0, 9, false)), borders, 1e-5f) << "both sides face the eye";
        EXPECT_NEAR(GetLength(roof.From(0, 9, 0, false)), borders + 2, 1e-5f) << "one side does";
    }
}
}
