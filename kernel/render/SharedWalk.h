#pragma once

class ZelRep;
namespace zel {
// A walk of the scene that several threads share, each with a render of its own: bags hand every child to one of them.
struct SharedWalk {
    int id = 0;                      // from ZelRepRenderDrawMgt, the same for all threads; 0: no shared walk
    int stamp = 0;                   // differs from one walk with this id to the next
    int thread = 0;                  // 0, 1, 2 ...
    int occurrence = 0;              // which of a rep's places in the scene is being visited; bags keep it
    const ZelRep* entered = nullptr; // the bag whose children come next; null: the scene itself
};
}
