#pragma once

#include <array>
#include <vector>

#include "VekPlacesInSpace.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "VekTimedOperator.h"
#include "pelmora/intersection/VekIntersectionTriSur.h"

class VekIntersectionSurSur;

// Intersects two of the surfaces, and what they have in common with the third.
class VekIntersectionTriSurImp : public VekTimedOperator<VekIntersectionTriSur, "VekIntersectionTriSur"> {
 public:
  VekIntersectionTriSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                           VekSurface* second, VekSurface* third);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  int GetNumberOfPoints() override { return static_cast<int>(solutions_.size()); }
  void BeginningPoint() override { current_ = -1; }
  uchar NextPoint() override;
  void GetParams(VekSurParam& onFirst, VekSurParam& onSecond, VekSurParam& onThird) override;
  VekPointOnSurface* GetPointOnSurface(VekSurface* surface) override;
  VekCartesianPoint* GetCartesianPoint() override;
  void SetLimits(const VekSurLimits* first, const VekSurLimits* second, const VekSurLimits* third) override;
  virtual void ResetSolutions();

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  using Solution = std::array<VekSurParam, 3>;  // one place on each surface
  int RunOperator() override;                   // 0 when there surely is no common point, else 1
  // Keeps a place inside the limits, or outside them within the resolution, unless its point is known.
  void Store(const Solution& solution);

  VekSurface* const surfaces_[3];
  VekSurLimits limits_[3];
  const double resolution_;

 private:
  using Roles = std::array<size_t, 3>;  // two surfaces that are intersected, and the third
  Roles ChooseRoles() const;
  void SolvePoints(VekIntersectionSurSur& pair, const Roles& roles);
  void SolveCurves(VekIntersectionSurSur& pair, const Roles& roles);
  void StoreIncluded(Solution solution, const Roles& roles);
  void StorePolished(Solution solution);
  const Solution& GetCurrent(const char* getter) const;

  std::vector<Solution> solutions_;
  VekPlacesInSpace places_;  // of the solutions
  int current_ = -1;
};
