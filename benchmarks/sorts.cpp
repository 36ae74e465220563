// The sorts of the kernel beside std::sort on the same data: a million records, sorted, reversed, equal and random.
#include "kernel/core/ZelVisSorts.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <random>
#include <vector>

namespace {
constexpr int count = 1000000;
enum Shape { Sorted, Reversed, Equal, Random };

using Record = std::array<float, 6>;

std::vector<Record> makeRecords(int64_t shape)
{
    std::mt19937 random(1);
    std::vector<Record> records(count);
    for (int i = 0; i < count; ++i)
        for (float& key : records[i])
            key = shape == Sorted     ? float(i)
                  : shape == Reversed ? float(count - i)
                  : shape == Equal    ? 1
                                      : float(random() % 1000);
    return records;
}

std::vector<float> makeValues(int64_t shape)
{
    std::vector<float> values;
    for (const Record& record : makeRecords(shape)) values.push_back(record[0] * 1000 + record[1]);
    return values;
}

template<class Data, class Sort> void run(benchmark::State& state, const Data& data, const Sort& sort)
{
    for (auto _ : state) {
        state.PauseTiming();
        Data copy = data;
        state.ResumeTiming();
        sort(copy);
        benchmark::DoNotOptimize(copy.data());
    }
    state.SetItemsProcessed(state.iterations() * count);
}

void values_SingleSort(benchmark::State& state)
{
    run(state, makeValues(state.range(0)), [](auto& values) { SingleSort(values.data(), count, nullptr); });
}
void values_ZelVisHeapSort(benchmark::State& state)
{
    run(state, makeValues(state.range(0)), [](auto& values) { ZelVisHeapSort(values.data(), count, nullptr, 0); });
}
void values_std(benchmark::State& state)
{
    run(state, makeValues(state.range(0)), [](auto& values) { std::sort(values.begin(), values.end()); });
}

// With the ranks that all callers ask for.
void records_MultipleSort(benchmark::State& state)
{
    std::vector<int> index(6 * count);
    run(state, makeRecords(state.range(0)),
        [&](auto& records) { MultipleSort(records[0].data(), 6, 6 * count, index.data()); });
}
void records_std(benchmark::State& state)
{
    std::vector<int> order(count);
    run(state, makeRecords(state.range(0)), [&](auto& records) {
        std::iota(order.begin(), order.end(), 0);
        std::sort(order.begin(), order.end(), [&](int a, int b) { return records[a] < records[b]; });
    });
}

void everyShape(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgName("shape")->DenseRange(Sorted, Random)->Unit(benchmark::kMillisecond);
}
BENCHMARK(values_SingleSort)->Apply(everyShape);
BENCHMARK(values_ZelVisHeapSort)->Apply(everyShape);
BENCHMARK(values_std)->Apply(everyShape);
BENCHMARK(records_MultipleSort)->Apply(everyShape);
BENCHMARK(records_std)->Apply(everyShape);
}
