// Image files of 4,000 x 3,000 pixels: read, written and converted, reading beside each format's library alone. Frames
// over a scan of 20,000 x 20,000 pixels, of which a window shows a part.
#include "kernel/drawing2d/Zel2DImagePixelGP.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/render/ZelRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelString.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include <dlfcn.h>
#include <png.h>
#include <tiffio.h>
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

void ReadPNGAlone(benchmark::State& state)
{
    void* const library = dlopen("libpng16.so.16", RTLD_NOW);
    if (!library) return state.SkipWithError("no library");
    const auto begin =
        reinterpret_cast<decltype(&png_image_begin_read_from_file)>(dlsym(library, "png_image_begin_read_from_file"));
    const auto finish = reinterpret_cast<decltype(&png_image_finish_read)>(dlsym(library, "png_image_finish_read"));
    GetImage().WriteToFile("PNG", path);
    for (auto _ : state) {
        std::vector<unsigned char> pixels(size_t(3) * width * height);
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        begin(&image, path);
        image.format = PNG_FORMAT_RGB;
        finish(&image, nullptr, pixels.data(), 0, nullptr);
    }
    ZelDeleteFile(path);
}
BENCHMARK(ReadPNGAlone)->Unit(benchmark::kMillisecond);

void ReadTIFFAlone(benchmark::State& state)
{
    void* const library = dlopen("libtiff.so.6", RTLD_NOW);
    if (!library) return state.SkipWithError("no library");
    const auto open = reinterpret_cast<decltype(&TIFFOpen)>(dlsym(library, "TIFFOpen"));
    const auto read = reinterpret_cast<decltype(&TIFFReadScanline)>(dlsym(library, "TIFFReadScanline"));
    const auto close = reinterpret_cast<decltype(&TIFFClose)>(dlsym(library, "TIFFClose"));
    GetImage().WriteToFile("TIFF", path);
    for (auto _ : state) {
        std::vector<unsigned char> pixels(size_t(3) * width * height);
        TIFF* const file = open(path, "r");
        for (uint32_t row = 0; row < height; ++row) read(file, &pixels[size_t(3) * width * row], row, 0);
        close(file);
    }
    ZelDeleteFile(path);
}
BENCHMARK(ReadTIFFAlone)->Unit(benchmark::kMillisecond);

// A window of 1,000 x 1,000 pixels, one for each of the scan, with a stroke every forty pixels; further and further to
// the right.
void DrawScan(benchmark::State& state)
{
    constexpr int size = 20000;
    static const auto scan = ZelRef<ZelPixelImage>::Take([] {
        const auto grey = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(size, size, ZelPixelImageGrey));
        unsigned char* pixels = grey->GetPixelsToModify();
        for (int i = 0; i < size * size; ++i) pixels[i] = i % size % 40 < 3 ? 0 : 255;
        return new ZelPixelImage(ZelPixelImageBiLevel, ZelPixelImageGrey, size, size, grey->GetPixelsToRead());
    }());
    constexpr float origin[] = {0, 0};
    Zel2DImagePixelGP image(origin, scan.Get(), 0, 0, 0, 0);
    const ZelSupport support(1000, 1000, reinterpret_cast<void*>(-1));
    const auto viewpoint = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint);
    viewpoint->SetZoomType(ZelZoomHalfHeight);
    viewpoint->SetZoom(1.0f / 500);
    viewpoint->SetOrigin(ZelMathPoint2Df(float(state.range(0)) + 500, 10000));
    ZelRender render(support);
    render.BeginDraw(*viewpoint);
    const auto left = float(state.range(0));
    const Zel2DViewport window(left, left + 1000, 9500, 10500);
    for (auto _ : state) image.ImmediateDraw(render, viewpoint.Get(), &window);
    render.EndDraw(*viewpoint);
}
BENCHMARK(DrawScan)->Arg(0)->Arg(9000)->Arg(19000)->Unit(benchmark::kMicrosecond);

void Convert(benchmark::State& state)
{
    for (auto _ : state) ZelRef<ZelPixelImage>::Take(GetImage().Duplicate(ZelPixelImageGrey));
}
BENCHMARK(Convert)->Unit(benchmark::kMillisecond);
}
