#include "VekTrackCutter.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "VekBisect.h"
#include "VekBlendSides.h"
#include "VekConnectEquation.h"
#include "VekFindSignChange.h"
#include "VekMathIntervalND.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

VekTrackCutter::VekTrackCutter(VekConnectEquation& equation, const VekBlendSides& sides,
                               const VekMathIntervalND& domain, const VekTolerance& tolerance)
    : equation_(equation),
      sides_(sides),
      domain_(domain),
      tolerance_(tolerance),
      dimension_(domain.GetDimension()),
      lengths_(sides, dimension_) {}

bool VekTrackCutter::EvalBetween(const double* from, const double* to, double part, double* x, double* tangent) const {
  double work[kVekUnknowns], expected[kVekUnknowns];
  if (equation_.ComputeMiddlePoint(from, to, x, work, domain_, 1 - part) != 0 ||
      equation_.EvalTangent(x, tangent) != VekMathOK)
    return false;
  for (int k = 0; k < dimension_; ++k) expected[k] = std::lerp(from[k], to[k], part);
  if (std::sqrt(lengths_.MeasureSquare(expected, x)) > std::sqrt(lengths_.MeasureSquare(from, to)) + tolerance_.Epsg())
    return false;
  const double along = lengths_.Dot(from, to, tangent);
  for (int k = 0; k < dimension_ && along < 0; ++k) tangent[k] = -tangent[k];
  return true;
}

// Which part of the step lies before the place where the unknown turns back. `sense`: in which it moves from there on.
double VekTrackCutter::FindTurn(const double* from, const double* to, int unknown, double sense) const {
  const auto evalSpeed = [&](double part, double& speed) {
    double x[kVekUnknowns], tangent[kVekUnknowns];
    if (!EvalBetween(from, to, part, x, tangent)) return false;
    speed = tangent[unknown];
    return true;
  };
  double before, behind;
  if (!evalSpeed(0, before) || !evalSpeed(1, behind)) return 1;
  if (before * behind < 0) return VekFindSignChange({0, before}, {1, behind}, evalSpeed);
  return behind * sense > 0 ? 0 : 1;  // at one of the points, up to rounding, or since the track has a corner there
}

// The sense in which the contact on each support moves: at first, and now. 0: not known yet.
struct VekTrackCutter::Senses {
  double first[3] = {}, now[3] = {};
  bool AreSame() const {
    return std::equal(first, first + 3, now, [](double a, double b) { return a * b >= 0; });
  }
};

std::vector<VekBlendTrack> VekTrackCutter::CutAtTurns(const std::vector<int>& curves,
                                                      const VekBlendTrack& track) const {
  const VekMathSetOfPointsNDWithVectors& points = *track.points;
  std::vector<VekBlendTrack> pieces;
  const auto begin = [&] {
    pieces.emplace_back();
    pieces.back().points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
    pieces.back().startCode = pieces.back().endCode = VekBlendTrack::kTurnsBack;
  };
  begin();
  Senses senses;
  for (int k = 0; k < points.GetNumberOfPoints(); ++k) {
    double x[kVekUnknowns], tangent[kVekUnknowns], cut[kVekUnknowns], there[kVekUnknowns];
    points.GetPointWithVector(k, x, tangent);
    const std::vector<double> cuts = FindTurnsBefore(k, curves, track, senses);
    for (const double part : cuts) {
      if (!EvalBetween(points[k - 1], x, part, cut, there)) continue;
      const VekMathSetOfPointsND& piece = *pieces.back().points;
      if (piece.GetNumberOfPoints() == 1 && piece.IsContaining(cut, tolerance_.Epsg())) continue;
      // The track may turn a sharp corner also where the curvature of a curve jumps. Each side then has its own sense.
      if (part == cuts.front()) OrientCut(points, k - 1, -1, cut, there);
      pieces.back().points->AddPointWithVector(cut, there);
      begin();
      if (part == cuts.back()) OrientCut(points, k, 1, cut, there);
      pieces.back().points->AddPointWithVector(cut, there);
    }
    if (cuts.empty() || !pieces.back().points->IsContaining(x, tolerance_.Epsg()))
      pieces.back().points->AddPointWithVector(x, tangent);
  }
  VekBlendTrack &first = pieces.front(), &last = pieces.back();
  first.startDiagnostic = track.startDiagnostic, first.startCode = track.startCode;
  last.endDiagnostic = track.endDiagnostic, last.endCode = track.endCode;

  // A ring that turns back has no end where its march began, unless it turns there.
  double away = 0;
  for (int c = 0; c < dimension_; ++c)
    away = std::max(away, std::fabs(points[0][c] - points[points.GetNumberOfPoints() - 1][c]));
  if (pieces.size() > 1 && away <= tolerance_.Epsg() && senses.AreSame()) {
    last.points->AddSet(*first.points, 1);
    last.endDiagnostic = first.endDiagnostic, last.endCode = first.endCode;
    pieces.erase(pieces.begin());
  }
  return pieces;
}

// In parts of the step that leads to the point: two contacts may turn in one step, and at one place.
std::vector<double> VekTrackCutter::FindTurnsBefore(int point, const std::vector<int>& curves,
                                                    const VekBlendTrack& track, Senses& senses) const {
  constexpr double kLeastSpeed = 1e-7;  // slower contacts rest, for a moment or for good: their sense is rounding
  std::vector<double> turns;
  // A march that ends at a singular point has no reliable sense there.
  if ((point == 0 && track.startDiagnostic == VekMathStopBySingularPoint) ||
      (point + 1 == track.points->GetNumberOfPoints() && track.endDiagnostic == VekMathStopBySingularPoint))
    return turns;
  double x[kVekUnknowns], tangent[kVekUnknowns];
  track.points->GetPointWithVector(point, x, tangent);
  for (const int i : curves) {
    const int param = sides_.GetParam(i);
    VekMathVector c[2];
    sides_[i].EvalCurve(x[param], c, 1);
    if ((i < 2 && track.rest == (i == 0 ? VekBlendFirstRests : VekBlendSecondRests)) ||
        std::fabs(tangent[param]) * c[1].Norm() <= kLeastSpeed * std::sqrt(lengths_.Dot(tangent, tangent)))
      continue;
    if (senses.now[i] * tangent[param] < 0)
      turns.push_back(FindTurn((*track.points)[point - 1], x, param, tangent[param]));
    senses.now[i] = tangent[param];
    if (senses.first[i] == 0) senses.first[i] = senses.now[i];
  }
  std::sort(turns.begin(), turns.end());
  return turns;
}

// Gives the tangent at a cut the sense of the track's point beside it, which comes behind the cut (1) or before (-1).
void VekTrackCutter::OrientCut(const VekMathSetOfPointsNDWithVectors& track, int beside, int way, const double* cut,
                               double* tangent) const {
  constexpr double kOpposite = -0.9;  // the cosine: a smooth track does not turn as far in one step
  double own[kVekUnknowns];
  track.GetVector(beside, own);
  const double size = std::sqrt(lengths_.Dot(tangent, tangent)), ownSize = std::sqrt(lengths_.Dot(own, own));
  if (lengths_.Dot(tangent, own) < kOpposite * size * ownSize &&
      way * lengths_.Dot(cut, track[beside], tangent) <= tolerance_.Epsg() * size)
    std::transform(tangent, tangent + dimension_, tangent, std::negate<>());
}

// Where supports were rounded, they turn by next to nothing between their patches, and a ball that rolls over that has
// no section for a moment. Edges end there, too: so the sign may change in such a gap.
template <class Function>
static double FindSignChange(VekSignSample a, VekSignSample b, const Function& eval) {
  std::optional<double> gap;
  const double found = VekFindSignChange(a, b, [&](double at, double& value) {
    if (eval(at, value)) return true;
    gap = at;
    return false;
  });
  if (!gap) return found;
  constexpr int kHalvings = 30;
  double beside[2];
  for (const int i : {0, 1}) {
    const VekSignSample& end = i == 0 ? a : b;
    const VekBisection edge = VekBisect<kHalvings>(end.at, *gap, [&](double at) {
      double value;
      return eval(at, value) && value * end.value > 0;
    });
    beside[i] = edge.inside;
    if (double value; eval(edge.outside, value)) return edge.inside;
  }
  return beside[0];
}

std::vector<double> VekTrackCutter::FindSignChanges(const VekMathSetOfPointsNDWithVectors& track, int first,
                                                    const Function& function) const {
  constexpr int kDeepest = 12;
  struct Place {
    double part, value, slope;
  };
  const double *const from = track[first], *const to = track[first + 1], way = 10 * tolerance_.Epsg();
  const auto measure = [&, length = std::sqrt(lengths_.MeasureSquare(from, to))](double part, const double* x,
                                                                                 const double* tangent) {
    double beside[kVekUnknowns];
    const double step = way / std::sqrt(lengths_.Dot(tangent, tangent));
    for (int k = 0; k < dimension_; ++k) beside[k] = x[k] + step * tangent[k];
    const double value = function(x);
    return Place{part, value, (function(beside) - value) / way * length};
  };
  const auto evalBetween = [&](double part, double& value) {
    double x[kVekUnknowns], tangent[kVekUnknowns];
    if (!EvalBetween(from, to, part, x, tangent)) return false;
    value = function(x);
    return true;
  };
  std::vector<double> changes;
  const std::function<void(const Place&, const Place&, int)> search = [&](const Place& a, const Place& b, int depth) {
    if (a.value * b.value < 0) {
      changes.push_back(FindSignChange({a.part, a.value}, {b.part, b.value}, evalBetween));
      return;
    }
    const double side = a.value + b.value < 0 ? -1 : 1, width = b.part - a.part;
    if (!(side * a.slope < 0 && side * b.slope > 0) || depth == kDeepest) return;
    const double meet = (b.value - b.slope * width - a.value) / (a.slope - b.slope);
    if (side * (a.value + a.slope * meet) > 0) return;
    const double part = a.part + std::clamp(meet, 0.1 * width, 0.9 * width);
    double x[kVekUnknowns], tangent[kVekUnknowns];
    if (!EvalBetween(from, to, part, x, tangent)) return;
    const Place middle = measure(part, x, tangent);
    search(a, middle, depth + 1), search(middle, b, depth + 1);
  };
  double vectors[2][kVekUnknowns];
  track.GetVector(first, vectors[0]), track.GetVector(first + 1, vectors[1]);
  search(measure(0, from, vectors[0]), measure(1, to, vectors[1]), 0);
  return changes;
}

template <class CutOneStep>
std::vector<VekBlendTrack> VekTrackCutter::Cut(VekBlendTrack track, const CutOneStep& cutStep) const {
  const std::unique_ptr<VekMathSetOfPointsNDWithVectors> points = std::move(track.points);
  const int endDiagnostic = track.endDiagnostic, endCode = track.endCode, init = std::exchange(track.init, -1);
  const std::vector<int> kept = std::exchange(track.pointsToKeep, {});
  Pieces pieces;
  const auto follow = [&](int k) {  // the last point of the last piece is point k of the track
    const int own = pieces.back().points->GetNumberOfPoints() - 1;
    if (k == init) pieces.back().init = own;
    if (std::find(kept.begin(), kept.end(), k) != kept.end()) pieces.back().pointsToKeep.push_back(own);
  };
  double x[kVekUnknowns], tangent[kVekUnknowns];
  points->GetPointWithVector(0, x, tangent);
  pieces.push_back(std::move(track));
  pieces.back().points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
  pieces.back().points->AddPointWithVector(x, tangent), follow(0);
  for (int k = 1; k < points->GetNumberOfPoints(); ++k) {
    cutStep(*points, k - 1, pieces);
    points->GetPointWithVector(k, x, tangent);
    // A cut may lie on a point.
    const VekMathSetOfPointsND& piece = *pieces.back().points;
    if (piece.GetNumberOfPoints() != 1 || !piece.IsContaining(x, tolerance_.Epsg()))
      pieces.back().points->AddPointWithVector(x, tangent);
    follow(k);
  }
  pieces.back().endDiagnostic = endDiagnostic, pieces.back().endCode = endCode;
  return pieces;
}

std::vector<VekBlendTrack> VekTrackCutter::CutWhere(const Function& function, VekBlendTrack track) const {
  return Cut(std::move(track), [&](const VekMathSetOfPointsNDWithVectors& points, int first, Pieces& pieces) {
    CutStep(points, first, function, pieces);
  });
}

std::vector<VekBlendTrack> VekTrackCutter::CutAt(int unknown, const std::vector<double>& values,
                                                 VekBlendTrack track) const {
  auto next = std::ranges::upper_bound(values, (*track.points)[0][unknown]);
  return Cut(std::move(track), [&](const VekMathSetOfPointsNDWithVectors& points, int first, Pieces& pieces) {
    for (; next != values.end() && *next < points[first + 1][unknown]; ++next) {
      VekMathSetOfPointsNDWithVectors step(dimension_);  // from the last cut
      const VekMathSetOfPointsNDWithVectors& piece = *pieces.back().points;
      double x[kVekUnknowns], tangent[kVekUnknowns];
      piece.GetPointWithVector(piece.GetNumberOfPoints() - 1, x, tangent), step.AddPointWithVector(x, tangent);
      points.GetPointWithVector(first + 1, x, tangent), step.AddPointWithVector(x, tangent);
      CutStep(
          step, 0, [unknown, value = *next](const double* at) { return at[unknown] - value; }, pieces);
    }
  });
}

// The last piece ends where the step begins.
void VekTrackCutter::CutStep(const VekMathSetOfPointsNDWithVectors& track, int first, const Function& function,
                             Pieces& pieces) const {
  double x[kVekUnknowns], tangent[kVekUnknowns];
  for (const double part : FindSignChanges(track, first, function)) {
    if (!EvalBetween(track[first], track[first + 1], part, x, tangent)) continue;
    pieces.back().points->AddPointWithVector(x, tangent);
    pieces.back().endDiagnostic = pieces.back().endCode = 0;
    pieces.emplace_back().points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
    pieces.back().points->AddPointWithVector(x, tangent);
  }
}
