#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/hiddenlines/ZelVisHLRPrimitiveRender.h"
#include "kernel/hiddenlines/ZelVisHLRTopology.h"

#include <array>
#include <memory>
#include <vector>

class Zel3DRep;
class ZelSurfacicRep;

// Makes the topology of reps instead of drawing them: a body for each rep with surfaces or lines, where it stands.
class ZelVisHLRRender : public ZelVisHLRPrimitiveRender {
    ZEL_CLASS(ZelVisHLRRender, ZelVisHLRPrimitiveRender)
    enum EdgeMode : int {
        FaceBorders = 0, // each tessel edge of a border is an edge
        OwnEdges = 1,    // solids have the edges that they are drawn with, and other borders are joined
        JoinedBorders = 2
    };
    explicit ZelVisHLRRender(const ZelSupport& support);
    ~ZelVisHLRRender() override;
    void SetEdgeMode(int mode) { m_edgeMode = mode; }

    using ZelVisHLRPrimitiveRender::Draw;
    void Draw(list<ZelRep>& reps); // those in 3D
    list<ZelVisHLRBody>* GetVisHLRBodies() { return &m_bodies; }
    void DestroyBodies() { m_bodies.Destroy(); }

    using ZelVisHLRPrimitiveRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;
    using ZelVisHLRPrimitiveRender::PushMatrix;
    ZelRender* PushMatrix(Zel4x4Matrix& matrix) override;
    void PopMatrix(ZelRender* child) override;

protected:
    void AddSurface(Zel3DBoundingGP& surface) override;
    void AddLine(const float* points, int count, int lineType) override;

private:
    struct Solid; // the rep being visited
    using Triangle = std::array<int, 3>;

    std::unique_ptr<Solid> BeginBody(Zel3DRep& rep);
    void BuildEdges(ZelSurfacicRep& rep);
    void ProcessEdge(const std::vector<int>& vertices, int lineType);
    void AddFace(const std::vector<Triangle>& triangles);
    void CloseFace(ZelVisHLRFace& face);
    void Split(ZelVisHLRTesselEdge& edge, list<ZelVisHLRTesselEdge>& halves);

    zel::OwningList<ZelVisHLRBody> m_bodies;
    std::vector<Zel4x4Matrix> m_matrices; // composed
    std::unique_ptr<Solid> m_solid;
    int m_edgeMode = FaceBorders;
};
