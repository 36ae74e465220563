#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"

#include <vector>

class ZelVizBaseCodeExtensionID;

// Base of every protocol, and through it of the objects that implement one for a class of reps. All holders share one
// implementation object: read GetImpl() once, on entry, before anything that may ask for another extension.
class ZelVizBaseCodeExtension : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVizBaseCodeExtension, ZelVizBaseIUnknown)
    ZelVizBaseCodeExtension() = default;
    ZelVizBaseCodeExtension(const ZelVizBaseCodeExtension& other) : ZelVizBaseIUnknown(other) {}
    ZelVizBaseCodeExtension& operator=(const ZelVizBaseCodeExtension&) { return *this; }

    ~ZelVizBaseCodeExtension() override;
    uint32_t Release() override;
    virtual ZelVizBaseCodeExtensionID* GetID() = 0; // what it implements and whom it serves; protocols use GetIDFor

    void* GetImpl(); // the object that the calling thread asked for last, as the pointer that GetExt took
    void SetImpl(void* impl);

    // The implementation of a protocol for a class, with a reference for the caller, or null. The forms with an object
    // and no name try its class and then its bases; they and the plain form load the library that has the answer.
    static ZelVizBaseCodeExtension* GetExt(const ZelVizBaseCodeExtensionID* protocol, const char* className);
    static ZelVizBaseCodeExtension* GetExt(const ZelVizBaseCodeExtensionID* protocol, const char* className,
                                           ZelVizBaseIUnknown* object);
    static ZelVizBaseCodeExtension* GetExt(const ZelVizBaseCodeExtensionID* protocol, const char* className,
                                           ZelBaseUnknown* object);
    static ZelVizBaseCodeExtension* GetExt(const ZelVizBaseCodeExtensionID* protocol, ZelVizBaseIUnknown* object);
    static ZelVizBaseCodeExtension* GetExt(const ZelVizBaseCodeExtensionID* protocol, ZelBaseUnknown* object);

protected:
    // The record that it was made for, or the protocol's for one that was made without.
    ZelVizBaseCodeExtensionID* GetIDFor(ZelVizBaseCodeExtensionID& protocol) { return m_record ? m_record : &protocol; }

private:
    struct Asked {
        unsigned long thread;
        void* impl;
    };
    std::vector<Asked> m_asked;                    // one entry a thread
    void* m_impl = nullptr;                        // of whichever thread asked last
    ZelVizBaseCodeExtensionID* m_record = nullptr; // the record that counts this object as its live one
    friend class ZelVizBaseCodeExtensionID;
};
