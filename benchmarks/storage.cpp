// Streams of a storage beside a plain file of the same bytes.
#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/ZelStorage.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <unistd.h>
#include <vector>

namespace {
constexpr size_t s_total = size_t(64) << 20;

const std::string& Folder()
{
    static const struct Holder {
        Holder() { path = mkdtemp(path.data()); }
        ~Holder() { std::filesystem::remove_all(path); }
        std::string path = (std::filesystem::temp_directory_path() / "zelXXXXXX").string();
    } holder;
    return holder.path;
}

ZelStorage* Open(unsigned mode)
{
    ZelStorage* root = nullptr;
    const ZelUnicodeString name((Folder() + "/storage").c_str());
    if (ZelStorage::OpenRootStg(name.ConvertToUCChar(), mode, root, 0) != S_OK) std::abort();
    return root;
}

ZelStream* OpenStream(ZelStorage* root, int mode)
{
    ZelStream* stream = nullptr;
    if (root->OpenStream(ZelUnicodeString("stream").ConvertToUCChar(), mode, stream) != S_OK) std::abort();
    return stream;
}

void WriteStream(benchmark::State& state)
{
    const std::vector<char> block(size_t(state.range(0)), 'x');
    for (auto _ : state) {
        ZelStorage* root = Open(1);
        ZelStream* stream = OpenStream(root, 1);
        uint64_t done = 0;
        for (size_t at = 0; at < s_total; at += block.size()) stream->Write(block.data(), block.size(), done);
        if (stream->Close() != S_OK || root->Commit() != S_OK) state.SkipWithError("not written");
        root->Close();
    }
    state.SetBytesProcessed(int64_t(state.iterations() * s_total));
}

void WritePlainFile(benchmark::State& state)
{
    const std::vector<char> block(size_t(state.range(0)), 'x');
    for (auto _ : state) {
        FILE* file = std::fopen((Folder() + "/plain").c_str(), "wb");
        for (size_t at = 0; at < s_total; at += block.size()) std::fwrite(block.data(), 1, block.size(), file);
        std::fflush(file);
        fsync(fileno(file)); // as a commit does
        std::fclose(file);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * s_total));
}

void ReadStream(benchmark::State& state)
{
    std::vector<char> block(size_t(state.range(0)));
    for (auto _ : state) {
        ZelStorage* root = Open(0);
        ZelStream* stream = OpenStream(root, 0);
        uint64_t done = block.size(), sum = 0;
        while (stream->Read(block.data(), block.size(), done) == S_OK && done > 0) sum += done;
        if (sum != s_total) state.SkipWithError("not read");
        stream->Close();
        root->Close();
    }
    state.SetBytesProcessed(int64_t(state.iterations() * s_total));
}

void ReadPlainFile(benchmark::State& state)
{
    std::vector<char> block(size_t(state.range(0)));
    for (auto _ : state) {
        FILE* file = std::fopen((Folder() + "/plain").c_str(), "rb");
        while (std::fread(block.data(), 1, block.size(), file) > 0) benchmark::DoNotOptimize(block.data());
        std::fclose(file);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * s_total));
}

// Direct streamers write single words; whole buffers come from the others. The reading ones use what was written.
BENCHMARK(WriteStream)->Arg(4)->Arg(4096)->Arg(1 << 20)->Unit(benchmark::kMillisecond);
BENCHMARK(WritePlainFile)->Arg(4)->Arg(4096)->Arg(1 << 20)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadStream)->Arg(4)->Arg(4096)->Arg(1 << 20)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadPlainFile)->Arg(4)->Arg(4096)->Arg(1 << 20)->Unit(benchmark::kMillisecond);
}
