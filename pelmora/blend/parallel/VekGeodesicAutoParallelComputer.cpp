/*
 * Casts geodesic rays from places on a curve and adds further ones until neighbours are close
 * enough to each other. Run takes the samples in order, casts a ray at each and has the gap to the
 * ray before it halved where two usable neighbours are unevenly spaced or shifted along their
 * course. GetResult then hands the rays over and empties the list, so it has to follow Run and
 * yields them once.
 */
#include "pelmora/blend/VekGeodesicAutoParallelComputer.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekParallelConnectTool.h"

// Once Cast has put the start on the curve in front, record k belongs to point k + 1. GetPoint and
// GetEnd need points that exist, which isUsable ensures.
struct VekGeodesicAutoParallelComputer::Ray {
  double w = 0;
  std::unique_ptr<VekMathSetOfPointsND> points, records;
  bool isUsable = false;
  VekMathVector GetPoint(int i) const { return VekMathVector((*points)[i]); }
  VekMathVector GetEnd() const { return GetPoint(points->GetNumberOfPoints() - 1); }
};

// A function of another kind becomes null in the cast, and Run then casts nothing.
VekGeodesicAutoParallelComputer::VekGeodesicAutoParallelComputer(VekSoftwareConfiguration* configuration,
                                                                 VekGeoFactory* factory, VekSurface*, VekCurve* curve,
                                                                 VekCrvLimits&, int, int, VekParallelConnectTool* tool,
                                                                 VekMathQuickDiscretizeFunctionX* function,
                                                                 VekRawColldouble& samples, double referenceStep,
                                                                 VekListPtrVekFace& faces)
    : configuration_(configuration),
      factory_(factory),
      curve_(curve),
      tool_(tool),
      function_(dynamic_cast<VekGeodesicRayFunction*>(function)),
      samples_(samples),
      referenceStep_(referenceStep),
      faces_(faces) {}

VekGeodesicAutoParallelComputer::~VekGeodesicAutoParallelComputer() = default;

VekGeodesicAutoParallelComputer::Ray VekGeodesicAutoParallelComputer::Cast(double w) const {
  VekMathSetOfPointsND *points = nullptr, *records = nullptr;
  Ray ray;
  // The function returns its two sets through raw pointers; the ray owns them from the next line
  // on, even if it failed.
  ray.w = w, ray.isUsable = function_->ComputeGeodesicRay(w, points, records);
  ray.points.reset(points), ray.records.reset(records);
  function_->RegisterRayResult(w, ray.isUsable);
  // Must be tested before the start is inserted, since afterwards no set is empty.
  ray.isUsable = ray.isUsable && points && points->GetNumberOfPoints() > 0;
  if (!points) return ray;
  double start[3];
  (curve_->EvalPoint(curve_->CreateParam(w)) - VekMathPoint()).GetCoord(start);
  points->InsertPoint(start, 0);
  return ray;
}

void VekGeodesicAutoParallelComputer::Run() {
  constexpr int kTries = 10;  // between two samples, until the first ray succeeds
  rays_.clear();
  if (!factory_ || !curve_ || !function_ || samples_.Size() < 2) return VekOzmnull();
  function_->SetInternalMinLength(factory_->GetResolution());
  function_->SetRayFaces(faces_);
  bool hasRay = false;
  const auto add = [&](double w) {
    rays_.push_back(Cast(w));
    FillBefore(std::prev(rays_.end()));
    hasRay = hasRay || rays_.back().isUsable;
  };
  for (int i = 1; i <= samples_.Size(); ++i) {
    // Between samples 0 and 1 this tries 0.1, 0.2 and so on up to 0.9, and stops at the first
    // usable ray.
    for (int k = 1; k < kTries && i > 1 && !hasRay; ++k)
      add(std::lerp(samples_[i - 1], samples_[i], double(k) / kTries));
    add(samples_[i]);
  }
}

// Halves the gap to the ray before until both are close enough. A failed ray does not decide about its neighbours.
void VekGeodesicAutoParallelComputer::FillBefore(Rays::iterator ray) {
  constexpr double kLeastStep = 0.2, kLeastPart = 1e-3;  // of the reference step; of a step between samples
  if (ray == rays_.begin()) return;
  const Rays::iterator before = std::prev(ray);
  const double gap = std::fabs(ray->w - before->w);
  // The least gap also ends the recursion: with samples 1 apart, ten halvings give 1/1024, which
  // is below 0.001.
  if (!before->isUsable || !ray->isUsable || gap < kLeastPart * std::fabs(samples_[2] - samples_[1])) return;
  const bool isUneven = gap > kLeastStep * referenceStep_ && !AreSpacedWell(*before, *ray);
  if (!isUneven && !RunAlongside(*before, *ray)) return;
  // The iterator ray is used again after the insertion, so the container must keep it valid. The
  // earlier half is filled first; middle then is still the direct neighbour before ray.
  const Rays::iterator middle = rays_.insert(ray, Cast(0.5 * (before->w + ray->w)));
  FillBefore(middle), FillBefore(ray);
}

// The ends lie about as far apart as the starts.
bool VekGeodesicAutoParallelComputer::AreSpacedWell(const Ray& before, const Ray& after) const {
  constexpr double kLeast = 0.25, kMost = 1.75, kNearby = 10;  // the last one: resolutions
  const double starts = (after.GetPoint(0) - before.GetPoint(0)).Norm(),
               ends = (after.GetEnd() - before.GetEnd()).Norm();
  const double least = kNearby * factory_->GetResolution();
  // Rays that start or end almost together pass, as a ratio means little there. Otherwise, starts
  // 4 apart need ends more than 1 and less than 7 apart.
  return starts <= least || ends <= least || (ends > kLeast * starts && ends < kMost * starts);
}

// Returns whether points of the same rank are farther apart along the ray than across it.
bool VekGeodesicAutoParallelComputer::RunAlongside(const Ray& before, const Ray& after) const {
  constexpr double kMostDrift = 0.5;  // at scale 1
  if (!before.records || !after.records) return false;
  // One less for the points, because their first one is the start, which has no record.
  const int count = std::min({before.records->GetNumberOfPoints(), after.records->GetNumberOfPoints(),
                              before.points->GetNumberOfPoints() - 1, after.points->GetNumberOfPoints() - 1});
  for (int k = 0; k < count; ++k) {
    const VekMathVector way((*before.records)[k] + 2), step = after.GetPoint(k + 1) - before.GetPoint(k + 1);
    // Both values grow with the length of way, which therefore cancels out in the comparisons.
    const double along = std::fabs(step * way), across = (step ^ way).Norm();
    // At scale 1, a step of 3 along and 1 across counts, since 1 * 3.16 exceeds 0.5 * 3. One of
    // 0.3 and 0.1 does not: 0.032 stays below 0.15.
    if (along >= across && across * step.Norm() > kMostDrift * factory_->GetToleranceObject().Scale() * along)
      return true;
  }
  return false;
}

void VekGeodesicAutoParallelComputer::GetResult(VekListPtrVekMathSetOfPointsND& points,
                                                VekListPtrVekMathSetOfPointsND& records) {
  points.RemoveAll(), records.RemoveAll();
  // Ownership leaves the rays here. Failed ones are passed on too, with null where the function
  // gave no set.
  for (Ray& ray : rays_) points.Append(ray.points.release()), records.Append(ray.records.release());
  rays_.clear();
}
