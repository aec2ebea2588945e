#pragma once

#include "VekConnectComputer.h"
#include "VekSurLimits.h"

class VekConnectInit;
class VekPCurve;
class VekRestingBallEquation;

// Base of what marches a blend between two surfaces, whose unknowns begin with (u1, v1, u2, v2).
//
// A run finds the starts (the caller's; else the one beside the common edge, when there is one; else all places where a
// contact crosses a border of a support, and one on each blend that is closed inside), marches from them, drops what is
// too short and repairs the ends. A kind gives its equation and its start finders.
class VekFilletComputer : public VekConnectComputer {
 public:
  VekFilletComputer(const VekBlendLayout& layout, const VekBlendInput& input);
  ~VekFilletComputer() override;

  int Run() override;
  // The start, when it lies on the current track; else the middle of what lies in the exact domain.
  int GetInitIndex() const override;
  const VekMathIntervalND* GetExactDomain() const override { return &exactDomain_; }
  bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                  bool& isUnmoved) override;
  void PrepareStreamInput(VekListPtrVekGeometry& objects, VekOzmStream& stream) const override;
  void WriteOutput(VekOzmStream& stream) const override;
  void UpdateOutput(VekOzmStream& stream) override;
  virtual double GetRadius() const = 0;  // of the ball that is nearest to the blend
  // The unknowns of the blend that grows out of an edge, in the section through one place of it. Edge and place are
  // given on both supports. `directions`, four values or null, lead from the edge into the blend wanted.
  bool FindStartBesideEdge(const VekPCurve* const* edge, const VekCrvParam* place, const double* directions, double* x);

 protected:
  static constexpr int kSurfaceUnknowns = 4;  // the leading ones
  // The equation for a part, up to 1, of the tool's size. Small blends lie close to the edge.
  virtual std::unique_ptr<VekConnectEquation> CreateEquation(double part) const = 0;
  // A finder of starts whose contact on the other support than `free` lies on a line to be set.
  virtual std::unique_ptr<VekConnectInit> CreateBorderInit(int free, const VekSurLimits& limits) const = 0;
  // From the finder's point (a, b, w ...) and the place on the line to the unknowns.
  virtual void CompleteInitPoint(const double* found, double* x) const;
  // All starts inside the limits, when the kind knows them without a search; else false.
  virtual bool ComputeDirectInit(const VekSurLimits*, VekMathSetOfPointsND&) const { return false; }
  // All places with a contact on a border, for kinds whose search can be done by other processes. False: search here.
  virtual bool ComputeInitInTasks(const VekSurLimits*, VekMathSetOfPointsND&) const { return false; }
  // At least one place on every blend inside the domain that has no track yet. By default none.
  virtual void FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const;
  virtual bool MayBlockBall() const { return false; }  // both supports bend like the ball, somewhere
  // When the ball at x is blocked, the equation of what its contacts do, with the starts of this; else null. `mayMove`:
  // nobody asks for the contacts at x.
  virtual std::unique_ptr<VekConnectEquation> CreateBlockedEquation(const double* x, VekMathSetOfPointsND& starts,
                                                                    bool mayMove = false) const;
  // For a ball whose contact on the support `resting` stands at x, while the other one goes along its own support. Null
  // for kinds that march such balls as all others.
  virtual std::shared_ptr<VekRestingBallEquation> CreateRestEquation(int, const double*) const { return nullptr; }
  // The ball hardly leaves x: its start is as good as on any curve.
  virtual bool IsAlmostBlocked(const double*) const { return false; }
  virtual bool IsInitSystemAllowed() const { return true; }  // false: the supports cannot be blended anew

  VekSurface* const surfaces_[2];

 private:
  void SetupRun();
  void WidenDomains(const double* x) { Widen(domain_, x), Widen(extendedDomain_, x); }
  bool UseExactTrack();
  bool UseInputInits(VekMathSetOfPointsND& starts);
  bool ComputeInitOnCommonEdge(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts);
  std::vector<VekCrvParam> FindSharpPlaces(const VekPCurve* const* edge) const;
  bool GrowFromEdge(const VekPCurve* const* edge, const VekCrvParam* place, const double* directions,
                    const VekMathIntervalND& domain, double* x) const;
  void SearchBesideInput(VekMathSetOfPointsND& starts);
  void MarchAll(VekMathSetOfPointsND& starts);
  bool MarchBlocked(VekMathSetOfPointsND& starts, bool mayMove = false);
  void MarchInside(VekMathSetOfPointsND& starts);
  bool IsPart(const VekMathIntervalND& domain, const VekMathSetOfPointsND& part,
              const VekMathSetOfPointsND& whole) const;
  void ComputeInitSystem(const VekSurLimits* limits, VekMathSetOfPointsND& starts);
  bool IsGoodStart(const double* x) const;
  bool HasDirection(const double* x) const;
  bool IsOnCommonEdge(const double* x) const;
  bool HasRegularNormals(const double* x) const;
  void OrientTracks();
  void FindInit(const double* start);
  void CleanResults();
  void RemoveDegenerateExtremities();
  void LeaveLostEnds();
  void LetContactsRest();
  void MarchAtRest(size_t track);
  bool IsRestKnown(size_t track);                    // the way of one before, which then takes the start over
  bool SetRestEquation(VekBlendTrack& track) const;  // false when it needs none
  void ExtendTracks();
  size_t JoinTracks(size_t track);
  void TurnClosedTrack(size_t track);
  bool MayExtend(size_t track, bool atEnd) const;
  bool GrowSupport(size_t track, bool atEnd);
  bool ExtendTrack(size_t track, bool atEnd);
  void InsertBoundaryCrossings();
  void CrossingPCurveAnalysis(int track, int boundary);
  bool MoveOntoCurve(const VekPCurve& curve, const VekCrvLimits& limits, int support, double& param, double* x) const;

  const VekIntersectionSign sign_;
  const VekEdgeCurve* const commonEdge_;
  const VekCrvParam onCommonEdge_;
  const bool onlyCommonEdge_, relaxDomain_;
  VekSurLimits limits_[2];
  VekMathIntervalND exactDomain_;
  int initTrack_ = -1, initIndex_ = -1;  // where the start lies; -1: on no track
};
