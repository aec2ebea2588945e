#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"
#include "VekIsoParameter.h"
#include "VekLists.h"
#include "VekRawColl.h"

class VekConnectInit;
class VekConnectSupport;
class VekConnectTool;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekMathFunctionGeneral;
class VekMathFunctionXY;
class VekMathSetOfLongs;
class VekMathSetOfPointsND;
class VekOzmOperator;
class VekOzmOutput;
class VekPCurve;
class VekSetOfCrvParams;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;
class VekTolerance;

// Small functions on geometry that many families share. Without the geometry that they need, they return null or 0, and
// most report a null fault (VekOzmnull).
class PELMORA_EXPORT VekGeoUtility {
 public:
  // Keeps the functions that a geometry returns valid, on behalf of the owner. Every Lock needs its UnLock.
  static void Lock(const VekCurve* curve, const VekOzmOperator* owner);
  static void Lock(const VekCurve* curve, const VekMathFunctionGeneral* owner);
  static void Lock(const VekSurface* surface, const VekOzmOperator* owner);
  static void Lock(const VekSurface* surface, const VekMathFunctionGeneral* owner);
  static void Lock(const VekSurface* surface, const VekConnectInit* owner);
  static void UnLock(const VekCurve* curve, const VekOzmOperator* owner);
  static void UnLock(const VekCurve* curve, const VekMathFunctionGeneral* owner);
  static void UnLock(const VekSurface* surface, const VekOzmOperator* owner);
  static void UnLock(const VekSurface* surface, const VekMathFunctionGeneral* owner);
  static void UnLock(const VekSurface* surface, const VekConnectInit* owner);

  static VekGeoFactory* GetFactory(const VekGeometry* geometry);  // null for a null geometry
  // Return the curve or surface of this modeler that a foreign one represents; otherwise the given one. Null when the
  // object was removed.
  static VekCurve* VekOzmNativeInterfaceImpl(const VekCurve* curve);
  static VekSurface* VekOzmNativeInterfaceImpl(const VekSurface* surface);

  // The places, counted from 0, at which `values` holds the value. Replaces `indices`.
  static void FindIndices(const VekMathSetOfLongs& values, VekMathSetOfLongs& indices, int value);
  // Returns whether one of the two lies on a fillet, and the other is one of the curves that define this fillet.
  static VekBoolean IsFilletTrackAndContact(const VekPCurve* a, const VekPCurve* b);

  // Finds the place where two surfaces meet most smoothly along a common curve, given as a p-curve on each. Returns 1
  // if there is exactly one such place. Searches `limits1`. Raises ImpossibleParameter when a point of the first curve
  // is not on the second.
  static VekBoolean FindMinimalAngle(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekPCurve* pcurve1, const VekCrvLimits& limits1, const VekPCurve* pcurve2,
                                     const VekCrvLimits& limits2, VekCrvParam& param1, VekCrvParam& param2);

  // Finds all places where a p-curve passes through a place of its surface. Returns 0 when there is none, or for a
  // place on another surface.
  static VekBoolean PCurveContainsSurParam(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekPCurve* pcurve, const VekSurParam& param,
                                           VekSetOfCrvParams& curveParams, const VekTolerance& tolerance);
  // Finds where a p-curve crosses the line u = value (VekIsoU) or v = value (VekIsoV) of its surface: the parameters on
  // that line and, if wanted, those on the p-curve. Both are sorted, so they need not correspond.
  static VekBoolean IntersectIsoCurveWithPCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                VekPCurve* pcurve, const VekCrvLimits& limits, double value,
                                                VekIsoParameter kind, VekRawColldouble& crossings,
                                                VekMathSetOfPointsND* curveParams);
  static VekBoolean IntersectIsoCurveWithPCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                VekPCurve* pcurve, double value, VekIsoParameter kind,
                                                VekRawColldouble& crossings);

  // The curves f = 0 that reach the border of a domain, appended to the list: as p-splines on the surface, with f of
  // global or of local (u, v) of the limits' low patch, or as splines of the image (x, y, z) of the domain's points.
  static void CreateCriticalPSplines(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     VekSurface* surface, const VekMathFunctionXY* f, const VekSurLimits& limits,
                                     VekListPtrVekGeometry& curves);
  static void CreateCriticalPSplinesLocal(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          VekSurface* surface, const VekMathFunctionXY* f, const VekSurLimits& limits,
                                          VekListPtrVekGeometry& curves);
  static void CreateCriticalSplines(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                    const VekMathFunctionXY* f, const double domain[4],
                                    const VekMathFunctionXY* const xyz[3], VekListPtrVekGeometry& curves);

  // Returns whether the surface can be unrolled onto a plane without stretching.
  static VekBoolean IsDevelopableSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekSurface* surface);

  // Prints the start points of a blend, and draws in the factory their places on the supports and on the curves of the
  // tool. `dimension`: the number of coordinates of a start point.
  static void DumpInit(VekOzmOutput& out, const VekConnectTool* tool, VekGeoFactory* factory,
                       VekMathSetOfPointsND* inits, VekConnectSupport* support1, VekConnectSupport* support2,
                       VekConnectSupport* support3, VekConnectSupport* support4, int dimension);

 private:
  static VekBoolean IsFilletTrackAndContact_Order(const VekPCurve* onFillet, const VekPCurve* named);
};
