// What all 3D reps write, from the oldest versions on.
#include "kernel/reps/Zel3DRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/streaming/ZelStreamer.h"

#include <memory>
#include <vector>

#include <gtest/gtest.h>

using namespace zel;

namespace {
using Rep = std::unique_ptr<Zel3DRep>;

Rep MakeRep(ZelGraphicMaterial* material)
{
    Rep rep(new Zel3DRep);
    rep->SetColorRGBA(10, 20, 30, 40);
    rep->SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(1, 2, 3), 4, 0));
    rep->SetGqmId(77);
    rep->SetLayerNumber(12);
    rep->SetNamingContext(2);
    rep->SetGraphicMaterial(material);
    rep->SetMaterialInheritance(3);
    return rep;
}

class RepRecordVersions : public testing::TestWithParam<int> {};

TEST_P(RepRecordVersions, CarriesWhatItsVersionKnows)
{
    const int version = GetParam();
    auto* const material = new ZelGraphicMaterial;
    material->SetCoefficient(ZelCoefficientTransparency, 0.5f);
    const Rep a = MakeRep(material), b = MakeRep(material), alone = MakeRep(new ZelGraphicMaterial);
    const Rep bare = MakeRep(nullptr);

    ZelStreamer written;
    written.SetVersion(version);
    for (const Rep* rep : {&a, &b, &alone, &bare}) (*rep)->Stream(written, 0);

    ZelStreamer data(written.GetBuffer(), written.GetSize());
    data.SetVersion(version);
    Rep read[4];
    for (Rep& rep : read) {
        rep.reset(new Zel3DRep);
        rep->UnStream(data);
        EXPECT_EQ(rep->GetGraphicAttributes(), a->GetGraphicAttributes());
        EXPECT_EQ(rep->GetBoundingElement().radius, 4);
        EXPECT_EQ(rep->GetGqmId(), 77u);
        EXPECT_EQ(rep->GetLayerNumber(), 12);
        EXPECT_EQ(rep->GetNamingContext(), version >= 1101020 ? 2 : 0);
    }
    EXPECT_FALSE(data.IsCorrupted());
    ZelGraphicMaterial* const shared = read[0]->GetGraphicMaterial();
    ASSERT_TRUE(shared);
    EXPECT_EQ(shared->GetCoefficient(ZelCoefficientTransparency), 0.5f);
    EXPECT_EQ(read[1]->GetGraphicMaterial(), shared);
    EXPECT_EQ(shared->GetReferenceNumber(), 3); // the streamer holds it, too
    EXPECT_NE(read[2]->GetGraphicMaterial(), shared);
    EXPECT_EQ(read[2]->GetMaterialInheritance(), 3);
    EXPECT_EQ(read[3]->GetGraphicMaterial(), nullptr);

    for (int size = 0; size <= written.GetSize(); ++size) {
        std::vector<char> bytes(written.GetBuffer(), written.GetBuffer() + size);
        ZelStreamer cut(bytes.data(), size);
        cut.SetVersion(version);
        for (int i = 0; i < 4; ++i) Rep(new Zel3DRep)->UnStream(cut); // each is gone before the next one comes
        EXPECT_EQ(cut.IsCorrupted() != 0, size < written.GetSize()) << size;
    }
}
INSTANTIATE_TEST_SUITE_P(RepRecord, RepRecordVersions, testing::Values(1100800, 1101020, 1101410, 1101910));

// Only old files have it.
TEST(RepRecord, TheFirstVersionsHaveNoLayer)
{
    for (const int version : {1100490, 1100500}) {
        ZelStreamer written;
        written.OldWriteUInt(0);
        for (const int word : {0x08040400, 255}) written.OldWriteInt(word);
        for (const int word : {1, 0}) written.OldWriteInt(word); // of the sphere, as the next five
        for (const float value : {4, 0, 1, 2, 3}) written.WriteFloat(value);
        written.WriteUChar(1);
        written.WriteUChar(0);
        written.OldWriteInt(1);
        for (int i = 0; i < 15; ++i) written.WriteFloat(0.25f);
        written.WriteUChar(0);
        for (int i = 0; i < 8; ++i) written.OldWriteInt(0);
        for (int i = 0; i < 19; ++i) written.WriteFloat(0.5f);
        if (version == 1100500) written.OldWriteInt(2);

        ZelStreamer data(written.GetBuffer(), written.GetSize());
        data.SetVersion(version);
        Zel3DRep rep;
        rep.UnStream(data);
        EXPECT_FALSE(data.IsCorrupted());
        EXPECT_EQ(int(data.GetPosition()), written.GetSize());
        EXPECT_EQ(rep.GetLayerNumber(), -1);
        ASSERT_TRUE(rep.GetGraphicMaterial());
        EXPECT_EQ(rep.GetGraphicMaterial()->GetCoefficient(ZelCoefficientReflection), 0.25f);
        EXPECT_EQ(rep.GetMaterialInheritance(), version == 1100500 ? 2 : 1);
    }
}

TEST(RepRecord, AMaterialIndexIsNotBelieved)
{
    auto* const material = new ZelGraphicMaterial;
    const Rep a = MakeRep(material), b = MakeRep(material);
    ZelStreamer written;
    a->Stream(written, 0);
    const int size = written.GetSize();
    b->Stream(written, 0);
    const int indexAt = written.GetSize() - 2; // before the inheritance
    for (const char index : {char(0), char(9)}) {
        std::vector<char> bytes(written.GetBuffer() + size, written.GetBuffer() + written.GetSize());
        ASSERT_EQ(bytes[size_t(indexAt - size)], 0);
        bytes[size_t(indexAt - size)] = index;
        ZelStreamer data(bytes.data(), int(bytes.size()));
        int other = 0;
        data.IsValidIndex(0);
        data.AddMultiRefObject(&other, 0, SharedKind::Rep);
        const Rep read(new Zel3DRep);
        read->UnStream(data);
        EXPECT_EQ(read->GetGraphicMaterial(), nullptr);
        EXPECT_TRUE(data.IsCorrupted());
    }
}
}
