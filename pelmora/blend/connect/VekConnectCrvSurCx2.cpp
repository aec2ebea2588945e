/*
 * Sets up a blend between a curve with its edge and a surface, and handles a point on the curve to
 * which the blend shall be bent. ReportInit can find a start beforehand and stores it for the run.
 * CompleteCutter then decides for the current track whether it gets the point, and from which
 * start. When the pieces exist, FinishPieces removes those of tracks that a bent one has replaced.
 * TellEnd translates end codes, and the functions at the end write and read replays in matching
 * order.
 */
#include "VekConnectCrvSurCx2.h"

#include <algorithm>
#include <array>

#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekConnectComputer.h"
#include "VekConnectCutter.h"
#include "VekConnectInput.h"
#include "VekConnectReportInit.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/framework/VekReplayLoader.h"

VekConnectCrvSurCx2::VekConnectCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekCurve* curve, int orientation, const VekConnectEdge& edge,
                                         VekSurface* surface, int side, VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, VekBlendSupports::CurveSurface), edge_(edge) {
  supports_[0].kind = VekConnectSupport::kCurve, supports_[0].curve = curve, supports_[0].orientation = orientation;
  supports_[0].SetFaces(edge);
  supports_[1].SetSurface(surface, side);
  HoldOnFace(edge);
  LockSupports();
}

VekConnectCrvSurCx2::~VekConnectCrvSurCx2() { ForgetResults(); }

const VekString* VekConnectCrvSurCx2::GetOperatorId() { return VekIdOf<"VekConnectCrvSur">(); }

void VekConnectCrvSurCx2::MarkSupport(int support) {
  // Other values than 1 and 2 are passed on as 0. A negative one also carries two bits for the
  // start: -1 adds kFixedStart, -2 twice its value and -3 three times, provided that the curve is
  // held on a face.
  VekConnectCx2::MarkSupport(support == 1 || support == 2 ? support : 0);
  if (support < 0 && supports_[0].onFace) supports_[0].marked |= (-support & 3) * VekConnectSupport::kFixedStart;
}

bool VekConnectCrvSurCx2::ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                                     const VekCrvLimits* limits) {
  if (VekReportIf(!point)) return false;
  const std::unique_ptr<VekConnectComputer> computer = MakeComputer();
  // The caller's array must hold this many numbers, as they are read here and overwritten after
  // success.
  const int given = computer->GetNumberOfGiven();
  auto* const curve = dynamic_cast<VekCurve*>(on);
  VekBlendInput blend{};
  CompleteInput(blend);
  VekConnectReportInit report(MakeInput(), computer.get(),
                              {curve, support, std::vector<double>(point, point + given), param, false,
                               limits  ? *limits
                               : curve ? curve->GetLimits()
                                       : VekCrvLimits()},
                              edge_, blend.spineLimits);
  report.Run();
  // The search works on a copy of the point, so after a failure the caller's point is unchanged
  // and no start is stored.
  if (report.HasFailed()) return false;
  const VekConnectReportInitPoint& found = report.GetPoint();
  std::copy_n(found.point.begin(), given, point);
  param = found.param, unmoved = found.isUnmoved;
  VekMathSetOfPointsND start(given);
  start.AddPoint(point);
  // The point found becomes the one start, replacing nothing in the caller's hands but steering
  // the next run.
  SetStartingPoints(&start, VekIntersectionSignUnknown, false);
  return true;
}

bool VekConnectCrvSurCx2::CompleteInput(VekBlendInput& input) const {
  input.edges = &edge_;
  if (supports_[2].hasLimits) input.spineLimits = supports_[2].crvLimits;
  return true;
}

// The point belongs to the track that holds the caller's one start; without it, to every track, or, by the older rule,
// to none.
bool VekConnectCrvSurCx2::CompleteCutter(VekConnectCutter& cutter) const {
  if (pointingPoint_.empty()) return true;
  const VekMathSetOfPointsND& track = *computer_->GetResult().points;
  // Without a start the blend comes from its far end.
  const VekMathPoint place = supports_[0].curve->EvalPoint(supports_[0].curve->CreateParam(pointingPoint_[0]));
  const double* const ends[2] = {track[0], track[track.GetNumberOfPoints() - 1]};
  const auto measure = [&](const double* end) { return computer_->GetContacts(end)[0].DistanceTo(place); };
  // Distances are measured on the curve's contact, not in parameters. If both ends are equally
  // far, the first one is taken.
  const double* const far = ends[measure(ends[1]) > measure(ends[0])];
  std::vector<double> start(far, far + track.GetDimension());
  if (inits_ && inits_->GetNumberOfPoints() == 1) {
    start.assign((*inits_)[0], (*inits_)[0] + inits_->GetDimension());
    // The caller's start may lack unknowns. It is completed and brought to the form of the track's
    // own points before the two are compared.
    computer_->Complete(start);
    computer_->GetSides().ToSides(start.data());
    if (!computer_->IsBesideTrack(start.data())) return true;
  } else if (GetOzmLevel(configuration_.Get(), "VekConnectCrvSurCx2::RunOperator") <
             VekOzmVersionLevel_StablePointingDeformationCrvSur_DeformWithoutInit) {
    return true;
  }
  // Both the far end and the caller's start are in the form of the sides by now, so one conversion
  // serves both.
  computer_->GetSides().ToSupports(start.data());
  VekPointingInput input;
  input.start = std::move(start), input.objective = pointingPoint_;
  cutter.SetPointingData(std::move(input));
  return true;
}

// A track that was bent to the point replaces those that led on to there from its old end, one after the other. Beside
// the point they may turn back a little.
void VekConnectCrvSurCx2::FinishPieces(const std::vector<int>& firsts) {
  if (pointingPoint_.empty() || !kind_.layout->HasSurface() || !HasPointingDeformation()) return;
  constexpr double kTurnsBack = 2;  // times as far from the point as where they begin
  const double resolution = GetFactory()->GetResolution(), scale = computer_->GetSides()[0].GetParamScale();
  const VekMathPoint point = supports_[0].curve->EvalPoint(supports_[0].curve->CreateParam(pointingPoint_[0]));
  struct End {
    double onEdge;
    VekConnectComputer::Contacts contacts;
  };
  struct Track {
    std::array<End, 2> ends;
    bool isBent = false, isReplaced = false;
  };
  std::vector<Track> tracks;
  std::vector<End> oldEnds;
  for (computer_->Beginning(); computer_->Next();) {
    const size_t k = tracks.size();
    // Pieces of track k run from firsts[k] to just before the next track's first. With firsts 0,
    // 2, 2 and five results, track 0 has pieces 0 and 1, track 1 has none (2 > 1), and track 2 has
    // 2 to 4.
    const int first = firsts[k], last = (k + 1 < firsts.size() ? firsts[k + 1] : GetNumberOfResults()) - 1;
    const VekMathSetOfPointsND& points = *computer_->GetResult().points;
    const double* const rows[2] = {points[0], points[points.GetNumberOfPoints() - 1]};
    const bool isAgainstEdge = rows[1][0] < rows[0][0];  // unlike its pieces
    Track& track = tracks.emplace_back();
    for (const int i : {0, 1}) {
      End& end = track.ends[size_t(i)] = {rows[i][0] / scale, computer_->GetContacts(rows[i])};
      // Pieces run along the edge. On a track that runs against it, the beginning is therefore the
      // other end of the piece. A track without pieces cannot count as bent.
      if (first > last || !pieces_[size_t(i == 0 ? first : last)]->IsPointingDeformed(isAgainstEdge ? 1 - i : i))
        continue;
      track.isBent = true;
      oldEnds.push_back(end);
    }
  }
  const auto isLeadingOn = [&](const Track& track, const End& from) {
    bool isBeginning = false, isOnWay = true;
    for (const End& end : track.ends) {
      // One end must coincide with the old end in both contacts, on the edge and on the surface.
      isBeginning = isBeginning || (end.contacts[0].DistanceTo(from.contacts[0]) <= resolution &&
                                    end.contacts[1].DistanceTo(from.contacts[1]) <= resolution);
      // The product tells whether an end lies on the same side of the old end as the point. From 2
      // towards a point at 5, an end at 4 gives 2 * 3 and passes. An end at 1 gives -3 and passes
      // only if it is near enough to the point.
      isOnWay = isOnWay && ((end.onEdge - from.onEdge) * (pointingPoint_[0] - from.onEdge) >= 0 ||
                            end.contacts[0].DistanceTo(point) <= kTurnsBack * from.contacts[0].DistanceTo(point));
    }
    return isBeginning && isOnWay;
  };
  // The list grows while it is walked, so its size is read anew each time. The ends of a replaced
  // track are searched as well, which follows a chain of tracks. It comes to an end because a
  // track is replaced at most once.
  for (size_t i = 0; i < oldEnds.size(); ++i)
    for (Track& track : tracks)
      if (!track.isBent && !track.isReplaced && isLeadingOn(track, oldEnds[i])) {
        track.isReplaced = true;
        oldEnds.insert(oldEnds.end(), track.ends.begin(), track.ends.end());
      }
  // From the last track to the first, so that the entries of firsts still to be used stay right
  // while pieces are erased.
  for (size_t k = tracks.size(); k-- > 0;)
    if (tracks[k].isReplaced) {
      const auto end = k + 1 < firsts.size() ? pieces_.begin() + firsts[k + 1] : pieces_.end();
      pieces_.erase(pieces_.begin() + firsts[k], end);
    }
}

// Balls that roll on an edge have codes of their own for ordinary ends, and where the edge's contact rests or turns
// back.
int VekConnectCrvSurCx2::TellEnd(const VekBlendTrack& track, int code) const {
  constexpr int kIsFree = 1, kStopsOnEdge = 4;
  if (kind_.isHeld || !kind_.layout->HasSurface()) return code;
  // This test comes first, so a track that rests gets 4 whatever its code. Otherwise 0 becomes 1,
  // and other codes pass unchanged.
  if (track.rest != VekBlendRegular || code == VekBlendTrack::kTurnsBack) return kStopsOnEdge;
  return code == 0 ? kIsFree : code;
}

// --- Replay

void VekConnectCrvSurCx2::AddInputGeometry(VekGeometryPack& pack) const { edge_.AddFaces(pack); }
void VekConnectCrvSurCx2::WriteInputData(VekOzmStream& stream) const {
  // The limits are written in every case here, and the loader reads them without a condition.
  edge_.WriteFaces(stream), WriteSpineLimits(stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCrvSur(VekOzmStream& stream, short, short version) {
  VekConnectInput input;
  if (!input.Read(stream) || input.count != 2) return nullptr;
  const VekConnectSupport &curve = input.supports[0], &surface = input.supports[1];
  VekConnectEdge edge;
  // Any curve will do here, as the edge is read separately from the stream.
  if (!curve.curve || !surface.surface || !edge.ReadFaces(stream, input.pack)) return nullptr;
  auto driver =
      std::make_unique<VekConnectCrvSurCx2>(input.factory, input.configuration, curve.curve, curve.orientation, edge,
                                            surface.surface, surface.orientation, input.tool);
  driver->TakeInput(input);
  driver->ReadSpineLimits(stream, input.scale);
  driver->ReadSupportIndices(stream, version);
  return driver.release();
}
static const VekReplayLoader loader("VekConnectCrvSur", &VekLoadVekConnectCrvSur);
