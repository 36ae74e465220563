#pragma once

#include "kernel/reps/Zel3DBagRep.h"

#include <atomic>
#include <string>

// The scene of one file. It may hold light proxies of the file's solids at first; whoever needs the solids themselves
// has them brought in, once: a render that draws them, a caller who asks for the children, a writer.
//
// Reps have a level of content for each thread (ZelRep::SetSemanticLevel): only at 6, the usual one, does asking for
// the children bring anything in.
class ZelWQSRep : public Zel3DBagRep {
    ZEL_CLASS(ZelWQSRep, Zel3DBagRep)
    explicit ZelWQSRep(const char* name = nullptr);
    const char* GetName() const { return m_name.c_str(); } // of the file that the scene came from
    void SetName(const char* name) { m_name = name ? name : ""; }

    // S_OK when all solids are here. After a failure the next one who needs them tries again.
    virtual HRESULT SwitchToFull();
    virtual ZelRep* GetCullingRep() { return nullptr; } // for tests between solids

    list<ZelRep>* GetChildren() override;
    list<ZelRep>* SafeGetChildren() { return &m_children; } // brings nothing in
    Zel3DBoundingSphere& GetShowBoundingElement() override;
    int GetIsValidTC() override; // of all that lies below a material

    void Draw(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;

private:
    std::string m_name;
    std::atomic<bool> m_isSwitched = false;
    bool m_knowsValidTC = false;
};

// By the library for smart loading; null without it.
ZelRep* CreateSmartRep(const char* name);

// The topmost ones below a rep, in the order of a walk.
void ZelGetListOfWQSReps(ZelRep* rep, ZelVizPtrList<ZelWQSRep>& found);
