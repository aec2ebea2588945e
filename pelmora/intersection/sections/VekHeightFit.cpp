#include "VekHeightFit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "VekFormulaBreaks.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekPatchBlock.h"
#include "VekProcOffsetSurface.h"
#include "VekSurLimits.h"

namespace {

using Piece = VekHeightFit::Piece;

constexpr int kMostDegree = 8, kMostNodes = kMostDegree + 1;
constexpr double kAllowed = 1e-4;    // in resolutions: far less than anything that is compared
constexpr double kBesideTip = 1e-2;  // of that: lines are told up to there
constexpr double kSurely = 10;       // times the errors seen
constexpr int kMostRounds = 24;      // of halvings

int GetNextDegree(int degree) { return degree < 4 ? 2 * degree : degree + 2; }

// The surface may be torn behind the end.
double GetParam(const Piece& piece, double share) {
  return share < 1 ? std::lerp(piece.low, piece.high, share) : std::nextafter(piece.high, piece.low);
}

VekMathPoint EvalPoint(const VekSurface& surface, const Piece& u, const Piece& v, double s, double t) {
  return surface.EvalPoint(surface.CreateParam(GetParam(u, s), GetParam(v, t)));
}

// The equation of a cone around its tip, else the distance.
double Measure(const VekCuttingSurface& cutter, double unit, const VekMathPoint& at) {
  return unit > 0 ? cutter.GetProduct(at) / unit : cutter.GetSmoothDistance(at);
}

double Eval(const double* b, const int degree[2], double s, double t) {
  double u[kMostNodes], v[kMostNodes];
  VekBernstein::GetShares(degree[0], s, u), VekBernstein::GetShares(degree[1], t, v);
  return VekBernstein::SumPatch(b, degree, u, v);
}

// The Bernstein coefficients of the polynomial with these values at the nodes (i, j).
template <class GetValue>
void InterpolateGrid(const int degree[2], const GetValue& getValue, double* b) {
  for (int i = 0, k = 0; i <= degree[0]; ++i)
    for (int j = 0; j <= degree[1]; ++j) b[k++] = getValue(i, j);
  VekBernstein::InterpolatePatch(b, degree, b);
}

class Fitter {
 public:
  // `offset`: the surface, if it is one.
  Fitter(const VekSurface& surface, const VekProcOffsetSurface* offset, const VekSurLimits& limits,
         const VekCuttingSurface& cutter, double resolution);
  bool Run();
  void Store(VekHeightFit& fit);

 private:
  struct Patch {
    size_t at[2];                           // pieces
    std::unique_ptr<double[]> b = nullptr;  // of a larger one, until it is fitted
    double errors[2] = {};                  // along u, along v
    double unit = 0;                        // of the equation of a cone
    bool isFitted = false;
  };

  VekMathPoint EvalPoint(const Patch& patch, double s, double t) const {
    return ::EvalPoint(surface_, pieces_[0][patch.at[0]], pieces_[1][patch.at[1]], s, t);
  }
  std::unique_ptr<double[]> MakeCoefficients() const {
    return std::make_unique_for_overwrite<double[]>(static_cast<size_t>((degree_[0] + 1) * (degree_[1] + 1)));
  }
  double FindUnit(const Patch& patch) const;
  bool HasTip() const {  // near a patch
    return std::ranges::any_of(patches_, [](const Patch& patch) { return patch.unit > 0; });
  }
  bool IsFar(const VekPatchBlock& block);
  void AddNearPatches(const VekPatchBlock& block);
  bool FacesCutter(const Patch& patch, double lengths[2]) const;
  void ZoomIn();
  bool IsFar(const Patch& patch) const;
  void Fit(Patch& patch) const;
  void ChooseDegrees();
  void Refine();
  void Halve(size_t d, const std::vector<char>& isCoarse);

  const VekSurface& surface_;
  const VekCuttingSurface& cutter_;
  const double resolution_;
  double allowed_;
  const VekSurface& base_;  // whose boxes are used
  const double offset_;     // from there
  int degree_[2] = {1, 1};
  std::vector<Piece> pieces_[2];
  std::vector<int> owners_[2];  // patches of the surface, to which they belong
  std::vector<Patch> patches_;  // that may come near
  bool zoomsIn_ = false;        // as some are much larger than the part that cuts
};

Fitter::Fitter(const VekSurface& surface, const VekProcOffsetSurface* offset, const VekSurLimits& limits,
               const VekCuttingSurface& cutter, double resolution)
    : surface_(surface),
      cutter_(cutter),
      resolution_(resolution),
      allowed_(kAllowed * resolution),
      base_(offset ? *offset->GetReferenceSurface() : *surface.GetBasicSurface()),
      offset_(offset ? offset->GetOffset() : 0) {
  double ends[4];
  limits.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  for (const int d : {0, 1}) {
    std::vector<double> breaks = VekFindFormulaBreaks(surface, d, ends[d], ends[d + 2]);
    breaks.push_back(ends[d + 2]);
    for (double low = ends[d]; const double high : breaks) {
      const double middle = std::midpoint(low, high), other = std::midpoint(ends[1 - d], ends[3 - d]);
      const VekSurParam at = d == 0 ? surface.CreateParam(middle, other) : surface.CreateParam(other, middle);
      pieces_[d].push_back({low, high}), owners_[d].push_back(d == 0 ? at.GetPatchU() : at.GetPatchV());
      low = high;
    }
  }
  AddNearPatches(base_.GetPatchBlock());
}

// Whether a block of patches keeps off the cutting surface, by the box around it.
bool Fitter::IsFar(const VekPatchBlock& block) {
  const VekMathBox& hull = block.GetHull();
  if (hull.IsEmpty()) return true;
  VekMathPoint low, high;
  hull.GetLow(low), hull.GetHigh(high);
  const auto isOut = [&](const auto& getExtent) {
    std::array<VekCuttingSurface::Range, 3> heights{};
    size_t k = 0;
    for (const VekMathPlane& plane : cutter_.GetFrame()) {
      const VekMathVector normal = plane.GetNormal();
      const double origin = (plane.GetOrigin() - VekMathPoint()) * normal;
      const VekMathInterval out = offset_ == 0 ? VekMathInterval(0, 0) : block.GetNormalExtent(normal);
      const auto [least, most] = std::minmax({offset_ * out.GetMin(), offset_ * out.GetMax()});
      const VekMathInterval extent = getExtent(normal);
      heights[k++] = {extent.GetMin() + least - origin, extent.GetMax() + most - origin};
    }
    if (!cutter_.MayBeNear(heights.data(), resolution_)) return true;
    zoomsIn_ |= block.IsSinglePatch() && cutter_.IsSmallBeside(heights.data(), resolution_);
    return false;
  };
  if (isOut([&](const VekMathVector& normal) {
        double middle = 0, reach = 0;
        for (int c = 0; c < 3; ++c)
          middle += std::midpoint(low[c], high[c]) * normal[c], reach += 0.5 * (high[c] - low[c]) * std::abs(normal[c]);
        return VekMathInterval(middle - reach, middle + reach);
      }))
    return true;
  // The control points of one patch reach far beyond it.
  if (!block.IsSinglePatch() || !base_.IsATypeOf(VekNurbsSurfaceType)) return false;
  VekSurPatchArea area{block.GetFirst(0), block.GetFirst(1), 0, 0, 0, 0};
  base_.GetPatchLimits(area.i, area.j).GetExtremities(area.u0, area.v0, area.u1, area.v1);
  return isOut([&](const VekMathVector& normal) {
    VekMathInterval extent;
    base_.ComputeExtents(area, 1, &normal, &extent);
    return extent;
  });
}

void Fitter::AddNearPatches(const VekPatchBlock& block) {
  if (IsFar(block)) return;
  if (!block.IsSinglePatch()) {
    AddNearPatches(block.GetHalf(0)), AddNearPatches(block.GetHalf(1));
    return;
  }
  const auto getPieces = [&](int d) {
    const auto [first, last] = std::ranges::equal_range(owners_[d], block.GetFirst(d));
    return std::array{static_cast<size_t>(first - owners_[d].begin()), static_cast<size_t>(last - owners_[d].begin())};
  };
  const auto us = getPieces(0), vs = getPieces(1);
  for (size_t i = us[0]; i < us[1]; ++i)
    for (size_t j = vs[0]; j < vs[1]; ++j) patches_.push_back({{i, j}});
}

// Whether a patch comes near the part that cuts: places in its corners, in the middle and between them tell enough.
// `lengths`: its own along both parameters if it is much larger, else 0.
bool Fitter::FacesCutter(const Patch& patch, double lengths[2]) const {
  constexpr int kPlaces = 3, kParabola[2] = {kPlaces - 1, kPlaces - 1};
  constexpr double kChecks[2][2] = {{0.23, 0.29}, {0.77, 0.71}};
  VekMathPoint places[kPlaces][kPlaces], checks[2];
  for (int i = 0; i < kPlaces; ++i)
    for (int j = 0; j < kPlaces; ++j) places[i][j] = EvalPoint(patch, 0.5 * i, 0.5 * j);
  for (const int c : {0, 1}) checks[c] = EvalPoint(patch, kChecks[c][0], kChecks[c][1]);
  std::vector<VekCuttingSurface::Range> heights;
  for (const VekMathPlane& plane : cutter_.GetFrame()) {
    const auto getHeight = [&](const VekMathPoint& place) { return (place - plane.GetOrigin()) * plane.GetNormal(); };
    double b[kPlaces * kPlaces], error = 0;
    InterpolateGrid(
        kParabola, [&](int i, int j) { return getHeight(places[i][j]); }, b);
    for (const int c : {0, 1})
      error = std::max(error, std::abs(getHeight(checks[c]) - Eval(b, kParabola, kChecks[c][0], kChecks[c][1])));
    const auto [low, high] = std::ranges::minmax(b);
    heights.push_back({low - kSurely * error, high + kSurely * error});
  }
  const bool isLarge = cutter_.IsSmallBeside(heights.data(), resolution_);
  for (const int i : {0, 1}) {
    lengths[0] += isLarge ? places[i][1].DistanceTo(places[i + 1][1]) : 0;
    lengths[1] += isLarge ? places[1][i].DistanceTo(places[1][i + 1]) : 0;
  }
  return cutter_.MayBeNear(heights.data(), resolution_);
}

// Halves patches that are much larger than the part that cuts, as most of them is far from it.
void Fitter::ZoomIn() {
  bool isAny = true;
  for (int round = 0; round < kMostRounds && isAny; ++round) {
    std::vector<char> isLarge[2] = {std::vector<char>(pieces_[0].size()), std::vector<char>(pieces_[1].size())};
    isAny = false;
    std::erase_if(patches_, [&](const Patch& patch) {
      double lengths[2] = {};
      if (!FacesCutter(patch, lengths)) return true;
      for (const size_t d : {0, 1})
        if (lengths[d] > 0 && 2 * lengths[d] >= lengths[1 - d]) isLarge[d][patch.at[d]] = isAny = true;
      return false;
    });
    for (const size_t d : {0, 1}) Halve(d, isLarge[d]);
  }
}

// How far a patch leads from the tip of a cone, if that is so near that no polynomial follows the distance; else 0.
// Larger patches are halved first.
double Fitter::FindUnit(const Patch& patch) const {
  constexpr double kLargest = 1000, kBeside = 3;  // in resolutions; of the size of the patch
  if (cutter_.GetKind() != VekCuttingSurface::Cone) return 0;
  const VekMathPoint tip = cutter_.GetFrame()[0].GetOrigin();
  const VekMathPoint corners[] = {EvalPoint(patch, 0, 0), EvalPoint(patch, 1, 1), EvalPoint(patch, 0, 1),
                                  EvalPoint(patch, 1, 0)};
  const double size = std::max(corners[0].DistanceTo(corners[1]), corners[2].DistanceTo(corners[3]));
  double away = 0;
  for (const VekMathPoint& corner : corners) away = std::max(away, corner.DistanceTo(tip));
  return away <= std::min(kLargest * resolution_, kBeside * size) ? away : 0;
}

bool Fitter::IsFar(const Patch& patch) const {
  if (patch.unit > 0) return false;
  const auto [low, high] = std::minmax_element(patch.b.get(), patch.b.get() + (degree_[0] + 1) * (degree_[1] + 1));
  return std::max(*low, -*high) > resolution_ + kSurely * (patch.errors[0] + patch.errors[1]);
}

void Fitter::Fit(Patch& patch) const {
  patch.isFitted = true;
  patch.b = MakeCoefficients(), patch.unit = FindUnit(patch);
  VekHeightFit::Interpolate(surface_, cutter_, pieces_[0][patch.at[0]], pieces_[1][patch.at[1]], degree_, patch.unit,
                            patch.b.get());
  const auto getError = [&](double s, double t) {
    return std::abs(Measure(cutter_, patch.unit, EvalPoint(patch, s, t)) - Eval(patch.b.get(), degree_, s, t));
  };
  // Polynomials err most between the nodes; on lines through these, they err along one parameter only. Even places
  // might lie on the nodes of a wave.
  for (const int d : {0, 1}) {
    const int own = degree_[d] + 1, other = degree_[1 - d] + 1;
    const double across = VekBernstein::LobattoPoint(other, other / 2);
    patch.errors[d] = 0;
    for (const int k : {0, (own - 1) / 2}) {
      const double along =
          std::lerp(VekBernstein::LobattoPoint(own, k), VekBernstein::LobattoPoint(own, k + 1), k == 0 ? 0.59 : 0.43);
      patch.errors[d] = std::max(patch.errors[d], d == 0 ? getError(along, across) : getError(across, along));
    }
  }
  const double inside = std::max({getError(0.23, 0.61), getError(0.71, 0.37), getError(0.44, 0.88)});
  double& most = patch.errors[patch.errors[0] > patch.errors[1] ? 0 : 1];
  if (inside > std::max(allowed_, kSurely * (patch.errors[0] + patch.errors[1])))
    patch.errors[0] = patch.errors[1] = inside;  // a line through the nodes may lie in a pole
  else if (inside > allowed_)
    most = std::max(most, inside);
}

bool Fitter::Run() {
  constexpr size_t kMostPatches = 1 << 14, kMostHalvings = 4;
  if (zoomsIn_) ZoomIn();
  const size_t most = std::max(kMostPatches, kMostHalvings * patches_.size());
  ChooseDegrees();
  for (int round = 0; patches_.size() < most; ++round) {
    std::erase_if(patches_, [&](const Patch& patch) {  // halves
      double lengths[2] = {};
      if (!patch.b || patch.isFitted) return false;
      const bool isFar = cutter_.GetKind() != VekCuttingSurface::Cone && IsFar(patch);  // a tip is seen from near by
      return isFar || (cutter_.IsPart() && !FacesCutter(patch, lengths));
    });
    for (Patch& patch : patches_)
      if (!patch.isFitted) VekMathInterruption::Check(), Fit(patch);
    if (HasTip()) allowed_ = kBesideTip * kAllowed * resolution_;
    std::erase_if(patches_, [&](const Patch& patch) { return IsFar(patch); });
    const auto isCoarse = [&](const Patch& patch) { return std::max(patch.errors[0], patch.errors[1]) > allowed_; };
    // An offset of a surface that folds turns round within next to nothing: there are no lines in that.
    if (round == kMostRounds) std::erase_if(patches_, isCoarse);
    if (std::ranges::none_of(patches_, isCoarse)) return true;
    Refine();
  }
  return false;
}

// Raises the degrees until they surely do for one patch that isn't far, or for a half of it.
void Fitter::ChooseDegrees() {
  for (bool isDone = false; !isDone && !patches_.empty();) {
    const auto patch = patches_.begin() + static_cast<long>(patches_.size() / 2);
    Fit(*patch);
    if (IsFar(*patch)) {
      patches_.erase(patch);
      for (int& degree : degree_) degree = std::min(degree, 2);  // mostly the next one is seen to be far, too
      continue;
    }
    isDone = true;
    std::vector<char> isCoarse[2] = {std::vector<char>(pieces_[0].size()), std::vector<char>(pieces_[1].size())};
    for (const size_t d : {0, 1})
      if (kSurely * patch->errors[d] > allowed_ && degree_[d] < kMostDegree)
        degree_[d] = GetNextDegree(degree_[d]), isDone = false;
      else
        isCoarse[d][patch->at[d]] = patch->errors[d] > allowed_;
    for (const size_t d : {0, 1})
      if (isDone) Halve(d, isCoarse[d]);
  }
}

// Halves the pieces over which polynomials are not close, or raises the degree where most of them are not.
void Fitter::Refine() {
  for (const size_t d : {0, 1}) {
    std::vector<char> isCoarse(pieces_[d].size());
    size_t count = 0;
    for (const Patch& patch : patches_)
      if (patch.errors[d] > allowed_) ++count, isCoarse[patch.at[d]] = 1;
    constexpr int kEnough = 4;
    if (count > 0 && (degree_[d] < kEnough || (3 * count > patches_.size() && degree_[d] < kMostDegree))) {
      degree_[d] = GetNextDegree(degree_[d]);
      for (Patch& patch : patches_) patch.b.reset(), patch.isFitted = false;
    } else if (count > 0) {
      Halve(d, isCoarse);
    }
  }
}

void Fitter::Halve(size_t d, const std::vector<char>& isCoarse) {
  std::vector<Piece> finer;
  std::vector<size_t> first;
  for (size_t i = 0; i < pieces_[d].size(); ++i) {
    first.push_back(finer.size()), finer.push_back(pieces_[d][i]);
    if (!isCoarse[i]) continue;
    finer.push_back(finer.back());
    finer[finer.size() - 2].high = finer.back().low = std::midpoint(finer.back().low, finer.back().high);
  }
  pieces_[d] = std::move(finer);
  for (size_t k = 0, count = patches_.size(); k < count; ++k) {
    Patch& patch = patches_[k];
    const bool isHalved = isCoarse[patch.at[d]];
    patch.at[d] = first[patch.at[d]];
    if (!isHalved) continue;
    patch.isFitted &= patch.errors[d] <= allowed_ && patch.unit == 0;
    Patch other{{patch.at[0], patch.at[1]}, nullptr, {patch.errors[0], patch.errors[1]}, patch.unit, patch.isFitted};
    ++other.at[d];
    if (patch.b) {
      other.b = MakeCoefficients();
      VekBernstein::SplitPatch(patch.b.get(), degree_, static_cast<int>(d), 0.5, patch.b.get(), other.b.get());
    }
    patches_.push_back(std::move(other));
  }
}

void Fitter::Store(VekHeightFit& fit) {
  fit.error = allowed_;
  for (const int d : {0, 1}) fit.degree[d] = degree_[d], fit.pieces[d] = std::move(pieces_[d]);
  fit.isNear.resize(fit.pieces[0].size() * fit.pieces[1].size()), fit.patches.resize(fit.isNear.size());
  const bool hasTip = HasTip();
  for (Patch& patch : patches_) {
    const size_t rank = patch.at[0] * fit.pieces[1].size() + patch.at[1];
    fit.isNear[rank] = patch.unit > 0 ? VekHeightPatches::AroundTip : VekHeightPatches::Near;
    if (!hasTip) fit.patches[rank] = std::move(patch.b);
  }
}

}  // namespace

VekHeightFit::VekHeightFit(const VekSurface& surface, const VekSurLimits& limits, const VekCuttingSurface& cutter,
                           double resolution) {
  Fitter fitter(surface, dynamic_cast<const VekProcOffsetSurface*>(surface.GetBasicSurface()), limits, cutter,
                resolution);
  if (fitter.Run()) fitter.Store(*this);
}

void VekHeightFit::Interpolate(const VekSurface& surface, const VekCuttingSurface& cutter, const Piece& u,
                               const Piece& v, const int degree[2], double unit, double* b) {
  double at[2][kMostNodes];
  for (const int d : {0, 1})
    for (int k = 0; k <= degree[d]; ++k)
      at[d][k] = GetParam(d == 0 ? u : v, VekBernstein::LobattoPoint(degree[d] + 1, k));
  const VekSurParam low = surface.CreateParam(at[0][0], at[1][0]);  // the others lie in the same patch
  InterpolateGrid(
      degree,
      [&](int i, int j) {
        double place[3];
        surface.EvalJet(low.GetPatchU(), low.GetPatchV(), at[0][i], at[1][j], 0, place);
        return Measure(cutter, unit, {place[0], place[1], place[2]});
      },
      b);
}
