/*
 * Tries normals, point inversion and the bounding box on a sphere of radius 5, checking return
 * codes but only printing the coordinates.
 */
#include <gtest/gtest.h>

#include "VekMathBox.h"
#include "surfaces_kinds.h"

using namespace surfaces;

namespace {
TEST(Scratch, Sphere) {
  auto s = Make<VekSphere>(Frame(), 5.0, 0.0, Vek2PI, -VekPIBY2, VekPIBY2);
  VekMathVector n;
  EXPECT_EQ(s->EvalNormal(s->CreateParam(1, 5 * VekPIBY2), n), 1);
  std::printf("%g %g %g\n", n[0], n[1], n[2]);
  VekSurParam p;
  // 31 lies just short of the full turn, 5 * 2 pi or about 31.4.
  for (double u : {0.0, 3.0, 31.0}) {
    EXPECT_GE(s->InvertPoint(s->EvalPoint(s->CreateParam(u, 2)), p), 1);
    std::printf("%.17g %.17g\n", p.GetParamU(), p.GetParamV());
  }
  VekMathBox b;
  s->GetBoundingBox(b);
  double x[6];
  b.GetLimits(x);
  std::printf("%.17g %.17g\n", x[0], x[1]);
}
}  // namespace
