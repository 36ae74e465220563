#pragma once

#include <vector>

// The outline of a glyph as a font file has it. A line or curve before the first move starts a contour where the pen
// is; contours close themselves.
class ZelBezierGlyph {
public:
    struct Point {
        float x, y;
    };

    void AddMove(Point to);
    void AddLine(Point to);
    void AddQuadratic(Point control, Point to);
    void AddCurve(Point first, Point second, Point to);
    bool IsEmpty() const { return m_points.empty(); }
    int GetContourCount() const { return int(m_segments.size()); }

    // The outline, segment by segment: one point for a move or a line, two control points and the end for a curve.
    enum Segment { Move, Line, Curve };
    template<class Visit> void ForEachSegment(const Visit& visit) const // (Segment, const Point*)
    {
        const Point* p = m_points.data();
        const char* isCurve = m_curves.data();
        for (int count : m_segments) {
            visit(Move, p++);
            for (; count > 0; --count) {
                const Segment segment = *isCurve++ ? Curve : Line;
                visit(segment, p);
                p += segment == Curve ? 3 : 1;
            }
        }
    }

    // The points of each contour, without the first one again at the end.
    void Flatten(double sag, std::vector<int>& sizes, std::vector<float>& points) const;

private:
    void Begin();

    std::vector<Point> m_points; // a start, then one point for a line, three for a curve
    std::vector<char> m_curves;  // for each segment
    std::vector<int> m_segments; // of each contour
    Point m_pen{0, 0};
};
