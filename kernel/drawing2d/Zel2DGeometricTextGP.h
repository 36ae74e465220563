#pragma once

#include "kernel/drawing2d/Zel2DTextGP.h"
#include "kernel/fonts/ZelGeomText.h"

#include <memory>

// A text whose height is a length of the model, so that it zooms with the view. Texts in outline fonts have a copy in
// strokes of the same length, which is drawn while they are small. Texts of files whose font is missing show the
// default one, and keep their own in files until they are laid out again.
class Zel2DGeometricTextGP : public Zel2DTextGP {
    ZEL_CLASS(Zel2DGeometricTextGP, Zel2DTextGP)
    Zel2DGeometricTextGP();
    // Zel2DGeomTextAttributeSet says what the numbers mean. New texts have the font version of
    // ZelFont::sGetVisuFontCurrentVersion; with 0 the default font takes the place of TrueType fonts.
    Zel2DGeometricTextGP(const float* position, const ZelUnicodeString& text, const float height,
                         const int horizontalAnchor, const int verticalAnchor, const int pitchMode, const ZelFont* font,
                         const int path, const float orientation, const float spacing, const float widthRatio,
                         const float slant, const int kerning, const unsigned int fontVersion);
    Zel2DGeometricTextGP(const ZelUnicodeString& text, const Zel2DGeomTextAttributeSet attributes, const ZelFont* font);
    void InitWithAttributeSet(const Zel2DGeomTextAttributeSet attributes); // lays the text out

    // The characters are UTF-16, the text's own. Nothing is answered when a pointer is null, or without a stroke copy.
    // The attributes are those of the layout: outlines of italic fonts lean by themselves, so their slant is 0 whatever
    // was asked for, and FontSpacing has become that of the font. Those of an empty text are the defaults, also in
    // files: where users go on typing, a blank keeps its place and size.
    virtual void Get(int* length, char** characters, ZelFont** font, Zel2DGeomTextAttributeSet* attributes,
                     Zel2DGeomTextBoundingBox* box);
    virtual void GetStroke(int* length, char** characters, ZelFont** font, Zel2DGeomTextAttributeSet* attributes,
                           Zel2DGeomTextBoundingBox* box);
    // Four corners, x and y each: of the text, or of the font's lines around it.
    virtual void GetBoundingBox(float* corners);
    virtual void GetFontBoundingBox(float* corners);
    static void sComputeBoundingBox(Zel2DGeomTextAttributeSet& attributes, Zel2DGeomTextBoundingBox& box,
                                    float* corners);
    // Over the base line: the descent, the middle, the height and the ascent of the line; and its whole height.
    void GetApplicativeUpValues(float* values);

    // Characters are picked in a rectangle along the text, from a to b, and from c to d above its anchor.
    void SetApplicativePickingRectangle(float a, float b, float c, float d);
    void ResetApplicativePickingRectangle() { m_picking.reset(); }
    struct PickingRectangle {
        float values[6];             // start, end, distances to the side
        int first = 0, last = 0;     // characters
        std::vector<float> lines[2]; // along them
    };
    const PickingRectangle* GetApplicativePickingRectangle() const { return m_picking.get(); } // null: not set

    void SetTextBackground(float* points, int count, int* rgb); // files don't have it
    void UnsetTextBackground() { m_background.reset(); }
    bool HasBackground() const { return m_background != nullptr; }

    void Draw(ZelRender& render) override;
    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    struct Layout {
        Zel2DGeomTextAttributeSet attributes;
        Zel2DGeomTextBoundingBox box;
    };
    struct Background {
        std::vector<float> points;
        int rgb[3];
    };
    struct Original {
        StoredFont font;
        Layout layout;
        Zel2DGeomTextAttributeSet stroke;
    };
    void MakeStrokeCopy();
    void DrawBackground(ZelRender& render);
    float GetMillimetersHigh(ZelRender& render, ZelViewpoint& viewpoint) const; // on the screen
    bool IsTiny(ZelRender& render, ZelViewpoint& viewpoint) const;
    bool IsDrawnInStrokes(ZelRender& render, ZelViewpoint& viewpoint) const;

    Layout m_layout;
    std::unique_ptr<Layout> m_stroke;  // of outline fonts
    bool m_isLegibleInStrokes = false; // the stroke font has all characters
    // What was read of a text whose font is missing here, and is written again for those who have it.
    std::unique_ptr<Original> m_original;
    std::unique_ptr<PickingRectangle> m_picking;
    std::unique_ptr<Background> m_background;
};
