#pragma once

#include <memory>

class ZelEPickingAlgo;

// How simple picks of a window go about their work.
class ZelPickOptions {
public:
    virtual ~ZelPickOptions() = default;
    void SetSimplePickWindowSize(int) {} // a setting of the user, which applications can't change
    void GetSimplePickWindowSize(int& pixels);
    void SetSubSubElementsModeForSimplePick(const int bits) { m_subSubElements = bits; } // of ZelSubSubElementsBit
    void GetSubSubElementsModeForSimplePick(int& bits) { bits = m_subSubElements; }

private:
    int m_subSubElements = 0;
};

// With the algorithm of a window. Copies have none, nor what the source was set to: both belong to one window.
class ZelVizPickOptions : public ZelPickOptions {
public:
    ZelVizPickOptions();
    ZelVizPickOptions(const ZelVizPickOptions&);
    ZelVizPickOptions& operator=(const ZelVizPickOptions& other);
    ~ZelVizPickOptions() override;
    void SetPickingAlgo(ZelEPickingAlgo* algorithm); // takes it over; null changes nothing
    void GetPickingAlgo(ZelEPickingAlgo*& algorithm) { algorithm = m_algorithm.get(); }

private:
    std::unique_ptr<ZelEPickingAlgo> m_algorithm;
};
