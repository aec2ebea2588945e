/*
 * Marches the curve of places on a surface that have the tool's radius as their distance from a
 * given point. The base class searches for starts; a further search runs along a line through the
 * place nearest to the point, and starts where the ball barely touches are dropped. When a
 * pointing point is given, MarchBlocked runs from each start towards it, in the sense that
 * CornerEquation derives from the surface normal and the tool's side.
 */
#include "VekEuclidianCorner.h"

#include <algorithm>

#include "VekBlendStartSystem.h"
#include "VekContactPiece.h"
#include "VekFormulaEquation.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekRequireWholeMarch.h"
#include "VekSurface.h"
#include "pelmora/blend/VekEuclidianCornerTool.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

// (u, v): the ball about the point passes through the place.
struct Corner {
  // One equation for two unknowns leaves one direction free, which is the one marched along.
  static constexpr int kUnknowns = 2;
  VekBlendSide surface;
  VekMathVector point;
  double radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    f[0] = VekReaches(VekMakeTriple<Real>(point), Real(radius), VekPlaceOnSurface(surface, x).P);
  }
};

class CornerEquation : public VekFormulaEquation<Corner> {
 public:
  CornerEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const Corner& formula,
                 int side)
      : VekFormulaEquation(configuration, tolerance, formula), side_(side) {}
  // Compares the tangent with the direction round the point, seen against the oriented normal.
  // With normal (0, 0, 1), arm (1, 0, 0) and side 1 that direction is (0, 1, 0), so a tangent
  // towards negative y gives -1. Side -1 turns the answer round; a product of 0 counts as 1.
  int GetTangentOrientation(int, const double* x, const double* t) const override {
    const VekBlendSide& surface = formula_.surface;
    const VekBlendContact place = surface.Eval(x, false);
    const VekMathVector round = place.N * surface.GetSide() ^ (place.P - formula_.point);
    return round * place.GetWay(t) * side_ < 0 ? -1 : 1;
  }

 private:
  const int side_;
};

}  // namespace

// The cast is unchecked, so the input must carry a VekEuclidianCornerTool, and that tool must
// outlive this object because only a reference is kept.
VekEuclidianCorner::VekEuclidianCorner(const VekBlendInput& input)
    : VekConnectComputer(VekContactPiece::kPtSur, input),
      tool_(*static_cast<const VekEuclidianCornerTool*>(input.tool)) {
  CheckBall(tool_.GetRadius());
}

double VekEuclidianCorner::GetReach() const { return tool_.GetRadius(); }

std::unique_ptr<VekConnectEquation> VekEuclidianCorner::CreateEquation(double) const {
  return std::make_unique<CornerEquation>(
      configuration_, tolerance_, Corner{sides_[1], sides_[0].EvalPoint(nullptr), tool_.GetRadius()}, tool_.GetSide());
}

// Where the ball only just touches the surface, rounding decides which places around are solutions. On a ball about the
// same centre that is so everywhere.
bool VekEuclidianCorner::IsGoodStart(const double* x) const {
  const VekMathVector arm = sides_[1].EvalPoint(x) - sides_[0].EvalPoint(nullptr),
                      across = arm ^ sides_[1].EvalNormal(x);
  // A ball of radius r that reaches through a plane by h cuts a circle of squared radius about 2 r
  // h, so this asks for more than one resolution of depth. With radius 10 and resolution 0.001 the
  // square must exceed 0.02, a circle of about 0.14.
  return across.SquareNorm() > 2 * tolerance_.Resolution() * tool_.GetRadius() && VekConnectComputer::IsGoodStart(x);
}

bool VekEuclidianCorner::FindMiddle(const VekMathIntervalND& domain, double* uv) const {
  const VekSurface* const surface = sides_[1].GetSurface();
  // Created without running, so that the limits of the domain can be set before the search.
  const std::unique_ptr<VekDistanceMinPtSur> nearest(VekCreateDistanceMin(
      factory_, configuration_, VekMathPoint() + sides_[0].EvalPoint(nullptr), surface, 1, VekSkillUnrun));
  nearest->SetLimits(VekSurLimits(domain.GetMin(0), domain.GetMin(1), domain.GetMax(0), domain.GetMax(1),
                                  surface->GetParamReference()));
  nearest->Run();
  // A negative distance means that nothing was found; uv is then left as it was.
  if (nearest->GetDistance() < 0) return false;
  nearest->GetSurParam().GetParams(uv[0], uv[1]);
  return true;
}

// To or from the middle.
void VekEuclidianCorner::CorrectStart(double* x) const {
  double middle[2];
  if (!FindMiddle(domain_, middle)) return;
  // Normal in u and v to the line from the start to the middle, so the start slides along that
  // line. For a start (3, 1) and middle (1, 1) it is (0, -2) and the constant 2, which is the line
  // v = 1. If the solver fails, x keeps its value.
  const double across[2] = {x[1] - middle[1], middle[0] - x[0]};
  double moved[2] = {x[0], x[1]};
  if (system_->SolveSafeOnHyperPlane(domain_, across, -across[0] * x[0] - across[1] * x[1], moved) == VekMathOK)
    std::copy_n(moved, 2, x);
}

// The search may miss a ball that is small beside the surface. Any line through the middle leaves it.
void VekEuclidianCorner::FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  VekConnectComputer::FindInnerStarts(domain, places);
  double middle[2];
  if (!FindMiddle(domain, middle)) return;
  // Half of the line is enough: a closed curve round the middle crosses it above the middle as
  // well as below.
  VekMathIntervalND upper = domain;
  upper.SetMin(1, middle[1]);
  VekBlendStartSystem(configuration_, *system_, 0, middle[0], tolerance_)
      .FindStarts(upper, CountSamples(upper), places);
}

// On the side that the tool gives, so that the corner joins the curves that end at both places.
bool VekEuclidianCorner::MarchBlocked(VekMathSetOfPointsND& starts, bool) {
  // False leaves the march to the caller; once past this line the answer is true, even if no track
  // is kept.
  if (!pointingPoint_ || starts.GetNumberOfPoints() == 0) return false;
  VekMathSetOfPointsND none(dimension_), end(dimension_);
  end.AddPoint(pointingPoint_);
  system_->SetEndPoints(end, 0);
  for (int k = 0; k < starts.GetNumberOfPoints(); ++k) {
    const double* const x = starts[k];
    double way[2];
    system_->EvalTangent(x, way);
    // The tangent's sign is arbitrary, so it is turned to the side of the tool before the march
    // sets out.
    if (system_->GetTangentOrientation(0, x, way) < 0) way[0] = -way[0], way[1] = -way[1];
    VekBlendTrack track;
    track.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
    bool isFound = false;
    WithAttributes([&](const VekMathAttrList& attributes) {
      isFound = system_->Solve(domain_, x, way, *track.points, &attributes) == VekMathOK;
    });
    VekRequireWholeMarch(*system_);
    // One failed, too short or known track does not end the loop; the remaining starts are still
    // tried.
    if (!isFound || !CheckLength(*track.points) || IsKnown(*track.points)) continue;
    track.rest = FindRest(*track.points);
    track.endDiagnostic = system_->GetDiagnostic();
    tracks_.push_back(std::move(track));
  }
  // The end point was set for these marches alone. Left in place, it would also stop later ones of
  // the same system.
  system_->SetEndPoints(none, 0);
  return true;
}
