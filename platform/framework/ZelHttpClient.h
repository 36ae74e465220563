#pragma once

#include <string_view>

// Fetches documents over http and https.
class ZelHttpClient {
public:
    ZelHttpClient(void* = nullptr, int = 1, int = 1);
    int Get(const char* url, int, char** data, int* length, void* = nullptr); // 0 on success; delete[] the data

    // Asked once, with the first bytes: whether the rest is worth fetching.
    static constexpr size_t StartSize = 16;
    bool (*accepts)(std::string_view start) = nullptr;
};
