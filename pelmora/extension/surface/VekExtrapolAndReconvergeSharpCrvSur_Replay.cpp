// Record, replay and dumps of lines that meet a surface or its extension.

#include <cmath>
#include <memory>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolAndReconvergeSharpCrvSur.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasManyLines = 2, kHasSingularAngle = 3, kHasAvoidance = 4 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

namespace {

// Covers both WriteInput and WriteOutput, so a change to either layout must raise it and needs a
// matching entry in Version for the readers.
constexpr short kRecordVersion = 4;

// The results of a run, as WriteOutput writes them. The first version held one place and no flags of its own.
struct Recorded {
  std::vector<VekSurParam> places;
  uchar isExtended = 0, isRunDone = 0;
  std::vector<uchar> isReconverged;

  // Reads in the order WriteOutput writes: count, places, two flags, one flag per place. For
  // version 1 the count is 1 without being read, and before version 3 isReconverged stays empty,
  // which users of this type must allow for.
  Recorded(ScaleManager* scale, VekOzmStream& stream, const VekSurface* surface, int version) {
    double count = 1;
    if (version >= kHasManyLines) stream.ReadDouble(count);
    for (long i = std::lround(count); i > 0; --i) {
      places.emplace_back();
      ScaleManager::ReadSurParam(scale, stream, surface, places.back());
    }
    stream.ReadBoolean(isExtended), stream.ReadBoolean(isRunDone);
    for (size_t i = 0; i < places.size() && version >= kHasSingularAngle; ++i) {
      isReconverged.emplace_back();
      stream.ReadBoolean(isReconverged.back());
    }
  }
};

// Prints three components; label must bring the opening bracket, since only the closing one is
// written here.
template <class Vector>
void DumpVector(VekOzmOutput& out, const char* label, const Vector& vector) {
  out << label << vector[0] << " , " << vector[1] << " , " << vector[2] << " )";
}

// A failed line still has a place to print, so the warning is what tells the reader not to rely on
// it.
void DumpPlace(VekOzmOutput& out, size_t i, const VekSurParam& place, bool isReconverged) {
  out << "\n Reconverged param number " << int(i) << " : U = " << place.GetParamU() << " , V = " << place.GetParamV();
  if (!isReconverged) out << "\n *** WARNING: param number " << int(i) << " is not strictly reconverged ";
}

void DumpExtended(VekOzmOutput& out, bool isExtended) {
  out << (isExtended ? "\n --- Surface has been extrapoled --- " : "\n *** Surface has not been extrapoled *** ")
      << "\n";
}

}  // namespace

// --- Inputs

void VekExtrapolAndReconvergeSharpCrvSur::WriteInput(VekOzmStream& stream) {
  // The loader depends on this exact order, with the configuration between the lines and the start
  // parameters. An item added later goes at the end and is read only from its own version on.
  stream.WriteLong(1);
  VekGeometry* surface = surface_;
  stream.WriteGeometryZ9(&surface, 1, "InputGeometry");
  stream.WriteDouble(double(meetings_.size()));
  for (const Meeting& meeting : meetings_) {
    stream.WriteVector(meeting.line.GetDirection());
    stream.WritePoint(meeting.line.GetOrigin());
  }
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  for (const Meeting& meeting : meetings_) {
    stream.WriteDouble(meeting.init.GetParamU());
    stream.WriteDouble(meeting.init.GetParamV());
  }
  stream.WriteDouble(distance_);
  // A default angle is recorded only as a flag, so a replay uses whatever default the class then
  // has.
  stream.WriteBoolean(hasDefaultAngle_);
  if (!hasDefaultAngle_) stream.WriteDouble(singularAngle_);
  stream.WriteBoolean(avoidsSingularity_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekExtrapolAndReconvergeSharpCrvSur(VekOzmStream& stream, short,
                                                                                     short version) {
  // ReadCount is an argument, and so takes the leading 1 from the stream before input reads the
  // geometry.
  VekScaledInput input(stream, "InputGeometry", "VekExtrapolAndReconvergeSharpCrvSur", stream.ReadCount());
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType))) return nullptr;
  const auto* surface = VekReadAs<VekSurface>(input.geometry);
  double count = 1;
  if (version >= kHasManyLines) stream.ReadDouble(count);
  // At least one line is read: version 1, which has no count, and a count of 0 both give 1.
  const size_t n = size_t(std::max(1l, std::lround(count)));
  std::vector<VekMathLine> lines;  // they grow only as far as the record has data, whatever number it gives
  for (size_t i = 0; i < n; ++i) {
    VekMathVector direction;
    stream.ReadVector(direction);
    // The record holds direction before origin, while the line is built from origin and direction.
    // The origin passes through the scale manager, the direction does not.
    const VekMathPoint origin = ScaleManager::ReadPoint(input.scale.get(), stream);
    lines.emplace_back(origin, direction);
  }
  // Pointers are taken only once lines is full, because growing the vector can move its elements.
  std::vector<const VekMathLine*> given;
  for (const VekMathLine& line : lines) given.push_back(&line);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  std::vector<VekSurParam> inits(n);
  for (VekSurParam& init : inits) {
    double uv[2];
    for (double& value : uv) ScaleManager::ReadDouble(input.scale.get(), stream, 1, value);
    init = surface->CreateParam(uv[0], uv[1]);
  }
  const double distance = ScaleManager::ReadDouble(input.scale.get(), stream, 1);
  std::unique_ptr<VekExtrapolAndReconvergeSharpCrvSur> op(VekCreateExtrapolAndReconvergeSharpCrvSur(
      input.factory, configuration, surface, inits.data(), int(n), given.data(), distance));
  // Preset to 1, so a record older than version 3 keeps the default angle.
  uchar flag = 1;
  if (version >= kHasSingularAngle) stream.ReadBoolean(flag);
  if (!flag) {
    op->SetSingularAngle(stream.Read<double>());
  }
  // Reset to 0, because a record before version 4 has no such flag and must replay without
  // avoidance.
  flag = 0;
  if (version >= kHasAvoidance) stream.ReadBoolean(flag);
  if (flag) op->AvoidExtrapolatationOnSingularity();
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekExtrapolAndReconvergeSharpCrvSur", &VekLoadVekExtrapolAndReconvergeSharpCrvSur,
                                    kRecordVersion);

// --- Results

void VekExtrapolAndReconvergeSharpCrvSur::WriteOutput(VekOzmStream& stream) {
  // Recorded must read this same layout. The flags per line stand last, so that reading an older
  // version can simply stop before them.
  stream.WriteDouble(double(meetings_.size()));
  for (const Meeting& meeting : meetings_) stream.WriteSurParam(meeting.place, surface_);
  stream.WriteBoolean(isExtended_);
  stream.WriteBoolean(isRunDone_);
  for (const Meeting& meeting : meetings_) stream.WriteBoolean(meeting.isReconverged);
}

// Gives 1 when the recorded results match the present ones and 0 at the first line that differs. A
// different extension flag is only reported and does not fail the comparison.
uchar VekExtrapolAndReconvergeSharpCrvSur::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const Recorded recorded(ScaleManager::GetScaleManager(this), stream, surface_, version);
  if ((recorded.isExtended != 0) != isExtended_)
    out << " *** WARNING: SURFACE "
        << (isExtended_ ? " SHOULD HAS BEEN EXTRAPOLED *** " : " SHOULD NOT HAS BEEN EXTRAPOLED *** ") << "\n";
  // Ends without a message, and keeps the loop below from indexing past recorded.places.
  if (recorded.places.size() != meetings_.size()) return 0;
  const VekTolerance& tolerance = GetModelTolerance();
  // The allowance grows with the reference, and ModelSize keeps it above zero for a reference of
  // 0. With reference 100, ModelSize 900 and RelativeEpsilon 1e-6 it is 1000 * 1e-6 = 0.001.
  const auto differs = [&](double value, double reference) {
    return std::fabs(value - reference) > (std::fabs(reference) + tolerance.ModelSize()) * tolerance.RelativeEpsilon();
  };
  for (size_t i = 0; i < meetings_.size(); ++i) {
    const Meeting& meeting = meetings_[i];
    if (differs(meeting.place.GetParamU(), recorded.places[i].GetParamU()) ||
        differs(meeting.place.GetParamV(), recorded.places[i].GetParamV())) {
      out << " \n *** PARAM NUMBER " << int(i) << " DIFFERS IN U OR V AT VekEPSG TOLERANCE FROM REFERENCE *** \n";
      return 0;
    }
    // Records before version 3 have no flag for the line, so only its place is compared then.
    if (i >= recorded.isReconverged.size() || (recorded.isReconverged[i] != 0) == meeting.isReconverged) continue;
    out << " \n *** PARAM NUMBER " << int(i)
        << (meeting.isReconverged ? " SHOULD BE RECONVERGED WITH SUCCESS *** "
                                  : " SHOULD NOT BE RECONVERGED WITH SUCCESS (THIS IS AN IMPROVEMENT !) *** ")
        << "\n";
    return 0;
  }
  return 1;
}

// --- Dumps

void VekExtrapolAndReconvergeSharpCrvSur::Dump(VekOzmOutput& out) {
  const int n = int(meetings_.size());
  out << "\n _Surface : " << VekGeoOpDebug::StringForID(surface_) << "\n" << n << " VekMathLine(s) : ";
  for (int i = 0; i < n; ++i) {
    const VekMathLine& line = meetings_[size_t(i)].line;
    out << "\n Line " << i << " :";
    DumpVector(out, "\n Vecteur Directeur : (", line.GetDirection());
    DumpVector(out, "\n Origine : (", line.GetOrigin());
  }
  out << "\n Number of Param : " << n;
  for (int i = 0; i < n; ++i) {
    const VekSurParam& init = meetings_[size_t(i)].init;
    out << "\n Init [" << i << "] = [" << init.GetParamU() << "," << init.GetParamV() << "]";
  }
  out << "\n DistanceMinExtrapol : " << distance_ << "\n";
  if (avoidsSingularity_) out << "AvoidSingularExtr : TRUE\n";
}

void VekExtrapolAndReconvergeSharpCrvSur::DumpOutput(VekOzmOutput& out) {
  out << "\n Run " << (isRunDone_ ? " OK " : " KO ") << "\n Reconverged param on surface for each input lines :"
      << "\n Number of lines = " << int(meetings_.size());
  for (size_t i = 0; i < meetings_.size(); ++i) DumpPlace(out, i, meetings_[i].place, meetings_[i].isReconverged);
  DumpExtended(out, isExtended_);
}

void VekExtrapolAndReconvergeSharpCrvSur::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  // The whole record is read before anything is printed, because the run flag shown first is
  // stored behind the places.
  const Recorded recorded(ScaleManager::GetScaleManager(this), stream, surface_, version);
  out << "VekExtrapolAndReconvergeSharpCrvSur::DumpOutput Run Done ? " << (recorded.isRunDone ? "yes " : "no ")
      << "Version of stream : " << version;
  if (version >= kHasManyLines)
    out << "\n Number of lines = " << int(recorded.places.size());
  else
    out << "\n Number of Param Reconv : 1";
  // Version 2 holds no flags per place; such a place is shown without a warning, as the record
  // says nothing about its search.
  for (size_t i = 0; i < recorded.places.size(); ++i) {
    const VekSurParam& place = recorded.places[i];
    if (!isRunDone_)
      out << "\n Operator Not Run ";
    else if (version >= kHasManyLines)
      DumpPlace(out, i, place, i >= recorded.isReconverged.size() || recorded.isReconverged[i]);
    else
      out << "\n Reconv Sur Param [0] = [" << place.GetParamU() << "," << place.GetParamV() << "]";
  }
  DumpExtended(out, recorded.isExtended != 0);
}
