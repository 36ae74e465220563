#pragma once

#include "kernel/core/ZelVisAdvancedHighlightData.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "platform/framework/ZelRef.h"

class l_ZelVisAdvancedHighlight;

// Highlighted reps get outlines instead of another colour, while a support holds this.
class ZelVisAdvancedHighlight : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisAdvancedHighlight, ZelVizBaseIUnknown)
    static ZelVisAdvancedHighlight* Create(const ZelVisAdvancedHighlightData& data);
    ~ZelVisAdvancedHighlight() override;

    void SetData(const ZelVisAdvancedHighlightData& data);
    const ZelVisAdvancedHighlightData& GetData() const { return m_data; }
    l_ZelVisAdvancedHighlight* GenerateLetter(); // of the next frame; the same until the data are set again

private:
    explicit ZelVisAdvancedHighlight(const ZelVisAdvancedHighlightData& data);

    ZelVisAdvancedHighlightData m_data;
    ZelRef<l_ZelVisAdvancedHighlight> m_letter;
};
