/*
 * Checks reading, renaming and deleting on real folders, then the search for files along
 * colon-separated lists of folders. The list is passed in directly or comes from an environment
 * variable. An unset variable may fall back to installed data, while an empty one means no folders
 * at all.
 */
#include "platform/framework/ZelFiles.h"

#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <set>

namespace {
TEST(ZelFiles, ListsAndOpensNamesThatAreNotUtf8)
{
    TemporaryFolder folder;
    // The first name is Latin-1 and not valid UTF-8; the second spells the same letter in UTF-8. A
    // conversion that merged the two would lose a file, so the exact bytes must survive the trip
    // through ZelUnicodeString.
    const std::set<std::string> names{"caf\xE9.rgb", "caf\xC3\xA9.rgb", ".hidden"};
    for (const std::string& name : names) folder.Write(name, "12345");

    void* handle = nullptr;
    ASSERT_EQ(ZelOpenDirectory(folder.Path().c_str(), handle), 0);
    std::set<std::string> seen;
    for (ZelString name; ZelReadDirectory(handle, name) == 0;) {
        seen.insert(static_cast<const char*>(name));
        const ZelUnicodeString wide(name); // on its way through a dialog
        ZelFileInfo info;
        EXPECT_EQ(ZelGetFileInfo(ZelMakePath(folder.Path().c_str(), wide.ConvertToChar()), &info), 0);
        EXPECT_EQ(info.size, 5u);
    }
    ZelCloseDirectory(handle);
    EXPECT_EQ(seen, names);

    // handle still holds the closed folder here, so the null check shows that a failed open clears
    // it.
    EXPECT_NE(ZelOpenDirectory((folder / "none").c_str(), handle), 0);
    EXPECT_EQ(handle, nullptr);
    ZelCloseDirectory(handle);
}

TEST(ZelFiles, ReplacesAndDeletes)
{
    TemporaryFolder folder;
    // Three bytes against eight: the size of 3 below shows that the rename replaced the content of
    // the target.
    const std::string from = folder.Write("from", "new"), to = folder.Write("to", "old text");
    EXPECT_EQ(ZelRenameFile(from.c_str(), to.c_str()), 0);
    EXPECT_NE(ZelFileAccess(from.c_str(), 0), 0);
    EXPECT_EQ(ZelFileAccess(to.c_str(), 4), 0);
    ZelFileInfo info;
    EXPECT_EQ(ZelGetFileInfo(to.c_str(), &info), 0);
    EXPECT_EQ(info.size, 3u);
    EXPECT_EQ(ZelDeleteFile(to.c_str()), 0);
    EXPECT_NE(ZelDeleteFile(to.c_str()), 0);
    EXPECT_NE(ZelDeleteFile(folder.Path().c_str()), 0);
}

TEST(ZelFiles, FindsAlongTheFoldersOfAVariable)
{
    TemporaryFolder folder;
    const std::string second = folder.Write("b/textures/wood.rgb", ""), both = folder.Write("a/both", "");
    folder.Write("b/both", "");
    folder.Write("a/textures/other", "");
    // Empty entries and a missing folder are passed over. a/ comes before b, so "both" is found in
    // a, and the trailing slash must not be doubled in the answer.
    const std::string folders = "::" + folder / "none" + ":" + folder / "a/" + ":" + folder / "b";
    EnvironmentVariable path("ZelGraphicPath", folders.c_str());

    EXPECT_EQ(ZelFindPath("both", folders.c_str()), both.c_str());
    EXPECT_TRUE(ZelFindPath("textures", folders.c_str()).IsEmpty()); // a folder is no file
    EXPECT_TRUE(ZelFindPath("", folders.c_str()).IsEmpty());
    ZelString found("as it was");
    EXPECT_LT(ZelGetFilePathFromOfficialVariable("ZelGraphicPath", "textures\\none", found), 0);
    EXPECT_EQ(found, "as it was");
    // Backslashes count as separators. a/textures exists but lacks wood.rgb, so the search goes on
    // to b.
    EXPECT_EQ(ZelGetFilePathFromOfficialVariable("ZelGraphicPath", "textures\\wood.rgb", found), S_OK);
    EXPECT_EQ(found, second.c_str());
}

TEST(ZelEnvironment, FallsBackToTheInstalledDataOnlyWithoutAVariable)
{
    {
        EnvironmentVariable unset("ZelFontPath", nullptr);
        const ZelString fonts = ZelGetDataFolders("ZelFontPath");
        const ZelString data = fonts.SubString(0, fonts.SearchLast('/'));
        EXPECT_EQ(ZelGetFileInfo(ZelMakePath(data, "README.md")), 0) << fonts;
        EXPECT_TRUE(ZelGetDataFolders("ZelNoSuchVariable").IsEmpty());
    }
    EnvironmentVariable empty("ZelFontPath", "");
    EXPECT_TRUE(ZelGetDataFolders("ZelFontPath").IsEmpty());
    char* copy = nullptr;
    EXPECT_EQ(ZelGetEnvValue("ZelFontPath", &copy), 0);
    EXPECT_STREQ(copy, "");
    // The caller owns the copy and gives it back with free, even when the value is empty.
    std::free(copy);
    EXPECT_NE(ZelGetEnvValue("ZelNoSuchVariable", &copy), 0);
}
}
