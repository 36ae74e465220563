#pragma once

class ZelVizMetaClassList;

// A kind of primitive. Kinds are told apart by address; the name only serves for display and must outlive the object.
class ZelVizMetaClass {
public:
    constexpr ZelVizMetaClass(const char* name, const ZelVizMetaClass* parent) : m_parent(parent), m_name(name) {}
    ZelVizMetaClass(const ZelVizMetaClass&) = delete;
    ZelVizMetaClass& operator=(const ZelVizMetaClass&) = delete;

    const char* GetName() const { return m_name; }
    const ZelVizMetaClass* GetParent() const { return m_parent; }

    int IsAKindOf(const ZelVizMetaClass& other) const // itself or one of its ancestors
    {
        for (const ZelVizMetaClass* kind = this; kind; kind = kind->m_parent)
            if (kind == &other) return 1;
        return 0;
    }
    int IsAKindOf(const ZelVizMetaClassList& others) const; // of any of them; a null element ends the list

private:
    const ZelVizMetaClass* m_parent;
    const char* m_name;
};

extern const ZelVizMetaClass ZelVizMetaUnknown;
extern const ZelVizMetaClass ZelVizMetaPrimitive;
extern const ZelVizMetaClass ZelVizMeta3DPrimitive;
extern const ZelVizMetaClass ZelVizMetaBounding;
extern const ZelVizMetaClass ZelVizMetaFace; // every face bounds something
extern const ZelVizMetaClass ZelVizMetaEdge;
extern const ZelVizMetaClass ZelVizMetaCurve;
extern const ZelVizMetaClass ZelVizMetaPoint;
extern const ZelVizMetaClass ZelVizMetaLight;
extern const ZelVizMetaClass ZelVizMeta2DPrimitive;
extern const ZelVizMetaClass ZelVizMeta2DCurve;
extern const ZelVizMetaClass ZelVizMeta2DPoint;

// The primitive protocol: ZEL_VIZ_PROTOCOL once in the root of a family of primitives, ZEL_VIZ_KIND in each class that
// has an answer of its own. A class without either answers as its base.
#define ZEL_VIZ_PROTOCOL(Class, Kind)                                                                                  \
public:                                                                                                                \
    virtual int IsAKindOf(const ZelVizMetaClass& kind) const { return MetaClass().IsAKindOf(kind); }                   \
    virtual int IsAKindOf(const ZelVizMetaClassList& kinds) const { return MetaClass().IsAKindOf(kinds); }             \
    virtual const ZelVizMetaClass& MetaClass() const { return Kind; }                                                  \
    virtual const char* VizIsA() const { return #Class; }

#define ZEL_VIZ_KIND(Class, Kind)                                                                                      \
public:                                                                                                                \
    const ZelVizMetaClass& MetaClass() const override { return Kind; }                                                 \
    const char* VizIsA() const override { return #Class; }
