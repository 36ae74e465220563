#pragma once

#include <atomic>
#include <cstdint>

class ZelRep;

// Points at a rep without keeping it alive: null once the rep has died. A rep has at most one, which its holders share
// and own.
class ZelRepWeakRef {
public:
    explicit ZelRepWeakRef(ZelRep* rep) : m_rep(rep) {} // use ZelRep::GetRepWeakRef
    ZelRepWeakRef(const ZelRepWeakRef&) = delete;
    ZelRepWeakRef& operator=(const ZelRepWeakRef&) = delete;
    virtual ~ZelRepWeakRef();

    uint32_t AddRef() { return ++m_references; }
    uint32_t Release();
    virtual ZelRep* GiveRep() { return m_rep; }
    void SetRep(ZelRep* rep); // the rep's former weak reference, if any, reads null from now on
    void KillRef();

private:
    ZelRep* m_rep;
    std::atomic<uint32_t> m_references{1};
};

// A weak reference as a value.
class ZelRep_WR {
public:
    ZelRep_WR(ZelRep* rep = nullptr);
    ZelRep_WR(const ZelRep_WR& other);
    ~ZelRep_WR();
    ZelRep_WR& operator=(const ZelRep_WR& other);
    ZelRep_WR& operator=(ZelRep* rep) { return *this = ZelRep_WR(rep); }

    ZelRep* GiveRep() const;
    bool operator!() const;
    // A handle whose rep has died differs from every pointer, null included.
    bool operator==(const ZelRep* rep) const;

private:
    ZelRepWeakRef* m_reference;
};
