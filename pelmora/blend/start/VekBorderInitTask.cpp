/*
 * Runs the finder along one straight border, given as two linear functions of the distance in
 * parameters, and turns its results back into contacts on both supports.
 */
#include "VekBorderInitTask.h"

#include "VekSurface.h"

static VekMathLinearX MakeLine(double from, double to, double length) {
  // From 2 to 5 over a length of 5 the slope is 0.6; a border without length stays at its start.
  return VekMathLinearX(length > 0 ? (to - from) / length : 0, from);
}

VekBorderInitTask::VekBorderInitTask(std::unique_ptr<VekConnectInit> finder, VekSurface* const surfaces[2], int free,
                                     const VekSurParam& from, const VekSurParam& to)
    : finder_(std::move(finder)),
      surfaces_{surfaces[0], surfaces[1]},
      free_(free),
      length_(from.DistanceTo(to)),
      u_(MakeLine(from.GetParamU(), to.GetParamU(), length_)),
      v_(MakeLine(from.GetParamV(), to.GetParamV(), length_)) {}

VekBoolean VekBorderInitTask::CollectGeometry() {
  for (VekSurface* const surface : surfaces_) AddGeometry(surface);
  return 1;
}

VekBoolean VekBorderInitTask::DoWork() {
  if (!(length_ > 0)) return 1;
  finder_->SetLine({&u_, &v_, 0, length_});
  finder_->Run();
  return 1;
}

void VekBorderInitTask::GetContacts(int k, double* x) const {
  const double* const found = GetInit(k);
  // With `free_` 1 the found pair goes to x[2] and x[3], the place on the border to x[0] and x[1].
  x[2 * free_] = found[0], x[2 * free_ + 1] = found[1];
  x[2 - 2 * free_] = u_.Eval(found[2]), x[3 - 2 * free_] = v_.Eval(found[2]);
}
