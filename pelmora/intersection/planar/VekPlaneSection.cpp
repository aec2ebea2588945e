#include "VekPlaneSection.h"

#include <algorithm>

bool VekPlaneSection::IsInside(double t, const Bounds& bounds) const {
  double values[3];
  Eval(t, values, nullptr);
  for (int k = 0; k < 3; ++k)
    if (!(values[k] >= bounds.low[k] - bounds.margin[k] && values[k] <= bounds.high[k] + bounds.margin[k]))
      return false;
  return true;
}

VekPlaneSection::Parts VekPlaneSection::FindParts(double low, double high, const Bounds& bounds) const {
  std::vector<double> cuts = {low, high};
  FindCuts(low, high, bounds, cuts);
  std::sort(cuts.begin(), cuts.end());
  Parts parts;
  for (size_t i = 0; i + 1 < cuts.size(); ++i) {
    if (!(cuts[i] < cuts[i + 1]) || !IsInside(0.5 * (cuts[i] + cuts[i + 1]), bounds)) continue;
    if (!parts.stretches.empty() && parts.stretches.back().end == cuts[i])
      parts.stretches.back().end = cuts[i + 1];
    else
      parts.stretches.push_back({cuts[i], cuts[i + 1]});
  }
  for (const double cut : cuts) {
    const double same = 1e-12 * (high - low);
    const bool isKnown = std::any_of(parts.stretches.begin(), parts.stretches.end(),
                                     [&](const Stretch& s) { return cut >= s.start - same && cut <= s.end + same; }) ||
                         (!parts.touches.empty() && cut - parts.touches.back() <= same);
    if (!isKnown && IsInside(cut, bounds)) parts.touches.push_back(cut);
  }
  return parts;
}
