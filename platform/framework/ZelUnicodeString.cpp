/*
 * Holds text as UTF-16 units and converts it from and to UTF-8 in such a way that invalid bytes
 * come back unchanged. The units are either none at all or end in a zero that lengths leave out.
 * ConvertToChar makes the UTF-8 bytes on demand and keeps them in m_bytes, so whatever changes the
 * units of a text must also drop those bytes. Reading numbers goes through these bytes and the C
 * library, while ZelSysTSCodePage runs the same two converters on the caller's buffers.
 */
#include "platform/framework/ZelUnicodeString.h"

#include "platform/framework/ZelString.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

namespace {
using Unit = unsigned short;
// Given out for an empty text, so that callers get a terminated text and not null.
const Unit noUnits[1] = {};

bool IsHigh(uint32_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool IsLow(uint32_t unit) { return unit >= 0xDC00 && unit < 0xE000; }
// A byte that is not valid UTF-8 is kept as the lone low surrogate 0xDC00 plus the byte: 0xFF
// becomes 0xDCFF.
bool IsStrayByte(uint32_t unit) { return unit >= 0xDC80 && unit < 0xDD00; }

// The length of the valid character at the start of the bytes, with its code; 0 when there is none.
int DecodeCharacter(const unsigned char* bytes, size_t count, uint32_t& code)
{
    unsigned char first = bytes[0];
    // 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could only begin overlong forms, and
    // from 0xF5 on the code would pass 0x10FFFF; all of these give 0.
    int length = first < 0x80 ? 1 : first < 0xC2 ? 0 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : first < 0xF5 ? 4 : 0;
    if (length == 0 || size_t(length) > count) return 0;
    // Keeps the payload bits of the first byte: for E2 82 AC the mask is 0x0F, and the code grows
    // from 2 over 0x82 to 0x20AC.
    code = length == 1 ? first : first & (0x7Fu >> length);
    for (int i = 1; i < length; ++i) {
        if ((bytes[i] & 0xC0) != 0x80) return 0;
        code = code << 6 | (bytes[i] & 0x3F);
    }
    // The least code that needs each length, so overlong forms such as E0 80 80 are refused.
    // Surrogates are refused as well: ED B2 80 would give 0xDC80, which is reserved for a stray
    // byte.
    static const uint32_t least[] = {0, 0, 0x80, 0x800, 0x10000};
    return code < least[length] || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000) ? 0 : length;
}

// Needs room for count units, as no character gives more units than it has bytes. Adds no final
// zero.
size_t Decode(const char* text, size_t count, Unit* out)
{
    auto bytes = reinterpret_cast<const unsigned char*>(text);
    Unit* end = out;
    while (count > 0) {
        // Codes from 0x10000 on become a pair; 0xD7C0 is 0xD800 less 0x10000 >> 10. So 0x1F600
        // gives 0xD7C0 + 0x7D = 0xD83D, then 0xDE00.
        uint32_t code = 0;
        int length = DecodeCharacter(bytes, count, code);
        if (length == 0) {
            *end++ = Unit(0xDC00 + *bytes);
            length = 1;
        } else if (code < 0x10000) {
            *end++ = Unit(code);
        } else {
            *end++ = Unit(0xD7C0 + (code >> 10));
            *end++ = Unit(0xDC00 | (code & 0x3FF));
        }
        bytes += length;
        count -= length;
    }
    return end - out;
}

// Stops before a character that does not fit whole, so the answer may cover only part of the
// units. Adds no final zero.
size_t Encode(const Unit* units, size_t count, char* out, size_t capacity)
{
    size_t size = 0;
    for (size_t i = 0; i < count;) {
        uint32_t code = units[i];
        size_t used = 1;
        if (IsHigh(code) && i + 1 < count && IsLow(units[i + 1])) {
            code = 0x10000 + ((code - 0xD800) << 10) + (units[i + 1] - 0xDC00);
            used = 2;
        } else if (IsHigh(code) || (IsLow(code) && !IsStrayByte(code))) {
            code = 0xFFFD; // half a character has no bytes of its own
        }
        char bytes[4];
        int length = 0;
        if (used == 1 && IsStrayByte(code)) {
            bytes[length++] = char(code - 0xDC00);
        } else if (code < 0x80) {
            bytes[length++] = char(code);
        } else {
            int more = code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
            // The shifted mask sets one leading bit for each byte of the character: for 0x20AC
            // more is 2, the mask 0xE0 and the first byte 0xE2; 0x82 and 0xAC follow.
            bytes[length++] = char((0xFF00u >> (more + 1) & 0xFF) | code >> 6 * more);
            while (--more >= 0) bytes[length++] = char(0x80 | (code >> 6 * more & 0x3F));
        }
        if (size + length > capacity) break;
        std::memcpy(out + size, bytes, length);
        size += length;
        i += used;
    }
    return size;
}

// Changes ASCII letters only, so ToLower and EqualsIgnoringCase keep accented capitals apart from
// their small letters.
Unit LowerCase(Unit unit) { return unit >= 'A' && unit <= 'Z' ? unit + ('a' - 'A') : unit; }

// Numbers are written and read with a decimal point, whatever locale the application has set.
locale_t PointLocale()
{
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
}

// True for a format with exactly one conversion, of a floating-point number.
bool PrintsOneNumber(const char* format)
{
    // Guards snprintf, which is given exactly one double: "%8.2lf" passes, while "%d", "%*f" and
    // "%f%%" do not.
    const char* at = format ? std::strchr(format, '%') : nullptr;
    if (!at) return false;
    at += 1 + std::strspn(at + 1, "+-# 0");
    at += std::strspn(at, "0123456789.");
    at += *at == 'l';
    // The test of *at comes first because strchr would also find the terminating zero.
    return *at && std::strchr("aAeEfFgG", *at) && !std::strchr(at, '%');
}

// Reads the whole text with one of the C library's functions; blanks may stand around the number.
template<class T, class Read> bool ReadWhole(const ZelUnicodeString& text, T& value, Read read)
{
    const char* start = text.ConvertToChar();
    char* end = nullptr;
    // The C library sets errno on failure but does not clear it on success, and ReadInteger asks
    // for it afterwards.
    errno = 0;
    value = read(start, &end);
    if (end == start) return false;
    end += std::strspn(end, " \t\r\n\v\f");
    return *end == 0;
}

int BaseOf(const char* format)
{
    // The last letter of the format decides: "%x" reads "ff" as 255, "%o" reads "17" as 15.
    char kind = format && *format ? format[std::strlen(format) - 1] : 'd';
    return kind == 'x' || kind == 'X' ? 16 : kind == 'o' ? 8 : 10;
}

bool ReadInteger(const ZelUnicodeString& text, const char* format, long long least, long long most, long long& value)
{
    int base = BaseOf(format);
    auto read = [base](const char* start, char** end) { return std::strtoll(start, end, base); };
    // errno tells of numbers beyond long long, which strtoll clamps; the limits do the rest, so
    // "-1" is refused for an unsigned value and not wrapped.
    return ReadWhole(text, value, read) && errno == 0 && value >= least && value <= most;
}
}

ZelUnicodeString::ZelUnicodeString(const char* utf8)
{
    size_t count = utf8 ? std::strlen(utf8) : 0;
    if (count == 0) return;
    // Decoding gives at most one unit per byte; the second resize cuts to the true length and the
    // zero. Two bytes for one accented letter take 3 units at first, then 2.
    m_units.resize(count + 1);
    m_units.resize(Decode(utf8, count, m_units.data()) + 1);
    m_units.back() = 0;
}

ZelUnicodeString::ZelUnicodeString(const ZelString& utf8) : ZelUnicodeString(static_cast<const char*>(utf8)) {}
// The bytes stay behind, since each text deletes its own; the copy makes them anew when asked.
ZelUnicodeString::ZelUnicodeString(const ZelUnicodeString& other) : m_units(other.m_units) {}
ZelUnicodeString::ZelUnicodeString(ZelUnicodeString&& other) noexcept
{
    m_units.swap(other.m_units);
    std::swap(m_bytes, other.m_bytes);
}
ZelUnicodeString::~ZelUnicodeString() { delete[] m_bytes; }

ZelUnicodeString& ZelUnicodeString::operator=(ZelUnicodeString other) noexcept
{
    m_units.swap(other.m_units);
    std::swap(m_bytes, other.m_bytes);
    return *this;
}

// Pointers that ConvertToChar gave out end here.
void ZelUnicodeString::ForgetBytes()
{
    delete[] m_bytes;
    m_bytes = nullptr;
}

void ZelUnicodeString::BuildFromUCChar(const unsigned short* units, int count)
{
    std::vector<Unit> built; // the units may be this text's own
    if (units && count > 0) {
        built.reserve(size_t(count) + 1);
        built.assign(units, units + count);
        built.push_back(0);
    }
    m_units.swap(built);
    ForgetBytes();
}

HRESULT ZelUnicodeString::BuildFromNum(double value, const char* format)
{
    if (!PrintsOneNumber(format)) return E_INVALIDARG;
    std::string text(64, 0);
    // Changes the locale of the calling thread alone, and must be undone before any return.
    locale_t former = uselocale(PointLocale());
    int length = std::snprintf(text.data(), text.size(), format, value);
    // snprintf answers with the length it needs: "%f" of 1e300 takes 308 characters and so a
    // second pass.
    if (length >= int(text.size())) {
        text.resize(size_t(length) + 1);
        length = std::snprintf(text.data(), text.size(), format, value);
    }
    uselocale(former);
    if (length < 0) return E_FAIL;
    *this = ZelUnicodeString(text.c_str());
    return S_OK;
}

int ZelUnicodeString::ConvertToNum(int* value, const char* format) const
{
    // Read into a local, so the caller's value stays as it was when the text is refused.
    long long number = 0;
    if (!ReadInteger(*this, format, INT_MIN, INT_MAX, number)) return 0;
    *value = int(number);
    return 1;
}

int ZelUnicodeString::ConvertToNum(unsigned int* value, const char* format) const
{
    long long number = 0;
    if (!ReadInteger(*this, format, 0, UINT_MAX, number)) return 0;
    *value = unsigned(number);
    return 1;
}

int ZelUnicodeString::ConvertToNum(double* value, const char*) const
{
    double number = 0;
    if (!ReadWhole(*this, number, [](const char* start, char** end) { return strtod_l(start, end, PointLocale()); }))
        return 0;
    *value = number;
    return 1;
}

const unsigned short* ZelUnicodeString::ConvertToUCChar() const { return m_units.empty() ? noUnits : m_units.data(); }

const char* ZelUnicodeString::ConvertToChar() const
{
    if (m_units.empty()) return "";
    // Threads may ask for the same text at once: the first to finish publishes its bytes, the others drop theirs.
    std::atomic_ref<char*> published(m_bytes);
    // Pairs with the release in the exchange below: whoever sees the pointer also sees the
    // finished bytes.
    char* bytes = published.load(std::memory_order_acquire);
    if (bytes) return bytes;
    size_t count = m_units.size() - 1;
    // Three bytes per unit are enough, as a pair needs only four for its two units.
    std::vector<char> room(3 * count);
    size_t size = Encode(m_units.data(), count, room.data(), room.size());
    char* made = new char[size + 1];
    std::memcpy(made, room.data(), size);
    made[size] = 0;
    // When another thread was first, the exchange puts that thread's pointer into bytes, which is
    // then the answer.
    if (published.compare_exchange_strong(bytes, made, std::memory_order_acq_rel)) return made;
    delete[] made;
    return bytes;
}

int ZelUnicodeString::GetLengthInChar() const { return m_units.empty() ? 0 : int(m_units.size() - 1); }

void ZelUnicodeString::Empty()
{
    m_units.clear();
    ForgetBytes();
}

ZelUnicodeChar ZelUnicodeString::operator[](int position) const
{
    return position >= 0 && position < GetLengthInChar() ? m_units[position] : Unit(0);
}

void ZelUnicodeString::Append(const ZelUnicodeString& text)
{
    // Both lengths are read before the resize, as text may be this one: "ab" appended to itself
    // grows to 5 units, units 0 and 1 go to 2 and 3, and the zero to 4.
    size_t more = text.GetLengthInChar(), length = GetLengthInChar();
    if (more == 0) return;
    m_units.resize(length + more + 1); // text may be this one: its first units stay where they are read
    std::copy_n(text.m_units.begin(), more, m_units.begin() + length);
    m_units.back() = 0;
    ForgetBytes();
}

ZelUnicodeString& ZelUnicodeString::operator+=(const ZelUnicodeString& text)
{
    Append(text);
    return *this;
}

int ZelUnicodeString::SearchSubString(const ZelUnicodeString& text, int from) const
{
    const Unit *start = ConvertToUCChar(), *end = start + GetLengthInChar(), *sought = text.ConvertToUCChar();
    from = std::max(from, 0);
    if (from > GetLengthInChar()) return -1;
    const Unit* at = std::search(start + from, end, sought, sought + text.GetLengthInChar());
    // An empty text is found at from itself, even at the very end, where its position equals the
    // answer for absent.
    return at == end && !text.IsEmpty() ? -1 : int(at - start);
}

int ZelUnicodeString::SearchLastSubString(const ZelUnicodeString& text) const
{
    const Unit *start = ConvertToUCChar(), *end = start + GetLengthInChar(), *sought = text.ConvertToUCChar();
    const Unit* at = std::find_end(start, end, sought, sought + text.GetLengthInChar());
    // For an empty text find_end answers the end, so its last place is the length.
    return at == end && !text.IsEmpty() ? -1 : int(at - start);
}

ZelUnicodeString ZelUnicodeString::SubString(int start, int length) const
{
    ZelUnicodeString part;
    // A length of 0 or less gives an empty text, because BuildFromUCChar takes no units then.
    if (start >= 0 && start < GetLengthInChar())
        part.BuildFromUCChar(m_units.data() + start, std::min(length, GetLengthInChar() - start));
    return part;
}

ZelUnicodeString ZelUnicodeString::ToLower() const
{
    ZelUnicodeString lower(*this);
    for (Unit& unit : lower.m_units) unit = LowerCase(unit);
    return lower;
}

bool ZelUnicodeString::EqualsIgnoringCase(const ZelUnicodeString& other) const
{
    // Comparing both ranges to their ends makes texts of different length unequal.
    return std::equal(m_units.begin(), m_units.end(), other.m_units.begin(), other.m_units.end(),
                      [](Unit a, Unit b) { return LowerCase(a) == LowerCase(b); });
}

bool operator==(const ZelUnicodeString& a, const ZelUnicodeString& b) { return a.m_units == b.m_units; }

ZelSysTSUnicodeString::~ZelSysTSUnicodeString() = default;

int ZelSysTSCodePage::ConvertUCS2ToUTF8(const unsigned short* units, int count, char* out, int capacity)
{
    return int(Encode(units, size_t(std::max(count, 0)), out, size_t(std::max(capacity, 0))));
}

int ZelSysTSCodePage::ConvertUTF8ToUCS2(const char* bytes, int count, unsigned short* out)
{
    // The caller's buffer must hold count units, and no zero is added; a negative count is taken
    // as 0.
    return int(Decode(bytes, size_t(std::max(count, 0)), out));
}

// Goes on from m_position, where the last call stopped: ",a,,b" with "," gives "a", then "b".
// Pieces are not empty, so an empty answer means that the text is used up.
ZelUnicodeString ZelToken::Next(const char* separators)
{
    const ZelUnicodeString set(separators);
    const Unit *units = m_text.ConvertToUCChar(), *first = set.ConvertToUCChar(), *last = first + set.GetLengthInChar();
    auto separates = [&](int at) { return std::find(first, last, units[at]) != last; };

    const int length = m_text.GetLengthInChar();
    while (m_position < length && separates(m_position)) ++m_position;
    const int start = m_position;
    while (m_position < length && !separates(m_position)) ++m_position;
    return m_text.SubString(start, m_position - start);
}
