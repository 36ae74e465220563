#include "kernel/filters/ZelVisFilter.h"

#include "kernel/filters/ZelVisFilterBeforeDrawData.h"
#include "kernel/filters/ZelVisFilterWeakRef.h"
#include "kernel/filters/l_ZelVisFilter.h"
#include "kernel/reps/ZelRep.h"

namespace {
std::atomic<unsigned> s_lastChange;
}

ZelVisFilter::ZelVisFilter() : m_change(++s_lastChange) {}

ZelVisFilter::~ZelVisFilter()
{
    if (m_weakRef) m_weakRef->KillRef();
}

void ZelVisFilter::Release()
{
    if (--m_references == 0) delete this;
}

ZelVisFilterWeakRef* ZelVisFilter::GetWeakRef()
{
    if (!m_weakRef) m_weakRef = ZelRef<ZelVisFilterWeakRef>::Take(ZelVisFilterWeakRef::Create(this));
    return ZelRef<ZelVisFilterWeakRef>(m_weakRef).Detach();
}

void ZelVisFilter::SetLetter(l_ZelVisFilter* letter) { m_letter = ZelRef<l_ZelVisFilter>::Share(letter); }

unsigned int ZelVisFilter::NewType()
{
    static std::atomic<unsigned int> last{_sZelVisFilterType};
    return ++last;
}

void ZelVisFilter::ActivateAutomaticUpdate()
{
    if (!m_updateJob) m_updateJob = ZelRef<ZelVisFilterBeforeDrawData>::Take(ZelVisFilterBeforeDrawData::Create(this));
}

ZelVisFilterBeforeDrawData* ZelVisFilter::GiveUpdateData()
{
    return ZelRef<ZelVisFilterBeforeDrawData>(m_updateJob).Detach();
}

void ZelVisFilter::Update()
{
    if (m_letter && m_letter->Update()) Changed();
}

void ZelVisFilter::Push(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    if (m_letter) m_letter->Push(render, stack);
}

void ZelVisFilter::Pop(ZelRepRender& render, ZelVisFiltersStack& stack)
{
    if (m_letter) m_letter->Pop(render, stack);
}

void ZelVisFilter::AddBounds(Zel3DBoundingSphere& bounds) const
{
    if (m_letter) m_letter->AddBounds(bounds);
}

void ZelVisFilter::Changed()
{
    m_change = ++s_lastChange;
    for (int i = 0; ZelRep* const bag = m_bags[i]; ++i) bag->SetInvalid();
}

HRESULT ZelVisFilter::Publish(ZelVisPublisher& publisher)
{
    if (!m_letter) return E_FAIL;
    m_letter->Publish(publisher);
    return S_OK; // a publisher that refuses an element is no failure of the filter
}

void ZelVisFilter::DesactivateStreaming()
{
    if (m_letter) m_letter->DesactivateStreaming();
}

bool ZelVisFilter::IsStreamed() const { return m_letter && m_letter->IsStreamed(); }

HRESULT ZelVisFilter::Stream(ZelStreamer& streamer, int withTag)
{
    return m_letter ? m_letter->Stream(streamer, withTag) : E_FAIL;
}

void ZelVisFilter::UnStream(ZelStreamer& streamer)
{
    if (m_letter) m_letter->UnStream(streamer);
}
