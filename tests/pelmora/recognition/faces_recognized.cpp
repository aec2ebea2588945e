// What a face really is, however its surface was made.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "Notched.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMChamferTool.h"
#include "VekIPGMConnectTool.h"
#include "VekIPGMSurfaceRecognizer.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/recognition/VekSurfaceRecognizer.h"

namespace {

using Recognizer = VekSurfaceRecognizer;

// The three directions are square to each other and right-handed, and each has length 3, so no
// shape built on the frame is parallel to a coordinate axis. The radii expected below, such as 30
// for points placed at 30, hold only because the frame hands its directions back with length 1.
const VekMathAxis kFrame(VekMathPoint(30, -20, 5), VekMathVector(2, 1, 2), VekMathVector(-2, 2, 1),
                         VekMathVector(-1, -2, 2));
// The waves laid on the surfaces are multiples of this, so it decides which of them must still be
// recognized: 0.005 is half of it and has to pass, 0.1 is ten times as much and has to fail. It is
// also the first of the two tolerances given to each recognizer built on it.
constexpr double kTolerance = 1e-2;

// Takes coordinates in kFrame and returns the point in space. Expected numbers can therefore be
// read off the local formula, while the recognizer sees a shape that is shifted and tilted.
VekMathPoint At(double x, double y, double z) {
  VekMathVector a, b, c;
  kFrame.GetDirections(a, b, c);
  return kFrame.GetOrigin() + x * a + y * b + z * c;
}

// Splines through places of a shape, which may be shifted along a direction by waves of an amplitude.
struct Shapes : TestModel {
  // Null selects the oldest rules. Tests that compare levels change this field between calls of
  // Recognize; a recognizer made directly with newest does not notice it.
  VekSoftwareConfiguration* configuration = newest;
  using Form = std::function<VekMathPoint(double, double)>;
  // The form is given shares from 0 to 1, but the parameters of the surface run from 0 to 60 and
  // from 0 to 40. A place found at parameter 30 thus belongs to u = 0.5, a conversion on which
  // most numbers below rest.
  VekSurface* Make(const Form& form, double wave = 0) {
    return MakeSplineSurface(
        factory,
        [&](double u, double v) {
          // The normal comes from central differences, so a form is also evaluated up to 1e-5
          // outside 0 to 1 and has to be defined there. This happens without waves, too. A form
          // whose parameter lines vanish or run parallel somewhere has no normal to normalize at
          // that place.
          const double h = 1e-5;
          VekMathVector normal = (form(u + h, v) - form(u - h, v)) ^ (form(u, v + h) - form(u, v - h));
          normal.Normalize();
          return form(u, v) + wave * std::sin(12 * u + 3) * std::cos(11 * v + 1) * normal;
        },
        60, 40);
  }
  // Makes a recognizer for a face without borders, runs it once and hands it over to the caller,
  // who can ask for data or change the mode and run it again. The surface is not owned by the
  // result.
  std::unique_ptr<Recognizer> Recognize(
      const VekSurface* surface, const std::function<void(Recognizer&)>& set = [](Recognizer&) {}) {
    // Empty lists: the face is known by its surface alone. Tests in which the role of a border
    // matters call the factory function themselves.
    VekListPtrVekPCurve none;
    VekListPtrVekEdgeCurve edges;
    VekListPtrVekCrvLimits limits;
    std::unique_ptr<Recognizer> op(
        CreateSurfaceRecognizer(factory, configuration, surface, none, none, edges, limits, nullptr, kTolerance, 1e-2));
    // Canonic detection is set before the callback, so a callback that sets another mode replaces
    // it, and one that sets nothing gets planes, spheres, cylinders, cones and tori. Settings made
    // after the run would have no effect on the result returned here.
    op->SetCanonicDetection();
    set(*op);
    op->Run();
    return op;
  }
};

// Other tests pick shapes by index, so the order must stay: 0 plane, 1 sphere, 2 cylinder, 3 cone,
// 4 torus. The parameters are uneven on purpose of the formulas: the plane has a term in u * v,
// and on the cylinder the angle 2 * u + v makes every parameter line slant, so that none of them
// is a ruling.
const struct {
  const char* name;
  Recognizer::SurfaceType type;
  Shapes::Form form;
} kShapes[] = {
    {"plane", Recognizer::Plane, [](double u, double v) { return At(60 * u, 40 * v + 5 * u * v, 0); }},
    {"sphere", Recognizer::Sphere,
     [](double u, double v) {
       return At(30 * std::cos(2 * u) * std::cos(v), 30 * std::sin(2 * u) * std::cos(v), 30 * std::sin(v));
     }},
    {"cylinder", Recognizer::Cylinder,
     [](double u, double v) { return At(30 * std::cos(2 * u + v), 30 * std::sin(2 * u + v), 40 * v); }},
    {"cone", Recognizer::Cone,
     [](double u, double v) {
       // The height runs from 20 to 60 and the radius is half of it, so the apex is the origin of
       // kFrame. The slope against the plane square to the axis is atan(2), about 1.107 or 63.4
       // degrees, which is the angle that GetConeData is expected to give.
       const double h = 20 + 40 * v;
       return At(0.5 * h * std::cos(2 * u), 0.5 * h * std::sin(2 * u), h);
     }},
    {"torus", Recognizer::Torus,
     [](double u, double v) {
       const double r = 60 + 20 * std::cos(2 * v);
       return At(r * std::cos(1.5 * u), r * std::sin(1.5 * u), 20 * std::sin(2 * v));
     }},
};

// The template argument has to fit the id, since the cast is not checked. The callers below
// release what they get once they are done with it.
template <class Interface>
Interface* Ask(VekOzmVirtual& object, const GUID& id) {
  return static_cast<Interface*>(VekOzmItfProtectedServices::QueryInterface(&object, id, VekOzmItfKeep));
}

// Both vectors must have length 1, because the sine is taken straight from the cross product.
// Opposite vectors give 0, as for lines without a sense, so a test that cares about the sense has
// to look at a component or a scalar product instead.
double AngleBetweenLines(const VekMathVector& a, const VekMathVector& b) { return std::asin((a ^ b).Norm()); }

}  // namespace

// Each shape is tried exact, with waves of half the tolerance and with waves of ten times the
// tolerance. The first two must give its type and the last one nothing. The numbers are compared
// for the exact surface, then a piece of an offset is tried, and at last a request for a different
// kind.
TEST(FacesRecognized, CanonicShapesWithTheirNumbers) {
  Shapes model;
  for (const auto& shape : kShapes) {
    for (const double wave : {0.0, 0.5 * kTolerance, 10 * kTolerance}) {
      const auto op = model.Recognize(model.Make(shape.form, wave));
      EXPECT_EQ(op->GetSurfaceType(), wave < kTolerance ? shape.type : Recognizer::Undefined) << shape.name << wave;
      // With waves the fitted radius and axis may shift a little, so the narrow limits below apply
      // to the exact surface only.
      if (wave > 0) continue;
      VekMathAxis axis;
      double radius = 0, other = 0;
      switch (shape.type) {
        case Recognizer::Plane: {
          VekMathPlane plane;
          op->GetPlaneData(plane);
          EXPECT_LT(AngleBetweenLines(plane.GetNormal(), kFrame.GetThirdDirection()), 1e-6);
          // This continues the loop over the waves, not the switch. A plane has no axis to compare
          // after the switch, and for a sphere the direction of the axis says nothing, so both
          // skip the common check there.
          continue;
        }
        case Recognizer::Sphere:
          op->GetSphereData(axis, radius);
          EXPECT_NEAR(radius, 30, 1e-3);
          EXPECT_LT(axis.GetOrigin().DistanceTo(kFrame.GetOrigin()), 1e-3);
          continue;
        case Recognizer::Cylinder:
          op->GetCylinderData(axis, radius);
          EXPECT_NEAR(radius, 30, 1e-3);
          break;
        case Recognizer::Cone:
          // For a cone the second value is an angle, not a length, although it is stored in the
          // same variable. The origin of the returned axis is the apex.
          op->GetConeData(axis, radius);
          EXPECT_NEAR(radius, std::atan(2), 1e-4);
          EXPECT_LT(axis.GetOrigin().DistanceTo(kFrame.GetOrigin()), 1e-2);
          break;
        default:
          // The minor radius comes first and the major one second: 20, then 60, as in r = 60 + 20
          // * cos(2 * v).
          op->GetTorusData(axis, radius, other);
          EXPECT_NEAR(radius, 20, 1e-3);
          EXPECT_NEAR(other, 60, 1e-3);
      }
      EXPECT_LT(AngleBetweenLines(axis.GetThirdDirection(), kFrame.GetThirdDirection()), 1e-4) << shape.name;
    }
    // A part of its offset is of the same kind.
    VekSurface* const base = model.Make(shape.form);
    // The offset lies 3 away from the base, which changes a radius or moves an apex but keeps the
    // kind. Its limits are then cut down from 0 to 60 and 0 to 40 to the piece from (12, 7) to
    // (51, 33), so neither the basis surface nor its full limits can be taken for the face.
    VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                   ->CreateOffsetSurface(3, base, base->GetLimits());
    offset->SetLimits(VekSurLimits(offset->CreateParam(12, 7), offset->CreateParam(51, 33)));
    EXPECT_EQ(model.Recognize(offset)->GetSurfaceType(), shape.type) << shape.name;
    // Asked for one kind, the others don't count.
    const auto only = model.Recognize(model.Make(shape.form), [&](Recognizer& op) {
      // Every shape but the torus is asked for as a torus, and the torus as a cone, so the request
      // differs from the true kind each time and must not fall back to it.
      op.SetCanonicType(shape.type == Recognizer::Torus ? Recognizer::Cone : Recognizer::Torus);
    });
    EXPECT_EQ(only->GetSurfaceType(), Recognizer::Undefined) << shape.name;
  }
}

// Holes in one plate must not point up and down by chance.
TEST(FacesRecognized, AxesFollowTheirFace) {
  // The sense of the axis or normal must follow the parameters. In all three forms it can be
  // checked by hand: on the plane, u runs along x and v along z, and their cross product points to
  // -y, which is why its normal must have a negative second component. Ten sizes are tried, since
  // a sense left to rounding could be right for one of them.
  Shapes model;
  for (int radius = 10; radius < 20; ++radius) {
    SCOPED_TRACE(radius);
    const auto recognize = [&](const Shapes::Form& form) { return model.Recognize(model.Make(form)); };
    VekMathAxis axis;
    VekMathPlane plane;
    double unused;
    recognize([=](double u, double v) {
      return VekMathPoint(radius * std::cos(2 * u), radius * std::sin(2 * u), 40 * v);
    })->GetCylinderData(axis, unused);
    EXPECT_GT(axis.GetThirdDirection()[2], 0);
    recognize([=](double u, double v) {
      // This torus turns about the x axis, hence the check of component 0 instead of 2.
      const double r = 60 + radius * std::cos(2 * v);
      return VekMathPoint(radius * std::sin(2 * v), r * std::cos(1.5 * u), r * std::sin(1.5 * u));
    })->GetTorusData(axis, unused, unused);
    EXPECT_GT(axis.GetThirdDirection()[0], 0);
    recognize([=](double u, double v) { return VekMathPoint(2 * radius * u, 0, radius * v); })->GetPlaneData(plane);
    EXPECT_LT(plane.GetNormal()[1], 0);
  }
}

// Its seams alone lie on many tori.
TEST(FacesRecognized, AWholeTorus) {
  // Both angles make a full turn, so opposite borders coincide. What is left of them are two
  // circles, one of radius 80 about the axis and one of radius 20 through it, and the type has to
  // come from places inside the face.
  Shapes model;
  const auto op = model.Recognize(model.Make([](double u, double v) {
    const double a = 2 * VekPI * u, b = 2 * VekPI * v, r = 60 + 20 * std::cos(b);
    return At(r * std::cos(a), r * std::sin(a), 20 * std::sin(b));
  }));
  EXPECT_EQ(op->GetSurfaceType(), Recognizer::Torus);
}

// The edge of a sheet and a small chamfer lie near spheres, too, and a piece of a countersink near a cylinder.
TEST(FacesRecognized, NarrowBands) {
  Shapes model;
  // A ring of height 1 with radius 150 at its foot, getting narrower by slope over that height;
  // turn is its angle. Seen between its two edges, a sphere of radius 150 bulges by only 0.5 * 0.5
  // / 300, or about 0.0008, which is far less than the tolerance of 0.01. Nearness alone can't
  // tell the kinds apart here.
  const auto band = [&](double slope, double turn) {
    return model.Make([=](double u, double v) {
      return At((150 - slope * v) * std::cos(turn * u), (150 - slope * v) * std::sin(turn * u), v);
    });
  };
  EXPECT_EQ(model.Recognize(band(0, 1))->GetSurfaceType(), Recognizer::Cylinder);
  EXPECT_EQ(model.Recognize(band(1, 1))->GetSurfaceType(), Recognizer::Cone);
  // With a turn of 0.2 the band is about 30 long, so little is seen of the curve round the axis.
  // It still has to be a cone.
  EXPECT_EQ(model.Recognize(band(1, 0.2))->GetSurfaceType(), Recognizer::Cone);
}

// Its normals, a little off, say little about the axis.
TEST(FacesRecognized, SlimStripOfATorus) {
  Shapes model;
  const Shapes::Form strip = [](double u, double v) {
    // The strip turns by only 0.1 about the axis, which makes it 44.8 wide at the outside and
    // about 28.8 at the inside, while it runs just over half way round the tube of radius 80.
    const double a = 0.1 * u, b = 3.4 * v, r = 368 + 80 * std::cos(b);
    return At(r * std::cos(a), r * std::sin(a), 80 * std::sin(b));
  };
  // The waves are half the tolerance. They leave the points close enough to the torus, but tilt
  // the normals.
  EXPECT_EQ(model.Recognize(model.Make(strip, 0.5 * kTolerance))->GetSurfaceType(), Recognizer::Torus);
}

// A wall over a wavy profile has no canonic kind of its own, so by default nothing is found. Only
// a request for this type gives it, together with the direction of its straight lines and a
// profile curve.
TEST(FacesRecognized, TabulatedCylindersOnRequest) {
  Shapes model;
  VekSurface* const surface = model.Make([](double u, double v) { return At(60 * u, 10 * std::sin(4 * u), 40 * v); });
  EXPECT_EQ(model.Recognize(surface)->GetSurfaceType(), Recognizer::Undefined);
  const auto op =
      model.Recognize(surface, [](Recognizer& each) { each.SetCanonicType(Recognizer::TabulatedCylinder); });
  // The test has to stop here on another type, because the direction and the profile are read
  // next.
  ASSERT_EQ(op->GetSurfaceType(), Recognizer::TabulatedCylinder);
  VekMathDirection direction;
  VekCurve* profile = nullptr;
  op->GetTabCylinderData(direction, profile);
  EXPECT_LT(AngleBetweenLines(direction, kFrame.GetThirdDirection()), 1e-6);
  EXPECT_NE(profile, nullptr);
  // Its straight lines may run slantwise across the parameters. A round one is a cylinder, a flat one none.
  const struct {
    // In the first form x = 60 * u + 10 * v and the argument of the sine is x / 15, since 60 / 15
    // = 4 and 10 / 15 = 2 / 3. The second coordinate therefore depends on x alone, and the rulings
    // point along the third direction although no parameter line does. In the second form the
    // amplitude grows from 10 to 11 with the height, so there are no such rulings.
    Shapes::Form form;
    Recognizer::SurfaceType type;
  } slanting[] = {
      {[](double u, double v) { return At(60 * u + 10 * v, 10 * std::sin(4 * u + 2 * v / 3), 40 * v - 12 * u); },
       Recognizer::TabulatedCylinder},
      {[](double u, double v) { return At(60 * u + 10 * v, (10 + v) * std::sin(4 * u + 2 * v / 3), 40 * v); },
       Recognizer::Undefined},
      {kShapes[2].form, Recognizer::Cylinder},
      {kShapes[0].form, Recognizer::Undefined}};
  for (const auto& each : slanting) {
    const auto found =
        model.Recognize(model.Make(each.form), [](Recognizer& r) { r.SetCanonicType(Recognizer::TabulatedCylinder); });
    EXPECT_EQ(found->GetSurfaceType(), each.type) << &each - slanting;
    // The round one is reported as a cylinder and the others as nothing, so there is no ruling
    // direction to ask for.
    if (each.type != Recognizer::TabulatedCylinder) continue;
    found->GetTabCylinderData(direction, profile);
    EXPECT_LT(AngleBetweenLines(direction, kFrame.GetThirdDirection()), 1e-4);
  }
  // What is canonical already is told as such.
  EXPECT_EQ(model
                .Recognize(model.factory->CreateCylinder(kFrame, 30, 0, 20, 0, 2),
                           [](Recognizer& each) { each.SetCanonicType(Recognizer::Sphere); })
                ->GetSurfaceType(),
            Recognizer::Cylinder);
}

// Balls of radius r(s) that roll along a straight line touch their envelope in circles.
static VekMathPoint Envelope(double s, double angle, double r, double slope) {
  // The slope is the change of the radius per length along the line, not per parameter, and must
  // stay below 1 in size. The circle of contact lies behind the centre of a growing ball and is
  // smaller than the ball. With r = 13 and slope = 0.15 its radius is about 12.85 and it lies 1.95
  // before s.
  const double arc = r * std::sqrt(1 - slope * slope);
  return At(arc * std::cos(angle), arc * std::sin(angle), s - r * slope);
}

// Goes from a pipe of one radius to a fillet that grows from 10 to 16, and puts to the second all
// questions about its radius law. They rest on one number: the radius is 13 at u = 0.5, which is
// parameter 30.
TEST(FacesRecognized, FilletsOfConstantAndVariableRadius) {
  Shapes model;
  const auto set = [](Recognizer& op) { op.SetFilletDetection(); };
  // Round a bend, of constant radius; neither a cylinder nor a torus.
  const Shapes::Form bent = [](double u, double v) {
    // The spine is a spiral, its distance from the axis growing from 80 to 90, so the surface is
    // no torus. The sections open from the angle 0.3 to 1.7, which gives the 1.4 expected below.
    const double turn = u, out = 80 + 10 * u, angle = 0.3 + 1.4 * v;
    // The tangent of the spine (out(u) cos turn, out(u) sin turn, 0), and the normal in its plane.
    VekMathVector t(10 * std::cos(turn) - out * std::sin(turn), 10 * std::sin(turn) + out * std::cos(turn), 0);
    t.Normalize();
    const double a = 12 * std::cos(angle), b = 12 * std::sin(angle);
    // The vector (t[1], -t[0]) is square to the tangent in the plane of the spine. Each section is
    // thus a true circle of radius 12 across the spine, and the radius does not depend on u.
    return At(out * std::cos(turn) + a * t[1], out * std::sin(turn) - a * t[0], b);
  };
  for (const double wave : {0.0, 0.3 * kTolerance, 10 * kTolerance}) {
    const auto op = model.Recognize(model.Make(bent, wave), set);
    if (wave > kTolerance) {
      EXPECT_EQ(op->GetSurfaceType(), Recognizer::Undefined);
      continue;
    }
    ASSERT_EQ(op->GetSurfaceType(), Recognizer::Fillet) << wave;
    Recognizer::Dir direction;
    op->GetFilletIsoparDir(direction);
    // In direction 1 the sections lie at constant u and the fillet runs along u. The casts of 1 to
    // this type in the tests below mean the same.
    EXPECT_EQ(direction, 1);
    Recognizer::SurfaceType kind;
    Recognizer::FilletType type;
    double r1, r2, opening, chord = 0;
    op->GetFilletData(direction, kind, type, r1, r2, opening, nullptr);
    EXPECT_EQ(type, Recognizer::ConstantRadius);
    EXPECT_NEAR(r1, 12, 2 * kTolerance);
    EXPECT_NEAR(opening, 1.4, 1e-2);
    EXPECT_TRUE(op->IsChordal(direction, chord));
    // The chord of an arc is twice the radius times the sine of half the opening: 2 * 12 *
    // sin(0.7), about 15.46.
    EXPECT_NEAR(chord, 24 * std::sin(0.7), kTolerance);
  }

  // Short arcs change their radius with every dent, but it is one radius all the same.
  const auto dented = model.Recognize(
      model.Make([](double u, double v) { return At(12 * std::cos(0.6 * v), 12 * std::sin(0.6 * v), 40 * u); },
                 0.3 * kTolerance),
      set);
  Recognizer::FilletType dentedType;
  double dentedRadius = 0, dentedLast = 0;
  dented->GetFilletData(static_cast<Recognizer::Dir>(1), dentedType, dentedRadius, dentedLast, nullptr);
  EXPECT_EQ(dentedType, Recognizer::ConstantRadius);
  EXPECT_NEAR(dentedRadius, 12, 2 * kTolerance);

  // The law climbs from 10 to 16 and is level at both ends. Its derivative by u is 36 * u * (1 -
  // u), and the division by 60, the length, turns it into the slope that Envelope needs. Changing
  // one without the other would give a surface that no balls sweep.
  const auto law = [](double u) { return 10 + 6 * u * u * (3 - 2 * u); };
  VekSurface* const variable =
      model.Make([&](double u, double v) { return Envelope(60 * u, 0.3 + 1.4 * v, law(u), 36 * u * (1 - u) / 60); });
  // With a contact border and a section as borders.
  VekPCurve* const borders[] = {
      model.factory->CreatePLine(variable->CreateParam(0, 0), variable->CreateParam(60, 0), variable),
      model.factory->CreatePLine(variable->CreateParam(60, 0), variable->CreateParam(60, 40), variable)};
  const VekCrvLimits limits[] = {borders[0]->GetLimits(), borders[1]->GetLimits()};
  const std::unique_ptr<Recognizer> op(
      CreateSurfaceRecognizer(model.factory, model.newest, variable, 2, borders, limits, nullptr, kTolerance, 1e-2));
  // No mode has been set on this recognizer, and it is still expected to find a fillet.
  op->Run();
  ASSERT_EQ(op->GetSurfaceType(), Recognizer::Fillet);
  Recognizer::FilletType type;
  double r1, r2;
  const auto along = static_cast<Recognizer::Dir>(1);
  Recognizer::FilletBorderType roles[2];
  op->GetFilletData(along, type, r1, r2, roles);
  EXPECT_TRUE(roles[0] == Recognizer::LowContact && roles[1] == Recognizer::EndCircle);
  EXPECT_EQ(type, Recognizer::VariableG1);  // what the balls sweep
  // The law is level at the ends, so there the arcs are as large as the balls and both radii can
  // be compared directly.
  EXPECT_NEAR(r1, 10, kTolerance);
  EXPECT_NEAR(r2, 16, kTolerance);
  // Too large to be wanted.
  EXPECT_EQ(model.Recognize(variable, [&](Recognizer& each) { set(each), each.SetFilletRadiusParam(0, 15); })
                ->GetSurfaceType(),
            Recognizer::Undefined);

  // Its radius law.
  double position = 0;
  // 10 + 6 * 0.25 * 2 = 13 at u = 0.5, so the section must be found at parameter 30.
  ASSERT_EQ(op->ExtractIsoparm(along, 13, position, kTolerance), S_OK);
  EXPECT_NEAR(position, 30, 0.05);
  // The same on the border, and where an offset folds: where the radius is used up.
  VekRawColldouble values;
  ASSERT_EQ(op->ExtractIsoparFromRadius(along, borders[0], 13, values, kTolerance), S_OK);
  // The collections used here count from 1, so values[1] is the first and only place found.
  EXPECT_TRUE(values.Size() == 1 && std::fabs(values[1] - 30) < 0.05);
  EXPECT_EQ(op->ExtractIsoparFromRadius(along, borders[1], 13, values, kTolerance), E_FAIL);  // a section itself
  EXPECT_EQ(op->ExtractIsoparFromRadius(along, borders[0], 20, values, kTolerance), E_FAIL);  // no such radius
  // An offset of 13 uses up the radius exactly where the radius is 13, hence the same place as
  // above. The tolerance on it is wider: 0.2 instead of 0.05.
  ASSERT_EQ(op->ExtractIsoparForSafeOffset(along, borders[0], 13, values, kTolerance), S_OK);
  EXPECT_TRUE(values.Size() == 1 && std::fabs(values[1] - 30) < 0.2);
  EXPECT_EQ(op->ExtractIsoparForSafeOffset(along, borders[0], -13, values, kTolerance), E_FAIL);  // nothing folds there
  // The offsets 5 and 20 lie below and above all radii from 10 to 16, so the fold has no border on
  // the face. This is a success with an empty collection, in contrast to the E_FAIL for an offset
  // to the other side. A caller has to look at both the result and the size.
  for (const double offset : {5, 20}) {  // safe everywhere, and nowhere
    EXPECT_EQ(op->ExtractIsoparForSafeOffset(along, borders[0], offset, values, kTolerance), S_OK);
    EXPECT_EQ(values.Size(), 0);
  }
  VekSurParam tip;
  ASSERT_EQ(op->PredictAPointForOffset(along, 13, tip, kTolerance), S_OK);
  EXPECT_NEAR(tip.GetParamU(), 30, 0.2);
  VekRawColldouble params, radii, slopes;
  VekRawCollint kinds;
  VekListValVekMathPoint centres;
  // Of the kinds, 0 stands at the low end of the law, 1 at the high end and 5 where it is
  // steepest, here in the middle. The name of the law comes from the return value, and the five
  // collections are filled in step, one entry for each anchor.
  EXPECT_EQ(op->ComputeRadiusLawAnchors(params, kinds, radii, centres, slopes), Recognizer::SShapeLaw);
  ASSERT_EQ(params.Size(), 3);
  EXPECT_EQ(kinds[1], 0);
  EXPECT_EQ(kinds[2], 5);
  EXPECT_EQ(kinds[3], 1);
  EXPECT_NEAR(params[2], 30, 1);

  // A question as a run of its own, with its record.
  const auto ask = [&](double radius) {
    const std::unique_ptr<Recognizer> question(
        CreateSurfaceRecognizer(model.factory, model.newest, variable, 2, borders, limits, nullptr, kTolerance, 1e-2));
    question->SetRecognizerTools(VekSurfRecoExtractFromRadius);
    question->SetAdvToolInput(VekSurfRecoExtractFromRadius, along, type, radius, kTolerance, 0, nullptr,
                              VekRawColldouble(), nullptr);
    question->Run();
    VekOzmOutput out(VekOzmOutput::Memory);
    question->DumpOutput(out);
    std::string text;
    out.Get(text);
    return text;
  };
  EXPECT_NE(ask(13).find(" Found Solution Number : 1\n Isoparm U  = 30"), std::string::npos) << ask(13);
  EXPECT_EQ(ask(20), " Failure \n");
  for (const char* name : {"VekSurRecExtractFromRadius", "VekSurRecAdvServices"})
    CheckReplay(name, [&](bool isFirst) { ask(isFirst ? 13 : 12); });
  // The radius grows by 6 over a length of 60, hence the constant slope of 0.1. It gives a linear
  // law as the counterpart to the S-shaped one.
  VekSurface* const widening =
      model.Make([&](double u, double v) { return Envelope(60 * u, 0.3 + 1.4 * v, 10 + 6 * u, 0.1); });
  CheckReplay("VekSurRecRadiusLawAnchors", [&](bool isFirst) {
    const auto each = model.Recognize(isFirst ? variable : widening, set);
    EXPECT_EQ(each->ComputeRadiusLawAnchors(params, kinds, radii, centres, slopes),
              isFirst ? Recognizer::SShapeLaw : Recognizer::LinearLaw);
  });
}

// A surface keeps to its law within a tolerance only, so level stretches have many small extrema.
TEST(FacesRecognized, LevelStretchesOfARadiusLawHaveTwoAnchors) {
  Shapes model;
  // The change is confined to u from 0.3 to 0.7, that is parameters 18 to 42. The clamp gives
  // level stretches of radius 10 before and 16 after it, and also covers the evaluations a little
  // outside 0 to 1.
  const auto share = [](double u) { return std::clamp((u - 0.3) / 0.4, 0.0, 1.0); };
  const auto law = [&](double t) { return 10 + 6 * t * t * t * (10 + t * (6 * t - 15)); };
  // The derivative of the law by t is 180 * t * t * (1 - t) * (1 - t). The change takes 0.4 of 60,
  // so t grows by 1 over a length of 24, which is the divisor.
  const auto slope = [](double t) { return 180 * t * t * (1 - t) * (1 - t) / 24; };
  const auto op = model.Recognize(
      model.Make([&](double u, double v) { return Envelope(60 * u, 0.3 + 1.4 * v, law(share(u)), slope(share(u))); }),
      [](Recognizer& each) { each.SetFilletDetection(); });
  VekRawColldouble params, radii, slopes;
  VekRawCollint kinds;
  VekListValVekMathPoint centres;
  EXPECT_EQ(op->ComputeRadiusLawAnchors(params, kinds, radii, centres, slopes), Recognizer::NoCanonicity);
  // Each level stretch has an anchor at both of its ends. The inner ones are expected at 19 and 41
  // rather than at 18 and 42, because the law leaves its level very slowly: at 19 the radius has
  // grown by only about 0.004. Hence also the wide margin of 1.5.
  const struct {
    int kind;
    double place;
  } expected[] = {{0, 0}, {0, 19}, {5, 30}, {1, 41}, {1, 60}};
  ASSERT_EQ(params.Size(), 5);
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(kinds[i + 1], expected[i].kind);
    EXPECT_NEAR(params[i + 1], expected[i].place, 1.5);
  }
}

// The least radius may lie between two sections. It is in one place, however rounding moves the law: also all along a
// level stretch.
TEST(FacesRecognized, PlaceOfTheLeastRadius) {
  Shapes model;
  const auto along = static_cast<Recognizer::Dir>(1);
  // Zero up to u = 0.3. Its fourth power then leaves the level so gently that the radius has grown
  // by the tolerance of 0.01 only near parameter 27.5.
  const auto rise = [](double u) { return std::max(u - 0.3, 0.0); };
  // In the first case the least radius is at u = 0.475, which is parameter 28.5 and lies between
  // two sections of an even spacing. In the second one each place on the level stretch is as good
  // as another, so a wide range is accepted. The slopes are derivatives by u and are divided by
  // the length of 200 below.
  const struct {
    std::function<double(double)> radius, slope;
    double low, high;  // where it is
  } cases[] = {{[](double u) { return 10 + 60 * (u - 0.475) * (u - 0.475); },
                [](double u) { return 120 * (u - 0.475); }, 28.4, 28.6},
               {[&](double u) { return 10 + 16 * std::pow(rise(u), 4); },
                [&](double u) { return 64 * std::pow(rise(u), 3); }, 0, 30}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    VekSurface* const fillet =
        model.Make([&](double u, double v) { return Envelope(200 * u, 0.3 + 1.4 * v, c.radius(u), c.slope(u) / 200); });
    VekPCurve* const border = model.factory->CreatePLine(fillet->CreateParam(0, 0), fillet->CreateParam(60, 0), fillet);
    const VekCrvLimits limits = border->GetLimits();
    const std::unique_ptr<Recognizer> op(
        CreateSurfaceRecognizer(model.factory, model.newest, fillet, 1, &border, &limits, nullptr, kTolerance, 1e-2));
    op->Run();
    double least = 0, largest = 0;
    op->GetFilletMinMaxRadii(along, least, largest);
    EXPECT_NEAR(least, 10, 0.1 * kTolerance);
    // Taken strictly, a radius 1e-7 below the least occurs nowhere, and in the first case one 1e-7
    // above it occurs twice, about 0.005 apart. Both questions must still give exactly one place.
    for (const double rounding : {-1e-7, 1e-7}) {
      VekRawColldouble values;
      EXPECT_EQ(op->ExtractIsoparFromRadius(along, border, 10 + rounding, values, kTolerance), S_OK);
      ASSERT_EQ(values.Size(), 1);
      EXPECT_TRUE(values[1] > c.low && values[1] < c.high) << values[1];
    }
  }
}

// However many waves it has.
TEST(FacesRecognized, AllWavesOfARadiusLaw) {
  Shapes model;
  // The radius swings by 0.5 about 10 once in every 20 of length, 47 times in all. The parameter
  // along the fillet is the length itself, since the surface is made with kLength instead of the
  // usual 60. The numbers at the end of the call grow with the waves: ten of them along the fillet
  // for each wave.
  constexpr int kWaves = 47;
  constexpr double kLength = 20 * kWaves, kTurn = 2 * VekPI * kWaves;
  VekSurface* const fillet = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        return Envelope(kLength * u, 0.3 + 1.4 * v, 10 + 0.5 * std::sin(kTurn * u),
                        0.5 * kTurn / kLength * std::cos(kTurn * u));
      },
      kLength, 20, 10 * kWaves, 10);
  VekPCurve* const border =
      model.factory->CreatePLine(fillet->CreateParam(0, 0), fillet->CreateParam(kLength, 0), fillet);
  const VekCrvLimits limits = border->GetLimits();
  const std::unique_ptr<Recognizer> op(
      CreateSurfaceRecognizer(model.factory, model.newest, fillet, 1, &border, &limits, nullptr, kTolerance, 1e-2));
  op->Run();
  VekRawColldouble values, params, radii, slopes;
  VekRawCollint kinds;
  VekListValVekMathPoint centres;
  EXPECT_EQ(op->ExtractIsoparFromRadius(static_cast<Recognizer::Dir>(1), border, 10.1, values, 1e-3), S_OK);
  // The radius 10.1 is passed once on the way up and once on the way down in each wave, which
  // makes 94 places. Waves skipped by too coarse a search would show up here.
  EXPECT_EQ(values.Size(), 2 * kWaves);
  op->ComputeRadiusLawAnchors(params, kinds, radii, centres, slopes);
  // Kind 1 marks a largest radius, and there is one in each wave.
  EXPECT_EQ(std::count(kinds.begin(), kinds.end(), 1), kWaves);
}

// The law is that of the length along the fillet, however the parameters are spread over it.
TEST(FacesRecognized, RadiusLawsFollowTheLength) {
  Shapes model;
  // Each law comes with its derivative by t, the share of the length. The cubic one is steepest or
  // flattest where 30 * t - 18 = 0, at t = 0.6, and its radius there is 10 + 3.6 - 3.24 + 1.08 =
  // 11.44. The last one has the slope 8.8 at t = 0.25 and 0.75 and 3.2 at t = 0.5, hence the three
  // fives. An inflexion of 0 means that its radius is not compared.
  const struct {
    Recognizer::LawCanonicity law;
    std::function<double(double)> radius, slope;
    std::string kinds;
    double inflexion;
  } cases[] = {{Recognizer::LinearLaw, [](double t) { return 10 + 6 * t; }, [](double) { return 6.; }, "01", 0},
               {Recognizer::SShapeLaw, [](double t) { return 10 + 6 * t * t * (3 - 2 * t); },
                [](double t) { return 36 * t * (1 - t); }, "051", 13},
               {Recognizer::CubicLaw, [](double t) { return 10 + t * (6 + t * (5 * t - 9)); },
                [](double t) { return 6 + t * (15 * t - 18); }, "051", 11.44},
               // Two steps, and no level stretch between: it is steepest twice, and flattest once.
               {Recognizer::NoCanonicity, [](double t) { return 10 + 6 * t - 0.7 * std::sin(4 * VekPI * t) / VekPI; },
                [](double t) { return 6 - 2.8 * std::cos(4 * VekPI * t); }, "05551", 0}};
  // Round a bend of radius 100.
  const auto bend = [](double x, double y, double z) {
    return At((100 + x) * std::cos(z / 100) - 100, y, (100 + x) * std::sin(z / 100));
  };
  for (const auto& c : cases)
    for (const double uneven : {0.0, 0.05}) {
      const auto op = model.Recognize(model.Make([&](double u, double v) {
        // The sine spreads the parameters unevenly over the length but leaves the ends in place
        // and never turns back, since its derivative stays above -0.32. A law taken over the
        // parameter instead of the length would change its form with it.
        const double t = u + uneven * std::sin(2 * VekPI * u), angle = 2 + 1.4 * v;
        const double slope = c.slope(t) / 300, r = c.radius(t), arc = r * std::sqrt(1 - slope * slope);
        // The tangent of the bent line, from two points close to each other. The last term moves
        // each arc back along it by r * slope, just as Envelope does on a straight line.
        const VekMathVector along = bend(0, 0, 300 * t + 1e-3) - bend(0, 0, 300 * t - 1e-3);
        return bend(arc * std::cos(angle), arc * std::sin(angle), 300 * t) - r * slope / along.Norm() * along;
      }),
                                      [](Recognizer& each) { each.SetFilletDetection(); });
      VekRawColldouble params, radii, slopes;
      VekRawCollint kinds;
      VekListValVekMathPoint centres;
      EXPECT_EQ(op->ComputeRadiusLawAnchors(params, kinds, radii, centres, slopes), c.law) << &c - cases << uneven;
      std::string found;
      for (const int kind : kinds) found += std::to_string(kind);
      // For the law without a name the list of anchors is compared only with even parameters. For
      // the others it must be the same in both rounds.
      if (c.law != Recognizer::NoCanonicity || uneven == 0) {
        EXPECT_EQ(found, c.kinds) << &c - cases << uneven;
      }
      if (c.inflexion > 0 && radii.Size() == 3) {
        EXPECT_NEAR(radii[2], c.inflexion, 0.02) << &c - cases << uneven;
      }
    }
}

// Round a boss, the length along the fillet depends on its radius. Beside a winding wall, sections stand askew on the
// spine.
TEST(FacesRecognized, RadiusLawsOfNewFilletsFollowTheirSpine) {
  // Makes real fillets with the blend operator and gives them to the recognizer: round a part of a
  // boss, round a whole one, again round a part but with arcs across the spine, and along a
  // winding wall. The radius grows evenly along the spine, so each of them has to have a linear
  // law.
  const struct {
    double turn;  // of a boss; 0: a wall
    bool hasArcsAcrossSpine;
  } cases[] = {{2.5, false}, {Vek2PI, false}, {2.5, true}, {0, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    Shapes model;
    VekPlane* const table = model.factory->CreatePlane(VekMathPlane());
    table->SetLimits(VekSurLimits(-100, -100, 100, 100, table->GetParamReference()));
    VekSurface* side = nullptr;
    VekCurve* foot = nullptr;
    if (c.turn > 0) {
      side = model.factory->CreateCylinder(VekMathAxis(), 30, 0, 60, 0, c.turn);
      foot = model.factory->CreateCircle(30, VekMathPlane(), 0, c.turn);
    } else {
      side = MakeSplineSurface(
          model.factory, [](double u, double v) { return VekMathPoint(80 * u, 3 * std::sin(5 * u), 60 * v); }, 80, 60);
      // The foot line is straight while the wall winds by up to 3 beside it. It reaches 10 beyond
      // the wall at either end.
      foot = model.factory->CreateLine(VekMathPoint(-10, 0, 0), VekMathPoint(90, 0, 0));
    }
    const VekCrvLimits limits = foot->GetLimits();
    // The size grows from 4 to 8 over 0 to 1, and the mapping carries the parameters of the foot
    // curve to that range. The two have to be used together: the size law knows nothing of the
    // circle's angle or the line's length.
    VekLaw* const size = model.factory->CreateLinearLaw(0, 4, 1, 8);
    VekLaw* const mapping = model.factory->CreateLinearLaw(limits.GetLowParam(), 0, limits.GetHighParam(), 1);
    VekVariableFilletTool rolling(model.newest, foot, size, mapping);
    VekVariableCircleFilletTool across(model.newest, foot, foot, size, mapping);
    // Both tools are built in each round, but just one is handed on, through its interface. They
    // are local and have to outlive the operator's run, which takes place during CreateConnect.
    VekConnectTool& tool = c.hasArcsAcrossSpine ? static_cast<VekConnectTool&>(across) : rolling;
    auto* const host = Ask<VekIPGMConnectTool>(tool, IID_VekIPGMConnectTool);
    const std::unique_ptr<VekConnect> blend(
        CreateConnect(model.factory, model.newest, table, 1, side, 1, host, VekSkillRunNow));
    host->Release();
    // The piece is read only after Next has succeeded. Its own limits on the support curve then go
    // into CreateSurface, so the fillet is made over its full length.
    ASSERT_TRUE(blend->Next());
    VekCrvParam start, end;
    int sense, orientation = 0;
    blend->GetPiece()->GetSupportCurveLimits(start, end, sense, 0);
    VekSurface* fillet = nullptr;
    blend->GetPiece()->CreateSurface(fillet, orientation, start, end, 0, 0, nullptr);
    const auto op = model.Recognize(fillet, [](Recognizer& each) {
      each.SetFilletDetection();
      // A tenth of the usual tolerance. The radius changes by 4 in all, and deviations from an
      // even growth should show.
      each.UpdateTol(0.1 * kTolerance, 1e-2);
    });
    VekRawColldouble params, radii, slopes;
    VekRawCollint kinds;
    VekListValVekMathPoint centres;
    EXPECT_EQ(op->ComputeRadiusLawAnchors(params, kinds, radii, centres, slopes), Recognizer::LinearLaw);
  }
}

// Arcs between the contacts of a ball of growing radius lie askew on what the balls sweep.
TEST(FacesRecognized, FilletOfArcsAcrossAnEdge) {
  Shapes model;
  VekSurface* const fillet = model.Make([](double u, double v) {
    // The radius grows from 3 to 12 over a length of 100. Each arc lies in a plane square to the
    // edge and touches both walls, from (0, r) to (r, 0). This is not the surface that Envelope
    // gives, whose arcs are shifted along the edge.
    const double r = 3 + 9 * u;
    return At(100 * u, r - r * std::cos(VekPIBY2 * v), r - r * std::sin(VekPIBY2 * v));
  });
  // The old rules must agree here, so the second round uses no configuration at all.
  for (VekSoftwareConfiguration* configuration : {model.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    model.configuration = configuration;
    const auto op = model.Recognize(fillet, [](Recognizer& each) { each.SetFilletDetection(); });
    ASSERT_EQ(op->GetSurfaceType(), Recognizer::Fillet) << (configuration ? "newest" : "oldest");
    Recognizer::FilletType type;
    double first, last;
    op->GetFilletData(static_cast<Recognizer::Dir>(1), type, first, last, nullptr);
    // The type differs from the VariableG1 of a surface swept by balls.
    EXPECT_EQ(type, Recognizer::VariableRadius);
    EXPECT_NEAR(first, 3, 1e-4);
    EXPECT_NEAR(last, 12, 1e-4);
  }
}

// The parameters of the whole face are shorter than the tolerance.
TEST(FacesRecognized, BordersOfAFilletWithShortParameters) {
  Shapes model;
  // Both parameters run from 0 to 0.01, as short as the tolerance itself, while the face is 60
  // long and its arc 12. Borders told apart by comparing parameters with a length would all fall
  // together.
  VekSurface* const fillet = MakeSplineSurface(
      model.factory, [](double u, double v) { return At(12 * std::cos(v), 12 * std::sin(v), 60 * u); }, 1e-2, 1e-2);
  std::vector<VekPCurve*> borders;
  std::vector<VekCrvLimits> limits;
  // Counterclockwise round the face, with the first corner repeated at the end so that the last
  // border closes the loop. The expected roles follow this order: v low, u high, v high, u low.
  const double corners[][2] = {{0, 0}, {1e-2, 0}, {1e-2, 1e-2}, {0, 1e-2}, {0, 0}};
  for (int i = 0; i < 4; ++i) {
    borders.push_back(model.factory->CreatePLine(fillet->CreateParam(corners[i][0], corners[i][1]),
                                                 fillet->CreateParam(corners[i + 1][0], corners[i + 1][1]), fillet));
    limits.push_back(borders.back()->GetLimits());
  }
  // The two vectors are handed over as plain arrays. This may happen only after the loop, since
  // each push_back can move their contents.
  const std::unique_ptr<Recognizer> op(CreateSurfaceRecognizer(model.factory, model.newest, fillet, 4, borders.data(),
                                                               limits.data(), nullptr, kTolerance, 1e-2));
  op->Run();
  Recognizer::FilletType type;
  double r1, r2;
  Recognizer::FilletBorderType roles[4] = {};
  op->GetFilletData(static_cast<Recognizer::Dir>(1), type, r1, r2, roles);
  EXPECT_TRUE(roles[0] == Recognizer::LowContact && roles[1] == Recognizer::EndCircle &&
              roles[2] == Recognizer::HighContact && roles[3] == Recognizer::StartCircle);
}

// A torus is as near as the tolerance, but has another radius.
// Near its tip the sections are no arcs. Elsewhere they have to be.
TEST(FacesRecognized, FilletWithADirtyTip) {
  Shapes model;
  for (const bool isAtTip : {true, false}) {
    const auto op = model.Recognize(model.Make([&](double u, double v) {
      // At the tip the dirt reaches about 0.085 near u = 0.075 and is gone from u = 0.3 on. In the
      // other round it is only about 0.031, at u = 0.5, yet the face must be refused. The place
      // counts here, not the size alone: both are above the tolerance.
      const double dirt = isAtTip ? 100 * u * std::pow(std::max(0.3 - u, 0.0), 3) : 0.5 * std::pow(u * (1 - u), 2);
      // The opening is 1.4 * u, which shrinks to nothing at u = 0 and makes the tip.
      const double r = 12 + dirt * std::sin(2 * VekPI * v), angle = 0.3 + 1.4 * u * v;
      return At(r * std::cos(angle), r * std::sin(angle), 60 * u);
    }),
                                    [](Recognizer& each) { each.SetFilletDetection(); });
    ASSERT_EQ(op->GetSurfaceType(), isAtTip ? Recognizer::Fillet : Recognizer::Undefined);
    if (!isAtTip) continue;
    Recognizer::SurfaceType kind;
    Recognizer::FilletType type;
    double r1, r2, opening;
    op->GetFilletData(static_cast<Recognizer::Dir>(1), kind, type, r1, r2, opening, nullptr);
    EXPECT_EQ(kind, Recognizer::PointedFillet);
    // Only the radius at the far end is checked, as the sections near the tip are too short and
    // too dirty for a good one.
    EXPECT_NEAR(r2, 12, 2 * kTolerance);
  }
}

// The radius grows by just 0.12, from 1.2 to 1.32, over a length of 18. The change is small but
// twelve times the tolerance, so both end radii have to be told apart. The slope is the derivative
// 0.24 * u divided by the length.
TEST(FacesRecognized, SlimFilletWhoseRadiusChangesALittle) {
  Shapes model;
  const auto op = model.Recognize(
      model.Make([](double u, double v) { return Envelope(18 * u, 0.3 + 0.9 * v, 1.2 + 0.12 * u * u, 0.24 * u / 18); }),
      [](Recognizer& each) { each.SetFilletDetection(); });
  ASSERT_EQ(op->GetSurfaceType(), Recognizer::Fillet);
  Recognizer::FilletType type;
  double r1, r2;
  op->GetFilletData(static_cast<Recognizer::Dir>(1), type, r1, r2, nullptr);
  EXPECT_NEAR(r1, 1.2, kTolerance);
  EXPECT_NEAR(r2, 1.32, kTolerance);
}

// It is also as near as the tolerance to the inner side of a large torus.
TEST(FacesRecognized, FilletWithAWaist) {
  Shapes model;
  const auto op = model.Recognize(model.Make([](double u, double v) {
    // The radius is 10 at both ends and 10 - 14 / 4 = 6.5 in the middle. Looking at the ends alone
    // would show a constant radius, so the least one has to be sought along the fillet.
    return Envelope(120 * u, 0.3 + 0.6 * v, 10 - 14 * u * (1 - u), -14 * (1 - 2 * u) / 120);
  }),
                                  [](Recognizer& each) { each.SetFilletDetection(); });
  double least = 0, largest = 0;
  op->GetFilletMinMaxRadii(static_cast<Recognizer::Dir>(1), least, largest);
  EXPECT_NEAR(least, 6.5, kTolerance);
  EXPECT_NEAR(largest, 10, kTolerance);
}

// At the foot of a pin of radius 3: the rings around the pin are no sections of it.
TEST(FacesRecognized, FilletRoundAPinHasOneRadius) {
  Shapes model;
  // On this torus both families of parameter lines are circles. Those at constant u have radius 10
  // all over, while the rings round the pin grow from 13 - 10 = 3 to about 5.93. The direction has
  // to be the one with the single radius.
  const auto op = model.Recognize(model.factory->CreateTorus(kFrame, 13, 0, Vek2PI, 10, VekPI, 1.25 * VekPI),
                                  [](Recognizer& each) { each.SetFilletDetection(); });
  Recognizer::Dir direction;
  op->GetFilletIsoparDir(direction);
  EXPECT_EQ(direction, static_cast<Recognizer::Dir>(1));
}

// Sections that start and end as a circle does but cut the corner between.
TEST(FacesRecognized, FilletsWithOtherSections) {
  Shapes model;
  const auto along = static_cast<Recognizer::Dir>(1);
  VekSurface* const smooth = model.Make([](double u, double v) {
    // The squared sine and its derivative vanish at both ends, so a section starts and ends
    // tangent to the circle of radius 12, but in the middle it comes in to 11. That is a hundred
    // times the tolerance away from an arc.
    const double r = 12 - std::pow(std::sin(VekPI * v), 2), angle = 0.3 + 1.4 * v;
    return At(r * std::cos(angle), r * std::sin(angle), 60 * u);
  });
  for (const bool isAccepted : {false, true}) {
    const auto op = model.Recognize(smooth, [&](Recognizer& each) {
      each.SetFilletDetection();
      // The same surface is refused without this permission and accepted with it.
      if (isAccepted) each.SetAcceptG2FilletDetection();
    });
    ASSERT_EQ(op->GetSurfaceType(), isAccepted ? Recognizer::Fillet : Recognizer::Undefined);
    if (!isAccepted) continue;
    Recognizer::SurfaceType kind;
    Recognizer::FilletType type;
    double r1, r2, opening;
    op->GetFilletData(along, kind, type, r1, r2, opening, nullptr);
    EXPECT_EQ(kind, Recognizer::G2Fillet);
    op->GetG2FilletRadii(r1, r2);
    EXPECT_NEAR(r1, 12, 0.1);
    EXPECT_NEAR(r2, 12, 0.1);
  }
  // Their radius law is that of the same normals.
  const auto growing = model.Recognize(model.Make([](double u, double v) {
    // Each section touches two walls at right angles to each other, like an arc with its centre at
    // (size, size), but is 8 percent nearer to that centre in the middle. The size grows from 10
    // to 16, and the last centre is therefore At(16, 16, 300).
    const double size = 10 + 6 * u, r = size * (1 - 0.08 * std::pow(std::sin(VekPI * v), 2)), angle = VekPIBY2 * v;
    return At(size - r * std::cos(angle), size - r * std::sin(angle), 300 * u);
  }),
                                       [](Recognizer& each) {
                                         each.SetFilletDetection();
                                         each.SetAcceptG2FilletDetection();
                                       });
  VekRawColldouble params, radii, slopes;
  VekRawCollint kinds;
  VekListValVekMathPoint places;
  EXPECT_EQ(growing->ComputeRadiusLawAnchors(params, kinds, radii, places, slopes), Recognizer::LinearLaw);
  ASSERT_EQ(radii.Size(), 2);
  EXPECT_NEAR(radii[1], 10, kTolerance);
  EXPECT_LT(places[2].DistanceTo(At(16, 16, 300)), 2 * kTolerance);
  double position = 0;
  EXPECT_EQ(growing->ExtractIsoparm(along, 13, position, kTolerance), S_OK);
  EXPECT_NEAR(position, 30, 0.1);
  // The radius changes, the width does not.
  const auto chordal = model.Recognize(model.Make([](double u, double v) {
    // Half the chord is r * sin(half), which is 8 whatever the opening. The radius meanwhile falls
    // from about 16.7 to 12.4, so the fillet is of constant width 16 and variable radius.
    const double half = 0.5 + 0.2 * u, r = 8 / std::sin(half);
    const double angle = half * (2 * v - 1);
    return At(r * std::cos(angle), r * std::sin(angle), 600 * u);
  }),
                                       [](Recognizer& op) { op.SetFilletDetection(); });
  ASSERT_EQ(chordal->GetSurfaceType(), Recognizer::Fillet);
  double chord = 0;
  EXPECT_TRUE(chordal->IsChordal(along, chord));
  EXPECT_NEAR(chord, 16, kTolerance);

  model.configuration = nullptr;  // the oldest rules know neither
  const auto old = model.Recognize(smooth, [](Recognizer& each) {
    each.SetFilletDetection();
    each.SetAcceptG2FilletDetection();
  });
  EXPECT_EQ(old->GetSurfaceType(), Recognizer::Undefined);
}

// The ends of its sections bend away from the arc.
TEST(FacesRecognized, FilletWithDirtyBorders) {
  Shapes model;
  VekSurface* const surface = model.Make([](double u, double v) {
    // The deviation starts 0.42 from the middle, so it affects the outer 8 percent at each end and
    // grows to 200 * 0.08 * 0.08 * 0.08, about 0.1, at the very border. A margin of 0.1 is enough
    // to leave it out, and without a margin the face is refused.
    const double off = std::max(std::fabs(v - 0.5) - 0.42, 0.0), r = 12 + 200 * off * off * off, angle = 1.4 * v;
    const double out = 80 + r * std::cos(angle);
    return At(out * std::cos(u) + 5 * u * u, out * std::sin(u), r * std::sin(angle));
  });
  for (const double margin : {0.0, 0.1, 0.2}) {
    const auto op = model.Recognize(surface, [margin](Recognizer& each) {
      each.SetFilletDetection();
      each.SetMarginTransverseError(margin);
    });
    ASSERT_EQ(op->GetSurfaceType(), margin > 0 ? Recognizer::Fillet : Recognizer::Undefined);
    if (margin == 0) continue;
    Recognizer::SurfaceType kind;
    Recognizer::FilletType type;
    double r1 = 0, r2 = 0, opening = 0;
    op->GetFilletData(static_cast<Recognizer::Dir>(1), kind, type, r1, r2, opening, nullptr);
    EXPECT_NEAR(r1, 12, 2 * kTolerance);
    EXPECT_NEAR(opening, 1.4, 0.01) << margin;  // with its ends
  }
}

// Some sections cross a dent. A face that is no fillet has no share of valid ones.
TEST(FacesRecognized, SomeSectionsMayBeInvalid) {
  Shapes model;
  VekSurface* const dented = model.Make([](double u, double v) {
    // The dent has its height of 0.5 at u = 0.5 and falls below the tolerance about 0.0625 away
    // from it, or 3.75 in parameters. Only the few sections near parameter 30 are spoiled.
    const double dent = std::exp(-1000 * (u - 0.5) * (u - 0.5)) * std::sin(2 * VekPI * v), angle = 0.3 + 1.4 * v;
    const double r = 12 + 0.5 * dent;
    return At(r * std::cos(angle) + 6 * u * u, r * std::sin(angle), 60 * u);
  });
  for (const double ratio : {0.7, 1.0}) {
    const auto op = model.Recognize(dented, [ratio](Recognizer& each) {
      each.SetFilletDetection();
      each.SetStatisticalApproach(ratio);
    });
    ASSERT_EQ(op->GetSurfaceType(), ratio < 1 ? Recognizer::Fillet : Recognizer::Undefined);
    // Set to a value that no share can have. On a face that is no fillet the call must leave it
    // alone.
    double share = -1;
    VekListPtrVekSurParam places;
    op->GetInvalidData(static_cast<Recognizer::Dir>(1), share, places);
    // The share is that of the valid sections among 21, so it and the number of places found must
    // add up: with two places it would be 1 - 2 / 21.
    EXPECT_NEAR(share, ratio < 1 ? 1 - places.Size() / 21.0 : -1, 1e-9);
    EXPECT_EQ(places.Size() > 0, ratio < 1);
    for (const VekSurParam* place : places) {
      EXPECT_NEAR(place->GetParamU(), 30, 10);
      // The places belong to the caller and have to be deleted here.
      delete place;
    }
  }
}

// Runs one recognizer several times with changing modes. A wish for a kind and limits for the
// radius belong to different modes, and neither may spoil a later search in the other one.
TEST(FacesRecognized, SettingsEndWithTheirMode) {
  Shapes model;
  VekSurface* const cylinder =
      model.Make([](double u, double v) { return At(30 * std::cos(2 * u), 30 * std::sin(2 * u), 40 * v); });
  const auto small = [](Recognizer& each) {
    each.SetFilletDetection();
    each.SetFilletRadiusParam(1, 10);
  };
  // The radius of 30 is beyond the limit of 10, yet a surface that is a cylinder by its own type
  // is reported as one in fillet mode, too.
  EXPECT_EQ(model.Recognize(model.factory->CreateCylinder(kFrame, 30, 0, 20, 0, 2), small)->GetSurfaceType(),
            Recognizer::Cylinder);
  for (VekSoftwareConfiguration* configuration : {model.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    model.configuration = configuration;
    const auto op = model.Recognize(cylinder, [](Recognizer& each) {
      each.SetCanonicType(Recognizer::Sphere);
      each.SetFilletRadiusParam(1, 10);
    });
    EXPECT_EQ(op->GetSurfaceType(), Recognizer::Undefined);
    op->SetFilletDetection();
    op->Run();
    // With the newest rules the limits given earlier still hold when the mode changes to fillets,
    // so the radius of 30 is too large. The oldest rules no longer apply them and find a fillet.
    EXPECT_EQ(op->GetSurfaceType(), configuration ? Recognizer::Undefined : Recognizer::Fillet);  // radii last
    op->SetCanonicDetection();
    op->Run();
    // The wish for a sphere has ended with the first canonic mode. If it were kept, nothing would
    // be found here.
    EXPECT_EQ(op->GetSurfaceType(), Recognizer::Cylinder);
  }
}

// Covers the leaning walls, with and without a given pull direction, a cone whose draft can be
// checked exactly, a twisted face that has none, and then sweeps of a circle along an arc and
// along a line.
TEST(FacesRecognized, DraftsAndCircularSweeps) {
  Shapes model;
  const double angle = 0.1;
  // Walls on a curve, leaning inwards by the angle.
  VekSurface* const wall = model.Make([&](double u, double v) {
    VekMathVector along(60, 40 * std::cos(4 * u), 0);
    along.Normalize();
    // At height 30 * v * cos(angle) the wall has moved sideways by 30 * v * sin(angle), square to
    // the curve, so the straight lines are 30 long and lean by exactly 0.1 all over.
    const double out = 30 * v * std::sin(angle);
    return At(60 * u + out * along[1], 10 * std::sin(4 * u) - out * along[0], 30 * v * std::cos(angle));
  });
  for (const bool isGiven : {false, true}) {
    const auto op = model.Recognize(wall, [&](Recognizer& each) {
      isGiven ? each.SetDraftDetection(VekMathDirection(kFrame.GetThirdDirection())) : each.SetDraftDetection();
    });
    ASSERT_EQ(op->GetSurfaceType(), Recognizer::Draft) << isGiven;
    VekMathAxis axis;
    double found = 0;
    op->GetDraftData(static_cast<Recognizer::Dir>(1), axis, found, nullptr);
    // Here only the size of the angle is compared; the sign has its own checks further on.
    EXPECT_NEAR(std::fabs(found), angle, 1e-3);
    EXPECT_LT(AngleBetweenLines(axis.GetThirdDirection(), kFrame.GetThirdDirection()), 1e-3);
  }
  // On a cone the sign follows the parameters, also when the direction is given; elsewhere it tells the side then.
  VekSurface* const cone = model.factory->CreateCone(kFrame, 20, VekPIBY2 - angle, 0, 2, 0, 30);
  for (const bool isGiven : {false, true}) {
    const auto op = model.Recognize(cone, [&](Recognizer& each) {
      isGiven ? each.SetDraftDetection(VekMathDirection(kFrame.GetThirdDirection())) : each.SetDraftDetection();
    });
    VekMathAxis axis;
    double found = 0;
    op->GetDraftData(static_cast<Recognizer::Dir>(1), axis, found, nullptr);
    EXPECT_NEAR(found, -angle, 1e-9) << isGiven;
    VekMathPoint apex;
    static_cast<VekCone*>(cone)->GetApex(apex);
    // The axis returned for a cone starts at its apex.
    EXPECT_LT(axis.GetOrigin().DistanceTo(apex), 1e-6);
  }
  // Rulings that turn: no angle is the same all over.
  const Shapes::Form twisted = [](double u, double v) {
    return At(60 * u, 30 * v * std::cos(u), 30 * v * std::sin(u));
  };
  EXPECT_EQ(model.Recognize(model.Make(twisted), [](Recognizer& op) { op.SetDraftDetection(); })->GetSurfaceType(),
            Recognizer::Undefined);

  const auto pipe = model.Recognize(model.Make([](double u, double v) {
    // A tube of radius 8 round a circle of radius 60, open over 5 of about 6.28 radians. The tube
    // is a torus, but in this mode it has to be told as a sweep.
    const double r = 60 + 8 * std::cos(5 * v);
    return At(r * std::cos(u), r * std::sin(u), 8 * std::sin(5 * v));
  }),
                                    [](Recognizer& op) { op.SetCircularSweepDetection(); });
  ASSERT_EQ(pipe->GetSurfaceType(), Recognizer::CircularSweep);
  VekOzmOutput findings(VekOzmOutput::Memory);
  EXPECT_EQ(pipe->CheckOutput(findings), VekOzmOperator::VekCheckOK);
  const auto along = static_cast<Recognizer::Dir>(1);
  double radius = 0, opening = 0;
  pipe->GetCircularSweepData(along, radius, opening);
  EXPECT_NEAR(radius, 8, kTolerance);
  EXPECT_NEAR(opening, 5, 1e-2);
  VekCurve* const centres = pipe->GetCircularSweepCentreCurve(along);
  ASSERT_NE(centres, nullptr);
  // The parameter 23.7 is just some inner place. Every point of the centre curve is 60 from the
  // origin of the frame.
  EXPECT_NEAR(centres->EvalPoint(centres->CreateParam(23.7)).DistanceTo(kFrame.GetOrigin()), 60, kTolerance);

  VekCurve* const profile = model.factory->CreateLine(VekMathPoint(12, 0, 0), VekMathPoint(12, 0, 40));
  const auto turned =
      model.Recognize(model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, 1.5),
                      [](Recognizer& op) { op.SetCircularSweepDetection(); });
  const VekCurve* const axis = turned->GetCircularSweepCentreCurve(along);
  // For a straight sweep the centre curve has to be a true line and not merely a curve close to
  // one. Its high end must lie at height 40, so it covers the whole length of the profile and runs
  // in the same sense.
  ASSERT_TRUE(axis && axis->IsATypeOf(VekLine::kType));
  EXPECT_LT(axis->EvalPoint(axis->GetLimits().GetHigh()).DistanceTo(VekMathPoint(0, 0, 40)), kTolerance);
}

// A chamfer between the plane z = 0 and a second support, with borders and traces.
struct ChamferedFace {
  // Traces and edges are filled together and match by position. Borders may be more numerous,
  // since a border without a neighbour adds neither a trace nor an edge; positions in it can't be
  // carried over to the other two lists.
  VekListPtrVekPCurve borders, traces;
  VekListPtrVekEdgeCurve edges;
  VekListPtrVekCrvLimits limits;
  // Has to be set before AddBorder and Make, which both use it.
  VekSurface* surface;
  // The straight border of a plane, which may be one of a neighbouring plane, too.
  void AddBorder(const Shapes& model, const VekMathPoint& from, const VekMathPoint& to, VekSurface* neighbour) {
    // Carries the two points into the parameters of a plane and joins them by a line there. Both
    // points must lie in that plane, as the result of the inversion is not looked at.
    const auto line = [&](VekSurface* plane) {
      VekSurParam a, b;
      plane->InvertPoint(from, plane->GetMaxLimits(), a), plane->InvertPoint(to, plane->GetMaxLimits(), b);
      return model.factory->CreatePLine(a, b, plane);
    };
    VekPCurve* const border = line(surface);
    borders.Append(border);
    // Without a neighbour the border is still part of the face, but nothing is known of what lies
    // beyond it.
    if (!neighbour) return;
    VekPCurve* const trace = line(neighbour);
    traces.Append(trace);
    edges.Append(VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                     ->CreateMergedCurve(border, border->GetLimits(), trace, trace->GetLimits()));
  }
  // Only makes the recognizer. The caller chooses the chamfer mode and starts the run.
  std::unique_ptr<Recognizer> Make(Shapes& model) {
    return std::unique_ptr<Recognizer>(CreateSurfaceRecognizer(model.factory, model.newest, surface, borders, traces,
                                                               edges, limits, nullptr, kTolerance, 1e-2));
  }
};

// What callers with an old configuration rely on.
TEST(FacesRecognized, OlderLevels) {
  Shapes model;
  // A cylinder of which no parameter line is straight takes points to be found.
  VekSurface* const slanting = model.Make(kShapes[2].form);
  // A wall along the pull is a draft without angle.
  VekCurve* const profile = model.factory->CreateCircle(30, VekMathPlane(), 0, 1.3);
  VekSurface* const wall =
      model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 20);
  // The largest radius itself is the limit, or it and the tolerance.
  VekSurface* const fillet = model.factory->CreateCylinder(kFrame, 12 + 0.5 * kTolerance, 0, 40, 0, 1.5);
  // Each case is run with the newest rules and with none, and the two expected types stand in this
  // order. The second case shows that the slanting cylinder is found through points only: without
  // them the newest rules find nothing either.
  const struct {
    VekSurface* surface;
    std::function<void(Recognizer&)> set;
    Recognizer::SurfaceType newest, oldest;
  } cases[] = {
      {slanting, [](Recognizer&) {}, Recognizer::Cylinder, Recognizer::Undefined},
      {slanting, [](Recognizer& op) { op.UsePointCloudMethod(false); }, Recognizer::Undefined, Recognizer::Undefined},
      {wall, [](Recognizer& op) { op.SetDraftDetection(VekMathDirection(0, 0, 1)); }, Recognizer::Undefined,
       Recognizer::Draft},
      {fillet, [](Recognizer& op) { op.SetFilletDetection(), op.SetFilletRadiusParam(0, 12); }, Recognizer::Fillet,
       Recognizer::Cylinder},
  };
  for (const auto& c : cases) {
    const int index = static_cast<int>(&c - cases);
    model.configuration = model.newest;
    EXPECT_EQ(model.Recognize(c.surface, c.set)->GetSurfaceType(), c.newest) << index;
    model.configuration = nullptr;
    EXPECT_EQ(model.Recognize(c.surface, c.set)->GetSurfaceType(), c.oldest) << index;
  }
}

// Where the radius varies much, the balls are larger than the arcs in which they touch.
TEST(FacesRecognized, OlderLevelsMeasureArcs) {
  Shapes model;
  // The radius grows by 12 over 60, a slope of 0.2. The last ball has radius 22 and touches in an
  // arc of 22 * sqrt(1 - 0.04), about 21.56. The newest rules give the first number, the oldest
  // ones the second.
  VekSurface* const fillet =
      model.Make([](double u, double v) { return Envelope(60 * u, 0.3 + 1.4 * v, 10 + 12 * u, 0.2); });
  for (VekSoftwareConfiguration* configuration : {model.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    model.configuration = configuration;
    const auto op = model.Recognize(fillet, [](Recognizer& each) { each.SetFilletDetection(); });
    VekRawColldouble params, radii, slopes;
    VekRawCollint kinds;
    VekListValVekMathPoint centres;
    op->ComputeRadiusLawAnchors(params, kinds, radii, centres, slopes);
    ASSERT_EQ(radii.Size(), 2);
    EXPECT_NEAR(radii[2], configuration ? 22 : 22 * std::sqrt(0.96), 1e-3);
  }
}

// Two walls that lean by the same amount to opposite sides. With the pull direction given, the
// newest rules tell them apart by the sign of the angle, while the oldest ones give the positive
// angle for both.
TEST(FacesRecognized, OlderLevelsDoNotTellTheSideOfADraft) {
  Shapes model;
  for (const double lean : {0.1, -0.1}) {
    VekSurface* const wall = model.Make([lean](double u, double v) {
      VekMathVector along(60, 40 * std::cos(4 * u), 0);
      along.Normalize();
      // Over a height of 30 * v the wall moves sideways by 30 * v * lean, so lean is the tangent
      // and the angle is atan(0.1), a little less than 0.1.
      return At(60 * u + 30 * v * lean * along[1], 10 * std::sin(4 * u) - 30 * v * lean * along[0], 30 * v);
    });
    for (VekSoftwareConfiguration* configuration : {model.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
      model.configuration = configuration;
      const auto op = model.Recognize(
          wall, [](Recognizer& each) { each.SetDraftDetection(VekMathDirection(kFrame.GetThirdDirection())); });
      VekMathAxis axis;
      double found = 0;
      op->GetDraftData(static_cast<Recognizer::Dir>(1), axis, found, nullptr);
      EXPECT_NEAR(found, configuration ? std::atan(lean) : std::atan(0.1), 1e-3);
    }
  }
}

// The angle of a leaning plane tells to which side it leans, also when the straight lines that were found run level.
TEST(FacesRecognized, DraftWithLevelLines) {
  Shapes model;
  VekMathVector x, y, up;
  kFrame.GetDirections(x, y, up);
  for (int i = 0; i < 16; ++i) {
    SCOPED_TRACE(i);
    // A level direction, turned by one radian in each round. The sixteen headings go more than
    // twice round without meeting again, so a sign that depends on how the wall stands in space
    // would show.
    const VekMathVector level = x * std::cos(i) + y * std::sin(i);
    VekPlane* const wall =
        model.factory->CreatePlane(VekMathPlane(VekMathPoint(3, 4, 5), up - (up ^ level) * 0.5, level));
    wall->SetLimits(VekSurLimits(0, 0, 60, 30, wall->GetParamReference()));
    const auto op = model.Recognize(wall, [&](Recognizer& each) { each.SetDraftDetection(VekMathDirection(up)); });
    VekMathAxis axis;
    double found = 0;
    op->GetDraftData(static_cast<Recognizer::Dir>(1), axis, found, nullptr);
    EXPECT_NEAR(found, std::atan(0.5), 1e-9);
    // The scalar product must be 1 and not -1: the axis has to keep the sense of the direction
    // that was given.
    EXPECT_NEAR(axis.GetThirdDirection() * up, 1, 1e-9);
  }
}

// Opposite places of a round edge are across from each other, too.
TEST(FacesRecognized, ChamferRoundABoss) {
  Shapes model;
  VekMathVector x, y, z;
  kFrame.GetDirections(x, y, z);
  VekSurface* const top = model.factory->CreatePlane(VekMathPlane(kFrame.GetOrigin(), x, y));
  for (const double turn : {VekPI, Vek2PI}) {
    // 3 off the top, 4 off a wall of radius 30.
    VekCurve* const slope = model.factory->CreateLine(At(27, 0, 0), At(30, 0, -4));
    VekSurface* const wall = model.factory->CreateCylinder(kFrame, 30, -4, 0, 0, turn);
    ChamferedFace face;
    face.surface = model.factory->CreateRevolutionSurface(slope, slope->GetLimits(), kFrame, 0, turn);
    // On the turned surface u runs down the slope and v round the axis, while on the cylinder u is
    // the angle and v the height. The lambdas below depend on this: round keeps u fixed, across
    // keeps v fixed.
    double u[2], v[2], onWall[4];
    face.surface->GetLimits().GetExtremities(u[0], v[0], u[1], v[1]);
    wall->GetLimits().GetExtremities(onWall[0], onWall[1], onWall[2], onWall[3]);
    const auto round = [&](int end) {
      return model.factory->CreatePLine(face.surface->CreateParam(u[end], v[0]),
                                        face.surface->CreateParam(u[end], v[1]), face.surface);
    };
    const auto across = [&](int end) {
      return model.factory->CreatePLine(face.surface->CreateParam(u[0], v[end]),
                                        face.surface->CreateParam(u[1], v[end]), face.surface);
    };
    // In this order the contact borders are the first and the third, which the index 2 * i - 1
    // picks for the edges below.
    for (VekPCurve* border : {round(0), across(1), round(1), across(0)}) face.borders.Append(border);
    face.traces.Append(model.factory->CreatePCircle(27, top->CreateParam(0, 0), 0, turn, top));
    // The trace on the wall lies at its low height, -4, where the slope ends. Both traces run in
    // the sense of growing angle, as their borders do.
    face.traces.Append(model.factory->CreatePLine(wall->CreateParam(onWall[0], onWall[1]),
                                                  wall->CreateParam(onWall[2], onWall[1]), wall));
    for (const int i : {1, 2})
      face.edges.Append(VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                            ->CreateMergedCurve(face.borders[2 * i - 1], face.borders[2 * i - 1]->GetLimits(),
                                                face.traces[i], face.traces[i]->GetLimits()));
    const auto op = face.Make(model);
    op->SetChamferTool(VekChamferTool(model.newest, 3, 4, VekChamferD1D2ToolType));
    op->Run();
    EXPECT_EQ(op->GetSurfaceType(), Recognizer::Chamfer) << turn;
  }
}

// The same four kinds of chamfer are looked for on a flat face and on a conical one. First all
// kinds are asked for at once, then each as a request of its own, which must fail when it is off
// by 0.1 and pass again with a wider tolerance. At last a host fetches the results through the
// interface.
TEST(FacesRecognized, ChamfersOfEveryKind) {
  Shapes model;
  VekGeoFactoryProtected& inner = *VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory);
  VekMathVector x, y, z;
  kFrame.GetDirections(x, y, z);
  for (const bool isRound : {false, true}) {
    // Along a straight edge, and round the top of a cylinder of radius 30: 3 off the top, 4 off the wall.
    const double length = 50, turn = 2;
    // The two contacts at the share t of the edge: 3 from the edge on the top and 4 from it on the
    // wall. All curves and surfaces of this test are made from these two functions, so they fit
    // together in both rounds.
    const auto onTop = [&](double t) {
      return isRound ? At(27 * std::cos(turn * t), 27 * std::sin(turn * t), 0) : At(length * t, -3, 0);
    };
    const auto onWall = [&](double t) {
      return isRound ? At(30 * std::cos(turn * t), 30 * std::sin(turn * t), -4) : At(length * t, 0, -4);
    };
    ChamferedFace face;
    // The conical face is a spline surface ruled from contact to contact, so its kind is not given
    // by its type. The straight one is a plane.
    face.surface = isRound ? model.Make([&](double u, double v) { return onTop(u) + v * (onWall(u) - onTop(u)); })
                           : model.factory->CreatePlane(VekMathPlane(onTop(0), x, onWall(0) - onTop(0)));
    VekSurface* const top = model.factory->CreatePlane(VekMathPlane(kFrame.GetOrigin(), x, y));
    VekSurface* const wall = isRound
                                 ? static_cast<VekSurface*>(model.factory->CreateCylinder(kFrame, 30, -10, 0, 0, turn))
                                 : model.factory->CreatePlane(VekMathPlane(kFrame.GetOrigin(), z, x));
    const auto place = [](VekSurface* surface, const VekMathPoint& point) {
      VekSurParam param;
      // An inversion that fails would leave a useless parameter behind, so it is checked right
      // here.
      EXPECT_NE(surface->InvertPoint(point, surface->GetMaxLimits(), param), 0);
      return param;
    };
    const auto line = [&](VekSurface* surface, const VekMathPoint& a, const VekMathPoint& b) {
      return model.factory->CreatePLine(place(surface, a), place(surface, b), surface);
    };
    // The contacts have the indices 0 and 2 and the ends 1 and 3. The edges are joined with
    // borders[2 * i] for this reason.
    VekPCurve* const borders[] = {line(face.surface, onTop(0), onTop(1)), line(face.surface, onTop(1), onWall(1)),
                                  line(face.surface, onWall(0), onWall(1)), line(face.surface, onWall(0), onTop(0))};
    VekPCurve* const traces[] = {isRound ? static_cast<VekPCurve*>(model.factory->CreatePCircle(
                                               27, place(top, kFrame.GetOrigin()), 0, turn, top))
                                         : line(top, onTop(0), onTop(1)),
                                 line(wall, onWall(0), onWall(1))};
    for (VekPCurve* border : borders) face.borders.Append(border);
    for (const int i : {0, 1}) {
      face.traces.Append(traces[i]);
      face.edges.Append(
          inner.CreateMergedCurve(borders[2 * i], borders[2 * i]->GetLimits(), traces[i], traces[i]->GetLimits()));
    }
    // The angle at the top contact, about 53.1 degrees. With the distances 3 and 4 the slope is 5
    // long, which is the first value of the kind that is given by a length and an angle. The last
    // kind has 4 before 3.
    const double slope = std::atan2(4, 3);
    const struct {
      int type;
      double values[2];
    } kinds[] = {{VekChamferD1D2ToolType, {3, 4}},
                 {VekChamferD1A1ToolType, {3, slope}},
                 {VekChamferDA1ToolType, {5, slope}},
                 {VekChamferApproxD1D2ToolType, {4, 3}}};
    const auto all = face.Make(model);
    all->SetAllChamferDetectionMode();
    all->Run();
    ASSERT_EQ(all->GetSurfaceType(), Recognizer::Chamfer) << isRound;
    VekRawCollint directions, orientations, codes;
    VekListPtrVekChamferTool tools;
    // Four entries are filled in step, one for each kind and in the order of the table above. The
    // tools belong to the caller.
    all->GetChamferData(directions, tools, &orientations, &codes);
    ASSERT_EQ(tools.Size(), 4);
    for (const int i : {0, 1, 2, 3}) {
      EXPECT_EQ(tools[i + 1]->GetType(), kinds[i].type);
      EXPECT_NEAR(tools[i + 1]->GetFirstValue(), kinds[i].values[0], kTolerance);
      EXPECT_NEAR(tools[i + 1]->GetSecondValue(), kinds[i].values[1], kTolerance);
      EXPECT_EQ(codes[i + 1], i == 0 ? 3 : i == 1 ? 2 : i == 2 ? 4 : 1);
      delete tools[i + 1];
      // The same as a request, and one that is not met.
      const auto one = face.Make(model);
      one->SetChamferTool(VekChamferTool(model.newest, kinds[i].values[0], kinds[i].values[1], kinds[i].type));
      one->Run();
      EXPECT_EQ(one->GetSurfaceType(), Recognizer::Chamfer);
      // The first value is off by 0.1, ten times the tolerance. The wider tolerance of 0.2 set
      // after it on the same recognizer must be enough to accept the unchanged request.
      one->SetChamferTool(VekChamferTool(model.newest, kinds[i].values[0] + 0.1, kinds[i].values[1], kinds[i].type));
      one->Run();
      EXPECT_EQ(one->GetSurfaceType(), Recognizer::Undefined);
      one->SetToleranceForHealedChamfer(0.2, 0.1);
      one->UpdateTol(kTolerance, 1e-2);
      one->Run();
      EXPECT_EQ(one->GetSurfaceType(), Recognizer::Chamfer);
    }
    // Hosts hand in tools of their own to be filled, as many as they want.
    VekChamferTool own[2];
    VekListPtr<VekIPGMChamferTool> interfaces;
    for (VekChamferTool& tool : own) interfaces.Append(Ask<VekIPGMChamferTool>(tool, IID_VekIPGMChamferTool));
    auto* const host = Ask<VekIPGMSurfaceRecognizer>(*all, IID_VekIPGMSurfaceRecognizer);
    VekRawCollint bevels;
    // The host hands in two tools although four kinds were found. Just these two are filled, in
    // the usual order, while the directions still tell all four.
    host->GetChamferData(directions, bevels, interfaces, nullptr, nullptr);
    EXPECT_EQ(directions.Size(), 4);
    for (const int i : {0, 1}) {
      EXPECT_EQ(interfaces[i + 1]->GetType(), kinds[i].type);
      EXPECT_NEAR(interfaces[i + 1]->GetSecondValue(), kinds[i].values[1], kTolerance);
      // The interfaces are given back before the tools, which are local, go out of scope.
      interfaces[i + 1]->Release();
    }
    host->Release();
  }
}

// A flat top between four slopes cuts off the edges in which opposite slopes would meet. One slope may be missing.
TEST(FacesRecognized, ChamferWithItsEndsOnNeighbours) {
  Shapes model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const VekMathPoint corners[] = {{0, 0, 0}, {20, 0, 0}, {50, 0, 0}, {50, 30, 0}, {0, 30, 0}};  // a side in two pieces
  // One direction for each side, with the first used twice because that side comes in two pieces.
  // Each neighbour falls away by 45 degrees. The slopes at y = 0 and y = 30 would meet 15 above
  // the face, those at x = 0 and x = 50 would meet 25 above it.
  const VekMathVector outwards[] = {-y, -y, x, y, -x};
  for (const bool isOpen : {false, true}) {
    ChamferedFace face;
    face.surface = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y));
    for (int i = 0; i < 5; ++i)
      face.AddBorder(model, corners[i], corners[(i + 1) % 5],
                     isOpen && i == 2
                         ? nullptr
                         : model.factory->CreatePlane(VekMathPlane(corners[i], outwards[i] ^ z, outwards[i] - z)));
    const auto op = face.Make(model);
    op->SetAllChamferDetectionMode();
    op->Run();
    VekRawCollint directions;
    VekListPtrVekChamferTool tools;
    op->GetChamferData(directions, tools, nullptr, nullptr);
    std::string found;
    for (int i = 1; i <= tools.Size(); ++i) {
      // Writes each find as its type and its direction, so one string checks the number, the order
      // and the direction of all of them.
      found += std::to_string(tools[i]->GetType()) + (directions[i] == 1 ? "u " : "v ");
      delete tools[i];
    }
    // When the slope at x = 50 is left out, the side has a border but no neighbour. The pair
    // across x is then incomplete and all finds marked v go, while those of the other pair stay
    // the same.
    EXPECT_EQ(found, isOpen ? "3u 4u 7u 31u " : "3v 3u 4u 7u 31v 31u ");
  }
}

// On a sharp wedge, the far contact can lie behind the near one. The angle there is obtuse, and no angle of a chamfer.
TEST(FacesRecognized, ChamferOfASharpWedge) {
  Shapes model;
  const VekMathVector y(0, 1, 0);
  const double wedge = 40 * VekDegreeToRadian;
  const VekMathVector first(1, 0, 0), second(std::cos(wedge), 0, std::sin(wedge));
  // The angle at the near contact comes from the triangle of edge, near and far. For 5 and 4 it is
  // atan2(2.57, 1.94), about 53 degrees. For 4 and 10 the second argument is 4 - 7.66, which is
  // negative, so the angle is obtuse and the two kinds with an angle must not appear.
  const struct {
    double distances[2];
    bool hasAngle;
  } cases[] = {{{5, 4}, true}, {{4, 10}, false}};
  for (const auto& [distances, hasAngle] : cases) {
    const VekMathPoint near = VekMathPoint() + distances[0] * first, far = VekMathPoint() + distances[1] * second;
    const VekMathPoint corners[] = {near, near + 50 * y, far + 50 * y, far};
    // Only the two contacts have supports. The ends at y = 50 and y = 0 are plain borders.
    VekSurface* const supports[] = {model.factory->CreatePlane(VekMathPlane(VekMathPoint(), first, y)), nullptr,
                                    model.factory->CreatePlane(VekMathPlane(VekMathPoint(), second, y)), nullptr};
    ChamferedFace face;
    face.surface = model.factory->CreatePlane(VekMathPlane(near, y, far - near));
    for (int i = 0; i < 4; ++i) face.AddBorder(model, corners[i], corners[(i + 1) % 4], supports[i]);
    const auto op = face.Make(model);
    op->SetAllChamferDetectionMode();
    op->Run();
    VekRawCollint directions;
    VekListPtrVekChamferTool tools;
    op->GetChamferData(directions, tools, nullptr, nullptr);
    int angles = 0;
    for (int i = 1; i <= tools.Size(); ++i) {
      const int type = tools[i]->GetType();
      if (type == VekChamferD1D2ToolType) {
        EXPECT_NEAR(tools[i]->GetSecondValue(), distances[1], kTolerance);
      } else if (type == VekChamferD1A1ToolType || type == VekChamferDA1ToolType) {
        ++angles;
        EXPECT_NEAR(tools[i]->GetSecondValue(),
                    std::atan2(distances[1] * std::sin(wedge), distances[0] - distances[1] * std::cos(wedge)), 1e-3);
      }
      delete tools[i];
    }
    // The kinds that use distances alone remain possible in both cases, which leaves two of four
    // on the obtuse one.
    EXPECT_EQ(tools.Size(), hasAngle ? 4 : 2) << distances[1];
    EXPECT_EQ(angles, hasAngle ? 2 : 0) << distances[1];
  }
}

// Between two other chamfers little is left of the edge of the wall.
TEST(FacesRecognized, ShortMitredChamfer) {
  Shapes model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The contact on the top is 10 long, the one on the wall only 3, from x = 4 to x = 7. Just there
  // do the two contacts face each other squarely; nearer to the ends a place on the top has only a
  // mitred end across from it.
  const VekMathPoint corners[] = {{0, -3, 0}, {10, -3, 0}, {7, 0, -4}, {4, 0, -4}};
  VekSurface* const supports[] = {model.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y)), nullptr,
                                  model.factory->CreatePlane(VekMathPlane(VekMathPoint(), z, x)), nullptr};
  ChamferedFace face;
  face.surface = model.factory->CreatePlane(VekMathPlane(corners[0], x, VekMathVector(0, 3, -4)));
  for (int i = 0; i < 4; ++i) face.AddBorder(model, corners[i], corners[(i + 1) % 4], supports[i]);
  const auto op = face.Make(model);
  op->SetChamferTool(VekChamferTool(model.newest, 3, 4, VekChamferD1D2ToolType));
  op->Run();
  EXPECT_EQ(op->GetSurfaceType(), Recognizer::Chamfer);
}

// Surfaces of no special form must not be taken for anything. Mode 0 adds nothing and so tries the
// canonic kinds, the other three try fillets, drafts and circular sweeps.
TEST(FacesRecognized, RandomSurfacesAreNothing) {
  Shapes model;
  RandomSurfaces random(model.factory, 5);
  for (int i = 0; i < 20; ++i) {
    const VekSurface* const surface = random.Make("NURBS");
    for (int mode = 0; mode < 4; ++mode)
      EXPECT_EQ(model
                    .Recognize(surface,
                               [mode](Recognizer& op) {
                                 // Fillets are tried with the permission for other sections as
                                 // well, which is the looser search.
                                 if (mode == 1) op.SetFilletDetection(), op.SetAcceptG2FilletDetection();
                                 if (mode == 2) op.SetDraftDetection();
                                 if (mode == 3) op.SetCircularSweepDetection();
                               })
                    ->GetSurfaceType(),
                Recognizer::Undefined)
          << i << mode;
  }
}

// Checks the text that describes a result. The numbers are those of the shapes at the top, such as
// 63.4 degrees for the cone and 20 and 60 for the torus.
TEST(FacesRecognized, TellsWhatItFound) {
  Shapes model;
  const struct {
    // The index into kShapes. The cylinder, 2, is run in fillet mode and must be described as a
    // fillet of constant radius 30.
    int shape;
    void (Recognizer::*mode)();
    const char* texts[3];
  } cases[] = {
      {0, &Recognizer::SetCanonicDetection, {"Plane \n- Point on the plane  : (", "- Plane normal : (", ""}},
      {1, &Recognizer::SetCanonicDetection, {" Sphere \n- Center :(30", "- Radius : 30", ""}},
      {3, &Recognizer::SetCanonicDetection, {" Cone \n- Apex : (", "- Axis : (", " rad (63.4"}},
      {4, &Recognizer::SetCanonicDetection, {" Torus \n", "- Minor Radius : 20", "- Major Radius : 60"}},
      {2,
       &Recognizer::SetFilletDetection,
       {" Fillet \n - Canonicity : Cylindrical\n", " - Constant Fillet Along ", "30"}},
  };
  for (const auto& each : cases) {
    const auto op = model.Recognize(model.Make(kShapes[each.shape].form), [&](Recognizer& r) { (r.*each.mode)(); });
    VekOzmOutput out(VekOzmOutput::Memory);
    op->DumpOutput(out);
    std::string text;
    out.Get(text);
    for (const char* part : each.texts) EXPECT_NE(text.find(part), std::string::npos) << part << " in\n" << text;
  }
  // Asked for the law of a radius that never changes.
  const auto op = model.Recognize(model.factory->CreateCylinder(kFrame, 12, 0, 40, 0, 1.5), [](Recognizer& r) {
    r.SetRecognizerTools(VekSurfRecoRadiusLawAnchors);
    // On a cylinder made by the factory the second parameter is the height, so the sections lie in
    // direction 2, unlike those of the spline surfaces. The input says that the radius is
    // variable, and the answer must still be that it is constant.
    r.SetAdvToolInput(VekSurfRecoRadiusLawAnchors, static_cast<Recognizer::Dir>(2), Recognizer::VariableRadius,
                      VekRawCollint(), VekRawColldouble());
  });
  VekOzmOutput out(VekOzmOutput::Memory);
  op->DumpOutput(out);
  std::string text;
  out.Get(text);
  // The whole text is compared, so its spelling and its two spaces have to match what the operator
  // writes.
  EXPECT_EQ(text, "Canoncicity :  Constant\n");
}

// Runs two different surfaces, a cylinder and a torus, so that the two rounds don't have the same
// input. The same pair is used once in canonic and once in fillet mode.
TEST(FacesRecognized, Replay) {
  Shapes model;
  VekSurface* const cylinder = model.Make(kShapes[2].form);
  VekSurface* const torus = model.Make(kShapes[4].form);
  CheckReplay("VekSurfaceRecognizer", [&](bool isFirst) { model.Recognize(isFirst ? cylinder : torus); });
  CheckReplay(
      "VekFilletGeoRecognizer",
      [&](bool isFirst) {
        model.Recognize(isFirst ? cylinder : torus, [](Recognizer& op) { op.SetFilletDetection(); });
      },
      "VekSurfaceRecognizer");
}

// A narrow notch must not be overlooked between the places that are examined. Without it the sheet
// is a plane and the bent surface a tabulated cylinder; with it, neither may be found.
TEST(FacesRecognized, ANotchInAShortPatchIsSeen) {
  const TestModel model;
  // Uses its own recognizer because it hands in the limits of the face and a tolerance of 0.001,
  // ten times narrower than kTolerance. Even the shallow notch of 0.05 is then fifty times the
  // tolerance.
  const auto recognize = [&](VekSurface* face, bool wantsTabulated) {
    VekListPtrVekPCurve borders, traces;
    VekListPtrVekEdgeCurve edges;
    VekListPtrVekCrvLimits limits;
    const VekSurLimits box = face->GetLimits();
    const std::unique_ptr<Recognizer> op(
        CreateSurfaceRecognizer(model.factory, model.newest, face, borders, traces, edges, limits, &box, 0.001, 0.01));
    op->SetCanonicDetection();
    if (wantsTabulated) op->SetCanonicType(Recognizer::TabulatedCylinder);
    op->Run();
    return op->GetSurfaceType();
  };
  for (const double depth : {0., 0.05, 0.3})
    for (const double place : {5., 43.1}) {
      const Notched notched{.place = place, .depth = depth};
      // Three rows with the middle one lifted by 10, which bends the sheet across its length. The
      // notch is added to that row alone.
      const auto bent = [](double x, double notch, int row) {
        return VekMathPoint(x, 20 * row, row == 1 ? 10 + notch : 0);
      };
      EXPECT_EQ(recognize(notched.MakeSheet(model.factory), false), depth == 0 ? Recognizer::Plane : 0) << depth;
      EXPECT_EQ(recognize(notched.MakeSurface(model.factory, 3, bent), true),
                depth == 0 ? Recognizer::TabulatedCylinder : 0)
          << depth;
    }
}

// A quarter of a rod of radius 12 with a narrow groove, round it or along it.
TEST(FacesRecognized, AGrooveEndsACircularSweep) {
  Shapes model;
  for (const double depth : {0., 0.3})
    for (const double place : {5., 43.1}) {
      // The profile of a rod of radius 12, with the notch pointing along the radius. Turned about
      // the axis, it becomes a groove round the rod.
      VekCurve* const side = Notched{.place = place, .depth = depth}.MakeCurve(
          model.factory, [](double x, double notch) { return VekMathPoint(12 + notch, 0, x); });
      // A quarter circle in three arcs of degree 2, which share their end poles: 2 * 3 + 1 = 7.
      // The middle arc is one degree wide and carries the groove that runs along the rod.
      VekMathSetOfPoints poles(7);
      std::vector<double> weights = {1}, knots = {0};
      poles[0] = VekMathPoint(12, 0, 0);
      for (int i = 0; i < 3; ++i) {
        // Takes half the angle of the current arc. It has to be read before push_back at the end
        // of the loop adds the new knot, because knots.back() is still the end of the previous
        // arc.
        const double end = i == 2 ? 90 : place + i, half = 0.5 * (end - knots.back()) * VekDegreeToRadian;
        // A pole at 12 / cos(half) with the weight cos(half) gives a true arc of radius 12. Adding
        // 2 * depth in the middle arc moves its midpoint by 2 * depth / (1 + cos(half)), which is
        // almost exactly depth, so 0.3 here as well.
        const double r = (i == 1 ? 12 + 2 * depth : 12) / std::cos(half), to = end * VekDegreeToRadian;
        poles[2 * i + 1] = VekMathPoint(r * std::cos(to - half), r * std::sin(to - half), 0);
        poles[2 * i + 2] = VekMathPoint(12 * std::cos(to), 12 * std::sin(to), 0);
        weights.insert(weights.end(), {std::cos(half), 1});
        knots.push_back(end);
      }
      VekCurve* const section = model.factory->CreateNurbsCurve(MakeKnots(2, knots, {2, 2}), 1, poles, weights.data());
      const VekSurface* const rods[] = {
          model.factory->CreateRevolutionSurface(side, side->GetLimits(), VekMathAxis(), 0, VekPIBY2),
          model.factory->CreateTabulatedCylinder(section, section->GetLimits(), VekMathDirection(0, 0, 1), 0, 100)};
      // Both grooves are thirty times the tolerance, but narrow, and have to end the sweep
      // wherever they lie.
      for (const VekSurface* rod : rods)
        EXPECT_EQ(model.Recognize(rod, [](Recognizer& op) { op.SetCircularSweepDetection(); })->GetSurfaceType(),
                  depth == 0 ? Recognizer::CircularSweep : Recognizer::Undefined)
            << depth << " " << place << " " << rod->IsA();
    }
}

// 3 off the top, 4 off a wall, and a dent between.
TEST(FacesRecognized, AGrooveEndsAChamfer) {
  Shapes model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const supports[] = {model.factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y)), nullptr,
                                  model.factory->CreatePlane(VekMathPlane(VekMathPoint(), z, x)), nullptr};
  const VekMathPoint corners[] = {{0, -3, 0}, {100, -3, 0}, {100, 0, -4}, {0, 0, -4}};
  for (const double depth : {0., 0.3}) {
    ChamferedFace face;
    // Without a notch the middle row is half way between the contacts (-3, 0) and (0, -4), and the
    // face is flat. The borders are made from the corners and stay the same with a notch, so that
    // only the inside of the face can tell the difference.
    face.surface = Notched{.depth = depth}.MakeSurface(model.factory, 3, [](double along, double notch, int row) {
      return row == 1 ? VekMathPoint(along, -1.5 - notch, -2 - notch) : VekMathPoint(along, row ? 0 : -3, row ? -4 : 0);
    });
    for (int i = 0; i < 4; ++i) face.AddBorder(model, corners[i], corners[(i + 1) % 4], supports[i]);
    const auto op = face.Make(model);
    // No mode and no tool is set: the borders with their supports must be enough for a chamfer to
    // be looked for.
    op->Run();
    EXPECT_EQ(op->GetSurfaceType(), depth == 0 ? Recognizer::Chamfer : Recognizer::Undefined);
  }
}
