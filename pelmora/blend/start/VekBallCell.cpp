#include "VekBallCell.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekBlendSide.h"
#include "VekMathBox.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

// A cell is flat when its normals stray by less than a sixth of a right angle.
constexpr double kFlat = 0.25;
// A flat ring does not count as flat, because its middle differs too much from its other places.
constexpr double kStraight = 1.5;
// Beyond this turn of the normals the samples are too few to bound a box.
constexpr double kBoxed = 1;
// The samples show nearly the whole extent of a flat cell. This factor adds the rest.
constexpr double kUnseen = 1.1;
// Centres that fold between the samples nearly do so at one: by this part of how their areas differ.
constexpr double kFoldsBeside = 0.25;
// A border belongs to the next patch, which may have another normal there: samples stay inside by this part of a cell.
constexpr double kHair = 1e-6;
constexpr int kMostPatches = 8;  // along one parameter, of a cell that is sampled

}  // namespace

// Three places along each patch show how it bends; across a line there is one.
struct VekBallCell::Samples {
  struct Place {
    VekMathVector centre, normal, speeds[2], tangents[2];
  };
  int steps[2];
  VekMathVector sum;                   // of the normals
  double leastArea = 1, mostArea = 1;  // of centres over that of contacts
  // The longest ways between two neighbours, along u and v: of the normal, the direction of the line between them, the
  // centre and the contact.
  double turns[2] = {0, 0}, bends[2] = {0, 0}, lengths[2] = {0, 0}, widths[2] = {0, 0};
  double bulge = 0;  // how far centres may stray from the chords between neighbours

  Samples(const VekBlendSide& side, double distance, const double* low, const double* high, const int* patches)
      : steps{low[0] < high[0] ? 2 * patches[0] : 0, low[1] < high[1] ? 2 * patches[1] : 0},
        places_(static_cast<size_t>(Count())) {
    for (int i = 0; i <= steps[0]; ++i)
      for (int j = 0; j <= steps[1]; ++j) {
        const double uv[2] = {low[0] + (high[0] - low[0]) * i / std::max(1, steps[0]),
                              low[1] + (high[1] - low[1]) * j / std::max(1, steps[1])};
        VekBlendContact contact;
        side.Eval(uv, true, contact);
        Place& place = places_[GetIndex(i, j)];
        place.normal = contact.N, sum += contact.N;
        place.centre = contact.P + contact.N * distance;
        place.speeds[0] = contact.Pu + contact.Nu * distance, place.speeds[1] = contact.Pv + contact.Nv * distance;
        place.tangents[0] = contact.Pu, place.tangents[1] = contact.Pv;
        for (VekMathVector& tangent : place.tangents)
          if (const double speed = tangent.Norm(); speed > 0) tangent /= speed;
        const double area = ((place.speeds[0] ^ place.speeds[1]) * contact.N) / (contact.Pu ^ contact.Pv).Norm();
        leastArea = i + j == 0 ? area : std::min(leastArea, area),
        mostArea = i + j == 0 ? area : std::max(mostArea, area);
      }
    double strays[2] = {0, 0};
    for (int i = 0; i <= steps[0]; ++i)
      for (int j = 0; j <= steps[1]; ++j)
        for (int k = 0; k < 2; ++k) {
          if ((k == 0 ? i : j) == 0) continue;
          const Place &own = At(i, j), &before = At(i - (k == 0), j - (k == 1));
          const VekMathVector turn = own.normal - before.normal, way = own.centre - before.centre;
          const double angle = turn.Norm(), width = (way - turn * distance).Norm(),
                       bend = (own.tangents[k] - before.tangents[k]).Norm();
          turns[k] = std::max(turns[k], angle), lengths[k] = std::max(lengths[k], way.Norm());
          widths[k] = std::max(widths[k], width), bends[k] = std::max(bends[k], bend);
          strays[k] = std::max(strays[k], (width + angle * std::fabs(distance)) * std::max(angle, bend) / 4);
        }
    bulge = strays[0] + strays[1];
  }
  int Count() const { return (steps[0] + 1) * (steps[1] + 1); }
  const Place& At(int i, int j) const { return places_[GetIndex(i, j)]; }
  const std::vector<Place>& GetPlaces() const { return places_; }

 private:
  size_t GetIndex(int i, int j) const { return static_cast<size_t>(i * (steps[1] + 1) + j); }
  std::vector<Place> places_;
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
    for (const Samples::Place& place : samples.GetPlaces()) along[k] += place.speeds[k] / samples.Count();
    for (const Samples::Place& place : samples.GetPlaces())
      strays[k] = std::max(strays[k], (place.speeds[k] - along[k]).Norm());
  }
}

// A sphere, and a box along the longer way unless the normals turn too far.
void VekBallCell::MeasureSize(const Samples& samples) {
  const int u = samples.steps[0], v = samples.steps[1];
  const double size = samples.sum.Norm();
  middle = samples.At(u / 2, v / 2).centre;
  axes[0] = size > 0.1 * samples.Count() ? samples.sum / size : samples.At(u / 2, v / 2).normal;
  turn = reach = 0;
  for (const Samples::Place& place : samples.GetPlaces()) {
    reach = std::max(reach, (place.centre - middle).Norm());
    turn = std::max(turn, (place.normal - axes[0]).Norm());
  }
  const VekMathVector ways[2] = {samples.At(u, v / 2).centre - samples.At(0, v / 2).centre,
                                 samples.At(u / 2, v).centre - samples.At(u / 2, 0).centre};
  const VekMathVector& longer = ways[ways[1].SquareNorm() > ways[0].SquareNorm()];
  axes[1] = longer - axes[0] * (longer * axes[0]);
  const double length = axes[1].Norm();
  hasBox = turn < kBoxed && length > 0;
  if (hasBox) {
    axes[1] = axes[1] / length, axes[2] = axes[0] ^ axes[1], box = middle;
    for (int k = 0; k < 3; ++k) {
      double least = 0, most = 0;
      for (const Samples::Place& place : samples.GetPlaces()) {
        const double at = (place.centre - middle) * axes[k];
        least = std::min(least, at), most = std::max(most, at);
      }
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
bool VekBallCell::IsBeyond(const VekBallCell& other, double slack) const {
  if (!hasBox) return false;
  const VekMathVector between = (other.hasBox ? other.box : other.middle) - box;
  for (int k = 0; k < 3; ++k) {
    double extent = slack + (other.hasBox ? 0 : other.reach);
    for (int c = 0; c < 3 && other.hasBox; ++c) extent += std::fabs(axes[k] * other.axes[c]) * other.half[c];
    if (std::fabs(between * axes[k]) > half[k] + extent) return true;
  }
  return false;
}

bool VekBallCell::IsApartFrom(const VekBallCell& other, double slack) const {
  const double together = reach + other.reach + slack;
  return (other.middle - middle).SquareNorm() > together * together || IsBeyond(other, slack) ||
         other.IsBeyond(*this, slack);
}

bool VekBallCell::IsCrossedBy(const VekBallCell& other) const {
  for (int k = 0; k < 2; ++k)
    if (std::fabs(along[k] * other.axes[0]) > strays[k] + other.turn * along[k].Norm()) return true;
  return false;
}
