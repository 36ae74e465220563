#include "platform/storage/Database.h"

#include <sqlite3.h>

#include <algorithm>

using namespace zel;

int Database::Open(const char* nameOrUri, int flags)
{
    Close();
    const int result = sqlite3_open_v2(nameOrUri, &m_connection, flags | SQLITE_OPEN_NOMUTEX, nullptr);
    if (result != SQLITE_OK) return Close(), result;

    sqlite3_db_config(m_connection, SQLITE_DBCONFIG_DEFENSIVE, 1, nullptr);
    sqlite3_db_config(m_connection, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
    sqlite3_db_config(m_connection, SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
    sqlite3_db_config(m_connection, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr);
    return Run("PRAGMA cell_size_check=ON");
}

int Database::Run(const char* sql) { return sqlite3_exec(m_connection, sql, nullptr, nullptr, nullptr); }

void Database::Close()
{
    sqlite3_close_v2(m_connection);
    m_connection = nullptr;
}

bool Database::HasOnly(std::initializer_list<std::string_view> statements) const
{
    // The indexes that the tables make for themselves have no statement; SQLite refuses them without their table.
    Statement schema(*this, "SELECT sql FROM sqlite_schema WHERE sql IS NOT NULL");
    size_t found = 0;
    while (schema.Next()) {
        if (std::find(statements.begin(), statements.end(), schema.Bytes(0)) == statements.end()) return false;
        ++found;
    }
    return schema.Result() == SQLITE_OK && found == statements.size();
}

Statement::Statement(const Database& database, const char* sql)
{
    m_result = sqlite3_prepare_v3(database.Get(), sql, -1, SQLITE_PREPARE_PERSISTENT, &m_statement, nullptr);
}

Statement::~Statement() { sqlite3_finalize(m_statement); }

void Statement::Note(int result)
{
    if (m_result == SQLITE_OK) m_result = result;
}

Statement& Statement::Bind(int64_t number)
{
    Note(sqlite3_bind_int64(m_statement, ++m_bound, number));
    return *this;
}

Statement& Statement::BindText(std::string_view text)
{
    const char* bytes = text.data() ? text.data() : "";
    Note(sqlite3_bind_text64(m_statement, ++m_bound, bytes, text.size(), SQLITE_STATIC, SQLITE_UTF8));
    return *this;
}

Statement& Statement::BindBytes(const void* bytes, uint64_t size)
{
    Note(sqlite3_bind_blob64(m_statement, ++m_bound, bytes ? bytes : "", size, SQLITE_STATIC)); // null would be NULL
    return *this;
}

Statement& Statement::BindZeros(uint64_t size)
{
    // Unlike the others, it doesn't ask whether there is a statement.
    Note(m_statement ? sqlite3_bind_zeroblob64(m_statement, ++m_bound, size) : SQLITE_MISUSE);
    return *this;
}

bool Statement::Next()
{
    if (m_result != SQLITE_OK) return false;
    const int result = sqlite3_step(m_statement);
    if (result == SQLITE_ROW) return true;
    if (result != SQLITE_DONE) m_result = result;
    return false;
}

bool Statement::Execute()
{
    while (Next()) {}
    const bool done = m_result == SQLITE_OK;
    Reset();
    return done;
}

void Statement::Reset()
{
    if (!m_statement) return; // it never compiled, and goes on failing
    sqlite3_reset(m_statement);
    m_bound = 0;
    m_result = SQLITE_OK;
}

int64_t Statement::Number(int column) const { return sqlite3_column_int64(m_statement, column); }

std::string_view Statement::Bytes(int column) const
{
    const void* bytes = sqlite3_column_blob(m_statement, column);
    return {static_cast<const char*>(bytes), size_t(sqlite3_column_bytes(m_statement, column))};
}

bool Statement::IsBlob(int column) const { return sqlite3_column_type(m_statement, column) == SQLITE_BLOB; }
