#pragma once

#include "kernel/reps/RepBeforeFrame.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelResult.h"

class ZelRender;
class ZelRepPath;

namespace zel {
// What 2D and 3D reps that stand for a rep path have in common. Wherever such a rep lies, it draws its path from the
// top, each rep of it under its own matrix and attributes. Highlighted elements and mirrored ones are shown this way.
template<class Rep> class PathElementRepOf : public Rep, RepBeforeFrame {
public:
    ~PathElementRepOf() override;

    ZelRepPath* GetRepPath() const;                // an empty one when there is none
    void FollowPath();                             // takes its bounds anew, as before each frame
    void ShowAsInScene() { m_isAsInScene = true; } // rather than as a highlight
    void SetInvalidDraw() { m_isInvalid = true; }  // its path can't be repaired: it draws nothing any more
    // Asked when a rep of the path has died; E_FAIL when the path can't be made anew.
    virtual HRESULT UpdateRepPath() { return S_OK; }

    void Draw(ZelRender& render, int inside) override; // also when hidden or filtered
    void DrawShading(ZelRender& render, int inside) override;

protected:
    PathElementRepOf(ZelRepPath* path, int elementList); // the display list to draw into, or -1
    // The copy has no manipulator: that knows one rep only.
    PathElementRepOf(const PathElementRepOf& other);
    ZelRef<ZelRepPath> m_path;

private:
    void UpdateBeforeFrame() override { FollowPath(); }

    int m_elementList;
    bool m_isInvalid = false, m_isAsInScene = false;
};
}
