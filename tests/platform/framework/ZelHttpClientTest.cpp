#include "platform/framework/ZelHttpClient.h"

#include "tests/support/Surroundings.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <map>
#include <memory>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {
// Answers each path with its canned bytes until "/end" is asked for.
class Server {
public:
    explicit Server(std::map<std::string, std::string> answers) : m_answers(std::move(answers))
    {
        m_listener = socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* plain = reinterpret_cast<sockaddr*>(&address);
        if (bind(m_listener, plain, size) != 0 || listen(m_listener, 8) != 0 ||
            getsockname(m_listener, plain, &size) != 0)
            throw std::runtime_error("no socket");
        m_base = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
        m_thread = std::thread([this] { Serve(); });
    }
    ~Server()
    {
        shutdown(m_listener, SHUT_RDWR);
        m_thread.join();
        close(m_listener);
    }
    std::string operator/(const std::string& path) const { return m_base + "/" + path; }

private:
    void Serve()
    {
        for (int peer; (peer = accept(m_listener, nullptr, nullptr)) >= 0; close(peer)) {
            std::string request;
            char bytes[1024];
            for (ssize_t got;
                 request.find("\r\n\r\n") == std::string::npos && (got = read(peer, bytes, sizeof bytes)) > 0;)
                request.append(bytes, got);
            const std::string& answer = m_answers[request.substr(5, request.find(' ', 5) - 5)];
            send(peer, answer.data(), answer.size(), MSG_NOSIGNAL);
        }
    }

    std::map<std::string, std::string> m_answers;
    std::string m_base;
    int m_listener = -1;
    std::thread m_thread;
};

TEST(ZelHttpClient, FetchesWholeDocumentsOverHttpOnly)
{
    using namespace std::string_literals;
    const std::string close = "Connection: close\r\n";
    const Server server({{"image", "HTTP/1.1 200 OK\r\n" + close + "\r\n\1\0\2"s},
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
    for (const std::string& url :
         {server / "away", server / "cut", server / "absent", server / "loop", "file:///etc/passwd"s, ""s}) {
        char marker, *data = &marker;
        int length = 7;
        EXPECT_NE(client.Get(url.c_str(), 0, &data, &length), 0) << url;
        EXPECT_EQ(data, nullptr);
        EXPECT_EQ(length, 0);
    }
}
}
