// Calls of libraries that are loaded by name.
#pragma once

#include "platform/framework/ZelError.h"
#include "platform/framework/ZelLibraries.h"

#include <type_traits>

inline constexpr const char *ZelCodecLibrary = "ZelMMediaImageFormat", *ZelImageFormatLibrary = "ZelVisImageFormat";

// Without the entry the answer is the given one; when the library raises an internal error, -1 or null.
template<class Signature, class... Arguments>
auto ZelCallCodec(const char* library, const char* entry, std::invoke_result_t<Signature*, const Arguments&...> missing,
                  const Arguments&... arguments) -> decltype(missing)
{
    const auto function = reinterpret_cast<Signature*>(ZelGetFunctionAddress(library, entry));
    if (!function) return missing;
    try {
        return function(arguments...);
    } catch (const ZelInternalError&) {
        if constexpr (std::is_pointer_v<decltype(missing)>)
            return nullptr;
        else
            return -1;
    }
}
