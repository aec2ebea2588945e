// Record, replay and dumps of the intersection of a plane with a surface.

#include <algorithm>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekIntersectionPlnSurCx2.h"
#include "VekMathVector.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSetOfSurParams.h"
#include "VekSurSurInits.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasOptions = 2, kNewest = 2 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekIntersectionPlnSurCx2::GetOperatorId() { return VekIdOf<"VekIntersectionPlnSur">(); }
VekGeoOpTimer* VekIntersectionPlnSurCx2::GetTimer() { return VekTimerOf<"VekIntersectionPlnSur">(); }

// The stream is purely positional. An item added to WriteInput needs a higher kNewest and a
// version test in ReadInput, as kHasOptions has; without the test an older record would be read
// out of step.
VekExtOzmReplay* VekIntersectionPlnSurCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest);
}

// --- Inputs

void VekIntersectionPlnSurCx2::WriteInput(VekOzmStream& stream) {
  // The plane goes first whatever the caller's order was. That order survives in the short written
  // next: planeSide_ 0 gives 1 and planeSide_ 1 gives 0, which the constructor takes back as
  // `invert`.
  VekGeometry* const inputs[2] = {GetPlane(), GetSurface()};
  stream.WriteGeometryZ9(inputs, 2);
  stream.WriteShort(static_cast<short>(1 - planeSide_)), stream.WriteShort(0);
  stream.WriteBoolean(extrapolates_), stream.WriteLong(isCanonicalOnPlane_), stream.WriteBoolean(asksForWarning_);
  VekExtOzmReplay::StreamConfig(state_->configuration.Get(), stream);
  const int order[2] = {planeSide_, 1 - planeSide_};
  for (const int side : order) stream.WriteSurLimits(state_->limits[side], state_->surfaces[side]);
  for (const int side : order)
    stream.WriteShort(state_->surfaces[side]->GetLimits().IsContaining(state_->limits[side]) != 0);
  const VekSurSurInits& in = *inits_;
  const int n = in.GetNumberOfInits();
  const bool hasTangents = !in.tangents.empty();
  stream.WriteShort(in.isGuided);
  // The count holds for the signs too: ReadInput takes exactly n of them when the flag is set, so
  // givenSigns_ has to be empty or of that length.
  stream.WriteLong(n), stream.WriteShort(!givenSigns_.empty()), stream.WriteShort(hasTangents);
  for (int i = 0; i < n; ++i) {
    double uv[2];
    // Only the parameters on the other surface are recorded. ReadInput evaluates the point there
    // and locates it on the plane again, so both halves of a starting point agree after a replay.
    in.params[1 - planeSide_].Get(i).GetParams(uv[0], uv[1]);
    for (const double value : uv) stream.WriteDouble(value);
  }
  for (const VekIntersectionSign sign : givenSigns_) stream.WriteShort(static_cast<short>(sign));
  stream.WriteLong(hasTangents ? n : 0);
  for (int i = 0; i < n && hasTangents; ++i) {  // as directions in space
    VekMathVector u, v;
    GetSurface()->EvalFirstDeriv(in.params[1 - planeSide_].Get(i), u, v);
    // A tangent takes four numbers per starting point, two for each side in the caller's order.
    // With the plane as side 0, point 2 has its surface part at 4 * 2 + 2 * 1 = 10 and 11.
    // Normalizing drops the length, so a replay gets back the direction but not the magnitude.
    const double* const own = &in.tangents[4 * static_cast<size_t>(i) + 2 * static_cast<size_t>(1 - planeSide_)];
    VekMathVector tangent = u * own[0] + v * own[1];
    tangent.Normalize();
    for (int k = 0; k < 3; ++k) stream.WriteDouble(tangent[k]);
  }
  stream.WriteBoolean(state_->searchesLoops);
  for (const int side : order) stream.WriteShort(state_->reaches[side]);
  // Since version 2
  for (const bool option : {in.isNonCutting, in.isOnlyBetweenInits, in.converges}) stream.WriteBoolean(option);
  stream.WriteBox(state_->searchBox);
}

void VekIntersectionPlnSurCx2::ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) {
  ScaleManager::SetScaleManager(this, scale);
  const int order[2] = {planeSide_, 1 - planeSide_};
  for (const int side : order) ScaleManager::ReadSurLimits(scale, stream, state_->surfaces[side], state_->limits[side]);
  // Whether limits were held on the plane is not in the record; it is derived from the limits just
  // read, which differ from the plane's own if they were.
  holdsPlane_ = state_->limits[planeSide_] != GetPlane()->GetLimits();
  short flags[2], isGuided, hasSigns, hasTangents;
  // These are the two containment flags that WriteInput puts after the limits; they have to be
  // taken here or each later read would be shifted.
  for (short& flag : flags) stream.ReadShort(flag);
  int n;
  stream.ReadShort(isGuided), stream.ReadLong(n), stream.ReadShort(hasSigns), stream.ReadShort(hasTangents);
  VekSetOfSurParams sets[2];
  for (int i = 0; i < n; ++i) {
    double uv[2];
    for (double& value : uv) ScaleManager::ReadDouble(scale, stream, 1, value);
    sets[1 - planeSide_].Add(GetSurface()->CreateParam(uv[0], uv[1]));
    sets[planeSide_].Add(LocateOnPlane(GetSurface()->EvalPoint(sets[1 - planeSide_].Get(i))));
  }
  std::vector<VekIntersectionSign> signs;
  for (int i = 0; i < n && hasSigns; ++i) signs.push_back(static_cast<VekIntersectionSign>(stream.Read<short>()));
  const int m = stream.Read<int>();
  std::vector<VekMathVector> directions(static_cast<size_t>(std::max(m, 0)));
  // Directions have no unit of length, so they are read without the scale manager, unlike the
  // parameters above.
  for (VekMathVector& direction : directions)
    for (int k = 0; k < 3; ++k) stream.ReadDouble(direction[k]);
  const bool searchesLoops = stream.Read<bool>();
  for (const int side : order) state_->reaches[side] = stream.Read<short>() != 0;
  if (isGuided) {
    std::vector<double> tangents;
    // The second count is n or 0. When it differs from n the list stays empty and
    // SetStartingPoints gets null, so tangents are never paired with the wrong points.
    for (size_t i = 0; i < directions.size() && m == n; ++i) {
      double x[4], tangent[4] = {};
      // Parameters of both sides are needed in the caller's order, since the direction in space is
      // turned back into two numbers on each surface.
      for (int side = 0; side < 2; ++side) sets[side].Get(static_cast<int>(i)).GetParams(x[2 * side], x[2 * side + 1]);
      Compute4DTangentFrom3DTangent(x, directions[i], tangent);
      tangents.insert(tangents.end(), tangent, tangent + 4);
    }
    SetStartingPoints(sets[0], sets[1], hasSigns ? signs.data() : nullptr, tangents.empty() ? nullptr : tangents.data(),
                      searchesLoops);
  }
  // Repeated for records without guidance, which do not get to SetStartingPoints.
  state_->searchesLoops = searchesLoops;
  // A version 1 record ends here; the three options and the search box then keep the values they
  // already have.
  if (version < kHasOptions) return;
  for (bool* option : {&inits_->isNonCutting, &inits_->isOnlyBetweenInits, &inits_->converges})
    *option = stream.Read<bool>();
  ScaleManager::ReadBox(scale, stream, state_->searchBox);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionPlnSur(VekOzmStream& stream, short, short version) {
  VekScaledInput input(stream, "", "VekIntersectionPlnSurCx2", 2);
  if (!input.geometry) return nullptr;
  VekSurface* surfaces[2];
  // The type is tested before the conversion, so a record that holds something other than a
  // surface ends in null instead of an operator.
  for (int i = 0; i < 2; ++i) {
    if (VekReportIf(!input.all[i]->IsATypeOf(VekSurface::kType))) return nullptr;
    surfaces[i] = VekReadAs<VekSurface>(input.all[i]);
  }
  short invert, reserved;
  uchar extrapolates, asksForWarning;
  int isCanonicalOnPlane;
  // These reads follow the first part of WriteInput item by item, and ReadInput goes on where they
  // stop. They cannot move into ReadInput, because `invert` and the configuration are constructor
  // arguments.
  stream.ReadShort(invert), stream.ReadShort(reserved);
  stream.ReadBoolean(extrapolates), stream.ReadLong(isCanonicalOnPlane), stream.ReadBoolean(asksForWarning);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // ReadInput is protected; the local class makes it callable from this free function.
  struct Loaded : VekIntersectionPlnSurCx2 {
    using VekIntersectionPlnSurCx2::ReadInput;
    using VekIntersectionPlnSurCx2::VekIntersectionPlnSurCx2;
  };
  auto op = std::make_unique<Loaded>(input.factory, configuration, surfaces[0], surfaces[1], invert);
  op->SetExtrapol(extrapolates);
  if (isCanonicalOnPlane) op->SetCanonicalPCurveOnPlane();
  if (asksForWarning) op->SetUnstableWarning();
  // The surfaces must be in place by now, as limits and starting points are read against them.
  // release() ends the loader's ownership of the scale manager, and ReadInput attaches it to the
  // operator, where ValidateOutput looks it up.
  op->ReadInput(stream, version, input.scale.release());
  return op.release();
}
// The name has to equal the one from GetOperatorId, which lacks the ending of the class name.
static const VekReplayLoader loader("VekIntersectionPlnSur", &VekLoadVekIntersectionPlnSur);

// --- Results

namespace {
// Uses the operator's own curve cursor and rewinds it at the end, so a caller in the middle of an
// iteration loses its place.
void AddEdgeCurves(VekIntersectionSurSur& op, VekGeometryPack& pack) {
  for (op.BeginningCurve(); op.NextCurve();) pack.AddCurve(op.GetEdgeCurve());
  op.BeginningCurve();
}
}  // namespace

void VekIntersectionPlnSurCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfCurves());
  // After a zero count no pack follows; both readers of this output rely on that and stop at zero
  // too.
  if (GetNumberOfCurves() == 0) return;
  VekGeometryPack pack(state_->configuration.Get(), nullptr);
  AddEdgeCurves(*this, pack);
  pack.Stream(stream);
}

uchar VekIntersectionPlnSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  // A scaled replay in a closed configuration counts as valid without any comparison, and nothing
  // is read from the stream.
  if (scale && ScaleManager::IsClosedConfig(state_->configuration.Get(), out)) return 1;
  const int n = stream.Read<int>();
  // The count decides first: 3 recorded curves against 2 current ones give 0 before any geometry
  // is unpacked, while equal counts still have to pass the comparison of the packs.
  if (n != GetNumberOfCurves()) {
    out << "Number of Curves not matching --> KO!!!\n";
    return 0;
  }
  out << "Number of Curves are matching --> OK!!!\n";
  if (n == 0) return 1;
  VekGeometryPack recorded(state_->configuration.Get(), nullptr), current(state_->configuration.Get(), nullptr);
  recorded.UnStream(stream, scale != nullptr);
  AddEdgeCurves(*this, current);
  const double resolution = GetFactory()->GetResolution();
  if (current.Compare(&recorded, &out, 5 * resolution, resolution) == VekCheckOK) return 1;
  out << "Geometry pack comparison is KO\n";
  return 0;
}

// --- Dumps

void VekIntersectionPlnSurCx2::Dump(VekOzmOutput& out) {
  if (!GetPlane() || !GetSurface()) return VekOzmnull();
  const auto print = [&](const char* name, int side) {
    const VekSurface* const surface = state_->surfaces[side];
    out << name << " --> " << surface->IsA() << " - " << static_cast<int>(surface->GetPersistentTag())
        << "\n Limits: " << VekGeoOpDebug::StringFromSurLimits(state_->limits[side]) << "\n";
  };
  print("Implicit Surface", planeSide_), print("Surface", 1 - planeSide_);
  out << "Invert Value : " << 1 - planeSide_ << "\nExtrapol = " << (extrapolates_ ? "TRUE" : "FALSE")
      << "\nCanonicalOnPlane = " << int{isCanonicalOnPlane_}
      << "\nUnstableWarning = " << (asksForWarning_ ? "TRUE" : "FALSE") << "\n";
  if (inits_->isGuided) out << "Init/Exit Case = TRUE\n";
}

void VekIntersectionPlnSurCx2::DumpOutput(VekOzmOutput& out) {
  VekOzmOperator::DumpOutput(out);
  out << "Number of solution curves = " << GetNumberOfCurves() << "\n";
  int i = 0;
  for (BeginningCurve(); NextCurve(); ++i)
    out << "Curve solution " << i << "\n  pCurve (Plane)  : " << VekGeoOpDebug::StringForID(GetPCurve(GetPlane()))
        << "\n  pCurve (Surface): " << VekGeoOpDebug::StringForID(GetPCurve(GetSurface()))
        << "\n  EC              : " << VekGeoOpDebug::StringForID(GetEdgeCurve()) << "\n";
  BeginningCurve();
}

void VekIntersectionPlnSurCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int n = stream.Read<int>();
  out << "Solution number of curves = " << n << "\n";
  if (n == 0) return;
  VekGeometryPack pack(state_->configuration.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  // The smaller number bounds the loop, so a count of 4 in front of a pack of 3 prints three
  // curves.
  for (int i = 1; i <= std::min(n, pack.GetNumberOfCurves()); ++i)
    out << "CURVE : " << i << " " << VekGeoOpDebug::StringForID(pack.GetCurve()) << "\n";
}
