#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelMaterialNotification.h"
#include "kernel/reps/ZelNeonMap.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWqsFormat.h"
#include "kernel/vertexbuffers/ZelViz3DFaceVertexBuffer.h"
#include "tests/support/Surroundings.h"

#include <cstring>
#include <vector>

#include <gtest/gtest.h>

using namespace zel;

namespace {
class Listener : public ZelEventSubscriber {
public:
    explicit Listener(ZelGraphicMaterial& material)
    {
        AddCallback(&material, ZelMaterialNotification::ClassName(), &Listener::Hear);
    }
    void Hear(const char*, void*, ZelNotification* notification, void*, long)
    {
        heard.push_back(static_cast<ZelMaterialNotification*>(notification)->GetMaterialNotificationType());
    }
    std::vector<int> Take() { return std::exchange(heard, {}); }
    std::vector<int> heard;
};
using Types = std::vector<int>;

struct Image : ZelTexturePixelImage { // tells when it ends
    Image(int width, int height, int& ended) : ZelTexturePixelImage(width, height, ZelPixelImageGrey), ended(ended) {}
    ~Image() override { ++ended; }
    int& ended;
};

TEST(Material, KeepsValuesWithinTheirRangesAndTellsOfEveryCall)
{
    ZelGraphicMaterial material;
    Listener listener(material);
    float r = 9, g = 9, b = 9;
    material.SetColor(ZelColorAmbient, 2, -1, 0.5f);
    material.GetColor(ZelColorAmbient, r, g, b);
    EXPECT_EQ(std::vector({r, g, b}), std::vector({1.0f, 0.0f, 0.5f}));
    material.SetColor(ZelColorType(7), 0, 0, 0);
    material.GetColor(ZelColorType(7), r, g, b);
    EXPECT_EQ(std::vector({r, g, b}), std::vector({1.0f, 0.0f, 0.5f}));
    material.SetCoefficient(ZelCoefficientTransparency, 1.5f);
    EXPECT_EQ(material.GetCoefficient(ZelCoefficientTransparency), 1);
    material.SetTextureFilter(ZelTextureFilter(-1), ZelTextureNearest);
    ZelTextureFilter first, second;
    material.GetTextureFilter(first, second);
    EXPECT_EQ(first, ZelTextureLinear);
    EXPECT_EQ(second, ZelTextureNearest);
    material.SetTextureFilter(ZelTextureNearest, ZelTextureFilter(-1)); // the driver has a place for each filter
    material.GetTextureFilter(first, second);
    EXPECT_EQ(second, ZelTextureLinearMipmapLinear);
    material.SetTextureWrapping(ZelTextureQ, ZelTextureRepeat);
    EXPECT_EQ(listener.Take(), Types(6, ZelMaterialChanged));

    const float color[] = {0.25f, 0.5f, 0.75f};
    const ZelGraphicMaterial made(color, nullptr, color, 1, 0.9f, 0.8f, 0.6f, 0.7f, 0.1f);
    const float coefficients[] = {0.9f, 0.8f, 0.6f, 0.7f, 1, 0.1f};
    for (int type = 0; type < 6; ++type)
        EXPECT_EQ(made.GetCoefficient(ZelCoefficientType(type)), coefficients[type]) << type;
    made.GetColor(ZelColorDiffuse, r, g, b);
    EXPECT_EQ(std::vector({r, g, b}), std::vector({1.0f, 1.0f, 1.0f}));
    EXPECT_EQ(made.GetMaterialPropertiesActivation(), 1);
}

TEST(Material, SharesItsTextureAndOperatorAndSpeaksForThem)
{
    int ended = 0;
    auto* const line = new Image(256, 1, ended);
    auto* const square = new Image(4, 4, ended);
    auto* const mapping = new ZelMappingOperator;
    auto* const material = new ZelGraphicMaterial;
    {
        Listener listener(*material);
        material->SetTextureImage(line);
        material->SetTextureImage(line);
        EXPECT_EQ(material->GetDimTextureImage(), 1);
        EXPECT_EQ(line->GetReferenceNumber(), 1);
        material->AddComposantInTextEnv(3);
        EXPECT_EQ(material->GetComposantNumber(), 4);
        material->SetTextureImage(square); // ends the line; four components are too many now
        EXPECT_EQ(ended, 1);
        EXPECT_EQ(material->GetComposantNumber(), 2);
        material->SetMappingOperator(mapping);
        EXPECT_EQ(listener.Take(), Types({ZelMaterialChanged, ZelMaterialChanged, ZelMappingOperatorReplaced}));

        square->SendMaterialNotification(ZelMaterialChanged);
        mapping->SendMaterialNotification(ZelMappingOperatorReplaced);
        EXPECT_EQ(listener.Take(), Types({ZelMaterialChanged, ZelMappingOperatorReplaced}));

        ZelGraphicMaterial copy(*material);
        EXPECT_EQ(square->GetReferenceNumber(), 2);
        *material = copy; // the same objects: told once
        *material = *material;
        EXPECT_EQ(listener.Take(), Types({ZelMaterialChanged}));
    }
    EXPECT_EQ(mapping->Destroy(), 1);
    mapping->AddReference();
    material->AddReference();
    EXPECT_EQ(ZelGraphicMaterial::Destroy(material), 1);
    material->SubReference();
    EXPECT_EQ(ZelGraphicMaterial::Destroy(material), 0);
    EXPECT_EQ(ended, 2);
    mapping->SubReference();
    EXPECT_EQ(mapping->Destroy(), 0);
}

TEST(Material, TellsOfAnAssignmentOnceAllIsThere)
{
    struct Reader : ZelEventSubscriber {
        void Hear(const char*, void*, ZelNotification*, void* material, long)
        {
            function = static_cast<ZelGraphicMaterial*>(material)->GetTextureFunction();
        }
        int function = -1;
    } reader;
    int ended = 0;
    ZelGraphicMaterial material, other;
    other.SetTextureFunction(ZelTextureReplace);
    other.SetTextureImage(new Image(4, 4, ended));
    reader.AddCallback(&material, ZelMaterialNotification::ClassName(), &Reader::Hear, &material);
    material = other;
    EXPECT_EQ(reader.function, ZelTextureReplace);
}

TEST(Material, TheNeonMapDoesWithoutItsImage)
{
    EXPECT_EQ(ZelNeonMap().GetDimTextureImage(), 2) << "installed beside the library";
    const EnvironmentVariable elsewhere("ZelGraphicPath", "/nowhere");
    const ZelNeonMap neon;
    EXPECT_EQ(neon.GetDimTextureImage(), 0);
    EXPECT_EQ(neon.GetMappingFunction(), ZelMappingEnvironment);
    EXPECT_EQ(neon.GetCoefficient(ZelCoefficientSpecular), 0);
}

// --- Records ---

class MaterialRecord : public testing::Test {
protected:
    void TearDown() override { ZelTexturePixelImage::EmptyList(); }

    static std::unique_ptr<ZelGraphicMaterial> Read(ZelStreamer& data)
    {
        auto material = std::make_unique<ZelGraphicMaterial>();
        material->UnStream(data);
        return material;
    }
};

TEST_F(MaterialRecord, SharedTexturesAreWrittenOnceAndStayShared)
{
    const unsigned char pixels[] = {1, 2, 3, 4};
    auto* const image = new ZelTexturePixelImage(2, 2, ZelPixelImageGrey, pixels);
    image->SetPathName("/somewhere/wood.png");
    ZelGraphicMaterial a(image, ZelTextureBlend, ZelTextureNearest, ZelTextureLinear, ZelMappingPlanar,
                         ZelTextureRepeat, ZelTextureBorder, nullptr, nullptr),
        b(a);
    a.SetPlanar(ZelTextureT, 0, 1, 0, -3);

    ZelStreamer written;
    a.Stream(written, 0);
    const int firstSize = written.GetSize();
    b.Stream(written, 0);
    EXPECT_LT(written.GetSize() - firstSize, firstSize);

    ZelStreamer data(written.GetBuffer(), written.GetSize());
    const auto readA = Read(data), readB = Read(data);
    EXPECT_FALSE(data.IsCorrupted());
    ASSERT_TRUE(readA->GetTextureImage());
    EXPECT_EQ(readA->GetTextureImage(), readB->GetTextureImage());
    EXPECT_EQ(std::memcmp(readA->GetTextureImage()->GetPixelsToRead(), pixels, 4), 0);
    EXPECT_EQ(readA->GetTextureFunction(), ZelTextureBlend);
    EXPECT_EQ(readA->GetTextureWrapping(ZelTextureT), ZelTextureBorder);
    float plane[4];
    readA->GetPlanar(ZelTextureT, plane[0], plane[1], plane[2], plane[3]);
    EXPECT_EQ(plane[3], -3);

    // Another file with the same texture
    ZelStreamer again(written.GetBuffer(), written.GetSize());
    EXPECT_EQ(Read(again)->GetTextureImage(), readA->GetTextureImage());

    // And one that has another picture under this name
    image->GetPixelsToModify()[0] = 9;
    ZelStreamer others;
    a.Stream(others, 0);
    ZelStreamer from(others.GetBuffer(), others.GetSize());
    const auto other = Read(from);
    ASSERT_TRUE(other->GetTextureImage());
    EXPECT_EQ(other->GetTextureImage()->GetPixelsToRead()[0], 9);
    EXPECT_EQ(readA->GetTextureImage()->GetPixelsToRead()[0], 1);
}

TEST_F(MaterialRecord, TexturesWithoutANameEndWithTheirMaterials)
{
    ZelGraphicMaterial a(new ZelTexturePixelImage(2, 2, ZelPixelImageGrey), ZelTextureBlend, ZelTextureNearest,
                         ZelTextureLinear, ZelMappingPlanar, ZelTextureRepeat, ZelTextureBorder, nullptr, nullptr),
        b(a);
    ZelStreamer written;
    a.Stream(written, 0);
    b.Stream(written, 0);
    {
        ZelStreamer data(written.GetBuffer(), written.GetSize());
        Read(data); // and gone again, before the other one names its texture
        const auto read = Read(data);
        EXPECT_FALSE(data.IsCorrupted());
        ASSERT_TRUE(read->GetTextureImage());
        EXPECT_EQ(read->GetDimTextureImage(), 2);
    }
    EXPECT_EQ(ZelTexturePixelImage::GetListLength(), 0);
}

TEST_F(MaterialRecord, DamagedRecordsAreNoticedAndDoNoHarm)
{
    auto* const image = new ZelTexturePixelImage(2, 2, ZelPixelImageRGB);
    std::memset(image->GetPixelsToModify(), 7, 12);
    image->SetPathName("stone");
    image->AddReference();
    ZelGraphicMaterial material;
    material.AddReference(); // ours: streamers give theirs back
    material.SetTextureImage(image);
    ZelStreamer written;
    material.Stream(written, 0);
    for (int size = 0; size < written.GetSize(); ++size) {
        std::vector<char> cut(written.GetBuffer(), written.GetBuffer() + size);
        ZelStreamer data(cut.data(), size);
        Read(data);
        EXPECT_TRUE(data.IsCorrupted()) << size;
        // Nothing half read serves others.
        if (ZelTexturePixelImage* const listed = ZelTexturePixelImage::GetImageFromList(0)) {
            EXPECT_EQ(listed->GetPathName(), "stone");
            EXPECT_EQ(listed->GetPixelsToRead()[11], 7);
        }
        ZelTexturePixelImage::EmptyList();
    }

    // An index that stands for another object, or for none
    const int indexAt = 1 + 15 * int(sizeof(float)) + 2;
    for (const char index : {char(0), char(5)}) {
        std::vector<char> bytes(written.GetBuffer(), written.GetBuffer() + written.GetSize());
        ASSERT_EQ(bytes[indexAt], 0);
        bytes[indexAt] = index;
        ZelStreamer data(bytes.data(), int(bytes.size()));
        data.IsValidIndex(0);
        data.AddMultiRefObject(&material, 0, SharedKind::Material);
        EXPECT_EQ(Read(data)->GetTextureImage(), nullptr);
        EXPECT_TRUE(data.IsCorrupted());
    }
    material.SetTextureImage(nullptr);
    image->SubReference();
    image->Destroy();
}

// --- Texture coordinates ---

TEST(MappingOperator, ProjectsAlongTheShortestSideOfTheBox)
{
    const struct {
        float size[3];
        int s, t;
    } cases[] = {{{2, 1, 0}, 0, 1}, {{1, 1, 2}, 1, 2}, {{2, 1, 1}, 0, 2}, {{2, 3, 1}, 0, 1}, {{3, 2, 1}, 0, 1}};
    const float far = 2e7f; // wherever the geometry lies
    for (const auto& [size, s, t] : cases) {
        SCOPED_TRACE(testing::PrintToString(size));
        float vertices[12], coordinates[12]; // a corner, and the next ones along the axes
        for (int i = 0; i < 12; ++i) vertices[i] = i / 3 == i % 3 + 1 ? far + 1e6f * size[i % 3] : far;
        ZelMappingOperator().ComputeTextureCoordinates(vertices, 4, nullptr, 0, nullptr, 0, coordinates);
        for (int axis = 0; axis < 3; ++axis) {
            EXPECT_EQ(coordinates[3 * axis + 3], axis == s);
            EXPECT_EQ(coordinates[3 * axis + 4], axis == t);
            EXPECT_EQ(coordinates[3 * axis + 5], 0);
        }
    }
    const float point[] = {1, 2, 3};
    float coordinates[] = {9, 9, 9};
    ZelMappingOperator().ComputeTextureCoordinates(point, 1, nullptr, 0, nullptr, 0, coordinates);
    EXPECT_EQ(std::vector(coordinates, coordinates + 3), std::vector({0.0f, 0.0f, 0.0f}));
}

TEST(MappingOperator, FillsTheVertexBufferThatItIsGiven)
{
    ZelViz3DFaceVertexBuffer buffer;
    buffer.Allocate(4, 0, 0, 0, 0, 0, 1);
    const float vertices[] = {0, 0, 0, 2, 0, 0, 0, 1, 0, 2, 1, 0}, expected[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0};
    std::memcpy(buffer.GetVertices(), vertices, sizeof vertices);
    for (int time = 0; time < 2; ++time) { // into a new array, then into the one that is there
        EXPECT_EQ(buffer.ComputeTextures(ZelMappingOperator(), nullptr, nullptr), S_OK);
        ASSERT_TRUE(buffer.GetTextures());
        EXPECT_EQ(std::memcmp(buffer.GetTextures(), expected, sizeof expected), 0);
        buffer.GetTextures()[4] = 7;
    }
    ZelViz3DFaceVertexBuffer borrowed(4, 0, const_cast<float*>(vertices), nullptr, nullptr, 0, nullptr, nullptr, 0);
    EXPECT_EQ(borrowed.ComputeTextures(ZelMappingOperator(), nullptr, nullptr), E_FAIL);
}
}
