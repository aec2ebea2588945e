#pragma once

#include <cmath>
#include <memory>
#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathVector.h"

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
  // What the curve or surface shows at a place. Nothing where there is no tangent or normal.
  struct Look {
    VekMathVector direction;  // the tangent or normal, of length 1
    VekMathVector miss;       // null where the relation holds; as long as the sine of the angle that is wrong
  };
  virtual std::optional<Look> LookAt(const VekCrvParam& param) const = 0;
  // How far it is from holding: 0 to 1 as a sine; infinite where there is no tangent or normal.
  double GetDeviation(const VekCrvParam& param) const {
    const std::optional<Look> look = LookAt(param);
    return look ? look->miss.Norm() : HUGE_VAL;
  }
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
  bool IsOfBend(const Stretch& stretch) const;
  void AddEnds(const Stretch& stretch, VekMathSetOfPointsND& roots) const;
  void AddNearest(const Stretch& stretch, const VekMathFunctionX& equation, VekMathSetOfPointsND& roots) const;
  void Collect(const Stretch& stretch, const VekMathSetOfPointsND& roots, std::vector<VekCrvParam>& points);
  bool IsBetterBeyond(const VekCrvParam& end, double way) const;
  void MendJoint(const Stretch& left, const Stretch& right, std::vector<VekCrvParam>& points) const;

  VekSoftwareConfiguration* const configuration_;
  const VekCurve& curve_;
  const VekTolerance& tolerance_;
  const VekDirRelation& relation_;
  const Settings settings_;
  double low_ = 0, high_ = 0;    // of the search
  bool endsOnSolution_ = false;  // the stretch before
};
