#pragma once

#include "platform/settings/ZelSettingRepository.h"

class ZelString;
namespace zel {
class SettingStore;
}

// Preferences of one name as a tree: keys are paths joined with ".", and the type must match exactly.
class ZelSysPreferenceRepository {
public:
    static ZelSysPreferenceRepository* GetPreferenceRepository(const ZelString& name); // null when it doesn't exist

    int IsPresent(const char* key, const char* typeName); // "unsigned int", "int", "float", "ZelString"

    template<class T>
    int ReadPreference(const char* key, T* values, int count) // 1; 0 and untouched when fewer are stored
    {
        return Read(key, ZelSettingType<T>::name, sizeof(T), values, count);
    }
    int ReadPreference(const char* key, ZelString* text);
    template<class T> int WritePreference(const char* key, const T* values, int count) // 1, or 0 on failure
    {
        return Write(key, ZelSettingType<T>::name, sizeof(T), values, count);
    }
    int WritePreference(const char* key, const ZelString* text);

    void DelPreference(const char* key);       // absent: nothing
    void DelPreferenceTree(const char* path);  // the key and all below it
    int SaveRepository(const char* = nullptr); // 0, or -1

private:
    friend class zel::SettingStore;
    explicit ZelSysPreferenceRepository(zel::SettingStore& store) : m_store(store) {}
    int Read(const char* key, const char* typeName, size_t size, void* values, int count);
    int Write(const char* key, const char* typeName, size_t size, const void* values, int count);

    zel::SettingStore& m_store;
};
