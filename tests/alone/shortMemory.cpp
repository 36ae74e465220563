// What is saved while memory is short: every allocation of each save fails once, alone and with all that follow it.
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelString.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/settings/ZelSettingRepository.h"
#include "platform/storage/ZelStorage.h"
#include "tests/support/TemporaryFolder.h"

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <functional>
#include <iterator>
#include <new>

#include <gtest/gtest.h>

namespace {
long s_left = -1; // allocations before the memory is short; below 0: it never is
bool s_staysShort = false;

void* Allocate(size_t size)
{
    if (s_left == 0) {
        if (!s_staysShort) s_left = -1;
        return nullptr;
    }
    if (s_left > 0) --s_left;
    return std::malloc(size ? size : 1);
}

void* AllocateOrThrow(size_t size)
{
    if (void* block = Allocate(size)) return block;
    throw std::bad_alloc();
}
}

void* operator new(size_t size) { return AllocateOrThrow(size); }
void* operator new[](size_t size) { return AllocateOrThrow(size); }
void* operator new(size_t size, const std::nothrow_t&) noexcept { return Allocate(size); }
void* operator new[](size_t size, const std::nothrow_t&) noexcept { return Allocate(size); }
void operator delete(void* block) noexcept { std::free(block); }
void operator delete[](void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }
void operator delete[](void* block, size_t) noexcept { std::free(block); }

namespace {
// Calls the save until no allocation of it has failed any more. After each one the check hears what it has answered.
void StarveEachAllocation(const std::function<bool(int state)>& save,
                          const std::function<void(int state, bool isSaved)>& check)
{
    int state = 0;
    for (const bool staysShort : {false, true}) {
        bool wasShort = true;
        for (long count = 0; wasShort; ++count) {
            ++state;
            s_staysShort = staysShort;
            s_left = count;
            const bool isSaved = save(state);
            wasShort = staysShort ? s_left == 0 : s_left < 0;
            s_left = -1;
            check(state, isSaved);
            EXPECT_TRUE(isSaved || wasShort);
            if (testing::Test::HasFailure()) FAIL() << "allocation " << count << (staysShort ? " and later" : "");
        }
    }
}

std::string ReadFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(ShortMemory, SavedStoragesAreNewOrStayAsTheyWere)
{
    const TemporaryFolder folder;
    const std::string path = folder / "scene";
    const ZelUnicodeString unicodePath(path.c_str()), unicodeName("stream");
    const auto *file = unicodePath.ConvertToUCChar(), *name = unicodeName.ConvertToUCChar();
    static char bytes[3000000]; // some chunks
    std::string old;

    const auto save = [&](int state) {
        ZelStorage *root = nullptr, *below = nullptr;
        ZelStream* stream = nullptr;
        if (ZelStorage::OpenRootStg(file, 1, root, 0) != S_OK) return false;
        std::memset(bytes, state, sizeof bytes);
        uint64_t done = 0;
        if (root->OpenStorage(name, 1, below) == S_OK && below->OpenStream(name, 1, stream) == S_OK) {
            stream->Write(bytes, sizeof bytes, done); // whoever forgets to ask hears it from the commit
            stream->SetSize(sizeof bytes / 2);
            stream->Close();
        }
        if (below) below->Close();
        const bool isSaved = root->Commit() == S_OK;
        root->Close();
        return isSaved;
    };
    StarveEachAllocation(save, [&](int state, bool isSaved) {
        if (!isSaved) {
            EXPECT_TRUE(ReadFile(path) == old);
            return;
        }
        ZelStorage *root = nullptr, *below = nullptr;
        ZelStream* stream = nullptr;
        ASSERT_EQ(ZelStorage::OpenRootStg(file, 0, root, 0), S_OK);
        ASSERT_EQ(root->OpenStorage(name, 0, below), S_OK);
        ASSERT_EQ(below->OpenStream(name, 0, stream), S_OK);
        uint64_t done = 0;
        EXPECT_EQ(stream->Read(bytes, sizeof bytes, done), S_OK);
        EXPECT_EQ(done, sizeof bytes / 2);
        EXPECT_EQ(bytes[done - 1], char(state));
        stream->Close();
        below->Close();
        root->Close();
        old = ReadFile(path);
    });
}

TEST(ShortMemory, SettingsAreRefusedAndCanBeSavedLater)
{
    const TemporaryFolder folder;
    const std::string administrator = folder / "administrator";
    ZelSetSettingFolders(folder.Path().c_str(), administrator.c_str());
    ZelSettingRepository* const repository = ZelSettingRepository::GetRepository("ShortMemory");
    const auto read = [&] {
        int value = 0;
        repository->ReadSetting("the name of a setting that needs memory", &value, 1);
        return value;
    };
    const auto save = [&](int state) {
        return repository->WriteSetting("the name of a setting that needs memory", &state, 1) == 1 &&
               repository->SaveRepository() == 0;
    };
    StarveEachAllocation(save, [&](int state, bool isSaved) {
        EXPECT_TRUE(isSaved || save(state));
        EXPECT_EQ(read(), state);
        ZelSetSettingFolders(folder.Path().c_str(), administrator.c_str()); // reads the file again
        EXPECT_EQ(read(), state);
    });
    ZelSetSettingFolders(nullptr, nullptr);
}

TEST(ShortMemory, ImagesAreWrittenWholeOrNotAtAll)
{
    const TemporaryFolder folder;
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(40, 30, ZelPixelImageRGB));
    for (const char* name : {"TIFF", "TIFFG4", "PNG", "BMP", "JPEG", "TGA"}) {
        SCOPED_TRACE(name);
        const ZelString format(name), path((folder / name).c_str());
        ASSERT_EQ(image->WriteToFile(format, path), 0);
        const std::string whole = ReadFile(folder / name);
        StarveEachAllocation([&](int) { return image->WriteToFile(format, path) == 0; },
                             [&](int, bool) { EXPECT_TRUE(ReadFile(folder / name) == whole); });
    }
}
}
