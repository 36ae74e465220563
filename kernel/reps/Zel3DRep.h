#pragma once

#include "kernel/reps/BoundedRep.h"
#include "kernel/reps/TextureMark.h"

class ZelOutlineBuilder;

// A rep of the 3D scene: a bounding sphere, a shared material, and modes that it imposes on what lies below.
class Zel3DRep : public zel::BoundedRep<Zel3DBoundingSphere> {
    ZEL_CLASS(Zel3DRep, ZelRep)
    Zel3DRep() = default;
    Zel3DRep(ZelModelIdentificator& id, void* controller) : BoundedRep(id, controller) {}
    ~Zel3DRep() override;
    int IsA3DRep() override { return 1; }
    virtual int IsUVMeshToCompute() const { return 0; }

    virtual void Stream(ZelStreamer& streamer, int tag); // what all 3D reps have
    virtual void UnStream(ZelStreamer& streamer);

    // Reps with a bounding-box rep of their own override these.
    void CreateBoundingBoxRep(ZelRepPath*) {}
    void RemoveBoundingBoxRep(ZelRepPath* = nullptr) {}
    void DetachBoundingBoxRep() {}
    ZelRepPath* GetBoundingBoxPath() { return nullptr; }

    // --- Material ---
    void SetGraphicMaterial(ZelGraphicMaterial* material) override; // shared
    ZelGraphicMaterial* GetGraphicMaterial() const override { return m_material; }
    void SetMaterialInheritance(int mode) override;
    int GetMaterialInheritance() override { return m_materialInheritance; }
    void SetIsValidTC(int valid) override;
    int GetIsValidTC() override { return m_textures.IsMadeFor(m_textures.GetChange()); }
    zel::TextureMark* GetTextureMark() override { return &m_textures; }

    // --- Identity and modes ---
    void SetGqmId(unsigned int id) override { m_gqmId = id; }
    unsigned int GetGqmId() override { return m_gqmId; }
    void SetNamingContext(int context) override { m_namingContext = context & 3; }
    int GetNamingContext() override { return m_namingContext; }
    void SetLayerNumber(int layer) override;
    int GetLayerNumber() override { return m_layer == NoLayer ? -1 : m_layer; }
    void SetViewMode(int mode, int set, int flag) override;
    int ViewMode(int mask, int* flag) const override;
    void SetRepPickMode(int mode, int set) override;
    int GetRepPickMode(int mask) const override { return m_pickMode & mask; }

    // --- What outlines and cuts ask. Reps without faces of their own know nothing ---
    virtual const ZelOutlineBuilder* GetOutlineBuilder() { return nullptr; }
    virtual const ZelGraphicAttributeSet* FindLookOfFaces() { return nullptr; } // of most of them
    virtual bool IsPartlyTransparent() { return false; }                        // then one sees its inside
    virtual void FindOutside(bool /*forSingleEdges*/) {}                        // where cuts may go along edges

private:
    int GetCover() const;                           // what its material does to faces, and how strongly
    template<class Field> Field& Edit(Field& field) // what walks see is written through this
    {
        Changed();
        return field;
    }
    void StreamMaterial(ZelStreamer& streamer);
    void UnStreamMaterial(ZelStreamer& streamer);

    static constexpr uint16_t NoLayer = 0xFFFF;

    ZelGraphicMaterial* m_material = nullptr; // with a material reference
    zel::TextureMark m_textures;
    unsigned int m_gqmId = 0;
    uint16_t m_layer = NoLayer;
    uint8_t m_viewMode : 5 = 0;
    uint8_t m_pickMode : 3 = 0;
    uint8_t m_viewModeFlag : 1 = 0; // obeyed only while the support locks rep modes
    uint8_t m_materialInheritance : 2 = 0;
    uint8_t m_namingContext : 2 = 0;
};
