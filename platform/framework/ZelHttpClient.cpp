#include "platform/framework/ZelHttpClient.h"

#include <climits>
#include <cstring>
#include <curl/curl.h>
#include <memory>
#include <new>
#include <string>
#include <strings.h>

namespace {
struct Transfer {
    const ZelHttpClient& client;
    std::string document;
};

size_t Receive(char* bytes, size_t, size_t count, void* target)
{
    auto& [client, document] = *static_cast<Transfer*>(target);
    const bool hadStart = document.size() >= client.StartSize;
    if (count > size_t(INT_MAX) - document.size()) return 0; // fewer than came: ends the transfer with a failure
    try {
        document.append(bytes, count);
    } catch (const std::bad_alloc&) {
        return 0;
    }
    const bool hasStart = document.size() >= client.StartSize;
    if (client.accepts && hasStart && !hadStart && !client.accepts({document.data(), client.StartSize})) return 0;
    return count;
}
}

ZelHttpClient::ZelHttpClient(void*, int, int)
{
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    (void)ready;
}

int ZelHttpClient::Get(const char* url, int, char** data, int* length, void*)
{
    if (!data || !length) return -1;
    *data = nullptr;
    *length = 0;
    const std::unique_ptr<CURL, void (*)(CURL*)> owned(curl_easy_init(), curl_easy_cleanup);
    if (!url || !owned) return -1;

    Transfer transfer{*this, {}};
    const std::string& document = transfer.document;
    CURL* const curl = owned.get();
    curl_easy_setopt(curl, CURLOPT_URL, url);
    const bool isSecure = strncasecmp(url, "https:", 6) == 0; // and stays so
    if (curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https") != CURLE_OK ||
        curl_easy_setopt(curl, CURLOPT_REDIR_PROTOCOLS_STR, isSecure ? "https" : "http,https") != CURLE_OK)
        return -1;
    curl_easy_setopt(curl, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(curl, CURLOPT_MAXREDIRS, 10L);
    curl_easy_setopt(curl, CURLOPT_FAILONERROR, 1L);
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L); // several threads fetch at once
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, 10L);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1000L); // bytes a second: a server that wants to keep us
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, 20L);
    curl_easy_setopt(curl, CURLOPT_TIMEOUT, 600L);
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, Receive);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &transfer);
    if (curl_easy_perform(curl) != CURLE_OK) return -1;

    char* copy = new (std::nothrow) char[document.size() + 1];
    if (!copy) return -1;
    std::memcpy(copy, document.c_str(), document.size() + 1);
    *data = copy;
    *length = int(document.size());
    return 0;
}
