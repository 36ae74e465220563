// Pictures and glass on whole parts: the same shape looks the same, however it is made.
#include "kernel/core/ZelViewMode.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCurvedPipeRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/support/CurvedSolids.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include <epoxy/gl.h>

namespace {
class Slant : public ZelMappingOperator {
public:
    using ZelMappingOperator::ComputeTextureCoordinates;
    void ComputeTextureCoordinates(const float* vertices, const int count, const float*, const int, const float*,
                                   const int, float* coordinates) const override
    {
        for (int i = 0; i < count; ++i, vertices += 3, coordinates += 3) {
            coordinates[0] = 0.1f * vertices[0] + 0.5f;
            coordinates[1] = 0.1f * (vertices[1] + vertices[2]) + 0.5f;
        }
    }
};

class TexturedParts : public testing::Test {
protected:
    TexturedParts()
    {
        m_support->SetViewMode(ZelViewMaterials, 1);
        m_support->SetViewMode(ZelViewEdges, 0);
        m_support->AddViewpoint(m_viewpoint, 1);
        m_viewpoint->SetMainViewpoint(1);
        m_viewpoint->SetAngle(10);
        m_viewpoint->AddRep(&m_light);
    }
    ~TexturedParts() override
    {
        m_support->RemoveViewpoint(m_viewpoint);
        m_viewpoint->RemoveRep(&m_light);
        m_viewpoint->Release();
    }
    std::vector<unsigned char> Draw(Zel3DRep* rep, const ZelMathVectorf& sight) // which ends
    {
        m_viewpoint->Set(ZelMathPointf() - 50 / sight.Norm() * sight, ZelMathDirectionf(sight), {0, 0, 1});
        m_viewpoint->Orthogonalize();
        m_viewpoint->AddRep(rep);
        m_support->Draw();
        const auto picture = ZelRef<ZelPixelImage>::Take(m_support->GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* const pixels = picture->GetPixelsToRead();
        m_viewpoint->RemoveRep(rep);
        rep->Destroy();
        return {pixels, pixels + 4 * Width * Height};
    }
    static int CountDifferent(const std::vector<unsigned char>& a, const std::vector<unsigned char>& b)
    {
        int count = 0;
        for (size_t i = 0; i < a.size(); i += 4)
            count += std::abs(a[i] - b[i]) + std::abs(a[i + 1] - b[i + 1]) + std::abs(a[i + 2] - b[i + 2]) > 4;
        return count;
    }

    static constexpr int Width = 200, Height = 160;
    const ZelRef<ZelSupport> m_support = CreatePictureSupport(Width, Height);
    Zel3DViewpoint* const m_viewpoint = new Zel3DViewpoint;
    Zel3DLightSourceRep m_light{
        ZelDirectionalLight, ZelLightAtEye, {}, ZelMathDirectionf(ZelMathVectorf(0.3f, 0.5f, 1)), 30};
};

ZelGraphicMaterial* MakeMaterial(ZelMappingFunction mapping, ZelMappingOperator* mappingOperator, bool hasHoles)
{
    auto* const image = new ZelTexturePixelImage(4, 4, hasHoles ? ZelPixelImageRGBA : ZelPixelImageRGB);
    unsigned char* to = image->GetPixelsToModify();
    for (int i = 0; i < 16; ++i) {
        const bool isDark = (i + i / 4) % 2;
        for (const int value : {isDark ? 60 : 250, 60 * (i % 4), 60 * (i / 4)}) *to++ = uint8_t(value);
        if (hasHoles) *to++ = i % 3 ? 255 : 0;
    }
    auto* const material =
        new ZelGraphicMaterial(image, ZelTextureModulate, ZelTextureNearest, ZelTextureNearest, mapping,
                               ZelTextureRepeat, ZelTextureRepeat, nullptr, mappingOperator);
    material->SetPlanar(ZelTextureS, 0.1f, 0, 0, 0.5f);
    material->SetPlanar(ZelTextureT, 0, 0.1f, 0.1f, 0.5f);
    return material;
}

ZelSurfacicRep* MakeSolid(const std::vector<Zel3DFaceGP*>& faces, const ZelGraphicAttributeSet& look)
{
    auto* const solid = new ZelSurfacicRep;
    for (Zel3DFaceGP* face : faces) solid->AddGeomFace(face, new ZelGraphicAttributeSet(look));
    return solid;
}

// One face with the triangles of a shape.
ZelSurfacicRep* MakeSolidOf(Zel3DBoundingGP& shape, const ZelGraphicAttributeSet& look)
{
    int allocated, vertices, normals, triangles, strips, fans, *triangle, *strip, *stripSizes, *fan, *fanSizes;
    float *vertex, *normal;
    shape.Get(&allocated, &vertex, &vertices, &normal, &normals, &triangle, &triangles, &strip, &strips, &stripSizes,
              &fan, &fans, &fanSizes);
    ZelSurfacicRep* const solid =
        MakeSolid({new Zel3DFaceGP(vertex, vertices, normal, normals, triangle, triangles, strip, strips, stripSizes,
                                   fan, fans, fanSizes, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr)},
                  look);
    shape.Clear(&allocated, &vertex, &vertices, &normal, &normals, &triangle, &triangles, &strip, &strips, &stripSizes,
                &fan, &fans, &fanSizes);
    return solid;
}

TEST_F(TexturedParts, TubesLookLikeFacesOfTheirOwnMesh)
{
    constexpr float radius = 2, sag = 0.05f;
    const struct {
        const char* name;
        ZelGraphicMaterial* material;
    } cases[] = {{"by an operator", MakeMaterial(ZelMappingOwn, new Slant, false)},
                 {"by planes", MakeMaterial(ZelMappingPlanar, nullptr, false)},
                 {"by planes of the scene", MakeMaterial(ZelMappingProjected, nullptr, false)},
                 {"glass", nullptr}};
    for (const auto& [name, material] : cases) {
        if (material) material->AddReference();
        ZelGraphicAttributeSet look;
        look.SetColorRGBA(230, 140, 40, material ? 255 : 120);
        look.SetTransparentMode(!material);
        look.SetGeometryKind(ZelKindVolume);
        const auto compare = [&, name = name, material = material](Zel3DRep* tube, Zel3DBoundingGP& shape,
                                                                   const ZelMathVectorf& sight) {
            Zel3DRep* const solid = MakeSolidOf(shape, look);
            const char* const kind = tube->IsA();
            tube->SetGraphicAttributes(look);
            for (Zel3DRep* rep : {tube, solid}) {
                rep->SetGraphicMaterial(material);
                rep->SetMaterialInheritance(1);
            }
            EXPECT_LT(CountDifferent(Draw(tube, sight), Draw(solid, sight)), 20)
                << name << ", " << kind << ", seen along " << sight.x;
        };
        for (const ZelMathVectorf& sight : {ZelMathVectorf(0.3f, 1, -0.6f), ZelMathVectorf(-1, -0.5f, 0.7f)}) {
            for (const ZelMathVectorf& axis :
                 {ZelMathVectorf(1, 2, 5), ZelMathVectorf(-1, -2, -5), ZelMathVectorf(0, 6, 0)}) {
                const ZelMathPointf base = ZelMathPointf() - 0.5f * axis;
                Zel3DCylinderGP shape(base.Data(), axis.Data(), radius, sag);
                compare(new Zel3DCylinderRep(base, base + axis, radius, &sag), shape, sight);
            }
            Zel3DCurvedPipeRep* const bend = MakeBend(0.7f);
            compare(bend, static_cast<Zel3DCurvedPipeGP&>(*bend->GetLOD(0)), sight);
        }
        if (!material) continue;
        material->SubReference();
        material->Destroy();
    }
}

// Two boxes, one before the other, as one solid.
TEST_F(TexturedParts, NearSidesOfGlassCoverFarOnesInWhateverOrderTheyCome)
{
    ZelGraphicMaterial* const holes = MakeMaterial(ZelMappingPlanar, nullptr, true);
    holes->AddReference();
    for (ZelGraphicMaterial* const material : {holes, static_cast<ZelGraphicMaterial*>(nullptr)}) {
        const auto make = [&](bool isReversed) {
            std::vector<Zel3DFaceGP*> faces;
            for (int face = 0; face < (material ? 12 : 6); ++face) {
                const int axis = face % 3, side = face / 3 % 2 ? 2 : -2;
                std::vector<float> points;
                float normal[3] = {};
                normal[axis] = float(side) / 2;
                for (int corner = 0; corner < 4; ++corner) {
                    const int turned = side > 0 ? corner : 3 - corner;
                    float at[3];
                    at[axis] = float(side);
                    at[(axis + 1) % 3] = turned == 1 || turned == 2 ? 2.f : -2.f;
                    at[(axis + 2) % 3] = turned > 1 ? 2.f : -2.f;
                    at[1] += face < 6 ? 0 : 6;
                    points.insert(points.end(), at, at + 3);
                }
                const int triangles[] = {0, 3, 6, 0, 6, 9};
                faces.insert(isReversed ? faces.begin() : faces.end(),
                             new Zel3DFaceGP(points.data(), 12, normal, 3, triangles, 2, nullptr, 0, nullptr, nullptr,
                                             0, nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr));
            }
            ZelGraphicAttributeSet look;
            look.SetColorRGBA(230, 140, 40, material ? 255 : 120);
            look.SetTransparentMode(!material);
            look.SetGeometryKind(ZelKindVolume);
            ZelSurfacicRep* const solid = MakeSolid(faces, look);
            solid->SetGraphicMaterial(material);
            solid->SetMaterialInheritance(1);
            return solid;
        };
        const ZelMathVectorf sight(0.5f, 1, -0.7f);
        const auto expected = Draw(make(false), sight);
        EXPECT_LT(CountDifferent(expected, Draw(make(true), sight)), 20) << (material ? "holes" : "");
        if (material) continue;
        auto* const mirrored = new Zel3DBagRep; // the same box again
        mirrored->SetMatrix(Zel4x4Matrix({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}));
        mirrored->AddChild(*make(false));
        EXPECT_LT(CountDifferent(expected, Draw(mirrored, sight)), 20);
    }
    holes->SubReference();
    holes->Destroy();
}

TEST_F(TexturedParts, ShowPicturesThatAreTooLargeForTheCard)
{
    unsigned int largest = 0;
    GetMaxTextureSize(&largest);
    const int width = int(largest) + 4;
    std::vector<unsigned char> shown[2];
    for (const bool isLarge : {false, true}) {
        auto* const tube = new Zel3DCylinderRep({-3, 0, 0}, {3, 0, 0}, 2, nullptr);
        ZelGraphicMaterial* const material = MakeMaterial(ZelMappingPlanar, nullptr, false);
        tube->SetGraphicMaterial(material);
        tube->SetMaterialInheritance(1);
        if (isLarge) {
            ZelTexturePixelImage& image = *material->GetTextureImage();
            const auto wide = ZelRef<ZelPixelImage>::Take(image.CreateZoomedImage(width, 4, 1));
            image.Modify(width, 4, ZelPixelImageRGB, wide->GetPixelsToModify(), ZelDeallocateByFree);
        }
        shown[isLarge] = Draw(tube, {0, 1, 0});
    }
    EXPECT_LT(CountDifferent(shown[0], shown[1]), 20);
}

TEST_F(TexturedParts, AreWholeOnceTheCardHasMemory)
{
    ZelGraphicMaterial* const material = MakeMaterial(ZelMappingPlanar, nullptr, false);
    Zel3DRep* const parts[] = {MakeBend(2), MakeBend(0.5f), MakeBend(1)}; // the second one has no picture
    for (Zel3DRep* part : parts) {
        part->SetGraphicMaterial(part == parts[1] ? nullptr : material);
        part->SetMaterialInheritance(1);
        m_viewpoint->AddRep(part);
    }
    m_viewpoint->Set({0, -50, 0}, {0, 1, 0}, {0, 0, 1});
    const auto draw = [](ZelSupport& support) {
        support.Draw();
        const auto picture = ZelRef<ZelPixelImage>::Take(support.GrabPixelImage(0, 0, Width, Height, nullptr, 0));
        const unsigned char* const pixels = picture->GetPixelsToRead();
        return std::vector<unsigned char>(pixels, pixels + 4 * Width * Height);
    };
    const std::vector<unsigned char> expected = draw(*m_support);

    const auto other = CreatePictureSupport(Width, Height); // with buffers and textures of its own
    other->SetViewMode(ZelViewMaterials, 1);
    other->SetViewMode(ZelViewEdges, 0);
    other->AddViewpoint(m_viewpoint, 1);
    const auto giveBuffer = epoxy_glBufferData;
    static const auto giveTexture = epoxy_glTexImage2D;
    static int refusals = 0;
    epoxy_glBufferData = [](GLenum, GLsizeiptr, const void*, GLenum) { glEnable(GL_NONE); }; // an error
    epoxy_glTexImage2D = [](GLenum target, GLint level, GLint kind, GLsizei width, GLsizei height, GLint border,
                            GLenum format, GLenum type, const void* pixels) {
        refusals += width == 4;
        giveTexture(target, level, kind, width == 4 ? -1 : width, height, border, format, type, pixels);
    };
    EXPECT_GT(CountDifferent(draw(*other), expected), 1000);
    EXPECT_EQ(refusals, 1); // a driver may take long for each
    epoxy_glBufferData = giveBuffer;
    epoxy_glTexImage2D = giveTexture;
    EXPECT_EQ(CountDifferent(draw(*other), expected), 0);
    other->RemoveViewpoint(m_viewpoint);
    for (Zel3DRep* part : parts) {
        m_viewpoint->RemoveRep(part);
        part->Destroy();
    }
}

class Counting : public ZelMappingOperator {
public:
    using ZelMappingOperator::ComputeTextureCoordinates;
    void ComputeTextureCoordinates(const float*, const int, const float*, const int, const float*, const int,
                                   float*) const override
    {
        ++count;
    }
    mutable int count = 0;
};

TEST_F(TexturedParts, KeepTheirCoordinatesFromFrameToFrame)
{
    auto* const mapping = new Counting;
    auto* const bag = new Zel3DBagRep;
    auto* const part = new Zel3DCylinderRep({-1, 0, 0}, {1, 0, 0}, 1, nullptr);
    bag->AddChild(*part);
    bag->SetGraphicMaterial(MakeMaterial(ZelMappingOwn, mapping, false));
    bag->SetMaterialInheritance(1);
    m_viewpoint->Set({0, 0, 50}, {0, 0, -1}, {0, 1, 0});
    m_viewpoint->AddRep(bag);
    m_support->Draw();
    const int count = mapping->count;
    EXPECT_GT(count, 0);

    ZelRepPath path;
    path.AddRep(bag, 0);
    path.AddRep(part, 0);
    auto* const highlight = new ZelVizBasePathElementRep(&path, 1);
    highlight->SetHighlightMode(1, 0);
    m_viewpoint->AddRepForHighlight(highlight);
    m_support->SetShadowOnFlag(1);
    m_support->SetShadowingLight(&m_light);
    for (int frame = 0; frame < 3; ++frame) m_support->Draw();
    m_viewpoint->EmptyHighlightBag();
    highlight->Destroy();
    m_support->RemoveShadowingLight(&m_light);
    m_support->SetShadowOnFlag(0);
    const auto other = CreatePictureSupport(Width, Height);
    other->SetViewMode(ZelViewMaterials, 1);
    other->AddViewpoint(m_viewpoint, 1);
    other->Draw();
    other->RemoveViewpoint(m_viewpoint);
    m_support->Draw();
    EXPECT_EQ(mapping->count, count);

    part->Modify({-2, 0, 0}, {1, 0, 0}, 1, nullptr);
    m_support->Draw();
    EXPECT_EQ(mapping->count, 2 * count);
    m_viewpoint->RemoveRep(bag);
    bag->Destroy();
}
}
