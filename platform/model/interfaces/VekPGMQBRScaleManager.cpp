#include "VekPGMQBRScaleManager.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekOzmScaleValue.h"
#include "VekOzmnull.h"
#include "VekScaledContainer.h"
#include "VekTransfoManager.h"

namespace {

class ScaleManager final : public VekPGMQBRScaleManager {
 public:
  void SetFactory(VekGeoFactory* factory) override { factory_ = factory; }

  int ApplyScale(VekError*& error) override {
    error = nullptr;
    scaled_ = nullptr;
    ratio_ = 1;
    transfo_.reset();
    if (!factory_) {
      VekOzmnull();
      return 1;
    }
    double asked = 0;
    const double recorded = factory_->GetToleranceObject().Scale();
    if (ReadVekOzmScaleCategoryEnvValue(asked) == 0 || std::fabs(asked - recorded) <= 1e-12 * std::max(asked, recorded))
      return 1;
    ratio_ = asked / recorded;
    try {
      scaled_ = VekCreateScaledContainer(factory_, ratio_, transfo_);
    } catch (VekError::ThrowSmartPtr& caught) {
      if (VekIsNoMoreMemory(caught.Get())) throw;
      error = caught.Detach();
      ratio_ = 1;
    }
    return 1;  // a container is never handed out incomplete
  }

  VekGeoFactory* GetScaledFactory() const override { return scaled_; }
  double GetScaleRatio() const override { return ratio_; }
  VekGeometry* GetScaledObject(const VekGeometry* object) const override {
    return transfo_ ? transfo_->ReadImage(object) : const_cast<VekGeometry*>(object);
  }
  VekTransfoManager* GetTransfoManager() const override { return transfo_.get(); }

 private:
  VekGeoFactory* factory_ = nullptr;
  VekGeoFactory* scaled_ = nullptr;
  double ratio_ = 1;
  std::unique_ptr<VekTransfoManager> transfo_;
};

}  // namespace

VekPGMQBRScaleManager* VekPGMCreateQBRScaleManager() { return new ScaleManager; }
