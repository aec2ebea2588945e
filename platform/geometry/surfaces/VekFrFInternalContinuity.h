#pragma once

#include "VekOzmVirtual.h"

class VekFrFNurbsBipar;

// The largest jump of the normal across one knot line of a NURBS surface.
class PELMORA_EXPORT VekFrFInternalContinuity : public VekOzmVirtual {
 public:
  VekFrFInternalContinuity(const VekFrFNurbsBipar* surface, int samplesU, int samplesV, double tolerance,
                           const double angles[2], const double gaps[2]);
  int Run(int direction, double knot);  // 0 continuous within the angles and gaps given, 1 not, 2 no such knot
  double GetMaxAngle() const { return maxAngle_; }
  double GetMaxGap() const { return maxGap_; }

 private:
  const VekFrFNurbsBipar* surface_;
  int samples_[2];
  double tolerance_, angles_[2], gaps_[2], maxAngle_ = 0, maxGap_ = 0;
};
