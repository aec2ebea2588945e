/*
 * Finds the place on a grid of surfaces that is nearest to a point. A run asks the starting cell
 * first, then uses a tree of boxes to pick the other cells that could be nearer, and turns to the
 * whole grid only if these give no fitting answer. The best answer so far is shared state: each
 * cell asked may replace it, and it lets later cells be skipped by their box alone.
 */
#include "pelmora/projection/VekDistanceMinPtMultiSurf.h"

#include <algorithm>
#include <cmath>

#include "VekAllChanges.h"
#include "VekBoxTree.h"
#include "VekMultiSurface.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

VekDistanceMinPtMultiSurf::VekDistanceMinPtMultiSurf(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekMathPoint& point, VekMultiSurface* surfaces)
    : VekGeoOperator(factory), configuration_(configuration), point_(point), surfaces_(surfaces) {
  if (VekReportIf(!surfaces)) return;
  for (int iu = 0; iu < surfaces->GetNumberOfSurfacesU(); ++iu)
    for (int iv = 0; iv < surfaces->GetNumberOfSurfacesV(); ++iv) {
      Cell cell;
      cell.surface = surfaces->GetSurface(iu, iv, cell.limits);
      cell.changes = 0;  // no surface has so few
      cells_.push_back(std::move(cell));
    }
}

VekDistanceMinPtMultiSurf::~VekDistanceMinPtMultiSurf() = default;

// Only the cell is kept, not the parameters within it. Its number follows the order in which the
// constructor fills the list, v running fastest.
void VekDistanceMinPtMultiSurf::SetGlobalInit(double u, double v, bool localOnly) {
  if (!surfaces_) return VekOzmnull();
  double localU, localV;
  int iu, iv;
  surfaces_->ConvertGlobalToLocal(u, v, localU, localV, iu, iv);
  first_ = iu * surfaces_->GetNumberOfSurfacesV() + iv;
  localOnly_ = localOnly;
}

int VekDistanceMinPtMultiSurf::Run() {
  // Negative values mean that there is no answer yet; Ask and GetResult depend on that.
  distance_ = u_ = v_ = -1;
  cell_ = -1;
  if (VekReportIf(!surfaces_)) return 0;
  // This may come before the tree exists, because Ask looks at boxes only once there is a
  // distance. A local run thus builds no tree.
  Ask(first_);
  if (localOnly_) return 0;
  UpdateBoxes();
  // From a far cell each one on the way to the nearest would be nearer than those before.
  const double most = FindMostDistance(), reach = distance_ < 0 ? most : std::min(distance_, most),
               squareReach = reach * reach;
  // Cells without a surface are put on the list too, so that Ask reports them.
  std::vector<int> near = missing_;
  boxes_->VisitNear(point_, 0, boxes_->GetSize() - 1, squareReach, [&](int i) { return near.push_back(i), true; });
  // Index order makes ties independent of the order in which the tree is walked, since Ask keeps
  // the earlier of two equal cells.
  std::sort(near.begin(), near.end());
  for (const int i : near)
    if (i != first_) Ask(i);
  // If some cell must lie within 10 but the best answer is 40, the search in that cell failed, so
  // the others are tried as well.
  const bool isFound = distance_ >= 0 && distance_ <= most;
  for (int i = 0; i < static_cast<int>(cells_.size()) && !isFound; ++i)  // the near cell has no answer
    if (i != first_) Ask(i);
  return 0;
}

// Makes the tree of boxes anew when a surface has changed.
void VekDistanceMinPtMultiSurf::UpdateBoxes() {
  const uint64_t changes = VekGetCounterOfAllChanges();
  if (boxes_ && changes == changes_) return;
  // Noted even if none of these surfaces changed, so that the next run can stop at the first test.
  changes_ = changes;
  bool isChanged = !boxes_;
  for (Cell& cell : cells_)
    if (cell.surface && cell.surface->GetChangeCounter() != cell.changes) isChanged = true;
  if (!isChanged) return;
  std::vector<VekMathBox> boxes(cells_.size());
  missing_.clear();
  for (size_t i = 0; i < cells_.size(); ++i) {
    Cell& cell = cells_[i];
    if (!cell.surface) {
      missing_.push_back(static_cast<int>(i));
      continue;
    }
    cell.changes = cell.surface->GetChangeCounter();
    cell.surface->GetBoundingBox(cell.limits, boxes[i]);
  }
  boxes_ = std::make_unique<VekBoxTree>(boxes);
}

// Some cell is no farther than this, wherever it lies in its box.
double VekDistanceMinPtMultiSurf::FindMostDistance() const {
  // The farthest corner of a box bounds the distance to its cell. From the origin, a box of 1 to
  // 2, 0 to 1 and 0 to 2 gives 4 + 1 + 4 = 9, hence 3. Without a filled box the result is
  // infinite.
  double squareMost = HUGE_VAL;
  boxes_->VisitNear(point_, 0, boxes_->GetSize() - 1, squareMost, [&](int i) {
    if ((*boxes_)[i].IsEmpty()) return true;
    double ends[6], square = 0;
    (*boxes_)[i].GetLimits(ends);
    for (int k = 0; k < 3; ++k)
      square += std::pow(std::max(std::fabs(point_[k] - ends[2 * k]), std::fabs(point_[k] - ends[2 * k + 1])), 2);
    squareMost = std::min(squareMost, square);
    return true;
  });
  return std::sqrt(squareMost) + GetModelTolerance().Resolution();
}

void VekDistanceMinPtMultiSurf::Ask(int i) {
  constexpr double kClearly = 1e-4;  // resolutions
  Cell& cell = cells_[static_cast<size_t>(i)];
  if (!cell.surface) return VekOzmnull();
  if (distance_ >= 0 && (*boxes_)[i].SquareDistanceTo(point_) > distance_ * distance_) return;
  // The search of a cell is created when first needed and kept, so the current point has to be set
  // before each run.
  if (!cell.search) {
    cell.search.reset(VekCreateDistanceMin(GetFactory(), configuration_.Get(), point_, cell.surface, 1, VekSkillUnrun));
    cell.search->SetLimits(cell.limits);
  }
  cell.search->SetPoint(point_);
  cell.search->Run();
  cell.search->BeginningPoint();
  if (!cell.search->NextPoint()) return;
  const double distance = cell.search->GetDistance();
  // A later cell must be clearly nearer to win. At a resolution of 0.001 the margin is 1e-7, so a
  // gain of 5e-8 leaves the earlier cell in place, and the result does not flicker along shared
  // borders.
  if (distance_ >= 0 && distance >= distance_ - kClearly * GetModelTolerance().Resolution()) return;
  distance_ = distance, cell_ = i;
  cell.search->GetSurParam().GetParams(u_, v_);
}

void VekDistanceMinPtMultiSurf::GetResult(double& distance, int& iu, int& iv, double& u, double& v) const {
  const int rows = surfaces_ ? surfaces_->GetNumberOfSurfacesV() : 1;
  distance = distance_, u = u_, v = v_;
  // Undoes the numbering of the cells: with 3 surfaces in v, cell 7 is iu 2, iv 1.
  iu = cell_ < 0 ? -1 : cell_ / rows, iv = cell_ < 0 ? -1 : cell_ % rows;
}
