#pragma once

#include <cstddef>
#include <epoxy/gl.h>

namespace zel {
// A ring of memory for what is drawn once: filled from front to back, and then from the front again.
class OpenGLStreamBuffer {
public:
    explicit OpenGLStreamBuffer(GLenum target) : m_target(target) {}
    OpenGLStreamBuffer(const OpenGLStreamBuffer&) = delete;
    OpenGLStreamBuffer& operator=(const OpenGLStreamBuffer&) = delete;
    ~OpenGLStreamBuffer() { glDeleteBuffers(1, &m_buffer); } // with the context current

    // Copies the bytes and answers where they lie, at a multiple of the step. The buffer stays bound.
    size_t Write(const void* bytes, size_t size, size_t step);
    // Beside another ring: at a place that has been chosen there, in as many steps.
    void WriteBeside(const OpenGLStreamBuffer& ring, size_t ringStep, const void* bytes, size_t size, size_t first,
                     size_t step);
    GLuint GetId() const { return m_buffer; }

private:
    void SetSize(size_t size); // of the buffer that is bound; its bytes are lost
    void Copy(const void* bytes, size_t size, size_t place);

    GLenum m_target;
    GLuint m_buffer = 0;
    size_t m_size = 0, m_end = 0;
};
}
