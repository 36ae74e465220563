// Images in streams, also damaged ones and those of machines with the other byte order.
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/streaming/ZelStreamer.h"
#include "tests/kernel/images/TestImages.h"

#include <bit>
#include <cstring>

#include <gtest/gtest.h>

namespace {
std::string Record(ZelPixelImage& image, ZelStreamFormat carrier, int version = 1101910)
{
    ZelStreamer streamer;
    streamer.SetVersion(version);
    image.Stream(streamer, 0, carrier);
    return {streamer.GetBuffer(), size_t(streamer.GetSize())};
}

struct Reader {
    explicit Reader(std::string record, int version = 1101910)
        : data(std::move(record)), streamer(data.data(), int(data.size()))
    {
        streamer.SetVersion(version);
        streamer.Reset();
    }
    std::string data;
    ZelStreamer streamer;
};

Image Bilevel(int width, int height)
{
    const auto image = RandomImage(width, height, ZelPixelImageGrey);
    image->ChangeFormat(ZelPixelImageBiLevel);
    return image;
}

TEST(ImageStream, EveryFormatComesBackFromEveryCarrier)
{
    for (const int version : {1101910, 1101911})
        for (int format = ZelPixelImageGrey; format <= ZelPixelImageBlocksSteppedAlpha; ++format)
            for (int carrier = ZelStreamDefault; carrier <= ZelStreamPNG; ++carrier) {
                if (format == ZelPixelImageInvalid) continue;
                const auto image =
                    format == ZelPixelImageBiLevel ? Bilevel(13, 6) : RandomImage(13, 6, ZelPixelImageFormat(format));
                image->SetXPixelSize(0.5f);
                Reader reader(Record(*image, ZelStreamFormat(carrier), version), version);
                ZelStreamFormat read;
                ZelPixelImage::GetStreamFormat(reader.streamer, read);
                const bool hasAlpha = format == ZelPixelImageGreyAlpha || format == ZelPixelImageRGBA;
                EXPECT_EQ(read, format == ZelPixelImageBiLevel                             ? ZelStreamBiLevel
                                : format > ZelPixelImageInvalid || carrier == ZelStreamRaw ? ZelStreamRaw
                                : hasAlpha && carrier != ZelStreamPNG                      ? ZelStreamRaw
                                                                                           : ZelStreamPNG);
                reader.streamer.SetPosition(0);
                ZelPixelImage copy;
                copy.UnStream(reader.streamer);
                EXPECT_EQ(Content(copy), Content(*image)) << format << " by " << carrier;
                EXPECT_EQ(copy.GetXPixelSize(), 0.5f);
                EXPECT_EQ(reader.streamer.GetPosition(), reader.data.size());
                EXPECT_FALSE(reader.streamer.IsCorrupted());
            }
}

TEST(ImageStream, CompressedRowsStayInTheirOrder)
{
    const auto image = RandomImage(8, 8, ZelPixelImageBlocksRGB);
    const std::string before = Content(*Image::Take(image->Duplicate(ZelPixelImageRGB)));
    image->SetCompressedLinesInverted(1);
    const std::string inverted = Content(*Image::Take(image->Duplicate(ZelPixelImageRGB)));
    EXPECT_NE(inverted, before);
    Reader reader(Record(*image, ZelStreamDefault));
    ZelPixelImage copy;
    copy.UnStream(reader.streamer);
    EXPECT_EQ(Content(*Image::Take(copy.Duplicate(ZelPixelImageRGB))), inverted);
}

TEST(ImageStream, TheInvalidImageHasAKnownRecord)
{
    ZelPixelImage invalid;
    const std::string record = Record(invalid, ZelStreamDefault, 1101911);
    const unsigned char expected[] = {255, 0x0F, 0x01, 0xDA, 0xFA, 1, 0, 0, 0, 5, 2, 0, 0, 0, 0, 0, 0, 0, 0};
    EXPECT_EQ(record, std::string(reinterpret_cast<const char*>(expected), sizeof expected));
    Reader reader(record);
    ZelPixelImage copy(2, 2, ZelPixelImageGrey);
    copy.UnStream(reader.streamer);
    EXPECT_FALSE(copy.IsValid());
    EXPECT_FALSE(reader.streamer.IsCorrupted());
}

// Each number that is longer than a byte, the other way round
struct SwappedWriter {
    std::string data;
    void Int(uint32_t v)
    {
        if (v < 255)
            data += char(v);
        else
            data += char(255), Word(v);
    }
    void Word(uint32_t v)
    {
        for (int i = 3; i >= 0; --i) data += char(v >> 8 * i);
    }
};

TEST(ImageStream, OlderRecordsAndThoseOfTheOtherByteOrderAreRead)
{
    // Nothing before the width, the old marks, and the current one, which names the carrier
    for (const uint32_t magic : {0u, 0xBADD0100u, 0xFADA01FFu, 0xFADA0100u})
        for (const bool swapped : {false, true}) {
            if (swapped && !magic) continue; // nothing tells the order
            SwappedWriter writer;
            const auto number = [&](uint32_t v) { writer.Int(swapped || v < 255 ? v : __builtin_bswap32(v)); };
            const uint32_t size = std::bit_cast<uint32_t>(0.25f);
            if (magic) number(magic);
            if (magic == 0xFADA0100) number(ZelStreamRaw);
            for (const uint32_t v : {300u, 2u, 600u, 0u, 1u}) number(v);
            for (int i = 0; i < 2; ++i) writer.Word(swapped ? size : __builtin_bswap32(size));
            writer.data += std::string(600, 'x');
            Reader reader(writer.data + "rest");
            ZelPixelImage image;
            image.UnStream(reader.streamer);
            int width, height;
            image.GetSize(width, height);
            EXPECT_EQ(width, 300) << std::hex << magic;
            EXPECT_EQ(height, 2);
            EXPECT_EQ(image.GetYPixelSize(), 0.25f);
            EXPECT_EQ(reader.streamer.GetPosition(), writer.data.size());
            EXPECT_FALSE(reader.streamer.GetByteSwap());
        }
}

TEST(ImageStream, DamagedRecordsGiveAnInvalidOrASoundImage)
{
    std::mt19937 random(7);
    const Image images[] = {Bilevel(40, 20), RandomImage(9, 9, ZelPixelImageRGBA), RandomImage(9, 9, ZelPixelImageRGB),
                            RandomImage(9, 9, ZelPixelImageBlocksRGB)};
    for (const Image& image : images) {
        const std::string record = Record(*image, ZelStreamDefault);
        for (int i = 0; i < 1500; ++i) {
            std::string damaged = record.substr(0, i % 3 ? record.size() : random() % record.size());
            for (int changes = int(random() % 3) + (i % 3 != 0); changes && !damaged.empty(); --changes)
                damaged[random() % std::min<size_t>(damaged.size(), random() % 2 ? 40 : 4000)] = char(random());
            Reader reader(damaged);
            ZelPixelImage copy;
            copy.UnStream(reader.streamer);
            if (!copy.IsValid()) continue;
            int width, height;
            copy.GetSize(width, height);
            if (int64_t(width) * height > 1000000) continue; // a bilevel line may well be that long
            if (copy.GetFormat() < ZelPixelImageBlocksRGB) {
                Image::Take(copy.CreateRotatedImage(90));
                Image::Take(copy.Duplicate(ZelPixelImageRGB));
                Image::Take(copy.CreateSubImage(0, 0, (width + 1) / 2, (height + 1) / 2));
            }
            Content(copy);
        }
    }
}

// A few bytes must not ask for gigabytes.
TEST(ImageStream, SizesBeyondTheDataAreRefused)
{
    const struct {
        uint32_t carrier, width, height, size, format;
    } heads[] = {
        {ZelStreamRaw, 20000, 20000, 9, ZelPixelImageRGBA},  {ZelStreamRaw, 65536, 65537, 9, ZelPixelImageGrey},
        {ZelStreamRaw, ~0u, 5, 9, ZelPixelImageGrey},        {ZelStreamBiLevel, 8, 1u << 30, 0, ZelPixelImageBiLevel},
        {ZelStreamBiLevel, 8, ~0u, 0, ZelPixelImageBiLevel}, {ZelStreamPNG, 8, 8, 1u << 30, ZelPixelImageRGB},
        {ZelStreamPNG, 8, 8, ~0u, ZelPixelImageRGB},         {77, 8, 8, 8, ZelPixelImageRGB},
    };
    for (const auto& head : heads) {
        ZelStreamer streamer;
        for (const uint32_t v : {0xFADA0100u, head.carrier, head.width, head.height, head.size, head.format, 1u})
            streamer.WriteInt(int(v), 0);
        for (int i = 0; i < 6; ++i) streamer.WriteFloat(0);
        streamer.Reset();
        ZelPixelImage image;
        image.UnStream(streamer);
        EXPECT_FALSE(image.IsValid());
        EXPECT_TRUE(streamer.IsCorrupted()) << head.width << " x " << head.height;
    }
}

TEST(ImageStream, ATextureKeepsItsPathName)
{
    const auto source = RandomImage(4, 4, ZelPixelImageRGBA);
    const auto texture = ZelRef<ZelTexturePixelImage>::Take(new ZelTexturePixelImage(*source));
    texture->SetPathName("textures/wood.png");
    Reader reader(Record(*texture, ZelStreamDefault));
    const auto copy = ZelRef<ZelTexturePixelImage>::Take(new ZelTexturePixelImage(1, 1, ZelPixelImageGrey));
    copy->UnStream(reader.streamer);
    EXPECT_EQ(Content(*copy), Content(*source));
    EXPECT_EQ(copy->GetPathName(), "textures/wood.png");
    EXPECT_EQ(copy->GetReferenceNumber(), 0);
}
}
