// Sections of free forms by balls, pipes, cones and rings: their seams, limits and poles cut the lines.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathTransformation.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

// A flat sheet as a free form, so that no closed form knows it.
VekSurface* MakeSheet(const TestModel& m, const VekMathPoint& centre, const VekMathVector& x, const VekMathVector& y) {
  constexpr double kHalf = 40;
  VekMathGridOfPoints poles(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = centre + kHalf * ((i - 1) * x + (j - 1) * y);
  const VekKnotVector knots = MakeKnots(2, {0, 2 * kHalf});
  return m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
}

// A free form, as other programs write it with four decimals, or fewer.
VekSurface* MakeTyped(const TestModel& m, const VekSurface* exact, double places = 1e4) {
  const VekSurLimits limits = exact->GetLimits();
  VekNurbsSurface* const typed =
      VekMathNurbsBipar(exact, &limits, exact->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
  VekNurbsBiparData data = typed->GetDefinition();
  for (double& number : data.points) number = std::round(places * number) / places;
  typed->SetDefinition(data);
  return typed;
}

// A folded sheet, extruded from its corners to both sides.
VekSurface* MakeBent(const TestModel& m, const std::vector<VekMathPoint>& corners, const VekMathVector& way, double low,
                     double high) {
  VekMathSetOfPoints poles(static_cast<int>(corners.size()));
  std::vector<double> knots;
  for (size_t i = 0; i < corners.size(); ++i)
    poles[static_cast<int>(i)] = corners[i], knots.push_back(10 * static_cast<double>(i));
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  return m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(way), low, high);
}

double GetEllipse(double a, double b) { return 4 * a * std::comp_ellint_2(std::sqrt(1 - b * b / (a * a))); }

struct Frame {
  VekMathPoint origin;
  VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
};

constexpr double kDuctHeight = 100;

// A duct along x.
VekSurface* MakeDuct(const TestModel& m, const Frame& frame, double width) {
  const double around[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}};
  VekMathGridOfPoints corners(5, 2);
  for (int i = 0; i < 5; ++i)
    for (const int j : {0, 1})
      corners(i, j) = frame.origin + (1000 * j - 500) * frame.x + 0.5 * width * around[i][0] * frame.y +
                      0.5 * kDuctHeight * around[i][1] * frame.z;
  const double once = width + kDuctHeight;
  return m.factory->CreateNurbsSurface(MakeKnots(1, {0, width, once, once + width, 2 * once}), MakeKnots(1, {0, 1000}),
                                       0, corners, nullptr);
}

// A pipe around a line through the origin of the frame, which slants from z to x: exact, or as others write it.
constexpr double kPipeLength = 400;

VekSurface* MakePipe(const TestModel& m, const Frame& frame, double slant, double radius, int decimals = 0) {
  const VekMathVector along = std::sin(slant) * frame.x + std::cos(slant) * frame.z, across = along ^ frame.y;
  if (decimals == 0)
    return m.factory->CreateCylinder(VekMathAxis(frame.origin, frame.y, across, along), radius, 0, kPipeLength, 0,
                                     Vek2PI);
  const auto write = [&](double x) { return std::round(x * std::pow(10, decimals)) / std::pow(10, decimals); };
  VekMathGridOfPoints poles(9, 2);
  std::vector<double> weights;
  const double corner[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
  for (const int j : {0, 1})
    for (int i = 0; i < 9; ++i) {
      const VekMathPoint at =
          frame.origin + radius * (corner[i][0] * frame.y + corner[i][1] * across) + kPipeLength * j * along;
      poles(i, j) = VekMathPoint(write(at.GetX()), write(at.GetY()), write(at.GetZ()));
      weights.push_back(i % 2 ? 0.707106781 : 1);
    }
  return m.factory->CreateNurbsSurface(MakeKnots(2, {0, 200, 400, 600, 800}, {2, 2, 2}), MakeKnots(1, {0, kPipeLength}),
                                       1, poles, weights.data());
}

// In how many lines the surfaces touch, all about this long.
int CountContacts(VekIntersectionSurSur& meeting, VekSurface* surface, double length, double allowed = 1e-4) {
  int contacts = 0;
  while (meeting.NextCurve()) {
    const VekIntersectionSign sign = meeting.GetSignatureOn(surface);
    if (sign != VekIntersectionSignSameDirection && sign != VekIntersectionSignOppositeDirection) continue;
    ++contacts;
    const std::unique_ptr<VekMassProperties1D> found(CreateMassProperties1DVORNE(meeting.GetEdgeCurve()));
    EXPECT_NEAR(found->GetLength(), length, allowed);
  }
  return contacts;
}

}  // namespace

TEST(CurvedSections, EndAtSeamsLimitsAndPoles) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathPoint o;
  const VekMathAxis axis(o, x, y, z);
  const double r = std::sqrt(0.5);
  VekSurface *const ball = m.factory->CreateSphere(axis, 10),
                    *const pipe = m.factory->CreateCylinder(axis, 10, -30, 30, 0, Vek2PI),
                    *const halfPipe = m.factory->CreateCylinder(axis, 10, -30, 30, VekPIBY2, 3 * VekPIBY2),
                    *const cone = m.factory->CreateCone(axis, 10, VekPI / 4, 0, Vek2PI, -5, 20),
                    *const ring = m.factory->CreateTorus(axis, 20, 0, Vek2PI, 5, 0, Vek2PI);
  constexpr double kTiny = 0.05;
  VekSurface *const pin = m.factory->CreateCylinder(VekMathAxis(o + kTiny * x, x, y, z), kTiny, -1, 1, 0, Vek2PI),
                    *const tip = m.factory->CreateCone(axis, 0, VekPI / 4, 0, Vek2PI, 0, 1);
  VekMathGridOfPoints bottom(2, 4);  // of a boat: it is flat, and ends in a single place
  for (const int i : {0, 1})
    for (int j = 0; j < 4; ++j) bottom(i, j) = VekMathPoint(50 * i, (j < 2 ? -10 : 10) * i, j % 3 ? 0 : 10);
  VekSurface* const boat =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 50}), MakeKnots(1, {0, 10, 30, 40}), 0, bottom, nullptr);
  VekSurface* const wall = MakeBent(m, {{0, 0, 10}, {20, 0, 10}, {20, 0, 0}}, y, 0, 50);
  VekSurface* const shell =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(1, wall, wall->GetLimits());
  const struct {
    const char* name;
    VekSurface *cutter, *sheet;
    int curves;
    double length;
  } cases[] = {
      {"ball through its poles, off the seam", ball, MakeSheet(m, o, (x + y) * r, z), 2, Vek2PI * 10},
      {"ball through one pole and the seam", ball, MakeSheet(m, VekMathPoint(0, 0, 10), y, (x - z) * r), 2,
       Vek2PI * 10 * r},
      {"ball through one pole, off the seam", ball, MakeSheet(m, VekMathPoint(0, 0, 10), y, (x + z) * r), 1,
       Vek2PI * 10 * r},
      {"ball a little beside the pole", ball, MakeSheet(m, VekMathPoint(0, 0.005, 0), x, z), 1, Vek2PI * 10},
      {"pipe", pipe, MakeSheet(m, o, y, (x + z) * r), 1, GetEllipse(10 / r, 10)},
      {"pipe along its seam", pipe, MakeSheet(m, o, x, z), 2, 120},
      {"half a pipe", halfPipe, MakeSheet(m, o, y, (x + z) * r), 1, 0.5 * GetEllipse(10 / r, 10)},
      {"half a pipe along its limits, and on inside",
       m.factory->CreateCylinder(axis, 13, -30, 30, 3 * VekPIBY2, 5 * VekPIBY2),
       MakeBent(m, {{-20, 0, -10}, {0, 0, -10}, {0, 0, 10}, {20, 0, 10}}, y, -20, 20), 3, 40 + VekPI * 13},
      {"cone", cone, MakeSheet(m, o, x, y), 1, Vek2PI * 10},
      {"ring", ring, MakeSheet(m, VekMathPoint(0, 0, 3), x, y), 2, Vek2PI * 40},
      {"ring on a sheet, up to two borders", ring, MakeSheet(m, VekMathPoint(20, 20, 5), x, y), 1, Vek2PI * 20},
      {"ring through its tube", ring, MakeSheet(m, o, x, z), 2, 2 * Vek2PI * 5},
      {"ring that touches the edge of a wall from inside, half a lemniscate",
       m.factory->CreateTorus(axis, 10, 0, Vek2PI, 5, 0, Vek2PI), MakeBent(m, {{5, 0, 0}, {5, 0, 10}}, y, -16, 15), 2,
       20 * std::comp_ellint_1(r)},
      {"ball that touches two borders", ball, MakeBent(m, {{-10, 0, 0}, {40, 0, 0}, {40, 0, 40}}, y, -10, 40), 1,
       Vek2PI * 10},
      {"ball with a pole on an edge", ball, MakeBent(m, {o, {0, 0, 10}, {0, -10, 10}}, x, -20, 20), 2, VekPI * 10},
      {"pin through the tip of a cone", pin, tip, 2, kTiny * GetEllipse(std::sqrt(2), 1)},
      {"shell along the edge at which it is torn", m.factory->CreatePlane(VekMathPlane({20, 0, 0}, x)), shell, 1, 50},
      {"wall along two control points that are one", m.factory->CreatePlane(VekMathPlane()),
       MakeBent(m, {o - 10 * z, o, o, o + 10 * z}, y, 0, 50), 1, 50},
      {"boat along its keel, and up both sides of its stem", m.factory->CreatePlane(VekMathPlane(o, y)), boat, 3, 70},
  };
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSwapped ? ", swapped" : ""));
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? c.sheet : c.cutter, isSwapped ? c.cutter : c.sheet, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints() + op->GetNumberOfSurfaces(), 0);
      EXPECT_EQ(op->GetNumberOfCurves(), c.curves);
      double length = 0;
      while (op->NextCurve()) {
        const VekEdgeCurve* const edge = op->GetEdgeCurve();
        ASSERT_NE(edge, nullptr);
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
        for (const double share : {0., 0.003, 0.31, 0.5, 0.83, 1.}) {  // on both surfaces, also beside the ends
          VekCrvParam at, on[2];
          at.SetParam(share, edge->GetLimits());
          const VekPCurve* const sides[] = {edge->GetCurveOn(c.cutter), edge->GetCurveOn(c.sheet)};
          for (const int i : {0, 1}) edge->GetEquivalentParam(at, edge, sides[i], on[i]);
          EXPECT_LE(sides[0]->EvalPoint(on[0]).DistanceTo(sides[1]->EvalPoint(on[1])), m.factory->GetResolution());
        }
      }
      EXPECT_NEAR(length, c.length, 1e-3);
    }
}

// The end of one pipe touches the other one, mostly between the places that are known of the line.
TEST(CurvedSections, TouchTheEndOfAPipeInSinglePlaces) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (int i = 0; i < 8; ++i) {
    SCOPED_TRACE(i);
    const double seam = i * VekPI / 4;
    const VekMathVector start = x * std::cos(seam) + y * std::sin(seam),
                        other = y * std::cos(seam) + z * std::sin(seam);
    VekSurface* const pipes[] = {
        m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 2), start, z ^ start, z), 2, -20, 20, 0, Vek2PI),
        m.factory->CreateCylinder(VekMathAxis(VekMathPoint(2, 0, 3), other, x ^ other, x), 1, 0, 20, 0, Vek2PI)};
    for (const int first : {0, 1}) {
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, pipes[first], pipes[1 - first], VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCurves(), 0);
      EXPECT_EQ(op->GetNumberOfPoints(), 2);
    }
  }
}

// A pipe as wide as its duct touches both walls, up to the edges at which the lid begins. There the line in which it
// leaves the lid touches the edge.
TEST(CurvedSections, TouchTheWallsOfADuctUpToItsEdges) {
  constexpr double kRadius = 125;
  const TestModel m;
  VekSurface* const duct = MakeDuct(m, {}, 2 * kRadius);
  for (const double slant : {0., VekPI / 4}) {
    VekSurface* const pipes[] = {MakePipe(m, {}, slant, kRadius), MakePipe(m, {}, slant, kRadius, 9)};
    for (VekSurface* const pipe : pipes) {
      SCOPED_TRACE(slant + (pipe == pipes[1]));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, duct, pipe, VekSkillRunNow));
      EXPECT_EQ(CountContacts(*op, duct, 0.5 * kDuctHeight / std::cos(slant)), 2);
      EXPECT_EQ(op->GetNumberOfCurves(), slant > 0 ? 6 : 4);
      // The oldest rules don't cut a line where it touches the edges.
      const std::unique_ptr<VekIntersectionSurSur> uncut(
          VekCreateIntersection(m.factory, nullptr, duct, pipe, VekSkillRunNow));
      EXPECT_EQ(uncut->GetNumberOfCurves(), slant > 0 ? 5 : 3);
    }
  }
}

// Rounding decides neither which walls are touched, nor where a contact ends.
TEST(CurvedSections, TouchTheWallsOfTurnedDucts) {
  const TestModel m;
  for (int turn = 0; turn < 36; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    Frame frame{place * VekMathPoint()};
    frame.x = place * frame.x, frame.y = place * frame.y, frame.z = frame.x ^ frame.y;
    for (const double radius : {50., 150.}) {
      VekSurface* const duct = MakeDuct(m, frame, 2 * radius);
      for (const double slant : {0., VekPI / 4}) {
        SCOPED_TRACE(testing::Message() << "turn " << turn << ", radius " << radius << ", slant " << slant);
        const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
            m.factory, m.newest, duct, MakePipe(m, frame, slant, radius, turn % 7 ? 0 : 6), VekSkillRunNow));
        EXPECT_EQ(CountContacts(*op, duct, 0.5 * kDuctHeight / std::cos(slant)), 2);
      }
    }
  }
}

// A ring lies on both flat walls of a duct. Where its edges are rounded, lines leave the walls, and the contacts end.
TEST(CurvedSections, TouchTheWallsOfARoundedDuct) {
  const TestModel m;
  constexpr double kAlong[] = {-15, -15, -13, 0, 13, 15, 15, 15, 15, 15, 13, 0, -13, -15, -15};
  constexpr double kUp[] = {8, 10, 10, 10, 10, 10, 8, 0, -8, -10, -10, -10, -10, -10, -8};
  VekMathSetOfPoints poles(15);
  std::vector<double> weights;
  for (int i = 0; i < 15; ++i) {
    poles[i] = VekMathPoint(0, kAlong[i], kUp[i]);
    weights.push_back(i % 4 == 1 ? std::sqrt(0.5) : 1);
  }
  VekNurbsCurve* const outline =
      m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1, 2, 3, 4, 5, 6, 7}, {2, 2, 2, 2, 2, 2}), 1, poles, weights.data());
  VekSurface* const duct =
      m.factory->CreateTabulatedCylinder(outline, outline->GetLimits(), VekMathDirection(1, 0, 0), -30, 30);
  VekSurface* const ring =
      m.factory->CreateTorus(VekMathAxis({-10, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 20, 0, Vek2PI, 10, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, duct, ring, VekSkillRunNow));
  double contacts = 0;
  while (op->NextCurve()) {
    const VekIntersectionSign sign = op->GetSignatureOn(duct);
    if (sign != VekIntersectionSignSameDirection && sign != VekIntersectionSignOppositeDirection) continue;
    const std::unique_ptr<VekMassProperties1D> length(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
    contacts += length->GetLength();
  }
  EXPECT_NEAR(contacts, 4 * 2 * 20 * std::asin(13. / 20), 0.1);
  // As a free form, the duct has patches shorter than a resolution where its edges begin. They are no level ground.
  const VekSurLimits limits = duct->GetLimits();
  VekSurface *const copy =
                        VekMathNurbsBipar(duct, &limits, duct->GetToleranceObject()).ConvertToNurbsSurface(m.factory),
                    *const plane = m.factory->CreatePlane(VekMathPlane({0, 0, 8}, VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> cut(
      VekCreateIntersection(m.factory, m.newest, copy, plane, VekSkillRunNow));
  EXPECT_EQ(cut->GetNumberOfCurves(), 2);
}

// A sheet is level where a pipe lies on it, but has a crease across that line, as it is bent farther on.
TEST(CurvedSections, TouchASheetOnBothSidesOfACrease) {
  const TestModel m;
  constexpr double kPatch = 10, kRadius = 4;
  VekMathGridOfPoints corners(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) corners(i, j) = VekMathPoint(i * kPatch, j * kPatch, i == 2 && j == 2 ? kPatch : 0);
  const VekKnotVector knots = MakeKnots(1, {0, kPatch, 2 * kPatch});
  VekSurface *const sheet = m.factory->CreateNurbsSurface(knots, knots, 0, corners, nullptr),
                    *const pipe = m.factory->CreateCylinder(
                        VekMathAxis(VekMathPoint(kPatch / 2, 0, kRadius), VekMathVector(1, 0, 0),
                                    VekMathVector(0, 0, -1), VekMathVector(0, 1, 0)),
                        kRadius, -kPatch, 3 * kPatch, 0, Vek2PI);
  for (VekSoftwareConfiguration* const rules : {m.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, rules, pipe, sheet, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    EXPECT_NEAR(length, 2 * kPatch, 1e-3);
  }
}

// A slanting disc that was turned around its middle cuts a ball there, in the pole of both. No line runs back beside
// it.
TEST(CurvedSections, PassThePolesOfBothInOnePlace) {
  const TestModel m;
  constexpr double kBall = 5, kDisc = 4;
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis({0, 0, kBall}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), kBall,
                                                   0, Vek2PI, -VekPIBY2, VekPIBY2);
  for (const double slant : {0.8, 1.2}) {
    SCOPED_TRACE(slant);
    const VekMathVector x(std::cos(slant), 0, -std::sin(slant)), y(0, 1, 0);
    VekMathSetOfPoints poles(3);
    for (int i = 0; i < 3; ++i) poles[i] = VekMathPoint() + 0.5 * i * kDisc * x;
    VekCurve* const line = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1}), 0, poles, nullptr);
    VekSurface* const disc = m.factory->CreateRevolutionSurface(line, line->GetLimits(),
                                                                VekMathAxis(VekMathPoint(), x, y, x ^ y), 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, disc, ball, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    const double radius = kBall * std::sin(slant);
    EXPECT_NEAR(length, 4 * radius * std::asin(kDisc / (2 * radius)), 1e-4);
  }
}

// The floor of a tray is turned from a line. A pipe lies on it from wall to wall, and comes there at a small angle.
TEST(CurvedSections, TouchTheFloorOfATrayUpToItsWall) {
  const TestModel m;
  constexpr double kWall = 32, kAside = 30, kRadius = 2;
  VekMathSetOfPoints corners(3);
  corners[0] = VekMathPoint(20, 0, 0), corners[1] = VekMathPoint(kWall, 0, 0), corners[2] = VekMathPoint(kWall, 0, 3);
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20}), 0, corners, nullptr);
  VekSurface* const tray = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis({0, kAside, kRadius}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}),
                                                     kRadius, -50, 50, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, tray, pipe, VekSkillRunNow));
  EXPECT_EQ(CountContacts(*op, tray, 2 * std::sqrt(kWall * kWall - kAside * kAside)), 1);
}

// A ring rests on a step: its circle ends at the edges of that, and no scrap runs along them.
TEST(CurvedSections, TouchAStepUpToItsEdges) {
  const TestModel m;
  VekSurface* const step =
      MakeBent(m, {{14, 0, 0}, {14, 0, 4}, {20, 0, 4}, {20, 0, 0}}, VekMathVector(0, 1, 0), -40, 40);
  const VekMathAxis axis({0, 0, 6}, {-1, 0, 0}, {0, -1, 0}, {0, 0, 1});
  for (int radius = 15; radius < 40; ++radius) {
    SCOPED_TRACE(radius);
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, step, m.factory->CreateTorus(axis, radius, 0, Vek2PI, 2, -VekPI, VekPI), VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), radius <= 20 ? 1 : 2);
  }
}

// A ring lies along an arc that goes on smoothly as another one, which leaves it slowly. Half way it crosses the sheet.
TEST(CurvedSections, TouchAWaveUpToItsTurn) {
  const TestModel m;
  VekMathSetOfPoints poles(5);
  const double weights[] = {1, std::sqrt(0.5), 1, std::sqrt(0.5), 1};
  for (int i = 0; i < 5; ++i) poles[i] = VekMathPoint(5 * i, 0, i % 2 == 0 ? 0 : i == 1 ? 5 : -5);
  VekCurve* const wave = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 10, 20}, {2}), 1, poles, weights);
  VekSurface* const sheet =
      m.factory->CreateTabulatedCylinder(wave, wave->GetLimits(), VekMathDirection(0, 1, 0), 0, 30);
  const double radius = 5 * std::sqrt(2);
  VekSurface* const ring = m.factory->CreateTorus(
      VekMathAxis({15 + 3 * radius, 15, 5}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 3 * radius, 0, Vek2PI, radius, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheet, ring, VekSkillRunNow));
  EXPECT_EQ(CountContacts(*op, sheet, radius * VekPI / 4, 0.1), 2);
  // A cone stands in the trough on its tip.
  VekSurface* const cone =
      m.factory->CreateCone(VekMathAxis({15, 15, 5 - radius + std::sqrt(3.)}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 1,
                            VekPI / 3, 0, Vek2PI, -2, 20);
  const std::unique_ptr<VekIntersectionSurSur> tip(
      VekCreateIntersection(m.factory, m.newest, sheet, cone, VekSkillRunNow));
  EXPECT_EQ(tip->GetNumberOfPoints(), 1);
  EXPECT_EQ(tip->GetNumberOfCurves(), 0);
}

// Across a folded sheet, a cone touches both edges of a wall from inside, and those of the walls beside it.
TEST(CurvedSections, TouchBothEdgesOfAWall) {
  const TestModel m;
  VekSurface* const sheet = MakeBent(m, {{20, 0, 50}, {15, 0, 50}, {15, 0, 40}, {20, 0, 40}}, {0, 1, 0}, 0, 60);
  VekSurface* const cone = m.factory->CreateCone(VekMathAxis({15, 30, 45}, {0, 0, 1}, {0, -1, 0}, {1, 0, 0}), 5,
                                                 VekPI / 4, 0, Vek2PI, -5, 50);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheet, cone, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 6);
  double round = 0;
  while (op->NextCurve()) {
    VekEdgeCurve* const edge = op->GetEdgeCurve();
    ASSERT_NE(edge, nullptr);
    const VekCrvLimits limits = edge->GetLimits();
    VekCrvParam middle;
    middle.SetParam(0.5, limits);
    if (std::abs(edge->EvalPoint(middle).GetX() - 15) < 1e-3)
      round += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
  }
  EXPECT_NEAR(round, 10 * VekPI, 1e-3);
}

// A hexagonal bar, typed with two decimals, fits into a pipe, and touches it along all its edges within the resolution.
TEST(CurvedSections, TouchTheEdgesOfAHexagonalBar) {
  const TestModel m;
  constexpr double kLength = 15, kAcross = 45;
  constexpr double kCorners[][2] = {{22.5, 12.99}, {0, 25.98},     {-22.5, 12.99}, {-22.5, -12.99},
                                    {0, -25.98},   {22.5, -12.99}, {22.5, 12.99}};
  const VekMathVector ways[][2] = {{{1, 0, 0}, {0, 1, 0}}, {{0.8, -0.6, 0}, {0.48, 0.64, -0.6}}};
  for (const auto& [x, y] : ways) {
    std::vector<VekMathPoint> corners;
    for (const auto& [a, b] : kCorners) corners.push_back(VekMathPoint() + a * x + b * y);
    const VekMathVector z = x ^ y;
    VekSurface* const pipe =
        m.factory->CreateCylinder(VekMathAxis({}, x, y, z), kAcross / std::sqrt(3), -kLength, 2 * kLength, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, MakeBent(m, corners, z, 0, kLength), pipe, VekSkillRunNow));
    EXPECT_EQ(CountContacts(*op, pipe, kLength), 6);
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
  }
}

// One side of a patch is a point, and its other corners lie 40 and 60 away. A pipe lies along the longer side, from
// which the patch rises into it. Where it is flat instead, planes cut it in straight lines.
TEST(CurvedSections, OfThreeSidedPatchesAreWhole) {
  const TestModel m;
  const VekMathLine axis(VekMathPoint(3, 7, 1), VekMathVector(1, 2, 3));
  for (int i = 0; i < 12; ++i) {
    const VekMathTransformation turn(0.5 * i, axis);
    const VekMathVector x = turn * VekMathVector(1, 0, 0), y = turn * VekMathVector(0, 1, 0), z = x ^ y;
    const VekMathPoint o = turn * VekMathPoint();
    const auto make = [&](int degree, double height) {
      VekMathGridOfPoints poles(degree + 1, degree + 1);
      for (int u = 0; u <= degree; ++u)
        for (int v = 0; v <= degree; ++v) {
          const double s = 1. * u / degree, t = 1. * v / degree;
          const bool isInside = u > 0 && u < degree && v > 0 && v < degree;
          poles(u, v) = o + 40 * s * (1 - t) * x + 60 * s * t * y + (isInside ? height : 0) * z;
        }
      const VekKnotVector knots = MakeKnots(degree, {0, 10});
      return m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
    };
    const auto measure = [&](VekSurface* patch, VekSurface* other) {
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, patch, other, VekSkillRunNow));
      std::vector<double> lengths;
      while (op->NextCurve())
        lengths.push_back(
            std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength());
      std::ranges::sort(lengths);
      return lengths;
    };
    const std::vector<double> flat = measure(make(1, 0), m.factory->CreatePlane(VekMathPlane(o + 20 * x, y, z)));
    ASSERT_EQ(flat.size(), 1u);
    EXPECT_NEAR(flat[0], 30, 1e-6);
    const std::vector<double> bulging =
        measure(make(2, 5), m.factory->CreateCylinder(VekMathAxis(o + 5 * z, z, x, y), 5, -100, 100, 0, Vek2PI));
    ASSERT_EQ(bulging.size(), 2u);
    EXPECT_NEAR(bulging[0], 60, 1e-6);
  }
}

// A countersink stands with its tip on a step of a stair, and cuts the next one.
TEST(CurvedSections, TouchAStairWithATip) {
  const TestModel m;
  constexpr int kSteps = 6;
  for (const double angle : {0, 1}) {
    const VekMathTransformation turn(angle, VekMathLine(VekMathPoint(3, 7, 1), VekMathVector(1, 2, 3)));
    VekMathGridOfPoints corners(2 * kSteps + 1, 2);
    std::vector<double> knots;
    for (int i = 0; i <= 2 * kSteps; ++i) {
      knots.push_back(i);
      for (const int j : {0, 1}) corners(i, j) = turn * VekMathPoint(30 * (i / 2), 120 * j, 17 * ((i + 1) / 2));
    }
    VekSurface* const stair =
        m.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 120}), 0, corners, nullptr);
    const VekMathVector x = turn * VekMathVector(1, 0, 0), y = turn * VekMathVector(0, 1, 0);
    VekSurface* const sink = m.factory->CreateCone(VekMathAxis(turn * VekMathPoint(45, 60, 35), x, y, x ^ y), 1,
                                                   VekPI / 4, 0, Vek2PI, -std::sqrt(2.), 1000);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, stair, sink, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), 4);
  }
}

// A turned part, imported as it was or with four decimals, has a flat flange between two cones. A pipe lies on it, a
// little off the middle.
TEST(CurvedSections, TouchAFlangeUpToItsEdge) {
  const TestModel m;
  constexpr double kRadius = 10;
  VekMathSetOfPoints corners(5);
  for (int i = 0; i < 5; ++i) corners[i] = VekMathPoint(i * kRadius, 0, i < 2 ? 0 : i < 4 ? -kRadius : -3 * kRadius);
  VekNurbsCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20, 30, 40}), 0, corners, nullptr);
  const VekSurface* const turned =
      m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const VekSurLimits limits = turned->GetLimits();
  VekNurbsSurface* const part =
      VekMathNurbsBipar(turned, &limits, turned->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
  for (const bool isTyped : {false, true}) {
    VekNurbsBiparData data = part->GetDefinition();
    for (double& number : data.points) number = isTyped ? 1e-4 * std::round(1e4 * number) : number;
    part->SetDefinition(data);
    for (const double aside : {0.003, 0.006, 0.0125, 0.015, 0.02}) {
      SCOPED_TRACE(testing::Message() << aside << (isTyped ? ", typed" : ""));
      const VekMathAxis axis(VekMathPoint(aside, 9.4219, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, -1),
                             VekMathVector(0, 1, 0));
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, part, m.factory->CreateCylinder(axis, kRadius, -1000, 1000, 0, Vek2PI), VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCurves(), 5);  // three on the cones
      int contacts = 0;
      while (op->NextCurve()) {
        const std::unique_ptr<VekMassProperties1D> length(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
        contacts += std::abs(length->GetLength() - 10) < 0.01;
      }
      EXPECT_EQ(contacts, 2);
    }
  }
}

// A turned part with two or more corners, given by their radius and height.
static VekSurface* MakeTurned(const TestModel& m, const std::vector<std::array<double, 2>>& profile) {
  VekMathSetOfPoints corners(static_cast<int>(profile.size()));
  std::vector<double> knots;
  for (size_t i = 0; i < profile.size(); ++i) {
    corners[static_cast<int>(i)] = VekMathPoint(profile[i][0], 0, profile[i][1]);
    knots.push_back(10 * static_cast<double>(i));
  }
  VekCurve* const curve = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, corners, nullptr);
  return m.factory->CreateRevolutionSurface(curve, curve->GetLimits(), VekMathAxis(), 0, Vek2PI);
}

// The equator of a ring lies on an edge, which a conversion has rounded by a hair: what sways there is no line.
TEST(CurvedSections, PassARoundedEdgeOnce) {
  const TestModel m;
  VekMathSetOfPoints poles(7);
  const double corners[][2] = {{28, 60}, {30, 58}, {30, 30}, {5, 30}};
  for (int i = 0; i < 7; ++i) {
    const double *const from = corners[i / 2], *const to = corners[(i + 1) / 2];
    poles[i] = VekMathPoint(0.5 * (from[0] + to[0]), 0, 0.5 * (from[1] + to[1]));
  }
  VekNurbsCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 3, 31, 56}, {2, 2}), 0, poles, nullptr);
  const VekSurface* const head =
      m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const VekSurLimits limits = head->GetLimits();
  VekSurface* const converted =
      VekMathNurbsBipar(head, &limits, head->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
  const VekMathAxis axis(VekMathPoint(0, 0, 30), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0),
                         VekMathVector(0, 0, 1));
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
      m.factory, m.newest, converted, m.factory->CreateTorus(axis, 28, 0, Vek2PI, 2, -VekPI, VekPI), VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfPoints(), 0);
  EXPECT_EQ(op->GetNumberOfCurves(), 2);
}

// A pipe lies in a groove and touches its outer edge, which leaves it as slowly as x^4 / (8 R^2 r).
TEST(CurvedSections, TouchTheEdgeOfAGrooveInOneLine) {
  const TestModel m;
  constexpr double kRadius = 20, kPipe = 3;
  const double half = std::sqrt(2 * kRadius) * std::pow(2 * kPipe * m.factory->GetResolution(), 0.25);
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const pipe =
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, kRadius, -kPipe), z, -y, x), kPipe, -100, 100, 0, Vek2PI);
  for (const double depth : {7., 11.}) {
    SCOPED_TRACE(depth);
    VekSurface* const groove =
        MakeTurned(m, {{kRadius, 7}, {kRadius, 0}, {kRadius - depth, 0}, {kRadius - depth, -kPipe}});
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, groove, pipe, VekSkillRunNow));
    EXPECT_EQ(CountContacts(*op, pipe, 2 * half, 0.01), 1);
    EXPECT_EQ(op->GetNumberOfCurves(), 1);
  }
}

// A ring lies on a narrow flange. The circle in which they touch comes to the seam of the flange, and turns back there.
TEST(CurvedSections, TouchAFlangeBesideItsSeam) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  constexpr double kRadius = 20, kTube = 1;
  for (const double width : {1., 2.})
    for (const double circle : {4., 6.})
      for (const double side : {-1., 1.}) {
        SCOPED_TRACE(testing::Message() << "width " << width << ", circle " << circle << ", side " << side);
        const double inner = kRadius - width, middle = kRadius - 0.5 * width;
        VekSurface *const flange = MakeTurned(m, {{inner, -10}, {inner, 0}, {kRadius, 0}, {kRadius, -10}}),
                          *const ring =
                              m.factory->CreateTorus(VekMathAxis(VekMathPoint(middle, side * circle, kTube), x, y, z),
                                                     circle, 0, Vek2PI, kTube, 0, Vek2PI);
        const double away = std::hypot(middle, circle);
        const auto getAngle = [&](double radius) {  // at which the circle passes it, from the way to the axis
          return std::acos((away * away + circle * circle - radius * radius) / (2 * away * circle));
        };
        const std::unique_ptr<VekIntersectionSurSur> op(
            VekCreateIntersection(m.factory, m.newest, flange, ring, VekSkillRunNow));
        EXPECT_EQ(CountContacts(*op, ring, circle * (getAngle(kRadius) - getAngle(inner)), 1e-3), 2);
        EXPECT_EQ(op->GetNumberOfCurves(), 2);
        EXPECT_EQ(op->GetNumberOfPoints(), 0);
      }
}

// A pipe lies across a flange, up to its edges and no farther: along these it keeps within the resolution for a while.
TEST(CurvedSections, TouchAFlangeInChords) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  constexpr double kInner = 16, kOuter = 18, kPipe = 3;
  VekSurface* const flange = MakeTurned(m, {{38, -10}, {kOuter, 0}, {kInner, 0}, {kInner, -10}});
  for (int at = -15; at <= 15; ++at) {
    SCOPED_TRACE(at);
    VekSurface* const pipe =
        m.factory->CreateCylinder(VekMathAxis(VekMathPoint(at, 0, kPipe), -x, z, y), kPipe, -60, 60, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, flange, pipe, VekSkillRunNow));
    EXPECT_EQ(CountContacts(*op, pipe, std::sqrt(kOuter * kOuter - at * at) - std::sqrt(kInner * kInner - at * at)), 2);
  }
}

// The rim of a bowl touches a pipe in one place, around which it hardly leaves that.
TEST(CurvedSections, GoOnWhereTheyTouchTheRimOfABowl) {
  const TestModel m;
  VekSurface* const pipe = m.factory->CreateCylinder(
      VekMathAxis({0, 0, 10}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)), 10, -100, 100, 0,
      Vek2PI);
  for (const double radius : {5., 8.3, 20.})
    for (const int patches : {8, 16, 26}) {
      SCOPED_TRACE(testing::Message() << "radius " << radius << ", " << patches << " patches");
      VekSurface* const bowl = MakeSplineSurface(
          m.factory,
          [=](double u, double v) {
            const double away = radius + 5 * v, angle = 2 * u - 1;
            return VekMathPoint(away * std::sin(angle), radius - away * std::cos(angle), 3 * v);
          },
          2 * radius, 6, patches, 8);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, pipe, bowl, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      EXPECT_EQ(op->GetNumberOfCurves(), 1);
    }
}

// One pipe crosses another one so flatly that their lines run along the seams of both, up to its ends.
TEST(CurvedSections, RunBesideASeamUpToALimit) {
  const TestModel m;
  constexpr double kAngle = 1.3e-4, kLength = 1300;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), slant(0, std::sin(kAngle), std::cos(kAngle));
  VekSurface *const pipe = m.factory->CreateCylinder(VekMathAxis({}, x, y, z), 1, -kLength, kLength, 0, Vek2PI),
                    *const other = m.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 0.4), x, slant ^ x, slant),
                                                             1, -4 * kLength, 4 * kLength, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, pipe, other, VekSkillRunNow));
  double length = 0;
  while (op->NextCurve())
    length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
  EXPECT_NEAR(length, 4 * kLength + Vek2PI, 0.1);
}

// A wall whose corners were typed cuts a pipe along its seam, and passes that at a tiny angle somewhere on the way.
TEST(CurvedSections, PassASeamAtATinyAngle) {
  const TestModel m;
  VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis(), 10, -10, 20, 0, Vek2PI);
  for (const double tilt : {2e-7, 1e-6, 4.7e-6, -1e-5, 1e-4})
    for (const double height : {-8, 3, 15}) {
      VekSurface* const wall = MakeSheet(m, {0, -tilt * height, 0}, {1, 0, 0}, {0, tilt, 1});
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, wall, pipe, VekSkillRunNow));
      double length = 0;
      while (op->NextCurve())
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      EXPECT_NEAR(length, 60, 1e-3) << tilt << " at " << height;
    }
}

// A countersink ends where its bore begins. They share that rim, and the seam of the bore lies opposite to that of the
// countersink.
TEST(CurvedSections, TouchTheRimOfABoreOnBothSidesOfItsSeam) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface *const bore = MakeTyped(m, m.factory->CreateCylinder(VekMathAxis(), 15, 0, 40, 0, Vek2PI)),
                    *const sink = m.factory->CreateCone(VekMathAxis({}, -x, -y, z), 15, VekPI / 4, 0, Vek2PI, 0, 20);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sink, bore, VekSkillRunNow));
  double length = 0;
  while (op->NextCurve()) {
    ASSERT_TRUE(op->GetEdgeCurve());
    length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
  }
  EXPECT_NEAR(length, Vek2PI * 15, 0.01);
}

// A wall that was typed with five decimals sways a hair behind the seam of a ball, through both of its poles.
TEST(CurvedSections, SwayAroundASeam) {
  const TestModel m;
  constexpr double kRadius = 40;
  const double sway[] = {0, -1, 1, -1, 1, 1, -1, 1, -1};
  VekMathGridOfPoints poles(2, 9);
  for (const int i : {0, 1})
    for (int j = 0; j < 9; ++j) poles(i, j) = VekMathPoint(200 * i - 100, 3e-5 * sway[j], 25 * j - 100);
  VekSurface* const wall = m.factory->CreateNurbsSurface(
      MakeKnots(1, {0, 200}), MakeKnots(3, {0, 20, 40, 60, 80, 100, 120}), 0, poles, nullptr);
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
      m.factory, m.newest, wall, m.factory->CreateSphere(VekMathAxis(), kRadius), VekSkillRunNow));
  double length = 0;
  while (op->NextCurve()) {
    ASSERT_TRUE(op->GetEdgeCurve());
    length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
  }
  EXPECT_NEAR(length, Vek2PI * kRadius, 0.01);
}

// Ground that is drawn as one patch up to the end of the model: rounding hides on which side of a cone its places lie,
// however fine the curve. The section is a branch of the hyperbola (x - 10)^2 - y^2 = 25.
TEST(CurvedSections, OfGroundThatReachesFarAreFound) {
  const TestModel m;
  constexpr double kFar = 1e6, kHeight = 5, kRadius = 40;
  VekMathGridOfPoints poles(3, 2);
  for (const int i : {0, 1, 2})
    for (const int j : {0, 1})
      poles(i, j) = VekMathPoint(i == 2 ? kFar : 10 * i, (2 * j - 1) * (i == 2 ? kFar : 30), 0);
  VekSurface* const ground =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr);
  const VekMathAxis axis(VekMathPoint(10, 0, kHeight), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1),
                         VekMathVector(1, 0, 0));
  VekSurface* const cone = m.factory->CreateCone(axis, 0, 0.25 * VekPI, 0, Vek2PI, 0, std::sqrt(2) * kRadius);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, ground, cone, VekSkillRunNow));
  ASSERT_TRUE(op->NextCurve());
  constexpr int kSteps = 1000;
  const double most = std::sqrt(kRadius * kRadius - kHeight * kHeight), step = 2 * most / kSteps;
  double length = 0;
  for (int i = 0; i < kSteps; ++i) {
    const double y = (i + 0.5) * step - most;
    length += step * std::hypot(1, y / std::hypot(kHeight, y));
  }
  EXPECT_NEAR(std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength(),
              length, 0.01);
  EXPECT_FALSE(op->NextCurve());
}

// A ring that was turned touches a pipe on its seam, where its profile closes.
TEST(CurvedSections, TouchATurnedRingOnItsSeam) {
  const TestModel m;
  const VekMathVector x(0.8, 0, -0.6), y(0, 1, 0), z(0.6, 0, 0.8);
  VekSurface* const pipe =
      m.factory->CreateCylinder(VekMathAxis({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 35, -100, 100, 0, Vek2PI);
  VekCircle* const profile = m.factory->CreateCircle(10, VekMathPlane(VekMathPoint() + 25 * x, x, z), 0, Vek2PI);
  VekSurface* const ring =
      m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis({}, x, y, z), 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, pipe, ring, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfPoints(), 2);
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
}

// A ball fits into an approximated pipe. A ring lies on one with its seam, and keeps within the resolution to both
// sides.
TEST(CurvedSections, TouchAPipeOnBothSidesOfASeam) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathAxis axis({}, x, y, z);
  constexpr double kPipe = 20, kRing = 1, kTube = 0.3, kAway = kPipe + kTube;
  VekSurface* const pipe = m.factory->CreateCylinder(axis, kPipe, -40, 80, 0, Vek2PI);
  const VekSurLimits limits = pipe->GetLimits();
  const double aside = std::sqrt(std::pow(kAway + m.factory->GetResolution(), 2) - kAway * kAway);
  const struct {
    VekSurface *pipe, *tool;
    double length;
  } cases[] = {
      {VekMathNurbsBipar(pipe, &limits, pipe->GetToleranceObject()).ConvertToNurbsSurface(m.factory),
       m.factory->CreateSphere(axis, kPipe), Vek2PI * kPipe},
      {pipe, m.factory->CreateTorus(VekMathAxis({kAway, kRing, 0}, -y, -z, x), kRing, 0, Vek2PI, kTube, 0, Vek2PI),
       2 * kRing * std::acos(1 - aside / kRing)},
  };
  for (const auto& c : cases) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, c.pipe, c.tool, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    EXPECT_NEAR(length, c.length, 0.01);
  }
}

// Four patches meet on the seam, in the only place that is touched. The search for it leads to both sides.
TEST(CurvedSections, TouchACornerOfPatchesOnASeamOnce) {
  const TestModel m;
  constexpr double kWide = 50, kNarrow = 3, kHeights[] = {10, 126, 147};
  const double around[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
  VekMathGridOfPoints poles(9, 3);
  std::vector<double> weights;
  for (int j = 0; j < 3; ++j)
    for (int i = 0; i < 9; ++i) {
      poles(i, j) = {kWide * around[i][0], kWide * around[i][1], kHeights[j]};
      weights.push_back(i % 2 == 0 ? 1 : std::sqrt(0.5));
    }
  VekSurface* const bottle = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}),
                                                           MakeKnots(1, {0, 10, 20}), 1, poles, weights.data());
  const VekMathVector x(1, 0, 0), along = VekMathVector(0, 1, 2) * std::sqrt(0.2);
  VekSurface* const pipe = m.factory->CreateCylinder(
      VekMathAxis({kWide + kNarrow, 0, kHeights[1]}, x, along ^ x, along), kNarrow, -20, 20, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, bottle, pipe, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 0);
  EXPECT_EQ(op->GetNumberOfPoints(), 1);
}

// Between the two seams lies a short part of the line.
TEST(CurvedSections, PassBothSeamsOfARingWithinAShortWay) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface *const ring = m.factory->CreateTorus(VekMathAxis(VekMathPoint(), x, y, z), 20, 0, Vek2PI, 5, 0, Vek2PI),
                    *const sheet = MakeSheet(m, VekMathPoint(0, 0.02, 0), x, (y + z) * std::sqrt(0.5));
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, ring, sheet, VekSkillRunNow));
  EXPECT_EQ(op->GetNumberOfCurves(), 4);
  while (op->NextCurve()) {
    const VekPCurve* const onRing = op->GetPCurve(0);
    for (const double share : {0., 0.5, 1.}) {
      VekCrvParam at;
      at.SetParam(share, onRing->GetLimits());
      EXPECT_TRUE(ring->GetLimits().IsContaining(onRing->GetSurParam(at), m.factory->GetResolution()));
    }
  }
}

// A line runs along one seam of a ring to where both meet, in the corner of a sheet. Rounding tells on which side of
// the seams it lies.
TEST(CurvedSections, EndWhereBothSeamsOfARingMeet) {
  const TestModel m;
  constexpr double kMajor = 57, kMinor = 38;
  for (int k = 205; k < 220; ++k) {
    SCOPED_TRACE(k);
    const VekMathTransformation turn(0.1 * k, VekMathLine({}, VekMathVector(1, 2, 3)));
    const VekMathPoint o = turn * VekMathPoint(150, 0, -95);
    const VekMathVector x = turn * VekMathVector(0, 0, 1), y = turn * VekMathVector(0, 1, 0);
    VekMathGridOfPoints poles(3, 3);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 3; ++j) poles(i, j) = o + (kMajor + kMinor - 50 * i) * x + 30 * j * y;
    const VekKnotVector knots = MakeKnots(2, {0, 10});
    VekSurface *const sheet = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr),
                      *const ring =
                          m.factory->CreateTorus(VekMathAxis(o, x, y ^ x, y), kMajor, 0, Vek2PI, kMinor, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ring, sheet, VekSkillRunNow));
    ASSERT_TRUE(op->NextCurve());
    EXPECT_NEAR(std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength(),
                VekPI * kMinor, 1e-3);
    EXPECT_FALSE(op->NextCurve());
  }
}

// A ball lies in a funnel that was approximated. That sways by less than can be told, also at a resolution of a
// hundredth of a micrometre.
TEST(CurvedSections, LieInAnApproximatedFunnelAtAFineResolution) {
  const TestModel m(0.01);
  constexpr double kRadius = 50, kSlope = VekPI / 4;
  const double height = kRadius / std::cos(kSlope);
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis({0, 0, height}, x, y, z), kRadius);
  const VekSurface* const funnel =
      m.factory->CreateCone(VekMathAxis({0, 0, 20}, x, y, z), 20, kSlope, 0, Vek2PI, -20 / std::cos(kSlope), 100);
  const VekSurLimits limits = funnel->GetLimits();
  VekSurface* const copy =
      VekMathNurbsBipar(funnel, &limits, funnel->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, ball, copy, VekSkillRunNow));
  EXPECT_EQ(CountContacts(*op, ball, Vek2PI * kRadius * std::cos(kSlope)), 1);
}

// Balls lie in a ring that was typed. Its seam touches them along a circle that passes their poles a hair beside these:
// there the angle on the ball turns at once.
TEST(CurvedSections, RunAlongASeamJustBesideAPole) {
  const TestModel m;
  const VekMathPoint o(13.1, -41.7, 8.3);
  const VekMathVector z(0.36, 0.48, 0.8), x(0.8, -0.6, 0), y = z ^ x;
  for (const double radius : {2, 3, 5, 8}) {
    VekSurface *const ring = MakeTyped(
                          m, m.factory->CreateTorus(VekMathAxis(o, x, y, z), 4 * radius, 0, Vek2PI, radius, 0, Vek2PI)),
                      *const ball = m.factory->CreateSphere(VekMathAxis(o + 4 * radius * x, x, y, z), radius);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ring, ball, VekSkillRunNow));
    ASSERT_GT(op->GetNumberOfCurves(), 0);
    while (op->NextCurve()) EXPECT_LE(op->GetEdgeCurve()->ComputeMaxGap(), 1e-3) << radius;
  }
}

// Balls that were typed lie in a ring. Both touch in a circle that sways around one seam of the ring and passes the
// other one.
TEST(CurvedSections, TouchARingAlongOneOfItsSeams) {
  const TestModel m;
  const VekMathPoint centre(1.41421, -5.47723, 2.64575);
  const VekMathVector z = VekMathVector(1, 2, 3) * (1 / std::sqrt(14)),
                      x = VekMathVector(2, -1, 0) * (1 / std::sqrt(5)), y = z ^ x;
  for (const double radius : {3, 5, 8, 10}) {
    VekSurface *const ring = m.factory->CreateTorus(VekMathAxis(centre, x, y, z), 4 * radius, 0, Vek2PI, radius, 0,
                                                    Vek2PI),
                      *const ball =
                          MakeTyped(m, m.factory->CreateSphere(VekMathAxis(centre + 4 * radius * x, x, y, z), radius));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ball, ring, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      ASSERT_TRUE(op->GetEdgeCurve()) << radius;
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    }
    EXPECT_NEAR(length, Vek2PI * radius, 0.01);
  }
}

// A ball that was typed closes a pipe, which ends in the circle where both touch. The ball sways along that, to both
// sides of the last patches that the pipe reaches.
TEST(CurvedSections, CloseAPipeWithATypedBall) {
  const TestModel m;
  const VekMathVector z = VekMathVector(1, 2, 3) * (1 / std::sqrt(14)),
                      x = VekMathVector(2, -1, 0) * (1 / std::sqrt(5)), y = z ^ x;
  const struct {
    VekMathPoint centre;
    double radius;
  } cases[] = {{{1.41421, -5.47723, 2.64575}, 15}, {{2.82843, -6, 2.64575}, 40}, {{3.4641, -6.32456, 2.64575}, 40}};
  for (const auto& [centre, radius] : cases) {
    const VekMathAxis axis(centre, x, y, z);
    VekSurface *const ball = MakeTyped(m, m.factory->CreateSphere(axis, radius)), *const pipe =
                                                                                      m.factory->CreateCylinder(
                                                                                          axis, radius, -2 * radius, 0,
                                                                                          0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ball, pipe, VekSkillRunNow));
    EXPECT_EQ(CountContacts(*op, ball, Vek2PI * radius, 0.01), 1) << radius;
  }
}

// An approximation sways by a small part of the resolution, and what was typed by a tenth of it. What lies in it or on
// it touches it as it touches the exact surface: once, and in one line as long as both.
TEST(CurvedSections, TouchApproximatedSurfacesAsExactOnes) {
  const TestModel m;
  const VekMathPoint o(13.1, -41.7, 8.3);
  const VekMathVector z(0.36, 0.48, 0.8), x(0.8, -0.6, 0), y = z ^ x;
  const auto at = [&](double a, double b, double c) { return o + a * x + b * y + c * z; };
  const auto approximate = [&](const VekSurface* exact) {
    const VekSurLimits limits = exact->GetLimits();
    return VekMathNurbsBipar(exact, &limits, exact->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
  };
  constexpr double kWide = 15.3, kNarrow = 2.9, kSlope = VekPI / 3;
  const VekMathVector ruling = std::cos(kSlope) * x + std::sin(kSlope) * z,
                      out = std::sin(kSlope) * x - std::cos(kSlope) * z;
  const double a = 0.6 * (kWide - kNarrow), b = 0.8 * (kWide - kNarrow);
  VekNurbsSurface *const ball = approximate(m.factory->CreateSphere(VekMathAxis(o, x, y, z), kWide)),
                         *const pipe =
                             approximate(m.factory->CreateCylinder(VekMathAxis(o, x, y, z), kWide, -20, 20, 0, Vek2PI)),
                         *const cone = approximate(
                             m.factory->CreateCone(VekMathAxis(o, -x, -y, z), kWide, kSlope, 0, Vek2PI, 0, 20));
  VekNurbsBiparData data = pipe->GetDefinition();
  for (double& number : data.points) number = 1e-4 * std::round(1e4 * number);
  pipe->SetDefinition(data);
  constexpr double kBend = 6;
  const double outline[][3] = {{10, 0, 1},
                               {5, 0, 1},
                               {0, 0, 1},
                               {-2.4853, 0, std::cos(VekPI / 8)},
                               {-4.2426, 1.7574, 1},
                               {-9.5459, 7.0607, 1},
                               {-14.8492, 12.364, 1}};
  VekMathGridOfPoints poles(7, 2);
  std::vector<double> weights;
  for (const int j : {0, 1})
    for (const int i : {0, 1, 2, 3, 4, 5, 6})
      poles(i, j) = {outline[i][0], outline[i][1], 60. * j}, weights.push_back(outline[i][2]);
  VekSurface* const sheet = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 10, 20, 30}, {2, 2}), MakeKnots(1, {0, 10}),
                                                          1, poles, weights.data());
  constexpr double kTop = 8.6603;  // a cone of 60 degrees
  VekMathGridOfPoints corners(3, 2);
  for (const int j : {0, 1}) {
    const double radius = j == 0 ? 35 : 40;
    corners(0, j) = {radius, 0, j * kTop}, corners(1, j) = {radius, radius, j * kTop};
    corners(2, j) = {0, radius, j * kTop};
  }
  const double turn[] = {1, std::sqrt(0.5), 1, 1, std::sqrt(0.5), 1};
  VekSurface* const seat =
      m.factory->CreateNurbsSurface(MakeKnots(2, {0, 10}), MakeKnots(1, {0, 10}), 1, corners, turn);
  const struct {
    const char* name;
    VekSurface *outer, *inner;
    int points;
    double length;
  } cases[] = {
      {"ball that fits into a pipe", pipe, m.factory->CreateSphere(VekMathAxis(o, x, y, z), kWide), 0, Vek2PI * kWide},
      {"ball in a ball", ball, m.factory->CreateSphere(VekMathAxis(at(a, b, 0), y, -x, z), kNarrow), 1, 0},
      {"ball in a pipe", pipe, m.factory->CreateSphere(VekMathAxis(at(a, b, 2), y, -x, z), kNarrow), 1, 0},
      {"pipe in a pipe", pipe,
       m.factory->CreateCylinder(VekMathAxis(at(a, b, 0), y, -x, z), kNarrow, -1, 30, 0, Vek2PI), 0, 21},
      {"roller on a cone", cone,
       m.factory->CreateCylinder(VekMathAxis(at(kWide, 0, 0) + kNarrow * out, y, ruling ^ y, ruling), kNarrow, 2, 5, 0,
                                 Vek2PI),
       0, 3},
      {"ball on a seat", seat,
       m.factory->CreateSphere(VekMathAxis({0, 0, 15 * std::sqrt(3)}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                               25 * std::sqrt(3)),
       0, VekPI / 2 * 37.5},
      {"ball in the bend of a sheet", sheet,
       m.factory->CreateSphere(VekMathAxis({0, kBend, 30}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), kBend), 0,
       VekPI / 4 * kBend},
  };
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSwapped ? ", swapped" : ""));
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? c.inner : c.outer, isSwapped ? c.outer : c.inner, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), c.points);
      EXPECT_EQ(op->GetNumberOfCurves(), 1 - c.points);
      double length = 0;
      while (op->NextCurve())
        length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
      EXPECT_NEAR(length, c.length, 1e-3);
    }
}

// Heights sway along a circle in which something typed is touched. It is told once, up to a seam, which it may meet at
// any angle, and past borders that it touches.
TEST(CurvedSections, TouchWhatWasTypedInOneCircle) {
  const TestModel m;
  const VekMathPoint o(13.1, -41.7, 8.3);
  const VekMathVector z(0.36, 0.48, 0.8), x(0.8, -0.6, 0), y = z ^ x;
  constexpr double kBall = 15.4, kRing = 13.6, kTube = 3, kStrip = 71. / 7;
  const struct {
    VekSurface *other, *touching;
    double radius;
  } cases[] = {{m.factory->CreateCylinder(VekMathAxis(o, x, y, z), kBall, -20, 20, 0, Vek2PI),
                m.factory->CreateSphere(VekMathAxis(o, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), kBall), kBall},
               {MakeSheet(m, o + kTube * z, x, y),
                m.factory->CreateTorus(VekMathAxis(o, x, y, z), kRing, 0, Vek2PI, kTube, 0, Vek2PI), kRing},
               {m.factory->CreateTorus(VekMathAxis(o, x, y, z), kStrip, 0, Vek2PI, kTube, 0, Vek2PI),
                MakeSheet(m, o + kTube * z, kStrip / 40 * x, y), kStrip}};
  for (const auto& c : cases) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, c.other, MakeTyped(m, c.touching), VekSkillRunNow));
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    EXPECT_NEAR(length, Vek2PI * c.radius, 1e-3);
  }
  // The end of a pipe whose weights have three decimals is round within the resolution. It stands in a funnel.
  auto* const pipe = static_cast<VekNurbsSurface*>(MakePipe(m, {}, 0, 30, 4));
  VekNurbsBiparData data = pipe->GetDefinition();
  for (double& weight : data.weights) weight = 1e-3 * std::round(1e3 * weight);
  pipe->SetDefinition(data);
  VekSurface* const funnel =
      m.factory->CreateCone(VekMathAxis({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 30, VekPI / 4, 0, Vek2PI, -20, 100);
  const std::unique_ptr<VekIntersectionSurSur> end(
      VekCreateIntersection(m.factory, m.newest, pipe, funnel, VekSkillRunNow));
  double round = 0;
  while (end->NextCurve())
    round += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(end->GetEdgeCurve()))->GetLength();
  EXPECT_NEAR(round, 60 * VekPI, 0.01);
}

// Half a ring stands on a shell, or on a plate, with both its edges, which were typed with three decimals.
TEST(CurvedSections, MeetBothEdgesOfHalfARing) {
  const TestModel m;
  constexpr double kRadius = 254, kTube = 30;
  const VekMathPoint o(13.1, -41.7, 8.3);
  const VekMathVector z(0.36, 0.48, 0.8), x(0.8, -0.6, 0), y = z ^ x;
  const VekMathAxis axis(o, x, y, z);
  VekPlane* const plate = m.factory->CreatePlane(VekMathPlane(o, x, y));
  VekSurface* const shell = m.factory->CreateCylinder(axis, kRadius, -500, 500, 0, Vek2PI);
  for (const bool isPlate : {false, true}) {
    SCOPED_TRACE(isPlate);
    const double low = isPlate ? 0 : -VekPIBY2;
    const VekSurface* const ring = m.factory->CreateTorus(axis, kRadius, 0, Vek2PI, kTube, low, low + VekPI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, isPlate ? plate : shell, MakeTyped(m, ring, 1e3), VekSkillRunNow));
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    EXPECT_NEAR(length, 4 * VekPI * kRadius, 0.01);
  }
}

// A pipe lies on a plate whose corners were typed: one end of it is 0.00003 too high.
TEST(CurvedSections, TouchAPlateThatTiltsByAHair) {
  const TestModel m;
  constexpr double kRadius = 254, kHalf = 500;
  VekMathGridOfPoints corners(2, 2);
  for (const int i : {0, 1})
    for (const int j : {0, 1})
      corners(i, j) = VekMathPoint((2 * i - 1) * kHalf, (2 * j - 1) * kHalf, i == 0 ? -4e-6 : 2.6e-5);
  const VekKnotVector knots = MakeKnots(1, {0, 2 * kHalf});
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, m.factory->CreateNurbsSurface(knots, knots, 0, corners, nullptr),
                            m.factory->CreateCylinder(VekMathAxis({0, 0, kRadius}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}),
                                                      kRadius, -2 * kHalf, 2 * kHalf, 0, Vek2PI),
                            VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfCurves(), 1);
  op->NextCurve();
  EXPECT_NEAR(std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength(),
              2 * kHalf, 1e-3);
}

// A ball of eight patches that was typed fits into a pipe. It sinks into it in places, and keeps off it in others, all
// by less than a tenth of the resolution.
TEST(CurvedSections, TouchATypedBallAllAround) {
  const TestModel m;
  constexpr double kAround[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}},
                   kProfile[][2] = {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}};
  for (const double radius : {254., 500.})
    for (int turns = 0; turns < 10; ++turns) {
      SCOPED_TRACE(testing::Message() << radius << ", " << turns);
      const VekMathTransformation turn(0.5 * turns, VekMathLine(VekMathPoint(3, 7, 1), VekMathVector(1, 2, 3)));
      VekMathGridOfPoints poles(9, 5);
      std::vector<double> weights;
      for (int j = 0; j < 5; ++j)
        for (int i = 0; i < 9; ++i) {
          const double r = radius * kProfile[j][0];
          const VekMathPoint exact = turn * VekMathPoint(r * kAround[i][0], r * kAround[i][1], radius * kProfile[j][1]);
          const auto type = [](double x) { return 1e-4 * std::round(1e4 * x); };
          poles(i, j) = VekMathPoint(type(exact[0]), type(exact[1]), type(exact[2]));
          weights.push_back((i % 2 ? std::sqrt(0.5) : 1) * (j % 2 ? std::sqrt(0.5) : 1));
        }
      VekSurface* const ball = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}),
                                                             MakeKnots(2, {0, 1, 2}, {2}), 1, poles, weights.data());
      const VekMathVector x = turn * VekMathVector(1, 0, 0), y = turn * VekMathVector(0, 1, 0);
      for (const double end : {100., 0.}) {
        VekSurface* const pipe =
            m.factory->CreateCylinder(VekMathAxis(turn * VekMathPoint(), x, y, x ^ y), radius, -1000, end, 0, Vek2PI);
        const std::unique_ptr<VekIntersectionSurSur> op(
            VekCreateIntersection(m.factory, m.newest, ball, pipe, VekSkillRunNow));
        double length = 0;
        while (op->NextCurve())
          length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
        EXPECT_LT(length, Vek2PI * radius + 0.01);
        if (end > 0) {  // else a part of it may lie beyond
          EXPECT_GT(length, Vek2PI * radius - 0.01);
        }
      }
    }
}

// A plate lies in the plane in which a shell is to be halved. As its corners were typed, it passes the seam of the
// shell at next to no angle.
TEST(CurvedSections, RunAlongASeamThatTheyPass) {
  const TestModel m;
  constexpr double kRadius = 500, kLength = 2000, kHalf = 3000;
  for (const auto& [low, high] :
       {std::pair(3.1e-5, -1.7e-5), {-4.48e-5, 3.41e-5}, {2.499e-4, -8.09e-5}, {2.177e-4, -7.85e-5}}) {
    SCOPED_TRACE(low);
    VekMathGridOfPoints corners(2, 2);
    for (const int i : {0, 1})
      for (const int j : {0, 1})
        corners(i, j) = VekMathPoint((2 * i - 1) * 2 * kRadius, j == 0 ? low : high, (2 * j - 1) * kHalf);
    VekSurface* const plate = m.factory->CreateNurbsSurface(MakeKnots(1, {0, 4 * kRadius}),
                                                            MakeKnots(1, {0, 2 * kHalf}), 0, corners, nullptr);
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, m.factory->CreateCylinder(VekMathAxis(), kRadius, 0, kLength, 0, Vek2PI), plate,
        VekSkillRunNow));
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    EXPECT_NEAR(length, 2 * kLength, 1e-3);
  }
}

// Mitred pipes cross in two ellipses. Where one of them was typed, the lines may miss each other by a hair on its seam.
// All of them still go on from each other.
TEST(CurvedSections, GoOnWhereAHairKeepsThemFromCrossing) {
  const TestModel m;
  constexpr double kRadius = 254, kHalf = 1500, kMitre = VekPI / 8;
  for (int i = 0; i < 12; ++i) {
    SCOPED_TRACE(i);
    const VekMathTransformation turn(0.5 * i, VekMathLine(VekMathPoint(3, 7, 1), VekMathVector(1, 2, 3)));
    const auto make = [&](double angle) {  // with its seam where they cross
      const VekMathVector x = turn * VekMathVector(0, 1, 0),
                          z = turn * VekMathVector(std::sin(angle), 0, std::cos(angle));
      return m.factory->CreateCylinder(VekMathAxis(turn * VekMathPoint(), x, z ^ x, z), kRadius, -kHalf, kHalf, 0,
                                       Vek2PI);
    };
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, MakeTyped(m, make(0)), make(kMitre), VekSkillRunNow));
    std::vector<VekMathPoint> ends;
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      ends.push_back(edge->EvalPoint(edge->GetStartLimit())), ends.push_back(edge->EvalPoint(edge->GetEndLimit()));
    }
    EXPECT_GT(ends.size(), 0u);
    for (const VekMathPoint& end : ends)
      EXPECT_GT(std::ranges::count_if(ends, [&](const VekMathPoint& x) { return x.DistanceTo(end) <= 1e-3; }), 1);
  }
}

// An O-ring lies in its groove a little aside. Converted to a free form, the groove has rounded edges, far smaller than
// the resolution. Over one of them the line turns back beside itself. A pipe touches an elbow as thick around a circle,
// and crosses it to both sides of that.
TEST(CurvedSections, PassApproximatedSurfacesAsExactOnes) {
  const TestModel m;
  constexpr double kRadius = 5, kAside = 0.25;
  VekMathSetOfPoints corners(3);
  corners[0] = {kRadius - 3, 0, 1}, corners[1] = {kRadius - 1, 0, 1}, corners[2] = {kRadius - 1, 0, 0};
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20}), 0, corners, nullptr);
  const VekSurface* const groove =
      m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  const VekSurface* const pipe =
      m.factory->CreateCylinder(VekMathAxis({50, 0, 0}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}), 25, -100, 100, 0, Vek2PI);
  const VekSurface* const ring = m.factory->CreateTorus(VekMathAxis({kAside, 0, 1}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                                                        kRadius, 0, Vek2PI, 1, 0, Vek2PI);
  const VekSurface* const elbow =
      m.factory->CreateTorus(VekMathAxis({100, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 50, 0, Vek2PI, 25, 0, Vek2PI);
  const auto measure = [&](const VekSurface* surface, const VekSurface* cutter) {
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, surface, cutter, VekSkillRunNow));
    double length = 0;
    while (op->NextCurve())
      length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    return length;
  };
  for (const auto& [surface, cutter] : {std::pair(groove, ring), std::pair(pipe, elbow)}) {
    const VekSurLimits limits = surface->GetLimits();
    const VekSurface* const converted =
        VekMathNurbsBipar(surface, &limits, surface->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
    EXPECT_NEAR(measure(converted, cutter), measure(surface, cutter), 10 * m.factory->GetResolution());
  }
}

// Lines of a typed seat are off the plug by what typing has moved. Beside their corners, both surfaces are nearly one.
TEST(CurvedSections, OfTypedSeatsAreAsLongAsOfExactOnes) {
  const TestModel m;
  const struct {
    double bore, width, slope;
    int corners;
  } cases[] = {{20, 20, 1, 4}, {10, 20, 0.6, 3}};
  for (const auto& c : cases) {
    const double top = c.bore + c.width, height = c.width * c.slope;
    const VekMathPoint outline[] = {{c.bore, 0, -20}, {c.bore, 0, 0}, {top, 0, height}, {top + 10, 0, height}};
    VekMathSetOfPoints corners(c.corners);
    std::vector<double> knots;
    for (int i = 0; i < c.corners; ++i) corners[i] = outline[i], knots.push_back(10 * i);
    VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, knots), 0, corners, nullptr);
    const VekSurface* const seat =
        m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
    const VekSurface* const plug = m.factory->CreateCone(VekMathAxis({0.05, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                                                         c.bore, std::atan(c.slope), 0, Vek2PI, -10, 40);
    double lengths[2] = {};
    for (const int k : {0, 1}) {
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, k == 0 ? seat : MakeTyped(m, seat), plug, VekSkillRunNow));
      while (op->NextCurve())
        lengths[k] +=
            std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
    }
    EXPECT_NEAR(lengths[1], lengths[0], 0.005 * lengths[0]);
  }
}

// A ball in a groove of its radius touches it along an arc, which ends in a pole of the ball. There a wall begins that
// goes on along the axis of the ball.
TEST(CurvedSections, EndInAPoleBesideAWallAlongTheAxis) {
  const TestModel m;
  constexpr double kRadius = 15, kFar = 60;
  const VekMathPoint o(13.7, -5.1, 88.3);
  const VekMathVector x(std::cos(0.7), std::sin(0.7), 0), up(0, 0, 1),
      y = std::cos(0.4) * (up ^ x) + std::sin(0.4) * up, z = x ^ y;
  const double rises[][2] = {{0, 0}, {0, 10}, {0, 20}, {kRadius, 20}, {kRadius, 20 + kRadius}};
  const double weights[] = {1, 1, 1, std::sqrt(0.5), 1};
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles.Set(i, o + (kFar + rises[i][0]) * x + rises[i][1] * z);
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 1, 2}, {2}), 1, poles, weights);
  VekSurface* const groove =
      m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(o, x, y, z), 0, Vek2PI);
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(o + kFar * x + (20 + kRadius) * z, x, y, z), kRadius);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, groove, ball, VekSkillRunNow));
  ASSERT_TRUE(op->NextCurve());
  const VekEdgeCurve* const edge = op->GetEdgeCurve();
  ASSERT_TRUE(edge);
  EXPECT_NEAR(std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength(), kRadius * VekPIBY2,
              1e-3);
  EXPECT_FALSE(op->NextCurve());
}

// The edge of a bent sheet passes the tip of a cone. Its upright wall cuts that in two rulings, each of which keeps its
// angle on the cone up to the tip.
TEST(CurvedSections, KeepTheirAngleUpToATipOnAnEdge) {
  const TestModel m;
  constexpr double kRadius = 30, kSlope = VekPI / 3;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface *const sheet = MakeBent(m, {{0, -20, 10}, {0, 0, 0}, {0, 0, 50}}, x, -50, 50),
                    *const cone = m.factory->CreateCone(VekMathAxis({0, 0, kRadius * std::tan(kSlope)}, x, y, z),
                                                        kRadius, kSlope, 0, Vek2PI, -kRadius / std::cos(kSlope), 40);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheet, cone, VekSkillRunNow));
  ASSERT_EQ(op->GetNumberOfCurves(), 2);
  while (op->NextCurve()) {
    const VekPCurve* const onCone = op->GetPCurve(cone);
    EXPECT_NEAR(onCone->GetSurParam(onCone->GetStartLimit()).GetParamU(),
                onCone->GetSurParam(onCone->GetEndLimit()).GetParamU(), 1e-3);
  }
}

// A cone touches what was turned with its tip alone. On a shoulder its other half would lie along the neck, which hides
// nothing. In the waist of an hourglass both parts of that are touched, in one place.
TEST(CurvedSections, TouchTheTipOfAConeOnce) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const struct {
    VekMathPoint profile[3];
    VekMathAxis axis;
  } cases[] = {{{{35, 0, 5}, {50, 0, 20}, {50, 0, 40}}, VekMathAxis({50, 0, 20}, y, z, x)},
               {{{40, 0, 0}, {0, 0, 20}, {40, 0, 40}}, VekMathAxis({0, 0, 20}, x, y, z)}};
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(&c - cases);
      VekMathSetOfPoints poles(3);
      for (int i = 0; i < 3; ++i) poles.Set(i, c.profile[i]);
      VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 1, 2}, {1}), 0, poles, nullptr);
      VekSurface *const turned =
                            m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI),
                        *const cone = m.factory->CreateCone(c.axis, 0, VekPI / 4, 0, Vek2PI, 0, 40);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? cone : turned, isSwapped ? turned : cone, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 1);
      EXPECT_FALSE(op->NextCurve());
    }
}

// Cones with one half, the other one or both have their tip in a sheet, or in what lies at a distance from one. Along
// their axis it cuts them in rulings that end in the tip, and once more on an edge, however near that is. Across the
// axis it touches the tip.
TEST(CurvedSections, EndInTheTipOfBothHalvesOfACone) {
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const double halves[][2] = {{0, 15}, {-10, 0}, {-10, 15}};
  for (const double edge : {0.004, 8.})
    for (const bool isOffset : {false, true})
      for (const auto& [low, high] : halves) {
        SCOPED_TRACE(testing::Message() << edge << (isOffset ? ", offset, " : ", ") << low << " to " << high);
        const TestModel m;
        VekMathGridOfPoints poles(3, 2);
        for (const int i : {0, 1, 2})
          for (const int j : {0, 1})
            poles(i, j) = VekMathPoint(i == 0 ? -40 : i == 1 ? edge : 40, 80 * j - 37, isOffset ? -2 : 0);
        VekSurface* sheet =
            m.factory->CreateNurbsSurface(MakeKnots(1, {0, 20, 80}, {1}), MakeKnots(1, {0, 80}), 0, poles, nullptr);
        if (isOffset)
          sheet = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
              2, sheet, sheet->GetLimits());
        const auto cut = [&](const VekMathAxis& axis, int points, int curves, double length) {
          VekSurface* const cone = m.factory->CreateCone(axis, 0, VekPI / 4, 0, Vek2PI, low, high);
          const std::unique_ptr<VekIntersectionSurSur> op(
              VekCreateIntersection(m.factory, m.newest, cone, sheet, VekSkillRunNow));
          EXPECT_EQ(op->GetNumberOfPoints(), points);
          EXPECT_EQ(op->GetNumberOfCurves(), curves);
          while (op->NextCurve())
            length -=
                std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength();
          EXPECT_NEAR(length, 0, 1e-3);
        };
        cut(VekMathAxis(VekMathPoint(), y, z, x), 0, (high > 0 ? 4 : 0) + (low < 0 ? 2 : 0), 2 * (high - low));
        cut(VekMathAxis(VekMathPoint(), x, y, z), 1, 0, 0);
      }
}

// A cone stands with its tip on the pole of a quarter of a ball. There the pole has any longitude, not only those of
// the quarter.
TEST(CurvedSections, TouchThePoleOfAPartOfABall) {
  constexpr double kRadius = 20;
  for (const double turn : {0., 0.3, 0.6, 1.2}) {
    const TestModel m;
    const VekMathVector x(std::cos(turn), std::sin(turn), 0),
        y = VekMathVector(-0.6 * x[1], 0.6 * x[0], 0.8), z = x ^ y, axis = 0.6 * x + 0.8 * z, side = 0.8 * x - 0.6 * z;
    const VekMathPoint o(13.7, -5.1, 88.3);
    VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(o, x, y, z), kRadius, 0, VekPIBY2);
    VekSurface* const cone = m.factory->CreateCone(VekMathAxis(o + kRadius * z, side, axis ^ side, axis), 0, VekPI / 4,
                                                   0, Vek2PI, 0, kRadius);
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(testing::Message() << turn << (isSwapped ? ", exchanged" : ""));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, isSwapped ? cone : ball, isSwapped ? ball : cone, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 1);
      EXPECT_EQ(op->GetNumberOfCurves(), 0);
    }
  }
}

// A sheet along the axis leads through the poles of a quarter of a ball, and through the tip of one of a cone, with
// angles that neither of them has. These places have any angle.
TEST(CurvedSections, TouchPolesWithAnglesBeyondTheLimits) {
  const TestModel m;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const sheet = MakeSheet(m, VekMathPoint(), (x - y) * std::sqrt(0.5), z);
  const struct {
    VekSurface* cutter;
    int points;
  } cases[] = {{m.factory->CreateSphere(VekMathAxis(), 10, 0, VekPIBY2), 2},
               {m.factory->CreateCone(VekMathAxis(), 0, VekPI / 4, 0, VekPIBY2, 0, 20), 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, c.cutter, sheet, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), c.points);
    EXPECT_EQ(op->GetNumberOfCurves(), 0);
  }
}

// Sectors of one dome share ground where their angles overlap, an edge where they adjoin, and otherwise the pole.
TEST(CurvedSections, SectorsOfADomeShareItsPole) {
  const TestModel m;
  constexpr double kRadius = 40, kProfile[][2] = {{0, 40}, {40, 40}, {40, 0}, {40, -10}, {40, -20}};  // with a rim
  const double weights[] = {1, std::sqrt(0.5), 1, 1, 1}, degree = VekPI / 180;
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles[i] = VekMathPoint(kProfile[i][0], 0, kProfile[i][1]);
  VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 40, 60}, {2}), 1, poles, weights);
  for (const double turn : {90., 180., 270.})
    for (const double low : {0., 90., 200., 300.}) {
      SCOPED_TRACE(testing::Message() << "dome up to " << turn << ", sector from " << low);
      constexpr double kWidth = 45;
      VekSurface *const dome = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0,
                                                                  turn * degree),
                        *const sector = m.factory->CreateSphere(VekMathAxis(), kRadius, low * degree,
                                                                (low + kWidth) * degree, 0, VekPIBY2);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, dome, sector, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfSurfaces(), low < turn);
      EXPECT_EQ(op->GetNumberOfCurves(), low == turn);
      EXPECT_EQ(op->GetNumberOfPoints(), low > turn);
    }
}

// A part of a ball begins on the seam of the whole one, and its pole was typed just beside the true one.
TEST(CurvedSections, ShareGroundBesideASeamUpToATypedPole) {
  const TestModel m;
  constexpr double kRadius = 254;
  VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(), kRadius);
  const VekSurface* const part = m.factory->CreateSphere(VekMathAxis(), kRadius, 0, VekPIBY2, VekPI / 6, VekPIBY2);
  for (const double aside : {0., 3e-5, -3e-5, 5e-4}) {
    SCOPED_TRACE(aside);
    auto* const typed = static_cast<VekNurbsSurface*>(MakeTyped(m, part));
    VekNurbsBiparData data = typed->GetDefinition();
    for (size_t i = 0; i < data.points.size(); i += 3)
      if (data.points[i + 2] == kRadius && data.points[i] == 0 && data.points[i + 1] == 0)
        data.points[i] = aside, data.points[i + 1] = -aside;
    typed->SetDefinition(data);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, ball, typed, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    EXPECT_EQ(op->GetNumberOfPoints() + op->GetNumberOfCurves(), 0);
  }
}

// Cones whose axes are at right angles touch along a ruling, up to its end.
TEST(CurvedSections, TouchAConeAlongAWholeRuling) {
  const TestModel m;
  const VekMathVector x(0.8, 0.6, 0), y(0, 0, 1);
  constexpr double kLength = 20;
  VekSurface *const standing = m.factory->CreateCone(VekMathAxis(), 0, VekPI / 4, 0, Vek2PI, 0, kLength),
                    *const lying =
                        m.factory->CreateCone(VekMathAxis({}, x, y, x ^ y), 0, VekPI / 4, 0, Vek2PI, 0, kLength);
  for (const bool isSwapped : {false, true}) {
    SCOPED_TRACE(isSwapped);
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, isSwapped ? lying : standing, isSwapped ? standing : lying, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfPoints(), 0);
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    EXPECT_NEAR(std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength(),
                kLength, 1e-3);
  }
}

// A part of a pipe as a free form lies on an exact one that is shorter, and on its seam, or begins there.
TEST(CurvedSections, ShareGroundOnBothSidesOfASeam) {
  const TestModel m;
  constexpr double kRadius = 10, kBehind = 0.5, kShared = 25, kTurn = 2.4;
  const VekMathVector first = VekMathVector(2, 2, 1) * (1 / 3.), second = VekMathVector(-2, 1, 2) * (1 / 3.),
                      x = std::cos(kTurn) * first + std::sin(kTurn) * second, z = first ^ second, y = z ^ x;
  const VekMathPoint o(3, -8, 5);
  VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis(o, x, y, z), kRadius, -20, 20, 0, Vek2PI);
  for (const double before : {1., 0.})
    for (const int low : {0, 1}) {  // column of the lower ends
      VekMathGridOfPoints poles(3, 2);
      const double half = 0.5 * (before + kBehind), weight = std::cos(half);
      for (int i = 0; i < 3; ++i) {
        const double angle = -before + half * i, far = i == 1 ? kRadius / weight : kRadius;
        for (const int j : {0, 1})
          poles(i, j) = o + far * std::cos(angle) * x + far * std::sin(angle) * y + (j == low ? 20 - kShared : 30) * z;
      }
      const double weights[] = {1, weight, 1, 1, weight, 1};
      VekSurface* const part =
          m.factory->CreateNurbsSurface(MakeKnots(2, {0, 15}), MakeKnots(1, {0, 35}), 1, poles, weights);
      for (const bool isSwapped : {false, true}) {
        SCOPED_TRACE(testing::Message() << before << ", " << low << (isSwapped ? ", exchanged" : ""));
        const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
            m.factory, m.newest, isSwapped ? part : pipe, isSwapped ? pipe : part, VekSkillRunNow));
        EXPECT_EQ(op->GetNumberOfPoints() + op->GetNumberOfCurves(), 0);
        const int faces = before > 0 ? 2 : 1;
        ASSERT_EQ(op->GetNumberOfSurfaces(), faces);
        double length = 0;
        while (op->NextSurface()) {
          short *senses = nullptr, onFirst = 0, onSecond = 0;
          const VekListPtrVekEdgeCurve edges = op->GetSurfaceBoundaries(&senses, &onFirst, &onSecond);
          EXPECT_EQ(edges.Size(), 4);
          for (int i = 1; i <= edges.Size(); ++i)
            length += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edges[i]))->GetLength();
        }
        EXPECT_NEAR(length, 2 * kRadius * (before + kBehind) + 2 * faces * kShared, 1e-3);
      }
    }
}

// An imported ball with a dent in one of its patches, on an exact one or half of it. The dent is a hole of what they
// share. The borders of the exact one go around that, and so does the other seam where it meets them.
TEST(CurvedSections, ShareABallAroundADent) {
  const TestModel m;
  constexpr double kRadius = 10;
  constexpr int kTurn = 6, kHeight = 4;  // patches
  const VekMathPoint o(3, -8, 5);
  const VekMathVector x(0.6, 0.8, 0), y(-0.8, 0.6, 0), z(0, 0, 1);
  VekMathGridOfPoints poles(2 * kTurn + 1, 2 * kHeight + 1);
  std::vector<double> weights, knots[2] = {{0, 1, 2, 3, 4, 5, 6}, {0, 1, 2, 3, 4}};
  for (int j = 0; j <= 2 * kHeight; ++j)
    for (int i = 0; i <= 2 * kTurn; ++i) {
      const double angle = i * VekPI / kTurn, height = j * VekPIBY2 / kHeight - VekPIBY2,
                   w[] = {i % 2 ? std::cos(VekPI / kTurn) : 1, j % 2 ? std::cos(VekPIBY2 / kHeight) : 1},
                   depth = i == 5 && j == 5 ? 3 : 0, away = (kRadius / w[1] - depth) * std::cos(height) / w[0];
      poles(i, j) =
          o + away * std::cos(angle) * x + away * std::sin(angle) * y + (kRadius / w[1] - depth) * std::sin(height) * z;
      weights.push_back(w[0] * w[1]);
    }
  VekSurface* const imported = m.factory->CreateNurbsSurface(
      MakeKnots(2, knots[0], {2, 2, 2, 2, 2}), MakeKnots(2, knots[1], {2, 2, 2}), 1, poles, weights.data());
  const double half = kRadius * VekPI, hole = half / 2 + half / 3 * (1 + std::sqrt(0.5));
  const struct {
    VekMathVector pole, seam;
    double turn;
    int faces;
    double border, around;
  } cases[] = {{z, x, Vek2PI, 1, 2 * half, hole},  {z, -y, Vek2PI, 2, 4 * half, hole},
               {-z, x, Vek2PI, 1, 2 * half, hole}, {y, x, Vek2PI, 1, 4 * half, hole},
               {y, z, VekPI, 1, 2 * half, 0},      {-y, z, VekPI, 1, 2 * half, hole},
               {x, z, VekPI, 1, 2 * half, 0}};
  for (const auto& c : cases)
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(&c - cases);
      VekSurface* const ball =
          m.factory->CreateSphere(VekMathAxis(o, c.seam, c.pole ^ c.seam, c.pole), kRadius, 0, c.turn);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isSwapped ? imported : ball, isSwapped ? ball : imported, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      EXPECT_EQ(op->GetNumberOfSurfaces(), c.faces);
      const auto measure = [](const VekEdgeCurve* edge) {
        return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
      };
      double border = 0, around = 0;
      while (op->NextCurve()) around += measure(op->GetEdgeCurve());
      while (op->NextSurface()) {
        short *senses = nullptr, onFirst = 0, onSecond = 0;
        const VekListPtrVekEdgeCurve edges = op->GetSurfaceBoundaries(&senses, &onFirst, &onSecond);
        for (int i = 1; i <= edges.Size(); ++i) border += measure(edges[i]);
      }
      EXPECT_NEAR(around, c.around, 1e-3);
      EXPECT_NEAR(border, c.border, 1e-3);
    }
}

// Two imported patches side by side, up to the tip of a cone. One of them has a dent.
TEST(CurvedSections, ShareGroundUpToTheTipOfACone) {
  const TestModel m;
  constexpr double kRadius = 10, kLength = 20, kPatch = VekPI / 3;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathPoint o(3, -8, 5);
  VekMathGridOfPoints poles(5, 3);
  std::vector<double> weights;
  for (int j = 0; j < 3; ++j)
    for (int i = 0; i < 5; ++i) {
      const double weight = i % 2 ? std::cos(kPatch / 2) : 1, angle = 1 + i * kPatch / 2,
                   away = 0.5 * j * kRadius / weight - (i == 3 && j == 1 ? 2 : 0);
      poles(i, j) = o + away * std::cos(angle) * x + away * std::sin(angle) * y + 0.5 * j * std::sqrt(300) * z;
      weights.push_back(weight);
    }
  VekSurface *const imported = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2}, {2}), MakeKnots(2, {0, 1}), 1,
                                                             poles, weights.data()),
                    *const cone = m.factory->CreateCone(VekMathAxis(o + std::sqrt(300) * z, x, y, z), kRadius, kPatch,
                                                        0, Vek2PI, -kLength, kLength);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, cone, imported, VekSkillRunNow));
  ASSERT_TRUE(op->NextSurface());
  short *senses = nullptr, onFirst = 0, onSecond = 0;
  const VekListPtrVekEdgeCurve edges = op->GetSurfaceBoundaries(&senses, &onFirst, &onSecond);
  double border = 0;
  for (int i = 1; i <= edges.Size(); ++i)
    border += std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edges[i]))->GetLength();
  EXPECT_NEAR(border, 2 * kLength + kRadius * kPatch, 1e-3);
  EXPECT_FALSE(op->NextSurface());
}

// A cone lies just under the edge of a table, which leads past its tip.
TEST(CurvedSections, ConesTouchTheEdgeOfATable) {
  const TestModel m;
  const double r = std::sqrt(0.5);
  VekSurface* const cone = m.factory->CreateCone(
      VekMathAxis(VekMathPoint(5, 0, 0), VekMathVector(r, 0, r), VekMathVector(0, 1, 0), VekMathVector(-r, 0, r)), 0,
      0.25 * VekPI, 0, Vek2PI, 0, 40);
  for (const double gap : {0., 0.0003, 0.0009}) {
    SCOPED_TRACE(gap);
    VekSurface* const table = MakeSheet(m, VekMathPoint(0, 40, -gap), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, table, cone, VekSkillRunNow));
    ASSERT_EQ(op->GetNumberOfCurves(), 1);
    op->NextCurve();
    const std::unique_ptr<VekMassProperties1D> length(CreateMassProperties1DVORNE(op->GetEdgeCurve()));
    EXPECT_NEAR(length->GetLength(), 40, 0.01);
  }
}

// A slide runs out level, exactly where a pipe lies on its end: two lines meet there at an angle. Rounding must not
// make one of them that turns.
TEST(CurvedSections, MeetAtAnAngleOnABorder) {
  const TestModel m;
  const VekMathVector x(0.6, 0.8, 0), y(0, 0, 1), z = x ^ y;
  for (int k = 20; k < 60; ++k) {
    SCOPED_TRACE(k);
    const VekMathPoint origin(0.1 * k, 3, 1);
    const double bend = 0.01 + 0.0002 * (k % 7), beside = 5 + 0.15 * k;
    VekSurface* const slide = MakeSplineSurface(
        m.factory,
        [&](double u, double v) {
          const double before = 20 * (u - 1);
          return origin + x * before + y * (40 * v - beside) + z * (bend * before * before - 10);
        },
        20, 40, 4, 4);
    VekSurface* const pipe = m.factory->CreateCylinder(VekMathAxis(origin, y, z, x), 10, -100, 100, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, slide, pipe, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 2);
  }
}

// A free form continues a pipe smoothly, a hair beside its end. It passes the pipe's cylinder farther on, where the
// pipe has ended: so all that they share is the border.
TEST(CurvedSections, EndAtASmoothNeighbour) {
  const TestModel m;
  struct Case {
    double size, bend, gap, step;
    int places;
  };
  for (const Case& c : {Case{10, 0.25, 3e-4, -2e-4, 19}, Case{20, -0.5, -3e-4, 2e-4, 15}})
    for (const bool isReversed : {false, true}) {
      SCOPED_TRACE(testing::Message() << "size " << c.size << (isReversed ? ", reversed" : ""));
      const auto getPlace = [&](double u, double v) {
        const double x = c.gap + c.size * (isReversed ? 1 - u : u), share = x / c.size,
                     radius = c.size * (1 + share * share * share * c.bend * (v + 0.1 * std::sin(3 * v))) + c.step;
        return VekMathPoint(x, radius * std::cos(v), radius * std::sin(v));
      };
      VekSurface *const pipe = m.factory->CreateCylinder(VekMathAxis({}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), c.size,
                                                         -c.size, 0, 0, 1),
                        *const next = MakeSplineSurface(m.factory, getPlace, c.size, c.size, c.places, c.places);
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, pipe, next, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      EXPECT_EQ(CountContacts(*op, pipe, c.size), 1);
    }
}

// The offset of a sheet without width leaps from one side to the other: no halving of a line comes to an end there.
TEST(CurvedSections, OfASheetThatLeapsEnd) {
  const TestModel m;
  const std::string isHigh = "0111000 1101011 1001110 1010011 0011100 1010001 0111001";
  VekMathGridOfPoints poles(7, 7);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 7; ++j) poles(i, j) = VekMathPoint(i, 0, isHigh[static_cast<size_t>(8 * i + j)] - '0');
  VekSurface* const base =
      m.factory->CreateNurbsSurface(MakeKnots(3, {0, 1, 2, 3, 4}), MakeKnots(2, {0, 1, 2, 3, 4, 5}), 0, poles, nullptr);
  VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(
      -1.68881, base, base->GetLimits());
  const VekMathAxis axis(VekMathPoint(-2, 0, 1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0),
                         VekMathVector(0, 0, 1));
  VekSurface* const cone = m.factory->CreateCone(axis, 3, 0.25 * VekPI, 0, Vek2PI, -9, 15);
  EXPECT_THROW(VekCreateIntersection(m.factory, m.newest, offset, cone, VekSkillRunNow), VekError::ThrowSmartPtr);
}
