#pragma once

#include <memory>
#include <optional>

#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "pelmora/extension/VekEdgeCurveTransientExtrapolManager.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekEdgeCurve;
class VekPCurve;
class VekPSpline;
class VekSurLimits;
class VekSurParam;
class VekSurface;

// Lengthens a curve beyond an end by at least a length in space, counted from a start parameter.
//
// The curve grows in place. The existing part keeps its points and parameters; the new part joins it continuously up to
// the second derivative, and ends straight. That of an interpolating spline lies on its end tangent by the newest
// rules, unless the spline belongs to an edge whose other members bend on. A NURBS curve that stands still at its end,
// as drawn ones do, goes straight on at once: there only the direction is continuous. For a curve on a surface, the
// surface is lengthened, too, and where it cannot be, the curve ends at its border. For an edge curve, every member
// grows, and the edge curve as far as they still coincide. Nothing happens when the curve is long enough already, when
// it is an interpolating spline that stands still at its end, or when its kind cannot grow (parabolas, hyperbolas,
// helices, equations). Lines and circles always are: SetLimits shows more of them, of an arc only beyond its high end.
// A failed run leaves the curve unchanged. Created by VekCreateExtrapolation (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekExtrapolCurve : public VekGeoOperator {
 public:
  // `direction`: 1 beyond the high end, -1 beyond the low end, 0 beyond the end that is nearer to `from`.
  VekExtrapolCurve(VekGeoFactory* factory, VekCurve* curve, const VekCrvParam& from, double length, short direction,
                   VekSoftwareConfiguration* configuration);
  ~VekExtrapolCurve() override;

  VekCurve* GetResult() { return curve_; }
  void AllowLargeGapInEC(VekEdgeCurveTransientExtrapolManager* manager) { manager_ = manager; }  // borrowed
  void OwnManager(std::unique_ptr<VekEdgeCurveTransientExtrapolManager> manager);

  // Returns the speed with which a curve goes on beyond an end: lengths in space are that many times as long as
  // differences of the parameter. It is the speed of the end, or the mean one of the last arc where the curve stands
  // still at its end.
  static double GetSpeedBeyond(const VekCurve& curve, bool atHighEnd);
  // Returns whether the first two members of an edge curve would stay within `maxGap` of each other if both were
  // lengthened. `side`: 1 for the high end, -1 for the low one. Changes nothing.
  static bool CheckEdgeCurveExtrapol(const VekCurve* curve, short side, double length, double maxGap);

  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 1 when the curve has grown

 private:
  bool FindEnd();
  double GetParamLength() const;
  std::optional<double> FindLeeway() const;
  void RunOnNurbsCurve();
  void RunOnSplineCurve();
  void RunOnPNurbs();
  void RunOnPSpline();
  void RunOnPCurve();
  void RunOnProcCurve();
  void RunOnEdgeCurve(VekEdgeCurve& edge);
  bool RunOnIntersection(VekEdgeCurve& edge, double gap);
  struct LedPair {
    VekPCurve* line = nullptr;  // both null when there is no such pair
    VekPSpline* spline = nullptr;
  };
  static LedPair FindLedPair(const VekEdgeCurve& edge);
  void LeadSpline(const VekEdgeCurve& edge, const VekPCurve& line, VekPSpline& spline, const VekCrvLimits& former,
                  double gap);
  void ExtrapolSurface(const VekPCurve& curve, const VekCrvLimits& former);
  void ExtendSupport(VekSurface& support, const VekSurLimits& wanted, const VekSurParam& end);
  bool FindRoom(const VekPCurve& curve, const VekCrvLimits& former, VekCrvLimits& room) const;

  VekConfigurationRef configuration_;
  VekLocked<VekCurve> curve_;
  VekCrvParam from_;
  double length_;
  short direction_;
  VekEdgeCurveTransientExtrapolManager* manager_ = nullptr;
  std::unique_ptr<VekEdgeCurveTransientExtrapolManager> ownedManager_;

  bool atHighEnd_ = true;  // during a run: the end that moves, and how far in space
  double missing_ = 0;
  bool hasEdgeGrown_ = false;
  bool bendsOn_ = false;  // a spline, like the other members of its edge
};
