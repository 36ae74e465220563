#include "EncodingTable.h"

namespace {
using S = ZelStreamer;

std::string readInt(S& s)
{
    int v;
    s.ReadInt(v);
    return textOf(v);
}

std::string readUInt(S& s)
{
    unsigned int v;
    s.ReadUInt(v);
    return textOf(v);
}

TEST(ZelStreamer, WritesAndReadsPlainValuesAndCompactIntegers)
{
    const int now = ZelWqsCurrentVersion;
    checkEncodings({
        {"bytes and shorts", now, 0,
         [](S& s) {
             const unsigned short two[] = {0x0102, 0xFFFE};
             s.WriteChar(-2);
             s.WriteShort(-2);
             s.WriteUShort(two, 2);
         },
         "FE FEFF 0201 FEFF", "FE FFFE 0102 FFFE",
         [](S& s) {
             char c;
             short v;
             unsigned short two[2];
             s.ReadChar(c);
             s.ReadShort(v);
             s.ReadUShort(two, 2);
             return textOf(c, v, two[0], two[1]);
         },
         "-2 -2 258 65534"},
        {"four and eight bytes", now, 0,
         [](S& s) {
             s.WriteLong(-2);
             s.WriteULong(0x01020304);
             s.WriteFloat(1);
             s.WriteDouble(-2);
         },
         "FEFFFFFF 04030201 0000803F 00000000000000C0", "FFFFFFFE 01020304 3F800000 C000000000000000",
         [](S& s) {
             long l;
             unsigned long u;
             float f;
             double d;
             s.ReadLong(l);
             s.ReadULong(u);
             s.ReadFloat(f);
             s.ReadDouble(d);
             return textOf(l, u, f, d);
         },
         "-2 16909060 1 -2"},
        {"254", now, 0, [](S& s) { s.WriteInt(254, 0); }, "FE", "FE", readInt, "254"},
        {"255", now, 0, [](S& s) { s.WriteInt(255, 0); }, "FF FF000000", "FF 000000FF", readInt, "255"},
        {"-1", now, 0, [](S& s) { s.WriteInt(-1, 0); }, "FF FFFFFFFF", "FF FFFFFFFF", readInt, "-1"},
        {"3, forced", now, 0, [](S& s) { s.WriteInt(3, 1); }, "FF 03000000", "FF 00000003", readInt, "3"},
        {"3, before compact integers", 1100599, 0, [](S& s) { s.OldWriteInt(3); }, "03000000", "00000003", readInt,
         "3"},
        {"first compact version", 1100600, 0, [](S& s) { s.WriteInt(3, 0); }, "03", "03", readInt, "3"},
        {"unsigned, long", 1101409, 0, [](S& s) { s.WriteUInt(7); }, "07000000", "00000007", readUInt, "7"},
        {"unsigned, compact", 1101410, 0, [](S& s) { s.WriteUInt(7); }, "07", "07", readUInt, "7"},
        {"a count filled in afterwards", now, 0,
         [](S& s) {
             s.WriteChar(1);
             const int at = s.GetSize();
             s.WriteInt(0, 1);
             s.WriteChar(2);
             s.WriteIntAt(0x010203, at);
             s.WriteChar(3);
         },
         "01 FF 03020100 02 03", "01 FF 00010203 02 03",
         [](S& s) {
             char c[3];
             int v;
             s.ReadChar(c[0]);
             s.ReadInt(v);
             s.ReadChar(c + 1, 2);
             return textOf(c[0], v, c[1], c[2]);
         },
         "1 66051 2 3"},
        {"text", now, 0,
         [](S& s) {
             s.WriteString("ab");
             s.WriteString(nullptr);
         },
         "02 6162 00", "02 6162 00",
         [](S& s) {
             std::string text, empty;
             s.ReadString(text);
             s.ReadString(empty);
             return text + "," + empty;
         },
         "ab,"},
        {"bit-coded integers", now, S::BitCodedIntegers | S::PackedBits,
         [](S& s) {
             s.WriteInt(254, 0);
             s.WriteInt(65534, 0);
             s.WriteInt(65535, 0);
             const int at = s.GetSize();
             s.WriteInt(3, 1);
             s.WriteIntAt(4, at);
         },
         "39000000 FE FEFF FFFF0000 04000000", "00000039 FE FFFE 0000FFFF 00000004",
         [](S& s) {
             return joined({readInt(s), readUInt(s), readInt(s), readInt(s)});
         },
         "254 65534 65535 4"},
        {"a forced one that opens a bit word", now, S::BitCodedIntegers | S::PackedBits,
         [](S& s) {
             s.WriteInt(3, 1);
             s.WriteIntAt(4, 0);
         },
         "00000000 04000000", "00000000 00000004", readInt, "4"},
    });
}

TEST(ZelStreamer, AReadPastTheEndGivesZerosAndMovesNothing)
{
    char data[] = {1, 2, 3};
    S s(data, 3);
    float values[] = {1, 2};
    int i = 5;
    s.OldReadInt(i);
    s.ReadFloat(values, 2);
    EXPECT_EQ(textOf(i, values[0], values[1], s.GetPosition(), s.IsCorrupted()), "0 0 0 0 1");
    char c;
    s.ReadChar(c);
    EXPECT_EQ(c, 1);
}

TEST(ZelStreamer, ACountFromDamagedDataIsRefusedBeforeAnythingIsAllocated)
{
    char data[12] = {};
    for (const int64_t count : {int64_t(-1), int64_t(4), int64_t(INT32_MAX), int64_t(1) << 32, INT64_MAX}) {
        S s(data, 12);
        EXPECT_EQ(s.CheckCount(3, 4), 3);
        EXPECT_FALSE(s.IsCorrupted());
        EXPECT_EQ(s.CheckCount(count, 4), 0) << count;
        EXPECT_TRUE(s.IsCorrupted());
    }
}
}
