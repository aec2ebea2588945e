#pragma once

#include <cmath>

#include "VekGeodesicChart.h"
#include "VekMathDifferentialSystem.h"

// A geodesic by its length, in a chart: its place, and p and q, the products of its tangent with the derivatives of the
// surface. With neighbours: also how far the geodesic beside it is away, relative to the difference of their starts,
// and how fast that grows.
class VekGeodesicDifferentialSystem : public VekMathDifferentialSystem {
 public:
  struct State {
    double xy[2], p, q, apart, parting;
  };
  static constexpr int kAlone = 4, kWithNeighbours = 6;

  VekGeodesicDifferentialSystem(const VekGeodesicChart& chart, int dimension, const VekTolerance& tolerance,
                                VekSoftwareConfiguration* configuration)
      : VekMathDifferentialSystem(dimension, tolerance, configuration), chart_(chart) {}
  // `precision` is the error allowed to a step, a length.
  void SetMarchTolerance(double precision) { precision_ = precision; }

  // Marches stay in one patch: in the next one the surface may be bent otherwise.
  void SetPatch(const VekGeodesicChart::Patch& patch) {
    patch_ = patch;
    for (double(&borders)[2] : poles_) borders[0] = -HUGE_VAL, borders[1] = HUGE_VAL;
  }
  // Sets the low or high value (side 0 or 1) at which an unknown of the patch ends in a pole.
  void SetPole(int k, int side, double border) { poles_[k][side] = border; }

  // Ends marches that leave this side of an offset (VekGeodesicChart::GetSide): no geodesic crosses a fold.
  void SetSide(int side) { side_ = side; }

  int Eval(const double* Y, double s, double* dY) override;
  int ComputeNextPoint(double s, const double* Y, const double* dY) override;
  void GetTolerances(double& first, double& second) const override;
  void BoundStep(const double* Y, double& maxStep) const override;
  // Of the last evaluation: the second derivatives of the place.
  const double* GetSecondDerivative() const { return second_; }

  // The state that leaves a place in a direction; false where the surface or the direction has no tangent.
  static bool Start(const VekGeodesicChart& chart, const double xy[2], const VekMathVector& direction, double Y[4]);
  // The same at the place of a state, for the derivatives on one side of it.
  static bool Turn(const VekGeodesicChart::Jet& jet, const VekMathVector& direction, double* Y);
  // The same geodesic in another patch, across the line x = const or y = const between both. At a crease it goes on as
  // if the surface were unfolded.
  void Cross(const VekGeodesicChart::Jet& from, const VekGeodesicChart::Jet& to, bool acrossX, double* Y) const;
  // The tangent that belongs to a state.
  static VekMathVector GetTangent(const VekGeodesicChart::Jet& jet, const double* Y);

 private:
  const VekGeodesicChart& chart_;
  VekGeodesicChart::Patch patch_{0, 0};
  double poles_[2][2] = {{-HUGE_VAL, HUGE_VAL}, {-HUGE_VAL, HUGE_VAL}};  // endless: there is none
  double precision_ = 0;
  double second_[2] = {0, 0};
  int side_ = 1;
};
