#pragma once

#include <memory>
#include <vector>

#include "VekGeodesicPath.h"
#include "VekGeodesicResultCx8.h"
#include "pelmora/civil/VekGeodesicOperator.h"

// A curve of ends: each of its places is where one geodesic of the distance leads. A geodesic that meets the limits
// before leaves a gap, unless a closed surface goes on there: then only the curve is cut.
class VekGeodesicSampledCurve : public VekGeodesicOperator {
 public:
  void Run() override;
  VekListPtrVekPCurve GetResult() override;

 protected:
  // The start and direction that lead to the place at a ratio from 0 to 1, and how that changes with the ratio.
  struct Shot {
    VekSurParam start;
    VekMathVector direction;
    VekGeodesicPath::Neighbour neighbour;
  };
  VekGeodesicSampledCurve(VekGeoFactory* factory, const VekSurface* surface, double distance)
      : factory_(factory), surface_(surface), distance_(distance) {}
  virtual Shot Aim(double ratio) const = 0;
  static constexpr int kLeastPlaces = 64;
  static std::vector<double> SpreadEvenly(int steps);  // from 0 to 1
  virtual std::vector<double> ChoosePlaces() const;    // the ratios at which to look whether there is one, from 0 to 1
  virtual std::vector<double> FindBreaks() const { return {}; }  // the ratios at which the direction may leap, in order
  const VekSurface& GetSurface() const { return *surface_; }
  double GetDistance() const { return distance_; }

 private:
  class Function;
  class Tracer;
  using Results = std::vector<std::unique_ptr<VekGeodesicResultCx8>>;

  VekGeoFactory* factory_;
  const VekSurface* surface_;
  double distance_;
  Results results_;  // null: something is missing there
};

// All places at one distance from a centre, between two directions.
class VekGeodesicCircle : public VekGeodesicSampledCurve {
 public:
  // Angles turn from the direction (null: along u) to the left.
  VekGeodesicCircle(VekGeoFactory* factory, const VekSurface* surface, const VekSurParam& centre, double radius,
                    const VekMathVector* direction, double angle0, double angle1);

 protected:
  Shot Aim(double ratio) const override;
  std::vector<double> ChoosePlaces() const override;

 private:
  VekSurParam centre_;
  VekMathVector first_, second_;
  double angle0_, angle1_;
};

// All places at one distance from a curve, straight across it: on its left for a positive distance. At a corner of the
// curve one stretch ends and another one starts.
class VekGeodesicParallel : public VekGeodesicSampledCurve {
 public:
  VekGeodesicParallel(VekGeoFactory* factory, const VekPCurve* curve, double distance);

 protected:
  Shot Aim(double ratio) const override;
  std::vector<double> ChoosePlaces() const override;
  std::vector<double> FindBreaks() const override;

 private:
  bool GoesStraightOn(const VekCrvParam& at) const;

  const VekPCurve* curve_;
  double side_;
};
