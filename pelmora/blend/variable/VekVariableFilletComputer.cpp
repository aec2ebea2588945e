#include "VekVariableFilletComputer.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VekBallSearch.h"
#include "VekConnectSingularity.h"
#include "VekCurve.h"
#include "VekEnvelopeEquation.h"
#include "VekMathFunctionX.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekSpineEquation.h"
#include "VekSpinePlaces.h"
#include "VekSpineStretches.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"

namespace {

// (u1, v1, u2, v2, t): the ball touches both surfaces, and the plane of its contacts and centre holds the spine's
// place.
struct BallAlongSpine {
  static constexpr int kUnknowns = 5, kSpine = 4;
  VekBlendSide sides[2], spine;
  const VekMathFunctionX* size;
  double part;
  bool isChord, isAcross;  // the latter: instead, the normal plane of that place holds the centre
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
    f[3] = isAcross ? VekLiesAcross(along, VekCentreAbove(a, radius)) : VekLiesInSection(a, b, along.P);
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
  isSmooth_ = IsSmooth(*input.tool);
  CheckBall(reach_);
  isAcross_ = isSmooth_ && !IsOnSharpEdge();
}

// Whether the spine is an edge of both supports that bends nearly as sharply as the ball above it. Beyond the centre of
// a bend its normal planes come back: there, and so all along the edge, the section's own plane tells the place.
bool VekVariableFilletComputer::IsOnSharpEdge() const {
  constexpr int kPlaces = 32;
  for (int k = 0; k <= kPlaces; ++k)
    if (IsSharpAt(std::lerp(spineLimits_.GetLowParam(), spineLimits_.GetHighParam(), double(k) / kPlaces))) return true;
  return false;
}

bool VekVariableFilletComputer::IsSharpAt(double t) const {
  constexpr double kLeastRoom = 0.05, kHardlyBent = 0.2;  // of the way from the centre of the bend; of the ball
  VekMathVector c[3], normals[2];
  const double place = t * sides_[2].GetParamScale();
  sides_[2].EvalCurve(place, c, 2);
  const double radius = size_->Eval(t), speed = c[1].Norm();
  if ((c[1] ^ c[2]).Norm() * radius < kHardlyBent * speed * speed * speed) return false;
  for (int i = 0; i < 2; ++i) {
    VekSurParam there;
    if (!sides_[i].GetSurface()->InvertPoint(VekMathPoint() + c[0], there)) return false;
    const double uv[2] = {there.GetParamU(), there.GetParamV()};
    normals[i] = sides_[i].EvalNormal(uv) * sides_[i].GetSide();
  }
  const VekMathVector centre = c[0] + (normals[0] + normals[1]) * (radius / (1 + normals[0] * normals[1]));
  return VekStaysNear(sides_[2], place, centre) < kLeastRoom;
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateBallEquation(
    VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const VekBlendSide* sides,
    const VekBlendSide& spine, const VekMathFunctionX& radius) {
  return std::make_unique<VekSpineEquation<BallAlongSpine>>(
      configuration, tolerance, BallAlongSpine{{sides[0], sides[1]}, spine, &radius, 1, false, false});
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateEquation(double part) const {
  const BallAlongSpine ball{{sides_[0], sides_[1]}, sides_[2], size_, part, isChord_, isAcross_};
  if (isSmooth_)
    return std::make_unique<VekEnvelopeEquation<VekSpineEquation<BallAlongSpine>>>(configuration_, tolerance_, ball);
  return std::make_unique<VekSpineEquation<BallAlongSpine>>(configuration_, tolerance_, ball);
}

// A point on the spine in which the blend shall end is the end of the spine, as seen from the caller's start.
void VekVariableFilletComputer::SetupDomain() {
  constexpr double kBeside = 100;  // resolutions
  VekSpineComputer::SetupDomain();
  if (isChord_ || !pointingPoint_ || !inputInits_ || inputInits_->GetNumberOfPoints() == 0 ||
      (!isSmooth_ && GetOzmLevel(configuration_, "VekFilletComputer::SetupRun") <
                         VekOzmVersionLevel_VariableFillet_RelimitSpineWithObjective))
    return;
  const VekBlendSide& spine = sides_[2];
  const VekMathVector middle = (sides_[0].EvalPoint(pointingPoint_) + sides_[1].EvalPoint(pointingPoint_ + 2)) * 0.5;
  const double place = VekFindNearest(factory_, configuration_, spine, spine.GetCurve()->GetLimits(), middle);
  if ((spine.EvalPoint(&place) - middle).Norm() >= kBeside * tolerance_.Resolution()) return;
  double start[5];
  inputInits_->GetPoint(0, start);
  if (inputInits_->GetDimension() < dimension_)
    FindOnSpines(start);
  else
    sides_.ToSides(start);
  if (std::fabs(start[4] - place) <= tolerance_.Epsg()) return;
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    place < start[4] ? domain->SetMin(4, place) : domain->SetMax(4, place);
}

VekSectionTest VekVariableFilletComputer::TellSections() const {
  return [this, stretches = VekCutSpine(sides_[2], domain_.GetInterval(4), size_)](const VekSectionCells& cells) {
    return VekFindStretches(stretches, cells, [&](const VekSpineStretch& stretch) {
      const double mean = 0.5 * (stretch.low[0] + stretch.high[0]);
      if (isAcross_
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

// --- Balls that are blocked

// That happens where the law stays the same for a while. Before and behind the ball may roll.
void VekVariableFilletComputer::MarchAll(VekMathSetOfPointsND& starts) {
  const double low = spineLimits_.GetLowParam(), high = spineLimits_.GetHighParam();
  if (!isChord_)
    for (const VekMathInterval& still : FindStills())
      if (MarchStill(still, starts) && still.GetMin() <= low && still.GetMax() >= high) return;
  VekSpineComputer::MarchAll(starts);
}

std::vector<VekMathInterval> VekVariableFilletComputer::FindStills() const {
  constexpr int kSamples = 32;
  std::vector<VekMathInterval> stills;
  const double low = spineLimits_.GetLowParam(), step = (spineLimits_.GetHighParam() - low) / kSamples;
  for (int k = 0; k < kSamples; ++k) {
    const double place = low + (k + 0.5) * step, size = size_->Eval(place);
    if (!stills.empty() && place <= stills.back().GetMax()) continue;
    const auto isSame = [&](double part) {
      return std::fabs(size_->Eval(place + part * step) - size) <= tolerance_.Epsg();
    };
    if (isSame(-0.25) || isSame(0.25)) stills.push_back(VekFindStill(*size_, spineLimits_, place, tolerance_.Epsg()));
  }
  return stills;
}

bool VekVariableFilletComputer::IsRestingAt(const VekBlendTrack& track, double t) const {
  constexpr double kResting = 1e-3;  // of the other contact's speed
  const VekMathSetOfPointsND& points = *track.points;
  for (int k = 1; k < points.GetNumberOfPoints(); ++k) {
    const double before = t - points[k - 1][4], way = points[k][4] - points[k - 1][4];
    double x[5], tangent[5], speeds[2];
    if (way == 0 || before / way < 0 || before / way > 1 ||
        !EvalBetween(points[k - 1], points[k], before / way, x, tangent))
      continue;
    for (int i = 0; i < 2; ++i) {
      VekBlendContact contact;
      sides_[i].Eval(x + 2 * i, false, contact);
      speeds[i] = (contact.Pu * tangent[2 * i] + contact.Pv * tangent[2 * i + 1]).Norm();
    }
    return std::min(speeds[0], speeds[1]) < kResting * std::max(speeds[0], speeds[1]);
  }
  return false;
}

// A ball that turns on the spot begins to roll where its size begins to vary: a piece ends there.
void VekVariableFilletComputer::CutAtTurns() {
  constexpr double kAside = 0.01;  // of the reach
  VekSpineComputer::CutAtTurns();
  const double scale = sides_[2].GetParamScale();
  for (const VekMathInterval& still : FindStills())
    for (const bool isHigh : {false, true}) {
      const double end = scale * (isHigh ? still.GetMax() : still.GetMin());
      const double inside = end + (isHigh ? -kAside : kAside) * reach_;
      std::vector<VekBlendTrack> rolling;
      for (size_t i = tracks_.size(); i-- > 0;) {
        if (!tracks_[i].equation && IsRestingAt(tracks_[i], inside)) continue;
        rolling.push_back(std::move(tracks_[i]));
        tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
      }
      if (!tracks_.empty()) CutWhere([=](const double* x) { return x[4] - end; });
      std::move(rolling.rbegin(), rolling.rend(), std::back_inserter(tracks_));
    }
}

bool VekVariableFilletComputer::MarchStill(const VekMathInterval& still, VekMathSetOfPointsND& starts) {
  if (!(still.Length() > tolerance_.Resolution())) return false;  // what is left of one
  const double scale = sides_[2].GetParamScale(), radius = size_->Eval(still.Middle());
  for (int i = 0; i < 2; ++i)
    if (!VekConnectSingularity::MayBlock(sides_[i], radius, domain_.GetInterval(2 * i), domain_.GetInterval(2 * i + 1)))
      return false;
  VekMathSetOfPointsND balls(4), own(dimension_);
  VekBallSearch(sides_[0], sides_[1], radius, radius, domain_).Run(balls);
  if (balls.GetNumberOfPoints() == 0) return false;
  double x[5];
  balls.GetPoint(0, x);
  x[4] = still.Middle() * scale;
  std::unique_ptr<VekConnectEquation> blocked = CreateBlockedEquation(x, still, own, true);
  if (!blocked) return false;
  const size_t known = tracks_.size();
  system_.swap(blocked);
  if (own.GetNumberOfPoints() > 0) March(own);
  system_.swap(blocked);
  starts.AddSet(own, 0);
  const std::shared_ptr<VekConnectEquation> equation = std::move(blocked);
  VekMathInterval done(still.Middle(), still.Middle());
  for (size_t i = known; i < tracks_.size(); ++i) {
    const VekMathSetOfPointsND& track = *tracks_[i].points;
    tracks_[i].configuration = VekBlendBallRests, tracks_[i].equation = equation;
    for (const int end : {0, track.GetNumberOfPoints() - 1})
      done = {std::min(done.GetMin(), track[end][4] / scale), std::max(done.GetMax(), track[end][4] / scale)};
  }
  // Where the circles cross, the spine may go on between their other halves.
  if (tracks_.size() > known)
    for (const VekMathInterval& rest :
         {VekMathInterval(still.GetMin(), done.GetMin()), VekMathInterval(done.GetMax(), still.GetMax())})
      MarchStill(rest, starts);
  return true;
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateBlockedEquation(const double* x,
                                                                                     VekMathSetOfPointsND& starts,
                                                                                     bool mayMove) const {
  if (isChord_) return nullptr;
  const double place = x[4] / sides_[2].GetParamScale();
  const VekMathInterval still = VekFindStill(*size_, spineLimits_, place, tolerance_.Epsg());
  return still.Length() > tolerance_.Resolution() ? CreateBlockedEquation(x, still, starts, mayMove) : nullptr;
}

std::unique_ptr<VekConnectEquation> VekVariableFilletComputer::CreateBlockedEquation(const double* x,
                                                                                     const VekMathInterval& still,
                                                                                     VekMathSetOfPointsND& starts,
                                                                                     bool mayMove) const {
  VekBlendSide spine = sides_[2];
  spine.GoRound();
  VekMathIntervalND domain = domain_;
  domain.SetInterval(4, {still.GetMin() * spine.GetParamScale(), still.GetMax() * spine.GetParamScale()});
  auto blocked = std::make_unique<VekConnectSingularity>(configuration_, sides_[0], sides_[1],
                                                         size_->Eval(still.Middle()), domain, tolerance_, &spine);
  if (!blocked->Start(x, mayMove)) return nullptr;
  blocked->FindStarts(starts);
  return blocked;
}

bool VekVariableFilletComputer::IsBlockedAt(const double* x, const double* tangent) const {
  constexpr double kSameCurvature = 1e-3, kLeastSpeed = 1e-6;
  const double radius = size_->Eval(sides_[2].GetOwnParam(x[4]));
  for (int i = 0; i < 2; ++i) {
    const double* const d = tangent + 2 * i;
    VekBlendContact contact;
    sides_[i].Eval(x + 2 * i, true, contact);
    const VekMathVector way = contact.Pu * d[0] + contact.Pv * d[1], turn = contact.Nu * d[0] + contact.Nv * d[1];
    if (!(way.Norm() > kLeastSpeed)) return false;
    const double bend = -sides_[i].GetSide() * radius * (turn * way) / way.SquareNorm();
    if (!(std::fabs(bend - 1) < kSameCurvature)) return false;
  }
  return true;
}

void VekVariableFilletComputer::FinishTracks() {
  VekSpineComputer::FinishTracks();
  for (VekBlendTrack& track : tracks_)
    for (const bool atEnd : {false, true}) {
      double x[5], tangent[5];
      track.points->GetPointWithVector(atEnd ? track.points->GetNumberOfPoints() - 1 : 0, x, tangent);
      if (!isChord_ && IsBlockedAt(x, tangent)) (atEnd ? track.endCode : track.startCode) = VekBlendTrack::kIsBlocked;
    }
}

// The place of the spine that the section's plane holds, near its contacts.
void VekVariableFilletComputer::FindOnSpines(double* x) const {
  const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
  const double near = VekFindNearest(factory_, configuration_, sides_[2], spineLimits_, middle);
  if (isAcross_) {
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
