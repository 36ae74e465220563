#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/render/DisplayListOpcode.h"
#include "kernel/render/ForcedAttributes.h"
#include "kernel/render/ZelVizElementType.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelResult.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <memory>
#include <optional>
#include <type_traits>
#include <vector>

class Zel3x3Matrix;
class Zel4x4Matrix;
class ZelDLPool;
class ZelGraphicMaterial;
class ZelGraphicPrimitive;
class ZelViewpoint;
class ZelViewport;
class ZelVizVertexBuffer;

enum DisplayListType : int { ZelDisplayList3D, ZelDisplayList2D };

namespace zel {
// Whether the backs of a solid's faces are drawn. One sees them where the eye is cut away, and through windows.
// Of windows themselves, too, since they close the solid: but those faces only count where cuts are filled.
enum class SolidBacks { Hidden, BehindCuts, Shown, OnlyCounted };

// A solid that sections go through.
struct CutSolid {
    ZelGraphicAttributeSet look; // of all its cuts
    float center[3], radius;     // around it, in the scene; infinite where that cannot be told
};
}

// The recorded drawing of one viewpoint for one frame, and all that recording and drawing share: a culling walk fills
// it, then drawing renders replay it. Elements are sorted into lists by how they must be drawn (ZelVizElementType); a
// 2D display list has the last two only.
//
// State reaches a list late: matrices, attributes, materials, vertex buffers and forced attributes are written in front
// of the next element that needs them. What nobody sees costs nothing, and a walk of a thousand hidden parts leaves no
// trace.
//
// Reset keeps the memory, so that a steady scene records without allocating.
class ZelDisplayList {
public:
    explicit ZelDisplayList(DisplayListType type = ZelDisplayList3D);
    ZelDisplayList(const ZelDisplayList&) = delete;
    ZelDisplayList& operator=(const ZelDisplayList&) = delete;
    ~ZelDisplayList();
    void Reset();

    // --- Replay: runs of values are handed on as arrays of primitives ---
    DisplayListType GetType() const { return m_type; }
    int GetCount(int list) const { return int(m_lists[list].entries.count); }
    void* const* GetValues(int list) const { return m_lists[list].entries.values.get(); }
    const int* GetOpcodes(int list) const { return m_lists[list].entries.opcodes.get(); }
    // Of the last element: 0 when there is none, 2 when it belongs to a dialog. Only lists with elements are replayed.
    int GetStamp(int list) const { return m_lists[list].stamp; }

    // Elements of drawings lie in layers: their own order and that of the references above them.
    static int GetLayer(int order, int reference) { return std::clamp(order + reference, 0, 15); }
    unsigned int GetLayers(int list) const { return m_lists[list].layers; } // a bit for each one that has any

    unsigned int GetPriorities() const { return m_priorities; } // of what solids hide, a bit for each

    struct ClippingPlanes {
        int count = 0, mode = 0;
        float points[6][3] = {}, normals[6][3] = {};
    };
    ClippingPlanes& GetClippingPlanes() { return m_clippingPlanes; }
    int GetSpritesMode() const { return m_spritesMode; }
    int GetTextTotal() const { return m_textTotal; } // characters of all geometric texts
    int GetSizeInBytes() const;

    // --- Recording ---
    // A value is an address or a number.
    static void* FromInt(int value) { return reinterpret_cast<void*>(intptr_t(value)); }
    static int ToInt(const void* value) { return int(reinterpret_cast<intptr_t>(value)); }
    static void* FromFloat(float value) { return FromInt(std::bit_cast<int>(value)); }
    static float ToFloat(const void* value) { return std::bit_cast<float>(ToInt(value)); }
    // An element goes in and comes out as the argument of the operation that draws it: T& or T*.
    template<class Argument> static const void* FromElement(std::type_identity_t<Argument> element)
    {
        if constexpr (std::is_pointer_v<Argument>)
            return element;
        else
            return std::addressof(element);
    }
    template<class Argument> static Argument ToElement(void* value)
    {
        if constexpr (std::is_pointer_v<Argument>)
            return static_cast<Argument>(value);
        else
            return *static_cast<std::remove_reference_t<Argument>*>(value);
    }

    void AppendStamped(int list, const void* value, zel::DisplayListOpcode opcode); // an element
    void AppendToList(int list, const void* value, zel::DisplayListOpcode opcode);  // state that elements rely on
    void Append(int list, const void* value, zel::DisplayListOpcode opcode);        // as it is
    void AppendToAllLists(const void* value, zel::DisplayListOpcode opcode); // all that can hold elements of a walk
    void AppendToAllListsFlushed(const void* value, zel::DisplayListOpcode opcode);
    void AppendLight(const void* light); // knows no state but its place
    void SetCurrentStamp(int stamp) { m_currentStamp = stamp; }
    int GetFirstList() const; // of "all lists"
    int GetLastList() const;
    int GetDefaultList(unsigned int in2DMode) const;

    // A bracket that may be drawn twice begins or ends: nothing written before counts behind this place.
    void ForgetWrittenState(int list);

    void PushMatrix(const Zel4x4Matrix& matrix); // it stays as it is until the pop
    void PushMatrix(const Zel3x3Matrix& matrix);
    // One that stays as it is as long as its owner, who is shared until Reset.
    void PushKeptMatrix(const Zel4x4Matrix& matrix);
    void Share(std::shared_ptr<const void> owner) { m_shared.push_back(std::move(owner)); }
    void PopMatrix();
    // The views in the frame of the current matrix, which view-dependent elements are replayed with.
    bool HasViews() { return GetLevel().viewpoint != nullptr; }
    void SetViews(ZelRef<ZelViewpoint> viewpoint, ZelRef<ZelViewport> viewport);
    void WriteViews(int list);

    void SetAttribute(int list, const ZelGraphicAttributeSet& set) { m_lists[list].attribute = set; }
    ZelGraphicMaterial* GetCurrentMaterial(int list) const { return m_lists[list].material; }
    void SetCurrentMaterial(int list, ZelGraphicMaterial* material) { m_lists[list].material = material; }
    void InitDLForMaterial(ZelGraphicMaterial* material); // of faces; lines have none
    void SetVertexBuffer(ZelVizVertexBuffer* buffer) { m_vertexBuffer = buffer; }
    void SetToleranceScale(float scale);
    void SetBacks(int list, zel::SolidBacks backs);        // of the solid whose faces come next
    void BeginSolid(int list, const zel::CutSolid* solid); // the same one, kept until Reset; null: sections spare it
    void SetRefinement(unsigned int mode, float quality) { m_refinement = {mode, quality}; }
    void SetReference(int reference) { m_reference = reference; } // 2D only
    void SetForcedAttributes(const zel::ForcedAttributes& forced);
    void EndState(); // in every list: no matrix is left, and nothing forced

    void SetClippingPlanes(int count, const float* points, const float* normals, int mode);
    void SetSpritesMode(int mode) { m_spritesMode = mode; }
    void CountText(int characters) { m_textTotal += characters; }

    // Copies that live until Reset.
    void* DuplicateElem(const void* data, int size);
    const Zel4x4Matrix& Keep(const Zel4x4Matrix& matrix);
    void Adopt(ZelGraphicPrimitive* primitive); // made for this frame only

private:
    static constexpr int ListCount = ZelVizElementTypes::NoList;
    struct Level { // below a matrix
        const void* matrix = nullptr;
        zel::DisplayListOpcode opcode{};
        void* kept = nullptr; // until Reset; null as long as nothing is drawn there
        ZelViewpoint* viewpoint = nullptr;
        ZelViewport* viewport = nullptr;
    };
    struct Refinement {
        unsigned int mode = 0;
        float quality = 0;
        bool operator==(const Refinement&) const = default;
    };

    struct Entries {
        std::unique_ptr<void*[]> values;
        std::unique_ptr<int[]> opcodes;
        size_t count = 0, room = 0;
        void Grow();
    };
    struct ElementList {
        Entries entries;
        int stamp = 0;
        unsigned int layers = 0;

        // What the next element must be drawn with,
        ZelGraphicAttributeSet attribute;
        ZelGraphicMaterial* material = nullptr;
        // and what has been written.
        ZelGraphicAttributeSet writtenAttribute;
        ZelGraphicMaterial* writtenMaterial = nullptr;
        std::vector<void*> matrices; // from the outermost on
        const ZelViewpoint* viewpoint = nullptr;
        zel::ForcedAttributes forced;
        unsigned int forcedChange = 0; // when that was compared last
        ZelVizVertexBuffer* vertexBuffer = nullptr;
        int toleranceCode = 1, reference = 0;
        Refinement refinement; // replays start without
        std::optional<zel::SolidBacks> backs;
        std::optional<bool> isCut;
    };

    void Write(ElementList& list, const void* value, zel::DisplayListOpcode opcode)
    {
        Entries& entries = list.entries;
        if (entries.count == entries.room) entries.Grow();
        entries.values[entries.count] = const_cast<void*>(value);
        entries.opcodes[entries.count++] = int(opcode);
    }
    void* Allocate(size_t size);
    void FitPool();
    Level& GetLevel() { return m_levels.empty() ? m_scene : m_levels.back(); }
    void KeepMatrices()
    {
        if (!m_levels.empty() && !m_levels.back().kept) CopyMatrices(); // once the innermost is kept, so are all
    }
    void CopyMatrices();
    void WriteState(ElementList& list);
    void WriteMatrices(ElementList& list);
    void WriteForcedAttributes(ElementList& list);
    void ResetState(ElementList& list);

    const DisplayListType m_type;
    ElementList m_lists[ListCount];
    int m_currentStamp = 1;

    std::vector<Level> m_levels;
    Level m_scene;
    std::vector<ZelRef<ZelViewpoint>> m_viewpoints; // of levels
    std::vector<ZelRef<ZelViewport>> m_viewports;
    zel::ForcedAttributes m_forced;
    unsigned int m_forcedChange = 0;
    ZelVizVertexBuffer* m_vertexBuffer = nullptr;
    int m_toleranceCode = 1, m_reference = 0;
    Refinement m_refinement;

    ClippingPlanes m_clippingPlanes;
    int m_spritesMode = 0;
    unsigned int m_priorities = 0;
    int m_textTotal = 0;

    // Copies lie one behind the other; what doesn't fit any more gets a block of its own until Reset makes room.
    std::unique_ptr<char[]> m_pool;
    size_t m_poolSize, m_poolUsed = 0;
    std::vector<std::unique_ptr<char[]>> m_overflow;
    size_t m_overflowSize = 0;
    int m_nearlyEmptyUses = 0; // of the pool, one after the other
    std::vector<ZelGraphicPrimitive*> m_adopted;
    std::vector<std::shared_ptr<const void>> m_shared;
};

// A display list that a pool lends out.
class ZelPooledDisplayList : public ZelDisplayList {
public:
    ZelPooledDisplayList(DisplayListType type, ZelDLPool* pool) : ZelDisplayList(type), m_pool(pool) {}
    ZelDLPool* GetPool() const { return m_pool; } // null: whoever holds it deletes it
    void SetPool(ZelDLPool* pool) { m_pool = pool; }

private:
    ZelDLPool* m_pool;
};
