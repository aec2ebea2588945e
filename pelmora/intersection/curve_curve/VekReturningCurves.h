#pragma once

#include <memory>

#include "VekCrvLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvLengths;
class VekCurve;

// Two curves that come back to where they were, as a wire bent to and fro or wound twice, may share several stretches
// between the same places. Then the ways along both tell which of their values belong together.
class VekReturningCurves {
 public:
  VekReturningCurves(VekSoftwareConfiguration* configuration, const VekCurve* const curves[2],
                     const VekCrvLimits limits[2], double tolerance);
  ~VekReturningCurves();

  // Returns whether both curves may come back. If not, a shared stretch is the only one between its ends. So it is for
  // one curve taken twice: it shares each part with itself alone.
  bool DoBoth() const { return doBoth_; }
  // Returns whether a pair of values lies on a shared stretch that runs from one pair of values to another.
  bool IsOn(const double ends[2][2], const double w[2]) const;
  // Returns whether two pairs of values are as far from each other on both curves, as those on a shared stretch are.
  bool AreEven(const double from[2], const double to[2]) const;
  // Returns whether they may be the ends of a shared stretch: places as far along both curves lie beside each other.
  // Some are asked, ever nearer to the ends, which costs little beside following thousands of arcs.
  bool MayRunTogether(const double from[2], const double to[2]) const;
  // Returns whether parts of both curves, from low to high values, meet only where a shared stretch joins them.
  bool LeadAlong(const double ends[2][2], const double low[2], const double high[2]) const;
  // Along one of the curves, from its start. May be asked of all curves.
  double GetWay(int side, double w) const;

 private:
  VekCrvLengths& GetLengths(int side) const;
  bool IsClosed(int side) const;

  const VekConfigurationRef configuration_;
  const VekCurve* const curves_[2];
  const VekCrvLimits limits_[2];
  const double tolerance_;
  const bool doBoth_;
  mutable std::unique_ptr<VekCrvLengths> lengths_[2];  // once they are asked for
};
