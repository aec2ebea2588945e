#include "pelmora/projection/VekDistanceMinPtMultiSurf.h"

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
  for (int i = 0; i < static_cast<int>(cells_.size()) && !localOnly_; ++i)
    if (i != first_) Ask(i);
  return 0;
}

void VekDistanceMinPtMultiSurf::Ask(int i) {
  constexpr double kClearly = 1e-4;  // resolutions
  Cell& cell = cells_[static_cast<size_t>(i)];
  if (!cell.surface) return VekOzmnull();
  if (const unsigned changes = cell.surface->GetChangeCounter(); changes != cell.changes) {
    cell.surface->GetBoundingBox(cell.limits, cell.box);
    cell.changes = changes;
  }
  if (distance_ >= 0 && cell.box.SquareDistanceTo(point_) > distance_ * distance_) return;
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
