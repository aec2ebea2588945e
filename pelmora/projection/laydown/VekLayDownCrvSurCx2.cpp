/*
 * Lays curves down on a grid of surface cells, trying a few growing distances, and keeps the
 * outcome as stretches from which parameter curves are built on request. RunOperator checks the
 * inputs, copies the given grid and turns errors into a state. LayDown then tries to reuse inputs
 * that lie on the surfaces, adjusts the grid and handles the curves in turn. Their results share
 * one list in the order of the inputs, next to the reached distance and the farthest place. If one
 * curve fails, the whole list is dropped and the remaining curves are merely measured.
 */
#include "pelmora/projection/VekLayDownCrvSurCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCloneManager.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekLayDownResult.h"
#include "VekMultiSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekSurfaceDomainTools.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/framework/VekSwitchInteger.h"
#include "pelmora/intersection/VekCheckMultiSurface.h"
#include "pelmora/projection/VekProjectionCrvSurGen.h"

// given_ is filled when factory, curve and surface are all there; otherwise it stays empty and a
// later run ends as NoWay. The limits replace those of the curve itself.
VekLayDownCrvSurCx2::VekLayDownCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekCurve* curve, const VekCrvLimits& onCurve, VekSurface* surface,
                                         const VekSurLimits& onSurface)
    : VekLayDownCrvSur(factory), configuration_(configuration), curves_{curve}, limits_(onCurve) {
  if (factory && VekIsGiven(curve) && VekIsGiven(surface))
    given_ = std::make_unique<VekMultiSurface>(surface, onSurface);
  else
    VekOzmnull();
}

VekLayDownCrvSurCx2::VekLayDownCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         const VekListPtrVekCurve* curves, const VekMultiSurface* surfaces)
    : VekLayDownCrvSur(factory), configuration_(configuration) {
  if (VekReportIf(!factory || !curves || !surfaces)) return;
  // The list counts from 1 and curves_ from 0, so places reported to callers add 1 to the index.
  for (int i = 1; i <= curves->Size(); ++i) curves_.push_back((*curves)[i]);
  given_ = std::make_unique<VekMultiSurface>(*surfaces);
}

VekLayDownCrvSurCx2::~VekLayDownCrvSurCx2() = default;

// limits_ is set by the constructor for one curve; with a list, each curve brings its own limits.
// The pointer is not tested here, so a run must check its inputs first.
VekCrvLimits VekLayDownCrvSurCx2::GetLimits(size_t curve) const {
  return limits_ ? *limits_ : curves_[curve]->GetLimits();
}

void VekLayDownCrvSurCx2::ResetResults() {
  results_.clear();
  // Stands before the first result: GetCurve and GetInputCurveIndex refuse this index until the
  // caller moves on.
  current_ = -1;
}

// --- The run

int VekLayDownCrvSurCx2::RunOperator() {
  ResetResults();
  state_ = State::Done, laid_ = -1, farthest_ = {};
  const auto isGiven = [](const VekGeometry* object) { return VekIsGiven(object); };
  // Missing inputs are found before the limits of the curves are read, since that goes through
  // their pointers. An empty list of curves passes.
  bool isComplete = GetFactory() && given_ && std::all_of(curves_.begin(), curves_.end(), isGiven);
  for (int iu = 0; isComplete && iu < given_->GetNumberOfSurfacesU(); ++iu)
    for (int iv = 0; iv < given_->GetNumberOfSurfacesV(); ++iv) {
      VekSurLimits limits;
      isComplete = isComplete && isGiven(given_->GetSurface(iu, iv, limits));
      VekRequireFinite(*this, "VekSurLimits", limits);
    }
  if (!isComplete) {
    state_ = State::NoWay;
    VekOzmnull();
    return 0;
  }
  for (size_t i = 0; i < curves_.size(); ++i) VekRequireFinite(*this, "VekCrvLimits", GetLimits(i));
  if (allowed_) VekRequireFinite(*this, "LayDownDistance", *allowed_);
  // Later steps change the limits of cells, so they work on a copy. A second run then starts again
  // from the grid as it was given.
  surfaces_ = std::make_unique<VekMultiSurface>(*given_);
  try {
    LayDown();
  } catch (VekError::ThrowSmartPtr& error) {
    // Curves laid down before the error lose their results too, while farthest_ keeps what was
    // measured so far.
    ResetResults();
    state_ = State::Failed;
    // An error on the way means that there is no result. Only an interruption is passed on, to the caller who wanted
    // it.
    if (VekEndsTheRun(error.Get())) throw;
    Flush(error);
  }
  return 1;
}

void VekLayDownCrvSurCx2::LayDown() {
  // These switches are read once, in the first run that gets here, and keep their values for the
  // life of the process.
  static const bool returnsInputs = VekSwitchInteger("PosedLayDownMode") != 0;
  static const bool isDebugging = VekSwitchInteger("VekLayDownCrvSurDebug") != 0;
  static const bool checksInput = VekSwitchInteger("VekLayDownCrvSurCheckInput") != 0;
  const short level = GetOzmLevel(configuration_.Get(), "VekLayDownCrvSurCx2::RunOperator");
  // This comes before the grid is changed because it compares the inputs with given_. When it
  // succeeds, the state stays Done and no distance is tried.
  if ((returnsInputs || (keepsInputs_ && level >= VekOzmVersionLevel_LayDownCrvSur_ReturnInputCurve)) &&
      RunInputSolution())
    return;
  if (expandsDomain_) ExpandDomain();
  if (!SelectValidRevolutionPart()) {
    state_ = State::NoWay;
    return MeasureFrom(0);
  }
  std::vector<double> distances;
  // The list must stay ascending, as its last entry is used as the largest distance. With a
  // resolution of 0.001 it holds 0.001, 0.01, 0.1 and 1; an allowed distance of 5 is appended as a
  // fifth, one of 0.5 changes nothing.
  for (const double factor : {1, 10, 100, 1000}) distances.push_back(factor * GetFactory()->GetResolution());
  if (allowed_ && *allowed_ > distances.back()) distances.push_back(*allowed_);
  tried_ = distances.front();
  VekNearestOnSurfaces nearest(GetFactory(), configuration_.Get(), surfaces_.get());
  for (size_t i = 0; i < curves_.size(); ++i) {
    CheckInterrupt(static_cast<int>(i), static_cast<int>(curves_.size()));
    // The first curve that fails ends the run. Its predecessors have already entered their
    // distances in farthest_, so measuring goes on from this curve and not from the start.
    if (LayDownCurve(i, distances, nearest)) continue;
    tried_ = distances.back();
    ResetResults();
    return MeasureFrom(i);
  }
  // The grid is checked for the two switches alone; without them it counts as sound and the cost
  // is saved.
  const bool isSound =
      (!isDebugging && !checksInput) || VekCheckMultiSurface(surfaces_.get(), GetFactory(), configuration_.Get());
  if (isDebugging) {
    if (!CheckResultCurves()) Show();
    VekOzmOutput::GetOut() << "VekLayDownCrvSur : LayDown Distance is " << GetLayDownDistance() << "\n";
  }
  if (checksInput && !isSound) VekOzmOutput::GetOut() << "VekLayDownCrvSur : ERROR : MultiSurface is Invalid\n";
}

// Adds the results of one curve. A curve of no length has none.
bool VekLayDownCrvSurCx2::LayDownCurve(size_t curve, const std::vector<double>& distances,
                                       VekNearestOnSurfaces& nearest) {
  const VekCrvLimits limits = GetLimits(curve);
  // The length is taken in the parameter of the curve. Returning true lets the run go on, as such
  // a curve is no failure.
  if (limits.IsEmpty() || limits.GetHighParam() - limits.GetLowParam() <= GetModelTolerance().Epsg()) return true;
  VekLayDownPath path(GetFactory(), configuration_.Get(), surfaces_.get(), nearest, curves_[curve], limits,
                      {distances.back(), distances.back()});
  std::vector<VekLaidStretch> stretches;
  // The smallest distance that gives stretches wins. If 0.001 and 0.01 fail and 0.1 succeeds,
  // tried_ becomes 0.1, and a later curve that needs just 0.001 leaves it there.
  for (const double distance : distances) {
    stretches = path.Find(distance);
    if (stretches.empty()) continue;
    tried_ = std::max(tried_, distance);
    break;
  }
  DumpPointSets(stretches, curve);
  if (stretches.empty()) {
    const bool startsNear = path.GetStartDistance() <= distances.back();
    // NoStart is kept for a first curve whose start is farther away than the largest distance. If
    // the start is near enough but the way breaks off, or a later curve fails, the state is NoWay.
    state_ = curve == 0 && !startsNear ? State::NoStart : State::NoWay;
    return false;
  }
  for (VekLaidStretch& stretch : stretches) {
    laid_ = std::max(laid_, stretch.distance);
    if (stretch.distance > farthest_.distance)
      farthest_ = {stretch.distance, static_cast<int>(curve) + 1, stretch.iu, stretch.iv};
    // A stretch that is a mere place has counted for the distances above, but no curve can be made
    // from it.
    if (stretch.isPlace) continue;
    auto result = std::make_unique<Result>();
    VekSurLimits unused;
    result->curve = static_cast<int>(curve);
    result->surface = surfaces_->GetSurface(stretch.iu, stretch.iv, unused);
    // The stretch is moved out of the local list, so its distance and cell are read before this.
    result->stretch = std::move(stretch);
    results_.push_back(std::move(result));
  }
  return true;
}

// How far the curves are that were not laid down.
void VekLayDownCrvSurCx2::MeasureFrom(size_t curve) {
  VekNearestOnSurfaces nearest(GetFactory(), configuration_.Get(), surfaces_.get());
  for (size_t i = curve; i < curves_.size(); ++i) {
    CheckInterrupt(static_cast<int>(i), static_cast<int>(curves_.size()));
    const VekNearestPlace found = nearest.FindFarthest(curves_[i], GetLimits(i));
    // A distance that is not finite names no usable place. A smaller one leaves the farthest place
    // found so far, also one from a curve that was laid down.
    if (std::isfinite(found.distance) && found.distance > farthest_.distance)
      farthest_ = {found.distance, static_cast<int>(i) + 1, found.iu, found.iv};
  }
}

// --- Inputs that lie on the surfaces already

VekPCurve* VekLayDownCrvSurCx2::FindPCurveOnSurfaces(VekCurve* curve) const {
  // Surfaces are compared by pointer, so an equal surface that is another object does not count. A
  // null image ends the loop at once and gives false.
  const auto isOnCell = [&](const VekPCurve* image) {
    for (int iu = 0; image && iu < given_->GetNumberOfSurfacesU(); ++iu)
      for (int iv = 0; iv < given_->GetNumberOfSurfacesV(); ++iv) {
        VekSurLimits unused;
        if (given_->GetSurface(iu, iv, unused) == image->GetSurface()) return true;
      }
    return false;
  };
  const auto asPCurve = [](VekCurve* one) {
    return one->IsATypeOf(VekPCurve::kType) ? static_cast<VekPCurve*>(one) : nullptr;
  };
  if (!curve->IsATypeOf(VekEdgeCurve::kType)) {
    VekPCurve* const image = asPCurve(curve);
    return isOnCell(image) ? image : nullptr;
  }
  const auto* const edge = static_cast<const VekEdgeCurve*>(curve);
  // Members are asked for in turn, starting from null, and the first one on a cell is taken even
  // if others would fit.
  for (VekCurve* member = edge->GetNextCurve(nullptr); member; member = edge->GetNextCurve(member))
    if (VekPCurve* const image = asPCurve(member); isOnCell(image)) return image;
  return nullptr;
}

VekCrvLimits VekLayDownCrvSurCx2::GetInputLimits(VekCurve* curve, const VekPCurve* image) const {
  const VekCrvLimits limits = limits_ ? *limits_ : curve->GetLimits();
  // Where the two differ, the image was found inside an edge curve; the cast below relies on that.
  if (curve == image) return limits;
  VekCrvParam ends[2];
  const auto* const edge = static_cast<const VekEdgeCurve*>(curve);
  // The ends are carried over from the edge curve to its member. If either can not be converted,
  // the full limits of the member are used.
  if (edge->GetEquivalentParam(limits.GetLow(), curve, image, ends[0]) != 0 ||
      edge->GetEquivalentParam(limits.GetHigh(), curve, image, ends[1]) != 0)
    return image->GetLimits();
  return VekCrvLimits(ends[0], ends[1], 1);
}

// The inputs are taken as results together or not at all. They are gathered in a local list, so a
// false on the way leaves results_ untouched for the full lay-down.
bool VekLayDownCrvSurCx2::RunInputSolution() {
  const short level = GetOzmLevel(configuration_.Get(), "VekLayDownCrvSurCx2::RunInputSolution");
  const auto isConic = [](const VekCurve* curve) {
    return curve && (curve->IsATypeOf(VekPCircle::kType) || curve->IsATypeOf(VekPEllipse::kType));
  };
  // An edge curve counts as one when it is one on either side.
  const auto hasConicIn = [&](const VekCurve* curve) {
    if (!curve->IsATypeOf(VekEdgeCurve::kType)) return isConic(curve);
    const auto* const edge = static_cast<const VekEdgeCurve*>(curve);
    const VekCurve* const first = edge->GetNextCurve(nullptr);
    // Just the first two members are looked at, and either may be missing.
    return isConic(first) || (first && isConic(edge->GetNextCurve(first)));
  };
  bool hasConic = false;
  std::vector<std::unique_ptr<Result>> inputs;
  for (size_t i = 0; i < curves_.size(); ++i) {
    VekCurve* const curve = curves_[i];
    VekPCurve* const image = FindPCurveOnSurfaces(curve);
    if (!image) return false;
    hasConic = hasConic || hasConicIn(curve) || isConic(image);
    auto input = std::make_unique<Result>();
    input->curve = static_cast<int>(i), input->surface = image->GetSurface();
    input->input = image, input->onInput = GetInputLimits(curve, image);
    // The ends are tested against the limits of the surface itself, not those of its cell in the
    // grid.
    if (level >= VekOzmVersionLevel_LayDownCrvSur_ReturnInputCurve)
      for (const VekCrvParam& end : {input->onInput.GetLow(), input->onInput.GetHigh()}) {
        const VekSurParam place = image->GetSurParam(end);
        if (!image->GetSurface()->GetLimits().IsContaining(place, GetModelTolerance().Epsg())) return false;
      }
    inputs.push_back(std::move(input));
  }
  // From this level on, one conic among the curves is enough for all: two lines and a circle are
  // returned as they are, while three lines go through the full lay-down. Below it the kind of
  // curve does not matter.
  if (!hasConic && level >= VekOzmVersionLevel_LayDownCrvSur_ReturnInputCurve) return false;
  results_ = std::move(inputs);
  // The images are the inputs themselves, so no distance is measured and both values are set to
  // zero.
  laid_ = farthest_.distance = 0;
  return true;
}

// --- The surfaces

void VekLayDownCrvSurCx2::ExpandDomain() {
  const int n[2] = {surfaces_->GetNumberOfSurfacesU(), surfaces_->GetNumberOfSurfacesV()};
  // Whether the grid is closed is read before its cells are set again and put back at the end, so
  // that new limits do not alter it.
  const int closed[2] = {surfaces_->IsC0ClosedU(), surfaces_->IsC0ClosedV()};
  VekSurLimits limits;
  const VekSurface* const first = surfaces_->GetSurface(0, 0, limits);
  // The surface of the first cell decides for the whole grid.
  if (!first->IsATypeOf(VekNurbsSurfaceType)) return;
  double most[4], own[4];
  first->GetMaxLimits().GetExtremities(most[0], most[1], most[2], most[3]);
  for (int iu = 0; iu < n[0]; ++iu)
    for (int iv = 0; iv < n[1]; ++iv) {
      VekSurface* const surface = surfaces_->GetSurface(iu, iv, limits);
      limits.GetExtremities(own[0], own[1], own[2], own[3]);
      // Sides 0 and 2 are the low and high U, 1 and 3 the low and high V, so side % 2 is the
      // direction. In a grid of 1 by 3 cells that is open in U, sides 0 and 2 move out to the
      // largest limits; the V limits stay, because widened cells would overlap their neighbours.
      for (int side = 0; side < 4; ++side)
        if (n[side % 2] == 1 && !closed[side % 2]) own[side] = most[side];
      surfaces_->SetSurface(iu, iv, surface,
                            VekSurLimits(own[0], own[1], own[2], own[3], surface->GetParamReference()));
    }
  surfaces_->SetClosedU(closed[0]), surfaces_->SetClosedV(closed[1]);
}

namespace {

// The parts of a cell round its low and its high corner on which a surface of revolution does not fold.
struct Parts {
  VekSurLimits low, high;
};

}  // namespace

// A surface of revolution whose profile crosses the axis has two parts that meet in one circle or point, and curves are
// laid down on one of them. False when the grid can not be reduced to one.
bool VekLayDownCrvSurCx2::SelectValidRevolutionPart() {
  const VekTolerance& tolerance = GetModelTolerance();
  const double resolution = tolerance.Resolution();
  VekSoftwareConfiguration* const configuration =
      GetOzmLevel(configuration_.Get(), "VekLayDownCrvSurCx2::SelectValidRevolutionPart") >=
              VekOzmVersionLevel_GetSurfaceValidMaxBoxWithConfig_GEO
          ? configuration_.Get()
          : nullptr;
  const auto split = [&](const VekSurface* surface, const VekSurLimits& limits) {
    Parts parts;
    GetSurfaceValidMaxBox(GetFactory(), surface, limits.GetLow(), parts.low, nullptr, 0, configuration);
    GetSurfaceValidMaxBox(GetFactory(), surface, limits.GetHigh(), parts.high, nullptr, 0, configuration);
    // The boxes are cut back to the cell, so a part does not reach into a neighbour. Either can
    // become empty.
    parts.low.SetToIntersection(limits), parts.high.SetToIntersection(limits);
    return parts;
  };
  const auto getWidth = [](const VekSurLimits& limits) {
    return limits.GetHigh().GetParamU() - limits.GetLow().GetParamU();
  };
  const int nU = surfaces_->GetNumberOfSurfacesU(), nV = surfaces_->GetNumberOfSurfacesV();
  if (nU > 1 && nV > 1) return true;
  std::vector<Parts> cells;
  // One direction has a single cell here, so one index runs along the other: in a grid of 1 by 3
  // it visits (0, 0), (0, 1) and (0, 2).
  for (int i = 0; i < nU * nV; ++i) {
    VekSurLimits limits;
    const VekSurface* const surface = surfaces_->GetSurface(nU > 1 ? i : 0, nU > 1 ? 0 : i, limits);
    const bool isRevolution = surface->IsATypeOf(VekRevolutionSurfaceType);
    // With one cell in U, a surface of another kind leaves the grid as it is. Past this point
    // cells therefore has one entry for each iv, and the choice below uses iv as its index.
    if (!isRevolution && nU == 1) return true;
    if (!isRevolution) continue;
    cells.push_back(split(surface, limits));
    Parts& parts = cells.back();
    if (nU == 1) continue;
    if (parts.low.IsEmpty() || parts.high.IsEmpty()) continue;
    // A cell that ends on the axis has one part only.
    if (getWidth(parts.low) < resolution || getWidth(parts.high) < resolution) continue;
    VekSurLimits common;
    common.SetToIntersection(parts.low, parts.high);
    // Parts from 0 to 2 and from 2 to 5 share the single value 2, a width of 0, so the cell has
    // two real parts and the row is refused. Where both parts are the full cell from 0 to 5, the
    // common width is 5 and the cell is accepted.
    if (!common.IsEmpty() && std::fabs(getWidth(common)) < resolution) return false;
  }
  if (nU > 1 || curves_.empty()) return true;
  for (const Parts& parts : cells) {
    if (parts.low.IsEmpty() || parts.high.IsEmpty() || getWidth(parts.low) < resolution ||
        getWidth(parts.high) < resolution)
      return true;
    const double end = parts.low.GetHigh().GetParamU(), start = parts.high.GetLow().GetParamU();
    // A choice makes sense only if all cells split at the same U. Parts from 0 to 2 and from 2 to
    // 5 in each cell pass; a cell whose parts both run from 0 to 5 has end 5 and start 0, and the
    // grid stays whole.
    if (std::fabs(start - end) >= resolution || std::fabs(cells.front().high.GetLow().GetParamU() - end) >= resolution)
      return true;
  }
  // The part nearest to the first curve: to its middle, or to an end where that is as near to both.
  const VekCrvLimits onCurve = GetLimits(0);
  for (const double share : {0.5, 0., 1.}) {
    VekCrvParam at;
    at.SetParam(share, onCurve.GetLow(), onCurve.GetHigh());
    double best = HUGE_VAL;
    bool isLow = false, isClear = true;
    for (int iv = 0; iv < nV && isClear; ++iv) {
      VekSurLimits unused;
      VekSurface* const surface = surfaces_->GetSurface(0, iv, unused);
      const Parts& parts = cells[static_cast<size_t>(iv)];
      const auto measure = [&](const VekSurLimits& part) {
        VekMultiSurface cell(surface, part);
        return VekNearestOnSurfaces(GetFactory(), configuration_.Get(), &cell)
            .Find(curves_[0]->EvalPoint(at), nullptr)
            .distance;
      };
      const double low = measure(parts.low), high = measure(parts.high);
      // Distances that differ by no more than rounding do not decide, for instance 4 and 4. One
      // such cell is enough to move on to the next point of the curve.
      isClear = std::fabs(low - high) >= (std::max(low, high) + tolerance.Scale()) * tolerance.RelativeEpsilon();
      // The nearest cell decides for the grid. With 3 and 5 for low and high in the first cell and
      // 4 and 2 in the second, best goes from 3 to 2 and the high part is taken.
      if (std::min(low, high) < best) best = std::min(low, high), isLow = low <= high;
    }
    if (!isClear) continue;
    // Each cell gets the same side, as a mix would tear the grid apart at the axis.
    for (int iv = 0; iv < nV; ++iv) {
      VekSurLimits unused;
      VekSurface* const surface = surfaces_->GetSurface(0, iv, unused);
      surfaces_->SetSurface(0, iv, surface, isLow ? cells[size_t(iv)].low : cells[size_t(iv)].high);
    }
    return true;
  }
  // None of the three points told the parts apart, so the grid keeps both.
  return true;
}

// --- Results

VekPCurve* VekLayDownCrvSurCx2::GetCurve(VekSurface*& support, VekCrvLimits& limits) {
  // The image is built at the first request and stored in the result, so asking again gives the
  // same curve and no second one in the factory.
  if (VekReportIf(current_ < 0 || current_ >= GetNumberOfCurves())) return nullptr;
  Result& result = *results_[static_cast<size_t>(current_)];
  const VekLaidStretch& stretch = result.stretch;
  if (!result.image && result.input) {
    VekCloneManager clones(GetFactory(), VekCloneManagerDuplicate, configuration_.Get());
    // The surface is entered as its own counterpart, to keep the duplicate on the support of the
    // input.
    clones.Add(result.surface, result.surface);
    clones.Add(result.input);
    clones.Run();
    result.image = static_cast<VekPCurve*>(clones.ReadImage(result.input));
    if (result.image)
      result.image->SetLimits(
          VekCrvLimits(result.onInput.GetLowParam(), result.onInput.GetHighParam(), result.image->GetParamReference()));
  } else if (!result.image) {
    result.image = stretch.CreateCurve(GetFactory(), result.surface);
  }
  if (VekReportIf(!result.image)) return nullptr;
  support = result.image->GetSurface();
  limits = result.image->GetLimits();
  return result.image;
}

int VekLayDownCrvSurCx2::GetInputCurveIndex() const {
  return current_ < 0 || current_ >= GetNumberOfCurves() ? -1 : results_[static_cast<size_t>(current_)]->curve;
}

double VekLayDownCrvSurCx2::GetMaxDistance(int& curve, int& iu, int& iv) const {
  curve = farthest_.curve, iu = farthest_.iu, iv = farthest_.iv;
  return farthest_.distance;
}

// With NoStart this is the largest distance that was tried, in vain, and after an error it is -1.
// With NoWay it covers the curves that were laid down before the failing one.
double VekLayDownCrvSurCx2::GetLayDownDistance(int& first, int& second) const {
  first = second = 0;
  return state_ == State::NoStart ? tried_ : state_ == State::Failed ? -1 : laid_;
}

// The state is not looked at, so a value from an incomplete run can come back here.
double VekLayDownCrvSurCx2::GetLayDownDistance(int& index) const {
  index = 0;
  return laid_;
}

// Stricter than the other two: whatever the reason, a run that is not Done gives -1.
double VekLayDownCrvSurCx2::GetLayDownDistance() const { return state_ == State::Done ? laid_ : -1; }
