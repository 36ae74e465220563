#include "kernel/reps/ZelRepWeakRef.h"

#include "kernel/reps/ZelRep.h"
#include "platform/threads/ZelMutex.h"

#include <mutex>

namespace {
constinit ZelMutex s_lock; // frames ask reps for theirs, and give them back, on threads of their own
}

ZelRepWeakRef* ZelRep::GetRepWeakRef()
{
    const std::scoped_lock lock(s_lock);
    if (m_weakRef)
        m_weakRef->AddRef();
    else
        m_weakRef = new ZelRepWeakRef(this);
    return m_weakRef;
}

void ZelRep::UnreferenceWeakRef()
{
    const std::scoped_lock lock(s_lock);
    if (m_weakRef) m_weakRef->KillRef();
}

ZelRepWeakRef::~ZelRepWeakRef() { KillRef(); }

uint32_t ZelRepWeakRef::Release()
{
    const std::scoped_lock lock(s_lock);
    const uint32_t left = --m_references;
    if (left == 0) delete this;
    return left;
}

void ZelRepWeakRef::KillRef()
{
    const std::scoped_lock lock(s_lock);
    if (m_rep) m_rep->m_weakRef = nullptr;
    m_rep = nullptr;
}

void ZelRepWeakRef::SetRep(ZelRep* rep)
{
    const std::scoped_lock lock(s_lock);
    if (rep == m_rep) return;
    KillRef();
    if (!rep) return;
    if (rep->m_weakRef) rep->m_weakRef->KillRef();
    rep->m_weakRef = this;
    m_rep = rep;
}

ZelRep_WR::ZelRep_WR(ZelRep* rep) : m_reference(rep ? rep->GetRepWeakRef() : nullptr) {}

ZelRep_WR::ZelRep_WR(const ZelRep_WR& other) : m_reference(other.m_reference)
{
    if (m_reference) m_reference->AddRef();
}

ZelRep_WR::~ZelRep_WR()
{
    if (m_reference) m_reference->Release();
}

ZelRep_WR& ZelRep_WR::operator=(const ZelRep_WR& other)
{
    if (other.m_reference) other.m_reference->AddRef();
    if (m_reference) m_reference->Release();
    m_reference = other.m_reference;
    return *this;
}

ZelRep* ZelRep_WR::GiveRep() const { return m_reference ? m_reference->GiveRep() : nullptr; }

bool ZelRep_WR::operator!() const
{
    const ZelRep* rep = GiveRep();
    return !rep || rep->IsNull();
}

bool ZelRep_WR::operator==(const ZelRep* rep) const
{
    if (!m_reference) return !rep;
    return rep && GiveRep() == rep;
}
