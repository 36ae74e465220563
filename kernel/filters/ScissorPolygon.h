#pragma once

namespace zel {
// The outline of a scissor as renders take it: the number of points, which is negative while the outline isn't drawn,
// then two floats for each. Frames in flight go on with the points that they have started with.
class ScissorPolygon {
public:
    ScissorPolygon() = default;
    ScissorPolygon(const ScissorPolygon& other) { *this = other; }
    ScissorPolygon& operator=(const ScissorPolygon& other);
    ~ScissorPolygon() { Take(nullptr); }

    bool Set(int count, const float* points, bool outlined); // without points there is none; false: nothing changed
    void SetOutlined(bool outlined);
    bool IsOutlined() const { return m_floats && m_floats[0] > 0; }
    float* Get() const { return m_floats; } // or null
    float* GetPoints() const { return m_floats ? m_floats + 1 : nullptr; }
    int GetCount() const;

private:
    void Take(float* floats);
    float* m_floats = nullptr; // from malloc
};
}
