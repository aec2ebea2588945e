// Fillets of constant radius between two edges.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "VekCircle.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekPoint.h"
#include "VekSplineCurve.h"
#include "VekTorus.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

// Declared by hand for the record test below. With C linkage the linker compares the name alone,
// so a changed signature of the loader has to be repeated here.
extern "C" VekOzmOperator* VekLoadVekConnectCrvCrv(VekOzmStream& stream, short levelOfRuntime, short version);

namespace {

// Holds the tools that its blends borrow, so a model has to outlive each blend made from it. The
// tests declare the model first, and it is thus destroyed last.
struct EdgeModel : BlendModel {
  using BlendModel::BlendModel;
  bool areSmooth = false;  // whether sections shall continue the curvature of their supports
  VekEdgeCurve* Edge(VekCurve* curve) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(curve);
  }
  VekEdgeCurve* Segment(const VekMathPoint& from, const VekMathPoint& to) {
    return Edge(factory->CreateLine(from, to));
  }
  // Around the z axis, from `start` on.
  VekEdgeCurve* Circle(double radius, double z, double start, double end, bool isClockwise = false) {
    // Turning the second axis makes the angle run towards -y. A quarter turn from the start then
    // lies at (0, -radius, z), though the points of a full circle stay the same.
    const VekMathPlane plane(VekMathPoint(0, 0, z), VekMathVector(1, 0, 0), VekMathVector(0, isClockwise ? -1 : 1, 0));
    return Edge(factory->CreateCircle(radius, plane, start, end));
  }
  std::unique_ptr<VekConnect> Connect(VekEdgeCurve* first, VekEdgeCurve* second, double radius, int side1 = 0,
                                      int side2 = 0, VekPCurve* onFace = nullptr, double conicParameter = 0) {
    // The interface carries a reference of its own, given back below once the operator is made.
    // The tool itself stays in `tools_`. The operator is created unrun, so that tests can still
    // set limits, starts or index tables. Side 0 leaves both sides open; a face can be given for
    // the first edge only.
    VekIPGMConnectTool* const itf = MakeTool(radius, conicParameter);
    std::unique_ptr<VekConnect> blend(CreateConnect(factory, newest, first, onFace, 1, side1, nullptr, 0, 0, 1, second,
                                                    nullptr, 0, side2, nullptr, 0, 0, 1, itf, VekSkillUnrun));
    itf->Release();
    return blend;
  }

  // Where only the second edge tells where the ball lies.
  std::unique_ptr<VekConnect> ConnectToSide(VekEdgeCurve* first, VekEdgeCurve* second, double radius, short side) {
    // This overload of the factory function takes no side for the first edge, and the one for the
    // second comes after its face. Otherwise it goes the way of Connect.
    VekIPGMConnectTool* const itf = MakeTool(radius, 0);
    std::unique_ptr<VekConnect> blend(CreateConnect(factory, newest, first, nullptr, 1, second, nullptr, 0, side,
                                                    nullptr, 0, 0, 1, itf, VekSkillUnrun));
    itf->Release();
    return blend;
  }

 private:
  VekIPGMConnectTool* MakeTool(double radius, double conicParameter) {
    tools_.push_back(std::make_unique<VekConstantFilletTool>(newest, radius));
    // Zero, the default of Connect, means no conic and leaves the tool its own section.
    if (conicParameter > 0) tools_.back()->SetConicalSection(conicParameter);
    // Read while the tool is made, so a test has to set the flag before it calls Connect.
    if (areSmooth) tools_.back()->SetG2Section();
    return static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(tools_.back().get(), IID_VekIPGMConnectTool, VekOzmItfKeep));
  }
  // Held by pointer, since a growing vector moves its elements: the tools keep their addresses
  // while earlier blends still point to them.
  std::vector<std::unique_ptr<VekConstantFilletTool>> tools_;  // blends borrow theirs
};

// The ball above both borders is one and the same, and its arms are normal to the edges.
void ExpectBallBetween(const BlendPiece& blend, VekEdgeCurve* first, VekEdgeCurve* second, double radius) {
  // Gives 38 stations, k = 0 to 37, at equal fractions of each border. That a fraction means the
  // same section on both borders is part of what is checked.
  constexpr int kSections = 37;
  const VekEdgeCurve* const edges[2] = {first, second};
  // The two senses are kept apart over the whole piece and the better one is chosen at the end. A
  // surface whose normal changed sides midway would fail with both.
  double worst[2] = {0, 0}, worstAngle = 0;  // for either sense of the surface's normal
  for (int k = 0; k <= kSections; ++k) {
    // Indexed by the sense of the normal first, then by the edge.
    VekMathPoint centres[2][2];
    for (int i = 0; i < 2; ++i) {
      const auto* const border = dynamic_cast<const VekPCurve*>(blend.borders[size_t(i)]);
      ASSERT_NE(border, nullptr);
      VekCrvParam at, onEdge;
      VekSurParam onBlend;
      at.SetParam(double(k) / kSections, border->GetLimits());
      border->GetSurParam(at, onBlend);
      const VekMathPoint contact = blend.surface->EvalPoint(onBlend);
      // A failing ASSERT leaves this function alone; the calling test goes on with its next piece.
      ASSERT_NE(edges[i]->InvertPoint(contact, onEdge), 0) << "off edge " << i << " at " << k;
      VekMathVector normal;
      ASSERT_TRUE(blend.surface->EvalNormal(onBlend, normal));
      const VekMathVector along = edges[i]->EvalFirstDeriv(onEdge);
      // The normal times the unit tangent is the cosine of the angle between them, 0 where the arm
      // is normal to the edge. The 2e-4 allowed below is about 0.01 degrees.
      worstAngle = std::max(worstAngle, std::fabs(normal * along) / along.Norm());
      // From a true contact, one radius along the normal leads to the ball's centre. Both borders
      // have to lead to the same one.
      for (const int side : {0, 1}) centres[side][i] = contact + normal * (side == 0 ? radius : -radius);
    }
    // A contact that turns back at an end leaves the surface no normal there.
    for (const int side : {0, 1})
      if (k > 0 && k < kSections) worst[side] = std::max(worst[side], centres[side][0].DistanceTo(centres[side][1]));
  }
  // The smaller value belongs to the sense in which the normal points to the ball. The bound comes
  // from the surface's own tolerance object.
  EXPECT_LE(std::min(worst[0], worst[1]), blend.surface->GetToleranceObject().Resolution());
  EXPECT_LE(worstAngle, 2e-4);
}

}  // namespace

// Without sides the ball fits on both; a side leaves one of them. Edges may run against each other.
TEST(FilletBetweenCurves, RecognisesItsShape) {
  // The pairs keep a gap of 6 for a ball of radius 5, so its centre lies sqrt(25 - 9) = 4 off the
  // middle of the gap, once on either side. Circles of 20 and 26 give centres at radius 23 and z =
  // 4 or -4; the two circles of 20, at z = 0 and 6, give centres at z = 3 and radius 24 or 16.
  // Lines and arcs that are shifted along each other share a part, such as z from 10 to 50 or
  // angles from 1 to 2.
  EdgeModel model;
  constexpr double kTurn = 2 * std::numbers::pi;
  VekEdgeCurve* const line = model.Segment({0, 0, 0}, {0, 0, 50});
  VekEdgeCurve* const circle = model.Circle(20, 0, 0, kTurn);
  const struct {
    const char* name;
    VekEdgeCurve *first, *second;
    unsigned shape;
  } cases[] = {
      {"parallel lines", line, model.Segment({6, 0, 0}, {6, 0, 50}), VekCylinder::kType},
      {"opposite lines", line, model.Segment({6, 0, 60}, {6, 0, 10}), VekCylinder::kType},
      {"both down", model.Segment({0, 0, 50}, {0, 0, 0}), model.Segment({6, 0, 60}, {6, 0, 10}), VekCylinder::kType},
      {"circles", circle, model.Circle(26, 0, 0, kTurn), VekTorus::kType},
      {"opposite circles", circle, model.Circle(20, 6, 0, kTurn, true), VekTorus::kType},
      {"arcs", model.Circle(20, 0, 0, 2), model.Circle(26, 0, 1, 3), VekTorus::kType}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::vector<BlendPiece> both = model.Blend(model.Connect(c.first, c.second, 5));
    ASSERT_EQ(both.size(), 2u);
    for (const BlendPiece& blend : both) {
      EXPECT_TRUE(blend.surface->GetBasicSurface()->IsATypeOf(c.shape));
      ExpectBallBetween(blend, c.first, c.second, 5);
      for (int i = 0; i < 2; ++i) {
        // Each contact comes back as plain geometry. Here it has to be an edge curve again, merged
        // from two curves and passing its own check.
        VekGeometry* contact;
        int side;
        blend.piece->GetSupportContact(i, contact, side);
        auto* const merged = dynamic_cast<VekEdgeCurve*>(contact);
        ASSERT_NE(merged, nullptr);
        EXPECT_EQ(merged->GetNumberOfCurves(), 2);
        EXPECT_EQ(merged->Check(), 0);
      }
    }
    // One given side is enough, whichever edge it belongs to: Connect passes it for the first
    // edge, ConnectToSide for the second. Each of the two signs has to leave one of the two blends
    // found above.
    for (const int side : {1, -1}) {
      EXPECT_EQ(model.Blend(model.Connect(c.first, c.second, 5, side)).size(), 1u) << side;
      EXPECT_EQ(model.Blend(model.ConnectToSide(c.first, c.second, 5, side)).size(), 1u) << side;
    }
  }
}

// Within limits the ball stays where both edges are; marked edges may be left, one at a time.
TEST(FilletBetweenCurves, KeepsToLimits) {
  EdgeModel model;
  VekEdgeCurve* const edges[2] = {model.Segment({0, 0, 0}, {0, 0, 50}), model.Segment({6, 0, 0}, {6, 0, 50})};
  // The ranges share 15 to 20 and together cover 10 to 30. Unmarked edges have to give the shared
  // part. With marked ones the ball goes on while one edge still has it, so the blend reaches from
  // 10 to 30.
  const double ranges[2][2] = {{10, 20}, {15, 30}};
  for (const bool isMarked : {false, true}) {
    SCOPED_TRACE(isMarked);
    std::unique_ptr<VekConnect> blend = model.Connect(edges[0], edges[1], 5, 1);
    for (int i = 0; i < 2; ++i) {
      // The limits count from the low parameter, as an edge need not begin at 0. On these lines
      // the parameter runs with length, so low + 10 lies at z = 10.
      const double low = edges[i]->GetLimits().GetLowParam();
      blend->SetSupportLimits(i, VekCrvLimits(low + ranges[i][0], low + ranges[i][1], edges[i]->GetParamReference()));
      // Marking adds to the limits and does not replace them; both are set before the run.
      if (isMarked) blend->MarkSupport(i);
    }
    const std::vector<BlendPiece> pieces = model.Blend(std::move(blend));
    ASSERT_EQ(pieces.size(), 1u);
    VekCrvParam start, end;
    int orientation;
    pieces[0].piece->GetSupportCurveLimits(start, end, orientation, 0);
    // Measured as a height on the first edge. In the marked case 30 lies beyond this edge's own
    // limit of 20, where the second edge alone still holds the ball.
    EXPECT_NEAR(edges[0]->EvalPoint(start).GetZ(), isMarked ? 10 : 15, 1e-6);
    EXPECT_NEAR(edges[0]->EvalPoint(end).GetZ(), isMarked ? 30 : 20, 1e-6);
  }
}

// Between winding edges, with knots from 0 to 1 and curvature that jumps.
TEST(FilletBetweenCurves, FollowsARollingBall) {
  // Poles and radius grow together, so the shape and the number of pieces must not depend on the
  // size.
  for (const double scale : {1., 1000.}) {
    SCOPED_TRACE(scale);
    EdgeModel model(scale);
    const auto spline = [&](const std::vector<VekMathPoint>& points, int multiplicity) {
      VekMathSetOfPoints poles(static_cast<int>(points.size()));
      for (int i = 0; i < poles.GetSize(); ++i)
        poles[i] = VekMathPoint() + (points[size_t(i)] - VekMathPoint()) * scale;
      // Degree 3 with one inner knot needs 4 poles plus the knot's multiplicity: 5 for a simple
      // knot, 6 for a double one. A simple knot keeps the curvature continuous, a double one keeps
      // only the tangent.
      return model.Edge(model.factory->CreateNurbsCurve(MakeKnots(3, {0, 0.4, 1}, {multiplicity}), 0, poles, nullptr));
    };
    VekEdgeCurve* const first = spline({{0, 0, 0}, {20, 4, 3}, {50, -5, 2}, {80, 3, -3}, {100, 0, 0}}, 1);
    // Runs against the first edge, from x = 105 to -5. Its double knot at 0.4 is the jump that
    // cuts the blend, so two sides with two parts each give 4 pieces.
    VekEdgeCurve* const second =
        spline({{105, 12, 2}, {80, 9, 0}, {60, 14, 6}, {30, 8, -2}, {20, 12, 1}, {-5, 11, 4}}, 2);
    const std::vector<BlendPiece> pieces = model.Blend(model.Connect(first, second, 15 * scale));
    EXPECT_EQ(pieces.size(), 4u);  // cut at the jump on each side
    for (const BlendPiece& piece : pieces) ExpectBallBetween(piece, first, second, 15 * scale);
  }
}

// On each side of the edges a blend ends at a kink and goes on behind it.
TEST(FilletBetweenCurves, EndsAtKinks) {
  EdgeModel model;
  // At no value here is the edge smooth in the middle: the slope goes from -2 / 22.5 to (bend + 2)
  // / 22.5, and these agree at bend = -4 alone. At 10 the step is 14 / 22.5, at -2 just 2 / 22.5.
  for (const double bend : {10., 2., 0.2, -0.2, -2.}) {
    SCOPED_TRACE(bend);
    VekMathSetOfPoints poles(5);
    // With degree 2 the double knot at 0.5 makes the curve pass through the middle pole (45, 0,
    // 0), with a corner there. Only the poles behind it are lifted by the bend.
    for (int i = 0; i < 5; ++i) poles[i] = VekMathPoint(22.5 * i, (i > 2 ? (i - 2) * bend : 0) + (i % 2 ? 2 : 0), 0);
    VekEdgeCurve* const first =
        model.Edge(model.factory->CreateNurbsCurve(MakeKnots(2, {0, 0.5, 1}, {2}), 0, poles, nullptr));
    VekEdgeCurve* const second = model.Segment({0, 8, 2}, {90, 9, 1});
    const std::vector<BlendPiece> pieces = model.Blend(model.Connect(first, second, 12));
    // Two sides, each in two parts, before and behind the kink.
    EXPECT_EQ(pieces.size(), 4u);
    for (const BlendPiece& piece : pieces) ExpectBallBetween(piece, first, second, 12);
  }
}

// Around two skew lines the ball runs in a loop, and its contacts go to and fro: six turns on each line.
TEST(FilletBetweenCurves, IsCutWhereContactsTurnBack) {
  EdgeModel model;
  VekEdgeCurve* const first = model.Segment({-20, 0, 0}, {20, 0, 0});
  VekEdgeCurve* const second = model.Segment({0, -20, 4}, {0, 20, 4});
  // The centre (x, y, z) keeps y² + z² = 25 and x² + (z - 4)² = 25, and z runs from -1 to 5. Where
  // x is positive, the contact on the first line goes out to x = 5 at z = 4, back to sqrt(24) at z
  // = 5, and out to 5 again: three turns. The negative half has three more, and the second line
  // behaves alike.
  const std::vector<BlendPiece> pieces = model.Blend(model.Connect(first, second, 5));
  // Twelve cuts divide a closed loop into 12 pieces. A loop that starts between two cuts has one
  // of these in two parts, which makes 13.
  EXPECT_GE(pieces.size(), 12u);
  EXPECT_LE(pieces.size(), 13u);  // the loop begins somewhere
  for (const BlendPiece& piece : pieces) ExpectBallBetween(piece, first, second, 5);

  // On long lines the loop meets neither an end nor the middle.
  EXPECT_GE(
      model.Blend(model.Connect(model.Segment({-20, 0, 0}, {60, 0, 0}), model.Segment({0, -60, 4}, {0, 20, 4}), 5))
          .size(),
      12u);
}

// A ball that rolls over an edge onto its face leaves the edge: of the loop, the half that holds the start is left.
TEST(FilletBetweenCurves, StaysOnItsSideOfAFace) {
  EdgeModel model;
  VekSurface* const face = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -20, -20, 20, 20);
  VekEdgeCurve* const second = model.Segment({0, -20, 4}, {0, 20, 4});
  VekMathSetOfPointsND start(5);
  // The start holds a parameter on each edge, then the ball's centre (0, sqrt(24), -1). This is 5
  // away from both lines, as 24 + 1 = 25 and 0 + 5² = 25, and it lies on the side where y is
  // positive.
  const double reach = std::sqrt(24), x[5] = {0, second->GetLimits().GetLowParam() + 20 + reach, 0, reach, -1};
  start.AddPoint(x);
  const struct {
    bool hasFace;
    double begin;  // of the edge
  } cases[] = {{false, -20}, {true, -20}, {true, 20}};
  // The edge runs once in either direction along the face. The half that is left has to be the
  // same.
  for (const auto& [hasFace, begin] : cases) {
    SCOPED_TRACE(testing::Message() << hasFace << " " << begin);
    VekPLine* const border =
        model.factory->CreatePLine(face->CreateParam(begin, 0), face->CreateParam(-begin, 0), face);
    std::unique_ptr<VekConnect> blend = model.Connect(model.Edge(border), second, 5, 0, 0, hasFace ? border : nullptr);
    // Given before the run, as it decides which half of the loop remains when there is a face.
    blend->SetStartingPoints(&start, VekIntersectionSignUnset, false);
    const std::vector<BlendPiece> pieces = model.Blend(std::move(blend));
    bool isBeyond = false;
    int onFace = 0, cuts = 0;
    for (const BlendPiece& piece : pieces) {
      int codes[2];
      piece.piece->GetStartAndEndDiagnostic(codes[0], codes[1]);
      // 16 is told where the ball came onto the face, 8 where the blend was cut at a turning
      // contact.
      for (const int code : codes) onFace += code == 16, cuts += code == 8;
      // Each end fills 12 numbers. The centre stands at 2 to 4, so number 3 is its y: negative on
      // the far side of the edge, 0 straight above it.
      std::vector<double> ends[2] = {std::vector<double>(12), std::vector<double>(12)};
      piece.piece->GetEndPoints(ends[0].data(), ends[1].data());
      for (int k = 0; k < 2; ++k) {
        isBeyond = isBeyond || ends[k][3] < -1e-3;
        EXPECT_TRUE(codes[k] != 16 || std::fabs(ends[k][3]) < 1e-3) << "told at the wrong end";
      }
    }
    // Without a face the ball goes round the whole loop and so gets to negative y. With the face
    // it must not.
    EXPECT_EQ(isBeyond, !hasFace);
    // The half with positive y has five turns inside: two of the contact on the first edge, at z =
    // 4, and three on the second, at z = 0, -1 and 0 again. Five cuts leave 6 pieces.
    EXPECT_GE(pieces.size(), hasFace ? 6u : 12u);
    EXPECT_EQ(onFace, hasFace ? 2 : 0);
    // Two pieces meet at each cut, so all ends but two are told as cuts. The two left over are the
    // ends on the face, or else the place where the loop begins and closes.
    EXPECT_EQ(cuts, 2 * static_cast<int>(pieces.size()) - 2);
  }
}

// The edges part until the ball just fits between them: there it comes round to their other side.
TEST(FilletBetweenCurves, KeepsToTheWantedSideWhereTheBallComesRound) {
  EdgeModel model;
  // The lines are about 6.1 apart at one end and 11.7 at the other, while the ball is 10 across.
  // It therefore turns back on the way, and one run leads from one side to the other.
  const auto measure = [&](int side) {
    return RunAndMeasure(
        *model.Connect(model.Segment({-50, 0, 1}, {50, 0, 10}), model.Segment({-50, 6, 0}, {50, 6, 0}), 5, side), 1)[1];
  };
  const double whole = measure(0);
  // Each side has to give half of what both give together. A ball that went on round the end would
  // give too much.
  for (const int side : {1, -1}) EXPECT_NEAR(measure(side), whole / 2, 0.01 * whole) << side;
}

// Around a line that is the axis of an arc, the ball turns about one point of the line: sections that meet there.
TEST(FilletBetweenCurves, RestsOnAPointOfAnEdge) {
  // The sizes go from a radius of 0.005 to one of 5000.
  for (const double scale : {1., 1e-3, 1e3}) {
    EdgeModel model(scale);
    const double radius = 5 * scale;
    VekEdgeCurve* const axis = model.Segment({0, 0, -20 * scale}, {0, 0, 20 * scale});
    // An open arc and a full circle, run in both directions, with the resting edge given first and
    // then second.
    for (const double turn : {2., 2 * std::numbers::pi})
      for (const bool isClockwise : {false, true})
        for (const int resting : {0, 1}) {
          // `resting` is the index of the edge on which the ball stands still, and 1 - resting
          // that of the arc.
          SCOPED_TRACE(testing::Message() << scale << " " << turn << " " << isClockwise << " " << resting);
          VekEdgeCurve* const arc = model.Circle(3 * scale, 0, 0, turn, isClockwise);
          const std::vector<BlendPiece> pieces =
              model.Blend(resting == 0 ? model.Connect(axis, arc, radius) : model.Connect(arc, axis, radius));
          // One blend for the point above the arc, one for the point below it.
          ASSERT_EQ(pieces.size(), 2u);
          for (const BlendPiece& blend : pieces) {
            ASSERT_NE(blend.surface, nullptr);
            VekGeometry* contact;
            int side;
            blend.piece->GetSupportContact(resting, contact, side);
            // The contact is a point here, where other tests get an edge curve.
            const auto* const point = dynamic_cast<const VekPoint*>(contact);
            ASSERT_NE(point, nullptr);
            const VekMathPoint place = point->GetMathPoint();
            VekCrvParam ends[2];
            int sense;
            blend.piece->GetSupportCurveLimits(ends[0], ends[1], sense, resting);
            // The ball does not move along this edge, so its limits shrink to a single parameter.
            EXPECT_EQ(ends[0].GetParam(), ends[1].GetParam());
            EXPECT_LE(axis->EvalPoint(ends[0]).DistanceTo(place), 1e-9 * scale);
            // The centre circles at distance 5 from the axis, level with the contact. It is 5 - 3
            // = 2 farther out than the arc, so the height is sqrt(25 - 4) = sqrt(21), above or
            // below.
            EXPECT_NEAR(std::fabs(place.GetZ()), std::sqrt(21) * scale, 1e-3);
            EXPECT_EQ(side, -blend.piece->GetContactOrientation(1 - resting));
            VekCrvParam start, end;
            // `side` is used again here, now to take the orientation; the side of the contact has
            // been checked already.
            blend.piece->GetSupportCurveLimits(start, end, side, 1 - resting);
            // The arc's parameter runs with length: a turn of 2 at radius 3 gives 6 at scale 1.
            EXPECT_NEAR(end.GetParam() - start.GetParam(), turn * 3 * scale, 1e-6 * scale);
            const auto* const border = dynamic_cast<const VekPCurve*>(blend.borders[size_t(1 - resting)]);
            ASSERT_NE(border, nullptr);
            // Where the sections meet there is no border curve on the surface, and code that uses
            // both borders has to allow for this.
            EXPECT_EQ(dynamic_cast<const VekPCurve*>(blend.borders[size_t(resting)]), nullptr);
            // Filled with a known value first, so that the check below can see whether Report
            // leaves it alone.
            VekCrvParam across = end;
            blend.piece->Report(1 - resting, start, resting, across);
            EXPECT_EQ(across.GetParam(), end.GetParam()) << "there is no place to tell";
            VekSurParam there;
            EXPECT_NE(blend.surface->InvertPoint(place, there), 0);
            for (int k = 0; k <= 20; ++k) {
              VekCrvParam at, onArc;
              at.SetParam(k / 20., border->GetLimits());
              border->GetSurParam(at, there);
              const VekMathPoint foot = blend.surface->EvalPoint(there);
              EXPECT_NE(arc->InvertPoint(foot, onArc), 0);
              VekMathVector normal;
              ASSERT_TRUE(blend.surface->EvalNormal(there, normal));
              // The sense of the surface's normal is not known, so both possible centres are
              // tried. The right one is one radius away from the resting point as well.
              const double distances[2] = {(foot + normal * radius).DistanceTo(place),
                                           (foot - normal * radius).DistanceTo(place)};
              EXPECT_LE(std::min(std::fabs(distances[0] - radius), std::fabs(distances[1] - radius)),
                        1e-3 + 1e-5 * radius);
            }
          }
        }
  }
}

// A line touches an arc where two of its spans join. Balls above and below roll over that place.
TEST(FilletBetweenCurves, RunsOverThePlaceWhereEdgesTouch) {
  EdgeModel model;
  const VekMathPoint corners[] = {{-4, 4, 0}, {-4, -1, 0}, {1, -1, 0}, {6, -1, 0}, {6, 4, 0}};
  // A weight of sqrt(0.5) on the corner poles makes each span an exact quarter of a circle, here
  // of radius 5 about (1, 4). The spans join at (1, -1), where the line y = -1 touches them.
  const double half = std::sqrt(0.5), weights[] = {1, half, 1, half, 1};
  VekEdgeCurve* const arc = model.Edge(
      model.factory->CreateNurbsCurve(MakeKnots(2, {0, 0.5, 1}, {2}), 1, VekMathSetOfPoints(corners, 5), weights));
  for (const double radius : {1.5, 2., 3.}) {
    const std::unique_ptr<VekConnect> blend = model.Connect(model.Segment({0, -1, 0}, {12, -1, 0}), arc, radius);
    blend->Run();
    // One blend above and one below the plane of the edges; neither may be cut at the touching
    // place.
    EXPECT_EQ(blend->GetNumberOfResults(), 2) << radius;
    // Beginning stands before the first piece, and Next has to be called to get to it. The limit
    // on the points shows that the ball does not creep over the place in tiny steps.
    for (blend->Beginning(); blend->Next();) EXPECT_LE(blend->GetPiece()->GetNumberOfPoints(), 60) << radius;
  }
}

// A parabola passes an arc by about the resolution, as edges from other programs do.
TEST(FilletBetweenCurves, AreWholeWhereEdgesNearlyCross) {
  for (const double apart : {-0.001, 0., 0.001}) {
    EdgeModel model;
    // The parabola crosses the arc's plane z = 1 at about (0.047, -2), which is 2.0005 from the
    // axis. The arc's radii of 2.001, 2 and 1.999 thus pass it closely on either side.
    const VekMathPoint poles[] = {{3, -2, -6}, {-3, -2, 2}, {3, -2, 10}};
    VekEdgeCurve* const parabola =
        model.Edge(model.factory->CreateNurbsCurve(MakeKnots(2, {0, 1}), 0, VekMathSetOfPoints(poles, 3), nullptr));
    VekEdgeCurve* const arc = model.Circle(2 - apart, 1, std::numbers::pi, 2 * std::numbers::pi);
    // One value is expected for the three distances, so a piece lost near the crossing shows.
    EXPECT_NEAR(RunAndMeasure(*model.Connect(parabola, arc, 4), 2)[1], 15.8, 0.5) << apart;
  }
}

// The ball reaches the high crests alone. Each holds it on both sides of the line.
TEST(FilletBetweenCurves, FindsShortPiecesOnALongEdge) {
  // High are the waves 50, 150 and so on to 950, ten in all.
  constexpr int kWaves = 1000, kHigh = 100;  // one of so many is high
  constexpr double kWave = 20;
  EdgeModel model;
  VekMathSetOfPointsND places(3);
  for (int k = 0; k <= 8 * kWaves; ++k) {
    // The division groups 8 places into a wave. Crests rise to 1.3 or to 0.8, which leaves 5.7 or
    // 6.2 up to the line at z = 7. A ball of radius 3 spans at most 6, so it reaches the high ones
    // alone.
    const double height = k / 8 % kHigh == kHigh / 2 ? 0.8 : 0.3;
    const double place[] = {kWave / 8 * k, 0, 0.5 + height * std::sin(k * std::numbers::pi / 4)};
    places.AddPoint(place);
  }
  const auto blend = model.Connect(model.Segment({0, 0, 7}, {kWave * kWaves, 0, 7}),
                                   model.Edge(model.factory->CreateSpline(places)), 3);
  blend->Run();
  // Ten high crests with the ball on both sides of the line give 20 pieces, each short against an
  // edge of length 20000.
  EXPECT_EQ(blend->GetNumberOfResults(), 2 * (kWaves / kHigh));
}

// Conics are tangent to the ball, too; the parameter tells where the middle stands between the chord and the pole.
TEST(FilletBetweenCurves, HasConicSections) {
  for (const double scale : {1., 1e3}) {
    EdgeModel model(scale);
    VekMathSetOfPoints poles(5);
    // Five poles with degree 4 make a single span without inner knots, so nothing cuts the blend
    // and each side has one piece.
    for (int i = 0; i < 5; ++i) poles[i] = VekMathPoint(22.5 * i * scale, (i % 2 ? 6 : 0) * scale, i * scale);
    VekEdgeCurve* const first =
        model.Edge(model.factory->CreateNurbsCurve(MakeKnots(4, {0, 1}, {}), 0, poles, nullptr));
    VekEdgeCurve* const second = model.Segment({0, 14 * scale, 2 * scale}, {90 * scale, 15 * scale, scale});
    for (const double ratio : {0.3, 0.7}) {
      const std::vector<BlendPiece> pieces =
          model.Blend(model.Connect(first, second, 12 * scale, 0, 0, nullptr, ratio));
      EXPECT_EQ(pieces.size(), 2u);
      for (const BlendPiece& piece : pieces) {
        // This holds for conics too, as it looks at the borders only, where they share the
        // tangents of the ball.
        ExpectBallBetween(piece, first, second, 12 * scale);
        VekCrvParam start, end;
        int sense;
        piece.piece->GetSupportCurveLimits(start, end, sense, 0);
        VekCurve* section = nullptr;
        VekCrvLimits limits;
        // Takes the section in the middle of the piece, away from its ends.
        start = first->CreateParam(0.5 * (start.GetParam() + end.GetParam()));
        piece.piece->CreateCurve(section, limits, start, 0);
        ASSERT_NE(section, nullptr);
        VekMathPoint points[3];
        for (int k = 0; k < 3; ++k) {
          VekCrvParam at;
          // Fractions 0, 0.5 and 1 of the section: its two contacts and the middle between them.
          at.SetParam(0.5 * k, limits);
          points[k] = section->EvalPoint(at);
          VekSurParam there;
          EXPECT_NE(piece.surface->InvertPoint(points[k], there), 0) << k;
        }
        const VekMathPoint chord = points[0] + (points[2] - points[0]) * 0.5;
        const double half = 0.5 * points[0].DistanceTo(points[2]);
        // Half a chord h of a circle of radius r has its pole at h² / sqrt(r² - h²) above the
        // chord. With r = 12 and h = 6 this is 36 / 10.39 = 3.46, and a ratio of 0.3 puts the
        // middle 1.04 above the chord.
        const double toPole = half * half / std::sqrt(144 * scale * scale - half * half);  // of the tangents' meeting
        EXPECT_NEAR(points[1].DistanceTo(chord), ratio * toPole, 1e-3);
      }
    }
  }
}

// Edges have no curvature that sections could continue.
TEST(FilletBetweenCurves, HasArcsWhenAskedToContinueCurvature) {
  EdgeModel model;
  // Has to come before Connect, which makes the tool.
  model.areSmooth = true;
  VekEdgeCurve* const first = model.Segment({0, 0, 0}, {0, 0, 50});
  VekEdgeCurve* const second = model.Segment({6, 0, 0}, {6, 1, 50});
  const std::vector<BlendPiece> pieces = model.Blend(model.Connect(first, second, 5));
  // The request must neither fail nor cost a side.
  ASSERT_EQ(pieces.size(), 2u);
  for (const BlendPiece& piece : pieces) ExpectBallBetween(piece, first, second, 5);
}

// Around the axis of two circles the ball's centre may lie on the other side than a contact, and run against it.
TEST(FilletBetweenCurves, TellsItsTwists) {
  EdgeModel model;
  constexpr double kTurn = 2 * std::numbers::pi;
  // Counts the pieces with any twist at all, so that the loop cannot pass merely because none was
  // found.
  int twisted = 0;
  for (const BlendPiece& blend :
       model.Blend(model.Connect(model.Circle(3, 0, 0, kTurn), model.Circle(3, 6, 0, kTurn), 5))) {
    VekCrvParam start, end;
    int sense, kind = -1;
    blend.piece->GetSupportCurveLimits(start, end, sense, 0);
    EXPECT_TRUE(blend.piece->TwistedSurface(start, end, 0, kind));
    std::vector<double> row(12), last(12);
    blend.piece->GetEndPoints(row.data(), last.data());
    // The ends hold the centre from 2 on, the first contact from 5 and the second from 8. A
    // negative product of the parts in x and y means that centre and contact lie on opposite sides
    // of the z axis.
    const bool isFirst = row[2] * row[5] + row[3] * row[6] < 0, isSecond = row[2] * row[8] + row[3] * row[9] < 0;
    // 1 and 2 name the single contact that runs against the centre, and 4 stands for both.
    EXPECT_EQ(kind, isFirst && isSecond ? 4 : isFirst ? 1 : isSecond ? 2 : 0);
    twisted += kind != 0;
  }
  // In a plane through the axis, contacts on the same side give centres at radius 7, without a
  // twist, or at -1, twisted against both. Contacts on opposite sides give 1.87 and -1.87, each
  // twisted against one of them. These two come in halves, so there are 1 + 2 + 2.
  EXPECT_EQ(twisted, 5);  // one and two halves twice
}

// What the caller sets between two runs counts.
TEST(FilletBetweenCurves, CanRunAgain) {
  EdgeModel model;
  VekEdgeCurve* const first = model.Segment({-20, 0, 0}, {60, 0, 0});
  const std::unique_ptr<VekConnect> blend = model.Connect(first, model.Segment({0, -60, 4}, {0, 20, 4}), 5);
  const VekCrvLimits whole = first->GetLimits();
  // Leaves the first edge from x = 20 on, while the contacts of the loop stay within 5 of the
  // origin. The first run therefore finds nothing.
  blend->SetSupportLimits(0, VekCrvLimits(whole.GetLowParam() + 40, whole.GetHighParam(), first->GetParamReference()));
  const int table[2] = {7, 9};
  blend->SetSupportIndexTable(table);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 0);
  blend->SetSupportLimits(0, whole);
  // The second run has to take up the wider limits and drop the empty result, but keep the index
  // table that was set before the first.
  blend->Run();
  ASSERT_GE(blend->GetNumberOfResults(), 12);
  blend->Beginning(), blend->Next();
  EXPECT_EQ(blend->GetPiece()->GetSupportIndex(1), 9);
}

TEST(FilletBetweenCurves, RecordsHoldTheCallersNumbers) {
  EdgeModel model;
  const std::unique_ptr<VekConnect> blend =
      model.Connect(model.Segment({-20, 0, 0}, {20, 0, 0}), model.Segment({0, -20, 4}, {0, 20, 4}), 5);
  const int table[2] = {7, 9};
  blend->SetSupportIndexTable(table);
  VekOzmStream out;
  // Written without a run: the record is to hold the input, with the caller's numbers in place of
  // 0 and 1.
  blend->WriteInput(out);
  std::vector<char> bytes(out.GetLength());
  out.GetMemoryCopy(bytes.data(), bytes.size());
  // Declared before the loaded operator and so destroyed after it.
  VekExtOzmReplay context;  // closes what the record brings
  VekOzmStream in(bytes.data(), bytes.size());
  in.SetReplayContext(&context);
  const std::unique_ptr<VekConnect> loaded(static_cast<VekConnect*>(VekLoadVekConnectCrvCrv(in, 1, 15)));
  ASSERT_NE(loaded, nullptr);
  int index = 0;
  loaded->GetSupportIndex(1, index);
  EXPECT_EQ(index, 9);
}

// A rough start is brought onto the blend, which then begins there.
TEST(FilletBetweenCurves, CorrectsItsStart) {
  EdgeModel model;
  VekMathSetOfPoints poles(2);
  poles[0] = VekMathPoint(6, 0, 0), poles[1] = VekMathPoint(6, 0, 50);
  // The second one from 0 to 1.
  VekEdgeCurve* const edges[2] = {
      model.Segment({0, 0, 0}, {0, 0, 50}),
      model.Edge(model.factory->CreateNurbsCurve(MakeKnots(1, {0, 1}, {}), 0, poles, nullptr))};
  // Turns a height into a parameter of either edge. On the second, height 20 is 0.4, as its 50
  // units run from 0 to 1.
  const auto locate = [&](int edge, double height) {
    VekCrvParam at;
    at.SetParam(height / 50, edges[edge]->GetLimits());
    return at.GetParam();
  };
  for (const int support : {0, 1}) {
    const std::unique_ptr<VekConnect> blend = model.Connect(edges[0], edges[1], 5);
    // The sign of the centre's y chooses the side; the other support takes the other one.
    const double side = support == 0 ? 1 : -1;
    double start[5], param = 0;
    // Set to 1 beforehand, so that the check sees the call clear it.
    uchar isUnmoved = 1;
    // The parameter on the other edge is right and fixes the section at height 20; the one on
    // `support` is 2 off. The centre is rough as well: it should be at (3, 4 * side, 20).
    for (int i = 0; i < 2; ++i) start[i] = locate(i, i == support ? 22 : 20);
    start[2] = 3, start[3] = side, start[4] = 0;
    ASSERT_TRUE(blend->ReportInit(nullptr, support, start, param, isUnmoved, nullptr));
    EXPECT_EQ(isUnmoved, 0);
    EXPECT_NEAR(start[support], locate(support, 20), 1e-6);
    EXPECT_NEAR(start[3], 4 * side, 1e-6);
    EXPECT_NEAR(start[4], 20, 1e-6);
    blend->Run();
    ASSERT_EQ(blend->GetNumberOfResults(), 1);  // on the start's side alone

    // Being off along the edge counts by how fast the contact runs.
    blend->Beginning(), blend->Next();
    VekCrvParam at = edges[0]->CreateParam(start[0]);
    // The contact runs with speed 2 in z and is 0.01 off in the same direction. That is a shift of
    // 0.01 / 2 = 0.005 in the parameter and no gap between surfaces.
    const double none[3] = {}, aside[3] = {0, 0, 0.01}, along[3] = {0, 0, 2};
    double gap;
    EXPECT_TRUE(blend->GetPiece()->ComputeMaxGap(0, at, aside, none, along, gap));
    EXPECT_NEAR(gap, 0.005, 1e-9);
    // Another start costs nobody the pieces of the last run.
    ASSERT_TRUE(blend->ReportInit(nullptr, support, start, param, isUnmoved, nullptr));
    EXPECT_EQ(blend->GetNumberOfResults(), 1);
  }
}

// The ball stays on the side of the edge's face, even when the given one lies on the other.
TEST(FilletBetweenCurves, ReportsStartsAboveTheFace) {
  EdgeModel model;
  VekSurface* const face = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, -20, 0, 0, 50);  // normal to -y
  VekPLine* const border = model.factory->CreatePLine(face->CreateParam(0, 0), face->CreateParam(0, 50), face);
  VekEdgeCurve *const first = model.Edge(border), *const second = model.Segment({6, 0, 0}, {6, 0, 50});
  for (const double side : {1., -1.}) {
    // Both sides are passed as 0, so the face alone decides. Its normal points to -y, and a centre
    // given at y = 4 has to come back at -4 too.
    const std::unique_ptr<VekConnect> blend = model.Connect(first, second, 5, 0, 0, border);
    double start[5] = {first->GetLimits().GetLowParam() + 22, second->GetLimits().GetLowParam() + 20, 3, 4 * side, 20};
    double param = 0;
    uchar isUnmoved;
    ASSERT_TRUE(blend->ReportInit(nullptr, 0, start, param, isUnmoved, nullptr));
    EXPECT_NEAR(start[3], -4, 1e-6);
  }
}

TEST(FilletBetweenCurves, RefusesABallWithoutEnd) {
  EdgeModel model;
  VekEdgeCurve* const first = model.Segment(VekMathPoint(0, 0, 0), VekMathPoint(50, 0, 0));
  VekEdgeCurve* const second = model.Segment(VekMathPoint(0, 5, 0), VekMathPoint(50, 5, 0));
  try {
    // Making the blend and running it are both inside the try, so either may refuse the radius.
    model.Connect(first, second, std::numeric_limits<double>::infinity())->Run();
    ADD_FAILURE();
  } catch (const VekError::ThrowSmartPtr& caught) {
    // The id is compared, not the text of the message. An exception of another type is not caught
    // here and fails the test.
    EXPECT_STREQ(caught->GetMsgId(), "GeoOpInSweepInvalidRadius_ERR_3007");
  }
}

TEST(FilletBetweenCurves, LeavesNothingBehind) {
  EdgeModel model;
  VekEdgeCurve* const first = model.Segment({0, 0, 0}, {0, 0, 50});
  VekEdgeCurve* const second = model.Segment({6, 0, 0}, {6, 1, 50});
  // Counted after the edges are made, so only what the blends add can change it.
  const int before = model.factory->GetNumberOfObjects();
  for (const double radius : {5., 2.}) {  // the second is too small
    const std::unique_ptr<VekConnect> blend = model.Connect(first, second, radius);
    blend->Run();
    // A ball of radius 2 spans 4 and cannot touch edges that are 6 apart. Having no result is not
    // an error.
    EXPECT_EQ(blend->GetNumberOfResults(), radius == 5 ? 2 : 0);
  }
  // Each blend is gone at the end of its round, and its pieces and helpers have to be gone with
  // it.
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
}

TEST(FilletBetweenCurves, IsReplayed) {
  EdgeModel model;
  VekEdgeCurve* const first = model.Segment({-20, 0, 0}, {20, 0, 0});
  VekEdgeCurve* const second = model.Segment({0, -20, 4}, {0, 20, 4});
  // The flag gives two inputs that differ in the radius alone, 5 and 5.5.
  CheckReplay("VekConnectCrvCrv", [&](bool isFirst) { model.Connect(first, second, isFirst ? 5 : 5.5)->Run(); });
  // The ball rests on the first.
  VekEdgeCurve* const axis = model.Segment({0, 0, -20}, {0, 0, 20});
  // Here the arc's angle differs, 2 against 1.9. This puts the case of a contact that is a point
  // through the replay as well.
  CheckReplay("VekConnectCrvCrv",
              [&](bool isFirst) { model.Connect(axis, model.Circle(3, 0, 0, isFirst ? 2 : 1.9), 5)->Run(); });
}
