#pragma once

#include <memory>

#include "VekMathInterpol.h"

class VekMathImplicitSystem;
class VekMathIntervalND;
class VekMathSetOfPointsNDWithVectors;

// Interpolates a marched track of an implicit system. The leading components are the system's unknowns; nodes are
// corrected onto the system to rounding, and their first derivative is the unit tangent.
// Borrows the system; copies the domain.
class PELMORA_EXPORT VekMathCleverInterpol : public VekMathInterpol {
 public:
  // Both thresholds 0: the defaults of InitTolerances.
  VekMathCleverInterpol(VekSoftwareConfiguration*, int dimension, VekMathImplicitSystem*,
                        const VekMathIntervalND& domain, double squareTol, double squareMaxDev, const VekTolerance&);
  ~VekMathCleverInterpol() override;

  // Turns the track into the four sets, which are emptied first. Returns 0 on success; GetMaxError returns the error.
  virtual int Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params,
                  VekMathSetOfPointsND& values, VekMathSetOfPointsND& firstDerivs, VekMathSetOfPointsND& secondDerivs);
  // What a unit of each unknown is worth in length. The parameter is an arc length, and nodes stand as close as the
  // curve bends: both are measured in lengths then.
  void SetLengths(const double* lengths);
  // Quality then receives, after the `dimension` values, the first derivatives of the components first ... last - 1.
  void SetQualityNeedsDerivatives(int first, int last);
  // One arc between two given points across a singular place. Modes 1, 2, 4, 8 free the first derivative at X0, at X1,
  // the second at X0, at X1 (A0 to A3, in and out): they are chosen so that the squared residual is least. Bit 1 of the
  // answer: the arc is within the quality tolerance.
  virtual int RunSingular(const double* X0, const double* X1, int mode, double* A0, double* A1, double* A2, double* A3,
                          double& length, double workTol, double qualityTol, int option);
  void UseSurSurWithInitsSettings();  // skips inner points and removes nodes, as guided intersections want

  int AddPointAtParam(int& interval, double offset, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                      VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2, int reconverge = 1) override;
  int AddPointOnArc(int& i, const double* point, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                    VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2, int& status,
                    const double* fixedParam = nullptr) override;
  void ComputeData(double param, double* X, double* dX, double* d2X, int flag) override;

 protected:
  using VekMathInterpol::Quality;
  // Second derivatives of the unknowns by differences of the system's tangent; other components are left alone.
  void ComputeDataAtPoint(double* X, double* dX, double* d2X) override;
  double Quality(const double* X) override;  // squared distance to the solution on the plane through the point
  double Quality(double ratio, double start, double end, double length, unsigned char& inDomain) override;
  bool WithinDomain(const double* X, const double* bounds, double tol3D) override;
  int IsSingularExtremity(const double* X, const double* dX, const double* d2X) override;
  int ComputeDataAt(double start, const Node& a, const Node& b, Node& node) override;
  double GetSquareSpaceError(const double* X) override;
  double GetSquare3DDistance(const double* x1, const double* x2, double*& cache1, double*& cache2, unsigned char keep1,
                             unsigned char keep2) override;
  using VekMathInterpol::GetSquare3DDistance;

  VekMathImplicitSystem* system_;
  std::unique_ptr<VekMathIntervalND> domain_;
  const VekMathSetOfPointsNDWithVectors* track_ = nullptr;  // while Run is under way
  double differenceStep_ = 0;                               // along the curve, for second derivatives
  // Writes the correction that leads from X to the curve, and returns its squared length.
  double Offset(const double* X, double* step);

 private:
  void Complete(Node& node) override;
  bool IsValid(Node& node);
  void SetTangent(Node& node, const double* along);
  bool Correct(double* X, const double* along);
  void FindCurvatureBeside(const double* X, const double* dX, double* d2X);
  void FindBreaks(std::vector<Node>& nodes);
  bool FindBreak(const Node& a, const Node& b, Node& left, Node& right);
  int Unknowns() const { return lengthComponents_; }
  void MakeUnit(double* way) const;                         // in length
  void GetNormal(const double* way, double* normal) const;  // of the plane across it

  std::vector<double> positions_;  // arc length of the track at its points
  double trackLength_ = 0;
  bool measuring_ = false;  // derivs_ belongs to the point being measured
  double bounds_[2 * 10];   // domain, widened to hold the track
};
