// Pipes of one size that meet touch where their edges cross. Rounded control points part them there, or let them cross.

#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "RoundedCopy.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

// Blends two crossing pipes, first exact and then as rounded copies, and expects the same result
// within 0.01. Three ways to meet are tried, each with two units of rounding and with both a
// fillet and a chamfer. Each run builds its pipes in a fresh model, walks through the curves in
// which they meet and blends along each of them. What is measured is added up over these curves,
// so it does not matter in which order they come.
TEST(ImportedTees, HaveTheBlendsOfExactOnes) {
  const VekMathVector x = VekMathVector(1, 2, 2) * (1. / 3), y = VekMathVector(2, 1, -2) * (1. / 3), z = x ^ y;
  const struct {
    const char* name;
    // In the last case the branch reaches 10 + 10 = 20 from the centre plane, just as far as the
    // large pipe, and so touches it along that side.
    double angle, radius, aside;  // of the branch, and of its axis
  } tees[] = {{"equal", VekPIBY2, 20, 0}, {"leaning", VekPI / 3, 20, 0}, {"flush on one side", VekPIBY2, 10, 10}};
  for (const auto& [name, angle, radius, aside] : tees)
    for (const double unit : {1e-4, 1e-5})
      for (const bool isChamfer : {false, true}) {
        SCOPED_TRACE(testing::Message() << name << ", unit " << unit << (isChamfer ? ", chamfer" : ", fillet"));
        std::vector<double> sums[2];  // of pieces, and lengths of contacts
        for (const bool isImported : {false, true}) {
          BlendModel m;
          const VekMathPoint centre(std::sqrt(2.), -std::sqrt(30.), std::sqrt(7.));
          const auto makePipe = [&](const VekMathVector& axis, double size, double off) -> VekSurface* {
            const VekMathAxis frame(centre + y * off, y, axis ^ y, axis);
            VekSurface* const pipe = m.factory->CreateCylinder(frame, size, -100, 100, 0, Vek2PI);
            return isImported ? MakeRoundedCopy(pipe, unit) : pipe;
          };
          VekSurface *const pipe = makePipe(z, 20, 0), *const branch = makePipe(
                                                           z * std::cos(angle) + x * std::sin(angle), radius, aside);
          VekConstantFilletTool fillet(m.newest, 4);
          VekChamferTool chamfer(m.newest, 4, 3, 3);
          const std::unique_ptr<VekIntersectionSurSur> meeting(
              VekCreateIntersection(m.factory, m.newest, pipe, branch, VekSkillRunNow));
          std::vector<double>& sum = sums[isImported];
          while (meeting->NextCurve()) {
            // The cast to the common base gives both branches of the conditional one type, which
            // two different tool classes would not have.
            const std::unique_ptr<VekConnect> blend =
                m.Create({pipe, 1}, {branch, 1}, isChamfer ? static_cast<VekConnectTool&>(chamfer) : fillet);
            blend->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
            const std::vector<double> answer = RunAndMeasure(*blend, 2);
            sum.resize(answer.size());
            for (size_t i = 0; i < answer.size(); ++i) sum[i] += answer[i];
          }
        }
        // The loop below indexes both lists by the size of the first, so unequal sizes must end
        // the test here.
        ASSERT_EQ(sums[0].size(), sums[1].size());
        for (size_t i = 0; i < sums[0].size(); ++i) EXPECT_NEAR(sums[1][i], sums[0][i], 0.01);
      }
}
