#pragma once

#include <array>
#include <optional>

#include "VekCrvParam.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekConnectTool;
class VekCurve;
class VekGeoFactory;
class VekPCurve;
class VekPointOnSurface;
class VekSurface;

// Finds where a blend between two supports that meet along an edge begins, in the section through one place of that
// edge: the blend grows out of the edge until it has the size of its tool.
//
// No operator: nothing of it is recorded. It borrows the curves and the tool.
class PELMORA_EXPORT VekConnectStartHomotopy : public VekOzmVirtual {
 public:
  // The place on the edge as a parameter of the p-curve on each support, with the side on which the blend lies: +1
  // where the support's normal points to. `directions`, four values or null, lead from the edge into the blend, in the
  // parameter planes of both supports: a blend that lies elsewhere is none. Both vector modes find the same start.
  VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                          const VekCrvParam& place1, int side1, const VekSurLimits& limits1, VekPCurve* edge2,
                          const VekCrvParam& place2, int side2, const VekSurLimits& limits2, const VekConnectTool* tool,
                          const double* directions = nullptr, int vectorMode = 0);
  void SetVecMode(int mode) { vectorMode_ = mode; }
  void Run();

  // What a run found: nothing, also where the supports are tangent or fold back on each other; a start; or only a place
  // near which one would be between planes.
  enum Diagnostic { kNothing = 0, kFound = 1, kOnlyNear = 2 };
  int GetDiagnostic() const { return diagnostic_; }
  void GetStartPoint(double* unknowns) const;  // (u1, v1, u2, v2)
  VekSurParam GetSurfaceParam(const VekSurface* support) const;
  // A new point of the factory on a support; null unless a start was found.
  VekPointOnSurface* GetPointOnSurface(const VekSurface* support) const;
  // The place on the edge, both contacts, and how far the farther one is from it.
  void GetParamCircleSurface(VekMathPoint& edge, VekMathPoint& contact1, VekMathPoint& contact2,
                             double& distance) const;
  // The section there, a new curve of the factory: an arc for fillets, a line for chamfers. Null for other blends.
  VekCurve* GetCurve() const;

 private:
  void FindNear(double radius);
  void SetContacts();

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  struct Support {
    VekPCurve* edge;
    VekCrvParam place;
    int side;
    VekSurLimits limits;
    VekSurface* surface;
    VekMathVector normal;  // turned to the side
    VekMathPoint contact;
  } supports_[2];
  const VekConnectTool* const tool_;
  std::optional<std::array<double, 4>> directions_;
  int vectorMode_;
  double start_[4] = {0, 0, 0, 0};
  int diagnostic_ = kNothing;
};
