#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathTransformation1D.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekEdgeCurve;
class VekPointOnEdgeCurve;

// Joins edge curves that follow each other on the same curves into one: each of them must have the same curves, or
// lines that prolong each other. The result has the curves of one of them, the pivot.
class PELMORA_EXPORT VekConcatenateEdgeCurves : public VekGeoOperator {
 public:
  VekConcatenateEdgeCurves(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
  ~VekConcatenateEdgeCurves() override;
  void AddInput(VekEdgeCurve* edge, VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end);  // in their order
  VekEdgeCurve* GetResult() const {
    return result_;
  }  // null when they do not follow each other; stays in the container
  // The curve of the pivot that a curve of an input lies on, and how parameters are carried there. Null when unknown.
  void GetCorrespondingCurve(const VekEdgeCurve* edge, const VekCurve* curve, VekCurve*& onPivot,
                             VekMathTransformation1D& map) const;
  // Maps parameters of an input's reference curve to that of the result.
  void GetCorrespondingTransformation1D(const VekEdgeCurve* edge, VekMathTransformation1D& map) const;
  // Returns whether the second edge can follow the first. `current`, when it holds a curve, is followed into the second
  // edge, and `previous` gets it; otherwise the first pair is taken.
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
