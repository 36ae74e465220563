/*
 * Finds the delegation object, or tie, through which a class serves an interface. Static
 * ZelFillDictionary objects enter creators by class name and interface; QueryInterface climbs the
 * object's class records to the first creator and calls it. ZelMakeTie, the usual creator, comes
 * back through ZelLiveTie, which records a tie or hands out the recorded one, and a tie's Release
 * ends in ZelReleaseTie, which strikes it out. A read-write lock guards the creators, a mutex the
 * ties.
 */
#include "platform/framework/ZelTie.h"

#include "platform/framework/ZelShortMemory.h"
#include "platform/threads/ZelMutex.h"
#include "platform/threads/ZelResourceLock.h"

#include <cstring>
#include <unordered_map>

namespace {
// Class names come from meta objects, where equal names are equal pointers.
template<class Owner> struct Key {
    Owner owner;
    IID id;
    bool operator==(const Key&) const = default;
};
struct KeyHash {
    template<class Owner> size_t operator()(const Key<Owner>& key) const
    {
        uint64_t halves[2];
        // An IID has 16 bytes, exactly two halves; it is copied because its own alignment is too
        // weak for a uint64_t.
        std::memcpy(halves, &key.id, sizeof halves);
        return (reinterpret_cast<uintptr_t>(key.owner) >> 4) * 0x9e3779b97f4a7c15 ^ halves[0] ^ halves[1];
    }
};

struct Dictionary {
    ZelResourceLock lock;
    std::unordered_map<Key<const char*>, ZelTieCreator, KeyHash> creators;
};
Dictionary& GetDictionary()
{
    // Made on first use, since static objects of several source files fill it in no fixed order,
    // and kept for good, so it outlasts static destructors.
    static Dictionary* const dictionary = new Dictionary;
    return *dictionary;
}

ZelTieCreator FindCreator(const char* className, const IID& id)
{
    Dictionary& dictionary = GetDictionary();
    dictionary.lock.LockRead();
    const auto found = dictionary.creators.find({className, id});
    // The creator is copied out here and called after unlocking, so it may itself ask for
    // interfaces.
    const ZelTieCreator creator = found == dictionary.creators.end() ? nullptr : found->second;
    dictionary.lock.UnlockRead();
    return creator;
}

HRESULT Answer(ZelTieCreator creator, ZelBaseUnknown* object, void** out)
{
    if (!creator) return E_NOINTERFACE;
    *out = creator(object, nullptr);
    return *out ? S_OK : E_FAIL;
}

// The ties that somebody holds, by the object that they serve.
struct Ties {
    ZelMutex mutex;
    std::unordered_map<Key<ZelBaseUnknown*>, ZelBaseUnknown*, KeyHash> live;
};
Ties& GetTies()
{
    static Ties* const ties = new Ties;
    return *ties;
}
}

ZelFillDictionary::ZelFillDictionary(const ZelMetaClass* implementation, const ZelMetaClass* interfaceClass,
                                     ZelTieCreator create, void*, int)
{
    if (!implementation || !interfaceClass) return;
    Dictionary& dictionary = GetDictionary();
    dictionary.lock.LockWrite();
    dictionary.creators[{implementation->GetName(), interfaceClass->GetClassId()}] = create;
    // An extension is entered under its extended name too; a later entry for the same pair
    // replaces the earlier.
    if (implementation->GetKind() == ZelExtensionClass)
        dictionary.creators[{implementation->GetExtendedName(), interfaceClass->GetClassId()}] = create;
    dictionary.lock.UnlockWrite();
}

HRESULT ZelBaseUnknown::QueryInterface(const IID& id, void** out)
{
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    // Ties forward their queries to the object they serve, so this identity is the same through
    // each of them.
    if (id == IID_IUnknown) {
        AddRef();
        *out = this;
        return S_OK;
    }
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        // The nearest class with a creator wins; if that creator fails, no base is tried.
        for (const ZelMetaClass* record = GetMetaObject(); record; record = record->GetBase())
            if (ZelTieCreator creator = FindCreator(record->GetName(), id)) return Answer(creator, this, out);
        return E_NOINTERFACE;
    });
}

ZelBaseUnknown* ZelBaseUnknown::QueryInterface(const char* className)
{
    ZelBaseUnknown* implementation = GetImpl();
    if (implementation->IsAKindOf(className)) {
        implementation->AddRef();
        return implementation;
    }
    void* found = nullptr;
    if (const ZelMetaClass* record = QueryMetaObject(className)) QueryInterface(record->GetClassId(), &found);
    return static_cast<ZelBaseUnknown*>(found);
}

HRESULT ZelBaseUnknown::QueryInterface(const char* className, const IID& id, void** out)
{
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        // The dictionary compares name addresses, so the caller's string is first exchanged for
        // the registered name.
        const char* name = ZelMetaClass::FindName(className);
        return name ? Answer(FindCreator(name, id), nullptr, out) : E_NOINTERFACE;
    });
}

ZelBaseUnknown* ZelLiveTie(ZelBaseUnknown* object, const IID& id, ZelBaseUnknown* fresh)
{
    Ties& ties = GetTies();
    std::unique_lock lock(ties.mutex);
    const auto found = ties.live.find({object, id});
    if (found == ties.live.end()) {
        if (fresh) ties.live[{object, id}] = fresh;
        return fresh;
    }
    ZelBaseUnknown* live = found->second;
    // Counted while the mutex is held, so the last release cannot end the tie in between.
    live->AddRef();
    lock.unlock();
    // Released after unlocking, because ending a tie takes the same mutex.
    if (fresh) fresh->Release(); // another thread was quicker
    return live;
}

uint32_t ZelReleaseTie(ZelBaseUnknown* tie, const IID& id, std::atomic<int32_t>& references)
{
    int32_t count = references.load(std::memory_order_relaxed);
    // A failed exchange reloads count, so the loop leaves for the lock as soon as only one
    // reference is left.
    while (count > 1)
        if (references.compare_exchange_weak(count, count - 1, std::memory_order_acq_rel)) return uint32_t(count - 1);

    // The last reference goes under the lock, where nobody can revive the tie in between.
    Ties& ties = GetTies();
    std::unique_lock lock(ties.mutex);
    // ZelLiveTie may have added a reference before the lock was taken; the tie then lives on.
    if (const int32_t left = --references) return uint32_t(left);
    const auto found = ties.live.find({tie->GetImpl(), id});
    // A tie that lost the race in ZelLiveTie finds the winner under its key and must leave that
    // entry alone.
    if (found != ties.live.end() && found->second == tie) ties.live.erase(found);
    lock.unlock();
    references = 1 << 30; // its end must not begin twice
    delete tie;
    return 0;
}

HRESULT ZelInstantiateComponent(const char* component, const IID& id, void** out)
{
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    void* found = nullptr;
    HRESULT result = ZelBaseUnknown::QueryInterface(component, IID_ZelICreateInstance, &found);
    if (result < 0) return result;

    const auto factory =
        ZelRef<ZelICreateInstance>::Take(static_cast<ZelICreateInstance*>(static_cast<ZelBaseUnknown*>(found)));
    void* made = nullptr;
    result = ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { return factory->CreateInstance(&made); });
    // Taken over before the result is checked, so that an object left by a failed call is released
    // too.
    const auto object = ZelRef<ZelBaseUnknown>::Take(static_cast<ZelBaseUnknown*>(made));
    if (result < 0) return result;
    return object ? object->QueryInterface(id, out) : E_FAIL;
}
