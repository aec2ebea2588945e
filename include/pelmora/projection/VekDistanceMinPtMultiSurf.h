#pragma once

#include <memory>
#include <vector>

#include "VekMathPoint.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekBoxTree;
class VekDistanceMinPtSur;
class VekMultiSurface;
class VekSurface;

// Finds the place on a grid of surfaces that is nearest to a point, borders included. Cells whose boxes are too far
// away are skipped. To search for further points, set them and run again. Runs are not recorded.
class PELMORA_EXPORT VekDistanceMinPtMultiSurf : public VekGeoOperator {
 public:
  VekDistanceMinPtMultiSurf(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                            VekMultiSurface* surfaces);  // borrowed
  ~VekDistanceMinPtMultiSurf() override;
  void SetPoint(const VekMathPoint& point) { point_ = point; }
  // Sets a place near the solution, in parameters of the whole grid. Its cell is searched first, and wins when others
  // are equally near. `localOnly`: searches no other cell.
  void SetGlobalInit(double u, double v, bool localOnly);

  int Run() override;  // 0
  // Distance and cell are -1 before a run, and when nothing was found. u and v are parameters of the cell's surface.
  void GetResult(double& distance, int& iu, int& iv, double& u, double& v) const;

 private:
  struct Cell {
    VekSurface* surface;
    VekSurLimits limits;
    unsigned changes;                             // of the surface, when it got its box
    std::unique_ptr<VekDistanceMinPtSur> search;  // made at first use
  };
  void Ask(int cell);
  void UpdateBoxes();
  double FindMostDistance() const;

  VekConfigurationRef configuration_;
  VekMathPoint point_;
  VekMultiSurface* surfaces_;
  std::vector<Cell> cells_;            // v running fastest
  std::vector<int> missing_;           // without a surface
  std::unique_ptr<VekBoxTree> boxes_;  // of all cells
  uint64_t changes_ = 0;               // of all geometry, when the boxes were last right
  int first_ = 0;                      // cell that is searched first
  bool localOnly_ = false;
  double distance_ = -1, u_ = -1, v_ = -1;
  int cell_ = -1;
};
