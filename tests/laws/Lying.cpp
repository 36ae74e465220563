// What lies exactly on a part is seen from everywhere, and a click finds it: rounding decides nothing.
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "tests/laws/Colored.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr float half = 4; // of the sides of a block, whose top lies at z = 0

ZelSurfacicRep* MakeSurface(const std::vector<ZelMathPointf>& corners, bool isGlass)
{
    constexpr float normal[] = {0, 0, 1};
    constexpr int triangles[] = {0, 3, 6, 0, 6, 9};
    ZelGraphicAttributeSet look;
    look.SetGeometryKind(ZelKindSkin);
    auto* const surface = new ZelSurfacicRep;
    surface->AddGeomFace(new Zel3DFaceGP(corners[0].Data(), 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr,
                                         0, nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr),
                         new ZelGraphicAttributeSet(look));
    surface->SetGraphicAttributes(look);
    surface->SetTransparentMode(isGlass);
    surface->SetBoundingElement(Zel3DBoundingSphere({0, 0, 0}, 2 * half, 0));
    return surface;
}

Zel3DRep* MakeSolid()
{
    const std::vector<ZelMathPointf> top{{-half, -half, 0}, {half, -half, 0}, {half, half, 0}, {-half, half, 0}};
    ZelSurfacicRep* const solid = MakeSurface(top, false);
    ZelGraphicAttributeSet look;
    look.SetGeometryKind(ZelKindVolume);
    solid->SetGraphicAttributes(look);
    solid->SetGeomFaceAttribut(0, look);
    return solid;
}

// Behind the numbers of bags, which have no colour.
enum Kind : int { Solid = 20, Line, LineOnEdge, Point, Surface, Glass, Drawing };
constexpr const char* kinds[] = {"line", "line along an edge", "point", "surface", "glass", "drawing"};

Zel3DRep* MakeThing(const Part& part)
{
    Values values(part.seed, 70);
    const auto inFace = [&] { return ZelMathPointf(values.Between(-3.5f, 3.5f), values.Between(-3.5f, 3.5f), 0); };
    const ZelMathPointf a = inFace();
    ZelMathPointf b = inFace();
    while ((b - a).Norm() < 2 || std::abs(b.x - a.x) < 1) b = inFace();
    // Surfaces that share a plane stand side by side; glass may lie on them.
    const float x = float(part.number % 3) * 2.4f - 3.6f, y = float(part.number / 3 % 3) * 2.4f - 3.6f;
    ZelGraphicAttributeSet look;
    look.SetGeometryKind(ZelKindEdge);
    Zel3DRep* thing = nullptr;
    switch (part.kind) {
    case Line: thing = new Zel3DLineRep(a, b); break;
    case LineOnEdge: thing = new Zel3DLineRep({a.x, -half, 0}, {b.x, -half, 0}); break;
    case Point: thing = new Zel3DPointRep(a, FULLSQUARE); break;
    case Surface:
    case Glass:
        return MakeSurface({{x, y, 0}, {x + 2, y + 0.2f, 0}, {x + 1.7f, y + 2, 0}, {x, y + 1.6f, 0}},
                           part.kind == Glass);
    default: {
        auto* const drawing = new Zel2DBagRep;
        drawing->AddChild(*new Zel2DLineRep({a.x, a.y}, {b.x, b.y}));
        return new Zel2DTo3DRep(drawing, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    }
    }
    thing->SetGraphicAttributes(look);
    return thing;
}

class Block : public Space {
public:
    explicit Block(const Scene& scene) : Space(MakeEmpty(scene)), m_parts(scene.parts)
    {
        m_parts.insert(m_parts.begin() + int(scene.seed % 3 ? 0 : m_parts.size()),
                       Part{scene.seed, Solid, 0, 30, 0, "block"});
        for (const Part& part : m_parts) {
            auto* const place = new Zel3DFilterBagRep;
            Zel3DRep* const rep = part.kind != Solid ? MakeThing(part)
                                  : scene.seed % 2   ? MakeSolid()
                                                     : new Zel3DCuboidRep({-half, -half, -half}, {2 * half, 0, 0},
                                                                          {0, 2 * half, 0}, {0, 0, half}, 0);
            // Turned there and back, as parts of assemblies are: that rounds each of them otherwise.
            const float angle = float(part.seed % 100) * 0.06f, c = std::cos(angle), s = std::sin(angle);
            auto* const back = new Zel3DBagRep;
            place->SetMatrix(Zel4x4Matrix({c, s, 0}, {-s, c, 0}, {0, 0, 1}, {}));
            back->SetMatrix(Zel4x4Matrix({c, -s, 0}, {s, c, 0}, {0, 0, 1}, {}));
            back->AddChild(*rep);
            place->AddChild(*back);
            root->AddChild(*place);
            Add(part, *rep, *place);
        }
    }
    Picture DrawFrom(const ZelMathVectorf& turn, float stretch)
    {
        Zel4x4Matrix matrix({stretch, 0, 0}, {0, 1, 0}, {0, 0, 1}, {});
        matrix *= Zel4x4Matrix(turn, ZelMathPointf());
        root->SetMatrix(matrix);
        return Draw();
    }

private:
    static Scene MakeEmpty(Scene scene)
    {
        scene.parts.clear();
        return scene;
    }
    std::vector<Part> m_parts;
};

bool IsFace(const Stage::Shown& shown)
{
    const int kind = shown.part->kind;
    return kind == Solid || kind == Surface || kind == Glass;
}

// What a click there must find: the only line or point within its reach, or the only face. Null: who knows.
const Stage::Shown* GetExpected(const Stage& stage, const Picture& picture, int x, int y, int reach)
{
    const Stage::Shown* const seen = stage.GetShown(picture.At(x, y));
    if (seen && seen->part->kind == Point && // a square of seven pixels around what can be picked
        (picture.At(x - 2, y - 2) != seen->color || picture.At(x + 2, y + 2) != seen->color))
        return nullptr;
    if (seen && seen->part->kind == Point) reach += 3; // it covers the ends of lines beside it
    for (int j = y - reach; seen && j <= y + reach; ++j)
        for (int i = x - reach; i <= x + reach; ++i) {
            const Stage::Shown* const other = stage.GetShown(picture.At(i, j));
            if (other != seen && (IsFace(*seen) || !other || !IsFace(*other))) return nullptr;
        }
    return seen;
}

// Two lines beside each other may share their pixels.
bool IsLineBelow(Stage& stage, const Stage::Shown& seen, const Stage::Shown* picked, int x, int y, int reach)
{
    if (!picked || seen.part->kind > LineOnEdge || picked->part->kind > LineOnEdge) return false;
    const Picture alone = DrawAlone(stage, *picked);
    for (int j = y - reach; j <= y + reach; ++j)
        for (int i = x - reach; i <= x + reach; ++i)
            if (stage.GetShown(alone.At(i, j)) == picked) return true;
    return false;
}
}

static Found HoldLying(Scene& scene, Desktop&)
{
    scene.isColored = true;
    scene.changes = 0;
    scene.settings &= InPerspective;
    constexpr unsigned modes[] = {ZelViewFaces, ZelViewFaces | ZelViewEdges};
    scene.viewMode = modes[scene.seed / 6 % 2];
    for (Part& part : scene.parts) {
        part.looks = 0;
        const size_t kind = part.seed % std::size(kinds);
        part.kind = Line + int(kind);
        part.name = kinds[kind];
    }
    Block block(scene);
    const auto points = std::ranges::count(scene.parts, int(Point), &Part::kind);
    Values values(scene.seed, 71);
    for (int view = 0; view < 8; ++view) {
        const ZelMathVectorf turn(values.Between(-1.2f, 1.2f), values.Between(-0.6f, 0.6f), values.Between(-1, 1));
        const float stretch = view % 2 ? 1 : values.Between(0.4f, 1.5f);
        const Picture picture = block.DrawFrom(turn, stretch);
        for (const float step : {1e-4f, 2e-4f}) {
            Comparison comparison{picture};
            comparison.With("from a little beside", block.DrawFrom(turn * (1 + step), stretch),
                            12 + 14 * int(points)); // which move by whole pixels
            if (comparison.breach) return comparison.breach;
        }
        block.DrawFrom(turn, stretch);
        constexpr int reach = 2;
        for (int y = 8; y < Stage::Height - 8; ++y)
            for (int x = 8 + y % 3; x < Stage::Width - 8; x += 3) {
                const Stage::Shown* const expected = GetExpected(block, picture, x, y, 2 * reach);
                if (!expected) continue;
                ZelPickPathList found;
                block.Pick(float(x) + 0.5f, float(y) + 0.5f, reach, found);
                const Stage::Shown* const picked = block.GetShown(found.GetPickPathList()[0]);
                if (picked != expected && !IsLineBelow(block, *expected, picked, x, y, reach))
                    return Breach{expected->part->name + " is seen, but " + (picked ? picked->part->name : "nothing") +
                                      " picked",
                                  At(x, y), picture, picture};
            }
    }
    return {};
}

static const Law law("lying", Spaces, HoldLying);
