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

// Finds one section of a blend between two supports that meet along an edge: the section at a given place of that edge.
// From there, the blend can be followed. The search begins with a tiny blend at the edge, and enlarges it to the size
// of the tool. A chamfer held by a curve begins at the nearest place of that curve instead.
//
// This is no operator, and is not recorded. It borrows the curves and the tool. A copy is independent of the original.
// Created by CreateConnectStart (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekConnectStartHomotopy : public VekOzmVirtual {
 public:
  // `place1`, `place2`: the place on the edge, as a parameter of its p-curve on each support. `side1`, `side2`: 1 when
  // the blend lies on the side to which the normal of the support points, else -1. `directions`: null, or the
  // directions (du1, dv1, du2, dv2) from the edge into the wanted blend. `vectorMode`: no effect.
  VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                          const VekCrvParam& place1, int side1, const VekSurLimits& limits1, VekPCurve* edge2,
                          const VekCrvParam& place2, int side2, const VekSurLimits& limits2, const VekConnectTool* tool,
                          const double* directions = nullptr, int vectorMode = 0);
  // Uses the current limits of the surfaces.
  VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                          const VekCrvParam& place1, int side1, VekPCurve* edge2, const VekCrvParam& place2, int side2,
                          const VekConnectTool* tool, const double* directions = nullptr, int vectorMode = 0);
  // Takes the tool by its interface, and keeps a reference of that.
  VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                          const VekCrvParam& place1, int side1, VekPCurve* edge2, const VekCrvParam& place2, int side2,
                          VekIPGMConnectTool* tool, const double* directions = nullptr, int vectorMode = 0);
  void SetVecMode(int mode) { vectorMode_ = mode; }
  // For sizes that vary along a spine: limits the spine. The parameters are borrowed until the run, and none may be
  // null. Use the second function for VekVariableCircleFilletTool, which has two spines.
  void SetSpineLimits(const VekCrvParam* low, const VekCrvParam* high);
  void SetSpineLimits(const VekCrvParam* circleLow, const VekCrvParam* circleHigh, const VekCrvParam* radiusLow,
                      const VekCrvParam* radiusHigh);
  // Sets the curve that holds a chamfer. It must lie on one of the supports, which becomes the first one. Returns false
  // when it lies on neither.
  bool SetHoldCurve(VekPCurve* curve, const VekCrvLimits& limits);
  void Run();

  // kNothing: no section, for example because the supports are tangent there. kFound: a section. kOnlyNear: only an
  // estimate, namely the section between the tangent planes of the supports at the edge; the unknowns are then the
  // places of the supports next to its ends.
  enum Diagnostic { kNothing = 0, kFound = 1, kOnlyNear = 2 };
  int GetDiagnostic() const { return diagnostic_; }
  // Gives (u1, v1, u2, v2), followed by the parameters on the spines for varying sizes, and by the centre of the ball
  // for variable fillets in the G1 mode.
  void GetStartPoint(double* unknowns) const;
  VekCrvParam GetCrvParam(const VekCurve* spine) const;
  VekSurParam GetSurfaceParam(const VekSurface* support) const;
  // Creates a point on a support in the factory; null unless a section was found.
  VekPointOnSurface* GetPointOnSurface(const VekSurface* support) const;
  // Gives the place on the edge, both contacts, and the distance of the farther contact from the edge.
  void GetParamCircleSurface(VekMathPoint& edge, VekMathPoint& contact1, VekMathPoint& contact2,
                             double& distance) const;
  // Creates the section in the factory: an arc for fillets, a line for chamfers. Null for other blends.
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
