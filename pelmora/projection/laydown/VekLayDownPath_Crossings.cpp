// Where a surface runs through itself, a way can leave out what lies between both passes of such a place.

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekBisect.h"
#include "VekCurve.h"
#include "VekLaidImage.h"
#include "VekLayDownPath.h"
#include "VekMultiSurface.h"
#include "VekPCurve.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

static constexpr int kSteps = 30;  // of Newton's method

// A stretch of a way as a line on its surface. Places on it are counted as its image does, or from 0 to 1.
class VekLayDownPath::Trace {
 public:
  Trace(const VekMultiSurface& surfaces, const VekCurve* curve, const VekLaidStretch& laid)
      : stretch(laid), curve_(curve) {
    surface = surfaces.GetSurface(laid.iu, laid.iv, part);
    if (laid.image) image_ = laid.image->Get(), image_->GetLimits().GetExtremities(low, high);
    constexpr int kSamples = 32;
    if (image_) at = VekSpreadOverArcs(image_, low, high, kSamples);
    for (int i = 0; i <= kSamples && !image_; ++i) at.push_back(i / double{kSamples});
    for (const double t : at) points.push_back(Eval(t));
  }

  VekSurParam GetPlace(double t) const {
    VekSurParam place;
    if (image_)
      image_->GetSurParam(image_->CreateParam(t), place);
    else
      place = surface->CreateParam(std::lerp(stretch.uv[0][0], stretch.uv[1][0], t),
                                   std::lerp(stretch.uv[0][1], stretch.uv[1][1], t));
    return place;
  }
  VekMathPoint Eval(double t) const { return surface->EvalPoint(GetPlace(t)); }
  VekMathVector EvalTangent(double t) const {
    if (image_) return image_->EvalFirstDeriv(image_->CreateParam(t));
    VekMathVector su, sv;
    surface->EvalFirstDeriv(GetPlace(t), su, sv);
    return su * (stretch.uv[1][0] - stretch.uv[0][0]) + sv * (stretch.uv[1][1] - stretch.uv[0][1]);
  }
  // The place of the curve that is laid down there.
  double GetParamOnCurve(double t) const {
    if (!image_) return std::lerp(stretch.w[0], stretch.w[1], t);
    VekProjectionCrvSurGen& projection = *stretch.projection;
    projection.BeginningCurve();
    for (int i = 0; i <= stretch.rank; ++i) projection.NextCurve();
    VekCrvParam onImage;
    const auto map = [&](double w) {
      projection.GetMappingParam(curve_->CreateParam(w), onImage);
      return onImage.GetParam();
    };
    return VekBisect(stretch.w[0], stretch.w[1], [&](double w) { return map(w) <= t; }).inside;
  }

  const VekLaidStretch stretch;
  const VekSurface* surface;
  VekSurLimits part;
  double low = 0, high = 1;
  std::vector<double> at;
  std::vector<VekMathPoint> points;
  std::vector<double> cuts;

 private:
  const VekCurve* curve_;
  const VekPCurve* image_ = nullptr;
};

void VekLayDownPath::LeaveOutLoops(std::vector<VekLaidStretch> way) {
  std::vector<Trace> traces;
  for (VekLaidStretch& stretch : way)
    if (!stretch.isPlace && MakeImage(stretch)) traces.emplace_back(*surfaces_, curve_, stretch);
  for (size_t first = 0; first < traces.size(); ++first)
    for (size_t second = first; second < traces.size(); ++second) {
      Trace &a = traces[first], &b = traces[second];
      const auto apart = [&](size_t i, size_t k) { return a.points[i].SquareDistanceTo(b.points[k]); };
      const auto isNearest = [&](size_t i, size_t k) {
        for (size_t m = i > 0 ? i - 1 : 0; m <= std::min(i + 1, a.points.size() - 1); ++m)
          for (size_t n = k > 0 ? k - 1 : 0; n <= std::min(k + 1, b.points.size() - 1); ++n)
            if (apart(m, n) < apart(i, k)) return false;
        return true;
      };
      for (size_t i = 0; i < a.points.size(); ++i)
        for (size_t k = first == second ? i + 2 : 0; k < b.points.size(); ++k)
          if (isNearest(i, k)) ChangeOver(a, a.at[i], b, b.at[k]);
    }
  for (Trace& trace : traces) AddParts(trace);
  Sort();
}

// Finds where the surface below a stretch passes a place of another one, beside a place of each. Gives that place as
// (u, v) on the surface, and on the other stretch.
bool VekLayDownPath::FindPassage(const Trace& a, const Trace& b, double at, double* x) const {
  constexpr double kOther = 10;  // resolutions between two places of a surface
  double low[3], high[3];
  a.part.GetExtremities(low[0], low[1], high[0], high[1]);
  low[2] = b.low, high[2] = b.high, x[2] = at;
  for (int step = 0; step < kSteps; ++step) {
    const VekSurParam place = a.surface->CreateParam(x[0], x[1]), there = b.GetPlace(x[2]);
    VekMathVector su, sv;
    a.surface->EvalFirstDeriv(place, su, sv);
    const VekMathVector along = b.EvalTangent(x[2]), gap = b.Eval(x[2]) - a.surface->EvalPoint(place);
    if (gap.Norm() <= 0.1 * kAbut * resolution_)
      return a.stretch.iu != b.stretch.iu || a.stretch.iv != b.stretch.iv ||
             (su * (there.GetParamU() - x[0]) + sv * (there.GetParamV() - x[1])).Norm() > kOther * resolution_;
    const double volume = (su ^ sv) * along;
    if (volume == 0) return false;
    const double move[3] = {(gap ^ sv) * along / volume, (su ^ gap) * along / volume, -((su ^ sv) * gap) / volume};
    for (int k = 0; k < 3; ++k) x[k] = std::clamp(x[k] + move[k], low[k], high[k]);
  }
  return false;
}

// Cuts two stretches where the surface passes through itself, and joins them: a line leads over the surface of the
// first one to a place of the second one, and while the curve goes on, the way rests there.
void VekLayDownPath::ChangeOver(Trace& a, double near, Trace& b, double at) {
  double x[3];
  a.GetPlace(near).GetParams(x[0], x[1]);
  if (!FindPassage(a, b, at, x)) return;
  const VekMathPoint point = b.Eval(x[2]);
  double foot = near;
  for (int step = 0; step < kSteps; ++step) {
    const VekMathVector along = a.EvalTangent(foot);
    const double square = along.SquareNorm();
    if (square > 0) foot = std::clamp(foot + (point - a.Eval(foot)) * along / square, a.low, a.high);
  }
  const double aside = a.Eval(foot).DistanceTo(point);
  if (aside > reach_.onSurfaces) return;
  a.cuts.push_back(foot), b.cuts.push_back(x[2]);
  const double w[2] = {a.GetParamOnCurve(foot), b.GetParamOnCurve(x[2])};
  VekLaidStretch line{.iu = a.stretch.iu, .iv = a.stretch.iv, .w = {w[0], w[0]}, .isBridge = true};
  a.GetPlace(foot).GetParams(line.uv[0][0], line.uv[0][1]);
  std::copy_n(x, 2, line.uv[1]);
  line.ends[0] = a.Eval(foot), line.ends[1] = point;
  MeasureLine(line, w[0], w[0]);
  if (aside > kAbut * resolution_) stretches_.push_back(line);
  if (GetLength(w[0], w[1]) <= kAbut * resolution_) return;
  VekLaidStretch rest{.iu = a.stretch.iu, .iv = a.stretch.iv, .isPlace = true};
  rest.w[0] = std::min(w[0], w[1]), rest.w[1] = std::max(w[0], w[1]);
  for (const int end : {0, 1}) std::copy_n(x, 2, rest.uv[end]), rest.ends[end] = point;
  MeasureLine(rest, rest.w[0], rest.w[1]);
  stretches_.push_back(rest);
}

// Adds the parts of a stretch between its cuts.
void VekLayDownPath::AddParts(Trace& trace) {
  if (trace.cuts.empty()) return;
  std::vector<double>& cuts = trace.cuts;
  cuts.insert(cuts.end(), {trace.low, trace.high});
  std::sort(cuts.begin(), cuts.end());
  for (size_t from = 0, to = 1; to < cuts.size(); ++to) {
    VekLaidStretch one = trace.stretch;
    for (const int end : {0, 1}) {
      const double t = cuts[end ? to : from];
      trace.GetPlace(t).GetParams(one.uv[end][0], one.uv[end][1]);
      one.ends[end] = trace.Eval(t), one.w[end] = trace.GetParamOnCurve(t);
    }
    const bool isClosed = one.ends[0].DistanceTo(one.ends[1]) <= kAbut * resolution_;
    if (isClosed && trace.Eval(0.5 * (cuts[from] + cuts[to])).DistanceTo(one.ends[0]) <= kAbut * resolution_) continue;
    from = to;
    if (isClosed) continue;  // a loop, which is left out
    if (!one.projection) {
      one.distance = 0;
      MeasureLine(one, one.w[0], one.w[1]);
      stretches_.push_back(one);
      continue;
    }
    const size_t known = stretches_.size();
    ProjectOnCell(one.iu, one.iv, VekCrvLimits(one.w[0], one.w[1], limits_.GetReference()), false, one.distance);
    const auto isOther = [&](const VekLaidStretch& part) {
      return part.ends[0].DistanceTo(one.ends[0]) > resolution_ || part.ends[1].DistanceTo(one.ends[1]) > resolution_;
    };
    const auto first = stretches_.begin() + static_cast<std::ptrdiff_t>(known);
    stretches_.erase(std::remove_if(first, stretches_.end(), isOther), stretches_.end());
  }
}
