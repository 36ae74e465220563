#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "tests/support/Surroundings.h"

#include <gtest/gtest.h>

namespace {
TEST(GPUStorages, AnIdIsFreeAgainOnceNoContextHasIt)
{
    ZelVisGPUStorageManager first(nullptr), second(nullptr);
    const unsigned int id = first.CreateStorage(0, 0);
    EXPECT_EQ(second.GetStorage(id, 0), nullptr);
    EXPECT_EQ(second.CreateStorage(id, 0), id);
    const uint32_t memory = first.GetFreeMemory();
    for (ZelVisGPUStorageManager* manager : {&first, &second}) {
        manager->GetStorage(id, 0)->size = 100;
        manager->GetStorage(id, 0)->frame = manager->GetFrame();
    }

    ZelVisGPUStorageManager::sFreeStorageInAllManagers(id, 0);
    for (const unsigned int unknown : {0u, id + 1000, ZelNoStorage - 1, ZelNoStorage})
        ZelVisGPUStorageManager::sFreeStorageInAllManagers(unknown, 0);
    ZelVisGPUStorageManager::sFreeStorageInAllManagers(id, 99);
    EXPECT_EQ(first.CreateStorage(0, 0), id + 1) << "nobody has deleted the other one yet";

    ZelVisGPUStorageManager::sFreeStorageInAllManagers();
    EXPECT_EQ(first.GetFreeMemory(), memory + 100);
    EXPECT_EQ(second.GetFreeMemory(), memory + 100);
    ZelVisGPUStorageManager younger(nullptr);
    EXPECT_EQ(younger.CreateStorage(0, 0), id);
    ASSERT_TRUE(younger.GetStorage(id, 0));
    EXPECT_EQ(first.GetStorage(id, 0)->frame, 0);
    EXPECT_EQ(younger.CreateStorage(0, 0), id + 2);
    EXPECT_EQ(younger.CreateStorage(0, 99), 0u);
}

TEST(GPUStorages, TheirMemoryIsThatOfTheCardUnlessTheUserSaysOtherwise)
{
    const struct {
        const char* given;
        unsigned int ofCard, expected;
    } cases[] = {{nullptr, 256u << 20, 192u << 20}, {nullptr, 100u << 20, 0}, {"1000000", 256u << 20, 1000000}};
    const unsigned int before = HardwareVideoMemorySize;
    for (const auto& c : cases) {
        const EnvironmentVariable given("ZELGFXMEM", c.given);
        HardwareVideoMemorySize = c.ofCard;
        EXPECT_EQ(ZelVisGPUStorageManager(nullptr).GetFreeMemory(), c.expected);
    }
    HardwareVideoMemorySize = before;
}
}
