#pragma once

#include <atomic>
#include <memory>

#include "VekBlendRows.h"
#include "VekSurface.h"

class VekMathSetOfPointsND;
struct VekSectionTable;

// Base of the surfaces held as rows of data over the track parameter u, each column a quintic between rows: one patch a
// row interval, one patch across. Rows added at the low side get the patch numbers 0, -1 ...
class PELMORA_EXPORT VekSectionSurface : public VekSurface {
 public:
  using VekSurface::GetMaxLimits;
  void GetMaxLimits(VekSurLimits& limits) const override { limits = maxLimits_; }
  const VekKnotVector* GetKnotVectorU() const override;  // one knot a row, degree 5, inner multiplicity 3
  // v on the first and on the second border of the sections; fixed at creation.
  void GetSectionRange(double& v0, double& v1) const { v0 = v0_, v1 = v1_; }
  int GetNumberOfSections() const;

 protected:
  VekSectionSurface(VekGeoFactory* holder, std::shared_ptr<const VekSectionTable> table);
  const VekSectionTable& GetTable() const { return *table_.load(std::memory_order_acquire); }
  // Puts a longer table in place; the maximal u range follows, and a current bound that stood on it.
  void ReplaceTable(std::shared_ptr<const VekSectionTable> table);
  void SetSectionRange(double v0, double v1) { v0_ = v0, v1_ = v1; }
  void SetMaxRangeV(double low, double high);

 private:
  void Adopt(std::shared_ptr<const VekSectionTable> table);

  std::shared_ptr<const VekSectionTable> owned_;
  std::atomic<const VekSectionTable*> table_{nullptr};
  VekSurLimits maxLimits_;
  double v0_ = 0, v1_ = 1;
};
