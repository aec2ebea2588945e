#pragma once

#include "VekIntersectionMultiSurfaceCx1.h"

// Keeps what a walk finds, whether it arrives or not, and may begin at a later point where the first one does not lie
// on both grids. Where the walk misses a point, the curve between the points themselves is taken if it is better.
//
// On the bound of a blend the result is no intersection: it runs in the bound's u direction from the first point to the
// last one, as p-curves.
class VekIntersectionMultiSurfaceSW : public VekIntersectionMultiSurfaceCx1 {
 public:
  VekIntersectionMultiSurfaceSW(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekMultiSurface* first,
                                VekMultiSurface* second);
  void SetBoundMode(uchar on, int multiSurface) override;
  void SetSingularPassingPoints(uchar first, uchar last) override;
  void SetInitTolerance(const double& tolerance) override { tolerances_[0] = {true, tolerance}; }
  void SetExitTolerance(const double& tolerance) override { tolerances_[1] = {true, tolerance}; }
  void SetAllowExtrapolation(uchar nurbs, uchar offset) override {
    allowsExtrapolation_[0] = nurbs != 0, allowsExtrapolation_[1] = offset != 0;
  }
  void UnsetInterpolationBackup() override { allowsBackup_ = false; }
  uchar GetIndexQuadruple(short directions[4]) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  using VekIntersectionMultiSurfaceCx1::DumpOutput;
  static VekOzmOperator* Read(VekOzmStream& stream, int version);

 protected:
  int RunOperator() override;  // 1
  bool IsBoundMode() const override { return isBound_; }
  int GetBoundMultiSurface() const override { return bound_; }
  void WriteSpecificInput(VekOzmStream& stream) override;

 private:
  void FollowBound(const std::vector<int>& between);
  void TryBackup();

  bool isBound_ = false;
  int bound_ = 0;
  bool hasSingularities_ = false, arePointsSingular_[2] = {false, false}, areEndsSingular_[2] = {false, false};
  Value tolerances_[2];
  bool allowsExtrapolation_[2] = {true, false};
  bool allowsBackup_ = true;
};
