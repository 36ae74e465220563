// 100,000 boxes in a file, against a plain copy of the same bytes. Saving waits until the disk has them, so there is a
// copy that does so too.
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <vector>

#include <fcntl.h>
#include <unistd.h>

namespace {
constexpr int BoxCount = 100000;

ZelSurfacicRep* MakeBox()
{
    static const float corners[8][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                        {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}};
    static const int sides[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};
    static const float normals[6][3] = {{0, 0, -1}, {0, 0, 1}, {0, -1, 0}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}};
    const int triangles[] = {0, 3, 6, 0, 6, 9}, border[] = {0, 3, 6, 9, 0};
    auto* box = new ZelSurfacicRep;
    for (int side = 0; side < 6; ++side) {
        std::vector<float> vertices;
        for (const int corner : sides[side]) vertices.insert(vertices.end(), corners[corner], corners[corner] + 3);
        auto* face = new Zel3DPlanarFaceGP(vertices.data(), 12, normals[side], triangles, 2, nullptr, 0, nullptr,
                                           nullptr, 0, nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals);
        box->AddGeomFace(face, new ZelGraphicAttributeSet);
        box->AddGeomEdge(new Zel3DEdgeGP(face, nullptr, border, 5));
    }
    box->StripGeometry();
    box->SetBoundingElement(Zel3DBoundingSphere({0.5f, 0.5f, 0.5f}, 0.87f, 0));
    return box;
}

struct SceneFile {
    SceneFile()
    {
        for (int i = 0; i < BoxCount; ++i) {
            auto* place = new Zel3DBagRep;
            place->SetMatrix(Zel4x4Matrix(ZelMathVectorf(float(i % 300) * 2, float(i / 300) * 2, 0)));
            place->AddChild(*MakeBox());
            scene->AddChild(*place);
        }
        ZelWriteWqs(scene, name.c_str());
    }
    ~SceneFile()
    {
        scene->Destroy();
        std::filesystem::remove(name);
        std::filesystem::remove(name + ".copy");
    }
    const std::string name = std::filesystem::temp_directory_path() / "boxes.wqs";
    Zel3DBagRep* scene = new Zel3DBagRep;
};

SceneFile& GetFile()
{
    static SceneFile file;
    return file;
}

void CopyBytes(benchmark::State& state, bool reachesDisk)
{
    const std::string name = GetFile().name;
    for (auto _ : state) {
        std::ifstream from(name, std::ios::binary);
        std::vector<char> bytes(std::filesystem::file_size(name));
        from.read(bytes.data(), std::streamsize(bytes.size()));
        std::ofstream(name + ".copy", std::ios::binary).write(bytes.data(), std::streamsize(bytes.size()));
        if (!reachesDisk) continue;
        const int copy = open((name + ".copy").c_str(), O_RDONLY);
        if (fsync(copy) != 0) state.SkipWithError("not on the disk");
        close(copy);
    }
    state.SetBytesProcessed(state.iterations() * int64_t(std::filesystem::file_size(name)));
}
BENCHMARK_CAPTURE(CopyBytes, Plain, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(CopyBytes, ToDisk, true)->Unit(benchmark::kMillisecond)->UseRealTime();

void WriteScene(benchmark::State& state)
{
    SceneFile& file = GetFile();
    for (auto _ : state)
        if (ZelWriteWqs(file.scene, file.name.c_str())) state.SkipWithError("not written");
    state.SetBytesProcessed(state.iterations() * int64_t(std::filesystem::file_size(file.name)));
}
BENCHMARK(WriteScene)->Unit(benchmark::kMillisecond)->UseRealTime();

void ReadScene(benchmark::State& state)
{
    const std::string name = GetFile().name;
    for (auto _ : state) {
        ZelRep* scene = ZelReadWqs(name.c_str(), ZelSettingWqs());
        if (!scene) {
            state.SkipWithError("not read");
            break;
        }
        state.PauseTiming();
        scene->Destroy();
        state.ResumeTiming();
    }
    state.SetBytesProcessed(state.iterations() * int64_t(std::filesystem::file_size(name)));
}
BENCHMARK(ReadScene)->Unit(benchmark::kMillisecond)->UseRealTime();
}
