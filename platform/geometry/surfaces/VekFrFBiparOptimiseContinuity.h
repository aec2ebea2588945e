#pragma once

#include "VekOzmVirtual.h"

class VekFrFNurbsBipar;

// Makes a NURBS surface continuous to an order across its inner knots by the smallest change of the control rows around
// each knot.
class PELMORA_EXPORT VekFrFBiparOptimiseContinuity : public VekOzmVirtual {
 public:
  virtual void SetObjective(int order) = 0;
  virtual void SetOption(int option) = 0;
  virtual void SetSampling(int u, int v) = 0;
  virtual int Run() = 0;                      // 0 done, else the budget does not suffice
  virtual VekFrFNurbsBipar* GetResult() = 0;  // new; the caller owns it
  virtual double GetDeformation() const = 0;
};

// `budget` is the largest distance by which points may move. The surface is borrowed; the caller deletes the optimiser.
PELMORA_EXPORT VekFrFBiparOptimiseContinuity* CreateBiparOptimiseContinuity(VekFrFNurbsBipar* surface, double budget);
