#pragma once

#include <vector>

#include "VekBlendRecipe.h"
#include "VekBlendSides.h"
#include "VekConnectEdge.h"
#include "VekMathVector.h"

class VekBlendSide;
class VekConnectComputer;
class VekGeoFactory;
class VekMathSetOfPointsND;
class VekWrappingSurface;
struct VekBlendArc;
struct VekBlendKind;

// Lengthens a blend along its track: blends its supports anew from its last section on, which any kind can, and adds
// the rows to the surface and to its contacts. Supports and spines that end too early grow first. A blend that cannot
// go on stays as it was.
class VekExtrapolConnect {
 public:
  VekExtrapolConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekWrappingSurface& blend);
  // Beyond one end, in the parameter that runs along the blend. Returns whether the surface has grown.
  bool Run(bool atHighEnd, double length);
  // Which parameter of a blend that is: v on cylinders, which run along their axis, else u.
  static bool RunsAlongV(const VekSurface& blend);

 private:
  struct Section {
    double param;
    double x[kVekUnknowns], way[kVekUnknowns];     // all unknowns of the kind, and the direction that leads on
    VekMathVector points[2], speeds[2], bends[2];  // of the contacts that are borders of the surface
    bool isAcross[3] = {};                         // a contact ends here, because the blend leaves it behind a seam
  };
  bool GrowCarrier(bool atHighEnd, double length);
  bool ReadSection(double param, bool leadsUp, Section& section) const;
  bool ReadSpine(bool atHighEnd, double& place) const;
  bool FindPlace(int support, double param, const VekMathVector& point, bool isExact, double* place) const;
  bool IsOnTrack(const VekPCurve* contact, double param) const;
  std::vector<int> FindContactsAhead(double param, bool atHighEnd, double& room) const;
  void FollowContacts(const std::vector<int>& ahead, double param, double room, bool atHighEnd, VekBlendArc& arc) const;
  bool RollOn(const Section& from, double length, VekBlendArc& arc) const;
  bool TurnsOver(const VekBlendArc& arc, const Section& from) const;
  bool FindBehindSeam(const VekBlendSide& side, int k, bool leadsUp, const double* place, double* behind) const;
  void CrossSeams(Section& section) const;
  bool EndAtFold(VekBlendArc& arc, bool followsContacts) const;
  bool EndInRing(VekBlendArc& arc, double otherEnd) const;
  bool GrowSupports(const Section& from, double length) const;
  void Append(VekBlendArc arc, const Section& from, bool atHighEnd);
  void GetBorders(double* borders) const;
  int GetContact(int border) const;
  std::unique_ptr<VekConnectComputer> MakeComputer(const VekConnectSupport* supports, const VekMathSetOfPointsND* start,
                                                   const VekCrvLimits* onSpine = nullptr) const;

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  VekWrappingSurface& blend_;
  const VekBlendRecipe recipe_;
  const VekBlendKind* const kind_;  // null: it is not known how the blend was made
  const VekConnectEdge edges_[3];   // whose faces are not known any more
};
