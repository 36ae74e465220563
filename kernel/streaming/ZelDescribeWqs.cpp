#include "kernel/streaming/ZelDescribeWqs.h"

ZelDescribeWqs::ZelDescribeWqs(const ZelSettingWqs& setting)
{
    if (setting == ZelSettingWqs(ZelSettingWqs::ShowAndNoShow)) {
        SetSetting(ZelSettingWqs());
        SetShowNoshowFlag(1);
    } else {
        SetSetting(setting);
    }
}

ZelDescribeWqs::Context*& ZelDescribeWqs::Override()
{
    thread_local Context* values = nullptr;
    return values;
}

ZelDescribeWqs::Context& ZelDescribeWqs::Values()
{
    static Context process;
    return Override() ? *Override() : process;
}
