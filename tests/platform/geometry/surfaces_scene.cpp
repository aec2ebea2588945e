/*
 * Builds a set of named test surfaces, from planes and quadrics to NURBS, sweeps, fillets and
 * surfaces wrapped around others, all in one container. The constructor opens the container and
 * runs the Add steps, which create surfaces through its factories and register them by name in a
 * shared list. AddWrappers has to come last because it looks up its bases by name among the
 * earlier entries. Lengths are multiples of the scene's scale while angles are not, so the same
 * shapes can be had at another size. Rows supplies the sampled values and derivatives from which
 * AddSections makes its fillets and ruled sections.
 */
#include "surfaces_scene.h"

#include <gtest/gtest.h>

#include <cmath>

#include "VekCircle.h"
#include "VekCone.h"
#include "VekCrvLimits.h"
#include "VekCylinder.h"
#include "VekDirectionalSurface.h"
#include "VekFilletSurface.h"
#include "VekGenericFillet.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathNurbsBipar.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekProcSurface.h"
#include "VekRevolutionSurface.h"
#include "VekRuledSurface.h"
#include "VekSphere.h"
#include "VekSubdivSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "VekTransformedSurface.h"

VekMathAxis TiltedFrame(double scale, bool isLeftHanded) {
  // The two vectors are perpendicular as given, since 1*3 + 2*0 + 3*(-1) = 0, so x needs no
  // correction against z. Changing one means changing the other.
  const VekMathVector z = VekMathDirection(1, 2, 3), x = VekMathDirection(VekMathVector(3, 0, -1)), y = z ^ x;
  return VekMathAxis(VekMathPoint(10 * scale, -7 * scale, 4 * scale), x, isLeftHanded ? -y : y, z);
}

// Fills the poles with u in the outer loop and v in the inner one, so neighbours in v are three
// doubles apart and neighbours in u a whole row apart. AddNurbs relies on this order when it
// overwrites a border.
VekNurbsBiparData MakeWaves(const VekKnotVector& u, const VekKnotVector& v, bool isRational, double scale) {
  VekNurbsBiparData data;
  data.u = u, data.v = v;
  for (int i = 1; i <= u.GetNumberOfControlPoints(); ++i)
    for (int j = 1; j <= v.GetNumberOfControlPoints(); ++j) {
      // Dividing by the scale here and multiplying each coordinate by it below keeps the waves the
      // same shape: at scale 10 a parameter of 17 still gives x = 1.7 inside the sines.
      const double x = u.ParameterAssociatedToVertexRank(i) / scale, y = v.ParameterAssociatedToVertexRank(j) / scale;
      for (const double c :
           {x + 0.1 * std::sin(3 * y), y + 0.2 * std::cos(2 * x), std::sin(x) * std::cos(1.3 * y) + 0.3 * x})
        data.points.push_back(c * scale);
      // The weights stay between 0.6 and 1.4, hence positive, and carry no scale. The list stays
      // empty for a polynomial surface.
      if (isRational) data.weights.push_back(1 + 0.4 * std::sin(2 * x + y));
    }
  return data;
}

// Tabulates f at each parameter and estimates both derivatives from seven samples around it. The
// function is also called up to 3h before the first parameter and after the last, so it must be
// defined there. The list needs at least two different values in rising order, or h is zero.
Rows::Rows(const std::vector<double>& at, int columns, const std::function<void(double t, double* row)>& f)
    : params(new VekMathSetOfPointsND(1)),
      values(new VekMathSetOfPointsND(columns)),
      d1(new VekMathSetOfPointsND(columns)),
      d2(new VekMathSetOfPointsND(columns)) {
  // A hundredth of the average spacing, so the step grows with the scene: six parameters from 0 to
  // 6s give h = 0.01s.
  const double h = 1e-2 * (at.back() - at.front()) / double(at.size());
  for (const double t : at) {
    std::vector<double> sample[7], first(static_cast<size_t>(columns)), second(first);
    for (int k = -3; k <= 3; ++k) {
      sample[k + 3].resize(static_cast<size_t>(columns));
      f(t + k * h, sample[k + 3].data());
    }
    for (size_t c = 0; c < first.size(); ++c) {
      const auto y = [&](int k) { return sample[k + 3][c]; };
      // Central differences of sixth order. For y = t the bracket is 90h - 36h + 6h = 60h, giving
      // 1; for y = t * t the next line gives (540 - 216 + 36) / 180 = 2 at t = 0.
      first[c] = (45 * (y(1) - y(-1)) - 9 * (y(2) - y(-2)) + (y(3) - y(-3))) / (60 * h);
      second[c] = (270 * (y(1) + y(-1)) - 27 * (y(2) + y(-2)) + 2 * (y(3) + y(-3)) - 490 * y(0)) / (180 * h * h);
    }
    params->AddPoint(&t);
    values->AddPoint(sample[3].data());
    d1->AddPoint(first.data());
    d2->AddPoint(second.data());
  }
}
// The makers in AddSections get these sets by reference and do not take them over, so they are
// freed here.
Rows::~Rows() { delete params, delete values, delete d1, delete d2; }

SurfaceScene::SurfaceScene(double s) : factory(VekCreateOzmContainer(0.001 * s)), scale(s) {
  AddCanonical();
  AddNurbs();
  AddSwept();
  AddSections();
  AddWrappers();
}
SurfaceScene::~SurfaceScene() { VekCloseOzmContainer(factory); }

// A null surface is reported and left out of the list. The assertion returns from this function
// only, so the scene goes on with its next surface.
void SurfaceScene::Add(const char* name, VekSurface* surface) {
  ASSERT_NE(surface, nullptr) << name;
  entries.push_back({name, surface});
}

// Searches in order of insertion, so the first of two equal names wins. An unknown name fails the
// test without stopping it and yields null.
VekSurface* SurfaceScene::operator[](const std::string& name) const {
  for (const Entry& entry : entries)
    if (entry.name == name) return entry.surface;
  ADD_FAILURE() << "no surface " << name;
  return nullptr;
}

void SurfaceScene::AddCanonical() {
  const double s = scale;
  const VekMathAxis frame = TiltedFrame(s), left = TiltedFrame(s, true);
  VekPlane* const plane =
      factory->CreatePlane(VekMathPlane(frame.GetOrigin(), frame.GetFirstDirection(), frame.GetSecondDirection()));
  // The limits go low u, low v, high u, high v, so this patch spans -3s to 4s in u and s to 6s in
  // v.
  plane->SetLimits(VekSurLimits(-3 * s, 1 * s, 4 * s, 6 * s, plane->GetParamReference()));
  Add("plane", plane);
  Add("cylinder", factory->CreateCylinder(frame, 3 * s, -2 * s, 5 * s, 0.4, 2.9));
  // A full turn that starts at angle 1, so the seam does not lie at angle zero.
  Add("left-handed cylinder, closed", factory->CreateCylinder(left, 3 * s, -2 * s, 5 * s, 1, 1 + Vek2PI));
  // Unlike the cylinder, the cone takes its angular limits before its lengths.
  Add("cone", factory->CreateCone(frame, 3 * s, 0.7, -1, 2, -1 * s, 4 * s));
  // With radius 0 and a length starting at 0, one whole border shrinks to the apex.
  Add("cone from its apex, closed", factory->CreateCone(frame, 0, 1.1, 0, Vek2PI, 0, 4 * s));
  Add("left-handed cone", factory->CreateCone(left, 2 * s, 0.5, 0.1, 3, 0, 3 * s));
  Add("sphere", factory->CreateSphere(frame, 4 * s));
  Add("sphere patch", factory->CreateSphere(frame, 4 * s, 0.3, 1.8, -0.5, 0.9));
  // The tube radius 2s is less than the ring radius 5s, so the surface stays 3s clear of its axis.
  Add("torus", factory->CreateTorus(frame, 5 * s, 0, Vek2PI, 2 * s, 0, Vek2PI));
  Add("torus patch", factory->CreateTorus(left, 5 * s, 0.2, 2.5, 2 * s, 0.5, 2.2));
}

void SurfaceScene::AddNurbs() {
  const double s = scale;
  const auto make = [this](VekNurbsBiparData data) {
    return VekMakeGeometry<VekNurbsSurface>(factory, std::move(data));
  };
  const VekKnotVector cubic = MakeKnots(3, {0, 1 * s, 1.7 * s, 3 * s}, {1, 2}),
                      other = MakeKnots(3, {-1 * s, 0.5 * s, 2 * s});
  Add("bicubic", make(MakeWaves(cubic, other, false, s)));
  Add("rational", make(MakeWaves(cubic, MakeKnots(2, {0, 1 * s, 2.5 * s}), true, s)));
  Add("high degree", make(MakeWaves(MakeKnots(11, {0, 3 * s}), MakeKnots(2, {0, 1 * s, 2 * s}), true, s)));
  VekNurbsBiparData triangle = MakeWaves(cubic, other, false, s);
  const int nV = triangle.GetCountV();
  // Copies the first pole over the first pole of each later u row, which collapses the border at
  // the lowest v to a point. With five poles in v, row 2 is written at offsets 30 to 32.
  for (int i = 1; i < triangle.GetCountU(); ++i)
    for (int c = 0; c < 3; ++c) triangle.points[3 * size_t(i * nV) + size_t(c)] = triangle.points[size_t(c)];
  Add("collapsed border", make(std::move(triangle)));
}

void SurfaceScene::AddSwept() {
  const double s = scale;
  const VekMathAxis frame = TiltedFrame(s);
  const VekKnotVector knots = MakeKnots(3, {0, 1 * s, 2 * s, 4 * s});
  VekMathSetOfPoints poles(6);
  for (int i = 0; i < 6; ++i) {  // beside the axis, out of any meridian plane
    // The radius factor stays above 1.04 for these six values, so the profile never touches the
    // axis. At i = 5, h is 4s and the sideways shift 0.8s.
    const double h = i * 0.8 * s, r = (2 + std::sin(i)) * s;
    poles[i] = frame.GetOrigin() + frame.GetFirstDirection() * r + frame.GetSecondDirection() * (0.2 * h) +
               frame.GetThirdDirection() * h;
  }
  VekNurbsCurve* const profile = factory->CreateNurbsCurve(knots, 0, poles, nullptr);
  Add("revolution", factory->CreateRevolutionSurface(profile, profile->GetLimits(), frame, 0.3, 2.8));
  Add("revolution, closed", factory->CreateRevolutionSurface(profile, profile->GetLimits(), frame, 0, Vek2PI));
  // Half a circle centred on the axis, with both ends on it, so the revolved surface closes to a
  // point at each end.
  VekCircle* const meridian = factory->CreateCircle(
      2 * s, VekMathPlane(frame.GetOrigin(), frame.GetFirstDirection(), frame.GetThirdDirection()), -VekPIBY2,
      VekPIBY2);
  Add("revolution with poles", factory->CreateRevolutionSurface(meridian, meridian->GetLimits(), frame, 0, Vek2PI));
  Add("extrusion", factory->CreateTabulatedCylinder(
                       profile, profile->GetLimits(),
                       VekMathDirection(frame.GetFirstDirection() + frame.GetThirdDirection()), -1 * s, 3 * s));
  VekCircle* const circle = factory->CreateCircle(
      2 * s, VekMathPlane(frame.GetOrigin(), frame.GetFirstDirection(), frame.GetSecondDirection()));
  // The direction (1, 2, 4) leans about 7.5 degrees from the circle's normal (1, 2, 3), which
  // makes the extrusion oblique.
  Add("extrusion, closed",
      factory->CreateTabulatedCylinder(circle, circle->GetLimits(), VekMathDirection(1, 2, 4), 0, 3 * s));
  // The arc lies 6s above the origin and the profile's poles reach only 4s, so the two curves
  // cannot meet and no ruling shrinks to nothing.
  VekCircle* const arc = factory->CreateCircle(3 * s,
                                               VekMathPlane(frame.GetOrigin() + frame.GetThirdDirection() * (6 * s),
                                                            frame.GetFirstDirection(), frame.GetSecondDirection()),
                                               -0.5, 1.5);
  Add("ruled", VekMakeGeometry<VekRuledSurface>(factory, profile, profile->GetLimits(), arc, arc->GetLimits()));
}

void SurfaceScene::AddSections() {
  const double s = scale;
  // A ball of varying radius between two planes that meet under a varying angle, along a curved track.
  const auto section = [s](double t, double least, double most, double* row) {
    // The angle runs linearly from least at t = 0 to most at t = 6s, the last entry of the
    // parameter list below; the two must change together.
    const double a = t / (5 * s), radius = (1 + 0.3 * std::sin(2 * a)) * s,
                 angle = least + (most - least) * (t / (6 * s));
    const double center[3] = {5 * s * std::sin(a), 5 * s * (1 - std::cos(a)), 0.2 * t};
    const VekMathVector x = VekMathDirection(-std::sin(a), std::cos(a), 0.1), z(0, 0, 1);
    // Removes from z its part along x, leaving y perpendicular to x. Both contact points therefore
    // lie exactly one radius from the centre, whatever the angle.
    const VekMathVector y = VekMathDirection(z - x * (z * x));
    for (int c = 0; c < 3; ++c) {
      row[c] = center[c] + radius * x[c];
      row[3 + c] = center[c] + radius * (std::cos(angle) * x[c] + std::sin(angle) * y[c]);
      row[6 + c] = center[c];
    }
    row[9] = angle;
  };
  const std::vector<double> at = {0, 1 * s, 2 * s, 3.5 * s, 5 * s, 6 * s};
  const auto fillet = [&](double least, double most) {
    const Rows rows(at, 10, [&](double t, double* row) { section(t, least, most, row); });
    VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
    // 3, 6 and 9 are the columns where section writes the second contact point, the centre and the
    // angle; the first contact point starts at 0. A change to that layout must be made here too.
    return maker->CreateGenericFillet(*rows.params, *rows.values, *rows.d1, *rows.d2, 3, 6, 9, -1);
  };
  Add("fillet", fillet(0.8, 2.2));
  // At angle 0 the second contact point equals the first, so the section at t = 0 has no length.
  Add("fillet that ends in a point", fillet(0, 1.5));
  // At the last parameter the contact points are opposite each other with the centre midway, so
  // the centre and the two points no longer define a plane.
  Add("fillet that ends in a half turn", fillet(1.6, VekPI));
  const Rows rows(at, 10, [&](double t, double* row) { section(t, 0.8, 2.2, row); });
  Add("sections of lines", VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateGenericRuledSurface(
                               *rows.params, *rows.values, *rows.d1, *rows.d2, 0, 3));
}

void SurfaceScene::AddWrappers() {
  const double s = scale;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  const auto offset = [&](const char* of, double distance) {
    VekSurface* const base = (*this)[of];
    return maker->CreateOffsetSurface(distance, base, base->GetLimits());
  };
  Add("offset of bicubic", offset("bicubic", 0.2 * s));
  Add("offset of rational", offset("rational", -0.3 * s));
  Add("offset at a collapsed border", offset("collapsed border", 0.1 * s));
  Add("offset of revolution", offset("revolution", 0.25 * s));
  Add("offset of cone", offset("cone", 0.5 * s));
  Add("offset of fillet", offset("fillet", -0.2 * s));
  // The limits come from the bicubic itself, not from the offset that is being wrapped.
  Add("offset of offset",
      maker->CreateOffsetSurface(0.15 * s, (*this)["offset of bicubic"], (*this)["bicubic"]->GetLimits()));

  VekSurface* const sphere = (*this)["sphere patch"];
  VekSurParam a, b;
  // The numbers are fractions of the patch's limits, so the guide runs inside the patch and does
  // not reach its border.
  a.SetParam(0.1, 0.2, sphere->GetLimits()), b.SetParam(0.9, 0.7, sphere->GetLimits());
  VekPLine* const guide = factory->CreatePLine(a, b, sphere);
  VekSurParam center;
  center.SetParam(0.5, 0.5, sphere->GetLimits());
  VekPCircle* const ring = factory->CreatePCircle(1.5 * s, center, 0.2, 2.5, sphere);
  VekMathVector outward;
  sphere->EvalNormal(center, outward);
  Add("extruded curve on a sphere", factory->CreateTabulatedCylinder(ring, ring->GetLimits(), outward, 0, 3 * s));
  Add("offset of extruded curve on a sphere", offset("extruded curve on a sphere", 0.3 * s));
  VekMathSetOfPointsND mapping(2);
  VekSurface* const normals = maker->CreateDirectionalSurface(guide, guide->GetLimits(), 0.4, s, mapping);
  double u0, v0, u1, v1;
  normals->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
  // Keeps the full range in u and sets v to run from -s to 2s, on both sides of the guide curve.
  normals->SetLimits(VekSurLimits(u0, -1 * s, u1, 2 * s, normals->GetParamReference()));
  Add("directional", normals);

  // The determinant is 0.99, so the map can be inverted, but it does not preserve angles or length
  // ratios.
  const VekMathTransformation shear(
      VekMath3x3Matrix(VekMathVector(1, 0.2, 0), VekMathVector(0, 1.1, 0), VekMathVector(0.3, 0, 0.9)),
      VekMathVector(s, 2 * s, 3 * s));
  for (const char* const name : {"bicubic", "revolution"})
    Add(name == std::string("bicubic") ? "sheared bicubic" : "sheared revolution",
        VekMakeGeometry<VekTransformedSurface>(factory, (*this)[name], shear,
                                               VekTransformedSurface::CreateCarrier(factory, (*this)[name], shear)));
  // The first four numbers combine a turn of about 27 degrees with a shrink to 0.67, so u and v
  // mix; the last two are shifts and grow with the scale.
  const double turn[6] = {0.6, 0.3, -0.3, 0.6, 0.1 * s, 0.2 * s};
  VekMathTransformation2D oblique;
  oblique.SetCoef(turn);
  VekSurface* const torus = (*this)["torus patch"];
  Add("other parameters", VekMakeGeometry<VekProcSurface>(factory, torus, oblique, torus->GetLimits()));

  // A patch an arc, so that derivatives go on where a patch is left.
  const VekMathNurbsBipar whole((*this)["bicubic"], nullptr, factory->GetToleranceObject());
  // These are the inner knots given to the bicubic in AddNurbs, so each patch covers a single arc
  // in both directions. Other knots there need other cuts here.
  const double cutsU[2] = {1 * s, 1.7 * s}, cutV = 0.5 * s;
  VekMathNurbsBipar** const rows = whole.Explode(&cutV, 1, 2);
  std::vector<VekMathNurbsBipar*> patches;
  for (int j = 0; j < 2; ++j) {
    // Each v strip is cut into three along u, so patches are stored with u running fastest: index
    // 4 is the middle patch of the second strip. This is the reverse of the pole order in
    // MakeWaves.
    VekMathNurbsBipar** const columns = rows[j]->Explode(cutsU, 2, 1);
    patches.insert(patches.end(), columns, columns + 3);
    // Frees the strip and the array of pointers, but not the three patches, which the vector still
    // refers to.
    delete rows[j], delete[] columns;
  }
  Add("grid of patches", VekMakeGeometry<VekSubdivSurface>(factory, 3, 2, patches.data()));
  // The patches are freed only after the surface has been built from them.
  for (VekMathNurbsBipar* const patch : patches) delete patch;
  delete[] rows;
}
