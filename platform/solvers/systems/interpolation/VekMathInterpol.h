#pragma once

#include <vector>

#include "VekOzmVirtual.h"

class VekMathFunctionXY;
class VekMathPoint;
class VekMathSetOfLongs;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// Turns a sampled curve into arcs: at each node a parameter, `dimension` values and their first and second derivatives,
// such that the Hermite quintic between neighbours stays within tolerance of the true curve.
//
// Results lie in four parallel sets of two nodes or more. The parameters start at 0, increase strictly and approximate
// the arc length in the space of the unknowns. The first and last node are the track's ends bit by bit.
//
// Errors are squared lengths everywhere. Subclasses of the library measure them in their own way through the hooks.
class PELMORA_EXPORT VekMathInterpol : public VekOzmVirtual {
 public:
  // Gives the squares of the thresholds. tol <= 0 means a hundredth of the resolution, maxDev <= 0 the resolution.
  static void InitTolerances(double tol, double maxDev, const VekTolerance&, double& squareTol, double& squareMaxDev);

  // --- Settings, before Run
  // Chooses points of the track that remain nodes with unchanged values. The indices are copied; negative ones are
  // ignored. After Run, newPositions[j] (may be null, must exist until then) is the node of indices[j], or -1.
  void SetExactPoints(const int* indices, int n, int* newPositions);
  void SetInternalMinLength(double);  // no shorter arc in space is made by insertion, and shorter ones are merged
  void SetSkipAll(int);               // inner points of the track only guide: they are no nodes unless exact
  void SetPointsRemoval(int);         // drops nodes while the quintic stays within tolerance
  void DisableInsertion();            // makes no new nodes
  virtual void SetCleanOutput(int on = 1);
  void SetMaxSquareSecondDeriv(double);
  virtual void SetSecondDerivToNullIfTooBig(int on = 1);
  // Searches for breaks of the tangent; `sineOfAngle` is the sine of the smallest angle that counts.
  void SetCutOnC1Discontinuities(double sineOfAngle);
  virtual void SetC1DiscontinuitiesDetection(int on = 1);
  // Sets how often an arc may be halved to insert nodes (10 by default), and merged to remove them (3): an arc replaces
  // at most 2^removal given ones. squareDeviation 0 and minLength -1 keep the current values.
  void SetMaxDepth(int insertion, int removal, double squareDeviation, int flag, double minLength);
  // Sets new thresholds, and measures the error at n more places on each arc. The fraction is only stored.
  void SetIncreaseQualityControl(double squareTol, double squareLimit, double fraction, int n);
  // Accepted without effect: errors are squared lengths by Quality, whatever the sizes of the components.
  virtual void SetSpecificScale(const double* perComponent);
  void SetOKScaleReviewed();

  // --- Results
  double GetMaxError() const;  // squared
  virtual int GetNbOfC1Discontinuities() const;
  // Index of the first node after each break, which has two nodes, with the derivatives from the left and the right.
  virtual const int* GetC1Discontinuities() const;
  // Appends piece k of the n + 1 pieces between n breaks, k from 0. Parameters do not change.
  virtual void GetPiece(int k, const VekMathSetOfPointsND& p, const VekMathSetOfPointsND& x,
                        const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, VekMathSetOfPointsND& pk,
                        VekMathSetOfPointsND& xk, VekMathSetOfPointsND& d1k, VekMathSetOfPointsND& d2k) const;
  virtual int GetDiagnostic() const;      // of the last Run: 0 done
  static constexpr int kTooManyArcs = 7;  // the diagnostic of a curve that arcs can't follow

  // --- Editing the four sets after Run. Only the new node's derivatives are computed.
  // Adds a node at params[interval] + offset, corrected onto the curve; `interval` becomes its index. Returns 1, or 0
  // when another node is too close.
  virtual int AddPointAtParam(int& interval, double offset, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                              VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2, int reconverge = 1);
  // Inserts the given point in arc i at its nearest parameter, or at the fixed one; i becomes its index. Status: 0
  // inserted, 1 equal to an existing node (i reports which), 2 refused.
  virtual int AddPointOnArc(int& i, const double* point, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                            VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2, int& status,
                            const double* fixedParam = nullptr);
  // Completes the leading unknowns X and their tangent dX to all components with derivatives. -1: no known parameter.
  virtual void ComputeData(double param, double* X, double* dX, double* d2X, int flag);

  // --- The quintic of the current arc, on [0, length]
  virtual void ComputeQuintic(const double* X0, const double* dX0, const double* d2X0, const double* X1,
                              const double* dX1, const double* d2X1, double length);
  virtual void EvalQuintic(double s, double* X, double* dX = nullptr, double* d2X = nullptr) const;
  // Finds the parameter nearest to x, starting at s. Returns 1 when it lies inside the arc.
  int ClosestPointOnQuintic(const double* x, double& s) const;
  // Squared distance in space from P to the arc, searched from s. The arc's curve in space is made of the components
  // first ... first + 2, or is the image of two components by a surface's three coordinate functions.
  double ClosestPointOnQuintic(const double* P, int first, const VekMathFunctionXY* const* xyz, double& s) const;
  double GetSquareDistanceAtRatio(double ratio);  // Quality there
  // The largest errors over all arcs: eA as the interpolation measures them, eB as distances in space between the
  // quintic and the curve. `work` (dimension 1) receives eA of each arc. Returns the larger one.
  double ComputeMaxError(const VekMathSetOfPointsND& p, const VekMathSetOfPointsND& x, const VekMathSetOfPointsND& d1,
                         const VekMathSetOfPointsND& d2, VekMathSetOfPointsND& work, double& eA, double& eB);

  int GetDimension() const { return dimension_; }

 protected:
  static constexpr int kChecks = 4;  // parts of an arc between which its error is measured
  VekMathInterpol(VekSoftwareConfiguration*, int dimension, double squareTol, double squareMaxDev, const VekTolerance&);
  ~VekMathInterpol() override;

  // --- Hooks. Components beyond the unknowns are the subclass's: it completes a node from its unknowns and tangent.
  virtual void ComputeDataAtPoint(double* X, double* dX, double* d2X);
  // Called for each node of a marched track once its data are complete. Override it to correct the tangent or the
  // second derivative. `step` is the length over which differences were taken. Set `valid` to 0 to refuse a node that
  // the interpolation itself wants to insert. For the track's last point the second form is called, with the two points
  // before it. By default nodes with finite data are valid.
  virtual void CheckValidityOfPoint(const VekMathSetOfPointsND& track, double* X, double* dX, double* d2X, double step,
                                    unsigned char& valid);
  virtual void CheckValidityOfLastPoint(const double* X0, const double* X1, double* X, double* dX, double* d2X,
                                        double step, unsigned char& valid);
  // Squared error of an interpolated point: its values, then the derivatives asked with SetQualityNeedsDerivatives.
  virtual double Quality(const double* X);
  // The same at a ratio of the current arc, which runs from `start` to `end` of the sampled parameter (-1 when there is
  // none). `inDomain`: not 0 on entry to check the domain; on exit, whether the point lies inside. Outside, the result
  // is twice the second threshold.
  virtual double Quality(double ratio, double start, double end, double length, unsigned char& inDomain);
  virtual double QualityOpt(double start, double end, double length, unsigned char& inDomain);  // at half way
  virtual void PrepareQualityOpt(const double* X0, const double* dX0, const double* d2X0, const double* X1,
                                 const double* dX1, const double* d2X1, double length, unsigned char flag);
  // Builds the quintic of an arc and returns the largest squared error at its n - 1 even inner points; unless scanAll,
  // stops at the first one above the threshold. `out` receives the error at half way.
  virtual double Interpol(double start, double end, const double* X0, const double* dX0, const double* d2X0,
                          const double* X1, const double* dX1, const double* d2X1, double length, int n, int scanAll,
                          double& out);
  // The same, but first chooses the length of the parameter interval.
  virtual double BestInterpol(double start, double end, const double* X0, const double* dX0, const double* d2X0,
                              const double* X1, const double* dX1, const double* d2X1, double& length, int n,
                              int scanAll, int& diagnostic);
  virtual double InitializeDeltaParam(const double* X0, const double* dX0, const double* d2X0, const double* X1,
                                      const double* dX1, const double* d2X1);  // first guess of that length
  // Returns 0 to accept the arc, 1 or 2 to refuse it, 10 or 11 when its start or end is degenerate on a support.
  virtual int CheckComponent(const double* X0, const double* dX0, const double* d2X0, const double* X1,
                             const double* dX1, const double* d2X1, double step);
  // Further ratios of the arc (first coordinate of each point, 0 to 1) where its quality must be measured.
  virtual void UpdateSamplingForQualityCheck(int n, const double* X0, const double* dX0, const double* d2X0,
                                             const double* X1, const double* dX1, const double* d2X1, double length,
                                             VekMathSetOfPointsND& samples);
  // Squared distance in space of two points. With a keep flag and a null cache the hook allocates the position with
  // new double[]; the interpolator deletes it.
  virtual double GetSquare3DDistance(const double* x1, const double* x2, double*& cache1, double*& cache2,
                                     unsigned char keep1, unsigned char keep2);
  virtual double GetSquare3DDistance(const VekMathSetOfPointsND&, int i, int j);
  double GetSquare3DDistance1(const double* x1, const double* x2, double*& cache1, double*& cache2, unsigned char keep1,
                              unsigned char keep2);  // by the first form of Get3DPosition
  double GetSquare3DDistance2(const double* x1, const double* x2, double*& cache1, double*& cache2, unsigned char keep1,
                              unsigned char keep2);            // by the second: the larger of two distances
  virtual void Get3DPosition(const double* X, VekMathPoint&);  // by default the first three values
  virtual void Get3DPosition(const double* X, VekMathPoint&, VekMathPoint&);
  virtual double Compute3DCosAngle(const double* x1, const double* x2, const double* d1, const double* d2);
  virtual double GetSquareTransverseLength(const double* X);  // breadth of a section in space; 0 without one
  virtual bool IsAcceptable(const double* X);                 // whether an arc that stays above tolerance may be kept
  // Last step when clean output is on: removes nodes that nearly coincide, never ends or exact points.
  virtual void CleanOutputData(VekMathSetOfPointsND& p, VekMathSetOfPointsND& x, VekMathSetOfPointsND& d1,
                               VekMathSetOfPointsND& d2, VekMathSetOfPointsND* also = nullptr,
                               VekMathSetOfLongs* exact = nullptr);
  virtual bool WithinDomain(const double* X, const double* bounds, double tol3D);  // bounds: low, high of each unknown
  virtual void HandleMinLength();  // may set the least length once the track is known
  virtual int IsSingularExtremity(const double* X, const double* dX, const double* d2X);
  virtual int CheckVectorFieldOrientation(const double* X, const double* dX);  // 1: it reversed the orientation sign

  // Nulls a second derivative above the bound when that is switched on, and counts it.
  void SetSecondDerivToNullIfTooBig(double* d2X);

  // --- State that subclasses read or set
  VekSoftwareConfiguration* configuration_;
  const VekTolerance* tolerance_;
  int dimension_;
  double squareTol_;        // first threshold: error of an arc
  double squareMaxDev_;     // second threshold: what an arc may reach when it cannot be divided further
  double stepFactor_ = 1;   // without effect: the step of differences follows from the bend of the track
  double orientation_ = 1;  // sign between the tangents of the system and those of the track
  double extremityBound_;   // squared second derivative above which an end counts as singular
  double minLength_ = 0;    // in space
  double maxSquareSecondDeriv_;
  int nullSecondDerivIfTooBig_ = 0;
  int discardedSecondDerivs_ = 0;
  std::vector<int> exactPoints_;            // as given
  std::vector<double> quintic_;             // six coefficients a component, constant first
  double arcLength_ = 0;                    // of the current arc's parameter interval
  std::vector<double> point_;               // values and derivatives of the point being measured
  std::vector<double> derivs_;              // derivative of the quintic there
  int qualityFirst_ = 0, qualityLast_ = 0;  // components whose first derivatives Quality wants: [first, last)
  int diagnostic_ = 0;
  double maxError_ = 0;

  // One node under construction.
  struct Node {
    std::vector<double> data;  // values, first and second derivatives, one after the other
    double start = 0;          // the sampled parameter that it belongs to
    int track = -1;            // its index in the track, -1 when it was inserted
    bool exact = false;        // must stay a node, untouched
    bool breakBefore = false;  // first node of a piece
    bool complete = false;     // all components are known, not only the unknowns and their tangent
    double* X() { return data.data(); }
    const double* X() const { return data.data(); }
  };
  Node MakeNode(double start) const;
  double* First(Node& node) const { return node.X() + dimension_; }
  const double* First(const Node& node) const { return node.X() + dimension_; }
  double* Second(Node& node) const { return node.X() + 2 * dimension_; }
  const double* Second(const Node& node) const { return node.X() + 2 * dimension_; }

  // Computes the node of the true curve at a sampled parameter between a and b, and returns 0. Returns -2 when it
  // cannot be computed, -6 to end the whole interpolation.
  virtual int ComputeDataAt(double start, const Node& a, const Node& b, Node& node) = 0;
  virtual void Complete(Node& node);  // by ComputeDataAtPoint
  // Builds the arcs through the given nodes, the first and last of which are the ends: as few as the tolerance allows
  // when inner points are only guides or may be removed; otherwise through all given nodes and those that must be
  // inserted. Writes the four sets; `starts`, when given, receives the sampled parameter of each node.
  int BuildArcs(std::vector<Node>& nodes, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x, VekMathSetOfPointsND& d1,
                VekMathSetOfPointsND& d2, VekMathSetOfPointsND* starts = nullptr);
  // Writes a node into the four sets after the node `index`, its parameter `offset` behind that one's.
  void InsertNode(int index, double offset, const Node& node, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                  VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2) const;
  // Squared distance in space between an interpolated point and the true curve; by default its quality.
  virtual double GetSquareSpaceError(const double* X);

  // The product of two ways in which each leading component counts as a length.
  double Dot(const double* a, const double* b) const;
  double GetWay(const double* from, const double* to) const;  // the length of the chord

  int lengthComponents_;         // leading components whose arc length is the parameter
  std::vector<double> squares_;  // of what a unit of each component is worth in length: 1 unless somebody knows better
  bool looksAhead_ = false;      // new places cost much: given ones show first how long an arc may be
  int skipAll_ = 0, removal_ = 0, insertion_ = 1, cleanOutput_ = 0, detectBreaks_ = 0;
  int mostArcs_ = 20000;
  double breakSine_;
  int maxInsertionDepth_ = 10, maxRemovalDepth_ = 3, controlPoints_ = 0;
  std::vector<int> breaks_;
  int* newPositions_ = nullptr;

 private:
  struct Result {
    std::vector<Node> nodes;
    std::vector<double> lengths;  // of the arc that ends at each node
  };
  double Measure(Node& a, Node& b, int guides, double& length, bool& refused);
  double FindWorstRatio(bool turns, double& square);
  int FillSection(std::vector<Node>& nodes, size_t first, size_t last, Result& result);
  int HalveSection(std::vector<Node>& nodes, size_t first, size_t last, Result& result);
  double GetTurn(const Node& from, const Node& to) const;
  double FindStraightRun(const Node& from, const std::vector<Node>& nodes, size_t next, size_t last, double sense,
                         const std::vector<double>& turns) const;
  double PredictLongest(const Node& from, const std::vector<Node>& nodes, size_t next, size_t last, double sense,
                        double reach, double limit, std::vector<Node>& probes);
  double MeasureGuides(const Node* guides, size_t count, double start, double perWay);
  double GetSquareDistanceTo(const double* place, double s);
  // Makes `length`, a first guess, as long as the arc between two places that is built on an interval of that length.
  void FitLength(const double* X0, const double* dX0, const double* d2X0, const double* X1, const double* dX1,
                 const double* d2X1, double& length) const;
  double LimitLength(const double* X0, const double* X1, double length, double squareError) const;
  int Halve(Node& a, Node& b, int depth, Result& result);
  bool IsTooShort(const Node& a, const Node& b);
  bool IsShortWay(const Node& from, const Node& to, const Node* between, size_t count);

  struct Error {
    double ratio, square;
  };
  std::vector<Error> measured_;  // on the last arc
};
