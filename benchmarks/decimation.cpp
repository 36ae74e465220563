// Decimation of a closed surface with some relief, by the number of its triangles: the time should grow hardly faster
// than that. The counters tell what the last level has left and how far it may be from the input.
#include "kernel/refinement/lodData.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

namespace {
struct Torus {
    std::vector<float> positions, normals;
    std::vector<int> triangles;

    explicit Torus(int triangleCount)
    {
        const int rows = int(std::sqrt(triangleCount / 4.0)), columns = 2 * rows;
        for (int j = 0; j < rows; ++j)
            for (int i = 0; i < columns; ++i) {
                const double u = 2 * M_PI * i / columns, v = 2 * M_PI * j / rows;
                const double tube = 30 + 0.8 * std::sin(11 * u) * std::cos(7 * v), r = 100 + tube * std::cos(v);
                for (double x : {r * std::cos(u), r * std::sin(u), tube * std::sin(v)}) positions.push_back(float(x));
                for (double x : {std::cos(v) * std::cos(u), std::cos(v) * std::sin(u), std::sin(v)})
                    normals.push_back(float(x));
                const int right = (i + 1) % columns, up = (j + 1) % rows;
                const int a = 3 * (j * columns + i), b = 3 * (j * columns + right), c = 3 * (up * columns + right),
                          d = 3 * (up * columns + i);
                triangles.insert(triangles.end(), {a, b, c, a, c, d});
            }
    }
    lodData Data()
    {
        lodData data;
        data.positions = positions.data(), data.positionCount = int(positions.size());
        data.normals = normals.data(), data.normalCount = int(normals.size());
        data.triangles = triangles.data(), data.triangleCount = int(triangles.size() / 3);
        return data;
    }
};

int countTriangles(const lodData& data)
{
    int count = data.triangleCount;
    for (int i = 0; i < data.stripCount; ++i) count += data.stripLengths[i] - 2;
    for (int i = 0; i < data.fanCount; ++i) count += data.fanLengths[i] - 2;
    return count;
}

void Decimation(benchmark::State& state)
{
    Torus torus(int(state.range(0)));
    lodData data = torus.Data();
    const double ratios[] = {0.5, 0.75, 0.875, 0.937, 0.968, 0.984, 0.992};
    for (auto _ : state) {
        int count = 7;
        double start = 0, *sags;
        lodData** levels;
        if (!MakeLods(&data, &count, ratios, &start, 0, &sags, &levels)) {
            state.SkipWithError("no level was made");
            break;
        }
        state.counters["levels"] = count;
        state.counters["left"] = countTriangles(*levels[count - 1]);
        state.counters["sag"] = sags[count - 1];
        ClearLods(&levels, &sags, count);
    }
    state.SetItemsProcessed(state.iterations() * data.triangleCount);
    state.SetComplexityN(state.range(0));
}
BENCHMARK(Decimation)->Arg(10000)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond)->Complexity();

void StripsAndFans(benchmark::State& state)
{
    Torus torus(int(state.range(0)));
    lodData data = torus.Data();
    for (auto _ : state) {
        lodData* out;
        MakeStripAndFan(&data, &out);
        ClearStripAndFanStructure(&out);
    }
    state.SetItemsProcessed(state.iterations() * data.triangleCount);
}
BENCHMARK(StripsAndFans)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);
}
