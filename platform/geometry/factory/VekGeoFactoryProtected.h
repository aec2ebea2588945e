#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekChamferSurface;
class VekCrvLimits;
class VekDirectionalSurface;
class VekDraftSurface;
class VekFilletSurface;
class VekGenericFillet;
class VekGenericRuledSurface;
class VekGeoFactory;
class VekIntCurve;
class VekKnotVector;
class VekLaw;
class VekMapX;
class VekMathGridOfPoints;
class VekMathSetOfLongs;
class VekMathSetOfPoints;
class VekMathVector;
class VekMergedCurve;
class VekNurbsCurve;
class VekNurbsSurface;
class VekOffsetSurface;
class VekPNurbs;
class VekPlane;
class VekPointOnSurface;
class VekProcCurve;
class VekProcCurveDef;
class VekProcSurface;
class VekProcSurfaceDef;
class VekSTypeLaw;
class VekSimCurve;
class VekSpecBissectorSurfaceDef;
class VekSpecSurface;
class VekSweepSegmentSurface;
struct VekDraftSurfaceCreationData;
struct VekSweepSegmentSurfaceCreationData;

// The creations that only operators use, into the same container and by the same rules as VekGeoFactory's.
//
// Tracks come as four sets of the same count: parameters, rows of values, their first and second derivatives. The
// arguments after them are the columns at which the contact points, the centre (three columns each) and the opening
// angle stand in a row. Supports may be surfaces or curves, contacts p-curves, curves or points; all are referred to.
class PELMORA_EXPORT VekGeoFactoryProtected : public VekOzmVirtual {
 public:
  // Returns null only for null, or for a closed container.
  static VekGeoFactoryProtected* GetFactoryProtectedInterface(VekGeoFactory* factory);

  // Sets the scale, and scale * ratio as the resolution. Raises an input error when the container already has geometry.
  void ApplyScale(double scale, int mode, double resolutionRatio);

  // Origin o, first direction towards p1, second towards p2 made orthogonal; null when the points are aligned.
  VekPlane* CreatePlane(const VekMathPoint& o, const VekMathPoint& p1, const VekMathPoint& p2);
  VekPlane* CreatePlane(const VekMathPoint& o, const VekMathVector& u, const VekMathVector& v);
  VekPointOnSurface* CreatePointOnSurface(const VekSurParam& param, VekSurface* surface);
  VekNurbsCurve* CreateNurbsCurve(const VekKnotVector& knots, int isRational, const VekMathSetOfPoints& poles,
                                  const double* weights, int parameterization = 0);
  VekPNurbs* CreatePNurbs(const VekKnotVector& knots, int isRational, const double* uvPoles, const double* weights,
                          VekSurface* surface, int parameterization = 0);
  VekNurbsSurface* CreateNurbsSurface(const VekKnotVector& u, const VekKnotVector& v, int isRational,
                                      const VekMathGridOfPoints& poles, const double* weights,
                                      int parameterization = 0);
  // End kind 0: zero slope; 1: zero slope and curvature.
  VekSTypeLaw* CreateSTypeLaw(double t0, double y0, int kind0, double t1, double y1, int kind1);

  // --- Edge curves. The first curve is the reference curve: its parameter is the edge curve's. Without a mapping, the
  // limited curves correspond end to end, reversed when their ends meet only that way; null when they do not meet
  // within max(gap, resolution). `gap` becomes the declared gap; 0: it is measured. Maps are duplicated.
  VekSimCurve* CreateSimCurve(VekCurve* curve);  // the same set of points, in the same direction
  VekSimCurve* CreateSimCurve(const VekListPtrVekCurve& curves, double tolerance);
  VekSimCurve* CreateSimCurve(const VekListPtrVekCurve& curves, const VekListPtrVekCrvLimits& limits,
                              const VekMathSetOfLongs& orientations, double tolerance);
  VekMergedCurve* CreateMergedCurve(VekCurve* first, VekCurve* second = nullptr);  // confused within a gap
  VekMergedCurve* CreateMergedCurve(VekCurve* first, const VekCrvLimits& onFirst, VekCurve* second,
                                    const VekCrvLimits& onSecond);
  // Rows (value on the first, value on the second), ascending in the first.
  VekMergedCurve* CreateMergedCurve(VekCurve* first, const VekCrvLimits& onFirst, VekCurve* second,
                                    const VekCrvLimits& onSecond, const VekMathSetOfPointsND& mapping, double gap);
  VekMergedCurve* CreateMergedCurve(int n, const VekMapX** maps, double gap);
  VekIntCurve* CreateIntCurve(VekPCurve* reference, VekPCurve* other);  // p-curves on two surfaces
  VekIntCurve* CreateIntCurve(int n, const VekMapX** maps, double gap);
  VekIntCurve* CreateIntCurve(const VekIntCurve& model, VekPCurve* p1, VekPCurve* p2, const VekCrvLimits& limits);

  // --- Offset, directional and procedural geometry. The result owns its definition; after a failure the caller does.
  VekOffsetSurface* CreateOffsetSurface(double offset, VekSurface* base, const VekSurLimits& limits);  // exact
  VekOffsetSurface* CreateOffsetSurface(double offset, VekSurface* base, VekSurface* carrier);  // shape: the carrier's
  // Rulings along the support's normals, turned by the angle (radians), along the p-curve. Fills the rows (t, u).
  VekDirectionalSurface* CreateDirectionalSurface(VekPCurve* guide, const VekCrvLimits& limits, double angle,
                                                  double scaleFactor, VekMathSetOfPointsND& mapping);
  VekSpecSurface* CreateSpecSurface(VekSpecBissectorSurfaceDef* definition);
  VekProcCurve* CreateProcCurve(VekProcCurveDef* definition);
  VekProcSurface* CreateProcSurface(VekProcSurfaceDef* definition);
  VekGenericRuledSurface* CreateGenericRuledSurface(const VekMathSetOfPointsND& params,
                                                    const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
                                                    const VekMathSetOfPointsND& d2, int i1, int i2);
  VekDraftSurface* CreateDraftSurface(const VekDraftSurfaceCreationData& data);

  // --- Blends. u runs along the track (u = the given parameter), v across, contact 1 at its low end. `orientation`
  // returns +1 when the surface's normal at contact 1 has the sense of o1 x the support's normal, else -1. A radius or
  // chord of 0 or -1 is read from the sections. `iSpine`: column of the spine's parameter, -1 for none.
  VekGenericFillet* CreateGenericFillet(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                        const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP2, int iC,
                                        int iAngle, double characteristicValue, int iP1 = 0);
  VekFilletSurface* CreateFilletSurface(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                        const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP1,
                                        int iP2, int iC, int iAngle, short config, double radius, VekGeometry* s1,
                                        VekGeometry* s2, int o1, int o2, VekGeometry* contact1, VekGeometry* contact2,
                                        int& orientation, int deformed0 = 0, int deformed1 = 0);
  VekFilletSurface* CreateFilletSurface(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                        const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP1,
                                        int iP2, int iC, int iAngle, short config, VekCurve* spine, VekLaw* radius,
                                        VekLaw* mapping, VekGeometry* s1, VekGeometry* s2, int o1, int o2,
                                        VekGeometry* contact1, VekGeometry* contact2, int& orientation, int g1 = 0,
                                        int iSpine = -1);
  VekFilletSurface* CreateChordalFilletSurface(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                               const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP1,
                                               int iP2, int iC, int iAngle, short config, double chord, VekGeometry* s1,
                                               VekGeometry* s2, int o1, int o2, VekGeometry* contact1,
                                               VekGeometry* contact2, int& orientation);
  VekFilletSurface* CreateChordalFilletSurface(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                               const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP1,
                                               int iP2, int iC, int iAngle, short config, VekCurve* spine,
                                               VekLaw* chord, VekLaw* mapping, VekGeometry* s1, VekGeometry* s2, int o1,
                                               int o2, VekGeometry* contact1, VekGeometry* contact2, int& orientation,
                                               int iSpine = -1);
  // The arc runs from contact 1 through the middle point, and as far again.
  VekFilletSurface* CreateTriTangentFilletSurface(const VekMathSetOfPointsND& params,
                                                  const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
                                                  const VekMathSetOfPointsND& d2, int iP1, int iMiddle, int iC,
                                                  int iHalfAngle, short config, VekSurface* s1, VekSurface* s2,
                                                  VekSurface* s3, int o1, int o2, int o3, VekPCurve* c1, VekPCurve* c2,
                                                  VekPCurve* c3, int& orientation);
  VekFilletSurface* CreateSweepCircleSurface(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                             const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP1,
                                             int iP2, int iC, int iAngle, short config, double radius, VekCurve* spine,
                                             VekGeometry* s1, VekGeometry* s2, int o1, int o2, VekGeometry* guide1,
                                             VekGeometry* guide2, int& status, int iSpine = -1);
  VekFilletSurface* CreateSweepCircleSurface(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                             const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP1,
                                             int iP2, int iC, int iAngle, short config, VekCurve* spine,
                                             VekCurve* radiusSpine, VekLaw* radius, VekLaw* mapping, VekGeometry* s1,
                                             VekGeometry* s2, int o1, int o2, VekGeometry* guide1, VekGeometry* guide2,
                                             int& status, int iSpine = -1);
  // `kind`: the tool's type, which decides what the two values mean.
  VekChamferSurface* CreateChamferSurface(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                          const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP1,
                                          int iP2, short centrePlane, int kind, double value1, double value2,
                                          VekGeometry* s1, VekGeometry* s2, int o1, int o2, VekGeometry* contact1,
                                          VekGeometry* contact2);
  VekSweepSegmentSurface* CreateSweepSegmentSurface(const VekSweepSegmentSurfaceCreationData& data);

 private:
  friend class VekGeometryContainer;
  explicit VekGeoFactoryProtected(VekGeoFactory* factory) : factory_(factory) {}
  VekGeoFactory* const factory_;  // the face that objects are made through
};
