#pragma once

#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"

#include <atomic>
#include <cstdint>
#include <utility>
#include <vector>

// Indexed lines in the memory of the GPU, made anew by whoever merges lines: files don't carry them.
class Zel3DIndexedLineGPVBO : public Zel3DIndexedLineGP {
    ZEL_CLASS(Zel3DIndexedLineGPVBO, Zel3DIndexedLineGP)
    using Zel3DIndexedLineGP::Zel3DIndexedLineGP;
    ~Zel3DIndexedLineGPVBO() override;

    void SetVerticesStorageId(unsigned int id) { m_verticesStorage = id; }
    unsigned int GetVerticesStorageId() const { return m_verticesStorage; }
    void SetIndicesStorageId(unsigned int id) { m_indicesStorage = id; }
    unsigned int GetIndicesStorageId() const { return m_indicesStorage; }
    int HasVerticesStorage() const { return StorageIDisValid(m_verticesStorage); }
    int HasIndicesStorage() const { return StorageIDisValid(m_indicesStorage); }

    void EmptyVertices() { DropVertices(); } // once the GPU holds them
    void EmptyIndices() { DropIndices(); }

    // Three numbers a point: away from the solid whose edges they are. Cuts need it where an edge lies in them.
    void SetOutwards(std::vector<int8_t> outwards) { m_outwards = std::move(outwards); }
    const std::vector<int8_t>& GetOutwards() const { return m_outwards; } // empty: not known

    void Draw(ZelRender& render) override;
    void Stream(ZelStreamer&, int) override {}

private:
    std::vector<int8_t> m_outwards;
    std::atomic<unsigned int> m_verticesStorage = 0, m_indicesStorage = 0; // several windows may store the line at once
};
