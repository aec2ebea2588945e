#pragma once

#include <memory>
#include <vector>

#include "VekConnectComputer.h"
#include "VekConnectSupport.h"
#include "VekMProcSlaveOperatorOzm.h"

class VekConstantFilletTool;
class VekConnect;

// Marches a fillet of constant radius between two surfaces for another process: a job holds the supports and the input
// of the computer there, the answer what this one found. The first process continues from there with the pieces.
//
//   VekConnectComputer* const computer = driver.CreateComputer();
//   std::vector<char> job = VekMProcSlaveOperatorConnect::MakeJob(driver, *computer);
//   ... ExecuteConnectComputer(data, capacity, length) elsewhere ...
//   computer->UpdateOutput(answer);
//   driver.BuildPieces();
class VekMProcSlaveOperatorConnect : public VekMProcSlaveOperatorOzm {
 public:
  VekMProcSlaveOperatorConnect();
  ~VekMProcSlaveOperatorConnect() override;
  static std::vector<char> MakeJob(VekConnect& driver, const VekConnectComputer& computer);

  int Run(char*& data, size_t& capacity, size_t& length) override;

 private:
  void EraseLocal();
  bool UnStreamOtherInput(VekOzmStream& stream, const std::vector<VekGeometry*>& objects);

  // Of the present job. The geometry belongs to the factory of the base.
  VekConnectSupport supports_[2];
  std::unique_ptr<VekConstantFilletTool> tool_;
  std::unique_ptr<VekMathSetOfPointsND> inits_;
  VekSmoothBoundaries boundaries_;
  std::unique_ptr<VekConnectComputer> computer_;
};
