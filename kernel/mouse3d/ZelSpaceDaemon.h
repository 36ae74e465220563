// The program that serves the 3D mouse of a display. It announces itself there, and sends what the mouse does to one
// window.
#pragma once

struct _XDisplay;

namespace zel {
// All names of its protocol: of atoms, of properties of the root window, and of its own window.
struct SpaceProtocol {
    const char* motion = "SpaceballMotionEventType"; // also the property that names the device
    const char* press = "SpaceballButtonPressEventType";
    const char* release = "SpaceballButtonReleaseEventType";
    const char* command = "CommandEvent"; // also the property that names its window
    short takeWindow = 1;                 // the command that names the window to send to
    const char* window = "Magellan Window";
};
}
inline constexpr zel::SpaceProtocol ZelSpaceDaemonProtocol;

// Whether it runs. The variable ZelVRStartSpaceDaemon says yes without a look, ZelVRDoNotStartSpaceDaemon no.
int ZelSpaceIsDriverInstalled(_XDisplay* display);
unsigned long ZelSpaceGetDriverWindow(_XDisplay* display); // its window; 0: none
