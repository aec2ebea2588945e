#pragma once

#include <memory>
#include <vector>

#include "VekCrvLimits.h"
#include "VekGuidePair.h"
#include "VekLocked.h"
#include "VekSurSurCurveRef.h"
#include "VekSurSurPair.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/intersection/VekIntersectionSurSurTg.h"
#include "pelmora/intersection/VekSurSurTgResultCurve.h"

// A place known to lie on the contact.
struct VekSurSurTgInit {
  enum Kind : short { BeforeStart = -2, Start = -1, Singular = 0, End = 1, BeyondEnd = 2, Other = 3 };
  VekSurParam onSurface[2];
  short guidePosition;  // 0 at the start of the guides, 1 at their end, -1 elsewhere
  short kind = Other;
  VekCrvParam onGuide[2] = {};  // for kinds from Start to End
  bool KnowsGuides() const { return kind >= Start && kind <= End; }

  // --- The answer
  bool isCrossed = false, isCrossedAlong = false;
};

// The options of a tangent intersection, and its results.
struct VekSurSurTgState {
  // --- The question
  VekConfigurationRef configuration;
  VekLocked<const VekGeometry> locked[4];  // surfaces and guides; let go after all that is below
  VekSurface* surfaces[2] = {nullptr, nullptr};
  VekSurLimits limits[2];
  const VekPCurve* guides[2] = {nullptr, nullptr};
  VekCrvLimits guideLimits[2];
  short orientation = 1;
  double inputTolerance = -1, qualityTolerance = -1, threshold = 0.005, extrapolation = 0;
  bool isExtrapolated = false, reconverges = false, respectsShapeOut = false, checksOverlap = true;
  bool mayTryAgain = false;
  short relimitMode = 0;
  short artificial[2] = {-1, -1};
  enum Style : short { None = -1, Ends = 0, Positions = 1, List = 2 } style = None;
  struct EndInit {
    bool isSet = false;
    short type = 0;  // 0: there is one
    VekSurParam onSurface[2];
  } ends[2];
  std::vector<VekSurSurTgInit> inits;

  // --- Made of it when first needed; dropped when it changes
  std::shared_ptr<VekSurSurPair> pair;
  std::unique_ptr<VekGuidePair> pairOfGuides;

  // --- The answer
  bool hasRun = false;
  std::vector<VekSurSurCurveRef> curves;  // all VekSurSurTgResultCurve
  int curve = -1;                         // the reader's; -1 before the first

  VekSurSurPair& RequirePair(VekGeoFactory* factory);
  VekGuidePair& RequireGuides();
  bool TouchAllAlong();  // the surfaces along the guides
  VekSurSurTgResultCurve* GetCurve(size_t i) const { return static_cast<VekSurSurTgResultCurve*>(curves[i].Get()); }
  VekSurSurTgResultCurve* FindCurve(VekSurSurTgResultCurve::Kind kind) const;  // made along the whole guides; or null
  int FindInit(short guidePosition) const;                                     // the first one; -1: none
  void GetPlace(const VekSurSurTgInit& init, double* x) const;
};
