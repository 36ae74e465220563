/*
 * Keeps the entries of many repositories in one SQLite table. Read and Write both start with
 * Begin, which opens the file, takes the lock and checks that the content is whole before a row is
 * touched. Write then stores the difference between two maps, which lasts once COMMIT succeeds.
 * Damage is reported to the caller, who can call MoveAside on the same object: it relies on the
 * file number that Begin noted.
 */
#include "platform/settings/SettingFile.h"

#include "platform/storage/Database.h"

#include <sqlite3.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <sys/stat.h>

using namespace zel;

namespace {
using Result = SettingFile::Result;

// Write creates the table with this text, and Begin hands the same text to HasOnly to recognise
// it. The primary key makes REPLACE overwrite the row of the same repository and name instead of
// adding a second one.
constexpr const char* s_table = "CREATE TABLE setting(repository TEXT, name TEXT, type TEXT, data BLOB, lock TEXT, "
                                "PRIMARY KEY(repository, name)) WITHOUT ROWID";

// SQLITE_CORRUPT_INDEX, 779, is cut down to 11, SQLITE_CORRUPT, and counts as damage. A busy file
// or a full disk is Failed, which must stay apart: callers move a file aside when it is Damaged.
Result Judge(int code)
{
    if (code == SQLITE_OK) return Result::Done;
    const int kind = code & 0xff; // the rest tells where it happened
    return kind == SQLITE_CORRUPT || kind == SQLITE_NOTADB ? Result::Damaged : Result::Failed;
}

int64_t Ask(const Database& database, const char* pragma)
{
    Statement statement(database, pragma);
    return statement.Next() ? statement.Number(0) : -1;
}
}

// Begins a transaction on a file that is whole. The size is compared here since SQLite reads zeros in place of a
// missing end.
Result SettingFile::Begin(Database& database, int flags, const char* begin, bool& isEmpty) const
{
    struct stat file;
    // Noted before the opening: if another session puts a new file here in between, the numbers
    // differ and MoveAside leaves the new one alone.
    m_file = stat(m_path.c_str(), &file) == 0 ? file.st_ino : 0;
    // A program that stands still may hold the lock for ever: one wait is enough for all.
    static std::atomic<bool> s_hasWaited = false;
    int code = database.Open(m_path.c_str(), flags);
    if (code == SQLITE_OK) code = sqlite3_busy_timeout(database.Get(), s_hasWaited ? 0 : 5000);
    if (code == SQLITE_OK) code = database.Run(begin);
    if (code == SQLITE_OK)
        code = database.Run("SELECT count(*) FROM sqlite_schema"); // takes the lock, ends a broken save
    // Any outcome other than busy, even another failure, gives the next call its full 5000 ms
    // again.
    s_hasWaited = (code & 0xff) == SQLITE_BUSY;
    if (code != SQLITE_OK) return Judge(code);

    // Looked at again because the size may have changed until the lock was taken. With 5 pages of
    // 4096 bytes, anything but 20480 bytes counts as damage.
    if (stat(m_path.c_str(), &file) != 0) return Result::Failed;
    const int64_t size = Ask(database, "PRAGMA page_count") * Ask(database, "PRAGMA page_size");
    if (file.st_size != 0 && file.st_size != size) return Result::Damaged; // empty: its first save never ended

    isEmpty = database.HasOnly({});
    if (isEmpty) return Result::Done;
    if (!database.HasOnly({s_table})) {
        std::fprintf(stderr, "%s holds no settings\n", m_path.c_str());
        return Result::Failed;
    }
    Statement check(database, "PRAGMA quick_check(1)");
    if (!check.Next()) return Judge(check.Result());
    return check.Bytes(0) == "ok" ? Result::Done : Result::Damaged;
}

Result SettingFile::Read(const std::string& repository, ZelSettingEntries& entries, bool mayRepair) const
{
    entries.clear();
    struct stat file;
    // Without this a missing file would fail to open, as the flags below don't create one. An
    // empty path ends here too, with no entries.
    if (stat(m_path.c_str(), &file) != 0) return errno == ENOENT || errno == ENOTDIR ? Result::Done : Result::Failed;

    Database database;
    bool isEmpty = false;
    const int flags = mayRepair ? SQLITE_OPEN_READWRITE : SQLITE_OPEN_READONLY;
    const Result begun = Begin(database, flags, "BEGIN", isEmpty);
    if (begun != Result::Done || isEmpty) return begun;

    Statement rows(database, "SELECT name, type, data, lock FROM setting WHERE repository = ?");
    rows.BindText(repository);
    while (rows.Next())
        entries[std::string(rows.Bytes(0))] = {std::string(rows.Bytes(1)), std::string(rows.Bytes(2)),
                                               !rows.Bytes(3).empty()};
    // A failure halfway drops the rows read so far, so that a part isn't taken for the whole.
    if (rows.Result() != SQLITE_OK) entries.clear();
    return Judge(rows.Result());
}

Result SettingFile::Write(const std::string& repository, const ZelSettingEntries& before,
                          const ZelSettingEntries& now) const
{
    if (m_path.empty()) return Result::Failed;
    std::error_code ignored; // the opening tells
    std::filesystem::create_directories(std::filesystem::path(m_path).parent_path(), ignored);

    Database database;
    bool isEmpty = false;
    // IMMEDIATE takes the write lock at once. With a plain BEGIN two sessions could both hold read
    // locks and block each other when they start to write.
    const Result begun = Begin(database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, "BEGIN IMMEDIATE", isEmpty);
    if (begun != Result::Done) return begun;
    if (isEmpty) {
        if (const int code = database.Run(s_table)) return Judge(code);
    }

    {
        Statement write(database, "REPLACE INTO setting VALUES(?, ?, ?, ?, ?)");
        for (const auto& [key, entry] : now) {
            // From a=1, b=1 to a=2 the loops replace a and delete b. A row c that another session
            // added is in neither map and stays.
            const auto old = before.find(key);
            if (old != before.end() && old->second == entry) continue;
            write.BindText(repository).BindText(key).BindText(entry.type);
            write.BindBytes(entry.data.data(), entry.data.size()).BindText(entry.locked ? "L" : "");
            write.Next();
            if (write.Result() != SQLITE_OK) return Judge(write.Result());
            write.Reset();
        }
        Statement remove(database, "DELETE FROM setting WHERE repository = ? AND name = ?");
        for (const auto& [key, entry] : before) {
            if (now.contains(key)) continue;
            remove.BindText(repository).BindText(key).Next();
            if (remove.Result() != SQLITE_OK) return Judge(remove.Result());
            remove.Reset();
        }
    }
    return Judge(database.Run("COMMIT")); // closing without it takes everything back
}

void SettingFile::MoveAside() const
{
    struct stat file;
    if (stat(m_path.c_str(), &file) != 0 || file.st_ino != m_file) return;

    // The journal goes first: left alone, it would be played back into the next file of this name.
    const std::string aside = m_path + ".damaged";
    // When there is no journal to move, one left from an earlier damaged file has to go, or it
    // would lie beside a file it doesn't belong to.
    if (std::rename((m_path + "-journal").c_str(), (aside + "-journal").c_str()) != 0)
        std::remove((aside + "-journal").c_str());
    if (std::rename(m_path.c_str(), aside.c_str()) == 0)
        std::fprintf(stderr, "%s is damaged and was moved to %s\n", m_path.c_str(), aside.c_str());
    else
        std::fprintf(stderr, "%s is damaged and can't be moved away\n", m_path.c_str());
}
