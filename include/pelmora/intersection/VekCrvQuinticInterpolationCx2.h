#pragma once

#include <memory>

#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekQuinticInterpolation.h"

class VekError;

// Interpolates points by the quintic spline with the least third derivative. It has four continuous derivatives at all
// points where nothing is imposed.
class PELMORA_EXPORT VekCrvQuinticInterpolationCx2 : public VekQuinticInterpolation {
 public:
  // `parameters`: null stands for chord lengths, starting with 0. `flags`: for each point the sum of 1 (its first
  // derivative is imposed) and 2 (its second derivative is); null: nothing is imposed. Rows of the given sets that are
  // not imposed receive the derivatives found. Factory and configuration may be null. A failure is returned in `error`,
  // else null; the sets are then unchanged.
  VekCrvQuinticInterpolationCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                const VekMathSetOfPointsND* points, const double* parameters,
                                VekMathSetOfPointsND* first, VekMathSetOfPointsND* second, const int* flags, int option,
                                VekError*& error);
  ~VekCrvQuinticInterpolationCx2() override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override { return 0; }  // the constructor has done the work

 private:
  void SetParameters(const double* parameters);
  void Compute(VekMathSetOfPointsND* first, VekMathSetOfPointsND* second, const int* flags);

  VekConfigurationRef configuration_;
  std::vector<int> flags_;  // what was imposed
  bool hasParameters_, hasFirst_, hasSecond_;
  int option_;
  std::unique_ptr<VekMathSetOfPointsND> own_[2];
};

// Raises VekGeoOpInError when there are no points, or when the number of derivatives differs from that of the points.
PELMORA_EXPORT void VekCheckQuinticInterpolationInputs(const VekMathSetOfPointsND* points, const double* parameters,
                                                       const VekMathSetOfPointsND* first,
                                                       const VekMathSetOfPointsND* second);

// The same interpolation under its older names.
PELMORA_EXPORT VekQuinticInterpolation* VekCreateCrvQuinticInterpolationCx5(VekGeoFactory*, const VekMathSetOfPointsND*,
                                                                            const double*, VekMathSetOfPointsND*,
                                                                            VekMathSetOfPointsND*, const int*,
                                                                            VekSkillValue);
PELMORA_EXPORT VekQuinticInterpolation* OldDeprecatedVekCreateCrvQuinticInterpolation(
    VekGeoFactory*, const VekMathSetOfPointsND*, const double*, VekMathSetOfPointsND*, VekMathSetOfPointsND*,
    const int*, VekSkillValue, VekSoftwareConfiguration*);
PELMORA_EXPORT VekQuinticInterpolation* OldDeprecatedCreateCrvQuinticInterpolation(
    VekGeoFactory*, const VekMathSetOfPointsND*, const double*, VekMathSetOfPointsND*, VekMathSetOfPointsND*,
    const int*, VekSkillValue, VekSoftwareConfiguration*);
