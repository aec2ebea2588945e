/*
 * Looks for twists along a range of one blend piece, and records, replays and dumps the result.
 * The piece does the search: RunOperator hands it the range, the support and two lists to fill,
 * which GetTwists copies out. Entry i of kinds_ and entry i of zones_ describe the same twist, and
 * the record depends on that. In a replay the operator owns the piece that was read; otherwise it
 * borrows the caller's.
 */
#include "pelmora/blend/VekConnectTwistedSurface.h"

#include <algorithm>

#include "VekConnectInput.h"
#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

// Serves the replay, where the ends of the range come as bare numbers.
static VekCrvParam MakeParam(double value) {
  VekCrvParam param;
  param.SetParam(value, nullptr);
  return param;
}

// The piece is borrowed and has to outlive this operator. With null, IsRecordable gives null and
// Dump stops early.
VekConnectTwistedSurface::VekConnectTwistedSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   const VekConnectPieceCx2* piece, const VekCrvParam& start,
                                                   const VekCrvParam& end, int support)
    : VekGeoOperator(factory),
      configuration_(configuration),
      piece_(piece),
      start_(start),
      end_(end),
      support_(support) {}

// Members are set in the order of their declaration, and it has to be this one: configuration_ is
// read from `piece` before owned_ takes it over, and piece_ comes from owned_ after that. `piece`
// must not be null.
VekConnectTwistedSurface::VekConnectTwistedSurface(std::unique_ptr<VekConnectPieceCx2> piece, double start, double end,
                                                   int support)
    : VekGeoOperator(piece->GetFactory()),
      configuration_(piece->GetSoftwareConfiguration()),
      owned_(std::move(piece)),
      piece_(owned_.get()),
      start_(MakeParam(start)),
      end_(MakeParam(end)),
      support_(support) {}

// Defined here because deleting owned_ needs the full type of VekConnectPieceCx2.
VekConnectTwistedSurface::~VekConnectTwistedSurface() = default;

const VekString* VekConnectTwistedSurface::GetOperatorId() { return VekIdOf<"VekConnectTwistedSurface">(); }

int VekConnectTwistedSurface::RunOperator() {
  // Cleared first, so that neither a second run nor one without a piece keeps the twists of the
  // run before.
  kinds_.Reset(), zones_.Reset(), isTwisted_ = false;
  if (!piece_)
    VekOzmnull();
  else
    isTwisted_ = piece_->RunTwistDetection(start_, end_, support_, kinds_, zones_);
  return 0;
}

bool VekConnectTwistedSurface::GetTwists(VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const {
  kinds = kinds_, zones = zones_;
  return isTwisted_;
}

// --- Record and replay

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasBends = 9, kHasSections = 10, kNewest = 10 };

}  // namespace

VekExtOzmReplay* VekConnectTwistedSurface::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // WriteInput relies on this test, as it starts with the piece.
  return piece_ ? VekMakeRecordable(levelOfRuntime, versionOfStream, kNewest) : nullptr;
}

void VekConnectTwistedSurface::WriteInput(VekOzmStream& stream) {
  piece_->Write(stream);
  stream.WriteLong(support_);
  stream.WriteDouble(start_.GetParam());
  stream.WriteDouble(end_.GetParam());
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectTwistedSurface(VekOzmStream& stream, short, short version) {
  VekConnectInput input;
  std::unique_ptr<VekConnectPieceCx2> piece =
      VekConnectPieceCx2::Read(stream, input, version >= kHasBends, version >= kHasSections);
  if (!piece) return nullptr;
  const int support = stream.Read<int>();
  const double start = stream.Read<double>();
  const double end = stream.Read<double>();
  // The range follows the scale of the replay: with a ratio of 10, a recorded range from 0.2 to
  // 0.5 is searched from 2 to 5.
  const double ratio = input.scale ? input.scale->GetScaleRatio() : 1;
  auto search = std::make_unique<VekConnectTwistedSurface>(std::move(piece), start * ratio, end * ratio, support);
  // ValidateOutput asks for this manager again, to scale the recorded zones by the same ratio.
  VekGeoQBRScaleManager::SetScaleManager(search.get(), input.scale);
  return search.release();
}
static const VekReplayLoader loader("VekConnectTwistedSurface", &VekLoadVekConnectTwistedSurface);

namespace {

struct Recorded {
  explicit Recorded(VekOzmStream& stream) : zones(VekMathSetOfPointsND::UnStream(stream)) {
    // The number of kinds is not in the record. It is taken from the zones, which therefore have
    // to be read first; without zones there are no kinds.
    for (int i = 0; zones && i < zones->GetNumberOfPoints(); ++i) {
      kinds.AddElement(stream.Read<int>());
    }
  }
  std::unique_ptr<VekMathSetOfPointsND> zones;
  VekMathSetOfLongs kinds;
};

void Tell(VekOzmOutput& out, const VekMathSetOfPointsND& zones, const VekMathSetOfLongs& kinds) {
  out << zones.GetNumberOfPoints() << " Twist(s) detected";
  for (int i = 0; i < zones.GetNumberOfPoints(); ++i)
    out << "\nTwist Number : " << i << "TwistZone : [" << zones[i][0] << ", " << zones[i][1] << "]"
        << "TwistNature : " << kinds.GetElement(i);
  out << "\n";
}

}  // namespace

void VekConnectTwistedSurface::WriteOutput(VekOzmStream& stream) {
  zones_.Stream(stream);
  for (int i = 0; i < kinds_.GetNumberOfElements(); ++i) stream.WriteLong(kinds_.GetElement(i));
}

uchar VekConnectTwistedSurface::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Recorded recorded(stream);
  const int was = recorded.zones ? recorded.zones->GetNumberOfPoints() : 0, is = zones_.GetNumberOfPoints();
  // Past this test the counts are equal, so one index serves both lists. Null recorded zones count
  // as 0, and then the loop is not entered.
  if (was != is) {
    out << "Number of twists changed! Was " << was << ", is " << is << "\n";
    return 0;
  }
  out << is << " Twist(s) detected: OK ";
  const VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  const double ratio = scale ? scale->GetScaleRatio() : 1;
  const double resolution = GetFactory()->GetResolution();
  bool isValid = true;
  for (int i = 0; i < is; ++i) {
    const VekCurve& contact = *piece_->GetGuide(support_);
    out << "\nChecking twist number " << i;
    bool isSame = true;
    // The ends are compared as points on the guide curve, so the resolution is a distance, not a
    // difference of parameters: at 0.001, ends 0.0004 apart pass. The recorded end is scaled
    // first; the new one already has the scale of this run.
    for (int k = 0; k < 2; ++k)
      isSame = isSame && contact.EvalPoint(contact.CreateParam((*recorded.zones)[i][k] * ratio))
                                 .DistanceTo(contact.EvalPoint(contact.CreateParam(zones_[i][k]))) <= resolution;
    out << (isSame ? "Twist zone OK" : "Twist zone changed!");
    const bool isSameKind = recorded.kinds.GetElement(i) == kinds_.GetElement(i);
    out << (isSameKind ? "Twist description OK" : "Twist description changed!");
    // A difference does not end the loop, so the output covers each twist.
    isValid = isValid && isSame && isSameKind;
  }
  out << "\n";
  return isValid;
}

// --- Dumps

void VekConnectTwistedSurface::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  if (!piece_) return;
  out << "Twist detection for ConnectPiece \n";
  piece_->DumpSupports(out);
  out << "Parameter range to check for twists [" << start_.GetParam() << ", " << end_.GetParam() << "]\n";
}

void VekConnectTwistedSurface::DumpOutput(VekOzmOutput& out) { Tell(out, zones_, kinds_); }

void VekConnectTwistedSurface::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  // Prints from the record, without a run. The zones appear as recorded, so in a scaled replay
  // they can differ from what the other DumpOutput prints.
  const Recorded recorded(stream);
  out << "Version of stream : " << version << "\n";
  if (recorded.zones) Tell(out, *recorded.zones, recorded.kinds);
}
