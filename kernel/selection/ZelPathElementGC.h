// Finds path elements that nobody has released. Off, unless variables of the environment ask:
//
//   ZelPathElementMlkAction set        path elements get numbers, from 1
//   HVL_WKT_IN set as well             those alive at the end of the process are listed, and it ends with the code 72
//   ZelPathElementToTrack=7            prints where number 7 is made, referenced, released and destroyed
#pragma once

#include "platform/framework/ZelColl.h"

class ZelPathElement;

class ZelPathElementGC {
public:
    ZelPathElementGC();
    ZelPathElementGC(const ZelPathElementGC&) = delete;
    ZelPathElementGC& operator=(const ZelPathElementGC&) = delete;
    ~ZelPathElementGC(); // the report

    void Add(ZelPathElement* element, int serial);
    void Remove(ZelPathElement* element);
    static int AddComment(ZelPathElement* element, const ZelString& comment); // its number; 0: not known

    // Path elements tell about their lives.
    static void Begin(ZelPathElement& element);
    static void End(ZelPathElement& element);
    static void Count(const ZelPathElement* element, uint32_t references); // also when it has just died

private:
    struct Entry {
        ZelPathElement* element;
        int serial;
        ZelString comment;
    };
    Entry* Find(const ZelPathElement* element);

    const bool m_isActive;
    std::vector<Entry> m_living;
};

extern ZelPathElementGC __PathElementGC;
