#pragma once

#include "platform/framework/ZelFiles.h"

#include <memory>
#include <string>

class ZelStorage;

namespace zel {
// A file that was read in part. Whoever has this can read the rest later, as it was then: also when the file has got
// another name in its folder, and when another file has taken its place. Only what is written into it is in the way.
class SourceFile {
public:
    SourceFile(const char* name, const ZelFileInfo& state);
    ~SourceFile();
    SourceFile(const SourceFile&) = delete;
    SourceFile& operator=(const SourceFile&) = delete;

    const std::string& GetName() const { return m_name; }
    bool IsNamed(const std::string& path) const; // by its present name or the one that it was read by
    bool IsThere() const { return GetKept() || !Find().empty(); }
    HRESULT Open(ZelStorage*& storage) const;

    // Both answer 0 or errno. The file stays open for all who have read it; the first one takes the place of the
    // target.
    static int Keep(const std::string& path);
    static int Replace(const std::string& path, const std::string& target);

private:
    bool IsAt(const std::string& path) const;   // as it was
    std::string Find() const;                   // where it is; empty: nowhere
    std::shared_ptr<const int> GetKept() const; // null also when it isn't as it was

    std::string m_name;
    const ZelFileInfo m_state;
    std::shared_ptr<const int> m_kept; // a descriptor; null while the file is found by its name alone
};
}
