#pragma once

namespace zel {
// Marks the bags in which a viewpoint holds its reps. Frames walk these bags, too; other walks begin below them.
class ViewpointBag {
protected:
    virtual ~ViewpointBag() = default;
};
}
