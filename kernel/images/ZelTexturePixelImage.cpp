#include "kernel/images/ZelTexturePixelImage.h"

#include "kernel/gpu/ZelVisTexturesStorageManager.h"
#include "kernel/images/ZelImageCodecs.h"
#include "kernel/reps/ZelMaterialNotification.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelCallbackManager.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/threads/ZelMutex.h"

#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <string>
#include <unordered_map>
#include <utility>

namespace {
// Textures die until the very end of the process.
struct Shared {
    ZelMutex mutex;
    std::unordered_map<const ZelTexturePixelImage*, long> alive; // with their number in the list; 0: not in it
    long last = 0;
    list<ZelTexturePixelImage> images;
    std::map<std::pair<std::string, long>, ZelTexturePixelImage*> byPath; // the same ones, by path and number
};
Shared& GetShared()
{
    static auto* const shared = new Shared;
    return *shared;
}
}

ZelTexturePixelImage::ZelTexturePixelImage(const int width, const int height, const ZelPixelImageFormat format)
    : ZelPixelImage(width, height, format)
{
    Register();
}

ZelTexturePixelImage::ZelTexturePixelImage(const int width, const int height, const ZelPixelImageFormat format,
                                           const unsigned char* pixels)
    : ZelPixelImage(width, height, format)
{
    unsigned char* const own = GetPixelsToModify();
    if (own && pixels) std::memcpy(own, pixels, GetBufferSize(width, height, format));
    CheckTransparency();
    Register();
}

ZelTexturePixelImage::ZelTexturePixelImage(const ZelTexturePixelImage& source)
    : ZelPixelImage(source), m_pathName(source.m_pathName), m_transparent(source.m_transparent)
{
    if (GetFormat() == ZelPixelImageBiLevel) ChangeFormat(ZelPixelImageGrey);
    Register();
}

ZelTexturePixelImage::ZelTexturePixelImage(const ZelPixelImage& source) : ZelPixelImage(1, 1, ZelPixelImageGrey)
{
    if (source.IsValid()) CopyContent(source, false);
    SetModifiable();
    ChangeFormat(GetFormat() == ZelPixelImageBiLevel ? ZelPixelImageGrey : GetFormat());
    CheckTransparency();
    Register();
}

ZelTexturePixelImage::~ZelTexturePixelImage()
{
    ZelVisTexturesStorageManager::sFreeStorageInAllManagers(m_storageId);
    Shared& shared = GetShared();
    std::scoped_lock lock(shared.mutex);
    const long number = shared.alive.extract(this).mapped();
    if (number == 0) return;
    shared.byPath.erase({std::string(m_pathName), number});
    shared.images.RemoveOnly(this);
}

void ZelTexturePixelImage::SetPathName(const ZelString& path)
{
    Shared& shared = GetShared();
    std::scoped_lock lock(shared.mutex);
    auto listed = shared.byPath.extract({std::string(m_pathName), shared.alive.at(this)});
    m_pathName = path;
    if (!listed) return;
    listed.key().first = std::string(path);
    shared.byPath.insert(std::move(listed));
}

int ZelTexturePixelImage::Destroy()
{
    if (m_uses != 0) return 1;
    Release();
    return 0;
}

void ZelTexturePixelImage::Register()
{
    Shared& shared = GetShared();
    std::scoped_lock lock(shared.mutex);
    shared.alive.emplace(this, 0);
}

// --- Content ---

static bool HasAlpha(const ZelPixelImage& image)
{
    return image.GetFormat() == ZelPixelImageGreyAlpha || image.GetFormat() == ZelPixelImageRGBA;
}

void ZelTexturePixelImage::CheckTransparency()
{
    const int bytes = GetFormat() + 1;
    m_transparent = HasAlpha(*this);
    if (!IsValid() || !m_transparent) return;
    int width, height;
    GetSize(width, height);
    const unsigned char* alpha = GetPixelsToRead() + bytes - 1;
    size_t left = size_t(width) * height;
    while (left && *alpha == 255) --left, alpha += left ? bytes : 0;
    m_transparent = left != 0;
}

bool ZelTexturePixelImage::IsTransparent() const { return m_transparent && HasAlpha(*this); }

void ZelTexturePixelImage::PixelsHaveChanged()
{
    const bool wasTransparent = std::exchange(m_transparent, HasAlpha(*this)); // in the format before
    ZelPixelImage::PixelsHaveChanged();
    if (m_transparent != wasTransparent) SendMaterialNotification(ZelMaterialChanged);
}

int ZelTexturePixelImage::Modify(int width, int height, ZelPixelImageFormat format, unsigned char* pixels,
                                 ZelDeallocatePixels deallocation)
{
    const int size = GetBufferSize(width, height, format);
    if (deallocation == ZelDeallocateNever || !size) return ZelImageBadArgument;
    auto* copy = static_cast<unsigned char*>(pixels ? std::malloc(size) : std::calloc(size, 1));
    if (!copy) return ZelImageBadArgument;
    if (pixels) std::memcpy(copy, pixels, size);
    const int code = ZelPixelImage::Modify(width, height, format, copy, ZelDeallocateByFree);
    if (code == ZelImageDone)
        PixelsHaveChanged();
    else
        std::free(copy);
    return code;
}

void ZelTexturePixelImage::SetImagePixelsModification()
{
    ZelVisTexturesStorageManager::sResetStorageInAllManagers(m_storageId);
}

void ZelTexturePixelImage::SetAllImagePixelsModification()
{
    Shared& shared = GetShared();
    std::scoped_lock lock(shared.mutex);
    for (const auto& [image, number] : shared.alive)
        ZelVisTexturesStorageManager::sResetStorageInAllManagers(image->m_storageId);
}

void ZelTexturePixelImage::SendMaterialNotification(ZelMaterialNotificationType type)
{
    const auto notification = ZelRef<ZelMaterialNotification>::Take(new ZelMaterialNotification(type));
    GetDefaultCallbackManager(this)->DispatchCallbacks(notification.Get(), this);
}

// --- Streams and files ---

void ZelTexturePixelImage::Stream(ZelStreamer& streamer, int unused) { Stream(streamer, unused, ZelStreamDefault); }

void ZelTexturePixelImage::Stream(ZelStreamer& streamer, int unused, ZelStreamFormat carrier)
{
    ZelPixelImage::Stream(streamer, unused, carrier);
    streamer.WriteString(m_pathName);
}

void ZelTexturePixelImage::UnStream(ZelStreamer& streamer)
{
    ZelPixelImage::UnStream(streamer);
    std::string path;
    streamer.ReadString(path);
    SetPathName(path.c_str());
    CheckTransparency();
}

int ZelTexturePixelImage::WriteToFile(const ZelString& format, const ZelString& path) const
{
    if (format == "DDS" || format == "dds") return WriteDDSPixelImage(this, path);
    return ZelPixelImage::WriteToFile(format, path);
}

ZelUnicodeString RetrieveTextureExtension(const ZelUnicodeString& path)
{
    const int dot = path.SearchLastSubString(".");
    if (dot < 0) return {};
    const ZelUnicodeString last = path.SubString(dot + 1, path.GetLengthInChar() - dot - 1);
    int number;
    if (last.ConvertToNum(&number)) {
        const ZelUnicodeString rest = path.SubString(0, dot);
        const int before = rest.SearchLastSubString(".");
        if (before >= 0) return rest.SubString(before + 1, dot - before - 1).ToLower();
    }
    return last.ToLower();
}

// --- The shared textures ---

int ZelTexturePixelImage::AddList(ZelTexturePixelImage* image)
{
    if (!image) return 0;
    Shared& shared = GetShared();
    std::scoped_lock lock(shared.mutex);
    long& number = shared.alive.at(image);
    if (number > 0) return 1;
    image->AddReference();
    shared.images.Append(image);
    number = ++shared.last;
    shared.byPath.emplace(std::pair(std::string(image->m_pathName), number), image);
    return 0;
}

int ZelTexturePixelImage::RemoveList(ZelTexturePixelImage* image)
{
    if (!image) return 0;
    {
        Shared& shared = GetShared();
        std::scoped_lock lock(shared.mutex);
        const long number = std::exchange(shared.alive.at(image), 0);
        if (number == 0) return 1;
        shared.byPath.erase({std::string(image->m_pathName), number});
        shared.images.RemoveOnly(image);
    }
    image->SubReference();
    image->Destroy();
    return 0;
}

void ZelTexturePixelImage::EmptyList()
{
    while (ZelTexturePixelImage* first = GetImageFromList(0)) RemoveList(first);
}

ZelTexturePixelImage* ZelTexturePixelImage::GetImageFromList(const ZelString& path)
{
    if (path.IsEmpty()) return nullptr;
    Shared& shared = GetShared();
    std::scoped_lock lock(shared.mutex);
    const auto first = shared.byPath.lower_bound({std::string(path), 0});
    return first != shared.byPath.end() && first->second->m_pathName == path ? first->second : nullptr;
}

ZelTexturePixelImage* ZelTexturePixelImage::GetImageFromList(const int position)
{
    Shared& shared = GetShared();
    std::scoped_lock lock(shared.mutex);
    return shared.images[position];
}

int ZelTexturePixelImage::GetListLength()
{
    Shared& shared = GetShared();
    std::scoped_lock lock(shared.mutex);
    return shared.images.Count();
}

ZelTexturePixelImage* ZelTexturePixelImage::GetImage(const ZelString& path, const ZelReadOnlyState state)
{
    if (path.IsEmpty()) return nullptr;
    if (ZelTexturePixelImage* shared = GetImageFromList(path)) return shared;

    const bool isDDS = RetrieveTextureExtension(path) == "dds";
    const auto image = ZelRef<ZelPixelImage>::Take(isDDS ? ReadDDSPixelImage(path) : CreateFromFile(path, state));
    if (!image || !image->IsValid()) return nullptr;
    auto* texture = new ZelTexturePixelImage(*image);
    if (state == ZelReadOnly) texture->SetReadOnly();
    texture->SetPathName(path);

    // Another thread may have been faster.
    std::scoped_lock lock(GetShared().mutex);
    if (ZelTexturePixelImage* shared = GetImageFromList(path)) {
        texture->Destroy();
        return shared;
    }
    AddList(texture);
    return texture;
}
