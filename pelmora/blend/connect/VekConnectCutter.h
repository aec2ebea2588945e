#pragma once

#include <memory>
#include <vector>

#include "VekBlendArc.h"
#include "VekConnectComputer.h"
#include "VekTrackBreaks.h"

class VekConnectInterpol;
class VekGeoFactory;
class VekSoftwareConfiguration;
class VekTopologyCallBacks;
class VekEdgeCurve;

// Where a track shall end. The curves are borrowed.
struct VekPointingInput {
  // Unknowns: of a place of the track, and of the point to reach from there, on the supports at least. Empty objective:
  // where a contact crosses the common edge.
  std::vector<double> start, objective;
  const VekEdgeCurve* commonEdge = nullptr;  // of both supports; null for none
  short forbidden[2] = {0, 0};               // the sides of it, see VekPointingEdge
  const VekSmoothBoundaries* boundaries = nullptr;
};

// Turns one marched track into arcs of section rows, of each of which a piece is made: completes the points and keeps
// as few as the accuracy allows. The track is cut where its tangent breaks: a contact turns a corner where the
// curvature of its support jumps, and leaps where the support itself has a crease.
//
// A kind whose sections are neither arcs nor straight gives the interpolation of its rows.
class VekConnectCutter {
 public:
  // Borrows the computer, on whose current track it works.
  VekConnectCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectComputer& computer);
  virtual ~VekConnectCutter();

  void SetKeepInit(bool on) { keepInit_ = on; }  // the start stays a row; on unless switched off
  void SetPointingData(VekPointingInput input);
  // The track ends where its supports touch: at its start, at its end.
  void SetSingularEnds(bool start, bool end) { isSingular_[0] = start, isSingular_[1] = end; }
  // At these boundaries the contacts shall run on in those of the next blends. The callbacks round the corners. All
  // borrowed. Kinds that cannot do that leave them as they are.
  void SetDeformTracks(const VekSmoothBoundaries* boundaries, VekTopologyCallBacks* callBacks) {
    boundaries_ = boundaries, callBacks_ = callBacks;
  }
  void Run();
  std::vector<VekBlendArc>& GetArcs() { return arcs_; }
  // Whether the blend had to be changed to end in the given point, or could not be, because the ball is blocked there.
  bool GetPointingBlockedSphere() const { return isBallBlocked_; }

 protected:
  static constexpr double kNearlyClosed = 100;  // resolutions: smaller sections are as good as a point
  template <class Tool>
  const Tool& GetTool() const {
    return static_cast<const Tool&>(computer_.GetTool());
  }
  double GetAllowedLength() const;
  double GetAllowedAngle() const;
  virtual std::unique_ptr<VekConnectInterpol> CreateInterpolator() const;
  // The size of the sections, of which small arcs turn errors of length into large angles.
  virtual double GetSectionSize() const;
  virtual void FinishArcs() {}  // when the rows are there
  // Whether the track may be bent to end in a given point. By default where the sections are arcs.
  virtual bool CanPoint() const;
  // The ways of bending it that the configuration allows, in the order in which they are tried.
  struct PointingWays {
    bool isStable = false, byRows = false, byInsertion = false;
  };
  virtual PointingWays FindPointingWays(const double* nearestRow) const;
  bool IsNearlyClosed(const double* row) const;
  // Completes the record of the end in the point, which the piece reports. By default nothing is changed.
  virtual void FinishPointing(VekPointingRecord&) const {}
  virtual void DeformTracks(const VekSmoothBoundaries&, VekTopologyCallBacks&) {}
  // The arc whose contacts pass nearest to those of the given unknowns, and where.
  double FindNearest(const double* unknowns, size_t& arc) const;

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  const VekConnectComputer& computer_;
  bool keepInit_ = true;
  std::vector<VekBlendArc> arcs_;
  VekPointingInput pointing_;

 private:
  using Stretch = VekTrackBreaks::Stretch;
  void Interpolate(const Stretch& stretch);
  void AddArcs(VekBlendArc arc, const VekConnectInterpol& sections);
  bool RunPointingDeformation(bool isInternal);  // whether anything came of it
  void InsertBlockedSection(VekBlendArc& arc, VekConnectInterpol& sections, double start) const;
  void RunInternalPointingPointDeformation();
  void SimplifySingularEnd(int end);

  bool isSingular_[2] = {false, false}, isBallBlocked_ = false;
  const VekSmoothBoundaries* boundaries_ = nullptr;
  VekTopologyCallBacks* callBacks_ = nullptr;
};
