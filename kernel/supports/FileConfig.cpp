#include "kernel/supports/FileConfig.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <utility>

using namespace zel;

namespace {
constexpr uintmax_t s_largestFile = 1 << 20; // no wall has that many windows

enum Keyword {
    Pipe,
    Name,
    Window,
    X,
    Y,
    Width,
    Height,
    WallPosition,
    StereoGap,
    OpeningBrace,
    ClosingBrace,
    Reference,
    MirrorX,
    MirrorY,
    Main,
    KeywordCount
};
constexpr std::string_view s_keywords[KeywordCount] = {"pipe",  "name",      "window",        "x",          "y",
                                                       "width", "height",    "wall_position", "stereo_gap", "{",
                                                       "}",     "reference", "mirrorx",       "mirrory",    "main"};

std::string ReadText(const char* path)
{
    std::error_code error;
    if (!path || !std::filesystem::is_regular_file(path, error) ||
        std::filesystem::file_size(path, error) > s_largestFile || error)
        return {};
    std::ifstream file(path, std::ios::binary);
    std::string text(std::istreambuf_iterator<char>(file), {});
    const auto repeated = std::ranges::unique(text, [](char a, char b) { return a == ' ' && b == ' '; });
    text.erase(repeated.begin(), repeated.end());
    std::ranges::replace_if(
        text, [](char c) { return c == '\t' || c == '\n'; }, ' ');
    return text;
}

template<class Number> Number ToNumber(std::string_view text) // 0 for what doesn't start with one
{
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (text.starts_with('+')) text.remove_prefix(1);
    Number number{};
    std::from_chars(text.data(), text.data() + text.size(), number);
    return std::isfinite(double(number)) ? number : Number{};
}

// Numbers with commas between them. Those that the text doesn't have stay as they are.
template<class Number> void ReadNumbers(std::string_view text, Number* numbers, int count)
{
    for (int i = 0; i < count && !text.empty(); ++i) {
        const size_t comma = std::min(text.find(','), text.size());
        numbers[i] = ToNumber<Number>(text.substr(0, comma));
        text.remove_prefix(std::min(comma + 1, text.size()));
    }
}
}

class FileConfig::Reader {
public:
    explicit Reader(FileConfig& file) : m_file(file) {}

    void Read(std::string_view text)
    {
        while (!text.empty()) {
            const char first = text.front();
            const bool quoted = first == '"' || first == '[';
            if (quoted || first == ' ') text.remove_prefix(1);
            if (first == ' ') continue;
            const size_t end = std::min(text.find(first == '"' ? '"' : first == '[' ? ']' : ' '), text.size());
            const std::string_view word = text.substr(0, end);
            text.remove_prefix(std::min(end + 1, text.size()));

            const auto keyword = Keyword(std::ranges::find(s_keywords, word) - s_keywords);
            if (quoted || keyword == KeywordCount)
                UseValue(word);
            else
                UseKeyword(keyword);
        }
    }

private:
    void UseKeyword(Keyword keyword)
    {
        switch (keyword) {
        case Pipe:
            m_pipe = m_file.NewPipeConfig();
            m_inPipe = true;
            m_inWindow = false;
            break;
        case Window:
            if (!m_pipe) break;
            m_window = m_pipe->NewWindowConfig();
            m_inWindow = true;
            break;
        case Main: m_inMain = true; break;
        case OpeningBrace: break;
        case ClosingBrace: (m_inWindow ? m_inWindow : m_inPipe ? m_inPipe : m_inMain) = false; break;
        default: m_awaited[keyword] = true;
        }
    }

    bool Takes(Keyword keyword) { return std::exchange(m_awaited[keyword], false); }

    void UseValue(std::string_view value)
    {
        if (m_inMain) {
            Place(m_file.m_main, value);
        } else if (m_inWindow) {
            Place(*m_window, value);
            if (Takes(Reference)) m_window->reference = 1;
            if (Takes(MirrorX)) m_window->mirrorX = 1;
            if (Takes(MirrorY)) m_window->mirrorY = 1;
        } else if (m_inPipe && Takes(Name)) {
            m_pipe->name = value;
        }
    }

    void Place(WallPlacement& placement, std::string_view value)
    {
        if (Takes(X)) ReadNumbers(value, &placement.x, 1);
        if (Takes(Y)) ReadNumbers(value, &placement.y, 1);
        if (Takes(Width)) ReadNumbers(value, &placement.width, 1);
        if (Takes(Height)) ReadNumbers(value, &placement.height, 1);
        if (Takes(WallPosition)) ReadNumbers(value, placement.wallPosition, 2);
        if (Takes(StereoGap)) ReadNumbers(value, placement.stereoGap, 2);
    }

    FileConfig& m_file;
    PipeConfig* m_pipe = nullptr;
    WindowConfig* m_window = nullptr;
    bool m_inMain = false, m_inPipe = false, m_inWindow = false;
    bool m_awaited[KeywordCount] = {};
};

void FileConfig::LoadConfig(const char* path) { Reader(*this).Read(ReadText(path)); }

PipeConfig* FileConfig::NewPipeConfig() { return m_pipes.emplace_back(std::make_unique<PipeConfig>()).get(); }

WindowConfig* PipeConfig::NewWindowConfig() { return m_windows.emplace_back(std::make_unique<WindowConfig>()).get(); }

void FileConfig::GetMainConfig(int* x, int* y, int* width, int* height, int* wallFirst, int* wallSecond,
                               float* gapFirst, float* gapSecond) const
{
    *x = m_main.x;
    *y = m_main.y;
    *width = m_main.width;
    *height = m_main.height;
    *wallFirst = m_main.wallPosition[0];
    *wallSecond = m_main.wallPosition[1];
    *gapFirst = m_main.stereoGap[0];
    *gapSecond = m_main.stereoGap[1];
}

void WindowConfig::GetConfig(int* xOut, int* yOut, int* widthOut, int* heightOut, int* wallFirst, int* wallSecond,
                             int* referenceOut, int* mirrorXOut, int* mirrorYOut, float* gapFirst,
                             float* gapSecond) const
{
    *xOut = x;
    *yOut = y;
    *widthOut = width;
    *heightOut = height;
    *wallFirst = wallPosition[0];
    *wallSecond = wallPosition[1];
    *referenceOut = reference;
    *mirrorXOut = mirrorX;
    *mirrorYOut = mirrorY;
    *gapFirst = stereoGap[0];
    *gapSecond = stereoGap[1];
}
