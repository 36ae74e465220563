#pragma once

#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelUnicodeString.h"

// Fonts that users draw themselves and link to others. This system has no such links: nothing is ever found.
class ZelFontRegistryServices {
public:
    virtual ~ZelFontRegistryServices() = default;

    // The lists stay as they are.
    static void sGetTTEFontNameListFromRegistry(ZelListValZelUnicodeString&, ZelListValZelUnicodeString&) {}
    static void sGetAssociatedTTEFontsFromRegistry(ZelUnicodeString&, ZelListValZelUnicodeString&) {}
    static void sGetAssociatedTTEFontsFromSimulationFile(ZelUnicodeString&, ZelListValZelUnicodeString&) {}

    // The lists are emptied.
    static void sGetAllFontNamesFromSimulationFile(const char*, ZelListValZelUnicodeString& names)
    {
        names.RemoveAll();
    }
    static void sGetTTEFontNameListFromSimulationFile(ZelListValZelUnicodeString& names,
                                                      ZelListValZelUnicodeString& files)
    {
        names.RemoveAll();
        files.RemoveAll();
    }
    static ZelUnicodeString sGetAssociatedKeyValueFromSimulationFile(const ZelUnicodeString&, const char*)
    {
        return {};
    }
};
