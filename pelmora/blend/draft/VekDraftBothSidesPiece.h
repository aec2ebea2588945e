#pragma once

#include "pelmora/blend/VekConnectPieceCx2.h"

// A piece of two drafts that meet: each has a surface of its own, from its support to the common one.
class VekDraftBothSidesPiece : public VekConnectPieceCx2 {
 public:
  using VekConnectPieceCx2::VekConnectPieceCx2;

  bool GetStartAndEndCompleteness(double* margins) const override;
  // An int: whether the support of that number bulges towards the drafts, 1, or away from them, -1, where these touch
  // it in the middle; 0 where it is flat, and for the common surface. -1 for curves.
  void GetCaracteristicInformation(int support, void* information) const override;
  // Between surfaces a piece ends before a draft folds.
  bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                         VekMathSetOfPointsND& zones) const override;
  // Between surfaces. `change` is the axis about which the support turns, as long as the angle: across a draft it moves
  // the contact round the support, and else the draft to one side.
  bool ComputeMaxGap(int support, const VekCrvParam& param, const double* deviation, const double* change,
                     const double* tangent, double& gap) const override;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;

 private:
  int FindSideOfCurve(int support, const VekMathVector& direction) const;
};
