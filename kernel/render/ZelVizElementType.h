#pragma once

// The lists that the recorded elements of a viewpoint are sorted into. Write ZelVizElementType::RepEdges: the names
// stay inside.
namespace ZelVizElementTypes {
enum ZelVizElementType : int {
    OccluderClosedFaces = 0, // copies for the occlusion passes
    OccluderOpenFaces,
    LightSources,
    ClosedFaces, // opaque faces of volumes
    OpenFaces,   // other opaque faces
    TransparentFaces,
    LineicElements,
    RepEdges,      // edges that reps force in here
    Default2DMode, // the default while a 2D mode is on
    Level0,        // 2D in 3D by priority; Alt: below a 2D-to-3D rep
    Level0Alt,
    Level1,
    Level1Alt,
    Level2,
    Level2Alt,
    Level3,
    Level3Alt,
    Level4,
    Level4Alt,
    Level5,
    Level5Alt,
    Level6,
    Level6Alt,
    Level7,
    Level7Alt,
    Level8,
    Default, // of a 3D display list
    Level8Alt,
    Level9,
    Level9Alt,
    Level10,
    Level10Alt,
    Level11,
    Level11Alt,
    Level12,
    Level12Alt,
    Level13,
    Level13Alt,
    Level14,
    Level14Alt,
    Level15,
    Level15Alt,
    HighlightPath, // what the drawing of rep paths forces in here
    Highlight,
    FurtiveLineic,
    Furtive,
    Default2D, // of a 2D display list
    NoList     // the number of lists
};
}
using ZelVizElementTypes::ZelVizElementType;
