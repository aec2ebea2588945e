#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VekCrvParam.h"

class VekBlendSides;
class VekConnectEquation;
class VekEdgeCurve;
class VekEdgeSection;
class VekMathIntervalND;
class VekPCurve;
class VekSoftwareConfiguration;
class VekTolerance;

// The description of blends of a kind that grow out of an edge.
struct VekEdgeStartKind {
  double reach;                                                                    // from the supports, about
  std::function<std::unique_ptr<VekConnectEquation>(double part)> createEquation;  // for a part, up to 1, of the size
  std::function<void(double*)> complete;  // finds all unknowns near a place that is known by both contacts
};

// Finds sections of a blend beside a place where two surfaces meet: there it grows from nothing to its size. Borrows
// all that it is made of but the kind.
class VekEdgeStart {
 public:
  VekEdgeStart(VekEdgeStartKind kind, const VekBlendSides& sides, const VekMathIntervalND& domain,
               const VekTolerance& tolerance);

  // Where to begin on a common edge, whose curves on both supports are given: at the named place, unless the supports
  // go on in each other there. Then in the middle of a stretch where they don't, the nearest one first.
  static std::vector<VekCrvParam> FindSharpPlaces(const VekEdgeCurve& common, const VekCrvParam& named,
                                                  const VekPCurve* const* edge, VekSoftwareConfiguration* configuration,
                                                  const VekTolerance& tolerance);

  // All unknowns of the section through a place of an edge, which is given on both supports. `directions`, four values
  // or null, lead from the edge into the blend wanted. False when no blend of the size grows out of the edge there.
  bool GrowFromEdge(const VekPCurve* const* edge, const VekCrvParam* place, const double* directions, double* x) const;
  // The same from the parameters of the place on both supports, and of the way along the edge. Without a way it is the
  // line in which the tangent planes meet.
  bool GrowFromPlace(const double* place, const double* way, const double* directions, double* x) const;

 private:
  bool ShrinksToEdge(const VekEdgeSection& section, const double* begin, const double* x, double part) const;
  bool ComesNearer(const VekEdgeSection& section, const double* x, double part) const;

  const VekEdgeStartKind kind_;
  const VekBlendSides& sides_;
  const VekMathIntervalND& domain_;
  const VekTolerance& tolerance_;
  const int dimension_;  // number of unknowns
};
