#pragma once

#include <memory>

#include "VekMathDiagnostic.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekOzmVirtual.h"

class VekMathAttrList;
class VekMathAttrScaleOption;
class VekMathIntervalND;
class VekMathNxNFullMatrix;
class VekMathSetOfLongs;
class VekMathSetOfPointsND;
class VekMathSetOfPointsNDWithVectors;
class VekMathSystem;
class VekSoftwareConfiguration;
class VekTolerance;

// n unknowns and n - 1 equations: the solutions form curves, which this class follows point by point.
//
// An equation derives from it, supplies Eval and better EvalJacobian, and may add a constraint (a march ends where it
// becomes negative) and refine the hooks below. A march starts at a point on or near a solution and walks along the
// tangent until it leaves the domain, closes, or meets a constraint's zero, an end point or a singular point.
// GetDiagnostic reports which; the return value only reports whether there is a track.
//
// Every point but a given start is corrected to rounding. Ends land exactly: on a border the coordinate equals the
// bound bit by bit, a closed track ends with its first point, an end point is met bit by bit.
//
// Unknowns are never scaled and never periodic. Borrows its configuration and tolerance, owns the singular system that
// it was handed. One thread at a time uses an instance.
class PELMORA_EXPORT VekMathImplicitSystem : public VekOzmVirtual {
 public:
  static constexpr int kMaxUnknowns = 10;

  VekMathImplicitSystem(VekSoftwareConfiguration*, int nbUnknowns, const VekTolerance&,
                        const VekMathAttrList* = nullptr);
  ~VekMathImplicitSystem() override;
  VekMathImplicitSystem(const VekMathImplicitSystem&) = delete;
  VekMathImplicitSystem& operator=(const VekMathImplicitSystem&) = delete;

  // --- Marches. Tracks are emptied first; 0 exactly when a track of two points or more was delivered, else 4 for a
  // domain that is null, inverted or does not fit, 10 for a start inside a continuum of solutions, 9 otherwise.

  // One way, along the tangent that makes a positive product with the given one. At a singular start the given
  // direction itself is followed, so that a march resumes from a point where another one ended. A null tangent: as
  // EvalTangent.
  virtual VekMathDiagnostic Solve(const VekMathIntervalND& domain, const double* start, const double* tangent,
                                  VekMathSetOfPointsND& track, const VekMathAttrList* = nullptr);
  // Both ways, joined to one track that runs along the tangent and holds the start. Where a half ends at a singular
  // point the march goes on into a new branch: branch i + 1 begins where branch i ended. `branches` has room for
  // `capacity` sets on entry; it may be replaced (delete[], new[]). The caller owns the branches.
  virtual VekMathDiagnostic CleverSolve(const VekMathIntervalND& domain, int& nbBranches, int& capacity,
                                        const double* start, const double* tangent, VekMathSetOfPointsND**& branches,
                                        const VekMathAttrList* = nullptr);
  // The tracks through all starts, each once, as CleverSolve makes them. `nbTracks` is the room of the array on entry
  // and the number of tracks afterwards; unused entries are null. Starts with vectors give the directions. Track 0
  // never holds the start strictly inside when the start's track was cut at a singular point. 0 also when nothing was
  // found.
  virtual VekMathDiagnostic SolveMultipleSolutions(const VekMathIntervalND& domain, int& nbTracks, int nbStarts,
                                                   const VekMathSetOfPointsND& starts,
                                                   VekMathSetOfPointsNDWithVectors**& tracks,
                                                   const VekMathAttrList* = nullptr);
  // The same, but appends to the `nbTracks` tracks that the array holds, and goes on with their numbering.
  VekMathDiagnostic SolveMoreSolutions(const VekMathIntervalND& domain, int& nbTracks, int nbStarts,
                                       const VekMathSetOfPointsND& starts, VekMathSetOfPointsNDWithVectors**& tracks,
                                       const VekMathAttrList* = nullptr);
  virtual int GetDiagnostic() const;  // a VekMathMarchingDiagnostic
  // The codes at both ends of track i of the last solve.
  void GetStartEndDiagnosticsOfSol(int i, int& start, int& end) const;

  // Points that end a march. Copied, kept until changed; an empty set clears them. Mode 0: any that equals a point of
  // the curve (EqualPoints); + 1: its tangent must also lie within 30 degrees of the march; + 2: points that are no
  // roots are ignored, else they are tried.
  void SetEndPoints(const VekMathSetOfPointsND&, int mode);
  int GetIndexEndPoint() const;  // the one that ended the last march, else -1
  void SetIndexEndPoint(int);

  // --- Local solves: x in and out, 0 when solved. After a failure x holds the best iterate met: inside the domain,
  // with a residual never larger than the start's. Solutions outside by at most Epsg are clamped and count as inside.

  // f = 0 on the plane normal . x + offset = 0. The normal need not be unit.
  virtual VekMathDiagnostic SolveOnHyperPlane(const VekMathIntervalND&, const double* normal, double offset, double* x,
                                              unsigned char flag = 0);
  // The same for far starts: damped, and the plane moved there by steps.
  virtual VekMathDiagnostic SolveSafeOnHyperPlane(const VekMathIntervalND&, const double* normal, double offset,
                                                  double* x, unsigned char flag = 0);
  // f = 0 and the constraint = 0. 8 when that lies outside the domain: border = 2k for the low, 2k + 1 for the high
  // bound of unknown k that is crossed first; else border = -1.
  virtual VekMathDiagnostic SolveOnConstraint_Public(const VekMathIntervalND&, double* x, int& border);
  virtual VekMathDiagnostic SolveOnConstraint(const VekMathIntervalND&, double* x, unsigned char flag);
  // The singular point nearest to x; y receives the direction of arrival, made unit.
  virtual VekMathDiagnostic SolveOnBifurcation(const VekMathIntervalND&, double* x, double* y, unsigned char flag);
  // The nearest solution on a bound of the domain where the curve is singular or runs along that bound.
  virtual VekMathDiagnostic SolveOnBorderSingularity(const VekMathIntervalND&, double* x);
  virtual VekMathDiagnostic SolveOnBorderBifurcation(const VekMathIntervalND&, double tol, double* x,
                                                     bool alreadyScaled = false);
  // m = the solution on the plane through weight P0 + (1 - weight) P1 orthogonal to P1 - P0. `work` has n values. 0
  // when solved.
  int ComputeMiddlePoint(const double* P0, const double* P1, double* m, double* work, const VekMathIntervalND&,
                         double weight);

  // --- Evaluation, supplied by the equation. f has n - 1 values; J is an n x n matrix whose rows 0 to n - 2 are
  // filled: the last row belongs to the solver.
  virtual void Eval(const double* x, double* f, VekMathNxNFullMatrix* J);  // by default the two following
  virtual void Eval(const double* x, double* f) = 0;
  virtual void EvalJacobian(const double* x, VekMathNxNFullMatrix* J);  // by default central differences
  virtual void EvalHessian(const double* x, double* H);  // n - 1 blocks of n x n, row by row; by default differences
  // Allowed where g >= 0. By default a positive constant. Zeros are located by values: a gradient is never relied upon.
  virtual void EvalConstraint(const double* x, double& g, double* gradient);
  virtual void EvalConstraint(const double* x, double& g);
  virtual void EvalConstraintJacobian(const double* x, double* gradient);

  // --- Tests
  virtual bool IsNull(const double* x, double& norm);
  // The only test by which a point is accepted. norm = |f|^2; below SquareMinLength it becomes 0. Else against the
  // squared solving epsilon, times (1 + |J|^2) when J is given.
  virtual bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J);
  // The rounding errors of the equations' values where they were evaluated: what is smaller says nothing. 0 when nobody
  // knows.
  virtual double GetRounding() const { return 0; }
  virtual bool IsRoot(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J);  // polishing test
  virtual bool IsRootSpecific(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J);
  virtual bool EqualPoints(const double* p, const double* q);  // by default |p - q| <= Epsg
  virtual int IsSingularPoint(const double* x);                // by default by the rank of the Jacobian
  // Whether x lies on the polyline and, when a tangent is given, the segment there is parallel to it within 10 degrees.
  virtual int IsContaining(const VekMathIntervalND&, const VekMathSetOfPointsND&, const double* x,
                           const double* tangent = nullptr);
  virtual bool IsTangentNull(const VekMathNxNFullMatrix& J);
  bool IsTangentNull(const double* firstRow);  // the first row of an n x n block, stored row by row

  // --- Tangents
  // The unit tangent times the orientation sign. 3 and a null vector where the Jacobian is rank deficient.
  virtual VekMathDiagnostic EvalTangent(const double* x, double* t);
  // Up to MaxNumTangents() unit vectors of n values, one a branch through x; none at an isolated point.
  virtual VekMathDiagnostic EvalSingularTangents(const double* x, double* tangents, int& n);
  virtual int MaxNumTangents() const;
  double EvalNormOfTangent(const double* x);  // length of the vectorial product of the Jacobian's rows
  void Orientation(const double* startTangent, const double* tangent);  // sets the sign that EvalTangent applies
  void Initialize(const double* x, const double* tangent);              // the "previous point" of the next solve

  // --- Settings
  virtual void SetEpsSol(double);  // residual below which a point is a solution; Epsg by default
  void SetScaleOption(const VekMathAttrScaleOption&);
  void SetLevel(int);  // stored
  void SetClient();    // stored
  virtual void SetSingularSystem(
      VekMathSystem* owned);              // its roots are the singular points near a track; null clears it
  VekMathSystem* DetachSingularSystem();  // the caller owns it again

  int GetNumberOfUnknowns() const { return dimension_; }
  const VekTolerance& GetTolerance() const { return *tolerance_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_; }

 protected:
  // --- Hooks of equations
  // One march in one direction. Every entry goes through it, once a direction and once a continuation, so that
  // equations can orient constraint signs at the start; they then call this one.
  virtual VekMathDiagnostic Run(const VekMathIntervalND&, const double* start, const double* direction,
                                VekMathSetOfPointsND& track);
  // The longest step allowed from x along the unit tangent.
  virtual double EvalStep(double minStep, double maxStep, const double* x, const double* tangent);
  // The last word on a step from x1 to x2. False: it is tried again with half the length, down to the smallest step.
  virtual bool ValidateNextPoint(const double* x1, const double* x2, const double* T1, const double* T2);
  // May improve the predicted point for a step of length h from x along the unit tangent. By default nothing.
  virtual void AdvancedPrediction(const double* x, const double* tangent, double h, double* predicted);
  // Called at a singular point that the march met. 2: the hook turned the march round (it negated `tangent` and the
  // orientation sign): go on from x. 3, or stop = 1: end here. Else the march does what its attributes say.
  virtual int ManageSingularity(const VekMathIntervalND&, double* x, double* tangent, int i, double d1, int& stop,
                                double d2, VekMathSetOfPointsND& track);
  // The point between xa and xc where the constraint vanishes, xb between them. -1: none.
  virtual int FindConstraintChangeOfSign(const VekMathIntervalND&, const double* xa, double ga, const double* xb,
                                         double gb, const double* xc, double gc, double* x, double& g);
  virtual int FindConstraintChangeOfSign(const VekMathIntervalND&, const double* xa, double ga, const double* xc,
                                         double gc, double* x, double& g);
  virtual bool IsConstraintPointOK(const double* x);  // accepts a constraint's zero as an end
  // Drops parallel and opposite ones among n tangents, keeps the first of them; m is the number that is left.
  virtual void RemoveDuplicateTangents(int n, double* tangents, int& m);
  // The tangent before it is made unit, with its reference length; weight < 0: undefined.
  virtual void EvalTangentField(const double* x, double* t, double& weight);
  // Length of the vectorial product of the Jacobian's rows and product of the rows' lengths, for the rank test. Both
  // hold the values of the whole Jacobian (jacobian_) on entry; an equation may restrict them to a part of it.
  virtual void ComputePseudoNorm(double& productNorm, double& matrixNorm);
  static double ComputeMatrixNorm(const VekMathNxNFullMatrix& J, int n);  // product of the lengths of rows 0 to n - 2
  static void VectorialProduct(const VekMathNxNFullMatrix& J, int n, double* product);  // orthogonal to these rows

  // The constraints that a march watches one by one; by default the one of EvalConstraint.
  virtual int GetNumberOfWatchedConstraints() const;
  virtual void EvalWatchedConstraint(int i, const double* x, double& g);

  // Unknowns are never scaled: these copy their input. Input and output may be the same.
  void UnScaleX(const double* x, double* model) const;
  void ScaleFx(const double* f, double* scaled) const;
  void ScaleJacobianFX(const VekMathNxNFullMatrix& J, VekMathNxNFullMatrix& scaled) const;
  virtual void ScaleGx(double g, double& scaled) const;
  virtual void ScaleJacobianGX(const double* gradient, double* scaled) const;
  void ComputeScaledDomain(const VekMathIntervalND& domain, VekMathIntervalND& scaled) const;

  // The constraints that ended the last march, and those at the two ends of track `sol`.
  void GetConstraintsOfLastMarch(VekMathSetOfLongs&) const;
  void GetConstraintsOfSol(int sol, bool atEnd, VekMathSetOfLongs&) const;

  // --- State that equations read or set
  VekSoftwareConfiguration* configuration_;
  const VekTolerance* tolerance_;
  int dimension_;
  short level_ = 0;
  double orientation_ = 1;  // sign that EvalTangent applies
  int singular_ = 0;        // both set by each EvalTangent
  int nearSingular_ = 0;
  double epsSol_;
  double scales_[kMaxUnknowns];              // of the unknowns: always 1
  int isScaled_ = 0;                         // always 0
  int onBound_[kMaxUnknowns] = {};           // unknowns that the march holds on their bound
  VekMathSystem* singularSystem_ = nullptr;  // owned
  int stepAtBorder_ = 1;                     // these three are stored only: the sound behaviour is always on
  int borderSingularity_ = 1;
  int scaledModel_ = 0;
  double previousPoint_[kMaxUnknowns] = {};  // of the march under way, with the constraint's value there
  double currentPoint_[kMaxUnknowns] = {};
  double previousConstraint_ = 0;
  double currentConstraint_ = 0;
  std::unique_ptr<VekMathNxNFullMatrix> jacobian_;  // of the last tangent

 private:
  friend class VekMathMarcher;
  friend class VekMathTrackBuilder;
  double MeasureRank(const double* vectorialProduct);
  void NarrowToConstraint(double* at, double& g, const double* beyond, double gBeyond);
  struct State;
  bool IsGradientLost(const double* x, const double* t, const VekMathNxNFullMatrix& J);
  // False at singular points, also where EvalTangent returns noise. J, when given, belongs to x.
  bool HasTangent(const double* x, double* t, const VekMathNxNFullMatrix* J = nullptr);
  // At a singular point x: t, the direction of a march there, becomes the tangent of the branch that it belongs to.
  void TakeBranchTangent(const double* x, double* t);
  bool Prepare(const VekMathIntervalND& domain, const VekMathAttrList* attributes);
  VekMathDiagnostic SolveFromStarts(const VekMathIntervalND& domain, int& nbTracks, int room, int nbStarts,
                                    const VekMathSetOfPointsND& starts, VekMathSetOfPointsNDWithVectors**& tracks,
                                    const VekMathAttrList* attributes);
  std::unique_ptr<State> state_;
  double differenceScale_;  // length over which the equations are expected to change
};
