#include "platform/framework/ZelString.h"
#include "platform/settings/ZelSysPreferenceRepository.h"
#include "platform/storage/Database.h"
#include "tests/support/ChildProcess.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>

using namespace zel;

namespace {
class ZelSettings : public testing::Test {
protected:
    void SetUp() override { StartSession(); }
    void TearDown() override { ZelSetSettingFolders(nullptr, nullptr); }

    ZelSettingRepository* StartSession() // as a new process of the user would
    {
        ZelSetSettingFolders((folder / "user").c_str(), (folder / "administrator").c_str());
        return ZelSettingRepository::GetRepository("Viewer");
    }
    ZelSettingRepository* StartAdministratorsSession()
    {
        ZelSetSettingFolders((folder / "administrator").c_str(), (folder / "none").c_str());
        return ZelSettingRepository::GetRepository("Viewer");
    }
    std::string UserFile() const { return folder / "user/settings.sqlite"; }

    TemporaryFolder folder;
};

int Value(ZelSettingRepository* repository, const char* key)
{
    int value = -7;
    repository->ReadSetting(key, &value, 1);
    return value;
}
bool Set(ZelSettingRepository* repository, const char* key, int value)
{
    return repository->WriteSetting(key, &value, 1) == 1;
}
char LockOf(ZelSettingRepository* repository, const char* key)
{
    char lock = '-';
    repository->GetLock(key, lock);
    return lock;
}

TEST_F(ZelSettings, ReadsWhatFitsTheTypeAndTheCount)
{
    ZelSettingRepository* repository = StartSession();
    const unsigned colour[] = {0, 0, 51};
    const double numbers[] = {NAN, -0.0, 1e300};
    EXPECT_EQ(repository->WriteSetting("Background", colour, 3), 3);
    EXPECT_EQ(repository->WriteSetting("Numbers", numbers, 3), 3);
    EXPECT_EQ(repository->SaveRepository(), 0);

    repository = StartSession();
    EXPECT_EQ(repository->IsPresent("Background", "int"), 3);
    EXPECT_EQ(repository->IsPresent("Background", "float"), 0);
    EXPECT_EQ(repository->IsPresent("background", "int"), 0);
    int found[5] = {9, 9, 9, 9, 9};
    EXPECT_EQ(repository->ReadSetting("Background", found, 2), 2);
    EXPECT_EQ(found[2], 9);
    EXPECT_EQ(repository->ReadSetting("Background", found, 5), 3);
    EXPECT_EQ(found[2], 51);
    EXPECT_EQ(found[3], 9);
    float real = 5;
    EXPECT_EQ(repository->ReadSetting("Background", &real, 1), 0);
    EXPECT_EQ(repository->ReadSetting("absent", &real, 1), 0);
    EXPECT_EQ(real, 5);
    double read[3] = {};
    EXPECT_EQ(repository->ReadSetting("Numbers", read, 3), 3);
    EXPECT_TRUE(std::isnan(read[0]) && std::signbit(read[1]) && read[2] == 1e300);
}

TEST_F(ZelSettings, LiveThroughCommitRollbackResetLockAndSave)
{
    ZelSettingRepository* r = StartAdministratorsSession();
    EXPECT_TRUE(Set(r, "given", 1) && Set(r, "fixed", 2));
    EXPECT_EQ(r->Lock("fixed"), S_OK);
    EXPECT_EQ(r->SaveRepository(), 0);

    r = StartSession();
    const auto state = [&] { // the values and locks of all keys as one text
        std::string text;
        for (const char* key : {"given", "fixed", "own"}) text += std::to_string(Value(r, key)) + LockOf(r, key) + " ";
        return text;
    };
    const char* const given = "given";
    const char* const some[] = {"absent", "own"};
    struct {
        const char* name;
        std::function<void()> act;
        const char* expected;
    } const steps[] = {
        {"start", [] {}, "1- 2A -7- "},
        {"write", [&] { EXPECT_TRUE(Set(r, "given", 10) && Set(r, "own", 30)); }, "10- 2A 30- "},
        {"write a fixed one", [&] { EXPECT_FALSE(Set(r, "fixed", 5)); }, "10- 2A 30- "},
        {"unlock a fixed one", [&] { EXPECT_EQ(r->Unlock("fixed"), E_FAIL); }, "10- 2A 30- "},
        {"roll back to the start", [&] { r->Rollback(); }, "1- 2A -7- "},
        {"write and commit", [&] { Set(r, "given", 11), Set(r, "own", 31), r->Commit(); }, "11- 2A 31- "},
        {"lock", [&] { EXPECT_EQ(r->Lock("own"), S_OK); }, "11- 2A 31L "},
        {"write a locked one", [&] { EXPECT_FALSE(Set(r, "own", 5)); }, "11- 2A 31L "},
        {"roll back the lock", [&] { r->Rollback(); }, "11- 2A 31- "},
        {"reset one", [&] { r->ResetToAdminValues(&given, 1); }, "1- 2A 31- "},
        {"reset others", [&] { r->ResetToAdminValues(some, 2); }, "1- 2A -7- "},
        {"roll back the resets", [&] { r->Rollback(); }, "11- 2A 31- "},
        {"forget without saving", [&] { r = StartSession(); }, "1- 2A -7- "},
        {"write, lock and save", [&] { Set(r, "own", 32), r->Lock("own"), r->SaveRepository(); }, "1- 2A 32L "},
        {"start again", [&] { r = StartSession(); }, "1- 2A 32L "},
        {"unlock and save", [&] { r->Unlock("own"), r->SaveRepository(), r = StartSession(); }, "1- 2A 32- "},
        {"reset all and save", [&] { r->ResetToAdminValues(), r->SaveRepository(), r = StartSession(); }, "1- 2A -7- "},
    };
    for (const auto& step : steps) {
        step.act();
        EXPECT_EQ(state(), step.expected) << step.name;
    }
}

TEST_F(ZelSettings, TwoSessionsKeepEachOthersChanges)
{
    ZelSettingRepository* repository = StartSession();
    Set(repository, "shared", 1);
    Set(repository, "gone", 1);
    ASSERT_EQ(repository->SaveRepository(), 0);

    Set(repository, "mine", 1); // written and neither committed nor saved: must not stop the other session
    const pid_t other = StartChild([&] {
        const bool isWritten = Set(repository, "theirs", 2) && Set(repository, "shared", 2);
        const char* gone = "gone";
        repository->ResetToAdminValues(&gone, 1);
        return isWritten && repository->SaveRepository() == 0 ? 0 : 1;
    });
    EXPECT_EQ(WaitForChild(other), 0);
    const pid_t undecided = StartChild([&] {
        Set(repository, "mine", 9);
        repository->Rollback();
        return repository->SaveRepository();
    });
    EXPECT_EQ(WaitForChild(undecided), 0);
    ASSERT_EQ(repository->SaveRepository(), 0);

    repository = StartSession();
    EXPECT_EQ(Value(repository, "mine"), 1);
    EXPECT_EQ(Value(repository, "theirs"), 2);
    EXPECT_EQ(Value(repository, "shared"), 2);
    EXPECT_EQ(Value(repository, "gone"), -7);
}

TEST_F(ZelSettings, AKilledWriterLeavesTheLastSavedState)
{
    const auto key = [](int i) { return "key" + std::to_string(i); };
    std::mt19937 random(11);
    int state = 0;
    for (int round = 0; round < 40; ++round) {
        ZelSettingRepository* repository = nullptr;
        const int saved = SaveUntilKilled(1 + int(random() % 3), random() % 5000, [&, next = state]() mutable {
            if (!repository) repository = StartSession();
            const std::vector<int> values(200, ++next); // together many pages of the file
            for (int i = 0; i < 60; ++i)
                if (repository->WriteSetting(key(i).c_str(), values.data(), 200) != 200) return false;
            return repository->SaveRepository() == 0;
        });
        ASSERT_GT(saved, 0);

        repository = StartSession();
        const int found = Value(repository, key(0).c_str());
        EXPECT_GE(found, state + saved);
        state = found;
        for (int i = 0; i < 60; ++i) {
            std::vector<int> values(200);
            ASSERT_EQ(repository->ReadSetting(key(i).c_str(), values.data(), 200), 200);
            ASSERT_EQ(values, std::vector<int>(200, state)) << i;
        }
    }
    EXPECT_FALSE(std::filesystem::exists(UserFile() + ".damaged"));
}

TEST_F(ZelSettings, ADamagedFileIsMovedAside)
{
    Set(StartAdministratorsSession(), "given", 1);
    ASSERT_EQ(ZelSettingRepository::GetRepository("Viewer")->SaveRepository(), 0);

    ZelSettingRepository* repository = StartSession();
    const std::vector<char> text(9000, 't'); // reaches over several pages, where a missing end would read as zeros
    Set(repository, "given", 10);
    repository->WriteSetting("text", text.data(), 9000);
    ASSERT_EQ(repository->SaveRepository(), 0);
    std::string whole(std::filesystem::file_size(UserFile()), ' ');
    std::ifstream(UserFile(), std::ios::binary).read(whole.data(), std::streamsize(whole.size()));

    testing::internal::CaptureStderr();
    int count = 0;
    for (size_t size = 1; size < whole.size(); size += 1021, ++count) {
        std::ofstream(UserFile(), std::ios::binary) << whole.substr(0, size);
        std::filesystem::remove(UserFile() + ".damaged");
        repository = StartSession();
        EXPECT_EQ(Value(repository, "given"), 1) << size;
        EXPECT_EQ(repository->IsPresent("text", "char"), 0) << size;
        EXPECT_EQ(std::filesystem::file_size(UserFile() + ".damaged"), size);
        EXPECT_TRUE(Set(repository, "given", 5));
        EXPECT_EQ(repository->SaveRepository(), 0);
        EXPECT_EQ(Value(StartSession(), "given"), 5);
    }
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_EQ(std::count(said.begin(), said.end(), '\n'), count) << said;

    // Damaged while the session ran: it still has all values and writes them to a new file.
    repository = StartSession();
    repository->WriteSetting("text", text.data(), 9000);
    ASSERT_EQ(repository->SaveRepository(), 0);
    std::ofstream(UserFile(), std::ios::binary) << whole.substr(0, 5000);
    Set(repository, "own", 3);
    EXPECT_EQ(repository->SaveRepository(), 0);
    repository = StartSession();
    EXPECT_EQ(Value(repository, "given"), 5);
    EXPECT_EQ(Value(repository, "own"), 3);
    EXPECT_EQ(repository->IsPresent("text", "char"), 9000);
}

TEST_F(ZelSettings, WhatCantBeReadOrWrittenIsReported)
{
    // A sound database of somebody else stays as it is.
    std::filesystem::create_directories(folder / "user");
    Database foreign;
    ASSERT_EQ(foreign.Open(UserFile().c_str(), SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE), SQLITE_OK);
    ASSERT_EQ(foreign.Run("CREATE TABLE theirs(x); INSERT INTO theirs VALUES(1)"), SQLITE_OK);
    foreign.Close();
    const auto size = std::filesystem::file_size(UserFile());
    ZelSettingRepository* repository = StartSession();
    int value = 4;
    EXPECT_EQ(repository->ReadSetting("own", &value, 1), -1);
    EXPECT_EQ(repository->WriteSetting("own", &value, 1), -1);
    EXPECT_EQ(repository->SaveRepository(), -1);
    EXPECT_EQ(std::filesystem::file_size(UserFile()), size);

    ZelSetSettingFolders("/proc/nowhere", (folder / "none").c_str());
    repository = ZelSettingRepository::GetRepository("Viewer");
    EXPECT_TRUE(Set(repository, "own", 1));
    EXPECT_EQ(repository->SaveRepository(), -1);
    EXPECT_EQ(Value(repository, "own"), 1);
}

TEST_F(ZelSettings, PreferencesAreATreeOfExactTypes)
{
    EXPECT_FALSE(ZelSysPreferenceRepository::GetPreferenceRepository("Other"));
    const char* const name = "VisInfiniteEnvironment_CustomEnv";
    ZelSysPreferenceRepository* tree = ZelSysPreferenceRepository::GetPreferenceRepository(name);
    ASSERT_TRUE(tree);

    const float plane[] = {1, 2, 3};
    const unsigned total = 2;
    const ZelString text = "Sky";
    EXPECT_EQ(tree->WritePreference("Sky.Plane", plane, 3), 1);
    EXPECT_EQ(tree->WritePreference("Sky", &text), 1);
    EXPECT_EQ(tree->WritePreference("Skyline", &total, 1), 1);
    EXPECT_EQ(tree->WritePreference("Total", &total, 1), 1);
    EXPECT_EQ(tree->SaveRepository(), 0);

    StartSession();
    tree = ZelSysPreferenceRepository::GetPreferenceRepository(name);
    float found[4] = {9, 9, 9, 9};
    int number = 9;
    ZelString word;
    EXPECT_EQ(tree->ReadPreference("Sky.Plane", found, 4), 0);
    EXPECT_EQ(found[0], 9);
    EXPECT_EQ(tree->ReadPreference("Sky.Plane", found, 2), 1);
    EXPECT_EQ(found[1], 2);
    EXPECT_EQ(tree->IsPresent("Total", "int"), 0);
    EXPECT_NE(tree->IsPresent("Total", "unsigned int"), 0);
    EXPECT_EQ(tree->ReadPreference("Total", &number, 1), 0);
    EXPECT_EQ(tree->ReadPreference("Sky", &word), 1);
    EXPECT_TRUE(word == "Sky");

    tree->DelPreferenceTree("Sky");
    EXPECT_EQ(tree->IsPresent("Sky", "ZelString") + tree->IsPresent("Sky.Plane", "float"), 0);
    EXPECT_NE(tree->IsPresent("Skyline", "unsigned int"), 0);
    tree->DelPreference("Skyline");
    tree->DelPreference("absent");
    EXPECT_EQ(tree->SaveRepository(), 0);
    StartSession();
    tree = ZelSysPreferenceRepository::GetPreferenceRepository(name);
    EXPECT_EQ(tree->IsPresent("Skyline", "unsigned int"), 0);
    EXPECT_NE(tree->IsPresent("Total", "unsigned int"), 0);
}
}
