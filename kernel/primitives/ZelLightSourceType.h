#pragma once

// What kind of light; renders interpret it, and the mode, which reps and primitives only carry.
enum ZelLightSourceType : int { ZelDirectionalLight = 0, ZelSpotLight = 1 };
enum ZelLightSourceMode : int {};
