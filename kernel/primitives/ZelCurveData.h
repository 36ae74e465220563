#pragma once

// What is known of the curve behind the points of an edge or a line: its parameter and its tangent at each point. Both
// arrays are from operator new, and owned.
class ZelCurveData {
public:
    ZelCurveData() = default;
    ZelCurveData(const float* parameters, int count); // copied
    ZelCurveData(const ZelCurveData&) = delete;
    ZelCurveData& operator=(const ZelCurveData&) = delete;
    ~ZelCurveData();

    float* GetParameters() const { return m_parameters; }
    float* GetTangents() const { return m_tangents; } // three floats a point
    void SetTangents(float* tangents);                // taken over
    void CopyTangents(const float* tangents, int count);

private:
    float* m_parameters = nullptr;
    float* m_tangents = nullptr;
};
