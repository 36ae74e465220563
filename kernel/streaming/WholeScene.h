#pragma once

#include "kernel/core/ZelOwned.h"

#include <memory>
#include <string>

class ZelRep;
class ZelStorage;

namespace zel {
// A scene that is about to be written: what was read as proxies has its solids. Solids that can't be read any more are
// reported, and their proxies are written; but never over the file that may be the only one to have them, nor under its
// name.
class WholeScene {
public:
    WholeScene(ZelRep& rep, const std::string& target); // the file that is replaced, or empty
    ~WholeScene();

    bool WouldLoseSolids() const { return m_wouldLoseSolids; } // then it must not be written there
    bool IsWhole() const { return m_isWhole; }
    ZelRep& GetRep() const { return *m_rep; }

private:
    ZelRep* m_rep;
    ZelOwned<ZelRep> m_solid; // in place of a single proxy, which stays the caller's
    bool m_isWhole = true, m_wouldLoseSolids = false;
};
}

std::string ZelGetFileOf(ZelStorage& storage); // that a root storage lies in; empty without
