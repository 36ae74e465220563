// Where sections go through boxes that touch, overlap or lie in one another, pictures and picks tell the one that is
// there by computation.
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingSectionsFilter.h"
#include "kernel/clipping/ZelVisClippingTrihedron.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingRender.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Colored.h"
#include "tests/plugins/opengl/Pictures.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {
constexpr float Width = 240, Height = 180;
using Triple = std::array<double, 3>;

// On a grid, so that many have faces in common.
struct Box {
    Triple low, high;
    uint32_t color, colorOfFace; // of one
    bool isCut;
    ZelRep* rep;
};

Box MakeBox(const Part& part)
{
    Values values(part.seed, 3);
    Box box{};
    for (size_t i = 0; i < 3; ++i) {
        box.low[i] = double(values.OneOf(7)) - 4;
        box.high[i] = std::min(box.low[i] + 2 + values.OneOf(6), 4.0);
    }
    const auto color = [&] {
        return 0x404040u + 0x15u * values.OneOf(9) + 0x1500u * values.OneOf(9) + 0x150000u * values.OneOf(9);
    };
    box.color = color();
    box.colorOfFace = values.OneOf(2) ? color() : box.color;
    box.isCut = values.OneOf(5) > 0;

    auto* const rep = new ZelSurfacicRep;
    for (int face = 0; face < 6; ++face) {
        const size_t axis = size_t(face) / 2, u = (axis + 1) % 3, v = (axis + 2) % 3;
        const bool isHigh = face % 2;
        float corners[12], normal[3] = {};
        normal[axis] = isHigh ? 1 : -1;
        for (int i = 0; i < 4; ++i) {
            const bool right = i == 1 || i == 2, top = i >= 2;
            corners[3 * size_t(i) + axis] = float((isHigh ? box.high : box.low)[axis]);
            corners[3 * size_t(i) + u] = float((right == isHigh ? box.high : box.low)[u]);
            corners[3 * size_t(i) + v] = float((top ? box.high : box.low)[v]);
        }
        const int triangles[] = {0, 3, 6, 0, 6, 9};
        auto* const look = new ZelGraphicAttributeSet;
        const uint32_t shown = face == 2 ? box.colorOfFace : box.color;
        look->SetColorRGBA(shown >> 16, shown >> 8 & 0xFF, shown & 0xFF, 255);
        look->SetGeometryKind(ZelKindVolume);
        rep->AddGeomFace(new Zel3DFaceGP(corners, 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                         nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr),
                         look);
    }
    ZelGraphicAttributeSet look;
    look.SetGeometryKind(ZelKindVolume);
    rep->SetGraphicAttributes(look);
    rep->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 7, 0));
    box.rep = rep;
    return box;
}

// What it keeps lies on the positive side of all planes; or, for a corner that is cut out, not on that of all; or, for
// a comb, on that of an odd number.
struct Section {
    enum Shape { Slice, Corner, Comb };
    std::vector<std::pair<ZelMathVectorf, double>> planes;
    Shape shape = Slice;
    bool Keeps(size_t count) const { return shape == Comb ? count % 2 : (count == planes.size()) == (shape == Slice); }
};

Section AddSection(ZelVisClippingSectionsFilter& filter, Values& values)
{
    Section section;
    // Many lie where faces do, as those of designers.
    const bool isInJoint = values.OneOf(2);
    const auto getAxis = [&](const ZelMathVectorf& other) {
        ZelMathVectorf axis;
        axis.Data()[values.OneOf(3)] = values.OneOf(2) ? 1.f : -1.f;
        return isInJoint && axis * other == 0 ? axis : values.Vector(1);
    };
    const ZelMathDirectionf a(getAxis({})), b(a ^ getAxis(a)), c(a ^ b);
    ZelMathPointf place = ZelMathPointf() + values.Vector(isInJoint ? 3.f : 1.f);
    if (isInJoint) place = {std::round(place.x), std::round(place.y), std::round(place.z)};
    const auto add = [&](const ZelMathDirectionf& normal, const ZelMathPointf& point) {
        section.planes.push_back({normal, normal * (point - ZelMathPointf())});
    };
    const auto cutAlong = [&](const ZelMathDirectionf& normal, const ZelMathPointf& point, int count = 1) {
        ZelMathVectorf along = (normal ^ b) * 100.f;
        std::vector<ZelMathPointf> line;
        for (int i = 0; i < count; ++i, along = -along) {
            const ZelMathPointf middle = point + normal * (0.5f * float(i));
            line.insert(line.end(), {middle - along, middle + along});
            add(normal, middle);
        }
        const auto profile = ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create(point, b, -1));
        profile->SetPolygon(int(line.size()), line[0].Data());
        filter.AddClippingGeom(profile.Get());
    };
    switch (values.OneOf(4)) {
    case 0: cutAlong(a, place); break;
    case 1: // a slice
        cutAlong(a, place);
        cutAlong(-a, place + a * values.Between(0.5f, 4));
        break;
    case 2:
        cutAlong(a, place - a * 4.f, 16);
        section.shape = Section::Comb;
        break;
    default: {
        const auto corner = ZelRef<ZelVisClippingTrihedron>::Take(ZelVisClippingTrihedron::Create(place, a, b, c, 1));
        filter.AddClippingGeom(corner.Get());
        for (const ZelMathDirectionf& axis : {a, b, c}) add(axis, place);
        section.shape = Section::Corner;
    }
    }
    return section;
}

struct Line { // of sight
    ZelMathPointf from;
    ZelMathVectorf along;
};

struct Seen {
    std::vector<const Box*> boxes;         // that begin there
    double place = 0, next = 1;            // where they do, and where anything begins or ends behind that
    bool isInCut = false, isOnCut = false; // none of them has a face there
};

Seen See(const std::vector<Box>& boxes, const Section& section, const Line& line)
{
    std::vector<double> stops;
    const auto meet = [&](const Box& box, double& enters, double& leaves) {
        enters = 0, leaves = 1;
        for (int i = 0; i < 3; ++i) {
            const double from = line.from.Data()[i], along = line.along.Data()[i];
            const double a = (box.low[size_t(i)] - from) / along, b = (box.high[size_t(i)] - from) / along;
            enters = std::max(enters, std::min(a, b));
            leaves = std::min(leaves, std::max(a, b));
        }
        return enters < leaves;
    };
    std::vector<std::pair<double, double>> spans;
    for (const Box& box : boxes) {
        double enters, leaves;
        spans.push_back(meet(box, enters, leaves) ? std::pair(enters, leaves) : std::pair(2.0, 2.0));
        stops.insert(stops.end(), {spans.back().first, spans.back().second});
    }
    const ZelMathVectorf from = line.from - ZelMathPointf();
    std::vector<double> cuts;
    for (const auto& [normal, distance] : section.planes)
        cuts.push_back((distance - normal * from) / (normal * line.along));
    stops.insert(stops.end(), cuts.begin(), cuts.end());
    std::ranges::sort(stops);

    for (size_t i = 0; i + 1 < stops.size(); ++i) {
        if (stops[i] < 0 || stops[i + 1] > 1 || stops[i + 1] - stops[i] < 1e-6) continue;
        const double middle = (stops[i] + stops[i + 1]) / 2;
        const auto count = std::ranges::count_if(section.planes, [&](const auto& plane) {
            return plane.first * (from + line.along * float(middle)) > plane.second;
        });
        const bool isKept = section.Keeps(size_t(count));
        Seen seen;
        seen.place = stops[i];
        seen.next = stops[i + 1];
        seen.isOnCut = true;
        for (size_t k = 0; k < boxes.size(); ++k) {
            if (!(spans[k].first < middle && middle < spans[k].second) || (boxes[k].isCut && !isKept)) continue;
            seen.boxes.push_back(&boxes[k]);
            if (std::abs(spans[k].first - stops[i]) < 1e-6) seen.isOnCut = false;
        }
        seen.isInCut = std::ranges::any_of(cuts, [&](double cut) { return std::abs(cut - stops[i]) < 1e-6; });
        if (!seen.boxes.empty()) return seen;
    }
    return {};
}

bool Shows(uint32_t color, const Seen& seen)
{
    if (seen.boxes.empty()) return color == 0;
    return std::ranges::any_of(seen.boxes, [&](const Box* box) {
        return IsAlike(color, box->color, 2) || (!seen.isOnCut && IsAlike(color, box->colorOfFace, 2));
    });
}

const ZelRep* Pick(ZelSupport& support, float x, float y)
{
    ZelPickPathList found;
    ZelPickingRender render(support, x, y, 0.5f, 0.5f, found);
    render.SetContentLevel(-1);
    support.DrawWithRender(render, support.GetViewpoints());
    found.SortGraphicAttributeSet(ZelPickByDepth);
    const ZelRepPath* const nearest = found.GetPathCount() ? found.GetPickPathList()[0] : nullptr;
    return nearest ? (*nearest)[nearest->Size() - 1] : nullptr;
}
}

static Found HoldSections(Scene& scene, Desktop&)
{
    static const ZelRef<ZelSupport> support = [] {
        ZelRef<ZelSupport> made = CreatePictureSupport(int(Width), int(Height));
        made->SetBackgroundColor(0, 0, 0);
        made->SetGlobalAmbientLight(1, 1, 1);
        return made;
    }();
    support->SetViewMode(0xFFFFF, 0);
    support->SetViewMode(ZelViewFaces, 1);

    // The scene stands askew, and the eye looks from anywhere.
    Values values(scene.seed, 64);
    const Zel4x4Matrix turn(values.Vector(3), ZelMathPointf());
    auto *const root = new Zel3DBagRep, *const uncut = new Zel3DBagRep;
    auto* const cut = new Zel3DFilterBagRep;
    const auto filter = ZelRef<ZelVisClippingSectionsFilter>::Take(ZelVisClippingSectionsFilter::Create());
    const Section section = AddSection(*filter, values);
    cut->AddFilter(filter.Get());
    root->SetMatrix(turn);
    root->AddChild(*cut);
    root->AddChild(*uncut);
    std::vector<Box> boxes;
    for (const Part& part : scene.parts) {
        if (boxes.size() == 8) break;
        boxes.push_back(MakeBox(part));
        (boxes.back().isCut ? static_cast<Zel3DBagRep*>(cut) : uncut)
            ->AddChild(*static_cast<Zel3DRep*>(boxes.back().rep));
    }
    // Into what has been taken away
    ZelMathVectorf inwards = section.planes[0].first;
    if (section.shape == Section::Corner) inwards = -(inwards + section.planes[1].first + section.planes[2].first);
    const ZelMathDirectionf sight(turn * inwards + values.Vector(1));
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(
        new Zel3DViewpoint(ZelMathPointf() - sight * 30.f, sight, ZelMathDirectionf(sight ^ values.Vector(1)), 1, 1000,
                           scene.settings & InPerspective ? ZelPerspective : ZelParallel, 30));
    viewpoint->SetAngle(7);
    viewpoint->SetMainViewpoint(1);
    viewpoint->AddRep(root);
    support->AddViewpoint(viewpoint.Get(), 1);
    const Picture picture = Draw(*support);

    Zel4x4Matrix back;
    turn.GetInvertedMatrix(back);
    const auto see = [&](float x, float y) {
        ZelMathPointf nearPoint, farPoint;
        viewpoint->ComputeModelFromPixel(x, y, nearPoint, farPoint, Width, Height, 1, 1);
        nearPoint = back * nearPoint;
        return See(boxes, section, {nearPoint, back * farPoint - nearPoint});
    };
    constexpr std::pair<int, int> asides[] = {{-2, -2}, {2, -2}, {-2, 2}, {2, 2}};
    Found breach;
    for (int i = 0; i < 400 && !breach; ++i) {
        const int column = 3 + int(values.OneOf(unsigned(Width) - 6)),
                  row = 3 + int(values.OneOf(unsigned(Height) - 6));
        const float x = float(column) + 0.5f, y = float(row) + 0.5f;
        const Seen seen = see(x, y);
        // Steep faces move so far back that lines on them are seen, and what lies close behind them, too.
        const bool isClear = std::ranges::all_of(asides, [&](const auto& aside) {
            const Seen other = see(x + float(aside.first), y + float(aside.second));
            return other.boxes == seen.boxes && other.isOnCut == seen.isOnCut &&
                   std::abs(other.place - seen.place) <= seen.next - seen.place;
        });
        const size_t toldApart = section.shape == Section::Comb ? 1 : 3; // of more, one behind them may show
        if (!isClear || (seen.isInCut && seen.boxes.size() > toldApart)) continue;
        const char* const where = seen.isOnCut ? "on a cut" : "beside cuts";
        int wrong = 0; // a single pixel may lie between two triangles
        for (const int dx : {-1, 0, 1})
            for (const int dy : {-1, 0, 1}) wrong += !Shows(picture.At(column + dx, row + dy), seen);
        if (wrong > 1 && !Shows(picture.At(column, row), seen))
            breach = {std::string("another colour ") + where, At(column, row), picture, picture};

        const ZelRep* const picked = Pick(*support, x, y);
        const auto isPicked = [picked](const Box* box) { return box->rep == picked; };
        if (seen.boxes.empty() ? picked != nullptr : std::ranges::none_of(seen.boxes, isPicked))
            breach = {std::string("another pick ") + where, At(column, row), picture, picture};
    }
    support->RemoveViewpoint(viewpoint.Get());
    viewpoint->RemoveRep(root);
    root->Destroy();
    return breach;
}

static const Law law("sections", Spaces, HoldSections);
