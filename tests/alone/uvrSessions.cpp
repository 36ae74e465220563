// Whether a session saves and reads scenes in the UVR form is settled by its first file.
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/streaming/ZelUVRFiles.h"
#include "kernel/streaming/ZelWqsReader.h"
#include "kernel/streaming/ZelWqsWriter.h"
#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/ZelStorage.h"
#include "tests/support/TemporaryFolder.h"

#include <cstdlib>

#include <gtest/gtest.h>

TEST(UVRSessions, SaveAndReadUVRFilesAndStillKnowTheOthers)
{
    for (const char* name : {"WriteUVRMode", "WriteUVRWQMode", "ReadUVRMode"}) setenv(name, "", 1);
    const TemporaryFolder folder;
    const std::string uvr = folder / "scene.uvr", usual = folder / "scene.wqs", older = folder / "older.wqs";
    auto* const scene = new Zel3DBagRep;
    scene->AddChild(*new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3)));
    EXPECT_EQ(ZelWriteWqs(scene, uvr.c_str()), ZelWqsWritten);
    ZelRep* plain = nullptr;
    EXPECT_EQ(ZelReadUVR(ZelUnicodeString(uvr.c_str()), plain), S_FALSE);
    ASSERT_TRUE(plain);
    plain->Destroy();

    ZelStorage* storage = nullptr; // always gets the usual form
    ASSERT_GE(ZelStorage::OpenRootStg(ZelUnicodeString(usual.c_str()).ConvertToUCChar(), 1, storage, 0), 0);
    EXPECT_EQ(ZelWriteWqs(scene, storage), ZelWqsWritten);
    // And so do readers of an older version.
    EXPECT_EQ(ZelWriteTargetWqs(scene, older.c_str(), ZelSettingWqs(), ZelWqsLowestTarget), S_OK);
    EXPECT_LT(ZelReadUVR(ZelUnicodeString(older.c_str()), plain), 0);
    void* block = nullptr;
    unsigned int size = 0;
    EXPECT_EQ(ZelWriteTargetWqs(scene, block, size, ZelSettingWqs(), ZelWqsLowestTarget), S_OK);
    std::free(block);
    for (const std::string& name : {uvr, usual, older}) {
        const ZelWqsReadResult read = ZelReadWqsWithStatus(name.c_str());
        EXPECT_EQ(read.status, ZelWqsRead) << name;
        ASSERT_TRUE(read.rep) << name;
        EXPECT_EQ(read.rep->GetChildren()->Count(), 1) << name;
        read.rep->Destroy();
    }
    scene->Destroy();
}
