#pragma once

#include <cstdint>
#include <memory>

#include "VekMathAnalyticFunctionX.h"
#include "VekPublished.h"

class VekCurve;
class VekTolerance;

// One coordinate of a curve that has no closed form, over one arc or, with arc kWhole, over the whole curve. The three
// coordinates of a curve share their evaluations: each thread remembers its last one.
//
// Smooth arcs also have polynomial forms, interpolated once and kept with their measured error, so that solvers work on
// them as fast as on a polynomial curve.
class VekCurveCoordinateX : public VekMathAnalyticFunctionX {
 public:
  // Images of all arcs, made at the first query of a long stretch.
  struct ArcImages;
  using SharedImages = std::shared_ptr<const VekPublished<ArcImages>>;
  static constexpr int kWhole = INT32_MIN;
  // `stamp` is the same for the three coordinates of a set, and for no other set. Those of the whole curve share their
  // images, too.
  VekCurveCoordinateX(const VekCurve* curve, int arc, int coordinate, uint64_t stamp, SharedImages images = nullptr);
  ~VekCurveCoordinateX() override;
  static uint64_t MakeStamp();
  static SharedImages MakeImages();

  const char* IsA() const override { return "VekCurveCoordinateX"; }
  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  VekMathFunctionX* Duplicate() const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  const VekTolerance& GetTolerance() const override;

 private:
  struct Proxy;
  VekCurveCoordinateX(const VekCurveCoordinateX& other);
  std::unique_ptr<Proxy> CreateProxy() const;
  // Enclosures of value, first and second derivative over a stretch of one arc.
  void EvalImages(int arc, double low, double high, int orders, VekMathInterval* jet) const;
  bool AddWholeArcs(int first, int last, int order, VekMathInterval* jet) const;  // false when no images are kept
  const VekCurve* curve_;
  int arc_, coordinate_;
  uint64_t stamp_;
  VekPublished<Proxy> proxy_;
  SharedImages images_;
};
