#include "VekTrackBreaks.h"

#include <algorithm>
#include <functional>
#include <numeric>

#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekSmoothEdge.h"
#include "VekTolerance.h"

// Part of the smallest parameter that counts. A place this far beside a line is certainly on its side.
constexpr double kHair = 1e-3;

bool VekTrackBreaks::Stretch::IsAtEnd(const double* x, double distance) const {
  const double* const end = points[points.GetNumberOfPoints() - 1];
  return std::inner_product(x, x + points.GetDimension(), end, 0.0, std::plus<>(),
                            [](double a, double b) { return (a - b) * (a - b); }) <= distance * distance;
}

void VekTrackBreaks::Stretch::AddEnd(const double* x, const double* tangent, double distance) {
  if (points.GetNumberOfPoints() > 1 && IsAtEnd(x, distance)) points.RemovePoint(points.GetNumberOfPoints() - 1);
  points.AddPointWithVector(x, tangent);
}

VekTrackBreaks::VekTrackBreaks(const VekConnectComputer& computer, const VekTolerance& tolerance, double allowedLength)
    : computer_(computer),
      tolerance_(tolerance),
      allowedLength_(allowedLength),
      beside_(10 * tolerance.Epsg()),
      lengths_(computer.GetSides(), computer.GetLayout().unknowns),
      lines_(computer.GetCurvatureLines()) {
  // A contact that runs along a line never crosses it.
  const VekMathSetOfPointsND& track = *computer.GetResult().points;
  for (const int i : lines_.Find([&](const Line& line) { return GetRangeOn(line, track[0]); })) {
    int k = 0;
    while (k < track.GetNumberOfPoints() && IsOn(lines_[i], track[k])) ++k;
    if (k == track.GetNumberOfPoints()) ignored_.push_back(i);
  }
}

template <class Select>
std::vector<int> VekTrackBreaks::SelectLines(const Select& select) const {
  std::vector<int> found = lines_.Find(select);
  std::erase_if(found, [this](int i) { return std::ranges::binary_search(ignored_, i); });
  return found;
}

// Near a pole, parameters that are far apart may stand for one place: those of a track that runs along a line there are
// exact as lengths only.
bool VekTrackBreaks::IsOn(const Line& line, const double* x) const {
  const double way = std::fabs(line.GetHeight(x)) / line.GetGradient();
  return way <= beside_ || MeasureAcross(line, x) * way <= beside_;
}

// How far the contact on a surface moves when it leaves the line by a parameter of 1. Infinite on other supports.
double VekTrackBreaks::MeasureAcross(const Line& line, const double* x) const {
  for (const VekBlendSide& side : computer_.GetSides()) {
    const int column = computer_.GetSides().GetParam(static_cast<int>(&side - computer_.GetSides().begin()));
    if (column != line.column || !side.GetSurface()) continue;
    const double across[] = {line.line.a / line.GetGradient(), line.line.b / line.GetGradient()};
    const VekBlendContact contact = side.Eval(x + column, false);
    return contact.GetWay(across).Norm();
  }
  return HUGE_VAL;
}

// Holds all parallel lines on which the contact may lie.
VekTrackBreaks::Range VekTrackBreaks::GetRangeOn(const Line& line, const double* x) const {
  constexpr double kForRounding = 2;
  return GetRange(line, x, kForRounding * line.GetGradient() * beside_ / std::min(1., MeasureAcross(line, x)));
}

// The constants of parallel lines above or below which a place lies by a height at most.
VekTrackBreaks::Range VekTrackBreaks::GetRange(const Line& line, const double* x, double height) {
  return std::pair(line.GetAcross(x) - height, line.GetAcross(x) + height);
}

// Returns the whole track, with its points moved off the lines.
VekTrackBreaks::Stretch VekTrackBreaks::GetTrack() const {
  Stretch track(computer_.GetLayout().unknowns);
  track.points = *computer_.GetResult().points;
  track.init = computer_.GetInitIndex(), track.kept = computer_.GetResult().pointsToKeep;
  std::vector<int> fixed = track.kept;
  for (const int end : {0, track.init, track.points.GetNumberOfPoints() - 1})
    if (end >= 0) fixed.push_back(end);
  for (const int point : fixed) {
    // A hair beside a place where branches cross, the solution's own tangent is still noise.
    const bool isSingular = computer_.GetImplicitSystem()->IsSingularPoint(track.points[point]);
    // Each move is tiny, but may lead to another line.
    for (int next = 0; next >= 0;) {
      const std::vector<int> near = SelectLines(
          [&](const Line& line) { return GetRange(line, track.points[point], 2 * beside_ * line.GetGradient()); });
      const auto line = std::ranges::lower_bound(near, next);
      next = line == near.end() ? -1 : *line + 1;
      if (next > 0) MoveOffLine(track.points, point, isSingular, lines_[*line]);
    }
  }
  return track;
}

std::vector<VekTrackBreaks::Stretch> VekTrackBreaks::Cut() const {
  const Stretch track = GetTrack();
  const VekMathSetOfPointsNDWithVectors& points = track.points;
  const int unknowns = points.GetDimension(), end = points.GetNumberOfPoints() - 1;
  std::vector<Stretch> stretches(1, Stretch(unknowns));
  for (int k = 0, last = 0; k <= end; ++k) {
    const bool isKept = std::find(track.kept.begin(), track.kept.end(), k) != track.kept.end();
    const bool isOnLine = !SelectLines([&](const Line& line) { return GetRange(line, points[k], beside_); }).empty();
    if (isOnLine && k > 0 && k < end && k != track.init && !isKept) continue;
    const std::vector<Break> breaks = k > 0 ? FindBreaks(points, last, k) : std::vector<Break>();
    for (const Break& found : breaks) {
      // A support and a spine may break at one place, with nothing between.
      if (stretches.size() > 1 && stretches.back().points.GetNumberOfPoints() == 1 &&
          stretches.back().IsAtEnd(found.before.data(), beside_)) {
        stretches.pop_back();
      } else {
        stretches.back().AddEnd(found.before.data(), found.tangents.data(), beside_);
      }
      stretches.emplace_back(unknowns);
      stretches.back().points.AddPointWithVector(found.after.data(), found.tangents.data() + unknowns);
    }
    double tangent[kVekUnknowns];
    points.GetVector(k, tangent);
    Stretch& stretch = stretches.back();
    // The start may lie just beyond a line: then the stretch begins there.
    const bool isThere = !breaks.empty() && stretch.IsAtEnd(points[k], beside_);
    const int place = stretch.points.GetNumberOfPoints() - isThere;
    if (k == track.init) stretch.init = place;
    if (isKept) stretch.kept.push_back(place);
    if (!isThere) stretch.points.AddPointWithVector(points[k], tangent);
    last = k;
  }
  // Where a track begins or ends on a line, the stretch beyond is empty.
  const auto isNothing = [&](const Stretch& stretch) {
    for (int k = 1; k < stretch.points.GetNumberOfPoints(); ++k)
      if (computer_.MeasureMove(stretch.points[0], stretch.points[k]) > tolerance_.Resolution()) return false;
    return true;
  };
  if (std::any_of(stretches.begin(), stretches.end(), std::not_fn(isNothing))) std::erase_if(stretches, isNothing);
  JoinRing(stretches);
  return stretches;
}

// A ring with breaks begins at one of them, wherever its march did.
void VekTrackBreaks::JoinRing(std::vector<Stretch>& stretches) const {
  const VekBlendTrack& track = computer_.GetResult();
  const Stretch first = stretches.front();
  if (stretches.size() < 2 || !stretches.back().IsAtEnd(first.points[0], tolerance_.Epsg()) ||
      std::max(track.startDiagnostic, track.endDiagnostic) != VekMathStopByStartingPoint)
    return;
  stretches.erase(stretches.begin());
  Stretch& last = stretches.back();
  const int before = last.points.GetNumberOfPoints() - 1;
  last.points.AddSet(first.points, 1);
  if (first.init >= 0) last.init = before + first.init;
  for (const int kept : first.kept) last.kept.push_back(before + kept);
}

// Between two points of the track, in its order.
std::vector<VekTrackBreaks::Break> VekTrackBreaks::FindBreaks(const VekMathSetOfPointsNDWithVectors& track, int first,
                                                              int second) const {
  const auto unknowns = static_cast<size_t>(track.GetDimension());
  std::vector<Break> breaks;
  const std::vector<int> between = SelectLines([&](const Line& line) {
    return Range({line.GetAcross(track[first]), line.GetAcross(track[second])});
  });
  for (const int i : between) {
    const Line& line = lines_[i];
    if (!(line.GetHeight(track[first]) * line.GetHeight(track[second]) < 0)) continue;
    Break found{0, std::vector<double>(unknowns), std::vector<double>(unknowns), std::vector<double>(2 * unknowns)};
    if (!FindBreak(track, first, second, line, found.before.data(), found.after.data(), found.tangents.data()))
      continue;
    for (size_t c = 0; c < unknowns; ++c)
      found.along += (found.after[c] - track[first][c]) * (track[second][c] - track[first][c]);
    breaks.push_back(std::move(found));
  }
  std::sort(breaks.begin(), breaks.end(), [](const Break& a, const Break& b) { return a.along < b.along; });
  // Several lines may give the same leap.
  const auto isNear = [&](const std::vector<double>& a, const std::vector<double>& b) {
    return std::ranges::equal(a, b, [&](double x, double y) { return std::fabs(x - y) <= beside_; });
  };
  const auto isSame = [&](const Break& a, const Break& b) {
    return isNear(a.before, b.before) && isNear(a.after, b.after);
  };
  breaks.erase(std::unique(breaks.begin(), breaks.end(), isSame), breaks.end());
  return breaks;
}

// Whether no line of another support, or spine, passes a place on this one nearer than a length.
bool VekTrackBreaks::IsAlone(const Line& line, const double* x, double length) const {
  return SelectLines([&](const Line& other) {
           return other.column == line.column
                      ? Range()
                      : GetRange(other, x, std::max(beside_ * other.GetGradient(), length / other.length));
         })
      .empty();
}

// Near a place on a line, the point of the solution that lies above it (`side` 1) or below (-1), by less than any
// tolerance, but far more than rounding. The tangent leads upwards with the sense 1, downwards with -1.
bool VekTrackBreaks::EvalBeside(const Line& line, const double* x, int side, int sense, double* place,
                                double* tangent) const {
  return EvalBeside(line, x, side, sense, kHair * tolerance_.Epsg(), place, tangent);
}

// The same at another distance.
bool VekTrackBreaks::EvalBeside(const Line& line, const double* x, int side, int sense, double hair, double* place,
                                double* tangent) const {
  // A contact that nearly runs along the line must go farther to be off it.
  constexpr double kLeastWay = 1e-3;
  const double gradient = line.GetGradient();
  const int unknowns = computer_.GetDomain().GetDimension();
  std::copy_n(x, unknowns, place);
  line.Move(place, side * hair / gradient);
  // Where the track crosses other lines, too, as those of a support and of its spine, the place lies beside all of them
  // only after a first step.
  const int steps = IsAlone(line, x, 0) ? 1 : 3;
  for (int step = 0; step < steps; ++step) {
    if (computer_.GetImplicitSystem()->EvalTangent(place, tangent) != VekMathOK) return false;
    // Where the contact turns a sharp corner, the sense follows from its way over the line, not from the way to the
    // next point.
    const double way = sense * line.GetAcross(tangent) / gradient;
    for (int c = 0; c < unknowns; ++c) {
      if (way < 0) tangent[c] = -tangent[c];
      place[c] = x[c] + tangent[c] * (side * sense * hair / std::max(std::fabs(way), kLeastWay));
    }
  }
  return true;
}

// Where the support stands still at the line, a hair beside it all derivatives are rounding: then farther away, as long
// as the contacts don't move.
bool VekTrackBreaks::EvalClearlyBeside(const Line& line, const double* x, int side, int sense, double* place,
                                       double* tangent) const {
  constexpr double kSlow = 1e-3, kMostMove = 1e-3, kFarther = 10;  // as a speed; resolutions; times
  if (!EvalBeside(line, x, side, sense, place, tangent)) return false;
  double next[kVekUnknowns], way[kVekUnknowns];
  const int unknowns = computer_.GetDomain().GetDimension();
  for (double hair = kFarther * kHair * tolerance_.Epsg(); MeasureAcross(line, place) < kSlow; hair *= kFarther) {
    if (!EvalBeside(line, x, side, sense, hair, next, way) ||
        computer_.MeasureMove(x, next) > kMostMove * tolerance_.Resolution())
      break;
    std::copy_n(next, unknowns, place), std::copy_n(way, unknowns, tangent);
  }
  return true;
}

// A point of the track on a line could count as one on the wrong side. Places where branches cross are known less
// exactly than others.
void VekTrackBreaks::MoveOffLine(VekMathSetOfPointsNDWithVectors& track, int point, bool isSingular,
                                 const Line& line) const {
  const double epsg = tolerance_.Epsg(), gradient = line.GetGradient(), hair = kHair * epsg * gradient;
  if (std::fabs(line.GetHeight(track[point])) > (isSingular ? beside_ * gradient : hair)) return;
  const int last = track.GetNumberOfPoints() - 1;
  for (const int step : {1, -1})
    for (int k = point + step; k >= 0 && k <= last; k += step) {
      const double height = line.GetHeight(track[k]);
      if (std::fabs(height) <= 10 * epsg * gradient) continue;
      const int side = height > 0 ? 1 : -1;
      double place[kVekUnknowns], tangent[kVekUnknowns];
      if (isSingular) {
        // Only the tangent of the track shows which branch it follows. The place never moves back over another line.
        track.GetPointWithVector(point, place, tangent);
        const double across = std::max(std::fabs(line.GetAcross(tangent)), kHair * gradient),
                     way = step * std::clamp((hair - side * line.GetHeight(place)) / across, 0., beside_);
        for (int c = 0; c < track.GetDimension(); ++c) place[c] += way * tangent[c];
      } else {
        double former[kVekUnknowns];
        track.GetVector(point, former);
        if (!EvalBeside(line, track[point], side, side * step, place, tangent)) return;
        // The way over the line says nothing where the contact just touches it.
        if (RunsAlong(line, tangent) && lengths_.Dot(former, tangent) < 0)
          std::transform(tangent, tangent + track.GetDimension(), tangent, std::negate<>());
      }
      track.ReplacePoint(point, place);
      return track.ReplaceVector(point, tangent);
    }
}

bool VekTrackBreaks::RunsAlong(const Line& line, const double* way) const {
  constexpr double kMostSine = 1e-3;
  double gradient = line.line.a * line.line.a / lengths_.GetSquare(line.column);
  if (line.line.b != 0) gradient += line.line.b * line.line.b / lengths_.GetSquare(line.column + 1);
  return std::fabs(line.GetAcross(way)) <= kMostSine * std::sqrt(gradient * lengths_.Dot(way, way));
}

// The track crosses a line of a support between two of its points: gives places a hair before and behind the crossing,
// each in its own patch, with their tangents. False when it doesn't, or goes on smoothly.
bool VekTrackBreaks::FindBreak(const VekMathSetOfPointsNDWithVectors& track, int first, int second, const Line& line,
                               double* before, double* after, double* tangents) const {
  const double *const from = track[first], *const to = track[second];
  const int unknowns = track.GetDimension();
  const double h0 = line.GetHeight(from), h1 = line.GetHeight(to);
  if (!(h0 * h1 < 0)) return false;
  // Marches have a point on each side of a crease already. But a contact may also run along the line, and sway there.
  VekConnectEquation& equation = *computer_.GetImplicitSystem();
  const auto runsOn = [&](int k) {
    constexpr double kBeside = 0.25;  // of the move: half way between two solutions of their own, the equation is off
    double way[kVekUnknowns], tangent[kVekUnknowns], middle[kVekUnknowns], f[kVekUnknowns], worst = 0;
    for (int c = 0; c < unknowns; ++c)
      way[c] = track[k + 1][c] - track[k][c], middle[c] = std::midpoint(track[k][c], track[k + 1][c]);
    for (const int end : {0, 1}) {
      track.GetVector(k + end, tangent);
      const double share = std::sqrt(lengths_.Dot(way, way) / lengths_.Dot(tangent, tangent)) / 8;
      if (!(lengths_.Dot(way, tangent) > 0)) return false;
      for (int c = 0; c < unknowns; ++c) middle[c] += end == 0 ? share * tangent[c] : -share * tangent[c];
    }
    equation.Eval(middle, f);
    for (int c = 0; c + 1 < unknowns; ++c) worst = std::max(worst, std::fabs(f[c]));
    return worst <= kBeside * computer_.MeasureMove(track[k], track[k + 1]);
  };
  for (int k = first; k < second; ++k)
    if (line.GetHeight(track[k]) * line.GetHeight(track[k + 1]) < 0 && IsOn(line, track[k]) &&
        IsOn(line, track[k + 1]) && computer_.MeasureMove(track[k], track[k + 1]) > 10 * allowedLength_ && !runsOn(k)) {
      track.GetPointWithVector(k, before, tangents), track.GetPointWithVector(k + 1, after, tangents + unknowns);
      return true;
    }
  double x[kVekUnknowns], normal[kVekUnknowns] = {};
  line.Move(normal, 1);

  // Beside this step the track may cross the line elsewhere. The right crossing lies ahead of the first point and
  // behind the second, as the track runs there: it may turn back at the line. Else the crossing is searched in smaller
  // and smaller parts.
  const auto isBetween = [&] {
    double ways[2][kVekUnknowns];
    track.GetVector(first, ways[0]), track.GetVector(second, ways[1]);
    const double slack = tolerance_.Epsg();
    return lengths_.Dot(from, x, ways[0]) >= -slack * std::sqrt(lengths_.Dot(ways[0], ways[0])) &&
           lengths_.Dot(x, to, ways[1]) >= -slack * std::sqrt(lengths_.Dot(ways[1], ways[1]));
  };
  double low[kVekUnknowns], high[kVekUnknowns];
  std::copy_n(from, unknowns, low), std::copy_n(to, unknowns, high);
  const auto isOnChord = [&] {
    constexpr double kBeside = 1e-3;
    double chord[kVekUnknowns];
    for (int c = 0; c < unknowns; ++c) chord[c] = high[c] - low[c];
    const double along = lengths_.Dot(low, x, chord), length = lengths_.Dot(chord, chord);
    return along >= -kBeside * length && along <= (1 + kBeside) * length;
  };
  // Where the equations lose a rank, the solver may lead far away along the line. At a sharp turn both points lie close
  // together, but not the way between them.
  double way = 0;
  for (int k = first; k < second; ++k) way += std::sqrt(lengths_.MeasureSquare(track[k], track[k + 1]));
  const auto isNear = [&] {
    constexpr double kFarthest = 10;  // ways; even two are rare
    const double most = kFarthest * kFarthest * way * way;
    return lengths_.MeasureSquare(from, x) <= most && lengths_.MeasureSquare(x, to) <= most;
  };
  constexpr int kHalvings = 20;
  for (int k = 0;; ++k) {
    const double hl = line.GetHeight(low), hh = line.GetHeight(high);
    for (int c = 0; c < unknowns; ++c) x[c] = low[c] + (high[c] - low[c]) * hl / (hl - hh);
    if (equation.SolveSafeOnHyperPlane(computer_.GetDomain(), normal, -line.line.c, x) == VekMathOK && isNear() &&
        (k == 0 ? isBetween() : isOnChord()))
      break;
    double middle[kVekUnknowns], work[kVekUnknowns];
    if (k == kHalvings || equation.ComputeMiddlePoint(low, high, middle, work, computer_.GetDomain(), 0.5) != 0)
      return false;
    std::copy_n(middle, unknowns, line.GetHeight(middle) * h0 > 0 ? low : high);
  }
  // The solver only comes close to the line, but the side of a place must be certain.
  line.Move(x, -line.GetHeight(x) / (line.GetGradient() * line.GetGradient()));
  const int sense = h1 < h0 ? -1 : 1;
  if (!EvalClearlyBeside(line, x, -sense, sense, before, tangents) ||
      !EvalClearlyBeside(line, x, sense, sense, after, tangents + unknowns))
    return false;
  if (FindLeap(line, from, to, x, before, after, tangents)) return true;
  // A solution that runs along the line is another one, which the track only crosses there.
  if (RunsAlong(line, tangents) && RunsAlong(line, tangents + unknowns)) return false;
  // Parameters are measured as lengths in space, on the side where these are longer: on the other one a support may
  // stand still, as drawings do at their corners.
  double weights[kVekUnknowns];
  std::fill_n(weights, unknowns, 1.0);
  const VekBlendSides& sides = computer_.GetSides();
  for (int i = 0; i < sides.GetNumber(); ++i) {
    const int param = sides.GetParam(i);
    std::fill_n(weights + param, sides[i].GetNumberOfParams(), 0.0);
    for (const double* const place : {before, after}) {
      if (sides[i].GetCurve()) {
        VekMathVector derivatives[4];
        sides[i].EvalCurve(place[param], derivatives);
        weights[param] = std::max(weights[param], derivatives[1].SquareNorm());
      } else if (sides[i].GetSurface()) {
        const VekBlendContact contact = sides[i].Eval(place + param, false);
        weights[param] = std::max(weights[param], contact.Pu.SquareNorm());
        weights[param + 1] = std::max(weights[param + 1], contact.Pv.SquareNorm());
      }
    }
  }
  const auto isCorner = [&](const double* from, const double* to) {
    double product = 0, squares[2] = {0, 0};
    for (int c = 0; c < unknowns; ++c) {
      product += weights[c] * from[c] * to[c];
      squares[0] += weights[c] * from[c] * from[c], squares[1] += weights[c] * to[c] * to[c];
    }
    return product < 0 || 1 - product * product / (squares[0] * squares[1]) > VekCornerSine * VekCornerSine;
  };
  if (!isCorner(tangents, tangents + unknowns)) return false;
  if (!line.isOnCurve) return true;
  // Where a curve on a surface crosses a line between patches, its arc over the line bends for a moment as the
  // parameters do. It is none of its corners that both sides don't show, too: as they go on from beside that arc.
  const double aside = GetWayFromArc(line, x);
  double wides[2][kVekUnknowns];
  for (const int side : {-1, 1}) {
    double place[kVekUnknowns], near[kVekUnknowns], far[kVekUnknowns];
    if (!EvalBeside(line, x, side * sense, sense, aside, place, near) ||
        !EvalBeside(line, x, side * sense, sense, 2 * aside, place, far))
      return true;
    for (int c = 0; c < unknowns; ++c) wides[side > 0][c] = 2 * near[c] - far[c];
  }
  return isCorner(wides[0], wides[1]);
}

// How far a place of a curve must be from another one to lie beside the short arc that holds that. In its parameter.
double VekTrackBreaks::GetWayFromArc(const Line& line, const double* x) const {
  constexpr double kLeast = 10, kLongest = 2000;  // in resolutions: of the way, and of such an arc
  double way = kLeast * tolerance_.Resolution() / line.length;
  const VekBlendSides& sides = computer_.GetSides();
  for (int i = 0; i < sides.GetNumber(); ++i) {
    const VekCurve* const curve = sides[i].GetCurve();
    if (!curve || sides.GetParam(i) != line.column) continue;
    const double scale = sides[i].GetParamScale(), at = sides[i].GetOwnParam(x[line.column]);
    const VekCrvLimits arc = curve->GetInternalArcLimits(curve->CreateParam(at).GetArc());
    const double low = at - arc.GetLowParam(), high = arc.GetHighParam() - at;
    if ((low + high) * scale * line.length <= kLongest * tolerance_.Resolution())
      way += scale * std::max({low, high, 0.});
  }
  return way;
}

// At a crease of a support the ball leaves one place and goes on at another, as between two faces: each side of the
// line has its own solution. False where they are one, within the resolution. The track leads between the places `from`
// and `to`.
bool VekTrackBreaks::FindLeap(const Line& line, const double* from, const double* to, const double* x, double* before,
                              double* after, double* tangents) const {
  const int unknowns = computer_.GetDomain().GetDimension();
  const double allowed = allowedLength_, aside = tolerance_.Epsg() / std::max(1., line.length);
  VekConnectEquation& equation = *computer_.GetImplicitSystem();
  // On the line itself, the place of a contact that runs along it is known less exactly.
  double f[2][kVekUnknowns], worst = 0;
  equation.Eval(before, f[0]), equation.Eval(after, f[1]);
  for (int k = 0; k + 1 < unknowns; ++k) worst = std::max(worst, std::fabs(f[1][k] - f[0][k]));
  if (!(worst > allowed)) return false;
  double normal[kVekUnknowns] = {}, places[2][kVekUnknowns], t[2][kVekUnknowns];
  line.Move(normal, 1);
  const double height = line.GetHeight(from);
  constexpr double kFarther = 10;  // than the equation shows, contacts may leap
  const bool isAlone = IsAlone(line, x, kFarther * worst);
  for (int side = 0; side < 2; ++side) {
    const double* const start = isAlone ? x : side == 0 ? from : to;
    std::copy_n(start, unknowns, places[side]);
    // A sheet and its offset have their creases at one place, and the ball leaps over both at once. There the track is
    // followed to the line, so that the place lies on its side of every crease.
    constexpr double kNearer = 1. / 8;
    double way = isAlone ? aside : std::fabs(line.GetHeight(start));
    do {
      way = std::max(aside, kNearer * way);
      const double shift = (height > 0) == (side == 0) ? way : -way;
      if (equation.SolveSafeOnHyperPlane(computer_.GetDomain(), normal, -(line.line.c + shift), places[side]) !=
          VekMathOK)
        return false;
    } while (way > aside);
    if (equation.EvalTangent(places[side], t[side]) != VekMathOK) return false;
    // The leap may go backwards. Only the way over the line counts.
    const double over = line.GetAcross(t[side]);
    for (int c = 0; c < unknowns && over * height > 0; ++c) t[side][c] = -t[side][c];
  }
  if (!(computer_.MeasureMove(places[0], places[1]) > 10 * allowed)) return false;
  for (int side = 0; side < 2; ++side) {
    std::copy_n(places[side], unknowns, side == 0 ? before : after);
    std::copy_n(t[side], unknowns, tangents + side * unknowns);
  }
  return true;
}
