// Scenes as XML documents.
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/streaming/ZelXMLScenes.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "platform/xml/ZelLightXml.h"
#include "tests/plugins/repstreams/SampleReps.h"
#include "tests/support/TemporaryFolder.h"

#include <filesystem>
#include <fstream>
#include <random>
#include <regex>
#include <sys/stat.h>

#include <gtest/gtest.h>

namespace {
// Edges keep their faces.
ZelVizXMLStreamOptions ExactOptions()
{
    ZelVizXMLStreamOptions options(ZelXMLQubex);
    _ZelVizXMLSetOfOptions exact{};
    options.SetStreamingOptions(exact, options.FacesGroup | options.EdgesToLines);
    return options;
}

class XmlScenes : public testing::Test {
protected:
    ZelRep* Read(HRESULT* result = nullptr)
    {
        ZelRep* rep = nullptr;
        const HRESULT answer = ZelReadXML(name.c_str(), options, rep);
        if (result) *result = answer;
        return rep;
    }
    std::string ReadFile() const
    {
        std::ifstream file(name);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // A solid, moved, and a light.
    static Zel3DBagRep* MakeScene(ZelRep* solid)
    {
        auto *scene = new Zel3DBagRep, *place = new Zel3DBagRep;
        const ZelMathVectorf aside(10, 0, 0);
        place->SetMatrix(Zel4x4Matrix(aside));
        place->AddChild(*solid);
        scene->AddChild(*place);
        scene->AddChild(*new Zel3DLightSourceRep(ZelSpotLight, {}, {1, 2, 3}, {0, 0, -1}, 30));
        return scene;
    }

    const TemporaryFolder folder;
    const std::string name = folder / "scene.xml";
    ZelVizXMLStreamOptions options = ExactOptions();
};

TEST_F(XmlScenes, EveryClassThatXmlKnowsComesBackEqual)
{
    int known = 0;
    for (const SampleRep& sample : GetSampleReps()) {
        SCOPED_TRACE(sample.className);
        ZelRep* written = sample.make();
        const std::string_view kind = written->IsA();
        const bool isKnown = kind == "ZelSurfacicRep" || kind == "Zel3DLightSourceRep";
        const HRESULT result = isKnown ? ZelWriteXML(*written, name.c_str(), options) : E_FAIL;
        EXPECT_EQ(result >= 0, isKnown);
        if (result >= 0) {
            ++known;
            ZelRep* read = Read();
            ASSERT_TRUE(read);
            // Edges go without their curves' parameters.
            EXPECT_EQ(GetDrawing(*read), std::regex_replace(GetDrawing(*written), std::regex("WithCrvParams"), ""));
            read->Destroy();
        }
        written->Destroy();
    }
    EXPECT_EQ(known, 4);
}

TEST_F(XmlScenes, GeometryLiesWhereTheSceneShowsIt)
{
    Zel3DBagRep* scene = MakeScene(MakeSampleSolid(false));
    ASSERT_GE(ZelWriteXML(*scene, name.c_str(), options), 0);
    ZelRep* read = Read();
    ASSERT_TRUE(read);
    auto* place = (*read->GetChildren())[0];
    auto* solid = static_cast<ZelSurfacicRep*>((*place->GetChildren())[0]);
    EXPECT_EQ(solid->GeomFace(0)->GetVertexBuffer()->GetVertices()[3], 12); // 2 in the solid
    ASSERT_TRUE(solid->GetGraphicMaterial());
    float red = 0, green = 0, blue = 1;
    solid->GetGraphicMaterial()->GetColor(ZelColorDiffuse, red, green, blue);
    EXPECT_EQ(green, 0.5f);
    ZelMathPointf position;
    ZelMathDirectionf direction;
    static_cast<Zel3DLightSourceRep*>((*read->GetChildren())[1])->GetLocationParameters(position, direction);
    EXPECT_EQ(position, ZelMathPointf(1, 2, 3));
    read->Destroy();

    // What is hidden goes along on demand.
    (*scene->GetChildren())[0]->SetShowMode(1, 0);
    for (const unsigned char wantsHidden : {0, 1}) {
        _ZelVizXMLSetOfOptions space{};
        space.saveNoShowSpace = wantsHidden;
        options.SetStreamingOptions(space, options.NoShowSpace);
        ASSERT_GE(ZelWriteXML(*scene, name.c_str(), options), 0);
        read = Read();
        ASSERT_TRUE(read);
        EXPECT_EQ(read->GetChildren()->Count(), 1 + wantsHidden);
        EXPECT_EQ((*read->GetChildren())[0]->IsHidden(), wantsHidden);
        read->Destroy();
    }
    (*scene->GetChildren())[0]->SetShowMode(0, 0);

    // What XML has no form for is told, and a refused save leaves the file.
    scene->AddChild(*new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3)));
    EXPECT_EQ(ZelWriteXML(*scene, name.c_str(), options), S_FALSE);
    const std::string former = ReadFile();
    Zel3DLineRep line;
    EXPECT_LT(ZelWriteXML(line, name.c_str(), options), 0);
    EXPECT_EQ(ReadFile(), former);
    EXPECT_LT(ZelWriteXML(*scene, (folder / "missing/scene.xml").c_str(), options), 0);

    // The same for readers of pictures.
    ZelVizXMLStreamOptions xaml(ZelXMLXAML);
    EXPECT_GE(ZelWriteXML(*scene, name.c_str(), xaml), 0);
    const std::string picture = ReadFile();
    for (const char* part : {"<XAMLRepresentation>", "FieldOfView=\"45\"", "Positions=\"10 0 0,12 0 0,12 4 0,"})
        EXPECT_NE(picture.find(part), picture.npos) << part;
    scene->Destroy();
}

// Documents have no matrices: a part is written as its assembly shows it.
TEST_F(XmlScenes, StretchedAndMirroredPartsKeepTheirOutside)
{
    auto* const cube = new ZelSurfacicRep;
    for (int side = 0; side < 6; ++side) { // as triangles, as a strip, as a fan
        const int axis = side % 3, sign = side < 3 ? 1 : -1;
        float corners[12], normals[12] = {};
        for (int i = 0; i < 4; ++i) {
            corners[3 * i + axis] = float(sign);
            corners[3 * i + (axis + 1) % 3] = i == 1 || i == 2 ? 1 : -1;
            corners[3 * i + (axis + 2) % 3] = float(i < 2 ? -sign : sign);
            normals[3 * i + axis] = float(sign);
        }
        const int triangles[] = {0, 3, 6, 0, 6, 9}, strip[] = {3, 6, 0, 9}, fan[] = {0, 3, 6, 9}, four = 4;
        cube->AddGeomFace(new Zel3DFaceGP(corners, 12, normals, 12, triangles, axis == 0 ? 2 : 0, strip, axis == 1,
                                          &four, fan, axis == 2, &four, nullptr, 0, ZelCopyVertices | ZelCopyNormals,
                                          nullptr),
                          new ZelGraphicAttributeSet);
    }
    const ZelOwned<Zel3DBagRep> place(new Zel3DBagRep);
    place->AddChild(*cube);
    const struct {
        const char* name;
        ZelMathVectorf u, v, w;
    } cases[] = {{"as it is", {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                 {"stretched and slanted", {5, 0, 0}, {3, 1, 0}, {0, 0, 0.1f}},
                 {"mirrored", {-1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                 {"all at once", {0, 4, 1}, {0.5f, 0, 0}, {0, 1, 2}}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        place->SetMatrix(Zel4x4Matrix(each.u, each.v, each.w, {0, 0, 0}));
        ASSERT_EQ(ZelWriteXML(*place, name.c_str(), options), S_OK);
        const ZelOwned<ZelRep> read(Read());
        auto& solid = static_cast<ZelSurfacicRep&>(*(*read->GetChildren())[0]);
        ASSERT_EQ(solid.GeomNumberOfFaces(), 6);
        for (int i = 0; i < 6; ++i) {
            ZelVizVertexBuffer& buffer = *solid.GeomFace(i)->GetVertexBuffer();
            const auto at = [](const float* values, unsigned int offset) {
                return ZelMathVectorf(values[offset], values[offset + 1], values[offset + 2]);
            };
            int count = 0;
            solid.GeomFace(i)->GetVizFace()->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
                const ZelMathVectorf corner = at(buffer.GetVertices(), a);
                ZelMathVectorf outside =
                    (at(buffer.GetVertices(), b) - corner) ^ (at(buffer.GetVertices(), c) - corner);
                outside = outside * (1 / outside.Norm());
                EXPECT_GT(outside * corner, 0) << i;
                EXPECT_NEAR(outside * at(buffer.GetNormals(), a), 1, 1e-5) << i;
                ++count;
            });
            EXPECT_EQ(count, 2);
        }

        ZelVizXMLStreamOptions xaml(ZelXMLXAML);
        ASSERT_EQ(ZelWriteXML(*place, name.c_str(), xaml), S_OK);
        const std::string text = ReadFile();
        const std::regex mesh("Positions=\"([^ ]+) ([^ ]+) ([^,]+),([^ ]+) ([^ ]+) ([^,]+),([^ ]+) ([^ ]+) ([^,]+),");
        int meshes = 0;
        for (std::sregex_iterator found(text.begin(), text.end(), mesh), end; found != end; ++found, ++meshes) {
            ZelMathVectorf corners[3];
            for (size_t i = 0; i < 9; ++i) corners[i / 3].Data()[i % 3] = std::stof((*found)[i + 1]);
            EXPECT_GT(((corners[1] - corners[0]) ^ (corners[2] - corners[0])) * corners[0], 0) << (*found)[0];
        }
        EXPECT_EQ(meshes, 6);
    }
}

TEST_F(XmlScenes, BracketsThatNobodyOpenedForceNothingOnLaterParts)
{
    auto *scene = new Zel3DBagRep, *first = new Zel3DBagRep;
    scene->AddChild(*first);
    scene->AddChild(*MakeSampleSolid(false));
    first->SetColorRGBA(12, 34, 56, 255);
    ASSERT_GE(ZelWriteXML(*scene, name.c_str(), options), 0);
    const std::string expected = ReadFile();
    first->SetInheritanceMode(ZelEndColor | ZelEndLineType);
    ASSERT_GE(ZelWriteXML(*scene, name.c_str(), options), 0);
    EXPECT_EQ(ReadFile(), expected);
    scene->Destroy();
}

TEST_F(XmlScenes, PartsAreAsTransparentAsTheSceneShowsThem)
{
    struct Look {
        unsigned int alpha, isGlass, passedOn;
    };
    constexpr Look plain{255, 0, 0}, colored{255, 0, ZelInheritColor}, glass{90, 1, ZelInheritTransparency},
        solid{255, 0, ZelInheritTransparency}, formerGlass{90, 0, ZelInheritTransparency},
        coloredGlass{90, 1, ZelInheritColor | ZelInheritTransparency};
    const struct {
        Look assembly, part;
        unsigned int alpha;
    } cases[] = {{glass, plain, 90},   {glass, colored, 90}, {coloredGlass, colored, 90},
                 {colored, glass, 90}, {solid, glass, 255},  {formerGlass, plain, 255}};
    for (const auto& each : cases) {
        const auto& [assembly, part, alpha] = each;
        SCOPED_TRACE(&each - cases);
        auto *const outer = new Zel3DBagRep, *const inner = new Zel3DBagRep;
        const std::pair<Zel3DBagRep*, Look> bags[] = {{outer, assembly}, {inner, part}};
        for (const auto& [bag, look] : bags) {
            bag->SetColorRGBA(200, 30, 30, look.alpha);
            bag->SetTransparentMode(look.isGlass);
            bag->SetInheritanceMode(look.passedOn);
        }
        outer->AddChild(*inner);
        inner->AddChild(*MakeSampleSolid(false));
        ASSERT_GE(ZelWriteXML(*outer, name.c_str(), options), 0);
        const ZelOwned<ZelRep> read(Read());
        ASSERT_TRUE(read);
        ZelRep* solidRead = read.get();
        while (solidRead->GetChildren()) solidRead = (*solidRead->GetChildren())[0];
        ZelGraphicAttributeSet face;
        static_cast<ZelSurfacicRep*>(solidRead)->GetGeomFaceAttribut(0, face);
        EXPECT_EQ(face.IsTransparent() ? face.GetAlpha() : 255, alpha);

        ZelVizXMLStreamOptions xaml(ZelXMLXAML);
        ASSERT_GE(ZelWriteXML(*outer, name.c_str(), xaml), 0);
        std::smatch color;
        const std::string text = ReadFile();
        ASSERT_TRUE(std::regex_search(text, color, std::regex("Brush Color=\"#(..)")));
        EXPECT_EQ(std::stoul(color[1], nullptr, 16), alpha);
        outer->Destroy();
    }
}

TEST_F(XmlScenes, MarksAndCutsThatItCannotHoldAreTold)
{
    const auto write = [&](ZelRep* rep) {
        const HRESULT result = ZelWriteXML(*rep, name.c_str(), options);
        rep->Destroy();
        return result;
    };
    const HRESULT usual = write(MakeScene(MakeSampleSolid(false)));
    const std::function<void(ZelRep&)> marks[] = {
        [](ZelRep&) {},
        [](ZelRep& rep) { rep.SetLowlightMode(1); },
        [](ZelRep& rep) { rep.SetPickMode(1); },
        [](ZelRep& rep) { rep.SetFiltered(1); },
        [](ZelRep& rep) { rep.SetKeepAttributes(0); },
        [](ZelRep& rep) { rep.SetViewMode(2, 1, 0); },
        [](ZelRep& rep) { rep.SetRepPickMode(4, 1); },
        [](ZelRep& rep) { rep.SetNamingContext(2); },
    };
    for (const auto& mark : marks) {
        auto* const solid = new ZelSurfacicRep;
        mark(*solid);
        EXPECT_EQ(write(MakeScene(solid)), &mark == marks ? S_OK : S_FALSE) << &mark - marks;
    }
    for (const bool hasFilter : {false, true}) {
        auto* const bag = new Zel3DFilterBagRep;
        constexpr unsigned char all[ZelVisFiltersStack::LayerCount] = {};
        const auto filter = ZelRef<ZelVisFilter>::Take(ZelVisLayerFilter::Create(all, ZelVisFilterReplace));
        if (hasFilter) bag->AddFilter(filter.Get());
        EXPECT_EQ(write(bag), hasFilter ? S_FALSE : S_OK);
    }
    for (const bool isDecorated : {false, true}) {
        const float corners[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, up[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
        const int triangle[] = {0, 3, 6};
        auto* const face = new Zel3DFaceGP(corners, 9, up, 9, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                           nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
        if (isDecorated) face->SetDecoration("name", 4);
        auto* const solid = new ZelSurfacicRep;
        solid->AddGeomFace(face, new ZelGraphicAttributeSet);
        EXPECT_EQ(write(MakeScene(solid)), isDecorated ? S_FALSE : S_OK);
    }
    EXPECT_EQ(usual, S_FALSE) << "isoparametric lines";
}

TEST_F(XmlScenes, HoldWhatIsAskedFor)
{
    // Each solid is named by its sag; below a hidden bag all count as hidden. The sixth lies in both spaces.
    auto *const scene = new Zel3DBagRep, *const inner = new Zel3DBagRep, *const hidden = new Zel3DBagRep;
    const auto add = [](Zel3DBagRep* bag, float sag, int isHidden) {
        ZelSurfacicRep* const solid = MakeSampleSolid(false);
        solid->SetGeomSag(sag);
        solid->SetShowMode(isHidden, 0);
        solid->SetLayerNumber(int(sag));
        bag->AddChild(*solid);
        return solid;
    };
    add(scene, 1, 0), add(scene, 2, 1), add(inner, 3, 0), add(inner, 4, 1), add(hidden, 5, 0);
    add(inner, 6, 0)->SetShowFreeMode(1);
    hidden->SetShowMode(1, 0);
    inner->AddChild(*hidden);
    scene->AddChild(*inner);
    const std::function<std::string(ZelRep&)> collect = [&](ZelRep& rep) {
        std::string names;
        if (rep.IsAKindOf(ZelSurfacicRep::MetaObject()))
            names += std::to_string(int(static_cast<ZelSurfacicRep&>(rep).GetGeomSag()));
        if (!rep.GetChildren()) {
            EXPECT_EQ(std::to_string(rep.GetLayerNumber()), names);
            EXPECT_EQ(rep.GetGraphicAttributes().IsShowFree(), names == "6");
        }
        const list<ZelRep>* const children = rep.GetChildren();
        for (int i = 0; children && i < children->Count(); ++i) names += collect(*(*children)[i]);
        return names;
    };
    _ZelVizXMLSetOfOptions wanted;
    options.GetStreamingOptions(wanted);
    const struct {
        bool shown, hidden, showFree, faces, isRootHidden;
        const char* expected;
    } cases[] = {{true, false, false, true, false, "136"},   {false, true, false, true, false, "245"},
                 {true, true, false, true, false, "123465"}, {true, true, false, false, false, "123465"},
                 {false, false, true, true, false, "6"},     {true, false, false, true, true, "136"},
                 {false, true, false, true, true, "123465"}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.expected);
        wanted.saveShowSpace = each.shown;
        wanted.saveNoShowSpace = each.hidden;
        wanted.saveShowFreeSpace = each.showFree;
        scene->SetShowMode(each.isRootHidden, 0);
        wanted.saveTypes[ZelXMLFaces] = wanted.saveTypes[ZelXMLLevelsOfDetail] = each.faces;
        options.SetStreamingOptions(wanted, ~0u);
        EXPECT_GE(ZelWriteXML(*scene, name.c_str(), options), 0);
        ZelRep* const read = Read();
        ASSERT_TRUE(read);
        EXPECT_EQ(collect(*read), each.expected);
        read->Destroy();
    }
    scene->Destroy();
}

// As other programs write them.
TEST_F(XmlScenes, MaterialsHoldAsStronglyAsBefore)
{
    const auto readInheritance = [this] {
        ZelRep* const read = Read();
        EXPECT_TRUE(read && read->GetGraphicMaterial());
        const int inheritance = read ? read->GetMaterialInheritance() : -1;
        if (read) read->Destroy();
        return inheritance;
    };
    ZelSurfacicRep* const solid = MakeSampleSolid(false); // with a material
    for (const int inheritance : {0, 1, 2}) {
        solid->SetMaterialInheritance(inheritance);
        ASSERT_GE(ZelWriteXML(*solid, name.c_str(), options), 0);
        EXPECT_EQ(readInheritance(), inheritance);
    }
    solid->Destroy();
    const std::string text = ReadFile(); // older documents don't tell
    std::ofstream(name, std::ios::binary) << std::regex_replace(text, std::regex(" inheritance=\"2\""), "");
    EXPECT_EQ(readInheritance(), 1);
}

TEST_F(XmlScenes, NumbersMayStandInLinesOfTheirOwn)
{
    Zel3DBagRep* const scene = MakeScene(MakeSampleSolid(false));
    ASSERT_GE(ZelWriteXML(*scene, name.c_str(), options), 0);
    scene->Destroy();
    ZelRep* read = Read();
    const std::string drawing = GetDrawing(*read), text = ReadFile();
    read->Destroy();
    for (const char* separator : {",\n", ",\r\n\t", ",+"}) {
        const std::string changed = std::regex_replace(text, std::regex(",(?!-)"), separator);
        EXPECT_NE(changed, text);
        std::ofstream(name, std::ios::binary) << changed;
        read = Read();
        ASSERT_TRUE(read);
        EXPECT_EQ(GetDrawing(*read), drawing);
        read->Destroy();
    }
}

TEST_F(XmlScenes, OnlyFilesTakePartInWritingAndReading)
{
    Zel3DLightSourceRep light;
    const std::string pipe = folder / "pipe";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_LT(ZelWriteXML(light, pipe.c_str(), options), 0);
    EXPECT_TRUE(std::filesystem::is_fifo(pipe));
    ZelRep* rep = nullptr;
    EXPECT_LT(ZelReadXML(pipe.c_str(), options, rep), 0);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
}

TEST_F(XmlScenes, ADocumentHoldsManyRepresentations)
{
    Zel3DLightSourceRep light;
    ZelLightXmlElement product, part, representation;
    representation.SetName("Representation");
    ASSERT_EQ(ZelWriteXML(light, representation, options), S_OK); // which names it
    EXPECT_TRUE(representation.GetName() == "XMLRepresentation");
    ZelLightXmlElement root = static_cast<const ZelLightXmlElement&>(representation), own;
    own.SetName("Representation");
    ZelLightXmlElement associated;
    associated = root.GetChild(0);
    associated.SetName("AssociatedXML");
    own.AddChild(associated);
    part.SetName("Part");
    part.AddChild(own);
    product.SetName("Product");
    for (int i = 0; i < 3; ++i) product.AddChild(part);
    auto* bag = new Zel3DBagRep;
    EXPECT_EQ(LoadQubex(*bag, options, product), S_OK);
    EXPECT_EQ(bag->GetChildren()->Count(), 3);
    bag->Destroy();
    Zel3DLightSourceRep* read = nullptr;
    EXPECT_EQ(ZelReadXMLLight(associated, options, read), S_OK);
    ASSERT_TRUE(read);
    read->Destroy();
}

TEST_F(XmlScenes, HoldTheLightsOfAViewer)
{
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Lights", 100, 100, 0));
    Zel3DLightSourceRep* const lights[] = {
        new Zel3DLightSourceRep(ZelSpotLight, {}, {1, 2, 3}, {0, 0, -1}, 30),
        new Zel3DLightSourceRep(ZelDirectionalLight, {}, {0, 0, 0}, {0, 0.6f, 0.8f}, 90)};
    viewer->SetLightSourceReps(lights[0], lights[1]);
    ZelLightXmlElement element;
    ASSERT_EQ(ZelWriteXMLLight(*viewer, element, options), S_OK);
    ASSERT_EQ(element.GetChildCount(), 2u);
    for (size_t i = 0; i < 2; ++i) {
        Zel3DLightSourceRep* read = nullptr;
        EXPECT_EQ(ZelReadXMLLight(element.GetChild(i), options, read), S_OK);
        const ZelOwned<ZelRep> owner(read);
        ASSERT_TRUE(read);
        EXPECT_TRUE(GetBytes(*read) == GetBytes(*lights[i])) << i;
    }
    ZelVizXMLStreamOptions xaml(ZelXMLXAML);
    EXPECT_EQ(ZelWriteXMLLight(*viewer, element, xaml), E_NOTIMPL);
    EXPECT_EQ(element.GetChildCount(), 2u);
}

// No document does harm, whatever it says; a whole one comes back whole.
TEST_F(XmlScenes, DamageDoesNoHarm)
{
    Zel3DBagRep* scene = MakeScene(MakeSampleSolid(true));
    ASSERT_GE(ZelWriteXML(*scene, name.c_str(), options), 0);
    scene->Destroy();
    const std::string whole = ReadFile();
    std::mt19937 random(unsigned(testing::UnitTest::GetInstance()->random_seed()));
    const auto use = [&](const std::string& text) {
        std::ofstream(name) << text;
        HRESULT result = S_OK;
        ZelRep* read = Read(&result);
        EXPECT_EQ(result == S_OK, read != nullptr);
        if (!read) return;
        GetBytes(*read); // looks at all that it has
        read->Destroy();
    };
    for (int i = 0; i < 500; ++i) {
        std::string damaged = whole;
        for (int k = 0; k < 3; ++k) { // digits become others, so that the document stays one
            const size_t at = damaged.find_first_of("0123456789", random() % damaged.size());
            if (at != damaged.npos) damaged[at] = "0123456789- ,"[random() % 13];
        }
        use(damaged);
    }
    for (int i = 0; i < 100; ++i) use(whole.substr(0, random() % whole.size()));

    std::string deep = "<XMLRepresentation><Root xsi:type=\"BagRepType\" xmlns:xsi=\"x\">";
    for (int i = 0; i < 900; ++i) deep += "<Rep xsi:type=\"BagRepType\">";
    for (int i = 0; i < 900; ++i) deep += "</Rep>";
    use(deep + "</Root></XMLRepresentation>");
    use("<!DOCTYPE x [<!ENTITY a \"b\"><!ENTITY f SYSTEM \"/etc/passwd\">]><XMLRepresentation>&a;&f;"
        "</XMLRepresentation>");
    use("<XMLRepresentation><Root xsi:type=\"OtherType\" xmlns:xsi=\"x\"/></XMLRepresentation>");
}
}
