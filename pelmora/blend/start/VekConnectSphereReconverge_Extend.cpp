// The search for the common contact, with supports that grow when needed.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekInputError.h"
#include "VekInternalError.h"
#include "VekMathSystem.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectSphereReconverge.h"
#include "pelmora/comparison/VekSurfaceClosure.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/intersection/VekTrackTools.h"

using Op = VekConnectSphereReconverge;

constexpr int kMostExtensions = 2;    // of a support, in one run
constexpr double kSurplus = 1.3;      // by which a support is extended farther than to the place wanted
constexpr double kLeastSlope = 1e-6;  // ratio of singular values under which a step leads nowhere

void Op::SetExtrapolationMode(const short* flags) {
  if (!system_ || system_->GetDimension() != 6) return;
  isExtending_ = true;
  if (flags) std::copy_n(flags, 3, mustStay_);
}

void Op::SolveExtending() {
  system_->SetInterSol(1);  // answers come from beyond the limits, too
  int extensions[3] = {};
  for (;;) {
    CheckInterrupt();
    double bounds[12], from[6], to[6];
    for (int k = 0; k < 6; ++k) bounds[2 * k] = domain_.GetMin(k), bounds[2 * k + 1] = domain_.GetMax(k);
    std::copy_n(current_, 6, from);
    SetInside(6, bounds, from, tolerance_, 0);
    std::copy_n(from, 6, to);
    const bool isSolved = system_->SolveSafeNewton(domain_, to);
    SetInside(6, bounds, to, tolerance_, tolerance_.RelativeEpsilon());
    double part;
    int face;
    if (!domain_.Intersection(from, to, part, face)) {
      if (!isSolved) return;
      std::copy_n(to, 6, current_);
      status_ = kFound;
      return;
    }
    if (system_->InterSol_GetFlatness() < kLeastSlope || !MayExtend(face) || ++extensions[face / 4] > kMostExtensions ||
        !Extend(from, to, part, face))
      return;
  }
}

// Not over a seam, where the surface goes on at its other end, nor beyond a pole.
bool Op::MayExtend(int face) const {
  const int index = face / 4, side = face % 4;
  if (mustStay_[index]) return false;
  const VekSurface& surface = *supports_[index].surface;
  const VekSurLimits limits = surface.GetLimits();
  VekSurfaceClosure closure(GetFactory(), configuration_.Get(), &surface);
  closure.SetLimits(limits);
  closure.SetIsoparType(side < 2 ? VekIsoU : VekIsoV);
  return !closure.IsClosedG1() && !VekSurfaceFeatures(surface, limits).IsPole(side / 2, side % 2 != 0);
}

bool Op::Extend(const double* from, const double* to, double part, int face) {
  if (!GetFactory()) return false;
  const int index = face / 4, side = face % 4, column = 2 * index;
  VekSurface* const surface = supports_[index].surface;
  double before[4], after[4];  // low u, high u, low v, high v
  const auto getLimits = [&](double limits[4]) {
    surface->GetMaxLimits().GetExtremities(limits[0], limits[2], limits[1], limits[3]);
  };
  const auto widen = [&](const double limits[4]) {
    for (int k = 0; k < 2; ++k) domain_.SetInterval(column + k, VekMathInterval(limits[2 * k], limits[2 * k + 1]));
  };
  getLimits(before);
  const double epsilon = tolerance_.Epsg();
  const auto reaches = [&](int k) {
    return to[column + k] >= before[2 * k] - epsilon && to[column + k] <= before[2 * k + 1] + epsilon;
  };
  if (reaches(0) && reaches(1)) {  // the limits were narrower than the surface
    widen(before);
    return true;
  }
  double exit[2], rest[2];
  for (int k = 0; k < 2; ++k) {
    const double step = to[column + k] - from[column + k];
    exit[k] = from[column + k] + part * step, rest[k] = kSurplus * (1 - part) * step;
  }
  const VekSurParam start = surface->CreateParam(exit[0], exit[1]);
  try {
    const std::unique_ptr<VekExtrapolSurface> extension(CreateExtrapolation(
        GetFactory(), surface, &start, static_cast<VekExtrapolSurface::VekSurfaceSide>(side + 1),
        VekMathVector2D(rest[0], rest[1]), 0, VekSkillUnrun, configuration_.Get(), VekExtrapolSurface::ParameterForm));
    if (!extension) return false;
    extension->Run();
  } catch (VekInputError::ThrowSmartPtr& error) {  // a surface that does not grow; the search ends
    if (VekEndsTheRun(error.Get())) throw;
  } catch (VekInternalError::ThrowSmartPtr&) {
  }
  getLimits(after);
  widen(after);
  return std::fabs(after[side] - before[side]) >= epsilon;
}
