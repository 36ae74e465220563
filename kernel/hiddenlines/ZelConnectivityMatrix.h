#pragma once

#include <cstddef>
#include <utility>
#include <vector>

class ZelVisHLRTesselEdge;

// The tessel edges between the vertices of a rep, found by their two ends in any order.
class ZelConnectivityMatrix {
public:
    explicit ZelConnectivityMatrix(int size) : m_rows(size_t(size > 0 ? size : 0)) {}
    virtual ~ZelConnectivityMatrix() = default;
    void AddCell(int i, int j, ZelVisHLRTesselEdge* edge); // nothing for null, or for a vertex that isn't there
    ZelVisHLRTesselEdge* IsInMatrix(int i, int j) const;   // the first that was added; null: none

private:
    std::vector<std::vector<std::pair<int, ZelVisHLRTesselEdge*>>> m_rows; // by the smaller end
};
