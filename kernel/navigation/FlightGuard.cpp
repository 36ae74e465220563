#include "kernel/navigation/FlightGuard.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/ZelPickingStyle.h"
#include "kernel/navigation/Zel3DFlyRep.h"
#include "kernel/navigation/ZelFlyGlider.h"
#include "kernel/picking/ZelCollisionRender.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace zel;

// The step that the glider would make, and how it is corrected.
struct FlightGuard::Step {
    ZelFlyGlider& glider;
    const float units; // of time
    const ZelMathPointf from;
    const ZelMathDirectionf down;
    ZelMathVectorf motion, correction;

    void Move(const ZelMathVectorf& offset) { correction += offset; }
    void Replace(const ZelMathVectorf& other) { correction = other - motion; }
    void Stand()
    {
        glider._gravityOn = glider._onGround = 1;
        glider._fallVelocity = {};
    }
    void Fall()
    {
        glider._gravityOn = 1;
        glider._onGround = 0;
    }
    void Float()
    {
        glider._gravityOn = 0;
        glider._fallVelocity = {};
    }
};

FlightGuard::FlightGuard(ZelVizViewer& viewer, Zel3DViewpoint& viewpoint, const Settings& settings)
    : m_viewer(viewer), m_viewpoint(viewpoint), m_settings(settings)
{
}

void FlightGuard::BendNextStep(ZelFlyGlider& glider, unsigned int milliseconds, Zel3DFlyRep* display)
{
    Release(glider);
    Step step{glider,
              std::max(float(milliseconds) / 30, 1.0f),
              glider._eyePosition,
              ZelMathDirectionf(glider._gravityStep),
              {},
              {}};
    const auto getMotion = [&] { return glider.GetNextPosition(milliseconds) - step.from; };
    step.motion = getMotion();

    std::optional<Surface> ground;
    if (m_settings.walks) {
        const Zel3DBoundingSphere scene = m_viewpoint.GetBoundingSphere();
        const float reach = scene.IsFinite() ? step.from.DistanceTo(scene.center) + scene.radius : 1e6f;
        ground = Probe(step.from, step.down, reach);
        if (glider._onGround) step.motion = step.motion - (step.down * step.motion) * step.down;
    }
    if (m_settings.hasBody) {
        PushBodyOut(step, ground);
    } else {
        if (m_settings.walks) {
            KeepAltitude(step, ground);
            step.motion = getMotion(); // it may have begun or stopped to fall
        }
        if (m_settings.stopsAtWalls) SlideAlongWalls(step, display);
    }
    step.motion = getMotion(); // it may also have come to a stand
    if (m_settings.stopsAtWalls) StayOutside(step);
    m_drift = step.correction / step.units; // the glider multiplies it again
    glider._drift += m_drift;
}

void FlightGuard::Release(ZelFlyGlider& glider) { glider._drift = glider._drift - std::exchange(m_drift, {}); }

ZelRef<ZelPickPath> FlightGuard::FindSurface(ZelVizViewer& viewer, const ZelMathPointf& origin,
                                             const ZelMathDirectionf& way, float from, float to)
{
    ZelPickPathList list;
    const auto size = float(viewer.GetPickWindowSize());
    viewer.Pick(ZelPickSimple, origin, way, from, to, size, size, list, nullptr, 1);
    ZelPickPath* nearest = nullptr;
    for (int i = 0; ZelPickPath* path = list.GetPickPathList()[i]; ++i) {
        if (path->GetDimension() != 2 || !(ZelMathDirectionf(path->GetGlobalNormal()) * way < 0)) continue;
        if (!nearest ||
            origin.DistanceTo(path->GetGlobalIntersection()) < origin.DistanceTo(nearest->GetGlobalIntersection()))
            nearest = path;
    }
    return ZelRef<ZelPickPath>::Share(nearest);
}

std::optional<FlightGuard::Surface> FlightGuard::Probe(const ZelMathPointf& origin, const ZelMathVectorf& way,
                                                       float length) const
{
    const auto found = FindSurface(m_viewer, origin, ZelMathDirectionf(way), std::min(0.01f, length / 100), length);
    if (!found) return {};
    return Surface{origin.DistanceTo(found->GetGlobalIntersection()), found->GetGlobalNormal()};
}

void FlightGuard::KeepAltitude(Step& step, const std::optional<Surface>& ground) const
{
    if (!ground) return step.Float(); // nothing to fall onto
    const float above = ground->distance - m_settings.altitude;
    const float fall = (step.glider._fallVelocity.Norm() + step.glider._gravityStep.Norm()) * step.units;
    if (above > 0 && above >= fall) return step.Fall();
    step.Move(above * step.down);
    step.Stand();
}

void FlightGuard::SlideAlongWalls(Step& step, Zel3DFlyRep* display) const
{
    // The floor is no wall for who falls onto it.
    const ZelMathVectorf fall = m_settings.walks ? (step.down * step.motion) * step.down : ZelMathVectorf();
    const ZelMathVectorf ahead = step.motion - fall;
    const float length = ahead.Norm();
    if (!(length > 0)) return;
    const ZelMathDirectionf way(ahead);
    const float closest = std::max(m_viewpoint.GetNearPlane() + length, 2 * length);
    const auto wall = Probe(step.from, way, std::max(71 * length, 2 * closest));
    const float distance = wall ? wall->distance - length : 0;
    if (display) { // green while nothing is near, red before a wall
        constexpr int colors[][3] = {{255, 0, 0},   {200, 50, 0}, {150, 100, 0},
                                     {100, 150, 0}, {50, 200, 0}, {0, 255, 0}};
        const int color = wall ? std::clamp(int(distance / (10 * length)) - 1, 0, 5) : 5;
        display->SetArrowColor(colors[color][0], colors[color][1], colors[color][2]);
    }
    if (!wall || distance > closest) return;

    const float slope = wall->normal * way;
    if (slope < -1 + 1e-5f) return step.glider.MultiplySpeed(0); // straight into it: the flight stands still
    ZelMathVectorf along = ahead - (ahead * wall->normal) * wall->normal;
    // In a corner the next wall stops it.
    const auto next = Probe(step.from, along, along.Norm() + closest);
    if (next && next->normal * way < 0) along = {};
    step.Move(along - ahead);
}

// What has bent a step may lead it through another wall, and who falls may also go ahead into one. Then the step leads
// straight down, or nowhere.
void FlightGuard::StayOutside(Step& step) const
{
    const auto isFree = [&](const ZelMathVectorf& way) { // without getting onto a wall, either
        const float length = way.Norm();
        // A body keeps its distance, so that however fast it is, it comes up to a wall. A tiny one leaves room for
        // rounding.
        const float margin =
            m_settings.hasBody ? std::clamp(m_settings.bodyRadius / 2, 1e-3f * length, 0.1f * length) : 0.1f * length;
        return !(length > 0) || !FindSurface(m_viewer, step.from, ZelMathDirectionf(way), 0, length + margin);
    };
    const ZelMathVectorf way = step.motion + step.correction;
    if (isFree(way)) return;
    const ZelMathVectorf fall = (step.down * way) * step.down;
    step.Replace(m_settings.walks && isFree(fall) ? fall : ZelMathVectorf());
}

// --- With a body ---

int FlightGuard::Touch(const ZelMathPointf& center, ZelMathVectorf& push)
{
    const ZelSupport* const support = m_viewer.GetSupport();
    ZelCollisionRender render(support ? *support : ZelSupport::GetPlain());
    render.SetRangeGainDevice(m_settings.bodyRadius, 1);
    render.SetPositionDevice(Zel4x4Matrix(center - ZelMathPointf()));
    render.BeginDraw(m_viewpoint);
    m_viewpoint.GetMainBag()->Draw(render, 0);
    const int contacts = render.GetResultRendering(1, push);
    render.EndDraw(m_viewpoint);
    return contacts;
}

void FlightGuard::PushBodyOut(Step& step, const std::optional<Surface>& ground)
{
    const float radius = m_settings.bodyRadius, length = step.motion.Norm();
    if (length > 0) { // never through a wall, however fast
        const auto wall = Probe(step.from, step.motion, length + radius);
        if (wall && wall->distance < length)
            step.Replace(ZelMathDirectionf(step.motion) * std::max(wall->distance - 0.8f * radius, 0.0f));
    }
    ZelMathVectorf push;
    if (Touch(step.from + step.motion + step.correction, push)) step.Move(push);

    if (!m_settings.walks) return;
    const float above = ground ? ground->distance - m_settings.altitude - radius : 0;
    if (!ground) return step.Float();
    const float fall = (step.glider._fallVelocity.Norm() + step.glider._gravityStep.Norm()) * step.units;
    if (above > 0 && above >= fall) return step.Fall();
    step.Move((above > 0 ? 1 : 0.05f) * above * step.down); // it rises slowly
    step.Stand();
}
