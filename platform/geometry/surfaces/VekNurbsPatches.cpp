/*
 * Evaluates a B-spline surface patch by patch: the constructor tabulates basis functions, and the
 * first request for a patch sums them with its control points into power coefficients that later
 * requests reuse. EvalJet, EvalFirstDerivs and GetPolynomial reach a patch through GetPatch, which
 * calls AddPatch, and so TakeBlock and MakePatch, while its pointer is null. Expand then evaluates
 * the powers, and Divide follows for rational surfaces. Above kMaxPowerDegree the pointer table
 * itself stays null, and EvalByBasis sums basis functions at each request. Threads share finished
 * patches through atomic pointers, and the memory for the blocks through one lock.
 */
#include "VekNurbsPatches.h"

#include <algorithm>
#include <new>

#include "VekBSpline.h"
#include "VekNurbsData.h"
#include "VekSurfaceJet.h"

namespace {

// Two doubles that the processor handles at once.
typedef double Pair __attribute__((vector_size(16)));

constexpr int kLargestDegree = VekNurbsData::kMaxDegree;

// Taylor coefficients of all four coordinates up to a total order by one Horner pass. Degrees of -1 are taken at run
// time.
template <int Order, int DegreeU, int DegreeV>
inline void Expand(const double* coefficients, int p, int q, double x, double y, Pair (&out)[VekJetSize(Order)][2]) {
  // Known degrees replace the arguments, so that the loops below have constant bounds and can be
  // unrolled.
  if constexpr (DegreeU >= 0) p = DegreeU, q = DegreeV;
  const Pair xx = {x, x}, yy = {y, y};
  // Starts at the highest power of both variables and walks back to the constant, one (x, y), (z,
  // w) couple of pairs at a time; v runs fastest.
  const Pair* c = reinterpret_cast<const Pair*>(coefficients) + 2 * ((p + 1) * (q + 1) - 1);
  for (auto& pair : out) pair[0] = pair[1] = Pair{0, 0};
#pragma GCC unroll 4
  for (int a = p; a >= 0; --a) {
    Pair row[Order + 1][2];
    row[0][0] = c[0], row[0][1] = c[1];
    c -= 2;
    for (int k = 1; k <= Order; ++k) row[k][0] = row[k][1] = Pair{0, 0};
#pragma GCC unroll 4
    for (int b = q - 1; b >= 0; --b, c -= 2)
#pragma GCC unroll 2
      for (int h = 0; h < 2; ++h) {
#pragma GCC unroll 3
        // Downwards in k, as row[k - 1] must still hold its value from before this step. For 1 +
        // 2y + 3y^2 at y = 1, row[0] goes 3, 5, 6 while row[1] goes 0, 3, 8: the value and the
        // first derivative.
        for (int k = Order; k > 0; --k) row[k][h] = row[k][h] * yy + row[k - 1][h];
        row[0][h] = row[0][h] * yy + c[h];
      }
#pragma GCC unroll 2
    for (int h = 0; h < 2; ++h)
#pragma GCC unroll 4
      for (int j = 0; j <= Order; ++j) {
#pragma GCC unroll 3
        for (int i = Order - j; i > 0; --i)
          out[VekJetIndex(i, j)][h] = out[VekJetIndex(i, j)][h] * xx + out[VekJetIndex(i - 1, j)][h];
        // Comes last, because the loop above needs the old coefficient of order 0 in x.
        out[VekJetIndex(0, j)][h] = out[VekJetIndex(0, j)][h] * xx + row[j][h];
      }
  }
}

// Turns weighted coordinates (x w, y w, z w, w) into cartesian ones, relative to the origin.
template <class T, int Order>
void Divide(const T (*weighted)[4], T* jet) {
  const T inverse = VekJetMath::Inverse(weighted[0][3]);
  for (int n = 0; n <= Order; ++n)
    for (int j = 0; j <= n; ++j) {
      const int i = n - j, k = VekJetIndex(i, j);
      for (int c = 0; c < 3; ++c) {
        // Quotient times weight gives the numerator, so each coefficient follows from those of
        // lower order, which the rising n has already written. The weight's constant term is left
        // out of the sum (b starts at 1 for a = 0), as it multiplies the unknown itself.
        T sum = weighted[k][c];
        for (int a = 0; a <= i; ++a)
          for (int b = a == 0 ? 1 : 0; b <= j; ++b)
            sum = sum - weighted[VekJetIndex(a, b)][3] * jet[3 * VekJetIndex(i - a, j - b) + c];
        jet[3 * k + c] = sum * inverse;
      }
    }
}

constexpr int kTerms = VekNurbsPatches::kMaxPowerDegree + 1;

// Powers about a place of a patch from the derivatives of the basis functions there and the control points. Inlined,
// so that the compiler unrolls loops whose degrees are constant.
[[gnu::always_inline]] inline void SumToPowers(int p, int q, const double* basisU, const double* basisV,
                                               const Pair (&points)[kTerms][kTerms][2], const double (*weights)[kTerms],
                                               double* out) {
  // Runs through 1, 1, 2, 6 for k = 0 to 3, since k is raised before the product. Derivatives
  // divided by k! l! are Taylor coefficients.
  double factorialU = 1;
  for (int k = 0; k <= p; ++k, factorialU *= k) {
    Pair rows[kTerms][2];  // sum over u for every control column
#pragma GCC unroll 4
    for (int t = 0; t <= q; ++t) {
      Pair sum[2] = {};
#pragma GCC unroll 6
      for (int s = 0; s <= p; ++s) {
        // The points carry 1 as fourth coordinate, so the weight turns them into (x w, y w, z w,
        // w).
        const double f = weights ? basisU[k * (p + 1) + s] * weights[s][t] : basisU[k * (p + 1) + s];
        sum[0] += f * points[s][t][0], sum[1] += f * points[s][t][1];
      }
      rows[t][0] = sum[0], rows[t][1] = sum[1];
    }
    double factorialV = 1;
    for (int l = 0; l <= q; ++l, factorialV *= l, out += 4) {
      Pair sum[2] = {};
#pragma GCC unroll 6
      for (int t = 0; t <= q; ++t)
        sum[0] += basisV[l * (q + 1) + t] * rows[t][0], sum[1] += basisV[l * (q + 1) + t] * rows[t][1];
      const double factorials = factorialU * factorialV;
      sum[0] /= Pair{factorials, factorials}, sum[1] /= Pair{factorials, factorials};
      out[0] = sum[0][0], out[1] = sum[0][1], out[2] = sum[1][0], out[3] = sum[1][1];
    }
  }
}

VekSurPatchAxis MakeAxis(const VekKnotVector& knots) {
  return VekSurPatchAxis(std::vector<double>(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfKnots()),
                         knots.GetFirstArc());
}

// The multiplicities summed so far, less 1, give the index of a knot's last copy in the flat
// vector. Multiplicities 4, 1, 4 give spans 3 and 4; the last knot begins no patch.
std::vector<int> MakeSpans(const VekKnotVector& knots) {
  std::vector<int> spans;
  int last = -1;
  for (int k = 1; k < knots.GetNumberOfKnots(); ++k) spans.push_back(last += knots.GetKnotMultiplicity(k));
  return spans;
}

// One square table per patch: row k holds the derivatives of order k, column s belongs to control
// row s of the patch.
std::vector<double> MakeBases(const std::vector<double>& origins, const std::vector<double>& flat,
                              const std::vector<int>& spans, int degree) {
  const size_t size = size_t(degree + 1) * size_t(degree + 1);
  std::vector<double> bases(spans.size() * size);
  for (size_t i = 0; i < spans.size(); ++i)
    VekBSplineBasis(flat.data(), degree, spans[i], origins[i], degree, &bases[i * size]);
  return bases;
}

}  // namespace

// Whether all control points of a row of the grid are those of the next one: i counts along u (k = 0) or v, from 0.
static bool IsSameRow(const VekNurbsBiparData& data, int k, int i) {
  // Points are stored with v fastest. With nV = 4, neighbours along u are 12 doubles apart and
  // those along v 3. Row i + 1 must exist.
  const int nV = data.GetCountV(), across = k == 0 ? nV : data.GetCountU();
  const size_t next = 3 * size_t(k == 0 ? nV : 1), along = 3 * size_t(k == 0 ? 1 : nV);
  const double* const row = data.points.data() + size_t(i) * next;
  int j = 0;
  while (j < across && VekIsSameControlPoint(row + size_t(j) * along, row + size_t(j) * along + next)) ++j;
  return j == across;
}
static bool StandsStillAnywhere(const VekNurbsBiparData& data) {
  return VekStandsStill(data.u, [&](int i) { return IsSameRow(data, 0, i); }) ||
         VekStandsStill(data.v, [&](int j) { return IsSameRow(data, 1, j); });
}

VekNurbsPatches::Origins VekNurbsPatches::FindOrigins(int k) const {
  const VekSurPatchAxis& axis = k == 0 ? axisU_ : axisV_;
  const std::vector<int>& spans = k == 0 ? spansU_ : spansV_;
  const VekKnotVector& knots = k == 0 ? data_.u : data_.v;
  const int degree = knots.GetDegree();
  Origins origins;
  for (size_t i = 0; i < spans.size(); ++i) {
    origins.at.push_back(0.5 * (axis.ends[i] + axis.ends[i + 1]));
    origins.still.push_back(0);
    if (data_.IsRational()) continue;
    // Control rows first to first + degree shape this patch.
    const int first = spans[i] - degree;
    for (const bool isHigh : {false, true}) {
      int same = 0;  // neighbours from that end on
      while (same < degree && IsSameRow(data_, k, isHigh ? first + degree - 1 - same : first + same)) ++same;
      // So many rows determine the border curve: for a cubic, 3 at a simple knot and 1 at a knot
      // of multiplicity 3. If fewer rows than these coincide, the derivatives across the border
      // need not vanish.
      const int ruling = degree + 1 - knots.GetKnotMultiplicity(static_cast<int>(i) + 1 + isHigh);
      // A patch whose rows are all equal is constant across and keeps its middle; a tie between
      // both ends keeps the low one. A cubic with multiplicity 4 at its low end and two equal rows
      // there has same = 1, so it is expanded at that end with one vanishing derivative.
      if (same == degree || same + 1 < ruling || same <= origins.still.back()) continue;
      origins.at.back() = axis.ends[i + isHigh], origins.still.back() = same;
    }
  }
  return origins;
}

// Members are initialised in the order of their declaration: data_ must stay first, since the
// others read it.
VekNurbsPatches::VekNurbsPatches(VekNurbsBiparData data)
    : data_(std::move(data)),
      standsStill_(StandsStillAnywhere(data_)),
      degreeU_(data_.u.GetDegree()),
      degreeV_(data_.v.GetDegree()),
      axisU_(MakeAxis(data_.u)),
      axisV_(MakeAxis(data_.v)),
      flatU_(data_.u.GetFlatKnots()),
      flatV_(data_.v.GetFlatKnots()),
      spansU_(MakeSpans(data_.u)),
      spansV_(MakeSpans(data_.v)) {
  // Leaves patches_ null, which is the sign for the other methods to work without power
  // coefficients.
  if (degreeU_ > kMaxPowerDegree || degreeV_ > kMaxPowerDegree) return;
  originsU_ = FindOrigins(0), originsV_ = FindOrigins(1);
  basesU_ = MakeBases(originsU_.at, flatU_, spansU_, degreeU_);
  basesV_ = MakeBases(originsV_.at, flatV_, spansV_, degreeV_);
  // A bicubic block takes 48 bytes for the head and 16 * 32 for the powers, 560 in all. Both parts
  // are multiples of 16, which keeps the pairs aligned from one block to the next.
  stride_ = sizeof(Patch) + 4 * size_t(degreeU_ + 1) * size_t(degreeV_ + 1) * sizeof(double);
  const size_t patches = spansU_.size() * spansV_.size();
  patches_ = std::make_unique<std::atomic<const Patch*>[]>(patches);
  constexpr size_t kSmall = 20000;  // bytes: a few pages, which nearly any question takes
  // At 560 bytes a block, up to 35 patches get their memory here at once; larger surfaces leave it
  // to TakeBlock.
  if (patches * stride_ > kSmall) return;
  memory_.push_back(std::make_unique<std::byte[]>(patches * stride_));
  size_ = room_ = patches;
}

// The block stays owned by memory_. When that vector grows, it moves its pointers but not the
// pieces they own, so patches already handed out keep their addresses.
VekNurbsPatches::Patch* VekNurbsPatches::TakeBlock() const {
  constexpr size_t kLeast = 4;
  const std::lock_guard guard(lock_);
  if (room_ == 0) {
    // The next piece holds a quarter of the blocks made so far, but at least 4, or the number of
    // patches if that is smaller: after 40 blocks, 10 more.
    const size_t count = std::max(made_ / kLeast, std::min(kLeast, spansU_.size() * spansV_.size()));
    memory_.push_back(std::make_unique_for_overwrite<std::byte[]>(count * stride_));
    size_ = room_ = count;
  }
  ++made_;
  // size_ - room_ counts the blocks already taken from the last piece: for a piece of 4 the index
  // runs 0, 1, 2, 3.
  return new (memory_.back().get() + (size_ - room_--) * stride_) Patch;
}

// Of two threads that ask at once, one finds its patch made.
const VekNurbsPatches::Patch& VekNurbsPatches::AddPatch(int i, int j, std::atomic<const Patch*>& known) const {
  // Filled outside the lock, so that threads making different patches do not wait for each other's
  // sums.
  Patch* const fresh = TakeBlock();
  MakePatch(i, j, *fresh);
  const Patch* expected = nullptr;
  // The release makes the filled block visible to whoever loads the pointer. On failure expected
  // holds the other thread's patch, and the fresh block remains unused in memory_.
  return known.compare_exchange_strong(expected, fresh, std::memory_order_acq_rel) ? *fresh : *expected;
}

void VekNurbsPatches::MakePatch(int i, int j, Patch& patch) const {
  const size_t a = size_t(i - axisU_.first), b = size_t(j - axisV_.first);
  patch.originU = originsU_.at[a], patch.originV = originsV_.at[b];
  // The powers about the origin are the derivatives there, and those are sums over the control points of the patch.
  const int p = degreeU_, q = degreeV_;
  const double* const basisU = &basesU_[a * size_t(p + 1) * size_t(p + 1)];
  const double* const basisV = &basesV_[b * size_t(q + 1) * size_t(q + 1)];
  const int nV = GetCountV(), firstU = spansU_[a] - p, firstV = spansV_[b] - q;
  // A control point near the middle of the patch's net, so that the differences summed below are
  // small.
  const size_t central = size_t(firstU + p / 2) * size_t(nV) + size_t(firstV + q / 2);
  const double* const origin = &data_.points[3 * central];
  std::copy_n(origin, 3, patch.origin);
  Pair points[kTerms][kTerms][2];  // x, y, z, 1
  double weights[kTerms][kTerms];
  for (int s = 0; s <= p; ++s)
    for (int t = 0; t <= q; ++t) {
      const size_t rank = size_t(firstU + s) * size_t(nV) + size_t(firstV + t);
      const double* const point = &data_.points[3 * rank];
      points[s][t][0] = Pair{point[0] - origin[0], point[1] - origin[1]};
      points[s][t][1] = Pair{point[2] - origin[2], 1};
      if (data_.IsRational()) weights[s][t] = data_.weights[rank];
    }
  // Literal degrees let the compiler unroll the inlined sums; the other calls compute the same
  // with run time degrees.
  if (p == 3 && q == 3 && !data_.IsRational())
    SumToPowers(3, 3, basisU, basisV, points, nullptr, patch.GetCoefficients());
  else if (p == 5 && q == 5 && !data_.IsRational())
    SumToPowers(5, 5, basisU, basisV, points, nullptr, patch.GetCoefficients());
  else
    SumToPowers(p, q, basisU, basisV, points, data_.IsRational() ? weights : nullptr, patch.GetCoefficients());
  if (data_.IsRational()) return;
  // With still = 1 in u, the powers (1, l) are cleared for every l. The constant (0, 0) is left
  // alone.
  if (originsU_.still[a] + originsV_.still[b] > 0)
    for (int k = 0; k <= p; ++k)  // what vanishes there does so without rounding
      for (int l = 0; l <= q; ++l)
        if ((k > 0 && k <= originsU_.still[a]) || (l > 0 && l <= originsV_.still[b]))
          std::fill_n(patch.GetCoefficients() + 4 * (k * (q + 1) + l), 4, 0.0);
  // Without a division the origin can join the constant power at once, and evaluation need not add
  // it.
  for (int c = 0; c < 3; ++c) patch.GetCoefficients()[c] += patch.origin[c], patch.origin[c] = 0;
  // The fourth coordinate was a sum of basis functions, 1 apart from rounding. Cleared, it adds
  // nothing to ranges; ExpandSquareDistance puts the 1 back.
  for (int k = 0; k < (p + 1) * (q + 1); ++k) patch.GetCoefficients()[4 * k + 3] = 0;
}

void VekNurbsPatches::EvalJet(int i, int j, double u, double v, int order, double* jet) const {
  if (!patches_) {
    EvalByBasis(i, j, u, v, order, jet);
    return;
  }
  const Patch& patch = GetPatch(i, j);
  // All of the block at once: on large surfaces each patch comes from distant memory.
  for (size_t line = 64; line < stride_; line += 64) __builtin_prefetch(reinterpret_cast<const char*>(&patch) + line);
  const double x = u - patch.originU, y = v - patch.originV;
  VekJetDispatch<5>(order, [&](auto constant) {
    constexpr int N = constant;
    alignas(16) Pair out[VekJetSize(N)][2];
    if (degreeU_ == 3 && degreeV_ == 3)
      Expand<N, 3, 3>(patch.GetCoefficients(), 3, 3, x, y, out);
    else if (degreeU_ == 5 && degreeV_ == 5)
      Expand<N, 5, 5>(patch.GetCoefficients(), 5, 5, x, y, out);
    else
      Expand<N, -1, -1>(patch.GetCoefficients(), degreeU_, degreeV_, x, y, out);
    if (!data_.IsRational()) {
      for (int k = 0; k < VekJetSize(N); ++k)
        jet[3 * k] = out[k][0][0], jet[3 * k + 1] = out[k][0][1], jet[3 * k + 2] = out[k][1][0];
      return;
    }
    Divide<double, N>(reinterpret_cast<const double(*)[4]>(out), jet);
    for (int c = 0; c < 3; ++c) jet[c] += patch.origin[c];
  });
}

void VekNurbsPatches::EvalFirstDerivs(int i, int j, const double* localUV, int n, double* rows) const {
  const double lowU = axisU_.GetLow(i), lowV = axisV_.GetLow(j);
  // A bicubic patch without weights is looked up once for all n points; anything else goes point
  // by point through EvalJet.
  if (!patches_ || data_.IsRational() || degreeU_ != 3 || degreeV_ != 3) {
    for (; n > 0; --n, localUV += 2, rows += 9) EvalJet(i, j, lowU + localUV[0], lowV + localUV[1], 1, rows);
    return;
  }
  const Patch& patch = GetPatch(i, j);
  // Local values are added to this difference and not to the low knot, where they would lose
  // digits if the parameters are large.
  const double x0 = lowU - patch.originU, y0 = lowV - patch.originV;
  for (; n > 0; --n, localUV += 2, rows += 9) {
    Pair out[3][2];
    Expand<1, 3, 3>(patch.GetCoefficients(), 3, 3, x0 + localUV[0], y0 + localUV[1], out);
    for (int k = 0; k < 3; ++k)
      rows[3 * k] = out[k][0][0], rows[3 * k + 1] = out[k][0][1], rows[3 * k + 2] = out[k][1][0];
  }
}

void VekNurbsPatches::EvalByBasis(int i, int j, double u, double v, int order, double* jet) const {
  // This path does not pass through GetPatch, so it has to clamp the indices itself.
  const size_t a = size_t(axisU_.Clamp(i) - axisU_.first), b = size_t(axisV_.Clamp(j) - axisV_.first);
  const int p = degreeU_, q = degreeV_, nV = GetCountV();
  double basisU[6 * (kLargestDegree + 1)], basisV[6 * (kLargestDegree + 1)];
  VekBSplineBasis(flatU_.data(), p, spansU_[a], u, order, basisU);
  VekBSplineBasis(flatV_.data(), q, spansV_[b], v, order, basisV);
  const int firstU = spansU_[a] - p, firstV = spansV_[b] - q;
  const double* const origin = &data_.points[3 * (size_t(firstU + p / 2) * size_t(nV) + size_t(firstV + q / 2))];
  double weighted[VekJetSize(5)][4] = {};
  for (int s = 0; s <= p; ++s) {
    // Sums along v first, by order l, so that the step along u handles finished rows.
    double row[6][4] = {};
    for (int t = 0; t <= q; ++t) {
      const size_t rank = size_t(firstU + s) * size_t(nV) + size_t(firstV + t);
      const double weight = data_.IsRational() ? data_.weights[rank] : 1;
      for (int l = 0; l <= order; ++l) {
        const double f = basisV[l * (q + 1) + t] * weight;
        for (int c = 0; c < 3; ++c) row[l][c] += f * (data_.points[3 * rank + size_t(c)] - origin[c]);
        row[l][3] += f;
      }
    }
    for (int k = 0; k <= order; ++k)
      for (int l = 0; k + l <= order; ++l)
        for (int c = 0; c < 4; ++c)
          weighted[VekJetIndex(k, l)][c] +=
              basisU[k * (p + 1) + s] * kVekInverseFactorial[k] * kVekInverseFactorial[l] * row[l][c];
  }
  if (data_.IsRational())
    VekJetDispatch<5>(order, [&](auto constant) { Divide<double, constant>(weighted, jet); });
  else
    for (int k = 0; k < VekJetSize(order); ++k) std::copy(weighted[k], weighted[k] + 3, jet + 3 * k);
  // The basis functions sum to 1, so the origin taken from each point comes back once, in the
  // point alone; derivatives do not contain it.
  for (int c = 0; c < 3; ++c) jet[c] += origin[c];
}

bool VekNurbsPatches::GetPolynomial(int i, int j, int coordinate, double* c, double& x0, double& y0) const {
  if (!patches_ || data_.IsRational()) return false;
  const Patch& patch = GetPatch(i, j);
  // In local values: a patch from 2 to 4 that is expanded about 3 gives 1.
  x0 = patch.originU - axisU_.GetLow(i), y0 = patch.originV - axisV_.GetLow(j);
  for (int k = 0; k < (degreeU_ + 1) * (degreeV_ + 1); ++k) c[k] = patch.GetCoefficients()[4 * k + coordinate];
  return true;
}
