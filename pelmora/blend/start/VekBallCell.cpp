#include "VekBallCell.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "VekBallPlaces.h"
#include "VekMathBox.h"
#include "VekSurface.h"

namespace {

// A cell is flat when its normals stray by less than a sixth of a right angle.
constexpr double kFlat = 0.25;
// A flat ring does not count as flat, because its middle differs too much from its other places.
constexpr double kStraight = 1.5;
// Beyond this turn of the normals the samples are too few to bound a box.
constexpr double kBoxed = 1;
// A cubic that rises between two level ends is half as steep again in the middle as its chord; of two normals' sum.
constexpr double kHidden = 0.75;
constexpr int kMostPatches = 8;  // along one parameter, of a cell that is sampled

}  // namespace

// Three places along each patch show how it bends; across a line there is one.
struct VekBallCell::Samples {
  int steps[2];
  VekMathVector sum;                   // of the normals
  double leastArea = 1, mostArea = 1;  // of centres over that of contacts
  // The longest ways between two neighbours, along u and v: of the normal, the direction of the line between them, the
  // centre and the contact.
  double turns[2] = {0, 0}, bends[2] = {0, 0}, lengths[2] = {0, 0}, widths[2] = {0, 0};
  double hidden = 0;  // how far normals may stray between the ends of a patch
  double bulge = 0;   // how far centres may stray from the chords between neighbours

  Samples(VekBallPlaces& known, const VekBallCell& cell, const int* last) {
    double values[2][2 * kMostPatches + 1];
    for (int k = 0; k < 2; ++k) steps[k] = FindValues(known, cell, k, last[k], values[k]);
    const bool areEnds[2] = {steps[0] == last[0] - cell.patch[0] + 1, steps[1] == last[1] - cell.patch[1] + 1};
    for (int i = 0; i <= steps[0]; ++i)
      for (int j = 0; j <= steps[1]; ++j) {
        const VekBallPlace& place = known.Get(values[0][i], values[1][j]);
        places_[GetIndex(i, j)] = &place, sum += place.normal;
        leastArea = i + j == 0 ? place.area : std::min(leastArea, place.area),
        mostArea = i + j == 0 ? place.area : std::max(mostArea, place.area);
      }
    double strays[2] = {0, 0};
    for (int i = 0; i <= steps[0]; ++i)
      for (int j = 0; j <= steps[1]; ++j)
        for (int k = 0; k < 2; ++k) {
          if ((k == 0 ? i : j) == 0) continue;
          const VekBallPlace &own = At(i, j), &before = At(i - (k == 0), j - (k == 1));
          const VekMathVector turn = own.normal - before.normal, way = own.centre - before.centre;
          const VekMathVector chord = way - turn * known.GetDistance();
          const double angle = turn.Norm(), width = chord.Norm(), bend = (own.tangents[k] - before.tangents[k]).Norm();
          const double between =
              areEnds[k] && width > 0 ? kHidden * std::fabs(chord * (own.normal + before.normal)) / width : 0;
          hidden = std::max(hidden, between);
          turns[k] = std::max(turns[k], angle), lengths[k] = std::max(lengths[k], way.Norm());
          widths[k] = std::max(widths[k], width), bends[k] = std::max(bends[k], bend);
          strays[k] = std::max(strays[k],
                               (width + angle * std::fabs(known.GetDistance())) * std::max({angle, bend, between}) / 4);
        }
    bulge = strays[0] + strays[1];
  }
  int Count() const { return (steps[0] + 1) * (steps[1] + 1); }
  const VekBallPlace& At(int i, int j) const { return *places_[GetIndex(i, j)]; }
  std::span<const VekBallPlace* const> GetPlaces() const { return {places_, static_cast<size_t>(Count())}; }

 private:
  // The ends and the middles of the cell's patches. Returns how many steps there are between them.
  static int FindValues(const VekBallPlaces& known, const VekBallCell& cell, int k, int last, double* values) {
    const double low = cell.low[k], high = cell.high[k];
    values[0] = low;
    if (!(low < high)) return 0;
    const VekSurParamReference& reference = *known.GetSide().GetSurface()->GetParamReference();
    const int count = last - cell.patch[k] + 1, each = count > 1 ? known.GetStepsPerPatch(k) : 2, steps = each * count;
    for (int i = each; i < steps; i += each) {
      const int next = cell.patch[k] + i / each;
      values[i] = k == 0 ? reference.GetLowU(next) : reference.GetLowV(next);
    }
    values[steps] = high;
    for (int i = 1; i < steps && each == 2; i += 2) values[i] = 0.5 * (values[i - 1] + values[i + 1]);
    values[0] = known.GetEnd(k, low, high, false), values[steps] = known.GetEnd(k, low, high, true);
    return steps;
  }
  size_t GetIndex(int i, int j) const { return static_cast<size_t>(i * (steps[1] + 1) + j); }
  const VekBallPlace* places_[(2 * kMostPatches + 1) * (2 * kMostPatches + 1)];
};

void VekBallCell::Measure(const VekBlendSide& side, double distance, bool isSmooth, double sharp) {
  VekBallPlaces places(side, distance, low, high);
  Measure(places, isSmooth, sharp);
}

void VekBallCell::Measure(VekBallPlaces& places, bool isSmooth, double sharp) {
  const VekBlendSide& side = places.GetSide();
  const VekSurface& surface = *side.GetSurface();
  const VekSurParamReference& reference = *surface.GetParamReference();
  double from[2], to[2];
  int last[2], patches[2];
  for (int k = 0; k < 2; ++k)
    from[k] = low[k] + kVekInside * (high[k] - low[k]), to[k] = high[k] - kVekInside * (high[k] - low[k]);
  reference.Locate(from[0], from[1], patch[0], patch[1]);
  reference.Locate(to[0], to[1], last[0], last[1]);
  for (int k = 0; k < 2; ++k) patches[k] = last[k] - patch[k] + 1;
  if (std::max(patches[0], patches[1]) > kMostPatches) {
    VekMathBox around;
    surface.GetRoughBox(VekSurLimits(low[0], low[1], high[0], high[1], &reference), around);
    VekMathPoint corners[2];
    around.GetLow(corners[0]), around.GetHigh(corners[1]);
    middle = around.GetBoxCenter() - VekMathPoint();
    reach = 0.5 * corners[0].DistanceTo(corners[1]) + std::fabs(places.GetDistance());
    const double ways[2] = {1. * patches[0], 1. * patches[1]};
    return ChooseCut(side, last, ways);
  }
  const Samples samples(places, *this, last);
  MeasureFolds(samples);
  MeasureSize(samples);
  const bool isEven = turn <= kVekUnseen * kFlat && (isSmooth || patches[0] * patches[1] == 1);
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
  const double beside = kVekFoldsBeside * (samples.mostArea - samples.leastArea);
  folds = samples.leastArea < beside && samples.mostArea > -beside;
  for (int k = 0; k < 2; ++k) {
    along[k] = VekMathVector(), strays[k] = 0;
    for (const VekBallPlace* place : samples.GetPlaces()) along[k] += place->speeds[k];
    along[k] /= samples.Count();
    for (const VekBallPlace* place : samples.GetPlaces())
      strays[k] = std::max(strays[k], (place->speeds[k] - along[k]).Norm());
  }
}

// A sphere, and a box along the longer way unless the normals turn too far.
void VekBallCell::MeasureSize(const Samples& samples) {
  const int u = samples.steps[0], v = samples.steps[1];
  const double size = samples.sum.Norm();
  middle = samples.At(u / 2, v / 2).centre;
  axes[0] = size > 0.1 * samples.Count() ? samples.sum / size : samples.At(u / 2, v / 2).normal;
  turn = reach = 0;
  for (const VekBallPlace* place : samples.GetPlaces()) {
    reach = std::max(reach, (place->centre - middle).Norm());
    turn = std::max(turn, (place->normal - axes[0]).Norm());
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
      for (const VekBallPlace* place : samples.GetPlaces()) {
        const double at = (place->centre - middle) * axes[k];
        least = std::min(least, at), most = std::max(most, at);
      }
      half[k] = kVekUnseen * 0.5 * (most - least) + samples.bulge;
      box += axes[k] * (0.5 * (least + most));
    }
  }
  reach *= kVekUnseen + std::min(1.0, turn) / 4, turn = kVekUnseen * turn + samples.hidden;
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
  const double least = kVekInside * (high[axis] - low[axis]);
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
