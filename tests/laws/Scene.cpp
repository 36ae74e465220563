#include "tests/laws/Scene.h"

#include "examples/viewer/SampleAssembly.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/laws/Assembled.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/monkey/Scene.h"
#include "tests/plugins/repstreams/SampleReps.h"
#include "tests/support/CurvedSolids.h"

#include <algorithm>
#include <sstream>

namespace {
Zel2DRep* MakeText(Values& values, bool isFramed)
{
    const float place[] = {values.Between(-5, 0), values.Between(-5, 0)};
    const ZelGraphicAttributeSet look;
    const auto anchor = ZelAnchorPoint(values.OneOf(9));
    return new Zel2DAnnotationTextRep(place, ZelUnicodeString("Plan 12"), anchor, values.Between(2, 6),
                                      int(values.OneOf(2)), &look, isFramed ? &look : nullptr);
}

// First one bag for each dimension, then what the monkey makes, then shapes of random sizes. The samples behind them
// are always the same; what assemblies are made of comes last.
constexpr int FirstWild = 2, FirstShape = 4, FirstSample = 14;
const std::vector<Kind>& GetKinds()
{
    static const std::vector<Kind> kinds = [] {
        const auto byMonkey = [](ZelRep* (*make)()) {
            return [=](Values& values) {
                choices.seed(values.OneOf(1000000));
                bags2D.all.clear(); // of earlier scenes
                return make();
            };
        };
        std::vector<Kind> all = {
            {"bag", false, [](Values&) { return new Zel3DBagRep; }},
            {"bag", true, [](Values&) { return new Zel2DBagRep; }},
            {"any", false, byMonkey([]() -> ZelRep* { return ::MakeRep(); })},
            {"any", true, byMonkey([]() -> ZelRep* { return MakeDrawing(); })},
            {"assembly", false, [](Values&) { return MakeSampleAssembly(); }},
            {"sphere", false, [](Values& v) { return MakeCoarseSphere(v.Between(0.3f, 2), 8); }},
            {"pipe", false, [](Values& v) { return MakeCoarsePipe(v.Between(0.3f, 1), v.Between(1, 3), 8); }},
            {"cuboid", false,
             [](Values& v) {
                 const float x = v.Between(0.3f, 2), y = v.Between(0.3f, 2), z = v.Between(0.3f, 2);
                 return new Zel3DCuboidRep({}, {x, 0, 0}, {0, y, 0}, {0, 0, z}, v.Color());
             }},
            {"cylinder", false,
             [](Values& v) {
                 const ZelMathVectorf size(v.Between(0.3f, 2), v.Between(0.3f, 2), v.Between(0.3f, 2));
                 return new Zel3DCylinderRep({}, ZelMathPointf() + size, size.x, nullptr);
             }},
            {"triangle", true,
             [](Values& v) {
                 const float points[] = {v.Between(-5, 0), v.Between(-5, 0), v.Between(0, 5),
                                         v.Between(-5, 0), v.Between(0, 5),  v.Between(0, 5)};
                 return new Zel2DPolygonRep(points, 3, int(v.OneOf(2)));
             }},
            {"symbol", true,
             [](Values& v) {
                 const auto symbol = ZelSymbolType(14 + v.OneOf(18));
                 return new Zel2DSymbolRep({v.Between(-5, 0), 0}, v.Between(1, 5), symbol, int(v.OneOf(2)));
             }},
            {"arc", true,
             [](Values& v) {
                 const float centre[] = {v.Between(-5, 0), v.Between(-5, 0)};
                 return new Zel2DArcCircleRep(centre, v.Between(1, 5), 0, v.Between(1, 6), int(v.OneOf(2)), 0);
             }},
            {"text", true, [](Values& v) { return MakeText(v, false); }},
            {"label", true, [](Values& v) { return MakeText(v, true); }},
        };
        for (const SampleRep& sample : GetSampleReps()) {
            const std::string_view name = sample.className;
            all.push_back({sample.className, name.starts_with("Zel2D") && name != "Zel2DTo3DRep",
                           [&sample](Values&) { return sample.make(); }});
        }
        all.insert(all.end(), GetAssembledKinds().begin(), GetAssembledKinds().end());
        return all;
    }();
    return kinds;
}

int ChooseKind(Values& values, bool isDrawing, bool isAssembly)
{
    const std::vector<Kind>& kinds = GetKinds();
    const int assembled = int(GetAssembledKinds().size()), firstAssembled = int(kinds.size()) - assembled;
    const unsigned like = values.OneOf(10);
    if (like == 0) return isDrawing; // a bag
    if (isAssembly) return firstAssembled + int(values.OneOf(values.OneOf(2) ? SolidCount : unsigned(assembled)));
    if (like < 3) return FirstWild + isDrawing;
    for (;;) { // drawings also lie in space, on a plane
        const int end = like < 6 ? FirstSample : firstAssembled;
        const int kind = FirstShape + int(values.OneOf(unsigned(end - FirstShape)));
        if (!isDrawing || kinds[size_t(kind)].isDrawing) return kind;
    }
}

bool Has(std::string_view names, std::string_view name)
{
    const std::string padded = ' ' + std::string(names) + ' ';
    return padded.find(' ' + std::string(name) + ' ') != padded.npos;
}
}

int Values::Color()
{
    const int color = int(OneOf(230));
    return color < 40 ? ZelColorEdgeHighlight : color;
}

ZelRep* MakeRep(const Part& part)
{
    Values values(part.seed, 40);
    return GetKinds()[size_t(part.kind)].make(values);
}
bool IsBag(const Part& part) { return part.kind < FirstWild; }
bool IsWild(const Part& part) { return part.kind >= FirstWild && part.kind < FirstShape; }

Scene MakeScene(unsigned seed, Subject subject)
{
    constexpr unsigned modes[] = {0x3,  0x3,  0x3,  0x3,  0x1,    0x5, 0x9,     0xB,
                                  0x10, 0x50, 0x27, 0x67, 0x8003, 0x2, 0x10003, 0x403};
    Values values(seed, 50);
    const unsigned viewMode = modes[values.OneOf(unsigned(std::size(modes)))];
    const bool isDrawing = values.OneOf(3) == 0 ? subject == Scenes || subject == Drawings : subject == Drawings;
    Scene scene{seed, isDrawing, isDrawing ? 3 : viewMode};
    scene.isAssembly = subject == Assemblies;
    for (unsigned i = 0; i < SettingCount; ++i)
        if (values.OneOf(5 + 5 * (i > 6)) == 0) scene.settings |= 1u << i;
    if (scene.isAssembly) scene.settings ^= FromAnywhere; // most are seen at an angle
    for (int i = 0, count = 2 + int(values.OneOf(11)); i < count; ++i) {
        const int kind = ChooseKind(values, isDrawing, scene.isAssembly);
        Part part{seed * 32 + unsigned(i), kind, 0, i, int(values.OneOf(unsigned(i) + 1)), {}};
        for (unsigned k = 0; k < LookCount; ++k)
            if (values.OneOf(8) == 0) part.looks |= 1u << k;
        part.name = GetKinds()[size_t(part.kind)].name;
        if (part.name == "any") {
            ZelRep* const rep = MakeRep(part);
            part.name = rep->IsA();
            rep->Destroy();
        }
        scene.parts.push_back(part);
    }
    scene.RemoveParts("Zel3DLightSourceRep Zel3DScalePlaneRep"); // they belong to the eye
    for (size_t i = 0; i < GetChanges().size() && !isDrawing; ++i)
        if (!GetChanges()[i].isIdle && values.OneOf(16) == 0) scene.changes |= 1u << i;
    return scene;
}

bool Scene::HasLook(unsigned look) const
{
    return std::ranges::any_of(parts, [&](const Part& part) { return part.looks & look; });
}

void Scene::RemoveLooks(unsigned looks)
{
    for (Part& part : parts) part.looks &= ~looks;
}

void Scene::RemoveGlass()
{
    RemoveLooks(Transparent | GlassFromAbove);
    viewMode &= ~unsigned(ZelViewTransparentScene);
}

void Scene::RemoveParts(std::string_view names)
{
    std::erase_if(parts, [&](const Part& part) { return Has(names, part.name); });
}

void Scene::RemoveWild(std::string_view names)
{
    std::erase_if(parts, [&](const Part& part) { return IsWild(part) && Has(names, part.name); });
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
    std::ostringstream text;
    text << (scene.isDrawing ? "  drawing" : "  space") << ", view mode 0x" << std::hex << scene.viewMode << std::dec
         << list(scene.settings, "perspective fromAnywhere cut samples shadows mirrors surroundings slanted ofHidden");
    for (size_t i = 0; i < GetChanges().size(); ++i)
        if (scene.changes >> i & 1) text << "    with " << GetChanges()[i].name << "\n";
    for (const Part& part : scene.parts)
        text << "    " << part.number << " in " << part.inside << ": " << part.name << ' ' << part.seed
             << list(part.looks, "colored transparent thick dashed highlighted lowlit material onlyWires ownColor "
                                 "colorFromAbove glassFromAbove thickFromAbove turned stretched twice cut mirrored "
                                 "hidden wild");
    return text.str();
}
