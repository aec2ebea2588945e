/*
 * Declares an operator that holds borrowed input points, the list of pieces made from them and a
 * cursor over that list. A run resets the codes, the list and the cursor together, and the
 * recording methods read the same fields afterwards.
 */
#pragma once

#include <memory>
#include <vector>

#include "VekBendRecord.h"
#include "VekNamedOperator.h"
#include "pelmora/curve_tools/VekBendOperator.h"
#include "pelmora/curve_tools/VekBendResult.h"

class VekMathSetOfPointsNDWithVectors;

class VekBendOperatorImpl : public VekNamedOperator<VekBendOperator, "VekBendOperatorImpl"> {
 public:
  // Borrows the points: three coordinates, and the direction as vector.
  VekBendOperatorImpl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                      const VekMathSetOfPointsNDWithVectors* points, double radius);

  int GetStatus() const override { return status_; }
  int GetFailureIndex(int* diagnostic) const override;
  int GetNumberOfCurves() const override { return static_cast<int>(results_.size()); }
  void BeginningCurve() override { current_ = -1; }
  bool NextCurve() override;
  VekCurve* GetCurve() override;
  void GetCurveLimits(VekCrvLimits& limits) const override;

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;

 private:
  // False in front of the first piece and past the last one, so it guards the indexing in GetCurve
  // and GetCurveLimits.
  bool IsOnPiece() const { return current_ >= 0 && current_ < GetNumberOfCurves(); }
  bool HasPoints() const;
  bool GetInput(VekBendRecord& input) const;  // false, after a null fault, without factory or points

  // Read during the run and again when the input is dumped or recorded, so the points must outlive
  // those calls.
  const VekMathSetOfPointsNDWithVectors* points_;
  double radius_;
  // At -1 the codes have nothing to tell, and current_ is in front of the first piece. failure_ is
  // an index into the points, while current_ is one into the pieces.
  int status_ = -1, failure_ = -1, diagnostic_ = -1, current_ = -1;
  // Owned here. The next run destroys the pieces.
  std::vector<std::unique_ptr<VekBendResult>> results_;
};
