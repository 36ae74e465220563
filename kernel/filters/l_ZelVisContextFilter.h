#pragma once

#include "kernel/filters/ZelVisContextFilterValue.h"
#include "kernel/filters/l_ZelVisFilter.h"
#include "platform/framework/ZelRef.h"
#include "platform/threads/ZelMutex.h"

#include <map>
#include <memory>
#include <vector>

class ZelBaseUnknown;
class ZelPathElement;
class ZelVisContextFilterStrategy;

// The paths belong to the thread that edits the scene. Walks on any thread work with a tree of their reps that never
// changes: a new one takes its place.
class l_ZelVisContextFilter : public l_ZelVisFilter {
public:
    l_ZelVisContextFilter(ZelVisContextFilterStrategy& strategy, unsigned int negativeMode);
    void AddPath(ZelPathElement& path, ZelVisContextFilterValue value);
    HRESULT RemovePath(ZelPathElement& path);
    void Empty();
    bool IsPathVisible(ZelPathElement& path) const;

    void Push(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    void Pop(ZelRepRender& render, ZelVisFiltersStack& stack) override;
    bool Update() override; // finds the reps of new paths, and of those whose reps have gone elsewhere
    HRESULT Publish(ZelVisPublisher& publisher) override;

private:
    using Objects = std::vector<const ZelBaseUnknown*>; // of a path, from the root
    struct Path;
    struct Node;
    class Walk;
    ~l_ZelVisContextFilter() override;
    static Objects GetObjects(ZelPathElement& path);
    bool IsOnTheWay(const Objects& objects) const; // to a path, or one itself
    std::shared_ptr<const Node> GetTree();
    void PublishObjects(ZelVisPublisher& publisher, const Objects& father) const;

    const ZelRef<ZelVisContextFilterStrategy> m_strategy;
    const bool m_negative;
    std::map<Objects, std::unique_ptr<Path>> m_paths; // those that begin alike stand together
    unsigned int m_added = 0;
    std::shared_ptr<const Node> m_tree; // null after a change
    mutable ZelMutex m_mutex;           // of the paths' reps and values, and the tree
};
