// What the storages and streams of a Wqs file are called.
#pragma once

inline constexpr const char* ZelWqsMain = "MAIN";                 // the root container
inline constexpr const char* ZelWqsDescribe = "Describe";         // version and setting
inline constexpr const char* ZelWqsHeaderName = "Header";         // what there is to know without the scene
inline constexpr const char* ZelWqsSceneGraph = "SceneGraph";     // the root rep and all below it
inline constexpr const char* ZelWqsMainData = "MainDataStream";   // the data of each of these
inline constexpr const char* ZelWqsSurfacicReps = "SurfacicReps"; // in the scene graph: what its proxies stand for
inline constexpr const char* ZelWqsOldDescribe = "WQSHEADER";     // where older files have their description
inline constexpr const char* ZelWqsApplicative = "Applicative Containers"; // of other modules
inline constexpr int ZelWqsReservedBytes = 100; // in front of a description without a container
