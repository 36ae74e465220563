#pragma once

// What a face or a vertex buffer does with the arrays it is given: copy them, or take them over and free them. With any
// bit, what isn't copied is taken over. Without one it borrows everything; a face then lies on a shared buffer.
enum ZelAllocationMode : int {
    ZelBorrowAll = 0,
    ZelCopyVertices = 0x01, // and their UV parameters
    ZelAdoptVertices = 0x02,
    ZelCopyNormals = 0x04,
    ZelAdoptNormals = 0x08,
    ZelCopyTextures = 0x10,
    ZelAdoptTextures = 0x20,
    ZelNeverRegroup = 0x40 // the face stays on its own
};
