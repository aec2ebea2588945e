#pragma once

#include <functional>
#include <vector>

#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekMathIntervalND;
class VekMathSystem;
class VekSurface;

// The base class of operators that follow a common point of surfaces and curves while these are offset. They return the
// last point that was reached.
//
// The path ends at the limits of the supports. With the developers' switch "VekHomotopy_Extrapol", supports are
// extended there, each at most twice, and never over a pole or a seam; they stay extended after the run.
class PELMORA_EXPORT VekHomotopy : public VekGeoOperator {
 public:
  int GetDiagnostic() const { return ratio_ >= 1; }                   // 1 when the point was followed to the end
  double GetReachedRatio() const { return ratio_ < 0 ? 0 : ratio_; }  // part of the way, 0 to 1
  uchar HasExtended() const { return extended_; }                     // whether a support was extended

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  // With the developers' switch "_CheckHomotopy": how far apart the offset supports are at the point reached.
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
      : VekGeoOperator(factory), configuration_(configuration) {}
  virtual std::vector<double> GetPlace() const = 0;  // all its parameters, for the record

  // A surface whose parameters are the unknowns `at` and the next one of a system.
  struct Support {
    VekSurface* surface;
    int at;
    int extensions = 0;
  };
  static bool ExtendsSupports();
  // The ratio reached from x, which becomes the root there; -1 without a root to start from.
  double Follow(VekMathSystem& system, const std::function<void(double ratio)>& setRatio, VekMathIntervalND& box,
                double smallestStep, std::vector<Support> supports, double* x);

  const VekConfigurationRef configuration_;
  double ratio_ = -1;
  bool extended_ = false;

 private:
  bool Extend(VekMathSystem& system, VekMathIntervalND& box, std::vector<Support>& supports, const double* x);
  double residual_ = 0;
};
