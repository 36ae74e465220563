#include "kernel/streaming/ZelIWQSErrorReporter.h"

#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelTie.h"

void ZelReportWqsError(const char* key)
{
    void* found = nullptr;
    ZelInstantiateComponent("WQSErrorReporter", IID_ZelIWQSErrorReporter, &found);
    const auto reporter =
        ZelRef<ZelIWQSErrorReporter>::Take(static_cast<ZelIWQSErrorReporter*>(static_cast<ZelBaseUnknown*>(found)));
    if (reporter) reporter->ReportError(key, "ZelReadWriteWQSErrors", nullptr);
}
