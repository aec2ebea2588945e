/*
 * Evaluates one support of a blend, which is a curve, a surface or a fixed point: its place,
 * tangents and unit normal, and how these move along a given way. Surfaces are read as jets of
 * Taylor coefficients, from which contacts and motions are composed; where the tangents yield no
 * normal, the surface's own normal evaluation steps in. The last jet of a surface and of a curve
 * is kept in the object even by const methods, so repeated questions about one place cost little.
 * The free functions at the end combine contacts of two supports, or the arms of a section, into
 * centres, angles and speeds.
 */
#include "VekBlendSide.h"

#include <algorithm>
#include <cmath>

#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekFollowEdgeCurves.h"
#include "VekFormulaBreaks.h"
#include "VekMathNxNFullMatrix.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekProcOffsetSurface.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekMeantShape.h"

namespace {

// A normal shorter than this part of the product of its tangents has lost too many digits.
constexpr double kLostNormal = 1e-8;
// A section nearer than this to closed, or to a half turn, has no derivatives worth the name: squared tangent of a half
// angle of a thousandth of a degree.
constexpr double kClosedSection = 1e-10;

// Row k of a jet: the coefficient of du^i dv^j stands at (i + j) (i + j + 1) / 2 + j.
VekMathVector Coefficient(const double* jet, int k) { return VekMathVector(jet + 3 * k); }

// Whether a place just below the line at which patch `patch` ends, of parameter k, belongs to the next one. Rounding
// leaves slight kinks between the patches of imported surfaces. Where a contact runs along such a line, now on this
// side of it, now on that, a kink throws it back each time. A hair beside the line both formulas tell the same place,
// so one will do.
bool BelongsBehind(const VekSurface& surface, const double* uv, const int* patch, int k, double line) {
  // The hair is a distance in space, hence the divisions by speed below when it is compared with a
  // parameter.
  constexpr double kMostHair = 5, kMostGap = 0.1, kMostKink = 2e-4;  // in resolutions; of the slope
  constexpr double kReach = 1e5;  // in resolutions: how far the centres of supports are that bend, at most
  const double at[2] = {k == 0 ? line : uv[0], k == 0 ? uv[1] : line},
               resolution = surface.GetToleranceObject().Resolution();
  double below[9], behind[9];
  // Both formulas are evaluated at the same place on the line itself, so that their differences
  // are the gap and the kink alone.
  surface.EvalJet(patch[0], patch[1], at[0], at[1], 1, below);
  surface.EvalJet(patch[0] + (k == 0), patch[1] + (k == 1), at[0], at[1], 1, behind);
  const double speed = Coefficient(below, 1 + k).Norm(),
               kink = (Coefficient(behind, 1 + k) - Coefficient(below, 1 + k)).Norm();
  // The smaller the kink, the narrower the strip given away. At speed 1, a kink of 1e-5 allows one
  // resolution, and one of 1e-4 is capped at five. Without a kink the strip has no width.
  return kink <= kMostKink * speed &&
         line - uv[k] <= resolution * std::min(kMostHair / speed, kReach * kink / (speed * speed)) &&
         (Coefficient(behind, 0) - Coefficient(below, 0)).Norm() <= kMostGap * resolution;
}

void Locate(const VekSurface& surface, const double* uv, int& i, int& j) {
  const VekSurParamReference& reference = *surface.GetParamReference();
  reference.Locate(uv[0], uv[1], i, j);
  constexpr double kNear = 1e-2;  // of the patch
  // Both directions are tested from the patch found first, so a step in u does not change the test
  // in v.
  const int patch[2] = {i, j};
  for (const int k : {0, 1}) {
    const VekSurPatchAxis* const axis = k == 0 ? reference.GetAxisU() : reference.GetAxisV();
    if (!axis || patch[k] >= axis->GetLast()) continue;
    const double low = axis->GetLow(patch[k]), line = axis->GetLow(patch[k] + 1);
    // Cheap tests come first, as BelongsBehind evaluates two jets. In a patch from 2 to 4, only
    // places from 3.98 on get that far.
    if (line - uv[k] > kNear * (line - low) || surface.GetContinuityAcrossPatches() > 0) continue;
    if (BelongsBehind(surface, uv, patch, k, line)) ++(k == 0 ? i : j);
  }
}

// The way has first derivatives d1 and second ones d2. Jets hold Taylor coefficients, so the
// quadratic part is doubled to become a derivative: for u^2 with d1 = (3, 0), bend is 9 and the
// second derivative 18.
VekBlendMotion Compose(const double* jet, const double* d1, const double* d2) {
  const VekMathVector u = Coefficient(jet, 1), v = Coefficient(jet, 2);
  const VekMathVector bend = Coefficient(jet, 3) * (d1[0] * d1[0]) + Coefficient(jet, 4) * (d1[0] * d1[1]) +
                             Coefficient(jet, 5) * (d1[1] * d1[1]);
  return {Coefficient(jet, 0), u * d1[0] + v * d1[1], u * d2[0] + v * d2[1] + bend * 2};
}

// The unit normal along the same way, from a jet of the third order: power series of the two tangents, of their product
// and of its length. Returns false, and writes nothing, where the tangents define none.
bool ComposeNormal(const double* jet, const double* d1, const double* d2, VekBlendMotion& normal) {
  // x2 and y2 are halved because everything up to the last step is a power series in the way's
  // parameter, not a row of derivatives.
  const double x = d1[0], y = d1[1], xx = x * x, xy = x * y, yy = y * y, x2 = d2[0] / 2, y2 = d2[1] / 2;
  const VekMathVector uu = Coefficient(jet, 3) * 2, uv = Coefficient(jet, 4), vv = Coefficient(jet, 5) * 2;
  const VekMathVector uuv = Coefficient(jet, 7), uvv = Coefficient(jet, 8);
  // a and b are the series of the tangents by u and by v. The factors 2 and 3 come from
  // differentiating the jet once by that parameter.
  const VekMathVector a[3] = {Coefficient(jet, 1), uu * x + uv * y,
                              uu * x2 + uv * y2 + Coefficient(jet, 6) * (3 * xx) + uuv * (2 * xy) + uvv * yy};
  const VekMathVector b[3] = {Coefficient(jet, 2), uv * x + vv * y,
                              uv * x2 + vv * y2 + uuv * xx + uvv * (2 * xy) + Coefficient(jet, 9) * (3 * yy)};
  const VekMathVector m[3] = {a[0] ^ b[0], (a[1] ^ b[0]) + (a[0] ^ b[1]),
                              (a[2] ^ b[0]) + (a[1] ^ b[1]) + (a[0] ^ b[2])};
  const double square = m[0].SquareNorm();
  // The negation also turns away NaN.
  if (!(std::sqrt(square) > kLostNormal * std::max(a[0].SquareNorm(), b[0].SquareNorm()))) return false;
  // The squared length is square * (1 + q1 t + q2 t^2), and its inverse root is length * (1 +
  // first t + second t^2). Multiplying m by that series gives the unit normal; the last factor 2
  // turns its quadratic coefficient into a second derivative.
  const double q1 = 2 * (m[0] * m[1]) / square, q2 = (m[1].SquareNorm() + 2 * (m[0] * m[2])) / square;
  const double length = 1 / std::sqrt(square), first = -q1 / 2, second = 0.375 * q1 * q1 - q2 / 2;
  normal = {m[0] * length, (m[1] + m[0] * first) * length, (m[2] + m[1] * first + m[0] * second) * (2 * length)};
  return true;
}

// From a jet of the second order, or of the first without the normal's derivatives. False, without a normal, at poles.
bool ReadContact(const double* jet, bool withNormalDerivs, VekBlendContact& contact) {
  // The point, the tangents and isRegular are written even when the result is false; the normal is
  // not.
  contact.P = Coefficient(jet, 0), contact.Pu = Coefficient(jet, 1), contact.Pv = Coefficient(jet, 2);
  const VekMathVector m = contact.Pu ^ contact.Pv;
  const double length = m.Norm();
  // Measured against the longer tangent, so very unequal tangents fail as well: perpendicular ones
  // of lengths 1 and 1e-9 give 1e-9, which is below the bound.
  contact.isRegular = length > kLostNormal * std::max(contact.Pu.SquareNorm(), contact.Pv.SquareNorm());
  if (!contact.isRegular) return false;
  contact.N = m / length;
  if (!withNormalDerivs) return true;
  const VekMathVector uu = Coefficient(jet, 3) * 2, cross = Coefficient(jet, 4), vv = Coefficient(jet, 5) * 2;
  // Takes away the part of the change along the normal, which only alters the length of the
  // product, and scales the rest to the unit normal.
  const auto derive = [&](const VekMathVector& dm) { return (dm - contact.N * (contact.N * dm)) / length; };
  contact.Nu = derive((uu ^ contact.Pv) + (contact.Pu ^ cross));
  contact.Nv = derive((cross ^ contact.Pv) + (contact.Pu ^ vv));
  return true;
}

// An offset has the normals of its reference, up to their sign where it folds back: one order less is enough. Returns
// false where the reference has no normal.
bool EvalOffset(const VekProcOffsetSurface& offset, int i, int j, const double* uv, VekBlendContact& contact) {
  double jet[18];
  offset.GetReferenceSurface()->EvalJet(i, j, uv[0], uv[1], 2, jet);
  if (!ReadContact(jet, true, contact)) return false;
  const double distance = offset.GetOffset();
  // The tangents of an offset are those of the reference plus the distance times the normal's
  // derivatives, which is why a jet of the second order will do.
  contact.P += contact.N * distance, contact.Pu += contact.Nu * distance, contact.Pv += contact.Nv * distance;
  const double area = (contact.Pu ^ contact.Pv) * contact.N;
  // Here the contact already holds values of the offset. EvalPatch then goes on with the offset's
  // own jet and writes them anew.
  if (!(std::fabs(area) > kLostNormal * std::max(contact.Pu.SquareNorm(), contact.Pv.SquareNorm()))) return false;
  // Turning the normal with its derivatives keeps it along Pu ^ Pv, the direction that ReadContact
  // gives.
  if (area < 0) contact.N = -contact.N, contact.Nu = -contact.Nu, contact.Nv = -contact.Nv;
  return true;
}

}  // namespace

// The shapes are held by pointer, and meant_ is the bare one from get(): this object does not keep
// it alive. An orientation of 0 counts as positive.
VekBlendSide::VekBlendSide(const VekConnectSupport& support)
    : surface_(support.surface),
      meant_(support.meant.get()),
      curve_(support.curve),
      onFace_(support.onFace),
      side_(support.orientation < 0 ? -1 : 1) {
  if (support.point) point_ = support.point->GetMathPoint() - VekMathPoint();
}

// A curve reads one parameter, a surface two, and a point none. A curve takes precedence if both
// are set.
VekMathVector VekBlendSide::EvalPoint(const double* uv) const {
  if (curve_) {
    VekMathVector point;
    EvalCurve(*uv, &point, 0);
    return point;
  }
  if (!surface_) return point_;
  return VekMathVector(FindJet(uv, 0).rows);
}

// Where there is a meant shape, it replaces the surface's formula but is still asked by the
// surface's patch numbers, since Locate works on surface_.
void VekBlendSide::EvalJet(const int* patch, const double* uv, int order, double* jet) const {
  meant_ ? meant_->EvalJet(patch[0], patch[1], uv[0], uv[1], order, jet)
         : surface_->EvalJet(patch[0], patch[1], uv[0], uv[1], order, jet);
}

// A kept jet of a higher order also serves lower ones, because their coefficients stand first. The
// place must match exactly. The reference returned is overwritten by the next call for another
// place or a higher order.
const VekBlendSide::Jet& VekBlendSide::FindJet(const double* uv, int order) const {
  if (order <= last_.order && uv[0] == last_.uv[0] && uv[1] == last_.uv[1]) return last_;
  // Marks the jet as void until it is complete, so that an evaluation left by an exception is not
  // taken for a result.
  last_.order = -1;
  std::copy_n(uv, 2, last_.uv);
  Locate(*surface_, uv, last_.patch[0], last_.patch[1]);
  EvalJet(last_.patch, uv, order, last_.rows);
  last_.order = order;
  return last_;
}

// Scales the parameter of a curve so that its unit is about a unit of length. The mean of 16
// speeds decides: with 10, the own parameter 5 becomes 50; between 0.5 and 2 the scale stays 1. It
// needs a curve, and the copy no longer wraps its parameter.
VekBlendSide VekBlendSide::WithLengths() const {
  constexpr int kSamples = 16;
  constexpr double kAlike = 2;  // such speeds are no harm
  VekBlendSide other = *this;
  const VekCrvLimits limits = curve_->GetLimits();
  double sum = 0;
  for (int k = 0; k < kSamples; ++k) {
    VekCrvParam at;
    at.SetParam((k + 0.5) / kSamples, limits);
    sum += curve_->EvalFirstDeriv(at).Norm();
  }
  const double speed = sum / kSamples;
  other.goesRound_ = false;
  other.scale_ = speed > 1 / kAlike && speed < kAlike ? 1 : speed;
  return other;
}

void VekBlendSide::FindLengths(double* lengths) const {
  constexpr int kSamples = 3;
  constexpr double kAlike = 4;  // such speeds are no harm
  // Stored lengths are positive once found, so a positive first one tells that both are there.
  if (lengths_[0] > 0) {
    std::copy_n(lengths_, 2, lengths);
    return;
  }
  double low[2], high[2], sums[2] = {0, 0}, jet[9];
  surface_->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (int i = 0; i < kSamples; ++i)
    for (int j = 0; j < kSamples; ++j) {
      // Samples stand in the middle of nine equal cells, at 1/6, 1/2 and 5/6 of each range, and so
      // keep off the borders, where poles often lie.
      const double uv[2] = {std::lerp(low[0], high[0], (i + 0.5) / kSamples),
                            std::lerp(low[1], high[1], (j + 0.5) / kSamples)};
      int patch[2];
      Locate(*surface_, uv, patch[0], patch[1]);
      surface_->EvalJet(patch[0], patch[1], uv[0], uv[1], 1, jet);
      for (int k = 0; k < 2; ++k) sums[k] += Coefficient(jet, k + 1).Norm();
    }
  for (int k = 0; k < 2; ++k) {
    const double speed = sums[k] / (kSamples * kSamples);
    // A mean speed of 3 is taken as 1, while 10 stays 10. A speed of zero, or NaN, also becomes 1,
    // so that the result can be divided by.
    lengths_[k] = lengths[k] = (speed > 1 / kAlike && speed < kAlike) || !(speed > 0) ? 1 : speed;
  }
}

VekBlendSide VekBlendSide::OnFace(const VekPCurve* onFace, int side) const {
  VekBlendSide other = *this;
  other.onFace_ = onFace, other.side_ = side < 0 ? -1 : 1;
  return other;
}

double VekBlendSide::GetModelScale() const {
  const VekGeometry* const support = surface_ ? static_cast<const VekGeometry*>(surface_) : curve_;
  // A point has no tolerance object here, so it counts as scale 1.
  return support ? support->GetToleranceObject().Scale() : 1;
}

// Undoes the scale, then brings a parameter beyond the ends of a closed curve back by whole turns.
// With limits 0 and 6, 14 becomes 2 and -1 becomes 5.
double VekBlendSide::GetOwnParam(double t) const {
  double low, high, own = t / scale_;
  if (!goesRound_) return own;
  const double slack = curve_->GetToleranceObject().Epsg();
  curve_->GetMaxLimits().GetExtremities(low, high);
  // The slack keeps a place that rounding has put just past an end from jumping to the other end.
  if ((own >= low - slack && own <= high + slack) || !curve_->IsClosed()) return own;
  const double turn = high - low;
  return own - turn * std::floor((own - low) / turn);
}

// Writes order + 1 vectors, the point first. A kept evaluation of a higher order at exactly the
// same t is used again.
void VekBlendSide::EvalCurve(double t, VekMathVector* derivatives, int order) const {
  CurveJet& last = lastOnCurve_;
  if (order > last.order || t != last.at) {
    last.order = -1;
    EvalNewPlace(t, last.derivatives, order);
    last.at = t, last.order = order;
  }
  std::copy_n(last.derivatives, order + 1, derivatives);
}

void VekBlendSide::EvalNewPlace(double t, VekMathVector* derivatives, int order) const {
  int arc;
  double local, rows[12] = {};
  curve_->GetParamReference()->Locate(GetOwnParam(t), arc, local);
  // The mask has one bit for the point and one for each derivative: order 2 gives 7.
  curve_->EvalLocal(arc, local, (2 << order) - 1, rows);
  // Where control points coincide, as in drawings, the curve stands still, and its derivatives are rounding. Those from
  // right beside that place tell where it leads.
  constexpr double kStill = 1e-6, kBeside = 1e-5;  // as a speed, as parameters are lengths; of the arc
  const VekMathVector speed(rows + 3);
  if (order > 0 && speed.SquareNorm() < kStill * kStill) {
    const VekCrvLimits whole = curve_->GetInternalArcLimits(arc);
    const double length = whole.GetHighParam() - whole.GetLowParam();
    double beside[12] = {};
    // The step goes towards the farther end, so it stays inside the arc: with length 2, it leads
    // from 0 to 2e-5 and from 2 to 2 - 2e-5.
    curve_->EvalLocal(arc, local + (local < 0.5 * length ? kBeside : -kBeside) * length, (2 << order) - 1, beside);
    // Replaces the derivatives only, and only if the curve is faster there; the point remains that
    // of the place asked for.
    if (VekMathVector(beside + 3).SquareNorm() > speed.SquareNorm()) std::copy(beside + 3, beside + 12, rows + 3);
  }
  double factor = 1;
  // Each derivative by the scaled parameter takes one more division: with scale 10, the first is
  // divided by 10 and the second by 100.
  for (int k = 0; k <= order; ++k, factor /= scale_) derivatives[k] = VekMathVector(rows + 3 * k) * factor;
}

bool VekBlendSide::MayFold() const {
  return surface_ && !meant_ && surface_->GetBasicSurface()->GetType() == VekProcOffsetSurface::kType;
}

// The signed ratio of the offset's area to that of its reference, negative where the offset has
// turned over: a cylinder of radius 5 offset by 7 towards its axis gives -0.4. Without an offset
// it is 1, and where the reference has no area 0. It needs a surface.
double VekBlendSide::EvalFold(const double* uv) const {
  const auto* const offset = dynamic_cast<const VekProcOffsetSurface*>(surface_->GetBasicSurface());
  if (!offset || meant_) return 1;
  int i, j;
  Locate(*surface_, uv, i, j);
  double jet[9], base[9];
  surface_->EvalJet(i, j, uv[0], uv[1], 1, jet);
  offset->GetReferenceSurface()->EvalJet(i, j, uv[0], uv[1], 1, base);
  const VekMathVector area = Coefficient(base, 1) ^ Coefficient(base, 2);
  const double square = area.SquareNorm();
  return square > 0 ? (Coefficient(jet, 1) ^ Coefficient(jet, 2)) * area / square : 0;
}

void VekBlendSide::Eval(const double* uv, bool withNormalDerivs, VekBlendContact& contact) const {
  // Offsets with normal derivatives skip the kept jet, since EvalPatch gets them from the
  // reference with one order less. A place without a normal goes there too, for the surface's own
  // one.
  if (!(withNormalDerivs && MayFold()) &&
      ReadContact(FindJet(uv, 1 + withNormalDerivs).rows, withNormalDerivs, contact))
    return;
  int patch[2];
  Locate(*surface_, uv, patch[0], patch[1]);
  EvalPatch(patch, uv, withNormalDerivs, contact);
}

// Takes the patch as given instead of locating it, so that a caller can choose which formula
// applies at a line between two patches.
void VekBlendSide::EvalPatch(const int* patch, const double* uv, bool withNormalDerivs,
                             VekBlendContact& contact) const {
  const int i = patch[0], j = patch[1];
  const VekSurface* const basic = surface_->GetBasicSurface();
  if (withNormalDerivs && !meant_ && basic->GetType() == VekProcOffsetSurface::kType &&
      EvalOffset(static_cast<const VekProcOffsetSurface&>(*basic), i, j, uv, contact))
    return;
  double jet[18];
  EvalJet(patch, uv, withNormalDerivs ? 2 : 1, jet);
  if (ReadContact(jet, withNormalDerivs, contact)) return;
  // At a pole the normal comes from the surface itself. isRegular stays false, so callers can
  // still tell that the tangents did not define it.
  double normal[9] = {};
  surface_->EvalNormalJet(i, j, uv[0], uv[1], withNormalDerivs ? 1 : 0, normal);
  contact.N = Coefficient(normal, 0), contact.Nu = Coefficient(normal, 1), contact.Nv = Coefficient(normal, 2);
}

void VekBlendSide::EvalAlong(const double* uv, const double* d1, const double* d2, VekBlendMotion& point,
                             VekBlendMotion& normal) const {
  if (curve_) {
    VekMathVector c[3];
    EvalCurve(*uv, c, 2);
    // The chain rule for one parameter: c'' times the square of d1, plus c' times d2. The normal
    // stays zero unless the curve lies on a face.
    point = {c[0], c[1] * *d1, c[2] * (*d1 * *d1) + c[1] * *d2}, normal = {};
    if (onFace_) EvalFaceNormal(*uv, point, 2, normal);
    return;
  }
  if (!surface_) {
    point = {point_, {}, {}}, normal = {};
    return;
  }
  // The second derivative of the normal takes third derivatives of the surface, hence order 3.
  const Jet& jet = FindJet(uv, 3);
  point = Compose(jet.rows, d1, d2);
  if (ComposeNormal(jet.rows, d1, d2, normal)) return;
  // Six coefficients of the normal, laid out like those of a point, so Compose can follow the way
  // through them as well.
  double normalJet[18] = {};
  surface_->EvalNormalJet(jet.patch[0], jet.patch[1], uv[0], uv[1], 2, normalJet);
  normal = Compose(normalJet, d1, d2);
}

// False where the curve has no place on its face.
bool VekBlendSide::LocateOnFace(double t, double* uv) const {
  // An edge has its own parameter, which must be translated to that of the curve on the face; any
  // other curve shares its parameter with it. On failure uv is left unwritten.
  const VekCrvParam here = curve_->CreateParam(t / scale_);
  VekCrvParam there = here;
  const auto* const edge = dynamic_cast<const VekEdgeCurve*>(curve_);
  if (!onFace_ || (edge && edge->GetEquivalentParam(here, edge, onFace_, there) != 0)) return false;
  const VekSurParam place = onFace_->GetSurParam(there);
  place.GetParams(uv[0], uv[1]);
  return true;
}

// The curve that an edge stands for need not be the one on this face, which has patches of its own.
void VekBlendSide::AddFormulaBreaks(double low, double high, std::vector<double>& places) const {
  std::vector<double> own, onFace;
  // Limits go in and breaks come out by the scaled parameter, while the curve itself is asked by
  // its own.
  VekAddFormulaBreaks(curve_, low / scale_, high / scale_, own);
  for (const double at : own) places.push_back(at * scale_);
  const auto* const edge = dynamic_cast<const VekEdgeCurve*>(curve_);
  // If the edge already follows this very curve, its breaks were added above.
  if (!onFace_ || !edge || VekFollowEdgeCurves(edge) == onFace_) return;
  const VekCrvLimits whole = onFace_->GetMaxLimits();
  // The whole range is searched, because limits on the edge are not limits on this curve; places
  // are filtered once translated back. They are appended as found, so the list may be out of
  // order.
  VekAddPatchCrossings(onFace_, whole.GetLowParam(), whole.GetHighParam(), onFace);
  for (const double at : onFace) {
    VekCrvParam here;
    if (edge->GetEquivalentParam(onFace_->CreateParam(at), onFace_, edge, here) != 0) continue;
    if (const double place = here.GetParam() * scale_; place > low && place < high) places.push_back(place);
  }
}

// Tries the meant shape, then the surface, then the face on which a curve lies; without any of
// these, the normal is zero. It is not turned by side_.
VekMathVector VekBlendSide::EvalNormal(const double* uv) const {
  double onFace[2];
  VekMathVector normal;
  if (VekBlendContact contact; meant_ && ReadContact(FindJet(uv, 1).rows, false, contact)) {
    normal = contact.N;
  } else if (surface_) {
    surface_->EvalNormal(surface_->CreateParam(uv[0], uv[1]), normal);
  } else if (onFace_) {
    CurveJet& last = lastOnCurve_;
    if (last.hasNormal && *uv == last.normalAt) return last.normal;
    if (LocateOnFace(*uv, onFace))
      onFace_->GetSurface()->EvalNormal(onFace_->GetSurface()->CreateParam(onFace[0], onFace[1]), normal);
    // A failed search is kept as well, as a zero normal, so it is not repeated for the same place.
    last.normal = normal, last.normalAt = *uv, last.hasNormal = true;
  }
  return normal;
}

// The place on the face follows the curve: its parameters move so that it does.
void VekBlendSide::EvalFaceNormal(double t, const VekBlendMotion& point, int order, VekBlendMotion& normal) const {
  double uv[2];
  if (!LocateOnFace(t, uv)) return;
  const VekBlendSide face(onFace_->GetSurface(), 1);
  const VekBlendContact contact = face.Eval(uv, order == 1);
  // Solves for the parameter speeds whose motion on the face comes nearest to a given vector. With
  // e = 4, f = 0, g = 1 and w * Pu = 8, the u speed is 2.
  const double e = contact.Pu.SquareNorm(), f = contact.Pu * contact.Pv, g = contact.Pv.SquareNorm();
  const double area = e * g - f * f;
  const auto project = [&](const VekMathVector& w, double* duv) {
    const double a = w * contact.Pu, b = w * contact.Pv;
    duv[0] = (g * a - f * b) / area, duv[1] = (e * b - f * a) / area;
  };
  double d1[2] = {0, 0}, d2[2] = {0, 0};
  VekBlendMotion on;
  // Without area the speeds remain zero, and the normal is then treated as standing still.
  if (area > 0) project(point.first, d1);
  if (order < 2) {
    normal = {contact.N, contact.Nu * d1[0] + contact.Nv * d1[1], {}};
    return;
  }
  if (area > 0) {
    // Two passes: with d2 still zero, the first gives the acceleration that d1 alone causes on the
    // bent face. What the curve has beyond it must come from d2, with which the second pass finds
    // the normal.
    face.EvalAlong(uv, d1, on, normal);
    project(point.second - on.second, d2);
  }
  face.EvalAlong(uv, d1, d2, on, normal);
}

// How much a piece of surface grows when moved by height along its normal: on a sphere of radius 5
// with outward normals, height 5 gives 4. A negative result means it has turned over. It needs the
// normal's derivatives and a regular contact.
double VekMeasureAreaAbove(const VekBlendContact& contact, double height) {
  const VekMathVector area = contact.Pu ^ contact.Pv;
  return ((contact.Pu + contact.Nu * height) ^ (contact.Pv + contact.Nv * height)) * area / area.SquareNorm();
}

// x holds the two parameters of the first surface, then those of the second. A contact without a
// regular normal counts as parallel, as it determines no direction.
bool VekAreParallel(const VekBlendSide* surfaces, const double* x) {
  VekBlendContact contacts[2];
  for (int i = 0; i < 2; ++i) surfaces[i].Eval(x + 2 * i, false, contacts[i]);
  return !contacts[0].isRegular || !contacts[1].isRegular ||
         (contacts[0].N ^ contacts[1].N).SquareNorm() <= kVekParallelSine * kVekParallelSine;
}

// Returns the factor that turns the direction t so that the contacts together move against N0 ^ N1
// for sense 1, and along it for sense -1. Motion square to it, or another sense, gives 1.
int VekOrientAlong(const VekBlendSide* surfaces, int sense, const double* x, const double* t) {
  VekBlendContact contacts[2];
  VekMathVector motion;
  for (int i = 0; i < 2; ++i) {
    surfaces[i].Eval(x + 2 * i, false, contacts[i]);
    motion += contacts[i].Pu * t[2 * i] + contacts[i].Pv * t[2 * i + 1];
  }
  const double along = motion * (contacts[0].N ^ contacts[1].N);
  return (sense == 1 && along > 0) || (sense == -1 && along < 0) ? -1 : 1;
}

// F is the gap between the two ball centres, each a contact moved by its signed radius along the
// normal; it vanishes where one ball touches both. The columns of J follow u and v of the first
// contact, then of the second. Either output may be null, and only J needs normal derivatives.
void VekEvalCentres(const VekBlendContact& c1, double r1, const VekBlendContact& c2, double r2, double* F,
                    VekMathNxNFullMatrix* J) {
  const VekMathVector f = c1.P + c1.N * r1 - c2.P - c2.N * r2;
  if (F) f.GetCoord(F);
  if (!J) return;
  const VekMathVector columns[4] = {c1.Pu + c1.Nu * r1, c1.Pv + c1.Nv * r1, -(c2.Pu + c2.Nu * r2),
                                    -(c2.Pv + c2.Nv * r2)};
  for (int row = 0; row < 3; ++row)
    for (int k = 0; k < 4; ++k) J->SetCoef(row, k, columns[k][row]);
}

// c is the dot product of the arms and R their radius, each with two derivatives. The squared
// tangent of the half angle is (R^2 - c) / (R^2 + c): R = 1 and c = 0.5 give 1/3, an angle of 60
// degrees.
bool VekSectionAngle(const double c[3], const double R[3], double angle[3]) {
  // x = A / B with A = R^2 - c, B = R^2 + c.
  const double S[3] = {R[0] * R[0], 2 * R[0] * R[1], 2 * (R[1] * R[1] + R[0] * R[2])};
  const double A[3] = {S[0] - c[0], S[1] - c[1], S[2] - c[2]}, B[3] = {S[0] + c[0], S[1] + c[1], S[2] + c[2]};
  // Refuses angles near zero and near a half turn alike, as well as NaN, and leaves angle
  // unwritten.
  if (!(A[0] > kClosedSection * B[0] && B[0] > kClosedSection * A[0])) return false;
  // Derivatives of the quotient follow from differentiating A = x B twice and solving for the
  // newest term.
  const double x = A[0] / B[0], x1 = (A[1] - x * B[1]) / B[0], x2 = (A[2] - 2 * x1 * B[1] - x * B[2]) / B[0];
  // slope is the derivative of the angle by x; the bracket in angle[2] adds how the slope itself
  // changes with x.
  const double t = std::sqrt(x), slope = 1 / ((1 + x) * t);
  angle[0] = 2 * std::atan(t);
  angle[1] = x1 * slope;
  angle[2] = slope * (x2 - x1 * x1 * (1 / (1 + x) + 0.5 / x));
  return true;
}

// Arms of unequal length are allowed: with the geometric mean as radius, R^2 is the product of
// both lengths, so the angle comes out exactly. Lengths 2 and 8 give S = 256 and R = 4. An arm of
// length zero ends in false.
bool VekSectionAngle(const VekBlendMotion& a, const VekBlendMotion& b, double angle[3]) {
  const double A[3] = {a.value * a.value, 2 * (a.value * a.first), 2 * (a.first * a.first + a.value * a.second)};
  const double B[3] = {b.value * b.value, 2 * (b.value * b.first), 2 * (b.first * b.first + b.value * b.second)};
  const double c[3] = {a.value * b.value, a.first * b.value + a.value * b.first,
                       a.second * b.value + 2 * (a.first * b.first) + a.value * b.second};
  // The mean radius: the fourth root of both squares.
  const double S = A[0] * B[0], S1 = A[1] * B[0] + A[0] * B[1], S2 = A[2] * B[0] + 2 * A[1] * B[1] + A[0] * B[2];
  const double R = std::pow(S, 0.25), slope = 0.25 * R / S;
  const double radius[3] = {R, slope * S1, slope * (S2 - 0.75 * S1 * S1 / S)};
  return VekSectionAngle(c, radius, angle);
}

bool VekEvalSectionSpeeds(const VekMathVector* arms, const VekMathVector* dArms, const VekMathVector& dCentre,
                          double leastSine, VekSectionSpeeds& speeds) {
  VekMathVector normal = arms[0] ^ arms[1];
  const double area = normal.Norm(), radius = arms[0].Norm();
  // Arms that are nearly in line span no plane, and speeds is then left unwritten.
  if (!(area > leastSine * radius * arms[1].Norm())) return false;
  normal /= area;
  // A place at the arm q moves by centre - q * turn; the slowest one stands towards the turn.
  const VekMathVector turn = ((dArms[0] ^ arms[1]) + (arms[0] ^ dArms[1])) / area;
  // Speeds are measured along the normal; sense makes that of the centre count as positive when
  // the slowest place is sought.
  const double centre = normal * dCentre, sense = centre < 0 ? -1 : 1;
  const double along = sense * (turn * arms[0]), across = sense * (turn * (normal ^ arms[0]));
  const double at = std::atan2(across, along);
  // Round the circle through the first arm, the share of the turn varies as a cosine of amplitude
  // hypot(along, across), so the least speed is the centre's minus that.
  speeds = {{centre - turn * arms[0], centre - turn * arms[1]},
            centre,
            sense * centre - std::hypot(along, across),
            at > 0 && at < std::atan2(area, arms[0] * arms[1])};
  return true;
}
