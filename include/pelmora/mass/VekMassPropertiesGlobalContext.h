#pragma once

#include "PelmoraExport.h"

class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;
class VekString;
class VekTolerance;

// Which totals a relative target applies to.
enum IntegrationFocus {
  IntegrationFocusNone = 0,  // no context: every test passes
  IntegrationFocusVolumeAndArea = 1,
  IntegrationFocusArea = 2,
  IntegrationFocusVolume = 3
};

// The totals of a body and their required accuracy: a face that contributes little may be less accurate.
class PELMORA_EXPORT VekMassPropertiesGlobalContext {
 public:
  VekMassPropertiesGlobalContext() = default;
  VekMassPropertiesGlobalContext(const double& volume, const double& volumeError, const double& area,
                                 const double& areaError, const double& targetTolerance, IntegrationFocus focus) {
    SetGlobalContext(volume, volumeError, area, areaError, targetTolerance, focus);
  }
  VekMassPropertiesGlobalContext(const VekMassPropertiesGlobalContext&) = default;
  VekMassPropertiesGlobalContext& operator=(const VekMassPropertiesGlobalContext&) = default;
  virtual ~VekMassPropertiesGlobalContext();

  void SetGlobalContext(const double& volume, const double& volumeError, const double& area, const double& areaError,
                        const double& targetTolerance, IntegrationFocus focus);
  void GetGlobalContext(double& volume, double& volumeError, double& area, double& areaError, double& targetTolerance,
                        IntegrationFocus& focus) const;
  void GetTargetRelTolerance(double& tolerance) const { tolerance = targetTolerance_; }
  void GetFocus(IntegrationFocus& focus) const { focus = focus_; }

  // The absolute errors allowed for a part with these values and errors; unchanged when there is no limit.
  void ComputeNewTargetAbsError(double volume, double volumeError, double area, double areaError, double& volumeTarget,
                                double& areaTarget) const;
  bool IsFirstBetter(double volumeError1, double areaError1, double volumeError2, double areaError2) const;
  // Null: the target tolerance of the context.
  bool IsGlobalContextRespected(const double& volumeError, const double& areaError, const double* tolerance) const;

  void Write(VekOzmStream& stream) const;
  // At the scale of the replay; null: as recorded.
  static VekMassPropertiesGlobalContext Read(VekOzmStream& stream, const VekGeoQBRScaleManager* scale = nullptr);
  void Dump(VekOzmOutput& out, const VekTolerance& tolerance, const VekString& title) const;

 private:
  bool HasVolume() const { return focus_ == IntegrationFocusVolumeAndArea || focus_ == IntegrationFocusVolume; }
  bool HasArea() const { return focus_ == IntegrationFocusVolumeAndArea || focus_ == IntegrationFocusArea; }

  double volume_ = 0, volumeError_ = kUnknown, area_ = 0, areaError_ = kUnknown, targetTolerance_ = -1;
  IntegrationFocus focus_ = IntegrationFocusNone;
  static constexpr double kUnknown = 1.7976931348623157e308;
};
