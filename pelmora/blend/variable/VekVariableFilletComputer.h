#pragma once

#include "VekSpineComputer.h"

class VekMathFunctionX;

// Marches fillets between two surfaces whose radius, or the chord between their contacts, varies along a spine.
class VekVariableFilletComputer : public VekSpineComputer {
 public:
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
  void FindOnSpines(double* x) const override;
  void MarchAll(VekMathSetOfPointsND& starts) override;
  void CutAtTurns() override;
  void FinishTracks() override;
  std::unique_ptr<VekConnectEquation> CreateBlockedEquation(const double* x, VekMathSetOfPointsND& starts,
                                                            bool mayMove) const override;

 private:
  bool IsOnSharpEdge() const;
  bool IsSharpAt(double t) const;  // of the spine's own parameter
  // Whether both supports bend like the ball at x, each as its contact moves.
  bool IsBlockedAt(const double* x, const double* tangent) const;
  // Where the size stays the same for a while.
  std::vector<VekMathInterval> FindStills() const;
  // Whether one contact alone moves where the track passes a place of the spine.
  bool IsRestingAt(const VekBlendTrack& track, double t) const;
  // Within a part of the spine on which the size stays the same. False: the ball can roll there.
  bool MarchStill(const VekMathInterval& still, VekMathSetOfPointsND& starts);
  std::unique_ptr<VekConnectEquation> CreateBlockedEquation(const double* x, const VekMathInterval& still,
                                                            VekMathSetOfPointsND& starts, bool mayMove) const;

  const VekMathFunctionX* size_ = nullptr;
  bool isChord_ = false;
  bool isSmooth_ = false, isAcross_ = false;
  double reach_ = 0;
};
