// What follows a sort: near-duplicates out of sorted data, and searches in them. Values are close when they differ by
// the tolerance at most; a negative one makes nothing close. For float and int.
//
// The strips pack what they keep to the front, write the new count and turn the sort's rank array, when given, towards
// the element that stands for each initial one. Without memory for that they strip nothing.
#pragma once

// Each element is measured against its predecessor, so a run of close neighbours goes as a whole, but for its first.
template<class T> void SingleStrip(T* values, int* count, int* index, T tolerance);
template<class T> void MultipleStrip(T* values, int width, int* total, int* index, T tolerance);
// Here each record is measured against the last one kept.
template<class T> void MultipleStripOpt(T** records, int width, int* count, int* index, T tolerance);

// A position with a close value, not always the closest; -1 when none was met.
template<class T> int SingleSearch(T* values, int count, T value, T tolerance);
// The start of a record whose every key is close, or -1.
template<class T> int MultipleSearch(T* values, int width, int total, T* wanted, T tolerance);
