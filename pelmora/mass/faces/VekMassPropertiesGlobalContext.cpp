/*
 * Keeps a global volume and area, their errors and a relative tolerance, and judges the errors of
 * partial computations against them. HasVolume and HasArea decide which quantities have a say in
 * the targets, the comparison and the final test. Write and Read carry the same values through a
 * stream, and Read can also bring them to another scale.
 */
#include "pelmora/mass/VekMassPropertiesGlobalContext.h"

#include <cmath>

#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekString.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

namespace {

constexpr double kMargin = 0.1;  // of the target: estimates are no bounds

// An error relative to its value, in per cent.
double GetPercentage(double error, double value, double smallest) {
  // A value at or below the smallest one, negative values included, counts as 100 per cent wrong,
  // which also avoids dividing by zero. An error of 0.5 on a value of 50 gives 1.
  return value > smallest ? 100 * error / value : 100;
}

}  // namespace

VekMassPropertiesGlobalContext::~VekMassPropertiesGlobalContext() = default;

void VekMassPropertiesGlobalContext::SetGlobalContext(const double& volume, const double& volumeError,
                                                      const double& area, const double& areaError,
                                                      const double& targetTolerance, IntegrationFocus focus) {
  volume_ = volume, volumeError_ = volumeError, area_ = area, areaError_ = areaError;
  targetTolerance_ = targetTolerance, focus_ = focus;
}

void VekMassPropertiesGlobalContext::GetGlobalContext(double& volume, double& volumeError, double& area,
                                                      double& areaError, double& targetTolerance,
                                                      IntegrationFocus& focus) const {
  volume = volume_, volumeError = volumeError_, area = area_, areaError = areaError_;
  targetTolerance = targetTolerance_, focus = focus_;
}

// A part may use the same share of the allowed error as it has of the present global error. With a
// volume of 1000, a tolerance of 0.01 and a global error of 4, a part with an error of 1 gets 1 /
// 4 * 0.01 * 1000 = 2.5. A target stays untouched when its quantity is absent or its global error
// is not positive, so callers must set it beforehand.
void VekMassPropertiesGlobalContext::ComputeNewTargetAbsError(double, double volumeError, double, double areaError,
                                                              double& volumeTarget, double& areaTarget) const {
  if (HasVolume() && volumeError_ > 0)
    volumeTarget = std::fabs(volumeError / volumeError_ * targetTolerance_ * volume_);
  if (HasArea() && areaError_ > 0) areaTarget = std::fabs(areaError / areaError_ * targetTolerance_ * area_);
}

// The volume decides alone when there is one, even if the area errors say the opposite. Equal
// errors give false, but with neither quantity the answer is true.
bool VekMassPropertiesGlobalContext::IsFirstBetter(double volumeError1, double areaError1, double volumeError2,
                                                   double areaError2) const {
  if (HasVolume()) return std::fabs(volumeError2) > std::fabs(volumeError1);
  return !HasArea() || std::fabs(areaError2) > std::fabs(areaError1);
}

// Both quantities must pass, and an absent one passes. A tolerance given by the caller replaces
// the stored one. For a volume of 1000 and a tolerance of 0.01 the factor is 0.001, so a volume
// error of up to 1 is accepted.
bool VekMassPropertiesGlobalContext::IsGlobalContextRespected(const double& volumeError, const double& areaError,
                                                              const double* tolerance) const {
  const double factor = kMargin * (tolerance ? *tolerance : targetTolerance_);
  return (!HasVolume() || std::fabs(factor * volume_) >= std::fabs(volumeError)) &&
         (!HasArea() || std::fabs(factor * area_) >= std::fabs(areaError));
}

void VekMassPropertiesGlobalContext::Write(VekOzmStream& stream) const {
  stream.WriteDouble(volume_, "GlobalVolume");
  stream.WriteDouble(volumeError_, "GlobalVolumeError");
  stream.WriteDouble(area_, "GlobalArea");
  stream.WriteDouble(areaError_, "GlobalAreaError");
  stream.WriteDouble(targetTolerance_, "TargetTol");
  stream.WriteLong(focus_, "FocusContext");
}

VekMassPropertiesGlobalContext VekMassPropertiesGlobalContext::Read(VekOzmStream& stream,
                                                                    const VekGeoQBRScaleManager* scale) {
  VekMassPropertiesGlobalContext context;
  stream.ReadDouble(context.volume_, "GlobalVolume");
  stream.ReadDouble(context.volumeError_, "GlobalVolumeError");
  stream.ReadDouble(context.area_, "GlobalArea");
  stream.ReadDouble(context.areaError_, "GlobalAreaError");
  stream.ReadDouble(context.targetTolerance_, "TargetTol");
  // Volumes grow with the cube of a length and areas with its square; the tolerance is a ratio and
  // stays.
  if (scale) {
    scale->ScaleDouble(context.volume_, 3);
    scale->ScaleDouble(context.area_, 2);
    // kUnknown is a marker and not a measure: scaled, it would no longer compare equal to itself
    // and would pass for a real error.
    if (context.volumeError_ != kUnknown) scale->ScaleDouble(context.volumeError_, 3);
    if (context.areaError_ != kUnknown) scale->ScaleDouble(context.areaError_, 2);
  }
  const int focus = stream.Read<int>();
  // A number outside 0 to 3 has no matching focus, so 7, for example, is read as volume and area.
  context.focus_ = focus < 0 || focus > 3 ? IntegrationFocusVolumeAndArea : static_cast<IntegrationFocus>(focus);
  return context;
}

void VekMassPropertiesGlobalContext::Dump(VekOzmOutput& out, const VekTolerance& tolerance,
                                          const VekString& title) const {
  const double resolution = tolerance.Resolution(), smallest = resolution * resolution * resolution;
  if (tolerance.Scale() != 1) out << title << "Scale: " << tolerance.Scale() << "\n";
  if (HasVolume()) {
    out << title << "GlobalVolume: " << volume_ << "\n";
    out << title << "GlobalVolumeError: " << volumeError_ << " thus " << GetPercentage(volumeError_, volume_, smallest)
        << "% of the global volume computed\n";
  }
  // Without a focus the dump ends here, leaving out the area and the tolerance.
  if (focus_ == IntegrationFocusNone) return;
  out << title << "GlobalArea: " << area_ << "\n";
  out << title << "GlobalAreaError: " << areaError_ << " thus " << GetPercentage(areaError_, area_, smallest)
      << "% of the global area computed\n";
  out << title << "Global relative tolerance: " << targetTolerance_ << "\n";
}
