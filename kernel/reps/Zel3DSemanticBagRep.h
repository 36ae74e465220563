#pragma once

#include "kernel/reps/Zel3DBagRep.h"

// A bag that says what its content is for. Content of type 3 is left out while the second contextual filter is on.
class Zel3DSemanticBagRep : public Zel3DBagRep {
    ZEL_CLASS(Zel3DSemanticBagRep, Zel3DBagRep)
    explicit Zel3DSemanticBagRep(unsigned char type = 0) : m_type(type) {}
    void SetType(unsigned char type);
    unsigned char GetType() const { return m_type; }
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;

private:
    bool IsLeftOut(ZelRender& render) const;
    unsigned char m_type;
};

// Filters all semantic bags of a type, from the root down; bit 0 of filtered counts.
int ZelVisSetSemanticFilter(ZelRep* root, unsigned char type, unsigned int filtered);
