#include "plugins/opengl/ZelOpenGLGeometry.h"

#include "platform/memory/ReadyMemory.h"
#include "plugins/opengl/OpenGLRefusal.h"
#include "plugins/opengl/ZelOpenGLDisplay.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <memory>
#include <new>
#include <numbers>
#include <utility>

using namespace zel;

namespace {
// Each buffer is as large as those before it together: drivers clear them, which a small scene shouldn't wait for.
constexpr size_t smallestBuffer = size_t(1) << 20, largestBuffer = size_t(32) << 20;
constexpr size_t largestWaiting = size_t(1) << 18; // bytes
constexpr size_t mostReleased = 64;                // slices
constexpr size_t SizeOf(ZelOpenGLGeometry::Kind kind)
{
    return kind == ZelOpenGLGeometry::Vertices ? sizeof(OpenGLVertex) : sizeof(uint32_t);
}

// For the buffer that is bound. GL in software draws from the process's own memory, and would clear what it takes
// itself. Null when the memory is GL's.
std::byte* GiveMemory(GLuint buffer, size_t size)
{
    static const bool canBeOurs =
        epoxy_has_gl_extension("GL_AMD_pinned_memory") && ZelOpenGLDisplay::IsDrawnInSoftware();
    if (void* const block = canBeOurs ? ReadyMemory::NewBlock(size) : nullptr) {
        glBindBuffer(GL_EXTERNAL_VIRTUAL_MEMORY_BUFFER_AMD, buffer);
        glBufferData(GL_EXTERNAL_VIRTUAL_MEMORY_BUFFER_AMD, GLsizeiptr(size), block, GL_STATIC_DRAW);
        glBindBuffer(GL_EXTERNAL_VIRTUAL_MEMORY_BUFFER_AMD, 0);
        return static_cast<std::byte*>(block);
    }
    glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(size), nullptr, GL_STATIC_DRAW);
    return nullptr;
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

// The smallest place given back that fits, or else fresh room, in the first buffer that has any; else a new buffer.
bool ZelOpenGLGeometry::FindRoom(Kind kind, uint32_t count, Slice& slice)
{
    slice = {.count = count, .kind = kind};
    size_t size = 0;
    for (; slice.buffer < m_buffers.size(); ++slice.buffer) {
        Buffer& buffer = m_buffers[slice.buffer];
        if (buffer.kind != kind) continue;
        size += buffer.capacity * SizeOf(kind);
        const auto place = buffer.freeBySize.lower_bound({count, 0});
        if (place != buffer.freeBySize.end()) {
            const auto [room, first] = *place;
            slice.first = first;
            buffer.Remove(buffer.free.find(first));
            if (room > count) buffer.Add(first + count, room - count);
            return true;
        }
        if (buffer.capacity - buffer.used < count) continue;
        slice.first = buffer.used;
        buffer.used += count;
        return true;
    }

    Buffer buffer;
    buffer.kind = kind;
    buffer.capacity = std::max(count, uint32_t(std::clamp(size, smallestBuffer, largestBuffer) / SizeOf(kind)));
    buffer.used = count;
    const auto make = [&] {
        glGenBuffers(1, &buffer.id);
        glBindBuffer(GL_COPY_WRITE_BUFFER, buffer.id);
        buffer.memory = GiveMemory(buffer.id, buffer.capacity * SizeOf(kind));
    };
    if (IsRefusedByGL(make)) {
        glDeleteBuffers(1, &buffer.id);
        return false;
    }
    m_buffers.push_back(std::move(buffer));
    return true;
}

unsigned ZelOpenGLGeometry::NewHandle()
{
    if (m_freeHandles.empty()) {
        // Zeros are empty records, whose pages nobody touches before they are used.
        const size_t place = m_recordCount + size_t(1);
        Record*& block = m_records[size_t(std::bit_width(place) - 1)];
        if (!block) block = static_cast<Record*>(std::calloc(std::bit_floor(place), sizeof(Record)));
        if (!block) throw std::bad_alloc();
        return m_recordCount++;
    }
    const unsigned handle = m_freeHandles.back();
    m_freeHandles.pop_back();
    return handle;
}

unsigned ZelOpenGLGeometry::Store(uint32_t vertexCount, OpenGLWriters::WriteVertices write,
                                  const std::vector<float>& coordinates)
{
    const std::lock_guard lock(m_mutex);
    if (!vertexCount) return 0;
    Slice slice;
    if (!FindRoom(Vertices, vertexCount, slice)) return 0;

    if (!coordinates.empty()) {
        constexpr size_t pair = 2 * sizeof(float);
        Buffer& buffer = m_buffers[slice.buffer];
        const auto make = [&] {
            glGenBuffers(1, &buffer.coordinates);
            glBindBuffer(GL_COPY_WRITE_BUFFER, buffer.coordinates);
            glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(buffer.capacity * pair), nullptr, GL_STATIC_DRAW);
        };
        if (!buffer.coordinates && IsRefusedByGL(make)) {
            glDeleteBuffers(1, &buffer.coordinates);
            buffer.coordinates = 0;
            buffer.Add(slice.first, slice.count);
            return 0;
        }
        glBindBuffer(GL_COPY_WRITE_BUFFER, buffer.coordinates);
        glBufferSubData(GL_COPY_WRITE_BUFFER, GLintptr(slice.first * pair), GLsizeiptr(slice.count * pair),
                        coordinates.data());
        slice.hasCoordinates = true;
    }
    const unsigned handle = NewHandle();
    Write(slice, {std::move(write), {}, vertexCount, handle, GetRecord(handle).centre.data()});
    GetRecord(handle).slice = slice;
    return handle;
}

unsigned ZelOpenGLGeometry::Store(uint32_t indexCount, OpenGLWriters::WriteIndices write, unsigned vertices)
{
    const std::lock_guard lock(m_mutex);
    if (!indexCount || vertices >= m_recordCount) return 0;
    Slice slice;
    if (!FindRoom(Indices, indexCount, slice)) return 0;

    const unsigned handle = NewHandle();
    slice.firstVertex = Find(vertices).first;
    Write(slice, {{}, std::move(write), indexCount, slice.firstVertex});
    GetRecord(handle).slice = slice;
    return handle;
}

template<class Element> static auto WriteAll(std::vector<Element> elements)
{
    return [all = std::make_shared<const std::vector<Element>>(std::move(elements))](Element* to) {
        std::copy(all->begin(), all->end(), to);
    };
}

unsigned ZelOpenGLGeometry::Store(std::vector<OpenGLVertex> vertices)
{
    const size_t count = vertices.size();
    return Store(uint32_t(count), WriteAll(std::move(vertices)));
}

unsigned ZelOpenGLGeometry::Store(std::vector<uint32_t> indices, unsigned vertices)
{
    const size_t count = indices.size();
    return Store(uint32_t(count), WriteAll(std::move(indices)), vertices);
}

unsigned ZelOpenGLGeometry::Store(std::vector<OpenGLVertex> vertices, std::vector<uint32_t> indices)
{
    const unsigned handle = Store(std::move(vertices)), triangles = handle ? Store(std::move(indices), handle) : 0;
    if (!triangles) {
        Release(handle);
        return 0;
    }
    const std::lock_guard lock(m_mutex);
    GetRecord(handle).slice.indices = triangles;
    return handle;
}

void ZelOpenGLGeometry::Write(const Slice& slice, OpenGLWriters::Job job)
{
    const size_t size = SizeOf(slice.kind);
    if (std::byte* const memory = m_buffers[slice.buffer].memory) {
        job.to = memory + slice.first * size;
        return m_writers.Add(std::move(job));
    }
    m_written.resize(slice.count * size);
    job.to = m_written.data();
    job.Run();
    Write(slice, job.to);
}

// Drivers take long for each piece, and most are small.
void ZelOpenGLGeometry::Write(const Slice& slice, const void* data)
{
    Waiting& waiting = m_waiting[slice.kind];
    Slice& all = waiting.slices;
    const size_t size = SizeOf(slice.kind);
    const bool isMine = waiting.thread == std::this_thread::get_id(), isLarge = slice.count * size > largestWaiting;
    // This frees what was given back: a scene that changes as a whole would need its memory twice.
    if (all.count && isMine && (isLarge || waiting.released.size() >= mostReleased)) Send(waiting);
    if (isLarge || (all.count && !isMine)) {
        WriteNow(slice, data);
        return glFlush(); // other contexts may draw it from now on
    }
    if (all.count && (all.buffer != slice.buffer || all.first + all.count != slice.first ||
                      (all.count + size_t(slice.count)) * size > largestWaiting)) {
        WriteNow(all, waiting.data.data());
        all.count = 0;
    }
    if (!all.count) {
        all = slice;
        all.count = 0;
        waiting.thread = std::this_thread::get_id();
        waiting.data.resize(largestWaiting);
    }
    std::memcpy(&waiting.data[all.count * size], data, slice.count * size);
    all.count += slice.count;
}

void ZelOpenGLGeometry::Send()
{
    m_writers.Finish();
    const std::lock_guard lock(m_mutex);
    for (Waiting& waiting : m_waiting)
        if (waiting.slices.count && waiting.thread == std::this_thread::get_id()) Send(waiting);
}

void ZelOpenGLGeometry::Send(Waiting& waiting)
{
    WriteNow(waiting.slices, waiting.data.data());
    glFlush(); // other contexts may draw all of it from now on; a card takes long for each flush
    waiting.slices.count = 0;
    for (const Slice& slice : waiting.released) m_buffers[slice.buffer].Add(slice.first, slice.count);
    waiting.released.clear();
}

void ZelOpenGLGeometry::WriteNow(const Slice& slice, const void* data)
{
    const size_t size = SizeOf(slice.kind);
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_buffers[slice.buffer].id);
    glBufferSubData(GL_COPY_WRITE_BUFFER, GLintptr(slice.first * size), GLsizeiptr(slice.count * size), data);
}

bool ZelOpenGLGeometry::Share(unsigned handle)
{
    const std::lock_guard lock(m_mutex);
    for (const Waiting& waiting : m_waiting)
        if (waiting.slices.count && waiting.thread != std::this_thread::get_id()) return false;
    if (handle <= Streamed || handle >= m_recordCount || !Find(handle).count) return false;
    ++GetRecord(handle).sharers;
    return true;
}

void ZelOpenGLGeometry::Release(unsigned handle)
{
    m_writers.Finish(); // the place may have a new owner soon
    const std::lock_guard lock(m_mutex);
    while (handle > Streamed && handle < m_recordCount && Find(handle).count) {
        Record& record = GetRecord(handle);
        if (record.sharers) {
            --record.sharers;
            return;
        }
        const Slice slice = std::exchange(record.slice, {});
        if (m_waiting[slice.kind].slices.count)
            m_waiting[slice.kind].released.push_back(slice);
        else
            m_buffers[slice.buffer].Add(slice.first, slice.count);
        m_freeHandles.push_back(handle);
        handle = slice.indices;
    }
}

unsigned ZelOpenGLGeometry::GetCylinder(unsigned sides, bool turnsAboutAxis)
{
    const std::pair key(sides, turnsAboutAxis);
    {
        const std::lock_guard lock(m_mutex);
        if (const auto found = m_cylinders.find(key); found != m_cylinders.end()) return found->second;
    }
    // Four rings: the caps have normals of their own.
    enum Ring : unsigned { BaseCap, Base, TopCap, Top, RingCount };
    std::vector<OpenGLVertex> vertices(RingCount * size_t(sides));
    for (unsigned ring = 0; ring < RingCount; ++ring)
        for (unsigned i = 0; i < sides; ++i) {
            const double angle = (turnsAboutAxis ? 2 : -2) * std::numbers::pi * i / sides;
            const float x = float(std::cos(angle)), y = float(std::sin(angle)), z = float(ring / 2);
            const float point[] = {x, y, z}, side[] = {x, y, 0}, cap[] = {0, 0, 2 * z - 1};
            vertices[ring * sides + i].Set(point, 0);
            vertices[ring * sides + i].SetNormal(ring % 2 ? side : cap);
        }

    // In the order of the cylinder's own mesh, by which glass is blended: the side, then one cap after the other.
    std::vector<uint32_t> indices;
    const unsigned first = (turnsAboutAxis ? Top : Base) * sides, second = (turnsAboutAxis ? Base : Top) * sides;
    for (unsigned i = 0; i < sides; ++i) {
        const unsigned next = (i + 1) % sides;
        indices.insert(indices.end(), {first + i, second + i, first + next, first + next, second + i, second + next});
    }
    for (const Ring cap : {BaseCap, TopCap}) {
        const bool isForward = (cap == TopCap) == turnsAboutAxis;
        const auto at = [&](unsigned i) { return cap * sides + (isForward ? i : sides - 1 - i); };
        for (unsigned i = 2; i < sides; ++i) indices.insert(indices.end(), {at(0), at(i - 1), at(i)});
    }
    const unsigned handle = Store(std::move(vertices), std::move(indices));
    Send(); // other threads find it from now on
    const std::lock_guard lock(m_mutex);
    if (handle) m_cylinders.emplace(key, handle);
    return handle;
}

std::array<float, 3> ZelOpenGLGeometry::GetCentre(unsigned handle)
{
    m_writers.Finish();
    const std::lock_guard lock(m_mutex);
    return GetRecord(handle).centre;
}

unsigned ZelOpenGLGeometry::GetSliceCount()
{
    const std::lock_guard lock(m_mutex);
    return m_recordCount;
}

GLuint ZelOpenGLGeometry::GetBuffer(unsigned number)
{
    const std::lock_guard lock(m_mutex);
    return m_buffers[number].id;
}

GLuint ZelOpenGLGeometry::GetCoordinates(unsigned number)
{
    const std::lock_guard lock(m_mutex);
    return m_buffers[number].coordinates;
}
