// The record of an image in a stream.
#include "kernel/images/ZelImageCodecs.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelRef.h"

#include <new>

namespace {
// The first word of a record. Records of the other byte order start with the same bytes the other way round; the oldest
// ones start with the width.
enum Magic : uint32_t {
    Current = 0xFADA0100,
    WithBlockLineOrder = 0xFADA010F,
    Old = 0xBADD0100, // no carrier
    AlsoOld = 0xFADA01FF
};

constexpr int lastVersionWithoutBlockLineOrder = 1101910;

struct Head {
    int width = 0, height = 0, size = 0;
    ZelPixelImageFormat format = ZelPixelImageInvalid;
    int modifiable = 1;
    float xPixelSize = 0, yPixelSize = 0;

    void Read(ZelStreamer& streamer, bool knowsWidth = false)
    {
        if (!knowsWidth) streamer.ReadInt(width);
        streamer.ReadInt(height);
        streamer.ReadInt(size);
        int number;
        streamer.ReadInt(number);
        format = ZelPixelImageFormat(number);
        streamer.ReadInt(modifiable);
        streamer.ReadFloat(xPixelSize);
        streamer.ReadFloat(yPixelSize);
    }
    void Write(ZelStreamer& streamer) const
    {
        for (const int number : {width, height, size, int(format), modifiable}) streamer.WriteInt(number, 0);
        streamer.WriteFloat(xPixelSize);
        streamer.WriteFloat(yPixelSize);
    }
};

// Reads the first word and turns the byte order if the record needs it; puts it back at the end.
class RecordStart {
public:
    explicit RecordStart(ZelStreamer& streamer) : m_streamer(streamer), m_byteSwap(streamer.GetByteSwap())
    {
        int word;
        streamer.ReadInt(word);
        magic = uint32_t(word);
        if (IsMagic(__builtin_bswap32(magic))) {
            magic = __builtin_bswap32(magic);
            streamer.SetByteSwap(true);
        }
        hasCarrier = magic == Current || magic == WithBlockLineOrder;
        startsWithWidth = !IsMagic(magic);
    }
    ~RecordStart() { m_streamer.SetByteSwap(m_byteSwap); }
    RecordStart(const RecordStart&) = delete;
    RecordStart& operator=(const RecordStart&) = delete;

    uint32_t magic;
    bool hasCarrier, startsWithWidth;

private:
    static bool IsMagic(uint32_t word)
    {
        return word == Current || word == WithBlockLineOrder || word == Old || word == AlsoOld;
    }

    ZelStreamer& m_streamer;
    bool m_byteSwap;
};
}

// --- Writing ---

void ZelPixelImage::Stream(ZelStreamer& streamer, int unused) { Stream(streamer, unused, ZelStreamDefault); }

void ZelPixelImage::Stream(ZelStreamer& streamer, int, ZelStreamFormat carrier)
{
    // Records of the last version without it tell only an unusual order, which readers of that version know already.
    const int version = streamer.GetVersion();
    const bool isInverted = m_format >= ZelPixelImageBlocksRGB && !m_blockLineOrder;
    const bool writesBlockLineOrder =
        isInverted ? version >= lastVersionWithoutBlockLineOrder : version > lastVersionWithoutBlockLineOrder;
    streamer.WriteInt(int(writesBlockLineOrder ? WithBlockLineOrder : Current), 0);
    if (!IsValid()) {
        streamer.WriteInt(ZelStreamInvalid, 0);
        Head{.modifiable = 2}.Write(streamer);
        return;
    }
    // Files in memory may lose the transparency, so they hold it only when they are asked for.
    const bool hasAlpha = m_format == ZelPixelImageGreyAlpha || m_format == ZelPixelImageRGBA;
    if (carrier < ZelStreamRaw || carrier > ZelStreamJPEG) carrier = hasAlpha ? ZelStreamRaw : ZelStreamPNG;
    if (m_format == ZelPixelImageBiLevel) carrier = ZelStreamBiLevel;
    if (m_format >= ZelPixelImageBlocksRGB) carrier = ZelStreamRaw;

    Head head{m_width, m_height, 0, m_format, m_modifiable, m_xPixelSize, m_yPixelSize};
    if (carrier == ZelStreamBiLevel) {
        streamer.WriteInt(carrier, 0);
        head.Write(streamer);
        for (int row = 0; row < m_height; ++row) {
            const int size = m_lines[row] ? m_lineSizes[row] : 0;
            streamer.WriteInt(size, 0);
            streamer.WriteUChar(m_lines[row], size);
        }
        return;
    }

    unsigned char* file = nullptr;
    if (carrier == ZelStreamPNG && WriteToMemoryPNGPixelImage(this, &file, &head.size, 0) != 0) carrier = ZelStreamRaw;
    if (carrier == ZelStreamJPEG && WriteToMemoryJPEGPixelImage(this, &file, &head.size, 75, 0) != 0)
        carrier = ZelStreamRaw;
    if (carrier == ZelStreamRaw) head.size = GetBufferSize(m_width, m_height, m_format);
    streamer.WriteInt(carrier, 0);
    head.Write(streamer);
    if (carrier == ZelStreamRaw && m_format >= ZelPixelImageBlocksRGB && writesBlockLineOrder)
        streamer.WriteInt(m_blockLineOrder == 1, 0);
    streamer.WriteUChar(carrier == ZelStreamRaw ? m_pixels : file, head.size);
    ::operator delete(file);
}

// --- Reading: sizes come from outside, so nothing is made that the stream can't fill ---

void ZelPixelImage::UnStream(ZelStreamer& streamer)
{
    InitAsInvalid();
    const RecordStart start(streamer);
    int carrier = ZelStreamDefault;
    if (start.hasCarrier) streamer.ReadInt(carrier);
    Head head;
    if (start.startsWithWidth) head.width = int(start.magic);
    head.Read(streamer, start.startsWithWidth);
    if (!start.hasCarrier) {
        carrier = ZelStreamRaw;
        if (head.format == ZelPixelImageBiLevel) carrier = ZelStreamBiLevel;
        // Blocks are younger than these records, so none follow.
        if (head.format == ZelPixelImageInvalid || head.format >= ZelPixelImageBlocksRGB) carrier = ZelStreamInvalid;
    }

    bool read = false;
    switch (carrier) {
    case ZelStreamInvalid: return;
    case ZelStreamBiLevel: read = UnStreamLines(streamer, head.width, head.height, head.format); break;
    case ZelStreamRaw:
        if (start.magic == WithBlockLineOrder && head.format >= ZelPixelImageBlocksRGB) {
            int order;
            streamer.ReadInt(order);
            m_blockLineOrder = order == 1;
        }
        read = UnStreamPixels(streamer, head.width, head.height, head.format);
        break;
    case ZelStreamPNG:
    case ZelStreamJPEG: {
        const int size = streamer.CheckCount(head.size, 1);
        const std::unique_ptr<unsigned char[]> file(size ? new (std::nothrow) unsigned char[size] : nullptr);
        if (!file) break;
        streamer.ReadUChar(file.get(), size);
        const auto image = ZelRef<ZelPixelImage>::Take(carrier == ZelStreamPNG
                                                           ? ReadMemoryPNGPixelImage(file.get(), size, ZelModifiable)
                                                           : ReadMemoryJPEGPixelImage(file.get(), size, ZelModifiable));
        if (!image || !image->IsValid()) return; // the stream goes on behind the file
        *this = *image;
        read = true;
        break;
    }
    default: break;
    }
    if (!read) {
        streamer.SetCorrupted();
        InitAsInvalid();
        return;
    }
    m_modifiable = head.modifiable;
    m_xPixelSize = head.xPixelSize;
    m_yPixelSize = head.yPixelSize;
    PixelsHaveChanged();
}

bool ZelPixelImage::UnStreamLines(ZelStreamer& streamer, int width, int height, ZelPixelImageFormat format)
{
    m_format = format;
    if (width < 1 || !streamer.CheckCount(height, 1) || !CreateBiLevelBuffers(height)) return false;
    m_width = width;
    for (int row = 0; row < height; ++row) {
        int size;
        streamer.ReadInt(size);
        if (size < 1) continue;
        if (!streamer.CheckCount(size, 1)) return false;
        m_lines[row] = static_cast<unsigned char*>(::operator new(size, std::nothrow));
        if (!m_lines[row]) return Refuse("MemoryAllocFail", false);
        m_lineSizes[row] = size;
        streamer.ReadUChar(m_lines[row], size);
    }
    return !streamer.IsCorrupted();
}

bool ZelPixelImage::UnStreamPixels(ZelStreamer& streamer, int width, int height, ZelPixelImageFormat format)
{
    m_format = format;
    const int size = GetBufferSize(width, height, format);
    if (!size || !streamer.CheckCount(size, 1) || !CreateBitmapBuffer(width, height)) return false;
    streamer.ReadUChar(m_pixels, size);
    return true;
}

void ZelPixelImage::GetStreamFormat(ZelStreamer& streamer, ZelStreamFormat& carrier)
{
    const RecordStart start(streamer);
    int number;
    if (start.hasCarrier) {
        streamer.ReadInt(number);
        carrier = number >= ZelStreamInvalid && number <= ZelStreamJPEG ? ZelStreamFormat(number) : ZelStreamInvalid;
        return;
    }
    for (int i = start.startsWithWidth ? 1 : 0; i < 4; ++i) streamer.ReadInt(number); // up to the format
    carrier = number == ZelPixelImageInvalid   ? ZelStreamInvalid
              : number == ZelPixelImageBiLevel ? ZelStreamBiLevel
                                               : ZelStreamRaw;
}
