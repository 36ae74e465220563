#include "kernel/images/ZelStatCleaner.h"

#include "platform/framework/ZelMsgCatalog.h"

namespace {
thread_local ZelString pendingKey;
thread_local ZelUnicodeString lastMessage;
}

void ZelStatCleaner::SetError(const char* key) const { pendingKey = key; }

const ZelUnicodeString* ZelStatCleaner::GetLastError() const
{
    lastMessage.Empty();
    if (!pendingKey.IsEmpty())
        lastMessage = ZelMsgCatalog::BuildMessage("ZelPixelImageErrorCatalog", pendingKey, nullptr, pendingKey);
    pendingKey = {};
    return &lastMessage;
}
