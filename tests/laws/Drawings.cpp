// Laws of drawings: the parts of a scene as 2D reps, below scissors, with orders and line types.
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/reps/ZelChildIndex.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/laws/Apart.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/plugins/repstreams/SampleReps.h"
#include "tests/support/Desktop.h"

#include <random>

namespace {
Zel2DRep* MakeDrawing(const Part& part, std::mt19937& random)
{
    const auto between = [&](float from, float to) { return from + (to - from) * float(random() % 1000) / 1000; };
    static const std::vector<const SampleRep*> samples = [] {
        std::vector<const SampleRep*> found;
        for (const SampleRep& sample : GetSampleReps())
            if (std::string_view(sample.className).starts_with("Zel2D") &&
                std::string_view(sample.className) != "Zel2DTo3DRep")
                found.push_back(&sample);
        return found;
    }();
    const float points[] = {between(-5, 0), between(-5, 0), between(0, 5),
                            between(-5, 0), between(0, 5),  between(0, 5)};
    const auto symbol = ZelSymbolType(14 + random() % 18);
    const int kind = part.kind % (int(samples.size()) + 5);
    switch (kind) {
    case 0: return new Zel2DPolygonRep(points, 3, int(random() % 2));
    case 1: return new Zel2DSymbolRep({points[0], points[1]}, between(1, 5), symbol, int(random() % 2));
    case 2: return new Zel2DArcCircleRep(points, between(1, 5), 0, between(1, 6), int(random() % 2), 0);
    case 3:
    case 4: {
        const ZelGraphicAttributeSet look;
        return new Zel2DAnnotationTextRep(points, ZelUnicodeString("Plan 12"), ZelAnchorPoint(random() % 9),
                                          between(2, 6), int(random() % 2), &look, kind == 3 ? &look : nullptr);
    }
    }
    auto* const rep = static_cast<Zel2DRep*>(samples[size_t(kind - 5)]->make());
    if (samples[size_t(kind - 5)]->className == std::string_view("Zel2DCustomRep"))
        rep->SetBoundingElement(Zel2DBoundingBox(-10, 10, -10, 10));
    return rep;
}

struct Sheet {
    explicit Sheet(const Scene& scene, const ZelMathPoint2Df& origin = {0, 0})
        : viewpoint(new Zel2DViewpoint(origin, 6.0f / 90))
    {
        viewpoint->SetZoomType(ZelZoomHalfHeight);
        root->SetMatrix(Zel3x3Matrix(ZelMathVector2Df(origin.x, origin.y)));
        for (const Part& part : scene.parts) {
            std::mt19937 random(part.seed);
            Zel2DRep* const rep = MakeDrawing(part, random);
            const auto has = [&](unsigned looks) { return (part.looks & looks) != 0; };
            const auto between = [&](float from, float to) {
                return from + (to - from) * float(random() % 1000) / 1000;
            };
            if (has(Colored)) rep->SetColor(random() % 230);
            if (has(Thick)) rep->SetThickness(1 + random() % 8);
            if (has(Dashed) && !IsKnown("dashes of clipped curves wander")) rep->SetLineType(1 + random() % 7);
            if (has(Highlighted)) rep->SetHighlightMode(1, 0);
            if (has(Lowlit)) rep->SetLowlightMode(1);
            if (has(WithMaterial)) { // an order of its own
                ZelGraphicAttributeSet look = rep->GetGraphicAttributes();
                look.SetPriority(random() % 8);
                rep->SetGraphicAttributes(look);
            }
            const float outline[] = {-4, -3, 5, -4, 3, 4, -2, 5}, turn = has(Turned) ? between(0, 6) : 0;
            auto* const place = new Zel2DScissorBagRep(4, outline, 1);
            place->ActivateScissor(has(Cut));
            const float c = std::cos(turn), s = std::sin(turn), flat = has(Stretched) ? 0.5f : 1;
            const float x = scene.standApart ? float(part.cell % 4) * 10 - 15 : between(-12, 12);
            const float y = scene.standApart ? float(part.cell / 4) * 10 - 10 : between(-9, 9);
            place->SetMatrix(Zel3x3Matrix({c, s}, {-s * flat, c * flat}, {x, y}));
            place->AddChild(*rep);
            root->AddChild(*place);
        }
        viewpoint->AddRep(root);
        support = s_support;
        Show(*support);
    }
    ~Sheet()
    {
        support->RemoveViewpoint(viewpoint);
        viewpoint->RemoveRep(root);
        viewpoint->Release();
        root->Destroy();
    }
    void Show(ZelSupport& other)
    {
        other.AddViewpoint(viewpoint, 1);
        other.SetBackgroundColor(0.2f, 0.3f, 0.4f);
        other.SetViewMode(0xFFFFF, 0);
        other.SetViewMode(3, 1);
        other.SetNbJitteringSamples(0);
    }
    Picture Draw() { return ::Draw(*support); }

    static inline const ZelRef<ZelSupport> s_support = CreatePictureSupport(Stage::Width, Stage::Height);
    Zel2DViewpoint* const viewpoint;
    Zel2DScissorBagRep* const root = new Zel2DScissorBagRep;
    ZelRef<ZelSupport> support;
};
}

// Whatever happens around a drawing, it looks the same.
static Comparison CompareFrames(const Scene& scene, Desktop& desktop)
{
    Sheet sheet(scene);
    Zel2DScissorBagRep& root = *sheet.root;
    Comparison comparison{sheet.Draw()};
    comparison.With("second frame", sheet.Draw());
    ZelChildIndex::s_isSwitchedOff = true;
    comparison.With("without what walks keep", sheet.Draw());
    ZelChildIndex::s_isSwitchedOff = false;

    const float all[] = {-900, -900, 900, -900, 900, 900, -900, 900};
    root.SetPolygon(4, all, 0);
    for (const int on : {1, 0}) {
        root.ActivateScissor(on);
        comparison.With("scissors around all", sheet.Draw());
    }
    for (const ZelMathPoint2Df& origin : {ZelMathPoint2Df(7, 3), ZelMathPoint2Df(0, 0)}) {
        sheet.viewpoint->SetOrigin(origin);
        root.SetShowMode(origin.x > 0, 0);
        const Picture picture = sheet.Draw();
        if (origin.x == 0) comparison.With("moved, hidden and back", picture);
    }
    const auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(Stage::Width, Stage::Height));
    sheet.Show(*window);
    window->Create(desktop.area);
    desktop.Settle();
    comparison.With("in a window", ::Draw(*window));
    window->RemoveViewpoint(sheet.viewpoint);
    return comparison;
}

static Found HoldDrawings(Scene scene, Desktop& desktop)
{
    const Comparison frames = CompareFrames(scene, desktop);
    if (frames.breach) return frames.breach;
    Comparison moved{frames.expected, true};
    moved.With("elsewhere on the sheet", Sheet(scene, {4096, -2048}).Draw());
    if (moved.breach) return moved.breach;
    scene.standApart = true;
    return CompareNeighbours(scene.parts, [&](const std::vector<Part>& parts) {
        scene.parts = parts;
        return Sheet(scene).Draw();
    });
}

static const Law law("drawings", HoldDrawings,
                     {
                         "dashes of clipped curves wander",

                     });
