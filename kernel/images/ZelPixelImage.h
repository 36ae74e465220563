#pragma once

#include "kernel/images/ZelPixelImageTypes.h"
#include "kernel/images/ZelStatCleaner.h"
#include "platform/framework/ZelBaseUnknown.h"
#include "platform/framework/ZelList.h"
#include "platform/framework/ZelShortMemory.h"

#include <memory>

class ZelListPtrZelString;
class ZelStreamer;
class ZelString;

using ZelListPtrZelPixelImage = ZelVizPtrList<class ZelPixelImage>;

// A raster image. Rows follow each other without padding; the first stored row is the picture's bottom row. A bilevel
// image keeps one coded line per row instead (see CCITT.h); a row without a line is white.
//
// Operations that fail answer null or a ZelPixelImageCode, and most leave a message that GetLastError answers once.
// Images that they create come with one reference. One thread at a time uses an image.
class ZelPixelImage : public ZelBaseUnknown {
    ZEL_CLASS(ZelPixelImage, ZelBaseUnknown)
    ZelPixelImage() = default;                                        // the invalid image
    ZelPixelImage(int width, int height, ZelPixelImageFormat format); // zeros; any failure leaves the invalid image
    // Takes the buffer over. A bilevel image codes a packed bit image and frees it; when that fails it stays the
    // caller's.
    ZelPixelImage(int width, int height, ZelPixelImageFormat format, unsigned char* pixels,
                  ZelDeallocatePixels deallocation);
    ZelPixelImage(const ZelPixelImageFormat format, const ZelPixelImageFormat sourceFormat, const int width,
                  const int height, const unsigned char* data); // only bilevel from grey
    ZelPixelImage(const ZelPixelImage& source);                 // a read-only image over borrowed pixels is shared
    ZelPixelImage& operator=(const ZelPixelImage& source);
    ~ZelPixelImage() override;

    // Files, by their content or by a format of the list below. Written files replace old ones only as a whole; 0: done
    static ZelPixelImage* CreateFromFile(const ZelString& path, ZelReadOnlyState state, int page = 0);
    static ZelPixelImage* CreateFromFile(const ZelString& format, const ZelString& path, ZelReadOnlyState state,
                                         int page = 0);
    static int GetNumberOfPages(const ZelString& path);
    static int IsValidBitmapFile(const ZelString& path);
    virtual int WriteToFile(const ZelString& format, const ZelString& path) const;

    // The formats, "R" for reading and "W" for writing (see ZelPixelFormat)
    static const ZelListPtrZelString* GetFileFormatList();
    static const ZelListPtrZelString* GetFileRWList();
    static const ZelListPtrZelString* GetFileExtensionList();
    static const ZelListPtrZelString* GetFileOptionsList();
    static const ZelListPtrZelString* GetFileCommentList();
    virtual void UpdateAllList(); // reads the user's file again
    virtual void GetFileFormatProperties(const ZelString& format, const ZelString& readWrite, ZelString** extension,
                                         ZelString** filter, ZelString** options, ZelString** comment);

    // Streams
    virtual void Stream(ZelStreamer& streamer, int);
    virtual void Stream(ZelStreamer& streamer, int, ZelStreamFormat carrier);
    virtual void UnStream(ZelStreamer& streamer);
    static void GetStreamFormat(ZelStreamer& streamer, ZelStreamFormat& carrier); // reads the head of a record

    // Content
    bool IsValid() const;
    virtual int GetbytesPerPixel() const; // 0 without plain pixels, -1 for the invalid image
    virtual int GetBitsPerPixel() const;
    virtual void GetSize(int& width, int& height) const
    {
        width = m_width;
        height = m_height;
    }
    virtual ZelPixelImageFormat GetFormat() const { return m_format; }
    virtual const unsigned char* GetPixelsToRead() const { return m_pixels; } // null for a bilevel image
    virtual unsigned char* GetPixelsToModify();                               // also null for a read-only image
    virtual const unsigned char* GetBiLevelLine(int row) const { return m_lines[row]; }
    virtual unsigned char** GetBiLevelLineToModify(int row) { return &m_lines[row]; }
    virtual int GetBiLevelLineSize(int row) const { return m_lineSizes[row]; }
    virtual int* GetBiLevelLineSizeToModify(int row) { return &m_lineSizes[row]; }
    virtual float GetXPixelSize() const { return m_xPixelSize; } // millimetres
    virtual float GetYPixelSize() const { return m_yPixelSize; }
    virtual void SetXPixelSize(float size) { m_xPixelSize = size; }
    virtual void SetYPixelSize(float size) { m_yPixelSize = size; }
    virtual void SetReadOnly() { m_modifiable = 0; }
    virtual void SetImagePixelsModification() {} // called after every change of the pixels
    // Whether the rows of compressed blocks run against the image's order
    virtual void SetCompressedLinesInverted(int inverted)
    {
        m_blockLineOrder = inverted == 0;
        SetImagePixelsModification();
    }
    virtual int ResetCompressedLinesOrder()
    {
        m_blockLineOrder = 1;
        SetImagePixelsModification();
        return 0;
    }
    virtual int Modify(int width, int height, ZelPixelImageFormat format, unsigned char* pixels,
                       ZelDeallocatePixels deallocation); // replaces the content as the constructor does

    // Conversions
    virtual ZelPixelImage* Duplicate() const;
    virtual ZelPixelImage* Duplicate(ZelPixelImageFormat format) const;
    virtual int ChangeFormat(ZelPixelImageFormat format);
    virtual int ChangeFormatBilevel(DITHER_MODE mode);
    virtual int InvertLineProgression();
    // The pixels in another layout, kept until the next change or the next request for another one
    virtual const unsigned char* GetSecondaryPixelsToRead(ZelSecondaryPixelImageFormat layout,
                                                          ZelLineProgression progression);
    // The bits of a bilevel image, the caller's (operator delete); rows of whole bytes, or of whole 32-bit words
    virtual unsigned char* CreateUncompressedBitmap(int aligned, PhotometricInterpretation interpretation) const;

    // Derived images
    virtual ZelPixelImage* CreateSubImage(int x0, int y0, int x1, int y1) const; // x1 and y1 lie just outside
    // Quality 1: nearest pixel, 2: average for reductions, 3: interpolated for enlargements
    virtual ZelPixelImage* CreateZoomedImage(int width, int height, int quality) const;
    virtual ZelPixelImage* CreateZoomedImage(float factor, int quality) const;
    virtual ZelPixelImage* CreateRotatedImage(int angle) const; // 90, 180 or 270

    // Editing
    virtual int InsertPixelImage(int x, int y, const ZelPixelImage* source, int useColorKey); // key: last row's first
    int InsertPixelImage(int x, int y, const ZelPixelImage& source, unsigned char keyRed, unsigned char keyGreen,
                         unsigned char keyBlue); // leaves this image's alpha
    virtual int GetColorAtPixel(unsigned int x, unsigned int y, unsigned int* r, unsigned int* g, unsigned int* b,
                                unsigned int* a);                      // the format; 5 on failure
    virtual int GetBgColor(unsigned char* colors, unsigned int count); // up to 4 that dominate the bands of the image
    virtual int ModifyColor(unsigned char r, unsigned char g, unsigned char b, unsigned char newR, unsigned char newG,
                            unsigned char newB);
    virtual int ModifyBgColor(unsigned int count, unsigned char r, unsigned char g, unsigned char b);
    int SetTransparency(unsigned char alpha); // of the pixels that equal the first one of the last row
    int ChangeTransparencyToColor(unsigned char r, unsigned char g, unsigned char b);
    virtual int InvertTransparency();
    void Clear(unsigned char r, unsigned char g, unsigned char b, unsigned char keepR, unsigned char keepG,
               unsigned char keepB);
    virtual int Sharpen(int amount); // in percent
    virtual int Dither();            // of a grey image, to 0 and 255
    virtual int DitherAverageThreshold();

    static const ZelUnicodeString* GetLastError() { return StatClean.GetLastError(); }
    static const ZelStatCleaner StatClean;

    static int ImageSizeProduct(int a, int b, int c); // 0 when a factor isn't positive or the product is too large
    static int GetBufferSize(int width, int height, ZelPixelImageFormat format); // bytes; 0: none, or too large

protected:
    void InitAsInvalid();
    void SetModifiable() { m_modifiable = 1; }
    void CopyContent(const ZelPixelImage& source, bool mayShare);
    virtual void PixelsHaveChanged();                           // after every edit
    ZelPixelImage* DiscardInvalid(ZelPixelImage*& image) const; // releases an image that isn't valid
    void SafeDone();
    void SafeDonePrimary();
    void SafeDoneBitmap();
    void SafeDoneBiLevel();
    void SafeDoneSecondary();
    bool CreateBitmapBuffer(const int width, const int height);
    bool CreateBitmapBuffer(const int width, const int height, const unsigned char* pixels);
    bool AssignBitmapBuffer(const int width, const int height, const unsigned char* pixels,
                            const ZelDeallocatePixels deallocation);
    bool CreateBiLevelBuffers(const int height);
    bool CreateBiLevelBuffers(const int height, const int* sizes, const unsigned char** lines);
    bool CreateBiLevelBuffers(const int width, const int height, const unsigned char* data,
                              const unsigned char fromGrey);
    unsigned char* CreateBitmap(const ZelPixelImageFormat format) const; // the pixels in another format; or null

private:
    template<class... Values> static ZelPixelImage* Make(const Values&... values) // null when memory is short
    {
        return ZelFailWhenMemoryIsShort<ZelPixelImage*>(nullptr, [&] { return new ZelPixelImage(values...); });
    }
    ZelPixelImage* CreateSameKind(int width, int height) const;
    void SetConverted(ZelPixelImageFormat format, unsigned char* pixels);
    static int Refuse(const char* error, int code); // leaves the message behind
    static void FreePixels(unsigned char* pixels, ZelDeallocatePixels deallocation);
    int PrepareInsertion(int x, int y, const ZelPixelImage& source, ZelPixelImage*& converted) const;
    int FlipBitmap();
    int FlipBiLevel();
    void RotateLinesByHalf(ZelPixelImage& image) const;
    void RotateLinesByQuarter(ZelPixelImage& image, bool fromLastRow) const;
    bool UnStreamLines(ZelStreamer& streamer, int width, int height, ZelPixelImageFormat format);
    bool UnStreamPixels(ZelStreamer& streamer, int width, int height, ZelPixelImageFormat format);
    ZelPixelImage* ZoomBILEVEL(const int width, const int height, const int quality) const;
    ZelPixelImage* ZoomQuality1(const int width, const int height) const;
    ZelPixelImage* ZoomQuality2(const int width, const int height) const;
    ZelPixelImage* ZoomQuality3(const int width, const int height) const;

    int m_width = 0, m_height = 0;
    ZelPixelImageFormat m_format = ZelPixelImageInvalid;
    ZelDeallocatePixels m_deallocation = ZelDeallocateNever;
    unsigned char* m_pixels = nullptr;
    std::unique_ptr<int[]> m_lineSizes;
    std::unique_ptr<unsigned char*[]> m_lines; // each from operator new
    int m_modifiable = 1;
    float m_xPixelSize = 0, m_yPixelSize = 0;
    unsigned char m_blockLineOrder = 1;
    ZelLineProgression m_secondaryProgression = ZelLinesAsStored;
    ZelSecondaryPixelImageFormat m_secondaryFormat = ZelSecondaryRGB;
    ZelPixelImage* m_secondary = nullptr;
};
