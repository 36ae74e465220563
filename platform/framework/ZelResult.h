// Result codes and identifiers that cross every interface.
#pragma once

#include <cstdint>

using HRESULT = int32_t; // below 0 is a failure; a wider type would make 0x80004005 positive
inline constexpr HRESULT S_OK = 0, S_FALSE = 1, E_NOTIMPL = HRESULT(0x80004001), E_NOINTERFACE = HRESULT(0x80004002),
                         E_FAIL = HRESULT(0x80004005), E_UNEXPECTED = HRESULT(0x8000FFFF),
                         E_OUTOFMEMORY = HRESULT(0x8007000E), E_INVALIDARG = HRESULT(0x80070057);

struct GUID {
    uint32_t Data1;
    uint16_t Data2, Data3;
    uint8_t Data4[8];
    friend bool operator==(const GUID&, const GUID&) = default;
};
using IID = GUID;

// The identifier of a class or interface that has no given one.
constexpr IID ZelNameId(const char* name)
{
    uint64_t a = 0xcbf29ce484222325, b = 0x9ae16a3b2f90404f;
    for (; *name; ++name) {
        a = (a ^ uint8_t(*name)) * 0x100000001b3;
        b = (b ^ uint8_t(*name)) * 0x100000001b3 + 0x9e3779b97f4a7c15;
    }
    IID id{uint32_t(a), uint16_t(a >> 32), uint16_t(a >> 48), {}};
    for (int i = 0; i < 8; ++i) id.Data4[i] = uint8_t(b >> 8 * i);
    return id;
}
inline constexpr IID IID_IUnknown = ZelNameId("IUnknown");
