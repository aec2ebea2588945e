#pragma once

#include <vector>

#include "VekMapX.h"

// A table of pairs (parameter on the reference curve, parameter on the curve), exact at each pair.
//
// Between pairs a monotone cubic is used, whose slopes follow from the tangents of the two curves; pairs
// are added where the distance of matching points in the middle of an interval is above the gap. A
// decreasing second column is a reversed mapping. A constant column, of a curve shrunk to a point, gives
// orientation 0.
class PELMORA_EXPORT VekSetOfPointsMapX : public VekMapX {
 public:
  // With null pairs, only the ends are mapped. Mode 1 sorts and checks the pairs, mode 0 uses them unchanged.
  VekSetOfPointsMapX(VekCurve* ref, const VekCrvParam& refStart, const VekCrvParam& refEnd, VekCurve* curve,
                     const VekCrvParam& start, const VekCrvParam& end, double gap, const VekMathSetOfPointsND* pairs,
                     int mode = 1);
  VekSetOfPointsMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve, const VekCrvLimits& onCurve, double gap,
                     const VekMathSetOfPointsND* pairs, int mode = 1);
  int GetMapType() const override { return VekMapXSetOfPoints; }
  const char* IsA() const override { return "VekSetOfPointsMapX"; }

  void Set(const VekMathSetOfPointsND& pairs, int mode = 1);
  // Two columns: on the reference curve, on the curve; the caller deletes it.
  VekMathSetOfPointsND* CreateMathSetOfPointsND() const;
  void GetOrientationValidated(int& onRef, int& onCurve) const;  // +1, -1; 0: the sequence turns back or stands still
  VekMapX* Duplicate() const override;

 protected:
  Value Map(double t, int order) const override;
  double MapBack(double w) const override;
  void GetDataRange(double& low, double& high) const override;
  void WriteData(VekGeometryWriter& out) const override;

 private:
  friend class VekMapX;
  struct Pair {
    double t, w, slope;
  };
  // Complete pairs, as they were stored.
  VekSetOfPointsMapX(VekCurve* ref, const VekCrvLimits& onRef, VekCurve* curve, const VekCrvLimits& onCurve,
                     std::vector<Pair> pairs);
  void Take(const VekMathSetOfPointsND& pairs, int mode);
  void Complete();  // orientation, pairs where the curves ask for more, slopes
  double GetWayBesideBreaks() const;
  void PairBreaks();
  double ComputeSlope(size_t i) const;
  void Refine();
  std::vector<Pair> pairs_;  // t strictly increasing, at least two; in the sense in which the mapping was made
};
