/*
 * Checks the smaller setting stores: cluster rendering, the basic and custom colour tables, 3D
 * text tessellation, the requested adhesions, and options taken from environment variables. The
 * fixture loads four repositories from a temporary folder; starting the session again shows what
 * was saved, while commit and rollback are tried within one session. The adhesion test goes
 * through both a controller obtained by name and the free functions, which must see the same
 * values. The environment test stands outside the fixture, because InitEnv reads variables rather
 * than folders and the getters answer from what it kept.
 */
#include "kernel/settings/ZelClusterSettings.h"
#include "kernel/settings/ZelColorTables.h"
#include "kernel/settings/ZelIVisWQSAdhesionSettingAtt.h"
#include "kernel/settings/ZelInteroperabilitySettings.h"
#include "kernel/settings/ZelVisBaseEnv.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelWQSTestContainer.h"
#include "platform/framework/ZelTie.h"
#include "platform/settings/ZelSysSettingController.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <vector>

namespace {
class SmallSettings : public testing::Test {
protected:
    void SetUp() override { StartSession(); }
    void TearDown() override { ZelSetSettingFolders(nullptr, nullptr); }
    void StartSession()
    {
        ZelSetSettingFolders(m_folder.Path().c_str(), (m_folder / "administrator").c_str());
        ZelInitializeClusterRepository(0);
        ZelInitializeInteroperabilityRepository();
        ZelInitializeBasicColorsRepository();
        ZelInitializeCustomColorsRepository();
    }
    TemporaryFolder m_folder;
};

TEST_F(SmallSettings, ClusterSettings)
{
    EXPECT_EQ(ZelGetClusterLODMode(), 0);
    ZelSetClusterMasterRendering(2);
    ZelSetClusterLODMode(ZelClusterLODMode(3));
    ZelSaveClusterRepository();
    ZelSetClusterMasterRendering(1);
    ZelSetClusterStartupOverlayMode(1);
    // A save also counts as a commit: the rollback returns to the saved 2, and the overlay mode,
    // set only afterwards, falls back to 0.
    ZelRollbackClusterRepository();
    EXPECT_EQ(ZelGetClusterMasterRendering(), 2);
    EXPECT_EQ(ZelGetClusterStartupOverlayMode(), 0);
    EXPECT_EQ(ZelGetClusterLODMode(), 3);

    // 1 loads the built-in values. The session that follows finds 0 instead of the saved 2 and 3,
    // although nothing was saved in between.
    ZelInitializeClusterRepository(1);
    StartSession();
    EXPECT_EQ(ZelGetClusterMasterRendering(), 0);
    EXPECT_EQ(ZelGetClusterLODMode(), 0);
}

TEST_F(SmallSettings, BasicColoursAreCompleteAndKeepTheBackground)
{
    // 144 integers are 48 colours of three components, so elements 6 to 8 below are the third
    // colour.
    std::vector<int> builtIn(144), table(144);
    EXPECT_EQ(ZelGetBasicColors(builtIn.data()), 144);
    EXPECT_EQ((std::vector(builtIn.begin() + 6, builtIn.begin() + 9)), (std::vector{255, 190, 71}));
    EXPECT_EQ(builtIn.back(), 255);

    // Nearly every component gets a number of its own, so a shifted or swapped one would show up
    // in the comparison.
    for (int i = 0; i < 144; ++i) table[size_t(i)] = i;
    EXPECT_EQ(ZelSetBasicColors(table.data()), 144);
    ZelSaveBasicColorsRepository();
    StartSession();
    std::vector<int> expected = table;
    // Elements 108 to 110 are the colour at position 36, counted from 0. It stays 0, 0, 51
    // whatever the caller passes, so it is the one place where the table read differs from the
    // table set.
    expected[108] = expected[109] = 0;
    expected[110] = 51;
    EXPECT_EQ(ZelGetBasicColors(table.data()), 144);
    EXPECT_EQ(table, expected);

    // Changes are taken back to the last commit.
    expected[5] = table[5] = 77;
    ZelSetBasicColors(table.data());
    ZelCommitBasicColorsRepository();
    ZelSetBasicColors(builtIn.data());
    ZelRollbackBasicColorsRepository();
    ZelGetBasicColors(table.data());
    EXPECT_EQ(table, expected);

    ZelSettingRepository* repository = ZelSettingRepository::GetRepository("BColors");
    // Only 100 of the 144 values are stored. An incomplete table is dropped as a whole, so the
    // built-in one is expected rather than a mixture.
    repository->WriteSetting("BasicColorsTable", table.data(), 100);
    ZelInitializeBasicColorsRepository();
    EXPECT_EQ(ZelGetBasicColors(table.data()), 144);
    EXPECT_EQ(table, builtIn);
}

TEST_F(SmallSettings, CustomColours)
{
    std::vector<int> table(64);
    EXPECT_EQ(ZelGetCustomColors(table.data()), 64);
    EXPECT_EQ((std::vector(table.end() - 4, table.end())), (std::vector{255, 255, 255, 0}));
    table[5] = 7;
    ZelSetCustomColors(table.data());
    ZelSaveCustomColorsRepository();
    StartSession();
    std::vector<int> stored(64);
    ZelGetCustomColors(stored.data());
    EXPECT_EQ(stored, table);

    table[5] = 77;
    ZelSetCustomColors(table.data());
    ZelCommitCustomColorsRepository();
    // A table of zeros that is never committed; the rollback has to bring back the one with 77.
    ZelSetCustomColors(std::vector<int>(64).data());
    ZelRollbackCustomColorsRepository();
    ZelGetCustomColors(stored.data());
    EXPECT_EQ(stored, table);
}

TEST_F(SmallSettings, ThreeDimensionalTexts)
{
    EXPECT_EQ(ZelGet3DTextTesselationFlag(), 0);
    // Values other than 0 are kept as 1.
    ZelSet3DTextTesselationFlag(5);
    EXPECT_EQ(ZelGet3DTextTesselationFlag(), 1);
    ZelSettingRepository::GetRepository("Interoperability")->Lock("DisplayYxText3D");
    ZelSet3DTextTesselationFlag(0);
    // After a refused write the getter reports -1 until the repository is loaded again, which
    // brings back the stored 1.
    EXPECT_EQ(ZelGet3DTextTesselationFlag(), -1);
    ZelInitializeInteroperabilityRepository();
    EXPECT_EQ(ZelGet3DTextTesselationFlag(), 1);
}

TEST_F(SmallSettings, RequestedAdhesions)
{
    // Names exist for 0 to 4, and an index on either side gives null.
    EXPECT_STREQ(ZelGetWQSAdhesionName(0), "Yx_Model_CommentPage");
    EXPECT_STREQ(ZelGetWQSAdhesionName(4), "Voxels");
    EXPECT_EQ(ZelGetWQSAdhesionName(5), nullptr);
    EXPECT_EQ(ZelGetWQSAdhesionName(-1), nullptr);
    EXPECT_EQ(ZelGetWQSRepositoryValue(nullptr), -1);
    EXPECT_EQ(ZelSetWQSRepositoryValue(nullptr, 1), E_FAIL);
    EXPECT_EQ(ZelGetLightSceneGraph(), 0);

    // The dialogs' controller and the functions share one store.
    void* found = nullptr;
    ASSERT_EQ(ZelInstantiateComponent("ZelVisWQSAdhesionSettingCtrl", IID_ZelIVisWQSAdhesionSettingAtt, &found), S_OK);
    // The pointer is handed out as a ZelBaseUnknown behind a void pointer, so the cast has to go
    // through that type before it reaches the interface.
    const auto adhesions = ZelRef<ZelIVisWQSAdhesionSettingAtt>::Take(
        static_cast<ZelIVisWQSAdhesionSettingAtt*>(static_cast<ZelBaseUnknown*>(found)));
    unsigned char isRequested = 9;
    EXPECT_EQ(adhesions->GetVoxels(isRequested), S_OK);
    EXPECT_EQ(isRequested, 0);
    EXPECT_EQ(adhesions->SetVoxels(7), S_OK);
    EXPECT_EQ(ZelSetWQSRepositoryValue("Kq_MBQ", 2), S_OK); // not a request
    // Only Voxels counts so far. The container flag below adds one more, which makes 2.
    EXPECT_EQ(ZelGetWQSAdhesionCurrentlyRequested(), 1);
    ZelSetWQS_TSTForVisuContainer(1);
    EXPECT_EQ(ZelGetWQSAdhesionCurrentlyRequested(), 2);
    // Put back by hand, since the teardown resets nothing but the folders.
    ZelSetWQS_TSTForVisuContainer(0);

    ZelSettingInfo info;
    char lock = 'V';
    EXPECT_EQ(adhesions->SetVoxelsLock(1), S_OK);
    EXPECT_EQ(adhesions->GetVoxelsInfo(&info), S_OK);
    info.GetLock(lock);
    EXPECT_EQ(lock, 'L');
    // The lock set through the controller has to stop both ways of writing.
    EXPECT_EQ(adhesions->SetVoxels(0), E_FAIL);
    EXPECT_EQ(ZelSetWQSRepositoryValue("Voxels", 0), E_FAIL);
}

TEST(ZelVisBaseEnv, ReadsVariablesTogether)
{
    unsigned int samples = 9;
    {
        // The variables last only for this block. The getters are asked after it ends, which shows
        // that they use the values InitEnv kept.
        const EnvironmentVariable kerning("ZEL_KERNING", "0"), slow("BXO_ZELFASTOPENGRAPHICATTRIBUTES", ""),
            count("ZELVIS_NB_SAMPLES_FSAA", "4x"), moving("ZELVIS_FSAA_WHILE_MOVING", "-3");
        ZelVisBaseEnv::InitEnv();
    }
    // Kerning is on although the variable says 0, so its presence decides and not its value.
    EXPECT_EQ(ZelVisBaseEnv::IsKerningEnabled(), 1);
    EXPECT_EQ(ZelVisBaseEnv::IsFastOpenGA(), 0);
    EXPECT_EQ(ZelVisBaseEnv::Is_FSAA_While_Moving(), -3);
    EXPECT_EQ(ZelVisBaseEnv::Is_Super_Sampling_FSAA(samples), 1);
    // The count is read from the leading digits: "4x" gives 4.
    EXPECT_EQ(samples, 4u);

    const EnvironmentVariable count("ZELVIS_NB_SAMPLES_FSAA", "-2");
    ZelVisBaseEnv::InitEnv();
    // A negative count turns super sampling off and is reported as 0 samples.
    EXPECT_EQ(ZelVisBaseEnv::Is_Super_Sampling_FSAA(samples), 0);
    EXPECT_EQ(samples, 0u);
    EXPECT_EQ(ZelVisBaseEnv::IsFastOpenGA(), 1);
    EXPECT_EQ(ZelVisBaseEnv::IsKerningEnabled(), 0);
}
}
