#pragma once

#include <vector>

#include "VekMathAttribute.h"

class VekMathIntervalND;

// Lets a march go on outside its base domain: until every support has left its own part of it, or the border of the
// wide domain is reached. The leading groups of unknowns are the supports; the remaining ones never keep a march alive,
// yet their wide interval bounds it. Everything given is copied.
class PELMORA_EXPORT VekMathAttrMultipleDomain : public VekMathAttribute {
 public:
  // nbSupports is clamped to the number of groups. `flags` holds one switch per support: only flagged supports must
  // have left; without flags all of them must.
  VekMathAttrMultipleDomain(int nbGroups, const int* sizes, int nbSupports, const VekMathIntervalND& wide,
                            const int* flags = nullptr);
  VekMathAttrMultipleDomain(int nbGroups, const int* sizes, int nbSupports, const VekMathIntervalND* wide,
                            const int* flags = nullptr);

  int GetNumberOfGroups() const { return static_cast<int>(sizes_.size()); }
  int GetSize(int group) const { return sizes_[static_cast<size_t>(group)]; }
  int GetNumberOfSupports() const { return nbSupports_; }
  bool MustLeave(int support) const { return flags_[static_cast<size_t>(support)] != 0; }
  int GetDimension() const { return static_cast<int>(bounds_.size() / 2); }  // 0 when no wide domain was given
  double GetMin(int unknown) const { return bounds_[static_cast<size_t>(2 * unknown)]; }
  double GetMax(int unknown) const { return bounds_[static_cast<size_t>(2 * unknown + 1)]; }

 private:
  std::vector<int> sizes_;
  int nbSupports_;
  std::vector<int> flags_;
  std::vector<double> bounds_;
};
