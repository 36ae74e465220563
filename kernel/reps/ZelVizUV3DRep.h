#pragma once

#include "kernel/reps/ZelVizVertexBufferRep.h"

#include <atomic>
#include <limits>

class ZelVizRefinementLevel;

// A solid whose faces and edges know their exact geometry. Its buffer holds a coarse mesh, which renders refine where
// the view needs it.
class ZelVizUV3DRep : public ZelVizVertexBufferRep {
    ZEL_CLASS(ZelVizUV3DRep, ZelVizVertexBufferRep)
    using ZelVizVertexBufferRep::ZelVizVertexBufferRep;

    // Views refine the mesh where this is at least ZelVizGetUVQuality pixels there. Until somebody sets it the rep
    // takes what shows nothing that is off by more than half a pixel.
    void SetMesh0Quality(float quality) { m_mesh0Quality = quality; }
    float GetMesh0Quality() const { return m_mesh0Quality; }
    void SetQualities(unsigned int count, const float* qualities) // the first one counts
    {
        if (count > 0) m_mesh0Quality = qualities[0];
    }
    HRESULT ActivateRefinement(ZelRender& render, int inside) override;

    // Gives each face vertices of its own, one run for each face, in a new buffer. Edges learn the numbers that each of
    // their faces has for them. Runs once. S_FALSE: there is nothing to do it with; after a failure nothing has
    // changed.
    HRESULT Explode() override;
    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override; // face by face

    // Views refine for themselves: the rep has one level, its own mesh.
    int SetRefinedLevel(unsigned int, ZelVizRefinementLevel&, float) { return 0; }
    int GetRefinedLevel(unsigned int, ZelVizRefinementLevel&, float&) const { return 0; }
    int NeedsRefinement(unsigned int) const { return 1; }
    int GetNbRefinementLevel() const { return 0; }
    int GetRefinementLevel() const { return -1; }
    HRESULT GetNeededLevel(float, float, unsigned int&, float&) const { return E_FAIL; }
    int ClearRefinement(unsigned int) { return 0; }
    HRESULT ClearAllRefinements() { return E_FAIL; }
    int DrawRefinementLevel(ZelRender&, unsigned int, unsigned char) const { return 0; }
    int DrawFaces(ZelRender&, unsigned int, unsigned char) const { return 0; }
    int DrawEdges(ZelRender&, unsigned int, unsigned char) const { return 0; }

    // The number of the first sub-element with this identifier.
    virtual HRESULT GetIndex(unsigned long id, unsigned int& index);

private:
    static constexpr float Unset = std::numeric_limits<float>::max();
    float MeasureQuality() const;

    float m_mesh0Quality = Unset;
    std::atomic<float> m_measuredQuality = -1;  // not yet; culling threads may do it
    std::atomic<unsigned int> m_measuredAt = 0; // the change of the buffer
};
