#pragma once

#include <initializer_list>
#include <optional>

#include "VekExtrapolSurfaceTypes.h"
#include "VekMathVector2D.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekBlendSurface;
class VekDraftSurface;
class VekEdgeCurveTransientExtrapolManager;
class VekGenericFillet;
class VekNurbsSurface;
class VekOffsetSurface;
class VekSpecSurface;
class VekSubdivSurface;
class VekSurface;
class VekTolerance;

// Lengthens a surface beyond a side or a corner of its limits.
//
// The surface grows in place: its maximal limits become larger, the existing part keeps its points and parameters, and
// the new part joins it continuously up to the second derivative, or goes straight on where a NURBS surface stands
// still at its border, as drawn walls do. The extension is counted from the parameter `from`, along u and v: two
// lengths in space by default, see VekExtrapolVectForm. Their signs count only in a direction that the side leaves
// open. Beyond a bent end the surface may go a third farther, an offset even more, and NURBS surfaces grow by at least
// a tenth of their length: SetLimits cuts off what is too much. Where it grows in both directions, its lines along u go
// on first, then those along v, the new part included: so the shape beyond a bent corner depends on which parameter is
// u.
//
// Where the maximal limits reach far enough already, nothing changes, not even the current limits: SetLimits alone
// makes such a surface longer. So it is with planes, cylinders, cones, spheres and tori, and with extruded or turned
// surfaces along their lines and arcs. Nor do surfaces grow along parabolas, hyperbolas and helices: make a dish from a
// parabola that is long enough, and show less of it. Created by CreateExtrapolation
// (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekExtrapolSurface : public VekGeoOperator, public VekExtrapolSurfaceTypes {
 public:
  VekExtrapolSurface(VekGeoFactory* factory, VekSurface* surface, const VekSurParam* from, VekSurfaceSide side,
                     const VekMathVector2D& extension, short allowCreation, VekSoftwareConfiguration* configuration,
                     VekExtrapolVectForm form);
  ~VekExtrapolSurface() override;

  // Returns the given surface; null before a run. `param`, unless null, receives the start parameter, which the
  // operator owns.
  VekSurface* GetResult(VekSurParam** param = nullptr);
  short NeedsExtrapolationOnSide(VekSurfaceSide side) const;  // whether the surface must grow there; LowU to HighV
  // For surfaces that depend on edge curves. The manager is borrowed.
  void AllowLargeGapInBisector(VekEdgeCurveTransientExtrapolManager* manager) { manager_ = manager; }

  // A NURBS surface whose lines would cross on the way turns some of them aside. The one through this place goes on as
  // it did, where that is possible: neighbours may share it.
  void KeepLineThrough(const VekSurParam& place) { kept_ = place; }

  // For hosts that know the kind of the surface: each does the work of a run for this kind, and nothing for any other.
  void RunOnPlane();  // and cylinders: does nothing, as both are unbounded
  void RunOnNurbsSurface();
  void RunOnSweepSurface();
  void RunOnConnect();  // blends
  void RunOnGenericFillet();
  void RunOnDraft();
  void RunOnTabCylinder();
  void RunOnRevolSurface();
  void RunOnOffsetSurface();
  void RunOnOffsetWithRepGenericFillet();
  void RunOnDirectionalSurface();
  void RunOnSpecSurface();
  void RunOnSubdivSurface();
  void RunOnForeignSurface();
  void GenerateLongerSurface();  // lengthens a blend by rolling its ball farther
  // A closed surface goes on at its other end: moves the start parameter there. Raises VekGeoOpeInternError when the
  // surface need not grow on any side.
  void GetOtherSurfaceEnd();

  // Look up and store a longer surface that an operator has made before. It is attached to the surface itself, one for
  // each side; storing a second one raises VekGeoOpeInternError.
  VekSurface* CheckForExistingResult(VekSurface* surface, VekSurfaceSide side);
  void StoreAsExistingResult(VekSurface* surface, VekSurface* result, VekSurfaceSide side);

  // Returns the difference of parameters that corresponds to a length in space at a place. Returns the length itself
  // where the derivative of the surface vanishes, and under the oldest rules.
  static double GetExtrapolParamLength(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                       const VekSurface* surface, const VekSurParam& param, uchar inU, double length);

  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 1 when the surface has grown

 private:
  // How far a surface shall reach beyond its maximal limits, in parameters; never negative.
  struct Growth {
    double u[2] = {0, 0}, v[2] = {0, 0};  // low, high
    bool IsNone() const { return !(u[0] > 0 || u[1] > 0 || v[0] > 0 || v[1] > 0); }
    void StopAtPoints(const VekSurface& surface);
  };
  Growth FindGrowth(const VekSurLimits& limits) const;
  void GrowAtLeastATenth(Growth& growth) const;
  void Grow(VekSurface* surface, const Growth& growth);
  void RunOn(std::initializer_list<unsigned> types);
  void GrowNurbs(VekNurbsSurface& surface, const Growth& growth);
  void GrowSubdivision(VekSubdivSurface& surface, Growth growth);
  void GrowWrapped(VekSurface& surface, const Growth& growth, const VekSurLimits& former);
  void GrowOffset(VekOffsetSurface& surface, const Growth& growth);
  void GrowBisector(VekSpecSurface& surface, const Growth& growth);
  void GrowBlend(VekBlendSurface& surface, Growth growth);
  void GrowAlongSpine(VekSurface& surface, const Growth& growth);
  void GrowDraft(VekDraftSurface& surface, const Growth& growth);
  void GrowAlongProfile(VekDraftSurface& surface, const Growth& growth);
  void GrowGenericFillet(VekGenericFillet& surface, const Growth& growth);
  void GrowOffsetFillet(VekOffsetSurface& surface, Growth growth);
  template <class Surface>
  void GrowFromProfile(Surface& surface, const Growth& growth);

  VekConfigurationRef configuration_;
  VekSurface* surface_;
  VekSurParam from_;
  VekSurfaceSide side_;
  VekMathVector2D extension_;
  short allowCreation_;
  VekExtrapolVectForm form_;
  VekEdgeCurveTransientExtrapolManager* manager_ = nullptr;
  std::optional<VekSurParam> kept_;
  VekSurface* result_ = nullptr;
  VekSurParam resultParam_;
};

// Returns the attribute key under which a surface stores its longer one for a side; 0 for corners.
PELMORA_EXPORT int VekGetExtrapolAttributeKey(VekExtrapolSurface::VekSurfaceSide side);
