#pragma once

#include "kernel/reps/Zel3DRep.h"

#include <vector>

class ZelGraphicPrimitive;

// An ordered list of graphic primitives of any class, each with attributes of its own. The rep owns the primitives that
// it holds. Its bounds are unlimited until somebody sets them, so that it is never culled.
class Zel3DCustomRep : public Zel3DRep {
    ZEL_CLASS(Zel3DCustomRep, Zel3DRep)
    Zel3DCustomRep();
    Zel3DCustomRep(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set);
    Zel3DCustomRep(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set, ZelModelIdentificator& id,
                   void* controller);
    ~Zel3DCustomRep() override;

    // A primitive may be held several times; the last one counts. What is removed or replaced is the caller's again.
    virtual void AddGP(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set);
    virtual void RemoveGP(ZelGraphicPrimitive* gp);
    virtual void Modify(ZelGraphicPrimitive* former, ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet* set);
    void IncreaseLists(int count); // makes room for as many

    virtual int GetGPSize() const { return int(m_entries.size()); }
    virtual ZelGraphicPrimitive* GetGP(const int index) const;
    virtual ZelGraphicAttributeSet* GetAttribut(const int index) const; // outside: of the first one, or a default
    ZelGraphicPrimitive* GetGeomElement(int index) override { return GetGP(index); }

    void SetPickMode(unsigned int mode) override; // of all primitives, too
    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override;
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;

protected:
    // Symbols are drawn whatever context the rep is in, and hidden lines don't concern them.
    void DrawGPs(ZelRender& render, int inside, bool areSymbols);

private:
    class Drawing;
    struct Entry {
        ZelGraphicPrimitive* gp;
        std::unique_ptr<ZelGraphicAttributeSet> attributes; // callers keep pointers to it
    };
    std::vector<Entry>::iterator FindLast(const ZelGraphicPrimitive* gp);

    std::vector<Entry> m_entries;
};
