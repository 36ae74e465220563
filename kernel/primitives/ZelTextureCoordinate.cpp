/*
 * Keeps texture coordinate arrays in a list keyed by the address of the mapping operator, with at
 * most one entry for each. All access goes through a linear Find. The entries own their arrays, so
 * replacing or removing one frees its array and ends pointers got from GetCoordinates.
 */
#include "kernel/primitives/ZelTextureCoordinate.h"

#include <algorithm>

std::vector<ZelTextureCoordinate::Entry>::iterator ZelTextureCoordinate::Find(const ZelMappingOperator& mapping)
{
    return std::find_if(m_entries.begin(), m_entries.end(),
                        [&](const Entry& entry) { return entry.mapping == &mapping; });
}

void ZelTextureCoordinate::AddCoordinates(float* coordinates, int dimension, const ZelMappingOperator& mapping)
{
    // Takes ownership before anything else, so the array is freed even if the list can't grow. The
    // entry starts unflagged: one added after the flagging is dropped by the next
    // RemoveAllUnflaggedCoordinates.
    Entry added{&mapping, std::unique_ptr<float, Free>(coordinates), dimension, false};
    if (const auto entry = Find(mapping); entry != m_entries.end())
        *entry = std::move(added);
    else
        m_entries.push_back(std::move(added));
}

void ZelTextureCoordinate::GetCoordinates(const ZelMappingOperator& mapping, float*& coordinates, int& dimension) const
{
    // The cast only lets a const method use Find; nothing is changed through the iterator.
    const auto entry = const_cast<ZelTextureCoordinate*>(this)->Find(mapping);
    const bool exists = entry != m_entries.end();
    coordinates = exists ? entry->coordinates.get() : nullptr;
    dimension = exists ? entry->dimension : 0;
}

void ZelTextureCoordinate::RemoveCoordinates(const ZelMappingOperator& mapping)
{
    if (const auto entry = Find(mapping); entry != m_entries.end()) m_entries.erase(entry);
}

void ZelTextureCoordinate::ResetAllFlags()
{
    for (Entry& entry : m_entries) entry.isUsed = false;
}

void ZelTextureCoordinate::FlagCoordinates(const ZelMappingOperator& mapping)
{
    if (const auto entry = Find(mapping); entry != m_entries.end()) entry->isUsed = true;
}

void ZelTextureCoordinate::RemoveAllUnflaggedCoordinates()
{
    std::erase_if(m_entries, [](const Entry& entry) { return !entry.isUsed; });
}
