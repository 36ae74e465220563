/*
 * Writes scenes and lists of answers to a stream and reads them back, so a reader must take the
 * fields in the same order as its writer puts them. A scene is one line of values split by spaces.
 * An answer mixes text lines with raw bytes, whose sizes go ahead of them.
 */
#include "tests/laws/Answers.h"

#include <istream>
#include <ostream>

std::ostream& operator<<(std::ostream& out, const Scene& s)
{
    out << s.seed << ' ' << s.isDrawing << ' ' << s.isAssembly << ' ' << s.viewMode << ' ' << s.settings << ' '
        << s.changes << ' ' << s.parts.size();
    for (const Part& p : s.parts)
        out << ' ' << p.seed << ' ' << p.kind << ' ' << p.looks << ' ' << p.number << ' ' << p.inside << ' ' << p.name;
    return out << '\n';
}

std::istream& operator>>(std::istream& in, Scene& s)
{
    size_t count = 0;
    in >> s.seed >> s.isDrawing >> s.isAssembly >> s.viewMode >> s.settings >> s.changes >> count;
    // When reading fails, count is 0 and the scene ends up without parts.
    s.parts.resize(count);
    for (Part& p : s.parts) in >> p.seed >> p.kind >> p.looks >> p.number >> p.inside >> p.name;
    return in;
}

std::ostream& operator<<(std::ostream& out, const Answers& answers)
{
    out << answers.size() << '\n';
    for (const auto& [name, picture, text] : answers) {
        out << name << '\n' << picture.width << ' ' << picture.height << ' ' << text.size() << '\n' << text;
        out.write(reinterpret_cast<const char*>(picture.pixels.data()), std::streamsize(4 * picture.pixels.size()));
    }
    return out;
}

std::istream& operator>>(std::istream& in, Answers& answers)
{
    size_t count = 0;
    in >> count;
    // Assigning also drops the answers held before.
    answers.assign(in ? count : 0, {});
    for (auto& [name, picture, text] : answers) {
        size_t length = 0;
        std::getline(in >> std::ws, name);
        in >> picture.width >> picture.height >> length;
        // Drops only the newline after the length, since std::ws here would also eat blanks that
        // open the text.
        in.ignore();
        text.resize(length);
        in.read(text.data(), std::streamsize(length));
        // The size follows from the picture, so 2 by 3 means 6 pixels and 24 bytes.
        picture.pixels.resize(size_t(picture.width * picture.height));
        in.read(reinterpret_cast<char*>(picture.pixels.data()), std::streamsize(4 * picture.pixels.size()));
    }
    return in;
}
