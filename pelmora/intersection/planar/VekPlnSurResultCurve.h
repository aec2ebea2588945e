#pragma once

#include "VekAngularSection.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

class VekCone;
class VekMathFunctionX;

// A stretch of the conic in which a plane cuts a cylinder or a cone. Its p-curves are exact and run with the u of the
// surface, and in space it is an ellipse, a parabola or a hyperbola.
class VekPlnSurResultCurve : public VekSurSurResultCurve {
 public:
  VekPlnSurResultCurve(std::shared_ptr<VekSurSurPair> pair, std::unique_ptr<VekMathSetOfPointsND> track, int planeSide,
                       const VekAngularSection& section, const VekPlaneSection::Stretch& angles,
                       const VekSurNaturalMap& map)
      : VekSurSurResultCurve(std::move(pair), std::move(track), 1),
        planeSide_(planeSide),
        section_(section),
        angles_(angles),
        map_(map) {}

  // Arcs are made at first use.
  bool ComputeConstructionData() override { return true; }
  VekMathSetOfPointsND* GetConstructionParams() override { return Approximate(0); }
  VekMathSetOfPointsND* GetConstructionPoints() override { return Approximate(1); }
  VekMathSetOfPointsND* GetConstructionFirstDerivatives() override { return Approximate(2); }
  VekMathSetOfPointsND* GetConstructionSecondDerivatives() override { return Approximate(3); }
  bool IsPLinePLine() override { return false; }
  bool IsPLinePCircle() override { return false; }

 protected:
  VekPCurve* CreatePCurve(int side, VekGeoFactory* factory) const override;
  VekCurve* CreateExactCurve() override;

 private:
  VekMathSetOfPointsND* Approximate(int which);
  std::unique_ptr<VekMathFunctionX> CreateFunction(int k) const;
  VekCurve* CreateConic(const VekCone& cone) const;

  const int planeSide_;
  const VekAngularSection section_;
  const VekPlaneSection::Stretch angles_;
  const VekSurNaturalMap map_;  // of u to the angle
};
