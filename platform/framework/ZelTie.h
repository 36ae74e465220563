// Which class does the work of which interface, and the objects that delegate from one to the other:
//
//   class TIEZelIShapeZelShapeBase final : public ZelTie<ZelIShape, ZelShapeBase> {
//   public:
//       using ZelTie::ZelTie;
//       HRESULT Resize(int size) override { return m_target->Resize(size); }
//   };
//   static ZelFillDictionary s_shape(ZelShapeBase::MetaObject(), ZelIShape::MetaObject(),
//                                    ZelMakeTie<TIEZelIShapeZelShapeBase>);
#pragma once

#include "platform/framework/ZelBaseUnknown.h"

#include <memory>

using ZelTieCreator = ZelBaseUnknown* (*)(ZelBaseUnknown* object, ZelBaseUnknown* other);

struct ZelFillDictionary { // static object: class (or extension) and interface belong together
    ZelFillDictionary(const ZelMetaClass* implementation, const ZelMetaClass* interfaceClass, ZelTieCreator create,
                      void* = nullptr, int = 1);
};

ZelBaseUnknown* ZelLiveTie(ZelBaseUnknown* object, const IID& id, ZelBaseUnknown* fresh); // for the two templates only
uint32_t ZelReleaseTie(ZelBaseUnknown* tie, const IID& id, std::atomic<int32_t>& references);

template<class I, class C> class ZelTie : public I { // delegation object: interface I, done by class C
public:
    explicit ZelTie(ZelBaseUnknown* object) : m_object(object)
    {
        const bool extension = C::MetaObject()->GetKind() == ZelExtensionClass;
        const bool itself = object && object->GetMetaObject() == C::MetaObject(); // an extension asked directly
        m_target = static_cast<C*>(extension && !itself ? C::CreateItself() : object);
        if (object) object->AddRef();
    }
    ~ZelTie() override
    {
        if (m_target && m_target != m_object) m_target->Release();
        if (m_object) m_object->Release();
    }
    bool HasTarget() const { return m_target != nullptr; }

    using I::QueryInterface;
    HRESULT QueryInterface(const IID& id, void** out) override { return GetImpl()->QueryInterface(id, out); }
    uint32_t Release() override { return ZelReleaseTie(this, I::ClassId(), this->m_references); }
    ZelBaseUnknown* GetImpl(int = 0) override { return m_object ? m_object : m_target; }
    ZelMetaClass* GetMetaObject() const override
    {
        static ZelMetaClass* const record =
            new ZelMetaClass(&I::ClassId(), I::ClassName(), I::MetaObject(), C::MetaObject(), ZelTieClass);
        return record;
    }

protected:
    C* m_target = nullptr;

private:
    ZelBaseUnknown* m_object; // the object served; null when asked for by class name
};

template<class Tie>
ZelBaseUnknown* ZelMakeTie(ZelBaseUnknown* object, ZelBaseUnknown* = nullptr) // the live one, or a new one
{
    if (ZelBaseUnknown* live = object ? ZelLiveTie(object, Tie::ClassId(), nullptr) : nullptr) return live;
    auto fresh = std::make_unique<Tie>(object);
    if (!fresh->HasTarget()) return nullptr;
    ZelBaseUnknown* const tie = object ? ZelLiveTie(object, Tie::ClassId(), fresh.get()) : fresh.get();
    static_cast<void>(fresh.release()); // the caller's, or ended for one that lived already
    return tie;
}

inline constexpr IID IID_ZelICreateInstance = ZelNameId("ZelICreateInstance");
class ZelICreateInstance : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelICreateInstance, IID_ZelICreateInstance)
    virtual HRESULT CreateInstance(void** out) = 0;
};

// An unknown component, or one without the interface: failure and null, silently.
HRESULT ZelInstantiateComponent(const char* component, const IID& id, void** out);

// Has ZelInstantiateComponent make objects of a class under that name. In a source file, outside any namespace.
#define ZEL_COMPONENT(Name, Class)                                                                                     \
    class Name##Factory : public ZelBaseUnknown {                                                                      \
        ZEL_EXTENSION(Name##Factory, #Name)                                                                            \
    };                                                                                                                 \
    class TIEZelICreateInstance##Name final : public ZelTie<ZelICreateInstance, Name##Factory> {                       \
    public:                                                                                                            \
        using ZelTie::ZelTie;                                                                                          \
        HRESULT CreateInstance(void** out) override                                                                    \
        {                                                                                                              \
            if (!out) return E_FAIL;                                                                                   \
            *out = static_cast<ZelBaseUnknown*>(new Class);                                                            \
            return S_OK;                                                                                               \
        }                                                                                                              \
    };                                                                                                                 \
    static const ZelFillDictionary s_##Name(Name##Factory::MetaObject(), ZelICreateInstance::MetaObject(),             \
                                            ZelMakeTie<TIEZelICreateInstance##Name>);
