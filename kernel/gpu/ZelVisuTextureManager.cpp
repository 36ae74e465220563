#include "kernel/gpu/ZelVisuTextureManager.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelVisuContextManager.h"

#include <algorithm>
#include <mutex>
#include <utility>

namespace {
constexpr int AgeInUse = 2;
constinit ZelMutex s_counting; // supports: threads that cull make some, too

bool isUnused(ZelVisuTexture& texture) // the pool holds the only reference
{
    texture.AddRef();
    return texture.Release() == 1;
}
}

ZelVisuTextureManager* ZelVisuTextureManager::_manager = nullptr;
int ZelVisuTextureManager::_ref = 0;

void ZelVisuTextureManager::Instanciate()
{
    const std::scoped_lock lock(s_counting);
    if (_ref++ == 0) _manager = new ZelVisuTextureManager;
}

void ZelVisuTextureManager::Release()
{
    const std::scoped_lock lock(s_counting);
    if (_ref > 0 && --_ref == 0) delete std::exchange(_manager, nullptr);
}

ZelVisuTexture* ZelVisuTextureManager::GenerateTexture(const char* name, void* frameTag,
                                                       const ZelVisuTextureParameters& parameters, unsigned int width,
                                                       unsigned int height, ZelTextureFormat format,
                                                       unsigned int rectangle)
{
    const std::scoped_lock lock(m_mutex);
    Entry* entry = Search(parameters, width, height, format, rectangle);
    if (!entry) {
        auto texture = ZelRef<ZelVisuTexture>::Take(
            ZelVisualizationScheduler::GetContextManager()->CreateVisuTexture(int(width), int(height), format));
        if (!texture) return nullptr;
        texture->SetRectangleMode(int(rectangle));
        if (!texture->IsRectangleMode()) texture->ResizeDimensionToPowerOf2();
        texture->SetStoreInRamFlag(0);
        texture->SetTextureParameters(parameters);
        entry = &m_entries.emplace_back();
        entry->texture = std::move(texture);
    }
    if (name) entry->name = name;
    entry->age = AgeInUse;
    entry->frameTag = frameTag;
    return ZelRef<ZelVisuTexture>(entry->texture).Detach();
}

ZelVisuTextureManager::Entry* ZelVisuTextureManager::Search(const ZelVisuTextureParameters& parameters,
                                                            unsigned int width, unsigned int height,
                                                            ZelTextureFormat format, unsigned int rectangle)
{
    const std::scoped_lock lock(m_mutex);
    for (Entry& entry : m_entries) {
        ZelVisuTexture& texture = *entry.texture;
        int textureWidth, textureHeight;
        texture.GetDimension(textureWidth, textureHeight);
        if (unsigned(textureWidth) == width && unsigned(textureHeight) == height && texture.GetFormat() == format &&
            (texture.IsRectangleMode() != 0) == (rectangle != 0) && texture.IsSameParam(parameters) &&
            !(m_debugMode && entry.age == AgeInUse) && isUnused(texture))
            return &entry;
    }
    return nullptr;
}

void ZelVisuTextureManager::Clean()
{
    const std::scoped_lock lock(m_mutex);
    std::erase_if(m_entries, [](Entry& entry) { return isUnused(*entry.texture) && entry.age-- == 0; });
}

void ZelVisuTextureManager::Empty()
{
    const std::scoped_lock lock(m_mutex);
    m_entries.clear();
}

float ZelVisuTextureManager::ComputeUsedMemory()
{
    const std::scoped_lock lock(m_mutex);
    float bytes = 0;
    for (const Entry& entry : m_entries) {
        const ZelTextureFormat format = entry.texture->GetFormat();
        int width, height;
        entry.texture->GetDimension(width, height);
        if (format == ZelTextureRGBA || format == ZelTextureDepth) bytes += 4.0f * float(width) * float(height);
    }
    return bytes / (1024 * 1024);
}

void ZelVisuTextureManager::FillList(void* frameTag, list<ZelVisuTexture>& textures)
{
    const std::scoped_lock lock(m_mutex);
    std::stable_sort(m_entries.begin(), m_entries.end(),
                     [](const Entry& a, const Entry& b) { return a.name < b.name; });
    for (const Entry& entry : m_entries)
        if (entry.frameTag == frameTag && textures.Locate(entry.texture.Get()) < 0)
            textures.Append(entry.texture.Get());
}
