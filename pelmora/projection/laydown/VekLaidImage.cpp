/*
 * Measures how far a laid image and the given curve are apart, and removes the image at the end
 * unless it was given. MeasureFrom samples both curves and runs along each in turn, asking the
 * other for its distance. SampledCurve remembers the sample nearest to the last point, so that
 * points asked for in order are answered by a short local search, with a search of the whole piece
 * only where that result is too large.
 */
#include "VekLaidImage.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekCrvLimits.h"
#include "VekGeoFactory.h"
#include "VekMathChord.h"
#include "VekPCurve.h"
#include "VekSpreadOverArcs.h"
#include "VekToleranceOf.h"

VekLaidImage::~VekLaidImage() {
  if (!isGiven_) factory_->Remove(image_);
}

namespace {

// A piece of a curve with samples, for distances from points that run along it.
class SampledCurve {
 public:
  SampledCurve(const VekCurve* curve, double low, double high)
      : curve_(curve), params_(VekSpreadOverArcs(curve, low, high, kSteps)) {
    for (const double w : params_) points_.push_back(Eval(w));
  }
  size_t GetCount() const { return points_.size(); }
  double GetParam(size_t i) const { return params_[i]; }
  VekMathPoint Eval(double w) const { return curve_->EvalPoint(curve_->CreateParam(w)); }

  double FindNearest(const VekMathPoint& point) {
    for (size_t i = 0; i < points_.size(); ++i)
      if (IsNearer(point, i)) near_ = i;
    return GetParam(near_);
  }
  // Searches from the place that was nearest to the last point. Where the result is farther than `enough`, searches the
  // whole piece.
  double GetDistance(const VekMathPoint& point, double enough) {
    constexpr size_t kAhead = 8;
    // Looks at 8 samples on either side and goes on from the best until it stays the same: from 10
    // the window is 2 to 18, and if 18 is best, 10 to 26 comes next. The first pass always runs,
    // since `near_` is never the count.
    for (size_t from = points_.size(); from != near_;) {
      from = near_;
      for (size_t i = from - std::min(from, kAhead); i < std::min(from + kAhead + 1, points_.size()); ++i)
        if (IsNearer(point, i)) near_ = i;
    }
    const double distance = Refine(point);
    // Any distance found is that to a real point of the curve, so the true one cannot be larger.
    // Only a result above `enough` may be due to a wrong local minimum.
    if (distance <= enough) return distance;
    return std::min(distance, SearchEverywhere(point));
  }

 private:
  static constexpr int kSteps = 64;
  // Between the samples, too, where the curve may be much faster than elsewhere, or turn sharply.
  double SearchEverywhere(const VekMathPoint& point) {
    struct Chord {
      double distance;
      size_t first;
    };
    std::vector<Chord> chords;
    for (size_t i = 0; i + 1 < points_.size(); ++i)
      chords.push_back({VekDistanceToChord(point - points_[i], points_[i + 1] - points_[i]), i});
    constexpr size_t kMostChords = 6;
    constexpr int kRounds = 12, kParts = 8;
    // The chords only rank the stretches; the curve itself is searched over the nearest six, or
    // over all if there are fewer.
    const auto end = chords.begin() + static_cast<std::ptrdiff_t>(std::min(kMostChords, chords.size()));
    std::partial_sort(chords.begin(), end, chords.end(),
                      [](const Chord& a, const Chord& b) { return a.distance < b.distance; });
    double least = HUGE_VAL;
    for (auto chord = chords.begin(); chord != end; ++chord) {
      double low = GetParam(chord->first), high = GetParam(chord->first + 1), best = low, own = HUGE_VAL;
      const double ends[2] = {low, high};
      for (int round = 0; round < kRounds; ++round) {
        for (int i = 0; i <= kParts; ++i) {
          const double w = std::lerp(low, high, i / double{kParts});
          if (const double distance = Eval(w).DistanceTo(point); distance < own) own = distance, best = w;
        }
        const double part = (high - low) / kParts;
        // Keeps one part on either side of the best place, at most a quarter of the range: from 0
        // to 8 with the best at 3, it goes on with 2 to 4. The ends of the chord are never passed.
        low = std::max(ends[0], best - part), high = std::min(ends[1], best + part);
      }
      if (own < least) least = own, near_ = chord->first;
    }
    return least;
  }
  bool IsNearer(const VekMathPoint& point, size_t i) const {
    return (points_[i] - point).SquareNorm() < (points_[near_] - point).SquareNorm();
  }
  double Refine(const VekMathPoint& point) const {
    constexpr int kSteps = 4;
    const double from = GetParam(near_ ? near_ - 1 : 0), to = GetParam(std::min(near_ + 1, points_.size() - 1));
    double least = points_[near_].DistanceTo(point), w = GetParam(near_);
    for (int i = 0; i < kSteps; ++i) {
      const VekCrvParam at = curve_->CreateParam(w);
      const VekMathVector along = curve_->EvalFirstDeriv(at), gap = point - curve_->EvalPoint(at);
      least = std::min(least, gap.Norm());
      const double square = along.SquareNorm();
      // Steps to where the tangent line is nearest to the point: with along (2, 0, 0) and gap (1,
      // 0, 0), w grows by 2 / 4 = 0.5. The neighbouring samples bound it, and where the derivative
      // is zero w stays and the loop ends.
      const double next = square > 0 ? std::clamp(w + gap * along / square, from, to) : w;
      if (next == w) break;
      w = next;
    }
    return least;
  }

  const VekCurve* curve_;
  std::vector<double> params_;
  std::vector<VekMathPoint> points_;
  size_t near_ = 0;
};

}  // namespace

VekKnownValue VekLaidImage::MeasureFrom(const VekCurve* curve, double low, double high, VekKnownValue known) const {
  constexpr double kLeast = 0.1;  // resolutions
  const double least = kLeast * VekToleranceOf(factory_).Resolution();
  const VekCrvLimits onImage = image_->GetLimits();
  SampledCurve given(curve, low, high), image(image_, onImage.GetLowParam(), onImage.GetHighParam());
  // Both ways are needed: an image that covers only half of the curve is at no distance from it,
  // but the other half of the curve is far from the image.
  for (const bool fromImage : {false, true}) {
    const SampledCurve& from = fromImage ? image : given;
    SampledCurve& to = fromImage ? given : image;
    double most = known.value;
    const auto measure = [&](double w) {
      // A point that cannot raise the maximum by more than `least` needs no search of the whole
      // piece.
      const double distance = to.GetDistance(from.Eval(w), most + least);
      most = std::max(most, distance);
      return distance;
    };
    std::vector<VekKnownValue> values;
    for (size_t i = 0; i < from.GetCount(); ++i) values.push_back({from.GetParam(i), measure(from.GetParam(i))});
    const VekKnownValue greatest = VekFindGreatest(measure, values, least, known.value);
    if (greatest.value <= known.value + least) continue;
    known = greatest;
    // `at` is a parameter of the given curve for the caller, so a place on the image is replaced
    // by the nearest sample of that curve.
    if (fromImage) known.at = given.FindNearest(image.Eval(greatest.at));
  }
  return known;
}
