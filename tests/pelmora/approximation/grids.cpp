// Grids of NURBS surfaces that become one, and patches that go on from a border.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekFrFNurbsBipar.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "pelmora/approximation/VekBasicExtrapolNurbsBipar.h"
#include "pelmora/approximation/VekSurfacesGridConcatenate.h"
#include "pelmora/framework/VekFrFOpeInputError.h"

namespace {

// A sheet cut into 2 by 2 surfaces, which run this way and that.
struct Grid : TestModel {
  // Cell (i, j) has index k = 2 * j + i here and in all the arrays below, so u runs fastest.
  std::vector<VekNurbsSurface*> cells;
  // Read by columns, these give each cell another position: cell 0 lies as the sheet does, cell 1
  // is exchanged and inverted in v, cell 2 is inverted both ways, and cell 3 is exchanged and
  // inverted in u.
  const std::vector<int> exchange{0, 1, 0, 1}, invertU{0, 0, 1, 1}, invertV{0, 1, 1, 0};
  // Limits of each cell in its own parameters, taken after the exchange and the inversions.
  std::vector<double> startU, endU, startV, endV;
  // Declared last, so it is destroyed before the vectors whose storage it was given and before the
  // factory in the base.
  std::unique_ptr<VekSurfacesGridConcatenate> op;

  // The scale s multiplies points and knots alike, so a small grid has the shape of the large one.
  // A fold above 0 also makes the sheet linear in u; isRational gives it weights of its own.
  explicit Grid(double fold, double s = 1, bool isRational = false) : TestModel(s) {
    // Degree 3 with three simple inner knots needs 4 + 3 = 7 control points, hence the 7 by 7 net.
    // The knot at 20 is where the sheet is cut later.
    const VekKnotVector knots = MakeKnots(3, {0, 10 * s, 20 * s, 30 * s, 40 * s}, {1, 1, 1});
    VekMathSetOfPoints points(49);
    // The term with abs(i - 3) bends the net at row 3. In the folded knots of degree 1 each row
    // sits on a knot of its own, and row 3 on 20 * s, so the bend falls exactly on the border
    // between cells.
    for (int i = 0; i < 7; ++i)
      for (int j = 0; j < 7; ++j)
        points[7 * i + j] =
            VekMathPoint(7 * i * s, 6 * j * s, (3 * std::sin(i + 0.7 * j) + fold * std::abs(i - 3)) * s);
    // The fold is a corner: an arc of full multiplicity on a straight sheet does not smooth it away.
    const VekKnotVector folded = fold > 0 ? MakeKnots(1, {0, 8 * s, 14 * s, 20 * s, 26 * s, 32 * s, 40 * s}) : knots;
    std::vector<double> weights;
    for (int k = 0; k < 49; ++k) weights.push_back(1 + 0.3 * std::sin(k));
    const VekFrFNurbsBipar sheet(points, isRational, folded, knots, 7, 7, isRational ? weights.data() : nullptr,
                                 factory->GetToleranceObject());
    for (int j = 0; j < 2; ++j)
      for (int i = 0; i < 2; ++i) {
        const int k = 2 * j + i;
        // Each cell starts from a fresh copy because ActiveSplit, ExchangeUV and the inversions
        // change the object they are called on.
        VekFrFNurbsBipar cell(sheet);
        const double u[] = {20 * s * i, 20 * s * (i + 1)}, v[] = {20 * s * j, 20 * s * (j + 1)};
        cell.ActiveSplit(u, v);
        // The exchange comes before the inversions, so the invert flags speak of the parameters
        // after it. Cell 3 is inverted in what is now its u, which was v on the sheet.
        if (exchange[k]) cell.ExchangeUV();
        if (invertU[k]) cell.InvertU();
        if (invertV[k]) cell.InvertV();
        VekNurbsBiparData data = cell.GetData();  // the same surface with other weights
        // A common factor cancels in the rational quotient, so neighbours still share their border
        // as points while their weights there differ: for rational sheets the factor is 1 in cell
        // 0 and 2 in cell 1. The operator has to even this out before it can join them.
        for (double& weight : data.weights) weight *= 1 + k;
        cells.push_back(
            VekFrFNurbsBipar(std::move(data), factory->GetToleranceObject()).ConvertToNurbsSurface(factory));
        double ends[4];
        // The limits come as low u, low v, high u, high v, which is why the second value goes to
        // startV and the third to endU.
        cells.back()->GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
        startU.push_back(ends[0]), startV.push_back(ends[1]), endU.push_back(ends[2]), endV.push_back(ends[3]);
      }
    // Created only after the loops: a later push_back could move the storage that data() points
    // to.
    op = std::make_unique<VekSurfacesGridConcatenate>(factory, newest, cells.data(), 2, 2, exchange.data(),
                                                      invertU.data(), invertV.data(), startU.data(), endU.data(),
                                                      startV.data(), endV.data());
  }
};

TEST(SurfacesGridConcatenate, OneSurfaceWhereTheCellsGoOnSmoothly) {
  for (const double s : {1.0, 0.01})
    for (const double fold : {0.0, 5.0, -1.0}) {  // -1: rational
      // The value -1 is a marker, not a depth: max turns it into a flat fold of 0, and the sign
      // asks for weights instead.
      Grid grid(std::max(fold, 0.0), s, fold < 0);
      grid.op->SetObjectiveContinuity(1);
      grid.op->SetKindOfContinuity(1);
      grid.op->MakeNoShapeOptimization();
      ASSERT_EQ(grid.op->Run(), 0);
      // The cells were cut from one sheet, so before anything is deformed their borders agree up
      // to rounding.
      EXPECT_LT(grid.op->GetMinimumDeviationForC0Mode(), 1e-9);
      VekNurbsSurface** results;
      int nU, nV;
      grid.op->GetResultingSurfaces(results, nU, nV);
      // Along v the sheet is a smooth cubic, so the two rows always become one. Along u a fold may
      // not be smoothed over, and the result has to stay in several pieces.
      EXPECT_EQ(nV, 1);
      EXPECT_EQ(nU > 1, fold > 0);
      for (int j = 0; j < 2; ++j)
        for (int i = 0; i < 2; ++i) {
          const int k = 2 * j + i;
          int pieceU, pieceV;
          VekMathTransformation2D map;
          // The mapping tells which resulting surface holds the cell, and how the cell's own
          // parameters turn into those of that surface, with its exchange and inversions undone.
          ASSERT_EQ(grid.op->GetSurfaceMapping(i, j, pieceU, pieceV, map), 0);
          if (fold > 0) continue;  // a cell with folds of its own lies in several pieces
          const VekSurface& piece = *results[pieceV * nU + pieceU];
          // Seven values from 0.05 to 0.95 each way, so 49 points for each cell, all of them
          // inside it. They are fractions of the cell's own limits, as the limits differ from cell
          // to cell and with the scale.
          for (double p = 0.05; p < 1; p += 0.15)
            for (double q = 0.05; q < 1; q += 0.15) {
              const VekMathPoint2D at(grid.startU[k] + p * (grid.endU[k] - grid.startU[k]),
                                      grid.startV[k] + q * (grid.endV[k] - grid.startV[k]));
              const VekMathPoint2D there = map * at;
              // The bound shrinks with the scale; a fixed 1e-3 would be a hundred times looser on
              // the grid of scale 0.01.
              EXPECT_LT(piece.EvalPoint(piece.CreateParam(there[0], there[1]))
                            .DistanceTo(grid.cells[k]->EvalPoint(grid.cells[k]->CreateParam(at[0], at[1]))),
                        1e-3 * s);
            }
        }
    }
}

// Unlike the test above, this one lets the operator move the surface, within 0.01, and asks for
// curvature continuity in return.
TEST(SurfacesGridConcatenate, ContinuityIsMadeWithinTheTolerance) {
  Grid grid(0);
  grid.op->SetObjectiveContinuity(2);
  grid.op->SetGlobalDeformationTolerance(0.01);
  ASSERT_EQ(grid.op->Run(), 0);
  VekNurbsSurface** results;
  int nU, nV;
  grid.op->GetResultingSurfaces(results, nU, nV);
  ASSERT_EQ(nU * nV, 1);
  EXPECT_LE(grid.op->GetGlobalDeformation(), 0.01);
  // The knot vector itself must promise it: on a cubic, continuity 2 allows no inner knot with a
  // multiplicity above 1.
  EXPECT_GE(results[0]->GetKnotVectorU()->GetContinuity(), 2);
  EXPECT_GE(results[0]->GetKnotVectorV()->GetContinuity(), 2);

  // A negative tolerance can't be met, and Run says so by returning 1 instead of throwing.
  Grid apart(0);
  apart.op->SetGlobalDeformationTolerance(-1);
  EXPECT_EQ(apart.op->Run(), 1);
  // The flag selects a smooth or a folded sheet, so the two calls differ in their input. The grid
  // is built inside, which gives each call its own factory and operator.
  CheckReplay("VekSurfacesGridConcatenate", [](bool first) {
    Grid recorded(first ? 0 : 5);
    recorded.op->SetObjectiveContinuity(1);
    recorded.op->Run();
  });
}

// Two parts of one sheet become that sheet again: of an exact ring, and of a leaning plane, whose curvature is but
// rounding.
TEST(SurfacesGridConcatenate, PartsOfOneSheetAreNotDeformed) {
  // The control points (1, 0), (1, 1), (0, 1) with the middle weight sqrt(0.5) make an exact
  // quarter of the unit circle in degree 2. The ring uses the same arc twice, once round the axis
  // and once round its tube.
  const double half = std::sqrt(0.5), arc[3][3] = {{1, 0, 1}, {1, 1, half}, {0, 1, 1}};  // x, y, weight
  const VekKnotVector knots = MakeKnots(2, {0, 1});
  for (const bool isRound : {true, false}) {
    const TestModel model;
    VekMathSetOfPoints poles(9);
    std::vector<double> weights;
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) {
        // The distance from the axis is 25, 25, 20 and the height 0, 5, 5: a quarter of a tube of
        // radius 5 whose middle line lies 20 from the axis. The weights are the products of those
        // of the two arcs.
        const double out = 20 + 5 * arc[j][0];
        poles[3 * i + j] = isRound ? VekMathPoint(out * arc[i][0], out * arc[i][1], 5 * arc[j][1])
                                   : VekMathPoint(7 * i, 3 * j, 0.7 * i + 0.1 * j);
        weights.push_back(isRound ? arc[i][2] * arc[j][2] : 1);
      }
    const VekFrFNurbsBipar sheet(poles, isRound, knots, knots, 3, 3, weights.data(),
                                 model.factory->GetToleranceObject());
    VekNurbsSurface* parts[2];
    const int none[] = {0, 0};
    // The parts meet at u = 0.3 and both run over all of v. Being unequal, they also show whether
    // the operator heeds the limits it is given.
    const double low[] = {0, 0.3}, high[] = {0.3, 1}, start[] = {0, 0}, end[] = {1, 1}, whole[] = {0, 1};
    for (int k = 0; k < 2; ++k) {
      VekFrFNurbsBipar part(sheet);
      const double u[] = {low[k], high[k]};
      part.ActiveSplit(u, whole);
      parts[k] = part.ConvertToNurbsSurface(model.factory);
    }
    for (const int kind : {0, 1}) {
      SCOPED_TRACE(testing::Message() << (isRound ? "round" : "flat") << " kind " << kind);
      VekSurfacesGridConcatenate op(model.factory, model.newest, parts, 2, 1, none, none, none, low, high, start, end);
      op.SetKindOfContinuity(kind);
      ASSERT_EQ(op.Run(), 0);
      VekNurbsSurface** results;
      int nU, nV;
      op.GetResultingSurfaces(results, nU, nV);
      EXPECT_EQ(nU * nV, 1);
      // The parts fit already, so whatever the operator changes beyond rounding would be needless.
      EXPECT_LT(op.GetGlobalDeformation(), 1e-9);
    }
  }
}

// Two cells side by side, by the corners of each: (0, 0), (1, 0), (0, 1), (1, 1).
TEST(SurfacesGridConcatenate, RefusesGridsThatWouldBePinched) {
  // The last member is what Run should return: 1 when the grid is refused, 0 when it is accepted.
  const struct {
    const char* name;
    VekMathPoint corners[2][4];
    int result;
  } cases[] = {
      {"a point in the middle",
       {{{0, 0, 0}, {9, 5, 0}, {0, 9, 0}, {9, 5, 0}}, {{9, 5, 0}, {19, 0, 0}, {9, 5, 0}, {19, 9, 0}}},
       1},
      {"half a side", {{{0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {9, 9, 0}}, {{9, 0, 0}, {9, 0, 0}, {9, 9, 0}, {19, 9, 0}}}, 1},
      {"a whole side",
       {{{0, 0, 0}, {0, 0, 0}, {0, 9, 0}, {9, 9, 0}}, {{0, 0, 0}, {0, 0, 0}, {9, 9, 0}, {19, 5, 0}}},
       0},
      {"both ends", {{{0, 5, 0}, {9, 0, 0}, {0, 5, 0}, {9, 9, 0}}, {{9, 0, 0}, {19, 5, 0}, {9, 9, 0}, {19, 5, 0}}}, 0}};
  for (const auto& [name, corners, result] : cases) {
    const TestModel model;
    VekNurbsSurface* cells[2];
    for (int k = 0; k < 2; ++k) {
      VekMathGridOfPoints poles(2, 2);
      // The remainder counts along u and the quotient along v, which gives the corner order stated
      // above the test: i = 2 lands on (0, 1).
      for (int i = 0; i < 4; ++i) poles(i % 2, i / 2) = corners[k][i];
      cells[k] = model.factory->CreateNurbsSurface(MakeKnots(1, {0, 10}), MakeKnots(1, {0, 10}), 0, poles, nullptr);
    }
    const int none[] = {0, 0};
    const double low[] = {0, 0}, high[] = {10, 10};
    VekSurfacesGridConcatenate op(model.factory, model.newest, cells, 2, 1, none, none, none, low, high, low, high);
    EXPECT_EQ(op.Run(), result) << name;
  }
}

TEST(BasicExtrapolNurbsBipar, ThePatchGoesOnSmoothly) {
  const TestModel model;
  const VekKnotVector knots = MakeKnots(3, {0, 10, 25});
  std::vector<double> weights;
  VekMathSetOfPoints points(25);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 5; ++j) {
      points[5 * i + j] = VekMathPoint(7 * i, 6 * j, 3 * std::sin(i + 2 * j));
      weights.push_back(1 + 0.2 * std::sin(3 * i + j));
    }
  // Sixteen combinations of weights, side, direction and order of contact.
  for (const bool isRational : {false, true})
    for (const int side : {0, 1})
      for (const int orientation : {1, -1})
        for (const int order : {1, 2}) {
          SCOPED_TRACE(std::to_string(side) + " " + std::to_string(orientation) + " " + std::to_string(order));
          VekFrFNurbsBipar surface(points, isRational, knots, knots, 5, 5, weights.data(),
                                   model.factory->GetToleranceObject());
          // The cut lies inside the surface, in the last arc for a patch towards higher parameters
          // and in the first arc for one towards lower ones.
          const double cut = orientation == 1 ? 20 : 4;
          VekBasicExtrapolNurbsBipar op(model.newest, &surface, side, cut, 3, 21, 6, order, orientation);
          op.Run();
          const std::unique_ptr<VekFrFNurbsBipar> patch(op.GetExtrapolatedNurbsBipar());
          ASSERT_NE(patch, nullptr);
          const VekSurface* before = surface.ConvertToNurbsSurface(model.factory);
          const VekSurface* after = patch->ConvertToNurbsSurface(model.factory);
          double ends[4];
          after->GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
          // A forward patch begins at the border and a backward one ends there, so the border is
          // its low or its high limit. In both halves of the array, index side picks u or v.
          const double border = orientation == 1 ? ends[side] : ends[2 + side];
          // The patch keeps the surface's parameter along the border, from 3 to 21. The step is
          // exact in binary, so 21 itself is tested.
          for (double t = 3; t <= 21; t += 1.5) {
            const auto at = [&](const VekSurface* on, double across) {
              return side == 0 ? on->CreateParam(across, t) : on->CreateParam(t, across);
            };
            const VekSurParam a = at(before, cut), b = at(after, border);
            // The first index tells the surface from the patch. Second derivatives come as uu, uv,
            // vv, so 2 * side picks the one across the border.
            VekMathVector d[2][2], dd[2][3];
            before->EvalFirstDeriv(a, d[0][0], d[0][1]);
            after->EvalFirstDeriv(b, d[1][0], d[1][1]);
            before->EvalSecondDeriv(a, dd[0][0], dd[0][1], dd[0][2]);
            after->EvalSecondDeriv(b, dd[1][0], dd[1][1], dd[1][2]);
            EXPECT_LT(before->EvalPoint(a).DistanceTo(after->EvalPoint(b)), 1e-9);
            // The vectors are compared, not just their directions: the patch must go on at the
            // same speed.
            EXPECT_LT((d[0][side] - d[1][side]).Norm(), 1e-9);
            if (order == 2) {
              EXPECT_LT((dd[0][2 * side] - dd[1][2 * side]).Norm(), 1e-9);
            }
          }
        }
}

// A sheet whose parameter runs faster and faster, and a quarter of a tube.
TEST(BasicExtrapolNurbsBipar, ThePatchIsAsLongAsAsked) {
  const TestModel model;
  VekMathSetOfPoints sheet(8), tube(6);
  // The x values are control points of one cubic over [0, 10], whose speed grows from 3 * 2 / 10 =
  // 0.6 to 3 * 12 / 10 = 3.6. The weights go in pairs, as the two ends of the tube share them.
  const double x[] = {0, 2, 8, 20}, weights[] = {1, 1, std::sqrt(0.5), std::sqrt(0.5), 1, 1};
  for (const int j : {0, 1}) {
    for (int i = 0; i < 4; ++i) sheet[2 * i + j] = VekMathPoint(x[i], 10 * j, 0);
    tube[j] = VekMathPoint(10, 0, 10 * j), tube[2 + j] = VekMathPoint(10, 10, 10 * j);
    tube[4 + j] = VekMathPoint(0, 10, 10 * j);
  }
  const VekKnotVector along = MakeKnots(1, {0, 10});
  for (const bool isTube : {false, true})
    for (const double length : {3., 12., 40.}) {
      VekFrFNurbsBipar surface(isTube ? tube : sheet, isTube, MakeKnots(isTube ? 2 : 3, {0, 10}), along, isTube ? 3 : 4,
                               2, isTube ? weights : nullptr, model.factory->GetToleranceObject());
      VekBasicExtrapolNurbsBipar op(model.newest, &surface, 0, 10, 0, 10, length, isTube ? 1 : 2, 1);
      op.Run();
      const std::unique_ptr<VekFrFNurbsBipar> patch(op.GetExtrapolatedNurbsBipar());
      ASSERT_NE(patch, nullptr);
      const VekSurface *before = surface.ConvertToNurbsSurface(model.factory),
                       *after = patch->ConvertToNurbsSurface(model.factory);
      double ends[4];
      after->GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
      const VekSurParam border = after->CreateParam(ends[0], 5);
      // Measured in a straight line from border to far end at v = 5, so it equals the asked length
      // only when the patch doesn't bend.
      EXPECT_NEAR(after->EvalPoint(border).DistanceTo(after->EvalPoint(after->CreateParam(ends[2], 5))), length, 1e-6);
      VekMathVector d[2][2];
      before->EvalFirstDeriv(before->CreateParam(10, 5), d[0][0], d[0][1]);
      after->EvalFirstDeriv(border, d[1][0], d[1][1]);
      EXPECT_LT((d[0][0] - d[1][0]).Norm(), 1e-9);
    }
}

TEST(BasicExtrapolNurbsBipar, TheLengthCountsAtTheStartingRow) {
  const TestModel model, older;
  VekSetOzmLevel(older.newest, VekOzmVersionLevel_ExtrapolNurbsBipar_C1Corrected - 1);
  const VekKnotVector knots = MakeKnots(3, {0, 10, 25});
  VekMathSetOfPoints points(25);  // the first row ends short of the border's other points, and stands still there
  // In row j the points are 7 + j apart along x, but min stops row 0 at i = 3. Its last two points
  // coincide, which leaves no derivative at the border.
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 5; ++j) points[5 * i + j] = VekMathPoint((j == 0 ? std::min(i, 3) : i) * (7 + j), 6 * j, 0);
  for (VekSoftwareConfiguration* const configuration : {model.newest, older.newest})
    for (const int row : {0, 3}) {
      VekFrFNurbsBipar surface(points, 0, knots, knots, 5, 5, nullptr, model.factory->GetToleranceObject());
      // The length is 0 here because SetExtrapolationParameter sets it to 6 below. Both setters
      // have to come before Run.
      VekBasicExtrapolNurbsBipar op(configuration, &surface, 0, 25, 0, 25, 0, 1, 1);
      op.SetStartingIndexOnBorder(row);
      op.SetExtrapolationParameter(6);
      op.Run();
      const std::unique_ptr<VekFrFNurbsBipar> patch(op.GetExtrapolatedNurbsBipar());
      ASSERT_NE(patch, nullptr);
      // Row 0 stands still at the border and gives no speed, so the next row has to serve in its
      // place.
      const int there = std::max(row, 1);
      const std::vector<double>& p = patch->GetData().points;
      // The points are stored flat as x, y, z, five to a row of u, so this is the step along x
      // from the border to the next row of the patch.
      EXPECT_NEAR(p[3 * (5 + there)] - p[3 * there], 6, 1e-9);
      // The speed at the border is degree 3 times the step 7 + there over the last arc's 15.
      // Starting at row 3 that is 2, and the patch spans 6 / 2 = 3; starting at row 0 it is 1.6,
      // and the span is 3.75.
      EXPECT_NEAR(patch->GetKnotVectorU()->GetKnots()[1], 6 / ((7 + there) * 3 / 15.), 1e-9);
    }
}

TEST(BasicExtrapolNurbsBipar, WrongInputsThinCutsAndOlderVersions) {
  const TestModel model;
  const VekKnotVector knots = MakeKnots(3, {0, 10, 25});
  // Builds a surface, extends it by 6 over the border range 3 to 21 and hands over the patch,
  // which outlives the surface. Inputs that can't be used make Run throw.
  const auto extend = [&](VekSoftwareConfiguration* configuration, int side, double cut, int order, int orientation,
                          double slope = 1) {  // a surface that is flat along v when the slope is 0
    VekMathSetOfPoints points(25);
    for (int i = 0; i < 5; ++i)
      for (int j = 0; j < 5; ++j) points[5 * i + j] = VekMathPoint(7 * i * (i < 3 ? 1 : slope), 6 * j, i < 3 ? i : 2);
    VekFrFNurbsBipar surface(points, 0, knots, knots, 5, 5, nullptr, model.factory->GetToleranceObject());
    VekBasicExtrapolNurbsBipar op(configuration, &surface, side, cut, 3, 21, 6, order, orientation);
    op.Run();
    return std::unique_ptr<VekFrFNurbsBipar>(op.GetExtrapolatedNurbsBipar());
  };
  // One input is out of range at a time: order 3, side 2, then orientation 0. In the last call a
  // slope of 0 makes the last two rows of points coincide, so the derivative at the cut vanishes.
  EXPECT_THROW(extend(model.newest, 0, 20, 3, 1), VekFrFOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(extend(model.newest, 2, 20, 1, 1), VekFrFOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(extend(model.newest, 0, 20, 1, 0), VekFrFOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(extend(model.newest, 0, 25, 2, 1, 0),
               VekFrFOpeInputError::ThrowSmartPtr);  // no tangent across the border

  // A cut next to the first knot: the patch goes beyond it all the same, over the surface that stays.
  const auto thin = extend(model.newest, 0, 2, 1, 1);
  const VekSurface* patch = thin->ConvertToNurbsSurface(model.factory);
  double ends[4];
  patch->GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  // On the surface x grows with u. Along v = 9 the patch loses more than 5 of it from its low to
  // its high end, so it runs back the other way.
  EXPECT_GT(patch->EvalPoint(patch->CreateParam(ends[0], 9)).GetX(),
            patch->EvalPoint(patch->CreateParam(ends[2], 9)).GetX() + 5);

  const TestModel older;
  VekSetOzmLevel(older.newest, VekOzmVersionLevel_ExtrapolNurbsBipar_C1Corrected - 1);
  // Below that level the asked length serves directly as the span of the parameter, whatever the
  // speed of the surface.
  EXPECT_EQ(extend(older.newest, 0, 20, 1, 1)->GetKnotVectorU()->GetKnots()[1], 6);
  CheckReplay("VekBasicExtrapolNurbsBiparOperator",
              [&](bool first) { extend(model.newest, 0, first ? 20 : 22, 2, 1); });
}

}  // namespace
