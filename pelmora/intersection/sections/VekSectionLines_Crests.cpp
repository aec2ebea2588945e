// Strips between two lines of a section that run side by side.

#include <algorithm>
#include <cmath>

#include "VekMathBernsteinKernel.h"
#include "VekSectionLines.h"

// Where the distance bends to one side along a parameter, a line of that meets the plane twice at most. If a straight
// way through the cell keeps between, one line of the section runs on either side of it: then the cell may be much
// larger than the strip is wide. Where no side of the cell meets the plane, it holds no line if the distance hardly
// falls to the other side along such a way, and beside it. `shallow`: so far it may.
bool VekSectionLines::FindCrest(const int degree[2], const double* b, double noise, double shallow, Cell& cell) {
  using VekBernstein::kMostCoefficients;
  const int row = degree[1] + 1, samples = degree[0] + degree[1] + 1;
  if (samples > VekBernstein::kMaxDegree) return false;
  const bool isEmpty = std::ranges::all_of(cell.sides, [](const Side* side) { return side->roots.empty(); });
  for (const int d : {0, 1}) {
    const int n = degree[d], step = d == 0 ? row : 1, next = d == 0 ? 1 : row, last = degree[1 - d] * next;
    double least = INFINITY, most = -INFINITY;
    for (int k = 0; k <= last; k += next)
      for (int i = 2; i <= n; ++i) {
        const double* const c = b + k + i * step;
        const double bend = c[0] - 2 * c[-step] + c[-2 * step];
        least = std::min(least, bend), most = std::max(most, bend);
      }
    if (n < 2 || (least <= 0 && most >= 0)) continue;
    const double side = most < 0 ? 1 : -1;
    if (isEmpty && GetSign(cell.sides[0]->parts[0]) == side) return true;  // nearest to the plane on its sides
    double line[kMostCoefficients], slope[kMostCoefficients], values[kMostCoefficients], slopes[kMostCoefficients],
        shares[kMostCoefficients];
    const auto isInside = [&](int end) {  // the farthest place along a side of the cell
      for (int i = 0; i <= n; ++i) line[i] = side * b[end * last + i * step];
      VekBernstein::Derivative(line, n, slope);
      const bool isAtEnd = slope[0] <= 0 || slope[n - 1] >= 0;
      cell.crest[end] = !isAtEnd ? VekBernstein::FindZero(slope, n - 1, 0, 1, 0) : slope[0] > 0 ? 1 : 0;
      return isEmpty || (!isAtEnd && VekBernstein::Eval(line, n, cell.crest[end]) > noise);
    };
    if (!isInside(0) || !isInside(1)) continue;
    for (int i = 0; i < samples; ++i) {
      const double s = VekBernstein::LobattoPoint(samples, i);
      double jet[3];
      VekBernstein::GetShares(degree[1 - d], s, shares);
      for (int k = 0; k <= n; ++k) {
        line[k] = 0;
        for (int j = 0; j <= degree[1 - d]; ++j) line[k] += side * shares[j] * b[k * step + j * next];
      }
      VekBernstein::EvalTwoDerivatives(line, n, std::lerp(cell.crest[0], cell.crest[1], s), jet);
      values[i] = jet[0], slopes[i] = jet[1];
    }
    VekBernstein::Interpolate(values, nullptr, samples, line);
    if (isEmpty) {
      VekBernstein::Interpolate(slopes, nullptr, samples, slope);
      const double steep = VekBernstein::LargestOf(slope, samples - 1),
                   bend = n * (n - 1) * std::min(std::abs(least), std::abs(most));
      if (*std::max_element(line, line + samples) + steep * steep / (2 * bend) <= shallow) return true;
      continue;
    }
    if (*std::min_element(line, line + samples) <= noise) continue;
    // The strip is one part from end to end.
    cell.across = d;
    const size_t f = static_cast<size_t>(d), a = 1 - f;
    int parts[2];
    for (const int end : {0, 1}) {
      const Side& side = *cell.sides[d == 0 ? 2 * end : 3 - 2 * end];
      size_t part = 0;
      while (part < side.roots.size() && !cell.IsBehindCrest(roots_[static_cast<size_t>(side.roots[part])].x)) ++part;
      parts[end] = side.parts[part];
    }
    if (GetSign(parts[0]) != side || GetSign(parts[1]) != side) {  // at one end it is too shallow to count
      cell.across = -1;
      continue;
    }
    Unite(parts[0], parts[1]);
    for (const double s : {0.09, 0.37, 0.63, 0.91}) {
      Place x;
      x[a] = std::lerp(cell.low[a], cell.high[a], s);
      x[f] = std::lerp(cell.low[f], cell.high[f], cell.GetCrest(x[a]));
      Sample(parts[0], x, heights_.Eval(x));
    }
    return true;
  }
  return false;
}

// A crest that was typed dips under the plane and comes out again. Where a line crosses it, a dip opens there into all
// that lies beyond. So that line leads on across the mouth, and what is behind counts as a part that cannot be seen.
void VekSectionLines::CloseBays() {
  const auto getX = [&](int root) -> const Place& { return roots_[static_cast<size_t>(root)].x; };
  // The middle of a strip that cannot be seen, from its shore: there the surface comes back to the plane on one hand
  // before it has left it on the other.
  const auto findStrip = [&](const Place& x, const Place& way) -> std::optional<Place> {
    constexpr double kGrowth = 1.2, kWidest = 1e4;  // times as wide as narrow ones
    Place along, across;
    if (!heights_.GetSteps(x, way, along, across)) return std::nullopt;
    const auto eval = [&](double s) {
      const Place there = heights_.GoOnBehindSeam(x, across, s);
      return heights_.IsInside(there) ? heights_.Eval(there) : HUGE_VAL;
    };
    for (double s = heights_.GetNarrow(); s <= kWidest * heights_.GetNarrow(); s *= kGrowth) {
      const double left = eval(s), right = eval(-s);
      if (std::max(std::abs(left), std::abs(right)) > resolution_) break;
      if (left * right > 0) return heights_.GoOnBehindSeam(x, across, eval(0.5 * s) * left < 0 ? 0.5 * s : -0.5 * s);
    }
    return std::nullopt;
  };
  const auto getNext = [&](int root, int last, bool isShore) {
    for (const int rank : roots_[static_cast<size_t>(root)].chords)
      if (rank >= 0 && rank != last && chords_[static_cast<size_t>(rank)].strip.has_value() == isShore && IsTold(rank))
        return rank;
    return -1;
  };
  const auto walk = [&](int root, bool isShore, const auto& visit) {  // along a line, until that changes
    int at = root;
    for (int rank = getNext(at, -1, isShore); rank >= 0; rank = getNext(at, rank, isShore)) {
      Chord& chord = chords_[static_cast<size_t>(rank)];
      at = chord.ends[chord.ends[0] == at ? 1 : 0];
      if (!visit(chord, at) || at == root) return;
    }
  };
  for (size_t i = 0; i < chords_.size(); ++i) {
    if (!IsTold(static_cast<int>(i))) continue;
    Chord& chord = chords_[i];
    const Place &from = getX(chord.ends[0]), &to = getX(chord.ends[1]),
                x = chord.places.empty() ? VekLerp(from, to, 0.5) : chord.places[chord.places.size() / 2];
    chord.strip = findStrip(x, heights_.GetWay(from, to, x));
  }
  struct Mouth {
    int root;
    VekMathPoint point;
    const Mouth* other = nullptr;  // on the other shore
  };
  const auto isMouth = [&](int root) { return getNext(root, -1, true) >= 0 && getNext(root, -1, false) >= 0; };
  std::vector<Mouth> mouths;
  for (int root = 0; root < static_cast<int>(roots_.size()); ++root) {
    if (!isMouth(root)) continue;
    constexpr double kShort = 8;  // times as long as the strip is wide: around a tip, and at a border
    const Place strip = *chords_[static_cast<size_t>(getNext(root, -1, true))].strip;
    const double most = kShort * std::max(heights_.GetLength(getX(root), strip), heights_.GetNarrow());
    std::vector<Chord*> rest;
    walk(root, false, [&](Chord& chord, int at) {
      rest.push_back(&chord);
      if (heights_.GetLength(getX(root), getX(at)) > most || !heights_.KeepsWithin(resolution_, getX(root), getX(at)))
        rest.clear();
      return !rest.empty();
    });
    for (Chord* const chord : rest) chord->strip = strip;
    if (rest.empty()) mouths.push_back({root, heights_.EvalPoint(getX(root))});
  }
  std::erase_if(mouths, [&](const Mouth& mouth) { return !isMouth(mouth.root); });
  const auto findNearest = [&](const Mouth& mouth) -> const Mouth& {
    return *std::ranges::min_element(mouths, {}, [&](const Mouth& other) {
      return &other == &mouth ? HUGE_VAL : mouth.point.DistanceTo(other.point);
    });
  };
  const auto getWay = [&](const Mouth& mouth, const Mouth& other, bool isShore, double most) {  // away from both
    VekMathVector way;
    walk(mouth.root, isShore, [&](Chord&, int at) {
      way = at == other.root ? VekMathVector() : heights_.EvalPoint(getX(at)) - mouth.point;
      return at != other.root && way.Norm() <= most;
    });
    return way;
  };
  for (Mouth& mouth : mouths) {
    constexpr double kFar = 6;  // times as far as between them
    const Mouth& other = findNearest(mouth);
    const double width = mouth.point.DistanceTo(other.point), far = kFar * width;
    if (&findNearest(other) == &mouth && getWay(mouth, other, true, width).Norm() > width &&
        getWay(mouth, other, false, far) * getWay(other, mouth, false, far) < 0)
      mouth.other = &other;
  }
  for (const Mouth& mouth : mouths) {  // lines that cross are no shores
    double depth = 0;
    std::vector<int> shore = {mouth.root};
    walk(mouth.root, true, [&](const Chord& chord, int at) {
      depth = std::max(depth, std::abs(heights_.Eval(*chord.strip)));
      return shore.push_back(at), true;
    });
    if (std::ranges::any_of(shore, [&](int root) { return IsAtCrossing(root, depth); }))
      walk(mouth.root, true, [](Chord& chord, int) { return chord.strip.reset(), true; });
  }
  for (bool isSound = false; !isSound;) {  // a strip that goes on beyond a mouth is seen as a whole
    isSound = true;
    for (const Mouth& mouth : mouths)
      if (isMouth(mouth.root) && !(mouth.other && isMouth(mouth.other->root)))
        walk(mouth.root, true, [&](Chord& chord, int) { return chord.strip.reset(), isSound = false, true; });
  }
  for (const Mouth& mouth : mouths) {
    if (!isMouth(mouth.root) || mouth.other < &mouth) continue;
    for (const int root : {mouth.root, mouth.other->root})
      roots_[static_cast<size_t>(root)].node = static_cast<int>(nodes_.size());
    nodes_.push_back({heights_.GetBetween(getX(mouth.root), getX(mouth.other->root), 0.5)});
    mouths_.push_back({nodes_.back().x, mouth.point.DistanceTo(mouth.other->point)});
  }
  for (const Mouth& mouth : mouths) {
    const auto known = static_cast<long>(dips_.size());
    walk(mouth.root, true, [&](Chord& chord, int) {
      dips_.insert(dips_.begin() + known, *chord.strip);  // it is known best far inside
      return chord.isHidden = true;
    });
  }
}
