#pragma once

namespace zel {
// What is known of the curve behind the points of an edge or a line: its parameter and its tangent at each point.
// Points may come later or change, so whoever asks says how many there are now, and gets null for another number.
class CurveData {
public:
    CurveData() = default;
    CurveData(const float* parameters, int count); // copied
    CurveData(const CurveData& other);
    CurveData& operator=(const CurveData&) = delete;
    ~CurveData();

    float* GetParameters(int count) const { return count == m_parameterCount ? m_parameters : nullptr; }
    float* GetTangents(int count) const { return count == m_tangentCount ? m_tangents : nullptr; } // three floats each
    int GetTangentCount() const { return m_tangentCount; }
    void SetTangents(float* tangents, int count); // taken over, from operator new
    void CopyTangents(const float* tangents, int count);

private:
    float* m_parameters = nullptr;
    float* m_tangents = nullptr;
    int m_parameterCount = 0, m_tangentCount = 0;
};
}
