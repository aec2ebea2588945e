#pragma once

#include <array>
#include <vector>

#include "VekMathDiagnostic.h"
#include "VekMathPoint2D.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekTolerance;

// Finds the straight lines along which a bent sheet would roll. The input are samples of its curvature: at points of a
// plane, quadratic forms that say how strongly the sheet bends in each direction.
//
// All lines pass through one point outside the samples, or are parallel. Of all such families of lines, the operator
// chooses the one that best follows the directions in which the sheet is not bent. The lines are cut at the box of the
// samples. For each line, the result contains the curvature across it, and its share of the total bending energy.
//
// Samples may be added between runs. Every run replaces the former lines. Created by VekCreateRollLinesComputation
// (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekRollLinesComputation : public VekGeoOperator {
 public:
  VekRollLinesComputation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetNumberOfRollLines(int n) { numberOfLines_ = n; }  // none by default
  // A line minimises the image of its direction under the form: the whole with 1, else the part across the line.
  void SetEnergyType(int type) { energyType_ = type; }
  // Adds the form at a point, given by its coefficients a, b and c in the basis of two vectors. A sample with parallel
  // vectors is recorded, but not used, and `accepted` becomes 0.
  void AddPointData(double a, double b, double c, const VekMathPoint2D& point, const VekMathVector2D& v1,
                    const VekMathVector2D& v2, uchar* accepted = nullptr);

  uchar GetDiagnostic(VekMathDiagnostic* diagnostic = nullptr) const;  // whether the run succeeded
  // Lines count from 0. A missing one is reported (VekOzmnull): the points are unchanged, the numbers become 0.
  void GetRollLine(int k, VekMathPoint2D& start, VekMathPoint2D& end, double& curvature, double& relativeEnergy) const;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return VekCheckOK; }
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // always 0

 private:
  friend class VekRollLinesEnergieFunctionXY;
  struct Sample {
    double x, y, t11, t12, t22;  // the form in the coordinates of the plane
  };
  // The frame of a family: the first axis runs along its mean direction.
  struct Frame {
    double cosine = 1, sine = 0;  // of its angle
    double x = 0, y = 0;          // the middle of the samples' box
    double size = 0;              // its diagonal
    double low[2] = {0, 0}, high[2] = {0, 0};
  };
  // The line at t crosses the second axis at (2t - 1) times the size; its slope there runs from low at 0 to high at 1.
  struct Slopes {
    double high = 0, low = 0;
    double At(double t) const { return (1 - t) * low + t * high; }
  };
  struct Line {
    VekMathPoint2D start, end;
    double curvature = 0;
  };

  bool InitializeMeanDirection(Frame& frame) const;  // false: the directions cancel out
  // Where the lines through a sample come too close to each other: below this, in parts of the frame's size.
  double GetLeastDistance() const { return isNewest_ ? 0.05 : 0.25; }
  static double GetDistance(const Frame& frame, const Slopes& slopes, const Sample& sample, double& a, double& b);
  double EvalTotalEnergy(const Frame& frame, const Slopes& slopes) const;
  bool Minimize(const Frame& frame, Slopes& slopes);
  bool MinimizeByNewton(const Frame& frame, Slopes& slopes) const;
  bool ComputeRollLines(const Frame& frame, const Slopes& slopes);
  double ComputeRollLineTransversalCurvature(const VekMathPoint2D& from, const VekMathPoint2D& to) const;
  double GetRelativeEnergy(const Line& line) const;

  VekConfigurationRef configuration_;
  const int level_;
  const bool isNewest_;  // searches the whole range of slopes; formerly Newton's method alone
  std::vector<std::array<double, 9>> given_;
  std::vector<Sample> samples_;
  int numberOfLines_ = -1, energyType_ = 0;
  std::vector<Line> lines_;
  uchar isFound_ = 0;
  VekMathDiagnostic diagnostic_ = VekMathNoConvergence;
};
