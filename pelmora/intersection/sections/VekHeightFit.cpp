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

int GetNextDegree(int degree) { return degree < 4 ? 2 * degree : degree + 2; }

// The surface may be torn behind the end.
double GetParam(const Piece& piece, double share) {
  return share < 1 ? std::lerp(piece.low, piece.high, share) : std::nextafter(piece.high, piece.low);
}

// The distance, and what is nearly the same beside a round surface, but as smooth as the surfaces are: that of a ball
// is (x² + y² + z² - r²) / 2r.
double Measure(const VekSurface& surface, const VekCuttingSurface& cutter, double unit, double u, double v) {
  const VekMathPoint at = surface.EvalPoint(surface.CreateParam(u, v));
  if (unit > 0) return cutter.GetProduct(at) / unit;
  const double distance = cutter.GetDistance(at), radius = cutter.GetRadius();
  return radius > 0 ? distance + distance * distance / (2 * radius) : distance;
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
    size_t at[2];  // pieces
    std::unique_ptr<double[]> b = nullptr;
    double errors[2] = {};  // along u, along v
    double unit = 0;        // of the equation of a cone
  };

  double GetDistance(const Patch& patch, double s, double t) const {
    return Measure(surface_, cutter_, patch.unit, GetParam(pieces_[0][patch.at[0]], s),
                   GetParam(pieces_[1][patch.at[1]], t));
  }
  double FindUnit(const Patch& patch) const;
  bool HasTip() const {  // near a patch
    return std::ranges::any_of(patches_, [](const Patch& patch) { return patch.unit > 0; });
  }
  bool IsFar(const VekPatchBlock& block) const;
  void AddNearPatches(const VekPatchBlock& block);
  bool IsFar(const Patch& patch) const;
  double Eval(const Patch& patch, double s, double t) const;
  void Fit(Patch& patch) const;
  void ChooseDegrees(Patch& patch);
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
bool Fitter::IsFar(const VekPatchBlock& block) const {
  const VekMathBox& hull = block.GetHull();
  if (hull.IsEmpty()) return true;
  VekMathPoint low, high;
  hull.GetLow(low), hull.GetHigh(high);
  VekMathVector out;  // to the offset
  const double spread = offset_ == 0 ? 0 : std::abs(offset_) * block.GetNormals(out);
  const auto isOut = [&](const auto& getExtent) {
    std::array<VekCuttingSurface::Range, 3> heights{};
    size_t k = 0;
    for (const VekMathPlane& plane : cutter_.GetFrame()) {
      const VekMathVector normal = plane.GetNormal();
      const double shift = offset_ * (out * normal) - (plane.GetOrigin() - VekMathPoint()) * normal;
      const VekMathInterval extent = getExtent(normal);
      heights[k++] = {extent.GetMin() + shift - spread, extent.GetMax() + shift + spread};
    }
    const auto [least, most] = cutter_.GetBounds(heights.data());
    return least > resolution_ || most < -resolution_;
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

// How far a patch leads from the tip of a cone, if that is so near that no polynomial follows the distance; else 0.
// Larger patches are halved first.
double Fitter::FindUnit(const Patch& patch) const {
  constexpr double kLargest = 1000, kBeside = 3;  // in resolutions; of the size of the patch
  if (cutter_.GetKind() != VekCuttingSurface::Cone) return 0;
  const VekMathPoint tip = cutter_.GetFrame()[0].GetOrigin();
  const auto eval = [&](double s, double t) {
    return surface_.EvalPoint(
        surface_.CreateParam(GetParam(pieces_[0][patch.at[0]], s), GetParam(pieces_[1][patch.at[1]], t)));
  };
  const VekMathPoint corners[] = {eval(0, 0), eval(1, 1), eval(0, 1), eval(1, 0)};
  const double size = std::max(corners[0].DistanceTo(corners[1]), corners[2].DistanceTo(corners[3]));
  double away = 0;
  for (const VekMathPoint& corner : corners) away = std::max(away, corner.DistanceTo(tip));
  return away <= std::min(kLargest * resolution_, kBeside * size) ? away : 0;
}

bool Fitter::IsFar(const Patch& patch) const {
  if (patch.unit > 0) return false;
  constexpr double kSurely = 10;
  const auto [low, high] = std::minmax_element(patch.b.get(), patch.b.get() + (degree_[0] + 1) * (degree_[1] + 1));
  return std::max(*low, -*high) > resolution_ + kSurely * (patch.errors[0] + patch.errors[1]);
}

double Fitter::Eval(const Patch& patch, double s, double t) const {
  double line[kMostNodes];
  for (int a = 0; a <= degree_[0]; ++a)
    line[a] = VekBernstein::Eval(patch.b.get() + a * (degree_[1] + 1), degree_[1], t);
  return VekBernstein::Eval(line, degree_[0], s);
}

void Fitter::Fit(Patch& patch) const {
  patch.b = std::make_unique_for_overwrite<double[]>(static_cast<size_t>((degree_[0] + 1) * (degree_[1] + 1)));
  patch.unit = FindUnit(patch);
  VekHeightFit::Interpolate(surface_, cutter_, pieces_[0][patch.at[0]], pieces_[1][patch.at[1]], degree_, patch.unit,
                            patch.b.get());
  const auto getError = [&](double s, double t) { return std::abs(GetDistance(patch, s, t) - Eval(patch, s, t)); };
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
  if (inside > allowed_ && std::max(patch.errors[0], patch.errors[1]) <= allowed_)
    patch.errors[0] = patch.errors[1] = inside;
}

bool Fitter::Run() {
  constexpr size_t kMostPatches = 1 << 14;
  constexpr int kMostRounds = 24;
  if (!patches_.empty()) ChooseDegrees(patches_[patches_.size() / 2]);
  for (int round = 0; round < kMostRounds && patches_.size() < kMostPatches; ++round) {
    for (Patch& patch : patches_)
      if (!patch.b) VekMathInterruption::Check(), Fit(patch);
    if (HasTip()) allowed_ = kBesideTip * kAllowed * resolution_;
    std::erase_if(patches_, [&](const Patch& patch) { return IsFar(patch); });
    if (std::ranges::all_of(patches_,
                            [&](const Patch& patch) { return std::max(patch.errors[0], patch.errors[1]) <= allowed_; }))
      return true;
    Refine();
  }
  return false;
}

// Raises the degrees until they do for one patch.
void Fitter::ChooseDegrees(Patch& patch) {
  for (bool isDone = false; !isDone;) {
    Fit(patch), isDone = true;
    for (const int d : {0, 1})
      if (patch.errors[d] > allowed_ && degree_[d] < kMostDegree)
        degree_[d] = GetNextDegree(degree_[d]), isDone = false;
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
      for (Patch& patch : patches_) patch.b.reset();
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
    size_t& at = patches_[k].at[d];
    const bool isHalved = isCoarse[at];
    at = first[at];
    if (!isHalved) continue;
    patches_[k].b.reset();
    Patch other{{patches_[k].at[0], patches_[k].at[1]}};
    ++other.at[d], other.errors[1 - d] = patches_[k].errors[1 - d];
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
  const int n = degree[0] + 1, m = degree[1] + 1;
  double line[kMostNodes], out[kMostNodes];
  for (int i = 0; i < n; ++i) {
    const double at = GetParam(u, VekBernstein::LobattoPoint(n, i));
    for (int j = 0; j < m; ++j)
      line[j] = Measure(surface, cutter, unit, at, GetParam(v, VekBernstein::LobattoPoint(m, j)));
    VekBernstein::Interpolate(line, nullptr, m, b + i * m);
  }
  for (int j = 0; j < m; ++j) {
    for (int i = 0; i < n; ++i) line[i] = b[i * m + j];
    VekBernstein::Interpolate(line, nullptr, n, out);
    for (int i = 0; i < n; ++i) b[i * m + j] = out[i];
  }
}
