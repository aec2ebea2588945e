/*
 * Runs a blend from its supports to finished pieces. RunOperator makes a fresh computer from the
 * stored settings and lets it march; BuildPieces then passes each track through a cutter and makes
 * one piece of each resulting arc. The kind, chosen once in the constructor, supplies the layout
 * of the rows and the makers of cutters and pieces. Settings are read when a computer is made, so
 * they have to be given before the run. Pieces and computer live until the results are forgotten,
 * which each new computer brings about.
 */
#include "VekConnectCx2.h"

#include <algorithm>
#include <exception>

#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekCheckLimits.h"
#include "VekConnectComputer.h"
#include "VekConnectCutter.h"
#include "VekConnectEdge.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekFactoryTools.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPlacesInSpace.h"
#include "VekPlane.h"
#include "VekPoint.h"
#include "VekReportIf.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRaiseIntern.h"

// For operations that a combination of supports does not offer.
[[noreturn]] static void Refuse(const char* operation) {
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, operation);
}

// The reference on the interface keeps the tool alive, while `tool_` is just a view of the object
// behind it. The kind is found from `*tool_`, so the class has to declare `tool_` before `kind_`.
VekConnectCx2::VekConnectCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekIPGMConnectTool* tool,
                             VekBlendSupports supports)
    : VekConnect(factory, configuration),
      toolInterface_(tool),
      tool_(static_cast<VekConnectTool*>(VekOzmItfProtectedServices::GetHandledObject(tool))),
      kind_(VekBlendKind::Find(supports, *tool_)) {
  if (toolInterface_) toolInterface_->AddRef();
}

VekConnectCx2::~VekConnectCx2() {
  // The pieces and the computer were given the tool, so they go before the reference to it is
  // released.
  ForgetResults();
  if (toolInterface_) toolInterface_->Release();
}

// For kinds whose first support is a curve held on a face. The curve given with the face is
// preferred and brings its own orientation; otherwise the support's curve has to be a curve on a
// surface itself.
void VekConnectCx2::HoldOnFace(const VekConnectEdge& edge) {
  if (!kind_.isHeld) return;
  const VekConnectEdge::OnFace& face = edge.faces[0];
  supports_[0].onFace = face.curve ? face.curve : dynamic_cast<VekPCurve*>(supports_[0].curve);
  if (face.curve) supports_[0].orientation = face.orientation;
  VekCrvParam middle;
  middle.SetParam(0.5, supports_[0].curve->GetLimits());
  const double at = middle.GetParam();
  // One sample halfway along the curve decides: without a face, or with a null normal there, the
  // blend has no direction to lean on and the input is refused. The normal is evaluated just when
  // a face curve exists.
  if (!supports_[0].onFace || VekBlendSide(supports_[0]).EvalNormal(&at).SquareNorm() == 0)
    VekRaiseInput(VekGeoOpeInputError::InvalidObject, "VekPCurve", "CreateConnect", "VekConnect");
}

void VekConnectCx2::LockSupports() {
  // Takes the curves and surfaces as they are now, so the supports have to be filled in before,
  // and a support changed later needs another call.
  for (int i = 0; i < 3; ++i) lockedCurves_[i] = supports_[i].curve, lockedSurfaces_[i] = supports_[i].surface;
}

void VekConnectCx2::ForgetResults() {
  pieces_.clear();
  computer_.reset();
  // Numbers of extremities begin at 1 because 0 stands for an end not yet known.
  current_ = -1, nextExtremity_ = 1, isBallBlocked_ = false;
}

// --- The run

int VekConnectCx2::RunOperator() {
  // Zero is returned without a run when an operator that runs once has done so, and also when the
  // input could not be completed; in the latter case there are simply no results.
  if ((hasRun_ && RunsOnce()) || !CreateComputer()) return 0;
  try {
    CheckInterrupt();
    computer_->Run();
    return BuildPieces();
  } catch (...) {
    // Without this, an error or an interruption would leave the pieces of the first tracks behind
    // as if they were the whole result.
    ForgetResults();
    throw;
  }
}

VekConnectComputer* VekConnectCx2::CreateComputer() {
  ForgetResults();
  computer_ = MakeComputer();
  return computer_.get();
}

// Makes a computer without touching the current one or its pieces, which is why ReportInit can use
// it too. Null means that the derived class could not complete the input.
std::unique_ptr<VekConnectComputer> VekConnectCx2::MakeComputer() const {
  // The inputs may have been removed since they were given.
  for (const VekConnectSupport& support : supports_)
    for (const VekGeometry* const used : std::initializer_list<const VekGeometry*>{
             support.GetGeometry(), support.onFace, support.faces[0].curve, support.faces[1].curve})
      if (used && !VekIsGiven(used)) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekConnect", used->IsA());
  VekBlendInput input{GetFactory(), configuration_.Get(), supports_, tool_};
  input.inits = inits_.get(), input.sign = initSign_;
  if (!CompleteInput(input)) return nullptr;
  std::unique_ptr<VekConnectComputer> computer = CreateConnectComputer(kind_.supports, input);
  if (!pointingPoint_.empty()) computer->SetPointingPoint(pointingPoint_.data());
  computer->DoResearchInitLoop(researchLoop_);
  return computer;
}

// Collects the pieces of all tracks. An error in one track is put aside and raised at the end if
// no track gave a piece. The run counts as done at the very end, so a failed one can be repeated.
int VekConnectCx2::BuildPieces() {
  if (VekReportIf(!computer_)) return 1;
  const bool hasSurface = kind_.layout->HasSurface();
  std::exception_ptr error;  // the last one
  std::vector<int> firsts;
  for (computer_->Beginning(); computer_->Next();) {
    CheckInterrupt();
    // Notes where each track begins in the list of pieces, for FinishPieces. Tracks of 2, 0 and 3
    // pieces give 0, 2, 2: an empty track shares its number with the next.
    const int first = firsts.emplace_back(GetNumberOfResults());
    try {
      AddPieces();
    } catch (const VekError::ThrowSmartPtr& caught) {
      // A track without sections does not affect the others. When there is no blend at all, its error is reported.
      pieces_.resize(static_cast<size_t>(first));
      // Errors that end the whole run are passed on at once, even if earlier tracks gave pieces.
      if (VekEndsTheRun(caught.Get())) throw;
      error = std::current_exception();
    }
    // With a surface, ends are matched within one track, so pieces of different tracks share no
    // numbers even where they touch.
    if (hasSurface) NumberPieceExtremities(first);
  }
  if (error && pieces_.empty()) std::rethrow_exception(error);
  if (!hasSurface) NumberPieceExtremities(0);  // one chain, whatever its tracks
  FinishPieces(firsts);
  hasRun_ = true;
  return 0;
}

// A blend may rest on a place of one surface for a while, where the other one bends as it does: the track is cut there.
// So may a parallel, in the centre of a rounded corner of its curve.
int VekConnectCx2::FindRest(const VekBlendArc& arc) const {
  // The answer for the whole track goes first. Regular tracks of two surfaces, and parallels, are
  // then examined arc by arc.
  const int ofTrack = computer_->GetRest();
  const bool isParallel = kind_.supports == VekBlendSupports::CurveSurface && !kind_.layout->HasSurface();
  if (ofTrack != VekBlendRegular || !(isParallel || kind_.supports == VekBlendSupports::SurfaceSurface)) return ofTrack;
  const auto isResting = [&](int support) {
    const int column = kind_.layout->contacts[support].point;
    const VekMathVector place(arc.points[0] + column);
    // A contact rests if no row moves it by more than the resolution from its place in the first
    // row. Slow drifts add up, since the comparison is not with the row before.
    for (int k = 1; k < arc.GetNumberOfRows(); ++k)
      if ((VekMathVector(arc.points[k] + column) - place).Norm() > GetFactory()->GetResolution()) return false;
    return true;
  };
  const bool areResting[2] = {isResting(0), isResting(1)};
  // If both contacts rest, or neither does, the arc has no side to roll on and keeps the answer of
  // the track. For a parallel, just the contact on the surface may rest.
  if (areResting[0] == areResting[1] || (isParallel && areResting[0])) return ofTrack;
  return areResting[0] ? VekBlendFirstRests : VekBlendSecondRests;
}

// Those of the computer's current track.
void VekConnectCx2::AddPieces() {
  // Cuts the current track and makes a piece of each arc. If CompleteCutter declines, the track
  // gives no pieces and no error.
  const int first = GetNumberOfResults();
  const std::unique_ptr<VekConnectCutter> cutter = kind_.createCutter(GetFactory(), configuration_.Get(), *computer_);
  if (!CompleteCutter(*cutter)) return;
  cutter->Run();
  // Gathered over all tracks, as one blocked ball is enough for the whole result.
  isBallBlocked_ = isBallBlocked_ || cutter->GetPointingBlockedSphere();
  for (const VekBlendArc& arc : cutter->GetArcs())
    pieces_.push_back(
        kind_.createPiece({GetFactory(), configuration_.Get(), kind_, supports_, *tool_, FindRest(arc), arc}));
  if (GetNumberOfResults() == first) return;
  const VekBlendTrack& track = computer_->GetResult();
  const int last = GetNumberOfResults() - 1;
  // The codes of the track belong to its outer ends: of three pieces, the first gets the start
  // code and 0, the second 0 and 0, the third 0 and the end code. A single piece gets both.
  for (int i = first; i <= last; ++i)
    pieces_[static_cast<size_t>(i)]->SetStartAndEndDiagnostic(TellEnd(track, i == first ? track.startCode : 0),
                                                              TellEnd(track, i == last ? track.endCode : 0));
}

// --- Results

int VekConnectCx2::GetNumberOfInits(short kind) const {
  return computer_ ? computer_->GetComputedInit(kind).GetNumberOfPoints() : 0;
}

VekConnectPieceCx2* VekConnectCx2::GetPiece() {
  if (current_ < 0 || current_ >= GetNumberOfResults()) return nullptr;
  VekConnectPieceCx2* const piece = pieces_[static_cast<size_t>(current_)].get();
  // Handed over at each request, so that a table set after the run still reaches the pieces.
  if (!supportIndices_.empty()) piece->SetSupportIndexTable(supportIndices_);
  return piece;
}

bool VekConnectCx2::HasPointingDeformation() const {
  return isBallBlocked_ || std::any_of(pieces_.begin(), pieces_.end(), [](const auto& piece) {
           return piece->IsPointingDeformed(0) || piece->IsPointingDeformed(1);
         });
}

bool VekConnectCx2::IsTurnedBack(int piece) const {
  return piece >= 0 && piece < GetNumberOfResults() && pieces_[static_cast<size_t>(piece)]->IsTurnedBack();
}

// Looks for the pieces before and behind a turned-back current piece. Just the direct neighbours
// in the list are tried, and they have to share an extremity number, so this depends on
// NumberPieceExtremities. Returns how many were found; a missing one is -1.
int VekConnectCx2::GetAdjacentResults(int& previous, int& next) const {
  previous = next = -1;
  if (!IsTurnedBack(current_)) return 0;
  const auto isNext = [this](int piece, int other) {
    unsigned ends[2][2];
    for (const int i : {0, 1})
      pieces_[static_cast<size_t>(i == 0 ? piece : other)]->GetExtremityNumbers(ends[i][0], ends[i][1]);
    // The sum picks the piece that is not the current one: with 3 current and the pair 2 and 3, it
    // is 2. A neighbour that is turned back itself does not count.
    return ends[0][1] == ends[1][0] && !IsTurnedBack(piece + other - current_);
  };
  if (current_ > 0 && isNext(current_ - 1, current_)) previous = current_ - 1;
  if (current_ + 1 < GetNumberOfResults() && isNext(current_, current_ + 1)) next = current_ + 1;
  return (previous >= 0) + (next >= 0);
}

// Ends are one when all their contacts are. Where a track is cut, the next piece begins a hair of a parameter behind
// the end of the last one: in space that may be more than rounding.
void VekConnectCx2::NumberPieceExtremities(int first) {
  // Gives both ends of each piece a number, the same one where ends meet. It compares with pieces
  // from `first` on, while the numbers run on from earlier calls, so separate chains stay
  // distinct.
  const double resolution = GetFactory()->GetResolution();
  const VekBlendLayout& layout = *kind_.layout;
  struct Ends {
    std::vector<double> rows[2];
    unsigned numbers[2];
  };
  std::vector<Ends> known;
  VekPlacesInSpace places;  // the first contacts of both rows
  const auto getContact = [&](const std::vector<double>& row, int i) {
    return VekMathVector(row.data() + layout.contacts[i].point);
  };
  const auto areOne = [&](const std::vector<double>& a, const std::vector<double>& b) {
    for (int i = 0; i < layout.GetNumberOfContacts(); ++i)
      if (!((getContact(a, i) - getContact(b, i)).Norm() <= resolution)) return false;
    return true;
  };
  const auto find = [&](const std::vector<double>& row) -> unsigned {
    size_t found = places.GetSize();
    // Two places are stored per piece, so place 5 is the end row of piece 2. Taking the lowest
    // match makes the result independent of the order in which places are visited.
    places.VisitNear(VekMathPoint() + getContact(row, 0), resolution, [&](size_t i) {
      if (i < found && areOne(row, known[i / 2].rows[i % 2])) found = i;
    });
    return found < places.GetSize() ? known[found / 2].numbers[found % 2] : 0;
  };
  for (size_t i = static_cast<size_t>(first); i < pieces_.size(); ++i) {
    Ends ends;
    for (std::vector<double>& row : ends.rows) row.resize(static_cast<size_t>(pieces_[i]->GetDimension()));
    pieces_[i]->GetEndPoints(ends.rows[0].data(), ends.rows[1].data());
    // Both ends are looked up before either is stored, so a piece that closes on itself still gets
    // two different numbers.
    const unsigned start = find(ends.rows[0]), end = find(ends.rows[1]);
    // The last piece does not return to a known number at its end: a closed chain of three pieces
    // is numbered 1-2, 2-3, 3-4 and not 3-1.
    const bool closesChain = i + 1 == pieces_.size() && start != 0;
    ends.numbers[0] = start != 0 ? start : nextExtremity_++;
    ends.numbers[1] = end != 0 && !closesChain ? end : nextExtremity_++;
    pieces_[i]->SetExtremityNumbers(ends.numbers[0], ends.numbers[1]);
    // These must be added in step with `known`, start before end, as the lookup derives the piece
    // and the row from the index.
    for (const std::vector<double>& row : ends.rows) places.Add(VekMathPoint() + getContact(row, 0));
    known.push_back(std::move(ends));
  }
}

// --- Settings

void VekConnectCx2::SetSurfaceLimits(const VekSurLimits* first, const VekSurLimits* second) {
  if (first) SetSupportLimits(0, *first);
  if (second) SetSupportLimits(1, *second);
}

void VekConnectCx2::SetSupportLimits(int support, const VekCrvLimits& limits) {
  Support(support).crvLimits = VekCheckLimits(limits, "SetSupportLimits"), Support(support).hasLimits = 1;
}
void VekConnectCx2::SetSupportLimits(int support, const VekSurLimits& limits) {
  // Checked before the return, so that limits are examined even where a curve makes them unused.
  const VekSurLimits& checked = VekCheckLimits(limits, "SetSupportLimits");
  if (Support(support).curve) return;  // they are those of the face on which the curve lies
  Support(support).surLimits = checked, Support(support).hasLimits = 1;
}
void VekConnectCx2::SetSupportMaxLimits(int support, const VekCrvLimits& limits) {
  Support(support).maxCrvLimits = VekCheckLimits(limits, "SetSupportMaxLimits"), Support(support).hasMaxLimits = 1;
}
void VekConnectCx2::SetSupportMaxLimits(int support, const VekSurLimits& limits) {
  const VekSurLimits& checked = VekCheckLimits(limits, "SetSupportMaxLimits");
  if (Support(support).curve) return;
  Support(support).maxSurLimits = checked, Support(support).hasMaxLimits = 1;
}
void VekConnectCx2::SetSupportOrientation(int support, int orientation) { Support(support).orientation = orientation; }
// Adds its mark to those that are set already; the sides of a support and other marks are not
// touched.
void VekConnectCx2::MarkSupport(int support) { Support(support).marked |= VekConnectSupport::kMarked; }

// Keeps a copy. Null and an empty set both remove earlier starting points, while the sign is
// stored in either case.
void VekConnectCx2::SetStartingPoints(const VekMathSetOfPointsND* points, VekIntersectionSign sign, bool) {
  inits_ = points && points->GetNumberOfPoints() > 0 ? std::make_unique<VekMathSetOfPointsND>(*points) : nullptr;
  initSign_ = sign;
}

// The point needs one number for each parameter of the supports, which therefore have to be known
// by now. Null takes an earlier point back.
void VekConnectCx2::SetPointingPoint(const double* point) {
  pointingPoint_.clear();
  const int given = VekBlendSides(supports_, GetNumberOfSupports()).GetNumberOfParams();
  if (point) pointingPoint_.assign(point, point + given);
}

// Works on the table of SetSupportIndexTable and refuses a position outside it, and so also each
// position while no table is set.
void VekConnectCx2::GetSupportIndex(int position, int& index) const {
  if (position < 0 || position >= static_cast<int>(supportIndices_.size()))
    Refuse("VekConnectCx2::SetSupportIndexTable");
  index = supportIndices_[static_cast<size_t>(position)];
}

void VekConnectCx2::GetSupportPosition(int index, int& position) const {
  // If an index occurs more than once, its first position is the answer.
  const auto found = std::find(supportIndices_.begin(), supportIndices_.end(), index);
  if (found == supportIndices_.end()) Refuse("VekConnectCx2::SetSupportIndexTable");
  position = static_cast<int>(found - supportIndices_.begin());
}

bool VekConnectCx2::AreSupportsCanonical() const {
  for (const VekConnectSupport& support : supports_) {
    // The first record without a surface decides: empty, it ends the list with true; with a curve
    // or a point, the answer is false. Records behind it are not looked at, so those in use have
    // to come first.
    if (!support.surface) return !support.curve && !support.point;  // a record that is not in use
    const VekSurface* const basic = support.surface->GetBasicSurface();
    if (!basic->IsATypeOf(VekPlane::kType) && !basic->IsATypeOf(VekCylinder::kType)) return false;
  }
  return true;
}

// These operations are left to derived classes. Since Refuse does not return, the functions with a
// result need no return statement.
void VekConnectCx2::SetSupportCrvOrientation(int, int) { Refuse("VekConnectCx2::SetSupportCrvOrientation"); }
bool VekConnectCx2::SetSpineLimits(const VekCrvParam&, int) { Refuse("VekConnectCx2::SetSpineLimits"); }
void VekConnectCx2::SetSpineOrientation(short) { Refuse("VekConnectCx2::SetSpineOrientation"); }
void VekConnectCx2::SetRelaxDomainForInits(bool) { Refuse("VekConnectCx2::SetRelaxDomainForInits "); }
short VekConnectCx2::SetCommonCurve(VekCurve*, const VekCrvParam*, const short*) {
  Refuse("VekConnectCx2::SetCommonCurve");
}
void VekConnectCx2::SetCommonCurves(int, int, VekEdgeCurve* const*, VekEdgeCurve* const*, const VekCrvLimits*,
                                    const VekCrvLimits*) {
  Refuse("VekConnectCx2::SetCommonCurves 2 ");
}
void VekConnectCx2::SetSupportIndexTable(const int* indices) {
  supportIndices_.clear();
  // The table has an entry for each support and then for each spine of the kind: two supports and
  // one spine take three numbers. The caller's array has to be that long; null removes the table.
  if (indices) supportIndices_.assign(indices, indices + GetNumberOfSupports() + kind_.layout->GetNumberOfSpines());
}
// Turns a point into a start of the blend by means of a computer of its own, so existing results
// stay. On success `point` holds the start, which replaces all starting points set before; on
// failure those are kept.
bool VekConnectCx2::ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                               const VekCrvLimits* limits) {
  if (VekReportIf(!point)) return false;
  const auto* const curve = dynamic_cast<const VekCurve*>(on);
  // Given limits go before those of the curve. If `on` is not a curve, the computer gets a null
  // curve and default limits.
  const VekCrvLimits range = limits ? *limits : curve ? curve->GetLimits() : VekCrvLimits();
  bool isUnmoved;
  const std::unique_ptr<VekConnectComputer> computer = MakeComputer();
  if (!computer || !computer->ReportInit(curve, range, support, point, param, isUnmoved)) return false;
  unmoved = isUnmoved;
  // The computer decides how many numbers a start has, and `point` needs room for all of them.
  VekMathSetOfPointsND start(computer->GetNumberOfGiven());
  start.AddPoint(point);
  SetStartingPoints(&start, VekIntersectionSignUnknown, false);
  return true;
}

// Takes ownership and has no use for the data here, so it is freed at once. The caller must not
// use it afterwards.
void VekConnectCx2::AddSmoothBoundary(VekConnectSmoothBoundaryData* owned) { delete owned; }

void VekConnectCx2::WriteSupports(VekListPtrVekGeometry& objects, VekOzmStream& stream) {
  const int count = GetNumberOfSupports();
  // The number goes first and the supports follow in their order, so a reader can tell how many to
  // expect.
  stream.WriteShort(static_cast<short>(count));
  for (int i = 0; i < count; ++i) supports_[i].Write(objects, stream);
}
