#include "EncodingTable.h"

#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCustomRep.h"

using namespace zel;

namespace {
using S = ZelStreamer;

Encoding attributes(const char* name, unsigned int options, std::vector<ZelGraphicAttributeSet> sets,
                    const char* little, const char* big)
{
    std::string text;
    for (const auto& set : sets) text += textOf(set.attributes, set.rgba) + ";";
    return {name,
            ZelWqsCurrentVersion,
            options,
            [=](S& s) {
                for (const auto& set : sets) s.WriteAttribute(set);
            },
            little,
            big,
            [count = sets.size()](S& s) {
                std::string read;
                for (size_t i = 0; i < count; ++i) {
                    ZelGraphicAttributeSet set(1, 1);
                    s.ReadAttribute(set);
                    read += textOf(set.attributes, set.rgba) + ";";
                }
                return read;
            },
            text};
}

TEST(ZelStreamer, WritesAnAttributeSetOnceWhenItKeepsATable)
{
    const ZelGraphicAttributeSet a(0x01020304, 255), b(0xFF000000, 0x0A0B0C0D);
    checkEncodings({
        attributes("whole sets", 0, {a, a}, "04030201 FF000000 04030201 FF000000",
                   "01020304 000000FF 01020304 000000FF"),
        attributes("table", S::AttributeTable, {a, a, b, a, b}, "04030201 00 01 000000FF 0D0C0B0A 00 01",
                   "01020304 00 01 FF000000 0A0B0C0D 00 01"),
    });

    S s; // more sets than a byte has numbers, and the caller's vertex count stays
    s.SetOptions(S::AttributeTable);
    s.SetNumberOfVertices(7);
    for (int pass = 0; pass < 2; ++pass)
        for (uint32_t i = 0; i < 300; ++i) s.WriteAttribute({i, 255});
    s.Reset();
    for (uint32_t i = 0; i < 600; ++i) {
        ZelGraphicAttributeSet set;
        s.ReadAttribute(set);
        ASSERT_EQ(set.attributes, i % 300);
    }
    EXPECT_EQ(s.GetNumberOfVertices(), 7);
    EXPECT_FALSE(s.IsCorrupted());
}

TEST(ZelStreamer, NamesTheClassOfARep)
{
    for (int i = 0; i < ZelStreamerClassNames::Count; ++i) {
        S s;
        char* name = nullptr;
        ASSERT_TRUE(s.WriteClassName(S::_classNames[i]));
        s.ReadClassName(name);
        EXPECT_STREQ(name, S::_classNames[i]);
        delete[] name;
    }
    EXPECT_FALSE(S().WriteClassName("ZelRep"));

    const struct {
        int version;
        const char* bytes;
        const char* name; // null: the pointer stays
        bool isCorrupted;
    } rows[] = {
        {1100600, "70", "Zel2DBagRep", false},
        {1100600, "89", "Zel2DTo3DRep", false},
        {1100600, "B3", "Zel3DFilterBagRepWithToleranceScale", false},
        {1100600, "69", nullptr, false},
        {1100600, "41", nullptr, false},
        {1100600, "", nullptr, true},
        {1100599, "0000000B 5A656C334442616752657000", "Zel3DBagRep", false},
        {1100599, "0000000D 5A656C334442616752657000", "", true},
        {1100599, "FFFFFFFF 5A", "", true},
    };
    for (const auto& row : rows) {
        std::string data = bytesOf(row.bytes);
        S s(data.data(), int(data.size()));
        s.SetVersion(row.version);
        s.SetByteOrder(0);
        char* name = nullptr;
        s.ReadClassName(name);
        EXPECT_STREQ(name, row.name) << row.bytes;
        EXPECT_EQ(s.IsCorrupted(), row.isCorrupted) << row.bytes;
        delete[] name;
    }
}

TEST(ZelStreamer, FindsSharedObjectsByTheirNumber)
{
    int a = 0, b = 0;
    S writer;
    EXPECT_EQ(writer.GetMultiRefIndex(&a), -1);
    EXPECT_EQ(writer.RegisterObject(&a), 0);
    EXPECT_EQ(writer.RegisterObject(&b), 1);
    EXPECT_EQ(writer.GetMultiRefIndex(&b), 1);

    S reader;
    EXPECT_FALSE(reader.IsValidIndex(0));
    EXPECT_TRUE(reader.IsValidIndex(0)); // reserved while the object is being read
    EXPECT_EQ(reader.GetMultiRefObject(0, SharedKind::Material), nullptr);
    reader.AddMultiRefObject(&a, 0, SharedKind::Rep);
    EXPECT_EQ(reader.GetMultiRefObject(0, SharedKind::Rep), &a);
    EXPECT_EQ(reader.GetMultiRefObject(0, SharedKind::Material), nullptr);
    EXPECT_FALSE(reader.IsCorrupted());

    for (const int damaged : {-1, 2, INT32_MAX}) {
        reader.AddMultiRefObject(&b, damaged);
        EXPECT_EQ(reader.GetMultiRefObject(damaged), nullptr);
    }
    EXPECT_FALSE(reader.IsValidIndex(-1));
    EXPECT_TRUE(reader.IsCorrupted());
}

TEST(ZelStreamer, TellsWhatRepsShow)
{
    const float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
    const auto makeLine = [&] { return new Zel3DLineGP(points, 2, 1, ZelLineOpen); };
    const auto makeFace = [&] { return new Zel3DFaceGP; };
    auto *const lines = new Zel3DCustomRep(makeLine(), {}), *const faces = new Zel3DCustomRep(makeLine(), {}),
                *const both = new Zel3DCustomRep(makeFace(), {});
    faces->AddGP(makeFace(), {});
    both->AddGP(makeLine(), {});
    auto *const bag = new Zel3DBagRep, *const inner = new Zel3DBagRep;
    inner->AddChild(*lines);
    for (ZelRep* rep : std::initializer_list<ZelRep*>{inner, lines, faces, both}) bag->AddChild(*rep);
    ZelStreamer streamer;
    EXPECT_EQ(streamer.GetWQSClass(bag), -1);
    streamer.PreProcessWQS(bag);
    const std::pair<ZelRep*, int> expected[] = {{lines, 0}, {faces, 1}, {both, 2}, {inner, 0}, {bag, 2}};
    for (const auto& [rep, number] : expected) EXPECT_EQ(streamer.GetWQSClass(rep), number);
    bag->Destroy();
}

TEST(ZelStreamer, LendsScratchMemoryAgain)
{
    S s;
    void* const first = s.CreateTemporaryBuffer(100);
    void* const second = s.CreateTemporaryBuffer(10);
    EXPECT_NE(first, second);
    s.ReleaseTemporaryBuffer(first);
    EXPECT_EQ(s.CreateTemporaryBuffer(50), first);
    s.ReleaseTemporaryBuffer(first);
    std::memset(s.CreateTemporaryBuffer(200), 0, 200);
    s.ReleaseTemporaryBuffer(nullptr);
}
}
