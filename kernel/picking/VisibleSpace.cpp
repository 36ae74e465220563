#include "kernel/picking/VisibleSpace.h"

#include <algorithm>
#include <utility>

using namespace zel;

void VisibleSpace::Cut(std::vector<Cell> kept, Kind kind)
{
    m_innermost =
        std::make_shared<const Kept>(Kept{std::move(kept), m_innermost, kind, kind == Solid || HasSurfaces()});
}

void VisibleSpace::EndCut()
{
    if (m_innermost) m_innermost = m_innermost->outer;
}

bool VisibleSpace::Kept::Holds(const ZelMathPointf& center, float radius) const
{
    return std::any_of(cells.begin(), cells.end(), [&](const Cell& cell) {
        return std::all_of(cell.begin(), cell.end(),
                           [&](const Plane& plane) { return plane.DistanceTo(center) <= -radius; });
    });
}

bool VisibleSpace::HasAll(const ZelMathPointf& center, float radius) const
{
    const Kept* kept = m_innermost.get();
    while (kept && kept->Holds(center, radius)) kept = kept->outer.get();
    return !kept;
}

bool VisibleSpace::HasPlace(const ZelMathPointf& place, float slack) const
{
    const Kept* kept = m_innermost.get();
    while (kept && (kept->kind == Scissor || kept->Holds(place, -slack))) kept = kept->outer.get();
    return !kept;
}

VisibleSpace VisibleSpace::GetScissors() const
{
    VisibleSpace scissors;
    for (const Kept* kept = m_innermost.get(); kept; kept = kept->outer.get())
        if (kept->kind == Scissor) scissors.Cut(kept->cells, Scissor);
    return scissors;
}

std::vector<VisibleSpace::Entry> VisibleSpace::FindSurfaces(const ZelMathPointf& from, const ZelMathPointf& to) const
{
    constexpr double slack = 1e-6; // between cells that lie side by side
    struct Way : Entry {
        double end;
    };
    std::vector<Entry> entries;
    for (const Kept* kept = m_innermost.get(); kept; kept = kept->outer.get()) {
        if (kept->kind != Solid) continue;
        std::vector<Way> ways;
        for (const Cell& cell : kept->cells) {
            Way way{{0, {}}, 1};
            for (const Plane& plane : cell) {
                const double fromHere = plane.DistanceTo(from), fromThere = plane.DistanceTo(to),
                             part = fromHere / (fromHere - fromThere);
                if (fromHere > 0 && fromThere > 0)
                    way.end = -1;
                else if (fromHere > 0 && part > way.part)
                    way.part = part, way.normal = plane.normal;
                else if (fromThere > 0)
                    way.end = std::min(way.end, part);
            }
            if (way.part < way.end) ways.push_back(way);
        }
        std::ranges::sort(ways, {}, &Way::part);
        double end = 0; // what is kept at the start has no surface there
        for (const Way& way : ways) {
            const ZelMathPointf behind = from + float(way.part + slack) * (to - from);
            const auto isSeenThrough = [&](const Kept& other) { return &other == kept || other.Holds(behind, 0); };
            const Kept* other = m_innermost.get();
            if (way.part > end + slack) {
                while (other && isSeenThrough(*other)) other = other->outer.get();
                if (!other) entries.push_back(way);
            }
            end = std::max(end, way.end);
        }
    }
    std::ranges::sort(entries, {}, &Entry::part);
    return entries;
}

bool VisibleSpace::HasNone(const ZelMathPointf& center, float radius) const
{
    const auto isBeside = [&](const Cell& cell) {
        return std::any_of(cell.begin(), cell.end(),
                           [&](const Plane& plane) { return plane.DistanceTo(center) > radius; });
    };
    for (const Kept* kept = m_innermost.get(); kept; kept = kept->outer.get())
        if (std::all_of(kept->cells.begin(), kept->cells.end(), isBeside)) return true;
    return false;
}

bool VisibleSpace::CutBy(const Cell& cell, float slack, Outline& outline)
{
    Outline left;
    for (const Plane& plane : cell) {
        const size_t count = outline.size(), sides = count > 2 ? count : count - 1; // the last one closes an outline
        left.clear();
        for (size_t i = 0; i < count; ++i) {
            const ZelMathPointf &from = outline[i], &to = outline[(i + 1) % count];
            const double fromHere = plane.DistanceTo(from) - slack, fromThere = plane.DistanceTo(to) - slack;
            if (fromHere <= 0) left.push_back(from);
            if (i < sides && (fromHere <= 0) != (fromThere <= 0))
                left.push_back(from + float(fromHere / (fromHere - fromThere)) * (to - from));
        }
        if (left.empty()) return false;
        std::swap(outline, left);
    }
    return true;
}
