#pragma once

#include "platform/framework/ZelResult.h"

class ZelMeshFitter;
class ZelRefinementLevel;
class ZelRep;
class ZelVizRefinementLevel;

// Makes finer meshes of UV reps from what it knows of their exact geometry. The work is done by a library that is
// loaded when somebody first asks, and without it meshes stay as they are; applications can set a refiner of their own.
// There is one refiner or fitter at a time, on one thread: asking for the other kind ends it.
class ZelMeshRefiner {
public:
    virtual ~ZelMeshRefiner() = default;
    static ZelMeshRefiner* GetRefiner();
    static void SetRefiner(ZelMeshRefiner* refiner); // becomes the system's; null: none
    static void InitRefiner();                       // the options that UV reps are refined with

    virtual ZelMeshFitter* CastToFitter() { return nullptr; }
    // Refined faces and edges stand at the places of the coarse ones. data goes back to ReleaseRefinementData, unless
    // it is null; what the result holds is the caller's.
    virtual HRESULT RefineMesh(unsigned int, unsigned int, const ZelRefinementLevel& /*mesh*/,
                               ZelRefinementLevel& /*refined*/, float& /*quality*/, void*& /*data*/, ZelRep*& /*rep*/)
    {
        return E_NOTIMPL;
    }
    virtual HRESULT RefineMesh(unsigned int, unsigned int, const ZelVizRefinementLevel&, ZelRefinementLevel&, float&,
                               void*&, ZelRep*&)
    {
        return E_NOTIMPL;
    }
    virtual HRESULT RefineMesh(unsigned int first, unsigned int last, const ZelVizRefinementLevel& mesh,
                               ZelVizRefinementLevel& refined, float& quality, void*& data,
                               ZelRep*& rep); // by the form above
    virtual void ReleaseRefinementData(void* data) = 0;

    virtual HRESULT ActivateQualityCriterion(int /*on*/) { return E_NOTIMPL; }
    virtual HRESULT SelectQualityCriterion(unsigned int /*criterion*/) { return E_NOTIMPL; }
    virtual HRESULT SetRefOption_UnflipControlPoints(int /*on*/) { return E_NOTIMPL; }
    virtual HRESULT SetRefOption_MemOptim_VizVertexBuffer(int /*on*/) { return E_NOTIMPL; }
    virtual HRESULT SetRefOption_MemOptim_NONUniformTess(int /*on*/) { return E_NOTIMPL; }
    virtual HRESULT ComputeQuality(unsigned int, const ZelRefinementLevel&, float&) { return E_NOTIMPL; }
    virtual HRESULT ComputeQuality(unsigned int, const ZelVizRefinementLevel&, float&) { return E_NOTIMPL; }
    virtual HRESULT SetOutputTraces(int /*on*/) { return E_NOTIMPL; }

protected:
    static ZelMeshRefiner* sRefiner;
};

// It can also make a UV rep of any other.
class ZelMeshFitter : public ZelMeshRefiner {
public:
    static ZelMeshFitter* GetFitter(); // null when there is none
    static void SetFitter(ZelMeshFitter* fitter) { SetRefiner(fitter); }

    ZelMeshFitter* CastToFitter() override { return this; }
    virtual HRESULT SetUVBaseMeshFittingMode(int /*mode*/) { return E_NOTIMPL; }
    virtual HRESULT CreateUVBaseMesh(const ZelRep* /*rep*/, float /*accuracy*/, int /*level*/, ZelRep*& /*fitted*/)
    {
        return E_NOTIMPL;
    }
};
