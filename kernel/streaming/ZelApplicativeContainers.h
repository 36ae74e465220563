// Data of other modules in scene files: each has a container of its own beside the scene, written and read by a
// component of the module's name.
#pragma once

#include "platform/framework/ZelBaseUnknown.h"

class ZelListValZelUnicodeString;
class ZelRep;
class ZelWQSContainer;

inline constexpr IID IID_ZelIWQSContainer = {
    0xac11bada, 0xde63, 0x4878, {0xb4, 0xe3, 0xc8, 0x6e, 0x35, 0xa1, 0x33, 0xe0}};
class ZelIWQSContainer : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIWQSContainer, IID_ZelIWQSContainer)
    virtual HRESULT Stream(ZelWQSContainer* container, ZelBaseUnknown* model, ZelRep* rep) = 0;
};

inline constexpr IID IID_ZelIUVRContainerUnstream = {
    0x5f10ff08, 0x2922, 0x4e6f, {0xa1, 0x1d, 0x56, 0x87, 0x9e, 0x7d, 0x20, 0x3b}};
class ZelIUVRContainerUnstream : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIUVRContainerUnstream, IID_ZelIUVRContainerUnstream)
    virtual HRESULT UnStream(ZelWQSContainer* container, ZelBaseUnknown* model, ZelRep* rep) = 0;
};

// Whether a component takes part: the user's settings, of which the low byte counts. A component whose switch was never
// set does take part, though its switch reads 0.
#define SWITCH(Name)                                                                                                   \
    unsigned int ZelGetWQS_##Name();                                                                                   \
    HRESULT ZelSetWQS_##Name(const unsigned int on);
SWITCH(Yx_Model_CommentPage)
SWITCH(Yx_Model_Qzv)
SWITCH(Kq_MBQ)
SWITCH(YxKq_RWK)
SWITCH(Voxels)
#undef SWITCH

// Lets every enabled component write. One that fails is told to the user, and its data aren't in the file.
// Without a model it is that of the rep. S_FALSE while such containers are switched off.
HRESULT ZelFetchApplicativeContainers(ZelRep* rep, ZelWQSContainer* container, ZelBaseUnknown* model);
// Lets those read whose data are there, or only the named ones. S_FALSE when there are none.
HRESULT ZelLoadApplicativeContainers(ZelRep* rep, ZelBaseUnknown* model, ZelWQSContainer* container,
                                     const ZelListValZelUnicodeString* names);
