// What is saved and shown while memory is short: every allocation fails once, alone and with all that follow it.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/clipping/VisKeptSpace.h"
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/drawing2d/Triangles2D.h"
#include "kernel/effects/Zel3DMirroring.h"
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/passes/ZelPassCullingMT.h"
#include "kernel/passes/ZelSupportAlgoFactory.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/render/ZelBoundingBoxes.h"
#include "kernel/render/ZelDLPool.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/Zel3DScalePlaneRep.h"
#include "kernel/reps/ZelComputeLODs.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/reps/ZelVizVertexBufferObjectTools.h"
#include "kernel/reps/ZelWQSRep.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelSceneGraphBuffers.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewers/ZelTestTrianglesPerfo.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelCallbackManager.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/framework/ZelString.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/settings/ZelSettingRepository.h"
#include "platform/storage/ZelStorage.h"
#include "tests/support/AllEffects.h"
#include "tests/support/CurvedSolids.h"
#include "tests/support/Line.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <fstream>
#include <functional>
#include <iterator>
#include <link.h>
#include <new>

using namespace zel;

namespace {
std::atomic<long> s_left = -1; // allocations before the memory is short; below 0: it never is
bool s_staysShort = false;

bool s_drawsPictures = false; // GL's compiler ends the process when it is refused memory: only our libraries are then

bool IsRefused(void* caller)
{
    dl_find_object found;
    if (_dl_find_object(caller, &found) != 0) return false;
    const char* const library = found.dlfo_link_map->l_name;
    return std::strstr(library, "/libZel") || (!s_drawsPictures && std::strstr(library, "/libstdc++")); // its strings
}

void* Allocate(size_t size, void* caller)
{
    long left = s_left;
    if (left >= 0 && IsRefused(caller)) {
        while (left >= 0 && !s_left.compare_exchange_weak(left, left > 0 ? left - 1 : s_staysShort ? 0 : -1)) {}
        if (left == 0) return nullptr;
    }
    return std::malloc(size ? size : 1);
}

void* AllocateOrThrow(size_t size, void* caller)
{
    if (void* block = Allocate(size, caller)) return block;
    throw std::bad_alloc();
}
}

void* operator new(size_t size) { return AllocateOrThrow(size, __builtin_return_address(0)); }
void* operator new[](size_t size) { return AllocateOrThrow(size, __builtin_return_address(0)); }
void* operator new(size_t size, const std::nothrow_t&) noexcept { return Allocate(size, __builtin_return_address(0)); }
void* operator new[](size_t size, const std::nothrow_t&) noexcept
{
    return Allocate(size, __builtin_return_address(0));
}
void operator delete(void* block) noexcept { std::free(block); }
void operator delete[](void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }
void operator delete[](void* block, size_t) noexcept { std::free(block); }

namespace {
// Calls the save until no allocation of it has failed any more. After each one the check hears what it has answered.
void StarveEachAllocation(const std::function<bool(int state)>& save,
                          const std::function<void(int state, bool isSaved)>& check)
{
    int state = 0;
    for (const bool staysShort : {false, true}) {
        bool wasShort = true;
        for (long count = 0; wasShort; ++count) {
            ++state;
            s_staysShort = staysShort;
            s_left = count;
            const bool isSaved = save(state);
            wasShort = staysShort ? s_left == 0 : s_left < 0;
            s_left = -1;
            check(state, isSaved);
            EXPECT_TRUE(isSaved || wasShort);
            if (testing::Test::HasFailure()) FAIL() << "allocation " << count << (staysShort ? " and later" : "");
        }
    }
}

std::string ReadFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST(ShortMemory, SavedStoragesAreNewOrStayAsTheyWere)
{
    const TemporaryFolder folder;
    const std::string path = folder / "scene";
    const ZelUnicodeString unicodePath(path.c_str()), unicodeName("stream");
    const auto *file = unicodePath.ConvertToUCChar(), *name = unicodeName.ConvertToUCChar();
    static char bytes[3000000]; // some chunks
    std::string old;

    const auto save = [&](int state) {
        ZelStorage *root = nullptr, *below = nullptr;
        ZelStream* stream = nullptr;
        if (ZelStorage::OpenRootStg(file, 1, root, 0) != S_OK) return false;
        std::memset(bytes, state, sizeof bytes);
        uint64_t done = 0;
        if (root->OpenStorage(name, 1, below) == S_OK && below->OpenStream(name, 1, stream) == S_OK) {
            stream->Write(bytes, sizeof bytes, done); // whoever forgets to ask hears it from the commit
            stream->SetSize(sizeof bytes / 2);
            stream->Close();
        }
        if (below) below->Close();
        const bool isSaved = root->Commit() == S_OK;
        root->Close();
        return isSaved;
    };
    StarveEachAllocation(save, [&](int state, bool isSaved) {
        if (!isSaved) {
            EXPECT_TRUE(ReadFile(path) == old);
            return;
        }
        ZelStorage *root = nullptr, *below = nullptr;
        ZelStream* stream = nullptr;
        ASSERT_EQ(ZelStorage::OpenRootStg(file, 0, root, 0), S_OK);
        ASSERT_EQ(root->OpenStorage(name, 0, below), S_OK);
        ASSERT_EQ(below->OpenStream(name, 0, stream), S_OK);
        uint64_t done = 0;
        EXPECT_EQ(stream->Read(bytes, sizeof bytes, done), S_OK);
        EXPECT_EQ(done, sizeof bytes / 2);
        EXPECT_EQ(bytes[done - 1], char(state));
        stream->Close();
        below->Close();
        root->Close();
        old = ReadFile(path);
    });
}

std::string BytesOf(ZelRep& rep)
{
    char* block = nullptr;
    int size = 0;
    EXPECT_EQ(ZelWriteSceneGraph(&rep, block, size, ZelSettingWqs()), S_OK);
    const std::string bytes(block, size_t(size));
    std::free(block);
    return bytes;
}

TEST(ShortMemory, SolidsChangeTheirFormWholeOrNotAtAll)
{
    const float origin[] = {0, 0, 0};
    ZelSurfacicRep& solid = *TesselateCylinder(origin, 4, 0, 4, 0, 6, 0);
    solid.SetEditMode(1);
    const int offsets[] = {0, 3, 6, 9};
    for (int i = 0; i < 3; ++i)
        solid.AddGeomEdge(new Zel3DEdgeGP(solid.GeomFace(i), solid.GeomFace((i + 1) % 3), offsets, 4));

    for (const int mode : {0, 1}) { // to one buffer for all faces, and back
        SCOPED_TRACE(mode);
        ASSERT_EQ(solid.SetEditMode(mode), S_OK);
        const std::string after = BytesOf(solid);
        solid.SetEditMode(!mode);
        const std::string before = BytesOf(solid);
        StarveEachAllocation([&](int) { return solid.SetEditMode(mode) == S_OK; },
                             [&](int, bool isChanged) {
                                 EXPECT_EQ(solid.GetVertexBuffer() != nullptr, (mode == 0) == isChanged);
                                 EXPECT_TRUE(BytesOf(solid) == (isChanged ? after : before));
                                 if (isChanged) solid.SetEditMode(!mode);
                             });
        solid.SetEditMode(mode);
    }

    const Zel3DFaceGP* former = solid.GeomFace(0);
    const std::string before = BytesOf(solid);
    StarveEachAllocation([&](int) { return solid.ReallocateFace(0) != nullptr; },
                         [&](int, bool isChanged) {
                             EXPECT_EQ(solid.GeomFace(0) != former, isChanged);
                             former = solid.GeomFace(0);
                             EXPECT_TRUE(BytesOf(solid) == before);
                         });
    solid.Destroy();
}

TEST(ShortMemory, FacesAreMergedWholeOrNotAtAll)
{
    using Tools = ZelVizVertexBufferObjectTools;
    const float origin[] = {0, 0, 0};
    ZelSurfacicRep& solid = *TesselateCylinder(origin, 4, 0, 4, 0, 6, 0);
    std::vector<Zel3DFaceGP*> faces;
    for (int i = 0; i < solid.GeomNumberOfFaces(); ++i) faces.push_back(solid.GeomFace(i));
    const int count = int(faces.size());
    unsigned int vertices, fans, triangles, strip, fanIndices;
    const unsigned int indices =
        Tools::NewIndicesCount(faces.data(), vertices, fans, triangles, strip, fanIndices, count);

    Zel3DFaceGP* face = nullptr;
    ZelVizVertexBuffer* buffer = nullptr;
    const auto merge = [&](int) {
        const ShortMemoryWatch watch;
        unsigned char isShared = 1;
        const bool isMerged = Tools::RegroupFaces(faces.data(), vertices, fans, indices, triangles, strip, fanIndices,
                                                  count, isShared, &face, &buffer) == 1;
        EXPECT_NE(isMerged, watch.HasSeenAny()); // whoever hears of it tries again
        return isMerged;
    };
    size_t whole = 0;
    const auto check = [&](int, bool isMerged) {
        EXPECT_EQ(face != nullptr, isMerged);
        EXPECT_EQ(buffer != nullptr, isMerged);
        if (!isMerged) return;
        if (!whole) whole = face->GetVizFace()->CountTriangles();
        EXPECT_EQ(face->GetVizFace()->CountTriangles(), whole);
        face->Release();
        buffer->Release();
    };
    check(0, merge(0));
    EXPECT_GT(whole, 0u);
    StarveEachAllocation(merge, check);
    solid.Destroy();
}

TEST(ShortMemory, ScenesAreSavedAndReadWholeOrNotAtAll)
{
    const TemporaryFolder folder;
    const std::string path = folder / "scene";
    auto* const scene = new Zel3DBagRep;
    const float origin[] = {0, 0, 0};
    scene->AddChild(*TesselateCylinder(origin, 4, 0, 4, 0, 6, 0));
    scene->AddChild(*MakeCoarseSphere(1, 4));
    scene->AddChild(*new Zel3DCylinderRep({0, 0, 0}, {1, 2, 3}, 1, nullptr));
    scene->AddChild(*new Zel3DCuboidRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 3));
    ASSERT_EQ(ZelWriteWqs(scene, path.c_str()), 0);
    const std::string file = ReadFile(path);
    StarveEachAllocation([&](int) { return ZelWriteWqs(scene, path.c_str()) == 0; },
                         [&](int, bool) { EXPECT_TRUE(ReadFile(path) == file); });
    ZelWqsReadResult result;
    const auto read = [&](int) {
        result = ZelReadWqsWithStatus(path.c_str());
        return result.status == ZelWqsRead && result.rep;
    };
    ASSERT_TRUE(read(0));
    const std::string expected = BytesOf(*result.rep);
    result.rep->Destroy();
    StarveEachAllocation(read, [&](int, bool isRead) {
        if (isRead) { EXPECT_TRUE(BytesOf(*result.rep) == expected); }
        if (result.rep) result.rep->Destroy();
    });
    scene->Destroy();

    // The solids of a light scene come in, or can do so later.
    ZelSetLightSceneGraph(1);
    const auto readLight = [&] { return static_cast<ZelWQSRep*>(ZelReadWqsWithStatus(path.c_str()).rep); };
    ZelWQSRep* light = readLight();
    StarveEachAllocation([&](int) { return light->SwitchToFull() == S_OK; },
                         [&](int, bool) {
                             EXPECT_TRUE(BytesOf(*(*light->GetChildren())[0]) == expected);
                             light->Destroy();
                             light = readLight();
                         });
    light->Destroy();
    ZelSetLightSceneGraph(0);
}

TEST(ShortMemory, SettingsAreRefusedAndCanBeSavedLater)
{
    const TemporaryFolder folder;
    const std::string administrator = folder / "administrator";
    ZelSetSettingFolders(folder.Path().c_str(), administrator.c_str());
    ZelSettingRepository* const repository = ZelSettingRepository::GetRepository("ShortMemory");
    const auto read = [&] {
        int value = 0;
        repository->ReadSetting("the name of a setting that needs memory", &value, 1);
        return value;
    };
    const auto save = [&](int state) {
        return repository->WriteSetting("the name of a setting that needs memory", &state, 1) == 1 &&
               repository->SaveRepository() == 0;
    };
    StarveEachAllocation(save, [&](int state, bool isSaved) {
        EXPECT_TRUE(isSaved || save(state));
        EXPECT_EQ(read(), state);
        ZelSetSettingFolders(folder.Path().c_str(), administrator.c_str()); // reads the file again
        EXPECT_EQ(read(), state);
    });
    ZelSetSettingFolders(nullptr, nullptr);
}

TEST(ShortMemory, ImagesAreWrittenWholeOrNotAtAll)
{
    const TemporaryFolder folder;
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(40, 30, ZelPixelImageRGB));
    for (const char* name : {"TIFF", "TIFFG4", "PNG", "BMP", "JPEG", "TGA"}) {
        SCOPED_TRACE(name);
        const ZelString format(name), path((folder / name).c_str());
        ASSERT_EQ(image->WriteToFile(format, path), 0);
        const std::string whole = ReadFile(folder / name);
        StarveEachAllocation([&](int) { return image->WriteToFile(format, path) == 0; },
                             [&](int, bool) { EXPECT_TRUE(ReadFile(folder / name) == whole); });
    }
}

TEST(ShortMemory, BoxesAreMeasuredOrRefused)
{
    const ZelOwned<Zel3DBagRep> assembly(new Zel3DBagRep);
    assembly->AddChild(*MakeCoarseSphere(1, 4));
    const ZelSupport& support = ZelSupport::GetPlain();
    ZelMathPointf min, max;
    Zel4x4Matrix frame;
    for (const bool isOriented : {false, true})
        StarveEachAllocation(
            [&](int) {
                return (isOriented ? ZelVizGetOrientedBoundingBox(assembly.get(), min, max, frame)
                                   : ComputeBoundingBoxFromRep(support, *assembly, min, max)) == S_OK;
            },
            [](int, bool) {});
}

TEST(ShortMemory, TextsAreWholeOnceThereIsMemoryAgain)
{
    const char* name = nullptr;
    const auto write = [&name] {
        return ZelFailWhenMemoryIsShort(std::vector<float>(), [name] {
            const ZelUnicodeString text("AVo ");
            ZelFont* const font = ZelFont::sGetFont(name, ZelFont::sGetVisuFontCurrentVersion());
            Zel2DGeomTextPolylineList lines;
            if (!font) return lines.points;
            Zel2DGeomTextAttributeSet set{};
            constexpr float start[] = {0, 0};
            ZelFont::sComputeGeomAttributeSet(set, start, text, 10, 0, 0, 0, font, 0, 0, -10000, 1, 0, 1,
                                              ZelFont::sGetVisuFontCurrentVersion());
            font->GetTextPolyLine(text, set, lines);
            return lines.points;
        });
    };
    for (const char* const each : {"DejaVuSans.ttf", "NimbusSans-Regular.otf"}) { // the second isn't on all machines
        SCOPED_TRACE(name = each);
        const std::vector<float> expected = write();
        if (expected.empty() && each[0] == 'N') continue;
        ASSERT_FALSE(expected.empty());
        StarveEachAllocation(
            [&](int) {
                ZelFont::sResetEnvironment(); // all is read anew
                return write() == expected;
            },
            [&](int, bool) { EXPECT_EQ(write(), expected); });
    }
}

TEST(ShortMemory, PolygonsAreFilledOrRefused)
{
    const float corners[] = {0, 0, 4, 4, 4, 0, 0, 4}; // which cross
    const int size = 4;
    Triangles2D triangles;
    const auto fill = [&](int) {
        try {
            triangles.Build(corners, 1, &size, 2);
        } catch (const std::bad_alloc&) {
            return false;
        }
        EXPECT_EQ(triangles.indices.size(), 6u);
        return true;
    };
    EXPECT_TRUE(fill(0));
    StarveEachAllocation(fill, [](int, bool) {});
}

TEST(ShortMemory, OnlyTheLivingHearEventsAndTheyHearAll)
{
    int heard = 0;
    const auto hear = [&heard](const char*, void*, ZelNotification*, void*, ZelCallback) { ++heard; };
    const auto publisher = ZelRef<ZelEventSubscriber>::Take(new ZelEventSubscriber);
    const auto send = [&] {
        heard = 0;
        publisher->GetCallbackManager()->DispatchCallbacks("Changed", nullptr);
        return heard;
    };
    ZelRef<ZelEventSubscriber> subscriber;
    const auto subscribe = [&](int) {
        try {
            subscriber = ZelRef<ZelEventSubscriber>::Take(new ZelEventSubscriber);
            return ZelSubscribe(subscriber.Get(), publisher.Get(), "Changed", hear, nullptr) != 0;
        } catch (const std::bad_alloc&) {
            return false;
        }
    };
    StarveEachAllocation(subscribe, [&](int, bool isSubscribed) {
        EXPECT_EQ(send(), isSubscribed);
        subscriber = {};
        EXPECT_EQ(send(), 0);
    });

    constexpr int many = 100;
    for (int i = 0; i < many; ++i) ZelSubscribe(nullptr, publisher.Get(), "Changed", hear, nullptr);
    s_staysShort = true;
    s_left = 0;
    send();
    s_left = -1;
    EXPECT_EQ(heard, many);
}

// Fifteen lines in a few bags, seen by a viewpoint.
struct Scene {
    static constexpr int lineCount = 15;
    Scene()
    {
        for (int bag = 0; bag < 3; ++bag) {
            auto* const part = new Zel3DBagRep;
            part->SetMatrix(Zel4x4Matrix());
            for (int line = 0; line < lineCount / 3; ++line) part->AddChild(*new Line);
            all->AddChild(*part);
        }
        viewpoint->AddRep(all);
    }
    ~Scene() { all->Destroy(); }

    static long CountLines(ZelFrameData& frame) // that culling has recorded
    {
        long count = 0;
        const auto& lists = frame.GetMainViewpointList()[0]->GetFilledDisplayList();
        for (int i = 0; i < lists.Count(); ++i)
            for (int element = 0; element < lists[i]->GetLastList(); ++element) {
                const int* const opcodes = lists[i]->GetOpcodes(element);
                count += std::count(opcodes, opcodes + lists[i]->GetCount(element), int(DisplayListOpcode::Draw3DLine));
            }
        return count;
    }

    Zel3DBagRep* const all = new Zel3DBagRep;
    const ZelRef<Zel3DViewpoint> viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
};

TEST(ShortMemory, LevelsOfDetailAndTheirRepKnowEachOtherOrNeitherDoes)
{
    Zel3DBagRep* bag = nullptr;
    Line* line = nullptr;
    Zel3DLodRep* levels = nullptr;
    const auto begin = [&] {
        bag = new Zel3DBagRep;
        bag->AddChild(*(line = new Line)); // a second parent needs memory
        levels = new Zel3DLodRep;
    };
    const auto add = [&](int) {
        try {
            return levels->AddLod(line, 1) == 0;
        } catch (const std::bad_alloc&) {
            return false;
        }
    };
    begin();
    StarveEachAllocation(add, [&](int, bool isAdded) {
        EXPECT_EQ(levels->GetNumberOfLods(), isAdded);
        EXPECT_EQ(line->GetNbParents(), 1 + isAdded);
        levels->Destroy();
        bag->Destroy();
        begin();
    });
    levels->Destroy();
    bag->Destroy();
}

TEST(ShortMemory, CoarserVersionsOfASolidAreWhole)
{
    ZelSurfacicRep* solid = nullptr;
    const auto begin = [&] {
        const float origin[] = {0, 0, 0};
        solid = TesselateCylinder(origin, 12, 0, 12, 0, 6, 0);
        solid->SetEditMode(0);
    };
    double ratio = 0.5;
    const auto compute = [&](int) { return ZelComputeLODs(solid, 1, &ratio) == 1; };
    const auto check = [&](int, bool isMade) {
        EXPECT_EQ(solid->NumberOfLODs(), isMade);
        if (isMade) { EXPECT_TRUE(solid->LODFace(0)->GetVertexBuffer()->GetVertices()); }
        solid->Destroy();
        begin();
    };
    begin();
    check(0, compute(0));
    StarveEachAllocation(compute, check);
    solid->Destroy();
}

TEST(ShortMemory, PicksFindAllOrNothing)
{
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    viewpoint->Set({20, 20, 20}, {-1, -1, -1}, {0, 0, 1});
    const auto solid = [&](float place) {
        auto* const bag = new Zel3DBagRep;
        const float origin[] = {place, place, place};
        bag->AddChild(*TesselateCylinder(origin, 4, 0, 4, 0, 6, 0));
        bag->AddChild(*new Zel3DCuboidRep({place, place, place}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 3));
        viewpoint->AddRep(bag);
        return bag;
    };
    Zel3DBagRep* const reps[] = {solid(0), solid(-10)};
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(400, 300));
    window->AddViewpoint(viewpoint.Get(), 0);

    ZelPickPathList found;
    const auto pick = [&](int) {
        found.Reset();
        window->Pick(ZelPickSimple, 200, 150, 4, 4, found, nullptr, nullptr, 0, 0);
        return found.GetPathCount() > 0;
    };
    const auto describe = [&] {
        std::string text;
        for (int i = 0; i < found.GetPathCount(); ++i) {
            const ZelPickPath& path = *found.GetPickPathList()[i];
            text += std::to_string(path.GetDeep()) + " " + std::to_string(path.GetCurrentSubElement()) + "\n";
        }
        return text;
    };
    EXPECT_TRUE(pick(0));
    const std::string whole = describe();
    StarveEachAllocation(pick, [&](int, bool isFound) {
        if (isFound) { EXPECT_EQ(describe(), whole); }
        pick(0);
        EXPECT_EQ(describe(), whole);
    });
    window->RemoveViewpoint(viewpoint.Get());
    for (Zel3DBagRep* rep : reps) rep->Destroy();
}

void DropFramesOf(bool severalThreads)
{
    const auto support = ZelRef<ZelSupport>::Take(new ZelSupport(400, 300, reinterpret_cast<void*>(-1)));
    const EnvironmentVariable sorted("ZelSortRep", "1");
    support->SetMultiThreadCullingMode(2);
    const Scene scene;
    list<ZelViewpoint> viewpoints;
    viewpoints.Append(scene.viewpoint.Get());

    const auto pass = ZelRef<ZelPass>::Take(severalThreads ? new ZelPassCullingMT(support.Get(), "Culling")
                                                           : new ZelPassCulling(support.Get(), "Culling"));
    const auto countWhole = [&] {
        const auto frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
        frame->SetMainViewpointList(viewpoints);
        pass->Run(frame.Get());
        EXPECT_FALSE(frame->IsDropped());
        return Scene::CountLines(*frame);
    };
    EXPECT_EQ(countWhole(), Scene::lineCount);

    ZelRef<ZelFrameData> frame;
    const auto cull = [&](int) {
        const long left = s_left.exchange(-1);
        scene.viewpoint->SetDisplayListPool(ZelRef<ZelDLPool>::Take(new ZelDLPool).Get()); // as before the first frame
        frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
        frame->SetMainViewpointList(viewpoints);
        s_left = left;
        pass->Run(frame.Get());
        return !frame->IsDropped();
    };
    StarveEachAllocation(cull, [&](int, bool isWhole) {
        if (isWhole) { EXPECT_EQ(Scene::CountLines(*frame), Scene::lineCount); }
        frame = {};
        EXPECT_EQ(countWhole(), Scene::lineCount);
    });
}

TEST(ShortMemory, FramesAreDroppedAndTheNextOneShowsAll) { DropFramesOf(false); }
TEST(ShortMemory, FramesOfSeveralThreadsAreDropped) { DropFramesOf(true); }

TEST(ShortMemory, SurroundingsThatHaveChangedComeWithALaterFrame)
{
    ZelSupport support(400, 300, reinterpret_cast<void*>(-1));
    auto* const viewpoint = new Zel3DViewpoint; // goes with the support
    viewpoint->SetMainViewpoint(1);
    support.AddViewpoint(viewpoint, 1);
    const auto surroundings = ZelRef<ZelVisInfiniteEnvironment>::Take(ZelVisInfiniteEnvironment::Create("Summer"));
    support.SetInfiniteEnvironment(surroundings.Get());

    ZelRef<ZelFrameData> frame;
    const auto begin = [&](int) {
        frame = {};
        return ZelFailWhenMemoryIsShort(false, [&] {
            frame = ZelRef<ZelFrameData>::Take(new ZelFrameData);
            support.InitAlgoData(frame.Get());
            return true;
        });
    };
    const auto show = [&] {
        EXPECT_TRUE(begin(0) && frame->GetInfiniteEnvironment());
        float red, green, blue;
        support.GetBackgroundColor(&red, &green, &blue);
        return red + green + blue;
    };
    int hasSky = 1;
    const auto change = [&] { surroundings->SetOverloadBg(hasSky = !hasSky); };
    const float with = show();
    change();
    const float without = show();
    EXPECT_NE(with, without);
    change();
    StarveEachAllocation(begin, [&](int, bool) {
        EXPECT_EQ(show(), hasSky ? with : without);
        change();
    });
}

TEST(ShortMemory, MirrorsThatFoundNoMemoryComeWithALaterFrame)
{
    const float corners[] = {0, 0, 0, 1, 0, 0, 1, 1, 0}, up[] = {0, 0, 1};
    const int triangle[] = {0, 3, 6};
    const ZelOwned<Zel3DMirrorRep> mirror(
        new Zel3DMirrorRep(corners, 9, up, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr));
    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    viewpoint->AddRep(mirror.get());
    const ZelOwned<Zel3DMirroring> mirrors(Zel3DMirroring::Create(viewpoint.Get()));
    const auto find = [&](int) {
        mirrors->ForceInvalid();
        return ZelFailWhenMemoryIsShort(
            false, [&] { return mirrors->GenerateLetter()->Update(viewpoint.Get(), nullptr) == 1; });
    };
    StarveEachAllocation(find, [&](int, bool) {
        l_Zel3DMirroring* const next = mirrors->GenerateLetter();
        EXPECT_EQ(next->Update(viewpoint.Get(), nullptr), 1);
        EXPECT_TRUE(ZelRef<Zel3DViewpoint>::Take(next->CreateMirrorViewpoint(*viewpoint)));
    });
}

TEST(ShortMemory, CutsAreComputedWholeOrLater)
{
    const float line[] = {1, -900, 0, 1.5f, 0, 0, 1, 900, 0};
    const auto profile = ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, {0, 0, 1}, 1));
    profile->SetPolygon(3, line);
    ZelRef<l_ZelVisClippingSectionsFilter> filter;
    const auto count = [&] {
        const auto space = filter->GetKeptSpace();
        return space ? space->GetSurfaces().size() : 0;
    };
    const auto begin = [&] {
        filter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
        filter->AddClippingGeom(profile.Get());
    };
    begin();
    const size_t whole = count();
    EXPECT_GT(whole, 0);
    begin();
    StarveEachAllocation([&](int) { return ZelFailWhenMemoryIsShort(false, [&] { return count() == whole; }); },
                         [&](int, bool) {
                             EXPECT_EQ(count(), whole);
                             begin();
                         });
}

TEST(ShortMemory, ViewersAreBuiltWholeOrLeaveNothingBehind)
{
    const auto build = [](int) {
        try {
            return ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("viewer", 60, 60, 0)).Get() != nullptr;
        } catch (const std::bad_alloc&) {
        } catch (const ZelResourceError&) {
        }
        return false;
    };
    EXPECT_TRUE(build(0));
    StarveEachAllocation(build, [](int, bool) { EXPECT_EQ(ZelVizViewer::GetViewerClassList().Count(), 0); });
}

// Frames that are culled and then shown to the test.
class ShownFrames : public ZelSupportAlgoFactory {
public:
    static inline long shown = 0; // lines, by the last frame that got so far

    void CreateSupportAlgo(ZelSupport* support) override
    {
        struct Show : ZelPass {
            using ZelPass::ZelPass;
            void Execute(ZelFrameData* frame) override { shown = Scene::CountLines(*frame); }
        };
        const auto root = ZelRef<ZelPassContainerGeneral>::Take(new ZelPassContainerGeneral(support, "Main"));
        root->AddChildPass(new ZelPassCulling(support, "Culling"));
        root->AddChildPass(new Show(support, "Show"));
        root->ComputeIDs();
        support->SetNewPassContainer(ZelRef<ZelPassContainerGeneral>(root).Detach());
        support->SetUpdatePassAlgoFlag(0);
    }
};

void DropFramesOfAWindow(const char* withoutThreads)
{
    const EnvironmentVariable threads("ZelVisuNoThread", withoutThreads), several("MulProcModOn", "");
    ZelSupport::SetAlgoFactory(ZelRef<ShownFrames>::Take(new ShownFrames).Get());
    const Scene scene;
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(400, 300));
    window->AddViewpoint(scene.viewpoint.Get(), 0);
    window->UpdateAlgo();

    ZelVisualizationScheduler& scheduler = *ZelVisualizationScheduler::GetInstance();
    const auto draw = [&](int) {
        ShownFrames::shown = 0;
        window->SetUpdatePassAlgoFlag(1);
        scheduler.DrawRequest(window.Get());
        for (int turn = 0; turn < 4; ++turn) scheduler.DoDrawJob();
        return ShownFrames::shown == Scene::lineCount;
    };
    EXPECT_TRUE(draw(0));
    StarveEachAllocation(draw, [&](int, bool isWhole) {
        EXPECT_TRUE(isWhole || ShownFrames::shown == 0) << ShownFrames::shown;
        EXPECT_TRUE(draw(0));
    });
    window->RemoveViewpoint(scene.viewpoint.Get());
    ZelSupport::SetAlgoFactory(ZelRef<ZelSupportAlgoFactory>::Take(new ZelSupportAlgoFactory).Get());
}

TEST(ShortMemory, WindowsKeepTheirPicturesAndTheNextFrameIsWhole) { DropFramesOfAWindow("1"); }
TEST(ShortMemory, WindowsOfSeveralThreadsKeepTheirPictures) { DropFramesOfAWindow("0"); }

TEST(ShortMemory, ProgramsKeepTheirSceneTheirFileAndTheirWindow)
{
    constexpr int size = 60;
    const TemporaryFolder folder;
    const std::string path = folder / "scene";
    Desktop desktop;
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("viewer", size, size, 0));
    viewer->Create(desktop.area);
    auto* const scene = new Zel3DBagRep;
    scene->AddChild(*new Zel3DCuboidRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 3));
    viewer->AddRep(scene);
    viewer->Reframe();
    const auto draw = [&] {
        viewer->Draw();
        desktop.RunFor(0);
    };
    const auto show = [&] {
        draw();
        const auto picture = ZelRef<ZelPixelImage>::Take(viewer->GrabPixelImage());
        return std::string(reinterpret_cast<const char*>(picture->GetPixelsToRead()), size * size * 3);
    };
    const auto save = [&] { return ZelWriteWqs(scene, path.c_str()) == 0; };

    // A part is added, seen, picked, saved and read.
    Zel3DCylinderRep* part = nullptr;
    const auto work = [&](int) {
        bool isWhole = false;
        try {
            part = new Zel3DCylinderRep({0, 0, 0}, {1, 2, 3}, 1, nullptr);
            isWhole = scene->AddChild(*part) == S_OK;
        } catch (const std::bad_alloc&) {
        }
        draw();
        ZelPickPathList found;
        viewer->Pick(ZelPickSimple, size / 2, size / 2, 4, 4, found, nullptr, nullptr, 0, 0);
        const bool isSaved = save();
        const ZelWqsReadResult read = ZelReadWqsWithStatus(path.c_str());
        if (read.rep) read.rep->Destroy();
        return isWhole && found.GetPathCount() > 0 && isSaved && read.status == ZelWqsRead;
    };
    const auto takeBack = [&] {
        if (part) std::exchange(part, nullptr)->Destroy();
    };
    ASSERT_TRUE(save());
    const std::string without = ReadFile(path), picture = show();
    ASSERT_TRUE(work(0));
    const std::string with = ReadFile(path);
    EXPECT_FALSE(show() == picture);
    takeBack();
    EXPECT_TRUE(show() == picture);

    s_drawsPictures = true;
    StarveEachAllocation(work, [&](int, bool) {
        const std::string file = ReadFile(path);
        EXPECT_TRUE(file == with || file == without);
        takeBack();
        EXPECT_TRUE(show() == picture);
    });

    // Effects follow what is there.
    ZelSupport::SetAlgoFactory(ZelRef<AllEffects>::Take(new AllEffects).Get());
    ZelGraphicWindow& window = *viewer->GetSupport();
    viewer->SetInfiniteEnvironment("AdvancedShiny");
    Zel3DLightSourceRep sun(ZelDirectionalLight, ZelLightInScene, {}, {1, 1, -2}, 180);
    window.AddShadowingLight(&sun);
    window.SetShadowMode(ZelVisShadowMode(4));
    EXPECT_TRUE(work(0));
    int isHidden = 0;
    const auto change = [&](int) {
        part->SetShowMode(isHidden = !isHidden, 0);
        window.SetUpdatePassAlgoFlag(1); // effects begin anew
        return ZelRef<ZelPixelImage>::Take(viewer->GrabPixelImage()).Get() != nullptr;
    };
    const std::string expected[] = {show(), (change(0), show())};
    StarveEachAllocation(change, [&](int, bool) { EXPECT_TRUE(show() == expected[isHidden]); });
    window.RemoveShadowingLight(&sun);
    ZelSupport::SetAlgoFactory(ZelRef<ZelSupportAlgoFactory>::Take(new ZelSupportAlgoFactory).Get());
    s_drawsPictures = false;
    viewer->RemoveRep(scene);
    scene->Destroy();
}

TEST(ShortMemory, HighlightsThatAreBrokenOffLeaveNothingBehind)
{
    Desktop desktop;
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("viewer", 60, 60, 0));
    viewer->Create(desktop.area);
    const ZelOwned<Zel3DCuboidRep> box(new Zel3DCuboidRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 3));
    viewer->AddRep(box.get());
    viewer->Reframe();
    viewer->Draw();
    desktop.RunFor(0);
    ZelGraphicWindow& window = *viewer->GetSupport();
    window.SetNbJitteringSamples(4);
    ZelRepPath path(viewer->GetMain3DViewpoint());
    path.AddRep(box.get(), 0);
    const auto light = [&](int) {
        const ShortMemoryWatch watch;
        viewer->DrawElement(path);
        return !watch.HasSeenAny();
    };
    EXPECT_TRUE(light(0));
    s_drawsPictures = true;
    StarveEachAllocation(light, [&](int, bool) {
        EXPECT_EQ(window.GetNbJitteringSamples(), 4);
        EXPECT_FALSE(window.IsDrawingRepPath() || window.IsFrontBuffer());
    });
    s_drawsPictures = false;
    viewer->RemoveRep(box.get());
}

TEST(ShortMemory, DrawingsThatAreBrokenOffSpoilNoLaterOnes)
{
    constexpr int size = 60;
    Desktop desktop;
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("viewer", size, size, 0));
    viewer->Create(desktop.area);
    viewer->SetInfiniteEnvironment("Summer");
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {-0.5f, 0.7f, -0.75f}, {0, 0, 1});

    // Beside all outlines, within one and within two; and a ruler that reaches below the ground.
    Zel3DBagRep* scene = nullptr;
    const auto begin = [&] {
        scene = new Zel3DBagRep;
        Zel3DBagRep* bag = scene;
        for (const float place : {0.0f, 3.0f, 6.0f}) {
            const float centre[] = {place, 0};
            bag->AddChild(*new Zel3DCuboidRep({place, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 2));
            auto* const inside = new Zel3DFilterBagRep;
            inside->AddFilter(
                ZelRef<ZelVisFilter>::Take(ZelVisCircularScissorFilter::Create(centre, 9, {}, {1, 0, 0}, {0, 1, 0}, {}))
                    .Get());
            bag->AddChild(*inside);
            bag = inside;
        }
        scene->AddChild(*new Zel3DScalePlaneRep(0.5f, 100, 50, 10, 5));
        viewer->AddRep(scene);
    };
    const auto draw = [&] {
        viewer->Draw();
        desktop.RunFor(0);
        return ZelRef<ZelPixelImage>::Take(viewer->GrabPixelImage()); // draws what is still to be drawn
    };
    const auto show = [&] {
        const auto picture = draw();
        return std::string(reinterpret_cast<const char*>(picture->GetPixelsToRead()), size * size * 3);
    };
    begin();
    viewer->Reframe();
    const std::string picture = (show(), show());
    s_drawsPictures = true;
    StarveEachAllocation([&](int) { return bool(draw()); },
                         [&](int, bool) {
                             EXPECT_TRUE(show() == picture);
                             viewer->RemoveRep(scene);
                             scene->Destroy();
                             begin();
                         });
    s_drawsPictures = false;
    viewer->RemoveRep(scene);
    scene->Destroy();
}
}
