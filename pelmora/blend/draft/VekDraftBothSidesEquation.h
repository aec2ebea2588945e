#pragma once

#include <algorithm>
#include <limits>

#include "VekBlendSides.h"
#include "VekConnectEdge.h"
#include "VekFormulaEquation.h"

// Two drafts that meet on a surface. Unknowns: the places on both supports and on the surface, and both angles. These
// are counted as lengths, so that they weigh as much beside the places whatever the scale of the model is.
template <int Params>
struct VekDraftBothSidesFormula {
  static constexpr int kPlace = 2 * Params, kAngles = kPlace + 2, kUnknowns = kAngles + 2;
  VekBlendSides sides;
  VekMathVector directions[2];
  double least[2];  // angles
  bool isMaster;    // the first angle is the least one; else both share what is needed
  double mean, softness;
  double radian;  // as an unknown

  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekTriple<Real> point = VekPlaceOnSurface(sides[2], x + kPlace).P;
    Real lengths[2], angles[2];
    for (int i = 0; i < 2; ++i) {
      angles[i] = x[kAngles + i] * Real(1 / radian);
      VekPlace<Real> place;
      const VekTriple<Real> direction = VekMakeTriple<Real>(directions[i]);
      if constexpr (Params == 1) {
        place = VekPlaceOnCurve(sides[i], x[i]);
        const double side = VekLeansBy(place, point, direction, angles[i] * Real(least[i] < 0 ? -1 : 1), f + 2 * i);
        // To which side an upright draft leans is noise, which must not turn the march round.
        if (isMaster && i == 0) f[0] = f[0] * Real(side);
      } else {
        place = VekPlaceOnSurface(sides[i], x + 2 * i);
        VekLeansFrom(place, point, direction, angles[i], f + 3 * i);
      }
      const VekTriple<Real> way = place.P - point;
      lengths[i] = VekSqrt(way * way + Real(softness));
    }
    Real excess[2];
    EvalExcess(angles, lengths, excess);
    f[kUnknowns - 2] = Mix(excess);
  }

  // How far aside the draft from a curve leads, by the side to which it leans.
  double EvalLean(int side, const double* x) const {
    VekMathVector c[2];
    sides[side].EvalCurve(x[side], c, 1);
    return (c[1] ^ (c[0] - sides.EvalPoint(2, x))) * directions[side] / c[1].Norm();
  }

  // Not negative where both supports, which are surfaces, lie on one side of the section.
  double EvalSides(const double* x) const {
    const VekMathVector point = sides.EvalPoint(2, x),
                        ways[] = {sides.EvalPoint(0, x) - point, sides.EvalPoint(1, x) - point},
                        across = ways[0] ^ ways[1];
    double least = std::numeric_limits<double>::infinity();
    for (const VekMathVector& way : ways) {
      const VekMathVector aside = way ^ across;
      least =
          std::min(least, (aside * sides[0].EvalNormalToBlend(x)) * (aside * sides[1].EvalNormalToBlend(x + Params)));
    }
    return least;
  }

  // How far both angles are over their least ones, as lengths at the common line. `lengths`: those of the drafts,
  // never 0.
  template <class Real>
  void EvalExcess(const Real* angles, const Real* lengths, Real* excess) const {
    for (int i = 0; i < 2; ++i) {
      excess[i] = (angles[i] - Real(least[i])) * lengths[i];
      if (least[i] < 0) excess[i] = Real(0) - excess[i];
    }
  }
  // The condition that ties them.
  template <class Real>
  Real Mix(const Real* excess) const {
    return isMaster ? excess[0] : VekShares(excess[0], excess[1], mean);
  }
};

template <int Params>
class VekDraftBothSidesEquation : public VekFormulaEquation<VekDraftBothSidesFormula<Params>> {
 public:
  VekDraftBothSidesEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                            const VekDraftBothSidesFormula<Params>& drafts, const VekConnectEdge* edges)
      : VekFormulaEquation<VekDraftBothSidesFormula<Params>>(configuration, tolerance, drafts) {
    for (int i = 0; Params == 1 && edges && i < 2; ++i)
      if (edges[i].faces[0].curve)
        faces_[i] = drafts.sides[i].OnFace(edges[i].faces[0].curve, edges[i].faces[0].orientation);
  }

  // Seen along their directions surfaces stand behind the common one, and curves on the side where they did at the
  // start; where a support reaches it, drafts end. So they do where one that leaves a curve has become upright.
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    const VekDraftBothSidesFormula<Params>& drafts = this->formula_;
    g = std::numeric_limits<double>::infinity();
    for (int i = 0; i < 2; ++i) {
      const double height = EvalHeight(i, x);
      g = std::min(g, (keptSenses_[i] != 0 ? keptSenses_[i] * height : std::fabs(height)) - drafts.mean);
      if (keptSides_[i] != 0) g = std::min(g, keptSides_[i] * EvalLean(i, x) + this->nullLength_);
    }
  }
  bool AreOfOneKind() const override { return false; }
  void KeepSides(const double* x) override {
    for (int i = 0; Params == 1 && i < 2; ++i) {
      const double lean = EvalLean(i, x);
      keptSides_[i] = std::fabs(lean) <= this->nullLength_ ? 0 : lean < 0 ? -1 : 1;
      keptSenses_[i] = EvalHeight(i, x) < 0 ? -1 : 1;
    }
  }
  bool IsOnKeptSides(const double* x) const override {
    for (int i = 0; Params == 1 && i < 2; ++i)
      if (keptSides_[i] * EvalLean(i, x) < -this->nullLength_ ||
          keptSenses_[i] * EvalHeight(i, x) < -this->formula_.mean)
        return false;
    return true;
  }

  int GetEndCode(const double* x) const override {
    enum { kReachesSurface = 4, kIsUpright = 5 };
    constexpr double kNearlyUpright = 1e-3;  // else the curve has become as steep as its draft
    for (int i = 0; i < 2; ++i)
      if (keptSides_[i] != 0 && keptSides_[i] * EvalLean(i, x) <= this->nullLength_ &&
          std::fabs(x[VekDraftBothSidesFormula<Params>::kAngles + i]) < kNearlyUpright * this->formula_.radian)
        return kIsUpright;
    return kReachesSurface;
  }

  // Drafts that touch surfaces are judged as a whole.
  bool IsOnWantedSide(const double* x) const override {
    if (Params == 2) return true;
    const VekDraftBothSidesFormula<Params>& drafts = this->formula_;
    const VekMathVector point = drafts.sides.EvalPoint(2, x),
                        ways[] = {drafts.sides.EvalPoint(0, x) - point, drafts.sides.EvalPoint(1, x) - point};
    // Each draft leaves its face to the side of the normal, and to the other one where its least angle is negative.
    // Both are exchanged where the first direction leads from its curve to the surface.
    const int sense = ways[0] * drafts.directions[0] < 0 ? -1 : 1;
    for (int i = 0; i < 2; ++i) {
      if (!faces_[i].HasNormal()) continue;
      const VekMathVector normal = faces_[i].EvalNormalToBlend(x + i), &d = drafts.directions[i];
      if ((normal - d * (normal * d)) * ways[i] * (drafts.least[i] < 0 ? -sense : sense) > 0) return false;
    }
    return true;
  }

 private:
  // How far the support stands behind the surface, seen along its direction.
  double EvalHeight(int side, const double* x) const {
    const VekDraftBothSidesFormula<Params>& drafts = this->formula_;
    return (drafts.sides.EvalPoint(side, x) - drafts.sides.EvalPoint(2, x)) * drafts.directions[side];
  }
  double EvalLean(int side, const double* x) const { return this->formula_.EvalLean(side, x); }
  VekBlendSide faces_[2];  // of curves
  int keptSides_[2] = {0, 0};
  int keptSenses_[2] = {Params - 1, Params - 1};  // of the heights; 0: either
};
