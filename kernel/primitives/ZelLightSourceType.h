#pragma once

// What kind of light, and where it stands; renders interpret both, reps and primitives only carry them.
enum ZelLightSourceType : int { ZelDirectionalLight = 0, ZelSpotLight = 1 };
enum ZelLightSourceMode : int { ZelLightAtEye = 0, ZelLightInScene = 1 };
