// Fewer, larger triangles in place of many that share edges.
#pragma once

#include "kernel/clipping/ZelVisCountedLists.h"

#include <cmath>
#include <map>
#include <unordered_map>
#include <unordered_set>
#include <vector>

// All of one plane and one kind. The list holds a reference on each, before and after. `polygon` is the one that grows
// from such triangles, `areaOf` measures one.
template<class Polygon, class T, class Area>
void ZelVisMergeTriangles(list<T>& triangles, Polygon& polygon, Area areaOf)
{
    using Vertex = typename Polygon::Vertex;
    std::unordered_map<Vertex*, std::vector<int>> trianglesAt;
    for (int i = 0; i < triangles.Count(); ++i)
        for (int k = 0; k < 3; ++k) trianglesAt[triangles[i]->GetVertex(k)].push_back(i);

    list<T> result;
    std::vector<char> isMerged(triangles.Count());
    for (int seed = 0; seed < triangles.Count(); ++seed) {
        if (isMerged[seed]) continue;
        std::vector<int> merged;
        std::vector<Vertex*> frontier;
        std::unordered_set<Vertex*> reached;
        double area = 0;
        const auto merge = [&](int i) {
            int added = 0;
            polygon.AddTriangle(triangles[i], added);
            if (!added) return false;
            isMerged[i] = 1;
            merged.push_back(i);
            area += areaOf(*triangles[i]);
            for (int k = 0; k < 3; ++k)
                if (reached.insert(triangles[i]->GetVertex(k)).second) frontier.push_back(triangles[i]->GetVertex(k));
            return true;
        };

        // The patch grows around one corner after the other. What it has closed in is dropped at once, which keeps the
        // outline short.
        polygon.Init();
        if (!merge(seed)) merged.push_back(seed);
        for (size_t k = 0; k < frontier.size(); ++k) {
            const auto& candidates = trianglesAt[frontier[k]];
            for (size_t c = 0; c < candidates.size();) c = !isMerged[candidates[c]] && merge(candidates[c]) ? 0 : c + 1;
            polygon.RemoveContainedPoints();
            polygon.RemoveSimilarPoints();
        }

        // An outline that can't be cut up fully, for its holes or for rounding, leaves the patch as it was.
        list<T> larger;
        polygon.Triangulate(larger);
        double newArea = 0;
        for (int i = 0; i < larger.Count(); ++i) newArea += areaOf(*larger[i]);
        const double areaBand = 1e-6; // of the whole
        if (!larger.Count() || std::abs(newArea - area) > areaBand * area) {
            larger.Empty();
            for (int i : merged) larger.Append(triangles[i]);
        }
        ZelVisShareAll(larger);
        for (int i = 0; i < larger.Count(); ++i) result.Append(larger[i]);
    }
    polygon.Init();
    ZelVisReleaseAll(triangles);
    triangles = result;
}

// The same for each of several kinds, in the order of their first triangles. A kind has one key and the same sections.
template<class T, class Key, class Merge> void ZelVisMergeByKind(list<T>& triangles, Key keyOf, Merge merge)
{
    std::map<std::vector<int>, size_t> places;
    std::vector<list<T>> kinds;
    for (int i = 0; i < triangles.Count(); ++i) {
        if (!triangles[i]) continue;
        const auto [entry, isNew] = places.try_emplace(keyOf(*triangles[i]), kinds.size());
        if (isNew) kinds.emplace_back();
        kinds[entry->second].Append(triangles[i]);
    }
    triangles.Empty();
    for (auto& kind : kinds) {
        T* const first = kind[0];
        first->AddRef();
        merge(kind);
        for (int i = 0; i < kind.Count(); ++i) {
            kind[i]->SetGeomAndSectionNum(first);
            triangles.Append(kind[i]);
        }
        first->Release();
    }
}
