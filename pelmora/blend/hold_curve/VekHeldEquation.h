#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "VekBlendSides.h"
#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekFormulaEquation.h"
#include "VekHoldsBetween.h"
#include "VekSurface.h"

// The equation of a blend that a curve on a face holds: the first of the formula's `sides`. A march ends before the
// normals of both supports are parallel. Chamfers and circles across a spine also keep to one side of the curve: a
// march ends before a section would pass over it. Where a formula is met by more than the blend, it also reports what
// belongs to it:
//
//   double GetRoom(const double* x) const;  // below 0 on all else
template <class Formula>
class VekHeldEquation : public VekFormulaEquation<Formula> {
 public:
  using VekFormulaEquation<Formula>::VekFormulaEquation;

  int IsSingularPoint(const double* x) override { return std::fabs(EvalOpening(x)) <= kVekParallelSine; }
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    g = (side_ * EvalOpening(x) - kVekLeastOpening) * this->tolerance_->Scale();
    if constexpr (requires { this->formula_.GetRoom(x); }) g = std::min(g, this->formula_.GetRoom(x));
  }
  void KeepSides(const double* x) override { side_ = EvalOpening(x) < 0 ? -1 : 1; }
  bool IsOnKeptSides(const double* x) const override { return side_ * EvalOpening(x) >= kVekLeastOpening; }
  // Beside waving supports a blend may be straight in their parameters, and its steps long. It may end in each wave,
  // and in a short arc.
  bool ValidateNextPoint(const double* x1, const double* x2, const double* t1, const double* t2) override {
    if (!VekFormulaEquation<Formula>::ValidateNextPoint(x1, x2, t1, t2)) return false;
    const std::vector<double> borders = FindArcs(x1, x2);
    double x[kVekUnknowns];
    for (size_t i = 1; i < borders.size(); ++i) {
      const auto mayHoldAt = [&](double share) {
        const double part = std::lerp(borders[i - 1], borders[i], share);
        for (int c = 0; c < this->dimension_; ++c) x[c] = std::lerp(x1[c], x2[c], part);
        return MayHold(x);
      };
      if (!VekHoldsBetween(mayHoldAt)) return false;
    }
    return true;
  }
  using VekFormulaEquation<Formula>::FindConstraintChangeOfSign;
  // The middle of a step may lie beside the blend, where the limit is another one. Then the blend's own limit lies
  // behind the place that was found.
  int FindConstraintChangeOfSign(const VekMathIntervalND& domain, const double* xa, double ga, const double* xb,
                                 double gb, const double* xc, double gc, double* x, double& g) override {
    constexpr double kNone = 1e-6;  // of what was left at the beginning
    const int answer = VekFormulaEquation<Formula>::FindConstraintChangeOfSign(domain, xa, ga, xb, gb, xc, gc, x, g);
    if (answer < 0 || gc >= 0 || g <= kNone * ga) return answer;
    double behind[kVekUnknowns], rest;
    if (this->FindConstraintChangeOfSign(domain, x, g, xc, gc, behind, rest) < 0) return answer;
    std::copy_n(behind, this->dimension_, x), g = rest;
    return 0;
  }

 protected:
  // Whether a place between two of a march may belong to the blend. Its unknowns lie between theirs, and meet the
  // conditions about.
  virtual bool MayHold(const double* x) {
    double allowed;
    EvalConstraint(x, allowed);
    return allowed >= 0;
  }
  // Appends the places of a support that is a curve where anything changes its formula on which limits depend.
  virtual void AddFormulaBreaks(int side, double low, double high, std::vector<double>& places) const {
    this->formula_.sides[side].AddFormulaBreaks(low, high, places);
  }

 private:
  // The sine of the angle between the face and what is at the section's other end. Of balls that is all: their sections
  // tell on which side they are. Of others it is seen along the curve: negative on the other side of it. Circles across
  // a spine may lean against the face: then between their own arms, so that it is also none where the curve turns
  // across the spine.
  double EvalOpening(const double* x) const {
    const VekBlendSide &curve = this->formula_.sides[0], &other = this->formula_.sides[1];
    VekMathVector c[2], held = curve.EvalNormal(x), arm;
    curve.EvalCurve(*x, c, 1);
    if constexpr (requires { this->formula_.spine; }) {
      const VekMathVector centre(this->formula_.LocateCentre(x).x);
      arm = centre - other.EvalPoint(x + 1);
      held = (centre - c[0]) / (centre - c[0]).Norm();
    } else if constexpr (requires { this->formula_.LocateCentre(x); }) {
      return (held ^ other.EvalNormal(x + 1)).Norm();
    } else {
      arm = other.EvalNormalToBlend(x + 1);
    }
    return (held ^ arm) * c[1] / (arm.Norm() * c[1].Norm());
  }

  // The borders of the arcs of the curve, and of the patches or arcs of the other support, along a step: as parts of
  // it, with its ends. None where it stays in one.
  std::vector<double> FindArcs(const double* x1, const double* x2) {
    if (!breaks_) FindBreaks();
    std::vector<double> borders;
    for (int k = 0; k < 3; ++k) {
      const auto [low, high] = std::minmax(x1[k], x2[k]);
      const std::vector<double>& breaks = (*breaks_)[size_t(k)];
      for (auto at = std::upper_bound(breaks.begin(), breaks.end(), low); at != breaks.end() && *at < high; ++at)
        borders.push_back((*at - x1[k]) / (x2[k] - x1[k]));
    }
    if (borders.empty()) return borders;
    borders.push_back(0), borders.push_back(1);
    std::sort(borders.begin(), borders.end());
    return borders;
  }
  void FindBreaks() {
    std::array<std::vector<double>, 3>& breaks = breaks_.emplace();
    double low[2], high[2];
    for (const int i : {0, 1}) {
      const VekBlendSide& side = this->formula_.sides[i];
      if (side.GetCurve()) {
        side.GetCurve()->GetMaxLimits().GetExtremities(low[0], high[0]);
        AddFormulaBreaks(i, low[0] * side.GetParamScale(), high[0] * side.GetParamScale(), breaks[size_t(i)]);
        std::sort(breaks[size_t(i)].begin(), breaks[size_t(i)].end());
      } else if (side.GetSurface()) {
        side.GetSurface()->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
        for (int k = 0; k < 2; ++k)
          breaks[size_t(k) + 1] = VekFindFormulaBreaks(*side.GetSurface(), k, low[k], high[k]);
      }
    }
  }

  int side_ = 1;
  std::optional<std::array<std::vector<double>, 3>> breaks_;  // of the curve, and of the surface along u and v
};
