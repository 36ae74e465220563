#pragma once

#include <map>
#include <string>
#include <thread>

// Answers each path with its canned bytes, on this machine only.
class WebServer {
public:
    explicit WebServer(std::map<std::string, std::string> answers);
    ~WebServer();
    WebServer(const WebServer&) = delete;
    WebServer& operator=(const WebServer&) = delete;
    std::string operator/(const std::string& path) const { return m_base + "/" + path; }

private:
    void Serve();

    std::map<std::string, std::string> m_answers;
    std::string m_base;
    int m_listener = -1;
    std::thread m_thread;
};
