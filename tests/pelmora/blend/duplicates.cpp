// Duplicates of pieces, which work like the pieces themselves.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "SplineSurface.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekNurbsSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// The floor is met in turn by a flat wall, a pipe and a wavy hill, so that one model serves blends
// of differing shape. The initializers use the factory of BlendModel, which is ready because a
// base is constructed before the members.
struct DuplicateModel : BlendModel {
  VekSurface* const floor =
      Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -50, -100, 150, 100);
  VekSurface* const wall = Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1), 0, -50, 100, 50);
  VekSurface* const pipe = factory->CreateCylinder(
      VekMathAxis(VekMathPoint(50, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 20,
      -50, 50, 0, 3);
  VekSurface* const hill = MakeSplineSurface(
      factory,
      [](double u, double v) {
        // At v = 0.5, y is 0 and the height is just 8 * sin(0.05 * x); away from there the slope
        // and the square term lift it, so the hill is neither a plane nor a cylinder.
        const double x = 100 * u, y = 120 * v - 60;
        return VekMathPoint(x, y, 0.6 * y + 8 * std::sin(0.05 * x + 0.02 * y) + 0.004 * y * y);
      },
      100, 120);
};

// Runs the surface over the full limits that the piece reports for side 0, and keeps the piece
// beside its results so that callers can still question it.
BlendPiece MakeSurface(VekConnectPieceCx2* piece) {
  BlendPiece made{piece, nullptr, 0, {}};
  VekCrvParam start, end;
  int sense;
  piece->GetSupportCurveLimits(start, end, sense, 0);
  piece->CreateSurface(made.surface, made.orientation, start, end, 0, 15, made.borders.data());
  return made;
}

}  // namespace

// Made before the surface or after it, with guides of their own or without: all they answer is the same, and stays when
// the blend is gone.
TEST(BlendDuplicate, AnswersAsItsPiece) {
  DuplicateModel model;
  VekConstantFilletTool tool(model.newest, 5), conic(model.newest, 5);
  conic.SetConicalSection(0.4);
  const struct {
    const char* name;
    VekSurface* other;
    VekConnectTool* tool;
  } cases[] = {{"cylinder", model.wall, &tool},
               {"torus", model.pipe, &tool},
               {"sections", model.hill, &tool},
               {"conics", model.hill, &conic}};
  // Each of the four cases runs once in each mode, with a new blend every time.
  for (const auto& c : cases)
    for (const int mode : {VekConnectPieceCx2::kOwnGuides, VekConnectPieceCx2::kSharedGuides}) {
      SCOPED_TRACE(std::string(c.name) + " " + std::to_string(mode));
      std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {c.other, 1}, *c.tool);
      ASSERT_EQ(blend->Run(), 0);
      blend->Beginning();
      ASSERT_TRUE(blend->Next());
      VekConnectPieceCx2* const piece = blend->GetPiece();
      // Taken before the piece has a surface. The braces below evaluate left to right, so this
      // duplicate also builds its surface first.
      VekConnectPieceCx2* const early = piece->Duplicate(mode);
      std::vector<BlendPiece> made = {MakeSurface(early), MakeSurface(piece)};
      // This one is taken after the piece has its surface. In made, 0 is the early duplicate, 1
      // the piece itself and 2 the late duplicate.
      made.push_back(MakeSurface(piece->Duplicate(mode)));
      VekGeometry* contacts[3];
      for (size_t k = 0; k < 3; ++k) {
        const BlendPiece &copy = made[k], &original = made[1];
        ASSERT_NE(copy.surface, nullptr);
        EXPECT_EQ(copy.orientation, original.orientation);
        int sense;
        copy.piece->GetSupportContact(1, contacts[k], sense);
        EXPECT_EQ(sense, original.piece->GetContactOrientation(1));
        // The piece goes through the loop only to have its contact fetched for the comparisons
        // after the reset.
        if (k == 1) continue;
        EXPECT_NE(copy.surface, original.surface);
        EXPECT_EQ(copy.piece->GetGuide(0) == piece->GetGuide(0), mode == VekConnectPieceCx2::kSharedGuides);
        // Across the surface and back.
        VekCrvParam start, end, at, across, expected;
        copy.piece->GetSupportCurveLimits(start, end, sense, 0);
        // Off the middle on purpose of the check: limits 0 and 10 give 7, while a reversed
        // direction would give 3.
        at.SetParam(0.3 * start.GetParam() + 0.7 * end.GetParam(), nullptr);
        VekSurParam place;
        // A point of the piece's guide 0 is located on the duplicate's surface and carried to side
        // 1 from there. The piece's own Report goes from side to side directly, and both must end
        // at the same parameter.
        ASSERT_TRUE(copy.surface->InvertPoint(piece->GetGuide(0)->EvalPoint(at), place));
        copy.piece->ReportFromConnectSurface(place, 1, across);
        piece->Report(0, at, 1, expected);
        EXPECT_NEAR(across.GetParam(), expected.GetParam(), 1e-3);
      }
      // From here on only the borders and contacts are read, and no piece is called.
      blend.reset();
      for (size_t k : {0, 2}) {
        for (size_t i = 0; i < 4; ++i) {
          const auto *const border = dynamic_cast<const VekCurve*>(made[k].borders[i]),
                            *const same = dynamic_cast<const VekCurve*>(made[1].borders[i]);
          ASSERT_TRUE(border && same) << i;
          // Both ends and an uneven inner point, each ratio taken within the curve's own limits,
          // so a border running backwards would fail.
          for (const double ratio : {0., 0.4, 1.}) {
            VekCrvParam a, b;
            a.SetParam(ratio, border->GetLimits()), b.SetParam(ratio, same->GetLimits());
            EXPECT_LT(border->EvalPoint(a).DistanceTo(same->EvalPoint(b)), 1e-6) << i;
          }
        }
        const auto *const contact = dynamic_cast<const VekCurve*>(contacts[k]), *const same =
                                                                                    dynamic_cast<const VekCurve*>(
                                                                                        contacts[1]);
        ASSERT_TRUE(contact && same);
        VekCrvParam at;
        at.SetParam(0.4, same->GetLimits());
        // Unlike the borders, the contacts must agree at the same parameter value, not just at the
        // same ratio.
        EXPECT_LT(contact->EvalPoint(contact->CreateParam(at.GetParam())).DistanceTo(same->EvalPoint(at)), 1e-6);
      }
    }
}

// Whatever nobody was given goes with the piece.
TEST(BlendDuplicate, GoesWithItsPiece) {
  DuplicateModel model;
  VekConstantFilletTool tool(model.newest, 5);
  // Counted once the model and tool exist, so that only what the blend adds can make a difference.
  const int before = model.factory->GetNumberOfObjects();
  std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.hill, 1}, tool);
  ASSERT_EQ(blend->Run(), 0);
  blend->Beginning();
  ASSERT_TRUE(blend->Next());
  // Duplicates of duplicates, two for each mode, none of them asked for a surface or contact.
  // Resetting the blend must therefore bring the count back.
  for (const int mode : {VekConnectPieceCx2::kOwnGuides, VekConnectPieceCx2::kSharedGuides})
    EXPECT_NE(blend->GetPiece()->Duplicate(mode)->Duplicate(mode), nullptr);
  blend.reset();
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
}
