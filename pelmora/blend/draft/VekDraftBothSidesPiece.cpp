/*
 * Answers questions about a solved piece of two drafts and builds its surfaces, reading the rows
 * of the arc: contact points, parameters on the supports and, as the last two unknowns, both
 * angles. Whether the first support holds a curve tells drafts between curves from drafts between
 * surfaces. Directions, least angles and the mixing come from the tool. CreateBlendSurface handles
 * one face at a time and gives the factory the ruled surface between two contacts together with
 * the definition of both drafts.
 */
#include "VekDraftBothSidesPiece.h"

#include <algorithm>
#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSide.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekDraftBothSidesNeutralNeutralSurfaceCreationData.h"
#include "VekDraftSurface.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/blend/VekConnectG2Piece.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"

// Works between curves only and returns false between surfaces. A margin of 0 means that the draft
// nowhere needed more than its least angle.
bool VekDraftBothSidesPiece::GetStartAndEndCompleteness(double* margins) const {
  if (!margins || !supports_[0]->curve) return false;
  double least[2];
  GetTool<VekDraftBothSidesTool>().GetMinimumAngles(least[0], least[1]);
  for (int i = 0; i < 2; ++i) {
    double largest = 0;
    for (int row = 0; row < arc_->GetNumberOfRows(); ++row)
      largest = std::max(largest, std::fabs(arc_->points[row][layout_.unknowns - 2 + i]));
    // Angles are stored as lengths, and dividing by the scale gives radians again: at scale 1000 a
    // largest value of 150 is 0.15, which leaves a margin of 0.05 over a least angle of -0.1.
    // Signs are dropped because a least angle may be negative.
    margins[i] = largest / factory_->GetToleranceObject().Scale() - std::fabs(least[i]);
  }
  return true;
}

void VekDraftBothSidesPiece::GetCaracteristicInformation(int support, void* information) const {
  if (!information) return;
  int& bulge = *static_cast<int*>(information);
  bulge = 0;
  if (support == 2) return;
  const int own = support == 1;
  if (supports_[own]->curve) {
    bulge = -1;
    return;
  }
  const int middle = arc_->GetNumberOfRows() / 2, param = layout_.contacts[own].param;
  const double* const along = arc_->d1[middle] + param;
  // The direction of the contact, turned by a quarter in the parameter plane: (0.6, 0.8) becomes
  // (0.8, -0.6). With zero second derivatives the walk across is straight in the parameters.
  const double across[] = {along[1], -along[0]}, straight[] = {0, 0};
  VekBlendMotion point, normal;
  VekBlendSide(*supports_[own]).EvalAlong(arc_->points[middle] + param, across, straight, point, normal);
  // Dividing by the squared speed makes this a curvature that does not depend on the length of
  // `across`: twice the length makes both terms four times as large. The orientation turns the
  // sign to the side of the blend.
  const double bend =
                   point.second * normal.value / point.first.SquareNorm() * (supports_[own]->orientation < 0 ? -1 : 1),
               none = factory_->GetToleranceObject().RelativeEpsilon();
  bulge = bend > none ? -1 : bend < -none ? 1 : 0;
}

bool VekDraftBothSidesPiece::RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support,
                                               VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const {
  return supports_[0]->curve && VekConnectPieceCx2::RunTwistDetection(start, end, support, kinds, zones);
}

// Estimates how far the line where the drafts meet moves when one support is off by `deviation`
// and turned by `change`. Returns false, with a gap of 0, between curves, for an unknown support
// and where a contact is resting.
bool VekDraftBothSidesPiece::ComputeMaxGap(int support, const VekCrvParam& param, const double* deviation,
                                           const double* change, const double* tangent, double& gap) const {
  gap = 0;
  if (support < 0 || support > 2 || supports_[0]->curve) return false;
  for (int i = 0; i < 3; ++i)
    if (IsResting(i)) return false;
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  const bool isScaled = GetOzmLevel(softwareConfiguration_, "VekDraftBothSidesPieceSurSur::ComputeMaxGap") >=
                        VekOzmVersionLevel_XScale_Geometry_R25_SP3;
  // Keeps the quotients finite.
  const double least = tolerance.Resolution() / (isScaled ? tolerance.Scale() : 1);

  double track = 0;
  ReportCI(support, param, track);
  std::vector<double> row(static_cast<size_t>(layout_.size)), slopes(row.size());
  arc_->Eval(track, row.data(), slopes.data());
  const auto getVector = [this](const std::vector<double>& from, int i) {
    return VekMathVector(&from[size_t(layout_.contacts[i].point)]);
  };
  const auto normalize = [](const VekMathVector& vector, double length) {
    return length > 0 ? vector / length : vector;
  };
  VekMathVector drafts[2];
  double lengths[2], sines[2];  // of the angles between the drafts and their contacts
  for (int i = 0; i < 2; ++i) {
    const VekMathVector way = getVector(row, i) - getVector(row, 2), along = getVector(slopes, i);
    lengths[i] = way.Norm(), drafts[i] = normalize(way, lengths[i]);
    // The flatter a draft runs along its own contact, the further a small offset carries the
    // common line. The lower bound keeps parallel directions from dividing by zero.
    sines[i] = std::max(least, (drafts[i] ^ normalize(along, along.Norm())).Norm());
  }

  const VekMathVector off(deviation), turn(change);
  const double aside = off.Norm() / std::max(least, VekMathVector(tangent).Norm());
  // For the common surface this quotient is the whole estimate: 0.001 aside with sines of 0.5 and
  // 0.8 gives 0.002, since the smaller sine is the worse case.
  double estimate = aside / std::min(sines[0], sines[1]);
  if (support < 2) {
    VekMathVector directions[2];
    GetTool<VekDraftBothSidesTool>().GetDirections(directions[0], directions[1]);
    // The turn is split in two: its part about `across` tilts the draft within its plane, and its
    // part about `lean` swings it out of that plane.
    const VekMathVector &draft = drafts[support], &direction = directions[support], normal = draft ^ direction,
                        across = normalize(normal, normal.Norm()), lean = direction ^ across;
    const VekSurface* const surface = supports_[support]->surface;
    const double* const uv = &row[size_t(layout_.contacts[support].param)];
    VekLocalAnalysis2D analysis(softwareConfiguration_, surface, surface->CreateParam(uv[0], uv[1]));
    double du = 0, dv = 0, round = std::fabs(across * turn);
    if (analysis.ProjectVector(draft, du, dv)) {
      const double curvature = std::fabs(analysis.GetCurvatureAlongDirection(du, dv));
      // An angle over a curvature is the way round the support: 0.01 at a curvature of 0.02 moves
      // the contact by 0.5. On a nearly flat support the quotient would grow without bound, so
      // there it is not taken.
      if (curvature * tolerance.Scale() > tolerance.AngleEpsilon()) round /= curvature;
    }
    const double swing = std::fabs(normalize(lean, lean.Norm()) * turn) * lengths[support];
    // The moves of this draft add up and are divided by the sine of the other one. The estimate
    // never falls below the move of the contact itself.
    estimate = std::max((swing + sines[support] * aside + round) / sines[1 - support], round + aside);
  }
  // Large estimates are too small.
  const double usual = std::max(turn.Norm() * tolerance.Scale() + off.Norm() * (isScaled ? 1 : tolerance.Scale()),
                                tolerance.AngleEpsilon() * tolerance.Scale());
  // The correction grows with the logarithm: an estimate of ten times the usual is doubled, and
  // one of a hundred times is tripled.
  gap = estimate > usual ? estimate * (1 + std::log10(estimate / usual)) : estimate;
  return true;
}

// On which side of the curve the draft lies, seen along its direction: 1 on the left of the curve's own sense.
int VekDraftBothSidesPiece::FindSideOfCurve(int support, const VekMathVector& direction) const {
  const VekBlendArc& arc = *arc_;
  std::vector<double> x(static_cast<size_t>(layout_.size));
  arc.Eval(0.5 * (arc.GetParam(0) + arc.GetLength()), x.data());
  const VekCurve* const curve = supports_[support]->curve;
  const VekMathVector along = curve->EvalFirstDeriv(curve->CreateParam(x[size_t(layout_.contacts[support].param)])),
                      way = VekMathVector(&x[size_t(layout_.contacts[2].point)]) -
                            VekMathVector(&x[size_t(layout_.contacts[support].point)]);
  // With the curve along x and the direction along z the product points to -y, so a draft that
  // leads to -y gives 1 and one that leads to +y gives -1. A draft with no part to either side
  // counts as 1.
  return (along ^ direction) * way < 0 ? -1 : 1;
}

VekSurface* VekDraftBothSidesPiece::CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) {
  const auto& drafts = GetTool<VekDraftBothSidesTool>();
  auto* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_);
  const bool areCurves = supports_[0]->curve;
  VekDraftBothSidesNeutralNeutralSurfaceCreationData betweenCurves;
  // The reference is bound to the chosen object itself, so nothing of the data between curves is
  // sliced off on the way to the factory.
  VekDraftBothSidesSurfaceCreationData betweenSurfaces, &draft = areCurves ? betweenCurves : betweenSurfaces;
  draft.ruled = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_->GetImplicitFactory())
                    ->CreateGenericRuledSurface(rows.params, rows.points, rows.d1, rows.d2,
                                                layout_.contacts[layout_.faces[face].first].point,
                                                layout_.contacts[layout_.faces[face].second].point);
  VekMathVector directions[2];
  drafts.GetDirections(directions[0], directions[1]);
  directions[0].GetCoord(draft.direction1), directions[1].GetCoord(draft.direction2);
  drafts.GetMinimumAngles(draft.minimumAngle1, draft.minimumAngle2);
  // The tool gives radians and the data takes degrees.
  draft.minimumAngle1 *= 180 / VekPI, draft.minimumAngle2 *= 180 / VekPI;
  for (int i = 0; i < 3; ++i) {
    draft.contacts[i] = GetGuide(i), draft.supports[i] = supports_[i]->surface;
    if (supports_[i]->surface) draft.limits[i] = supports_[i]->GetSurLimits();
  }
  // The signs differ in meaning: between curves the side on which the draft lies, between surfaces
  // the orientation of the support.
  for (int i = 0; i < 2; ++i)
    draft.signs[i] = areCurves ? FindSideOfCurve(i, directions[i]) : supports_[i]->orientation;
  draft.mixingType = static_cast<short>(drafts.GetMixingFunctionType());
  draft.smoothing = drafts.GetSmoothParameter(), draft.side = static_cast<short>(face);
  VekSurface* const surface = maker->CreateDraftSurface(draft);
  // Where the factory makes no surface, `orientation` stays as it came and null is returned.
  if (surface) orientation = FindOrientation(*surface, layout_.faces[face].first, rows);
  return surface;
}
