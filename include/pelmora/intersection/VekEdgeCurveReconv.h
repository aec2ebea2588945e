#pragma once

#include <optional>

#include "VekMathPoint.h"
#include "VekOzmOperator.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekPCurve;
class VekPointOnEdgeCurve;

// Simplifies an edge curve between two of its points, if it is straight in the parameter plane of one of its two
// surfaces. The result is a line there, and its projection on the other surface.
//
// There is no result, and nothing stays in the factory, when it is straight on neither surface, or when the new curve
// would differ from the given one by more than its gap and the resolution.
class PELMORA_EXPORT VekEdgeCurveReconv : public VekOzmOperator {
 public:
  VekEdgeCurveReconv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                     VekPCurve* curve1, VekPCurve* curve2, const VekSurLimits& limits1, const VekSurLimits& limits2,
                     VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end);
  ~VekEdgeCurveReconv() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Imposes the end points and the end tangents of the new curve. Null stands for those of the given one.
  void SetConstraints(const VekMathPoint* startPoint, const VekMathPoint* endPoint, const VekMathVector* startTangent,
                      const VekMathVector* endTangent);
  // Gives null for everything when there is no result. `one` is always 1.
  void GetResult(VekEdgeCurve*& edgeCurve, VekPCurve*& curve1, VekPCurve*& curve2, VekPointOnEdgeCurve*& start,
                 VekPointOnEdgeCurve*& end, short& one) const;

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Result {
    VekEdgeCurve* edgeCurve = nullptr;
    VekPCurve* curves[2] = {nullptr, nullptr};
    VekPointOnEdgeCurve* ends[2] = {nullptr, nullptr};
  };
  struct End {  // on each surface
    VekSurParam place[2];
    VekMathVector tangent[2];  // (du, dv, 0)
  };
  double GetTolerance() const;
  bool FindEnd(int end, End& found) const;
  void MakeLine(const End ends[2], int side);
  bool StaysInBox(const Result& made) const;

  const VekConfigurationRef configuration_;
  VekEdgeCurve* const edgeCurve_;
  VekPCurve* const curves_[2];
  const VekSurLimits limits_[2];
  VekPointOnEdgeCurve* const ends_[2];
  std::optional<VekMathPoint> points_[2];
  std::optional<VekMathVector> tangents_[2];
  Result result_;
};
