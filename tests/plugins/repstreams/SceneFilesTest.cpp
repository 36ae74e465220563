// Scenes in files: whole, refused, damaged, and in the forms of older writers.
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/DeferredDestructions.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelRepMapping.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/Zel3DBoundingBoxRender.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/ChildIndex.h"
#include "kernel/reps/SemanticLevelScope.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/ZelRepWeakRef.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/reps/ZelWQSRep.h"
#include "kernel/selection/ZelModelForSubElement.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelApplicativeContainers.h"
#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelIVmqStream.h"
#include "kernel/streaming/ZelIWQSErrorReporter.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelSceneGraphBuffers.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelUVRFiles.h"
#include "kernel/streaming/ZelVizWQSDocument.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "kernel/streaming/ZelWQSTestContainer.h"
#include "kernel/streaming/ZelWqsHeader.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelTie.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/mathematics/ZelMathTransformation.h"
#include "platform/settings/ZelSettingRepository.h"
#include "platform/storage/ZelLockBytes.h"
#include "platform/storage/ZelStorage.h"
#include "tests/plugins/repstreams/SampleReps.h"
#include "tests/support/RecordingRender.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"
#include "tests/support/WebServer.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <set>
#include <sys/stat.h>

#include <gtest/gtest.h>

using namespace zel;

namespace {
constexpr ZelSettingWqs AnySetting;

ZelRef<ZelILockBytes2> OpenBytes(const std::string& name)
{
    ZelILockBytes2* bytes = nullptr;
    ZelCreateFileILockBytes2(ZelUnicodeString(name.c_str()).ConvertToUCChar(), bytes);
    return ZelRef<ZelILockBytes2>::Take(bytes);
}

class SceneFiles : public testing::Test {
protected:
    SceneFiles()
    {
        // Scenes of another scale are a case of their own.
        const list<ZelRep>& parts = *scene->GetChildren();
        for (int i = parts.Count() - 1; i >= 0; --i)
            if (ZelRep* rep = parts[i]; rep->IsAKindOf(Zel3DBagRepWithToleranceScale::MetaObject())) {
                scene->RemoveChild(*rep);
                rep->Destroy();
            }
    }
    ~SceneFiles() override { scene->Destroy(); }
    std::string ReadFile() const
    {
        std::ifstream file(name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    TemporaryFolder folder;
    const std::string name = folder.Path() + "/scene.wqs";
    Zel3DBagRep* scene = MakeSampleScene();
};

TEST_F(SceneFiles, AWholeSceneComesBackFromAnyTarget)
{
    const std::string drawing = GetDrawing(*scene);
    for (const ZelVizWQSAccessMode mode : {ZelWqsMemory, ZelWqsDirect}) {
        ZelWqsHeader header, *read = nullptr;
        Zel3DLightSourceRep light;
        Zel3DLightSourceRep* const lights[] = {&light};
        const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
        viewpoint->Set({1, 2, 3}, {0, 1, 0}, {0, 0, 1});
        if (mode == ZelWqsDirect) {
            viewpoint->SetProjectionDirectionAs(ZelMathDirectionf(0, 0.8f, 0.6f));
            viewpoint->SetClippingValue(3, 40);
            viewpoint->SetClippingMode(3);
            viewpoint->SetIndirectAxisMode();
            viewpoint->SetGravityMode(ZelGravityInSteps);
            viewpoint->SetGravityDirection({0, 1, 0});
            viewpoint->SetShowSpace(0);
            viewpoint->SetRenderingStyle(2);
            viewpoint->SetMinimumNear(0.01f);
        }
        header.SetComment("A pump");
        header.SetLightSources(lights, 1);
        header.SetViewpoint(viewpoint.Get());
        ASSERT_EQ(ZelWriteWqs(scene, name.c_str(), AnySetting, nullptr, header, mode), 0);

        ZelRep* copy = ZelReadWqs(name.c_str(), AnySetting, read);
        ASSERT_TRUE(copy && read);
        EXPECT_EQ(GetDrawing(*copy), drawing);
        copy->Destroy();
        const auto owned = ZelRef<ZelWqsHeader>::Take(read);
        const std::unique_ptr<char[]> comment(read->GetComment());
        EXPECT_STREQ(comment.get(), "A pump");
        const auto view = ZelRef<Zel3DViewpoint>::Take(read->GetViewpoint());
        EXPECT_TRUE(view->IsLike(*viewpoint));
        EXPECT_EQ(view->GetFarPlane(), viewpoint->GetFarPlane());
        EXPECT_EQ(view->IsShowSpace(), viewpoint->IsShowSpace());
        EXPECT_EQ(view->GetRenderingStyle(), viewpoint->GetRenderingStyle());
        EXPECT_EQ(view->GetMinimumNear(), viewpoint->GetMinimumNear());
        EXPECT_EQ(CompareWqsHeaderWithSession(read), S_OK);
        ZelMathPointf min, max, writtenMin, writtenMax;
        read->GetBoundingBox(min, max);
        header.GetBoundingBox(writtenMin, writtenMax);
        EXPECT_EQ(max, writtenMax);
        EXPECT_EQ(ZelCheckWqsType(name.c_str()), 1);

        char* block = nullptr;
        int size = 0;
        ASSERT_EQ(ZelWriteWqs(scene, block, size, AnySetting, nullptr, header), 0);
        const ZelOwned<ZelRep> inMemory(ZelReadWqsWithHeader(block, size, read));
        ASSERT_TRUE(inMemory && read);
        EXPECT_EQ(GetDrawing(*inMemory), drawing);
        for (const auto& each :
             {ZelRef<ZelWqsHeader>::Take(read), ZelRef<ZelWqsHeader>::Take(ZelReadWqsHeader(block, size))}) {
            ASSERT_TRUE(each);
            EXPECT_STREQ(std::unique_ptr<char[]>(each->GetComment()).get(), "A pump");
        }
        std::free(block);
    }

    // Whatever a word asks for comes in addition.
    constexpr ZelSettingWqs words[] = {AnySetting, ZelSettingWqs(ZelSettingWqs::ShowAndNoShow),
                                       ZelSettingWqs(ZelSettingWqs::Keep3DCustomRep),
                                       ZelSettingWqs(ZelSettingWqs::ShowFreeMode)};
    for (const ZelSettingWqs word : words) {
        char* block = nullptr;
        int size = 0;
        ASSERT_EQ(ZelWriteWqs(scene, block, size, word), 0);
        EXPECT_EQ(ZelCheckWqsType(block, size), 1);
        ZelRep* copy = ZelReadWqs(block, size);
        std::free(block);
        ASSERT_TRUE(copy);
        EXPECT_EQ(GetDrawing(*copy), drawing) << word.word;
        copy->Destroy();
    }
}

// What was read is written again, on each road.
TEST_F(SceneFiles, ASceneIsTheSameAfterTwoSaves)
{
    const std::string drawing = GetDrawing(*scene);
    const ZelUnicodeString unicodeName(name.c_str());
    const auto toFile = [&](ZelRep& rep) { return ZelWriteWqs(&rep, name.c_str()); };
    const auto toStorage = [&](ZelRep& rep) {
        ZelStorage* storage = nullptr;
        return ZelStorage::OpenRootStg(unicodeName.ConvertToUCChar(), 1, storage, 3) ? -1 : ZelWriteWqs(&rep, storage);
    };
    const auto bytes = OpenBytes(name);
    const auto toBytes = [&](ZelRep& rep) {
        return int(ZelWriteTargetWqs(&rep, bytes.Get(), AnySetting, ZelWqsCurrentVersion));
    };
    const auto writeUVR = [](ZelRep& rep, const auto& target) {
        ZelVizUVRStreamOptions options(ZelUVRTessellated);
        ZelWQSSetting setting(7);
        options.SetWQSSettings(&setting);
        return int(ZelWriteUVR(rep, target, options));
    };
    const auto toUVR = [&](ZelRep& rep) { return writeUVR(rep, unicodeName); };
    const auto toUVRBytes = [&](ZelRep& rep) { return writeUVR(rep, bytes.Get()); };
    const auto fromFile = [&] { return ZelReadWqsWithStatus(name.c_str()).rep; };
    const auto fromBytes = [&] { return ZelReadWqs(bytes.Get()); };
    const auto readUVR = [](const auto& source) {
        ZelRep* rep = nullptr;
        ZelReadUVR(source, rep);
        return rep;
    };
    const auto fromUVR = [&] { return readUVR(unicodeName); };
    const auto fromUVRBytes = [&] { return readUVR(bytes.Get()); };
    const struct {
        const char* name;
        std::function<int(ZelRep& rep)> write;
        std::function<ZelRep*()> read;
        bool isLight = false;
    } roads[] = {{"file", toFile, fromFile},
                 {"light file", toFile, fromFile, true},
                 {"storage", toStorage, fromFile},
                 {"light storage", toStorage, fromFile, true},
                 {"bytes", toBytes, fromBytes},
                 {"UVR", toUVR, fromUVR},
                 {"UVR as bytes", toUVRBytes, fromUVRBytes}};
    for (const auto& road : roads) {
        SCOPED_TRACE(road.name);
        ZelSetLightSceneGraph(road.isLight);
        ZelRep* rep = scene;
        for (int save = 0; save < 3; ++save) {
            ASSERT_EQ(road.write(*rep), 0);
            if (rep != scene) rep->Destroy();
            rep = road.read();
            ASSERT_TRUE(rep);
            EXPECT_EQ(GetDrawing(road.isLight ? *(*rep->GetChildren())[0] : *rep), drawing) << save;
        }
        rep->Destroy();
    }
    ZelSetLightSceneGraph(0);
}

TEST_F(SceneFiles, OlderVersionsCanBeWritten)
{
    auto* solid = new Zel3DBagRep;
    solid->AddChild(*MakeSampleSolid(false));
    const std::string drawing = GetDrawing(*solid);
    for (const int version : {1101430, 1101800}) {
        EXPECT_EQ(ZelWriteTargetWqs(solid, name.c_str(), AnySetting, ZelVizTargetWQS(version)), S_OK);
        void* block = nullptr;
        unsigned int size = 0;
        EXPECT_EQ(ZelWriteTargetWqs(solid, block, size, AnySetting, ZelVizTargetWQS(version)), S_OK);
        for (ZelRep* copy :
             {ZelReadWqs(name.c_str(), AnySetting), ZelReadWqs(static_cast<const char*>(block), int(size))}) {
            ASSERT_TRUE(copy) << version;
            EXPECT_EQ(GetDrawing(*copy), drawing) << version;
            copy->Destroy();
        }
        std::free(block);
    }
    solid->Destroy();
    EXPECT_EQ(ZelWriteTargetReleaseWqs(scene, name.c_str(), AnySetting, nullptr, 1101429), ZelWqsTooOld);
    EXPECT_EQ(ZelDescribeWqs::GetCurrentVersion(), ZelWqsCurrentVersion);
}

TEST_F(SceneFiles, ARefusedSaveLeavesTheFormerFile)
{
    ASSERT_EQ(ZelWriteWqs(scene, name.c_str()), 0);
    const std::string former = ReadFile();
    class Unknown : public Zel3DRep {
    } unknown;
    EXPECT_EQ(ZelWriteWqs(nullptr, name.c_str()), ZelWqsNoRep);
    EXPECT_EQ(ZelWriteWqs(&unknown, name.c_str()), ZelWqsNoRepForm);
    for (const unsigned int version : {1u, unsigned(ZelWqsCurrentVersion) + 1})
        EXPECT_EQ(ZelWriteTargetReleaseWqs(scene, name.c_str(), AnySetting, nullptr, version), ZelWqsTooOld);
    EXPECT_NE(ZelWriteWqs(scene, (folder.Path() + "/missing/scene.wqs").c_str()), 0);
    EXPECT_TRUE(ReadFile() == former);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
    EXPECT_EQ(ZelWriteWqs(scene, static_cast<ZelStorage*>(nullptr)), ZelWqsNoTarget);
}

TEST_F(SceneFiles, AnotherScaleIsToldAndDamageToo)
{
    auto* scaled = new Zel3DBagRepWithToleranceScale;
    scaled->SetToleranceScale(1000);
    scene->AddChild(*scaled);
    ASSERT_EQ(ZelWriteWqs(scene, name.c_str()), 0);
    const ZelWqsReadResult result = ZelReadWqsWithStatus(name.c_str());
    EXPECT_EQ(result.status, ZelWqsScaleLarger);
    ASSERT_TRUE(result.rep);
    result.rep->Destroy();
    EXPECT_EQ(ZelReadWqs(name.c_str(), AnySetting), nullptr);
    EXPECT_EQ(ZelReadWqsWithStatus((name + "x").c_str()).status, ZelWqsUnreadable);
    EXPECT_EQ(ZelCheckWqsType((name + "x").c_str()), -1);

    const std::string whole = ReadFile();
    std::mt19937 random(2);
    for (int i = 0; i < 100; ++i) {
        std::string damaged = whole;
        if (i % 2)
            damaged.resize(random() % damaged.size());
        else
            for (int k = 0; k < 20; ++k) damaged[random() % damaged.size()] = char(random());
        std::ofstream(name, std::ios::binary) << damaged;
        const ZelWqsReadResult read = ZelReadWqsWithStatus(name.c_str());
        if (i % 2) { EXPECT_NE(read.status, ZelWqsRead); }
        if (!read.rep) continue;
        GetDrawing(*read.rep);
        read.rep->Destroy();
    }
}

// Else a small file with many names for one solid would fill the memory.
TEST_F(SceneFiles, SolidsHaveTheirOwnPlaces)
{
    auto* const bag = new Zel3DBagRep;
    for (int i = 0; i < 2; ++i) bag->AddChild(*MakeSampleSolid(false));
    ASSERT_EQ(ZelWriteWqs(bag, name.c_str()), 0);
    bag->Destroy();
    std::string bytes = ReadFile();
    size_t place = 0; // of the second solid, which starts where the first ends: two equal numbers of five bytes
    const auto isPlace = [&](size_t at) {
        return bytes[at] == '\xff' && bytes[at + 1] && !bytes[at + 3] && !bytes.compare(at, 5, bytes, at + 5, 5);
    };
    while (place + 10 < bytes.size() && !isPlace(place)) ++place;
    ASSERT_LT(place + 10, bytes.size());
    bytes.replace(place + 1, 4, 4, '\0');
    std::ofstream(name, std::ios::binary) << bytes;
    const ZelWqsReadResult read = ZelReadWqsWithStatus(name.c_str());
    EXPECT_EQ(read.status, ZelWqsDamaged);
    ASSERT_TRUE(read.rep);
    read.rep->Destroy();
}

// Before there were containers, the parts followed each other behind a byte for the byte order and 100 free ones.
TEST_F(SceneFiles, PartsWithoutContainersAreRead)
{
    const std::string drawing = GetDrawing(*scene);
    ZelStreamer stream;
    const ZelWQSSetting setting(7);
    const char reserved[100] = {};
    stream.WriteUChar(ZelStreamer::NativeByteOrder);
    stream.WriteChar(reserved, 100);
    ZelLoadRepStreams();
    {
        const ZelDescribeWqs::Scope scope;
        const auto description = ZelRef<ZelDescribeWqs>::Take(new ZelDescribeWqs(AnySetting));
        ZelDescribeWqs::SetCurrentVersion(1100999); // without a header
        ASSERT_EQ(ZelQuery<ZelIVmqStream>(description.Get())->Stream(stream, &setting), S_OK);
    }
    stream.SetVersion(1100999);
    Zel3DLineRep line(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3));
    ASSERT_EQ(ZelStreamRep(line, stream, setting), S_OK);

    const ZelRep* none = nullptr;
    ZelRep* read = ZelReadWqs(stream.GetBuffer(), stream.GetSize());
    ASSERT_NE(read, none);
    ZelMathPointf from, to;
    static_cast<Zel3DLineRep*>(read)->Get(from, to);
    EXPECT_EQ(to, ZelMathPointf(1, 2, 3));
    read->Destroy();

    std::ofstream(name, std::ios::binary).write(stream.GetBuffer(), stream.GetSize());
    ZelDescribeWqs* description = nullptr;
    int order = -1;
    EXPECT_EQ(ZelReadWqsInfo(name.c_str(), description, order), stream.GetSize() - 1);
    EXPECT_EQ(ZelRef<ZelDescribeWqs>::Take(description)->GetReadVersionNumber(), 1100999);
    EXPECT_EQ(ZelCheckWqsType(name.c_str()), 1);
    stream.GetBuffer()[0] = 11;
    EXPECT_EQ(ZelReadWqs(stream.GetBuffer(), stream.GetSize()), nullptr);
}

TEST_F(SceneFiles, WhatIsNoSceneIsToldAtOnce)
{
    const std::string pipe = folder.Path() + "/pipe", cut = folder.Path() + "/cut";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    ASSERT_EQ(ZelWriteWqs(scene, name.c_str()), 0);
    const char* const names[] = {nullptr, pipe.c_str(), folder.Path().c_str(), "/none", name.c_str()};
    const int expected[] = {ZelWqsNothingToRead, ZelWqsUnreadable, ZelWqsUnreadable, ZelWqsUnreadable, ZelWqsRead};
    const std::unique_ptr<ZelWqsReadResult[]> results(ZelReadWqsWithStatus(names, 5, AnySetting));
    for (size_t i = 0; i < 5; ++i) {
        EXPECT_EQ(results[i].status, expected[i]) << i;
        const ZelWqsReadResult alone = ZelReadWqsWithStatus(names[i]);
        EXPECT_EQ(alone.status, expected[i]) << i;
        EXPECT_EQ(ZelCheckWqsType(names[i]), i < 4 ? -1 : 1) << i;
        for (ZelRep* rep : {results[i].rep, alone.rep})
            if (rep) rep->Destroy();
    }
    for (const size_t size : {2, 50, 100, 101, 102}) {
        std::ofstream(cut) << std::string(size, 1);
        ZelDescribeWqs* description = nullptr;
        int order = 0;
        EXPECT_EQ(ZelReadWqsInfo(cut.c_str(), description, order), -1) << size;
    }

    // A storage without a header.
    ZelStorage* storage = nullptr;
    ASSERT_EQ(ZelStorage::OpenRootStg(ZelUnicodeString(name.c_str()).ConvertToUCChar(), 1, storage, 3), S_OK);
    {
        ZelWQSContainer main("MAIN", storage, ZelWQSContainer::Write | ZelWQSContainer::Memory);
        main.containerVersion = 1;
        ZelStreamer* const streamer = main.CreateChildContainer("Describe")->GetDataStreamer();
        const auto description = ZelRef<ZelDescribeWqs>::Take(new ZelDescribeWqs(AnySetting));
        const ZelWQSSetting setting(7);
        ASSERT_EQ(ZelQuery<ZelIVmqStream>(description.Get())->Stream(*streamer, &setting), S_OK);
        ASSERT_EQ(main.Commit(), S_OK);
    }
    EXPECT_EQ(ZelReadWqsWithStatus(name.c_str()).status, ZelWqsNoParts);
}

// A light scene: proxies first, the solids when somebody needs them.
TEST_F(SceneFiles, SolidsComeWhenTheyAreNeeded)
{
    ASSERT_EQ(ZelWriteWqs(scene, name.c_str()), 0);
    const std::string drawing = GetDrawing(*scene);
    ZelSetLightSceneGraph(1);
    const auto readLight = [&] { return static_cast<ZelWQSRep*>(ZelReadWqs(name.c_str(), AnySetting)); };
    ZelWQSRep* file = readLight();
    ASSERT_TRUE(file && file->IsAKindOf(ZelWQSRep::MetaObject()));
    const auto firstSolid = [&] {
        ZelRep::SetSemanticLevel(-1);
        const list<ZelRep>& reps = *(*file->SafeGetChildren())[0]->GetChildren();
        int i = 0;
        while (!reps[i]->IsAKindOf(ZelSurfacicRep::MetaObject()) &&
               !reps[i]->IsAKindOf(ZelVizSurfacicRepProxy::MetaObject()))
            ++i;
        ZelRep::SetSemanticLevel(6);
        return reps[i];
    };
    ASSERT_TRUE(firstSolid()->IsAKindOf(ZelVizSurfacicRepProxy::MetaObject()));
    const ZelRep_WR held(firstSolid());
    auto* proxy = static_cast<ZelVizSurfacicRepProxy*>(firstSolid());
    const ZelRep* const full = proxy->SwitchToFull();
    EXPECT_EQ(full, firstSolid());
    EXPECT_TRUE(held.GiveRep()->IsAKindOf(ZelSurfacicRep::MetaObject()));
    EXPECT_EQ(GetDrawing(*(*file->GetChildren())[0]), drawing);
    EXPECT_EQ(static_cast<ZelSurfacicRep*>(firstSolid())->GetGeomAngle(), 12);
    EXPECT_EQ(static_cast<ZelSurfacicRep*>(firstSolid())->GetGeomStep(), 3);

    // Saved over its own file, in full and light: nothing is lost.
    EXPECT_EQ(ZelWriteWqs(file, name.c_str()), 0);
    file->Destroy();
    file = readLight();
    std::filesystem::resize_file(name, 1000);
    EXPECT_LT(file->SwitchToFull(), 0);
    EXPECT_EQ(ZelWriteWqs(file, name.c_str()), ZelWqsOwnSource);
    file->Destroy();
    ZelSetLightSceneGraph(0);
}

// All solids that a file has, wherever they stand.
int CountSolids(const std::string& name)
{
    const bool isLight = ZelGetLightSceneGraph();
    ZelSetLightSceneGraph(0);
    ZelRep* const scene = ZelReadWqs(name.c_str(), AnySetting);
    ZelSetLightSceneGraph(isLight);
    if (!scene) return -1;
    const std::string drawing = GetDrawing(*scene);
    scene->Destroy();
    int count = 0;
    for (size_t at = 0; (at = drawing.find("ZelSurfacicRep", at)) != drawing.npos; ++at) ++count;
    return count;
}

class LightScenes : public SceneFiles {
protected:
    LightScenes()
    {
        auto* const lods = new Zel3DLodRep;
        for (const float sag : {1.f, 2.f}) lods->AddLod(MakeSampleSolid(false), sag);
        scene->AddChild(*lods);
        EXPECT_EQ(ZelWriteWqs(scene, name.c_str()), 0);
        ZelSetLightSceneGraph(1);
    }
    ~LightScenes() override { ZelSetLightSceneGraph(0); }
    ZelWQSRep* Read() const
    {
        ZelRep* const read = ZelReadWqs(name.c_str(), AnySetting);
        EXPECT_TRUE(read && read->IsAKindOf(ZelWQSRep::MetaObject()));
        return static_cast<ZelWQSRep*>(read);
    }
    static Zel3DRep* GetScene(ZelWQSRep& file) { return static_cast<Zel3DRep*>((*file.SafeGetChildren())[0]); }
    static ZelRep* FindProxy(ZelRep& rep) // the first one at or below it that stands for a solid
    {
        const SemanticLevelScope level(SemanticLevelScope::OutsideOnly);
        if (rep.IsAKindOf(ZelVizSurfacicRepProxy::MetaObject()))
            return static_cast<ZelVizSurfacicRepProxy&>(rep).GetFullRepPosition() >= 0 ? &rep : nullptr;
        const list<ZelRep>* const children = rep.GetChildren();
        for (int i = 0; children && i < children->Count(); ++i)
            if (ZelRep* const found = FindProxy(*(*children)[i])) return found;
        return nullptr;
    }
    static bool IsLight(ZelRep& rep) { return FindProxy(rep) != nullptr; }
};

TEST_F(LightScenes, KeepTheirSolidsFromSaveToSave)
{
    const int count = CountSolids(name);
    ASSERT_GT(count, 2);
    for (int i = 0; i < 3; ++i) {
        ZelWQSRep* const file = Read();
        EXPECT_TRUE(IsLight(*file));
        EXPECT_FALSE(GetScene(*file)->IsAKindOf(ZelWQSRep::MetaObject())) << "one file around the other";
        ASSERT_EQ(ZelWriteWqs(file, name.c_str()), 0);
        file->Destroy();
        EXPECT_EQ(CountSolids(name), count) << i;
    }

    // A part of one, alone or in another scene, over its own file and through all writers.
    for (const bool isMoved : {false, true}) {
        const std::string former = ReadFile();
        ZelWQSRep* const file = Read();
        Zel3DRep* const part = GetScene(*file);
        auto* const other = new Zel3DBagRep;
        if (isMoved) other->AddChild(*part);
        ZelRep& saved = isMoved ? *other : *part;
        char* block = nullptr;
        int size = 0;
        ASSERT_EQ(ZelWriteSceneGraph(&saved, block, size, AnySetting), S_OK);
        EXPECT_FALSE(IsLight(saved));
        std::free(block);
        ASSERT_EQ(ZelWriteWqs(&saved, name.c_str()), 0);
        EXPECT_EQ(CountSolids(name), count);
        file->Destroy();
        other->Destroy();
        std::ofstream(name, std::ios::binary) << former;
    }

    // A solid alone, which was read for this and has ended: the header keeps what it has measured.
    ZelWQSRep* const file = Read();
    ZelWqsHeader header;
    ASSERT_EQ(ZelWriteWqs(FindProxy(*file), (name + ".part").c_str(), AnySetting, nullptr, header), 0);
    EXPECT_EQ(header.ComputeBoundingBox(), 0);
    ZelMathPointf min, max;
    header.GetBoundingBox(min, max);
    EXPECT_LT(min.x, max.x);
    file->Destroy();
}

TEST_F(LightScenes, StayLightUntilSolidsAreNeeded)
{
    ZelWQSRep* const file = Read();
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    auto* const bag = new Zel3DBagRep;
    bag->AddChild(*file);
    viewpoint->AddRep(bag);
    viewpoint->Reframe(100, 100, 1, 1);
    file->AddChild(*new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3)));
    (*GetScene(*file)->GetChildren())[0]->Destroy();
    EXPECT_TRUE(IsLight(*file));
    viewpoint->RemoveRep(bag);
    EXPECT_TRUE(IsLight(*file));

    // Who wants a face of one gets its primitive.
    const SemanticLevelScope level(SemanticLevelScope::OutsideOnly);
    ZelRep* solid = (*GetScene(*file)->GetChildren())[0];
    for (int i = 0; !solid->IsAKindOf(ZelVizSurfacicRepProxy::MetaObject()); ++i)
        solid = (*GetScene(*file)->GetChildren())[i];
    const auto reference = ZelRef<ZelRepWeakRef>::Take(solid->GetRepWeakRef());
    ZelLightModelForSubElement face;
    face.SetRepWeakRef(reference.Get());
    EXPECT_TRUE(ZelRef<ZelGraphicPrimitive>::Take(face.GetGraphicalObject()));
    EXPECT_FALSE(IsLight(*file));
    bag->Destroy();
}

TEST_F(LightScenes, GiveTheirSolidsWhatWasSetForThem)
{
    ZelWQSRep* const file = Read();
    ZelRep* const proxy = FindProxy(*file);
    const ZelRep_WR part(proxy);
    proxy->SetViewMode(2, 1, 1);
    proxy->SetRepPickMode(4, 1);
    proxy->SetFiltered(1);
    proxy->SetKeepAttributes(0);
    proxy->SetCollectPath(1);
    ASSERT_EQ(file->SwitchToFull(), S_OK);
    ZelRep& solid = *part.GiveRep();
    EXPECT_TRUE(solid.IsAKindOf(ZelSurfacicRep::MetaObject()));
    int isForced = 0;
    EXPECT_EQ(solid.ViewMode(~0, &isForced), 2);
    EXPECT_EQ(isForced, 1);
    EXPECT_EQ(solid.GetRepPickMode(~0), 4);
    EXPECT_TRUE(solid.IsFiltered() && !solid.KeepsAttributes() && solid.CollectsPath());
    file->Destroy();
}

TEST_F(LightScenes, LendTheirColoursToMappings)
{
    auto* const colored = new ZelSurfacicRep;
    for (const float z : {0.f, 5.f}) {
        const float corners[] = {0, 0, z, 3, 0, z, 0, 3, z};
        const int triangle[] = {0, 3, 6};
        auto* const look = new ZelGraphicAttributeSet;
        look->SetTrueColor(z > 0 ? 0xFF0000FF : 0x0000FFFF);
        look->SetGeometryKind(ZelKindSkin);
        colored->AddGeomFace(new Zel3DFaceGP(corners, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                             nullptr, nullptr, 0, ZelCopyVertices, nullptr),
                             look);
    }
    colored->SetGeomSag(0.5f);
    const ZelOwned<Zel3DBagRep> bag(new Zel3DBagRep);
    bag->AddChild(*colored);
    ASSERT_EQ(ZelWriteWqs(bag.get(), name.c_str()), 0);
    ZelWQSRep* const file = Read();
    for (int i = 0; i < 2; ++i) colored->GeomFaceAttribut(i)->SetTrueColor(0x00FF00FF);
    ZelRepMapping mapping;
    mapping.DoColorMapping(1);
    EXPECT_EQ(mapping.DoMapping(static_cast<Zel3DBagRep*>(GetScene(*file)), bag.get()), S_OK);
    EXPECT_EQ(colored->GeomFaceAttribut(0)->rgba, 0x0000FFFFu);
    EXPECT_EQ(colored->GeomFaceAttribut(1)->rgba, 0xFF0000FFu);
    file->Destroy();
}

TEST_F(LightScenes, StayLightInAWindow)
{
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(100, 100));
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    auto* const bag = new Zel3DBagRep;
    ZelWQSRep* files[2 * ChildIndex::Worthwhile];
    for (ZelWQSRep*& file : files) bag->AddChild(*(file = Read()));
    viewpoint->AddRep(bag);
    viewpoint->SetMainViewpoint(1);
    window->AddViewpoint(viewpoint.Get(), 1);
    viewpoint->Reframe(100, 100, 1, 1);
    viewpoint->AddRepForHighlight(files[0]);
    for (const int threads : {0, 0, 0, 1}) {
        const std::unique_ptr<ZelCullingRender> render(window->CreateCullingRender());
        render->SetMultiThreadMode(threads);
        window->DrawWithRender(*render, window->GetViewpoints());
        viewpoint->ResetFilledDisplayLists();
    }
    ZelPickPathList found;
    window->Pick(ZelPickInside, 50, 50, 50, 50, found, nullptr, nullptr, 0, 0);
    EXPECT_GT(found.GetPathCount(), 0);

    // A solid that was picked can be highlighted, now and when it has come whole.
    ZelPickPath* picked = nullptr;
    for (int i = 0; !picked && i < found.GetPathCount(); ++i) {
        ZelPickPath& path = *found.GetPickPathList()[i];
        if (path[path.Size() - 1]->IsAKindOf(ZelVizSurfacicRepProxy::MetaObject())) picked = &path;
    }
    ASSERT_TRUE(picked);
    const auto highlight = [&](int contentLevel) {
        RecordingRender render(*window, RecordingRender::Primitives, ZelViewDefault);
        render.SetContentLevel(contentLevel);
        picked->InitToTopRep();
        picked->NextChildRep()->DrawPath(render, 0, *picked);
        return render.Take();
    };
    EXPECT_NE(highlight(-1), "");
    ZelVizPtrList<ZelWQSRep> scenes;
    ZelGetListOfWQSReps(bag, scenes);
    EXPECT_EQ(scenes.Count(), int(std::size(files)));
    for (ZelWQSRep* const file : files) EXPECT_TRUE(IsLight(*file));

    // Other threads may bring in the solids while a walk is at one of their proxies.
    {
        const DeferredDestructions walk;
        const SemanticLevelScope level(SemanticLevelScope::OutsideOnly);
        ZelRep* const part = FindProxy(*files[0]);
        EXPECT_EQ(files[0]->SwitchToFull(), S_OK);
        EXPECT_TRUE(part->IsAKindOf(ZelVizSurfacicRepProxy::MetaObject()));
    }
    struct Measure : Zel3DBoundingBoxRender {
        explicit Measure(ZelWQSRep& file)
            : Zel3DBoundingBoxRender(ZelSupport::GetPlain(), ZelMathTransformation()), file(file)
        {
        }
        using Zel3DBoundingBoxRender::DrawRepresentation;
        int DrawRepresentation(ZelRep& rep, int, void*&) override
        {
            if (rep.IsAKindOf(ZelVizSurfacicRepProxy::MetaObject())) EXPECT_EQ(file.SwitchToFull(), S_OK);
            return 1;
        }
        ZelWQSRep& file;
    } measure(*files[1]);
    EXPECT_TRUE(IsLight(*files[1]));
    files[1]->Draw(measure, 1);
    EXPECT_FALSE(IsLight(*files[1]));
    EXPECT_NE(highlight(6).find("Zel3DEdgeGP"), std::string::npos);
    window->RemoveViewpoint(viewpoint.Get());
    viewpoint->RemoveRep(bag);
    bag->Destroy();
}

TEST_F(LightScenes, LeaveADrawingAsItIs)
{
    for (const SampleRep& sample : GetSampleReps()) {
        ZelRep* const drawing = sample.make();
        if (!drawing->IsA3DRep() && !drawing->GetChildren()) {
            ASSERT_EQ(ZelWriteWqs(drawing, name.c_str()), 0);
            const ZelWqsReadResult read = ZelReadWqsWithStatus(name.c_str());
            ASSERT_EQ(read.status, ZelWqsRead);
            EXPECT_EQ(GetDrawing(*read.rep), GetDrawing(*drawing)) << sample.className;
            read.rep->Destroy();
        }
        drawing->Destroy();
    }
}

// Parts move between open light scenes, are cut out and put back; scenes are saved over files that others still need,
// and files get other names meanwhile: a save that succeeds has kept every solid.
TEST_F(LightScenes, KeepTheirSolidsWhateverIsMovedAndReplaced)
{
    using Colors = std::multiset<uint32_t>;
    const std::function<void(ZelRep&, Colors&)> collect = [&](ZelRep& rep, Colors& colors) {
        if (rep.IsAKindOf(ZelSurfacicRep::MetaObject())) colors.insert(rep.GetGraphicAttributes().rgba);
        const list<ZelRep>* const children = rep.GetChildren();
        for (int i = 0; children && i < children->Count(); ++i) collect(*(*children)[i], colors);
    };
    struct Scene {
        ZelRep* rep = nullptr;
        Colors colors;
        ZelRep& GetBag() const { return *(*static_cast<ZelWQSRep*>(rep)->SafeGetChildren())[0]; }
    };
    const auto countDescriptors = [] {
        return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
    };
    const auto descriptors = countDescriptors();
    std::mt19937 random(11);
    const auto pick = [&](size_t end) { return random() % end; };
    const std::string names[] = {folder / "a", folder / "b", folder / "c"};
    const auto exists = [](const std::string& path) { return std::filesystem::exists(path); };
    for (int round = 0; round < 10; ++round) {
        std::vector<std::ifstream> others(round % 2 ? 250 : 0); // then scenes don't keep their files open
        for (std::ifstream& other : others) other.open("/dev/null");
        Scene scenes[2];
        ZelOwned<Zel3DBagRep> clipboard(new Zel3DBagRep);
        Colors cut;
        const auto open = [&](Scene& scene, const std::string& path) {
            if (scene.rep) scene.rep->Destroy();
            ZelSetLightSceneGraph(0);
            ZelRep* const whole = ZelReadWqs(path.c_str(), AnySetting);
            ZelSetLightSceneGraph(1);
            scene.colors.clear();
            collect(*whole, scene.colors);
            whole->Destroy();
            scene.rep = ZelReadWqs(path.c_str(), AnySetting);
        };
        const auto move = [&](ZelRep& from, Colors& fromColors, ZelRep& to, Colors& toColors) {
            const SemanticLevelScope level(SemanticLevelScope::OutsideOnly);
            if (from.GetChildren()->Count() == 0) return;
            ZelRep& part = *(*from.GetChildren())[int(pick(size_t(from.GetChildren()->Count())))];
            const uint32_t color = part.GetGraphicAttributes().rgba;
            from.RemoveChild(part);
            to.AddChild(part);
            fromColors.extract(color);
            toColors.insert(color);
        };
        for (unsigned i = 0; i < 2; ++i) {
            Zel3DBagRep bag;
            for (unsigned k = 0; k < 4; ++k) {
                ZelRep* const solid = MakeSampleSolid(false);
                solid->SetColorRGBA(i, k, 0, 255);
                bag.AddChild(*solid);
            }
            ASSERT_EQ(ZelWriteWqs(&bag, names[i].c_str()), 0);
            open(scenes[i], names[i]);
            while (bag.GetChildren()->Count()) (*bag.GetChildren())[0]->Destroy();
        }
        for (int step = 0; step < 30; ++step) {
            Scene &one = scenes[pick(2)], &other = scenes[pick(2)];
            const std::string& path = names[pick(3)];
            switch (pick(7)) {
            case 0: move(one.GetBag(), one.colors, other.GetBag(), other.colors); break;
            case 1: move(one.GetBag(), one.colors, *clipboard, cut); break;
            case 2: move(*clipboard, cut, one.GetBag(), one.colors); break;
            case 3: // by another program, as a backup
                if (exists(path)) std::filesystem::rename(path, path + std::to_string(step));
                break;
            case 4:
                if (exists(path)) open(one, path);
                break;
            default:
                ASSERT_EQ(ZelWriteWqs(one.rep, path.c_str()), 0);
                Scene saved;
                open(saved, path);
                saved.rep->Destroy();
                ASSERT_EQ(saved.colors, one.colors) << "round " << round << ", step " << step;
            }
        }
        for (const Scene& scene : scenes) scene.rep->Destroy();
    }
    EXPECT_EQ(countDescriptors(), descriptors);
}

TEST_F(LightScenes, FindTheirFileAfterItHasMoved)
{
    const int count = CountSolids(name);
    const std::filesystem::path former = std::filesystem::current_path();
    std::filesystem::current_path(folder.Path());
    ZelRep* file = ZelReadWqs("scene.wqs", AnySetting);
    std::filesystem::current_path(former);
    EXPECT_EQ(ZelWriteWqs(file, name.c_str()), 0);
    EXPECT_EQ(CountSolids(name), count);
    file->Destroy();

    std::filesystem::create_directory(folder / "other");
    const std::string moved = folder / "other/scene.wqs";
    for (const std::string& target : {name, moved}) {
        file = Read();
        std::filesystem::rename(name, moved);
        EXPECT_EQ(ZelWriteWqs(file, target.c_str()), 0);
        EXPECT_EQ(CountSolids(target), count);
        file->Destroy();
    }

    // Its name isn't given to a file without solids.
    std::filesystem::rename(moved, name);
    file = Read();
    std::filesystem::resize_file(name, 1000);
    std::filesystem::remove(name);
    std::filesystem::current_path(folder.Path());
    EXPECT_EQ(ZelWriteWqs(file, "scene.wqs"), ZelWqsOwnSource);
    std::filesystem::current_path(former);
    EXPECT_EQ(ZelWriteWqs(file, name.c_str()), ZelWqsOwnSource);
    EXPECT_FALSE(std::filesystem::exists(name));
    file->Destroy();
}

TEST_F(LightScenes, TakeNothingFromAnotherScene)
{
    const int count = CountSolids(name);
    auto* const other = new Zel3DBagRep;
    other->AddChild(*MakeSampleSolid(true));
    ASSERT_EQ(ZelWriteWqs(other, (name + "2").c_str()), 0);
    ZelWQSRep* file = Read();
    std::filesystem::copy_file(name + "2", name + "1");
    std::filesystem::rename(name + "1", name); // as another program replaces it
    EXPECT_EQ(ZelWriteWqs(file, (name + "1").c_str()), 0);
    EXPECT_EQ(CountSolids(name + "1"), count);
    file->Destroy();

    std::filesystem::rename(name + "1", name);
    file = Read();
    std::filesystem::copy_file(name + "2", name, std::filesystem::copy_options::overwrite_existing); // into it
    EXPECT_LT(file->SwitchToFull(), 0);
    EXPECT_TRUE(IsLight(*file));

    // Their solids are gone: nobody may think that a save has them, nor lose the other scene.
    const std::string present = ReadFile();
    ZelVizUVRStreamOptions options(ZelUVRTessellated);
    EXPECT_EQ(ZelWriteWqs(file, name.c_str()), ZelWqsOwnSource);
    EXPECT_LT(ZelWriteUVR(*file, ZelUnicodeString(name.c_str()), options), 0);
    ZelStorage* storage = nullptr;
    ASSERT_EQ(ZelStorage::OpenRootStg(ZelUnicodeString(name.c_str()).ConvertToUCChar(), 1, storage, 3), S_OK);
    EXPECT_EQ(ZelWriteWqs(file, storage), ZelWqsOwnSource);
    EXPECT_TRUE(ReadFile() == present);
    EXPECT_EQ(ZelWriteUVR(*file, ZelUnicodeString((name + "2").c_str()), options), S_FALSE);
    other->Destroy();
    file->Destroy();

    // A file that was replaced lives on by its other name, where another program writes into it.
    ZelWQSRep* const first = Read();
    ZelWQSRep* const second = Read();
    std::filesystem::create_hard_link(name, name + "3");
    EXPECT_EQ(ZelWriteWqs(first, name.c_str()), 0);
    std::ofstream(name + "3", std::ios::binary) << present.substr(0, 5000);
    EXPECT_LT(second->SwitchToFull(), 0);
    EXPECT_TRUE(IsLight(*second));
    first->Destroy();
    second->Destroy();
}

TEST_F(SceneFiles, ABufferHoldsOneRep)
{
    char* buffer = nullptr;
    int size = 0;
    constexpr ZelSettingWqs withCustomReps(ZelSettingWqs::Keep3DCustomRep);
    ASSERT_EQ(ZelWriteSceneGraph(scene, buffer, size, withCustomReps), S_OK);
    ZelRep* read = ZelReadSceneGraph(buffer, size);
    ASSERT_TRUE(read);
    EXPECT_EQ(GetDrawing(*read), GetDrawing(*scene));
    read->Destroy();
    for (const int cut : {0, 11, 12, 13, 20, size - 1}) EXPECT_EQ(ZelReadSceneGraph(buffer, cut), nullptr) << cut;
    const char* const former = buffer;
    EXPECT_EQ(ZelWriteSceneGraph(nullptr, buffer, size, AnySetting), E_FAIL);
    for (const unsigned int version : {0u, unsigned(ZelWqsCompactIntegers) - 1, unsigned(ZelWqsCurrentVersion) + 1})
        EXPECT_EQ(ZelWriteTargetReleaseSceneGraph(scene, buffer, size, AnySetting, version), E_FAIL) << version;
    EXPECT_EQ(buffer, former);
    std::free(buffer);
}

// Stands for another module whose data travel with the scene.
class TestAdhesion : public ZelBaseUnknown {
    ZEL_EXTENSION(TestAdhesion, "TSTForVisuContainer")
    static inline int read = 0;
};
class TIEZelIWQSContainerTestAdhesion final : public ZelTie<ZelIWQSContainer, TestAdhesion> {
public:
    using ZelTie::ZelTie;
    HRESULT Stream(ZelWQSContainer* container, ZelBaseUnknown*, ZelRep*) override
    {
        container->GetDataStreamer()->WriteInt(77, 0);
        return S_OK;
    }
};
class TIEZelIUVRContainerUnstreamTestAdhesion final : public ZelTie<ZelIUVRContainerUnstream, TestAdhesion> {
public:
    using ZelTie::ZelTie;
    HRESULT UnStream(ZelWQSContainer* container, ZelBaseUnknown*, ZelRep*) override
    {
        container->GetDataStreamer()->ReadInt(TestAdhesion::read);
        return S_OK;
    }
};
const ZelFillDictionary s_writes(TestAdhesion::MetaObject(), ZelIWQSContainer::MetaObject(),
                                 ZelMakeTie<TIEZelIWQSContainerTestAdhesion>);
const ZelFillDictionary s_reads(TestAdhesion::MetaObject(), ZelIUVRContainerUnstream::MetaObject(),
                                ZelMakeTie<TIEZelIUVRContainerUnstreamTestAdhesion>);

class TestVoxels : public ZelBaseUnknown {
    ZEL_EXTENSION(TestVoxels, "Voxels")
    static inline int calls = 0;
    static inline HRESULT result = S_OK;
};
class TIEZelIWQSContainerTestVoxels final : public ZelTie<ZelIWQSContainer, TestVoxels> {
public:
    using ZelTie::ZelTie;
    HRESULT Stream(ZelWQSContainer*, ZelBaseUnknown*, ZelRep*) override
    {
        ++TestVoxels::calls;
        return TestVoxels::result;
    }
};

// The application's, which tells the user.
class WQSErrorReporter : public ZelBaseUnknown {
    ZEL_CLASS(WQSErrorReporter, ZelBaseUnknown)
    static inline std::string reported;
};
ZEL_COMPONENT(WQSErrorReporter, WQSErrorReporter);
class TIEZelIWQSErrorReporterWQSErrorReporter final : public ZelTie<ZelIWQSErrorReporter, WQSErrorReporter> {
public:
    using ZelTie::ZelTie;
    HRESULT ReportError(const char* key, const char*, void*) override
    {
        WQSErrorReporter::reported += key;
        return S_OK;
    }
};
const ZelFillDictionary s_reports(WQSErrorReporter::MetaObject(), ZelIWQSErrorReporter::MetaObject(),
                                  ZelMakeTie<TIEZelIWQSErrorReporterWQSErrorReporter>);

TEST_F(SceneFiles, ModulesTakePartUntilTheirSwitchIsOff)
{
    static const ZelFillDictionary s_writesVoxels(TestVoxels::MetaObject(), ZelIWQSContainer::MetaObject(),
                                                  ZelMakeTie<TIEZelIWQSContainerTestVoxels>);
    ZelSettingRepository::GetRepository("WQSFormat")->ResetToAdminValues();
    const auto write = [&] {
        TestVoxels::calls = 0;
        WQSErrorReporter::reported.clear();
        EXPECT_EQ(ZelWriteWqs(scene, name.c_str()), 0);
        return TestVoxels::calls;
    };
    EXPECT_EQ(ZelGetWQS_Voxels(), 0u);
    EXPECT_EQ(write(), 1) << "the switch was never set";
    TestVoxels::result = E_FAIL;
    write();
    EXPECT_EQ(WQSErrorReporter::reported, "Voxels");
    TestVoxels::result = S_OK;
    EXPECT_EQ(ZelSetWQS_Voxels(0x100), S_OK); // the low byte counts
    EXPECT_EQ(write(), 0);
    EXPECT_EQ(ZelSetWQS_Voxels(2), S_OK);
    EXPECT_EQ(ZelGetWQS_Voxels(), 1u);
    EXPECT_EQ(write(), 1);
    ZelSetWQS_Voxels(0); // other tests do without
}

TEST_F(SceneFiles, OtherModulesAddTheirData)
{
    TestAdhesion::read = 0;
    ZelSetWQS_TSTForVisuContainer(1);
    ASSERT_EQ(ZelWriteWqs(scene, name.c_str()), 0);
    ZelSetWQS_TSTForVisuContainer(0);
    ZelStorage* storage = nullptr;
    ASSERT_EQ(ZelStorage::OpenRootStg(ZelUnicodeString(name.c_str()).ConvertToUCChar(), 0, storage, 3), S_OK);
    ZelWQSContainer main("MAIN", storage, ZelWQSContainer::Read | ZelWQSContainer::Memory);
    ZelListValZelUnicodeString others;
    others.Append("Voxels");
    EXPECT_EQ(ZelLoadApplicativeContainers(scene, nullptr, &main, &others), S_OK);
    EXPECT_EQ(TestAdhesion::read, 0);
    ZelWQSContainer* all = main.GetChildContainer("Applicative Containers");
    all->GetDataStreamer()->Reset();
    EXPECT_EQ(ZelLoadApplicativeContainers(scene, nullptr, &main, nullptr), S_OK);
    EXPECT_EQ(TestAdhesion::read, 77);

    ZelVizWQSDocument byName(name.c_str()), fromBytes(OpenBytes(name).Get());
    for (ZelVizWQSDocument* document : {&byName, &fromBytes}) {
        const std::unique_ptr<ZelWQSContainer> data(document->GetWQSContainer("TSTForVisuContainer"));
        ASSERT_TRUE(data);
        int value = 0;
        data->GetDataStreamer()->ReadInt(value);
        EXPECT_EQ(value, 77);
        EXPECT_EQ(document->GetWQSContainer("Other"), nullptr);
        const auto others = ZelQuery<ZelIWQSDocument>(document);
        ASSERT_TRUE(others.Get());
        EXPECT_TRUE(std::unique_ptr<ZelWQSContainer>(others->GetWQSContainer("TSTForVisuContainer", 0)));
        EXPECT_EQ(GetDrawing(*document->GiveRep()), GetDrawing(*scene));
    }
    const ZelWQSContainerPath path = ZelWQSContainerPath::ParsePath("/A//B/");
    ASSERT_EQ(path.GetCount(), 3);
    EXPECT_EQ(path[2], ZelUnicodeString("B"));
}

TEST_F(SceneFiles, OldFilesAreReadByTheirOwnLibrary)
{
    std::ofstream(name) << "OLD scene";
    EXPECT_EQ(ZelCheckWqsType(name.c_str()), 0);
    ZelRep* read = ZelReadWqs(name.c_str(), AnySetting);
    ASSERT_TRUE(read);
    EXPECT_STREQ(read->IsA(), "Zel3DLineRep");
    read->Destroy();
    const EnvironmentVariable scale("WQSYX_SCALE", "2");
    read = ZelReadWqs(name.c_str(), AnySetting);
    ASSERT_TRUE(read && read->IsAKindOf(Zel3DBagRep::MetaObject()));
    EXPECT_EQ(*static_cast<Zel3DBagRep*>(read)->GetMatrix() * ZelMathPointf(1, 2, 3), ZelMathPointf(2, 4, 6));
    read->Destroy();
}

TEST_F(SceneFiles, ScenesComeFromTheWeb)
{
    char* block = nullptr;
    int size = 0;
    ASSERT_EQ(ZelWriteWqs(scene, block, size), 0);
    const std::string start = "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n";
    const WebServer server({{"scene", start + std::string(block, size_t(size))}, {"page", start + "<html/>"}});
    const EnvironmentVariable direct("no_proxy", "*");
    std::free(block);
    ZelRep* read = ZelReadWqs((server / "scene").c_str(), AnySetting);
    ASSERT_TRUE(read);
    EXPECT_EQ(GetDrawing(*read), GetDrawing(*scene));
    read->Destroy();
    for (const char* path : {"page", "missing"})
        EXPECT_EQ(ZelReadWqsWithStatus((server / path).c_str()).status, ZelWqsUnreadable) << path;
}

TEST_F(SceneFiles, ManyFilesComeInTheirOrder)
{
    std::vector<std::string> names;
    for (int i = 0; i < 20; ++i) {
        names.push_back(name + std::to_string(i));
        auto* bag = new Zel3DBagRep;
        for (int k = 0; k < i; ++k) bag->AddChild(*new Zel3DBagRep);
        if (i != 7) { ASSERT_EQ(ZelWriteWqs(bag, names.back().c_str()), 0); }
        bag->Destroy();
    }
    std::vector<const char*> texts;
    for (const std::string& text : names) texts.push_back(text.c_str());
    const std::unique_ptr<ZelRep*[]> reps(ZelReadWqs(texts.data(), 20, AnySetting));
    for (int i = 0; i < 20; ++i) {
        ASSERT_EQ(reps[size_t(i)] != nullptr, i != 7) << i;
        if (!reps[size_t(i)]) continue;
        EXPECT_EQ(reps[size_t(i)]->GetChildren()->Count(), i);
        reps[size_t(i)]->Destroy();
    }
}
}
