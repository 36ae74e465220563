// A million vertices with their normals through the streamer, beside memcpy of the same arrays.
#include "kernel/streaming/ZelStreamer.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

struct Mesh { // a wavy grid, as a tessellated surface has it: neighbours share a coordinate
    static constexpr int Side = 1000, Floats = 3 * Side * Side;
    std::vector<float> vertices, normals;
    Mesh() : vertices(Floats), normals(Floats)
    {
        float *v = vertices.data(), *n = normals.data();
        for (int i = 0; i < Side; ++i)
            for (int k = 0; k < Side; ++k, v += 3, n += 3) {
                const float x = float(i) * 0.01f, y = float(k) * 0.01f;
                const float dx = std::cos(x) * std::cos(y), dy = -std::sin(x) * std::sin(y);
                const float length = std::sqrt(dx * dx + dy * dy + 1);
                v[0] = x, v[1] = y, v[2] = std::sin(x) * std::cos(y);
                n[0] = -dx / length, n[1] = -dy / length, n[2] = 1 / length;
            }
    }
};

const Mesh& mesh()
{
    static const Mesh mesh;
    return mesh;
}

void write(ZelStreamer& s)
{
    s.WriteVerticesArray(mesh().vertices.data(), Mesh::Floats);
    s.WriteNormalsArray(mesh().normals.data(), Mesh::Floats);
}

void count(benchmark::State& state) { state.SetBytesProcessed(state.iterations() * 2 * Mesh::Floats * 4); }

void Copy(benchmark::State& state)
{
    Mesh copy;
    for (auto _ : state) {
        std::memcpy(copy.vertices.data(), mesh().vertices.data(), Mesh::Floats * 4);
        std::memcpy(copy.normals.data(), mesh().normals.data(), Mesh::Floats * 4);
        benchmark::ClobberMemory();
    }
    count(state);
}

void Write(benchmark::State& state)
{
    ZelStreamer s;
    for (auto _ : state) {
        s.Reset();
        write(s);
    }
    count(state);
}

void Read(benchmark::State& state)
{
    ZelStreamer s;
    write(s);
    Mesh read;
    for (auto _ : state) {
        s.Reset();
        s.ReadVerticesArray(read.vertices.data(), Mesh::Floats);
        s.ReadNormalsArray(read.normals.data(), Mesh::Floats);
        benchmark::ClobberMemory();
    }
    count(state);
}

BENCHMARK(Copy)->Unit(benchmark::kMillisecond);
BENCHMARK(Write)->Unit(benchmark::kMillisecond);
BENCHMARK(Read)->Unit(benchmark::kMillisecond);
}
