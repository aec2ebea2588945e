#include "VekTriTangentCell.h"

#include <algorithm>
#include <cmath>

#include "VekBlendSide.h"
#include "VekCone.h"
#include "VekMathBox.h"
#include "VekTorus.h"

namespace {

constexpr int kMostPatches = 32;  // along one parameter, of a cell that is sampled as it should be
// What samples may miss of a remainder. They see nearly all of what a flat cell rises above its tangent plane.
constexpr double kUnseen = 1.2, kUnseenAbove = 1.05;
// Beyond this turn of the normals remainders have no direction that samples know.
constexpr double kFlat = 0.8;
// Across the normal, the remainder is by this times the turn smaller than along it; samples at the ends miss it.
constexpr double kAcross = 0.25;

// A cone and a torus may run on behind an apex, where their normal turns over. This changes its sign there.
double MeasureToApex(const VekSurface& surface, double v) {
  if (surface.GetType() == VekCone::kType) return v - static_cast<const VekCone&>(surface).GetApexParam();
  const auto& torus = static_cast<const VekTorus&>(surface);
  return torus.GetMajorRadius() + torus.GetMinorRadius() * std::cos(torus.GetMap(2).ToNatural(v));
}

}  // namespace

// Places and normals on a grid, from -1 to 1 along u and v.
struct VekTriTangentCell::Samples {
  double from[2], to[2];
  int steps[2];
  std::vector<VekMathVector> values[2], rests[2];  // of places, and of normals
  VekMathVector means[2], slopes[2][2];
  double leastArea = 1, mostArea = 1;  // over that of what the surface is the offset of
  bool mayHaveApex = false;            // a cone or a torus, and in place of areas stand measures from the apex

  size_t GetIndex(int i, int j) const { return size_t(i * (steps[1] + 1) + j); }
  template <class Use>
  void ForEach(const Use& use) const {
    for (int i = 0; i <= steps[0]; ++i)
      for (int j = 0; j <= steps[1]; ++j) use(i, j, 2. * i / steps[0] - 1, 2. * j / steps[1] - 1);
  }
  // The nearest linear function, and what it leaves.
  void Fit(const VekBlendSide& side, int sheet) {
    const size_t count = size_t((steps[0] + 1) * (steps[1] + 1));
    for (int m = 0; m < 2; ++m) values[m].resize(count), rests[m].resize(count);
    double squares[2] = {0, 0};
    const VekSurface& basic = *side.GetSurface()->GetBasicSurface();
    mayHaveApex = basic.GetType() == VekCone::kType || basic.GetType() == VekTorus::kType;
    ForEach([&](int i, int j, double s, double t) {
      const double uv[2] = {std::lerp(from[0], to[0], (s + 1) / 2), std::lerp(from[1], to[1], (t + 1) / 2)};
      const VekBlendContact contact = side.Eval(uv, false);
      VekMathVector both[2] = {contact.P, contact.N * side.GetSide()};
      if (mayHaveApex || side.MayFold()) {
        const double area = mayHaveApex ? MeasureToApex(basic, uv[1]) : side.EvalFold(uv);
        leastArea = i + j == 0 ? area : std::min(leastArea, area);
        mostArea = i + j == 0 ? area : std::max(mostArea, area);
        if (area * sheet < 0) both[1] = -both[1];
      }
      squares[0] += s * s, squares[1] += t * t;
      for (int m = 0; m < 2; ++m) {
        values[m][GetIndex(i, j)] = both[m], means[m] += both[m];
        slopes[m][0] += both[m] * s, slopes[m][1] += both[m] * t;
      }
    });
    for (int m = 0; m < 2; ++m) {
      means[m] /= double(count);
      for (int k = 0; k < 2; ++k) slopes[m][k] /= squares[k];
      ForEach([&](int i, int j, double s, double t) {
        rests[m][GetIndex(i, j)] = values[m][GetIndex(i, j)] - means[m] - slopes[m][0] * s - slopes[m][1] * t;
      });
    }
  }
  // How far the slope along u (0) or v (1) strays from the mean one.
  double MeasureBend(int m, int k) const {
    double most = 0;
    ForEach([&](int i, int j, double, double) {
      if ((k == 0 ? i : j) == 0) return;
      const VekMathVector step = values[m][GetIndex(i, j)] - values[m][GetIndex(i - (k == 0), j - (k == 1))];
      most = std::max(most, (step * (0.5 * steps[k]) - slopes[m][k]).Norm());
    });
    return most;
  }
};

VekTriTangentCell::VekTriTangentCell(const VekBlendSide& side, const double* lowEnds, const double* highEnds,
                                     int ofSheet, const std::vector<VekMathVector>& obstacles)
    : sheet(ofSheet) {
  std::copy_n(lowEnds, 2, low), std::copy_n(highEnds, 2, high);
  Samples samples;
  FindCuts(side, samples);
  samples.Fit(side, sheet);
  FindSheets(samples);
  place = samples.means[0], normal = samples.means[1];
  for (int k = 0; k < 2; ++k) {
    ways[k] = samples.slopes[0][k], turns[k] = samples.slopes[1][k];
    placeBends[k] = samples.MeasureBend(0, k), normalBends[k] = samples.MeasureBend(1, k);
  }
  MeasureRemainders(samples);
  if (hasManyPatches[0] || hasManyPatches[1]) AllowForUnseenPatches(*side.GetSurface());
  mostRadius = FindClearRadius(obstacles);
}

// Between patches first.
void VekTriTangentCell::FindCuts(const VekBlendSide& side, Samples& samples) {
  const VekSurParamReference& reference = *side.GetSurface()->GetParamReference();
  int first[2], last[2];
  for (int k = 0; k < 2; ++k)
    samples.from[k] = std::lerp(low[k], high[k], kVekInside), samples.to[k] = std::lerp(high[k], low[k], kVekInside);
  reference.Locate(samples.from[0], samples.from[1], first[0], first[1]);
  reference.Locate(samples.to[0], samples.to[1], last[0], last[1]);
  for (int k = 0; k < 2; ++k) {
    const int patches = last[k] - first[k] + 1;
    samples.steps[k] = 2 * std::min(patches, kMostPatches);
    hasManyPatches[k] = patches > kMostPatches;
    cuts[k] = 0.5 * (low[k] + high[k]);
    if (patches == 1) continue;
    const int next = (first[k] + last[k] + 1) / 2;
    const double border = k == 0 ? reference.GetLowU(next) : reference.GetLowV(next);
    if (border > samples.from[k] && border < samples.to[k]) cuts[k] = border;
  }
}

// Between the samples the surface may fold where it nearly does so at one. Those of many patches tell nothing of it.
void VekTriTangentCell::FindSheets(const Samples& samples) {
  const double beside = kVekFoldsBeside * (samples.mostArea - samples.leastArea);
  const bool isKnown = !hasManyPatches[0] && !hasManyPatches[1], isFirst = samples.mostArea >= -beside,
             isSecond = samples.leastArea <= beside;
  folds = isKnown && sheet == 0 &&
          (samples.mayHaveApex ? samples.leastArea < 0 && samples.mostArea > 0
                               : samples.leastArea < samples.mostArea && isFirst && isSecond);
  isEmpty = isKnown && sheet != 0 && !(sheet > 0 ? isFirst : isSecond);
}

void VekTriTangentCell::MeasureRemainders(const Samples& samples) {
  double offs[2] = {0, 0}, product = 0, square = 0;
  const std::vector<VekMathVector>&places = samples.rests[0], &normals = samples.rests[1];
  for (size_t n = 0; n < places.size(); ++n) {
    for (int m = 0; m < 2; ++m) offs[m] = std::max(offs[m], samples.rests[m][n].Norm());
    product += places[n] * normals[n], square += places[n].SquareNorm();
  }
  offPlace = kUnseen * offs[0], offNormal = kUnseen * offs[1];
  const bool isFlat = GetTurn() + offs[1] <= kFlat;
  curvature = isFlat && square > 0 ? product / square : 0;
  if (isFlat) up = normal / normal.Norm();
  const auto add = [this](const VekMathVector& rest, Remainder& remainder) {
    const double height = rest * up;
    remainder.along = std::max(remainder.along, std::fabs(height));
    remainder.across = std::max(remainder.across, (rest - up * height).Norm());
  };
  for (size_t n = 0; n < places.size(); ++n) add(places[n], ofPlace), add(normals[n] - places[n] * curvature, ofNormal);
  for (Remainder* const remainder : {&ofPlace, &ofNormal}) {
    remainder->across = std::max(remainder->across * kUnseen, kAcross * GetTurn() * remainder->along);
    remainder->along *= kUnseenAbove;
  }
}

// Samples may miss the crests of waves, or all lie on them. Until the cell is cut only its box is known, and no normal.
void VekTriTangentCell::AllowForUnseenPatches(const VekSurface& surface) {
  const VekMathBox box =
      surface.GetBoundingBox(VekSurLimits(low[0], low[1], high[0], high[1], surface.GetParamReference()));
  double ends[6], square = 0;
  box.GetLimits(ends);
  for (int c = 0; c < 3; ++c)
    square += std::pow(
        std::max(ends[2 * c + 1] - place[c], place[c] - ends[2 * c]) + std::fabs(ways[0][c]) + std::fabs(ways[1][c]),
        2);
  constexpr double kAnyNormal = 2;
  offPlace = std::max(offPlace, std::sqrt(square)), offNormal = kAnyNormal;
  curvature = 0, up = VekMathVector();
  ofPlace = {0, offPlace}, ofNormal = {0, offNormal};
}

// A ball that touches the surface at P, with the normal N, reaches Q when its radius is (Q - P)^2 / (2 (Q - P) * N).
double VekTriTangentCell::FindClearRadius(const std::vector<VekMathVector>& obstacles) const {
  constexpr double kMostTurn = 1, kSlack = 1.001;
  const double width = GetWidth() + offPlace, turn = GetTurn();
  double most = INFINITY;
  if (turn + offNormal > kMostTurn) return most;
  for (const VekMathVector& obstacle : obstacles) {
    const VekMathVector way = obstacle - place;
    double height = way * normal;
    if (height <= 0) continue;
    const double length = way.Norm() + width;
    for (int k = 0; k < 2; ++k) height -= std::fabs(way * turns[k] - ways[k] * normal);
    height -= offPlace + length * offNormal + width * turn;
    if (height > 0) most = std::min(most, length * length / (2 * height));
  }
  return most * kSlack;
}
