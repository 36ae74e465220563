/*
 * Turns a tree of elements into XML text, gathered in one string and passed to the stream in
 * blocks. Element writes a start tag, the text, the children by recursion and the end tag, and
 * gives up at the first name or text that XML can't hold. GetXml then sends the rest and finishes
 * the stream. As blocks go out on the way, a stream may have received a part although the answer
 * is 0.
 */
#include "platform/xml/ZelLightXmlContent.h"

#include <cstring>

namespace {
// Whether a reader would accept the text: no control characters, no halves of pairs.
bool IsWritable(const ZelUnicodeString& text)
{
    const unsigned short* units = text.ConvertToUCChar();
    for (int i = 0, count = text.GetLengthInChar(); i < count; ++i) {
        const unsigned short unit = units[i];
        if (unit < 0x20 && unit != '\t' && unit != '\n' && unit != '\r') return false;
        if (unit == 0xFFFE || unit == 0xFFFF) return false;
        if (unit < 0xD800 || unit > 0xDFFF) continue;
        // 0xD83D followed by 0xDE00 is a pair, and both are passed over; 0xDE00 alone or 0xD83D at
        // the end is refused.
        const bool isPair = unit < 0xDC00 && i + 1 < count && units[i + 1] >= 0xDC00 && units[i + 1] <= 0xDFFF;
        if (!isPair) return false;
        ++i;
    }
    return true;
}

bool IsName(const ZelUnicodeString& text)
{
    const char* name = text.ConvertToChar();
    const auto isLetter = [](char c) {
        // Where char is signed, the bytes of characters beyond ASCII are negative and count as
        // letters.
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c == ':' || c < 0;
    };
    // An empty name must fail here: its first char is the terminator, and the loop below would
    // step past it.
    if (!IsWritable(text) || !isLetter(*name)) return false;
    while (*++name)
        if (!isLetter(*name) && !std::strchr("0123456789-.", *name)) return false;
    return true;
}
}

struct ZelLightXmlParser::Writer {
    ZelLightXmlOutputStream& stream;
    std::string block = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";

    bool Flush()
    {
        const bool isWritten = block.empty() || stream.Write(block.data(), block.size());
        block.clear();
        return isWritten;
    }

    bool Escape(const ZelUnicodeString& text, bool isAttribute)
    {
        if (!IsWritable(text)) return false;
        for (const char* c = text.ConvertToChar(); *c; ++c) switch (*c) {
            case '&': block += "&amp;"; break;
            case '<': block += "&lt;"; break;
            case '>': block += "&gt;"; break;
            case '"': block += "&quot;"; break;
            case '\r': block += "&#13;"; break; // readers turn a plain one into a line feed
            // Readers turn a plain line feed or tab in an attribute into a blank; written as
            // numbers they survive.
            case '\n': block += isAttribute ? "&#10;" : "\n"; break;
            case '\t': block += isAttribute ? "&#9;" : "\t"; break;
            default: block += *c;
            }
        return true;
    }

    void Indent(size_t depth)
    {
        if (stream.IsIndented()) block.append(1, '\n').append(2 * depth, ' ');
    }

    bool Element(const ZelLightXmlElementItf& element, size_t depth)
    {
        const auto& content = element.Read();
        // The root has depth 0, so 1000 levels pass, as many as the reader accepts.
        if (depth >= ZelLightXmlMaxDepth || !IsName(content.name)) return false;
        const char* name = content.name.ConvertToChar();

        block.append("<").append(name);
        for (const auto& attribute : content.attributes) {
            if (!IsName(attribute.name)) return false;
            block.append(" ").append(attribute.name.ConvertToChar()).append("=\"");
            if (!Escape(attribute.value, true)) return false;
            block += '"';
        }
        if (content.text.IsEmpty() && content.children.empty()) {
            block += "/>";
            return true;
        }

        block += '>';
        if (!Escape(content.text, false)) return false;
        const bool isIndented = content.text.IsEmpty(); // blanks inside a text would belong to it
        for (const auto& child : content.children) {
            if (isIndented) Indent(depth + 1);
            if (!Element(child, depth + 1)) return false;
        }
        if (isIndented) Indent(depth);
        block.append("</").append(name).append(">");
        // Elements without content have returned above and don't test the size, so a block can
        // grow past 65536 bytes before it goes out.
        return block.size() < 1 << 16 || Flush();
    }
};

int ZelLightXmlParser::GetXml(const ZelLightXmlElementItf& root, ZelLightXmlOutputStream& stream)
try {
    Writer writer{stream};
    if (!writer.Element(root, 0)) return 0;
    writer.block += '\n';
    // Finish is called only if the last block was written.
    return writer.Flush() && stream.Finish();
} catch (...) {
    return 0;
}
