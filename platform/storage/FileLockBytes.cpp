/*
 * Serves the bytes of a regular file by positioned reads on one descriptor. Open first lets go of
 * an earlier descriptor and refuses whatever isn't a regular file; ReadAt and Stat then fail
 * unless it has succeeded. Close may be called at any time, also twice.
 */
#include "platform/storage/FileLockBytes.h"

#include "platform/storage/FileReplacement.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace zel;

HRESULT FileLockBytes::Open(int, int, int, int)
{
    Close();
    m_file = open(m_path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); // a pipe must not stop us
    if (m_file < 0) return ZelResultOfErrno(errno);
    struct stat file;
    if (fstat(m_file, &file) == 0 && S_ISREG(file.st_mode)) return S_OK;
    Close();
    return E_FAIL;
}

HRESULT FileLockBytes::Close(int)
{
    if (m_file >= 0) close(m_file);
    m_file = -1;
    return S_OK;
}

HRESULT FileLockBytes::Stat(tagSTATSTG& record, int)
{
    record = {};
    struct stat file;
    if (m_file < 0 || fstat(m_file, &file) != 0) return E_FAIL;
    record.size = uint64_t(file.st_size);
    return S_OK;
}

HRESULT FileLockBytes::ReadAt(uint64_t offset, void* buffer, uint64_t count, uint64_t& done)
{
    done = 0;
    if (m_file < 0 || (count > 0 && !buffer)) return E_FAIL;
    while (done < count) {
        const size_t part = std::min<uint64_t>(count - done, 1u << 30); // the system reads less than 2 GB at once
        const ssize_t got = pread(m_file, static_cast<char*>(buffer) + done, part, off_t(offset + done));
        if (got < 0 && errno == EINTR) continue;
        // The end of the file before count bytes have come is a failure as well; done then tells
        // how many did arrive.
        if (got <= 0) return E_FAIL;
        done += uint64_t(got);
    }
    return S_OK;
}
