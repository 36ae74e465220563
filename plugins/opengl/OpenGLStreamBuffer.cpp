#include "plugins/opengl/OpenGLStreamBuffer.h"

#include "plugins/opengl/OpenGLRefusal.h"

#include <algorithm>
#include <cstring>

using namespace zel;

size_t OpenGLStreamBuffer::Write(const void* bytes, size_t size, size_t step)
{
    static constexpr size_t smallest = size_t(1) << 20;
    if (!m_buffer) glGenBuffers(1, &m_buffer);
    glBindBuffer(m_target, m_buffer);

    size_t place = (m_end + step - 1) / step * step;
    if (place + size > m_size) {
        place = 0;
        if (3 * size > m_size) SetSize(std::max(smallest, 4 * size));
    }
    Copy(bytes, size, place);
    return place;
}

void OpenGLStreamBuffer::WriteBeside(const OpenGLStreamBuffer& ring, size_t ringStep, const void* bytes, size_t size,
                                     size_t first, size_t step)
{
    if (!m_buffer) glGenBuffers(1, &m_buffer);
    glBindBuffer(m_target, m_buffer);
    if (m_size != ring.m_size / ringStep * step) SetSize(ring.m_size / ringStep * step);
    Copy(bytes, size, first * step);
}

void OpenGLStreamBuffer::SetSize(size_t size)
{
    const bool isRefused = IsRefusedByGL([&] { glBufferData(m_target, GLsizeiptr(size), nullptr, GL_STREAM_DRAW); });
    m_size = isRefused ? 0 : size; // the next bytes try it again
}

// Behind the last bytes nothing waits to be drawn. From the front again, anything in the buffer may: GL then gives it
// new memory as a whole, or waits. The whole of it has to be asked for: of a range that was never written, GL knows
// that nothing waits for it, and keeps the rest, which the next bytes would destroy.
void OpenGLStreamBuffer::Copy(const void* bytes, size_t size, size_t place)
{
    if (!size) return;
    const bool isAnew = place < m_end;
    const size_t first = isAnew ? 0 : place, mapped = isAnew ? m_size : size;
    const GLbitfield mode =
        isAnew ? GL_MAP_INVALIDATE_BUFFER_BIT : GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT;
    if (void* const room = glMapBufferRange(m_target, GLintptr(first), GLsizeiptr(mapped), GL_MAP_WRITE_BIT | mode)) {
        std::memcpy(static_cast<std::byte*>(room) + (place - first), bytes, size);
        glUnmapBuffer(m_target);
    } else {
        glBufferSubData(m_target, GLintptr(place), GLsizeiptr(size), bytes);
    }
    m_end = place + size;
}
