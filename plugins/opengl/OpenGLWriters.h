#pragma once

#include "plugins/opengl/ZelOpenGLShaderData.h"

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <vector>

namespace zel {
// Threads that write vertices and indices where GL in software draws them from, while the frame goes on.
class OpenGLWriters {
public:
    using WriteVertices = std::function<void(OpenGLVertex*)>;
    using WriteIndices = std::function<void(uint32_t*)>;
    struct Job {
        WriteVertices vertices; // or
        WriteIndices indices;
        uint32_t count, first;   // the vertices' record number, or what is added to each index
        float* centre = nullptr; // of the vertices, is written, too
        void* to = nullptr;

        void Run() const;
    };

    void Add(Job&& job);
    void Finish(); // answers when everything is written

private:
    void Start();
    void RunBatch(std::unique_lock<std::mutex>& lock);

    std::mutex m_mutex;
    std::condition_variable m_added, m_done;
    std::vector<std::vector<Job>> m_batches; // the last one still grows
    size_t m_lastSize = 0;                   // of that one, in vertices and indices
    int m_running = 0;
    bool m_started = false;
};
}
