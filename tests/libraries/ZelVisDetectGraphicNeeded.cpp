// A driver that becomes a full one at the third question and counts the questions in its other answers. It makes
// textures, which do nothing, for tests that ask for them in the environment.
#include "kernel/effects/ZelVisuTexture.h"
#include "kernel/frames/ZelVisuContextFactory.h"
#include "kernel/supports/ZelDriverEntries.h"
#include "platform/framework/ZelEnvironment.h"

namespace {
class Texture : public ZelVisuTexture {
public:
    using ZelVisuTexture::ZelVisuTexture;
    void SetRectangleMode(int on) override { m_rectangle = on; }
    int IsRectangleMode() override { return m_rectangle; }

private:
    int m_rectangle = 0;
};

class Factory : public ZelVisuContextFactory {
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
