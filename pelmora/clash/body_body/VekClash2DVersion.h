#pragma once

// The first version of the record that has each item, or has it in its present form.
struct VekClash2DVersion {
  enum : short {
    kHasPlacements = 2,
    kHasCrossings = 3,
    kHasDepth = 4,
    kHasTags = 5,
    kHasPlainParams = 6,  // older ones hold them together with the arcs of the curves that they are on
    kHasOptions = 7,
    kHasContainment = 8,
    kNewest = 8,
  };
};
