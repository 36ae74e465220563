#include "kernel/reps/ZelRepPath.h"

#include <memory>
#include <unordered_set>

ZelRepPath::ZelRepPath(const ZelRepPath& other) : ZelRepPath(other.m_viewpoint)
{
    *this = other;
    m_manipulated = other.m_manipulated;
    m_context = other.m_context;
    m_mesh = other.m_mesh;
}

ZelRepPath& ZelRepPath::operator=(const ZelRepPath& other)
{
    if (this == &other) return *this;
    m_reps = other.m_reps;
    m_viewpoint = other.m_viewpoint;
    m_cursor = other.m_cursor;
    m_step = other.m_step;
    m_furtive = other.m_furtive;
    SetSubElementList(other.m_subElements);
    return *this;
}

ZelRepPath::~ZelRepPath() { FreeSubElements(); }

uint32_t ZelRepPath::Release()
{
    const uint32_t left = --m_references;
    if (left == 0) delete this;
    return left;
}

int ZelRepPath::Locate(const ZelRep* rep) const
{
    int i = Size();
    while (--i >= 0 && m_reps[i].GiveRep() != rep) {}
    return i;
}

void ZelRepPath::AddRep(ZelRep* rep, int duplicate)
{
    if (rep && (duplicate || Locate(rep) < 0)) m_reps.emplace_back(rep);
}

void ZelRepPath::RemoveRep(ZelRep* rep)
{
    const int at = rep ? Locate(rep) : -1;
    if (at >= 0) m_reps.erase(m_reps.begin() + at);
}

void ZelRepPath::FreeSubElements()
{
    for (int i = 0; i < m_subElements.Count(); ++i) delete m_subElements[i];
    m_subElements.Empty();
}

void ZelRepPath::SetSubElementList(const list<int>& elements)
{
    if (&elements == &m_subElements) return;
    FreeSubElements();
    std::unordered_set<int> known;
    for (int i = 0; i < elements.Count(); ++i)
        if (known.insert(*elements[i]).second) AddSubElement(*elements[i]);
}

void ZelRepPath::AddSubElement(int element)
{
    auto added = std::make_unique<int>(element);
    m_subElements.Append(added.get());
    added.release();
}

void ZelRepPath::InitToTopRep()
{
    m_step = 1;
    m_cursor = -1;
}

void ZelRepPath::InitToLeafRep()
{
    m_step = -1;
    m_cursor = Size();
}

ZelRep* ZelRepPath::NextElement()
{
    // Going on at an end stays there, so that a long subtree walk below the leaf can't wear the cursor out.
    if (m_step > 0 ? m_cursor < Size() : m_cursor >= 0) m_cursor += m_step;
    return GetCurrentRep();
}

ZelRep* ZelRepPath::operator[](int index) const
{
    return index >= 0 && index < Size() ? m_reps[index].GiveRep() : nullptr;
}

int ZelRepPath::IsValid() const
{
    for (const ZelRep_WR& rep : m_reps)
        if (!rep.GiveRep()) return 0;
    return 1;
}

bool ZelRepPath::HasSameReps(const ZelRepPath& other) const
{
    if (Size() != other.Size()) return false;
    for (int i = 0; i < Size(); ++i)
        if ((*this)[i] != other[i]) return false;
    return true;
}

int ZelRepPath::Contains(const ZelRepPath& other)
{
    const ZelRep* first = other[0];
    if (!first || !(*this)[0]) return 0;
    int start = 0;
    while (start < Size() && (*this)[start] != first) ++start;
    if (start == Size()) return 0;

    int length = 0;
    for (; start + length < Size() && length < other.Size(); ++length)
        if ((*this)[start + length] != other[length]) return 0;

    if (other.HasSubElement()) {
        if (!HasSubElement()) return 0;
        int i = 0;
        while (i < other.m_subElements.Count() && *other.m_subElements[i] != *m_subElements[0]) ++i;
        if (i == other.m_subElements.Count()) return 0;
    }
    m_manipulated = start + length - 1;
    return 1;
}
