#pragma once

#include "kernel/render/ZelCullingRender.h"
#include "platform/framework/ZelRef.h"

class ZelRepPath;

// Records the part of a scene that a picture is kept of: the viewpoints up to the viewer's main one, without the reps
// that are to be drawn anew in each frame. It remembers the ways to those, and to the lights, which they need.
class ZelSpritesRender : public ZelCullingRender {
    ZEL_CLASS(ZelSpritesRender, ZelCullingRender)
    explicit ZelSpritesRender(const ZelSupport& support);
    ~ZelSpritesRender() override;

    list<ZelRepPath> TakePaths(); // each with a reference for the caller

    void Draw(list<ZelViewpoint>& viewpoints, int mode, float value) override;
    void DrawFurtive(list<ZelViewpoint>&, int, float) override {}
    void DrawDialog(list<ZelViewpoint>&, int, float) override {}
    using ZelCullingRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override;
    int EndDrawRepresentation(ZelRep& rep, void*& cookie) override;

private:
    void KeepPath();

    ZelRef<ZelRepPath> m_path; // to the rep being visited
    list<ZelRepPath> m_paths;
    bool m_leftOut = false; // the rep just refused
};
