// Projections of the curves of an ordinary part on its surfaces: lines on axes and through centres and poles, curves
// along seams and borders. Each must answer as for the same part turned, find the nearest foot of every place, and
// answer soon.
#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "AlignedModels.h"
#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathPoint.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

namespace {

const std::vector<std::string> kNoFaults;

struct ProjectionsOfAlignedParts : testing::Test {
  AlignedModels models;

  std::unique_ptr<VekProjectionCrvSur> Make(VekCurve* curve, VekSurface* surface, const VekMathDirection* along) const {
    return std::unique_ptr<VekProjectionCrvSur>(
        VekCreateProjection(models.factory, models.newest, curve, nullptr, surface, nullptr, along, VekSkillUnrun));
  }
};

// How many images there are, over how much of the curve, and how long they are. Without places that are only touched:
// rounding tells whether they are.
std::vector<double> Measure(VekProjectionCrvSur& op) {
  constexpr int kParts = 128;
  constexpr double kTouch = 0.05;
  double count = 0, covered = 0, length = 0;
  for (op.BeginningCurve(); op.NextCurve();) {
    VekCrvParam from, to;
    op.GetLimitsOnCurve(from, to);
    const VekPCurve* const image = op.GetPCurve();
    const VekCrvLimits limits = image->GetLimits();
    VekMathPoint before = image->EvalPoint(limits.GetLow());
    double own = 0;
    for (int i = 1; i <= kParts; ++i) {
      VekCrvParam at;
      at.SetParam(i / double{kParts}, limits);
      const VekMathPoint next = image->EvalPoint(at);
      own += next.DistanceTo(before), before = next;
    }
    if (own < kTouch) continue;
    ++count, covered += to.GetParam() - from.GetParam(), length += own;
  }
  return {count, covered, length};
}

// The least distance between a place of the curve and its images; infinite when it has none.
double GetNearest(VekProjectionCrvSur& op, const VekCurve* curve, const VekCrvParam& at) {
  const VekMathPoint point = curve->EvalPoint(at);
  double nearest = HUGE_VAL;
  VekCrvLimits limits;
  for (op.BeginningCurve(); op.NextCurve();) {
    op.GetLimitsOnCurve(limits);
    if (!limits.IsContaining(at)) continue;
    VekCrvParam on;
    op.GetMappingParam(at, on);
    nearest = std::min(nearest, op.GetPCurve()->EvalPoint(on).DistanceTo(point));
  }
  op.BeginningCurve();
  for (op.BeginningPoint(); op.NextPoint();) {
    op.GetLimitsOnCurve(limits);
    if (limits.IsContaining(at, 1e-6))
      nearest = std::min(nearest, op.GetCartesianPoint()->GetMathPoint().DistanceTo(point));
  }
  return nearest;
}

}  // namespace

TEST_F(ProjectionsOfAlignedParts, AnswerAlikeWhereverTheyStand) {
  enum Kind { kAll, kClosest, kAlong };
  for (const Kind kind : {kAll, kClosest, kAlong}) {
    const std::vector<std::string> faults =
        models.Compare(&AlignedPart::curves, &AlignedPart::surfaces, 0.1,
                       [&](const AlignedPart& part, VekCurve* curve, VekSurface* surface) {
                         // Over a summit the branches of an endless line cross, and none goes on in another.
                         if (curve == part.curves[1].is && surface->GetKnotVectorU()) return std::vector<double>();
                         const VekMathDirection up(part.Along(0, 0, 1));
                         const auto op = Make(curve, surface, kind == kAlong ? &up : nullptr);
                         if (kind == kClosest) op->SetClosestProjection();
                         op->Run();
                         return Measure(*op);
                       });
    EXPECT_EQ(faults, kNoFaults) << kind;
  }
}

// Two curves that pass the centre of an arc with which a surface begins, in its plane and square to it: their feet run
// along borders, and end on the side that they come to.
TEST_F(ProjectionsOfAlignedParts, FeetOnABorderStopInItsCentre) {
  for (const AlignedPart* part : {&models.drawn, &models.turned}) {
    const auto find = [](const auto& list, const std::string& name) {
      return std::find_if(list.begin(), list.end(), [&](const auto& one) { return one.name == name; })->is;
    };
    VekCurve* const line = models.factory->CreateLine(part->At(10, -30, 20), part->At(10, 30, 20));
    for (const auto& [curve, length] :
         {std::pair(find(part->curves, "arch"), 2 * (10.1714 + 2.94) + 4 * 4.7764), {line, 2 * (6.2452 + 18.7357)}}) {
      const auto op = Make(curve, find(part->surfaces, "turned arc"), nullptr);
      op->Run();
      EXPECT_NEAR(Measure(*op)[2], length, 0.01) << curve->IsA();
    }
  }
}

// What is nearest on the surface and lies inside its borders is the foot of a perpendicular.
TEST_F(ProjectionsOfAlignedParts, HaveTheNearestFeet) {
  const AlignedPart& part = models.turned;
  int asked = 0;
  for (const auto& [curveName, curve] : part.curves)
    for (const auto& [name, surface] : part.surfaces) {
      const auto op = Make(curve, surface, nullptr);
      op->Run();
      for (const double share : {0.07, 0.31, 0.59, 0.83}) {
        VekCrvParam at;
        at.SetParam(share, curve->GetLimits());
        const VekMathPoint point = curve->EvalPoint(at);
        const std::unique_ptr<VekDistanceMinPtSur> nearest(
            VekCreateDistanceMin(models.factory, models.newest, point, surface, 0, VekSkillRunNow));
        if (!nearest->NextPoint()) continue;
        const VekSurParam foot = nearest->GetSurParam();
        VekMathVector normal, first[2], second[3];
        const VekMathVector gap = point - surface->EvalPoint(foot);
        if (!surface->EvalNormal(foot, normal) || (gap ^ normal).Norm() > 1e-6 || gap.Norm() > 1e4) continue;
        surface->EvalFirstDeriv(foot, first[0], first[1]);
        surface->EvalSecondDeriv(foot, second[0], second[1], second[2]);
        // Half the second derivatives of the squared distance: where they vanish along a line, that is full of feet.
        const double uu = first[0] * first[0] - gap * second[0], uv = first[0] * first[1] - gap * second[1],
                     vv = first[1] * first[1] - gap * second[2];
        if (uu * vv - uv * uv <= 1e-6 * first[0].SquareNorm() * first[1].SquareNorm()) continue;
        ++asked;
        EXPECT_NEAR(GetNearest(*op, curve, at), gap.Norm(), 2e-3) << curveName << " on " << name << " at " << share;
      }
    }
  EXPECT_GT(asked, 1000);
}
