// Every kind of curve laid down on every kind of surface, judged by evaluating both at very many places. Curves lie on
// the surface, or are small ones near it that cross its borders, poles, seams and creases; models are small and large,
// and knots run from 0 to 1 in every other case. PELMORA_LONG_RUN=5 tries that many of each pair.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "DenseSurface.h"
#include "RandomCurves.h"
#include "RandomSurfaces.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekKnotVector.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekTolerance.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekLayDownCrvSur.h"

namespace {

// The same surface with knots from 0 to 1; other kinds as they are.
VekSurface* WithUnitKnots(VekGeoFactory* factory, VekSurface* surface) {
  const auto* const nurbs = dynamic_cast<const VekNurbsSurface*>(surface);
  if (!nurbs) return surface;
  VekMathGridOfPoints poles(nurbs->GetNumberOfCPsU(), nurbs->GetNumberOfCPsV());
  std::vector<double> weights;
  for (int j = 0; j < nurbs->GetNumberOfCPsV(); ++j)
    for (int i = 0; i < nurbs->GetNumberOfCPsU(); ++i) {
      nurbs->GetOneControlPoint(i + 1, j + 1, poles(i, j));
      weights.push_back(nurbs->IsRational() ? nurbs->GetOneWeight(i + 1, j + 1) : 1);
    }
  double b[4];
  surface->GetLimits().GetExtremities(b[0], b[1], b[2], b[3]);
  const auto scale = [](const VekKnotVector& knots, double low, double high) {
    return VekKnotVector(knots, 1 / (high - low), -low / (high - low), VekTolerance());
  };
  return factory->CreateNurbsSurface(scale(*nurbs->GetKnotVectorU(), b[0], b[2]),
                                     scale(*nurbs->GetKnotVectorV(), b[1], b[3]), nurbs->IsRational(), poles,
                                     weights.data());
}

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
  const double scale = seed % 5 == 3 ? 0.01 : seed % 5 == 4 ? 100 : 1, size = 100 * scale, resolution = 1e-3 * scale;
  TestModel model(scale);
  RandomSurfaces random(model.factory, seed, size);
  VekSurface* surface = random.Make(surfaceKind);
  if (seed % 2) surface = WithUnitKnots(model.factory, surface);
  const VekSurLimits limits = seed % 4 == 3 ? random.PartOf(surface) : surface->GetLimits();
  const bool isOnSurface = curveKind.rfind("p-", 0) == 0;
  VekSurParam at;
  at.SetParam(seed % 3 ? random.Number(0, 1) : random.Integer(0, 1), random.Number(0, 1), limits);
  const double reach = random.Number(0.01, 0.1) * size, allowed = isOnSurface ? 0.02 * size : 2 * reach;
  const VekCurve* const curve =
      isOnSurface ? RandomCurves(model.factory, seed + 7, size).MakeOn(curveKind, surface)
                  : RandomCurves(model.factory, seed + 7, reach, surface->EvalPoint(at)).Make(curveKind);
  const VekCrvLimits onCurve = curve->GetLimits();

  const std::unique_ptr<VekLayDownCrvSur> op(
      VekCreateLayDownCrvSur(model.factory, model.newest, curve, onCurve, surface, limits, VekSkillUnrun));
  op->SetLayDownDistance(allowed);
  op->Run();
  int index, iu, iv;
  const double told = op->GetMaxDistance(index, iu, iv);
  std::ostringstream fault;
  FineLine given(1000 * density), laid(1000 * density);
  given.Add(curve, onCurve);
  for (op->BeginningCurve(); op->NextCurve();) {
    VekSurface* support;
    VekCrvLimits onImage;
    const VekPCurve* const image = op->GetCurve(support, onImage);
    const double gap = laid.IsEmpty() ? 0 : image->EvalPoint(onImage.GetLow()).DistanceTo(laid.Last());
    if (gap > resolution) fault << "a gap of " << gap << ", ";
    laid.Add(image, onImage);
  }
  if (!laid.IsEmpty()) {
    const double away = std::max(laid.GetGreatestDistance(given), given.GetGreatestDistance(laid));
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
    at = VekSurParam();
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
  const char* const curves[] = {"line",   "circle",     "ellipse",      "parabola", "hyperbola", "helix",
                                "NURBS",  "long NURBS", "closed NURBS", "spline",   "sim curve", "int curve",
                                "p-line", "p-circle",   "merged curve", "p-spline", "p-NURBS",   "p-equation"};
  const int runs = RunLength(0);
  unsigned pair = 0;
  for (const std::string& surface : RandomSurfaces::Kinds())
    for (const char* curve : curves) {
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
