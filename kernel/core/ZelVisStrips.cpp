#include "kernel/core/ZelVisStrips.h"

#include "platform/framework/ZelTrace.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <numeric>
#include <ranges>
#include <type_traits>

namespace {
// Differences of ints need more room than an int.
template<class T> using Difference = std::conditional_t<std::is_integral_v<T>, int64_t, T>;

template<class T> bool isClose(T a, T b, T tolerance)
{
    const Difference<T> difference = Difference<T>(a) - b, most = tolerance;
    return -most <= difference && difference <= most;
}

// In records a NaN parts nothing.
template<class T> bool areClose(const T* a, const T* b, int width, T tolerance)
{
    const Difference<T> most = tolerance;
    for (int k = 0; k < width; ++k) {
        const Difference<T> difference = Difference<T>(a[k]) - b[k];
        if (difference > most || difference < -most) return false;
    }
    return true;
}

// Packs the elements that start a group. isNew(i, kept) compares element i, still in its place, with what came before;
// `kept` is the packed position of the last element that stays. groups[i] receives the group of element i.
template<class IsNew, class Move> int pack(int count, int* groups, const IsNew& isNew, const Move& move)
{
    int kept = 0;
    if (groups) groups[0] = 0;
    for (int i = 1; i < count; ++i) {
        if (isNew(i, kept)) move(i, ++kept);
        if (groups) groups[i] = kept;
    }
    return kept + 1;
}

enum class Probe { Found, Before, After, Nowhere };

template<class Look> int search(int count, const Look& look)
{
    if (count < 1) return -1;
    for (int lo = 0, hi = count, middle = count / 2, previous = -1; middle != previous;) {
        const Probe answer = look(middle);
        if (answer == Probe::Found) return middle;
        if (answer == Probe::Before) hi = middle;
        if (answer == Probe::After) lo = middle;
        previous = middle;
        middle = lo + (hi - lo) / 2;
    }
    return -1;
}

// Among sorted records that agree in their first keys, one whose others are close; -1 when there is none.
template<class T> int findClose(const T* values, int width, int first, int last, const T* wanted, T tolerance, int key)
{
    if (key == width) return first;
    const auto skip = [&](int from, const auto& isBefore) {
        const auto records = std::views::iota(from, last);
        const auto isEarly = [&](int i) { return isBefore(values[ptrdiff_t(i) * width + key]); };
        return from + int(std::ranges::partition_point(records, isEarly) - records.begin());
    };
    const T aim = wanted[key];
    first = skip(first, [&](T value) { return value < aim && !isClose(aim, value, tolerance); });
    while (first < last) {
        const T value = values[ptrdiff_t(first) * width + key];
        if (!areClose(&aim, &value, 1, tolerance)) break;
        const int next = std::max(skip(first, [&](T other) { return other <= value; }), first + 1);
        const int found = findClose(values, width, first, next, wanted, tolerance, key + 1);
        if (found >= 0) return found;
        first = next;
    }
    return -1;
}

std::unique_ptr<int[]> makeGroups(int count)
{
    std::unique_ptr<int[]> groups(new (std::nothrow) int[count]);
    if (!groups) ZelSysLogAbend("No memory to strip with an index: the data stay as they are");
    return groups;
}
}

template<class T> void SingleStrip(T* values, int* count, int* index, T tolerance)
{
    if (!values || !count || *count < 1) return;
    if (*count == 1) {
        if (index) index[0] = 0;
        return;
    }
    const auto groups = index ? makeGroups(*count) : nullptr;
    if (index && !groups) return;

    const int before = *count;
    *count = pack(
        before, groups.get(), [&](int i, int) { return !isClose(values[i], values[i - 1], tolerance); },
        [&](int from, int to) { values[to] = values[from]; });
    if (index) std::for_each_n(index, before, [&](int& place) { place = groups[place]; });
}

template<class T> void MultipleStrip(T* values, int width, int* total, int* index, T tolerance)
{
    if (!values || !total || width < 1 || *total < width) return;
    const int before = *total / width;
    if (before == 1) {
        if (index) std::iota(index, index + width, 0);
        return;
    }
    const auto groups = index ? makeGroups(before) : nullptr;
    if (index && !groups) return;

    const auto record = [&](int i) { return values + ptrdiff_t(i) * width; };
    *total = width * pack(
                         before, groups.get(),
                         [&](int i, int) { return !areClose(record(i), record(i - 1), width, tolerance); },
                         [&](int from, int to) { std::copy_n(record(from), width, record(to)); });
    if (!index) return;
    for (int i = 0; i < before; ++i) {
        int* const places = index + ptrdiff_t(i) * width;
        std::iota(places, places + width, groups[places[0] / width] * width);
    }
}

template<class T> void MultipleStripOpt(T** records, int width, int* count, int* index, T tolerance)
{
    if (!records || !count || *count < 1) return;
    const auto groups = index ? makeGroups(*count) : nullptr;
    if (index && !groups) return;

    const int before = *count;
    *count = pack(
        before, groups.get(), [&](int i, int kept) { return !areClose(records[i], records[kept], width, tolerance); },
        [&](int from, int to) { records[to] = records[from]; });
    if (index) std::for_each_n(index, before, [&](int& place) { place = groups[place]; });
}

template<class T> int SingleSearch(T* values, int count, T value, T tolerance)
{
    if (!values) return -1;
    return search(count, [&](int i) {
        if (isClose(value, values[i], tolerance)) return Probe::Found;
        return value < values[i] ? Probe::Before : Probe::After;
    });
}

template<class T> int MultipleSearch(T* values, int width, int total, T* wanted, T tolerance)
{
    if (!values || width < 1 || total < width) return -1;
    int found = search(total / width, [&](int i) {
        const T* const record = values + ptrdiff_t(i) * width;
        if (areClose<T>(wanted, record, width, tolerance)) return Probe::Found;
        // The tolerance decides the match, the exact keys the way.
        for (int k = 0; k < width; ++k) {
            if (wanted[k] < record[k]) return Probe::Before;
            if (wanted[k] > record[k]) return Probe::After;
        }
        return Probe::Nowhere;
    });
    // A key that is slightly off leads past records that are close.
    if (found < 0) found = findClose<T>(values, width, 0, total / width, wanted, tolerance, 0);
    return found < 0 ? -1 : found * width;
}

#define ZEL_STRIPS(T)                                                                                                  \
    template void SingleStrip<T>(T*, int*, int*, T);                                                                   \
    template void MultipleStrip<T>(T*, int, int*, int*, T);                                                            \
    template void MultipleStripOpt<T>(T**, int, int*, int*, T);                                                        \
    template int SingleSearch<T>(T*, int, T, T);                                                                       \
    template int MultipleSearch<T>(T*, int, int, T*, T);
ZEL_STRIPS(float)
ZEL_STRIPS(int)
