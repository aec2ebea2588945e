#pragma once

#include <atomic>
#include <vector>

#include "PelmoraExport.h"

// The patches of a surface in one direction. Immutable: a surface that grows gets a new one.
struct VekSurPatchAxis {
  std::vector<double> ends;  // low end of the first patch, then the high end of each; empty: one patch, local = global
  int first = 1;             // number of the first patch: 1, less after patches were added at the low side
  std::vector<int> hints;    // patch index at which the search of a value starts, by even cells of the range
  double hintsPerUnit = 0;

  VekSurPatchAxis() = default;
  PELMORA_EXPORT VekSurPatchAxis(std::vector<double> patchEnds, int firstPatch);
  int GetCount() const { return ends.size() < 3 ? 1 : static_cast<int>(ends.size()) - 1; }
  int GetLast() const { return first + GetCount() - 1; }
  int Clamp(int patch) const { return patch < first ? first : patch > GetLast() ? GetLast() : patch; }
  // Patch that holds a value: an inner end belongs to the patch that starts there, values outside to the nearest one.
  PELMORA_EXPORT int Locate(double value) const;
  double GetLow(int patch) const { return ends.size() < 3 ? 0 : ends[static_cast<size_t>(Clamp(patch) - first)]; }
};

// The identity of one parametrisation. Parameters and limits of a surface carry its address; a wrapping surface shares
// the one of its basic surface. It has the patches, and so can locate values; it lives as long as its surface, and its
// address is not used again while the factory lives.
class PELMORA_EXPORT VekSurParamReference {
 public:
  VekSurParamReference() = default;
  VekSurParamReference(const VekSurParamReference&) = delete;
  VekSurParamReference& operator=(const VekSurParamReference&) = delete;

  // Null: one patch, number 1, whose local values are the global ones.
  const VekSurPatchAxis* GetAxisU() const { return u_.load(std::memory_order_acquire); }
  const VekSurPatchAxis* GetAxisV() const { return v_.load(std::memory_order_acquire); }
  void Locate(double u, double v, int& patchU, int& patchV) const {
    const VekSurPatchAxis *const axisU = GetAxisU(), *const axisV = GetAxisV();
    patchU = axisU ? axisU->Locate(u) : 1;
    patchV = axisV ? axisV->Locate(v) : 1;
  }
  double GetLowU(int patch) const { return GetAxisU() ? GetAxisU()->GetLow(patch) : 0; }
  double GetLowV(int patch) const { return GetAxisV() ? GetAxisV()->GetLow(patch) : 0; }

  // For the surface that owns the reference; the axes stay the surface's.
  void SetAxes(const VekSurPatchAxis* u, const VekSurPatchAxis* v) {
    u_.store(u, std::memory_order_release);
    v_.store(v, std::memory_order_release);
  }

 private:
  std::atomic<const VekSurPatchAxis*> u_{nullptr}, v_{nullptr};
};
