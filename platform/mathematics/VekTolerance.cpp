#include "VekTolerance.h"

#include <cmath>
#include <deque>
#include <mutex>

#include "VekMathInputError.h"

VekTolerance::VekTolerance(double scale)
    : scale_(scale),
      resolution_(1e-3 * scale),
      epsg_(1e-6 * scale),
      minLength_(1e-10 * scale),
      modelSize_(1e6 * scale),
      errorCount_(std::isfinite(scale) && scale > 0 ? 0 : 1) {}

void VekToleranceError(const VekTolerance&) {
  constexpr unsigned kInvalidValue = 0x2000b;
  auto* error = new VekMathInputError(kInvalidValue);
  error->SetParameters(2, "VekTolerance", "the scale is not a positive number");
  error->Throw(__FILE__, __LINE__);
}

const VekTolerance& VekGetDefaultTolerance() {
  static const VekTolerance tolerance(1.0);
  return tolerance;
}

namespace {

constexpr VekOzmScaleCategory kNominal = 3;

// The tolerances by category, from 1 on. Never destroyed: objects that live until the end of the process keep pointers
// into it. A deque does not move its elements.
struct Categories {
  std::mutex mutex;
  std::deque<VekTolerance> tolerances{VekTolerance(1e-4), VekTolerance(1e-2), VekTolerance(1.0), VekTolerance(1e2),
                                      VekTolerance(1e4)};
};

Categories& AllCategories() {
  static auto* categories = new Categories;
  return *categories;
}

}  // namespace

VekOzmScaleCategory VekTolerance::ConvertScaleToScaleCategory(double scale) {
  const VekTolerance asked(scale);
  asked.Scale();  // raises the error of a scale that cannot be
  Categories& all = AllCategories();
  const std::lock_guard guard(all.mutex);
  for (size_t i = 0; i < all.tolerances.size(); ++i)
    if (all.tolerances[i].Scale() == scale) return static_cast<VekOzmScaleCategory>(i + 1);
  all.tolerances.push_back(asked);
  return static_cast<VekOzmScaleCategory>(all.tolerances.size());
}

const VekTolerance* GetIsolatedScaledVekTolerance(VekOzmScaleCategory category) {
  Categories& all = AllCategories();
  const std::lock_guard guard(all.mutex);
  // A number that does not exist counts as nominal, like "none".
  if (category < 1 || category > static_cast<int>(all.tolerances.size())) category = kNominal;
  return &all.tolerances[category - 1];
}
