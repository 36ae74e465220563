#include "kernel/streaming/ZelStreamer.h"

#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelWQSContainer.h"
#include "platform/framework/ZelError.h"
#include "platform/storage/ZelStorage.h"

#include <algorithm>
#include <climits>

ZelStreamer::ZelStreamer() : ZelStreamer(50000) {}

ZelStreamer::ZelStreamer(int capacity) : m_version(ZelDescribeWqs::GetCurrentVersion())
{
    if (capacity > 0) Resize(size_t(capacity));
}

ZelStreamer::ZelStreamer(void* buffer, int size) : ZelStreamer(0)
{
    if (buffer && size > 0) m_buffer = static_cast<char*>(buffer), m_size = m_capacity = unsigned(size);
}

ZelStreamer::ZelStreamer(ZelStream* stream, const char* name, int direct) : ZelStreamer(0)
{
    Open(stream, name, direct != 0);
}

void ZelStreamer::Open(ZelStream* stream, const char* name, bool direct)
{
    m_stream = stream;
    m_name = name ? name : "";
    m_direct = direct;
    tagSTATSTG status;
    if (!stream || stream->Stat(status, 1) < 0 || status.size == 0) return;
    if (status.size > INT_MAX) {
        m_corrupted = true;
        return;
    }
    if (direct) {
        m_size = unsigned(status.size);
        return;
    }

    if (!Resize(status.size)) ZelResourceError(0x20001).Throw(__FILE__, __LINE__);
    uint64_t done = 0;
    const HRESULT result = stream->Read(m_buffer, status.size, done);
    m_size = unsigned(std::min(done, status.size));
    m_corrupted = result < 0 || done < status.size;
}

ZelStreamer::~ZelStreamer()
{
    ForgetSharedObjects();
    CloseStream();
}

HRESULT ZelStreamer::CloseStream()
{
    const HRESULT result = m_stream ? m_stream->Close() : S_OK;
    m_stream = nullptr;
    return result >= 0 && m_writeFailed ? E_FAIL : result;
}

// Data in a lent buffer move to one of our own: the caller's stays as it is.
bool ZelStreamer::Resize(size_t capacity)
{
    char* const grown = static_cast<char*>(std::realloc(m_ownBuffer.get(), capacity));
    if (!grown) return false;
    if (m_buffer && !m_ownBuffer) std::memcpy(grown, m_buffer, m_size);
    static_cast<void>(m_ownBuffer.release());
    m_ownBuffer.reset(grown);
    m_buffer = grown;
    m_capacity = unsigned(capacity);
    return true;
}

void ZelStreamer::Reallocate(int needed)
{
    if (needed <= int(m_capacity)) return;
    const size_t shortfall = size_t(needed) - m_capacity;
    for (const size_t step : {500000, 50000})
        if (Resize(std::min<size_t>(m_capacity + step * (shortfall / step + 1), INT_MAX))) return;
    ZelResourceError(0x20001).Throw(__FILE__, __LINE__);
}

void ZelStreamer::WriteData(const void* data, unsigned long size)
{
    if (size > INT_MAX - m_position) ZelResourceError(0x20001).Throw(__FILE__, __LINE__);
    const unsigned int end = m_position + unsigned(size);
    if (m_direct) {
        uint64_t done = 0;
        if (!m_stream || m_stream->Write(data, size, done) < 0 || done < size) m_writeFailed = true;
    } else {
        if (end > m_capacity) Reallocate(int(end));
        char* const to = m_buffer + m_position;
        switch (size) { // most writes are single values
        case 1: std::memcpy(to, data, 1); break;
        case 4: std::memcpy(to, data, 4); break;
        default:
            if (size) std::memcpy(to, data, size);
        }
    }
    m_position = end;
    m_size = std::max(m_size, end);
}

// Replaces bytes written before; the position stays.
void ZelStreamer::Overwrite(unsigned int at, const void* data, unsigned int size)
{
    if (at > m_size || m_size - at < size) return;
    if (!m_direct) {
        std::memcpy(m_buffer + at, data, size);
        return;
    }
    uint64_t done = 0;
    if (!m_stream || m_stream->Seek(at) < 0 || m_stream->Write(data, size, done) < 0 || done < size ||
        m_stream->Seek(m_position) < 0)
        m_writeFailed = true;
}

void ZelStreamer::SetPosition(unsigned int position)
{
    if (position > m_size) return;
    if (m_direct && position != m_position) {
        uint64_t reached = 0;
        if (!m_stream || m_stream->Seek(position, 0, &reached) < 0 || reached != position) return;
    }
    m_position = position;
    m_rewind = false;
}

HRESULT ZelStreamer::SetMinSize(int size)
{
    if (size <= GetSize()) return S_OK;
    if (!m_direct) return Resize(size_t(size)) ? S_OK : E_FAIL;
    const HRESULT result = m_stream ? m_stream->SetSize(uint64_t(size)) : E_FAIL;
    return result == STG_E_UNIMPLEMENTEDFUNCTION ? S_OK : result;
}

HRESULT ZelStreamer::Commit()
{
    if (!m_stream) return m_writeFailed ? E_FAIL : S_OK;
    if (!m_direct) {
        if (!m_buffer || !m_size) return S_OK;
        uint64_t done = 0;
        m_stream->Seek(0); // what was there has been read, or an earlier attempt has failed
        if (m_stream->Write(m_buffer, m_size, done) < 0 || done < m_size) return E_FAIL;
    }
    return CloseStream();
}

HRESULT ZelStreamer::MakeStandalone()
{
    if (!m_stream) return E_FAIL;
    bool isComplete = true;
    if (m_direct && m_size) {
        uint64_t done = 0;
        isComplete =
            Resize(m_size) && m_stream->Seek(0) >= 0 && m_stream->Read(m_buffer, m_size, done) >= 0 && done == m_size;
    }
    m_direct = false;
    const HRESULT result = CloseStream();
    if (isComplete) return result;

    m_ownBuffer.reset(); // half of the data is worse than none
    m_buffer = nullptr;
    m_size = m_capacity = m_position = 0;
    m_corrupted = true;
    return E_FAIL;
}

void ZelStreamer::Reset()
{
    SetPosition(0);
    m_bitWord = 0;
    m_bitsLeft = 0;
    m_attributes.clear();
    m_attributeIndices.clear();
    m_movedIntegers.clear();
}

void ZelStreamer::ResetBuffer()
{
    m_ownBuffer.reset();
    m_buffer = nullptr;
    m_size = m_capacity = 0;
    Reset();
    m_rewind = true;
    m_vertexCount = m_indexWidth = 0;
    ForgetSharedObjects();
    m_preProcessed = false;
    m_version = ZelDescribeWqs::GetCurrentVersion();
}

HRESULT ZelStreamer::SetBuffer(char* buffer, int size)
{
    if (!buffer || size < 0) return E_FAIL;
    ResetBuffer();
    m_buffer = buffer;
    m_size = m_capacity = unsigned(size);
    return S_OK;
}

char* ZelStreamer::DetachBuffer()
{
    char* const buffer = m_buffer;
    static_cast<void>(m_ownBuffer.release());
    ResetBuffer();
    return buffer;
}

ZelStreamer* ZelStreamer::GetStreamer(const char* name)
{
    return Adopt(m_container ? m_container->GetStreamer(name) : nullptr);
}

ZelStreamer* ZelStreamer::CreateStreamer(const char* name)
{
    return Adopt(m_container ? m_container->CreateStreamer(name) : nullptr);
}

ZelStreamer* ZelStreamer::Adopt(ZelStreamer* child) const
{
    if (!child) return nullptr;
    child->SetOptions(m_options);
    child->SetNumberOfVertices(m_vertexCount);
    child->SetNarrowIndices(m_narrowIndices);
    child->SetVizPrimitives(m_vizPrimitives);
    child->SetTextures(m_textures);
    return child;
}
