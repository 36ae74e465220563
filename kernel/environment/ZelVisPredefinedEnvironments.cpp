#include "kernel/environment/ZelVisPredefinedEnvironments.h"

using namespace zel;

const std::vector<VisPredefinedEnvironment>& ZelGetPredefinedEnvironments()
{
    using enum VisPredefinedItem::Kind;
    constexpr auto Free = ZelVisInfiniteEnvironment::ZelVisFreeEnv,
                   Parallel = ZelVisInfiniteEnvironment::ZelVisParallelEnv,
                   Gravity = ZelVisInfiniteEnvironment::ZelVisGravityEnv;
    static const std::vector<VisPredefinedEnvironment> table = {
        {"Shiny",
         Gravity,
         {
             {SSAO, "automaticColor 0, color 77 77 77 255",
              "radius 4, adaptativeMaxRadius 0.118, adaptativeMinRadius 0.007, attenuation 0.954, contrast 1.96, "
              "slotAngle 14.8, samplingQuality 2, blurEdgeDetectionFromNormal 1"},
             {Light, "intensity 0.58, kDiff 0.78, kSpec 0.95, shadowMapSize 4, shadowBlurSize 3"},
             {Light, "direction 0 0.953939 -0.3, intensity 0.36, kDiff 0.78, kSpec 0.95, shadowBlurSize 0, "
                     "shadowActivation 0"},
             {Light, "direction -0.812449 -0.499926 -0.3, intensity 0.36, kDiff 0.78, kSpec 0.95, shadowBlurSize 0, "
                     "shadowActivation 0"},
             {Light, "direction 0.808579 -0.506163 -0.3, intensity 0.36, kDiff 0.78, kSpec 0.95, shadowBlurSize 0, "
                     "shadowActivation 0"},
             {Sky, "", "color 160 160 160 255, skyLineCol 0 0 0 255"},
             {Plane, "fadingStrength 4, altitudeRatio 0, backgroundGeneration 0, lightColorActivation 0, "
                     "gridActivation 0, mirrorBlurNum 2, positionMode 0, radiusRatio 1.96, color 160 160 160 255, "
                     "mirrorCoef 0.656566, mirrorBlur 1"},
         }},
        {"Neon",
         Gravity,
         {
             {Sky, "", "color 150 160 255 255, skyLineCol 0 0 0 255"},
             {Sky, "direction 0.01 0 1, color 120 120 255 128", "color 150 160 255 255, skyLineCol 0 0 0 0"},
             {FacticeLightsGI, "", "kAmb 1, kAmbEye 0.5"},
             {Plane, "fadingStrength 4, backgroundGeneration 0, lightColorActivation 0, positionMode 0, colorMode 1, "
                     "color 220 220 255 255, subGridCol 0 0 0 120, mirrorCoef 0.5"},
             {Light, "direction 0 0 1, color 120 120 255 128, intensity 1.4, kSpec 0, shadowActivation 0, "
                     "influencedByPlane 0"},
             {Light, "direction 1 0 0.5, color 120 120 255 128, intensity 0.5, kSpec 0, shadowActivation 0, "
                     "influencedByPlane 0"},
             {Light, "direction 0 1 0.5, color 120 120 255 128, intensity 0.5, kSpec 0, shadowActivation 0, "
                     "influencedByPlane 0"},
             {Light, "direction -1 0 0.5, color 120 120 255 128, intensity 0.5, kSpec 0, shadowActivation 0, "
                     "influencedByPlane 0"},
             {Light, "direction 0 -1 0.5, color 120 120 255 128, intensity 0.5, kSpec 0, shadowActivation 0, "
                     "influencedByPlane 0"},
         }},
        {"Summer",
         Gravity,
         {
             {CubeMap, "direction 0 0 1, color 200 200 255 255",
              "textureFiles[0] VisInfiniteBackground5.jpg, textureFiles[1] VisInfiniteBackground6.jpg, textureFiles[2] "
              "VisInfiniteBackground1.jpg, textureFiles[3] VisInfiniteBackground3.jpg, textureFiles[4] "
              "VisInfiniteBackground2.jpg, textureFiles[5] VisInfiniteBackground4.jpg"},
             {FacticeLightsGI, "", "kAmb 1"},
             {Plane, "fadingStrength 4, positionMode 0, colorMode 1, color 220 220 255 255, kDiff 1.4, gridCol 0 0 100 "
                     "160, subGridCol 0 0 100 60"},
             {Light, "direction 1 1 -1"},
         }},
        {"Icy",
         Gravity,
         {
             {Sky, "direction 0 0 1", "color 160 160 255 255, skyLineCol 255 255 255 255"},
             {FacticeLightsGI, "", "kAmbEye 0.5, kAmbLight 0.25"},
             {Plane, "fadingStrength 4, backgroundGeneration 0, gridActivation 0, positionMode 0, colorMode 1, "
                     "subGridCol 0 0 0 120, mirrorCoef 0.4, mirrorBlur 16"},
             {Sun, "", "angle 7, colHalo 255 255 230 255"},
         }},
        {"LightBlue",
         Parallel,
         {
             {UniformGI, "automaticColor 0, color 77 77 77 255"},
             {Light, "intensity 0.12, kDiff 1, kSpec 1"},
             {MinerLamp, "direction 0.337858 -0.376259 -0.862718, kDiff 0.74, kSpec 0.74, shadowColor 255 255 255 255, "
                         "shadowMapSize 2, shadowBlurSize 0, shadowActivation 0, influencedByPlane 0"},
             {Sky, "color 133 205 228 255", "color 133 205 228 255, skyLineCol 237 250 255 255"},
             {Plane, "skyLineFading 30, radialRatioFading 0, altitudeRatio 1, lightColorActivation 0, positionMode 0, "
                     "radiusRatio 1.89, color 133 205 228 255, colorBackgound 140 216 240 36, gridCol 237 250 255 255, "
                     "subGridCol 237 250 255 128"},
         }},
        {"DarkBlue",
         Parallel,
         {
             {UniformGI, "automaticColor 0, color 77 77 77 255"},
             {Light, "color 240 250 255 255, intensity 0.12, kDiff 1, kSpec 1, shadowColor 0 26 46 77"},
             {MinerLamp,
              "direction 0.341664 -0.373715 -0.862324, color 240 250 255 255, kDiff 0.74, kSpec 0.74, shadowColor 255 "
              "255 255 255, shadowMapSize 2, shadowBlurSize 0, shadowActivation 0, influencedByPlane 0"},
             {Sky, "color 0 39 64 255", "color 0 39 64 255, skyLineCol 22 72 115 255"},
             {Plane, "radialRatioFading 0, altitudeRatio 1, lightColorActivation 0, positionMode 0, radiusRatio 4, "
                     "color 0 94 153 255, colorBackgound 0 39 64 255, gridCol 0 106 172 255, subGridCol 0 106 172 128"},
         }},
        {"DarkGrey",
         Parallel,
         {
             {UniformGI, "automaticColor 0, color 77 77 77 255"},
             {Light, "intensity 0.12, kDiff 1, kSpec 1, shadowColor 0 0 0 77"},
             {MinerLamp, "direction 0.341664 -0.373715 -0.862324, intensity 0.96, kDiff 0.74, kSpec 0.74, shadowColor "
                         "255 255 255 255, shadowMapSize 2, shadowBlurSize 0, shadowActivation 0, influencedByPlane 0"},
             {Sky, "color 162 162 162 255", "color 162 162 162 255, skyLineCol 127 127 127 255"},
             {Plane,
              "fadingStrength 4, skyLineFading 0, altitudeRatio 1, lightColorActivation 0, positionMode 0, color 162 "
              "162 162 255, colorBackgound 127 127 127 255, gridCol 38 38 38 255, subGridCol 77 77 77 128"},
         }},
        {"DarkBlueForWKT",
         Free,
         {
             {FacticeLightsGI, "", "kAmb 0.31, kAmbEye 0, kAmbLight 0"},
             {Light,
              "direction -0.129754 -0.622217 -0.772017, intensity 0.98, kDiff 0.93, kSpec 0.35, shadowActivation 0"},
             {Light, "direction 0.129018 0.62126 0.772911, color 224 255 255 255, intensity 0.96, kDiff 0.93, kSpec "
                     "0.47, shadowActivation 0, influencedByPlane 0"},
             {Sky, "color 0 39 64 255", "color 0 39 64 255, skyLineCol 0 94 153 255"},
             {Plane,
              "skyLineFading 30, radialRatioFading 0, lightColorActivation 0, positionMode 0, radiusRatio 1.96, color "
              "0 0 34 255, colorBackgound 0 71 115 255, kDiff 0.96, gridCol 76 120 157 255, subGridCol 76 120 157 128"},
         }},
        {"RezozAvurov",
         Free,
         {
             {FacticeLightsGI},
             {Light, "shadowActivation 0"},
             {Sky, "color 133 205 228 255", "color 133 205 228 255, skyLineCol 237 250 255 255"},
             {Plane, "backFaceActivation 1, skyLineFading 30, altitudeRatio 0, gridActivation 0, positionMode 0, color "
                     "133 205 228 255, colorBackgound 140 216 240 36, subGridCol 0 0 0 255, mirrorCoef 0.494949"},
         }},
        {"Fullness",
         Gravity,
         {
             {SSAO, "coef 1.37, automaticColor 0, color 100 100 110 255",
              "shadowsColor 0 0 44 255, attenuation 0.106, contrast 0.972, samplingQuality 2"},
             {Glow, "activationOnBackground 1, effectSizeOnBackground 8, effectCoefOnBackground 1.8, effectSizeOnScene "
                    "4, effectCoefOnScene 2.25, basicSpecularCoef 1.03"},
             {Light, "intensity 0.74, kSpec 0, shadowColor 11 0 72 112, shadowBlurSize 20"},
             {Light, "direction 0 1 0, intensity 0.24, kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {Light, "direction 0 -1 0, intensity 0.24, kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {Light, "direction 1 0 0, intensity 0.24, kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {Light, "direction -1 0 0, intensity 0.24, kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {Sky, "color 255 255 255 255",
              "skyLineRatio 54, skyLineType 3, color 255 255 255 255, skyLineCol 244 244 255 255, skyIntensity 1.03"},
             {Plane, "fadingStrength 6, radialRatioFading 22, altitudeRatio 0, gridActivation 0, positionMode 0, "
                     "origin 0 0 -26, radiusRatio 0.62, colorBackgound 189 189 255 255, mirrorBlur 3"},
         }},
        {"Underwater",
         Gravity,
         {
             {SSAO, "coef 1.17, automaticColor 0, color 100 104 114 255",
              "radius 10, attenuation 0.088, contrast 0.816, samplingQuality 2"},
             {Light, "direction 0 0 1, color 178 255 255 255, intensity 1.38, kSpec 0, shadowActivation 0, "
                     "influencedByPlane 0"},
             {Light,
              "direction 0 0.951019 -0.309132, intensity 0.54, kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {Light,
              "direction 0 -0.953869 -0.300225, intensity 0.5, kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {Light,
              "direction 0.953869 0 -0.300225, intensity 0.52, kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {Light,
              "direction -0.953868 0 -0.300225, intensity 0.52, kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {MinerLamp, "direction 8.65798e-07 -0.70277 0.711417, color 198 255 255 255, intensity 0.24, kDiff 1.02, "
                         "kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {Sky, "color 0 0 172 255",
              "skyLineRatio 61, skyLineType 3, color 0 0 172 255, skyLineCol 223 235 255 255"},
             {Plane, "fadingStrength 6, radialRatioFading 34, altitudeRatio 0, backgroundGeneration 0, "
                     "lightColorActivation 0, gridActivation 0, positionMode 0, origin 0 0 -25, radiusRatio 1.73, "
                     "color 195 239 255 255, mirrorCoef 0.111111, mirrorBlur 4.2"},
         }},
        {"AdvancedShiny",
         Gravity,
         {
             {SSAO, "coef 0.22, automaticColor 0", "attenuation 0.146, contrast 1.96, samplingQuality 2"},
             {Glow, "activationOnBackground 1, effectSizeOnBackground 6, effectCoefOnBackground 4, activationOnScene "
                    "1, effectSizeOnScene 4, effectCoefOnScene 1.03, basicSpecularCoef 1.03"},
             {Light, "intensity 0.76"},
             {Light, "direction 0 0.953939 -0.3, intensity 0.56, kSpec 0, shadowActivation 0"},
             {Light, "direction -0.812449 -0.499926 -0.3, intensity 0.56, kSpec 0, shadowActivation 0"},
             {Light, "direction 0.808579 -0.506163 -0.3, intensity 0.56, kSpec 0, shadowActivation 0"},
             {Sky, "", "color 160 160 160 255, skyLineCol 0 0 0 255"},
             {Plane, "fadingStrength 4, altitudeRatio 0, backgroundGeneration 0, lightColorActivation 0, "
                     "gridActivation 0, mirrorBlurNum 2, positionMode 0, radiusRatio 1.96, color 160 160 160 255, "
                     "mirrorCoef 0.69697, mirrorBlur 2.2"},
         }},
        {"Heat",
         Gravity,
         {
             {SSAO, "coef 0.63, automaticColor 0, color 255 248 235 255",
              "shadowsColor 0 0 14 255, attenuation 0.058, contrast 1.404, samplingQuality 2"},
             {Glow, "activationOnBackground 1, effectSizeOnBackground 8, effectCoefOnBackground 1.69, "
                    "activationOnScene 1, effectSizeOnScene 4, effectCoefOnScene 0.54, basicSpecularCoef 0.99"},
             {Sun, "direction 0.584631 0.587104 -0.559924, shadowColor 0 0 28 140, shadowMapSize 4, shadowBlurSize 2",
              "angle 4, angleHalo 32, colHalo 255 255 249 255"},
             {CubeMap, "direction 1 0 0",
              "textureFiles[0] VisInfiniteBackground5.jpg, textureFiles[1] VisInfiniteBackground6.jpg, textureFiles[2] "
              "VisInfiniteBackground1.jpg, textureFiles[3] VisInfiniteBackground3.jpg, textureFiles[4] "
              "VisInfiniteBackground2.jpg, textureFiles[5] VisInfiniteBackground4.jpg"},
             {MultiTexture,
              "map._texture VisInfiniteGround_stone.rgba, map._scale 0.0697, textures[0]._texture "
              "VisInfiniteGround_sand.rgba, textures[0]._scale 0.63685, textures[1]._texture "
              "VisInfiniteGround_sand.rgba, textures[1]._scale 0.35825, textures[1]._rotate 33, mirrorRatio[0] 0"},
             {Plane, "fadingStrength 6, radialRatioFading 10, altitudeRatio 0, lightColorActivation 0, gridActivation "
                     "0, mirrorBlurNum 2, positionMode 0, origin 0 0 -29, radiusRatio 1.93, color 202 202 137 255, "
                     "colorBackgound 203 187 157 255, mirrorCoef 0.373737, mirrorBlur 3.6"},
         }},
        {"Playground",
         Gravity,
         {
             {UniformGI, "coef 1.27, automaticColor 0"},
             {Sun, "direction -0.275868 -0.0786989 -0.957968, intensity 1.4",
              "angle 2, angleHalo 10, colHalo 255 255 224 255"},
             {Light, "color 59 71 97 255, kDiff 0.24, kSpec 0, shadowActivation 0, influencedByPlane 0"},
             {Light, "direction 0 0 1, color 96 85 75 255, intensity 0.36, kDiff 0.95, kSpec 0, shadowActivation 0, "
                     "influencedByPlane 0"},
             {CubeMap, "direction 1 0 0, color 0 0 0 255",
              "textureFiles[0] Playground_top.png, textureFiles[1] Playground_bottom.png, textureFiles[2] "
              "Playground_front.png, textureFiles[3] Playground_back.png, textureFiles[4] Playground_right.png, "
              "textureFiles[5] Playground_left.png"},
             {Plane, "fadingStrength 1, radialRatioFading 0, altitudeRatio 0, backgroundGeneration 0, gridActivation "
                     "0, positionMode 0, radiusRatio 2.41, color 40 36 32 255, kDiff 2, kAmb 0"},
         }},
        {"CrystalLab",
         Gravity,
         {
             {SSAO, "automaticColor 0, color 113 120 127 255",
              "radius 4, adaptativeMaxRadius 0.118, adaptativeMinRadius 0.009, shadowsColor 22 24 25 255, attenuation "
              "0.984, contrast 1.46, slotAngle 14.8, samplingQuality 2, usePlane 0, blurEdgeDetectionFromNormal 1"},
             {Light, "direction 0 0 1, color 214 227 241 255, intensity 0.62, kDiff 0.8, kSpec 0.88, shadowActivation "
                     "0, influencedByPlane 0"},
             {Light, "direction 0 0.953426 0.301626, color 214 227 241 255, intensity 0.4, kDiff 0.8, kSpec 0.89, "
                     "shadowActivation 0, influencedByPlane 0"},
             {Light, "direction -0.81483 -0.495002 0.301704, color 214 227 241 255, intensity 0.4, kDiff 0.8, kSpec "
                     "0.89, shadowActivation 0, influencedByPlane 0"},
             {Light, "direction 0.80619 -0.5094 0.300948, color 214 227 241 255, intensity 0.4, kDiff 0.8, kSpec 0.89, "
                     "shadowActivation 0, influencedByPlane 0"},
             {CubeMap, "direction 1 0 0, color 132 149 165 255",
              "textureFiles[0] CrystalLab_top.jpg, textureFiles[1] CrystalLab_bottom.jpg, textureFiles[2] "
              "CrystalLab_near.jpg, textureFiles[3] CrystalLab_near.jpg, textureFiles[4] CrystalLab_near.jpg, "
              "textureFiles[5] CrystalLab_near.jpg"},
             {Plane, "radialRatioFading 26, altitudeRatio 0, backgroundGeneration 0, lightColorActivation 0, "
                     "gridActivation 0, mirrorBlurNum 2, positionMode 0, radiusRatio 2.07, color 249 255 255 255, "
                     "kDiff 2, kAmb 0, mirrorCoef 0.171717, mirrorBlur 0.4"},
         }},
        {"CleanSpace",
         Gravity,
         {
             {SSAO, "automaticColor 0, color 153 153 153 255",
              "radius 4, adaptativeMaxRadius 0.118, adaptativeMinRadius 0.005, attenuation 1.032, contrast 1.52, "
              "slotAngle 14.8, samplingQuality 2, blurEdgeDetectionFromNormal 1"},
             {Light, "intensity 0.4, kDiff 0.78, kSpec 0.95, shadowMapSize 2, shadowBlurSize 20"},
             {Light, "direction 0 0.953939 -0.3, intensity 0.36, kDiff 0.78, kSpec 0.95, shadowActivation 0"},
             {Light, "direction -0.812449 -0.499926 -0.3, intensity 0.36, kDiff 0.78, kSpec 0.95, shadowActivation 0"},
             {Light, "direction 0.808579 -0.506163 -0.3, intensity 0.36, kDiff 0.78, kSpec 0.95, shadowActivation 0"},
             {Sky, "color 255 255 255 255", "color 255 255 255 255, skyLineCol 220 220 220 255"},
             {Plane, "fadingStrength 4, skyLineFading 0, altitudeRatio 0, lightColorActivation 0, gridActivation 0, "
                     "positionMode 0, colorBackgound 220 220 220 255"},
         }},
        {"ZivarEdarOdivirerer",
         Free,
         {
             {FacticeLightsGI, "coef 1.03", "kAmb 0.3, kAmbEye 0, kAmbLight 0"},
             {Light,
              "direction -0.129221 -0.62418 -0.77052, intensity 0.9, kDiff 0.91, kSpec 0.3, influencedByPlane 0"},
             {Light, "direction 0.129248 0.623109 0.771382, color 224 255 255 255, intensity 0.9, kDiff 0.91, kSpec "
                     "0.3, shadowActivation 0, influencedByPlane 0"},
             {Basic, "direction 1 0 0, color 219 226 230 255"},
             {Sky, "color 219 226 230 255", "color 219 226 230 255, skyLineCol 245 249 250 234"},
             {Plane, "skyLineFading 30, altitudeRatio 0, lightColorActivation 0, positionMode 0, radiusRatio 1.96, "
                     "color 245 249 250 255, colorBackgound 219 226 230 255, kDiff 1.4, gridCol 181 195 203 255, "
                     "subGridCol 181 195 203 128"},
         }},
    };
    return table;
}
