#pragma once

#include "platform/framework/ZelResult.h"

enum ENUMTypeOfClass { ZelOrdinaryClass = 1, ZelExtensionClass = 3, ZelTieClass = 7, ZelInterfaceClass = 8 };

// The record of a class: its name, its bases, its identifier. One a class, at one address for the life of the process.
class ZelMetaClass {
public:
    ZelMetaClass(const IID* id, const char* name, ZelMetaClass* base, ZelMetaClass* implementation,
                 ENUMTypeOfClass kind, const char* extendedClass = "ZelNull");
    ZelMetaClass(const ZelMetaClass&) = delete;
    ZelMetaClass& operator=(const ZelMetaClass&) = delete;
    ~ZelMetaClass();

    // Itself or a base; null: 0. Asked for every object of a frame, so it costs two comparisons whatever the depth.
    int IsAKindOf(const ZelMetaClass* other) const
    {
        return other && other->m_depth <= m_depth && m_line[other->m_depth] == other;
    }
    int IsAKindOf(const char* className) const; // the same by name; a name that exists nowhere: 0

    // One pointer for each name, whatever object or library answers it.
    const char* GetName() const { return m_name; }
    const IID& GetClassId() const { return m_id; }
    ENUMTypeOfClass GetKind() const { return m_kind; }
    ZelMetaClass* GetBase() const { return m_base; } // null at a root
    ZelMetaClass* GetImplementation() const { return m_implementation; }
    const char* GetExtendedName() const { return m_extendedName; }
    void SetFWname(const char*) {}
    static const char* FindName(const char* name); // that one pointer; null when nobody registered the name

private:
    const ZelMetaClass** m_line; // from the root to this class
    int m_depth;                 // its own place in the line
    unsigned int m_nameLength;
    const char* m_name;
    ZelMetaClass* m_base;
    ZelMetaClass* m_implementation;
    const char* m_extendedName;
    IID m_id;
    ENUMTypeOfClass m_kind;
};

// Makes the record on the first call for a name, then answers the same one.
ZelMetaClass* fct_RetrieveMetaObject(const char* name, ENUMTypeOfClass kind, ZelMetaClass* base,
                                     const char* extendedClass = "ZelNull", const char* framework = "VuzevovovarozUror",
                                     long instanceSize = 0, const IID* id = nullptr);
ZelMetaClass* QueryMetaObject(const char* className); // null when unknown; loads nothing

#define ZEL_STATICS(Class, Base, Kind, Extended, Id)                                                                   \
public:                                                                                                                \
    static ZelMetaClass* MetaObject()                                                                                  \
    {                                                                                                                  \
        static ZelMetaClass* const record =                                                                            \
            fct_RetrieveMetaObject(#Class, Kind, Base, Extended, "VuzevovovarozUror", 0, Id);                          \
        return record;                                                                                                 \
    }                                                                                                                  \
    static const char* ClassName() { return MetaObject()->GetName(); }                                                 \
    static const IID& ClassId() { return MetaObject()->GetClassId(); }

// For a class without a registered base.
#define ZEL_ROOT_CLASS(Class)                                                                                          \
    ZEL_STATICS(Class, nullptr, ZelOrdinaryClass, "ZelNull", nullptr)                                                  \
    static ZelBaseUnknown* CreateItself() { return nullptr; }                                                          \
    virtual ZelMetaClass* GetMetaObject() const { return MetaObject(); }                                               \
    const char* IsA() const { return GetMetaObject()->GetName(); }                                                     \
    int IsAKindOf(const char* className) const { return GetMetaObject()->IsAKindOf(className); }                       \
    int IsAKindOf(const ZelMetaClass* other) const { return GetMetaObject()->IsAKindOf(other); }

// First line of every other registered class.
#define ZEL_CLASS(Class, Base)                                                                                         \
    ZEL_STATICS(Class, Base::MetaObject(), ZelOrdinaryClass, "ZelNull", nullptr)                                       \
    static ZelBaseUnknown* CreateItself() { return nullptr; }                                                          \
    ZelMetaClass* GetMetaObject() const override { return MetaObject(); }

// Adds interfaces to another class, named as a text.
#define ZEL_EXTENSION(Class, ExtendedName)                                                                             \
    ZEL_STATICS(Class, ZelBaseUnknown::MetaObject(), ZelExtensionClass, ExtendedName, nullptr)                         \
    static ZelBaseUnknown* CreateItself() { return new Class; }                                                        \
    ZelMetaClass* GetMetaObject() const override { return MetaObject(); }

// Registered as soon as a library that includes it is loaded.
#define ZEL_INTERFACE(Class, Id)                                                                                       \
    ZEL_STATICS(Class, ZelBaseUnknown::MetaObject(), ZelInterfaceClass, "ZelNull", &Id)                                \
    ZelMetaClass* GetMetaObject() const override { return MetaObject(); }                                              \
    inline static ZelMetaClass* const s_atLoad = MetaObject();

class ZelBaseUnknown;
