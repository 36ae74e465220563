// Random scenes under random changes: what walks record and pick with the indexes of bags must be what they record and
// pick without.
#include "kernel/reps/ChildIndex.h"
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/render/Zel3DBoundingBoxRender.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDisplayList.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathTransformation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <memory>
#include <random>
#include <sstream>
#include <thread>

using namespace zel;

namespace {
Zel3DFaceGP* MakeSquare(float x, float y, float z, float s) // of two triangles
{
    const float points[] = {x, y, z, x + s, y, z, x + s, y + s, z, x, y + s, z + s};
    const float normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
    const int triangles[] = {0, 3, 6, 0, 6, 9};
    return new Zel3DFaceGP(points, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                           ZelCopyVertices | ZelCopyNormals, nullptr);
}

class Scene {
public:
    explicit Scene(unsigned seed) : m_random(seed), m_material(new ZelGraphicMaterial)
    {
        m_material->AddReference();
        root = MakeBag(3, 20);
        viewpoint->AddRep(root);
        viewpoint->SetMainViewpoint(1);
        window->AddViewpoint(viewpoint, 1);
    }
    ~Scene()
    {
        window->RemoveViewpoint(viewpoint);
        viewpoint->RemoveRep(root);
        viewpoint->Release();
        for (Zel3DRep* rep : m_bags) rep->Empty();
        for (Zel3DRep* rep : m_bags) rep->Destroy();
        for (Zel3DRep* rep : m_leaves) rep->Destroy();
        m_material->SubReference();
        m_material->Destroy();
    }

    int Random(int end) { return int(m_random() % unsigned(end)); }
    float Random(float from, float to) { return from + (to - from) * float(Random(100000)) / 100000; }
    const char* Change();
    void ChangeView();
    Zel3DFaceGP* MakeFace();

    ZelRef<ZelGraphicWindow> window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(1280, 960));
    Zel3DViewpoint* viewpoint = new Zel3DViewpoint;
    Zel3DBagRep* root;

private:
    ZelGraphicAttributeSet MakeAttributes();
    Zel3DRep* MakeShape(const float* line);
    Zel3DRep* MakeLeaf();
    Zel4x4Matrix MakeMatrix(float spread);
    Zel3DBagRep* MakeEmptyBag();
    Zel3DBagRep* MakeBag(int depth, float spread);

    std::mt19937 m_random;
    ZelGraphicMaterial* m_material;
    std::vector<Zel3DBagRep*> m_bags;
    std::vector<Zel3DRep*> m_leaves;
    Zel3DRep* m_lastRep = nullptr;
    int m_lastChange = 0;
};

ZelGraphicAttributeSet Scene::MakeAttributes()
{
    ZelGraphicAttributeSet set;
    set.SetGeometryKind(Random(4) ? ZelKindVolume : ZelKindSkin);
    if (Random(3) == 0) set.SetColorRGBA(unsigned(Random(256)), unsigned(Random(256)), 0, 255);
    if (Random(10) == 0) set.SetTransparentMode(1);
    if (Random(10) == 0) set.SetPriority(unsigned(Random(16)));
    return set;
}

Zel3DFaceGP* Scene::MakeFace()
{
    const float x = Random(-1.f, 1.f), y = Random(-1.f, 1.f), z = Random(-1.f, 1.f), s = Random(0.2f, 1.f);
    return MakeSquare(x, y, z, s);
}

Zel3DRep* Scene::MakeShape(const float* line)
{
    const ZelMathPointf from(line[0], line[1], line[2]), to(line[3], line[4], line[5]);
    const ZelMathVectorf up = Random(3) ? ZelMathVectorf(0, 0.5f, 1) : ZelMathVectorf(0, 0, 1e-6f);
    switch (Random(3)) {
    case 0: return new Zel3DLineRep(line);
    case 1: return new Zel3DPointRep(to, CROSS); // keeps its size on the screen
    default: return new Zel3DCuboidRep(from, {2, 0, 0}, {0, 1, 0}, up, 1);
    }
}

Zel3DRep* Scene::MakeLeaf()
{
    const float line[] = {0, 0, 0, Random(1.f, 2.f), 1, 1};
    if (Random(4) == 0) return m_leaves.emplace_back(MakeShape(line));
    auto* const rep = new ZelSurfacicRep;
    m_leaves.push_back(rep);
    for (int i = Random(3); i >= 0; --i) rep->AddGeomFace(MakeFace(), new ZelGraphicAttributeSet(MakeAttributes()));
    if (Random(3) == 0)
        rep->AddGeomElt(ZelGeomType(Random(2)), new Zel3DLineGP(line, 2, 1, 0),
                        new ZelGraphicAttributeSet(MakeAttributes()));
    if (Random(15) == 0) rep->AddLOD(MakeFace(), new ZelGraphicAttributeSet(MakeAttributes()), 0.1f);
    rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 3.5f, Random(20) == 0 ? 2.f : 0.f));
    return rep;
}

Zel4x4Matrix Scene::MakeMatrix(float spread)
{
    const auto far = [&] { return Random(-spread, spread); };
    const auto turn = [&] { return Random(-2.f, 2.f); };
    const ZelMathVectorf to(far(), far(), far());
    if (Random(4)) return Zel4x4Matrix(to, ZelMathVectorf(turn(), turn(), turn()), ZelMathPointf(0, 0, 0));
    const float size = Random(0.5f, 2.f), width = Random(3) ? size : Random(0.5f, 2.f);
    return Zel4x4Matrix({width, 0, 0}, {0, size, 0}, {0, 0, size}, to);
}

Zel3DBagRep* Scene::MakeEmptyBag()
{
    const int kind = Random(8);
    if (kind == 0) {
        unsigned char visible[1024];
        std::fill_n(visible, 1024, 1);
        visible[1] = 0;
        auto* const bag = new Zel3DFilterBagRep;
        if (Random(2))
            bag->AddFilter(ZelRef<ZelVisFilter>::Take(ZelVisLayerFilter::Create(visible, ZelVisFilterUnite)).Get());
        return bag;
    }
    if (kind > 1) return new Zel3DBagRep;
    auto* const bag = new Zel3DBagRepWithToleranceScale;
    bag->SetToleranceScale(1000); // flat cuboids lose their sides
    return bag;
}

Zel3DBagRep* Scene::MakeBag(int depth, float spread)
{
    Zel3DBagRep* const bag = MakeEmptyBag();
    m_bags.push_back(bag);
    if (Random(2)) bag->SetMatrix(MakeMatrix(spread));
    for (int i = Random(5) ? Random(9) : Random(40); i >= 0; --i)
        if (depth > 0 && Random(2))
            bag->AddChild(Random(8) ? *MakeBag(depth - 1, spread / 2) : *m_bags[size_t(Random(int(m_bags.size())))]);
        else if (!m_leaves.empty() && Random(10) == 0)
            bag->AddChild(*m_leaves[size_t(Random(int(m_leaves.size())))]);
        else if (Random(2))
            bag->AddChild(*MakeLeaf());
        else {
            auto* const place = new Zel3DBagRep;
            m_bags.push_back(place);
            place->SetMatrix(MakeMatrix(spread));
            place->AddChild(*MakeLeaf());
            bag->AddChild(*place);
        }
    return bag;
}

void Scene::ChangeView()
{
    if (Random(4) == 0) window->SetModelCullingSize(Random(3) * 4);
    if (Random(10) == 0) window->SetViewMode(1 << Random(6), Random(2));
    viewpoint->SetProjectionType(Random(4) ? ZelPerspective : ZelParallel);
    viewpoint->SetAngle(Random(2.f, 40.f));
    viewpoint->Set(ZelMathPointf(Random(-20.f, 20.f), -60, Random(-20.f, 20.f)),
                   ZelMathDirectionf(Random(-.3f, .3f), 1, Random(-.3f, .3f)), ZelMathDirectionf(0, 0, 1));
}

const char* Scene::Change()
{
    const auto any = [&](auto& reps) -> Zel3DRep* { return reps[size_t(Random(int(reps.size())))]; };
    Zel3DRep* rep = Random(2) ? any(m_bags) : any(m_leaves);
    int change = Random(23);
    if (m_lastRep && Random(2)) rep = m_lastRep, change = m_lastChange; // toggles find what a change has missed
    m_lastRep = rep, m_lastChange = change;
    auto* const bag = dynamic_cast<Zel3DBagRep*>(rep);
    auto* const surface = dynamic_cast<ZelSurfacicRep*>(rep);
    const bool hasSeveral = bag && bag->GetChildren()->Count() > 1;

    switch (change) {
    case 0: return rep->SetColorRGBA(unsigned(Random(256)), 9, 0, 255), "colour";
    case 1: return rep->SetShowMode(Random(2), 0), "show mode";
    case 2: return rep->SetHighlightMode(Random(2), Random(2)), "highlight";
    case 3: return rep->SetInheritanceMode(Random(2) ? unsigned(ZelInheritColor) : 0), "inheritance";
    case 4: return rep->SetLowlightMode(unsigned(Random(2))), "lowlight";
    case 5: return rep->SetLayerNumber(Random(3)), "layer";
    case 6: return rep->SetViewMode(1 + Random(2), Random(2), 0), "view mode";
    case 7: return rep->SetPickMode(unsigned(Random(2))), "pick mode";
    case 8: return rep->SetTransparentMode(unsigned(Random(2))), "transparency";
    case 9: return rep->SetFiltered(Random(2)), "filtered";
    case 10:
        rep->SetGraphicMaterial(Random(2) ? m_material : nullptr);
        return rep->SetMaterialInheritance(Random(3)), "material";
    case 11:
        if (surface) surface->AddGeomFace(MakeFace(), new ZelGraphicAttributeSet(MakeAttributes()));
        return "new face";
    case 12:
        if (surface) surface->SetGeomFaceAttribut(0, MakeAttributes());
        return "face attributes";
    case 13:
        if (surface && surface->GeomFaceAttribut(0)) surface->GeomFaceAttribut(0)->SetColorRGBA(1, 2, 3, 255);
        return "face attributes through their pointer";
    case 14:
        if (surface) surface->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), Random(3.5f, 6.f), 0));
        return "bounds";
    case 15:
        if (bag) bag->SetMatrix(MakeMatrix(20));
        return "matrix";
    case 16:
        if (bag) bag->AddChild(*MakeLeaf());
        return "new child";
    case 17:
        if (hasSeveral) bag->RemoveChild(*(*bag->GetChildren())[0]);
        return "child removed";
    case 18:
        if (hasSeveral) bag->RemoveChildren(*(*bag->GetChildren())[1]);
        return "child removed without bounds";
    case 19:
        if (bag) bag->SortGraphicAttributeSet();
        return "sorted";
    case 20:
        if (bag && Random(4) == 0) bag->Empty();
        return "emptied";
    case 21:
        if (auto* const cuboid = dynamic_cast<Zel3DCuboidRep*>(rep)) cuboid->Modify({Random(-2.f, 2.f), 0, 0});
        return "corner";
    default:
        if (bag || m_leaves.size() < 2) return "nothing";
        std::erase(m_leaves, rep);
        m_lastRep = nullptr;
        return rep->Destroy(), "death";
    }
}

// One word for each entry; matrices by what they hold.
std::string Record(ZelGraphicWindow& window)
{
    ZelViewpoint& viewpoint = *window.GetViewpoints()[0];
    viewpoint.ResetFilledDisplayLists();
    const std::unique_ptr<ZelCullingRender> render(window.CreateCullingRender());
    window.DrawWithRender(*render, window.GetViewpoints());
    const ZelDisplayList& list = *viewpoint.GetFilledDisplayList()[0];
    const bool hasOutlines = window.GetViewMode() & ZelViewOutlines; // made anew for each walk
    std::ostringstream text;
    for (int l = 0; l < ZelVizElementTypes::NoList; ++l)
        for (int i = 0; i < list.GetCount(l); ++i) {
            const void* const value = list.GetValues(l)[i];
            const auto opcode = DisplayListOpcode(list.GetOpcodes(l)[i]);
            text << l << ':' << int(opcode);
            if (opcode == DisplayListOpcode::PushMatrix4x4)
                for (int k = 0; k < 16; ++k) text << ',' << static_cast<const Zel4x4Matrix*>(value)->Data()[k];
            else if (opcode != DisplayListOpcode::Viewpoint && opcode != DisplayListOpcode::Viewport && !hasOutlines)
                text << '=' << value;
            text << '\n';
        }
    return text.str();
}

std::string Pick(Scene& scene, unsigned seed)
{
    std::mt19937 random(seed);
    const auto place = [&] { return float(random() % 1000) / 1000 * 30 - 15; };
    std::ostringstream text;
    for (int i = 0; i < 4; ++i) {
        ZelPickPathList found;
        found.SetMaxPickLimit(100000);
        const ZelMathPointf from(place(), -60, place());
        const ZelMathVectorf along(place() / 2 - from.x, 60, place() / 2 - from.z);
        constexpr int styles[] = {ZelPickSimple, ZelPickSimpleWithNormal, ZelPickNoOutside, ZelPickInside};
        const float size = i < 2 ? 1e-4f : 20;
        scene.window->Pick(*scene.viewpoint, styles[i], from, ZelMathDirectionf(along), i % 2 ? 0.01f : 4.f,
                           2 * along.Norm(), size, size, found, nullptr, 0);
        for (int p = 0; p < found.GetPathCount(); ++p) {
            const ZelPickPath& path = *found.GetPickPathList()[p];
            for (int k = 0; k < path.Size(); ++k) text << path[k] << '/';
            text << path.GetCurrentSubElement() << ' ' << path.GetId() << ' ' << path.GetDeep() << '\n';
        }
    }
    return text.str();
}

std::string MeasureBox(Scene& scene)
{
    Zel3DBoundingBoxRender render(*scene.window, ZelMathTransformation());
    scene.root->Draw(render, 0);
    ZelMathPointf min, max;
    render.GetBoundingBox(min, max);
    std::ostringstream text;
    for (const ZelMathPointf& corner : {min, max}) text << corner.x << ' ' << corner.y << ' ' << corner.z << '\n';
    return text.str();
}

// Where two records part, for a message that can be read.
std::string FindDifference(const std::string& with, const std::string& without)
{
    std::istringstream a(with), b(without);
    std::string lineA, lineB;
    for (int line = 1;; ++line) {
        const bool hasA = bool(std::getline(a, lineA)), hasB = bool(std::getline(b, lineB));
        if (!hasA && !hasB) return {};
        if (hasA != hasB || lineA != lineB)
            return "line " + std::to_string(line) + ": " + (hasA ? lineA : "none") + " in place of " +
                   (hasB ? lineB : "none");
    }
}

template<class Walk> std::string Without(const Walk& walk)
{
    ChildIndex::s_isSwitchedOff = true;
    std::string result = walk();
    ChildIndex::s_isSwitchedOff = false;
    return result;
}

TEST(ChildIndex, WalksFindTheSameWithItAndWithout)
{
    for (unsigned seed = 1; seed <= 8; ++seed) {
        Scene scene(seed);
        std::string changes;
        for (int step = 0; step < 25; ++step) {
            scene.ChangeView();
            for (int i = scene.Random(3); i > 0; --i) (changes += scene.Change()) += ", ";
            for (int walk = scene.Random(4); walk >= 0; --walk) { // its index is new, filled or used
                const std::string with = Record(*scene.window);
                ASSERT_EQ(FindDifference(with, Without([&] { return Record(*scene.window); })), "")
                    << "scene " << seed << ", step " << step << ": " << changes;
                const std::string box = MeasureBox(scene);
                ASSERT_EQ(box, Without([&] { return MeasureBox(scene); }))
                    << "scene " << seed << ", step " << step << ": " << changes;
            }
            const unsigned rays = unsigned(scene.Random(1000000));
            const std::string with = Pick(scene, rays);
            ASSERT_EQ(FindDifference(with, Without([&] { return Pick(scene, rays); })), "")
                << "scene " << seed << ", step " << step << ": " << changes;
        }
    }
}

// However large a scene is, its shadows and its ground ask for the box again after each change.
TEST(ChildIndex, BoxesAreMeasuredAnewOnlyWhereSomethingHasMoved)
{
    struct Counted : Zel3DCuboidRep {
        explicit Counted(int& visits) : Zel3DCuboidRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1), visits(visits) {}
        void DrawShading(ZelRender& render, int inside) override
        {
            ++visits;
            Zel3DCuboidRep::DrawShading(render, inside);
        }
        int& visits;
    };
    constexpr int side = 20;
    int visits = 0;
    Zel3DBagRep* const root = new Zel3DBagRep;
    std::vector<Zel3DBagRep*> places;
    for (int i = 0; i < side * side; ++i) {
        if (i % side == 0) root->AddChild(*new Zel3DBagRep);
        places.push_back(new Zel3DBagRep);
        places.back()->SetMatrix(Zel4x4Matrix(ZelMathVectorf(float(2 * (i % side)), float(2 * (i / side)), 0)));
        places.back()->AddChild(*new Counted(visits));
        static_cast<Zel3DBagRep*>((*root->GetChildren())[i / side])->AddChild(*places.back());
    }
    const auto measure = [&] { // answers how high the scene is
        Zel3DBoundingBoxRender render(ZelSupport::GetPlain(), ZelMathTransformation());
        root->Draw(render, 0);
        ZelMathPointf min, max;
        EXPECT_EQ(render.GetBoundingBox(min, max), S_OK);
        EXPECT_EQ(max.x, 2 * side - 1);
        return max.z;
    };
    for (int i = 0; i < 4; ++i) EXPECT_EQ(measure(), 1);
    for (const float height : {5.f, 9.f, -0.5f, 0.f}) {
        places[side * side / 2]->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, side, height)));
        visits = 0;
        EXPECT_EQ(measure(), std::max(1 + height, 1.f));
        EXPECT_LE(visits, 1);
    }
    (*root->GetChildren())[0]->Destroy(); // many may follow, and none of them is looked for
    EXPECT_EQ(root->GetIndex()->GetSizeInBytes(), sizeof(ChildIndex));
    root->Destroy();
}

// The list of transparent faces meets the same part twice, one after the other, and each time elsewhere.
TEST(ChildIndex, ABagInTwoPlacesIsRepeatedInBoth)
{
    Scene scene(1);
    scene.root->Empty();
    scene.root->ResetMatrix();
    auto* const assembly = new Zel3DBagRep;
    for (int i = 0; i < ChildIndex::Worthwhile; ++i) {
        auto* const rep = new ZelSurfacicRep;
        ZelGraphicAttributeSet set;
        set.SetGeometryKind(ZelKindVolume);
        set.SetTransparentMode(i == 0);
        rep->AddGeomFace(scene.MakeFace(), new ZelGraphicAttributeSet(set));
        rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 3.5f, 0));
        auto* const place = new Zel3DBagRep;
        place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(float(i + 1), 0, 0)));
        place->AddChild(*rep);
        assembly->AddChild(*place);
    }
    for (const float x : {-5.f, 5.f}) {
        auto* const place = new Zel3DBagRep;
        place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(x, 0, 0)));
        place->AddChild(*assembly);
        scene.root->AddChild(*place);
    }
    scene.viewpoint->Set(ZelMathPointf(0, -60, 0), ZelMathDirectionf(0, 1, 0), ZelMathDirectionf(0, 0, 1));
    for (int walk = 0; walk < 4; ++walk)
        EXPECT_EQ(FindDifference(Record(*scene.window), Without([&] { return Record(*scene.window); })), "")
            << "walk " << walk;
    while (scene.root->GetChildren()->Count()) (*scene.root->GetChildren())[0]->Destroy();
}

namespace {
struct Whim : Zel3DLineRep { // of an application, which tells nobody when it is to be seen
    using Zel3DLineRep::Zel3DLineRep;
    void Draw(ZelRender& render, int inside) override
    {
        if (s_isOn) Zel3DLineRep::Draw(render, inside);
    }
    static inline bool s_isOn = false;
};
}

// Some of many children change, and the others keep what they have recorded, for both of two windows.
TEST(ChildIndex, IsRenewedWhenSomeChildrenHaveChanged)
{
    Scene scene(1);
    scene.root->Empty();
    scene.root->ResetMatrix();
    scene.root->SetInheritanceMode(ZelInheritFilteredReps);
    constexpr int count = 200, few = 5, many = 40;
    const auto makeFace = [] { return MakeSquare(-1, -1, -0.5f, 2); }; // in the middle: seen whole, it is repeated
    std::vector<ZelSurfacicRep*> reps;
    std::vector<Zel3DBagRep*> places;
    for (int i = 0; i < count; ++i) {
        auto* const rep = reps.emplace_back(new ZelSurfacicRep);
        for (int face = i % 3; face >= 0; --face) {
            ZelGraphicAttributeSet set;
            set.SetGeometryKind(ZelKindVolume);
            rep->AddGeomFace(makeFace(), new ZelGraphicAttributeSet(set));
        }
        rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 3.5f, i % 11 == 0 ? 2.f : 0.f));
        auto* const place = places.emplace_back(new Zel3DBagRep);
        place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(float(i % 20 - 10), 0, float(i / 20 - 5))));
        auto* const inner = i % 4 ? place : new Zel3DBagRep; // below two matrices
        if (inner != place) {
            inner->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, float(i % 5), 0)));
            place->AddChild(*inner);
        }
        inner->AddChild(*rep);
        if (i % 7 == 0) place->AddChild(*reps[size_t(i / 2)]); // in two places
        if (i % 50 == 0) {
            auto* const whim = new Whim({0, 0, 0}, {1, 0, 0});
            whim->SetFiltered(i % 100 == 0);
            inner->AddChild(*whim);
        }
        scene.root->AddChild(*place);
    }
    scene.viewpoint->Set(ZelMathPointf(0, -60, 0), ZelMathDirectionf(0, 1, 0), ZelMathDirectionf(0, 0, 1));
    const auto other = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(1280, 960));
    auto* const viewpoint = new Zel3DViewpoint(*scene.viewpoint);
    viewpoint->AddRep(scene.root);
    other->AddViewpoint(viewpoint, 1);
    other->SetViewMode(ZelViewMaterials, 1);

    const auto compare = [](ZelGraphicWindow& window) {
        return FindDifference(Record(window), Without([&] { return Record(window); }));
    };
    const auto size = [&] { return scene.root->GetIndex()->GetSizeInBytes(); };
    for (int walk = 0; walk < 4; ++walk) EXPECT_EQ(compare(*scene.window) + compare(*other), "") << "walk " << walk;
    const std::size_t whole = size();
    for (int step = 0; step < 12; ++step) {
        Whim::s_isOn = step % 4 < 2;
        for (int i = step % 2 ? few : many; i > 0; --i) {
            const size_t at = size_t(scene.Random(count));
            switch (scene.Random(4)) {
            case 0: reps[at]->SetColorRGBA(unsigned(scene.Random(256)), 9, 0, 255); break;
            case 1: places[at]->SetMatrix(Zel4x4Matrix(ZelMathVectorf(scene.Random(-9.f, 9.f), 0, 0))); break;
            case 2: reps[at]->AddGeomFace(makeFace(), new ZelGraphicAttributeSet); break;
            default: places[at]->SetShowMode(scene.Random(2), 0);
            }
        }
        EXPECT_EQ(compare(*scene.window), "") << "step " << step;
        EXPECT_GT(size(), whole / 4 * 3) << "step " << step; // both keep theirs
        EXPECT_EQ(compare(*scene.window), "") << "step " << step << ", repeated";
        if (step % 3 == 0) { EXPECT_EQ(compare(*other), "") << "step " << step << ", other window"; }
    }
    scene.root->GetChildren()->Remove(places[3]);
    EXPECT_EQ(compare(*scene.window), "") << "without one that has left the list itself";
    places[3]->Destroy();

    other->RemoveViewpoint(viewpoint);
    viewpoint->RemoveRep(scene.root);
    viewpoint->Release();
    while (scene.root->GetChildren()->Count()) (*scene.root->GetChildren())[0]->Destroy();
}

// What a bag above has asked for, to know where it is.
TEST(ChildIndex, StaysWhenABagIsSeenForTheFirstTime)
{
    Scene scene(1);
    scene.root->Empty();
    scene.root->ResetMatrix();
    const auto add = [](Zel3DBagRep& bag, float x) {
        for (int i = 0; i < 8; ++i) bag.AddChild(*new Zel3DLineRep({x, 0, 0}, {x + 1, 0, 0}));
    };
    auto* const aside = new Zel3DBagRep;
    add(*scene.root, 0);
    add(*aside, 1000);
    scene.root->AddChild(*aside);
    scene.viewpoint->Set(ZelMathPointf(0, -60, 0), ZelMathDirectionf(0, 1, 0), ZelMathDirectionf(0, 0, 1));
    for (int walk = 0; walk < 3; ++walk) Record(*scene.window);
    const std::size_t size = aside->GetIndex()->GetSizeInBytes();
    scene.viewpoint->Set(ZelMathPointf(1000, -60, 0), ZelMathDirectionf(0, 1, 0), ZelMathDirectionf(0, 0, 1));
    Record(*scene.window);
    EXPECT_GE(aside->GetIndex()->GetSizeInBytes(), size);
    while (scene.root->GetChildren()->Count()) (*scene.root->GetChildren())[0]->Destroy();
}

// Of an application that changes lists itself, and of reps that draw others from elsewhere.
TEST(ChildIndex, NoticesChangesThatNobodyTells)
{
    Scene scene(1);
    scene.root->Empty();
    scene.root->ResetMatrix();
    scene.viewpoint->Set(ZelMathPointf(0, -60, 0), ZelMathDirectionf(0, 1, 0), ZelMathDirectionf(0, 0, 1));
    const auto makePlace = [&](float x) {
        auto* const part = new ZelSurfacicRep;
        part->AddGeomFace(MakeSquare(-1, -1, -0.5f, 2), new ZelGraphicAttributeSet);
        part->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 3.5f, 0));
        auto* const place = new Zel3DBagRep;
        place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(x, 0, 0)));
        place->AddChild(*part);
        return place;
    };
    std::vector<Zel3DBagRep*> places;
    for (int i = 0; i < 8; ++i) scene.root->AddChild(*places.emplace_back(makePlace(float(i))));
    Zel3DBagRep* const elsewhere = makePlace(0);
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    path->AddRep(elsewhere, 1);
    auto* const shown = new ZelVizBasePathElementRep(path.Get(), 0);
    shown->ShowAsInScene();
    shown->SetFiltered(1); // it is drawn all the same
    scene.root->AddChild(*shown);

    list<ZelRep>& list = *scene.root->GetChildren();
    Zel3DBagRep *const another = makePlace(3), *const foreign = makePlace(4);
    auto* const owner = new Zel3DBagRep;
    owner->AddChild(*foreign);
    ZelRep* const part = (*places[1]->GetChildren())[0];
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"nothing", [] {}},
        {"a part that is shown from elsewhere", [&] { elsewhere->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, 2))); }},
        {"one left, another came", [&] { list.Remove(places[0]), list.Append(another); }},
        {"which has no parent", [&] { another->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, 3))); }},
        {"and one that has another", [&] { list.Append(foreign); }},
        {"which tells only that", [&] { foreign->SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 0, 1))); }},
        {"out of a small bag", [&] { places[1]->GetChildren()->Remove(part), part->RemoveParent(*places[1]); }},
        {"into a small bag", [&] { places[2]->GetChildren()->Append(part), part->AddParent(*places[2]); }},
    };
    for (const auto& [name, change] : changes) {
        change();
        for (int walk = 0; walk < 5; ++walk)
            EXPECT_EQ(FindDifference(Record(*scene.window), Without([&] { return Record(*scene.window); })), "")
                << name << ", walk " << walk;
    }

    owner->Empty();
    owner->Destroy();
    foreign->RemoveParent(*owner); // which has left and ended
    for (ZelRep* rep : {another, foreign}) list.Remove(rep), rep->Destroy();
    for (ZelRep* rep : {places[0], elsewhere}) rep->Destroy();
    while (list.Count()) list[0]->Destroy();
}

// Also while each window walks it often in a frame, as when it stands in many places.
TEST(ChildIndex, KeepsWhatEachOfManyWindowsRecords)
{
    Scene scene(1);
    scene.root->Empty();
    constexpr int count = 40, windows = 8, places = 20;
    for (int i = 0; i < count; ++i)
        scene.root->AddChild(
            *new Zel3DCuboidRep({float(i % 10), 0, float(i / 10)}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1));
    scene.root->ResetMatrix();
    scene.viewpoint->Set(ZelMathPointf(0, -60, 0), ZelMathDirectionf(0, 1, 0), ZelMathDirectionf(0, 0, 1));
    const auto size = [&] { return scene.root->GetIndex()->GetSizeInBytes(); };
    for (const bool isLater : {false, true}) {
        scene.window->SetViewMode(ZelViewSmoothEdgesFirst, isLater);
        for (int walk = 0; walk < 2 * windows * places; ++walk) { // each window shows something else
            const int window = walk / places;
            scene.window->SetViewMode(ZelViewMaterials, window & 1);
            scene.window->SetViewMode(ZelViewNoPoints, (window & 2) != 0);
            scene.window->SetViewMode(ZelViewIsoparametrics, (window & 4) != 0);
            Record(*scene.window);
        }
        const std::size_t whole = size();
        for (int walk = 0; walk < 600; ++walk) Record(*scene.window); // the others have been closed
        EXPECT_GT(whole, size() / 10 * 19);                           // of all eight, four stay
        scene.root->AddChild(*new Zel3DBagRep);                       // then the index is made anew
    }
    while (scene.root->GetChildren()->Count()) (*scene.root->GetChildren())[0]->Destroy();
}

// Which sides are seen is asked anew; flat ones are gone below a larger tolerance scale.
TEST(ChildIndex, FilterBagsRepeatCuboids)
{
    Scene scene(1);
    scene.root->Empty();
    scene.root->ResetMatrix();
    auto* const bag = new Zel3DFilterBagRep;
    auto* const coarse = new Zel3DBagRepWithToleranceScale;
    coarse->SetToleranceScale(1000);
    coarse->AddChild(*bag);
    scene.root->AddChild(*coarse);
    scene.root->AddChild(*bag);
    constexpr int count = 100, faces = 6;
    for (int i = 0; i < count; ++i)
        bag->AddChild(
            *new Zel3DCuboidRep({float(i % 10), 0, float(i / 10)}, {1, 0, 0}, {0, 1, 0}, {0, 0, i % 3 ? 1 : 1e-6f}, 1));
    for (const bool isCut : {false, true}) { // then one sees into them
        const float middle[] = {5, 0, 5}, normal[] = {1, 0, 0};
        if (isCut) scene.window->AddClippingPlane(1, middle, normal, 0);
        for (const float x : {-30.f, -20.f, 0.f, 20.f, 30.f}) {
            scene.viewpoint->Set(ZelMathPointf(x, -60, 0), ZelMathDirectionf(-x, 60, 0), ZelMathDirectionf(0, 0, 1));
            const std::string with = Record(*scene.window);
            EXPECT_EQ(FindDifference(with, Without([&] { return Record(*scene.window); })), "") << isCut << ' ' << x;
        }
    }
    EXPECT_GT(bag->GetIndex()->GetSizeInBytes(), count * faces * sizeof(RepRecords::Element));
    bag->Destroy();
    coarse->Destroy();
}

TEST(ChildIndex, WindowsMayCullOneSceneAtTheSameTime)
{
    for (unsigned seed = 1; seed <= 2; ++seed) {
        Scene scene(seed);
        std::vector<ZelRef<ZelGraphicWindow>> windows;
        for (const int mode : {0, 0, int(ZelViewMaterials)}) {
            windows.push_back(ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(1280, 960)));
            auto* const viewpoint = new Zel3DViewpoint(*scene.viewpoint);
            viewpoint->AddRep(scene.root);
            windows.back()->AddViewpoint(viewpoint, 1);
            if (mode) windows.back()->SetViewMode(mode, 1);
        }
        for (int step = 0; step < 4; ++step) {
            scene.root->GetBoundingElement(); // walks only read
            std::vector<std::string> expected;
            for (const auto& window : windows) expected.push_back(Without([&] { return Record(*window); }));
            std::vector<std::thread> threads;
            std::vector<std::string> differences(windows.size());
            for (size_t i = 0; i < windows.size(); ++i)
                threads.emplace_back([&, i] {
                    for (int walk = 0; walk < 4; ++walk)
                        differences[i] += FindDifference(Record(*windows[i]), expected[i]);
                });
            for (std::thread& thread : threads) thread.join();
            for (const std::string& difference : differences) EXPECT_EQ(difference, "") << "scene " << seed;
            scene.Change();
        }
        for (const auto& window : windows) {
            auto* const viewpoint = static_cast<Zel3DViewpoint*>(window->GetViewpoints()[0]);
            window->RemoveViewpoint(viewpoint);
            viewpoint->RemoveRep(scene.root);
            viewpoint->Release();
        }
    }
}
}
