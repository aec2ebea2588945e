// Grids of surfaces, rulings along curves, blends of straight sections, and the small tools on surfaces.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "RunElsewhere.h"
#include "TemporaryFolder.h"
#include "VekChamferSurface.h"
#include "VekCircle.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekDirectionalSurface.h"
#include "VekDraftSurface.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInputError.h"
#include "VekHelix.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekLists.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathFunctionXY.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPoint2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation2D.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekOzmAttrIsopar.h"
#include "VekOzmDebug.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekProcSurface.h"
#include "VekRevolutionSurface.h"
#include "VekRuledSurface.h"
#include "VekSimpleDraftSurfaceCreationData.h"
#include "VekSpecBissectorSurfaceDef.h"
#include "VekSpecSurface.h"
#include "VekSphere.h"
#include "VekSubdivSurface.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurfaceDomainTools.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "surfaces_scene.h"

namespace {

// Cuts one closed cylinder into four cells side by side in u, so that what the grid answers can be
// compared with the cylinder itself.
TEST(SurfaceGrids, QuartersOfACylinder) {
  const SurfaceScene scene;
  VekSurface* const cylinder = scene["left-handed cylinder, closed"];
  double u0, v0, u1, v1;
  cylinder->GetLimits().GetExtremities(u0, v0, u1, v1);
  const double quarter = 0.25 * (u1 - u0);
  VekMultiSurface grid(4, 1);
  // Neighbouring cells share a border: cell i ends at u0 + (i + 1) * quarter, where cell i + 1
  // begins. Without that the grid would have gaps in its global range.
  for (int i = 0; i < 4; ++i)
    grid.SetSurface(i, 0, cylinder,
                    VekSurLimits(u0 + i * quarter, v0, u0 + (i + 1) * quarter, v1, cylinder->GetParamReference()));
  int index = 0;
  // The index starts at 0, so the -1 has to be written by the call. It is the answer while no
  // closure has been set by hand; after SetClosedU below, 0 is expected instead.
  EXPECT_EQ(grid.IsC0ClosedU(&index), 1);
  EXPECT_EQ(index, -1);
  EXPECT_EQ(grid.IsC0ClosedV(), 0);

  const VekMathFunctionXY* xyz[3];
  grid.GetGlobalEquation(xyz[0], xyz[1], xyz[2]);
  for (const double ratio : {0.0, 0.1, 0.25, 0.6, 1.0}) {
    // v runs down while u runs up, so a mix-up of the two parameters or of their directions would
    // show.
    const double u = u0 + ratio * (u1 - u0), v = v1 + ratio * (v0 - v1);
    VekMultiSurParam param;
    grid.CreateParam(u, v, param);
    // Ratio 0.25 is the border between cells 0 and 1 and gives int(1.0) = 1, the higher one. Ratio
    // 1.0 would give 4, and std::min brings it back to the last cell, 3.
    EXPECT_EQ(param.GetCellU(), std::min(3, int(4 * ratio))) << "an inner border belongs to the higher cell";
    double back[2];
    grid.ConvertLocalToGlobal(param.GetCellU(), 0, param.GetLocalU(), param.GetLocalV(), back[0], back[1]);
    EXPECT_NEAR(back[0], u, 1e-14);
    VekMathPoint point;
    grid.EvalPoint(param, point);
    EXPECT_LT(point.DistanceTo(cylinder->EvalPoint(cylinder->CreateParam(u, v))), 1e-14);
    // The global equations take the grid's own u and v, without a cell, and must meet the point
    // evaluated through the cell.
    for (int c = 0; c < 3; ++c) EXPECT_NEAR(xyz[c]->Eval(u, v), point[c], 1e-14);
  }

  VekListPtrVekPCurve lines;
  // From 0.3 to 3.5 quarters the line crosses the inner borders at 1, 2 and 3, and so falls into
  // four pieces, one in each cell.
  const double ends[2][2] = {{u0 + 0.3 * quarter, v0}, {u0 + 3.5 * quarter, v1}};
  grid.CreatePLine(VekMathPoint2D(ends[0][0], ends[0][1]), VekMathPoint2D(ends[1][0], ends[1][1]), lines, 0, nullptr,
                   nullptr);
  ASSERT_EQ(lines.Size(), 4);
  // Holds the end of the piece before, at first the start of the whole line. Each piece must begin
  // there, which checks both the order of the list and the direction of its lines.
  VekMathPoint last = cylinder->EvalPoint(cylinder->CreateParam(ends[0][0], ends[0][1]));
  for (VekPCurve* const line : lines) {
    EXPECT_LT(line->EvalPoint(line->GetLimits().GetLow()).DistanceTo(last), 1e-13);
    last = line->EvalPoint(line->GetLimits().GetHigh());
  }
  EXPECT_LT(last.DistanceTo(cylinder->EvalPoint(cylinder->CreateParam(ends[1][0], ends[1][1]))), 1e-13);

  // Contradicts the geometry on purpose: the cylinder is closed, so a grid that worked out its
  // closure again after reading would answer 1.
  grid.SetClosedU(0);
  VekOzmStream out;
  grid.Stream(out);
  std::vector<char> bytes(out.GetLength());
  out.GetMemoryCopy(bytes.data(), bytes.size());
  VekOzmStream in(bytes.data(), bytes.size());
  const std::unique_ptr<VekMultiSurface> read(VekMultiSurface::UnStream(in));
  ASSERT_EQ(read->GetNumberOfSurfacesU(), 4);
  EXPECT_EQ(read->IsC0ClosedU(&index), 0);
  EXPECT_EQ(index, 0) << "what was set comes back as set";
  VekMultiSurParam param;
  // 2.2 quarters lie inside the third cell, so the surfaces and limits of the cells must have come
  // back too, not just the flag.
  read->CreateParam(u0 + 2.2 * quarter, v0, param);
  VekMathPoint point;
  read->EvalPoint(param, point);
  EXPECT_LT(point.DistanceTo(cylinder->EvalPoint(cylinder->CreateParam(u0 + 2.2 * quarter, v0))), 1e-14);
  // The factory belongs to the input stream and is closed only after the last evaluation on the
  // grid read from it.
  VekCloseOzmContainer(in.GetFactory());
}

// The debug settings are handed to a separate run of the test below. Its DISABLED_ prefix keeps
// googletest from running it in an ordinary run, where these settings would not be given.
TEST(SurfaceGrids, AreShownToDevelopers) {
  const TemporaryFolder folder;
  EXPECT_EQ(
      RunElsewhere("VekOzmDebug=1 VekOzmDebugDir='" + folder.path.string() + "'", "SurfaceGrids.DISABLED_Colours"), 0);
}

TEST(SurfaceGrids, DISABLED_Colours) {
  const SurfaceScene scene;
  VekSurface* const cells[3] = {scene["left-handed cylinder, closed"], scene["sphere"], scene["torus"]};
  VekMultiSurface grid(2, 2);
  // k / 2 and k % 2 give the cells (0, 0), (0, 1) and (1, 0); the empty one is (1, 1), which the
  // plotting has to cope with.
  for (int k = 0; k < 3; ++k) grid.SetSurface(k / 2, k % 2, cells[k], cells[k]->GetLimits());  // one stays empty
  const int colours[2][3] = {{9, 0, 0}, {0, 9, 0}};
  grid.SetColoursAndPlot(colours[0], colours[1]);
  for (int k = 0; k < 3; ++k) {
    int colour[3];
    EXPECT_TRUE(VekOzmDebug::GetColor(cells[k], colour[0], colour[1], colour[2]));
    // The first cell takes the first colour and its two neighbours, k = 1 and k = 2, take the
    // second, so cells with a common border differ.
    EXPECT_TRUE(std::equal(colour, colour + 3, colours[k > 0]));
  }
}

TEST(SurfaceGrids, TellHowSmoothTheyAreInsideAPatch) {
  const SurfaceScene scene;
  EXPECT_EQ(scene["grid of patches"]->GetContinuityInPatch(2, 1), 3);
  // One patch of the grid made from four of a surface whose knots are twofold at 1.7.
  const VekMathNurbsBipar whole(scene["bicubic"], nullptr, scene.factory->GetToleranceObject());
  // The surface takes an array of pointers to patches; the address of this one pointer serves as
  // an array of 1 by 1.
  const VekMathNurbsBipar* const only = &whole;
  const VekSurface* const grid = VekMakeGeometry<VekSubdivSurface>(scene.factory, 1, 1, &only);
  // A cubic keeps 3 - 2 = 1 continuous derivative across a twofold knot. The knot now lies inside
  // the single patch, so it limits the answer.
  EXPECT_EQ(grid->GetContinuityInPatch(1, 1), 1);
  // Turned parameters lead the borders of the patches through the only one that is left.
  const double turn[6] = {0.6, 0.3, -0.3, 0.6, 0, 0};
  VekMathTransformation2D oblique;
  // The first four coefficients turn by atan(0.3 / 0.6), about 27 degrees, and scale by
  // sqrt(0.45), about 0.67. The lines of constant parameter therefore no longer run along the
  // knots.
  oblique.SetCoef(turn);
  VekSurface* const bicubic = scene["bicubic"];
  const VekSurface* const turned =
      VekMakeGeometry<VekProcSurface>(scene.factory, bicubic, oblique, bicubic->GetLimits());
  EXPECT_EQ(turned->GetContinuityInPatch(1, 1), 1);
}

TEST(SurfaceGrids, GrowAsFarAsTheirSurfacesDo) {
  const SurfaceScene scene;
  VekSurface* const surface = scene["bicubic"];
  double u0, v0, u1, v1, grown[4];
  surface->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
  // A grid of one cell, cut back by 0.2 at the low end of u and by 0.5 at the high end of v. That
  // is exactly the room it has to grow.
  VekMultiSurface grid(surface, VekSurLimits(u0 + 0.2, v0, u1, v1 - 0.5, surface->GetParamReference()));
  EXPECT_EQ(grid.CanExtendLimits(0.2, 0, 0, 0.5), 1);
  EXPECT_EQ(grid.CanExtendLimits(0.2, 0, 0, 0.6), 0);
  // Asks for 0.6 where only 0.5 is left. The growth stops at the surface's own limit v1, while the
  // 0.1 in u is granted in full: u0 + 0.2 - 0.1.
  grid.ExtendLimits(0.1, 0, 0, 0.6);
  grid.GetGlobalLimits(grown[0], grown[1], grown[2], grown[3]);
  EXPECT_NEAR(grown[0], u0 + 0.1, 1e-14);
  EXPECT_EQ(grown[2], u1);
  EXPECT_EQ(grown[3], v1);
}

// S(u, v) = P(t) + v n(t) against the definition, at every share of the mapping's steps.
// `angle`: a tenth of it is allowed between the directions.
void ExpectRulings(const VekSurface& surface, const VekMathSetOfPointsND& mapping, double height, double angle,
                   const std::function<void(double t, VekMathPoint& point, VekMathVector& normal)>& define) {
  // Each row of the mapping pairs a parameter t of the guide, in column 0, with the surface's u,
  // in column 1. A step needs two rows.
  ASSERT_GE(mapping.GetNumberOfPoints(), 2);
  for (int row = 0; row + 1 < mapping.GetNumberOfPoints(); ++row)
    for (const double share : {0.0, 0.3, 0.5, 0.9})
      for (const double v : {-height, 0.0, height}) {
        // t and u are both interpolated linearly between two rows. Share 0 meets a row itself; the
        // others test whether the mapping also holds between rows.
        const double t = mapping[row][0] + share * (mapping[row + 1][0] - mapping[row][0]);
        const double u = mapping[row][1] + share * (mapping[row + 1][1] - mapping[row][1]);
        VekMathPoint point;
        VekMathVector normal;
        define(t, point, normal);
        // An error in direction moves a point in proportion to its distance from the guide, so the
        // allowance grows with |v|. With an angle of 0 just a tenth of the resolution remains.
        const double allowed = 0.1 * (surface.GetToleranceObject().Resolution() + std::fabs(v) * angle);
        EXPECT_LT(surface.EvalPoint(surface.CreateParam(u, v)).DistanceTo(point + normal * v), allowed)
            << t << ' ' << v;
      }
}

// Checks two kinds of ruled surface against their formulas: rulings at a fixed angle to a
// support's normal along a guide, and rulings midway between two supports.
TEST(SurfaceRulings, FollowTheNormalsOfTheirSupports) {
  const SurfaceScene scene;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
  const VekMathAxis frame;
  VekSurface* const sphere = scene.factory->CreateSphere(frame, 5);
  VekSurParam a, b;
  // The numbers are shares of the sphere's limits, so the guide runs obliquely over it, away from
  // the poles and the seam.
  a.SetParam(0.1, 0.3, sphere->GetLimits()), b.SetParam(0.7, 0.9, sphere->GetLimits());
  VekPLine* const guide = scene.factory->CreatePLine(a, b, sphere);
  VekMathSetOfPointsND mapping(2);
  VekDirectionalSurface& normals = *maker->CreateDirectionalSurface(guide, guide->GetLimits(), 0.4, 1, mapping);
  VekMathVector out;
  sphere->EvalNormal(a, out);
  // The sphere is centred at the origin, so the vector from there to the point leads outwards. The
  // sign tells whether the surface's own normal does as well, and the formula below follows it.
  const double side = out * (sphere->EvalPoint(a) - VekMathPoint()) > 0 ? 1 : -1;
  // The helper allows a tenth of the angle it is given, so the factor 10 leaves exactly
  // AngleEpsilon.
  ExpectRulings(normals, mapping, 20, 10 * normals.GetToleranceObject().AngleEpsilon(),
                [&](double t, VekMathPoint& point, VekMathVector& normal) {
                  VekMathVector tangent;
                  const VekCrvParam at = guide->CreateParam(t);
                  point = guide->EvalPoint(at);
                  // The direction has unit length, which the rotation below relies on; the raw
                  // derivative need not have it.
                  tangent = VekMathDirection(guide->EvalFirstDeriv(at));
                  // Dividing by the radius, 5, makes the vector from the centre a unit normal, and
                  // side gives it the sign of the surface's normal.
                  const VekMathVector n = (point - VekMathPoint()) * (side / 5);
                  // Turns n by 0.4 radians about the tangent. The two are perpendicular unit
                  // vectors, so this is the full rotation formula and the result keeps unit
                  // length.
                  normal = n * std::cos(0.4) + (tangent ^ n) * std::sin(0.4);
                });
  // Far from the guide, where v accepts any range.
  double u0, v0, u1, v1;
  normals.GetMaxLimits().GetExtremities(u0, v0, u1, v1);
  const double far = 1e5;
  // The limits have to be widened first, because the place tried next lies at v = 83000.
  normals.SetLimits(VekSurLimits(u0, -far, u1, far, normals.GetParamReference()));
  const VekSurParam place = normals.CreateParam(0.4 * u0 + 0.6 * u1, 0.83 * far);
  VekSurParam found;
  ASSERT_EQ(normals.InvertPoint(normals.EvalPoint(place), found), 1);
  EXPECT_NEAR(found.GetParamU(), place.GetParamU(), 1e-9);
  EXPECT_NEAR(found.GetParamV(), place.GetParamV(), 1e-6);
  // The maximal range follows the guide's limits.
  const double low = mapping[0][0], high = mapping[mapping.GetNumberOfPoints() - 1][0];
  normals.SetGuideLimits(VekCrvLimits(low, 0.5 * (low + high), guide->GetParamReference()));
  normals.GetMaxLimits().GetExtremities(u0, v0, u1, v1);
  // The end of the surface's u is compared directly with the guide's parameter halfway between the
  // first and last rows of the mapping.
  EXPECT_NEAR(u1, 0.5 * (low + high), 1e-12);

  // Between a plane and a cylinder across it: rulings at half a right angle to both.
  const double radius = 3;
  VekSurface* const plane = scene.factory->CreatePlane(VekMathPlane());
  VekSurface* const cylinder = scene.factory->CreateCylinder(frame, radius, -5, 5, 0, Vek2PI);
  VekPCurve* const circle = scene.factory->CreatePCircle(radius, plane->CreateParam(0, 0), 0, 3, plane);
  // Follows the same arc on the cylinder. The circle spans 3 radians, a length of 3 * radius = 9,
  // and the line runs over the same 9 in u, so equal parameters give equal points on both
  // supports.
  VekPCurve* const line =
      scene.factory->CreatePLine(cylinder->CreateParam(0, 0), cylinder->CreateParam(3 * radius, 0), cylinder);
  VekIntCurve* const edge = maker->CreateIntCurve(circle, line);
  auto* const definition = new VekSpecBissectorSurfaceDef(nullptr, edge, circle, line, circle->GetLimits(), 0.5, 4);
  const VekSurface* const bisector = maker->CreateSpecSurface(definition);
  ASSERT_NE(bisector, nullptr);
  // At this place the outward direction is the x axis, so out[0] is 1 or -1 and tells which way
  // the cylinder's normal points. It must be set before the formula below runs, which reads it by
  // reference.
  cylinder->EvalNormal(cylinder->CreateParam(0, 0), out);
  ExpectRulings(*bisector, *definition->GetMapping(), 4, 0, [&](double t, VekMathPoint& point, VekMathVector& normal) {
    point = VekMathPoint(radius * std::cos(t / radius), radius * std::sin(t / radius), 0);
    // The two normals are perpendicular unit vectors. Their sum has length sqrt(2), and the factor
    // sqrt(0.5) brings it back to 1.
    normal = ((point - VekMathPoint()) * (out[0] / radius) + VekMathVector(0, 0, 1)) * std::sqrt(0.5);
  });
}

// Each between two lines on the one before: every level doubles the work of one evaluation.
TEST(SurfaceRulings, RefuseWorkWithoutEnd) {
  // A factory of its own, so that closing it at the end also disposes of what was built before the
  // exception.
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekCurve* lines[] = {factory->CreateLine(VekMathPoint(), VekMathPoint(100, 0, 0)),
                       factory->CreateLine(VekMathPoint(0, 50, 0), VekMathPoint(100, 60, 10))};
  const auto build = [&] {
    for (int level = 1; level <= 16; ++level) {
      VekSurface* const s =
          VekMakeGeometry<VekRuledSurface>(factory, lines[0], lines[0]->GetLimits(), lines[1], lines[1]->GetLimits());
      double u0, v0, u1, v1;
      s->GetLimits().GetExtremities(u0, v0, u1, v1);
      // The next surface is ruled between the low and high v borders of this one. Evaluating it
      // needs both lines, and each of them evaluates this surface: 16 levels would come to 2^16 =
      // 65536 evaluations of the first lines.
      lines[0] = factory->CreatePLine(s->CreateParam(u0, v0), s->CreateParam(u1, v0), s);
      lines[1] = factory->CreatePLine(s->CreateParam(u0, v1), s->CreateParam(u1, v1), s);
    }
  };
  // The refusal must come while the surfaces are being built, before anyone evaluates them.
  EXPECT_THROW(build(), VekGeometricObjectsInputError::ThrowSmartPtr);
  // Refusing too early would be wrong as well: eight nested levels still have to be accepted.
  EXPECT_GE(factory->GetNumberOfObjects(VekRuledSurface::kType), 8);
  VekCloseOzmContainer(factory);
}

// Builds a chamfer with straight sections between two perpendicular planes, then a draft on top of
// it, and checks the corners and the surface that both rest on.
TEST(SurfaceRulings, ChamfersAndDrafts) {
  const SurfaceScene scene;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory);
  VekPlane *const ground = scene.factory->CreatePlane(VekMathPlane()), *const wall =
                                                                           scene.factory->CreatePlane(VekMathPlane(
                                                                               VekMathPoint(), VekMathVector(1, 0, 0),
                                                                               VekMathVector(0, 0, 1)));
  // Each row holds two contact points: (2t, 1.5, 0) on the ground and (2t, 0, 1) on the wall. The
  // last parameter, t = 3, gives the corner (6, 0, 1) expected below.
  const Rows rows({0, 1, 3}, 6, [](double t, double* row) {
    const double values[] = {2 * t, 1.5, 0, 2 * t, 0, 1};
    std::copy(values, values + 6, row);
  });
  for (const short centrePlane : {0, 1}) {
    const VekChamferSurface* const chamfer =
        maker->CreateChamferSurface(*rows.params, *rows.values, *rows.d1, *rows.d2, 0, 3, centrePlane, 3, 1.5, 1,
                                    ground, wall, 1, 1, nullptr, nullptr);
    const VekSurface* const basic = chamfer->GetBasicSurface();
    // These sections all lie in the plane y / 1.5 + z = 1, so a plane can carry the chamfer. It
    // does so exactly when the flag is 1.
    EXPECT_EQ(basic->IsATypeOf(VekPlane::kType), centrePlane);
    double u0, v0, u1, v1;
    chamfer->GetLimits().GetExtremities(u0, v0, u1, v1);
    // Low v lies on the ground and high v on the wall, while u follows the rows from t = 0 to t =
    // 3.
    EXPECT_LT(chamfer->EvalPoint(chamfer->CreateParam(u0, v0)).DistanceTo(VekMathPoint(0, 1.5, 0)), 1e-12);
    EXPECT_LT(chamfer->EvalPoint(chamfer->CreateParam(u1, v1)).DistanceTo(VekMathPoint(6, 0, 1)), 1e-12);

    VekSimpleDraftSurfaceCreationData data;
    data.ruled = const_cast<VekChamferSurface*>(chamfer);
    data.support = ground;
    data.angle = 12;
    const VekDraftSurface* const draft = maker->CreateDraftSurface(data);
    // The same object, not an equal one: the draft rests on the chamfer's basic surface and not on
    // the chamfer.
    EXPECT_EQ(draft->GetBasicSurface(), basic);
    // The caller owns the description. The cast below relies on its being of the simple kind that
    // the draft was made from.
    const std::unique_ptr<VekDraftSurfaceCreationData> description(draft->CreateDescription());
    EXPECT_EQ(static_cast<VekSimpleDraftSurfaceCreationData&>(*description).angle, 12);
    const VekPCurve* const end = draft->CreateEndCurve(scene.factory, VekCrvSideHigh);
    EXPECT_LT(end->EvalPoint(end->GetLimits().GetHigh()).DistanceTo(VekMathPoint(6, 0, 1)), 1e-12);
  }
}

// One patch winds so often that nearly all knots are needed along it.
TEST(SurfaceTools, SpringsOfManyTurnsHaveNurbsData) {
  // 100 and 997 have no common factor, so the places, about ten to a turn, keep shifting from turn
  // to turn instead of testing the same few angles again and again.
  constexpr int kTurns = 100, kPlaces = 997;
  const SurfaceScene scene;
  VekCurve* const spring = scene.factory->CreateHelix(VekMathAxis(), VekMathPoint(20, 0, 0), 5, 0, Vek2PI * kTurns);
  const VekSurface* const wall =
      scene.factory->CreateTabulatedCylinder(spring, spring->GetLimits(), VekMathDirection(0, 1, 0), 0, 10);
  const VekMathNurbsBipar data(wall, nullptr, scene.factory->GetToleranceObject());
  const double end = spring->GetLimits().GetHighParam();
  for (int i = 0; i <= kPlaces; ++i) {
    VekSurEvalLocal result;
    VekMathPoint point;
    data.Eval(end * i / kPlaces, 3, VekSurEvalCommand::EvalPoint, result);
    result.GetPoint(point);
    // A helix has no exact rational form, so the NURBS data can only come close, hence 2e-4 rather
    // than rounding error. Both sides use the same parameters, so this also checks that the
    // parametrisation is kept.
    ASSERT_LT(point.DistanceTo(wall->EvalPoint(wall->CreateParam(end * i / kPlaces, 3))), 2e-4) << i;
  }
}

TEST(SurfaceTools, LargestBoxesWithoutAFold) {
  const SurfaceScene scene;
  VekGeoFactory* const factory = scene.factory;
  const VekMathAxis frame;
  // A line that crosses the axis at a third of its length.
  VekLine* const profile = factory->CreateLine(VekMathPoint(-1, 0, 0), VekMathPoint(2, 0, 3));
  // Turning a line that crosses the axis gives a double cone, with u along the line. The surface
  // folds at the apex, where the radius passes through zero.
  const VekSurface* const cone = factory->CreateRevolutionSurface(profile, profile->GetLimits(), frame, 0, 1);
  // A circle extruded in its own plane: folds where its tangent is along the direction.
  VekCircle* const circle = factory->CreateCircle(2, VekMathPlane(), 0, Vek2PI);
  const VekSurface* const flat =
      factory->CreateTabulatedCylinder(circle, circle->GetLimits(), VekMathDirection(1, 0, 0), 0, 1);
  // The line's parameter is its length. From (-1, 0, 0) to the axis at (0, 0, 1) it is sqrt(2),
  // out of 3 * sqrt(2) in all.
  const double apex = std::sqrt(2.0);
  const struct {
    const VekSurface* surface;
    double u, low, high;  // HUGE_VAL: as it was
    // The third case has the same u = 0.5 as the first but expects the other side of the apex, the
    // one that holds the middle of the range, about 2.12. For the flat surface the folds are at a
    // quarter and three quarters of the circle: 2 * pi / 2 = pi and 3 pi.
    int middle;
  } cases[] = {{cone, 0.5, HUGE_VAL, apex, 0}, {cone, 3, apex, HUGE_VAL, 0},
               {cone, 0.5, apex, HUGE_VAL, 1}, {flat, 1, HUGE_VAL, VekPI, 0},
               {flat, 4, VekPI, 3 * VekPI, 0}, {scene["torus"], 4, HUGE_VAL, HUGE_VAL, 0}};
  for (const auto& row : cases) {
    VekSurLimits box;
    int reduced[4];
    GetSurfaceValidMaxBox(factory, row.surface, row.surface->CreateParam(row.u, 0.5), box, reduced, row.middle,
                          nullptr);
    double all[4], cut[4];
    row.surface->GetMaxLimits().GetExtremities(all[0], all[1], all[2], all[3]);
    box.GetExtremities(cut[0], cut[1], cut[2], cut[3]);
    // GetExtremities gives both low values before both high ones, so u is at 0 and 2 here, whereas
    // the flags in reduced have the two ends of u at 0 and 1.
    EXPECT_NEAR(cut[0], row.low == HUGE_VAL ? all[0] : row.low, 1e-7) << row.u;
    EXPECT_NEAR(cut[2], row.high == HUGE_VAL ? all[2] : row.high, 1e-7) << row.u;
    EXPECT_EQ(reduced[0], row.low != HUGE_VAL) << row.u;
    EXPECT_EQ(reduced[1], row.high != HUGE_VAL) << row.u;
    // The folds run along v at a fixed u, so v must keep its whole range.
    EXPECT_EQ(cut[1], all[1]);
    EXPECT_EQ(cut[3], all[3]);
  }
}

// Covers two separate tools: the exact box of a curve in the parameters of its surface, and border
// curves remembered for a part of a surface.
TEST(SurfaceTools, BoxesOfCurvesAndKeptBorders) {
  const SurfaceScene scene;
  auto* const surface = static_cast<VekNurbsSurface*>(scene["bicubic"]);
  VekPCurve* const circle = scene.factory->CreatePCircle(0.3, surface->CreateParam(0.8, 0.7), 0.5, 4, surface);
  VekSurLimits box;
  VekCrvParam extremes[4];
  VekExactUVBox(circle, circle->GetLimits().GetLow(), circle->GetLimits().GetHigh(), box, extremes);
  double x[4];
  box.GetExtremities(x[0], x[1], x[2], x[3]);
  // In the order low u, low v, high u, high v. The arc from 0.5 to 4 radians passes pi and pi / 2,
  // which give 0.8 - 0.3 = 0.5 and 0.7 + 0.3 = 1. It reaches neither 3 pi / 2 nor a full turn, so
  // the other two extremes are at its ends.
  const double expected[] = {0.5, 0.7 + 0.3 * std::sin(4.0), 0.8 + 0.3 * std::cos(0.5), 1};
  for (int k = 0; k < 4; ++k) {
    VekSurParam touched;
    // extremes[k] is the curve parameter at which side k of the box is touched. Even k is a side
    // in u, odd k one in v.
    circle->GetSurParam(extremes[k], touched);
    EXPECT_NEAR(x[k], expected[k], 1e-12) << k;
    EXPECT_NEAR(k % 2 ? touched.GetParamV() : touched.GetParamU(), x[k], 1e-12) << k;
  }

  // The second is chained to the first, so a search that starts at the first can also reach what
  // the second holds.
  VekOzmAttrIsopar first, *const second = new VekOzmAttrIsopar(&first);
  const VekSurLimits limits = surface->GetLimits();
  VekSurLimits part;
  VekSurParam a, b;
  // Shares of the limits again: the part is the lower half in u over the full range of v.
  a.SetParam(0, 0, limits), b.SetParam(0.5, 1, limits);
  part.SetExtremities(a.GetParamU(), a.GetParamV(), b.GetParamU(), b.GetParamV(), surface->GetParamReference());
  VekCurve *const line = scene.factory->CreateLine(VekMathPoint(), VekMathPoint(1, 0, 0)),
                  *const other = scene.factory->CreateLine(VekMathPoint(), VekMathPoint(0, 1, 0));
  first.Initialize(scene.factory, surface), second->Initialize(scene.factory, surface);
  VekCurve* const lines[4] = {line, line, line, line};
  VekCurve* const others[4] = {other, other, other, other};
  first.Set(limits, lines), second->Set(part, others);
  VekCurve* found[4];
  // Asked at the first, whose own limits are the whole surface, the search must go on to the
  // second, whose limits match the part.
  ASSERT_EQ(first.Get(surface, part, found), 1);
  EXPECT_EQ(found[2], other);
  EXPECT_EQ(first.Locate(surface, limits), &first);
  EXPECT_EQ(first.Get(scene["torus"], part, found), 0);
  // Setting the definition it already has leaves the shape alone but still counts as a change, and
  // the curves kept from before are no longer handed out.
  surface->SetDefinition(surface->GetDefinition());
  EXPECT_EQ(first.Get(surface, limits, found), 0) << "the surface has changed since";
}

}  // namespace
