#include "tests/laws/Scene.h"

#include "examples/viewer/SampleAssembly.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/plugins/repstreams/SampleReps.h"
#include "tests/support/CurvedSolids.h"

#include <algorithm>
#include <random>
#include <sstream>

namespace {
// What a known fault keeps out of all scenes.
constexpr struct {
    std::string_view fault;
    unsigned looks;
    std::string_view kinds;
} keptOut[] = {
    {"texts in drawings have no bounds", 0, "AnnotationText"},
    {"texts ignore the scale of bags", 0, "Zel3DCustomRep"},
};

// Values that belong to a seed and a purpose: taking one away leaves all others as they are.
class Values {
public:
    Values(unsigned seed, unsigned purpose) : m_random(seed * 64 + purpose) {}
    unsigned OneOf(unsigned count) { return unsigned(m_random() % count); }
    float Between(float from, float to) { return from + (to - from) * float(m_random() % 10000) / 10000; }
    ZelMathVectorf Vector(float s) { return {Between(-s, s), Between(-s, s), Between(-s, s)}; }

private:
    std::mt19937 m_random;
};

// These have random sizes; the samples behind them are always the same.
constexpr const char* ownKinds[] = {"assembly", "sphere", "cuboid", "cylinder"};
constexpr int OwnKinds = int(std::size(ownKinds));

Zel3DRep* MakeRep(const Part& part)
{
    Values values(part.seed, 40);
    const ZelMathVectorf size(values.Between(0.3f, 2), values.Between(0.3f, 2), values.Between(0.3f, 2));
    const int color = int(values.OneOf(250));
    switch (part.kind) {
    case 0: return MakeSampleAssembly();
    case 1: return MakeCoarseSphere(size.x, 8);
    case 2: return new Zel3DCuboidRep({}, {size.x, 0, 0}, {0, size.y, 0}, {0, 0, size.z}, color);
    case 3: return new Zel3DCylinderRep({}, ZelMathPointf() + size, size.x, nullptr);
    }
    const SampleRep& sample = GetSampleReps()[size_t(part.kind - OwnKinds)];
    ZelRep* const rep = sample.make();
    if (rep->IsA3DRep()) {
        auto* const made = static_cast<Zel3DRep*>(rep); // some leave their bounds to whoever makes them
        if (!made->GetBoundingElement().IsFinite()) made->SetBoundingElement(Zel3DBoundingSphere({1, 2, 1.5f}, 4, 0));
        return made;
    }
    if (GetKindName(part.kind) == "Zel2DCustomRep")
        static_cast<Zel2DRep*>(rep)->SetBoundingElement(Zel2DBoundingBox(-10, 10, -10, 10));
    auto* const drawing = new Zel2DBagRep;
    drawing->AddChild(*rep);
    return new Zel2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
}

void ChangeLook(const Part& part, Zel3DRep& rep, Zel3DBagRep& place)
{
    const auto has = [&](unsigned looks) { return (part.looks & looks) != 0; };
    if (has(Colored)) rep.SetColor(Values(part.seed, 1).OneOf(230));
    if (has(Transparent)) rep.SetTransparentMode(1);
    if (has(Thick)) rep.SetThickness(1 + Values(part.seed, 2).OneOf(8));
    if (has(Dashed)) rep.SetLineType(1 + Values(part.seed, 3).OneOf(7));
    if (has(Highlighted)) rep.SetHighlightMode(1, int(Values(part.seed, 4).OneOf(2)));
    if (has(Lowlit)) rep.SetLowlightMode(1);
    if (has(OwnColor)) rep.SetInheritanceMode(ZelInheritOwnColor);
    const float color[] = {0.8f, Values(part.seed, 5).Between(0, 1), 0.5f};
    if (has(WithMaterial)) rep.SetGraphicMaterial(new ZelGraphicMaterial(color, color, color, 0.5f, 1, 1, 1, 0, 0));
    if (has(OnlyWires)) rep.SetViewMode(2, 1, 0);
    place.SetColor(Values(part.seed, 6).OneOf(230)); // which counts for what lies below only in these modes
    place.SetThickness(1 + Values(part.seed, 7).OneOf(8));
    if (has(ColorFromAbove)) place.SetInheritanceMode(ZelInheritColor);
    if (has(ThickFromAbove)) place.SetInheritanceMode(ZelInheritThickness);
    if (has(GlassFromAbove)) place.SetInheritanceMode(ZelInheritTransparency);
}
}

std::string GetKindName(int kind)
{
    return kind < OwnKinds ? ownKinds[kind] : GetSampleReps()[size_t(kind - OwnKinds)].className;
}

Scene MakeScene(unsigned seed)
{
    constexpr unsigned modes[] = {0x3, 0x3, 0x3, 0x3, 0x1, 0x5, 0x9, 0xB, 0x27, 0x67, 0x8003, 0x2, 0x10003, 0x403};
    Values values(seed, 50);
    Scene scene{seed, modes[values.OneOf(unsigned(std::size(modes)))], 0, {}};
    for (unsigned i = 0; i < SettingCount; ++i)
        if (values.OneOf(5) == 0) scene.settings |= 1u << i;
    const unsigned kindCount = unsigned(OwnKinds + int(GetSampleReps().size()));
    for (int i = 0, count = 2 + int(values.OneOf(11)); i < count; ++i) {
        Part part{seed * 32 + unsigned(i), int(values.OneOf(values.OneOf(3) ? kindCount : OwnKinds)), 0, i};
        for (unsigned k = 0; k < LookCount; ++k)
            if (values.OneOf(8) == 0) part.looks |= 1u << k;
        const std::string name = GetKindName(part.kind);
        bool isLeftOut = name == "Zel3DLightSourceRep" || name == "Zel3DScalePlaneRep"; // they belong to the eye
        for (const auto& out : keptOut) {
            if (!IsKnown(out.fault)) continue;
            part.looks &= ~out.looks;
            isLeftOut |= !out.kinds.empty() && name.find(out.kinds) != name.npos;
        }
        if (!isLeftOut) scene.parts.push_back(part);
    }
    for (size_t i = 0; i < GetChanges().size(); ++i)
        if (!GetChanges()[i].isIdle && values.OneOf(16) == 0) scene.changes |= 1u << i;
    return scene;
}

void Scene::RemoveLooks(unsigned looks)
{
    constexpr unsigned transparent = 0x403;
    if (looks & Transparent && viewMode == transparent) viewMode = 3;
    if (looks & Transparent) looks |= GlassFromAbove;
    for (Part& part : parts) part.looks &= ~looks;
}

size_t Scene::TakeAway(size_t from, size_t count)
{
    size_t at = 0;
    const auto goes = [&] { return at++ - from < count; };
    const auto takeBits = [&](unsigned& bits) {
        for (unsigned bit = 1; bit; bit <<= 1)
            if (bits & bit && goes()) bits &= ~bit;
    };
    std::erase_if(parts, [&](const Part&) { return goes(); });
    for (Part& part : parts) takeBits(part.looks);
    takeBits(settings);
    takeBits(changes);
    if (viewMode != 3 && goes()) viewMode = 3;
    return at;
}

std::string Describe(const Scene& scene)
{
    const auto list = [](unsigned bits, const char* words) {
        std::string text, word;
        for (std::istringstream names(words); names >> word; bits >>= 1)
            if (bits & 1) text += ", " + word;
        return text + "\n";
    };
    std::string text = "  view mode (decimal) " + std::to_string(scene.viewMode) +
                       list(scene.settings, "perspective fromAnywhere cut samples shadows mirrors surroundings");
    for (size_t i = 0; i < GetChanges().size(); ++i)
        if (scene.changes >> i & 1) text += "    with " + std::string(GetChanges()[i].name) + "\n";
    for (const Part& part : scene.parts)
        text += "    " + GetKindName(part.kind) + " " + std::to_string(part.seed) +
                list(part.looks, "colored transparent thick dashed highlighted lowlit material onlyWires ownColor "
                                 "colorFromAbove glassFromAbove thickFromAbove turned stretched twice cut");
    return text;
}

Stage::Stage(const Scene& scene, const Zel4x4Matrix& world, float scale)
    : root(new Zel3DFilterBagRep), m_scene(scene), m_world(world)
{
    const auto has = [&](unsigned setting) { return scene.settings & setting && !scene.standApart; };
    const Zel4x4Matrix turn(has(FromAnywhere) ? Values(scene.seed, 1).Vector(3) : ZelMathVectorf(), ZelMathPointf());
    const ZelMathVectorf sight = turn * ZelMathVectorf(0, 0, -1), up = turn * ZelMathVectorf(0, 1, 0);
    viewpoint = new Zel3DViewpoint(world * (ZelMathPointf() - 50.0f * sight), world * ZelMathDirectionf(sight),
                                   world * ZelMathDirectionf(up), scale, 1000 * scale,
                                   has(InPerspective) ? ZelPerspective : ZelParallel, 50 * scale);
    viewpoint->SetAngle(10.204f); // ten pixels a unit
    viewpoint->SetMainViewpoint(1);
    viewpoint->SetClippingValue(5 * scale, 200 * scale);
    if (scene.standApart && IsKnown("automatic planes cut steep faces")) viewpoint->SetClippingMode(3);
    root->SetMatrix(world);
    for (const Part& part : scene.parts) {
        reps.push_back(MakeRep(part));
        AddPlace(part, *reps.back(), 11);
        ChangeLook(part, *reps.back(), *places.back());
        if (part.looks & Twice && !scene.standApart) AddPlace(part, *reps.back(), 12);
    }
    viewpoint->AddRep(root);
    const ZelMathDirectionf toLight(ZelMathVectorf(0.3f, 0.5f, 1));
    viewpoint->AddRep(m_light = new Zel3DLightSourceRep(ZelDirectionalLight, ZelLightAtEye, {}, toLight, 30));
    static const ZelRef<ZelSupport> s_support = CreatePictureSupport(Width, Height); // slower than all else
    Show(*(m_support = s_support));
}

Stage::~Stage()
{
    Leave(*m_support);
    viewpoint->RemoveRep(root);
    viewpoint->RemoveRep(m_light);
    viewpoint->Release();
    m_light->Destroy();
    root->Destroy(); // with all below it
}

// The middle of the rep comes there, about two units large.
void Stage::AddPlace(const Part& part, Zel3DRep& rep, unsigned purpose)
{
    const Zel3DBoundingSphere& bounds = rep.GetBoundingElement();
    Values values(part.seed, purpose);
    const float size = bounds.IsFinite() && bounds.radius > 0 ? 2 / bounds.radius : 1;
    Zel4x4Matrix matrix(bounds.IsFinite() ? ZelMathPointf() - bounds.center : ZelMathVectorf());
    matrix *= Zel4x4Matrix({size, 0, 0}, {0, part.looks & Stretched ? size / 2 : size, 0}, {0, 0, size}, {0, 0, 0});
    if (part.looks & Turned) matrix *= Zel4x4Matrix(values.Vector(2), ZelMathPointf());
    const ZelMathVectorf apart(float(part.cell % 4) * 6 - 9, float(part.cell / 4) * 6 - 6, 0);
    matrix *= Zel4x4Matrix(m_scene.standApart ? apart : values.Vector(6));

    constexpr int noMode = 0;
    auto* const place = new Zel3DFilterBagRep;
    const ZelMathDirectionf across(Values(part.seed, 10).Vector(1));
    const ZelMathPointf middle = bounds.center + (0.23f * bounds.radius + 0.1f) * across; // no single point is there
    ZelVisFilter* const cut = ZelVisClippingFilter::Create(1, middle.Data(), across.Data(), &noMode, nullptr);
    if (part.looks & Cut) place->AddFilter(cut);
    cut->Release();
    places.push_back(place);
    places.back()->SetMatrix(matrix);
    places.back()->AddChild(rep);
    root->AddChild(*places.back());
}

void Stage::Show(ZelSupport& support)
{
    const auto has = [&](unsigned setting) { return (m_scene.settings & setting) != 0; };
    support.AddViewpoint(viewpoint, 1);
    support.SetBackgroundColor(0.2f, 0.3f, 0.4f);
    support.SetViewMode(0xFFFFF, 0);
    support.SetViewMode(int(m_scene.viewMode), 1);
    support.SetNbJitteringSamples(has(WithSamples) ? 4 : 0);
    support.SetShadowOnFlag(has(WithShadows));
    if (has(WithShadows)) support.SetShadowingLight(m_light);
    support.ActivateMirroring(has(WithMirrors));
    if (has(InSurroundings)) support.SetInfiniteEnvironment("LightBlue");
    Values values(m_scene.seed, 2);
    const ZelMathPointf point = m_world * (ZelMathPointf() + values.Vector(2));
    const ZelMathDirectionf normal = m_world * ZelMathDirectionf(values.Vector(1));
    if (has(CutByPlane)) support.AddClippingPlane(1, point.Data(), normal.Data(), 0);
}

void Stage::Leave(ZelSupport& support)
{
    if (m_scene.settings & InSurroundings) support.SetInfiniteEnvironment("None");
    support.RemoveShadowingLight(m_light);
    support.RemoveClippingPlane();
    support.RemoveViewpoint(viewpoint);
}

Picture Stage::DrawWith(ZelVisFilter& filter, Zel3DFilterBagRep& bag)
{
    bag.AddFilter(&filter);
    const Picture picture = Draw();
    bag.RemoveFilter(&filter);
    return picture;
}
