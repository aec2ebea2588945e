#pragma once

#include <memory>
#include <vector>

#include "VekConnectEdge.h"
#include "VekConnectInput.h"
#include "VekCrvLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekConnectComputer;

// A start that shall be moved until a contact lies on a curve, such as the boundary of a face.
struct VekConnectReportInitPoint {
  VekCurve* on = nullptr;     // a p-curve on the support, borrowed; null: the place on a curve or a spine stays
  int support = 0;            // -1 without a curve: nothing stays
  std::vector<double> point;  // the unknowns of the blend
  double param = 0;           // on the curve
  bool isUnmoved = false;     // nothing moved by more than the resolution
  VekCrvLimits limits;        // of the curve
};

// Moves a start onto a curve for a blend between two surfaces, or between a curve and a surface, so that it can be
// recorded apart from the blend. The computer of the blend does the work.
class VekConnectReportInit : public VekGeoOperator {
 public:
  // `input` describes the blend for records, with the edge and the spine's limits where there are some. The computer is
  // borrowed.
  VekConnectReportInit(std::unique_ptr<VekConnectInput> input, VekConnectComputer* computer,
                       VekConnectReportInitPoint point, const VekConnectEdge& edge = {},
                       const VekCrvLimits& spineLimits = {});
  // For a replay, which has a computer of its own.
  VekConnectReportInit(std::unique_ptr<VekConnectInput> input, VekConnectReportInitPoint point,
                       const VekConnectEdge& edge, const VekCrvLimits& spineLimits);
  ~VekConnectReportInit() override;

  // The start behind the run; as it was given when there is none, or none inside the limits of the supports.
  const VekConnectReportInitPoint& GetPoint() const { return point_; }
  bool HasFailed() const { return hasFailed_; }

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  int RunOperator() override;  // 1 when the start was found, else 0
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;

 private:
  const VekConfigurationRef configuration_;
  const std::unique_ptr<VekConnectInput> input_;
  bool HasEdge() const { return input_->supports[0].curve != nullptr; }
  VekConnectEdge edge_;
  VekCrvLimits spineLimits_;
  std::unique_ptr<VekConnectComputer> owned_;  // null but in a replay
  VekConnectComputer* computer_;
  const VekConnectReportInitPoint given_;
  VekConnectReportInitPoint point_;
  bool hasFailed_ = false;
};
