#pragma once

#include <atomic>

// States of one value. The numbers are those of the driver's operations.
enum ZelVisuState : int {
    ZelStateCullFace,
    ZelStateCulledFace,
    ZelStateStencilMask,
    ZelStateStencilTest,
    ZelStateLighting,
    ZelStatePolygonOffsetFill,
    ZelStateDepthMask,
    ZelStateBlend,
    ZelStatePolygonStipple,
    ZelStateDepthTest,
    ZelStateReadBuffer,
    ZelStateFrontFace,
    ZelStateTexture1D,
    ZelStateTexture2D,
    ZelStateTexture3D,
    ZelStateNormalize,
    ZelStateDepthFunc,
    ZelStateCount
};
enum ZelVisuDoubleState : int { ZelStateBlendFunc, ZelStatePolygonMode, ZelDoubleStateCount };
enum ZelVisuTripleState : int { ZelStateStencilFunc, ZelStateStencilOp, ZelTripleStateCount };
enum ZelVisuQuadrupleState : int { ZelStateColorMask, ZelQuadrupleStateCount };

// What drawing code wants of the GL state of one context, and what GL has. While the context is current, a change is
// applied at once; otherwise it waits until the context becomes current. GL is called only for real changes. The
// driver's own class makes the calls. All values are GL's.
class ZelVisuStateMachine {
public:
    ZelVisuStateMachine() = default;
    ZelVisuStateMachine(const ZelVisuStateMachine&) = delete;
    ZelVisuStateMachine& operator=(const ZelVisuStateMachine&) = delete;
    virtual ~ZelVisuStateMachine() = default;

    // --- What the driver does ---
    static constexpr unsigned int AllGroups = 0xFFFFF;
    virtual void PushAttrib(unsigned int /*groups*/) {}
    virtual void PopAttrib() {}
    virtual void GetParameter(int /*index*/, unsigned int* /*value*/) {} // what GL has now
    virtual void GetParameter2(int /*index*/, unsigned int* /*values*/) {}
    virtual void GetParameter3(int /*index*/, unsigned int* /*values*/) {}
    virtual void GetParameter4(int /*index*/, unsigned int* /*values*/) {}
    // 0: the value has changed, and the driver has to tell GL; 1: nothing to do
    virtual int ApplyModification(int index);
    virtual int ApplyModification2(int index);
    virtual int ApplyModification3(int index);
    virtual int ApplyModification4(int index);
    virtual void ComputeMaxClippingPlane() {}
    virtual int ApplyModificationClipping(int /*id*/) { return 0; }

    // --- Setters that answer the value of before ---
    unsigned int SetCullFace(unsigned int on) { return Exchange(ZelStateCullFace, on); }
    unsigned int CullFaceMode(unsigned int face) { return Exchange(ZelStateCulledFace, face); }
    unsigned int SetLighting(unsigned int on) { return Exchange(ZelStateLighting, on); }
    unsigned int DepthMask(unsigned int on) { return Exchange(ZelStateDepthMask, on); }
    unsigned int SetDepthTest(unsigned int on) { return Exchange(ZelStateDepthTest, on); }
    unsigned int SetDepthFunc(unsigned int function) { return Exchange(ZelStateDepthFunc, function); }
    unsigned int FrontFace(unsigned int order); // 0 only asks

    // --- Plain setters ---
    void SetStencilTest(unsigned int on) { SetParameter(ZelStateStencilTest, on); }
    void StencilMask(unsigned int mask) { SetParameter(ZelStateStencilMask, mask); }
    void SetBlend(unsigned int on) { SetParameter(ZelStateBlend, on); }
    void SetPolygonOffsetFill(unsigned int level) { SetParameter(ZelStatePolygonOffsetFill, level); } // 0 or 1
    void SetPolygonStipple(unsigned int on) { SetParameter(ZelStatePolygonStipple, on); }
    void ReadBuffer(unsigned int buffer) { SetParameter(ZelStateReadBuffer, buffer); }
    void SetTexture1D(unsigned int on) { SetParameter(ZelStateTexture1D, on); }
    void SetTexture2D(unsigned int on) { SetParameter(ZelStateTexture2D, on); }
    void SetTexture3D(unsigned int on) { SetParameter(ZelStateTexture3D, on); }
    void SetNormalize(unsigned int on) { SetParameter(ZelStateNormalize, on); }
    void BlendFunc(unsigned int source, unsigned int target) { SetParameter2(ZelStateBlendFunc, source, target); }
    void PolygonMode(unsigned int face, unsigned int mode) { SetParameter2(ZelStatePolygonMode, face, mode); }
    void StencilFunc(unsigned int function, unsigned int reference, unsigned int mask)
    {
        SetParameter3(ZelStateStencilFunc, function, reference, mask);
    }
    void StencilOp(unsigned int fail, unsigned int depthFail, unsigned int depthPass)
    {
        SetParameter3(ZelStateStencilOp, fail, depthFail, depthPass);
    }
    void ColorMask(unsigned int red, unsigned int green, unsigned int blue, unsigned int alpha)
    {
        SetParameter4(ZelStateColorMask, red, green, blue, alpha);
    }
    void SetParameter(int index, unsigned int value);
    void SetParameter2(int index, unsigned int first, unsigned int second);
    void SetParameter3(int index, unsigned int first, unsigned int second, unsigned int third);
    void SetParameter4(int index, unsigned int first, unsigned int second, unsigned int third, unsigned int fourth);

    // --- What was set last; GL's own value while nothing was ---
    unsigned int GetCullFace() { return Get(ZelStateCullFace); }
    unsigned int GetCullFaceMode() { return Get(ZelStateCulledFace); }
    unsigned int GetLighting() { return Get(ZelStateLighting); }
    unsigned int GetBlend() { return Get(ZelStateBlend); }
    unsigned int GetDepthTest() { return Get(ZelStateDepthTest); }
    unsigned int GetDepthMask() { return Get(ZelStateDepthMask); }
    unsigned int GetDepthFunc() { return Get(ZelStateDepthFunc); }
    void GetBlendFunc(unsigned int* source, unsigned int* target);
    void GetColorMask(unsigned int* values); // four

    void SetAutoFlushFlag(unsigned char on) { m_autoFlush = on; } // on while the context is current
    void Flush();                                                 // applies everything
    void ResetParameters();                                       // forgets all values; planes and stencil bits stay

    // --- Stencil bits and clipping planes are lent: 1 when there was one. The borrower gives them back ---
    int GetStencilMaskBit(unsigned int& bit); // a mask of one bit
    int ReleaseStencilMaskBit(unsigned int bits);
    int GetClippingID(int& id);
    int ReleaseClippingID(int id);
    void SetClippingTest(int id, unsigned int on);
    void SetClippingPlane(int id, double* equation); // a, b, c, d

    static constexpr int ClippingPlaneCount = 10;
    static std::atomic<int> _maxClippingPlane; // how many of them the driver serves; -1: not asked yet

protected:
    static constexpr unsigned int Unset = ~0u;
    struct Value {
        unsigned int wanted = Unset, applied = Unset;
    };
    struct ClippingPlane {
        enum Flag : unsigned char { Enabled = 0x80, EnableChanged = 0x40, EquationChanged = 0x20, Lent = 0x10 };
        double equation[4] = {0, 0, 1, 0};
        unsigned char flags = 0;
    };

    Value m_values[ZelStateCount];
    Value m_doubles[ZelDoubleStateCount][2];
    Value m_triples[ZelTripleStateCount][3];
    Value m_quadruples[ZelQuadrupleStateCount][4];
    ClippingPlane m_clippingPlanes[ClippingPlaneCount];

private:
    unsigned int Get(int index);
    unsigned int Exchange(int index, unsigned int value);

    unsigned int m_freeStencilBits = ~0u;
    unsigned char m_autoFlush = 0;
};
