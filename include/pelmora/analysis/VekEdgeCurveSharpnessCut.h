#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekEquationSharpChange;
class VekMathInterval;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Cuts a stretch of an edge into zones where its two faces meet sharply, and zones where they run on smoothly. Can also
// find the smallest and the largest angle between the normals of the faces.
//
// Sharpness is judged by the sine of that angle: faces folded back onto each other count as smooth. A sharp stretch is
// cut where the edge turns from convex to concave. Points between zones are new ones of the factory, which keeps them.
// Run it once only.
class PELMORA_EXPORT VekEdgeCurveSharpnessCut : public VekGeoOperator {
 public:
  // `side`: -1 reverses the edge on face 1. `orientation1`, `orientation2`: -1 reverses the normal of that face.
  VekEdgeCurveSharpnessCut(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                           VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end, short side, VekPCurve* pcurve1,
                           VekSurface* surface1, short orientation1, VekPCurve* pcurve2, VekSurface* surface2,
                           short orientation2);
  ~VekEdgeCurveSharpnessCut() override;

  void SetAngularTol(double radians);             // half a degree, when not set
  void SetMinMaxAngleComputation(bool onlyThat);  // asks for the extreme angles: instead of the zones, or beside them

  void BeginningZone() { cursor_ = -1; }
  bool NextZone() { return ++cursor_ < static_cast<int>(zones_.size()); }
  short GetSharpness() const { return GetZone("GetSharpness").sharpness; }  // 1 sharp, 2 smooth
  void GetExtremities(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const;
  // In radians, with their places on the edge curve (null: not wanted). Does nothing unless they were asked for.
  void GetMinMaxAngle(double& min, double& max, VekCrvParam* atMin, VekCrvParam* atMax) const;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekEdgeCurveSharpnessCut* Read(VekOzmStream& stream);  // unrun; null when inputs are missing

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 1

 private:
  enum Sharpness : short { kSharp = 1, kSmooth = 2 };
  enum Extremes : short { kNone = 0, kWithZones = 1, kAlone = 2 };
  struct Zone {
    short sharpness;
    VekPointOnEdgeCurve *start, *end;
  };
  struct Extreme {
    double angle = 0, param = 0;
  };
  const Zone& GetZone(const char* getter) const;  // the current one, for the getter
  void CutAtRoots(VekEquationSharpChange& change, const VekMathInterval& range, std::vector<double> roots,
                  bool isInverted);
  Sharpness Classify(const VekEquationSharpChange& change, const VekMathInterval& range) const;
  void FindExtremeAngles(VekEquationSharpChange& change, const VekMathInterval& range);
  void TakeAngle(double param, double angle);

  VekPCurve* pcurves_[2];
  double threshold_;  // the sine from which on the edge is sharp
  VekEdgeCurve* edgeCurve_;
  VekSurface* surfaces_[2];
  VekPointOnEdgeCurve *start_, *end_;
  short side_, orientations_[2];
  short extremes_ = kNone;
  std::vector<Zone> zones_;
  int cursor_ = 0;
  Extreme least_, largest_;
  VekConfigurationRef configuration_;
};
