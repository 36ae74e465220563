#include "plugins/repstreams/RepReader.h"

#include "kernel/reps/ZelRep.h"
#include "plugins/repstreams/Primitives.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepStream.h"

#include <algorithm>

using namespace zel;

// Shared reps that stand below another one end with it. So nothing ends before all have been asked.
RepReader::~RepReader()
{
    const auto isLoose = [](const ZelRep* rep) { return rep && rep->GetNbParents() == 0; };
    for (Shared& shared : m_shared)
        if (!isLoose(shared.rep)) shared.rep = nullptr;
    for (auto* reps : {&m_begun, &m_refused})
        reps->erase(std::partition(reps->begin(), reps->end(), isLoose), reps->end());
    for (const Shared& shared : m_shared)
        if (shared.rep) shared.rep->Destroy();
    for (const auto* reps : {&m_begun, &m_refused})
        for (ZelRep* rep : *reps) rep->Destroy();
}

ZelRep* RepReader::ReadRep() { return ReadRep(stream.ReadClassIndex()); }

ZelRep* RepReader::ReadRep(int classIndex)
{
    unsigned char variant = 0;
    if (HasVariants(classIndex)) stream.ReadUChar(variant);
    const RepForm* const form = stream.IsCorrupted() ? nullptr : FindRepForm(classIndex, variant);
    if (!form || m_depth >= MostRepsInEachOther) {
        stream.SetCorrupted(); // nobody knows where the next one begins
        return nullptr;
    }
    ZelRep* rep = nullptr;
    const size_t begun = m_begun.size();
    ++m_depth;
    const unsigned int place = stream.GetPosition();
    m_shown.Count([&] { rep = form->read(*this); });
    if (HoldsMeasures(*form)) m_measured.emplace_back(place, rep);
    ReadTextures(stream, m_measured); // also in between, where another library has written a scene of its own
    --m_depth;
    m_begun.resize(begun);
    m_begun.push_back(rep);
    return rep;
}

ZelRep* RepReader::ReadChild(bool& isShared)
{
    unsigned int number = 0;
    stream.ReadUInt(number);
    isShared = number > 0;
    if (!isShared) return ReadRep();
    if (number <= m_shared.size()) {
        const Shared& known = m_shared[number - 1];
        m_shown.size = known.size;
        if (!known.rep) stream.SetCorrupted(); // it would be below itself
        return known.rep;
    }
    if (number != m_shared.size() + 1) {
        stream.SetCorrupted();
        return nullptr;
    }
    m_shared.emplace_back();
    const size_t begun = m_begun.size();
    ZelRep* const rep = ReadRep();
    m_shared[number - 1] = {rep, m_shown.size};
    m_begun.resize(begun);
    return rep;
}

void RepReader::ReadChildren(ZelRep& bag)
{
    unsigned int stored = 0;
    stream.ReadUInt(stored);
    const int count = stream.CheckCount(stored, 1);
    double size = 0;
    for (int i = 0; i < count && !stream.IsCorrupted(); ++i) {
        bool isShared = false;
        const size_t begun = m_begun.size();
        ZelRep* const child = ReadChild(isShared);
        if (!child) break;
        size += m_shown.size;
        if (m_shown.AreTooMany(size) || bag.AddChild(*child) != S_OK) {
            stream.SetCorrupted();
            if (!isShared) m_refused.push_back(child);
        }
        m_begun.resize(begun);
    }
    m_shown.size = size;
}

ZelPrimitivePtr<> RepReader::ReadPrimitive()
{
    unsigned int vertexCount = 0;
    unsigned char tag = 0;
    stream.ReadUInt(vertexCount);
    stream.SetNumberOfVertices(int(vertexCount));
    stream.ReadUChar(tag);
    if (stream.IsCorrupted()) return nullptr;
    return UnStreamPrimitive(stream, tag);
}
