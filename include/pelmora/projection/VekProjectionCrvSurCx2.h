#pragma once

#include "pelmora/projection/VekProjectionCrvSurGen.h"

class VekMathIntervalND;

// The projection for callers without a configuration: the same results in another order.
//
// A search starts in the middle of the curve, then continues with the part before that result and the part behind it;
// results are reported in the reverse order. Both cursors share one current result: the one reached last. With a start
// point, only the branch through it is reported, unless SetTolerance was called. A conic that stands upright on a plane
// always gives straight results, cut where its projection turns back.
class PELMORA_EXPORT VekProjectionCrvSurCx2 : public VekProjectionCrvSurGen {
 public:
  VekProjectionCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                         const VekSurLimits& onSurface, VekCurve* curve, const VekCrvLimits& onCurve,
                         const VekMathDirection* direction);

  void BeginningPoint() override { nextPoint_ = 0; }
  bool NextPoint() override;
  void BeginningCurve() override { nextCurve_ = 0; }
  bool NextCurve() override;
  VekPointOnSurface* GetPointOnSurface() override;  // for a curve, the point where it starts
  VekCartesianPoint* GetCartesianPoint() override;
  VekPCurve* GetPCurve() override;  // null for a point
  void GetLimitsOnSurface(VekSurParam& start, VekSurParam& end) override;
  void GetMappingParam(const VekCrvParam& onCurve, VekCrvParam& onProjection) override;
  VekMapX* GetMapX() override;
  void GetStartingPointsIndex(int& begin, int& end) override;
  void GetPointsIndex(int& begin, int& end) override { GetStartingPointsIndex(begin, end); }

  void SetLayDownDistance(double) override {}
  void SetPointIndexing(bool) override {}
  void SetSurface(VekSurface* surface) override;
  void SetCurve(VekCurve* curve) override;
  void SetStartPoint(const VekSurParam& onSurface, const VekCrvParam& onCurve) override;  // forgets the results
  void RemoveStartPoint() override { start_.reset(); }

  // Projected points closer than this count as one. Setting it also stops the use of exact images on planes, and with a
  // start point the parts of the curve before and behind its branch are searched, too.
  void SetTolerance(double tolerance);
  // Gives the border of the surface across which the projection leaves it for good: both ends of the border, and the
  // side as in FindIsoParameter. Both sides are 0 when it does not leave the surface.
  void GetExitBorder(VekSurParam& start, VekSurParam& end, int& sideU, int& sideV);
  // Finds the border of a domain on which a place (u, v, w) lies, within the resolution. `isoKind`: 1 on a border of
  // constant u, 2 of constant v, 0 inside. `sideU`, `sideV`: 1 at the low end, 2 at the high end. In a corner, the
  // border along which the curve runs is taken.
  void FindIsoParameter(const double point[3], VekCurve* curve, VekSurface* surface, const VekMathIntervalND& domain,
                        int& isoKind, int& sideU, int& sideV) const;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);  // what follows the geometry

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;
  void OrderResults() override;
  [[noreturn]] void RaiseNoResult(const char* first, const char* getter) const override;

 private:
  bool IsUprightConic() const;
  void RequireImage(const char* getter) const;  // raises NULLPointer when the current curve has none
  double GetTolerance() const;

  int nextPoint_ = 0, nextCurve_ = 0;  // what the cursors give next
};
