#include "VekTurnExactly.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekNurbsNet.h"
#include "VekTakeKinksOut.h"
#include "VekTolerance.h"

namespace {

// Each control point is o + a x + b y + h z, with the axis z. Of a turned surface, (a, b) is the product of a radius,
// which each line of control points around the axis has, and a place that they share. Heights belong to the lines.
class Turner {
 public:
  Turner(const VekNurbsBiparData& data, int around, double resolution)
      : net_(data, around),
        n_(net_.GetLength()),
        m_(net_.GetLines()),
        degree_(static_cast<size_t>(data.GetKnots(2 - around).GetDegree())),
        resolution_(resolution) {}

  bool FindAxis(const VekMathVector& light);
  bool Fit();
  VekMathPoint GetPoint(size_t i, size_t line) const {
    const double radius = radii_[line] / places_[i].weight;
    return origin_ + x_ * (radius * places_[i].a) + y_ * (radius * places_[i].b) + z_ * heights_[line];
  }
  double GetWeight(size_t i, size_t line) const { return weights_[line] * places_[i].weight; }

 private:
  struct Place {
    double a, b, weight;  // the former with the weight
  };

  void FindOrigin();
  void Level(std::vector<double>& values, double most) const;

  const VekNurbsNet net_;
  const size_t n_, m_, degree_;  // the latter of the section
  const double resolution_;
  VekMathPoint origin_;
  VekMathVector x_, y_, z_;
  std::vector<Place> places_;
  std::vector<double> radii_, heights_, weights_;  // of each line
};

// By the areas that the lines enclose. Rounding turns it by a hair: it was meant to lie along the light, or across it.
bool Turner::FindAxis(const VekMathVector& light) {
  VekMathVector area;
  double reach = 0;
  for (size_t j = 0; j < m_; ++j) {
    const VekMathPoint start = net_.GetPoint(0, j);
    for (size_t i = 1; i + 1 < n_; ++i) area += (net_.GetPoint(i, j) - start) ^ (net_.GetPoint(i + 1, j) - start);
    for (size_t i = 0; i < n_; ++i) reach = std::max(reach, net_.GetPoint(i, j).DistanceTo(net_.GetPoint(0, 0)));
  }
  constexpr double kLeastArea = 0.01, kHair = 4;  // of the square of the reach; in resolutions, from end to end
  if (!(area.Norm() > kLeastArea * reach * reach)) return false;
  z_ = area * (1 / area.Norm());
  const VekMathVector along = light * (z_ * light), across = z_ - along;
  const double least = kHair * resolution_ / reach;
  if (along.Norm() > least && across.Norm() > least) return false;
  z_ = along.Norm() <= least ? across : along;
  z_ = z_ * (1 / z_.Norm());
  x_ = z_ ^ (std::abs(z_[0]) < 0.5 ? VekMathVector(1, 0, 0) : VekMathVector(0, 1, 0));
  x_ = x_ * (1 / x_.Norm()), y_ = z_ ^ x_;
  return true;
}

// Where all lines would shrink to. Between lines of one size, as on a pipe, any place will do.
void Turner::FindOrigin() {
  std::vector<VekMathVector> middles(m_);
  std::vector<double> sizes(m_);
  const VekMathPoint corner = net_.GetPoint(0, 0);
  const auto flatten = [&](const VekMathVector& way) { return way - z_ * (way * z_); };
  for (size_t j = 0; j < m_; ++j) {
    for (size_t i = 0; i < n_; ++i)
      middles[j] += flatten(net_.GetPoint(i, j) - corner) * (1. / static_cast<double>(n_));
    for (size_t i = 0; i < n_; ++i) sizes[j] += (flatten(net_.GetPoint(i, j) - corner) - middles[j]).SquareNorm();
  }
  const size_t widest = static_cast<size_t>(std::max_element(sizes.begin(), sizes.end()) - sizes.begin());
  VekMathVector sum;
  double square = 0;
  for (size_t j = 0; j < m_; ++j) {
    double ratio = 0;
    for (size_t i = 0; i < n_; ++i)
      ratio += (flatten(net_.GetPoint(i, j) - corner) - middles[j]) *
               (flatten(net_.GetPoint(i, widest) - corner) - middles[widest]) / sizes[widest];
    sum += (middles[j] - middles[widest] * ratio) * (1 - ratio), square += (1 - ratio) * (1 - ratio);
  }
  constexpr double kSame = 1e-8;
  origin_ = corner + (square > kSame ? sum * (1 / square) : middles[widest]);
}

// Neighbours that differ by rounding alone were meant to be level. Those round the crest of a finely divided bulge
// differ as little: so many that they would flatten it, after which the next ones follow gradually.
void Turner::Level(std::vector<double>& values, double most) const {
  constexpr double kClear = 10;
  const std::vector<double> given = values;
  const auto getStep = [&](size_t j) { return std::abs(given[j] - given[j - 1]); };
  for (size_t first = 0, end; first < m_; first = end) {
    double sum = given[first];
    for (end = first + 1; end < m_ && getStep(end) <= most; ++end) sum += given[end];
    const bool isGradual =
        (first > 0 && getStep(first) <= kClear * most) || (end < m_ && getStep(end) <= kClear * most);
    if (isGradual && end - first > degree_) continue;
    for (size_t j = first; j < end; ++j) values[j] = sum / static_cast<double>(end - first);
  }
}

bool Turner::Fit() {
  FindOrigin();
  struct Pole {
    double a, b, height, weight;  // all with the weight
  };
  std::vector<Pole> poles;
  size_t widest = 0;
  double most = 0;
  for (size_t j = 0; j < m_; ++j) {
    double size = 0;
    for (size_t i = 0; i < n_; ++i) {
      const VekMathVector way = net_.GetPoint(i, j) - origin_;
      const double weight = net_.GetWeight(i, j);
      poles.push_back({way * x_ * weight, way * y_ * weight, way * z_ * weight, weight});
      size += std::hypot(way * x_, way * y_);
    }
    if (size > most) most = size, widest = j;
  }
  for (size_t i = 0; i < n_; ++i) {
    const Pole& pole = poles[widest * n_ + i];
    places_.push_back({pole.a, pole.b, pole.weight});
  }
  radii_.resize(m_), heights_.resize(m_), weights_.resize(m_);
  constexpr int kRounds = 3;  // each leaves the square of what was missing
  for (int round = 0; round < kRounds; ++round) {
    double size = 0, weight = 0;
    for (const Place& place : places_)
      size += place.a * place.a + place.b * place.b, weight += place.weight * place.weight;
    for (size_t j = 0; j < m_; ++j) {
      radii_[j] = heights_[j] = weights_[j] = 0;
      for (size_t i = 0; i < n_; ++i) {
        const Pole& pole = poles[j * n_ + i];
        const Place& place = places_[i];
        radii_[j] += (pole.a * place.a + pole.b * place.b) / size;
        heights_[j] += pole.height * place.weight / weight, weights_[j] += pole.weight * place.weight / weight;
      }
    }
    if (round + 1 == kRounds) break;
    double radius = 0, sum = 0;
    for (size_t j = 0; j < m_; ++j) radius += radii_[j] * radii_[j], sum += weights_[j] * weights_[j];
    for (size_t i = 0; i < n_; ++i) {
      places_[i] = {0, 0, 0};
      for (size_t j = 0; j < m_; ++j) {
        const Pole& pole = poles[j * n_ + i];
        places_[i].a += pole.a * radii_[j] / radius, places_[i].b += pole.b * radii_[j] / radius;
        places_[i].weight += pole.weight * weights_[j] / sum;
      }
    }
  }
  for (size_t j = 0; j < m_; ++j) radii_[j] /= weights_[j], heights_[j] /= weights_[j];
  const auto getMostMoved = [&] {
    double moved = 0;
    for (size_t j = 0; j < m_; ++j)
      for (size_t i = 0; i < n_; ++i) moved = std::max(moved, GetPoint(i, j).DistanceTo(net_.GetPoint(i, j)));
    return moved;
  };
  const double rounding = getMostMoved();
  constexpr double kLeast = 1e-6;  // in resolutions
  if (!(rounding > kLeast * resolution_ && rounding <= resolution_)) return false;
  double size = 0;
  for (const Place& place : places_) size = std::max(size, std::hypot(place.a, place.b) / place.weight);
  Level(heights_, 2 * rounding), Level(radii_, 2 * rounding / size);
  return getMostMoved() <= 2 * resolution_;
}

}  // namespace

VekTemporary<VekNurbsSurface> VekTurnExactly(const VekReflectPlane& plane) {
  const VekReflectLight& light = plane.light;
  if (light.eye || light.turn || plane.surface->GetType() != VekNurbsSurface::kType ||
      std::abs(std::cos(light.angle)) > plane.tolerance.UpperAngle())
    return nullptr;
  VekNurbsBiparData data = static_cast<const VekNurbsSurface*>(plane.surface)->GetDefinition();
  for (const int around : {0, 1}) {
    const VekNurbsBiparData given = data;
    Turner turner(given, around, plane.resolution);
    if (!turner.FindAxis(light.direction) || !turner.Fit()) continue;
    for (int i = 0; i < data.GetCountU(); ++i)
      for (int j = 0; j < data.GetCountV(); ++j) {
        const size_t rank = data.GetRank(i + 1, j + 1), at = static_cast<size_t>(around == 0 ? i : j),
                     line = static_cast<size_t>(around == 0 ? j : i);
        turner.GetPoint(at, line).GetCoord(&data.points[3 * rank]);
        if (data.IsRational()) data.weights[rank] = turner.GetWeight(at, line);
      }
    return VekMakeTemporary(plane.factory, data);
  }
  return nullptr;
}
