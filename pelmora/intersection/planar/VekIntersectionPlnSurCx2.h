#pragma once

#include <vector>

#include "pelmora/intersection/VekIntersectionSurSurWithInits.h"

class VekCanonicalProjectionCrvSur;

// The intersection of a plane with any other surface.
//
// Sections of cylinders and cones, and parallels of other surfaces of revolution, have closed forms: these are conics,
// handed out as such, and rulings. Everything else is searched and marched by the base, from starting points too, which
// are moved onto the intersection here.
class VekIntersectionPlnSurCx2 : public VekIntersectionSurSurWithInits {
 public:
  // `invert` other than 0: the caller's first surface is the plane; else it is the second one.
  VekIntersectionPlnSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* plane,
                           VekSurface* surface, short invert);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  int GetNumberOfCurveSolutions() override;  // as GetNumberOfCurves, which it asks for on the trace
  int GetTangentDiagnostic(int* gap) override;
  int GetCurveType() override { return -1; }
  int GetUnstableWarning() override { return 0; }
  using VekIntersectionSurSurWithInits::GetEdgeCurve;
  using VekIntersectionSurSurWithInits::GetPCurve;
  VekPCurve* GetPCurve(int side) override;
  VekPCurve* GetPCurve(VekSurface* surface) override;
  VekEdgeCurve* GetEdgeCurve() override;
  VekCurve* GetCurve() override;  // a conic where it is one

  void SetSurface(VekSurface* plane) override;  // limits that were held stay
  void HoldDomain(VekSurLimits* first, VekSurLimits* second) override;
  void SetLimits(VekSurLimits* first, VekSurLimits* second) override { HoldDomain(first, second); }
  void ReachBoundaryOf(int side) override;  // InvalidArgument but for 0 and 1
  using VekIntersectionSurSurWithInits::ReachBoundaryOf;
  // Widens limits by a little, so that what ends on them is found beyond them as well.
  void SetExtrapol(uchar on) override { extrapolates_ = on; }
  // The place on the plane follows from the one on the surface. Deformation signs mark places where curves end but from
  // which none starts.
  void SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                         const VekIntersectionSign* signs, const double* tangents, uchar searchLoops) override;
  // Conics in the plane are handed out as such, where the curve of the march would only follow them.
  void SetCanonicalPCurveOnPlane() override { isCanonicalOnPlane_ = true; }
  void SetUnstableWarning() override { asksForWarning_ = true; }

  // Whether the implicit equation of the first surface can vanish on the second one inside a box (an empty one:
  // everywhere) and within the limits (null: its own): 1 or 0, -1 when it has no such equation.
  static int MayIntersectInBox(const VekSurface* implicit, const VekSurface* other, const VekSurLimits* limits,
                               const VekMathBox& box, double resolution);

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void Run2() override;
  void Reset() override;
  int CleanSolutions() override;

 private:
  VekSurface* GetPlane() const;
  VekSurface* GetSurface() const;  // the other one
  VekSurParam LocateOnPlane(const VekMathPoint& point) const;
  std::unique_ptr<VekCanonicalProjectionCrvSur> RecogniseConic();
  VekPCurve* GetCanonicalPCurve();  // of the current curve on the plane; null when it needs none
  VekEdgeCurve* MakeEdgeCurve();
  bool IsBoxEmpty() const;  // nothing lies in the box that is to be searched
  void WidenLimits();
  void FindLoopSolutions();
  // False where the pair has no closed form; then nothing was stored.
  bool FastPlnSur();

  const int planeSide_;  // 0 or 1, in the caller's order
  bool extrapolates_ = false, isCanonicalOnPlane_ = false, asksForWarning_ = false, holdsPlane_ = false;
  std::vector<VekIntersectionSign> givenSigns_;
  std::vector<VekPCurve*> canonical_;  // by curve; null until needed, and where the plane's p-curve stays
};
