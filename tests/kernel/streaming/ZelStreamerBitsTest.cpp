#include "EncodingTable.h"

namespace {
using S = ZelStreamer;

std::string readBits(S& s, std::initializer_list<int> widths)
{
    std::string text;
    for (const int width : widths) {
        unsigned int v;
        s.ReadBits(v, static_cast<unsigned char>(width));
        text += (text.empty() ? "" : " ") + textOf(v);
    }
    return text;
}

Encoding index(const char* name, int version, unsigned int options, int count, int value, const char* bytes)
{
    return {name,
            version,
            options,
            [=](S& s) {
                s.SetNumberOfVertices(count);
                s.packc(value);
            },
            bytes,
            bytes,
            [=](S& s) {
                s.SetNumberOfVertices(count);
                unsigned int one, many;
                s.unpackc(one);
                s.Reset();
                s.ReadIndexArray(&many, 1, 3);
                return textOf(one, many);
            },
            textOf(value, 3 * value)};
}

TEST(ZelStreamer, PacksBitsIntoWordsBetweenTheOtherData)
{
    const int now = ZelWqsCurrentVersion;
    checkEncodings({
        {"a word that is completed later", now, S::PackedBits,
         [](S& s) {
             s.WriteBits(5, 3);
             s.WriteUChar(7);
             s.WriteBit(1);
             s.WriteBoolean(2); // no 1
         },
         "0D000000 07", "0000000D 07",
         [](S& s) {
             const std::string first = readBits(s, {3});
             unsigned char byte;
             s.ReadUChar(byte);
             return joined({first, textOf(byte), textOf(s.ReadBit()), textOf(s.ReadBoolean())});
         },
         "5 7 1 0"},
        {"values across two words", now, S::PackedBits,
         [](S& s) {
             s.WriteBits(0x3FFFFFFF, 30);
             s.WriteUChar(9);
             s.WriteBits(0x15, 5);
             s.WriteBits(0xFFFFFFFF, 32);
         },
         "FFFFFF7F 09 FDFFFFFF 07000000", "7FFFFFFF 09 FFFFFFFD 00000007",
         [](S& s) {
             const std::string first = readBits(s, {30});
             unsigned char byte;
             s.ReadUChar(byte);
             return joined({first, textOf(byte), readBits(s, {5, 32, 0})});
         },
         "1073741823 9 21 4294967295 0"},
        {"without packing", now, 0,
         [](S& s) {
             s.WriteBits(5, 3);
             s.WriteBoolean(2);
         },
         "010001 02", "010001 02",
         [](S& s) {
             return joined({readBits(s, {3}), textOf(s.ReadBoolean())});
         },
         "5 1"},
    });
}

TEST(ZelStreamer, PacksVertexIndicesAsWideAsTheCountNeeds)
{
    const int now = ZelWqsCurrentVersion;
    const unsigned int bits = S::PackedBits | S::BitModeIndices;
    checkEncodings({
        index("one byte", now, 0, 255, 200, "C8"),
        index("two", now, 0, 256, 200, "00C8"),
        index("three", now, 0, 70001, 70000, "011170"),
        index("compact", now, 0, 1 << 24, 200, "C8"),
        {"two, in old streams", 1100599, 0, [](S& s) { s.WriteUChar(0), s.WriteUChar(9); }, "0009", "0009",
         index("", 1100599, 0, 10, 9, "").read, "9 27"},
        {"bits", now, bits,
         [](S& s) {
             s.SetNumberOfVertices(512);
             for (const int i : {511, 0, 1}) s.packc(i);
         },
         "FF011000", "001001FF",
         [](S& s) {
             unsigned short indices[3];
             s.SetNumberOfVertices(512);
             s.ReadBitPackedArray(indices, 3, 1);
             return textOfArray(indices, 3);
         },
         "511 0 1"},
    });

    const std::pair<int, int> widths[] = {{0, 0},   {1, 0},   {2, 2},   {3, 2},   {4, 3},
                                          {255, 8}, {256, 9}, {500, 9}, {512, 10}};
    for (const auto& [count, width] : widths) {
        S s;
        s.SetOptions(bits);
        s.SetNumberOfVertices(count);
        for (int i = 0; i < 32; ++i) s.packc(0);
        EXPECT_EQ(s.GetSize(), 4 * width) << count;
    }
}

TEST(ZelStreamer, AnIndexOutsideTheVerticesBecomesZero)
{
    unsigned char data[] = {3, 4, 2};
    for (const bool isVertex : {true, false}) {
        S s(data, 3);
        s.SetNumberOfVertices(4);
        unsigned char indices[3];
        s.ReadBitPackedArray(indices, 3, 1, isVertex ? S::VertexLimit : 256);
        EXPECT_EQ(textOfArray(indices, 3), isVertex ? "3 0 2" : "3 4 2");
        EXPECT_EQ(s.IsCorrupted(), isVertex);
        unsigned int beyond[] = {7, 7};
        s.ReadIndexArray(beyond, 2, 1);
        EXPECT_EQ(textOf(beyond[0], beyond[1], s.GetPosition(), s.IsCorrupted()), "0 0 3 1");
    }

    unsigned char word[4] = {};
    S s(word, 4);
    s.SetOptions(S::PackedBits | S::BitModeIndices);
    s.SetNumberOfVertices(2);
    EXPECT_EQ(s.CheckIndexCount(16), 16);
    EXPECT_FALSE(s.IsCorrupted());
    EXPECT_EQ(s.CheckIndexCount(17), 0);
    s.SetNumberOfVertices(1); // no bits at all, yet not without end
    EXPECT_EQ(s.CheckIndexCount(1), 1);
    EXPECT_EQ(s.CheckIndexCount(INT32_MAX), 0);
}
}
