#include "VekTwoDistancesComputer.h"

#include <algorithm>
#include <cmath>

#include "VekBlendTrace.h"
#include "VekCompositeLaw.h"
#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekOzmOutput.h"
#include "VekSpineEquation.h"
#include "VekSpinePlaces.h"
#include "VekSpineStretches.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekFilletVariousParameters.h"
#include "pelmora/blend/VekVariableFilletD1D2Tool.h"

namespace {

// (u1, v1, u2, v2, t): both contacts lie in the normal plane of the spine.
struct AcrossSpine {
  static constexpr int kUnknowns = 5, kSpine = 4;
  VekBlendSide sides[2], spine;
  const VekMathFunctionX* distances[2];
  double part, least, resolution;     // `least`: a length that is as good as none
  mutable int keptSides[2] = {0, 0};  // of the spine, on which the contacts of a march stand: 1 on the left, -1; 0: any
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> plane = VekPlaceOnCurve(spine, x[kSpine]),
                         contacts[2] = {VekPlaceOnSurface(sides[0], x), VekPlaceOnSurface(sides[1], x + 2)};
    for (int i = 0; i < 2; ++i) {
      f[2 * i] = VekLiesAcross(plane, contacts[i].P);
      f[2 * i + 1] = MeasureAway(plane, contacts[i], GetSideOf(i, contacts, plane)) -
                     VekEvalLaw(*distances[i], spine, x[kSpine]) * Real(part);
    }
  }
  // The distance of a contact from the spine. Where that lies on the support, it is smooth down to 0, and below 0 on
  // the other side of the spine.
  template <class Real>
  Real MeasureAway(const VekPlace<Real>& plane, const VekPlace<Real>& contact, double side) const {
    const VekTriple<Real> arm = contact.P - plane.P, left = contact.N ^ plane.D;
    const Real length = VekSqrt(arm * arm + Real(least * least));
    if (VekGetValue(length) > resolution || !(VekGetValue(left * left) > 0)) return length;
    const VekTriple<Real> way = left.Unit() * Real(side);
    const Real aside = arm * way, rise = arm * (way ^ plane.D).Unit();
    return aside + rise * rise / (length + VekSqrt(aside * aside + Real(least * least)));
  }
  // How far a contact stands on the left of the spine, as seen from the blend.
  double EvalLeft(int i, const double* x) const {
    const VekPlace<double> contact = VekPlaceOnSurface(sides[i], x + 2 * i), plane = VekPlaceOnCurve(spine, x[kSpine]);
    return (contact.P - plane.P) * (contact.N ^ plane.D) / plane.D.Norm();
  }
  // Without a start the blend lies on the side to which the other support faces.
  template <class Real>
  double GetSideOf(int i, const VekPlace<Real>* contacts, const VekPlace<Real>& plane) const {
    return keptSides[i] != 0 ? keptSides[i] : VekSign((contacts[i].N ^ plane.D) * contacts[1 - i].N);
  }
  // The corner of the section, in which that plane and both tangent planes meet.
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2),
                         plane = VekPlaceOnCurve(spine, x[kSpine]);
    const VekTriple<Real> along = a.N ^ b.N;
    return ((b.N ^ plane.D) * (a.N * a.P) + (plane.D ^ a.N) * (b.N * b.P) + along * (plane.D * plane.P)) *
           (Real(1) / (along * plane.D));
  }
  // Each contact lies above the other one's tangent plane: on the blend's side of the edge.
  double GetSize(const double* x) const {
    const VekPlace<double> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    return std::min((b.P - a.P) * a.N, (a.P - b.P) * b.N);
  }
};

// Where a distance is null both sides of the spine are one. A march stays on its own.
class TwoDistancesEquation : public VekSpineEquation<AcrossSpine> {
 public:
  using VekSpineEquation::VekSpineEquation;
  void KeepSides(const double* x) override {
    VekSpineEquation::KeepSides(x);
    for (const int i : {0, 1}) {
      const double left = formula_.EvalLeft(i, x);
      formula_.keptSides[i] = std::fabs(left) <= nullLength_ ? 0 : left < 0 ? -1 : 1;
    }
  }
  bool IsOnKeptSides(const double* x) const override {
    for (const int i : {0, 1})
      if (formula_.keptSides[i] * formula_.EvalLeft(i, x) < -nullLength_) return false;
    return VekSpineEquation::IsOnKeptSides(x);
  }
};

VekBlendInput WithStarts(VekBlendInput input) {
  const VekFilletVariousParameters* const options =
      static_cast<const VekVariableFilletD1D2Tool*>(input.tool)->GetFilletVariousParameters();
  if (!input.inits && options) input.inits = options->GetInitPoint();
  return input;
}

}  // namespace

VekTwoDistancesComputer::VekTwoDistancesComputer(const VekBlendInput& input)
    : VekSpineComputer(kLayout, WithStarts(input),
                       static_cast<const VekVariableFilletD1D2Tool&>(*input.tool).GetSpine()),
      fillet_(static_cast<const VekVariableFilletD1D2Tool&>(*input.tool)) {
  AddLaw(fillet_.GetDistance1(), fillet_.GetMapping1());
  AddLaw(fillet_.GetDistance2(), fillet_.GetMapping2());
  for (const size_t i : {0, 1}) {
    const double largest = VekFindLargest(GetLaw(i), spineLimits_);
    if (!(largest >= 0)) CheckBall(largest);
    reach_ += 0.5 * largest;
  }
  CheckBall(reach_);
}

int VekTwoDistancesComputer::Run() {
  const int status = VekSpineComputer::Run();
  VekGetBlendTrace() << "Number of solution of the implicit system : " << GetNumberOfResults() << "\n";
  return status;
}

std::unique_ptr<VekConnectEquation> VekTwoDistancesComputer::CreateEquation(double part) const {
  return std::make_unique<TwoDistancesEquation>(
      configuration_, tolerance_,
      AcrossSpine{{sides_[0], sides_[1]},
                  sides_[2],
                  {fillet_.GetDistanceFunction1(), fillet_.GetDistanceFunction2()},
                  part,
                  std::sqrt(tolerance_.SquareMinLength()),
                  tolerance_.Resolution()});
}

VekSectionTest VekTwoDistancesComputer::TellSections() const {
  const VekSpineStretches spine(VekCutSpine(sides_[2], domain_.GetInterval(4), &GetLaw(0), &GetLaw(1)));
  return [spine](const VekSectionCells& cells) {
    // Each contact lies above the other one's tangent plane.
    for (int i = 0; i < 2; ++i) {
      const VekMathVector way = cells.middles[1 - i] - cells.middles[i], &normal = cells.normals[i];
      const double room = cells.GetExtent(0, normal) + cells.GetExtent(1, normal);
      if (way * normal < -room - (way.Norm() + cells.reaches[0] + cells.reaches[1]) * cells.turns[i]) return false;
    }
    return VekFindStretches(spine, cells, [&](const VekSpineStretch& stretch) {
      for (int i = 0; i < 2; ++i) {
        const double distance = (cells.middles[i] - stretch.middle).Norm(), room = cells.reaches[i] + stretch.reach;
        if (!stretch.IsAcross(cells.middles[i], cells.GetExtent(i, stretch.way)) || distance < stretch.low[i] - room ||
            distance > stretch.high[i] + room)
          return false;
        // A contact may stand on either side of the spine, when the spine runs high enough above the other support.
        const VekMathVector& up = cells.normals[1 - i];
        const double height =
                         (stretch.middle - cells.middles[1 - i]) * up + stretch.reach * std::fabs(stretch.way * up),
                     sine = std::min(std::sin(cells.leastAngle), std::sin(cells.mostAngle));
        if (!stretch.isJoint && distance < cells.reaches[i] && stretch.low[i] * sine < height)
          cells.places->areSeveral = true;
      }
      return true;
    });
  };
}

// Beside places where the supports meet at both distances from the spine, there are slivers of a second solution.
bool VekTwoDistancesComputer::IsGoodStart(const double* x) const {
  constexpr double kLeastHeight = 0.02;  // of each contact above the other tangent plane, as a part of the distances
  const VekMathVector way = sides_.EvalPoint(1, x) - sides_.EvalPoint(0, x);
  const double heights[2] = {way * sides_[0].EvalNormalToBlend(x),
                             -(way * sides_[1].EvalNormal(x + 2)) * sides_[1].GetSide()};
  return std::min(heights[0], heights[1]) > kLeastHeight * reach_ && IsOnRightSides(x) &&
         VekSpineComputer::IsGoodStart(x);
}

// Whether each contact lies on that side of the edge to which the other support faces there. On small round supports,
// sections from the other side have the right heights, too. A spine beside the edge tells nothing.
bool VekTwoDistancesComputer::IsOnRightSides(const double* x) const {
  VekMathVector spine[2], normals[2];
  sides_[2].EvalCurve(x[AcrossSpine::kSpine], spine, 1);
  for (const int i : {0, 1}) {
    VekSurParam there;
    if (!sides_[i].GetSurface()->InvertPoint(VekMathPoint() + spine[0], there)) return true;
    double params[2];
    there.GetParams(params[0], params[1]);
    normals[i] = sides_[i].EvalNormalToBlend(params);
  }
  const VekMathVector across = normals[0] ^ normals[1];
  if (across.Norm() <= tolerance_.AngularTolerance()) return true;
  for (const int i : {0, 1}) {
    const VekMathVector inwards = normals[1 - i] - normals[i] * (normals[0] * normals[1]);
    if ((sides_.EvalPoint(i, x) - spine[0]) * inwards < -tolerance_.Resolution() * inwards.Norm()) return false;
  }
  return true;
}

// A contact below the other one's tangent plane stands on the wrong side of the edge: the right place is equally far on
// the other side.
bool VekTwoDistancesComputer::TurnRound(double* x) const {
  VekBlendContact contacts[2];
  for (int i = 0; i < 2; ++i) sides_[i].Eval(x + 2 * i, false, contacts[i]);
  bool isTurned = false;
  for (int i = 0; i < 2; ++i) {
    const VekMathVector own = contacts[i].N * sides_[i].GetSide(), other = contacts[1 - i].N * sides_[1 - i].GetSide(),
                        inwards = other - own * (own * other);
    const double height = (contacts[i].P - contacts[1 - i].P) * other, square = inwards.SquareNorm();
    double move[2];
    if (height >= 0 || square == 0 || !contacts[i].FindMove(inwards * (-2 * height / square), move)) continue;
    for (int k = 0; k < 2; ++k) x[2 * i + k] += move[k];
    isTurned = true;
  }
  return isTurned;
}
