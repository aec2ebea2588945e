// Finds which canonical surface a surface is in truth. Here: the options and the results.

#include "pelmora/recognition/VekSurfaceToCanonic.h"

#include <algorithm>

#include "VekCanonicShape.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
#include "VekProcOffsetSurface.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekSurfaceToCanonic_Samples.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/framework/VekRequireFinite.h"

// Decides whether surfaces are planes, cylinders, cones, spheres or tori within a tolerance, and
// keeps the canonical surface found, if possible with a map between the parameters. RunOperator
// hands each input to Recognise, which tries one kind chosen by the type of the surface or, if
// there are requests, goes through them in a fixed order. The result, its ownership and its map
// belong together and are reset together by Forget, before each input and at the end. Of a list,
// only the result of the last surface remains, after all have proved to lie in one plane.
// CheckResult measures that result afresh against the last input.
VEK_CLASS_RECORD(VekSurfaceToCanonic, VekGeoOperator)

VekSurfaceToCanonic::VekSurfaceToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         double tolerance)
    : VekGeoOperator(factory),
      tolerance_(tolerance == 0 && factory ? factory->GetResolution() : tolerance),
      configuration_(configuration) {
  if (!factory) VekOzmnull();
}

VekSurfaceToCanonic::VekSurfaceToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekSurface* surface, double tolerance)
    : VekSurfaceToCanonic(factory, configuration, tolerance) {
  // A null surface is stored too, with default limits; RunOperator refuses to work on it.
  inputs_.push_back({surface, surface ? surface->GetLimits() : VekSurLimits()});
  if (!surface) VekOzmnull();
}

VekSurfaceToCanonic::VekSurfaceToCanonic(VekGeoFactory* factory, VekSurface* surface, double tolerance)
    : VekSurfaceToCanonic(factory, nullptr, surface, tolerance) {}

VekSurfaceToCanonic::VekSurfaceToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekListPtrVekSurface* surfaces, double tolerance)
    : VekSurfaceToCanonic(factory, configuration, tolerance) {
  isList_ = true;
  if (VekReportIf(!surfaces)) return;
  for (int i = 1; i <= surfaces->Size(); ++i) {
    // Null entries keep their place, so that the positions still match those in SetListOfLimits.
    VekSurface* const surface = VekGivenOrNull((*surfaces)[i]);
    inputs_.push_back({surface, surface ? surface->GetLimits() : VekSurLimits()});
  }
}

VekSurfaceToCanonic::~VekSurfaceToCanonic() { Forget(); }

// Removes the result only while it belongs to the operator. It does not once GetSurface has given
// it out, nor when it is the input surface itself.
void VekSurfaceToCanonic::Forget() {
  if (result_ && ownsResult_) GetFactory()->Remove(result_);
  result_ = nullptr;
  ownsResult_ = isMapped_ = false;
  map_ = VekMathTransformation2D();
}

// The lists count from 1 and the inputs from 0, so limits 1 go to input 0. Surplus limits are
// ignored, and a null entry leaves the surface its own limits.
void VekSurfaceToCanonic::SetListOfLimits(const VekListPtrVekSurLimits& limits) {
  for (int i = 1; i <= limits.Size() && i <= static_cast<int>(inputs_.size()); ++i)
    if (limits[i]) inputs_[i - 1].limits = *limits[i];
}

// Replaces all earlier requests by one. As requests are then set, Recognise goes by them and no
// longer by the type of the surface.
void VekSurfaceToCanonic::SetGeometricRecognition() {
  requests_ = kIsoCylinder;
  recognisesCylinders_ = wantsMapping_ = false;
}

// For a single surface 1 means only that the run took place, so the result may still be null. For
// a list of several, 0 also means that they do not share a plane.
int VekSurfaceToCanonic::RunOperator() {
  Forget();
  if (!GetFactory() ||
      std::any_of(inputs_.begin(), inputs_.end(), [](const Input& input) { return !VekIsGiven(input.surface); })) {
    VekOzmnull();
    return 0;
  }
  for (const Input& input : inputs_) VekRequireFinite(*this, "VekSurLimits", input.limits);
  VekMathPlane common;
  for (const Input& input : inputs_) {
    const bool isFirst = &input == inputs_.data();
    // Drops the plane of the surface before, which has already been compared; otherwise it would
    // stay behind in the factory.
    Forget();
    Recognise(input);
    // The number of inputs decides, so a list of one may end in any kind of surface, just like a
    // single one.
    if (inputs_.size() == 1) return 1;
    // Surfaces in a list lie in one plane, or there is no answer.
    const VekSurface* const basic = result_ ? result_->GetBasicSurface() : nullptr;
    if (!basic || !basic->IsATypeOf(VekPlaneType)) {
      Forget();
      return 0;
    }
    VekMathPlane plane;
    static_cast<const VekPlane*>(basic)->GetPlane(plane);
    // All later surfaces are compared with the plane of the first, not with their neighbour, so
    // small differences cannot add up along the list.
    if (isFirst) common = plane;
    bool isSame = true;
    // The ratios are (0, 0), (0.5, 0.25) and (1, 1). Squaring the second keeps the three places
    // off one line in the parameters; on a line they would not notice a tilt about it.
    for (const double ratio : {0., 0.5, 1.}) {
      VekSurParam place;
      place.SetParam(ratio, ratio * ratio, input.limits);
      isSame &= common.DistanceTo(input.surface->EvalPoint(place)) <= 2 * tolerance_;
    }
    // The distances alone say little about a small patch: at a tolerance of 0.01, one that is 0.1
    // wide could be tilted by more than 20 degrees and still pass. Either sense of the normal will
    // do.
    if (!isSame || !common.GetNormal().IsParallel(plane.GetNormal(), GetFactory()->GetResolution(1))) {
      Forget();
      return 0;
    }
  }
  return 1;
}

void VekSurfaceToCanonic::Recognise(const Input& input) {
  // Any rule request has the straight direction determined first; request 2 wants nothing else and
  // ends there.
  if (ruleRequest_ != 0) ruleDirection_ = IsRuledSurface(input.surface, input.limits, tolerance_);
  if (ruleRequest_ == 2) return;
  if (requests_ != 0) {
    RecogniseByRequest(input);
    return;
  }
  // The type is judged on the basic surface, but samples are taken from the input with its own
  // limits.
  const VekSurface& basic = *input.surface->GetBasicSurface();
  // Without requests there is one candidate at most: a plane for a NURBS surface or, from a
  // certain level on, its offset, and a cylinder for a surface of revolution. Any other type
  // leaves no result.
  int kind = VekCanonicShape::kNone;
  if (basic.IsATypeOf(VekNurbsSurfaceType)) kind = VekCanonicShape::kPlane;
  if (basic.IsATypeOf(VekRevolutionSurfaceType) && recognisesCylinders_) kind = VekCanonicShape::kCylinder;
  if (basic.IsATypeOf(VekProcOffsetSurfaceType) &&
      GetOzmLevel(configuration_.Get(), "") >= VekOzmVersionLevel_SurfaceToCanonic_RunOneSurface_ProcOffset &&
      static_cast<const VekProcOffsetSurface&>(basic).GetReferenceSurface()->IsATypeOf(VekNurbsSurfaceType))
    kind = VekCanonicShape::kPlane;
  if (kind == VekCanonicShape::kNone) return;
  const Samples coarse = Samples::MakeCoarse(*input.surface, input.limits);
  TryShape(input, coarse, {}, kind, 0, kind == VekCanonicShape::kPlane);
  // Can only withdraw a map, not claim one that the trial did not find.
  isMapped_ &= wantsMapping_;
}

// Returns whether the caller wants a surface that is canonical already. Older levels accept fewer kinds.
bool VekSurfaceToCanonic::IsWanted(const VekSurface& canonic) const {
  const int level = GetOzmLevel(configuration_.Get(), "");
  int counts = 0;
  switch (canonic.GetType()) {
    case VekPlaneType:
      counts = kIsoPlane | kPlane;
      break;
    case VekCylinderType:
      counts = kIsoCylinder | (level >= VekOzmVersionLevel_SurfToCan_CylLogicDetection ? kCylinder : 0);
      break;
    case VekConeType:
      counts = kIsoCone;
      break;
    case VekTorusType:
      counts = level >= VekOzmVersionLevel_SurfToCan_TorusLogicDetection ? kTorus : 0;
      break;
    case VekSphereType:
      counts = level >= VekOzmVersionLevel_SurfaceToCanonic_RunIsoSurface_Sphere ? kIsoSphere : 0;
      break;
    default:
      break;
  }
  // One common bit is enough. A cylinder, for example, meets kIsoCylinder at every level, but
  // kCylinder only from a certain level on.
  return (requests_ & counts) != 0;
}

void VekSurfaceToCanonic::RecogniseByRequest(const Input& input) {
  const VekSurface& basic = *input.surface->GetBasicSurface();
  if (basic.IsATypeOf(VekPlaneType) || basic.IsATypeOf(VekCanonicalSurfaceType)) {
    // A surface that is canonical but of an unwanted kind ends the search; it is not tried as
    // another kind.
    if (!IsWanted(basic)) return;
    // The input itself is the answer. Ownership stays off since Forget, so the caller's surface is
    // not removed with the operator.
    result_ = input.surface;
    isMapped_ = true;
    return;
  }
  // Skipped if there is a rule request, because Recognise has then found the direction already.
  if (ruleRequest_ == 0 && requests_ & (kIsoPlane | kIsoCylinder | kIsoCone | kCylinder | kIsoSphere))
    ruleDirection_ = IsRuledSurface(input.surface, input.limits, tolerance_);
  const Samples coarse = Samples::MakeCoarse(*input.surface, input.limits);
  const VekCanonicShape known = VekCanonicShape::Read(basic, tolerance_);
  // The order decides when several kinds fit, since the first success ends the search: with
  // kIsoCylinder and kTorus both requested, the cylinder is tried first. The plane stands twice
  // because its two requests have different rank.
  static constexpr struct {
    int requests, kind;
  } kOrder[] = {{kIsoSphere, VekCanonicShape::kSphere},
                {kIsoPlane, VekCanonicShape::kPlane},
                {kIsoCylinder | kCylinder, VekCanonicShape::kCylinder},
                {kIsoCone, VekCanonicShape::kCone},
                {kPlane, VekCanonicShape::kPlane},
                {kNoIsoCylinder, VekCanonicShape::kCylinder},
                {kNoIsoTorus | kTorus, VekCanonicShape::kTorus}};
  // Older levels look for tori, and for cylinders with slanting lines, only in fillets.
  const bool isFillet = basic.IsATypeOf(VekGenericFilletType);
  const int allowed = isFillet || GetOzmLevel(configuration_.Get(), "") >= VekOzmVersionLevel_Sweep_TorusDetection
                          ? ~0
                          : ~(kNoIsoCylinder | kNoIsoTorus | kTorus);
  // Only the bits that are requested, belong to this row and are allowed at this level are passed
  // on to the trial.
  for (const auto& [requests, kind] : kOrder)
    if (const int own = requests_ & requests & allowed; own != 0 && TryShape(input, coarse, known, kind, own, false))
      return;
}

// Measures the greatest distance between the last input and the result. The gap is 0 without a
// result, too, so the returned value has to be looked at as well.
int VekSurfaceToCanonic::CheckResult(double& maxGap) {
  maxGap = 0;
  if (!result_) return 0;
  const Samples samples = Samples::MakeFine(*inputs_.back().surface, inputs_.back().limits);
  for (int j = 0; j < samples.nV; ++j)
    for (int i = 0; i < samples.nU; ++i) {
      const VekMathPoint& point = samples.points[samples.At(i, j)].place;
      // With a map, each sample is compared with the point at its mapped parameters. This is
      // stricter than the distance to the surface: a point that lies on it but at another
      // parameter counts as a gap.
      if (isMapped_) {
        const VekMathPoint2D image = map_ * VekMathPoint2D(samples.u[i], samples.v[j]);
        maxGap = std::max(maxGap, point.DistanceTo(result_->EvalPoint(result_->CreateParam(image[0], image[1]))));
        continue;
      }
      // Without a map the nearest point has to be searched, with one operator per sample that is
      // deleted at once.
      const std::unique_ptr<VekDistanceMinPtSur> distance(
          VekCreateDistanceMin(GetFactory(), configuration_.Get(), point, result_, 1, VekSkillRunNow));
      maxGap = std::max(maxGap, distance->GetDistance());
    }
  return maxGap <= tolerance_;
}

int VekSurfaceToCanonic::CheckResult() {
  VekOzmOutput& out = VekOzmOutput::GetOut();
  out << "\nVekSurfaceToCanonic :\n";
  if (!result_) {
    out << " No Result computed. \n\n";
    return 0;
  }
  const VekSurface& input = *inputs_.back().surface;
  double gap;
  const int answer = CheckResult(gap);
  out << " Checking result " << result_->IsA() << "_" << result_->GetPersistentTag() << "\n from input surface "
      << input.IsA() << "_" << input.GetPersistentTag() << "\n\n"
      << (answer ? " Test SUCCEDED with maximum gap " : " Test FAILED with maximum gap ") << gap
      << " (tol = " << tolerance_ << ")\n\n";
  return answer;
}

// From here on the surface belongs to the caller. The pointer is kept, so CheckResult still works
// and a further call returns the same surface; the caller must not remove it before that.
VekSurface* VekSurfaceToCanonic::GetSurface(VekSurLimits& limits) {
  ownsResult_ = false;
  if (result_) result_->GetLimits(limits);
  return result_;
}

bool VekSurfaceToCanonic::GetBilinearMappingToCanonic(VekMathTransformation2D& map) const {
  // The argument stays untouched if there is no map.
  if (!result_ || !isMapped_) return false;
  map = map_;
  return true;
}

// The answer is made of bits: 1 if the lines with the first parameter held are straight, 2 for the
// second, 3 for both.
VekIsoParameter VekSurfaceToCanonic::IsRuledSurface(const VekSurface* surface, const VekSurLimits& limits,
                                                    double tolerance) {
  if (VekReportMissing(surface)) return VekIsoNone;
  constexpr int kSteps = 11;
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const std::vector<double> places[2] = {VekSpreadOverArcs(surface, 0, low[0], high[0], kSteps),
                                         VekSpreadOverArcs(surface, 1, low[1], high[1], kSteps)};
  // Starts with what the surface knows about itself; only the directions still open are sampled.
  int answer = surface->GetBasicSurface()->GetStraightIso();
  for (const int kind : {1, 2}) {
    if (answer & kind) continue;
    // Kind 1 holds parameter 0 and runs along 1; kind 2 does the reverse.
    const int held = kind - 1, running = 1 - held;
    const bool isStraight = std::all_of(places[held].begin(), places[held].end(), [&](double value) {
      const auto eval = [&](double at) {
        return surface->EvalPoint(held == 0 ? surface->CreateParam(value, at) : surface->CreateParam(at, value));
      };
      const VekMathPoint start = eval(low[running]);
      // The chord per unit of parameter, so lines must also be run through evenly. On one from 0
      // to 10 over parameters 0 to 1, the point at 0.5 must be at 5; with a quadratic pace it is
      // at 2.5, and the line is refused although it is straight.
      const VekMathVector way = VekMathVector(start, eval(high[running])) / (high[running] - low[running]);
      return std::all_of(places[running].begin(), places[running].end(), [&](double at) {
        return eval(at).DistanceTo(start + way * (at - low[running])) <= tolerance;
      });
    });
    if (isStraight) answer |= kind;
  }
  return static_cast<VekIsoParameter>(answer);
}

VekSurfaceToCanonic* VekCreateSurfaceToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekSurface* surface, double tolerance, VekSkillValue skill) {
  if (VekReportMissing(factory, surface)) return nullptr;
  // The const is dropped because the operator may hand the input back as its result.
  return VekFinishOperator(new VekSurfaceToCanonic(factory, configuration, const_cast<VekSurface*>(surface), tolerance),
                           skill);
}

VekSurfaceToCanonic* CreateSurfaceToCanonic(VekGeoFactory* factory, const VekSurface* surface, double tolerance,
                                            VekSkillValue skill) {
  return VekCreateSurfaceToCanonic(factory, nullptr, surface, tolerance, skill);
}

VekSurfaceToCanonic* VekCreateSurfaceToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekListPtrVekSurface* surfaces, double tolerance,
                                               VekSkillValue skill) {
  // Only the list itself is checked here; null entries pass, and make RunOperator return 0.
  if (VekReportIf(!factory || !surfaces)) return nullptr;
  return VekFinishOperator(
      new VekSurfaceToCanonic(factory, configuration, const_cast<VekListPtrVekSurface*>(surfaces), tolerance), skill);
}
