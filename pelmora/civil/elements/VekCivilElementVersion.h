#pragma once

// The first version of the record of a civil element that has each item, or has it in its present form.
struct VekCivilElementVersion {
  enum {
    kHasStatus = 3,
    kHasHelper = 3,
    kLacksFormerLength = 4,
    kHasDataOfClass = 4,
    kHasInfiniteValues = 5,
    kLacksFormerCount = 10,
    kNewest = 10,
  };
};
