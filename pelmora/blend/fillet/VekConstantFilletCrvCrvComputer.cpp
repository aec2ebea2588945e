#include "VekConstantFilletCrvCrvComputer.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "VekConnectSupport.h"
#include "VekConstantFilletCrvCrvEquation.h"
#include "VekConstantFilletCrvCrvInitSystem.h"
#include "VekConstantFilletCrvCrvTurnSystem.h"
#include "VekConstantFilletInterpol.h"
#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathInterval2D.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/framework/VekRaiseIntern.h"

// Slower contacts rest for a moment, or for good: their sense is rounding.
constexpr double kRestingSpeed = 1e-7;

static VekCrvLimits GetCrvLimits(const VekConnectSupport& support) {
  return support.hasLimits ? support.crvLimits : support.curve->GetLimits();
}

VekConstantFilletCrvCrvComputer::VekConstantFilletCrvCrvComputer(const VekBlendInput& input)
    : VekConnectComputer(VekConstantFilletInterpol::kCrvCrv, input),
      edges_(input.edges),
      radius_(static_cast<const VekConstantFilletTool*>(input.tool)->GetRadius()),
      starts_(dimension_) {
  CheckRadius(radius_);
  if (tool_->GetSectionType() == 2)
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation,
                   "Sections that continue the curvature between these supports");
  sides_.UseLengths();
  for (int k = 0; inputInits_ && k < inputInits_->GetNumberOfPoints(); ++k) {
    double x[5];
    inputInits_->GetPoint(k, x);
    sides_.ToSides(x);
    starts_.AddPoint(x);
  }
}

int VekConstantFilletCrvCrvComputer::Run() {
  tracks_.clear();
  VekConstantFilletCrvCrvEquation& balls = SetupSystem();
  for (int k = 0; k < starts_.GetNumberOfPoints(); ++k) Widen(domain_, starts_[k]), Widen(extendedDomain_, starts_[k]);
  const VekMathIntervalND domain = domain_, extendedDomain = extendedDomain_;
  const std::vector<double> ends[2] = {CutAtKinks(0), CutAtKinks(1)};
  for (size_t i = 0; i < ends[0].size(); i += 2)
    for (size_t k = 0; k < ends[1].size(); k += 2) {
      domain_ = domain, extendedDomain_ = extendedDomain;
      for (int support = 0; support < 2; ++support) {
        const size_t at = support == 0 ? i : k;
        const double low = ends[support][at], high = ends[support][at + 1];
        domain_.SetMin(support, low), domain_.SetMax(support, high);
        if (at > 0) extendedDomain_.SetMin(support, low);
        if (at + 2 < ends[support].size()) extendedDomain_.SetMax(support, high);
      }
      MarchPart(balls);
    }
  domain_ = domain, extendedDomain_ = extendedDomain;
  CutResults();
  return 0;
}

void VekConstantFilletCrvCrvComputer::MarchPart(VekConstantFilletCrvCrvEquation& equation) {
  if (!inputInits_) {
    MarchFromAll(equation, ComputeInitPoints(equation));
    const VekMathSetOfPointsND inside = FindStartsInside(equation);
    const size_t known = tracks_.size();
    MarchFromAll(equation, inside);
    for (size_t i = known; i < tracks_.size(); ++i) KeepInnerStart(tracks_[i], inside);
    return;
  }
  VekMathSetOfPointsND starts(dimension_);
  for (int k = 0; k < starts_.GetNumberOfPoints(); ++k)
    if (domain_.ContainsPoint(starts_[k], tolerance_.Epsg())) starts.AddPoint(starts_[k]);
  MarchFromAll(equation, starts);
}

VekConstantFilletCrvCrvEquation& VekConstantFilletCrvCrvComputer::SetupSystem() {
  SetupDomain();
  auto equation =
      std::make_unique<VekConstantFilletCrvCrvEquation>(configuration_, sides_.begin(), edges_, radius_, tolerance_);
  VekConstantFilletCrvCrvEquation& balls = *equation;
  system_ = std::move(equation);
  return balls;
}

// The centre stays within the radius of both curves.
void VekConstantFilletCrvCrvComputer::SetupDomain() {
  VekMathBox box;
  for (int i = 0; i < 2; ++i) {
    const VekCrvLimits limits = GetCrvLimits(supports_[i]), whole = supports_[i].curve->GetMaxLimits();
    const VekCrvLimits& extended = supports_[i].marked ? whole : limits;
    const double scale = sides_[i].GetParamScale();
    domain_.SetMin(i, limits.GetLowParam() * scale), domain_.SetMax(i, limits.GetHighParam() * scale);
    extendedDomain_.SetMin(i, extended.GetLowParam() * scale),
        extendedDomain_.SetMax(i, extended.GetHighParam() * scale);
    VekMathBox own;
    supports_[i].curve->GetBoundingBox(supports_[i].marked ? whole : limits, own);
    box.AddInside(own);
  }
  box.Inflate(2 * radius_);
  double bounds[6];
  box.GetLimits(bounds);
  for (int k = 0; k < 3; ++k)
    for (VekMathIntervalND* domain : {&domain_, &extendedDomain_})
      domain->SetMin(2 + k, bounds[2 * k]), domain->SetMax(2 + k, bounds[2 * k + 1]);
}

VekMathSetOfPointsND VekConstantFilletCrvCrvComputer::ComputeInitPoints(
    const VekConstantFilletCrvCrvEquation& equation) {
  VekMathSetOfPointsND starts(dimension_);
  for (int fixed = 0; fixed < 2; ++fixed)
    for (const double ratio : {0., 1., 0.5}) FindStartsAt(equation, fixed, ratio, starts);
  return starts;
}

// At least one on each blend that the ends don't tell of: on a loop both contacts turn back. Loops all of whose balls
// hold a piece of an edge inside may have none.
VekMathSetOfPointsND VekConstantFilletCrvCrvComputer::FindStartsInside(
    const VekConstantFilletCrvCrvEquation& equation) {
  constexpr int kMaxTurns = 10000;
  VekMathSetOfPointsND starts(dimension_);
  for (int turning = 0; turning < 2; ++turning) {
    VekConstantFilletCrvCrvTurnSystem system(configuration_, sides_[turning], sides_[1 - turning], radius_, tolerance_);
    system.SetMaxNumberOfRoots(kMaxTurns);
    VekMathSetOfPointsND roots(2);
    system.Solve(VekMathInterval2D(domain_.GetInterval(turning), domain_.GetInterval(1 - turning)), roots);
    for (int k = 0; k < roots.GetNumberOfPoints(); ++k) {
      double x[5];
      x[turning] = roots[k][0], x[1 - turning] = roots[k][1];
      system.EvalCentre(roots[k][0], roots[k][1]).GetCoord(x + 2);
      if (!system_->IsSingularPoint(x) && equation.CheckInitOrientation(x)) starts.AddPoint(x);
    }
  }
  return starts;
}

// The ends of the stretches between kinks, two each: there the ball leaps, and a blend ends. It ends a hair before.
std::vector<double> VekConstantFilletCrvCrvComputer::CutAtKinks(int support) const {
  const double aside = 10 * tolerance_.Epsg(), low = domain_.GetMin(support), high = domain_.GetMax(support);
  std::vector<double> borders, ends = {low};
  const double scale = sides_[support].GetParamScale();
  VekAddFormulaBreaks(supports_[support].curve, low / scale, high / scale, borders);
  for (double border : borders) {
    border *= scale;
    if (border - aside <= ends.back() || border + aside >= high) continue;
    VekMathVector before[4], behind[4];
    sides_[support].EvalCurve(border - aside, before), sides_[support].EvalCurve(border + aside, behind);
    if ((before[1] / before[1].Norm() - behind[1] / behind[1].Norm()).Norm() * radius_ > tolerance_.Resolution())
      ends.push_back(border - aside), ends.push_back(border + aside);
  }
  ends.push_back(high);
  return ends;
}

VekMathSetOfPointsND VekConstantFilletCrvCrvComputer::FindBallsAt(const VekConstantFilletCrvCrvEquation& equation,
                                                                  int fixed, double t, bool isReported) const {
  VekConstantFilletCrvCrvInitSystem system(configuration_, sides_[fixed], t, sides_[1 - fixed], radius_, tolerance_);
  VekMathSetOfPointsND roots(2), balls(dimension_);
  system.Solve(VekMathInterval2D(VekMathInterval(0, Vek2PI * radius_), domain_.GetInterval(1 - fixed)), roots);
  for (int k = 0; k < roots.GetNumberOfPoints(); ++k) {
    double x[5];
    x[fixed] = t, x[1 - fixed] = roots[k][1];
    system.EvalCentre(roots[k][0]).GetCoord(x + 2);
    const bool isWanted = isReported ? equation.CheckReportedInit(1 - fixed, x) : equation.CheckInitOrientation(x);
    if (isWanted && !system_->IsSingularPoint(x)) balls.AddPoint(x);
  }
  return balls;
}

// `ratio`: the place within the limits.
void VekConstantFilletCrvCrvComputer::FindStartsAt(const VekConstantFilletCrvCrvEquation& equation, int fixed,
                                                   double ratio, VekMathSetOfPointsND& starts) {
  const double t = (1 - ratio) * domain_.GetMin(fixed) + ratio * domain_.GetMax(fixed);
  const VekMathSetOfPointsND balls = FindBallsAt(equation, fixed, t);
  computedInits_[kBySystems - kByContinuation].AddSet(balls, 0);
  starts.AddSet(balls, 0);
}

bool VekConstantFilletCrvCrvComputer::ReportInit(const VekCurve*, const VekCrvLimits&, int support, double* x, double&,
                                                 bool& isUnmoved) {
  const VekConstantFilletCrvCrvEquation& equation = SetupSystem();
  std::vector<double> given(x, x + dimension_);
  sides_.ToSides(given.data());
  const double resolution = factory_->GetResolution();
  double nearest = -1, nearestCentre = 0;
  for (const int moved : {0, 1}) {
    if (support == 1 - moved) continue;
    const VekMathVector from = sides_[moved].EvalPoint(&given[size_t(moved)]);
    const VekMathSetOfPointsND balls = FindBallsAt(equation, 1 - moved, given[size_t(1 - moved)], true);
    for (int k = 0; k < balls.GetNumberOfPoints(); ++k) {
      const double distance = (sides_[moved].EvalPoint(balls[k] + moved) - from).Norm();
      const double centre = (VekMathVector(balls[k] + 2) - VekMathVector(&given[2])).Norm();
      // Two balls often touch at one place: then the centre tells which is meant.
      if (nearest >= 0 && distance > nearest - resolution &&
          (distance > nearest + resolution || centre >= nearestCentre))
        continue;
      nearest = distance, nearestCentre = centre;
      std::copy_n(balls[k], dimension_, x);
      sides_.ToSupports(x);
    }
  }
  isUnmoved = nearest >= 0 && nearest < resolution;
  return nearest >= 0;
}

// Starts on the same sides of the faces are marched together.
void VekConstantFilletCrvCrvComputer::MarchFromAll(VekConstantFilletCrvCrvEquation& equation,
                                                   const VekMathSetOfPointsND& starts) {
  VekMathSetOfPointsND left(starts);
  while (left.GetNumberOfPoints() > 0) {
    equation.KeepSides(left[0]);
    VekMathSetOfPointsND together(dimension_), others(dimension_);
    for (int k = 0; k < left.GetNumberOfPoints(); ++k)
      (k == 0 || equation.IsOnKeptSides(left[k]) ? together : others).AddPoint(left[k]);
    March(together);
    left = others;
  }
}

// The solution between two points of a track that lie close together, with its tangent.
bool VekConstantFilletCrvCrvComputer::EvalBetween(const double* from, const double* to, double part, double* x,
                                                  double* tangent) {
  double work[5], along = 0;
  if (system_->ComputeMiddlePoint(from, to, x, work, extendedDomain_, 1 - part) != 0 ||
      system_->EvalTangent(x, tangent) != VekMathOK)
    return false;
  for (int k = 0; k < dimension_; ++k) along += tangent[k] * (to[k] - from[k]);
  for (int k = 0; k < dimension_ && along < 0; ++k) tangent[k] = -tangent[k];
  return true;
}

// Which part of the step lies before the place where the contact turns back.
double VekConstantFilletCrvCrvComputer::FindReversal(const double* from, const double* to, int contact) {
  // False position: the speed of the contact is nearly linear there.
  constexpr int kSteps = 50;
  constexpr double kClose = 1e-12;
  double low = 0, high = 1, x[5], tangent[5];
  if (!EvalBetween(from, to, 0, x, tangent)) return 1;
  double atLow = tangent[contact];
  if (!EvalBetween(from, to, 1, x, tangent)) return 1;
  double atHigh = tangent[contact];
  if (atLow * atHigh >= 0) return atLow == 0 ? 0 : 1;
  for (int step = 0, last = 0; step < kSteps && high - low > kClose; ++step) {
    const double part = low + (high - low) * atLow / (atLow - atHigh);
    if (!EvalBetween(from, to, part, x, tangent)) break;
    const double speed = tangent[contact];
    if (std::fabs(speed) <= kClose) return part;
    if (speed * atHigh > 0) {
      high = part, atHigh = speed;
      if (last == 1) atLow /= 2;
      last = 1;
    } else {
      low = part, atLow = speed;
      if (last == -1) atHigh /= 2;
      last = -1;
    }
  }
  return (low + high) / 2;
}

void VekConstantFilletCrvCrvComputer::CutResults() {
  constexpr int kCut = 8;
  std::vector<VekBlendTrack> pieces;
  endCodes_.clear();
  const auto& balls = static_cast<const VekConstantFilletCrvCrvEquation&>(*system_);
  for (VekBlendTrack& track : tracks_) {
    const VekMathSetOfPointsNDWithVectors& points = *track.points;
    const size_t first = pieces.size();
    const auto begin = [&] {
      pieces.emplace_back();
      pieces.back().points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
    };
    // The tangent at a cut, for the side of the track's point `next`. `sense`: 1 when that comes behind the cut.
    const auto orient = [&](const double* at, double* vector, int next, int sense) {
      constexpr double kOpposite = -0.9;  // a smooth track does not turn as far in one step
      double own[5], cosine = 0, along = 0;
      points.GetVector(next, own);
      for (int c = 0; c < 5; ++c) cosine += vector[c] * own[c], along += sense * vector[c] * (points[next][c] - at[c]);
      if (cosine < kOpposite && along <= tolerance_.Epsg()) std::transform(vector, vector + 5, vector, std::negate<>());
    };
    begin();
    pieces.back().startDiagnostic = track.startDiagnostic;
    double senses[2] = {0, 0};
    for (int k = 0; k < points.GetNumberOfPoints(); ++k) {
      double x[5], tangent[5], cut[5], there[5];
      points.GetPointWithVector(k, x, tangent);
      // Behind points[k - 1], as parts of the step; both contacts may turn in one step, and at one place.
      std::vector<double> cuts;
      for (int i = 0; i < 2; ++i) {
        VekMathVector c[4];
        sides_[i].EvalCurve(x[i], c);
        if (track.configuration == (i == 0 ? VekBlendFirstRests : VekBlendSecondRests) ||
            std::fabs(tangent[i]) * c[1].Norm() <= kRestingSpeed)
          continue;
        if (senses[i] * tangent[i] < 0) cuts.push_back(FindReversal(points[k - 1], x, i));
        senses[i] = tangent[i];
      }
      std::sort(cuts.begin(), cuts.end());
      for (const double part : cuts) {
        if (!EvalBetween(points[k - 1], x, part, cut, there)) continue;
        const VekMathSetOfPointsND& piece = *pieces.back().points;
        if (piece.GetNumberOfPoints() == 1 && piece.IsContaining(cut, tolerance_.Epsg())) continue;
        // Where the curvature of an edge jumps, too, the track may turn a sharp corner: each side has its own sense.
        if (part == cuts.front()) orient(cut, there, k - 1, -1);
        pieces.back().points->AddPointWithVector(cut, there);
        begin();
        if (part == cuts.back()) orient(cut, there, k, 1);
        pieces.back().points->AddPointWithVector(cut, there);
      }
      if (cuts.empty() || !pieces.back().points->IsContaining(x, tolerance_.Epsg()))
        pieces.back().points->AddPointWithVector(x, tangent);
    }
    pieces.back().endDiagnostic = track.endDiagnostic;
    endCodes_.resize(pieces.size(), {kCut, kCut});
    const auto explain = [&](int diagnostic, int point) {
      return diagnostic == VekMathStopByUserConstraint ? balls.GetFacesBeside(points[point]) : 0;
    };
    endCodes_[first][0] = explain(track.startDiagnostic, 0);
    endCodes_.back()[1] = explain(track.endDiagnostic, points.GetNumberOfPoints() - 1);
    // What is left beside a cut may be too short for a piece: the one before or behind ends there.
    for (size_t i = pieces.size(); i-- > first;) {
      if (CheckLength(*pieces[i].points)) {
        pieces[i].configuration = FindConfiguration(*pieces[i].points);
        continue;
      }
      if (i > first)
        endCodes_[i - 1][1] = endCodes_[i][1];
      else if (i + 1 < pieces.size())
        endCodes_[i + 1][0] = endCodes_[i][0];
      pieces.erase(pieces.begin() + static_cast<std::ptrdiff_t>(i));
      endCodes_.erase(endCodes_.begin() + static_cast<std::ptrdiff_t>(i));
    }
  }
  tracks_ = std::move(pieces);
}

void VekConstantFilletCrvCrvComputer::GetResultEndCodes(int& start, int& end) const {
  GetResult();
  start = endCodes_[static_cast<size_t>(current_)][0], end = endCodes_[static_cast<size_t>(current_)][1];
}

int VekConstantFilletCrvCrvComputer::GetInitIndex() const {
  const VekMathSetOfPointsND& track = *GetResult().points;
  int index = track.GetNumberOfPoints() / 2;
  if (starts_.GetNumberOfPoints() == 1 && track.IsContaining(starts_[0], tolerance_.Epsg()))
    track.DistanceMin(starts_[0], index);
  return index;
}
