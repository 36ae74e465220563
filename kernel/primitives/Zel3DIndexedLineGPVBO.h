#pragma once

#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/vertexbuffers/Outward.h"

#include <atomic>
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

    // One for each point of a solid's edges
    void SetOutwards(std::vector<zel::Outward> outwards) { m_outwards = std::move(outwards); }
    const std::vector<zel::Outward>& GetOutwards() const { return m_outwards; } // empty: not known

    void Draw(ZelRender& render) override;
    void Stream(ZelStreamer&, int) override {}

private:
    std::vector<zel::Outward> m_outwards;
    std::atomic<unsigned int> m_verticesStorage = 0, m_indicesStorage = 0; // several windows may store the line at once
};
