// Pipes of one size that meet touch where their edges cross. Rounded control points part them there, or let them cross.

#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "RoundedCopy.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

TEST(ImportedTees, HaveTheFilletsOfExactOnes) {
  const VekMathVector x = VekMathVector(1, 2, 2) * (1. / 3), y = VekMathVector(2, 1, -2) * (1. / 3), z = x ^ y;
  for (const double angle : {VekPIBY2, VekPI / 3})
    for (const double unit : {1e-4, 1e-5}) {
      std::vector<double> sums[2];  // of pieces, and lengths of contacts
      for (const bool isImported : {false, true}) {
        BlendModel m;
        const VekMathVector along = z * std::cos(angle) + x * std::sin(angle);
        const auto makePipe = [&](const VekMathVector& axis) -> VekSurface* {
          const VekMathAxis frame(VekMathPoint(std::sqrt(2.), -std::sqrt(30.), std::sqrt(7.)), y, axis ^ y, axis);
          VekSurface* const pipe = m.factory->CreateCylinder(frame, 20, -100, 100, 0, Vek2PI);
          return isImported ? MakeRoundedCopy(pipe, unit) : pipe;
        };
        VekSurface *const pipe = makePipe(z), *const branch = makePipe(along);
        VekConstantFilletTool tool(m.newest, 4);
        const std::unique_ptr<VekIntersectionSurSur> meeting(
            VekCreateIntersection(m.factory, m.newest, pipe, branch, VekSkillRunNow));
        std::vector<double>& sum = sums[isImported];
        while (meeting->NextCurve()) {
          const std::unique_ptr<VekConnect> blend = m.Create({pipe, 1}, {branch, 1}, tool);
          blend->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
          const std::vector<double> answer = RunAndMeasure(*blend, 2);
          sum.resize(answer.size());
          for (size_t i = 0; i < answer.size(); ++i) sum[i] += answer[i];
        }
      }
      ASSERT_EQ(sums[0].size(), sums[1].size());
      for (size_t i = 0; i < sums[0].size(); ++i)
        EXPECT_NEAR(sums[1][i], sums[0][i], 0.01) << "angle " << angle << ", unit " << unit;
    }
}
