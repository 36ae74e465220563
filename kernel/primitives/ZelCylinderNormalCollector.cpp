/*
 * Hands out shared sets of cylinder normals, so that equal requests get the same object. A map
 * finds the sets by their rounded base vectors and number of sides, but holds them weakly: the
 * callers own them, and the last one to let go also removes the map entry. One mutex guards the
 * map, and no set is computed or deleted while it is held.
 */
#include "kernel/primitives/ZelCylinderNormalCollector.h"

#include <array>
#include <map>
#include <mutex>

using namespace zel;

namespace {
// Vectors that differ by rounding only have the same key, but for a few that then get a set of their own.
using Key = std::array<int, 7>;

Key KeyOf(const ZelMathVectorf& first, const ZelMathVectorf& second, int sides)
{
    // Keeps four decimals: 0.70711 and 0.70714 both become 7071.
    const auto rounded = [](float component) { return int(std::lround(component * 1e4f)); };
    return {sides,
            rounded(first.x),
            rounded(first.y),
            rounded(first.z),
            rounded(second.x),
            rounded(second.y),
            rounded(second.z)};
}

struct Collector {
    std::mutex mutex;
    std::map<Key, std::weak_ptr<const CylinderNormals>> sets;
};

Collector& GetCollector()
{
    static auto& collector = *new Collector; // cylinders may end after static objects
    return collector;
}
}

std::shared_ptr<const CylinderNormals> ZelCylinderNormalCollector::AddNormalSet(const ZelMathVectorf& first,
                                                                                const ZelMathVectorf& second, int sides)
{
    Collector& collector = GetCollector();
    const Key key = KeyOf(first, second, sides);
    {
        const std::scoped_lock lock(collector.mutex);
        if (const auto known = collector.sets.find(key); known != collector.sets.end())
            if (std::shared_ptr<const CylinderNormals> shared = known->second.lock()) return shared;
    }

    // What isn't kept ends without the lock, which its end takes.
    auto made = std::make_unique<CylinderNormals>(CylinderNormals{first, second, {}});
    for (int i = 0; i < sides; ++i) {
        // With 4 sides the angles are 0, 90, 180 and 270 degrees, which gives first, second,
        // -first and -second.
        const double angle = Zel2PI * i / sides;
        made->normals.push_back(float(std::cos(angle)) * first + float(std::sin(angle)) * second);
    }
    // The deleter runs when the last owner lets go. Another thread may have put a new set under
    // the same key by then, so only an expired entry is erased.
    const std::shared_ptr<const CylinderNormals> shared(made.release(), [key](const CylinderNormals* set) {
        delete set;
        const std::scoped_lock lock(GetCollector().mutex);
        const auto entry = GetCollector().sets.find(key);
        if (entry != GetCollector().sets.end() && entry->second.expired()) GetCollector().sets.erase(entry);
    });
    // Declared after shared, so the lock is released before shared ends. In the other order, a set
    // that lost the race would call its deleter with the mutex still held and block.
    const std::scoped_lock lock(collector.mutex);
    std::weak_ptr<const CylinderNormals>& known = collector.sets[key];
    if (std::shared_ptr<const CylinderNormals> other = known.lock()) return other; // of another thread
    known = shared;
    return shared;
}

size_t ZelCylinderNormalCollector::GetCount()
{
    const std::scoped_lock lock(GetCollector().mutex);
    return GetCollector().sets.size();
}
