#pragma once

#include <memory>
#include <vector>

#include "VekCrvLimits.h"

class VekCurve;
class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// A relation that a curve, or the surface below it, can have to a direction at each of its points.
class VekDirRelation {
 public:
  virtual ~VekDirRelation() = default;
  // A function of the arc's local value that vanishes where the relation holds. Borrows from the curve.
  virtual std::unique_ptr<VekMathFunctionX> CreateEquation(int arc) const = 0;
  // How far it is from holding: 0 to 1 as a sine; infinite where there is no tangent or normal.
  virtual double GetDeviation(const VekCrvParam& param) const = 0;
  // The value of the function at the given deviation from the relation. Not used for functions whose minima are
  // searched.
  virtual double GetValue(const VekCrvParam&, double /*deviation*/) const { return 0; }
};

// Finds where a relation holds along a curve, stretch by stretch between the places where its formula changes. The
// curve must be locked.
class VekExtractDirSearch {
 public:
  struct Settings {
    double minLength;        // shorter stretches are passed over
    double deviation;        // the largest that a point may have
    int valuePower;          // of length, of the function
    bool isMinimum = false;  // the function is never negative, and its minima are looked for; no stretches
  };
  VekExtractDirSearch(VekSoftwareConfiguration* configuration, const VekCurve& curve, const VekTolerance& tolerance,
                      const VekDirRelation& relation, const Settings& settings)
      : configuration_(configuration), curve_(curve), tolerance_(tolerance), relation_(relation), settings_(settings) {}

  // Appends what it finds, in the order of the curve.
  void Run(const VekCrvParam& start, const VekCrvParam& end, std::vector<VekCrvParam>& points,
           std::vector<VekCrvLimits>& curves);

 private:
  struct Stretch {
    VekCrvParam low, high;
    bool isFirst, isLast;
  };
  bool Solve(const Stretch& stretch, VekMathSetOfPointsND& roots) const;
  void AddEnds(const Stretch& stretch, VekMathSetOfPointsND& roots) const;
  void AddNearest(const Stretch& stretch, const VekMathFunctionX& equation, VekMathSetOfPointsND& roots) const;
  void Collect(const Stretch& stretch, const VekMathSetOfPointsND& roots, std::vector<VekCrvParam>& points);
  bool IsBetterBeyond(const VekCrvParam& end, double way) const;

  VekSoftwareConfiguration* const configuration_;
  const VekCurve& curve_;
  const VekTolerance& tolerance_;
  const VekDirRelation& relation_;
  const Settings settings_;
  bool endsOnSolution_ = false;  // the stretch before
};
