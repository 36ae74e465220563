#pragma once

#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector2D.h"

class Zel2DCustomRep;

namespace zel {
// The rectangle that follows the pointer while users mark a part of the picture. It goes with its holder.
class IndicationRectangle {
public:
    IndicationRectangle() = default;
    IndicationRectangle(const IndicationRectangle&) = delete;
    IndicationRectangle& operator=(const IndicationRectangle&) = delete;
    ~IndicationRectangle() { Hide(); }

    void Show(Zel2DViewpoint& viewpoint, const ZelMathPoint2Df& corner, const ZelMathPoint2Df& opposite);
    void Hide();

private:
    Zel2DCustomRep* m_rep = nullptr;
    ZelRef<Zel2DViewpoint> m_viewpoint;
};
}
