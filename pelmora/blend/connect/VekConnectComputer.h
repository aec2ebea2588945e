#pragma once

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekConnectUtilities.h"
#include "VekCrvParam.h"
#include "VekIntersectionSign.h"
#include "VekLists.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmVirtual.h"

class VekConnectEquation;
class VekConnectSmoothBoundaryData;
struct VekConnectEdge;
class VekConnectSupport;
class VekConnectTool;
class VekCrvLimits;
class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekMathAttrList;
class VekOzmStream;
class VekSoftwareConfiguration;
class VekSurface;
class VekTolerance;

// Which contact is a point, for a whole track: what surfaces and borders are made like.
enum VekBlendConfiguration {
  VekBlendRegular = 1,
  VekBlendFirstRests = 2,
  VekBlendSecondRests = 4,
  VekBlendBallRests = 32  // both: the ball stands still and its sections turn
};

using VekSmoothBoundaries = std::vector<std::unique_ptr<VekConnectSmoothBoundaryData>>;

// A place where a blend crosses a smooth boundary of a support.
struct VekBlendCrossing {
  int boundary;  // its rank, from 0
  std::vector<double> point;
};

// A marched solution of a blend's equation, with what the march knows of its ends.
struct VekBlendTrack {
  std::unique_ptr<VekMathSetOfPointsNDWithVectors> points;
  std::vector<int> pointsToKeep;  // of which sections are made, whatever the accuracy allows
  std::vector<VekBlendCrossing> crossings;
  int configuration = VekBlendRegular;
  int startDiagnostic = 0, endDiagnostic = 0;    // VekMathMarchingDiagnostic
  std::shared_ptr<VekConnectEquation> equation;  // where a contact rests; null: that of the computer
};

// What a driver hands to a computer. All borrowed.
struct VekBlendInput {
  VekGeoFactory* factory;
  VekSoftwareConfiguration* configuration;
  const VekConnectSupport* supports;  // as many as the kind has
  const VekConnectTool* tool;
  const VekMathSetOfPointsND* inits = nullptr;          // the caller's starts
  VekIntersectionSign sign = VekIntersectionSignUnset;  // the sense in which tracks run
  const VekEdgeCurve* commonEdge = nullptr;             // where two surfaces meet: the blend beside it is wanted
  VekCrvParam onCommonEdge = {};
  bool onlyCommonEdge = false;            // no other start counts
  const VekConnectEdge* edges = nullptr;  // two, when curves are blended
  const VekSmoothBoundaries* boundaries = nullptr;
  bool relaxDomain = false;  // starts may lie outside the limits, when there are none inside
};

// Base of what marches the blends: finds starts in the space of the unknowns and fills the tracks. A driver sets it up,
// runs it once, walks the tracks and deletes it.
class VekConnectComputer : public VekOzmVirtual {
 public:
  VekConnectComputer(const VekBlendLayout& layout, const VekBlendInput& input);
  ~VekConnectComputer() override;

  virtual int Run() = 0;  // 0, also when there is no blend
  // Whether tracks got points where they cross smooth boundaries.
  bool IsCrossingPointInserted() const { return isCrossingInserted_; }
  // Where the starts came from.
  enum InitKind : short { kAllInits = 0, kByContinuation = 1, kBySystems = 2, kByResearch = 3 };
  VekMathSetOfPointsND GetComputedInit(short kind) const;

  // Answers about the current track; an input error outside Beginning and Next.
  void Beginning() { current_ = -1; }
  bool Next() { return ++current_ < GetNumberOfResults(); }
  int GetNumberOfResults() const { return static_cast<int>(tracks_.size()); }
  const VekBlendTrack& GetResult() const;
  int GetConfiguration() const { return GetResult().configuration; }
  // Why the current track ends early, for kinds that can tell; 0 where it does not.
  virtual void GetResultEndCodes(int& start, int& end) const { start = end = 0; }
  virtual int GetInitIndex() const = 0;  // the point that a blend is judged by: the start, when the track holds it

  // Moves a start x until the contact on the support lies on a curve there, for kinds that can. `param`, on the curve,
  // moves with it. False when there is no such start nearby; `isUnmoved` tells that both contacts stay where they are.
  virtual bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                          bool& isUnmoved);

  // For a run in another process: what this computer was told, and what the other one found. After UpdateOutput it is
  // as if it had run itself. Only fillets of constant radius can travel.
  virtual void PrepareStreamInput(VekListPtrVekGeometry& objects, VekOzmStream& stream) const;
  virtual void WriteOutput(VekOzmStream& stream) const;
  virtual void UpdateOutput(VekOzmStream& stream);

  VekConnectEquation* GetImplicitSystem() const;  // that of the current track, if there is one
  VekConnectUtilities GetConnectUtilities() const { return {factory_, configuration_}; }
  // Where tracks may lie: within the limits, and beyond those of marked supports.
  const VekMathIntervalND& GetDomain() const { return extendedDomain_; }
  virtual const VekMathIntervalND* GetExactDomain() const { return nullptr; }  // what the caller really needs
  const VekBlendLayout& GetLayout() const { return layout_; }
  const VekBlendSides& GetSides() const { return sides_; }
  int GetNumberOfSupports() const { return layout_.GetNumberOfContacts(); }
  bool HasInputInit() const { return inputInits_ != nullptr; }

  void SetPointingPoint(const double* point) { pointingPoint_ = point; }  // unknowns that the blend shall reach
  void DoResearchInitLoop(bool on) { researchLoop_ = on; }                // looks inside the supports, too
  // Marked supports stay as long as they are: for a run on copies of them, whose results go back to the caller.
  void LeaveSupports() { maySupportsGrow_ = false; }
  // Whether a track may go on beyond a point: not where the supports' matter ends at a smooth boundary that it has
  // crossed.
  bool IsExtrapolationAllowed(int track, const double* point) const;
  // A solution in closed form, which a run takes in place of its own search and march.
  void SetExactTrack(std::unique_ptr<VekMathSetOfPointsNDWithVectors> track) { exactTrack_ = std::move(track); }

  using Contacts = std::array<VekMathPoint, 3>;  // on each support
  Contacts GetContacts(const double* x) const;   // of a point of a track
  // How far the contacts lie from those of another point, at most.
  double MeasureMove(const double* x, const double* other) const;
  // The lengths in the model that the unknowns stand for: 1 where they are nearly lengths themselves.
  void FindLengths(double* lengths) const;

 protected:
  void CheckRadius(double radius) const;  // an input error when no ball can have it
  bool IsAnyMarked() const;               // whether tracks may run on beyond a support
  // Every march is told the same.
  void WithAttributes(const std::function<void(const VekMathAttrList&)>& march) const;
  // How marched points spread. The switch VekConnectPrecision adds digits to all three.
  virtual void DefaultAttrRepartition(double& sag, double& leastStep, double& largestStep) const;
  // Marches the equation through all starts in the domain that lie on no track yet, and keeps what is long enough.
  void March(const VekMathSetOfPointsND& starts);
  // Places found inside the supports may come in whole stretches, as many as rounding makes of them: the first one on
  // each track counts as its start. Null when there is none.
  const double* KeepInnerStart(const VekBlendTrack& track, const VekMathSetOfPointsND& places);
  // Marches on from an end of a track, as far as the domains allow now, and joins what it finds. False when there is
  // nothing: the track is as it was.
  bool MarchOn(VekBlendTrack& track, bool atEnd);
  bool IsSolution(const double* x) const;
  bool IsKnown(const VekMathSetOfPointsND& track) const;       // another track has the same ends and runs beside it
  static void Widen(VekMathIntervalND& box, const double* x);  // until it holds x
  // Whether the track is long enough to be a blend: a contact moves by more than the resolution, and two of them are
  // apart somewhere.
  virtual bool CheckLength(const VekMathSetOfPointsND& track) const;
  // The longest way that a contact goes.
  double MeasureLength(const VekMathSetOfPointsND& track) const;
  // Which contact stays where it is, within the resolution.
  VekBlendConfiguration FindConfiguration(const VekMathSetOfPointsND& track) const;

  const VekBlendLayout& layout_;
  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  const VekTolerance& tolerance_;
  const VekConnectSupport* const supports_;
  VekBlendSides sides_;
  const VekConnectTool* const tool_;
  const int dimension_;  // number of unknowns
  const VekMathSetOfPointsND* const inputInits_;
  const VekSmoothBoundaries* const boundaries_;  // null for none
  VekMathSetOfPointsND computedInits_[3];        // by kind, from kByContinuation
  std::unique_ptr<VekConnectEquation> system_;
  VekMathIntervalND domain_, extendedDomain_;  // of the march, and how far it may go on beyond marked supports
  std::vector<VekBlendTrack> tracks_;
  int current_ = -1;
  bool isCrossingInserted_ = false;
  const double* pointingPoint_ = nullptr;
  bool researchLoop_ = false, maySupportsGrow_ = true;
  std::unique_ptr<VekMathSetOfPointsNDWithVectors> exactTrack_;
};
