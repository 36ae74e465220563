#pragma once

// Fetches documents over http and https.
class ZelHttpClient {
public:
    ZelHttpClient(void* = nullptr, int = 1, int = 1);
    int Get(const char* url, int, char** data, int* length, void* = nullptr); // 0 on success; delete[] the data
};
