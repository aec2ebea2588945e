#pragma once

#include <memory>

#include "VekMProcTaskContainerOzm.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurLimits.h"

class VekSurface;

// The search for starts of a fillet of constant radius with a contact on one line of a support. It can travel to
// another process, and its starts back:
//
//   task.WriteInput(job);
//   ... there: VekMProcRelationOzmConstantFilletInitOperatorFactoryBpo(), ReadInput(job), Run(), WriteOutput(answer)
//   ... task.ReadOutput(answer);
//
// The process that reads a job must close the container of its geometry, GetFactory(), after the task.
class VekMProcRelationOzmConstantFilletInitTask : public VekMProcTaskContainerOzm {
 public:
  enum LineKind : short { IsoU = 1, IsoV = 2 };
  struct Input {
    VekSurface* surfaces[2] = {};
    VekSurLimits limits[2];
    short orientations[2] = {1, 1};
    double radius = 0;
    short lineKind = IsoU;
    double lineValue = 0;  // 0 at the low limit of the surface with the line, 1 at the high one
    short free = 0;        // the surface on which the other contact lies anywhere
  };

  VekMProcRelationOzmConstantFilletInitTask() = default;
  VekMProcRelationOzmConstantFilletInitTask(const Input& input, int index) : input_(input), index_(index) {}

  int Run() override;
  int WriteInput(VekOzmStream& stream) override;
  int ReadInput(VekOzmStream& stream) override;
  int WriteOutput(VekOzmStream& stream) override;  // nothing when the task has no answer
  int ReadOutput(VekOzmStream& stream) override;   // replaces the answer; a damaged one is none

  int GetIndex() const { return index_; }
  const VekMathSetOfPointsND* GetPoints() const { return points_.get(); }  // (u1, v1, u2, v2); null: not searched

 private:
  Input input_;
  int index_ = 0;
  std::unique_ptr<VekMathSetOfPointsND> points_;
};
