#pragma once

#include <array>
#include <cfloat>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "VekBlendInput.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekBlendTrack.h"
#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekIntersectionSign.h"
#include "VekLists.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmVirtual.h"
#include "VekSectionSolver.h"
#include "VekSurfaceFeatures.h"
#include "VekTrackTable.h"

class VekConnectEquation;
class VekConnectSmoothBoundaryData;
struct VekConnectEdge;
class VekConnectSupport;
class VekConnectTool;
class VekCurvatureLines;
class VekCurve;
class VekEdgeArcs;
class VekEdgeCurve;
class VekEdgeStart;
class VekGeoFactory;
class VekMathAttrList;
class VekNearestOnSpine;
class VekOzmStream;
class VekLaw;
class VekPCurve;
class VekPlaceSearch;
class VekSoftwareConfiguration;
class VekSpineLaw;
class VekStartTest;
class VekSurface;
class VekTolerance;
class VekTrackCutter;
class VekTrackEnds;

// Marches the blends of a kind. A driver sets it up, runs it once, walks the tracks and deletes it.
//
// A run finds the starts (the caller's; else the one beside the common edge, when there is one; else all places where a
// contact lies on a border of its support, and one on each blend that is closed inside), marches from them, drops
// what is too short, cuts where the contact on a curve turns back, repairs the ends, and goes on where a marked support
// can grow. Between kinks of a curve each stretch is marched apart: there a blend leaps.
//
// A kind must give its equation and its size. All other steps have defaults that it may override.
class VekConnectComputer : public VekOzmVirtual {
 public:
  VekConnectComputer(const VekBlendLayout& layout, const VekBlendInput& input);
  ~VekConnectComputer() override;

  virtual int Run();  // 0, also when there is no blend
  // How far the blend reaches from its supports, about: what a turn of these moves it by.
  virtual double GetReach() const = 0;
  // Whether tracks got points where they cross smooth boundaries.
  bool IsCrossingPointInserted() const { return isCrossingInserted_; }
  // Where the starts came from.
  enum InitKind : short { kAllInits = 0, kByContinuation = 1, kBySystems = 2, kByResearch = 3 };
  VekMathSetOfPointsND GetComputedInit(short kind) const;

  // Answers about the current track; an input error outside Beginning and Next.
  void Beginning();
  bool Next() { return ++current_ < GetNumberOfResults(); }
  int GetNumberOfResults() const { return static_cast<int>(tracks_.size()); }
  const VekBlendTrack& GetResult() const { return GetCurrent("GetResult"); }
  int GetRest() const { return GetCurrent("GetRest").rest; }
  const VekCurvatureLines& GetCurvatureLines() const;  // of the supports; collected once in a walk over the tracks
  // The point that a blend is judged by: the start, when it lies on the track; else the middle of what lies in the
  // exact domain.
  virtual int GetInitIndex() const;

  // Moves a start x, as a caller gives it, until the contact on the support lies on a curve there. `param`, on the
  // curve, moves with it. On a support that is a curve, or on a spine, and without another, the place stays and the
  // others move; with support -1 all may. False when there is no such start nearby; `isUnmoved` reports that the
  // contacts stay where they are.
  virtual bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                          bool& isUnmoved);
  // The same on a support that is a curve, for a start that shall have its contact at another parameter there.
  bool ReportInitTo(double param, const VekCrvLimits& limits, int support, double* x, bool& isUnmoved);
  // The unknowns of the blend that grows out of an edge, in the section through one place of it. Edge and place are
  // given on both supports, which are surfaces. `directions`, four values or null, lead from the edge into the blend
  // wanted.
  bool FindStartBesideEdge(const VekPCurve* const* edge, const VekCrvParam* place, const double* directions, double* x);

  // Moves x, a guess of all unknowns, onto the blend nearby, in the direction across it. False when there is none.
  bool FindStartNear(double* x);
  // Moves a place with known contacts onto the blend; one unknown keeps its value. `isOnSpine`: its places on spines
  // are known, too. Returns all unknowns and the direction in which the blend continues, or runs back. Returns false
  // when there is no such section.
  bool FindSection(int held, bool isOnSpine, double* x, double* way);
  // Moves the unknowns x of a section along its blend until its plane holds the place. The supports are surfaces. False
  // where the blend ends before.
  bool MoveIntoPlane(const VekMathVector& place, double* x);
  // Behind a run: appends the unknowns of all sections whose plane holds the place. The supports are surfaces.
  void FindSectionsThrough(const VekMathVector& place, VekMathSetOfPointsND& sections) const;

  // For a run in another process: the input of this computer, and what the other one found. After UpdateOutput it is
  // as if it had run itself. Only fillets of constant radius can travel.
  virtual void PrepareStreamInput(VekListPtrVekGeometry& objects, VekOzmStream& stream) const;
  virtual void WriteOutput(VekOzmStream& stream) const;
  virtual void UpdateOutput(VekOzmStream& stream);

  VekConnectEquation* GetImplicitSystem() const;  // that of the current track, if there is one
  // Where tracks may lie: within the limits, and beyond those of marked supports.
  const VekMathIntervalND& GetDomain() const { return extendedDomain_; }
  const VekMathIntervalND& GetExactDomain() const { return exactDomain_; }  // what the caller really needs
  const VekBlendLayout& GetLayout() const { return layout_; }
  const VekConnectTool& GetTool() const { return *tool_; }
  const VekBlendSides& GetSides() const { return sides_; }
  int GetNumberOfSupports() const { return layout_.GetNumberOfSupports(); }
  bool HasInputInit() const { return inputInits_ != nullptr; }

  void SetPointingPoint(const double* point) { pointingPoint_ = point; }  // on the supports: the blend shall reach it
  void DoResearchInitLoop(bool on) { researchLoop_ = on; }                // looks inside the supports, too
  // Marked supports stay as long as they are: for a run on copies of them, whose results go back to the caller.
  void LeaveSupports() { maySupportsGrow_ = false; }
  // Whether a track may go on beyond a point: not where the supports' matter ends at a smooth boundary that it has
  // crossed.
  bool IsExtrapolationAllowed(int track, const double* point) const;
  // A solution in closed form, which a run takes in place of its own search and march.
  void SetExactTrack(std::unique_ptr<VekMathSetOfPointsNDWithVectors> track) { exactTrack_ = std::move(track); }

  // The number of values by which a caller gives a place: its parameters, and the centre where that is an unknown.
  int GetNumberOfGiven() const;
  // Adds the kind's own unknowns to a place that is known by those of the supports.
  void Complete(std::vector<double>& place) const;
  using Contacts = std::array<VekMathPoint, 3>;  // on each support
  Contacts GetContacts(const double* x) const;   // of a point of a track
  // The values of a parameter at which its side may have a seam, and how far a track may leave it there.
  void GetSeamPlaces(int param, double& low, double& high) const;
  double GetRoomAtSeam(double speed) const;
  // How far the contacts lie from those of another point, at most.
  double MeasureMove(const double* x, const double* other) const;
  // Whether a place lies on the current track, as exactly as its chords show.
  bool IsBesideTrack(const double* x) const;
  void FindLengths(double* lengths) const { sides_.FindLengths(dimension_, lengths); }

 protected:
  // --- What a kind defines

  // The equation for a part, up to 1, of the tool's size. Small blends lie close to the edge between their supports.
  virtual std::unique_ptr<VekConnectEquation> CreateEquation(double part) const = 0;
  // Where the unknowns may lie. Those behind the parameters of the supports and spines are the kind's matter.
  virtual void SetupDomain();
  // The places of the spines, near a place where the contacts are known. By default those nearest to the contacts'
  // middle.
  virtual void FindOnSpines(double* x) const;
  // The place of a spine, within its limits, that is nearest to a point.
  double FindNearestOnSpine(int side, const VekMathVector& point) const;
  // Computes the unknowns that only the kind has, near a place where all before them are known. By default nothing.
  virtual void CompleteUnknowns(double*) const {}
  // Moves a start of the caller that is no solution onto one, where the kind says which is meant. By default nothing.
  virtual void CorrectStart(double*) const {}
  // How far a place lies from the plane of the section at x, on one side or the other.
  virtual double MeasureFromSection(const double* x, const VekMathVector& place) const;
  // The kind's test for sections between two surfaces. By default there is none, and the search needs borders.
  virtual VekSectionTest TellSections() const { return {}; }
  // A search for the kind's places with a given unknown, by bounds of its conditions. By default there is none, and the
  // search on borders samples the equation.
  virtual std::unique_ptr<VekPlaceSearch> CreatePlaceSearch() const;
  virtual int GetPatience() const;                       // how many places to look at that may be such a section
  virtual bool IsSearchAllowed() const { return true; }  // false: the supports cannot be blended anew
  // Appends all places inside the domain where a contact lies on a border, or another unknown ends.
  virtual void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts);
  // Appends at least one place on every blend inside the domain that has no track yet.
  virtual void FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const;
  virtual bool IsGoodStart(const double* x) const;
  bool MoveAcross(double* x) const;  // as FindStartNear does
  // From a solution that is no section, moves to where one may be. False: there is no such place.
  virtual bool TurnRound(double*) const { return false; }
  VekStartTest GetStartTest() const;  // separates starts from places where a ball just fits
  // Parameters of a side that is a curve at which the blend leaps or has a corner: each stretch between them is marched
  // apart. By default where the curve has a corner itself, or a size that varies along it.
  virtual std::vector<double> FindKinks(int side) const;
  // A start that is closer to a corner of a spine is moved there.
  virtual double GetCornerRoom() const { return 0.01 * GetReach(); }
  // Where the kind's equation has no direction at the first start: marches another equation from starts of its own,
  // which replace the given ones. Returns false when it does nothing. `mayMove`: the start may have other contacts than
  // the given ones.
  virtual bool MarchBlocked(VekMathSetOfPointsND& starts, bool mayMove);
  // The equation for MarchBlocked. By default that of a ball that is blocked there, with its starts; null when it can
  // roll.
  virtual std::unique_ptr<VekConnectEquation> CreateBlockedEquation(const double* x, VekMathSetOfPointsND& starts,
                                                                    bool mayMove) const;
  // The start for MarchBlocked beside one of these places of the common edge. By default there is none.
  virtual bool FindBlockedStart(const std::vector<VekCrvParam>& /*places*/, double*) const { return false; }
  // Finds the section of a blend of another size than the tool's beside a place of the common edge. `size`: 1 stands
  // for that of the tool.
  bool GrowBesideEdge(const VekCrvParam& place, double size, double* x) const;
  // Whether the track is long enough to be a blend: a contact moves by more than the resolution, and two of them are
  // apart somewhere, if a surface shall lie between them.
  virtual bool CheckLength(const VekMathSetOfPointsND& track) const;
  double GetLeastLength(const VekMathSetOfPointsND& track) const;
  virtual bool IsKnown(const VekMathSetOfPointsND& track) const;  // whether a march has found the same again
  // Cuts the tracks where a piece must end: where the contact on a curve turns back. Kinds may cut more,
  // also along a spine.
  virtual void CutAtTurns();
  void CutAtTurnsOn(const std::vector<int>& curves);
  virtual void FinishTracks() {}  // when they run as wanted and their ends are clean
  // Makes marched tracks run as wanted, with clean ends. One of them holds the start.
  void SettleTracks(const double* start);
  // How marched points spread. The switch VekConnectPrecision adds digits to all three.
  void DefaultAttrRepartition(double& sag, double& leastStep, double& largestStep) const;

  // For constructors: a spine, whose parameter is the unknown behind those of the supports. An input error when the
  // tool has none.
  void AddSpine(const VekCurve* spine);
  // A size that varies along the last spine. An input error when a law is missing.
  void AddLaw(VekLaw* size, VekLaw* mapping);
  const VekSpineLaw& GetLaw(size_t i) const { return *laws_[i].size; }  // in the order in which they were added

  // The stretches of a curve on which a size varies along it, each with one formula, by the curve's own parameter. By
  // default those of the laws that were added.
  virtual std::vector<VekMathInterval> FindVaryingStretches(int side) const;

  // --- Steps of a run, and what they are made of
  void SetupRun();
  void FindCreases();
  void MakeEquation();  // the kind's own, with the places where sizes vary, and the creases
  // The values of an unknown at which blends may begin: the ends of its domain, and creases of its support.
  std::vector<double> FindEnds(int unknown, const VekMathIntervalND& domain) const;
  // How many samples a search needs in each unknown. `most`: 0 for one that searches in all unknowns at once, kAsNeeded
  // for one that takes any number.
  static constexpr int kAsNeeded = 1 << 20;
  std::vector<int> CountSamples(const VekMathIntervalND& domain, int most = 0) const;
  // Cuts a domain of more stretches than a search can sample: into parts that hold few of them. `narrow` leaves of a
  // part where blends may be, and returns false when that is nowhere.
  std::vector<VekMathIntervalND> CutForSamples(const VekMathIntervalND& domain,
                                               const std::function<bool(VekMathIntervalND&)>& narrow) const;
  // An input error when no ball can have the radius.
  void CheckBall(double radius) const;
  bool IsAnyMarked() const;  // whether tracks may run on beyond a support
  // Every march gets the same attributes.
  void WithAttributes(const std::function<void(const VekMathAttrList&)>& march) const;
  // Marches the equation through all starts in the domain that lie on no track yet, and keeps what is long enough.
  void March(const VekMathSetOfPointsND& starts);
  virtual void MarchAll(VekMathSetOfPointsND& starts);
  // Marches from the place, unless a march has been there, and adds it to the starts.
  void MarchFrom(const double* x, VekMathSetOfPointsND& starts);
  // Appends the solution near x at another place of a spine. Returns false when there is none.
  bool AddAlongSpine(const double* x, int param, double value, VekMathSetOfPointsND& starts) const;
  void InParts(const std::function<void()>& march);  // each stretch between kinks of the curves by itself
  // Whether balls roll along edges, whose faces they may reach. Their marches end there and go on behind; and where a
  // contact turns back on its edge, they go over to the side that may be unwanted.
  virtual bool RollsAlongEdges() const { return false; }
  // Places found inside the supports may come in whole stretches, as many as rounding makes of them: the first one on
  // each track counts as its start. Null when there is none.
  const double* KeepInnerStart(const VekBlendTrack& track, const VekMathSetOfPointsND& places);
  void KeepStart(InitKind kind, const double* x) { computedInits_[kind - kByContinuation].AddPoint(x); }
  // Marches on from an end of a track, as far as the domains allow now, and joins what it finds. False when there is
  // nothing: the track is as it was.
  bool MarchOn(VekBlendTrack& track, bool atEnd);
  bool IsSolution(const double* x) const;
  // Whether a place lies on the same side of the edge as a start that was moved there.
  virtual bool IsBesideStart(const double* start, const double* x) const;
  static void Widen(VekMathIntervalND& box, const double* x);  // until it holds x
  void WidenDomains(const double* x) { Widen(domain_, x), Widen(extendedDomain_, x); }
  bool IsPart(const VekMathIntervalND& domain, const VekMathSetOfPointsND& part,
              const VekMathSetOfPointsND& whole) const;
  // The longest way that a contact goes, or some of it that is longer than `enough`.
  double MeasureLength(const VekMathSetOfPointsND& track, double enough = DBL_MAX) const;
  // Which contact stays where it is, within the resolution.
  VekBlendRest FindRest(const VekMathSetOfPointsND& track) const;
  // Both for FinishTracks. Of several blends at one value of an unknown the one with the least measure is wanted: a
  // track goes when others are below it somewhere, and none is above it, by more than the resolution. VekTrackContest
  // decides that. Along a spine it also looks at how far the track and the others are from there. `areRivals`: whether
  // two places compete at all; null: always.
  void RemoveOutdone(int unknown, const std::function<double(const double*)>& measure,
                     const std::function<bool(const double*, const double*)>& areRivals = nullptr);
  void RemoveTracks(const std::vector<bool>& areUnwanted);
  // Of tracks that overlap, the longer one keeps the common part. Judges those behind the first ones, and returns how
  // many of these are left.
  size_t RemoveRepeats(size_t known);
  void MarchOverSeam(size_t track, bool atEnd);  // where it goes on behind one, unless a march has been there
  // The curves in which both supports meet, in the parameters of these, too. `onWhole`: also outside the wanted parts.
  using Edges = std::vector<VekEdgeArcs>;
  Edges FindEdges(std::vector<VekMathSetOfPointsND>& onSupports, bool onWhole = false) const;
  size_t CountEdges() const;
  bool LeavesEdge(const VekCurve& edge) const;  // the blend: it may run on beside another one
  // Removes what is nearer to a curve in which both supports meet than to an edge of both, and to all that join it.
  void LeaveToSeparateEdges(const VekCurve& edge);
  // Adds all tracks to some in which these go on over seams. `unknown`: which must go on in the same sense, or -1:
  // tracks are cut where it turns back, also on a seam.
  void SpreadOverSeams(std::vector<bool>& some, int unknown = -1) const;
  void JoinRings();              // where tracks go on across the start of a closed curve
  void RunUpwards(int unknown);  // turns tracks round in which it falls
  // Cuts the tracks where a function of the unknowns changes its sign. It must be smooth along them.
  void CutWhere(const std::function<double(const double*)>& function);
  void CutAt(int unknown, std::vector<double> values);                   // along tracks in which it rises
  void KeepWhere(const std::function<double(const double*)>& function);  // cuts, and removes what is negative
  // The solution between two points of a track that lie close together, with its tangent.
  bool EvalBetween(const double* from, const double* to, double part, double* x, double* tangent) const;
  VekTrackCutter GetCutter() const;
  VekTrackEnds GetEnds() const;
  void ExtendTracks();
  // For a track whose one contact rests. False when it needs no equation of its own.
  bool SetRestEquation(VekBlendTrack& track) const;
  // Brings `x`, which is near, onto the blend with the contact on the curve; so is `param` on the curve.
  bool MoveOntoCurve(const VekPCurve& curve, const VekCrvLimits& limits, int support, double& param, double* x) const;

  const VekBlendLayout& layout_;
  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  const VekTolerance& tolerance_;
  const VekConnectSupport* const supports_;
  VekBlendSides sides_;
  const VekConnectTool* const tool_;
  const int dimension_;  // number of unknowns
  const VekMathSetOfPointsND* const inputInits_;
  const VekIntersectionSign sign_;
  const VekEdgeCurve* const commonEdge_;  // null for none
  VekCrvParam onCommonEdge_;              // its middle when the place given has no blend
  const bool onlyCommonEdge_, relaxDomain_;
  const VekSmoothBoundaries* const boundaries_;   // null for none
  VekCrvLimits spineLimits_, secondSpineLimits_;  // what the blend may use of its spines
  VekMathSetOfPointsND starts_;                   // the caller's, complete, in the parameters of the sides
  VekMathSetOfPointsND computedInits_[3];         // by kind, from kByContinuation
  VekMathSetOfPointsND lostPlaces_;               // solutions from which no march got on, also a hair beyond a border
  VekMathSetOfPointsND atPoles_;                  // solutions with a contact on a pole, which the search came upon
  std::unique_ptr<VekConnectEquation> system_;
  VekMathIntervalND domain_, extendedDomain_;  // of the march, and how far it may go on beyond marked supports
  VekMathIntervalND exactDomain_;
  std::optional<VekMathIntervalND> ownDomain_;  // while there is room beyond borders: the domain without it
  std::vector<VekBlendTrack> tracks_;
  mutable std::unique_ptr<VekTrackTable> table_;  // of the tracks, as long as there is a KeptTable
  mutable std::unique_ptr<const VekCurvatureLines> curvatureLines_;
  mutable std::unique_ptr<const VekNearestOnSpine> onSpines_[2];
  int current_ = -1;
  bool isCrossingInserted_ = false;
  const double* pointingPoint_ = nullptr;
  bool researchLoop_ = false, maySupportsGrow_ = true;
  std::unique_ptr<VekMathSetOfPointsNDWithVectors> exactTrack_;

 private:
  const VekBlendTrack& GetCurrent(const char* question) const;
  std::vector<std::vector<double>> AddBehindSeams(const std::vector<double>& start) const;
  void Cut(const std::function<std::vector<VekBlendTrack>(VekBlendTrack)>& cut);
  struct Law {
    int side;  // the spine
    std::unique_ptr<VekSpineLaw> size;
  };
  std::vector<Law> laws_;
  std::vector<VekCrease> creases_;  // by the unknowns

  int CountStretchesIn(const VekMathIntervalND& domain, int side, int k) const;
  void FindTracks(VekMathSetOfPointsND& starts);
  // The end of an unknown along which a contact runs, and how far beyond it a place still counts as on it. A seam is
  // moved there: what lies beyond it is no longer found at its other end, too.
  struct Border {
    int unknown;
    bool isHigh;
    double room;  // below 0 at the low end
    bool isSeam;
    void MoveIn(VekMathIntervalND& box) const {
      if (isHigh || isSeam) box.SetMax(unknown, box.GetMax(unknown) + room);
      if (!isHigh || isSeam) box.SetMin(unknown, box.GetMin(unknown) + room);
    }
  };
  void FindBordersAlong(const double* x, const double* way, std::vector<Border>& borders, bool isLost = false) const;
  std::vector<Border> FindBordersAlong();
  void FollowBorders(VekMathSetOfPointsND& starts);
  void CompleteFrom(int known, double* x) const;  // of which the first unknowns are known
  void CompleteInputInits();
  bool UseExactTrack();
  bool UseInputInits(VekMathSetOfPointsND& starts);
  void SearchBesideInput(VekMathSetOfPointsND& starts);
  bool ComputeInitOnCommonEdge(const VekMathIntervalND& domain, const VekCrvParam& named, VekMathSetOfPointsND& starts);
  bool ComputeBlockedInitOnCommonEdge(VekMathSetOfPointsND& starts);
  bool FindStartAt(const VekMathIntervalND& domain, const VekCrvParam& named, double* x) const;
  using StartFinder = std::function<bool(const VekCrvParam&, double*)>;
  StartFinder GetStartFinder(const VekMathIntervalND& domain) const;
  const VekPCurve* GetCommonEdgeOn(int support) const;
  VekEdgeStart GetEdgeStart(const VekMathIntervalND& domain, double size = 1) const;
  // Parts of an edge beside which a march begins where there is no room beside its middle.
  static constexpr double kAsideParts[] = {0.25, 0.75, 0.1, 0.9};
  std::vector<double> CutAtKinks(int side, double aside) const;
  void CutAtKinks(int side, double aside, std::vector<VekMathIntervalND>& boxes) const;
  // Holds all tracks. Meanwhile others may only be added behind them, unless the table follows the change.
  class KeptTable {
   public:
    explicit KeptTable(const VekConnectComputer& blend);
    KeptTable(const KeptTable&) = delete;
    ~KeptTable();
    VekTrackTable& operator*() const { return *blend_.table_; }
    VekTrackTable* operator->() const { return blend_.table_.get(); }

   private:
    const VekConnectComputer& blend_;
    const bool isFirst_;  // the table goes with it
  };
  void CompleteAtCreases(VekMathSetOfPointsNDWithVectors& track) const;
  void MarchInPart(const VekMathSetOfPointsND& starts);
  void MarchTogether(const VekMathSetOfPointsND& starts);
  // The stretches between corners of each spine.
  void AddOffCorners(const double* x, const std::vector<std::vector<double>>& stretches,
                     VekMathSetOfPointsND& starts) const;
  bool IsAtCorner(const double* x, double near) const;
  double GetCreaseRoom() const { return 10 * tolerance_.Resolution(); }
  bool AddBehindCorner(const VekBlendTrack& track, bool atEnd, VekMathSetOfPointsND& starts) const;
  void MarchBehindFaces();
  void AddBehindFace(const VekBlendTrack& track, bool atEnd, VekMathSetOfPointsND& starts) const;
  void RemoveFromOtherSide();
  void LeaveCorners(size_t firstTrack, const VekMathIntervalND& whole, VekMathSetOfPointsND& starts);
  void MarchInside(VekMathSetOfPointsND& starts);
  void MarchFromOutside(VekMathSetOfPointsND& starts);
  void AddInnerPoint(VekMathSetOfPointsNDWithVectors& track) const;
  bool StepAside(double* x) const;  // from a singular place
  const VekCrvLimits& GetSpineLimits(int side) const {
    return side == GetNumberOfSupports() ? spineLimits_ : secondSpineLimits_;
  }
  bool VisitSections(const VekMathIntervalND& domain, const VekSectionSolver::Use& use) const;
  VekMathIntervalND GetWiderDomain(double length) const;
  bool MarchSections(VekMathSetOfPointsND& starts);
  void StartAtRest(const double* x);
  void KeepAtPole(const double* x);
  void MarchAtPoles(VekMathSetOfPointsND& starts);
  bool StartAtPole(const double* x, VekMathSetOfPointsND& inVain);
  void CrossSeams(const VekBlendTrack& track, VekMathSetOfPointsND& starts) const;
  bool MoveOverSeam(int side, int param, double* x) const;
  bool MoveOverSeams(VekMathSetOfPointsND& starts) const;
  struct WayOverSeam {
    int param;
    double way;
    void Move(VekMathSetOfPointsND& track, int sense) const {
      for (int k = 0; k < track.GetNumberOfPoints(); ++k)
        track.SetCoordAtPoint(k, param, track[k][param] + sense * way);
    }
  };
  std::optional<WayOverSeam> FindWayOverSeam(const VekMathSetOfPointsND& track) const;
  bool FindTwin(const VekMathSetOfPointsND& track, VekMathSetOfPointsND& twin) const;
  bool CutAlongSeam(size_t track);
  bool CrossSeam(const VekBlendTrack& track, bool atEnd, double* x) const;
  void EndWithoutWidth(const VekMathSetOfPointsND& starts);
  void MarchOverSeams(const VekMathSetOfPointsND& starts);
  bool IsCrossing(const VekBlendTrack& track, bool atEnd) const;
  std::vector<VekCrvParam> FindPlacesAlongEdge() const;
  void MarchAlongEdge(VekMathSetOfPointsND& starts);
  VekMathIntervalND GetDomainOverGaps() const;
  void MarchBehindGaps(VekMathSetOfPointsND& starts);
  bool LeavesPlacesOut() const;
  bool EndsWithEdge() const;
  size_t FindPlaceBehind(const VekBlendTrack& track, const double* x, const std::vector<VekMathVector>& places,
                         size_t place) const;
  void MarchAlongEdges(VekMathSetOfPointsND& starts);
  void TurnAtCrossings(const VekMathSetOfPointsND& starts);
  bool IsAtPole(int param, const double* x) const;
  bool FindOnBoth(const VekMathVector& place, double* on) const;
  static constexpr double kSameEnd = 10;  // resolutions: ends that are closer are one
  using EdgePlaces = std::array<std::array<double, 4>, 3>;
  bool DoesEdgeGoOn(const EdgePlaces& places, bool isClosed, bool whereTouching) const;
  bool DoesEdgeGoOn(bool whereTouching) const;
  bool DoesEdgeGoOn(const VekMathSetOfPointsND& onSupports) const;
  bool LeavesLine(const std::vector<VekMathVector>& line, const VekBlendTrack& track) const;
  bool IsClosed(const VekMathSetOfPointsND& edge) const;
  bool RunsRound(const VekBlendTrack& track) const;
  bool RunsRound() const;
  bool IsEdgeSpine() const;
  bool KeepFromTouch();
  void KeepBesideEdge(bool isLonger);
  std::vector<VekMathVector> FindBlendEnds() const;
  struct Neighbours;
  Neighbours FindNeighbours() const;
  void MarchFromEdges(Neighbours& all, const std::vector<VekBlendTrack>& own);
  void LeaveOutSeparate(Neighbours& all);
  void LeaveOutOthers(Neighbours& all);
  void KeepShare(const Neighbours& all);
  std::vector<bool> AreBesideIdleEdge(const Neighbours& all) const;
  bool FindStartThrough(const VekMathIntervalND& domain, const double* on, double* x) const;
  bool FindStartBeside(const VekMathSetOfPointsND& edge, double part, double* x) const;
  size_t FindNamed(const Edges& edges) const;
  bool EndsBesideOther(const Edges& edges, size_t named) const;
  int FindStartsBeside(const VekMathSetOfPointsND& edge, VekMathSetOfPointsND& starts) const;
  void AddStartOf(const VekBlendTrack& track, const VekEdgeArcs& edge, const VekMathSetOfPointsND& onSupports,
                  VekMathSetOfPointsND& starts) const;
  bool IsAnyOn(const VekMathSetOfPointsND& starts, const VekBlendTrack& track) const;
  const VekBlendTrack* FindTrackThrough(const double* x) const;
  void LeaveToOtherEdges();
  const double* AddNearest(const VekMathVector& place);
  std::vector<bool> FindAlong(const Edges& edges, const std::vector<size_t>& owners);
  std::vector<size_t> FindOwners(const Edges& edges);
  std::function<double(const double*)> MeasureShares(const Neighbours& all) const;
  void CutBesideEdge(const Neighbours& all);
  VekMathVector EvalMiddle(const double* x) const;  // of the contacts
  void FindMiddleOf(const VekBlendTrack& track, double* x) const;
  VekMathVector FindMiddleOf(const VekBlendTrack& track) const;
  void RemoveShort(std::vector<VekBlendTrack>& pieces) const;
  void OrientTracks();
  void FindInit(const double* start);

  void LetContactsRest();
  bool ThinOutAtRest(size_t track);
  void MarchAtRest(size_t track);
  bool IsRestKnown(size_t track);  // the way of one before, which then takes over the first start
  void TakeInit(const VekBlendTrack& from, VekBlendTrack& to) const;

  size_t JoinTracks(size_t track);
  void TurnClosedTrack(size_t track);
  bool MayExtend(size_t track, bool atEnd) const;
  bool GrowSupport(size_t track, bool atEnd);
  bool ExtendTrack(size_t track, bool atEnd);
  void InsertBoundaryCrossings();
  void CrossingPCurveAnalysis(int track, int boundary);
};
