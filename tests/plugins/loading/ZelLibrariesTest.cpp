#include "platform/framework/ZelLibraries.h"
#include "kernel/gpu/ZelDriverEntries.h"
#include "platform/framework/ZelString.h"
#include "platform/framework/ZelTie.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <thread>

namespace {
TEST(ZelLibraries, CallsIntoALibraryByName)
{
    void* entry = ZelGetEntryPoint("libZelVisTesselation", "Driver_Tesselation");
    ASSERT_NE(entry, nullptr);
    EXPECT_EQ(ZelGetEntryPoint("ZelVisTesselation", "Driver_Tesselation"), entry);
    EXPECT_EQ(ZelGetFunctionAddress("libZelVisTesselation.so", "Driver_Tesselation"), entry);
    EXPECT_EQ(ZelGetEntryPoint("libZelVisTesselation", "NoSuchEntry"), nullptr);
    EXPECT_NE(ZelGetEntryPoint("libZelVisTesselation"), nullptr);

    auto* square = static_cast<float*>(std::calloc(8, sizeof(float)));
    square[2] = square[4] = square[5] = square[7] = 1;
    int size = 4, primitives = 0, *counts = nullptr, *kinds = nullptr, *indices = nullptr, vertices = 0;
    reinterpret_cast<decltype(&Driver_Tesselation)>(entry)(&square, 1, &size, &primitives, &counts, &kinds, &indices,
                                                           &vertices, 0);
    ASSERT_EQ(primitives, 1);
    EXPECT_EQ(counts[0], 6);
    for (void* block : {static_cast<void*>(square), static_cast<void*>(counts), static_cast<void*>(kinds),
                        static_cast<void*>(indices)})
        std::free(block);
}

TEST(ZelLibraries, LoadsForManyThreadsLibrariesThatAskForEachOther)
{
    const char* const entries[][2] = {{"ZelTestFirst", "FirstHasSibling"}, {"ZelTestSecond", "SecondHasSibling"}};
    void* seen[8];
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&, i] {
            void* component = nullptr; // asks the registries that the libraries are filling
            ZelInstantiateComponent("ZelTestComponent", IID_IUnknown, &component);
            if (component) static_cast<ZelBaseUnknown*>(component)->Release();
            seen[i] = ZelGetEntryPoint(entries[i % 2][0], entries[i % 2][1]);
        });
    for (std::thread& thread : threads) thread.join();
    for (int i = 0; i < 8; ++i) {
        ASSERT_NE(seen[i], nullptr);
        EXPECT_EQ(seen[i], seen[i % 2]);
        EXPECT_EQ(reinterpret_cast<int (*)()>(seen[i])(), 1);
    }
    void* component = nullptr;
    ASSERT_EQ(ZelInstantiateComponent("ZelTestComponent", IID_IUnknown, &component), S_OK);
    EXPECT_STREQ(static_cast<ZelBaseUnknown*>(component)->IsA(), "ZelTestComponent");
    static_cast<ZelBaseUnknown*>(component)->Release();
}

TEST(ZelLibraries, RemembersWhatIsNotThere)
{
    for (const char* name : {"", "lib", ".so", "../libZelVisTesselation", "/lib/x86_64-linux-gnu/libm.so"})
        EXPECT_EQ(ZelGetEntryPoint(name), nullptr) << name;
    EXPECT_EQ(ZelGetEntryPoint(nullptr), nullptr);

    // Callers ask again for each image: only the first question may go to the disk.
    const std::string folder(ZelGetLibraryFolder()), late = folder + "/libZelComesTooLate.so";
    testing::internal::CaptureStderr();
    EXPECT_EQ(ZelGetEntryPoint("ZelComesTooLate"), nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    std::filesystem::create_symlink(folder + "/libZelVisTesselation.so", late);
    EXPECT_EQ(ZelGetEntryPoint("ZelComesTooLate"), nullptr);
    std::filesystem::remove(late);
}

TEST(ZelLibraries, LoadsForClassesOnlyWhatTheCatalogueNames)
{
    ZelString library("as it was");
    EXPECT_EQ(ZelSysGetLibNameFromCtlg("libm", "ZelProtocolXMLStream", library), -1);
    EXPECT_EQ(ZelSysGetLibNameFromCtlg(nullptr, nullptr, library), -1);
    EXPECT_EQ(library, "as it was");
    EXPECT_EQ(ZelSysGetLibNameFromCtlg("Zel3DBagRep", "ZelProtocolXMLStream", library), 0);
    EXPECT_EQ(library, "libZelVisXMLStream");
}
}
