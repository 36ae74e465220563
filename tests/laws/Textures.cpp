// A picture on a part looks the same whenever the part was given it, whatever it had before, and when it comes from a
// file.
#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelDrawRender.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelLightSolids.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelMaterialNotification.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/settings/ZelWQSSettings.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"
#include "tests/support/TemporaryFolder.h"

#include <array>

namespace {
class Slant : public ZelMappingOperator { // across parts of any size
public:
    using ZelMappingOperator::ComputeTextureCoordinates;
    void ComputeTextureCoordinates(const float* vertices, const int count, const float*, const int, const float*,
                                   const int, float* coordinates) const override
    {
        for (int i = 0; i < count; ++i, vertices += 3, coordinates += 3) {
            coordinates[0] = scale * (vertices[0] + 0.3f * vertices[2]);
            coordinates[1] = scale * (vertices[1] - 0.4f * vertices[2]);
            coordinates[2] = 0;
        }
    }
    float scale = 0.5f;
};

ZelTexturePixelImage* MakeImage(int shade)
{
    auto* const image = new ZelTexturePixelImage(8, 8, ZelPixelImageRGB);
    unsigned char* byte = image->GetPixelsToModify();
    for (int i = 0; i < 64; ++i)
        for (const int value : {i % 8 < 4 ? 250 : 40, i < 32 ? 230 : 60, shade}) *byte++ = uint8_t(value);
    return image;
}

// Some by planes, the others by an operator, which may come later than the image or the other way round.
struct Materials {
    std::array<ZelGraphicMaterial*, 5> all;
    Materials()
    {
        for (size_t i = 0; i < all.size(); ++i) {
            all[i] = new ZelGraphicMaterial;
            all[i]->AddReference();
            all[i]->SetTextureFilter(ZelTextureNearest, ZelTextureNearest);
            for (const auto component : {ZelTextureS, ZelTextureT})
                all[i]->SetTextureWrapping(component, ZelTextureRepeat);
            if (i > 0) all[i]->SetMappingOperator(MakeOperator(i));
            if (i == 0) all[i]->SetMappingFunction(ZelMappingPlanar);
            if (i != 4) all[i]->SetTextureImage(MakeImage(int(i) * 60));
        }
    }
    ~Materials()
    {
        for (ZelGraphicMaterial* material : all) {
            material->SubReference();
            material->Destroy();
        }
    }
    static ZelMappingOperator* MakeOperator(size_t i) { return i % 2 ? new Slant : new ZelMappingOperator; }
};

void Change(Space& stage, Materials& materials, std::mt19937& random)
{
    const size_t which = random() % stage.reps.size(), chosen = random() % materials.all.size();
    ZelGraphicMaterial* const material = materials.all[chosen];
    Zel3DRep* const given[] = {stage.reps[which], stage.reps[which], stage.places[which], stage.root};
    Zel3DRep& rep = *given[random() % 4];
    Zel3DFilterBagRep& place = *stage.places[which];
    const auto number = random();
    switch (random() % 9) {
    case 0:
    case 1:
    case 2:
        rep.SetGraphicMaterial(material);
        rep.SetMaterialInheritance(1 + int(number % 2));
        break;
    case 3: rep.SetGraphicMaterial(nullptr); break;
    case 4: rep.SetMaterialInheritance(int(number % 3)); break;
    case 5: stage.GetSupport().SetGraphicMaterial(number % 4 ? material : nullptr); break;
    case 6:
        if (chosen > 0) material->SetMappingOperator(Materials::MakeOperator(number));
        break;
    case 7:
        material->SetTextureImage(number % 4 ? MakeImage(int(number % 256)) : nullptr);
        if (auto* const slant = dynamic_cast<Slant*>(material->GetMappingOperator())) {
            slant->scale = 0.2f + float(number % 10) / 10;
            slant->SendMaterialNotification(ZelMaterialChanged);
        }
        break;
    case 8: { // elsewhere, but not into itself
        ZelRep& former = *place.GetRepParents(0);
        former.RemoveChild(place);
        if (stage.places[number % stage.places.size()]->AddChild(place) != S_OK) former.AddChild(place);
        break;
    }
    }
}

// Highlights lead past the materials of bags.
void DrawWithHighlight(Space& stage, ZelRep& part)
{
    std::vector<ZelRep*> reps{&part};
    while (reps.back() != stage.root) reps.push_back(reps.back()->GetRepParents(0));
    ZelRepPath path;
    for (auto rep = reps.rbegin(); rep != reps.rend(); ++rep) path.AddRep(*rep, 0);
    stage.DrawHighlighted(path);
}

void ChangeOften(Space& stage, Materials& materials, unsigned seed, unsigned frames) // a bit for each that follows one
{
    std::mt19937 random(seed);
    for (int i = 0; i < 12; ++i) {
        if (frames >> i & 1) DrawWithHighlight(stage, *stage.reps[size_t(i) % stage.reps.size()]);
        Change(stage, materials, random);
    }
}

Picture Draw(const Scene& scene, unsigned frames)
{
    Materials materials;
    Space stage(scene);
    ChangeOften(stage, materials, scene.seed, frames);
    const Picture picture = stage.Draw();
    stage.GetSupport().ResetGraphicMaterial();
    return picture;
}

Picture DrawAsWindow(ZelSupport& support) // which leaves light scenes as they are
{
    const std::unique_ptr<ZelCullingRender> culling(support.CreateCullingRender());
    culling->SetContentLevel(-1);
    support.DrawWithRender(*culling, support.GetViewpoints());
    support.Clear();
    const std::unique_ptr<ZelDrawRender> drawing(support.CreateDrawingRender());
    support.DrawWithRender(*drawing, support.GetViewpoints());
    support.GetViewpoints()[0]->ResetFilledDisplayLists();
    return Grab(support);
}

bool HasGlass(ZelRep& rep)
{
    if (const auto* solid = dynamic_cast<ZelSurfacicRep*>(&rep)) return solid->GeomFaceAttribut(0)->IsTransparent();
    const auto* const levels = dynamic_cast<const Zel3DLodRep*>(&rep);
    for (int i = 0; levels && i < levels->GetNumberOfLods(); ++i)
        if (HasGlass(*levels->GetLod(i))) return true;
    const list<ZelRep>* const children = rep.GetChildren();
    for (int i = 0; children && i < children->Count(); ++i)
        if (HasGlass(*(*children)[i])) return true;
    return false;
}

// Solids that are glass, and one that has two faces in one place: light scenes draw faces in another order.
bool DependsOnOrder(const Part& part)
{
    if (!IsWild(part)) return part.name == "ZelSurfacicRep";
    const ZelOwned<ZelRep> rep(MakeRep(part));
    return HasGlass(*rep);
}

void Prepare(Scene& scene)
{
    scene.changes = 0;
    scene.settings &= ~WithShadows; // which need a second frame
    scene.viewMode |= ZelViewMaterials;
    scene.RemoveLooks(Twice | WithMaterial); // a part has coordinates for one place
}
}

static Found HoldTextures(Scene& scene, Desktop&)
{
    Prepare(scene);
    if (scene.parts.empty()) return {};
    Comparison comparison{Draw(scene, 0)};
    comparison.With("shown before the last change", Draw(scene, 1 << 11));
    comparison.With("shown before each change", Draw(scene, 0xFFF));
    comparison.With("shown now and then", Draw(scene, Values(scene.seed, 60).OneOf(0x1000)));
    return comparison.breach;
}

static Found HoldSavedTextures(Scene& scene, Desktop&)
{
    Prepare(scene);
    scene.RemoveParts("Zel3DBagRepWithToleranceScale Zel3DFilterBagRepWithToleranceScale"); // refused
    scene.RemoveLooks(OnlyWires);                                                           // files don't tell
    scene.RemoveWild("Zel3DCustomRep"); // arrows have no offset in files
    std::erase_if(scene.parts, DependsOnOrder);
    if (scene.HasLook(Transparent | GlassFromAbove)) scene.RemoveParts("assembly"); // the same
    scene.viewMode = ZelViewFaces | ZelViewMaterials;                               // some lines end with their frame
    if (scene.parts.empty()) return {};
    static const TemporaryFolder folder;
    const std::string name = folder / "textures";
    constexpr ZelSettingWqs everything(0x6F);
    Materials materials;
    Space stage(scene);
    ChangeOften(stage, materials, scene.seed, Values(scene.seed, 61).OneOf(2) * 0x555);
    stage.GetSupport().ResetGraphicMaterial(); // which isn't of the scene
    if (ZelWriteWqs(stage.root, name.c_str(), everything) != 0) return Breach{"refused"};
    const auto draw = [&] { return DrawAsWindow(stage.GetSupport()); };
    Comparison comparison{draw()};
    const bool isLight = scene.seed % 2;
    ZelSetLightSceneGraph(isLight);
    ZelRep* const copy = ZelReadWqsWithStatus(name.c_str(), everything, ZelWqsMemory).rep;
    ZelSetLightSceneGraph(0);
    if (!copy) return Breach{"unreadable"};
    stage.Replace(*copy);
    comparison.With(isLight ? "from a light scene" : "from a file", draw());
    if (comparison.breach) return comparison.breach;

    auto& root = static_cast<Zel3DRep&>(*copy);
    root.SetGraphicMaterial(materials.all[1]);
    root.SetMaterialInheritance(2);
    Comparison given{draw()};
    ZelBringInSolids(root);
    given.With("in solids that come later", draw());
    return given.breach;
}

static const Law law("textures", Spaces, HoldTextures);
static const Law saved("saved textures", Spaces, HoldSavedTextures);
