#pragma once

class Zel3DEdgeGP;
class Zel3DFaceGP;
class Zel3DIndexedLineGPVBO;
class Zel3DLineGP;
class ZelGeomGPSet;
class ZelGraphicAttributeSet;
class ZelVizVertexBuffer;
struct SurfacicRepGeometry;

// Merges the many small faces, edges and lines of a rep into a few primitives that the GPU draws in one go. The results
// are the caller's, with one reference.
class ZelVizVertexBufferObjectTools {
public:
    static constexpr int MaxGroups = 20;

    // --- Faces: first group those that look alike and size the groups, then merge one group after the other, in the
    // same thread: what AllowFacesToRegroup found out holds for the calls of RegroupFaces that follow ---

    // Answers the number of indices of each group, from malloc; null when the faces can't be merged. The arrays have
    // room for all groups. Each array of group faces comes from malloc, too, and the caller frees groupCount of them
    // whatever the answer.
    static unsigned int* AllowFacesToRegroup(SurfacicRepGeometry* geometry, unsigned int withMaterial,
                                             unsigned int* vertexCounts, unsigned int* fanCounts,
                                             unsigned int* triangleIndexCounts, unsigned int* stripIndexCounts,
                                             unsigned int* fanIndexCounts, int& groupCount, int* groupFaceCounts,
                                             ZelGraphicAttributeSet**& groupAttributes, Zel3DFaceGP***& groupFaces);
    // 1, and the merged face without its buffer; 0, and both null, when the counts don't match or memory is short.
    static int RegroupFaces(Zel3DFaceGP** faces, unsigned int vertexCount, unsigned int fanCount,
                            unsigned int indexCount, unsigned int triangleIndexCount, unsigned int stripIndexCount,
                            unsigned int fanIndexCount, int faceCount, unsigned char& sharedFlag,
                            Zel3DFaceGP** mergedFace, ZelVizVertexBuffer** mergedBuffer);
    // The two steps of AllowFacesToRegroup.
    static int RegroupSameAttributeFace(Zel3DFaceGP***& groupFaces, ZelGraphicAttributeSet**& groupAttributes,
                                        SurfacicRepGeometry* geometry, int maxGroups, int faceCount,
                                        int* groupFaceCounts);
    static unsigned int NewIndicesCount(Zel3DFaceGP** faces, unsigned int& vertexCount, unsigned int& fanCount,
                                        unsigned int& triangleIndexCount, unsigned int& stripIndexCount,
                                        unsigned int& fanIndexCount, int faceCount);

    // --- Edges and lines ---

    // The number of indices that the merged lines of a set need; 0 when they can't be merged.
    static unsigned int AllowEdgesToRegroup(ZelGeomGPSet* set, unsigned char checkAttributes);
    static Zel3DIndexedLineGPVBO* RegroupLines(ZelGeomGPSet* set, unsigned int indexCount, bool areOfSolid = false);
    static Zel3DIndexedLineGPVBO* RegroupLines(SurfacicRepGeometry* geometry); // its free edges
    static Zel3DIndexedLineGPVBO* RegroupLines(Zel3DLineGP** lines, unsigned int count, unsigned int indexCount);
    static Zel3DIndexedLineGPVBO* RegroupEdges(Zel3DEdgeGP** edges, unsigned int count, unsigned int indexCount);
};
