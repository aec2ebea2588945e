/*
 * Computes fillets whose radius or chord follows a law along a spine. Read brings both kinds of
 * tools to one form, and the constructor takes from it the size, the limits and the law.
 * DescribeBall gathers these with the current rules for places, and equations and searches are
 * built from that description. SetupDomain settles the rules and may move an end of the spine to a
 * given point, while TellSections leaves out cells that can't hold a section.
 */
#include "VekVariableFilletComputer.h"

#include <algorithm>
#include <cmath>

#include "VekBallAlongSpine.h"
#include "VekCurve.h"
#include "VekEnvelopeEquation.h"
#include "VekMathFunctionX.h"
#include "VekOzmVersionLevels.h"
#include "VekPlaceSearch.h"
#include "VekSoftwareConfiguration.h"
#include "VekSpineEquation.h"
#include "VekSpinePlaces.h"
#include "VekSpineStretches.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

namespace {

// The options of a fillet, which both kinds of tools have.
struct Fillet {
  const VekCurve* spine;
  const VekMathFunctionX* size;  // null without both laws
  VekLaw *law, *mapping;
  bool isChord, isSmooth;
};
// Each tool that isn't chordal is taken for a variable fillet, without a check of its type. A
// chordal one is never smooth.
Fillet Read(const VekConnectTool& tool) {
  if (tool.GetType() == VekVariableChordalFilletToolType) {
    const auto& chordal = static_cast<const VekVariableChordalFilletTool&>(tool);
    return {chordal.GetSpine(), chordal.GetChordFunction(), chordal.GetChord(), chordal.GetMapping(), true, false};
  }
  const auto& fillet = static_cast<const VekVariableFilletTool&>(tool);
  return {fillet.GetSpine(),
          fillet.GetRadiusFunction(),
          fillet.GetRadius(),
          fillet.GetMapping(),
          false,
          fillet.GetContinuityMode() == VekVariableFilletTool::G1};
}

// The same places as those of a ball whose size is a chord, for cells.
struct BallOnChord : VekBallAlongSpine {
  // The size is used directly as the distance between the contacts. A radius, derived from
  // contacts and size, is needed only for the place on the spine.
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2);
    VekHoldsBall(a, b, f);
    f[2] = VekReaches(a.P, EvalRadius(x), b.P);
    f[3] = EvalPlace(a, b, GetRadius(a, b, x), x[kSpine]);
  }
  template <class Real>
  void EvalOthers(const Real* x, Real* g) const {
    VekHoldsNoOther(VekPlaceOnSurface(sides[0], x), VekPlaceOnSurface(sides[1], x + 2), g);
  }
};

}  // namespace

VekVariableFilletComputer::VekVariableFilletComputer(const VekBlendInput& input)
    : VekSpineComputer(kLayout, input, Read(*input.tool).spine) {
  const Fillet fillet = Read(*input.tool);
  size_ = fillet.size, isChord_ = fillet.isChord, isSmooth_ = fillet.isSmooth;
  // By the older rule the smooth form runs along all of its spine, whatever limits are given.
  if (isSmooth_ &&
      GetOzmLevel(configuration_, "VekFilletComputer::SetupRun") < VekOzmVersionLevel_VariableFilletG1_UseSpineLim)
    spineLimits_ = fillet.spine->GetLimits();
  AddLaw(fillet.law, fillet.mapping);
  const VekSpineLaw& law = GetLaw(0);
  // The limits must be final by now, since the first value depends on them. The second covers the
  // whole curve and can't be smaller in a law that is largest outside the wanted part.
  reach_ = VekFindLargest(law, spineLimits_), wholeReach_ = VekFindLargest(law, fillet.spine->GetLimits());
  CheckBall(reach_);
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateBallEquation(
    VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const VekBlendSide* sides,
    const VekBlendSide& spine, const VekMathFunctionX& radius) {
  // The size is a radius at full scale, the centre isn't bound to the normal plane, and no shares
  // are given.
  return std::make_unique<VekSpineEquation<VekBallAlongSpine>>(
      configuration, tolerance, VekBallAlongSpine{{sides[0], sides[1]}, spine, &radius, 1, false, false, {}});
}

// Takes the rules for places as they stand at the call, so they must be chosen before.
VekBallAlongSpine VekVariableFilletComputer::DescribeBall(double part) const {
  return {{sides_[0], sides_[1]}, sides_[2], size_, part, isChord_, isInNormalPlane_, shares_, isOnlyRing_, isNearest_};
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateEquation(double part) const {
  const VekBallAlongSpine ball = DescribeBall(part);
  // The smooth form wraps the same ball equation in an envelope, so both forms share one
  // description.
  if (isSmooth_)
    return std::make_unique<VekEnvelopeEquation<VekSpineEquation<VekBallAlongSpine>>>(configuration_, tolerance_, ball);
  return std::make_unique<VekSpineEquation<VekBallAlongSpine>>(configuration_, tolerance_, ball);
}

std::unique_ptr<VekPlaceSearch> VekVariableFilletComputer::CreatePlaceSearch() const {
  const std::vector<double> breaks = VekFindBreaks(sides_[2], domain_.GetInterval(kSpine), GetLaw(0));
  // The system to solve is the same for both kinds. Only the bounds differ, where a chord is
  // stated as a distance between contacts.
  return std::make_unique<VekPlaceSearch>(configuration_, *system_, sides_,
                                          isChord_ ? VekMakeBounds(sides_, BallOnChord{DescribeBall(1)}, breaks)
                                                   : VekMakeBounds(sides_, DescribeBall(1), breaks),
                                          tolerance_);
}

// A point on the spine in which the blend shall end becomes the end of the spine, seen from the caller's start.
void VekVariableFilletComputer::SetupDomain() {
  constexpr double kBeside = 100;  // resolutions
  // The domains must exist before an end can be moved, and the rules for places are needed even
  // when no point is given.
  VekSpineComputer::SetupDomain();
  ChoosePlaces();
  if (isChord_ || !pointingPoint_ || !inputInits_ || inputInits_->GetNumberOfPoints() == 0 ||
      (!isSmooth_ && GetOzmLevel(configuration_, "VekFilletComputer::SetupRun") <
                         VekOzmVersionLevel_VariableFillet_RelimitSpineWithObjective))
    return;
  const VekBlendSide& spine = sides_[2];
  // The given point starts with the parameters on both supports, two for each.
  const VekMathVector middle = (sides_[0].EvalPoint(pointingPoint_) + sides_[1].EvalPoint(pointingPoint_ + 2)) * 0.5;
  const double place = VekFindNearest(factory_, configuration_, spine, spine.GetCurve()->GetLimits(), middle);
  // The point counts as lying on the spine only within 100 resolutions: with a resolution of
  // 0.001, closer than 0.1.
  if ((spine.EvalPoint(&place) - middle).Norm() >= kBeside * tolerance_.Resolution()) return;
  double start[5];
  inputInits_->GetPoint(0, start);
  // Starts with fewer unknowns lack the place on the spine, which is computed from the contacts.
  // Complete ones are only converted to the sides' own form.
  if (inputInits_->GetDimension() < dimension_)
    FindOnSpines(start);
  else
    sides_.ToSides(start);
  // With the start at the same place there is no telling which end should move.
  if (std::fabs(start[kSpine] - place) <= tolerance_.Epsg()) return;
  // The side of the start decides: from a start at 3, a place at 8 becomes the upper end and a
  // place at 1 the lower. Both domains are cut alike.
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    place < start[kSpine] ? domain->SetMin(kSpine, place) : domain->SetMax(kSpine, place);
}

VekSectionTest VekVariableFilletComputer::TellSections() const {
  const VekSpineStretches spine(VekCutSpine(sides_[2], domain_.GetInterval(kSpine), &GetLaw(0)));
  // The stretches are held by value and outlive this call, but the computer is held by pointer and
  // must live as long as the test.
  return [this, spine](const VekSectionCells& cells) {
    return VekFindStretches(spine, cells, [&](const VekSpineStretch& stretch) {
      return MayStandAt(stretch, cells) && MayHaveSizeOf(stretch, cells);
    });
  };
}

bool VekVariableFilletComputer::MayHaveSizeOf(const VekSpineStretch& stretch, const VekSectionCells& cells) const {
  // A chord limits the distance between the two contacts, whereas a radius limits how far above
  // both supports a common centre may lie.
  return isChord_ ? cells.CanMeetOnChord(stretch.low[0], stretch.high[0])
                  : cells.CanMeetAbove(stretch.low, stretch.high);
}
