#include "kernel/selection/ZelPathElement.h"

#include "kernel/selection/ZelISearchObject.h"
#include "kernel/selection/ZelPathElementGC.h"
#include "platform/framework/ZelTie.h"

#include <algorithm>

namespace {

ZelPathElement* s_current = nullptr;

ZelBaseUnknown* GetImplementation(const ZelBaseUnknown* object)
{
    return object ? const_cast<ZelBaseUnknown*>(object)->GetImpl(0) : nullptr;
}

} // namespace

ZelPathElement::Level::Level(const Level& other) : object(other.object), brothers(other.brothers)
{
    for (int i = 0; i < brothers.Count(); ++i) brothers[i]->AddRef();
}

void ZelPathElement::Level::RemoveBrothersFrom(int first)
{
    m_known.clear();
    while (brothers.Count() > first) brothers.RemoveAt(brothers.Count() - 1)->Release();
}

// Whoever selects everything adds them by thousands.
bool ZelPathElement::Level::HasBrother(const ZelBaseUnknown* brother)
{
    constexpr int many = 32;
    const int count = brothers.Count();
    if (count < many || isHandedOut) return brothers.Locate(brother) >= 0;
    if (m_known.size() != size_t(count)) m_known = {brothers.Items(), brothers.Items() + count};
    return !m_known.insert(brother).second;
}

ZelPathElement::ZelPathElement(const ZelBaseUnknown* object)
{
    ZelPathElement::AddChildElement(object);
    ZelPathElementGC::Begin(*this);
}

ZelPathElement::ZelPathElement(const ZelPathElement& other)
    : ZelBaseUnknown(other), m_comparesLeaves(other.m_comparesLeaves), m_length(other.m_length), m_level(other.m_level),
      m_brother(other.m_brother), m_searchOffset(other.m_searchOffset)
{
    CopyLevels(other);
    ZelPathElementGC::Begin(*this);
}

ZelPathElement& ZelPathElement::operator=(const ZelPathElement& other)
{
    if (this == &other) return *this;
    m_context = ZelVisInteractiveContextNone;
    m_comparesLeaves = other.m_comparesLeaves;
    m_length = other.m_length;
    m_searchOffset = other.m_searchOffset;
    MoveTo(0, 0);
    CopyLevels(other);
    return *this;
}

ZelPathElement::~ZelPathElement()
{
    ZelPathElementGC::End(*this);
    if (s_current == this) s_current = nullptr;
}

uint32_t ZelPathElement::AddRef()
{
    const uint32_t count = ZelBaseUnknown::AddRef();
    ZelPathElementGC::Count(this, count);
    return count;
}

uint32_t ZelPathElement::Release()
{
    const ZelPathElement* const self = this; // may be gone after the call
    const uint32_t count = ZelBaseUnknown::Release();
    ZelPathElementGC::Count(self, count);
    return count;
}

ZelPathElement* ZelPathElement::Clone() { return new ZelPathElement(*this); }

void ZelPathElement::CopyLevels(const ZelPathElement& other)
{
    std::vector<std::unique_ptr<Level>> levels;
    for (const auto& level : other.m_levels) levels.push_back(std::make_unique<Level>(*level));
    m_levels.swap(levels); // the old ones are released last: both paths may share objects
}

void ZelPathElement::AddChildElement(const ZelBaseUnknown* child, const ZelBaseUnknown* father)
{
    ZelBaseUnknown* object = GetImplementation(child);
    if (!object || Locate(object) >= 0) return;
    const int above = father ? Locate(GetImplementation(father)) : GetCount() - 1;
    if (!father || above >= 0) Insert(above + 1, object);
}

void ZelPathElement::AddFatherElement(const ZelBaseUnknown* father, const ZelBaseUnknown* child)
{
    ZelBaseUnknown* object = GetImplementation(father);
    if (!object || Locate(object) >= 0) return;
    const int below = child ? Locate(GetImplementation(child)) : 0;
    if (below >= 0) Insert(below, object);
}

void ZelPathElement::Insert(int level, ZelBaseUnknown* object)
{
    m_levels.insert(m_levels.begin() + level, std::make_unique<Level>(object));
    m_length = GetCount();
    MoveTo(level, -1);
}

void ZelPathElement::AddBrotherElement(const ZelBaseUnknown* brother, const ZelBaseUnknown* element)
{
    ZelBaseUnknown* object = GetImplementation(brother);
    if (!object || (element && !FindElement(element))) return;
    if (m_level < 0 || m_level >= GetCount()) return;
    if (m_levels[m_level]->HasBrother(object)) return;
    list<ZelBaseUnknown>& brothers = m_levels[m_level]->brothers;

    m_brother = element ? m_brother + 1 : brothers.Count();
    object->AddRef();
    brothers.Insert(m_brother, object);
}

void ZelPathElement::RemoveElement(const ZelBaseUnknown* object)
{
    ZelBaseUnknown* wanted = GetImplementation(object);
    if (!wanted) return;

    if (const int at = Locate(wanted); at >= 0) {
        const std::unique_ptr<Level> removed = std::move(m_levels[at]); // released when the path is whole again
        m_levels.erase(m_levels.begin() + at);
        m_length = GetCount();
        if (m_level >= at) --m_level;
        if (m_levels.empty()) m_level = -1; // also after a walk
        const bool stands = m_level >= 0 && m_level < GetCount();
        m_brother = stands ? m_levels[m_level]->brothers.Count() - 1 : -1;
        return;
    }
    for (int level = 0; level < GetCount(); ++level) {
        const int at = m_levels[level]->brothers.Locate(wanted);
        if (at < 0) continue;
        if (m_level == level) m_brother = std::min(m_brother, at - 1);
        m_levels[level]->RemoveBrothersFrom(at);
        return;
    }
}

void ZelPathElement::Last()
{
    if (m_length > 1) --m_length;
}

void ZelPathElement::Next()
{
    if (m_length < GetCount()) ++m_length;
}

void ZelPathElement::Reverse() { std::reverse(m_levels.begin(), m_levels.end()); }

ZelBaseUnknown* ZelPathElement::NextChildElement()
{
    if (m_level >= m_length) return nullptr;
    MoveTo(m_level + 1, -1);
    return GetMain(m_level);
}

ZelBaseUnknown* ZelPathElement::NextFatherElement()
{
    if (m_level < 0) return nullptr;
    MoveTo(m_level - 1, -1);
    return GetMain(m_level);
}

ZelBaseUnknown* ZelPathElement::NextRightElement()
{
    if (m_level >= m_length) return nullptr;
    if (m_level >= 0)
        if (ZelBaseUnknown* brother = m_levels[m_level]->brothers[++m_brother]) return brother;
    MoveTo(m_level + 1, -1);
    return GetMain(m_level);
}

ZelBaseUnknown* ZelPathElement::NextLeftElement()
{
    if (m_level < 0) return nullptr;
    if (m_brother >= 0)
        --m_brother;
    else if (--m_level >= 0 && m_level < GetCount())
        m_brother = m_levels[m_level]->brothers.Count() - 1;
    return GetObject({m_level, m_brother});
}

ZelBaseUnknown* ZelPathElement::CurrentElement() const
{
    if (m_level < 0 || m_level >= m_length) return nullptr;
    return m_brother < 0 ? GetMain(m_level) : m_levels[m_level]->brothers[m_brother];
}

ZelBaseUnknown* ZelPathElement::CurrentBigBrother() const { return GetMain(m_level); }

void ZelPathElement::GetPosition(int* level, int* brother) const
{
    if (level) *level = m_level;
    if (brother) *brother = m_brother;
}

int ZelPathElement::FindElement(const ZelBaseUnknown* object)
{
    const ZelBaseUnknown* wanted = GetImplementation(object);
    if (!wanted) return 0;
    if (const int at = Locate(wanted); at >= 0) {
        MoveTo(at, -1);
        return 1;
    }
    for (int level = 0; level < GetCount(); ++level)
        if (const int at = m_levels[level]->brothers.Locate(wanted); at >= 0) {
            MoveTo(level, at);
            return 1;
        }
    return 0;
}

list<ZelBaseUnknown>* ZelPathElement::BrotherList(const ZelBaseUnknown* object)
{
    const int at = Locate(GetImplementation(object));
    if (at < 0) return nullptr;
    m_levels[at]->isHandedOut = true;
    return &m_levels[at]->brothers;
}

std::unique_ptr<list<ZelBaseUnknown>> ZelPathElement::ChildrenList(const ZelBaseUnknown* object) const
{
    const int at = Locate(GetImplementation(object));
    if (at < 0 || at + 1 >= m_length) return nullptr;
    const Level& below = *m_levels[at + 1];
    auto children = std::make_unique<list<ZelBaseUnknown>>();
    children->Append(below.object.Get());
    for (int i = 0; i < below.brothers.Count(); ++i)
        if (below.brothers[i] != below.object.Get()) children->Append(below.brothers[i]);
    return children;
}

bool ZelPathElement::operator==(const ZelPathElement& other) const
{
    if (GetCount() != other.GetCount()) return false;
    for (int i = 0; i < GetCount(); ++i) {
        if (GetMain(i) == other.GetMain(i)) continue;
        const bool leaf = i + 1 == GetCount();
        if (!leaf || !m_comparesLeaves || !GetMain(i)->IsEqual(other.GetMain(i))) return false;
    }
    return true;
}

// --- Searches ---

template<class Found> ZelPathElement::Place ZelPathElement::FindFrom(int offset, Found found) const
{
    for (int level = m_length - 1; level >= 0; --level)
        for (int brother = m_levels[level]->brothers.Count() - 1; brother >= -1; --brother)
            if (offset-- <= 0 && found(GetObject({level, brother}))) return {level, brother};
    return {};
}

ZelBaseUnknown* ZelPathElement::GetObject(const Place& place) const
{
    return place.brother < 0 ? GetMain(place.level) : m_levels[place.level]->brothers[place.brother];
}

ZelBaseUnknown* ZelPathElement::FindElement(const GUID& iid)
{
    void* answer = nullptr;
    const Place place =
        FindFrom(0, [&](ZelBaseUnknown* object) { return object->QueryInterface(iid, &answer) == S_OK && answer; });
    if (place.level < 0) return nullptr;
    MoveTo(place.level, place.brother);
    return static_cast<ZelBaseUnknown*>(answer);
}

ZelBaseUnknown* ZelPathElement::SearchObject(const char* className)
{
    const ZelMetaClass* const wanted = QueryMetaObject(className);
    return wanted ? FindElement(wanted->GetClassId()) : nullptr;
}

HRESULT ZelPathElement::Search(const GUID& iid, void** out)
{
    if (!out) return E_INVALIDARG;
    *out = FindElement(iid);
    return *out ? S_OK : E_NOINTERFACE;
}

void ZelPathElement::SetOffsetForSearch(int delta) { m_searchOffset = std::max(m_searchOffset + delta, 0); }

namespace {
bool IsAnswered(ZelBaseUnknown* object, const char* className)
{
    return bool(ZelRef<ZelBaseUnknown>::Take(object->QueryInterface(className)));
}
}

ZelPathElement* ZelPathElement::GetSubPath(const char* className) const
{
    return CopyDownTo(FindFrom(0, [&](ZelBaseUnknown* object) { return IsAnswered(object, className); }));
}

ZelPathElement* ZelPathElement::GetSubPath(const ZelListValZelString names, int& nameIndex) const
{
    if (m_searchOffset > 0) {
        const Place start = FindFrom(m_searchOffset, [](ZelBaseUnknown*) { return true; });
        list<ZelBaseUnknown> none, &brothers = start.level < 0 ? none : m_levels[start.level]->brothers;
        int others = brothers.Count(); // those behind them have their place
        for (int name = 1; name <= names.Size(); ++name)
            for (int i = others - 1; i >= 0; --i) {
                if (!IsAnswered(brothers[i], names[name])) continue;
                ZelBaseUnknown* const moved = brothers[i];
                brothers.Replace(i, brothers[--others]);
                brothers.Replace(others, moved);
            }
    }
    nameIndex = -1;
    return CopyDownTo(FindFrom(m_searchOffset, [&](ZelBaseUnknown* object) {
        for (int name = 1; name <= names.Size() && nameIndex < 0; ++name)
            if (IsAnswered(object, names[name])) nameIndex = name;
        return nameIndex > 0;
    }));
}

ZelPathElement* ZelPathElement::CopyDownTo(const Place& place) const
{
    ZelPathElement* const copy = place.level < 0 ? nullptr : const_cast<ZelPathElement*>(this)->Clone();
    if (!copy) return nullptr;
    const auto object = ZelRef<ZelBaseUnknown>::Share(GetObject(place));
    copy->m_levels.resize(size_t(place.level));
    for (const auto& level : copy->m_levels) level->RemoveBrothersFrom(0);
    copy->m_length = place.level;
    copy->AddChildElement(object.Get());
    return copy;
}

namespace {
class TIEZelISearchObjectZelPathElement final : public ZelTie<ZelISearchObject, ZelPathElement> {
public:
    using ZelTie::ZelTie;
    HRESULT Search(const GUID& iid, void** out) override { return m_target->Search(iid, out); }
};
const ZelFillDictionary s_search(ZelPathElement::MetaObject(), ZelISearchObject::MetaObject(),
                                 ZelMakeTie<TIEZelISearchObjectZelPathElement>);
}

void ZelPathElement::SetCurrent(ZelPathElement& path) { s_current = &path; }
ZelPathElement* ZelPathElement::GetCurrent() { return s_current; }

int ZelPathElement::Locate(const ZelBaseUnknown* implementation) const
{
    if (implementation)
        for (int i = 0; i < GetCount(); ++i)
            if (m_levels[i]->object.Get() == implementation) return i;
    return -1;
}

ZelBaseUnknown* ZelPathElement::GetMain(int level) const
{
    return level >= 0 && level < GetCount() ? m_levels[level]->object.Get() : nullptr;
}
