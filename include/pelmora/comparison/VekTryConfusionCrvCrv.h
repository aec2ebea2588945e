#pragma once

#include <memory>
#include <vector>

#include "VekCrvParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCurve;
class VekEdgeCurve;
class VekGeometryPack;
class VekMathSetOfPointsND;
class VekPointOnEdgeCurve;

// Finds the stretches that two limited curves share, within a tolerance.
//
// A run finds the places where an end of one curve lies on the other, and tests between which of them the curves
// coincide. Each stretch (confusion) is given by its parameters on both curves and, on demand, as an edge curve of the
// factory. Created by VekCreateTryConfusionCrvCrv (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekTryConfusionCrvCrv : public VekGeoOperator {
 public:
  explicit VekTryConfusionCrvCrv(VekGeoFactory* factory);  // without curves: for the interface objects
  VekTryConfusionCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                        const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2, double tolerance);
  ~VekTryConfusionCrvCrv() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Sets the contact points if the caller knows them already; the run then searches none. `on1`: n parameters on curve
  // 1. `on2`: for each of them, one or two on curve 2, as `counts` says. Everything is copied.
  void SetParamIncl(const VekCrvParam* on1, const VekCrvParam (*on2)[2], const int* counts, int n);
  void SetDetectInvalidMergedCurve() { detectsInvalid_ = true; }  // refuses curves that turn back on each other
  // Makes the result independent of the curves' order; the run may exchange them: ask for limits by curve.
  void SetStableRefCurve(unsigned char isOn) { stableReference_ = isOn != 0; }
  void Run2();  // the run without its timer and record

  bool GetConfusion() const { return !confusions_.empty(); }
  void BeginningConfusion() { current_ = -1; }
  bool NextConfusion();

  // These read the current confusion. Before NextConfusion was called, this is the first one, or by the oldest rules
  // none. Without a confusion, limits become empty, and other arguments do not change.
  void GetFirstConfusionParam(VekCrvParam& on1, VekCrvParam& on2);   // its start
  void GetSecondConfusionParam(VekCrvParam& on1, VekCrvParam& on2);  // its end
  // Give the limits on curve 1 if `curve` is that one, else on curve 2.
  void GetConfusionLimits(const VekCurve* curve, VekCrvLimits& limits);
  void GetConfusionLimits(const VekCurve* curve, VekCrvParam& start, VekCrvParam& end);
  void GetParamMapping(VekMathSetOfPointsND*& copy);  // the caller deletes it; null when there are no pairs
  void GetParamMapping(VekMathSetOfPointsND& copy);   // emptied first
  // Create the edge curve and its ends at the first call. They belong to the factory. Null without a confusion.
  VekEdgeCurve* GetEdgeCurve();  // before NextConfusion the first one by all rules
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end);

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Stretch {
    VekCurve* curve = nullptr;
    VekCrvParam start, end;
  };
  struct Contact {
    VekCrvParam on1, on2;
  };
  struct Confusion {
    VekCrvParam start[2], end[2];  // on curve 1 and curve 2
    std::unique_ptr<VekMathSetOfPointsND> mapping;
    double gap = 0;
    VekEdgeCurve* edgeCurve = nullptr;
  };
  Confusion* GetCurrent();
  void RunOnSameCurve(short level);
  void FindContacts(short level, int shrunk, bool all);
  std::vector<std::vector<Contact>> GetPlaces() const;
  void TryContacts(int shrunk, short level);
  bool TryPair(const Contact& from, const Contact& to, int shrunk, short level);
  void RemoveMirrored();
  bool IsSecondSmaller() const;
  void FillPack(VekGeometryPack& pack, bool withEnds);

  Stretch stretches_[2];
  VekConfigurationRef configuration_;
  double tolerance_ = 0;
  bool hasNoRange_ = false;  // limits are empty: nothing is found
  bool detectsInvalid_ = false, stableReference_ = false;
  bool contactsGiven_ = false;
  std::vector<Contact> contacts_;
  std::vector<Confusion> confusions_;
  int current_ = -1;
};
