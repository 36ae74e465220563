/*
 * Checks the visualization settings through the free functions, the controller's attribute
 * interface and the repository underneath, often writing by one way and reading by another.
 * StartSession imitates a new process: it sets the folders, loads the settings and fetches the
 * interface again, so only saved values come through. Store writes straight to the repository and
 * saves, which lets tests plant values that the setters would refuse; they take effect at the next
 * session. The remaining tests cover locks, resets by group, commit and rollback, settings that
 * depend on each other, and reading from a second thread.
 */
#include "kernel/settings/ZelVisualizationSettings.h"

#include "kernel/core/ZelColorMap.h"
#include "kernel/settings/ZelVizVisualizationSettingCtrl.h"
#include "platform/framework/ZelTie.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <thread>
#include <vector>

namespace {
using Colour = std::array<unsigned int, 3>;
using Att = ZelIVizVisualizationSettingAtt;

class VisualizationSettings : public testing::Test {
protected:
    void SetUp() override { StartSession(); }
    void TearDown() override { ZelSetSettingFolders(nullptr, nullptr); }

    void StartSession() // as a new process of the user would; what wasn't saved is gone
    {
        // The user has a subfolder here, so that tests can damage its database or write into the
        // administrator's folder.
        ZelSetSettingFolders((m_folder / "user").c_str(), (m_folder / "administrator").c_str());
        // The first argument picks the source: 0 the stored values, 1 the built-in ones, 2 the
        // administrator's. The second picks a group, with 0 for all of them.
        ZelInitializeVisualizationRepository(0, 0);
        m_settings = ZelQuery<Att>(Controller());
        // A failed assertion leaves only this function. Called from SetUp it keeps the test body
        // from running, but called from a test the body goes on.
        ASSERT_TRUE(m_settings.Get());
    }
    template<class T> void Store(const char* key, std::vector<T> values) // behind the settings' back
    {
        ZelSettingRepository* repository = ZelGetVisualizationRepository();
        // WriteSetting returns the number of values written, so anything short of the whole vector
        // fails here.
        ASSERT_EQ(repository->WriteSetting(key, values.data(), long(values.size())), int(values.size()));
        repository->SaveRepository();
    }
    static ZelVizVisualizationSettingCtrl* Controller()
    {
        ZelBaseUnknown* controller = nullptr;
        ZelVizVisualizationSettingCtrl::GetTheController(IID_IUnknown, &controller);
        // Gives back the reference that came with the pointer. Callers get a borrowed pointer and
        // rely on the controller being kept alive elsewhere.
        controller->Release();
        return static_cast<ZelVizVisualizationSettingCtrl*>(controller);
    }
    static Colour Get(void (*get)(unsigned int*, unsigned int*, unsigned int*))
    {
        Colour colour{};
        get(&colour[0], &colour[1], &colour[2]);
        return colour;
    }

    // Declared before m_settings and therefore destroyed after it: the reference to the controller
    // is dropped while the folder still exists.
    TemporaryFolder m_folder;
    ZelRef<Att> m_settings;
};

TEST_F(VisualizationSettings, AnEmptyRepositoryGivesTheDefaults)
{
    EXPECT_EQ(ZelGet3DAccuracyMode(), 1);
    EXPECT_EQ(ZelGetPreselectedElement(), 4);
    EXPECT_EQ(ZelGetAxisSystemLength(), 10);
    EXPECT_EQ(ZelGetStaticCull(), 2);
    EXPECT_EQ(ZelGetDynamicCull(), 3);
    EXPECT_EQ(ZelGetFlyCollisionShereRadius(), 1000);
    // Compared bit by bit, since a rounded decimal could hide a difference in the last places.
    EXPECT_EQ(std::bit_cast<unsigned int>(ZelGetDefaultShininess()), 0x3F160008u);
    EXPECT_EQ(Get(ZelGetBackgroundRGB), (Colour{0, 0, 51}));
    EXPECT_EQ(Get(ZelGetSelectedElementRGB), (Colour{255, 128, 0}));

    const EnvironmentVariable darker("ZEL_Vis_Dev_R201", ""), grey("ZelVisDev201", ""), recorded("HVL_WKT_UUID", "");
    // The variables affect the default colours when the settings are loaded, so a new session is
    // needed after setting them.
    StartSession();
    EXPECT_EQ(Get(ZelGetBackgroundRGB), (Colour{3, 3, 64}));
    EXPECT_EQ(Get(ZelGetSelectedElementRGB), (Colour{255, 118, 0}));
    const Colour noShow = Get(ZelGetNoShowBackgroundRGB);
    EXPECT_EQ(noShow[0], noShow[1]);
    EXPECT_EQ(noShow[1], noShow[2]);
    // The grey lies midway between the lowest and highest background component: (3 + 64) / 2 is 33
    // in integers, and the tolerance of 1 leaves the rounding open.
    EXPECT_NEAR(noShow[0], (3 + 64) / 2, 1);
}

TEST_F(VisualizationSettings, SurviveARestartOnceSaved)
{
    // The unsaved pass has to come first. After the saved one the stored values would be found
    // instead of the defaults.
    for (bool isSaved : {false, true}) {
        ZelSetTransparencyMode(5);
        ZelSetMaxSelectionMove(70);
        ZelSetStaticLOD(7.5f);
        ZelSetHandlesRGB(1, 2, 3);
        ZelSetBackFaceCullingMode(2);
        ZelSetFullSceneAntiAliasingMode(4);
        ZelSetOutline(-3);
        ZelSetAnimationEdgeMode(1);
        if (isSaved) ZelSaveVisualizationRepository();
        StartSession();
        // The 5 that was set comes back as 1, as this mode is only on or off.
        EXPECT_EQ(ZelGetTransparencyMode(), isSaved ? 1 : 0);
        EXPECT_EQ(ZelGetMaxSelectionMove(), isSaved ? 70 : 50);
        EXPECT_EQ(ZelGetStaticLOD(), isSaved ? 7.5f : 0.5f);
        EXPECT_EQ(Get(ZelGetHandlesRGB), isSaved ? (Colour{1, 2, 3}) : (Colour{0, 255, 0}));
        EXPECT_EQ(ZelGetBackFaceCullingMode(), isSaved ? 2 : 0);
        EXPECT_EQ(ZelGetFullSceneAntiAliasingMode(), isSaved ? 4 : 0);
        EXPECT_EQ(ZelGetOutline(), isSaved ? -3 : 0);
        EXPECT_EQ(ZelGetAnimationEdgeMode(), isSaved ? 1 : 0);
    }
}

TEST_F(VisualizationSettings, ValuesOutOfRangeAreRefused)
{
    // Null stands for the variable being absent, so that 0.005 is refused below whatever the
    // surroundings of the test run hold.
    const EnvironmentVariable normal("ZEL_ALLOWED_ACCURACY_MICRON_ONLYFOR_RNQ_WVD", nullptr);
    // The accurate picking window can't be larger than the picking window. Its row, with the bound
    // 4, therefore has to run before the one that raises the picking window to 100.
    const struct {
        HRESULT (Att::*set)(unsigned int);
        HRESULT (Att::*get)(unsigned int&);
        unsigned int lowest, highest;
    } integers[] = {
        {&Att::SetPreselectedElementLinetype, &Att::GetPreselectedElementLinetype, 1, 7},
        {&Att::SetNumberOfMinimumFPS, &Att::GetNumberOfMinimumFPS, 1, 30},
        {&Att::SetNumberOfMinimumSpaceFPS, &Att::GetNumberOfMinimumSpaceFPS, 0, 30},
        {&Att::SetFlySpeed, &Att::GetFlySpeed, 0, 1000},
        {&Att::SetAccuratePickingWindowSize, &Att::GetAccuratePickingWindowSize, 1, 4},
        {&Att::SetPickingWindowSize, &Att::GetPickingWindowSize, 1, 100},
    };
    for (const auto& row : integers) {
        SCOPED_TRACE(row.highest);
        // The highest value goes last, because the check after the refused values expects to find
        // it.
        for (unsigned int value : {row.lowest, row.highest}) EXPECT_EQ((m_settings.Get()->*row.set)(value), S_OK);
        // For a lowest value of 0 the subtraction wraps round to the largest unsigned number,
        // which is still out of range and must be refused as well.
        for (unsigned int value : {row.lowest - 1, row.highest + 1, unsigned(-1)})
            EXPECT_EQ((m_settings.Get()->*row.set)(value), E_FAIL);
        unsigned int value = 0;
        (m_settings.Get()->*row.get)(value);
        EXPECT_EQ(value, row.highest);
    }

    // Each row pairs a value at or inside the limits with one outside. NAN needs its own care in a
    // range check, because every ordered comparison with it is false.
    const struct {
        HRESULT (Att::*set)(float);
        float accepted, refused;
    } reals[] = {{&Att::SetAntiAliasingOffset, 0.9f, -0.01f},       {&Att::SetStaticLOD, 40, NAN},
                 {&Att::SetViz3DFixedAccuracy, 0.01f, 0.005f},      {&Att::SetViz2DFixedAccuracy, 10, 0.005f},
                 {&Att::SetViz3DProportionnalAccuracy, 1, 1.0001f}, {&Att::SetFollowGroundAltitude, 1e30f, -1}};
    for (const auto& row : reals) {
        EXPECT_EQ((m_settings.Get()->*row.set)(row.accepted), S_OK) << row.accepted;
        EXPECT_EQ((m_settings.Get()->*row.set)(row.refused), E_FAIL) << row.refused;
    }
    // Shininess has no lower limit at 0: a negative value is accepted.
    EXPECT_EQ(m_settings->SetDefaultShininess(-4), S_OK);

    // One component above 255 refuses the whole colour, so the two valid ones must not be taken
    // over either.
    EXPECT_EQ(m_settings->SetBackgroundRGB(1, 1, 256), E_FAIL);
    EXPECT_EQ(Get(ZelGetBackgroundRGB), (Colour{0, 0, 51}));

    // The variable is looked up when the setter is called, as no new session starts here. It
    // lowers the limit for the 3D accuracy only.
    const EnvironmentVariable fine("ZEL_ALLOWED_ACCURACY_MICRON_ONLYFOR_RNQ_WVD", "");
    EXPECT_EQ(m_settings->SetViz3DFixedAccuracy(0.005f), S_OK);
    EXPECT_EQ(m_settings->SetViz2DFixedAccuracy(0.005f), E_FAIL);
}

TEST_F(VisualizationSettings, ALockedSettingKeepsItsValue)
{
    EXPECT_EQ(ZelGetLockStaticLOD(), 'V');
    // Any value but 0 locks, and the functions return 0 on success.
    for (auto lock : {ZelSetLockStaticLOD, ZelSetLockBackgroundRGB, ZelSetLockBackFaceCullingMode, ZelSetLockOutline,
                      ZelSetLock2DAccuracyMode, ZelSetLockAccuratePickingWindowSize})
        EXPECT_EQ(lock(7), 0);
    EXPECT_EQ(ZelGetLockStaticLOD(), 'L');

    // The free functions are called without looking at a result, so the refusal shows only in the
    // unchanged value; the interface reports E_FAIL.
    ZelSetStaticLOD(9);
    ZelSetOutline(1);
    EXPECT_EQ(ZelGetStaticLOD(), 0.5f);
    EXPECT_EQ(ZelGetOutline(), 0);
    EXPECT_EQ(m_settings->SetBackgroundRGB(9, 9, 9), E_FAIL);
    EXPECT_EQ(Get(ZelGetBackgroundRGB), (Colour{0, 0, 51}));
    EXPECT_EQ(m_settings->SetBackFaceCullingMode(static_cast<unsigned char>(1)), E_FAIL);
    EXPECT_EQ(ZelGetBackFaceCullingMode(), 0);

    // The accuracy mode is locked above. The setter must refuse before it writes, so the ratio
    // stays 0.02 as well, while the fixed accuracy needs no change of mode and goes through.
    EXPECT_EQ(m_settings->SetViz2DProportionnalAccuracy(0.5f), E_FAIL); // would need the other accuracy mode
    EXPECT_EQ(ZelGet2DProportionnalAccuracy(), 0.02f);
    EXPECT_EQ(m_settings->SetViz2DFixedAccuracy(0.5f), S_OK);

    // Unlocked just long enough to store 9, which differs from the built-in 0.5 and so shows
    // whether the reset respects the lock.
    ZelSetLockStaticLOD(0);
    ZelSetStaticLOD(9);
    ZelSetLockStaticLOD(1);
    ZelInitializeVisualizationRepository(1, 0); // even the built-in values don't go over a lock
    EXPECT_EQ(ZelGetStaticLOD(), 9);
}

TEST_F(VisualizationSettings, UnusableStoredValuesGiveWayToDefaults)
{
    Store<unsigned int>("NumberFPS", {0});
    // This number is too large for a signed int, which is what the getter returns.
    Store<unsigned int>("BorderEdgesThickness", {4000000000u});
    Store<unsigned int>("FullSceneAntiAliasingMode", {1});
    Store<unsigned int>("BackFaceCullingMode", {9});
    // A single bad component makes the whole colour fall back to its default.
    Store<unsigned int>("Background", {1, 2, 300});
    Store<unsigned int>("PickingWindowSize", {3});
    // More than the picking window of 3 stored above; the loaded value comes out as 3.
    Store<unsigned int>("AccuratePickingWindowSize", {50});
    // 0 is a valid value that differs from the default 1, so it has to survive among the unusable
    // ones.
    Store<unsigned int>("UndoMode", {0});
    Store<float>("StaticLOD", {NAN});
    Store<float>("3DFxAccuracy", {0.005f}); // allowed to some users
    StartSession();
    EXPECT_EQ(ZelGetNumberOfMinimumFPS(), 10);
    EXPECT_EQ(ZelGetBorderEdgesThickness(), 3);
    EXPECT_EQ(ZelGetFullSceneAntiAliasingMode(), 0);
    EXPECT_EQ(ZelGetBackFaceCullingMode(), 0);
    EXPECT_EQ(Get(ZelGetBackgroundRGB), (Colour{0, 0, 51}));
    EXPECT_EQ(ZelGetAccuratePickingWindowSize(), 3);
    EXPECT_EQ(ZelGetUndoMode(), 0);
    EXPECT_EQ(ZelGetStaticLOD(), 0.5f);
    // Loading keeps this value, although the setter accepts it only when the environment variable
    // is set.
    EXPECT_EQ(ZelGet3DFixedAccuracy(), 0.005f);

    // The folders are let go before the database file is overwritten, and the next session opens
    // it anew.
    ZelSetSettingFolders(nullptr, nullptr);
    m_folder.Write("user/settings.sqlite", "not a database at all");
    StartSession();
    // With an unreadable file the default 1 is back. The lines after it make sure that settings
    // can be saved and found again in the same place.
    EXPECT_EQ(ZelGetUndoMode(), 1);
    ZelSetUndoMode(0);
    ZelSaveVisualizationRepository();
    StartSession();
    EXPECT_EQ(ZelGetUndoMode(), 0);
}

TEST_F(VisualizationSettings, OldRepositoriesKeepTheirValues)
{
    // Clears the user's values first, so that the repository holds only the old keys stored below.
    ZelGetVisualizationRepository()->ResetToAdminValues();
    Store<float>("StaticLOD", {5.7f}); // from before the culling sizes
    // Old repositories kept many integers in one array. Slot 22 is read as the outline, giving 3,
    // while the 2 in slot 37 gives way to the 7 stored under UndoMode.
    std::vector<unsigned int> packed(89);
    packed[22] = 3;
    packed[37] = 2;
    Store("Integers", packed);
    Store<unsigned int>("UndoMode", {7});
    StartSession();
    // Without a culling size of its own, the static one is taken from StaticLOD with the fraction
    // cut off, 5.7 becoming 5. No dynamic value was stored, so that one has its default 3.
    EXPECT_EQ(ZelGetStaticCull(), 5);
    EXPECT_EQ(ZelGetDynamicCull(), 3);
    EXPECT_EQ(ZelGetOutline(), 3);
    EXPECT_EQ(ZelGetUndoMode(), 7); // its own key wins
}

TEST_F(VisualizationSettings, EachGroupGoesBackToTheAdministratorsValues)
{
    Store<unsigned int>("NumberFPS", {25}); // by the administrator
    // Store writes to the user's place, so the administrator's folder is passed as the user's for
    // one write. StartSession then puts the folders back, and 25 has become the administrator's
    // value.
    ZelSetSettingFolders((m_folder / "administrator").c_str(), (m_folder / "none").c_str());
    Store<unsigned int>("NumberFPS", {25});
    StartSession();

    // Original is the value a reset must bring back: 25 from the administrator, otherwise the
    // default. Rows with group 0 belong to none of the numbered groups and go back only when
    // everything does.
    const struct {
        void (*set)(int);
        int (*get)();
        int group, original;
    } rows[] = {{ZelSetNumberOfMinimumFPS, ZelGetNumberOfMinimumFPS, 1, 25},
                {ZelSetHiddenEdgeMode, ZelGetHiddenEdgeMode, 1, 0},
                {ZelSetFlySpeedMode, ZelGetFlySpeedMode, 2, 0},
                {ZelSetSharpeSmoothEdgesRatio, ZelGetSharpeSmoothEdgesRatio, 3, 0},
                {ZelSetAxisSystemLength, ZelGetAxisSystemLength, 4, 10},
                {ZelSetAmbientActivation, ZelGetAmbientActivation, 5, 1},
                {ZelSetLineicWqsMode, ZelGetLineicWqsMode, 0, 0},
                {ZelSetCompassConfiguration, ZelGetCompassConfiguration, 0, 0}};
    // -1 and 7 name no group and must leave all rows alone.
    for (int group : {-1, 1, 2, 3, 4, 5, 7, 0}) {
        SCOPED_TRACE(group);
        // Every pass first moves each setting off its original value: to 0 where that is 1,
        // otherwise to 1.
        for (const auto& row : rows) row.set(row.original == 1 ? 0 : 1);
        ZelInitializeVisualizationRepository(2, group);
        for (const auto& row : rows) {
            // Group 3 takes in group 4 too, so the axis length goes back to 10 with either; group
            // 4 doesn't reset the ratio of group 3.
            const bool isReset = group == 0 || group == row.group || (group == 3 && row.group == 4);
            // Comparing with isReset in both directions finds settings that were missed as well as
            // settings that were reset by mistake.
            EXPECT_EQ(row.get() == row.original, isReset) << row.group << ": " << row.get();
        }
    }
}

TEST_F(VisualizationSettings, RollbackGoesBackToTheLastCommit)
{
    ZelSetFlySpeed(100);
    ZelSetOutline(1);
    ZelCommitVisualizationRepository();
    ZelSetFlySpeed(500);
    ZelSetOutline(2);
    // Nothing was set for this one before the commit, so the rollback must return it to the
    // default 1.
    ZelSetUndoMode(0); // without a committed value
    ZelRollbackVisualizationRepository();
    EXPECT_EQ(ZelGetFlySpeed(), 100);
    EXPECT_EQ(ZelGetOutline(), 1);
    EXPECT_EQ(ZelGetUndoMode(), 1);

    // The built-in values replace the committed ones as well: 100 and 1 both become 0.
    ZelInitializeVisualizationRepository(1, 0);
    EXPECT_EQ(ZelGetFlySpeed(), 0);
    EXPECT_EQ(ZelGetOutline(), 0);
    // The built-in green component is 118, unlike the 128 that an empty repository gives in the
    // first test.
    EXPECT_EQ(Get(ZelGetSelectedElementRGB), (Colour{255, 118, 0}));
}

TEST_F(VisualizationSettings, SettingsThatFollowOthers)
{
    ZelSet2DFixedAccuracy(5);
    // Setting the proportional accuracy also switches the mode to 0, but the fixed accuracy keeps
    // its 5 for when the mode changes back.
    ZelSet2DProportionnalAccuracy(0.5f);
    EXPECT_EQ(ZelGet2DAccuracyMode(), 0);
    EXPECT_EQ(ZelGet2DFixedAccuracy(), 5);

    ZelSetPickingWindowSize(20);
    ZelSetAccuratePickingWindowSize(15);
    // Shrinking the picking window to 6 pulls the accurate one down from 15, so that it never
    // exceeds the window around it.
    ZelSetPickingWindowSize(6);
    EXPECT_EQ(ZelGetAccuratePickingWindowSize(), 6);

    // On and off stay inside the pair of modes.
    const struct {
        int mode;
        unsigned char on;
        int result;
    } rows[] = {{0, 1, 1}, {1, 0, 0}, {2, 0, 3}, {3, 1, 2}, {9, 0, 0}};
    // The modes form the pairs 0 and 1, and 2 and 3, with 1 and 2 meaning on. Switching 2 off
    // therefore gives 3 and not 0. 9 is no mode and ends up as 0.
    for (const auto& row : rows) {
        ZelSetBackFaceCullingMode(row.mode);
        m_settings->SetBackFaceCullingMode(row.on);
        EXPECT_EQ(ZelGetBackFaceCullingMode(), row.result);
        unsigned char on = 7;
        m_settings->GetBackFaceCullingMode(on);
        EXPECT_EQ(on, row.on);
    }
}

TEST_F(VisualizationSettings, GettersWithAWayOfTheirOwn)
{
    ZelSetGravity(1);
    EXPECT_EQ(ZelGetGravity(), 2);
    ZelSetShaderMode(1);
    EXPECT_EQ(ZelGetShaderMode(), 0);

    ZelSetMinimumSpaceFPSMode(1);
    // While a space device is active, the getter for the minimum frame rate mode answers with the
    // space setting. Once it is inactive the ordinary mode, still 0, is back.
    SetSpaceDeviceActive(1);
    EXPECT_EQ(ZelGetMinimumFPSMode(), 1);
    SetSpaceDeviceActive(0);
    EXPECT_EQ(ZelGetMinimumFPSMode(), 0);

    // This getter keeps the value from the start of the session, and only the instant one follows
    // the change. The test compares with whatever value it finds, so it doesn't depend on the
    // default.
    const int atStart = ZelGetIsoparGeneration();
    ZelSetIsoparGeneration(!atStart);
    EXPECT_EQ(ZelGetIsoparGeneration(), atStart);
    EXPECT_EQ(ZelGetInstantIsoparGeneration(), !atStart);

    // The ratio is stretched linearly from 0.1..1 to 0.3..1. For 0.55 that is 0.3 + 0.45 * 0.7 /
    // 0.9 = 0.65.
    for (const auto& [ratio, stretched] : {std::pair{0.1f, 0.3f}, {0.55f, 0.65f}, {1.0f, 1.0f}}) {
        ZelSet3DCurveAccuracy(ratio);
        EXPECT_NEAR(ZelGetRealYx3DCurveAccuracy(), stretched, 1e-6);
    }
    // Modes 0 to 2 are kept; 3 and -1 both turn into 0.
    for (const auto& [mode, kept] : {std::pair{2, 2}, {3, 0}, {1, 1}, {-1, 0}}) {
        ZelSetWysiwygMode(mode);
        EXPECT_EQ(ZelGetWysiwygMode(), kept);
    }
}

TEST_F(VisualizationSettings, NewColourMapsTakeTheUsersColours)
{
    ZelSetBackgroundRGB(255, 255, 255);
    ZelSetHandlesRGB(0, 51, 255);
    // Built after the colours are set, because a map takes them over when it is created.
    const ZelColorMap map;
    float red, green, blue;
    map.GetColor(ZelColorHandle, &red, &green, &blue);
    // Components from 0 to 255 become fractions of 1, so 51 is 51 / 255 = 0.2.
    EXPECT_FLOAT_EQ(green, 0.2f);
    EXPECT_EQ(blue, 1);
    map.GetColor(ZelColorForeground, &red, &green, &blue);
    // On a white background the foreground has to come out dark.
    EXPECT_EQ(red, 0);
}

TEST_F(VisualizationSettings, DialogsReachTheOneControllerByName)
{
    void* found = nullptr;
    ASSERT_EQ(ZelInstantiateComponent("ZelVizVisualizationSettingCtrl", IID_ZelISysSettingController, &found), S_OK);
    const auto whole = ZelRef<ZelISysSettingController>::Take(
        static_cast<ZelISysSettingController*>(static_cast<ZelBaseUnknown*>(found)));
    // The component found by name must be the very object that the static function returns, or the
    // dialogs would change settings that nobody else sees.
    EXPECT_EQ(whole->GetImpl(), Controller());
    EXPECT_EQ(ZelVizVisualizationSettingCtrl::GetTheController(IID_IUnknown, nullptr), E_FAIL);

    EXPECT_EQ(m_settings->SetOtherSelectionTimeout(4), S_OK);
    // Nothing was committed before, so the rollback drops the 4 and the default 2 is back.
    whole->Rollback();
    EXPECT_EQ(ZelGetOtherSelectionTimeout(), 2);

    ZelSettingInfo info;
    // Asserted rather than expected, because the lock below is set through this info and needs it
    // filled in.
    ASSERT_EQ(m_settings->GetOtherSelectionTimeoutInfo(&info), S_OK);
    EXPECT_EQ(m_settings->GetStereoModeInfo(nullptr), E_INVALIDARG);
    EXPECT_EQ(info.SetLock(1), S_OK);
    EXPECT_EQ(ZelGetLockOtherSelectionTimeout(), 'L');

    // A local array, as the reset takes pointers to modifiable characters and a string literal
    // can't be passed. The name is the attribute's, so the reset has to find the key it is stored
    // under.
    char name[] = "OtherSelectionTimeoutActivity"; // stored under "Selection"
    char* names[] = {name};
    ZelSetOtherSelectionTimeoutActivity(1);
    whole->ResetToAdminValues(names, 1);
    EXPECT_EQ(ZelGetOtherSelectionTimeoutActivity(), 0);
}

TEST_F(VisualizationSettings, RendersReadWhileTheUserChanges)
{
    // Shared by both threads, hence atomic.
    std::atomic<bool> isOver = false;
    std::thread render([&] {
        while (!isOver) {
            const int frames = ZelGetNumberOfMinimumFPS();
            // 20 and 30 come from the loop below and 10 is the default; any other number would
            // mean that a reader saw a half loaded state. A failure leaves only the lambda, so the
            // thread ends and can still be joined.
            ASSERT_TRUE(frames == 20 || frames == 30 || frames == 10) << frames;
        }
    });
    for (int i = 0; i < 200; ++i) {
        ZelSetNumberOfMinimumFPS(i % 2 ? 20 : 30);
        // Reloading on every turn is the point of the test, since it replaces the values while the
        // other thread reads them.
        ZelInitializeVisualizationRepository(0, 0);
    }
    // Has to come before the join, which would otherwise wait for a loop that doesn't end.
    isOver = true;
    render.join();
}
}
