#pragma once

#include "kernel/picking/ZelPickPath.h"
#include "kernel/reps/ZelRepWeakRef.h"
#include "platform/framework/ZelRef.h"

#include <map>
#include <unordered_map>

class Zel2DIndicator;
class Zel2DViewpoint;
class Zel3DIndicator;
class Zel3DViewpoint;
class ZelIndicator;
class ZelManipulator;
class ZelPickPathList;
class ZelViewpoint;
class ZelVizBasePathElementRep;
class ZelVizViewer;

namespace zel {
// Who is meant by what lies under the pointer of a viewer: the manipulator of the nearest rep that has one, or an
// indicator where there is none. It also knows whether anybody wants a pick at all.
class ManipulatorElection {
public:
    ManipulatorElection(ZelVizViewer& viewer, Zel2DViewpoint& viewpoint2D, Zel3DViewpoint& viewpoint3D);
    ~ManipulatorElection();
    ManipulatorElection(const ManipulatorElection&) = delete;
    ManipulatorElection& operator=(const ManipulatorElection&) = delete;

    ZelManipulator* Choose(const ZelPickPathList& list, ZelPickPath& path); // null: nobody takes it
    ZelPickPath& GetCurrentPath() { return m_currentPath; }                 // of the last choice
    void WishPick(bool wished) { m_pickWished = wished; }
    bool IsPickWished() const { return m_pickWished; }

    // Manipulators of single paths, which go before those of the reps. The elements stay the caller's.
    void Add(ZelVizBasePathElementRep& element);
    void Remove(const ZelVizBasePathElementRep& element);
    bool IsCurrent(const ZelVizBasePathElementRep& element); // its path was chosen last

    // --- Indicators: one for each kind of viewpoint, of which the main viewpoint's serves the background; the one in
    //     the foreground takes everything. Each operation answers the one before ---
    ZelIndicator* SetBackgroundIndicator(ZelIndicator* indicator);
    ZelIndicator* SetForegroundIndicator(ZelIndicator* indicator);
    ZelIndicator* GetBackgroundIndicator() const { return m_background; }
    ZelIndicator* GetForegroundIndicator() const { return m_foreground; }
    ZelIndicator* GetDefaultIndicator(bool for2D) const;
    void ServeBackgroundOf(const ZelViewpoint& viewpoint); // it has become the main one

    void Forget(const ZelManipulator* manipulator);      // it ends
    void ForgetViewpoint(const ZelViewpoint& viewpoint); // it has ended
    void EndIndicators();                                // those that were made here; the viewer is about to end

private:
    bool Follows(bool for2D) const;
    ZelManipulator* TakeAll(ZelIndicator* indicator, ZelPickPath& path);
    ZelManipulator* FindOnPath(ZelPickPath& found);

    ZelVizViewer& m_viewer;
    ZelRef<Zel2DIndicator> m_default2D;
    ZelRef<Zel3DIndicator> m_default3D;
    ZelIndicator *m_current2D, *m_current3D; // the next four aren't owned
    ZelIndicator *m_background = nullptr, *m_foreground = nullptr;
    struct Held {
        ZelRep_WR reference;
        const ZelVizBasePathElementRep* element; // may have died
    };
    std::map<unsigned long, Held> m_elements; // in the order in which they came
    std::unordered_map<const ZelVizBasePathElementRep*, unsigned long> m_numbers;
    unsigned long m_lastNumber = 0;
    ZelPickPath m_currentPath;
    bool m_pickWished = false;
};
}
