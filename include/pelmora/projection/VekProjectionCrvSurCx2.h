#pragma once

#include "pelmora/projection/VekProjectionCrvSurGen.h"

class VekMathIntervalND;

// The projection as callers without a configuration know it: the same results, read in another way.
//
// They come in the reverse order of a search that starts in the middle of the curve and goes on with what is left,
// first before it and then behind it. Both cursors share one current result, the one reached last. A start given by the
// caller restricts the results to the branch through it, unless there is a tolerance. Whatever the option, a conic that
// stands upright on a plane gives straight results between the places where its projection turns back.
class PELMORA_EXPORT VekProjectionCrvSurCx2 : public VekProjectionCrvSurGen {
 public:
  VekProjectionCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                         const VekSurLimits& onSurface, VekCurve* curve, const VekCrvLimits& onCurve,
                         const VekMathDirection* direction);

  void BeginningPoint() override { nextPoint_ = 0; }
  bool NextPoint() override;
  void BeginningCurve() override { nextCurve_ = 0; }
  bool NextCurve() override;
  VekPointOnSurface* GetPointOnSurface() override;  // of a curve: where it starts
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

  // Feet closer than this count as one place. Exact images on planes are no longer used, and after the branch through a
  // given start the parts of the curve before and behind it are searched, too.
  void SetTolerance(double tolerance);
  // The border of the surface across which the projection leaves it for good: its two ends, and the side as
  // FindIsoParameter returns it. Both sides are 0 when it does not leave it.
  void GetExitBorder(VekSurParam& start, VekSurParam& end, int& sideU, int& sideV);
  // The border of a domain on which a place (u, v, w) lies within the resolution: kind 1 where u is constant, 2 where v
  // is, 0 inside. A side is 1 at the low end, 2 at the high one. Of two at a corner it is the one along which the curve
  // runs.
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
