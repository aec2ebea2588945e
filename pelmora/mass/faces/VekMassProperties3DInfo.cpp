/*
 * Holds the volume, area, moments and errors of a face or a sum of faces. The centre and inertia
 * have two meanings: at first they are plain first and second moments, which can be added with +=
 * and given a sign by the orientations; after normalizing they are the centre of gravity and the
 * inertia about it. Orienting and adding therefore come before normalizing. The flags for transfer
 * and normalizing tell which state holds.
 */
#include "pelmora/mass/VekMassProperties3DInfo.h"

#include <algorithm>
#include <cmath>

#include "VekMath3x3Matrix.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekString.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/mass/VekMassProperties3D.h"
#include "pelmora/mass/VekMassPropertiesGlobalContext.h"

VekMassProperties3DInfo::~VekMassProperties3DInfo() = default;

// Takes the two state flags on trust from the caller and does not touch isVolumeComputed_, which
// is set separately.
void VekMassProperties3DInfo::SetMassPropertiesInfo(const double& volume, const double& area, const VekMathPoint& cog,
                                                    const double inertia[6], const double& volumeError,
                                                    const double& areaError, const VekMathVector& cogError,
                                                    bool transferredToOrigin, bool normalized) {
  isSet_ = true, isTransferredToOrigin_ = transferredToOrigin, isNormalized_ = normalized;
  volume_ = volume, area_ = area, cog_ = cog;
  std::copy_n(inertia, 6, inertia_);
  volumeError_ = volumeError, areaError_ = areaError, cogError_ = cogError;
}

void VekMassProperties3DInfo::GetMassPropertiesInfo(double& volume, double& area, VekMathPoint& cog, double inertia[6],
                                                    double& volumeError, double& areaError,
                                                    VekMathVector& cogError) const {
  GetMassPropertiesInfo(&volume, &area, &cog, inertia, &volumeError, &areaError, &cogError);
}

void VekMassProperties3DInfo::GetMassPropertiesInfo(double* volume, double* area, VekMathPoint* cog, double* inertia,
                                                    double* volumeError, double* areaError,
                                                    VekMathVector* cogError) const {
  // Each output is optional, so callers pass null for what they do not need.
  if (volume) *volume = volume_;
  if (area) *area = area_;
  if (cog) *cog = cog_;
  if (inertia) std::copy_n(inertia_, 6, inertia);
  if (volumeError) *volumeError = volumeError_;
  if (areaError) *areaError = areaError_;
  if (cogError) *cogError = cogError_;
}

void VekMassProperties3DInfo::GetInertialMatrix(VekMath3x3Matrix& matrix) const {
  const double* m = inertia_;
  // Places 3, 4 and 5 hold the YZ, XZ and XY terms, which appear on both sides of the diagonal.
  const double rows[9] = {m[0], m[5], m[4], m[5], m[1], m[3], m[4], m[3], m[2]};
  matrix = VekMath3x3Matrix(rows);
}

// Negates the errors too, so that adding the reverse of a face takes it out of a sum again, its
// errors included.
VekMassProperties3DInfo VekMassProperties3DInfo::GetReverse() const {
  VekMassProperties3DInfo reverse = *this;
  reverse.volume_ = -volume_, reverse.area_ = -area_;
  reverse.cog_ = VekMathPoint(-cog_.GetX(), -cog_.GetY(), -cog_.GetZ());
  for (double& moment : reverse.inertia_) moment = -moment;
  reverse.volumeError_ = -volumeError_, reverse.areaError_ = -areaError_, reverse.cogError_ = -1.0 * cogError_;
  return reverse;
}

VekMassProperties3DInfo& VekMassProperties3DInfo::operator+=(const VekMassProperties3DInfo& other) {
  // Only plain moments about the same origin can be added; normalized centres cannot. The check
  // matters only when both sides hold values.
  if (isSet_ && other.isSet_ &&
      (isTransferredToOrigin_ != other.isTransferredToOrigin_ || isNormalized_ || other.isNormalized_))
    VekOzmnull();
  if (!other.isSet_) return *this;
  // Must be worked out before isSet_ changes. An empty sum takes over the kind of its first term,
  // and later one term without volume makes the whole sum one of areas.
  isVolumeComputed_ = other.isVolumeComputed_ && (!isSet_ || isVolumeComputed_);
  isTransferredToOrigin_ = other.isTransferredToOrigin_, isNormalized_ = other.isNormalized_, isSet_ = true;
  volume_ += other.volume_, area_ += other.area_;
  // A point takes only vectors, so the other first moment is added as its difference from zero.
  cog_ += other.cog_ - VekMathPoint(0, 0, 0);
  for (int i = 0; i < 6; ++i) inertia_[i] += other.inertia_[i];
  volumeError_ += other.volumeError_, areaError_ += other.areaError_;
  cogError_ += other.cogError_;
  return *this;
}

// Gives volume and moments the sign of the face, reversed when a volume was computed. The area is
// left to ApplySurfaceOrientation, and the errors keep their sign.
void VekMassProperties3DInfo::ApplyFaceOrientation(const short& orientation) {
  const double factor = isVolumeComputed_ ? -orientation : orientation;
  volume_ *= factor;
  cog_ = VekMathPoint(factor * cog_.GetX(), factor * cog_.GetY(), factor * cog_.GetZ());
  for (double& moment : inertia_) moment *= factor;
}

void VekMassProperties3DInfo::ApplySurfaceOrientation(const short& orientation) { area_ *= orientation; }

void VekMassProperties3DInfo::UpdateToOrigin(const VekMathPoint& origin) {
  isTransferredToOrigin_ = true;
  const double mass = isVolumeComputed_ ? volume_ : area_;
  // Still the first moment, now about the coordinate origin, so that results can be added
  // afterwards. Mass 2 with moment 4 about 3 becomes 4 + 2 * 3 = 10, a centre at 5.
  cog_ += mass * (origin - VekMathPoint(0, 0, 0));
  VekMathPoint centre = cog_;
  // Without mass the centre is not divided, which does no harm because UpdateInertiaToOrigin
  // multiplies it by that mass.
  if (mass != 0) centre = VekMathPoint(cog_.GetX() / mass, cog_.GetY() / mass, cog_.GetZ() / mass);
  VekMassProperties3D::UpdateInertiaToOrigin(mass, centre, origin, inertia_);
}

// Expects moments about the coordinate origin, as UpdateToOrigin leaves them. The centre is
// divided first, because UpdateInertia reads it as a place.
void VekMassProperties3DInfo::Normalize(double relativeTolerance, const double* floors) {
  isNormalized_ = true;
  if (const double mass = GetMass(); mass != 0) {
    cog_ = VekMathPoint(cog_.GetX() / mass, cog_.GetY() / mass, cog_.GetZ() / mass);
    cogError_ = (1 / mass) * cogError_;
  }
  UpdateInertia(relativeTolerance, floors);
}

void VekMassProperties3DInfo::UpdateInertia(double relativeTolerance, const double* floors) {
  VekMassProperties3D::UpdateInertia(relativeTolerance, volume_, area_, 0, cog_, !isVolumeComputed_, 0, 0, inertia_,
                                     floors);
}

// Does both steps at once, for moments still about the given origin; a second call would shift and
// divide them again.
void VekMassProperties3DInfo::UpdateToOriginAndNormalize(const VekMathPoint& origin, double relativeTolerance,
                                                         const double* floors) {
  if (isTransferredToOrigin_ || isNormalized_) VekOzmnull();
  isTransferredToOrigin_ = isNormalized_ = true;
  // An open face may have no volume: its centre is then that of the area, and lies beside the origin too.
  if (const double mass = GetMass(); mass != 0) {
    // The first moment is relative to the origin: mass 2, moment 4 and origin 3 give a centre at
    // 5. The shift of the inertia below needs this final centre.
    cog_ = origin + (1 / mass) * (cog_ - VekMathPoint(0, 0, 0));
    cogError_ = (1 / mass) * cogError_;
  }
  VekMassProperties3D::UpdateInertiaToOrigin(isVolumeComputed_ ? volume_ : area_, cog_, origin, inertia_);
  UpdateInertia(relativeTolerance, floors);
}

void VekMassProperties3DInfo::SwapCoordinates(const int* permutation) {
  VekMassProperties3D::SwapCoordinates(permutation, cog_, inertia_, cogError_);
}

// Takes the deviation from another result as the error: absolute for volume and area, but a signed
// vector for the centre.
void VekMassProperties3DInfo::UpdateMassPropertiesError(const VekMassProperties3DInfo& reference) {
  volumeError_ = std::fabs(reference.volume_ - volume_);
  areaError_ = std::fabs(reference.area_ - area_);
  cogError_ = reference.cog_ - cog_;
}

// Compares volume, if there is one, and area by their quotient. The default of 0.9 accepts 0.9 to
// 1.11, so 100 and 95 are similar but 100 and 112 are not.
bool VekMassProperties3DInfo::IsSimilar(const VekMassProperties3DInfo& other, double ratio) const {
  if (!isSet_ || !other.isSet_) return false;
  if (ratio == 0) ratio = 0.9;
  const auto areSimilar = [ratio](double a, double b) {
    // Two zeros count as equal, while zero against anything else gives 0 and fails. Opposite signs
    // give a negative quotient and fail as well.
    const double quotient = a == b ? 1 : a != 0 ? b / a : 0;
    return quotient > ratio && quotient < 1 / ratio;
  };
  return (!isVolumeComputed_ || areSimilar(volume_, other.volume_)) && areSimilar(area_, other.area_);
}

bool VekMassProperties3DInfo::IsGlobalContextRespected(const VekMassPropertiesGlobalContext& context,
                                                       const double* relativeTolerance) const {
  return context.IsGlobalContextRespected(volumeError_, areaError_, relativeTolerance);
}

// The flags decide which fields follow, so Read has to ask for the same fields in the same order.
// The transfer and normalizing flags are not stored.
void VekMassProperties3DInfo::Write(VekOzmStream& stream) const {
  stream.WriteBoolean(isSet_, "MassPropertiesInfoSet");
  if (!isSet_) return;
  stream.WriteBoolean(isVolumeComputed_, "IsVolumeComputed");
  if (isVolumeComputed_) stream.WriteDouble(volume_, "Volume");
  stream.WriteDouble(area_, "Area");
  stream.WritePoint(cog_, "COG");
  stream.WriteDouble(inertia_, 6, "Inertia");
  if (isVolumeComputed_) stream.WriteDouble(volumeError_, "VolumeError");
  stream.WriteDouble(areaError_, "AreaError");
  stream.WriteVector(cogError_, "COGError");
}

VekMassProperties3DInfo VekMassProperties3DInfo::Read(VekOzmStream& stream, const VekGeoQBRScaleManager* scale) {
  VekMassProperties3DInfo info;
  info.isSet_ = stream.Read<bool>();
  if (!info.isSet_) return info;
  info.isVolumeComputed_ = stream.Read<bool>();
  // Without a volume in the stream, volume and its error keep their initial values.
  if (info.isVolumeComputed_) stream.ReadDouble(info.volume_, "Volume");
  stream.ReadDouble(info.area_, "Area");
  stream.ReadPoint(info.cog_, "COG");
  stream.ReadDouble(info.inertia_, 6, "Inertia");
  if (info.isVolumeComputed_) stream.ReadDouble(info.volumeError_, "VolumeError");
  stream.ReadDouble(info.areaError_, "AreaError");
  stream.ReadVector(info.cogError_, "COGError");
  if (!scale) return info;
  for (double* const volume : {&info.volume_, &info.volumeError_}) scale->ScaleDouble(*volume, 3);
  for (double* const area : {&info.area_, &info.areaError_}) scale->ScaleDouble(*area, 2);
  // With a volume the first moments scale with the power 4 and the second with 5; with an area
  // alone, with 3 and 4.
  const int mass = info.isVolumeComputed_ ? 3 : 2;  // the moments are a length or its square more
  for (int i = 0; i < 3; ++i) {
    scale->ScaleDouble(info.cog_[i], mass + 1);
    scale->ScaleDouble(info.cogError_[i], mass + 1);
  }
  for (double& moment : info.inertia_) scale->ScaleDouble(moment, mass + 2);
  return info;
}

void VekMassProperties3DInfo::Dump(VekOzmOutput& out, const VekTolerance& tolerance, const VekString& title) const {
  if (!isSet_) {
    out << " There is no mass properties information to display since the computation wasn't stored.\n";
    return;
  }
  const double r = tolerance.Resolution();
  if (tolerance.Scale() != 1) out << title << "Scale: " << tolerance.Scale() << "\n";
  if (isVolumeComputed_) out << title << "Volume: " << volume_ << "\n";
  out << title << "Area: " << area_ << "\n";
  out << title << "COG: " << cog_.GetX() << " , " << cog_.GetY() << " , " << cog_.GetZ() << "\n";
  out << " Inertia: \n";
  out.SetPrecision(5);
  constexpr struct {
    const char* name;
    int place;
  } kTerms[6] = {{"XX", 0}, {"XY", 5}, {"XZ", 4}, {"YY", 1}, {"YZ", 3}, {"ZZ", 2}};
  for (const auto& term : kTerms) out << title << "Inertia_" << term.name << ": " << inertia_[term.place] << "\n";
  out << "\n";
  out.SetPrecision(16);
  out << "Mass properties error approximation\n";
  // An error of 0.5 on a volume of 200 prints 0.25%. Below the cube of the resolution a quotient
  // would mean nothing, so 100% is shown; the area uses the square.
  if (isVolumeComputed_)
    out << title << "VolumeError: " << volumeError_ << " thus "
        << (std::fabs(volume_) > r * r * r ? 100 * volumeError_ / volume_ : 100) << "% of the volume computed\n";
  out << title << "AreaError: " << areaError_ << " thus " << (area_ > r * r ? 100 * areaError_ / area_ : 100)
      << "% of the area computed\n";
}
