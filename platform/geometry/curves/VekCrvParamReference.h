#pragma once

#include <atomic>

#include "PelmoraExport.h"

class VekKnotVector;

// Identity of one curve's parametrisation: parameters of the same reference may be compared and mixed. It knows the
// curve's knots, so it locates global values. Compared by address; it lives inside its curve, whose place in memory is
// not given away while the container is open. An edge curve uses the one of its reference curve.
class PELMORA_EXPORT VekCrvParamReference {
 public:
  VekCrvParamReference() = default;
  VekCrvParamReference(const VekCrvParamReference&) = delete;
  VekCrvParamReference& operator=(const VekCrvParamReference&) = delete;

  // The arc that holds a global value, and the value counted from the start of that arc. An inner knot belongs to the
  // arc that starts there, a value outside to the nearest end arc. Without knots: arc 1, local value = global value.
  void Locate(double global, int& arc, double& local) const;
  double GetGlobalParam(double local, int arc) const;

  // The knots are borrowed and must outlive their use here; null for a curve of one arc.
  void SetKnotVector(const VekKnotVector* knots) { knots_.store(knots, std::memory_order_release); }
  const VekKnotVector* GetKnotVector() const { return knots_.load(std::memory_order_acquire); }

 private:
  std::atomic<const VekKnotVector*> knots_{nullptr};
};
