#include "pelmora/projection/VekDistanceMinPtMultiSurf.h"

#include <algorithm>
#include <cmath>

#include "VekMultiSurface.h"
#include "VekOzmnull.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

VekDistanceMinPtMultiSurf::VekDistanceMinPtMultiSurf(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekMathPoint& point, VekMultiSurface* surfaces)
    : VekGeoOperator(factory), configuration_(configuration), point_(point), surfaces_(surfaces) {
  if (!surfaces) {
    VekOzmnull();
    return;
  }
  for (int iu = 0; iu < surfaces->GetNumberOfSurfacesU(); ++iu)
    for (int iv = 0; iv < surfaces->GetNumberOfSurfacesV(); ++iv) {
      Cell cell;
      cell.surface = surfaces->GetSurface(iu, iv, cell.limits);
      cell.changes = 0;  // no surface has so few
      cells_.push_back(std::move(cell));
    }
}

VekDistanceMinPtMultiSurf::~VekDistanceMinPtMultiSurf() = default;

void VekDistanceMinPtMultiSurf::SetGlobalInit(double u, double v, bool localOnly) {
  if (!surfaces_) return VekOzmnull();
  double localU, localV;
  int iu, iv;
  surfaces_->ConvertGlobalToLocal(u, v, localU, localV, iu, iv);
  first_ = iu * surfaces_->GetNumberOfSurfacesV() + iv;
  localOnly_ = localOnly;
}

int VekDistanceMinPtMultiSurf::Run() {
  distance_ = u_ = v_ = -1;
  cell_ = -1;
  if (!surfaces_) {
    VekOzmnull();
    return 0;
  }
  Ask(first_);
  if (localOnly_) return 0;
  // From a far cell each one on the way to the nearest would be nearer than those before.
  double most = -1;
  for (int i = 0; i < static_cast<int>(cells_.size()); ++i) {
    if (i == first_) continue;
    if (cells_[static_cast<size_t>(i)].surface) {
      const double square = RequireBox(i).SquareDistanceTo(point_);
      if (distance_ >= 0 && square > distance_ * distance_) continue;
      if (most < 0) most = FindMostDistance();
      if (square > most * most) continue;
    }
    Ask(i);
  }
  const bool isFound = distance_ >= 0 && (most < 0 || distance_ <= most);
  for (int i = 0; i < static_cast<int>(cells_.size()) && !isFound; ++i)  // the near cell has no answer
    if (i != first_) Ask(i);
  return 0;
}

const VekMathBox& VekDistanceMinPtMultiSurf::RequireBox(int i) {
  Cell& cell = cells_[static_cast<size_t>(i)];
  if (const unsigned changes = cell.surface->GetChangeCounter(); changes != cell.changes) {
    cell.surface->GetBoundingBox(cell.limits, cell.box);
    cell.changes = changes;
  }
  return cell.box;
}

// Some cell is no farther than this, wherever it lies in its box.
double VekDistanceMinPtMultiSurf::FindMostDistance() {
  double most = HUGE_VAL;
  for (int i = 0; i < static_cast<int>(cells_.size()); ++i) {
    if (!cells_[static_cast<size_t>(i)].surface || RequireBox(i).IsEmpty()) continue;
    double ends[6], away[3];
    RequireBox(i).GetLimits(ends);
    for (int k = 0; k < 3; ++k)
      away[k] = std::max(std::fabs(point_[k] - ends[2 * k]), std::fabs(point_[k] - ends[2 * k + 1]));
    most = std::min(most, std::hypot(away[0], away[1], away[2]));
  }
  return most + GetModelTolerance().Resolution();
}

void VekDistanceMinPtMultiSurf::Ask(int i) {
  constexpr double kClearly = 1e-4;  // resolutions
  Cell& cell = cells_[static_cast<size_t>(i)];
  if (!cell.surface) return VekOzmnull();
  if (distance_ >= 0 && RequireBox(i).SquareDistanceTo(point_) > distance_ * distance_) return;
  if (!cell.search) {
    cell.search.reset(VekCreateDistanceMin(GetFactory(), configuration_.Get(), point_, cell.surface, 1, VekSkillUnrun));
    cell.search->SetLimits(cell.limits);
  }
  cell.search->SetPoint(point_);
  cell.search->Run();
  cell.search->BeginningPoint();
  if (!cell.search->NextPoint()) return;
  const double distance = cell.search->GetDistance();
  if (distance_ >= 0 && distance >= distance_ - kClearly * GetModelTolerance().Resolution()) return;
  distance_ = distance, cell_ = i;
  cell.search->GetSurParam().GetParams(u_, v_);
}

void VekDistanceMinPtMultiSurf::GetResult(double& distance, int& iu, int& iv, double& u, double& v) const {
  const int rows = surfaces_ ? surfaces_->GetNumberOfSurfacesV() : 1;
  distance = distance_, u = u_, v = v_;
  iu = cell_ < 0 ? -1 : cell_ / rows, iv = cell_ < 0 ? -1 : cell_ % rows;
}
