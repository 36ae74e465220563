#include "plugins/imagecodecs/Codecs.h"

#include "platform/storage/ZelFileReplacement.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstring>
#include <memory>
#include <new>

namespace {
constexpr ImageReader readers[] = {
    {"PNG", IsPNG, DecodePNG, nullptr},
};

struct Close {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, Close>;
}

const ImageReader* FindReader(std::span<const unsigned char> file)
{
    const auto found = std::find_if(std::begin(readers), std::end(readers),
                                    [&](const ImageReader& reader) { return reader.matches(file); });
    return found == std::end(readers) ? nullptr : found;
}

Bytes ReadFile(const char* path)
{
    const File file(std::fopen(path, "rb"));
    Bytes bytes;
    if (!file) return bytes;
    unsigned char part[65536];
    while (const size_t size = std::fread(part, 1, sizeof part, file.get())) {
        if (bytes.size() + size > INT_MAX) return {};
        bytes.insert(bytes.end(), part, part + size);
    }
    return bytes;
}

int WriteFile(const char* path, const Bytes& bytes)
{
    ZelFileReplacement replacement;
    if (replacement.Begin(path) < 0) return 1;
    File file(std::fopen(replacement.Path().c_str(), "wb"));
    if (!file) return 1;
    const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file.get()) == bytes.size();
    const bool closed = std::fclose(file.release()) == 0;
    return written && closed && replacement.Finish() >= 0 ? 0 : 5;
}

int HandOver(const Bytes& file, unsigned char** data)
{
    *data = nullptr;
    if (file.empty() || file.size() > INT_MAX) return 0;
    *data = static_cast<unsigned char*>(::operator new(file.size(), std::nothrow));
    if (!*data) return 0;
    std::memcpy(*data, file.data(), file.size());
    return int(file.size());
}
