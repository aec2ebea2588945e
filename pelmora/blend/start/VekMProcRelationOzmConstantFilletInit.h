#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VekMProcRelationOzmConstantFilletInitTask.h"
#include "VekMProcTaskManagerOzm.h"

// Cuts the search for starts of a fillet of constant radius into tasks: one for each border of each support, or for
// lines inside them. The starts come in the order of the tasks, whichever is ended first. A seam is searched once, and
// its starts count on both borders.
class VekMProcRelationOzmConstantFilletInit : public VekMProcTaskManagerOzm {
 public:
  VekMProcRelationOzmConstantFilletInit(const char* name, const char* library, VekGeoFactory* factory,
                                        VekSurface* surface1, const VekSurLimits& limits1, int orientation1,
                                        VekSurface* surface2, const VekSurLimits& limits2, int orientation2,
                                        double radius);
  // Instead of borders, `lines` inner lines in each direction. `plane`: 0, or the number of the support that is a plane
  // and needs none.
  void SetLoopLines(int lines, int plane);
  // Borders for which the test returns false are not searched: at the low or the high end of u (0) or v (1).
  void SetBorderTest(std::function<bool(int support, int k, bool isHigh)> test) { mayHoldStart_ = std::move(test); }

  VekMProcTaskContainerOzm* GetNextTask() override;
  int EndTask(VekMProcTaskContainerOzm* task) override;
  // Appends all starts (u1, v1, u2, v2). Returns false when a task failed, as when its process died: nothing is
  // appended, and the caller has to search.
  bool GetResults(VekMathSetOfPointsND& starts) const;

 private:
  int GetOtherSide(int task) const;

  VekMProcRelationOzmConstantFilletInitTask::Input input_;
  int lines_ = 0, plane_ = 0, next_ = 0;
  std::function<bool(int, int, bool)> mayHoldStart_;
  std::vector<std::unique_ptr<VekMathSetOfPointsND>> found_;  // one a task
};
