#pragma once

#include "kernel/streaming/ZelWqsFormat.h"
#include "platform/framework/ZelBaseUnknown.h"

class ZelColorMap;

// Describes a Wqs file: the first thing in it, and what files are written and read with at the moment.
class ZelDescribeWqs : public ZelBaseUnknown {
    ZEL_CLASS(ZelDescribeWqs, ZelBaseUnknown)
    explicit ZelDescribeWqs(const ZelSettingWqs& setting); // also becomes the current one; 8 stands for 7 with no-show

    int GetReadVersionNumber() const { return m_readVersionNumber; } // of the file that this was read from; 0: of none
    void SetReadVersionNumber(int version) { m_readVersionNumber = version; }

    // The current values: the process's own, or the thread's inside a scope. Streamers take the version when made.
    static ZelSettingWqs GetSetting() { return Values().setting; }
    static void SetSetting(ZelSettingWqs setting) { Values().setting = setting; }
    static int GetCurrentVersion() { return Values().version; }
    static void SetCurrentVersion(int version) { Values().version = version; }
    static ZelColorMap* GetColorMap() { return Values().colorMap; } // the caller's
    static void SetColorMap(ZelColorMap* map) { Values().colorMap = map; }
    static int GetUnMarshalGMFull() { return Values().unMarshalGMFull; }
    static void SetUnMarshalGMFull(const int full) { Values().unMarshalGMFull = full; }
    static unsigned int GetShowNoshowFlag() { return Values().showNoshow; }
    static void SetShowNoshowFlag(unsigned int flag) { Values().showNoshow = flag; }

private:
    struct Context {
        ZelSettingWqs setting;
        int version = ZelWqsCurrentVersion;
        ZelColorMap* colorMap = nullptr;
        int unMarshalGMFull = 1;
        unsigned int showNoshow = 0;
    };
    static Context& Values();
    static Context*& Override();

    int m_readVersionNumber = 0;

public:
    // Lives as long as one file is written or read: what changes meanwhile concerns this thread only, and ends with it.
    class Scope {
    public:
        Scope() : m_values(Values()), m_outer(Override()) { Override() = &m_values; }
        ~Scope() { Override() = m_outer; }
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

    private:
        Context m_values;
        Context* m_outer;
    };
};
