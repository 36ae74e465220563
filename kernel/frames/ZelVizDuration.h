#pragma once

#include "platform/framework/ZelList.h"

// Times of a named piece of work and of its parts, which it owns: frames and passes fill trees of them.
class ZelVizDuration {
public:
    explicit ZelVizDuration(const char* name = nullptr);    // null: no name
    ZelVizDuration(const ZelVizDuration& other);            // times and name, not the parts
    ZelVizDuration& operator=(const ZelVizDuration& other); // the parts stay as they are
    ZelVizDuration& operator+=(const ZelVizDuration& other);
    virtual ~ZelVizDuration();

    const char* GetName() const { return m_name; }
    void SetName(const char* name); // at most 127 bytes are kept; null changes nothing
    list<ZelVizDuration> GetChildList() const { return m_children; }
    void AddChild(ZelVizDuration* child); // takes it over; null, itself or one it has already: nothing

    unsigned int cpu = 0, elapsed = 0; // milliseconds

private:
    char m_name[128] = "";
    list<ZelVizDuration> m_children;
};
