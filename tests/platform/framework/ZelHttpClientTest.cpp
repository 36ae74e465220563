/*
 * Runs the client against a local server with canned answers. A successful fetch must deliver the
 * whole body as a buffer and a length. The second loop adds a filter on the first bytes, which
 * stays set while the last loop tries addresses and answers that have to fail.
 */
#include "platform/framework/ZelHttpClient.h"

#include "tests/support/Surroundings.h"
#include "tests/support/WebServer.h"

#include <gtest/gtest.h>
#include <memory>

namespace {
TEST(ZelHttpClient, FetchesWholeDocumentsOverHttpOnly)
{
    using namespace std::string_literals;
    const std::string close = "Connection: close\r\n";
    // The image has no Content-Length, so the closing of the connection marks its end. The s
    // suffix keeps the zero byte inside the body.
    const WebServer server({{"image", "HTTP/1.1 200 OK\r\n" + close + "\r\n\1\0\2"s},
                            {"empty", "HTTP/1.1 200 OK\r\n" + close + "Content-Length: 0\r\n\r\n"},
                            {"moved", "HTTP/1.1 302 Found\r\n" + close + "Location: /image\r\n\r\n"},
                            {"loop", "HTTP/1.1 302 Found\r\n" + close + "Location: /loop\r\n\r\n"},
                            {"away", "HTTP/1.1 302 Found\r\n" + close + "Location: file:///etc/passwd\r\n\r\n"},
                            {"cut", "HTTP/1.1 200 OK\r\n" + close + "Content-Length: 9\r\n\r\n123"},
                            {"absent", "HTTP/1.1 404 Not Found\r\n" + close + "\r\nsorry"}});
    const EnvironmentVariable direct("no_proxy", "*");

    ZelHttpClient client(nullptr, 1, 1);
    for (auto [path, expected] : {std::pair{"image", "\1\0\2"s}, {"moved", "\1\0\2"s}, {"empty", ""s}}) {
        char* data = nullptr;
        int length = -1;
        ASSERT_EQ(client.Get((server / path).c_str(), 0, &data, &length), 0) << path;
        EXPECT_EQ(std::string(data, length), expected);
        delete[] data;
    }
    // The page of a's passes only if the filter is given exactly 16 bytes, not the whole 100000.
    client.accepts = [](std::string_view start) { return start == std::string(16, 'a'); };
    for (const char letter : {'a', 'b'}) {
        const WebServer page({{"page", "HTTP/1.1 200 OK\r\n" + close + "\r\n" + std::string(100000, letter)}});
        char* data = nullptr;
        int length = -1;
        EXPECT_EQ(client.Get((page / "page").c_str(), 0, &data, &length) == 0, letter == 'a');
        delete[] data;
    }
    for (const std::string& url :
         {server / "away", server / "cut", server / "absent", server / "loop", "file:///etc/passwd"s, ""s}) {
        // Both start with other values, so the checks show that a failed Get sets them to null and
        // 0.
        char marker, *data = &marker;
        int length = 7;
        EXPECT_NE(client.Get(url.c_str(), 0, &data, &length), 0) << url;
        EXPECT_EQ(data, nullptr);
        EXPECT_EQ(length, 0);
    }
}
}
