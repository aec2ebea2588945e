// What all drivers record, read back, compare and print.

#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekConnectCx2.h"
#include "VekConnectInput.h"
#include "VekConnectPieceSummary.h"
#include "VekConnectToolNames.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGuard.h"
#include "VekIPGMConnectTool.h"
#include "VekMathConstants.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekWriteBanner.h"
#include "pelmora/analysis/VekCheckFilletQuality.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/blend/VekSectionTool.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasIndicesOfSupports = 15, kNewest = 15 };

}  // namespace

// The input owns one reference to its tool: MakeInput adds it, or Read keeps the one it gets from
// QueryInterface. Read can return before it has a tool, hence the test.
VekConnectInput::~VekConnectInput() {
  if (tool) tool->Release();
}

// A null result means that this run is not recorded. Otherwise the record is made in the newest
// version, so a change of what is streamed needs a new number there and a test of it in the
// readers.
VekExtOzmReplay* VekConnectCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  if (hasRun_ && RunsOnce()) return nullptr;  // such a run computes nothing, and the supports may have grown since
  if (tool_->GetType() == VekCurveMappingOpeToolType) return nullptr;  // nobody could read a host's mappings back
  const char* const name = VekConnectToolNames::Find(*tool_).record;
  if (*name) VekOzmReplayRecord::SetPrefixeName(name);
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest);
}

// Counts the slots that hold geometry. Callers also use the count as an index, so the supports
// must fill the slots from 0 without a gap: with two supports it is 2, and supports_[2] is the
// first slot behind them.
int VekConnectCx2::GetNumberOfSupports() const {
  int count = 0;
  for (const VekConnectSupport& support : supports_) count += support.surface || support.curve || support.point;
  return count;
}

// Makes a copy that stands apart from the driver: the starting points are duplicated, and the
// reference added to the tool is given back by the destructor of the input.
std::unique_ptr<VekConnectInput> VekConnectCx2::MakeInput() const {
  auto made = std::make_unique<VekConnectInput>();
  VekConnectInput& input = *made;
  input.factory = GetFactory(), input.configuration = configuration_.Get();
  input.tool = toolInterface_;
  input.tool->AddRef();
  input.count = static_cast<short>(GetNumberOfSupports());
  // Stops at the last support with geometry. The limits of a spine lie one slot further and are
  // not copied; WriteSpineLimits records them.
  for (int i = 0; i < input.count; ++i) input.supports[i] = supports_[i];
  if (inits_) input.inits = std::make_unique<VekMathSetOfPointsND>(*inits_);
  input.sign = initSign_, input.pointingPoint = pointingPoint_, input.researchLoop = researchLoop_;
  return made;
}

// Fixes the order of a record: what any driver has, then the data of this combination of supports,
// then the support indices. A loader has to read in the same order, with ReadSupportIndices at the
// end.
void VekConnectCx2::WriteInput(VekOzmStream& stream) {
  // The callback lets the driver put its own geometry into the same pack as the supports before
  // that pack is streamed.
  MakeInput()->Write(stream, [this](VekGeometryPack& pack) { AddInputGeometry(pack); });
  WriteInputData(stream);
  stream.WriteLong(static_cast<int>(supportIndices_.size()));
  for (const int index : supportIndices_) stream.WriteLong(index);
}

// Records before version 15 hold not even the count, so nothing is read from them and the table
// stays as it is. Otherwise each index is appended to the table.
void VekConnectCx2::ReadSupportIndices(VekOzmStream& stream, short version) {
  for (int count = version >= kHasIndicesOfSupports ? stream.ReadCount() : 0; count > 0; --count)
    stream.ReadLong(supportIndices_.emplace_back());
}

// Read takes the items in exactly this order, so both must change together. The limits come last
// because Read can scale them only after the geometry pack has told it the scale.
void VekConnectInput::Write(VekOzmStream& stream, const std::function<void(VekGeometryPack&)>& addGeometry) const {
  stream.WriteBoolean(researchLoop);
  VekExtOzmReplay::StreamConfig(configuration, stream);
  auto* const behind = static_cast<VekConnectTool*>(VekOzmItfProtectedServices::GetHandledObject(tool));
  short level, version;
  VekExtOzmReplay* const replay = behind->IsRecordable(level, version);
  {
    // The inner braces end the life of this scale object as soon as the tool is written, before
    // the rest of the input follows.
    const VekConnectTool::ModelScale scaled(factory->GetToleranceObject().Scale());
    replay->VekSaveOzmReplay(behind, stream, 999, 1, 0, nullptr);
  }
  replay->Release();
  stream.WriteShort(count);
  stream.WriteBoolean(inits != nullptr);
  if (inits) inits->Stream(stream);
  stream.WriteLong(sign);
  // The size goes first and is 0 without a pointing point. Read refuses more than 10 numbers.
  stream.WriteLong(static_cast<int>(pointingPoint.size()));
  for (const double x : pointingPoint) stream.WriteDouble(x);
  VekGeometryPack written(configuration, factory);
  for (int i = 0; i < count; ++i) {
    // The headers go straight to the stream while the geometry is only collected, so in the record
    // all headers stand before the pack, and the driver's own geometry lies behind that of the
    // supports.
    supports[i].WriteHeader(stream);
    supports[i].AddToGeometryPack(written);
  }
  addGeometry(written);
  written.Stream(stream);
  for (int i = 0; i < count; ++i) supports[i].WriteLimits(stream);
}

// False means that the record cannot be used. The input may then be partly filled, but its
// destructor still releases a tool that was already taken.
bool VekConnectInput::Read(VekOzmStream& stream) {
  researchLoop = stream.Read<bool>();
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  // The configuration is set just for the loading of the tool and is reset to null before the test
  // below can return, so that it does not leak into tools created later.
  VekConnectToolSetCreationConfig(configuration);
  VekExtOzmReplay* const recorded = VekExtOzmReplay::VekLoadOzmReplay(stream);
  VekConnectToolSetCreationConfig(nullptr);
  if (VekReportIf(!recorded || !recorded->GetOperator())) return false;
  if (stream.GetReplayContext()) stream.GetReplayContext()->AddToolsToDelete(recorded);
  tool = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(recorded->GetOperator(), IID_VekIPGMConnectTool, VekOzmItfKeep));
  stream.ReadShort(count);
  // Numbers from the stream are checked before they drive a loop or a resize; the size of the
  // pointing point is treated likewise below.
  if (count < 0 || count > 4) return false;
  if (stream.Read<bool>()) inits.reset(VekMathSetOfPointsND::UnStream(stream));
  int value = stream.Read<int>();
  sign = static_cast<VekIntersectionSign>(value);
  stream.ReadLong(value);
  if (value < 0 || value > 10) return false;
  pointingPoint.resize(static_cast<size_t>(value));
  for (double& x : pointingPoint) stream.ReadDouble(x);
  for (int i = 0; i < count; ++i)
    if (!supports[i].ReadHeader(stream)) return false;
  // What the tool is built on must lie in one container with the supports.
  VekGeoQBRScaleManager* const ofTool = VekGeoQBRScaleManager::GetScaleManager(recorded->GetOperator());
  // When the tool already lies in a scaled factory, the pack has to take over its scale manager
  // before UnStream, since the supports are created there. Otherwise the pack brings its own
  // scale, which is kept for the replay.
  const bool isShared = ofTool && ofTool->GetScaledFactory();
  if (isShared) pack.UseScaleManager(ofTool);
  pack.UnStream(stream, VekGeometryPack::XScaleInput);
  factory = pack.GetFactory();
  if (!factory) return false;
  scale = isShared ? ofTool : VekGeoQBRScaleManager::KeepForReplay(pack.GetScaleManager(1), factory);
  // The starting points and the pointing point were read as plain numbers before the scale was
  // known, so they are scaled only here.
  if (scale && inits) scale->ScaleSetOfPointsND(inits.get());
  if (scale) scale->ScaleDoubleArray(pointingPoint.data(), static_cast<int>(pointingPoint.size()));
  const auto& behind = static_cast<const VekConnectTool&>(*VekOzmItfProtectedServices::GetHandledObject(tool));
  // The headers are enough to find the kind of blend, so this is settled before the supports take
  // their geometry from the pack. Just the first support can be held, and only when it is a curve.
  const bool isHeld = supports[0].kind == VekConnectSupport::kCurve &&
                      VekBlendKind::Find(FindBlendSupports(supports, count), behind).isHeld;
  for (int i = 0; i < count; ++i)
    if (!supports[i].ReadFromGeometryPack(pack, isHeld && i == 0)) return false;
  // A second loop, as the stream holds the limits behind the whole pack and not next to each
  // support.
  for (int i = 0; i < count; ++i) supports[i].ReadLimits(stream, scale);
  return true;
}

// The limits of a spine lie in the slot behind the last support. The flag written first tells
// ReadSpineLimits whether two numbers follow.
void VekConnectCx2::WriteSpineLimits(VekOzmStream& stream) const {
  const VekConnectSupport& spine = supports_[GetNumberOfSupports()];
  stream.WriteBoolean(spine.hasLimits != 0);
  if (!spine.hasLimits) return;
  stream.WriteDouble(spine.crvLimits.GetLowParam()), stream.WriteDouble(spine.crvLimits.GetHighParam());
}

// The supports must be in place before this call, because their number selects the slot that takes
// the limits. Without limits in the record the slot is left alone.
void VekConnectCx2::ReadSpineLimits(VekOzmStream& stream, const VekGeoQBRScaleManager* scale) {
  double ends[2];
  const bool hasLimits = stream.Read<bool>();
  if (!hasLimits) return;
  for (double& end : ends) stream.ReadDouble(end);
  if (scale) scale->ScaleDoubleArray(ends, 2);
  SetSupportLimits(GetNumberOfSupports(), VekCrvLimits(ends[0], ends[1], nullptr));
}

// Attaches the scale manager to the driver, where ValidateOutput and Dump look it up again. The
// support indices are not part of the input and come through ReadSupportIndices.
void VekConnectCx2::TakeInput(const VekConnectInput& input) {
  VekGeoQBRScaleManager::SetScaleManager(this, input.scale);
  researchLoop_ = input.researchLoop;
  for (int i = 0; i < input.count; ++i) supports_[i] = input.supports[i];
  if (input.inits) SetStartingPoints(input.inits.get(), input.sign, false);
  pointingPoint_ = input.pointingPoint;
}

// --- Results: how many, and where they touch their supports

void VekConnectCx2::AddContacts(VekGeometryPack& pack) const {
  for (const auto& piece : pieces_)
    for (int i = 0; i < GetNumberOfSupports(); ++i) {
      // Each support of each piece leads to one call to the pack, even when the guide is null, so
      // that recorded and current contacts are added in the same order.
      const VekCurve* const guide = piece->GetGuide(i);
      if (!supports_[i].curve || !guide) {
        pack.AddCurve(guide);
        continue;
      }
      // The support itself: what counts is the stretch.
      VekCrvParam start, end;
      int orientation;
      // If a support curve runs from 0 to 10 and the piece touches it from 2 to 5, the pack gets
      // that curve with the limits 2 and 5.
      piece->GetSupportCurveLimits(start, end, orientation, i);
      pack.AddCurve(guide, VekCrvLimits(start.GetParam(), end.GetParam(), guide->GetParamReference()));
    }
}

// The surfaces, and the contacts that are points, made for one record or comparison and removed behind it.
class VekConnectCx2::RecordedGeometry {
 public:
  // Pieces may have no surface, and supports no resting point; such nulls are left out, so the
  // destructor meets only real objects.
  explicit RecordedGeometry(const VekConnectCx2& driver) {
    for (const auto& piece : driver.pieces_) {
      if (VekSurface* const surface = piece->CreateSurfaceForRecord()) surfaces_.push_back(surface);
      for (int i = 0; i < driver.GetNumberOfSupports(); ++i)
        if (VekPoint* const point = piece->CreateRestingPoint(i)) points_.push_back(point);
    }
  }
  // The geometry leaves its factory here, so this object has to live until the pack that refers to
  // it has been streamed or compared.
  ~RecordedGeometry() {
    for (VekSurface* const surface : surfaces_) surface->GetFactory()->Remove(surface, 1);
    for (VekPoint* const point : points_) point->GetFactory()->Remove(point, 1);
  }
  void AddSurfacesTo(VekGeometryPack& pack) const {
    for (const VekSurface* const surface : surfaces_) pack.AddSurface(surface);
  }
  void AddPointsTo(VekGeometryPack& pack) const {
    for (const VekPoint* const point : points_) pack.AddPoint(point);
  }

 private:
  std::vector<VekSurface*> surfaces_;
  std::vector<VekPoint*> points_;
};

// First versions of records that hold more than the contacts that are curves.
constexpr int kWithPieces = 8, kWithRestingPoints = 9;

// How many starts were found in each way, unless the caller gave his own.
std::array<int, 3> VekConnectCx2::CountInits() const {
  // Kinds count from 1 and the array from 0: kind 1 goes to counts[0]. When the caller gave
  // starting points the loop does not run and all three stay 0.
  std::array<int, 3> counts{};
  for (short kind = 1; kind <= 3 && !inits_; ++kind) counts[size_t(kind - 1)] = GetNumberOfInits(kind);
  return counts;
}

// Writes the counts of starts, the number of pieces, one summary for each piece and then one pack
// of geometry. Without pieces the record ends behind the number, and the readers stop there too.
void VekConnectCx2::WriteOutput(VekOzmStream& stream) {
  for (const int count : CountInits()) stream.WriteLong(count);
  stream.WriteLong(GetNumberOfResults());
  if (GetNumberOfResults() == 0) return;
  for (const auto& piece : pieces_) piece->Summarize().Stream(stream);
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  AddContacts(pack);
  const RecordedGeometry made(*this);
  made.AddPointsTo(pack), made.AddSurfacesTo(pack);
  pack.Stream(stream);
}

// Returns 1 when the record agrees with the current results, else 0. It reads in the order of
// WriteOutput, but skips what records before version 8 do not hold.
uchar VekConnectCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  if (scale && VekGeoQBRScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  // Starts from the current counts, so that an older record, which has none to read, passes the
  // comparison below.
  std::array<int, 3> inits = CountInits();
  if (version >= kWithPieces)
    for (int& recorded : inits) stream.ReadLong(recorded);
  if (inits != CountInits()) {
    out << "  VekConnectCx2::ValidateOutput :: Number of computed inits is different !\n";
    if (!scale) return 0;  // at another scale rounding leads the search another way to the same blends
  }
  const int count = stream.Read<int>();
  // Past this test the recorded count equals the number of pieces, so the loop below can index
  // pieces_ with it.
  if (count != GetNumberOfResults()) {
    out << "  VekConnectCx2::ValidateOutput :: Number of solutions is different! \n";
    return 0;
  }
  if (count == 0) return 1;
  const double resolution = GetFactory()->GetResolution();
  bool isSame = true;
  for (int i = 0; i < count && version >= kWithPieces; ++i) {
    // The recorded summary is brought to the scale of this replay, with the ratio 1 when there is
    // no scale manager.
    const VekConnectPieceSummary was = VekConnectPieceSummary::UnStream(stream, scale ? scale->GetScaleRatio() : 1),
                                 is = pieces_[static_cast<size_t>(i)]->Summarize();
    // A difference is noted but does not end the loop: the remaining summaries must be read to
    // reach the geometry behind them, and the report covers all pieces. Once false, isSame stays
    // false.
    const auto tell = [&](const char* what, bool agrees) {
      out << "Solution " << i + 1 << " : " << what << (agrees ? " OK\n" : " KO\n");
      isSame = isSame && agrees;
    };
    tell("Twist comparison", is.HasSameTwistData(was, resolution));
    tell("Guide orientation", is.HasSameContactOrientations(was));
    tell("G1 Deformation", is.HasSameSpecialPoints(was, resolution));
  }
  VekGeometryPack recorded(configuration_.Get(), nullptr), current(configuration_.Get(), GetFactory());
  recorded.UnStream(stream, scale != nullptr);
  AddContacts(current);
  const RecordedGeometry made(*this);
  // Only what the record can hold is added to the current side: points from version 9 on, surfaces
  // when the recorded pack has some. Otherwise an older record would differ merely for lack of
  // them.
  if (version >= kWithRestingPoints) made.AddPointsTo(current);
  if (recorded.GetNumberOfSurfaces() > 0) made.AddSurfacesTo(current);
  if (current.Compare(&recorded, &out) == VekCheckOK) {
    out << "Test of geometries OK\n";
    // Matching geometry is not enough: a summary that differed above still makes the result 0.
    return isSame;
  }
  out << "  VekConnectCx2::ValidateOutput  :: Test of geometries *KO*\n";
  return 0;
}

// --- Checks

static void TellCheck(VekOzmOutput& out, const char* line, const char* what) {
  out << line << "\nTest " << what << " geometries \n" << line << "\n";
}

// Covers the supports and the geometry that the driver adds, the same set that WriteInput records,
// and needs no results.
VekOzmOperator::VekCheckDiagnostic VekConnectCx2::CheckInput(VekOzmOutput& out) {
  TellCheck(out, "--------------------------------------------", "input");
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  for (int i = 0; i < GetNumberOfSupports(); ++i) supports_[i].AddToGeometryPack(pack);
  AddInputGeometry(pack);
  return pack.CheckValidity(out, 0);
}

// Checks the contacts alone; surfaces and resting points are not made for it.
VekOzmOperator::VekCheckDiagnostic VekConnectCx2::CheckOutput(VekOzmOutput& out) {
  TellCheck(out, "---------------------------------------------", "output");
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  AddContacts(pack);
  return pack.CheckValidity(out, 0);
}

// --- Dumps

static void TellLimits(VekOzmOutput& out, int index, const VekConnectSupport& support) {
  out << "Supp" << index;
  // A point has neither limits nor an orientation to tell, so it prints itself and the rest is
  // skipped.
  if (support.point) {
    support.Dump(out);
    return;
  }
  for (const bool isMax : {false, true}) {
    const char* const name = isMax ? "MaxLimits" : "Limits";
    // The curve is asked first: a support that has both a curve and a surface is told by the
    // limits of its curve.
    if (support.curve) {
      const VekCrvLimits limits = isMax ? support.GetMaxCrvLimits() : support.GetCrvLimits();
      out << "\t" << name << " of the curve \tW: " << limits.GetLowParam() << " -> " << limits.GetHighParam() << "\n";
      continue;
    }
    // The extremities come as two corners, low and high, with U at index 0 and V at index 1.
    double low[2], high[2];
    (isMax ? support.GetMaxSurLimits() : support.GetSurLimits()).GetExtremities(low[0], low[1], high[0], high[1]);
    out << "\t" << name << " of the surface \tU: " << low[0] << " -> " << high[0] << " \tV: " << low[1] << " -> "
        << high[1] << "\n";
  }
  out << "\tOrientation = " << support.orientation << "\n";
}

void VekConnectCx2::Dump(VekOzmOutput& out) {
  constexpr int kDigits = 10;  // of parameters
  constexpr const char* kLine = "--------------------------------------------------------------------------------\n";
  if (kind_.title) out << kLine << kind_.title << "\n";
  out << kLine << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "VekConnectCx2::Dump") << "\n";
  if (const VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this))
    out << "X-scale\t\t: Scale " << scale->GetScaleRatio() << " relative to scale of captured data\n";
  out << "Tool\t\t: " << VekConnectToolNames::Find(*tool_).type;
  if (kind_.tellSizes) kind_.tellSizes(*tool_, out);
  out << "\nSupports\t\t: ";
  const int count = GetNumberOfSupports();
  for (int i = 0; i < count; ++i) {
    const VekGeometry* const geometry = supports_[i].GetGeometry();
    out << (i > 0 ? " - " : "") << geometry->IsA() << "_" << geometry->GetPersistentTag();
  }
  out << "\nInit points \t: " << (inits_ ? inits_->GetNumberOfPoints() : 0) << "\n";
  if (!pointingPoint_.empty()) out << "Pointing Points \t: 1\n";
  out << kLine << "\n";
  // SetPrecision gives back the former precision, which is restored below because the output
  // belongs to the caller.
  const int digits = out.SetPrecision(kDigits);
  for (int i = 0; i < count; ++i) TellLimits(out, i, supports_[i]);
  if (!pointingPoint_.empty()) {
    out << "Pointing Point\t: ";
    for (const double x : pointingPoint_) out << " " << x;
    out << "\n";
  }
  out.SetPrecision(digits);
  if (researchLoop_) out << " - Init search loop is ON \n";
}

static void TellInits(VekOzmOutput& out, const std::array<int, 3>& counts) {
  // The order of the words must follow the kinds as CountInits stores them. Recorded counts are
  // printed through here as well.
  out << "Computed Inits : " << counts[0] << " (pseudo homotopy), " << counts[1] << " (systems), " << counts[2]
      << " (loopsearch)\n";
}

// Writes where a piece folds back over itself, as places on its surface.
static void TellTwists(VekOzmOutput& out, const VekConnectPieceCx2& piece, VekSurface* surface,
                       VekSoftwareConfiguration* configuration) {
  // The twists are looked for along one guide, that of support 0, or of support 1 in configuration
  // 2. Nothing is written unless this guide is a PCurve.
  const int support = piece.GetConfiguration() == 2 ? 1 : 0;
  const VekCurve* const guide = piece.GetGuide(support);
  if (!guide || !guide->IsATypeOf(VekPCurve::kType)) return;
  VekCrvParam start, end;
  int orientation;
  piece.GetSupportCurveLimits(start, end, orientation, support);
  VekMathSetOfLongs kinds;
  VekMathSetOfPointsND zones(2);
  if (!piece.TwistedSurface(start, end, support, kinds, zones)) return;
  VekGeoFactory* const factory = piece.GetFactory();
  // Created without running, with a point that only fills the place. The loop sets the real point
  // before each run, so one operator serves both ends of all zones.
  const std::unique_ptr<VekDistanceMinPtSur> nearest(
      VekCreateDistanceMin(factory, configuration, VekMathPoint(), surface, 1, VekSkillUnrun));
  nearest->SetLimits(surface->GetLimits());
  out << "Twists detected (number " << zones.GetNumberOfPoints() << ")\n\n";
  for (int i = 0; i < zones.GetNumberOfPoints(); ++i) {
    out << "\n Twist Number : " << i + 1 << "\n";
    for (const int e : {0, 1}) {
      // Each zone holds two parameters of the guide. Each is turned into a point in space, and the
      // nearest place on the surface gives the U and V to print.
      nearest->SetPoint(guide->EvalPoint(guide->CreateParam(zones[i][e])));
      nearest->Run();
      const VekSurParam place = nearest->GetSurParam();
      out << (e == 0 ? "Start" : "End") << " on Connect Surface : " << place.GetParamU() << " " << place.GetParamV()
          << "\n";
      // Gives 15 0 0, red, for the start and 0 15 0, green, for the end.
      const int colour[3] = {15 - 15 * e, 15 * e, 0};
      if (VekOzmDebugAvailable()) VekGeoOpDebug::ShowAndExplicit(factory->CreatePointOnSurface(place, surface), colour);
    }
  }
}

static void TellQuality(VekOzmOutput& out, VekBlendFit fit, const double* distance, const double* angle) {
  // Without a known fit there is nothing to judge. In both arrays index 0 is the maximum and index
  // 1 the average; angles are told only for tangent blends, so 0.01 radians also shows as about
  // 0.573 degrees.
  if (fit == VekBlendFit::Unknown) return;
  const bool isTangent = fit == VekBlendFit::IsTangent;
  out << "Check of the quality of contact" << (isTangent ? " and tangency :\n" : ":\n");
  for (const int i : {0, 1}) {
    const char* const name = i == 0 ? "max" : "average";
    out << "  Distance " << name << "\t\t" << distance[i] << "\n";
    if (isTangent)
      out << "  Angle " << name << "\t\t" << angle[i] << " radians  (" << angle[i] * 180 / VekPI << " degrees )\n";
  }
}

// Makes the surface of a piece and reports how sound it is. When developers' switches are on, the surface stays in the
// model, in a colour.
void VekConnectCx2::DumpSurface(VekOzmOutput& out, int rank) const {
  VekConnectPieceCx2& piece = *pieces_[static_cast<size_t>(rank)];
  VekSurface* surface = nullptr;
  // An error while the surface is made is flushed and leaves the pointer null, so the piece is
  // reported as one without a surface and the dump goes on.
  if (VekError* error = VekGuard([&] { surface = piece.CreateSurfaceForRecord(); })) Flush(error);
  if (!surface) {
    out << "WARNING : Piece number " << rank + 1 << " is Degenerate or KO. No Surface can be created!!! \n";
    return;
  }
  out << " Piece number " << rank + 1 << " surface created " << surface->IsA() << "_" << surface->GetPersistentTag()
      << "\n";
  // Spreads the colours over the pieces: with three, blue is 0, 7 and 15, from yellow to light
  // blue. A single piece gets 0, which also avoids a division by zero.
  const int last = GetNumberOfResults() - 1, blue = last > 0 ? 15 * rank / last : 0;
  const int colour[3] = {15 - blue, 15, blue};
  if (VekOzmDebugAvailable()) VekGeoOpDebug::ShowAndExplicit(surface, colour);
  // Guarded apart from the creation, so that the surface is still removed below when the twists or
  // the quality cannot be computed.
  VekError* error = VekGuard([&] {
    TellTwists(out, piece, surface, configuration_.Get());
    const VekBlendLayout::Face& face = kind_.layout->faces[0];
    VekSurface *const first = supports_[face.first].surface, *const second = supports_[face.second].surface;
    // The quality is measured between two support surfaces. When either side of the first face is
    // a curve or a point, only this part is left out.
    if (!first || !second) return;
    double distance[2], angle[2], time[2] = {0, 0};
    VekCheckFilletQuality(GetFactory(), first, second, surface, distance, angle, time, configuration_.Get());
    TellQuality(out, kind_.fit, distance, angle);
  });
  if (error) Flush(error);  // a report must not end what it reports on
  if (!VekOzmDebugAvailable()) GetFactory()->Remove(surface, 1);
}

void VekConnectCx2::DumpOutput(VekOzmOutput& out) {
  if (!inits_) TellInits(out, CountInits());
  out << "Number of Solutions : " << GetNumberOfResults() << "\n\n";
  for (const auto& piece : pieces_) {
    unsigned start, end;
    piece->GetExtremityNumbers(start, end);
    out << "  " << piece->GetNumberOfPoints() << " sections from extremity " << static_cast<int>(start) << " to "
        << static_cast<int>(end) << "\n";
    piece->Summarize().DumpGuideOrientation(out);
  }
  if (!kind_.layout->HasSurface()) return;
  // Tools that are not section tools give null here and go on to the surfaces; a section tool goes
  // on only with section type 0.
  const auto* const sections = dynamic_cast<const VekSectionTool*>(tool_);
  if (sections && sections->GetSectionType() != 0) return;  // only surfaces of arcs are made for reports
  constexpr const char* kLine = "-----------------------------------------------------\n";
  out << kLine << "             Surface Visualization                   \n"
      << "from yellow (first ConnectPiece) to light blue (last)\n"
      << kLine << "\n\n";
  for (int i = 0; i < GetNumberOfResults(); ++i) DumpSurface(out, i);
}

// Prints a record without comparing it: the current pieces are not touched, and numbers and
// geometry are taken unscaled, as they were recorded.
void VekConnectCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  out << "Version of stream : " << version << "\n\n";
  std::array<int, 3> inits;
  if (version >= kWithPieces) {
    for (int& recorded : inits) stream.ReadLong(recorded);
    TellInits(out, inits);
  }
  const int count = stream.Read<int>();
  out << "Number of solutions : " << count << "\n\n";
  for (int i = 0; i < count && version >= kWithPieces; ++i) {
    out << "Solution " << i + 1 << "\n";
    VekConnectPieceSummary::UnStream(stream, 1).DumpGuideOrientation(out);
  }
  // The pack is dropped at once. Reading it moves the stream past the geometry, to where the
  // driver's own data begin; with no solutions WriteOutput wrote no pack.
  if (count > 0) VekGeometryPack(configuration_.Get(), nullptr).UnStream(stream, VekGeometryPack::XScaleNone);
  DumpOutputData(stream, out, version, count);
}
