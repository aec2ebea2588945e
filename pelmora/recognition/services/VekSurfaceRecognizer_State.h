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
  bool hasRun = false, isTraced = false;
  VekCurve* centreCurves[2] = {nullptr, nullptr};
  VekRecognizerService service;  // instead of a shape, when it has a tool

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
  const VekRecognizedShape::Way* GetVariableFillet(int direction) const;  // null when the services have nothing to do
  int FindBorder(const VekPCurve* curve) const;                           // -1: none of the face
  VekRecognizedShape::Numbers GetNumbers() const {
    return service.tool != 0 ? service.GetNumbers() : shape.GetNumbers();
  }

  // The trace of a run for developers.
  void TraceStart() const;
  void TraceEnd() const;
  void TellSummary() const;
  void TellMode(VekOzmOutput& out) const;
};

// The radius of a fillet along its direction, and how far its sections can be offset.
class VekSurfaceRecognizer::RadiusLaw {
 public:
  // What has the radius: the arcs of the sections, the balls that touch along them, or, for fillets that continue the
  // curvature of their supports, the normals at their ends up to where they meet.
  enum class Measured { Arcs, Balls, Normals };
  static Measured Choose(int level, int tool, int filletType);
  // Over a part of the face; over all of it when the range is empty.
  RadiusLaw(const VekRecognizedFace& face, int direction, const double range[2], Measured measured)
      : face_(face),
        direction_(direction),
        measured_(measured),
        low_(range[0] < range[1] ? range[0] : face.GetLow(direction)),
        high_(range[0] < range[1] ? range[1] : face.GetHigh(direction)) {}
  double GetLow() const { return low_; }
  double GetHigh() const { return high_; }
  double Eval(double position) const;
  double EvalSlope(double position) const;
  VekMathPoint GetCentre(double position) const;
  // The least (or the largest) offset of a section to a side (1 along the normals, or -1) at which it folds, and where.
  double GetOffsetLimit(double position, int side, bool isLargest, VekSurParam* place) const;
  // Where a function of the position takes a value, within the tolerance; also where it only touches it.
  template <class F>
  std::vector<double> Solve(const F& function, double value, double tolerance) const;
  std::vector<double> FindRadius(double radius, double tolerance) const;
  std::vector<double> FindOffset(double offset, bool isLargest, double tolerance) const;
  // Extrema, ends of flat stretches and inflexions, in order; returns the LawCanonicity.
  int FindAnchors(VekRecognizerService& answer, VekSoftwareConfiguration* configuration) const;

 private:
  double Measure(double position, VekMathPoint& centre) const;
  // The simplest kind of law for radii at even distances, and where it bends to the other side.
  LawCanonicity FindCanonicity(const std::vector<double>& r, VekSoftwareConfiguration* configuration,
                               double& inflexion /* 0 to 1 */) const;
  // How far along the fillet places are, as shares of its range, in each way that a law may be given.
  std::vector<std::vector<double>> GetShares(int steps, VekSoftwareConfiguration* configuration) const;
  // Empty when there is no such way.
  std::vector<double> GetSharesOfLength(int steps) const;
  std::vector<double> GetSharesOfSpine(int steps, VekSoftwareConfiguration* configuration) const;
  double FindOnPlaneOfSection(const VekCurve& spine, double position, double t) const;

  const VekRecognizedFace& face_;
  const int direction_;
  const Measured measured_;
  const double low_, high_;
};
