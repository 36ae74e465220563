// A light XML tree with its reader and writer.
#pragma once

#include "platform/framework/ZelUnicodeString.h"

#include <cstddef>
#include <cstdio>
#include <memory>

namespace zel {
class FileReplacement;
}

// An element: name, attributes, text, children. A value: copies share their content until one of them is changed, so
// handing subtrees around copies no trees.
class ZelLightXmlElementItf {
public:
    ZelLightXmlElementItf(); // all empty
    virtual ~ZelLightXmlElementItf();
    ZelLightXmlElementItf(const ZelLightXmlElementItf&);
    ZelLightXmlElementItf& operator=(const ZelLightXmlElementItf&);

    ZelUnicodeString GetName() const;
    void SetName(const ZelUnicodeString& name);
    ZelUnicodeString GetAttributeValue(const ZelUnicodeString& name) const; // "" when absent; "xsi:type" is just a name
    void SetAttributeValue(const ZelUnicodeString& name, const ZelUnicodeString& value); // replaces in place or appends
    ZelUnicodeString GetText() const; // all character data in one piece; blanks between child elements don't count
    void SetText(const ZelUnicodeString& text);

    int AddChild(const ZelLightXmlElementItf& child); // appends; 1. A later change of child isn't seen here
    size_t GetChildCount() const;
    const ZelLightXmlElementItf& GetChild(size_t index) const; // document order; valid until this element changes

private:
    struct Content;
    const Content& Read() const;
    Content& Change();
    std::shared_ptr<Content> m_content; // null: all empty
    friend class ZelLightXmlParser;
};

class ZelLightXmlElement : public ZelLightXmlElementItf {
public:
    using ZelLightXmlElementItf::operator=; // element = anything behind the interface
};

class ZelLightXmlInputStream {
public:
    virtual ~ZelLightXmlInputStream() = default;
    virtual ptrdiff_t Read(char* buffer, size_t size) = 0; // bytes read, 0 at the end, -1 on failure
};

class ZelLightXmlInputFile : public ZelLightXmlInputStream {
public:
    explicit ZelLightXmlInputFile(const ZelUnicodeString& fileName); // a file that can't be opened: every Read fails
    ~ZelLightXmlInputFile() override;
    ZelLightXmlInputFile(const ZelLightXmlInputFile&) = delete;
    ZelLightXmlInputFile& operator=(const ZelLightXmlInputFile&) = delete;
    ptrdiff_t Read(char* buffer, size_t size) override;

private:
    std::FILE* m_file;
};

class ZelLightXmlOutputStream {
public:
    virtual ~ZelLightXmlOutputStream() = default;
    virtual bool Write(const char* text, size_t size) = 0;
    virtual bool Finish() = 0; // called once at the end of a document
    virtual bool IsIndented() const { return false; }
};

// Writes beside the target; Finish() puts the file in its place. Without Finish() the old file stays.
class ZelLightXmlOutputFile : public ZelLightXmlOutputStream {
public:
    explicit ZelLightXmlOutputFile(const ZelUnicodeString& fileName);
    ~ZelLightXmlOutputFile() override;
    ZelLightXmlOutputFile(const ZelLightXmlOutputFile&) = delete;
    ZelLightXmlOutputFile& operator=(const ZelLightXmlOutputFile&) = delete;
    bool Write(const char* text, size_t size) override;
    bool Finish() override;

private:
    const std::unique_ptr<zel::FileReplacement> m_replacement;
    std::FILE* m_file = nullptr;
};

// Asks the writer to indent.
class ZelLightXmlOutputFormatter : public ZelLightXmlOutputStream {
public:
    explicit ZelLightXmlOutputFormatter(ZelLightXmlOutputStream& wrapped) : m_wrapped(wrapped) {}
    bool Write(const char* text, size_t size) override { return m_wrapped.Write(text, size); }
    bool Finish() override { return m_wrapped.Finish(); }
    bool IsIndented() const override { return true; }

private:
    ZelLightXmlOutputStream& m_wrapped;
};

class ZelLightXmlParser {
public:
    static int Parse(ZelLightXmlInputStream& stream,
                     ZelLightXmlElementItf& root); // 1; 0 on any failure, root unchanged
    static int GetXml(const ZelLightXmlElementItf& root, ZelLightXmlOutputStream& stream); // 1; 0 when it isn't written

private:
    struct Reader;
    struct Writer;
};
