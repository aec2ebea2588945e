/*
 * Joins two curves by straight lines and evaluates the result as Taylor coefficients. Construction
 * maps the first curve's range affinely onto the second's, cuts u into patches at the breaks of
 * both, and notes for a patch which arc of either curve it uses. EvalJet then expands both curves
 * on those arcs, rescales the second one's coefficients to the first's parameter, and blends them
 * linearly in v. Cuts and arcs must be in place before an evaluation, so the constructor makes its
 * trial evaluation last.
 */
#include "VekRuledSurface.h"

#include <algorithm>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathTransformation1D.h"
#include "VekReferenceVisitor.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

// Counts the scalar EvalJet calls on this thread, nested ones included. Kept per thread so that
// evaluations running elsewhere don't enter a constructor's measurement.
static thread_local unsigned evaluationsOfThread = 0;

// The delegated constructor checks the ranges and builds the patches with a provisional unit of 1;
// the body then measures the rulings and sets the unit and the limits of v again.
VekRuledSurface::VekRuledSurface(VekGeoFactory* holder, VekCurve* first, const VekCrvLimits& onFirst, VekCurve* second,
                                 const VekCrvLimits& onSecond)
    : VekRuledSurface(holder, first, onFirst, second, onSecond, 1.0) {
  // The unit of v: the mean length of some rulings.
  double sum = 0;
  constexpr int kSamples = 8;
  VekCrvParam at[2];
  for (int k = 0; k <= kSamples; ++k) {
    at[0].SetParam(double(k) / kSamples, onFirst), at[1].SetParam(double(k) / kSamples, onSecond);
    sum += first->EvalPoint(first->CreateParam(at[0].GetParam()))
               .DistanceTo(second->EvalPoint(second->CreateParam(at[1].GetParam())));
  }
  // Written as a negation so that a sum that is not a number is refused too. The curves may touch
  // in places: one sampled ruling of some length is enough.
  if (!(sum > GetToleranceObject().Resolution()))
    VekGeometricObjectsInputError::Raise("The curves of a ruled surface are the same");
  // Nine samples, both ends included: rulings of length 4 sum to 36, the unit becomes 4 and v runs
  // from 0 to 4.
  mapV_.unit = sum / (kSamples + 1);
  const double size = GetToleranceObject().ModelSize();
  maxLimits_.SetExtremities(low_[0], -size, high_[0], size, reference_);
  SetCurrentLimits(VekSurLimits(low_[0], 0, high_[0], mapV_.unit, reference_));
}

VekRuledSurface::VekRuledSurface(VekGeoFactory* holder, VekCurve* first, const VekCrvLimits& onFirst, VekCurve* second,
                                 const VekCrvLimits& onSecond, double unit)
    : VekSurface(holder), curves_{VekSurfaceProfile(first), VekSurfaceProfile(second)} {
  mapV_.unit = unit;
  onFirst.GetExtremities(low_[0], high_[0]);
  onSecond.GetExtremities(low_[1], high_[1]);
  // Must precede the slope below, which divides by the first range. The second range may have no
  // length.
  if (onFirst.IsEmpty() || onSecond.IsEmpty() || !(high_[0] > low_[0]) || !(unit > 0))
    VekGeometricObjectsInputError::Raise("A ruled surface is given no limits on its curves");
  for (int k = 0; k < 2; ++k) curves_[k].Cover(low_[k], high_[k]);
  // Patches: the arcs of both curves, cut where these bend sharply inside, as values on the first.
  const double slope = (high_[1] - low_[1]) / (high_[0] - low_[0]), epsilon = 1e-9 * (high_[0] - low_[0]);
  std::vector<double> ends = {low_[0], high_[0]};
  for (int k = 0; k < 2; ++k)
    for (const std::vector<double>& breaks : {curves_[k].GetAxis()->ends, curves_[k].GetKinks(3)})
      for (const double end : breaks) {
        // A break of the second curve is carried back to the first: with ranges 0..10 and 0..5 the
        // slope is 0.5, and a break at 2 becomes 4. With slope 0 there is no inverse; low_[0] is
        // then dropped by the next test.
        const double value = k == 0 ? end : slope != 0 ? low_[0] + (end - low_[1]) / slope : low_[0];
        if (value > low_[0] + epsilon && value < high_[0] - epsilon) ends.push_back(value);
      }
  std::sort(ends.begin(), ends.end());
  // Breaks of both curves that coincide up to rounding would leave a sliver of a patch; the first
  // of such a group stays.
  ends.erase(std::unique(ends.begin(), ends.end(), [&](double a, double b) { return b - a <= epsilon; }), ends.end());
  ends.back() = high_[0];
  for (size_t patch = 0; patch + 1 < ends.size(); ++patch) {
    // Looked up at the middle, since a patch end can be the border of two arcs and would not tell
    // which one is meant.
    const double middle = 0.5 * (ends[patch] + ends[patch + 1]);
    arcs_[0].push_back(curves_[0].GetAxis()->Locate(middle));
    arcs_[1].push_back(curves_[1].GetAxis()->Locate(low_[1] + slope * (middle - low_[0])));
  }
  axisU_ = VekSurPatchAxis(std::move(ends), 1);
  ownReference_.SetAxes(&axisU_, nullptr);
  const double size = GetToleranceObject().ModelSize();
  maxLimits_.SetExtremities(low_[0], -size, high_[0], size, reference_);
  SetCurrentLimits(VekSurLimits(low_[0], 0, high_[0], mapV_.unit, reference_));

  constexpr unsigned kMostWork = 4096;
  // The difference is the number of ruled evaluations behind one point. If both curves lie on
  // ruled surfaces at each level, n levels cost 2^n - 1: 12 levels give 4095 and pass, 13 give
  // 8191 and are refused. Being unsigned, it stays right when the counter wraps.
  const unsigned before = evaluationsOfThread;
  double point[3];
  EvalJet(1, 1, 0.5 * (low_[0] + high_[0]), 0.5 * unit, 0, point);
  if (evaluationsOfThread - before > kMostWork)
    VekGeometricObjectsInputError::Raise("Too many ruled surfaces stand on each other");
}

VekCurve* VekRuledSurface::GetCurve(int rank) const {
  return rank == 0 || rank == 1 ? curves_[rank].GetCurve() : nullptr;
}

// Indexes directly, so rank must be 0 or 1, while GetCurve answers null for other values.
void VekRuledSurface::GetCurveLimits(int rank, VekCrvLimits& limits) const {
  limits.SetExtremities(low_[rank], high_[rank], curves_[rank].GetCurve()->GetParamReference());
}

// Includes the counters of both curves, as the shape follows them without a change of its own.
unsigned VekRuledSurface::GetChangeCounter() const {
  return VekSurface::GetChangeCounter() + GetCurve(0)->GetChangeCounter() + GetCurve(1)->GetChangeCounter();
}

int VekRuledSurface::GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const {
  u.SetCoef(1, 0);
  v.SetCoef(1 / mapV_.unit, mapV_.b);
  return 1;
}

namespace {
// Coefficients of (1 - s) a + s b from those of the two curves; s = v / unit.
template <class T>
void Rule(const T (*a)[3], const T (*b)[3], const T& s, double unit, int order, T* jet) {
  // With unit 4 and v = 1, s is 0.25: between a = 0 and b = 8 the value is 2 and the coefficient
  // in v is 8 / 4 = 2. Second and higher powers of v vanish because rulings are straight.
  for (int i = 0; i <= order; ++i)
    for (int j = 0; i + j <= order; ++j)
      for (int c = 0; c < 3; ++c)
        jet[3 * VekJetIndex(i, j) + c] = j == 0   ? a[i][c] + s * (b[i][c] - a[i][c])
                                         : j == 1 ? (1 / unit) * (b[i][c] - a[i][c])
                                                  : T();
}
}  // namespace

void VekRuledSurface::EvalJet(int i, int, double u, double v, int order, double* jet) const {
  ++evaluationsOfThread;
  const size_t rank = size_t(axisU_.Clamp(i) - 1);
  const double slope = (high_[1] - low_[1]) / (high_[0] - low_[0]);
  double a[6][3], b[6][3], power = 1;
  curves_[0].Expand(arcs_[0][rank], u, order, a);
  // The upper end is taken as stored, since the affine map could round to a value just past the
  // second range.
  curves_[1].Expand(arcs_[1][rank], u == high_[0] ? high_[1] : low_[1] + slope * (u - low_[0]), order, b);
  // Chain rule: the k-th coefficient in the second curve's parameter gains slope^k, so 0.5 scales
  // the second-order one by 0.25. The arrays hold orders up to 5.
  for (int k = 0; k <= order; ++k, power *= slope)
    for (int c = 0; c < 3; ++c) b[k][c] *= power;
  Rule(a, b, mapV_.ToNatural(v), mapV_.unit, order, jet);
}

void VekRuledSurface::EvalJet(int i, int, const VekMathInterval& u, const VekMathInterval& v, int order,
                              VekMathInterval* jet) const {
  const size_t rank = size_t(axisU_.Clamp(i) - 1);
  const double slope = (high_[1] - low_[1]) / (high_[0] - low_[0]);
  VekMathInterval a[6][3], b[6][3];
  curves_[0].Expand(arcs_[0][rank], u, order, a);
  const VekMathInterval onSecond = slope * (u - low_[0]) + low_[1];
  curves_[1].Expand(arcs_[1][rank], onSecond, order, b);
  double power = 1;
  for (int k = 0; k <= order; ++k, power *= slope)
    for (int c = 0; c < 3; ++c) b[k][c] = power * b[k][c];
  Rule(a, b, (1 / mapV_.unit) * v, mapV_.unit, order, jet);
}

void VekRuledSurface::VisitReferences(VekReferenceVisitor& visitor) const {
  visitor.Basis(GetCurve(0));
  visitor.Basis(GetCurve(1));
}

void VekRuledSurface::Write(VekGeometryWriter& out) const {
  for (int k = 0; k < 2; ++k) {
    out.Reference(GetCurve(k));
    out.Number(low_[k], VekGeometryWriter::kLength);
    out.Number(high_[k], VekGeometryWriter::kLength);
  }
  out.Number(mapV_.unit, VekGeometryWriter::kLength);
}

// Takes the numbers in the order Write puts them. The unit is stored and not measured again, so v
// values keep their meaning.
VekGeometry* VekRuledSurface::Read(VekGeometryReader& in) {
  VekCurve* curves[2];
  VekCrvLimits limits[2];
  for (int k = 0; k < 2; ++k) {
    curves[k] = in.Reference<VekCurve>();
    const double low = in.Number(), high = in.Number();
    limits[k].SetExtremities(low, high, curves[k]->GetParamReference());
  }
  const double unit = in.Number();
  in.Require(unit > 0, "parameter unit");
  return in.Make<VekRuledSurface>(curves[0], limits[0], curves[1], limits[1], unit);
}

static const VekGeometryKind kind(VekRuledSurface::kType, "VekRuledSurface", &VekRuledSurface::Read);
