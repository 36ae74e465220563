#pragma once

#include "kernel/primitives/Zel3DBoundingGP.h"
#include "platform/mathematics/ZelMathVector.h"

#include <vector>

namespace zel {
// What cylinders and curved pipes have in common: a mesh of strips and two caps that is made when somebody asks for it,
// and texture coordinates of their own.
class TubeGP : public Zel3DBoundingGP {
public:
    using Zel3DBoundingGP::Get;
    void Get(int* allocated, float** vertices, int* vertexFloats, float** normals, int* normalFloats, int** triangles,
             int* triangleCount, int** strips, int* stripCount, int** stripSizes, int** fans, int* fanCount,
             int** fanSizes) override;
    void GetVertices(int* allocated, float** vertices, int* vertexFloats) override;

    int DetailCulling(ZelRender* render) override;

    void GetTextureCoordinates(float** coordinates) override;
    void GetTextureCoordinates(float** coordinates, int* dimension) override;
    void SetTextureCoordinates(float* coordinates, int dimension) override;
    void KeepTextures(const TubeGP& former) // of the same shape; those of another one don't fit
    {
        if (former.GetMeshSize() == GetMeshSize()) m_textures = former.m_textures;
    }
    virtual size_t GetPlaceOfTexture(size_t vertex) const { return vertex; } // of the mesh, among the coordinates

protected:
    struct Mesh { // one normal a vertex; indices are vertex numbers
        std::vector<ZelMathPointf> vertices;
        std::vector<ZelMathVectorf> normals;
        std::vector<int> strips, stripSizes, caps, capSizes;
    };
    virtual Mesh MakeMesh() const = 0;
    virtual size_t GetMeshSize() const = 0; // vertices

    void WriteTextures(ZelStreamer& streamer) const;
    void ReadTextures(ZelStreamer& streamer, int storedCount); // kept when there is one for each vertex
    std::vector<float> m_textures;                             // three for each vertex, or none
};
}
