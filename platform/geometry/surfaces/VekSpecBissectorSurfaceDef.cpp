/*
 * Defines a ruled surface along a first curve: each ruling starts at the curve and follows the
 * normal of its support, or a blend with the normal of a second support whose place is matched
 * through the edge. CreateCarrier samples this definition into rows for a VekGenericRuledSurface,
 * and Extrapolation appends rows to that carrier. Both go through Record::Sample, which has Define
 * compute single rulings and Constrain bend them. Constraints, level and mandatory parameters act
 * only on rows sampled after they are set, so they belong before CreateCarrier.
 */
#include "VekSpecBissectorSurfaceDef.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekEdgeCurve.h"
#include "VekGenericRuledSurface.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryReader.h"
#include "VekGeometryUse.h"
#include "VekGeometryWriter.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCurve.h"
#include "VekReferenceVisitor.h"
#include "VekRulings.h"
#include "VekSpecSurface.h"
#include "VekTolerance.h"

namespace {

// What one end has to meet: start point and direction of the ruling and, with hasDerivatives,
// their first derivatives by the first curve's parameter.
struct Constraint {
  VekMathPoint point;
  VekMathVector normal, dPoint, dNormal;
  bool hasDerivatives = false;
};

using Expansion = VekJet<double, 2>;

// 1 at x = 0 and 0 from x = 1 on, flat to the second order at both; and the same for a slope of 1.
Expansion Fade(double x, double slope, bool forSlope) {
  Expansion jet(0.0);
  if (x >= 1) return jet;
  const double square = x * x, cube = square * x;
  double f, d, dd;
  // Halfway, at x = 0.5, the slope polynomial gives 0.15625 and the value polynomial 0.5.
  if (forSlope)
    f = x - 6 * cube + 8 * square * square - 3 * cube * square, d = 1 - 18 * square + 32 * cube - 15 * square * square,
    dd = -36 * x + 96 * square - 60 * cube;
  else
    f = 1 - 10 * cube + 15 * square * square - 6 * cube * square, d = -30 * square + 60 * cube - 30 * square * square,
    dd = -60 * x + 180 * square - 120 * cube;
  // The jet holds Taylor coefficients in t, not derivatives: slope is dx/dt and enters once per
  // order, and the second derivative is halved. With dd = 4 and slope = 0.5 the last coefficient
  // is 0.5.
  jet.c[0] = f, jet.c[VekJetIndex(1, 0)] = d * slope, jet.c[VekJetIndex(2, 0)] = 0.5 * dd * slope * slope;
  return jet;
}

void AddTo(VekJet3<double, 2>& jet, const VekMathVector& change, const Expansion& share) {
  for (int c = 0; c < 3; ++c) jet.x[c] = jet.x[c] + share * change[c];
}

}  // namespace

// low and high are the range covered now, which Extrapolation widens. Index 0 of ends belongs to
// the lower end, 1 to the upper. mapping and carrier stay null until CreateCarrier or Read sets
// them.
struct VekSpecBissectorSurfaceDef::Record {
  VekGeometryUse<VekEdgeCurve> edge;
  VekGeometryUse<VekPCurve> first, second;
  // ratio weighs the normals: 0 takes the first alone, 1 the second alone. height may be negative,
  // so its magnitude is taken where a size is needed.
  double low, high, ratio, height;
  int level = 2;
  std::vector<double> mandatory;
  std::optional<Constraint> ends[2];
  std::optional<VekMathPoint> through;
  std::unique_ptr<VekMathSetOfPointsND> mapping;
  VekGenericRuledSurface* carrier = nullptr;  // kept alive by the surface that owns this definition
  // Where the end constraints were set: they stay there when the range grows.
  double constrainedLow, constrainedHigh;

  VekRuling Define(double t) const;
  VekJet3<double, 2> SecondNormal(const VekCrvParam& at, const VekJet3<double, 2>& point) const;
  void Constrain(double t, VekRuling& ruling) const;
  VekSectionTable Sample(double from, double to, const VekTolerance& tolerance) const;
  void SetMapping(const std::vector<double>& params);
};

// The normal of the second support at the corresponding point, as an expansion in the first curve's parameter.
VekJet3<double, 2> VekSpecBissectorSurfaceDef::Record::SecondNormal(const VekCrvParam& at,
                                                                    const VekJet3<double, 2>& point) const {
  VekCrvParam other;
  // A result of 0 means that a corresponding parameter was found. Without one there is no second
  // normal to blend in, so the sampling ends with the error.
  if (edge->GetEquivalentParam(at, first, second, other) != 0)
    VekGeometricObjectsInputError::Raise("The two curves of a bisector do not correspond");
  const VekJet3<double, 2> curve = VekExpandPointOf(*second, other), normal = VekExpandNormalAlong(*second, other);
  // t2 = a s + b s^2 from two points that stay together.
  VekMathVector p1, p2, q1, q2;
  for (int c = 0; c < 3; ++c) {
    p1[c] = point.x[c].c[VekJetIndex(1, 0)], p2[c] = point.x[c].c[VekJetIndex(2, 0)];
    q1[c] = curve.x[c].c[VekJetIndex(1, 0)], q2[c] = curve.x[c].c[VekJetIndex(2, 0)];
  }
  const double speed = q1.SquareNorm();
  if (!(speed > 0)) return normal;
  // Equal points at equal s require p1 = a q1 and p2 = b q1 + a^2 q2. Projecting both equations on
  // q1 solves them for a and b, hence the division by its square, which must not be zero.
  const double a = (p1 * q1) / speed, b = (q1 * (p2 - q2 * (a * a))) / speed;
  VekJet3<double, 2> result = normal;
  // Inserts t2 into the expansion of the normal. With a = 2, b = 0.5, n1 = 3 and n2 = 1 the
  // coefficients become 6 and 1.5 + 4 = 5.5; the constant term stays.
  for (int c = 0; c < 3; ++c) {
    const double n1 = normal.x[c].c[VekJetIndex(1, 0)], n2 = normal.x[c].c[VekJetIndex(2, 0)];
    result.x[c].c[VekJetIndex(1, 0)] = a * n1;
    result.x[c].c[VekJetIndex(2, 0)] = b * n1 + a * a * n2;
  }
  return result;
}

// Blends and normalizes whole expansions, not just values, so the two derivatives that the rows
// need come out along with the ruling. The constraints come last because they are changes to the
// finished ruling.
VekRuling VekSpecBissectorSurfaceDef::Record::Define(double t) const {
  const VekCrvParam at = first->CreateParam(t);
  VekRuling ruling{VekExpandPointOf(*first, at), VekExpandNormalAlong(*first, at)};
  if (second && edge && ratio != 0) {
    ruling.direction = ruling.direction * (1 - ratio) + SecondNormal(at, ruling.point) * ratio;
    const Expansion square = ruling.direction.SquareNorm();
    // Normals (1, 0, 0) and (0, 1, 0) at ratio 0.5 have a square of 0.5 and pass. Opposite ones
    // cancel at that ratio and leave no direction to normalize.
    if (!(square.c[0] > 1e-12))
      VekGeometricObjectsInputError::Raise("The normals of a bisector's supports are opposite");
    ruling.direction = ruling.direction * square.InverseRoot();
  }
  Constrain(t, ruling);
  return ruling;
}

// Adds the difference between the wanted and the defined ruling at an end, faded out over a
// quarter of the constrained range. The two fades therefore never overlap, and the middle half
// keeps its definition as far as the ends are concerned.
void VekSpecBissectorSurfaceDef::Record::Constrain(double t, VekRuling& ruling) const {
  const double quarter = 0.25 * (constrainedHigh - constrainedLow);
  for (int side = 0; side < 2; ++side) {
    if (!ends[side]) continue;
    const double end = side == 0 ? constrainedLow : constrainedHigh, inwards = side == 0 ? 1 : -1;
    // For a range from 0 to 8 the quarter is 2, so t = 1 gives x = 0.5 at the lower end, and t = 7
    // the same at the upper one. Beyond the end x stays 0, which keeps the value change whole
    // there.
    const double x = std::max(0.0, inwards * (t - end) / quarter), slope = inwards / quarter;
    if (x >= 1) continue;
    // Compares the end of the definition itself with the wanted one.
    const VekCrvParam at = first->CreateParam(end);
    // Repeats the blend of Define without the constraints. Calling Define here would lead back
    // into Constrain for the same end and never return.
    const VekJet3<double, 2> point = VekExpandPointOf(*first, at);
    VekJet3<double, 2> normal = VekExpandNormalAlong(*first, at);
    if (second && edge && ratio != 0) {
      normal = normal * (1 - ratio) + SecondNormal(at, point) * ratio;
      normal = normal * normal.SquareNorm().InverseRoot();
    }
    const Expansion value = Fade(x, slope, false), rate = Fade(x, slope, true);
    // Coefficient k of an expansion is the value for k = 0 and the first derivative for k = 1, so
    // no factorial is needed to compare it with the wanted vector.
    const auto change = [](const VekJet3<double, 2>& from, int k, const auto& to) {
      const int at = VekJetIndex(k, 0);
      return VekMathVector(to[0] - from.x[0].c[at], to[1] - from.x[1].c[at], to[2] - from.x[2].c[at]);
    };
    const Constraint& wanted = *ends[side];
    AddTo(ruling.point, change(point, 0, wanted.point), value);
    AddTo(ruling.direction, change(normal, 0, wanted.normal), value);
    if (wanted.hasDerivatives) {
      // The rate fade starts with derivative inwards / quarter in t; the factor inwards * quarter
      // cancels that. At the upper end with a quarter of 2, -0.5 times -2 leaves exactly the
      // missing derivative. The value fade is flat at the end and does not disturb it.
      AddTo(ruling.point, change(point, 1, wanted.dPoint) * (inwards * quarter), rate);
      AddTo(ruling.direction, change(normal, 1, wanted.dNormal) * (inwards * quarter), rate);
    }
    // Adding vectors changes the length of the direction, so it is made a unit vector again,
    // derivatives included.
    ruling.direction = ruling.direction * ruling.direction.SquareNorm().InverseRoot();
  }
  if (!through) return;
  VekCrvParam nearest;
  if (!first->InvertPoint(*through, nearest)) {
    // The point lies beside the curve: its nearest place by samples is enough for the middle of a soft change.
    double best = HUGE_VAL;
    // A curve of 20 arcs gets 80 steps and thus 81 samples, both ends included. Of equally near
    // samples the first one wins.
    const int samples = std::max(64, 4 * first->GetNumberOfArcs());
    for (int k = 0; k <= samples; ++k) {
      const VekCrvParam at = first->CreateParam(constrainedLow + (constrainedHigh - constrainedLow) * k / samples);
      const double square = first->EvalPoint(at).SquareDistanceTo(*through);
      if (square < best) best = square, nearest = at;
    }
  }
  const VekJet3<double, 2> point = VekExpandPointOf(*first, nearest), normal = VekExpandNormalAlong(*first, nearest);
  const VekMathVector along(normal.x[0].c[0], normal.x[1].c[0], normal.x[2].c[0]);
  VekMathVector aside = *through - VekMathPoint(point.x[0].c[0], point.x[1].c[0], point.x[2].c[0]);
  // Keeps only the part across the first support's normal: an offset (1, 2, 3) with normal (0, 0,
  // 1) becomes (1, 2, 0). With ratio 0 the dropped part would merely slide the ruling along
  // itself.
  aside = aside - along * (aside * along);
  const double x = std::fabs(t - nearest.GetParam()) / quarter;
  // The sign of the slope changes at the nearest place, but the fade is flat to the second order
  // there, so both sides join smoothly.
  if (x < 1) AddTo(ruling.point, aside, Fade(x, (t < nearest.GetParam() ? -1 : 1) / quarter, false));
}

// Gives one table of rows from `from` to `to`, with six columns: the point at v = 0 and the one at
// v = height. Knots of both curves become start parameters, so that no quintic has to span a place
// where a curve changes its formula.
VekSectionTable VekSpecBissectorSurfaceDef::Record::Sample(double from, double to,
                                                           const VekTolerance& tolerance) const {
  std::vector<double> params = VekGetKnotsInside(*first, from, to);
  const auto add = [&](double t) {
    // Strictly inside only; mandatory parameters outside this range are passed over here but stay
    // stored for a later Extrapolation.
    if (t > from && t < to) params.push_back(t);
  };
  for (const double t : mandatory) add(t);
  if (VekCrvParam a, b; second && edge && edge->GetEquivalentParam(first->CreateParam(from), first, second, a) == 0 &&
                        edge->GetEquivalentParam(first->CreateParam(to), first, second, b) == 0) {
    // The second curve may run against the first, which would make the upper parameter the smaller
    // one.
    const auto [low, high] = std::minmax({a.GetParam(), b.GetParam()});
    if (low < high)
      for (const double t : VekGetKnotsInside(*second, low, high))
        if (edge->GetEquivalentParam(second->CreateParam(t), second, first, a) == 0) add(a.GetParam());
  }
  std::sort(params.begin(), params.end());
  const double least = 1e-9 * (to - from);
  // Needs the sorted order, since the difference is taken without a sign. Parameters closer than a
  // billionth of the range would give almost empty intervals; the earlier one is kept.
  params.erase(std::unique(params.begin(), params.end(), [least](double a, double b) { return b - a <= least; }),
               params.end());
  // The earlier of two close parameters may have displaced `to`, so the exact end is put back.
  params.back() = to;
  const VekRulingAccuracy accuracy{0.1 * tolerance.Resolution(), std::fabs(height), 1, level};
  VekSectionTable table = VekSampleRulings([this](double t) { return Define(t); }, params, accuracy);
  // From point and direction to the points at v = 0 and v = height.
  table.endsInDirection = false;
  // The height is constant, so values and both derivatives take the same formula: point (1, 2, 3)
  // with direction (0, 0, 1) and height 5 gives the far point (1, 2, 8).
  for (std::vector<double>* const numbers : {&table.values, &table.d1, &table.d2})
    for (size_t row = 0; row < table.params.size(); ++row)
      for (size_t c = 0; c < 3; ++c) {
        double& far = (*numbers)[6 * row + 3 + c];
        far = (*numbers)[6 * row + c] + height * far;
      }
  return table;
}

// Pairs each row parameter with itself, because the surface runs with the first curve's own
// parameter: 1.5 becomes (1.5, 1.5). The former set is destroyed, so pointers obtained from
// GetMapping end here.
void VekSpecBissectorSurfaceDef::Record::SetMapping(const std::vector<double>& params) {
  mapping = std::make_unique<VekMathSetOfPointsND>(2, static_cast<int>(params.size()));
  for (const double t : params) {
    const double row[2] = {t, t};
    mapping->AddPoint(row);
  }
}

VekSpecBissectorSurfaceDef::VekSpecBissectorSurfaceDef(VekSoftwareConfiguration*, VekEdgeCurve* edge, VekPCurve* first,
                                                       VekPCurve* second, const VekCrvLimits& onFirst, double ratio,
                                                       double height)
    : record_(new Record) {
  if (!first || (second && !edge))
    VekGeometricObjectsInputError::Raise("A bisector is given no curve, or two without their edge");
  record_->edge = edge, record_->first = first, record_->second = second;
  onFirst.GetExtremities(record_->low, record_->high);
  // The negated comparison also rejects NaN limits, and the sum is not finite as soon as ratio or
  // height is not.
  if (onFirst.IsEmpty() || !(record_->high > record_->low) || !std::isfinite(ratio + height))
    VekGeometricObjectsInputError::Raise("A bisector is given no limits on its first curve");
  record_->constrainedLow = record_->low, record_->constrainedHigh = record_->high;
  record_->ratio = ratio;
  // A height of 0 names no ruling; one unit of the model does.
  record_->height = height != 0 ? height : first->GetToleranceObject().Scale();
}

VekSpecBissectorSurfaceDef::~VekSpecBissectorSurfaceDef() = default;

void VekSpecBissectorSurfaceDef::ForceLevel(short level) { record_->level = std::clamp<int>(level, 0, 2); }

void VekSpecBissectorSurfaceDef::AppendMandatorySamplingPoints(const VekRawColldouble& params) {
  record_->mandatory.insert(record_->mandatory.end(), params.begin(), params.end());
}

// Side 0 is the lower end and 1 the upper; other values are ignored. A new constraint replaces the
// former one of that side, derivatives included.
void VekSpecBissectorSurfaceDef::SetConstraintsAtExtremities(const VekMathPoint& point, const VekMathVector& normal,
                                                             short side) {
  if (side == 0 || side == 1) record_->ends[side] = Constraint{point, VekMathDirection(normal), {}, {}, false};
}

void VekSpecBissectorSurfaceDef::SetFirstOrderConstraints(short side, const VekMathPoint& point,
                                                          const VekMathVector& normal, const VekMathVector& dPoint,
                                                          const VekMathVector& dNormal) {
  if (side == 0 || side == 1) record_->ends[side] = Constraint{point, VekMathDirection(normal), dPoint, dNormal, true};
}

void VekSpecBissectorSurfaceDef::ForceThroughPoint(const VekMathPoint& point) { record_->through = point; }

VekSurface* VekSpecBissectorSurfaceDef::CreateCarrier(VekGeoFactory* holder) {
  const VekSectionTable table = record_->Sample(record_->low, record_->high, record_->first->GetToleranceObject());
  VekMathSetOfPointsND params(1), points(6), d1(6), d2(6);
  table.GetSets(params, points, d1, d2);
  // 0 and 3 are the columns where the near and the far point begin in a row of six.
  VekGenericRuledSurface* const carrier =
      VekMakeGeometry<VekGenericRuledSurface>(holder, VekBlendRows{&params, &points, &d1, &d2, 0, 3});
  carrier->SetHeights(0, record_->height);
  record_->carrier = carrier;
  record_->SetMapping(table.params);
  return carrier;
}

// Null before CreateCarrier, and replaced by Extrapolation.
const VekMathSetOfPointsND* VekSpecBissectorSurfaceDef::GetMapping() const { return record_->mapping.get(); }

void VekSpecBissectorSurfaceDef::GetBissectorData(VekEdgeCurve*& edge, VekPCurve*& first, VekPCurve*& second,
                                                  VekCrvLimits& onFirst) const {
  edge = record_->edge, first = record_->first, second = record_->second;
  onFirst.SetExtremities(record_->low, record_->high, record_->first->GetParamReference());
}

double VekSpecBissectorSurfaceDef::GetHeight() const { return record_->height; }

void VekSpecBissectorSurfaceDef::GetInternalLimits(VekSurLimits& limits) const {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  const double height = std::fabs(record_->height);
  // Only v is cut, and evenly on both sides of the curve whatever the sign of the height: with
  // height -5, v from -8 to 3 becomes -5 to 3.
  limits.SetExtremities(u0, std::max(v0, -height), u1, std::min(v1, height));
}

// Only widens the range: with 0 to 10 covered, limits of -2 to 9 add rows from -2 to 0 and leave
// the upper end alone. Without a carrier nothing changes, not even the stored range.
void VekSpecBissectorSurfaceDef::Extrapolation(const VekCrvLimits& limits, VekSoftwareConfiguration*) {
  double low, high;
  limits.GetExtremities(low, high);
  if (limits.IsEmpty() || !record_->carrier) return;
  const VekTolerance& tolerance = record_->first->GetToleranceObject();
  const auto append = [&](double from, double to) {
    const VekSectionTable table = record_->Sample(from, to, tolerance);
    VekMathSetOfPointsND params(1), points(6), d1(6), d2(6);
    table.GetSets(params, points, d1, d2);
    record_->carrier->AppendData(params, points, d1, d2, 0, 3);
  };
  // The old border serves as the other end of the new rows, so the range may be updated only after
  // they are sampled.
  if (low < record_->low - tolerance.Epsg()) append(low, record_->low), record_->low = low;
  if (high > record_->high + tolerance.Epsg()) append(record_->high, high), record_->high = high;
  VekMathSetOfPointsND params(1), points(6), d1(6), d2(6);
  // The mapping is taken from the carrier's own rows after appending, not from the sampled ones,
  // so that both agree.
  record_->carrier->GetConstructionData(params, points, d1, d2);
  record_->SetMapping(std::vector<double>(params.GetData(), params.GetData() + params.GetNumberOfPoints()));
  if (surface_) surface_->Update();
}

void VekSpecBissectorSurfaceDef::VisitReferences(VekReferenceVisitor& visitor) const {
  visitor.Basis(record_->edge);
  visitor.Basis(record_->first);
  visitor.Basis(record_->second);
}

// Read takes the items in this same order, so the two must change together. Carrier and mapping
// are not written: Read is handed the one and rebuilds the other.
void VekSpecBissectorSurfaceDef::Write(VekGeometryWriter& out) const {
  const Record& r = *record_;
  out.Reference(r.edge);
  out.Reference(r.first);
  out.Reference(r.second);
  for (const double x : {r.low, r.high, r.constrainedLow, r.constrainedHigh}) out.Number(x, VekGeometryWriter::kLength);
  out.Number(r.ratio);
  out.Number(r.height, VekGeometryWriter::kLength);
  out.Int(r.level);
  out.Int(static_cast<int>(r.mandatory.size()));
  out.Numbers(r.mandatory.data(), static_cast<int>(r.mandatory.size()), VekGeometryWriter::kLength);
  for (const std::optional<Constraint>& end : r.ends) {
    // 0 stands for no constraint, 1 for point and normal, 2 for derivatives as well. Kind 1 still
    // writes both derivative vectors, which keeps the layout the same.
    out.Int(end ? 1 + end->hasDerivatives : 0);
    if (!end) continue;
    out.Point(end->point);
    out.Vector(end->normal, 0);
    out.Vector(end->dPoint, 0);
    out.Vector(end->dNormal, -1);
  }
  out.Int(r.through.has_value());
  if (r.through) out.Point(*r.through);
}

std::unique_ptr<VekSpecSurfaceDef> VekSpecBissectorSurfaceDef::Read(VekGeometryReader& in, VekSurface* basic) {
  VekEdgeCurve* const edge = in.Reference<VekEdgeCurve>(true);
  VekPCurve* const first = in.Reference<VekPCurve>();
  VekPCurve* const second = in.Reference<VekPCurve>(true);
  double range[4];
  in.Numbers(range, 4);
  in.Require(range[0] < range[1] && range[2] < range[3], "limits of a bisector");
  const double ratio = in.Number(), height = in.Number();
  auto definition = std::make_unique<VekSpecBissectorSurfaceDef>(
      nullptr, edge, first, second, VekCrvLimits(range[0], range[1], first->GetParamReference()), ratio, height);
  Record& r = *definition->record_;
  // The constructor has set these to the current range; after an Extrapolation the stored ones
  // differ and must win, or the fades would move.
  r.constrainedLow = range[2], r.constrainedHigh = range[3];
  r.level = in.Int(0, 2);
  r.mandatory = in.Numbers(in.Count(0, sizeof(double)));
  for (std::optional<Constraint>& end : r.ends) {
    const int kind = in.Int(0, 2);
    if (kind == 0) continue;
    Constraint constraint;
    constraint.point = in.Point(), constraint.normal = in.Vector();
    constraint.dPoint = in.Vector(), constraint.dNormal = in.Vector();
    constraint.hasDerivatives = kind == 2;
    end = constraint;
  }
  if (in.Int(0, 1)) r.through = in.Point();
  // The cast below does no check of its own, so the type has to be established first.
  in.Require(basic->IsATypeOf(VekGenericRuledSurface::kType), "basic surface of a bisector");
  r.carrier = static_cast<VekGenericRuledSurface*>(basic);
  VekMathSetOfPointsND params(1), points(6), d1(6), d2(6);
  r.carrier->GetConstructionData(params, points, d1, d2);
  r.SetMapping(std::vector<double>(params.GetData(), params.GetData() + params.GetNumberOfPoints()));
  return definition;
}
