// A scene that is written and read again is the same.
#include "kernel/render/ZelBoundingBoxes.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "kernel/streaming/ZelXMLScenes.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/laws/World.h"
#include "tests/support/TemporaryFolder.h"

#include <fstream>

namespace {
constexpr ZelSettingWqs everything(0x6F); // also what is hidden, and lines
enum Road { SingleRep, Block, File, DirectFile, OlderVersion, LightScene, XML, RoadCount };
const char* const roads[] = {"single rep", "block", "file", "direct file", "older version", "light scene", "XML"};

// Null when the road can't take the scene.
ZelRep* Carry(int road, ZelRep& rep, std::string& bytes)
{
    static const TemporaryFolder folder;
    const std::string name = folder / "scene";
    ZelRep* read = nullptr;
    if (road == SingleRep) {
        ZelStreamer to;
        if (!ZelLoadRepStreams() || ZelStreamRep(rep, to, ZelMakeWqsSetting(nullptr, &everything)) != S_OK)
            return nullptr;
        bytes.assign(to.GetBuffer(), size_t(to.GetSize()));
        ZelStreamer from(bytes.data(), int(bytes.size()));
        return ZelUnStreamRep(from);
    }
    if (char* block = nullptr; road == Block) {
        int size = 0;
        if (ZelWriteWqs(&rep, block, size, everything)) return nullptr;
        bytes.assign(std::unique_ptr<char, decltype(&std::free)>(block, std::free).get(), size_t(size));
        return ZelReadWqs(bytes.data(), size);
    }
    const ZelVizWQSAccessMode mode = road == DirectFile ? ZelWqsDirect : ZelWqsMemory;
    ZelVizXMLStreamOptions options(ZelXMLQubex);
    if (road == XML
            ? ZelWriteXML(rep, name.c_str(), options) != S_OK
            : ZelWriteTargetReleaseWqs(&rep, name.c_str(), everything, nullptr,
                                       road == OlderVersion ? 1101820 : unsigned(ZelWqsCurrentVersion), mode) != 0)
        return nullptr;
    std::ifstream file(name, std::ios::binary);
    bytes.assign(std::istreambuf_iterator<char>(file), {});
    if (road == XML) return ZelReadXML(name.c_str(), options, read), read;
    ZelSetLightSceneGraph(road == LightScene);
    read = ZelReadWqsWithStatus(name.c_str(), everything, mode).rep;
    ZelSetLightSceneGraph(0);
    return read;
}

std::string TellPicksAndBox(World& world)
{
    std::string text;
    for (int i = 0; i < 40; ++i) {
        ZelPickPathList found;
        world.Pick(float(i * 37 % World::Width) + 0.5f, float(i * 23 % World::Height) + 0.5f, 1.5f, found);
        const ZelPickPath* const first = found.GetPickPathList()[0];
        if (first) text += (*first)[first->Size() - 1]->IsA() + At(first->GetCurrentSubElement(), i);
    }
    ZelMathPointf min, max;
    ComputeBoundingBoxFromRep(*world.support, *world.root, min, max);
    for (const float value : {min.x, min.y, min.z, max.x, max.y, max.z}) text += std::to_string(value) + ' ';
    return text;
}
}

static Found HoldReread(const Plan& plan)
{
    World world(plan, false);
    if (IsKnown("voxels change after the first frame")) world.Draw();
    const Picture before = world.Draw();
    const std::string told = TellPicksAndBox(world);
    const int road = plan.isDrawing ? SingleRep : int(plan.seed) % RoadCount; // drawings aren't for files
    std::string former, bytes;
    for (int round = 0; round < 3; ++round, former = bytes) {
        const auto say = [&](const char* what) { return Breach{std::string(roads[road]) + ": " + what}; };
        ZelRep* const copy = Carry(road, *world.root, bytes);
        if (!copy && road == XML) return {}; // it can't hold all scenes
        if (!copy) return say("refused");
        world.Replace(copy);
        const Picture after = world.Draw();
        int different = 0;
        for (size_t i = 0; i < before.pixels.size(); ++i) different += before.pixels[i] != after.pixels[i];
        if (different > 2)
            return Breach{say("another picture").how, std::to_string(different) + " pixels", before, after};
        if (road != XML && TellPicksAndBox(world) != told) return say("other picks or another box");
        // The first file may say more than is kept, such as exact normals.
        if (round == 2 && bytes != former) return say("another file");
    }
    return {};
}

static const Law law("reread", HoldReread,
                     {
                         "voxels change after the first frame",
                     });
