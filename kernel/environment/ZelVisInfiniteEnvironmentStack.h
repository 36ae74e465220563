#pragma once

#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"

class ZelFrameData;

// The environments of a support: its own, those pushed above it, and a grid for when there is none. The one on top is
// in force, with all overloads.
class ZelVisInfiniteEnvironmentStack {
public:
    enum ZelVisInfEnvProperty : int {
        ZelVisAnyEnv = 0,
        ZelVisPushedEnv = 1,         // how many
        ZelVisDefaultBackground = 2, // whether the support keeps its own, as the next three
        ZelVisDefaultLights = 3,
        ZelVisDefaultProjection = 4,
        ZelVisDefaultGravity = 5,
        ZelVisMirroring = 6,
        ZelVisGlow = 7,
        ZelVisSSAO = 8,
        ZelVisEffectMask = 9 // 0, or 1 with 2 for mirrors, 4 for glow and 8 for ambient occlusion
    };

    // A copy of a support borrows viewpoints: their kind of view changes in its own frames alone.
    using Viewpoints = std::vector<const ZelViewpoint*>;
    explicit ZelVisInfiniteEnvironmentStack(ZelSupport& support, Viewpoints borrowed = {})
        : m_support(support), m_borrowed(std::move(borrowed))
    {
    }
    ZelVisInfiniteEnvironmentStack(ZelSupport& support, Viewpoints borrowed, ZelVisInfiniteEnvironmentStack& source);
    ZelVisInfiniteEnvironmentStack(const ZelVisInfiniteEnvironmentStack&) = delete;
    ZelVisInfiniteEnvironmentStack& operator=(const ZelVisInfiniteEnvironmentStack&) = delete;
    ~ZelVisInfiniteEnvironmentStack();
    void TakeOver(const ZelVisInfiniteEnvironmentStack& source); // its environments, without overloads

    // --- Environments and overloads, each with a reference; what is there already isn't pushed again ---
    void SetRoot(ZelVisInfiniteEnvironment* environment); // null: none
    void SetRoot(const ZelString& name);
    void Push(ZelVisInfiniteEnvironment* environment); // null: one that shows nothing of its own
    void Push(const ZelString& name);
    void Pop();
    void PushOverload(ZelVisInfiniteEnvironmentOverload* overload);
    void PopOverload(ZelVisInfiniteEnvironmentOverload* overload); // null: the last one
    void ActivateDefaultGrid(int on, const ZelMathDirectionf& normal, const ZelMathDirectionf& direction);
    void ModifyDefaultGrid(int automatic, const ZelMathPointf& origin, float radius);

    // --- What is in force ---
    ZelString GetRootName() const;
    int IsDefaultGridActivated() const { return m_showsGrid; }
    int IsActivated(ZelVisInfEnvProperty property);
    ZelVisInfiniteEnvironment* CloneCurrentEnvironment(); // for the caller, or null
    void GetGlowData(ZelVisGlowingData& glow);            // unchanged without environment
    int IsUpdated() const;                                // the ground follows the scene

    // --- Frames ---
    void SetModify();                                               // something has changed: the next frame shows it
    void Draw();                                                    // asks for that frame, when the support is a window
    bool Generate(int withLetter);                                  // whether it has made another letter
    void InitFrameData(ZelFrameData& frame, unsigned int& changed); // 1: mirrors have changed; else it stays
    void ShowBorrowed(ZelFrameData& frame);                         // once it has its copies of the viewpoints
    void LockAutoGroundUpdate(int lock);                            // nested
    void Leave(Zel3DViewpoint& viewpoint);                          // it leaves the support
    void InvalidPosition();
    void InvalidShadows();
    void InvalidClipping(int count, const float* points, const float* normals); // before the support takes the planes

    // --- The support's own look, which it shows where no environment covers it. 1: taken ---
    int SetBackgroundColor(float red, float green, float blue);
    int SetGlobalAmbientLight(float red, float green, float blue);
    int SetAmbientActivation(unsigned int on);
    int SetSupportMaterial(ZelGraphicMaterial* material);

private:
    using Environment = ZelRef<ZelVisInfiniteEnvironment>;
    void ChooseTop();
    void GenerateLetter();
    void Replace(const ZelRef<l_ZelVisInfiniteEnvironment>& fresh); // the letter
    ZelVisInfiniteEnvironment& GetGrid();

    ZelSupport& m_support;
    const Viewpoints m_borrowed;
    Environment m_root, m_grid;
    std::vector<Environment> m_pushed;
    std::vector<ZelRef<ZelVisInfiniteEnvironmentOverload>> m_overloads;
    Environment m_top;       // one of them, or null
    Environment m_effective; // the same, or a copy with the overloads
    ZelRef<l_ZelVisInfiniteEnvironment> m_letter;
    std::vector<Zel3DViewpoint*> m_viewpoints; // that the letter is attached to

    int m_groundLocks = 0;
    bool m_showsGrid = false;
    bool m_modified = false, m_regenerated = false; // what comes next: the effective environment, the letter
    bool m_mirrorsChanged = false;
};
