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

// Small services on geometry that many families share. Without the geometry that a service needs, it reports a null
// fault where something is wrong, and returns null or 0.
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
  // The curve or surface of this modeler behind the given one, which may be foreign; the given one when there is none
  // behind it. Null when the object was removed.
  static VekCurve* VekOzmNativeInterfaceImpl(const VekCurve* curve);
  static VekSurface* VekOzmNativeInterfaceImpl(const VekSurface* surface);

  // The places, counted from 0, at which `values` holds the value. Replaces `indices`.
  static void FindIndices(const VekMathSetOfLongs& values, VekMathSetOfLongs& indices, int value);
  // Whether one of the two lies on a fillet that names the other among its own curves.
  static VekBoolean IsFilletTrackAndContact(const VekPCurve* a, const VekPCurve* b);

  // Where two surfaces meet most smoothly along the curve that both p-curves trace in space. Returns 1 with the place
  // on each when there is exactly one; limits 1 is the range that is searched. Raises ImpossibleParameter when a point
  // of the first curve is not on the second.
  static VekBoolean FindMinimalAngle(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekPCurve* pcurve1, const VekCrvLimits& limits1, const VekPCurve* pcurve2,
                                     const VekCrvLimits& limits2, VekCrvParam& param1, VekCrvParam& param2);

  // All places where a p-curve passes through a surface parameter. Returns 0 when there is none, or when the parameter
  // belongs to another surface.
  static VekBoolean PCurveContainsSurParam(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekPCurve* pcurve, const VekSurParam& param,
                                           VekSetOfCrvParams& curveParams, const VekTolerance& tolerance);
  // Where a p-curve crosses the line u = value (VekIsoU) or v = value (VekIsoV) of its surface: the running parameters
  // on that line, increasing, and if wanted those on the p-curve, increasing too (so the two need not correspond).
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

  // Whether the surface can be unrolled onto a plane without stretching.
  static VekBoolean IsDevelopableSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekSurface* surface);

  // Prints the start points of a blend and draws, in the factory, what their coordinates stand for on the supports and
  // on the curves of the tool. `dimension` is that of the start points.
  static void DumpInit(VekOzmOutput& out, const VekConnectTool* tool, VekGeoFactory* factory,
                       VekMathSetOfPointsND* inits, VekConnectSupport* support1, VekConnectSupport* support2,
                       VekConnectSupport* support3, VekConnectSupport* support4, int dimension);

 private:
  static VekBoolean IsFilletTrackAndContact_Order(const VekPCurve* onFillet, const VekPCurve* named);
};
