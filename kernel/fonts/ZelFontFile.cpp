#include "kernel/fonts/ZelFontFile.h"

#include "kernel/fonts/ZelFontResourceError.h"

#include <fstream>
#include <iterator>

ZelFontFile::ZelFontFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    if (file) m_bytes.assign(std::istreambuf_iterator<char>(file), {});
    if (!file || m_bytes.empty()) ZelThrowFontError(FoInNotReadable, path.c_str());
}
