// Faces in files: the present record, the one of older files, and damaged ones.
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>
#include <random>

#include <gtest/gtest.h>

namespace {
const float square[] = {0, 0, 0, 2, 0, 0, 2, 4, 0, 0, 4, 0};
constexpr int vertexCount = 300; // of the whole file: indices have two bytes
const float up[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};

ZelRef<Zel3DFaceGP> MakeFace(bool isPlanar)
{
    const int triangles[] = {0, 3, 6}, strip[] = {0, 3, 9, 6}, length[] = {4};
    auto* face = isPlanar ? new Zel3DPlanarFaceGP(square, 12, up, triangles, 1, strip, 1, length, strip, 1, length,
                                                  square, 3, 0x15)
                          : new Zel3DFaceGP(square, 12, up, 12, triangles, 1, strip, 1, length, strip, 1, length,
                                            square, 3, 0x15, nullptr);
    return ZelRef<Zel3DFaceGP>::Take(face);
}

// Everything that a render would read of the face.
std::vector<float> ContentOf(Zel3DFaceGP& face)
{
    std::vector<float> content;
    ZelVizVertexBuffer* buffer = face.GetVertexBuffer();
    if (!buffer || !face.GetVizFace()) return content;
    const float* normal = face.GetVizFace()->GetNormal();
    const float *vertices = buffer->GetVertices(), *textures = buffer->GetTextures();
    face.GetVizFace()->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        for (const unsigned int offset : {a, b, c}) {
            if (vertices) content.insert(content.end(), vertices + offset, vertices + offset + 3);
            if (textures) content.insert(content.end(), textures + offset, textures + offset + 3);
            if (!normal && offset < 3 * buffer->GetNumberOfNormals())
                content.insert(content.end(), buffer->GetNormals() + offset, buffer->GetNormals() + offset + 3);
        }
    });
    if (normal) content.insert(content.end(), normal, normal + 3);
    return content;
}

ZelRef<Zel3DFaceGP> Read(std::string bytes, int version, bool* isCorrupted = nullptr)
{
    ZelStreamer in(bytes.data(), int(bytes.size()));
    in.SetVersion(version);
    in.SetNumberOfVertices(vertexCount);
    auto face = ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP);
    face->UnStream(in);
    if (isCorrupted) *isCorrupted = in.IsCorrupted();
    return face;
}

void SurvivesDamage(const std::string& record, int version)
{
    for (size_t size = 0; size < record.size(); ++size) ContentOf(*Read(record.substr(0, size), version));
    std::mt19937 random(5);
    for (int i = 0; i < 5000; ++i) {
        std::string damaged = record;
        for (int k = 0; k < 2; ++k) damaged[random() % damaged.size()] = char(random());
        ContentOf(*Read(damaged, version));
    }
}

TEST(FaceRecord, ReadsBackAndSurvivesDamage)
{
    for (const bool isPlanar : {false, true})
        for (const int version : {1100600, 1101400, 1101410, 1101430, 1101910}) {
            const auto face = MakeFace(isPlanar);
            ZelStreamer stream;
            stream.SetVersion(version);
            stream.SetNumberOfVertices(vertexCount);
            face->Stream(stream, 0);
            const std::string record(stream.GetBuffer(), size_t(stream.GetSize()));
            bool isCorrupted = true;
            const auto copy = Read(record, version, &isCorrupted);
            EXPECT_FALSE(isCorrupted);
            const std::vector<float> content = ContentOf(*face), read = ContentOf(*copy);
            ASSERT_EQ(read.size(), content.size());
            for (size_t i = 0; i < read.size(); ++i) ASSERT_NEAR(read[i], content[i], 1e-3) << version << ' ' << i;
            EXPECT_EQ(copy->GetSphereRadius(), face->GetSphereRadius());
            SurvivesDamage(record, version);
        }
}

TEST(FaceRecord, StandsAloneWithoutTheCountOfItsVertices)
{
    const auto face = MakeFace(false);
    ZelStreamer stream;
    face->Stream(stream, 0);
    stream.Reset();
    const auto copy = ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP);
    copy->UnStream(stream);
    EXPECT_FALSE(stream.IsCorrupted());
    EXPECT_EQ(ContentOf(*copy).size(), ContentOf(*face).size());
}

TEST(FaceRecord, SmallSurfacesOfFormerVersionsGetTheirSphereFromTheirBox)
{
    class Former : public Zel3DBoundingGP {
    public:
        Former()
        {
            const float corners[] = {1, 1, 1, 1.0002f, 1.0004f, 1};
            SetBox(corners, 6, 1);
            SetSphere(GetBoxCenter(), 0);
        }
    } former, read;
    ZelStreamer streamer;
    former.Stream(streamer, 0);
    ZelStreamer reader(streamer.GetBuffer(), int(streamer.GetSize()));
    read.UnStream(reader);
    EXPECT_NEAR(read.GetSphereRadius(), 0.000223f, 1e-6);
}

TEST(FaceRecord, StripsOfNegativeSizeAreDamage)
{
    constexpr int version = 1000500;
    for (const int second : {4, -1, -1000}) {
        ZelStreamer stream;
        stream.SetVersion(version);
        Zel3DFaceGP().Zel3DBoundingGP::Stream(stream, 0);
        const int counts[] = {12, 0, 0, 2, 0}, sizes[] = {4, second}, strips[] = {0, 3, 9, 6, 0, 3, 9, 6};
        stream.WriteInt(counts, 5);
        stream.WriteUChar(ZelCopyVertices);
        stream.WriteFloat(square, 12);
        stream.WriteUChar(0); // no texture coordinates
        stream.WriteInt(sizes, 2);
        stream.WriteInt(strips, 8);
        stream.WriteUChar(0); // no UV
        bool isCorrupted = false;
        const auto face = Read({stream.GetBuffer(), size_t(stream.GetSize())}, version, &isCorrupted);
        EXPECT_EQ(isCorrupted, second < 0) << second;
        EXPECT_EQ(face->GetNVert(), second < 0 ? 0 : 8) << second;
    }
    // As wrong in a program: no triangles, and nothing is thrown.
    const int triangle[] = {0, 3, 6};
    const auto face = ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(square, 12, up, 12, triangle, -1, nullptr, 0, nullptr,
                                                                nullptr, 0, nullptr, nullptr, 0, 0x15, nullptr));
    EXPECT_EQ(face->GetNVert(), 0);
}

TEST(FaceRecord, OlderFilesHavePlainArrays)
{
    for (const int version : {1000500, 1000800, 1100100, 1100600, 1100820, 1101400}) {
        ZelStreamer stream;
        stream.SetVersion(version);
        stream.SetNumberOfVertices(vertexCount);
        Zel3DFaceGP().Zel3DBoundingGP::Stream(stream, 0);
        for (const int count : {12, 12, 1, 0, 0})
            if (version < 1100600)
                stream.WriteInt(&count, 1);
            else
                stream.WriteInt(count, 0);
        if (version >= 1100700) stream.WriteChar(1);
        stream.WriteUChar(ZelCopyVertices | ZelCopyNormals);
        stream.WriteFloat(square, 12);
        stream.WriteUChar(0); // no texture coordinates
        if (version > 1100820) stream.WriteUChar(0);
        for (const float component : up)
            if (version > 1000800)
                stream.WriteShort(short(component * 32767));
            else
                stream.WriteFloat(component);
        const unsigned int corners[] = {0, 1, 2};
        for (const unsigned int corner : corners) {
            const int stored = int(version >= 1100600 ? corner : 3 * corner);
            if (version > 1000500)
                stream.packc(stored);
            else
                stream.WriteInt(&stored, 1);
        }
        stream.WriteUChar(0); // no UV
        const std::string record(stream.GetBuffer(), size_t(stream.GetSize()));
        bool isCorrupted = true;
        const auto face = Read(record, version, &isCorrupted);
        EXPECT_FALSE(isCorrupted) << version;
        ASSERT_EQ(ContentOf(*face).size(), 18u) << version;
        EXPECT_EQ(ContentOf(*face)[12], 2) << version;
        EXPECT_EQ(ContentOf(*face)[17], 1) << version;
        SurvivesDamage(record, version);
    }
}
}
