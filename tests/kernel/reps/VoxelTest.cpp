#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/primitives/ZelVizVoxelIterator.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizVoxelRep.h"
#include "kernel/reps/ZelVoxelServices.h"
#include "kernel/reps/ZelWQSRep.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/ZelStorage.h"
#include "tests/support/TemporaryFolder.h"

#include <bit>
#include <fstream>
#include <random>

#include <gtest/gtest.h>

using namespace zel;

namespace {
using Levels = std::vector<VizVoxelLevel>;

Levels MakeLevels(int depth, unsigned int seed)
{
    std::mt19937 random(seed);
    Levels levels;
    size_t cells = 1;
    for (int i = 0; i < depth; ++i) {
        VizVoxelLevel& level = levels.emplace_back();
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
    ZelVizVoxelGP grown({1, 2, 3}, 8, {levels[0]});
    EXPECT_FALSE(grown.AddLevel(levels[2]));
    for (size_t i = 1; i < 4; ++i) EXPECT_TRUE(grown.AddLevel(levels[i]));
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

TEST(Voxels, LevelsReadAloneHaveTheirValues)
{
    const ZelVizVoxelGP tree({}, 1, MakeLevels(2, 5));
    for (const unsigned int index : {0u, 1u}) {
        ZelStreamer stream;
        const unsigned char masks[] = {1, 2};
        const unsigned short values[] = {7, 8};
        stream.WriteUInt(2);
        stream.WriteUChar(masks, 2);
        stream.WriteUShort(values, 2);
        const auto level = tree.UnstreamLevel(&stream, index);
        EXPECT_EQ(level->masks, std::vector<uint8_t>({1, 2}));
        EXPECT_EQ(level->values, std::vector<uint16_t>({7, 8}));
    }
}

// Beside a scene there may be the voxels of all its solids, level by level.
TEST(Voxels, ComeFromFilesOfAnyKind)
{
    const TemporaryFolder folder;
    const std::string name = folder / "voxels";
    const int depths[] = {3, 1, 4};
    const auto write = [&](bool hasCount) {
        ZelStorage* storage = nullptr;
        ASSERT_EQ(ZelStorage::OpenRootStg(ZelUnicodeString(name.c_str()).ConvertToUCChar(), 1, storage, 3), S_OK);
        ZelWQSContainer main(ZelWqsMain, storage, ZelWQSContainer::Write | ZelWQSContainer::Memory);
        ZelWQSContainer* voxels = main.CreateChildContainer(ZelWqsApplicative)->CreateChildContainer("Voxels");
        voxels->containerVersion = hasCount;
        if (hasCount) voxels->GetDataStreamer()->WriteInt(3, 0);
        for (const int depth : depths)
            ZelVizVoxelRep({1, 2, 3}, 2, MakeLevels(depth, unsigned(depth))).Stream(*voxels->GetDataStreamer(), 0);
        ASSERT_EQ(main.Commit(), S_OK);
    };
    const auto release = [](ZelVizPtrList<ZelVizVoxelRep> reps) {
        for (int i = 0; i < reps.Count(); ++i) reps[i]->Destroy();
        return reps.Count();
    };

    write(true);
    const ZelVizPtrList<ZelVizVoxelRep> reps = ZelReadVoxels(name.c_str());
    ASSERT_EQ(reps.Count(), 3);
    for (int i = 0; i < 3; ++i) {
        const Levels expected = MakeLevels(depths[i], unsigned(depths[i])), &read = reps[i]->GetVoxels()->GetLevels();
        ASSERT_EQ(read.size(), expected.size());
        EXPECT_EQ(read.back().masks, expected.back().masks);
        EXPECT_EQ(read.back().values, expected.back().values);
        EXPECT_EQ(reps[i]->GetVoxels()->GetOrigin(), ZelMathPointf(1, 2, 3));
    }
    release(reps);

    std::ifstream file(name, std::ios::binary);
    const std::string whole{std::istreambuf_iterator<char>(file), {}};
    std::mt19937 random(3);
    for (int i = 0; i < 200; ++i) {
        std::string damaged = whole;
        for (int k = 0; k < 10; ++k) damaged[random() % damaged.size()] = char(random());
        std::ofstream(name, std::ios::binary) << damaged;
        EXPECT_LE(release(ZelReadVoxels(name.c_str())), 3);
    }
    write(false);
    EXPECT_EQ(release(ZelReadVoxels(name.c_str())), 1);
    EXPECT_EQ(ZelReadVoxels((name + "x").c_str()).Count(), 0);
    EXPECT_EQ(ZelReadVoxel(nullptr), nullptr);
}

TEST(Voxels, AreFoundAndPlacedAlongAPath)
{
    struct File : ZelWQSRep {
        ZelRep* GetCullingRep() override { return &voxels; }
        ZelVizVoxelRep voxels{{0, 0, 0}, 1, {{{0xFF}, {}}}};
    };
    auto *root = new Zel3DBagRep, *turned = new Zel3DBagRep;
    auto *file = new File, *other = new File;
    root->AddChild(*turned);
    root->AddChild(*other);
    turned->AddChild(*file);
    const ZelMathVectorf aside(10, 0, 0), quarterTurn(0, 0, 1.5707963f);
    turned->SetMatrix(Zel4x4Matrix(aside));
    root->SetMatrix(Zel4x4Matrix(quarterTurn, ZelMathPointf(0, 0, 0)));

    ZelRepPath top;
    top.AddRep(root, 0);
    const ZelVizPtrList<ZelRepPath> paths = GetWQSReps(top);
    ASSERT_EQ(paths.Count(), 2);
    EXPECT_EQ((*paths[0])[2], file);
    EXPECT_EQ((*paths[1])[1], other);
    float through[] = {0, 1, 0, 10}, beside[] = {1, 0, 0, -10}; // turns are clockwise
    EXPECT_EQ(Intersect(*paths[0], through, 0), 1);
    EXPECT_EQ(Intersect(*paths[0], beside, 0), 0);
    EXPECT_EQ(Intersect(*paths[1], through, 0), 0);
    EXPECT_EQ(Intersect(top, through, 0), -1);
    for (int i = 0; i < 2; ++i) paths[i]->Release();
    root->Destroy();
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
