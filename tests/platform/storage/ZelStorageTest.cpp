#include "platform/storage/ZelStorage.h"

#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/Database.h"
#include "platform/storage/FileReplacement.h"
#include "platform/storage/StorageTree.h"
#include "tests/support/ChildProcess.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <grp.h>
#include <random>
#include <sys/resource.h>
#include <sys/stat.h>

using namespace zel;

namespace {
using Bytes = std::vector<char>;

struct Name {
    ZelUnicodeString text;
    Name(const char* name) : text(name) {}
    Name(const std::string& name) : text(name.c_str()) {}
    operator const unsigned short*() const { return text.ConvertToUCChar(); }
};

ZelStorage* Open(const std::string& path, unsigned mode, HRESULT expected = S_OK)
{
    ZelStorage* storage = nullptr;
    EXPECT_EQ(ZelStorage::OpenRootStg(Name(path), mode, storage, 3), expected) << path;
    EXPECT_EQ(storage != nullptr, expected == S_OK);
    return storage;
}

ZelStream* OpenStream(ZelStorage* storage, const char* name, int mode)
{
    ZelStream* stream = nullptr;
    EXPECT_EQ(storage->OpenStream(Name(name), mode, stream), S_OK) << name;
    return stream;
}

HRESULT Put(ZelStorage* storage, const char* name, const Bytes& bytes)
{
    ZelStream* stream = nullptr;
    uint64_t done = 0;
    HRESULT result = storage->OpenStream(Name(name), 1, stream);
    if (result != S_OK) return result;
    result = stream->Write(bytes.data(), bytes.size(), done);
    const HRESULT closed = stream->Close();
    return result == S_OK ? closed : result;
}

HRESULT Get(ZelStorage* storage, const char* name, Bytes& bytes)
{
    ZelStream* stream = nullptr;
    if (const HRESULT result = storage->OpenStream(Name(name), 0, stream); result != S_OK) return result;
    tagSTATSTG record;
    stream->Stat(record);
    bytes.resize(record.size);
    uint64_t done = 0;
    const HRESULT result = stream->Read(bytes.data(), bytes.size(), done);
    stream->Close();
    return result == S_OK && done != bytes.size() ? E_FAIL : result;
}

Bytes FileBytes(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
}
void WriteFile(const std::string& path, const char* bytes, size_t size)
{
    std::ofstream(path, std::ios::binary).write(bytes, std::streamsize(size));
}

void SaveScene(const std::string& path, const Bytes& content)
{
    ZelStorage* root = Open(path, 1);
    EXPECT_EQ(Put(root, "scene", content), S_OK);
    EXPECT_EQ(root->Commit(), S_OK);
    root->Close();
}

class ZelStorageTest : public testing::Test {
protected:
    void SetUp() override { ZelSetStorageChunkBits(12); }
    void TearDown() override { ZelSetStorageChunkBits(20); }

    size_t FilesInFolder() const
    {
        return size_t(std::distance(std::filesystem::directory_iterator(folder.Path()), {}));
    }
    TemporaryFolder folder;
};

// Random writes, reads and sizes on two open streams, each compared with a plain vector.
void Scribble(ZelStorage* root, Bytes (&expected)[2])
{
    std::mt19937 random(7);
    ZelStorage* below = nullptr;
    ASSERT_EQ(root->OpenStorage(Name("below"), 1, below), S_OK);
    ZelStream* streams[] = {OpenStream(root, "one", 1), OpenStream(below, "two", 1)};
    for (int step = 0; step < 6000; ++step) {
        const int which = int(random() % 2);
        Bytes& model = expected[which];
        const uint64_t place = random() % (model.size() + (step % 50 ? 1 : 20000));
        Bytes data(step % 7 ? random() % 9 : random() % 12000);
        for (char& byte : data) byte = char(random());

        uint64_t done = 0;
        streams[which]->Seek(int64_t(place));
        if (step % 97 == 0) {
            const uint64_t size = random() % 60000;
            ASSERT_EQ(streams[which]->SetSize(size), S_OK);
            model.resize(size);
        } else if (step % 3 == 0) {
            ASSERT_EQ(streams[which]->Read(data.data(), data.size(), done), S_OK);
            const uint64_t there = place < model.size() ? std::min<uint64_t>(data.size(), model.size() - place) : 0;
            ASSERT_EQ(done, there);
            ASSERT_TRUE(std::equal(data.begin(), data.begin() + long(there), model.begin() + long(there ? place : 0)));
        } else {
            ASSERT_EQ(streams[which]->Write(data.data(), data.size(), done), S_OK);
            ASSERT_EQ(done, data.size());
            if (data.empty()) continue;
            if (model.size() < place + data.size()) model.resize(place + data.size());
            std::copy(data.begin(), data.end(), model.begin() + long(place));
        }
    }
    EXPECT_EQ(streams[0]->Close(), S_OK);
    EXPECT_EQ(root->Commit(), S_OK); // takes what the open stream still holds
    EXPECT_EQ(root->Commit(), S_OK);
    uint64_t done = 0;
    EXPECT_LT(streams[1]->Write("late", 4, done), 0);
    root->Close(); // before what was opened below it
    EXPECT_LT(streams[1]->Close(), 0);
    below->Close();
}

void ExpectScribbled(ZelStorage* root, const Bytes (&expected)[2])
{
    ASSERT_TRUE(root);
    ZelStorage* below = nullptr;
    Bytes found;
    EXPECT_EQ(Get(root, "one", found), S_OK);
    EXPECT_TRUE(found == expected[0]);
    ASSERT_EQ(root->OpenStorage(Name("below"), 0, below), S_OK);
    EXPECT_EQ(Get(below, "two", found), S_OK);
    EXPECT_TRUE(found == expected[1]);
    EXPECT_LT(Put(root, "new", found), 0);
    below->Close();
    root->Close();
}

TEST_F(ZelStorageTest, KeepsStreamsInFilesAndMemoryAlike)
{
    const std::string path = folder / "a?b#c%41 \xff\xc3\xa9"; // nothing in a name may change where it leads
    Bytes inFile[2], inMemory[2];
    Scribble(Open(path, 0x80000001), inFile);
    ExpectScribbled(Open(path, 0), inFile);
    EXPECT_TRUE(std::filesystem::exists(path));

    ZelILockBytes* target = nullptr;
    ZelStorage* root = nullptr;
    ASSERT_EQ(ZelCreateMemILockBytes(target, nullptr, 0), S_OK);
    ASSERT_EQ(ZelStorage::OpenRootStg(target, 1, root, 3), S_OK);
    Scribble(root, inMemory);
    char* block = nullptr;
    uint64_t size = 0;
    ASSERT_EQ(ZelGetMemFromILockBytes(target, block, size), S_OK);
    target->Release();

    ZelILockBytes* source = nullptr;
    ASSERT_EQ(ZelCreateMemILockBytes(source, block, size), S_OK);
    ASSERT_EQ(ZelStorage::OpenRootStg(source, 0, root, 3), S_OK);
    ExpectScribbled(root, inMemory);
    EXPECT_EQ(ZelStorage::OpenRootStg(source, 1, root, 3), STG_E_ACCESSDENIED);
    source->Release();

    WriteFile(folder / "block", block, size);
    std::free(block);
    ExpectScribbled(Open(folder / "block", 0), inMemory);
}

TEST_F(ZelStorageTest, ListsElementsWhileCallersOpenThem)
{
    ZelStorage* root = Open(folder / "tree", 1);
    const char* const names[] = {"zeta", "alpha", "Alpha"};
    for (const char* name : names) EXPECT_EQ(Put(root, name, Bytes(std::strlen(name))), S_OK);
    ZelStorage* below = nullptr;
    ASSERT_EQ(root->OpenStorage(Name("alpha"), 1, below), S_OK); // beside the stream of that name
    below->Close();
    EXPECT_EQ(Put(root, "alpha", Bytes(9000)), S_OK); // an existing stream starts empty again
    EXPECT_EQ(root->Commit(), S_OK);
    root->Close();

    std::string found;
    root = Open(folder / "tree", 0);
    tagSTATSTG record;
    for (int first = 1; root->EnumElements(record, first) == 0; first = 0) {
        ZelUnicodeString name;
        name.BuildFromUCChar(record.name, 5 - (record.name[4] == 0));
        delete[] record.name;
        found += std::string(name.ConvertToChar()) + " " + std::to_string(record.type) + " " +
                 std::to_string(record.size) + "\n";
        Bytes bytes;
        EXPECT_EQ(record.type == 2 ? Get(root, name.ConvertToChar(), bytes) : S_OK, S_OK);
    }
    EXPECT_EQ(found, "zeta 2 4\nalpha 2 9000\nAlpha 2 5\nalpha 1 0\n");
    ZelStream* none = nullptr;
    EXPECT_LT(root->OpenStream(Name("beta"), 0, none), 0);
    EXPECT_FALSE(none);
    root->Close();
}

TEST_F(ZelStorageTest, AFailedSaveLeavesTheOldFile)
{
    const std::string path = folder / "scene";
    SaveScene(path, Bytes(5000, 'o'));
    const Bytes old = FileBytes(path);

    // Ended without a commit.
    ZelStorage* root = Open(path, 1);
    EXPECT_EQ(Put(root, "scene", Bytes(100000, 'n')), S_OK);
    root->Close();
    EXPECT_TRUE(FileBytes(path) == old);
    EXPECT_EQ(FilesInFolder(), 1u);

    // No room: the failure comes back from the stream or the commit, whatever its moment.
    const auto saveWithLimit = [&](rlim_t limit) {
        return WaitForChild(StartChild([&] {
            const rlimit small{limit, limit};
            std::signal(SIGXFSZ, SIG_IGN);
            setrlimit(RLIMIT_FSIZE, &small);
            ZelStorage* storage = nullptr;
            if (ZelStorage::OpenRootStg(Name(path), 1, storage, 0) != S_OK) return 1;
            const bool isWritten = Put(storage, "scene", Bytes(10'000'000, 'n')) == S_OK;
            const bool isCommitted = storage->Commit() == S_OK;
            storage->Close();
            return isCommitted ? (isWritten ? 2 : 3) : 1;
        }));
    };
    for (const rlim_t limit : {1000, 20'000, 5'000'000, 9'990'000}) {
        EXPECT_EQ(saveWithLimit(limit), 1) << limit;
        EXPECT_TRUE(FileBytes(path) == old) << limit;
        EXPECT_EQ(FilesInFolder(), 1u) << limit;
    }

    // Places that can't be written to, or must not be replaced.
    Open("/proc/self/scene", 1, ZelStorageMissing);
    Open(folder / "missing/scene", 1, ZelStorageMissing);
    Open("/dev/null", 1, STG_E_ACCESSDENIED);
    Open(folder.Path(), 1, STG_E_ACCESSDENIED);
    EXPECT_FALSE(std::filesystem::is_regular_file("/dev/null"));
}

TEST_F(ZelStorageTest, ASaveFollowsLinksAndKeepsTheFilesMode)
{
    SaveScene(folder / "private", Bytes(10, 'o'));
    chmod((folder / "private").c_str(), 0600);
    std::filesystem::create_symlink("private", folder / "link");
    SaveScene(folder / "link", Bytes(20, 'n'));
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "link"));

    struct stat file;
    ASSERT_EQ(stat((folder / "private").c_str(), &file), 0);
    EXPECT_EQ(file.st_mode & 0777, 0600u);
    Bytes found;
    ZelStorage* root = Open(folder / "private", 0);
    EXPECT_EQ(Get(root, "scene", found), S_OK);
    EXPECT_EQ(found, Bytes(20, 'n'));
    root->Close();
}

TEST_F(ZelStorageTest, ASaveByAnotherUserOpensAFileToNobodyElse)
{
    if (getuid() != 0) GTEST_SKIP() << "only root can become somebody else";
    constexpr uid_t owner = 3001, other = 3002;
    constexpr gid_t project = 4000, everybody = 100;
    const std::string path = folder / "shared";
    const auto save = [](const char* name) {
        FileReplacement file;
        return int(file.Begin(name) == S_OK && file.Finish() == S_OK);
    };
    const struct {
        bool isInProject;
        mode_t mode, expected;
    } cases[] = {{true, 0660, 0660}, {false, 0666, 0666}, {false, 0676, 0666}, {false, 0606, 0606}};
    chmod(folder.Path().c_str(), 0777);
    for (const auto& [isInProject, mode, expected] : cases) {
        WriteFile(path, "old", 3);
        ASSERT_EQ(chown(path.c_str(), owner, project), 0);
        ASSERT_EQ(chmod(path.c_str(), mode), 0);
        EXPECT_TRUE(save(path.c_str())); // root takes nothing
        struct stat file;
        ASSERT_EQ(stat(path.c_str(), &file), 0);
        EXPECT_TRUE(file.st_uid == owner && file.st_gid == project && (file.st_mode & 0777) == mode);

        const int isSaved = WaitForChild(StartChild([&] {
            const gid_t groups[] = {everybody, project};
            std::filesystem::current_path(folder.Path()); // those above may be private
            if (setgroups(isInProject ? 2 : 1, groups) || setgid(everybody) || setuid(other)) return 0;
            return save("shared");
        }));
        EXPECT_TRUE(isSaved);
        ASSERT_EQ(stat(path.c_str(), &file), 0);
        EXPECT_EQ(file.st_gid, isInProject ? project : everybody);
        EXPECT_EQ(file.st_mode & 0777, expected) << std::oct << mode;
        std::filesystem::remove(path);
    }
}

TEST_F(ZelStorageTest, WithoutStandardErrorNoWarningLandsInTheFile)
{
    const std::string path = folder / "scene";
    const int warned = WaitForChild(StartChild([&] {
        close(STDERR_FILENO);
        ZelStorage* const root = Open(path, 1);
        const bool isWritten = write(STDERR_FILENO, "Warning", 7) > 0;
        Put(root, "scene", Bytes(10, 'n'));
        root->Commit();
        root->Close();
        return int(isWritten);
    }));
    EXPECT_EQ(warned, 0);
    Bytes found;
    ZelStorage* const root = Open(path, 0);
    EXPECT_EQ(Get(root, "scene", found), S_OK);
    root->Close();
}

HRESULT OpenBlock(const char* bytes, size_t size, ZelStorage*& root)
{
    ZelILockBytes* source = nullptr;
    HRESULT result = ZelCreateMemILockBytes(source, bytes, size);
    if (result == S_OK) result = ZelStorage::OpenRootStg(source, 0, root, 3);
    if (source) source->Release();
    return result;
}

void Walk(ZelStorage* storage)
{
    tagSTATSTG record;
    for (int first = 1; storage->EnumElements(record, first) == 0; first = 0) {
        ZelStorage* below = nullptr;
        ZelStream* stream = nullptr;
        if (record.type == 1 && storage->OpenStorage(record.name, 0, below) == S_OK) {
            Walk(below);
            below->Close();
        } else if (record.type == 2 && storage->OpenStream(record.name, 0, stream) == S_OK) {
            Bytes bytes(record.size);
            uint64_t done = 0;
            stream->Read(bytes.data(), bytes.size(), done);
            stream->Close();
        }
        delete[] record.name;
    }
}

TEST_F(ZelStorageTest, DamagedBytesAreRefusedOrReadWithoutHarm)
{
    SaveScene(folder / "scene", Bytes(6000, 's'));
    const Bytes whole = FileBytes(folder / "scene");

    for (size_t size = 0; size < whole.size(); ++size) {
        const Bytes cut(whole.begin(), whole.begin() + long(size)); // a block of its own shows reads past its end
        ZelStorage* root = nullptr;
        ASSERT_EQ(OpenBlock(cut.data(), size, root), ZelStorageForeign) << size;
        if (size % 499) continue;
        WriteFile(folder / "cut", whole.data(), size);
        Open(folder / "cut", 0, ZelStorageForeign);
    }

    std::mt19937 random(3);
    for (int round = 0; round < 3000; ++round) {
        Bytes damaged = whole;
        for (int i = 0; i < 1 + round % 4; ++i) damaged[random() % (round % 2 ? 200 : whole.size())] = char(random());
        ZelStorage* root = nullptr;
        if (OpenBlock(damaged.data(), damaged.size(), root) != S_OK) continue;
        Walk(root);
        root->Close();
    }
}

TEST_F(ZelStorageTest, ForeignFilesAreRefused)
{
    const std::string path = folder / "scene";
    const auto change = [&](const char* sql) {
        SaveScene(path, Bytes(10000, 's'));
        Database database;
        EXPECT_EQ(database.Open(path.c_str(), SQLITE_OPEN_READWRITE), SQLITE_OK);
        EXPECT_EQ(database.Run(sql), SQLITE_OK) << sql;
    };
    for (const char* sql :
         {"CREATE VIEW more AS SELECT 1", "CREATE TRIGGER t AFTER INSERT ON chunk BEGIN SELECT 1; END",
          "DROP TABLE chunk", "DROP TABLE chunk; CREATE VIEW chunk AS SELECT 16777216 AS id, 'x' AS data",
          "PRAGMA journal_mode=WAL"}) {
        change(sql);
        Open(path, 0, ZelStorageForeign);
    }

    // Sound as a database, but not as streams: an error, never other bytes.
    for (const char* sql :
         {"DELETE FROM chunk WHERE id % 2 = 1", "UPDATE chunk SET data = zeroblob(4095) WHERE id % 4 = 0",
          "UPDATE chunk SET data = CAST(data AS TEXT)", "UPDATE element SET id = -1", "UPDATE element SET id = 0"}) {
        change(sql);
        ZelStorage* root = Open(path, 0);
        Bytes found;
        EXPECT_LT(Get(root, "scene", found), 0) << sql;
        root->Close();
    }

    WriteFile(path, "SQLite format 3", 16);
    Open(path, 0, ZelStorageForeign);
    Open(folder.Path(), 0, ZelStorageForeign);
    Open(folder / "nothing", 0, ZelStorageMissing);
}

TEST(Statements, ThatNeverCompiledGoOnFailing) // as when memory is short
{
    Database database;
    ASSERT_EQ(database.Open(":memory:", SQLITE_OPEN_READWRITE), SQLITE_OK);
    Statement missing(database, "INSERT INTO nothing VALUES(?, ?, ?, ?)");
    EXPECT_FALSE(missing.Bind(1).BindText("a").BindBytes("b", 1).BindZeros(1).Execute());
    EXPECT_FALSE(missing.Execute());
}

TEST_F(ZelStorageTest, PassesFourGigabytes)
{
    ZelSetStorageChunkBits(20);
    constexpr uint64_t gigabyte = uint64_t(1) << 30;
    ZelStorage* root = Open(folder / "large", 1);
    ZelStream* stream = OpenStream(root, "large", 1);
    uint64_t done = 0, position = 0;
    EXPECT_EQ(stream->SetSize(5 * gigabyte), S_OK); // what was jumped over is made at the end only
    for (uint64_t i = 0; i < 6; ++i) {
        stream->Seek(int64_t(i * gigabyte - (i ? 2 : 0)), 0, &position);
        EXPECT_EQ(stream->Write(&i, sizeof i, done), S_OK);
    }
    tagSTATSTG record;
    stream->Stat(record);
    EXPECT_EQ(record.size, 5 * gigabyte + 6);
    for (uint64_t i = 0, found = 9; i < 6; ++i, found = 9) {
        stream->Seek(int64_t(i * gigabyte - (i ? 2 : 0)));
        EXPECT_EQ(stream->Read(&found, sizeof found, done), S_OK);
        EXPECT_EQ(found, i);
    }
    EXPECT_EQ(stream->SetSize(12), S_OK);
    EXPECT_EQ(stream->Close(), S_OK);
    EXPECT_EQ(root->Commit(), S_OK);
    root->Close();
    EXPECT_LT(std::filesystem::file_size(folder / "large"), 20'000'000u);

    std::ofstream(folder / "sparse").put('a');
    std::filesystem::resize_file(folder / "sparse", 5 * gigabyte);
    ZelILockBytes2* bytes = nullptr;
    ASSERT_EQ(ZelCreateFileILockBytes2(Name(folder / "sparse"), bytes), S_OK);
    char last[4] = "xxx";
    EXPECT_EQ(bytes->Open(), S_OK);
    EXPECT_EQ(bytes->Stat(record), S_OK);
    EXPECT_EQ(record.size, 5 * gigabyte);
    EXPECT_EQ(bytes->ReadAt(5 * gigabyte - 4, last, 4, done), S_OK);
    EXPECT_EQ(last[0], 0);
    EXPECT_LT(bytes->ReadAt(5 * gigabyte - 3, last, 4, done), 0);
    bytes->Release();
}

TEST_F(ZelStorageTest, AKilledWriterLeavesTheLastCommittedState)
{
    const std::string path = folder / "scene";
    const auto save = [&](int state) {
        ZelStorage* root = nullptr;
        if (ZelStorage::OpenRootStg(Name(path), 1, root, 0) != S_OK) return false;
        for (const char* name : {"one", "two", "three"})
            if (Put(root, name, Bytes(size_t(20000 + state), char(state))) != S_OK) return false;
        const bool isDone = root->Commit() == S_OK;
        root->Close();
        return isDone;
    };
    ASSERT_TRUE(save(0));

    std::mt19937 random(5);
    int state = 0;
    for (int round = 0; round < 40; ++round) {
        const int saved = SaveUntilKilled(1 + int(random() % 3), random() % 5000,
                                          [&, next = state]() mutable { return save(++next); });
        ASSERT_GT(saved, 0);

        ZelStorage* root = Open(path, 0);
        ASSERT_TRUE(root);
        Bytes one, other;
        ASSERT_EQ(Get(root, "one", one), S_OK);
        const int found = int(one.size()) - 20000;
        EXPECT_GE(found, state + saved);
        state = found;
        for (const char* name : {"one", "two", "three"}) {
            ASSERT_EQ(Get(root, name, other), S_OK);
            ASSERT_TRUE(other == Bytes(size_t(20000 + state), char(state)));
        }
        root->Close();
    }

    // Nor do their unfinished files stay; those of living writers do.
    ZelStorage *unfinished = nullptr, *another = nullptr;
    ASSERT_EQ(ZelStorage::OpenRootStg(Name(path), 1, unfinished, 0), S_OK);
    ASSERT_EQ(ZelStorage::OpenRootStg(Name(path), 1, another, 0), S_OK);
    EXPECT_EQ(FilesInFolder(), 3u);
    for (ZelStorage* root : {unfinished, another}) {
        EXPECT_EQ(root->Commit(), S_OK);
        root->Close();
    }
    EXPECT_EQ(FilesInFolder(), 1u);
}
}
