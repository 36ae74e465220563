#pragma once

#include "kernel/filters/ZelVisContextFilterValue.h"
#include "kernel/filters/ZelVisFilter.h"

class ZelPathElement;
class ZelVisContextFilterStrategy;
class l_ZelVisContextFilter;

// Changes how the reps below given paths of the model are shown. In negative mode it hides all others, but for those on
// the way to them, lights and highlights. New paths count from the next frame on; a walk under way goes on with what it
// has started with.
class ZelVisContextFilter : public ZelVisFilter {
public:
    // Without a strategy a constructed one does nothing, and Create answers null.
    ZelVisContextFilter(ZelVisContextFilterStrategy* strategy, unsigned int negativeMode);
    static ZelVisContextFilter* Create(ZelVisContextFilterStrategy* strategy, unsigned int negativeMode);
    bool IsATypeOfFilter(unsigned int type) override;
    static const unsigned int _sZelVisContextFilterType;

    HRESULT AddPath(ZelPathElement* path, const ZelVisContextFilterValue& value); // a path that is there: new value
    HRESULT RemovePath(ZelPathElement* path); // E_FAIL when neither it nor anything below it is there
    void Empty();
    HRESULT IsPathVisible(ZelPathElement* path) const; // S_OK: the filter doesn't hide it

private:
    ~ZelVisContextFilter() override;
    l_ZelVisContextFilter* Letter() const;
};
