/*
 * Holds what solvers between a point and a surface share: the inputs, the solutions found and the
 * cursors over points, curves and surfaces. Run checks the inputs, drops the geometry of the run
 * before and starts the base operator; solutions then come in through the Add methods, which apply
 * the distance bound and merge equal places for points. Setting the point, the limits or the box
 * empties the point solutions, so these calls belong before a run. Distances are stored as
 * squares, and roots are taken only when a getter asks.
 */
#include "pelmora/distance/VekPtSur.h"

#include <algorithm>
#include <cmath>

#include "VekCloneManager.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekGeoOpInError.h"
#include "VekGetReach.h"
#include "VekMathComparison.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPoint.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

// A negative square is a mark and not a length, so it becomes -1 where a root would give no
// number; 9 gives 3.
double GetRoot(double squareDistance) { return squareDistance < 0 ? -1 : std::sqrt(squareDistance); }

}  // namespace

// The first value of minSquareDistance_ is computed from tolerance_, and members are initialised
// in the order of their declaration, so the class must declare tolerance_ first. Without a factory
// the default tolerance is used.
VekPtSur::VekPtSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                   const VekSurface* surface, bool lockSurface)
    : VekOzmOperator(factory),
      configuration_(configuration),
      surface_(surface),
      basicSurface_(surface ? surface->GetBasicSurface() : nullptr),
      point_(point),
      tolerance_(factory ? &factory->GetToleranceObject() : &VekGetDefaultTolerance()),
      resolution_(tolerance_->Resolution()),
      minSquareDistance_(GetUnreachedSquareDistance()),
      locked_(lockSurface ? surface : nullptr) {
  static const VekString notSet("VekPtSur_OpNotSet");
  preciseId_ = &notSet;
  if (!factory || !surface) VekOzmnull();
  if (surface) limits_ = surface->GetLimits();
  // Gives the getters a place within the limits even before anything is found.
  first_.Param = limits_.GetLow();
}

VekPtSur::~VekPtSur() {
  ForgetGeometry();
  locked_ = nullptr;
  VekGeoQBRScaleManager::DeleteScaleManager(this);  // last: it may close the container of the inputs
}

int VekPtSur::Run() {
  // A surface that is set but does not pass VekIsGiven ends the run with no solutions and code 0,
  // before it is evaluated.
  if (surface_ && !VekIsGiven(surface_)) {  // only some solvers lock it
    VekOzmnull();
    ResetSolutions();
    return 0;
  }
  // An infinite bound means no bound, so 0 is checked in its place, as infinity would not pass as
  // finite. An unused start is likewise replaced by a default one.
  const bool hasNoBound = !distanceBoundMode_ || std::isinf(maxDistanceBound_);
  VekRequireFinite(*this, "VekPoint", point_, limits_, initMode_ ? init_ : VekSurParam(),
                   hasNoBound ? 0 : maxDistanceBound_);
  ForgetGeometry();
  return VekOzmOperator::Run();
}

// Curves belong to this solver once added and are removed from the factory here. Callers are not
// affected, since GetCurve hands out duplicates.
void VekPtSur::ForgetGeometry() {
  if (GetFactory())
    for (const GeometryResult& result : curves_)
      if (result.Curve) GetFactory()->Remove(result.Curve);
  curves_.clear(), surfaces_.clear();
  currentCurve_ = currentSurface_ = 0;
}

// --- Results

const VekPtSurSolution& VekPtSur::GetAnswered() const {
  // A current index outside the list reads record 0, and so does every index when only the best
  // solution is kept. With 3 solutions, index 2 reads record 2, while -1 and 3 read record 0.
  return solutions_[!BestSolution && currentPoint_ > 0 && currentPoint_ < nbPoints_ ? currentPoint_ : 0];
}

// Stands for no solution yet, scaled like a square of lengths so that it stays comparable with
// them.
double VekPtSur::GetUnreachedSquareDistance() const { return VekMathInfinite * tolerance_->SquareScale(); }

// Steps before it compares, so after a reset to -1 the first call arrives at solution 0.
bool VekPtSur::NextPoint() { return ++currentPoint_ < nbPoints_; }

int VekPtSur::GetNumberOfCurves() { return static_cast<int>(curves_.size()); }
bool VekPtSur::NextCurve() { return ++currentCurve_ < GetNumberOfCurves(); }

// The caller gets a duplicate made in the factory, which stays when the next run removes the
// original. Null is answered when the cursor is outside the list.
VekCurve* VekPtSur::GetCurve() {
  const VekCurve* curve = currentCurve_ >= 0 && currentCurve_ < GetNumberOfCurves()
                              ? curves_[static_cast<size_t>(currentCurve_)].Curve
                              : nullptr;
  if (!curve || !GetFactory()) return nullptr;
  VekCloneManager clone(GetFactory(), VekCloneManagerDuplicate, nullptr);
  clone.Add(curve);
  clone.Run();
  return static_cast<VekCurve*>(clone.ReadImage(curve));
}

int VekPtSur::GetNumberOfSurfaces() { return static_cast<int>(surfaces_.size()); }
bool VekPtSur::NextSurface() { return ++currentSurface_ < GetNumberOfSurfaces(); }

void VekPtSur::GetSurParam(VekSurParam& out) { out = GetAnswered().Param; }

VekPointOnSurface* VekPtSur::GetPointOnSurface() {
  if (VekReportIf(!GetFactory() || !surface_)) return nullptr;
  return GetFactory()->CreatePointOnSurface(GetSurParam(), const_cast<VekSurface*>(surface_));
}

double VekPtSur::GetDistance() { return GetRoot(GetAnswered().SquareDistance); }
// Every mark below -1 is answered as -1, the same as GetDistance gives.
double VekPtSur::GetSquareDistance() { return std::max(-1., GetAnswered().SquareDistance); }
double VekPtSur::GetMinDistance() { return std::sqrt(minSquareDistance_); }
int VekPtSur::GetSignature() { return GetAnswered().Signature; }
bool VekPtSur::IsAnInteriorSolution() { return isAnInteriorSolution_; }
int VekPtSur::GetDiagnostic() { return 0; }
bool VekPtSur::GetInteriorSolMode() { return InteriorSol; }

// --- Inputs

void VekPtSur::SetLimits(const VekSurLimits& limits) {
  limits_ = limits;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  if (!limits.IsEmpty() && (high[0] < low[0] || high[1] < low[1]))  // the same rectangle from another corner
    limits_.SetExtremities(std::min(low[0], high[0]), std::min(low[1], high[1]), std::max(low[0], high[0]),
                           std::max(low[1], high[1]));
  // Comes last because the reset record takes its place from the low corner of the new limits.
  ResetSolutions();
}

void VekPtSur::SetSurfaceBox(const VekMathBox& box) {
  ResetSolutions();
  boxMode_ = true;
  box_ = box;
}

void VekPtSur::UnsupportedCall() { (new VekGeoOpInError(12))->Throw(__FILE__, __LINE__); }

// Without a bound this is infinity in the scale of the model, not an error.
double VekPtSur::GetReach() const {
  return distanceBoundMode_ ? VekGetReach(maxDistanceBound_, *tolerance_) : VekMathInfinite * tolerance_->Scale();
}

// Solutions already held are not tested again; the bound counts for those added later.
void VekPtSur::SetMaxDistanceBound(double distance) {
  maxDistanceBound_ = distance;
  distanceBoundMode_ = true;
}

void VekPtSur::SetIsAnInteriorSolution(bool isInterior) { isAnInteriorSolution_ = isInterior; }

void VekPtSur::SetPoint(const VekMathPoint& point, const VekSurParam& start) {
  ResetSolutions();
  point_ = point;
  initMode_ = true;
  init_ = start;
}

void VekPtSur::SetPoint(const VekMathPoint& point) {
  ResetSolutions();
  // A start given with an earlier point would not suit this one, so it is no longer used.
  initMode_ = false;
  point_ = point;
}

void VekPtSur::SetPoint(const VekPoint* point) {
  // A missing point leaves the current one in place, but the solutions and the start are still
  // dropped.
  SetPoint(VekIsGiven(point) ? point->GetMathPoint() : VekMathPoint(point_));
}

// Goes through the setters because they also switch on the modes for box, bound and start. A box
// or bound that the other solver lacks is not cleared here. Surface and configuration are not
// copied, which lets a solver replace one built differently.
void VekPtSur::TakeInputsFrom(const VekPtSur& other) {
  BestSolution = other.BestSolution, InteriorSol = other.InteriorSol;
  FastMode = other.FastMode, ProjMode = other.ProjMode;
  SetLimits(other.limits_);
  if (other.boxMode_) SetSurfaceBox(other.box_);
  if (other.distanceBoundMode_) SetMaxDistanceBound(other.maxDistanceBound_);
  other.initMode_ ? SetPoint(other.point_, other.init_) : SetPoint(other.point_);
  std::copy(other.sortCriteria_, other.sortCriteria_ + 3, sortCriteria_);
}

// Each solution passes through AddSolution, so the bound and the merging of this solver apply to
// it. The other must be a different object, as the reset comes before the reading.
void VekPtSur::TakeSolutionsFrom(const VekPtSur& other) {
  ResetSolutions();
  for (int i = 0; i < other.nbPoints_; ++i) {
    const VekPtSurSolution& solution = other.solutions_[i];
    AddSolution(solution.Param, solution.SquareDistance, solution.Signature);
  }
  isAnInteriorSolution_ = other.isAnInteriorSolution_;
}

// --- For solvers

// Rounding moves the feet a little, except where a whole line or area of places is as good.
void VekPtSur::MoveOntoFoot(double* uv) const {
  // Takes Newton steps towards the place where the gap between point and surface is perpendicular
  // to both first derivatives. uv changes only at the very end, if the result is accepted.
  constexpr int kSteps = 5;
  double x[2] = {uv[0], uv[1]};
  const VekMathPoint start = surface_->EvalPoint(surface_->CreateParam(uv[0], uv[1]));
  for (int step = 0; step < kSteps; ++step) {
    const VekSurParam at = surface_->CreateParam(x[0], x[1]);
    VekMathVector su, sv, uu, cross, vv;
    const VekMathVector gap = surface_->EvalPoint(at) - point_;
    surface_->EvalFirstDeriv(at, su, sv), surface_->EvalSecondDeriv(at, uu, cross, vv);
    // f and g are the two products that must become 0, and a, b, c their derivatives. For the
    // plane (2u, v, 0), the point (4, 3, 5) and a start at (0, 0), a = 4, b = 0, c = 1, f = -8, g
    // = -3, so one step leads to (2, 3), the foot (4, 3, 0).
    const double a = su * su + gap * uu, b = su * sv + gap * cross, c = sv * sv + gap * vv, f = gap * su, g = gap * sv,
                 determinant = a * c - b * b;
    // The equations have no single answer here, and the division would fail; uv stays as it was.
    if (determinant == 0) return;
    x[0] -= (c * f - b * g) / determinant, x[1] -= (a * g - b * f) / determinant;
  }
  const VekSurParam found = surface_->CreateParam(x[0], x[1]);
  // The steps may run to another foot or off the surface, so a result is taken only within the
  // limits and at most one resolution from the start.
  if (limits_.IsContaining(found) && surface_->EvalPoint(found).DistanceTo(start) <= resolution_) std::copy_n(x, 2, uv);
}

// Without a current place the getters read the first record, so it must not keep that of the point before.
void VekPtSur::ResetSolutions() {
  nbPoints_ = 0;
  if (places_.GetSize() > 0) places_ = VekPlacesInSpace();
  // One before the first, so that NextPoint begins with solution 0.
  currentPoint_ = -1;
  minSquareDistance_ = GetUnreachedSquareDistance();
  solutions_[0] = VekPtSurSolution{limits_.GetLow()};
}

// Returns the first solution at the same place, or else their number. Among many, only those near by are asked.
int VekPtSur::FindSame(const VekSurParam& param) {
  constexpr int kFew = 50;
  constexpr double kReach = 2;  // resolutions: a solution may have been replaced by a better one beside it
  const auto isSame = [&](int i) {
    return VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), solutions_[i].Param, param, surface_,
                                        resolution_);
  };
  int first = nbPoints_;
  if (nbPoints_ <= kFew || !surface_) {
    // Setting first to i also ends the loop, as its condition then fails.
    for (int i = 0; i < first; ++i)
      if (isSame(i)) first = i;
    return first;
  }
  // Places are added only when a search needs them, and in the order of the solutions, so that an
  // index means the same in both lists.
  for (int i = static_cast<int>(places_.GetSize()); i < nbPoints_; ++i)
    places_.Add(surface_->EvalPoint(solutions_[i].Param));
  places_.VisitNear(surface_->EvalPoint(param), kReach * resolution_, [&](size_t i) {
    // The lowest index is kept whatever the order of the visits, as in the plain loop above.
    if (static_cast<int>(i) < first && isSame(static_cast<int>(i))) first = static_cast<int>(i);
  });
  return first;
}

void VekPtSur::AddSolution(const VekSurParam& param, double squareDistance, int signature) {
  // A solution beyond the bound does not count for the minimum distance either.
  if (IsBeyondBound(squareDistance)) return;
  minSquareDistance_ = std::min(minSquareDistance_, squareDistance);
  const VekPtSurSolution added{param, squareDistance, signature};
  // There is no comparison here: the last solution that passes the bound is the one that stays.
  if (BestSolution) {
    solutions_[0] = added;
    nbPoints_ = 1;
    return;
  }
  if (const int same = FindSame(param); same < nbPoints_) {
    // The nearer of two equal places wins, and the later one when they are equally far. Its entry
    // in places_ is not moved, which is why FindSame searches a little wider.
    if (solutions_[same].SquareDistance >= squareDistance) solutions_[same] = added;
    return;
  }
  // The first solution needs no vector. The second copies it into grown_ and makes room for 3,
  // then come 7 and 15. Resizing may move the records, so solutions_ must be set again each time.
  if (const size_t capacity = std::max<size_t>(1, grown_.size()); static_cast<size_t>(nbPoints_) == capacity) {
    if (grown_.empty()) grown_.push_back(first_);
    grown_.resize(2 * capacity + 1);
    solutions_ = grown_.data();
  }
  solutions_[nbPoints_++] = added;
}

// Takes over the curve: ForgetGeometry removes it from the factory.
void VekPtSur::AddCurve(VekCurve* curve, double squareDistance, int signature) {
  curves_.push_back({curve, squareDistance, signature});
}

// Only distance and signature are kept, not the surface; the null curve leaves ForgetGeometry
// nothing to remove.
void VekPtSur::AddSurface(const VekSurface*, double squareDistance, int signature) {
  surfaces_.push_back({nullptr, squareDistance, signature});
}

VekGeoOpTimer* VekPtSur::GetTimer() { return nullptr; }

void VekPtSur::SetSortCriteria(int k1, int k2, int k3) {
  sortCriteria_[0] = k1, sortCriteria_[1] = k2, sortCriteria_[2] = k3;
}

// Values that are equal within a tolerance have no strict order: but these exchanges end with any comparison.
void VekPtSur::Sort(const int keys[3]) {
  if (!keys) return VekOzmnull();
  // Half of a key selects u, v or the square distance, an odd key sorts downwards, and a negative
  // one ends the list. Keys 4, 0, -1 sort by growing distance and then by growing u.
  if (keys[0] < 0) return;
  const bool isScaled = GetOzmLevel(configuration_.Get(), "") >= VekOzmVersionLevel_XScale_Geometry_R27_SP3;
  const double same[] = {
      tolerance_->Epsg(), tolerance_->Epsg(),
      isScaled ? tolerance_->LengthFactor() * tolerance_->SquareScale() : tolerance_->SquareResolution()};
  const auto get = [](const VekPtSurSolution& solution, int component) {
    return component == 0   ? solution.Param.GetParamU()
           : component == 1 ? solution.Param.GetParamV()
                            : solution.SquareDistance;
  };
  const auto isBefore = [&](const VekPtSurSolution& a, const VekPtSurSolution& b) {
    for (int k = 0; k < 3 && keys[k] >= 0; ++k) {
      const int component = std::min(keys[k] / 2, 2);
      const double x = get(a, component), y = get(b, component);
      if (!VekIsEqual(x, y, same[component])) return keys[k] % 2 ? x > y : x < y;
    }
    // All keys agree within their tolerances, so the first one decides by its exact values.
    const double x = get(a, std::min(keys[0] / 2, 2)), y = get(b, std::min(keys[0] / 2, 2));
    return keys[0] % 2 ? x > y : x < y;
  };
  // The exchanges below would break the match of indices with solutions_, so the places are
  // dropped; FindSame fills them again when needed.
  places_ = VekPlacesInSpace();
  for (int i = 0; i < nbPoints_; ++i)
    for (int j = i + 1; j < nbPoints_; ++j)
      if (isBefore(solutions_[j], solutions_[i])) std::swap(solutions_[i], solutions_[j]);
}

// A null surface means the solver's own. If that is missing too, the answer is 0.
double VekPtSur::GetSquareDistanceAt(const VekSurParam& param, const VekSurface* surface) const {
  if (!surface) surface = surface_;
  if (surface) return point_.SquareDistanceTo(surface->EvalPoint(param));
  VekOzmnull();
  return 0;
}

double VekPtSur::GetSquareDistanceAt(double u, double v, const VekSurface* surface, VekSurParam* out) const {
  if (!surface) surface = surface_;
  const VekSurParam param = surface ? surface->CreateParam(u, v) : VekSurParam(u, v, nullptr);
  if (out) *out = param;
  return GetSquareDistanceAt(param, surface);
}
