#include "kernel/supports/ZelSupport.h"
#include "plugins/opengl/ZelOpenGLCanvas.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLEffects.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <span>
#include <utility>

namespace {
using Triangle = std::array<std::array<float, 3>, 3>;

// Triangles in boxes within boxes, so that a fragment looks only at those near its ray. In texels of four numbers: a
// box's lowest corner and the place behind all that it holds, its highest corner and the number of its own triangles,
// then these or the two boxes in it.
class SectionTree {
public:
    explicit SectionTree(std::span<Triangle> triangles)
    {
        for (const Triangle& triangle : triangles)
            for (const auto& corner : triangle)
                for (const float x : corner) m_margin = std::max(m_margin, 1e-5f * std::abs(x));
        Add(triangles);
    }
    const std::vector<float>& GetTexels() const { return m_texels; }

private:
    void Add(std::span<Triangle> triangles)
    {
        constexpr size_t fewTriangles = 4;
        std::array<float, 3> low = triangles[0][0], high = low;
        for (const Triangle& triangle : triangles)
            for (const auto& corner : triangle)
                for (size_t i = 0; i < 3; ++i) {
                    low[i] = std::min(low[i], corner[i]);
                    high[i] = std::max(high[i], corner[i]);
                }

        const size_t place = m_texels.size();
        m_texels.resize(place + 8);
        const bool isLeaf = triangles.size() <= fewTriangles;
        if (isLeaf) {
            for (const Triangle& triangle : triangles)
                for (const auto& corner : triangle)
                    m_texels.insert(m_texels.end(), {corner[0], corner[1], corner[2], 0});
        } else {
            size_t longest = 0;
            for (size_t i = 1; i < 3; ++i)
                if (high[i] - low[i] > high[longest] - low[longest]) longest = i;
            const size_t half = triangles.size() / 2;
            const auto middle = [=](const Triangle& t) { return t[0][longest] + t[1][longest] + t[2][longest]; };
            std::nth_element(triangles.begin(), triangles.begin() + ptrdiff_t(half), triangles.end(),
                             [&](const Triangle& a, const Triangle& b) { return middle(a) < middle(b); });
            Add(triangles.first(half));
            Add(triangles.subspan(half));
        }

        float* const box = &m_texels[place];
        for (size_t i = 0; i < 3; ++i) {
            box[i] = low[i] - m_margin;
            box[4 + i] = high[i] + m_margin;
        }
        box[3] = float(m_texels.size() / 4);
        box[7] = isLeaf ? float(triangles.size()) : 0;
    }

    std::vector<float> m_texels;
    float m_margin = 0; // rays that graze a box meet it
};
}

// What a section filter leaves is bounded by closed surfaces. Drawing everything is better than nothing when they can't
// be computed.
void ZelOpenGLDrawRender::DrawClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    ZelDrawRender::DrawClippingSections(filter);
    float *positions = nullptr, *normals = nullptr;
    int *indices = nullptr, *trianglesPerZone = nullptr;
    int floatCount = 0, zoneCount = 0;
    if (GetClippingVolumeDomains(positions, normals, floatCount, indices, trianglesPerZone, zoneCount) < 0) return;
    const std::unique_ptr<float[]> ownedPositions(positions), ownedNormals(normals);
    const std::unique_ptr<int[]> ownedIndices(indices), ownedCounts(trianglesPerZone);

    size_t count = 0;
    for (int i = 0; i < zoneCount; ++i) count += size_t(trianglesPerZone[i]);
    std::vector<Triangle> triangles(std::max<size_t>(count, 1)); // nothing is left: no point lies in one without size
    const double* const m = m_drawing.GetMatrix().m;
    const bool isMirrored = m_drawing.GetMatrix().GetDeterminant() < 0; // triangles keep their sense
    for (size_t i = 0; i < 3 * count; ++i) {
        const float* const p = positions + indices[i];
        for (size_t r = 0; r < 3; ++r)
            triangles[i / 3][isMirrored ? 2 - i % 3 : i % 3][r] =
                float(m[r] * p[0] + m[4 + r] * p[1] + m[8 + r] * p[2] + m[12 + r]);
    }
    const SectionTree tree(triangles);
    const std::vector<float>& texels = tree.GetTexels();
    constexpr size_t most = 4; // each asks for two more walks through the list
    if (m_currentCuts) return m_drawing.SetSections(texels == *m_currentCuts ? texels : std::vector<float>());
    if (m_elementType == ZelVizElementTypes::ClosedFaces && m_cuts.size() < most &&
        std::find(m_cuts.begin(), m_cuts.end(), texels) == m_cuts.end())
        m_cuts.push_back(texels);
    m_drawing.SetSections(texels);
}

void ZelOpenGLDrawRender::EndDrawClippingSections(l_ZelVisClippingSectionsFilter* filter)
{
    m_drawing.SetSections({});
    ZelDrawRender::EndDrawClippingSections(filter);
}

// --- The surfaces of cuts ---

// A cut through a solid has a surface, which hides lines in the solid and shows even where its far side is cut away,
// too.
void ZelOpenGLDrawRender::DrawCuts(const list<ZelPooledDisplayList>& displayLists)
{
    const std::vector<std::vector<float>> all = std::exchange(m_cuts, {});
    const ZelRenderMode mode = GetRenderMode();
    const bool showsScene = mode == ZelRenderNormal || mode == ZelRenderReflection || mode == ZelRenderDepth ||
                            mode == ZelRenderBlendShadow;
    if (!showsScene || m_lightingDisabled || m_support->IsInterrupted()) return;

    const bool hidesOnly = std::exchange(m_hidesOnly, false);
    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_states.SetDepthFunc(GL_LESS);
    m_states.DepthMask(1);
    m_states.SetCullFace(0);
    glGetFloatv(GL_POLYGON_OFFSET_FACTOR, &m_drawing.ChangeFrame().viewport[3]);
    glGetFloatv(GL_VIEWPORT, m_drawing.ChangeFrame().view);
    for (const std::vector<float>& cuts : all) {
        m_currentCuts = &cuts;
        if (!ShowCuts(DrawCutsAside(displayLists))) break;
    }
    m_states.PopAttrib();
    m_currentCuts = nullptr;
    m_hidesOnly = hidesOnly;
    m_drawing.ChangeFrame().cuts = ZelOpenGLFrame::WithoutCuts;
}

// Two walks find the surfaces: how many solids each cut lies in, then what these look like there.
ZelOpenGLPicture& ZelOpenGLDrawRender::DrawCutsAside(const list<ZelPooledDisplayList>& displayLists)
{
    ZelOpenGLCanvas& canvas = m_context.GetCanvas();
    ZelOpenGLPicture &picture = canvas.GetPicture(), &solids = canvas.GetCutPicture(true),
                     &surfaces = canvas.GetCutPicture(false);
    const auto walk = [&](ZelOpenGLPicture& target, ZelOpenGLFrame::Cuts content) {
        const bool counts = content == ZelOpenGLFrame::OnlySolids;
        target.Clear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT, {0, 0, 0, counts ? 0.f : 1.f});
        canvas.Use(target);
        m_states.SetDepthTest(!counts);
        m_states.SetBlend(counts);
        m_states.BlendFunc(GL_ONE, GL_ONE);
        m_drawing.ChangeFrame().cuts = content;
        DrawDLL(displayLists, ZelVizElementTypes::ClosedFaces);
    };

    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    m_states.SetStencilTest(0);
    m_states.SetLighting(1);
    m_states.ColorMask(1, 1, 1, 1);
    glEnable(GL_DEPTH_CLAMP); // solids count as a whole
    walk(solids, ZelOpenGLFrame::OnlySolids);
    glActiveTexture(GL_TEXTURE0 + ZelOpenGLPrograms::MirrorUnit);
    glBindTexture(GL_TEXTURE_RECTANGLE, solids.GetColor());
    glActiveTexture(GL_TEXTURE0);
    walk(surfaces, ZelOpenGLFrame::OnlyCuts);
    glDisable(GL_DEPTH_CLAMP);
    m_states.PopAttrib();
    canvas.Use(picture);
    return surfaces;
}

// False when GL refuses the program.
bool ZelOpenGLDrawRender::ShowCuts(const ZelOpenGLPicture& surfaces)
{
    static constexpr char onPicture[] = R"(
uniform sampler2DRect cuts;
uniform vec4 shadow; // its colour, where nothing else is shown
void main()
{
    vec4 cut = texture(cuts, gl_FragCoord.xy);
    if (cut.a >= 1.0) discard;
    gl_FragDepth = cut.a;
    result = shadow.a > 0.0 ? vec4(shadow.rgb, cut.r) : vec4(cut.rgb, 1.0);
}
)";
    ZelOpenGLEffects& effects = m_drawing.GetEffects();
    if (!effects.UseSource(onPicture)) return false;
    const float* const shadow = m_drawing.GetFrame().shadowColor;
    effects.Set("shadow", {shadow[0], shadow[1], shadow[2], shadow[3]});
    effects.SetTexture("cuts", GL_TEXTURE_RECTANGLE, surfaces.GetColor());
    CoverWindow();
    return true;
}
