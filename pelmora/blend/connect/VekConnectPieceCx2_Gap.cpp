// How far an approximation of a blend may gape from its supports.

#include <algorithm>
#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekConnectComputer.h"
#include "VekConnectEdge.h"
#include "VekConnectGuideContact.h"
#include "VekConnectSupport.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfVectors.h"
#include "VekMathVector2D.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSurface.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/blend/VekConnectPieceCx2.h"

// A lower bound that keeps the quotients finite.
constexpr double kLeast = 1e-3;

// Large estimates are too small.
static double Enlarge(double estimate, double turn, double off, const VekTolerance& tolerance) {
  // The resolution keeps the quotient finite when nothing turns or deviates. An estimate ten times
  // the usual is doubled, one a hundred times is tripled, and at the usual itself the factor is 1,
  // so there is no jump.
  const double usual = std::max(turn * tolerance.Scale() + off, tolerance.Resolution());
  return estimate > usual ? estimate * (1 + std::log10(estimate / usual)) : estimate;
}

// How far the contacts of a section move when one support moves by `shift` and its normal, or a curve's direction, by
// `turn`: the blend is solved again with the tangent plane, or line, of the support there, moved as well. Negative
// where there is no solution.
double VekConnectPieceCx2::MeasureResponse(int support, const std::vector<double>& row, const VekMathVector& shift,
                                           const VekMathVector& turn) const {
  VekConnectSupport supports[3];
  // Limits are dropped, because the moved contact may lie beyond the border of its support.
  for (int i = 0; i < count_; ++i) supports[i] = *supports_[i], supports[i].hasLimits = 0;
  const VekBlendSides sides = GetSides();
  const double step = factory_->GetToleranceObject().Scale();
  std::vector<double> x(row.begin(), row.begin() + layout_.unknowns);
  // Points into the start values: what is written through it below is where the solver begins for
  // this support.
  double* const own = &x[size_t(layout_.contacts[support].param)];
  const VekMathPoint place = VekMathPoint() + sides.EvalPoint(support, row.data()) + shift;
  // Supports refer to these by plain pointers. Declared before the computer, they are destroyed
  // after it.
  VekTemporary<VekPlane> plane;
  VekTemporary<VekLine> line;
  if (sides[support].GetSurface()) {
    const VekBlendContact contact = sides[support].Eval(own, false);
    // The turned normal is no longer of unit length, hence the division. Taking its part out of Pu
    // keeps the plane square to it: N = (0, 0, 1), turn = (0.1, 0, 0) and Pu = (1, 0, 0) give a
    // direction of about (0.990, 0, -0.099).
    const VekMathVector normal = contact.N + turn,
                        along = contact.Pu - normal * (contact.Pu * normal / normal.SquareNorm());
    plane.reset(factory_->CreatePlane(VekMathPlane(place, along, normal ^ along)));
    supports[support].surface = plane.get();
    // The plane's origin is the moved contact, so the search starts at its parameters 0, 0. This
    // must follow the evaluation above, which still reads the old ones.
    own[0] = own[1] = 0;
  } else {
    VekMathVector c[2];
    sides[support].EvalCurve(*own, c, 1);
    // The line reaches one step to either side of the moved contact, which therefore lies at the
    // middle of its limits.
    const VekMathVector way = (c[1] / c[1].Norm() + turn) * step;
    line.reset(factory_->CreateLine(place - way, place + way));
    supports[support].curve = line.get();
    VekCrvParam middle;
    middle.SetParam(0.5, line->GetLimits());
    *own = middle.GetParam();
  }
  const VekConnectEdge edges[3];  // whose faces do not matter
  VekBlendInput input{factory_, softwareConfiguration_, supports, tool_};
  input.edges = edges;
  const std::unique_ptr<VekConnectComputer> computer = kind_.createComputer(input);
  // Moves x onto the solution for the changed supports; x is of no use when this fails.
  if (!computer->FindStartNear(x.data())) return -1;
  const VekBlendSides moved(supports, count_);
  double most = 0;
  // Every contact is compared with its place in the given row, since moving one support shifts the
  // contacts on the others too.
  for (int i = 0; i < layout_.GetNumberOfContacts(); ++i)
    most = std::max(most, (moved.EvalPoint(i, x.data()) - sides.EvalPoint(i, row.data())).Norm());
  return most;
}

// Between three supports, or an edge and a surface. A movement along the support has more weight the more slowly the
// contact runs.
bool VekConnectPieceCx2::ComputeMaxGapByResponse(int support, const VekCrvParam& param, const VekMathVector& deviation,
                                                 const VekMathVector& change, double speed, double& gap) const {
  double track = 0;
  // A resting contact has no track parameter of its own, and any row will do for it, so 0 is kept.
  if (!IsResting(support)) ReportCI(support, param, track);
  const std::vector<double> row = EvalRow(track);
  const VekBlendSides sides = GetSides();
  const double* const own = &row[size_t(layout_.contacts[support].param)];
  VekMathVector across, along;
  if (sides[support].GetSurface()) {
    const VekMathVector normal = sides[support].EvalNormal(own);
    // Only the part of the deviation along the normal lifts a surface off its place; the rest
    // slides within it and is weighed by the speed below. For a curve, the part square to it
    // counts as lifting.
    across = normal * (normal * deviation);
  } else {
    VekMathVector c[2];
    sides[support].EvalCurve(*own, c, 1);
    along = c[1] / c[1].Norm();
    across = deviation - along * (along * deviation);
  }
  double shifted, turned;
  if (layout_.centre < 0) {
    // A segment moves with its ends, which slide along it where a surface turns. A turn of the spine out of the blend
    // counts as a movement of the segment's far end.
    const VekMathVector segment = sides.EvalPoint(1, row.data()) - sides.EvalPoint(0, row.data());
    // Nothing is solved here. With the spine along (1, 0, 0), a segment (0, 5, 0) and a change of
    // (0, 0, 0.01), the far end moves by 0.05.
    shifted = across.Norm(), turned = support == 2 ? std::fabs((along ^ segment) * change) : 0;
  } else {
    // A zero movement has a zero response, which saves solving the blend again.
    shifted = across.SquareNorm() > 0 ? MeasureResponse(support, row, across, {}) : 0;
    turned = change.SquareNorm() > 0 ? MeasureResponse(support, row, {}, change) : 0;
  }
  if (shifted < 0 || turned < 0) return false;
  // The response to the shift counts in full, while turning and sliding are divided by the
  // contact's speed: at speed 0.5 they count double. The lower bound limits the factor to 1000.
  gap = Enlarge(shifted + (turned + (deviation - across).Norm()) / std::max(kLeast, speed), change.Norm(),
                deviation.Norm(), factory_->GetToleranceObject());
  return true;
}

bool VekConnectPieceCx2::ComputeMaxGap(int support, const VekCrvParam& param, const double* deviation,
                                       const double* change, const double* tangent, double& gap) const {
  constexpr double kMostBent = 10;  // how much a support that bends almost like the ball may count
  // Set first, so an answer of false from the checks below leaves a gap of 0.
  gap = 0;
  if (kind_.estimatesFrom == VekBlendKind::kNever ||
      GetOzmLevel(softwareConfiguration_, "VekConnectPieceCx2::ComputeMaxGap") < kind_.estimatesFrom)
    return false;
  const bool areCurves = AreCurves(), isRollingOnEdge = !areCurves && supports_[0]->curve && !kind_.isHeld;
  if ((count_ == 3 || isRollingOnEdge) && support >= 0 && support < count_ && layout_.HasSurface() &&
      layout_.faces[1].first < 0)
    return ComputeMaxGapByResponse(support, param, VekMathVector(deviation), VekMathVector(change),
                                   VekMathVector(tangent).Norm(), gap);
  // What goes on from here has exactly two supports, both curves or both surfaces, and `support`
  // is 0 or 1, so 1 - support is the other one.
  if (count_ > 2 || support < 0 || support > 1 || !(areCurves || AreSurfaces())) return false;
  double radius;
  GetFilletRadius(support, param, radius);
  const VekTolerance& tolerance = factory_->GetToleranceObject();

  VekMathVector normals[2];
  double bent = 1;
  if (areCurves) {  // the arms of the ball stand for the normals
    double track = 0;
    if (!IsResting(support)) ReportCI(support, param, track);
    std::vector<double> row(static_cast<size_t>(layout_.size));
    arc_->Eval(track, row.data());
    for (int i = 0; i < 2; ++i)
      normals[i] =
          (VekMathVector(&row[size_t(layout_.centre)]) - VekMathVector(&row[size_t(layout_.contacts[i].point)])) /
          radius;
  }
  for (const int i : {support, 1 - support}) {
    if (areCurves) break;
    const VekSurface* const surface = supports_[i]->surface;
    const double* const row = arc_->points[0] + layout_.contacts[i].param;
    // The first row gives the place where a contact has no guide. Otherwise the guide replaces it
    // and also gives the direction in the parameter plane.
    VekSurParam place = surface->CreateParam(row[0], row[1]);
    VekMathVector2D along;
    if (const auto* const guide = static_cast<const VekPCurve*>(contacts_[i]->GetGuide())) {
      VekCrvParam onGuide = param;
      // The parameter belongs to the guide of `support`, so for the other contact it is first
      // carried over to the matching place on that guide.
      if (i != support && contacts_[support]->GetGuide()) Report(support, param, i, onGuide);
      guide->EvalUV(guide->CreateParam(onGuide.GetParam()), VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &along);
    }
    const double uv[2] = {place.GetParamU(), place.GetParamV()};
    const VekBlendSide side(*supports_[i]);
    const VekBlendContact contact = side.Eval(uv, false);
    normals[i] = contact.N * side.GetSide();
    // Supports that bend as a ball matter only for blends made by a ball.
    if (layout_.centre < 0 || !(std::hypot(along.GetX(), along.GetY()) > tolerance.Epsg())) continue;
    VekLocalAnalysis2D analysis(softwareConfiguration_, surface, place);
    const double curvature = analysis.GetCurvatureAlongDirection(along.GetX(), along.GetY()) * side.GetSide();
    // Only a support that curves to the blend's side, with a radius below the model size, can come
    // near the shape of the ball.
    if (!(curvature * tolerance.ModelSize() > 1)) continue;
    const double difference = std::fabs(1 / curvature - radius);
    // The factor is R / |R - r| for a support of radius R and a ball of radius r. With R = 10, r =
    // 8 gives 5, r = 9.5 would give 20 and is held at 10, and r = 25 would give less than 1 and is
    // raised to 1. The factors of both supports multiply.
    if (difference > tolerance.Resolution()) bent *= std::clamp(1 / (curvature * difference), 1.0, kMostBent);
  }

  const VekMathVector off(deviation);
  const double turn = VekMathVector(change).Norm(), above = std::fabs(normals[support] * off);
  double aside = off.Norm();
  // Where contacts slide, the part along the normal is taken out of the sideways one. For a
  // deviation of length 5 with 3 along the normal, the root gives 4 and the plain difference 2.
  // The maximum with 0 keeps rounding from making the root's argument negative.
  if (kind_.slidesAlong)
    aside =
        !areCurves && GetOzmLevel(softwareConfiguration_, "") >= VekOzmVersionLevel_ConnectComputeMaxGap_Separation3D
            ? std::sqrt(std::max(0.0, off.SquareNorm() - above * above))
            : aside - above;
  // A deviation along the normal moves the contacts more, the closer the two normals are to
  // parallel: at 30 degrees the sine is 0.5 and it counts double. Turning acts through the radius
  // as its lever, and together with the sideways part it grows as the contact slows down.
  const double estimate = bent * ((turn * radius + aside) / std::max(kLeast, VekMathVector(tangent).Norm()) +
                                  above / std::max(kLeast, (normals[0] ^ normals[1]).Norm()));
  gap = Enlarge(estimate, turn, off.Norm(), tolerance);
  return true;
}

bool VekConnectPieceCx2::ComputeMaxGapAtWorstPoint(const VekMathSetOfLongs& supports,
                                                   const VekListPtrVekCrvParam& params,
                                                   const VekMathSetOfVectors& deviations,
                                                   const VekMathSetOfVectors& changes,
                                                   const VekMathSetOfVectors& tangents, VekRawColldouble& gaps) const {
  const int count = supports.GetNumberOfElements();
  // The lists describe the same points, entry by entry, so unequal lengths can't be used.
  if (count == 0 || params.Size() != count || deviations.GetSize() != count || changes.GetSize() != count ||
      tangents.GetSize() != count)
    return false;
  // The three extremes are sought separately and may come from different points; together they
  // make a case at least as bad in each input as any single point. The first of equal values is
  // kept.
  int worst = 0, change = 0, tangent = 0;
  for (int i = 1; i < count; ++i) {
    if (deviations[i].SquareNorm() > deviations[worst].SquareNorm()) worst = i;
    if (changes[i].SquareNorm() > changes[change].SquareNorm()) change = i;
    if (tangents[i].SquareNorm() < tangents[tangent].SquareNorm()) tangent = i;
  }
  double vectors[3][3], gap;
  deviations[worst].GetCoord(vectors[0]), changes[change].GetCoord(vectors[1]), tangents[tangent].GetCoord(vectors[2]);
  // The support and the parameter are those of the largest deviation. The parameter list counts
  // from 1, the other sets from 0.
  if (!ComputeMaxGap(supports.GetElement(worst), *params[worst + 1], vectors[0], vectors[1], vectors[2], gap))
    return false;
  // Emptied only after success, so a failed estimate leaves the caller's gaps as they were. All
  // four entries get the same value.
  gaps.RemoveAll();
  for (int i = 0; i < 4; ++i) gaps.Append(gap);
  return true;
}
