#pragma once

#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathTransformation2D.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekOffsetSurface;
class VekPCurve;
class VekSurface;

// Creates the edge curve on the offsets of surfaces that corresponds to an edge curve on one or two surfaces.
//
// Members on these surfaces keep their parametrisation on the offsets; members on other surfaces and in space are left
// out. The new edge curve relates its members as the given one does. Where the surfaces meet smoothly, it has the same
// gap; at a sharp edge the offsets separate, and its gap says how far. It stays in the factory. Created by
// VekCreateEdgeCurveOffset (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekEdgeCurveOffset : public VekGeoOperator {
 public:
  enum VekEdgeCurveOffsetDiag { Unknown = -1, Valid = 0, EqualExtremReportParams = 1 };

  // The surfaces are those that the offsets were made of. The second offset may be null.
  VekEdgeCurveOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
                     const VekOffsetSurface* offset1, const VekOffsetSurface* offset2);
  VekEdgeCurveOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edgeCurve,
                     const VekSurface* surface1, const VekSurface* surface2, const VekSurface* offset1,
                     const VekSurface* offset2);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Call it before the run to select a part; a single place selects the stretch around it. `limits` is cut to the edge
  // curve; limits outside it raise VekGeometricObjectsInternalError. The oldest levels ignore this call.
  void SetUsefulLimits(VekCrvLimits& limits);

  VekEdgeCurve* GetEdgeCurveOffset() const { return result_; }  // null without result
  VekEdgeCurve* CreateEdgeCurve();                              // runs the operator first if necessary
  void Report(const VekCrvParam& onGiven, VekCrvParam& onResult) const;
  void ReportPCurve(VekPCurve* given, VekPCurve*& moved) const;  // null for a member that was left out
  short GetRelativeOrientation() const;  // 1: the result runs along the given edge curve, -1: against it; 0: none
  VekEdgeCurveOffsetDiag CheckECOffset() const;  // whether the result keeps its length on every member

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // always 0

 private:
  enum Method { kNone = 0, kSimpleCurve = 2, kClone = 3 };
  struct Moved {
    VekPCurve* given;
    VekPCurve* moved;
  };
  struct Record;
  using Map = std::optional<VekMathTransformation2D>;
  Map FindMap(int side) const;
  VekPCurve* Move(const VekPCurve& curve, int side, const Map& map) const;
  const Moved* FindTwin(const VekPCurve& curve) const;
  void Build();
  VekCrvLimits ReportUsefulLimits() const;
  Record MakeRecord() const;
  static void Tell(VekOzmOutput& out, const Record& record, const VekEdgeCurve* curve);

  const VekConfigurationRef configuration_;
  VekEdgeCurve* const edgeCurve_;
  VekSurface* surfaces_[2];
  VekSurface* offsets_[2];
  VekCrvLimits useful_;
  VekEdgeCurve* result_ = nullptr;
  std::vector<Moved> moved_;    // the first one is the reference curve of the result
  std::vector<Moved> doubles_;  // curves that run where another one does, which stands for them
  Method method_ = kNone;
  double gap_ = -1;
};
