// Files that describe display walls, and the windows that are prepared from them.
#include "kernel/supports/FileConfig.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {
std::string Describe(FileConfig& file)
{
    int x, y, width, height, wall[2], reference, mirrorX, mirrorY;
    float gap[2];
    std::ostringstream text;
    const auto place = [&] {
        text << x << ' ' << y << ' ' << width << 'x' << height << " at " << wall[0] << ',' << wall[1] << " gap "
             << gap[0] << ',' << gap[1];
    };
    file.GetMainConfig(&x, &y, &width, &height, &wall[0], &wall[1], &gap[0], &gap[1]);
    place();
    file.setFirstPipe();
    while (PipeConfig* pipe = file.getNextPipe()) {
        text << " | " << pipe->name;
        pipe->setFirstWindow();
        while (const WindowConfig* window = pipe->getNextWindow()) {
            window->GetConfig(&x, &y, &width, &height, &wall[0], &wall[1], &reference, &mirrorX, &mirrorY, &gap[0],
                              &gap[1]);
            text << " (";
            place();
            text << ' ' << reference << mirrorX << mirrorY << ')';
        }
    }
    return text.str();
}

TEST(WallFiles, AreReadAsTheyAreMeant)
{
    const std::string nothing = "0 0 0x0 at 0,0 gap 0,0", window = " (" + nothing + " 000)";
    const struct {
        const char* text;
        std::string expected;
    } cases[] = {
        {"", nothing},
        {" \t\n ", nothing},
        {"main { x 1 y -2 width 800,600 height 600 wall_position 3 stereo_gap 0.5,1.25 }",
         "1 -2 800x600 at 3,0 gap 0.5,1.25"},
        {"pipe { name \"the  left\tone\" window { width 800,600 wall_position [4, 5] reference 0 }\n"
         "window { x 7 mirrory no stereo_gap ,2 } }\npipe { name B }",
         nothing + " | B | the left one (7 0 0x0 at 0,0 gap 0,2 001) (0 0 800x0 at 4,5 gap 0,0 100)"},
        {"pipe { window { } name A }", nothing + " | A" + window},
        {"main { pipe { window { x 5 } } } x 6", "5 0 0x0 at 0,0 gap 0,0 | " + window}, // main goes first
        {"pipe{ window { x 5 }", nothing},                                              // no word that is known
        {"x y main { 5 } main{ y 6", "5 5 0x0 at 0,0 gap 0,0"},
        {"main { width 99999999999 height 1e stereo_gap inf,nan name \"never closed } pipe {", // damaged
         "0 0 0x1 at 0,0 gap 0,0"},
        {"} } window window } main", nothing},
    };
    const TemporaryFolder folder;
    const CommaLocale locale;
    for (const auto& [text, expected] : cases) {
        FileConfig file(folder.Write("wall", text).c_str());
        EXPECT_EQ(Describe(file), expected) << text;
    }
    for (const std::string& path : {folder / "missing", folder.Path(), std::string("/dev/zero")}) {
        FileConfig file(path.c_str());
        EXPECT_EQ(Describe(file), nothing) << path;
    }
}

TEST(WallFiles, PrepareWindows)
{
    const TemporaryFolder folder;
    const std::string path = folder.Write("wall", "pipe { window { width 640 height 480 reference 1 } }"
                                                  "pipe { window { width 1 height 2 }"
                                                  "window { width -5 height 480 reference 1 } }");
    const auto window = ZelRef<ZelGraphicWindow>::Take(new ZelGraphicWindow(320, 200));
    const auto describe = [&window] {
        std::ostringstream text;
        text << window->GetAuxiliaryWidth() << 'x' << window->GetAuxiliaryHeight() << ' '
             << window->GetMultiPipeOffsetX() << ' ' << window->GetMultiPipeOffsetY();
        return text.str();
    };
    const EnvironmentVariable x("ZelMPOffsetX", "0.25"), y("ZelMPOffsetY", nullptr);
    {
        const EnvironmentVariable none("ZelMPConfig", nullptr);
        window->EnableAuxiliaryWindow(1);
        EXPECT_EQ(describe(), "0x0 0.5 0.5");
    }
    const EnvironmentVariable config("ZelMPConfig", path.c_str());
    window->EnableAuxiliaryWindow(0);
    EXPECT_EQ(describe(), "0x0 0.5 0.5");
    window->EnableAuxiliaryWindow(1);
    EXPECT_EQ(describe(), "640x480 0.25 0.5");
    const EnvironmentVariable missing("ZelMPConfig", (folder / "missing").c_str());
    window->EnableAuxiliaryWindow(1);
    EXPECT_EQ(describe(), "320x200 0.25 0.5");
}
}
