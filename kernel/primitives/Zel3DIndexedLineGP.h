#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/vertexbuffers/IndexList.h"

// Many lines over shared vertices, drawn in one call. A file gives it back as a Zel3DLineGP.
class Zel3DIndexedLineGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel3DIndexedLineGP, ZelGraphicPrimitive)
    Zel3DIndexedLineGP() = default;
    // Packed indices are vertex numbers, others float offsets; they are copied. The vertices are borrowed in mode 0,
    // taken over (from operator new) in mode 2, else copied.
    Zel3DIndexedLineGP(const float* vertices, unsigned int vertexCount, unsigned int indexCount,
                       const unsigned int* indices, unsigned char packed, int lineType, int allocationMode);
    ~Zel3DIndexedLineGP() override;

    void GetVertices(float*& vertices, unsigned int& count) const;
    void GetIndices(void*& indices, unsigned int& count, unsigned char& packed, unsigned int& width) const;
    zel::IndexList GetIndices() const
    {
        return {m_indices, m_indices ? m_indexCount : 0, ZelIntIndices, m_packed ? 3u : 1u};
    }
    int GetLineType() const { return m_lineType; } // ZelLineJoin

    void Draw(ZelRender& render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer&) override {}

protected:
    void DropVertices(); // the counts stay
    void DropIndices();

private:
    float* m_vertices = nullptr;
    unsigned int* m_indices = nullptr;
    unsigned int m_vertexCount = 0, m_indexCount = 0;
    unsigned char m_lineType = 0;
    bool m_packed = false, m_ownsVertices = false;
};

class Zel3DIndexedLineGPIterator : public zel::IndicesIterator {
public:
    explicit Zel3DIndexedLineGPIterator(Zel3DIndexedLineGP& line) : m_line(line) { InitDataFromLine(); }
    void InitDataFromLine() { m_list = m_line.GetIndices(); }

private:
    Zel3DIndexedLineGP& m_line;
};
