// Sheets folded from flat walls: what they share and where they cross follows from their polygons.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekEdgeCurve.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSurSurPair.h"
#include "VekSurSurSearch.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekCrvLengths.h"

namespace {

// Where a drawing is put, and how many decimals of its places are typed.
struct Position {
  // x and y have to be unit vectors at right angles: Put takes x ^ y for the third axis, so any
  // other pair would stretch or shear the drawing and spoil the lengths the tests expect.
  VekMathPoint origin;
  VekMathVector x, y;
  int decimals;

  // Takes a place of the drawing, u and v in its plane and w upright to it, into space and rounds
  // each coordinate there. With 3 decimals a point moves by at most 0.0005 per axis, 0.00087 in
  // all, so the corners of a wall may leave their common plane but stay within the resolution of
  // 0.001.
  VekMathPoint Put(double u, double v, double w) const {
    VekMathPoint place = origin + u * x + v * y + w * (x ^ y);
    const double unit = std::pow(10, decimals);
    // With 3 decimals the unit is 1000, so 12.34567 becomes 12346 / 1000 = 12.346.
    for (int i = 0; i < 3; ++i) place[i] = std::round(place[i] * unit) / unit;
    return place;
  }
};

// Gives 24 positions, six for each number of decimals, in that order: index 6 * row + i. The test
// of the parting ducts picks some by index, so a change of the order or of the counts changes what
// it tests.
std::vector<Position> MakePositions() {
  std::vector<Position> positions;
  std::mt19937 random(7);
  for (const int decimals : {3, 4, 6, 9})
    for (int i = 0; i < 6; ++i) {
      // For i = 0 both angles are 0 and the drawing is parallel to the axes. Otherwise a turns x
      // about the upright axis by 0 to 6.27, and b, up to 1.85, tilts y about x. The seed is
      // fixed, so every run gets the same angles.
      const double a = i ? 0.01 * static_cast<double>(random() % 628) : 0, b = 0.37 * i;
      const VekMathVector x(std::cos(a), std::sin(a), 0);
      // The last position of each six lies half a million away from the origin, where coordinates
      // have fewer binary digits left for their fraction. The vector given for y mixes two unit
      // vectors that are upright to x and to each other, so it is a unit vector upright to x for
      // every b.
      positions.push_back({VekMathPoint(12, i == 5 ? 5e5 : 34, 56), x,
                           std::cos(b) * VekMathVector(-x[1], x[0], 0) + std::sin(b) * VekMathVector(0, 0, 1),
                           decimals});
    }
  return positions;
}

struct Found {
  double border = 0, lines = 0;  // their lengths
};

// Adds up the edge lengths of all surface borders and then of all curves. It steps through the
// results of the operator from where they stand, so a caller who has already stepped through the
// surfaces must rewind them first, or the border comes out too short.
Found Measure(const TestModel& m, VekIntersectionSurSur& op) {
  const auto measure = [&](VekEdgeCurve* edge) {
    EXPECT_NE(edge, nullptr);
    // A missing edge is reported above but doesn't end the test: it counts as length 0, so the sum
    // fails its own check as well.
    return edge ? std::unique_ptr<VekCrvLengths>(VekCreateVekCrvLengths(m.newest, edge, VekSkillRunNow))
                      ->GetCurveLength()
                : 0;
  };
  Found found;
  while (op.NextSurface()) {
    short *sides, senses[2];
    const VekListPtrVekEdgeCurve borders = op.GetSurfaceBoundaries(&sides, &senses[0], &senses[1]);
    // These lists count from 1, unlike the arrays and grids in these tests.
    for (int i = 1; i <= borders.Size(); ++i) found.border += measure(borders[i]);
  }
  while (op.NextCurve()) found.lines += measure(op.GetEdgeCurve());
  return found;
}

}  // namespace

// Two frames of square tubes, mitred at their corners, lie across each other like a grid: they share a square on top
// and one below wherever their tubes cross, and cross in four upright lines there.
TEST(FoldedSheets, FramesShareWhereTheirTubesCross) {
  const TestModel m;
  constexpr double kTube = 20;
  for (const Position& position : MakePositions()) {
    SCOPED_TRACE(testing::Message() << position.decimals << " decimals, x " << position.x[0]);
    // i goes round the frame and j round the tube, and the fifth place of each repeats the first,
    // so the sheet closes in both directions. Being of degree 1 both ways, it passes through its
    // places, and every inner knot is a fold.
    const auto makeFrame = [&](double u, double v) {  // half of its outer sizes
      VekMathGridOfPoints places(5, 5);
      for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 5; ++j) {
          // The tube's section runs outer low, inner low, inner high, outer high and back to outer
          // low. The inner places are drawn in by the tube's width in u and in v alike, which
          // makes the corners mitres of 45 degrees.
          const double in = j == 1 || j == 2 ? kTube : 0, up = j == 2 || j == 3 ? kTube : 0;
          places(i, j) =
              position.Put((i == 1 || i == 2 ? 1 : -1) * (u - in), (i == 2 || i == 3 ? 1 : -1) * (v - in), up);
        }
      return m.factory->CreateNurbsSurface(MakeKnots(1, {0, 2 * u, 2 * u + 2 * v, 4 * u + 2 * v, 4 * u + 4 * v}),
                                           MakeKnots(1, {0, kTube, 2 * kTube, 3 * kTube, 4 * kTube}), 0, places,
                                           nullptr);
    };
    // The long sides of the wide frame, at v = 80 to 100 on either side, meet those of the tall
    // one, at u = 110 to 130. That makes four crossings. The other sides don't meet, as the tall
    // frame reaches out to 250 and the wide one is only 100 high there.
    VekSurface *const wide = makeFrame(300, 100), *const tall = makeFrame(130, 250);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, wide, tall, VekSkillRunNow));
    // Four crossings give 4 * 2 squares and 4 * 4 upright lines. Each square has a border of 4 *
    // 20 and each line is as long as the tube is high, so the sums below are 640 and 320.
    EXPECT_EQ(op->GetNumberOfSurfaces(), 8);
    EXPECT_EQ(op->GetNumberOfCurves(), 16);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    const Found found = Measure(m, *op);
    EXPECT_NEAR(found.border, 8 * 4 * kTube, 0.1);
    EXPECT_NEAR(found.lines, 16 * kTube, 0.1);
  }
}

// Ducts of one height, whose sides are round, cross: their floors and lids are flat and shared.
TEST(FoldedSheets, RoundedDuctsShareFloorAndLid) {
  const TestModel m;
  constexpr double kHeight = 100, kBulge = 10;
  for (const Position& position : MakePositions()) {
    SCOPED_TRACE(testing::Message() << position.decimals << " decimals, x " << position.x[0]);
    // The section is of degree 2 with double inner knots, so each three poles in a row that share
    // their ends form a piece of their own: floor, side, lid, side. The middle pole of a side
    // stands out by 10, and the side itself by half of that.
    const auto makeDuct = [&](double width, bool isAcross) {
      const double half = width / 2;
      const std::array<double, 2> section[] = {
          {-half, 0},      {0, 0},       {half, 0},        {half + kBulge, kHeight / 2},
          {half, kHeight}, {0, kHeight}, {-half, kHeight}, {-half - kBulge, kHeight / 2},
          {-half, 0}};
      VekMathGridOfPoints poles(9, 2);
      for (int i = 0; i < 9; ++i)
        for (const int j : {0, 1}) {
          const double along = j ? 500 : -500, across = section[i][0];
          // The duct that lies across is turned by a quarter, (along, across) to (-across, along),
          // and not mirrored, so both ducts keep the same orientation.
          poles(i, j) = position.Put(isAcross ? -across : along, isAcross ? along : across, section[i][1]);
        }
      return m.factory->CreateNurbsSurface(
          MakeKnots(2, {0, width, width + kHeight, 2 * width + kHeight, 2 * width + 2 * kHeight}, {2, 2, 2}),
          MakeKnots(1, {-500, 500}), 0, poles, nullptr);
    };
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, makeDuct(200, false), makeDuct(150, true), VekSkillRunNow));
    // Floor and lid each share a rectangle of 200 by 150, with a border of 700. The four curves
    // are those in which the round sides cross at the corners, from floor to lid.
    EXPECT_EQ(op->GetNumberOfSurfaces(), 2);
    EXPECT_EQ(op->GetNumberOfCurves(), 4);
    EXPECT_NEAR(Measure(m, *op).border, 2 * (2 * 200 + 2 * 150), 0.1);
  }
}

// A slanting plate lies on the flat top of a roof with rounded folds. Its sides keep within the resolution of the roof
// for a little longer than the top is wide.
TEST(FoldedSheets, RoundedRoofsShareTheirFlatTop) {
  const TestModel m;
  constexpr double kRadius = 20, kWidth = 100, kSide = 40, kLow = 30, kHigh = 102, kSlant = 0.3;
  // The roof turns by one radian at each fold. An arc of radius 20 then touches its two neighbours
  // at 20 * tan(0.5) = 10.93 from the corner, which leaves 78.15 of the 100 flat. Its length is
  // the radius itself, which is why the knots step by kRadius there.
  const double c = std::cos(1.), s = std::sin(1.), fold = kRadius * std::tan(0.5), top = kWidth - 2 * fold;
  std::vector<std::array<double, 2>> half;  // up to the middle of the top
  // Three poles in a line, from the eave up to where the arc begins. The middle one lies halfway,
  // so that this straight piece of degree 2 is run through evenly.
  for (const double down : {fold + kSide, fold + kSide / 2, fold}) half.push_back({-c * down, -s * down});
  half.push_back({0, 0}), half.push_back({fold, 0}), half.push_back({kWidth / 2, 0});
  VekMathGridOfPoints poles(11, 2);
  std::vector<double> weights;
  for (const int j : {0, 1})
    for (int i = 0; i < 11; ++i) {
      // The second half of the section mirrors the first: pole 10 - i has the height of pole i,
      // and its x is counted from the other end of the width.
      const auto [x, z] = half[static_cast<size_t>(std::min(i, 10 - i))];
      poles(i, j) = VekMathPoint(i <= 5 ? x : kWidth - x, j ? 100 : -100, z);
      // The corner poles 3 and 7 get the cosine of half the turn, which makes these pieces true
      // arcs of a circle. The weights are listed with the first index running fastest, as i is the
      // inner loop.
      weights.push_back(i == 3 || i == 7 ? std::cos(0.5) : 1);
    }
  const VekKnotVector knots = MakeKnots(
      2, {0, kSide, kSide + kRadius, kSide + kRadius + top, kSide + 2 * kRadius + top, 2 * (kSide + kRadius) + top},
      {2, 2, 2, 2});
  VekSurface* const roof = m.factory->CreateNurbsSurface(knots, MakeKnots(1, {-100, 100}), 1, poles, weights.data());
  VekPlane* const plate =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 0), VekMathVector(1, kSlant, 0), VekMathVector(0, 1, 0)));
  // The plate reaches past the end of the flat top at x = 89.07 onto the arc. There the roof has
  // fallen by 0.001 only after about sqrt(2 * 20 * 0.001) = 0.2, so the slanting sides stay close
  // for that much longer. This must not leave stray curves beside the shared area.
  plate->SetLimits(VekSurLimits(kLow, -25, kHigh, 30, plate->GetParamReference()));
  // Both orders are tried, since the answer must not depend on which surface comes first.
  for (const bool swaps : {false, true}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, swaps ? roof : plate, swaps ? plate : roof, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
  }
}

// They have one sharp edge, where their sections close: the border of the shared floor there has a copy on the upright
// side, which isn't told again.
TEST(FoldedSheets, TypedDuctsCloseInOneLine) {
  const TestModel m;
  constexpr double kHeight = 100, kTurn = 0.2;
  const double c = std::cos(0.6), s = std::sin(0.6);
  // The vector y has length 1, as s * s * c * c + c^4 + s * s = 1, and is upright to x. No axis of
  // the drawing is parallel to one of space, so rounding to 3 decimals disturbs every wall.
  const Position position{VekMathPoint(), VekMathVector(c, s, 0), VekMathVector(-s * c, c * c, s), 3};
  const auto makeDuct = [&](double width, double heading) {
    const double half = width / 2, out = half + kHeight / 2;
    // The floor bends into the lid through two curved pieces on one side, while the piece that
    // closes the section, from (-half, 100) down to (-half, 0), is straight and upright. The first
    // and the last pole are the same point, so the seam runs along the floor's edge.
    const std::array<double, 2> section[] = {
        {-half, 0},     {0, 0},          {half, 0},    {out, 0},         {out, kHeight / 2},
        {out, kHeight}, {half, kHeight}, {0, kHeight}, {-half, kHeight}, {-half, kHeight / 2},
        {-half, 0}};
    VekMathGridOfPoints poles(11, 2);
    for (int i = 0; i < 11; ++i)
      for (const int j : {0, 1}) {
        const double along = j ? 500 : -500, across = section[i][0];
        poles(i, j) = position.Put(along * std::cos(heading) - across * std::sin(heading),
                                   along * std::sin(heading) + across * std::cos(heading), section[i][1]);
      }
    return m.factory->CreateNurbsSurface(
        MakeKnots(2, {0, width, width + 80, width + 160, 2 * width + 160, 2 * width + 260}, {2, 2, 2, 2}),
        MakeKnots(1, {-500, 500}), 0, poles, nullptr);
  };
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, makeDuct(200, 0), makeDuct(150, VekPI / 2 + kTurn), VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 2);
  EXPECT_EQ(op->GetNumberOfCurves(), 4);
}

// Such a border falls into very many parts before these are small.
TEST(FoldedSheets, ABorderLiesOnAnotherSheetHoweverManyFoldsItPasses) {
  const TestModel m;
  constexpr int kFolds = 600;
  // The height depends on x alone, so two sheets made here coincide wherever their ranges of y
  // overlap, which is from 20 to 100. A surface of degree 2 with 600 spans needs 602 poles, and
  // their heights of 0 and 10 in turn make it wave along its whole length.
  const auto makeSheet = [&](double from, double to) {
    std::vector<double> knots;
    VekMathGridOfPoints poles(kFolds + 2, 2);
    for (int i = 0; i <= kFolds; ++i) knots.push_back(20. * i);
    for (int i = 0; i < kFolds + 2; ++i)
      poles(i, 0) = VekMathPoint(20 * i, from, i % 2 * 10), poles(i, 1) = VekMathPoint(20 * i, to, i % 2 * 10);
    return m.factory->CreateNurbsSurface(MakeKnots(2, knots), MakeKnots(1, {from, to}), 0, poles, nullptr);
  };
  VekSurface* const surfaces[] = {makeSheet(0, 100), makeSheet(20, 150)};
  const VekSurLimits limits[] = {surfaces[0]->GetLimits(), surfaces[1]->GetLimits()};
  const VekSurSurPair pair(m.factory, m.newest, surfaces, limits);
  VekSurSurSearch search(pair);
  // 20 is where the second sheet begins in y, and that border runs inside the first sheet, which
  // reaches from 0 to 100.
  search.FindOnLine(3, 20);
  EXPECT_TRUE(search.HasContinuum());
}

// Walls that end in rounded folds share a corner. From there on the folds cross, where typed places leave open how:
// both surfaces are as good as tangent to the walls.
TEST(FoldedSheets, RoundedFoldsCrossFromTheCornerOfASharedWall) {
  // The four places are the start and the end of the wall, the corner pole of the arc and the
  // arc's end. Each sheet is ruled between two such rows.
  const TestModel m;
  using Row = std::array<VekMathPoint, 4>;  // a wall, and the poles of a quarter of a circle
  struct {
    Row sheets[2][2];
    double length;  // of all curves
  } const cases[] = {
      {{{{{{701.1285, -993.4031, 8.0535},
           {687.3167, -993.8854, 403.8123},
           {687.2469, -993.8879, 405.8111},
           {685.2494, -993.9576, 405.7413}}},
         {{{648.7793, 505.6832, 8.0535},
           {634.9675, 505.2009, 403.8123},
           {634.8977, 505.1984, 405.8111},
           {632.9002, 505.1287, 405.7413}}}},
        {{{{689.4329, -456.4842, -193.8234},
           {678.0556, -130.6828, -193.8234},
           {677.9858, -128.684, -193.8234},
           {675.9883, -128.7538, -193.8932}}},
         {{{637.1155, -458.3112, 1305.2628},
           {625.7383, -132.5098, 1305.2628},
           {625.6685, -130.511, 1305.2628},
           {623.6709, -130.5807, 1305.193}}}}},
       3.82},
      {{{{{{51.1993, -522.6544, 317.843},
           {64.6579, -545.9654, 217.3867},
           {66.9873, -550, 200},
           {58.294, -534.9427, 195.3413}}},
         {{{917.2247, -22.6544, 317.843},
           {930.6833, -45.9654, 217.3867},
           {933.0127, -50, 200},
           {924.3194, -34.9427, 195.3413}}}},
        {{{{500, -300, 200}, {605.6551, -239, 200}, {621.2436, -230, 200}, {612.5502, -214.9427, 195.3413}}},
         {{{435.2952, -187.9281, 682.9629},
           {540.9503, -126.9281, 682.9629},
           {556.5388, -117.9281, 682.9629},
           {547.8454, -102.8708, 678.3042}}}}},
       34.34}};
  for (const auto& [sheets, length] : cases) {
    VekSurface* surfaces[2];
    for (int k = 0; k < 2; ++k) {
      const Row& first = sheets[k][0];
      VekMathGridOfPoints poles(5, 2);
      for (const int j : {0, 1}) {
        const Row& row = sheets[k][j];
        // The wall needs three poles in degree 2, so its middle is put in, and the other three
        // places move up by one.
        poles(0, j) = row[0], poles(1, j) = row[0] + 0.5 * (row[1] - row[0]);
        for (int i = 1; i < 4; ++i) poles(i + 1, j) = row[static_cast<size_t>(i)];
      }
      // In a quarter of a circle the corner pole is one radius away from the arc's end. That
      // distance, 2 in the first case and 18 in the second, times half of pi is the length of the
      // arc and so its span of knots.
      const double wall = first[0].DistanceTo(first[1]), fold = VekPI / 2 * first[1].DistanceTo(first[2]);
      const double weights[] = {1, 1, 1, std::sqrt(0.5), 1, 1, 1, 1, std::sqrt(0.5), 1};
      surfaces[k] =
          m.factory->CreateNurbsSurface(MakeKnots(2, {0, wall, wall + fold}, {2}),
                                        MakeKnots(1, {0, first[0].DistanceTo(sheets[k][1][0])}), 1, poles, weights);
    }
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, surfaces[0], surfaces[1], VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_NEAR(Measure(m, *op).lines, length, 0.1);
  }
}

// The seam is a border on both ducts. Each of its sides closes the shared area, though they lie on one line.
TEST(FoldedSheets, ADuctWithTwoMitresSharesAllOfItsShorterCopy) {
  const TestModel m;
  constexpr double kArc = 0.70710678118654752;
  // Straight pieces of 190 and 90 take turns with quarter arcs of radius 30, each 47.124 long,
  // which gives the knots below. The section begins and ends at (75, -95), where a straight side
  // meets an arc, so the seam lies on no sharp edge.
  constexpr double kSection[][3] = {
      // the last number is a weight
      {75, -95, 1},   {75, 0, 1},       {75, 95, 1},   {75, 125, kArc},  {45, 125, 1},  {0, 125, 1},
      {-45, 125, 1},  {-75, 125, kArc}, {-75, 95, 1},  {-75, 0, 1},      {-75, -95, 1}, {-75, -125, kArc},
      {-45, -125, 1}, {0, -125, 1},     {45, -125, 1}, {75, -125, kArc}, {75, -95, 1}};
  const VekMathVector up(0, 0, 1);
  std::array<VekMathVector, 3> ways;
  std::array<VekMathPoint, 4> path;
  constexpr double kHeadings[] = {1.45425, 2.11068, 1.67169}, kLengths[] = {800, 600, 700};
  for (size_t i = 0; i < 3; ++i) {
    ways[i] = VekMathVector(std::cos(kHeadings[i]), std::sin(kHeadings[i]), 0);
    path[i + 1] = path[i] + kLengths[i] * ways[i];
  }
  // Builds the duct along the path, with both ends cut back by the given length. As the cut moves
  // only the ends, the mitres of both copies fall on the same places and the shorter copy lies
  // wholly within the longer one.
  const auto makeDuct = [&](double cut) {
    VekMathGridOfPoints poles(17, 4);
    std::vector<double> weights(4 * 17);
    for (int i = 0; i < 17; ++i) {
      VekMathPoint place = path[0] + kSection[i][0] * (up ^ ways[0]) + kSection[i][1] * up;
      poles(i, 0) = place + cut * ways[0];
      for (const size_t k : {0, 1}) {
        const VekMathVector across = ways[k] + ways[k + 1];
        // Slides the place along its leg into the mitre plane, which goes through the path's
        // corner and is upright to the sum of both directions. The divisor is 1 + cos(turn), so it
        // would vanish only if the path turned straight back.
        place = place + ((path[k + 1] - place) * across / (ways[k] * across)) * ways[k];
        poles(i, static_cast<int>(k) + 1) = place;
      }
      // The end is square: what is left of the last leg is measured along its direction, less the
      // cut.
      poles(i, 3) = place + ((path[3] - place) * ways[2] - cut) * ways[2];
      for (size_t j = 0; j < 4; ++j) weights[j * 17 + static_cast<size_t>(i)] = kSection[i][2];
    }
    return m.factory->CreateNurbsSurface(
        MakeKnots(2, {0, 190, 237.124, 327.124, 374.248, 564.248, 611.372, 701.372, 748.496}, {2, 2, 2, 2, 2, 2, 2}),
        MakeKnots(1, {0, 800 - cut, 1400 - cut, 2100 - 2 * cut}), 1, poles, weights.data());
  };
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, nullptr, makeDuct(0), makeDuct(100), VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
}

// A duct and its copy that turns aside behind a mitre part there. The lines in which they cross begin on creases and on
// the seam, where each surface is known by its other side, too.
TEST(FoldedSheets, DuctsThatPartAtAMitreCrossInWholeLines) {
  const TestModel m;
  constexpr double kWidth = 170, kLeg = 1000;
  // The floor and the upright side at kWidth are flat, and the piece between them is an arc of
  // radius 20. The last two pieces are curved and meet their neighbours in creases, one of them at
  // the seam.
  constexpr double kSection[][3] = {// the last number is a weight
                                    {0, 0, 1},       {50, 0, 1},      {150, 0, 1},     {kWidth, 0, 0.7071},
                                    {kWidth, 20, 1}, {kWidth, 30, 1}, {kWidth, 60, 1}, {50, 60, 1},
                                    {-25, 30, 1},    {-25, 15, 1},    {0, 0, 1}};
  struct Case {
    size_t position;
    double turn, length;
  };
  // Position 4 has 3 decimals and is turned and tilted, 12 has 6 decimals and is parallel to the
  // axes, and 14 has 6 decimals and is turned and tilted.
  constexpr Case kCases[] = {{4, -0.3, 818.78}, {12, 0.262, 932.73}, {14, -0.5, 509.34}};
  const std::vector<Position> positions = MakePositions();
  for (const auto& [number, turn, length] : kCases) {
    SCOPED_TRACE(turn);
    // Both ducts get the mitre of the turning one. With heading 0 the second leg goes straight on,
    // so the mitre is a mere knot line there, while the first legs of both are the same.
    const auto makeDuct = [&, place = positions[number], bend = turn](double heading) {
      VekMathGridOfPoints poles(11, 3);
      std::vector<double> weights;
      for (int j = 0; j < 3; ++j)
        for (int i = 0; i < 11; ++i) {
          const auto& [across, up, weight] = kSection[i];
          // The plane halfway between the two directions meets the tube at 400 + across * tan(turn
          // / 2), so the section keeps its shape on both sides of it.
          const double mitre = 400 + across * std::tan(bend / 2);
          poles(i, j) = place.Put(j == 0 ? 0 : mitre + (j == 2 ? kLeg * std::cos(heading) : 0),
                                  across - (j == 2 ? kLeg * std::sin(heading) : 0), up);
          weights.push_back(weight);
        }
      return m.factory->CreateNurbsSurface(MakeKnots(2, {0, 150, 180, 220, 390, 450}, {2, 2, 2, 2}),
                                           MakeKnots(1, {0, 500, 1500}), 1, poles, weights.data());
    };
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, makeDuct(0), makeDuct(turn), VekSkillRunNow));
    // The turn stays in the plane of the floor, so the area shared by the first legs goes on over
    // the floors beyond the mitre and remains one piece.
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_NEAR(Measure(m, *op).lines, length, 0.1);
  }
}

// Each patch of a smooth roof is as good as flat, but its cut follows the roof, not these patches.
TEST(FoldedSheets, AreNoSmoothSurfaces) {
  const TestModel m;
  constexpr int kPatches = 60;
  std::vector<double> knots;
  for (int i = 0; i <= kPatches; ++i) knots.push_back(i);
  constexpr double kRadius = 300;
  const auto makeRoof = [&] {
    VekMathGridOfPoints poles(kPatches + 2, 2);
    for (int i = 0; i < kPatches + 2; ++i)
      for (const int j : {0, 1}) {
        // The poles reproduce the parabola z = x * x / 600 exactly. Pole 3 lies between the knots
        // 2 and 3, so its x is 2.5 and its z is 2 * 3 / 600 = 0.01. At the ends both knots are the
        // same and the pole lies on the roof.
        const double from = std::max(i - 1, 0), to = std::min(i, kPatches);  // the knots whose blossom the pole is
        poles(i, j) = VekMathPoint((from + to) / 2, 50. * j, from * to / (2 * kRadius));
      }
    return m.factory->CreateNurbsSurface(MakeKnots(2, knots), MakeKnots(1, {0, 50}), 0, poles, nullptr);
  };
  VekMathGridOfPoints corners(2, 2);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) corners(i, j) = VekMathPoint(-10 + 100 * i, 10 + 30 * i, j ? 20 : -20);
  VekSurface* const wall =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100}), MakeKnots(1, {0, 40}), 0, corners, nullptr);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, makeRoof(), wall, VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  op->NextCurve();
  const VekPCurve* const cut = op->GetPCurve(wall);
  for (int i = 0; i <= 200; ++i) {
    VekCrvParam at;
    at.SetParam(i / 200., cut->GetLimits());
    const VekMathPoint place = cut->EvalPoint(at);
    // Over one patch the roof leaves its chord by 1 / (8 * 300) = 0.0004, which is within the
    // resolution. The bound is tighter than that, so a cut made of straight pieces from patch to
    // patch would fail.
    EXPECT_NEAR(place[2], place[0] * place[0] / (2 * kRadius), 1e-4);
  }
}

// Gaps and overlaps beside the resolution, which is 0.001, decide what two profiles share.
TEST(FoldedSheets, ShareWhatLiesWithinTheResolution) {
  const TestModel m;
  struct Profile {
    VekMathPoint section[3];
    VekMathVector way = {0, 100, 0};  // along which it is drawn out
    double end = 1;                   // its size there, seen from the first corner
  };
  const VekMathVector x(0.48, 0.64, 0.6), y(-0.8, 0.6, 0);
  // Nine decimals keep rounding far below the gaps of 0.0005 in the cases, so these alone decide
  // the outcome.
  const Position position{VekMathPoint(12, 34, 56), x, y, 9};
  const auto make = [&](const Profile& profile) {
    VekMathGridOfPoints places(3, 2);
    for (int i = 0; i < 3; ++i)
      for (const int j : {0, 1}) {
        // Corners are taken relative to the first one, so at the far end the whole section shrinks
        // towards it when end is less than 1.
        const VekMathVector across = profile.section[i] - profile.section[0];
        const VekMathPoint place = profile.section[0] + (j ? profile.end : 1) * across + j * profile.way;
        places(i, j) = position.Put(place[0], place[1], place[2]);
      }
    return m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100, 200}), MakeKnots(1, {0, 100}), 0, places, nullptr);
  };
  // An upright wall at x = 0 that is 50 high, and a floor of 100 by 100 beside it.
  const Profile floor{{{0, 0, 50}, {0, 0, 0}, {100, 0, 0}}};
  const struct {
    const char* name;
    Profile profile;
    double border;
    int corners;  // of it
    double lines;
    // The cases come in pairs about the resolution: a gap of 0.0005 counts as contact and one of
    // 0.005 doesn't. The tapering wall is 100 wide at y = 10 and 25 at y = 70. Its slanting side
    // passes the floor's end, x = 100, at y = 58, which leaves five corners and a border of 40 +
    // 48 + 19.2094 + 25 + 60 = 192.2094.
    int points;
  } cases[] = {
      {"a wall on the floor", {{{40, 0, 0.0005}, {140, 0, 0.0005}, {140, 0, 50}}}, 320, 4, 0, 0},
      {"a wall above the floor", {{{40, 0, 0.005}, {140, 0, 0.005}, {140, 0, 50}}}, 0, 0, 0, 0},
      {"a narrow wall that typing has tilted", {{{20, 0, 50}, {20, 0, 0}, {20.1, 0, 0.0005}}}, 200.2, 4, 0, 0},
      {"a faint fold", {{{20, 0, 0}, {50, 0, 0}, {90, 0, 2}}}, 260, 4, 0, 0},
      {"a side with a typed corner", {{{20, 10, 0}, {50, 10.0004, 0}, {80, 10, 0}}, {0, 60, 0}}, 240, 4, 0, 0},
      {"a side with a bend", {{{20, 10, 0}, {50, 10.002, 0}, {80, 10, 0}}, {0, 60, 0}}, 240, 6, 0, 0},
      {"a narrow overlap", {{{99.99, 0, 0}, {200, 0, 0}, {200, 0, 50}}}, 200.02, 4, 0, 0},
      {"a wall that tapers", {{{60, 10, 0}, {160, 10, 0}, {160, 10, 50}}, {0, 60, 0}, 0.25}, 192.2094, 5, 0, 0},
      {"walls that go on", {{{100.0005, 0, 0.0005}, {200, 0, 0.0005}, {200, 0, 50}}}, 0, 0, 100, 0},
      {"walls with a gap", {{{100.005, 0, 0}, {200, 0, 0}, {200, 0, 50}}}, 0, 0, 0, 0},
      {"a wall that stands on the floor", {{{50, 0, 0.0005}, {50, 0, 30}, {140, 0, 60}}}, 0, 0, 100, 0},
      {"a wall that ends above the floor", {{{50, 0, 0.005}, {50, 0, 30}, {140, 0, 60}}}, 0, 0, 0, 0},
      {"a mouth that stands on the floor", {{{10, 10, 0}, {50, 10, 0}, {50, 60, 0}}, {0, 0, 30}}, 0, 0, 90, 0},
      {"a cut over a faint fold", {{{20, 0, 10}, {50, 0, 10}, {80, 0, 10.015}}, {0, 60, -30}}, 0, 0, 60, 0},
      {"borders that touch", {{{50, 100.0005, -50}, {50, 100.0005, 20}, {60, 100.0005, 40}}}, 0, 0, 0, 1},
      {"borders that touch at a fold", {{{50, 100, -50}, {50, 100, 0.0004}, {60, 100, 40}}}, 0, 0, 0, 1},
      {"borders that pass each other", {{{50, 100.005, -50}, {50, 100.005, 20}, {60, 100.005, 40}}}, 0, 0, 0, 0},
      {"a short crossing", {{{50, 99.995, -50}, {50, 99.995, 20}, {60, 99.995, 40}}}, 0, 0, 0.005, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekSurface* const sheets[2] = {make(floor), make(c.profile)};
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, sheets[0], sheets[1], VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), c.points);
    EXPECT_EQ(op->GetNumberOfCurves(), c.lines > 0 ? 1 : 0);
    int corners = 0;
    while (op->NextSurface()) {  // its border runs alike on both sheets
      short *senses, sense;
      const VekListPtrVekPCurve first = op->GetSurfaceBoundaries(sheets[0], &senses, &sense),
                                second = op->GetSurfaceBoundaries(sheets[1], &senses, &sense);
      ASSERT_EQ(first.Size(), second.Size());
      // A closed border has as many corners as pieces. A piece too many, split at a corner that is
      // within the resolution of a straight line, shows up here, though the length would hardly
      // change.
      corners += first.Size();
      for (int i = 1; i <= first.Size(); ++i) {
        ASSERT_TRUE(first[i] && second[i]);
        const auto eval = [](const VekPCurve* curve) {
          VekCrvParam at;
          // 0.3 isn't the middle, so two curves that run in opposite directions give different
          // places and fail the comparison.
          at.SetParam(0.3, curve->GetLimits());
          return curve->EvalPoint(at);
        };
        EXPECT_LE(eval(first[i]).DistanceTo(eval(second[i])), 0.001);
      }
    }
    EXPECT_EQ(corners, c.corners);
    // The loop above has used up the surfaces; without this Measure would find no border.
    op->BeginningSurface();
    const Found found = Measure(m, *op);
    EXPECT_NEAR(found.border, c.border, 0.002);
    EXPECT_NEAR(found.lines, c.lines, 0.002);
  }
}

// A wall whose lower edge dips through the floor, however slowly, and whichever way its sides lean: the line goes on
// for as long as the edge is within the resolution of the floor, and both surfaces hold it.
TEST(FlatWalls, CrossAFloorThatTheirEdgeDipsThrough) {
  TestModel m;
  VekSurface* const floor =
      m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  for (const double lean : {0., 10., -20.})
    for (const double dip : {0.005, 0.1, 1.}) {
      VekMathGridOfPoints corners(2, 2);
      for (const int i : {0, 1})
        for (const int j : {0, 1}) {
          const double side = i ? 1 : -1;
          // The lower edge runs from (-10, 0, -dip) to (10, 0, dip) and passes the floor at x = 0.
          // The part of the wall that reaches below the floor is to the left of that.
          corners(i, j) = VekMathPoint(10 * side + j * lean, 0, dip * side + 10 * j);
        }
      VekSurface* const wall =
          m.factory->CreateNurbsSurface(MakeKnots(1, {0, 20}), MakeKnots(1, {0, 10}), 0, corners, nullptr);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, wall, floor, VekSkillRunNow));
      ASSERT_TRUE(op->NextCurve());
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      ASSERT_NE(edge, nullptr) << lean << " " << dip;
      const double length = edge->EvalPoint(edge->GetStartLimit()).DistanceTo(edge->EvalPoint(edge->GetEndLimit()));
      // The left side meets the floor at x = -10 + 0.1 * lean * dip, so a lean of -20 with a dip
      // of 1 gives a line of 12. The edge rises by dip / 10 per unit and stays within 0.001 for
      // 0.01 / dip beyond x = 0, which is why a slower dip is allowed a larger error.
      EXPECT_NEAR(length, 10 - 0.1 * lean * dip, 0.011 / dip) << lean << " " << dip;
    }
}

// It runs to a border at a small angle, where the strip bends by less than the resolution: beyond that border both
// would be too far apart for an edge.
TEST(FlatWalls, CutHardlyBentStripsInAnEdge) {
  const TestModel model;
  VekMathGridOfPoints poles(3, 2);
  // The middle pole stands 0.0006 high, so the strip itself rises by 0.0003 at most.
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < 2; ++k) poles(i, k) = VekMathPoint(50 * i, k, i == 1 ? 6e-4 : 0);
  VekSurface* const strip =
      model.factory->CreateNurbsSurface(MakeKnots(2, {0, 100}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  // The wall enters the strip at y = 0.4 and falls by 0.008 per unit, so it reaches the border y =
  // 0 at x = 50, just where the strip is highest.
  VekPlane* const wall =
      model.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0.4, 0), VekMathVector(50, -0.4, 0), {0, 0, 1}));
  wall->SetLimits(VekSurLimits(-200, -200, 200, 200, wall->GetParamReference()));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(model.factory, model.newest, strip, wall, VekSkillRunNow));
  ASSERT_TRUE(op->NextCurve());
  EXPECT_NE(op->GetEdgeCurve(), nullptr);
}
