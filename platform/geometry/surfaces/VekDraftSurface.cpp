/*
 * Keeps a draft as a basic ruled surface plus a private record of the data that made it, and takes
 * both to and from files. The record holds a copy of the data, uses of the geometry they refer to
 * and, if one was set, a tool, which is handled through functions registered by SetToolOperations.
 * The constructor fills the record, SetTool and SetProfileLimits change it, and CreateDescription
 * and CreateTool hand out copies. Copy, ReferencesOf, Write and Read each distinguish the forms of
 * the data, so a new form concerns all four.
 */
#include "VekDraftSurface.h"

#include <atomic>
#include <vector>

#include "VekDraftBothSidesNeutralNeutralSurfaceCreationData.h"
#include "VekDraftBothSidesSurfaceCreationData.h"
#include "VekDraftSurfaceCreationData.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekLaw.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekReferenceVisitor.h"
#include "VekReportIf.h"
#include "VekSimpleDraftSurfaceCreationData.h"

using Simple = VekSimpleDraftSurfaceCreationData;
using BothSides = VekDraftBothSidesSurfaceCreationData;
using NeutralNeutral = VekDraftBothSidesNeutralNeutralSurfaceCreationData;

namespace {

// CreateTool and SetTool read this only after they see the flag below set. The deleter needs no
// test, because a tool can only come from these functions.
VekDraftSurfaceToolOperations toolOperations;
std::atomic<bool> hasToolOperations{false};

// Copies by dynamic type, so that the fields of derived data are not cut off. NeutralNeutral
// derives from BothSides and is tested first; in the other order it would come out as plain
// BothSides.
std::unique_ptr<VekDraftSurfaceCreationData> Copy(const VekDraftSurfaceCreationData& data) {
  std::unique_ptr<VekDraftSurfaceCreationData> copy;
  if (const auto* const simple = dynamic_cast<const Simple*>(&data))
    copy = std::make_unique<Simple>(*simple);
  else if (const auto* const neutral = dynamic_cast<const NeutralNeutral*>(&data))
    copy = std::make_unique<NeutralNeutral>(*neutral);
  else if (const auto* const both = dynamic_cast<const BothSides*>(&data))
    copy = std::make_unique<BothSides>(*both);
  else
    copy = std::make_unique<VekDraftSurfaceCreationData>(data);
  copy->tool = nullptr;
  return copy;
}

// Everything that the data refer to, the ruled surface apart.
std::vector<VekGeometry*> ReferencesOf(const VekDraftSurfaceCreationData& data) {
  // The order is that of the file: Write puts the list out as it stands and Read takes the entries
  // back one by one. Entries may be null.
  if (const auto* const simple = dynamic_cast<const Simple*>(&data))
    return {simple->support, simple->neutral, simple->edge, simple->pcurve, simple->angleLaw, simple->secondLaw};
  std::vector<VekGeometry*> references;
  if (const auto* const both = dynamic_cast<const BothSides*>(&data)) {
    references.assign(both->supports, both->supports + 3);
    references.insert(references.end(), both->contacts, both->contacts + 3);
  }
  return references;
}

// Runs in the initializer list, so a missing ruled surface is reported before the base class is
// built. A wrapping surface is replaced by its basic one.
VekSurface* RuledOf(const VekDraftSurfaceCreationData& data) {
  if (!data.ruled) VekGeometricObjectsInputError::Raise("A draft surface is given no ruled surface");
  return data.ruled->GetBasicSurface();
}

// The class of the tool is incomplete here, so the default deleter cannot be used. unique_ptr
// skips the deleter for null, so drafts without a tool work without registered functions.
struct ToolDeleter {
  void operator()(VekDraftSurfaceTool* tool) const { toolOperations.destroy(tool); }
};

}  // namespace

// Members are destroyed from last to first, so the tool goes while the uses and the data still
// exist.
struct VekDraftSurface::Record {
  std::unique_ptr<VekDraftSurfaceCreationData> data;
  std::vector<VekGeometryUse<VekGeometry>> uses;
  std::unique_ptr<VekDraftSurfaceTool, ToolDeleter> tool;
};

VekDraftSurface::VekDraftSurface(VekGeoFactory* holder, const VekDraftSurfaceCreationData& data)
    : VekWrappingSurface(holder, RuledOf(data)), record_(new Record) {
  record_->data = Copy(data);
  for (VekGeometry* const reference : ReferencesOf(data)) record_->uses.emplace_back(reference);
  // Comes after the data are copied, because for Simple data the limits of the tool replace the
  // copied ones.
  if (data.tool) SetTool(*data.tool);
}

VekDraftSurface::~VekDraftSurface() = default;

// The table is written before the flag. The release pairs with the acquire in CreateTool and
// SetTool: a thread that sees the flag also sees the functions.
void VekDraftSurface::SetToolOperations(const VekDraftSurfaceToolOperations& operations) {
  toolOperations = operations;
  hasToolOperations.store(true, std::memory_order_release);
}

VekDraftSurfaceCreationData* VekDraftSurface::CreateDescription() const { return Copy(*record_->data).release(); }

// Copies the tool that was set, or else makes one from the data, as for a draft that was read from
// a file.
VekDraftSurfaceTool* VekDraftSurface::CreateTool() const {
  if (VekReportIf(!hasToolOperations.load(std::memory_order_acquire))) return nullptr;
  return record_->tool ? toolOperations.copy(*record_->tool) : toolOperations.create(*record_->data);
}

void VekDraftSurface::SetTool(const VekDraftSurfaceTool& tool) {
  if (!hasToolOperations.load(std::memory_order_acquire)) return VekOzmnull();
  record_->tool.reset(toolOperations.copy(tool));
  // Files and copies get the data only, and make a tool of them when they grow.
  if (auto* const simple = dynamic_cast<Simple*>(record_->data.get())) simple->limits = toolOperations.getLimits(tool);
}

// Only Simple data have profile limits; for the other forms this changes nothing.
void VekDraftSurface::SetProfileLimits(const VekCrvLimits& limits) {
  if (auto* const simple = dynamic_cast<Simple*>(record_->data.get())) simple->limits = limits;
}

// The ruling is a straight line in the parameter plane, with u fixed and v over the current
// limits. With u from 0 to 10 and v from 0 to 4, the high side gives the line from (10, 0) to (10,
// 4).
VekPCurve* VekDraftSurface::CreateEndCurve(VekGeoFactory* factory, VekCrvSide side) const {
  if (VekReportIf(!factory)) return nullptr;
  double u0, v0, u1, v1;
  GetLimits().GetExtremities(u0, v0, u1, v1);
  // On a cylinder or cone the rulings are those of constant u too.
  const double u = side == VekCrvSideLow ? u0 : u1;
  return factory->CreatePLine(CreateParam(u, v0), CreateParam(u, v1), const_cast<VekDraftSurface*>(this));
}

void VekDraftSurface::VisitReferences(VekReferenceVisitor& visitor) const {
  VekWrappingSurface::VisitReferences(visitor);
  for (const VekGeometryUse<VekGeometry>& use : record_->uses) visitor.Basis(use);
}

// Read takes the values in exactly this order, so a change here needs the same change there, with
// a version test for older files. kLength marks the values that are lengths.
void VekDraftSurface::Write(VekGeometryWriter& out) const {
  constexpr int kLength = VekGeometryWriter::kLength;
  const VekDraftSurfaceCreationData& data = *record_->data;
  const auto* const simple = dynamic_cast<const Simple*>(&data);
  const auto* const both = dynamic_cast<const BothSides*>(&data);
  out.Reference(GetBasicSurface());
  out.Int(data.kind);
  // The number stands for the class of the data, not for their kind. NeutralNeutral is asked
  // before `both`, which is set for it too.
  out.Int(simple ? 1 : dynamic_cast<const NeutralNeutral*>(&data) ? 3 : both ? 2 : 0);
  for (VekGeometry* const reference : ReferencesOf(data)) out.Reference(reference);
  if (simple) {
    out.Vector(VekMathVector(simple->pulling));
    out.Int(simple->criticalParams.Size());
    for (const double param : simple->criticalParams) out.Number(param, kLength);
    // Without a support, the side to which rulings lean follows from the sense of the curve.
    simple->edge ? out.Number(simple->angle) : out.SignedNumber(simple->angle, VekGeometryWriter::kRatio);
    out.Number(simple->height1, kLength);
    out.Number(simple->height2, kLength);
    out.Number(simple->limits.GetLowParam(), kLength);
    out.Number(simple->limits.GetHighParam(), kLength);
    // The two numbers before are written even for empty limits, which keeps the layout fixed. This
    // flag makes Read leave such limits unset.
    out.Int(simple->limits.IsEmpty());
    out.Side(simple->orientation > 0 ? 1 : -1);
    for (const Simple::End& end : simple->ends) {
      out.Number(end.over, kLength);
      // Read makes the same test: an end whose over is 0 takes one number in the file and nothing
      // more.
      if (!(end.over > 0)) continue;
      out.Number(end.at, kLength);
      out.Vector(end.shift, kLength), out.Vector(end.turn);
    }
    out.LawUnit(simple->lawUnit);
  } else if (both) {
    out.Vector(VekMathVector(both->direction1));
    out.Vector(VekMathVector(both->direction2));
    out.Number(both->minimumAngle1), out.Number(both->minimumAngle2);
    out.Number(both->smoothing, kLength);
    for (const VekSurLimits& limits : both->limits) {
      double x[4];
      limits.GetExtremities(x[0], x[1], x[2], x[3]);
      out.Numbers(x, 4, kLength);
      out.Int(limits.IsEmpty());
    }
    for (const int sign : both->signs) out.Side(sign);
    for (const int x : {int(both->mixingType), both->constraintMode, int(both->side)}) out.Int(x);
  }
}

VekGeometry* VekDraftSurface::Read(VekGeometryReader& in) {
  VekSurface* const basic = in.Reference<VekSurface>();
  // Write puts out the basic surface itself, so a wrapping surface in this place means a malformed
  // file.
  in.Require(basic->GetBasicSurface() == basic, "basic surface of a draft");
  const int kind = in.Int(0, 3), form = in.Int(0, 3);
  std::unique_ptr<VekDraftSurfaceCreationData> data;
  if (form == 1) {
    auto simple = std::make_unique<Simple>();
    simple->support = in.Reference<VekSurface>(true);
    simple->neutral = in.Reference<VekCurve>(true);
    simple->edge = in.Reference<VekEdgeCurve>(true);
    simple->pcurve = in.Reference<VekPCurve>(true);
    simple->angleLaw = in.Reference<VekLaw>(true);
    simple->secondLaw = in.Reference<VekLaw>(true);
    in.Vector().GetCoord(simple->pulling);
    for (int k = in.Count(0, sizeof(double)); k > 0; --k) simple->criticalParams.Append(in.Number());
    simple->angle = in.Number();
    simple->height1 = in.Number(), simple->height2 = in.Number();
    const double low = in.Number(), high = in.Number();
    // The limits refer to the parameters of the pcurve if there is one, else of the neutral curve,
    // else of none.
    const VekCurve* const limited = simple->pcurve ? simple->pcurve : simple->neutral;
    if (!in.Int(0, 1)) simple->limits.SetExtremities(low, high, limited ? limited->GetParamReference() : nullptr);
    simple->orientation = in.Int() > 0;
    for (Simple::End& end : simple->ends) {
      if (in.GetVersion() > 1) end.over = in.Number();
      if (end.over > 0) end.at = in.Number(), end.shift = in.Vector(), end.turn = in.Vector();
    }
    if (in.GetVersion() > 2) simple->lawUnit = in.Number();
    in.Require(simple->lawUnit > 0, "unit of a draft's laws");
    data = std::move(simple);
  } else if (form != 0) {
    // Forms 2 and 3 have the same fields in the file. Only the class differs, by which Copy and
    // Write tell them apart later.
    std::unique_ptr<BothSides> both = form == 3 ? std::make_unique<NeutralNeutral>() : std::make_unique<BothSides>();
    for (VekSurface*& support : both->supports) support = in.Reference<VekSurface>(true);
    for (VekGeometry*& contact : both->contacts) contact = in.Reference<VekGeometry>(true);
    in.Vector().GetCoord(both->direction1);
    in.Vector().GetCoord(both->direction2);
    both->minimumAngle1 = in.Number(), both->minimumAngle2 = in.Number(), both->smoothing = in.Number();
    for (int k = 0; k < 3; ++k) {
      double x[4];
      in.Numbers(x, 4);
      if (!in.Int(0, 1))
        both->limits[k].SetExtremities(x[0], x[1], x[2], x[3],
                                       both->supports[k] ? both->supports[k]->GetParamReference() : nullptr);
    }
    both->signs[0] = in.Int(), both->signs[1] = in.Int();
    both->mixingType = static_cast<short>(in.Int()), both->constraintMode = in.Int();
    both->side = static_cast<short>(in.Int());
    data = std::move(both);
  } else {
    data = std::make_unique<VekDraftSurfaceCreationData>();
  }
  // The constructor raises an error without `ruled`. It copies the data, so the local ones may go
  // on return.
  data->ruled = basic, data->kind = kind;
  return in.Make<VekDraftSurface>(*data);
}

// The last number goes with the version tests in Read: the layout that Write produces is version
// 3.
static const VekGeometryKind kind(VekDraftSurface::kType, "VekDraftSurface", &VekDraftSurface::Read, 3);
