#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "VekMathInterval.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekEquationSharpChange;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Divides a stretch of an edge into zones in which its two faces meet sharply, and zones in which they meet smoothly.
// It can also find the smallest and the largest angle between the normals of the faces.
//
// Sharpness depends on the sine of that angle, so that faces folded back onto each other count as smooth. Between sharp
// zones only a level stretch is a smooth one: where the angle passes zero, or comes near it and turns back, two sharp
// zones meet. What is shorter than the resolution is no zone. Points between zones are created in the factory and stay
// there. Call Run only once. Created by VekCreateEdgeSharpnessCut (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekEdgeCurveSharpnessCut : public VekGeoOperator {
 public:
  // `side`: -1 reverses the edge on face 1. `orientation1`, `orientation2`: -1 reverses the normal of that face.
  VekEdgeCurveSharpnessCut(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                           VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end, short side, VekPCurve* pcurve1,
                           VekSurface* surface1, short orientation1, VekPCurve* pcurve2, VekSurface* surface2,
                           short orientation2);
  ~VekEdgeCurveSharpnessCut() override;

  void SetAngularTol(double radians);             // half a degree by default
  void SetMinMaxAngleComputation(bool onlyThat);  // computes extreme angles: instead of the zones, or as well

  void BeginningZone() { cursor_ = -1; }
  bool NextZone() { return ++cursor_ < static_cast<int>(zones_.size()); }
  short GetSharpness() const { return GetZone("GetSharpness").sharpness; }  // 1 sharp, 2 smooth
  void GetExtremities(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const;
  // The angles in radians, and their places (null: not wanted); after SetMinMaxAngleComputation only.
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
  // A part of the edge on which it is convex or concave (1, -1), or smooth (0).
  struct Stretch {
    int side;
    double end;
  };
  void FindPieces(const VekMathInterval& range);
  std::vector<Stretch> FindStretches(const VekEquationSharpChange& change) const;  // none where there is no angle
  bool IsPassage(const VekEquationSharpChange& change, double from, double to, double& cut) const;
  void TakeZones(VekEquationSharpChange& change, const VekMathInterval& range, bool isInverted);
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
  std::vector<VekMathInterval> pieces_;  // of one formula each
  Extreme least_, largest_;
  VekConfigurationRef configuration_;
};
