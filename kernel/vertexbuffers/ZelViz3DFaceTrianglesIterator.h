#pragma once

#include "kernel/vertexbuffers/ZelViz3DFace.h"

// Reads and rewrites the indices of a face one by one, whatever their width and form: as vertex numbers, or as float
// offsets on demand. Reading outside answers 0, writing outside does nothing; writing widens the face when needed.
class ZelViz3DFaceTrianglesIterator {
public:
    explicit ZelViz3DFaceTrianglesIterator(ZelViz3DFace& face) : m_face(face) { InitDataFromFace(); }
    virtual ~ZelViz3DFaceTrianglesIterator() = default;
    void InitDataFromFace(); // after the face has changed

    void SetVerticesIndicesAsPosInArray(int on) { m_asOffsets = on != 0; }
    int AreVerticesIndicesAsPosInArray() const { return m_asOffsets; }

    unsigned int GetNbTriangles() const { return m_parts.triangleCount; }
    unsigned int GetNbStrips() const { return m_parts.stripCount; }
    unsigned int GetNbFans() const { return m_parts.fanCount; }
    unsigned int GetNbVerticesPerStrip(unsigned int i) const { return i < GetNbStrips() ? m_parts.stripSizes[i] : 0; }
    unsigned int GetNbVerticesPerFan(unsigned int i) const { return i < GetNbFans() ? m_parts.fanSizes[i] : 0; }

    // Strips and fans count through all their indices, GetIndex through triangles, strips and fans.
    unsigned int GetNbIndices() const { return m_counts[0] + m_counts[1] + m_counts[2]; }
    unsigned int GetTriangleIndex(unsigned int i) const { return Read(0, i); }
    unsigned int GetStripIndex(unsigned int i) const { return Read(1, i); }
    unsigned int GetFanIndex(unsigned int i) const { return Read(2, i); }
    unsigned int GetIndex(unsigned int i) const;
    void SetTriangleIndex(unsigned int i, unsigned int value) { Write(0, i, value); }
    void SetStripIndex(unsigned int i, unsigned int value) { Write(1, i, value); }
    void SetFanIndex(unsigned int i, unsigned int value) { Write(2, i, value); }
    void SetIndex(unsigned int i, unsigned int value);
    void CheckIndexType(unsigned int value); // widens the face so that the stored value fits

private:
    int Locate(unsigned int& i) const; // which array, and the place in it
    unsigned int Read(int array, unsigned int i) const;
    void Write(int array, unsigned int i, unsigned int value);

    ZelViz3DFace& m_face;
    ZelViz3DFace::Parts m_parts;
    const void* m_arrays[3];
    unsigned int m_counts[3];
    bool m_asOffsets = false;
};
