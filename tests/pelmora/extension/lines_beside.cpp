// Lines that meet a surface, or its extension.

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekNurbsSurface.h"
#include "VekOzmStream.h"
#include "pelmora/extension/VekExtrapolAndReconvergeSharpCrvSur.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

// Checks the operator that looks for the point where a line meets a surface and extends the
// surface itself if the point lies beyond its border. Most tests use the wavy sheet of Model, with
// a starting parameter near the expected point and a line from MakeUpright. They run the operator,
// ask whether it converged, and evaluate the returned parameter on the sheet, which by then may be
// larger than before. The loader declared here is called directly by the last test, which feeds it
// a forged record.
extern "C" VekOzmOperator* VekLoadVekExtrapolAndReconvergeSharpCrvSur(VekOzmStream& stream, short, short version);

namespace {

using Operator = std::unique_ptr<VekExtrapolAndReconvergeSharpCrvSur>;

struct Model : TestModel {
  using TestModel::TestModel;
  // A sheet of waves over a square of 100, with knots up to `range`.
  VekNurbsSurface* Sheet(double range) const {
    // The shape takes its size from s alone, while range sets only the knots. Length and parameter
    // can thus be varied independently of each other.
    return MakeSplineSurface(
        factory,
        [this](double u, double v) {
          return VekMathPoint(100 * u * s, 100 * v * s, 6 * std::sin(4 * u) * std::cos(3 * v) * s);
        },
        range, range, 12, 12);
  }
};

// Position and height follow the scale, the direction does not. The start at height 40 is well
// above the waves, which reach 6.
VekMathLine MakeUpright(double x, double y, double scale, const VekMathVector& way = VekMathVector(0, 0, 1)) {
  return VekMathLine(VekMathPoint(x * scale, y * scale, 40 * scale), way);
}

}  // namespace

TEST(LinesBesideASurface, MeetItsExtension) {
  for (const double scale : {1., 1e-3, 1e3})
    for (const bool hasUnitKnots : {false, true}) {
      const Model m(scale);
      // Either parameters run from 0 to 1 whatever the size, or they run as far as the lengths do:
      // 0.1 at scale 1e-3 and 1e5 at scale 1e3.
      const double range = hasUnitKnots ? 1 : 100 * scale;
      const struct {
        const char* name;
        double init[2];  // shares of the parameters
        double x, y;
        VekMathVector way;
        bool isReconverged, isExtended;
      } cases[] = {
          {"inside", {0.5, 0.4}, 55, 43, {0, 0, 1}, true, false},
          {"over the high end of u", {0.98, 0.4}, 107, 43, {0, 0, 1}, true, true},
          {"over the low end of v", {0.6, 0.02}, 57, -8, {0, 0, 1}, true, true},
          {"over a corner", {0.98, 0.97}, 106, 104, {0, 0, 1}, true, true},
          {"over the end that is farther away", {0.45, 0.5}, 112, 50, {0, 0, 1}, true, true},
          {"nearly tangent", {0.5, 0.4}, 50, 40, {1, 0.2, -0.3}, false, false},
      };
      for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.name) + " at scale " + std::to_string(scale) + ", knots to " +
                     std::to_string(range));
        VekNurbsSurface* const sheet = m.Sheet(range);
        const VekSurParam init = sheet->CreateParam(c.init[0] * range, c.init[1] * range);
        VekMathLine line = MakeUpright(c.x, c.y, scale, c.way);
        // This line must lie in the tangent plane at the starting point, which is known only once
        // the sheet exists. It replaces the one made from the table's x, y and way.
        if (!c.isReconverged) {
          VekMathVector su, sv;
          sheet->EvalFirstDeriv(init, su, sv);
          line = VekMathLine(sheet->EvalPoint(init), su + sv * 0.4);
        }
        const Operator op(VekCreateExtrapolAndReconvergeSharpCrvSur(m.factory, m.newest, sheet, init, &line, scale));
        EXPECT_EQ(op->Run(), 0);
        EXPECT_EQ(op->IsReconverged(0), c.isReconverged);
        EXPECT_EQ(op->SurfaceHasBeenExtrapolated(), c.isExtended);
        VekSurParam place;
        // A place is handed out even when the line has not converged, though only a converged one
        // is checked below.
        ASSERT_TRUE(op->GetReconvergedSurParam(place));
        if (!c.isReconverged) continue;
        EXPECT_LT(line.DistanceTo(sheet->EvalPoint(place)), 1e-6 * scale);
        EXPECT_FALSE(sheet->GetMaxLimits().IsEmpty());
        // After an extension the maximal limits must have grown to include the place found.
        EXPECT_TRUE(sheet->GetMaxLimits().IsContaining(place, 1e-9 * range));
      }
    }
}

TEST(LinesBesideASurface, NeedNoMoreRoomThanTheyGotBefore) {
  const Model m;
  for (int i = 0; i < 20; ++i) {
    VekNurbsSurface* const sheet = m.Sheet(100);
    const VekSurParam beside = sheet->CreateParam(101 + 0.37 * i, 40);
    const VekMathLine line = MakeUpright(101 + 0.37 * i, 40, 1);
    // Both passes use the same sheet and the same line. The first has to extend it, and the second
    // must find the room already there, which shows that the extension stays on the surface after
    // its operator is gone.
    for (const bool isFirst : {true, false}) {
      const Operator op(VekCreateExtrapolAndReconvergeSharpCrvSur(m.factory, m.newest, sheet, beside, &line, 5));
      op->Run();
      EXPECT_EQ(op->SurfaceHasBeenExtrapolated(), isFirst) << i;
    }
  }
}

TEST(LinesBesideASurface, MeetTheOtherSideOfASeam) {
  const Model m;
  VekSurface* const tube = m.factory->CreateCylinder(VekMathAxis(), 20, -30, 30, 0, Vek2PI);
  // The search starts at angle 0. A line at y = 3 meets the tube at about 0.15 radians, one at y =
  // -3 at about -0.15, which is beyond the seam and must come back as a place near the other end
  // of the limits.
  for (const double beside : {3., -3.}) {
    const VekMathLine line(VekMathPoint(0, beside, 5), VekMathVector(1, 0, 0));
    const Operator op(
        VekCreateExtrapolAndReconvergeSharpCrvSur(m.factory, m.newest, tube, tube->CreateParam(0, 4), &line, 1));
    op->Run();
    VekSurParam place;
    op->GetReconvergedSurParam(place);
    EXPECT_TRUE(op->IsReconverged(0) && tube->GetMaxLimits().IsContaining(place, 1e-6));
    // On a circle of radius 20, y = 3 gives x = sqrt(400 - 9) = sqrt(391).
    EXPECT_LT(tube->EvalPoint(place).DistanceTo(VekMathPoint(std::sqrt(391.), beside, 5)), 1e-6);
  }
}

TEST(LinesBesideASurface, AreAnsweredEachAndBadOnesRefused) {
  const Model m;
  VekNurbsSurface* const sheet = m.Sheet(100);
  // Starting places and lines are paired by index. Lines two and three miss the sheet at different
  // borders, so the answers must still hold after all the extensions are done.
  const VekSurParam inits[] = {sheet->CreateParam(50, 40), sheet->CreateParam(95, 95), sheet->CreateParam(5, 40)};
  const VekMathLine lines[] = {MakeUpright(52, 44, 1), MakeUpright(104, 97, 1), MakeUpright(-3, 39, 1)};
  const VekMathLine* const given[] = {&lines[0], &lines[1], &lines[2]};
  const Operator op(VekCreateExtrapolAndReconvergeSharpCrvSur(m.factory, m.newest, sheet, inits, 3, given, 1));
  op->Run();
  int count;
  VekSurParam* found;
  ASSERT_TRUE(op->GetReconvergedSurParam(count, found));
  // The caller owns the returned array and has to free it.
  const std::unique_ptr<VekSurParam[]> places(found);
  ASSERT_EQ(count, 3);
  for (int i = 0; i < count; ++i) {
    EXPECT_TRUE(op->IsReconverged(i));
    EXPECT_LT(lines[i].DistanceTo(sheet->EvalPoint(places[size_t(i)])), 1e-6);
  }
  const VekMathLine nowhere(VekMathPoint(std::nan(""), 0, 0), VekMathVector(0, 0, 1));
  // A line that is not a number is accepted on creation and refused by Run.
  const Operator bad(VekCreateExtrapolAndReconvergeSharpCrvSur(m.factory, m.newest, sheet, inits[0], &nowhere, 1));
  EXPECT_THROW(bad->Run(), VekGeoOpeInputError::ThrowSmartPtr);
}

TEST(LinesBesideASurface, AreRecordedAndCompared) {
  CheckReplay("VekExtrapolAndReconvergeSharpCrvSur", [](bool first) {
    const Model m;
    VekNurbsSurface* const sheet = m.Sheet(100);
    // The flag moves the line from 107 to 106, so the two recordings differ in their input.
    const VekMathLine line = MakeUpright(first ? 107 : 106, 43, 1);
    const Operator op(
        VekCreateExtrapolAndReconvergeSharpCrvSur(m.factory, m.newest, sheet, sheet->CreateParam(97, 40), &line, 1));
    op->SetSingularAngle(0.002);
    op->Run();
  });
}

// Whatever numbers a damaged record tells, no more is reserved than it holds.
TEST(LinesBesideASurface, RefuseForgedNumbers) {
  const Model m;
  VekGeometry* const sheet = m.Sheet(100);
  // A count of -1 is wrong in itself. A count of 1 agrees with the one geometry written, so there
  // the refusal must come from what follows it.
  for (const int geometries : {-1, 1}) {
    VekOzmStream out;
    out.WriteLong(geometries), out.WriteGeometryZ9(&sheet, 1, "InputGeometry"), out.WriteDouble(1e18);
    std::vector<char> bytes(out.GetLength());
    out.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream in(bytes.data(), bytes.size());
    EXPECT_THROW(VekLoadVekExtrapolAndReconvergeSharpCrvSur(in, 1, 2), VekError::ThrowSmartPtr);
    // Loading may have opened a container before it threw, and the stream does not close it for
    // the test.
    if (in.GetFactory()) VekCloseOzmContainer(in.GetFactory());
  }
}
