// What a test changes around it and gives back at its end.
#pragma once

#include <optional>
#include <string>

class EnvironmentVariable {
public:
    EnvironmentVariable(const char* name, const char* value); // null: not set
    ~EnvironmentVariable();
    EnvironmentVariable(const EnvironmentVariable&) = delete;
    EnvironmentVariable& operator=(const EnvironmentVariable&) = delete;

private:
    std::string m_name;
    std::optional<std::string> m_former;
};

// The process writes 1.5 as "1,5" while one of these lives.
class CommaLocale {
public:
    CommaLocale();
    ~CommaLocale();
    CommaLocale(const CommaLocale&) = delete;
    CommaLocale& operator=(const CommaLocale&) = delete;
};
