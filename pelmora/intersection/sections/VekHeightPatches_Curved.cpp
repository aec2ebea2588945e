// The distance from balls, cylinders, cones and rings, made from the heights above the planes of their frame.

#include <algorithm>
#include <cmath>

#include "VekHeightPatches.h"
#include "VekMathBernsteinKernel.h"
#include "VekSurLimits.h"
#include "VekSurface.h"

using VekBernstein::kMostCoefficients;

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

  Form& Add(double factor, const Form& a) {  // of the same degree
    for (size_t k = 0; k < terms_.size(); ++k) terms_[k] += factor * a.terms_[k];
    return *this;
  }
  Form& Add(double factor, const Form& a, const Form& b) {  // their product
    const int row = degree_[1] + 1, columns[2] = {a.degree_[1] + 1, b.degree_[1] + 1};
    const bool isSquare = &a == &b;  // then two rows meet twice
    const double* left = a.terms_.data();
    for (int i = 0; i <= a.degree_[0]; ++i)
      for (int j = 0; j < columns[0]; ++j, ++left) {
        const int first = isSquare ? i : 0;
        const double* right = &b.terms_[static_cast<size_t>(first * columns[1])];
        for (int k = first; k <= b.degree_[0]; ++k) {
          const double share = (isSquare && k > i ? 2 : 1) * factor * *left;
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
  std::vector<NearPatch> near;
  for (int round = 0; round == 0 || HalvePieces(near, kind == VekCuttingSurface::Cone && round >= kToTip); ++round) {
    if (round == kMostRounds) return false;
    patches_.clear(), patches_.resize(pieces_[0].size() * pieces_[1].size());
    isNear_.assign(patches_.size(), Far), near.clear();
    std::vector<Patch> found;
    if (!patches_.empty())
      FindPatchesAtPlane({0, 0}, {static_cast<int>(pieces_[0].size()), static_cast<int>(pieces_[1].size())}, found);
    for (const auto& [i, j] : found)
      if (Hulls hulls{}; ComesNear(i, j, hulls)) isNear_[GetRank(i, j)] = Near, near.push_back({i, j, hulls});
  }
  leastWeight_ = 1;
  double most = 0;
  for (const auto& [i, j, hulls] : near) {
    if (GetNearness(i, j) == Near) leastWeight_ = std::min(leastWeight_, GetLeastWeight(i, j));
    most = std::max(most, MeasureRounding(hulls, GetNearness(i, j)));
  }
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

bool VekHeightPatches::ArePolesFar(const Patch& low, const Patch& high) const {
  const auto [first, last] = GetPoles(pieces_, low, high);
  Hulls hulls;
  for (size_t plane = 0; plane < hulls.size(); ++plane) {
    double least = INFINITY, most = -INFINITY;
    for (int a = first[0]; a <= last[0]; ++a)
      for (int b = first[1]; b <= last[1]; ++b) {
        const size_t pole = static_cast<size_t>(a * rows_ + b);
        const double height = weights_.empty() ? heights_[plane][pole] : heights_[plane][pole] / weights_[pole];
        least = std::min(least, height), most = std::max(most, height);
      }
    hulls[plane] = {least, most};
    if (!cutter_.Reaches(plane, hulls[plane], resolution_)) return true;
  }
  return !cutter_.MayBeNear(hulls.data(), resolution_);
}

// The heights over a patch above each plane of the frame, times the weights, and these behind them.
std::vector<double> VekHeightPatches::GetHeightsInFrame(int i, int j) const {
  const size_t size = static_cast<size_t>((base_[0] + 1) * (base_[1] + 1));
  std::vector<double> b((weights_.empty() ? 3 : 4) * size);
  for (size_t plane = 0; plane < 3; ++plane) Combine(i, j, heights_[plane], &b[plane * size]);
  if (!weights_.empty()) Combine(i, j, weights_, &b[3 * size]);
  return b;
}

// Bounds of such heights.
VekHeightPatches::Hulls VekHeightPatches::GetHulls(const std::vector<double>& b) const {
  const size_t size = static_cast<size_t>((base_[0] + 1) * (base_[1] + 1));
  Hulls hulls;
  for (size_t plane = 0; plane < 3; ++plane) {
    hulls[plane] = {INFINITY, -INFINITY};
    for (size_t k = 0; k < size; ++k) {
      const double at = b[plane * size + k], height = weights_.empty() ? at : at / b[3 * size + k];
      hulls[plane] = {std::min(hulls[plane][0], height), std::max(hulls[plane][1], height)};
    }
  }
  return hulls;
}

// Whether some part of a patch with such heights comes near: the bounds of all of it hold much else.
bool VekHeightPatches::HasNearPart(const std::vector<double>& b, int halvings) const {
  if (!cutter_.MayBeNear(GetHulls(b).data(), resolution_)) return false;
  if (halvings == 0) return true;
  std::vector<double> left(b.size()), right(b.size());
  for (size_t k = 0; k < b.size(); k += static_cast<size_t>((base_[0] + 1) * (base_[1] + 1)))
    VekBernstein::SplitPatch(&b[k], base_, halvings % 2, 0.5, &left[k], &right[k]);
  return HasNearPart(left, halvings - 1) || HasNearPart(right, halvings - 1);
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
  Place tip = FindPlace(params);
  for (const size_t d : {0, 1}) {  // on a crease, what is just beside it may lie on another patch
    Place side = tip;
    side[d] = std::round(tip[d]);
    if (GetLength(tip, side) <= GetTyped()) tip = side;
  }
  return tip;
}

// Finds the bounds of the heights over a patch that does.
bool VekHeightPatches::ComesNear(int i, int j, Hulls& hulls) const {
  constexpr int kHalvings = 4;
  const std::vector<double> heights = GetHeightsInFrame(i, j);
  hulls = GetHulls(heights);
  return HasNearPart(heights, kHalvings) && ReachesPlane(i, j);
}

// Whether a patch leads so far beyond the cutting surface that rounding hides the distance.
bool VekHeightPatches::IsBlurred(const Hulls& hulls) const {
  constexpr double kMost = 1e-3, kLong = 30;  // the former of a hair
  const VekCuttingSurface::Kind kind = cutter_.GetKind();
  const double size = kind == VekCuttingSurface::Cone ? hulls[2][1]  // it is as wide there
                                                      : cutter_.GetRadius() + cutter_.GetMajorRadius();
  const auto isLong = [&](const auto& heights) { return heights[1] - heights[0] > kLong * size; };
  return MeasureRounding(hulls, Near) > kMost * GetHair() &&
         (isLong(hulls[0]) || isLong(hulls[1]) || (kind != VekCuttingSurface::Cylinder && isLong(hulls[2])));
}

// `mayBeTip`: where weights are not positive, that of a cone is near. False where nothing was halved.
bool VekHeightPatches::HalvePieces(const std::vector<NearPatch>& near, bool mayBeTip) {
  constexpr double kLeast = 0.01;  // of the greatest weight of a patch
  std::vector<char> isHalved[2] = {std::vector<char>(pieces_[0].size()), std::vector<char>(pieces_[1].size())};
  bool isAny = false;
  for (const auto& [i, j, hulls] : near) {
    const double* const weights = Get(i, j) + GetSize();
    const bool isPositive = !hasWeights_ || *std::min_element(weights, weights + GetSize()) >
                                                kLeast * std::max(*std::max_element(weights, weights + GetSize()), 0.);
    if (!isPositive && mayBeTip &&  // and rounding doesn't hide the distance just beside it
        MeasureRounding(hulls, AroundTip) * GetWayFromTip(i, j) <= GetHair() * GetNarrow()) {
      isNear_[GetRank(i, j)] = AroundTip, patches_[GetRank(i, j)].reset();
      continue;
    }
    if (isPositive && !IsBlurred(hulls)) continue;
    const double u = i, v = j,
                 lengths[2] = {GetLength({u, v + 0.5}, {u + 0.999, v + 0.5}),
                               GetLength({u + 0.5, v}, {u + 0.5, v + 0.999})};
    isHalved[0][static_cast<size_t>(i)] |= 2 * lengths[0] >= lengths[1];
    isHalved[1][static_cast<size_t>(j)] |= 2 * lengths[1] >= lengths[0];
    isAny = true;
  }
  for (const int d : {0, 1}) {
    std::vector<Piece> pieces;
    for (size_t i = 0; i < pieces_[d].size(); ++i)
      if (isHalved[d][i])
        for (Piece& half : pieces_[d][i].Divide(0.5, base_[d])) pieces.push_back(std::move(half));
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
  const auto makeSquare = [&](const Form& a) { return Form(2 * p, 2 * q).Add(1, a, a); };
  const Form w = make(weights_);
  Form above = makeSquare(make(heights_[0])).Add(1, makeSquare(make(heights_[1]))),
       weight = weights_.empty() ? Form(2 * p, 2 * q, nullptr) : makeSquare(w);
  const double r = cutter_.GetRadius(), R = cutter_.GetMajorRadius(), sine = cutter_.GetSine(),
               cosine = cutter_.GetCosine();
  double unit = 1, level = lift_;  // of the weight; what is left of the distance
  switch (cutter_.GetKind()) {
    case VekCuttingSurface::Flat:
      break;
    case VekCuttingSurface::Ball:
      above.Add(1, makeSquare(make(heights_[2])));
      [[fallthrough]];
    case VekCuttingSurface::Cylinder:
      unit = 2 * r, level += 0.5 * r;
      break;
    case VekCuttingSurface::Cone: {
      const Form z = make(heights_[2]);
      above = Form(2 * p, 2 * q).Add(cosine * cosine, above).Add(-sine * sine, z, z);
      weight = Form(2 * p, 2 * q).Add(2 * sine, z, w);
      break;
    }
    case VekCuttingSurface::Ring: {
      const Form z = make(heights_[2]);
      const Form sum = makeSquare(z).Add(1, above).Add(R * R - r * r, weight);
      const auto weigh = [&, square = weight](const Form& a) {
        Form product(4 * p, 4 * q);
        if (!weights_.empty()) return product.Add(1, a, square);
        // With the weight 1 the degree is raised, along one parameter after the other.
        return product.Add(1, Form(2 * p, 0, nullptr), Form(2 * p, 4 * q).Add(1, a, Form(0, 2 * q, nullptr)));
      };
      above = Form(4 * p, 4 * q).Add(1, sum, sum).Add(-4 * R * R, weigh(above));
      weight = weigh(sum), unit = 4 * r;
    }
  }
  if (!hasWeights_) {
    above.GetCoefficients(1 / unit, b);
    for (size_t k = 0; k < GetSize(); ++k) b[k] -= level;
    return;
  }
  double* const weights = b + GetSize();
  weight.GetCoefficients(unit, weights);
  double most = *std::max_element(weights, weights + GetSize());
  if (GetNearness(i, j) == AroundTip) {  // a hair away from it
    makeSquare(w).GetCoefficients(GetHair(), weights);
    most = GetWayFromTip(i, j);
  }
  const double scale = most > 0 ? 1 / most : 1;
  for (size_t k = 0; k < GetSize(); ++k) weights[k] *= scale;
  above.GetCoefficients(scale, b);
  for (size_t k = 0; k < GetSize(); ++k) b[k] -= level * weights[k];
}
