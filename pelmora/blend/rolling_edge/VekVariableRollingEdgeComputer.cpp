#include "VekVariableRollingEdgeComputer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "VekBlendStartSystem.h"
#include "VekBlendTurnSystem.h"
#include "VekConnectEdge.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekEnvelopeEquation.h"
#include "VekFindAcross.h"
#include "VekFindNear.h"
#include "VekMathFunctionX.h"
#include "VekMathNxNFullMatrix.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPlaceMemory.h"
#include "VekRollingEquation.h"
#include "VekSoftwareConfiguration.h"
#include "VekSpinePlaces.h"
#include "VekTolerance.h"
#include "VekTrackCutter.h"
#include "pelmora/blend/VekVariableFilletTool.h"

namespace {

constexpr int kPlaces = 32;  // by which an edge or a spine is judged

// The sine of the spine's angle with a section: it changes its sign where the section holds the spine.
double EvalCrossing(const VekBlendSide& edge, const VekBlendSide& surface, const VekBlendSide& spine, const double* x) {
  VekMathVector way[2];
  spine.EvalCurve(x[3], way, 1);
  const VekMathVector axis = (surface.EvalPoint(x + 1) - edge.EvalPoint(x)) ^ surface.EvalNormalToBlend(x + 1);
  const double product = axis.Norm() * way[1].Norm();
  return product > 0 ? axis * way[1] / product : 0;
}

using Places = VekVariableRollingEdgeComputer::OwnPlaces;

// (t, u, v): the ball above the contact on the surface touches the edge, and has the radius of its place there.
struct BallOnOwnSpine {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2], spine;
  const VekMathFunctionX* law;
  Places places;
  VekPlaceMemory<kUnknowns> memory = {};
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const Real radius = VekEvalLaw(*law, spine, places.Find(x[0]));
    VekTouches(VekCentreAbove(VekPlaceOnSurface(sides[1], x + 1), radius), radius, memory.Get(sides[0], x[0]), f);
  }
};

// (t, u, v, s): the ball above the contact on the surface touches the edge. Its radius belongs to its place on the edge
// when that is the spine; else to the place of the spine in the plane of its section, or to the place whose normal
// plane holds its centre.
struct VaryingBallOnEdge {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2], spine;
  const VekMathFunctionX* law;
  double part;
  bool isAcross;
  std::optional<Places> own;
  VekPlaceMemory<kUnknowns> memory = {};
  template <class Real>
  Real EvalRadius(const Real* x) const {
    return VekEvalLaw(*law, spine, x[3]) * Real(part);
  }
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real>& edge = memory.Get(sides[0], x[0]);
    const VekPlace<Real> surface = VekPlaceOnSurface(sides[1], x + 1), along = VekPlaceOnCurve(spine, x[3]);
    const Real radius = EvalRadius(x);
    const VekTriple<Real> centre = VekCentreAbove(surface, radius);
    VekTouches(centre, radius, edge, f);
    if (own)
      f[2] = x[3] - own->Find(x[0]);
    else
      f[2] =
          isAcross ? VekLiesAcross(along, centre) : VekLiesInSection({edge.P, centre - edge.P, {}}, surface, along.P);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAbove(VekPlaceOnSurface(sides[1], x + 1), EvalRadius(x));
  }
  double GetRoom(const double* x) const {
    return own ? EvalRadius(x) : std::min(EvalRadius(x), VekStaysNear(spine, x[3], sides[0].EvalPoint(x)));
  }
  // In a section that holds the spine any radius is a solution, and balls of all sizes begin there.
  double GetSide(const double* x) const { return own || isAcross ? 1 : EvalCrossing(sides[0], sides[1], spine, x); }
  static constexpr double kLeastSide = 1e-6;
};

}  // namespace

static bool IsSmooth(const VekConnectTool& tool) {
  return static_cast<const VekVariableFilletTool&>(tool).GetContinuityMode() == VekVariableFilletTool::G1;
}

const VekBlendLayout VekVariableRollingEdgeComputer::kLayout = {14, 4, {{0, 4}, {1, 7}, {}}, 10, 13, 3};
const VekBlendLayout VekVariableRollingEdgeComputer::kSmoothLayout = {14, 4, {{0, 4, true}, {1, 7}, {}}, 10, 13, 3};

VekVariableRollingEdgeComputer::VekVariableRollingEdgeComputer(const VekBlendInput& input)
    : VekConnectComputer(IsSmooth(*input.tool) ? kSmoothLayout : kLayout, input),
      edge_(input.edges),
      fillet_(static_cast<const VekVariableFilletTool&>(*input.tool)) {
  AddSpine(fillet_.GetSpine());
  AddLaw(fillet_.GetRadius(), fillet_.GetMapping());
  reach_ = VekFindLargest(GetLaw(0), spineLimits_);
  CheckBall(reach_);
  own_ = FindOwnPlaces();
  isAcross_ = IsSmooth(fillet_) && !own_ && !IsOnSharpEdge();
}

// None when the spine is another curve than the edge, or runs at another speed.
std::optional<VekVariableRollingEdgeComputer::OwnPlaces> VekVariableRollingEdgeComputer::FindOwnPlaces() const {
  const VekMathInterval range(supports_[0].GetCrvLimits().GetLowParam() * sides_[0].GetParamScale(),
                              supports_[0].GetCrvLimits().GetHighParam() * sides_[0].GetParamScale());
  const auto at = [&](int k) { return std::lerp(range.GetMin(), range.GetMax(), double(k) / kPlaces); };
  // From the first and the last place inside the edge that lie on the spine.
  const auto findOnSpine = [&](int first, int step, double& t, double& s) {
    for (int k = first; k > 0 && k < kPlaces; k += step) {
      VekCrvParam there;
      t = at(k);
      if (!sides_[2].GetCurve()->InvertPoint(VekMathPoint() + sides_[0].EvalPoint(&t), there)) continue;
      s = there.GetParam() * sides_[2].GetParamScale();
      return true;
    }
    return false;
  };
  double t[2], s[2];
  if (!findOnSpine(1, 1, t[0], s[0]) || !findOnSpine(kPlaces - 1, -1, t[1], s[1]) || !(t[0] < t[1])) return {};
  OwnPlaces own;
  own.speed = (s[1] - s[0]) / (t[1] - t[0]), own.start = s[0] - own.speed * t[0];
  for (const double onEdge : VekSpreadOverSide(sides_[0], 0, range, kPlaces)) {
    const double onSpine = own.Find(onEdge);
    if ((sides_[0].EvalPoint(&onEdge) - sides_[2].EvalPoint(&onSpine)).Norm() > tolerance_.Resolution()) return {};
  }
  return own;
}

// Whether the spine is the edge, and bends nearly as sharply as the ball. Beyond the centre of a bend its normal planes
// come back: there, and so all along the edge, the place follows from the plane of the section.
bool VekVariableRollingEdgeComputer::IsOnSharpEdge() const {
  constexpr double kSharp = 0.5;  // of the ball's own bend
  const double scale = sides_[2].GetParamScale();
  const VekMathInterval range(spineLimits_.GetLowParam() * scale, spineLimits_.GetHighParam() * scale);
  for (const double s : VekSpreadOverBends(sides_[2], range, kPlaces)) {
    const double t = s / scale;
    VekMathVector c[3];
    VekCrvParam there;
    sides_[2].EvalCurve(s, c, 2);
    const double speed = c[1].Norm();
    if ((c[1] ^ c[2]).Norm() * fillet_.GetRadiusFunction()->Eval(t) > kSharp * speed * speed * speed &&
        sides_[0].GetCurve()->InvertPoint(VekMathPoint() + c[0], there))
      return true;
  }
  return false;
}

std::unique_ptr<VekConnectEquation> VekVariableRollingEdgeComputer::CreateEquation(double part) const {
  using Equation = VekRollingEquation<VaryingBallOnEdge>;
  const VaryingBallOnEdge ball{{sides_[0], sides_[1]}, sides_[2], fillet_.GetRadiusFunction(), part, isAcross_, own_};
  if (IsSmooth(fillet_))
    return std::make_unique<VekEnvelopeEquation<Equation>>(configuration_, tolerance_, ball, edge_);
  return std::make_unique<Equation>(configuration_, tolerance_, ball, edge_);
}

// The last equation determines it from the others.
void VekVariableRollingEdgeComputer::FindOnSpines(double* x) const {
  constexpr int kSteps = 10, kPlace = VaryingBallOnEdge::kUnknowns - 1, kTie = kPlace - 1;
  const VekMathInterval spine = domain_.GetInterval(kPlace);
  if (own_) {
    x[kPlace] = std::clamp(own_->Find(x[0]), spine.GetMin(), spine.GetMax());
    return;
  }
  VekConnectComputer::FindOnSpines(x);
  VekMathNxNFullMatrix J(dimension_);
  for (int step = 0; step < kSteps; ++step) {
    double f[VaryingBallOnEdge::kUnknowns];
    system_->Eval(x, f, &J);
    const double next = std::clamp(x[kPlace] - f[kTie] / J.GetCoef(kTie, kPlace), spine.GetMin(), spine.GetMax());
    if (!std::isfinite(next)) return;
    const double move = std::fabs(next - x[kPlace]);
    x[kPlace] = next;
    if (move <= tolerance_.Epsg()) return;
  }
}

void VekVariableRollingEdgeComputer::CutAtTurns() {
  VekConnectComputer::CutAtTurns();
  if (own_) return;
  CutAtTurnsOn({2});
  // Beyond a place where the section turns into the spine, the march went on with places that lie farther and farther
  // away.
  std::vector<bool> areAway;
  for (const VekBlendTrack& track : tracks_) {
    const VekMathSetOfPointsND& points = *track.points;
    double across = 0, away = 0;
    for (int k = 1; k < points.GetNumberOfPoints(); ++k)
      for (const int end : {k - 1, k})
        (IsAcrossSpine(points[end]) ? across : away) += MeasureMove(points[k - 1], points[k]);
    areAway.push_back(away > across);
  }
  RemoveTracks(areAway);
  if (!isAcross_) CutOffAlongEdge();
}

// Where a ball is only just large enough to reach the surface from the edge, sections lie along the edge. So one may
// hold a far place of the spine, whose ball fits, too, and the march goes on beyond the end of the blend.
void VekVariableRollingEdgeComputer::CutOffAlongEdge() {
  constexpr double kAcross = 0.5;                    // cosine of the angle between the edge and the axis of the section
  constexpr double kEnd = 0.1;                       // of a track: as much may lie along the edge at the end of a blend
  const auto evalAcross = [this](const double* x) {  // negative where a section lies along the edge
    VekMathVector edge[2];
    sides_[0].EvalCurve(x[0], edge, 1);
    const VekMathVector axis = (sides_.EvalPoint(1, x) - edge[0]) ^ sides_[1].EvalNormal(x + 1);
    const double size = axis.Norm() * edge[1].Norm();
    return (size > 0 ? std::fabs(axis * edge[1]) / size : 0) - kAcross;
  };
  // Negative where, moreover, its place on the spine is farther away than the ball is large.
  const auto evalNear = [&](const double* x) {
    VekMathVector edge, spine[2];
    sides_[0].EvalCurve(x[0], &edge, 0), sides_[2].EvalCurve(x[3], spine, 1);
    return std::max(evalAcross(x) * reach_, reach_ - std::fabs((edge - spine[0]) * spine[1]) / spine[1].Norm());
  };
  const auto measure = [&](const VekMathSetOfPointsND& points, const auto& eval) {  // the share where it is negative
    double negative = 0, whole = 0;
    for (int k = 1; k < points.GetNumberOfPoints(); ++k) {
      const double step = MeasureMove(points[k - 1], points[k]);
      whole += step;
      for (const int end : {k - 1, k}) negative += eval(points[end]) < 0 ? step / 2 : 0;
    }
    return negative / whole;
  };
  std::vector<VekBlendTrack> all;
  for (VekBlendTrack& track : tracks_) {
    if (measure(*track.points, evalNear) <= kEnd) {
      all.push_back(std::move(track));
      continue;
    }
    for (VekBlendTrack& piece : GetCutter().CutWhere(evalNear, std::move(track))) {
      if (measure(*piece.points, evalAcross) > 0.5 || !CheckLength(*piece.points)) continue;
      piece.rest = FindRest(*piece.points);
      all.push_back(std::move(piece));
    }
  }
  tracks_ = std::move(all);
}

// Narrows the domain to where a ball may touch both supports, and an edge that is its own spine to the limits of that:
// a short part of a long edge would lie between two samples. False where nothing is left.
bool VekVariableRollingEdgeComputer::NarrowSearch(VekMathIntervalND& domain) const {
  if (own_) {
    double ends[2] = {(domain.GetMin(3) - own_->start) / own_->speed, (domain.GetMax(3) - own_->start) / own_->speed};
    if (own_->speed < 0) std::swap(ends[0], ends[1]);
    if (ends[0] > domain.GetMin(0) + tolerance_.Epsg()) domain.SetMin(0, ends[0]);
    if (ends[1] < domain.GetMax(0) - tolerance_.Epsg()) domain.SetMax(0, ends[1]);
    if (!(domain.GetMin(0) < domain.GetMax(0))) return false;
  }
  return VekFindNear(sides_[0], sides_[1], 2 * reach_, domain);
}

std::vector<VekMathIntervalND> VekVariableRollingEdgeComputer::FindNear(const VekMathIntervalND& domain) const {
  return CutForSamples(domain, [this](VekMathIntervalND& part) { return NarrowSearch(part); });
}

void VekVariableRollingEdgeComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  const std::vector<VekMathIntervalND> parts = FindNear(domain);
  if (!own_) {
    for (const VekMathIntervalND& near : parts) VekConnectComputer::FindStarts(near, starts);
    return RemoveAlongSpine(starts);
  }
  const auto equation = CreateSearchEquation();
  VekMathSetOfPointsND places(equation->GetNumberOfUnknowns()), found(dimension_);
  for (const VekMathIntervalND& near : parts) {
    const VekMathIntervalND inside = GetSearchDomain(near);
    const std::vector<int> samples = CountSamples(near);
    for (int k = 0; k < inside.GetDimension(); ++k)
      for (const double end : FindEnds(k, near))
        VekBlendStartSystem(configuration_, *equation, k, end, tolerance_).FindStarts(inside, samples, places);
  }
  AddPlaces(places, found);
  for (int k = 0; k < found.GetNumberOfPoints(); ++k)
    if (IsGoodStart(found[k])) starts.AddPoint(found[k]), KeepStart(kBySystems, found[k]);
}

// The place on the spine follows from that on the edge: the search does without it.
std::unique_ptr<VekConnectEquation> VekVariableRollingEdgeComputer::CreateSearchEquation() const {
  return std::make_unique<VekFormulaEquation<BallOnOwnSpine>>(
      configuration_, tolerance_,
      BallOnOwnSpine{{sides_[0], sides_[1]}, sides_[2], fillet_.GetRadiusFunction(), *own_});
}

VekMathIntervalND VekVariableRollingEdgeComputer::GetSearchDomain(const VekMathIntervalND& domain) const {
  VekMathIntervalND inside(BallOnOwnSpine::kUnknowns);
  for (int k = 0; k < BallOnOwnSpine::kUnknowns; ++k) inside.SetInterval(k, domain.GetInterval(k));
  return inside;
}

void VekVariableRollingEdgeComputer::AddPlaces(const VekMathSetOfPointsND& found, VekMathSetOfPointsND& places) const {
  for (int k = 0; k < found.GetNumberOfPoints(); ++k) {
    double x[VaryingBallOnEdge::kUnknowns];
    std::copy_n(found[k], BallOnOwnSpine::kUnknowns, x);
    x[BallOnOwnSpine::kUnknowns] = own_->Find(x[0]);
    if (domain_.ContainsPoint(x, tolerance_.Epsg())) places.AddPoint(x);
  }
}

void VekVariableRollingEdgeComputer::FindInnerStarts(const VekMathIntervalND& domain,
                                                     VekMathSetOfPointsND& places) const {
  const double distance = 2 * reach_;
  const std::vector<VekMathIntervalND> parts = FindNear(domain);
  if (!own_) {
    for (const VekMathIntervalND& near : parts)
      VekFindAcross(configuration_, *system_, sides_, distance, near, CountSamples(near), tolerance_, places);
    return RemoveAlongSpine(places);
  }
  // On the edge a ball may stand still, so only its places on the surface turn back.
  const auto equation = CreateSearchEquation();
  VekMathSetOfPointsND found(equation->GetNumberOfUnknowns());
  for (const VekMathIntervalND& near : parts) {
    const VekMathIntervalND inside = GetSearchDomain(near);
    const std::vector<int> samples = CountSamples(near);
    VekBlendTurnSystem(configuration_, *equation, 1, tolerance_).FindTurns(inside, samples, found);
    VekFindAcross(configuration_, *equation, sides_, distance, inside, samples, tolerance_, found);
  }
  AddPlaces(found, places);
}

bool VekVariableRollingEdgeComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  if (IsOnOwnFace()) return false;
  bool isAcross = false;
  for (int k = 0; k < track.GetNumberOfPoints() && !isAcross; ++k) isAcross = IsAcrossSpine(track[k]);
  return isAcross && VekConnectComputer::CheckLength(track);
}

// On a face of the edge the blend is that between both faces. The form that is not smooth does not mind.
bool VekVariableRollingEdgeComputer::IsOnOwnFace() const {
  const VekConnectEdge::OnFace* const faces = edge_ ? edge_->faces : nullptr;
  const VekSurface* const surface = sides_[1].GetSurface();
  return IsSmooth(fillet_) && faces && faces[0].curve && faces[1].curve &&
         (faces[0].curve->GetSurface() == surface || faces[1].curve->GetSurface() == surface) &&
         GetOzmLevel(configuration_, "VekVariableRollingEdgeComputerG1::Run") >=
             VekOzmVersionLevel_VariableRollingEdgeFilletG1Init;
}

bool VekVariableRollingEdgeComputer::IsAcrossSpine(const double* x) const {
  constexpr double kLeastSine = 1e-4, kFarther = 2;
  constexpr int kPlaces = 64;
  if (isAcross_ || own_) return true;
  if (std::fabs(EvalCrossing(sides_[0], sides_[1], sides_[2], x)) <= kLeastSine) return false;
  // A bent spine passes the section again. The place beside the edge counts.
  const VekMathVector edge = sides_.EvalPoint(0, x),
                      axis = (sides_.EvalPoint(1, x) - edge) ^ sides_[1].EvalNormal(x + 1);
  double nearest = std::numeric_limits<double>::infinity();
  VekMathVector last;
  for (int k = 0; k <= kPlaces; ++k) {
    const double s = std::lerp(domain_.GetMin(3), domain_.GetMax(3), double(k) / kPlaces);
    const VekMathVector now = sides_[2].EvalPoint(&s) - edge;
    const double before = axis * last, behind = axis * now;
    if (k > 0 && before * behind <= 0 && before != behind)
      nearest = std::min(nearest, (last + (now - last) * (before / (before - behind))).Norm());
    last = now;
  }
  return (sides_[2].EvalPoint(x + 3) - edge).Norm() <= kFarther * nearest + tolerance_.Resolution();
}

void VekVariableRollingEdgeComputer::RemoveAlongSpine(VekMathSetOfPointsND& places) const {
  for (int k = places.GetNumberOfPoints() - 1; k >= 0; --k)
    if (!IsAcrossSpine(places[k])) places.RemovePoint(k);
}
