/*
 * Turns a surface and a cutting surface into a grid of patches, each with Bernstein coefficients
 * of the signed distance times a weight. The constructor picks the source: heights of a spline's
 * control points, else products, else fitted polynomials. It narrows limits, knots and degrees
 * before a patch is made, since the layout of coefficients depends on them. Make fills a patch
 * when Get first asks for it; Lift and Divide drop what was made, so a pointer from Get doesn't
 * outlast them. Evaluation finds the piece of a place, takes the rest as the share in it, and
 * divides by the weight where a true distance is wanted.
 */
#include "VekHeightPatches.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "VekBSpline.h"
#include "VekHeightFit.h"
#include "VekHeightProducts.h"
#include "VekIsClosed.h"
#include "VekKnotVector.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathPlane.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekSurLimits.h"

using VekBernstein::kMostCoefficients;
// Relative error that sums of a few products may gather: 16 units in the last place, about
// 3.6e-15. Times the size of coordinates, it gives the noise of a height.
static constexpr double kRounding = 16 * 0x1p-52;

// Null sends the constructor on to products or a fit. The limit on the degree matters because
// buffers of kMostCoefficients are filled from these degrees later.
static const VekNurbsBiparData* GetSpline(const VekSurface& surface) {
  const VekSurface& basic = *surface.GetBasicSurface();
  if (basic.GetType() != VekNurbsSurface::kType) return nullptr;
  const VekNurbsBiparData& data = static_cast<const VekNurbsSurface&>(basic).GetDefinition();
  return std::max(data.u.GetDegree(), data.v.GetDegree()) <= VekBernstein::kMaxDegree ? &data : nullptr;
}

// Takes out inner knots while the sum of all errors stays within what rounding explains. Each
// removal uses up a part of `allowed`, so many small errors can't add up to a visible one.
static bool RemoveIdleKnots(VekBSpline& rows, double low, double high) {
  double allowed = kRounding * VekBernstein::LargestOf(rows.poles.data(), static_cast<int>(rows.poles.size()) - 1);
  const size_t end = static_cast<size_t>(rows.degree) + 1;
  // A copy, as removing knots shortens the list that the loop would otherwise walk through.
  const std::vector<double> knots = rows.knots;
  // Of equal knots only the last is smaller than its successor, so each value is taken up once,
  // and the inner loop then removes it as often as it may. In 0 0 0 1 1 2 2 2 of degree 2, only
  // index 4 is tried.
  for (size_t k = end; k + end < knots.size(); ++k)
    for (double error = 0;
         low < knots[k] && knots[k] < std::min(knots[k + 1], high) && rows.RemoveKnot(knots[k], allowed, &error);)
      allowed -= error;
  return rows.knots.size() < knots.size();
}

// The same surface without the knots inside these limits at which it has one formula before and after, as where some
// were inserted: they end no patch. Slim ones would be taken for level ground. Nothing where there are none.
static std::optional<VekNurbsBiparData> LeaveOutIdleKnots(const VekNurbsBiparData& data, const double* low,
                                                          const double* high) {
  std::optional<VekNurbsBiparData> left;
  // The second direction starts from what the first one left, so both removals end up in one
  // result. The data is copied only once a knot has really gone.
  for (const int direction : {1, 2}) {
    const VekNurbsBiparData& from = left ? *left : data;
    const VekKnotVector& knots = from.GetKnots(direction);
    // Three rows of three coordinates are treated as one curve in nine dimensions, so a knot goes
    // only if it is idle in all of them.
    VekBSpline few{knots.GetDegree(), 9, knots.GetFlatKnots(), {}};  // mostly three rows tell that there are none
    const int u = from.GetCountU(), v = from.GetCountV();
    for (int i = 0; i < (direction == 1 ? u : v); ++i)
      for (const int quarter : {1, 2, 3}) {
        // Rows at about a quarter, a half and three quarters of the other direction: 2, 4 and 6 of
        // 8. Points are multiplied by their weights, as only then is a rational surface linear in
        // its control points.
        const size_t rank = static_cast<size_t>(direction == 1 ? i * v + quarter * v / 4 : quarter * u / 4 * v + i);
        for (const size_t c : {0, 1, 2})
          few.poles.push_back(from.points[3 * rank + c] * (from.IsRational() ? from.weights[rank] : 1));
      }
    const size_t d = static_cast<size_t>(direction) - 1;
    if (!RemoveIdleKnots(few, low[d], high[d])) continue;
    // The three rows were just a sample. All rows have to agree before the surface is changed.
    VekBSpline rows = from.GetRows(direction);
    if (!RemoveIdleKnots(rows, low[d], high[d])) continue;
    if (!left) left = data;
    left->SetRows(rows, direction);
  }
  return left;
}

// The order matters. KeepToReach needs the given degrees and may take back isClosed_, so it
// follows both. Knots are left out within the narrowed limits, and weights and heights are then
// measured on the reduced data, whose rows of control points may be fewer.
VekHeightPatches::VekHeightPatches(const VekSurface& surface, const VekSurLimits& limits,
                                   const VekCuttingSurface& cutter, double resolution)
    : surface_(surface), cutter_(cutter), resolution_(resolution), isUneven_(surface.GetContinuityAcrossPatches() < 1) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int d : {0, 1}) isClosed_[d] = VekIsClosed(surface, limits, d);
  const VekNurbsBiparData* data = GetSpline(surface);
  isFreeForm_ = data != nullptr;
  if (data) given_[0] = data->u.GetDegree(), given_[1] = data->v.GetDegree();
  if (data && cutter.IsPart()) KeepToReach(*data, low, high);
  const std::optional<VekNurbsBiparData> left = data ? LeaveOutIdleKnots(*data, low, high) : std::nullopt;
  if (left) data = &*left;
  if (data) MeasureWeights(*data);
  for (const int d : {0, 1})
    if (data) pieces_[d] = MakePieces(d == 0 ? data->u : data->v, low[d], high[d]);
  // To a plane one height per control point is enough; curved cutters need those above each plane
  // of their frame.
  const std::span planes(cutter.GetFrame().data(),
                         cutter.GetKind() == VekCuttingSurface::Flat ? 1 : cutter.GetFrame().size());
  if (data)
    MeasurePoles(*data, planes);
  else
    TakeProducts(VekHeightProducts(surface, limits, planes));
  // Neither a spline nor products gave heights. The fit brings its own pieces and patches, so the
  // steps below, which work on control points, don't apply.
  if (heights_[0].empty()) {
    TakeFit(VekHeightFit(surface, limits, cutter, resolution));
    return;
  }
  // Has to come before the degrees are lowered: LeaveOutIdleDegrees takes an empty list as a sign
  // that there are no pieces whose ends it could read.
  patches_.resize(pieces_[0].size() * pieces_[1].size());
  hasWeights_ = !weights_.empty();
  for (const int d : {0, 1}) LeaveOutIdleDegrees(d);
  // If this fails, heights and pieces are emptied together, so that IsKnown() turns false and
  // FindPatchesAtPlane() finds nothing.
  if (cutter.GetKind() != VekCuttingSurface::Flat && IsKnown() && !FindNearPatches())
    heights_[0].clear(), pieces_[0].clear(), pieces_[1].clear();
}

void VekHeightPatches::TakeFit(VekHeightFit fit) {
  // Asked before the pieces are moved away below. Likewise, ReachesTip() reads isNear_, which must
  // have been taken over by then.
  isFitted_ = !fit.pieces[0].empty(), noise_ = fit.error;
  isNear_ = std::move(fit.isNear), patches_ = std::move(fit.patches), hasWeights_ = ReachesTip();
  for (const int d : {0, 1}) degree_[d] = fit.degree[d], pieces_[d] = std::move(fit.pieces[d]);
}

// Products of too high a degree are dropped as if there were none: heights_[0] stays empty, and
// the constructor goes on to a fit.
void VekHeightPatches::TakeProducts(VekHeightProducts products) {
  if (products.heights.empty() || std::max(products.degree[0], products.degree[1]) > VekBernstein::kMaxDegree) return;
  std::ranges::move(products.heights, heights_);
  weights_ = std::move(products.weights), rows_ = products.rows;
  if (!weights_.empty()) leastWeight_ = *std::ranges::min_element(weights_);
  noise_ = kRounding * products.size;
  for (const int d : {0, 1})
    given_[d] = base_[d] = degree_[d] = products.degree[d], pieces_[d] = std::move(products.pieces[d]);
}

void VekHeightPatches::MeasureWeights(const VekNurbsBiparData& data) {
  rows_ = data.GetCountV();
  for (const int d : {0, 1}) degree_[d] = base_[d] = given_[d];
  if (data.weights.empty()) return;
  // Weights are scaled so that the greatest is 1, which leaves the surface as it is: 1, 2 and 4
  // become 0.25, 0.5 and 1, with 0.25 as the least. Noise and lengths can then be compared with
  // weighted heights directly.
  const auto [least, most] = std::ranges::minmax(data.weights);
  leastWeight_ = least / most;
  for (const double weight : data.weights) weights_.push_back(weight / most);
}

// Of a surface that is much larger than the part that cuts it, only the patches around that are read.
void VekHeightPatches::KeepToReach(const VekNurbsBiparData& data, double* low, double* high) {
  constexpr int kMuch = 2;          // times as many patches
  constexpr double kAround = 1000;  // resolutions: what lies within a single one farther out may leave it there
  const std::vector<Piece> pieces[2] = {FindPieces(data.u, low[0], high[0]), FindPieces(data.v, low[1], high[1])};
  const Patch end{static_cast<int>(pieces[0].size()), static_cast<int>(pieces[1].size())};
  const int rows = data.GetCountV();
  // An empty box, turned inside out, so that the first patch found sets both ends. If none is
  // found, it stays so and the limits are kept.
  Patch first = end, last{};
  const auto visit = [&](const auto& self, const Patch& from, const Patch& to) -> void {  // without the latter
    // What lies inside the gathered box can't make it grow, so its control points needn't be
    // looked at.
    const bool isKnown = from[0] >= first[0] && from[1] >= first[1] && to[0] <= last[0] && to[1] <= last[1];
    if (isKnown || cutter_.IsFarFrom(data.points, GetPoles(pieces, from, to), rows, kAround * resolution_)) return;
    const size_t d = to[0] - from[0] > to[1] - from[1] ? 0 : 1;
    if (to[d] - from[d] == 1) {
      for (const size_t k : {0, 1}) first[k] = std::min(first[k], from[k]), last[k] = std::max(last[k], to[k]);
      return;
    }
    Patch middle[2] = {to, from};
    middle[0][d] = middle[1][d] = std::midpoint(from[d], to[d]);
    self(self, from, middle[0]), self(self, middle[1], to);
  };
  if (end[0] > 0 && end[1] > 0) visit(visit, {0, 0}, end);
  for (const size_t d : {0, 1}) {
    // Each direction is narrowed by itself, and only if at least half of its pieces fall away: 5
    // of 10 are cut out, while with 6 the limits stay.
    if (first[d] >= last[d] || kMuch * (last[d] - first[d]) > end[d]) continue;
    low[d] = pieces[d][static_cast<size_t>(first[d])].low, high[d] = pieces[d][static_cast<size_t>(last[d] - 1)].high;
    // The new ends are no longer the seam where the surface closes.
    isClosed_[d] = false;
  }
}

// Control points that shape the patches from `low` up to, but without, `high`; both ends of the
// result are included. A piece needs given_ + 1 of them: if the last cubic piece begins at control
// point 2, the last one is 5.
VekHeightPatches::Poles VekHeightPatches::GetPoles(const std::vector<Piece>* pieces, const Patch& low,
                                                   const Patch& high) const {
  Poles poles;
  for (const size_t d : {0, 1}) {
    poles.first[d] = pieces[d][static_cast<size_t>(low[d])].first;
    poles.last[d] = pieces[d][static_cast<size_t>(high[d] - 1)].first + given_[d];
  }
  return poles;
}

void VekHeightPatches::MeasurePoles(const VekNurbsBiparData& data, std::span<const VekMathPlane> planes) {
  // Control points outside the pieces keep this value, so later loops have to stay within the
  // range of the pieces: a sum with it would be useless.
  for (size_t k = 0; k < planes.size(); ++k) heights_[k].assign(data.points.size() / 3, HUGE_VAL);  // if not read: far
  if (pieces_[0].empty() || pieces_[1].empty()) return;
  const Poles poles =
      GetPoles(pieces_, {0, 0}, {static_cast<int>(pieces_[0].size()), static_cast<int>(pieces_[1].size())});
  const VekMathPoint origin = planes[0].GetOrigin();  // all planes lead through that
  // Starts with the origin, since the error of a difference follows the size of both numbers, not
  // that of the result. A coordinate of 1000 along the normal gives a noise of about 3.6e-12,
  // however small the height is.
  double size[3] = {std::abs(origin[0]), std::abs(origin[1]), std::abs(origin[2])};
  for (int i = poles.first[0]; i <= poles.last[0]; ++i)
    for (int j = poles.first[1]; j <= poles.last[1]; ++j) {
      const size_t pole = static_cast<size_t>(i * rows_ + j);
      const double* const at = &data.points[3 * pole];
      const VekMathVector way(at[0] - origin[0], at[1] - origin[1], at[2] - origin[2]);
      for (const int c : {0, 1, 2}) size[c] = std::max(size[c], std::abs(at[c]));
      for (size_t k = 0; k < planes.size(); ++k)
        heights_[k][pole] = way * planes[k].GetNormal() * (weights_.empty() ? 1 : weights_[pole]);
    }
  for (const VekMathPlane& plane : planes)
    for (const int c : {0, 1, 2}) noise_ = std::max(noise_, kRounding * size[c] * std::abs(plane.GetNormal()[c]));
  if (cutter_.GetKind() != VekCuttingSurface::Flat || !weights_.empty()) return;
  // Control points of open ground that were typed beside a plane have one height, where all others are clearly apart.
  std::vector<double>& heights = heights_[0];
  // The four corners of the grid are 0, row, end - row and end. If two neighbours or opposites
  // that are compared here coincide, the surface counts as closed and its heights stay as they
  // are.
  const size_t end = heights.size() - 1, row = static_cast<size_t>(rows_) - 1;
  const auto isOne = [p = data.points.data()](size_t a, size_t b) {
    return std::equal(p + 3 * a, p + 3 * a + 3, p + 3 * b);
  };
  const bool isClosed = isOne(0, row) || isOne(0, end - row) || isOne(end, row) || isOne(end, end - row);
  // Only heights this near the plane are candidates. They are made equal if they differ by no more
  // than a quarter of the resolution. With a resolution of 1, heights 0.1 and 0.2 both become 0.2,
  // the one farther from the plane, while -0.05 and 0.1 become 0.
  const auto isBeside = [&](double height) { return std::abs(height) <= 2 * resolution_; };
  double low = INFINITY, high = -INFINITY;
  for (const double height : heights)
    if (isBeside(height)) low = std::min(low, height), high = std::max(high, height);
  if (!isClosed && high - low <= 2 * GetTyped())
    std::ranges::replace_if(heights, isBeside, low > 0 ? high : high < 0 ? low : 0);
}

// Without nearness the heights of the control points are moved themselves, times their weights, so
// Make has nothing to subtract for them. Otherwise lift_ is applied when a patch or a distance is
// worked out. All patches are dropped, as they hold the old level.
void VekHeightPatches::Lift(double by) {
  if (isNear_.empty())
    for (size_t k = 0; k < heights_[0].size(); ++k) heights_[0][k] -= by * (weights_.empty() ? 1 : weights_[k]);
  lift_ += by;
  for (auto& patch : patches_) patch.reset();
}

// Knots count from 1, and `first` grows by the multiplicity of each knot passed: after an inner
// knot of multiplicity 2 the next piece begins two control points on. Spans that merely touch a
// limit are left out, others are clipped to it.
std::vector<VekHeightPatches::Piece> VekHeightPatches::FindPieces(const VekKnotVector& knots, double low, double high) {
  std::vector<Piece> pieces;
  for (int i = 1, first = 0; i < knots.GetNumberOfKnots(); first += knots.GetKnotMultiplicity(++i))
    if (const double* const t = knots.GetKnots() + i - 1; t[1] > low && t[0] < high)
      pieces.push_back({std::max(low, t[0]), std::min(high, t[1]), first});
  return pieces;
}

std::vector<VekHeightPatches::Piece> VekHeightPatches::MakePieces(const VekKnotVector& knots, double low, double high) {
  const int n = knots.GetDegree();
  std::vector<Piece> pieces = FindPieces(knots, low, high);
  const std::vector<double> flat = knots.GetFlatKnots();
  const auto t = [&](int i) { return flat[static_cast<size_t>(i)]; };
  for (Piece& piece : pieces) {
    // The flat knot at which the span of this piece begins. The span has a length, and each
    // divisor below covers it, so none is zero.
    const int k = piece.first + n;
    piece.blossom.resize(static_cast<size_t>((n + 1) * (n + 1)));
    for (int b = 0; b <= n; ++b) {                                              // with b of its arguments at the end
      double* const shares = &piece.blossom[static_cast<size_t>(b * (n + 1))];  // of the control points
      // Runs de Boor's scheme backwards: a unit at the end is spread over the control points,
      // which gives the share of each in coefficient b. For degree 1 on a span from 0 to 4,
      // clipped to 1 and 3, the rows are 0.75, 0.25 and 0.25, 0.75.
      shares[n] = 1;
      for (int r = n; r > 0; --r) {
        const double x = r <= b ? piece.high : piece.low;
        // Has to go upwards: shares[j - 1] is already scaled when it receives its part of
        // shares[j], which would otherwise be scaled twice.
        for (int j = r; j <= n; ++j) {
          const double from = t(j + k - n), to = t(j + 1 + k - r), s = (x - from) / (to - from);
          shares[j - 1] += (1 - s) * shares[j], shares[j] *= s;
        }
      }
    }
  }
  return pieces;
}

// Imported surfaces mostly have a higher degree than they need, and from a ring the distance has four times that.
void VekHeightPatches::LeaveOutIdleDegrees(int d) {
  constexpr double kHidden = 2;  // of the noise
  const int count = given_[d] + 1, step = d == 0 ? rows_ : 1, across = d == 0 ? 1 : rows_;
  for (int& n = base_[d]; n > 1 && !patches_.empty(); degree_[d] = --n) {
    double signs[kMostCoefficients], power[kMostCoefficients];  // the latter: of control points in the highest one
    // Binomials with alternating signs give the highest power from Bernstein coefficients, apart
    // from its sign, which doesn't matter here. Cubic coefficients 0, 0, 1, 3 give 0 - 0 + 3 - 3 =
    // 0, so a quadratic is enough.
    for (int k = 0; k <= n; ++k) signs[k] = (k % 2 == 0 ? 1 : -1) * VekBernstein::Binomials(n)[k];
    // Only control points that the pieces use, as others may hold HUGE_VAL.
    const int first = pieces_[1 - d].front().first, last = pieces_[1 - d].back().first + given_[1 - d];
    for (const Piece& piece : pieces_[d]) {
      VekBernstein::SumRows(piece.blossom.data(), n, count, count - 1, signs, power);
      for (const std::vector<double>* const poles : {&heights_[0], &heights_[1], &heights_[2], &weights_})
        for (int row = first; row <= last && !poles->empty(); ++row) {
          // Weights are at most 1, so their noise is the relative one itself.
          const double noise = poles == &weights_ ? kRounding : noise_;
          double sum = 0;
          for (int k = 0; k < count; ++k)
            sum += power[k] * (*poles)[static_cast<size_t>((piece.first + k) * step + row * across)];
          if (std::abs(sum) > kHidden * noise * VekBernstein::Binomials(n)[n / 2]) return;
        }
    }
    for (Piece& piece : pieces_[d]) {  // from both ends to the middle
      const auto at = [&](int k) { return piece.blossom.begin() + k * count; };
      for (int i = 0; i < count; ++i) {
        // Undoes a raising of the degree, from each end with the neighbour already lowered, which
        // keeps both end coefficients exact. Then one middle row is left over. For 0, 0, 1, 3 the
        // upper half gives (3 * 1 - 3) / 2 = 0, and without row 1 there remain 0, 0, 3.
        for (int k = 1; 2 * k < n; ++k) at(k)[i] = (n * at(k)[i] - k * at(k - 1)[i]) / (n - k);
        for (int k = n - 1; 2 * k > n; --k) at(k)[i] = (n * at(k)[i] - (n - k) * at(k + 1)[i]) / k;
      }
      piece.blossom.erase(at(n / 2), at(n / 2 + 1));
    }
  }
}

// Turns a share of the tangent into one of the angle. With turn = 1, a share of 0.75 gives
// atan(0.5) / atan(1) = 0.59, and so about 0.795. Not to be called with turn = 0, where quarter is
// 0, too.
double VekHeightPatches::Piece::GetAngle(double share) const {
  return 0.5 + 0.5 * std::atan(turn * (2 * std::lerp(tangents[0], tangents[1], share) - 1)) / quarter;
}

double VekHeightPatches::Piece::GetParam(double share) const {
  // Both ends are returned as they are, so neighbouring pieces meet at exactly the same parameter.
  if (share <= 0) return low;
  if (share >= 1) return high;
  const double part = turn == 0 ? share : (GetAngle(share) - angles[0]) / (angles[1] - angles[0]),
               param = std::lerp(low, high, part);
  return param < high ? param : std::nextafter(high, low);  // a place just below a crease stays there
}

// The inverse of GetParam, but not clamped: parameters outside give shares below 0 or above 1,
// which FindPlace passes on.
double VekHeightPatches::Piece::GetShare(double param) const {
  const double share = (param - low) / (high - low);
  if (turn == 0) return share;
  const double angle = std::lerp(angles[0], angles[1], share);
  return (0.5 + 0.5 * std::tan(quarter * (2 * angle - 1)) / turn - tangents[0]) / (tangents[1] - tangents[0]);
}

// The derivative of GetParam by the share. For a whole piece with turn = 1 it is 1.27 times the
// length in the middle and 0.64 times at the ends.
double VekHeightPatches::Piece::GetSpeed(double share) const {
  if (turn == 0) return high - low;
  const double tangent = turn * (2 * std::lerp(tangents[0], tangents[1], share) - 1);
  return (high - low) * turn / (quarter * (1 + tangent * tangent)) * (tangents[1] - tangents[0]) /
         (angles[1] - angles[0]);
}

std::array<VekHeightPatches::Piece, 2> VekHeightPatches::Piece::Divide(double share, int degree) const {
  std::array<Piece, 2> halves{*this, *this};
  halves[0].high = halves[1].low = GetParam(share);
  halves[0].tangents[1] = halves[1].tangents[0] = std::lerp(tangents[0], tangents[1], share);
  // Where there is no turn the angles aren't read, and GetAngle would divide by zero.
  halves[0].angles[1] = halves[1].angles[0] = turn == 0 ? 0.5 : GetAngle(share);
  const size_t end = static_cast<size_t>(degree) + 1, count = blossom.size() / end;
  double b[kMostCoefficients], parts[2][kMostCoefficients];
  for (size_t pole = 0; pole < count; ++pole) {
    // A column of the blossom holds the coefficients of one control point's influence. Splitting
    // each column gives both halves their own blossom over the same control points, so no heights
    // need to be measured anew.
    for (size_t k = 0; k < end; ++k) b[k] = blossom[k * count + pole];
    VekBernstein::Split(b, degree, share, parts[0], parts[1]);
    for (size_t k = 0; k < end; ++k)
      for (const size_t half : {0, 1}) halves[half].blossom[k * count + pole] = parts[half][k];
  }
  return halves;
}

void VekHeightPatches::Divide(int d, double param) {
  size_t at = 0;
  while (pieces_[d][at].high < param) ++at;
  // On a border there is nothing to divide. The parameter may not lie above the last piece, as the
  // search before this has no other end.
  if (param <= pieces_[d][at].low || param == pieces_[d][at].high) return;
  const std::array<Piece, 2> parts = pieces_[d][at].Divide(pieces_[d][at].GetShare(param), base_[d]);
  pieces_[d][at] = parts[1], pieces_[d].insert(pieces_[d].begin() + static_cast<long>(at), parts[0]);
  std::vector<char> isNear;
  // The number of pieces along v before the insertion, by which the old list is laid out. Both
  // halves take over the nearness of their patch: with at = 2, the new indices 2 and 3 both read
  // the old 2.
  const size_t row = pieces_[1].size() - (d == 1);  // before
  for (size_t i = 0; i < pieces_[0].size() && !isNear_.empty(); ++i)
    for (size_t j = 0; j < pieces_[1].size(); ++j)
      isNear.push_back(isNear_[(i - (d == 0 && i > at)) * row + j - (d == 1 && j > at)]);
  isNear_ = std::move(isNear);
  patches_.clear(), patches_.resize(pieces_[0].size() * pieces_[1].size());
}

void VekHeightPatches::FindPatchesAtPlane(const Patch& low, const Patch& high, std::vector<Patch>& found) const {
  const bool isFlat = cutter_.GetKind() == VekCuttingSurface::Flat;
  // One test of the control points can rule out a whole box, so most of a large grid needn't have
  // its coefficients made.
  if (isFlat ? ArePolesAside(low, high) : ArePolesFar(low, high)) return;
  const int width[2] = {high[0] - low[0], high[1] - low[1]}, d = width[0] > width[1] ? 0 : 1;
  if (width[d] > 1) {
    Patch middle[2] = {high, low};
    middle[0][static_cast<size_t>(d)] = middle[1][static_cast<size_t>(d)] = low[static_cast<size_t>(d)] + width[d] / 2;
    FindPatchesAtPlane(low, middle[0], found), FindPatchesAtPlane(middle[1], high, found);
  } else if (!isFlat || ReachesPlane(low[0], low[1])) {
    found.push_back(low);
  }
}

// Whether all control points of these patches lie farther from the plane than the resolution, on one side.
bool VekHeightPatches::ArePolesAside(const Patch& low, const Patch& high) const {
  const auto [first, last] = GetPoles(pieces_, low, high);
  const auto isAside = [&](int pole, double side) {
    const size_t k = static_cast<size_t>(pole);
    return side * heights_[0][k] > (weights_.empty() ? resolution_ : resolution_ * weights_[k]);
  };
  // The last control point sets the side that all others have to share. One within the resolution
  // settles at once that the box isn't aside.
  const int end = last[0] * rows_ + last[1];
  const double side = heights_[0][static_cast<size_t>(end)] > 0 ? 1 : -1;
  if (!isAside(end, side)) return false;
  for (int a = first[0]; a <= last[0]; ++a)
    for (int b = first[1]; b <= last[1]; ++b)
      if (!isAside(a * rows_ + b, side)) return false;
  return true;
}

// A patch is ruled out only if all coefficients lie beyond the resolution on one side, since the
// polynomial keeps between them. A weight that is nearly zero proves neither side, so the patch is
// kept.
bool VekHeightPatches::ReachesPlane(int i, int j) const {
  const double* const b = Get(i, j);
  bool isAbove = true, isBelow = true;
  for (size_t k = 0; k < GetSize() && (isAbove || isBelow); ++k) {
    constexpr double kRounding = 1e-12;
    const double weight = GetWeight(i, j, k), near = resolution_ * weight;
    const bool isKnown = weight > kRounding;  // in the tip of a cone, and behind it, there is none
    isAbove = isAbove && isKnown && b[k] > near, isBelow = isBelow && isKnown && b[k] < -near;
  }
  return !isAbove && !isBelow;
}

// Goes from control points to coefficients in two steps, first along u and then along v.
void VekHeightPatches::Combine(int i, int j, const std::vector<double>& poles, double* out) const {
  const Piece &u = pieces_[0][static_cast<size_t>(i)], &v = pieces_[1][static_cast<size_t>(j)];
  const int p = base_[0], q = base_[1], m = given_[0], n = given_[1];
  double half[kMostCoefficients * kMostCoefficients], line[kMostCoefficients];
  for (int a = 0; a <= p; ++a) {
    VekBernstein::SumRows(&poles[static_cast<size_t>(u.first * rows_ + v.first)], m, rows_, n,
                          &u.blossom[static_cast<size_t>(a * (m + 1))], line);
    // Stored with both directions swapped, so that the second step can again add up whole rows.
    for (int b = 0; b <= n; ++b) half[b * (p + 1) + a] = line[b];
  }
  for (int b = 0; b <= q; ++b) {
    VekBernstein::SumRows(half, n, p + 1, p, &v.blossom[static_cast<size_t>(b * (n + 1))], line);
    for (int a = 0; a <= p; ++a) out[a * (q + 1) + b] = line[a];
  }
}

// Fills the slot of a patch: first the coefficients of the distance times the weight, then those
// of the weight, if there are any. The memory isn't cleared, so each branch has to write both
// parts.
const double* VekHeightPatches::Make(int i, int j) const {
  std::unique_ptr<double[]>& patch = patches_[GetRank(i, j)];
  patch = std::make_unique_for_overwrite<double[]>(GetSize() * (hasWeights_ ? 2 : 1));
  double* const b = patch.get();
  if (isFitted_) {
    // Around a tip the equation is divided by the way from there, and the weight is GetHair() over
    // that way: at 2 resolutions it is 0.01. The lift is a distance, so it is multiplied by the
    // same weight.
    const double unit = GetNearness(i, j) == AroundTip ? GetWayFromTip(i, j) : 0,
                 weight = unit > 0 ? GetHair() / unit : 1;
    VekHeightFit::Interpolate(surface_, cutter_, pieces_[0][static_cast<size_t>(i)], pieces_[1][static_cast<size_t>(j)],
                              degree_, unit, b);
    for (size_t k = 0; k < GetSize(); ++k) b[k] -= lift_ * weight;
    if (hasWeights_) std::fill_n(b + GetSize(), GetSize(), weight);
    return b;
  }
  if (!isNear_.empty()) {
    MakeProducts(i, j, b);
    return b;
  }
  Combine(i, j, heights_[0], b);
  if (!weights_.empty()) Combine(i, j, weights_, b + GetSize());
  return b;
}

double VekHeightPatches::GetLeastWeight(int i, int j) const {
  if (!hasWeights_) return 1;
  const double* const weights = Get(i, j) + GetSize();
  // The weight can't fall below its least coefficient, so this is a lower bound, which the true
  // minimum may exceed.
  return std::min(*std::min_element(weights, weights + GetSize()), 1.);
}

double VekHeightPatches::EvalNearWeight(const Place& x) const {
  const int i = FindPiece(0, x[0]), j = FindPiece(1, x[1]);
  const char nearness = GetNearness(i, j);
  // Far patches are told by the true distance, which has no weight.
  if (nearness == Far) return 1;
  const double weight = EvalPatch(i, j, x, 1, 1)[0];  // around a tip, that so far from it
  return nearness == Near ? weight : weight * std::max(cutter_.GetWeight(EvalPoint(x)) / GetHair(), 1.);
}

double VekHeightPatches::GetWeightGrowth(int i, int j, int d) const {
  if (GetNearness(i, j) == AroundTip) return 2. / degree_[d];  // as the way from there
  double most = 0;
  const double* const weights = hasWeights_ ? Get(i, j) + GetSize() : nullptr;
  const size_t row = static_cast<size_t>(degree_[1] + 1), step = d == 0 ? row : 1;
  // Coefficients run by u and then by v, so a neighbour along u is a whole row back, and along v
  // one back. The first of each row has none along v.
  for (size_t k = step; weights && k < GetSize(); ++k)
    if (d == 0 || k % row > 0) most = std::max(most, std::abs(weights[k] - weights[k - step]));
  return most;
}

std::array<double, 2> VekHeightPatches::GetBounds(int i, int j) const {
  if (GetNearness(i, j) != Near && !isFitted_) return cutter_.GetBounds(GetHulls(GetHeightsInFrame(i, j)).data());
  const double* const b = Get(i, j);
  std::array<double, 2> bounds{INFINITY, -INFINITY};
  for (size_t k = 0; k < GetSize(); ++k) {
    // With positive weights the quotient keeps between the least and the greatest of these: 1 /
    // 0.5 and 3 / 1 bound it by 2 and 3, and halfway it is 2 / 0.75 = 2.67.
    const double height = b[k] / GetWeight(i, j, k);
    bounds = {std::min(bounds[0], height), std::max(bounds[1], height)};
  }
  return bounds;
}

std::array<double, 2> VekHeightPatches::EvalPatch(int i, int j, const Place& x, size_t first, size_t count) const {
  const double* const b = Get(i, j) + first * GetSize();
  double u[kMostCoefficients], v[kMostCoefficients];
  // FindPiece clamps, so the upper end of the last piece gets a share of 1, and places farther out
  // continue its polynomial.
  VekBernstein::GetShares(degree_[0], x[0] - i, u), VekBernstein::GetShares(degree_[1], x[1] - j, v);
  return {VekBernstein::SumPatch(b, degree_, u, v),
          count > 1 ? VekBernstein::SumPatch(b + GetSize(), degree_, u, v) : 0};
}

double VekHeightPatches::Eval(const Place& x) const {
  const int i = FindPiece(0, x[0]), j = FindPiece(1, x[1]);
  if (GetNearness(i, j) != Near) return EvalWeighted(x) / EvalWeight(x);
  if (cutter_.GetKind() == VekCuttingSurface::Ring && !isFitted_)  // a place is found sooner than such long sums
    return cutter_.GetSmoothDistance(EvalPoint(x)) - lift_;
  const auto [height, weight] = EvalPatch(i, j, x, 0, hasWeights_ ? 2 : 1);
  return hasWeights_ ? height / weight : height;
}

void VekHeightPatches::EvalLine(int fixed, double value, int piece, double* b) const {
  const int at = FindPiece(fixed, value);
  // Fixing one parameter leaves a polynomial in the other, of that direction's degree. It is still
  // multiplied by the weight.
  VekBernstein::FixInPatch(fixed == 0 ? Get(at, piece) : Get(piece, at), degree_, fixed, value - at, b);
}

double VekHeightPatches::GetParam(int d, double x) const {
  const int i = FindPiece(d, x);
  return pieces_[d][static_cast<size_t>(i)].GetParam(x - i);
}

VekHeightPatches::Place VekHeightPatches::KeepInside(const Place& params) const {
  return {std::clamp(params[0], pieces_[0].front().low, pieces_[0].back().high),
          std::clamp(params[1], pieces_[1].front().low, pieces_[1].back().high)};
}

// Takes the last piece that begins at or before the parameter, so a border belongs to the piece
// behind it. Outside all pieces the first or last one is extended: with even pieces from 0 to 1
// and from 1 to 3, parameter 2 gives 1.5, 4 gives 2.5 and -1 gives -1.
double VekHeightPatches::FindPlace(int d, double param) const {
  const std::vector<Piece>& pieces = pieces_[d];
  const auto piece = std::upper_bound(pieces.begin() + 1, pieces.end(), param,
                                      [](double at, const Piece& next) { return at < next.low; }) -
                     1;
  return static_cast<double>(piece - pieces.begin()) + piece->GetShare(param);
}
