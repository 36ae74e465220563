// A hundred thousand boxes, each with a matrix and a colour of its own, in bags of a hundred: what they weigh, how long
// a walk over them takes that records all, a few or none of them, and how long the replay of all of them.
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

#include <array>
#include <memory>
#include <vector>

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

void Build(benchmark::State& state)
{
    size_t bytes = 0;
    for (auto _ : state) {
        state.PauseTiming();
        const size_t before = mallinfo2().uordblks + mallinfo2().hblkhd;
        state.ResumeTiming();
        Zel3DBagRep* const scene = MakeBoxes();
        state.PauseTiming();
        bytes = mallinfo2().uordblks + mallinfo2().hblkhd - before;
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

struct View {
    ZelSupport support{1000, 1000, reinterpret_cast<void*>(-1)};
    Zel3DViewpoint* viewpoint;
    explicit View(float distance, float sight)
        : viewpoint(new Zel3DViewpoint(ZelMathPointf(side, side, -distance), ZelMathDirectionf(0, 0, sight),
                                       ZelMathDirectionf(0, 1, 0), 0.1f, 10000, ZelPerspective, 100))
    {
        static Zel3DBagRep* const scene = MakeBoxes();
        viewpoint->SetAngle(30);
        viewpoint->SetMainViewpoint(1);
        viewpoint->AddRep(scene);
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

void Culling(benchmark::State& state, float distance, float sight)
{
    View view(distance, sight);
    view.Record();
    for (auto _ : state) view.Record();
    state.SetItemsProcessed(state.iterations() * boxCount);
    state.counters["entries"] = view.CountEntries();
}
BENCHMARK_CAPTURE(Culling, all, 250, 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Culling, inside, -47, 1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Culling, behind, 250, -1)->Unit(benchmark::kMillisecond);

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
}
