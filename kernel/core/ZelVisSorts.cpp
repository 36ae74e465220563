/*
 * Sorts single values, records laid end to end and arrays of pointers to records with one set of
 * algorithms. FlatRecords and PointedRecords hide the layout: they give record i and exchange two
 * records together with their labels. The public functions pick a view and a comparison, of which
 * only the sign matters, and run a heap, insertion or quick sort. Where an index is wanted, labels
 * travel with the records, and sortAndRank or sortAndChoose turns them into the caller's index;
 * the quick sorts that take an index directly and the intro sorts leave the moved labels in it.
 */
#include "kernel/core/ZelVisSorts.h"

#include "platform/framework/ZelTrace.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <numeric>

namespace {
// Two ways in which records lie in memory. The algorithms below see record i and exchange two of them with their
// labels.
template<class T, class Width> struct FlatRecords {
    T* values;
    // Either an int or the type One, whose value is known at compile time, so single values pay
    // nothing for the general layout.
    Width width;
    // One label for each element, not for each record: exchanging records of width 3 moves three
    // labels. Null when nobody asks for an index.
    int* labels;

    T* operator[](int i) const { return values + ptrdiff_t(i) * width; }
    FlatRecords From(int first) const
    {
        return {(*this)[first], width, labels ? labels + ptrdiff_t(first) * width : nullptr};
    }
    void Exchange(int i, int j) const
    {
        // The ranges given to swap_ranges must not overlap, and a record overlaps itself.
        if (i == j) return;
        std::swap_ranges((*this)[i], (*this)[i] + width, (*this)[j]);
        if (labels)
            std::swap_ranges(labels + ptrdiff_t(i) * width, labels + ptrdiff_t(i + 1) * width,
                             labels + ptrdiff_t(j) * width);
    }
};
using One = std::integral_constant<int, 1>;
template<class T> FlatRecords<T, One> asValues(T* values, int* labels) { return {values, {}, labels}; }
template<class T> FlatRecords<T, int> asRecords(T* values, int width, int* labels) { return {values, width, labels}; }

template<class T> struct PointedRecords {
    // Only the pointers move, the records stay where they are. There is one label for each
    // pointer, whatever the width.
    T** records;
    int* labels;

    T* operator[](int i) const { return records[i]; }
    PointedRecords From(int first) const { return {records + first, labels ? labels + first : nullptr}; }
    void Exchange(int i, int j) const
    {
        std::swap(records[i], records[j]);
        if (labels) std::swap(labels[i], labels[j]);
    }
};

template<class Records, class Compare> void siftDown(const Records& heap, const Compare& compare, int count, int k)
{
    // Places in the heap count from 1, so the children of k are 2k and 2k + 1, and each access
    // subtracts 1. With 5 records and k = 2, records[3] and records[4] are compared with
    // records[1]. Both subtrees below k must already be heaps.
    while (k <= count / 2) {
        int largest = k;
        if (compare(heap[2 * k - 1], heap[k - 1]) > 0) largest = 2 * k;
        // The last parent may have one child only: with 4 records, place 2 has no second child.
        if (2 * k < count && compare(heap[2 * k], heap[largest - 1]) > 0) largest = 2 * k + 1;
        if (largest == k) return;
        heap.Exchange(k - 1, largest - 1);
        k = largest;
    }
}

template<class Records, class Compare> void makeHeap(const Records& records, const Compare& compare, int count)
{
    // Places above count / 2 have no children. Going backwards makes sure that both subtrees are
    // heaps before their parent is sifted.
    for (int k = count / 2; k > 0; --k) siftDown(records, compare, count, k);
}

template<class Records, class Compare> void heapSort(const Records& records, const Compare& compare, int count)
{
    makeHeap(records, compare, count);
    // The largest record goes behind the shrinking heap, and the one that came to the top sinks
    // again: 3 1 2 becomes 2 1 3, then 1 2 3. Equal records may change their order.
    for (int last = count - 1; last > 0; --last) {
        records.Exchange(0, last);
        siftDown(records, compare, last, 1);
    }
}

template<class Records, class Compare>
void insertionSort(const Records& records, const Compare& compare, int lo, int hi)
{
    // Only a strictly greater neighbour is passed, so equal records keep their order. With hi
    // below lo nothing happens, which covers an empty range.
    for (int i = lo + 1; i <= hi; ++i)
        for (int j = i; j > lo && compare(records[j - 1], records[j]) > 0; --j) records.Exchange(j - 1, j);
}

template<class Records, class Compare>
int medianOf3(const Records& records, const Compare& compare, int a, int b, int c)
{
    // Returns a place, not a record. For 5, 2, 9 at a, b, c the swap leaves the place of 2 in a
    // and of 5 in b; 5 is not above 9, so the place of 5 is returned.
    if (compare(records[a], records[b]) > 0) std::swap(a, b);
    if (compare(records[a], records[c]) > 0) return a;
    return compare(records[b], records[c]) > 0 ? c : b;
}

// Sorts lo to hi, both included. The budget bounds the partitions along a chain, so that no data takes quadratic time,
// and the scans stop at the ends whatever the comparison answers.
template<class Records, class Compare>
void quickSort(const Records& records, const Compare& compare, int lo, int hi, int budget)
{
    // Ranges of 16 records or fewer go to the insertion sort below.
    while (hi - lo >= 16) {
        // Heap places count from the first record, hence the view that starts at lo, with its
        // labels moved along.
        if (budget-- <= 0) return heapSort(records.From(lo), compare, hi - lo + 1);

        // Not from the very ends: there lies what the last partition exchanged, an extreme in data that were in order.
        records.Exchange(lo, medianOf3(records, compare, lo + 1, lo + (hi - lo) / 2, hi - 1));
        int i = lo, j = hi + 1;
        for (;;) {
            // Both scans also stop at records equal to the pivot, which lies at lo. This splits
            // equal data evenly: 17 equal records leave parts of 8 and 8 instead of 0 and 16.
            while (++i < hi && compare(records[i], records[lo]) < 0) {}
            while (--j > lo && compare(records[j], records[lo]) > 0) {}
            if (i >= j) break;
            records.Exchange(i, j);
        }
        // The scan from above ended on a record not greater than the pivot, so this exchange puts
        // the pivot in its final place, and neither part includes it.
        records.Exchange(lo, j);

        // The smaller part by recursion, the larger one by the loop: the stack stays flat.
        if (j - lo < hi - j) {
            quickSort(records, compare, lo, j - 1, budget);
            lo = j + 1;
        } else {
            quickSort(records, compare, j + 1, hi, budget);
            hi = j - 1;
        }
    }
    insertionSort(records, compare, lo, hi);
}

// Twice the number of binary digits: 1000 records allow 20 partitions along a chain before the
// heap sort takes over. A negative count is treated as 0.
int usualBudget(int count) { return 2 * std::bit_width(unsigned(std::max(count, 0))); }

// Direct comparison of the keys from `key` on. NaNs come last, which keeps everything else in order.
template<class T> bool isBelow(T a, T b)
{
    if constexpr (std::is_floating_point_v<T>)
        return a < b || (b != b && a == a);
    else
        return a < b;
}
template<class T> auto byKeys(int key, int width)
{
    return [key, width](const T* a, const T* b) {
        // The first differing key decides and keys before the start are ignored: from key 1, 9 2 5
        // comes before 1 2 7, because 2 equals 2 and 5 is below 7.
        for (int k = key; k < width; ++k) {
            if (isBelow(a[k], b[k])) return -1;
            if (isBelow(b[k], a[k])) return 1;
        }
        return 0;
    };
}
template<class T> int byValue(const T* a, const T* b) { return isBelow(*a, *b) ? -1 : isBelow(*b, *a); }

// Runs a sort whose labels start as 0, 1, 2… or as given, and hands them over afterwards.
template<class Sort, class Use> void sortWithLabels(int count, const int* given, const Sort& sort, const Use& use)
{
    if (count < 1) return;
    // A separate buffer is needed because the index is both the source of the labels and the place
    // where the results are written.
    const std::unique_ptr<int[]> labels(new (std::nothrow) int[count]);
    // Neither the sort nor the use of its labels runs then, so data and index still agree.
    if (!labels) return ZelSysLogAbend("No memory to sort with an index: the data stay as they are");
    if (given)
        std::copy_n(given, count, labels.get());
    else
        std::iota(labels.get(), labels.get() + count, 0);
    sort(labels.get());
    use(labels.get());
}

// Fills the index with ranks; without memory they say that nothing moved.
template<class Sort> void sortAndRank(int count, int* index, bool hasLabels, const Sort& sort)
{
    if (!index) return sort(nullptr);
    // Written before the buffer is requested, so that a failure leaves ranks that fit the unmoved
    // data. With hasLabels the given entries serve as places below, so they must be a permutation
    // of 0 to count - 1.
    if (!hasLabels) std::iota(index, index + std::max(count, 0), 0);
    sortWithLabels(count, index, sort, [&](const int* labels) {
        // Inverts the labels: 30 10 20 sorts with labels 1 2 0, and the index becomes 2 0 1, which
        // says that the first value went to place 2.
        for (int place = 0; place < count; ++place) index[labels[place]] = place;
    });
}

// As above, but a flag makes the ranks choose among the supplied entries.
template<class Sort> void sortAndChoose(int count, int* index, int flag, const Sort& sort)
{
    if (!index || !flag) return sortAndRank(count, index, false, sort);
    // The outer call sorts nothing; it only copies the supplied entries, since the index that
    // holds them is overwritten inside.
    sortWithLabels(
        count, index, [](int*) {},
        [&](const int* supplied) {
            sortWithLabels(count, nullptr, sort, [&](const int* labels) {
                // Each record gets the supplied entry at its rank: for keys 30 10 20 and entries 7
                // 8 9 the index becomes 9 7 8.
                for (int place = 0; place < count; ++place) index[labels[place]] = supplied[place];
            });
        });
}

template<class T> auto withWidth(ZelVisRecordComparison<T> compare, int width)
{
    return [compare, width](T* a, T* b) { return compare(a, b, width); };
}
template<class T> auto onValues(ZelVisComparison<T> compare)
{
    return [compare](T* a, T* b) { return compare(*a, *b); };
}
}

template<class T> int DefaultComparison(T& a, T& b) { return a < b ? -1 : a > b; }

template<class T> int DefaultComparisonM(T* a, T* b, int width)
{
    for (int k = 0; k < width; ++k)
        if (!(a[k] == b[k])) return a[k] < b[k] ? -1 : 1;
    return 0;
}

template<class T> void SingleSort(T* values, int count, int* index)
{
    if (!values) return;
    sortAndRank(count, index, false, [&](int* labels) { SQuickSort(values, 0, count - 1, labels); });
}

template<class T> void MultipleSort(T* values, int width, int total, int* index)
{
    if (!values || width < 1) return;
    // The total counts values, not records. With 10 values of width 3 the first 9 are sorted as
    // three records, and the last one stays in place with its own position as rank.
    const int whole = total - total % width;
    sortAndRank(total, index, false, [&](int* labels) { MQuickSort(values, 0, width, 0, whole - 1, labels); });
}

template<class T> void MultipleSortOpt(T** records, int width, int count, int* index)
{
    if (!records) return;
    sortAndRank(count, index, false, [&](int* labels) {
        quickSort(PointedRecords<T>{records, labels}, byKeys<T>(0, width), 0, count - 1, usualBudget(count));
    });
}

template<class T> void SQuickSort(T* values, int lo, int hi, int* index)
{
    // Both bounds are included. The index is exchanged along with the values and stays as labels;
    // SingleSort is what turns them into ranks.
    quickSort(asValues(values, index), byValue<T>, lo, hi, usualBudget(hi - lo));
}

template<class T> void MQuickSort(T* values, int key, int width, int lo, int hi, int* index)
{
    if (width < 1 || lo >= hi) return;
    // The bounds are places of elements: lo must be the start of a record, and hi may be anywhere
    // in the last one. From 0 to 8 with width 3 gives records 0 to 2.
    const int last = (hi - lo) / width;
    quickSort(asRecords(values + lo, width, index ? index + lo : nullptr), byKeys<T>(key, width), 0, last,
              usualBudget(last));
}

template<class T> void MQuickSortOpt(T** records, int key, int width, int lo, int hi, int* index, int budget)
{
    // The caller supplies the budget here: with 0, a range of more than 16 records goes straight
    // to the heap sort.
    if (records && index) quickSort(PointedRecords<T>{records, index}, byKeys<T>(key, width), lo, hi, budget);
}

template<class T> void ZelVisHeapSort(T* values, int count, ZelVisComparison<T> compare, int* index, int flag)
{
    if (!values) return;
    // With a flag the index must already hold a permutation of places, since its entries become
    // the starting labels.
    sortAndRank(count, index, flag,
                [&](int* labels) { heapSort(asValues(values, labels), onValues<T>(compare), count); });
}

template<class T>
void ZelVisHeapSortM(T* values, int width, int count, ZelVisRecordComparison<T> compare, int* index, int flag)
{
    if (!values || width < 1) return;
    // The index has an entry for each element, so 4 records of width 3 need 12.
    sortAndRank(int(int64_t(count) * width), index, flag,
                [&](int* labels) { heapSort(asRecords(values, width, labels), withWidth<T>(compare, width), count); });
}

template<class T>
void ZelVisHeapSortMOpt(T** records, int width, int count, ZelVisRecordComparison<T> compare, int* index, int flag)
{
    // Short arrays go to the insertion sort, which keeps the order of equal records; from 50 on
    // the heap sort does not, so callers cannot count on that order.
    if (count < 50) return ZelVisInsertionSortMOpt(records, width, count, compare, index, flag);
    if (!records) return;
    sortAndChoose(count, index, flag, [&](int* labels) {
        heapSort(PointedRecords<T>{records, labels}, withWidth<T>(compare, width), count);
    });
}

template<class T>
void ZelVisInsertionSortMOpt(T** records, int width, int count, ZelVisRecordComparison<T> compare, int* index, int flag)
{
    if (!records) return;
    sortAndChoose(count, index, flag, [&](int* labels) {
        insertionSort(PointedRecords<T>{records, labels}, withWidth<T>(compare, width), 0, count - 1);
    });
}

template<class T>
void ZelVisIntroSortMOpt(T** records, int width, int count, ZelVisRecordComparison<T> compare, int* index, int flag)
{
    if (!records) return;
    // No ranks are made here: the index ends as the moved labels. Keys 30 10 20 give 1 2 0, where
    // ZelVisHeapSortMOpt gives 2 0 1. With a flag the supplied entries travel instead, so 7 8 9
    // becomes 8 9 7.
    if (index && !flag) std::iota(index, index + std::max(count, 0), 0);
    ZelVisIntroSortMOptImpl(records, width, count, usualBudget(count), compare, index);
}

template<class T> void ZelVisIntroSortMOptImpl(T** records, int width, int count, int depth,
                                               ZelVisRecordComparison<T> compare, int* index)
{
    if (!records || width == 0 || !compare) return;
    // The depth is the budget of partitions, and labels are moved directly in the index, so this
    // needs no buffer.
    quickSort(PointedRecords<T>{records, index}, withWidth<T>(compare, width), 0, count - 1, depth);
}

template<class T> int MedianOf3MOpt(T** records, int width, int a, int b, int c, ZelVisRecordComparison<T> compare)
{
    return medianOf3(PointedRecords<T>{records, nullptr}, withWidth<T>(compare, width), a, b, c);
}

template<class T> void ZelVisHeapSort(T* values, int count, int* index, int flag)
{
    ZelVisHeapSort(values, count, DefaultComparison<T>, index, flag);
}
template<class T> void ZelVisHeapSortM(T* values, int width, int count, int* index, int flag)
{
    ZelVisHeapSortM(values, width, count, DefaultComparisonM<T>, index, flag);
}
template<class T> void ZelVisHeapSortMOpt(T** records, int width, int count, int* index, int flag)
{
    ZelVisHeapSortMOpt(records, width, count, DefaultComparisonM<T>, index, flag);
}
template<class T> void ZelVisInsertionSortMOpt(T** records, int width, int count, int* index, int flag)
{
    ZelVisInsertionSortMOpt(records, width, count, DefaultComparisonM<T>, index, flag);
}
template<class T> void ZelVisIntroSortMOpt(T** records, int width, int count, int* index, int flag)
{
    ZelVisIntroSortMOpt(records, width, count, DefaultComparisonM<T>, index, flag);
}

template<class T> void MakeHeap(T* values, int count, ZelVisComparison<T> compare, int* labels)
{
    makeHeap(asValues(values, labels), onValues<T>(compare), count);
}
template<class T> void UpdateHeap(T* values, int count, int k, ZelVisComparison<T> compare, int* labels)
{
    // As in siftDown, k counts from 1 and the subtrees below it must already be heaps.
    siftDown(asValues(values, labels), onValues<T>(compare), count, k);
}
// Places count from 1 as in the heap functions, and no labels move along.
template<class T> void Swap(T* values, int i, int j) { std::swap(values[i - 1], values[j - 1]); }
template<class T> void MakeHeapM(T* values, int width, int count, ZelVisRecordComparison<T> compare, int* labels)
{
    makeHeap(asRecords(values, width, labels), withWidth<T>(compare, width), count);
}
template<class T>
void UpdateHeapM(T* values, int width, int count, int k, ZelVisRecordComparison<T> compare, int* labels)
{
    siftDown(asRecords(values, width, labels), withWidth<T>(compare, width), count, k);
}
template<class T> void MakeHeapMOpt(T** records, int width, int count, ZelVisRecordComparison<T> compare, int* labels)
{
    makeHeap(PointedRecords<T>{records, labels}, withWidth<T>(compare, width), count);
}
template<class T>
void UpdateHeapMOpt(T** records, int width, int count, int k, ZelVisRecordComparison<T> compare, int* labels)
{
    siftDown(PointedRecords<T>{records, labels}, withWidth<T>(compare, width), count, k);
}

// The templates are defined in a source file, so other sources can link only to the types
// instantiated here. A new element type needs a line of its own below, and a new template an entry
// in the macro.
#define ZEL_SORTS_BY_COMPARISON(T)                                                                                     \
    template int DefaultComparison(T&, T&);                                                                            \
    template int DefaultComparisonM(T*, T*, int);                                                                      \
    template void ZelVisHeapSort<T>(T*, int, ZelVisComparison<T>, int*, int);                                          \
    template void ZelVisHeapSort<T>(T*, int, int*, int);                                                               \
    template void ZelVisHeapSortM<T>(T*, int, int, ZelVisRecordComparison<T>, int*, int);                              \
    template void ZelVisHeapSortM<T>(T*, int, int, int*, int);                                                         \
    template void ZelVisHeapSortMOpt<T>(T**, int, int, ZelVisRecordComparison<T>, int*, int);                          \
    template void ZelVisHeapSortMOpt<T>(T**, int, int, int*, int);                                                     \
    template void ZelVisInsertionSortMOpt<T>(T**, int, int, ZelVisRecordComparison<T>, int*, int);                     \
    template void ZelVisInsertionSortMOpt<T>(T**, int, int, int*, int);                                                \
    template void ZelVisIntroSortMOpt<T>(T**, int, int, ZelVisRecordComparison<T>, int*, int);                         \
    template void ZelVisIntroSortMOpt<T>(T**, int, int, int*, int);                                                    \
    template void ZelVisIntroSortMOptImpl<T>(T**, int, int, int, ZelVisRecordComparison<T>, int*);                     \
    template int MedianOf3MOpt<T>(T**, int, int, int, int, ZelVisRecordComparison<T>);                                 \
    template void MakeHeap<T>(T*, int, ZelVisComparison<T>, int*);                                                     \
    template void UpdateHeap<T>(T*, int, int, ZelVisComparison<T>, int*);                                              \
    template void Swap<T>(T*, int, int);                                                                               \
    template void MakeHeapM<T>(T*, int, int, ZelVisRecordComparison<T>, int*);                                         \
    template void UpdateHeapM<T>(T*, int, int, int, ZelVisRecordComparison<T>, int*);                                  \
    template void MakeHeapMOpt<T>(T**, int, int, ZelVisRecordComparison<T>, int*);                                     \
    template void UpdateHeapMOpt<T>(T**, int, int, int, ZelVisRecordComparison<T>, int*);
ZEL_SORTS_BY_COMPARISON(float)
ZEL_SORTS_BY_COMPARISON(int)
ZEL_SORTS_BY_COMPARISON(void*)

#define ZEL_SORTS_BY_KEYS(T)                                                                                           \
    template void SingleSort<T>(T*, int, int*);                                                                        \
    template void MultipleSort<T>(T*, int, int, int*);                                                                 \
    template void MultipleSortOpt<T>(T**, int, int, int*);                                                             \
    template void SQuickSort<T>(T*, int, int, int*);                                                                   \
    template void MQuickSort<T>(T*, int, int, int, int, int*);                                                         \
    template void MQuickSortOpt<T>(T**, int, int, int, int, int*, int);
ZEL_SORTS_BY_KEYS(float)
ZEL_SORTS_BY_KEYS(int)
