// Message catalogues: UTF-8 files "name.msg" with lines "key=text".
#pragma once

#include "platform/framework/ZelString.h"
#include "platform/framework/ZelUnicodeString.h"

#include <memory>

const char* GetThreadLocaleLanguageName(); // folder name such as "English", as the locale says; may be empty

// One message; its text may hold %1 to %9. BuildMessage reads as many parameters as GetParameterCount tells.
class ZelMsg {
public:
    ZelMsg(const ZelString& key = {}, const ZelUnicodeString& text = {}) : m_key(key), m_text(text) {}
    bool IsEmpty() const { return m_text.IsEmpty(); }                                  // no text for the key
    int GetParameterCount() const;                                                     // highest %n in the text
    ZelUnicodeString BuildMessage(const ZelUnicodeString* parameters = nullptr) const; // the key when there is no text

private:
    ZelString m_key;
    ZelUnicodeString m_text;
};

namespace zel {
class CatalogTexts;
}

// A given list of folders (with ":") is searched as it is. Without one: first the language's folder below each folder
// of "ZelMsgCatalogPath", then those folders themselves; when the variable isn't set, the installed messages.
class ZelMsgCatalog {
public:
    HRESULT LoadMsgCatalog(const char* name, const char* folders = nullptr); // after a failure look-ups still answer
    ZelMsg GetCatalogMsg(const ZelString& key) const;
    // The default text without catalogue or key; loaded catalogues are kept.
    static ZelUnicodeString BuildMessage(const char* catalogue, const char* key,
                                         const ZelUnicodeString* parameters = nullptr,
                                         const ZelUnicodeString& defaultText = {});

private:
    std::shared_ptr<const zel::CatalogTexts> m_texts;
};

// The same files, plain texts.
class ZelRscCatalog {
public:
    HRESULT LoadRscCatalog(const char* name, const char* folders);
    const char* GetCatalogRsc(const char* key) const; // null when not found; lives as long as the catalogue

private:
    std::shared_ptr<const zel::CatalogTexts> m_texts;
};
