// What surfacic reps hand to renders in each view mode, whole and along paths, and the colours that they choose.
#include "kernel/core/ZelViewMode.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace zel;

namespace {
// Red is in the highest byte and opacity in the lowest.
constexpr unsigned int red = 0xFF0000FF, blue = 0x0000FFFF;

ZelGraphicAttributeSet Colored(uint32_t rgba)
{
    ZelGraphicAttributeSet set;
    set.SetTrueColor(rgba);
    return set;
}

// Holds one surfacic rep and a path to it. Tests fill the rep with named elements, draw it whole
// or along the path, and compare the record as a string.
class SurfacicDrawing : public testing::Test {
protected:
    // The rep has a sphere of its own, set by hand to radius 5, independent of the sizes of the
    // faces that tests add.
    SurfacicDrawing() { rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 5, 0)); }

    // A triangle; its sphere grows with the size.
    Zel3DFaceGP* AddFace(const char* name, float size, uint32_t rgba)
    {
        // The pointer is returned so that edges can be built on the face; the tests never free it
        // themselves.
        Zel3DFaceGP* face = MakeFace(name, size);
        rep.AddGeomFace(face, new ZelGraphicAttributeSet(Colored(rgba)));
        return face;
    }
    Zel3DFaceGP* MakeFace(const char* name, float size)
    {
        // A right-angled triangle in the plane z = 0, looking along +z.
        const float vertices[] = {0, 0, 0, size, 0, 0, 0, size, 0}, normal[] = {0, 0, 1};
        // Offsets in floats: vertex 1 starts at 3 and vertex 2 at 6.
        const int triangle[] = {0, 3, 6};
        // The arrays are local, so the flags tell the face to copy vertices and normals.
        auto* face = new Zel3DFaceGP(vertices, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                     nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
        return Named(face, name);
    }
    Zel3DEdgeGP* MakeEdge(const char* name, Zel3DFaceGP* first, Zel3DFaceGP* second)
    {
        // Again offsets in floats: the edge runs along the first side of the triangle.
        const int offsets[] = {0, 3};
        return Named(new Zel3DEdgeGP(first, second, offsets, 2), name);
    }
    Zel3DLineGP* MakeLine(const char* name)
    {
        const float points[] = {0, 0, 0, 1, 1, 1};
        return Named(new Zel3DLineGP(points, 2, 1, 0), name);
    }
    Zel3DMarkerGP* MakePoint(const char* name)
    {
        const float point[] = {0, 0, 0};
        return Named(new Zel3DMarkerGP(point, 1, DOT, 0), name);
    }
    // Remembers the name by address, so that a record can say "f0" where it would otherwise show
    // the class.
    template<class T> T* Named(T* gp, const char* name)
    {
        names.emplace_back(gp, name);
        return gp;
    }

    // Two faces, two edges, and one element of most types.
    void Fill()
    {
        // The first edge lies between both faces, the second belongs to f1 alone. The order in
        // which elements are added here fixes the numbers by which paths and picking refer to
        // them.
        Zel3DFaceGP *f0 = AddFace("f0", 1, red), *f1 = AddFace("f1", 2, blue);
        rep.AddGeomEdge(MakeEdge("e0", f0, f1));
        rep.AddGeomEdge(MakeEdge("e1", f1, nullptr));
        rep.AddGeomElt(ZelGeomBorderEdges, MakeLine("border"), nullptr);
        rep.AddGeomElt(ZelGeomSmoothEdges, MakeLine("smooth"), nullptr);
        rep.AddGeomElt(ZelGeomPoints, MakePoint("point"), nullptr);
        rep.AddGeomElt(ZelGeomMarkers, MakePoint("marker"), nullptr);
        rep.AddGeomElt(ZelGeomSinglePoints, MakePoint("single"), new ZelGraphicAttributeSet);
        // The rep receives the array as well as the line in it, so the array is on the heap and
        // isn't freed here.
        auto** lines = static_cast<Zel3DLineGP**>(std::malloc(sizeof(Zel3DLineGP*)));
        lines[0] = MakeLine("iso");
        rep.AddGeomIso(lines, new ZelGraphicAttributeSet, 1);
    }
    // Separate from Fill, so that a test decides whether there are curves.
    void AddCurve() { rep.AddGeomElt(ZelGeomCurves, MakeLine("curve"), new ZelGraphicAttributeSet); }

    RecordingRender MakeRender(unsigned int viewMode, unsigned int topics = RecordingRender::Lists)
    {
        RecordingRender render(support, topics, viewMode);
        // The render learns only the names known at this moment, so elements have to be made
        // before it.
        for (const auto& [gp, name] : names) render.Name(gp, name);
        return render;
    }
    std::string Draw(unsigned int viewMode, unsigned int topics = RecordingRender::Lists)
    {
        RecordingRender render = MakeRender(viewMode, topics);
        // The 1 says that the rep is known to lie inside the view, so nothing is left out because
        // of its position.
        rep.Draw(render, 1);
        // The view mode may be changed while drawing but has to be restored.
        EXPECT_EQ(render.GetViewModeWord(), viewMode);
        return render.Take();
    }
    std::string DrawPath(unsigned int viewMode, const std::vector<int>& elements,
                         unsigned int topics = RecordingRender::Lists)
    {
        RecordingRender render = MakeRender(viewMode, topics);
        return DrawPath(render, elements);
    }
    // Takes a render that the test has prepared. An empty list of elements makes the path end at
    // the rep itself; otherwise it leads to the listed elements.
    std::string DrawPath(RecordingRender& render, std::vector<int> elements)
    {
        // Append wants the address of a changeable int, which is why the elements are passed by
        // value.
        list<int> indices;
        for (int& element : elements) indices.Append(&element);
        path.SetSubElementList(indices);
        const unsigned int viewMode = render.GetViewModeWord();
        rep.DrawPath(render, 0, path);
        EXPECT_EQ(render.GetViewModeWord(), viewMode);
        return render.Take();
    }

    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    std::vector<std::pair<const void*, const char*>> names;
    ZelSurfacicRep rep;
    ZelRepPath path;
};

// --- The whole rep ---

TEST_F(SurfacicDrawing, EachViewModeShowsItsPartsInOneOrder)
{
    Fill();
    // Edges come before faces, and faces are drawn from the last added to the first. Single points
    // appear with faces as well as with edges. Hidden edges draw the groups of lines a second time
    // between list7 brackets. The marker of Fill is in none of these records.
    const struct {
        unsigned int viewMode;
        const char* record;
    } cases[] = {
        {ZelViewFaces, "single f1 f0"},
        {ZelViewEdges, "e0 e1 border smooth point single"},
        {ZelViewFaces | ZelViewEdges, "e0 e1 border smooth point single f1 f0"},
        {ZelViewEdges | ZelViewNoPoints, "e0 e1 border smooth single"},
        {ZelViewEdges | ZelViewContextFilter3, "e0 e1 border smooth point"},
        {ZelViewEdges | ZelViewIsoparametrics, "e0 e1 border smooth point single iso"},
        {ZelViewEdges | ZelViewSmoothEdgesSecond, "e0 e1 border point single"},
        {ZelViewEdges | ZelViewHiddenEdges, "e0 e1 list7 e0 e1 -list7 border list7 border -list7 "
                                            "smooth list7 smooth -list7 point single"},
        {ZelViewEdges | ZelViewHiddenEdges | ZelViewOutlines,
         "e0 e1 list7 e0 e1 -list7 border smooth list7 smooth -list7 point single "
         "f1 f0 instance list7 instance -list7"},
        {ZelViewHiddenLineRemoval, "point single instance"},
        {ZelViewFaces | ZelViewOutlines, "single f1 f0 instance f1 f0"},
    };
    for (const auto& test : cases) EXPECT_EQ(Draw(test.viewMode), test.record) << std::hex << test.viewMode;
    AddCurve();
    // This filter leaves just the faces and the edges between them: border, smooth edges, points
    // and the curve all go.
    EXPECT_EQ(Draw(ZelViewDefault | ZelViewContextFilter1), "e0 e1 f1 f0");
}

TEST_F(SurfacicDrawing, FacesStandInForMissingLines)
{
    AddFace("f", 1, red);
    // With edges asked for and no line to show, the face is drawn in another polygon mode, which
    // is put back afterwards.
    EXPECT_EQ(Draw(ZelViewEdges), "list6 polygons1 f polygons0 -list47");
    EXPECT_EQ(Draw(ZelViewFaces | ZelViewEdges), "f");
    // One line of any kind is enough to end the substitution.
    rep.AddGeomElt(ZelGeomInnerEdges, MakeLine("line"), nullptr);
    EXPECT_EQ(Draw(ZelViewEdges), "line");
}

TEST_F(SurfacicDrawing, PickingFindsWhatIsNeverShown)
{
    Fill();
    // In this mode smooth edges aren't drawn, and markers aren't drawn in any mode of the whole
    // rep. Picking has to find both nevertheless.
    RecordingRender render = MakeRender(ZelViewEdges | ZelViewSmoothEdgesSecond);
    render.SetPicking(1);
    // Elements 3 and 4 are e1 and the border, which is why these two are missing from the record.
    render.GetAnswers().acceptsElement = [](int element) { return element != 3 && element != 4; };
    rep.Draw(render, 1);
    EXPECT_EQ(render.Take(), "e0 smooth point marker single");
}

TEST_F(SurfacicDrawing, FacesOutsideTheViewAreLeftOut)
{
    AddFace("small", 1, red);
    AddFace("big", 9, red);
    RecordingRender render = MakeRender(ZelViewFaces);
    // Half of the longest side is about 0.7 for the small triangle and 6.4 for the big one, so
    // only the big one passes. The sphere of the rep, with radius 5, passes too.
    render.GetAnswers().seesSphere = [](const Zel3DBoundingSphere& sphere) { return sphere.radius > 2; };
    rep.Draw(render, 0);
    EXPECT_EQ(render.Take(), "big");
    rep.Draw(render, 1); // known to lie inside
    EXPECT_EQ(render.Take(), "big small");
}

TEST_F(SurfacicDrawing, ABoxShowsOnlyRepsThatReachIntoIt)
{
    // Its answer to the culling question is set by the test and has nothing to do with its
    // geometry.
    class CulledFace : public Zel3DFaceGP {
    public:
        int DetailCulling(ZelRender*) override { return isInBox; }
        int isInBox = 0;
    };
    class BoxRender : public RecordingRender {
    public:
        explicit BoxRender(const RecordingRender& render) : RecordingRender(render) {}
        // Reports ZelRepRender as its class, so code that asks for the class takes it for that
        // render.
        ZelMetaClass* GetMetaObject() const override { return ZelRepRender::MetaObject(); }
    };
    auto* face = Named(new CulledFace, "f");
    rep.AddGeomFace(face, new ZelGraphicAttributeSet);
    rep.AddGeomElt(ZelGeomInnerEdges, MakeLine("line"), nullptr);
    // The planes are all zero, as the face answers for itself; what matters is that the support
    // has six of them.
    const float points[18] = {}, normals[18] = {};
    support.SetBoxPointAndNormal(6, points, normals);
    BoxRender render(MakeRender(ZelViewDefault));
    rep.Draw(render, 0);
    // The only face says that it isn't in the box, and the line disappears with it: the decision
    // is about the whole rep.
    EXPECT_EQ(render.Take(), "");
    rep.Draw(render, 1); // known to lie inside
    EXPECT_EQ(render.Take(), "line f");
    face->isInBox = 1;
    rep.Draw(render, 0);
    EXPECT_EQ(render.Take(), "line f");
    // With no planes there is no box, and the answer of the face, again 0, no longer counts.
    support.SetBoxPointAndNormal(0, nullptr, nullptr);
    face->isInBox = 0;
    rep.Draw(render, 0);
    EXPECT_EQ(render.Take(), "line f");
}

TEST_F(SurfacicDrawing, TheRenderChoosesTheLevelOfDetail)
{
    AddFace("full", 1, red);
    const auto addLevel = [&](const char* name) { rep.AddLOD(MakeFace(name, 1), new ZelGraphicAttributeSet, 0.1f); };
    addLevel("coarse");
    addLevel("coarser");
    RecordingRender render = MakeRender(ZelViewFaces);
    // The level starts with the full face and rises by one per round. The last round asks for a
    // level beyond the coarsest and gets the coarsest.
    for (const char* expected : {"full", "coarse", "coarser", "coarser"}) {
        rep.Draw(render, 1);
        EXPECT_EQ(render.Take(), expected);
        ++render.GetAnswers().levelOfDetail;
    }
    for (int i = 0; i < 7; ++i) addLevel("more");
    rep.Draw(render, 1);
    EXPECT_EQ(render.Take(), "full"); // beyond eight levels nobody asks
}

TEST_F(SurfacicDrawing, AVolumeWithATransparentFaceIsNoClosedSkin)
{
    AddFace("f0", 1, red);
    AddFace("f1", 1, red);
    constexpr auto attributes = RecordingRender::Attributes;
    // The rep and both faces get the same colour and kind, so a difference in the records can come
    // only from the transparency. The flag is added after the rep and face 0 have been given their
    // attributes, so face 1 alone is transparent.
    const auto setKind = [&](ZelGeometryKind kind, bool transparent) {
        ZelGraphicAttributeSet set = Colored(red);
        set.SetGeometryKind(kind);
        rep.SetGraphicAttributes(set);
        rep.SetGeomFaceAttribut(0, set);
        if (transparent) set.attributes |= ZelGraphicAttributeSet::Transparent;
        rep.SetGeomFaceAttribut(1, set);
    };
    setKind(ZelKindVolume, false);
    // As a closed skin the two faces share one set of attributes, ending in 3.
    EXPECT_EQ(Draw(ZelViewFaces, attributes), "[#ff0000ff 1 0 3]f1 f0");
    setKind(ZelKindVolume, true);
    // One transparent face is enough to change the last number to 2 for both, and each face now
    // sets its own attributes.
    EXPECT_EQ(Draw(ZelViewFaces, attributes), "[#ff0000ff 1 0 2]f1 [#ff0000ff 1 0 2]f0");
    // Goes back to opaque faces, to show that the decision is made anew after a change.
    setKind(ZelKindVolume, false);
    EXPECT_EQ(Draw(ZelViewFaces, attributes), "[#ff0000ff 1 0 3]f1 f0");
}

// --- Colours ---

TEST_F(SurfacicDrawing, TheColorOfMostOfTheSurfaceDominates)
{
    // Without faces there is no dominant attribute, and the result is null.
    EXPECT_EQ(rep.DominantAttribute(), nullptr);
    AddFace("f", 1, red);
    EXPECT_EQ(rep.DominantAttribute(), rep.GeomFaceAttribut(0));
    AddFace("f", 5, blue);
    AddFace("f", 3, red);
    // Sizes are added up by colour: blue has 5, red has 1 + 3 = 4.
    EXPECT_EQ(rep.DominantAttribute()->rgba, blue);
    AddFace("f", 1, red); // as much of one as of the other: the first counts
    // Now red has 1 + 3 + 1 = 5 as well, and the tie goes to the colour that was added first. The
    // result is the set of face 0 itself and not a copy.
    EXPECT_EQ(rep.DominantAttribute(), rep.GeomFaceAttribut(0));

    ZelGraphicAttributeSet mixed = Colored(red), other = Colored(blue), *second = &other;
    rep.MergeColorsInFirst(&mixed, &second);
    // Each channel is halved between the two, 255 / 2 = 127 = 0x7F, and the opacity stays full.
    EXPECT_EQ(mixed.rgba, 0x7F007FFFu);
}

TEST_F(SurfacicDrawing, BlackEdgesTakeTheColorOfTheFacesUnlessTheseAreShown)
{
    Zel3DFaceGP* face = AddFace("f", 1, red);
    rep.AddGeomEdge(MakeEdge("e", face, nullptr));
    rep.AddGeomElt(ZelGeomInnerEdges, MakeLine("line"), nullptr);
    ZelGraphicAttributeSet edges;
    edges.SetColor(ZelColorBlack);
    edges.SetLineType(3);
    rep.SetGeomEdgesAttribut(edges);
    constexpr auto attributes = RecordingRender::Attributes;
    // Only the colour is replaced, black by the red of the face; line type 3 remains.
    EXPECT_EQ(Draw(ZelViewEdges, attributes), "[#ff0000ff 3 0 0]e [#ff0000ff 3 0 1]line");
    // With the face shown, the lines stay black, number 249, and stand out against it.
    EXPECT_EQ(Draw(ZelViewEdges | ZelViewFaces, attributes), "[249 3 0 0]e [249 3 0 1]line [#ff0000ff 1 0 0]f");
    edges.SetColor(ZelColorGreen);
    rep.SetGeomEdgesAttribut(edges);
    // Green isn't black, so the edge keeps it even where no faces are shown.
    EXPECT_EQ(Draw(ZelViewEdges, attributes), "[246 3 0 0]e [#ff0000ff 3 0 1]line");
}

TEST_F(SurfacicDrawing, BorderEdgesFollowTheirSettings)
{
    rep.AddGeomElt(ZelGeomBorderEdges, MakeLine("border"), nullptr);
    // These settings are shared by the whole process. They are read first and written back at the
    // end, so that other tests find them unchanged; a failed EXPECT doesn't leave the test early,
    // so the last lines still run.
    unsigned int r = 0, g = 0, b = 0;
    ZelGetBorderEdgesRGB(&r, &g, &b);
    const int mode = ZelGetBorderEdgesMode(), thickness = ZelGetBorderEdgesThickness();
    ZelSetBorderEdgesMode(1);
    ZelSetBorderEdgesRGB(1, 2, 3);
    ZelSetBorderEdgesThickness(4);
    // The colour and the thickness come from the settings, as the border has no attributes of its
    // own.
    EXPECT_EQ(Draw(ZelViewEdges, RecordingRender::Attributes), "[#010203ff 0 4 1]border");
    ZelSetBorderEdgesMode(mode);
    ZelSetBorderEdgesRGB(r, g, b);
    ZelSetBorderEdgesThickness(thickness);
}

TEST_F(SurfacicDrawing, EdgesShowTheColorsOfTheirFaces)
{
    Zel3DFaceGP *small = AddFace("f", 1, red), *big = AddFace("f", 2, blue), *alsoBig = AddFace("f", 2, 0x00FF00FF);
    // A face that never becomes part of the rep, so the rep knows no colour for it.
    ZelRef<Zel3DFaceGP> foreign = ZelRef<Zel3DFaceGP>::Take(MakeFace("f", 1));
    RecordingRender render = MakeRender(ZelViewDefault);
    // Between two faces of the rep the smaller one gives the colour, in whatever order they are
    // named, and between equals the second. The foreign face is smaller than the big one but
    // doesn't count. In the last row, with the flag set, the second face gives the colour though
    // the first is smaller. An edge without faces has colour 0.
    const struct {
        Zel3DFaceGP *first, *second;
        int firstFaceOnly;
        uint32_t color;
    } cases[] = {
        {small, big, 0, red},
        {big, small, 0, red},
        {big, alsoBig, 0, 0x00FF00FF},
        {big, nullptr, 0, blue},
        {nullptr, nullptr, 0, 0},
        {big, nullptr, 1, blue},
        {big, foreign.Get(), 0, blue},
        {foreign.Get(), nullptr, 1, red},
        {small, alsoBig, 1, 0x00FF00FF},
    };
    for (const auto& test : cases) {
        const auto edge = ZelRef<Zel3DEdgeGP>::Take(MakeEdge("e", test.first, test.second));
        // A failure shows the number of its row.
        EXPECT_EQ(rep.ComputeEdgeColor(edge.Get(), &render, test.firstFaceOnly), test.color) << &test - cases;
    }

    // Computed once, and again after a change; a line among the edges keeps the shared colour.
    rep.AddGeomElt(ZelGeomInnerEdges, MakeEdge("inner", small, big), nullptr);
    rep.AddGeomElt(ZelGeomInnerEdges, MakeLine("line"), new ZelGraphicAttributeSet);
    rep.AddGeomEdge(MakeEdge("free", big, nullptr));
    constexpr unsigned int mode = ZelViewEdges | ZelViewEdgesInFaceColors;
    constexpr auto attributes = RecordingRender::Attributes;
    // The inner edge lies between a red and a larger blue face, so it is red; the free edge has
    // only the blue one.
    EXPECT_EQ(Draw(mode, attributes), "[#0000ffff 1 0 0]free [253 1 0 0]line [#ff0000ff 1 0 0]inner");
    // The inner edge takes its colour from face 0, so a colour remembered from the first drawing
    // would now be wrong.
    rep.SetGeomFaceAttribut(0, Colored(0x112233FF));
    EXPECT_EQ(Draw(mode, attributes), "[#0000ffff 1 0 0]free [253 1 0 0]line [#112233ff 1 0 0]inner");
    // Replaces the line, at index 1, by an edge of the third face: the new element needs a colour
    // of its own. The edge added next is blue like the free one and shares its attributes in the
    // record.
    rep.ReplaceGeomElt(ZelGeomInnerEdges, MakeEdge("green", alsoBig, nullptr), 1);
    rep.AddGeomElt(ZelGeomInnerEdges, MakeEdge("late", big, nullptr), nullptr);
    EXPECT_EQ(Draw(mode, attributes), "[#0000ffff 1 0 0]free late [#00ff00ff 1 0 0]green [#112233ff 1 0 0]inner");
    ZelGraphicAttributeSet dashed;
    dashed.SetLineType(4);
    // Set for the whole type: the three inner edges become dashed but keep the colours of their
    // faces. The free edge is of another type and stays as it was.
    rep.SetGeomEltAttribut(ZelGeomInnerEdges, dashed);
    EXPECT_EQ(Draw(mode, attributes),
              "[#0000ffff 1 0 0]free [#0000ffff 4 0 0]late [#00ff00ff 4 0 0]green [#112233ff 4 0 0]inner");
    dashed.SetThickness(7);
    // Concerns the element at index 0 only, which then differs from the others of its type.
    EXPECT_EQ(rep.SetGeomEltAttribut(ZelGeomInnerEdges, 0, dashed), S_OK);
    EXPECT_NE(Draw(mode, attributes).find(" 4 7 "), std::string::npos) << "set for one of them";
    rep.SetGeomEltAttribut(ZelGeomInnerEdges, ZelGraphicAttributeSet());
    // Without the mode for face colours, all the edges are drawn in colour 253 again.
    EXPECT_EQ(Draw(ZelViewEdges, attributes), "[253 1 0 0]free [253 1 0 1]late green inner");
}

TEST_F(SurfacicDrawing, FaintEdgesSuspendTheColorForcedOnTheRep)
{
    AddFace("f", 1, red);
    rep.AddGeomElt(ZelGeomSmoothEdges, MakeLine("smooth"), new ZelGraphicAttributeSet(Colored(blue)));
    constexpr unsigned int mode = ZelViewEdges | ZelViewSmoothEdgesFirst;
    // The faint colour is halfway between the blue of the line and the red of the face.
    EXPECT_EQ(Draw(mode, RecordingRender::Attributes), "[#7f007fff 1 0 1]smooth");

    // A colour forced on the rep takes the place of the face colour in the mixture: green and blue
    // give 007f7f. This has to hold for both ways of forcing a colour.
    for (const ZelInheritanceBit kind : {ZelInheritColor, ZelInheritSeparateColor}) {
        RecordingRender render = MakeRender(mode, RecordingRender::Attributes);
        ZelGraphicAttributeSet forced = Colored(0x00FF00FF);
        render.InheritAttributes(&forced, int(kind));
        int colorsBelow = 0;
        // Used as a hook to look at the render during the drawing; it accepts every element. A
        // colour still forced at that moment would cover the mixed one.
        render.GetAnswers().acceptsElement = [&](int) {
            colorsBelow += render.GetForcedAttributes().HasColor();
            return true;
        };
        rep.Draw(render, 1);
        EXPECT_EQ(render.Take(), "[#007f7fff 1 0 1]smooth");
        EXPECT_EQ(colorsBelow, 0);
        // The forced colour is only suspended, so it has to be back once the rep is drawn.
        EXPECT_TRUE(render.GetForcedAttributes().Has(kind));
    }
}

// --- Paths ---

TEST_F(SurfacicDrawing, APathToTheRepDrawsItsLines)
{
    Fill();
    AddCurve();
    // Unlike a drawing of the whole rep, the path also shows the marker, and it shows no faces
    // though the view mode has them. Curve and single point come after the emphasised lines.
    EXPECT_EQ(DrawPath(ZelViewDefault, {}), "list42 e0 e1 border smooth point marker list47 curve single list47");
    EXPECT_EQ(DrawPath(ZelViewDefault | ZelViewHiddenEdges | ZelViewContextFilter1, {}),
              "list7 e0 e1 -list7 list42 e0 e1 list7 border -list7 list7 smooth -list7 list47 single list47");
    // A furtive path uses list 44 where an ordinary one uses 42, and draws the same elements.
    path.SetFurtive(1);
    EXPECT_EQ(DrawPath(ZelViewFaces, {}), "list44 e0 e1 border smooth point marker list47 curve single list47");
    path.SetFurtive(0);

    // A hidden rep draws nothing along a path either.
    rep.SetShowMode(1, 0);
    EXPECT_EQ(DrawPath(ZelViewDefault, {}), "");
    rep.SetShowMode(0, 0);
    RecordingRender render = MakeRender(ZelViewFaces);
    render.ActivateSprites(1);
    EXPECT_EQ(DrawPath(render, {0}), "single curve f1 f0"); // the whole rep, as in any walk
}

TEST_F(SurfacicDrawing, APathShowsFacesWhenThereAreNoLinesOrWhenTheyAreSelectedInDepth)
{
    AddFace("f", 1, red);
    // As in a drawing of the whole rep, the face stands in for the missing lines.
    EXPECT_EQ(DrawPath(ZelViewDefault, {}), "list6 polygons1 f polygons0 list47 list42 list47 list47");
    // Another setting of the whole process, saved here and put back at the end.
    const int mode = ZelGetNoZBufferSelectionMode();
    ZelSetNoZBufferSelectionMode(1);
    // The first round has no lines and adds one at its end, so the second repeats the drawing with
    // a line. The record must be the same, as in this mode faces are drawn in any case.
    for (const char* const lines : {"without", "with"}) {
        EXPECT_EQ(DrawPath(ZelViewFaces, {}), "list4 f list47 list42 list47 list47") << lines;
        if (!rep.GeomNumberOfElt(ZelGeomInnerEdges)) rep.AddGeomElt(ZelGeomInnerEdges, MakeLine("line"), nullptr);
    }
    EXPECT_EQ(DrawPath(ZelViewDefault, {0}), "list47 list4 f list47 list47");
    ZelSetNoZBufferSelectionMode(mode);
}

TEST_F(SurfacicDrawing, APathToElementsDrawsThemAlone)
{
    Fill(); // 0 and 1: faces, 2 and 3: edges, 4: border, 5: smooth, 6: point, 7: marker, 8: single
    // A single face is drawn in its own colour, but two faces in one path leave just the list
    // brackets. The order matters: after a face, the edge keeps colour 253 in place of 239.
    // Numbers that belong to no element draw nothing; 0x7FFFFFFF stands for the arrow, and none is
    // set here.
    const struct {
        std::vector<int> elements;
        const char* record;
    } cases[] = {
        {{0}, "list47 list43 polygons1 [#ff0000ff 1 0 0]f0 polygons0 list47 list47"},
        {{0, 1}, "list47 list47 list47 list47"},
        {{2}, "list47 list43 [239 1 0 0]e0 list47"},
        {{0, 3}, "list47 list43 [239 1 0 0]e1 list47 list47 list47"},
        {{3, 0}, "list47 list47 list47 [253 1 0 0]e1 list47"}, // after a face, edges aren't emphasised
        {{5}, "list47 list43 [239 1 0 1]smooth list47"},
        {{6}, "list47 list47 [253 1 0 0]point list47"},
        {{8}, "list47 [253 1 0 0]single list47"},
        {{9}, "list47 list47"},
        {{-1}, "list47 list47"},
        {{0x7FFFFFFF}, "list47 list47"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(DrawPath(ZelViewDefault, test.elements, RecordingRender::Lists | RecordingRender::Attributes),
                  test.record);

    // With this flag two faces are drawn after all, each in a list of its own and the last one
    // first.
    path.SetPSOFaceZ(1);
    EXPECT_EQ(DrawPath(ZelViewDefault, {0, 1}), "list47 list4 f1 list47 list47 list47 list4 f0 list47 list47");
    path.SetPSOFaceZ(0);
    RecordingRender picking = MakeRender(ZelViewDefault);
    // Picking needs every element of the path, so face, edge and border all appear, in reverse
    // order and without emphasis.
    picking.SetPicking(1);
    EXPECT_EQ(DrawPath(picking, {0, 2, 4}),
              "list47 -list47 border list47 list47 e0 list47 list47 list4 f0 list47 list47");
}

TEST_F(SurfacicDrawing, TheArrowIsDrawnWithItsOwnLineType)
{
    constexpr int arrow = 0x7FFFFFFF;
    // The arrow is shared by all surfacic reps, so it has to be taken away again at the end of the
    // test.
    ZelSurfacicRep::setArrowGP(MakeLine("arrow"));
    class LineTypes : public RecordingRender {
    public:
        explicit LineTypes(const RecordingRender& render) : RecordingRender(render) {}
        void SetLineAttributes(const int&, const int& type) override { Note("type" + std::to_string(type)); }
    } render(MakeRender(ZelViewDefault, RecordingRender::Lists));
    ZelGraphicAttributeSet dashed;
    dashed.SetLineType(4);
    // Forces line type 4 on all that is drawn. The arrow must switch to type 1 for itself and
    // bring type 4 back afterwards.
    render.InheritAttributes(&dashed, ZelInheritLineType);
    EXPECT_EQ(DrawPath(render, {arrow}), "type4 list45 type1 type1 arrow type4");
    ZelSurfacicRep::setArrowGP(nullptr);
}

TEST_F(SurfacicDrawing, APathInOutlineModeDrawsTheSilhouette)
{
    AddFace("f0", 1, red);
    AddFace("f1", 2, blue);
    // Supplies a viewpoint for computing the outline, and notes the number of points of a line in
    // place of its name.
    class OutlineRender : public RecordingRender {
    public:
        explicit OutlineRender(const RecordingRender& render) : RecordingRender(render) {}
        ZelViewpoint* Get3DViewpoint() override { return eye.Get(); }
        void Draw3DLine(Zel3DLineGP& line) override { Note(std::to_string(line.GetNumberOfPoints()) + "points"); }
        const ZelRef<Zel3DViewpoint> eye = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    };
    OutlineRender render(MakeRender(ZelViewOutlines));
    EXPECT_EQ(DrawPath(render, {}), "list42 12points list47 list47"); // three free borders a face
    // With one element in the path only that face counts: three sides with two points each.
    EXPECT_EQ(DrawPath(render, {1}), "list47 6points list47");

    // A triangle among three others has no part in the outline: its own sides stand for it.
    const float points[] = {0, 0, 0, 2, 0, 0, 1, 2, 0, 1, -2, 0, 3, 2, 0, -1, 2, 0};
    // The first triangle is the middle one. Each of the others shares one of its sides and runs
    // along it in the opposite direction, so all three of its sides are inner ones.
    constexpr int triangles[4][3] = {{0, 3, 6}, {9, 3, 0}, {3, 12, 6}, {0, 6, 15}};
    ZelSurfacicRep flat;
    // Every face copies the complete list of points and uses three of them, so shared corners have
    // equal offsets as well as equal places.
    for (const auto& triangle : triangles)
        flat.AddGeomFace(new Zel3DFaceGP(points, 18, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                         nullptr, 0, ZelCopyVertices, nullptr),
                         new ZelGraphicAttributeSet(Colored(red)));
    list<int> inner;
    int first = 0;
    inner.Append(&first);
    path.SetSubElementList(inner);
    flat.DrawPath(render, 0, path);
    // The face has no name in this render, so its class appears. The list and polygon brackets are
    // those of a single selected face in the default view.
    EXPECT_EQ(render.Take(), "list47 list43 polygons1 Zel3DFaceGP polygons0 list47 list47");
}
}
