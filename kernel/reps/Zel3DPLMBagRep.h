#pragma once

#include "kernel/reps/Zel3DBagRep.h"

// A bag with a rendering style for each set of styles; 0 for none. It goes by the class name of its base.
class Zel3DPLMBagRep : public Zel3DBagRep {
public:
    static constexpr unsigned int SetCount = 4;
    Zel3DPLMBagRep();
    ~Zel3DPLMBagRep() override;
    void SetPLMRenderingStyle(unsigned int set, unsigned int style);
    unsigned int GetPLMRenderingStyle(unsigned int set) override;

private:
    unsigned int m_styles[SetCount] = {};
};
