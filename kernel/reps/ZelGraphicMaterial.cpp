#include "kernel/reps/ZelGraphicMaterial.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/TextureMark.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelMaterialNotification.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelCallbackManager.h"
#include "platform/threads/ZelMutex.h"

#include <algorithm>
#include <iterator>
#include <mutex>

using namespace zel;

namespace {
constexpr int MostComponents = 4;
constexpr float White[] = {1, 1, 1};

// Files are read on several threads, and their materials share textures.
ZelMutex GraphicMaterialUnstreamMutex;

std::atomic<unsigned> s_coverChanges;

template<class T, size_t N> bool isIndexOf(const T (&)[N], int index) { return index >= 0 && index < int(N); }

ZelTextureFilter firstFilter(ZelTextureFilter filter)
{
    return filter == ZelTextureNearest ? ZelTextureNearest : ZelTextureLinear;
}

ZelTextureFilter secondFilter(ZelTextureFilter filter)
{
    return filter >= ZelTextureNearest && filter <= ZelTextureLinearMipmapLinear ? filter
                                                                                 : ZelTextureLinearMipmapLinear;
}

int imageComponent(int component) { return component >= 0 && component <= 4 ? component : 0; }
}

// --- Life ---

ZelGraphicMaterial::ZelGraphicMaterial() = default;

ZelGraphicMaterial::ZelGraphicMaterial(const float* ambientColor, const float* diffuseColor, const float* specularColor,
                                       const float shininess, const float ambient, const float diffuse,
                                       const float specular, const float transparency, const float reflection)
    : m_propertiesActive(1)
{
    const float* const colors[] = {ambientColor, diffuseColor, specularColor};
    for (int type = 0; type < 3; ++type) {
        const float* const color = colors[type] ? colors[type] : White;
        ZelGraphicMaterial::SetColor(ZelColorType(type), color[0], color[1], color[2]);
    }
    const float coefficients[] = {ambient, diffuse, specular, transparency, shininess, reflection};
    for (int type = 0; type < 6; ++type)
        ZelGraphicMaterial::SetCoefficient(ZelCoefficientType(type), coefficients[type]);
}

ZelGraphicMaterial::ZelGraphicMaterial(ZelTexturePixelImage* image, const ZelTextureFunction function,
                                       const ZelTextureFilter filterA, const ZelTextureFilter filterB,
                                       const ZelMappingFunction mapping, const ZelTextureWrapping wrappingS,
                                       const ZelTextureWrapping wrappingT, const float* color,
                                       ZelMappingOperator* mappingOperator)
    : m_function(function), m_filterA(firstFilter(filterA)), m_filterB(secondFilter(filterB)),
      m_mapping(mapping), m_wrappings{wrappingS, wrappingT}
{
    if (!color) color = White;
    ZelGraphicMaterial::SetColor(ZelColorTexture, color[0], color[1], color[2]);
    ZelGraphicMaterial::SetTextureImage(image);
    ZelGraphicMaterial::SetMappingOperator(mappingOperator);
}

ZelGraphicMaterial::ZelGraphicMaterial(const ZelGraphicMaterial& source)
    : ZelEventSubscriber(), m_propertiesActive(source.m_propertiesActive), m_extraComponents(source.m_extraComponents)
{
    std::copy_n(source.m_coefficients, std::size(m_coefficients), m_coefficients);
    ZelGraphicMaterial::SetTextureImage(source.m_image);
    CopyTextureSettings(source);
    ZelGraphicMaterial::SetMappingOperator(source.m_operator);
    m_knownCover = GetCover();
}

ZelGraphicMaterial& ZelGraphicMaterial::operator=(const ZelGraphicMaterial& source)
{
    if (&source == this) return *this;
    std::copy_n(source.m_coefficients, std::size(m_coefficients), m_coefficients);
    m_propertiesActive = source.m_propertiesActive;
    const bool sameObjects = m_image == source.m_image && m_operator == source.m_operator;
    CopyTextureSettings(source); // before anybody is told
    SetTextureImage(source.m_image);
    m_extraComponents = source.m_extraComponents;
    SetMappingOperator(source.m_operator);
    if (sameObjects) SendMaterialNotification(ZelMaterialChanged); // else the setters have told
    return *this;
}

void ZelGraphicMaterial::CopyTextureSettings(const ZelGraphicMaterial& source)
{
    std::copy_n(&source.m_colors[0][0], sizeof m_colors / sizeof(float), &m_colors[0][0]);
    std::copy_n(&source.m_planes[0][0], sizeof m_planes / sizeof(float), &m_planes[0][0]);
    std::copy_n(source.m_wrappings, std::size(m_wrappings), m_wrappings);
    m_imageComponent = source.m_imageComponent;
    m_function = source.m_function;
    m_filterA = source.m_filterA;
    m_filterB = source.m_filterB;
    m_mapping = source.m_mapping;
    m_shaderEffect = source.m_shaderEffect;
}

namespace {
template<class T> void giveBack(ZelGraphicMaterial& material, T*& object, ZelCallback& callback)
{
    if (!object) return;
    material.RemoveCallback(object, callback);
    object->SubReference();
    object->Destroy();
    object = nullptr;
    callback = 0;
}

// False when nothing changes.
template<class T> bool exchange(ZelGraphicMaterial& material, T*& held, ZelCallback& callback, T* next)
{
    if (next == held) return false;
    giveBack(material, held, callback);
    if (next) {
        next->AddReference();
        callback = material.AddCallback(next, ZelMaterialNotification::ClassName(), &ZelGraphicMaterial::AnalysisCB);
    }
    held = next;
    return true;
}
}

ZelGraphicMaterial::~ZelGraphicMaterial()
{
    giveBack(*this, m_image, m_imageCallback);
    giveBack(*this, m_operator, m_operatorCallback);
}

int ZelGraphicMaterial::Destroy(ZelGraphicMaterial* material)
{
    if (!material || material->m_owners != 0 || ZelVisualizationScheduler::DestroyMaterial(material)) return 1;
    material->Release();
    return 0;
}

// --- Colours and coefficients ---

void ZelGraphicMaterial::SetColor(const ZelColorType type, float r, float g, float b)
{
    if (isIndexOf(m_colors, type)) {
        const float color[] = {r, g, b};
        for (int i = 0; i < 3; ++i) m_colors[type][i] = std::clamp(color[i], 0.0f, 1.0f);
    }
    SendMaterialNotification(ZelMaterialChanged);
}

void ZelGraphicMaterial::GetColor(const ZelColorType type, float& r, float& g, float& b) const
{
    if (!isIndexOf(m_colors, type)) return;
    r = m_colors[type][0];
    g = m_colors[type][1];
    b = m_colors[type][2];
}

float ZelGraphicMaterial::GetCoefficient(const ZelCoefficientType type) const
{
    return isIndexOf(m_coefficients, type) ? m_coefficients[type] : 0;
}

void ZelGraphicMaterial::SetCoefficient(const ZelCoefficientType type, float value)
{
    if (isIndexOf(m_coefficients, type)) m_coefficients[type] = std::clamp(value, 0.0f, 1.0f);
    SendMaterialNotification(ZelMaterialChanged);
}

void ZelGraphicMaterial::SetMaterialPropertiesActivation(const int on)
{
    m_propertiesActive = on;
    SendMaterialNotification(ZelMaterialChanged);
}

ZelGraphicMaterial::Cover ZelGraphicMaterial::GetCover() const
{
    if (m_propertiesActive && GetCoefficient(ZelCoefficientTransparency) > 0) return Cover::Glass;
    const ZelTexturePixelImage* const image = GetTextureImage();
    if (m_function && image && image->IsTransparent()) return Cover::Glass;
    return m_propertiesActive ? Cover::Opaque : Cover::OfColor;
}

unsigned ZelGraphicMaterial::GetCoverChangeCount() { return s_coverChanges; }

// --- Texture ---

void ZelGraphicMaterial::SetTextureImage(ZelTexturePixelImage* image)
{
    const bool isFirst = !m_image;
    if (!exchange(*this, m_image, m_imageCallback, image)) return;
    if (isFirst) MappingChanged();
    SendMaterialNotification(ZelMaterialChanged);
    if (GetComposantNumber() > MostComponents) AddComposantInTextEnv(0);
}

int ZelGraphicMaterial::GetDimTextureImage() const
{
    if (!m_image) return 0;
    int width = 0, height = 0;
    m_image->GetSize(width, height);
    return height == 1 ? 1 : 2;
}

void ZelGraphicMaterial::SetTextureImageComponent(int component)
{
    m_imageComponent = imageComponent(component);
    SendMaterialNotification(ZelMaterialChanged);
}

void ZelGraphicMaterial::SetTextureFunction(const ZelTextureFunction function)
{
    m_function = function;
    SendMaterialNotification(ZelMaterialChanged);
}

void ZelGraphicMaterial::SetTextureFilter(const ZelTextureFilter a, const ZelTextureFilter b)
{
    m_filterA = firstFilter(a);
    m_filterB = secondFilter(b);
    SendMaterialNotification(ZelMaterialChanged);
}

void ZelGraphicMaterial::GetTextureFilter(ZelTextureFilter& a, ZelTextureFilter& b) const
{
    a = m_filterA;
    b = m_filterB;
}

void ZelGraphicMaterial::SetTextureWrapping(const ZelComposanteName component, const ZelTextureWrapping wrapping)
{
    if (isIndexOf(m_wrappings, component)) m_wrappings[component] = wrapping;
    SendMaterialNotification(ZelMaterialChanged);
}

ZelTextureWrapping ZelGraphicMaterial::GetTextureWrapping(const ZelComposanteName component) const
{
    return isIndexOf(m_wrappings, component) ? m_wrappings[component] : ZelTextureClamp;
}

void ZelGraphicMaterial::AddComposantInTextEnv(int count)
{
    m_extraComponents = count > 0 && count <= MostComponents - GetDimTextureImage() ? count : 0;
}

void ZelGraphicMaterial::SetMappingFunction(const ZelMappingFunction mapping)
{
    if (mapping != m_mapping && m_image) m_image->SetImagePixelsModification(); // prepared differently
    m_mapping = mapping;
    SendMaterialNotification(ZelMaterialChanged);
}

void ZelGraphicMaterial::SetMappingOperator(ZelMappingOperator* mappingOperator)
{
    if (!exchange(*this, m_operator, m_operatorCallback, mappingOperator)) return;
    MappingChanged();
    SendMaterialNotification(ZelMappingOperatorReplaced);
}

ZelMutex& ZelGraphicMaterial::GetMappingLock()
{
    static constinit ZelMutex lock;
    return lock;
}

void ZelGraphicMaterial::MappingChanged() { m_mappingChange = TextureMark::GetNextChange(); }

void ZelGraphicMaterial::GetPlanar(const ZelComposanteName component, float& a, float& b, float& c, float& d) const
{
    if (!isIndexOf(m_planes, component)) return;
    const float* const plane = m_planes[component];
    a = plane[0];
    b = plane[1];
    c = plane[2];
    d = plane[3];
}

void ZelGraphicMaterial::SetPlanar(const ZelComposanteName component, const float a, const float b, const float c,
                                   const float d)
{
    if (isIndexOf(m_planes, component)) {
        float* const plane = m_planes[component];
        plane[0] = a, plane[1] = b, plane[2] = c, plane[3] = d;
    }
    SendMaterialNotification(ZelMaterialChanged);
}

// --- Notifications ---

void ZelGraphicMaterial::SendMaterialNotification(ZelMaterialNotificationType type)
{
    const Cover cover = GetCover();
    if (m_knownCover.exchange(cover) != cover && m_owners > 0) ++s_coverChanges;
    const auto notification = ZelRef<ZelMaterialNotification>::Take(new ZelMaterialNotification(type));
    GetCallbackManager()->DispatchCallbacks(notification.Get(), this);
}

void ZelGraphicMaterial::AnalysisCB(const char*, void*, ZelNotification* notification, void*, long id)
{
    if (!notification) return;
    if (id == m_operatorCallback) MappingChanged();
    SendMaterialNotification(static_cast<ZelMaterialNotification*>(notification)->GetMaterialNotificationType());
}

// --- Streams ---

void ZelGraphicMaterial::Stream(ZelStreamer& streamer, int)
{
    streamer.WriteInt(m_propertiesActive, 0);
    streamer.WriteFloat(m_colors[0], 9);
    streamer.WriteFloat(m_coefficients[ZelCoefficientShininess]);
    streamer.WriteFloat(m_coefficients, 4);
    streamer.WriteFloat(m_coefficients[ZelCoefficientReflection]);
    StreamTexture(streamer);
    for (const int value : {m_imageComponent, int(m_function), int(m_filterA), int(m_filterB), int(m_mapping),
                            int(m_wrappings[0]), int(m_wrappings[1]), m_extraComponents})
        streamer.WriteInt(value, 0);
    streamer.WriteFloat(m_colors[ZelColorTexture], 3);
    streamer.WriteFloat(m_planes[0], 16);
}

void ZelGraphicMaterial::UnStream(ZelStreamer& streamer)
{
    streamer.ReadInt(m_propertiesActive);
    streamer.ReadFloat(m_colors[0], 9);
    streamer.ReadFloat(m_coefficients[ZelCoefficientShininess]);
    streamer.ReadFloat(m_coefficients, 4);
    streamer.ReadFloat(m_coefficients[ZelCoefficientReflection]);
    UnStreamTexture(streamer);
    int values[8];
    for (int& value : values) streamer.ReadInt(value);
    m_imageComponent = imageComponent(values[0]);
    m_function = ZelTextureFunction(values[1]);
    m_filterA = firstFilter(ZelTextureFilter(values[2]));
    m_filterB = secondFilter(ZelTextureFilter(values[3]));
    m_mapping = ZelMappingFunction(values[4]);
    m_wrappings[0] = ZelTextureWrapping(values[5]);
    m_wrappings[1] = ZelTextureWrapping(values[6]);
    AddComposantInTextEnv(values[7]);
    streamer.ReadFloat(m_colors[ZelColorTexture], 3);
    streamer.ReadFloat(m_planes[0], 16);
    m_knownCover = GetCover();
}

void ZelGraphicMaterial::StreamTexture(ZelStreamer& streamer)
{
    const bool isWritten = m_image && streamer.GetTextures();
    streamer.WriteUChar(isWritten);
    if (!isWritten) return;
    const bool shared = m_image->GetReferenceNumber() > 1;
    streamer.WriteUChar(shared);
    if (shared) {
        const int known = streamer.FindRegisteredObject(m_image);
        streamer.WriteInt(known >= 0 ? known : streamer.RegisterObject(m_image), 0);
        if (known >= 0) return;
    }
    m_image->Stream(streamer, 0, ZelStreamRaw);
}

namespace {
bool isSame(ZelTexturePixelImage& a, ZelTexturePixelImage& b)
{
    int widths[2], heights[2];
    a.GetSize(widths[0], heights[0]);
    b.GetSize(widths[1], heights[1]);
    if (widths[0] != widths[1] || heights[0] != heights[1] || a.GetFormat() != b.GetFormat()) return false;
    ZelStreamer records[2];
    a.Stream(records[0], 0, ZelStreamRaw);
    b.Stream(records[1], 0, ZelStreamRaw);
    return records[0].GetSize() == records[1].GetSize() &&
           std::equal(records[0].GetBuffer(), records[0].GetBuffer() + records[0].GetSize(), records[1].GetBuffer());
}

// The same texture that is there already takes the place of the one read. Another one may have its name: then the
// material keeps its own, and nobody else finds it.
ZelTexturePixelImage* readImage(ZelStreamer& streamer)
{
    auto* const image = new ZelTexturePixelImage(1, 1, ZelPixelImageGrey);
    image->UnStream(streamer);
    if (ZelTexturePixelImage* const listed = ZelTexturePixelImage::GetImageFromList(image->GetPathName())) {
        if (streamer.IsCorrupted() || !isSame(*image, *listed)) return image;
        image->Destroy();
        return listed;
    }
    // A damaged image must not become the one that later files find under its name. One without a name is found by
    // nobody: it ends with its materials.
    if (!streamer.IsCorrupted() && !image->GetPathName().IsEmpty()) ZelTexturePixelImage::AddList(image);
    return image;
}
}

void ZelGraphicMaterial::UnStreamTexture(ZelStreamer& streamer)
{
    unsigned char present = 0, shared = 0;
    streamer.ReadUChar(present);
    if (!present) return;
    streamer.ReadUChar(shared);
    int index = 0;
    if (shared == 1) streamer.ReadInt(index);

    const std::scoped_lock lock(GraphicMaterialUnstreamMutex);
    ZelTexturePixelImage* image = nullptr;
    if (shared == 1 && streamer.IsValidIndex(index)) {
        image = static_cast<ZelTexturePixelImage*>(streamer.GetMultiRefObject(index, SharedKind::TextureImage));
        if (!image) streamer.SetCorrupted();
    } else if (shared != 1 || !streamer.IsCorrupted()) {
        image = readImage(streamer);
        if (shared == 1 && !streamer.IsCorrupted()) streamer.AddMultiRefObject(image, index, SharedKind::TextureImage);
    }
    if (image) SetTextureImage(image);
}
