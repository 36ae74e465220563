#include "kernel/effects/ZelVisInfiniteEnvMaterialsManager.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentFactory.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"
#include "kernel/environment/ZelVisPredefinedEnvironments.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/settings/ZelSettingRepository.h"
#include "platform/settings/ZelSysPreferenceRepository.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

using namespace zel;

namespace {
using Environment = ZelRef<ZelVisInfiniteEnvironment>;

Environment Make(const char* name) { return Environment::Take(ZelVisInfiniteEnvironment::Create(name)); }

// Every value of an environment, but for its name, type and version.
std::string GetCode(const Environment& environment)
{
    ZelUnicodeString code;
    if (environment) environment->DumpCCode(code);
    return code.ConvertToChar();
}

class Environments : public testing::Test {
protected:
    void SetUp() override { StartSession(); }
    void TearDown() override { ZelSetSettingFolders(nullptr, nullptr); }
    void StartSession() { ZelSetSettingFolders((m_folder / "user").c_str(), (m_folder / "none").c_str()); }
    ZelSysPreferenceRepository& GetSettings()
    {
        return *ZelSysPreferenceRepository::GetPreferenceRepository("VisInfiniteEnvironment_CustomEnv");
    }
    template<class T> void Store(const char* key, std::initializer_list<T> values)
    {
        ASSERT_EQ(GetSettings().WritePreference(key, values.begin(), int(values.size())), 1) << key;
    }

    TemporaryFolder m_folder;
};

TEST_F(Environments, ThatComeWithTheSystemHaveAllTheirValues)
{
    const std::string members = GetCode(Make("Heat")) + GetCode(Make("Neon"));
    for (const VisPredefinedEnvironment& predefined : ZelGetPredefinedEnvironments()) {
        const Environment environment = Make(predefined.name);
        ASSERT_TRUE(environment) << predefined.name;
        EXPECT_EQ(environment->GetType(), predefined.type);
        for (const VisPredefinedItem& item : predefined.items) {
            for (const std::string_view text : {item.values, item.kindValues}) {
                for (const ZelString& value : ZelSplit(std::string(text).c_str(), ",")) {
                    const std::string name = ZelSplit(value, " ")[0].CastToCharPtr();
                    EXPECT_NE(members.find("._" + name + "="), members.npos) << predefined.name << ": " << name;
                }
            }
        }
    }

    const Environment shiny = Make("Shiny");
    ZelVisLightEnvData light;
    ZelVisSkyEnvData sky;
    ZelVisPlaneEnvData plane;
    ZelVisSSAOGIEnvData occlusion;
    EXPECT_EQ(shiny->GetLightData(3, light), S_OK);
    EXPECT_EQ(shiny->GetLightData(4, light), E_FAIL);
    EXPECT_EQ(shiny->GetSkyData(0, sky), S_OK);
    EXPECT_EQ(shiny->GetSkyData(1u << 31, sky), E_FAIL);
    EXPECT_EQ(shiny->GetPlaneData(plane), S_OK);
    EXPECT_EQ(shiny->GetSSAOGIData(occlusion), S_OK);
    EXPECT_FLOAT_EQ(light._direction.y, -0.506163f);
    EXPECT_EQ(light._shadowActivation, 0u);
    EXPECT_EQ(sky._color.green, 160);
    EXPECT_EQ(plane._gridActivation, 0u);
    EXPECT_FLOAT_EQ(plane._mirrorCoef, 0.656566f);
    EXPECT_FLOAT_EQ(occlusion._slotAngle, 14.8f);

    EXPECT_FALSE(Make("None"));
    EXPECT_FALSE(Make(""));
    EXPECT_EQ(ZelVisInfiniteEnvironmentFactory::Create("shiny"), nullptr);
    EXPECT_EQ(ZelVisInfiniteEnvironmentFactory::GetPredefinedList("All").Size(), 16);
    EXPECT_TRUE(ZelVisInfiniteEnvironmentFactory::GetPredefinedList("VisuV2")[3] == "Underwater");
}

TEST_F(Environments, OfTheUserComeBackInTheNextSession)
{
    for (const char* name : {"Shiny", "Neon", "Heat", "LightBlue", "Underwater", "ZivarEdarOdivirerer"}) {
        const Environment environment = Make(name);
        environment->SetInfoName("My own");
        ASSERT_EQ(environment->SaveToSettings("Mine"), 1) << name; // in place of the one before
        StartSession();
        const Environment found = Environment::Take(ZelVisInfiniteEnvironment::CreateFromSettings("Mine"));
        EXPECT_EQ(GetCode(found), GetCode(environment));
        EXPECT_EQ(found->GetType(), environment->GetType());
        EXPECT_EQ(found->GetVersion(), 4);
        EXPECT_TRUE(found->GetInfoName() == "My own");
    }

    // What is left out has no values of the one before; what is switched off keeps its own.
    const Environment plain = Environment::Take(ZelVisInfiniteEnvironment::Create());
    ZelTexturePixelImage* noImages[6] = {};
    plain->AddTexturedBackground({}, noImages);
    ZelVisPlaneEnvData plane;
    plane._gridNum = 77;
    plane._colorMode = ZelVisPlaneEnvData::ZelVisColorManual;
    plane._positionMode = ZelVisPlaneEnvData::ZelVisPositionManual;
    plane._radius = 120;
    plain->SetPlane(plane);
    plain->RemovePlane();
    plain->SetOverloadLights(0);
    EXPECT_EQ(plain->SaveToSettings("Mine"), 1);
    const Environment found = Environment::Take(ZelVisInfiniteEnvironment::CreateFromSettings("Mine"));
    found->GetPlaneData(plane);
    EXPECT_EQ(plane._radius, 120);
    EXPECT_TRUE(found->IsDefaultLightsActivated());
    EXPECT_FALSE(found->IsDefaultBackgroundActivated());
    EXPECT_EQ(GetCode(found), GetCode(plain));
    EXPECT_EQ(found->GetGlobalIlluminationType(), ZelVisGlobalIlluminationEnvData::ZelVisNoGI);

    ZelTexturePixelImage* images[6] = {new ZelTexturePixelImage(8, 8, ZelPixelImageRGB)};
    plain->AddTexturedBackground({}, images);
    EXPECT_EQ(plain->SaveToSettings("Mine"), 0) << "an image without a file is lost";
}

TEST_F(Environments, OfTheUserHaveNamesOfTheirOwn)
{
    const Environment environment = Environment::Take(ZelVisInfiniteEnvironment::Create());
    for (const char* name : {"A", "B", "C", "B"}) EXPECT_EQ(environment->SaveToSettings(name), 1);
    for (const char* name : {"", "DefaultEnvironment", "A.Plane"}) EXPECT_EQ(environment->SaveToSettings(name), 0);

    ZelVisInfiniteEnvironment::DeleteEnvInSettings("A");
    ZelVisInfiniteEnvironment::SetDefaultEnv("C");
    StartSession();
    ZelString name, infoName;
    EXPECT_EQ(ZelVisInfiniteEnvironment::GetCustomEnvNameFromSettings(1, name, infoName), S_OK);
    EXPECT_TRUE(name == "C");
    EXPECT_EQ(ZelVisInfiniteEnvironment::GetCustomEnvNameFromSettings(2, name, infoName), E_FAIL);
    EXPECT_EQ(ZelVisInfiniteEnvironment::IsPresentInSettings("A"), 0);
    EXPECT_TRUE(Make("Default")->GetName() == "C");

    ZelVisInfiniteEnvironment::DeleteAllEnvInSettings();
    EXPECT_FALSE(Make("Default"));
    EXPECT_TRUE(Make("B")->GetName() == "B") << "an unknown name makes a new one";
}

TEST_F(Environments, OfOldReleasesAreUnderstood)
{
    const ZelString old = "Old";
    ASSERT_EQ(GetSettings().WritePreference("Name0", &old), 1);
    Store("Total", {1u});
    const auto read = [&] { return Environment::Take(ZelVisInfiniteEnvironment::CreateFromSettings("Old")); };

    // The first ones have no version and few groups.
    Store("Old.Light2.Direction", {0.0f, 1.0f, 0.0f});
    Store("Old.Light2.Angle", {33.0f});
    Store("Old.Light2.ShadowActivation", {0u});
    Store("Old.Background0.Direction", {1.0f, 0.0f, 0.0f});
    Store("Old.Background0.SkyLineRatio", {44.0f});
    Store("Old.Plane.Activation", {1u});
    Store("Old.Plane.AmbientCoef", {0.5f});
    Store("Old.Plane.Grid.Num", {7u});
    Store("Old.Plane.SubGrid.Num", {3u});
    Environment found = read();
    ASSERT_TRUE(found);
    ZelVisLightEnvData light;
    ZelVisSunEnvData sun;
    ZelVisSkyEnvData sky;
    ZelVisPlaneEnvData plane;
    found->GetPlaneData(plane);
    EXPECT_EQ(found->GetSunData(0, sun) | found->GetLightData(0, light) | found->GetSkyData(0, sky), S_OK);
    EXPECT_EQ(sun._angle, 33);
    EXPECT_EQ(light._shadowActivation, 0u);
    EXPECT_EQ(light._shadowMapSize, 3u);
    EXPECT_EQ(sky._skyLineRatio, 44);
    EXPECT_EQ(plane._kAmb, 0.5f);
    EXPECT_EQ(plane._gridNum * 10 + plane._subGridNum, 73u);
    EXPECT_EQ(plane._positionMode, ZelVisPlaneEnvData::ZelVisPositionAutomatic);

    // Later ones have all groups; a damaged count reads what is there.
    Store("Old.Version", {3u});
    Store("Old.Lights.Num", {~0u});
    Store("Old.Lights.Light0.Direction", {0.0f, 1.0f, 0.0f});
    Store("Old.Lights.Light0.Shadow.MapSize", {1u});
    Store("Old.Plane.ColorAutomatic", {1});
    Store("Old.Plane.PositionMode", {9u});
    found = read();
    found->GetPlaneData(plane);
    EXPECT_EQ(found->GetLightData(0, light), S_OK);
    EXPECT_EQ(found->GetLightData(1, light), E_FAIL);
    EXPECT_EQ(light._shadowMapSize, 3u);
    EXPECT_EQ(plane._colorMode, ZelVisPlaneEnvData::ZelVisColorAutomatic);
    EXPECT_EQ(plane._positionMode, ZelVisPlaneEnvData::ZelVisPositionAutomatic);

    // Numbers that no mode has, also from applications
    Store("Old.Plane.PositionMode", {~0u});
    found = read();
    found->GetPlaneData(plane);
    EXPECT_EQ(plane._positionMode, ZelVisPlaneEnvData::ZelVisPositionAutomatic);
    for (const int number : {-7, 9}) {
        plane._positionMode = ZelVisPlaneEnvData::ZelVisPositionMode(number);
        plane._colorMode = ZelVisPlaneEnvData::ZelVisColorMode(number);
        found->SetPlane(plane);
        EXPECT_NE(GetCode(found).find("::ZelVisPositionAutomatic"), std::string::npos);
        EXPECT_EQ(found->SaveToSettings("Old"), 1);
        read()->GetPlaneData(plane);
        EXPECT_EQ(plane._positionMode, ZelVisPlaneEnvData::ZelVisPositionAutomatic);
        EXPECT_EQ(plane._colorMode, ZelVisPlaneEnvData::ZelVisColorManual);
    }
}

TEST_F(Environments, KeepTheParametersOfTheirShaders)
{
    const Environment environment = Environment::Take(ZelVisInfiniteEnvironment::Create());
    ZelVisInfiniteEnvMaterialsManager::Get()->DeclareShaderMaterial("Tinted.fx", "void main() { result = vec4(1); }");
    ZelVisShaderBackgroundEnvData shader;
    shader._shaderFile = "Tinted.fx";
    const auto at = unsigned(environment->AddShaderBackground({}, shader));
    EXPECT_EQ(environment->ModifyShaderBackground(at, "strength", 0.75f), S_OK);
    EXPECT_EQ(environment->ModifyShaderBackground(at, "tint", ZelVisColorf(1, 0.5f, 0, 1)), S_OK);
    EXPECT_EQ(environment->ModifyShaderBackground(at, "note", "a\\b"), S_OK);

    const auto expectAll = [&](const Environment& one) {
        ZelString name, text;
        float x, y, z, w;
        ZelVisColorf color(0, 0, 0, 0);
        std::string names;
        for (unsigned int i = 0; one->GetShaderBackgroundParam(at, i, name) == S_OK; ++i) names += name + " ";
        EXPECT_EQ(names, "strength tint note ");
        EXPECT_EQ(one->GetShaderBackgroundData(at, "strength", x, y, z, w), S_OK);
        EXPECT_EQ(x, 0.75f);
        EXPECT_EQ(one->GetShaderBackgroundData(at, "tint", x, y, z, w), S_OK);
        EXPECT_EQ(y, 0.5f);
        EXPECT_EQ(one->GetShaderBackgroundData(at, "tint", color), S_OK);
        EXPECT_EQ(color.red, 1);
        EXPECT_EQ(one->GetShaderBackgroundData(at, "note", text), S_OK);
        EXPECT_TRUE(text == "a\\b");
        EXPECT_EQ(one->GetShaderBackgroundData(at, "note", color), E_FAIL) << "of another type";
        EXPECT_EQ(one->GetShaderBackgroundData(at, "none", text), E_FAIL);
        EXPECT_EQ(one->GetShaderBackgroundParam(at + 1, 0, name), E_FAIL);
    };
    expectAll(environment);
    const Environment copy = Environment::Take(environment->Clone());
    expectAll(copy);
    EXPECT_EQ(copy->ModifyShaderBackground(at, "strength", 0.25f), S_OK);
    expectAll(environment);
    EXPECT_EQ(environment->SaveToSettings("Mine"), 1);
    StartSession();
    expectAll(Environment::Take(ZelVisInfiniteEnvironment::CreateFromSettings("Mine")));
    EXPECT_NE(GetCode(environment)
                  .find("\nenv->AddShaderBackground(data2, data3);\n"
                        "env->ModifyShaderBackground(0, \"strength\", 0.75f);\n"
                        "env->ModifyShaderBackground(0, \"tint\", ZelVisColorf(1, 0.5f, 0, 1));\n"
                        "env->ModifyShaderBackground(0, \"note\", \"a\\\\b\");\n"),
              std::string::npos)
        << GetCode(environment);

    shader._shaderFile = "NobodyKnows.fx";
    const auto unknown = unsigned(environment->AddShaderBackground({}, shader));
    EXPECT_EQ(environment->ModifyShaderBackground(unknown, "tint", 1.f), E_FAIL);
    ZelVisInfiniteEnvMaterialsManager::Get()->DeclareShaderMaterial("NobodyKnows.fx", "void main() {}");
    const auto known = unsigned(environment->AddShaderBackground({}, shader));
    EXPECT_EQ(environment->ModifyShaderBackground(known, "tint", 1.f), S_OK);
}

TEST_F(Environments, GiveTheCodeThatBuildsThem)
{
    const Environment environment = Environment::Take(ZelVisInfiniteEnvironment::Create());
    ZelVisLightEnvData light;
    light._intensity = 0.75f;
    environment->AddSun(light, {});
    ZelVisPlaneBasicTextureEnvData texture;
    texture._texture = "a\\b\";\n";
    environment->SetPlaneTexture(texture);

    const std::string code = GetCode(environment);
    EXPECT_EQ(code.find("ZelVisInfiniteEnvironment* env=ZelVisInfiniteEnvironment::Create();\n\n"
                        "//---------------------------\n//  Global illumination\n//---------------------------\n\n"
                        "ZelVisGlobalIlluminationEnvData data0;\ndata0._activation=1;\ndata0._coef=1;\n"
                        "data0._color=ZelVisColor(100,100,100,255);\n"),
              0u)
        << code;
    for (const char* part :
         {"data2._direction=ZelMathDirectionf(0, 0, -1);\n", "data2._intensity=0.75f;\n", "\nZelVisSunEnvData data3;\n",
          "\nenv->AddSun(data2, data3);\n", "data5._texture=\"a\\\\b\\\";\\n\";\n",
          "data4._positionMode=ZelVisPlaneEnvData::ZelVisPositionHalfManualWithZBuffer;\n"})
        EXPECT_NE(code.find(part), code.npos) << part << code;

    // A picture over the whole window has no operation.
    ZelVisInfiniteEnvironmentExtendedData data;
    data._backgrounds.emplace_back(ZelVisBackgroundEnvData(), ZelVisTextured2DBackgroundEnvData());
    data._backgrounds.emplace_back(ZelVisBackgroundEnvData());
    const std::string picture = GetCode(Environment::Take(new ZelVisInfiniteEnvironment(data)));
    EXPECT_NE(picture.find("env->AddBasicBackground(data3);"), picture.npos) << picture;
    EXPECT_EQ(picture.find("Textured2D"), picture.npos);
}

// --- Overloads, on a copy of what an environment consists of ---

ZelVisInfiniteEnvironmentExtendedData Overload(const ZelVisInfiniteEnvironmentOverload& overload)
{
    ZelVisInfiniteEnvironmentExtendedData data;
    data._lights.emplace_back(ZelVisLightEnvData(), ZelVisLightEnvData::ZelVisBasicLight);
    data._backgrounds.emplace_back(ZelVisBackgroundEnvData(), ZelVisSkyEnvData());
    data._globalIllumination.Modify(ZelVisSSAOGIEnvData());
    data._plane._mirrorCoef = 0.5f;
    overload.ApplicateOverload(data);
    return data;
}

TEST_F(Environments, HaveGridsWithAPlaceOfTheirOwn)
{
    const auto grid = ZelRef<ZelVisInfiniteEnvGridOverload>::Take(
        ZelVisInfiniteEnvGridOverload::Create({1, 2, 3}, {0, 1, 0}, {1, 0, 0}, 50, 0));
    grid->SetGridStepSize(-2, 5);
    grid->SetColor({1, 2, 3, 4}, {5, 6, 7, 8}, {9, 9, 9, 9});
    grid->RestoreColor();

    const auto data = Overload(*grid);
    const ZelVisPlaneEnvExtendedData* plane = data._plane.GetGridOverload();
    ASSERT_TRUE(plane);
    EXPECT_EQ(data._plane._groundActivation, 0u);
    EXPECT_EQ(plane->_positionMode, ZelVisPlaneEnvData::ZelVisPositionManualWithZBuffer);
    EXPECT_EQ(plane->_origin, ZelMathPointf(1, 2, 3));
    EXPECT_EQ(plane->_gridStepSize, 2);
    EXPECT_EQ(plane->_gridNum * 10 + plane->_subGridNum, 5u);
    EXPECT_EQ(plane->_gridCol.red, 0) << "as the ground has it";
    EXPECT_EQ(plane->_mirrorCoef, 0);
    EXPECT_FALSE(plane->_shadowsAllowed);
}

TEST_F(Environments, ChangeForPaperAndForHiddenObjects)
{
    const auto paper = ZelRef<ZelVisInfiniteEnvPrintOverload>::Take(ZelVisInfiniteEnvPrintOverload::Create());
    paper->SetTileMode(0, 10, 10);
    paper->SetTileMode(1000, 3000, 500);
    EXPECT_FLOAT_EQ(Overload(*paper)._globalIllumination.GetSSAOData()->_adaptativeMaxRadius, 0.33f);
    paper->SetUniformBackgroundMode(300, -5, 128, 255);
    auto data = Overload(*paper);
    ASSERT_EQ(data._backgrounds.size(), 1u);
    EXPECT_EQ(data._backgrounds[0]._color.red * 1000 + data._backgrounds[0]._color.green, 255000);
    EXPECT_TRUE(data._lights.empty() && !data._overloadLights && !data._plane._activation);

    const auto hidden = ZelRef<ZelVisInfiniteEnvironmentOverload>::Take(ZelVisInfiniteEnvNoShowSpaceOverload::Create());
    data = Overload(*hidden);
    ASSERT_EQ(data._backgrounds.size(), 2u);
    EXPECT_EQ(data._backgrounds[1].GetPriority(), 2u);
    EXPECT_EQ(data._backgrounds[1]._color.alpha, 128);
    EXPECT_EQ(data._backgrounds[0].GetSkyData()->_color.red, data._backgrounds[0].GetSkyData()->_color.blue);
    EXPECT_EQ(data._plane._color.alpha, 255) << "the ground stays opaque";
    EXPECT_LT(data._plane._color.red, 255);
}
}
