#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekEdgeFaces.h"
#include "VekFormulaEquation.h"

// How far the centre of a ball that rolls moves at least, as a part of its contact's way.
constexpr double kVekLeastRoll = 1e-6;

// The equation of a ball that rolls along edges: a march ends where it rolls over one of them onto a face. Its unknowns
// begin with the places on the formula's `sides`, its supports, edges first. Where a formula is met by more than the
// blend, it also reports what belongs to it:
//
//   double GetRoom(const double* x) const;  // below 0 on all else
//   double GetSide(const double* x) const;  // keeps its sign; no farther from 0 than kLeastSide, another solution
//   begins
template <class Formula>
class VekRollingEquation : public VekFormulaEquation<Formula> {
 public:
  // `edges`: as many as there are.
  VekRollingEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const Formula& formula,
                     const VekConnectEdge* edges)
      : VekFormulaEquation<Formula>(configuration, tolerance, formula) {
    for (const VekBlendSide& side : formula.sides)
      if (side.GetCurve()) faces_.emplace_back(edges[faces_.size()], side);
  }

  // Where the section is closed or a half turn, at poles, and where an edge or a surface is as round as the ball: in a
  // hole or a socket of its own size it touches all around, and cannot roll.
  int IsSingularPoint(const double* x) override {
    const VekMathVector centre = LocateBall(x);
    VekMathVector arms[2];
    for (int i = 0; i < 2; ++i) {
      const VekBlendSide& side = this->formula_.sides[i];
      arms[i] = centre - side.EvalPoint(x + i);
      if (side.GetCurve()) {
        VekMathVector c[3];
        side.EvalCurve(x[i], c, 2);
        if (std::fabs(c[1].SquareNorm() - arms[i] * c[2]) <= kVekLeastRoll * c[1].SquareNorm()) return 1;
      }
      if (!side.GetSurface()) continue;
      const VekBlendContact contact = side.Eval(x + i, true);
      if (!contact.isRegular) return 1;
      if (std::fabs(VekMeasureAreaAbove(contact, arms[i] * contact.N)) <= kVekLeastRoll) return 1;
    }
    return (arms[0] ^ arms[1]).Norm() <= kVekParallelSine * arms[0].Norm() * arms[1].Norm();
  }

  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    const VekMathVector centre = LocateBall(x);
    g = (centre - this->formula_.sides[0].EvalPoint(x)).Norm();
    if constexpr (requires { this->formula_.GetRoom(x); }) g = std::min(g, this->formula_.GetRoom(x));
    if constexpr (kHasSides)
      g = std::min(g, (sense_ * this->formula_.GetSide(x) - Formula::kLeastSide) * this->tolerance_->Scale());
    for (size_t i = 0; i < faces_.size(); ++i) g = faces_[i].GetRoom(x[i], centre, g);
  }
  void KeepSides(const double* x) override {
    if constexpr (kHasSides) sense_ = this->formula_.GetSide(x) < 0 ? -1 : 1;
    for (size_t i = 0; i < faces_.size(); ++i) faces_[i].KeepSides(x[i], LocateBall(x), this->nullLength_);
  }
  bool IsOnKeptSides(const double* x) const override {
    if constexpr (kHasSides)
      if (sense_ * this->formula_.GetSide(x) < 0) return false;
    for (size_t i = 0; i < faces_.size(); ++i)
      if (!faces_[i].IsOnKeptSides(x[i], LocateBall(x))) return false;
    return true;
  }
  // The faces that the ball rolls onto: 16, 32 for those of the first edge, 64, 128 for the second's.
  int GetEndCode(const double* x) const override {
    int code = 0;
    for (size_t i = 0; i < faces_.size(); ++i)
      code += faces_[i].GetReached(x[i], LocateBall(x), this->nullLength_) << (4 + 2 * i);
    return code;
  }
  // The side that the edges define: seen along the edge, the centre is on that side of the chord to the other contact.
  // Where it is on the chord, the blends of both sides meet: a start there may lead to either of them.
  bool IsOnWantedSide(const double* x) const override {
    const VekMathVector centre = LocateBall(x),
                        contacts[2] = {this->formula_.sides[0].EvalPoint(x), this->formula_.sides[1].EvalPoint(x + 1)};
    constexpr double kOnChord = 1e-6;  // a smaller sine is none
    for (size_t i = 0; i < faces_.size(); ++i) {
      const int side = faces_[i].GetEdge().faces[0].side;
      if (side == 0) continue;
      VekMathVector c[2];
      this->formula_.sides[i].EvalCurve(x[i], c, 1);
      const VekMathVector chord = contacts[1 - i] - contacts[i], arm = centre - contacts[i];
      if ((chord ^ arm) * c[1] * side <= kOnChord * chord.Norm() * arm.Norm() * c[1].Norm()) return false;
    }
    return true;
  }

 protected:
  std::vector<VekEdgeFaces> faces_;  // of the edges

 private:
  static constexpr bool kHasSides = requires(const Formula& formula, const double* x) { formula.GetSide(x); };
  int sense_ = 1;

  // The section's own centre may be another one: that of a circle on a growing ball.
  VekMathVector LocateBall(const double* x) const { return VekMathVector(this->formula_.LocateCentre(x).x); }
};
