// Picks on faces of many triangles find what picks on the same triangles in small faces find.
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace {
constexpr int side = 40; // squares in a row, and rows

// A hilly sheet: a third of its rows are triangles, a third strips, and a third fans of two triangles.
class Sheet {
public:
    Sheet()
    {
        for (int y = 0; y <= side; ++y)
            for (int x = 0; x <= side; ++x) {
                const float point[] = {float(x), float(y), 2 * std::sin(float(x * y))}, up[] = {0, 0, 1};
                m_points.insert(m_points.end(), point, point + 3);
                m_normals.insert(m_normals.end(), up, up + 3);
            }
    }
    Zel3DFaceGP* MakeFace(int firstRow, int endRow) const
    {
        std::vector<int> triangles, strips, stripSizes, fans, fanSizes;
        for (int y = firstRow; y < endRow; ++y) {
            if (y % 3 == 1) stripSizes.push_back(2 * side + 2);
            for (int x = 0; x <= side; ++x) {
                const int a = 3 * (y * (side + 1) + x), above = a + 3 * (side + 1);
                if (y % 3 == 1) strips.insert(strips.end(), {above, a});
                if (x == side) continue;
                if (y % 3 == 0) triangles.insert(triangles.end(), {a, a + 3, above, above, a + 3, above + 3});
                if (y % 3 == 2) fans.insert(fans.end(), {a, a + 3, above + 3, above}), fanSizes.push_back(4);
            }
        }
        return new Zel3DFaceGP(m_points.data(), int(m_points.size()), m_normals.data(), int(m_normals.size()),
                               triangles.data(), int(triangles.size() / 3), strips.data(), int(stripSizes.size()),
                               stripSizes.data(), fans.data(), int(fanSizes.size()), fanSizes.data(), nullptr, 0,
                               ZelCopyVertices | ZelCopyNormals, nullptr);
    }

private:
    std::vector<float> m_points, m_normals;
};

class Picked {
public:
    Picked()
    {
        m_rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(side / 2, side / 2, 0), side, 0));
        m_window->AddViewpoint(m_viewpoint, 1);
    }
    ~Picked()
    {
        m_window->RemoveViewpoint(m_viewpoint);
        m_viewpoint->RemoveRep(&m_rep);
        m_viewpoint->Release();
    }
    void Add(Zel3DFaceGP* face) { m_rep.AddGeomFace(face, new ZelGraphicAttributeSet); }
    void Show() { m_viewpoint->AddRep(&m_rep); }
    std::vector<float> Pick(float x, float y, float nearest) // the depths of what is hit
    {
        ZelPickPathList found;
        found.SetMaxPickLimit(1000);
        m_window->Pick(*m_viewpoint, ZelPickSimple, ZelMathPointf(x, y, -50), ZelMathDirectionf(0.1f, 0.2f, 1), nearest,
                       100, 1e-4f, 1e-4f, found, nullptr, 0);
        std::vector<float> depths;
        for (int i = 0; i < found.GetPathCount(); ++i) depths.push_back(found.GetPickPathList()[i]->GetDeep());
        return depths;
    }
    bool IsInPolygon(std::initializer_list<ZelMathPoint2Df> corners) // of the plane z = 0, seen from above
    {
        m_viewpoint->Set({side / 2, side / 2, 500}, ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
        m_viewpoint->SetFocus(500);
        m_viewpoint->SetAngle(10);
        const zel::Screen screen = m_window->GetScreen();
        std::vector<float> polygon;
        for (const ZelMathPoint2Df& corner : corners) {
            const ZelMathPoint2Df pixel = m_viewpoint->GetView().ToPixel({corner.x, corner.y, 0}, screen);
            polygon.insert(polygon.end(), {pixel.x, screen.height - pixel.y});
        }
        ZelPickPathList found;
        m_window->Pick(ZelPickInsidePolygon, 0, 0, 0, 0, found, nullptr, polygon.data(), int(corners.size()), 0);
        return found.GetPathCount() > 0;
    }
    ZelSurfacicRep& GetRep() { return m_rep; }

private:
    ZelSurfacicRep m_rep;
    ZelRef<ZelGraphicWindow> m_window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(100, 100));
    Zel3DViewpoint* m_viewpoint = new Zel3DViewpoint;
};

TEST(LargeFaces, ArePickedAsManySmallOnes)
{
    const Sheet sheet;
    Picked whole, rows;
    whole.Add(sheet.MakeFace(0, side));
    for (int y = 0; y < side; ++y) rows.Add(sheet.MakeFace(y, y + 1));
    whole.Show();
    rows.Show();
    int hits = 0;
    for (int i = 0; i < 400; ++i) {
        const float x = float(i * 37 % 401) / 10 - 3, y = float(i * 59 % 397) / 10 - 8;
        const float nearest = i % 4 ? 0.01f : 0.3f;
        const std::vector<float> depths = whole.Pick(x, y, nearest), inRows = rows.Pick(x, y, nearest);
        ASSERT_EQ(depths.empty(), inRows.empty()) << "at " << x << ", " << y;
        const float hitX = x + 10, hitY = y + 20; // where the ray meets the middle of the sheet
        if (hitX > 1 && hitX < side - 1 && hitY > 1 && hitY < side - 1) {
            EXPECT_FALSE(depths.empty()) << "at " << x << ", " << y;
        }
        if (depths.empty()) continue;
        ++hits;
        EXPECT_EQ(*std::min_element(depths.begin(), depths.end()), *std::min_element(inRows.begin(), inRows.end()));
    }
    EXPECT_GT(hits, 200);
}

TEST(LargeFaces, LieInPolygonsWithAllTheirTriangles)
{
    Picked picked;
    picked.Add(Sheet().MakeFace(0, side));
    picked.GetRep().SetBoundingElement(Zel3DBoundingSphere({}, 300, 0)); // it is a small part of what is shown
    picked.Show();
    EXPECT_FALSE(picked.IsInPolygon({{60, -5}, {75, -5}, {75, 45}})) << "beside it";
    EXPECT_FALSE(picked.IsInPolygon({{10, 10}, {30, 10}, {30, 30}})) << "within it";
    for (const float slit : {-10, 5, 35, 45, 75}) // down to this height
        EXPECT_EQ(picked.IsInPolygon({{-35, -35}, {75, -35}, {75, 90}, {21, 90}, {20, slit}, {19, 90}, {-35, 90}}),
                  slit > side)
            << slit;
}

TEST(LargeFaces, AreFoundWhereTheirVerticesHaveMovedTo)
{
    const Sheet sheet;
    Picked picked;
    picked.Add(sheet.MakeFace(0, side));
    picked.Show();
    EXPECT_FALSE(picked.Pick(10, 10, 0.01f).empty());
    ZelVizVertexBuffer& buffer = *picked.GetRep().GeomFace(0)->GetVertexBuffer();
    for (unsigned int i = 0; i < buffer.GetNumberOfVertices(); ++i) buffer.GetVertices()[3 * i] += 30;
    buffer.ResetStorage();
    EXPECT_TRUE(picked.Pick(10, 10, 0.01f).empty());
    EXPECT_FALSE(picked.Pick(35, 10, 0.01f).empty());
}
}
