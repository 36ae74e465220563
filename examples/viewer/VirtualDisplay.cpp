#include "examples/viewer/VirtualDisplay.h"

#include <cstdlib>
#include <string>

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

VirtualDisplay::VirtualDisplay()
{
    int number[2]; // the server writes the number of its display into this pipe
                   // when it is ready
    if (pipe(number) != 0) return;
    std::string descriptor = std::to_string(number[1]);
    char* arguments[] = {
        const_cast<char*>("Xvfb"),      const_cast<char*>("-displayfd"), descriptor.data(),
        const_cast<char*>("-screen"),   const_cast<char*>("0"),          const_cast<char*>("1920x1200x24"),
        const_cast<char*>("-nolisten"), const_cast<char*>("tcp"),        nullptr};
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addclose(&actions, number[0]);
    posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", 1, 0);
    if (posix_spawnp(&m_server, "Xvfb", &actions, nullptr, arguments, environ) != 0) m_server = -1;
    posix_spawn_file_actions_destroy(&actions);
    close(number[1]);

    std::string display = ":";
    for (char digit; read(number[0], &digit, 1) == 1 && digit != '\n';) display += digit;
    close(number[0]);
    if (display.size() > 1) {
        setenv("DISPLAY", display.c_str(), 1);
    } else if (m_server > 0) { // it has ended without a display
        waitpid(m_server, nullptr, 0);
        m_server = -1;
    }
}

VirtualDisplay::~VirtualDisplay()
{
    if (m_server <= 0) return;
    kill(m_server, SIGTERM);
    waitpid(m_server, nullptr, 0);
}
