#pragma once

#include "kernel/frames/ZelPassContainer.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/plugins/opengl/Pictures.h"

#include <array>

#include <gtest/gtest.h>

// For tests of whole frames, with all of their passes.
using Color = std::array<int, 3>;

// A square around a point, along two half sides.
class Plate : public Zel3DRep {
public:
    Plate(const ZelMathPointf& middle, const ZelMathVectorf& a, const ZelMathVectorf& b, const Color& color)
    {
        const ZelMathPointf corners[] = {middle - a - b, middle + a - b, middle + a + b, middle - a + b};
        const ZelMathVectorf normal = a ^ b;
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        m_face = new Zel3DFaceGP(corners[0].Data(), 12, (normal / normal.Norm()).Data(), 3, triangles, 2, nullptr, 0,
                                 nullptr, nullptr, 0, nullptr, nullptr, 0, 7, nullptr);
        EditAttributes().SetGeometryKind(ZelKindSkin);
        m_bounds = Zel3DBoundingSphere(middle, (a + b).Norm(), 0);
        SetColorRGBA(unsigned(color[0]), unsigned(color[1]), unsigned(color[2]), 255);
    }
    ~Plate() override { ZelGraphicPrimitive::Destroy(m_face); }
    void DrawShading(ZelRender& render, int inside) override
    {
        if (OkToDraw(render, inside)) m_face->Draw(render);
    }

private:
    Zel3DFaceGP* m_face;
};

// The eye looks down the z axis; the picture has 20 pixels a unit around the origin.
class FramesOfAScene : public testing::Test {
protected:
    static constexpr int Width = 200, Height = 160;
    FramesOfAScene()
        : m_viewpoint(new Zel3DViewpoint(ZelMathPointf(0, 0, 50), ZelMathDirectionf(0, 0, -1),
                                         ZelMathDirectionf(0, 1, 0), 1, 1000, ZelPerspective, 50))
    {
        m_viewpoint->SetAngle(4.5739213f);
        m_viewpoint->SetMainViewpoint(1);
        m_support = CreatePictureSupport(Width, Height);
        m_support->AddViewpoint(m_viewpoint, 1);
        m_support->SetBackgroundColor(0, 0, 0);
    }
    ~FramesOfAScene() override
    {
        m_support->SetShadowMode(ZelVisShadowMode(0));
        m_support->ActivateMirroring(0);
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
    }
    void Draw() { m_support->Draw(); }
    void ShowInAnotherViewpoint()
    {
        auto* const other = new Zel3DViewpoint(*m_viewpoint);
        other->SetMainViewpoint(1);
        const list<ZelRep> reps = *m_viewpoint->GetMainBag()->GetChildren();
        for (int i = 0; i < reps.Count(); ++i) {
            m_viewpoint->RemoveRep(static_cast<Zel3DRep*>(reps[i]));
            other->AddRep(static_cast<Zel3DRep*>(reps[i]));
        }
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
        m_support->AddViewpoint(m_viewpoint = other, 1);
    }
    Color At(float x, float y)
    {
        const auto image = ZelRef<ZelPixelImage>::Take(
            m_support->GrabPixelImage(Width / 2 + int(20 * x), Height / 2 + int(20 * y), 1, 1, nullptr, 0));
        const unsigned char* const pixel = image->GetPixelsToRead();
        return {pixel[0], pixel[1], pixel[2]};
    }

    Zel3DViewpoint* m_viewpoint;
    ZelRef<ZelSupport> m_support;
};
