/*
 * Tells whether two faces meet smoothly (2) or sharply (1) along an edge, and gives a sharp edge a
 * convexity of 1, -1 or 0 for undecided. CreateSharpnessEvaluator only fills the evaluator;
 * Evaluate must run before GetSharpness is asked. Evaluate either leaves the work to a connect
 * checker or samples the edge, where Look collects the normals of both faces and Judge compares
 * them. A process-wide switch can force the checker on evaluators created while it is set.
 */
#include "pelmora/analysis/VekOzmSharpnessEvaluator.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>

#include "VekEdgeCurve.h"
#include "VekFilletSurface.h"
#include "VekGuard.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathPoint.h"
#include "VekMathVector2D.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlacesInArcs.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfSurfaces.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekSwitchInteger.h"

static std::atomic<bool>& Forced() {
  // The switch is read once, on the first call; after that only SetForced and ResetForced change
  // the value. It is atomic because threads may share it.
  static std::atomic<bool> forced{VekSwitchInteger("VekOzmSharpnessEvaluator_CONNECT_CHECKER") >= 1};
  return forced;
}
bool VekOzmSharpnessEvaluator_CONNECT_CHECKER::IsForced() { return Forced(); }
void VekOzmSharpnessEvaluator_CONNECT_CHECKER::SetForced() { Forced() = true; }
void VekOzmSharpnessEvaluator_CONNECT_CHECKER::ResetForced() { Forced() = false; }

// One place of the edge, as both faces see it.
struct VekOzmSharpnessEvaluator::Sample {
  VekCrvParam onEdge, on[2];
  VekSurParam places[2];
  VekMathVector normals[2];  // oriented
};

VekOzmSharpnessEvaluator::~VekOzmSharpnessEvaluator() = default;

VekOzmSharpnessEvaluator* VekOzmSharpnessEvaluator::CreateSharpnessEvaluator(
    VekOzmSharpnessEvaluation kind, VekSoftwareConfiguration* configuration, double angularTolerance,
    VekPointOnEdgeCurve* const* points, const VekCrvParam params[2], short side, VekEdgeCurve* edge,
    VekPCurve* const curves[2], unsigned char order, const short orientations1[2], const short orientations2[2],
    VekSurface* const surfaces[2], unsigned char wantsConvexity, unsigned char skipsShortcuts) {
  // The checker needs both end points, so without them the switch is ignored and the requested
  // kind stays.
  const bool isForced = points && points[0] && points[1] && VekOzmSharpnessEvaluator_CONNECT_CHECKER::IsForced();
  if (isForced) kind = VekSharpnessConnectChecker;
  if (kind < VekSharpnessSampling || kind > VekSharpnessConnectChecker) return nullptr;
  // The caller owns the new object.
  auto* const made = new VekOzmSharpnessEvaluator();
  made->kind_ = kind, made->configuration_ = configuration, made->angularTolerance_ = angularTolerance;
  made->side_ = side, made->edge_ = edge;
  made->isFirstFirst_ = order == 1;
  // Plain sampling looks for convexity even when not asked. The wish to skip shortcuts counts for
  // quick sampling alone.
  made->wantsConvexity_ = wantsConvexity || kind == VekSharpnessSampling;
  made->skipsShortcuts_ = skipsShortcuts && kind == VekSharpnessQuickSampling;
  for (const int i : {0, 1}) {
    made->points_[i] = points ? points[i] : nullptr;
    made->params_[i] = params[i], made->curves_[i] = curves[i], made->surfaces_[i] = surfaces[i];
    made->orientations1_[i] = orientations1[i], made->orientations2_[i] = orientations2[i];
  }
  return made;
}

// Returns false where one of the faces has no normal, or an error is raised. Other places may still have an angle.
bool VekOzmSharpnessEvaluator::Look(double ratio, Sample& sample) const {
  bool isSeen = true;
  const bool isSound = VekTry([&] {
    const double a = params_[0].GetParam(), b = params_[1].GetParam();
    // Ratio 0 is the first limit and 1 the second: with limits 2 and 6, a ratio of 0.25 looks at
    // 3.
    sample.onEdge = edge_->CreateParam(a + ratio * (b - a));
    for (const int i : {0, 1}) {
      isSeen = isSeen && edge_->GetEquivalentParam(sample.onEdge, edge_, curves_[i], sample.on[i]) == 0;
      if (!isSeen) return;
      curves_[i]->GetSurParam(sample.on[i], sample.places[i]);
      isSeen = surfaces_[i]->EvalNormal(sample.places[i], sample.normals[i]) != 0;
      // A normal turns when exactly one of its two orientations is -1; two of them cancel out.
      if ((orientations1_[i] == -1) != (orientations2_[i] == -1)) sample.normals[i] = -sample.normals[i];
    }
  });
  return isSound && isSeen;
}

// Places of the edge in each arc of its curves, as ratios: an edge may be sharp in a short one only.
std::vector<double> VekOzmSharpnessEvaluator::FindRatiosInArcs() const {
  std::vector<double> ratios;
  for (const VekPCurve* const curve : curves_) {
    VekCrvParam ends[2], onEdge;
    // A curve on which the limits have no equivalent adds no places, but the other curve may still
    // add its own.
    if (edge_->GetEquivalentParam(params_[0], edge_, curve, ends[0]) != 0 ||
        edge_->GetEquivalentParam(params_[1], edge_, curve, ends[1]) != 0)
      continue;
    for (const double place : VekFindPlacesInArcs(curve, ends[0].GetParam(), ends[1].GetParam()))
      if (edge_->GetEquivalentParam(curve->CreateParam(place), curve, edge_, onEdge) == 0)
        ratios.push_back((onEdge - params_[0]) / (params_[1] - params_[0]));
  }
  return ratios;
}

// Faces that meet at just the tolerance are smooth, whichever way their normals were rounded.
double VekOzmSharpnessEvaluator::GetLargestSmoothAngle() const {
  return angularTolerance_ + edge_->GetToleranceObject().AngleEpsilon();
}

VekTopSharpness VekOzmSharpnessEvaluator::Judge(const Sample& sample) const {
  // Swapping the factors flips the cross product and with it the convexity, but not the angle.
  const VekMathVector cross =
      isFirstFirst_ ? sample.normals[0] ^ sample.normals[1] : sample.normals[1] ^ sample.normals[0];
  // The arc tangent of sine and cosine stays accurate near 0 and pi, where an arc cosine would
  // not. Opposite normals give pi and therefore count as sharp.
  const double sine = cross.Norm(), angle = std::atan2(sine, sample.normals[0] * sample.normals[1]);
  if (angle <= GetLargestSmoothAngle()) return {2, 0};
  VekMathVector tangent;
  edge_->Eval(sample.onEdge, VekCrvEvalCommand::EvalFirstDerivative, nullptr, &tangent);
  const VekTolerance& tolerance = edge_->GetToleranceObject();
  // Without a tangent there is no axis to read the turn from, so the edge is sharp with undecided
  // convexity.
  if (tangent.Norm() <= tolerance.Epsg()) return {1, 0};
  tangent.Normalize();
  constexpr double kAcross = 1e-3;  // the normals must turn about the tangent
  // The cosine between the axis of the turn and the tangent, with the sign of the side. Normals
  // turning about the tangent give 1 and so convexity -1, or with side -1 the reverse. For
  // opposite normals the cross product nearly vanishes, so 0 sends the decision to the curvatures.
  const double product = sine > tolerance.AngleEpsilon() ? (side_ == -1 ? -1 : 1) * (cross * tangent) / sine : 0;
  const short convexity = std::fabs(product) > kAcross ? (product < 0 ? 1 : -1) : GetConvexityByCurvatures(sample);
  return {1, convexity};
}

// For faces folded back onto each other: their normals are opposite, so how they bend away from the edge decides.
short VekOzmSharpnessEvaluator::GetConvexityByCurvatures(const Sample& sample) const {
  const VekTolerance& tolerance = edge_->GetToleranceObject();
  const double flat = tolerance.Epsg() / tolerance.Scale() / tolerance.Scale();
  double own[2], sizes[2];  // curvatures across the edge, towards the oriented normals
  for (const int i : {0, 1}) {
    VekMathVector2D d;
    curves_[i]->EvalUV(sample.on[i], VekCrvEvalCommand::EvalUpToFirstDerivative, nullptr, &d);
    VekLocalAnalysis2D analysis(configuration_, surfaces_[i], sample.places[i]);
    // The direction of the curve in the parameter plane, turned by a right angle: (1, 0) becomes
    // (0, 1).
    own[i] = analysis.GetCurvatureAlongDirection(-d[1], d[0]);
    // The same condition as in Look, so that the sign of the curvature follows the oriented
    // normal.
    if ((orientations1_[i] == -1) != (orientations2_[i] == -1)) own[i] = -own[i];
    sizes[i] = std::fabs(own[i]);
  }
  if (sizes[0] <= flat && sizes[1] <= flat) return 0;
  // If just one face is flat, the curved one decides alone.
  for (const int i : {0, 1})
    if (sizes[i] < flat) return own[1 - i] < 0 ? 1 : -1;
  if (own[0] * own[1] > 0) return own[0] < 0 ? 1 : -1;
  // They bend to the same side in space: the flatter one lies outside.
  return (sizes[0] < sizes[1] && own[0] > 0) || (sizes[1] < sizes[0] && own[1] > 0) ? 1 : -1;
}

bool VekOzmSharpnessEvaluator::IsFilletOnSupport() const {
  for (const int i : {0, 1}) {
    if (!surfaces_[i]->IsATypeOf(VekFilletSurface::kType)) continue;
    const auto& fillet = static_cast<const VekFilletSurface&>(*surfaces_[i]);
    int orientation;
    // Supports are compared by pointer, so an equal surface that is another object does not count.
    for (const int k : {0, 1})
      if (fillet.GetSupport(k, orientation) == surfaces_[1 - i]) return true;
  }
  return false;
}

void VekOzmSharpnessEvaluator::Evaluate() {
  // Clears the result of an earlier run, since several paths below return without setting one.
  result_ = VekTopSharpness();
  isKnown_ = false;
  if (!edge_ || !curves_[0] || !curves_[1] || !surfaces_[0] || !surfaces_[1]) return VekOzmnull();
  if (kind_ == VekSharpnessConnectChecker) {
    EvaluateByChecker();
    return;
  }
  Sample sample;
  // A fillet is built tangent to its supports, so one place with normals less than a right angle
  // apart is enough. Otherwise the full sampling decides.
  if (!skipsShortcuts_ && IsFilletOnSupport() && Look(0.25, sample) && sample.normals[0] * sample.normals[1] > 0) {
    result_.sharpness = 2;
    isKnown_ = true;
    return;
  }
  bool isSharp = false, isMixed = false;
  std::vector<double> ratios = {1.0, 0.0};
  ratios.insert(ratios.end(), std::begin(kVekShares), std::end(kVekShares));
  const std::vector<double> inArcs = FindRatiosInArcs();
  ratios.insert(ratios.end(), inArcs.begin(), inArcs.end());
  for (const double ratio : ratios) {
    if (!Look(ratio, sample)) continue;
    isKnown_ = true;
    const VekTopSharpness found = Judge(sample);
    // One sharp place makes the whole edge sharp, so smooth places change nothing.
    if (found.sharpness != 1) continue;
    isSharp = true;
    if (!wantsConvexity_) break;
    // Must come before the store below, as it compares with the last convexity that was not 0.
    // Places with -1, 0 and 1 keep -1 over the second and are mixed at the third, so the edge ends
    // with 0.
    isMixed |= found.convexity * result_.convexity < 0;
    if (found.convexity != 0) result_.convexity = found.convexity;
  }
  // 0 remains where no place could be seen.
  result_.sharpness = isSharp ? 1 : isKnown_ ? 2 : 0;
  if (isMixed || !wantsConvexity_) result_.convexity = 0;
}

void VekOzmSharpnessEvaluator::EvaluateByChecker() {
  VekGeoFactory* const factory = edge_->GetFactory();
  if (!factory || !points_[0] || !points_[1]) return VekOzmnull();
  int sides[2];
  // A product of signs: with side, curve orientation and first orientation all 1, a second
  // orientation of -1 gives -1.
  for (const int i : {0, 1})
    sides[i] = (side_ == -1 ? -1 : 1) * edge_->GetOrientation(curves_[i]) * (orientations2_[i] == -1 ? -1 : 1) *
               (orientations1_[i] == 1 ? 1 : -1);
  const std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces> checker(
      VekCreateConnectChecker(factory, configuration_, edge_, surfaces_[0], surfaces_[1], points_[0], points_[1],
                              curves_[0], curves_[1], sides[0], sides[1]));
  // Leaving here or after a failed run keeps isKnown_ false, so GetSharpness reports no result.
  if (!checker) return;
  checker->SetTypeOfEvaluation(2);
  checker->SetTypeOfDiscretization(1);
  checker->Run();
  if (!checker->IsRunOK()) return;
  const VekMathInterval angles = checker->GetMinMaxAngle();
  const double largest = GetLargestSmoothAngle();
  // Unlike in Judge, angles near pi count as smooth here, and the sine test below accepts them
  // too.
  bool isSmooth = angles.GetMax() <= largest || angles.GetMin() >= VekPI - largest;
  Sample sample;
  // A sharp verdict stands, so arcs are looked at only to overturn a smooth one. Places that
  // cannot be seen are passed over.
  for (const double ratio : isSmooth ? FindRatiosInArcs() : std::vector<double>())
    if (Look(ratio, sample)) isSmooth = isSmooth && (sample.normals[0] ^ sample.normals[1]).Norm() <= std::sin(largest);
  result_.sharpness = isSmooth ? 2 : 1;
  isKnown_ = true;
}

bool VekOzmSharpnessEvaluator::GetSharpness(VekTopSharpness& result) const {
  if (isKnown_) result = result_;
  return isKnown_;
}
