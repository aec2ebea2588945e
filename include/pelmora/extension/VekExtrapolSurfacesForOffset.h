#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekSurface;

// Prepares two surfaces that meet along an edge for being offset. The offsets meet along another edge, which may lie
// beyond the limits of the surfaces; the surfaces are then lengthened as far as needed. Surfaces count from 0. Created
// by CreateExtrapolationForOffset (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekExtrapolSurfacesForOffset : public VekGeoOperator {
 public:
  enum VekExtrapolDiag {
    NoExtrapolation = 0,   // the surface is large enough
    BeyondLimits = 1,      // the surface was lengthened beyond the limits that were set
    WithinLimits = 2,      // the surface was lengthened within them
    CannotExtrapolate = 3  // a side that must grow is closed, a point, or not allowed
  };
  enum VekPointDiag { PointOK = 0, PointNotReached = 1 };
  enum VekSides { SideLowU = 1, SideHighU = 2, SideLowV = 4, SideHighV = 8, SidesAll = 15 };

  VekExtrapolSurfacesForOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                               const VekEdgeCurve* edge, const VekCrvLimits& limits, const VekSurface* surface1,
                               const VekSurface* surface2, double offset1, double offset2);
  ~VekExtrapolSurfacesForOffset() override;

  // Sets the limits of a surface, and the sides on which it may grow (VekSides).
  void SetLimits(int surface, const VekSurLimits& limits, int sides);
  void AvoidExtremities(int avoid) { avoidsEnds_ = avoid != 0; }  // with 1, ignores both ends of the edge

  // The points on the edge that the run has examined.
  int GetNumberOfPoints() const { return static_cast<int>(points_.size()); }
  void BeginningPoint() { current_ = -1; }
  bool NextPoint() { return ++current_ < GetNumberOfPoints(); }
  int GetPoint(VekCrvParam& onEdge, VekSurParam& on1, VekSurParam& on2) const;  // returns a VekPointDiag
  int GetPoint(VekSurParam& on1, VekSurParam& on2) const;
  int GetDiagnosticForSurface(int surface, int& sides) const;           // a VekExtrapolDiag; `sides`: where it grew
  void GetBoxOnSurfaces(VekSurLimits& box1, VekSurLimits& box2) const;  // covered by the edge of the offsets

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekOzmOperator* Read(VekOzmStream& stream, short version);  // of a record, unrun

 protected:
  int RunOperator() override;  // 0

 private:
  struct Point {
    VekCrvParam onEdge;
    double start[4], moved[4];  // u and v on the first surface, then on the second
    int diagnostic = PointOK;
  };
  struct Side {
    VekSurface* surface;
    double offset;
    VekSurLimits limits = {};
    int allowed = SidesAll;
    bool isGiven = false;  // the limits, by the caller
    int blocked = 0, found = 0, diagnostic = NoExtrapolation;
    bool isRefused = false;
    VekSurLimits box = {};
  };
  void CreatePoints();
  void WidenLimits(Side& side, int rank) const;
  void FindBlockedSides(Side& side) const;
  bool Move(Point& point) const;
  void FindSides();
  bool Grow(Side& side, int rank);  // whether it did

  VekConfigurationRef configuration_;
  VekEdgeCurve* edge_;
  VekCrvLimits range_;
  Side sides_[2];
  bool avoidsEnds_ = false;
  std::vector<Point> points_;
  int current_ = -1;
};
