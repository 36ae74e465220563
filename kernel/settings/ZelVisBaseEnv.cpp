#include "kernel/settings/ZelVisBaseEnv.h"

#include "platform/framework/ZelEnvironment.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

static bool IsSet(const char* name) { return ZelGetEnv(name) != nullptr; } // to anything, even to 0

static int Number(const char* name)
{
    const char* text = ZelGetEnv(name);
    return text ? int(std::clamp<long>(std::strtol(text, nullptr, 10), INT_MIN, INT_MAX)) : 0;
}

ZelVisBaseEnv::Switches ZelVisBaseEnv::Read()
{
    return {.checksSurfacicReps = IsSet("ZELVISCHECKUP_SURFACICREP"),
            .checksContainers = IsSet("ZELVISCHECKUP_WQSCONTAINER"),
            .opensAttributesFast = !IsSet("BXO_ZELFASTOPENGRAPHICATTRIBUTES"),
            .assertsInDestroy = IsSet("ZelAssertInDestroyGP"),
            .hasLDHNoShow = IsSet("ZelVisLDHNoShow"),
            .debugsLightSceneGraph = IsSet("ZelVizDebugLSG"),
            .debugsLightSceneGraphStack = IsSet("ZelVizDebugLSGStack"),
            .allowsSgix = IsSet("ZelAllowSgixOnHpux"),
            .kerns = IsSet("ZEL_KERNING"),
            .compresses2DLinetypes = IsSet("ZEL_VIS_ENABLE_LINETYPE_BIDIR_COMPRESSION"),
            .samples = unsigned(std::max(Number("ZELVIS_NB_SAMPLES_FSAA"), 0)),
            .antiAliasingWhileMoving = Number("ZELVIS_FSAA_WHILE_MOVING")};
}

ZelVisBaseEnv::Switches& ZelVisBaseEnv::Get()
{
    static Switches switches = Read();
    return switches;
}

void ZelVisBaseEnv::InitEnv() { Get() = Read(); }
