#pragma once

#include <memory>

#include "VekCrvParam.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekConnectPieceCx2;

// Finds where a piece of a blend is twisted between two places on the contact of a support, counted from 0.
// VekConnectPieceCx2::TwistedSurface runs this operator, so that the search can be recorded.
class PELMORA_EXPORT VekConnectTwistedSurface : public VekGeoOperator {
 public:
  VekConnectTwistedSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                           const VekConnectPieceCx2* piece, const VekCrvParam& start, const VekCrvParam& end,
                           int support);
  // For replays: takes the piece over.
  VekConnectTwistedSurface(std::unique_ptr<VekConnectPieceCx2> piece, double start, double end, int support);
  ~VekConnectTwistedSurface() override;

  // As VekConnectPieceCx2::TwistedSurface, but replaces the content of both sets. False without a twist.
  bool GetTwists(VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const;

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  int RunOperator() override;  // 0
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;

 private:
  VekConfigurationRef configuration_;
  const std::unique_ptr<VekConnectPieceCx2> owned_;  // null but in a replay
  const VekConnectPieceCx2* const piece_;
  VekCrvParam start_, end_;
  const int support_;
  VekMathSetOfLongs kinds_;
  VekMathSetOfPointsND zones_{2};
  bool isTwisted_ = false;
};
