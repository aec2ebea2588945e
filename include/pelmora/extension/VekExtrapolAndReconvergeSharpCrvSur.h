#pragma once

#include <vector>

#include "VekMathLine.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathInterval2D;
class VekSurface;

// Finds the places where lines meet a surface, each near a place that is roughly known, for example at the ends of a
// sharp edge. Where a line passes beside the surface, the surface is lengthened in place until the line meets it.
// Created by VekCreateExtrapolAndReconvergeSharpCrvSur (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekExtrapolAndReconvergeSharpCrvSur : public VekGeoOperator {
 public:
  // Everything but the surface is copied. `distance`: the least length by which a side grows. A side also grows when a
  // place lies closer to it than that.
  VekExtrapolAndReconvergeSharpCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      VekSurface* surface, const VekSurParam* params, int count,
                                      const VekMathLine* const* lines, double distance);
  VekExtrapolAndReconvergeSharpCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      VekSurface* surface, const VekSurParam& param, const VekMathLine* line,
                                      double distance);

  // Lines at a smaller angle to the surface are left out. In radians; 0.05 degrees by default.
  void SetSingularAngle(double angle) { hasDefaultAngle_ = false, singularAngle_ = angle; }
  // Never lengthens a side by as much as the size of the model.
  void AvoidExtrapolatationOnSingularity() { avoidsSingularity_ = true; }

  // Give the places that were found. Both return false before a run. The caller deletes the array.
  bool GetReconvergedSurParam(int& count, VekSurParam*& params) const;
  bool GetReconvergedSurParam(VekSurParam& param) const;  // of the first line
  // Returns whether line `i`, counted from 0, meets the surface at its parameter.
  bool IsReconverged(int i) const;
  bool SurfaceHasBeenExtrapolated() const { return isExtended_; }

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Meeting {
    VekMathLine line;
    VekSurParam init, place;
    double estimate[2] = {0, 0};
    bool isReconverged = false;
  };
  bool HeedsSingularities() const;
  void Estimate(Meeting& meeting, double growth[2][2]) const;
  void Extend(const double growth[2][2]);
  void Reconverge(Meeting& meeting, const VekMathInterval2D& domain) const;

  VekConfigurationRef configuration_;
  VekSurface* surface_;
  std::vector<Meeting> meetings_;
  double distance_;
  bool isComplete_ = true;  // no line was missing
  bool avoidsSingularity_ = false, isExtended_ = false, isRunDone_ = false, hasDefaultAngle_ = true;
  double singularAngle_ = 0.0008726;
};
