/*
 * Carries an edge curve from its one or two surfaces over to surfaces that lie at an offset from
 * them. A run looks for a linear relation between the parameters of a surface and those of its
 * offset, sends the edge's parameter curves through it and ties the images together into a new
 * edge curve. An image keeps the parameter of the curve it comes from; translating parameters,
 * limits and orientation from the given edge to the result rests on this. Useful limits must be
 * set before the run, because the result is trimmed to them.
 */
#include "pelmora/intersection/VekEdgeCurveOffset.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCanonicalSurface.h"
#include "VekEdgeCurve.h"
#include "VekEdgeCurveGapUtil.h"
#include "VekEdgeCurveIterator.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInternalError.h"
#include "VekIntCurve.h"
#include "VekMapX.h"
#include "VekMathCombinationX.h"
#include "VekMathTransformation1D.h"
#include "VekMergedCurve.h"
#include "VekOffsetSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurveEquation.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekSimCurve.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekRaiseInput.h"

// Gives null for a missing offset, so that an absent second side passes through the delegating
// constructor.
static const VekSurface* GetReference(const VekOffsetSurface* offset) {
  return VekIsGiven(offset) ? offset->GetReferenceSurface() : nullptr;
}

VekEdgeCurveOffset::VekEdgeCurveOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekEdgeCurve* edgeCurve, const VekOffsetSurface* offset1,
                                       const VekOffsetSurface* offset2)
    : VekEdgeCurveOffset(factory, configuration, edgeCurve, GetReference(offset1), GetReference(offset2), offset1,
                         offset2) {}

VekEdgeCurveOffset::VekEdgeCurveOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekEdgeCurve* edgeCurve, const VekSurface* surface1,
                                       const VekSurface* surface2, const VekSurface* offset1, const VekSurface* offset2)
    : VekGeoOperator(factory),
      configuration_(configuration),
      edgeCurve_(const_cast<VekEdgeCurve*>(edgeCurve)),
      surfaces_{const_cast<VekSurface*>(surface1), const_cast<VekSurface*>(surface2)},
      offsets_{const_cast<VekSurface*>(offset1), const_cast<VekSurface*>(offset2)} {
  VekExtGeoOperator::SetConfig(this, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
  // The second side is optional, but only as a pair. With one half missing both become null, so
  // later code may test either of them.
  if (VekIsMissing(surfaces_[1], offsets_[1])) surfaces_[1] = offsets_[1] = nullptr;
  // Until SetUsefulLimits narrows them, the useful limits are those of the whole edge.
  if (!VekReportMissing(edgeCurve, surface1, offset1)) useful_ = edgeCurve->GetLimits();
}

VEK_CLASS_RECORD(VekEdgeCurveOffset, VekGeoOperator)

void VekEdgeCurveOffset::SetUsefulLimits(VekCrvLimits& limits) {
  constexpr double kMargin = 10;  // resolutions
  const int level = GetOzmLevel(configuration_.Get(), "VekEdgeCurveOffset::SetUsefulLimits");
  // Below this level the call changes nothing, and the run uses the whole edge.
  if (level < VekOzmVersionLevel_EdgeCurveOffset_UseLimits || VekReportMissing(GetFactory(), edgeCurve_)) return;
  const VekTolerance& tolerance = GetModelTolerance();
  const VekCrvLimits own = edgeCurve_->GetLimits();
  const double margin = kMargin * tolerance.Resolution(), low = limits.GetLowParam(), high = limits.GetHighParam();
  // Limits that have practically shrunk to one parameter are widened instead of refused: with both
  // ends at 5 and a margin of 0.01 they become 4.99 to 5.01, cut to the edge's own limits. The
  // caller's limits stay as they were in this case.
  if (std::fabs(high - low) < (std::fabs(high) + std::fabs(low) + tolerance.Scale()) * tolerance.RelativeEpsilon()) {
    useful_.SetToIntersection(VekCrvLimits(low - margin, high + margin, edgeCurve_->GetParamReference()), own);
    return;
  }
  // Limits may stick out of the edge by no more than the margin. What sticks out is then cut off,
  // also in the caller's object.
  if (!own.IsContaining(limits, margin)) VekGeometricObjectsInternalError::Raise("VekEdgeCurveOffset::SetUsefulLimits");
  limits.SetToIntersection(own);
  useful_ = limits;
}

// The return value is 0 in all cases; whether the run succeeded shows in result_ alone.
int VekEdgeCurveOffset::RunOperator() {
  result_ = nullptr;
  moved_.clear(), doubles_.clear();
  // A negative gap means that none was measured, and the dump then leaves it out.
  method_ = kNone, gap_ = -1;
  if (VekReportMissing(GetFactory(), edgeCurve_, surfaces_[0], offsets_[0])) return 0;
  const int level = GetOzmLevel(configuration_.Get(), "");
  const bool findsDoubles =
      level >= VekOzmVersionLevel_EdgeCurveOffset_Level1 && VekFatEdgeFixed(configuration_.Get(), 1) != 0;
  // Walks moved_ alone, because the entries of doubles_ point to the same images and would
  // otherwise be removed twice.
  const auto remove = [&] {
    for (const Moved& pair : moved_) GetFactory()->Remove(pair.moved);
    moved_.clear(), doubles_.clear();
  };
  try {
    Map maps[2];
    bool areFound[2] = {false, false}, isWhole = true;  // an edge with one of its curves missing would be another one
    VekEdgeCurveIterator members(edgeCurve_);
    members.SetLeafScan(1);
    members.SetRepetitions(0);
    // This filter is what allows the static_cast to VekPCurve in the loop.
    members.SetType(VekPCurve::kType);
    while (VekCurve* const member = members.Next()) {
      auto* const curve = static_cast<VekPCurve*>(member);
      const int side = curve->GetSurface() == surfaces_[0] ? 0 : curve->GetSurface() == surfaces_[1] ? 1 : -1;
      // Curves on neither of the two surfaces are passed over and do not count as a failure.
      if (side < 0) continue;
      if (const Moved* const twin = findsDoubles ? FindTwin(*curve) : nullptr) {
        // A double gets no image of its own. It shares that of its twin, so the new edge does not
        // carry the same curve twice.
        doubles_.push_back({curve, twin->moved});
        continue;
      }
      // The map is worked out at the first curve of a side and reused for the others, as it may
      // take several distance computations.
      if (!areFound[side]) maps[side] = FindMap(side), areFound[side] = true;
      VekPCurve* const image = maps[side] ? Move(*curve, side, maps[side]) : nullptr;
      isWhole = image != nullptr;
      if (!isWhole) break;
      // The first pair becomes the reference: Build relates the other curves to it, and Report
      // sends parameters through it.
      moved_.push_back({curve, image});
    }
    if (isWhole) Build();
  } catch (...) {
    remove();
    throw;
  }
  // On success the images stay in the factory, because the result is built on them.
  if (result_) return 0;
  remove();
  VekOzmnull();
  return 0;
}

// Returns a curve of the same surface that was already moved and runs in the same place, or null.
const VekEdgeCurveOffset::Moved* VekEdgeCurveOffset::FindTwin(const VekPCurve& curve) const {
  constexpr double kProbe = 0.33;  // no place where different curves are likely to meet
  VekCrvParam at;
  // The probe is set as a share of the edge's limits: on an edge from 0 to 10 it lies at 3.3.
  at.SetParam(kProbe, edgeCurve_->GetLimits());
  const auto locate = [&](const VekPCurve& on) {
    VekCrvParam param;
    // The curves of an edge may have different parameters, so the probe is translated for each
    // curve before the places are compared.
    edgeCurve_->GetEquivalentParam(at, edgeCurve_, &on, param);
    const VekSurParam place = on.GetSurParam(param);
    return place;
  };
  for (const Moved& pair : moved_)
    if (pair.given->GetSurface() == curve.GetSurface() &&
        VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), locate(*pair.given), locate(curve),
                                     curve.GetSurface(), GetModelTolerance().Resolution()))
      return &pair;
  return nullptr;
}

// How parameters of a surface lead to those of its offset: mostly they are the same. There is no map where the relation
// is not linear.
VekEdgeCurveOffset::Map VekEdgeCurveOffset::FindMap(int side) const {
  const VekSurface *const surface = surfaces_[side], *const offset = offsets_[side];
  const double resolution = GetModelTolerance().Resolution();
  // The plane is limited around the middle of the edge, because planes have no size of their own.
  const VekPCurve* const curve = edgeCurve_->GetPCurve(surface);
  // The sampled area starts as the box around the curve in the parameters of the surface.
  const VekSurLimits box = curve->GetBoxUV(curve->GetLimits());
  double low[2], high[2], least[2], most[2];
  box.GetExtremities(low[0], low[1], high[0], high[1]);
  surface->GetLimits().GetExtremities(least[0], least[1], most[0], most[1]);
  // Both directions get the larger extent, since a curve along one parameter has a box without
  // width. A box with u from 0 to 4 and v fixed at 2 becomes 0 to 4 in both, before the limits of
  // the surface cut it.
  const double size = std::max(high[0] - low[0], high[1] - low[1]);
  for (int k = 0; k < 2; ++k) {
    const double middle = 0.5 * (low[k] + high[k]);
    low[k] = std::max(middle - 0.5 * size, least[k]), high[k] = std::min(middle + 0.5 * size, most[k]);
  }
  const double along[2] = {high[0] - low[0], high[1] - low[1]};
  // Written with a negation so that NaN is refused, too. An edge shrunk to a point ends here as
  // well.
  if (!(along[0] > 0) || !(along[1] > 0)) return std::nullopt;

  std::optional<double> distance;
  const auto* const up =
      offset->IsATypeOf(VekOffsetSurface::kType) ? static_cast<const VekOffsetSurface*>(offset) : nullptr;
  const auto* const down =
      surface->IsATypeOf(VekOffsetSurface::kType) ? static_cast<const VekOffsetSurface*>(surface) : nullptr;
  // If one surface is defined as the offset of the other, the signed distance is known. Going back
  // from an offset of 3 to its reference gives -3.
  if (up && up->GetReferenceSurface() == surface) distance = up->GetOffset();
  if (!distance && down && down->GetReferenceSurface() == offset) distance = -down->GetOffset();
  // The order matters: the second place differs from the first in u alone and the third in v
  // alone, which the fit below relies on. The last two take no part in the fit and serve to check
  // it.
  constexpr double kPlaces[5][2] = {{0.05, 0.05}, {0.95, 0.05}, {0.05, 0.95}, {0.95, 0.95}, {0.45, 0.55}};
  VekMathPoint2D places[5];
  VekMathPoint images[5];
  for (int i = 0; i < 5; ++i) {
    places[i] = VekMathPoint2D(low[0] + kPlaces[i][0] * along[0], low[1] + kPlaces[i][1] * along[1]);
    const VekSurParam at = surface->CreateParam(places[i][0], places[i][1]);
    const VekMathPoint point = surface->EvalPoint(at);
    VekMathVector normal;
    // The normal gives the image directly. Without a known distance, or where there is no normal,
    // the nearest point on the offset takes its place.
    if (distance && surface->EvalNormal(at, normal)) {
      images[i] = point + normal * *distance;
      continue;
    }
    const std::unique_ptr<VekDistanceMinPtSur> nearest(
        VekCreateDistanceMin(GetFactory(), configuration_.Get(), point, offset, 0, VekSkillRunNow));
    if (!nearest->NextPoint()) return std::nullopt;
    images[i] = offset->EvalPoint(nearest->GetSurParam());
  }
  // Compares in space, not in parameters, so the tolerance is a length and two parameter pairs for
  // the same point count as equal.
  const auto holds = [&](const VekMathTransformation2D& map, double tolerance) {
    for (int i = 0; i < 5; ++i) {
      const VekMathPoint2D image = map * places[i];
      if (offset->EvalPoint(offset->CreateParam(image[0], image[1])).DistanceTo(images[i]) > tolerance) return false;
    }
    return true;
  };
  // Equal parameters are tried first, which spares the inversion of points.
  if (holds(VekMathTransformation2D(), resolution)) return VekMathTransformation2D();
  const VekSurface* const shape = offset->GetBasicSurface();
  if (!shape->IsATypeOf(VekPlane::kType) && !shape->IsATypeOf(VekCanonicalSurface::kType)) {
    // An approximated offset has the same parameters, too, but lies only roughly at its distance.
    constexpr double kRoughly = 100;  // resolutions
    // With a known distance the check is waived. Otherwise the images may miss by 100 resolutions,
    // which is 0.1 for a resolution of 0.001.
    if (distance || holds(VekMathTransformation2D(), kRoughly * resolution)) return VekMathTransformation2D();
  }
  double uv[3][2];
  for (int i = 0; i < 3; ++i) {
    VekSurParam at;
    // From here on the map is fitted to the parameters that the first three images have on the
    // offset.
    if (!offset->InvertPoint(images[i], at)) return std::nullopt;
    at.GetParams(uv[i][0], uv[i][1]);
  }
  // Let the places (1,1), (3,1) and (1,3) lead to (2,1), (6,1) and (2,3). Then du and dv are 2, a
  // = (6-2)/2 = 2, d = (3-1)/2 = 1, b and c are 0 and so are both shifts: u doubles and v stays.
  const double du = places[1][0] - places[0][0], dv = places[2][1] - places[0][1];
  const double a = (uv[1][0] - uv[0][0]) / du, c = (uv[1][1] - uv[0][1]) / du, b = (uv[2][0] - uv[0][0]) / dv,
               d = (uv[2][1] - uv[0][1]) / dv;
  // Stored by columns: the factors of u, then those of v, then the shifts. Move reads them back in
  // the same order.
  const double coefficients[6] = {
      a, c, b, d, uv[0][0] - a * places[0][0] - b * places[0][1], uv[0][1] - c * places[0][0] - d * places[0][1]};
  VekMathTransformation2D map;
  map.SetCoef(coefficients);
  // Three places determine the map, so a relation that is not linear shows at the other two.
  return holds(map, resolution) ? Map(map) : std::nullopt;
}

// The same curve on the offset, with the same parameter.
VekPCurve* VekEdgeCurveOffset::Move(const VekPCurve& curve, int side, const Map& map) const {
  const VekCrvLimits limits = curve.GetLimits();
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  VekMathTransformation1D onParams;
  VekPCurve* moved = curve.CreateTransformed(GetFactory(), offsets_[side], *map, onParams);
  double factor = 1, shift = 0;
  onParams.GetCoef(factor, shift);
  // A transformed curve whose parameter was scaled or shifted is of no use here, because Report
  // and Build take over parameter values unchanged. It is replaced by an equation in the old
  // parameter.
  if (moved && (factor != 1 || shift != 0)) {
    GetFactory()->Remove(moved);
    moved = nullptr;
  }
  if (!moved) {
    double c[6];
    map->GetCoef(c);
    const VekMathFunctionX* uv[2];
    curve.GetEquationUV(uv[0], uv[1]);
    // The new u is c[0] * u + c[2] * v + c[4], and the new v is c[1] * u + c[3] * v + c[5].
    const double rows[2][2] = {{c[0], c[2]}, {c[1], c[3]}};
    const VekMathCombinationX u(2, uv, rows[0], c[4]), v(2, uv, rows[1], c[5]);
    const VekCrvLimits whole = curve.GetMaxLimits();
    return GetFactory()->CreatePCurveEquation(&u, &v, low, high, whole.GetLowParam(), whole.GetHighParam(),
                                              offsets_[side]);
  }
  moved->SetLimits(VekCrvLimits(low, high, moved->GetParamReference()));
  return moved;
}

void VekEdgeCurveOffset::Build() {
  if (moved_.empty()) return;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory());
  if (moved_.size() == 1) {
    result_ = maker->CreateSimCurve(moved_[0].moved);
    method_ = kSimpleCurve;
  } else {
    std::vector<std::unique_ptr<VekMapX>> maps;
    std::vector<const VekMapX*> all;
    for (size_t i = 1; i < moved_.size(); ++i) {
      // Three curves need two maps, from the first to the second and from the first to the third.
      // They are made between the given curves and stay valid for the images, which have the same
      // parameters.
      maps.emplace_back(edgeCurve_->CreateMapX(moved_[0].given, moved_[i].given));
      // Leaves without a result, upon which RunOperator removes the images.
      if (!maps.back()) return;
      maps.back()->SetCurves(moved_[0].moved, moved_[i].moved);
      maps.back()->SetMaxGap(0);  // of the given curves
      all.push_back(maps.back().get());
    }
    const int count = static_cast<int>(all.size());
    // The result is of the same kind as the given edge, as far as intersection curves are
    // concerned.
    if (edgeCurve_->IsATypeOf(VekIntCurve::kType))
      result_ = maker->CreateIntCurve(count, all.data(), 0);
    else
      result_ = maker->CreateMergedCurve(count, all.data(), 0);
    method_ = kClone;
  }
  if (!result_) return;
  // Needs result_ to be set already, because the limits are translated into its parameters.
  VekCrvLimits limits = ReportUsefulLimits();
  if (limits.SetToIntersection(result_->GetMaxLimits()) == 0) result_->SetLimits(limits);
  // Measured anew on the images, after the limits are set, as the gap of the given curves says
  // nothing about them.
  gap_ = result_->ComputeMaxGap();
}

VekEdgeCurve* VekEdgeCurveOffset::CreateEdgeCurve() {
  // Runs on demand. After a run without a result, the next call tries again.
  if (!result_) Run();
  return result_;
}

// The way leads from the given edge to its first curve, with the same number to the image of that
// curve, and from there to the result. Without a result onResult is left untouched.
void VekEdgeCurveOffset::Report(const VekCrvParam& onGiven, VekCrvParam& onResult) const {
  if (VekReportMissing(edgeCurve_, result_) || moved_.empty()) return;
  VekCrvParam param;
  edgeCurve_->GetEquivalentParam(onGiven, edgeCurve_, moved_[0].given, param);
  const VekCrvParam same = moved_[0].moved->CreateParam(param.GetParam());
  result_->GetEquivalentParam(same, moved_[0].moved, result_, onResult);
}

VekCrvLimits VekEdgeCurveOffset::ReportUsefulLimits() const {
  VekCrvParam ends[2];
  Report(useful_.GetLow(), ends[0]), Report(useful_.GetHigh(), ends[1]);
  return VekCrvLimits(ends[0], ends[1], 1);
}

void VekEdgeCurveOffset::ReportPCurve(VekPCurve* given, VekPCurve*& moved) const {
  moved = nullptr;
  // For a double this finds the image of its twin, so two given curves may report the same one. A
  // curve that was not carried over gives null.
  for (const auto* const list : {&moved_, &doubles_})
    for (const Moved& pair : *list)
      if (pair.given == given && !moved) moved = pair.moved;
}

// Ends reported at 2 and 7 give 1, at 7 and 2 they give -1. Zero stands for ends that practically
// coincide and for a missing result.
short VekEdgeCurveOffset::GetRelativeOrientation() const {
  if (!edgeCurve_ || !result_) return 0;
  VekCrvParam ends[2];
  Report(useful_.GetLow(), ends[0]), Report(useful_.GetHigh(), ends[1]);
  const double epsg = GetModelTolerance().Epsg(), along = ends[1] - ends[0];
  return along > epsg ? 1 : along < -epsg ? -1 : 0;
}

VekEdgeCurveOffset::VekEdgeCurveOffsetDiag VekEdgeCurveOffset::CheckECOffset() const {
  if (VekReportIf(!result_)) return Unknown;
  const VekTolerance& tolerance = GetModelTolerance();
  const VekCrvLimits limits = ReportUsefulLimits();
  for (const Moved& pair : moved_) {
    VekCrvParam ends[2];
    result_->GetEquivalentParam(limits.GetLow(), result_, pair.moved, ends[0]);
    result_->GetEquivalentParam(limits.GetHigh(), result_, pair.moved, ends[1]);
    const VekCrvLimits own = pair.moved->GetLimits();
    // The threshold grows with the parameters of the curve, because rounding does so, too; the
    // scale keeps it above zero for limits near 0.
    const double size = std::fabs(own.GetLowParam()) + tolerance.Scale() + std::fabs(own.GetHighParam());
    if (std::fabs(ends[1] - ends[0]) <= size * tolerance.RelativeEpsilon()) return EqualExtremReportParams;
  }
  return Valid;
}

// --- Makers

VekEdgeCurveOffset* VekCreateEdgeCurveOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekEdgeCurve* edgeCurve, const VekOffsetSurface* offset1,
                                             const VekOffsetSurface* offset2, VekSkillValue skill) {
  // The second offset may be missing, but the factory, the edge and the first offset may not.
  if (!factory || VekIsMissing(edgeCurve, offset1))
    VekRaiseInput(VekGeoOpeInputError::FailingCreation, "CreateEdgeCurveOffset");
  return VekFinishOperator(new VekEdgeCurveOffset(factory, configuration, edgeCurve, offset1, offset2), skill);
}

// Here the caller names the base surfaces, so the offsets need not be of the type
// VekOffsetSurface.
VekEdgeCurveOffset* VekCreateEdgeCurveOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekEdgeCurve* edgeCurve, const VekSurface* surface1,
                                             const VekSurface* surface2, const VekSurface* offset1,
                                             const VekSurface* offset2, VekSkillValue skill) {
  if (!factory || VekIsMissing(edgeCurve, surface1, offset1))
    VekRaiseInput(VekGeoOpeInputError::FailingCreation, "CreateEdgeCurveOffset");
  return VekFinishOperator(
      new VekEdgeCurveOffset(factory, configuration, edgeCurve, surface1, surface2, offset1, offset2), skill);
}
