/*
 * Declares the operator that rounds off the way from a point to a curve with arcs of a given
 * radius in the parameter plane of a surface. The constructor copies the places it is given, the
 * run fills the list of corners, and callers then step through that list and ask for the geometry
 * of the current corner. Returned points and circles are made anew on each call and are not kept
 * by the operator.
 */
#pragma once

#include <optional>

#include "VekCorners.h"
#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "VekSmoothCurves.h"
#include "VekTimedOperator.h"
#include "pelmora/construction/VekCornerPtPCrv.h"

class VekPointOnSurface;

class VekCornerPtPCrvCx2 final : public VekTimedOperator<VekCornerPtPCrv, "VekCornerPtPCrvCx2"> {
 public:
  // A side of 0 is that of the indicated place, which may be null otherwise.
  VekCornerPtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPointOnSurface* point,
                     const VekPCurve* curve, const VekPointOnSurface* indication, int side, double radius);
  ~VekCornerPtPCrvCx2() override;

  int GetNumberOfCorners() const override { return corners_.GetCount(); }
  // Afterwards no corner is current, so NextCorner must be called before a getter.
  void BeginningCorner() override { corners_.Begin(); }
  bool NextCorner() override { return corners_.Next(); }
  VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) override;
  VekPCurve* GetCircle() override;
  // The arc from GetCircle is used up by the conversion: it is either removed or returned itself.
  VekCurve* GetCircleCurve() override { return VekConvertCornerCircle(GetFactory(), GetCircle()); }
  void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) override;
  bool HasConfusion() const override { return hasConfusion_; }
  bool IsCircleTooShort() const override;
  // This has an effect only from the unified level on, as GetCircle gives a full turn below it.
  void SetKeepTooShortCircle() override { keepsTooShort_ = true; }

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0; 1 when the side is missing or the search was too long: corners may then be missing

 private:
  // The tag is kept for the dumps; the search needs only the coordinates.
  struct Place {
    Place(const VekPointOnSurface* point);
    VekMathPoint2D uv;
    int tag;
  };
  class PassingGeometry;
  VekCrvLimits GetLimits() const;
  VekCornerArc GetArc(const VekCornerResult& corner);

  VekLocked<const VekPCurve> curve_;
  VekSmoothCurves smooth_;  // of it
  const Place point_;
  std::optional<Place> indication_;
  const int givenSide_;
  const double radius_;
  // Without a value the whole range of the curve is searched.
  std::optional<VekCrvLimits> limits_;
  // GetArc places the centre by this side, so it has to match the corners in the list.
  int side_ = 0;  // of the last run
  bool hasConfusion_ = false, keepsTooShort_ = false;
  VekCorners corners_;
};
