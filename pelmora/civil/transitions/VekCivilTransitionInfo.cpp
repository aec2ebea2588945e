/*
 * Holds the kind of a civil transition together with its values, and copies, streams, prints and
 * creates it. The info keeps a type and a data object that may be null; the data is either two
 * lengths and a radius, or one value with a tag for its meaning. Stream writes the newest layout
 * only, while UnStream also reads older ones, so the order of the fields in the two has to stay in
 * step. The factories at the end make infos from plain values or parameters.
 */
#include "pelmora/civil/VekCivilTransitionInfo.h"

#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekUnicodeString.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

VekCivilTransitionData::~VekCivilTransitionData() = default;

std::unique_ptr<VekCivilTransitionData> VekCivilTransitionDataLineCircleLine::Clone() const {
  return std::make_unique<VekCivilTransitionDataLineCircleLine>(*this);
}

// UnStream reads the three in this same order.
void VekCivilTransitionDataLineCircleLine::Stream(VekOzmStream& stream) const {
  for (const VekCivilHorizParam* param : {&l1_, &l2_, &r_}) param->Stream(stream);
}

void VekCivilTransitionDataLineCircleLine::Dump(VekOzmOutput& out) const {
  out << "VekCivilTransitionDataLineCircleLine:\n   |L1: " << l1_.String(-1) << "\n   |L2: " << l2_.String(-1)
      << "\n   |R:  " << r_.String(-1) << "\n";
}

std::unique_ptr<VekCivilTransitionData> VekCivilTransitionDataLineLine::Clone() const {
  return std::make_unique<VekCivilTransitionDataLineLine>(*this);
}

void VekCivilTransitionDataLineLine::Stream(VekOzmStream& stream) const {
  stream.WriteLong(type_);
  stream.WriteDouble(value_);
}

// A type not listed here prints as a question mark followed by its number in place of the value.
void VekCivilTransitionDataLineLine::Dump(VekOzmOutput& out) const {
  const char* const name = type_ == VekCivilL                 ? "L"
                           : type_ == VekCivilHorizontalL     ? "HorizontalL"
                           : type_ == VekCivilK               ? "K"
                           : type_ == VekCivilCurvatureRadius ? "CurvatureRadius"
                           : type_ == VekCivilChord           ? "Chord"
                                                              : nullptr;
  out << "VekCivilTransitionDataLineLine:\n   |" << (name ? name : "?") << ": ";
  name ? out << value_ : out << static_cast<int>(type_);
  out << "\n";
}

// The cast is unchecked, so the info passed must really be a VekCivilTransitionInfo. The caller
// owns the copy; null gives null.
VekCivilTransitionInfo* VekCivilTransitionInfo::Clone(const VekPGMCivilTransitionInfo* info) {
  return info ? new VekCivilTransitionInfo(static_cast<const VekCivilTransitionInfo&>(*info)) : nullptr;
}

namespace {

// The first version of the record that has each item, or has it in its present form.
// Before it had a version of its own, that of the record around it counted.
enum Version { kHasOwnVersion = 6, kHasParameters = 10, kNewest = 10 };

}  // namespace

// The type goes before the data because the reader chooses the layout by it. For both known types,
// an info without data therefore comes back with data, made of the placeholder values written
// here.
void VekCivilTransitionInfo::Stream(VekOzmStream& stream) const {
  using Def = VekCivilCurveDef;
  stream.WriteLong(kNewest);
  stream.WriteLong(type_);
  // Values that are not set are the same as missing data.
  if (data_)
    data_->Stream(stream);
  else if (type_ == VekCivilTransitionLineCircleLine)
    for (const Def::ParamType type : {Def::LENGTH, Def::LENGTH, Def::RADIUS}) VekCivilHorizParam(type).Stream(stream);
  else
    VekCivilTransitionDataLineLine(VekCivilTransitionInfoType{}, 0).Stream(stream);
}

// The version passed in is that of the surrounding record. From 6 on it only tells that the info's
// own version comes first, which then replaces it: with 7 outside and 10 inside, the parameters
// are read as 10. The caller owns the result.
VekCivilTransitionInfo* VekCivilTransitionInfo::UnStream(VekOzmStream& stream, const VekGeoQBRScaleManager* manager,
                                                         int version) {
  // Kept apart because the next read overwrites the version, while the test is needed once more
  // after the type.
  const bool hasOwnVersion = version >= kHasOwnVersion;
  int unused;
  if (hasOwnVersion) stream.ReadLong(version);
  const int type = stream.Read<int>();
  // Older records have one more number after the type; it is read only to reach the values behind
  // it.
  if (!hasOwnVersion) stream.ReadLong(unused);
  std::unique_ptr<VekCivilTransitionData> data;
  if (type == VekCivilTransitionLineCircleLine) {
    // Before version 10 a parameter was a bare number, so its kind comes from the place where it
    // stands.
    const auto read = [&](VekCivilCurveDef::ParamType param) {
      if (version >= kHasParameters) return VekCivilHorizParam::UnStream(manager, version, stream);
      const double value = VekGeoQBRScaleManager::ReadDouble(const_cast<VekGeoQBRScaleManager*>(manager), stream, 1);
      return VekCivilHorizParam(value, param);
    };
    // Separate declarators are read from left to right. As arguments of one call, the three reads
    // would have no fixed order.
    const VekCivilHorizParam l1 = read(VekCivilCurveDef::LENGTH), l2 = read(VekCivilCurveDef::LENGTH),
                             r = read(VekCivilCurveDef::RADIUS);
    data = std::make_unique<VekCivilTransitionDataLineCircleLine>(l1, l2, r);
  } else if (type == VekCivilTransitionLineLine) {
    const int info = stream.Read<int>();
    // All values are lengths, as the rate is, which is one for a percent.
    const double value = VekGeoQBRScaleManager::ReadDouble(const_cast<VekGeoQBRScaleManager*>(manager), stream, 1);
    data = std::make_unique<VekCivilTransitionDataLineLine>(static_cast<VekCivilTransitionInfoType>(info), value);
  }
  // A type that is neither of the two gives an info with null data.
  return new VekCivilTransitionInfo(static_cast<VekCivilTransitionType>(type), std::move(data));
}

void VekCivilTransitionInfo::Dump(VekOzmOutput& out) const {
  if (data_)
    data_->Dump(out);
  else
    out << "Transition info has NULL data\n";
}

// --- Factories

VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType type, const VekCivilCurveParam& l1,
                                                        const VekCivilCurveParam& l2, const VekCivilCurveParam& r) {
  std::unique_ptr<VekCivilTransitionData> data;
  // The info is a line-circle-line one whatever type is passed; another type shows only in its
  // null data.
  if (type == VekCivilTransitionLineCircleLine)
    data = std::make_unique<VekCivilTransitionDataLineCircleLine>(l1, l2, r);
  return new VekCivilTransitionInfo(VekCivilTransitionLineCircleLine, std::move(data));
}

VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType type, double l1, double l2, double r) {
  using Param = VekCivilCurveParam;
  // Hands the numbers on as two lengths and a radius, so the rule for the type is that of the
  // function above.
  return VekCreateVekCivilTransitionInfo(type, Param(VekCivilCurveDef::LENGTH, l1), Param(VekCivilCurveDef::LENGTH, l2),
                                         Param(VekCivilCurveDef::RADIUS, r));
}

VekCivilTransitionInfo* VekCreateVekCivilTransitionInfo(VekCivilTransitionType type, VekCivilTransitionInfoType info,
                                                        double value) {
  std::unique_ptr<VekCivilTransitionData> data;
  // As above: another type leaves the data null, yet the info is a line-line one.
  if (type == VekCivilTransitionLineLine) data = std::make_unique<VekCivilTransitionDataLineLine>(info, value);
  return new VekCivilTransitionInfo(VekCivilTransitionLineLine, std::move(data));
}
