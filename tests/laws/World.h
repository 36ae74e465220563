// Random scenes as plans: a list of steps, each with a seed of its own, so that any of them can be left out without a
// change to the others.
#pragma once

#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/ZelVizBasePathElement2DRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Law.h"
#include "tests/monkey/Scene.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/plugins/repstreams/SampleReps.h"

#include <algorithm>
#include <cmath>

inline std::string At(int x, int y) { return "at " + std::to_string(x) + ", " + std::to_string(y); }

struct Plan {
    struct Step {
        unsigned int seed;
        bool isOn;
    };
    explicit Plan(unsigned int seed) : seed(seed)
    {
        choices.seed(seed);
        isDrawing = Maybe(40);
        for (int i = 0, count = 4 + OneOf(14); i < count; ++i) steps.push_back({unsigned(choices()), true});
    }
    unsigned int seed;
    bool isDrawing;          // else it lies in space
    std::vector<Step> steps; // the first one is the view

    size_t TakeAway(size_t from, size_t count)
    {
        size_t at = 0;
        for (Step& step : steps)
            if (step.isOn && at++ - from < count) step.isOn = false;
        return at;
    }
};

// What the laws must know about classes. Lines are found anywhere in a pixel, symbols where they stand, texts in the
// whole of their boxes. Images have colours of their own, filled symbols that of the paper, and borders of scissors are
// never picked.
struct Trait {
    const char* reps; // by IsA, where boxes and symbols go by their base
    int reach;
    const char* fault;      // known, and keeps them out
    bool isLeftOut = false; // for another reason
};
constexpr int WholePicture = 1000;
constexpr Trait traits[] = {
    {"Zel2DImagePixelRep Zel2DRep Zel2DArrowSymbolRep Zel2DScissorBagRep ", WholePicture, nullptr},
    {"Zel2DCustomRep Zel2DAnnotationTextRep Zel2DTo3DRep ", 30, nullptr},
    {"Zel2DPointRep Zel3DPointRep Zel3DCloudOfPointsRep ZelVizUV3DRep ZelSurfacicRep ", 8, nullptr},
    {"ZelVizVertexBufferRep ZelVizSurfacicRepProxy ", 8, nullptr},
    {"Zel3DLodRep ", 8, nullptr},
    {"Zel3DLineRep Zel3DArcCircleRep Zel3DArcEllipseRep ZelWQSRep Zel3DBagRepWithBox ", 3, nullptr}, // lie over solids
    {"Zel3DBagRep Zel3DSemanticBagRep ZelSorted3DBagRep ", 3, nullptr},
    {"Zel3DLightSourceRep Zel3DMirrorRep Zel3DScalePlaneRep Zel3DBoundingBoxRep ", 2, nullptr, true}, // never picked
    {"Zel3DBagRepWithToleranceScale Zel3DFilterBagRepWithToleranceScale ", 2, nullptr, true}, // refused in files
    {"Zel3DCurveRep Zel3DCurvedPipeRep ZelMonoWireRep ZelVizMonoWireRep ", 2, nullptr,
     true}, // their makers give them bounds
    {"Zel3DFilterBagRep ", 2, nullptr},
    {"Zel3DAxisRep Zel3DAxisSystemRep Zel3DPlanRep ", 30, "sizes below scaled bags"},
    {"Zel3DCustomRep ", 30, "custom reps without bounds"},
    {"Zel3DRep ", 2, "bounds of slanted boxes"},
    {"", 2, nullptr}};

inline const Trait& GetTrait(const ZelRep& rep)
{
    const Trait* trait = traits;
    while (*trait->reps && std::string_view(trait->reps).find(std::string(rep.IsA()) + ' ') == std::string_view::npos)
        ++trait;
    return *trait;
}

// A plan in a support. In coloured worlds each part has a colour of its own, and there is no light, so that a picture
// tells which part is seen.
class World {
public:
    struct Part {
        ZelRep *place, *rep;
        uint32_t color;
        int reach; // how far from its pixels it may be picked
    };
    World(const Plan& plan, bool isColored)
        : isDrawing(plan.isDrawing), isColored(isColored), support(CreatePictureSupport(Width, Height))
    {
        bags2D.all.clear(); // of earlier scenes
        support->SetBackgroundColor(0, 0, 0);
        support->DisableLighting(isColored);
        support->SetModelCullingSize(0);
        if (isColored) support->SetLevelOfDetailWord(0x81000014); // the finest voxels, which picks take
        if (isDrawing) {
            auto* const view = new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 3);
            viewpoint = view;
            frame = view->GetMainBag();
            root = new Zel2DBagRep;
        } else {
            auto* const view = new Zel3DViewpoint({0, 0, 60}, {0, 0, -1}, {0, 1, 0}, 1, 1000, ZelPerspective, 60);
            view->SetAngle(14);
            view->SetMainViewpoint(1);
            viewpoint = view;
            frame = view->GetMainBag();
            root = new Zel3DBagRep;
        }
        frame->AddChild(*root);
        support->AddViewpoint(viewpoint, 1);
        std::vector<ZelRep*> places{root};
        for (const Plan::Step& step : plan.steps) {
            choices.seed(step.seed);
            ZelRep* place = places[size_t(OneOf(int(places.size())))];
            if (step.isOn && &step == &plan.steps[0]) {
                ChooseView();
            } else if (step.isOn && Maybe(30)) {
                ZelRep* const bag = Maybe(40) ? MakeCut() : MakePlace(1);
                place->AddChild(*bag);
                place = bag;
            } else if (step.isOn) {
                AddPart(*place);
            }
            places.push_back(place);
        }
    }
    ~World()
    {
        root->Destroy();
        support->RemoveViewpoint(viewpoint);
        viewpoint->Release();
    }
    void Replace(ZelRep* other)
    {
        root->Destroy();
        frame->AddChild(*(root = other));
    }
    Picture Draw() { return ::Draw(*support); }
    void Reframe()
    {
        const ZelScreen screen = support->GetScreen();
        viewpoint->Reframe(screen.width, screen.height, screen.density, screen.aspect);
    }
    Picture DrawHighlighted(ZelRepPath& path)
    {
        const auto draw = [&](auto& view, auto* highlight) {
            highlight->SetHighlightMode(1, 0);
            view.AddRepForHighlight(highlight);
            const Picture picture = Draw();
            view.EmptyHighlightBag();
            highlight->Destroy();
            return picture;
        };
        return isDrawing ? draw(static_cast<Zel2DViewpoint&>(*viewpoint), new ZelVizBasePathElement2DRep(&path))
                         : draw(static_cast<Zel3DViewpoint&>(*viewpoint), new ZelVizBasePathElementRep(&path, 1));
    }
    void Walk(ZelPickingRender& render)
    {
        render.SetContentLevel(-1);
        render.SetViewModeWord(unsigned(support->GetViewMode())); // only what is drawn
        support->DrawWithRender(render, support->GetViewpoints());
    }
    void Pick(float x, float y, float reach, ZelPickPathList& found)
    {
        ZelPickingRender render(*support, x, y, reach, reach, found);
        Walk(render);
        found.SortGraphicAttributeSet(ZelPickByDepth);
    }
    bool Finds(const Part& part, float x, float y, float reach)
    {
        ZelPickPathList found;
        Pick(x, y, reach, found);
        for (int i = 0; i < found.GetPathCount(); ++i)
            if (GetPart(found.GetPickPathList()[i]) == &part) return true;
        return false;
    }
    const Part* GetPart(const ZelRepPath* path) const
    {
        for (int i = 0; path && i < path->Size(); ++i)
            for (const Part& part : parts)
                if (part.place == (*path)[i]) return &part;
        return nullptr;
    }
    const Part* GetPart(uint32_t color) const
    {
        for (const Part& part : parts)
            if (part.color == color) return &part;
        return nullptr;
    }

    static constexpr int Width = 96, Height = 72;
    const bool isDrawing, isColored;
    const ZelRef<ZelSupport> support;
    ZelViewpoint* viewpoint;
    ZelRep *frame, *root; // the scene in what the view shows
    std::vector<Part> parts;
    bool isCut = false; // somewhere
private:
    void ChooseView()
    {
        if (Maybe(10)) viewpoint->SetShowSpace(0);
        if (isDrawing) return;
        constexpr int modes[] = {0x3, 0x1, 0x2, 0xB, 0x43}; // dashes (0x43) differ from frame to frame
        support->SetViewMode(3, 0);
        support->SetViewMode(modes[OneOf(4 + isColored)], 1);
        if (Maybe(50)) support->SetViewMode(0x8000, 1); // without points
        auto& view = static_cast<Zel3DViewpoint&>(*viewpoint);
        const ZelMathDirectionf sight = Direction(), up(sight ^ ZelMathVectorf(0.3f, -0.5f, 0.8f));
        view.Set(ZelMathPointf() - 60.0f * sight, sight, up);
        if (Maybe(50)) view.SetProjectionType(ZelParallel);
        if (Maybe(15) && (!view.IsPerspective() || !IsKnown("reframing oblique perspectives")))
            view.SetProjectionDirection(ZelMathDirectionf(sight + 0.3f * up));
        view.SetOrigin(ZelMathPointf() - 60.0f * view.GetSightDirection()); // which also mends its up direction
        if (Maybe(10)) view.SetIndirectAxisMode();
    }
    // A bag that turns and stretches what lies in it; some are mirrors.
    ZelRep* MakePlace(float size)
    {
        const float x = size * Between(0.6f, 1.6f) * (Maybe(15) ? -1.0f : 1.0f), y = size * Between(0.6f, 1.6f),
                    turn = Between(0, 6), c = std::cos(turn), s = std::sin(turn);
        const ZelMathPointf to = Point(5);
        if (isDrawing) {
            auto* const bag = new Zel2DBagRep;
            bag->SetMatrix(Zel3x3Matrix({x * c, x * s}, {-y * s, y * c}, {to.x, to.y}));
            return bag;
        }
        auto* const bag = new Zel3DBagRep;
        Zel4x4Matrix matrix(Vector(2), ZelMathPointf());
        matrix *= Zel4x4Matrix({x, 0, 0}, {0, y, 0}, {0, 0, size}, {to.x, to.y, to.z});
        bag->SetMatrix(matrix);
        return bag;
    }
    ZelRep* MakeCut()
    {
        isCut = true;
        if (isDrawing) {
            const float outline[] = {-6, -5, 7, -4, 5, 6, -4, 7};
            auto* const bag = new Zel2DScissorBagRep(4, outline, 0);
            bag->ActivateScissor(1);
            return bag;
        }
        auto* const bag = new Zel3DFilterBagRep;
        const auto filter = ZelRef<ZelVisFilter>::Take(MakeFilter());
        bag->AddFilter(filter.Get());
        return bag;
    }
    ZelVisFilter* MakeFilter()
    {
        const ZelMathDirectionf x = Direction(), y(x ^ ZelMathVectorf(0.3f, -0.5f, 0.8f));
        switch (isColored ? OneOf(4) : 0) { // files keep planes alone
        case 1: {
            const float outline[] = {-6, -5, 7, -4, 5, 6, 0, 2, -4, 7};
            return ZelVisPolygonalScissorFilter::Create(5, outline, {}, x, y, {});
        }
        case 2: {
            const float centre[] = {1, 0};
            return ZelVisCircularScissorFilter::Create(centre, 5, {}, x, y, {});
        }
        case 3: {
            const auto profile = ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create(Point(3), x, 1));
            const ZelMathPointf a = Point(1) - 20 * y, b = Point(2), c = Point(1) + 20 * y;
            const float line[] = {a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z};
            profile->SetPolygon(3, line);
            ZelVisClippingSectionsFilter* const sections = ZelVisClippingSectionsFilter::Create();
            sections->AddClippingGeom(profile.Get());
            return sections;
        }
        default: {
            const int mode = 0;
            return ZelVisClippingFilter::Create(1, Point(4).Data(), Direction().Data(), &mode, nullptr);
        }
        }
    }
    void AddPart(ZelRep& below)
    {
        ZelRep* rep = nullptr;
        bool isSample = false;
        for (const std::vector<SampleRep>& samples = GetSampleReps(); !rep;) {
            isSample = Maybe(50);
            rep = isSample    ? samples[size_t(OneOf(int(samples.size())))].make()
                  : isDrawing ? static_cast<ZelRep*>(MakeDrawing())
                              : MakeRep();
            // Some shapes of the monkey are larger than they say, others too thin for the ray of a pick.
            constexpr std::string_view odd =
                "Zel3DArcEllipseRep Zel3DCylinderRep Zel2DPerforatedPolygonRep Zel2DPolygonRep";
            const Trait& trait = GetTrait(*rep);
            if (rep->IsA3DRep() == int(isDrawing) || trait.isLeftOut || (trait.fault && IsKnown(trait.fault)) ||
                (!isSample && odd.find(rep->IsA()) != odd.npos))
                std::exchange(rep, nullptr)->Destroy();
        }
        ZelRep* const place = MakePlace(isSample ? 1.2f : 0.15f); // as large as the monkey's
        place->AddChild(*rep);
        below.AddChild(*place);
        if (Maybe(15)) place->SetShowMode(1, 0);
        if (isDrawing)
            for (ZelRep* one : {place, rep}) { // what has a higher order lies over the rest
                ZelGraphicAttributeSet look = one->GetGraphicAttributes();
                look.SetPriority(unsigned(2 + OneOf(5)));
                one->SetGraphicAttributes(look);
            }
        const uint32_t color = 0x404040 + uint32_t(parts.size() + 1) * 0x231B2F % 0x7F7F7F;
        if (isColored) {
            place->SetColorRGBA(color >> 16, color >> 8 & 255, color & 255, 255);
            place->SetInheritanceMode(ZelInheritColor);
        } else {
            for (int i = OneOf(3); i > 0; --i) ChangeAttributes(*rep);
            rep->SetFiltered(0); // which files don't keep
            rep->SetLineType(1); // dashes aren't the same in each frame
        }
        parts.push_back({place, rep, color, GetTrait(*rep).reach});
    }
};

inline std::string Describe(const Plan& plan)
{
    const World world(plan, true);
    std::string text = "  view mode " + std::to_string(world.support->GetViewMode()) + ":";
    for (const World::Part& part : world.parts) text += std::string(" ") + part.rep->IsA();
    return text + "\n";
}
