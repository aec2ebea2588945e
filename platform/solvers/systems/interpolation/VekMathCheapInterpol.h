#pragma once

#include "VekMathInterpol.h"

// Interpolates a curve that is known by samples and, where a subclass can evaluate it, between them.
//
// Without a subclass the curve through the samples is a smooth one whose derivatives come from neighbouring samples.
class PELMORA_EXPORT VekMathCheapInterpol : public VekMathInterpol {
 public:
  VekMathCheapInterpol(VekSoftwareConfiguration*, int dimension, double squareTol, const VekTolerance&);
  ~VekMathCheapInterpol() override;
  // Samples at the increasing abscissas w become the four sets and the abscissa of each node; all are emptied first.
  // Returns 0 on success, 1 when a hook has ended the interpolation (see the twist values).
  virtual int Run(const VekMathSetOfPointsND& w, const VekMathSetOfPointsND& samples, VekMathSetOfPointsND& params,
                  VekMathSetOfPointsND& points, VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2,
                  VekMathSetOfPointsND& wOut);

 protected:
  using VekMathInterpol::Quality;
  virtual int EvalPoint(double w, double* X);  // the curve's point at w, 0 when it could be evaluated
  virtual void DataAtSample(int i, double* X, double* dX, double* d2X);  // a unit tangent and the curvature there
  // Squared error of the current quintic against a point of the curve that lies near `ratio` of it.
  virtual double QualityExplicitAtPoint(const double* X, double ratio, double length);
  // Error of the arc between two samples with the length chosen; `forced` takes the first guess.
  virtual double BestCheapInterpol(int i0, int i1, const double* X0, const double* dX0, const double* d2X0,
                                   const double* X1, const double* dX1, const double* d2X1, double& length, int forced);
  double Quality(double ratio, double start, double end, double length, unsigned char& inDomain) override;
  double BestInterpol(double start, double end, const double* X0, const double* dX0, const double* d2X0,
                      const double* X1, const double* dX1, const double* d2X1, double& length, int n, int scanAll,
                      int& diagnostic) override;
  int ComputeDataAt(double start, const Node& a, const Node& b, Node& node) override;
  virtual int GetNbSampleInAddPoint() const;  // places where a new arc is measured

  // Scratch vectors of `dimension` values, reused between calls.
  double* BufferAlloc();
  void BufferRelease(double*);

  const VekMathSetOfPointsND* w_ = nullptr;  // while Run is under way
  const VekMathSetOfPointsND* samples_ = nullptr;
  double step_;  // for finite differences in w
  int nbSamples_ = 3;
  int twist_ = 0;  // set by a hook that found the curve running back: the run ends

 private:
  std::vector<std::vector<double>> buffers_;
  std::vector<double*> free_;
};
