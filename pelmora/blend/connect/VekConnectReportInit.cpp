/*
 * Has the computer of a blend move a start onto a curve, and accepts the result only when it lies
 * inside the limits of the supporting surfaces. The computer is passed in, or made from the
 * recorded input in a replay. Writers and readers of the stream must agree on the order of items:
 * WriteInput pairs with Load, WriteOutput with ValidateOutput and the dump of a stream, and the
 * point has one layout for both. The start as given is kept beside the current one, so that both
 * can be shown after a run.
 */
#include "VekConnectReportInit.h"

#include <cmath>

#include "VekBlendKind.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectSurSurCx2.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasSpineLimits = 2, kNewest = 2 };

}  // namespace

// The factory and the configuration are read from `input` before it is moved into input_, and
// given_ copies the point before point_ takes it over. Members are initialised in the order of
// their declaration in the class, so reordering them there could read emptied objects.
VekConnectReportInit::VekConnectReportInit(std::unique_ptr<VekConnectInput> input, VekConnectComputer* computer,
                                           VekConnectReportInitPoint point, const VekConnectEdge& edge,
                                           const VekCrvLimits& spineLimits)
    : VekGeoOperator(input->factory),
      configuration_(input->configuration),
      input_(std::move(input)),
      edge_(edge),
      spineLimits_(spineLimits),
      computer_(computer),
      given_(point),
      point_(std::move(point)) {}

VekConnectReportInit::VekConnectReportInit(std::unique_ptr<VekConnectInput> input, VekConnectReportInitPoint point,
                                           const VekConnectEdge& edge, const VekCrvLimits& spineLimits)
    : VekConnectReportInit(std::move(input), nullptr, std::move(point), edge, spineLimits) {
  const auto& tool = static_cast<const VekConnectTool&>(*VekOzmItfProtectedServices::GetHandledObject(input_->tool));
  // The parameters `input` and `point` have been moved from by now, so only the members can be
  // used. The edge is passed by address and must be the member: declared before owned_, it
  // outlives the computer.
  VekBlendInput blend{input_->factory, input_->configuration, input_->supports, &tool};
  blend.edges = &edge_, blend.spineLimits = spineLimits_;
  owned_ = CreateConnectComputer(FindBlendSupports(input_->supports, input_->count), blend);
  computer_ = owned_.get();
}

VekConnectReportInit::~VekConnectReportInit() = default;

// HasEdge() serves as the index, false for 0 and true for 1. The names must stay equal to those of
// the loaders below.
const VekString* VekConnectReportInit::GetOperatorId() {
  static const VekString ids[] = {VekString("VekConnectReportInitSurSur"), VekString("VekConnectReportInitCrvSur")};
  return &ids[HasEdge()];
}

int VekConnectReportInit::RunOperator() {
  // Failure is assumed first, so that an early return leaves the flag set and point_ as it was
  // before the run.
  hasFailed_ = true;
  // Without a curve to reach, a blend between surfaces needs an index beyond its supports. With an
  // edge, any index passes, -1 included.
  if (VekReportIf(!computer_ || (!point_.on && !HasEdge() && point_.support < input_->count))) return 0;
  // A place a hair beyond the end of the curve is its end.
  const bool isWide = GetOzmLevel(configuration_.Get(), "VekConnectReportInitSurSurCx2::RunOperator") >=
                      VekOzmVersionLevel_ConnectSurSur_EnlargeBoundaryDomainForReportInit;
  // An index of -1 or one beyond the supports must not reach the array; there is no curve then,
  // and none either when the named support is a surface.
  const VekCurve* const curve = point_.on ? point_.on
                                : point_.support >= 0 && point_.support < input_->count
                                    ? input_->supports[point_.support].curve
                                    : nullptr;
  // Turns the resolution, a length, into a step of the parameter at this end: with a resolution of
  // 0.001 and a speed of 2 it is 0.0005. Without a curve, or at zero speed, the resolution itself
  // is taken, which avoids dividing by zero. Below the required level the step is 0 and the limits
  // stay as they are.
  const auto getHair = [&](double end) {
    const double speed = curve && isWide ? curve->EvalFirstDeriv(curve->CreateParam(end)).Norm() : 0;
    return isWide ? GetFactory()->GetResolution() / (speed > 0 ? speed : 1) : 0;
  };
  const double low = point_.limits.GetLowParam(), high = point_.limits.GetHighParam();
  VekCrvLimits wide(low - getHair(low), high + getHair(high), point_.on ? point_.on->GetParamReference() : nullptr);
  // The computer writes into this copy, so that neither its failure nor a place outside the limits
  // below changes point_.
  VekConnectReportInitPoint moved = point_;
  if (!computer_->ReportInit(point_.on, wide, point_.support, moved.point.data(), moved.param, moved.isUnmoved))
    return 0;
  for (int i = 0; i < 2; ++i) {
    const VekConnectSupport& support = input_->supports[i];
    // k is the column of the support's first surface parameter among the unknowns, and the second
    // one follows it. Supports without a surface are skipped.
    const int k = computer_->GetSides().GetParam(i);
    if (!support.surface) continue;
    const VekSurParam place = support.surface->CreateParam(moved.point[size_t(k)], moved.point[size_t(k) + 1]);
    if (!support.GetSurLimits().IsContaining(place, GetModelTolerance().Epsg())) return 0;
  }
  point_ = std::move(moved);
  hasFailed_ = false;
  return 1;
}

// --- Record and replay

VekExtOzmReplay* VekConnectReportInit::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // A tool of this type gets a null replay. For others kNewest is passed on as the version; it has
  // to grow when the layout of WriteInput changes, because Load decides by the version which items
  // to read.
  if (input_->tool->GetType() == VekCurveMappingOpeToolType) return nullptr;
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest);
}

// The curve and its limits are not written here, since WriteInput puts them into the geometry
// pack. ReadPoint must take the items in the same order, for the input as well as the output.
static void WritePoint(VekOzmStream& stream, const VekConnectReportInitPoint& point) {
  stream.WriteLong(point.support);
  stream.WriteLong(static_cast<int>(point.point.size()));
  for (const double x : point.point) stream.WriteDouble(x);
  stream.WriteDouble(point.param);
  stream.WriteBoolean(point.isUnmoved);
}

// False when there is no such point. Parameters of the supports and of the curve are lengths.
static bool ReadPoint(VekOzmStream& stream, double ratio, VekConnectReportInitPoint& point) {
  stream.ReadLong(point.support);
  const int size = stream.Read<int>();
  // The count is checked before the vector is resized, so that a damaged record cannot ask for a
  // huge or negative size.
  if (size < 3 || size > kVekUnknowns) return false;
  point.point.resize(static_cast<size_t>(size));
  for (double& x : point.point) stream.ReadDouble(x), x *= ratio;
  stream.ReadDouble(point.param), point.param *= ratio;
  point.isUnmoved = stream.Read<bool>();
  return point.support >= -1 && point.support <= 3;
}

void VekConnectReportInit::WriteInput(VekOzmStream& stream) {
  // Load gets the curve and its limits back from this pack. The stream behind it carries only a
  // flag that there is one.
  input_->Write(stream, [this](VekGeometryPack& pack) {
    if (HasEdge()) edge_.AddFaces(pack);
    if (point_.on) pack.AddCurve(point_.on, point_.limits);
  });
  if (HasEdge()) edge_.WriteFaces(stream);
  stream.WriteBoolean(point_.on != nullptr);
  // The two ends are written even when the limits are empty, which keeps the layout fixed; this
  // flag tells Load whether to use them.
  stream.WriteBoolean(!spineLimits_.IsEmpty());
  stream.WriteDouble(spineLimits_.GetLowParam()), stream.WriteDouble(spineLimits_.GetHighParam());
  WritePoint(stream, point_);
}

// Old records of blends between surfaces are always on a curve, and have no data of the spine.
static VekOzmOperator* Load(VekOzmStream& stream, bool hasEdge, short version) {
  auto input = std::make_unique<VekConnectInput>();
  // The content must fit the loader: with an edge support 0 has to be a curve, without one it must
  // not be, and support 1 is a surface in both cases.
  if (!input->Read(stream) || input->count != 2 || (input->supports[0].curve != nullptr) != hasEdge ||
      !input->supports[1].surface)
    return nullptr;
  // Fetched now because `input` is moved into the report before the scale is attached to it.
  VekGeoQBRScaleManager* const scale = input->scale;
  VekConnectReportInitPoint point;
  VekConnectEdge edge;
  VekCrvLimits spineLimits;
  uchar isOnCurve = 1;
  if (hasEdge && !edge.ReadFaces(stream, input->pack)) return nullptr;
  // Records with an edge have these items in every version, those between surfaces from version 2
  // on. Reading them from an older record would take the data of the point for flags and ends.
  if (hasEdge || version >= kHasSpineLimits) {
    uchar hasLimits;
    double ends[2];
    stream.ReadBoolean(isOnCurve), stream.ReadBoolean(hasLimits);
    for (double& end : ends) stream.ReadDouble(end);
    if (scale) scale->ScaleDoubleArray(ends, 2);
    if (hasLimits) spineLimits = VekCrvLimits(ends[0], ends[1], nullptr);
  }
  if (isOnCurve && !(point.on = input->pack.GetCurve(point.limits))) return nullptr;
  if (!ReadPoint(stream, scale ? scale->GetScaleRatio() : 1, point)) return nullptr;
  auto report = std::make_unique<VekConnectReportInit>(std::move(input), std::move(point), edge, spineLimits);
  VekGeoQBRScaleManager::SetScaleManager(report.get(), scale);
  return report.release();
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectReportInitSurSur(VekOzmStream& stream, short,
                                                                            short version) {
  return Load(stream, false, version);
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectReportInitCrvSur(VekOzmStream& stream, short,
                                                                            short version) {
  return Load(stream, true, version);
}
static const VekReplayLoader loaders[] = {{"VekConnectReportInitSurSur", &VekLoadVekConnectReportInitSurSur},
                                          {"VekConnectReportInitCrvSur", &VekLoadVekConnectReportInitCrvSur}};

// After a failed run the unchanged start is written all the same, so the readers find the flag
// behind a point in either case.
void VekConnectReportInit::WriteOutput(VekOzmStream& stream) {
  WritePoint(stream, point_);
  stream.WriteBoolean(hasFailed_);
}

uchar VekConnectReportInit::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  const double resolution = GetFactory()->GetResolution();
  VekConnectReportInitPoint was;
  uchar hadFailed = 0;
  // The recorded point is scaled by the ratio of this replay before it is compared. If it cannot
  // be read, the place of the flag is unknown, so the flag is left alone and the test fails.
  bool isValid = ReadPoint(stream, scale ? scale->GetScaleRatio() : 1, was);
  if (isValid) stream.ReadBoolean(hadFailed);
  // The sizes are compared before the loop below indexes both vectors with one counter. Indices
  // and flags must be equal, while numbers may differ by the resolution: at 0.001, 5.0004 matches
  // 5 but 5.002 does not.
  isValid = isValid && (hadFailed != 0) == hasFailed_ && was.support == point_.support &&
            was.isUnmoved == point_.isUnmoved && was.point.size() == point_.point.size() &&
            std::fabs(was.param - point_.param) <= resolution;
  for (size_t k = 0; isValid && k < was.point.size(); ++k)
    isValid = std::fabs(was.point[k] - point_.point[k]) <= resolution;
  out << (isValid ? " Test OK " : " VekConnectReportInitCx2::ValidateOutput :: Test *KO*") << "\n";
  return isValid;
}

// --- Dumps

constexpr const char* kLine = "--------------------------------------------------------------------------------\n";

// Prints given_ rather than point_, so the input reads the same after a run as before it.
void VekConnectReportInit::Dump(VekOzmOutput& out) {
  const auto tell = [&](const VekGeometry* geometry) {
    out << geometry->IsA() << "_" << geometry->GetPersistentTag() << "\n";
  };
  const auto& tool = static_cast<const VekConnectTool&>(*VekOzmItfProtectedServices::GetHandledObject(input_->tool));
  out << kLine << VekBlendKind::Find(FindBlendSupports(input_->supports, input_->count), tool).title
      << "\nSupports\t\t:\n";
  for (int i = 0; i < input_->count; ++i) {
    out << "\t\t   Support " << i << (input_->supports[i].surface ? " Surface " : " Curve ");
    tell(input_->supports[i].GetGeometry());
  }
  if (point_.on) out << "ReportGeometry\t:  ", tell(point_.on);
  out << "Input Init Point\t: ";
  for (const double x : given_.point) out << " " << x;
  out << "\nInput Init Param\t:  " << given_.param << "\n";
}

void VekConnectReportInit::DumpOutput(VekOzmOutput& out) {
  out << kLine << "Reconverged Init Point           : ";
  for (const double x : point_.point) out << " " << x;
  out << "\nInitParam\t\t:  " << point_.param << "\nSmallDeformation\t:  " << static_cast<int>(point_.isUnmoved)
      << "\nReportedInitFailed\t:  " << static_cast<int>(hasFailed_) << "\n";
}

void VekConnectReportInit::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekConnectReportInitPoint was;
  out << kLine << " Version of stream\t:  " << version << "\n\n";
  // The ratio of 1 shows the values as they were recorded, unscaled. An unreadable point ends the
  // dump after its heading.
  if (!ReadPoint(stream, 1, was)) return;
  const bool hadFailed = stream.Read<bool>();
  out << " InitPoint\t\t: ";
  for (const double x : was.point) out << " " << x;
  out << "\n InitParam\t\t:  " << was.param << "\n SmallDeformation\t:  " << static_cast<int>(was.isUnmoved)
      << "\n ReportedInitFailed\t:  " << static_cast<int>(hadFailed) << "\n";
}
