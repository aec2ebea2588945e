#pragma once

#include "VekMathVector2D.h"
#include "VekOzmVirtual.h"
#include "VekSurParam.h"
#include "pelmora/extension/VekExtrapolSurface.h"

class VekNurbsSurface;

// Lengthens a NURBS surface in place by differences of parameters. It grows on all four sides, by the larger difference
// and by no less than 10. A surface that has grown there before grows only where the differences point. Created by
// CreateExtrapolation and VekCreateExtrapolSurfaces (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekExtrapolNurbsSurface : public VekOzmVirtual {
 public:
  // `lengths`: signed differences of u and v, counted from `from`.
  VekExtrapolNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekNurbsSurface* surface,
                          const VekMathVector2D& lengths, const VekSurParam& from);
  VekExtrapolNurbsSurface(VekGeoFactory* factory, VekNurbsSurface* surface, const VekMathVector2D& lengths,
                          const VekSurParam& from)
      : VekExtrapolNurbsSurface(factory, nullptr, surface, lengths, from) {}
  void Run();

 protected:
  VekExtrapolNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekNurbsSurface* surface,
                          VekExtrapolSurface::VekSurfaceSide side, const VekMathVector2D& lengths,
                          const VekSurParam& from);

  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  VekNurbsSurface* surface_;
  VekMathVector2D lengths_;
  bool growsAllRound_ = false;
  double leastAllRound_ = 0;

 private:
  void RunAllRound();

  VekSurParam from_;
  VekExtrapolSurface::VekSurfaceSide side_;
};

// The same on a given side; the signs of the lengths are ignored.
class PELMORA_EXPORT VekNewExtrapolNurbsSurface : public VekExtrapolNurbsSurface {
 public:
  VekNewExtrapolNurbsSurface(VekGeoFactory* factory, VekNurbsSurface* surface, VekExtrapolSurface::VekSurfaceSide side,
                             const VekMathVector2D& lengths, const VekSurParam& from,
                             VekSoftwareConfiguration* configuration)
      : VekExtrapolNurbsSurface(factory, configuration, surface, side, lengths, from) {}
  // 3, the default: only on the given side. 0 to 2: on all four, by the larger of both lengths, unless it has grown
  // there before.
  void SetLevelOfExtrapolation(int level) { growsAllRound_ = level < 3; }
  void SetSpecialSubdiv(unsigned char) {}  // no effect, like the next one
  void SetContinuity(int) {}

  // Finds how far the surface can be lengthened on every side, as a difference of parameters, before its lines cross.
  // Without it, GetMaxLongOfExtrap returns 0, as for a smooth seam or a border that is a point.
  void QuickRun();
  void GetMaxLongOfExtrap(double& length) const { length = longest_; }

 private:
  double longest_ = 0;
};
