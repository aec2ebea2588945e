/*
 * Copies a container to another scale and keeps the map from original objects to their images.
 * SetFactory has to come first; ApplyScale then compares the wanted scale with the recorded one
 * and, when they differ, fills scaled_, ratio_ and transfo_, which the getters read.
 * GetScaledObject answers from transfo_ and copies on demand what has no image yet, keeping these
 * additional maps in later_.
 */
#include "VekPGMQBRScaleManager.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekGeometry.h"
#include "VekMath3x3Matrix.h"
#include "VekMathTransformation.h"
#include "VekOzmScaleValue.h"
#include "VekReferenceVisitor.h"
#include "VekReportIf.h"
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
    transfo_.reset(), later_.clear();
    if (VekReportIf(!factory_)) return 1;
    double asked = 0;
    const double recorded = factory_->GetToleranceObject().Scale();
    // The comparison is relative, so rounding in the scale does not trigger a copy. Asked 10
    // against recorded 1 gives a ratio of 10, and a length of 2 becomes 20.
    if (ReadVekOzmScaleCategoryEnvValue(asked) == 0 || std::fabs(asked - recorded) <= 1e-12 * std::max(asked, recorded))
      return 1;
    ratio_ = asked / recorded;
    try {
      scaled_ = VekCreateScaledContainer(factory_, ratio_, transfo_);
    } catch (VekError::ThrowSmartPtr& caught) {
      // Errors that must end the run go on to the caller; the others are detached from the caught
      // pointer and handed out through error.
      if (VekEndsTheRun(caught.Get())) throw;
      error = caught.Detach();
      ratio_ = 1;
    }
    return 1;  // a container is never handed out incomplete
  }

  VekGeoFactory* GetScaledFactory() const override { return scaled_; }
  double GetScaleRatio() const override { return ratio_; }
  VekGeometry* GetScaledObject(const VekGeometry* object) const override {
    // Without a copy the object stands for itself.
    if (!transfo_ || !object) return const_cast<VekGeometry*>(object);
    if (VekGeometry* const image = FindImage(object)) return image;
    // A record may hold geometry further on, which was not there when the container was copied.
    const VekMath3x3Matrix stretch(VekMathVector(ratio_, 0, 0), VekMathVector(0, ratio_, 0),
                                   VekMathVector(0, 0, ratio_));
    auto later = std::make_unique<VekTransfoManager>(VekMathTransformation(stretch, VekMathVector()), scaled_,
                                                     VekTransfoManager::kCopy, nullptr);
    struct Known final : VekReferenceVisitor {
      Known(const ScaleManager& manager, VekTransfoManager& later) : manager(manager), later(later) {}
      void Part(const VekGeometry* part) override { Basis(part); }
      void Basis(const VekGeometry* basis) override {
        if (!basis) return;
        // The walk stops at the first object that has an image. Registering that pair makes the
        // new copy refer to the existing image rather than duplicate it.
        if (VekGeometry* const image = manager.FindImage(basis))
          later.Add(basis, image);
        else
          basis->VisitReferences(*this);
      }
      const ScaleManager& manager;
      VekTransfoManager& later;
    } known(*this, *later);
    known.Basis(object);
    later->Add(object);
    later->Run();
    // Keeping the manager lets the next request for this object find the same image.
    return later_.emplace_back(std::move(later))->ReadImage(object);
  }
  VekTransfoManager* GetTransfoManager() const override { return transfo_.get(); }

 private:
  VekGeometry* FindImage(const VekGeometry* object) const {
    VekGeometry* image = transfo_->ReadImage(object);
    for (size_t i = 0; i < later_.size() && !image; ++i) image = later_[i]->ReadImage(object);
    return image;
  }

  VekGeoFactory* factory_ = nullptr;
  VekGeoFactory* scaled_ = nullptr;
  double ratio_ = 1;
  std::unique_ptr<VekTransfoManager> transfo_;
  mutable std::vector<std::unique_ptr<VekTransfoManager>> later_;
};

}  // namespace

VekPGMQBRScaleManager* VekPGMCreateQBRScaleManager() { return new ScaleManager; }
