// The distance from balls, cylinders, cones and rings, made from the heights above the planes of their frame.

#include <algorithm>
#include <cmath>

#include "VekHeightPatches.h"
#include "VekMathBernsteinKernel.h"
#include "VekSurLimits.h"
#include "VekSurface.h"

static constexpr int kMostCoefficients = VekBernstein::kMaxDegree + 1;

namespace {

// A polynomial of u and v: its Bernstein coefficients times the binomials. So those of a product are sums of products.
class Form {
 public:
  Form(int p, int q) : degree_{p, q}, terms_(static_cast<size_t>((p + 1) * (q + 1))) {}
  Form(int p, int q, const double* b) : Form(p, q) {  // 1 without coefficients
    const double *const u = VekBernstein::Binomials(p), *const v = VekBernstein::Binomials(q);
    double* term = terms_.data();
    for (int i = 0; i <= p; ++i)
      for (int j = 0; j <= q; ++j, ++term) *term = (b ? *b++ : 1) * u[i] * v[j];
  }

  Form& Add(double factor, const Form& a, const Form& b) {  // their product
    const int row = degree_[1] + 1, columns[2] = {a.degree_[1] + 1, b.degree_[1] + 1};
    const double* left = a.terms_.data();
    for (int i = 0; i <= a.degree_[0]; ++i)
      for (int j = 0; j < columns[0]; ++j, ++left) {
        const double share = factor * *left;
        const double* right = b.terms_.data();
        for (int k = 0; k <= b.degree_[0]; ++k) {
          double* const sum = &terms_[static_cast<size_t>((i + k) * row + j)];
          int l = 0;
          for (; l + 1 < columns[1]; l += 2)
            reinterpret_cast<Pair&>(sum[l]) += share * reinterpret_cast<const Pair&>(right[l]);
          if (l < columns[1]) sum[l] += share * right[l];
          right += columns[1];
        }
      }
    return *this;
  }
  void GetCoefficients(double scale, double* b) const {
    const double *const u = VekBernstein::InverseBinomials(degree_[0]), *const v =
                                                                            VekBernstein::InverseBinomials(degree_[1]);
    const double* term = terms_.data();
    for (int i = 0; i <= degree_[0]; ++i)
      for (int j = 0; j <= degree_[1]; ++j) *b++ = scale * *term++ * u[i] * v[j];
  }

 private:
  typedef double Pair __attribute__((vector_size(16), aligned(8), may_alias));  // two doubles at once

  int degree_[2];
  std::vector<double> terms_;
};

}  // namespace

// Finds out which patches come near, and halves them until all weights there are positive and rounding hides nothing.
// Where weights take too long, the tip of a cone is near. False where the degree is too high.
bool VekHeightPatches::FindNearPatches() {
  const VekCuttingSurface::Kind kind = cutter_.GetKind();
  const int power = kind == VekCuttingSurface::Ring ? 4 : 2;
  for (const int d : {0, 1}) degree_[d] = power * base_[d];
  if (std::max(degree_[0], degree_[1]) > VekBernstein::kMaxDegree) return false;
  hasWeights_ |= kind == VekCuttingSurface::Ring || kind == VekCuttingSurface::Cone;
  constexpr int kMostRounds = 20, kToTip = 3;
  for (int round = 0; round == 0 || HalvePieces(kind == VekCuttingSurface::Cone && round >= kToTip); ++round) {
    if (round == kMostRounds) return false;
    patches_.clear(), patches_.resize(pieces_[0].size() * pieces_[1].size());
    isNear_.assign(patches_.size(), 1);
    for (int i = 0; i < static_cast<int>(pieces_[0].size()); ++i)
      for (int j = 0; j < static_cast<int>(pieces_[1].size()); ++j) isNear_[GetRank(i, j)] = ComesNear(i, j);
  }
  leastWeight_ = 1;
  double most = 0;
  VisitNearPatches([&](int i, int j) {
    if (GetNearness(i, j) == Near) leastWeight_ = std::min(leastWeight_, GetLeastWeight(i, j));
    most = std::max(most, MeasureRounding(GetHulls(i, j), GetNearness(i, j)));
  });
  noise_ = most;
  return true;
}

// How far rounding may move the distance, times the weight, over a patch with these heights.
double VekHeightPatches::MeasureRounding(const Hulls& hulls, char nearness) const {
  const VekCuttingSurface::Kind kind = cutter_.GetKind();
  double square = 0;
  for (size_t k = 0; k < (kind == VekCuttingSurface::Cylinder ? 2 : 3); ++k)
    square += std::max(hulls[k][0] * hulls[k][0], hulls[k][1] * hulls[k][1]);
  const double r = cutter_.GetRadius(), R = cutter_.GetMajorRadius(), far = std::max(std::sqrt(square), r + R),
               power = kind == VekCuttingSurface::Ring ? 4 : 2;
  const double weight = kind == VekCuttingSurface::Ring   ? 4 * r * (far * far + R * R - r * r)
                        : nearness == AroundTip           ? far
                        : kind == VekCuttingSurface::Cone ? 2 * cutter_.GetSine() * hulls[2][1]
                                                          : 2 * r;
  return power * std::pow(far, power - 1) * (noise_ + 16 * 0x1p-52 * far) / weight;
}

template <class Visit>
void VekHeightPatches::VisitNearPatches(const Visit& visit) const {
  for (int i = 0; i < static_cast<int>(pieces_[0].size()); ++i)
    for (int j = 0; j < static_cast<int>(pieces_[1].size()); ++j)
      if (isNear_[GetRank(i, j)]) visit(i, j);
}

// Bounds of the heights over a patch.
VekHeightPatches::Hulls VekHeightPatches::GetHulls(int i, int j) const {
  double b[kMostCoefficients * kMostCoefficients], weights[kMostCoefficients * kMostCoefficients];
  const size_t size = static_cast<size_t>((base_[0] + 1) * (base_[1] + 1));
  if (!weights_.empty()) Combine(i, j, weights_, weights);
  Hulls hulls{};
  for (size_t plane = 0; plane < cutter_.GetFrame().size(); ++plane) {
    Combine(i, j, heights_[plane], b);
    hulls[plane] = {INFINITY, -INFINITY};
    for (size_t k = 0; k < size; ++k) {
      const double height = weights_.empty() ? b[k] : b[k] / weights[k];
      hulls[plane] = {std::min(hulls[plane][0], height), std::max(hulls[plane][1], height)};
    }
  }
  return hulls;
}

// How far a patch leads from there.
double VekHeightPatches::GetWayFromTip(int i, int j) const {
  constexpr double kEnd = 0.999999;
  double most = 0;
  for (const double u : {0., kEnd})
    for (const double v : {0., kEnd})
      most = std::max(most, EvalPoint({i + u, j + v}).DistanceTo(cutter_.GetFrame()[0].GetOrigin()));
  return most;
}

std::optional<VekHeightPatches::Place> VekHeightPatches::FindTip() const {
  const VekSurLimits limits(pieces_[0].front().low, pieces_[1].front().low, pieces_[0].back().high,
                            pieces_[1].back().high, surface_.GetParamReference());
  VekSurParam at;
  Place params;
  if (!surface_.InvertPoint(cutter_.GetFrame()[0].GetOrigin(), limits, at)) return std::nullopt;
  at.GetParams(params[0], params[1]);
  return FindPlace(params);
}

bool VekHeightPatches::ComesNear(int i, int j) const {
  Hulls hulls{};
  for (size_t plane = 0; plane < cutter_.GetFrame().size(); ++plane) hulls[plane] = GetHullOfPoles(i, j, plane);
  return cutter_.MayBeNear(hulls.data(), resolution_) && cutter_.MayBeNear(GetHulls(i, j).data(), resolution_) &&
         ReachesPlane(i, j);
}

// Whether rounding hides the distance just beside a tip.
bool VekHeightPatches::IsTipBlurred(int i, int j) const {
  return MeasureRounding(GetHulls(i, j), AroundTip) * GetWayFromTip(i, j) > GetHair() * GetNarrow();
}

// Whether a patch leads so far beyond the cutting surface that rounding hides the distance.
bool VekHeightPatches::IsBlurred(int i, int j) const {
  constexpr double kMost = 1e-3, kLong = 30;  // the former of a hair
  const Hulls hulls = GetHulls(i, j);
  const VekCuttingSurface::Kind kind = cutter_.GetKind();
  const double size = kind == VekCuttingSurface::Cone ? hulls[2][1]  // it is as wide there
                                                      : cutter_.GetRadius() + cutter_.GetMajorRadius();
  const auto isLong = [&](const auto& heights) { return heights[1] - heights[0] > kLong * size; };
  return MeasureRounding(hulls, Near) > kMost * GetHair() &&
         (isLong(hulls[0]) || isLong(hulls[1]) || (kind != VekCuttingSurface::Cylinder && isLong(hulls[2])));
}

// `mayBeTip`: where weights are not positive, that of a cone is near. False where nothing was halved.
bool VekHeightPatches::HalvePieces(bool mayBeTip) {
  constexpr double kLeast = 0.01;  // of the greatest weight of a patch
  std::vector<char> isHalved[2] = {std::vector<char>(pieces_[0].size()), std::vector<char>(pieces_[1].size())};
  bool isAny = false;
  VisitNearPatches([&](int i, int j) {
    double least = INFINITY, most = 0;
    for (size_t k = 0; k < GetSize(); ++k)
      least = std::min(least, GetWeight(i, j, k)), most = std::max(most, GetWeight(i, j, k));
    const bool isPositive = least > kLeast * most;
    if (!isPositive && mayBeTip && !IsTipBlurred(i, j)) {
      isNear_[GetRank(i, j)] = AroundTip, patches_[GetRank(i, j)].reset();
      return;
    }
    if (isPositive && !IsBlurred(i, j)) return;
    const double u = i, v = j,
                 lengths[2] = {GetLength({u, v + 0.5}, {u + 0.999, v + 0.5}),
                               GetLength({u + 0.5, v}, {u + 0.5, v + 0.999})};
    isHalved[0][static_cast<size_t>(i)] |= 2 * lengths[0] >= lengths[1];
    isHalved[1][static_cast<size_t>(j)] |= 2 * lengths[1] >= lengths[0];
    isAny = true;
  });
  for (const int d : {0, 1}) {
    std::vector<Piece> pieces;
    for (size_t i = 0; i < pieces_[d].size(); ++i)
      if (isHalved[d][i])
        for (Piece& half : pieces_[d][i].Divide()) pieces.push_back(std::move(half));
      else
        pieces.push_back(std::move(pieces_[d][i]));
    pieces_[d] = std::move(pieces);
  }
  return isAny;
}

void VekHeightPatches::MakeProducts(int i, int j, double* b) const {
  const int p = base_[0], q = base_[1];
  const auto make = [&](const std::vector<double>& poles) {
    if (!poles.empty()) Combine(i, j, poles, b);
    return Form(p, q, poles.empty() ? nullptr : b);
  };
  const Form x = make(heights_[0]), y = make(heights_[1]), w = make(weights_);
  const auto make2 = [&] { return Form(2 * p, 2 * q); };
  Form round = make2().Add(1, x, x).Add(1, y, y), above = Form(degree_[0], degree_[1]), weight = above;
  const double r = cutter_.GetRadius(), R = cutter_.GetMajorRadius(), sine = cutter_.GetSine(),
               cosine = cutter_.GetCosine();
  switch (cutter_.GetKind()) {
    case VekCuttingSurface::Flat:
      break;
    case VekCuttingSurface::Ball:
      round.Add(1, make(heights_[2]), make(heights_[2]));
      [[fallthrough]];
    case VekCuttingSurface::Cylinder:
      above = round.Add(-r * r, w, w);
      weight.Add(2 * r, w, w);
      break;
    case VekCuttingSurface::Cone: {
      const Form z = make(heights_[2]);
      above.Add(cosine * cosine, x, x).Add(cosine * cosine, y, y).Add(-sine * sine, z, z);
      weight.Add(2 * sine, z, w);
      break;
    }
    case VekCuttingSurface::Ring: {
      const Form z = make(heights_[2]), ww = make2().Add(1, w, w);
      Form sum = round;
      sum.Add(1, z, z).Add(R * R - r * r, w, w);
      above.Add(1, sum, sum).Add(-4 * R * R, round, ww);
      weight.Add(4 * r, sum, ww);
    }
  }
  if (!hasWeights_) {
    above.GetCoefficients(1 / (2 * r), b);
    for (size_t k = 0; k < GetSize(); ++k) b[k] -= lift_;
    return;
  }
  double* const weights = b + GetSize();
  weight.GetCoefficients(1, weights);
  double most = *std::max_element(weights, weights + GetSize());
  if (GetNearness(i, j) == AroundTip) {  // a hair away from it
    make2().Add(GetHair(), w, w).GetCoefficients(1, weights);
    most = GetWayFromTip(i, j);
  }
  const double scale = most > 0 ? 1 / most : 1;
  for (size_t k = 0; k < GetSize(); ++k) weights[k] *= scale;
  above.GetCoefficients(scale, b);
  for (size_t k = 0; k < GetSize(); ++k) b[k] -= lift_ * b[GetSize() + k];
}
