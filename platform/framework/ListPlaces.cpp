#include "platform/framework/ListPlaces.h"

#include <algorithm>

using namespace zel;

void ListPlaces::Take(std::vector<std::pair<const void*, int>>&& places)
{
    std::ranges::sort(places);
    m_places = std::move(places);
    m_extent = GetKnown();
    m_finds = 0;
    m_steps = 0;
}

int ListPlaces::Find(const void* item) const
{
    const auto at = std::ranges::lower_bound(m_places, std::pair(item, 0));
    return at != m_places.end() && at->first == item ? at->second : -1;
}

void ListPlaces::Forget()
{
    if (m_places.empty()) return;
    // Whoever looks at the list after each removal gains nothing from knowing them.
    constexpr int enough = 500; // finds, which save as much as it takes to learn all places
    constexpr long longest = 1L << 20;
    m_patience = m_finds < enough ? std::min(2 * m_patience, longest) : Patience;
    m_places = {};
}
