// Record, replay and dumps of the surface-surface intersection.

#include "VekCartesianPoint.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekSurSurLoader.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  // Versions 8 to 23 keep the configuration after the four option bytes, where ReadInput takes it.
  // This bound works as a pair with kBeginsWithConfiguration.
  kHasConfiguration = 8,
  kHasContacts = 15,
  kHasSearchBox = 16,
  kHasFormerBoxes = 18,
  kBeginsWithConfiguration = 24,
  kHasKeptBorders = 26,
  // Unlike the kHas bounds, a kLacks bound is the first version without the item, so it is tested
  // with less-than: a record of version 31 still holds the tolerance and one of version 32 does
  // not.
  kLacksFormerTolerance = 32,
  kHasSignatures = 33,
  kLacksFormerBoxes = 34,
  // Raise this whenever WriteInput or WriteOutput changes what it writes, and give the new item
  // its own bound. The readers know the layout of a stream only by this number.
  kNewest = 34,
};

}  // namespace

// The string is built on the first call and shared by all operators, so the pointer stays valid
// after an operator is gone and must not be deleted. The same text is a key in the loader table
// below.
const VekString* VekIntersectionSurSurGen::GetDefaultOperatorId() {
  static const VekString id("VekIntersectionSurSur");
  return &id;
}
const VekString* VekIntersectionSurSurGen::GetOperatorId() { return GetDefaultOperatorId(); }

VekGeoOpTimer* VekIntersectionSurSurGen::GetTimer() { return VekTimerOf<"VekIntersectionSurSur">(); }

VekSoftwareConfiguration* VekIntersectionSurSurGen::GetSoftwareConfiguration() const {
  return state_->configuration.Get();
}

// The prefix has to be set before the record is made. An empty name leaves the prefix as it stands
// instead of clearing it.
VekExtOzmReplay* VekIntersectionSurSurGen::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  if (!state_->nameForReplay.IsEmpty()) VekOzmReplayRecord::SetPrefixeName(state_->nameForReplay.ConvertToChar());
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest);
}

// Only stores the name; it takes effect at the next call of IsRecordable.
void VekIntersectionSurSurGen::SetNameForReplay(const VekUnicodeString& name) { state_->nameForReplay = name; }

// --- Inputs

void VekIntersectionSurSurGen::WriteInput(VekOzmStream& stream) {
  // The order and width of these writes are the format of the record. ReadInput starts at the
  // limits, so the flag, the surfaces and the configuration must have been consumed before it is
  // called.
  stream.WriteBoolean(IsSurSurGenOperator());
  // An array of VekSurface pointers does not convert to an array of VekGeometry pointers, so each
  // element is converted into a local array first.
  VekGeometry* const surfaces[2] = {state_->surfaces[0], state_->surfaces[1]};
  stream.WriteGeometryZ9(surfaces, 2, "InputGeometry");
  VekExtOzmReplay::StreamConfig(state_->configuration.Get(), stream);
  for (int i = 0; i < 2; ++i) stream.WriteSurLimits(state_->limits[i], state_->surfaces[i]);
  stream.WriteLong(0);  // singular starts given
  for (const bool reaches : state_->reaches) stream.WriteLong(reaches);
  // One byte for each option. ReadInput assigns them by position, so a change of order here needs
  // the same change there and a new version.
  for (const bool option :
       {state_->searchesLoops, state_->searchesRegions, state_->numbersEnds, state_->isExtrapolated})
    stream.WriteUChar(option);
  stream.WriteBoolean(state_->findsContacts);
  stream.WriteBox(state_->searchBox);
  stream.WriteBoolean(state_->keepsBorders);
}

// Reads what WriteInput writes after the configuration, and also the layouts of older versions. A
// version 20 record, for example, holds limits, tolerance, starts, reaches, options,
// configuration, contacts, search box and two former boxes. Items that a record lacks keep the
// value they already have in the state.
void VekIntersectionSurSurGen::ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) {
  // Tied to this operator first, because ValidateOutputCommon later looks the manager up by the
  // operator alone.
  VekGeoQBRScaleManager::SetScaleManager(this, scale);
  // The limits are read with their surface at hand, so both surfaces must already be in the state.
  for (int i = 0; i < 2; ++i)
    VekGeoQBRScaleManager::ReadSurLimits(scale, stream, state_->surfaces[i], state_->limits[i]);
  double formerTolerance;
  // The value is dropped, but it has to be read in records before version 32, or all later reads
  // would be out of step.
  if (version < kLacksFormerTolerance) stream.ReadDouble(formerTolerance);
  int value;
  // Skips the long that WriteInput sets to zero; the next loop overwrites the value.
  stream.ReadLong(value);
  for (bool& reaches : state_->reaches) stream.ReadLong(value), reaches = value != 0;
  uchar options[4], flag = 0;
  for (uchar& option : options) stream.ReadUChar(option);
  state_->searchesLoops = options[0], state_->searchesRegions = options[1], state_->numbersEnds = options[2];
  state_->isExtrapolated = options[3];
  // Version 20 enters here, while version 7 has no configuration and version 24 has it ahead of
  // the limits.
  if (version >= kHasConfiguration && version < kBeginsWithConfiguration &&
      IsSurSurGenOperator()) {  // newer records begin with it
    VekSoftwareConfiguration* configuration;
    VekExtOzmReplay::UnStreamConfig(stream, configuration);
    state_->configuration = VekConfigurationRef(configuration);
  }
  // The stream gives a uchar and the state holds another type, so the byte passes through flag.
  if (version >= kHasContacts) stream.ReadBoolean(flag), state_->findsContacts = flag;
  if (version >= kHasSearchBox) VekGeoQBRScaleManager::ReadBox(scale, stream, state_->searchBox);
  VekMathBox formerBox;
  // The version does not change in the loop, so it runs twice for versions 18 to 33 and otherwise
  // not at all. The boxes are read only to move past them.
  for (int i = 0; i < 2 && version >= kHasFormerBoxes && version < kLacksFormerBoxes; ++i) stream.ReadBox(formerBox);
  if (version >= kHasKeptBorders) stream.ReadBoolean(flag), state_->keepsBorders = flag;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionSurSur(VekOzmStream& stream, short, short version) {
  return VekLoadSurSur<VekIntersectionSurSurGen>(stream, version, "VekIntersectionSurSurGen");
}
// Both the operator id and the class name lead to the same loader, so a record made under either
// name can be replayed.
static const VekReplayLoader loaders[] = {{"VekIntersectionSurSur", &VekLoadVekIntersectionSurSur},
                                          {"VekIntersectionSurSurGen", &VekLoadVekIntersectionSurSur}};

// --- Results

void VekIntersectionSurSurGen::WriteOutput(VekOzmStream& stream) {
  // The three counts come first because ValidateOutputCommon compares them before anything else
  // and DumpOutput reads nothing more. Regions are recorded by their count alone.
  stream.WriteLong(GetNumberOfPoints());
  stream.WriteLong(GetNumberOfCurves());
  stream.WriteLong(GetNumberOfSurfaces());
  for (const auto& point : state_->points)
    for (int i = 0; i < 2; ++i) stream.WriteSurParam(point->GetParam(i), state_->surfaces[i]);
  // Without curves the record ends here. ValidateOutputCommon stops under the same condition, and
  // the two must stay alike.
  if (state_->curves.empty()) return;
  VekGeometryPack pack(state_->configuration.Get(), nullptr);
  for (const VekSurSurCurveRef& curve : state_->curves) pack.AddCurve(curve->GetEdgeCurve(1));
  pack.Stream(stream);
  // Signatures follow the whole pack, one for each curve in list order, and are taken on the first
  // surface only.
  for (const VekSurSurCurveRef& curve : state_->curves) stream.WriteLong(curve->GetSignatureOn(0));
}

// Records older than version 16 are checked by their counts alone.
uchar VekIntersectionSurSurGen::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  return ValidateOutputCommon(stream, out, version, version >= kHasSearchBox);
}

// Returns 1 when the results agree with the record and 0 when they do not. The reads follow
// WriteOutput step by step, so a change in one needs the same change in the other.
uchar VekIntersectionSurSurGen::ValidateOutputCommon(VekOzmStream& stream, VekOzmOutput& out, int version,
                                                     uchar detailed) {
  VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  // A closed configuration replayed with a scale manager is accepted before any of the recorded
  // output is read.
  if (scale && VekGeoQBRScaleManager::IsClosedConfig(state_->configuration.Get(), out)) return 1;
  int counts[3];
  for (int& count : counts) stream.ReadLong(count);
  // The loops below are driven by the present results, so they can only pair with the record if
  // the counts agree.
  if (counts[0] != GetNumberOfPoints() || counts[1] != GetNumberOfCurves() || counts[2] != GetNumberOfSurfaces())
    return 0;
  if (!detailed) return 1;
  // With a resolution of 0.001, points 0.0005 apart pass, 0.003 gives a warning and 0.007 an
  // error. Both messages make the result 0.
  const double warning = GetFactory()->GetResolution(), error = 5 * warning;
  uchar isValid = 1;
  if (!state_->points.empty())
    out << "**** Compare all the  SurParams with the reference"
        << " Error tolerance = " << error << " and warning tolerance = " << warning << "\n";
  for (const auto& point : state_->points)
    for (int i = 0; i < 2; ++i) {
      VekSurParam recorded;
      VekGeoQBRScaleManager::ReadSurParam(scale, stream, state_->surfaces[i], recorded);
      const double apart = recorded.DistanceTo(point->GetParam(i));
      if (apart <= warning) continue;
      out << (apart > error ? " !! Error !! : SurfaceParam is different from the reference."
                            : " ! Warning ! : SurfaceParams are not exactly the same.");
      isValid = 0;
    }
  if (state_->curves.empty()) return isValid;
  VekGeometryPack recorded(state_->configuration.Get(), nullptr), current(state_->configuration.Get(), nullptr);
  recorded.UnStream(stream, scale != nullptr);
  for (const VekSurSurCurveRef& curve : state_->curves) current.AddCurve(curve->GetEdgeCurve(1));
  // The counts of the packs are compared first, and Compare runs only if they are equal.
  if (recorded.GetNumberOfCurves() != current.GetNumberOfCurves() ||
      current.Compare(&recorded, &out, error, warning) != VekCheckOK)
    return 0;
  // Records before version 33 hold no signatures, so nothing is read for them. A mismatch does not
  // end the loop, so each differing curve is reported.
  for (size_t i = 0; i < state_->curves.size() && version >= kHasSignatures; ++i) {
    int signature;
    stream.ReadLong(signature);
    if (signature == state_->curves[i]->GetSignatureOn(0)) continue;
    out << "!! ERROR !! Curve-" << static_cast<int>(i) << " signature does not match reference";
    isValid = 0;
  }
  return isValid;
}

// --- Dumps

void VekIntersectionSurSurGen::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, state_->configuration.Get());
  out << "*************\n  Please open the 3D window and push CheckInputs to visualise the inputs\n*************\n\n"
      << "========= Common SSGen options =========\n\n";
  for (int i = 0; i < 2; ++i)
    out << "Surface-" << i << ": " << VekGeoOpDebug::StringForID(state_->surfaces[i])
        << "  limits: " << VekGeoOpDebug::StringFromSurLimits(state_->limits[i], 1) << "\n";
  if (state_->searchBox.IsEmpty())
    out << "\nSearchInBox is empty\n";
  else
    out << "\nSearchInBox: " << state_->searchBox << "\n";
  // A dump may be asked for without a factory; the tolerance is then printed as 0.
  out << "Tolerance = " << (GetFactory() ? GetFactory()->GetResolution() : 0) << "\n";
}

// Prints the counts of a recorded output, in the order WriteOutput puts them. The points and
// curves that follow stay unread.
void VekIntersectionSurSurGen::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  for (const char* name : {"NbPoints   = ", "NbCurves   = ", "NbSurfaces = "}) {
    int count;
    stream.ReadLong(count);
    out << name << count << "\n";
  }
}

// Prints the present results straight from the state, so the cursors of a caller who is iterating
// do not move.
void VekIntersectionSurSurGen::DumpOutput(VekOzmOutput& out) {
  out << "NbPoints   = " << GetNumberOfPoints() << "\nNbCurves   = " << GetNumberOfCurves()
      << "\nNbSurfaces = " << GetNumberOfSurfaces() << "\n";
  for (const auto& point : state_->points)
    out << "Point " << VekGeoOpDebug::StringForID(point->GetFactoryCartesianPoint()) << " at "
        << VekGeoOpDebug::StringFromSurParam(point->GetParam(0)) << " x "
        << VekGeoOpDebug::StringFromSurParam(point->GetParam(1)) << "\n";
  if (!state_->curves.empty()) out << "\nCurve solutions\n---------------\n";
  for (size_t i = 0; i < state_->curves.size(); ++i) {
    out << "Curve-" << static_cast<int>(i) << ": ";
    // A curve without an edge is noted in the text, where GetEdgeCurve would report an error, so
    // the dump can go on to the remaining curves.
    if (VekEdgeCurve* edge = state_->curves[i]->GetEdgeCurve(1))
      out << VekGeoOpDebug::StringForID(edge) << "\t(signature " << int{state_->curves[i]->GetSignatureOn(0)} << ")\n";
    else
      out << " Edge-curve is not valid\n";
  }
  if (!state_->regions.empty()) out << "\nConfusion solutions\n-------------------\n";
  for (size_t i = 0; i < state_->regions.size(); ++i) {
    out << "\nConfusion-" << static_cast<int>(i) << "\n";
    // The number printed is the position of the edge within its region, not its index in the list
    // of curves above.
    for (int k = 0; k < state_->regions[i]->GetNumberOfEdges(); ++k) {
      const VekEdgeCurve* edge = state_->regions[i]->GetEdge(k)->GetEdgeCurve(1);
      out << "  Curve-" << k << (edge ? ": " : " is NULL");
      if (edge) out << VekGeoOpDebug::StringForID(edge);
      out << "\n";
    }
  }
}
