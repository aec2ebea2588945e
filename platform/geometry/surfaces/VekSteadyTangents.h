#pragma once

#include <memory>
#include <vector>

#include "VekNurbsPatches.h"
#include "VekPolynomialArcs.h"

class VekSurface;
class VekRevolutionSurface;
struct VekBSpline;

// The tangents of a surface that stands still on borders of its patches, as in corners that are made by equal control
// points. There the tangent across the border vanishes like a power of the distance, however high. Here it is without
// that power: it keeps its direction up to the border, so that the normal and its derivatives follow from it
// everywhere. So do the tangents round a pole in such a patch.
//
// Known for polynomial B-spline surfaces, and for extruded and turned B-spline curves. Immutable.
class VekSteadyTangents {
 public:
  // Null where a basic surface needs none, or is of another kind.
  static std::shared_ptr<const VekSteadyTangents> Create(const VekSurface& basic);

  // Whether the tangent along u (k = 0) or v vanishes on a border of a patch, and is known without its power.
  bool StandsStill(int k, int i, int j) const {
    return along_[k].IsSteady(k == 0 ? i : j) || round_[k].IsSteady(k == 0 ? j : i);
  }
  // The Taylor coefficients, up to order 5, of a surface that has the steady tangent along u (k = 0) or v, and nothing
  // else in common with this one; only where a patch stands still.
  void EvalJet(int k, int i, int j, double u, double v, int order, double* jet) const;
  void EvalJet(int k, int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const;  // enclosures
  // The unit normal with its derivatives up to order 4 in a patch that stands still. False in others. `known`: the jet
  // of the surface to the next order, or null.
  bool EvalNormal(const VekSurface& surface, int i, int j, double u, double v, int order, double* normal,
                  const double* known = nullptr) const;

 private:
  struct Along {
    std::vector<bool> isSteady;  // by patch
    int first = 1;               // number of the first one
    std::unique_ptr<const VekNurbsPatches> patches;
    bool IsSteady(int patch) const;
  };
  template <class T>
  void EvalProfile(const VekPolynomialArcs& arcs, int arc, const T& u, const T& v, int order, T* jet) const;
  template <class T>
  void EvalAny(int k, int i, int j, const T& u, const T& v, int order, T* jet) const;

  Along along_[2];
  Along round_[2];  // round poles to which the other tangent leads: by patch along that one
  // Of a profile:
  std::unique_ptr<const VekPolynomialArcs> arcs_, roundArcs_;
  std::vector<double> starts_;
  const VekRevolutionSurface* turned_ = nullptr;
};
