/*
 * Declares the operator that reduces an intersection curve to the arcs needed by given intervals.
 * The constructor or the setters supply the input, RunOperator fills the list of curves and the
 * flag for keeping all arcs, and the getters, dumps and checks work from these.
 */
#pragma once

#include <vector>

#include "VekLocked.h"
#include "VekMathInterval.h"
#include "VekTimedOperator.h"
#include "pelmora/intersection/VekIntCurveReducer.h"

class VekPSpline;

class VekIntCurveReducerImp : public VekTimedOperator<VekIntCurveReducer, "VekIntCurveReducer"> {
 public:
  VekIntCurveReducerImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekIntCurve* curve,
                        int n, const VekMathInterval* intervals);
  ~VekIntCurveReducerImp() override;

  void SetIntCurve(const VekIntCurve* curve) override;
  void SetIntervals(int n, const VekMathInterval* intervals) override;
  int GetNumberOfIntCurves() override { return static_cast<int>(curves_.size()); }
  void GetIntCurves(VekListPtr<VekIntCurve>& curves) override;
  VekIntCurve* GetIntCurve(int interval) override;

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 1 when it made curves

 private:
  // Neighbouring arcs share a node, so a row holds last - first arcs: {1, 3} stands for two arcs,
  // from node 1 to 2 and from 2 to 3.
  struct Row {  // of arcs, by its first and last node, from 0
    int first, last;
  };
  bool IsSound() const;
  std::vector<Row> SelectArcs(const VekPSpline& reference);
  VekIntCurve* MakeCurve(const VekPSpline& reference, const VekPSpline& other, const Row& row) const;

  VekLocked<const VekIntCurve> curve_;
  std::vector<VekMathInterval> intervals_;
  // Set by SelectArcs when no arc inside the curve's limits can be dropped. It tells a run with
  // nothing to reduce from a failed one, as curves_ is empty after both.
  bool keepsAllArcs_ = false;
  std::vector<VekIntCurve*> curves_;  // the factory's
};
