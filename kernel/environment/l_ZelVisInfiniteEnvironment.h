#pragma once

#include "kernel/environment/ZelVisInfiniteBackground.h"
#include "kernel/environment/ZelVisInfiniteLight.h"
#include "kernel/environment/ZelVisInfinitePlane.h"
#include "kernel/viewpoints/ZelViewpointTypes.h"

#include <optional>
#include <vector>

class Zel3DLightSourceGP;
class Zel3DViewpoint;
class ZelViewpoint;
class ZelVisGlowing;
class ZelVisInfiniteEnvironmentExtendedData;
class ZelVisSSAO;

// What the passes of one frame compute for the environment.
class ZelVisInfiniteEnvUpdateData {
public:
    ZelVisInfinitePlaneUpdateData _plane;
    float _sceneSize = 0; // for ambient occlusion
};

// The environment of a support as frames draw it. While it is attached, the support shows its colours and lights in
// place of its own, and its main viewpoints are held to its kind of view.
class l_ZelVisInfiniteEnvironment : public ZelVizBaseIUnknown {
    ZEL_CLASS(l_ZelVisInfiniteEnvironment, ZelVizBaseIUnknown)
    // The ground takes over what it can of the previous one; flags: 1 when its mirror is another.
    static l_ZelVisInfiniteEnvironment* Create(const ZelVisInfiniteEnvironmentExtendedData& data, ZelSupport& support,
                                               l_ZelVisInfiniteEnvironment* previous, unsigned int& flags);
    l_ZelVisInfiniteEnvironment(const l_ZelVisInfiniteEnvironment&) = delete;
    ~l_ZelVisInfiniteEnvironment() override;

    // --- The support ---
    // The viewpoints of a support that are held to its environment: those that are their viewers' main ones.
    static std::vector<Zel3DViewpoint*> GetMainViewpoints(const ZelSupport& support);
    // All but those that belong to another support. previous: has been detached, or null
    void Attach(ZelSupport& support, const std::vector<const ZelViewpoint*>& borrowed,
                l_ZelVisInfiniteEnvironment* previous);
    void Detach(ZelSupport& support);
    void Detach(Zel3DViewpoint& viewpoint); // which leaves the support
    // The frame's copy of a viewpoint that belongs to another support, as this environment shows it; null: as none
    // does.
    static void ShowBorrowed(const Zel3DViewpoint& viewpoint, Zel3DViewpoint& copy,
                             l_ZelVisInfiniteEnvironment* environment);

    // --- The kind of view that the user has asked for, below the one that is imposed ---
    static void GiveOwnView(const Zel3DViewpoint& viewpoint, Zel3DViewpoint& copy);
    // The viewpoint goes to such a view, and is held as before; in a bracket, so that who listens hears of all at once.
    static void ShowOwnView(const Zel3DViewpoint& view, Zel3DViewpoint& viewpoint);

    // --- Frames ---
    void InitFrameData(const ZelFrameData& frame, ZelVisInfiniteEnvUpdateData& data);
    void UpdateFrameData(const ZelFrameData& frame, ZelVisInfiniteEnvUpdateData& data); // before culling
    void UpdateFromFrameData(const ZelVisInfiniteEnvUpdateData& data);                  // after it
    void InvalidPosition(); // of the ground, with its shadows
    void InvalidShadows();
    void LockAutoGroundUpdate(int lock);

    // --- Drawing ---
    const list<ZelVisInfiniteBackground>& GetBackgrounds() const { return m_backgrounds; } // in drawing order
    ZelVisInfinitePlane* GetPlane() const { return m_plane; }                              // null without ground
    ZelVisInfinitePlane* GetGridPlane() const { return m_gridPlane; } // of a grid with a place of its own, or null
    Zel3DMirrorData* GetMirrorData() const { return m_plane ? m_plane->GetMirrorData() : nullptr; }
    ZelVisGlowing* GetGlowing() const { return m_glowing.Get(); } // null: nothing glows
    ZelVisSSAO* GetSSAO() const { return m_occlusion.Get(); }     // null: no ambient occlusion
    void CleanAfterDraw();
    void SetBeingDrawn(bool on) { m_beingDrawn = on; }
    // Whether the viewer's light leaves the scene to the lights of the environment.
    int IsOverloadedLight(const Zel3DLightSourceGP& light) const;

private:
    struct Gravity {
        ZelViewpointGravityMode mode = ZelNoGravity;
        ZelMathDirectionf direction;
        bool operator==(const Gravity&) const = default;
    };
    struct View { // empty parts stay as they are
        View() = default;
        explicit View(const Zel3DViewpoint& viewpoint);
        std::optional<ZelProjectionType> projection;
        std::optional<Gravity> gravity;
        void Impose(Zel3DViewpoint& viewpoint) const;
        // Whether another projection is seen then, which ends flights. They arrive before anything is noted as held or
        // let go: viewers that hear of it ask for the user's own view.
        bool Changes(const Zel3DViewpoint& viewpoint) const;
        View GetSameParts(const Zel3DViewpoint& viewpoint) const; // as the viewpoint has them
        bool operator==(const View&) const = default;
    };
    // A main viewpoint. Its projection and its gravity are held, each by itself, until the user asks for another one:
    // from then on it is the user's, also when he goes back to views from before.
    struct Held {
        const Zel3DViewpoint* viewpoint;
        View own;  // what lies below the parts that are held
        View left; // what the user had made of it when it was detached
        bool isDetached = false;
    };
    static std::vector<l_ZelVisInfiniteEnvironment*>& GetAttached(); // the last one shows its view
    static void FreeWhatWasAsked(const Zel3DViewpoint& viewpoint);
    static std::vector<ZelRef<Zel3DViewpoint>> HoldMainViewpoints(const ZelSupport& support); // while they tell
    Held* Find(const Zel3DViewpoint* viewpoint);
    void LetGo(Zel3DViewpoint& viewpoint); // with its own view

    l_ZelVisInfiniteEnvironment() = default;
    void MakeLights(const ZelVisInfiniteEnvironmentExtendedData& data, bool atEye);
    ZelVisColorf MakeAmbient(const ZelVisInfiniteEnvironmentExtendedData& data, const ZelSupport& support);
    void MakePlanes(const ZelVisInfiniteEnvironmentExtendedData& data, const ZelVisColorf& ambient,
                    l_ZelVisInfiniteEnvironment* previous, unsigned int& flags);
    void MakeFacticeLights(const ZelVisInfiniteEnvironmentExtendedData& data, const ZelVisColorf& ambient);
    void MakeBackgrounds(const ZelVisInfiniteEnvironmentExtendedData& data);
    void AddLight(const ZelVisLightEnvExtendedData& light, const ZelVisPlaneEnvData& plane, int inScene);
    void AddBackground(ZelVisInfiniteBackground* background, unsigned int priority);

    list<ZelVisInfiniteBackground> m_backgrounds; // each with a reference, as the lights
    list<ZelVisInfiniteLight> m_lights;
    ZelVisInfinitePlane *m_plane = nullptr, *m_gridPlane = nullptr; // owned
    Zel3DBagRep m_lightBag, m_planeBag;                             // shown by frames, and by the main viewpoint
    ZelRef<ZelVisGlowing> m_glowing;
    ZelRef<ZelVisSSAO> m_occlusion;
    bool m_beingDrawn = false;

    // --- Imposed on the support; what is empty stays its own ---
    std::optional<ZelVisColorf> m_background, m_ambient;
    bool m_overloadLights = true;
    View m_view;
    std::vector<Held> m_held;
};
