#pragma once

#include <cmath>
#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathLine.h"

class VekCurve;
class VekMathBox;

// A curve that winds evenly round a cylinder, and has many turns within its limits: a helix, or a straight line in the
// parameters of a cylinder. Left endless, it has hundreds of thousands of turns in the model, and no solver looks
// through all of them: searches ask here which ones matter.
class VekWinding {
 public:
  // None for other curves, and for so few turns that they are no effort for a solver.
  static std::optional<VekWinding> Find(const VekCurve& curve, const VekCrvLimits& limits, double few = 32);

  // The turns that can hold the nearest place to a point.
  VekCrvLimits GetTurnsAt(const VekMathPoint& point) const;
  // All turns that can hold feet of perpendiculars from a point. Before them the curve only comes nearer, and after
  // them it only goes away.
  VekCrvLimits GetTurnsWithFeet(const VekMathPoint& point) const;
  // The same for feet from any place of a box, or of a part of another curve.
  VekCrvLimits GetTurnsWithFeet(const VekMathBox& box) const;
  VekCrvLimits GetTurnsWithFeet(const VekCurve& other, const VekCrvLimits& part) const;
  // The turns that may come within a distance of a part of another curve; no limits when there are none.
  std::optional<VekCrvLimits> GetTurnsNear(const VekCurve& other, const VekCrvLimits& part, double distance) const;
  // Adds places between two parameters, in rising order, that leave so few turns between them that a solver finds all.
  void AddStops(double low, double high, std::vector<double>& stops, double turns = 16) const;
  double GetNumberOfTurns() const {
    return (limits_.GetHighParam() - limits_.GetLowParam()) * std::fabs(rise_) / pitch_;
  }

 private:
  VekWinding(const VekMathLine& axis, const VekCurve& curve, const VekCrvLimits& limits);
  double GetHeight(const VekMathPoint& point) const { return (point - axis_.GetOrigin()) * axis_.GetDirection(); }
  VekCrvLimits GetTurnsBetween(double low, double high) const;  // heights; and one turn more on either side

  VekMathLine axis_;
  VekCrvLimits limits_;
  double radius_, pitch_;  // both positive
  double height_, rise_;   // at parameter 0, and for each unit
};

// Two curves on cylinders around one axis, of which at least one is a winding with many turns, and the other one too or
// a line along the axis. Unrolled they are straight lines: they cross at even steps, or run side by side.
struct VekWindingPair {
  static std::optional<VekWindingPair> Find(const VekCurve* const curves[2], const VekCrvLimits limits[2],
                                            double few = 32);

  double radius[2];
  double sine = 0;  // of the angle at which the lines cross; 0 when they are parallel
  double gap = 0;   // the least distance of parallel lines
  // Crossings within the limits. Their parameters on both curves are first + k * step, for k < count.
  long count = 0;
  double first[2] = {0, 0}, step[2] = {0, 0};
};
