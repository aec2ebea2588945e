#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekSurLimits;
class VekSurface;

// Creates the offset of a surface: the surface at a signed distance along its normal. By default the result is exact;
// with SetApproximation, it is carried by NURBS surfaces within a tolerance. Arrays belong to the operator. Results
// that the caller has not read are removed together with the operator.
//
// The offset of a NURBS surface that was imported as a plane, cylinder, cone, sphere or torus is such a surface again,
// at the same distance everywhere. As an approximation, it stays as it is when the given one is redefined.
//
// Pass the limits of a part: without them, the whole definition is offset. That of a dome, made by turning an arc, is a
// whole ball or ellipsoid, which the turned ellipse covers twice, with normals that point outwards and inwards.
//
// The operator runs once: a second run returns 0 and changes nothing, whatever was set in between. Created by
// VekCreateOffsetOperator (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekOffsetOperator : public VekGeoOperator {
 public:
  explicit VekOffsetOperator(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // `canCut`: whether the result may consist of several surfaces; the run then raises VekGeoOpIntError when it finds no
  // approximation, instead of keeping the exact offset. `zone`: where it may be cut; null: everywhere. Beside the zone,
  // the result ends at the first place where it would be cut.
  virtual void SetCutting(int canCut, const VekSurLimits* zone = nullptr) = 0;
  virtual void SetApproximation(double tolerance, int continuityAtCuts, int continuityInPatches = -1) = 0;
  virtual int GetDiagnostic() = 0;  // -1 not run, 0 failed, 1 done, 2 exact, as no approximation was found
  virtual int GetNumberOfResults() = 0;
  virtual void GetNumberOfCuts(int& u, int& v) = 0;  // -1 before there is a result
  virtual void GetCuts(double*& u, double*& v) = 0;  // null when there are none
  // Give the offset, and the surface that carries it, when there is a single result; null when there are several.
  virtual void GetResult(VekSurface*& surface) = 0;
  virtual void GetPatch(VekSurface*& surface) = 0;
  // Give (cuts along u + 1) rows of (cuts along v + 1) surfaces each.
  virtual void GetResults(VekSurface***& surfaces) = 0;
  virtual void GetPatches(VekSurface***& surfaces) = 0;
};
