// Small classes around reps, for applications and extensions.
#pragma once

#include "kernel/core/ZelVizBaseCodeExtension.h"
#include "kernel/core/ZelVizBaseCodeExtensionID.h"
#include "kernel/reps/ZelRep.h"
#include "platform/framework/ZelHashTable.h"

// The primitives of a solid, a custom rep or a Zel3DLineRep, one after the other. Other reps show none here.
class ZelGPIterator {
public:
    explicit ZelGPIterator(ZelRep& rep) : m_rep(rep) {}
    void First() { m_index = 0; }
    int HasMoreElements() const { return m_rep.GetGeomElement(m_index) != nullptr; }
    ZelGraphicPrimitive* Next() { return m_rep.GetGeomElement(m_index++); }

private:
    ZelRep& m_rep;
    int m_index = 0;
};

// The reps by their identificators. Applications that keep such a table derive from this one, which is empty.
class ZelRepTable {
public:
    virtual ~ZelRepTable() = default;
    virtual ZelRep* GetAssociatedRep(const ZelModelIdentificator&) const { return nullptr; }
    virtual void SetAssociatedRep(ZelRep*, ZelModelIdentificator&) {}
    virtual void UnreferenceRep(const ZelModelIdentificator&) {}
    virtual int GetAllId(ZelModelIdentificator***) { return 0; }
};

class ZelHashTabZelRep : public ZelHashTable {
public:
    using ZelHashTable::ZelHashTable;
};

// The protocol by which a library builds another rep in the place of one.
class ZelProtocolAlternateRepProvider : public ZelVizBaseCodeExtension {
    ZEL_CLASS(ZelProtocolAlternateRepProvider, ZelVizBaseCodeExtension)
    inline static ZelVizBaseCodeExtensionID _ZelProtocolAlternateRepProviderID{
        nullptr, nullptr, "ZelProtocolAlternateRepProvider", nullptr};
    ZelVizBaseCodeExtensionID* GetID() override { return GetIDFor(_ZelProtocolAlternateRepProviderID); }
    virtual ZelRep* BuildAternateRep() { return BuildRep(); }

protected:
    virtual ZelRep* BuildRep() = 0;
};
