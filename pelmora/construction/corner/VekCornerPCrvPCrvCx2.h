/*
 * Declares the operator that rounds the corner between two parameter curves with a circle of fixed
 * radius. It is given sides or an indicated place, optionally limits, and is then run; afterwards
 * the corners are stepped through, and points and circles are taken from the current one. Curves,
 * radius and given sides stay the same for its whole life, while limits may change between runs.
 */
#pragma once

#include <optional>
#include <vector>

#include "VekCorners.h"
#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "VekNamedOperator.h"
#include "VekSmoothCurves.h"
#include "pelmora/construction/VekCornerPCrvPCrv.h"

class VekPointOnSurface;
struct VekCircleContact;

class VekCornerPCrvPCrvCx2 final : public VekNamedOperator<VekCornerPCrvPCrv, "VekCornerPCrvPCrvCx2"> {
 public:
  // On the sides where the indicated place lies.
  VekCornerPCrvPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* first,
                       const VekPCurve* second, const VekPointOnSurface* indication, double radius);
  // Only the signs count, positive for left and negative for right; both must differ from 0.
  VekCornerPCrvPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* first,
                       int firstSide, const VekPCurve* second, int secondSide, double radius);
  ~VekCornerPCrvPCrvCx2() override;

  int GetNumberOfCorners() const override { return corners_.GetCount(); }
  void BeginningCorner() override { corners_.Begin(); }
  bool NextCorner() override { return corners_.Next(); }
  VekPointOnCurve* GetPointOnPCurve(const VekPCurve* curve) override;
  VekPCurve* GetCircle() override;
  // Builds the circle anew at each call, from the current corner.
  VekCurve* GetCircleCurve() override { return VekConvertCornerCircle(GetFactory(), GetCircle()); }
  void SetLimits(const VekPCurve* curve, const VekCrvLimits& limits) override;
  void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) override;
  // Tells of whole families of circles, which are not among the corners.
  bool HasConfusion() const override { return hasConfusion_; }
  // Takes effect in GetCircle, so it needs no new run.
  void SetKeepTooShortCircle() override { keepsTooShort_ = true; }

  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream&, VekOzmOutput&, int) override {}
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0; 1 when sides are missing or the search was too long: corners may then be missing

 private:
  VekCrvLimits GetLimits(int i) const;
  bool IsOffsetDegenerated(int i) const;
  void AddBesideEnds(std::vector<VekCircleContact> contacts);

  // Held for the life of the operator, as the search needs locked curves.
  VekLocked<const VekPCurve> curves_[2];
  // Emptied at the start of each run and before the curves are released.
  VekSmoothCurves smooth_;   // of them
  const int givenSides_[2];  // 0: by the indication
  std::optional<VekMathPoint2D> indication_;
  const double radius_;
  // Without a value, the limits of the curve itself hold.
  std::optional<VekCrvLimits> limits_[2];
  // 1 or -1 once found; GetCircle needs them to place the centre.
  int sides_[2] = {0, 0};  // of the last run
  bool hasConfusion_ = false, keepsTooShort_ = false;
  VekCorners corners_;
};
