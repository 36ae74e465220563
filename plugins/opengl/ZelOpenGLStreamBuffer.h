#pragma once

#include <cstddef>
#include <epoxy/gl.h>

// A buffer that is filled from front to back and starts anew when it is full; GL keeps the old content until what uses
// it has been drawn.
class ZelOpenGLStreamBuffer {
public:
    explicit ZelOpenGLStreamBuffer(GLenum target) : m_target(target) {}
    ZelOpenGLStreamBuffer(const ZelOpenGLStreamBuffer&) = delete;
    ZelOpenGLStreamBuffer& operator=(const ZelOpenGLStreamBuffer&) = delete;
    ~ZelOpenGLStreamBuffer() { glDeleteBuffers(1, &m_buffer); } // with the context current

    // Copies the bytes and answers where they lie, at a multiple of the step. The buffer stays bound.
    size_t Write(const void* bytes, size_t size, size_t step);
    GLuint GetId() const { return m_buffer; }

private:
    GLenum m_target;
    GLuint m_buffer = 0;
    size_t m_size = 0, m_end = 0;
};
