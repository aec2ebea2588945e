/*
 * Declares the operator that shortens an extended NURBS curve or surface, with one constructor for
 * each. Both fill wanted_, from which the run derives one Cut for a curve and two for a surface,
 * and the result is then read with GetResult.
 */
#pragma once

#include "VekCrvLimits.h"
#include "VekKnotVector.h"
#include "VekSurLimits.h"
#include "VekTimedOperator.h"
#include "pelmora/extension/VekDesextrapolator.h"

class VekCurve;
class VekGeometryPack;
class VekSurface;

class VekDesextrapolatorCx7 : public VekTimedOperator<VekDesextrapolator, "VekDesextrapolator"> {
 public:
  // Without limits the whole extension goes.
  VekDesextrapolatorCx7(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                        const VekCrvLimits* limits, bool duplicates);
  VekDesextrapolatorCx7(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                        const VekSurLimits* limits, bool duplicates);

  // Null until a run succeeds. In replace mode it is the redefined input and not a new geometry.
  VekGeometry* GetResult() override { return result_; }
  // Has an effect on the result only when called before the run.
  void AdjustLimits() override;

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Range {
    double low, high;
  };
  // The range holds knot values and always includes the whole initial part.
  struct Cut {
    Range range;
    int keptLow, keptHigh;  // arcs of the extension that stay
    bool IsWhole() const { return keptLow == 0 && keptHigh == 0; }
  };
  [[noreturn]] void CreateError() const;
  const VekKnotVector& GetKnots(int direction) const;
  Cut FindCut(int direction) const;
  void FillPack(VekGeometryPack& pack) const;
  void CutCurve();
  void CutSurface();

  // Exactly one of curve_ and surface_ is set, and the methods choose their branch by curve_.
  VekCurve* curve_ = nullptr;
  VekSurface* surface_ = nullptr;
  Range wanted_[2];  // along u and v; the first one for a curve
  bool duplicates_;
  VekGeometry* result_ = nullptr;
};
