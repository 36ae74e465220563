/*
 * Loads message catalogues from small text files and checks which file wins, what a missing text
 * yields and how parameters are filled in. The environment supplies both the list of folders and
 * the language. A value such as fr_FR.UTF-8 becomes the folder name French, which is looked for
 * below the folders of the list.
 */
#include "platform/framework/ZelMsgCatalog.h"

#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {
TEST(ZelMsgCatalog, PrefersTheLanguageOfTheThread)
{
    TemporaryFolder folder;
    // The file mixes a byte order mark, both kinds of line ends, an empty text and a line without
    // a sign. The mark must not become part of the key top, and only the first = separates, so sum
    // yields a=b.
    folder.Write("b/French/Cameras.msg", "\xEF\xBB\xBFtop=dessus\r\nempty=\nno text\nsum=a=b");
    folder.Write("a/Cameras.msg", "top=top");
    const std::string folders = folder / "a" + ":" + folder / "b";
    EnvironmentVariable path("ZelMsgCatalogPath", folders.c_str()), all("LC_ALL", nullptr),
        messages("LC_MESSAGES", nullptr), language("LANG", "fr_FR.UTF-8");

    ZelMsgCatalog catalogue;
    // Folder a comes first in the list, yet the French file below b wins: language goes before
    // order.
    ASSERT_EQ(catalogue.LoadMsgCatalog("Cameras"), S_OK);
    EXPECT_EQ(catalogue.GetCatalogMsg("top").BuildMessage(), "dessus");
    EXPECT_EQ(catalogue.GetCatalogMsg("sum").BuildMessage(), "a=b");
    for (const char* key : {"empty", "no text", "none"}) {
        EXPECT_TRUE(catalogue.GetCatalogMsg(key).IsEmpty());
        EXPECT_EQ(catalogue.GetCatalogMsg(key).BuildMessage(), key);
    }
    ASSERT_EQ(catalogue.LoadMsgCatalog("Cameras", (folder / "a").c_str()), S_OK); // a given list is searched as it is
    EXPECT_EQ(catalogue.GetCatalogMsg("top").BuildMessage(), "top");
    // A failed load also drops the texts of the catalogue loaded before.
    EXPECT_LT(catalogue.LoadMsgCatalog("None"), 0);
    EXPECT_TRUE(catalogue.GetCatalogMsg("top").IsEmpty());

    ZelRscCatalog texts;
    EXPECT_EQ(texts.GetCatalogRsc("top"), nullptr);
    ASSERT_EQ(texts.LoadRscCatalog("Cameras", (folder / "b/French").c_str()), S_OK);
    EXPECT_STREQ(texts.GetCatalogRsc("top"), "dessus");
    EXPECT_EQ(texts.GetCatalogRsc("none"), nullptr);
}

TEST(ZelMsgCatalog, AnswersTheSameTextToEverybodyWhoAsks)
{
    TemporaryFolder folder;
    EnvironmentVariable path("ZelMsgCatalogPath", folder.Path().c_str());
    EXPECT_EQ(ZelMsgCatalog::BuildMessage("Kept", "title"), "");
    EXPECT_EQ(ZelMsgCatalog::BuildMessage("Kept", "title", nullptr, "default"), "default");
    // The misses above are not remembered, so the new file is found. Once loaded, its text stays
    // even though the file changes.
    folder.Write("Kept.msg", "title=first");
    EXPECT_EQ(ZelMsgCatalog::BuildMessage("Kept", "title", nullptr, "default"), "first");
    folder.Write("Kept.msg", "title=second");
    EXPECT_EQ(ZelMsgCatalog::BuildMessage("Kept", "title", nullptr, "default"), "first");
    EXPECT_EQ(ZelMsgCatalog::BuildMessage("Kept", "none", nullptr, "default"), "default");
}

TEST(ZelMsg, FillsInParameters)
{
    const ZelUnicodeString parameters[] = {"%2", "\xC3\xA9"};
    const ZelMsg message("key", "%2 of %1, 100%, %0 %1%2%");
    EXPECT_EQ(message.GetParameterCount(), 2);
    // Inserted text is not searched again, so the %2 that replaces %1 stays. Numbers start at 1,
    // hence %0 is plain text, as is a % without a digit.
    EXPECT_EQ(message.BuildMessage(parameters), "\xC3\xA9 of %2, 100%, %0 %2\xC3\xA9%");
    EXPECT_EQ(ZelMsg("key", "plain").GetParameterCount(), 0);
}

TEST(GetThreadLocaleLanguageName, NamesTheFolderOfTheLanguage)
{
    // Empty variables count as unset, which leaves the decision to LANG.
    EnvironmentVariable messages("LC_MESSAGES", ""), all("LC_ALL", "");
    for (auto [value, name] : {std::pair{"en_US.UTF-8", "English"},
                               {"ja", "Japanese"},
                               {"zh_TW.eucTW", "TraditionalChinese"},
                               {"zh_CN", "SimplifiedChinese"},
                               {"C", ""},
                               {"C.UTF-8", ""},
                               {"enx", ""},
                               {"", ""}}) {
        EnvironmentVariable language("LANG", value);
        EXPECT_STREQ(GetThreadLocaleLanguageName(), name) << value;
    }
    EnvironmentVariable language("LANG", "ja"), first("LC_ALL", "de");
    EXPECT_STREQ(GetThreadLocaleLanguageName(), "German");
}
}
