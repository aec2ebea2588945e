#include "VekConnectCutter.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

#include "VekArcInterpol.h"
#include "VekBlendLayout.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectInterpol.h"
#include "VekCurve.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"

// An arc may replace up to 2^kMergeDepth steps of the march.
constexpr int kHalveDepth = 10, kMergeDepth = 10;
// Beside a singular place a track may bend without end: from here on a curvature says nothing. At scale 1.
constexpr double kMaxSquareCurvature = 1e6;
// A tangent that turns by more at one place breaks there: half a degree.
constexpr double kBreakSine = 0.008726535498374;

VekConnectCutter::VekConnectCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekConnectComputer& computer)
    : factory_(factory), configuration_(configuration), computer_(computer) {}

VekConnectCutter::~VekConnectCutter() = default;

void VekConnectCutter::SetPointingData(VekPointingInput input) {
  pointing_ = std::move(input);
  if (!pointing_.objective.empty()) computer_.Complete(pointing_.objective);
}

void VekConnectCutter::Run() {
  arcs_.clear();
  computer_.GetImplicitSystem()->PrepareSections(*computer_.GetResult().points);
  for (Stretch& stretch : CutAtBreaks()) {
    ResolveTurns(stretch);
    Interpolate(stretch);
  }
  FinishArcs();
  if (boundaries_ && callBacks_) DeformTracks(*boundaries_, *callBacks_);
  if (arcs_.empty()) return;
  const bool canPoint = CanPoint();
  if (canPoint && !pointing_.objective.empty() && computer_.GetConfiguration() == VekBlendBallRests)
    isBallBlocked_ = GetOzmLevel(configuration_, "VekConstantFilletCutterSurSur::Run") >=
                     VekOzmVersionLevel_Fillet_PointingBlockedSphere;
  else if (canPoint && !pointing_.objective.empty())
    RunPointingDeformation(false);
  else if (canPoint && pointing_.commonEdge)
    RunInternalPointingPointDeformation();
  for (int end = 0; end < 2; ++end)
    if (isSingular_[end]) SimplifySingularEnd(end);
}

// A march steps over turns that are nothing in the model. Where parameters are no lengths, they may be large in these,
// and the interpolation has to find its way there.
void VekConnectCutter::ResolveTurns(Stretch& stretch) const {
  constexpr double kLeastCosine = 0.9;
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  VekMathSetOfPointsNDWithVectors& points = stretch.points;
  const int unknowns = points.GetDimension();
  double lengths[kRoom];
  computer_.FindLengths(lengths);
  if (std::all_of(lengths, lengths + unknowns, [](double length) { return length == 1; })) return;
  for (int k = 0; k + 1 < points.GetNumberOfPoints();) {
    double ways[2][kRoom], plane[kRoom], middle[kRoom], tangent[kRoom], offset = 0, over = 0;
    double chord = 0, way = 0, turns[3] = {0, 0, 0};
    for (int i = 0; i < 2; ++i) points.GetVector(k + i, ways[i]);
    for (int c = 0; c < unknowns; ++c) {
      const double step = points[k + 1][c] - points[k][c];
      middle[c] = points[k][c] + 0.5 * step, plane[c] = lengths[c] * lengths[c] * step;
      chord += step * step, way += plane[c] * step, offset -= plane[c] * middle[c];
      turns[0] += ways[0][c] * step, turns[1] += ways[1][c] * step, turns[2] += ways[0][c] * ways[1][c];
    }
    const double cosine = std::min({turns[0] / std::sqrt(chord), turns[1] / std::sqrt(chord), turns[2]});
    VekConnectEquation& equation = *computer_.GetImplicitSystem();
    if (cosine >= kLeastCosine || way <= factory_->GetResolution() * factory_->GetResolution() ||
        equation.SolveSafeOnHyperPlane(computer_.GetDomain(), plane, offset, middle) != VekMathOK ||
        equation.EvalTangent(middle, tangent) != VekMathOK) {
      ++k;
      continue;
    }
    // Another branch leads nowhere.
    constexpr double kMostSquare = 0.8;  // of the step, for each of its parts
    double parts[2] = {0, 0};
    for (int c = 0; c < unknowns; ++c) {
      for (int i = 0; i < 2; ++i) parts[i] += std::pow(lengths[c] * (middle[c] - points[k + i][c]), 2);
      over += plane[c] * tangent[c];
    }
    if (std::max(parts[0], parts[1]) > kMostSquare * way) {
      ++k;
      continue;
    }
    for (int c = 0; c < unknowns && over < 0; ++c) tangent[c] = -tangent[c];
    points.InsertPointWithVector(middle, tangent, k + 1);
    stretch.init += stretch.init > k;
    for (int& kept : stretch.kept) kept += kept > k;
  }
}

double VekConnectCutter::GetAllowedLength() const {
  constexpr double kLengthPart = 0.1, kSizePart = 1e-4;  // of the resolution, and of a section
  return std::min(kLengthPart * factory_->GetResolution(), kSizePart * GetSectionSize());
}

std::unique_ptr<VekConnectInterpol> VekConnectCutter::CreateInterpolator() const {
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  if (computer_.GetLayout().angle >= 0)
    return std::make_unique<VekArcInterpol>(configuration_, computer_.GetLayout(), computer_.GetSides(), std::nullopt,
                                            computer_.GetImplicitSystem(), computer_.GetDomain(), GetAllowedLength(),
                                            kAngle, tolerance);
  return std::make_unique<VekConnectInterpol>(configuration_, computer_.GetLayout(), computer_.GetSides(),
                                              computer_.GetImplicitSystem(), computer_.GetDomain(), GetAllowedLength(),
                                              kAngle, tolerance);
}

double VekConnectCutter::GetSectionSize() const {
  return computer_.GetLayout().angle >= 0 ? computer_.GetReach() : std::numeric_limits<double>::infinity();
}

void VekConnectCutter::Interpolate(const Stretch& stretch) {
  const std::unique_ptr<VekConnectInterpol> interpol = CreateInterpolator();
  std::vector<int> exact{keepInit_ ? stretch.init : -1}, rows(stretch.kept.size() + 1, -1);
  exact.insert(exact.end(), stretch.kept.begin(), stretch.kept.end());
  interpol->SetExactPoints(exact.data(), static_cast<int>(exact.size()), rows.data());
  interpol->SetInternalMinLength(factory_->GetResolution());
  interpol->SetPointsRemoval(1);
  interpol->SetMaxDepth(kHalveDepth, kMergeDepth, 0, 0, -1);
  interpol->SetMaxSquareSecondDeriv(kMaxSquareCurvature / factory_->GetToleranceObject().SquareScale());
  interpol->SetSecondDerivToNullIfTooBig(1);
  VekBlendArc arc(interpol->GetDimension(), stretch.points.GetNumberOfPoints());
  if (interpol->Run(stretch.points, arc.params, arc.points, arc.d1, arc.d2) != 0) return;
  arc.initRow = rows[0];
  const size_t known = arcs_.size();
  const VekBlendSides& sides = computer_.GetSides();
  // Of contacts alone nothing else is measured between the rows.
  if (interpol->GetMaxError() > factory_->GetToleranceObject().SquareResolution() ||
      !computer_.GetLayout().HasSurface())
    AddArcs(std::move(arc), *interpol);
  else if (arc.GetNumberOfRows() >= 2)
    arcs_.push_back(std::move(arc));
  for (size_t k = known; k < arcs_.size(); ++k)
    for (int i = 0; i < sides.GetNumber(); ++i)
      if (const double scale = sides[i].GetParamScale(); scale != 1)
        arcs_[k].MultiplyColumn(sides.GetParam(i), 1 / scale);
}

// Without what lies elsewhere between two rows: there the march stepped over a place at which the solution turns off.
// What is left beside such a place may be nothing.
void VekConnectCutter::AddArcs(VekBlendArc arc, const VekConnectInterpol& sections) {
  constexpr int kSamples = 8;
  constexpr double kLost = 3;  // resolutions; a contact may slide a little where the support bends like the ball
  const double allowed = kLost * kLost * factory_->GetToleranceObject().SquareResolution();
  const int last = arc.GetNumberOfRows() - 1;
  std::vector<double> row(static_cast<size_t>(arc.points.GetDimension()));
  const auto isLost = [&](int i) {
    for (int k = 1; k < kSamples; ++k) {
      arc.Eval(std::lerp(arc.GetParam(i), arc.GetParam(i + 1), double(k) / kSamples), row.data());
      if (!(sections.MeasureLengths(row.data()) <= allowed)) return true;
    }
    return false;
  };
  int first = 0;
  for (int i = 0; i <= last; ++i) {
    if (i < last && !isLost(i)) continue;
    if (first == 0 && i == last) {
      if (last > 0) arcs_.push_back(std::move(arc));
      return;
    }
    if (i > first && computer_.MeasureMove(arc.points[first], arc.points[i]) > factory_->GetResolution()) {
      arcs_.push_back(arc.GetRange(arc.GetParam(first), arc.GetParam(i), 0));
      arcs_.back().ShiftToZero();
    }
    first = i + 1;
  }
}

// Part of the smallest parameter that counts: as far beside a line its side is certain.
constexpr double kHair = 1e-3;

// Across a line on a support. That of a curve is a place of it: there may be no second column.
static double GetAcross(const VekSurLine& line, int column, const double* way) {
  return line.a * way[column] + (line.b != 0 ? line.b * way[column + 1] : 0);
}

// How far a contact lies from a line on its support.
static double GetHeight(const VekSurLine& line, int column, const double* x) {
  return GetAcross(line, column, x) - line.c;
}

bool VekConnectCutter::Stretch::IsAtEnd(const double* x, double distance) const {
  const double* const end = points[points.GetNumberOfPoints() - 1];
  return std::inner_product(x, x + points.GetDimension(), end, 0.0, std::plus<>(),
                            [](double a, double b) { return (a - b) * (a - b); }) <= distance * distance;
}

void VekConnectCutter::Stretch::AddEnd(const double* x, const double* tangent, double distance) {
  if (points.GetNumberOfPoints() > 1 && IsAtEnd(x, distance)) points.RemovePoint(points.GetNumberOfPoints() - 1);
  points.AddPointWithVector(x, tangent);
}

std::vector<VekConnectCutter::Stretch> VekConnectCutter::CutAtBreaks() const {
  VekMathSetOfPointsNDWithVectors track = *computer_.GetResult().points;
  std::vector<int> kept = computer_.GetResult().pointsToKeep;
  const int unknowns = track.GetDimension();
  int init = computer_.GetInitIndex();
  // Lines on the supports at which their curvature may jump.
  struct Line {
    VekSurLine line;
    int column;
  };
  std::vector<Line> lines;
  const VekBlendSides& sides = computer_.GetSides();
  for (int i = 0; i < sides.GetNumber(); ++i) {
    const int column = sides.GetParam(i);
    if (const VekCurve* const curve = sides[i].GetCurve()) {
      // A curve on a surface also bends where that does.
      std::vector<double> places;
      VekAddFormulaBreaks(curve, curve->GetMaxLimits().GetLowParam(), curve->GetMaxLimits().GetHighParam(), places);
      // A line is told by two unknowns.
      const bool isLast = column + 1 == unknowns;
      for (const double place : places)
        lines.push_back({{double(!isLast), double(isLast), place * sides[i].GetParamScale()}, column - isLast});
    }
    const VekSurface* const surface = sides[i].GetSurface();
    if (!surface || (surface->GetContinuityAcrossPatches() >= 2 && surface->GetInnerLines(2).empty())) continue;
    std::vector<VekSurLine> found;
    surface->FindLines(found);
    for (const VekSurLine& line : found) lines.push_back({line, column});
  }

  for (int k = 0; k + 1 < track.GetNumberOfPoints(); ++k)
    for (const Line& line : lines) {
      double x[VekMathImplicitSystem::kMaxUnknowns], tangent[VekMathImplicitSystem::kMaxUnknowns];
      if (!FindDip(track, k, line.line, line.column, x, tangent)) continue;
      track.InsertPointWithVector(x, tangent, ++k);
      init += init >= k;
      for (int& row : kept) row += row >= k;
      break;
    }

  // Points on a line say nothing about the sides of it: the next ones do.
  const double beside = 10 * factory_->GetToleranceObject().Epsg();
  const auto isOnLine = [&](int k) {
    return std::any_of(lines.begin(), lines.end(), [&](const Line& line) {
      return std::fabs(GetHeight(line.line, line.column, track[k])) <= beside;
    });
  };
  std::vector<int> rows = kept;
  for (const int end : {0, init, track.GetNumberOfPoints() - 1})
    if (end >= 0) rows.push_back(end);
  for (const int row : rows)
    for (const Line& line : lines) MoveOffLine(track, row, line.line, line.column);
  std::vector<Stretch> stretches(1, Stretch(unknowns));
  for (int k = 0, last = 0; k < track.GetNumberOfPoints(); ++k) {
    const bool isKept = std::find(kept.begin(), kept.end(), k) != kept.end();
    if (k > 0 && k + 1 < track.GetNumberOfPoints() && k != init && !isKept && isOnLine(k)) continue;
    struct Break {
      double along;
      std::vector<double> before, after, tangents;
    };
    std::vector<Break> breaks;
    for (const Line& line : lines) {
      if (k == 0) break;
      const size_t n = static_cast<size_t>(unknowns);
      Break found{0, std::vector<double>(n), std::vector<double>(n), std::vector<double>(2 * n)};
      if (!FindBreak(track, last, k, line.line, line.column, found.before.data(), found.after.data(),
                     found.tangents.data()))
        continue;
      for (int c = 0; c < unknowns; ++c)
        found.along += (found.after[size_t(c)] - track[last][c]) * (track[k][c] - track[last][c]);
      breaks.push_back(std::move(found));
    }
    std::sort(breaks.begin(), breaks.end(), [](const Break& a, const Break& b) { return a.along < b.along; });
    for (const Break& found : breaks) {
      // A support and a spine may break at one place: nothing lies between.
      if (stretches.size() > 1 && stretches.back().points.GetNumberOfPoints() == 1 &&
          stretches.back().IsAtEnd(found.before.data(), beside)) {
        stretches.pop_back();
      } else {
        stretches.back().AddEnd(found.before.data(), found.tangents.data(), beside);
      }
      stretches.emplace_back(unknowns);
      stretches.back().points.AddPointWithVector(found.after.data(), found.tangents.data() + unknowns);
    }
    double tangent[VekMathImplicitSystem::kMaxUnknowns];
    track.GetVector(k, tangent);
    Stretch& stretch = stretches.back();
    // The start may lie just beyond a line: then the stretch begins there.
    const bool isThere = !breaks.empty() && stretch.IsAtEnd(track[k], beside);
    const int place = stretch.points.GetNumberOfPoints() - isThere;
    if (k == init) stretch.init = place;
    if (isKept) stretch.kept.push_back(place);
    if (!isThere) stretch.points.AddPointWithVector(track[k], tangent);
    last = k;
  }
  return stretches;
}

// Near a place on a line, the point of the solution that lies above it (`side` 1) or below (-1), by less than anybody
// measures, but far more than rounding. The tangent leads upwards with the sense 1, downwards with -1.
bool VekConnectCutter::EvalBeside(const VekSurLine& line, int column, const double* x, int side, int sense,
                                  double* place, double* tangent) const {
  // A contact that nearly runs along the line goes farther to be off it.
  constexpr double kLeastWay = 1e-3;
  const double hair = kHair * factory_->GetToleranceObject().Epsg(), gradient = std::hypot(line.a, line.b);
  const int unknowns = computer_.GetDomain().GetDimension();
  std::copy_n(x, unknowns, place);
  place[column] += side * hair * line.a / gradient;
  if (line.b != 0) place[column + 1] += side * hair * line.b / gradient;
  if (computer_.GetImplicitSystem()->EvalTangent(place, tangent) != VekMathOK) return false;
  // Where the contact turns a sharp corner, its way over the line tells the sense, not that to the next point.
  const double way = sense * GetAcross(line, column, tangent) / gradient;
  for (int c = 0; c < unknowns; ++c) {
    if (way < 0) tangent[c] = -tangent[c];
    place[c] = x[c] + tangent[c] * (side * sense * hair / std::max(std::fabs(way), kLeastWay));
  }
  return true;
}

// A point of the track on a line would be taken for one on the wrong side.
void VekConnectCutter::MoveOffLine(VekMathSetOfPointsNDWithVectors& track, int point, const VekSurLine& line,
                                   int column) const {
  const double epsg = factory_->GetToleranceObject().Epsg(), gradient = std::hypot(line.a, line.b);
  if (std::fabs(GetHeight(line, column, track[point])) > kHair * epsg * gradient) return;
  const int last = track.GetNumberOfPoints() - 1;
  for (const int step : {1, -1})
    for (int k = point + step; k >= 0 && k <= last; k += step) {
      const double height = GetHeight(line, column, track[k]);
      if (std::fabs(height) <= 10 * epsg * gradient) continue;
      const int side = height > 0 ? 1 : -1;
      double place[VekMathImplicitSystem::kMaxUnknowns], tangent[VekMathImplicitSystem::kMaxUnknowns];
      if (computer_.GetImplicitSystem()->IsSingularPoint(track[point])) {
        // Where branches cross, the track alone knows its own.
        track.GetPointWithVector(point, place, tangent);
        const double hair = step * kHair * epsg / std::max(std::fabs(GetAcross(line, column, tangent)), kHair);
        for (int c = 0; c < track.GetDimension(); ++c) place[c] += hair * tangent[c];
      } else if (!EvalBeside(line, column, track[point], side, side * step, place, tangent)) {
        return;
      }
      track.ReplacePoint(point, place);
      return track.ReplaceVector(point, tangent);
    }
}

// A step of the march may lead over a line and back. Gives a place beyond it, with its tangent, between the point
// `first` and the next one; false when the track stays on its side.
bool VekConnectCutter::FindDip(const VekMathSetOfPointsNDWithVectors& track, int first, const VekSurLine& line,
                               int column, double* x, double* tangent) const {
  constexpr int kHalvings = 20, kRoom = VekMathImplicitSystem::kMaxUnknowns;
  const int unknowns = track.GetDimension();
  const double least = 10 * factory_->GetToleranceObject().Epsg() * std::hypot(line.a, line.b);
  const int side = GetHeight(line, column, track[first]) < 0 ? -1 : 1;
  double places[2][kRoom], ways[2][kRoom];
  for (int i = 0; i < 2; ++i) track.GetPointWithVector(first + i, places[i], ways[i]);
  for (int k = 0; k < kHalvings; ++k) {
    double chord[kRoom], square = 0, heights[2], slopes[2];  // above the line, and along the chord from 0 to 1
    for (int c = 0; c < unknowns; ++c) chord[c] = places[1][c] - places[0][c], square += chord[c] * chord[c];
    for (int i = 0; i < 2; ++i) {
      const double along = std::inner_product(chord, chord + unknowns, ways[i], 0.0);
      heights[i] = side * GetHeight(line, column, places[i]);
      if (!(heights[i] > 0 && along > 0)) return false;
      slopes[i] = side * GetAcross(line, column, ways[i]) * square / along;
    }
    // It comes no nearer to the line than its tangents do where they meet.
    if (!(slopes[0] < 0 && slopes[1] > 0)) return false;
    const double meet = (heights[1] - slopes[1] - heights[0]) / (slopes[0] - slopes[1]);
    if (heights[0] + slopes[0] * meet > -least) return false;
    VekConnectEquation& equation = *computer_.GetImplicitSystem();
    if (equation.ComputeMiddlePoint(places[0], places[1], x, nullptr, computer_.GetDomain(), 0.5) != 0 ||
        equation.EvalTangent(x, tangent) != VekMathOK)
      return false;
    if (std::inner_product(chord, chord + unknowns, tangent, 0.0) < 0)
      std::transform(tangent, tangent + unknowns, tangent, std::negate<>());
    if (side * GetHeight(line, column, x) < -least) return true;
    const int nearer = side * GetAcross(line, column, tangent) < 0 ? 0 : 1;
    std::copy_n(x, unknowns, places[nearer]), std::copy_n(tangent, unknowns, ways[nearer]);
  }
  return false;
}

// The track crosses a line of a support between two of its points: gives places a hair before and behind the crossing,
// each in its own patch, with their tangents. False when it doesn't, or goes on smoothly.
bool VekConnectCutter::FindBreak(const VekMathSetOfPointsNDWithVectors& track, int first, int second,
                                 const VekSurLine& line, int column, double* before, double* after,
                                 double* tangents) const {
  const double *const from = track[first], *const to = track[second];
  const int unknowns = track.GetDimension();
  const double h0 = GetHeight(line, column, from), h1 = GetHeight(line, column, to);
  if (!(h0 * h1 < 0)) return false;
  VekConnectEquation& equation = *computer_.GetImplicitSystem();
  double x[VekMathImplicitSystem::kMaxUnknowns], normal[VekMathImplicitSystem::kMaxUnknowns] = {};
  normal[column] = line.a;
  if (line.b != 0) normal[column + 1] = line.b;

  // Beside this step the track may cross the line elsewhere. The right crossing lies ahead of the first point and
  // behind the second, as the track runs there: it may turn back at the line. Else it is sought in ever smaller parts.
  const auto isBetween = [&] {
    double ways[2][VekMathImplicitSystem::kMaxUnknowns], ahead = 0, behind = 0;
    track.GetVector(first, ways[0]), track.GetVector(second, ways[1]);
    for (int c = 0; c < unknowns; ++c) ahead += (x[c] - from[c]) * ways[0][c], behind += (to[c] - x[c]) * ways[1][c];
    const double slack = factory_->GetToleranceObject().Epsg();
    return ahead >= -slack && behind >= -slack;
  };
  double low[VekMathImplicitSystem::kMaxUnknowns], high[VekMathImplicitSystem::kMaxUnknowns];
  std::copy_n(from, unknowns, low), std::copy_n(to, unknowns, high);
  const auto isOnChord = [&] {
    constexpr double kBeside = 1e-3;
    double along = 0, length = 0;
    for (int c = 0; c < unknowns; ++c)
      along += (x[c] - low[c]) * (high[c] - low[c]), length += (high[c] - low[c]) * (high[c] - low[c]);
    return along >= -kBeside * length && along <= (1 + kBeside) * length;
  };
  constexpr int kHalvings = 20;
  for (int k = 0;; ++k) {
    const double hl = GetHeight(line, column, low), hh = GetHeight(line, column, high);
    for (int c = 0; c < unknowns; ++c) x[c] = low[c] + (high[c] - low[c]) * hl / (hl - hh);
    if (equation.SolveSafeOnHyperPlane(computer_.GetDomain(), normal, -line.c, x) == VekMathOK &&
        (k == 0 ? isBetween() : isOnChord()))
      break;
    double middle[VekMathImplicitSystem::kMaxUnknowns], work[VekMathImplicitSystem::kMaxUnknowns];
    if (k == kHalvings || equation.ComputeMiddlePoint(low, high, middle, work, computer_.GetDomain(), 0.5) != 0)
      return false;
    std::copy_n(middle, unknowns, GetHeight(line, column, middle) * h0 > 0 ? low : high);
  }
  // The solver comes close to the line; a place must be known to lie before or behind it.
  const double off = GetHeight(line, column, x) / (line.a * line.a + line.b * line.b);
  x[column] -= off * line.a;
  if (line.b != 0) x[column + 1] -= off * line.b;
  const int sense = h1 < h0 ? -1 : 1;
  if (!EvalBeside(line, column, x, -sense, sense, before, tangents) ||
      !EvalBeside(line, column, x, sense, sense, after, tangents + unknowns))
    return false;
  if (FindLeap(line, column, h0, x, before, after, tangents)) return true;
  // Parameters count as the lengths that they stand for.
  double weights[VekMathImplicitSystem::kMaxUnknowns];
  std::fill_n(weights, unknowns, 1.0);
  const VekBlendSides& sides = computer_.GetSides();
  for (int i = 0; i < sides.GetNumber(); ++i) {
    const int param = sides.GetParam(i);
    if (sides[i].GetCurve()) {
      VekMathVector derivatives[4];
      sides[i].EvalCurve(x[param], derivatives);
      weights[param] = derivatives[1].SquareNorm();
    } else if (sides[i].GetSurface()) {
      VekBlendContact contact;
      sides[i].Eval(x + param, false, contact);
      weights[param] = contact.Pu.SquareNorm(), weights[param + 1] = contact.Pv.SquareNorm();
    }
  }
  double product = 0, squares[2] = {0, 0};
  for (int c = 0; c < unknowns; ++c) {
    product += weights[c] * tangents[c] * tangents[unknowns + c];
    for (int side = 0; side < 2; ++side)
      squares[side] += weights[c] * tangents[side * unknowns + c] * tangents[side * unknowns + c];
  }
  return product < 0 || 1 - product * product / (squares[0] * squares[1]) > kBreakSine * kBreakSine;
}

// At a crease of a support the ball leaves one place and goes on at another, as between two faces: each side of the
// line has its own solution. False where they are one, within the resolution.
bool VekConnectCutter::FindLeap(const VekSurLine& line, int column, double height, const double* x, double* before,
                                double* after, double* tangents) const {
  const int unknowns = computer_.GetDomain().GetDimension();
  const double allowed = GetAllowedLength(), aside = factory_->GetToleranceObject().Epsg();
  VekConnectEquation& equation = *computer_.GetImplicitSystem();
  double f[VekMathImplicitSystem::kMaxUnknowns], worst = 0;
  for (const double* const place : {before, after}) {
    equation.Eval(place, f);
    for (int k = 0; k + 1 < unknowns; ++k) worst = std::max(worst, std::fabs(f[k]));
  }
  if (!(worst > allowed)) return false;
  double normal[VekMathImplicitSystem::kMaxUnknowns] = {}, places[2][VekMathImplicitSystem::kMaxUnknowns],
         t[2][VekMathImplicitSystem::kMaxUnknowns];
  normal[column] = line.a;
  if (line.b != 0) normal[column + 1] = line.b;
  for (int side = 0; side < 2; ++side) {
    std::copy_n(x, unknowns, places[side]);
    const double shift = (height > 0) == (side == 0) ? aside : -aside;
    if (equation.SolveSafeOnHyperPlane(computer_.GetDomain(), normal, -(line.c + shift), places[side]) != VekMathOK ||
        equation.EvalTangent(places[side], t[side]) != VekMathOK)
      return false;
    // The leap may go backwards: what counts is the way over the line.
    const double over = GetAcross(line, column, t[side]);
    for (int c = 0; c < unknowns && over * height > 0; ++c) t[side][c] = -t[side][c];
  }
  if (!(computer_.MeasureMove(places[0], places[1]) > 10 * allowed)) return false;
  for (int side = 0; side < 2; ++side) {
    std::copy_n(places[side], unknowns, side == 0 ? before : after);
    std::copy_n(t[side], unknowns, tangents + side * unknowns);
  }
  return true;
}
