#pragma once

#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelString.h"

#include <atomic>

enum ZelMaterialNotificationType : int32_t;

// An image that materials, lights and environments use as a texture. Its owners count themselves with AddReference and
// SubReference and end it with Destroy. A process-wide list shares the textures of files by path name; it is one owner.
class ZelTexturePixelImage : public ZelPixelImage {
    ZEL_CLASS(ZelTexturePixelImage, ZelPixelImage)
    ZelTexturePixelImage(const int width, const int height, const ZelPixelImageFormat format);
    ZelTexturePixelImage(const int width, const int height, const ZelPixelImageFormat format,
                         const unsigned char* pixels); // copied
    ZelTexturePixelImage(const ZelTexturePixelImage& source);
    explicit ZelTexturePixelImage(const ZelPixelImage& source); // a bilevel image becomes grey
    ZelTexturePixelImage& operator=(const ZelTexturePixelImage&) = delete;
    ~ZelTexturePixelImage() override;

    void AddReference() { ++m_uses; }
    void SubReference() { --m_uses; }
    int GetReferenceNumber() const { return m_uses; }
    virtual int Destroy(); // 1, and nothing happens, while somebody uses it

    virtual const ZelString& GetPathName() const { return m_pathName; }
    virtual void SetPathName(const ZelString& path);
    virtual int GetTextureType() { return 0; }
    bool IsTransparent() const; // some alpha is below 255, or may be

    // The id of its copies in the texture memory of every GL context
    unsigned int GetStorageID() const { return m_storageId; }
    void SetStorageID(unsigned int id) { m_storageId = id; }
    void SetImagePixelsModification() override; // every copy is loaded again
    static void SetAllImagePixelsModification();

    using ZelPixelImage::Stream;
    void Stream(ZelStreamer& streamer, int) override;
    void Stream(ZelStreamer& streamer, int, ZelStreamFormat carrier) override;
    void UnStream(ZelStreamer& streamer) override;
    int Modify(int width, int height, ZelPixelImageFormat format, unsigned char* pixels,
               ZelDeallocatePixels deallocation) override; // copies; null gives zeros; refuses borrowed pixels
    int WriteToFile(const ZelString& format, const ZelString& path) const override;
    virtual void SendMaterialNotification(ZelMaterialNotificationType type);

    // The shared textures
    static int AddList(ZelTexturePixelImage* image);    // 1 when it is there already
    static int RemoveList(ZelTexturePixelImage* image); // 1 when it isn't there; ends an image that nobody else uses
    static void EmptyList();
    static ZelTexturePixelImage* GetImageFromList(const ZelString& path);
    static ZelTexturePixelImage* GetImageFromList(const int position);
    static int GetListLength();
    static ZelTexturePixelImage* GetImage(const ZelString& path, const ZelReadOnlyState state); // loaded when needed

protected:
    void PixelsHaveChanged() override;

private:
    void Register();
    void CheckTransparency();

    std::atomic<int> m_uses = 0; // materials are read on several threads
    ZelString m_pathName;
    unsigned int m_storageId = 0;
    bool m_transparent = true; // or not known
};

class ZelUnicodeString;
ZelUnicodeString RetrieveTextureExtension(const ZelUnicodeString& path); // lower case; without a number at the end
