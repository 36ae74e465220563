#include "kernel/streaming/ZelStreamer.h"

#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/ZelGraphicMaterial.h"

#include <algorithm>
#include <string_view>

using namespace zel;

namespace {

constexpr unsigned char FirstTag = 'a';

// The order is the one of the class names; the tags in the streams have numbers of their own.
constexpr struct {
    const char* name;
    unsigned char code;
} repClasses[ZelStreamerClassNames::Count] = {
    {"Zel3DAxisRep", 0},
    {"Zel3DBagRep", 1},
    {"Zel3DCurvedPipeRep", 2},
    {"Zel3DCustomRep", 3},
    {"Zel3DCylinderRep", 4},
    {"Zel3DLodRep", 5},
    {"ZelSurfacicRep", 6},
    {"Zel3DLineRep", 7},
    {"Zel2DCustomRep", 16},
    {"Zel2DBagRep", 15},
    {"Zel3DCurveRep", 17},
    {"Zel3DPointRep", 18},
    {"Zel3DPlanRep", 19},
    {"ZelMonoWireRep", 23},
    {"Zel2DTo3DRep", 40},
    {"ZelWQSRep", 48},
    {"ZelVizVoxelRep", 49},
    {"Zel3DSemanticBagRep", 50},
    {"ZelVizVertexBufferRep", 51},
    {"ZelVizSurfacicRepProxy", 52},
    {"ZelSmartWQSRep", 53},
    {"Zel2DScissorBagRep", 55},
    {"Zel2DPointRep", 56},
    {"Zel3DFilterBagRep", 57},
    {"Zel3DArcEllipseRep", 62},
    {"Zel3DArcCircleRep", 61},
    {"Zel3DAxisSystemRep", 64},
    {"Zel3DBagRepWithToleranceScale", 66},
    {"Zel2DLineRep", 73},
    {"Zel2DArcCircleRep", 74},
    {"Zel2DArcEllipseRep", 75},
    {"Zel2DArrowSymbolRep", 76},
    {"Zel2DPolygonRep", 77},
    {"Zel2DImagePixelRep", 78},
    {"Zel2DPerforatedPolygonRep", 79},
    {"Zel3DFilterBagRepWithToleranceScale", 82},
};

char* newText(const char* text, size_t length)
{
    char* const copy = new char[length + 1]();
    if (text) std::memcpy(copy, text, length);
    return copy;
}

uint64_t keyOf(const ZelGraphicAttributeSet& set) { return uint64_t(set.attributes) << 32 | set.rgba; }

bool hasOwnColor(const ZelGraphicAttributeSet& set) { return set.attributes >> 24 == 255; }
}

const ZelStreamerClassNames ZelStreamer::_classNames;

const char* ZelStreamerClassNames::operator[](int index) const
{
    return index >= 0 && index < Count ? repClasses[index].name : nullptr;
}

bool ZelStreamer::WriteClassName(const char* name)
{
    for (const auto& repClass : repClasses)
        if (name && std::string_view(name) == repClass.name) {
            Put(static_cast<unsigned char>(FirstTag + repClass.code));
            return true;
        }
    return false;
}

void ZelStreamer::ReadClassName(char*& name)
{
    if (m_version < ZelWqsCompactIntegers) {
        int length;
        ReadInt(length);
        length = CheckCount(length, 1);
        name = newText(length ? Take(unsigned(length), 1) : nullptr, size_t(length));
        return;
    }
    const int code = Get<unsigned char>() - FirstTag;
    for (const auto& repClass : repClasses)
        if (repClass.code == code) name = newText(repClass.name, std::strlen(repClass.name));
}

int ZelStreamer::ReadClassIndex()
{
    if (m_version < ZelWqsCompactIntegers) {
        char* text = nullptr;
        ReadClassName(text);
        const std::unique_ptr<char[]> name(text);
        for (int i = 0; i < ZelStreamerClassNames::Count; ++i)
            if (std::string_view(name.get()) == repClasses[i].name) return i;
        return -1;
    }
    const int code = Get<unsigned char>() - FirstTag;
    for (int i = 0; i < ZelStreamerClassNames::Count; ++i)
        if (repClasses[i].code == code) return i;
    return -1;
}

void ZelStreamer::ForgetSharedObjects()
{
    const auto release = [](auto* object) {
        object->SubReference();
        object->Destroy();
    };
    for (const SharedObject& shared : m_shared) {
        if (shared.kind == SharedKind::Material) release(static_cast<ZelGraphicMaterial*>(shared.object));
        if (shared.kind == SharedKind::TextureImage) release(static_cast<ZelTexturePixelImage*>(shared.object));
    }
    m_shared.clear();
    m_sharedIndices.clear();
}

int ZelStreamer::GetMultiRefIndex(const void* object) const
{
    const auto found = m_sharedIndices.find(object);
    return found == m_sharedIndices.end() ? -1 : found->second;
}

int ZelStreamer::RegisterObject(void* object)
{
    const int index = int(m_shared.size());
    m_shared.push_back({object});
    m_sharedIndices.try_emplace(object, index);
    return index;
}

int ZelStreamer::IsValidIndex(int i)
{
    const int count = int(m_shared.size());
    if (i >= 0 && i < count) return 1;
    if (i != count) m_corrupted = true; // new objects come one after the other
    m_shared.emplace_back();
    return 0;
}

void ZelStreamer::AddMultiRefObject(void* object, int i, SharedKind kind)
{
    if (i < 0 || i >= int(m_shared.size())) return;
    if (!object || m_shared[size_t(i)].object) return; // each is added once
    if (kind == SharedKind::Material) static_cast<ZelGraphicMaterial*>(object)->AddReference();
    if (kind == SharedKind::TextureImage) static_cast<ZelTexturePixelImage*>(object)->AddReference();
    m_shared[size_t(i)] = {object, kind};
    m_sharedIndices.try_emplace(object, i);
}

void* ZelStreamer::GetMultiRefObject(int i, SharedKind kind) const
{
    if (i < 0 || i >= int(m_shared.size()) || m_shared[size_t(i)].kind != kind) return nullptr;
    return m_shared[size_t(i)].object;
}

void ZelStreamer::WriteAttribute(const ZelGraphicAttributeSet& set)
{
    PushStat("Graphic Attribute");
    if (m_options & AttributeTable) {
        const int count = int(m_attributes.size()), vertexCount = m_vertexCount;
        const auto [entry, isNew] = m_attributeIndices.try_emplace(keyOf(set), count);
        SetNumberOfVertices(count + 1); // the count itself announces a new set
        if (count > 0) packc(entry->second);
        if (isNew) {
            m_attributes.push_back(set);
            Put(set.attributes);
            if (hasOwnColor(set)) Put(set.rgba);
        }
        SetNumberOfVertices(vertexCount);
    } else {
        const uint32_t words[] = {set.attributes, set.rgba};
        PutArray(words, 2);
    }
    PopStat();
}

void ZelStreamer::ReadAttribute(ZelGraphicAttributeSet& set)
{
    if (!(m_options & AttributeTable)) {
        uint32_t words[2];
        GetArray(words, 2);
        set = {words[0], words[1]};
        return;
    }
    const unsigned int count = unsigned(m_attributes.size());
    const int vertexCount = m_vertexCount;
    SetNumberOfVertices(int(count) + 1);
    unsigned int i = 0;
    if (count > 0) unpackc(i);
    SetNumberOfVertices(vertexCount);
    if (i < count) {
        set = m_attributes[i];
    } else if (i > count) {
        m_corrupted = true;
        set = {};
    } else {
        set = {Get<uint32_t>(), 255};
        if (hasOwnColor(set)) set.rgba = Get<uint32_t>();
        m_attributes.push_back(set);
    }
}

void ZelStreamer::PopMappingOperator()
{
    if (!m_mappings.empty()) m_mappings.pop_back();
}

void* ZelStreamer::CreateTemporaryBuffer(unsigned int size)
{
    TemporaryBuffer* tooSmall = nullptr;
    for (TemporaryBuffer& buffer : m_temporaries) {
        if (buffer.inUse) continue;
        if (buffer.size >= size) {
            buffer.inUse = true;
            return buffer.memory.get();
        }
        tooSmall = &buffer;
    }
    TemporaryBuffer fresh{std::make_unique_for_overwrite<char[]>(size), size};
    TemporaryBuffer& place = tooSmall ? *tooSmall : m_temporaries.emplace_back();
    place = std::move(fresh);
    return place.memory.get();
}

void ZelStreamer::ReleaseTemporaryBuffer(void* buffer)
{
    for (TemporaryBuffer& lent : m_temporaries)
        if (buffer && lent.memory.get() == buffer) lent.inUse = false;
}
