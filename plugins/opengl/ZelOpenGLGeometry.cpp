#include "plugins/opengl/ZelOpenGLGeometry.h"

#include <algorithm>
#include <iterator>

namespace {
constexpr size_t bufferSize = size_t(32) << 20;
constexpr size_t SizeOf(ZelOpenGLGeometry::Kind kind)
{
    return kind == ZelOpenGLGeometry::Vertices ? sizeof(ZelOpenGLVertex) : sizeof(uint32_t);
}
}

ZelOpenGLGeometry& ZelOpenGLGeometry::Get()
{
    static ZelOpenGLGeometry* const geometry = new ZelOpenGLGeometry; // elements die until the process ends
    return *geometry;
}

void ZelOpenGLGeometry::Buffer::Add(uint32_t first, uint32_t count)
{
    // Neighbours become one range.
    const auto next = free.lower_bound(first);
    if (next != free.begin()) {
        const auto previous = std::prev(next);
        if (previous->first + previous->second == first) {
            first = previous->first;
            count += previous->second;
            Remove(previous);
        }
    }
    if (next != free.end() && first + count == next->first) {
        count += next->second;
        Remove(next);
    }
    free.emplace(first, count);
    freeBySize.emplace(count, first);
}

void ZelOpenGLGeometry::Buffer::Remove(std::map<uint32_t, uint32_t>::iterator range)
{
    freeBySize.erase({range->second, range->first});
    free.erase(range);
}

// The smallest place that fits, in the first buffer that has one; else a new buffer.
bool ZelOpenGLGeometry::FindRoom(Kind kind, uint32_t count, Slice& slice)
{
    slice = {0, 0, count, kind};
    for (; slice.buffer < m_buffers.size(); ++slice.buffer) {
        Buffer& buffer = m_buffers[slice.buffer];
        if (buffer.kind != kind) continue;
        const auto place = buffer.freeBySize.lower_bound({count, 0});
        if (place == buffer.freeBySize.end()) continue;

        const auto [size, first] = *place;
        slice.first = first;
        buffer.Remove(buffer.free.find(first));
        if (size > count) buffer.Add(first + count, size - count);
        return true;
    }

    Buffer buffer;
    buffer.kind = kind;
    const uint32_t capacity = std::max(count, uint32_t(bufferSize / SizeOf(kind)));
    while (glGetError() != GL_NO_ERROR) {}
    glGenBuffers(1, &buffer.id);
    glBindBuffer(GL_COPY_WRITE_BUFFER, buffer.id);
    glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(capacity * SizeOf(kind)), nullptr, GL_STATIC_DRAW);
    if (glGetError() != GL_NO_ERROR) {
        glDeleteBuffers(1, &buffer.id);
        return false;
    }
    if (capacity > count) buffer.Add(count, capacity - count);
    m_buffers.push_back(std::move(buffer));
    return true;
}

unsigned ZelOpenGLGeometry::NewHandle()
{
    if (m_freeHandles.empty()) {
        m_slices.emplace_back();
        return unsigned(m_slices.size() - 1);
    }
    const unsigned handle = m_freeHandles.back();
    m_freeHandles.pop_back();
    return handle;
}

unsigned ZelOpenGLGeometry::Store(std::vector<ZelOpenGLVertex>& vertices)
{
    const std::lock_guard lock(m_mutex);
    if (vertices.empty()) return 0;
    Slice slice;
    if (!FindRoom(Vertices, uint32_t(vertices.size()), slice)) return 0;

    const unsigned handle = NewHandle();
    for (ZelOpenGLVertex& vertex : vertices) vertex.record = handle;
    Write(slice, vertices.data());
    m_slices[handle] = slice;
    return handle;
}

unsigned ZelOpenGLGeometry::Store(const std::vector<uint32_t>& indices)
{
    const std::lock_guard lock(m_mutex);
    if (indices.empty()) return 0;
    Slice slice;
    if (!FindRoom(Indices, uint32_t(indices.size()), slice)) return 0;

    const unsigned handle = NewHandle();
    Write(slice, indices.data());
    m_slices[handle] = slice;
    return handle;
}

void ZelOpenGLGeometry::Write(const Slice& slice, const void* data)
{
    const size_t size = SizeOf(slice.kind);
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_buffers[slice.buffer].id);
    glBufferSubData(GL_COPY_WRITE_BUFFER, GLintptr(slice.first * size), GLsizeiptr(slice.count * size), data);
}

void ZelOpenGLGeometry::Release(unsigned handle)
{
    const std::lock_guard lock(m_mutex);
    if (handle <= Streamed || handle >= m_slices.size() || !m_slices[handle].count) return;
    Slice& slice = m_slices[handle];
    m_buffers[slice.buffer].Add(slice.first, slice.count);
    slice.count = 0;
    m_freeHandles.push_back(handle);
}

ZelOpenGLGeometry::Slice ZelOpenGLGeometry::Find(unsigned handle)
{
    const std::lock_guard lock(m_mutex);
    return handle < m_slices.size() ? m_slices[handle] : Slice();
}

unsigned ZelOpenGLGeometry::GetSliceCount()
{
    const std::lock_guard lock(m_mutex);
    return unsigned(m_slices.size());
}

GLuint ZelOpenGLGeometry::GetBuffer(unsigned number)
{
    const std::lock_guard lock(m_mutex);
    return m_buffers[number].id;
}
