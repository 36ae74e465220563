#include "kernel/gpu/ZelVisuTexture.h"

#include "kernel/gpu/ZelVisTexturesStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"

#include <algorithm>
#include <bit>
#include <new>

short ZelVisuTexture::_s_textureClampAbilityFlag = -1;
short ZelVisuTexture::_s_depthTextureAbilityFlag = -1;
short ZelVisuTexture::_s_shadowAbilityFlag = -1;
short ZelVisuTexture::_s_rectangleTextureAbilityFlag = -1;

ZelVisuTexture::ZelVisuTexture(int width, int height, ZelTextureFormat format)
    : m_width(width), m_height(height), m_format(format), m_readFormat(format)
{
}

ZelVisuTexture::~ZelVisuTexture() { ZelVisTexturesStorageManager::sFreeStorageInAllManagers(m_storageId); }

// --- In a context ---

int ZelVisuTexture::Bind(ZelVisuContext* context)
{
    PrepareBind();
    ZelVisTexturesStorageManager* const manager = context ? context->GetTexturesStorageManager() : nullptr;
    if (!manager) return 0;
    if (!manager->GetStorage(m_storageId)) m_storageId = manager->CreateStorage(m_storageId);
    ZelVisTexturesStorage* const storage = manager->GetStorage(m_storageId);
    if (!storage) return 0;

    if (!storage->texture || !storage->state) {
        if (storage->texture) DeleteTextureObject(int(storage->texture));
        storage->state = 1; // before it is built, so that a change meanwhile isn't lost
        int texture = 0;
        CreateTextureObject(texture);
        storage->texture = uint32_t(texture);
    }
    BindTextureObject(int(storage->texture));
    return int(storage->texture);
}

int ZelVisuTexture::UnBind(ZelVisuContext*)
{
    BindTextureObject(0);
    FinishUnBind();
    return 0;
}

int ZelVisuTexture::GetTextureIndice(ZelVisuContext* context)
{
    ZelVisTexturesStorageManager* const manager = context ? context->GetTexturesStorageManager() : nullptr;
    const ZelVisTexturesStorage* const storage = manager ? manager->GetStorage(m_storageId) : nullptr;
    return storage ? int(storage->texture) : 0;
}

// --- Content ---

void ZelVisuTexture::GetDimension(int& width, int& height) const
{
    width = m_width;
    height = m_height;
}

void ZelVisuTexture::SetDimension(int width, int height)
{
    if (width == m_width && height == m_height) return;
    InvalidateTexture();
    m_width = width;
    m_height = height;
}

void ZelVisuTexture::ResizeDimensionToPowerOf2()
{
    const auto roundUp = [](int size) { return int(std::bit_ceil(unsigned(std::max(size, 1)))); };
    SetDimension(roundUp(m_width), roundUp(m_height));
}

void ZelVisuTexture::SetTextureParameters(const ZelVisuTextureParameters& parameters)
{
    m_parameters = parameters;
    InvalidateTexture();
}

void ZelVisuTexture::InvalidateTexture()
{
    ZelVisTexturesStorageManager::sResetStorageInAllManagers(m_storageId);
    m_pixels.reset();
}

void ZelVisuTexture::CheckDataAllocation()
{
    if (m_storeInRam != 1 || m_pixels || m_width <= 0 || m_height <= 0) return;
    const size_t pixelCount = size_t(m_width) * size_t(m_height);
    if (m_format == ZelTextureRGBA)
        m_pixels.reset(new (std::nothrow) unsigned char[4 * pixelCount]());
    else if (m_format == ZelTextureOneChannel || m_format == ZelTextureDepthAsPixels || m_format == ZelTextureDepth)
        m_pixels.reset(new (std::nothrow) unsigned char[pixelCount]());
}

unsigned char* ZelVisuTexture::GetPixelsArray()
{
    CheckDataAllocation();
    return m_pixels.get();
}
