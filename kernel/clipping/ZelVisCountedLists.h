// The stages of the clipping volume hold lists of counted objects, with one reference for each element.
#pragma once

#include "platform/framework/ZelList.h"

#include <utility>

template<class T> void ZelVisReleaseAll(list<T>& items)
{
    list<T> old;
    std::swap(old, items); // destructors have no memory for a copy
    for (int i = 0; i < old.Count(); ++i)
        if (old[i]) old[i]->Release();
}

// A reference on each element for whoever holds the list.
template<class T> void ZelVisShareAll(const list<T>& items)
{
    for (int i = 0; i < items.Count(); ++i)
        if (items[i]) items[i]->AddRef();
}

// The elements of `source` that aren't null take the place of the old ones.
template<class T> void ZelVisHoldAll(list<T>& held, const list<T>& source)
{
    list<T> taken;
    for (int i = 0; i < source.Count(); ++i)
        if (source[i]) taken.Append(source[i]);
    ZelVisShareAll(taken);
    std::swap(held, taken);
    ZelVisReleaseAll(taken);
}
