// Calls of libraries that are loaded by name.
#pragma once

#include "platform/framework/ZelError.h"
#include "platform/framework/ZelLibraries.h"
#include "platform/framework/ZelShortMemory.h"

#include <type_traits>

inline constexpr const char *ZelCodecLibrary = "ZelMMediaImageFormat", *ZelImageFormatLibrary = "ZelVisImageFormat";

// Without the entry the answer is the given one; when the library raises an internal error or finds no memory, -1 or
// null.
template<class Signature, class... Arguments>
auto ZelCallCodec(const char* library, const char* entry, std::invoke_result_t<Signature*, const Arguments&...> missing,
                  const Arguments&... arguments) -> decltype(missing)
{
    decltype(missing) failure{};
    if constexpr (!std::is_pointer_v<decltype(missing)>) failure = -1;
    return ZelFailWhenMemoryIsShort(failure, [&] {
        const auto function = reinterpret_cast<Signature*>(ZelGetFunctionAddress(library, entry));
        try {
            return function ? function(arguments...) : missing;
        } catch (const ZelInternalError&) {
            return failure;
        }
    });
}
