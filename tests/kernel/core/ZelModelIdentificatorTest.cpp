/*
 * Shows that an identificator holds one value, an address or an integer, which a later store
 * replaces and a copy carries over whole.
 */
#include "kernel/core/ZelModelIdentificator.h"

#include <gtest/gtest.h>

TEST(ZelModelIdentificator, KeepsWhateverWasStoredLastAndCopiesAddressesWhole)
{
    ZelBaseUnknown object;
    ZelModelIdentificator id(7);
    EXPECT_EQ(id.GetVoidId(), reinterpret_cast<void*>(7));
    // An integer is readable as an address but never passes for an object.
    EXPECT_EQ(id.GetObject(), nullptr);

    id.SetModelId(&object);
    id.SetModelId(static_cast<ZelBaseUnknown*>(nullptr)); // changes nothing
    const ZelModelIdentificator copy(id);
    ZelModelIdentificator assigned;
    assigned = id;
    EXPECT_EQ(copy.GetId(), &object);
    EXPECT_EQ(assigned.GetObject(), &object);

    id.SetModelId(-1);
    EXPECT_EQ(id.GetIntId(), -1);
}
