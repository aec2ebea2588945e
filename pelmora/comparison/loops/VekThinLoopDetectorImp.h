#pragma once

#include <optional>
#include <vector>

#include "VekMathPoint.h"
#include "VekTimedOperator.h"
#include "VekUnicodeString.h"
#include "pelmora/comparison/VekThinLoopDetector.h"

// Finds the two places where the loop turns back on itself, and walks from one to the other on both sides at once.
class VekThinLoopDetectorImp : public VekTimedOperator<VekThinLoopDetector, "VekThinLoopDetector"> {
 public:
  VekThinLoopDetectorImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, double tolerance,
                         const VekListValPCurveDataElement& loop);

  bool SetTolerance(double tolerance) override;
  bool SetInputLoop(const VekListValPCurveDataElement& loop) override;
  void SetRecordName(const VekUnicodeString& name) override;
  double GetTolerance() override { return tolerance_; }
  bool GetInputLoop(VekListValPCurveDataElement& loop) override;
  int GetOutcome() override { return outcome_; }
  void GetNumberOfPCurves(int& first, int& second, int& unused) override;
  void GetPCurves(VekListPtrVekPCurve& first, VekListPtrVekPCurve& second, VekListPtrVekPCurve& unused) override;

  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0: thin or not; 1: neither can be decided

 private:
  // How two curves of the loop run along each other.
  struct Contact {
    int count = 0;       // of the stretches that they share
    VekCrvLimits on[2];  // the first one
  };
  // A curve of the loop, followed up to a place; on the second side it is followed backwards.
  struct Walker {
    int curve;  // its place in the loop, from 1 on
    bool isForward;
    VekCrvParam from;
  };
  static constexpr int kSides = 2;

  bool IsNegative(double tolerance) const;
  bool IsValid();
  bool OrientCurves();
  Outcome Detect();
  Outcome RunOnTwo();
  Contact FindContact(int i, int k, double tolerance);
  Outcome FindEnds(std::vector<int>& junctions, Contact contacts[2]);
  bool MatchSides(int firstEnd, int secondEnd, const Contact contacts[2]);
  Walker Start(int curve, bool isForward) const;
  double GetWay(int curve, const VekCrvParam& from, const VekCrvParam& to) const;
  bool Follow(Walker& walker, const VekCrvLimits& shared, bool& isAtEnd) const;
  VekMathPoint EvalEnd(const PCurveDataElement& element, bool isEnd) const;  // of the way that the loop runs
  int GetNext(int curve) const { return curve % loop_.Size() + 1; }
  double GetResolution() const;

  VekCheckDiagnostic CheckPCurve(int i, VekOzmOutput& out);
  VekCheckDiagnostic CheckGaps(VekOzmOutput& out);

  double tolerance_;
  VekListValPCurveDataElement loop_;
  Outcome outcome_ = Unknown;
  VekListPtrVekPCurve sides_[kSides], unused_;
  std::optional<VekMathPoint> problem_;  // where the sides part, for display
  VekUnicodeString recordName_;
  enum class InputCheck { Missing = -1, Passed = 0, Failed = 1 } inputCheck_ = InputCheck::Missing;
};
