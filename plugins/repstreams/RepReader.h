#pragma once

#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/streaming/ZelStreamer.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/ShownReps.h"

#include <utility>
#include <vector>

class ZelRep;

namespace zel {
// Reads what RepWriter has written. Nothing in the data is trusted: they may end anywhere and say anything. What came
// before the damage is kept.
class RepReader {
public:
    explicit RepReader(ZelStreamer& stream) : stream(stream) {}
    ~RepReader(); // ends the reps that found no place, and whatever was begun when the memory ran out

    ZelRep* ReadRep(); // with its class tag
    ZelRep* ReadRep(int classIndex);
    void GiveAway() { m_begun.clear(); }                              // the rep that was read is the caller's now
    template<class Rep, class... Values> Rep* New(Values&&... values) // all reps that are read begin here
    {
        m_begun.push_back(nullptr);
        auto* const rep = new Rep(std::forward<Values>(values)...);
        m_begun.back() = rep;
        return rep;
    }
    void ReadChildren(ZelRep& bag);
    template<class Matrix> bool ReadMatrix(Matrix& matrix) // false: there is none
    {
        if (!stream.ReadBoolean()) return false;
        matrix.UnStream(stream);
        return !stream.IsCorrupted();
    }

    ZelPrimitivePtr<> ReadPrimitive();                   // null for none
    template<class T> ZelPrimitivePtr<T> ReadPrimitive() // of this class; any other is damage
    {
        ZelPrimitivePtr<> primitive = ReadPrimitive();
        if (primitive && !primitive->IsAKindOf(T::MetaObject())) {
            stream.SetCorrupted();
            primitive.reset();
        }
        return ZelPrimitivePtr<T>(static_cast<T*>(primitive.release()));
    }

    // Solids lie in a stream of their own, so that a damaged one doesn't spoil those behind it.
    void SetDamaged() { m_isDamaged = true; }
    bool IsDamaged() const { return m_isDamaged; }

    ZelStreamer& stream;

private:
    struct Shared {
        ZelRep* rep = nullptr; // until it has been read
        double size = 0;
    };
    ZelRep* ReadChild(bool& isShared);

    std::vector<Shared> m_shared;
    std::vector<ZelRep*> m_begun;   // and not yet below another one
    std::vector<ZelRep*> m_refused; // by those that they were for
    MeasuredReps m_measured;
    ShownReps m_shown;
    int m_depth = 0;
    bool m_isDamaged = false;
};
}
