/*
 * Draws simple curves and surfaces with sizes in whole tens and mostly round angles, picked by a
 * random generator that all methods share. MakeCurve and MakeSurface choose an axis system first
 * and then a kind, and pass the freer kinds on to helpers that build poles, places or profiles.
 * The ranges are chosen so that sizes stay above zero and profiles keep off their axis. Since each
 * draw advances the generator, adding or removing one changes what is drawn after it.
 */
#include "OrdinaryShapes.h"

#include <numbers>
#include <vector>

#include "MakeKnots.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekHelix.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekSurLimits.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

static constexpr double kDegree = std::numbers::pi / 180;

// Both bounds can be drawn.
int OrdinaryShapes::Integer(int low, int high) { return std::uniform_int_distribution<int>(low, high)(random_); }

VekMathPoint OrdinaryShapes::Place(int reach) {
  // One draw per coordinate, in this order. A reach of 3 gives multiples of 10 from -30 to 30.
  const int x = Integer(-reach, reach), y = Integer(-reach, reach), z = Integer(-reach, reach);
  return VekMathPoint(10. * x, 10. * y, 10. * z);
}

VekMathAxis OrdinaryShapes::Axis() {
  const VekMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  const int along = Integer(0, 2);
  // x is the next axis in the cycle, so it is square to z whichever sign z gets, and z ^ x
  // completes a right-handed system. With along = 2, z is (0, 0, 1) or its opposite and x is (1,
  // 0, 0).
  const VekMathVector z = axes[along] * (Integer(0, 1) ? 1 : -1), x = axes[(along + 1) % 3];
  return VekMathAxis(Integer(0, 1) ? VekMathPoint() : Place(3), x, z ^ x, z);
}

VekCurve* OrdinaryShapes::MakeCurve() {
  const VekMathAxis axis = Axis();
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  const VekMathPlane plane(axis.GetOrigin(), x, y);
  switch (Integer(0, 7)) {
    case 0: {
      const VekMathPoint start = Place();
      // The step along x is at least 10, so the line cannot shrink to a point when the one along y
      // is 0.
      return factory_->CreateLine(start, start + x * (10 * Integer(1, 5)) + y * (10 * Integer(-3, 3)));
    }
    case 1:
      return factory_->CreateLine(Place(), VekMathDirection(Integer(0, 1) ? z : x + y));  // without ends
    case 2:
      return factory_->CreateCircle(10 * Integer(1, 4), plane);
    case 3: {
      // Degrees up to the call, so that starts are exact multiples of 45.
      const double start = 45 * Integer(0, 7);
      return factory_->CreateCircle(10 * Integer(1, 4), plane, start * kDegree, (start + Turn()) * kDegree);
    }
    case 4:
      // The ranges do not overlap: the first radius is at least 30, the second at most 20.
      return factory_->CreateEllipse(10 * Integer(3, 5), 10 * Integer(1, 2), plane, 0, Vek2PI);
    case 5:
      return MakeNurbsCurve();
    case 6:
      return MakeSpline();
    default:
      return factory_->CreateHelix(axis, axis.GetOrigin() + x * (10 * Integer(1, 3)), 10 * Integer(1, 2), 0,
                                   VekPI * Integer(1, 6));
  }
}

static std::vector<double> MakeBreaks(int arcs, double length) {
  // One break more than arcs: 3 arcs of length 10 give 0, 10, 20, 30.
  std::vector<double> breaks;
  for (int i = 0; i <= arcs; ++i) breaks.push_back(i * length);
  return breaks;
}

VekCurve* OrdinaryShapes::MakeNurbsCurve() {
  const int degree = Integer(1, 3), arcs = Integer(1, 4);
  // With simple inner knots a spline has degree + arcs poles: degree 3 with 2 arcs needs 5.
  VekMathSetOfPoints poles(degree + arcs);
  VekMathPoint place = Place(3);
  for (int i = 0; i < degree + arcs; ++i) {
    poles.Set(i, place);
    // x grows by 10 or 20 each time, so no two poles coincide and the curve cannot turn back on
    // itself. z can change in one step of three.
    place = place + VekMathVector(10 * Integer(1, 2), 10 * Integer(-1, 1), Integer(0, 2) ? 0 : 10 * Integer(-1, 1));
  }
  return factory_->CreateNurbsCurve(MakeKnots(degree, MakeBreaks(arcs, 10)), 0, poles, nullptr);
}

VekCurve* OrdinaryShapes::MakeSpline() {
  VekMathSetOfPointsND places(3);
  VekMathPoint place = Place(3);
  // The number of places, 4 to 7, is drawn once. z stays as it is, so the spline is flat.
  for (int i = Integer(4, 7); i > 0; --i) {
    const double row[] = {place.GetX(), place.GetY(), place.GetZ()};
    places.AddPoint(row);
    place = place + VekMathVector(10 * Integer(1, 2), 10 * Integer(-1, 1), 0);
  }
  return factory_->CreateSpline(places);
}

VekSurface* OrdinaryShapes::MakeSurface() {
  const VekMathAxis axis = Axis();
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  // Taken before the kind is chosen, also for kinds that have no use for it.
  const double turn = Turn() * kDegree;
  switch (Integer(0, 8)) {
    case 0:
      return factory_->CreatePlane(VekMathPlane(axis.GetOrigin(), x, y));  // without borders
    case 1:
      // The lower end is at 0 or below and the upper one at 10 or above, so the height is never 0.
      return factory_->CreateCylinder(axis, 10 * Integer(1, 3), -10 * Integer(0, 3), 10 * Integer(1, 4), 0, turn);
    case 2:
      return factory_->CreateCone(axis, 10 * Integer(1, 3), (Integer(0, 1) ? 45 : 60) * kDegree, 0, turn, 0,
                                  10 * Integer(1, 4));
    case 3:
      return factory_->CreateSphere(axis, 10 * Integer(1, 4));
    case 4:
      // The ring's radius is at least 30 and the tube's at most 20, so the torus does not run into
      // itself.
      return factory_->CreateTorus(axis, 10 * Integer(3, 5), 0, turn, 10 * Integer(1, 2), 0,
                                   Integer(0, 1) ? Vek2PI : VekPI / 2);
    case 5:
      return MakeTurned(axis);
    case 6:
      return MakeExtruded(axis);
    case 7:
      return MakeHills(axis);
    default: {
      // The cylinder has radius 20, so an offset of 2 to either side leaves 18 or 22 and cannot
      // collapse. The basis stays in the factory, as the offset surface is built on it.
      VekSurface* const basis = Integer(0, 1) ? MakeHills(axis) : factory_->CreateCylinder(axis, 20, 0, 30, 0, turn);
      return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateOffsetSurface(
          Integer(0, 1) ? 2 : -2, basis, basis->GetLimits());
    }
  }
}

VekSurface* OrdinaryShapes::MakeTurned(const VekMathAxis& axis) {
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  const VekMathPoint foot = axis.GetOrigin() + x * (10 * Integer(1, 3));
  // Both profiles lie in the plane of x and z, which holds the axis, and stay at least 10 away
  // from it. The line gives a cylinder or, leaning outwards by 10, a cone. The half circle bulges
  // away from the axis: with foot at 10, its ends are at 20 and its middle at 30. The cast gives
  // both branches one type.
  VekCurve* const profile =
      Integer(0, 1) ? static_cast<VekCurve*>(factory_->CreateLine(foot, foot + x * (10 * Integer(0, 1)) + z * 20))
                    : factory_->CreateCircle(10, VekMathPlane(foot + x * 10, x, z), -VekPI / 2, VekPI / 2);
  return factory_->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, Turn() * kDegree);
}

VekSurface* OrdinaryShapes::MakeExtruded(const VekMathAxis& axis) {
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  const VekMathPoint centre = axis.GetOrigin();
  // Both profiles are square to z, the direction of the extrusion, so the surface always has an
  // area: a flat strip or a piece of a cylinder.
  VekCurve* const profile =
      Integer(0, 1) ? static_cast<VekCurve*>(factory_->CreateLine(centre, centre + x * 30))
                    : factory_->CreateCircle(10 * Integer(1, 3), VekMathPlane(centre, x, y), 0, Turn() * kDegree);
  return factory_->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(z), 0, 10 * Integer(1, 5));
}

// Free-form land of a few patches, or a flat slanting field.
VekSurface* OrdinaryShapes::MakeHills(const VekMathAxis& axis) {
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  // One or two patches each way: degree 3 with two patches takes 5 rows, and MakeBreaks gets 5 - 3
  // = 2 again.
  const int degree = Integer(1, 3), rows = degree + Integer(1, 2), columns = degree + Integer(1, 2);
  VekMathGridOfPoints poles(rows, columns);
  // Poles are 20 apart. At degree 1 the height is 10 * i, a steady slope without creases; at
  // higher degrees it is drawn for each pole.
  for (int i = 0; i < rows; ++i)
    for (int j = 0; j < columns; ++j)
      poles(i, j) = axis.GetOrigin() + x * (20 * i) + y * (20 * j) + z * (10 * (degree == 1 ? i : Integer(-1, 1)));
  return factory_->CreateNurbsSurface(MakeKnots(degree, MakeBreaks(rows - degree, 30)),
                                      MakeKnots(degree, MakeBreaks(columns - degree, 30)), 0, poles, nullptr);
}

VekPCurve* OrdinaryShapes::MakePCurve(VekSurface* surface) {
  // u and v serve as plain numbers below, to reckon further places from the first one.
  const int u = 10 * Integer(-5, 5), v = 10 * Integer(-5, 5);
  const VekSurParam place = surface->CreateParam(u, v);
  switch (Integer(0, 4)) {
    case 0:
      return factory_->CreatePLine(place, surface->CreateParam(u + 10 * Integer(1, 5), v + 10 * Integer(-2, 2)),
                                   surface);
    case 1:
      return factory_->CreatePCircle(10 * Integer(1, 3), place, surface);
    case 2: {
      const double start = 45 * Integer(0, 7);
      return factory_->CreatePCircle(10 * Integer(1, 3), place, start * kDegree, (start + Turn()) * kDegree, surface);
    }
    case 3:
      return factory_->CreatePEllipse(10 * Integer(2, 3), 10, Integer(0, 1) ? 0 : VekPI / 2, place, 0, Vek2PI, surface);
    default: {
      VekMathSetOfPointsND places(2);
      // u grows by 10 each time, so the places are distinct. v is drawn around the start, so even
      // the first place may be 10 off it.
      for (int i = 0; i < 4; ++i) {
        const double row[] = {u + 10. * i, v + 10. * Integer(-1, 1)};
        places.AddPoint(row);
      }
      return factory_->CreatePSpline(places, 0, 1, surface);
    }
  }
}
