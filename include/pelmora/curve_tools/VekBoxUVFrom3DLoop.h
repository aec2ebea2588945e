#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathBox2D.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekFrFNurbsBipar;
class VekSurface;

// Finds the smallest rectangle of whole patches of a NURBS surface that contains a loop of curves on it, as a box in
// its parameter plane. For p-curves of the surface the result is exact. For other curves, every patch is included whose
// box meets that of a curve. Created by VekCreateBoxUVFrom3DLoop (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekBoxUVFrom3DLoop : public VekGeoOperator {
 public:
  // Creates its own surface from these data.
  VekBoxUVFrom3DLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekFrFNurbsBipar* bipar);
  VekBoxUVFrom3DLoop(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface);
  ~VekBoxUVFrom3DLoop() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void AddCurve(VekCurve* curve, const VekCrvLimits& limits);      // the curve is borrowed
  void SetTolerance(double tolerance) { tolerance_ = tolerance; }  // boxes so far apart still meet; 0 by default
  void GetPatchesNumber(int, int, int, int) {}                     // no effect
  int Run() override;                                              // 0
  uchar GetRunned() const { return hasRun_; }
  uchar GetDiagnostic() const { return isFound_; }       // 1 when the loop meets the surface
  uchar GetTypeOfCurves() const { return arePCurves_; }  // 1 when all are p-curves of the surface
  void GetBoxUV(VekMathBox2D& box) const;                // empty before a run and when nothing was found

 private:
  struct Patches;
  struct Piece {
    VekCurve* curve;
    VekCrvLimits limits;
  };
  Patches FindByPCurves() const;
  Patches FindByBoxes() const;
  VekConfigurationRef configuration_;
  std::vector<Piece> loop_;
  VekSurface* surface_ = nullptr;
  bool isOwner_ = false;
  double tolerance_ = 0;
  VekMathBox2D box_;
  uchar hasRun_ = 0, isFound_ = 0, arePCurves_ = 0;
};
