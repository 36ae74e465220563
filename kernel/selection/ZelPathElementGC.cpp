#include "kernel/selection/ZelPathElementGC.h"

#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelProcess.h"
#include "platform/framework/ZelStackTrace.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace {

const bool s_numbers = ZelGetEnv("ZelPathElementMlkAction") != nullptr;
const int s_toTrack = ZelGetEnv("ZelPathElementToTrack") ? std::atoi(ZelGetEnv("ZelPathElementToTrack")) : 0;
int s_serial = 0;
const ZelPathElement* s_tracked = nullptr; // stays, so that what is made at the same place later is seen, too
bool s_isChecking = false;                 // path elements may outlive the check-up

void PrintLine() { std::puts("=========================================="); }

void PrintTrace()
{
    PrintLine();
    ZelStackTrace::GetTrace().Print(stdout, 0, 0);
}

} // namespace

ZelPathElementGC __PathElementGC;

ZelPathElementGC::ZelPathElementGC() : m_isActive(ZelGetEnv("HVL_WKT_IN") != nullptr) { s_isChecking = true; }

ZelPathElementGC::~ZelPathElementGC()
{
    s_isChecking = false;
    int code = 0;
    if (m_living.empty() || ZelGetExitCode(&code) != 0 || code != 0) return;
    std::printf("\nZelPathElement Garbage Collector Check-up\n\n");
    for (const Entry& entry : m_living)
        std::printf("pe #%d [%p] not released (%s)\n", entry.serial, static_cast<void*>(entry.element),
                    static_cast<const char*>(entry.comment));
    std::printf("\nSome ZelPathElement objects have not been released, which involves Memory Leaks.\n"
                "Please release these objects when they become useless.\n\n");
    std::fflush(stdout);
    constexpr int leaked = 72;
    ZelExit(leaked);
}

ZelPathElementGC::Entry* ZelPathElementGC::Find(const ZelPathElement* element)
{
    const auto found =
        std::find_if(m_living.begin(), m_living.end(), [&](const Entry& entry) { return entry.element == element; });
    return found == m_living.end() ? nullptr : &*found;
}

void ZelPathElementGC::Add(ZelPathElement* element, int serial)
{
    if (!m_isActive || !element) return;
    ZelGetExitCode(nullptr); // from now on the destructor gets to know it; while libraries are loaded is too early
    m_living.push_back({element, serial, ""});
}

void ZelPathElementGC::Remove(ZelPathElement* element)
{
    if (Entry* const entry = Find(element)) m_living.erase(m_living.begin() + (entry - m_living.data()));
}

int ZelPathElementGC::AddComment(ZelPathElement* element, const ZelString& comment)
{
    Entry* const entry = s_isChecking ? __PathElementGC.Find(element) : nullptr;
    if (!entry) return 0;
    entry->comment = comment;
    return entry->serial;
}

// --- Lives ---

void ZelPathElementGC::Begin(ZelPathElement& element)
{
    if (!s_numbers) return;
    ++s_serial;
    if (s_isChecking) __PathElementGC.Add(&element, s_serial);
    if (s_serial == s_toTrack) s_tracked = &element;
    if (s_tracked != &element) return;
    PrintTrace();
    PrintLine();
}

void ZelPathElementGC::End(ZelPathElement& element)
{
    if (!s_numbers) return;
    if (s_isChecking) __PathElementGC.Remove(&element);
    if (s_tracked != &element) return;
    PrintTrace();
    PrintLine();
}

void ZelPathElementGC::Count(const ZelPathElement* element, uint32_t references)
{
    if (!s_tracked || s_tracked != element) return;
    PrintTrace();
    std::printf("cref = %u\n", references);
    PrintLine();
}
