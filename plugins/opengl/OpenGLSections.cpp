#include "plugins/opengl/OpenGLSections.h"

#include "kernel/clipping/VisKeptSpace.h"
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"

#include <algorithm>
#include <cmath>

using namespace zel;

namespace {
constexpr size_t headTexels = 4, divisionTexels = 2, boxTexels = 2, surfaceTexels = 4;

// In double precision: sections reach far out, and their planes have to be right where the scene is.
class Writer {
public:
    Writer(std::vector<float>& texels, const OpenGLMatrix& toEye) : m_texels(texels), m_back(toEye.GetInverse()) {}

    void Write(const VisKeptSpace& space)
    {
        const size_t start = m_texels.size() / 4,
                     firstBox = start + headTexels + divisionTexels * space.GetDivisions().size();
        Add(0, space.GetRoot(), double(firstBox), CountEntries(space));
        for (int r = 0; r < 3; ++r) Add(m_back.m[r], m_back.m[4 + r], m_back.m[8 + r], m_back.m[12 + r]);
        for (const VisKeptSpace::Division& division : space.GetDivisions()) {
            Add(division.plane);
            Add(division.over, division.under, 0, 0);
        }

        std::vector<size_t> places; // of each box, and behind the last
        for (size_t place = firstBox; const VisKeptSpace::Box& box : space.GetBoxes()) {
            places.push_back(place);
            place += boxTexels + surfaceTexels * size_t(box.count);
            if (&box == &space.GetBoxes().back()) places.push_back(place);
        }
        for (const VisKeptSpace::Box& box : space.GetBoxes()) {
            Add(Lower(box.low.x, 0), Lower(box.low.y, 1), Lower(box.low.z, 2), double(places[size_t(box.end)]));
            Add(-Lower(-box.high.x, 0), -Lower(-box.high.y, 1), -Lower(-box.high.z, 2), box.count);
            for (int i = 0; i < box.count; ++i) Add(space.GetSurfaces()[size_t(box.first + i)]);
        }
        m_texels[4 * start] = float(m_texels.size() / 4);
    }

private:
    // A line goes through each part once.
    static int CountEntries(const VisKeptSpace& space)
    {
        int kept = 0, removed = 0;
        for (const VisKeptSpace::Division& division : space.GetDivisions())
            for (const int part : {division.over, division.under}) {
                kept += part == VisKeptSpace::Kept;
                removed += part == VisKeptSpace::Removed;
            }
        return std::min(kept, removed);
    }
    void Add(double x, double y, double z, double w)
    {
        m_texels.insert(m_texels.end(), {float(x), float(y), float(z), float(w)});
    }
    void Add(const VisKeptSpace::Plane& plane) // by the way back, transposed
    {
        const double from[] = {plane.normal.x, plane.normal.y, plane.normal.z};
        double to[4] = {0, 0, 0, plane.distance};
        for (int i = 0; i < 3; ++i)
            for (int k = 0; k < 4; ++k) to[k] += from[i] * m_back.m[4 * k + i];
        const double length = std::hypot(to[0], to[1], to[2]);
        Add(to[0] / length, to[1] / length, to[2] / length, to[3] / length);
    }
    void Add(const VisKeptSpace::Surface& surface)
    {
        Add(surface.plane);
        for (size_t i = 0; i < 3; ++i) {
            const ZelMathPoint &from = surface.corners[i], &to = surface.corners[(i + 1) % 3];
            ZelMathVector inwards = surface.plane.normal ^ (to - from);
            inwards = inwards / inwards.Norm();
            Add(VisKeptSpace::Plane{inwards, -(inwards * (from - ZelMathPoint()))});
        }
    }
    // With room for what single precision does to the eye's place
    double Lower(double x, int axis) const { return x - 2e-6 * (std::abs(x) + std::abs(m_back.m[12 + axis])); }

    std::vector<float>& m_texels;
    const OpenGLMatrix m_back; // from the eye
};
}

const OpenGLSections::Texels& OpenGLSections::Begin(l_ZelVisClippingSectionsFilter* filter, const OpenGLMatrix& toEye)
{
    const Texels outer = m_open.back();
    const auto place = std::to_array(toEye.m);
    const auto known = std::ranges::find_if(
        m_known, [&](const Known& k) { return k.filter == filter && k.outer == outer && k.toEye == place; });
    if (known != m_known.end()) return m_open.emplace_back(known->all);

    // Drawing everything is better than nothing when the sections can't be computed.
    Texels all = outer;
    const auto space = filter ? filter->GetKeptSpace() : nullptr;
    if (space && toEye.GetDeterminant() != 0) {
        auto texels = std::make_shared<std::vector<float>>(outer ? *outer : std::vector<float>());
        Writer(*texels, toEye).Write(*space);
        all = std::move(texels);
    }
    m_known.push_back({filter, place, outer, all});
    return m_open.emplace_back(std::move(all));
}

const OpenGLSections::Texels& OpenGLSections::End()
{
    if (m_open.size() > 1) m_open.pop_back();
    return m_open.back();
}

float OpenGLSections::CountEntries(const std::vector<float>& texels)
{
    float count = 0;
    for (size_t space = 0; space < texels.size(); space = 4 * size_t(texels[space])) count += texels[space + 3];
    return count;
}
