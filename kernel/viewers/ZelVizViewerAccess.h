// How the viewer behind an application's own viewer object is found: null until the application says it.
#pragma once

class ZelViewer;
class ZelVizViewer;

using ZelVizViewerAccessFunc = ZelVizViewer* (*)(ZelViewer*);
int ZelVizSetViewerAccessFunc(ZelVizViewerAccessFunc function);
ZelVizViewer* ZelVizGetVizViewer(ZelViewer* viewer);
