#pragma once

#include <functional>

#include "VekGeometryUse.h"
#include "VekRecognition.h"
#include "pelmora/framework/VekConfigurationRef.h"

struct VekSurfaceRecognizer::State {
  VekConfigurationRef configuration;
  VekRecognizedFace face;
  VekGeometryUse<const VekSurface> surface;  // keeps it alive
  VekRecognitionRequest request;
  VekRecognizedFace givenFace;  // both as they were before any setting
  VekRecognitionRequest givenRequest;
  std::vector<std::function<void(State&)>> lastingSettings;  // in their order
  VekRecognizedShape shape;
  bool hasRun = false, tellsResult = false;
  VekCurve* centreCurves[2] = {nullptr, nullptr};
  std::unique_ptr<RadiusLaw> laws[2];

  // Makes a setting that holds for whatever is looked for later, too.
  void SetLasting(std::function<void(State&)> setting) {
    setting(*this);
    lastingSettings.push_back(std::move(setting));
  }
  void Set(const VekRecognizerParams& params);
  void SetTolerances(double length, double angle);

  // The way of a direction, when the shape has the nature and the direction is one of its own; else null.
  const VekRecognizedShape::Way* GetWay(int nature, int direction) const {
    const bool isOwn = (direction == 1 || direction == 2) && (shape.direction & direction) != 0;
    return shape.nature == nature && isOwn ? &shape.ways[direction - 1] : nullptr;
  }
};

// The radius of the balls that touch a fillet, along its direction, and how far its sections can be offset.
class VekSurfaceRecognizer::RadiusLaw {
 public:
  RadiusLaw(const VekRecognizedFace& face, int direction) : face_(face), direction_(direction) {}
  double GetLow() const { return face_.GetLow(direction_); }
  double GetHigh() const { return face_.GetHigh(direction_); }
  double Eval(double position) const;
  double EvalSlope(double position) const;
  VekMathPoint GetCentre(double position) const;
  // The least (or the largest) offset of a section towards its centre at which it folds, and where.
  double GetOffsetLimit(double position, bool isLargest, VekSurParam* place) const;
  // Where a function of the position takes a value, within the tolerance; also where it only touches it.
  template <class F>
  std::vector<double> Solve(const F& function, double value, double tolerance) const;
  std::vector<double> FindRadius(double radius, double tolerance) const;
  std::vector<double> FindOffset(double offset, bool isLargest, double tolerance) const;

 private:
  const VekRecognizedFace& face_;
  const int direction_;
};
