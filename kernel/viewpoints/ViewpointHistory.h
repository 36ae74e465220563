#pragma once

#include "platform/framework/ZelRef.h"

#include <vector>

namespace zel {
// The last views of a viewpoint, browsed back and forth: a view saved after steps back takes the place of those ahead.
// It lives as long as the viewpoint, and is the same in all viewers that show it.
template<class Viewpoint> class ViewpointHistory {
public:
    static constexpr int Capacity = 20;

    void Save(const Viewpoint& viewpoint)
    {
        m_views.resize(m_views.size() - m_back);
        m_back = 0;
        if (m_views.size() == Capacity) m_views.erase(m_views.begin());
        m_views.push_back(ZelRef<Viewpoint>::Take(new Viewpoint(viewpoint)));
    }
    bool Shows(const Viewpoint& viewpoint, const auto&... window) const // on the displayed page
    {
        return !m_views.empty() && m_views[m_views.size() - 1 - m_back]->IsLike(viewpoint, window...);
    }
    bool HasPrevious(bool isNewer = false) const // than all that is saved: the view has changed since
    {
        return m_back + !isNewer < int(m_views.size());
    }
    bool HasNext() const { return m_back > 0; }
    Viewpoint& Step(int back) // 1 or -1, when there is one
    {
        m_back += back;
        return *m_views[m_views.size() - 1 - m_back];
    }

private:
    std::vector<ZelRef<Viewpoint>> m_views;
    int m_back = 0; // from the newest to the displayed one
};
}
