/*
 * Keeps an octree as one array of child masks a level, without links between cells: a child's
 * place follows from counting the mask bits before it. Constructor and readers all hand their
 * levels to SetLevels, and AddLevel checks each against the one above and builds the running
 * counts that GetFirstChild needs. Intersection tests leave the descent to ZelVizVoxelIterator,
 * which relies on those counts. Both stream forms begin with the same head, whose level count
 * steers the reading that follows.
 */
#include "kernel/primitives/ZelVizVoxelGP.h"

#include "kernel/primitives/ZelVizVoxelIterator.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/supports/ZelSupport.h"

#include <algorithm>
#include <bit>
#include <string>

using namespace zel;

namespace {
constexpr size_t BlockSize = 64; // cells
}

// --- The tree ---

ZelVizVoxelGP::ZelVizVoxelGP(const ZelMathPointf& origin, float size, std::vector<VizVoxelLevel> levels)
    : m_origin(origin), m_size(size)
{
    SetLevels(std::move(levels));
}

void ZelVizVoxelGP::SetLevels(std::vector<VizVoxelLevel> levels)
{
    // Levels and counts are emptied together because they share their index, and because AddLevel
    // takes an empty tree as the sign that the next level is the root.
    m_levels.clear();
    m_childCounts.clear();
    for (VizVoxelLevel& level : levels)
        if (!AddLevel(std::move(level))) break;
}

bool ZelVizVoxelGP::AddLevel(VizVoxelLevel level)
{
    // Asking for the first child of the cell after the last one gives the number of all children.
    // A root with mask 5 has two bits set, so the level below must have exactly 2 cells; the root
    // level itself must have 1.
    const size_t cells = m_levels.empty() ? 1 : GetFirstChild(m_levels.size() - 1, m_levels.back().masks.size());
    if (level.masks.size() != cells) return false;
    std::vector<uint32_t>& counts = m_childCounts.emplace_back();
    uint32_t children = 0;
    for (size_t cell = 0; cell < cells; ++cell) {
        if (cell % BlockSize == 0) counts.push_back(children);
        children += uint32_t(std::popcount(level.masks[cell]));
    }
    // With 64 cells the loop stores only the count for block 0, yet GetFirstChild(level, 64) reads
    // block 1. This entry holds the total for that case, and also serves a level without cells.
    if (cells % BlockSize == 0) counts.push_back(children);
    m_levels.push_back(std::move(level));
    return true;
}

size_t ZelVizVoxelGP::GetFirstChild(size_t level, size_t cell) const
{
    const std::vector<uint8_t>& masks = m_levels[level].masks;
    // For cell 70 this takes the children of cells 0 to 63 from the table and adds the bits of
    // masks 64 to 69, so at most 63 masks are counted in a call.
    size_t count = m_childCounts[level][cell / BlockSize];
    for (size_t before = cell - cell % BlockSize; before < cell; ++before)
        count += size_t(std::popcount(masks[before]));
    return count;
}

void ZelVizVoxelGP::GetChildPosition(const ZelMathPointf& center, float size, int child, ZelMathPointf& childCenter,
                                     float& childSize)
{
    // Size is half an edge, so a cube of size 4 around 0 has children of size 2 with centres at -2
    // or 2 on each axis.
    const float half = size * 0.5f;
    childCenter = center;
    childSize = half;
    if (child < 0 || child > 7) return;
    // Child 6 gives corner 2, which lies at plus x and plus y, and being at least 4 it lies at
    // plus z too.
    const int corner = child % 4; // counter-clockwise, below and then above
    childCenter += ZelMathVectorf(corner == 1 || corner == 2 ? half : -half, corner >= 2 ? half : -half,
                                  child >= 4 ? half : -half);
}

int ZelVizVoxelGP::Intersection(const ZelVizVoxelGP* a, const ZelVizVoxelGP* b, float tolerance,
                                const Zel4x4Matrix* placeA, const Zel4x4Matrix* placeB)
{
    if (!a || !b) return -1;
    // The answer of the iterator becomes 1 or 0, which keeps it apart from the -1 for null.
    return ZelVizVoxelIterator(*a, placeA).Intersect(ZelVizVoxelIterator(*b, placeB), tolerance);
}

int ZelVizVoxelGP::Intersection(const ZelVizVoxelGP* a, const float* plane, float tolerance, const Zel4x4Matrix* place)
{
    return a ? ZelVizVoxelIterator(*a, place).Intersect(plane, tolerance) : -1;
}

// --- Drawing ---

void ZelVizVoxelGP::ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*)
{
    // The support may ask for one level of detail: its number in the word from bit 2 on, or nothing at all.
    constexpr unsigned int isFixed = 1u << 31, isShown = 1u << 24, modeBit = 1u << 23;
    // Without a support the word is 0, so no level is fixed and the first branch draws.
    const unsigned int word = render.GetSupport() ? render.GetSupport()->GetLevelOfDetailWord() : 0;
    if (!(word & isFixed)) {
        render.ImmediateDrawVoxelTree(this, -1, 1, 2);
    } else if (word & isShown) {
        // The shift binds before the mask: nine bits from bit 2 on, so low bits of 0x14 mean level
        // 5.
        const int level = int(word >> 2 & 0x1FF);
        render.ImmediateDrawVoxelTree(this, level, (word & modeBit) != 0, float(level));
    }
}

// --- Streaming ---

namespace {
void WriteLevel(ZelStreamer& streamer, const VizVoxelLevel& level)
{
    const auto cells = int(level.masks.size());
    streamer.WriteUInt(unsigned(cells));
    streamer.WriteUChar(level.masks.data(), cells);
    std::vector<uint16_t> values = level.values;
    // Missing values are filled up with zeros, because the reader expects as many values as masks.
    values.resize(level.masks.size());
    streamer.WriteUShort(values.data(), cells);
}

VizVoxelLevel ReadLevel(ZelStreamer& streamer, bool hasValues)
{
    unsigned int stored = 0;
    streamer.ReadUInt(stored);
    // The stored number sizes the arrays below, so it passes through CheckCount first, here with
    // one byte a cell.
    const int cells = streamer.CheckCount(stored, 1);
    VizVoxelLevel level;
    level.masks.resize(size_t(cells));
    streamer.ReadChar(reinterpret_cast<char*>(level.masks.data()), cells);
    if (!hasValues) return level;
    level.values.resize(size_t(streamer.CheckCount(cells, sizeof(uint16_t))));
    streamer.ReadUShort(level.values.data(), int(level.values.size()));
    return level;
}

// Stream and UnStream both find a level's container by this name, so a change here cuts off trees
// already stored.
std::string GetLevelName(unsigned int level) { return "Level" + std::to_string(level); }
}

void ZelVizVoxelGP::StreamHead(ZelStreamer& streamer) const
{
    streamer.WriteFloat(m_origin.Data(), 3);
    streamer.WriteFloat(m_size);
    streamer.WriteUInt(unsigned(m_levels.size()));
}

void ZelVizVoxelGP::UnStreamHead(ZelStreamer& streamer)
{
    streamer.ReadFloat(m_origin.Data(), 3);
    streamer.ReadFloat(m_size);
    // Kept beyond this call: it bounds the loop in UnStream and tells UnStreamProxy and
    // UnstreamLevel which levels have values.
    streamer.ReadUInt(m_storedCount);
}

void ZelVizVoxelGP::StreamProxy(ZelStreamer& streamer) const
{
    StreamHead(streamer); // the levels that have values, which all have
    streamer.WriteUInt(unsigned(m_levels.size()));
    for (const VizVoxelLevel& level : m_levels) WriteLevel(streamer, level);
}

void ZelVizVoxelGP::UnStreamProxy(ZelStreamer& streamer)
{
    UnStreamHead(streamer);
    unsigned int levelCount = 0;
    streamer.ReadUInt(levelCount);
    std::vector<VizVoxelLevel> levels;
    // With a stored count of 2 and 4 levels, levels 2 and 3 have masks only; they are still read,
    // which moves the stream past them. The root has values even if the stored count is 0. A
    // corrupted stream ends the loop, however large the count.
    for (unsigned int i = 0; i < levelCount && !streamer.IsCorrupted(); ++i)
        levels.push_back(ReadLevel(streamer, i == 0 || i < m_storedCount));
    if (levels.size() > m_storedCount) levels.resize(m_storedCount); // deeper ones take no part in the tree
    SetLevels(std::move(levels));
}

void ZelVizVoxelGP::Stream(ZelStreamer& streamer) const
{
    StreamHead(streamer);
    ZelWQSContainer* const container = streamer.GetContainer();
    for (unsigned int i = 0; container && i < m_levels.size(); ++i) {
        ZelWQSContainer* const below = container->CreateChildContainer(GetLevelName(i).c_str());
        if (ZelStreamer* const data = below ? below->GetDataStreamer() : nullptr) WriteLevel(*data, m_levels[i]);
    }
}

void ZelVizVoxelGP::UnStream(ZelStreamer& streamer)
{
    UnStreamHead(streamer);
    ZelWQSContainer* const container = streamer.GetContainer();
    std::vector<VizVoxelLevel> levels;
    for (unsigned int i = 0; container && i < m_storedCount && !streamer.IsCorrupted(); ++i) {
        ZelWQSContainer* const below = container->GetChildContainer(GetLevelName(i).c_str());
        ZelStreamer* const data = below ? below->GetDataStreamer() : nullptr;
        if (!data) break; // no deeper one would fit
        levels.push_back(ReadLevel(*data, true));
        // The level has a stream of its own, so its state must be passed on for the loop, and the
        // caller's stream, to notice it.
        if (data->IsCorrupted()) streamer.SetCorrupted();
    }
    SetLevels(std::move(levels));
}

std::unique_ptr<VizVoxelLevel> ZelVizVoxelGP::UnstreamLevel(ZelStreamer* streamer, unsigned int index) const
{
    if (!streamer) return nullptr;
    // A tree built in memory has a stored count of 0, so its actual levels count as well.
    const size_t levelCount = std::max<size_t>(m_storedCount, m_levels.size());
    return std::make_unique<VizVoxelLevel>(ReadLevel(*streamer, index == 0 || index < levelCount));
}
