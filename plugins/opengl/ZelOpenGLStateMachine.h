#pragma once

#include "kernel/gpu/ZelVisuStateMachine.h"

#include <vector>

class ZelOpenGLContext;

// Makes the GL calls behind the state cache. Lighting, textures and normals are the business of the shaders: what was
// applied last is read here.
class ZelOpenGLStateMachine final : public ZelVisuStateMachine {
public:
    explicit ZelOpenGLStateMachine(ZelOpenGLContext& context);
    // Frames have depths from 1 to 0. What applications draw with GL between them has its own projections, and is
    // hidden by the scene all the same.
    void UseFrameDepths(bool on);

    int ApplyModification(int index) override;
    int ApplyModification2(int index) override;
    int ApplyModification3(int index) override;
    int ApplyModification4(int index) override;
    int ApplyModificationClipping(int id) override;
    void GetParameter(int index, unsigned int* value) override;
    void GetParameter2(int index, unsigned int* values) override;
    void GetParameter3(int index, unsigned int* values) override;
    void GetParameter4(int index, unsigned int* values) override;
    void ComputeMaxClippingPlane() override;

    static constexpr unsigned int TextureAttributes = 1; // only the texture switches; any other mask: everything
    void PushAttrib(unsigned int mask) override;
    void PopAttrib() override; // nothing without a push
    size_t GetPushCount() const { return m_saved.size(); }
    void PopBackTo(size_t count); // also what was broken off before it popped

    unsigned int GetCurrent(ZelVisuState state) const { return m_current.values[state]; }
    int GetClippingPlanes(double (&equations)[ClippingPlaneCount][4]) const; // the enabled ones, of the scene

    // Beside what the state tells, so that of several faces in one place always the same one is seen.
    void AddPolygonOffset(float factor);

    // Drawing that must reach every pixel, whatever is set: masks and scissor are off between the two.
    void SuspendMasks();
    void RestoreMasks();

private:
    void ApplyPolygonOffset();

    // What GL has, in the beginning its own defaults.
    struct Values {
        unsigned int values[ZelStateCount];
        unsigned int doubles[ZelDoubleStateCount][2];
        unsigned int triples[ZelTripleStateCount][3];
        unsigned int quadruples[ZelQuadrupleStateCount][4];
    };
    struct Saved {
        unsigned int mask;
        Values values;
    };
    static const Values s_defaults;

    ZelOpenGLContext& m_context;
    Values m_current = s_defaults;
    std::vector<Saved> m_saved;
    float m_addedFactor = 0;
    bool m_scissor = false; // while the masks are suspended
};
