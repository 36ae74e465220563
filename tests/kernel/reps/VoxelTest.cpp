#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/primitives/ZelVizVoxelIterator.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelVizVoxelRep.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"

#include <bit>
#include <random>

#include <gtest/gtest.h>

namespace {
using Levels = std::vector<ZelVizVoxelLevel>;

Levels MakeLevels(int depth, unsigned int seed)
{
    std::mt19937 random(seed);
    Levels levels;
    size_t cells = 1;
    for (int i = 0; i < depth; ++i) {
        ZelVizVoxelLevel& level = levels.emplace_back();
        size_t children = 0;
        for (size_t c = 0; c < cells; ++c) {
            level.masks.push_back(uint8_t(random() | 1));
            level.values.push_back(uint16_t(random()));
            children += size_t(std::popcount(level.masks.back()));
        }
        cells = children;
    }
    return levels;
}

void Collect(const ZelVizVoxelIterator& cell, std::vector<ZelMathPointf>& finest)
{
    if (cell.IsAtBottom()) finest.push_back(cell.GetCenter());
    cell.FindChild([&](const ZelVizVoxelIterator& child) {
        Collect(child, finest);
        return false;
    });
}

TEST(Voxels, ChildrenFollowTheirParentsFromLevelToLevel)
{
    const Levels levels = MakeLevels(4, 1);
    const ZelVizVoxelGP gp({1, 2, 3}, 8, levels);
    ASSERT_EQ(gp.GetLevels().size(), 4u);
    size_t expected = 0;
    for (size_t cell = 0; cell < levels[2].masks.size(); ++cell) {
        ASSERT_EQ(gp.GetFirstChild(2, cell), expected);
        expected += size_t(std::popcount(levels[2].masks[cell]));
    }
    std::vector<ZelMathPointf> finest;
    Collect(ZelVizVoxelIterator(gp), finest);
    size_t full = 0;
    for (const uint8_t mask : levels[3].masks) full += size_t(std::popcount(mask));
    EXPECT_EQ(finest.size(), full);
    EXPECT_EQ(finest[0], ZelMathPointf(1 - 7.5f, 2 - 7.5f, 3 - 7.5f)); // the first bit is always set
}

TEST(Voxels, MeetWithinTheTolerance)
{
    const ZelVizVoxelGP one({0, 0, 0}, 1, {}), other({3.4f, 0, 0}, 1, {}), corner({0, 0, 0}, 1, {{{1}, {}}}),
        hollow({0, 0, 0}, 1, {{{0}, {}}});
    const float near[] = {2, 0, 0, -3}, far[] = {1, 0, 0, -2}, high[] = {0, 0, 1, -1.5f};
    const Zel4x4Matrix shift(ZelMathVectorf(0.1f, 0, 0));
    EXPECT_EQ(ZelVizVoxelGP::Intersection(&one, &other, 0, nullptr, nullptr), 1);
    EXPECT_EQ(ZelVizVoxelGP::Intersection(&one, &other, 0, nullptr, &shift), 0);
    EXPECT_EQ(ZelVizVoxelGP::Intersection(&one, &other, 0.2f, nullptr, &shift), 1);
    EXPECT_EQ(ZelVizVoxelGP::Intersection(&one, near, 0, nullptr), 1);
    EXPECT_EQ(ZelVizVoxelGP::Intersection(&one, far, 0, nullptr), 0);
    EXPECT_EQ(ZelVizVoxelGP::Intersection(&one, far, 0.3f, nullptr), 1);
    EXPECT_EQ(ZelVizVoxelGP::Intersection(&one, high, 0, nullptr), 1);
    EXPECT_EQ(ZelVizVoxelGP::Intersection(&corner, high, 0, nullptr), 0); // only its lowest corner is full
    EXPECT_EQ(ZelVizVoxelGP::Intersection(&hollow, &hollow, 9, nullptr, nullptr), 0);
    EXPECT_EQ(ZelVizVoxelRep::Intersection(nullptr, near, 0, nullptr), -1);

    // Against all pairs of the finest cubes.
    for (unsigned int seed = 0; seed < 20; ++seed) {
        const ZelVizVoxelGP a({0, 0, 0}, 4, MakeLevels(2, seed)), b({7.5f, 3, 2}, 4, MakeLevels(2, seed + 100));
        std::vector<ZelMathPointf> cubesOfA, cubesOfB;
        Collect(ZelVizVoxelIterator(a), cubesOfA);
        Collect(ZelVizVoxelIterator(b), cubesOfB);
        bool meet = false;
        for (const ZelMathPointf& p : cubesOfA)
            for (const ZelMathPointf& q : cubesOfB) meet |= p.DistanceTo(q) < 2 * std::sqrt(3.0f);
        EXPECT_EQ(ZelVizVoxelGP::Intersection(&a, &b, 0, nullptr, nullptr), int(meet)) << seed;
    }
}

TEST(Voxels, ReadBackAndSurviveDamage)
{
    ZelVizVoxelRep rep({1, 2, 3}, 2, MakeLevels(3, 5));
    EXPECT_NEAR(rep.GetBoundingElement().radius, 3.4641, 1e-4);
    ZelStreamer stream;
    rep.StreamProxy(stream);
    const std::string record(stream.GetBuffer(), stream.GetSize());
    const auto read = [](std::string bytes) {
        ZelStreamer in(bytes.data(), int(bytes.size()));
        auto made = std::make_unique<ZelVizVoxelRep>();
        made->UnStreamProxy(in);
        std::vector<ZelMathPointf> finest;
        Collect(ZelVizVoxelIterator(*made->GetVoxels()), finest);
        return std::pair(std::move(made), finest.size());
    };
    const auto [copy, count] = read(record);
    for (size_t i = 0; i < 3; ++i) {
        EXPECT_EQ(copy->GetVoxels()->GetLevels()[i].masks, rep.GetVoxels()->GetLevels()[i].masks);
        EXPECT_EQ(copy->GetVoxels()->GetLevels()[i].values, rep.GetVoxels()->GetLevels()[i].values);
    }
    std::mt19937 random(2);
    for (size_t size = 0; size < record.size(); ++size) read(record.substr(0, size));
    for (int i = 0; i < 3000; ++i) {
        std::string damaged = record;
        damaged[random() % damaged.size()] = char(random());
        read(damaged);
    }
}

TEST(Voxels, AreDrawnAtTheLevelThatTheSupportAsksFor)
{
    struct Render : ZelRender {
        using ZelRender::ZelRender;
        void ImmediateDrawVoxelTree(ZelVizVoxelGP*, int level, int mode, float value) override
        {
            drawn = {level, mode, int(value)};
        }
        std::vector<int> drawn;
    };
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1)); // no display
    const std::pair<unsigned int, std::vector<int>> cases[] = {
        {0, {-1, 1, 2}}, {1u << 31, {}}, {1u << 31 | 1u << 24 | 5 << 2, {5, 0, 5}}};
    for (const auto& [word, drawn] : cases) {
        support.SetLevelOfDetailWord(word);
        Render render(support);
        ZelVizVoxelGP().ImmediateDraw(render, nullptr, nullptr);
        EXPECT_EQ(render.drawn, drawn) << word;
    }
}
}
