#pragma once

#include "platform/framework/ZelResult.h"

#include <cstddef>

class ZelISysSettingController;
namespace zel {
class SettingStore;
}

// The names under which value types are stored.
template<class T> struct ZelSettingType;
template<> struct ZelSettingType<int> {
    static constexpr const char* name = "int";
};
template<> struct ZelSettingType<unsigned int> {
    static constexpr const char* name = "unsigned int";
};
template<> struct ZelSettingType<float> {
    static constexpr const char* name = "float";
};
template<> struct ZelSettingType<double> {
    static constexpr const char* name = "double";
};
template<> struct ZelSettingType<char> {
    static constexpr const char* name = "char";
};

// The settings of one name: the administrator's values and over them the user's. They live in memory; the disk is
// touched when the repository is first asked for and by SaveRepository. Safe from several threads.
class ZelSettingRepository {
public:
    // One live object a name, never released, never null.
    static ZelSettingRepository* GetRepository(const char* name, int = 0, int accessType = 1,
                                               ZelISysSettingController* = nullptr);

    int IsPresent(const char* key, const char* typeName); // number of values of that type; "int" covers both signs

    // Answers the number read, at most count; 0 for an absent key or another type, -1 when the store can't be read.
    // What isn't read keeps its value.
    template<class T> int ReadSetting(const char* key, T* values, long count)
    {
        return Read(key, ZelSettingType<T>::name, sizeof(T), values, count);
    }
    // Answers count, or -1 when the key is locked or the write failed.
    template<class T> int WriteSetting(const char* key, const T* values, long count, int = 0)
    {
        return Write(key, ZelSettingType<T>::name, sizeof(T), values, count);
    }

    HRESULT Lock(const char* key); // a key may be locked without having a value
    HRESULT Unlock(const char* key);
    void GetLock(const char* key, char& lock); // 'L' locked, 'A' by the administrator; else untouched

    void ResetToAdminValues();                                   // keys without one disappear
    void ResetToAdminValues(const char* const* keys, int count); // unknown keys are skipped

    void Commit(int = 0); // the present values are what Rollback goes back to
    void Rollback();
    int SaveRepository(const char* = nullptr); // Commit, then to disk; 0, or -1 when nothing was written

private:
    friend class zel::SettingStore;
    explicit ZelSettingRepository(zel::SettingStore& store) : m_store(store) {}
    int Read(const char* key, const char* typeName, size_t size, void* values, long count);
    int Write(const char* key, const char* typeName, size_t size, const void* values, long count);

    zel::SettingStore& m_store;
};

// For tests: other folders than those of the environment (null: those again). Forgets all loaded values.
void ZelSetSettingFolders(const char* user, const char* administrator);
