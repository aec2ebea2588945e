#include "VekBallCell.h"

#include <algorithm>
#include <cmath>

#include "VekBlendSide.h"
#include "VekMathBox.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

// A cell is flat when its normals stray by less than a sixth of a right angle.
constexpr double kFlat = 0.25;
// A flat ring is none: its middle says little of its other places.
constexpr double kStraight = 1.5;
// Beyond this turn of the normals the samples don't tell what a box must hold.
constexpr double kBoxed = 1;
// Samples see nearly all of a flat cell.
constexpr double kUnseen = 1.1;
// Centres that fold between the samples nearly do so at one: by this part of how their areas differ.
constexpr double kFoldsBeside = 0.25;
// A border belongs to the next patch, which may have another normal there: samples stay inside by this part of a cell.
constexpr double kHair = 1e-6;
constexpr int kMostPatches = 8;  // along one parameter, of a cell that is sampled

}  // namespace

// Three places along each patch see how it bends.
struct VekBallCell::Samples {
  static constexpr int kRoom = 2 * kMostPatches + 1;
  int steps[2];
  VekMathVector centres[kRoom][kRoom], normals[kRoom][kRoom], speeds[2][kRoom][kRoom], tangents[2][kRoom][kRoom];
  VekMathVector sum;                   // of the normals
  double leastArea = 1, mostArea = 1;  // of centres over that of contacts
  // The longest ways between two neighbours, along u and v: of the normal, the direction of the line between them, the
  // centre and the contact.
  double turns[2] = {0, 0}, bends[2] = {0, 0}, lengths[2] = {0, 0}, widths[2] = {0, 0};
  double bulge = 0;  // how far centres may stray from the chords between neighbours

  Samples(const VekBlendSide& side, double distance, const double* low, const double* high, const int* patches)
      : steps{2 * patches[0], 2 * patches[1]} {
    for (int i = 0; i <= steps[0]; ++i)
      for (int j = 0; j <= steps[1]; ++j) {
        const double uv[2] = {low[0] + (high[0] - low[0]) * i / steps[0], low[1] + (high[1] - low[1]) * j / steps[1]};
        VekBlendContact contact;
        side.Eval(uv, true, contact);
        normals[i][j] = contact.N, sum += contact.N;
        centres[i][j] = contact.P + contact.N * distance;
        speeds[0][i][j] = contact.Pu + contact.Nu * distance, speeds[1][i][j] = contact.Pv + contact.Nv * distance;
        tangents[0][i][j] = contact.Pu, tangents[1][i][j] = contact.Pv;
        for (auto& tangent : tangents)
          if (const double speed = tangent[i][j].Norm(); speed > 0) tangent[i][j] /= speed;
        const double area = ((speeds[0][i][j] ^ speeds[1][i][j]) * contact.N) / (contact.Pu ^ contact.Pv).Norm();
        leastArea = i + j == 0 ? area : std::min(leastArea, area),
        mostArea = i + j == 0 ? area : std::max(mostArea, area);
      }
    double strays[2] = {0, 0};
    for (int i = 0; i <= steps[0]; ++i)
      for (int j = 0; j <= steps[1]; ++j)
        for (int k = 0; k < 2; ++k) {
          if ((k == 0 ? i : j) == 0) continue;
          const VekMathVector turn = normals[i][j] - normals[i - (k == 0)][j - (k == 1)],
                              way = centres[i][j] - centres[i - (k == 0)][j - (k == 1)];
          const double angle = turn.Norm(), width = (way - turn * distance).Norm(),
                       bend = (tangents[k][i][j] - tangents[k][i - (k == 0)][j - (k == 1)]).Norm();
          turns[k] = std::max(turns[k], angle), lengths[k] = std::max(lengths[k], way.Norm());
          widths[k] = std::max(widths[k], width), bends[k] = std::max(bends[k], bend);
          strays[k] = std::max(strays[k], (width + angle * std::fabs(distance)) * std::max(angle, bend) / 4);
        }
    bulge = strays[0] + strays[1];
  }
  int Count() const { return (steps[0] + 1) * (steps[1] + 1); }
  template <typename F>
  void ForEach(F f) const {
    for (int i = 0; i <= steps[0]; ++i)
      for (int j = 0; j <= steps[1]; ++j) f(i, j);
  }
};

void VekBallCell::Measure(const VekBlendSide& side, double distance, bool isSmooth, double sharp) {
  const VekSurface& surface = *side.GetSurface();
  const VekSurParamReference& reference = *surface.GetParamReference();
  double from[2], to[2];
  int last[2], patches[2];
  for (int k = 0; k < 2; ++k)
    from[k] = low[k] + kHair * (high[k] - low[k]), to[k] = high[k] - kHair * (high[k] - low[k]);
  reference.Locate(from[0], from[1], patch[0], patch[1]);
  reference.Locate(to[0], to[1], last[0], last[1]);
  for (int k = 0; k < 2; ++k) patches[k] = last[k] - patch[k] + 1;
  if (std::max(patches[0], patches[1]) > kMostPatches) {
    VekMathBox around;
    surface.GetRoughBox(VekSurLimits(low[0], low[1], high[0], high[1], &reference), around);
    VekMathPoint corners[2];
    around.GetLow(corners[0]), around.GetHigh(corners[1]);
    middle = around.GetBoxCenter() - VekMathPoint();
    reach = 0.5 * corners[0].DistanceTo(corners[1]) + std::fabs(distance);
    const double ways[2] = {1. * patches[0], 1. * patches[1]};
    return ChooseCut(side, last, ways);
  }
  const Samples samples(side, distance, from, to, patches);
  MeasureFolds(samples);
  MeasureSize(samples);
  const bool isEven = turn <= kUnseen * kFlat && (isSmooth || patches[0] * patches[1] == 1);
  const double mostBend = std::max(samples.bends[0] * samples.steps[0], samples.bends[1] * samples.steps[1]);
  isFlat = isEven && mostBend <= kStraight;
  double ways[2];
  for (int k = 0; k < 2; ++k)
    ways[k] = (isFlat ? samples.lengths[k] : isEven ? samples.bends[k] : samples.turns[k]) * samples.steps[k];
  const int widest = ways[1] > ways[0];
  isSharp = !isEven && samples.widths[widest] * samples.steps[widest] < sharp;
  ChooseCut(side, last, ways);
}

void VekBallCell::MeasureFolds(const Samples& samples) {
  const double beside = kFoldsBeside * (samples.mostArea - samples.leastArea);
  folds = samples.leastArea < beside && samples.mostArea > -beside;
  for (int k = 0; k < 2; ++k) {
    along[k] = VekMathVector(), strays[k] = 0;
    samples.ForEach([&](int i, int j) { along[k] += samples.speeds[k][i][j] / samples.Count(); });
    samples.ForEach(
        [&](int i, int j) { strays[k] = std::max(strays[k], (samples.speeds[k][i][j] - along[k]).Norm()); });
  }
}

// A sphere, and a box along the longer way unless the normals turn too far.
void VekBallCell::MeasureSize(const Samples& samples) {
  const auto& centres = samples.centres;
  const int u = samples.steps[0], v = samples.steps[1];
  const double size = samples.sum.Norm();
  middle = centres[u / 2][v / 2];
  axes[0] = size > 0.1 * samples.Count() ? samples.sum / size : samples.normals[u / 2][v / 2];
  turn = reach = 0;
  samples.ForEach([&](int i, int j) {
    reach = std::max(reach, (centres[i][j] - middle).Norm());
    turn = std::max(turn, (samples.normals[i][j] - axes[0]).Norm());
  });
  const VekMathVector ways[2] = {centres[u][v / 2] - centres[0][v / 2], centres[u / 2][v] - centres[u / 2][0]};
  const VekMathVector& longer = ways[ways[1].SquareNorm() > ways[0].SquareNorm()];
  axes[1] = longer - axes[0] * (longer * axes[0]);
  const double length = axes[1].Norm();
  hasBox = turn < kBoxed && length > 0;
  if (hasBox) {
    axes[1] = axes[1] / length, axes[2] = axes[0] ^ axes[1], box = middle;
    for (int k = 0; k < 3; ++k) {
      double least = 0, most = 0;
      samples.ForEach([&](int i, int j) {
        const double at = (centres[i][j] - middle) * axes[k];
        least = std::min(least, at), most = std::max(most, at);
      });
      half[k] = kUnseen * 0.5 * (most - least) + samples.bulge;
      box += axes[k] * (0.5 * (least + most));
    }
  }
  reach *= kUnseen + std::min(1.0, turn) / 4, turn *= kUnseen;
}

// Between patches first; those of a flat cell matter only along its longer way.
void VekBallCell::ChooseCut(const VekBlendSide& side, const int* lastPatch, const double* ways) {
  const VekSurParamReference& reference = *side.GetSurface()->GetParamReference();
  axis = ways[1] > ways[0];
  if (lastPatch[axis] == patch[axis] && lastPatch[1 - axis] > patch[1 - axis] && !isFlat) axis = 1 - axis;
  cut = 0.5 * (low[axis] + high[axis]);
  if (lastPatch[axis] == patch[axis]) return;
  const int next = (patch[axis] + lastPatch[axis] + 1) / 2;
  const double border = axis == 0 ? reference.GetLowU(next) : reference.GetLowV(next);
  // A border that is one of the cell's own up to rounding would leave it as it is.
  const double least = kHair * (high[axis] - low[axis]);
  if (border > low[axis] + least && border < high[axis] - least) cut = border;
}

// Whether a plane across one of this box's axes stands between both.
bool VekBallCell::IsBeyond(const VekBallCell& other) const {
  if (!hasBox) return false;
  const VekMathVector between = (other.hasBox ? other.box : other.middle) - box;
  for (int k = 0; k < 3; ++k) {
    double extent = other.hasBox ? 0 : other.reach;
    for (int c = 0; c < 3 && other.hasBox; ++c) extent += std::fabs(axes[k] * other.axes[c]) * other.half[c];
    if (std::fabs(between * axes[k]) > half[k] + extent) return true;
  }
  return false;
}

bool VekBallCell::IsApartFrom(const VekBallCell& other) const {
  const double together = reach + other.reach;
  return (other.middle - middle).SquareNorm() > together * together || IsBeyond(other) || other.IsBeyond(*this);
}

bool VekBallCell::IsCrossedBy(const VekBallCell& other) const {
  for (int k = 0; k < 2; ++k)
    if (std::fabs(along[k] * other.axes[0]) > strays[k] + other.turn * along[k].Norm()) return true;
  return false;
}
