#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VekCrvLimits.h"
#include "VekCurveNode.h"
#include "VekEdgeCurve.h"
#include "VekMathIntervalND.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "pelmora/intersection/VekShapeTwin.h"

class VekPCurve;
class VekSurSurPair;

// A curve that two exact surfaces share, laid onto the given ones, which rounding has moved a little off them.
//
// Where the given surfaces cross clearly, it runs where they do. Where they only touch, slopes say nothing: there it
// keeps between them beside the exact curve.
class VekLaidCurve {
 public:
  using Twins = std::array<std::unique_ptr<VekShapeTwin>, 2>;  // the exact surfaces; none of given ones that are exact

  // `from`, `to`: a stretch that no crease of the given surfaces divides.
  VekLaidCurve(const VekSurSurPair& pair, const Twins& twins, const VekEdgeCurve& guide, double from, double to);
  VekLaidCurve(const VekSurSurPair& pair, const Twins& twins, const VekEdgeCurve& guide)
      : VekLaidCurve(pair, twins, guide, guide.GetLimits().GetLowParam(), guide.GetLimits().GetHighParam()) {}
  // Where a crease of a given surface divides it, or a curve of another wall ends on it; begins and ends with its own
  // ends.
  std::vector<double> FindCuts(const std::vector<VekMathPoint>& ends) const;

  bool Crosses(bool isInner) const;       // at a clear angle all along. `isInner`: but for its ends
  bool IsClear() const;                   // the surfaces cross at a clear angle all along, far from poles and borders
  std::vector<VekCurveNode> Lay() const;  // empty where it leaves a surface by more than the resolution
  bool RunsAlongBorder() const { return on_[0].isBorder || on_[1].isBorder; }

 private:
  struct Motion {
    VekMathPoint at;
    VekMathVector way, bend;
  };
  struct Jet {
    VekMathPoint at;
    VekMathVector d[2], dd[3], normal;
    VekMathVector GetBend(const double* way) const {
      return dd[0] * (way[0] * way[0]) + dd[1] * (2 * way[0] * way[1]) + dd[2] * (way[1] * way[1]);
    }
  };
  struct Side {
    int moving = 0;        // the parameter that changes most
    bool isBound = false;  // the other one stays what it is: along a border, and through a pole
    bool isBorder = false;
    double fixed = 0;
    bool meetsPole[2] = {};  // at an end
    // Where any angle would do at an end, the curve has the parameters of the exact one, by the laws of the surface.
    bool HasLaw() const { return !isBound && (meetsPole[0] || meetsPole[1]); }
  };
  void EvalExact(double param, double* x) const;
  void Guess(double param, double* x) const;
  void FollowLaw(int side, VekCurveNode& node) const;
  Motion EvalGuide(double param) const;
  Jet Eval(int side, const double* x) const;
  bool Solve(double param, VekCurveNode& node) const;
  bool SolveEnd(double param, bool isStart, VekCurveNode& node) const;
  bool KeepsToBoth(const std::vector<VekCurveNode>& nodes, double most) const;

  const VekSurSurPair& pair_;
  const Twins& twins_;
  const VekEdgeCurve& guide_;
  const VekPCurve* sides_[2];  // of the guide
  const double start_, end_;
  VekMathIntervalND part_{4};  // of the domain
  Side on_[2];
  double moved_[2][4] = {};  // where there are laws: the parameters of both ends
  double rounding_ = 0;      // how far it has moved the surfaces
};
