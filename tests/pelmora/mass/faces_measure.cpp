// Volume, area, centre and inertia of faces and of the bodies that they close.
#include <gtest/gtest.h>

#include <cmath>

#include "Bodies.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "RunElsewhere.h"
#include "SplineSurface.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekMath3x3Matrix.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/mass/VekMassProperties3D.h"
#include "pelmora/mass/VekMassProperties3DGeoComputationInfo.h"
#include "pelmora/mass/VekMassProperties3DInfo.h"
#include "pelmora/mass/VekMassProperties3DPartialFace.h"

namespace {

constexpr double kPi = VekPI;

// Results of Measure. The inertia holds the diagonal first, then the entries for yz, zx and xy, in
// the order in which ExpectInertia reads them.
struct Mass {
  double volume, area, inertia[6], volumeError, areaError;
  VekMathPoint centre;
  VekMathVector centreError;
};

// Measures the faces one by one and adds them up. A direction of -1 leaves the choice to the
// engine; 0 and 1 force it through SetIntegrationV.
Mass Measure(VekSoftwareConfiguration* configuration, const std::vector<Face>& faces, short mode, int direction = -1,
             IntegrationType type = IntegrationTypeAutomatic) {
  VekMathBox box;
  for (const Face& face : faces) {
    VekMathBox part;
    face.surface->GetBoundingBox(face.surface->GetLimits(), part);
    // Planes add nothing to the box, because the limits of a plane don't tell how large a piece
    // the loops cut from it. The curved faces have to span the body.
    if (!face.surface->IsATypeOf(VekPlaneType)) box.AddInside(part);
  }
  const bool isSurfacic = mode == 2;
  int order[6] = {0, 1, 2, 3, 4, 5};
  double boxVolume, targets[11], relativeTargets[11];
  VekMathPoint mean;
  // One call sets the targets, the mean and the order of coordinates for all faces. Every engine
  // below must get the same ones, or their results would refer to different origins and axes and
  // couldn't be added.
  VekMassProperties3D::CalculateErrorMax(mode, static_cast<int>(faces.size()), 1e-6, 1, box, boxVolume, mean, order,
                                         targets, relativeTargets);
  VekMassProperties3DInfo sum;
  for (const Face& face : faces) {
    VekMassProperties3D engine(configuration, isSurfacic, mean, order, targets, relativeTargets, face.surface, nullptr);
    // This has to come before the first p-curve: once curves have been fed in, SetIntegrationV
    // answers false, as SurfacePropertiesOfOneFaceWithAGap checks.
    if (direction >= 0) engine.SetIntegrationV(direction != 0);
    engine.SetIntegrationType(type);
    for (const std::vector<Edge>& loop : face.loops)
      for (const Edge& edge : loop) {
        const VekCrvLimits limits = edge.curve->GetLimits();
        // The first argument is true for the first edge of a loop and so marks where a new loop
        // begins. The edges must therefore come loop by loop, in their order.
        engine.CalculateOnCurrentPCurve(&edge == loop.data(), edge.side, edge.curve, limits.GetLow(), limits.GetHigh());
      }
    VekMassProperties3DInfo info;
    engine.GetResult(info);
    // Orientation is applied face by face, before the sum, as it may differ between the faces of a
    // body. Plain areas in mode 2 go without it.
    if (!isSurfacic) info.ApplyFaceOrientation(face.orientation);
    sum += info;
  }
  // Until here the record holds first moments in place of a centre, and those can be added.
  // Dividing by the volume or area must wait until all faces are in.
  sum.UpdateToOriginAndNormalize(mean, 0, nullptr);
  // Takes the coordinates out of the working order chosen above, so that centre and inertia can be
  // compared in the usual x, y, z.
  sum.SwapCoordinates(order);
  Mass mass;
  sum.GetMassPropertiesInfo(mass.volume, mass.area, mass.centre, mass.inertia, mass.volumeError, mass.areaError,
                            mass.centreError);
  return mass;
}

// Inertia about the tilted axes through the centre, the last one being that of symmetry.
void ExpectInertia(const Mass& mass, double across, double along, double accuracy, const char* name) {
  // A body of revolution has the tensor across * 1 + (along - across) * axis * axis^T. With an
  // upright axis (0, 0, 1) the diagonal is across, across, along and the products vanish.
  const VekMathVector axis = kTilted.GetThirdDirection();
  for (int i = 0; i < 3; ++i) {
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    EXPECT_NEAR(mass.inertia[i], across + (along - across) * axis[i] * axis[i], accuracy * along) << name << i;
    EXPECT_NEAR(mass.inertia[3 + i], (along - across) * axis[j] * axis[k], accuracy * along) << name << i;
  }
}

// Shared by all sheets of type Counted, and never reset by them. A test has to set it to 0 itself,
// or it also counts what went before.
long evaluations = 0;
// A NURBS surface that counts its evaluations and otherwise behaves like its base. The tests move
// the definition of an ordinary spline surface into it.
struct Counted : VekNurbsSurface {
  using VekNurbsSurface::VekNurbsSurface;
  void EvalJet(int i, int j, double u, double v, int order, double* jet) const override {
    ++evaluations;
    VekNurbsSurface::EvalJet(i, j, u, v, order, jet);
  }
};

}  // namespace

TEST(FaceMeasure, FacesOfClosedBodiesAddUp) {
  Bodies model;
  const double r = 30, q = 12, h = 50, big = 80;
  const VekMathPoint origin = kTilted.GetOrigin();
  // For the tube, pi * (900 - 144) * 50 is about 118752. The ring follows from the rule of Pappus:
  // the disc pi * r^2 times the way 2 * pi * big of its centre.
  const double tube = kPi * (r * r - q * q) * h, ball = 4 * kPi * r * r * r / 3, ring = 2 * kPi * kPi * big * r * r;
  // At density 1, along is the moment about the axis of symmetry and across that about a line at
  // right angles to it through the centre. For the ball they are equal, so the tilt plays no part
  // there.
  const struct {
    const char* name;
    std::vector<Face> faces;
    double volume, area;
    VekMathPoint centre;
    double across, along;
  } bodies[] = {
      {"tube", model.MakeTube(r, q, h), tube, 2 * kPi * (r + q) * h + 2 * kPi * (r * r - q * q),
       origin + 0.5 * h * kTilted.GetThirdDirection(), tube * (3 * (r * r + q * q) + h * h) / 12,
       tube * (r * r + q * q) / 2},
      {"ball",
       {model.Whole(model.factory->CreateSphere(kTilted, r))},
       ball,
       4 * kPi * r * r,
       origin,
       0.4 * ball * r * r,
       0.4 * ball * r * r},
      {"ring",
       {model.Whole(model.factory->CreateTorus(kTilted, big, 0, 2 * kPi, r, 0, 2 * kPi))},
       ring,
       4 * kPi * kPi * big * r,
       origin,
       ring * (4 * big * big + 5 * r * r) / 8,
       ring * (big * big + 0.75 * r * r)},
  };
  for (const auto& body : bodies)
    for (const short mode : {1, 3, 13})
      for (const int direction : {-1, 0, 1}) {
        // The mode and the direction of integration may change the way to the result, but not the
        // result: all nine combinations are held to the same numbers.
        const Mass mass = Measure(model.newest, body.faces, mode, direction);
        EXPECT_NEAR(mass.volume, body.volume, 1e-7 * body.volume) << body.name << mode << direction;
        EXPECT_NEAR(mass.area, body.area, 1e-7 * body.area) << body.name << mode << direction;
        EXPECT_LT(mass.centre.DistanceTo(body.centre), 1e-5) << body.name << mode << direction;
        // The engine's own estimate of its error is checked too, not just the error itself.
        EXPECT_LT(mass.volumeError, 1e-6 * body.volume);
        ExpectInertia(mass, body.across, body.along, 1e-6, body.name);
      }
}

// A torus of splines: many patches, and nothing straight.
TEST(FaceMeasure, FreeFormBody) {
  Bodies model;
  const double big = 80, r = 30, volume = 2 * kPi * kPi * big * r * r;
  VekSurface* const surface = MakeSplineSurface(
      model.factory,
      [&](double u, double v) {
        // The function gets u and v from 0 to 1 and makes full turns of them. The 500 and 180
        // below are ranges of parameters, close to the lengths of the circles, 503 and 188.
        const double a = 2 * kPi * u, b = 2 * kPi * v, out = big + r * std::cos(b);
        VekMathVector x, y, z;
        kTilted.GetDirections(x, y, z);
        return kTilted.GetOrigin() + out * std::cos(a) * x + out * std::sin(a) * y + r * std::sin(b) * z;
      },
      500, 180);
  const std::vector<Face> body{model.Whole(surface)};
  const Mass mass = Measure(model.newest, body, 1), other = Measure(model.newest, body, 3, 0);
  // Splines only come near a true torus, hence the wide tolerance against the formula. The two
  // measurements see the same surface and have to agree a thousand times more closely.
  EXPECT_NEAR(mass.volume, volume, 1e-3 * volume);
  EXPECT_NEAR(mass.volume, other.volume, 1e-6 * volume);
  EXPECT_NEAR(mass.area, other.area, 1e-6 * mass.area);
  EXPECT_LT(mass.centre.DistanceTo(other.centre), 1e-5);
}

// Flat waves, whose patches need a third of the places of others.
TEST(FaceMeasure, PatchesThatHardlyBendAreQuicklyMeasured) {
  evaluations = 0;
  Bodies model;
  constexpr double kSide = 200, kTurn = 2 * kPi / kSide;
  const auto wave = [](double u, double v) {
    return VekMathPoint(kSide * u, kSide * v, 2 * std::cos(2 * kPi * u) * std::cos(2 * kPi * v));
  };
  // MakeSplineSurface returns an ordinary surface, whose evaluations aren't counted. Its
  // definition is moved into a Counted one of the same shape.
  VekNurbsBiparData data = MakeSplineSurface(model.factory, wave, kSide, kSide, 23, 23)->GetDefinition();
  VekSurface* const sheet = VekMakeGeometry<Counted>(model.factory, std::move(data));
  int u, v;
  sheet->GetNumberOfPatches(u, v);
  const Mass mass = Measure(model.newest, {model.Whole(sheet)}, 3);
  // The bound is on average: fewer than 100 evaluations for each of the u * v patches.
  EXPECT_LT(evaluations, 100 * u * v);
  // For small slopes the area grows by half the mean of their squares. With waves 2 high, the mean
  // square is kTurn^2 in x and the same in y, so the factor is 1 + kTurn^2, here about 1.00099.
  EXPECT_NEAR(mass.area, kSide * kSide * (1 + kTurn * kTurn), 1e-5 * kSide * kSide);
}

// Places hold fewer digits there, so that more of them can't be computed.
TEST(FaceMeasure, ExactOnesTakeNoLongerFarFromTheOrigin) {
  Bodies model;
  const auto count = [&](double away) {
    const auto wave = [&](double u, double v) {
      return VekMathPoint(away + 50 * u, away + 50 * v, away + 10 * std::cos(3 * u) * std::cos(2 * v));
    };
    VekNurbsBiparData data = MakeSplineSurface(model.factory, wave, 50, 50, 4, 4)->GetDefinition();
    VekSurface* const sheet = VekMakeGeometry<Counted>(model.factory, std::move(data));
    // Reset after the sheet is built, so that the count covers the measuring alone.
    evaluations = 0;
    Measure(model.newest, {model.Whole(sheet)}, 3, -1, IntegrationTypeExact);
    return evaluations;
  };
  // Near 500000, neighbouring doubles are about 6e-11 apart, and differences smaller than that are
  // noise. Refining until they vanish would never end, so the shifted wave may take at most a
  // fifth more evaluations than the one at the origin.
  EXPECT_LE(count(5e5), 1.2 * count(0));
}

// One face on its own, by the simple constructor, with a side of its border missing: a straight line closes it.
// Beyond its radii of curvature an offset folds over itself. All of it counts.
TEST(FaceMeasure, FoldedOffsetsHaveTheAreaOfAllTheirParts) {
  Bodies model;
  constexpr double kRadius = 10, kHeight = 7, kReach = 2, kDistance = 3;  // the last two in radii
  VekMathGridOfPoints poles(3, 2);                                        // x * x / 2, extruded
  // The poles have x = -20, 0, 20 and y = 20, -20, 20. In the middle y is 5 - 10 + 5 = 0, so the
  // curve is y = x^2 / 20, with a radius of curvature of 10 at the bottom.
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j)
      poles(i, j) =
          VekMathPoint((i - 1) * kReach * kRadius, (i == 1 ? -1 : 1) * kReach * kReach / 2 * kRadius, j * kHeight);
  VekNurbsBiparData data =
      model.factory->CreateNurbsSurface(MakeKnots(2, {0, 1}), MakeKnots(1, {0, 1}), 0, poles, nullptr)->GetDefinition();
  VekSurface* const valley = VekMakeGeometry<Counted>(model.factory, std::move(data));
  const auto getLength = [](double x) { return x * std::sqrt(1 + x * x) + std::asinh(x); };  // from -x to x
  // In radii, the curvature radius at x is (1 + x^2)^(3/2). It equals the distance 3 where 1 + x^2
  // = cbrt(9), so at x = 1.039. Between -1.039 and 1.039 the offset runs backwards.
  const double fold = std::sqrt(std::cbrt(kDistance * kDistance) - 1);
  // An offset changes a length by the distance times the angle turned, here 2 * atan(x). These are
  // signed lengths: about -0.727 for the whole and -2.420 for the part between the folds, which
  // runs backwards.
  const double whole = getLength(kReach) - 2 * kDistance * std::atan(kReach),
               inside = getLength(fold) - 2 * kDistance * std::atan(fold);
  // Towards the outer side nothing folds and the lengths just add, to 12.56. On the folded side
  // the backward part is taken off once to remove it and once more to count it as positive: -0.727
  // + 4.840 = 4.113.
  const double lengths[] = {getLength(kReach) + 2 * kDistance * std::atan(kReach), whole - 2 * inside};
  for (const int isFolded : {0, 1}) {
    // The sign of the distance picks the side of the valley: positive gives the smooth offset,
    // negative the one with folds.
    VekSurface* const offset =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
            ->CreateOffsetSurface((isFolded ? -1 : 1) * kDistance * kRadius, valley, valley->GetLimits());
    for (const int direction : {0, 1}) {
      evaluations = 0;
      const Mass mass = Measure(model.newest, {model.Whole(offset)}, 2, direction);
      // The offset evaluates the valley below it, so the counter sees its work as well. The bound
      // is set for this direction only.
      if (direction == 0) {
        EXPECT_LT(evaluations, 5000) << "places of folds are computed, not encircled";
      }
      EXPECT_NEAR(mass.area / (kHeight * kRadius * lengths[isFolded]), 1, 1e-7) << isFolded << direction;
    }
  }
}

TEST(FaceMeasure, SurfacePropertiesOfOneFaceWithAGap) {
  Bodies model;
  VekSurface* const plane = model.factory->CreatePlane(
      VekMathPlane(kTilted.GetOrigin(), kTilted.GetFirstDirection(), kTilted.GetSecondDirection()));
  const auto at = [&](double u, double v) { return plane->CreateParam(u, v); };
  // The side from (20, 10) to (0, 10) is left out. The straight line that closes the gap is just
  // that side, so the full 20 by 10 rectangle is expected.
  VekPCurve* const sides[] = {model.factory->CreatePLine(at(0, 0), at(20, 0), plane),
                              model.factory->CreatePLine(at(20, 0), at(20, 10), plane),
                              model.factory->CreatePLine(at(0, 10), at(0, 0), plane)};
  const VekMathPoint origin = kTilted.GetOrigin();
  VekMathBox box;
  // Measure leaves planes out of its box, so this test hands the engine a box of its own around
  // the origin.
  for (const double reach : {-20.0, 20.0}) box.AddInside(origin + VekMathVector(reach, reach, reach));
  VekMassProperties3D engine(model.newest, 1, 1e-6, 1, box, plane, nullptr);
  for (VekPCurve* side : sides)
    engine.CalculateOnCurrentPCurve(side == sides[0], 1, side, side->GetLimits().GetLow(), side->GetLimits().GetHigh());
  // The sides are already in, so the direction can't be changed any more, even though no result
  // has been read yet.
  EXPECT_FALSE(engine.SetIntegrationV(false));
  for (int run = 0; run < 2; ++run) {  // read twice, finished once
    double volume, area, inertia[6];
    VekMathPoint centre;
    engine.GetResult(&volume, &area, &centre, inertia, nullptr, nullptr, nullptr);
    EXPECT_EQ(volume, 0);
    EXPECT_TRUE(engine.CheckTolerance());
    EXPECT_NEAR(area, 200, 1e-6);
    EXPECT_LT(centre.DistanceTo(origin + 10 * kTilted.GetFirstDirection() + 5 * kTilted.GetSecondDirection()), 1e-6);
    // The sum of the three moments is twice the integral of the squared distance from the centre,
    // here 16666.7. It doesn't depend on how the plane is tilted, so no axes are needed for the
    // check.
    EXPECT_NEAR(inertia[0] + inertia[1] + inertia[2], 2 * 200 * (400 + 100) / 12.0, 1e-3);
  }
}

TEST(FaceMeasure, BordersMayCrossSeamsAndGoRoundPoles) {
  Bodies model;
  // The volume of a cap of height h on a ball of radius R, pi * h^2 * (R - h / 3). It is the same
  // wherever on the ball the cap sits, on a seam or around a pole.
  const double height = model.kCapHeight, volume = kPi * height * height * (model.kCapRadius - height / 3);
  for (const auto& [middle, cap] : model.MakeCaps())
    for (const int direction : {0, 1})
      EXPECT_NEAR(Measure(model.newest, cap, 3, direction).volume, volume, 1e-5 * volume) << middle.GetZ() << direction;
  // With gaps in the ball the borders no longer meet exactly, so a hundred times wider tolerance
  // applies.
  for (const auto& [middle, cap] : model.MakeCaps(model.MakeGapingBall(0.004)))
    EXPECT_NEAR(Measure(model.newest, cap, 3).volume, volume, 1e-3 * volume) << middle.GetZ();
  // What is cut off a ring where both its seams cross, or where there is none.
  double expected = 0;
  for (const int start : {1, 0}) {
    // The ring reaches from x = 50 to x = 110 and is cut at 95. With start 0 both seams pass
    // through (110, 0, 0), inside the piece; with start 1 they cross at (-50, 0, 0), far from it.
    VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 80, start * kPi, (start + 2) * kPi, 30,
                                                        start * kPi, (start + 2) * kPi);
    for (const int direction : {0, 1}) {
      const Mass part =
          Measure(model.newest, model.CutOff(ring, VekMathPoint(95, 0, 0), VekMathVector(1, 0, 0)), 3, direction);
      // There is no formula here: the first run sets the value, and the three others have to match
      // it.
      if (expected == 0) expected = part.volume;
      EXPECT_GT(expected, 1000);
      EXPECT_NEAR(part.volume, expected, 1e-5 * expected) << start << direction;
    }
  }
  // A pipe without p-curves along its seam.
  VekSurface* const pipe = model.factory->CreateCylinder(kTilted, 30, 0, height, 0, 2 * kPi);
  const std::vector<Edge> around = model.Around(pipe);
  // Two loops of one edge each, the bottom and the top. Neither closes in the parameters of the
  // pipe, as edges 1 and 3 along the seam are left out.
  EXPECT_NEAR(Measure(model.newest, {{pipe, {{around[0]}, {around[2]}}}}, 2).area, 2 * kPi * 30 * height, 1e-4);
}

// A sheet of 1 m whose parameters run from 0 to 1, less a strip of 0.9 mm. Its border has gaps as wide as that.
TEST(FaceMeasure, DISABLED_AreMeasuredAlongU) {
  // The prefix DISABLED_ keeps this out of ordinary runs, where the setting it relies on is
  // missing. DevelopersCanKeepTheOlderDirection hands its name to RunElsewhere together with that
  // setting, so renaming one means changing the other.
  Bodies model;
  const double r = 30, q = 12, h = 50;
  EXPECT_NEAR(Measure(model.newest, model.MakeTube(r, q, h), 3).volume, kPi * (r * r - q * q) * h, 1e-2);
  VekSurface* const cylinder = model.factory->CreateCylinder(kTilted, r, 0, h, 0, 2 * kPi);
  VekMathBox box;
  cylinder->GetBoundingBox(cylinder->GetLimits(), box);
  const VekMassProperties3D engine(model.newest, 1, 1e-6, 1, box, cylinder, nullptr);
  VekMassProperties3DGeoComputationInfo info;
  // Asked of a fresh engine, before any p-curve, so the answer is the direction it chose for
  // itself.
  engine.GetComputationInformation(info);
  bool startsAtU = false;
  double start;
  info.GetComputationInformation(startsAtU, start);
  EXPECT_TRUE(startsAtU);
}

TEST(FaceMeasure, DevelopersCanKeepTheOlderDirection) {
  EXPECT_EQ(RunElsewhere("VekOzmOldMassComputation=1", "FaceMeasure.DISABLED_AreMeasuredAlongU"), 0);
}

TEST(FaceMeasure, GapsCountHoweverShortTheParameters) {
  Bodies model;
  VekSurface* const sheet = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(1000 * u, 1000 * v, 0); }, 1, 1, 4, 4);
  // Each row is a side from (u0, v0) to (u1, v1). The second starts at v = 9e-4 and the last at u
  // = 9e-4, which leaves gaps that look tiny in the parameters but are 0.9 mm wide on the sheet.
  const double corners[][4] = {{9e-4, 0, 1, 0}, {1, 9e-4, 1, 1}, {1, 1, 0, 1}, {9e-4, 1, 9e-4, 0}};
  std::vector<Edge> loop;
  for (const auto& [u0, v0, u1, v1] : corners)
    loop.push_back({model.factory->CreatePLine(sheet->CreateParam(u0, v0), sheet->CreateParam(u1, v1), sheet), 1});
  // The last side runs at u = 9e-4 and cuts off a strip of 0.9 mm by 1000 mm, hence the 900. The
  // tolerance of 1 is far below that.
  EXPECT_NEAR(Measure(model.newest, {{sheet, {loop}}}, 2).area, 1e6 - 900, 1);
}

TEST(FaceMeasure, AHoleMayTouchTheBorderOnALineBetweenPatches) {
  Bodies model;
  const double low = 20, high = 38, r = 2.5;
  VekSurface* const sheet = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(40 * u, 40 * v, 10 * std::sin(2 * u) * std::cos(2 * v)); }, 40, 40,
      9, 9);
  const auto at = [&](double u, double v) { return sheet->CreateParam(u, v); };
  const std::vector<Edge> border = {{model.factory->CreatePLine(at(low, low), at(high, low), sheet), 1},
                                    {model.factory->CreatePLine(at(high, low), at(high, high), sheet), 1},
                                    {model.factory->CreatePLine(at(high, high), at(low, high), sheet), 1},
                                    {model.factory->CreatePLine(at(low, high), at(low, low), sheet), 1}};
  for (int start = 0; start < 8; ++start) {  // some of them have a sample where they touch
    // The centre lies at low + r in both parameters, so the ring touches the border at u = 20 and
    // at v = 20. The loop moves its start by an eighth of a turn each time, and with it the places
    // of the samples.
    VekPCurve* const ring =
        model.factory->CreatePCircle(r, at(low + r, low + r), start * kPi / 4, (start + 8) * kPi / 4, sheet);
    // The disc is measured with the ring as an outer border, side 1. As a hole the same ring is
    // passed with side 0, so the areas have to differ by exactly the disc, up to the tolerance.
    const double whole = Measure(model.newest, {{sheet, {border}}}, 2).area,
                 disc = Measure(model.newest, {{sheet, {{{ring, 1}}}}}, 2).area;
    for (const int direction : {0, 1})
      EXPECT_NEAR(Measure(model.newest, {{sheet, {border, {{ring, 0}}}}}, 2, direction).area, whole - disc, 1e-3);
  }
}

TEST(FaceMeasure, RecordsAddCompareAndMeetAContext) {
  const double inertia[6] = {1, 2, 3, 4, 5, 6};
  VekMassProperties3DInfo info, sum;
  info.SetVolumeComputationInfo(true);
  info.SetMassPropertiesInfo(10, 20, VekMathPoint(1, 2, 3), inertia, 0.1, 0.2, VekMathVector(1, 1, 1), false, false);
  sum += info;
  sum += info;
  EXPECT_FALSE(sum.IsSimilar(info, 0));
  sum -= info;
  EXPECT_TRUE(sum.IsSimilar(info, 0.999999));
  sum -= info;
  double volume, area, volumeError;
  sum.GetMassPropertiesInfo(&volume, &area, nullptr, nullptr, &volumeError, nullptr, nullptr);
  // Doubling a number and taking it off twice loses no digits: 0.1 goes to 0.2, 0.1 and 0. So
  // exact zeros can be asked for. It also shows that errors are subtracted along with the values,
  // and fabs keeps opposite signs from cancelling.
  EXPECT_EQ(std::fabs(volume) + std::fabs(area) + std::fabs(volumeError), 0);

  // Without a volume the area tells where the centre lies.
  VekMathPoint centre;
  info.SetMassPropertiesInfo(0, 20, VekMathPoint(20, 40, 60), inertia, 0, 0, VekMathVector(), false, false);
  // The centre set above still holds first moments. Divided by the area 20 they give (1, 2, 3),
  // and the origin then moves that to (101, 2, 3).
  info.UpdateToOriginAndNormalize(VekMathPoint(100, 0, 0), 0, nullptr);
  info.GetMassPropertiesInfo(nullptr, nullptr, &centre, nullptr, nullptr, nullptr, nullptr);
  EXPECT_LT(centre.DistanceTo(VekMathPoint(101, 2, 3)), 1e-12);

  const VekMassPropertiesGlobalContext context(100, 1, 200, 1, 1e-2, IntegrationFocusVolumeAndArea);
  // Each error has a limit of its own, the first between 0.09 and 0.11, the second between 0.19
  // and 0.21. One that is too large is enough for a refusal. The centre's error may be null.
  EXPECT_TRUE(context.IsGlobalContextRespected(0.09, 0.19, nullptr));
  EXPECT_FALSE(context.IsGlobalContextRespected(0.11, 0.19, nullptr));
  EXPECT_FALSE(context.IsGlobalContextRespected(0.09, 0.21, nullptr));
}

TEST(FaceMeasure, PartsOfFacesAreRecordedAndReplayed) {
  Bodies model;
  VekSurface* const sphere = model.factory->CreateSphere(kTilted, 30, 0, 2, 0, 1);
  const std::vector<Edge> loop = model.Around(sphere);
  const int order[6] = {0, 1, 2, 3, 4, 5};
  double targets[11];
  std::fill_n(targets, 11, 1e-3);
  CheckReplay("VekMassProperties3DPartialFace", [&](bool isFirst) {
    VekMassProperties3D face(model.newest, 0, kTilted.GetOrigin(), order, targets, targets, sphere, nullptr);
    // The direction is fixed before the first p-curve goes in.
    face.SetIntegrationV(false);
    const VekCrvLimits bottom = loop[0].curve->GetLimits(), side = loop[1].curve->GetLimits();
    // The first side goes straight into the face and opens the loop. The part below carries on
    // with the second side and therefore gets 0 for the start of a loop.
    face.CalculateOnCurrentPCurve(1, 1, loop[0].curve, bottom.GetLow(), bottom.GetHigh());
    // The second run ends the side at parameter 5 instead of at its limit, while everything else
    // is built the same way, so this one input tells the runs apart.
    VekMassProperties3DPartialFace part(model.factory, &face, 0, 1, loop[1].curve, side.GetLow(),
                                        isFirst ? side.GetHigh() : loop[1].curve->CreateParam(5), 1, 2, false);
    part.Run();
  });
}
