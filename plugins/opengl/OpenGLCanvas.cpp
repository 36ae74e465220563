#include "plugins/opengl/OpenGLCanvas.h"

#include "kernel/core/ZelVisColor.h"
#include "kernel/images/ZelPixelImage.h"
#include "platform/framework/ZelRef.h"
#include "plugins/opengl/OpenGLRefusal.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>
#include <vector>

#include <epoxy/gl.h>

using namespace zel;

// --- What is drawn into ---

void OpenGLCanvas::Use(OpenGLPicture& picture)
{
    m_target = &picture;
    picture.Bind();
}

void OpenGLCanvas::Replace(std::unique_ptr<OpenGLPicture>& picture, int width, int height,
                           OpenGLPicture::Precision precision)
{
    if (picture && picture->GetWidth() == width && picture->GetHeight() == height) return;
    if (m_target == picture.get()) m_target = nullptr;
    picture.reset(); // first, since both together may be too much
    picture = std::make_unique<OpenGLPicture>(m_context, width, height, precision);
}

OpenGLPicture& OpenGLCanvas::GetCutPicture(CutPicture which)
{
    auto& picture = m_cuts[which];
    int width = m_target->GetWidth(), height = m_target->GetHeight();
    if (picture) { // the window and the maps of shadows take turns
        width = std::max(width, picture->GetWidth());
        height = std::max(height, picture->GetHeight());
    }
    Replace(picture, width, height, OpenGLPicture::Floats);
    m_target->Bind();
    return *picture;
}

unsigned int OpenGLCanvas::CopyDepths()
{
    Replace(m_depthCopy, m_target->GetWidth(), m_target->GetHeight(), OpenGLPicture::DepthsAlone);
    m_depthCopy->CopyDepthsFrom(*m_target);
    m_target->Bind();
    return m_depthCopy->GetDepths();
}

OpenGLPicture& OpenGLCanvas::CopyCopiedDepths(const OpenGLPicture::Part& part)
{
    Replace(m_nextDepthCopy, m_depthCopy->GetWidth(), m_depthCopy->GetHeight(), OpenGLPicture::DepthsAlone);
    m_nextDepthCopy->CopyDepthsFrom(*m_depthCopy, *m_target, part);
    return *m_nextDepthCopy;
}

void OpenGLCanvas::Prepare(int width, int height)
{
    const bool usesMain = !m_target || m_target == m_main.get();
    if (!m_main || m_width != width || m_height != height) {
        Replace(m_main, m_width = width, m_height = height);
        m_hasContent = m_hasSaved = m_hasSprites = false;
        m_hasNewSize = true;
    }
    Use(usesMain ? *m_main : *m_target);
}

void OpenGLCanvas::Show(bool toBothEyes)
{
    toBothEyes &= m_rightEye != nullptr;
    m_main->Show(toBothEyes ? GL_BACK_LEFT : GL_BACK);
    if (toBothEyes) m_rightEye->Show(GL_BACK_RIGHT);
    m_target->Bind();
}

void OpenGLCanvas::UseMain() { Use(*m_main); }

void OpenGLCanvas::UseRightEye()
{
    Replace(m_rightEye, m_main->GetWidth(), m_main->GetHeight());
    Use(*m_rightEye);
}

void OpenGLCanvas::UsePixelBuffer(int width, int height)
{
    m_target = m_main.get();
    Replace(m_pixelBuffer, width, height);
    Use(*m_pixelBuffer);
}

void OpenGLCanvas::Clear(unsigned int mask, const float (&color)[4], int stencil)
{
    m_target->Clear(mask, color, stencil);
    if (m_target == m_main.get()) m_hasContent = true;
}

// The fixed pipeline is enough here. Its matrices stay what they are in the beginning, as nothing else uses them.
void OpenGLCanvas::DrawTexture(unsigned int texture, float x, float y, float width, float height, float strength)
{
    m_context.FlushDrawing();
    glUseProgram(0);
    glActiveTexture(GL_TEXTURE0);
    const bool rectangle = IsRefusedByGL([=] { glBindTexture(GL_TEXTURE_2D, texture); }); // it is of one kind for ever
    const GLenum kind = rectangle ? GL_TEXTURE_RECTANGLE : GL_TEXTURE_2D;
    GLint right = 1, top = 1;
    if (rectangle) {
        glBindTexture(kind, texture);
        glGetTexLevelParameteriv(kind, 0, GL_TEXTURE_WIDTH, &right);
        glGetTexLevelParameteriv(kind, 0, GL_TEXTURE_HEIGHT, &top);
    }

    glPushAttrib(GL_ENABLE_BIT | GL_VIEWPORT_BIT | GL_TEXTURE_BIT);
    glViewport(0, 0, m_target->GetWidth(), m_target->GetHeight());
    for (const GLenum off : {GL_DEPTH_TEST, GL_CULL_FACE, GL_SCISSOR_TEST, GL_STENCIL_TEST}) glDisable(off);
    glEnable(kind);
    GLint depthBits = 0;
    glGetTexLevelParameteriv(kind, 0, GL_TEXTURE_DEPTH_SIZE, &depthBits);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, depthBits ? GL_COMBINE : GL_MODULATE);
    if (depthBits) glTexEnvi(GL_TEXTURE_ENV, GL_OPERAND0_RGB, GL_ONE_MINUS_SRC_COLOR); // what is far shows white
    glColor4f(strength, strength, strength, strength);
    glBegin(GL_TRIANGLE_STRIP);
    for (const int corner : {0, 1, 2, 3}) {
        const int u = corner & 1, v = corner >> 1;
        glTexCoord2f(GLfloat(u * right), GLfloat(v * top));
        glVertex2f(2 * (x + GLfloat(u) * width) / GLfloat(m_target->GetWidth()) - 1,
                   2 * (y + GLfloat(v) * height) / GLfloat(m_target->GetHeight()) - 1);
    }
    glEnd();
    glPopAttrib();
}

void OpenGLCanvas::DrawTexture(unsigned int texture, float x, float y, float width, float height)
{
    DrawTexture(texture, x, y, width, height, 1);
}

void OpenGLCanvas::AddSample(int sample, int count)
{
    if (count < 2) return;
    OpenGLPicture& picture = *m_target;
    const int width = picture.GetWidth(), height = picture.GetHeight();
    Replace(m_samples, width, height, OpenGLPicture::Floats);
    if (sample == 0) m_samples->Clear(GL_COLOR_BUFFER_BIT, {0, 0, 0, 0});

    // Sums need floats: rounded to bytes, equal samples wouldn't give their own colour back.
    m_context.GetStates().SuspendMasks();
    glPushAttrib(GL_COLOR_BUFFER_BIT);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE);
    Use(*m_samples);
    DrawTexture(picture.GetColor(), 0, 0, float(width), float(height), 1 / float(count));
    Use(picture);
    if (sample == count - 1) {
        glDisable(GL_BLEND);
        DrawTexture(m_samples->GetColor(), 0, 0, float(width), float(height));
    }
    glPopAttrib();
    m_context.GetStates().RestoreMasks();
}

// --- Copies ---

void OpenGLCanvas::Copy(OpenGLPicture& picture, std::unique_ptr<OpenGLPicture>& copy)
{
    Replace(copy, picture.GetWidth(), picture.GetHeight());
    copy->CopyFrom(picture);
    m_target->Bind();
}

void OpenGLCanvas::Save()
{
    Copy(*m_main, m_saved);
    if (m_rightEye) Copy(*m_rightEye, m_savedRight);
    m_hasSaved = true;
}

void OpenGLCanvas::Restore()
{
    if (!m_hasSaved) return;
    m_main->CopyFrom(*m_saved);
    if (m_rightEye && m_savedRight) m_rightEye->CopyFrom(*m_savedRight);
    m_target->Bind();
}

void OpenGLCanvas::KeepSprites()
{
    if (IsRightEye())
        Copy(*m_rightEye, m_spritesRight);
    else
        Copy(*m_main, m_sprites);
    m_hasSprites = true;
}

void OpenGLCanvas::RestoreSprites()
{
    if (m_hasSprites) m_target->CopyFrom(IsRightEye() && m_spritesRight ? *m_spritesRight : *m_sprites);
}

// --- Reading ---

void OpenGLCanvas::ReadFarthestDepths(int size, float* depths)
{
    const int width = m_target->GetWidth(), height = m_target->GetHeight();
    m_depths.resize(size_t(width) * size_t(height));
    m_target->ReadDepths(0, 0, width, height, m_depths.data());
    std::fill_n(depths, size * size, 0.f);
    // A pixel that two cells share counts in both.
    for (int row = 0; row < size; ++row)
        for (int y = row * height / size; y < ((row + 1) * height + size - 1) / size; ++y) {
            const float* const line = &m_depths[size_t(y) * size_t(width)];
            for (int column = 0; column < size; ++column) {
                const float* const begin = line + column * width / size;
                const float* const end = line + ((column + 1) * width + size - 1) / size;
                float& farthest = depths[row * size + column];
                farthest = std::max(farthest, *std::max_element(begin, end));
            }
        }
}

ZelPixelImage* OpenGLCanvas::ReadImage(int x, int y, int width, int height, ZelPixelImage* target, bool coverage)
{
    const int64_t right = std::min<int64_t>(int64_t(x) + width, m_target->GetWidth());
    const int64_t top = std::min<int64_t>(int64_t(y) + height, m_target->GetHeight());
    const int left = std::max(x, 0), bottom = std::max(y, 0);
    if (left >= right || bottom >= top) return nullptr;
    const auto image =
        target
            ? ZelRef<ZelPixelImage>::Share(target)
            : ZelRef<ZelPixelImage>::Take(new ZelPixelImage(int(right) - left, int(top) - bottom, ZelPixelImageRGBA));
    const int column0 = target ? left - x : 0, row0 = target ? bottom - y : 0;

    int imageWidth = 0, imageHeight = 0;
    image->GetSize(imageWidth, imageHeight);
    width = int(std::min<int64_t>(right - left, imageWidth - column0));
    height = int(std::min<int64_t>(top - bottom, imageHeight - row0));
    const int format = image->GetFormat(), pixelSize = image->GetbytesPerPixel();
    unsigned char* const pixels = image->GetPixelsToModify();
    if (!pixels || width <= 0 || height <= 0 || format > ZelPixelImageRGBA) return nullptr;

    const size_t count = size_t(width) * size_t(height);
    std::vector<uint8_t> colors;
    std::vector<float> depths;
    if (coverage && format == ZelPixelImageGrey) {
        depths.resize(count);
        m_target->ReadDepths(left, bottom, width, height, depths.data());
    } else {
        colors.resize(4 * count);
        m_target->ReadColors(left, bottom, width, height, colors.data());
    }

    for (int row = 0; row < height; ++row) {
        unsigned char* to = pixels + (size_t(row0 + row) * size_t(imageWidth) + size_t(column0)) * size_t(pixelSize);
        for (int column = 0; column < width; ++column, to += pixelSize) {
            const size_t from = size_t(row) * size_t(width) + size_t(column);
            if (!depths.empty()) {
                *to = depths[from] == 1 ? 255 : 0;
                continue;
            }
            const uint8_t* const rgba = &colors[4 * from];
            if (format >= ZelPixelImageRGB) {
                std::copy_n(rgba, pixelSize, to);
                continue;
            }
            to[0] = ZelVisColor(rgba[0], rgba[1], rgba[2], rgba[3]).Luminance();
            if (format == ZelPixelImageGreyAlpha) to[1] = rgba[3];
        }
    }
    image->SetImagePixelsModification();
    return target ? target : ZelRef<ZelPixelImage>(image).Detach();
}
