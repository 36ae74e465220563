// The few calls to SQLite that settings and storages share. For the .cpp files of those two folders.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

namespace zel {
class Database {
public:
    Database() = default;
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;
    ~Database() { Close(); }

    // Results are SQLite's codes, 0 for success. What the file says about itself is never trusted.
    int Open(const char* nameOrUri, int flags);
    int Run(const char* sql);
    void Close();
    sqlite3* Get() const { return m_connection; }

    // The tables are exactly these and there is nothing else: a view or trigger may hide behind a known name.
    bool HasOnly(std::initializer_list<std::string_view> statements) const;

private:
    sqlite3* m_connection = nullptr;
};

// One prepared statement. Bind the values in order, then step; texts and bytes are not copied.
class Statement {
public:
    Statement(const Database& database, const char* sql);
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;
    ~Statement();

    Statement& Bind(int64_t number);
    Statement& BindText(std::string_view text);
    Statement& BindBytes(const void* bytes, uint64_t size);
    Statement& BindZeros(uint64_t size);

    bool Next();                            // true for each row
    bool Execute();                         // to the end, ready for the next values; false when it failed
    void Reset();                           // lets go of the present row
    int Result() const { return m_result; } // of the last step: 0 unless it failed

    int64_t Number(int column) const;
    std::string_view Bytes(int column) const; // valid until the next step
    bool IsBlob(int column) const;

private:
    void Note(int result);

    sqlite3_stmt* m_statement = nullptr;
    int m_bound = 0, m_result = 0;
};
}
