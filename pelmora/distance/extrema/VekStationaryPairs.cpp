#include "VekStationaryPairs.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "VekHoldsBetween.h"
#include "VekMathAnalyticFunctionXY.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"

namespace {

constexpr int kMostBoxes = 100000, kMostSteps = 30;
constexpr double kSmall = 1e-7;      // of the whole box: nothing more is learnt by halving
constexpr double kSame = 1e-9;       // of the whole box, between two finds of one place
constexpr size_t kMany = 200;        // boxes of one size, as only a line of places beside each other has
constexpr double kRounding = 1e-15;  // of a value
constexpr double kSlack = 1e-12;     // of the largest slope
constexpr double kSteady = 1e-12;    // change of the function that counts as none, for the square of the whole
constexpr double kFlat = 1e-3;       // of the bend across a valley: that along it
constexpr double kNoise = 1e-12;     // of the bend across a valley and the size of the whole: slopes are no more exact
constexpr double kSameInValley = 1e-5;  // of the whole box: so far rounding may move a place along a valley
constexpr double kSlim = 1. / 16;       // of the whole box: from then on a valley is followed

struct Box {
  double low[2], high[2];
};

class Search {
 public:
  Search(const VekMathAnalyticFunctionXY& f, const VekStationaryRange& range, bool leavesCorners)
      : f_(f), leavesCorners_(leavesCorners) {
    for (int k = 0; k < 2; ++k) {
      whole_.low[k] = range.low[k], whole_.high[k] = range.high[k];
      smooth_.low[k] = range.isSharp[k][0] ? range.low[k] : -HUGE_VAL;
      smooth_.high[k] = range.isSharp[k][1] ? range.high[k] : HUGE_VAL;
    }
  }

  // The largest boxes come first: where the curves run alongside there are too many of them, and pairs elsewhere are
  // found before the search gives up.
  std::vector<VekStationaryPair> Run() {
    std::deque<Box> waiting = {whole_};
    bool isAlongside = false;
    for (int count = 0; !waiting.empty() && count < kMostBoxes; ++count) {
      VekMathInterruption::Check();
      const Box box = waiting.front();
      waiting.pop_front();
      bool isValley = false;
      if (IsSettled(box, isValley)) continue;
      const double share[2] = {GetShare(box, 0), GetShare(box, 1)};
      const int k = share[0] >= share[1] ? 0 : 1;
      isAlongside = isAlongside || waiting.size() > kMany;
      if (isValley && isAlongside && share[k] <= kSlim) {
        if (!FollowValley(Widen(box))) unclear_.push_back(box);
        continue;
      }
      if (share[k] < kSmall) {
        unclear_.push_back(box);
        continue;
      }
      const double middle = 0.5 * (box.low[k] + box.high[k]);
      for (const bool isHigh : {false, true}) {
        waiting.push_back(box);
        (isHigh ? waiting.back().low : waiting.back().high)[k] = middle;
      }
    }
    unclear_.insert(unclear_.end(), waiting.begin(), waiting.end());
    AddUnclear();
    return found_;
  }

 private:
  double GetShare(const Box& box, int k) const { return (box.high[k] - box.low[k]) / (whole_.high[k] - whole_.low[k]); }
  double GetSize() const { return std::max(whole_.high[0] - whole_.low[0], whole_.high[1] - whole_.low[1]); }
  Box Widen(Box box) const {
    for (int k = 0; k < 2; ++k) {
      const double beside = VekStationaryRange::kBeside * (box.high[k] - box.low[k]);
      box.low[k] = std::max(box.low[k] - beside, smooth_.low[k]);
      box.high[k] = std::min(box.high[k] + beside, smooth_.high[k]);
    }
    return box;
  }
  // At a sharp high end, and nowhere before, the function has the next formula. An enclosure of both would hold any
  // slope, so that end is left out unless a place may lie right on it.
  Box LeaveCorners(Box box) {
    for (int k = 0; k < 2; ++k) {
      if (box.high[k] < smooth_.high[k]) continue;
      Box end = box;
      end.low[k] = end.high[k];
      if (VekMathInterval jet[3]; !MayBeStationary(end, 1, jet)) box.high[k] -= kRounding * std::fabs(box.high[k]);
    }
    return box;
  }
  bool MayBeStationary(const Box& box, int order, VekMathInterval* jet) {
    f_.EvalJet(VekMathInterval(box.low[0], box.high[0]), VekMathInterval(box.low[1], box.high[1]), order, jet);
    if (leavesCorners_ && slack_ == 0)
      for (int k = 1; k <= 2; ++k)
        slack_ = std::max({slack_, kSlack * std::fabs(jet[k].GetMin()), kSlack * std::fabs(jet[k].GetMax())});
    return jet[1].Contains(0, slack_) && jet[2].Contains(0, slack_);
  }
  // Whether the box needs no halving: it holds no place, or one that was found. The box goes to M - Y g + (1 - Y H)(B -
  // M) with the inverse Y of the second derivatives H in its middle M: all places lie there, and one place when that is
  // inside the box. `isValley`: the function hardly changes along one line through the box, and bends evenly across it.
  bool IsSettled(const Box& inner, bool& isValley) {
    constexpr double kEven = 0.25;
    const Box box = leavesCorners_ ? LeaveCorners(Widen(inner)) : Widen(inner);
    double middle[2], half[2];
    for (int k = 0; k < 2; ++k)
      middle[k] = 0.5 * (box.low[k] + box.high[k]), half[k] = 0.5 * (box.high[k] - box.low[k]);
    VekMathInterval jet[6];
    if (!MayBeStationary(box, 2, jet)) return true;
    double g[2], h[3];
    f_.Eval(middle[0], middle[1], VekEvalUpToSecond, nullptr, &g[0], &g[1], &h[0], &h[1], &h[2]);
    const double determinant = h[0] * h[2] - h[1] * h[1], trace = h[0] + h[2];
    const VekMathInterval& across = std::fabs(h[0]) >= std::fabs(h[2]) ? jet[3] : jet[5];
    isValley = std::fabs(determinant) <= kFlat * trace * trace && across.Length() <= kEven * std::fabs(trace);
    // Not where rounding of the slopes would move the image out of the box.
    const double share = std::min(GetShare(inner, 0), GetShare(inner, 1));
    if (!(std::fabs(determinant) * share > 1e-14 * (std::fabs(h[0] * h[2]) + h[1] * h[1]))) return false;
    // A place on a corner belongs to all boxes around it, on whichever side of it rounding moves the finds.
    const double blur = std::clamp(kNoise * trace * trace / std::fabs(determinant), kSame, kSameInValley);
    const double inverse[2][2] = {{h[2] / determinant, -h[1] / determinant}, {-h[1] / determinant, h[0] / determinant}};
    const VekMathInterval H[2][2] = {{jet[3], jet[4]}, {jet[4], jet[5]}};
    bool isInside = true;
    for (int i = 0; i < 2; ++i) {
      const double centre = middle[i] - inverse[i][0] * g[0] - inverse[i][1] * g[1];
      VekMathInterval image(centre, centre);
      for (int k = 0; k < 2; ++k) {
        const VekMathInterval rest =
            VekMathInterval(i == k, i == k) - (inverse[i][0] * H[0][k] + inverse[i][1] * H[1][k]);
        image = image + rest * VekMathInterval(-half[k], half[k]);
      }
      const double same = blur * (whole_.high[i] - whole_.low[i]);
      if (image.GetMin() > inner.high[i] + same || image.GetMax() < inner.low[i] - same) return true;
      isInside = isInside && image.GetMin() > box.low[i] && image.GetMax() < box.high[i];
    }
    if (!isInside) return false;
    VekStationaryPair place{middle[0], middle[1]};
    if (!Converge(place)) return false;
    Add(place, blur);
    return true;
  }

  // The place of a valley at a value of the unknown `along`, and the slope there. Returns false when it is not near.
  bool FindInValley(const Box& box, int along, double value, VekStationaryPair& place, double& slope) const {
    constexpr int kMostSteps = 8;
    constexpr double kArrived = 1e-9;  // of the box: the slope along a valley hardly depends on the place across
    const int across = 1 - along;
    const double width = box.high[across] - box.low[across];
    double x[2], g[2], h[3];
    x[along] = value, x[across] = 0.5 * (box.low[across] + box.high[across]);
    for (int step = 0; step < kMostSteps; ++step) {
      f_.Eval(x[0], x[1], VekEvalUpToSecond, nullptr, &g[0], &g[1], &h[0], &h[1], &h[2]);
      const double move = -g[across] / h[2 * across];
      x[across] += move;
      if (!(std::fabs(x[across] - 0.5 * (box.low[across] + box.high[across])) <= 2 * width)) return false;
      if (std::fabs(move) > kArrived * width) continue;
      place = {x[0], x[1]}, slope = g[along] + h[1] * move;
      return true;
    }
    return false;
  }

  struct Sample {
    double value, slope;  // along a valley
  };
  // The first sample from `i` on at which the slope has another sign than before. Where both are flat, rounding
  // decides.
  static size_t FindChange(const std::vector<Sample>& samples, double noise, size_t i = 1) {
    const auto isFlat = [&](size_t k) { return std::fabs(samples[k].slope) <= noise; };
    while (i < samples.size() && (samples[i - 1].slope * samples[i].slope > 0 || (isFlat(i - 1) && isFlat(i)))) ++i;
    return i;
  }

  // Adds the places of a small box where the slope along the valley changes its sign. Returns false where it vanishes
  // all along, inside the box.
  bool FollowValley(const Box& box) {
    const double middle[2] = {0.5 * (box.low[0] + box.high[0]), 0.5 * (box.low[1] + box.high[1])};
    double g[2], h[3];
    f_.Eval(middle[0], middle[1], VekEvalUpToSecond, nullptr, &g[0], &g[1], &h[0], &h[1], &h[2]);
    const double bend = std::fabs(h[0] + h[2]), widths[2] = {box.high[0] - box.low[0], box.high[1] - box.low[1]};
    // The valley leaves the box at the ends of this unknown.
    const int along =
        std::fabs(h[2]) > kFlat * bend && std::fabs(h[1]) * widths[0] < std::fabs(h[2]) * widths[1] ? 0 : 1;
    const double noise = kNoise * bend * (whole_.high[along] - whole_.low[along]);
    std::vector<Sample> samples;
    bool isInside = false;
    const auto take = [&](double value) {
      VekStationaryPair place;
      double slope;
      if (!FindInValley(box, along, value, place, slope)) return;
      samples.push_back({value, slope});
      isInside = isInside || IsInside(box, place);
    };
    for (const double value : {box.low[along], middle[along], box.high[along]}) take(value);
    const auto isFlat = [&](const Sample& sample) { return std::fabs(sample.slope) <= noise; };
    if (std::all_of(samples.begin(), samples.end(), isFlat)) return !isInside;
    const bool isFaint = std::all_of(samples.begin(), samples.end(), [&](const Sample& sample) {
      return sample.slope * sample.slope <= kSteady * widths[along] * widths[along] * bend;
    });
    const size_t known = inValleys_.size();
    if (samples.size() == 3) {
      // Where the slope turns back between the samples, it may vanish on both sides of the turn.
      const double rise = samples[2].slope - samples[0].slope,
                   turn = samples[2].slope + samples[0].slope - 2 * samples[1].slope, part = -0.25 * rise / turn;
      const std::vector<Sample> without = samples;
      if (std::fabs(part) < 0.5) take(middle[along] + part * widths[along]);
      std::sort(samples.begin(), samples.end(), [](const Sample& a, const Sample& b) { return a.value < b.value; });
      // Beside a place where the curves touch, a flat sample can hide the change of sign.
      if (FindChange(samples, noise) == samples.size()) samples = without;
    }
    for (size_t i = FindChange(samples, noise); i < samples.size(); i = FindChange(samples, noise, i + 1))
      AddBetween(box, along, samples[i - 1].value, samples[i - 1].slope, samples[i].value, samples[i].slope, noise);
    return inValleys_.size() > known || !isInside || !isFaint;
  }

  // The slopes at both values have different signs.
  void AddBetween(const Box& box, int along, double from, double low, double to, double high, double noise) {
    constexpr int kMostSteps = 50;
    constexpr double kExact = 0.01;  // of the noise
    VekStationaryPair place;
    double now = HUGE_VAL;
    for (int step = 0; step < kMostSteps && std::fabs(now) > kExact * noise; ++step) {
      const double at = step % 2 == 1 ? 0.5 * (from + to) : from + (to - from) * low / (low - high);
      if (!FindInValley(box, along, at, place, now)) return;
      const bool isLow = (now > 0) == (low > 0);
      (isLow ? from : to) = at, (isLow ? low : high) = now;
    }
    if (VekStationaryPair better = place; Converge(better) && IsNear(better, place, kSlim)) place = better;
    // Where the slope is that small, rounding moves a place: finds with nothing but such slopes between them are one.
    const auto isSame = [&](const VekStationaryPair& known) {
      if (!IsNear(known, place, kSlim)) return false;
      if (IsNear(known, place, kSameInValley)) return true;
      const double start = along == 0 ? known.x : known.y, end = along == 0 ? place.x : place.y;
      return VekHoldsBetween([&](double share) {
        VekStationaryPair between;
        double slope;
        return FindInValley(box, along, std::lerp(start, end, share), between, slope) && std::fabs(slope) <= noise;
      });
    };
    if (!IsInside(box, place) || std::any_of(found_.begin(), found_.end(), isSame)) return;
    const VekStationaryPair inside = {std::clamp(place.x, whole_.low[0], whole_.high[0]),
                                      std::clamp(place.y, whole_.low[1], whole_.high[1])};
    if (!IsNear(inside, place, kSameInValley)) return;
    Add(inside, kSameInValley);
    inValleys_.push_back(inside);
  }

  static bool IsInside(const Box& box, const VekStationaryPair& place) {
    return place.x >= box.low[0] && place.x <= box.high[0] && place.y >= box.low[1] && place.y <= box.high[1];
  }

  bool Converge(VekStationaryPair& place) const {
    double last = HUGE_VAL;
    for (int step = 0; step < kMostSteps; ++step) {
      double g[2], h[3];
      f_.Eval(place.x, place.y, VekEvalUpToSecond, nullptr, &g[0], &g[1], &h[0], &h[1], &h[2]);
      const double determinant = h[0] * h[2] - h[1] * h[1];
      if (determinant == 0) return false;
      const double dx = (h[1] * g[1] - h[2] * g[0]) / determinant, dy = (h[1] * g[0] - h[0] * g[1]) / determinant;
      place.x += dx, place.y += dy;
      const double size =
          std::max(std::fabs(dx) / (whole_.high[0] - whole_.low[0]), std::fabs(dy) / (whole_.high[1] - whole_.low[1]));
      if (size <= 1e-15 || (size < 1e-10 && size >= 0.5 * last)) return true;
      last = size;
    }
    return false;
  }

  bool IsNear(const VekStationaryPair& a, const VekStationaryPair& b, double share) const {
    return std::fabs(a.x - b.x) <= share * (whole_.high[0] - whole_.low[0]) &&
           std::fabs(a.y - b.y) <= share * (whole_.high[1] - whole_.low[1]);
  }

  void Add(VekStationaryPair place, double blur = kSame) {
    double* const at[2] = {&place.x, &place.y};
    for (int k = 0; k < 2; ++k) {
      const double same = blur * (whole_.high[k] - whole_.low[k]);
      if (*at[k] < whole_.low[k] - same || *at[k] > whole_.high[k] + same) return;
      if (*at[k] < whole_.low[k] + same) *at[k] = whole_.low[k];
      if (*at[k] > whole_.high[k] - same) *at[k] = whole_.high[k];
    }
    if (std::none_of(found_.begin(), found_.end(), [&](const auto& known) { return IsNear(known, place, blur); }))
      found_.push_back(place);
  }

  // Goes to where the slopes vanish, by the shortest way where that is a line. Returns false when they do not vanish.
  bool Settle(VekStationaryPair& place, const Box& box) const {
    constexpr double kLine = 1e-9;
    const double size = GetSize();
    double change = HUGE_VAL;
    for (int step = 0; step < kMostSteps && change > 0; ++step) {
      double g[2], h[3];
      f_.Eval(place.x, place.y, VekEvalUpToSecond, nullptr, &g[0], &g[1], &h[0], &h[1], &h[2]);
      const double determinant = h[0] * h[2] - h[1] * h[1], trace = h[0] + h[2];
      double dx, dy;
      if (std::fabs(determinant) > kLine * trace * trace) {
        dx = (h[1] * g[1] - h[2] * g[0]) / determinant, dy = (h[1] * g[0] - h[0] * g[1]) / determinant;
      } else if (trace == 0) {
        return false;
      } else {
        dx = -(h[0] * g[0] + h[1] * g[1]) / (trace * trace), dy = -(h[1] * g[0] + h[2] * g[1]) / (trace * trace);
      }
      change = std::fabs(g[0] * dx) + std::fabs(g[1] * dy);
      place.x = std::clamp(place.x + dx, box.low[0], box.high[0]);
      place.y = std::clamp(place.y + dy, box.low[1], box.high[1]);
    }
    return change <= kSteady * size * size;
  }

  // Boxes beside each other stand for one place. Where they form a line the distance stays the same, and one place of
  // it is given.
  void AddUnclear() {
    constexpr double kGap = 1e-4;  // of the whole box
    std::sort(unclear_.begin(), unclear_.end(), [](const Box& a, const Box& b) { return a.low[0] < b.low[0]; });
    std::vector<Box> groups;
    for (const Box& box : unclear_) {
      Box all = box;
      for (size_t i = groups.size(); i-- > 0;) {
        bool isApart = false;
        for (int k = 0; k < 2; ++k) {
          const double beside = std::max(VekStationaryRange::kBeside * (box.high[k] - box.low[k]),
                                         kGap * (whole_.high[k] - whole_.low[k]));
          isApart = isApart || all.low[k] > groups[i].high[k] + beside || all.high[k] < groups[i].low[k] - beside;
        }
        if (isApart) continue;
        for (int k = 0; k < 2; ++k)
          all.low[k] = std::min(all.low[k], groups[i].low[k]), all.high[k] = std::max(all.high[k], groups[i].high[k]);
        groups.erase(groups.begin() + static_cast<long>(i));
        i = groups.size();
      }
      groups.push_back(all);
    }
    for (const Box& group : groups) {
      VekStationaryPair place{0.5 * (group.low[0] + group.high[0]), 0.5 * (group.low[1] + group.high[1])};
      if (std::none_of(inValleys_.begin(), inValleys_.end(),
                       [&](const auto& known) { return IsInside(group, known); }) &&
          Settle(place, group))
        Add(place);
    }
    AddFurtherLines();
  }

  // Slanting lines beside each other form one group, as those of the nearest and of the farthest pairs of coaxial
  // circles. They differ in the value of the function.
  void AddFurtherLines() {
    constexpr size_t kMostTries = 100;
    constexpr double kOther = 1e-6;  // of how much the function changes over the whole box
    const size_t step = 1 + unclear_.size() / kMostTries;
    for (size_t i = 0; i < unclear_.size(); i += step) {
      const Box& box = unclear_[i];
      VekStationaryPair place{0.5 * (box.low[0] + box.high[0]), 0.5 * (box.low[1] + box.high[1])};
      // A line may touch the range at a corner only.
      if (box.low[0] <= whole_.low[0] || box.low[1] <= whole_.low[1] || box.high[0] >= whole_.high[0] ||
          box.high[1] >= whole_.high[1] || !Settle(place, box))
        continue;
      double value, g[2], h[3], change = 0;
      f_.Eval(place.x, place.y, VekEvalUpToSecond, &value, &g[0], &g[1], &h[0], &h[1], &h[2]);
      for (int k = 0; k < 2; ++k) change += std::fabs(h[2 * k]) * std::pow(whole_.high[k] - whole_.low[k], 2);
      if (std::none_of(found_.begin(), found_.end(), [&](const VekStationaryPair& known) {
            return std::fabs(f_.Eval(known.x, known.y) - value) <= kOther * change;
          }))
        Add(place);
    }
  }

  const VekMathAnalyticFunctionXY& f_;
  Box whole_, smooth_;  // no derivative jumps in the second one
  const bool leavesCorners_;
  double slack_ = 0;  // slopes below it may vanish at the end that was left out
  std::vector<VekStationaryPair> found_;
  std::vector<Box> unclear_;
  std::vector<VekStationaryPair> inValleys_;  // those of the found ones
};

bool IsAtCorner(const VekStationaryPair& place, const VekStationaryRange& range) {
  constexpr double kAtEnd = 1e-6;  // of the range
  const double at[2] = {place.x, place.y};
  bool isAtCorner = false;
  for (int k = 0; k < 2; ++k) {
    const double beside = kAtEnd * (range.high[k] - range.low[k]);
    isAtCorner = isAtCorner || (range.isSharp[k][0] && at[k] < range.low[k] + beside) ||
                 (range.isSharp[k][1] && at[k] > range.high[k] - beside);
  }
  return isAtCorner;
}

}  // namespace

std::vector<VekStationaryPair> VekFindStationaryPairs(const VekMathAnalyticFunctionXY& f,
                                                      const VekStationaryRange& range) {
  if (!(range.low[0] < range.high[0] && range.low[1] < range.high[1])) return {};
  if (!range.mayBeLine) {
    // The fast way. The full search determines the order of several places, and on which side of a corner one stands.
    const std::vector<VekStationaryPair> found = Search(f, range, true).Run();
    if (found.empty() || (found.size() == 1 && !IsAtCorner(found[0], range))) return found;
  }
  return Search(f, range, false).Run();
}
