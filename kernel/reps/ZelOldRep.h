#pragma once

#include "platform/framework/ZelBaseUnknown.h"
#include "platform/framework/ZelList.h"

#include <memory>

class Zel3DBoundingSphere;
class ZelBoundingElement;
class ZelGraphicPrimitive;
class ZelRep;

// The interface to reps, bounds and primitives from before there was one scene graph for all. Modules that still use it
// derive from these classes and fill them; nothing here does.

class ZelOldBoundingElement : public ZelBaseUnknown {
    ZEL_CLASS(ZelOldBoundingElement, ZelBaseUnknown)
    virtual ZelBoundingElement* GetBoundingElement() { return nullptr; }
};

class ZelOld3DBoundingSphere : public ZelOldBoundingElement {
    ZEL_CLASS(ZelOld3DBoundingSphere, ZelOldBoundingElement)
    ZelOld3DBoundingSphere();
    ~ZelOld3DBoundingSphere() override;
    ZelBoundingElement* GetBoundingElement() override;

private:
    std::unique_ptr<Zel3DBoundingSphere> m_sphere;
};

class ZelOldGraphicPrimitive : public ZelBaseUnknown {
    ZEL_CLASS(ZelOldGraphicPrimitive, ZelBaseUnknown)
    virtual ZelGraphicPrimitive* GetGraphicPrimitive() { return nullptr; }
};

class ZelOldDynamicGP : public ZelOldGraphicPrimitive {
    ZEL_CLASS(ZelOldDynamicGP, ZelOldGraphicPrimitive)
};

class ZelOldRep : public ZelBaseUnknown {
    ZEL_CLASS(ZelOldRep, ZelBaseUnknown)
    ~ZelOldRep() override; // leaves its parents' lists of children
    virtual ZelRep* GetRep() { return nullptr; }
    virtual list<ZelOldRep>* GetChildren() { return nullptr; }
    virtual list<ZelOldRep>* GetParents() { return &m_parents; }
    virtual void AddParent(ZelOldRep& parent); // once, and never itself
    virtual void RemoveParent(ZelOldRep& parent) { m_parents.Remove(&parent); }

private:
    list<ZelOldRep> m_parents;
};

class ZelOld3DRep : public ZelOldRep {
    ZEL_CLASS(ZelOld3DRep, ZelOldRep)

private:
    ZelOld3DBoundingSphere m_bounds;
};
