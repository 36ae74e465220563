#pragma once

#include "platform/framework/ZelBaseUnknown.h"

#include <atomic>

// Root of the kernel's internal objects: shared by reference count, known by class name, without interfaces.
class ZelVizBaseIUnknown {
    ZEL_ROOT_CLASS(ZelVizBaseIUnknown)
    ZelVizBaseIUnknown() = default;
    ZelVizBaseIUnknown(const ZelVizBaseIUnknown&) {} // a copy starts with a count of its own, 1
    ZelVizBaseIUnknown& operator=(const ZelVizBaseIUnknown&) { return *this; }
    virtual ~ZelVizBaseIUnknown() = default;

    virtual HRESULT QueryInterface(const GUID&, void**) { return E_FAIL; }
    virtual uint32_t AddRef() { return ++m_references; }
    virtual uint32_t Release(); // at 0 deletes the object
    virtual int IsNull() const { return 0; }

private:
    std::atomic<uint32_t> m_references{1};
};
