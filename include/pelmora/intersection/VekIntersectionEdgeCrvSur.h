#pragma once

#include <memory>
#include <vector>

#include "VekBasicTypes.h"
#include "VekCrvLimits.h"
#include "VekIntersectionSign.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekEdgeCurve;
class VekGeoFactory;
class VekIntersectionCrvSur;
class VekMapX;
class VekPointOnEdgeCurve;
class VekSurface;

// Intersects an edge curve, between two of its points, with a limited surface.
//
// It uses one or two members of the edge curve. Where both coincide within the resolution, a crossing is a point. Where
// there is a gap between them, a crossing is a curve: the path on the surface through the gap, from one member to the
// other. A stretch that lies on the surface within the gap is a curve, too. Curves whose ends are the same place have
// no geometry. Geometry is created on demand and belongs to the factory. Created by VekCreateIntersection
// (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionEdgeCrvSur : public VekOzmVirtual {
 public:
  VekIntersectionEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                            const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                            const VekCurve* const* curves, int count, VekSurface* surface);
  ~VekIntersectionEdgeCrvSur() override;
  VekIntersectionEdgeCrvSur(const VekIntersectionEdgeCrvSur&) = delete;
  VekIntersectionEdgeCrvSur& operator=(const VekIntersectionEdgeCrvSur&) = delete;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual int Run();                           // 0
  virtual VekIntersectionSign GetSignature();  // of the current point, on the first curve
  // Of the current curve.
  virtual void GetExtremitiesOnSurface(VekSurParam& first, VekSurParam& last);

  // --- Options
  void SetLimits(const VekCrvLimits& onEdgeCurve);
  void SetLimits(const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end);
  void SetLimits(const VekSurLimits& limits) { surfaceLimits_ = limits; }
  // Adds a place that the caller knows. It lies on a member, or between both when `curve` is no member. GetRelatedInit
  // returns it for the solution that belongs to it.
  void SetAdditionnalInit(const VekPointOnEdgeCurve* point, const VekSurParam& onSurface, const VekTolerance& tolerance,
                          const VekCurve* curve);
  void SetDontFindOtherInit() { findsOthers_ = false; }  // searches only from these places

  // --- Results. The cursors stand before the first result; without a current one, arguments do not change.
  int GetNumberOfPoints() const { return static_cast<int>(points_.size()); }
  void BeginningPoint() { currentPoint_ = -1; }
  uchar NextPoint();
  void GetSurfaceParam(const VekCurve* curve, VekSurParam& out) const;
  VekPointOnEdgeCurve* GetPointOnEdgeCurve();
  const VekPointOnEdgeCurve* GetRelatedInit() const;  // the known place that belongs to the current point, or null

  int GetNumberOfCurves() const { return static_cast<int>(curvesFound_.size()); }
  void BeginningCurve() { currentCurve_ = -1; }
  uchar NextCurve();
  // Gives the known places at the ends of the current curve, or null. One inside the curve stands for the start.
  void GetRelatedInit(const VekPointOnEdgeCurve*& start, const VekPointOnEdgeCurve*& end) const;
  void GetSignature(VekIntersectionSign& first, VekIntersectionSign& last);
  // Returns an edge curve that also has a curve on the surface, and its points at the ends of the current solution. For
  // a solution without a length, returns null, and points of the given edge curve.
  VekEdgeCurve* GetMergedCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end);

 protected:
  VekIntersectionEdgeCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                            const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, const VekCurve* curve1,
                            const VekCurve* curve2, VekSurface* surface);
  void Init();  // forgets the results; relates the curves to each other
  void RunWithoutInit(const VekTolerance& tolerance);
  // Brings (u, v, t) to a common place of the surface and a curve inside the domain. Not done: x stays.
  bool SolveMeeting(int side, const VekMathIntervalND& domain, double* x) const;
  void ForgetPoint(const VekPointOnEdgeCurve* point);  // wherever a solution holds it

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  VekEdgeCurve* const edgeCurve_;
  VekSurface* const surface_;
  VekCurve* curves_[2];                 // the second may be null
  const VekPointOnEdgeCurve* ends_[2];  // of the stretch
  VekSurLimits surfaceLimits_;
  double spans_[2][2];                      // of the stretch on each curve: start and end
  std::unique_ptr<const VekMapX> maps_[2];  // from each curve to the other one

 private:
  struct Start {  // a place where one of the curves, or a curve between them, meets the surface
    double u, v;
    double on[2];                      // parameters on the curves
    double weight;                     // 0 on the first curve, 1 on the second
    const VekPointOnEdgeCurve* given;  // by the caller, or null
  };
  struct Point {
    double on[2];
    VekSurParam onSurface[2];
    VekPointOnEdgeCurve* point;
    const VekPointOnEdgeCurve* given;
  };
  struct End {
    VekCurve* curve;  // null: between the curves, the parameter is one of the edge curve
    double param;
    VekPointOnEdgeCurve* point;
  };
  struct Curve {
    End ends[2];
    VekMathSetOfPointsND track{2};  // (u, v)
    bool hasLength = true;
    const VekPointOnEdgeCurve* given = nullptr;
    int stretch = -1;  // the one that it is, or none
    VekEdgeCurve* merged = nullptr;
    VekPointOnEdgeCurve* mergedEnds[2] = {nullptr, nullptr};
  };
  struct Stretch {  // of one of the curves, that lies on the surface within the gap
    int side;
    double low, high;
    std::shared_ptr<VekIntersectionCrvSur> meeting;  // its current curve of this rank
    int rank;
  };
  using Starts = std::vector<Start>;

  double GetGap() const;  // between the curves; at least the resolution
  void ReadSpans();
  VekCrvLimits GetRange(int side) const;
  double CarryOver(int side, double param) const;  // from a curve to the other one; 0 without
  double GetSpeed(int side, double param) const;
  void Meet(int side, Starts* starts);
  void TransferStarts(const Starts& starts);
  double Transfer(const Start& start);
  double TransferToOther(const Start& start, int side);
  bool RunsAlong(const Start& start, int side) const;
  int FindStretch(int side, double param) const;
  void TakeStretch(int stretch, const VekPointOnEdgeCurve* given);
  VekMathIntervalND GetDomain(int side, double u, double v) const;
  bool Polish(int side, double* x) const;
  void AddPoint(const Start& start, const double* uvOnOther);
  VekIntersectionSign GetSign(const VekCurve* curve, double param, const VekSurParam& onSurface) const;
  double GetEdgeParam(const End& end) const;
  const VekPointOnEdgeCurve* FindGiven(const End& end) const;
  VekPointOnEdgeCurve* MakePoint(const End& end) const;
  void Merge(Curve& curve) const;
  const Point* GetPoint() const;
  const Curve* GetCurve() const;

  const double resolution_;
  bool findsOthers_ = true;
  Starts given_;
  std::vector<Stretch> stretches_;
  std::vector<Point> points_;
  std::vector<Curve> curvesFound_;
  int currentPoint_ = -1, currentCurve_ = -1;
};
