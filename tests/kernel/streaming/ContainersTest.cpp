#include "kernel/reps/Zel3DBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/streaming/ZelSceneGraphWQSContainer.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWqsHeader.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "platform/framework/ZelColl.h"
#include "platform/storage/ZelStorage.h"

#include <gtest/gtest.h>

using namespace zel;

namespace {
using Container = std::unique_ptr<ZelWQSContainer>;
using LockBytes = ZelRef<ZelILockBytes>;

LockBytes MemoryFor(const std::string* image = nullptr)
{
    ZelILockBytes* bytes = nullptr;
    ZelCreateMemILockBytes(bytes, image ? image->data() : nullptr, image ? image->size() : 0);
    return LockBytes::Take(bytes);
}

Container OpenRoot(ZelILockBytes* bytes, unsigned long mode)
{
    ZelStorage* storage = nullptr;
    EXPECT_EQ(ZelStorage::OpenRootStg(bytes, mode & ZelWQSContainer::Write ? 1 : 0, storage, 3), S_OK);
    return storage ? std::make_unique<ZelWQSContainer>(ZelWqsMain, storage, mode) : nullptr;
}

std::string Write(unsigned long access)
{
    const LockBytes bytes = MemoryFor();
    {
        const Container main = OpenRoot(bytes.Get(), ZelWQSContainer::Write | access);
        main->containerVersion = 1;
        ZelListValZelUnicodeString names;
        names.Append("2DLayout");
        main->SetApplicativeFilters(names);
        main->CreateChildContainer("Describe")->GetDataStreamer()->WriteInt(1000, 0);

        auto* scene = new ZelSceneGraphWQSContainer(ZelWqsSceneGraph);
        EXPECT_EQ(scene->GetDataStreamer(), nullptr);
        EXPECT_EQ(main->RegisterChildContainer(scene), S_OK);
        const double sags[] = {0.5, 2};
        scene->CreateLODStreamers(2, sags);
        scene->GetLODStreamer(1)->WriteInt(77, 0);
        EXPECT_EQ(scene->GetLODStreamerSag(1), 2);
        EXPECT_EQ(scene->GetApplicativeFilter()->Size(), 1);
        EXPECT_EQ(main->CreateChildContainer(ZelWqsSceneGraph), scene);
        delete main->CreateChildContainer("Dropped"); // leaves the tree; its storage stays
        ZelSceneGraphWQSContainer second(ZelWqsSceneGraph);
        EXPECT_EQ(main->RegisterChildContainer(&second), E_FAIL);
        EXPECT_EQ(main->Commit(), S_OK);
    }
    char* block = nullptr;
    uint64_t size = 0;
    EXPECT_EQ(ZelGetMemFromILockBytes(bytes.Get(), block, size), S_OK);
    const std::string image(block, size_t(size));
    std::free(block);
    return image;
}

TEST(WqsContainers, ATreeComesBackFromItsStorage)
{
    for (const unsigned long access : {ZelWQSContainer::Memory, ZelWQSContainer::Direct}) {
        const std::string image = Write(access);
        const LockBytes bytes = MemoryFor(&image);
        const Container main = OpenRoot(bytes.Get(), ZelWQSContainer::Read | ZelWQSContainer::Memory);
        EXPECT_EQ(main->containerVersion, 1u);
        EXPECT_EQ(main->CreateChildContainer("New"), nullptr);
        EXPECT_EQ(main->Commit(), E_FAIL);
        EXPECT_EQ(main->MakeStandalone(1), S_OK);
        EXPECT_EQ(main->MakeStandalone(1), E_FAIL);
        EXPECT_EQ(main->GetChildContainer("Other"), nullptr);

        const Container scene = main->TakeOut(main->GetChildContainer(ZelWqsSceneGraph));
        ASSERT_TRUE(scene);
        int value = 0;
        scene->GetStreamer("LOD1")->ReadInt(value);
        EXPECT_EQ(value, 77);
        main->GetChildContainer("Describe")->GetDataStreamer()->ReadInt(value);
        EXPECT_EQ(value, 1000);
    }
}

TEST(WqsHeader, MeasuresItsSceneAndCopiesWhatItIsGiven)
{
    ZelWqsHeader header;
    ZelMathPointf min, max;
    header.GetBoundingBox(min, max);
    EXPECT_EQ(max, ZelMathPointf());

    auto *root = new Zel3DBagRep, *line = new Zel3DBagRep;
    auto *first = new Zel3DBagRepWithToleranceScale, *second = new Zel3DBagRepWithToleranceScale;
    line->AddChild(*new Zel3DLineRep(ZelMathPointf(1, 2, 3), ZelMathPointf(4, 5, 6)));
    root->AddChild(*line);
    header.SetRep(root);
    EXPECT_EQ(header.GetScaleFactor(), 0);
    root->AddChild(*first);
    root->AddChild(*second);
    first->SetToleranceScale(2);
    second->SetToleranceScale(2);
    header.SetRep(root);
    EXPECT_EQ(header.GetScaleFactor(), 2);
    second->SetToleranceScale(1);
    header.SetRep(root);
    EXPECT_EQ(header.GetScaleFactor(), -1);
    header.GetBoundingBox(min, max);
    EXPECT_EQ(min, ZelMathPointf(1, 2, 3));
    EXPECT_EQ(max, ZelMathPointf(4, 5, 6));
    root->Destroy();

    Zel3DLightSourceRep *light = new Zel3DLightSourceRep, *lights[] = {light, nullptr, light}, **copies;
    int count = 0;
    header.SetLightSources(lights, 3);
    header.SetLightSources(nullptr, 3);
    light->Destroy();
    header.GetLightSources(copies, count);
    ASSERT_EQ(count, 2);
    for (int i = 0; i < count; ++i) copies[i]->Destroy();
    delete[] copies;

    EXPECT_EQ(CompareWqsHeaderWithSession(&header), E_FAIL);
    header.SetVersionNumber(1101910);
    WqsAccuracy accuracy = WqsAccuracy::OfSession();
    header.SetAccuracy(accuracy);
    EXPECT_EQ(CompareWqsHeaderWithSession(&header), S_OK);
    accuracy.first3D += 0.01f;
    header.SetAccuracy(accuracy);
    EXPECT_EQ(CompareWqsHeaderWithSession(&header), E_FAIL);
}
}
