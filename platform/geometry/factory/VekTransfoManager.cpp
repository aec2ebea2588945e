/*
 * Passes objects, given images, parameter maps and limits to a VekCloneWork, which does the
 * copying and moving, and reads the results back from it. An image supplied by the caller can
 * first be compared with the moved object at sample points. Reading an image runs the work by
 * itself, whereas asking for a curve's parameter map only looks at what has been done so far.
 */
#include "VekTransfoManager.h"

#include <cmath>

#include "VekCloneWork.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"

VekTransfoManager::VekTransfoManager(const VekMathTransformation& transformation, VekGeoFactory* target, int,
                                     VekSoftwareConfiguration*)
    : work_(std::make_unique<VekCloneWork>(target)) {
  work_->SetTransformation(transformation);
}
// The work is taken over as it is; no transformation is set on it here.
VekTransfoManager::VekTransfoManager(std::unique_ptr<VekCloneWork> finished) : work_(std::move(finished)) {}
// Defined here because the header only declares VekCloneWork, and the unique_ptr needs the
// complete type to delete it.
VekTransfoManager::~VekTransfoManager() = default;

namespace {

// Whether points of the moved curve or surface lie on the given image, at the same ratios of the limits.
bool Matches(const VekCloneWork& work, const VekGeometry* object, const VekGeometry* image) {
  const double resolution = work.target->GetResolution();
  constexpr int kSamples = 8;
  if (object->IsATypeOf(VekCurve::kType) && image->IsATypeOf(VekCurve::kType)) {
    const VekCurve *const a = static_cast<const VekCurve*>(object), *const b = static_cast<const VekCurve*>(image);
    // The places of the image are tried as well, so that each of its arcs gets samples even where
    // the object has fewer arcs.
    for (const VekCurve* const curve : {a, b}) {
      const double low = curve->GetLimits().GetLowParam(), high = curve->GetLimits().GetHighParam();
      const std::vector<double> places = VekSpreadOverArcs(curve, low, high, kSamples);
      if (curve == b && places.size() == kSamples + 1) continue;  // one arc, which the same places show
      for (const double place : places) {
        VekCrvParam t, found;
        // Places are carried over as ratios: 3 within limits 2 to 6 becomes 0.25 of the limits of
        // the object.
        t.SetParam((place - low) / (high - low), a->GetLimits());
        if (!b->InvertPoint(work.image.map * a->EvalPoint(t), found)) return false;
      }
    }
    return true;
  }
  if (object->IsATypeOf(VekSurface::kType) && image->IsATypeOf(VekSurface::kType)) {
    const VekSurface *const a = static_cast<const VekSurface*>(object), *const b =
                                                                            static_cast<const VekSurface*>(image);
    for (const VekSurface* const surface : {a, b})
      for (const int k : {0, 1}) {
        double low[2], high[2];
        surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
        const std::vector<double> places = VekSpreadOverArcs(surface, k, low[k], high[k], kSamples);
        if ((surface == b || k == 1) && places.size() == kSamples + 1) continue;  // one patch
        for (const double place : places) {
          // The other parameter runs three times as fast and wraps round, which scatters the
          // samples over the patch instead of along one line: ratio 0.125 goes with 0.375, and
          // 0.375 with 0.125.
          const double ratio = (place - low[k]) / (high[k] - low[k]), other = std::fmod(3 * ratio, 1.0);
          VekSurParam p, found;
          p.SetParam(k == 0 ? ratio : other, k == 0 ? other : ratio, a->GetLimits());
          const VekMathPoint moved = work.image.map * a->EvalPoint(p);
          // A successful inversion is not enough for surfaces: the point found must also lie
          // within the resolution of the moved one.
          if (!b->InvertPoint(moved, found) || b->EvalPoint(found).DistanceTo(moved) > resolution) return false;
        }
      }
    return true;
  }
  // Other kinds, and a curve paired with a surface, are compared by type alone, without regard to
  // position.
  return object->GetType() == image->GetType();
}

}  // namespace

// The comparison is skipped when either pointer is null, and comes before the pair is handed to
// the work.
void VekTransfoManager::Add(const VekGeometry* object, VekGeometry* image, int check) {
  if (object && image && check && !Matches(*work_, object, image))
    VekGeometricObjectsInputError::Raise("The image given does not lie on the moved object");
  work_->Add(object, image);
}
void VekTransfoManager::SetTransfoUV(const VekSurface* surface, const VekMathTransformation2D& map) {
  if (!surface) return VekOzmnull();
  work_->parameterMaps[surface] = map;
}
void VekTransfoManager::AddLimits(const VekPCurve* curve, const VekCrvLimits& limits) {
  if (!curve) return VekOzmnull();
  work_->neededLimits[curve] = limits;
}
void VekTransfoManager::Run() { work_->Run(); }
VekGeometry* VekTransfoManager::ReadImage(const VekGeometry* object) const {
  work_->Run();
  return work_->Find(object);
}

// Does not run the work, so a curve without an image yet gives 0 and leaves the map untouched.
int VekTransfoManager::RetrieveTransfoW(const VekCurve* curve, VekMathTransformation1D& map) const {
  if (!work_->Find(curve)) return 0;
  const auto found = work_->curveMaps.find(curve);
  // Without a map of its own, a curve's parameters just grow with the scaling: at ratio 2,
  // parameter 3 becomes 6.
  map = found == work_->curveMaps.end() ? VekMathTransformation1D(work_->image.ratio, 0) : found->second;
  return 1;
}
