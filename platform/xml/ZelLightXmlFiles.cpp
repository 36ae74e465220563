#include "platform/xml/ZelLightXml.h"

#include <atomic>
#include <cstdlib>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

ZelLightXmlInputFile::ZelLightXmlInputFile(const ZelUnicodeString& fileName)
    : m_file(std::fopen(fileName.ConvertToChar(), "rbe"))
{
}

ZelLightXmlInputFile::~ZelLightXmlInputFile()
{
    if (m_file) std::fclose(m_file);
}

ptrdiff_t ZelLightXmlInputFile::Read(char* buffer, size_t size)
{
    if (!m_file) return -1;
    const size_t count = std::fread(buffer, 1, size, m_file);
    return std::ferror(m_file) ? -1 : ptrdiff_t(count);
}

ZelLightXmlOutputFile::ZelLightXmlOutputFile(const ZelUnicodeString& fileName) : m_target(fileName.ConvertToChar())
{
    if (char* real = realpath(m_target.c_str(), nullptr)) { // a link stays a link
        m_target = real;
        std::free(real);
    }
    static std::atomic<unsigned> s_files{0};
    m_temporary = m_target + '.' + std::to_string(getpid()) + '.' + std::to_string(++s_files) + ".tmp";
    const int file = open(m_temporary.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (file < 0) return;
    struct stat old;
    if (stat(m_target.c_str(), &old) == 0) (void)!fchmod(file, old.st_mode & 07777);
    m_file = fdopen(file, "wb");
}

ZelLightXmlOutputFile::~ZelLightXmlOutputFile()
{
    if (!m_file) return;
    std::fclose(m_file);
    unlink(m_temporary.c_str());
}

bool ZelLightXmlOutputFile::Write(const char* text, size_t size)
{
    return m_file && std::fwrite(text, 1, size, m_file) == size;
}

bool ZelLightXmlOutputFile::Finish()
{
    if (!m_file) return false;
    bool isStored = std::fflush(m_file) == 0 && !std::ferror(m_file) && fsync(fileno(m_file)) == 0;
    isStored = std::fclose(m_file) == 0 && isStored;
    m_file = nullptr;
    isStored = isStored && std::rename(m_temporary.c_str(), m_target.c_str()) == 0;
    if (!isStored) unlink(m_temporary.c_str());
    return isStored;
}
