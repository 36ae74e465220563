// The texture images of materials.
#include "kernel/gpu/ZelVisTexturesStorageManager.h"
#include "kernel/images/ZelTexturePixelImage.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "plugins/opengl/OpenGLRefusal.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"

#include <algorithm>

using namespace zel;

void ZelOpenGLDrawRender::SetTexture(int on, ZelGraphicMaterial& material)
{
    ZelTexturePixelImage* const image = on && !DrawsGlow() ? material.GetTextureImage() : nullptr;
    m_texels = image && image->IsTransparent();
    ApplyColor();
    OpenGLTextureUse use;
    if (image) use.texture = FindTexture(*image);
    if (!use.texture) return m_drawing.SetTexture({});

    ZelTextureFilter nearFilter, farFilter;
    material.GetTextureFilter(nearFilter, farFilter);
    use.sampler = OpenGLTextureUse::GetSampler(nearFilter, farFilter, material.GetTextureWrapping(ZelTextureS),
                                               material.GetTextureWrapping(ZelTextureT));
    use.mapping = uint32_t(material.GetMappingFunction());
    use.function = uint32_t(material.GetTextureFunction());
    float blend[3];
    material.GetColor(ZelColorTexture, blend[0], blend[1], blend[2]);
    for (int i = 0; i < 3; ++i) use.blendColor |= uint32_t(std::clamp(blend[i], 0.f, 1.f) * 255 + 0.5f) << 8 * i;
    for (int i = 0; i < 2; ++i) {
        float* const plane = use.planes[i];
        material.GetPlanar(ZelComposanteName(i), plane[0], plane[1], plane[2], plane[3]);
    }
    m_drawing.SetTexture(use);
}

// The context's copy of an image, loaded when it is missing or the image has changed.
GLuint ZelOpenGLDrawRender::FindTexture(ZelTexturePixelImage& image)
{
    const auto load = [&](GLuint texture) {
        int width = 0, height = 0;
        image.GetSize(width, height);
        int size = image.GetbytesPerPixel();
        const unsigned char* pixels = image.GetPixelsToRead();
        ZelRef<ZelPixelImage> plain; // of compressed blocks and coded lines, or as large as the card takes it
        if (size < 1 || !pixels) {
            plain = ZelRef<ZelPixelImage>::Take(image.Duplicate(ZelPixelImageRGBA));
            if (!plain) return false;
            size = plain->GetbytesPerPixel();
            pixels = plain->GetPixelsToRead();
        }
        if (const int largest = m_drawing.GetLargestImage(); std::max(width, height) > largest) {
            constexpr int average = 2;
            width = std::min(width, largest);
            height = std::min(height, largest);
            plain = ZelRef<ZelPixelImage>::Take((plain ? *plain : image).CreateZoomedImage(width, height, average));
            pixels = plain ? plain->GetPixelsToRead() : nullptr;
        }
        if (!pixels || width < 1 || height < 1 || size < 1 || size > 4) return false;
        static constexpr GLenum formats[] = {GL_LUMINANCE, GL_LUMINANCE_ALPHA, GL_RGB, GL_RGBA};
        m_drawing.Flush(); // the unit belongs to the open batch
        glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::ImageUnit);
        glBindTexture(GL_TEXTURE_2D, texture);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        const bool isRefused = IsRefusedByGL([&] { // the next use tries it again
            glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, formats[size - 1], GL_UNSIGNED_BYTE, pixels);
        });
        glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
        if (!isRefused) glGenerateMipmap(GL_TEXTURE_2D);
        return !isRefused;
    };

    if (!m_texturesStorageManager) return 0;
    unsigned id = image.GetStorageID();
    ZelVisTexturesStorage* storage = m_texturesStorageManager->GetStorage(id);
    if (!storage) {
        id = m_texturesStorageManager->CreateStorage(id);
        image.SetStorageID(id);
        storage = m_texturesStorageManager->GetStorage(id);
    }
    if (!storage) return 0;
    if (storage->texture && storage->state) return storage->texture;
    if (!storage->texture) glGenTextures(1, &storage->texture);
    storage->state = load(storage->texture);
    return storage->state ? storage->texture : 0;
}
