#pragma once

#include <optional>
#include <vector>

class VekSurSurPair;

// Two surfaces that are parts of one canonical surface, with one axis: each parameter of one follows from the same
// parameter of the other. So what they share are rectangles of both parameter planes, and lines where they only adjoin.
class VekSharedSheet {
 public:
  // Nothing for other surfaces, for those that cross, and for parts that have no place in common. `near`: what is
  // narrower has no width, in resolutions.
  static std::optional<VekSharedSheet> Find(const VekSurSurPair& pair, double near = 1);

  // The same for copies of any surface, within the resolution of each other wherever their parameters are equal.
  // Nothing for parts that only adjoin or hardly overlap.
  static std::optional<VekSharedSheet> FindCopy(const VekSurSurPair& pair);

  // A range of a parameter that both surfaces hold, by its ends on either one. Without width where they only adjoin.
  struct Stretch {
    double ends[2][2];  // by the surface; both run the same way
    bool hasWidth;
  };
  const std::vector<Stretch>& GetStretches(int parameter) const { return stretches_[parameter]; }  // 0 or 1

 private:
  bool FindStretches(const VekSurSurPair& pair, int parameter, double factor, double shift, double period, double near);
  bool IsOne(const VekSurSurPair& pair) const;

  std::vector<Stretch> stretches_[2];
};
