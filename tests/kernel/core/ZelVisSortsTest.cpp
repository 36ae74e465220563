/*
 * Tests the sorts, the merging of near-equal neighbours and the searches, which work together on
 * flat arrays or arrays of pointers to records. Sorting can also fill an index with the new place
 * of each original element, and the strip functions then turn those places into places among the
 * merged groups. The searches expect data that are already sorted. Shapes that are hard for quick
 * sorts, NaNs and contradictory comparisons are included, because the sorts must finish and lose
 * nothing even then.
 */
#include "kernel/core/ZelVisSorts.h"
#include "kernel/core/ZelVisStrips.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <functional>
#include <limits>
#include <numeric>
#include <random>
#include <vector>

namespace {
using Ints = std::vector<int>;
const float NaN = std::numeric_limits<float>::quiet_NaN();

// Data that bring quick sorts to their knees, and data that don't.
std::vector<Ints> shapes(int count)
{
    std::mt19937 random(13);
    std::vector<Ints> all(6, Ints(count));
    for (int i = 0; i < count; ++i) {
        all[0][i] = i;
        all[1][i] = count - i;
        all[2][i] = 7;
        all[3][i] = int(random());
        all[4][i] = int(random() % 10);
        all[5][i] = std::min(i, count - i); // up and down again
    }
    return all;
}

// Points at the first element of each record. The pointers lead into the vector, so it mustn't be
// resized while they are in use.
template<class T> std::vector<T*> pointersTo(std::vector<T>& values, int width)
{
    std::vector<T*> pointers;
    for (size_t i = 0; i < values.size(); i += width) pointers.push_back(&values[i]);
    return pointers;
}

TEST(ZelVisSorts, EveryLayoutSortsEveryShapeAndRanksIt)
{
    for (const int count : {0, 1, 2, 49, 50, 3000}) {
        for (const Ints& values : shapes(count)) {
            Ints expected = values, index(count);
            std::sort(expected.begin(), expected.end());
            // After the sort index[i] must be the new place of element i. Looking the values up
            // isn't enough, as equal values could share a place, so the index is then sorted and
            // has to be exactly 0 to count - 1.
            const auto check = [&](const char* name, const std::function<void(Ints&)>& sort) {
                Ints sorted = values;
                std::fill(index.begin(), index.end(), -1);
                sort(sorted);
                ASSERT_EQ(sorted, expected) << name << " of " << count;
                for (int i = 0; i < count; ++i) ASSERT_EQ(sorted[index[i]], values[i]) << name << " of " << count;
                std::sort(index.begin(), index.end());
                for (int i = 0; i < count; ++i) ASSERT_EQ(index[i], i) << name << " of " << count;
            };
            // Adapts a sort of pointers to check: the records stay where they are, the pointers
            // are sorted, and the values are read back through them. The function pointer is
            // captured by value because the parameter is gone when the returned lambda runs.
            const auto byPointers = [&](void (*sort)(int**, int, int, int*)) {
                return [&, sort](Ints& data) {
                    Ints records = data;
                    std::vector<int*> pointers = pointersTo(records, 1);
                    sort(pointers.data(), 1, count, index.data());
                    std::transform(pointers.begin(), pointers.end(), data.begin(), [](int* p) { return *p; });
                };
            };
            check("SingleSort", [&](Ints& data) { SingleSort(data.data(), count, index.data()); });
            check("MultipleSort", [&](Ints& data) { MultipleSort(data.data(), 1, count, index.data()); });
            check("MultipleSortOpt", byPointers(MultipleSortOpt<int>));
            check("ZelVisHeapSort", [&](Ints& data) { ZelVisHeapSort(data.data(), count, index.data(), 0); });
            check("ZelVisHeapSortM", [&](Ints& data) { ZelVisHeapSortM(data.data(), 1, count, index.data(), 0); });
            check("ZelVisHeapSortMOpt", byPointers([](int** records, int width, int n, int* ranks) {
                      ZelVisHeapSortMOpt(records, width, n, ranks, 0);
                  }));
            check("ZelVisInsertionSortMOpt", byPointers([](int** records, int width, int n, int* ranks) {
                      ZelVisInsertionSortMOpt(records, width, n, ranks, 0);
                  }));
            // This sort answers the other way round: order[i] is the original number of the record
            // now at i. The loop inverts that into ranks.
            check("ZelVisIntroSortMOpt", byPointers([](int** records, int width, int n, int* ranks) {
                      Ints order(n);
                      ZelVisIntroSortMOpt(records, width, n, order.data(), 0);
                      for (int i = 0; i < n; ++i) ranks[order[i]] = i;
                  }));
            // The quick sort rearranges the numbers it finds in order, so they have to be filled
            // in first. With count 0 the range runs from 0 to -1 and is empty.
            check("MQuickSortOpt without a budget", byPointers([](int** records, int width, int n, int* ranks) {
                      Ints order(n);
                      std::iota(order.begin(), order.end(), 0);
                      MQuickSortOpt(records, 0, width, 0, n - 1, order.data(), 0);
                      for (int i = 0; i < n; ++i) ranks[order[i]] = i;
                  }));
        }
    }
}

TEST(ZelVisSorts, AMillionRecordsOfAnyShapeTakeNoTime)
{
    // A sort that turned quadratic on one of the shapes would need around 1e12 steps and be
    // noticed at once. The null pointer says that no index is wanted.
    constexpr int count = 1000000;
    for (const Ints& shape : shapes(count)) {
        std::vector<float> values(shape.begin(), shape.end());
        SingleSort(values.data(), count, nullptr);
        ASSERT_TRUE(std::is_sorted(values.begin(), values.end()));
    }
}

TEST(ZelVisSorts, LaterKeysDecideAmongEqualOnes)
{
    // The count is in elements, so 6 means three records of two. The record (2, 9) moves from
    // places 0 and 1 to 4 and 5. The index has one entry too many, whose -1 shows that nothing is
    // written past the end.
    Ints flat{2, 9, 1, 5, 2, 3}, index(7, -1);
    MultipleSort(flat.data(), 2, 6, index.data());
    EXPECT_EQ(flat, (Ints{1, 5, 2, 3, 2, 9}));
    EXPECT_EQ(index, (Ints{4, 5, 0, 1, 2, 3, -1}));

    Ints broken{2, 9, 1, 5, 0}; // the last record isn't whole
    // Two whole records are sorted and the single 0 at the end stays put. Its index entry is its
    // own place 4; the 3 after it is left from the call before.
    MultipleSort(broken.data(), 2, 5, index.data());
    EXPECT_EQ(broken, (Ints{1, 5, 2, 9, 0}));
    EXPECT_EQ(index, (Ints{2, 3, 0, 1, 4, 3, -1}));

    std::mt19937 random(17);
    std::vector<std::array<float, 3>> records(5000);
    // Just 12 different values for each key make ties frequent, so the second and third keys often
    // decide.
    for (auto& record : records)
        for (float& key : record) key = float(random() % 12);
    auto expected = records, heap = records;
    std::sort(expected.begin(), expected.end());
    MultipleSort(records[0].data(), 3, 15000, nullptr);
    EXPECT_EQ(records, expected);
    // Unlike MultipleSort, which gets 15000 elements, this one counts records.
    ZelVisHeapSortM(heap[0].data(), 3, 5000, nullptr, 0);
    EXPECT_EQ(heap, expected);
}

TEST(ZelVisSorts, NaNsComeLastAndSpoilNothing)
{
    std::mt19937 random(19);
    std::vector<float> values(2000);
    for (float& value : values) value = random() % 3 ? float(random() % 1000) : NaN;
    SingleSort(values.data(), 2000, nullptr);
    // NaN is the one value that differs from itself. Everything before the first one must be in
    // order and everything from there on must be NaN.
    const auto firstNaN = std::find_if(values.begin(), values.end(), [](float x) { return x != x; });
    EXPECT_TRUE(std::is_sorted(values.begin(), firstNaN));
    EXPECT_TRUE(std::all_of(firstNaN, values.end(), [](float x) { return x != x; }));

    float nan = NaN, one = 1, nanRecord[] = {1, NaN}, record[] = {1, 2};
    EXPECT_EQ(DefaultComparison(nan, one), 0);
    // A NaN among the keys gives 1 both ways round, so this answer says nothing about which record
    // comes first.
    EXPECT_EQ(DefaultComparisonM(nanRecord, record, 2), 1);
    EXPECT_EQ(DefaultComparisonM(record, nanRecord, 2), 1);
}

TEST(ZelVisSorts, AFlagMakesTheIndexCarryWhatTheCallerPutThere)
{
    // Sorts 3, 1, 2 with a given index and returns what has become of it. The last argument of the
    // sorts decides whether they number the records themselves, with 0, or start from the caller's
    // entries, with 1.
    const auto indexAfter = [](Ints index, const std::function<void(int*, int**, int*)>& sort) {
        Ints values{3, 1, 2};
        std::vector<int*> pointers = pointersTo(values, 1);
        sort(values.data(), pointers.data(), index.data());
        return index;
    };
    EXPECT_EQ(indexAfter({1, 2, 0}, [](int* v, int**, int* i) { ZelVisHeapSort(v, 3, i, 1); }), (Ints{1, 2, 0}));
    // The answer is by record: 3 ends in the third place and gets the third entry, 30; 1 gets 10
    // and 2 gets 20.
    EXPECT_EQ(indexAfter({10, 20, 30}, [](int*, int** p, int* i) { ZelVisHeapSortMOpt(p, 1, 3, i, 1); }),
              (Ints{30, 10, 20}));
    // Here the entries travel with their records: 1, 2, 3 had 20, 30, 10.
    EXPECT_EQ(indexAfter({10, 20, 30}, [](int*, int** p, int* i) { ZelVisIntroSortMOpt(p, 1, 3, i, 1); }),
              (Ints{20, 30, 10}));
    EXPECT_EQ(indexAfter({9, 9, 9}, [](int*, int** p, int* i) { ZelVisIntroSortMOpt(p, 1, 3, i, 0); }),
              (Ints{1, 2, 0}));
}

TEST(ZelVisSorts, SurviveAComparisonThatContradictsItself)
{
    Ints values = shapes(5000)[3];
    std::vector<int*> pointers = pointersTo(values, 1);
    // A comparison that gives one answer to everything defines no order. The sorts still have to
    // end and stay within the array.
    for (const int answer : {-1, 1}) {
        const auto same = answer < 0 ? [](int*, int*, int) { return -1; } : [](int*, int*, int) { return 1; };
        ZelVisIntroSortMOpt(pointers.data(), 1, 5000, same, nullptr, 0);
        ZelVisHeapSortMOpt(pointers.data(), 1, 5000, same, nullptr, 0);
    }
    // The values lie one after the other in memory, so sorting by address must restore the
    // original list of pointers.
    std::sort(pointers.begin(), pointers.end());
    EXPECT_EQ(pointers, pointersTo(values, 1)); // none lost, none twice
}

TEST(ZelVisSorts, PointersCompareAsAddresses)
{
    // As a signed number the largest address would be -1 and come first; it has to come last.
    std::vector<void*> values{reinterpret_cast<void*>(UINTPTR_MAX), nullptr, &values};
    ZelVisHeapSort(values.data(), 3, nullptr, 0);
    EXPECT_EQ(values, (std::vector<void*>{nullptr, &values, reinterpret_cast<void*>(UINTPTR_MAX)}));

    int a[] = {2}, b[] = {3}, c[] = {1}, *records[] = {a, b, c};
    // The answer is the number of the middle record and not its position among the arguments: 2
    // lies between 1 and 3, so it is 0 in any order.
    EXPECT_EQ(MedianOf3MOpt(records, 1, 0, 1, 2, DefaultComparisonM), 0);
    EXPECT_EQ(MedianOf3MOpt(records, 1, 2, 1, 0, DefaultComparisonM), 0);
    EXPECT_EQ(MedianOf3MOpt(records, 1, 1, 2, 0, DefaultComparisonM), 0);
}

TEST(ZelVisStrips, MergeNeighboursAndTurnTheRanksToThem)
{
    std::vector<float> values{1, 1.05f, 1.1f, 2}, same = values;
    Ints index{0, 1, 2, 3};
    int count = 4;
    // Neighbours are compared with each other: 1, 1.05 and 1.1 are 0.05 apart and merge, although
    // the ends differ by 0.1. The first value stays, count shrinks, and the ranks become group
    // numbers.
    SingleStrip(values.data(), &count, index.data(), 0.06f); // the run chains
    EXPECT_EQ(count, 2);
    EXPECT_EQ(values[1], 2);
    EXPECT_EQ(index, (Ints{0, 0, 0, 1}));

    std::vector<float*> pointers = pointersTo(same, 1);
    index = {3, 1, 2, 0};
    count = 4;
    // Here 1.1 is 0.1 from the group's first value and starts a group of its own. Rank 3 then
    // becomes 2, ranks 1 and 0 become 0, and rank 2 becomes 1.
    MultipleStripOpt(pointers.data(), 1, &count, index.data(), 0.06f); // measured from the first of each group
    EXPECT_EQ(count, 3);
    EXPECT_EQ(*pointers[1], 1.1f);
    EXPECT_EQ(index, (Ints{2, 0, 1, 0}));

    std::vector<float> records{1, 1, 1, 1.0005f, 3, 0, 3, NaN};
    index = {0, 1, 2, 3, 6, 7, 4, 5};
    count = 8;
    // Records merge if all their keys are near, and the NaN doesn't keep the last two apart. Count
    // and index are in elements, so 4 means two records are left.
    MultipleStrip(records.data(), 2, &count, index.data(), 0.001f);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(records[2], 3);
    EXPECT_EQ(index, (Ints{0, 1, 0, 1, 2, 3, 2, 3}));

    // The difference of these two doesn't fit an int. Wrapped round it would be -1 and pass for
    // near.
    Ints extremes{INT32_MIN, INT32_MAX};
    count = 2;
    SingleStrip(extremes.data(), &count, nullptr, 5);
    EXPECT_EQ(count, 2);
    SingleStrip(extremes.data(), &count, nullptr, -1);
    EXPECT_EQ(count, 2);
}

TEST(ZelVisStrips, SearchesAnswerAPlaceOrNone)
{
    int values[] = {1, 3, 5, 7};
    // The tolerance is inclusive: 6 is exactly 1 from both 5 and 7, and the lower place is given.
    // A negative tolerance finds nothing, not even an equal value.
    const int cases[][3] = {{5, 0, 2},  {1, 0, 0},  {7, 0, 3}, {8, 0, -1},
                            {0, 0, -1}, {6, 0, -1}, {6, 1, 2}, {5, -1, -1}};
    for (const auto& [value, tolerance, place] : cases) EXPECT_EQ(SingleSearch(values, 4, value, tolerance), place);

    int records[] = {1, 5, 2, 3, 2, 9, 2}, last[] = {2, 9}, middle[] = {2, 3}, none[] = {0, 0}, beyond[] = {3, 0};
    // The answer is a place in the flat array, so the third record is 4. The seventh element
    // belongs to no whole record and is passed over.
    EXPECT_EQ(MultipleSearch(records, 2, 7, last, 0), 4);
    EXPECT_EQ(MultipleSearch(records, 2, 7, middle, 0), 2);
    EXPECT_EQ(MultipleSearch(records, 2, 7, none, 0), -1);
    EXPECT_EQ(MultipleSearch(records, 2, 7, beyond, 0), -1);

    // The first keys all count as equal within the tolerance, while the second keys 5, 0, 3 aren't
    // in order. The search therefore has to look at each of these records and can't rely on
    // halving the range by the second key.
    float points[] = {0.9999f, 5, 1, 0, 1.0001f, 3}, near[][2] = {{1, 5}, {1, 0}, {1, 3}, {1, 4}, {2, 3}};
    const int places[] = {0, 2, 4, -1, -1};
    for (int i = 0; i < 5; ++i) EXPECT_EQ(MultipleSearch(points, 2, 6, near[i], 0.001f), places[i]) << i;
}
}
