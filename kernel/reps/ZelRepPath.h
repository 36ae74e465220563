#pragma once

#include "kernel/reps/ZelRepWeakRef.h"
#include "platform/framework/ZelList.h"

#include <cstdint>
#include <vector>

class ZelViewpoint;

using ZelInteractiveContext = int;

// The reps from a root down to a leaf, as weak references: a path keeps no rep alive and can tell when one has died. A
// cursor walks it either way; a list of indices names the parts of the leaf that are meant.
class ZelRepPath {
public:
    explicit ZelRepPath(ZelViewpoint* viewpoint = nullptr) : m_viewpoint(viewpoint) {}
    ZelRepPath(const ZelRepPath& other);
    ZelRepPath& operator=(const ZelRepPath& other); // keeps manipulated rep, context and mesh flag
    virtual ~ZelRepPath();

    uint32_t AddRef() { return ++m_references; }
    uint32_t Release();

    void AddRep(ZelRep* rep, int duplicate); // duplicate: also when the path has it already
    void AddRep(ZelRep& rep, int duplicate) { AddRep(&rep, duplicate); }
    void RemoveRep(ZelRep* rep);
    void RemoveRep(ZelRep& rep) { RemoveRep(&rep); }
    void Empty() { m_reps.clear(); }
    void SetSubElementList(const list<int>& elements); // each value once
    const list<int>& GetSubElementList() const { return m_subElements; }
    int HasSubElement() const { return m_subElements.Count(); }

    // Walking: null outside the path, before the first NextElement, and for a rep that has died.
    virtual void InitToTopRep();
    virtual void InitToLeafRep();
    ZelRep* NextElement();
    ZelRep* NextChildRep() { return NextElement(); }
    ZelRep* NextFatherRep() { return NextElement(); }
    ZelRep* GetCurrentRep() const { return (*this)[m_cursor]; }
    ZelRep* operator[](int index) const;
    int Size() const { return int(m_reps.size()); }
    int GetCursorPosition() const { return m_cursor; }
    bool IsPastEnd() const { return m_cursor < 0 || m_cursor >= Size(); } // tells the end from a dead rep
    void SetManipulatedRep() { m_manipulated = m_cursor; }
    ZelRep* GetManipulatedRep() const { return (*this)[m_manipulated]; }

    int IsValid() const; // no rep has died
    bool HasSameReps(const ZelRepPath& other) const;
    // Whether the other path's reps stand here in one run, which the end of this path may cut short. Then the
    // manipulated rep becomes the last one compared.
    int Contains(const ZelRepPath& other);

    void SetViewpoint(ZelViewpoint* viewpoint) { m_viewpoint = viewpoint; }
    ZelViewpoint* GetViewpoint() const { return m_viewpoint; }
    void SetFurtive(int furtive) { m_furtive = furtive; } // drawn as temporary feedback
    int GetFurtive() const { return m_furtive; }
    void SetInteractiveContext(ZelInteractiveContext context) { m_context = context; }
    ZelInteractiveContext GetInteractiveContext() const { return m_context; }
    void SetMesh(int mesh) { m_mesh = mesh; }
    int IsMesh() const { return m_mesh; }
    void SetPSOFaceZ(int z) { m_faceDepth = z; }
    int GetPSOFaceZ() const { return m_faceDepth; }

protected:
    int Locate(const ZelRep* rep) const;
    void AddSubElement(int element);
    void FreeSubElements();

    std::vector<ZelRep_WR> m_reps;
    list<int> m_subElements; // owned

private:
    ZelViewpoint* m_viewpoint;
    int m_cursor = 0;
    int m_step = 1;
    int m_manipulated = 0;
    int m_furtive = 0;
    ZelInteractiveContext m_context = 2;
    int m_mesh = 0;
    int m_faceDepth = 0;
    uint32_t m_references = 1;
};
