// Every kind of curve laid down on every kind of surface, judged by evaluating both at very many places.
// PELMORA_LONG_RUN=5 tries that many of each pair.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "CurveNearSurface.h"
#include "DenseSurface.h"
#include "RandomSurfaces.h"
#include "RunLength.h"
#include "VekPCurve.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekLayDownCrvSur.h"

namespace {

// A row of pieces of curves, and the distance of points from it, refined between the samples: pieces may be very uneven
// and have corners.
class FineLine {
 public:
  explicit FineLine(int samples) : samples_(samples) {}
  void Add(const VekCurve* curve, const VekCrvLimits& limits) {
    ++pieces_;
    for (int i = 0; i <= samples_; ++i) {
      VekCrvParam at;
      at.SetParam(i / double(samples_), limits.GetLow(), limits.GetHigh());
      nodes_.push_back({curve, at, pieces_, curve->EvalPoint(at)});
    }
  }
  bool IsEmpty() const { return nodes_.empty(); }
  const VekMathPoint& Last() const { return nodes_.back().point; }
  double GetGreatestDistance(const FineLine& other) const {  // of some of these points from the other line
    constexpr size_t kPoints = 150;
    double most = 0;
    for (size_t i = 0; i < nodes_.size(); i += nodes_.size() / kPoints + 1)
      most = std::max(most, other.GetDistance(nodes_[i].point));
    return most;
  }

 private:
  struct Node {
    const VekCurve* curve;
    VekCrvParam at;
    int piece;
    VekMathPoint point;
  };
  double GetDistance(const VekMathPoint& p) const {
    constexpr size_t kNearest = 6;
    std::vector<std::pair<double, size_t>> chords;
    for (size_t i = 0; i + 1 < nodes_.size(); ++i) {
      if (nodes_[i + 1].piece != nodes_[i].piece) continue;
      const VekMathVector along = nodes_[i + 1].point - nodes_[i].point, gap = p - nodes_[i].point;
      const double square = along * along, share = square > 0 ? std::clamp(gap * along / square, 0., 1.) : 0;
      chords.emplace_back((gap - share * along).Norm(), i);
    }
    std::partial_sort(chords.begin(), chords.begin() + kNearest, chords.end());
    double least = HUGE_VAL;
    for (size_t k = 0; k < kNearest; ++k) {
      const Node &a = nodes_[chords[k].second], &b = nodes_[chords[k].second + 1];
      double low = 0, high = 1;
      for (int round = 0; round < 12; ++round) {
        double best = low, own = HUGE_VAL;
        for (int i = 0; i <= 8; ++i) {
          VekCrvParam at;
          at.SetParam(std::lerp(low, high, i / 8.), a.at, b.at);
          if (const double d = a.curve->EvalPoint(at).DistanceTo(p); d < own)
            own = d, best = std::lerp(low, high, i / 8.);
        }
        least = std::min(least, own);
        const double part = (high - low) / 8;
        low = std::max(0., best - part), high = std::min(1., best + part);
      }
    }
    return least;
  }
  int samples_, pieces_ = 0;
  std::vector<Node> nodes_;
};

// What is wrong with the results; empty when nothing is. Some judgements need more samples than are quick to take.
std::string Judge(const std::string& surfaceKind, const std::string& curveKind, unsigned seed, int density) {
  const CurveNearSurface given(surfaceKind, curveKind, seed);
  const auto& [scale, size, resolution, model, surface, limits, curve, onCurve, allowed] = given;

  const std::unique_ptr<VekLayDownCrvSur> op(
      VekCreateLayDownCrvSur(model.factory, model.newest, curve, onCurve, surface, limits, VekSkillUnrun));
  op->SetLayDownDistance(allowed);
  op->Run();
  int index, iu, iv;
  const double told = op->GetMaxDistance(index, iu, iv);
  std::ostringstream fault;
  FineLine line(1000 * density), laid(1000 * density);
  line.Add(curve, onCurve);
  for (op->BeginningCurve(); op->NextCurve();) {
    VekSurface* support;
    VekCrvLimits onImage;
    const VekPCurve* const image = op->GetCurve(support, onImage);
    const double gap = laid.IsEmpty() ? 0 : image->EvalPoint(onImage.GetLow()).DistanceTo(laid.Last());
    if (gap > resolution) fault << "a gap of " << gap << ", ";
    laid.Add(image, onImage);
  }
  if (!laid.IsEmpty()) {
    const double away = std::max(laid.GetGreatestDistance(line), line.GetGreatestDistance(laid));
    if (away > told + resolution || told > allowed + resolution)
      fault << "told " << told << " of " << allowed << " allowed, is " << away;
    return fault.str();
  }
  // Nothing: the curve is too far from the surface, its nearest place leaps, or stands still.
  const DenseSurface dense(surface, limits, 4 * density, 48 * density);
  const int samples = 60 * density * density;
  double farthest = 0, moved = 0;
  bool leaps = false;
  VekMathPoint start, foot, former;
  for (int i = 0; i <= samples; ++i) {
    VekCrvParam w;
    w.SetParam(i / double(samples), onCurve.GetLow(), onCurve.GetHigh());
    const VekMathPoint p = curve->EvalPoint(w);
    const DensePlace place = dense.GetNearest(p);
    farthest = std::max(farthest, place.distance);
    if (i == 0) start = place.point;
    leaps = leaps || (i > 0 && place.point.DistanceTo(foot) > 5 * p.DistanceTo(former) + 10 * resolution);
    moved = std::max(moved, place.point.DistanceTo(start));
    foot = place.point, former = p;
  }
  if (told < farthest - resolution) fault << "told " << told << ", is " << farthest;
  if (farthest <= allowed && !leaps && moved > 2 * resolution) fault << "missed, " << farthest << " of " << allowed;
  return fault.str();
}

}  // namespace

TEST(LayDown, CurvesOfEveryKind) {
  const int runs = RunLength(0);
  unsigned pair = 0;
  for (const std::string& surface : RandomSurfaces::Kinds())
    for (const std::string& curve : CurveNearSurface::CurveKinds()) {
      ++pair;
      if (!IsWanted(surface + " " + curve)) continue;
      constexpr unsigned kUsual = 7;  // of so many pairs one is tried
      for (unsigned run = 0; run < static_cast<unsigned>(runs ? runs : pair % kUsual == 0); ++run) {
        const unsigned seed = pair + 1000 * run;
        if (Judge(surface, curve, seed, 1).empty()) continue;
        const std::string fault = Judge(surface, curve, seed, 5);
        EXPECT_EQ(fault, "") << surface << " " << curve << " " << seed;
      }
    }
}

// The nearest place rests on a corner, and leaves it for a short way along a border.
TEST(LayDown, ShortWaysFromACorner) { EXPECT_EQ(Judge("extruded NURBS", "closed NURBS", 36219, 1), ""); }

// A curve that is nowhere near rises to a narrow peak between two places that are looked at.
TEST(LayDown, TellsNarrowPeaks) { EXPECT_EQ(Judge("long NURBS", "p-NURBS", 12251, 1), ""); }
