/*
 * Fills a geometry container with named objects that build on each other, and turns such an object
 * into a list of numbers. The constructor works in order of dependence: basic surfaces and curves
 * come first, then offsets, curves on surfaces, blends and drafts that use them as supports or
 * spines, and at last points, laws and a body. A local helper records the objects, so that they
 * can be found by name even while the scene is being built. Sampling chooses what to evaluate by
 * the type of the object and writes in a fixed order, so two lists can be compared place by place.
 */
#include "factory_Scene.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "MakeKnots.h"
#include "VekBody.h"
#include "VekCartesianPoint.h"
#include "VekChamferSurface.h"
#include "VekCircle.h"
#include "VekCompositeLaw.h"
#include "VekCone.h"
#include "VekConstantLaw.h"
#include "VekCylinder.h"
#include "VekDirectionalSurface.h"
#include "VekDomain.h"
#include "VekDraftBothSidesSurfaceCreationData.h"
#include "VekDraftSurface.h"
#include "VekEdge.h"
#include "VekEllipse.h"
#include "VekFace.h"
#include "VekFilletSurface.h"
#include "VekForeignSurface.h"
#include "VekGenericFillet.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekKnotVector.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekLinearLaw.h"
#include "VekMacroPoint.h"
#include "VekMapX.h"
#include "VekMath3x3Matrix.h"
#include "VekMathAxis.h"
#include "VekMathAxis2D.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekMathTransformation2D.h"
#include "VekMathTrigonometricX.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekOzmAttrTangentCrvCrvWarning.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekPointOnSurface.h"
#include "VekProcCurve.h"
#include "VekProcOffsetTabProfileDef.h"
#include "VekProcSurface.h"
#include "VekProcSurfaceLinear2D.h"
#include "VekRevolutionSurface.h"
#include "VekRuledSurface.h"
#include "VekSTypeLaw.h"
#include "VekSimCurve.h"
#include "VekSimpleDraftSurfaceCreationData.h"
#include "VekSpecBissectorSurfaceDef.h"
#include "VekSpecSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSplineLaw.h"
#include "VekSubdivGridSurface.h"
#include "VekSubdivSurface.h"
#include "VekSurEdgeCurve.h"
#include "VekSweepSegmentSurface.h"
#include "VekSweepSegmentSurfaceCreationData.h"
#include "VekSweepSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "VekTransformedSurface.h"

namespace {

// Rows of a marched track: parameters, and (value, first, second derivative) columns from one function of time.
struct Track {
  // The four sets stay parallel: point i of each belongs to the same time, so they must grow
  // together.
  VekMathSetOfPointsND params{1}, values, d1, d2;
  template <class F>
  Track(int dimension, double t0, double t1, int rows, F&& row) : values(dimension), d1(dimension), d2(dimension) {
    // The buffers start at zero and are not cleared between rows. A row function may therefore
    // leave out entries that are zero throughout, as the spline's does with d[0] and dd[0].
    std::vector<double> f(static_cast<size_t>(dimension)), d(f), s(f);
    for (int i = 0; i < rows; ++i) {
      // Both ends are included: 6 rows from 0 to 3 s lie 0.6 s apart. There must be at least 2
      // rows, because rows - 1 is the divisor.
      const double t = t0 + (t1 - t0) * i / (rows - 1);
      row(t, f.data(), d.data(), s.data());
      params.AddPoint(&t), values.AddPoint(f.data()), d1.AddPoint(d.data()), d2.AddPoint(s.data());
    }
  }
};

}  // namespace

FactoryScene::FactoryScene(VekGeoFactory* sceneFactory) : factory(sceneFactory) {
  // Lengths below are multiples of s, while angles and ratios are plain numbers. New objects have
  // to keep to this, or the scene would change its shape with the scale.
  const double s = factory->GetToleranceObject().Scale();
  VekGeoFactoryProtected* const inner = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  // Hands the object back with its own type, so that a VekPlane stays one for the calls below,
  // while the entry keeps it as plain geometry. A null is reported under its name and not
  // recorded, which keeps the entries free of nulls.
  const auto add = [this](const char* name, auto* object) {
    EXPECT_NE(object, nullptr) << name;
    if (object) entries.push_back({name, object});
    return object;
  };
  const VekMathPoint o(3 * s, -2 * s, 5 * s);
  // Both are unit vectors at a right angle: 0.36 + 0.2304 + 0.4096 = 1, and -0.48 + 0.1728 +
  // 0.3072 = 0. Their cross product z is (0, -0.8, 0.6), again of length 1.
  const VekMathVector x(0.6, 0.48, 0.64), y(-0.8, 0.36, 0.48), z = x ^ y;  // no axis is a coordinate axis
  const VekMathPlane frame(o, x, y);
  const VekMathAxis axis(o, x, y, z);

  // ---- surfaces
  VekPlane* const plane = add("plane", factory->CreatePlane(frame));
  VekCylinder* const cylinder = add("cylinder", factory->CreateCylinder(axis, 4 * s, -3 * s, 9 * s, 0.3, 4.1));
  add("cone", factory->CreateCone(axis, 2 * s, 0.9, 0.1, 5.5, 1 * s, 6 * s));
  add("sphere", factory->CreateSphere(axis, 7 * s, -1, 2, -0.5, VekPIBY2));
  add("torus", factory->CreateTorus(axis, 9 * s, 0, 4, 2 * s, 0.5, 3));
  // The numbers of poles follow from these: degree 3 with two spans needs 3 + 2 = 5, degree 2 with
  // one span needs 2 + 1 = 3. The grid must have just this size, and the curves that use ku need
  // five poles.
  const VekKnotVector ku = MakeKnots(3, {0, 1 * s, 2.5 * s}), kv = MakeKnots(2, {-1 * s, 4 * s});
  VekMathGridOfPoints grid(5, 3);
  std::vector<double> gridWeights;
  // The index i runs fastest, so the weight of pole (i, j) is entry i + 5 * j. Weights go from 1
  // at (0, 0) to 2 at (4, 2).
  for (int j = 0; j < 3; ++j)
    for (int i = 0; i < 5; ++i) {
      grid(i, j) = VekMathPoint(2 * i * s, 3 * j * s, s * std::sin(i + 2.0 * j));
      gridWeights.push_back(1 + 0.1 * i + 0.3 * j);
    }
  VekNurbsSurface* const nurbs = add("NURBS surface", factory->CreateNurbsSurface(ku, kv, 0, grid, nullptr));
  add("rational surface", factory->CreateNurbsSurface(ku, kv, 1, grid, gridWeights.data()));

  // ---- curves
  VekLine* const line = add("line", factory->CreateLine(o, o + x * (6 * s)));
  VekCircle* const circle = add("circle", factory->CreateCircle(5 * s, frame, 0.4, 3.9));
  add("ellipse", factory->CreateEllipse(5 * s, 2 * s, frame, 1, 4));
  add("parabola", factory->CreateParabola(2 * s, frame, -3 * s, 5 * s));
  add("hyperbola", factory->CreateHyperbola(2 * s, 3 * s, frame, -1, 1.5));
  add("helix", factory->CreateHelix(axis, o + x * (3 * s), 2 * s, 0.5, 12));
  add("conical helix", factory->CreateHelix(axis, o + x * (3 * s), 2 * s, 0.5, 12, 0.3));
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles.Set(i, VekMathPoint(i * s, i * i * s * 0.3, std::cos(i) * s));
  // One weight for each of the five poles that ku asks for; the p-NURBS below uses them again.
  const double weights[] = {1, 0.7, 1.5, 0.9, 1};
  add("NURBS curve", factory->CreateNurbsCurve(ku, 0, poles, nullptr));
  add("rational curve", factory->CreateNurbsCurve(ku, 1, poles, weights));
  // A circle of radius 2 s in columns 1 and 2 and a parabola in column 3. Derivatives are taken by
  // t, not by the angle a = t / s, so each one brings a factor 1 / s. Column 0 stays zero: the
  // splines name the columns they take, 1 to 3 in space and 1 to 2 on the plane.
  const Track track(4, 0, 3 * s, 6, [s](double t, double* f, double* d, double* dd) {
    const double a = t / s;
    f[0] = 0, f[1] = 2 * s * std::cos(a), f[2] = 2 * s * std::sin(a), f[3] = t * t / s;
    d[1] = -2 * std::sin(a), d[2] = 2 * std::cos(a), d[3] = 2 * t / s;
    dd[1] = -2 * std::cos(a) / s, dd[2] = -2 * std::sin(a) / s, dd[3] = 2 / s;
  });
  VekSplineCurve* const spline =
      add("spline", factory->CreateSpline(track.params, track.values, track.d1, track.d2, 1, 2, 3));
  // Only the places of the track go in here, without their times and derivatives.
  add("spline through points", factory->CreateSpline(track.values, 1, 2, 3));

  // ---- surfaces made of others
  const auto limitsOf = [](const VekCurve* curve) { return curve->GetLimits(); };
  add("revolution surface", factory->CreateRevolutionSurface(spline, limitsOf(spline), axis, 0.2, 2.5));
  add("tabulated cylinder", factory->CreateTabulatedCylinder(spline, limitsOf(spline), z, -1 * s, 4 * s));
  add("offset cylinder", inner->CreateOffsetSurface(-0.5 * s, cylinder, cylinder->GetLimits()));
  VekSurface* const offset = add("offset surface", inner->CreateOffsetSurface(0.4 * s, nurbs, nurbs->GetLimits()));
  add("offset of an offset", inner->CreateOffsetSurface(0.2 * s, offset, offset->GetLimits()));
  // A ball that rolls along a bent groove: rows of two contacts, its centre and the opening angle.
  const Track ball(10, 0, 2 * s, 4, [s](double t, double* f, double* d, double* dd) {
    // Columns 0 to 2 are the first contact, 3 to 5 the second, 6 to 8 the centre, and 9 is the
    // angle. At t = 0 the contacts are (s, 0, 0) and (0, s, 0) and the centre is the origin: both
    // contacts lie at the distance s, a right angle apart.
    const double bend = 0.1 / s, x0[] = {1, 0, 0, 0, 1, 0, 0, 0, 0};
    for (int i = 0; i < 9; ++i) {
      // In each triple the third coordinate runs with t and the first one bends. The shift is the
      // same for all three points, so the contacts keep their distance from the centre: with s = 1
      // and t = 2 it is (0.4, 0, 2), and the first contact is at (1.4, 0, 2).
      const bool isLong = i % 3 == 2, isAcross = i % 3 == 0;
      f[i] = x0[i] * s + (isLong ? t : isAcross ? bend * t * t : 0);
      d[i] = isLong ? 1 : isAcross ? 2 * bend * t : 0;
      dd[i] = isAcross ? 2 * bend : 0;
    }
    f[9] = VekPIBY2, d[9] = dd[9] = 0;
  });
  // The numbers 3, 6 and 9 are the columns where the second contact, the centre and the angle
  // begin. Changing the layout of the rows means changing them in the calls for blends, too.
  add("generic fillet", inner->CreateGenericFillet(ball.params, ball.values, ball.d1, ball.d2, 3, 6, 9, s));
  add("ruled surface of sections", inner->CreateGenericRuledSurface(ball.params, ball.values, ball.d1, ball.d2, 0, 3));

  // ---- curves on surfaces
  const auto on = [s](const VekSurface* surface, double u, double v) { return surface->CreateParam(u * s, v * s); };
  // On the cylinder u is a length along the arc. Radius 4 s and angles from 0.3 to 4.1 give u from
  // 1.2 s to 16.4 s, and v goes from -3 s to 9 s, so both ends of this line lie inside.
  VekPLine* const pline = add("p-line", factory->CreatePLine(on(cylinder, 2, 1), on(cylinder, 9, 6), cylinder));
  VekPCircle* const pcircle = add("p-circle", factory->CreatePCircle(2 * s, on(plane, 1, 1), 0.5, 3, plane));
  add("p-circle through points", factory->CreatePCircle(on(plane, 1, 1), on(plane, 2, 2.5), on(plane, 4, 1), plane));
  // The two directions are again of length 1 and at a right angle, now in the parameters of the
  // plane.
  const VekMathAxis2D tilted(VekMathPoint2D(s, 2 * s), VekMathVector2D(0.6, 0.8), VekMathVector2D(-0.8, 0.6));
  add("p-ellipse", factory->CreatePEllipse(3 * s, s, 0.7, on(plane, 1, 0), 0, 2, plane));
  // The range of the parabola is a length and grows with s; that of the hyperbola is a plain
  // number, as for the two curves in space above.
  const double range[] = {-1, 1.5}, longRange[] = {-2 * s, 3 * s};
  add("p-parabola", factory->CreatePParabola(tilted, 2 * s, longRange, plane));
  add("p-hyperbola", factory->CreatePHyperbola(tilted, 2 * s, s, range, plane));
  add("p-spline", factory->CreatePSpline(track.params, track.values, track.d1, track.d2, 1, 2, plane));
  // Pairs of u and v for five poles. They stay within the NURBS surface, whose knots go from 0 to
  // 2.5 s in u and from -s to 4 s in v.
  const double uvPoles[] = {0, 0, s, 0.5 * s, 1.5 * s, 2 * s, 2 * s, 2.2 * s, 2.5 * s, 4 * s};
  add("p-NURBS", factory->CreatePNurbs(ku, 1, uvPoles, weights, nurbs));
  // Coefficients start with the constant: u(t) = t and v(t) = s + 0.2 * t * t / s. For t from 0 to
  // 2 s, v goes from s to 1.8 s, which is inside the surface.
  const double linear[] = {0, 1}, square[] = {s, 0, 0.2 / s};
  const VekMathPolynomX u(1, linear), v(2, square);
  add("p-curve equation", factory->CreatePCurveEquation(&u, &v, 0, 2 * s, -s, 3 * s, nurbs));

  // ---- curves made of curves: the section of the cylinder by the plane of its axis system
  VekPLine* const around =
      add("section on the cylinder", factory->CreatePLine(on(cylinder, 2, 0), on(cylinder, 14, 0), cylinder));
  // This circle and the line on the cylinder have to be the same arc in space, as the intersection
  // curve joins them. With radius 4 s, u from 2 s to 14 s on the cylinder is the angle from 0.5 to
  // 3.5, which is the range given here.
  VekPCircle* const flat = add("section on the plane", factory->CreatePCircle(4 * s, on(plane, 0, 0), 0.5, 3.5, plane));
  VekIntCurve* const section = add("intersection curve", inner->CreateIntCurve(around, flat));
  add("sim curve", inner->CreateSimCurve(line));
  // The second line runs parallel to the first at 2e-4 s, well within the 1e-3 s that the merged
  // curve is given.
  const VekMathPoint aside = o + y * (2e-4 * s);
  VekMathSetOfPointsND pairs(2);
  // Points that lie opposite have the same parameter on both lines, so the two columns are equal.
  // The first and last pair are the ends of the lines.
  for (const double t : {0.0, 2.5, 6.0}) {
    const double pair[] = {t * s, t * s};
    pairs.AddPoint(pair);
  }
  VekLine* const beside = factory->CreateLine(aside, aside + x * (6 * s));
  VekMergedCurve* const merged = add(
      "merged curve", inner->CreateMergedCurve(line, line->GetLimits(), beside, beside->GetLimits(), pairs, 1e-3 * s));
  std::vector<std::unique_ptr<VekMapX>> maps;
  // The vector deletes its maps, so it gets a duplicate and not the map that the section answers.
  maps.emplace_back(section->GetMapX(around)->Duplicate());
  add("edge curve of a surface", VekMakeGeometry<VekSurEdgeCurve>(factory, std::move(maps), 0.0, plane));
  add("procedural curve", inner->CreateProcCurve(new VekProcOffsetTabProfileDef(circle, VekMathDirection(z), s, 0, 0)));

  // ---- blends, drafts, rulings, and what other systems bring
  int sense = 0;
  // Found by its name, so it must have been added before this line; the cast relies on that entry
  // being a surface.
  VekSurface* const ruled = static_cast<VekSurface*>(Find("ruled surface of sections"));
  // The law covers 0 to 2 s, the same range as the rows of the ball. The draft below takes it as
  // its law of angles. It is no entry of its own.
  VekLaw* const radius = factory->CreateConstantLaw(0, 2 * s, s);
  add("fillet", inner->CreateFilletSurface(ball.params, ball.values, ball.d1, ball.d2, 0, 3, 6, 9, 1, s, plane, nurbs,
                                           1, -1, flat, line, sense));
  add("variable fillet", inner->CreateFilletSurface(ball.params, ball.values, ball.d1, ball.d2, 0, 3, 6, 9, 1, line,
                                                    radius, nullptr, plane, nurbs, 1, 1, flat, nullptr, sense, 1));
  add("chamfer", inner->CreateChamferSurface(ball.params, ball.values, ball.d1, ball.d2, 0, 3, 0, 31, s, 2 * s, plane,
                                             nurbs, 1, 1, nullptr, nullptr));
  VekSweepSegmentSurfaceCreationData segment;
  // The structure holds pointers to the sets, so the ball must live until the surface has been
  // created.
  segment.params = &ball.params, segment.values = &ball.values, segment.d1 = &ball.d1, segment.d2 = &ball.d2;
  segment.spine = line, segment.support1 = plane;
  add("segment sweep", inner->CreateSweepSegmentSurface(segment));
  VekSimpleDraftSurfaceCreationData draft;
  draft.ruled = ruled, draft.support = plane, draft.neutral = line, draft.angle = 3, draft.limits = line->GetLimits();
  draft.angleLaw = radius, draft.criticalParams.Append(0.5 * s);
  add("draft", inner->CreateDraftSurface(draft));
  VekDraftBothSidesSurfaceCreationData both;
  // Only these places in the arrays are filled; the others keep what the constructor gave them.
  both.ruled = ruled, both.supports[0] = plane, both.limits[0] = plane->GetLimits(), both.contacts[2] = line;
  both.smoothing = 0.3 * s;
  add("draft on both sides", inner->CreateDraftSurface(both));
  // Two columns, but no points: the mapping is passed empty.
  VekMathSetOfPointsND mapping(2);
  add("directional surface", inner->CreateDirectionalSurface(pline, pline->GetLimits(), 0.2, 1, mapping));
  add("bisector surface", inner->CreateSpecSurface(new VekSpecBissectorSurfaceDef(nullptr, section, around, flat,
                                                                                  around->GetLimits(), 0.5, 2 * s)));
  VekMathTransformation2D turned;
  // The first four numbers are a quarter turn, with determinant 1, and the last two are no shift.
  // So u and v change places, one of them with the opposite sign.
  const double quarter[] = {0, 1, -1, 0, 0, 0};
  turned.SetCoef(quarter);
  add("turned parameters",
      inner->CreateProcSurface(new VekProcSurfaceLinear2D(cylinder, turned, cylinder->GetLimits())));
  // A turn by 0.3 about the line through o along z, so lengths and angles are kept.
  const VekMathTransformation motion(0.3, VekMathLine(o, z));
  // The carrier is made from the same surface and the same transformation that the moved surface
  // gets; the two calls have to agree.
  VekSurface* const carrier = VekTransformedSurface::CreateCarrier(factory->GetImplicitFactory(), nurbs, motion);
  add("moved surface", VekMakeGeometry<VekTransformedSurface>(factory, nurbs, motion, carrier));
  // No rigid motion: the three vectors are about 2.02, 1 and 0.54 long and not all at right
  // angles, so distances on the cylinder change, unlike in the turn above.
  const VekMathTransformation stretch(
      VekMath3x3Matrix(VekMathVector(2, 0, 0.3), VekMathVector(0, 1, 0), VekMathVector(0, 0.2, 0.5)),
      VekMathVector(s, 0, -s));
  VekSurface* const stretched = VekTransformedSurface::CreateCarrier(factory->GetImplicitFactory(), cylinder, stretch);
  add("stretched surface", VekMakeGeometry<VekTransformedSurface>(factory, cylinder, stretch, stretched));
  add("ruled surface", VekMakeGeometry<VekRuledSurface>(factory, line, line->GetLimits(), circle, circle->GetLimits()));
  add("sweep", VekMakeGeometry<VekSweepSurface>(factory, nurbs));
  add("foreign surface", VekMakeGeometry<VekForeignSurface>(factory, nurbs));
  // The right patch must be copied before either one is split, or it would start from the left
  // part only.
  VekMathNurbsBipar left(nurbs, nullptr, factory->GetToleranceObject()), right(left);
  // The patches meet at v = 2 s and together cover the NURBS surface from -s to 4 s, each over the
  // whole of u.
  const double leftOfV[] = {-1 * s, 2 * s}, rightOfV[] = {2 * s, 4 * s}, wholeU[] = {0, 2.5 * s};
  left.ActiveSplit(wholeU, leftOfV), right.ActiveSplit(wholeU, rightOfV);
  // One patch by two, in the order of rising v. The surface and the grid below are both built from
  // this list.
  const VekMathNurbsBipar* const patches[] = {&left, &right};
  add("subdivision surface", VekMakeGeometry<VekSubdivSurface>(factory, 1, 2, patches));
  add("subdivision grid", VekMakeGeometry<VekSubdivGridSurface>(factory, 1, 2, patches));

  // ---- points
  VekPoint* const point = add("point", factory->CreateCartesianPoint(o));
  VekPoint* const onCurve = add("point on curve", factory->CreatePointOnCurve(circle->CreateParam(6 * s), circle));
  add("point on surface", factory->CreatePointOnSurface(on(nurbs, 1.2, 0.5), nurbs));
  add("point on edge curve",
      factory->CreatePointOnEdgeCurve(around, around->CreateParam(3 * s), flat, flat->CreateParam(3 * s), section));
  VekListPtrVekPoint points;
  points.Append(point), points.Append(onCurve);
  add("macro point", factory->CreateMacroPoint(points));

  // ---- laws
  const double params[] = {0, s, 3 * s}, values[] = {2 * s, s, 4 * s};
  add("constant law", factory->CreateConstantLaw(0, 2 * s, 5 * s));
  VekLaw* const linearLaw = add("linear law", factory->CreateLinearLaw(0, s, 2 * s, 3 * s));
  linearLaw->SetScaleOption(1, 1, 0);
  add("S-type law", inner->CreateSTypeLaw(0, s, 0, 2 * s, 3 * s, 1));
  add("spline law", factory->CreateSplineLaw(3, params, values));
  VekMathPolynomX first(1, linear), second(2, square);
  // Three parameters bound two pieces: the first one is for 0 to s, the second for s to 3 s.
  VekMathFunctionX* const pieces[] = {&first, &second};
  add("composite law", factory->CreateCompositeLaw(2, params, pieces));

  // ---- a flat body of two edges
  VekBody* const body = add("body", factory->CreateBody());
  VekFace* const face = body->AddDomain(2)->AddFace(plane, plane->GetLimits(), 1);
  VekDomain* const loop = face->AddLoop(1);
  // The arc ends at the angle 3.5 and starts at 0.5, on radius 4 s. The chord runs from that end
  // back to that start; the factor s comes from the helper that makes the parameters.
  VekPLine* const chord = factory->CreatePLine(on(plane, 4 * std::cos(3.5), 4 * std::sin(3.5)),
                                               on(plane, 4 * std::cos(0.5), 4 * std::sin(0.5)), plane);
  // The arc goes first and the chord second, each in its own direction, so that one begins where
  // the other ends and the loop is closed.
  loop->AddEdge(flat, flat->GetStartLimit(), flat->GetEndLimit(), 1);
  loop->AddEdge(chord, chord->GetStartLimit(), chord->GetEndLimit(), 1);
  EXPECT_EQ(body->Close(), 0);
  section->SetAttribute(new VekOzmAttrTangentCrvCrvWarning(factory, section), kMarkKey);
  // The attribute is the cylinder itself, another entry of the scene, and not an object made for
  // the purpose.
  plane->SetAttribute(cylinder, kLinkKey);
  (void)pline, (void)pcircle, (void)merged;
}

// Takes the first entry of that name. A missing one fails the running test but does not stop it,
// so the caller goes on with a null.
VekGeometry* FactoryScene::Find(const std::string& name) const {
  for (const Entry& entry : entries)
    if (entry.name == name) return entry.object;
  ADD_FAILURE() << "no " << name << " in the scene";
  return nullptr;
}

// The first base type that fits decides, and an object of none of them gives an empty list. A
// curve gives 14 * 13 = 182 numbers, a surface 54 * 20 = 1080, a point 3 and a law 21 * 4 = 84;
// for a body it is 6 for each cell.
std::vector<double> Sample(const VekGeometry* object) {
  std::vector<double> numbers;
  const auto put = [&numbers](const auto& triple) { numbers.insert(numbers.end(), {triple[0], triple[1], triple[2]}); };
  if (object->IsATypeOf(VekCurve::kType)) {
    const VekCurve* const curve = static_cast<const VekCurve*>(object);
    const VekCrvLimits limits = curve->GetLimits();
    for (int i = -1; i <= 12; ++i) {  // a little outside, too
      VekCrvParam t;
      // The share runs from -1/11 to 12/11; i = 0 and i = 11 are the limits themselves.
      t.SetParam(i / 11.0, limits);
      // The parameter is kept as well, so that different limits show even where the values agree.
      numbers.push_back(t.GetParam());
      VekMathPoint p;
      VekMathVector d1, d2, d3;
      curve->Eval(t, VekCrvEvalCommand::EvalUpToThirdDerivative, &p, &d1, &d2, &d3);
      put(p), put(d1), put(d2), put(d3);
    }
  } else if (object->IsATypeOf(VekSurface::kType)) {
    const VekSurface* const surface = static_cast<const VekSurface*>(object);
    // Nine by six places, borders included; unlike curves, surfaces are not tried outside their
    // limits.
    for (int i = 0; i <= 8; ++i)
      for (int j = 0; j <= 5; ++j) {
        VekSurParam param;
        param.SetParam(i / 8.0, j / 5.0, surface->GetLimits());
        numbers.insert(numbers.end(), {param.GetParamU(), param.GetParamV()});
        VekMathVector su, sv, suu, suv, svv;
        surface->EvalFirstDeriv(param, su, sv);
        surface->EvalSecondDeriv(param, suu, suv, svv);
        put(surface->EvalPoint(param)), put(su), put(sv), put(suu), put(suv), put(svv);
      }
  } else if (object->IsATypeOf(VekPoint::kType)) {
    put(static_cast<const VekPoint*>(object)->GetMathPoint());
  } else if (object->IsATypeOf(VekLaw::kType)) {
    const VekLaw* const law = static_cast<const VekLaw*>(object);
    double start, end;
    law->GetLimits(start, end);
    for (int i = 0; i <= 20; ++i) {
      // Multiplying before dividing makes the last place, i = 20, agree with the end up to
      // rounding.
      const double t = start + (end - start) * i / 20;
      numbers.insert(numbers.end(), {t, law->Eval(t), law->EvalFirstDeriv(t), law->EvalSecondDeriv(t)});
    }
  } else if (object->IsATypeOf(VekBody::kType)) {
    // A body is compared by the boxes around its cells of dimension 1 and 2 only. Two bodies whose
    // cells differ inside equal boxes give the same numbers.
    VekListPtrVekCell cells;
    const VekBody* const body = static_cast<const VekBody*>(object);
    for (int i = 1; i <= body->GetNumberOfDomains(); ++i)
      for (const int dimension : {1, 2}) body->GetDomain(i)->GetAllCells(dimension, cells);
    // Domains and cells are counted from 1, unlike the vectors here.
    for (int i = 1; i <= cells.Size(); ++i) {
      double box[6];
      cells[i]->GetBox().GetLimits(box);
      numbers.insert(numbers.end(), box, box + 6);
    }
  }
  return numbers;
}
