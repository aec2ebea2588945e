/*
 * Builds one part out of surfaces, curves and points that touch, coincide or share axes in many
 * ways, and builds it twice: along the coordinate axes and in a turned frame. Coordinates are
 * given in the frame of the part and carried over by At and Along, so both parts should give the
 * same answers to measurements. AreAlike compares such answers and Tell prints them. Surfaces have
 * to be made before curves, since some curves lie on surfaces found by name.
 */
#include "AlignedModels.h"

#include <algorithm>
#include <sstream>
#include <stdexcept>

#include "MakeKnots.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

AlignedPart::AlignedPart(VekGeoFactory* factory, const VekMathAxis& frame) : frame(frame) {
  MakeSurfaces(factory), MakeCurves(factory);
  points = {{"centre of the foot", At(0, 0, 0)},    {"on the axis", At(0, 0, 20)},
            {"centre of the dome", At(0, 0, 30)},   {"pole of the dome", At(0, 0, 40)},
            {"far up the axis", At(0, 0, 100)},     {"on the seam of the boss", At(10, 0, 20)},
            {"across the seam", At(-10, 0, 20)},    {"where boss and dome meet", At(0, 10, 30)},
            {"corner of the plate", At(50, 30, 0)}, {"on the edge of the plate", At(50, 0, 0)},
            {"beside the plate", At(60, 0, 0)},     {"on the spine of the ring", At(10, 0, 10)}};
  // A null result of the factory stops the construction with the name of the shape, rather than
  // causing a crash in a later test.
  for (const auto& [name, surface] : surfaces)
    if (!surface) throw std::logic_error("no " + name);
  for (const auto& [name, curve] : curves)
    if (!curve) throw std::logic_error("no " + name);
}

// Turns a direction only; the origin of the frame is left out.
VekMathVector AlignedPart::Along(double x, double y, double z) const {
  return x * frame.GetFirstDirection() + y * frame.GetSecondDirection() + z * frame.GetThirdDirection();
}

void AlignedPart::MakeSurfaces(VekGeoFactory* factory) {
  const VekMathVector x = Along(1, 0, 0), y = Along(0, 1, 0), z = Along(0, 0, 1);
  const auto add = [&](const char* name, VekSurface* surface) { surfaces.push_back({name, surface}); };
  const auto axis = [](const VekMathPoint& origin, const VekMathVector& third, const VekMathVector& first) {
    // The second direction is third ^ first, which makes the frame right-handed. The two given
    // vectors must be perpendicular.
    return VekMathAxis(origin, first, third ^ first, third);
  };
  const auto plane = [&](const VekMathPoint& centre, const VekMathVector& u, const VekMathVector& v, double width,
                         double height) {
    VekPlane* const made = factory->CreatePlane(VekMathPlane(centre, u, v));
    // Width and height are measured from the centre to both sides: 50 and 30 make a plate of 100
    // by 60.
    made->SetLimits(VekSurLimits(-width, -height, width, height, made->GetParamReference()));
    return made;
  };
  const auto cylinder = [&](const VekMathAxis& about, double radius, double height, double turn = Vek2PI) {
    return factory->CreateCylinder(about, radius, 0, height, 0, turn);
  };
  const VekMathAxis up = axis(At(0, 0, 0), z, x), dome = axis(At(0, 0, 30), z, x);
  // A plate with a wall that touches the boss, and a rib with a round back.
  add("plate", plane(At(0, 0, 0), x, y, 50, 30));
  add("endless middle plane", factory->CreatePlane(VekMathPlane(At(0, 0, 0), x, z)));
  // Lies at x = 10, so it touches the boss of radius 10 along one line.
  add("wall", plane(At(10, 0, 20), y, z, 30, 20));
  add("side of the rib", plane(At(30, 5, 10), x, z, 20, 10));
  // Uses -z, so that the cross products of both sides, -y at y = 5 and y at y = -5, point into the
  // rib.
  add("other side of the rib", plane(At(30, -5, 10), x, -z, 20, 10));
  // The half turn starts at y and passes over z to -y. Radius 5 is half the thickness of the rib,
  // so the back joins both sides smoothly at height 20.
  add("back of the rib", cylinder(axis(At(10, 0, 20), x, y), 5, 40, VekPI));
  // A boss that is bored lengthwise and across, with a dome on top, and what rounds and seals its foot.
  add("boss", cylinder(up, 10, 30));
  // The same points as the boss, but with the axis running down and the seam at y instead of x.
  add("boss, upside down", cylinder(axis(At(0, 0, 30), -z, y), 10, 30));
  add("bore", cylinder(up, 5, 30));
  add("cross bore", cylinder(axis(At(-20, 0, 20), x, z), 5, 40));
  // Along a generatrix at 45 degrees, 10 sqrt(2) is the length over which the radius changes by
  // 10, so the cone reaches from its apex to the edge of the boss.
  add("countersink", factory->CreateCone(up, 10, VekPI / 4, 0, Vek2PI, -10 * std::sqrt(2), 0));
  add("dome", factory->CreateSphere(dome, 10, 0, Vek2PI, 0, VekPIBY2));
  add("ball", factory->CreateSphere(dome, 10));
  add("small ball", factory->CreateSphere(axis(At(0, 0, 20), x, y), 5));
  // The quarter of the tube from pi to 1.5 pi leads from radius 10 at height 5 to radius 15 at
  // height 0. It thus meets the boss and the plate smoothly.
  add("rounding", factory->CreateTorus(axis(At(0, 0, 5), z, x), 15, 0, Vek2PI, 5, VekPI, 1.5 * VekPI));
  add("ring", factory->CreateTorus(axis(At(0, 0, 10), z, x), 10, 0, Vek2PI, 5, 0, Vek2PI));
  // Shapes that other kinds of geometry could carry, too.
  VekCurve* const arc = factory->CreateCircle(5, VekMathPlane(At(10, 0, 20), x, z), 0, VekPI);
  // A half circle turned about the axis gives part of the ring's kind, with radii 10 and 5. Drawn
  // along y, it gives part of a cylinder of radius 5.
  add("turned arc", factory->CreateRevolutionSurface(arc, arc->GetLimits(), up, 0, VekPI));
  add("drawn arc", factory->CreateTabulatedCylinder(arc, arc->GetLimits(), y, -20, 20));
  // A dimple that lies on the plate along its borders, and what is 5 above it.
  const VekKnotVector knots = MakeKnots(3, {0, 20, 40});
  VekMathGridOfPoints poles(5, 5);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 5; ++j)
      poles(i, j) = At(knots.ParameterAssociatedToVertexRank(i + 1) - 20,
                       knots.ParameterAssociatedToVertexRank(j + 1) - 20, i == 2 && j == 2 ? 20 : 0);
  VekSurface* const dimple = factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  add("dimple", dimple);
  add("offset of the dimple", VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(
                                  5, dimple, dimple->GetLimits()));
}

void AlignedPart::MakeCurves(VekGeoFactory* factory) {
  const VekMathVector x = Along(1, 0, 0), y = Along(0, 1, 0), z = Along(0, 0, 1);
  const auto add = [&](const std::string& name, VekCurve* curve) { curves.push_back({name, curve}); };
  const auto circle = [&](double radius, const VekMathPoint& centre, const VekMathVector& u, const VekMathVector& v,
                          double turn = Vek2PI) {
    return factory->CreateCircle(radius, VekMathPlane(centre, u, v), 0, turn);
  };
  add("axis", factory->CreateLine(At(0, 0, 0), At(0, 0, 30)));
  add("endless axis", factory->CreateLine(At(0, 0, 0), VekMathDirection(z)));
  add("diameter of the dome", factory->CreateLine(At(-10, 0, 30), At(10, 0, 30)));
  add("slanting diameter", factory->CreateLine(At(-10, -10, 20), At(10, 10, 40)));
  add("line over the pole", factory->CreateLine(At(-50, 0, 40), At(50, 0, 40)));
  add("seam of the boss", factory->CreateLine(At(10, 0, 0), At(10, 0, 30)));
  // Runs against the seam and shares with it the heights from 15 to 30.
  add("line along that seam", factory->CreateLine(At(10, 0, 50), At(10, 0, 15)));
  add("middle of the plate", factory->CreateLine(At(-50, 0, 0), At(50, 0, 0)));
  add("edge of the plate", factory->CreateLine(At(50, -30, 0), At(50, 30, 0)));
  add("diagonal of the plate", factory->CreateLine(At(-50, -30, 0), At(50, 30, 0)));
  add("edge of the boss", circle(10, At(0, 0, 30), x, y));
  // Exchanging the two directions reverses the sense of rotation and moves the start to y.
  add("the same backwards", circle(10, At(0, 0, 30), y, x));
  add("quarter of it", circle(10, At(0, 0, 30), x, y, VekPIBY2));
  add("spine of the ring", circle(10, At(0, 0, 10), x, y));
  add("circle of holes", circle(20, At(0, 0, 0), x, y));
  add("meridian of the dome", circle(10, At(0, 0, 30), x, z));
  add("slanting great circle", circle(10, At(0, 0, 30), x, y + z));
  add("section of the cross bore", circle(5, At(0, 0, 20), y, z));
  add("ellipse on the boss",
      factory->CreateEllipse(10 * std::sqrt(2), 10, VekMathPlane(At(0, 0, 15), x + z, y), 0, Vek2PI));
  // Three turns with a pitch of 10 climb 30, the height of the boss.
  add("thread", factory->CreateHelix(frame, At(10, 0, 0), 10, 0, 3 * Vek2PI));
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles.Set(i, At(10 * i - 20, 0, i == 2 ? 40 : i % 2 ? 20 : 0));
  add("arch", factory->CreateNurbsCurve(MakeKnots(3, {0, 20, 40}), 0, poles, nullptr));
  for (const auto& [name, on] : surfaces) {
    // These names must match those in MakeSurfaces; a renamed surface would lose its curves
    // without any error.
    if (name != "plate" && name != "ball" && name != "ring" && name != "dimple") continue;
    double u0, v0, u1, v1;
    on->GetLimits().GetExtremities(u0, v0, u1, v1);
    const double u = (u0 + u1) / 2, v = (v0 + v1) / 2;
    // The curves are defined by parameters of the surface. Straight there, they may be bent in
    // space, such as on the ball.
    add("border of the " + name, factory->CreatePLine(on->CreateParam(u0, v0), on->CreateParam(u0, v1), on));
    add("middle line of the " + name, factory->CreatePLine(on->CreateParam(u, v0), on->CreateParam(u, v1), on));
    add("circle on the " + name, factory->CreatePCircle(10, on->CreateParam(u, v), on));
  }
}

static VekMathAxis MakeTurnedFrame() {
  const double a = 0.7, b = 1.1;
  // The two vectors have unit length and are perpendicular, so that the cross product completes a
  // right-handed frame. None of them runs along a coordinate axis.
  const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
      y(-std::sin(a), std::cos(a), 0);
  return VekMathAxis(VekMathPoint(3.7, -8.3, 5.9), x, y, x ^ y);
}

// Both parts are made by the same factory, which must therefore be constructed before them.
AlignedModels::AlignedModels() : drawn(factory, VekMathAxis()), turned(factory, MakeTurnedFrame()) {}

// Compares each answer with the first one, not with all others: 0, 1 and -1 are alike at a
// tolerance of 1. Answers of different length are not alike, nor is one that contains a NaN, even
// if it is the only one. With no answers the result is true, and answers[0] is not touched.
bool AlignedModels::AreAlike(const std::vector<std::vector<double>>& answers, double tolerance) {
  return std::all_of(answers.begin(), answers.end(), [&](const std::vector<double>& answer) {
    return std::equal(answer.begin(), answer.end(), answers[0].begin(), answers[0].end(),
                      [&](double a, double b) { return std::fabs(a - b) <= tolerance; });
  });
}

// {{1, 2}, {3}} becomes \" [ 1 2 ] [ 3 ]\". Numbers have the stream's usual six digits, so values
// that differ by less look equal.
std::string AlignedModels::Tell(const std::vector<std::vector<double>>& answers) {
  std::ostringstream text;
  for (const std::vector<double>& answer : answers) {
    text << " [";
    for (const double value : answer) text << ' ' << value;
    text << " ]";
  }
  return text.str();
}
