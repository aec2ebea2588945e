#pragma once

#include "VekOzmVirtual.h"

class VekMathLine;
class VekMathSetOfPointsND;

// A box around a part of a face, implemented by the operator library.
class PELMORA_EXPORT VekPGMGeoBox : public VekOzmVirtual {
 public:
  virtual VekPGMGeoBox** Subdivide() = 0;
  virtual int IntersectLine(const VekMathLine& line, VekMathSetOfPointsND*& result) = 0;
  virtual int IntersectThirteenLines(VekMathSetOfPointsND* results[13]) = 0;
};
