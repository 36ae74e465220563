#include "kernel/reps/Zel3DBoundingBoxRep.h"

#include "kernel/core/ZelSymbolType.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/Zel3DPolylineGP.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/ZelRepPath.h"

#include <cmath>

Zel3DBoundingBoxRep::Zel3DBoundingBoxRep(Zel3DRep* rep, ZelRepPath* path) : m_enclosed(rep)
{
    if (!rep || !Enclose(rep->GetBoundingElement()) || !path) return;
    path->InitToLeafRep();
    if (!path->NextFatherRep()) return;
    Zel4x4Matrix placement;
    while (ZelRep* father = path->NextFatherRep()) {
        const auto* bag = father->IsAKindOf(Zel3DBagRep::MetaObject()) ? static_cast<Zel3DBagRep*>(father) : nullptr;
        if (bag && bag->GetMatrix()) placement *= *bag->GetMatrix();
    }
    SetMatrix(placement);
}

Zel3DBoundingBoxRep::Zel3DBoundingBoxRep(const Zel3DBoundingSphere* sphere) : m_enclosed(this)
{
    if (sphere) Enclose(*sphere);
}

// Destroy has ended the box already, as any child.
Zel3DBoundingBoxRep::~Zel3DBoundingBoxRep()
{
    if (ZelRep* box = m_box.GiveRep()) box->Destroy();
}

Zel3DRep* Zel3DBoundingBoxRep::GetEnclosedRep() const { return static_cast<Zel3DRep*>(m_enclosed.GiveRep()); }

bool Zel3DBoundingBoxRep::Enclose(const Zel3DBoundingSphere& sphere)
{
    if (!sphere.IsFinite()) {
        SetBoundingElement(sphere);
        return false;
    }
    const float side = 2 * sphere.radius;
    CreateBox(sphere.center, side, side, side);
    return true;
}

void Zel3DBoundingBoxRep::CreateBox(const ZelMathPointf& center, float dx, float dy, float dz)
{
    const ZelMathVectorf half(dx * 0.5f, dy * 0.5f, dz * 0.5f);
    const auto corner = [&](int i, float top) { // counter-clockwise, seen from above
        const float x = i % 4 == 1 || i % 4 == 2 ? 1.0f : -1.0f, y = i % 4 >= 2 ? 1.0f : -1.0f;
        return center + ZelMathVectorf(x * half.x, y * half.y, top * half.z);
    };

    ZelGraphicAttributeSet look;
    look.SetThickness(3);
    look.SetPickMode(1);
    auto* box = new Zel3DCustomRep;
    look.SetColor(20);
    for (const float top : {-1.0f, 1.0f})
        for (int i = 0; i < 4; ++i) box->AddGP(new Zel3DMarkerGP(corner(i, top).Data(), 1, FULLSQUARE, 1), look);
    look.SetColor(100);
    const auto addLine = [&](const std::vector<ZelMathPointf>& points) {
        box->AddGP(new Zel3DPolylineGP(points[0].Data(), int(points.size()), 1), look);
    };
    const auto addSquare = [&](float top) {
        addLine({corner(0, top), corner(1, top), corner(2, top), corner(3, top), corner(4, top)});
    };
    addSquare(-1);
    for (int i = 0; i < 4; ++i) addLine({corner(i, -1), corner(i, 1)});
    addSquare(1);

    box->SetBoundingElement(Zel3DBoundingSphere(center, half.Norm(), 0));
    box->SetPickMode(1);
    AddChild(*box);
    SetPickMode(1);
    m_box = box;
}
