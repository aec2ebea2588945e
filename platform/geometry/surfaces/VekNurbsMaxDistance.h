#pragma once

#include "VekOzmVirtual.h"

class VekFrFNurbsBipar;
class VekFrFNurbsMultiForm;
class VekMathNurbsBipar;
class VekMathNurbsMultiForm;

// The largest distance between two curves or two surfaces at equal parameters, from samples of which the best are
// refined. In sliding mode each point is measured to the nearest one of the other, which is never more.
class PELMORA_EXPORT VekNurbsMaxDistance : public VekOzmVirtual {
 public:
  VekNurbsMaxDistance(const VekFrFNurbsMultiForm* first, int mode);
  VekNurbsMaxDistance(const VekFrFNurbsBipar* first, int mode);
  void SetIsoparametricalMaxDistanceComputation(const VekMathNurbsMultiForm* second, int samplesPerArc, int, int);
  void SetIsoparametricalMaxDistanceComputation(const VekMathNurbsBipar* second, int samplesPerArc, int, int);
  void SetSlidingConvergenceMode(int on) { sliding_ = on; }
  void SetMaximumDeviation(double deviation, int stops);  // with `stops`, ends as soon as a larger distance is met
  int Run();                                              // 0 done
  double GetMaxDistance() const { return distance_; }

 private:
  const VekMathNurbsMultiForm *firstForm_ = nullptr, *secondForm_ = nullptr;
  const VekMathNurbsBipar *first_ = nullptr, *second_ = nullptr;
  int samples_ = 5, sliding_ = 0, stops_ = 0;
  double deviation_ = 0, distance_ = 0;
};
