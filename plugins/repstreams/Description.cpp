// The two small parts in front of a scene: the description of the file, and its header.
#include "kernel/core/ZelColorMap.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/streaming/ZelDescribeWqs.h"
#include "kernel/streaming/ZelIVmqStream.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWqsHeader.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelTie.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepReader.h"
#include "plugins/repstreams/RepWriter.h"

#include <array>

using namespace zel;

// Whoever probes a file reads no more than its first bytes: the colour map comes last.
class ZelVmqDescription : public ZelBaseUnknown {
    ZEL_EXTENSION(ZelVmqDescription, "ZelDescribeWqs")
    HRESULT Stream(ZelStreamer& streamer, const ZelWQSSetting*, int);
    HRESULT UnStream(ZelStreamer& streamer, ZelBaseUnknown*& object);
};

namespace {
constexpr int ColorCount = 256;

class TIEZelIVmqStreamZelVmqDescription final : public ZelTie<ZelIVmqStream, ZelVmqDescription> {
public:
    using ZelTie::ZelTie;
    HRESULT Stream(ZelStreamer& streamer, const ZelWQSSetting* setting, int flag) override
    {
        return m_target->Stream(streamer, setting, flag);
    }
    HRESULT UnStream(ZelStreamer& streamer, ZelBaseUnknown*& object) override
    {
        return m_target->UnStream(streamer, object);
    }
};
const ZelFillDictionary s_description(ZelVmqDescription::MetaObject(), ZelIVmqStream::MetaObject(),
                                      ZelMakeTie<TIEZelIVmqStreamZelVmqDescription>);
}

HRESULT ZelVmqDescription::Stream(ZelStreamer& streamer, const ZelWQSSetting*, int)
{
    streamer.OldWriteInt(ZelDescribeWqs::GetCurrentVersion());
    streamer.OldWriteUInt(ZelDescribeWqs::GetSetting().word);
    streamer.OldWriteUInt(ZelDescribeWqs::GetShowNoshowFlag());
    const ZelColorMap* const colors = ZelDescribeWqs::GetColorMap();
    streamer.WriteUChar(colors != nullptr);
    for (int i = 0; colors && i < ColorCount; ++i) {
        std::array<float, 3> color;
        colors->GetColor(i, &color[0], &color[1], &color[2]);
        streamer.WriteFloat(color.data(), 3);
    }
    return S_OK;
}

HRESULT ZelVmqDescription::UnStream(ZelStreamer& streamer, ZelBaseUnknown*& object)
{
    int version = 0;
    unsigned long setting = 0, showNoshow = 0;
    unsigned char hasColors = 0;
    streamer.OldReadInt(version);
    streamer.ReadULong(setting);
    streamer.ReadULong(showNoshow);
    streamer.ReadUChar(hasColors);
    if (streamer.IsCorrupted()) return E_FAIL;

    auto* description = new ZelDescribeWqs(ZelSettingWqs{uint32_t(setting)});
    ZelDescribeWqs::SetSetting(ZelSettingWqs{uint32_t(setting)});
    ZelDescribeWqs::SetShowNoshowFlag(unsigned(showNoshow));
    description->SetReadVersionNumber(version);
    object = description;

    ZelColorMap* const colors = ZelDescribeWqs::GetColorMap(); // the caller's, who wants them
    for (int i = 0; hasColors && i < ColorCount; ++i) {
        std::array<float, 3> color;
        streamer.ReadFloat(color.data(), 3);
        if (colors && !streamer.IsCorrupted()) colors->SetColor(i, color[0], color[1], color[2]);
    }
    return S_OK;
}

// --- Header ---

namespace {
class HeaderStream : public ZelProtocolVmqStream {
public:
    HRESULT Stream(ZelStreamer& streamer, const ZelWQSSetting* setting, int) override;
    HRESULT UnStream(ZelStreamer& streamer, void*& object) override;
};

const ZelVizBaseCodeExtensionID s_header("HeaderStream", "ZelWqsHeader", "ZelProtocolVmqStream",
                                         []() -> ZelVizBaseCodeExtension* { return new HeaderStream; });

// What special ones have more stands at the end, so that older readers take them for plain ones.
enum : unsigned char { NoView, PlainView, SpecialView };

// What older files don't have.
void WriteLaterPart(ZelStreamer& streamer, const Zel3DViewpoint& viewpoint)
{
    const View3D& view = viewpoint.GetView();
    for (const int value : {int(view.indirectAxis), int(view.gravityMode), viewpoint.IsShowSpace(),
                            viewpoint.GetRenderingStyle(), int(view.frustumMode)})
        streamer.WriteInt(value, 0);
    const Frustum& frustum = view.frustum;
    for (const float value : {view.gravity.x, view.gravity.y, view.gravity.z, frustum.left, frustum.right,
                              frustum.bottom, frustum.top, frustum.nearDistance, frustum.farDistance, view.minimumNear})
        streamer.WriteFloat(value);
}

void ReadLaterPart(ZelStreamer& streamer, Zel3DViewpoint& viewpoint)
{
    int isMirrored = 0, gravityMode = 0, showSpace = 1, style = -1, frustumMode = 0;
    for (int* value : {&isMirrored, &gravityMode, &showSpace, &style, &frustumMode}) streamer.ReadInt(*value);
    ZelMathVectorf gravity;
    float frustum[6] = {}, minimumNear = 0;
    streamer.ReadFloat(gravity.Data(), 3);
    streamer.ReadFloat(frustum, 6);
    streamer.ReadFloat(minimumNear);
    if (streamer.IsCorrupted()) return;
    if (isMirrored) viewpoint.SetIndirectAxisMode();
    if (gravityMode >= ZelNoGravity && gravityMode <= ZelGravityInSteps)
        viewpoint.SetGravityMode(ZelViewpointGravityMode(gravityMode));
    viewpoint.SetGravityDirection(ZelMathDirectionf(gravity));
    viewpoint.SetShowSpace(showSpace != 0);
    viewpoint.SetRenderingStyle(style);
    if (minimumNear > 0) viewpoint.SetMinimumNear(minimumNear);
    if (frustumMode != View3D::Computed)
        viewpoint.SetFrustum(frustum[0], frustum[1], frustum[2], frustum[3], frustum[4], frustum[5]);
}

bool IsSpecial(const Zel3DViewpoint& viewpoint)
{
    const View3D &view = viewpoint.GetView(), usual;
    return view.oblique || view.clippingMode != 0 || view.indirectAxis || view.frustumMode != View3D::Computed ||
           view.gravityMode != usual.gravityMode || view.gravity != usual.gravity || !viewpoint.IsShowSpace() ||
           viewpoint.GetRenderingStyle() != -1 || view.minimumNear != usual.minimumNear;
}

void ReadSpecialView(ZelStreamer& streamer, Zel3DViewpoint& viewpoint)
{
    int clippingMode = 0;
    float planes[2] = {};
    unsigned char isSlanted = 0;
    ZelMathVectorf direction;
    streamer.ReadInt(clippingMode);
    streamer.ReadFloat(planes, 2);
    streamer.ReadUChar(isSlanted);
    streamer.ReadFloat(direction.Data(), 3);
    if (streamer.IsCorrupted()) return;
    viewpoint.SetClippingValue(planes[0], planes[1]);
    viewpoint.SetClippingMode(clippingMode);
    if (isSlanted) viewpoint.SetProjectionDirectionAs(ZelMathDirectionf(direction));
    if (int(streamer.GetPosition()) < streamer.GetSize()) ReadLaterPart(streamer, viewpoint);
}

template<class Accuracy, class Numbers, class Words>
void ForEachValue(Accuracy& accuracy, const Numbers& number, const Words& word)
{
    for (auto* value : {&accuracy.first3D, &accuracy.second3D, &accuracy.sag2D}) number(*value);
    for (auto* value : {&accuracy.mode3D, &accuracy.mode2D, &accuracy.wireGaps, &accuracy.edgeSmoothness,
                        &accuracy.timeStamp, &accuracy.yxTextMode, &accuracy.sensitiveMode})
        word(*value);
}
}

HRESULT HeaderStream::Stream(ZelStreamer& streamer, const ZelWQSSetting* setting, int)
{
    auto* const header = static_cast<ZelWqsHeader*>(static_cast<ZelVizBaseIUnknown*>(GetImpl()));
    if (!header) return E_FAIL;
    ForEachValue(
        header->GetAccuracy(), [&](float value) { streamer.WriteFloat(value); },
        [&](int value) { streamer.WriteInt(value, 0); });
    ZelMathPointf min, max;
    header->GetBoundingBox(min, max);
    streamer.WriteFloat(min.Data(), 3);
    streamer.WriteFloat(max.Data(), 3);
    streamer.WriteFloat(header->GetScaleFactor());

    const std::unique_ptr<char[]> comment(header->GetComment());
    streamer.WriteUChar(comment != nullptr);
    if (comment) streamer.WriteString(comment.get());

    Zel3DLightSourceRep** lights = nullptr;
    int count = 0;
    header->GetLightSources(lights, count);
    const std::unique_ptr<Zel3DLightSourceRep*[]> owned(lights);
    streamer.WriteUInt(unsigned(count));
    RepWriter writer(streamer, setting);
    for (int i = 0; i < count; ++i) {
        WriteLight(writer, *lights[i]);
        lights[i]->Destroy();
    }

    const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(header->GetViewpoint());
    const bool isSpecial = viewpoint && IsSpecial(*viewpoint);
    streamer.WriteUChar(isSpecial ? SpecialView : viewpoint ? PlainView : NoView);
    if (!viewpoint) return S_OK;
    streamer.WriteFloat(viewpoint->GetOrigin().Data(), 3);
    streamer.WriteFloat(viewpoint->GetSightDirection().Data(), 3);
    streamer.WriteFloat(viewpoint->GetUpDirection().Data(), 3);
    streamer.WriteFloat(viewpoint->GetFocus());
    streamer.WriteFloat(viewpoint->GetAngle());
    streamer.WriteFloat(viewpoint->GetZoom());
    streamer.WriteUChar(static_cast<unsigned char>(viewpoint->GetProjectionType()));
    if (!isSpecial) return S_OK;
    float planes[2];
    viewpoint->GetClippingValue(&planes[0], &planes[1]);
    streamer.WriteInt(viewpoint->GetClippingMode(), 0);
    streamer.WriteFloat(planes, 2);
    streamer.WriteUChar(viewpoint->IsProjectionDirection() != 0);
    streamer.WriteFloat(viewpoint->GetProjectionDirection().Data(), 3);
    WriteLaterPart(streamer, *viewpoint);
    return S_OK;
}

HRESULT HeaderStream::UnStream(ZelStreamer& streamer, void*& object)
{
    auto header = ZelRef<ZelWqsHeader>::Take(new ZelWqsHeader);
    WqsAccuracy accuracy;
    ForEachValue(
        accuracy, [&](float& value) { streamer.ReadFloat(value); }, [&](int& value) { streamer.ReadInt(value); });
    header->SetAccuracy(accuracy);
    ZelMathPointf min, max;
    float scale = 0;
    streamer.ReadFloat(min.Data(), 3);
    streamer.ReadFloat(max.Data(), 3);
    streamer.ReadFloat(scale);
    header->SetBoundingBox(min, max);
    header->SetScaleFactor(scale);

    unsigned char hasComment = 0, hasViewpoint = 0;
    streamer.ReadUChar(hasComment);
    std::string comment;
    if (hasComment) streamer.ReadString(comment);
    if (hasComment) header->SetComment(comment.c_str());

    unsigned int stored = 0;
    streamer.ReadUInt(stored);
    const int count = streamer.CheckCount(stored, 2);
    std::vector<Zel3DLightSourceRep*> lights;
    RepReader reader(streamer);
    for (int i = 0; i < count && !streamer.IsCorrupted(); ++i)
        lights.push_back(static_cast<Zel3DLightSourceRep*>(ReadLight(reader)));
    header->SetLightSources(lights.data(), int(lights.size())); // copies of them

    streamer.ReadUChar(hasViewpoint);
    if (hasViewpoint) {
        ZelMathPointf eye;
        ZelMathVectorf sight, up;
        float focus = 0, angle = 0, zoom = 0;
        unsigned char type = 0;
        streamer.ReadFloat(eye.Data(), 3);
        streamer.ReadFloat(sight.Data(), 3);
        streamer.ReadFloat(up.Data(), 3);
        for (float* value : {&focus, &angle, &zoom}) streamer.ReadFloat(*value);
        streamer.ReadUChar(type);
        const auto viewpoint = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
        if (!streamer.IsCorrupted()) {
            viewpoint->SetProjectionType(type ? ZelPerspective : ZelParallel);
            viewpoint->Set(eye, ZelMathDirectionf(sight), ZelMathDirectionf(up));
            viewpoint->SetFocus(focus);
            viewpoint->SetAngle(angle);
            if (!type) viewpoint->SetZoom(zoom);
            if (hasViewpoint == SpecialView) ReadSpecialView(streamer, *viewpoint);
            header->SetViewpoint(viewpoint.Get());
        }
    }
    if (streamer.IsCorrupted()) return E_FAIL;
    object = header.Detach();
    return S_OK;
}
