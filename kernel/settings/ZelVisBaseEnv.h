#pragma once

// Switches for diagnosis and tuning, from environment variables: all are read together when the first is asked for.
class ZelVisBaseEnv {
public:
    static int IsCheckUpSurfacicRep() { return Get().checksSurfacicReps; }
    static int IsCheckUpWQSContainer() { return Get().checksContainers; }
    static int IsDebugLightSceneGraph() { return Get().debugsLightSceneGraph; }
    static int IsDebugLightSceneGraphStack() { return Get().debugsLightSceneGraphStack; }
    static int IsFastOpenGA() { return Get().opensAttributesFast; }
    static int HasAssertInDestroyGP() { return Get().assertsInDestroy; }
    static int HasLDHNoShow() { return Get().hasLDHNoShow; }
    static int Is_Super_Sampling_FSAA(unsigned int& samples) { return (samples = Get().samples) != 0; }
    static unsigned int Get_Nb_Samples_FSAA() { return Get().samples; }
    static int AllowSgixOnHPUX() { return Get().allowsSgix; }
    static int Is_FSAA_While_Moving() { return Get().antiAliasingWhileMoving; } // the number itself
    static int IsKerningEnabled() { return Get().kerns; }
    static int IsBIDimensionalCompressionEnabled() { return Get().compresses2DLinetypes; }

    static void InitEnv(); // reads them anew

private:
    struct Switches {
        bool checksSurfacicReps, checksContainers, opensAttributesFast, assertsInDestroy, hasLDHNoShow,
            debugsLightSceneGraph, debugsLightSceneGraphStack, allowsSgix, kerns, compresses2DLinetypes;
        unsigned int samples;
        int antiAliasingWhileMoving;
    };
    static Switches Read();
    static Switches& Get();
};
