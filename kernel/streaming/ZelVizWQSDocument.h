#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelUnicodeString.h"

#include <memory>

class Zel3DBagRep;
class ZelILockBytes2;
class ZelRep;
class ZelWQSContainer;

// The way to a container: names from the outermost one on, positions from 0.
class ZelWQSContainerPath : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelWQSContainerPath, ZelVizBaseIUnknown)
    // A separator in front or behind adds no name; two in a row add an empty one.
    static ZelWQSContainerPath ParsePath(const ZelUnicodeString& text, const ZelUnicodeString& separator = "/");
    void AppendContainer(const ZelUnicodeString& name) { m_names.Append(name); }
    void InsertContainer(const ZelUnicodeString& name, int position); // at the end when there are fewer
    void RemoveContainer(const ZelUnicodeString& name) { m_names.RemoveValue(name); }
    int GetCount() const { return m_names.Size(); }
    ZelUnicodeString operator[](int position) const; // empty outside

private:
    ZelListValZelUnicodeString m_names;
};

inline constexpr IID IID_ZelIWQSDocument = {
    0xf5d98ba7, 0x7730, 0x4a1d, {0x8e, 0x4f, 0x9d, 0x9c, 0xe2, 0x78, 0x56, 0x31}};
class ZelIWQSDocument : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIWQSDocument, IID_ZelIWQSDocument)
    // A container of another module's data, loaded whole; the caller's. Null when there is none.
    virtual ZelWQSContainer* GetWQSContainer(const ZelUnicodeString& name, int) = 0;
    virtual ZelWQSContainer* GetWQSContainer(const ZelWQSContainerPath& path, int) = 0;
};

// One scene file, by its name or its bytes.
class ZelVizWQSDocument : public ZelBaseUnknown {
    ZEL_CLASS(ZelVizWQSDocument, ZelBaseUnknown)
    explicit ZelVizWQSDocument(const char* fileName = nullptr);
    explicit ZelVizWQSDocument(ZelILockBytes2* bytes); // shared
    ~ZelVizWQSDocument() override;

    ZelRep* GiveRep(); // the scene, read once; it lives as long as the document
    ZelWQSContainer* GetWQSContainer(const ZelUnicodeString& name, int = 0);
    ZelWQSContainer* GetWQSContainer(const ZelWQSContainerPath& path, int = 0);

private:
    ZelRef<ZelILockBytes2> m_bytes;
    ZelOwned<Zel3DBagRep> m_bag; // with the scene
};
