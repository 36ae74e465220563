#pragma once

#include "platform/framework/ZelResult.h"

#include <string>

namespace zel {
// A new file beside a target, which takes the target's place in one step. Until then, and whatever fails, the target
// stays as it is. Ended without Finish, the new file disappears; after a crash, with the next one in that folder.
class FileReplacement {
public:
    FileReplacement() = default;
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;
    ~FileReplacement() { Abandon(); }

    HRESULT Begin(const char* target); // creates the new file, empty; links lead to the file that they name
    const std::string& Path() const { return m_path; } // where to write
    HRESULT Finish(); // everything must have been handed to the system: brings it to the disk, renames
    void Abandon();

private:
    std::string m_target, m_path;
    int m_lock = -1; // on the new file, by which others see that it isn't left over from a writer that was killed
};
}

HRESULT ZelResultOfErrno(int error); // access denied, missing, or a plain failure
