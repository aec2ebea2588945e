#pragma once

#include <array>
#include <memory>
#include <optional>

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekConnectComputer;
class VekConnectTool;
class VekCurve;
class VekGeoFactory;
class VekIPGMConnectTool;
class VekPCurve;
class VekPointOnSurface;
class VekSurface;

// Finds where a blend between two supports that meet along an edge begins, in the section through one place of that
// edge: the blend grows out of the edge until it has the size of its tool. A chamfer that a curve holds begins on that
// curve instead, beside the place.
//
// No operator: nothing of it is recorded. It borrows the curves and the tool. A copy is independent of the original.
class PELMORA_EXPORT VekConnectStartHomotopy : public VekOzmVirtual {
 public:
  // The place on the edge as a parameter of the p-curve on each support, with the side on which the blend lies: +1
  // where the support's normal points to. `directions`, four values or null, lead from the edge into the blend, in the
  // parameter planes of both supports: blends that lie elsewhere are ignored. Both vector modes find the same start.
  VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                          const VekCrvParam& place1, int side1, const VekSurLimits& limits1, VekPCurve* edge2,
                          const VekCrvParam& place2, int side2, const VekSurLimits& limits2, const VekConnectTool* tool,
                          const double* directions = nullptr, int vectorMode = 0);
  // Within the limits of the surfaces.
  VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                          const VekCrvParam& place1, int side1, VekPCurve* edge2, const VekCrvParam& place2, int side2,
                          const VekConnectTool* tool, const double* directions = nullptr, int vectorMode = 0);
  // Keeps a use of the tool's interface.
  VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                          const VekCrvParam& place1, int side1, VekPCurve* edge2, const VekCrvParam& place2, int side2,
                          VekIPGMConnectTool* tool, const double* directions = nullptr, int vectorMode = 0);
  void SetVecMode(int mode) { vectorMode_ = mode; }
  // The part of the spine that counts, for sizes that vary along one. Both parameters are given, or all four; they are
  // borrowed until the run. Circles across a spine have a second one for their radius.
  void SetSpineLimits(const VekCrvParam* low, const VekCrvParam* high);
  void SetSpineLimits(const VekCrvParam* circleLow, const VekCrvParam* circleHigh, const VekCrvParam* radiusLow,
                      const VekCrvParam* radiusHigh);
  // The curve that holds a chamfer. It lies on one of the supports, which becomes the first one. False when it lies on
  // neither.
  bool SetHoldCurve(VekPCurve* curve, const VekCrvLimits& limits);
  void Run();

  // What a run found: nothing, also where the supports are tangent or fold back on each other; a start; or only an
  // estimate: the section that there would be between the planes that touch the supports at the edge, and as unknowns
  // the places of the supports next to its ends.
  enum Diagnostic { kNothing = 0, kFound = 1, kOnlyNear = 2 };
  int GetDiagnostic() const { return diagnostic_; }
  // (u1, v1, u2, v2); then the parameters of the spines, for sizes that vary along them; then the centre of the ball,
  // for smooth fillets of varying radius.
  void GetStartPoint(double* unknowns) const;
  VekCrvParam GetCrvParam(const VekCurve* spine) const;
  VekSurParam GetSurfaceParam(const VekSurface* support) const;
  // A new point of the factory on a support; null unless a start was found.
  VekPointOnSurface* GetPointOnSurface(const VekSurface* support) const;
  // The place on the edge, both contacts, and how far the farther one is from it.
  void GetParamCircleSurface(VekMathPoint& edge, VekMathPoint& contact1, VekMathPoint& contact2,
                             double& distance) const;
  // The section there, a new curve of the factory: an arc for fillets, a line for chamfers. Null for other blends.
  VekCurve* GetCurve() const;

 private:
  struct Support {
    VekPCurve* edge;
    VekCrvParam place;
    int side;
    VekSurLimits limits;
    VekSurface* surface;
    VekMathVector normal;  // turned to the side
    VekMathPoint contact;
  };
  VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                          std::array<Support, 2> supports, const VekConnectTool* tool, const double* directions,
                          int vectorMode);
  VekCrvLimits GetSpineLimits() const;  // empty: those of the curve
  bool FindBesideEdge();
  bool FindOnHoldCurve();
  void KeepStart(const VekConnectComputer& computer, const double* x);
  void SetContacts();
  void FindNear();

  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  std::array<Support, 2> supports_;
  const VekConnectTool* tool_;
  std::shared_ptr<VekIPGMConnectTool> interface_;  // of the tool; null when it was given itself
  std::optional<std::array<double, 4>> directions_;
  int vectorMode_;
  const VekCrvParam* spineLimits_[4] = {nullptr, nullptr, nullptr, nullptr};
  VekPCurve* hold_ = nullptr;
  VekCrvLimits holdLimits_;
  double start_[8] = {0, 0, 0, 0, 0, 0, 0, 0};
  int known_ = 4;  // how many of these there are
  VekCrvParam onSpine_;
  int diagnostic_ = kNothing;
};
