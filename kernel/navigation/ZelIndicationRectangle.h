#pragma once

#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector2D.h"

class Zel2DCustomRep;

// The rectangle that follows the pointer while users mark a part of the picture. It goes with its holder.
class ZelIndicationRectangle {
public:
    ZelIndicationRectangle() = default;
    ZelIndicationRectangle(const ZelIndicationRectangle&) = delete;
    ZelIndicationRectangle& operator=(const ZelIndicationRectangle&) = delete;
    ~ZelIndicationRectangle() { Hide(); }

    void Show(Zel2DViewpoint& viewpoint, const ZelMathPoint2Df& corner, const ZelMathPoint2Df& opposite);
    void Hide();

private:
    Zel2DCustomRep* m_rep = nullptr;
    ZelRef<Zel2DViewpoint> m_viewpoint;
};
