/*
 * Builds the parts of assembled scenes, with sizes, places and looks chosen through the Values
 * passed in. Callers get one table that pairs names with makers, and a maker returns a rep ready
 * to be put in a scene. The longer makers are functions of their own, the others are lambdas
 * inside the table, and they share Step for sizes and OnSolids for places.
 */
#include "tests/laws/Assembled.h"

#include "examples/viewer/SampleAssembly.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/primitives/Zel3DArrowGP.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DAxisSystemRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/CurvedSolids.h"

namespace {
// Picks a multiple of one half, which a float holds exactly. Both ends count, hence the + 1: for
// -3 to 3 it asks for one of 7 choices, and choice 6 gives 0.5 * (-3 + 6) = 1.5.
float Step(Values& v, int from, int to) { return 0.5f * float(from + int(v.OneOf(unsigned(to - from + 1)))); }
ZelMathPointf OnSolids(Values& v)
{
    const float x = Step(v, -3, 3), y = Step(v, -3, 3);
    return {x, y, Step(v, 0, 4)};
}

ZelSurfacicRep* MakeAnySolid(Values& v)
{
    // A y of 0 is a case of its own, as Step gives at least 1 here. It takes one choice from v,
    // any other y takes two.
    const float x = Step(v, 2, 6), y = v.OneOf(2) ? Step(v, 2, 6) : 0, height = Step(v, 2, 4);
    return MakeSamplePlate(x, y, height, v.OneOf(2) ? 0.25f : 0, v.OneOf(8) == 0);
}

ZelRep* MakeLightSolid(Values& v)
{
    ZelSurfacicRep* const solid = MakeAnySolid(v);
    solid->StripGeometry();
    auto* const light = new ZelVizSurfacicRepProxy;
    light->BuildFrom(solid, 1);
    ZelVizSurfacicRepProxy::CopyRep(*solid, *light);
    // Both BuildFrom and CopyRep read the solid, so it can go only after them. The caller gets the
    // light rep alone.
    solid->Destroy();
    return light;
}

ZelRep* MakeSolidWithFace(Values& v) // of glass, or lit up
{
    ZelSurfacicRep* const solid = MakeAnySolid(v);
    // Starting from the solid's own look keeps its other settings on the changed face.
    ZelGraphicAttributeSet look = solid->GetGraphicAttributes();
    if (v.OneOf(2)) {
        look.SetTransparentMode(1);
        look.SetColorRGBA(120, 200, 230, 90);
    } else
        look.SetHighlightMode(1);
    solid->SetGeomFaceAttribut(int(v.OneOf(3)), look);
    return solid;
}

ZelRep* OnEdges(ZelRep* rep, bool isEdge) // else it is drawn over everything
{
    // This is a copy, so the rep changes only once the look is set back.
    ZelGraphicAttributeSet look = rep->GetGraphicAttributes();
    if (isEdge) look.SetGeometryKind(ZelKindEdge);
    rep->SetGraphicAttributes(look);
    return rep;
}

ZelRep* WithBounds(ZelGraphicPrimitive* gp)
{
    auto* const rep = new Zel3DCustomRep(gp, ZelGraphicAttributeSet());
    // The sphere is fixed around the origin and doesn't follow the primitive. The farthest place
    // OnSolids picks, (1.5, 1.5, 2), is about 2.9 away from its centre.
    rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 5, 0));
    return rep;
}

ZelRep* MakeNote(Values& v)
{
    auto* const drawing = new Zel2DBagRep;
    const ZelGraphicAttributeSet look;
    // The corners are x and y in pairs, so these 8 numbers make the 4 points of the frame below.
    // The line runs from its first corner to its third.
    const float at[] = {0, 0}, corners[] = {-1, -0.5f, 1, -0.5f, 1, 0.5f, -1, 0.5f};
    const auto anchor = ZelAnchorPoint(v.OneOf(9));
    drawing->AddChild(*new Zel2DAnnotationTextRep(at, ZelUnicodeString("Note 7"), anchor, v.Between(3, 9),
                                                  int(v.OneOf(2)), &look, v.OneOf(2) ? &look : nullptr));
    drawing->AddChild(*new Zel2DLineRep({-1, -0.5f}, {1, 0.5f}));
    if (v.OneOf(2)) drawing->AddChild(*new Zel2DPolygonRep(corners, 4, int(v.OneOf(2))));
    const ZelMathPointf place = OnSolids(v);
    // The drawing's x and y run along those of the scene, so the note lies flat at the height of
    // its place.
    return new Zel2DTo3DRep(drawing, place, {1, 0, 0}, {0, 1, 0}, int(v.OneOf(3)));
}
}

const std::vector<Kind>& GetAssembledKinds()
{
    // Built at the first call and kept until the program ends, so callers may hold on to the
    // reference.
    static const std::vector<Kind> kinds = {
        {"solid", false, MakeAnySolid},
        {"lightSolid", false, MakeLightSolid},
        {"solidWithFace", false, MakeSolidWithFace},
        {"ball", false, [](Values& v) { return MakeCoarseSphere(Step(v, 2, 6), 16); }},
        {"tube", false,
         [](Values& v) {
             // The radius has a statement of its own because C++ leaves the order of function
             // arguments open, and two choices within one call could swap between compilers.
             const float radius = Step(v, 2, 4);
             return MakeCoarsePipe(radius, Step(v, 2, 6), 16);
         }},
        {"block", false,
         [](Values& v) {
             // These x and y are half sizes: an x of 1.5 spans -1.5 to 1.5. The block is centred
             // on the origin and stands on z = 0.
             const float x = Step(v, 2, 6), y = Step(v, 2, 6), z = Step(v, 2, 4);
             return new Zel3DCuboidRep({-x, -y, 0}, {2 * x, 0, 0}, {0, 2 * y, 0}, {0, 0, z}, v.Color());
         }},
        {"pin", false,
         [](Values& v) {
             const float radius = Step(v, 2, 4);
             return new Zel3DCylinderRep({}, {0, 0, Step(v, 2, 6)}, radius, nullptr);
         }},
        {"line", false,
         [](Values& v) {
             const ZelMathPointf from = OnSolids(v), to = OnSolids(v);
             return OnEdges(new Zel3DLineRep(from, to), v.OneOf(2));
         }},
        {"point", false,
         [](Values& v) {
             const ZelMathPointf place = OnSolids(v);
             // Adding 1 leaves out symbol 0.
             const auto symbol = ZelSymbolType(1 + v.OneOf(13));
             return OnEdges(new Zel3DPointRep(place, symbol), v.OneOf(2));
         }},
        {"text", false,
         [](Values& v) {
             const ZelMathPointf place = OnSolids(v);
             const auto anchor = ZelAnchorPoint(v.OneOf(9));
             const float size = v.Between(2, 9);
             return WithBounds(
                 new Zel3DAnnotationTextGP(place, ZelUnicodeString("M6 x 12"), anchor, size, int(v.OneOf(2))));
         }},
        {"arrow", false,
         [](Values& v) {
             // The direction has length 1, as 0.36 + 0.64 = 1.
             return WithBounds(new Zel3DArrowGP(OnSolids(v), {0, 0.6f, 0.8f}, 3, 1, 1));
         }},
        {"note", false, MakeNote},
        {"axes", false,
         [](Values& v) {
             return new Zel3DAxisSystemRep(OnSolids(v), {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
         }},
        {"plan", false,
         [](Values& v) {
             return new Zel3DPlanRep(OnSolids(v), {1, 0, 0}, {0, 1, 0}, 10);
         }},
        {"bow", false,
         [](Values& v) {
             const ZelMathPointf middle = OnSolids(v);
             // The two ranges meet only at 3, so the arc's end never comes before its start.
             const float a = Step(v, 2, 6), b = Step(v, 2, 6), from = v.Between(0, 3), to = v.Between(3, 6);
             return new Zel3DArcEllipseRep(middle, {0, 0, 1}, a, b, {1, 0, 0}, from, to, int(v.OneOf(2)));
         }},
    };
    return kinds;
}
