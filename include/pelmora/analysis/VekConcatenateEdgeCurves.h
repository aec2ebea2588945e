#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathTransformation1D.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekEdgeCurve;
class VekPointOnEdgeCurve;

// Joins edge curves that follow each other into one. All must have the same members, or members that are lines and
// continue each other. The result has the members of one of the inputs, the pivot. Created by
// VekCreateConcatenateEdgeCurves (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekConcatenateEdgeCurves : public VekGeoOperator {
 public:
  VekConcatenateEdgeCurves(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
  ~VekConcatenateEdgeCurves() override;
  void AddInput(VekEdgeCurve* edge, VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end);  // in their order
  VekEdgeCurve* GetResult() const { return result_; }  // the container's; null when the inputs don't follow each other
  // Gives the pivot's member on which a member of an input lies, and the map of parameters to it, or null.
  void GetCorrespondingCurve(const VekEdgeCurve* edge, const VekCurve* curve, VekCurve*& onPivot,
                             VekMathTransformation1D& map) const;
  // Gives the map of parameters from the reference curve of an input to that of the result.
  void GetCorrespondingTransformation1D(const VekEdgeCurve* edge, VekMathTransformation1D& map) const;
  // Returns whether the second edge can follow the first. A member of the first edge in `current` moves to `previous`,
  // and the member that continues it takes its place; null takes any pair.
  static bool IsConcatenable(const VekEdgeCurve* edge1, const VekPointOnEdgeCurve* start1,
                             const VekPointOnEdgeCurve* end1, const VekEdgeCurve* edge2,
                             const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2,
                             VekSoftwareConfiguration* configuration, VekCurve** current, VekCurve** previous,
                             int* count);

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 protected:
  int RunOperator() override;  // 1 when there is a result

 private:
  struct Strand {
    VekCurve* curve = nullptr;
    VekMathTransformation1D toPivot;
  };
  struct Input {
    VekEdgeCurve* edge;
    VekPointOnEdgeCurve *start, *end;
    std::vector<Strand> strands;  // one for each curve of the pivot
  };
  bool MatchAll(size_t pivot);

  VekConfigurationRef configuration_;
  std::vector<Input> inputs_;
  std::vector<VekCurve*> pivotCurves_;
  VekEdgeCurve* result_ = nullptr;
};
