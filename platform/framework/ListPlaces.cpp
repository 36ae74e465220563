#include "platform/framework/ListPlaces.h"

#include <algorithm>

using namespace zel;

void ListPlaces::Take(std::vector<std::pair<const void*, int>>&& places)
{
    std::ranges::sort(places);
    m_places = std::move(places);
    m_steps = 0;
}

int ListPlaces::Find(const void* item) const
{
    const auto at = std::ranges::lower_bound(m_places, std::pair(item, 0));
    return at != m_places.end() && at->first == item ? at->second : -1;
}

void ListPlaces::Forget() { m_places = {}; }
