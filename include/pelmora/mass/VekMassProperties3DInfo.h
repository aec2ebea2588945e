#pragma once

#include "VekMathPoint.h"

class VekGeoQBRScaleManager;
class VekMassPropertiesGlobalContext;
class VekMath3x3Matrix;
class VekOzmOutput;
class VekOzmStream;
class VekString;
class VekTolerance;

// The mass properties of a face, or of a sum of faces, with estimates of their errors.
//
// At first, an object contains moments about the local origin of the computation; objects can be added in that state
// only. UpdateToOriginAndNormalize turns these moments into the centre of gravity and the inertia there. Six moments
// come in the order xx, yy, zz, yz, xz, xy. Without a volume, the area is taken as the mass.
class PELMORA_EXPORT VekMassProperties3DInfo {
 public:
  VekMassProperties3DInfo() = default;
  VekMassProperties3DInfo(const VekMassProperties3DInfo&) = default;
  VekMassProperties3DInfo& operator=(const VekMassProperties3DInfo&) = default;
  virtual ~VekMassProperties3DInfo();

  // Does not say whether there is a volume: call SetVolumeComputationInfo, too.
  void SetMassPropertiesInfo(const double& volume, const double& area, const VekMathPoint& cog, const double inertia[6],
                             const double& volumeError, const double& areaError, const VekMathVector& cogError,
                             bool transferredToOrigin, bool normalized);
  void SetVolumeComputationInfo(bool isVolumeComputed) { isVolumeComputed_ = isVolumeComputed; }
  bool IsSet() const { return isSet_; }
  bool IsVolumeComputed() const { return isVolumeComputed_; }
  void GetMassPropertiesInfo(double& volume, double& area, VekMathPoint& cog, double inertia[6], double& volumeError,
                             double& areaError, VekMathVector& cogError) const;
  void GetMassPropertiesInfo(double* volume, double* area, VekMathPoint* cog, double* inertia, double* volumeError,
                             double* areaError, VekMathVector* cogError) const;  // null: not wanted
  void GetInertialMatrix(VekMath3x3Matrix& matrix) const;

  // Adds values and errors. Both must have the same origin and not be normalised; else reports VekOzmnull.
  VekMassProperties3DInfo& operator+=(const VekMassProperties3DInfo& other);
  VekMassProperties3DInfo& operator-=(const VekMassProperties3DInfo& other) { return *this += other.GetReverse(); }
  // Makes a face count as one of a body: 1 when its normal Su x Sv points into the body, -1 when it points out of it. A
  // volume and its moments change their signs with 1, moments of an area with -1; the area itself never does.
  void ApplyFaceOrientation(const short& orientation);
  // Changes the sign of the area only, with -1. It is negative when the border was passed with the face on its right.
  void ApplySurfaceOrientation(const short& orientation);

  void UpdateToOrigin(const VekMathPoint& origin);  // `origin`: the local origin of the moments
  // `floors`: smaller terms of the inertia are regarded as noise and become 0; may be null.
  void Normalize(double relativeTolerance, const double* floors);
  void UpdateToOriginAndNormalize(const VekMathPoint& origin, double relativeTolerance, const double* floors);
  void SwapCoordinates(const int* permutation);

  void UpdateMassPropertiesError(const VekMassProperties3DInfo& reference);  // errors become the differences from it
  bool IsSimilar(const VekMassProperties3DInfo& other, double ratio) const;  // by volume and area; 0: the ratio 0.9
  bool IsGlobalContextRespected(const VekMassPropertiesGlobalContext& context, const double* relativeTolerance) const;
  void Reset() { *this = VekMassProperties3DInfo(); }
  void ResetArea() { area_ = areaError_ = 0; }
  void ResetVolume() { volume_ = volumeError_ = 0; }

  // The two states of the moments are not written: a record read back has plain moments.
  void Write(VekOzmStream& stream) const;
  // At the scale of the replay; null: as recorded.
  static VekMassProperties3DInfo Read(VekOzmStream& stream, const VekGeoQBRScaleManager* scale = nullptr);
  void Dump(VekOzmOutput& out, const VekTolerance& tolerance, const VekString& title) const;

 private:
  VekMassProperties3DInfo GetReverse() const;
  void UpdateInertia(double relativeTolerance, const double* floors);  // from moments about the global origin
  double GetMass() const { return isVolumeComputed_ && volume_ != 0 ? volume_ : area_; }

  bool isSet_ = false, isVolumeComputed_ = false, isTransferredToOrigin_ = false, isNormalized_ = false;
  double volume_ = 0, area_ = 0, inertia_[6] = {}, volumeError_ = 0, areaError_ = 0;
  VekMathPoint cog_{0, 0, 0};
  VekMathVector cogError_{0, 0, 0};
};
