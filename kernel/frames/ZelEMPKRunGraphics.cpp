#include "kernel/frames/ZelEMPKRunGraphics.h"

#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/frames/ZelGWFrames.h"
#include "kernel/frames/ZelPass.h"
#include "kernel/frames/ZelPassIterator.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

list<ZelGraphicWindow> ZelEMPKRunGraphics::RunGraphics(list<ZelGWFrames>& windows, ZelPassLauncher* launcher)
{
    for (int i = 0; launcher && i < windows.Count(); ++i) {
        ZelGWFrames& frames = *windows[i];
        if (!frames.GetGW()->GetSlaveMode()) continue;
        SetListOfViewpointToDraw(frames.GetGW());
        frames.InitFrameData();
        SetDone(frames.GetGW());
        for (int j = 0; j < frames.GetNbFrames(); ++j) {
            ZelPassIterator& frame = *frames[j];
            ZelPass* item = frame.CurrentItem();
            if (!item) continue;
            if (frame.IsFirst()) {
                frame.SetUsedFlag(1);
                ZelVisualizationScheduler::GetInstance()->ManageCurrentDestroyedCache();
            }
            item->RunAsItem(frame.GetFrameData());
            frame.Next();
        }
    }
    return ZelERunGraphics::RunGraphics(windows, launcher);
}

void ZelEMPKRunGraphics::SetListOfViewpointToDraw(ZelGraphicWindow* slave)
{
    ZelGraphicWindow* master = slave ? slave->GetVirtualWindow() : nullptr;
    if (!master) return;

    slave->ShowAs(*master);
    slave->SetUpdatePassAlgoFlag(0);

    while (ZelViewpoint* old = slave->GetViewpoints()[0]) {
        slave->RemoveViewpoint(old);
        old->Release();
    }
    const list<ZelViewpoint>& viewpoints = master->GetViewpoints();
    for (int i = 0; i < viewpoints.Count(); ++i) {
        if (!viewpoints[i]->Is3D()) continue;
        auto* source = static_cast<Zel3DViewpoint*>(viewpoints[i]);
        if (source->IsMainViewpoint()) Duplicate3DViewpointToSlaveGW(source, slave)->SetMainViewpoint(1);
    }
}

Zel3DViewpoint* ZelEMPKRunGraphics::Duplicate3DViewpointToSlaveGW(Zel3DViewpoint* source, ZelGraphicWindow* slave)
{
    if (!source || !slave) return nullptr;
    auto* copy = new Zel3DViewpoint(*source);
    slave->AddViewpoint(copy, 1);

    const list<ZelRep>& reps = *source->GetRepList();
    for (int i = 0; i < reps.Count(); ++i) {
        auto* rep = static_cast<Zel3DRep*>(reps[i]);
        if (rep->IsAKindOf(Zel3DLightSourceRep::MetaObject())) {
            // Parts of the picture have eyes of their own: a light at the eye shines from where the master has it.
            auto* light = new Zel3DSlaveLightSourceRep(static_cast<Zel3DLightSourceRep&>(*rep));
            ZelLightSourceMode mode;
            light->GetMode(mode);
            if (mode == ZelLightAtEye) {
                ZelMathPointf position;
                ZelMathDirectionf direction;
                light->GetLocationParameters(position, direction);
                const Zel4x4Matrix& toScene = source->GetEyeToModelMatrix();
                light->SetLocationParameters(toScene * position,
                                             ZelMathDirectionf(toScene * ZelMathVectorf(direction)));
                light->SetMode(ZelLightInScene);
            }
            rep = light;
        }
        copy->AddRep(rep);
    }
    for (int i = 0; i < source->GetFurtiveRepList()->Count(); ++i)
        copy->AddFurtiveRep(static_cast<Zel3DRep*>((*source->GetFurtiveRepList())[i]));
    for (int i = 0; i < source->GetHighlightRepList()->Count(); ++i)
        copy->AddRepForHighlight(static_cast<Zel3DRep*>((*source->GetHighlightRepList())[i]));
    return copy;
}

Zel2DViewpoint* ZelEMPKRunGraphics::Duplicate2DViewpointToSlaveGW(Zel2DViewpoint* source, ZelGraphicWindow* slave)
{
    if (!source || !slave) return nullptr;
    auto* copy = new Zel2DViewpoint(*source);
    slave->AddViewpoint(copy, 1);
    for (int i = 0; i < source->GetRepList()->Count(); ++i)
        copy->AddRep(static_cast<Zel2DRep*>((*source->GetRepList())[i]));
    for (int i = 0; i < source->GetFurtiveRepList()->Count(); ++i)
        copy->AddFurtiveRep(static_cast<Zel2DRep*>((*source->GetFurtiveRepList())[i]));
    return copy;
}
