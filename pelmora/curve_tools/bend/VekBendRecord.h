#pragma once

#include <vector>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekOzmOperator.h"

class VekBendResult;
class VekGeoQBRScaleManager;
class VekOzmStream;

// What the operators that make bends write of their inputs and results.
struct VekBendRecord {
  VekGeoFactory* factory = nullptr;
  VekSoftwareConfiguration* configuration = nullptr;
  VekGeoQBRScaleManager* scale = nullptr;
  std::vector<VekMathPoint> points;
  std::vector<VekMathVector> directions;
  double radius = 0;

  void Write(VekOzmStream& stream) const;
  bool Read(VekOzmStream& stream);  // false, after a null fault, when there are no two points
  void Tell(VekOzmOutput& out) const;

  static const char* NameOf(int diagnostic);
  static void WriteCurves(VekOzmStream& stream, VekSoftwareConfiguration* configuration, VekGeoFactory* factory,
                          const std::vector<VekBendResult*>& results);
  static bool AreCurvesValid(VekOzmStream& stream, VekOzmOutput& out, const VekOzmOperator* op,
                             const std::vector<VekBendResult*>& results);
  static void TellCurves(VekOzmStream& stream, VekOzmOutput& out, int count, const char* what);
};
