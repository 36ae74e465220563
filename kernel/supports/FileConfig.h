#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace zel {
// The file that describes a display wall: where the wall lies as a whole, and the windows of each graphics pipe.
//
//     main { width 2560 height 1024 }
//     pipe { name ":0.1" window { x 1280 y 0 width 1280 height 1024 wall_position 1,0 reference 1 } }
//
// Words that aren't known, and values that nothing waits for, are passed over. What comes last in the file comes first
// here. A file owns its pipes, a pipe its windows.
struct WallPlacement {
    int x = 0, y = 0, width = 0, height = 0, wallPosition[2] = {};
    float stereoGap[2] = {};
};
}

struct WindowConfig : zel::WallPlacement {
    void GetConfig(int* x, int* y, int* width, int* height, int* wallFirst, int* wallSecond, int* reference,
                   int* mirrorX, int* mirrorY, float* gapFirst, float* gapSecond) const;

    int reference = 0, mirrorX = 0, mirrorY = 0;
};

class PipeConfig {
public:
    WindowConfig* NewWindowConfig();
    void setFirstWindow() { m_next = m_windows.size(); }
    WindowConfig* getNextWindow() { return m_next ? m_windows[--m_next].get() : nullptr; } // null at the end

    std::string name;

private:
    std::vector<std::unique_ptr<WindowConfig>> m_windows;
    size_t m_next = 0;
};

class FileConfig {
public:
    explicit FileConfig(const char* path) { LoadConfig(path); }
    void LoadConfig(const char* path); // nothing is added when it can't be read
    void GetMainConfig(int* x, int* y, int* width, int* height, int* wallFirst, int* wallSecond, float* gapFirst,
                       float* gapSecond) const;
    PipeConfig* NewPipeConfig();
    void setFirstPipe() { m_next = m_pipes.size(); }
    PipeConfig* getNextPipe() { return m_next ? m_pipes[--m_next].get() : nullptr; }

private:
    class Reader;

    zel::WallPlacement m_main;
    std::vector<std::unique_ptr<PipeConfig>> m_pipes;
    size_t m_next = 0;
};
