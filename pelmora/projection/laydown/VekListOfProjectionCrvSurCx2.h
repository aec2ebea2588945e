#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "VekMathDirection.h"
#include "VekMultiSurface.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/projection/VekListOfProjectionCrvSur.h"

class VekNearestOnSurfaces;
struct VekLaidStretch;

// Lays each curve down on the grid, as far as it comes near.
class VekListOfProjectionCrvSurCx2 : public VekListOfProjectionCrvSur {
 public:
  // The lists are borrowed. The surface of row i and column j stands at place i * nbV + j + 1.
  VekListOfProjectionCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                               const VekListPtrVekCurve* curves, const VekListPtrVekSurface* surfaces, int nbU, int nbV,
                               const VekMathDirection* direction);
  ~VekListOfProjectionCrvSurCx2() override;

  int GetResult(VekListPtrVekPCurve**& lists) override;
  void SetMaxDistance(double distance) override { maxDistance_ = distance; }
  double GetMaxDistance(int& curve, int& surface) override;
  double GetMaxDistance(int& curve) override;
  double GetMaxDistance() override { return farthest_.distance; }

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 protected:
  int RunOperator() override;  // 0

 private:
  using List = std::unique_ptr<VekListPtrVekPCurve>;
  struct Farthest {
    double distance = -1;
    int curve = 1, surface = 1;
  };

  void ResetResults();
  bool HasFoldedCell(const VekMultiSurface& grid) const;
  bool ProjectCurve(int curve, VekMultiSurface& grid,
                    VekNearestOnSurfaces& nearest);  // false when it is not covered up to its end
  void Measure(int curve, VekMultiSurface& grid);
  void Take(double distance, int curve, int iu, int iv);
  bool HasGap(const VekListPtrVekPCurve& list) const;

  VekConfigurationRef configuration_;
  const VekListPtrVekCurve* const curves_;
  const VekListPtrVekSurface* const surfaces_;
  const int nbU_, nbV_;
  std::optional<VekMathDirection> direction_;
  double maxDistance_;

  std::vector<List> lists_;                // one for each curve
  VekListPtrVekPCurve** given_ = nullptr;  // what the caller got: it is the caller's
  int count_ = 0;                          // of curves in all lists
  Farthest farthest_;
  std::unique_ptr<VekLaidStretch> before_;  // the last one on the grid so far; may be null
  VekMathPoint end_;                        // of the curve before
};
