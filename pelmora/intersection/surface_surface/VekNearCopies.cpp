#include "VekNearCopies.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>

#include "VekBisect.h"
#include "VekCurveNode.h"
#include "VekFlatCell.h"
#include "VekGeoFactory.h"
#include "VekGroups.h"
#include "VekKnotVector.h"
#include "VekMathBernsteinKernel.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekSectionBySigns.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

static constexpr int kDegree = 5;  // of the heights in a cell
// How exactly crossings are followed, in resolutions. Slopes are as small as the heights, so rounding of these moves a
// crossing along the sheets.
static constexpr double kExact = 0.1;
static constexpr double kBeside = 100;  // in resolutions: how far places with equal parameters may be apart

// How high the second sheet lies over the first one at a place, along the normal of that. NaN where equal parameters
// are not nearly one place. `patches`: of both sheets, so that a cell has one formula up to its sides.
static double MeasureHeight(const VekSurSurPair& pair, const int patches[2][2], double u, double v) {
  constexpr int kSteps = 2;  // to the foot: the way there is short
  double own[9], other[9], at[2] = {u, v}, height = NAN;
  pair.surface[0]->EvalJet(patches[0][0], patches[0][1], u, v, 1, own);
  const VekMathPoint place(own);
  VekMathVector normal = VekMathVector(own + 3) ^ VekMathVector(own + 6);
  if (!(normal.Norm() > 0)) return NAN;
  normal.Normalize();
  for (int step = 0; step < kSteps; ++step) {
    pair.surface[1]->EvalJet(patches[1][0], patches[1][1], at[0], at[1], 1, other);
    const VekMathVector away = VekMathPoint(other) - place, du(other + 3), dv(other + 6);
    if (step == 0 && !(away.Norm() <= kBeside * pair.resolution)) return NAN;
    // The tangent plane over the place.
    const double area = (du ^ dv) * normal, s = -((away ^ dv) * normal) / area, t = -((du ^ away) * normal) / area;
    if (!std::isfinite(s + t)) return NAN;
    height = (away + du * s + dv * t) * normal;
    at[0] += s, at[1] += t;
  }
  return height;
}

std::optional<VekNearCopies> VekNearCopies::Find(const std::shared_ptr<VekSurSurPair>& pair) {
  if (pair->surface[0] == pair->surface[1] || !pair->leaps.empty()) return std::nullopt;
  for (const VekSurfaceFeatures& sheet : pair->features)
    for (const int d : {0, 1})
      if (sheet.IsPole(d, false) || sheet.IsPole(d, true)) return std::nullopt;
  VekNearCopies copies(pair);
  if (!copies.MakeCells() || !copies.Measure()) return std::nullopt;
  return copies;
}

// The patches of both sheets in a cell. False where these are no copies in its middle.
bool VekNearCopies::FindPatches(size_t i, size_t j, int patches[2][2]) const {
  const double middle[2] = {0.5 * (breaks_[0][i] + breaks_[0][i + 1]), 0.5 * (breaks_[1][j] + breaks_[1][j + 1])};
  for (const int side : {0, 1}) {
    const VekSurParam at = pair_->surface[side]->CreateParam(middle[0], middle[1]);
    patches[side][0] = at.GetPatchU(), patches[side][1] = at.GetPatchV();
  }
  return std::isfinite(MeasureHeight(*pair_, patches, middle[0], middle[1]));
}

bool VekNearCopies::MakeCells() {
  constexpr double kLeastWidth = 4;  // times as much as they may have moved
  const VekSurSurPair& pair = *pair_;
  for (const int d : {0, 1}) {
    const VekMathInterval own = pair.domain.GetInterval(d), other = pair.domain.GetInterval(d + 2);
    const double near = pair.resolution / std::max(pair.speed[d], pair.speed[d + 2]),
                 beside = kBeside * pair.resolution / std::min(pair.speed[d], pair.speed[d + 2]),
                 low = std::max(own.GetMin(), other.GetMin() - beside),
                 high = std::min(own.GetMax(), other.GetMax() + beside);
    if (high - low < kLeastWidth * beside) return false;
    std::vector<double> inner = pair.FindBreaks(d);
    std::ranges::copy(pair.FindBreaks(d + 2), std::back_inserter(inner));
    std::ranges::sort(inner);
    breaks_[d] = {low};
    for (const double line : inner)
      if (line > breaks_[d].back() + near && line < high - near) breaks_[d].push_back(line);
    breaks_[d].push_back(high);
  }
  const size_t cells[2] = {breaks_[0].size() - 1, breaks_[1].size() - 1};
  constexpr size_t kMostCells = 1000000;
  if (cells[0] * cells[1] > kMostCells) return false;
  int patches[2][2];
  for (const size_t i : {size_t(0), cells[0] / 2, cells[0] - 1})  // excludes nearly all other sheets
    for (const size_t j : {size_t(0), cells[1] / 2, cells[1] - 1})
      if (!FindPatches(i, j, patches)) return false;
  for (const int d : {0, 1}) {
    grid_.at[d].reserve(cells[d] * kDegree + 1);
    for (size_t i = 0; i < cells[d]; ++i)
      for (int k = i == 0 ? 0 : 1; k <= kDegree; ++k)
        grid_.at[d].push_back(std::lerp(breaks_[d][i], breaks_[d][i + 1], VekBernstein::LobattoPoint(kDegree + 1, k)));
  }
  return true;
}

bool VekNearCopies::Measure() {
  const VekSurSurPair& pair = *pair_;
  const size_t cells[2] = {breaks_[0].size() - 1, breaks_[1].size() - 1};
  int patches[2][2];
  grid_.heights.resize(grid_.at[0].size() * grid_.at[1].size());
  // A sheet that was edited is still the same elsewhere. What only crosses in a cell is farther apart there.
  constexpr double kSame = 0.01, kEdited = 0.05;  // in resolutions; of the sheet
  double most = 0, same = 0, within = 0, all = 0;
  for (size_t i = 0; i < cells[0]; ++i) {
    VekMathInterruption::Check();
    for (size_t j = 0; j < cells[1]; ++j) {
      if (!FindPatches(i, j, patches)) return false;
      double mostInCell = 0, nearInCell = 0;
      for (size_t a = i * kDegree; a <= (i + 1) * kDegree; ++a)
        for (size_t b = j * kDegree; b <= (j + 1) * kDegree; ++b) {
          double& height = grid_.heights[grid_.GetRank(a, b)];
          const bool isKnown = (i > 0 && a == i * kDegree) || (j > 0 && b == j * kDegree);
          if (!isKnown) height = MeasureHeight(pair, patches, grid_.at[0][a], grid_.at[1][b]);
          if (!std::isfinite(height)) return false;
          mostInCell = std::max(mostInCell, std::fabs(height));
          nearInCell += std::fabs(height) <= pair.resolution;
        }
      const double size = (breaks_[0][i + 1] - breaks_[0][i]) * (breaks_[1][j + 1] - breaks_[1][j]);
      all += size, within += size * nearInCell / ((kDegree + 1) * (kDegree + 1));
      if (mostInCell <= kSame * pair.resolution) same += size;
      most = std::max(most, mostInCell);
    }
  }
  constexpr double kNearlyAll = 0.9;
  bool meetInCorners = true;  // where edges end
  for (const size_t i : {size_t(0), grid_.at[0].size() - 1})
    for (const size_t j : {size_t(0), grid_.at[1].size() - 1})
      meetInCorners &= std::fabs(grid_.heights[grid_.GetRank(i, j)]) <= pair.resolution;
  partClearly_ = most > kOneCorner * pair.resolution;
  areOne_ = most <= pair.resolution || (!partClearly_ && meetInCorners && within >= kNearlyAll * all);
  return areOne_ || (pair.creases.empty() && same <= kEdited * all);
}

// A place of that border of what both hold along which unknown k is constant. The sheets are moved onto each other and
// cut off in turn, until that changes nothing any more.
VekCurveNode VekNearCopies::FindInnerPlace(size_t k, bool isHigh, double along) const {
  constexpr int kTurns = 3;
  const VekMathIntervalND& domain = pair_->domain;
  const VekMathInterval whole = domain.GetInterval(static_cast<int>(k));
  VekCurveNode node;
  node.param = along;
  for (const size_t side : {0, 2})
    node.x[side + k] = isHigh ? breaks_[k].back() : breaks_[k].front(), node.x[side + 1 - k] = along;
  for (int turn = 0; turn < kTurns; ++turn)
    for (const int side : {0, 1}) {
      pair_->Project(side, node.x);
      for (int d = 2 - 2 * side; d < 4 - 2 * side; ++d)
        node.x[d] = std::clamp(node.x[d], domain.GetMin(d), domain.GetMax(d));
    }
  const int inner = node.x[k] == (isHigh ? whole.GetMax() : whole.GetMin()) ? 0 : 1;
  node.first[2 * static_cast<size_t>(inner) + 1 - k] = 1;
  VekDeriveOnOther(*pair_, inner, node);
  return node;
}

VekNearCopies::Curves VekNearCopies::FollowSides() const {
  constexpr int kMostPlaces = 300;  // on a side: more are needed where a sheet nearly stands still
  Curves sides;
  const struct {
    size_t k;
    bool isHigh;
  } loop[] = {{1, false}, {0, true}, {1, true}, {0, false}};
  for (const auto& [k, isHigh] : loop) {
    const auto find = [&](double along) { return FindInnerPlace(k, isHigh, along); };
    const std::vector<double>& across = breaks_[1 - k];
    int places = 0;
    std::vector<VekCurveNode> nodes = {find(find(across.front()).x[1 - k]), find(find(across.back()).x[1 - k])};
    VekRefine(
        *pair_, pair_->resolution, nodes,
        [&](const VekCurveNode& guess, VekCurveNode& node) {
          node = find(guess.param);
          return ++places < kMostPlaces;
        },
        kExact);
    if (places >= kMostPlaces) return {};
    sides.push_back(VekMakeCurve(pair_, nodes, VekIntersectionSurSurGen::CurveOnBorder));
  }
  return sides;
}

// How deep the part is that each place of the grid lies in, on one side of the other sheet.
std::vector<double> VekNearCopies::FindDepths() const {
  const std::vector<double>& heights = grid_.heights;
  VekGroups parts(heights.size());
  const auto join = [&](size_t i, size_t j) {
    if ((heights[i] >= 0) == (heights[j] >= 0)) parts.Join(i, j);
  };
  for (size_t i = 0; i < grid_.at[0].size(); ++i)
    for (size_t j = 0; j < grid_.at[1].size(); ++j) {
      if (i > 0) join(grid_.GetRank(i, j), grid_.GetRank(i - 1, j));
      if (j > 0) join(grid_.GetRank(i, j), grid_.GetRank(i, j - 1));
    }
  std::vector<double> depths(heights.size());
  for (size_t i = 0; i < heights.size(); ++i) {
    double& depth = depths[parts.Find(i)];
    depth = std::max(depth, std::fabs(heights[i]));
  }
  for (size_t i = 0; i < heights.size(); ++i) depths[i] = depths[parts.Find(i)];
  return depths;
}

// The heights as a surface over the plane z = 0, with the same parameters and nearly the same lengths.
VekTemporary<VekNurbsSurface> VekNearCopies::MakeGraph() const {
  const VekSurSurPair& pair = *pair_;
  constexpr int n = kDegree + 1;
  VekMathGridOfPoints poles(static_cast<int>(grid_.at[0].size()), static_cast<int>(grid_.at[1].size()));
  std::vector<VekKnotVector> knots;
  for (const int d : {0, 1}) {
    std::vector<int> multiplicities(breaks_[d].size(), kDegree);
    multiplicities.front() = multiplicities.back() = n;
    knots.emplace_back(kDegree).SetNonUniformKnotVector(kDegree, static_cast<int>(breaks_[d].size()), breaks_[d].data(),
                                                        multiplicities.data());
  }
  for (size_t i = 0; i + 1 < breaks_[0].size(); ++i)
    for (size_t j = 0; j + 1 < breaks_[1].size(); ++j) {
      constexpr int degree[2] = {kDegree, kDegree};
      double b[n][n];
      for (size_t a = 0; a < n; ++a) std::copy_n(&grid_.heights[grid_.GetRank(i * kDegree + a, j * kDegree)], n, b[a]);
      VekBernstein::InterpolatePatch(b[0], degree, b[0]);
      for (size_t c = 0; c < n; ++c)
        for (size_t a = 0; a < n; ++a)
          poles(static_cast<int>(i * kDegree + a), static_cast<int>(j * kDegree + c)) = VekMathPoint(
              pair.speed[0] * std::lerp(breaks_[0][i], breaks_[0][i + 1], static_cast<double>(a) / kDegree),
              pair.speed[1] * std::lerp(breaks_[1][j], breaks_[1][j + 1], static_cast<double>(c) / kDegree), b[a][c]);
    }
  return VekTemporary<VekNurbsSurface>(
      pair.factory->GetImplicitFactory()->CreateNurbsSurface(knots[0], knots[1], 0, poles, nullptr));
}

namespace {

// A crossing, by the heights alone. Its curve runs over the first sheet, and the place on the other one follows.
class Crossing {
 public:
  Crossing(const VekSurSurPair& pair, const VekNurbsSurface& graph) : pair_(pair), graph_(graph) {
    graph.GetLimits().GetExtremities(low_[0], low_[1], high_[0], high_[1]);
  }

  // Moves a place across the crossing onto it. `way`: from the place before to the next one. Where others cross it, it
  // stays and leads that way. False beside the other sheet.
  bool MakeNode(const double* near, const double* way, VekCurveNode& node) const;

 private:
  const VekSurSurPair& pair_;
  const VekNurbsSurface& graph_;
  double low_[2], high_[2];  // of the heights
};

bool Crossing::MakeNode(const double* near, const double* way, VekCurveNode& node) const {
  constexpr int kSteps = 6;
  constexpr double kAstray = 0.25;  // of the way
  const double* const speed = pair_.speed;
  const auto measure = [&](const double* step) { return std::hypot(step[0] * speed[0], step[1] * speed[1]); };
  const double reach = measure(way);
  double at[2] = {near[0], near[1]}, moved[2] = {}, slope[2], jet[18];
  bool isCrossed = false;
  for (int step = 0; step <= kSteps; ++step) {
    const VekSurParam param = graph_.CreateParam(at[0], at[1]);
    graph_.EvalJet(param.GetPatchU(), param.GetPatchV(), at[0], at[1], 2, jet);
    for (const int d : {0, 1}) slope[d] = jet[5 + 3 * d] / speed[d];
    const double square = slope[0] * slope[0] + slope[1] * slope[1];
    for (const int d : {0, 1}) {
      if (step < kSteps) at[d] = std::clamp(at[d] - jet[2] * slope[d] / square / speed[d], low_[d], high_[d]);
      moved[d] = at[d] - near[d];
    }
    isCrossed = !(measure(moved) <= kAstray * reach);
    if (isCrossed) break;
  }
  const double length = std::hypot(slope[0], slope[1]);
  double along[2] = {-slope[1] / length, slope[0] / length}, bend = 0;
  if (along[0] * way[0] * speed[0] + along[1] * way[1] * speed[1] < 0) along[0] = -along[0], along[1] = -along[1];
  if (isCrossed)
    for (const int d : {0, 1}) at[d] = near[d], along[d] = way[d] * speed[d] / reach;
  else
    bend = (2 * jet[11] / (speed[0] * speed[0]) * along[0] * along[0] +
            2 * jet[14] / (speed[0] * speed[1]) * along[0] * along[1] +
            2 * jet[17] / (speed[1] * speed[1]) * along[1] * along[1]) /
           (length * length);
  for (const int d : {0, 1}) {
    node.x[d] = node.x[d + 2] = at[d];
    node.first[d] = along[d] / speed[d], node.second[d] = -bend * slope[d] / speed[d];
  }
  if (!pair_.Project(0, node.x) || !pair_.IsInside(1, node.x, kExact * pair_.resolution)) return false;
  for (const int d : {2, 3}) node.x[d] = std::clamp(node.x[d], pair_.domain.GetMin(d), pair_.domain.GetMax(d));
  return VekDeriveOnOther(pair_, 0, node);
}

}  // namespace

// Whether the sheets lie clearly on different sides of each other to both hands of a crossing.
bool VekNearCopies::PartClearlyBeside(const std::vector<double>& depths, const Place& place) const {
  size_t corner[2];
  for (const size_t d : {0, 1}) {
    const std::vector<double>& at = grid_.at[d];
    corner[d] = static_cast<size_t>(std::upper_bound(at.begin() + 1, at.end() - 1, place[d]) - at.begin()) - 1;
  }
  double most[2] = {};
  for (const size_t i : {0, 1})
    for (const size_t j : {0, 1}) {
      const size_t rank = grid_.GetRank(corner[0] + i, corner[1] + j);
      double& depth = most[grid_.heights[rank] >= 0];
      depth = std::max(depth, depths[rank]);
    }
  return std::min(most[0], most[1]) > pair_->resolution;
}

// The curve of a crossing, or its parts where it leaves the other sheet.
void VekNearCopies::AddCurves(const VekNurbsSurface& graph, const std::vector<Place>& places, Curves& curves) const {
  const Crossing crossing(*pair_, graph);
  std::vector<VekCurveNode> nodes;
  const auto measure = [&](const VekCurveNode& from, const VekCurveNode& to) {
    return pair_->EvalPoint(0, from.x).DistanceTo(pair_->EvalPoint(0, to.x));
  };
  const auto add = [&](const VekCurveNode& node) {
    const double least = kExact * pair_->resolution;
    if (nodes.size() > 1 && measure(nodes.back(), node) <= least) nodes.pop_back();  // the last one is an end
    if (!nodes.empty() && measure(nodes.back(), node) <= least) return;
    double param = 0;  // by the same lengths as the derivatives of nodes
    if (!nodes.empty()) {
      const VekCurveNode& last = nodes.back();
      param = last.param +
              std::hypot((node.x[0] - last.x[0]) * pair_->speed[0], (node.x[1] - last.x[1]) * pair_->speed[1]);
    }
    nodes.push_back(node);
    nodes.back().param = param;
  };
  const auto finish = [&] {
    if (nodes.size() > 1) {
      VekRefine(
          *pair_, pair_->resolution, nodes,
          [&](const VekCurveNode& guess, VekCurveNode& node) {
            const auto next = std::ranges::upper_bound(nodes, guess.param, {}, &VekCurveNode::param);
            const VekCurveNode& last = *(next - 1);
            const double length = next->param - last.param, way[2] = {last.first[0] * length, last.first[1] * length};
            node.param = guess.param;
            return crossing.MakeNode(guess.x, way, node);
          },
          kExact);
      auto curve = VekMakeCurve(pair_, nodes, VekIntersectionSurSurGen::CurveMarched);
      if (curve->GetSignatureOn(0) == VekIntersectionSignNegative) curve->Reverse();
      curves.push_back(std::move(curve));
    }
    nodes.clear();
  };
  bool wasOn = false;
  for (size_t i = 0; i < places.size(); ++i) {
    const auto &before = places[i > 0 ? i - 1 : 0], &after = places[std::min(i + 1, places.size() - 1)];
    const double way[2] = {after[0] - before[0], after[1] - before[1]};
    VekCurveNode node;
    const bool isOn = crossing.MakeNode(places[i].data(), way, node);
    if (i > 0 && isOn != wasOn) {  // the other sheet ends between both
      VekCurveNode end;
      const auto isThere = [&](double share) {
        const double between[2] = {std::lerp(before[0], places[i][0], share),
                                   std::lerp(before[1], places[i][1], share)};
        VekCurveNode found;
        const bool isFound = crossing.MakeNode(between, way, found);
        if (isFound) end = found;
        return isFound;
      };
      isThere(VekBisect<30>(isOn, !isOn, isThere).inside);
      add(end);
    }
    if (isOn) add(node);
    if (!isOn) finish();
    wasOn = isOn;
  }
  finish();
}

std::optional<VekNearCopies::Curves> VekNearCopies::FindCrossings() const {
  // Contacts and common ground are none of its business: so it looks much closer.
  constexpr double kClose = 1e-3;  // in resolutions
  const VekTemporary<VekNurbsSurface> graph = MakeGraph();
  const VekSectionBySigns section(*graph, graph->GetLimits(),
                                  VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)),
                                  kClose * pair_->resolution);
  std::vector<std::vector<Place>> lines;
  for (const VekSectionBySigns::Line& line : section.GetLines()) {
    if (line.kind == VekSectionBySigns::RegionBorder) return std::nullopt;
    if (line.kind == VekSectionBySigns::Contact || line.kind == VekSectionBySigns::Touch) continue;
    std::vector<Place>& places = lines.emplace_back();
    for (const auto& place : line.places) places.push_back(section.GetHeights().GetParams(place));
  }
  const std::vector<double> depths = FindDepths();
  const auto matters = [&](const std::vector<Place>& places) {
    return std::ranges::any_of(places, [&](const Place& place) { return PartClearlyBeside(depths, place); });
  };
  if (std::ranges::any_of(lines, matters)) std::erase_if(lines, std::not_fn(matters));
  Curves curves;
  for (const std::vector<Place>& places : lines) AddCurves(*graph, places, curves);
  return curves;
}
