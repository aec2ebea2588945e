#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekLocked.h"
#include "VekMathVector.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathDirection;
class VekPointOnSurface;

// The border of the surface limits with which the samples are compared. With None they are projected on the surface.
enum VekProjCrvSurDisAdm {
  VekProjCrvSurDisAdmNone = 0,
  VekProjCrvSurDisAdmLowU = 1,
  VekProjCrvSurDisAdmHighU = 2,
  VekProjCrvSurDisAdmLowV = 3,
  VekProjCrvSurDisAdmHighV = 4
};

// Projects evenly spaced points of a curve one by one, for callers that need no projected curve. They are projected on
// the surface, along its normal or a direction, or on one border of it, with their side of it. All results count.
//
// The operator keeps the curve and the surface locked. A run replaces the former results. It may be a local variable.
class PELMORA_EXPORT VekProjectionCrvSurDisGen : public VekGeoOperator {
 public:
  // `sampling`: the number of steps along the curve, at least one. Null limits: those of the geometry.
  VekProjectionCrvSurDisGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                            const VekCrvLimits* onCurve, VekSurface* surface, const VekSurLimits* onSurface,
                            int sampling);
  // A null direction, or (0, 0, 0), stands for the normal.
  VekProjectionCrvSurDisGen(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface,
                            const VekSurLimits* onSurface, VekCurve* curve, const VekCrvLimits* onCurve,
                            const VekMathDirection* direction, int sampling);
  ~VekProjectionCrvSurDisGen() override;

  // These two keep limits that were given. Without any, the new geometry has its own.
  void SetCurve(VekCurve* curve);
  void SetSurface(VekSurface* surface);
  void SetLimits(const VekCrvLimits* limits);
  void SetLimits(const VekSurLimits* limits);
  void SetSampling(int sampling) { sampling_ = sampling; }
  void SetDirection(const VekMathDirection* direction);  // null changes nothing, (0, 0, 0) removes it
  void SetDeepAdmissibleAnal(VekProjCrvSurDisAdm border) { border_ = border; }
  void SetOutputDisplay(unsigned char isOn) { isTold_ = isOn != 0; }  // results on the standard trace output

  int RunClassicalProj();  // 0
  int RunAdmissbleProj();  // 0

  void BeginningPoint() { current_ = -1; }
  unsigned char NextPoint();
  int GetCurrentIndex() const { return current_; }
  // Creates a point in the factory, and gives the number of its sample, from 0. Without a current result: null and 0.
  VekPointOnSurface* GetPointOnSurface(int& rank) const;
  // The same after a comparison with a border. `position`: 1 when the point lies within the resolution of the normal of
  // the border, else 2; negative on the other side.
  VekPointOnSurface* GetPointOnSurfaceAdm(int& rank, int& position) const;
  VekListPtrVekCrvParam GetSampling();  // the samples, which belong to the operator

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput&) override {}
  void DumpOutput(VekOzmOutput&) override {}
  void DumpOutput(VekOzmStream&, VekOzmOutput&, int) override {}
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void ReadInput(VekOzmStream& stream, int version);  // the direction

 protected:
  int RunOperator() override;  // 0

 private:
  struct Foot {
    VekSurParam param;
    double distance;
    int rank, position;  // 0: not compared with a border
  };
  bool Start();  // false when something is missing
  void Tell(int rank, size_t from) const;
  const Foot* GetCurrent() const;

  VekConfigurationRef configuration_;
  VekLocked<VekSurface> surface_;
  VekLocked<VekCurve> curve_;
  VekSurLimits onSurface_;
  VekCrvLimits onCurve_;
  bool isPartOfSurface_, isPartOfCurve_;  // whether these limits were given
  std::optional<VekMathVector> direction_;
  int sampling_;
  VekProjCrvSurDisAdm border_ = VekProjCrvSurDisAdmNone;
  bool isTold_ = false;
  std::vector<VekCrvParam> samples_;
  std::vector<Foot> feet_;
  int current_ = -1;
};
