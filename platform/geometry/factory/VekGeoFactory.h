#pragma once

#include "VekLists.h"
#include "VekOzmContainer.h"

class VekBody;
class VekCartesianPoint;
class VekCircle;
class VekCompositeLaw;
class VekCone;
class VekCrvLimits;
class VekCrvParam;
class VekCylinder;
class VekEllipse;
class VekKnotVector;
class VekLaw;
class VekLine;
class VekMacroPoint;
class VekMathAxis;
class VekMathAxis2D;
class VekMathDirection;
class VekMathFunctionX;
class VekMathGridOfPoints;
class VekMathPlane;
class VekMathPoint;
class VekMathSetOfPoints;
class VekNurbsCurve;
class VekNurbsSurface;
class VekPCircle;
class VekPCurveEquation;
class VekPEllipse;
class VekPLine;
class VekPNurbs;
class VekPSpline;
class VekPlane;
class VekPointOnCurve;
class VekPointOnEdgeCurve;
class VekPointOnSurface;
class VekRevolutionSurface;
class VekSphere;
class VekSplineCurve;
class VekSplineLaw;
class VekTabulatedCylinder;
class VekTorus;

// Creates and removes the objects of one container. A container has two faces of this class: objects made through the
// explicit one are born explicit, those of the implicit one are working geometry. They may refer to each other.
//
// Every creation returns a new object that belongs to the container. Input data are copied; surfaces and curves that an
// object is built on are referred to. Degenerate geometry gives null without an error (coincident points, a radius not
// above the resolution, aligned points for a circle, undefined limits), a null argument a null fault and null. Only
// inconsistent data raises VekGeometricObjectsInputError: sets of different counts, columns outside a set, numbers that
// are not finite, knots that decrease, weights that are not positive, limits outside a definition, objects of another
// container. The container is then as it was.
//
// Angles are radians; multiply degrees by VekDegreeToRadian (VekMathConstants.h). Nothing warns of degrees: arcs, and
// surfaces about an axis, have one turn at most, and a longer range loses whole turns. 0 to 360 gives 106 degrees.
// Angles may be rounded: what passes a whole turn, a pole, or the axis of a turned profile or a cone by less than a
// thousandth ends there; what misses a turn by 1e-5 is one. So 6.2832 and 6.28318 are whole turns, but 6.283 leaves a
// slit.
//
// Coordinates should lie within GetModelSize() of the origin: 1,000,000 by default. VekCreateOzmContainer says what to
// do with national coordinates. VekOzmDebug::PutColor has an effect only in a process that was started with
// VekOzmDebug=1 in its environment; in others, VekOzmWriteDisplay chooses the colours.
class PELMORA_EXPORT VekGeoFactory : public VekOzmContainer {
 public:
  static const char* ClassName() { return "VekGeoFactory"; }
  VekGeoFactory* GetImplicitFactory() { return implicit_; }  // the implicit face itself returns itself; never null
  int GetStatus() const;                                     // 0 when usable
  const VekTolerance& GetToleranceObject() const { return tolerance_; }
  double GetResolution(int kind = 0) const { return kind == 0 ? resolution_ : angularTolerance_; }  // 1: radians
  double GetMaxResolution() const { return maxResolution_; }  // largest tolerance that an operator may be given
  double GetModelSize() const { return modelSize_; }          // coordinates lie in [-M, M]
  double GetMaxRadius() const { return maxRadius_; }          // of a created circle or ellipse

  // Removes an object, or nothing for null. Mode 1 also removes the implicit objects that it was built on and that
  // nothing else uses, references or locks. An object on which others are built, or with a reference or lock, stays
  // usable and is removed when the last of these ends. Removing it twice, or from another container, is a null fault.
  void Remove(VekGeometry* object, int mode = 0);
  void Remove(const VekListPtrVekGeometry& objects, int mode = 0);

  VekBody* CreateBody();  // empty

  // --- Points
  VekCartesianPoint* CreateCartesianPoint(double x, double y, double z);
  VekCartesianPoint* CreateCartesianPoint(const VekMathPoint& point);
  VekPointOnCurve* CreatePointOnCurve(const VekCrvParam& param,
                                      VekCurve* curve);  // on an edge curve: a VekPointOnEdgeCurve
  VekPointOnSurface* CreatePointOnSurface(const VekSurParam& param, VekSurface* surface);
  // The given parameters are kept unchanged for their curves. A missing edge curve is found through the curves.
  VekPointOnEdgeCurve* CreatePointOnEdgeCurve(VekCurve* curve, const VekCrvParam& param, VekEdgeCurve* edge);
  VekPointOnEdgeCurve* CreatePointOnEdgeCurve(VekCurve* curve1, const VekCrvParam& param1, VekCurve* curve2,
                                              const VekCrvParam& param2, VekEdgeCurve* edge = nullptr);
  VekPointOnEdgeCurve* CreatePointOnEdgeCurve(int n, VekCurve** curves, const VekCrvParam* params, VekEdgeCurve* edge);
  VekMacroPoint* CreateMacroPoint(const VekListPtrVekPoint& points);

  // --- Curves
  // The limits run from 0 to the distance of the points, or are given. With a direction: the whole model space.
  VekLine* CreateLine(const VekMathPoint& p, const VekMathPoint& q, VekCrvLimits* limits = nullptr);
  VekLine* CreateLine(const VekMathPoint& p, const VekMathDirection& direction);
  VekLine* CreateLine(VekPoint* p, VekPoint* q);
  // From angle a0 to a1, in radians, counted from the plane's first direction. An end below the start is raised by
  // whole turns, and one more than a turn above it is lowered.
  VekCircle* CreateCircle(double radius, const VekMathPlane& plane, double a0, double a1);
  VekCircle* CreateCircle(double radius, const VekMathPlane& plane);
  VekCircle* CreateCircle(double radius, VekPlane* plane);
  VekEllipse* CreateEllipse(double a, double b, const VekMathPlane& plane, double a0, double a1);
  VekCurve* CreateParabola(double focalParam, const VekMathPlane& plane, double t0, double t1);  // (t^2 / 2p, t)
  VekCurve* CreateHyperbola(double a, double b, const VekMathPlane& plane, double t0,
                            double t1);  // (a cosh t, b sinh t)
  // About the third direction of the axis, from angle0 up to angle1 (radians); slope: by which the radius opens, or 0.
  // With a negative pitch it is left-handed, and leads against that direction: let that point down for one that rises.
  VekCurve* CreateHelix(const VekMathAxis& axis, const VekMathPoint& start, double pitch, double angle0, double angle1,
                        double slope = 0);
  // One quintic arc between two samples, exact in point, first and second derivative at each. ix, iy, iz are the
  // columns of the coordinates in the sets.
  VekSplineCurve* CreateSpline(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                               const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int ix = 0, int iy = 1,
                               int iz = 2);
  VekSplineCurve* CreateSpline(const VekMathSetOfPointsND* params, const VekMathSetOfPointsND* points,
                               const VekMathSetOfPointsND* d1, const VekMathSetOfPointsND* d2, int ix = 0, int iy = 1,
                               int iz = 2);
  // Interpolates points by a C2 curve of least bending. Parameters are chord lengths unless given. Vectors or end
  // tangents of the set are imposed.
  VekSplineCurve* CreateSpline(const VekMathSetOfPointsND& points, int ix = 0, int iy = 1, int iz = 2,
                               const double* params = nullptr);
  VekSplineCurve* CreateSpline(const VekMathSetOfPointsND* points, int ix = 0, int iy = 1, int iz = 2,
                               const double* params = nullptr);
  VekNurbsCurve* CreateNurbsCurve(const VekKnotVector& knots, int isRational, const VekMathSetOfPoints& poles,
                                  const double* weights, int parameterization = 0);

  // --- Curves in the parameter plane of a surface; radii and semi-axes are in parameter units, angles in radians
  VekPLine* CreatePLine(const VekSurParam& a, const VekSurParam& b, VekSurface* surface);
  VekPCircle* CreatePCircle(double radius, const VekSurParam& centre, double a0, double a1, VekSurface* surface);
  VekPCircle* CreatePCircle(double radius, const VekSurParam& centre, VekSurface* surface);
  VekPCircle* CreatePCircle(const VekSurParam& start, const VekSurParam& middle, const VekSurParam& end,
                            VekSurface* surface);
  VekPEllipse* CreatePEllipse(double a, double b, double axisAngle, const VekSurParam& centre, double a0, double a1,
                              VekSurface* surface);
  VekPCurve* CreatePEllipse(const VekMathAxis2D& axis, double a, double b, const double* t0t1,
                            VekSurface* surface);  // null: whole
  VekPCurve* CreatePParabola(const VekMathAxis2D& axis, double p, const double* t0t1, VekSurface* surface);
  VekPCurve* CreatePHyperbola(const VekMathAxis2D& axis, double a, double b, const double* t0t1, VekSurface* surface);
  VekPSpline* CreatePSpline(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                            const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iu, int iv,
                            VekSurface* surface);
  VekPSpline* CreatePSpline(const VekMathSetOfPointsND* params, const VekMathSetOfPointsND* points,
                            const VekMathSetOfPointsND* d1, const VekMathSetOfPointsND* d2, int iu, int iv,
                            VekSurface* surface);
  VekPSpline* CreatePSpline(const VekMathSetOfPointsND& points, int iu, int iv, VekSurface* surface,
                            const double* params = nullptr);
  VekPSpline* CreatePSpline(const VekMathSetOfPointsND* points, int iu, int iv, VekSurface* surface,
                            const double* params = nullptr);
  VekPNurbs* CreatePNurbs(const VekKnotVector& knots, int isRational, const double* uvPoles, const double* weights,
                          VekSurface* surface, int parameterization = 0);
  // The functions are copied. Current limits [t0, t1] inside the definition [tMin, tMax].
  VekPCurveEquation* CreatePCurveEquation(const VekMathFunctionX* u, const VekMathFunctionX* v, double t0, double t1,
                                          double tMin, double tMax, VekSurface* surface);

  // --- Surfaces. Angles (a0, a1, b0, b1, slope, longitudes, latitudes) are radians; see above for more than a turn.
  VekPlane* CreatePlane(const VekMathPlane& plane);
  VekPlane* CreatePlane(const VekMathPoint& origin, const VekMathPoint& p1,
                        const VekMathPoint& p2);  // null when aligned
  VekCylinder* CreateCylinder(const VekMathAxis& axis, double radius, double h0, double h1, double a0, double a1);
  // slope: angle between a generatrix and the plane normal to the axis, between 0 and pi / 2: cones widen along the
  // axis, so that of a spire points down. l0, l1: along the generatrix, from the circle of the reference radius.
  VekCone* CreateCone(const VekMathAxis& axis, double refRadius, double slope, double a0, double a1, double l0,
                      double l1);
  VekSphere* CreateSphere(const VekMathAxis& axis, double radius, double longitude0 = 0,
                          double longitude1 = 6.28318530717958647692, double latitude0 = -1.57079632679489661923,
                          double latitude1 = 1.57079632679489661923);
  VekTorus* CreateTorus(const VekMathAxis& axis, double majorRadius, double a0, double a1, double minorRadius,
                        double b0, double b1);
  VekRevolutionSurface* CreateRevolutionSurface(VekCurve* profile, const VekCrvLimits& limits, const VekMathAxis& axis,
                                                double a0, double a1);
  // l0, l1: signed lengths along the direction. Without keepDirection the direction is turned so that l0 < l1.
  VekTabulatedCylinder* CreateTabulatedCylinder(VekCurve* profile, const VekCrvLimits& limits,
                                                const VekMathDirection& direction, double l0, double l1,
                                                int keepDirection = 1);
  // The weight of pole (i, j), counted from 0, stands at j * nU + i.
  VekNurbsSurface* CreateNurbsSurface(const VekKnotVector& u, const VekKnotVector& v, int isRational,
                                      const VekMathGridOfPoints& poles, const double* weights,
                                      int parameterization = 0);

  // --- Laws. Parameters must increase strictly; otherwise the result is null.
  VekLaw* CreateConstantLaw(double t0, double t1, double value);
  VekLaw* CreateLinearLaw(double t0, double y0, double t1, double y1);
  VekSplineLaw* CreateSplineLaw(int n, const double* params, const double* values);
  VekSplineLaw* CreateSplineLaw(const VekSplineLaw* model);  // a copy
  // `pieces` functions, copied, each of a local value from 0 to the length of its piece; pieces + 1 parameters.
  VekCompositeLaw* CreateCompositeLaw(int pieces, const double* params, VekMathFunctionX* const* localFunctions);

 private:
  friend class VekGeometryContainer;
  VekGeoFactory(VekGeometryContainer* core, VekOzmMode mode);
  ~VekGeoFactory() override;
  void Refresh();  // after the scale was set

  const VekOzmMode mode_;
  VekGeoFactory* implicit_;
  VekTolerance tolerance_;
  double resolution_, angularTolerance_, maxResolution_, modelSize_, maxRadius_;
};
