#include "platform/settings/ZelSysSettingController.h"

#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {
class ViewerController : public ZelSysSettingController {
public:
    ViewerController() : ZelSysSettingController("Viewer") { SetParamMaps(s_maps); }
    HRESULT GetCullInfo(ZelSettingInfo* info)
    {
        const HRESULT result = GetInfo("StaticCull", info);
        if (result == S_OK) info->SetFunc(&ViewerController::GetCullInfo, &ViewerController::SetCullLock, this, "Cull");
        return result;
    }
    HRESULT SetCullLock(unsigned char on) { return on ? Lock("StaticCull") : Unlock("StaticCull"); }

private:
    static inline ZelSysParamMap* s_maps = nullptr;
    static constexpr const char* s_cull[] = {"Cull", "StaticCull", nullptr};
    static constexpr const char* s_mode[] = {"Mode", "BGMode", nullptr};
    static inline ZelSysParamMap s_cullMap{s_cull, s_maps}, s_modeMap{s_mode, s_maps};
};

TEST(ZelSysSettingController, TurnsNamesIntoKeys)
{
    const TemporaryFolder folder;
    ZelSetSettingFolders(folder.Path().c_str(), folder.Path().c_str());
    ViewerController controller;
    const unsigned one = 1;
    for (const char* key : {"StaticCull", "BGMode", "Outline", "Cull"})
        EXPECT_EQ(controller.WriteAttr(key, &one, 1), 1);
    char* names[] = {const_cast<char*>("Cull"), const_cast<char*>("Outline"), const_cast<char*>("nobody's")};
    EXPECT_EQ(controller.ResetToAdminValues(names, 3), S_OK);
    unsigned value = 0;
    EXPECT_EQ(controller.ReadAttr("StaticCull", &value, 1), 0);
    EXPECT_EQ(controller.ReadAttr("Outline", &value, 1), 0);
    EXPECT_EQ(controller.ReadAttr("BGMode", &value, 1), 1);

    char lock = '-';
    ZelSettingInfo info;
    EXPECT_EQ(controller.GetInfo("StaticCull", nullptr), E_INVALIDARG);
    EXPECT_EQ(controller.GetCullInfo(&info), S_OK);
    info.GetLock(lock);
    EXPECT_EQ(lock, '-');
    EXPECT_EQ(info.SetLock(1), S_OK);
    EXPECT_EQ(info.Refresh(), S_OK);
    info.GetLock(lock);
    EXPECT_EQ(lock, 'L');
    EXPECT_EQ(controller.WriteAttr("StaticCull", &one, 1), 0);

    EXPECT_EQ(controller.ResetToAdminValues(nullptr, 0), S_OK);
    EXPECT_EQ(controller.ReadAttr("BGMode", &value, 1), 0);
    EXPECT_EQ(controller.Rollback(), S_OK);
    ZelSetSettingFolders(nullptr, nullptr);
}
}
