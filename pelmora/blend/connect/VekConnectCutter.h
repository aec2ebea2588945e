#pragma once

#include <memory>
#include <vector>

#include "VekBlendArc.h"

class VekConnectComputer;
class VekConnectInterpol;
class VekGeoFactory;
class VekSoftwareConfiguration;
struct VekBlendTrack;

// Turns one marched track into arcs of section rows, of each of which a piece is made: completes the points, keeps as
// few as the accuracy allows, and cuts where the tangent breaks.
//
// A kind gives the interpolation of its rows.
class VekConnectCutter {
 public:
  // Borrows the computer, on whose current track it works.
  VekConnectCutter(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectComputer& computer);
  virtual ~VekConnectCutter();

  void SetKeepInit(bool on) { keepInit_ = on; }  // the start stays a row; on unless switched off
  void Run();
  std::vector<VekBlendArc>& GetArcs() { return arcs_; }

 protected:
  // What an arc may be wrong by: a tenth of the resolution, and an angle across the blend.
  static constexpr double kLengthPart = 0.1, kAngle = 1e-5;
  virtual std::unique_ptr<VekConnectInterpol> CreateInterpolator() const = 0;

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  const VekConnectComputer& computer_;
  bool keepInit_ = true;
  std::vector<VekBlendArc> arcs_;
};
