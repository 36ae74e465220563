#pragma once

#include "platform/framework/ZelBaseUnknown.h"

// The component "WQSErrorReporter" of the application tells the user what went wrong while a scene was written.
inline constexpr IID IID_ZelIWQSErrorReporter = {
    0xd7e01c6e, 0xbca3, 0x41a9, {0xa0, 0x74, 0x2a, 0xe4, 0x0c, 0xb3, 0x3d, 0xa8}};
class ZelIWQSErrorReporter : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIWQSErrorReporter, IID_ZelIWQSErrorReporter)
    virtual HRESULT ReportError(const char* key, const char* catalogue, void* parameters) = 0;
};

// Where the application has such a component. The key is that of a message, or the name of the component whose data
// couldn't be written.
void ZelReportWqsError(const char* key);
