#pragma once

// The byte that introduces a filter in a stream.
enum ZelVisFilterTag : unsigned char {
    ZelVisLayerFilterTag = 155,
    ZelVisClippingFilterTag = 177,
    ZelVisScissorFilterTag = 178,
    ZelVisNoFilterTag = 255 // behind the last one
};
