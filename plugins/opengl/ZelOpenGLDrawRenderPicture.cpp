// What happens to the picture as a whole: samples, sprites, and the depths that culling asks for.
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "plugins/opengl/OpenGLCanvas.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"

#include <algorithm>
#include <utility>

void ZelOpenGLDrawRender::Draw(list<ZelViewpoint>& viewpoints, int mode, float value)
{
    m_drawsScene = true;
    m_firstMainViewpoint = nullptr;
    for (int i = 0; i < viewpoints.Count() && !m_firstMainViewpoint; ++i)
        if (viewpoints[i] && viewpoints[i]->Is3D() && static_cast<Zel3DViewpoint*>(viewpoints[i])->IsMainViewpoint())
            m_firstMainViewpoint = viewpoints[i];
    FindLayers(m_support->IsDrawingRepPath() ? m_support->GetViewpoints() : viewpoints);
    if (GetRenderMode() == ZelRenderMirrorMarks) MakeTransparent();
    ZelDrawRender::Draw(viewpoints, mode, value);
    if (std::exchange(m_keepsPicture, false)) m_support->ReadSprites(0); // of the right eye, which has no samples
    m_drawsScene = false;
    m_firstMainViewpoint = nullptr;
}

void ZelOpenGLDrawRender::DrawFurtive(list<ZelViewpoint>& viewpoints, int mode, float value)
{
    if (m_support->IsDrawingRepPath()) FindLayers(m_support->GetViewpoints()); // there may have been no scene to draw
    ZelDrawRender::DrawFurtive(viewpoints, mode, value);
}

void ZelOpenGLDrawRender::EndJitteringDraw(unsigned int sample)
{
    const int count = GetNbJitteringSamples();
    m_context.GetCanvas().AddSample(int(sample), count);
    if (int(sample) == count - 1 && std::exchange(m_keepsPicture, false)) m_support->ReadSprites(0);
}

// --- Sprites: the picture up to the first main viewpoint is kept in one frame and put back in those after it ---

bool ZelOpenGLDrawRender::HasSprites(const ZelViewpoint& viewpoint) const
{
    return AreSpritesActivated() && &viewpoint == m_firstMainViewpoint && GetContent().isPicture;
}

void ZelOpenGLDrawRender::RestoreSprites(const ZelViewpoint& viewpoint)
{
    // Without a picture, as after EmptySprites, the frame draws everything.
    m_showsKeptPicture =
        HasSprites(viewpoint) && !m_support->GetUpdateSpritesMapsFlag() && m_context.GetCanvas().HasSprites();
    if (m_showsKeptPicture) m_context.GetCanvas().RestoreSprites();
}

// Once all samples have come together
void ZelOpenGLDrawRender::KeepSprites(const ZelViewpoint& viewpoint)
{
    m_keepsPicture |= HasSprites(viewpoint) && m_support->GetUpdateSpritesMapsFlag();
}

// --- Occlusion: what the occluders hide in the next walk ---

void ZelOpenGLDrawRender::EndDrawDL(ZelVizElementType type)
{
    if (type != ZelVizElementTypes::OccluderOpenFaces || m_support->GetOcclusionMode() == 0) return;
    m_context.GetCanvas().ReadFarthestDepths(ZelSupport::GetOcclusionMapSize(0), m_support->GetOcclusionMap(0));
    for (int level = 1; level < ZelSupport::OcclusionLevelCount; ++level) {
        const int size = ZelSupport::GetOcclusionMapSize(level);
        const float* const finer = m_support->GetOcclusionMap(level - 1);
        float* const depths = m_support->GetOcclusionMap(level);
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) {
                const float* const four = finer + 2 * row * 2 * size + 2 * column;
                depths[row * size + column] = std::max({four[0], four[1], four[2 * size], four[2 * size + 1]});
            }
    }
}
