#pragma once

#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelRef.h"

class Zel4x4Matrix;
class ZelVisuController;

// Groups reps under an optional matrix. Children are links: a bag's Destroy ends those of which it was the last parent,
// its destructor and Empty only let go of them.
class Zel3DBagRep : public Zel3DRep {
    ZEL_CLASS(Zel3DBagRep, Zel3DRep)
    Zel3DBagRep();
    Zel3DBagRep(ZelModelIdentificator& id, ZelVisuController* controller);
    ~Zel3DBagRep() override;
    void Empty() override;
    void Destroy() override;

    // --- Children ---
    list<ZelRep>* GetChildren() override { return &m_children; }
    // E_FAIL for a 2D rep, a child twice, the bag itself and the bags above it.
    HRESULT AddChild(ZelRep& child) override;
    void RemoveChild(ZelRep& child) override;
    void RemoveChildren(ZelRep& child) override; // without telling the bag's parents

    // --- Matrix: null for none ---
    Zel4x4Matrix* GetMatrix() const { return m_matrix.Get(); }
    void SetMatrix(const Zel4x4Matrix& matrix);
    void ResetMatrix();

    // --- Bounds ---
    void ComputeBoundingElement(int shownOnly) override;
    void UpdateBoundingElement(const Zel3DBoundingSphere& sphere); // only grows, up to the roots
    Zel3DBoundingSphere& GetShowBoundingElement() override;
    Zel3DBoundingSphere& GetNoshowBoundingElement(int& hidden) override;

    void SetHighlightMode(int mode, int propagate) override;
    void SortGraphicAttributeSet() override; // children with equal attributes side by side
    int IsUVMeshToCompute() const override;

    // --- Drawing ---
    void Draw(ZelRender& render, int inside) override;
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;
    void DrawPathWithoutFilter(ZelRender& render, int inside, ZelRepPath& path);
    int IsOkToDraw(ZelRender& render, int inside) override;

protected:
    // Around everything that is drawn below the matrix; filter bags push their filters here.
    virtual void BeginChildren(ZelRender& /*below*/) {}
    virtual void EndChildren(ZelRender& /*below*/) {}

    list<ZelRep> m_children;
    ZelRef<Zel4x4Matrix> m_matrix;

private:
    bool IsBelow(const ZelRep& rep) const;
    ZelRender* EnterPlacement(ZelRender& render); // the render for what lies below; null when there is none
    void LeavePlacement(ZelRender& render, ZelRender* below);
    bool HasPlacement() const; // a matrix that moves something
    void UniteChild(Zel3DBoundingSphere& total, Zel3DBoundingSphere sphere) const;
    void DrawChildPath(ZelRender& render, int inside, ZelRepPath& path, ZelRep& child);
};
