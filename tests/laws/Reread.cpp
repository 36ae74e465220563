// A scene that is written and read again is the same.
#include "kernel/filters/ZelVisFilter.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/render/ZelBoundingBoxes.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "kernel/streaming/ZelXMLScenes.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"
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
        if (!ZelLoadRepStreams() || ZelStreamRep(rep, to, ZelMakeWqsSetting(nullptr, &everything)) < 0) return nullptr;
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
    _ZelVizXMLSetOfOptions hiddenToo{};
    hiddenToo.saveNoShowSpace = 1;
    options.SetStreamingOptions(hiddenToo, ZelVizXMLStreamOptions::NoShowSpace | ZelVizXMLStreamOptions::FacesGroup |
                                               ZelVizXMLStreamOptions::EdgesToLines); // edges stay edges
    if (road == XML
            ? ZelWriteXML(rep, name.c_str(), options) < 0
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

// XML holds solids and lights, in bags: anything else would be missing in its picture.
void HideOthers(ZelRep& rep)
{
    const list<ZelRep>* const children = rep.GetChildren();
    for (int i = 0; children && i < children->Count(); ++i) HideOthers(*(*children)[i]);
    if (!children && !rep.IsAKindOf(ZelSurfacicRep::MetaObject()) && !rep.IsAKindOf(Zel3DLightSourceRep::MetaObject()))
        rep.SetFiltered(1); // also in a view of what is hidden
}

// With a filter around all that was read.
Picture DrawBelow(ZelVisFilter* filter, Stage& stage)
{
    if (!filter) return stage.Draw();
    auto& viewpoint = static_cast<Zel3DViewpoint&>(stage.GetViewpoint());
    auto& root = static_cast<Zel3DRep&>(stage.GetRoot());
    auto* const bag = new Zel3DFilterBagRep;
    bag->AddFilter(filter);
    bag->AddChild(root);
    viewpoint.RemoveRep(&root);
    viewpoint.AddRep(bag);
    const Picture picture = stage.Draw();
    viewpoint.RemoveRep(bag);
    viewpoint.AddRep(&root);
    bag->RemoveChild(root);
    bag->Destroy();
    return picture;
}

std::string TellPicksAndBox(Stage& stage)
{
    std::string text;
    for (int i = 0; i < 40; ++i) {
        ZelPickPathList found;
        stage.Pick(float(i * 37 % Stage::Width) + 0.5f, float(i * 23 % Stage::Height) + 0.5f, 1.5f, found);
        const ZelPickPath* const first = found.GetPickPathList()[0];
        if (first) text += (*first)[first->Size() - 1]->IsA() + std::to_string(first->GetCurrentSubElement()) + ' ';
    }
    ZelMathPointf min, max;
    ComputeBoundingBoxFromRep(stage.GetSupport(), stage.GetRoot(), min, max);
    for (const float value : {min.x, min.y, min.z, max.x, max.y, max.z}) text += std::to_string(value) + ' ';
    return text;
}
}

static Found HoldReread(Scene& scene, Desktop&)
{
    const int road = scene.isDrawing ? SingleRep : int(scene.seed) % RoadCount; // drawings aren't for files
    scene.changes = 0;
    scene.RemoveParts("Zel3DBagRepWithToleranceScale Zel3DFilterBagRepWithToleranceScale"); // refused
    scene.RemoveLooks(OnlyWires | Twice);                                                   // files don't tell
    scene.RemoveWild("Zel3DCustomRep"); // arrows have no offset in files
    scene.viewMode &= 0x800B;           // the last pixels of outlines follow the order of leaves
    if (road == XML) {
        scene.RemoveLooks(Lowlit | Highlighted | OwnColor | Cut | Wild);
        std::erase_if(scene.parts, [](const Part& part) { return !IsBag(part) && part.name != "assembly"; });
    }
    const std::unique_ptr<Stage> stage = Stage::Make(scene);
    if (road == XML) HideOthers(stage->GetRoot());
    Comparison comparison{stage->Draw()};
    const std::string told = TellPicksAndBox(*stage);
    const Changed layers(scene, *stage, stage->GetSupport());
    std::mt19937 random(scene.seed);
    ZelRef<ZelVisFilter> filter;
    if (!scene.isDrawing)
        filter = ZelRef<ZelVisFilter>::Take(MakeFilter(FilterKind(scene.seed / RoadCount % FilterCount), Anywhere,
                                                       static_cast<Space&>(*stage), random));
    Comparison below{DrawBelow(filter.Get(), *stage)};
    std::string files[4]; // each reading turns the leaves of bags round, since the setting for culling threads is on
    for (int round = 0; round < 4; ++round) {
        const auto say = [&](const char* what) { return Breach{std::string(roads[road]) + ": " + what}; };
        ZelRep* const copy = Carry(road, stage->GetRoot(), files[round]);
        if (!copy) return say("refused");
        stage->Replace(*copy);
        comparison.With(say("another picture").how, stage->Draw());
        below.With(say("another picture below a filter").how, DrawBelow(filter.Get(), *stage));
        for (const Found& breach : {comparison.breach, below.breach})
            if (breach) return breach;
        if (road != XML && TellPicksAndBox(*stage) != told) return say("other picks or another box");
        // The first file may say more than is kept, such as exact normals.
        if (round == 3 && files[3] != files[1]) return say("another file");
    }
    return {};
}

static const Law law("reread", Scenes, HoldReread);
