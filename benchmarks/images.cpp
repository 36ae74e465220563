// Image files of 4,000 x 3,000 pixels: read, written and converted, beside the JPEG library alone.
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelString.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include <dlfcn.h>
#include <turbojpeg.h>

namespace {
constexpr int width = 4000, height = 3000;
constexpr const char* path = "benchmark_images.tmp";

// Soft colours with some texture, as rendered pictures have them.
ZelPixelImage& GetImage()
{
    static const auto image = ZelRef<ZelPixelImage>::Take([] {
        auto* made = new ZelPixelImage(width, height, ZelPixelImageRGB);
        unsigned char* pixels = made->GetPixelsToModify();
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x, pixels += 3) {
                pixels[0] = static_cast<unsigned char>(x / 16);
                pixels[1] = static_cast<unsigned char>(y / 12);
                pixels[2] = static_cast<unsigned char>((x ^ y) & 15);
            }
        return made;
    }());
    return *image;
}

void Write(benchmark::State& state, const char* format)
{
    for (auto _ : state)
        if (GetImage().WriteToFile(format, path) != 0) state.SkipWithError("not written");
    ZelDeleteFile(path);
}

void Read(benchmark::State& state, const char* format)
{
    GetImage().WriteToFile(format, path);
    for (auto _ : state)
        if (!ZelRef<ZelPixelImage>::Take(ZelPixelImage::CreateFromFile(path, ZelReadOnly)))
            state.SkipWithError("not read");
    ZelDeleteFile(path);
}
BENCHMARK_CAPTURE(Write, PNG, "PNG")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Write, JPEG, "JPEG")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Write, TIFF, "TIFF")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Read, PNG, "PNG")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Read, JPEG, "JPEG")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Read, TIFF, "TIFF")->Unit(benchmark::kMillisecond);

void ReadJPEGAlone(benchmark::State& state)
{
    void* const library = dlopen("libturbojpeg.so.0", RTLD_NOW);
    if (!library) return state.SkipWithError("no library");
    const auto init = reinterpret_cast<decltype(&tjInitDecompress)>(dlsym(library, "tjInitDecompress"));
    const auto decompress = reinterpret_cast<decltype(&tjDecompress2)>(dlsym(library, "tjDecompress2"));
    const auto destroy = reinterpret_cast<decltype(&tjDestroy)>(dlsym(library, "tjDestroy"));
    GetImage().WriteToFile("JPEG", path);
    for (auto _ : state) {
        std::ifstream stream(path, std::ios::binary);
        const std::string file((std::istreambuf_iterator<char>(stream)), {});
        std::vector<unsigned char> pixels(size_t(3) * width * height);
        const tjhandle handle = init();
        decompress(handle, reinterpret_cast<const unsigned char*>(file.data()), file.size(), pixels.data(), width, 0,
                   height, TJPF_RGB, 0);
        destroy(handle);
    }
    ZelDeleteFile(path);
}
BENCHMARK(ReadJPEGAlone)->Unit(benchmark::kMillisecond);

void Convert(benchmark::State& state)
{
    for (auto _ : state) ZelRef<ZelPixelImage>::Take(GetImage().Duplicate(ZelPixelImageGrey));
}
BENCHMARK(Convert)->Unit(benchmark::kMillisecond);
}
