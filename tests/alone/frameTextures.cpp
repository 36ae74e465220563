// The textures that frames are drawn into. The driver of a process makes them, here the tests' own.
#include "kernel/gpu/ZelVisTexturesStorageManager.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuTextureManager.h"

#include <cstdlib>
#include <string>

#include <gtest/gtest.h>

namespace {
using Texture = ZelRef<ZelVisuTexture>;

class Pool : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        setenv("ZelDetectGraphicNeeded", "", 1);
        setenv("ZelTestTextures", "", 1);
    }
    void SetUp() override { ZelVisuTextureManager::Instanciate(); }
    void TearDown() override
    {
        ZelVisuTextureManager::Release();
        EXPECT_EQ(ZelVisuTextureManager::Get(), nullptr);
        ZelVisuTextureManager::Release(); // once too often
    }

    static Texture Get(int width, int height, const char* name = nullptr, void* frame = nullptr, int rectangle = 1,
                       const ZelVisuTextureParameters& parameters = {})
    {
        return Texture::Take(ZelVisuTextureManager::Get()->GenerateTexture(
            name, frame, parameters, unsigned(width), unsigned(height), ZelTextureRGBA, unsigned(rectangle)));
    }
};

TEST_F(Pool, HandsOutWhatNobodyHoldsAnyMore)
{
    ZelVisuTextureParameters linear;
    linear.SetTextureFilter(ZelTextureNearest, ZelTextureLinear);
    Texture first = Get(512, 512);
    ASSERT_TRUE(first);
    ZelVisuTexture* const address = first.Get();
    EXPECT_NE(Get(512, 512).Get(), address);
    first = {};
    EXPECT_NE(Get(512, 512, nullptr, nullptr, 1, linear).Get(), address);
    EXPECT_EQ(Get(512, 512).Get(), address);
    EXPECT_EQ(ZelVisuTextureManager::Get()->ComputeUsedMemory(), 3);

    ZelVisuTextureManager::Get()->SetDebugMode(7); // each request of a frame has its own
    EXPECT_NE(Get(512, 512).Get(), address);
    ZelVisuTextureManager::Get()->Clean();
    EXPECT_EQ(Get(512, 512).Get(), address);
}

TEST_F(Pool, EndsTexturesThatThreeFramesDidNotUse)
{
    ZelVisuTextureManager& pool = *ZelVisuTextureManager::Get();
    Texture held = Get(512, 1024);
    for (int frame = 0; frame < 5; ++frame) pool.Clean();
    EXPECT_EQ(pool.ComputeUsedMemory(), 2);
    held = {};
    pool.Clean();
    pool.Clean();
    Get(512, 1024); // starts anew
    pool.Clean();
    pool.Clean();
    EXPECT_EQ(pool.ComputeUsedMemory(), 2);
    pool.Clean();
    EXPECT_EQ(pool.ComputeUsedMemory(), 0);
}

TEST_F(Pool, RoundsSizesUpWhereTheyMustBePowersOfTwo)
{
    const Texture texture = Get(600, 300, nullptr, nullptr, 0);
    int width, height;
    texture->GetDimension(width, height);
    EXPECT_EQ(width, 1024);
    EXPECT_EQ(height, 512);
}

TEST_F(Pool, ListsTheTexturesOfAFrameByName)
{
    int thisFrame, nextFrame;
    const Texture b = Get(8, 8, "b", &thisFrame), other = Get(8, 8, "aa", &nextFrame), a = Get(8, 8, "a", &thisFrame);
    list<ZelVisuTexture> textures;
    ZelVisuTextureManager::Get()->FillList(&thisFrame, textures);
    ASSERT_EQ(textures.Count(), 2);
    EXPECT_EQ(textures[0], a.Get());
    EXPECT_EQ(textures[1], b.Get());
}

// --- In a context ---

class Context : public ZelVisuContext {
public:
    Context() : ZelVisuContext(nullptr) {}
    void MakeCurrent() override {}
    void CreateCharacterFont() override {}
    void DestroyContextSensitiveData() override {}
    ZelVisTexturesStorageManager* GetTexturesStorageManager() override { return &m_textures; }

private:
    ZelVisTexturesStorageManager m_textures{this};
};

class DriverTexture : public ZelVisuTexture {
public:
    DriverTexture() : ZelVisuTexture(4, 2, ZelTextureRGBA) {}
    std::string TakeLog() { return std::exchange(m_log, {}); }

private:
    void Log(char what, int texture) { (m_log += what) += std::to_string(texture); }
    void CreateTextureObject(int& texture) override { Log('+', texture = ++m_last); }
    void DeleteTextureObject(int texture) override { Log('-', texture); }
    void BindTextureObject(int texture) override { Log('=', texture); }
    int m_last = 0;
    std::string m_log;
};

TEST(FrameTexture, EachContextBuildsItsOwnAndAgainAfterAChange)
{
    Context a, b;
    const auto texture = ZelRef<DriverTexture>::Take(new DriverTexture);
    EXPECT_EQ(texture->Bind(nullptr), 0);
    EXPECT_EQ(texture->Bind(&a), 1);
    EXPECT_EQ(texture->Bind(&b), 2);
    EXPECT_EQ(texture->Bind(&a), 1);
    EXPECT_EQ(texture->UnBind(&a), 0);
    EXPECT_EQ(texture->TakeLog(), "+1=1+2=2=1=0");

    texture->SetDimension(4, 2);
    texture->ResizeDimensionToPowerOf2();
    EXPECT_EQ(texture->Bind(&a), 1);
    texture->SetDimension(4, 3);
    EXPECT_EQ(texture->Bind(&a), 3);
    EXPECT_EQ(texture->GetTextureIndice(&a), 3);
    EXPECT_EQ(texture->GetTextureIndice(&b), 2); // not drawn since
    EXPECT_EQ(texture->TakeLog(), "=1-1+3=3");
}

TEST(FrameTexture, KeepsItsPixelsOnDemand)
{
    const auto texture = ZelRef<DriverTexture>::Take(new DriverTexture);
    EXPECT_EQ(texture->GetPixelsArray(), nullptr);
    texture->SetStoreInRamFlag(1);
    ASSERT_TRUE(texture->GetPixelsArray());
    texture->GetPixelsArray()[4 * 4 * 2 - 1] = 1;
    texture->SetDimension(0, 0);
    EXPECT_EQ(texture->GetPixelsArray(), nullptr);
}
}
