#pragma once

#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelResult.h"

#include <memory>

class ZelModelIdentificator;
class ZelRender;
class ZelRep;
class ZelRepPath;
namespace zel {
class ChildIndex;

// A 2D or 3D rep that groups others under an optional matrix. Children are links: a bag's Destroy ends those of which
// it was the last parent, its destructor and Empty only let go of them.
template<class Rep, class Bounds, class Matrix> class BagRepOf : public Rep {
public:
    BagRepOf();
    BagRepOf(ZelModelIdentificator& id, void* controller);
    ~BagRepOf() override;
    void Empty() override;
    void Destroy() override;

    // --- Children ---
    list<ZelRep>* GetChildren() override { return &m_children; }
    // E_FAIL for a rep of the other dimension, a child twice, the bag itself and the bags above it.
    HRESULT AddChild(ZelRep& child) override;
    void RemoveChild(ZelRep& child) override;
    void RemoveChildren(ZelRep& child) override; // without telling the bag's parents

    // --- Matrix: null for none. After a change in place call SetInvalid() ---
    Matrix* GetMatrix() const { return m_matrix.Get(); }
    void SetMatrix(const Matrix& matrix);
    void ResetMatrix();

    // --- Bounds ---
    void ComputeBoundingElement(int shownOnly) override;
    virtual void UpdateBoundingElement(const Bounds& bounds); // only grows, up to the roots
    Bounds& GetShowBoundingElement() override;
    Bounds& GetNoshowBoundingElement(int& hidden) override;
    virtual void PlaceBounds(Bounds& bounds) const; // from below the matrix to the bag's own frame

    void SetHighlightMode(int mode, int propagate) override;
    void SortGraphicAttributeSet() override; // children with equal attributes side by side

    // --- Drawing ---
    virtual ChildIndex* GetIndex() { return nullptr; } // lets walks leave out and repeat children; or null
    void Draw(ZelRender& render, int inside) override;
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;
    void DrawPathWithoutFilter(ZelRender& render, int inside, ZelRepPath& path);
    int IsOkToDraw(ZelRender& render, int inside) override;

protected:
    HRESULT AddChildOfAnyDimension(ZelRep& child);
    // Around everything that is drawn below the matrix; filter bags push their filters here.
    virtual void BeginChildren(ZelRender& /*below*/) {}
    virtual void EndChildren(ZelRender& /*below*/) {}
    void DrawChildren(const list<ZelRep>& children, ZelRender& below, int inside); // this thread's share of them

    list<ZelRep> m_children;
    ZelRef<Matrix> m_matrix;

    // The matrix for one walk, null when nothing moves. Bags that turn with the view make it in turned.
    virtual Matrix* GetPlacement(ZelRender& render, std::unique_ptr<Matrix>& turned) const;

private:
    void ChildrenChanged();
    void LeaveChildren();
    template<class Visit> void DrawBelowPlacement(ZelRender& render, const Visit& visit);
    void UniteChild(Bounds& total, Bounds bounds) const;
    void DrawChildPath(ZelRender& render, int inside, ZelRepPath& path, ZelRep& child);
};
}
