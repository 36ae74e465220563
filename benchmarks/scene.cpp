// A hundred thousand boxes, each with a matrix and a colour of its own, in bags of a hundred: what they weigh, how long
// walks over them take that record all, some or none of them, while nothing, one or a thousand of them change, how long
// a pick, the replay, the first and a later frame of the graphics driver, and one that turns the view.
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/ChildIndex.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include <malloc.h>

#include <array>
#include <memory>
#include <vector>

using namespace zel;

namespace {
constexpr int boxCount = 100000, bagSize = 100, side = 47; // boxes stand in a grid

struct Cube {
    std::array<float, 72> vertices, normals;
    std::array<int, 36> triangles;
    Cube()
    {
        size_t v = 0, t = 0;
        for (int axis = 0; axis < 3; ++axis)
            for (float end : {-0.5f, 0.5f}) {
                const int first = int(v);
                for (int corner = 0; corner < 4; ++corner) {
                    float point[3], normal[3] = {};
                    point[axis] = end;
                    normal[axis] = 2 * end;
                    point[(axis + 1) % 3] = corner == 1 || corner == 2 ? 0.5f : -0.5f;
                    point[(axis + 2) % 3] = corner >= 2 ? 0.5f : -0.5f;
                    for (int i = 0; i < 3; ++i, ++v) vertices[v] = point[i], normals[v] = normal[i];
                }
                const int out[] = {0, 3, 6, 0, 6, 9}, in[] = {0, 6, 3, 0, 9, 6};
                for (int i = 0; i < 6; ++i) triangles[t++] = first + (end > 0 ? out : in)[i];
            }
    }
};

ZelGraphicAttributeSet MakeColor(unsigned int i)
{
    ZelGraphicAttributeSet set;
    set.SetGeometryKind(ZelKindVolume);
    set.SetColorRGBA(i & 255, i >> 8 & 255, 128, 255);
    return set;
}

Zel3DBagRep* MakeBoxes()
{
    static const Cube cube;
    auto* const scene = new Zel3DBagRep;
    Zel3DBagRep* bag = nullptr;
    for (int i = 0; i < boxCount; ++i) {
        if (i % bagSize == 0) scene->AddChild(*(bag = new Zel3DBagRep));
        auto* const rep = new ZelSurfacicRep;
        rep->AddGeomFace(new Zel3DFaceGP(cube.vertices.data(), 72, cube.normals.data(), 72, cube.triangles.data(), 12,
                                         nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                                         ZelCopyVertices | ZelCopyNormals, nullptr),
                         new ZelGraphicAttributeSet(MakeColor(unsigned(i))));
        rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 0.87f, 0));
        auto* const place = new Zel3DBagRep;
        place->SetMatrix(Zel4x4Matrix(
            ZelMathVectorf(float(2 * (i % side)), float(2 * (i / side % side)), float(2 * (i / side / side)))));
        place->AddChild(*rep);
        bag->AddChild(*place);
    }
    return scene;
}

size_t GetMemory() { return mallinfo2().uordblks + mallinfo2().hblkhd; }

void Build(benchmark::State& state)
{
    size_t bytes = 0;
    for (auto _ : state) {
        state.PauseTiming();
        const size_t before = GetMemory();
        state.ResumeTiming();
        Zel3DBagRep* const scene = MakeBoxes();
        state.PauseTiming();
        bytes = GetMemory() - before;
        scene->Destroy();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * boxCount);
    state.counters["bytes/box"] = double(bytes) / boxCount;
}
BENCHMARK(Build)->Unit(benchmark::kMillisecond);

void EndOneByOne(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        Zel3DBagRep bag;
        std::vector<Zel3DBagRep*> children(boxCount);
        for (auto*& child : children) bag.AddChild(*(child = new Zel3DBagRep));
        state.ResumeTiming();
        for (auto* child : children) child->Destroy();
    }
    state.SetItemsProcessed(state.iterations() * boxCount);
}
BENCHMARK(EndOneByOne)->Unit(benchmark::kMillisecond);

size_t s_memoryWithoutBoxes = 0;
Zel3DBagRep& GetBoxes()
{
    static Zel3DBagRep* const scene = (s_memoryWithoutBoxes = GetMemory(), MakeBoxes());
    return *scene;
}

// The box with this number, as a surfacic rep.
Zel3DRep& GetBox(int i)
{
    ZelRep* const place = (*(*GetBoxes().GetChildren())[i / bagSize]->GetChildren())[i % bagSize];
    return static_cast<Zel3DRep&>(*(*place->GetChildren())[0]);
}

struct View {
    ZelSupport support{1000, 1000, reinterpret_cast<void*>(-1)};
    Zel3DViewpoint* viewpoint;
    explicit View(float distance, float sight, float angle = 30)
        : viewpoint(new Zel3DViewpoint(ZelMathPointf(side, side, -distance), ZelMathDirectionf(0, 0, sight),
                                       ZelMathDirectionf(0, 1, 0), 0.1f, 10000, ZelPerspective, 100))
    {
        viewpoint->SetAngle(angle);
        viewpoint->SetMainViewpoint(1);
        viewpoint->AddRep(&GetBoxes());
        support.SetModelCullingSize(0); // small ones count, too
        support.AddViewpoint(viewpoint, 1);
    }
    ~View()
    {
        support.RemoveViewpoint(viewpoint);
        viewpoint->Release();
    }
    void Record()
    {
        viewpoint->ResetFilledDisplayLists();
        const std::unique_ptr<ZelCullingRender> render(support.CreateCullingRender());
        support.DrawWithRender(*render, support.GetViewpoints());
    }
    int CountEntries()
    {
        int count = 0;
        for (int list = 0; list < ZelVizElementTypes::NoList; ++list)
            count += viewpoint->GetFilledDisplayList()[0]->GetCount(list);
        return count;
    }
};

void Culling(benchmark::State& state, float distance, float sight, float angle, int changes)
{
    View view(distance, sight, angle);
    constexpr int walksToSettle = 10;
    for (int i = 0; i < walksToSettle; ++i) view.Record();
    unsigned int change = 0;
    for (auto _ : state) {
        for (int i = 0; i < changes; ++i, ++change)
            GetBox(int(change * 7919u % unsigned(boxCount))).SetColorRGBA(change & 255, 9, 0, 255);
        view.Record();
    }
    state.SetItemsProcessed(state.iterations() * boxCount);
    state.counters["entries"] = view.CountEntries();
    state.counters["bytes/box"] = double(GetMemory() - s_memoryWithoutBoxes) / boxCount;
}

// As if everything had changed: nothing that reps have recorded is kept.
void CullingAnew(benchmark::State& state, float distance)
{
    ChildIndex::s_isSwitchedOff = true;
    Culling(state, distance, 1, 30, 0);
    ChildIndex::s_isSwitchedOff = false;
}
BENCHMARK_CAPTURE(CullingAnew, all, 250)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CullingAnew, a tenth, -47)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Culling, all, 250, 1, 30, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Culling, a tenth, -47, 1, 30, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Culling, a hundredth, -47, 1, 9, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Culling, none, 250, -1, 30, 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Culling, all while one changes, 250, 1, 30, 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Culling, all while a thousand change, 250, 1, 30, 1000)->Unit(benchmark::kMillisecond);

// Two windows that show the scene in different ways, in turn.
void CullingInTwoWindows(benchmark::State& state)
{
    View first(250, 1), second(250, 1);
    second.support.SetViewMode(ZelViewMaterials, 1);
    constexpr int walksToSettle = 10;
    for (int i = 0; i < walksToSettle; ++i) first.Record(), second.Record();
    for (auto _ : state) first.Record(), second.Record();
    state.SetItemsProcessed(2 * state.iterations() * boxCount);
}
BENCHMARK(CullingInTwoWindows)->Unit(benchmark::kMillisecond);

void Pick(benchmark::State& state, Zel3DRep& scene, float size)
{
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(1000, 1000));
    auto* const viewpoint = new Zel3DViewpoint;
    viewpoint->AddRep(&scene);
    window->AddViewpoint(viewpoint, 1);
    int found = 0;
    unsigned int ray = 0;
    for (auto _ : state) {
        const float x = size * float(ray * 7919u % 1000u) / 1000, y = size * float(ray * 104729u % 1000u) / 1000;
        ++ray;
        ZelPickPathList paths;
        window->Pick(*viewpoint, ZelPickSimple, ZelMathPointf(x, y, -100), ZelMathDirectionf(0.05f, 0.03f, 1), 0.01f,
                     400, 1e-4f, 1e-4f, paths, nullptr, 0);
        found += paths.GetPathCount();
    }
    state.counters["found"] = double(found) / double(state.iterations());
    window->RemoveViewpoint(viewpoint);
    viewpoint->Release();
}

void PickBox(benchmark::State& state) { Pick(state, GetBoxes(), 2 * side); }
BENCHMARK(PickBox)->Unit(benchmark::kMicrosecond);

// A hilly sheet of a million triangles.
void PickLargeFace(benchmark::State& state)
{
    static ZelSurfacicRep* const sheet = [] {
        constexpr int rows = 708;
        std::vector<float> points, normals;
        std::vector<int> triangles;
        for (int y = 0; y < rows; ++y)
            for (int x = 0; x < rows; ++x) {
                const float point[] = {float(x) / 7, float(y) / 7, float((x / 9 + y / 7) % 5)}, up[] = {0, 0, 1};
                points.insert(points.end(), point, point + 3);
                normals.insert(normals.end(), up, up + 3);
                const int at = 3 * (y * rows + x), next = at + 3 * rows;
                if (x + 1 < rows && y + 1 < rows)
                    triangles.insert(triangles.end(), {at, at + 3, next, next, at + 3, next + 3});
            }
        auto* const rep = new ZelSurfacicRep;
        rep->AddGeomFace(new Zel3DFaceGP(points.data(), int(points.size()), normals.data(), int(normals.size()),
                                         triangles.data(), int(triangles.size() / 3), nullptr, 0, nullptr, nullptr, 0,
                                         nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr),
                         new ZelGraphicAttributeSet(MakeColor(0)));
        rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(50, 50, 2), 75, 0));
        return rep;
    }();
    Pick(state, *sheet, 80);
}
BENCHMARK(PickLargeFace)->Unit(benchmark::kMicrosecond);

void Replay(benchmark::State& state)
{
    View view(250, 1);
    view.Record();
    for (auto _ : state) {
        ZelDrawRender render(view.support);
        view.support.DrawWithRender(render, view.support.GetViewpoints());
    }
    state.SetItemsProcessed(state.iterations() * boxCount);
}
BENCHMARK(Replay)->Unit(benchmark::kMillisecond);

// A picture that the graphics driver draws.
class Window {
public:
    explicit Window(Zel3DBagRep& scene)
        : m_viewpoint(new Zel3DViewpoint(ZelMathPointf(side, side, -250), ZelMathDirectionf(0, 0, 1),
                                         ZelMathDirectionf(0, 1, 0), 0.1f, 10000, ZelPerspective, 100))
    {
        constexpr int size = 500;
        m_viewpoint->SetMainViewpoint(1);
        m_viewpoint->AddRep(&scene);
        ZelSupport reference(size, size, nullptr);
        const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(size, size, ZelPixelImageRGBA));
        m_support = ZelRef<ZelSupport>::Take(createSupport(&reference, image.Get()));
        if (!m_support) return;
        m_support->SetModelCullingSize(0);
        m_support->AddViewpoint(m_viewpoint, 1);
    }
    ~Window()
    {
        if (m_support) m_support->SetShadowMode(ZelVisShadowMode(0));
        if (m_support) m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->Release();
    }
    bool IsOpen() const { return bool(m_support); }
    void AddShadows() // that follow the camera, so that each frame makes them anew
    {
        m_viewpoint->AddRep(&m_light);
        m_support->SetShadowMode(ZelVisShadowMode(4));
        m_support->SetLightViewFitting(ZelFitLightViewToVisibleBox);
        m_support->AddShadowingLight(&m_light);
    }
    void SetAngle(float angle) { m_viewpoint->SetAngle(angle); }
    void Turn() { m_viewpoint->Rotate(ZelMathVectorf(0, 0.02f, 0), ZelMathPointf(side, side, side)); }
    void Draw(int frames)
    {
        for (int i = 0; i < frames; ++i) {
            if (m_support->GetUpdatePassAlgoFlag() || !m_support->GetPassContainer()) m_support->UpdateAlgo();
            m_support->UncachePassContainer();
            m_support->Draw();
            ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, 1, 1, nullptr, 0)); // waits for the end
        }
    }

private:
    Zel3DViewpoint* const m_viewpoint;
    ZelRef<ZelSupport> m_support;
    Zel3DLightSourceRep m_light{ZelDirectionalLight, ZelLightSourceMode(1), ZelMathPointf(0, 0, 0),
                                ZelMathDirectionf(0.6f, 0, 0.8f), 0};
};

// One frame after some others. The first one also merges faces and stores them on the graphics card.
void Frame(benchmark::State& state, int framesBefore, bool hasShadows, bool hasOtherWindow)
{
    for (auto _ : state) {
        state.PauseTiming();
        Zel3DBagRep* const scene = MakeBoxes();
        {
            Window other(*scene), window(*scene);
            if (!window.IsOpen()) return state.SkipWithError("there is no graphics driver");
            if (hasOtherWindow) other.Draw(framesBefore + 10);
            if (hasShadows) window.AddShadows();
            window.Draw(framesBefore);
            state.ResumeTiming();
            window.Draw(1);
            state.PauseTiming();
        }
        scene->Destroy();
        state.ResumeTiming();
    }
}
BENCHMARK_CAPTURE(Frame, first, 0, false, false)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(Frame, tenth, 9, false, false)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(Frame, tenth with shadows, 9, true, false)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(Frame, first of a second window, 0, false, true)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(Frame, tenth of a second window, 9, false, true)->Unit(benchmark::kMillisecond)->Iterations(1);

// From the scene to the buffers of GL, which then draws nothing: what is left of a frame on a fast graphics card.
void Turn(benchmark::State& state)
{
    Window window(GetBoxes());
    if (!window.IsOpen()) return state.SkipWithError("there is no graphics driver");
    window.SetAngle(20); // shows all boxes from every side
    const auto draw = glMultiDrawElementsBaseVertex;
    glMultiDrawElementsBaseVertex = [](auto...) {};
    constexpr int framesToSettle = 10;
    for (int i = 0; i < framesToSettle; ++i) window.Turn(), window.Draw(1);
    for (auto _ : state) window.Turn(), window.Draw(1);
    glMultiDrawElementsBaseVertex = draw;
    state.SetItemsProcessed(state.iterations() * boxCount);
}
BENCHMARK(Turn)->Unit(benchmark::kMillisecond);
}
