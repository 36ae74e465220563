#include "kernel/gpu/ZelVisTexturesStorageManager.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/ZelMaterialNotification.h"
#include "kernel/streaming/ZelStreamer.h"
#include "platform/framework/ZelEventSubscriber.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/kernel/images/TestImages.h"

#include <cstdlib>

#include <gtest/gtest.h>
#include <unistd.h>

namespace {
TEST(TexturePixelImage, IsTransparentWhenAnAlphaIsBelow255)
{
    for (const int format : {ZelPixelImageGrey, ZelPixelImageGreyAlpha, ZelPixelImageRGB, ZelPixelImageRGBA}) {
        const int bytes = format + 1;
        const bool hasAlpha = format % 2;
        std::vector<unsigned char> pixels(3 * bytes, 255);
        ZelTexturePixelImage opaque(3, 1, ZelPixelImageFormat(format), pixels.data());
        EXPECT_FALSE(opaque.IsTransparent());
        pixels.back() = 254;
        EXPECT_EQ(ZelTexturePixelImage(3, 1, ZelPixelImageFormat(format), pixels.data()).IsTransparent(), hasAlpha);
        opaque.GetPixelsToModify()[3 * bytes - 1] = 0; // who knows what is written there
        EXPECT_EQ(opaque.IsTransparent(), hasAlpha);
    }
}

TEST(TexturePixelImage, IsNeverBilevel)
{
    ZelPixelImage bilevel(9, 3, ZelPixelImageBiLevel);
    bilevel.SetReadOnly();
    ZelTexturePixelImage texture(bilevel);
    EXPECT_EQ(texture.GetFormat(), ZelPixelImageGrey);
    EXPECT_EQ(texture.GetPixelsToRead()[26], 255);
}

TEST(TexturePixelImage, FilesAreLoadedOnceAndEndWithTheirLastUser)
{
    const char* folder = std::getenv("TMPDIR");
    const ZelString path = ZelString(folder ? folder : "/tmp") + "/texture" + int(getpid()) + ".png";
    const auto image = RandomImage(3, 2, ZelPixelImageRGBA);
    ASSERT_EQ(image->WriteToFile("PNG", path), 0);

    ZelTexturePixelImage* texture = ZelTexturePixelImage::GetImage(path, ZelReadOnly);
    ASSERT_TRUE(texture);
    ZelDeleteFile(path);
    EXPECT_EQ(ZelTexturePixelImage::GetImage(path, ZelReadOnly), texture);
    EXPECT_EQ(Content(*texture), Content(*image));
    EXPECT_EQ(texture->GetPixelsToModify(), nullptr);
    EXPECT_EQ(texture->GetReferenceNumber(), 1);
    EXPECT_EQ(ZelTexturePixelImage::AddList(texture), 1);

    texture->AddReference();
    EXPECT_EQ(ZelTexturePixelImage::RemoveList(texture), 0);
    EXPECT_EQ(ZelTexturePixelImage::RemoveList(texture), 1);
    EXPECT_EQ(ZelTexturePixelImage::GetListLength(), 0);
    EXPECT_EQ(texture->Destroy(), 1);
    texture->SubReference();
    EXPECT_EQ(texture->Destroy(), 0);
    EXPECT_EQ(ZelTexturePixelImage::GetImage("no such file.dds", ZelReadOnly), nullptr);
    EXPECT_EQ(image->WriteToFile("DDS", path), 100);
}

TEST(TexturePixelImage, TheFirstOfAPathIsFoundAmongMany)
{
    for (int i = 0; i < 60; ++i) {
        auto* const texture = new ZelTexturePixelImage(1, 1, ZelPixelImageGrey);
        texture->SetPathName("same");
        ZelTexturePixelImage::AddList(texture);
    }
    ZelTexturePixelImage* const first = ZelTexturePixelImage::GetImageFromList(0);
    EXPECT_EQ(ZelTexturePixelImage::GetImageFromList("same"), first);
    for (const char* path : {"another", "same"}) first->SetPathName(path); // it stays where it was
    EXPECT_EQ(ZelTexturePixelImage::GetImageFromList("same"), first);
    ZelTexturePixelImage::EmptyList();
}

TEST(TexturePixelImage, ARecordMovesASharedOneToItsName)
{
    auto* const texture = new ZelTexturePixelImage(2, 2, ZelPixelImageGrey);
    texture->SetPathName("old");
    ZelTexturePixelImage::AddList(texture);
    ZelTexturePixelImage other(1, 1, ZelPixelImageGrey);
    other.SetPathName("new");
    ZelStreamer streamer;
    other.Stream(streamer, 0);
    streamer.Reset();
    texture->UnStream(streamer);
    EXPECT_EQ(ZelTexturePixelImage::GetImageFromList("old"), nullptr);
    EXPECT_EQ(ZelTexturePixelImage::GetImageFromList("new"), texture);
    EXPECT_EQ(ZelTexturePixelImage::AddList(texture), 1);
    ZelTexturePixelImage::EmptyList();
    EXPECT_EQ(ZelTexturePixelImage::GetListLength(), 0);
}

TEST(TexturePixelImage, TheExtensionIsFoundBeforeANumber)
{
    const std::pair<const char*, const char*> cases[] = {{"a/b.DDS", "dds"}, {"b.dds.2", "dds"}, {"b.12", "12"},
                                                         {"b", ""},          {"", ""},           {"b.", ""}};
    for (const auto& [path, extension] : cases)
        EXPECT_STREQ(RetrieveTextureExtension(path).ConvertToChar(), extension) << path;
}

TEST(TexturePixelImage, EveryContextLoadsAChangedTextureAnew)
{
    ZelVisTexturesStorageManager first(nullptr), second(nullptr);
    auto* texture = new ZelTexturePixelImage(2, 2, ZelPixelImageRGBA);
    const unsigned int id = first.CreateStorage(texture->GetStorageID());
    texture->SetStorageID(id);
    EXPECT_EQ(second.CreateStorage(id), id);
    const auto load = [&] { first.GetStorage(id)->state = second.GetStorage(id)->state = 1; };
    const auto loaded = [&] { return first.GetStorage(id)->state + second.GetStorage(id)->state; };

    int (*const edits[])(ZelPixelImage&) = {
        [](ZelPixelImage& i) { return int(i.GetPixelsToModify() == nullptr); },
        [](ZelPixelImage& i) { return i.InvertTransparency(); },
        [](ZelPixelImage& i) { return i.InvertLineProgression(); },
        [](ZelPixelImage& i) { return i.ChangeFormat(ZelPixelImageGrey); },
        [](ZelPixelImage& i) { return i.Dither(); },
    };
    for (const auto edit : edits) {
        load();
        EXPECT_EQ(edit(*texture), 0);
        EXPECT_EQ(loaded(), 0u);
    }
    load();
    ZelTexturePixelImage::SetAllImagePixelsModification();
    EXPECT_EQ(loaded(), 0u);

    texture->Destroy();
    EXPECT_EQ(second.CreateStorage(0), id); // free again
    EXPECT_EQ(first.CreateStorage(0), id + 1);
}

struct Listener : ZelEventSubscriber {
    void Hear(const char*, void*, ZelNotification* notification, void*, ZelCallback)
    {
        heard = static_cast<ZelMaterialNotification*>(notification)->GetMaterialNotificationType();
    }
    int heard = -1;
};

TEST(TexturePixelImage, TellsItsSubscribers)
{
    ZelTexturePixelImage texture(1, 1, ZelPixelImageGrey);
    Listener listener;
    listener.AddCallback(&texture, ZelMaterialNotification::ClassName(), &Listener::Hear, nullptr);
    texture.SendMaterialNotification(ZelMappingOperatorReplaced);
    EXPECT_EQ(listener.heard, ZelMappingOperatorReplaced);
}
}
