// What the dumps of distances print and draw.
#include <gtest/gtest.h>

#include <string>

#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekLine.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "pelmora/distance/VekDistanceMinMaxCrvCrv.h"
#include "pelmora/distance/VekExtraDistanceComputation.h"
#include "pelmora/distance/VekExtraDistanceRecognition.h"

namespace {

// The dump goes to memory and comes back as one string to search. Dumping can also add objects to
// the factory, which the counts below rely on.
std::string GetText(VekOzmOperator& op, bool isResult) {
  VekOzmOutput out(VekOzmOutput::Memory);
  isResult ? op.DumpOutput(out) : op.Dump(out);
  std::string text;
  out.Get(text);
  return text;
}

}  // namespace

TEST(DistanceDumps, DrawWhatTheyTell) {
  TestModel m;
  // Seen along z the lines cross at a right angle, so the nearest points are (0, 0, 0) and (0, 0,
  // 5), inside both segments and 5 apart.
  VekCurve* const low = m.factory->CreateLine(VekMathPoint(-1, 0, 0), VekMathPoint(3, 0, 0));
  VekCurve* const high = m.factory->CreateLine(VekMathPoint(0, -2, 5), VekMathPoint(0, 2, 5));
  const auto count = [&](unsigned type) { return m.factory->GetNumberOfObjects(type); };

  VekDistanceMinCrvCrvCx2 least(m.factory, m.newest, low, high);
  least.Run();
  GetText(least, false);
  EXPECT_EQ(count(VekPointOnCurve::kType), 4);  // the ends of the limits
  GetText(least, true);
  // The factory keeps what earlier dumps drew, so counts add up: 4 points from before and 2 from
  // this dump.
  EXPECT_EQ(count(VekPointOnCurve::kType), 6);
  // Two of the three are low and high themselves.
  EXPECT_EQ(count(VekLine::kType), 3);

  VekDistanceMinMaxCrvCrv both(m.factory, m.newest, low, low->GetLimits(), high, high->GetLimits(),
                               VekDistanceMinMaxCrvCrv::GlobalMinimum);
  both.Run();
  const std::string text = GetText(both, true);
  EXPECT_NE(text.find(" : (0, 0, 5)) "), std::string::npos) << text;
  EXPECT_EQ(count(VekCartesianPoint::kType), 2);
}

TEST(DistanceDumps, TellEachExtremum) {
  TestModel m;
  VekCurve* const circle = m.factory->CreateCircle(2, VekMathPlane());
  VekCurve* const line = m.factory->CreateLine(VekMathPoint(0, -9, 5), VekMathPoint(0, 9, 5));
  VekExtraDistanceComputation op(m.factory, m.newest, {circle, nullptr}, {line, nullptr}, LocalDistanceMin,
                                 LocalDistanceNone);
  op.Run();
  const std::string text = GetText(op, true);
  // With position 0, rfind matches only at the very start of the text. The circle passes below the
  // line at two opposite places, both 5 away, hence two extrema.
  EXPECT_EQ(
      text.rfind("Found Extrema Number : 2\n //--------- Extremum 1 ---------//\n -> 5 reached  between  w1 = ", 0), 0u)
      << text;
  EXPECT_NE(text.find(" and  w2 = "), std::string::npos) << text;
  // Two extrema with two points each.
  EXPECT_EQ(m.factory->GetNumberOfObjects(VekCartesianPoint::kType), 4);
}
