// One row for each form of an encoding. A row is written, compared with the bytes that files hold, read from data of
// both byte orders, and read again from damaged data.
#pragma once

#include "kernel/streaming/ZelStreamer.h"

#include <gtest/gtest.h>

#include <functional>
#include <sstream>

struct Encoding {
    const char* name;
    int version;
    unsigned int options;
    std::function<void(ZelStreamer&)> write;
    std::string little, big; // in hexadecimal digits; blanks are for the eye
    std::function<std::string(ZelStreamer&)> read;
    std::string values;
};

template<class... T> std::string textOf(const T&... values)
{
    std::ostringstream text;
    text.precision(9);
    const char* blank = "";
    ((text << blank << +values, blank = " "), ...);
    return text.str();
}

template<class T> std::string textOfArray(const T* values, size_t count)
{
    std::string text;
    for (size_t i = 0; i < count; ++i) text += (i ? " " : "") + textOf(values[i]);
    return text;
}

inline std::string joined(std::initializer_list<std::string> texts) // read one after the other
{
    std::string all;
    for (const std::string& text : texts) all += (all.empty() ? "" : " ") + text;
    return all;
}

inline std::string bytesOf(const std::string& digits)
{
    std::string bytes, pair;
    for (const char digit : digits) {
        if (digit == ' ') continue;
        pair += digit;
        if (pair.size() < 2) continue;
        bytes += char(std::stoi(pair, nullptr, 16));
        pair.clear();
    }
    return bytes;
}

inline void checkEncodings(const std::vector<Encoding>& rows)
{
    for (const Encoding& row : rows) {
        SCOPED_TRACE(row.name);
        ZelStreamer writer;
        writer.SetVersion(row.version);
        writer.SetOptions(row.options);
        row.write(writer);
        const std::string native = bytesOf(ZelStreamer::NativeByteOrder ? row.little : row.big);
        EXPECT_EQ(std::string(writer.GetBuffer(), size_t(writer.GetSize())), native);

        // The data lie in a block of exactly their size, so that the sanitizer sees every step beyond it.
        const auto read = [&row](std::string data, unsigned char byteOrder, bool& isCorrupted) {
            const std::unique_ptr<char[]> block(new char[data.size()]);
            std::copy(data.begin(), data.end(), block.get());
            ZelStreamer reader(block.get(), int(data.size()));
            reader.SetVersion(row.version);
            reader.SetOptions(row.options);
            reader.SetByteOrder(byteOrder);
            const std::string values = row.read(reader);
            isCorrupted = reader.IsCorrupted();
            return values;
        };
        bool isCorrupted = false;
        for (const unsigned char byteOrder : {0, 1}) {
            const std::string data = bytesOf(byteOrder ? row.little : row.big);
            EXPECT_EQ(read(data, byteOrder, isCorrupted), row.values) << "byte order " << int(byteOrder);
            EXPECT_FALSE(isCorrupted);

            for (size_t size = 0; size < data.size(); ++size) {
                read(data.substr(0, size), byteOrder, isCorrupted);
                EXPECT_TRUE(isCorrupted) << "cut to " << size;
            }
            for (size_t at = 0; at < data.size(); ++at)
                for (const int change : {0x01, 0x7F, 0x80, 0xFF}) {
                    std::string damaged = data;
                    damaged[at] = char(damaged[at] ^ change);
                    read(damaged, byteOrder, isCorrupted);
                }
        }
    }
}
