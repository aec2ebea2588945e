// Silhouettes and reflect lines of an ordinary part, seen along its axes and halfway between them.
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "AlignedModels.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "pelmora/characteristic/VekReflectCurve.h"
#include "pelmora/factories/CharacteristicFactories.h"

// Adds up the lengths of the reflect lines on a surface of the part as drawn and on the surface of
// the same index of the turned part, and expects the sums to agree within 0.05. The light goes
// through Along of the part at hand, so that it stands to both alike. Each surface is tried with
// two angles and three lights.
TEST(ReflectLinesOfAlignedParts, AreAlikeWhereverTheyStand) {
  const AlignedModels models;
  const double lights[][3] = {{0, 0, 1}, {1, 0, 0}, {0, 1, 1}};
  for (const double angle : {VekPIBY2, VekPI / 4})
    for (const auto& light : lights)
      for (size_t i = 0; i < models.drawn.surfaces.size(); ++i) {
        double lengths[2] = {0, 0};
        for (const int side : {0, 1}) {
          const AlignedPart& part = side ? models.turned : models.drawn;
          const std::unique_ptr<VekReflectCurve> op(
              VekCreateReflectCurve(models.factory, models.newest, part.surfaces[i].is,
                                    VekMathDirection(part.Along(light[0], light[1], light[2])), angle, VekSkillRunNow));
          while (op->NextCurve()) {
            const VekPCurve* const line = op->GetPCurve();
            const VekCrvLimits limits = line->GetLimits();
            // The length is a sum of 256 chords, which on a bend comes out slightly below the true
            // length for either part.
            constexpr int kParts = 256;
            VekMathPoint before = line->EvalPoint(limits.GetLow());
            // What earlier curves of this surface have added, so that the check below measures
            // this curve alone.
            const double others = lengths[side];
            for (int k = 1; k <= kParts; ++k) {
              VekCrvParam at;
              // A ratio between the limits: k = 128 is halfway, k = 256 the high end.
              at.SetParam(k / double{kParts}, limits);
              const VekMathPoint next = line->EvalPoint(at);
              lengths[side] += next.DistanceTo(before), before = next;
            }
            EXPECT_GT(lengths[side] - others, 0.1) << models.drawn.surfaces[i].name;  // no scraps where it only touches
          }
        }
        EXPECT_NEAR(lengths[0], lengths[1], 0.05) << models.drawn.surfaces[i].name << " " << angle << " " << light[0];
      }
}
