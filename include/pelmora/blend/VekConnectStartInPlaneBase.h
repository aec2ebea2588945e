#pragma once

#include <memory>
#include <vector>

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekConnectComputer;
class VekConnectSupport;
class VekConnectTool;
class VekCurve;
class VekIPGMConnectTool;
class VekMathPlane;
class VekPCurve;
class VekSurface;

// Finds one section of a blend between surfaces: the section at a place of the edge along which two of them meet, or
// the one whose plane contains a given point. If there are several, it takes the one with the nearest centre.
//
// VekConnectStartHomotopy does the same at an edge without being recorded, and lets the caller choose the side.
// Surfaces, curves and the tool are borrowed. Created by CreateConnectStartInPlane and the functions beside it
// (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekConnectStartInPlaneBase : public VekGeoOperator {
 public:
  struct Support {
    VekSurface* surface;
    int side;  // 1 when the blend lies on the side to which the normal points
    VekSurLimits limits;
    VekPCurve* edge = nullptr;  // null, or the common edge on each support
    VekCrvParam place = {};     // on the edge
  };
  // `place`: in the plane of the section; used without an edge. `owned`: null, or a reference to take over.
  VekConnectStartInPlaneBase(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                             std::vector<Support> supports, const VekMathPoint& place, const VekConnectTool* tool,
                             VekIPGMConnectTool* owned = nullptr);
  ~VekConnectStartInPlaneBase() override;
  // Null does not change the limits.
  void SetLimits(const VekSurLimits* limits1, const VekSurLimits* limits2, const VekSurLimits* limits3 = nullptr);
  // Limits the curve along which a size varies.
  void SetSpineLimits(const VekCrvLimits& limits) { spineLimits_ = limits; }

  // kOnlyNear: there is no section at this place of the edge. The results describe the one between the tangent planes
  // of the supports there; the parameters on the supports are those of the edge.
  enum Diagnostic { kNothing = 0, kFound = 1, kOnlyNear = 2 };
  int GetDiagnostic() const { return diagnostic_; }
  const VekConnectTool* GetTool() const { return tool_; }
  double GetRadius() const { return radius_; }  // -1 before there is a section

  // Without a section, the following functions return false, 0 or null, and write nothing.
  bool GetPoints(VekSurParam& on1, VekSurParam& on2) const;
  bool GetPoints(VekSurParam& on1, VekSurParam& on2, VekSurParam& on3) const;  // only between three supports
  bool GetPoints(VekSurParam& on1, VekSurface*& surface1, VekSurParam& on2, VekSurface*& surface2) const;
  bool GetPoints(VekMathPoint& contact1, VekMathPoint& contact2) const;
  bool GetPoints(VekMathPoint& contact1, VekMathPoint& contact2, VekMathPoint& contact3) const;
  // Also gives the given place, and the distance of the farthest contact from it.
  bool GetPoints(VekMathPoint& place, VekMathPoint& contact1, VekMathPoint& contact2, VekMathPoint& centre,
                 double& distance) const;
  void GetFixedPoint(VekMathPoint& place, double& distance) const;  // 0 without a section
  int GetCurveCenter(VekMathPoint& centre) const;                   // 1; 0 when sections are straight
  VekMathPlane* GetMathPlane() const;                               // the caller deletes it
  VekCurve* GetCurve() const;                                       // creates the section in the factory

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  void FindBesideEdge();
  void FindThroughPlace();
  bool Estimate();
  std::unique_ptr<VekConnectComputer> CreateComputer(std::vector<VekConnectSupport>& records) const;
  void SetSection(const double* unknowns);
  void SetContacts(const double* unknowns);
  void SetCentre();
  double MeasureDistance() const;

  const VekConfigurationRef configuration_;
  std::vector<Support> supports_;
  const VekMathPoint place_;
  VekCrvLimits spineLimits_;  // empty: those of the curve
  const VekConnectTool* const tool_;
  VekIPGMConnectTool* const owned_;
  int diagnostic_ = kNothing;
  double radius_ = -1;
  VekSurParam params_[3];
  VekMathPoint contacts_[3], centre_;
  VekMathVector normals_[3];  // there, on the blend's sides
};
