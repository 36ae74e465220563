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
    m_replaces = m_texels && material.GetTextureFunction() == ZelTextureReplace;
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
        const int largest = m_drawing.GetLargestImage();
        const bool isPlain = size >= 1 && pixels, isTooLarge = std::max(width, height) > largest;
        width = std::min(width, largest);
        height = std::min(height, largest);

        glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::ImageUnit);
        glBindTexture(GL_TEXTURE_2D, texture);
        const auto isRefused = [&](GLenum format, const unsigned char* data) {
            return IsRefusedByGL(
                [&] { glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, format, GL_UNSIGNED_BYTE, data); });
        };
        // Making the pixels can take long, and would be in vain in each frame until GL has the memory.
        if ((!isPlain || isTooLarge) && isRefused(GL_RGBA, nullptr)) return false;

        ZelRef<ZelPixelImage> plain; // of compressed blocks and coded lines, or as large as the card takes it
        if (!isPlain) {
            plain = ZelRef<ZelPixelImage>::Take(image.Duplicate(ZelPixelImageRGBA));
            if (!plain) return false;
            size = plain->GetbytesPerPixel();
            pixels = plain->GetPixelsToRead();
        }
        if (isTooLarge) {
            constexpr int average = 2;
            plain = ZelRef<ZelPixelImage>::Take((plain ? *plain : image).CreateZoomedImage(width, height, average));
            pixels = plain ? plain->GetPixelsToRead() : nullptr;
        }
        if (!pixels || width < 1 || height < 1 || size < 1 || size > 4) return false;
        static constexpr GLenum formats[] = {GL_LUMINANCE, GL_LUMINANCE_ALPHA, GL_RGB, GL_RGBA};
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        const bool isLoaded = !isRefused(formats[size - 1], pixels);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
        if (isLoaded) glGenerateMipmap(GL_TEXTURE_2D);
        return isLoaded;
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
    if (!storage->texture)
        glGenTextures(1, &storage->texture);
    else if (m_drawing.Shows(storage->texture)) // with the pixels that it had until now
        m_drawing.Flush();
    if (std::ranges::find(m_refusedTextures, storage->texture) != m_refusedTextures.end()) return 0;
    storage->state = load(storage->texture);
    if (storage->state) return storage->texture;
    m_refusedTextures.push_back(storage->texture);
    return 0;
}
