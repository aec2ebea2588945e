#pragma once

#include <memory>
#include <vector>

#include "pelmora/curve_tools/VekBendResult.h"
#include "pelmora/framework/VekGeoOperator.h"

struct VekBendPath;
struct VekBendRecord;

enum VekBendDiagnostic {
  VekBendInvalidInput = 1,   // a null direction, points that coincide, or no radius
  VekBendSolverFailure = 2,  // no way was found
  VekBendNoSolution1 = 4,
  VekBendNoSolution2 = 8,  // opposite directions on one line
  VekBendNoSolution3 = 16  // opposite directions less than two radii apart
};

// Joins two points with given directions by an arc, a straight segment and another arc, which meet with common
// tangents. Neither arc turns by more than half a turn. Pieces without a length are left out.
class PELMORA_EXPORT VekBendSolver : public VekGeoOperator {
 public:
  // Arrays have three coordinates; null stands for zeros.
  VekBendSolver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const double* startPoint,
                const double* startDirection, const double* endPoint, const double* endDirection, double radius);
  ~VekBendSolver() override;

  // Each deletes the results. Null pointers leave the former values.
  void SetData(const double* startPoint, const double* startDirection, const double* endPoint,
               const double* endDirection, double radius);
  void SetStartData(const double* point, const double* direction);
  void SetEndData(const double* point, const double* direction);
  void SetRadius(double radius);

  int GetDiagnostic() const { return diagnostic_; }  // 0: solved; -1: not run; else a VekBendDiagnostic
  int GetResultSize() const { return static_cast<int>(results_.size()); }
  VekBendResult* GetBendResult(int index) const;  // from 0; a new object at every call, which the caller deletes

  // Check whether the pieces meet and have common tangents, and write the outcome to `out`. The first is for a bend in
  // one plane, the second for any other. Without a result, and for parallel directions, they check nothing.
  void CheckBendFunction(VekOzmOutput& out) const;
  void CheckBendSystem(VekOzmOutput& out) const;

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;

 private:
  void Reset();
  int FindPath(VekBendPath& path);  // the diagnostic
  void Store(const VekBendPath& path);
  VekBendRecord GetInput() const;
  int CheckJoints() const;
  void TellCheck(VekOzmOutput& out, bool isFlat, const char* what) const;

  VekConfigurationRef configuration_;
  VekMathPoint start_, end_;
  VekMathVector startDirection_, endDirection_;  // as given
  double radius_;
  int diagnostic_ = -1, explicitCase_ = 0;
  std::vector<std::unique_ptr<VekBendResult>> results_;
};
