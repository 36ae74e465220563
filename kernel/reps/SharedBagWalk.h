#pragma once

class ZelRender;
class ZelRep;
template<class T> class list;

// Draws the calling thread's share of a bag's children, while other threads of the same walk draw theirs. Together they
// draw each child once for each of its places in the scene. The scene must not change meanwhile.
void DrawSharedChildren(const ZelRep& bag, const list<ZelRep>& children, ZelRender& render, int inside);
