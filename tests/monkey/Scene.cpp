#include "tests/monkey/Scene.h"

#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DPointRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DAxisSystemRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCloudOfPointsRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelSurfacicRep.h"

#include <cmath>

ZelSurfacicRep* MakeBox()
{
    auto* rep = new ZelSurfacicRep;
    ZelGraphicAttributeSet set;
    set.SetColorRGBA(unsigned(OneOf(256)), unsigned(OneOf(256)), unsigned(OneOf(256)), Maybe(20) ? 100 : 255);
    if (set.GetAlpha() < 255) set.SetTransparentMode(1);
    set.SetGeometryKind(ZelKindVolume);
    const float h[3] = {Between(1, 20), Between(1, 20), Between(1, 20)};
    Zel3DFaceGP* first = nullptr;
    for (int axis = 0; axis < 3; ++axis)
        for (int side = -1; side <= 1; side += 2) {
            const int a = (axis + 1) % 3, b = (axis + 2) % 3;
            float vertices[12], normal[3] = {};
            for (int i = 0; i < 4; ++i) {
                float* v = vertices + 3 * i;
                v[axis] = float(side) * h[axis];
                v[a] = (i == 1 || i == 2 ? 1.0f : -1.0f) * h[a];
                v[b] = (i >= 2 ? 1.0f : -1.0f) * h[b];
            }
            normal[axis] = float(side);
            const int front[] = {0, 3, 6, 0, 6, 9}, back[] = {0, 6, 3, 0, 9, 6};
            auto* face = new Zel3DFaceGP(vertices, 12, normal, 3, side > 0 ? front : back, 2, nullptr, 0, nullptr,
                                         nullptr, 0, nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
            rep->AddGeomFace(face, new ZelGraphicAttributeSet(set));
            const int offsets[] = {0, 3, 6, 9, 0};
            rep->AddGeomEdge(new Zel3DEdgeGP(face, first, offsets, 5));
            if (!first) first = face;
        }
    ZelGraphicAttributeSet edges;
    edges.SetColor(ZelColorBlack);
    edges.SetGeometryKind(ZelKindEdge);
    rep->SetGeomEdgesAttribut(edges);
    rep->SetGraphicAttributes(set);
    rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), std::hypot(h[0], h[1], h[2]), 0));
    return solids.Add(rep);
}

ZelGraphicMaterial* MakeMaterial()
{
    const float color[] = {Between(0, 1), Between(0, 1), Between(0, 1)};
    auto* material = new ZelGraphicMaterial(color, color, color, Between(0, 1), Between(0, 1), Between(0, 1),
                                            Between(0, 1), Maybe(20) ? 0.5f : 0.0f, 0);
    material->SetMaterialPropertiesActivation(1);
    if (Maybe(50)) {
        const int size = 1 << OneOf(6);
        auto* image = new ZelTexturePixelImage(size, size, Maybe(50) ? ZelPixelImageRGB : ZelPixelImageRGBA);
        if (unsigned char* pixels = image->GetPixelsToModify())
            for (int i = 0; i < size * size * 3; ++i) pixels[i] = (unsigned char)OneOf(256);
        material->SetTextureImage(image);
        material->SetMappingFunction(ZelMappingFunction(OneOf(4)));
        if (Maybe(40)) material->SetMappingOperator(new ZelMappingOperator);
    }
    return material;
}

Zel3DRep* MakeRep()
{
    switch (OneOf(22)) {
    case 0:
    case 1:
    case 2: return MakeBox();
    case 3: {
        const ZelMathPointf a = Point(), b = Point();
        return lines.Add(new Zel3DLineRep(a, b));
    }
    case 4: {
        const ZelMathPointf a = Point(), b = Point();
        const float sag = 0.1f;
        return cylinders.Add(new Zel3DCylinderRep(a, b, Between(1, 10), Maybe(50) ? &sag : nullptr));
    }
    case 5: {
        const ZelMathPointf c = Point();
        const ZelMathVectorf u = Vector(), v = Vector(), w = Vector();
        return new Zel3DCuboidRep(c, u, v, w, OneOf(250));
    }
    case 6: {
        std::vector<float> points;
        for (int i = 0, n = 3 * (1 + OneOf(200)); i < n; ++i) points.push_back(Between(-60, 60));
        return new Zel3DCloudOfPointsRep(points.data(), int(points.size() / 3), ZelSymbolType(1 + OneOf(13)));
    }
    case 7: {
        auto* light = new Zel3DLightSourceRep(ZelLightSourceType(OneOf(3)), ZelLightSourceMode(OneOf(2)), Point(200),
                                              Direction(), Between(10, 80));
        return lights.Add(light);
    }
    case 8: {
        const float vertices[] = {-30, -30, 0, 30, -30, 0, 30, 30, 0, -30, 30, 0}, normal[] = {0, 0, 1};
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        auto* mirror = new Zel3DMirrorRep(vertices, 12, normal, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr);
        if (Maybe(30)) mirror->SetBlurring(Between(0, 2), unsigned(OneOf(4)));
        return mirrors.Add(mirror);
    }
    case 9: {
        auto* rep = new Zel3DCustomRep(MakePrimitive(), ZelGraphicAttributeSet());
        if (Maybe(40)) {
            const float points[] = {0, 0, 0, 10, 10, 10, 20, 0, 5};
            rep->AddGP(new Zel3DLineGP(points, 3, 1, 0), ZelGraphicAttributeSet());
        }
        if (Maybe(50)) rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 100, 0));
        return rep;
    }
    case 10: {
        const ZelMathPointf c = Point();
        const ZelMathVectorf n = Vector(), a = Vector();
        return new Zel3DArcEllipseRep(c, n, Between(1, 30), Between(1, 30), a, Between(0, 3), Between(3, 6), OneOf(2));
    }
    case 11: {
        const ZelMathPointf o = Point();
        const ZelMathDirectionf u = Direction(), v = Direction();
        return new Zel3DPlanRep(o, u, v, Between(1, 30));
    }
    case 12: {
        const ZelMathPointf o = Point();
        if (Maybe(50))
            return new Zel3DAxisSystemRep(o, ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0),
                                          ZelMathDirectionf(0, 0, 1));
        Zel4x4Matrix frame(ZelMathVectorf(o.x, o.y, o.z));
        return new Zel3DAxisRep(frame, 10, "x", 10, "y", 10, "z");
    }
    case 13: return new Zel3DPointRep(Point(), ZelSymbolType(1 + OneOf(13)));
    case 14: {
        auto* bag = new Zel3DFilterBagRep;
        bags.Add(bag);
        return filterBags.Add(bag);
    }
    case 15: {
        Zel2DBagRep* const drawing = bags2D.Any();
        const ZelMathPointf o = Point();
        return new Zel2DTo3DRep(drawing && drawing->GetNbParents() == 0 ? drawing : nullptr, o,
                                ZelMathDirectionf(1, 0, 0), ZelMathDirectionf(0, 1, 0), OneOf(4));
    }
    case 16:
    case 17:
    case 18: return MakeRepWithLevels();
    default: return bags.Add(new Zel3DBagRep);
    }
}

Zel2DRep* MakeDrawing()
{
    const float a[] = {Between(-50, 50), Between(-50, 50)}, b[] = {Between(-50, 50), Between(-50, 50)};
    const ZelMathPoint2Df p(a[0], a[1]);
    switch (OneOf(12)) {
    case 0: return new Zel2DLineRep(p, ZelMathPoint2Df(b[0], b[1]));
    case 1: return new Zel2DPointRep(p, ZelSymbolType(1 + OneOf(13)));
    case 2: return new Zel2DSymbolRep(p, Between(1, 10), ZelSymbolType(14 + OneOf(18)), OneOf(2));
    case 3: {
        const float points[] = {a[0], a[1], b[0], b[1], a[1], b[0], b[1], a[0]};
        return new Zel2DPolygonRep(points, 4, OneOf(2));
    }
    case 4: return new Zel2DArcCircleRep(a, Between(1, 30), Between(0, 3), Between(3, 6), OneOf(2), OneOf(2));
    case 5:
        return new Zel2DArcEllipseRep(a, Between(1, 30), Between(1, 30), Between(0, 3), Between(3, 6), Between(0, 3),
                                      OneOf(2), OneOf(2));
    case 6:
    case 7: {
        const ZelGraphicAttributeSet first, second;
        return new Zel2DAnnotationTextRep(a, ZelUnicodeString("Drawing 12"), ZelAnchorPoint(OneOf(9)), Between(1, 12),
                                          OneOf(2), &first, Maybe(50) ? &second : nullptr);
    }
    case 8:
    case 9:
    case 10: return MakeDetail();
    default: return bags2D.Add(new Zel2DBagRep);
    }
}

void ChangeAttributes(ZelRep& rep)
{
    switch (OneOf(16)) {
    case 0: rep.SetColor(unsigned(OneOf(260))); break;
    case 1:
        rep.SetColorRGBA(unsigned(OneOf(256)), unsigned(OneOf(256)), unsigned(OneOf(256)), unsigned(OneOf(256)));
        break;
    case 2: rep.SetLineType(unsigned(OneOf(64))); break;
    case 3: rep.SetThickness(unsigned(OneOf(56))); break;
    case 4: rep.SetFixedThickness(unsigned(OneOf(9))); break;
    case 5: rep.SetTransparentMode(unsigned(OneOf(2))); break;
    case 6:
    case 7: rep.SetHighlightMode(OneOf(2), OneOf(2)); break;
    case 8:
    case 9: rep.SetShowMode(Maybe(12), 0); break;
    case 10: rep.SetLowlightMode(unsigned(OneOf(2))); break;
    case 11: rep.SetPickMode(unsigned(OneOf(2))); break;
    case 12: rep.SetShowFreeMode(unsigned(OneOf(2))); break;
    case 13: {
        const unsigned modes[] = {0, 1, 2, 3, 0x10, 0x20, 0x40, 0x80, 0x100, 0x200, 0x400, 0x800, 0x1000, 0x2000};
        rep.SetInheritanceMode(modes[OneOf(14)]);
        break;
    }
    case 14: rep.SetFiltered(Maybe(8)); break;
    case 15: rep.SetKeepAttributes(OneOf(2)); break;
    }
}

void Adopt(ZelRep& rep)
{
    if (auto* rep3D = dynamic_cast<Zel3DRep*>(&rep)) reps.Add(rep3D);
    if (auto* bag = dynamic_cast<Zel3DBagRep*>(&rep)) bags.Add(bag);
    if (auto* solid = dynamic_cast<ZelSurfacicRep*>(&rep)) solids.Add(solid);
    if (const list<ZelRep>* children = rep.GetChildren())
        for (int i = 0; i < children->Count(); ++i) Adopt(*(*children)[i]);
}

int CountReps(ZelRep& rep, int limit)
{
    int count = 1;
    if (const list<ZelRep>* children = rep.GetChildren())
        for (int i = 0; i < children->Count() && count < limit; ++i) count += CountReps(*(*children)[i], limit - count);
    return count;
}
