/*
 * Exercises the linetype and thickness tables through their free functions, with the setting
 * folders placed inside a temporary folder. Every test begins with a session that loads both
 * repositories; calling StartSession again shows what a save has kept, while the initialize
 * function alone reloads a table within the session. Changes are checked against the built-in
 * patterns, so the expected numbers depend on those. The last test puts a display context ahead of
 * the user's table by way of the current viewer, which is shared state that the teardown has to
 * clear.
 */
#include "kernel/settings/ZelLinetypes.h"

#include "kernel/render/ZelVizDisplayContext.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "platform/settings/ZelSettingRepository.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <vector>

namespace {
using Words = std::array<unsigned short, 3>;

class Linetypes : public testing::Test {
protected:
    void SetUp() override { StartSession(); }
    void TearDown() override
    {
        // The current viewer is static state. The one set by the display context test was held by
        // a local reference that is gone by the time this runs.
        ZelVizViewer::SetCurrentViewer(nullptr);
        // Runs before m_folder is destroyed, so the settings no longer point into the folder when
        // it goes.
        ZelSetSettingFolders(nullptr, nullptr);
    }
    void StartSession()
    {
        ZelSetSettingFolders(m_folder.Path().c_str(), (m_folder / "administrator").c_str());
        // With 0 the stored values are read; a test below passes 2 to go back to the
        // administrator's.
        ZelInitializeLinetypeRepository(0);
        ZelInitializeThicknessRepository(0);
    }
    static Words Get(int index, ZelVizDisplayContext* context = nullptr)
    {
        Words words{};
        ZelGetLinetype(index, &words[0], &words[1], &words[2], context);
        return words;
    }
    static std::vector<float> GetSegments(int index)
    {
        // A wrong count to start with, so that an entry without segments passes only if the
        // function really writes 0.
        unsigned int count = 77;
        float* segments = ZelGetLinetypeSegments(index, &count);
        EXPECT_EQ(segments == nullptr, count == 0);
        std::vector<float> all(segments, segments + count);
        // The returned array belongs to the caller and is released with free, hence the copy into
        // a vector.
        std::free(segments);
        return all;
    }
    TemporaryFolder m_folder;
};

TEST_F(Linetypes, BuiltInOnes)
{
    const Words solid{0xFFFF, 1, 1};
    const struct {
        int index;
        Words words;
        std::vector<float> segments;
    } rows[] = {
        {0, solid, {}}, {1, solid, {}},      {2, {0x3333, 4, 1}, {1, -1}}, {5, {0x5757, 8, 1}, {7, -1, 1, -1, 1, -1}},
        {8, solid, {}}, {9, {70, 1, 2}, {}}, {19, {66, 1, 2}, {}},         {63, solid, {}},
        {64, solid, {}}};
    // 0 and 64 lie just outside the entries 1 to 63 and are expected to give a solid line without
    // segments.
    for (const auto& row : rows) {
        EXPECT_EQ(Get(row.index), row.words) << row.index;
        EXPECT_EQ(GetSegments(row.index), row.segments) << row.index;
    }
}

TEST_F(Linetypes, ChangesSurviveARestartAndLocksHold)
{
    // An entry holds at most 20 segments: of the lengths 0 to 24 offered to entry 10, only 0 to 19
    // are expected back.
    std::vector<float> lengths(25);
    for (size_t i = 0; i < lengths.size(); ++i) lengths[i] = float(i);
    const std::vector<float> kept(lengths.begin(), lengths.begin() + 20);

    ZelSetLinetype(5, 1, 1, 1); // fixed
    ZelSetLinetypeSegments(5, 1, lengths.data());
    ZelSetLinetype(9, 0x00FF, 2, 1);
    ZelSetLinetypeSegments(10, 25, lengths.data());
    EXPECT_EQ(ZelGetLockLinetype(), 'V');
    EXPECT_EQ(ZelSetLockLinetype(1), S_OK);
    EXPECT_EQ(ZelGetLockLinetype(), 'L');
    // The lock was set after the first changes, so these two calls must be refused while the save
    // still stores 0x00FF and the 20 lengths.
    ZelSetLinetype(9, 1, 1, 1);
    ZelSetLinetypeSegments(10, 1, lengths.data());
    ZelSaveLinetypeRepository();
    StartSession();
    EXPECT_EQ(Get(5), (Words{0x5757, 8, 1}));
    EXPECT_EQ(GetSegments(5).size(), 6u);
    EXPECT_EQ(Get(9), (Words{0x00FF, 2, 1}));
    EXPECT_EQ(GetSegments(10), kept);

    // Unlocked first, so that the outcome of the reset doesn't depend on the lock.
    ZelSetLockLinetype(0);
    ZelInitializeLinetypeRepository(2); // the administrator has none
    EXPECT_EQ(Get(9), (Words{70, 1, 2}));
}

TEST_F(Linetypes, ChangesAreTakenBackToTheLastCommit)
{
    const float dashes[] = {3, -1};
    ZelSetLinetype(9, 0x00FF, 2, 1);
    ZelSetLinetypeSegments(9, 2, dashes);
    ZelSetPixelThickness(9, 7);
    ZelSetMMThickness(9, 4.5f);
    ZelCommitLinetypeRepository();
    ZelCommitThicknessRepository();
    ZelSetLinetype(9, 1, 1, 1);
    ZelSetLinetypeSegments(9, 0, dashes);
    // Entry 10 is touched only after the commit, so the rollback has to bring back its built-in
    // 71, 1, 2.
    ZelSetLinetype(10, 1, 1, 1);
    ZelSetPixelThickness(9, 2);
    ZelSetMMThickness(9, 1);
    ZelSetPixelThickness(10, 2);
    ZelRollbackLinetypeRepository();
    ZelRollbackThicknessRepository();
    EXPECT_EQ(Get(9), (Words{0x00FF, 2, 1}));
    EXPECT_EQ(GetSegments(9), (std::vector<float>{3, -1}));
    EXPECT_EQ(Get(10), (Words{71, 1, 2}));
    EXPECT_EQ(ZelGetPixelThickness(9, 0), 7);
    EXPECT_EQ(ZelGetMMThickness(9, 0), 4.5f);
    EXPECT_EQ(ZelGetPixelThickness(10, 0), 1);
}

TEST_F(Linetypes, ARefusedWriteChangesNothing)
{
    ZelSettingRepository* repository = ZelGetLinetypeRepository();
    // A linetype is spread over three arrays. If the first two were written before the third
    // refused, entry 9 would end as 0x00FF and 2 with its old type 2.
    repository->Lock("Type"); // the last of the three arrays
    ZelSetLinetype(9, 0x00FF, 2, 1);
    EXPECT_EQ(Get(9), (Words{70, 1, 2}));
    // Loading again shows that the stored arrays kept their old values too, not just the table in
    // memory.
    ZelInitializeLinetypeRepository(0);
    EXPECT_EQ(Get(9), (Words{70, 1, 2}));
}

TEST_F(Linetypes, DamagedSegmentCountsStayInsideTheTable)
{
    // Each of the 63 entries claims 1000 segments; loading must cut that to the 20 that fit.
    const std::vector<unsigned int> counts(63, 1000);
    ZelGetLinetypeRepository()->WriteSetting("NbSeg", counts.data(), 63);
    ZelInitializeLinetypeRepository(0);
    EXPECT_EQ(GetSegments(63).size(), 20u);
}

TEST_F(Linetypes, ThicknessesAreAtMostFiftyFiveOfTheUsers)
{
    const struct {
        int index, pixels;
        float millimetres;
    } rows[] = {{-1, 1, 0.13f}, {1, 1, 0.13f}, {8, 8, 2.6f}, {9, 1, 0.13f}, {60, 5, 1.4f}, {70, 1, 0.13f}};
    for (const auto& row : rows) {
        EXPECT_EQ(ZelGetPixelThickness(row.index, 0), row.pixels) << row.index;
        EXPECT_EQ(ZelGetMMThickness(row.index, 1), row.millimetres) << row.index;
    }

    // Entry 60 is beyond the 55 that can be changed and keeps 5 pixels, 55 is the last that can,
    // and 54 is refused because of the lock set in between.
    ZelSetPixelThickness(60, 9);
    ZelSetPixelThickness(55, 9);
    ZelSetMMThickness(55, 4.5f);
    ZelSetLockThickness(1);
    ZelSetPixelThickness(54, 9);
    ZelSetMMThickness(54, 4.5f);
    ZelSaveThicknessRepository();
    StartSession();
    EXPECT_EQ(ZelGetPixelThickness(60, 0), 5);
    EXPECT_EQ(ZelGetPixelThickness(55, 0), 9);
    EXPECT_EQ(ZelGetMMThickness(55, 0), 4.5f);
    EXPECT_EQ(ZelGetPixelThickness(54, 0), 1);
    EXPECT_EQ(ZelGetMMThickness(54, 0), 0.13f);
}

TEST_F(Linetypes, TheDisplayContextOfTheCurrentViewerComesFirst)
{
    const auto context = ZelRef<ZelVizDisplayContext>::Take(new ZelVizDisplayContext);
    const auto viewer = ZelRef<ZelVizViewer>::Take(new ZelVizViewer("Viewer", 100, 100, 0));
    viewer->SetDisplayContext(context.Get());
    ZelVizViewer::SetCurrentViewer(viewer.Get());

    const float lengths[] = {3, -1};
    context->SetLinetype(9, 5, 6, 1);
    context->SetLinetypeSegments(9, 2, lengths);
    EXPECT_EQ(Get(9, context.Get()), (Words{5, 6, 1}));
    // Without a context argument the words come from the user's table, whereas the segments
    // getter, which takes no context, finds the one of the current viewer.
    EXPECT_EQ(Get(9), (Words{70, 1, 2}));
    EXPECT_EQ(GetSegments(9), (std::vector<float>{3, -1}));
    EXPECT_EQ(context->GetLineTypeVisibility(19), 1);
    EXPECT_EQ(context->GetLineTypeVisibility(20), 0);
    context->InitLineType();
    EXPECT_EQ(GetSegments(9), std::vector<float>());

    // Its own table starts otherwise than the user's.
    EXPECT_EQ(ZelGetPixelThickness(8, 1), 1);
    // The second argument chooses the table: 1 asks the viewer's context, 0 the user's.
    EXPECT_EQ(ZelGetPixelThickness(8, 0), 8);
    EXPECT_EQ(ZelGetPixelThickness(63, 1), 8);
    EXPECT_EQ(ZelGetMMThickness(57, 1), 0.35f);
    EXPECT_EQ(ZelGetMMThickness(64, 1), 0.13f);
}
}
