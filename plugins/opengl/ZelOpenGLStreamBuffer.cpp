#include "plugins/opengl/ZelOpenGLStreamBuffer.h"

#include <algorithm>
#include <cstring>

size_t ZelOpenGLStreamBuffer::Write(const void* bytes, size_t size, size_t step)
{
    static constexpr size_t smallest = size_t(1) << 20;
    if (!m_buffer) glGenBuffers(1, &m_buffer);
    glBindBuffer(m_target, m_buffer);

    size_t place = (m_end + step - 1) / step * step;
    if (place + size > m_size) {
        // Room for several writes of this size, so that starting anew stays rare.
        while (m_size < 4 * size || m_size < smallest) m_size = std::max(smallest, 2 * m_size);
        glBufferData(m_target, GLsizeiptr(m_size), nullptr, GL_STREAM_DRAW);
        place = 0;
    }
    if (size) {
        void* room = glMapBufferRange(m_target, GLintptr(place), GLsizeiptr(size),
                                      GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT);
        if (room) {
            std::memcpy(room, bytes, size);
            glUnmapBuffer(m_target);
        } else {
            glBufferSubData(m_target, GLintptr(place), GLsizeiptr(size), bytes);
        }
    }
    m_end = place + size;
    return place;
}
