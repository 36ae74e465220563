#pragma once

#include "platform/framework/ZelEventSubscriber.h"

class ZelStreamer;

// The surface description that reps carry. Owners share it by a count of its own, which starts at 0: they take it with
// AddReference and give it back with SubReference followed by Destroy.
class ZelGraphicMaterial : public ZelEventSubscriber {
    ZEL_CLASS(ZelGraphicMaterial, ZelBaseUnknown)
    void AddReference() { ++m_owners; }
    void SubReference() { --m_owners; }
    int GetReferenceNumber() const { return m_owners; }
    // Ends a material without owners; frames that still draw it keep it until they have ended. 0: it is gone.
    static int Destroy(ZelGraphicMaterial* material);
    virtual void Destroy() { Destroy(this); }

private:
    int m_owners = 0;
};
