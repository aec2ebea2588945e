#pragma once

#include <vector>

#include "VekBasicTypes.h"
#include "VekOzmVirtual.h"

class VekFrFNurbsBipar;
class VekFrFNurbsMultiForm;

// Gives NURBS data one degree and one knot vector, without moving anything: domains become equal by an affine map,
// knots closer than the tolerance become one. The objects are changed in place and stay the caller's.
class PELMORA_EXPORT VekFrFHomogenization : public VekOzmVirtual {
 public:
  VekFrFHomogenization(VekFrFNurbsMultiForm* a, VekFrFNurbsMultiForm* b, VekSkillValue skill);
  VekFrFHomogenization(VekFrFNurbsBipar** bipars, int n, int direction, VekSkillValue skill);
  void SetTolerance(double tolerance) { tolerance_ = tolerance; }  // between knots, relative to the domain
  int Compute(int mode = 1);                                       // 0 done

 private:
  VekFrFNurbsMultiForm* forms_[2] = {nullptr, nullptr};
  std::vector<VekFrFNurbsBipar*> bipars_;
  int direction_ = 1;
  double tolerance_ = 1e-9;
};
