/*
 * Makes an upright wall surface, the border, along a curve on its support, and relates places of
 * the curve to places on that wall. Candidates and offsets are merely stored as they come, so they
 * have to be set before the work that reads them. The wall, its kind and the mapping are kept as
 * members, which the getters share.
 */
#pragma once

#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekBorderForPocketOffset.h"

class VekTolerance;

class VekBorderForPocketOffsetCx2 : public VekBorderForPocketOffset {
 public:
  // Without limits those of the curve. Only walls that stand upright are made: an angle is refused, as is no offset.
  VekBorderForPocketOffsetCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* curve,
                              const VekCrvLimits* limits, double angle, double offset);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  int Run() override;
  // Keeps the bare pointer in order of arrival, without testing it for null or duplicates.
  void AddCandidateSurface(VekSurface* surface) override { candidates_.push_back(surface); }
  void SetGeneralCase(int mode) override;
  VekPLine* CreateTransversePLine(const VekCrvParam& onCurve) override;
  // Null as long as no wall has been set.
  VekSurface* GetBorderSurface() override { return border_; }
  VekMathSetOfPointsND* GetParamMapping() override;
  int GetSurParamFromCrvParam(const VekCrvParam& onCurve, VekSurParam& onBorder) override;
  void GetCurveLimitsOnBorder(VekSurLimits& limits) override;
  int GetOrientation() override;
  // Neither sign nor order is tested, so the caller must pass the negative side first.
  void SetOffsets(double negative, double positive) override { offsets_[0] = negative, offsets_[1] = positive; }
  VekPCurve* GetPCurve(VekCrvLimits* orNull) override;

 private:
  enum Kind { kGeneral = 0, kPlane = 1, kCylinder = 3 };
  struct Frame {  // of the curve on its support
    VekMathPoint point;
    VekMathVector normal, tangent;  // both unit
  };
  Frame EvalFrame(const VekCrvParam& onCurve) const;
  Kind Classify() const;
  bool IsPlanar() const;
  void MakePlane();
  void MakeCylinder();
  int Invert(const VekMathPoint& point, const VekCrvParam& onCurve, VekSurParam& onBorder) const;
  int InvertByMapping(const VekCrvParam& onCurve, VekSurParam& onBorder) const;
  void HoldTurns(VekSurLimits& limits);

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  VekPCurve* const curve_;
  VekCrvLimits limits_;
  const VekTolerance& tolerance_;
  double offsets_[2];  // none above 0, none below
  Kind kind_ = kGeneral;
  std::vector<VekSurface*> candidates_;
  // Starts as null, which tells a missing wall from one that was made.
  VekSurface* border_ = nullptr;
  // Empty until a mapping exists, which differs from a mapping without points.
  std::optional<VekMathSetOfPointsND> mapping_;
};
