// What a parallel tool reports of single places and of its law.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekDebugTrace.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekLaw.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathPiecewiseX.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"

int VekParallelConnectTool::ProjectOnOriginalSurface(VekCurve* guide, const VekCrvParam& onGuide, VekSurface*& face,
                                                     VekPCurve*& curve, VekCrvParam& onCurve,
                                                     VekSurParam& place) const {
  // The result 0 also covers a place that was not found; a face still null tells the caller so.
  // Both pointers are therefore set last.
  face = nullptr, curve = nullptr;
  if (VekReportIf(!guide)) return -1;
  if (!originFace_ || !originEdge_ || !originCurve_) return 0;
  // The way leads from the point of the guide to the nearest place on the origin edge, then to the
  // p-curve and from there to the parameters on the face.
  const std::unique_ptr<VekDistanceMinPtCrv> nearest(VekCreateDistanceMin(
      guide->GetFactory(), GetSoftwareConfiguration(), guide->EvalPoint(onGuide), originEdge_, VekSkillRunNow));
  if (originEdge_->GetEquivalentParam(nearest->GetParam(), originEdge_, originCurve_, onCurve) != 0) return 0;
  originCurve_->GetSurParam(onCurve, place);
  face = originFace_, curve = originCurve_;
  return 0;
}

int VekParallelConnectTool::ValidateInitSide(VekCurve* guide, const VekCrvParam& onGuide, VekSurface* surface,
                                             const VekSurParam& place, double distance, double*, double* value) const {
  if (VekReportIf(!guide || !surface || !originFace_)) return -1;
  const VekTolerance& tolerance = guide->GetToleranceObject();
  // Until the side has been measured, value holds a negative number of the size of the scale, and
  // the early returns of 0 below leave it so.
  if (value) *value = -tolerance.Scale();
  const VekMathVector arm = surface->EvalPoint(place) - guide->EvalPoint(onGuide);
  // Orientations are cut to -1, 0 or 1, so a larger number cannot stretch the tangent. With 0 the
  // tangent vanishes, and the test of the speed ends in 0.
  const VekMathVector along = guide->EvalFirstDeriv(onGuide) * std::clamp(curveOrientations_[1], -1, 1);
  const double speed = along.Norm();
  // The arm must be as long as the distance and stand square to the guide. Its product with the
  // tangent grows with the speed, so the bound does as well. The negated comparison also turns
  // down a speed that is not a number.
  if (!(speed > tolerance.MinLength()) || std::fabs(arm.Norm() - std::fabs(distance)) >= tolerance.Resolution() ||
      std::fabs(arm * along) >= tolerance.Resolution() * speed)
    return 0;
  VekSurface* face;
  VekPCurve* curve;
  VekCrvParam onCurve;
  VekSurParam onFace;
  ProjectOnOriginalSurface(guide, onGuide, face, curve, onCurve, onFace);
  if (!face) return 0;
  VekMathVector normal;
  face->EvalNormal(onFace, normal);
  const int side = (originOrientation_ < 0 ? -1 : 1) * curveOrientations_[0];
  // Normal (0, 0, 1) and tangent (1, 0, 0) give the cross product (0, 1, 0). With side 1, an arm
  // (0, 2, 0) yields 2 for distance 2 and -2 for distance -2. Distance 0 yields 0, which is not
  // accepted.
  const double aside = (normal ^ along) * arm * (distance < 0 ? -side : distance > 0 ? side : 0);
  if (value) *value = aside;
  return aside > tolerance.MinLength() * speed;
}

namespace {

// 1 or 0, and -1 for a function that is no polynomial, as CheckSmallArcs returns.
int CheckSmall(const VekMathFunctionX& piece, double length, double least, int depth) {
  constexpr int kDeepest = 5;
  if (piece.IsATypeOf(VekMathKindPolynomial)) return length <= least;
  // Nested pieces are followed down to depth 5. A deeper nesting or another kind of function has
  // no answer.
  if (!piece.IsATypeOf(VekMathKindPiecewise) || depth > kDeepest) return -1;
  const auto& pieces = static_cast<const VekMathPiecewiseX&>(piece);
  int answer = 0;
  // The first piece that is small or not a polynomial settles the answer.
  for (int i = 0; i < pieces.GetNumberOfPieces() && answer == 0; ++i) {
    VekMathInterval range;
    const VekMathFunctionX* const part = pieces.GetPiece(i, range);
    answer = CheckSmall(*part, range.Length(), least, depth + 1);
  }
  return answer;
}

}  // namespace

int VekParallelConnectTool::CheckSmallArcs(double ratio) const {
  const VekLaw *const law = GetRadius(), *const mapping = GetMapping();
  if (!law || !mapping || !(ratio > 0) || law->GetNumberOfConstraints() < 3) return -1;
  const double same = law->GetToleranceObject().Epsg();
  double from, to, low, high;
  mapping->GetEndValues(from, to), law->GetLimits(low, high);
  // The mapping may run downwards, but the overlap test below needs the ends in rising order.
  if (from > to) std::swap(from, to);
  if (to - from <= law->GetToleranceObject().Resolution()) return -1;
  int answer = 0;
  for (int arc = 1; arc < law->GetNumberOfConstraints() && answer == 0; ++arc) {
    const double start = law->GetConstraintParam(arc - 1), end = law->GetConstraintParam(arc);
    // An arc that just touches the mapped part does not count: with ends 2 and 8, the arc from 0
    // to 2 is passed over. The bound is a share of the whole law, so ratio 0.01 on a law from 0 to
    // 100 makes arcs up to length 1 small.
    if (start < to - same && end > from + same)
      answer = CheckSmall(*law->GetArcFunctionX(arc), end - start, ratio * (high - low), 0);
  }
  if (answer == 1) VekGetDebugTrace() << "\nZUH>SMALL_ARC_DETECTED\n\n";
  return answer;
}
