/*
 * Keeps which parameter line a face was integrated from, and stores, reads and prints it. Nothing
 * but the flag is written when no line is set, so Read must stop there too.
 */
#include "pelmora/mass/VekMassProperties3DGeoComputationInfo.h"

#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekString.h"

VekMassProperties3DGeoComputationInfo::~VekMassProperties3DGeoComputationInfo() = default;

void VekMassProperties3DGeoComputationInfo::Write(VekOzmStream& stream) const {
  stream.WriteBoolean(isSet_, "ComputationInfoSet");
  if (!isSet_) return;
  stream.WriteBoolean(isIsoU_, "IsIsoU");
  stream.WriteDouble(isoValue_, "IsoValue");
}

VekMassProperties3DGeoComputationInfo VekMassProperties3DGeoComputationInfo::Read(VekOzmStream& stream) {
  VekMassProperties3DGeoComputationInfo info;
  if (!stream.Read<bool>()) return info;
  // Read into a variable first: the order in which C++ evaluates arguments is not fixed, but that
  // of the stream is.
  const bool isIsoU = stream.Read<bool>();
  info.SetComputationInformation(isIsoU, stream.Read<double>());
  return info;
}

void VekMassProperties3DGeoComputationInfo::Dump(VekOzmOutput& out, const VekTolerance&, const VekString& title) const {
  if (!isSet_) {
    out << title << " No computation information stored \n";
    return;
  }
  out << title << "IsoParam :" << isIsoU_ << "\n";
  out << title << (isIsoU_ ? "U" : "V") << " = " << isoValue_ << "\n";
}
