// Coarse curved solids look round: their outlines against exact ones, pixel by pixel, and no gaps between their faces.
#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingZoneRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/support/CurvedSolids.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace {
constexpr int Width = 400, Height = 400;
constexpr float Radius = 5, Length = 12;

// Faces are drawn a little behind their places, the more the steeper they are. Here they have to stay where they are.
class ExactDepths : public Zel3DRep {
public:
    ExactDepths() { m_bounds = Zel3DBoundingSphere({}, Length, 0); }
    void DrawShading(ZelRender& render, int) override { render.SetPolygonOffset(0); }
};

class Refinement : public testing::Test {
protected:
    Refinement()
    {
        m_support = CreatePictureSupport(Width, Height);
        m_support->DisableLighting(1); // colours come out as they are
        m_support->SetBackgroundColor(0, 0, 0);
        m_support->SetViewMode(ZelViewEdges, 0);
    }
    ~Refinement() override { Clear(); }

    void Clear()
    {
        if (!m_viewpoint) return;
        m_viewpoint->RemoveRep(m_scene);
        m_scene->Destroy();
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
        m_viewpoint = nullptr;
    }
    void Look(ZelProjectionType projection, const ZelMathDirectionf& sight, float distance)
    {
        m_viewpoint = new Zel3DViewpoint(ZelMathPointf() - distance * sight, sight,
                                         ZelMathDirectionf(sight ^ ZelMathVectorf(0.3f, -0.5f, 0.8f)), distance / 10,
                                         10 * distance, projection, distance);
        m_viewpoint->SetAngle(20);
        m_viewpoint->SetMainViewpoint(1);
        m_support->AddViewpoint(m_viewpoint, 1);
        m_scene = new Zel3DBagRep;
        m_viewpoint->AddRep(m_scene);
        m_scene->AddChild(*new ExactDepths);
    }
    void Add(ZelVizUV3DRep* rep, int red, int green)
    {
        ZelGraphicAttributeSet look;
        look.SetColorRGBA(unsigned(red), unsigned(green), 0, 255);
        look.SetGeometryKind(ZelKindVolume);
        for (ZelVizPrimitiveSet* set : rep->GetPrimitiveSets()) *set->GetGraphicAttributeSet() = look;
        rep->SetGraphicAttributes(look);
        m_scene->AddChild(*rep);
    }

    // Wherever the line through a pixel is sure to meet the solid there must be the solid, and nothing where it is sure
    // to miss it. What shines through from inside shows a gap. meets(point, direction, more) tells for a solid that is
    // larger by so much.
    void Compare(float distance,
                 const std::function<bool(const ZelMathPointf&, const ZelMathDirectionf&, float)>& meets)
    {
        const auto picture = DrawPicture(*m_support);
        m_viewpoint->ResetFilledDisplayLists();
        constexpr float halfPixel = 0.52f; // GL itself places points on a grid within pixels
        const float half = halfPixel * distance * m_viewpoint->GetScaleFactor(Width, Height, 1, 1);
        int missing = 0, tooMuch = 0, gaps = 0, shown = 0;
        for (int row = 0; row < Height; ++row)
            for (int column = 0; column < Width; ++column) {
                const unsigned char* const pixel =
                    picture->GetPixelsToRead() + 4 * ((Height - 1 - row) * Width + column);
                const bool isShown = pixel[0] || pixel[1];
                ZelMathPointf from, to;
                m_viewpoint->ComputeModelFromPixel(float(column) + 0.5f, float(row) + 0.5f, from, to, Width, Height, 1,
                                                   1);
                const ZelMathDirectionf direction(to - from);
                shown += isShown;
                gaps += pixel[0] != 0;
                missing += !isShown && meets(from, direction, -half);
                tooMuch += isShown && !meets(from, direction, half);
            }
        EXPECT_EQ(missing, 0);
        EXPECT_EQ(tooMuch, 0);
        EXPECT_EQ(gaps, 0);
        EXPECT_GT(shown, 0);
    }

    ZelVizUV3DRep* Pick(float x, float y)
    {
        ZelPickPathList found;
        ZelPickingRender render(*m_support, x, y, 0.05f, 0.05f, found);
        render.SetViewModeWord(unsigned(m_support->GetViewMode())); // only what is drawn
        m_support->DrawWithRender(render, m_support->GetViewpoints());
        const ZelPickPath* const first = found.GetPickPathList()[0];
        EXPECT_LE(found.GetPathCount(), 3); // one for each face, however finely it is cut
        return first ? dynamic_cast<ZelVizUV3DRep*>((*first)[first->Size() - 1]) : nullptr;
    }

    ZelRef<ZelSupport> m_support;
    Zel3DViewpoint* m_viewpoint = nullptr;
    Zel3DBagRep* m_scene = nullptr;
};

bool MeetsSphere(const ZelMathPointf& point, const ZelMathDirectionf& direction, float more)
{
    const ZelMathVector toMiddle = ZelMathPoint() - ZelMathPoint(point);
    return (toMiddle ^ ZelMathVector(direction)).Norm() < Radius + more;
}

bool MeetsPipe(const ZelMathPointf& point, const ZelMathDirectionf& direction, float more)
{
    // The part of the line within the wall, then within the ends.
    const ZelMathPoint p(point);
    const ZelMathVector d(direction);
    const double a = d.x * d.x + d.y * d.y, b = p.x * d.x + p.y * d.y,
                 c = p.x * p.x + p.y * p.y - std::pow(Radius + more, 2), root = b * b - a * c;
    if (root < 0) return false;
    double from = (-b - std::sqrt(root)) / a, to = (-b + std::sqrt(root)) / a;
    const double half = Length / 2 + more, first = (-half - p.z) / d.z, second = (half - p.z) / d.z;
    from = std::max(from, std::min(first, second));
    to = std::min(to, std::max(first, second));
    return from < to;
}

TEST_F(Refinement, CoarseSolidsAreRoundToHalfAPixelAndHaveNoGaps)
{
    const ZelMathDirectionf sights[] = {{0.1f, 0.2f, -1}, {-1, 0.4f, 0.3f}, {0.5f, 0.6f, 0.7f}};
    for (const ZelProjectionType projection : {ZelPerspective, ZelParallel})
        for (const ZelMathDirectionf& sight : sights)
            for (const float distance : {16.f, 40.f, 150.f, 700.f}) {
                SCOPED_TRACE(testing::Message() << (projection == ZelPerspective ? "perspective" : "parallel")
                                                << ", from " << distance << ", along " << sight.x << ' ' << sight.y);
                Look(projection, sight, distance);
                Add(MakeCoarseSphere(Radius, 16), 0, 255);
                Add(MakeCoarseSphere(0.9f * Radius, 64), 255, 0);
                Compare(distance, MeetsSphere);
                Clear();

                Look(projection, sight, distance);
                Add(MakeCoarsePipe(Radius, Length, 16), 0, 255);
                Add(MakeCoarsePipe(0.9f * Radius, 0.9f * Length, 64), 255, 0);
                Compare(distance, MeetsPipe);
                Clear();
            }
}

// On both sides of the round outline, where the coarse one is up to four pixels off.
TEST_F(Refinement, CurvedSolidsArePickedWhereTheyAreSeen)
{
    for (const ZelProjectionType projection : {ZelPerspective, ZelParallel}) {
        constexpr float distance = 40;
        Look(projection, {0.1f, 0.2f, -1}, distance);
        Add(MakeCoarseSphere(Radius, 16), 0, 255);
        const float pixel = m_viewpoint->GetScaleFactor(Width, Height, 1, 1);
        const double sine = Radius / distance,
                     radius = (projection == ZelPerspective ? sine / std::sqrt(1 - sine * sine) : sine) / pixel;
        for (int i = 0; i < 64; ++i) {
            const double angle = 0.1 * i;
            const auto pick = [&](double at) {
                return Pick(Width / 2 + float(at * std::cos(angle)), Height / 2 + float(at * std::sin(angle)));
            };
            EXPECT_TRUE(pick(radius - 0.6)) << i;
            EXPECT_FALSE(pick(radius + 0.6)) << i;
        }
        Clear();
    }
}

// One half of the solid is left outside, whatever refinement can do without there.
TEST_F(Refinement, CurvedSolidsLieInAZoneWithAllTheyHave)
{
    Look(ZelParallel, {0.1f, -1, 0}, 40);
    Add(MakeCoarsePipe(Radius, Length, 16), 0, 255);
    m_support->SetViewMode(ZelViewFaces, 0);
    m_support->SetViewMode(ZelViewEdges, 1);
    for (const float half : {Width / 2.f, Width / 4.f}) {
        ZelPickPathList found;
        ZelPickingInsideRender inside(*m_support, half, Height / 2, half, Height / 2, found);
        inside.SetViewModeWord(unsigned(m_support->GetViewMode()));
        m_support->DrawWithRender(inside, m_support->GetViewpoints());
        EXPECT_EQ(found.GetPathCount(), half > Width / 4.f) << half;
    }
}
}
