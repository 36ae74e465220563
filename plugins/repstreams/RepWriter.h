#pragma once

#include "kernel/streaming/ZelStreamer.h"
#include "kernel/streaming/ZelWqsFormat.h"

#include <typeindex>
#include <unordered_map>

class ZelGraphicPrimitive;
class ZelAffineMatrix;
class ZelRep;
struct RepForm;
template<class T> class list;

// Writes a rep and all that lies below it. A rep with several parents is written once.
class RepWriter {
public:
    RepWriter(ZelStreamer& stream, const ZelWQSSetting* setting) : stream(stream), setting(setting) {}

    bool WriteRep(ZelRep& rep); // with its class tag; false, and nothing written, when its class has no form
    void WriteChildren(const list<ZelRep>* children);
    void WriteMatrix(const ZelAffineMatrix* matrix);
    void WritePrimitive(ZelGraphicPrimitive* primitive);
    void LeaveOut() { m_isComplete = false; }
    HRESULT GetResult() const { return m_hasFailed ? E_FAIL : m_isComplete ? S_OK : S_FALSE; }

    ZelStreamer& stream;
    const ZelWQSSetting setting;

private:
    struct Known {
        const RepForm* form;
        bool isForeign; // another library writes it
    };
    Known Find(const ZelRep& rep);
    bool IsWanted(ZelRep& rep);

    std::unordered_map<std::type_index, Known> m_known;
    std::unordered_map<const ZelRep*, unsigned int> m_shared;
    int m_depth = 0;
    bool m_isComplete = true, m_hasFailed = false;
};
