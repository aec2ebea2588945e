#include "VekProjectionCrvSurResultCurve.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekFindGreatest.h"
#include "VekFollowEdgeCurves.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekMathDirection.h"
#include "VekMathInterruption.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekMathVector2D.h"
#include "VekPConic.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekProjectInDirectionCrvSurMapX.h"
#include "VekProjectionInterpol.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "VekTolerance.h"

namespace {

constexpr double kArcTolerance = 0.1;  // resolutions
constexpr double kStraightTolerance = 0.01;
constexpr double kRimTolerance = 1;
constexpr int kPairsOfArc = 4;

VekProjectionTrack SampleImage(const VekProjectionPair& pair, const VekPCurve* image, const VekCrvParam& low,
                               const VekCrvParam& high) {
  // The image runs as the curve does, though not at the same speed: only its ends have known parameters.
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(3);
  for (const double share : {0., 0.5, 1.}) {
    VekCrvParam at;
    at.SetParam(share, low, high);
    const VekSurParam place = image->GetSurParam(at);
    double x[3], none[3] = {};
    place.GetParams(x[0], x[1]);
    x[2] = std::lerp(pair.onCurve.GetLowParam(), pair.onCurve.GetHighParam(), share);
    if (share == 0.5) pair.SolveAt(x[2], x);
    track->AddPointWithVector(x, none);
  }
  return track;
}

// The mean angle between the tangents of neighbours among so many places of a curve. No two are as far apart as two
// others, so that they do not all lie at the same places of their windings.
double GetMeanTurn(const VekCurve& curve, double start, double end, int steps) {
  double sum = 0;
  VekMathVector before = curve.EvalFirstDeriv(curve.CreateParam(start));
  for (int i = 1; i <= steps; ++i) {
    VekMathInterruption::Check();
    const double share = (i - 0.5 * std::fmod(0.618 * i * i, 1)) / steps;
    const VekMathVector next = curve.EvalFirstDeriv(curve.CreateParam(std::lerp(start, end, share)));
    sum += std::atan2((before ^ next).Norm(), before * next);
    before = next;
  }
  return sum / steps;
}

// Places that show where a part of a curve rises and falls: some on each arc and on each winding, and more where the
// curve is much faster than elsewhere.
std::vector<double> ChooseSamples(const VekCurve& curve, const VekCrvLimits& limits) {
  constexpr int kLeastSamples = 16, kHalvings = 12;
  constexpr int kMostSamples = 1 << 24;  // on a million turns: no curve that means something has more
  constexpr double kMostTurn = 0.5;      // radians: a helix has many turns in one arc
  constexpr double kLong = 2;            // times the mean length between two places
  double start, end, length = 0;
  limits.GetExtremities(start, end);
  int count = kLeastSamples;
  while (count < kMostSamples && GetMeanTurn(curve, start, end, count) > kMostTurn) count *= 2;
  const auto eval = [&](double w) { return curve.EvalPoint(curve.CreateParam(w)); };
  std::vector<std::pair<double, VekMathPoint>> even;
  for (const double w : VekSpreadOverArcs(&curve, start, end, count)) {
    even.emplace_back(w, eval(w));
    if (even.size() > 1) length += even.back().second.DistanceTo(even[even.size() - 2].second);
  }
  std::vector<double> samples = {start};
  const auto add = [&](const auto& self, const auto& from, const auto& to, int depth) -> void {
    if (depth > 0 && from.second.DistanceTo(to.second) > kLong * length / static_cast<double>(even.size() - 1)) {
      const double w = std::midpoint(from.first, to.first);
      const std::pair middle(w, eval(w));
      self(self, from, middle, depth - 1), self(self, middle, to, depth - 1);
    } else {
      samples.push_back(to.first);
    }
  };
  for (size_t i = 1; i < even.size(); ++i) add(add, even[i - 1], even[i], kHalvings);
  return samples;
}

}  // namespace

// The arcs of an interpolated image, until its pairs are found.
struct VekProjectionCrvSurResultCurve::Arcs {
  VekMathSetOfPointsND params{1}, points{3}, first{3}, second{3};
  std::optional<VekProjectionInterpol> interpol;
};

VekProjectionCrvSurResultCurve::VekProjectionCrvSurResultCurve(std::shared_ptr<const VekProjectionPair> pair,
                                                               VekProjectionTrack track)
    : pair_(std::move(pair)), track_(std::move(track)) {}

VekProjectionCrvSurResultCurve::VekProjectionCrvSurResultCurve(std::shared_ptr<const VekProjectionPair> pair,
                                                               VekPCurve* image, const VekCrvParam& low,
                                                               const VekCrvParam& high)
    : pair_(std::move(pair)),
      track_(SampleImage(*pair_, image, low, high)),
      image_(image),
      isExact_(true),
      orientation_(low <= high ? 1 : -1),
      onCurve_{pair_->onCurve.GetLowParam()},
      onImage_{low.GetParam()} {
  if (orientation_ > 0) AddPairsOfArcs(VekCrvLimits(low, high, 1));
  const double ends[2] = {pair_->onCurve.GetHighParam(), high.GetParam()};
  if (orientation_ > 0)
    EndPairs(ends[0], ends[1]);
  else
    onCurve_.push_back(ends[0]), onImage_.push_back(ends[1]);
  isConicOfEdge_ = pair_->curve->IsATypeOf(VekEdgeCurve::kType) && dynamic_cast<const VekPConic*>(image_);
}

VekProjectionCrvSurResultCurve::~VekProjectionCrvSurResultCurve() {
  if (!isKept_) pair_->factory->Remove(image_);
}

double VekProjectionCrvSurResultCurve::GetDistance() {
  if (distance_ < 0) distance_ = MeasureDistance();
  return distance_;
}

bool VekProjectionCrvSurResultCurve::ComesWithin(double length) const {
  if (!isExact_) return VekComesWithin(*pair_, *track_, length);
  constexpr int kSamples = 16;
  double start, end, x[3], none[3] = {};
  GetLimitsOnCurve().GetExtremities(start, end);
  VekMathSetOfPointsNDWithVectors places(3);
  std::copy_n((*track_)[0], 3, x);
  for (const double w : VekSpreadOverArcs(pair_->curve, start, end, kSamples))
    if (pair_->SolveAt(w, x)) places.AddPointWithVector(x, none);
  return VekComesWithin(*pair_, places, length);
}

// The track does not show how the curve rises and falls above the surface, so the distance is measured on each arc of
// the curve.
double VekProjectionCrvSurResultCurve::MeasureDistance() const {
  const auto measure = [&](double w) {
    double x[3];
    if (!isExact_) return VekEvalTrack(*pair_, *track_, w, x) ? pair_->GetDistance(x) : 0;
    std::copy_n((*track_)[1], 3, x);
    return pair_->SolveAt(w, x) ? pair_->GetDistance(x) : 0;
  };
  std::vector<VekKnownValue> heights;
  for (const double w : ChooseSamples(*pair_->curve, GetLimitsOnCurve())) heights.push_back({w, measure(w)});
  constexpr double kLeast = 0.01;  // resolutions
  return VekFindGreatest(measure, heights, kLeast * pair_->resolution).value;
}

VekCrvLimits VekProjectionCrvSurResultCurve::GetLimitsOnCurve() const {
  const double low = (*track_)[0][2], high = (*track_)[track_->GetNumberOfPoints() - 1][2];
  return VekCrvLimits(low, high, pair_->curve->GetParamReference());
}

void VekProjectionCrvSurResultCurve::GetUVWExtremities(double start[3], double end[3]) const {
  track_->GetPoint(0, start), track_->GetPoint(track_->GetNumberOfPoints() - 1, end);
}

void VekProjectionCrvSurResultCurve::GetMiddle(double x[3]) const {
  const int n = track_->GetNumberOfPoints();
  if (n > 2)
    track_->GetPoint((n - 1) / 2, x);
  else if (!pair_->SolveBetween((*track_)[0], (*track_)[1], 0.5, x))
    track_->GetPoint(0, x);
}

bool VekProjectionCrvSurResultCurve::IsClosed() const {
  double ends[2][3], middle[3];
  GetUVWExtremities(ends[0], ends[1]), GetMiddle(middle);
  const VekMathPoint start = pair_->EvalFoot(ends[0]);
  return start.DistanceTo(pair_->EvalFoot(ends[1])) <= pair_->resolution &&
         start.DistanceTo(pair_->EvalFoot(middle)) > pair_->resolution;
}

// The line of the parameter plane along which the image runs; `tolerance` in resolutions.
std::optional<VekProjectionCrvSurResultCurve::Line> VekProjectionCrvSurResultCurve::FindLine(double tolerance) const {
  Line line;
  double ends[2][3];
  GetUVWExtremities(ends[0], ends[1]);
  for (const int end : {0, 1}) std::copy_n(ends[end], 2, line.ends[end]);
  if (IsStraight(line, tolerance)) return line;
  // Close beside a pole a way to it may turn aside: the parameter around the pole has hardly any length there. It
  // counts as that of the place farthest from all poles.
  const auto getWayToPoles = [&](const double* x) {
    double way = HUGE_VAL;
    for (const VekProjectionPair::Pole& pole : pair_->poles)
      way = std::min(way, pole.point.DistanceTo(pair_->EvalFoot(x)));
    return way;
  };
  if (pair_->poles.empty()) return std::nullopt;
  int farthest = 0;
  for (int i = 1; i < track_->GetNumberOfPoints(); ++i)
    if (getWayToPoles((*track_)[i]) > getWayToPoles((*track_)[farthest])) farthest = i;
  const int around = 1 - pair_->poles[0].k;
  bool isMoved = false;
  for (const int end : {0, 1}) {
    double moved[3] = {ends[end][0], ends[end][1], 0};
    moved[around] = (*track_)[farthest][around];
    if (getWayToPoles(ends[end]) <= 2 * pair_->resolution &&
        pair_->EvalFoot(ends[end]).DistanceTo(pair_->EvalFoot(moved)) <=
            std::max(tolerance, kArcTolerance) * pair_->resolution)
      line.ends[end][around] = moved[around], isMoved = true;
  }
  return isMoved && IsStraight(line, tolerance) ? std::optional(line) : std::nullopt;
}

// Whether the image keeps to a line, without turning back.
bool VekProjectionCrvSurResultCurve::IsStraight(const Line& line, double tolerance) const {
  const int n = track_->GetNumberOfPoints();
  const double *a = line.ends[0], *b = line.ends[1];
  const double chord[2] = {(b[0] - a[0]) * pair_->speed[0], (b[1] - a[1]) * pair_->speed[1]};
  const double length = std::hypot(chord[0], chord[1]), allowed = tolerance * pair_->resolution;
  if (length <= pair_->resolution) return false;
  double former = 0;
  const auto isOnLine = [&](const double* x) {
    const double d[2] = {(x[0] - a[0]) * pair_->speed[0], (x[1] - a[1]) * pair_->speed[1]};
    const double along = (d[0] * chord[0] + d[1] * chord[1]) / length;
    if (along < former - allowed) return false;
    former = along;
    // Small patches can be a thousand times as fast as the surface is on average, and beside a pole it stands still.
    const double share = along / length, onLine[2] = {std::lerp(a[0], b[0], share), std::lerp(a[1], b[1], share)};
    const double away = pair_->EvalFoot(x).DistanceTo(pair_->EvalFoot(onLine));
    return away <= allowed || (away <= std::max(tolerance, kArcTolerance) * pair_->resolution &&
                               std::fabs(d[0] * chord[1] - d[1] * chord[0]) / length <= allowed);
  };
  // Where the curve passes beside the surface by less than the resolution, there is no solution to be found between two
  // places on a border.
  const auto isOnBorder = [&](const double* from, const double* to, double* x) {
    for (int k = 0; k < 2; ++k)
      if (from[k] == to[k] && (from[k] == pair_->domain.GetMin(k) || from[k] == pair_->domain.GetMax(k)))
        return pair_->GetMiss(x) <= allowed ||
               (!pair_->direction && pair_->SolveOnLine(k, 2, x) && pair_->GetMiss(x) <= allowed);
    return false;
  };
  // Between two places the image may turn back and forth again. There it is nearly a cubic, as the tangents show.
  const auto turnsBack = [&](int i) {
    constexpr int kParts = 8;
    constexpr double kClearly = 0.5;  // resolutions
    double way = 0, ends[2], most = 0;
    for (int k = 0; k < 3; ++k) way = std::hypot(way, ((*track_)[i + 1][k] - (*track_)[i][k]) * pair_->speed[k]);
    for (const int end : {0, 1}) {
      double t[3];
      track_->GetVector(i + end, t);
      for (int k = 0; k < 3; ++k) t[k] *= pair_->speed[k];
      ends[end] = way * (t[0] * chord[0] + t[1] * chord[1]) / (length * std::hypot(t[0], t[1], t[2]));
    }
    const double step = (((*track_)[i + 1][0] - (*track_)[i][0]) * pair_->speed[0] * chord[0] +
                         ((*track_)[i + 1][1] - (*track_)[i][1]) * pair_->speed[1] * chord[1]) /
                        length;
    for (int part = 1; part <= kParts; ++part) {
      const double s = part / double{kParts},
                   at = s * s * (3 - 2 * s) * step + s * (1 - s) * ((1 - s) * ends[0] - s * ends[1]);
      if (at < most - kClearly * pair_->resolution) return true;
      most = std::max(most, at);
    }
    return false;
  };
  constexpr int kLeastSamples = 16;
  const int parts = 1 + kLeastSamples / n;
  for (int i = 0; i + 1 < n; ++i) {
    constexpr double kClose = 3;  // resolutions: beside a pole tangents tell nothing of the way between such places
    if (turnsBack(i) &&
        pair_->EvalFoot((*track_)[i]).DistanceTo(pair_->EvalFoot((*track_)[i + 1])) > kClose * pair_->resolution)
      return false;
    for (int k = 1; k <= parts; ++k) {
      const double *from = (*track_)[i], *to = (*track_)[i + 1], share = k / static_cast<double>(parts);
      double x[3];
      for (int j = 0; j < 3; ++j) x[j] = k == parts ? to[j] : std::lerp(from[j], to[j], share);
      // Where an imported surface is narrow, rounding may lead the solution far beyond a border.
      const auto isFoot = [&] { return pair_->GetRounding() > 0 && pair_->GetMiss(x) <= allowed; };
      if (k < parts && !isOnBorder(from, to, x) && !isFoot() && !pair_->SolveBetween(from, to, share, x)) return false;
      if (!isOnLine(x)) return false;
    }
  }
  return true;
}

bool VekProjectionCrvSurResultCurve::RunsAlongBorder() const {
  const int n = track_->GetNumberOfPoints();
  for (int k = 0; k < 2; ++k)
    for (const double border : {pair_->domain.GetMin(k), pair_->domain.GetMax(k)}) {
      const auto isBeside = [&](const double* x) {  // also where the surface is narrow
        double foot[3] = {x[0], x[1], x[2]};
        foot[k] = border;
        return std::fabs(x[k] - border) * pair_->speed[k] <= kRimTolerance * pair_->resolution ||
               pair_->EvalFoot(x).DistanceTo(pair_->EvalFoot(foot)) <= kRimTolerance * pair_->resolution;
      };
      int i = 0;
      while (i < n && isBeside((*track_)[i])) ++i;
      if (i == n) return true;
    }
  return false;
}

// Pairs must be dense enough to separate a foot from others that the curve may have nearby.
void VekProjectionCrvSurResultCurve::AddPair(double onCurve, double onImage) {
  if (!onCurve_.empty() && (onCurve <= onCurve_.back() + pair_->GetLeastOnCurve() || onImage <= onImage_.back()))
    return;
  onCurve_.push_back(onCurve), onImage_.push_back(onImage);
}

void VekProjectionCrvSurResultCurve::EndPairs(double onCurve, double onImage) {
  while (onCurve_.size() > 1 && (onCurve_.back() >= onCurve - pair_->GetLeastOnCurve() || onImage_.back() >= onImage))
    onCurve_.pop_back(), onImage_.pop_back();
  onCurve_.push_back(onCurve), onImage_.push_back(onImage);
}

// Many exact images have the arcs of the curve, and run through each as the curve does. On a curve that winds, pairs at
// the arcs then separate one passage from the next.
void VekProjectionCrvSurResultCurve::AddPairsOfArcs(const VekCrvLimits& onImage) {
  double ends[2], imageEnds[2];
  int first, last, imageFirst, imageLast;
  pair_->onCurve.GetLocalExtremities(ends[0], ends[1], first, last);
  onImage.GetLocalExtremities(imageEnds[0], imageEnds[1], imageFirst, imageLast);
  if (last - first != imageLast - imageFirst) return;
  const auto getPart = [](const VekCurve& curve, int arc, int from, int to, const double* limits) {
    const VekCrvLimits whole = curve.GetArcLimits(arc);
    return std::pair(arc == from ? limits[0] : whole.GetLow().GetLocalParam(),
                     arc == to ? limits[1] : whole.GetHigh().GetLocalParam());
  };
  double x[3];
  std::copy_n((*track_)[0], 3, x);
  for (int i = 0; i <= last - first; ++i) {
    const auto part = getPart(*pair_->curve, first + i, first, last, ends);
    const auto imagePart = getPart(*image_, imageFirst + i, imageFirst, imageLast, imageEnds);
    for (int k = 0; k < kPairsOfArc; ++k) {
      const double share = k / double{kPairsOfArc};
      const VekCrvParam at = pair_->curve->CreateParam(std::lerp(part.first, part.second, share), first + i);
      const VekCrvParam on = image_->CreateParam(std::lerp(imagePart.first, imagePart.second, share), imageFirst + i);
      if (pair_->SolveAt(at.GetParam(), x) &&
          image_->EvalPoint(on).DistanceTo(pair_->EvalFoot(x)) <= kArcTolerance * pair_->resolution)
        AddPair(at.GetParam(), on.GetParam());
    }
  }
}

// A curve that runs on the surface already, or on one with the same parameters, as an offset, keeps its form.
VekPCurve* VekProjectionCrvSurResultCurve::CopyOwnImage() {
  const VekCurve* const curve = VekFollowEdgeCurves(pair_->curve);
  if (!curve || !curve->IsATypeOf(VekPCurve::kType)) return nullptr;
  const auto& own = static_cast<const VekPCurve&>(*curve);
  const auto isOn = [&](const double* x) {
    const VekSurParam place = own.GetSurParam(own.CreateParam(x[2]));
    const double y[3] = {place.GetParamU(), place.GetParamV(), x[2]};
    return pair_->GetLengthOnSurface(x, y) <= kStraightTolerance * pair_->resolution;
  };
  const int n = track_->GetNumberOfPoints();
  for (int i = 0; i < n; ++i) {
    const auto isOnBefore = [&](double share) {
      double x[3];
      return pair_->SolveBetween((*track_)[i - 1], (*track_)[i], share, x) && isOn(x);
    };
    if (!isOn((*track_)[i]) || (i > 0 && !VekHoldsBetween(isOnBefore))) return nullptr;
  }
  VekMathTransformation1D toImage;
  VekPCurve* const image = own.CreateTransformed(pair_->factory, pair_->surface, VekMathTransformation2D(), toImage);
  if (!image) return nullptr;
  const double end = (*track_)[n - 1][2];
  image->SetLimits(VekCrvLimits(toImage.Apply((*track_)[0][2]), toImage.Apply(end), image->GetParamReference()));
  for (int i = 0; i + 1 < n; ++i)
    for (int part = 0; part < kPairsOfArc; ++part) {
      const double w = std::lerp((*track_)[i][2], (*track_)[i + 1][2], part / double{kPairsOfArc});
      AddPair(w, toImage.Apply(w));
    }
  EndPairs(end, toImage.Apply(end));
  return image;
}

VekPCurve* VekProjectionCrvSurResultCurve::CreatePLine(const Line& way) {
  VekSurface* const surface = pair_->surface;
  const double *a = way.ends[0], *b = way.ends[1];
  VekTemporary<VekPCurve> line(
      pair_->factory->CreatePLine(surface->CreateParam(a[0], a[1]), surface->CreateParam(b[0], b[1]), surface));
  if (!line) return nullptr;
  line_ = {line->GetLimits().GetLowParam(), line->GetLimits().GetHighParam()};
  return line.release();
}

VekPCurve* VekProjectionCrvSurResultCurve::CreatePCurve() {
  VekSurface* const surface = pair_->surface;
  const int n = track_->GetNumberOfPoints();
  // Rounding has moved places of the surface along it, too, and those of the curve.
  constexpr double kRounded = 3, kMostRounded = 1;
  const double rounding = std::min(kRounded * pair_->GetRounding() / pair_->resolution, kMostRounded);
  if (const auto line = FindLine(std::max(kStraightTolerance, rounding))) return CreatePLine(*line);
  if (VekPCurve* const image = CopyOwnImage()) return image;
  // The image of a rim winds about the border, by less than the resolution: the border stands for it.
  if (RunsAlongBorder())
    if (const auto line = FindLine(kRimTolerance)) return CreatePLine(*line);
  arcs_ = std::make_unique<Arcs>();
  auto& [params, points, first, second, interpol] = *arcs_;
  double middle[3];
  GetMiddle(middle);
  // First as few arcs as possible; where that is not good enough, one between any two places of the track.
  VekMathIntervalND part = pair_->GetSmoothPart(middle);
  for (int i = 0; i < n; ++i)
    if (!part.ContainsPoint((*track_)[i])) part = pair_->domain;  // it was joined
  // An image along a border may leave it between two places, by less than the resolution.
  for (int k = 0; k < 2; ++k) {
    if (part.GetMin(k) == pair_->domain.GetMin(k)) part.SetMin(k, pair_->wide.GetMin(k));
    if (part.GetMax(k) == pair_->domain.GetMax(k)) part.SetMax(k, pair_->wide.GetMax(k));
  }
  for (const bool isSparse : {true, false}) {
    interpol.emplace(*pair_, part, kArcTolerance * pair_->resolution);
    interpol->SetInternalMinLength(pair_->resolution);
    constexpr int kInsertions = 16, kRemovals = 3;  // halvings of an arc: a kink takes arcs of about a resolution
    interpol->SetMaxDepth(kInsertions, kRemovals, 0, 0, -1);
    interpol->SetSkipAll(isSparse), interpol->SetPointsRemoval(isSparse);
    if (interpol->Run(*track_, params, points, first, second) != 0) continue;
    error_ = interpol->GetWorstError();
    if (error_ <= pair_->resolution) break;
  }
  // Close beside a pole an arc may leave the branch altogether. Where the whole curve is near the surface, its distance
  // to the image shows that.
  const double near = 1000 * pair_->resolution;
  if (params.GetNumberOfPoints() < 2 || (distance_ >= 0 && distance_ <= near && !StaysWithin(2 * near))) {
    arcs_.reset();
    return nullptr;
  }
  return pair_->factory->CreatePSpline(params, points, first, second, 0, 1, surface);
}

template <class Visit>
bool VekProjectionCrvSurResultCurve::VisitArcs(const Visit& visit) {
  auto& [params, points, first, second, interpol] = *arcs_;
  for (int i = 0; i + 1 < params.GetNumberOfPoints(); ++i) {
    const double length = params[i + 1][0] - params[i][0];
    interpol->ComputeQuintic(points[i], first[i], second[i], points[i + 1], first[i + 1], second[i + 1], length);
    for (int part = 0; part < kPairsOfArc; ++part) {
      const double at = length * part / kPairsOfArc;
      double x[3], along[3];
      interpol->EvalQuintic(at, x, along);
      if (!visit(i, part, at, x, along)) return false;
    }
  }
  return true;
}

bool VekProjectionCrvSurResultCurve::StaysWithin(double length) {
  return VisitArcs([&](int, int part, double, const double* x, const double*) {
    return part == 0 || pair_->GetDistance(x) <= length;
  });
}

void VekProjectionCrvSurResultCurve::FindPairsOfLine() {
  const auto [low, high] = *line_;
  const int n = track_->GetNumberOfPoints();
  const double *a = (*track_)[0], *b = (*track_)[n - 1];
  const int k = std::fabs(b[0] - a[0]) * pair_->speed[0] > std::fabs(b[1] - a[1]) * pair_->speed[1] ? 0 : 1;
  for (int i = 1; i < n; ++i) {
    double x[3];
    track_->GetPoint(i - 1, x);  // known also where the branch cannot be solved, as at a touching end
    for (int part = 0; part < kPairsOfArc; ++part)
      if (part == 0 || pair_->SolveBetween((*track_)[i - 1], (*track_)[i], part / double{kPairsOfArc}, x))
        AddPair(x[2], std::lerp(low, high, (x[k] - a[k]) / (b[k] - a[k])));
  }
  EndPairs(b[2], high);
  line_.reset();
}

// An edge runs through its conic at a speed of its own: its ends alone don't tell one half of the arc from the other.
void VekProjectionCrvSurResultCurve::FindPairsOfConic() {
  constexpr int kPairs = 16;
  const std::vector<double> onCurve = std::exchange(onCurve_, {onCurve_.front()}),
                            onImage = std::exchange(onImage_, {onImage_.front()});
  double x[3];
  std::copy_n((*track_)[0], 3, x);
  for (int i = 1; i < kPairs; ++i) {
    const double w = std::lerp(onCurve.front(), onCurve.back(), i / double{kPairs});
    VekCrvParam at;
    if (!pair_->SolveAt(w, x) || !image_->InvertPoint(pair_->EvalFoot(x), image_->GetLimits(), at)) continue;
    const double least = pair_->GetLeastOnImage();
    if ((at.GetParam() - onImage_.back()) * orientation_ > least &&
        (onImage.back() - at.GetParam()) * orientation_ > least)
      onCurve_.push_back(w), onImage_.push_back(at.GetParam());
  }
  onCurve_.push_back(onCurve.back()), onImage_.push_back(onImage.back());
  isConicOfEdge_ = false;
}

// The pairs of an image that was made here: only its mapping needs them.
void VekProjectionCrvSurResultCurve::FindPairs() {
  if (line_) FindPairsOfLine();
  if (isConicOfEdge_) FindPairsOfConic();
  if (!arcs_) return;
  const VekMathSetOfPointsND &params = arcs_->params, &points = arcs_->points;
  const int last = params.GetNumberOfPoints() - 1;
  double worst = 0;
  VisitArcs([&](int i, int part, double at, double* x, const double* along) {
    if (part == 0) {
      AddPair(points[i][2], params[i][0]);
      meanError_ += worst / last, worst = 0;
      return true;
    }
    const double place[3] = {x[0], x[1], x[2]};
    const VekMathPoint onArc = pair_->EvalFoot(x);
    if (!pair_->SolveOnPlane(pair_->domain, along, place, x)) return true;
    // In a tight bend the foot found may belong to a distant place of the curve.
    if (x[2] > points[i][2] && x[2] < points[i + 1][2]) AddPair(x[2], params[i][0] + at);
    worst = std::max(worst, pair_->EvalFoot(x).DistanceTo(onArc));
    return true;
  });
  meanError_ += worst / last;
  EndPairs(points[last][2], params[last][0]);
  arcs_.reset();
}

VekPCurve* VekProjectionCrvSurResultCurve::GetPCurve(bool keep) {
  if (!image_) image_ = CreatePCurve();
  isKept_ = isKept_ || (keep && image_);
  return image_;
}

double VekProjectionCrvSurResultCurve::GetMeanError() {
  FindPairs();
  return meanError_;
}

// --- The mapping

std::unique_ptr<VekMapX> VekProjectionCrvSurResultCurve::CreateMapX() {
  if (!GetPCurve(false)) return nullptr;
  FindPairs();
  std::unique_ptr<VekMapX> map = MakeMap();
  constexpr int kMostRounds = 12;
  std::vector<bool> isGood(onCurve_.size(), isExact_);
  for (int round = 0; !isMapped_ && round < kMostRounds && AddMissingPairs(*map, isGood); ++round) map = MakeMap();
  isMapped_ = true;
  return map;
}

std::unique_ptr<VekMapX> VekProjectionCrvSurResultCurve::MakeMap() {
  const int n = static_cast<int>(onCurve_.size());
  const double limit = pair_->tolerance.Resolution() + GetDistance();
  if (pair_->direction)
    return std::make_unique<VekProjectInDirectionCrvSurMapX>(
        pair_->curve, GetLimitsOnCurve(), image_, image_->GetLimits(), VekMathDirection(*pair_->direction), limit, n,
        onCurve_.data(), onImage_.data(), 1, pair_->configuration.Get());
  return std::make_unique<VekProjectCrvSurMapX>(pair_->curve, GetLimitsOnCurve(), image_, image_->GetLimits(), limit, n,
                                                onCurve_.data(), onImage_.data(), 1, pair_->configuration.Get());
}

// How the image passes a foot: its tangent, made unit, and whether the foot is its nearest place to the curve around
// there or the farthest one.
VekProjectionCrvSurResultCurve::Passage VekProjectionCrvSurResultCurve::GetPassage(double onCurve,
                                                                                   double onImage) const {
  VekMathPoint q;
  VekMathVector q1, q2;
  image_->Eval(image_->CreateParam(onImage), VekCrvEvalCommand::EvalUpToSecondDerivative, &q, &q1, &q2);
  VekMathVector gap = q - pair_->curve->EvalPoint(pair_->curve->CreateParam(onCurve));
  if (pair_->direction)
    for (VekMathVector* v : {&gap, &q1, &q2})
      *v = *v - (*v * *pair_->direction / pair_->direction->SquareNorm()) * *pair_->direction;
  const double speed = q1.Norm();
  return {speed > 0 ? q1 * (1 / speed) : q1, speed * speed + gap * q2 > 0};
}

// Between two pairs the mapping looks along the image for a foot, and may take another one than that of the branch.
// That can happen where nearest feet give way to farthest ones, and where the image nearly stops and turns.
bool VekProjectionCrvSurResultCurve::AddMissingPairs(const VekMapX& map, std::vector<bool>& isGood) {
  constexpr double kSharp = 0.7;  // cosine
  constexpr double kNear = 0.5;   // resolutions
  const double least = 10 * pair_->GetLeastOnCurve();
  const auto isUnclear = [&](size_t i) {
    const Passage from = GetPassage(onCurve_[i], onImage_[i]), to = GetPassage(onCurve_[i + 1], onImage_[i + 1]);
    return from.isNearest != to.isNearest || from.tangent * to.tangent < kSharp;
  };
  std::vector<double> onCurve, onImage;
  std::vector<bool> isStillGood;
  for (size_t i = 0; i + 1 < onCurve_.size(); ++i) {
    onCurve.push_back(onCurve_[i]), onImage.push_back(onImage_[i]), isStillGood.push_back(true);
    if (isGood[i] || onCurve_[i + 1] - onCurve_[i] < least) continue;
    const bool mayMiss = isUnclear(i);
    for (const double share : {0.5, 0.2, 0.8, 0.05, 0.95}) {
      const double w = std::lerp(onCurve_[i], onCurve_[i + 1], share);
      double x[3], at = std::lerp(onImage_[i], onImage_[i + 1], share);
      if (!VekEvalTrack(*pair_, *track_, w, x)) continue;
      const auto misses = [&] {
        const VekMathPoint found = image_->EvalPoint(image_->CreateParam(map.Eval(w)));
        return found.DistanceTo(pair_->EvalFoot(x)) > kNear * pair_->resolution;
      };
      if ((!mayMiss && !misses()) || !FindOnImage(x, onImage_[i], onImage_[i + 1], at)) continue;
      onCurve.push_back(w), onImage.push_back(at);
      isStillGood.back() = false, isStillGood.push_back(false);
      break;
    }
  }
  const bool hasNew = onCurve.size() + 1 > onCurve_.size();
  onCurve.push_back(onCurve_.back()), onImage.push_back(onImage_.back()), isStillGood.push_back(true);
  onCurve_ = std::move(onCurve), onImage_ = std::move(onImage), isGood = std::move(isStillGood);
  return hasNew;
}

double VekProjectionCrvSurResultCurve::GetParamOnImage(double w) {
  if (!GetPCurve(false)) return 0;
  FindPairs();
  const size_t next =
      static_cast<size_t>(std::clamp<long>(std::upper_bound(onCurve_.begin(), onCurve_.end(), w) - onCurve_.begin(), 1,
                                           static_cast<long>(onCurve_.size()) - 1));
  double x[3];
  if (w <= onCurve_.front()) return onImage_.front();
  if (w >= onCurve_.back()) return onImage_.back();
  std::copy_n((*track_)[0], 3, x);
  if (!(isExact_ ? pair_->SolveAt(w, x) : VekEvalTrack(*pair_, *track_, w, x))) return CreateMapX()->Eval(w);
  const double share = (w - onCurve_[next - 1]) / (onCurve_[next] - onCurve_[next - 1]);
  double at = std::lerp(onImage_[next - 1], onImage_[next], share);
  FindOnImage(x, onImage_[next - 1], onImage_[next], at);
  // The pairs of an exact image may lie far apart.
  if (isExact_ &&
      image_->EvalPoint(image_->CreateParam(at)).DistanceTo(pair_->EvalFoot(x)) > kArcTolerance * pair_->resolution)
    return CreateMapX()->Eval(w);
  return at;
}

// The parameter strictly between two others at which the image passes a place of the surface: the one nearest to
// `at`, as an image that turns sharply passes by twice.
bool VekProjectionCrvSurResultCurve::FindOnImage(const double* x, double low, double high, double& at) const {
  if (low > high) std::swap(low, high);  // an exact image may run the other way
  double from = low, to = high;
  // Lengths on the surface there. Beside a pole one parameter may have next to none.
  constexpr double kLeast = 1e-6;
  VekMathVector sides[2];
  pair_->surface->EvalFirstDeriv(pair_->surface->CreateParam(x[0], x[1]), sides[0], sides[1]);
  double metric[2][2];
  for (const int k : {0, 1})
    for (const int l : {0, 1})
      metric[k][l] = sides[k] * sides[l] + (k == l ? kLeast * pair_->speed[k] * pair_->speed[k] : 0);
  const auto look = [&](double s, double& slope) {
    VekSurParam place;
    VekMathVector2D along, bend;
    image_->EvalUV(image_->CreateParam(s), VekCrvEvalCommand::EvalUpToSecondDerivative, &place, &along, &bend);
    double uv[2], sum = 0;
    place.GetParams(uv[0], uv[1]);
    slope = 0;
    for (const int k : {0, 1})
      for (const int l : {0, 1}) {
        sum += metric[k][l] * (uv[k] - x[k]) * along[l];
        slope += metric[k][l] * (along[k] * along[l] + (uv[k] - x[k]) * bend[l]);
      }
    return sum;
  };
  for (int i = 0; i < 60; ++i) {
    double slope;
    const double sum = look(at, slope);
    if (std::fabs(sum) <= 1e-14 * (std::fabs(at) + high - low) * slope) break;  // a step that rounding swallows
    (sum < 0 ? from : to) = at;
    double next = slope > 0 ? at - sum / slope : from;
    if (!(next > from && next < to)) next = 0.5 * (from + to);
    const double step = std::fabs(next - at);
    at = next;
    if (step <= 1e-15 * (std::fabs(at) + high - low)) break;
  }
  const double least = pair_->GetLeastOnImage();
  return at > low + least && at < high - least;
}
