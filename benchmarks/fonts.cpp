// A page of 5,000 characters: laid out and filled, with the glyphs at hand and with fonts that were never used.
#include "kernel/fonts/ZelFont.h"
#include "platform/framework/ZelUnicodeString.h"

#include <benchmark/benchmark.h>

#include <string>

namespace {
void FillPage(const char* name)
{
    constexpr int lines = 50, charactersInLine = 100;
    ZelFont* const font = ZelFont::sGetFont(name, ZelFont::sGetVisuFontCurrentVersion());
    for (int line = 0; line < lines; ++line) {
        std::string text;
        for (int i = 0; i < charactersInLine; ++i) text += char('!' + (line * 7 + i * 11) % 94);
        const ZelUnicodeString characters(text.c_str());
        const float position[] = {0, float(-10 * line)};
        Zel2DGeomTextAttributeSet set;
        ZelFont::sComputeGeomAttributeSet(set, position, characters, 7, 0, 3, 1, font, 0, 0, -10000, 1, 0, 1,
                                          ZelFont::sGetVisuFontCurrentVersion());
        Zel2DGeomTextBoundingBox box;
        font->Compute2DGeomTextBoundingBox(characters, set, box);
        benchmark::DoNotOptimize(
            font->Show2DText(0, nullptr, characters.GetLengthInChar(), characters.ConvertToUCChar(), set, box));
    }
}

void Warm(benchmark::State& state, const char* name)
{
    FillPage(name);
    for (auto _ : state) FillPage(name);
}

void Cold(benchmark::State& state, const char* name)
{
    for (auto _ : state) {
        state.PauseTiming();
        ZelFont::sResetEnvironment();
        ZelFont::sGetFontCount(); // the list of all fonts isn't what is measured
        state.ResumeTiming();
        FillPage(name);
    }
}
#define BENCHMARK_FONT(name, file)                                                                                     \
    BENCHMARK_CAPTURE(Warm, name, file)->Unit(benchmark::kMillisecond);                                                \
    BENCHMARK_CAPTURE(Cold, name, file)->Unit(benchmark::kMillisecond)
BENCHMARK_FONT(Stroke, "SSS2.font");
BENCHMARK_FONT(TrueType, "DejaVuSans.ttf");
BENCHMARK_FONT(OpenType, "NimbusRoman-Regular.otf");
}
