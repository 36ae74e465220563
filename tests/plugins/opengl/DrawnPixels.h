#pragma once

#include "kernel/supports/ZelCharacterFont.h"
#include "tests/plugins/opengl/Pictures.h"

#include <gtest/gtest.h>

// Tests that count the pixels of a black picture which show something, as in a process without windows.
class DrawnPixels : public testing::Test {
protected:
    DrawnPixels(int width, int height) : m_pixelCount(width * height)
    {
        ZelSupport::SetCharacterFont(&m_font);
        m_support = CreatePictureSupport(width, height);
        m_support->SetBackgroundColor(0, 0, 0);
    }
    ~DrawnPixels() override
    {
        m_support = {};
        ZelSupport::SetCharacterFont(m_former);
    }
    // Viewpoint and scene end.
    template<class Viewpoint, class Scene> int Draw(Viewpoint* view, Scene* scene)
    {
        view->AddRep(scene);
        m_support->AddViewpoint(view, 1);
        const ZelRef<ZelPixelImage> image = DrawPicture(*m_support);
        int count = 0;
        const unsigned char* const pixels = image->GetPixelsToRead();
        for (int i = 0; i < m_pixelCount; ++i) count += pixels[4 * i] || pixels[4 * i + 1] || pixels[4 * i + 2];
        m_support->RemoveViewpoint(view);
        view->RemoveRep(scene);
        scene->Destroy();
        view->Release();
        return count;
    }
    ZelRef<ZelSupport> m_support;

private:
    const int m_pixelCount;
    ZelCharacterFont m_font{nullptr};
    ZelCharacterFont* const m_former = ZelSupport(1, 1, nullptr).GetCharacterFont();
};
