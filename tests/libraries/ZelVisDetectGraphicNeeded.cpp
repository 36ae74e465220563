// A driver that becomes a full one at the third question and counts the questions in its other answers. It makes
// textures, which do nothing, contexts, which write down what happens to them, and windows, which show nothing, for
// tests that ask for them in the environment. The cluster engine is the one that a test puts here.
#include "kernel/gpu/ZelDriverEntries.h"
#include "kernel/gpu/ZelVisuContext.h"
#include "kernel/gpu/ZelVisuContextFactory.h"
#include "kernel/gpu/ZelVisuStateMachine.h"
#include "kernel/gpu/ZelVisuTexture.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "platform/framework/ZelEnvironment.h"

#include <string>

// What the contexts did since the test last emptied it: the context's number behind a letter.
extern "C" std::string* ZelTestContextLog()
{
    static std::string log;
    return &log;
}

namespace {
class Texture : public ZelVisuTexture {
public:
    using ZelVisuTexture::ZelVisuTexture;
    void SetRectangleMode(int on) override { m_rectangle = on; }
    int IsRectangleMode() override { return m_rectangle; }

private:
    int m_rectangle = 0;
};

class StateMachine : public ZelVisuStateMachine {
    int ApplyModification(int index) override
    {
        const int same = ZelVisuStateMachine::ApplyModification(index);
        if (!same) *ZelTestContextLog() += "s" + std::to_string(index);
        return same;
    }
};

class Context : public ZelVisuContext {
public:
    Context(ZelVisuContext* share, void* display, unsigned long drawable) : ZelVisuContext(share)
    {
        static int count = 0;
        SetDevice(display);
        SetDrawable(drawable);
        if (display) m_contextId = ++count; // the context that releases is 0 in the log
        if (display) m_stateMachine.reset(new StateMachine);
        Log('+');
    }
    ~Context() override { Log('~'); }
    void MakeCurrent() override { Log('='); }
    void CreateCharacterFont() override { Log('f'), m_characterFont = this; }
    void DestroyContextSensitiveData() override { Log('-'); }

private:
    void Log(char what) { (*ZelTestContextLog() += what) += std::to_string(m_contextId < 0 ? 0 : m_contextId); }
};

class Factory : public ZelVisuContextFactory {
    ZelVisuContext* NewContext(ZelVisuContext* share, void* display, unsigned long drawable) override
    {
        return drawable == ~0ul ? nullptr : new Context(share, display, drawable);
    }
    ZelVisuContext* NewOffScreenContext(ZelVisuContext* share, void* display, short, int, int, short) override
    {
        return new Context(share, display, 0);
    }
    ZelVisuTexture* CreateVisuTexture(int width, int height, ZelTextureFormat format) override
    {
        return new Texture(width, height, format);
    }
};
}

int Driver_DrawMenb(int code)
{
    static int questions = 0;
    ++questions;
    if (code == 0) return questions >= 3;
    return code == 112 ? 0x7FFFFFFF : questions;
}

ZelVisuContextFactory* Driver_SpecificCreateVisuContextFactory()
{
    return ZelGetEnv("ZelTestTextures") ? new Factory : nullptr;
}

ZelGraphicWindow* Driver_CreateGraphicWindow(int width, int height)
{
    return ZelGetEnv("ZelTestWindows") ? new ZelGraphicWindow(width, height) : nullptr;
}

extern "C" ZelClusterEngine** ZelTestClusterEngine()
{
    static ZelClusterEngine* engine = nullptr;
    return &engine;
}

ZelClusterEngine* Driver_GetClusterEngine() { return *ZelTestClusterEngine(); }
