/*
 * Adds geometry, parameters, limits and knot vectors to the basic stream by turning them into the
 * blocks, integers and doubles that the base carries. What this layer must remember (geometry
 * records, replay context, kept configurations) sits in one state block that is made on demand.
 * Geometry passes through a record as one block of bytes, while parameters are placed on a curve
 * or surface that the caller supplies, so that geometry has to be read before the parameters on
 * it. Each reading method consumes its items in the order in which its writing partner produced
 * them.
 */
#include "VekOzmStream.h"

#include <cmath>
#include <memory>
#include <vector>

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryRecord.h"
#include "VekKnotVector.h"
#include "VekNurbsData.h"
#include "VekOzmnull.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "VekSurParamReference.h"
#include "VekSurface.h"

struct VekOzmStream::State {
  // Reading uses the first. Writing has one more for each open group, because a group may be skipped, and later data
  // must not depend on it. The reader recognizes an object by its tag. Made by the first geometry.
  std::vector<std::unique_ptr<VekGeometryRecord>> geometry{1};
  // Gives the record of the innermost open group and makes it at the first call, so a group
  // without geometry costs only a null pointer.
  VekGeometryRecord& Geometry() {
    if (!geometry.back()) geometry.back() = std::make_unique<VekGeometryRecord>();
    return *geometry.back();
  }
  VekExtOzmReplay* replay = nullptr;
  std::vector<VekSoftwareConfiguration*> configurations;  // one reference each
};

VekOzmStream::~VekOzmStream() {
  // The state is null when nothing beyond the base was used.
  if (!state_) return;
  for (VekSoftwareConfiguration* configuration : state_->configurations)
    VekSoftwareConfigurationRelease(configuration, this);
  delete state_;
}

VekOzmStream::State& VekOzmStream::Require() {
  if (!state_) state_ = new State;
  return *state_;
}

void VekOzmStream::WriteGeometryZ9(VekGeometry* const* objects, int count, const char* label) {
  // A bad array is reported and then written as an empty set, so the stream still holds a block at
  // this place.
  if (count < 0 || (count > 0 && !objects)) {
    VekOzmnull();
    count = 0;
  }
  // Inside a group this is the group's own record, which starts empty. An object that was written
  // before the group is therefore written again in it.
  const std::vector<uint8_t> block = Require().Geometry().Write(objects, count);
  WriteBytes(block.data(), block.size(), label);
}

void VekOzmStream::ReadGeometryZ9(VekGeometry** objects, int count, const char* label) {
  State& state = Require();
  size_t length = 0;
  const unsigned char* block = ReadBytes(length, label);
  state.Geometry().Read(block, length, objects, count);
  // This happens after each block, so the replay is given the factory again when a stream holds
  // several blocks.
  if (state.replay) state.replay->AddFactoryToClose(state.Geometry().GetFactory());
}

void VekOzmStream::OpenWriteStreamHeader(int version, const char* name) {
  VekMathStream::OpenWriteStreamHeader(version, name);
  // Only an empty slot is added. Its record is made when geometry is written in the group.
  Require().geometry.emplace_back();
}

void VekOzmStream::CloseWriteStreamHeader() {
  VekMathStream::CloseWriteStreamHeader();
  // Dropping the group's record makes the outer one forget nothing and learn nothing: what was
  // written only in the group is still new to it. With two nested groups the size goes from 3 to 2
  // to 1, and the test keeps the last record when there is one close too many.
  if (Require().geometry.size() > 1) state_->geometry.pop_back();
}

void VekOzmStream::WriteGeometryV5(VekGeometry* const* objects, int count, const char* label) {
  WriteGeometryZ9(objects, count, label);
}

void VekOzmStream::ReadGeometryV5(VekGeometry** objects, int count, const char* label) {
  ReadGeometryZ9(objects, count, label);
}

// A const method can not make the state, so a missing one is answered with null.
VekExtOzmReplay* VekOzmStream::GetReplayContext() const { return state_ ? state_->replay : nullptr; }
void VekOzmStream::SetReplayContext(VekExtOzmReplay* replay) { Require().replay = replay; }
VekGeoFactory* VekOzmStream::GetFactory() {
  // The front record is the one that reading uses. It is tested first because it is made only by
  // the first geometry.
  return state_ && state_->geometry.front() ? state_->geometry.front()->GetFactory() : nullptr;
}
void VekOzmStream::KeepConfiguration(VekSoftwareConfiguration* configuration) {
  // One reference is released for each entry, so a configuration that is kept twice needs two
  // references.
  Require().configurations.push_back(configuration);
}

// A parameter is written as its arc or patch, the local values and the global ones. The first two place it on a
// geometry that was extended, moved or scaled since; on one with the same knots the global values give back every bit.

// Whether knot + local is the recorded global value but for its rounding.
static bool IsSameNumber(double local, double global, double found) {
  // The tolerance grows with the numbers. For a global value of 1000 and a local one of 0.25 it is
  // about 1e-12, so a difference in the last bit (about 1.1e-13) passes and one of 1e-9 does not.
  // When both are 0 the tolerance is 0, and the comparison still accepts an exact match.
  return std::abs(global - found) <= 1e-15 * (std::abs(global) + std::abs(local));
}

// Whether the geometry has that arc or patch. A parameter on one that it lacks is placed by its global value.
static bool HasArc(const VekCrvParamReference* reference, int arc) {
  const VekKnotVector* knots = reference ? reference->GetKnotVector() : nullptr;
  // Without a reference there is nothing to contradict the arc, so any number passes. A reference
  // without knots has the single arc 1.
  if (!knots || knots->GetNumberOfArcs() == 0) return !reference || arc == 1;
  return arc >= knots->GetFirstArc() && arc <= knots->GetLastArc();
}
// A patch exists when clamping leaves its number unchanged. Without an axis only patch 1 is
// accepted.
static bool HasPatch(const VekSurPatchAxis* axis, int patch) { return axis ? axis->Clamp(patch) == patch : patch == 1; }

void VekOzmStream::WriteCrvParam(const VekCrvParam& param, const VekCurve*, const char* label) {
  const double values[2] = {param.GetLocalParam(), param.GetParam()};
  WriteLong(param.GetArc(), label);
  WriteDouble(values, 2, label);
}

void VekOzmStream::ReadCrvParam(VekCrvParam& param, const VekCurve* curve, const char* label) {
  int arc = 1;
  double values[2];  // local, global
  ReadLong(arc, label);
  ReadDouble(values, 2, label);
  // The fault is reported after the values were read, so the stream already stands behind this
  // parameter.
  if (!curve) VekOzmnull();
  const VekCrvParamReference* reference = curve ? curve->GetParamReference() : nullptr;
  VekCrvParam exact;
  // Both placements are made and then compared. Take arc 2, local 0.5 and global 10.5: if arc 2
  // still starts at 10, both give 10.5 and the exact one is taken. If it now starts at 20, the
  // local placement gives 20.5, the two disagree, and the local one stays.
  exact.SetParam(values[1], reference);
  const bool hasArc = HasArc(reference, arc);
  if (hasArc) param.SetParam(values[0], arc, reference);
  // The arc must agree as well as the number. If the global value was put into another arc, as can
  // happen at a knot that two arcs share, the recorded arc is kept.
  if (!hasArc || (exact.GetArc() == arc && IsSameNumber(values[0], values[1], param.GetParam()))) param = exact;
}

void VekOzmStream::WriteCrvLimits(const VekCrvLimits& limits, const VekCurve* curve, const char* label) {
  WriteBoolean(!limits.IsEmpty(), label);
  if (limits.IsEmpty()) return;
  WriteCrvParam(limits.GetLow(), curve, label);
  WriteCrvParam(limits.GetHigh(), curve, label);
}

void VekOzmStream::ReadCrvLimits(VekCrvLimits& limits, const VekCurve* curve, const char* label) {
  uchar defined = 0;
  ReadBoolean(defined, label);
  if (!defined) {
    // Limits that the caller passed in are overwritten, so no old values survive an undefined
    // record.
    limits = VekCrvLimits();
    return;
  }
  VekCrvParam low, high;
  ReadCrvParam(low, curve, label);
  ReadCrvParam(high, curve, label);
  limits.SetExtremities(low, high);
}

void VekOzmStream::WriteSurParam(const VekSurParam& param, const VekSurface*, const char* label) {
  const int patches[2] = {param.GetPatchU(), param.GetPatchV()};
  const double values[4] = {param.GetLocalU(), param.GetLocalV(), param.GetParamU(), param.GetParamV()};
  WriteLong(patches, 2, label);
  WriteDouble(values, 4, label);
}

void VekOzmStream::ReadSurParam(VekSurParam& param, const VekSurface* surface, const char* label) {
  int patches[2] = {1, 1};
  double values[4];  // local u and v, global u and v
  ReadLong(patches, 2, label);
  ReadDouble(values, 4, label);
  if (!surface) VekOzmnull();
  const VekSurParamReference* reference = surface ? surface->GetParamReference() : nullptr;
  param = VekSurParam(values[0], patches[0], values[1], patches[1], reference);
  const VekSurParam exact(values[2], values[3], reference);
  // One missing patch is enough to place both directions by their global values. Without a
  // reference there are no axes to ask, and the test is skipped.
  if (reference && !(HasPatch(reference->GetAxisU(), patches[0]) && HasPatch(reference->GetAxisV(), patches[1]))) {
    param = exact;
    return;
  }
  // The exact parameter replaces the other one only as a whole. If the surface changed in v alone,
  // u also keeps its local placement.
  if (exact.GetPatchU() == patches[0] && exact.GetPatchV() == patches[1] &&
      IsSameNumber(values[0], values[2], param.GetParamU()) && IsSameNumber(values[1], values[3], param.GetParamV()))
    param = exact;
}

void VekOzmStream::WriteSurLimits(const VekSurLimits& limits, const VekSurface* surface, const char* label) {
  WriteBoolean(!limits.IsEmpty(), label);
  if (limits.IsEmpty()) return;
  WriteSurParam(limits.GetLow(), surface, label);
  WriteSurParam(limits.GetHigh(), surface, label);
}

void VekOzmStream::ReadSurLimits(VekSurLimits& limits, const VekSurface* surface, const char* label) {
  uchar defined = 0;
  ReadBoolean(defined, label);
  if (!defined) {
    limits = VekSurLimits();
    return;
  }
  VekSurParam low, high;
  ReadSurParam(low, surface, label);
  ReadSurParam(high, surface, label);
  limits.SetExtremities(low, high);
}

void VekOzmStream::WriteKnotVector(const VekKnotVector* knots, const char* label) {
  WriteBoolean(knots != nullptr, label);
  if (!knots) return;
  const int heads[6] = {knots->GetDegree(),      knots->GetInitialDegree(),    knots->IsPeriodic(),
                        knots->GetIndexOffset(), knots->GetRightIndexOffset(), knots->GetNumberOfKnots()};
  std::vector<int> multiplicities(static_cast<size_t>(heads[5]));
  // Knots are numbered from 1, the array from 0.
  for (int i = 0; i < heads[5]; ++i) multiplicities[static_cast<size_t>(i)] = knots->GetKnotMultiplicity(i + 1);
  WriteLong(heads, 6, label);
  WriteDouble(knots->GetKnots(), heads[5], label);
  WriteLong(multiplicities.data(), heads[5], label);
}

void VekOzmStream::ReadKnotVector(VekKnotVector*& knots, const char* label) {
  knots = nullptr;
  uchar present = 0;
  ReadBoolean(present, label);
  if (!present) return;
  int heads[5];  // degree, initial degree, periodic, offsets
  ReadLong(heads, 5, label);
  // This is the sixth number of the heads that were written. It sizes both arrays, so it is read
  // apart from the other five.
  const int count = ReadCount(sizeof(double), label);
  std::vector<double> values(static_cast<size_t>(count));
  std::vector<int> multiplicities(values.size());
  ReadDouble(values.data(), count, label);
  ReadLong(multiplicities.data(), count, label);
  // Nothing else limits the degrees, and control points are counted with them.
  for (const int degree : {heads[0], heads[1]})
    if (degree < 0 || degree > VekNurbsData::kMaxDegree) Fail("the degree of a knot vector", "another number");
  // The pointer owns the vector until the end, so an error raised on the way deletes it and leaves
  // the caller with null.
  auto made = std::make_unique<VekKnotVector>(heads[0]);
  // A count of 0 is legal: the vector then has its degrees and offsets but no knots, and the
  // soundness test below is skipped too.
  if (count > 0) made->SetNonUniformKnotVector(heads[0], count, values.data(), multiplicities.data());
  made->SetPeriodic(heads[2]);
  made->SetIndexOffset(heads[3]);
  made->SetRightIndexOffset(heads[4]);
  made->SetInitialDegree(heads[1]);
  if (count > 0 && !made->IsSound())
    VekGeometricObjectsInputError::Raise("The recorded knots do not make a knot vector");
  knots = made.release();
}
