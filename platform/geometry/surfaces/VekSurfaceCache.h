#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "VekMathBox.h"
#include "VekMathFunctionRN.h"
#include "VekMathFunctionXY.h"
#include "VekPatchBlock.h"
#include "VekPublished.h"
#include "VekSteadyTangents.h"
#include "VekSurLimits.h"

// The data that a surface computes on demand from its definition: functions and boxes, each only once. A cache belongs
// to one value of the change counter. After a change there is a new one, while readers of the old one can continue.
class VekSurfaceCache {
 public:
  struct Functions {
    std::vector<std::unique_ptr<VekMathFunctionXY>> parts;  // borrowed by those below
    std::unique_ptr<VekMathFunctionXY> xyz[3];
  };
  struct Implicit {
    std::unique_ptr<VekMathFunctionRN> equation;  // null for kinds without one
  };

  VekSurfaceCache(unsigned changeCounter, int firstPatchU, int firstPatchV, int patchesU, int patchesV)
      : changes(changeCounter),
        firstU(firstPatchU),
        firstV(firstPatchV),
        nU(patchesU),
        nV(patchesV),
        functions(new VekPublished<Functions>[size_t(nU) * size_t(nV)]),
        boxes(new VekPublished<VekMathBox>[size_t(nU) * size_t(nV)]) {}

  // The place of a patch; one that does not exist counts as the nearest.
  size_t Rank(int& i, int& j) const {
    i = i < firstU ? firstU : i >= firstU + nU ? firstU + nU - 1 : i;
    j = j < firstV ? firstV : j >= firstV + nV ? firstV + nV - 1 : j;
    return size_t(i - firstU) * size_t(nV) + size_t(j - firstV);
  }

  const unsigned changes;
  const int firstU, firstV, nU, nV;
  const std::unique_ptr<VekPublished<Functions>[]> functions;  // by patch
  const std::unique_ptr<VekPublished<VekMathBox>[]> boxes;     // by patch
  VekPublished<Functions> whole;
  // The boxes over the maximal limits, and over the first current limits that are queried.
  struct LimitedBox {
    VekSurLimits limits;
    VekMathBox box;
  };
  VekPublished<LimitedBox> limitedBoxes[4];
  VekPublished<Implicit> implicit;
  VekPublished<std::shared_ptr<const VekSteadyTangents>> steady;  // null where none are needed
  VekPublished<VekPatchBlock> all;
};
