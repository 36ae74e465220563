// The errors that may be thrown. Thrown and caught by value: make them on the stack.
#pragma once

#include "platform/framework/ZelBaseUnknown.h"

#include <string>
#include <vector>

// %1 and %2 in the texts stand for text parameters, %i1 and %i2 for numbers.
struct ZelErrDsc {
    uint32_t id;
    const char* key;
    const char* message;
    const char* diagnostic;
};

// Every class of the family overrides Throw with the same line, otherwise it is cut to its base when thrown.
class ZelError : public ZelBaseUnknown {
    ZEL_CLASS(ZelError, ZelBaseUnknown)
    void SetParameters(int count, const char* first, const char* second = nullptr); // copied; null is empty
    void SetParameters(int count, int first, int second = 0);                       // numbered apart from the texts
    // 0 short, 1 long, parameters filled in; empty for an unknown id. Valid until the next call or the error's end.
    const char* GetMessageText(int variant) const;
    void Setup(const char* file, int line);
    void Flush() const {} // the catch block disposes of it
    [[noreturn]] virtual void Throw(const char* file, int line, void* = nullptr)
    {
        Setup(file, line);
        throw *this;
    }
    virtual void GetErrorTable(unsigned int* count, const ZelErrDsc** table) const;

protected:
    uint32_t m_id = 0;

private:
    std::vector<std::string> m_texts;
    std::vector<int> m_numbers;
    mutable std::string m_message;
    const char* m_file = nullptr;
    int m_line = 0;
};

class ZelResourceError : public ZelError { // 0x20001: out of memory
    ZEL_CLASS(ZelResourceError, ZelError)
    explicit ZelResourceError(unsigned int id = 0x20001, const char* = nullptr, const char* = nullptr) { m_id = id; }
    unsigned int GetCode() const { return m_id; }
    [[noreturn]] void Throw(const char* file, int line, void* = nullptr) override
    {
        Setup(file, line);
        throw *this;
    }
    virtual ZelResourceError* CloneSelf() const { return new ZelResourceError(*this); }
};

class ZelInternalError : public ZelError { // what wrappers around foreign entries catch
    ZEL_CLASS(ZelInternalError, ZelError)
    [[noreturn]] void Throw(const char* file, int line, void* = nullptr) override
    {
        Setup(file, line);
        throw *this;
    }
};
