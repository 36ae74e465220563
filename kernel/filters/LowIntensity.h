#pragma once

class ZelGraphicMaterial;
class ZelRender;

namespace zel {
// How filters let reps stand back: they are drawn in a weak colour, which their materials would hide.
class LowIntensity {
public:
    static void Inherit(ZelRender& render, unsigned int brackets); // of attributes, in that colour
    void HideMaterials(ZelRender& render);
    void ShowMaterials(ZelRender& render);

private:
    ZelGraphicMaterial* m_material = nullptr; // not owned
    unsigned int m_viewMode = 0;
};
}
