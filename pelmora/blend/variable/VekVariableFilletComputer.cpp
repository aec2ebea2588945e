#include "VekVariableFilletComputer.h"

#include <algorithm>
#include <cmath>
#include <type_traits>

#include "VekCurve.h"
#include "VekEnvelopeEquation.h"
#include "VekMathFunctionX.h"
#include "VekSpineEquation.h"
#include "VekSpinePlaces.h"
#include "VekSpineStretches.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

namespace {

// How much room a spine that bends leaves a point at t: 1 on the spine, 0 at the centre of its bend.
template <class Real>
Real MeasureRoom(const VekBlendSide& spine, const VekPlace<Real>& place, const Real& t, const VekTriple<Real>& point) {
  if constexpr (std::is_same_v<Real, double>) {
    return VekStaysNear(spine, t, VekMathVector(point.x));
  } else {
    VekMathVector c[4];
    VekTriple<Real> bend;
    spine.EvalCurve(t.value, c, 3);
    for (int i = 0; i < 3; ++i) bend.x[i] = t.Apply(c[2][i], c[3][i], 0);
    return Real(1) - (point - place.P) * bend / (place.D * place.D);
  }
}

// (u1, v1, u2, v2, t): the ball touches both surfaces, and the plane of its contacts and centre holds the spine's
// place.
struct BallAlongSpine {
  static constexpr int kUnknowns = 5, kSpine = 4;
  VekBlendSide sides[2], spine;
  const VekMathFunctionX* size;
  double part;
  bool isChord, isSmooth;
  template <class Real>
  Real EvalRadius(const Real* x) const {  // when that is what the law tells
    return VekEvalLaw(*size, spine, x[kSpine]) * Real(part);
  }
  template <class Real>
  Real GetRadius(const VekPlace<Real>& a, const VekPlace<Real>& b, const Real* x) const {
    return isChord ? VekRadiusOnChord(a, b, EvalRadius(x)) : EvalRadius(x);
  }
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    const Real radius = GetRadius(a, b, x);
    VekCoincide(VekCentreAbove(a, radius), VekCentreAbove(b, radius), f);
    const VekPlace<Real> along = VekPlaceOnCurve(spine, x[kSpine]);
    f[3] = VekLiesInSection(a, b, along.P);
    if (!isSmooth) return;
    // The place of a smooth blend is that whose normal plane holds the centre. Where the spine bends about the centre
    // all these planes meet, and tell no place: there the section's own plane does.
    constexpr double kNone = 0.05, kWhole = 0.25;
    const VekTriple<Real> centre = VekCentreAbove(a, radius);
    const Real room = MeasureRoom(spine, along, x[kSpine], centre);
    f[3] = f[3] + (VekLiesAcross(along, centre) - f[3]) * VekRise((room - Real(kNone)) * Real(1 / (kWhole - kNone)));
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    return VekCentreAbove(a, GetRadius(a, b, x));
  }
  double GetSize(const double* x) const { return VekEvalLaw(*size, spine, x[kSpine]); }
};

// Null when it has no size.
const VekCurve* GetSpine(const VekConnectTool& tool) {
  const auto find = [](const auto* fillet, const VekMathFunctionX* size) {
    return size ? fillet->GetSpine() : nullptr;
  };
  if (tool.GetType() != VekVariableFilletToolType) {
    const auto* const chordal = static_cast<const VekVariableChordalFilletTool*>(&tool);
    return find(chordal, chordal->GetChordFunction());
  }
  const auto* const fillet = static_cast<const VekVariableFilletTool*>(&tool);
  return find(fillet, fillet->GetRadiusFunction());
}

bool IsSmooth(const VekConnectTool& tool) {
  return tool.GetType() == VekVariableFilletToolType &&
         static_cast<const VekVariableFilletTool&>(tool).GetContinuityMode() == VekVariableFilletTool::G1;
}

}  // namespace

VekVariableFilletComputer::VekVariableFilletComputer(const VekBlendInput& input)
    : VekSpineComputer(kLayout, input, GetSpine(*input.tool)),
      isChord_(input.tool->GetType() == VekVariableChordalFilletToolType) {
  size_ = isChord_ ? static_cast<const VekVariableChordalFilletTool*>(input.tool)->GetChordFunction()
                   : static_cast<const VekVariableFilletTool*>(input.tool)->GetRadiusFunction();
  if (isChord_) {
    const auto& fillet = static_cast<const VekVariableChordalFilletTool&>(*input.tool);
    AddLaw(fillet.GetChord(), fillet.GetMapping());
  } else {
    const auto& fillet = static_cast<const VekVariableFilletTool&>(*input.tool);
    AddLaw(fillet.GetRadius(), fillet.GetMapping());
  }
  reach_ = VekFindLargest(*size_, spineLimits_);
  isSmooth_ = IsSmooth(*input.tool) && !VekIsSizeConstant(*size_, spineLimits_, tolerance_.Epsg());
  CheckBall(reach_);
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateBallEquation(
    VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const VekBlendSide* sides,
    const VekBlendSide& spine, const VekMathFunctionX& radius) {
  return std::make_unique<VekSpineEquation<BallAlongSpine>>(
      configuration, tolerance, BallAlongSpine{{sides[0], sides[1]}, spine, &radius, 1, false, false});
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateEquation(double part) const {
  if (isSmooth_)
    return std::make_unique<VekEnvelopeEquation<VekSpineEquation<BallAlongSpine>>>(
        configuration_, tolerance_, BallAlongSpine{{sides_[0], sides_[1]}, sides_[2], size_, part, false, true});
  return std::make_unique<VekSpineEquation<BallAlongSpine>>(
      configuration_, tolerance_, BallAlongSpine{{sides_[0], sides_[1]}, sides_[2], size_, part, isChord_, false});
}

VekSectionTest VekVariableFilletComputer::TellSections() const {
  return [this, stretches = VekCutSpine(sides_[2], domain_.GetInterval(4), size_)](const VekSectionCells& cells) {
    return VekFindStretches(stretches, cells, [&](const VekSpineStretch& stretch) {
      const double mean = 0.5 * (stretch.low[0] + stretch.high[0]);
      if (isSmooth_
              ? !stretch.IsAcross(cells.middles[0] + cells.normals[0] * mean,
                                  cells.GetExtent(0, stretch.way) + mean * cells.turns[0] + stretch.high[0] - mean)
              : !cells.CanHold(stretch.middle, stretch.reach))
        return false;
      if (!isChord_) return cells.CanMeetAbove(stretch.low, stretch.high);
      return cells.CanMeet([&](double& angle, double* low, double* high) {
        const double perChord = 0.5 / std::sin(0.5 * angle);
        low[0] = low[1] = stretch.low[0] * perChord, high[0] = high[1] = stretch.high[0] * perChord;
        return true;
      });
    });
  };
}

// The place of the spine that the section's plane holds, near its contacts.
void VekVariableFilletComputer::FindOnSpines(double* x) const {
  const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
  const double near = VekFindNearest(factory_, configuration_, sides_[2], spineLimits_, middle);
  if (isSmooth_) {
    const double radius = size_->Eval(near / sides_[2].GetParamScale());
    const VekMathVector centre =
        middle + (sides_[0].EvalNormal(x) * sides_[0].GetSide() + sides_[1].EvalNormal(x + 2) * sides_[1].GetSide()) *
                     (0.5 * radius);
    x[sides_.GetParam(2)] = VekFindNearest(factory_, configuration_, sides_[2], spineLimits_, centre);
    return;
  }
  x[sides_.GetParam(2)] =
      VekFindInPlane(sides_[2], near, middle, sides_[0].EvalNormal(x) ^ sides_[1].EvalNormal(x + 2));
}
