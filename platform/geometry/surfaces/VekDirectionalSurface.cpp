/*
 * Describes a surface of straight rulings that start on a guide curve and follow the normal of its
 * support, turned by a fixed angle. The guide is sampled into a table of sections, and evaluation
 * reads that table, not the guide: it expands point and direction in u and goes v along the
 * direction. The table is shared as constant, so new guide limits put another one in its place.
 * The table and the stored limits low_ and high_ must change together.
 */
#include "VekDirectionalSurface.h"

#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathPolynomXY.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCurve.h"
#include "VekReferenceVisitor.h"
#include "VekRulings.h"
#include "VekTolerance.h"

namespace {

// The support's normal, turned by a fixed angle about the guide's tangent.
VekRuling Define(const VekPCurve& guide, double angle, double t) {
  const VekCrvParam at = guide.CreateParam(t);
  VekRuling ruling{VekExpandPointOf(guide, at), VekExpandNormalAlong(guide, at)};
  // Without a turn the normal serves as it is, and the derivatives of the guide are not needed.
  if (angle == 0) return ruling;
  VekCrvEvalLocal result;
  // The direction is carried with two derivatives, and the tangent is itself a first derivative,
  // so the guide is needed up to the third.
  guide.Eval(at, VekCrvEvalCommand::EvalUpToThirdDerivative, result);
  VekJet3<double, 2> tangent;
  for (int c = 0; c < 3; ++c) {
    tangent.x[c] = VekJet<double, 2>(result.values[3 + c]);
    tangent.x[c].c[VekJetIndex(1, 0)] = result.values[6 + c];
    // Jets hold Taylor coefficients, so the second derivative is halved: 6 is stored as 3.
    tangent.x[c].c[VekJetIndex(2, 0)] = 0.5 * result.values[9 + c];
  }
  // Normalised as a jet, so that the derivatives belong to the unit tangent and not to the raw
  // one.
  tangent = tangent * tangent.SquareNorm().InverseRoot();
  // Rotation about the tangent; the term along the axis drops out because the normal is
  // perpendicular to it. Tangent X, normal Y and an angle of pi/2 give Z.
  ruling.direction = ruling.direction * std::cos(angle) + tangent.Cross(ruling.direction) * std::sin(angle);
  return ruling;
}

VekSectionTable Sample(const VekPCurve& guide, double low, double high, double angle, const VekTolerance& tolerance) {
  // Callers go far along the rulings, so no difference of directions may show. Quintics reach that with few rows more.
  const VekRulingAccuracy accuracy{0.1 * tolerance.Resolution(), 0, tolerance.AngleEpsilon(), 2};
  return VekSampleRulings([&](double t) { return Define(guide, angle, t); }, VekGetKnotsInside(guide, low, high),
                          accuracy);
}

std::shared_ptr<const VekSectionTable> Publish(VekSectionTable table) {
  // Build comes first, as the table is constant once it is shared.
  table.Build();
  return std::make_shared<const VekSectionTable>(std::move(table));
}

std::shared_ptr<const VekSectionTable> MakeTable(const VekPCurve* guide, const VekCrvLimits& limits, double angle,
                                                 const VekTolerance& tolerance) {
  // The public constructor calls this while it forms the arguments for the other one, so a null
  // guide or bad limits are raised before the base exists.
  if (!guide) VekGeometricObjectsInputError::Raise("A directional surface is given no guide");
  double low, high;
  limits.GetExtremities(low, high);
  // Written as a negation so that NaN limits fail as well.
  if (limits.IsEmpty() || !(high > low) || !std::isfinite(angle))
    VekGeometricObjectsInputError::Raise("A directional surface is given no limits on its guide");
  return Publish(Sample(*guide, low, high, angle, tolerance));
}

}  // namespace

VekDirectionalSurface::VekDirectionalSurface(VekGeoFactory* holder, VekPCurve* guide, const VekCrvLimits& limits,
                                             double angle, double factor, VekMathSetOfPointsND* mapping)
    : VekDirectionalSurface(holder, guide, limits.GetLowParam(), limits.GetHighParam(), angle, factor,
                            MakeTable(guide, limits, angle, ToleranceOf(holder))) {
  if (!mapping) return;
  VekMathSetOfPointsND rows(2, GetNumberOfSections());
  for (const double t : GetTable().params) {
    // Surface u and guide parameter are the same number, so a section at 2.5 gives the row (2.5,
    // 2.5).
    const double row[2] = {t, t};
    rows.AddPoint(row);
  }
  *mapping = rows;
}

// Expects a published table that covers low to high; neither is compared with the other here.
VekDirectionalSurface::VekDirectionalSurface(VekGeoFactory* holder, VekPCurve* guide, double low, double high,
                                             double angle, double factor, std::shared_ptr<const VekSectionTable> table)
    : VekSectionSurface(holder, std::move(table)),
      guide_(guide),
      angle_(angle),
      factor_(factor),
      low_(low),
      high_(high) {
  const double size = GetToleranceObject().ModelSize();
  SetMaxRangeV(-size, size);
  // Must follow SetMaxRangeV, because it copies the maximal limits, v range included.
  SetCurrentLimits(GetMaxLimits());
}

void VekDirectionalSurface::GetGuideLimits(VekCrvLimits& limits) const {
  limits.SetExtremities(low_, high_, guide_->GetParamReference());
}

void VekDirectionalSurface::SetGuideLimits(const VekCrvLimits& limits) {
  double low, high;
  limits.GetExtremities(low, high);
  if (limits.IsEmpty() || !(high > low))
    VekGeometricObjectsInputError::Raise("A directional surface is given no limits on its guide");
  const double epsilon = GetToleranceObject().Epsg();
  // One shortened end is enough to sample everything anew: going from 0..10 to 2..15 rebuilds the
  // whole of 2..15.
  if (low > low_ + epsilon || high < high_ - epsilon) {  // shorter: a new surface
    ReplaceTable(MakeTable(guide_, limits, angle_, GetToleranceObject()));
  } else {  // longer: rows are added, and the old patches stay
    // A copy, since the shared table is constant. Going from 0..10 to -5..10 samples only -5..0
    // and joins it on.
    VekSectionTable table = GetTable();
    const VekTolerance& tolerance = GetToleranceObject();
    if (low < low_ - epsilon) table.Continue(Sample(*guide_, low, low_, angle_, tolerance), tolerance);
    if (high > high_ + epsilon) table.Continue(Sample(*guide_, high_, high, angle_, tolerance), tolerance);
    ReplaceTable(Publish(std::move(table)));
    // An end moved inwards by no more than epsilon keeps its old value, because the old rows still
    // reach that far.
    low = std::min(low, low_), high = std::max(high, high_);
  }
  // Stored last: if the checks or the sampling raise an error, the old limits still match the old
  // table.
  low_ = low, high_ = high;
}

namespace {
// Taylor coefficients of P(u) + v D(u), with P in columns 0 to 2 and D in 3 to 5. For v = 4, a
// point coefficient of 2 and a direction coefficient of 0.5 give 4; the first order in v is D
// itself, and higher ones vanish. Numbers and intervals share the formula.
template <class T>
void Rule(const T (*columns)[VekSectionTable::kMaxColumns], const T& v, int order, T* jet) {
  for (int i = 0; i <= order; ++i)
    for (int j = 0; i + j <= order; ++j)
      for (int c = 0; c < 3; ++c)
        jet[3 * VekJetIndex(i, j) + c] = j == 0   ? columns[i][c] + v * columns[i][3 + c]
                                         : j == 1 ? columns[i][3 + c]
                                                  : T();
}
}  // namespace

void VekDirectionalSurface::EvalJet(int i, int, double u, double v, int order, double* jet) const {
  // Six rows of coefficients, for orders 0 to 5, so order may not exceed 5. The patch index in v
  // plays no part, as a ruling is one linear piece.
  double columns[6][VekSectionTable::kMaxColumns];
  GetTable().Expand(i, u, order, columns);
  Rule(columns, v, order, jet);
}

void VekDirectionalSurface::EvalJet(int i, int, const VekMathInterval& u, const VekMathInterval& v, int order,
                                    VekMathInterval* jet) const {
  VekMathInterval columns[6][VekSectionTable::kMaxColumns];
  GetTable().Expand(i, u, order, columns);
  Rule(columns, v, order, jet);
}

std::unique_ptr<VekMathFunctionXY> VekDirectionalSurface::CreatePatchFunction(int i, int, int coordinate) const {
  // Degree 5 in u and 1 in v: callers read these polynomials, patch i between the mapping rows i and i + 1.
  const VekSectionTable& table = GetTable();
  // The table has its own numbering of intervals, so the patch index is translated before rows are
  // read.
  const int interval = table.Interval(i);
  const double middle = 0.5 * (table.params[size_t(interval)] + table.params[size_t(interval) + 1]);
  double columns[6][VekSectionTable::kMaxColumns], c[12];
  table.Expand(i, middle, 5, columns);
  // Coefficient 2k + j belongs to power k of u and power j of v: point first, then direction.
  for (int k = 0; k < 6; ++k) c[2 * k] = columns[k][coordinate], c[2 * k + 1] = columns[k][3 + coordinate];
  // The expansion is centred on the middle of the interval, given relative to the start of the
  // patch: for 2 to 4 the centre is 3 and the offset 1.
  return std::make_unique<VekMathPolynomXY>(5, 1, c, middle - GetParamReference()->GetLowU(i), 0);
}

void VekDirectionalSurface::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(guide_); }

void VekDirectionalSurface::Write(VekGeometryWriter& out) const {
  out.Reference(guide_);
  out.Number(low_, VekGeometryWriter::kLength);
  out.Number(high_, VekGeometryWriter::kLength);
  out.Number(angle_);
  out.Number(factor_);
  // The sections are stored as well, so Read restores them without sampling the guide again.
  GetTable().Write(out);
}

VekGeometry* VekDirectionalSurface::Read(VekGeometryReader& in) {
  VekPCurve* const guide = in.Reference<VekPCurve>();
  const double low = in.Number(), high = in.Number(), angle = in.Number(), factor = in.Number();
  in.Require(low < high, "guide limits");
  // A table read back goes through Publish like a sampled one, since it must be built before it is
  // shared.
  return in.Make<VekDirectionalSurface>(guide, low, high, angle, factor, Publish(VekSectionTable::Read(in, 6, true)));
}

static const VekGeometryKind kind(VekDirectionalSurface::kType, "VekDirectionalSurface", &VekDirectionalSurface::Read);
