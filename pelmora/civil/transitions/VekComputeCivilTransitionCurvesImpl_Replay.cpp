// Record, replay and dumps of the transitions between two lines.

#include "Vek2DLineEvaluator.h"
#include "VekCartesianPoint.h"
#include "VekComputeCivilTransitionCurvesImpl.h"
#include "VekGeoFactory.h"
#include "VekMathPlane.h"
#include "VekOzmIsUnderQBR.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  // Records below this begin with a short that Load reads and drops.
  kLacksFormerNumber = 2,
  kHasOneElement = 3,
  kHasDirectionsOfLines = 4,
  kHasSense = 5,
  // Given to VekMakeRecordable as the version of new records. A change in what WriteInput writes
  // needs a higher number here and a branch in Load that still reads the former records.
  kNewest = 6,
};

}  // namespace

using Impl = VekComputeCivilTransitionCurvesImpl;
using Str = VekGeoOpDebug;

VekExtOzmReplay* Impl::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // WriteInput makes its carrier with the factory, so without one nothing can be recorded.
  return GetFactory() ? VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest) : nullptr;
}

// Load reads these items back in the same order, with nothing in the stream to mark them, so the
// two have to change together.
void Impl::WriteInput(VekOzmStream& stream) {
  // The record needs some geometry to carry the container.
  VekGeometry* carrier = GetFactory()->CreateCartesianPoint(0, 0, 0);
  stream.WriteGeometryV5(&carrier, 1);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(type_);
  info_->Stream(stream);
  stream.WriteBoolean(isReverse_);
  for (const Line& line : lines_) {
    // Load reads this back as a point, with the scale manager, while the direction and the side go
    // without it: they are of unit length and have no scale.
    stream.WriteVector2D({line.point[0], line.point[1]});
    stream.WriteVector2D(line.direction);
    stream.WriteVector2D(line.side);
  }
  // The carrier was needed for the writing only and must not stay among the user's geometry.
  GetFactory()->Remove(carrier);
}

// Before version 4 the lines were elements among others.
static void ReadLines(VekOzmStream& stream, VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                      VekGeoQBRScaleManager* manager, int version, Impl::Line* lines) {
  int found = 0;
  for (int left = stream.ReadCount(); left > 0; --left) {
    const std::unique_ptr<VekCivilCurveEvaluatorImp> element(
        VekCivilCurveEvaluatorImp::UnStream(stream, configuration, tolerance, manager, version));
    const VekBasis2DCurveEvaluator* const curve = element ? element->GetEvaluatorImp() : nullptr;
    // Elements are passed over only after they have been read, even once both lines are found;
    // leaving the loop early would put the stream in the wrong place for whatever follows.
    if (found == 2 || !curve || !curve->IsAKindOf("Vek2DLineEvaluator")) continue;
    const auto& line = static_cast<const Vek2DLineEvaluator&>(*curve);
    const VekMathVector2D along = line.GetDirection();
    // Elements carry no side, so the left of the line is taken: direction (1, 0) gets side (0, 1).
    lines[found++] = {line.GetOrigin(), along, {-along[1], along[0]}};
  }
}

// Rebuilds the operator from a record of any version up to the present one. The result is null
// when the record has no carrier or no transition information.
VekOzmOperator* Impl::Load(VekOzmStream& stream, int version) {
  short unused;
  if (version < kLacksFormerNumber) stream.ReadShort(unused);
  VekGeometry* carrier = nullptr;
  stream.ReadGeometryV5(&carrier, 1);
  if (!carrier) return nullptr;
  VekGeoOpDebug::Hide(carrier);
  VekScaledInput input({carrier}, "VekComputeCivilTransitionCurvesImpl");
  // Passed to what holds lengths, which are the transition information, the points and the former
  // elements.
  VekGeoQBRScaleManager* const manager = input.scale.get();

  uchar isReverse = 0;
  VekSoftwareConfiguration* configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const int type = stream.Read<int>();
  std::unique_ptr<VekCivilTransitionInfo> info;
  for (int left = version < kHasOneElement ? stream.ReadCount() : 1; left > 0; --left) {  // the first counts
    std::unique_ptr<VekCivilTransitionInfo> next(VekCivilTransitionInfo::UnStream(stream, manager, version));
    // Former records may hold several. Each is read to move the stream on, but the first that
    // isn't null is kept and the others are freed.
    if (!info) info = std::move(next);
  }
  if (!info) return nullptr;
  // Older records have no sense and keep the 0 from above, the normal side.
  if (version >= kHasSense) stream.ReadBoolean(isReverse);
  Line lines[2];
  if (version < kHasDirectionsOfLines)
    ReadLines(stream, configuration, input.factory->GetToleranceObject(), manager, version, lines);
  else
    for (Line& line : lines) {
      VekGeoQBRScaleManager::ReadPoint2D(manager, stream, line.point);
      stream.ReadVector2D(line.direction);
      stream.ReadVector2D(line.side);
    }
  auto op = std::make_unique<Impl>(input.factory, configuration, static_cast<VekCivilCurveType>(type), lines[0],
                                   lines[1], std::move(info));
  // The constructor takes no sense, so it is set here, before the operator is handed over to run.
  if (isReverse) op->SetReverseMode();
  return input.HandOver(std::move(op));
}

// The entry for replay, with C linkage so that its name stays unmangled. The short in the middle
// isn't used.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekComputeCivilTransitionCurvesImpl(VekOzmStream& stream, short,
                                                                                     short version) {
  return Impl::Load(stream, version);
}
// A static object, so the name and the function reach the loader when the library's statics are
// initialised, without a call from elsewhere.
static const VekReplayLoader loader("VekComputeCivilTransitionCurvesImpl", &VekLoadVekComputeCivilTransitionCurvesImpl);

// A failed run leaves only its status in the record; otherwise the flag follows, and then each
// list after its count. ValidateOutput and the DumpOutput that takes a stream rely on this order.
void Impl::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(status_);
  if (status_ != VekCivilCurveDef::OK) return;
  stream.WriteBoolean(isSelfIntersecting_);
  for (const std::vector<Piece>* pieces : {&geometries_, &curves_}) {
    stream.WriteLong(static_cast<int>(pieces->size()));
    for (const Piece& piece : *pieces) VekCivilCurveEvaluatorImp::Stream(piece.curve, stream);
  }
}

// Compares the run with the recorded one and stops at the first difference, as the rest of the
// stream is of no use after that. Returns 1 when all agree.
uchar Impl::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const int status = stream.Read<int>();
  if (status != status_) {
    out << "RunStatus is different\nSaved: " << Str::StringFromCivilCurveStatus(status)
        << "\nCurrent: " << Str::StringFromCivilCurveStatus(status_) << "\n";
    return 0;
  }
  // Both runs failed in the same way, which counts as agreement, and the record holds nothing
  // more.
  if (status != VekCivilCurveDef::OK) return 1;
  const bool isSelfIntersecting = stream.Read<bool>();
  if ((isSelfIntersecting != 0) != isSelfIntersecting_) {
    out << "Self-intersecting flag is not the same\n   ref: " << Str::StringFromVekBoolean(isSelfIntersecting, 2)
        << "\n   out: " << Str::StringFromVekBoolean(isSelfIntersecting_, 2) << "\n";
    return 0;
  }
  for (const std::vector<Piece>* pieces : {&geometries_, &curves_}) {
    const char* const name = pieces == &curves_ ? "transition curve" : "transition geometry";
    const int count = stream.Read<int>();
    // Checked before the loop, which uses the recorded count as index into the present list.
    if (count != static_cast<int>(pieces->size())) {
      out << "Different number of " << name << "\nSaved: " << count << "\nCurrent: " << pieces->size() << "\n";
      return 0;
    }
    for (int i = 0; i < count; ++i) {
      // Read with this operator's scale manager and the version of the record, and freed at the
      // end of each round.
      const std::unique_ptr<VekCivilCurveEvaluatorImp> reference(VekCivilCurveEvaluatorImp::UnStream(
          stream, configuration_.Get(), tolerance_, VekGeoQBRScaleManager::GetScaleManager(this), version));
      if ((*pieces)[i].curve->CompareEvaluator(reference.get(), &out)) continue;
      out << "Failed to validate " << name << "-" << i << "\n";
      return 0;
    }
  }
  return 1;
}

VekOzmOperator::VekCheckDiagnostic Impl::CheckOutput(VekOzmOutput& out) {
  if (status_ == VekCivilCurveDef::OK) return VekCheckOK;
  out << "Run failed with status: " << Str::StringFromCivilCurveStatus(status_) << "\n";
  // Refused input is a proper answer and passes the check; other failures are errors.
  return status_ == VekCivilCurveDef::BadInput ? VekCheckOK : VekCheckError;
}

void Impl::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  constexpr const char *kStars = "*************\n", *kRule = " ================================== \n";
  out << kStars << "  Please open the 3D window and push CheckInputs to visualise the inputs\n"
      << kStars << "CivilCurveType: " << Str::StringFromCivilCurveType(type_) << "\nTransition information:\n"
      << kRule;
  info_->Dump(out);
  out << kRule;
}

// The plane in which the curves are drawn for developers; null in a batch.
VekPlane* Impl::MakePlane() const {
  // A batch has nobody to look at drawings, and without a factory there is nothing to make the
  // plane with.
  if (!GetFactory() || VekOzmIsUnderQBR::IsUnderQBR()) return nullptr;
  VekPlane* const plane = GetFactory()->CreatePlane(VekMathPlane());
  VekGeoOpDebug::Hide(plane);
  return plane;
}

VekOzmOperator::VekCheckDiagnostic Impl::CheckInput(VekOzmOutput&) {
  if (const VekPlane* const plane = MakePlane())
    for (int i = 0; i < 2; ++i) {
      const auto& [point, direction, side] = lines_[i];
      // At scale 1 each line is drawn from -100 to 100 about its point, with a mark of 10 on the
      // side where the curves are to lie. Reverse mode flips the mark.
      const double size = 100 * tolerance_.Scale();
      Str::CreateLabel("CIVIL", "T", i, Str::DrawPLine(plane, point - direction * size, point + direction * size));
      Str::DrawPLine(plane, point, point + side * (isReverse_ ? -0.1 * size : 0.1 * size), Str::_Colour_Magenta);
    }
  return VekCheckOK;
}

void Impl::DumpOutput(VekOzmOutput& out) {
  out << "Run finished with status: " << Str::StringFromCivilCurveStatus(status_) << "\n";
  if (status_ != VekCivilCurveDef::OK) return;
  out << "  self-intersecting: " << Str::StringFromVekBoolean(isSelfIntersecting_, 2) << "\n";
  // The text comes first, so a batch still gets the status and the flag when there is no plane to
  // draw on.
  VekPlane* const plane = MakePlane();
  if (!plane) return;
  const auto show = [&](const std::vector<Piece>& pieces, const char* name) {
    for (size_t i = 0; i < pieces.size(); ++i)
      Str::CreateLabel("CIVIL", name, static_cast<int>(i),
                       VekCivilCurveEvaluatorImp::Visualise(pieces[i].curve, configuration_.Get(), plane, true));
  };
  show(geometries_, "G");
  show(curves_, "S");
}

// Reads just the head of what WriteOutput wrote and leaves the recorded curves in the stream.
void Impl::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int status = stream.Read<int>();
  out << "Reference run completed with status: " << Str::StringFromCivilCurveStatus(status) << "\n";
  if (status != VekCivilCurveDef::OK) return;
  const bool isSelfIntersecting = stream.Read<bool>();
  out << "  self-intersecting: " << Str::StringFromVekBoolean(isSelfIntersecting, 2) << "\n";
}
