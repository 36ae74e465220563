#pragma once

#include "plugins/opengl/OpenGLWriters.h"
#include "plugins/opengl/ZelOpenGLShaderData.h"

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <thread>
#include <utility>
#include <vector>

// Vertices and indices that stay in the memory of the GPU: slices of large buffers, which all contexts share. A handle
// is the number of a slice. Elements die on any thread; releasing a slice only notes that its place is free. The
// buffers stay until the process ends, and later scenes take their places.
class ZelOpenGLGeometry {
public:
    enum Kind : uint8_t { Vertices, Indices };
    struct Slice {
        uint32_t buffer = 0; // number of the buffer
        uint32_t first = 0, count = 0;
        uint32_t firstVertex = 0; // of the slice that these indices were made for
        Kind kind = Vertices;
        bool hasCoordinates = false;
        unsigned indices = 0; // a slice of indices that goes with these vertices, and is released with them
    };
    static constexpr unsigned Streamed = 1; // handle of what didn't fit: drawn from its arrays, nothing to release

    static ZelOpenGLGeometry& Get();

    // With a context current. Whoever stores writes the vertices, but for their record numbers, or the indices: perhaps
    // on another thread, and by the next call of Send. Answers 0 when memory is short.
    unsigned Store(uint32_t vertexCount, zel::OpenGLWriters::WriteVertices write,
                   const std::vector<float>& coordinates = {}); // pairs
    // Indices of one slice's vertices. They are counted from the front of the buffer, so that neighbours in both
    // buffers go out as one range; should the vertices move, the difference comes back when they are drawn.
    unsigned Store(uint32_t indexCount, zel::OpenGLWriters::WriteIndices write, unsigned vertices);
    // The same from arrays
    unsigned Store(std::vector<zel::OpenGLVertex> vertices);
    unsigned Store(std::vector<uint32_t> indices, unsigned vertices);
    unsigned Store(std::vector<zel::OpenGLVertex> vertices, std::vector<uint32_t> indices); // both as one
    bool Share(unsigned handle); // one more will release it; false while another thread has still to send it
    void Release(unsigned handle);
    // What this thread has stored may still wait here to go out in one piece: call it before GL draws or the context
    // is left.
    void Send();

    // Radius 1, from z = 0 to 1, its first side at x = 1 and the next ones counter-clockwise or not; made once
    unsigned GetCylinder(unsigned sides, bool turnsAboutAxis);

    // It stays as it is until the handle is released, so that those who have one need no lock. Count 0: none.
    const Slice& Find(unsigned handle) const { return GetRecord(handle).slice; }
    std::array<float, 3> GetCentre(unsigned handle); // of its vertices
    unsigned GetSliceCount();                        // handles are below it
    GLuint GetBuffer(unsigned number);
    GLuint GetCoordinates(unsigned number); // of the vertices of that buffer; 0: none has any

private:
    ZelOpenGLGeometry() { NewHandle(), NewHandle(); } // 0 is none, 1 streamed
    struct Buffer {
        GLuint id = 0, coordinates = 0;
        uint32_t capacity = 0, used = 0; // what lies behind was never taken
        Kind kind = Vertices;
        std::byte* memory = nullptr;                        // where GL in software has it; null: written through GL
        std::map<uint32_t, uint32_t> free;                  // given back: first, count
        std::set<std::pair<uint32_t, uint32_t>> freeBySize; // count, first

        void Add(uint32_t first, uint32_t count);
        void Remove(std::map<uint32_t, uint32_t>::iterator range);
    };
    // Slices that lie behind one another in a buffer, stored by one thread
    struct Waiting {
        Slice slices;
        std::thread::id thread;
        std::vector<std::byte> data;
        std::vector<Slice> released; // meanwhile: their place is free once nothing is written there any more
    };
    struct Record { // of a handle
        Slice slice;
        uint32_t sharers = 0;        // that have to release it, too, before its place is free
        std::array<float, 3> centre; // of vertices, which their writer finds
    };
    // Records never move, nor end: each block has room for as many as all before it together, and one more.
    Record& GetRecord(unsigned handle) const
    {
        const int block = std::bit_width(handle + 1) - 1;
        return m_records[size_t(block)][handle + 1 - (1u << block)];
    }
    void Write(const Slice& slice, zel::OpenGLWriters::Job job);
    void Write(const Slice& slice, const void* data);
    void WriteNow(const Slice& slice, const void* data);
    void Send(Waiting& waiting);
    bool FindRoom(Kind kind, uint32_t count, Slice& slice);
    unsigned NewHandle();

    std::mutex m_mutex;
    std::vector<Buffer> m_buffers;
    std::array<Record*, 32> m_records{};
    unsigned m_recordCount = 0;
    zel::OpenGLWriters m_writers;
    std::vector<std::byte> m_written; // on its way to GL
    Waiting m_waiting[2];             // by kind
    std::vector<unsigned> m_freeHandles;
    std::map<std::pair<unsigned, bool>, unsigned> m_cylinders;
};
