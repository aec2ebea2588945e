/*
 * Finds the faces, lines and points that two surfaces share when both are slightly rounded copies
 * of exact shapes. Twins puts exact surfaces in place of the given ones, and the shared parts are
 * sought between those: first as a sheet of rectangles, which DivideSheet turns into directed
 * sides, otherwise by a general search whose lines BindMeridian then ties to poles. Twins samples
 * the given surfaces to confirm that they lie together, and only then translates the result. Until
 * that last step all lines and places are in parameters of the exact surfaces, which must not be
 * mixed with those of the given ones.
 */
#include "VekMeantFaces.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "VekAlignedShapes.h"
#include "VekCutterMap.h"
#include "VekGeoFactory.h"
#include "VekSharedSheet.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekShapeTwin.h"

namespace {

using Place = std::array<double, 4>;
using Line = VekSharedFaces::Line;

constexpr double kMoved = 2;  // in resolutions: how far rounding parts what was meant to be one

// The unknowns of both surfaces are numbered together: 0 and 1 belong to the first, 2 and 3 to the
// second. So k / 2 is the surface and k ^ 1 its other parameter, here and below.
bool IsBorder(const VekSurSurPair& pair, int k, double value) {
  return pair.IsOnBorder(pair.domain, k, value, pair.exact);
}

// Keeps a line that leads to a pole of the other surface at one angle there: beside the pole, rounding would lead it to
// any. `angle`: that unknown.
void Bind(const VekSurSurPair& pair, int angle, Line& line) {
  line.meant = VekMeantLine{.isCommon = true, .bound = angle};
  // A value almost on a border is put exactly there. With a resolution of 0.001 and a speed of 10,
  // a value 0.00015 away is 0.0015 in space, less than two resolutions, and snaps.
  double& value = line.place[static_cast<size_t>(angle)];
  for (const double border : {pair.domain.GetMin(angle), pair.domain.GetMax(angle)})
    if (std::abs(value - border) * pair.speed[angle] <= kMoved * pair.resolution) value = border;
}

// The same on balls with different poles, where the line is a meridian of both.
void BindMeridian(const VekSurSurPair& pair, Line& line) {
  const int side = line.k / 2, other = 2 - 2 * side;
  // Fills x with the place on the line at a value of its moving parameter and returns the point in
  // space. Where the inversion fails, the other surface keeps the parameters of the line's own
  // place.
  const auto locate = [&](double value, double* x) {
    std::copy_n(line.place.data(), 4, x);
    x[line.k ^ 1] = value;
    VekSurParam there;
    const VekMathPoint at = pair.EvalPoint(side, x);
    if (pair.surface[1 - side]->InvertPoint(at, pair.limits[1 - side], there)) there.GetParams(x[other], x[other + 1]);
    return at;
  };
  for (const int k : {other, other + 1})
    for (const double pole : {pair.domain.GetMin(k), pair.domain.GetMax(k)}) {
      if (!pair.IsPole(k, pole)) continue;
      double x[4], aside[4];
      std::copy_n(line.place.data(), 4, x);
      x[k] = pole;
      const VekMathPoint at = pair.EvalPoint(1 - side, x);
      // One end at the pole is enough. The distance is taken in space, since the angle at the pole
      // says nothing.
      if (std::min(locate(line.low, x).DistanceTo(at), locate(line.high, x).DistanceTo(at)) > kMoved * pair.resolution)
        continue;
      // Two places well inside the line show whether it is a meridian of the other surface too:
      // the angle there must be the same at both. Near the pole itself it would be too uncertain
      // to compare.
      locate(std::lerp(line.low, line.high, 0.3), x), locate(std::lerp(line.low, line.high, 0.6), aside);
      if (std::abs(x[k ^ 1] - aside[k ^ 1]) * pair.speed[k ^ 1] <= pair.resolution) return Bind(pair, k ^ 1, line);
    }
}

// Of a sheet that is one rectangle of both parameter planes, or several.
VekSharedFaces DivideSheet(const VekSurSurPair& pair, const VekSharedSheet& sheet) {
  using Stretch = VekSharedSheet::Stretch;
  VekSharedFaces shared{};
  // The side of a rectangle along one parameter, at an end of the other one; by the surface whose border that is.
  const auto makeLine = [&](int along, const Stretch& stretch, const Stretch& other, int end, bool isForward) {
    const size_t across = static_cast<size_t>(1 - along);
    const int side = IsBorder(pair, 1 - along, other.ends[0][end]) ? 0 : 1;
    Line line{2 * side + 1 - along,  {},        stretch.ends[side][0],
              stretch.ends[side][1], isForward, VekMeantLine{.isCommon = true}};
    for (const size_t s : {0, 1}) {
      line.place[2 * s + across] = other.ends[s][end];
      line.place[2 * s + static_cast<size_t>(along)] = std::midpoint(stretch.ends[s][0], stretch.ends[s][1]);
    }
    // Low must not exceed high, so a stretch that runs from 5 to 2 is kept as 2 to 5 and walked
    // the other way.
    if (line.low > line.high) std::swap(line.low, line.high), line.isForward = !isForward;
    // The parameter of the other surface that changes along the line: 3 for k = 0, 2 for k = 1. If
    // it ends in a pole, its partner, constant along the line, has to be bound.
    const int moving = (line.k + 2) % 4 ^ 1;
    if (pair.IsPole(moving, pair.domain.GetMin(moving)) || pair.IsPole(moving, pair.domain.GetMax(moving)))
      Bind(pair, moving ^ 1, line);
    return line;
  };
  // A side held at a pole is a single point in space, though its parameter still runs; a rectangle
  // that reaches a pole therefore keeps only three sides.
  const auto isPoint = [&](const Line& line) {
    return line.low == line.high || pair.IsPole(line.k, line.place[static_cast<size_t>(line.k)]);
  };
  for (const Stretch& u : sheet.GetStretches(0))
    for (const Stretch& v : sheet.GetStretches(1)) {
      std::vector<Line> lines;
      if (!u.hasWidth && !v.hasWidth) {
        shared.points.push_back({u.ends[0][0], v.ends[0][0], u.ends[1][0], v.ends[1][0]});
        continue;
      }
      // With both widths the four sides make one closed walk: along u, up v, back along u, down v.
      // With one width only its first side is made, and it becomes a line instead of a face.
      if (u.hasWidth) lines.push_back(makeLine(0, u, v, 0, true));
      if (v.hasWidth) lines.push_back(makeLine(1, v, u, 1, true));
      if (u.hasWidth && v.hasWidth) {
        lines.push_back(makeLine(0, u, v, 1, false)), lines.push_back(makeLine(1, v, u, 0, false));
        // The walk has the inside on its left where u and v both rise or both fall. With u from 0
        // to 1 and v from 5 to 2 it runs clockwise, so the inside is on the right.
        for (const size_t s : {0, 1})
          shared.isLeftInside[s] = (u.ends[s][1] > u.ends[s][0]) == (v.ends[s][1] > v.ends[s][0]);
      }
      std::erase_if(lines, isPoint);
      if (u.hasWidth && v.hasWidth)
        shared.faces.push_back(lines);
      else
        shared.lines.insert(shared.lines.end(), lines.begin(), lines.end());
    }
  return shared;
}

// The exact surfaces in place of the given ones, and how their parameters lead to those of these.
class Twins {
 public:
  bool Find(const VekSurSurPair& pair);
  VekSurSurPair MakePair(const VekSurSurPair& pair) const;
  // Whether the given surfaces are as near to each other as one shape that was rounded twice.
  bool AreOne(const VekSurSurPair& pair, const VekSurSurPair& exact) const;
  VekSharedFaces Translate(VekSharedFaces shared, double resolution) const;

 private:
  // From an unknown of the exact pair to that of the given one: the two parameters of a surface
  // trade places where `around` is 1, so 2 becomes 3.
  int GetOwn(int k) const { return shapes_[k / 2] && shapes_[k / 2]->meant.around == 1 ? k ^ 1 : k; }
  Place Translate(const Place& exact) const;
  Line Translate(const Line& exact, double stray) const;
  bool IsMirrored(size_t side) const;  // one parameter plane against the other one

  std::array<std::optional<VekAlignedShape>, 2> shapes_;
  std::array<std::unique_ptr<VekShapeTwin>, 2> twins_;
};

bool Twins::Find(const VekSurSurPair& pair) {
  auto found = VekAlignedShape::FindShared(pair.surface, pair.limits, pair.resolution);
  if (!found) return false;
  shapes_ = std::move(*found);
  for (const size_t s : {0, 1}) {
    twins_[s] = VekShapeTwin::Make(pair.factory->GetImplicitFactory(), *pair.surface[s], pair.limits[s], shapes_[s]);
    // No shape means that the given surface stays in use, which is no failure; a shape without a
    // twin is.
    if (shapes_[s] && !twins_[s]) return false;
  }
  return true;
}

VekSurSurPair Twins::MakePair(const VekSurSurPair& pair) const {
  VekSurface* surfaces[2];
  VekSurLimits limits[2];
  for (const size_t s : {0, 1}) {
    surfaces[s] = twins_[s] ? twins_[s]->Get() : pair.surface[s];
    limits[s] = twins_[s] ? surfaces[s]->GetLimits() : pair.limits[s];
  }
  return VekSurSurPair(pair.factory, pair.configuration.Get(), surfaces, limits);
}

Place Twins::Translate(const Place& exact) const {
  Place own = exact;
  for (const size_t s : {0, 1})
    if (twins_[s]) twins_[s]->Translate(&exact[2 * s], &own[2 * s]);
  return own;
}

Line Twins::Translate(const Line& exact, double stray) const {
  const auto along = static_cast<size_t>(exact.k ^ 1), own = static_cast<size_t>(GetOwn(exact.k ^ 1));
  // An end is translated as a whole place, because a parameter of the given surface may come from
  // either one of the twin.
  const auto translateEnd = [&](double value) {
    Place end = exact.place;
    end[along] = value;
    return Translate(end)[own];
  };
  Line line{GetOwn(exact.k),          Translate(exact.place), translateEnd(exact.low),
            translateEnd(exact.high), exact.isForward,        exact.meant ? *exact.meant : VekMeantLine{}};
  line.meant->stray = stray;
  if (line.meant->bound >= 0) line.meant->bound = GetOwn(line.meant->bound);
  if (line.low > line.high) std::swap(line.low, line.high), line.isForward = !line.isForward;
  return line;
}

bool Twins::IsMirrored(size_t side) const {
  if (!twins_[side]) return false;
  double low[2], high[2], own[2][2];
  twins_[side]->Get()->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  twins_[side]->Translate(low, own[0]), twins_[side]->Translate(high, own[1]);
  const bool isTurned = (own[1][0] > own[0][0]) != (own[1][1] > own[0][1]);
  // Turning one parameter round mirrors the plane, and so does swapping the two; both together
  // cancel out.
  return isTurned != (shapes_[side]->meant.around == 1);
}

VekSharedFaces Twins::Translate(VekSharedFaces shared, double resolution) const {
  constexpr double kPart = 0.1, kLeast = 1e-3;  // of what rounding has moved, and of a resolution
  double off = 0;
  for (const auto& shape : shapes_)
    if (shape) off += shape->own->off;
  // If rounding has moved the shapes by half a resolution in all, the stray is 0.05; from one
  // resolution on it stays at 0.1, and it never falls below 0.001.
  const double stray = std::clamp(kPart * off / resolution, kLeast, kPart);
  for (std::vector<Line>& face : shared.faces)
    for (Line& line : face) line = Translate(line, stray);
  for (Line& line : shared.lines) line = Translate(line, stray);
  for (Place& point : shared.points) point = Translate(point);
  // A mirrored plane puts the inside on the other side of the same walk.
  for (const size_t s : {0, 1}) shared.isLeftInside[s] = shared.isLeftInside[s] != IsMirrored(s);
  return shared;
}

bool Twins::AreOne(const VekSurSurPair& pair, const VekSurSurPair& exact) const {
  const auto getSize = [&](int k) { return exact.domain.GetInterval(k).Length() * exact.speed[k]; };
  // Samples are spread over the smaller surface, as many on the larger one could miss the other. A
  // place that cannot be inverted there is skipped and does not count against the pair.
  const int side = getSize(0) * getSize(1) <= getSize(2) * getSize(3) ? 0 : 1;  // the smaller one
  constexpr double kShares[] = {0.06, 0.31, 0.57, 0.88};
  const auto at = [&](int k, double share) { return std::lerp(exact.domain.GetMin(k), exact.domain.GetMax(k), share); };
  for (const double u : kShares)
    for (const double v : kShares) {
      Place x{};
      const auto own = static_cast<size_t>(2 * side), other = 2 - own;
      x[own] = at(2 * side, u), x[own + 1] = at(2 * side + 1, v);
      VekSurParam there;
      if (!exact.surface[1 - side]->InvertPoint(exact.EvalPoint(side, x.data()), exact.limits[1 - side], there))
        continue;
      there.GetParams(x[other], x[other + 1]);
      if (pair.ComputeGapAcross(Translate(x).data()) > pair.resolution) return false;
    }
  return true;
}

}  // namespace

std::optional<VekSharedFaces> VekFindMeantFaces(const VekSurSurPair& pair) {
  if (pair.surface[0] == pair.surface[1]) return std::nullopt;
  Twins twins;
  if (!twins.Find(pair)) return std::nullopt;
  const VekSurSurPair exact = twins.MakePair(pair);
  const std::optional<VekSharedSheet> sheet = VekSharedSheet::Find(exact, kMoved);
  std::optional<VekSharedFaces> shared;
  if (sheet) {
    shared = DivideSheet(exact, *sheet);
  } else if ((shared = VekSharedFaces::Find(exact, exact.domain))) {
    for (std::vector<Line>& face : shared->faces)
      for (Line& line : face) BindMeridian(exact, line);
  }
  // Without AreOne, shapes that coincide once made exact would pass as shared even where the given
  // surfaces are farther apart than the resolution.
  return shared && twins.AreOne(pair, exact) ? std::optional(twins.Translate(*shared, pair.resolution)) : std::nullopt;
}
