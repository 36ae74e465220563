#include "tests/support/WebServer.h"

#include <arpa/inet.h>
#include <stdexcept>
#include <sys/socket.h>
#include <unistd.h>

WebServer::WebServer(std::map<std::string, std::string> answers) : m_answers(std::move(answers))
{
    m_listener = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* plain = reinterpret_cast<sockaddr*>(&address);
    if (bind(m_listener, plain, size) != 0 || listen(m_listener, 8) != 0 || getsockname(m_listener, plain, &size) != 0)
        throw std::runtime_error("no socket");
    m_base = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    m_thread = std::thread([this] { Serve(); });
}

WebServer::~WebServer()
{
    shutdown(m_listener, SHUT_RDWR);
    m_thread.join();
    close(m_listener);
}

void WebServer::Serve()
{
    for (int peer; (peer = accept(m_listener, nullptr, nullptr)) >= 0; close(peer)) {
        std::string request;
        char bytes[1024];
        for (ssize_t got; request.find("\r\n\r\n") == std::string::npos && (got = read(peer, bytes, sizeof bytes)) > 0;)
            request.append(bytes, got);
        const std::string& answer = m_answers[request.substr(5, request.find(' ', 5) - 5)];
        send(peer, answer.data(), answer.size(), MSG_NOSIGNAL);
    }
}
