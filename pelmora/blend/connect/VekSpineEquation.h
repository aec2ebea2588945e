#pragma once

#include <algorithm>
#include <limits>
#include <utility>

#include "VekSurSurEquation.h"

// The least sine of the angle between a spine and a section.
constexpr double kVekLeastCrossing = 0.01;

// The equation of a blend along two surfaces whose size is that of the place on a spine which the section's plane
// holds. Its formula has the `spine` behind its sides, and gives the size:
//
//   double GetSize(const double* x) const;
//
// A place is allowed when it has a size, and the spine passes through the section in the same sense as at the start.
// The formula may also tell how free a place is of that sense, from 0 to 1:
//
//   double EvalFreedom(const double* x) const;
//
template <class Formula>
class VekSpineEquation : public VekSurSurEquation<Formula> {
 public:
  using VekSurSurEquation<Formula>::VekSurSurEquation;
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    const Formula& formula = this->formula_;
    double crossing = sense_ * EvalCrossing(x);
    if constexpr (requires { formula.EvalFreedom(x); }) crossing += 2 * formula.EvalFreedom(x);
    g = std::min(formula.GetSize(x), (crossing - kVekLeastCrossing) * this->tolerance_->Scale());
    if constexpr (requires { formula.isNearest; })
      if (formula.isNearest) {
        const VekMathVector centre(formula.LocateCentre(x).x);
        g = std::min(g, VekStaysNear(formula.spine, x[formula.kSpine], centre));
        return;
      }
    const double room = VekStaysNear(formula.spine, x[formula.kSpine], LocateCorner(x));
    if (room < g && !IsInCorner(x)) g = room;
  }
  void KeepSides(const double* x) override { sense_ = EvalCrossing(x) < 0 ? -1 : 1; }
  bool IsOnKeptSides(const double* x) const override { return sense_ * EvalCrossing(x) >= 0; }

 private:
  // Below the middle of the section, where the supports would meet if they were planes, or half way there.
  VekMathVector LocateCorner(const double* x) const {
    const VekBlendSide* const sides = this->formula_.sides;
    const VekMathVector a = sides[0].EvalPoint(x), b = sides[1].EvalPoint(x + 2), m = sides[0].EvalNormalToBlend(x),
                        n = sides[1].EvalNormalToBlend(x + 2);
    const double along = (m + n).Norm(), across = (m - n).Norm();
    if (!(along > 0 && across > 0)) return (a + b) * 0.5;
    return (a + b - (m + n) * ((a - b).Norm() / along * std::min(across / along, along / across))) * 0.5;
  }
  // Whether the spine runs where the supports meet below the section, as an edge between them does. However sharply
  // that bends, its sections belong to their own places.
  bool IsInCorner(const double* x) const {
    constexpr double kBeside = 0.5;  // of the way from the corner to the section: supports that bend meet beside it
    const Formula& formula = this->formula_;
    const VekMathVector a = formula.sides[0].EvalPoint(x), b = formula.sides[1].EvalPoint(x + 2),
                        m = formula.sides[0].EvalNormalToBlend(x), n = formula.sides[1].EvalNormalToBlend(x + 2);
    const double along = (m + n).Norm(), across = (m - n).Norm();
    if (!(along > 0)) return false;
    const VekMathVector depth = (m + n) * (0.5 * (a - b).Norm() * across / (along * along)),
                        corner = (a + b) * 0.5 - depth;
    VekMathVector place[1];
    formula.spine.EvalCurve(x[formula.kSpine], place, 0);
    const double square = (place[0] - corner).SquareNorm() / depth.SquareNorm();
    return square <= kBeside * kBeside || (square <= 1 && IsMeeting(x, place[0]));
  }
  // Whether the supports meet in the place when they are followed from the section, in its plane. Each step leads half
  // of the way that is left, for whole ones may end anywhere, and elsewhere from the next section.
  bool IsMeeting(const double* x, const VekMathVector& place) const {
    constexpr int kSteps = 30;
    constexpr double kStep = 0.5, kMostLeft = 0.75;  // of the way: tangents lead beside supports that bend
    const Formula& formula = this->formula_;
    const double near = this->tolerance_->Resolution();
    double on[4];
    std::copy_n(x, 4, on);
    VekMathVector across;
    double left = std::numeric_limits<double>::infinity();
    for (int step = 0; step < kSteps; ++step) {
      VekBlendContact contacts[2];
      for (int i = 0; i < 2; ++i) formula.sides[i].Eval(on + 2 * i, false, contacts[i]);
      const VekMathVector &a = contacts[0].N, &b = contacts[1].N;
      if (step == 0) across = a ^ b;
      const double before =
          std::exchange(left, std::max((contacts[0].P - place).Norm(), (contacts[1].P - place).Norm()));
      if (left <= near) return true;
      if (!(left < kMostLeft * before)) return false;
      // The planes that touch the supports there meet in this point of the section's plane.
      const double volume = (a ^ b) * across;
      if (!(std::fabs(volume) > 0)) return false;
      const VekMathVector meeting = contacts[0].P + ((across ^ a) * ((contacts[1].P - contacts[0].P) * b) +
                                                     (a ^ b) * ((place - contacts[0].P) * across)) /
                                                        volume;
      const double longest = std::max((meeting - contacts[0].P).Norm(), (meeting - contacts[1].P).Norm()),
                   share = std::min(1., kStep * left / longest);
      for (int i = 0; i < 2; ++i) {
        double move[2];
        if (!contacts[i].FindMove(meeting - contacts[i].P, move)) return false;
        on[2 * i] += share * move[0], on[2 * i + 1] += share * move[1];
      }
    }
    return false;
  }
  // The sine of that angle, positive where the spine runs with the line in which the tangent planes meet. 0 where the
  // contacts are opposite each other, up to the accuracy of the supports: such a section has no plane.
  double EvalCrossing(const double* x) const {
    constexpr double kOpposite = 1e-4;  // sine
    const Formula& formula = this->formula_;
    VekMathVector way[2];
    formula.spine.EvalCurve(x[formula.kSpine], way, 1);
    const VekMathVector a = formula.sides[0].EvalNormalToBlend(x), b = formula.sides[1].EvalNormalToBlend(x + 2),
                        across = a ^ b;
    if (a * b < 0 && across.Norm() <= kOpposite) return 0;
    const double product = across.Norm() * way[1].Norm();
    return product > 0 ? across * way[1] / product : 0;
  }
  int sense_ = 1;
};
