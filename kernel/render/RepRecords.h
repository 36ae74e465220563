#pragma once

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/render/ZelDisplayList.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

namespace zel {
// Where faces are seen from: a point, or in parallel views the way to the eye.
struct EyePlace {
    ZelMathVectorf place;
    bool isNear = false; // a point
    bool IsBehind(const float* plane) const
    {
        return place.x * plane[0] + place.y * plane[1] + place.z * plane[2] + (isNear ? plane[3] : 0) < 0;
    }
};

// What reps give to a culling walk that sees them whole. Made once, shared with display lists, and never changed.
//
// Elements are the calls that a rep has made, not entries of a display list: their list and inherited attributes are
// chosen anew by each walk.
struct RepRecords {
    struct Element {
        void* element;
        ZelGraphicAttributeSet attributes;
        DisplayListOpcode opcode;
        int place; // below the matrix with this number; -1: where the rep itself is
    };
    struct Extra {                              // what few elements have
        ZelGraphicMaterial* material = nullptr; // that holds there; null: that of the walk
        // That a flat face of a solid lies in, where the rep itself is. Walks leave out those that look away.
        float plane[4] = {};
        bool operator==(const Extra&) const = default;
    };
    struct Rep {
        uint32_t first = 0, count : 29 = 0;
        uint32_t hasExtras : 1 = 0;     // some elements have
        uint32_t steady : 1 = 0;        // else it has to be visited by each walk
        uint32_t taken : 1 = 0;         // else nobody has asked yet
        float centre[3] = {}, core = 0; // a ball that every sphere below the rep contains: when it is seen, all are
    };
    std::size_t GetSizeInBytes() const;
    bool IsSame(const Rep& rep, const RepRecords& others, const Rep& other) const;

    std::vector<Rep> reps;
    std::vector<Element> elements;
    std::vector<Extra> extras; // of the elements with the same numbers, up to the last one that has any
    Extra GetExtra(std::size_t element) const { return element < extras.size() ? extras[element] : Extra(); }
    std::vector<Zel4x4Matrix> matrices;
    std::vector<int> places; // of the matrices

    // Elements in storages of the driver. Only what is known of them changes.
    struct Storages {
        // The number of losses when all storages of a rep were last found whole, for each rep; 0: never.
        std::unique_ptr<std::atomic<unsigned int>[]> whole;
        std::atomic<uint16_t> countedFrame = 0; // in which they were last noted as used
    };
    std::unique_ptr<Storages> storages; // null: there are none
};
}
