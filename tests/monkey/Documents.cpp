// Scenes that are saved and opened again, also from damaged files, and pictures that leave the windows.
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/streaming/ZelUVRFiles.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "kernel/streaming/ZelXMLScenes.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "tests/monkey/Operations.h"
#include "tests/monkey/Scene.h"
#include "tests/monkey/Views.h"
#include "tests/support/TemporaryFolder.h"

#include <cstdlib>

namespace {
// Puts what was read into the scene.
void Open(ZelRep* rep)
{
    Zel3DBagRep* const bag = bags.Any();
    if (!rep) return;
    if (!bag || !rep->IsA3DRep() || reps.all.size() > 500) return rep->Destroy();
    bag->AddChild(*rep);
    Adopt(*rep);
    ++counts.opened;
}

void Damage(char* block, int size)
{
    for (int i = 0, n = 1 + OneOf(5); i < n && size > 0; ++i) block[OneOf(size)] = char(OneOf(256));
}

void SaveInMemory(ZelRep& rep)
{
    char* block = nullptr;
    int size = 0;
    if (ZelWriteWqs(&rep, block, size, ZelSettingWqs(unsigned(OneOf(128)))) == 0) {
        if (Maybe(30)) Damage(block, size);
        Open(ZelReadWqs(block, size));
    }
    std::free(block);
}

void SaveExactly(ZelRep& rep)
{
    ZelVizUVRStreamOptions options(ZelUVRTessellated);
    char* block = nullptr;
    unsigned int size = 0;
    if (ZelWriteUVR(rep, block, size, options) >= 0) {
        if (Maybe(30)) Damage(block, int(size));
        ZelRep* read = nullptr;
        ZelReadUVR(block, size, options, read);
        Open(read);
    }
    std::free(block);
}

void SaveAsText(ZelRep& rep, const std::string& file)
{
    ZelVizXMLStreamOptions options(ZelXMLQubex);
    if (ZelWriteXML(rep, file.c_str(), options) < 0) return;
    ZelRep* read = nullptr;
    ZelReadXML(file.c_str(), options, read);
    Open(read);
}

void SaveInFile(ZelRep& rep, const std::string& file)
{
    const auto mode = Maybe(50) ? ZelWqsDirect : ZelWqsMemory;
    if (ZelWriteWqs(&rep, file.c_str(), ZelSettingWqs(unsigned(OneOf(128))), nullptr, mode) == 0)
        Open(ZelReadWqs(file.c_str(), ZelSettingWqs(), Maybe(50) ? ZelWqsDirect : ZelWqsMemory));
}

void TakePicture(ZelGraphicWindow& window, const std::string& file)
{
    const auto picture =
        ZelRef<ZelPixelImage>::Take(new ZelPixelImage(1 + OneOf(200), 1 + OneOf(200), ZelPixelImageRGBA));
    const auto support = ZelRef<ZelSupport>::Take(createSupport(&window, picture.Get()));
    if (!support) return;
    support->Draw();
    static const char* const formats[] = {"PNG", "TIFF", "BMP", "TGA", "JPEG"};
    picture->WriteToFile(formats[OneOf(5)], file.c_str());
    ZelRef<ZelPixelImage>::Take(ZelPixelImage::CreateFromFile(file.c_str(), ZelReadOnlyState(OneOf(2))));
}
}

std::vector<Operation> MakeDocumentOperations()
{
    static const TemporaryFolder folder;
    return {
        {"save", 4,
         [] {
             Zel3DRep* const rep = Maybe(50) ? bags.Any() : reps.Any();
             constexpr int large = 60; // scenes would double with each copy
             if (!rep || CountReps(*rep, large) == large) return;
             const std::string file = folder / ("scene" + std::to_string(OneOf(3)));
             switch (OneOf(4)) {
             case 0: SaveInMemory(*rep); break;
             case 1: SaveExactly(*rep); break;
             case 2: SaveAsText(*rep, file + ".xml"); break;
             case 3: SaveInFile(*rep, file); break;
             }
         }},
        {"picture", 2, [] { WITH_VIEW TakePicture(w, folder / "picture"); }},
    };
}
