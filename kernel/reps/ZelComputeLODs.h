#pragma once

class ZelRep;

// Gives all tessellated solids below a rep coarser versions, which views take from far away. The ratios are the parts
// of the triangles that each level leaves out, ascending; solids use eight levels at most. 0: some have got none, as
// those of a few triangles. Solids that have levels keep them.
int ZelComputeLODs(ZelRep* rep); // seven levels, down to the hundredth part
int ZelComputeLODs(ZelRep* rep, int count, double* ratios);
