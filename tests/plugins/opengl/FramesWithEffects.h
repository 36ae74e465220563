#pragma once

#include "kernel/passes/ZelSupportAlgoFactory.h"
#include "tests/plugins/opengl/FramesOfAScene.h"

#include <functional>

// Frames with passes of their own between those that prepare the picture and those that draw it.
class FramesWithEffects : public FramesOfAScene {
protected:
    using MakePass = std::function<ZelPass*(ZelSupport* support)>;

    ~FramesWithEffects() override { Install(new ZelSupportAlgoFactory); }

    void AddPass(MakePass make)
    {
        Install(new Factory(std::move(make)));
        m_support->SetUpdatePassAlgoFlag(1);
    }

private:
    class Factory : public ZelSupportAlgoFactory {
    public:
        explicit Factory(MakePass make) : m_make(std::move(make)) {}

    private:
        void AddEffects(ZelSupport& support, ZelPassContainer& drawing) override
        {
            drawing.AddChildPass(m_make(&support));
        }
        const MakePass m_make;
    };
    static void Install(ZelSupportAlgoFactory* factory)
    {
        ZelSupport::SetAlgoFactory(factory);
        factory->Release();
    }
};
