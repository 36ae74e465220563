#include "kernel/hiddenlines/ZelConnectivityMatrix.h"

#include <algorithm>

void ZelConnectivityMatrix::AddCell(int i, int j, ZelVisHLRTesselEdge* edge)
{
    if (edge && std::min(i, j) >= 0 && size_t(std::max(i, j)) < m_rows.size())
        m_rows[size_t(std::min(i, j))].emplace_back(std::max(i, j), edge);
}

ZelVisHLRTesselEdge* ZelConnectivityMatrix::IsInMatrix(int i, int j) const
{
    if (std::min(i, j) < 0 || size_t(std::max(i, j)) >= m_rows.size()) return nullptr;
    for (const auto& [column, edge] : m_rows[size_t(std::min(i, j))])
        if (column == std::max(i, j)) return edge;
    return nullptr;
}
