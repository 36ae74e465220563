#include "kernel/fonts/FontFile.h"

#include "kernel/fonts/ZelFontResourceError.h"

#include <filesystem>
#include <fstream>
#include <map>

using namespace zel;

FontFile::FontFile(const std::string& path)
{
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    std::ifstream file(path, std::ios::binary);
    constexpr uintmax_t largest = 1u << 30;
    if (error || !file || size == 0 || size > largest) ZelThrowFontError(FoInNotReadable, path.c_str());
    m_bytes.resize(size_t(size));
    file.read(reinterpret_cast<char*>(m_bytes.data()), std::streamsize(size));
    m_bytes.resize(size_t(file.gcount()));
}

std::shared_ptr<const FontFile> FontFile::Share(const std::string& path)
{
    static auto* const files = new std::map<std::string, std::weak_ptr<const FontFile>>; // texts last until the end
    std::weak_ptr<const FontFile>& known = (*files)[path];
    std::shared_ptr<const FontFile> file = known.lock();
    if (!file) known = file = std::make_shared<const FontFile>(path);
    return file;
}
