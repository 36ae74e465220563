#include "plugins/opengl/OpenGLStreamBuffer.h"

#include <algorithm>
#include <cstring>

using namespace zel;

size_t OpenGLStreamBuffer::Write(const void* bytes, size_t size, size_t step)
{
    static constexpr size_t smallest = size_t(1) << 20;
    if (!m_buffer) glGenBuffers(1, &m_buffer);
    glBindBuffer(m_target, m_buffer);

    size_t place = (m_end + step - 1) / step * step;
    const bool restarts = place + size > m_size;
    if (restarts) {
        place = 0;
        if (3 * size > m_size) {
            m_size = std::max(smallest, 4 * size);
            glBufferData(m_target, GLsizeiptr(m_size), nullptr, GL_STREAM_DRAW);
        }
    }
    Copy(bytes, size, place, restarts);
    m_end = place + size;
    return place;
}

void OpenGLStreamBuffer::WriteBeside(const OpenGLStreamBuffer& ring, size_t ringStep, const void* bytes, size_t size,
                                     size_t first, size_t step)
{
    if (!m_buffer) glGenBuffers(1, &m_buffer);
    glBindBuffer(m_target, m_buffer);
    if (m_size != ring.m_size / ringStep * step) {
        m_size = ring.m_size / ringStep * step;
        glBufferData(m_target, GLsizeiptr(m_size), nullptr, GL_STREAM_DRAW);
    }
    Copy(bytes, size, first * step, true);
}

// From the front again, GL has to wait until what lies there has been drawn, which it mostly has. A new buffer would
// cost more, since drivers clear it.
void OpenGLStreamBuffer::Copy(const void* bytes, size_t size, size_t place, bool waits)
{
    if (!size) return;
    const GLbitfield mode = GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | (waits ? 0 : GL_MAP_UNSYNCHRONIZED_BIT);
    if (void* const room = glMapBufferRange(m_target, GLintptr(place), GLsizeiptr(size), mode)) {
        std::memcpy(room, bytes, size);
        glUnmapBuffer(m_target);
    } else {
        glBufferSubData(m_target, GLintptr(place), GLsizeiptr(size), bytes);
    }
}
