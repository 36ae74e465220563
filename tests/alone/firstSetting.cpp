// The first use of the settings happens once in a process.
#include "kernel/settings/ZelVisualizationSettings.h"
#include "platform/settings/ZelSettingRepository.h"
#include "tests/support/TemporaryFolder.h"

#include <latch>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

TEST(VisualizationSettings, ManyThreadsMayAskFirst)
{
    const TemporaryFolder folder;
    ZelSetSettingFolders(folder.Path().c_str(), (folder / "administrator").c_str());
    const unsigned int stored = 1;
    ZelSettingRepository* repository = ZelSettingRepository::GetRepository("VisualizationRepository");
    repository->WriteSetting("Isopar Generation", &stored, 1);
    repository->WriteSetting("FlySpeed", &stored, 1);

    constexpr int count = 8;
    std::latch start(count);
    std::vector<std::thread> threads;
    for (int i = 0; i < count; ++i)
        threads.emplace_back([&start, i] {
            start.arrive_and_wait();
            EXPECT_EQ(i % 2 ? ZelGetFlySpeed() : ZelGetIsoparGeneration(), 1);
            EXPECT_EQ(ZelGetDynamicCull(), 3);
        });
    for (std::thread& thread : threads) thread.join();

    int culling = 0;
    EXPECT_EQ(repository->ReadSetting("DynamicCull", &culling, 1), 1);
    EXPECT_EQ(culling, 3);

    ZelSetIsoparGeneration(0); // counts from the next session on
    EXPECT_EQ(ZelGetIsoparGeneration(), 1);
    EXPECT_EQ(ZelGetInstantIsoparGeneration(), 0);
    ZelSetSettingFolders(nullptr, nullptr);
}
