// Laws that say how a blend varies along its spine.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "VekBody.h"
#include "VekDomain.h"
#include "VekEdge.h"
#include "VekError.h"
#include "VekFace.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekSpineLaw.h"
#include "VekSpinePlaces.h"
#include "VekSplineLaw.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekSplineLawOp.h"
#include "pelmora/blend/VekVariableFilletLawGeo.h"

namespace {

using Numbers = std::vector<double>;

// Between two points the law stays between their values, but for what nobody notices.
void ExpectNoSwing(const VekLaw& law, const Numbers& params, const Numbers& values) {
  // Each interval is sampled at 65 places, both ends included: multiples of 1/64 are exact in
  // binary, so the sum arrives at 1 itself. Adding one to i, rather than taking one from the
  // unsigned size, keeps an empty list from wrapping round.
  for (size_t i = 0; i + 1 < params.size(); ++i)
    for (double part = 0; part <= 1; part += 1. / 64) {
      const double t = params[i] + part * (params[i + 1] - params[i]), value = law.Eval(t);
      // Values may rise or fall, hence the minimum and maximum. Between 3.6 and 1.2, for example,
      // the law may go from 1.195 to 3.605.
      EXPECT_GE(value, std::min(values[i], values[i + 1]) - 5e-3) << t;
      EXPECT_LE(value, std::max(values[i], values[i + 1]) + 5e-3) << t;
    }
}

// The number of points is taken from params alone, so values must have at least as many entries.
VekSplineLawOp MakeOp(const TestModel& model, const Numbers& params, const Numbers& values, int isClosed, int mode) {
  return VekSplineLawOp(model.factory, model.newest, static_cast<int>(params.size()), params.data(), values.data(),
                        isClosed, mode);
}

}  // namespace

// A point is flat where the values turn or stay level. In 1, 3, 2, 2, 2, 5 the 3 is a peak and
// each 2 has an equal neighbour, while both ends slope. The end of an open law is flat only if its
// neighbour has the same value, as in 4, 4, 4. A closed law has no ends: the 1 at which 1, 3, 2, 1
// joins up lies between 2 and 3, so it is a lowest point and flat on both sides.
TEST(SplineLaws, RadiusLawsFollowTheirPointsWithoutSwinging) {
  TestModel model;
  const struct {
    Numbers params, values;
    int isClosed, middles;  // points that the mode for smooth fillets adds
    std::vector<int> flat;  // points without slope
  } cases[] = {
      {{0, 0.1, 0.3, 0.5, 0.8, 1}, {1, 3, 2, 2, 2, 5}, 0, 2, {1, 2, 3, 4}},
      {{0, 0.365, 0.412, 0.817, 1}, {3.6, 1.2, 4.5, 1.8, 1.8}, 0, 0, {1, 2, 3, 4}},  // one curve through them swings
      {{0, 0.5, 1}, {4, 4, 4}, 0, 0, {0, 1, 2}},
      {{0, 1}, {1, 2}, 0, 0, {}},
      {{0, 0.2, 0.6, 1}, {1, 2, 4, 4.5}, 0, 0, {}},
      {{0, 0.4, 0.7, 1}, {1, 3, 2, 1}, 1, 0, {0, 1, 3}},
  };
  for (const auto& c : cases)
    for (const int continuity : {0, 1}) {
      SCOPED_TRACE(testing::Message() << "from " << c.values[0] << " to " << c.values[1] << ", " << continuity);
      VekSplineLawOp op = MakeOp(model, c.params, c.values, c.isClosed, 1);
      op.SetContinuityMode(continuity);
      // A failed run leaves no law, and the next line dereferences it, so the test has to stop
      // here.
      ASSERT_EQ(op.Run(), 1);
      const VekSplineLaw& law = *op.GetSplineLaw();
      // The first case has 6 points: 6 constraints are expected with mode 0, and 6 + 2 = 8 with
      // mode 1.
      EXPECT_EQ(law.GetNumberOfConstraints(), static_cast<int>(c.params.size()) + (continuity ? c.middles : 0));
      EXPECT_EQ(law.IsPeriodic(), c.isClosed);
      ExpectNoSwing(law, c.params, c.values);
      for (size_t i = 0; i < c.params.size(); ++i) {
        const bool isFlat = std::count(c.flat.begin(), c.flat.end(), static_cast<int>(i)) > 0;
        EXPECT_NEAR(law.Eval(c.params[i]), c.values[i], 1e-12);
        // Comparing the two truth values checks both directions: flat points must have no slope,
        // and the others must have one.
        EXPECT_EQ(std::fabs(law.EvalFirstDeriv(c.params[i])) < 1e-12, isFlat) << i;
      }
    }
}

TEST(SplineLaws, ImposedDerivativesHold) {
  TestModel model;
  VekSplineLawOp op = MakeOp(model, {0, 1, 3}, {1, 5, 2}, 0, 0);
  op.SetTangent(0, 7, 1);
  op.SetSecondDerivative(1, -3, 1);
  // Point 4 is set before point 3, which leaves a gap until the next line fills it. All points
  // must be there by the time of the run.
  op.SetPoint(4, 6, 8);
  op.SetPoint(3, 4, 0);
  // The new point goes in at index 1 and moves the later ones up, together with what is imposed on
  // them: the places are now 0, 0.5, 1, 3, 4, 6, and the second derivative of -3 still belongs to
  // place 1.
  op.InsertData(1, 0.5, 2, 1.5, 1, 0, 0);
  ASSERT_EQ(op.Run(), 1);
  const VekSplineLaw* law = op.GetSplineLaw();
  EXPECT_EQ(law->GetNumberOfConstraints(), 6);
  EXPECT_DOUBLE_EQ(law->EvalFirstDeriv(0), 7);
  EXPECT_DOUBLE_EQ(law->EvalFirstDeriv(0.5), 1.5);
  EXPECT_DOUBLE_EQ(law->EvalSecondDeriv(1), -3);
  EXPECT_DOUBLE_EQ(law->Eval(6), 8);

  // Since the insertion, index 2 is the point at place 1. Moved to 0.2, it comes before its
  // predecessor at 0.5.
  op.SetPoint(2, 0.2, 4);  // no longer in order
  EXPECT_EQ(op.Run(), 0);
  EXPECT_EQ(op.GetSplineLaw(), nullptr);
  // The failed run has also removed the law of the run before, so the pointer taken above must not
  // be used any more.
  EXPECT_EQ(model.factory->GetNumberOfObjects(VekLaw::kType), 0);
  EXPECT_THROW(op.SetPoint(-1, 0, 0), VekError::ThrowSmartPtr);
}

TEST(SpineLaws, ShortBumpsCountOnLongSpines) {
  const TestModel model;
  constexpr int kBumps = 100;
  constexpr double kApart = 100;
  std::vector<double> places, sizes;
  // Each bump rises at 43, peaks at 45 and is over at 47, so it takes up 4 of a length of 9947.
  // The peaks grow from 5 to 5 + 99 = 104, and the largest is the last. Its neighbour has 103, so
  // a search that misses just this one fails.
  for (int i = 0; i < kBumps; ++i)
    for (const double at : {0., 43., 45., 47.})
      places.push_back(i * kApart + at), sizes.push_back(at == 45 ? 5 + i : 5);
  VekLaw* const law = model.factory->CreateSplineLaw(int(places.size()), places.data(), sizes.data());
  const double length = places.back();
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(), VekMathPoint(length, 0, 0));
  // The linear law takes 0 to 0 and the length to itself, so parameters of the line serve
  // unchanged as places in the size law.
  const VekSpineLaw size(line, law, model.factory->CreateLinearLaw(0, 0, length, length));
  EXPECT_NEAR(VekFindLargest(size, line->GetLimits()), 4 + kBumps, 1e-9);
}

TEST(SplineLaws, AreReplayed) {
  TestModel model;
  CheckReplay("VekSplineLawOp", [&](bool isFirst) {
    // The last radius depends on isFirst, so that the two kinds of call lead to different laws.
    VekSplineLawOp op = MakeOp(model, {0, 0.1, 0.3, 0.5, 0.8, 1}, {1, 3, 2, 2, 2, isFirst ? 5. : 6.}, 0, 1);
    op.SetContinuityMode(1);
    op.Run();
  });
}

// --- Radii that are given on edges

namespace {

// Entry i of each list belongs to the same given radius, so the lists must stay equally long.
// Usually just the first three are written out; the last two then fill up with zeros, which means
// that no slope is imposed. Their initializers read the size of radii, which therefore has to be
// declared before them.
struct GivenRadii {
  std::vector<int> edges;
  Numbers places, radii;
  std::vector<int> areSlopesImposed = std::vector<int>(radii.size());
  Numbers slopes = Numbers(radii.size());
};

// The lists go over as plain pointers with one count, that of the radii, so the other lists in
// given need as many entries. The orientations need one for each edge.
VekVariableFilletLawGeo MakeBuilder(const TestModel& model, VekListPtrVekEdge& edges, std::vector<int>& orientations,
                                    GivenRadii& given, int isClosed = 0) {
  return VekVariableFilletLawGeo(model.factory, model.newest, edges.Size(), edges, orientations.data(),
                                 static_cast<int>(given.radii.size()), given.edges.data(), given.places.data(),
                                 given.radii.data(), given.areSlopesImposed.data(), given.slopes.data(), isClosed);
}

}  // namespace

TEST(RadiusLaws, GoThroughTheRadiiGivenOnEdges) {
  TestModel model;
  // A chain of length 4 whose second edge runs against it.
  VekDomain* const wire = model.factory->CreateBody()->AddDomain(1);
  VekListPtrVekEdge edges;
  // The first line runs from 0 to 3, the second from 4 back to 3, which is why its orientation
  // below is -1.
  const double corners[3] = {0, 3, 4};
  for (int i = 0; i < 2; ++i) {
    VekCurve* const line =
        model.factory->CreateLine(VekMathPoint(corners[i == 0 ? 0 : 2], 0, 0), VekMathPoint(corners[1], 0, 0));
    edges.Append(wire->AddEdge(line, line->GetStartLimit(), line->GetEndLimit(), 1));
  }
  std::vector<int> orientations{1, -1};
  // The last one repeats the place of the second one.
  GivenRadii given{{1, 0, 0, 1, 0}, {0.25, 1. / 3, 0, 0, 1. / 3}, {2, 1.5, 1, 3, 9}};
  // Places count along each edge's own direction, and the law's along the whole chain. A third of
  // the first edge is 1 of 4, or 0.25. A quarter of the second, which runs backwards, is 3.75 of
  // 4, or 0.9375. The radii come unsorted, and of two at the same place the first holds: 1.5, not
  // 9.
  for (const int isClosed : {0, 1}) {
    VekVariableFilletLawGeo builder = MakeBuilder(model, edges, orientations, given, isClosed);
    builder.Run();
    const VekSplineLaw& law = *builder.GetRadiusLaw();
    EXPECT_NEAR(law.Eval(0), 1, 1e-9);
    EXPECT_NEAR(law.Eval(0.25), 1.5, 1e-9);
    EXPECT_NEAR(law.Eval(0.9375), 2, 1e-9);
    EXPECT_NEAR(law.Eval(1), isClosed ? 1 : 3, 1e-9);
    EXPECT_EQ(law.IsPeriodic(), isClosed);
    // These come from the radii as given, not from the ends of the law: the last is 3 for the
    // closed chain too, although its law is back at 1 there.
    double minimum, first, last;
    builder.GetRadiiExtrema(minimum, first, last);
    EXPECT_EQ(std::vector({minimum, first, last}), std::vector({1., 1., 3.}));
    EXPECT_EQ(builder.GetLawIndex(nullptr, nullptr), -1);
    if (!isClosed) given.places[3] = 0.01;  // a closed chain has one place for its end and its start
  }
  // Where none is given any more the law goes on to the ends of the chain, or round a closed one to its first radius.
  for (const int isClosed : {0, 1}) {
    // Along the chain these places are 0.15, 0.6 and 0.875, so both ends of it lie outside them.
    GivenRadii inside{{0, 0, 1}, {0.2, 0.8, 0.5}, {1, 2, 1.5}};
    VekVariableFilletLawGeo inner = MakeBuilder(model, edges, orientations, inside, isClosed);
    inner.Run();
    for (double place = 0; place <= 1; place += 0.05) {
      const double radius = inner.GetRadiusLaw()->Eval(place);
      EXPECT_TRUE(radius >= 1 - 1e-9 && radius <= 2 + 1e-9) << place;
    }
    // The open chain keeps the first radius, 1, back to its start. On the closed one the start
    // lies between 1.5 at 0.875 and 1 at 1.15, so the radius there is still above 1.
    EXPECT_EQ(inner.GetRadiusLaw()->Eval(0) == 1, !isClosed);
  }

  GivenRadii one{{0}, {0.5}, {7}};
  VekVariableFilletLawGeo builder = MakeBuilder(model, edges, orientations, one);
  builder.Run();
  EXPECT_DOUBLE_EQ(builder.GetRadiusLaw()->Eval(0.3), 7);
}

namespace {

// A room with a rounded edge between floor and wall, which ends at the front. The front's edges are the chain of a new
// fillet: along the floor, the end of the old fillet, and up the wall.
struct RoundedRoom : BlendModel {
  RoundedRoom() {
    VekConstantFilletTool tool(1);
    const BlendPiece blend = Blend({floor, 1}, {wall, 1}, tool)[0];
    rounding = blend.surface;
    const auto isInFront = [&](VekGeometry* border) {
      const auto* const curve = static_cast<VekPCurve*>(border);
      return curve->EvalPoint(curve->GetStartLimit()).GetY() < 1;
    };
    // The last two borders are the ends of the rounding, one at the front, where y is 0, and one
    // far behind. Which comes first is not relied on.
    VekPCurve* const end = static_cast<VekPCurve*>(blend.borders[isInFront(blend.borders[2]) ? 2 : 3]);
    // On the front u is z and v is x. The arc has radius 1 about (1, 1) and leads from the floor
    // at x = 1 to the wall at z = 1. Halfway, at 45 degrees, both coordinates are 1 - h, about
    // 0.293.
    VekPCurve* const arc = factory->CreatePCircle(front->CreateParam(0, 1), front->CreateParam(1 - h, 1 - h),
                                                  front->CreateParam(1, 0), front);
    VekPCurve* const alongFloor = factory->CreatePLine(front->CreateParam(0, 10), front->CreateParam(0, 1), front);
    VekPCurve* const upTheWall = factory->CreatePLine(front->CreateParam(1, 0), front->CreateParam(10, 0), front);
    // On the floor u is x, on the wall v is z.
    VekPCurve* const onFloor = factory->CreatePLine(floor->CreateParam(10, 0), floor->CreateParam(1, 0), floor);
    VekPCurve* const onWall = factory->CreatePLine(wall->CreateParam(0, 1), wall->CreateParam(0, 10), wall);
    VekDomain* const shell = body->AddDomain(2);
    const auto addFace = [&](VekSurface* surface, int outside) {
      return shell->AddFace(surface, surface->GetLimits(), static_cast<short>(outside));
    };
    VekFace *const floorFace = addFace(floor, 1), *const wallFace = addFace(wall, 1),
                   *const frontFace = addFace(front, 1), *const roundFace = addFace(rounding, blend.orientation);
    VekCurve *const floorEdge = Join(alongFloor, onFloor), *const arcEdge = Join(arc, end),
                    *const wallEdge = Join(upTheWall, onWall),
                    *const roundFloor =
                        Join(static_cast<VekPCurve*>(blend.borders[0]), blend.piece->GetGuide(0)->GetPCurve(floor)),
                    *const roundWall =
                        Join(static_cast<VekPCurve*>(blend.borders[1]), blend.piece->GetGuide(1)->GetPCurve(wall));
    // One point well inside each face, from which Add tells on which side of an edge the face
    // lies.
    const VekMathPoint middle(1 - h, 5, 1 - h), high(0, 5, 5), low(5, 5, 0), inFront(5, 0, 5);
    // Around the rounding, seen from inside the room: the front, the floor, the wall.
    VekDomain* const loop = roundFace->AddLoop(1);
    // The chain must be appended in this order, floor, arc, wall: the orientations and the tests
    // count on the indices 0, 1 and 2.
    chain.Append(Add(frontFace->AddLoop(1), floorEdge, front, 1, inFront));
    Add(loop, arcEdge, rounding, blend.orientation, middle);
    Add(loop, roundFloor, rounding, blend.orientation, middle);
    Add(loop, roundWall, rounding, blend.orientation, middle);
    chain.Append(Add(frontFace->GetLoop(1), arcEdge, front, 1, inFront));
    chain.Append(Add(frontFace->GetLoop(1), wallEdge, front, 1, inFront));
    VekDomain *const aroundFloor = floorFace->AddLoop(1), *const aroundWall = wallFace->AddLoop(1);
    Add(aroundFloor, floorEdge, floor, 1, low), Add(aroundFloor, roundFloor, floor, 1, low);
    Add(aroundWall, wallEdge, wall, 1, high), Add(aroundWall, roundWall, wall, 1, high);
    // The chain leads from the floor up the wall.
    for (const VekEdge* edge : chain) {
      // Along the chain x falls and z rises, so z - x grows on each edge. If the floor edge runs
      // from x = 10 to x = 1, the difference is 9 and it gets 1; the other way round it gets -1.
      VekCrvParam start, stop;
      edge->GetParams(start, stop);
      const VekMathVector way = edge->GetCurve()->EvalPoint(stop) - edge->GetCurve()->EvalPoint(start);
      orientations.push_back(way.GetZ() - way.GetX() > 0 ? 1 : -1);
    }
  }

  VekCurve* Join(VekPCurve* a, VekPCurve* b) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateIntCurve(a, b);
  }
  // A loop has its face, in which `inside` lies, on the left, seen from outside.
  static VekEdge* Add(VekDomain* loop, VekCurve* curve, const VekSurface* surface, int outside,
                      const VekMathPoint& inside) {
    VekCrvParam middle;
    middle.SetParam(0.5, curve->GetLimits());
    const VekMathPoint at = curve->EvalPoint(middle);
    VekSurParam onSurface;
    VekMathVector normal;
    EXPECT_NE(surface->InvertPoint(at, onSurface), 0);
    surface->EvalNormal(onSurface, normal);
    // Normal times tangent points to the left of the curve, and only the sign counts. On the
    // floor, with the normal up and a curve towards falling x, left is towards negative y. The
    // face lies at positive y, so the edge has to run against the curve and gets -1.
    const double left = outside * ((normal ^ curve->EvalFirstDeriv(middle)) * (inside - at));
    return loop->AddEdge(curve, curve->GetStartLimit(), curve->GetEndLimit(), left > 0 ? 1 : -1);
  }

  static constexpr double h = 0.70710678118654752440;
  VekSurface* const floor = Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, 0, 10, 10);
  VekSurface* const wall = Plane(VekMathPoint(0, 0, 0), VekMathPoint(0, 1, 0), VekMathPoint(0, 0, 1), 0, 0, 10, 10);
  // Taking z before x makes the normal point along y into the room, as those of floor and wall do.
  VekSurface* const front = Plane(VekMathPoint(0, 0, 0), VekMathPoint(0, 0, 1), VekMathPoint(1, 0, 0), 0, 0, 10, 10);
  VekSurface* rounding;
  VekBody* const body = factory->CreateBody();
  VekListPtrVekEdge chain;
  std::vector<int> orientations;
};

}  // namespace

// The contact passes the ends of the old fillet where a section of the spine meets them: at x = 1 on the floor, and at
// z = 1 on the wall.
TEST(RadiusLaws, EdgesAgainstTheSpineGetTheirOwn) {
  // More radii may be given at the ends of the twisted edge, and so near to it that the contact never gets there.
  const struct {
    bool isTwisted;
    std::vector<double> before, behind;  // places on the neighbours, from the corner that they share with it
  } cases[] = {{true, {}, {}}, {false, {}, {}}, {true, {0}, {0}}, {true, {0, 0.01}, {0.01}}};
  for (const auto& [isTwisted, before, behind] : cases) {
    SCOPED_TRACE(testing::Message() << isTwisted << " " << before.size());
    RoundedRoom room;
    // x = 1 at 9 of 20 parts of the spine, z = 1 at 6 of them, or at 13.
    const double z = isTwisted ? -5 : -12;
    VekCurve* const spine = room.factory->CreateLine(VekMathPoint(10, 0, z), VekMathPoint(-10, 0, z + 20));
    double low, high;
    const VekCrvLimits limits = spine->GetLimits();
    low = limits.GetLow().GetParam(), high = limits.GetHigh().GetParam();
    VekLaw* const places = room.factory->CreateLinearLaw(low, 0, high, 1);
    // The radii at the two far ends of the chain. An edge that runs along the chain has its outer
    // end at 0 if it is the first and at 1 if it is the last.
    GivenRadii given{{0, 2}, {room.orientations[0] > 0 ? 0. : 1., room.orientations[2] > 0 ? 1. : 0.}, {0.3, 0.6}};
    const auto give = [&](int edge, double place, double radius) {
      // The shared corner is where edge 2 begins and edge 0 ends, seen along the chain; an edge
      // that runs against the chain swaps this. On an edge 0 with orientation 1, a place of 0.01
      // from the corner becomes 0.99.
      const bool isAtStart = (room.orientations[static_cast<size_t>(edge)] > 0) == (edge == 2);
      given.edges.push_back(edge), given.places.push_back(isAtStart ? place : 1 - place);
      given.radii.push_back(radius), given.areSlopesImposed.push_back(0), given.slopes.push_back(0);
    };
    for (const double place : before) give(0, place, 0.4 - place);
    for (const double place : behind) give(2, place, 0.5 + place);
    VekVariableFilletLawGeo builder = MakeBuilder(room, room.chain, room.orientations, given);
    builder.Run();
    const VekLaw& single = *builder.GetRadiusLaw();
    const int laws = room.factory->GetNumberOfObjects(VekLaw::kType);
    builder.SetCleanCurve(spine, places, room.body);
    builder.Run();
    int count;
    VekLaw** const multiple = builder.GetMultiRadiusLaw(count);
    ASSERT_EQ(count, isTwisted ? 3 : 0);
    // The second run may add the laws for the single edges, 3 or none, and nothing else.
    EXPECT_EQ(room.factory->GetNumberOfObjects(VekLaw::kType), laws + count);
    // Surfaces may be named in either order. Without a twist one law serves the whole chain, so
    // the index is 0 throughout; wall and floor share no edge of the chain and give -1.
    EXPECT_EQ(builder.GetLawIndex(room.floor, room.front), 0);
    EXPECT_EQ(builder.GetLawIndex(room.front, room.rounding), isTwisted ? 1 : 0);
    EXPECT_EQ(builder.GetLawIndex(room.wall, room.front), isTwisted ? 2 : 0);
    EXPECT_EQ(builder.GetLawIndex(room.wall, room.floor), -1);
    if (!isTwisted) continue;
    // The chain is 9 along the floor, a quarter circle of radius 1, and 9 up the wall. The single
    // law gives the radii at both ends of the arc. Between 0.3 and 0.45 of the spine all three
    // edges are passed at once, each with its own radius, which no single law could say. The
    // middle law has its radii reversed, since its edge runs backwards.
    const double length = 18 + VekPI / 2, start = single.Eval(9 / length), end = single.Eval((9 + VekPI / 2) / length);
    const struct {
      double t0, r0, t1, r1;
    } expected[] = {{0, 0.3, 0.45, start}, {0.3, end, 0.45, start}, {0.3, end, 1, 0.6}};
    for (int i = 0; i < 3; ++i) {
      ASSERT_NE(multiple[i], nullptr) << i;
      multiple[i]->GetLimits(low, high);
      EXPECT_NEAR(low, expected[i].t0, 1e-6);
      EXPECT_NEAR(high, expected[i].t1, 1e-6);
      EXPECT_NEAR(multiple[i]->Eval(low), expected[i].r0, 1e-6);
      EXPECT_NEAR(multiple[i]->Eval(high), expected[i].r1, 1e-6);
    }
  }
}
