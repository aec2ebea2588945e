#pragma once

#include <memory>

#include "VekLocked.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekConnectTool;
class VekConstantFilletTool;
class VekCurve;
class VekMathSystem;
class VekSurface;
class VekTolerance;
class VekVariableFilletTool;

// Finds where two fillets with a common support meet. The ball of the first fillet rolls between supports 1 and 2, that
// of the second one between 2 and 3; the result is the place of support 2 that both balls touch.
//
// The search starts at one parameter on each support. If it fails, all solutions within the limits are searched, and
// the nearest one is taken. The integer after a support is the side of the ball: 1 where the normal points, else -1.
// Tools and surfaces are borrowed. Created by CreateVekConnectSphereReconverge (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekConnectSphereReconverge : public VekGeoOperator {
  using Sur = VekSurface*;
  using Lim = const VekSurLimits&;
  using Par = const VekSurParam&;

 public:
  // Takes one tool for both fillets, or one for each; in the latter case, support 2 also has a side for each.
  VekConnectSphereReconverge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, Sur s1, int side1, Lim l1,
                             Par start1, Sur s2, int side2, Lim l2, Par start2, Sur s3, int side3, Lim l3, Par start3,
                             VekConstantFilletTool* tool, uchar isExhaustive);
  VekConnectSphereReconverge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, Sur s1, int side1, Lim l1,
                             Par start1, VekConstantFilletTool* tool1, Sur s2, int side2a, int side2b, Lim l2,
                             Par start2, Sur s3, int side3, Lim l3, Par start3, VekConstantFilletTool* tool2,
                             uchar isExhaustive);
  // Finds nothing for tools in the G1 mode.
  VekConnectSphereReconverge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, Sur s1, int side1, Lim l1,
                             Par start1, VekVariableFilletTool* tool1, Sur s2, int side2a, int side2b, Lim l2,
                             Par start2, Sur s3, int side3, Lim l3, Par start3, VekVariableFilletTool* tool2,
                             uchar isExhaustive);
  ~VekConnectSphereReconverge() override;

  void SetSolverMode(uchar isExhaustive) { isExhaustive_ = isExhaustive != 0; }
  // For constant radii: allows the operator to extend supports, each up to twice in a run; they stay extended. A flag
  // other than 0 forbids it for that support; null allows it for all. The search for all solutions is then left out.
  void SetExtrapolationMode(const short* flags /*3*/);

  // The results of the last run.
  enum Diagnostic { kNone = 0, kFound = 1, kWithoutPlane = 2 };  // kWithoutPlane: found, but a section has no plane
  int GetDiagnostic() const { return status_; }
  int GetPoints(VekSurParam& on1, VekSurParam& on2, VekSurParam& on3) const;
  // Gives the planes of both sections, and the plane through all three contacts of the common ball. The latter exists
  // only if both fillets have the same radius and lie on the same side of support 2.
  int GetMathPlanes(VekMathPlane& section1, VekMathPlane& section2, VekMathPlane& common) const;

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0 when everything was found

 private:
  struct Support {
    VekLocked<VekSurface> surface;
    VekSurLimits limits;
    VekSurParam start;
  };
  VekConnectSphereReconverge(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const Support& s1,
                             const Support& s2, const Support& s3, const int (&sides)[4], VekConnectTool* tool1,
                             VekConnectTool* tool2, uchar isExhaustive);
  void MakeConstantSystem();
  void MakeVariableSystem();
  void SetDomain();
  void SolveWithin();
  void SolveExtending();
  bool MayExtend(int face) const;  // faces of the domain, as it numbers them
  bool Extend(const double* from, const double* to, double part, int face);
  void ComputeResults();

  VekConfigurationRef configuration_;
  const VekTolerance& tolerance_;
  const Support supports_[3];
  const int sides_[4];  // support 1, 2 with the first ball, 2 with the second, 3
  VekConnectTool* const tools_[2];
  bool isExhaustive_, isExtending_ = false;
  short mustStay_[3] = {0, 0, 0};

  VekLocked<VekCurve> spines_[2];  // of variable tools
  double radii_[2] = {0, 0};
  std::unique_ptr<VekMathSystem> system_;  // null when there is nothing to solve
  VekMathIntervalND domain_;
  double start_[8] = {}, current_[8] = {};
  int status_ = kNone;
  VekSurParam results_[3];
  VekMathPlane planes_[3];
};
