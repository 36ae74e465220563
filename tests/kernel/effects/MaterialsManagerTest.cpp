#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/effects/ZelVisMaterialServices.h"
#include "kernel/gpu/ZelShaderEffect.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {
class MaterialsManager : public testing::Test {
protected:
    using Manager = ZelVisInfiniteEnvMaterialsManager;

    MaterialsManager() { Manager::Instanciate(); }
    ~MaterialsManager() override { Manager::Release(); }

    template<class Object> static void GiveBack(Object* object)
    {
        object->SubReference();
        object->Destroy();
    }

    static void WriteImage(const std::string& path)
    {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(3, 2, ZelPixelImageRGB));
        ASSERT_EQ(image->WriteToFile("PNG", path.c_str()), 0);
    }
};

TEST_F(MaterialsManager, EachEffectHasOneMaterialThatGoesWithItsLastUser)
{
    Manager& manager = *Manager::Get();
    manager.DeclareShaderMaterial("Red.fx", "void main() { result = vec4(1.0, 0.0, 0.0, 1.0); }");
    ZelGraphicMaterial* const shared = manager.GetShaderMaterial("Red.fx", 0);
    ASSERT_TRUE(shared);
    EXPECT_EQ(shared->GetShaderEffect()->GetName(), "Red.fx");
    EXPECT_EQ(manager.GetShaderMaterial("Red.fx", 0), shared);
    GiveBack(shared);
    ZelGraphicMaterial* const own = manager.GetShaderMaterial("Red.fx", 1);
    EXPECT_NE(own, shared);
    EXPECT_EQ(own->GetShaderEffect(), shared->GetShaderEffect());

    GiveBack(shared);
    manager.Clean();
    EXPECT_TRUE(manager.IsDeclaredShaderMaterial("Red.fx")) << "the copy holds what it was made from";

    manager.LockClean();
    GiveBack(own);
    manager.Clean();
    EXPECT_TRUE(manager.IsDeclaredShaderMaterial("Red.fx"));
    manager.UnlockClean();
    EXPECT_FALSE(manager.IsDeclaredShaderMaterial("Red.fx"));

    EXPECT_FALSE(manager.GetShaderMaterial("NobodyKnows.fx", 0));
    EXPECT_FALSE(manager.GetShaderMaterial("NobodyKnows.fx", 1));
}

TEST_F(MaterialsManager, LivesAsLongAsItIsUsedOrLocked)
{
    Manager::Get()->LockClean();
    Manager::Release();
    ASSERT_TRUE(Manager::Get());
    Manager::Get()->UnlockClean();
    EXPECT_FALSE(Manager::Get());
    Manager::Release(); // one too many
    Manager::Instanciate();
    EXPECT_TRUE(Manager::Get());
}

TEST_F(MaterialsManager, TexturesAreFoundAmongSettingsThenAmongGraphics)
{
    const TemporaryFolder folder;
    const EnvironmentVariable settings("ZelUserSettingPath", (folder / "none:" + folder / "settings").c_str());
    const EnvironmentVariable graphics("ZelGraphicPath", (folder / "graphics").c_str());
    const std::string installed = folder / "graphics/textures/wood.png";
    const std::string installedCopy = folder / "graphics/textures/wood.rgba";
    const std::string own = folder / "settings/textures/b/wood.png";
    const std::string converted = folder / "settings/textures/b/rgba/wood.rgba";
    WriteImage(installed);
    WriteImage(installedCopy);

    const auto find = [](const char* name, int kind) {
        ZelString path(name);
        const bool found = ZelVisMaterialServices::FindFullPath(path, kind) == S_OK;
        return (found ? "" : "not found: ") + std::string(path);
    };
    EXPECT_EQ(find("a/b/wood.png", 0), installed);
    EXPECT_EQ(find("a/b/wood.tga", 1), installedCopy);
    WriteImage(own);
    WriteImage(converted);
    EXPECT_EQ(find("a/b/wood.png", 0), own);
    EXPECT_EQ(find("a\\b\\wood.png", 0), own);
    EXPECT_EQ(find("a/b/wood.png", 1), converted);
    EXPECT_EQ(find("a/b/rgba/wood.rgba", 1), converted);
    EXPECT_EQ(find(own.c_str(), 0), own);
    EXPECT_EQ(find("/a/none.png", 0), "not found: /a/none.png") << "a name that isn't found stays as it was";

    Manager& manager = *Manager::Get();
    ZelTexturePixelImage* const texture = manager.GetTexture("wood.png");
    ASSERT_TRUE(texture);
    int width = 0, height = 0;
    texture->GetSize(width, height);
    EXPECT_EQ(width * 10 + height, 32);
    EXPECT_EQ(manager.GetTexture("wood.png"), texture);
    EXPECT_FALSE(manager.GetTexture("none.png"));
    texture->SubReference();
    GiveBack(texture);
    manager.Clean();
}
}
