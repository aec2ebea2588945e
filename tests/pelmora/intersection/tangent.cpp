// Surfaces that touch along guides: blends against the faces that they stand on, and contacts that turn into crossings.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "Notched.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCrvParam.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGuidePair.h"
#include "VekIPGMConnectTool.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSetOfCrvParams.h"
#include "VekSetOfSurParams.h"
#include "VekSurSurResultCurveDeformation.h"
#include "VekTorus.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekIntersectionSurSurTg.h"
#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"
#include "pelmora/intersection/VekSurSurTgResultCurve.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

using Op = VekIntersectionSurSurTg;

// The length comes from a mass-properties operator, which lives just for this call. The tests use
// it as their main measure, since a curve that stops early, doubles back or runs on past its end
// shows up as a wrong length.
double Length(const VekCurve* curve) {
  const std::unique_ptr<VekMassProperties1D> mass(CreateMassProperties1DVORNE(curve));
  return mass->GetLength();
}

// The input of one intersection, held together so that index i means the same side throughout:
// guides[i] runs on surfaces[i]. An orientation of -1 says that the second guide runs against the
// first one, and SetEndInits relies on it to pair the right ends.
struct Contact {
  VekSurface* surfaces[2];
  const VekPCurve* guides[2];
  short orientation = 1;
};

// Lengths in the model are multiplied by the scale s, so a test that passes a scale must divide
// its results by s before it compares them with fixed tolerances.
struct Model : TestModel {
  using TestModel::TestModel;
  const VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

  // The limits are read from the surfaces and guides at the moment of the call, so they must be
  // set before it. A test that needs other limits than the current ones has to call the factory
  // function itself, as ACrossingEndsAtTheLimitsGiven does.
  std::unique_ptr<Op> Create(const Contact& c) const {
    return std::unique_ptr<Op>(VekCreateIntersectionSurSurTg(
        factory, newest, c.surfaces[0], c.surfaces[1], c.guides[0], c.guides[1], c.surfaces[0]->GetLimits(),
        c.surfaces[1]->GetLimits(), c.guides[0]->GetLimits(), c.guides[1]->GetLimits(), c.orientation));
  }
  // A new plane z = 0 on each call, bounded 150 s to each side. Two calls therefore give two
  // distinct surfaces that coincide, which GuidesHoldWhereTheSurfacesAreOne needs. Its parameters
  // are the x and y of the model, and many inits and guides below are written down directly on
  // that ground.
  VekSurface* Floor() const {
    VekPlane* const plane = factory->CreatePlane(VekMathPlane());
    plane->SetLimits(VekSurLimits(-150 * s, -150 * s, 150 * s, 150 * s, plane->GetParamReference()));
    return plane;
  }
};

// The same curve, but beside it by up to an error.
VekPCurve* Disturb(VekGeoFactory* factory, const VekPCurve* guide, double error) {
  VekMathSetOfPointsND places(2);
  constexpr int kPoints = 41;
  for (int i = 0; i < kPoints; ++i) {
    VekCrvParam at;
    VekSurParam on;
    VekMathVector u, v;
    double uv[2];
    // Evenly spaced fractions of the guide from 0 to 1, both ends included, so the new curve
    // covers the same stretch as the old one.
    at.SetParam(i / (kPoints - 1.), guide->GetLimits());
    guide->GetSurParam(at, on);
    guide->GetSurface()->EvalFirstDeriv(on, u, v);
    on.GetParams(uv[0], uv[1]);
    // Dividing by the length of the derivative turns a distance in the model into a step of the
    // parameter, so the offset has the same size whatever the surface's parametrization. It needs
    // derivatives that don't vanish, which rules out poles. At i = 0 the sine is 0 and the cosine
    // 1, so even the first point is moved, by the full error along v.
    uv[0] += error * std::sin(0.3 * i) / u.Norm(), uv[1] += error * std::cos(0.4 * i) / v.Norm();
    places.AddPoint(uv);
  }
  // The result is a new spline on the same surface. The guide passed in stays as it was, so a
  // caller can still use it as a reference.
  return factory->CreatePSpline(places, 0, 1, guide->GetSurface());
}

// The place of a guide at one of its ends, in the sense of the first guide.
void SetEndInits(Op& op, const Contact& c) {
  for (const short end : {short{0}, short{1}}) {
    VekSurParam on[2];
    for (int i = 0; i < 2; ++i) {
      // For the second guide an orientation of -1 swaps the ends. With end = 0 and i = 1 the terms
      // are false and true, so isHigh is true and the place is read at the end limit, which is
      // where the first guide starts. The first guide is never swapped.
      const bool isHigh = (end != 0) != (i == 1 && c.orientation < 0);
      c.guides[i]->GetSurParam(isHigh ? c.guides[i]->GetEndLimit() : c.guides[i]->GetStartLimit(), on[i]);
    }
    // The init gets the number of the end, 0 or 1, with one place on each surface. This must come
    // after Create and before Run.
    op.SetInit(end, on[0], on[1]);
  }
}

}  // namespace

// A constant-radius blend is built between the floor and a second face, and its surface is then
// intersected again with each of the two faces. The track of the blend on the face and the
// matching border of the blend surface serve as guides, so the right answer is known beforehand:
// the contact must have the length of the track.
TEST(TangentIntersection, ABlendTouchesItsFacesAlongItsBorders) {
  // The same model in three sizes. Radius, limits and the error of the guides all grow with the
  // scale, and lengths and gaps are divided by it before they are checked.
  for (const double scale : {1., 1e-3, 1e3}) {
    const Model m(scale);
    const double s = scale;
    VekSurface* const floor = m.Floor();
    const auto makeSlope = [&](double rise, double wave, double frequency) {
      return MakeSplineSurface(
          m.factory,
          [=](double u, double v) {
            // u and v run from 0 to 1, so u = v = 0.5 gives x = 50 and y = 0. The slope is
            // computed in unscaled numbers and multiplied by s at the end, which keeps its shape
            // the same at each scale.
            const double x = 100 * u, y = 120 * v - 60;
            return VekMathPoint(x * s, y * s,
                                (rise * y + wave * std::sin(frequency * x + 0.02 * y) + 0.004 * y * y) * s);
          },
          100 * s, 120 * s);
    };
    // A tilted plane, an upright cylinder and two wavy splines. The first two give lines and
    // circles as contacts, which the check on the number of arcs at the end depends on.
    VekSurface* const faces[] = {
        m.factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 0), m.x, VekMathVector(0, 0.5, 1))),
        m.factory->CreateCylinder(VekMathAxis(VekMathPoint(50 * s, 0, 0), m.x, m.y, m.z), 20 * s, -30 * s, 30 * s, 0,
                                  Vek2PI),
        makeSlope(0.6, 8, 0.05), makeSlope(1.11, 2.64, 0.0274)};
    faces[0]->SetLimits(VekSurLimits(-150 * s, -50 * s, 150 * s, 50 * s, faces[0]->GetParamReference()));
    for (VekSurface* const face : faces) {
      SCOPED_TRACE(std::string(face->IsA()) + " at scale " + std::to_string(scale));
      const bool isLoose = face == faces[3];  // inexact guides draw the contact out of the blend there
      VekConstantFilletTool tool(m.newest, (isLoose ? 5.316 : 6) * s);
      // The blend is handed the tool through an interface that has to be asked for. The pointer is
      // given back by Release once the blend exists, while the tool itself lives on the stack
      // until the end of this round.
      auto* const itf = static_cast<VekIPGMConnectTool*>(
          VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
      const std::unique_ptr<VekConnect> blend(
          CreateConnect(m.factory, m.newest, floor, 1, face, 1, itf, VekSkillRunNow));
      itf->Release();
      // Beginning and Next must come before GetPiece, as they move the blend to its first piece.
      // No other piece is looked at.
      blend->Beginning();
      ASSERT_TRUE(blend->Next());
      VekConnectPieceCx2* const piece = blend->GetPiece();
      VekCrvParam start, end;
      int side, orientation;
      piece->GetSupportCurveLimits(start, end, side, 0);
      VekSurface* surface = nullptr;
      VekGeometry* borders[4] = {};
      // Besides the surface this fills in its borders. The test uses borders[0] on the floor and
      // borders[1] on the face, in the order in which CreateConnect got the two.
      piece->CreateSurface(surface, orientation, start, end, 0, 15, borders);
      ASSERT_TRUE(surface);
      // Guides that miss the contact a little give the same curve.
      for (const int test : {0, 1, 2, 3}) {
        // Four runs from one number: tests 0 and 1 take the floor and the face with the exact
        // guide, tests 2 and 3 take them again with a guide that is 0.01 s off.
        const int i = test % 2;
        const double error = test < 2 ? 0 : 0.01 * s;
        const auto* guide = static_cast<const VekPCurve*>(piece->GetGuide(i));
        // Measured before the guide is disturbed, since the disturbed one wriggles and would be no
        // reference for the length.
        const double length = Length(guide) / s;
        if (error > 0) guide = Disturb(m.factory, guide, error);
        const auto* const border = static_cast<const VekPCurve*>(borders[i]);
        Contact contact{{i ? face : floor, surface}, {guide, border}};
        VekCrvParam at[3];  // not the ends, which are one place when it is closed
        at[0].SetParam(0.2, guide->GetLimits());
        at[1].SetParam(0.2, border->GetLimits()), at[2].SetParam(0.8, border->GetLimits());
        const VekMathPoint early = guide->EvalPoint(at[0]);
        // The place at 0.2 of the guide is compared with the border at 0.2 and at 0.8. If 0.8 is
        // nearer, the border runs the other way and the orientation becomes -1. The init at each
        // end would otherwise pair places from opposite ends.
        if (early.DistanceTo(border->EvalPoint(at[1])) > early.DistanceTo(border->EvalPoint(at[2])))
          contact.orientation = -1;
        const auto op = m.Create(contact);
        // An inexact guide needs a wider input tolerance than its error, here three times as much.
        // The quality asked of the result is the factory's resolution all the same: a rough guide
        // is no excuse for a rough curve.
        if (error > 0) op->SetInputTol(3 * error), op->SetQualityTol(m.factory->GetResolution());
        SetEndInits(*op, contact);
        op->Run();
        ASSERT_TRUE(op->HasPossibleSolution());
        ASSERT_TRUE(op->NextEdge());
        VekPointOnEdgeCurve* ends[2];
        const VekEdgeCurve* const edge = op->GetEdgeCurve(ends[0], ends[1]);
        ASSERT_TRUE(edge);
        double worst = 0, gap = 0;
        for (int k = 0; k <= 333; ++k) {
          VekCrvParam at;
          at.SetParam(k / 333., edge->GetLimits());
          VekMathVector normals[2];
          VekMathPoint points[2];
          for (int j = 0; j < 2; ++j) {
            VekPCurve* const p = edge->GetCurveOn(contact.surfaces[j]);
            VekCrvParam there;
            // A parameter of the edge is no parameter of the curves on the surfaces, so it has to
            // be carried over to each of them. Only then do both places belong to the same point
            // of the edge.
            edge->GetEquivalentParam(at, edge, p, there);
            VekSurParam place;
            p->GetSurParam(there, place);
            contact.surfaces[j]->EvalNormal(place, normals[j]);
            points[j] = contact.surfaces[j]->EvalPoint(place);
          }
          // For unit normals the length of their cross product is the sine of the angle between
          // them. It is 0 for opposite normals too, so it doesn't matter to which side each
          // surface is oriented.
          worst = std::max(worst, (normals[0] ^ normals[1]).Norm());
          gap = std::max(gap, points[0].DistanceTo(points[1]) / s);
        }
        EXPECT_LE(gap, isLoose ? 1e-4 : 3e-5);
        EXPECT_LE(worst, isLoose && error > 0 ? 1e-3 : 1e-5);
        EXPECT_NEAR(Length(edge) / s, length, error > 0 ? 0.03 : 1e-4);
        // Only a NURBS face may give more than one arc. On the plane and on the cylinder the
        // contact has to be recognized as a single simple curve.
        EXPECT_TRUE(face->IsATypeOf(VekNurbsSurface::kType) || edge->GetNumberOfArcs() == 1);  // lines and circles
      }
    }
  }
}

namespace {

// z = y^2 / 40 + bend(x) y, with a bend of the angle that starts smoothly: the floor is touched along the x axis up to
// x = 0, and crossed from there on.
struct Parting : Model {
  using Model::Model;
  // Members are built in this order, and Guide compares its surface with floor to tell the two
  // apart, so any surface other than this one is treated as the sheet.
  VekSurface* const floor = Floor();
  VekSurface* const sheet = MakeSplineSurface(
      factory,
      [this](double u, double v) {
        // At x = 10 the bend is 0.01, so the sheet meets the floor at y = 0 and again at y = -0.4,
        // where y * y / 40 equals 0.4 * 0.01. At x = 30 the bend has grown to 0.27. The cube makes
        // value, slope and curvature all start from 0 at x = 0, so the crossing opens very slowly.
        const double x = 80 * u - 40, y = 60 * v - 30, bend = x > 0 ? 1e-5 * x * x * x : 0;
        return VekMathPoint(x * s, y * s, (y * y / 40 + bend * y) * s);
      },
      80 * s, 60 * s, 5, 4);
  // A curve through places (x, y) of the plan, which may miss the contact.
  VekPCurve* Guide(VekSurface* surface, const std::function<double(double)>& y, double from, double to) const {
    // The guide is a spline through 21 places, spread evenly over x. It runs backward if from is
    // greater than to, which is how a test makes guides of opposite senses.
    VekMathSetOfPointsND places(2);
    constexpr int kPoints = 21;
    for (int i = 0; i < kPoints; ++i) {
      const double x = std::lerp(from, to, i / (kPoints - 1.));
      // On the floor the parameters are x and y themselves. On the sheet they start at a corner,
      // so x = -30 and y = 0 become 10 and 30. The inits of later tests use the same shift by 40
      // and 30.
      const double uv[2] = {(surface == floor ? x : x + 40) * s, (surface == floor ? y(x) : y(x) + 30) * s};
      places.AddPoint(uv);
    }
    return factory->CreatePSpline(places, 0, 1, surface);
  }
};

}  // namespace

namespace {

// What the tests compare of a result curve. The inits are numbers in the order in which the curve
// meets them, with -1 for an end that is no init, such as one on the border of a surface.
struct Edge {
  double from, to;  // x of its ends
  std::vector<int> inits;
  Op::VekSurSurTgResultCurveType kind;
};

// Steps through the results of an operator that has been run, which uses up NextEdge. Ends are
// reduced to their x, which is enough here because the curves compared through it keep to known
// places along the x axis or a known circle.
std::vector<Edge> ReadEdges(Op& op) {
  std::vector<Edge> edges;
  while (op.NextEdge()) {
    VekSurSurTgResultCurve* const curve = op.GetResultCurve(false);
    const VekEdgeCurve* const edge = curve->GetEdgeCurve(1);
    Edge& read = edges.emplace_back(Edge{edge->EvalPoint(edge->GetStartLimit())[0],
                                         edge->EvalPoint(edge->GetEndLimit())[0],
                                         {},
                                         curve->GetResultKind()});
    VekMathSetOfLongs numbers;
    curve->GetInitNumbers(numbers);
    for (int i = 0; i < numbers.GetNumberOfElements(); ++i) read.inits.push_back(numbers.GetElement(i));
  }
  return edges;
}

}  // namespace

// A pipe on a slanting floor: there, coordinates are rounded to 6e-11.
TEST(TangentIntersection, ContactsFarFromTheOriginAreFound) {
  const Model m;
  // x and y are of unit length and at right angles (0.36 + 0.2304 + 0.4096 = 1), so their cross
  // product completes a frame in which no direction follows a model axis. Coordinates near 3e5
  // then lose digits in all three components.
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48}, z = x ^ y;
  const VekMathPoint origin(3e5, -3e5, 2.6e5);
  // With the gap of 5e-4 the pipe hangs just above the floor and doesn't really touch it. A
  // contact is still expected, with the same length.
  for (const double gap : {0., 5e-4}) {
    VekPlane* const floor = m.factory->CreatePlane(VekMathPlane(origin, x, y));
    floor->SetLimits(VekSurLimits(-50, -50, 50, 50, floor->GetParamReference()));
    // The last direction given to the axis is y, so the pipe lies along y. Its axis is 5 + gap
    // above the floor and its radius is 5, which leaves just the gap.
    VekCylinder* const pipe =
        m.factory->CreateCylinder(VekMathAxis(origin + z * (5 + gap), z, x, y), 5, -40, 40, 0, Vek2PI);
    Contact contact{{floor, pipe}, {}};
    for (int i = 0; i < 2; ++i) {
      VekSurParam ends[2];
      for (const int end : {0, 1})
        ASSERT_TRUE(contact.surfaces[i]->InvertPoint(origin + y * (end ? 20 : -20) + z * (i * gap),
                                                     contact.surfaces[i]->GetLimits(), ends[end]));
      contact.guides[i] = m.factory->CreatePLine(ends[0], ends[1], contact.surfaces[i]);
    }
    const auto op = m.Create(contact);
    SetEndInits(*op, contact);
    op->Run();
    VekPointOnEdgeCurve *start, *end;
    VekEdgeCurve* const edge = op->GetEdgeCurve(start, end);
    ASSERT_NE(edge, nullptr) << gap;
    EXPECT_NEAR(Length(edge), 40, 1e-6);
  }
}

// Guides that miss the contact by an error, in opposite senses. On the contact the curve does not follow them at all,
// nor on the crossing; where the one turns into the other, both are flat, and the curve stays between them.
TEST(TangentIntersection, AContactThatTurnsIntoACrossingIsOneCurve) {
  for (const double error : {0., 1e-3, 1e-2})
    for (const short orientation : {short{1}, short{-1}}) {
      SCOPED_TRACE(std::to_string(error) + " " + std::to_string(orientation));
      const Parting m;
      // With orientation -1 this is -30, and the guide on the sheet then runs from 30 down to -30
      // while the one on the floor still runs upward.
      const double end = 30. * orientation;
      const Contact contact{{m.floor, m.sheet},
                            {m.Guide(
                                 m.floor, [&](double x) { return error * std::sin(0.2 * x); }, -30, 30),
                             m.Guide(
                                 m.sheet, [&](double x) { return -error * std::cos(0.17 * x); }, -end, end)},
                            orientation};
      const auto op = m.Create(contact);
      // Three times the error, but not less than 1e-3: exact guides get 1e-3, and guides that are
      // 0.01 off get 0.03.
      op->SetInputTol(std::max(1e-3, 3 * error));
      SetEndInits(*op, contact);
      // Asked before Run, as it depends on the inits alone. The start at x = -30 is a contact and
      // gives 0, the end at x = 30 is a crossing and gives 1.
      EXPECT_EQ(op->SmoothSharpStatus(0), 0);
      EXPECT_EQ(op->SmoothSharpStatus(1), 1);
      op->Run();
      ASSERT_EQ(ReadEdges(*op).size(), 1u);
      VekPointOnEdgeCurve* ends[2];
      const VekEdgeCurve* const edge = op->GetEdgeCurve(ends[0], ends[1]);
      ASSERT_TRUE(edge);
      EXPECT_LE(edge->GetMaxGap(), 1e-5);
      EXPECT_NEAR(Length(edge), 60, 1e-5);
      // The curve starts at x = -30, so -31 lets the first comparison pass. After that x must grow
      // with each sample, which shows that the curve neither turns back nor stands still.
      double last = -31, across = 0, between = 0;
      for (int k = 0; k <= 999; ++k) {
        VekCrvParam at;
        at.SetParam(k / 999., edge->GetLimits());
        const VekMathPoint p = edge->EvalPoint(at);
        EXPECT_GT(p[0], last);
        last = p[0];
        // The reference picks the maximum that this sample belongs to. Between 0 and 9 the bend is
        // at most about 0.0073, too little to pin the curve down, so that stretch gets a limit of
        // its own. It is half the error, 0.005 for guides that are 0.01 off, where elsewhere 1e-5
        // holds.
        double& worst = p[0] > 0 && p[0] < 9 ? between : across;
        worst = std::max(worst, std::fabs(p[1]));
      }
      EXPECT_LE(across, 1e-5);
      EXPECT_LE(between, std::max(0.5 * error, 1e-5));
    }
}

// Which curves come out, by what lies on the guides and beyond them. The sheet ends at 40.
TEST(TangentIntersection, CurvesRunFromInitToInit) {
  // An init as a row of the table gives it. The position is 0 or 1 for an end of the wanted curve
  // and -1 for other places. An x above 100 is a mark and no place: it asks for an init whose two
  // points lie apart.
  struct Given {
    double x;
    short position, kind;
  };
  constexpr auto kMain = Op::MainEdge, kBefore = Op::MainEdgeOutStart;
  // An init is known by its place in its list. In the first row the numbers 0, 1 and 2 stand at
  // -30, -5 and -20, so a curve from -30 to -5 meets them as 0, 2, 1. An empty list of expected
  // curves means that the operator must find no solution at all.
  const struct {
    const char* name;
    double from, to;  // of the guides
    std::vector<Given> inits;
    std::vector<Edge> expected;
    // The rows show the three modes with the same crossing: 0 lets a curve without an end init run
    // on to the border at 40, 2 stops it at the end of the guides, and 1 keeps it between inits,
    // so that one init alone gives nothing.
    short relimit = 0;
  } cases[] = {
      {"contact", -30, -5, {{-30, 0, -1}, {-5, 1, 1}, {-20, -1, 3}}, {{-30, -5, {0, 2, 1}, kMain}}},
      {"contact without an end", -30, -5, {{-30, 0, -1}}, {}},
      {"contact with two ends on one side", -30, -5, {{-30, 0, -1}, {-5, 1, 1}, {-6, 1, 1}}, {}},
      {"an init that is two places", -30, -5, {{-30, 0, -1}, {-5, 1, 1}, {1e3, -1, 3}}, {}},
      {"crossing to the border", 20, 30, {{20, 0, -1}}, {{20, 40, {0, -1}, kMain}}},
      {"crossing from the border", -30, 30, {{-30, 0, -1}}, {{-30, 40, {0, -1}, kMain}}},
      {"crossing without an end", -30, 30, {{-30, 0, -1}}, {{-30, 30, {0, -1}, kMain}}, 2},
      {"only between inits", 20, 30, {{20, 0, -1}, {25, -1, 3}}, {{20, 25, {0, 1}, kMain}}, 1},
      {"an inner init at the end", 20, 30, {{20, 0, -1}, {30, -1, 3}}, {{20, 30, {0, 1}, kMain}}, 1},
      {"one init alone", 20, 30, {{20, 0, -1}}, {}, 1},
      {"from inner places", -30, 30, {{-25, 0, -1}, {22, 1, 1}}, {{-25, 22, {0, 1}, kMain}}},
      {"contact and what lies beyond",
       -20,
       -5,
       {{-20, 0, -1}, {-5, 1, 1}, {-35, -1, -2}, {-30, -1, -2}},
       {{-35, -20, {2, 3, 0}, kBefore}, {-20, -5, {0, 1}, kMain}}},
      {"both kinds and what lies beyond",
       -20,
       20,
       {{-20, 0, -1}, {20, 1, 1}, {-35, -1, -2}, {35, -1, 2}},
       {{-35, 35, {2, 0, 1, 3}, kMain}}},
      {"a singular point",
       -30,
       30,
       {{-30, 0, -1}, {30, 1, 1}, {10, -1, 0}},
       {{-30, 10, {0, 2}, kMain}, {10, 30, {2, 1}, kMain}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Parting m;
    const auto zero = [](double) { return 0.; };
    const Contact contact{{m.floor, m.sheet},
                          {m.Guide(m.floor, zero, c.from, c.to), m.Guide(m.sheet, zero, c.from, c.to)}};
    const auto op = m.Create(contact);
    op->SetRelimitMode(c.relimit);
    for (size_t i = 0; i < c.inits.size(); ++i) {
      const Given& init = c.inits[i];
      // The marked init is put at x = -10 on the floor and 1 farther along on the sheet. No single
      // point fits both, and the whole request must fail even though its two ends are good.
      const double apart = init.x > 100 ? 1 : 0, x = apart > 0 ? -10 : init.x;
      VekCrvParam on[2];
      // The place as a fraction of the guide: -20 on a guide from -30 to -5 gives 10 / 25 = 0.4.
      // For an init beyond the guides the fraction leaves the range from 0 to 1, as with -35 on a
      // guide from -20 to -5, which gives -1.
      for (int k = 0; k < 2; ++k) on[k].SetParam((x - c.from) / (c.to - c.from), contact.guides[k]->GetLimits());
      EXPECT_EQ(op->SetInit(m.floor->CreateParam(x, 0), m.sheet->CreateParam(x + 40 + apart, 30), init.position,
                            init.kind, on[0], on[1]),
                short(i));
    }
    op->Run();
    const std::vector<Edge> edges = ReadEdges(*op);
    // The operator's own verdict has to agree with the number of curves that it hands out.
    EXPECT_EQ(op->HasPossibleSolution(), !c.expected.empty());
    ASSERT_EQ(edges.size(), c.expected.size());
    for (size_t i = 0; i < edges.size(); ++i) {
      EXPECT_NEAR(edges[i].from, c.expected[i].from, 1e-4);
      EXPECT_NEAR(edges[i].to, c.expected[i].to, 1e-4);
      EXPECT_EQ(edges[i].inits, c.expected[i].inits);
      EXPECT_EQ(edges[i].kind, c.expected[i].kind);
    }
  }
}

// A gutter that touches the floor, but hangs above it in a short patch.
TEST(TangentIntersection, AContactWithAGapInAShortPatchIsNone) {
  // A depth of 0 leaves the gutter whole and is the control case: it shows that the contact is
  // found with these very guides, so the failure at 0.3 is due to the notch alone.
  for (const double depth : {0., 0.3}) {
    const Model m;
    // Three rows of points at y = -20, 0 and 20 have the heights 10, -10 and 10. In the middle of
    // a quadratic they count by 1/4, 1/2 and 1/4, which gives 2.5 - 5 + 2.5 = 0, so the gutter
    // touches the floor there. The notch lifts the rows near x = 43.05.
    VekSurface* const gutter = Notched{.place = 43.05, .depth = depth}.MakeSurface(
        m.factory, 3,
        [](double x, double notch, int row) { return VekMathPoint(x, 20 * (row - 1), (row % 2 ? -10 : 10) + notch); });
    VekSurface* const surfaces[2] = {m.Floor(), gutter};
    Contact contact{{surfaces[0], surfaces[1]}, {nullptr, nullptr}};
    for (int i = 0; i < 2; ++i)
      contact.guides[i] = m.factory->CreatePLine(surfaces[i]->CreateParam(0, i * 0.5),
                                                 surfaces[i]->CreateParam(100, i * 0.5), surfaces[i]);
    const auto op = m.Create(contact);
    SetEndInits(*op, contact);
    op->Run();
    // A contact that is broken halfway must give no curve, neither one that bridges the patch nor
    // the sound stretches beside it.
    EXPECT_EQ(op->NextEdge(), depth == 0);
  }
}

// A plane touches a cone along a ruling. At the tip the cone has no normal.
TEST(TangentIntersection, AContactReachesATip) {
  for (const bool isSwapped : {false, true}) {
    SCOPED_TRACE(isSwapped);
    const Model m;
    VekSurface* const cone =
        m.factory->CreateCone(VekMathAxis(VekMathPoint(), m.x, m.y, m.z), 0, 0.5, 0, Vek2PI, 0, 40);
    const VekSurParam middle = cone->CreateParam(60, 20);
    const VekMathPoint place = cone->EvalPoint(middle);
    VekMathVector along = place - VekMathPoint(), normal;
    along.Normalize(), cone->EvalNormal(middle, normal);
    // The plane is spanned by the ruling and by a direction at right angles to both the ruling and
    // the cone's normal, so it is tangent to the cone along the whole ruling. Its origin is in the
    // middle of the ruling, which puts the tip at -20 and the far end at 20.
    VekSurface* const plane = m.factory->CreatePlane(VekMathPlane(place, along, normal ^ along));
    plane->SetLimits(VekSurLimits(-50, -50, 50, 50, plane->GetParamReference()));
    Contact contact{{cone, plane},
                    {m.factory->CreatePLine(cone->CreateParam(60, 0), cone->CreateParam(60, 40), cone),
                     m.factory->CreatePLine(plane->CreateParam(-20, 0), plane->CreateParam(20, 0), plane)}};
    // Surfaces and guides are swapped together, since each guide must stay on its own surface.
    if (isSwapped) std::swap(contact.surfaces[0], contact.surfaces[1]), std::swap(contact.guides[0], contact.guides[1]);
    const auto guided = m.Create(contact);
    SetEndInits(*guided, contact);
    guided->Run();
    ASSERT_TRUE(guided->NextEdge());
    EXPECT_NEAR(Length(guided->GetResultCurve(false)->GetEdgeCurve(1)), 40, 1e-6);
    // From a starting point in the middle.
    const std::unique_ptr<VekIntersectionSurSurWithInits> free(
        VekCreateIntersectionSurSurWithInits(m.factory, m.newest, contact.surfaces[0], contact.surfaces[1]));
    VekSetOfSurParams on[2];
    // The flag serves as an index: the point on the cone goes to the set of whichever surface the
    // cone is now, and the plane's origin, which is the same point in space, goes to the other
    // set.
    on[isSwapped].Add(middle), on[!isSwapped].Add(plane->CreateParam(0, 0));
    free->SetStartingPoints(on[0], on[1], nullptr, nullptr, 0);
    free->Run();
    ASSERT_TRUE(free->NextCurve());
    // Without guides the curve has to grow from the middle to both sides, 20 to the tip and 20 to
    // the other end, and so reach the same length of 40.
    EXPECT_NEAR(Length(free->GetEdgeCurve()), 40, 1e-6);
  }
}

// Two planes at a right angle, of which the caller gives a part.
TEST(TangentIntersection, ACrossingEndsAtTheLimitsGiven) {
  const Model m;
  Contact contact{{m.Floor(), m.factory->CreatePlane(VekMathPlane(VekMathPoint(), m.x, m.z))}, {nullptr, nullptr}};
  VekSurLimits parts[2];
  VekCrvLimits stretches[2];
  for (int i = 0; i < 2; ++i) {
    VekSurface* const plane = contact.surfaces[i];
    VekPCurve* const guide = m.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(10, 0), plane);
    // The full stretch from 0 to 10 must be kept before the next step shortens the guide to 6. It
    // is handed to the operator later, and an end at 10 then shows that the given limits count and
    // not the guide's current ones.
    stretches[i] = guide->GetLimits();
    guide->SetLimits(VekCrvLimits(guide->CreateParam(0), guide->CreateParam(6), 1));  // in use; more of it may be given
    parts[i] = VekSurLimits(-50, -50, 50, 50, plane->GetParamReference());
    contact.guides[i] = guide;
  }
  for (const bool isExtrapolated : {false, true})
    for (const short relimit : {short{0}, short{2}}) {
      SCOPED_TRACE(testing::Message() << isExtrapolated << relimit);
      // Model's Create would pass on the current limits, so the factory function is called
      // directly, with the smaller parts of the planes and the full stretches of the guides.
      const std::unique_ptr<Op> op(VekCreateIntersectionSurSurTg(
          m.factory, m.newest, contact.surfaces[0], contact.surfaces[1], contact.guides[0], contact.guides[1], parts[0],
          parts[1], stretches[0], stretches[1], 1));
      op->SetExtrapolation(isExtrapolated);
      op->SetRelimitMode(relimit);
      // Only the start is given. Where the curve ends is thus left to the limits and to the
      // relimit mode.
      op->SetInit(0, contact.surfaces[0]->CreateParam(0, 0), contact.surfaces[1]->CreateParam(0, 0));
      op->Run();
      const std::vector<Edge> edges = ReadEdges(*op);
      ASSERT_EQ(edges.size(), 1u);
      // The given part of both planes ends at 50, although the floor itself reaches 150.
      // Extrapolation changes nothing here, as the expected end depends on the relimit mode alone.
      EXPECT_NEAR(edges[0].to, relimit == 0 ? 50 : 10, 1e-9);  // the border, or the end of the guides
    }
}

TEST(TangentIntersection, GuidesHoldWhereTheSurfacesAreOne) {
  const Parting m;
  // A second plane in the same place as the floor. Each point of it is common to both surfaces, so
  // the surfaces themselves don't determine any curve and just the guides can say which one is
  // meant.
  VekSurface* const same = m.Floor();
  const auto wave = [](double x) { return 5 * std::sin(0.1 * x); };
  const Contact contact{{m.floor, same}, {m.Guide(m.floor, wave, -30, 30), m.Guide(m.floor, wave, -30, 30)}};
  const auto op = m.Create(contact);
  SetEndInits(*op, contact);
  op->Run();
  VekPointOnEdgeCurve* ends[2];
  const VekEdgeCurve* const edge = op->GetEdgeCurve(ends[0], ends[1]);
  ASSERT_TRUE(edge);
  EXPECT_NEAR(Length(edge), Length(contact.guides[0]), 1e-4);
  for (int i = 0; i <= 50; ++i) {
    VekCrvParam at;
    at.SetParam(i / 50., edge->GetLimits());
    const VekMathPoint p = edge->EvalPoint(at);
    // The length alone could fit another curve, so the wave is also checked point by point.
    EXPECT_NEAR(p[1], wave(p[0]), 1e-3);
  }
}

TEST(TangentIntersection, LimitsThatAreNoNumbersAreRefused) {
  const Parting m;
  const VekPCurve* const guide = m.Guide(
      m.floor, [](double) { return 0.; }, -30, 30);
  // Just one of the four bounds is no number. A NaN fails every comparison, so an ordinary test of
  // low against high might not notice it.
  const VekSurLimits given = m.floor->GetLimits(), none(-5, std::nan(""), 5, 5, m.floor->GetParamReference());
  const std::unique_ptr<Op> op(VekCreateIntersectionSurSurTg(m.factory, m.newest, m.floor, m.floor, guide, guide, none,
                                                             given, guide->GetLimits(), guide->GetLimits(), 1));
  // Creating the operator with such limits goes through, and the input error is thrown by Run.
  EXPECT_THROW(op->Run(), VekGeoOpeInputError::ThrowSmartPtr);
}

// Guides beside any intersection lead to it, whatever the surfaces are.
TEST(TangentIntersection, FindsTheCurvesOfTheCommonSearch) {
  const std::vector<std::string>& kinds = RandomSurfaces::Kinds();
  int curves = 0;
  // The seed also depends on the pair of kinds, so with fewer than a hundred kinds each pair gets
  // surfaces of its own: a = 2 and b = 3 give 4203 in the second round. As b starts at a, a pair
  // comes once and a kind also meets itself.
  for (const size_t seed : {0, 4000})  // among the second ones, inexact guides turn back and miss corners
    for (size_t a = 0; a < kinds.size(); ++a)
      for (size_t b = a; b < kinds.size(); ++b) {
        const Model m;
        RandomSurfaces random(m.factory, static_cast<unsigned>(seed + 100 * a + b), 100);
        VekSurface* const surfaces[2] = {random.Make(kinds[a]), random.Make(kinds[b])};
        VekIntersectionSurSurGen known(m.factory, m.newest, surfaces[0], surfaces[1]);
        known.Run();
        while (known.NextCurve()) {
          VekSurSurResultCurve* curve = nullptr;
          known.GetCurveData(curve);
          constexpr double kError = 0.05, kLeastLength = 10;
          // Curves without an edge or shorter than 10 are left out. The guides are moved by 0.05,
          // which would be a large part of a very short curve.
          if (!known.GetEdgeCurve() || curve->GetApproximateLength() < kLeastLength) continue;
          for (const double error : {0., kError}) {
            SCOPED_TRACE(kinds[a] + " and " + kinds[b] + ", error " + std::to_string(error));
            // At a pole guides must know the longitude with which the curve arrives.
            if (error > 0 && (kinds[a] + kinds[b]).find("pointed") != std::string::npos) continue;
            Contact contact{{surfaces[0], surfaces[1]}, {known.GetPCurve(0), known.GetPCurve(1)}};
            // The two guides are moved in opposite senses, so that they miss each other as well as
            // the curve.
            for (const int side : {0, 1})
              if (error > 0) contact.guides[side] = Disturb(m.factory, contact.guides[side], side ? -error : error);
            const auto op = m.Create(contact);
            if (error > 0) op->SetInputTol(3 * error), op->SetQualityTol(m.factory->GetResolution());
            VekSurParam ends[2][2];
            // The inits come from the curve found by the common search and not from the disturbed
            // guides, so the ends are exact even where the guides are not.
            curve->GetExtremityParams(ends[0], ends[1]);
            for (const short end : {short{0}, short{1}}) op->SetInit(end, ends[end][0], ends[end][1]);
            op->Run();
            VekPointOnEdgeCurve* points[2];
            const VekEdgeCurve* const edge = op->GetEdgeCurve(points[0], points[1]);
            ++curves;
            EXPECT_TRUE(edge);
            if (!edge) continue;
            EXPECT_NEAR(Length(edge), Length(known.GetEdgeCurve()), 1e-3 * Length(edge));
            for (int i = 0; i <= 20; ++i) {
              VekCrvParam at, there;
              at.SetParam(i / 20., edge->GetLimits());
              // The lengths could agree by chance, so 21 points of the new edge must also lie on
              // the known one.
              EXPECT_TRUE(known.GetEdgeCurve()->InvertPoint(edge->EvalPoint(at), there));
            }
          }
        }
      }
  // Curves are found at random, and the loop would pass without a single check if none were. This
  // makes sure that enough of them were really tried.
  EXPECT_GT(curves, 100);
}

// A ring lies on a floor that ends before it: the circle of contact leaves the floor and comes back.
TEST(TangentIntersection, AContactThatLeavesASurfaceGivesTwoCurves) {
  const Model m;
  VekSurface* const floor = m.factory->CreatePlane(VekMathPlane());
  // The ring touches the plane in a circle of radius 25, as its tube has a radius of 6 and its
  // centre is at height 6. The floor stops at x = 20, so the circle is outside it while its cosine
  // is above 0.8, from about -0.64 to 0.64 radians.
  floor->SetLimits(VekSurLimits(-50, -50, 20, 50, floor->GetParamReference()));
  VekSurface* const ring =
      m.factory->CreateTorus(VekMathAxis(VekMathPoint(0, 0, 6), m.x, m.y, m.z), 25, -3, 3, 6, 0, Vek2PI);
  // The ends are at the angles -2 and 2, where x is about -10.4, well inside the floor. The second
  // entry of each pair stays empty; the places on the ring are found by inversion and kept in
  // onRing.
  const VekSurParam ends[2][2] = {{floor->CreateParam(25 * std::cos(2), -25 * std::sin(2)), {}},
                                  {floor->CreateParam(25 * std::cos(2), 25 * std::sin(2)), {}}};
  VekSurParam onRing[2];
  for (int i = 0; i < 2; ++i) ASSERT_TRUE(ring->InvertPoint(floor->EvalPoint(ends[i][0]), onRing[i]));
  // The guide on the floor is the whole arc from -2 to 2, including the part beyond the floor's
  // limits, so it can lead to the second stretch as well as to the first.
  VekPCurve* const guides[2] = {m.factory->CreatePCircle(25, floor->CreateParam(0, 0), -2, 2, floor),
                                m.factory->CreatePLine(onRing[0], onRing[1], ring)};
  for (const bool mayTryAgain : {true, false}) {
    const Contact contact{{floor, ring}, {guides[0], guides[1]}};
    const auto op = m.Create(contact);
    for (short i = 0; i < 2; ++i) op->SetInit(i, ends[i][0], onRing[i]);
    op->MayTryAgain(mayTryAgain);
    op->Run();
    const std::vector<Edge> edges = ReadEdges(*op);
    // If the operator may not try again, it stops after the first stretch and calls it an ordinary
    // main edge. Otherwise the two stretches are marked as the first and second of several.
    ASSERT_EQ(edges.size(), mayTryAgain ? 2u : 1u);
    for (size_t i = 0; i < edges.size(); ++i) {
      EXPECT_NEAR(edges[i].from, i ? 20 : 25 * std::cos(2), 1e-6);
      EXPECT_NEAR(edges[i].to, i ? 25 * std::cos(2) : 20, 1e-6);
      // Each stretch has one init and one end on the border, which has no number: the first goes
      // from init 0 to the border, the second from the border to init 1.
      EXPECT_EQ(edges[i].inits, (i ? std::vector<int>{-1, 1} : std::vector<int>{0, -1}));
      EXPECT_EQ(edges[i].kind, !mayTryAgain ? Op::MainEdge : i ? Op::MainEdgeMulti2 : Op::MainEdgeMulti1);
    }
  }
}

// A strip stands on the floor along a spiral, and rises to both sides.
TEST(TangentIntersection, GuidesMayWindOnAndOn) {
  const Model m;
  constexpr int kTurns = 30, kPoints = 12 * kTurns;
  // The strip is 1000 long and 3 wide in its parameters, so 1.5 is its middle line, where it
  // touches the floor.
  constexpr double kEnd = 2 * VekPI * kTurns, kLength = 1000, kMiddle = 1.5;
  const auto place = [](double angle, double aside, double z) {
    // The radius grows by 5 with each turn, from 10 to 160. The strip reaches 1.5 to each side, so
    // neighbouring turns stay 2 apart and never meet, but the way to the wrong turn is short
    // compared with the length of the curve.
    const double radius = 10 + 5 * angle / (2 * VekPI) + aside;
    return VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), z);
  };
  VekSurface *const floor = m.factory->CreatePlane(VekMathPlane()), *const strip = MakeSplineSurface(
                                                                        m.factory,
                                                                        [&](double u, double v) {
                                                                          const double aside = kMiddle * (2 * v - 1);
                                                                          return place(kEnd * u, aside,
                                                                                       aside * aside / 10);
                                                                        },
                                                                        kLength, 2 * kMiddle, kPoints, 5);
  floor->SetLimits(VekSurLimits(-500, -500, 500, 500, floor->GetParamReference()));
  VekMathSetOfPointsND spiral(2);
  // Twelve places for each turn, and both ends included. A spline through them comes near the
  // spiral but isn't exactly on it, hence the generous input tolerance of 0.2 below.
  for (int i = 0; i <= kPoints; ++i) {
    const VekMathPoint p = place(kEnd * i / kPoints, 0, 0);
    const double uv[2] = {p[0], p[1]};
    spiral.AddPoint(uv);
  }
  const VekSurParam ends[2] = {strip->CreateParam(0, kMiddle), strip->CreateParam(kLength, kMiddle)};
  const Contact contact{
      {floor, strip}, {m.factory->CreatePSpline(spiral, 0, 1, floor), m.factory->CreatePLine(ends[0], ends[1], strip)}};
  const auto op = m.Create(contact);
  op->SetInputTol(0.2), op->SetQualityTol(m.factory->GetResolution());
  SetEndInits(*op, contact);
  op->Run();
  ASSERT_TRUE(op->NextEdge());
  // The spiral is about 16000 long, thirty turns at a mean radius of 85. A difference of up to 1
  // is therefore small, while a jump to another turn would change the length far more.
  EXPECT_NEAR(Length(op->GetResultCurve(false)->GetEdgeCurve(1)), Length(contact.guides[1]), 1);
}

// One of two hundred arcs lies farther off than the others.
TEST(TangentIntersection, AnEdgeKnowsItsWidestGap) {
  const Model m;
  constexpr int kPoints = 200;
  constexpr double kGap = 0.05;
  VekPCurve* guides[2];
  for (const int i : {0, 1}) {
    VekMathSetOfPointsND places(2);
    for (int k = 0; k <= kPoints; ++k) {
      // The two guides run along the same line, with places 0.5 apart. Only place 102 of the
      // second one is moved aside, by 0.05, so the gap is wide near x = 51 and small elsewhere.
      const double uv[2] = {0.5 * k, i == 1 && k == 102 ? kGap : 0};
      places.AddPoint(uv);
    }
    guides[i] = m.factory->CreatePSpline(places, 0, 1, m.Floor());
  }
  const VekEdgeCurve* const edge = VekCreateWideIntCurve(m.factory, guides[0], guides[1]);
  ASSERT_TRUE(edge);
  // The gap is a property of the whole edge, so its widest arc has to count, wherever it is. One
  // percent is left for the way in which the maximum is found.
  EXPECT_GE(edge->GetMaxGap(), 0.99 * kGap);
}

TEST(TangentIntersection, IsReplayed) {
  CheckReplay("VekIntersectionSurSurTg", [](bool isFirst) {
    const Parting m;
    const auto way = [](double x) { return 1e-3 * std::sin(x); };
    // The flag changes the end of the guides, and with it the inits, so that the recorded input
    // differs between runs.
    const double to = isFirst ? 30 : 25;
    const Contact contact{{m.floor, m.sheet}, {m.Guide(m.floor, way, -30, to), m.Guide(m.sheet, way, -30, to)}};
    const auto op = m.Create(contact);
    VekCrvParam on[2];
    for (short end = 0; end < 2; ++end) {
      for (int i = 0; i < 2; ++i) on[i] = end ? contact.guides[i]->GetEndLimit() : contact.guides[i]->GetStartLimit();
      // The inits are put on the contact itself at y = 0, while the parameters beside them are the
      // ends of guides that are up to 1e-3 away from it.
      const double x = end ? to : -30;
      op->SetInit(m.floor->CreateParam(x, 0), m.sheet->CreateParam(x + 40, 30), end, end ? 1 : -1, on[0], on[1]);
    }
    op->Run();
    EXPECT_TRUE(op->HasPossibleSolution());
  });
}

namespace {

// The contact of the sheet as a caller asks for it who has starting points on the x axis.
std::unique_ptr<VekIntersectionSurSurWithInits> Guide(const Parting& m, double from, double to,
                                                      const std::vector<double>& starts, short start, short end,
                                                      VekSoftwareConfiguration* configuration = nullptr) {
  // Without a configuration the newest level is used; OlderLevelsGuideBetweenTwoStarts passes its
  // own, which has to outlive the operator.
  std::unique_ptr<VekIntersectionSurSurWithInits> op(
      VekCreateIntersectionSurSurWithInits(m.factory, configuration ? configuration : m.newest, m.floor, m.sheet));
  VekSetOfSurParams params[2];
  for (size_t i = 0; i < starts.size(); ++i) {
    const int rank = static_cast<int>(i);
    // A starting point is stored under its rank, and this is the number by which the results later
    // name it.
    params[0].Set(rank, m.floor->CreateParam(starts[i], 0));
    params[1].Set(rank, m.sheet->CreateParam(starts[i] + 40, 30));
  }
  op->SetStartingPoints(params[0], params[1], nullptr, nullptr, 0);
  const auto zero = [](double) { return 0.; };
  // start and end are ranks among the starting points, with -1 for an end that is none of them.
  // The points must therefore have been set before.
  op->UseGuidePCurves(m.Guide(m.floor, zero, from, to), m.Guide(m.sheet, zero, from, to), nullptr, nullptr, 1, 1e-3,
                      start, end, nullptr, -1);
  return op;
}

}  // namespace

TEST(TangentIntersection, GuidesServeAnIntersectionWithStartingPoints) {
  // A place that a curve passes, by its number and its x.
  struct Met {
    int number;
    double x;
  };
  // In the first row the guides lead from starting point 2 at -30 to point 0 at -5, and the
  // contact meets point 3 on its way. The crossing goes on from 0 past 1 to the border at 40. That
  // end was not given and gets the next free number, 4 after the numbers 0 to 3.
  const struct {
    const char* name;
    double to;  // the guides begin at -30
    std::vector<double> starts;
    short start, end;
    bool isOnlyTangent, isInterOp;
    std::vector<std::vector<Met>> expected;
  } cases[] = {
      {"a contact, and the crossing that goes on from it",
       -5,
       {-5, 30, -30, -20},
       2,
       0,
       false,
       false,
       {{{2, -30}, {3, -20}, {0, -5}}, {{0, -5}, {1, 30}, {4, 40}}}},
      {"both along the guides", 30, {-30, 30, 10}, 0, 1, false, false, {{{0, -30}, {2, 10}, {1, 30}}}},
      {"guides that know no end", -5, {30}, -1, -1, false, false, {{{0, 30}, {1, 40}}}},
      {"the same when contacts alone are wanted", -5, {30}, -1, -1, true, false, {}},
      {"a kind that knows no guides", -5, {-5, -30}, 1, 0, false, true, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Parting m;
    const auto op = Guide(m, -30, c.to, c.starts, c.start, c.end);
    // Both settings must be made before Run. In the table the same request gives a curve without
    // this flag and none with it, as the point at 30 lies on the crossing.
    op->SetOnlyTangentComputation(c.isOnlyTangent);
    if (c.isInterOp) op->SetIntersectionSpec(VekIntersectionSurSurGen::SpecInterOp, 0);
    op->Run();
    ASSERT_EQ(op->GetNumberOfCurves(), static_cast<int>(c.expected.size()));
    for (const std::vector<Met>& curve : c.expected) {
      ASSERT_TRUE(op->NextCurve());
      const VekMathSetOfLongs& numbers = *op->GetExitNumero();
      ASSERT_EQ(numbers.GetNumberOfElements(), static_cast<int>(curve.size()));
      for (int i = 0; i < numbers.GetNumberOfElements(); ++i) {
        EXPECT_EQ(numbers.GetElement(i), curve[static_cast<size_t>(i)].number);
        VekCrvParam at;
        // The place is asked for by the number and not by the position in the list, and comes back
        // as a parameter of the current curve's edge.
        op->GetExitPoint(numbers.GetElement(i), at);
        EXPECT_NEAR(op->GetEdgeCurve()->EvalPoint(at)[0], curve[static_cast<size_t>(i)].x, 1e-4);
      }
    }
  }
}

// Guides once served two starting points alone, and their curve was the whole answer.
TEST(TangentIntersection, OlderLevelsGuideBetweenTwoStarts) {
  VekSoftwareConfiguration* const older = VekCreateSoftwareConfiguration();
  // One step below the level from which guides may serve other than two starting points, so the
  // older behaviour is in force.
  VekSetOzmLevel(older, VekOzmVersionLevel_Offset_XSurTgPCGuideInSmoothContext - 1);
  // The numbers follow the guides, from -30 to -5, and not the order of the list: with -5 given
  // first they are 1 and 0. If neither end is named, two points alone are still matched. A third
  // point makes the guides count for nothing.
  const struct {
    std::vector<double> starts;
    short start, end;
    std::vector<int> numbers;  // of the curve along the guides; none: the guides don't count
  } cases[] = {
      {{-30, -5}, 0, 1, {0, 1}}, {{-5, -30}, 1, 0, {1, 0}}, {{-30, -5}, -1, -1, {0, 1}}, {{-30, -5, -20}, 0, 1, {}}};
  for (const auto& c : cases) {
    const Parting m;
    const auto op = Guide(m, -30, -5, c.starts, c.start, c.end, older);
    op->SetOnlyTangentComputation(true);
    op->Run();
    // The comparison gives 1 or 0: one curve if numbers are expected, and none otherwise.
    ASSERT_EQ(op->GetNumberOfCurves(), !c.numbers.empty());
    if (!op->NextCurve()) continue;
    int start, end;
    op->GetStartingPointsIndex(start, end);
    EXPECT_EQ((std::vector<int>{start, end}), c.numbers);
    EXPECT_NEAR(op->GetEdgeCurve()->EvalPoint(op->GetEdgeCurve()->GetStartLimit())[0], -30, 1e-4);
  }
  // Released after the loop, since the operators made with it live until the end of their round.
  VekSoftwareConfigurationRelease(older, nullptr);
}

// The end of the guides is no starting point, but a stretch beyond them is known: both curves name the place where they
// join, by a number of its own, and one curve through it does not.
TEST(TangentIntersection, CurvesJoinAtTheEndOfTheGuides) {
  // The starting points are 0 at the end of the guides and 1 at -35, beyond their start at -20. If
  // the curve is cut at -20, that place gets the next number, 2, and ends one curve and begins the
  // other. If a single curve runs through, it just goes from 1 to 0 and no number is made.
  const struct {
    const char* name;
    double to;  // the guides begin at -20
    std::vector<std::vector<int>> expected;
  } cases[] = {{"two contacts", -5, {{1, 2}, {2, 0}}}, {"a contact that turns into a crossing", 20, {{1, 0}}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Parting m;
    const auto zero = [](double) { return 0.; };
    VekPCurve* const guides[2] = {m.Guide(m.floor, zero, -20, c.to), m.Guide(m.sheet, zero, -20, c.to)};
    std::unique_ptr<VekIntersectionSurSurWithInits> op(
        VekCreateIntersectionSurSurWithInits(m.factory, m.newest, m.floor, m.sheet));
    VekSetOfSurParams params[2];
    VekSetOfCrvParams onGuides[2];
    VekMathSetOfLongs ranks, kinds;
    const double places[2] = {c.to, -35};
    for (int i = 0; i < 2; ++i) {
      params[0].Set(i, m.floor->CreateParam(places[i], 0)), params[1].Set(i, m.sheet->CreateParam(places[i] + 40, 30));
      ranks.AddElement(i), kinds.AddElement(i ? -2 : 1);
      // The point at -35 is tied to the start of the guides, the nearest place that they have, and
      // the other one to their end.
      for (int k = 0; k < 2; ++k) onGuides[k].Add(i ? guides[k]->GetStartLimit() : guides[k]->GetEndLimit());
    }
    op->SetStartingPoints(params[0], params[1], nullptr, nullptr, 0);
    // This form takes lists in place of two ranks, so a point that lies beyond the guides can be
    // described too. The ranks, kinds and places on the guides must be in the same order.
    op->UseGuidePCurves(guides[0], guides[1], nullptr, nullptr, 1, 1e-3, nullptr, &ranks, &kinds, &onGuides[0],
                        &onGuides[1], -1);
    op->Run();
    std::vector<std::vector<int>> found;
    while (op->NextCurve()) {
      std::vector<int>& numbers = found.emplace_back();
      for (int i = 0; i < op->GetExitNumero()->GetNumberOfElements(); ++i)
        numbers.push_back(op->GetExitNumero()->GetElement(i));
    }
    EXPECT_EQ(found, c.expected);
  }
}

TEST(TangentIntersection, DumpsLeaveNoEnds) {
  const Parting m;
  const auto getText = [](VekOzmOperator& dumped) {
    // The dump is written to memory and read back as text, so it leaves no files behind.
    VekOzmOutput out(VekOzmOutput::Memory);
    dumped.DumpOutput(out);
    std::string text;
    out.Get(text);
    return text;
  };
  const auto zero = [](double) { return 0.; };
  const Contact contact{{m.floor, m.sheet}, {m.Guide(m.floor, zero, -30, -5), m.Guide(m.sheet, zero, -30, -5)}};
  auto tangent = m.Create(contact);
  SetEndInits(*tangent, contact);
  tangent->Run();
  EXPECT_NE(getText(*tangent).find("\nDomain IntraGuide\nEdgeCurve: "), std::string::npos);
  // The operator must be gone before the objects are counted. Dumping asks for the edge curve and
  // may create points for its ends, and none of these may stay in the factory.
  tangent.reset();
  EXPECT_EQ(m.factory->GetNumberOfObjects(VekPointOnEdgeCurve::kType), 0);

  const auto op = Guide(m, -30, -5, {-5, -30}, 1, 0);
  op->Run();
  const std::string text = getText(*op);
  // The operator with starting points has to tell that its curve came by way of the guides, and
  // from which of their results.
  for (const char* const part : {"SurSurTg is successful", "Is a curve from SurSurTg #0", "\nNumber of Curves = 1"})
    EXPECT_NE(text.find(part), std::string::npos) << part << " in\n" << text;
}

// Beside each other run waves that are higher than they are long, or turns of a spiral that are close together.
TEST(TangentIntersection, GuidesKnowInWhichWaveAPlaceIs) {
  for (const bool isSpiral : {false, true}) {
    const Model m;
    const int waves = isSpiral ? 3 : 50;
    const VekPCurve* guides[2];
    double bounds[4];
    for (const int k : {0, 1}) {
      VekMathSetOfPointsND points(2);
      // The second guide has 21 places for each wave and the first 20, so their parameters don't
      // run quite alike. Both still end at the same x, after the same number of waves.
      for (int i = 0; i <= (20 + k) * waves; ++i) {
        // The radius of the spiral grows by 2 with each turn, starting from 30, so the next turn
        // is far nearer in space than along the curve.
        const double x = Vek2PI * i / (20 + k), radius = 30 + x / VekPI,
                     uv[] = {isSpiral ? radius * std::cos(x) : x, isSpiral ? radius * std::sin(x) : 3 * std::sin(x)};
        points.AddPoint(uv);
      }
      guides[k] = m.factory->CreatePSpline(points, 0, 1, m.factory->CreatePlane(VekMathPlane()));
      // The bounds of the first guide go to places 0 and 1, those of the second to 2 and 3, as the
      // pair expects them in one array.
      guides[k]->GetLimits().GetExtremities(bounds[2 * k], bounds[2 * k + 1]);
    }
    const VekGuidePair pair(guides, bounds);
    for (int i = 1; i < 100; ++i) {
      VekGuidePair::Station station;
      ASSERT_TRUE(pair.GetStation(i / 100., station));
      // A point is taken from the pair and has to lead back to its own fraction. One of fifty
      // waves is 0.02 of the way, so landing in the neighbouring wave would be off by much more
      // than 1e-5.
      EXPECT_NEAR(pair.FindStation(station.middle), i / 100., 1e-5) << isSpiral;
    }
  }
}

TEST(TangentIntersection, GuidesAreReplayed) {
  CheckReplay("VekIntersectionSurSurWithInits", [](bool isFirst) {
    const Parting m;
    // The flag moves the end of the guides and the second starting point together, so the guides
    // always lead from point 0 to point 1 and one curve is expected either way.
    const auto op = Guide(m, -30, isFirst ? -5 : -8, {-30, isFirst ? -5. : -8}, 0, 1);
    op->Run();
    EXPECT_EQ(op->GetNumberOfCurves(), 1);
  });
}
