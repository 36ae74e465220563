#include "kernel/primitives/Zel3DFaceGP.h"

#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelUnitVectorCodes.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelViz3DFaceVertexBuffer.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <utility>

// --- Life ---

Zel3DFaceGP::Zel3DFaceGP(const float* vertices, int vertexFloats, const float* normals, int normalFloats,
                         const int* triangles, int triangleCount, const int* strips, int stripCount,
                         const int* stripSizes, const int* fans, int fanCount, const int* fanSizes,
                         const float* textures, int textureDimension, char allocationMode, const float* tangents,
                         float sag)
    : m_allocationMode(static_cast<unsigned char>(allocationMode))
{
    const auto build = [&] {
        Build(const_cast<float*>(vertices), vertexFloats, const_cast<float*>(normals), normalFloats, triangles,
              std::max(triangleCount, 0), strips, std::max(stripCount, 0), stripSizes, fans, std::max(fanCount, 0),
              fanSizes, const_cast<float*>(textures), textureDimension, nullptr, const_cast<float*>(tangents),
              m_allocationMode);
        Zel3DFaceGP::ComputeBox(sag);
        return S_OK;
    };
    ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, build); // then the face has no triangles, or no bounds
}

void Zel3DFaceGP::Build(float* vertices, int vertexFloats, float* normals, int normalFloats, const int* triangles,
                        int triangleCount, const int* strips, int stripCount, const int* stripSizes, const int* fans,
                        int fanCount, const int* fanSizes, float* textures, int textureDimension, float* uv,
                        float* tangents, unsigned int bufferMode)
{
    const bool oneNormal = normalFloats == 3;
    if (vertexFloats > 0 || (normalFloats > 0 && !oneNormal))
        m_buffer = new ZelViz3DFaceVertexBuffer(unsigned(vertexFloats / 3), oneNormal ? 0 : unsigned(normalFloats / 3),
                                                vertices, oneNormal ? nullptr : normals, textures, textureDimension, uv,
                                                tangents, bufferMode);
    const auto indices = [](const int* array) { return reinterpret_cast<const unsigned int*>(array); };
    m_face = new ZelViz3DFace(indices(triangles), unsigned(triangleCount), indices(strips), unsigned(stripCount),
                              indices(stripSizes), indices(fans), unsigned(fanCount), indices(fanSizes),
                              oneNormal ? normals : nullptr);
    m_face->CompressIndices();
}

Zel3DFaceGP::~Zel3DFaceGP()
{
    if (m_buffer) m_buffer->Release();
    ZelVizPrimitive::Destroy(m_face);
    ZelVisGPUStorageManager::sFreeStorageInAllManagers(m_storageId, ZelPrimitiveSpace);
}

Zel3DFaceGP* Zel3DFaceGP::Clone() const
{
    auto copy = ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP);
    copy->CopyFace(*this);
    return copy.Detach();
}

void Zel3DFaceGP::CopyFace(const Zel3DFaceGP& other)
{
    CopyAttached(other);
    CopyBox(other);
    SetVertexBuffer(other.m_buffer);
    SetVizPrimitive(other.m_face, 1);
    m_allocationMode = other.m_allocationMode;
    m_streamByte = other.m_streamByte;
}

void Zel3DFaceGP::Empty()
{
    SetVertexBuffer(nullptr);
    if (m_face) m_face->Empty();
    ResetStorage();
}

void Zel3DFaceGP::ResetStorage()
{
    if (m_face) m_face->VerticesChanged();
    if (m_buffer) m_buffer->NoteChange(); // for whoever keeps copies of the face
    ZelVisGPUStorageManager::sResetStorageInAllManagers(m_storageId, ZelPrimitiveSpace);
}

// --- Drawing ---

void Zel3DFaceGP::Draw(ZelRender& render)
{
    if (StorageIDisValid(m_storageId)) render.UpdateFrameCounterOnGPUStorage(m_storageId, ZelPrimitiveSpace);
    render.Draw3DFace(*this);
}

int Zel3DFaceGP::DetailCulling(ZelRender* render)
{
    if (!render) return 1;
    render->SetCurrentVertexBuffer(m_buffer);
    return m_face ? m_face->DetailCulling(render) : 1;
}

// --- Mesh ---

void Zel3DFaceGP::Get(int* allocated, float** vertices, int* vertexFloats, float** normals, int* normalFloats,
                      int** triangles, int* triangleCount, int** strips, int* stripCount, int** stripSizes, int** fans,
                      int* fanCount, int** fanSizes)
{
    Zel3DBoundingGP::Get(allocated, vertices, vertexFloats, normals, normalFloats, triangles, triangleCount, strips,
                         stripCount, stripSizes, fans, fanCount, fanSizes);
    if (!m_buffer || !m_face) return;

    const ZelViz3DFace::Parts parts = m_face->GetPlainParts();
    const auto indices = [](const void* array) { return static_cast<int*>(const_cast<void*>(array)); };
    *triangles = indices(parts.triangles);
    *triangleCount = int(parts.triangleCount);
    *strips = indices(parts.strips);
    *stripCount = int(parts.stripCount);
    *stripSizes = indices(parts.stripSizes);
    *fans = indices(parts.fans);
    *fanCount = int(parts.fanCount);
    *fanSizes = indices(parts.fanSizes);

    *vertices = m_buffer->GetVertices();
    if (HasVertices()) *vertexFloats = int(3 * m_buffer->GetNumberOfVertices());
    *normals = parts.normal ? const_cast<float*>(parts.normal) : m_buffer->GetNormals();
    if (parts.normal)
        *normalFloats = 3;
    else if (HasNormals())
        *normalFloats = int(3 * m_buffer->GetNumberOfNormals());
}

void Zel3DFaceGP::GetVertices(int* allocated, float** vertices, int* vertexFloats)
{
    *allocated = 0;
    *vertices = m_buffer ? m_buffer->GetVertices() : nullptr;
    *vertexFloats = m_buffer ? int(3 * m_buffer->GetNumberOfVertices()) : 0;
}

void Zel3DFaceGP::GetUV(int* allocated, float** uv, int* uvFloats)
{
    *allocated = 0;
    *uv = m_buffer ? m_buffer->GetUV() : nullptr;
    *uvFloats = m_buffer ? int(2 * m_buffer->GetNumberOfUV()) : 0;
}

int Zel3DFaceGP::GetNVert() const
{
    if (!m_face) return 0;
    const ZelViz3DFace::Parts parts = m_face->GetParts();
    unsigned int count = 3 * parts.triangleCount;
    for (unsigned int i = 0; i < parts.stripCount; ++i) count += parts.stripSizes[i];
    for (unsigned int i = 0; i < parts.fanCount; ++i) count += parts.fanSizes[i];
    return int(count);
}

std::vector<float> Zel3DFaceGP::CollectUsedVertices() const
{
    const unsigned int count = m_buffer->GetNumberOfVertices();
    const float* const vertices = m_buffer->GetVertices();
    std::vector<float> points;
    const auto add = [&](size_t offset) { points.insert(points.end(), vertices + offset, vertices + offset + 3); };
    if (!(m_allocationMode & (ZelCopyVertices | ZelAdoptVertices))) { // the buffer may hold thousands of other faces
        m_face->ForEachTriangle(count, [&](unsigned int a, unsigned int b, unsigned int c) { add(a), add(b), add(c); });
        return points;
    }
    std::vector<bool> isUsed(count);
    m_face->ForEachTriangle(count, [&](unsigned int a, unsigned int b, unsigned int c) {
        isUsed[a / 3] = isUsed[b / 3] = isUsed[c / 3] = true;
    });
    if (std::ranges::find(isUsed, false) == isUsed.end()) return points; // ComputeBox takes the buffer as it is
    for (size_t vertex = 0; vertex < count; ++vertex)
        if (isUsed[vertex]) add(3 * vertex);
    return points;
}

void Zel3DFaceGP::ComputeBox(float sag)
{
    if (!m_buffer || !m_buffer->GetVertices()) return;
    const std::vector<float> points = m_face ? CollectUsedVertices() : std::vector<float>(); // scans have stray ones
    if (!points.empty())
        SetBox(points.data(), int(points.size()), sag);
    else if (HasVertices())
        SetBox(m_buffer->GetVertices(), int(3 * m_buffer->GetNumberOfVertices()), sag);
}

// --- Parts that come from elsewhere ---

void Zel3DFaceGP::SetVertexBuffer(ZelVizVertexBuffer* buffer)
{
    if (buffer == m_buffer) return;
    if (buffer) buffer->AddRef();
    if (m_buffer) {
        m_buffer->NoteChange();
        m_buffer->Release();
    }
    m_buffer = buffer;
    ResetStorage();
}

ZelVizPrimitive* Zel3DFaceGP::GetVizPrimitive(int& allocated)
{
    allocated = 0;
    return m_face;
}

void Zel3DFaceGP::SetVizPrimitive(ZelVizPrimitive* face, int copy)
{
    if (face == m_face && !copy) return;
    auto* next = static_cast<ZelViz3DFace*>(face);
    if (copy && next) next = new ZelViz3DFace(*next);
    ZelVizPrimitive::Destroy(m_face);
    m_face = next;
    ResetStorage();
}

void Zel3DFaceGP::ExchangeGeometry(Zel3DFaceGP& other)
{
    std::swap(m_buffer, other.m_buffer);
    std::swap(m_face, other.m_face);
    std::swap(m_allocationMode, other.m_allocationMode);
    ResetStorage();
    other.ResetStorage();
}

// --- Texture coordinates ---

void Zel3DFaceGP::GetTextureCoordinates(float** coordinates)
{
    *coordinates = m_buffer ? m_buffer->GetTextures() : nullptr;
}

void Zel3DFaceGP::GetTextureCoordinates(float** coordinates, int* dimension)
{
    GetTextureCoordinates(coordinates);
    *dimension = m_buffer ? int(m_buffer->GetNumberOfTextureCoordinates()) : 0;
}

void Zel3DFaceGP::SetTextureCoordinates(float* coordinates, int dimension, char mode)
{
    if (m_buffer) m_buffer->SetTextures(coordinates, dimension, mode);
}

void Zel3DFaceGP::SetUV(float* uv)
{
    if (m_buffer) m_buffer->SetUV(uv, m_allocationMode);
}

void Zel3DFaceGP::ComputeTextureCoordinates(const ZelMappingOperator& mapping)
{
    ComputeTextureCoordinates(&mapping, nullptr);
}

void Zel3DFaceGP::ComputeTextureCoordinates(const ZelMappingOperator* mapping, const ZelBaseUnknown* object)
{
    if (!mapping || !m_buffer || !(HasTextures() || HasVertices())) return;
    m_buffer->ComputeTextures(*mapping, object, m_face ? m_face->GetNormal() : nullptr);
    m_buffer->ComputeTangentBinormal(m_face);
    ResetStorage();
}

// --- Streaming ---

namespace {
constexpr int VizRecordSince = 1101410, StreamByteSince = 1101430;
}

void Zel3DFaceGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagFace);
    StreamRecord(streamer);
}

void Zel3DFaceGP::StreamRecord(ZelStreamer& streamer)
{
    Zel3DBoundingGP::Stream(streamer, 0);
    if (streamer.GetVersion() < VizRecordSince) {
        StreamOld(streamer);
        return;
    }
    if (streamer.GetVizPrimitives()) {
        if (m_face)
            m_face->Stream(streamer, 0);
        else
            streamer.WriteUChar(0); // reads back as an empty face
        streamer.WriteChar(m_buffer != nullptr);
        if (m_buffer) m_buffer->Stream(streamer);
    }
    if (streamer.GetVersion() >= StreamByteSince) streamer.WriteChar(m_streamByte);
}

void Zel3DFaceGP::UnStream(ZelStreamer& streamer)
{
    Zel3DBoundingGP::UnStream(streamer);
    if (streamer.GetVersion() < VizRecordSince) {
        UnStreamOld(streamer);
        return;
    }
    if (streamer.GetVizPrimitives()) {
        SetVizPrimitive(new ZelViz3DFace, 0);
        m_face->UnStream(streamer);
        char hasBuffer = 0;
        streamer.ReadChar(hasBuffer);
        if (hasBuffer) {
            auto* buffer = new ZelViz3DFaceVertexBuffer;
            SetVertexBuffer(buffer);
            buffer->Release();
            buffer->UnStream(streamer);
            m_allocationMode = ZelCopyVertices;
            if (buffer->HasNormals() || m_face->GetNormal()) m_allocationMode |= ZelCopyNormals;
            if (buffer->HasTextures()) m_allocationMode |= ZelCopyTextures;
            if (GetNVert() > 0 && m_face->GetMaxIndex() >= buffer->GetNumberOfVertices()) {
                streamer.SetCorrupted();
                m_face->Empty();
            }
        }
    }
    m_streamByte = 0;
    if (streamer.GetVersion() >= StreamByteSince) streamer.ReadChar(m_streamByte);
}

// Before viz faces, a face was a list of counts and plain arrays.
namespace {
constexpr int OldStreamByteSince = 1100700, SpareByteSince = 1100820;
}

// All of it as plain triangles: the sizes of strips had to fit where an index goes.
void Zel3DFaceGP::StreamOld(ZelStreamer& streamer) const
{
    ZelVizVertexBuffer* const buffer = m_buffer && m_buffer->GetVertices() ? m_buffer : nullptr;
    const float* const faceNormal = m_face ? m_face->GetParts().normal : nullptr;
    const float* const normals = faceNormal ? faceNormal : buffer ? buffer->GetNormals() : nullptr;
    const int vertexFloats = buffer ? int(3 * buffer->GetNumberOfVertices()) : 0;
    const int normalFloats = faceNormal ? 3 : normals ? int(3 * buffer->GetNumberOfNormals()) : 0;
    const int triangleCount = buffer && m_face ? int(m_face->CountTriangles()) : 0;
    for (const int count : {vertexFloats, normalFloats, triangleCount, 0, 0}) streamer.WriteInt(count, 0);
    if (streamer.GetVersion() >= OldStreamByteSince) streamer.WriteChar(m_streamByte);
    streamer.WriteUChar((buffer ? ZelCopyVertices : 0) | (normals ? ZelCopyNormals : 0));

    if (buffer) {
        streamer.WriteFloat(buffer->GetVertices(), vertexFloats);
        streamer.WriteUChar(buffer->GetTextures() != nullptr);
        if (buffer->GetTextures()) streamer.WriteFloat(buffer->GetTextures(), vertexFloats);
        if (streamer.GetVersion() > SpareByteSince) streamer.WriteUChar(0);
    }
    for (int i = 0; i < normalFloats; ++i) streamer.WriteShort(ZelVizScaledComponent(normals[i]));
    if (triangleCount > 0)
        m_face->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            for (const unsigned int offset : {a, b, c}) streamer.packc(int(offset / 3));
        });
    const bool hasUV = buffer && buffer->GetUV();
    streamer.WriteUChar(hasUV);
    if (hasUV) streamer.WriteFloat(buffer->GetUV(), 2 * vertexFloats / 3);
}

void Zel3DFaceGP::UnStreamOld(ZelStreamer& streamer)
{
    constexpr int codedSince = 1000500, shortNormalsSince = 1000800, vertexNumbersSince = 1100600;
    const int version = streamer.GetVersion();
    int vertexFloats = 0, normalFloats = 0, triangleCount = 0, stripCount = 0, fanCount = 0;
    for (int* count : {&vertexFloats, &normalFloats, &triangleCount, &stripCount, &fanCount}) streamer.ReadInt(*count);
    if (version >= OldStreamByteSince) streamer.ReadChar(m_streamByte);
    streamer.ReadUChar(m_allocationMode);

    const auto readFloats = [&](int count) {
        std::vector<float> values(size_t(streamer.CheckCount(count, sizeof(float))));
        if (!values.empty()) streamer.ReadFloat(values.data(), int(values.size()));
        return values;
    };
    std::vector<float> vertices, textures, normals, uv;
    unsigned char marker = 0;
    if (HasVertices()) {
        vertices = readFloats(vertexFloats);
        streamer.ReadUChar(marker);
        if (marker) textures = readFloats(vertexFloats);
        if (version > SpareByteSince) streamer.ReadUChar(marker);
    }
    if (HasNormals() && version > shortNormalsSince) {
        std::vector<short> coded(size_t(streamer.CheckCount(normalFloats, sizeof(short))));
        if (!coded.empty()) streamer.ReadShort(coded.data(), int(coded.size()));
        for (const short value : coded) normals.push_back(float(value) * (1.0f / 32767.0f));
    } else if (HasNormals()) {
        normals = readFloats(normalFloats);
    }

    // Indices: vertex numbers since 1100600, float offsets before; a vertex that isn't there would be read outside.
    const auto limit = unsigned(vertices.size());
    const auto readIndices = [&](int64_t count, bool sizes) {
        std::vector<int> values;
        if (version > codedSince) {
            values.resize(size_t(streamer.CheckIndexCount(count)));
            if (!values.empty())
                streamer.ReadIndexArray(reinterpret_cast<unsigned int*>(values.data()), int(values.size()), 1, ~0u);
        } else {
            values.resize(size_t(streamer.CheckCount(count, sizeof(int))));
            if (!values.empty()) streamer.ReadInt(values.data(), int(values.size()));
        }
        if (sizes) {
            const auto isNegative = [](int size) { return size < 0; };
            if (std::none_of(values.begin(), values.end(), isNegative)) return values;
            streamer.SetCorrupted();
            return std::vector<int>();
        }
        for (int& value : values) {
            const uint64_t offset = uint64_t(unsigned(value)) * (version >= vertexNumbersSince ? 3 : 1);
            const bool inside = limit == 0 || offset + 3 <= limit;
            if (!inside) streamer.SetCorrupted();
            value = inside ? int(offset) : 0;
        }
        return values;
    };
    const auto sumOf = [](const std::vector<int>& sizes) {
        int64_t sum = 0;
        for (const int size : sizes) sum += size;
        return sum;
    };
    const std::vector<int> triangles = readIndices(3 * int64_t(triangleCount), false);
    std::vector<int> stripSizes = readIndices(stripCount, true);
    const std::vector<int> strips = readIndices(sumOf(stripSizes), false);
    std::vector<int> fanSizes = readIndices(fanCount, true);
    const std::vector<int> fans = readIndices(sumOf(fanSizes), false);
    if (int64_t(strips.size()) != sumOf(stripSizes)) stripSizes.clear();
    if (int64_t(fans.size()) != sumOf(fanSizes)) fanSizes.clear();

    streamer.ReadUChar(marker);
    if (marker) uv = readFloats(int(2 * int64_t(vertexFloats) / 3));

    m_allocationMode &= ~(ZelCopyTextures | ZelAdoptTextures);
    if (!textures.empty()) m_allocationMode |= ZelCopyTextures;
    const auto data = [](std::vector<float>& array) { return array.empty() ? nullptr : array.data(); };
    SetVertexBuffer(nullptr);
    SetVizPrimitive(nullptr, 0);
    Build(data(vertices), int(vertices.size()), data(normals), int(normals.size()), triangles.data(),
          int(triangles.size() / 3), strips.data(), int(stripSizes.size()), stripSizes.data(), fans.data(),
          int(fanSizes.size()), fanSizes.data(), data(textures), 3, data(uv), nullptr,
          ZelCopyVertices | ZelCopyNormals | ZelCopyTextures);
}
