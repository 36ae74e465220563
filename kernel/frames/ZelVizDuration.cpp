/*
 * Adds up and copies times under a name cut to a fixed buffer, and deletes the parts together with
 * their parent.
 */
#include "kernel/frames/ZelVizDuration.h"

#include <cstring>

ZelVizDuration::ZelVizDuration(const char* name) { SetName(name); }

ZelVizDuration::ZelVizDuration(const ZelVizDuration& other) { *this = other; }

ZelVizDuration& ZelVizDuration::operator=(const ZelVizDuration& other)
{
    cpu = other.cpu;
    elapsed = other.elapsed;
    SetName(other.m_name);
    return *this;
}

ZelVizDuration& ZelVizDuration::operator+=(const ZelVizDuration& other)
{
    cpu += other.cpu;
    elapsed += other.elapsed;
    return *this;
}

ZelVizDuration::~ZelVizDuration()
{
    for (int i = 0; i < m_children.Count(); ++i) delete m_children[i];
}

void ZelVizDuration::SetName(const char* name)
{
    if (!name) return;
    // One byte is left for the final zero: of a name of 200 bytes, 127 are copied and m_name[127]
    // ends it.
    const size_t length = strnlen(name, sizeof m_name - 1);
    std::memmove(m_name, name, length); // the name may be a piece of this one
    m_name[length] = 0;
}

void ZelVizDuration::AddChild(ZelVizDuration* child)
{
    // A part listed twice would be deleted twice by the destructor.
    if (child && child != this && m_children.Locate(child) < 0) m_children.Append(child);
}
