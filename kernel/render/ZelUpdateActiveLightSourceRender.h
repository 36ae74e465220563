#pragma once

#include "kernel/render/ZelRepRender.h"

// Marks the first lights of a scene as active, in the order of the walk and as many as the driver can show; the others
// become inactive. The support counts all of them.
class ZelUpdateActiveLightSourceRender : public ZelRepRender {
    ZEL_CLASS(ZelUpdateActiveLightSourceRender, ZelRepRender)
    explicit ZelUpdateActiveLightSourceRender(const ZelSupport& support);

    using ZelRepRender::DrawRepresentation;
    int DrawRepresentation(ZelRep& rep, int inside, void*& cookie) override; // only reps that have children go on
    int EndDrawRepresentation(ZelRep&, void*&) override { return 1; }
    using ZelRepRender::IsToSmall;
    int IsToSmall(const Zel3DBoundingSphere&) override { return 0; }
    ZelRender* PushMatrix(Zel4x4Matrix&) override { return this; }
    ZelRender* PushMatrix(Zel3x3Matrix&) override { return this; }
    void PopMatrix(ZelRender*) override {}
};
