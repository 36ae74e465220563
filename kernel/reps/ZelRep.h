#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelModelIdentificator.h"
#include "platform/framework/ZelBaseUnknown.h"
#include "platform/framework/ZelList.h"

#include <atomic>
#include <memory>

class ZelGraphicMaterial;
class ZelGraphicPrimitive;
class ZelManipulator;
class ZelMappingOperator;
class ZelMPRenderingFlags;
class ZelPathElement;
class ZelRender;
class ZelRepPath;
class ZelRepWeakRef;
class ZelStreamer;

namespace zel {
class TextureMark;
}

using ZelVizSemanticLevel = int; // how much of a file-backed rep is shown: -1 its outside, 0 to 6

// Leak diagnostics of ZelRep::Destroy, switched on by other modules: a nonzero int behind the first, a file's path in
// the second.
extern int* ZelVisIAmInDevStage;
extern const char* ZelVisLogFile;

// A node of the scene graph. It never draws itself: a render visits it through Draw, and the render decides what the
// visit means.
//
// A rep ends with Destroy, which deletes it at once whatever its reference count: nobody keeps a rep alive, holders use
// its weak reference. Parents and children are links, not references.
class ZelRep : public ZelBaseUnknown {
    ZEL_CLASS(ZelRep, ZelBaseUnknown)
    ZelRep();
    ZelRep(ZelModelIdentificator& id, void* controller);
    ZelRep(const ZelRep&) = delete;
    ZelRep& operator=(const ZelRep&) = delete;
    ~ZelRep() override;

    virtual void Empty() {} // for bags: solids keep their geometry
    virtual void Destroy();

    // --- Parents and children ---
    virtual list<ZelRep>* GetChildren() { return nullptr; } // null for a rep that can't have any
    virtual list<ZelRep>* GetParents();                     // never null; the rep's own list
    virtual int GetNbParents() const;
    virtual ZelRep* GetRepParents(int index) const;  // null outside
    virtual list<ZelRep>* GetParentListCopy() const; // the caller's; null without a parent
    virtual void AddParent(ZelRep& parent);          // called by the parent's AddChild, as the next by its RemoveChild
    virtual void RemoveParent(ZelRep& parent);
    void AddNewParent(ZelRep& parent); // AddParent by whoever knows that it is none yet: parents may be many
    virtual HRESULT AddChild(ZelRep&) { return E_FAIL; }
    virtual void RemoveChild(ZelRep&) {}
    virtual void RemoveChildren(ZelRep&) {} // the batch form: the caller updates the bounds once at the end
    // The child is dying: it leaves everything that this rep keeps of it.
    virtual void ForgetChild(ZelRep& child);
    int GetHoldCount() const { return m_holdCount; }

    // --- The draw protocol. inside: an ancestor was found wholly inside the view ---
    virtual void Draw(ZelRender& render, int inside);
    virtual void DrawShading(ZelRender&, int /*inside*/) {}
    virtual void DrawPath(ZelRender& render, int inside, ZelRepPath& path);
    virtual int IsOkToDraw(ZelRender&, int /*inside*/) { return 1; }

    // --- Bounds ---
    virtual int IsInvalid() { return 0; }
    virtual void SetInvalid() {} // called for a rep that has changed, and once for each rep above it
    virtual void ComputeBoundingElement(int /*shownOnly*/) {}
    virtual int IsA3DRep() { return 0; }

    // --- Graphic attributes ---
    const ZelGraphicAttributeSet& GetGraphicAttributes() const { return m_attributes; }
    virtual void SetGraphicAttributes(const ZelGraphicAttributeSet& set);
    virtual int IsHidden() { return m_attributes.IsHidden(); }
    // Surfacic reps, custom reps, wires, axis systems, levels of detail and bags pass a colour on only with
    // SetInheritanceMode(ZelInheritColor), its alpha only with ZelInheritTransparency and SetTransparentMode(1).
    virtual void SetColor(unsigned int index);
    virtual void SetColorRGBA(unsigned int r, unsigned int g, unsigned int b, unsigned int a);
    virtual void SetLineType(unsigned int type);
    virtual void SetThickness(unsigned int thickness);
    virtual void SetFixedThickness(unsigned int thickness);
    virtual void SetTransparentMode(unsigned int mode);
    // A bag lights up all below it, in each place where it stands. To propagate also marks each rep there, which is
    // then lit wherever else it stands. Faces with an active material keep their look.
    virtual void SetHighlightMode(int mode, int propagate);
    virtual void SetShowMode(int mode, int reserved); // 1 hides
    virtual void SetLowlightMode(unsigned int mode);
    virtual void SetPickMode(unsigned int mode); // 1 makes the rep unpickable
    virtual void SetShowFreeMode(unsigned int mode);
    virtual void SortGraphicAttributeSet() {}

    // A begin bit of ZelInheritance.h adds the bracket in which the rep forces an attribute on what lies below. Other
    // values take brackets away: 0 all, 1 the colour, 2 the thickness, 3 the line type, 0x800 the separate colour,
    // 0x2000 the transparency.
    void SetInheritanceMode(unsigned int mode);
    unsigned int GetInheritanceMode() const { return GetMode() >> InheritanceShift; }
    // The brackets to open for a visit: those of the mode, and one for highlight or lowlight.
    unsigned int GetBracketsToOpen() const;
    void SetFiltered(int filtered) { SetModeBit(Filtered, filtered & 1); }
    int IsFiltered() const { return (GetMode() & Filtered) != 0; }
    void SetKeepAttributes(int keep) { SetModeBit(KeepAttributes, keep); }
    int KeepsAttributes() const { return (GetMode() & KeepAttributes) != 0; } // else a mark: see LeaveOutPlainReps
    // Culling keeps the path that leads here: what moves is left out of a kept picture, and drawn over it.
    void SetCollectPath(int collect) { SetModeBit(CollectPath, collect); }
    int CollectsPath() const { return (GetMode() & CollectPath) != 0; }

    // --- What walks keep of the rep. A bag above may hold its bounds and what it records, as long as nothing has
    //     changed that a walk can see. Whoever keeps something marks the rep and everything between; a change climbs as
    //     far as the marks, and takes them away ---
    void Changed() // in its look; another shape, with another shadow, needs SetInvalid
    {
        if (GetMode() & Kept) TellParents();
    }
    void MarkKept()
    {
        if (!(GetMode() & Kept)) m_mode.fetch_or(Kept, std::memory_order_relaxed);
    }
    virtual void ForgetKept(const ZelRep* /*child*/) {} // that has changed; null: the list of children has

    // --- Materials and textures. A material counts its uses itself, and ends with the last one: a ZelRef isn't for it.
    //     They show with SetMaterialInheritance(1), in views with ZelViewMaterials ---
    virtual void SetGraphicMaterial(ZelGraphicMaterial*) {}
    virtual ZelGraphicMaterial* GetGraphicMaterial() const { return nullptr; }
    virtual void SetMaterialInheritance(int) {}
    virtual int GetMaterialInheritance() { return 0; }
    virtual unsigned int GetPLMRenderingStyle(unsigned int /*set*/) { return 0; }
    virtual void UpdateTextureCoordinates(ZelMappingOperator*) {}
    // Walks make the coordinates when a material with an image and a mapping operator is in force, and again after each
    // change to these, to the rep or to the bags above it. 0: what else they follow from has changed, here and below.
    // 1: they fit all that there is now.
    virtual void SetIsValidTC(int) {}
    virtual int GetIsValidTC() { return 1; }
    virtual zel::TextureMark* GetTextureMark() { return nullptr; } // null: there is nothing to make

    // --- Identity and modes ---
    virtual ZelModelIdentificator* GetIdentificator() { return &m_identificator; }
    void SetNewId(ZelModelIdentificator& id);
    void* GetControllerId() { return nullptr; }
    void SetControllerId(void*) {}
    virtual void SetGqmId(unsigned int) {} // of 3D reps: the number that an application knows them by in scene files
    virtual unsigned int GetGqmId() { return 0; }
    virtual void SetNamingContext(int) {}
    virtual int GetNamingContext() { return 0; }
    virtual void SetLayerNumber(int) {}
    virtual int GetLayerNumber() { return -1; }
    // Modes of the rep's own, for all below it: 1 faces, 2 edges, 4 alone nothing; to view also 8, wires. They aren't
    // those of ZelViewMode.h. They replace the modes of the view, so that materials don't show. With the flag they
    // count only in views with ZelViewLockedRepModes.
    virtual void SetViewMode(int /*mode*/, int /*set*/, int /*flag*/) {}
    virtual int ViewMode(int /*mask*/, int* /*flag*/) const { return 0; }
    virtual void SetRepPickMode(int /*mode*/, int /*set*/) {}
    virtual int GetRepPickMode(int /*mask*/) const { return 0; }
    static void SetSemanticLevel(ZelVizSemanticLevel level); // for the calling thread
    static ZelVizSemanticLevel GetSemanticLevel();

    // --- Elements and paths ---
    virtual ZelGraphicPrimitive* GetGeomElement(int) { return nullptr; }
    virtual int GetGeomIndex(const ZelGraphicPrimitive*) { return -1; }
    virtual HRESULT BuildHightlightLook(const ZelPathElement& element, ZelRepPath& path);
    virtual HRESULT BuildRepPath(const ZelPathElement& element, ZelRepPath& path);
    virtual int IsAScissorRep() const { return 0; }
    virtual float* GetScissorPolygon() const { return nullptr; }
    virtual int GetSizeInBytes() { return 0; }

    // --- What is attached to the rep ---
    ZelManipulator* GetManipulator() const { return m_manipulator; }
    void SetManipulator(ZelManipulator* manipulator);
    virtual ZelRepWeakRef* GetRepWeakRef(); // with a reference for the caller
    void UnreferenceWeakRef();
    void UnreferenceRepFromManager(int flag);
    ZelMPRenderingFlags* GetMPRenderingFlags(short create = 0); // safe from several culling threads
    void ReleaseMPRenderingFlags();

protected:
    void SetParentsInvalid(); // the climb of SetInvalid
    // For changes that leave the bounds alone (an application may have given some to a bag above), but not what the rep
    // hides: shadows, grounds and mirrors hear of them. They cost a new picture of each, so colours and highlights must
    // not come here.
    virtual void CoverChanged();
    // Whether a render enters the rep: by its filtered flag and the space, show or no-show, that it lives in.
    bool IsVisitedBy(const ZelRender& render) const;
    // The record that all reps have: inheritance mode and attributes. Reading clears the identificator.
    void StreamAttributes(ZelStreamer& streamer);
    void UnStreamAttributes(ZelStreamer& streamer);
    void StoreInheritanceMode(unsigned int inheritance); // the flags stay
    ZelGraphicAttributeSet& EditAttributes()             // for one change
    {
        Changed();
        return m_attributes;
    }

private:
    friend class ZelRepWeakRef; // keeps m_weakRef and its own pointer together

    enum ModeBit : unsigned int { Filtered = 1, Kept = 2, CollectPath = 4, KeepAttributes = 8, FlagMask = 0xF };
    static constexpr int InheritanceShift = 4;
    unsigned int GetMode() const { return m_mode.load(std::memory_order_relaxed); }
    void SetModeBit(ModeBit bit, int on);
    void TellParents();
    void Climb(void (ZelRep::*tell)());
    void LeaveParents();
    void DetachManipulator();

    ZelGraphicAttributeSet m_attributes;
    std::atomic<unsigned int> m_mode = KeepAttributes; // several walks may mark the rep at once
    int m_holdCount = 1;                               // Destroy deletes up to here; bags refuse a child below 1
    ZelModelIdentificator m_identificator;
    ZelManipulator* m_manipulator = nullptr;
    // Most reps have one parent and need no list. Once there is a list it holds them all; a reader on another thread
    // finds either form whole.
    ZelRep* m_parent = nullptr;
    std::atomic<list<ZelRep>*> m_parentList = nullptr;
    std::atomic<ZelMPRenderingFlags*> m_renderingFlags = nullptr;
    ZelRepWeakRef* m_weakRef = nullptr; // belongs to its holders
};
