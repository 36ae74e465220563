#pragma once

#include "platform/framework/ZelColl.h"

#include <mutex>

// The image file formats that applications offer: those of the user's file "ImageFilters.cfg", then the built-in ones.
// A row has one entry in each list.
class ZelPixelFormat {
public:
    enum List { Keys, ReadWrite, Extensions, Filters, Options, Comments, ListCount }; // "R" can be read, "W" written
    enum Service { Nobody, Foreign, BuiltIn };

    static ZelPixelFormat& GetInstance();
    explicit ZelPixelFormat(const char* folder) { CreateFormatList(folder); }
    ~ZelPixelFormat() { DeleteFormatList(); }
    ZelPixelFormat(const ZelPixelFormat&) = delete;
    ZelPixelFormat& operator=(const ZelPixelFormat&) = delete;

    void CreateFormatList(const char* folder); // null: the user's settings. Does nothing while there are rows
    void DeleteFormatList();
    void ReloadAllList(const char* folder); // the lists stay, their texts are new ones

    const ZelListPtrZelString* GetList(List list) const { return &m_lists[list]; }
    int Find(const ZelString& key, const ZelString& readWrite) const; // the first position; 0: none
    Service GetService(const ZelString& key, const ZelString& readWrite) const;

private:
    void Append(const ZelString (&row)[ListCount]);
    void ReadFile(const char* path);

    mutable std::recursive_mutex m_mutex; // of the rows
    ZelListPtrZelString m_lists[ListCount];
};
