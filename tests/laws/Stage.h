// A scene in the kernel, with its view.
#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector2D.h"
#include "tests/laws/Picture.h"
#include "tests/laws/Scene.h"

#include <memory>

class Zel2DScissorBagRep;
class Zel2DViewpoint;
class Zel3DFilterBagRep;
class Zel3DLightSourceRep;
class Zel3DRep;
class Zel3DViewpoint;
class ZelPickPathList;
class ZelPickingRender;
class ZelRep;
class ZelRepPath;
class ZelSupport;
class ZelViewpoint;
class ZelVisFilter;

class Stage {
public:
    static constexpr int Width = 240, Height = 180;
    static std::unique_ptr<Stage> Make(const Scene& scene);
    virtual ~Stage();
    Stage(const Stage&) = delete;

    virtual void Show(ZelSupport& support); // elsewhere than on the stage's own support
    virtual void Leave(ZelSupport& support);
    ZelSupport& GetSupport() { return *m_support; }
    Picture Draw() { return ::Draw(*m_support); }
    void Replace(ZelRep& root); // by a copy
    ZelRep& GetRoot() { return *m_root; }
    ZelViewpoint& GetViewpoint() { return *m_viewpoint; }

    struct Shown {
        const Part* part;
        ZelRep *place, *rep;
        uint32_t color; // in coloured scenes
    };
    std::vector<Shown> shown; // all but bags
    const Shown* GetShown(uint32_t color) const;
    const Shown* GetShown(const ZelRepPath* path) const;

    void Walk(ZelPickingRender& render);
    void Pick(float x, float y, float reach, ZelPickPathList& found) { Pick(*m_support, x, y, reach, found); }
    void Pick(const ZelSupport& support, float x, float y, float reach, ZelPickPathList& found); // the nearest first
    bool Finds(const Shown& part, float x, float y, float reach);
    virtual Picture DrawHighlighted(ZelRepPath& path) = 0;

protected:
    Stage(const Scene& scene, ZelViewpoint& viewpoint, ZelRep& root);
    void Add(const Part& part, ZelRep& rep, ZelRep& place); // changes its look
    ZelRep& GetBag(const Part& part);                       // that it lies in

    const Scene m_scene;

private:
    ZelViewpoint* const m_viewpoint;
    ZelRep* m_root;
    std::vector<std::pair<int, ZelRep*>> m_bags;
    ZelRef<ZelSupport> m_support;
};

// The world may stand elsewhere; the view goes with it.
class Space : public Stage {
public:
    explicit Space(const Scene& scene, const Zel4x4Matrix& world = Zel4x4Matrix(), float scale = 1);
    ~Space() override;
    void Show(ZelSupport& support) override;
    void Leave(ZelSupport& support) override;
    Picture DrawWith(ZelVisFilter& filter, Zel3DFilterBagRep& bag);
    Picture DrawHighlighted(ZelRepPath& path) override;

    Zel3DViewpoint* const viewpoint;
    Zel3DFilterBagRep* const root;
    std::vector<Zel3DRep*> reps;            // one a part, bags too
    std::vector<Zel3DFilterBagRep*> places; // around them

private:
    Zel3DFilterBagRep& AddPlace(const Part& part, Zel3DRep& rep, unsigned purpose);

    const Zel4x4Matrix m_world;
    Zel3DLightSourceRep* const m_light;
};

class Sheet : public Stage {
public:
    explicit Sheet(const Scene& scene, const ZelMathPoint2Df& origin = {0, 0});
    Picture DrawHighlighted(ZelRepPath& path) override;

    Zel2DViewpoint* const viewpoint;
    Zel2DScissorBagRep* const root;
};
