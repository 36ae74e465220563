// Backgrounds and ground of the infinite environment.
#include "kernel/effects/l_Zel3DMirroring.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/settings/ZelLinetypes.h"
#include "plugins/opengl/OpenGLCanvas.h"
#include "plugins/opengl/OpenGLEffects.h"
#include "plugins/opengl/OpenGLLineCutter.h"
#include "plugins/opengl/OpenGLShaders.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>
#include <cmath>

using namespace zel;

namespace {
constexpr char plain[] = "void main() { result = color; }";
constexpr char textured[] = "uniform sampler2D image; void main() { result = color * texture(image, coordinates); }";
constexpr char planar[] = R"(
uniform sampler2D image;
uniform vec4 s, t;
void main() { result = color * texture(image, vec2(dot(s, vec4(place, 1.0)), dot(t, vec4(place, 1.0)))); }
)";
constexpr char mirror[] = R"(
uniform sampler2DRect reflection;
uniform float strength;
void main() { result = vec4(texture(reflection, gl_FragCoord.xy).rgb, strength * color.a); }
)";
}

// --- Backgrounds ---

// They turn with the eye and never come nearer. In a parallel view, which sees only one point of them, they are seen as
// if it had an eye, as far away as the ground reaches: then the ground ends below the horizon.
void ZelOpenGLDrawRender::DrawInfiniteBackgrounds(const list<ZelVisInfiniteBackground>& backgrounds)
{
    if (m_lightingDisabled || m_showsKeptPicture) return; // colours come out as they are; or all is there
    m_drawing.Flush();
    OpenGLMatrix projection = OpenGLMatrix::From(m_drawing.GetFrame().projection);
    if (projection.m[11] == 0) {
        double depth = 2; // of the eye behind the picture, in half heights
        for (const auto* const plane : {GetInfiniteEnvironment()->GetPlane(), GetInfiniteEnvironment()->GetGridPlane()})
            if (plane) depth = std::max(depth, projection.m[5] * double(plane->_size));
        projection = {};
        projection.m[0] = depth * double(m_drawing.GetFrame().viewport[1]) / double(m_drawing.GetFrame().viewport[0]);
        projection.m[5] = depth;
        projection.m[11] = -1;
        projection.m[15] = 0;
    }
    for (const int i : {2, 6, 10, 14}) projection.m[i] = 0; // neither too near nor too far
    OpenGLMatrix turn = m_view;
    std::fill_n(turn.m + 12, 3, 0);
    float toClip[16];
    (projection * turn).CopyTo(toClip);

    PushFlatDrawing(GL_ONE_MINUS_SRC_ALPHA);
    for (int i = 0; i < backgrounds.Count(); ++i) {
        const ZelVisInfiniteBackground* const drawn =
            DrawsGlow() ? backgrounds[i]->GetGlowBackground() : backgrounds[i];
        if (drawn) DrawBackground(*drawn, toClip);
    }
    m_states.PopAttrib();
}

void ZelOpenGLDrawRender::DrawBackground(const ZelVisInfiniteBackground& background, const float* toClip)
{
    OpenGLEffects& effects = m_drawing.GetEffects();
    const ZelGraphicMaterial* const material = background._materials[0].Get();
    OpenGLEffects::Shape shape{GL_TRIANGLE_STRIP,    background._count,  background._indices,
                               background._vertices, background._colors, background._textureCoords};
    switch (background._kind) {
    case ZelVisInfiniteBackground::CubeMap:
        if (!shape.coordinates) return; // no picture was found
        shape.count = 4;
        for (const auto& face : background._materials) {
            if (face && effects.UseSource(textured) && BindEffectTexture("image", *face)) effects.Draw(shape, toClip);
            shape.places += 12;
            shape.coordinates += 8;
        }
        return;
    case ZelVisInfiniteBackground::Shader:
        if (!material || !material->GetShaderEffect() || !effects.Use(*material->GetShaderEffect())) return;
        background.GiveParameters(
            [&](const char* name, std::initializer_list<float> values) { effects.Set(name, values); });
        effects.Set("grain", {DrawsGlow() ? 1.f : 0.f});
        return effects.Draw(shape, toClip);
    case ZelVisInfiniteBackground::Colored:
        if (effects.UseSource(plain)) effects.Draw(shape, toClip);
        return;
    case ZelVisInfiniteBackground::OneColor: {
        if (!material || !effects.UseSource(plain)) return;
        float color[4], colors[8 * 4];
        material->GetColor(ZelColorDiffuse, color[0], color[1], color[2]);
        color[3] = 1 - material->GetCoefficient(ZelCoefficientTransparency);
        for (int i = 0; i < 8; ++i) std::copy_n(color, 4, colors + 4 * i);
        shape.colors = colors;
        return effects.Draw(shape, toClip);
    }
    case ZelVisInfiniteBackground::Picture: {
        static constexpr float window[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
        if (material && effects.UseSource(textured) && BindEffectTexture("image", *material))
            effects.Draw(shape, window);
        return;
    }
    default: return;
    }
}

bool ZelOpenGLDrawRender::BindEffectTexture(const char* parameter, const ZelGraphicMaterial& material)
{
    ZelTexturePixelImage* const image = material.GetTextureImage();
    const GLuint texture = image ? FindTexture(*image) : 0;
    if (!texture) return false;
    ZelTextureFilter nearFilter, farFilter;
    material.GetTextureFilter(nearFilter, farFilter);
    const uint8_t sampler = OpenGLTextureUse::GetSampler(
        nearFilter, farFilter, material.GetTextureWrapping(ZelTextureS), material.GetTextureWrapping(ZelTextureT));
    m_drawing.GetEffects().SetTexture(parameter, GL_TEXTURE_2D, texture, m_drawing.GetSampler(sampler));
    return true;
}

// --- The ground ---

// Within a mirror the ground reflects the sky alone: it lets the sky through, which goes on below the horizon.
float ZelOpenGLDrawRender::GetOpacity(const ZelVisInfinitePlane& ground) const
{
    return DrawsReflection() ? 1 - std::min(ground._mirrorCoef, 0.99f) : 1;
}

// Those that lie in the plane of a grid. Its lines run up to half a pixel beside the middle of their pixels.
static void BringBeforeFaces(float (&toClip)[16], const float* pixels)
{
    const auto getDeterminant = [&](int a, int b, int c) { // of three rows, without the way out of the plane
        const float *const u = toClip, *const v = toClip + 4, *const origin = toClip + 12;
        return double(u[a]) * (double(v[b]) * origin[c] - double(v[c]) * origin[b]) -
               double(v[a]) * (double(u[b]) * origin[c] - double(u[c]) * origin[b]) +
               double(origin[a]) * (double(u[b]) * v[c] - double(u[c]) * v[b]);
    };
    const double seen = std::abs(getDeterminant(0, 1, 3));
    if (seen == 0) return;
    const double change =
        std::max(std::abs(getDeterminant(2, 1, 3)) / pixels[0], std::abs(getDeterminant(0, 2, 3)) / pixels[1]) * 2 /
        seen; // to the next pixel
    for (int i = 2; i < 16; i += 4) toClip[i] += float(0.6 * change * toClip[i + 1]);
}

void ZelOpenGLDrawRender::DrawInfinitePlane(ZelVisInfinitePlane& plane, float ratio)
{
    if (m_lightingDisabled || m_showsKeptPicture) return;
    m_drawing.Flush();
    plane.InitDraw(*this);
    plane.UpdatePlaneAlpha(std::abs(ratio) * GetOpacity(plane));
    plane.UpdateGridAlpha(std::abs(ratio));
    const OpenGLMatrix toScene = OpenGLMatrix::From(plane._matrix.Data());
    float toClip[16];
    (OpenGLMatrix::From(m_drawing.GetFrame().projection) * m_view * toScene).CopyTo(toClip);

    m_states.SetDepthFunc(GL_LEQUAL);
    m_states.DepthMask(0);
    m_states.ColorMask(1, 1, 1, 0);
    m_states.SetCullFace(0);
    m_states.SetBlend(1);
    m_states.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glEnable(GL_DEPTH_CLAMP); // it may reach beyond the depths of the scene
    if (DrawsOneShadow()) {
        DrawShadowOnGround(plane, m_view * toScene, toClip);
    } else {
        if (!plane._groundVertices.empty()) DrawGround(plane, toScene, toClip);
        float onFaces[16];
        std::copy_n(toClip, 16, onFaces);
        BringBeforeFaces(onFaces, m_drawing.GetFrame().viewport);
        DrawGrids(plane, onFaces);
        if (plane._inDepthBuffer) WriteGroundDepths(plane, toClip); // now that the grid, which is as deep, is there
    }
    glDisable(GL_DEPTH_CLAMP);
}

void ZelOpenGLDrawRender::DrawDisc(const ZelVisInfinitePlane& plane, const float* toClip)
{
    if (plane._groundVertices.empty()) return;
    constexpr unsigned int inner = ZelVisInfinitePlane::GroundSegments;
    const unsigned int* const indices = plane._groundIndices.data();
    const auto count = unsigned(plane._groundIndices.size());
    OpenGLEffects::Shape shape{GL_TRIANGLE_STRIP, inner, indices, plane._groundVertices.data(),
                               plane._groundColors.data()};
    m_drawing.GetEffects().Draw(shape, toClip);
    shape.count = count - inner;
    shape.indices = indices + inner;
    m_drawing.GetEffects().Draw(shape, toClip);
}

// In layers: what it is made of, what it reflects, and the shadows.
void ZelOpenGLDrawRender::DrawGround(ZelVisInfinitePlane& plane, const OpenGLMatrix& toScene, const float* toClip)
{
    OpenGLEffects& effects = m_drawing.GetEffects();
    const auto drawDisc = [&] { DrawDisc(plane, toClip); };

    GLuint reflection = 0;
    l_Zel3DMirroring* const mirroring = GetMirroring();
    if (plane._mirrorCoef > 0 && mirroring && mirroring->GetVisuTexture() && GetContent().reflections)
        reflection = GLuint(mirroring->GetVisuTexture()->Bind(&m_context));

    const ZelGraphicMaterial* const material = plane.GetPlaneMaterial();
    const ZelShaderEffect* const effect = material ? material->GetShaderEffect() : nullptr;
    if (effect && effects.Use(*effect)) {
        plane.GetMaterial()->GiveParameters(
            [&](const char* name, std::initializer_list<float> values) { effects.Set(name, values); });
        plane.GetMaterial()->GiveTextures([&](const char* name, ZelTexturePixelImage& image) {
            const uint8_t repeated = OpenGLTextureUse::GetSampler(ZelTextureLinear, ZelTextureLinearMipmapLinear,
                                                                  ZelTextureRepeat, ZelTextureRepeat);
            if (const GLuint texture = FindTexture(image))
                effects.SetTexture(name, GL_TEXTURE_2D, texture, m_drawing.GetSampler(repeated));
        });
        if (reflection)
            effects.SetTexture("reflection", GL_TEXTURE_RECTANGLE, reflection);
        else
            effects.Set("mirrorRatios", {0, 0});
        drawDisc();
        reflection = 0;
    } else if (material && !effect && effects.UseSource(planar) && BindEffectTexture("image", *material)) {
        float s[4], t[4];
        material->GetPlanar(ZelTextureS, s[0], s[1], s[2], s[3]);
        material->GetPlanar(ZelTextureT, t[0], t[1], t[2], t[3]);
        effects.Set("s", {s[0], s[1], s[2], s[3]});
        effects.Set("t", {t[0], t[1], t[2], t[3]});
        drawDisc();
    } else if (effects.UseSource(plain)) {
        drawDisc();
    }

    if (reflection && effects.UseSource(mirror)) {
        effects.SetTexture("reflection", GL_TEXTURE_RECTANGLE, reflection);
        effects.Set("strength", {plane._mirrorCoef});
        drawDisc();
    }
    for (const auto& cast : plane._shadows) {
        if (!cast->_inUse || !cast->_material || !effects.UseSource(OpenGLShaders::ShadowPicture)) continue;
        if (!BindEffectTexture("image", *cast->_material)) continue;
        float toImage[16];
        (OpenGLMatrix::From(cast->_matrix.Data()) * toScene).CopyTo(toImage);
        effects.SetMatrix("toImage", toImage);
        effects.Set("strength", {ZelVisColorf(cast->_color).alpha});
        drawDisc();
    }
}

// What stands in for the scene hides lines and glass behind it, as far as it can't be seen through.
void ZelOpenGLDrawRender::WriteGroundDepths(const ZelVisInfinitePlane& plane, const float* toClip)
{
    if (!m_drawing.GetEffects().UseSource(plain)) return;
    m_states.ColorMask(0, 0, 0, 0);
    m_states.DepthMask(1);
    const unsigned offset = m_states.GetCurrent(ZelStatePolygonOffsetFill);
    m_states.SetPolygonOffsetFill(1); // what is drawn on it wins
    glEnable(GL_ALPHA_TEST);
    glAlphaFunc(GL_GREATER, 0.5f * GetOpacity(plane));
    DrawDisc(plane, toClip);
    if (m_surfaces) { // edges will be compared with them, too
        m_context.GetCanvas().GetDepthCopy().Bind();
        DrawDisc(plane, toClip);
        m_context.GetCanvas().GetPicture().Bind();
    }
    glDisable(GL_ALPHA_TEST);
    m_states.SetPolygonOffsetFill(offset);
    m_states.DepthMask(0);
    m_states.ColorMask(1, 1, 1, 0);
}

// The pattern goes on along a line wherever the window begins.
void ZelOpenGLDrawRender::DrawDashes(const OpenGLEffects::Shape& lines, const float* toClip, int width, int period)
{
    OpenGLMatrix seen = OpenGLMatrix::From(toClip);
    for (const int z : {2, 6, 10, 14}) seen.m[z] = 0; // at any depth
    OpenGLLineCutter cutter(seen, m_drawing.GetFrame().viewport, width, period);
    std::vector<float> places, colors, coordinates;
    for (unsigned i = 1; i < lines.count; i += 2) {
        const unsigned from = lines.indices[i - 1], to = lines.indices[i];
        OpenGLLineCutter::End ends[2];
        if (!cutter.Cut(lines.places + 3 * from, lines.places + 3 * to, ends)) continue;
        for (const auto& [place, along] : ends) {
            const auto add = [&, t = float(place)](std::vector<float>& values, const float* given, unsigned size) {
                for (unsigned k = 0; k < size; ++k)
                    values.push_back(given[size * from + k] * (1 - t) + given[size * to + k] * t);
            };
            add(places, lines.places, 3);
            add(colors, lines.colors, 4);
            const float* const point = &places[places.size() - 3];
            const double w = seen.m[3] * point[0] + seen.m[7] * point[1] + seen.m[11] * point[2] + seen.m[15];
            coordinates.insert(coordinates.end(), {float(along * w), float(w)});
        }
    }
    m_drawing.GetEffects().Draw(
        {GL_LINES, unsigned(places.size() / 3), nullptr, places.data(), colors.data(), coordinates.data()}, toClip);
}

void ZelOpenGLDrawRender::DrawGrids(const ZelVisInfinitePlane& plane, const float* toClip)
{
    OpenGLEffects& effects = m_drawing.GetEffects();
    std::vector<unsigned int> indices; // each line goes from one end to its middle, and on to the other end
    for (const auto* const grid : {&plane._subGrid, &plane._mainGrid}) {
        if (grid->_weights.empty() || !effects.UseSource(plain)) continue;
        indices.clear();
        for (unsigned int i = 0; i < 3 * grid->_weights.size(); i += 3)
            indices.insert(indices.end(), {i, i + 1, i + 1, i + 2});
        unsigned short pattern = 0xFFFF, ratio = 1, kind = 1;
        ZelGetLinetype(int(grid->_lineType), &pattern, &ratio, &kind);
        const int width = int(float(ZelGetPixelThickness(int(grid->_width), 1)) * m_pixelScale + 0.5f);
        glLineWidth(float(width));
        const OpenGLEffects::Shape lines{GL_LINES, unsigned(indices.size()), indices.data(), grid->_vertices.data(),
                                         grid->_colors.data()};
        if (kind == 1 && pattern != 0xFFFF && effects.UseSource(OpenGLShaders::Dashes)) {
            effects.Set("pattern", {float(pattern), float(ratio)});
            DrawDashes(lines, toClip, width, 16 * ratio);
        } else {
            effects.Draw(lines, toClip);
        }
    }
}
