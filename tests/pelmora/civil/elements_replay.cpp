// Records of the elements, by each way of making one.

#include <gtest/gtest.h>

#include "CivilReference.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekMathInterval.h"
#include "pelmora/factories/CivilFactories.h"

namespace {

using Def = VekCivilCurveDef;

TEST(CivilElements, AreReplayed) {
  const TestModel model;
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  VekMathPoint2D origin;
  VekMathInterval domain;
  double length = 0, a = 0;
  VekCivilCurveEvaluator* made = nullptr;
  const auto keep = [&] { const CivilElement element(made); };
  for (VekSoftwareConfiguration* const configuration :
       {model.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    SCOPED_TRACE(configuration ? "newest" : "oldest");
    const auto type = configuration ? VekCivilCurve_Bloss : VekCivilCurve_Clothoide;
    CheckReplay("VekComputeCivilCurveLineParams", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), VekMathVector2D(1, 1),
                                   VekMathVector2D(0, 1), other ? 90 : 80, 300, type, made);
      keep();
    });
    CheckReplay("VekComputeCivilCurveLineCircle", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), VekMathVector2D(1, 0),
                                   VekMathPoint2D(500, 306), other ? 300.5 : 300, type, origin, length, a, made);
      keep();
    });
    CheckReplay("VekComputeCivilCurveCircleCircle", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), 300, CLOCKWISE,
                                   VekMathPoint2D(170, 4), other ? 121 : 120, type, origin, domain, a, made);
      keep();
    });
    CheckReplay("VekComputeCivilCurveCircleCircleFL", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), 300, CLOCKWISE,
                                   VekMathPoint2D(303, 4), 120, VekCivilCurve_CircleCircleTransition{1},
                                   other ? 60 : 70, type, origin, domain, a, made);
      keep();
    });
    CheckReplay("VekComputeCivilCurveCircleParams", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), 300, CLOCKWISE,
                                   VekMathPoint2D(303, 4), type, VekCivilCurveParam(Def::LENGTH, other ? 60 : 70),
                                   made);
      keep();
    });
  }
}

}  // namespace
