#pragma once

class ZelRender;
class ZelRep;
template<class T> class list;
namespace zel {
class ChildIndex;
}

// Draws the calling thread's share of a bag's children, while other threads of the same walk draw theirs. Together they
// draw each child once for each of its places in the scene. The scene must not change meanwhile. index: of the
// children, or null.
void DrawSharedChildren(ZelRep& bag, const list<ZelRep>& children, ZelRender& render, int inside,
                        zel::ChildIndex* index);

// A child that this thread draws alone, with all below it, whether others share the walk or not.
void DrawOneChild(ZelRep& child, ZelRender& render, int inside);
