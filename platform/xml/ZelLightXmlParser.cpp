#include "platform/xml/ZelLightXmlContent.h"

#include <algorithm>
#include <expat.h>

// Builds the tree while expat reads. Nothing may be thrown through expat: each step is guarded and a failure stops it.
struct ZelLightXmlParser::Reader {
    XML_Parser parser = XML_ParserCreate(nullptr);
    std::vector<ZelLightXmlElementItf> open;
    std::vector<std::string> texts; // one for each open element
    ZelLightXmlElementItf root;

    Reader()
    {
        if (!parser) return;
        XML_SetUserData(parser, this);
        XML_SetElementHandler(parser, Start, End);
        XML_SetCharacterDataHandler(parser, Text);
        // Only the five standard entities remain: declared ones could grow without end.
        XML_SetEntityDeclHandler(parser, [](void* self, const char*, int, const char*, int, const char*, const char*,
                                            const char*, const char*) { static_cast<Reader*>(self)->Stop(); });
        XML_SetSkippedEntityHandler(parser, [](void* self, const char*, int) { static_cast<Reader*>(self)->Stop(); });
    }
    ~Reader() { XML_ParserFree(parser); }
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    void Stop() { XML_StopParser(parser, XML_FALSE); }

    template<class Step> static void Guard(void* self, Step step)
    {
        Reader& reader = *static_cast<Reader*>(self);
        try {
            if (!step(reader)) reader.Stop();
        } catch (...) {
            reader.Stop();
        }
    }

    static void Start(void* self, const char* name, const char** attributes)
    {
        Guard(self, [&](Reader& reader) {
            if (reader.open.size() == ZelLightXmlMaxDepth) return false;
            auto& content = reader.open.emplace_back().Change();
            reader.texts.emplace_back();
            content.name = name;
            for (; *attributes; attributes += 2) content.attributes.push_back({attributes[0], attributes[1]});
            return true;
        });
    }

    static void Text(void* self, const char* text, int size)
    {
        Guard(self, [&](Reader& reader) {
            if (!reader.texts.empty()) reader.texts.back().append(text, size);
            return true;
        });
    }

    static void End(void* self, const char*)
    {
        Guard(self, [&](Reader& reader) {
            if (reader.open.empty()) return false; // expat ends an empty element although its start stopped it
            auto& content = reader.open.back().Change();
            const std::string& text = reader.texts.back();
            // Blanks between children are indentation; kept, they would grow each time that a file is written again.
            if (content.children.empty() || text.find_first_not_of(" \t\r\n") != text.npos) content.text = text.c_str();

            ZelLightXmlElementItf done = std::move(reader.open.back());
            reader.open.pop_back();
            reader.texts.pop_back();
            if (reader.open.empty())
                reader.root = done;
            else
                reader.open.back().Change().children.push_back(std::move(done));
            return true;
        });
    }

    bool Read(ZelLightXmlInputStream& stream)
    {
        // With each block expat starts an unfinished tag again, and the triangles of a face are a single attribute.
        constexpr int largest = 1 << 28;
        int blockSize = 1 << 16;
        while (parser) {
            void* block = XML_GetBuffer(parser, blockSize);
            const ptrdiff_t size = block ? stream.Read(static_cast<char*>(block), blockSize) : -1;
            if (size < 0 || size > blockSize) return false;
            if (XML_ParseBuffer(parser, int(size), size == 0) != XML_STATUS_OK) return false;
            if (size == 0) return true;
            if (size == blockSize) blockSize = std::min(2 * blockSize, largest);
        }
        return false;
    }
};

int ZelLightXmlParser::Parse(ZelLightXmlInputStream& stream, ZelLightXmlElementItf& root)
try {
    Reader reader;
    if (!reader.Read(stream)) return 0;
    root = reader.root;
    return 1;
} catch (...) {
    return 0;
}
