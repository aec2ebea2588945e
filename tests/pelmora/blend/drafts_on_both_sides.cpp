// Two drafts that leave two edges and meet on a surface.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <random>
#include <type_traits>
#include <utility>

#include "AlignedModels.h"
#include "BlendModel.h"
#include "MakeKnots.h"
#include "Notched.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPLine.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTorus.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// Turns degrees into radians, the unit in which the tools and the measured sections hold their
// angles: 3 * kDegree is about 0.0524.
constexpr double kDegree = VekPI / 180;

// Adds edges, drafts and their tools to the basic model. The model owns the tools that its blends
// borrow, so a blend has to be run and read while its model is alive. Drafts are made unrun: a
// test may first limit angles, mark a support or give starts, and then calls Run.
struct Model : BlendModel {
  using BlendModel::BlendModel;
  VekEdgeCurve* Edge(VekCurve* curve) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(curve);
  }
  // `faces`: may be null. The first direction is up, the second one down, or up as well (`second` = 1).
  std::unique_ptr<VekConnect> Draft(VekEdgeCurve* const* edges, VekPCurve* const* faces, VekSurface* common,
                                    const double* least, double smooth, const VekMathVector& up = {0, 0, 1},
                                    short side = 1, int second = -1, short secondSide = 0) {
    // MakeTool keeps the tool in tools_ and hands out an interface to it. That interface is
    // released as soon as the blend is made, while the tool itself lives on in the model.
    VekIPGMConnectTool* const itf = MakeTool(least, smooth, up, second);
    // Side 0 stands for "the same as the first one", so a caller names the second side only where
    // it differs, as with a wall whose normal is turned round.
    if (secondSide == 0) secondSide = side;
    std::unique_ptr<VekConnect> blend(CreateConnect(factory, newest, edges[0], faces[0], side, 0, nullptr, 0, 0, 1,
                                                    edges[1], faces[1], secondSide, 0, nullptr, 0, 0, 1, common, itf,
                                                    VekSkillUnrun));
    itf->Release();
    return blend;
  }

  // For supports that are surfaces, which the drafts touch rather than leave. The first direction
  // is fixed to z here and the second one to its opposite, so models made for this overload lie
  // with their common surface between an upper and a lower support.
  std::unique_ptr<VekConnect> Draft(VekSurface* const* supports, const int* sides, VekSurface* common,
                                    const double* least, double smooth) {
    VekIPGMConnectTool* const itf = MakeTool(least, smooth, {0, 0, 1});
    std::unique_ptr<VekConnect> blend(
        CreateConnect(factory, newest, supports[0], supports[1], common, itf, sides[0], sides[1], VekSkillUnrun));
    itf->Release();
    return blend;
  }
  // Of the last drafts, before they run.
  void SetMostAngle(double most) { tools_.back()->SetAlphaLimits(0, most), tools_.back()->SetBetaLimits(0, most); }

 private:
  // The second direction is `up` times `second`: -1 gives the opposite direction, for supports on
  // two sides of the common surface, and 1 gives the same one, for two supports on one side.
  VekIPGMConnectTool* MakeTool(const double* least, double smooth, const VekMathVector& up, int second = -1) {
    // Smoothing chooses the kind of blend. Above 0 the two angles share what is needed, which
    // tests check with EvalMixing. At 0 the first draft is the master: it keeps its least angle,
    // and the second one follows to wherever the first meets the common surface.
    const auto type = smooth > 0 ? VekDraftBothSidesTool::Ideal : VekDraftBothSidesTool::MasterSlave1;
    // Tools are held by pointer, so they stay where they are when the vector grows, and earlier
    // blends can go on using theirs. The newest one is at the back, which SetMostAngle relies on.
    tools_.push_back(
        std::make_unique<VekDraftBothSidesTool>(newest, up, up * second, least[0], least[1], type, smooth));
    return static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(tools_.back().get(), IID_VekIPGMConnectTool, VekOzmItfKeep));
  }
  std::vector<std::unique_ptr<VekDraftBothSidesTool>> tools_;  // blends borrow theirs
};

// One cut across a piece. Index 0 belongs to the first draft and 1 to the second: its angle with
// the pulling direction in radians, its length from support to common surface, and the point where
// it leaves the support. Both drafts share the point `common`.
struct Section {
  double angles[2], lengths[2];
  VekMathPoint ends[2], common;
};

// Makes both surfaces with their borders, and measures them at places along the piece.
template <class Support>
std::vector<Section> Measure(VekConnectPieceCx2& piece, Support* const* supports, VekSurface* common,
                             const VekMathVector& up) {
  // 60 steps give 61 sections, so that the first and the last one lie exactly on the ends of the
  // piece. Tests use those two for the length of straight pieces and to see whether a piece is
  // closed.
  constexpr int kPlaces = 60;
  const double resolution = common->GetToleranceObject().Resolution();
  VekCrvParam start, end;
  int sense;
  // The limits are taken on support 0 and serve for both surfaces, so that these cover the same
  // stretch of the piece.
  piece.GetSupportCurveLimits(start, end, sense, 0);
  VekSurface* surfaces[2] = {};
  for (int i = 0; i < 2; ++i) {
    // The array is not initialised, so CreateSurface has to fill all four entries before they are
    // looked at. A null entry fails the cast below just as a border of another kind does.
    VekGeometry* borders[4];
    int orientation = 0;
    piece.CreateSurface(surfaces[i], orientation, start, end, 0, 15, borders, i, 2);
    for (const VekGeometry* const border : borders) EXPECT_TRUE(dynamic_cast<const VekCurve*>(border)) << i;
  }
  std::vector<Section> sections;
  for (int k = 0; k <= kPlaces; ++k) {
    Section section;
    double u0, v0, u1, v1;
    // The range of u is read from the first surface and the same u is used on the second one. This
    // holds as long as both surfaces run along the piece with equal parameters; the comparison of
    // their far points below would show if they didn't.
    surfaces[0]->GetLimits().GetExtremities(u0, v0, u1, v1);
    const double u = std::lerp(u0, u1, double(k) / kPlaces);
    for (int i = 0; i < 2; ++i) {
      // Across a surface v runs from the support at v0 to the common surface at v1. The limits are
      // read anew for each surface, since their ranges of v may differ.
      surfaces[i]->GetLimits().GetExtremities(u0, v0, u1, v1);
      section.ends[i] = surfaces[i]->EvalPoint(surfaces[i]->CreateParam(u, v0));
      const VekMathPoint far = surfaces[i]->EvalPoint(surfaces[i]->CreateParam(u, v1));
      // The first surface sets the common point, and the second one is compared with it. For i = 0
      // the check below is trivially true.
      if (i == 0) section.common = far;
      EXPECT_LT(far.DistanceTo(section.common), 1e-6 * resolution) << k;
      VekMathVector normal;
      EXPECT_TRUE(surfaces[i]->EvalNormal(surfaces[i]->CreateParam(u, v0), normal));
      // An upright draft has a level normal, and the sine of its lean is the normal's part along
      // `up`, which must be a unit vector. The absolute value drops the sense of the surface and
      // the side to which it leans, so angles in a Section are not negative, even where a test
      // asks for negative least angles.
      section.angles[i] = std::fabs(std::asin(normal * up));
      section.lengths[i] = far.DistanceTo(section.ends[i]);
      // An edge is inverted to one parameter and a surface to two, so the type of the result
      // follows from the type of support. The parameter itself isn't used: what counts is that the
      // end of the draft can be found on its support.
      std::conditional_t<std::is_base_of_v<VekSurface, Support>, VekSurParam, VekCrvParam> on;
      EXPECT_TRUE(supports[i]->InvertPoint(section.ends[i], on)) << k;
    }
    VekSurParam at;
    EXPECT_TRUE(common->InvertPoint(section.common, at)) << k;
    sections.push_back(section);
  }
  return sections;
}

// How the angles share what is needed.
double EvalMixing(const Section& section, const double* least, double smooth) {
  // The mixing is the geometric mean of both margins over the least angles, each times its length.
  // The soft term keeps it above 0 when lengths vanish: with no lengths and both angles at 90
  // degrees it is just `smooth`. With lengths of 10 and 8 and a smoothing of 0.2, the margins have
  // a product of about 0.04 / 80 = 0.0005, such as 0.022 for each.
  const double soft = smooth * smooth / ((VekPIBY2 - least[0]) * (VekPIBY2 - least[1]));
  double product = 1;
  for (int i = 0; i < 2; ++i)
    product *= (section.angles[i] - least[i]) * std::sqrt(soft + section.lengths[i] * section.lengths[i]);
  // If one angle falls below its least one, the product is negative. The result is then 0 instead
  // of no number, and a comparison with a positive smoothing fails plainly.
  return std::sqrt(std::max(product, 0.));
}

}  // namespace

// On a level floor one angle tells the other.
TEST(DraftsOnBothSides, BetweenLinesHaveAClosedForm) {
  for (const double scale : {1., 100.})
    for (const double turn : {0., 0.7}) {
      SCOPED_TRACE(testing::Message() << scale << ", turned by " << turn);
      Model model(scale);
      // `up` and `side` are unit vectors, turned together about the y axis, so they remain at
      // right angles. All places are given in this frame, hence the expected numbers are the same
      // for both turns, while at 0.7 the pulling direction is no longer a coordinate axis.
      const VekMathVector up(std::sin(turn), 0, std::cos(turn)), side(std::cos(turn), 0, -std::sin(turn));
      const auto at = [&](double aside, double along, double height) {
        return VekMathPoint() + (side * aside + VekMathVector(0, along, 0) + up * height) * scale;
      };
      VekSurface* const floor =
          model.Plane(at(0, 0, 0), at(1, 0, 0), at(0, 1, 0), -50 * scale, -50 * scale, 50 * scale, 50 * scale);
      constexpr double kHeights[] = {10, 8}, kShift = 0.4, kSmooth = 0.2;
      const double least[] = {3 * kDegree, 5 * kDegree};
      // The second line is drawn from 20 to -20, against the first one. The drafts must not depend
      // on the edges having the same sense.
      VekEdgeCurve* const edges[] = {
          model.Edge(model.factory->CreateLine(at(0, -20, kHeights[0]), at(0, 20, kHeights[0]))),
          model.Edge(model.factory->CreateLine(at(kShift, 20, -kHeights[1]), at(kShift, -20, -kHeights[1])))};
      VekPCurve* const none[2] = {};
      const auto blend = model.Draft(edges, none, floor, least, kSmooth * scale, up);
      ASSERT_EQ(blend->Run(), 0);
      // The second edge is nearer to that side on which the first draft is the steeper one.
      ASSERT_EQ(blend->GetNumberOfResults(), 2);
      for (blend->Beginning(); blend->Next();) {
        const std::vector<Section> sections = Measure(*blend->GetPiece(), edges, floor, up);
        EXPECT_GT(sections.front().common.DistanceTo(sections.back().common), 39.9 * scale);
        double margins[2];
        // The completeness at the start is how far each angle exceeds its least one. The first
        // section lies at that start, so its measured angles must give the same margins.
        EXPECT_TRUE(blend->GetPiece()->GetStartAndEndCompleteness(margins));
        for (const int i : {0, 1}) EXPECT_NEAR(margins[i], sections[0].angles[i] - least[i], 1e-6);
        for (const Section& s : sections) {
          // How far aside the drafts meet the floor, in unscaled units, tells both angles. The
          // second one reaches its least 5 degrees on the positive side at 0.4 + 8 * tan(5
          // degrees) = 1.10, where the first one already has 6.3 degrees. On the negative side the
          // first one needs -0.52, which is more than enough for the second.
          const double way = (s.common - at(0, 0, 0)) * side / scale;
          EXPECT_NEAR(std::tan(s.angles[0]), std::fabs(way) / kHeights[0], 1e-6);
          EXPECT_NEAR(std::tan(s.angles[1]), std::fabs(way - kShift) / kHeights[1], 1e-6);
          EXPECT_NEAR(EvalMixing(s, least, kSmooth * scale), kSmooth * scale, 1e-3 * scale);
        }
      }
    }
}

// A round part, parted in the middle: drafts run all round it, also upright ones, and don't cross it.
TEST(DraftsOnBothSides, RunAllRound) {
  Model model;
  // The floor is much wider than the rings, so no draft ends at its border and each can close.
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekPCurve* const none[2] = {};
  const auto circle = [&](double radius, double height) {
    return model.Edge(model.factory->CreateCircle(
        radius, VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI));
  };
  // Without smoothing the first draft has exactly its least angle. At 0 degrees it is upright, and
  // the drafts inside and outside the ring fall together into one: those are the two cases with a
  // single result. In the others the drafts lean to either side, which gives two.
  const struct {
    double second, least, smooth;
    int results;
  } cases[] = {{20, 3, 0.1, 2}, {21, 3, 0.1, 2}, {20, 0, 0.1, 2},  {20, 3, 0, 2},
               {20, 0, 0, 1},   {21, 0, 0, 1},   {20, -3, 0.1, 2}, {21, -3, 0, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.second << ", " << c.least << " degrees, smoothing " << c.smooth);
    const double least[] = {c.least * kDegree, c.least * kDegree};
    VekEdgeCurve* const edges[] = {circle(20, 10), circle(c.second, -10)};
    const auto blend = model.Draft(edges, none, floor, least, c.smooth);
    ASSERT_EQ(blend->Run(), 0);
    EXPECT_EQ(blend->GetNumberOfResults(), c.results);
    for (blend->Beginning(); blend->Next();) {
      const std::vector<Section> sections = Measure(*blend->GetPiece(), edges, floor, {0, 0, 1});
      // A piece that goes all round begins where it ends.
      EXPECT_LT(sections.front().common.DistanceTo(sections.back().common), 1e-6);
      for (const Section& s : sections) {
        // The floor is level and the rings are centred above its origin, so the distance from
        // there is the radius at which the drafts meet. For a second ring of 21 and an upright
        // first draft it is 20, and the second draft leans by 1 in 10, which is 5.7 degrees.
        const double radius = s.common.DistanceTo(VekMathPoint());
        EXPECT_NEAR(std::tan(s.angles[0]), std::fabs(radius - 20) / 10, 1e-4);
        EXPECT_NEAR(std::tan(s.angles[1]), std::fabs(radius - c.second) / 10, 1e-4);
      }
    }
  }
}

// Between two rings either draft can have nearly its least angle. Both solutions are found, and the one with less to
// lean is kept.
TEST(DraftsOnBothSides, LeanAsLittleAsPossibleBetweenRings) {
  for (const double scale : {0.1, 1.}) {
    Model model(scale);
    const auto circle = [&](double radius, double height) {
      return model.Edge(model.factory->CreateCircle(
          radius * scale,
          VekMathPlane(VekMathPoint(0, 0, height * scale), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI));
    };
    // The second ring is wider by 2, so between the rings a wall leaning outwards from the first
    // leans inwards from the second. Either can be close to its 3 degrees while the other one
    // takes up the rest.
    VekEdgeCurve* const edges[] = {circle(10, 10), circle(12, -15)};
    VekPCurve* const none[2] = {};
    const double least[] = {3 * kDegree, 3 * kDegree}, size = 60 * scale;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -size, -size, size, size);
    const std::vector<double> answer = RunAndMeasure(*model.Draft(edges, none, floor, least, 0.2 * scale), 3);
    // The length divided by a full turn is the sum of the radii. At exactly 3 degrees the first
    // draft would reach 10 + 10 * tan(3 degrees) = 10.524; smoothing moves this to 10.588, where
    // the second one leans 5.4 degrees. The solution that must not be counted lies near 12 - 15 *
    // tan(3 degrees) = 11.21.
    EXPECT_NEAR(answer[3] / Vek2PI, (9.453 + 10.588) * scale, 0.02 * scale);  // on either side of the first ring
  }
}

// Both solutions meet where the edges come too close to each other. A start chooses its own one.
TEST(DraftsOnBothSides, KeepThoseThroughTheStart) {
  Model model;
  // Seen from above, the lines start together at x = -50 and are 4 apart at x = 50. So there is
  // room for two solutions between them at the far end, and none near the beginning.
  const VekMathPoint ends[] = {{-50, 0, 10}, {50, 0, 10}, {-50, 0, -15}, {50, -4, -15}};
  VekEdgeCurve* const edges[] = {model.Edge(model.factory->CreateLine(ends[0], ends[1])),
                                 model.Edge(model.factory->CreateLine(ends[2], ends[3]))};
  VekPCurve* const none[2] = {};
  const double least[] = {3 * kDegree, 3 * kDegree};
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60);
  const auto blend = model.Draft(edges, none, floor, least, 0.2);
  // A start holds a parameter on each support and two on the floor. Here 90 is the distance from x
  // = -50 to x = 40, where the second line lies at y = -3.6. With 3 degrees its draft would meet
  // the floor at -3.6 + 0.79 = -2.81, so -2.7 is close to the solution in which the second draft
  // is the steep one.
  double start[] = {90, 90, 40, -2.7}, param = start[0];
  uchar isUnmoved;
  // The start has to be given before Run. The parameter passed is that of the start itself, so
  // this call takes the point over instead of choosing another place.
  ASSERT_TRUE(blend->ReportInit(nullptr, 0, start, param, isUnmoved, nullptr));
  ASSERT_EQ(blend->Run(), 0);
  // The fourth number of an end is its second parameter on the floor, which is y here. The least
  // one over all ends shows which of the two solutions was followed, whatever the sense of the
  // pieces.
  double farthest = 0;
  for (blend->Beginning(); blend->Next();) {
    double first[15], last[15];
    blend->GetPiece()->GetEndPoints(first, last);
    farthest = std::min({farthest, first[3], last[3]});
  }
  EXPECT_LT(farthest, start[3]);  // those of the other solution end at -0.7
}

// The second edge snakes under the first one: its draft is upright wherever they cross, and begins anew on the other
// side.
TEST(DraftsOnBothSides, BeginAnewWhereTheyLeanTheOtherWay) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  VekPCurve* const none[2] = {};
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 80; ++i) {
    // The second edge passes under the first one wherever 0.5 * x + 0.3 is a multiple of pi, for
    // instance at x = -0.6 and x = 5.68. There the floor point straight below the first edge is
    // also straight above the second, so both drafts are upright.
    const double x = 0.5 * i - 20, row[] = {x, 2 * std::sin(0.5 * x + 0.3), -10};
    points.AddPoint(row);
  }
  VekEdgeCurve* const edges[] = {model.Edge(model.factory->CreateLine({-20, 0, 10}, {20, 0, 10})),
                                 model.Edge(model.factory->CreateSpline(points))};
  // With a least angle of 0 and no smoothing the first draft stays upright, and the drafts meet
  // the floor right below the first edge. This makes the expected line straight, so the distances
  // between ends can be added up to its 40.
  const double least[] = {0, 0};
  const auto blend = model.Draft(edges, none, floor, least, 0);
  ASSERT_EQ(blend->Run(), 0);
  EXPECT_GE(blend->GetNumberOfResults(), 7);  // there are 6 crossings
  double length = 0;
  for (blend->Beginning(); blend->Next();) {
    const std::vector<Section> sections = Measure(*blend->GetPiece(), edges, floor, {0, 0, 1});
    length += sections.front().common.DistanceTo(sections.back().common);
  }
  EXPECT_NEAR(length, 40, 0.5);
}

// The floor bends, so that the second draft is upright twice on its way: the pieces meet there. Parameters from 0 to 1
// do not matter, however large the model is.
TEST(DraftsOnBothSides, MeetWhereTheyAreUprightOnABentFloor) {
  for (const double scale : {1., 100.})
    for (const double range : {1., 120 * scale}) {
      SCOPED_TRACE(testing::Message() << scale << ", parameters up to " << range);
      Model model(scale);
      const auto at = [=](double x, double y, double z) { return VekMathPoint(x * scale, y * scale, z * scale); };
      VekSurface* const floor = MakeSplineSurface(
          model.factory,
          [&](double u, double v) {
            const double x = 120 * u - 60, y = 120 * v - 60;
            // A saddle, level at its middle. Along x = 0 it sinks with y, from 0 to -0.96 at y =
            // 40, so the height that the first draft has to climb from -8 shrinks from 8 to 7.04.
            return at(x, y, 0.0006 * (x * x - y * y));
          },
          range, range, 6, 6);
      VekPCurve* const none[2] = {};
      const double least[] = {3 * kDegree, 3 * kDegree};
      // At 3 degrees the first draft moves aside by 0.0524 times its height, which is between
      // 0.369 and 0.419 here. All these shifts lie in that range, so the draft passes under the
      // second edge twice. For 0.39 the height is 7.44, which the floor has at y = -30.5 and 30.5.
      for (const double shift : {0.38, 0.39, 0.4, 0.41}) {
        VekEdgeCurve* const edges[] = {model.Edge(model.factory->CreateLine(at(shift, -40, -8), at(shift, 40, -8))),
                                       model.Edge(model.factory->CreateLine(at(0, -40, 10), at(0, 40, 10)))};
        // The first edge is the lower one this time, so the first direction points down and the
        // second one up.
        const auto blend = model.Draft(edges, none, floor, least, 0, {0, 0, -1});
        ASSERT_EQ(blend->Run(), 0);
        double followed = 0;
        for (blend->Beginning(); blend->Next();) {
          double first[15], last[15];
          blend->GetPiece()->GetEndPoints(first, last);
          // Adds up the parameters covered on the first edge, divided by the scale. The edge is 80
          // long and has a draft on either side, hence 160. Pieces that left a gap where they
          // meet, or overlapped there, would change the sum.
          followed += std::fabs(last[0] - first[0]) / scale;
        }
        EXPECT_NEAR(followed, 160, 0.01) << shift;  // all of the first edge, on either side
      }
    }
}

// The first edge dives through the floor; the other time it is crossed by the second one, which cannot lean back.
TEST(DraftsOnBothSides, TellWhyTheyEnd) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  VekPCurve* const none[2] = {};
  // The first draft keeps 5 degrees from a height of 10, so it meets the floor 0.875 aside of its
  // edge. The second one only has to stay on its own side, as its least angle is 0.
  const double least[] = {5 * kDegree, 0}, aside = 10 * std::tan(least[0]);
  const struct {
    double dive, turn;
    int code;
    // In the first case the edge falls from 10 to -10 and passes through the floor at x = 0. In
    // the second one the lower edge runs along y = 0.15 * x and gets below the line where the
    // first draft meets the floor at 0.875 / 0.15 = 5.83, on one side of the middle or the other.
    // The two cases must be told apart by their codes.
    double x;  // where they end
  } cases[] = {{20, 0, 4, 0}, {0, 3, 5, aside / 0.15}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.code);
    VekEdgeCurve* const edges[] = {model.Edge(model.factory->CreateLine({-20, 0, 10}, {20, 0, 10 - c.dive})),
                                   model.Edge(model.factory->CreateLine({-20, -c.turn, -10}, {20, c.turn, -10}))};
    const auto blend = model.Draft(edges, none, floor, least, 0);
    ASSERT_EQ(blend->Run(), 0);
    int ends = 0;
    for (blend->Beginning(); blend->Next();) {
      const std::vector<Section> sections = Measure(*blend->GetPiece(), edges, floor, {0, 0, 1});
      int codes[2];
      blend->GetPiece()->GetStartAndEndDiagnostic(codes[0], codes[1]);
      // The sense of a piece is not known beforehand, so both ends are looked at. An end with the
      // expected code must lie at the expected place; another one must have code 1.
      for (const int k : {0, 1}) {
        if (codes[k] != c.code) {
          EXPECT_EQ(codes[k], 1);  // an edge ends there
          continue;
        }
        ++ends;
        EXPECT_NEAR(std::fabs((k ? sections.back() : sections.front()).common.GetX()), c.x, 0.3);
      }
    }
    // Without this the test would also pass if no piece had ended for the expected reason.
    EXPECT_GT(ends, 0);
  }
}

// Whatever is shortest: drafts are found on all of it, and on each side of the edges.
TEST(DraftsOnBothSides, ReachOverAllThatTheirSupportsShare) {
  // The edges of a case are kept as functions of a model. Each smoothing gets a new model, and the
  // curves have to be made by the factory of the model in which they are used.
  const auto line = [](double from, double to, double aside, double height) {
    return [=](Model& m) { return m.Edge(m.factory->CreateLine({from, aside, height}, {to, aside, height})); };
  };
  // A spline of degree 1 through three points: two straight halves with a corner at x = 0, where
  // the tangent jumps. Drafts must carry on over it or begin again there, without losing length.
  const auto kinked = [](double height) {
    return [=](Model& m) {
      const VekMathPoint corners[] = {{-20, 0, height}, {0, 5, height}, {20, 0, height}};
      return m.Edge(
          m.factory->CreateNurbsCurve(MakeKnots(1, {0, 20, 40}, {1}), 0, VekMathSetOfPoints(corners, 3), nullptr));
    };
  };
  // `begin` moves the place where the circle closes. With 1 the seams of both rings are far apart,
  // with -1e-3 they nearly face each other, and a stretch between them could easily be lost or
  // counted twice.
  const auto ring = [](double radius, double height, double begin) {
    return [=](Model& m) {
      const VekMathPlane plane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
      return m.Edge(m.factory->CreateCircle(radius, plane, begin, begin + Vek2PI));
    };
  };
  // The lengths count both sides of the edges. The stretch from 11 to 13 is 2 long, so two sides
  // give 4. Each half of the kinked edge is hypot(20, 5) = 20.6 long, which gives 82.5. For the
  // rings the circle inside is shorter by about as much as the one outside is longer, so two
  // circles of radius 20 are expected.
  const struct {
    const char* name;
    std::function<VekEdgeCurve*(Model&)> edges[2];
    double floor[2];
    double length;  // of both sides together
  } cases[] = {
      {"short second edge", {line(-50, 50, 0, 10), line(11, 13, 0.3, -10)}, {-60, 60}, 4},
      {"short first edge", {line(11, 13, 0.3, 10), line(-50, 50, 0, -10)}, {-60, 60}, 4},
      {"small face between long edges", {line(-50, 50, 0, 10), line(-50, 50, 0, -10)}, {11, 13}, 4},
      {"edges with a corner", {kinked(10), kinked(-10)}, {-60, 60}, 4 * std::hypot(20, 5)},
      {"ring that begins elsewhere", {ring(20, 10, 0), ring(20, -10, 1)}, {-60, 60}, 4 * 20 * VekPI},
      {"ring that begins just beside", {ring(20, 10, 0), ring(20, -10, -1e-3)}, {-60, 60}, 4 * 20 * VekPI},
  };
  for (const auto& c : cases)
    for (const double smooth : {0.1, 0.}) {
      SCOPED_TRACE(testing::Message() << c.name << ", smoothing " << smooth);
      Model model;
      VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, c.floor[0], -60, c.floor[1], 60);
      VekEdgeCurve* const edges[] = {c.edges[0](model), c.edges[1](model)};
      VekPCurve* const none[2] = {};
      const double least[] = {3 * kDegree, 3 * kDegree};
      const auto blend = model.Draft(edges, none, floor, least, smooth);
      ASSERT_EQ(blend->Run(), 0);
      double length = 0;
      for (blend->Beginning(); blend->Next();) {
        const std::vector<Section> sections = Measure(*blend->GetPiece(), edges, floor, {0, 0, 1});
        // Chords are added up, because pieces with corners or all round are longer than the
        // distance of their ends. Sixty chords of a full circle fall short by only 0.05 percent,
        // well within the 0.2 percent allowed below.
        for (size_t k = 1; k < sections.size(); ++k) length += sections[k].common.DistanceTo(sections[k - 1].common);
      }
      EXPECT_NEAR(length, c.length, 2e-3 * c.length);
    }
}

// A marked edge grows as far as the other one needs it.
TEST(DraftsOnBothSides, ReachBeyondMarkedEdges) {
  for (const bool isMarked : {false, true})
    for (const double smooth : {0.1, 0.}) {
      SCOPED_TRACE(testing::Message() << isMarked << ", smoothing " << smooth);
      Model model;
      VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60);
      VekEdgeCurve* edges[2];
      for (const int i : {0, 1}) {
        VekMathSetOfPointsND points(3);
        for (int k = 0; k <= 10; ++k) {
          // The first edge is 40 long and the second one 30, and both start at x = 0. So drafts on
          // unmarked edges end after 30, where the second edge does.
          const double row[] = {(i ? 3. : 4.) * k, 0.1 * i, i ? -10. : 10.};
          points.AddPoint(row);
        }
        edges[i] = model.Edge(model.factory->CreateSpline(points));
      }
      VekPCurve* const none[2] = {};
      const double least[] = {3 * kDegree, 3 * kDegree};
      const auto blend = model.Draft(edges, none, floor, least, smooth);
      // Marking the second support before Run lets the drafts run on beyond its end, as far as the
      // first edge goes. That gives the 40 expected below instead of 30.
      if (isMarked) blend->MarkSupport(1);
      ASSERT_EQ(blend->Run(), 0);
      ASSERT_EQ(blend->GetNumberOfResults(), 2);
      for (blend->Beginning(); blend->Next();) {
        const std::vector<Section> sections = Measure(*blend->GetPiece(), edges, floor, {0, 0, 1});
        EXPECT_NEAR(sections.front().common.DistanceTo(sections.back().common), isMarked ? 40 : 30, 0.01);
      }
    }
}

// Both drafts may leave one edge, as the sides of a groove do. Then they are never the same draft.
TEST(DraftsOnBothSides, LeaveOneEdgeTwice) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekMathSetOfPointsND points(3);
  // 41 points, the last of them on the first again, draw a closed oval, 60 long and 12 wide, at a
  // height of 10.
  for (int k = 0; k <= 40; ++k) {
    const double turn = k * Vek2PI / 40, row[] = {30 * std::cos(turn), 6 * std::sin(turn), 10};
    points.AddPoint(row);
  }
  VekEdgeCurve* const edge = model.Edge(model.factory->CreateSpline(points));
  VekEdgeCurve* const edges[] = {edge, edge};
  VekPCurve* const none[2] = {};
  const double least[] = {3 * kDegree, 3 * kDegree};
  for (const double smooth : {0.1, 0.}) {
    SCOPED_TRACE(smooth);
    // Both directions point up, since both drafts come down from the same edge above the floor. A
    // single draft counted twice would fulfil the angles as well, and the test has to tell that
    // apart.
    const auto blend = model.Draft(edges, none, floor, least, smooth, {0, 0, 1}, 1, 1);
    ASSERT_EQ(blend->Run(), 0);
    double length = 0;
    for (blend->Beginning(); blend->Next();) {
      const std::vector<Section> sections = Measure(*blend->GetPiece(), edges, floor, {0, 0, 1});
      length += sections.front().common.DistanceTo(sections.back().common);
      for (const Section& s : sections) {
        // The drafts leave the oval at two places well apart, so one of them has to lean across
        // it. The other one is then close to its least angle, which the next check asks for;
        // smoothing adds a little to it, so more is allowed there.
        EXPECT_GT(s.ends[0].DistanceTo(s.ends[1]), 1);
        EXPECT_NEAR(std::min(s.angles[0], s.angles[1]), least[0], smooth > 0 ? 2e-3 : 1e-4);
      }
    }
    EXPECT_GT(length, 100);
  }
}

// A plane has the same normal all over, so touching it does not tell one place of contact from
// another. Such supports are refused with an error, with smoothing and without.
TEST(DraftsOnBothSides, RefuseToTouchPlanes) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  VekSurface* const walls[] = {model.Plane({0, 0, 5}, {1, 0, 5}, {0, 0.2, 6}, -10, 0, 10, 10),
                               model.Plane({0, 0, -5}, {1, 0, -5}, {0, 0.2, -6}, -10, 0, 10, 10)};
  const int sides[] = {1, 1};
  const double least[] = {3 * kDegree, 3 * kDegree};
  for (const double smooth : {0.1, 0.})
    EXPECT_THROW(model.Draft(walls, sides, floor, least, smooth)->Run(), VekError::ThrowSmartPtr);
}

namespace {

// Two wavy edges above and below a level floor, and all drafts of a given angle from the first one.
struct Waves : Model {
  // How finely the second edge is searched for partners, and how many places of the first one are
  // known. These samples give an answer of their own, with which the drafts are compared.
  static constexpr int kSteps = 1500;
  // The run is the seed, so a number names the same model again, and it also chooses the kind: run
  // % 4 = 0 has long edges and a wide floor, 1 a short first edge, 2 a short second one, and 3 a
  // narrow floor. The order in which random numbers are drawn is part of the model.
  explicit Waves(int run, double scale = 1) : Model(scale) {
    std::mt19937 random(run);
    std::uniform_real_distribution<double> number(-1, 1);
    const bool isFloorSmall = run % 4 == 3;
    // A strip 2.5 wide in x, so that drafts enter and leave it across the edges. The numbers in
    // `ends` are not scaled; the floor below is.
    if (isFloorSmall) ends[0] = 10 * number(random), ends[1] = ends[0] + 2.5;
    floor = Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, ends[0] * s, -50 * s, ends[1] * s, 50 * s);
    for (const int i : {0, 1}) {
      const bool isShort = run % 4 == 1 + i;
      // A short edge has its eight steps and its waves shrunk by 0.06: it is 2.4 long instead of
      // 40, and starts somewhere between -15 and 15.
      const double size = isShort ? 0.06 : 1, from = isShort ? 15 * number(random) : -20;
      VekMathSetOfPointsND points(3);
      for (int k = 0; k <= 8; ++k) {
        const double row[] = {(from + 5 * size * k) * s, 3 * size * number(random) * s,
                              (i ? -1 : 1) * (10 + 2 * size * number(random)) * s};
        points.AddPoint(row);
      }
      curves[i] = factory->CreateSpline(points), edges[i] = Edge(curves[i]);
      for (int k = 0; k <= kSteps; ++k) {
        VekCrvParam t;
        t.SetParam(double(k) / kSteps, curves[i]->GetLimits());
        // Places are kept as vectors from the origin, so that they can be multiplied and crossed
        // without further conversions. They carry the scale of the model.
        places[i].push_back(curves[i]->EvalPoint(t) - VekMathPoint());
        tangents[i].push_back(curves[i]->EvalFirstDeriv(t));
      }
    }
  }
  // Turns the draft's normal about the first edge until it makes the angle with the vertical.
  bool Meet(int k, double angle, VekMathVector& onFloor) const {
    const VekMathVector up(0, 0, 1), T = tangents[0][k] / tangents[0][k].Norm();
    // `level` and `steep` are unit vectors at right angles to the tangent and to each other, so
    // each plane through the tangent has a normal made of these two. As `level` has no part along
    // `up`, the share of `steep` alone decides the angle.
    const VekMathVector level = (T ^ up) / (T ^ up).Norm(), steep = level ^ T;
    const double turn = std::sin(angle) / (steep * up);
    // A steep edge allows no plane with a large angle to be laid through it, or with a small one
    // if it is upright. Written with a negation, the test also turns away what is not a number,
    // which comes up when the tangent is vertical and has no level direction across it.
    if (!(std::fabs(turn) < 1)) return false;
    // `way` is what remains of `up` when its part along the normal is taken off: the steepest line
    // in the draft. Going down it from the edge to height 0 gives the point on the floor.
    const VekMathVector N = level * std::sqrt(1 - turn * turn) + steep * turn, way = (N ^ up) ^ N;
    onFloor = places[0][k] - way * (places[0][k][2] / way[2]);
    // Points within 0.01 of the border of the floor are left out, where the two answers may differ
    // by rounding. `ends` is unscaled and the places are not, so this is meant for models of scale
    // 1, as is the test that uses it.
    return onFloor[0] > ends[0] + 0.01 && onFloor[0] < ends[1] - 0.01;
  }
  // Where drafts from the second edge reach that point: their angle changes neither way along it.
  std::vector<int> FindPartners(const VekMathVector& onFloor) const {
    std::vector<int> found;
    double before = 0;
    for (int k = 0; k <= kSteps; ++k) {
      const VekMathVector way = onFloor - places[1][k], &T = tangents[1][k];
      // `now` has the sign of the change of way[2] / |way| when the second edge is followed: it is
      // the numerator of that derivative. Where it changes sign, the line to the floor point is
      // steepest or flattest among its neighbours, and the plane through it and the tangent has
      // this angle itself.
      const double now = way[2] * (way * T) - way.SquareNorm() * T[2], steep = std::fabs(way[2]) / way.Norm();
      // A change of sign needs a value before it, hence k > 0. Lines more than 80 degrees from the
      // vertical or less than 0.2 are dropped: they are no useful drafts, and near upright the
      // side to which they lean is uncertain.
      if (k > 0 && now * before < 0 && steep > std::cos(80 * kDegree) && steep < std::cos(0.2 * kDegree))
        found.push_back(k);
      before = now;
    }
    return found;
  }
  VekSurface* floor;
  VekCurve* curves[2];
  VekEdgeCurve* edges[2];
  std::vector<VekMathVector> places[2], tangents[2];
  double ends[2] = {-50, 50};
};

}  // namespace

// Their angles weigh as much beside the places as ever.
TEST(DraftsOnBothSides, AreTheSameAtAnyScale) {
  // These runs are multiples of 4, so all have long edges and a wide floor. Of them 4 and 12 are
  // smoothed, 0 and 8 are not.
  for (const int run : {0, 4, 8, 12}) {
    std::vector<double> expected;
    for (const double scale : {1., 100., 0.01}) {
      SCOPED_TRACE(testing::Message() << run << " at " << scale);
      Waves model(run, scale);
      VekPCurve* const none[2] = {};
      const double least[] = {3 * kDegree, 2 * kDegree};
      std::vector<double> found =
          RunAndMeasure(*model.Draft(model.edges, none, model.floor, least, run % 8 ? 0.2 * scale : 0), 3);
      // The first number is the count of pieces and stays the same at each scale. The others are
      // lengths and are divided by it. The answer at scale 1 comes first and is what the larger
      // and the smaller model are compared with.
      for (size_t k = 1; k < found.size(); ++k) found[k] /= scale;
      if (expected.empty()) expected = found;
      for (size_t k = 0; k < found.size(); ++k) EXPECT_NEAR(found[k], expected[k], 0.01) << k;
    }
  }
}

// The floor begins beside the edges: only the outer part of each wave stands on it.
TEST(DraftsOnBothSides, StandOnEachOfManyWaves) {
  Model model;
  constexpr int kWaves = 20;
  VekEdgeCurve* edges[2];
  for (const int k : {0, 1}) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= 16 * kWaves; ++i) {
      // Sixteen points for each wave, 10 long. The first edge swings by 1 and the second by 0.7,
      // so at the crests the first one decides how far out the drafts must go.
      const double a = i * Vek2PI / 16, place[] = {i * 10 / 16., (k ? 0.7 : 1) * std::sin(a),
                                                   (k ? -1 : 1) * (10 + 0.2 * std::sin(a + 1 + k))};
      points.AddPoint(place);
    }
    edges[k] = model.Edge(model.factory->CreateSpline(points));
  }
  VekPCurve* const none[2] = {};
  const double least[] = {3 * kDegree, 3 * kDegree};
  // The floor starts at y = 1.3. The first draft goes aside by 10 * tan(3 degrees) = 0.52, so from
  // a crest at 1 it reaches 1.52 and stands on the floor, while from the middle of a wave it
  // reaches 0.52 and does not. This gives one piece for each crest.
  const auto blend =
      model.Draft(edges, none, model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, 1.3, 10 * kWaves + 10, 50), least, 0);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), kWaves);
}

// The same between two wavy bars.
TEST(DraftsOnBothSides, TouchLongBarsAtEachOfManyWaves) {
  Model model;
  constexpr int kWaves = 15;
  VekSurface* bars[2];
  for (const int k : {0, 1})
    bars[k] = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          // The profile covers 162 degrees and faces towards positive y, so there is one flank to
          // touch on each bar.
          const double a = 0.9 * VekPI * (v - 0.5);
          return VekMathPoint(10 * kWaves * u,
                              4 + (k ? 0.7 : 1) * std::sin(Vek2PI * kWaves * u) + (k ? 2.8 : 2) * std::cos(a),
                              (k ? -10 : 10) + 2 * std::sin(a));
        },
        10 * kWaves, 10, 12 * kWaves, 8);
  const int sides[] = {-1, -1};  // outwards
  const double least[] = {3 * kDegree, 3 * kDegree};
  // In a trough the draft of the lower bar reaches about 4 - 0.7 + 2.8 + 0.52 = 6.62, short of the
  // floor at 6.8. Where the wave passes 0 it reaches 7.32. So the pieces are parted at troughs
  // only, and the bars begin and end in the middle of a piece: 15 troughs make 16 pieces.
  const auto blend = model.Draft(
      bars, sides, model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, 6.8, 10 * kWaves + 10, 50), least, 0.2);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), kWaves + 1);  // another wave begins where the bars end
}

// All round a ball, to the near flank of the hill and to the far one.
TEST(DraftsOnBothSides, TouchASmallHillOnAWideSheet) {
  const double least[] = {20 * kDegree, 20 * kDegree};
  for (const auto& [x, y, width] : {std::array{50., 50., 1.}, {37.3, 61.8, 1.5}}) {
    Model model;
    VekSurface* const supports[] = {
        MakeSplineSurface(
            model.factory,
            [=](double u, double v) {
              // The hill is a bell whose width is small against the sheet: at three widths from
              // its centre exp(-9) is left, about 0.0001 of its height. Nearly all of the sheet is
              // therefore level, where no draft can touch it. The search has to notice the few
              // places that count, also if the hill is not centred on a round number.
              const double away = std::hypot(100 * u - x, 100 * v - y) / width;
              return VekMathPoint(100 * u, 100 * v, 12 + 5 * width * std::exp(-away * away));
            },
            100, 100, 100, 100),
        model.factory->CreateSphere(VekMathAxis({x, y, -12}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 2)};
    const int sides[] = {1, 1};
    const auto blend =
        model.Draft(supports, sides, model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 150, 150), least, 0.2);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 2) << x << " " << y;
  }
}

// Each hill on the ceiling faces one on the ground. Steep drafts touch no others, and a pair has four pieces.
TEST(DraftsOnBothSides, TouchEachOfManyHills) {
  // 5 by 5 hills, 16 apart, on a sheet of 80 by 80.
  constexpr int kHills = 5, kPitch = 16, kSize = kHills * kPitch;
  Model model;
  VekSurface* sheets[2];
  int sides[2];
  for (const int i : {0, 1}) {
    const double width = 1.5 + 0.1 * i, sign = i ? -1 : 1;
    sheets[i] = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          // The remainder repeats one cell, with its hill in the middle. Where the remainder jumps
          // back, 8 from the centre, the bell has practically vanished, so the sheet has no
          // visible step there.
          const double x = std::fmod(kSize * u, kPitch) - kPitch / 2, y = std::fmod(kSize * v, kPitch) - kPitch / 2;
          const double hill = 5 * width * std::exp(-(x * x + y * y) / (width * width));
          return VekMathPoint(kSize * u, kSize * v, sign * (8 + hill));
        },
        kSize, kSize, kSize, kSize);
    VekMathVector normal;
    sheets[i]->EvalNormal(sheets[i]->GetLimits().GetLow(), normal);
    // The side is read from the normal at a corner, where the sheet is nearly level, and is chosen
    // so that it points away from the floor on both sheets.
    sides[i] = normal[2] * sign > 0 ? 1 : -1;
  }
  const double least[] = {20 * kDegree, 20 * kDegree};
  const auto blend =
      model.Draft(sheets, sides, model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 150, 150), least, 0.2);
  // The highest point of a hill is about 16 from the floor, and 0.6 radians let a draft go aside
  // by 0.68 of its height, about 11. The next hill is 16 away, so pairs do not mix and the count
  // is 4 * 25 = 100.
  model.SetMostAngle(0.6);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 4 * kHills * kHills);
}

// Compares the pieces with places found by plain sampling. For a point of the first edge, Meet
// gives the floor point under the least angle, and FindPartners gives the places of the second
// edge whose draft arrives there. Where such a pair is valid, some piece must pass through the
// floor point.
TEST(DraftsOnBothSides, MissNoStretchOfWavyEdges) {
  int found = 0;
  for (int run = 0; run < 24; ++run) {
    SCOPED_TRACE(run);
    Waves model(run);
    VekPCurve* const none[2] = {};
    // The first angle grows from 2 to 6.6 degrees over the runs. Without smoothing the first draft
    // keeps it exactly, which is what lets Meet foretell the floor point.
    const double least[] = {(2 + 0.2 * run) * kDegree, 2 * kDegree};
    const auto blend = model.Draft(model.edges, none, model.floor, least, 0);
    ASSERT_EQ(blend->Run(), 0);
    std::vector<std::vector<VekMathPoint>> lines;
    for (blend->Beginning(); blend->Next();) {
      lines.emplace_back();
      for (const Section& section : Measure(*blend->GetPiece(), model.edges, model.floor, {0, 0, 1}))
        lines.back().push_back(section.common);
    }
    const auto isOnLine = [&](const VekMathVector& point) {
      for (const auto& line : lines)
        for (size_t k = 1; k < line.size(); ++k) {
          const VekMathVector step = line[k] - line[k - 1], way = point - (line[k - 1] - VekMathPoint());
          // The distance to a chord, not to its line: the clamp holds the nearest place between
          // both ends. So a floor point beyond the end of a piece counts as missed.
          if ((way - step * std::clamp(way * step / step.SquareNorm(), 0., 1.)).Norm() < 0.05) return true;
        }
      return false;
    };
    // The sign is given to the angle, so Meet looks for drafts on one side of the first edge and
    // then on the other.
    for (const int side : {1, -1}) {
      int missed = 0;  // in a row: where two drafts part, a few may be on the wrong side
      for (int k = 5; k < Waves::kSteps; k += 5) {
        VekMathVector here, next;
        bool isMissed = false;
        // The place before is needed as well, to see to which side the partner moves as the first
        // edge is followed.
        if (model.Meet(k, side * least[0], here) && model.Meet(k - 1, side * least[0], next)) {
          const std::vector<int> partners = model.FindPartners(here), before = model.FindPartners(next);
          // Partners are matched by their order along the edge. This makes sense only if there are
          // equally many at both places; if one has just appeared or vanished, the place is
          // skipped.
          for (size_t i = 0; i < partners.size() && partners.size() == before.size(); ++i) {
            // Both drafts run on to the same side of their section.
            const VekMathVector across = (model.places[0][k] - here) ^ (model.places[1][partners[i]] - here);
            // `across` is the normal of the section. The first contact moves along its tangent as
            // k grows, the second along its own by the change of its index. A negative product
            // means that they leave the section to opposite sides, so the draft would fold; if the
            // partner hasn't moved by a sample, the product is 0, and it is skipped too.
            if ((model.tangents[0][k] * across) * (model.tangents[1][partners[i]] * across) *
                    (partners[i] - before[i]) <=
                0)
              continue;
            // `found` counts the pairs compared, also those that lie on a piece. The check at the
            // end needs it: without enough of them, the test would pass by having looked at
            // nothing.
            isMissed = isMissed || !isOnLine(here), ++found;
          }
        }
        missed = isMissed ? missed + 1 : 0;
        // Up to four failures in a row are allowed. The samples are 5 steps apart, so a gap of 25
        // of the 1500 steps is reported.
        EXPECT_LT(missed, 5) << "side " << side << " at " << k;
      }
    }
  }
  EXPECT_GT(found, 1000);
}

namespace {

// Two upright wavy walls with an edge on each, and a wavy surface between them.
struct Parting : Model {
  // `isTurned`: the normal of the second wall points the other way.
  explicit Parting(double scale = 1, bool isTurned = false) : Model(scale) {
    // A wall 40 long and 10 high that waves in y and has no lean. Turning it upside down reverses
    // v and thereby its normal, but leaves its shape alone.
    const auto makeWall = [&](double shift, double height, bool isUpsideDown) {
      return MakeSplineSurface(
          factory,
          [=, this](double u, double v) {
            return VekMathPoint() + VekMathVector(40 * u, 5 * std::sin(4 * u) + shift * std::cos(5 * u),
                                                  height + 10 * (isUpsideDown ? 1 - v : v)) *
                                        s;
          },
          40 * s, 10 * s);
    };
    // The first wall stands between 5 and 15, the second one between -15 and -5. Their edges rise
    // and fall along them: the first from 8 to 12, the second from -7 to -9, so the heights differ
    // all along.
    const double shifts[] = {0, 0.8}, heights[] = {5, -15}, rises[][2] = {{3, 7}, {8, 6}};
    for (int i = 0; i < 2; ++i) {
      const bool isUpsideDown = isTurned && i == 1;
      walls[i] = makeWall(shifts[i], heights[i], isUpsideDown);
      double v[2];
      // On the wall that is upside down the parameter is counted from the other end: a rise of 8
      // becomes 2, which is the same height. So both kinds of Parting have the same edges and only
      // the sense of the second face differs.
      for (const int end : {0, 1}) v[end] = (isUpsideDown ? 10 - rises[i][end] : rises[i][end]) * s;
      // The edge is a straight line in the parameters of the wall and ends 1 before its borders.
      // As it is known on the wall, it can be passed as a face as well as an edge.
      faces[i] = factory->CreatePLine(walls[i]->CreateParam(s, v[0]), walls[i]->CreateParam(39 * s, v[1]), walls[i]);
      edges[i] = Edge(faces[i]);
    }
    common = MakeSplineSurface(
        factory,
        [this](double u, double v) {
          return VekMathPoint() + VekMathVector(80 * u - 20, 60 * v - 30, 1.5 * std::sin(5 * u) * std::cos(4 * v)) * s;
        },
        80 * s, 60 * s);
  }
  VekSurface *walls[2], *common;
  VekPCurve* faces[2];
  VekEdgeCurve* edges[2];
};

}  // namespace

// With the faces given, a draft can be told to which side of them it has to go, and one of the two
// solutions is left. The test checks this at different sizes, for both sides, with little and with
// much smoothing and without.
TEST(DraftsOnBothSides, LeaveTheirFacesToTheSideAskedFor) {
  const VekMathVector up(0, 0, 1);
  const double least[] = {4 * kDegree, 3 * kDegree};
  for (const double scale : {1., 100.})
    for (const short side : {1, -1})
      for (const double smooth : {0.05, 0.5, 0.}) {
        SCOPED_TRACE(testing::Message() << "scale " << scale << ", side " << side << ", smoothing " << smooth);
        Parting model(scale);
        const auto blend = model.Draft(model.edges, model.faces, model.common, least, smooth * scale, up, side);
        ASSERT_EQ(blend->Run(), 0);
        ASSERT_EQ(blend->GetNumberOfResults(), 1);
        blend->Beginning(), blend->Next();
        const std::vector<Section> sections = Measure(*blend->GetPiece(), model.edges, model.common, up);
        EXPECT_GT(sections.front().common.DistanceTo(sections.back().common), 30 * scale);
        for (const Section& section : sections) {
          for (int i = 0; i < 2; ++i) {
            const VekMathVector way = section.common - section.ends[i];
            // The line between both ends of a section should be the steepest one in the draft.
            // Then its angle with `up` equals the one measured from the normal.
            EXPECT_NEAR(std::fabs(way * up) / way.Norm(), std::cos(section.angles[i]), 1e-4);
            VekSurParam at;
            VekMathVector normal;
            ASSERT_TRUE(model.walls[i]->InvertPoint(section.ends[i], at));
            model.walls[i]->EvalNormal(at, normal);
            // From its edge the draft must go to the side where the normal of the wall points, or
            // to the other one for side -1. A little less than 0 is allowed, in proportion to the
            // scale.
            EXPECT_GT(side * (normal * way), -2e-3 * scale);  // upright at last, when it follows
          }
          if (smooth > 0)
            EXPECT_NEAR(EvalMixing(section, least, smooth * scale) / (smooth * scale), 1, 0.02);
          else
            EXPECT_NEAR(section.angles[0], least[0], 1e-4);
        }
        // Both surfaces have the sense of the faces that they leave.
        VekCrvParam start, end;
        int sense;
        blend->GetPiece()->GetSupportCurveLimits(start, end, sense, 0);
        for (int i = 0; i < 2; ++i) {
          VekSurface* surface = nullptr;
          int orientation = 0;
          blend->GetPiece()->CreateSurface(surface, orientation, start, end, 0, 0, nullptr, i, 2);
          VekSurParam middle, at;
          // The middle of the border that lies on the wall, since v = 0 is at the support.
          middle.SetParam(0.5, 0, surface->GetLimits());
          VekMathVector own, normal;
          ASSERT_TRUE(model.walls[i]->InvertPoint(surface->EvalPoint(middle), at) && surface->EvalNormal(middle, own));
          model.walls[i]->EvalNormal(at, normal);
          // `orientation` says whether the normal of the new surface has to be reversed. Taken
          // together they must agree with the normal of the wall, which is itself reversed for
          // side -1.
          EXPECT_GT(own * normal * orientation * side, 0) << i;
        }
      }
}

// The upright side of a box, parted in the middle, where the lower half may stand out: there is one draft on each side
// of the wall, but none under the first one's angle that would undercut the second half.
TEST(DraftsOnBothSides, LeaveTheSideOfABox) {
  constexpr double kHeight = 10, kSmooth = 0.2;
  const double least[] = {3 * kDegree, 3 * kDegree};
  // The second frame is oblique but still made of unit vectors at right angles. All lengths
  // therefore stay the same, and the closed form below serves for both frames.
  const VekMathVector frames[][2] = {{{1, 0, 0}, {0, 1, 0}}, {{0.6, 0.64, 0.48}, {-0.8, 0.48, 0.36}}};
  for (const auto& frame : frames)
    for (const double step : {0., 1.})
      for (const short side : {1, -1})
        for (const double smooth : {kSmooth, 0.}) {
          SCOPED_TRACE(testing::Message() << "step " << step << ", side " << side << ", smoothing " << smooth);
          Model model;
          const VekMathVector &along = frame[0], &inwards = frame[1], up = along ^ inwards;
          const auto at = [&](double x, double y, double z) {
            return VekMathPoint(3, 4, 5) + along * x + inwards * y + up * z;
          };
          VekSurface* const parting = model.Plane(at(0, 0, 0), at(1, 0, 0), at(0, 1, 0), -60, -60, 60, 60);
          VekEdgeCurve* edges[2];
          VekPCurve* faces[2];
          for (const int i : {0, 1}) {
            // `inwards` is the positive direction, so the negative y lets the lower half stand out
            // by `step`.
            const double y = -i * step, z = i ? -kHeight : kHeight;
            VekSurface* const wall = model.Plane(at(0, y, 0), at(1, y, 0), at(0, y, 1), -20, -kHeight, 20, kHeight);
            faces[i] = model.factory->CreatePLine(wall->CreateParam(-20, z), wall->CreateParam(20, z), wall);
            edges[i] = model.Edge(faces[i]);
          }
          const auto blend = model.Draft(edges, faces, parting, least, smooth, up, side);
          ASSERT_EQ(blend->Run(), 0);
          // Under 3 degrees the upper draft meets the plane 10 * tan(3 degrees) = 0.52 in front of
          // its wall. The lower half stands out by 1, so its draft would have to go back behind
          // its own face. With smoothing both may lean more and meet further out; on the other
          // side the step gives the lower draft more room.
          const bool isUndercut = smooth == 0 && step > 0 && side > 0;
          ASSERT_EQ(blend->GetNumberOfResults(), isUndercut ? 0 : 1);
          if (isUndercut) continue;
          blend->Beginning(), blend->Next();
          const std::vector<Section> sections = Measure(*blend->GetPiece(), edges, parting, up);
          EXPECT_NEAR(sections.front().common.DistanceTo(sections.back().common), 40, 1e-6);
          for (const Section& section : sections) {
            const double outwards = -((section.common - at(0, 0, 0)) * inwards);
            // The place where the drafts meet gives both angles, as the edges are 10 above and
            // below the plane. The second one is measured from the wall that stands out by `step`.
            EXPECT_NEAR(outwards, side * kHeight * std::tan(section.angles[0]), 1e-6);
            EXPECT_NEAR(outwards - step, side * kHeight * std::tan(section.angles[1]), 1e-6);
            if (smooth > 0)
              EXPECT_NEAR(EvalMixing(section, least, smooth), smooth, 1e-3);
            else
              EXPECT_NEAR(section.angles[0], least[0], 1e-6);
          }
        }
}

namespace {

// An upright wall, which looks towards negative y, parted by a level floor.
struct Wall : Model {
  // The two halves are set off by 0.4 and their edges are at different heights, 10 and 8. So the
  // places in front of the wall and behind it are not mirror images, and a mix-up of sides shows
  // in the numbers.
  Wall() {
    floor = Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
    for (const int i : {0, 1}) {
      const double y = -0.4 * i, z = i ? -8 : 10;
      VekSurface* const wall = Plane({0, y, 0}, {1, y, 0}, {0, y, 1}, -20, -10, 20, 10);
      faces[i] = factory->CreatePLine(wall->CreateParam(-20, z), wall->CreateParam(20, z), wall);
      edges[i] = Edge(faces[i]);
    }
  }
  // Where the drafts of each piece meet the floor, all along the wall.
  std::vector<double> FindPlaces(VekConnect& blend) {
    // The blend is run here, so starts and limits have to be set before. The places are sorted: of
    // two, the first one has the smaller y and is in front of the wall, whatever the order of the
    // pieces.
    std::vector<double> places;
    EXPECT_EQ(blend.Run(), 0);
    for (blend.Beginning(); blend.Next();) {
      const std::vector<Section> sections = Measure(*blend.GetPiece(), edges, floor, {0, 0, 1});
      EXPECT_NEAR(sections.front().common.DistanceTo(sections.back().common), 40, 1e-6);
      places.push_back(sections.front().common.GetY());
    }
    std::sort(places.begin(), places.end());
    return places;
  }
  VekSurface* floor;
  VekEdgeCurve* edges[2];
  VekPCurve *faces[2], *none[2] = {};
  const double least[2] = {3 * kDegree, 5 * kDegree};
};

}  // namespace

// Directions may lead from an edge to the floor as well. The first one tells to which side drafts leave the faces.
TEST(DraftsOnBothSides, TakeDirectionsOfEitherSense) {
  for (const double smooth : {0.2, 0.}) {
    Wall model;
    const std::vector<double> both =
        model.FindPlaces(*model.Draft(model.edges, model.none, model.floor, model.least, smooth));
    ASSERT_EQ(both.size(), 2);
    // Both signs are tried for each direction; `second` is relative to the first one. Without
    // faces they must make no difference to the two places found.
    for (const int first : {1, -1})
      for (const int second : {-1, 1}) {
        SCOPED_TRACE(testing::Message() << "smoothing " << smooth << ", directions " << first << ", "
                                        << first * second);
        const VekMathVector up(0, 0, first);
        const std::vector<double> free =
            model.FindPlaces(*model.Draft(model.edges, model.none, model.floor, model.least, smooth, up, 1, second));
        ASSERT_EQ(free.size(), 2);
        for (const size_t k : {0, 1}) EXPECT_NEAR(free[k], both[k], 1e-6);
        const std::vector<double> own =
            model.FindPlaces(*model.Draft(model.edges, model.faces, model.floor, model.least, smooth, up, 1, second));
        ASSERT_EQ(own.size(), 1);
        // With faces the sign of the first direction counts: for 1 the draft in front is kept,
        // which is both[0], and for -1 the one behind, both[1]. The sign of the second direction
        // still doesn't matter.
        EXPECT_NEAR(own[0], both[first < 0], 1e-6);
      }
  }
}

// Starts on the far side of the faces don't count. When there are no others, the drafts are searched.
TEST(DraftsOnBothSides, RefuseStartsBehindTheirFaces) {
  Wall model;
  const std::vector<double> both =
      model.FindPlaces(*model.Draft(model.edges, model.none, model.floor, model.least, 0.2));
  ASSERT_EQ(both.size(), 2);
  // The last two numbers of a start are its place on the floor. First there is just one on the
  // wrong solution, then a good one after it, and at last two that are far from either solution.
  // The answer must be the same each time.
  const std::vector<std::array<double, 4>> cases[] = {
      {{0, 0, 0, both[1]}}, {{0, 0, 0, both[1]}, {0, 0, 0, both[0]}}, {{-15, 15, 25, 45}, {15, -19, -25, 45}}};
  for (const auto& starts : cases) {
    SCOPED_TRACE(&starts - cases);
    const auto blend = model.Draft(model.edges, model.faces, model.floor, model.least, 0.2);
    VekMathSetOfPointsND given(4);
    for (const auto& start : starts) given.AddPoint(start.data());
    blend->SetStartingPoints(&given, VekIntersectionSignUnknown, false);
    const std::vector<double> own = model.FindPlaces(*blend);
    ASSERT_EQ(own.size(), 1);
    EXPECT_NEAR(own[0], both[0], 1e-6);
  }
}

// The same drafts whichever edge comes first, from a start on the supports alone, and with a face turned over.
TEST(DraftsOnBothSides, DependOnNoOrderAndNoSearch) {
  Parting model;
  const VekMathVector up(0, 0, 1);
  const double least[] = {4 * kDegree, 4 * kDegree};
  VekEdgeCurve* const edges[] = {model.edges[1], model.edges[0]};
  VekPCurve* const faces[] = {model.faces[1], model.faces[0]};
  // The swapped blend starts from the lower edge, so its direction is reversed too, and still
  // points from the common surface to the first edge. Both least angles are equal in this test;
  // otherwise exchanging the edges would change the task.
  const auto blend = model.Draft(model.edges, model.faces, model.common, least, 0.3, up),
             swapped = model.Draft(edges, faces, model.common, least, 0.3, up * -1.),
             again = model.Draft(model.edges, model.faces, model.common, least, 0.3, up);
  Parting turned(1, true);
  // The second wall is turned over here, so its side has to be -1 for the draft to leave it in the
  // same direction as before.
  const auto opposite = turned.Draft(turned.edges, turned.faces, turned.common, least, 0.3, up, 1, -1, -1);
  ASSERT_EQ(blend->Run(), 0);
  blend->Beginning(), blend->Next();
  double first[15], last[15];
  blend->GetPiece()->GetEndPoints(first, last);
  VekMathSetOfPointsND start(4);
  // Of the fifteen numbers at an end the first four are taken: one parameter on each edge and two
  // on the common surface. With them the third blend begins at a place that is already a solution.
  start.AddPoint(first);
  again->SetStartingPoints(&start, VekIntersectionSignUnknown, false);
  const std::vector<Section> sections = Measure(*blend->GetPiece(), model.edges, model.common, up);
  const std::vector<Section> copied =
      Measure(*blend->GetPiece()->Duplicate(VekConnectPieceCx2::kOwnGuides), model.edges, model.common, up);
  // A copy of a piece with guides of its own must give the same surfaces, to within rounding.
  for (size_t k = 0; k < copied.size(); ++k) EXPECT_LT(copied[k].common.DistanceTo(sections[k].common), 1e-9);
  const struct {
    VekConnect* blend;
    VekEdgeCurve* const* edges;
    VekSurface* common;
  } others[] = {{swapped.get(), edges, model.common},
                {again.get(), model.edges, model.common},
                {opposite.get(), turned.edges, turned.common}};
  for (const auto& other : others) {
    ASSERT_EQ(other.blend->Run(), 0);
    ASSERT_EQ(other.blend->GetNumberOfResults(), 1);
    other.blend->Beginning(), other.blend->Next();
    std::vector<Section> same = Measure(*other.blend->GetPiece(), other.edges, other.common, up);
    // A piece may be found in the opposite sense. Its ends are far more than 1 apart, so the
    // distance of the first points tells whether the sections have to be reversed.
    if (same.front().common.DistanceTo(sections.front().common) > 1) std::reverse(same.begin(), same.end());
    // Only the ends are compared. Between them the sections of two pieces may lie at different
    // places, as each is divided by its own parameters.
    for (const size_t k : {size_t(0), same.size() - 1})
      EXPECT_LT(same[k].common.DistanceTo(sections[k].common), 1e-3) << k;
  }
}

// A start moves along an edge, and along a line on the common surface; the drafts through it are the same.
TEST(DraftsOnBothSides, CanBeStartedElsewhere) {
  Parting model;
  const VekMathVector up(0, 0, 1);
  const double least[] = {4 * kDegree, 4 * kDegree};
  const auto blend = model.Draft(model.edges, model.faces, model.common, least, 0.3, up),
             again = model.Draft(model.edges, model.faces, model.common, least, 0.3, up);
  ASSERT_EQ(blend->Run(), 0);
  blend->Beginning(), blend->Next();
  const std::vector<Section> sections = Measure(*blend->GetPiece(), model.edges, model.common, up);
  double ends[2][15], point[4];
  blend->GetPiece()->GetEndPoints(ends[0], ends[1]);
  std::copy_n(ends[0], 4, point);
  uchar isUnmoved = 1;
  // Halfway between both ends on the second edge. The start is taken from the beginning of the
  // piece, so this asks for a real move.
  double param = 0.5 * (ends[0][1] + ends[1][1]);
  // Support 1 is the second edge, and no curve is needed as it is one itself. The point is changed
  // in place: its parameter there becomes the one asked for, and the rest follows so that it is a
  // solution again.
  ASSERT_TRUE(again->ReportInit(nullptr, 1, point, param, isUnmoved, nullptr));
  EXPECT_EQ(point[1], param);
  EXPECT_FALSE(isUnmoved);
  // A line across the common surface at u = 35, which is at x = 15. On a surface a single
  // parameter does not tell a place, so ReportInit takes such a line along with a parameter on it.
  VekPLine* const across =
      model.factory->CreatePLine(model.common->CreateParam(35, 0), model.common->CreateParam(35, 60), model.common);
  VekCrvParam nearest;
  // The parameter on that line is the one nearest to the present start, from which the search for
  // the new one can begin.
  across->InvertPoint(model.common->EvalPoint(model.common->CreateParam(point[2], point[3])), nearest);
  param = nearest.GetParam();
  ASSERT_TRUE(again->ReportInit(across, 2, point, param, isUnmoved, nullptr));
  EXPECT_NEAR(point[2], 35, 1e-9);
  ASSERT_EQ(again->Run(), 0);
  ASSERT_EQ(again->GetNumberOfResults(), 1);
  again->Beginning(), again->Next();
  const std::vector<Section> same = Measure(*again->GetPiece(), model.edges, model.common, up);
  const bool isTurned = same.front().common.DistanceTo(sections.front().common) > 1;
  EXPECT_LT((isTurned ? same.back() : same.front()).common.DistanceTo(sections.front().common), 1e-3);
  EXPECT_LT((isTurned ? same.front() : same.back()).common.DistanceTo(sections.back().common), 1e-3);
  // A parameter far beyond the end of the edge must be refused. A refusal leaves the point as it
  // was, so a caller can go on with the old start.
  double outside[] = {point[0], point[1], point[2], point[3]};
  param = 1e4;
  EXPECT_FALSE(again->ReportInit(nullptr, 0, outside, param, isUnmoved, nullptr));
  EXPECT_TRUE(std::equal(outside, outside + 4, point));
}

// Two bars above and below a floor: the angle of a draft tells how far aside it meets the floor. Below 0 drafts touch
// the undercut halves, and the floor closer to the middle.
TEST(DraftsOnBothSides, TouchBars) {
  constexpr double kRadii[] = {5, 5.2}, kHeights[] = {10, 9}, kSmooth = 0.2;
  const double sizes[] = {3 * kDegree, 2 * kDegree};
  const VekMathVector up(0, 0, 1);
  const struct {
    double scale;
    int sign;
  } cases[] = {{1, 1}, {100, 1}, {1, -1}};
  for (const auto& [scale, sign] : cases) {
    SCOPED_TRACE(testing::Message() << "scale " << scale << ", sign " << sign);
    // With sign -1 both least angles are negative. The drafts then touch the halves of the bars
    // that face away from the usual side, and lean the other way.
    const double least[] = {sign * sizes[0], sign * sizes[1]};
    Model model(scale);
    VekSurface* const floor =
        model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50 * scale, -50 * scale, 50 * scale, 50 * scale);
    VekSurface* bars[2];
    for (int i = 0; i < 2; ++i)
      bars[i] = model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, (i ? -1 : 1) * kHeights[i] * scale),
                                                          VekMathVector(0, 1, 0), up, VekMathVector(1, 0, 0)),
                                              kRadii[i] * scale, -20 * scale, 20 * scale, -1.5, 4.5);
    const int sides[] = {1, 1};
    const auto blend = model.Draft(bars, sides, floor, least, kSmooth * scale);
    ASSERT_EQ(blend->Run(), 0);
    EXPECT_EQ(blend->GetNumberOfResults(), 2);  // on both sides of the bars
    for (blend->Beginning(); blend->Next();) {
      const std::vector<Section> sections = Measure(*blend->GetPiece(), bars, floor, up);
      EXPECT_GT(sections.front().common.DistanceTo(sections.back().common), 39.9 * scale);
      for (const int support : {0, 1, 2}) {
        // 5 is neither of the answers, so a value that was not written would be noticed. The
        // expected ones are 1 for the two bars that are touched and 0 for the common surface,
        // which the drafts just end on.
        int bulge = 5;
        blend->GetPiece()->GetCaracteristicInformation(support, &bulge);
        EXPECT_EQ(bulge, support < 2) << support;
      }
      // Where a bar turns about its axis, the contact moves round it. Other errors count as they are.
      constexpr double kTurn = 1e-3, kOff = 0.01;
      // Two kinds of error are passed to ComputeMaxGap one at a time: a place that is off by 0.01,
      // and a normal that is turned by 0.001.
      const double none[3] = {}, turn[3] = {kTurn, 0, 0}, off[3] = {0, 0, kOff * scale}, along[3] = {1, 0, 0};
      for (const int support : {0, 1, 2}) {
        VekCrvParam start, end;
        int sense;
        double gap = -1;
        blend->GetPiece()->GetSupportCurveLimits(start, end, sense, support);
        EXPECT_TRUE(blend->GetPiece()->ComputeMaxGap(support, start, off, none, along, gap));
        EXPECT_NEAR(gap / scale, kOff, 1e-6) << support;
        if (support == 2) continue;
        EXPECT_TRUE(blend->GetPiece()->ComputeMaxGap(support, start, none, turn, along, gap));
        // The turned normal moves the contact round the bar by the angle times the radius, and the
        // gap reported grows with the logarithm of that radius as well: for 5 it is 0.001 * 5 *
        // 1.699 = 0.0085.
        EXPECT_NEAR(gap / scale, kTurn * kRadii[support] * (1 + std::log10(kRadii[support])), 1e-6) << support;
      }
      for (const Section& s : sections) {
        // A line that touches a circle of radius r under the angle a meets the floor at (r + h *
        // sin(a)) / cos(a) from the middle. For the upper bar and 3 degrees this is 5.53, and with
        // the sign reversed 4.48.
        for (int i = 0; i < 2; ++i)
          EXPECT_NEAR(std::fabs(s.common.GetY()) / scale,
                      (kRadii[i] + sign * kHeights[i] * std::sin(s.angles[i])) / std::cos(s.angles[i]), 1e-5);
        // Measured angles have no sign, so they are compared with the sizes of the least angles.
        EXPECT_NEAR(EvalMixing(s, sizes, kSmooth * scale), kSmooth * scale, 1e-3 * scale);
      }
    }
  }
}

// Lines cross a round post above and below. A draft under the least angle meets it along an ellipse on either side of
// the first line. One of these passes over the second line, where the other draft is upright, and is two pieces. So
// there are three on each side of the post, wherever its surface begins and whichever way the lines run.
TEST(DraftsOnBothSides, MissNoPieceOnAPost) {
  for (const double begin : {0., 1.1, 4.2})
    for (const double way : {40., -40.})
      for (const double around : {Vek2PI, 3 * VekPIBY2}) {
        if (around < Vek2PI && begin > 0) continue;  // the quarter without a piece is missing
        Model model;
        // The axes of the post are turned by `begin`, and with them the seam of its surface. The
        // shape of a full post stays the same, so the answers must as well.
        const VekMathVector u(std::sin(begin), -std::cos(begin), 0), v(std::cos(begin), std::sin(begin), 0);
        VekSurface* const post =
            model.factory->CreateCylinder(VekMathAxis({0, 0, 0}, u, v, {0, 0, 1}), 10, -30, 40, 0, around);
        VekEdgeCurve* edges[2];
        for (const int i : {0, 1}) {
          // The lines are parallel, 1 apart in x, and pass above and below at different heights.
          // `way` changes the direction in which both are drawn.
          const double x = 3 - i, z = i ? -12 : 13;
          edges[i] = model.Edge(model.factory->CreateLine(VekMathPoint(x, -way, z), VekMathPoint(x, way, z)));
        }
        VekPCurve* const none[2] = {};
        const double least[] = {0.14, 0.1};
        const auto drafts = model.Draft(edges, none, post, least, 0);
        const std::vector<double> answer = RunAndMeasure(*drafts, 3);
        EXPECT_EQ(answer[0], 6) << begin << " " << way << " " << around;
        EXPECT_NEAR(answer[3], 91.84, 0.05) << begin << " " << way << " " << around;
        int upright = 0;
        for (drafts->Beginning(); drafts->Next();) {
          VekCrvParam ends[2];
          int sense;
          drafts->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], sense, 2);
          for (const VekCrvParam& end : ends) {
            // The second line lies at x = 2, so a contact there is straight above or below it and
            // the second draft is upright. Other ends have to be clearly elsewhere: one that
            // stopped just short of x = 2 fails the check.
            const double aside = std::fabs(drafts->GetPiece()->GetGuide(2)->EvalPoint(end).GetX() - 2);
            upright += aside < 1e-4;
            EXPECT_TRUE(aside < 1e-4 || aside > 0.1) << aside;
          }
        }
        // On each side of the post one ellipse is cut in two at that place. Both halves have an
        // end there, which makes four ends on two sides.
        EXPECT_EQ(upright, 4);
      }
}

// Rings about one axis: each tangent to both of their profiles goes all round. It may leave an inner flank, and cross
// the axis. One of the drafts often has nearly its least angle.
TEST(DraftsOnBothSides, RunRoundRings) {
  constexpr double kSmooth = 0.5, kMost = 1, kHeight = 10;
  const double least[] = {3 * kDegree, 10 * kDegree}, widths[] = {3, 2};
  for (const auto& [upper, lower] : {std::pair(9., 6.), {6., 9.}, {12., 5.}}) {
    SCOPED_TRACE(testing::Message() << upper << ", " << lower);
    Model model;
    const double radii[] = {upper, lower};
    const int sides[] = {1, 1};
    VekSurface* rings[2];
    for (const int i : {0, 1}) {
      const VekMathAxis axis({0, 0, i ? -kHeight : kHeight}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
      rings[i] = model.factory->CreateTorus(axis, radii[i], 0, Vek2PI, widths[i], 0, Vek2PI);
    }
    double expected = 0;
    // `flank` chooses the outer or the inner side of the upper ring, and `crosses` whether the
    // lower ring is touched on the same side of the axis or beyond it. These are four independent
    // families of drafts.
    for (const double flank : {1., -1.})
      for (const double crosses : {1., -1.}) {
        double before = 0;
        for (double angle = least[0]; angle < kMost; angle += 1e-4) {
          // `aside` is how far from the middle of the upper tube a tangent meets the floor.
          // `place` is then a radius with a sign, negative beyond the axis, and `away` the
          // distance to the middle of the lower tube, counted in the direction of the flank.
          const double aside = widths[0] / std::cos(angle) + kHeight * std::tan(angle);
          const double place = radii[0] + flank * aside, away = flank * (place - crosses * radii[1]);
          // The angle of the tangent from the floor point to the lower tube: the one between the
          // line to its middle and the radius at the contact, less the slope of that line. It is
          // the inverse of the formula for `aside`.
          const double second = std::acos(widths[1] / std::hypot(away, kHeight)) - std::atan2(kHeight, away);
          Section section{{angle, second}, {}, {}, {}};
          // From a point outside a circle the tangent has the length sqrt(d * d - r * r), where d
          // is the distance to the middle.
          section.lengths[0] = std::sqrt(aside * aside + kHeight * kHeight - widths[0] * widths[0]);
          section.lengths[1] = std::sqrt(away * away + kHeight * kHeight - widths[1] * widths[1]);
          // Outside the limits of the second angle the value is 0, so the product below is 0 as
          // well. A jump at a limit is thus not taken for a solution; a change of sign between two
          // valid neighbours is.
          const double now = second > least[1] && second < kMost ? EvalMixing(section, least, kSmooth) - kSmooth : 0;
          // Each solution is a full circle on the floor, whose length is added up. The angle moves
          // in steps of 0.0001, so the place is known far better than the one percent allowed at
          // the end.
          if (now * before < 0) expected += Vek2PI * std::fabs(place);
          before = now;
        }
      }
    const auto blend =
        model.Draft(rings, sides, model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -99, -99, 99, 99), least, kSmooth);
    // The blend gets the same greatest angle as the scan above, otherwise it could find flat
    // drafts that were not counted.
    model.SetMostAngle(kMost);
    const std::vector<double> answer = RunAndMeasure(*blend, 3);
    EXPECT_NEAR(answer[3], expected, 0.01 * expected);
  }
}

// A ring above a bar: drafts under the least angle leave both of its flanks, and meet the floor in two circles. Beyond
// the bar drafts touch that, too. Along the inner circle both supports lie on one side of the drafts for a short
// stretch only, wherever the search begins.
TEST(DraftsOnBothSides, TouchBothFlanksOfARing) {
  constexpr double kRadius = 9, kWidth = 3, kHeight = 8, kAside = 2;
  const double least[] = {3 * kDegree, 1 * kDegree};
  double expected = 0;
  for (const double flank : {1., -1.}) {
    // Under 3 degrees the drafts from the two flanks meet the floor at 9 + 3.42 and 9 - 3.42 from
    // the middle of the ring, in circles of 12.42 and 5.58.
    const double radius = kRadius + flank * (kWidth / std::cos(least[0]) + kHeight * std::tan(least[0]));
    // Drafts touch the bar where the floor point is outside its width of 3 on either side. The
    // ring is moved by 2, so seen from its middle these borders are 1 and 5 away. The part of a
    // circle beyond a line at distance b is 2 * r * acos(b / r) long; for the inner circle and 5
    // this is just 5.1.
    for (const double border : {kWidth - kAside, kWidth + kAside}) expected += 2 * radius * std::acos(border / radius);
  }
  Model model;
  VekSurface* const supports[] = {
      model.factory->CreateTorus(VekMathAxis({0, kAside, kHeight}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), kRadius, 0, Vek2PI,
                                 kWidth, 0, Vek2PI),
      model.factory->CreateCylinder(VekMathAxis({-15, 0, -kHeight}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), kWidth, 0, 30, 0,
                                    Vek2PI)};
  const int sides[] = {1, 1};
  const auto blend =
      model.Draft(supports, sides, model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60), least, 0);
  model.SetMostAngle(1);
  const std::vector<double> answer = RunAndMeasure(*blend, 3);
  EXPECT_EQ(answer[0], 4);
  EXPECT_NEAR(answer[3], expected, 0.01);
}

// Upright walls above and below a floor, each with a bead along it. Only there drafts can touch them: on either side of
// the place where its profile is steepest.
TEST(DraftsOnBothSides, TouchANarrowBead) {
  const double least[] = {3 * kDegree, 2 * kDegree};
  const VekMathVector up(0, 0, 1);
  for (const auto& [place, width] : {std::pair(30., 3.), {30., 0.3}, {10., 0.3}, {10., 3.}}) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
    VekSurface* walls[2];
    int sides[2];
    for (const int i : {0, 1}) {
      // The bead is tested wide and narrow, near the floor and far from it. Its depth is a quarter
      // of its width, so narrow ones are equally steep and only harder to find.
      const Notched bead{.place = place, .width = width, .depth = width / 4, .isSmooth = true};
      walls[i] = bead.MakeSurface(model.factory, 2, [=](double x, double notch, int row) {
        return VekMathPoint(40 * row, notch, (i ? -1 : 1) * (5 + x));
      });
      VekMathVector normal;
      walls[i]->EvalNormal(walls[i]->GetLimits().GetLow(), normal);
      // The first wall and the second one are mirrored in z, which reverses a normal. So the side
      // is chosen from the normal at a corner, such that both are touched from positive y.
      sides[i] = normal[1] > 0 ? 1 : -1;
    }
    const auto blend = model.Draft(walls, sides, floor, least, 0.2);
    ASSERT_EQ(blend->Run(), 0);
    EXPECT_EQ(blend->GetNumberOfResults(), 4) << place << " " << width;
    for (blend->Beginning(); blend->Next();)
      for (const Section& section : Measure(*blend->GetPiece(), walls, floor, up))
        EXPECT_NEAR(std::fabs(section.ends[0].GetZ()), 5 + place + width / 2, width / 2);
  }
}

namespace {

// Bent bars as free-form surfaces, above and below a wavy one.
struct Bars : Model {
  explicit Bars(double scale = 1) : Model(scale) {
    for (const int i : {0, 1})
      bars[i] = MakeSplineSurface(
          factory,
          [=, this](double u, double v) {
            // The profile runs from -18 to 198 degrees, somewhat more than half a turn. So the
            // places where the bar is upright lie within the surface on both flanks, with room for
            // drafts that lean either way.
            const double turn = VekPI * (1.2 * v - 0.1), radius = 5 + 0.6 * std::sin(4 * u + i);
            return VekMathPoint() + VekMathVector(40 * u, 3 * std::sin(3 * u) + radius * std::cos(turn),
                                                  (i ? -1 : 1) * (12 + radius * std::sin(turn))) *
                                        s;
          },
          40 * s, 18 * s);
    common = MakeSplineSurface(
        factory,
        [this](double u, double v) {
          return VekMathPoint() + VekMathVector(80 * u - 20, 60 * v - 30, 1.5 * std::sin(5 * u) * std::cos(4 * v)) * s;
        },
        80 * s, 60 * s);
    for (const int i : {0, 1}) {  // outwards
      VekSurParam middle;
      VekMathVector normal;
      // In the middle v = 0.5 gives a turn of 90 degrees, the point of the bar farthest from the
      // common surface. The outward normal points up on the upper bar and down on the lower one.
      middle.SetParam(0.5, 0.5, bars[i]->GetLimits());
      bars[i]->EvalNormal(middle, normal);
      sides[i] = normal[2] * (i ? -1 : 1) > 0 ? 1 : -1;
    }
  }
  VekSurface *bars[2], *common;
  int sides[2];
};

}  // namespace

// Checks free-form supports by what must hold in each section: the draft is tangent to the bar,
// the normal of the bar has the angle of the draft, and the angles obey the mixing, or the first
// is least without smoothing.
TEST(DraftsOnBothSides, TouchFreeFormSurfaces) {
  const VekMathVector up(0, 0, 1);
  const double least[] = {4 * kDegree, 3 * kDegree};
  for (const double smooth : {0.3, 0.}) {
    SCOPED_TRACE(smooth);
    Bars model;
    const auto blend = model.Draft(model.bars, model.sides, model.common, least, smooth);
    ASSERT_EQ(blend->Run(), 0);
    EXPECT_EQ(blend->GetNumberOfResults(), 2);
    for (blend->Beginning(); blend->Next();) {
      const std::vector<Section> sections = Measure(*blend->GetPiece(), model.bars, model.common, up);
      for (const Section& section : sections) {
        for (const int i : {0, 1}) {
          VekSurParam at;
          VekMathVector normal;
          ASSERT_TRUE(model.bars[i]->InvertPoint(section.ends[i], at));
          model.bars[i]->EvalNormal(at, normal);
          const VekMathVector way = section.common - section.ends[i];
          EXPECT_NEAR(normal * way / way.Norm(), 0, 1e-4);
          // Here the sign of the angle counts. The outward normal has to lean away from the common
          // surface, so it is compared with the sine without taking an absolute value.
          EXPECT_NEAR(normal * up * model.sides[i] * (i ? -1 : 1), std::sin(section.angles[i]), 1e-4);
        }
        if (smooth > 0)
          EXPECT_NEAR(EvalMixing(section, least, smooth) / smooth, 1, 0.02);
        else
          EXPECT_NEAR(section.angles[0], least[0], 1e-4);
      }
      // Each surface has the sense of its bar, turned outwards.
      for (const int i : {0, 1}) {
        VekSurface* surface = nullptr;
        VekCrvParam start, end;
        int orientation = 0, sense;
        blend->GetPiece()->GetSupportCurveLimits(start, end, sense, 0);
        blend->GetPiece()->CreateSurface(surface, orientation, start, end, 0, 0, nullptr, i, 2);
        VekMathVector normal;
        surface->EvalNormal(surface->GetLimits().GetLow(), normal);
        // The normal of the new surface, reversed if `orientation` says so, points up on the upper
        // draft and down on the lower one, as the outward normals of the bars do.
        EXPECT_GT(normal * up * orientation * (i ? -1 : 1), 0) << i;
      }
    }
  }
}

// On bars that snake up and down a contact may turn back: there a draft folds, and a piece ends.
TEST(DraftsOnBothSides, EndBeforeTheyFold) {
  // The code with which a piece reports that a contact turns back at its end.
  constexpr int kTurnsBack = 13, kPlaces = 60;
  int turns = 0;
  for (const int run : {0, 1, 2, 72, 92}) {
    SCOPED_TRACE(run);
    std::mt19937 random(run);
    std::uniform_real_distribution<double> number(-1, 1);
    Bars model;
    const double height = 3 + 3 * number(random), least[] = {4 * kDegree, 3 * kDegree};
    VekSurface* bars[2];
    int sides[2];
    for (const int i : {0, 1}) {
      // The four numbers are drawn in this order, after the height. Another order would give other
      // bars for the same run, and the runs were listed for the shapes they make.
      const double a = number(random), b = number(random), c = height * number(random), d = height * number(random);
      bars[i] = MakeSplineSurface(
          model.factory,
          [=](double u, double v) {
            const double turn = VekPI * (1.2 * v - 0.1), radius = 5 + a * std::sin(5 * u + i);
            return VekMathPoint(40 * u, c * std::sin(3 * u + b) + radius * std::cos(turn),
                                (i ? -1 : 1) * (14 + d * std::sin(4 * u + a) + radius * std::sin(turn)));
          },
          40, 18);
      // The bars have the same parameters as those of the model, so the sides worked out there
      // hold for these, too.
      sides[i] = model.sides[i];
    }
    const auto blend = model.Draft(bars, sides, model.common, least, 0.3);
    ASSERT_EQ(blend->Run(), 0);
    EXPECT_GE(blend->GetNumberOfResults(), 2);
    for (blend->Beginning(); blend->Next();) {
      VekConnectPieceCx2& piece = *blend->GetPiece();
      int codes[2], sense;
      piece.GetStartAndEndDiagnostic(codes[0], codes[1]);
      turns += (codes[0] == kTurnsBack) + (codes[1] == kTurnsBack);
      VekCrvParam start, end;
      piece.GetSupportCurveLimits(start, end, sense, 0);
      VekMathSetOfLongs kinds;
      VekMathSetOfPointsND zones(2);
      // No stretch of the finished piece may be reported as twisted.
      EXPECT_FALSE(piece.TwistedSurface(start, end, 0, kinds, zones));
      for (const int i : {0, 1}) {
        VekSurface* surface = nullptr;
        piece.CreateSurface(surface, sense, start, end, 0, 0, nullptr, i, 2);
        // `last` starts at 0, so the first comparison passes whichever sense the draft has to the
        // bar.
        double u0, v0, u1, v1, last = 0;
        surface->GetLimits().GetExtremities(u0, v0, u1, v1);
        for (int k = 1; k < kPlaces; ++k) {
          const VekSurParam at = surface->CreateParam(std::lerp(u0, u1, double(k) / kPlaces), v0);
          VekSurParam on;
          VekMathVector draft, bar;
          ASSERT_TRUE(bars[i]->InvertPoint(surface->EvalPoint(at), on));
          surface->EvalNormal(at, draft), bars[i]->EvalNormal(on, bar);
          // The normals of draft and bar are parallel or opposite at the contact. If the draft
          // folded, its own normal would flip while that of the bar would not, and the product
          // would change its sign. The ends themselves are left out, as k runs from 1 to 59.
          EXPECT_GE(draft * bar * last, 0) << i << " at " << k;
          last = draft * bar;
        }
      }
    }
  }
  // At least one of these models has to show the fold, or nothing was tested.
  EXPECT_GT(turns, 0);
}

// Beside a ring they turn back twice within a hair. That is no draft of its own, and outdoes none.
TEST(DraftsOnBothSides, HaveNoCrumbsWhereTheyTurn) {
  const struct {
    double above[2], below[2], least[2];
    short sides[2];
    int expected;
  } cases[] = {{{5, 13}, {1, -12}, {0.15, 0.2}, {-1, -1}, 5}, {{-1, 15}, {3, -15}, {0.2, 0.05}, {1, -1}, 7}};
  for (const auto& c : cases) {
    Model model;
    // Here the ring is the common surface, and the drafts leave two slanted lines.
    VekSurface* const ring = model.factory->CreateTorus(
        VekMathAxis(VekMathPoint(0, 0, -10), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 30, 0, Vek2PI, 10, 0, Vek2PI);
    const auto draw = [&](const double* at) {
      return model.Edge(
          model.factory->CreateLine(VekMathPoint(at[0], -30, at[1]), VekMathPoint(at[0] + 5, 30, at[1] + 5)));
    };
    VekEdgeCurve* const edges[] = {draw(c.above), draw(c.below)};
    VekPCurve* const none[2] = {};
    const auto blend = model.Draft(edges, none, ring, c.least, 0, {0, 0, 1}, c.sides[0], -1, c.sides[1]);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), c.expected);
    for (blend->Beginning(); blend->Next();) {
      const VekCurve* const rim = blend->GetPiece()->GetGuide(0);
      VekCrvParam start, end;
      int sense;
      ASSERT_TRUE(rim);
      blend->GetPiece()->GetSupportCurveLimits(start, end, sense, 0);
      // The length of a piece is judged by the ends of its contact with the first edge. Together
      // with the exact count this shows that no tiny piece was kept and no real one was dropped
      // for it.
      EXPECT_GT(rim->EvalPoint(start).DistanceTo(rim->EvalPoint(end)), 0.1);
    }
  }
}

// Half an ellipsoid with half axes of 12 and 8, closed in u with its seam towards positive x. It
// opens downwards for a positive height and upwards for a negative one. `rise` runs from 0.05 to
// 1.45, so the surface ends before the pole at 1.57, where its normal would not be defined by the
// parameters.
static VekSurface* MakeHalfShell(Model& model, double x, double y, double z, double height) {
  return MakeSplineSurface(
      model.factory,
      [=](double u, double v) {
        const double turn = Vek2PI * u, rise = 0.05 + 1.4 * v;
        return VekMathPoint(x + 12 * std::cos(turn) * std::cos(rise), y + 8 * std::sin(turn) * std::cos(rise),
                            z + height * std::sin(rise));
      },
      60, 10, 24, 10);
}

// The seams of a ball and of a shell face each other, but for a hair between them.
TEST(DraftsOnBothSides, HaveNoCrumbsBesideSeams) {
  Model model;
  VekSurface* const supports[] = {
      model.factory->CreateSphere(VekMathAxis({0, 0, 10}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 5),
      MakeHalfShell(model, -2, 0, -10, -6)};
  const int sides[] = {1, -1};
  const double least[] = {10 * kDegree, 20 * kDegree};
  const auto blend =
      model.Draft(supports, sides, model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60), least, 0.5);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 1);
}

// One cuts off the corner of all places that both drafts reach, where the shells end. The other one is a small ring on
// the floor, within which both angles are just over their least ones.
TEST(DraftsOnBothSides, MissNoShortPiece) {
  Model model;
  VekMathVector axis(-0.2, 0.08, 1);
  axis.Normalize();
  // The axis is tilted, so a level direction at right angles to it is made with a cross product.
  // It isn't of unit length and has to be normalised before it can serve as an axis.
  VekMathVector across = VekMathVector(0, 1, 0) ^ axis;
  across.Normalize();
  VekSurface* const cone = model.factory->CreateCone(VekMathAxis({0, 2, 10}, across, axis ^ across, axis), 6,
                                                     VekPIBY2 - 0.1, 0, Vek2PI, -5, 5);
  VekSurface* const bar = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double round = 0.9 * VekPI * (v - 0.5);
        return VekMathPoint(40 * u - 20, 1 + std::sin(7 * u + 2.476) + 2 * std::cos(round), -8 - 2 * std::sin(round));
      },
      40, 10, 24, 8);
  // Two pairs with the number of pieces expected. The smaller smoothing for cone and bar keeps the
  // margins small, which leaves just the little ring on the floor.
  const struct {
    VekSurface* supports[2];
    int sides[2];
    double smooth;
    int pieces;
  } cases[] = {{{MakeHalfShell(model, 0, 0, 15, 6), MakeHalfShell(model, -2, 1, -8, -6)}, {1, -1}, 0.5, 2},
               {{cone, bar}, {1, 1}, 0.2, 1}};
  const double least[] = {3 * kDegree, 3 * kDegree};
  for (const auto& [supports, sides, smooth, pieces] : cases) {
    const auto blend =
        model.Draft(supports, sides, model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60), least, smooth);
    model.SetMostAngle(1);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), pieces) << smooth;
  }
}

// Each function builds its whole model anew and makes the same kind of blend, so that a run does
// not depend on what an earlier one left behind. `other` changes nothing but the smoothing. Both
// kinds of supports are covered, edges with faces and surfaces.
TEST(DraftsOnBothSides, CanBeReplayed) {
  CheckReplay("VekConnectDraftBothSidesNtrlNtrl", [](bool other) {
    Parting model;
    const double least[] = {4 * kDegree, 3 * kDegree};
    model.Draft(model.edges, model.faces, model.common, least, other ? 0.8 : 0.3)->Run();
  });
  CheckReplay("VekConnectDraftBothSides", [](bool other) {
    Bars model;
    const double least[] = {4 * kDegree, 3 * kDegree};
    model.Draft(model.bars, model.sides, model.common, least, other ? 0.8 : 0.3)->Run();
  });
}

// Edges as people draw them: crossing above each other, with equal radii, through the pulling direction.
TEST(DraftsOnBothSides, AreTheSameOnAlignedParts) {
  Model model;
  // With a second part below, upside down.
  const auto make = [&](const VekMathPoint& origin, const VekMathVector& x, const VekMathVector& y,
                        const VekMathVector& z) {
    // The second part has y and z reversed, which is half a turn about x, and not a mirror image.
    // It shares the origin with the first part.
    return std::array{AlignedPart(model.factory, VekMathAxis(origin, x, y, z)),
                      AlignedPart(model.factory, VekMathAxis(origin, x, -y, -z))};
  };
  // The same pair once along the coordinate axes and once moved and turned. Exact alignment in the
  // first one gives zeros and ties that rounding breaks up in the second.
  const std::array<AlignedPart, 2> parts[] = {
      make({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
      make({31, 17, -5}, {0.6, 0.64, 0.48}, {-0.8, 0.48, 0.36}, {0, -0.6, 0.8})};
  const char* const names[] = {"diameter of the dome",
                               "line over the pole",
                               "edge of the boss",
                               "quarter of it",
                               "spine of the ring",
                               "ellipse on the boss",
                               "arch",
                               "middle line of the dimple"};
  const auto find = [](const AlignedPart& part, const char* name) {
    for (const auto& curve : part.curves)
      if (curve.name == name) return curve.is;
    return static_cast<VekCurve*>(nullptr);
  };
  const auto measure = [](const VekCurve& curve) {
    constexpr int kSteps = 200;
    double length = 0;
    VekMathPoint last = curve.EvalPoint(curve.GetLimits().GetLow());
    for (int k = 1; k <= kSteps; ++k) {
      VekCrvParam at;
      at.SetParam(double(k) / kSteps, curve.GetLimits());
      const VekMathPoint next = curve.EvalPoint(at);
      length += next.DistanceTo(last), last = next;
    }
    return length;
  };
  const double least[] = {3 * kDegree, 3 * kDegree};
  VekPCurve* const none[2] = {};
  int found = 0;
  // Makes the same drafts in both placements and compares the lengths of their contacts on the
  // common surface. Neither a number of pieces nor success is asked for, since many pairs of
  // curves allow no drafts; finding none in both placements agrees as well.
  const auto check = [&](const char* first, const char* second, double smooth, bool isBelow) {
    SCOPED_TRACE(testing::Message() << first << ", " << second << ", smoothing " << smooth);
    double lengths[2] = {0, 0};
    for (const int i : {0, 1}) {
      const AlignedPart& part = parts[i][0];
      // `isBelow` serves as an index: the second curve is taken from the part itself or from the
      // one that is upside down. In the latter case the second direction is reversed below.
      VekEdgeCurve* const edges[] = {model.Edge(find(part, first)), model.Edge(find(parts[i][isBelow], second))};
      const auto blend =
          model.Draft(edges, none, part.surfaces[0].is, least, smooth, part.Along(0, 0, 1), 1, isBelow ? -1 : 1);
      blend->Run();
      // `found` adds up pieces over all pairs and both placements, so that the test can tell later
      // that it compared more than empty answers.
      for (blend->Beginning(); blend->Next(); ++found) lengths[i] += measure(*blend->GetPiece()->GetGuide(2));
    }
    EXPECT_NEAR(lengths[0], lengths[1], 0.1);
  };
  // Every ordered pair is tried, a curve with itself included, with smoothing and without: 8 * 8 *
  // 2 = 128 comparisons, each with both directions up.
  for (const char* const first : names)
    for (const char* const second : names)
      for (const double smooth : {0.2, 0.}) check(first, second, smooth, false);
  EXPECT_GT(found, 100);
  // Upright in a plane, where drafts on both sides of it meet.
  for (const char* const first : {"edge of the boss", "middle line of the ball"})
    check(first, "middle line of the ball", 0, true);
  check("spine of the ring", "meridian of the dome", 0.2, true);
}
