// Ascending sorts of values, of flat records and of pointers to records. `width` is the number of keys of a record;
// keys decide in their order. The heap and intro sorts exist for float, int and void*, the quick sorts for float and
// int.
//
// An index array tells where everything went. Unless said otherwise it becomes the rank array: the entry of an initial
// position is the final one, with one entry for each value also in flat records. Without memory for it nothing moves.
#pragma once

#include <type_traits>

// Below 0: a comes first; 0: equivalent; above 0: b comes first.
template<class T> using ZelVisComparison = int (*)(std::type_identity_t<T>& a, std::type_identity_t<T>& b);
template<class T>
using ZelVisRecordComparison = int (*)(std::type_identity_t<T>* a, std::type_identity_t<T>* b, int width);

template<class T> int DefaultComparison(T& a, T& b);             // -1, 0 or 1; 0 for a NaN
template<class T> int DefaultComparisonM(T* a, T* b, int width); // the same by the first key that differs; 1 for a NaN
template<class T> int DefaultComparisonMOpt(T* a, T* b, int width) { return DefaultComparisonM(a, b, width); }
template<class T> int DefaultInsertionSortComparisonMOpt(T* a, T* b, int width)
{
    return DefaultComparisonM(a, b, width);
}
template<class T> int DefaultIntroSortComparisonMOpt(T* a, T* b, int width) { return DefaultComparisonM(a, b, width); }

// The entry points that most callers want. `total` counts values; a last record that isn't whole stays out.
template<class T> void SingleSort(T* values, int count, int* index);
template<class T> void MultipleSort(T* values, int width, int total, int* index);
template<class T> void MultipleSortOpt(T** records, int width, int count, int* index);

// Heap sorts, in constant memory but for the index. With the flag set the index comes filled with labels, a
// permutation, that travel with the values: index[label] becomes the final position.
template<class T> void ZelVisHeapSort(T* values, int count, ZelVisComparison<T> compare, int* index, int flag);
template<class T> void ZelVisHeapSort(T* values, int count, int* index, int flag);
template<class T>
void ZelVisHeapSortM(T* values, int width, int count, ZelVisRecordComparison<T> compare, int* index, int flag);
template<class T> void ZelVisHeapSortM(T* values, int width, int count, int* index, int flag);

// For pointers the flag means something else: an initial position gets the entry that was supplied at the final one.
// Fewer than 50 records go through the insertion sort, which keeps the order of equivalent ones.
template<class T>
void ZelVisHeapSortMOpt(T** records, int width, int count, ZelVisRecordComparison<T> compare, int* index, int flag);
template<class T> void ZelVisHeapSortMOpt(T** records, int width, int count, int* index, int flag);
template<class T> void ZelVisInsertionSortMOpt(T** records, int width, int count, ZelVisRecordComparison<T> compare,
                                               int* index, int flag);
template<class T> void ZelVisInsertionSortMOpt(T** records, int width, int count, int* index, int flag);

// Here the index entries travel with their records. Without the flag they start as 0, 1, 2…: an order array, the
// inverse of the ranks.
template<class T>
void ZelVisIntroSortMOpt(T** records, int width, int count, ZelVisRecordComparison<T> compare, int* index, int flag);
template<class T> void ZelVisIntroSortMOpt(T** records, int width, int count, int* index, int flag);
// `depth` is the number of partitions along a chain before the heap sort takes over.
template<class T> void ZelVisIntroSortMOptImpl(T** records, int width, int count, int depth,
                                               ZelVisRecordComparison<T> compare, int* index);
template<class T>
int MedianOf3MOpt(T** records, int width, int a, int b, int c, ZelVisRecordComparison<T> compare); // one of a, b, c

// Quick sorts from lo to hi, both included, by the keys from `key` on. Index entries travel along. The positions of
// MQuickSort count values: lo begins the first record, hi lies in the last.
template<class T> void SQuickSort(T* values, int lo, int hi, int* index);
template<class T> void MQuickSort(T* values, int key, int width, int lo, int hi, int* index);
template<class T> void MQuickSortOpt(T** records, int key, int width, int lo, int hi, int* index, int budget);

// The heap itself. Positions count from 1, the children of k are 2k and 2k + 1, and no child is above its parent.
template<class T> void MakeHeap(T* values, int count, ZelVisComparison<T> compare, int* labels);
template<class T> void UpdateHeap(T* values, int count, int k, ZelVisComparison<T> compare, int* labels);
template<class T> void Swap(T* values, int i, int j);
template<class T> void MakeHeapM(T* values, int width, int count, ZelVisRecordComparison<T> compare, int* labels);
template<class T>
void UpdateHeapM(T* values, int width, int count, int k, ZelVisRecordComparison<T> compare, int* labels);
template<class T> void MakeHeapMOpt(T** records, int width, int count, ZelVisRecordComparison<T> compare, int* labels);
template<class T>
void UpdateHeapMOpt(T** records, int width, int count, int k, ZelVisRecordComparison<T> compare, int* labels);
