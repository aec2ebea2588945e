#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "VekMathPoint.h"
#include "VekPointPositionOnCurve.h"

class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekOzmOutput;
class VekOzmStream;
class VekPointOnEdgeCurve;

// The stretch of a curve on which an inclusion looks for a place. The curve may belong to an edge curve.
struct VekInclusionRange {
  const VekEdgeCurve* edgeCurve = nullptr;
  const VekCurve* curve = nullptr;
  VekCrvParam low, high;

  VekPointPositionOnCurve GetPosition(const VekCrvParam& param, double lengthEpsilon) const;
  // New; null, after a null fault, without a factory or where the edge curve has no such place.
  VekPointOnEdgeCurve* CreatePointOnEdgeCurve(VekGeoFactory* factory, const VekCrvParam& param) const;
  void Write(VekOzmStream& stream) const;
  bool Read(VekOzmStream& stream, unsigned curveType);  // false, after a null fault, without such a curve
};

// A place where a curve passes through a point, as the inclusions on curves record, dump and compare it.
struct VekInclusionRecord {
  VekInclusionRecord() = default;
  VekInclusionRecord(const VekCurve* curve, const VekEdgeCurve* edgeCurve, const VekCrvParam& at, double apart,
                     VekPointPositionOnCurve where);

  double distance = 0;
  VekMathPoint point;
  short position = VekPointPositionOnCurveUnset;
  VekCrvParam param;
  VekMathPoint onEdgeCurve;
};

// All solutions of a run, for a curve that may belong to an edge curve.
struct VekInclusionRecords {
  const VekCurve* curve;
  bool hasEdgeCurve;
  std::vector<VekInclusionRecord> items;

  void Write(VekOzmStream& stream) const;
  void Read(VekOzmStream& stream);
  void Dump(VekOzmOutput& out, bool isRecorded) const;
  // Whether they agree with recorded ones, within the resolution and, for parameters, the length epsilon.
  bool Compare(const VekInclusionRecords& recorded, VekOzmOutput& out, double resolution, double lengthEpsilon) const;
};
