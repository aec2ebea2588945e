/*
 * A small copyable value that pairs a direction flag with a parameter value; one call stores both,
 * and the pair can be written to a stream and read back as a new object.
 */
#pragma once

#include "PelmoraExport.h"

class VekOzmOutput;
class VekOzmStream;
class VekString;
class VekTolerance;

// The line of constant u or v at which the integrals over a face start.
class PELMORA_EXPORT VekMassProperties3DGeoComputationInfo {
 public:
  VekMassProperties3DGeoComputationInfo() = default;
  VekMassProperties3DGeoComputationInfo(const VekMassProperties3DGeoComputationInfo&) = default;
  VekMassProperties3DGeoComputationInfo& operator=(const VekMassProperties3DGeoComputationInfo&) = default;
  virtual ~VekMassProperties3DGeoComputationInfo();

  void SetComputationInformation(bool isIsoU, double isoValue) {
    isSet_ = true, isIsoU_ = isIsoU, isoValue_ = isoValue;
  }
  // Does not tell whether anything was set: a fresh object yields false and 0, just as after
  // SetComputationInformation(false, 0).
  void GetComputationInformation(bool& isIsoU, double& isoValue) const { isIsoU = isIsoU_, isoValue = isoValue_; }

  void Write(VekOzmStream& stream) const;
  static VekMassProperties3DGeoComputationInfo Read(VekOzmStream& stream);
  void Dump(VekOzmOutput& out, const VekTolerance& tolerance, const VekString& title) const;

 private:
  // isSet_ alone tells a stored false and 0 from the defaults; assigning a default-constructed
  // object clears it again.
  bool isSet_ = false, isIsoU_ = false;
  double isoValue_ = 0;
};
