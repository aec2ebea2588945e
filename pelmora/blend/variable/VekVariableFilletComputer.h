#pragma once

#include <vector>

#include "VekBallAlongSpine.h"
#include "VekSpineComputer.h"

class VekMathFunctionX;
struct VekSpineStretch;

// Marches fillets between two surfaces whose radius, or the chord between their contacts, varies along a spine.
class VekVariableFilletComputer : public VekSpineComputer {
 public:
  static constexpr int kSpine = VekBallAlongSpine::kSpine;
  static constexpr VekBlendLayout kLayout = {15, 5, {{0, 5}, {2, 8}, {}}, 11, 14, 4};  // as arcs, with the spine

  explicit VekVariableFilletComputer(const VekBlendInput& input);
  double GetReach() const override { return reach_; }
  // Of a ball whose radius follows the law along the spine, without any smooth form.
  static std::unique_ptr<VekConnectEquation> CreateBallEquation(VekSoftwareConfiguration* configuration,
                                                                const VekTolerance& tolerance,
                                                                const VekBlendSide* sides, const VekBlendSide& spine,
                                                                const VekMathFunctionX& radius);

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  void SetupDomain() override;
  VekSectionTest TellSections() const override;
  std::unique_ptr<VekPlaceSearch> CreatePlaceSearch() const override;
  void FindOnSpines(double* x) const override;
  void MarchAll(VekMathSetOfPointsND& starts) override;
  void CutAtTurns() override;
  void FinishTracks() override;
  std::unique_ptr<VekConnectEquation> CreateBlockedEquation(const double* x, VekMathSetOfPointsND& starts,
                                                            bool mayMove) const override;

 private:
  VekBallAlongSpine DescribeBall(double part) const;

  // --- The place of the spine to which a section belongs. Places are those of the spine's unknown.
  struct EdgePlace {
    double param;
    VekMathVector spine[3];  // the point and two derivatives
    double onSupports[4];
    VekMathVector normals[2];  // towards the blend
  };
  void ChoosePlaces();
  void SetRules(bool isInNormalPlane);
  bool StartsByRules() const;
  bool IsOnSharpEdge() const;
  bool EndsAskew();
  VekSectionShares FindShares();
  std::vector<int> FindFolds(int count);
  bool IsBent(double t) const;
  double EvalFlatness(const EdgePlace& place) const;
  bool LocateOnEdge(double t, EdgePlace& place) const;  // false where the spine is no edge of both supports
  bool FindBallAt(const EdgePlace& place, double part, double* x) const;
  static VekMathVector FindWayToCentre(const EdgePlace& place, double radius);
  bool IsOnBorder(const EdgePlace& place) const;
  bool IsOnBorder(const EdgePlace& place, int k, bool isHigh) const;
  bool IsTouching(const EdgePlace& place) const;  // the supports there
  bool HasNeighbour(const EdgePlace& place, int inwards) const;
  static double EvalRoom(const EdgePlace& place, const VekMathVector& toCentre);
  static bool IsOutside(const EdgePlace& place, const VekMathVector& toCentre);
  VekMathInterval GetWholeSpine() const;
  bool IsAcrossRing(const VekBlendTrack& track) const;
  bool IsFarFromEdge(const VekBlendTrack& track) const;
  void RemoveFarFromEdge();
  double CompareWithNearest(const double* x) const;
  void LeaveToNearerPlaces();
  bool FindInRules(double* x) const;
  void LeaveOthers();  // blends that belong to other places, or to other edges

  // --- Balls that are too large for a part of a closed edge
  void RollAllRound(const VekMathIntervalND& domain, const VekMathIntervalND& extendedDomain);
  void MarchByCentres(const std::vector<VekBlendTrack>& known, VekMathSetOfPointsND& starts);
  void MarchFromNearest(const double* x, VekMathSetOfPointsND& starts);
  void KeepNearest();
  void LeaveToNextEdges();
  bool IsStuckOnRing() const;
  bool IsAnyEndInside() const;
  bool TurnsOver(const VekBlendTrack& track) const;
  bool EndsInside(const VekBlendTrack& track, bool atEnd) const;

  bool MayStandAt(const VekSpineStretch& stretch, const VekSectionCells& cells) const;
  bool MayHaveSizeOf(const VekSpineStretch& stretch, const VekSectionCells& cells) const;

  // --- Balls that are blocked. Stretches are parts of the spine on which the size stays the same, in the spine's own
  // parameter.
  std::vector<VekMathInterval> FindConstantStretches() const;
  // False: the ball can roll there.
  bool MarchBlockedOn(const VekMathInterval& stretch, VekMathSetOfPointsND& starts);
  // The equation of a blocked ball, with its starts, wherever it is; null when there is none.
  std::unique_ptr<VekConnectEquation> FindBlockedBall(const VekMathInterval& stretch,
                                                      VekMathSetOfPointsND& starts) const;
  std::unique_ptr<VekConnectEquation> CreateBlockedEquation(const double* x, const VekMathInterval& stretch,
                                                            VekMathSetOfPointsND& starts, bool mayMove) const;
  // Cuts tracks at an end of a stretch, which lies `inwards`, 1 or -1, from there.
  void CutWhereBallRolls(double end, int inwards);
  // Whether one contact alone moves where the track passes a place of the spine.
  bool IsTurningOnTheSpot(const VekBlendTrack& track, double t) const;
  // Whether a blend ends before its spine does, and inside its supports.
  bool EndsOnTheWay() const;
  // Whether both supports bend like the ball at x, each as its contact moves.
  bool IsBlockedAt(const double* x, const double* tangent) const;

  const VekMathFunctionX* size_ = nullptr;
  bool isChord_ = false, isSmooth_ = false;
  bool isInNormalPlane_ = false;       // the centre, in that of its place on the spine
  VekSectionShares shares_;            // when it isn't
  bool isOnlyRing_ = false;            // the spine, when there are any: closed, and the supports meet nowhere else
  bool isNearest_ = false;             // the place to the ball's centre
  double reach_ = 0, wholeReach_ = 0;  // of the wanted part of the spine, and of all of it
};
