#include "VekEuclidianParallelComputer.h"

#include <algorithm>
#include <cmath>

#include "VekConnectSupport.h"
#include "VekContactPiece.h"
#include "VekEdgeCurve.h"
#include "VekFormulaEquation.h"
#include "VekGeoOpInError.h"
#include "VekLaw.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekEnhancedDistanceTool.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {

// How far the place lies from the guide, positive on the left. The face that the guide lies on tells it, else the
// surface at the place.
template <class Real>
Real MeasureAside(const VekBlendSide& side, const VekPlace<Real>& guide, const VekPlace<Real>& place, double least) {
  return VekMeasureAside(guide, side.HasNormal() ? guide.N : place.N, place.P, least);
}

// (t, u, v): the place on the surface lies across the guide, at the distance. Where this is 0 somewhere, both sides
// meet there, and the wanted one must be told.
struct Parallel {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  const VekMathFunctionX& distance;
  int side;  // 0: any
  double reach, least;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> guide = VekPlaceOnCurve(sides[0], x[0]), place = VekPlaceOnSurface(sides[1], x + 1);
    const Real size = VekEvalLaw(distance, sides[0], x[0]);
    const VekTriple<Real> arm = place.P - guide.P;
    f[0] = VekLiesAcross(guide, place.P);
    f[1] = side == 0 ? (arm * arm - size * size) * Real(0.5 / reach)
                     : MeasureAside(sides[0], guide, place, least) - size * Real(side);
  }
};

}  // namespace

VekEuclidianParallelComputer::VekEuclidianParallelComputer(const VekBlendInput& input)
    : VekConnectComputer(VekContactPiece::kCrvSur, input),
      tool_(*static_cast<const VekParallelConnectTool*>(input.tool)) {
  if (!tool_.GetRadiusFunction(1))
    VekRaiseInput(VekGeoOpeInputError::FailingCreation, "VekParallelConnectTool", "GetComputer");
}

std::array<double, 2> VekEuclidianParallelComputer::GetDistances() const {
  std::array<double, 2> range;
  if (tool_.GetMapping())
    tool_.GetRadius()->GetValueRange(range[0], range[1]);
  else
    range[0] = range[1] = tool_.GetRadiusFunction(1)->Eval(0);
  return range;
}

double VekEuclidianParallelComputer::GetReach() const {
  const auto [low, high] = GetDistances();
  return std::max({std::fabs(low), std::fabs(high), tolerance_.Resolution()});
}

// With the face whose normal tells the sides: that which the tool names, else the surface itself. A curve that lies on
// neither has none.
VekBlendSide VekEuclidianParallelComputer::FindGuide() const {
  VekSurface* face;
  int orientation;
  tool_.GetOriginCurveSupport(face, orientation);
  if (!face) face = supports_[1].surface, orientation = supports_[1].orientation;
  const VekPCurve *const named = tool_.GetOriginCurve(), *onFace = dynamic_cast<const VekPCurve*>(supports_[0].curve);
  if (const auto* const edge = dynamic_cast<const VekEdgeCurve*>(supports_[0].curve))
    onFace = named && edge->IsOwning(named) ? named : edge->GetCurveOn(face);
  return onFace && onFace->GetSurface() == face ? sides_[0].OnFace(onFace, orientation) : sides_[0];
}

// The side on which the parallel lies, as far as the distance is positive; 0: both, which are one at the distance 0.
int VekEuclidianParallelComputer::GetSide() const {
  const auto [low, high] = GetDistances();
  const double least = tolerance_.Resolution();
  return low >= -least && high <= least ? 1 : tool_.GetSide() * (supports_[0].orientation < 0 ? -1 : 1);
}

bool VekEuclidianParallelComputer::PassesZero() const {
  const auto [low, high] = GetDistances();
  return low <= tolerance_.Resolution() && high >= -tolerance_.Resolution();
}

std::unique_ptr<VekConnectEquation> VekEuclidianParallelComputer::CreateEquation(double) const {
  const int side = PassesZero() ? GetSide() : 0;
  const Parallel formula{{side == 0 ? sides_[0] : FindGuide(), sides_[1]},
                         *tool_.GetRadiusFunction(1),
                         side,
                         GetReach(),
                         tolerance_.MinLength()};
  return std::make_unique<VekFormulaEquation<Parallel>>(configuration_, tolerance_, formula);
}

// Those of the distance, too, as far as the parallel turns there by half a degree.
std::vector<double> VekEuclidianParallelComputer::FindKinks(int side) const {
  constexpr double kLeastTurn = 0.008726535498374;
  std::vector<double> kinks = VekConnectComputer::FindKinks(side);
  const double aside = 10 * tolerance_.Epsg(), scale = sides_[side].GetParamScale();
  for (const double t : tool_.FindRadiusBreaks()) {
    VekMathVector c[2];
    sides_[side].EvalCurve(t * scale, c, 1);
    const VekMathFunctionX& distance = *tool_.GetRadiusFunction(1);
    const double jump = distance.EvalFirstDeriv(t + aside) - distance.EvalFirstDeriv(t - aside);
    if (std::fabs(jump) > kLeastTurn * scale * c[1].Norm()) kinks.push_back(t * scale);
  }
  return kinks;
}

// Where the distance reaches the other side of a bent surface by less than the resolution, both parallels there are
// one, and rounding.
bool VekEuclidianParallelComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  for (int k = 0; k < track.GetNumberOfPoints(); ++k) {
    const VekPlace<double> guide = VekPlaceOnCurve(sides_[0], track[k][0]),
                           place = VekPlaceOnSurface(sides_[1], track[k] + 1);
    const VekTriple<double> arm = place.P - guide.P;
    const double length = arm.Norm();
    if (length <= tolerance_.Resolution()) return VekConnectComputer::CheckLength(track);
    const double sine = place.N * (guide.D ^ arm) / (guide.D.Norm() * length);  // of the surface and the circle there
    if (0.5 * sine * sine * length > tolerance_.Resolution()) return VekConnectComputer::CheckLength(track);
  }
  return false;
}

// Whether a place lies on the wanted side: 1 or 0, when the host's distance tool knows, or the face that the guide came
// from does; else -1.
int VekEuclidianParallelComputer::AskSide(const double* x) const {
  VekCurve* const guide = supports_[0].curve;
  VekSurface* const surface = supports_[1].surface;
  VekCrvParam onGuide = guide->CreateParam(x[0] / sides_[0].GetParamScale());
  VekSurParam place = surface->CreateParam(x[1], x[2]);
  const double distance = tool_.GetRadiusFunction(1)->Eval(onGuide.GetParam());
  VekDistanceTool* const host = tool_.GetDistanceTool();
  if (host && host->GetType() > 4 && host->GetType() % 2 == 1)
    if (auto* const knowing = dynamic_cast<VekEnhancedDistanceTool*>(host))
      return knowing->ValidateInitSide(guide, onGuide, surface, place, distance, nullptr, nullptr);
  if (tool_.KnowsSides() && !FindGuide().HasNormal())
    return tool_.ValidateInitSide(guide, onGuide, surface, place, distance, nullptr, nullptr);
  return -1;
}

// Under a guide that does not lie on the surface a parallel passes to the other side.
void VekEuclidianParallelComputer::LeaveWantedSide() {
  bool isTold = false;
  std::erase_if(tracks_, [&](const VekBlendTrack& track) {
    const int answer = AskSide((*track.points)[track.points->GetNumberOfPoints() / 2]);
    isTold = isTold || answer >= 0;
    return answer == 0;
  });
  if (isTold) return;
  const int side = GetSide() * (GetDistances()[1] < 0 ? -1 : 1);
  if (side == 0 || PassesZero()) return;
  const VekBlendSide guide = FindGuide();
  const auto evalAside = [&](const double* x) {
    return side * MeasureAside(guide, VekPlaceOnCurve(guide, x[0]), VekPlaceOnSurface(sides_[1], x + 1), 0);
  };
  CutWhere(evalAside);
  std::erase_if(tracks_, [&](const VekBlendTrack& track) {
    return evalAside((*track.points)[track.points->GetNumberOfPoints() / 2]) < 0;
  });
}

// Beyond the centre of curvature of its curve a parallel runs back.
void VekEuclidianParallelComputer::CutAtTurns() {
  VekConnectComputer::CutAtTurns();
  RunUpwards(0);
  LeaveWantedSide();
  const auto evalRoom = [this](const double* x) {
    constexpr double kNone = 1e-6;  // of the distance: the parallel rests in the centre
    VekMathVector c[3];
    sides_[0].EvalCurve(x[0], c, 2);
    const double room = 1 - c[2] * (sides_[1].EvalPoint(x + 1) - c[0]) / c[1].SquareNorm();
    return std::fabs(room) > kNone ? room : 0;
  };
  const size_t whole = tracks_.size();
  CutWhere(evalRoom);
  if (tool_.GetCheckTwist() != VekParallelConnectTool::kRefuseTwists) return;
  const auto isTwisted = [&](const VekBlendTrack& track) {
    return track.configuration == VekBlendRegular &&
           evalRoom((*track.points)[track.points->GetNumberOfPoints() / 2]) < 0;
  };
  if (tracks_.size() > whole || std::any_of(tracks_.begin(), tracks_.end(), isTwisted))
    (new VekGeoOpInError("GeoOpInConnectTooLargeOffset_ERR_3050", "VekPelmora"))->Throw(__FILE__, __LINE__);
}
