#pragma once

#include "kernel/core/TessFlag.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/vertexbuffers/LinePoints.h"
#include "kernel/vertexbuffers/Outward.h"

#include <memory>
#include <vector>

// A line with points of its own, or borrowed ones.
class Zel3DLineGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel3DLineGP, ZelGraphicPrimitive)
    ZEL_VIZ_KIND(Zel3DLineGP, ZelVizMetaCurve)
    Zel3DLineGP() = default;
    Zel3DLineGP(const float* points, int count, int allocationMode, int lineType); // mode 0 borrows the points

    const float* GetPoints() const { return m_points.Get(); }
    int GetNumberOfPoints() const { return int(m_points.GetCount()); }
    int GetLineType() const { return int(m_points.GetJoin()); } // ZelLineJoin
    // What a render should know about the points, at a tolerance scale.
    TessFlag GetTessStatus(float scale) const;
    void SetTessStatus(TessFlag status) { m_status = status; }
    void SetOutward(const zel::Outward& outward) { m_outward = outward; } // of the edge of a solid that it is
    const zel::Outward& GetOutward() const { return m_outward; }
    // Of the edges that its segments are.
    void SetOutwards(std::vector<zel::Outward> outwards);
    const std::vector<zel::Outward>* GetOutwards() const { return m_outwards.get(); } // null: it is one edge, or none
    void SetOutline() { m_isOutline = true; } // of a solid: other lines in its place are seen before it, as with edges
    bool IsOutline() const { return m_isOutline; }
    void SetEdge() { m_isEdge = true; } // of a block: seen before other edges, and behind other lines
    bool IsEdge() const { return m_isEdge; }

    void Draw(ZelRender& render) override;
    int DetailCulling(ZelRender* render) override;
    ZelVizPrimitive* GetVizPrimitive(int& allocated) override;      // a new one, with a copy of the points
    void SetVizPrimitive(ZelVizPrimitive* line, int keep) override; // copies its points; 0: destroys it

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;
    static void Skip(ZelStreamer& streamer);

protected:
    void StreamRecord(ZelStreamer& streamer); // without a tag

private:
    void SetPoints(zel::LinePoints points);

    zel::LinePoints m_points;
    TessFlag m_status = ZelTessPlain;
    zel::Outward m_outward{};
    bool m_isOutline : 1 = false, m_isEdge : 1 = false;    // aren't stored
    std::unique_ptr<std::vector<zel::Outward>> m_outwards; // few lines have them
};
