/*
 * Carries XML between files and the parser or writer. Output goes to the path that FileReplacement
 * gives, and its Finish is called only if all was written and closed well; without that, the
 * destructor just closes the file. Constructors report nothing: a file that didn't open makes
 * Read, Write and Finish fail.
 */
#include "platform/framework/ZelFiles.h"
#include "platform/storage/FileReplacement.h"
#include "platform/xml/ZelLightXml.h"

using namespace zel;

ZelLightXmlInputFile::ZelLightXmlInputFile(const ZelUnicodeString& fileName)
    : m_file(ZelOpenFile(fileName.ConvertToChar()))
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
    // Fewer bytes than asked for are no failure, and 0 means the end.
    return std::ferror(m_file) ? -1 : ptrdiff_t(count);
}

ZelLightXmlOutputFile::ZelLightXmlOutputFile(const ZelUnicodeString& fileName)
    : m_replacement(std::make_unique<FileReplacement>())
{
    if (m_replacement->Begin(fileName.ConvertToChar()) >= 0) m_file = std::fopen(m_replacement->Path().c_str(), "wbe");
}

ZelLightXmlOutputFile::~ZelLightXmlOutputFile()
{
    if (m_file) std::fclose(m_file);
}

bool ZelLightXmlOutputFile::Write(const char* text, size_t size)
{
    return m_file && std::fwrite(text, 1, size, m_file) == size;
}

bool ZelLightXmlOutputFile::Finish()
{
    if (!m_file) return false;
    const bool isWritten = !std::ferror(m_file);
    // Closed even after a failed write, and before the replacement: fclose still writes buffered
    // bytes and may fail at it.
    const bool isClosed = std::fclose(m_file) == 0;
    m_file = nullptr;
    return isWritten && isClosed && m_replacement->Finish() >= 0;
}
