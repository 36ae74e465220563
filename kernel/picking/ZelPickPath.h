#pragma once

#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/reps/ZelRepPath.h"

// One thing that lies under the pointer: the reps down to it, and where and how it was hit. The picking render keeps
// one during its walk, as a stack of the reps it has entered, and hands out copies.
class ZelPickPath : public ZelRepPath {
public:
    explicit ZelPickPath(ZelViewpoint* viewpoint = nullptr) : ZelRepPath(viewpoint) {}
    explicit ZelPickPath(ZelRep* rep) { Load(rep); }

    // --- The walk ---
    void Push() { ++m_depth; }
    void Pop();                      // the rep at the present depth leaves the path
    void Load(const ZelRep* rep);    // at the present depth; one that is on the path already takes a step back instead
    void Load(const int subElement); // -1: none
    void Load(const list<int>& subElements);

    // --- The hit. On a face it snaps to corners and sides of triangles near the pointer: to measure, pick again with
    //     ZelPickSimpleWithNormal and dx and dy 0 ---
    int GetCurrentSubElement() const { return m_subElements.Count() ? *m_subElements[0] : -1; }
    int HasSubElement() const { return GetCurrentSubElement() != -1; }
    bool HitsSameElement(const ZelPickPath& other) const
    {
        return HasSameReps(other) && GetCurrentSubElement() == other.GetCurrentSubElement();
    }
    ZelRep* GetTopRep() const { return (*this)[0]; }
    const Zel4x4Matrix& GetMatrix() const { return m_matrix; } // from the leaf to the scene
    const Zel3x3Matrix& Get2DMatrix() const { return m_2DMatrix; }
    void SetMatrix(const Zel4x4Matrix& matrix) { m_matrix = matrix; }
    void SetMatrix(const Zel3x3Matrix& matrix) { m_2DMatrix = matrix; }
    const ZelMathPointf& GetIntersection() const { return m_intersection; } // in the leaf's coordinates, as the next
    void SetIntersection(const ZelMathPointf& point) { m_intersection = point; }
    const ZelMathDirectionf& GetTangent() const { return m_tangent; }
    void SetTangent(const ZelMathDirectionf& tangent) { m_tangent = tangent; }
    const ZelMathDirectionf& GetNormal() const { return m_normal; }
    void SetNormal(const ZelMathDirectionf& normal) { m_normal = normal; }
    ZelMathPointf GetGlobalIntersection() const;
    ZelMathDirectionf GetGlobalNormal() const;
    float GetDimension() const { return m_dimension; } // 1 for edges, 2 for faces
    void SetDimension(const float dimension) { m_dimension = dimension; }
    float GetDeep() const { return m_deep; } // along the ray; the nearest has the smallest
    void SetDeep(const float deep) { m_deep = m_placeDeep = deep; }
    float GetPlaceDeep() const { return m_placeDeep; } // of the intersection: on a face it may lie beside the ray
    void SetPlaceDeep(const float deep) { m_placeDeep = deep; }
    float GetSolidEnd() const { return m_solidEnd; } // behind the surface of a cut; 0: another hit
    void SetSolidEnd(const float deep) { m_solidEnd = deep; }
    int GetZBuffer() const { return m_zBuffer; } // found among what is visible
    void SetZBuffer(const int on) { m_zBuffer = on; }
    // Drawings lie under the viewpoints that are drawn later, whatever the depths there. 3D viewpoints share a sheet,
    // but for one in a part of the window, which lies over those before it.
    int GetSheet() const { return m_sheet; }
    void SetSheet(int sheet) { m_sheet = sheet; }
    // Among what is drawn without depths: in which layer, and whether it covers there what was drawn before.
    int GetLayer() const { return m_layer; }
    void SetLayer(int layer) { m_layer = layer; }
    bool IsCovering() const { return m_isCovering; }
    void SetCovering(bool on) { m_isCovering = on; }
    bool IsRaised() const { return m_isRaised; } // comes before whatever covers it there
    void SetRaised(bool on) { m_isRaised = on; }
    bool IsUnseen() const { return m_isUnseen; } // a face that looks away, and that the picture leaves out
    void SetUnseen(bool on) { m_isUnseen = on; }
    int GetId() const { return m_id; }
    void SetId(const int id) { m_id = id; }
    int GetPriority() const { return m_priority; } // smaller ones come first
    void SetPriority(const int priority) { m_priority = priority; }

private:
    bool Is2D() const;

    int m_depth = -1;
    Zel4x4Matrix m_matrix;
    Zel3x3Matrix m_2DMatrix;
    float m_dimension = 0, m_deep = 1, m_placeDeep = 1, m_solidEnd = 0;
    int m_zBuffer = 0;
    int m_sheet = 0, m_layer = 0;
    bool m_isCovering = false, m_isRaised = false, m_isUnseen = false;
    int m_id = 0;
    ZelMathPointf m_intersection;
    ZelMathDirectionf m_tangent, m_normal;
    int m_priority = 11;
};
