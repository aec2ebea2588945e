/*
 * Implements copying, type tests by name, dumping, streaming and scaling for the options of clash
 * regions. The base holds the activation flag, and the two derived options call it before they
 * treat their own values, so the flag comes first in the stream. Reading must follow the order of
 * writing, so Stream and UnStream of a class have to change together.
 */
#include "pelmora/clash/VekClashRegionOption.h"

#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/clash/VekClashRegionPenetrationOption.h"
#include "pelmora/clash/VekClashRegionSegmentationOption.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

using Base = VekClashRegionOption;
using Penetration = VekClashRegionPenetrationOption;
using Segmentation = VekClashRegionSegmentationOption;

// A null scale leaves the length as it is.
static void ScaleLength(const VekGeoQBRScaleManager* scale, double& length) {
  if (scale) scale->ScaleDouble(length);
}

Base::~VekClashRegionOption() = default;
Base& Base::operator=(const Base& other) {
  isActive_ = other.isActive_;
  return *this;
}
const char* Base::GetType() const { return "VekClashRegionOption"; }
bool Base::IsATypeOf(const char* name) const { return std::strcmp(name, "VekClashRegionOption") == 0; }
void Base::Dump(VekOzmOutput& out) const { out << (isActive_ ? "Option is activated" : "Option is not activated"); }
void Base::Stream(VekOzmStream& stream) const { stream.WriteBoolean(isActive_); }
void Base::UnStream(VekOzmStream& stream, VekGeoQBRScaleManager*) { isActive_ = stream.Read<bool>(); }

Penetration& Penetration::operator=(const Penetration& other) {
  Base::operator=(other);
  maxDepth_ = other.maxDepth_;
  return *this;
}
// Assignment through the base: an option of the same kind is copied whole, while another kind
// hands over just its flag and maxDepth_ stays. `*this = *same` picks the overload for
// Penetration, so this one does not call itself.
Base& Penetration::operator=(const Base& other) {
  if (const auto* same = dynamic_cast<const Penetration*>(&other)) return *this = *same;
  return Base::operator=(other);
}
const char* Penetration::GetType() const { return "VekClashRegionPenetrationOption"; }
// The base's name is accepted too, so a test for the general option also holds for this one.
bool Penetration::IsATypeOf(const char* name) const {
  return std::strcmp(name, "VekClashRegionPenetrationOption") == 0 || Base::IsATypeOf(name);
}
void Penetration::Dump(VekOzmOutput& out) const {
  out << " Penetration ";
  Base::Dump(out);
  if (HasMaxDepth()) out << " with maxDepth " << maxDepth_;
  out << "\n";
}
void Penetration::Stream(VekOzmStream& stream) const {
  Base::Stream(stream);
  stream.WriteDouble(maxDepth_);
}
void Penetration::UnStream(VekOzmStream& stream, VekGeoQBRScaleManager* scale) {
  Base::UnStream(stream, scale);
  VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, maxDepth_);
}
void Penetration::ScaleOption(const VekGeoQBRScaleManager* scale) { ScaleLength(scale, maxDepth_); }

Segmentation& Segmentation::operator=(const Segmentation& other) {
  Base::operator=(other);
  sagitta_ = other.sagitta_, maxRelativeLength_ = other.maxRelativeLength_;
  return *this;
}
// From an option of another kind just the flag is taken; sagitta_ and maxRelativeLength_ keep
// their values.
Base& Segmentation::operator=(const Base& other) {
  if (const auto* same = dynamic_cast<const Segmentation*>(&other)) return *this = *same;
  return Base::operator=(other);
}
const char* Segmentation::GetType() const { return "VekClashRegionSegmentationOption"; }
bool Segmentation::IsATypeOf(const char* name) const {
  return std::strcmp(name, "VekClashRegionSegmentationOption") == 0 || Base::IsATypeOf(name);
}
void Segmentation::Dump(VekOzmOutput& out) const {
  out << " Segmentation ";
  Base::Dump(out);
  // The values are left out while the option is inactive, though Stream writes them in either
  // case.
  if (IsOptionActivate()) out << " with sagitta=" << sagitta_ << " and maxRelativeLength=" << maxRelativeLength_;
  out << "\n";
}
void Segmentation::Stream(VekOzmStream& stream) const {
  Base::Stream(stream);
  // The sagitta goes before the ratio, and UnStream reads them back in that order; two doubles
  // swapped would go unnoticed.
  stream.WriteDouble(sagitta_), stream.WriteDouble(maxRelativeLength_);
}
// The relative length is a ratio: it is the same at every scale.
void Segmentation::UnStream(VekOzmStream& stream, VekGeoQBRScaleManager* scale) {
  Base::UnStream(stream, scale);
  VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, sagitta_);
  stream.ReadDouble(maxRelativeLength_);
}
void Segmentation::ScaleOption(const VekGeoQBRScaleManager* scale) { ScaleLength(scale, sagitta_); }
