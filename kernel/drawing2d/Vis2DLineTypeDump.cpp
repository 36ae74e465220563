// Lines with patterns in a file, for those who look for faults in patterns.
#include "kernel/drawing2d/Vis2DLineTypeServices.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/render/ZelVizDisplayContext.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelFiles.h"

#include <atomic>
#include <fstream>

namespace {
// Each record: its kind, for lines whether they are bent, the primitive, its pattern, and the height of the font.
class Vis2DLineTypeDumpRender : public ZelCullingRender {
public:
    using ZelCullingRender::ZelCullingRender;
    void Draw2DLine(Zel2DLineGP& line) override { Add(1, line); }
    void Draw2DArcCircle(Zel2DArcCircleGP& arc) override { Add(2, arc); }
    void Draw2DArcEllipse(Zel2DArcEllipseGP& arc) override { Add(3, arc); }
    void Write(const char* folder);

private:
    void Add(int kind, ZelGraphicPrimitive& primitive);

    ZelStreamer m_records;
    int m_count = 0;
};

void Vis2DLineTypeDumpRender::Add(int kind, ZelGraphicPrimitive& primitive)
{
    unsigned short pattern = 0;
    if (!HasLinePattern(pattern)) return;
    m_records.WriteInt(kind, 0);
    if (kind == 1) m_records.WriteInt(primitive.IsAKindOf(Zel2DLineGeometryGP::MetaObject()), 0);
    primitive.Stream(m_records, 0);
    m_records.WriteUShort(pattern);
    m_records.WriteFloat(GetPatternHeight());
    ++m_count;
}

void Vis2DLineTypeDumpRender::Write(const char* folder)
{
    const int32_t head[] = {m_count, m_records.GetSize()};
    std::ofstream file(ZelMakePath(folder, "Vis2DLineTypeServices_Input"), std::ios::binary);
    file.write(reinterpret_cast<const char*>(head), sizeof head);
    file.write(m_records.GetBuffer(), m_records.GetSize());

    ZelUnicodeString name, place;
    if (m_displayContext) m_displayContext->GetLineTypeFontName(name, place);
    if (place.IsEmpty()) return;
    std::ifstream font(ZelMakePath(place.ConvertToChar(), name.ConvertToChar()), std::ios::binary);
    if (font) std::ofstream(ZelMakePath(folder, "Vis2DLineTypeServices_LINE.font"), std::ios::binary) << font.rdbuf();
}
}

void Vis2DLineTypeServices::StreamGPWith2DLineTypeToFile(ZelSupport& support)
{
    static std::atomic_flag isDone;
    const ZelVizViewer* const viewer = ZelVizViewer::GetCurrentViewer();
    const char* const folder = ZelGetEnv("ZelTemp");
    if (!viewer || !folder || isDone.test_and_set()) return;
    const auto drawing = ZelRef<Zel2DViewpoint>::Take(viewer->GetMain2DViewpoint()->FullClone()); // it may be in a walk
    list<ZelViewpoint> walked;
    walked.Append(drawing.Get());
    Vis2DLineTypeDumpRender render(support);
    render.Draw(walked, 0, 0);
    support.ResetDL(walked);
    render.Write(folder);
}
