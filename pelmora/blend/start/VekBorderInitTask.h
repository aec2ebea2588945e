#pragma once

#include <memory>

#include "VekConnectInit.h"
#include "VekMathLinearX.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekGeoMT_TaskWrapper.h"

// The search for starts of a blend with a contact on one border of a support. Borders don't depend on each other: each
// may be searched in a thread of its own.
class VekBorderInitTask : public VekGeoMT_TaskWrapper {
 public:
  // `free`: the support on which the other contact lies anywhere. The border runs straight between two places of the
  // other one.
  VekBorderInitTask(std::unique_ptr<VekConnectInit> finder, VekSurface* const surfaces[2], int free,
                    const VekSurParam& from, const VekSurParam& to);
  VekBoolean DoWork() override;  // here and now

  int GetNumberOfInits() const { return finder_->GetInits().GetNumberOfPoints(); }
  const double* GetInit(int k) const { return finder_->GetInits()[k]; }  // as the finder gives it
  void GetContacts(int k, double* x) const;                              // (u1, v1, u2, v2)

 protected:
  VekBoolean CollectGeometry() override;
  VekBoolean DoAllocate() override { return 1; }
  VekBoolean DoTransfer() override { return 1; }
  VekBoolean DoFree() override { return 1; }

 private:
  const std::unique_ptr<VekConnectInit> finder_;
  VekSurface* const surfaces_[2];
  const int free_;
  const double length_;
  const VekMathLinearX u_, v_;
};
