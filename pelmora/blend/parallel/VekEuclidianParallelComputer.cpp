#include "VekEuclidianParallelComputer.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBisect.h"
#include "VekConnectSupport.h"
#include "VekContactPiece.h"
#include "VekEdgeCurve.h"
#include "VekFormulaBreaks.h"
#include "VekFormulaEquation.h"
#include "VekGeoOpInError.h"
#include "VekLaw.h"
#include "VekMathChord.h"
#include "VekMathMarch.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekParallelSearch.h"
#include "VekSmoothEdge.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekEnhancedDistanceTool.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/framework/VekRaiseInput.h"

namespace {

// The distance of the place from the guide, positive on the left. The left follows from the normal of the face that
// holds the guide, else of the surface at the place.
template <class Real>
Real MeasureAside(const VekBlendSide& side, const VekPlace<Real>& guide, const VekPlace<Real>& place, double least) {
  return VekMeasureAside(guide, side.HasNormal() ? guide.N : place.N, place.P, least);
}

// (t, u, v): the place on the surface lies across the guide, at the distance. Where this is 0 somewhere, both sides
// meet there, and the wanted one must be given.
struct Parallel {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  const VekMathFunctionX& distance;
  int side;  // 0: any
  double least;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> guide = VekPlaceOnCurve(sides[0], x[0]), place = VekPlaceOnSurface(sides[1], x + 1);
    const Real size = VekEvalLaw(distance, sides[0], x[0]);
    const VekTriple<Real> arm = place.P - guide.P;
    f[0] = VekLiesAcross(guide, place.P);
    f[1] = side == 0 ? (arm * arm - size * size) / (VekAtLeast(size * Real(VekSign(size)), least) * Real(2))
                     : MeasureAside(sides[0], guide, place, least) - size * Real(side);
  }
};

// (t, u, v): the place on the surface lies across the guide, and the surface leads neither nearer to it nor farther
// away.
struct Touch {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> guide = VekPlaceOnCurve(sides[0], x[0]), place = VekPlaceOnSurface(sides[1], x + 1);
    f[0] = VekLiesAcross(guide, place.P);
    f[1] = (place.P - guide.P) * (place.N ^ guide.D.Unit());
  }
};

// Parallels on both sides of the guide at a varying distance. In a narrow dip one comes towards the other, turns back
// at once, and is met by the other's way back: a long step would lead over to that. Both are one only where the surface
// leads neither nearer to the guide nor farther away.
class ParallelsOfBothSides : public VekFormulaEquation<Parallel> {
 public:
  using VekFormulaEquation<Parallel>::VekFormulaEquation;
  bool ValidateNextPoint(const double* x1, const double* x2, const double* t1, const double* t2) override {
    if (!VekFormulaEquation<Parallel>::ValidateNextPoint(x1, x2, t1, t2)) return false;
    const Touch touch{{formula_.sides[0], formula_.sides[1]}};
    const auto evalAside = [&](const double* x) {
      double f[2];
      touch(x, f);
      return f[1];
    };
    const double aside = evalAside(x1);
    if (aside * evalAside(x2) >= 0) return true;
    VekMathArc arc;
    SetArc(x1, t1, x2, t2, arc);
    constexpr int kHalvings = 10;  // no place is as small a part of a step
    const auto isBefore = [&](double at) {
      double x[kUnknowns];
      arc.Point(at, x);
      return aside * evalAside(x) > 0;
    };
    return IsMet(arc, VekBisect<kHalvings>(0, arc.length, isBefore).inside);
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

// The guide with the face whose normal defines its sides: the face that the tool names, else the surface itself. A
// curve that lies on neither has none.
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

// The side on which the parallel lies, as far as the distance is positive; 0: both.
int VekEuclidianParallelComputer::GetSide() const { return tool_.GetSide() * (supports_[0].orientation < 0 ? -1 : 1); }

bool VekEuclidianParallelComputer::PassesZero() const {
  const auto [low, high] = GetDistances();
  return low <= tolerance_.Resolution() && high >= -tolerance_.Resolution();
}

std::unique_ptr<VekConnectEquation> VekEuclidianParallelComputer::CreateEquation(double) const {
  return CreateEquationFor(kind_);
}

std::unique_ptr<VekConnectEquation> VekEuclidianParallelComputer::CreateEquationFor(Kind kind) const {
  if (kind == Kind::Touching)
    return std::make_unique<VekFormulaEquation<Touch>>(configuration_, tolerance_, Touch{{sides_[0], sides_[1]}});
  const int side = kind == Kind::Left ? 1 : kind == Kind::Right ? -1 : 0;
  const Parallel parallel{{side == 0 ? sides_[0] : FindGuide(), sides_[1]},
                          *tool_.GetRadiusFunction(1),
                          side,
                          side == 0 ? tolerance_.Resolution() : tolerance_.MinLength()};
  const auto [low, high] = GetDistances();
  if (side == 0 && high > low) return std::make_unique<ParallelsOfBothSides>(configuration_, tolerance_, parallel);
  return std::make_unique<VekFormulaEquation<Parallel>>(configuration_, tolerance_, parallel);
}

int VekEuclidianParallelComputer::Run() {
  const auto [low, high] = GetDistances();
  found_.clear(), chords_.clear(), rests_.clear();
  crossings_.Reset(), touches_.Reset(), branchings_.Reset();
  isSearched_ = false;
  if (!PassesZero()) {
    RunFor(Kind::BothSides);
  } else if (std::max(-low, high) > tolerance_.Resolution()) {
    if (GetSide() >= 0) RunFor(Kind::Left);
    if (GetSide() <= 0) RunFor(Kind::Right);
  }
  if (!isSearched_ || touches_.GetNumberOfPoints() > 0) RunFor(Kind::Touching);
  tracks_ = std::move(found_);
  AddRests();
  return 0;
}

// The older rule takes any place of the curve, whatever part of it the caller names.
bool VekEuclidianParallelComputer::ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x,
                                              double& param, bool& isUnmoved) {
  if (support == 0) on = nullptr;
  const bool isOlder = GetOzmLevel(configuration_, "VekEuclidianParallelComputer::ReportInit") <
                       VekOzmVersionLevel_EuclideanParallel_ReportGeometryLimits;
  return VekConnectComputer::ReportInit(on, on && isOlder ? on->GetLimits() : limits, support, x, param, isUnmoved);
}

void VekEuclidianParallelComputer::RunFor(Kind kind) {
  kind_ = kind;
  VekConnectComputer::Run();
  isSearched_ = true;
  const std::shared_ptr<VekConnectEquation> equation = std::move(system_);
  system_ = CreateEquation(1);
  for (VekBlendTrack& track : tracks_) {
    track.equation = equation;
    if (!found_.empty()) track.init = -1;  // the first start of all counts
  }
  found_.insert(found_.end(), std::make_move_iterator(tracks_.begin()), std::make_move_iterator(tracks_.end()));
}

void VekEuclidianParallelComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  if (!isSearched_) {
    const std::unique_ptr<VekConnectEquation> crossing = CreateEquationFor(Kind::BothSides),
                                              touching = CreateEquationFor(Kind::Touching);
    VekParallelSearch search(sides_[0], sides_[1], *tool_.GetRadiusFunction(1), tool_.FindRadiusBreaks(), *crossing,
                             *touching, domain);
    search.Run();
    crossings_.AddSet(search.GetCrossings(), 0), touches_.AddSet(search.GetTouches(), 0);
    FindRests(search.GetBranchings());
  }
  const auto isAtRest = [this](const double* x) {
    return std::any_of(rests_.begin(), rests_.end(), [&](const VekParallelRest& rest) {
      return rest.kind != VekParallelRest::InPole && MeasureWay(rest, x) <= GetMoment();
    });
  };
  // A march that comes near a crossing may turn into the other branch, so it ends there.
  if (kind_ != Kind::Touching) system_->SetEndPoints(branchings_, 0);
  const VekMathSetOfPointsND& found = kind_ == Kind::Touching ? touches_ : crossings_;
  for (int k = 0; k < found.GetNumberOfPoints(); ++k)
    if (domain.ContainsPoint(found[k], tolerance_.Epsg()) && !isAtRest(found[k]) && IsSolution(found[k]) &&
        IsGoodStart(found[k]) && (kind_ != Kind::BothSides || MeasureReach(found[k]) > tolerance_.Resolution()))
      starts.AddPoint(found[k]), KeepStart(kBySystems, found[k]);
}

// Where the distance is 0 somewhere, both sides are marched by themselves, and nothing rests.
void VekEuclidianParallelComputer::FindRests(const VekMathSetOfPointsND& branchings) {
  if (PassesZero()) {
    branchings_.AddSet(branchings, 0);
    return;
  }
  VekParallelRests rests(factory_, configuration_, sides_, supports_[1].GetSurLimits(), domain_,
                         *tool_.GetRadiusFunction(1), GetReach());
  rests.FindPoles();
  rests.FindCrossings(*system_, branchings);
  rests.FindCentre();
  const auto [low, high] = GetDistances();
  if (high - low <= tolerance_.Resolution()) rests.FindCircles();
  rests_.insert(rests_.end(), rests.GetRests().begin(), rests.GetRests().end());
  branchings_.AddSet(rests.GetCrossings(), 0);
}

// Those of the distance, too, where the parallel turns.
std::vector<double> VekEuclidianParallelComputer::FindKinks(int side) const {
  std::vector<double> kinks = VekConnectComputer::FindKinks(side);
  const double scale = sides_[side].GetParamScale(), aside = 10 * tolerance_.Epsg() / scale;
  for (const double t : tool_.FindRadiusBreaks()) {
    VekMathVector c[2];
    sides_[side].EvalCurve(t * scale, c, 1);
    const VekMathFunctionX& distance = *tool_.GetRadiusFunction(1);
    // What the distance and its slope change by between both places is no jump: in a narrow dip that would be much.
    // Seen from closer by, a smooth bend shows a quarter of what is left.
    const auto evalValue = [&](double way) { return distance.Eval(t + way) - way * distance.EvalFirstDeriv(t + way); };
    const auto evalSlope = [&](double way) {
      return distance.EvalFirstDeriv(t + way) - way * distance.EvalSecondDeriv(t + way);
    };
    const auto measureJump = [&](const auto& eval) {
      return std::fabs(4 * (eval(0.5 * aside) - eval(-0.5 * aside)) - (eval(aside) - eval(-aside))) / 3;
    };
    if (measureJump(evalValue) > tolerance_.Resolution() ||
        measureJump(evalSlope) > VekCornerSine * scale * c[1].Norm())
      kinks.push_back(t * scale);
  }
  // Where a line runs into an arc narrower than the distance, the parallel turns back at once.
  std::vector<double> leaps;
  VekAddFormulaBreaks(sides_[side].GetCurve(), domain_.GetMin(sides_.GetParam(side)) / scale,
                      domain_.GetMax(sides_.GetParam(side)) / scale, leaps);
  for (const double t : leaps) {
    VekMathVector bends[2];
    for (const int i : {0, 1}) {
      VekMathVector c[3];
      sides_[side].EvalCurve((i == 0 ? t - aside : t + aside) * scale, c, 2);
      const double square = c[1].SquareNorm();
      if (square > 0) bends[i] = (c[2] - c[1] * (c[1] * c[2] / square)) / square;
    }
    const double distance = std::fabs(tool_.GetRadiusFunction(1)->Eval(t));
    const bool turnsBack = std::any_of(bends, bends + 2, [&](const VekMathVector& bend) {
      const double size = bend.Norm(), room = 1 + size * tolerance_.Resolution();  // in the centre it rests
      if (!(distance * size > room)) return false;
      const VekMathVector arm = bend * (distance / size);
      return std::min(bends[0] * arm, bends[1] * arm) < 1;
    });
    if (turnsBack) kinks.push_back(t * scale);
  }
  return kinks;
}

std::vector<VekMathInterval> VekEuclidianParallelComputer::FindVaryingStretches(int side) const {
  return side == 0 ? tool_.FindVaryingStretches() : std::vector<VekMathInterval>();
}

// Where the distance reaches the other side of a bent surface by less than the resolution, both parallels there are
// one, and their difference is rounding.
double VekEuclidianParallelComputer::MeasureGap(const double* x) const {
  const double distance = tool_.GetRadiusFunction(1)->Eval(x[0] / sides_[0].GetParamScale());
  return std::fabs((sides_[1].EvalPoint(x + 1) - sides_[0].EvalPoint(x)).Norm() - std::fabs(distance));
}

// How far the distance reaches through a bent surface there: nothing where the circle touches it.
double VekEuclidianParallelComputer::MeasureReach(const double* x) const {
  constexpr double kLeastSine = 1e-3;
  const VekPlace<double> guide = VekPlaceOnCurve(sides_[0], x[0]), place = VekPlaceOnSurface(sides_[1], x + 1);
  const VekTriple<double> arm = place.P - guide.P, section = place.N ^ guide.D;
  const double across = section * arm, square = section * section, length = arm.Norm();
  const bool isPierced = square <= kLeastSine * kLeastSine * (guide.D * guide.D);  // then it goes round that place
  return isPierced || length == 0 ? 0 : across * across / (2 * square * length);
}

// A circle around one place of the guide is no parallel. Where the distance only just reaches the other side of the
// surface, both parallels are one, and their difference is rounding; near a crossing of two branches it is larger.
bool VekEuclidianParallelComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  constexpr double kAtCrossing = 8;  // resolutions
  if (!VekConnectComputer::CheckLength(track) || FindRest(track) == VekBlendFirstRests) return false;
  if (kind_ != Kind::BothSides) return true;
  // A small distance reaches less far everywhere: by half of it where nothing is near.
  const double resolution = tolerance_.Resolution(),
               allowed = MeasureGuide(track) <= GetMoment()
                             ? std::clamp(0.25 * GetReach(), resolution, kAtCrossing * resolution)
                             : resolution;
  // Between two crossings there may be no other point.
  for (int k = 1; k < track.GetNumberOfPoints(); ++k) {
    double middle[3];
    for (int c = 0; c < 3; ++c) middle[c] = std::midpoint(track[k - 1][c], track[k][c]);
    if (std::max(MeasureReach(track[k]), MeasureReach(middle)) > allowed) return true;
  }
  return false;
}

double VekEuclidianParallelComputer::GetMoment() const {
  return VekParallelRests::GetMoment(GetReach(), tolerance_.Resolution());
}

// How far the guide's place moves.
double VekEuclidianParallelComputer::MeasureGuide(const VekMathSetOfPointsND& track) const {
  double way = 0;
  for (int k = 1; k < track.GetNumberOfPoints(); ++k)
    way = std::max(way, (sides_[0].EvalPoint(track[k]) - sides_[0].EvalPoint(track[0])).Norm());
  return way;
}

// Those that lie at the distance, and not where two parallels of the same guide become one.
void VekEuclidianParallelComputer::KeepTouches() {
  const double resolution = tolerance_.Resolution();
  CutWhere([&](const double* x) { return resolution - MeasureGap(x); });
  std::erase_if(tracks_, [&](const VekBlendTrack& track) {
    const double* const middle = (*track.points)[track.points->GetNumberOfPoints() / 2];
    if (MeasureGap(middle) > resolution || MeasureGuide(*track.points) <= GetMoment()) return true;
    const VekMathVector place = sides_[1].EvalPoint(middle + 1);
    return std::any_of(chords_.begin(), chords_.end(), [&](const Chord& chord) {
      return VekDistanceToChord(place - chord.from, chord.to - chord.from) <= GetMoment();
    });
  });
}

// Whether a place lies on the wanted side: 1 or 0, by the host's distance tool, or by the face that holds the guide; -1
// when neither decides it.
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

// Of distances that are not 0 anywhere.
int VekEuclidianParallelComputer::FindWantedSide() const { return GetSide() * (GetDistances()[1] < 0 ? -1 : 1); }

// How far a place lies on the left of the guide.
double VekEuclidianParallelComputer::MeasureAsideOf(const double* x) const {
  const VekBlendSide guide = FindGuide();
  return MeasureAside(guide, VekPlaceOnCurve(guide, x[0]), VekPlaceOnSurface(sides_[1], x + 1), 0);
}

bool VekEuclidianParallelComputer::IsOnWantedSide(const double* x) const {
  const int answer = AskSide(x);
  return answer >= 0 ? answer != 0 : FindWantedSide() * MeasureAsideOf(x) >= 0;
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
  const int side = FindWantedSide();
  if (side == 0 || kind_ != Kind::BothSides) return;
  const auto evalAside = [&](const double* x) { return side * MeasureAsideOf(x); };
  CutWhere(evalAside);
  std::erase_if(tracks_, [&](const VekBlendTrack& track) {
    return evalAside((*track.points)[track.points->GetNumberOfPoints() / 2]) < 0;
  });
}

// Beyond the centre of curvature of its curve a parallel runs back.
void VekEuclidianParallelComputer::CutAtTurns() {
  LeaveEnds();
  LeaveRests();
  VekConnectComputer::CutAtTurns();
  RunUpwards(0);
  if (kind_ == Kind::Touching) {
    KeepTouches();
  } else {
    for (const VekBlendTrack& track : tracks_)
      for (int k = 1; k < track.points->GetNumberOfPoints(); ++k)
        chords_.push_back(
            {sides_[1].EvalPoint((*track.points)[k - 1] + 1), sides_[1].EvalPoint((*track.points)[k] + 1)});
    LeaveWantedSide();
  }
  const auto evalRoom = [this](const double* x) {
    constexpr double kNone = 1e-6;  // of the distance: the parallel rests in the centre
    VekMathVector c[3];
    sides_[0].EvalCurve(x[0], c, 2);
    const VekMathVector arm = sides_[1].EvalPoint(x + 1) - c[0];
    const double room = 1 - c[2] * arm / c[1].SquareNorm(), speed = c[1].Norm();
    if (std::fabs(room) <= kNone) return 0.;
    if (room > 0 || !(speed * (domain_.GetMax(0) - domain_.GetMin(0)) > 2 * tolerance_.Resolution())) return room;
    // A guide may wind by next to nothing, as where it passes right beside a pole: then it has room again on average.
    const double step = tolerance_.Resolution() / speed;
    const double from = std::max(x[0] - step, domain_.GetMin(0)), to = std::min(x[0] + step, domain_.GetMax(0));
    VekMathVector ends[2][2];
    sides_[0].EvalCurve(from, ends[0], 1), sides_[0].EvalCurve(to, ends[1], 1);
    const double speeds[2] = {ends[0][1].Norm(), ends[1][1].Norm()};
    if (!(speeds[0] > 0 && speeds[1] > 0)) return room;
    const double average = 1 - (ends[1][1] / speeds[1] - ends[0][1] / speeds[0]) * arm / (speed * (to - from));
    return average > kNone ? average : room;
  };
  const size_t whole = tracks_.size();
  CutWhere(evalRoom);
  ReachRests();
  RemoveTwins();
  if (tool_.GetCheckTwist() != VekParallelConnectTool::kRefuseTwists) return;
  const auto isTwisted = [&](const VekBlendTrack& track) {
    return track.rest == VekBlendRegular && evalRoom((*track.points)[track.points->GetNumberOfPoints() / 2]) < 0;
  };
  // Where the guide stands still it may bend without limit, so that its parallel runs back for a moment, in which the
  // guide moves about as far. A guide that is such a parallel itself begins with a tip, round which its own one turns.
  const bool isAllTwisted = std::all_of(tracks_.begin(), tracks_.end(), isTwisted);
  std::erase_if(tracks_, [&](const VekBlendTrack& track) {
    constexpr double kLeastSpeed = 1e-3;  // parameters are lengths
    if (isAllTwisted || !isTwisted(track) || MeasureGuide(*track.points) > 2 * GetMoment()) return false;
    const double* const ends[2] = {(*track.points)[0], (*track.points)[track.points->GetNumberOfPoints() - 1]};
    const bool isMoment = (sides_[1].EvalPoint(ends[0] + 1) - sides_[1].EvalPoint(ends[1] + 1)).Norm() <= GetMoment();
    return std::any_of(ends, ends + 2, [&](const double* x) {
      VekMathVector c[2];
      sides_[0].EvalCurve(x[0], c, 1);
      const bool isTip = std::min(x[0] - domain_.GetMin(0), domain_.GetMax(0) - x[0]) <= tolerance_.Epsg();
      return c[1].Norm() <= kLeastSpeed && (isMoment || isTip);
    });
  });
  if (tracks_.size() > whole || std::any_of(tracks_.begin(), tracks_.end(), isTwisted))
    (new VekGeoOpInError("GeoOpInConnectTooLargeOffset_ERR_3050", "VekPelmora"))->Throw(__FILE__, __LINE__);
}
