/*
 * Converts lines of black and white pixels to and from the run-length code words of CCITT fax
 * coding. The words are parsed from text at compile time; encoding looks them up by run length,
 * decoding by the next bits of the line. The encoders differ in where their runs come from and
 * share LineWriter, while both decoders take one black run after another from BlackRuns. Colours
 * alternate and a line starts with white, so one that begins with black has a white run of 0 in
 * front. A set bit is a black pixel.
 */
#include "kernel/images/CCITT.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <new>
#include <string_view>

using namespace zel;

namespace {
// The length is needed besides the value because leading zeros count: 00110101 and 110101 both
// have the value 53, but stand for white runs of 0 and 15.
struct Code {
    uint16_t length = 0, code = 0, run = 0; // length 0: no code
};

// Code words in the order of their runs, as the standard prints them.
template<size_t N> constexpr std::array<Code, N> ParseCodes(std::string_view words, int step, int first)
{
    std::array<Code, N> codes{};
    size_t i = 0;
    for (const char c : words) {
        if (c == ' ') {
            ++i;
            continue;
        }
        codes[i].code = uint16_t(codes[i].code << 1 | (c - '0'));
        ++codes[i].length;
        // The position in the text gives the run: terminating words stand for 0 to 63, make-up
        // words for 64, 128 and so on up to 2560.
        codes[i].run = uint16_t(first + int(i) * step);
    }
    return codes;
}

constexpr auto terminatingWhite = ParseCodes<64>(
    "00110101 000111 0111 1000 1011 1100 1110 1111 10011 10100 00111 01000 001000 000011 110100 110101 101010 101011 "
    "0100111 0001100 0001000 0010111 0000011 0000100 0101000 0101011 0010011 0100100 0011000 00000010 00000011 "
    "00011010 00011011 00010010 00010011 00010100 00010101 00010110 00010111 00101000 00101001 00101010 00101011 "
    "00101100 00101101 00000100 00000101 00001010 00001011 01010010 01010011 01010100 01010101 00100100 00100101 "
    "01011000 01011001 01011010 01011011 01001010 01001011 00110010 00110011 00110100",
    1, 0);
constexpr auto terminatingBlack = ParseCodes<64>(
    "0000110111 010 11 10 011 0011 0010 00011 000101 000100 0000100 0000101 0000111 00000100 00000111 000011000 "
    "0000010111 0000011000 0000001000 00001100111 00001101000 00001101100 00000110111 00000101000 00000010111 "
    "00000011000 000011001010 000011001011 000011001100 000011001101 000001101000 000001101001 000001101010 "
    "000001101011 000011010010 000011010011 000011010100 000011010101 000011010110 000011010111 000001101100 "
    "000001101101 000011011010 000011011011 000001010100 000001010101 000001010110 000001010111 000001100100 "
    "000001100101 000001010010 000001010011 000000100100 000000110111 000000111000 000000100111 000000101000 "
    "000001011000 000001011001 000000101011 000000101100 000001011010 000001100110 000001100111",
    1, 0);
// Both colours share these 13 words for 1792 to 2560. The space in front keeps the first of them
// apart from the word before it.
#define EXTENDED_CODES                                                                                                 \
    " 00000001000 00000001100 00000001101 000000010010 000000010011 000000010100 000000010101 000000010110 "           \
    "000000010111 000000011100 000000011101 000000011110 000000011111"
constexpr auto makeUpWhite = ParseCodes<40>(
    "11011 10010 010111 0110111 00110110 00110111 01100100 01100101 01101000 01100111 011001100 011001101 011010010 "
    "011010011 011010100 011010101 011010110 011010111 011011000 011011001 011011010 011011011 010011000 010011001 "
    "010011010 011000 010011011" EXTENDED_CODES,
    64, 64);
constexpr auto makeUpBlack = ParseCodes<40>(
    "0000001111 000011001000 000011001001 000001011011 000000110011 000000110100 000000110101 0000001101100 "
    "0000001101101 0000001001010 0000001001011 0000001001100 0000001001101 0000001110010 0000001110011 0000001110100 "
    "0000001110101 0000001110110 0000001110111 0000001010010 0000001010011 0000001010100 0000001010101 0000001011010 "
    "0000001011011 0000001100100 0000001100101" EXTENDED_CODES,
    64, 64);
#undef EXTENDED_CODES

// By the next bits of a line: the code that they start with.
struct State {
    // A length of 0 remains where no word begins with these bits, and ReadRun stops there.
    uint16_t length = 0, run = 0;
};
template<int Bits> constexpr std::array<State, 1 << Bits> BuildStates(const std::array<Code, 64>& terminating,
                                                                      const std::array<Code, 40>& makeUp)
{
    std::array<State, 1 << Bits> states{};
    const auto enter = [&](const Code& code) {
        const int free = Bits - code.length;
        // A word fills all entries that begin with it, whatever bits follow. The white word 0111
        // for a run of 2 leaves 8 of 12 bits free and so takes the 256 entries from 0x700 to
        // 0x7FF.
        for (int i = 0; i < 1 << free; ++i) states[(code.code << free) + i] = {code.length, code.run};
    };
    for (const Code& code : terminating) enter(code);
    for (const Code& code : makeUp) enter(code);
    return states;
}
// These are the lengths of the longest words of each colour; with fewer bits, `free` would become
// negative.
constexpr int whiteBits = 12, blackBits = 13;
constexpr auto whiteStates = BuildStates<whiteBits>(terminatingWhite, makeUpWhite);
constexpr auto blackStates = BuildStates<blackBits>(terminatingBlack, makeUpBlack);

// Packs the code words of one line without gaps, the highest bit first, and hands the bytes over
// in a block of their own.
class LineWriter {
public:
    LineWriter() { m_bytes.reserve(256); }

    void Add(unsigned int run, bool black)
    {
        const auto& makeUp = black ? makeUpBlack : makeUpWhite;
        while (run >= 64) {
            // Make-up words are used up from the largest: 2700 becomes 2560 and 128, and the
            // remaining 12 gets a terminating word. That last word is written even for 0, because
            // it is what ends a run for the reader.
            const Code& code = makeUp[std::min(run / 64, 40u) - 1];
            Put(code);
            run -= code.run;
        }
        Put((black ? terminatingBlack : terminatingWhite)[run]);
    }

    int Finish(unsigned char*& line)
    {
        // The last byte is filled up with zeros on the right.
        if (m_bits) m_bytes.push_back(uint8_t(m_window << (8 - m_bits)));
        // The block belongs to the caller and comes from ::operator new, so it has to go back
        // through ::operator delete. If there is no memory, the line is null and the size 0.
        line = static_cast<unsigned char*>(::operator new(m_bytes.size(), std::nothrow));
        if (!line) return 0;
        std::memcpy(line, m_bytes.data(), m_bytes.size());
        return int(m_bytes.size());
    }

private:
    void Put(const Code& code)
    {
        // At most 7 bits are left over from the last call and a word has at most 13, so 32 bits
        // suffice; what is shifted out at the top has been written already.
        m_window = m_window << code.length | code.code;
        for (m_bits += code.length; m_bits >= 8; m_bits -= 8) m_bytes.push_back(uint8_t(m_window >> (m_bits - 8)));
    }

    std::vector<unsigned char> m_bytes;
    uint32_t m_window = 0;
    int m_bits = 0; // of the window, not written yet
};

template<class FindRun> int EncodeRuns(unsigned char*& line, unsigned int width, FindRun findRun)
{
    LineWriter writer;
    unsigned int position = 0;
    bool black = false;
    // The body runs at least once, so a width of 0 still yields a white run of 0. Only the first
    // run can be empty, as each later one starts at a pixel of its own colour.
    do {
        const unsigned int run = findRun(position, black);
        writer.Add(run, black);
        position += run;
        black = !black;
    } while (position < width);
    return writer.Finish(line);
}

unsigned int FindRun(const unsigned char* bits, unsigned int from, unsigned int to, bool ones)
{
    const uint8_t same = ones ? 0xFF : 0;
    unsigned int at = from;
    while (at < to) {
        // The exclusive or turns pixels of the run into zeros, and the shift drops those before
        // `at`. For the byte 00011111, zeros wanted and at = 1, this gives 00111110 with two
        // leading zeros: the run ends at pixel 3.
        const uint8_t others = uint8_t((bits[at / 8] ^ same) << at % 8); // 1 where the run ends
        // The end may be found among bits behind `to`, hence the limit.
        if (others) return std::min(at + unsigned(std::countl_zero(others)), to) - from;
        at = (at | 7) + 1;

        const uint64_t sameWord = ones ? ~uint64_t(0) : 0;
        // From a byte boundary on, 64 pixels are compared at once. Only equality matters, so byte
        // order plays no part, and memcpy allows any address. A word that differs is left to the
        // byte step above.
        for (uint64_t word; at + 64 <= to; at += 64) {
            std::memcpy(&word, bits + at / 8, sizeof word);
            if (word != sameWord) break;
        }
    }
    return to - from;
}

void FillOnes(unsigned char* bits, unsigned int from, unsigned int to)
{
    if (from >= to) return;
    // `first` covers the pixels from `from` to the end of its byte, `last` those up to `to` - 1.
    // For 3 to 6 they are 0x1F and 0xFC, and together 0x1C, the pixels 3, 4 and 5.
    const uint8_t first = uint8_t(0xFF >> from % 8), last = uint8_t(0xFF00 >> ((to - 1) % 8 + 1));
    const unsigned int begin = from / 8, end = (to - 1) / 8;
    if (begin == end) {
        bits[begin] |= first & last;
        return;
    }
    bits[begin] |= first;
    std::memset(bits + begin + 1, 0xFF, end - begin - 1);
    bits[end] |= last;
}
}

int CCITT::encode(unsigned char*& line, const unsigned char* bits, unsigned int width)
{
    return EncodeRuns(line, width, [=](unsigned int from, bool black) { return FindRun(bits, from, width, black); });
}

int CCITT::encode_from_grey(unsigned char*& line, const unsigned char* grey, unsigned int width)
{
    return EncodeRuns(line, width, [=](unsigned int from, bool black) {
        // A grey of 127 is still black, 128 is white.
        unsigned int to = from;
        while (to < width && (grey[to] < 128) == black) ++to;
        return to - from;
    });
}

int CCITT::encode(unsigned char*& line, const std::vector<unsigned int>& runs)
{
    LineWriter writer;
    bool black = false;
    // The runs are taken as they come, white first, so a list for a line that begins with black
    // needs a leading 0.
    for (const unsigned int run : runs) {
        writer.Add(run, black);
        black = !black;
    }
    return writer.Finish(line);
}

unsigned char* CCITT::decode(unsigned char* bits, const unsigned char* line, unsigned int size, unsigned int width)
{
    // Only ones are written. The caller has to provide a cleared buffer with room for `width`
    // bits, as CBilevelLine::Decode does.
    for (BlackRuns runs(line, int(size), int(width)); runs.Next();) FillOnes(bits, runs.Begin(), runs.End());
    return bits;
}

std::vector<unsigned int> CCITT::decode(const unsigned char* line, unsigned int size, unsigned int width)
{
    std::vector<unsigned int> list;
    unsigned int position = 0;
    // Each round adds the white gap and the black run behind it. With black at pixels 2 to 4 of
    // 10, the list becomes 2, 3 and then 5 for the white rest.
    for (BlackRuns runs(line, int(size), int(width)); runs.Next(); position = runs.End()) {
        list.push_back(runs.Begin() - position);
        list.push_back(runs.End() - runs.Begin());
    }
    // The rest is white, also when the code broke off early. A width of 0 gives a single run of 0,
    // so the list is never empty.
    if (position < width || list.empty()) list.push_back(width - position);
    return list;
}

unsigned int CCITT::find_zero_run(const unsigned char* bits, unsigned int from, unsigned int to)
{
    return FindRun(bits, from, to, false);
}

unsigned int CCITT::find_one_run(const unsigned char* bits, unsigned int from, unsigned int to)
{
    return FindRun(bits, from, to, true);
}

// Moves `end` behind the run that stands at the current bit; false when no code stands there.
template<int Bits, class States> bool BlackRuns::ReadRun(const States& states, unsigned int& end)
{
    for (;;) {
        const size_t byte = m_bit / 8, bytes = m_bitsEnd / 8;
        if (byte >= bytes) return false;
        // Three bytes are enough: up to 7 bits of the first are already used and a word takes at
        // most 13. Bytes behind the end count as zeros.
        uint32_t window = uint32_t(m_line[byte]) << 24;
        if (byte + 1 < bytes) window |= uint32_t(m_line[byte + 1]) << 16;
        if (byte + 2 < bytes) window |= uint32_t(m_line[byte + 2]) << 8;
        const State& state = states[(window << m_bit % 8) >> (32 - Bits)];
        if (!state.length) return false;
        m_bit += state.length;
        // Runs that reach beyond the line are cut off at its width, so callers can write to their
        // buffers without a check of their own.
        end = std::min(end + state.run, m_width);
        // Anything from 64 up is a make-up word, and more words of the same colour follow until a
        // terminating one.
        if (state.run < 64) return true;
    }
}

bool BlackRuns::Next()
{
    unsigned int begin = m_end;
    // When white reaches the width, there is no black run left to report.
    if (begin >= m_width || !ReadRun<whiteBits>(whiteStates, begin) || begin == m_width) return false;
    unsigned int end = begin;
    // Even when this fails, `end` may have moved by make-up words read before the failure.
    const bool complete = ReadRun<blackBits>(blackStates, end);
    m_begin = begin;
    m_end = end;
    // With the position at the end, the next call finds no white run and returns false.
    if (!complete) m_bit = m_bitsEnd; // keep what was read, nothing follows
    return complete || end > begin;
}
