// Places on surfaces carried over a line that the surfaces share.
#include <gtest/gtest.h>

#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekOzmnull.h"
#include "pelmora/distance/VekSurParamTrivialReport.h"

// Runs a report between two cylinders through its direct, reverse and general calls, and compares
// the resulting parameter and its surface with a table. A report without a second surface must
// then count a fault and leave its output alone.
TEST(SurParamReport, ReplacesTheParameterAcrossTheLine) {
  TestModel m;
  const VekSurface* const first = m.factory->CreateCylinder(VekMathAxis(), 10, -20, 20, 0, 6);
  const VekSurface* const second = m.factory->CreateCylinder(VekMathAxis(), 5, -20, 20, 0, 6);
  // The line is at 0 on the first surface and at 1 on the second one.
  VekSurParamTrivialReport acrossU(first, second, VekIsoU, 0, 1), acrossV(first, second, VekIsoV, 0, 1);
  using Way = void (VekSurParamReport::*)(const VekSurParam&, VekSurParam&);
  // Report takes whichever end value is farther from the given one: 0.2 leads to 1, and the tie at
  // 0.5 to 0.
  const Way direct = &VekSurParamReport::DirectReport, reverse = &VekSurParamReport::ReverseReport,
            farther = &VekSurParamReport::Report;
  const struct {
    VekSurParamReport& report;
    Way way;
    double u, v, toU, toV;
    const VekSurface* on;
  } cases[] = {
      {acrossU, direct, 0.2, 0.7, 1, 0.7, second}, {acrossU, reverse, 0.2, 0.7, 0, 0.7, first},
      {acrossU, farther, 0, 0.3, 1, 0.3, first},   {acrossU, farther, 1, 0.3, 0, 0.3, first},
      {acrossU, farther, 0.5, 0.3, 0, 0.3, first}, {acrossV, direct, 0.2, 0.7, 0.2, 1, second},
      {acrossV, farther, 0.9, 0.2, 0.9, 1, first},
  };
  for (const auto& c : cases) {
    VekSurParam out;
    (c.report.*c.way)(VekSurParam(c.u, c.v, nullptr), out);
    EXPECT_EQ(out, VekSurParam(c.toU, c.toV, nullptr)) << c.u << ' ' << c.v;
    // The expected parameters carry no reference, so the surface is checked by itself.
    EXPECT_EQ(out.GetReference(), c.on->GetParamReference());
  }

  VekSurParamTrivialReport oneSided(first, nullptr, VekIsoU, 0, 1);
  // Neither 3 nor 4 is an end value, so a replaced coordinate would show.
  VekSurParam kept(3, 4, nullptr);
  const int faults = VekOzmGetFaultCount();
  oneSided.DirectReport(VekSurParam(), kept);
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
  EXPECT_EQ(kept, VekSurParam(3, 4, nullptr));
}
