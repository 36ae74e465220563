// Line types and thicknesses: what the numbers 1 to 63 in graphic attributes mean. A display context has tables of its
// own and is asked first; these are the user's, kept in repositories.
#pragma once

class ZelSettingRepository;
class ZelVizDisplayContext;

// The kind is 1 for a pattern of 16 bits, each repeated "ratio" times, and 2 for a symbol of the line-type font.
// Numbers outside the table answer line type 1. Only 9 to 63 can be set. Symbols are shown along arcs and lines of
// drawings, not along other curves and shapes: whole ones on each side, unless SetTessStatus tells of a curve.
void ZelGetLinetype(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* type,
                    ZelVizDisplayContext* context = nullptr);
void ZelSetLinetype(int index, unsigned short pattern, unsigned short ratio, unsigned short type);

const ZelVizDisplayContext* ZelGetCurrentDisplayContext(); // of the current viewer, or null

// Lengths of dashes, and of gaps as negative numbers, at most 20; only kept: lines are drawn by the patterns above. The
// array is the caller's: free() ends it.
float* ZelGetLinetypeSegments(int index, unsigned int* count);
void ZelSetLinetypeSegments(int index, unsigned int count, const float* segments);
int ZelSetModifyLineFont(); // notes that the user changed the line-type font; answers 1

int ZelSetLockLinetype(int lock);
int ZelGetLockLinetype();
void ZelInitializeLinetypeRepository(int mode); // 2: with the administrator's values; else reads again
void ZelSaveLinetypeRepository();
void ZelCommitLinetypeRepository();
void ZelRollbackLinetypeRepository();
ZelSettingRepository* ZelGetLinetypeRepository();

// Numbers outside the table answer the thinnest. Only 1 to 55 can be set. Screens and pictures take the pixels;
// millimetres are only kept.
float ZelGetMMThickness(int index, int fromViewer); // fromViewer: the current viewer's display context, if any
int ZelGetPixelThickness(int index, int fromViewer);
void ZelSetMMThickness(int index, float millimetres);
void ZelSetPixelThickness(int index, int pixels);

int ZelSetLockThickness(int lock);
int ZelGetLockThickness();
void ZelInitializeThicknessRepository(int mode);
void ZelSaveThicknessRepository();
void ZelCommitThicknessRepository();
void ZelRollbackThicknessRepository();
ZelSettingRepository* ZelGetThicknessRepository();
