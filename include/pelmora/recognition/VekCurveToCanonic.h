#pragma once

#include <initializer_list>
#include <vector>

#include "VekCrvLimits.h"
#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"

class VekGeometry;
class VekPointOnEdgeCurve;

// Finds out whether one curve, a chain of curves, or a stretch of an edge curve is in truth a line, a circle or an
// ellipse, and creates that curve.
//
// The result lies within the tolerance of the input and has the same ends. Once GetResult has returned it, it belongs
// to the caller. With a planar support it is available there, too. Created by VekCreateCurveToCanonic
// (pelmora/factories/RecognitionFactories.h).
class PELMORA_EXPORT VekCurveToCanonic : public VekCanonicalProjectionCrvSur {
 public:
  // A curve whose start is above its end is traversed backwards. The support may be null.
  VekCurveToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count, VekCurve** curves,
                    const VekCrvParam* starts, const VekCrvParam* ends, VekSurface* support);
  VekCurveToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                    const VekCrvLimits& limits, VekSurface* support);
  VekCurveToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                    VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end, VekSurface* support);
  ~VekCurveToCanonic() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetTolerance(double tolerance);  // the factory's resolution by default
  // Accepts only results of this type; 1, the default, accepts any.
  void SetRequestedType(unsigned int typeId) { requestedType_ = typeId; }
  // Negative: lines and circles are fitted to the whole input; otherwise they pass exactly through its ends.
  void SetSideContinuity(short continuity) { sideContinuity_ = continuity; }
  void SetLogicalMode(unsigned char mode) { logicalMode_ = mode; }  // appears in dumps and records only
  // With a support of any kind, looks for curves that are straight in its parameters, and for nothing else.
  void Set2DDetection(unsigned char isOn) { looksInParameters_ = isOn != 0; }

  int RunOperator() override;                 // 1, whatever was found
  VekCurve* GetResult(VekCrvLimits& limits);  // null when nothing was recognised
  // `orientation`: 1 when the result runs in the direction of the input, -1 when it runs the other way.
  VekPCurve* GetPResult(int& orientation, VekCrvLimits& limits);

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekCurveToCanonic* Read(VekOzmStream& stream);  // unrun; null when inputs are missing

 private:
  struct Piece {
    VekCurve* curve;
    VekCrvParam start, end;
    bool IsReversed() const { return start > end; }
  };
  enum class Found { Nothing, Line, Conic };
  struct Samples;

  bool Wants(std::initializer_list<unsigned> types) const;  // one of these types, or any
  bool AcceptsType(const VekGeometry* result) const;
  bool FindAmongMembers();
  void RunOnPieces();
  void LookInParameters();
  bool FindLine(const Samples& samples);
  bool FindCircle(const Samples& samples, const VekMathPoint ends[2], const VekMathVector tangents[2]);
  bool FindEllipse(const Samples& samples, const VekMathPoint ends[2], const VekMathVector tangents[2]);
  bool FitCircleThroughEnds(const Samples& samples, double centre[2], double& radius) const;
  bool FitCircle(const Samples& samples, double centre[2], double& radius) const;
  void FindLineAlong(const Samples& samples, const VekMathPoint& origin, const VekMathVector& direction);
  VekMathPoint EvalEnd(int end) const;
  void MakeResults();
  void ForgetResults();  // removes those that were not handed out
  int GetOrientationOfPResult() const;
  struct Summary;
  std::vector<Summary> Summarise();
  std::vector<Summary> ReadSummaries(VekOzmStream& stream) const;
  static void Tell(VekOzmOutput& out, const std::vector<Summary>& results);
  bool IsNear(const VekCurve& result, VekOzmOutput& out) const;
  void MakeMember(VekCurve* member, bool isLine);

  VekSurface* support_;
  VekEdgeCurve* edgeCurve_ = nullptr;
  VekPointOnEdgeCurve* edgeEnds_[2] = {nullptr, nullptr};
  std::vector<Piece> pieces_;
  double tolerance_;
  short sideContinuity_ = 0;
  unsigned requestedType_ = 1;
  unsigned char logicalMode_ = 0;
  bool looksInParameters_ = false;

  Found found_ = Found::Nothing;
  VekMathPoint lineEnds_[2];
  VekCurve* result_ = nullptr;
  VekPCurve* presult_ = nullptr;
  bool isHandedOut_ = false, isPHandedOut_ = false;
};
