#pragma once

#include <cmath>
#include <functional>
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
// An equation derives from it, supplies Eval and preferably EvalJacobian, and may add a constraint (a march ends where
// it becomes negative) and refine the hooks below. A march starts at a point on or near a solution and walks along the
// tangent until it leaves the domain, closes, or meets a constraint's zero, an end point or a singular point.
// GetDiagnostic reports which; the return value only reports whether there is a track.
//
// Every point but a given start is corrected to rounding. Ends land exactly: on a border the coordinate equals the
// bound bit by bit, a closed track ends with its first point, an end point is met bit by bit.
//
// Unknowns are never scaled and never periodic. It borrows its configuration and tolerance, and owns the singular
// system that it gets. Use an instance in one thread at a time.
class PELMORA_EXPORT VekMathImplicitSystem : public VekOzmVirtual {
 public:
  static constexpr int kMaxUnknowns = 10;

  VekMathImplicitSystem(VekSoftwareConfiguration*, int nbUnknowns, const VekTolerance&,
                        const VekMathAttrList* = nullptr);
  ~VekMathImplicitSystem() override;
  VekMathImplicitSystem(const VekMathImplicitSystem&) = delete;
  VekMathImplicitSystem& operator=(const VekMathImplicitSystem&) = delete;

  // --- Marches. Tracks are emptied first. The result is VekMathOK for a track of two points or more,
  // VekMathInvalidDomain when the domain is null, inverted or of another dimension, VekMathIllConditionnedSystem when
  // the start lies in a continuum of solutions, otherwise VekMathNoConvergence.

  // Marches in one direction: along the tangent whose product with the given one is positive; null: as
  // EvalTangent. At a singular start it follows the given direction itself, so that a march can resume where
  // another one ended.
  virtual VekMathDiagnostic Solve(const VekMathIntervalND& domain, const double* start, const double* tangent,
                                  VekMathSetOfPointsND& track, const VekMathAttrList* = nullptr);
  // Marches both ways, and joins the halves to one track along the tangent. When a half ends at a singular point, the
  // march continues into a new branch: branch i + 1 begins where branch i ended. `branches` has room for `capacity`
  // sets on entry; it may be replaced (delete[], new[]). The caller owns the branches.
  virtual VekMathDiagnostic CleverSolve(const VekMathIntervalND& domain, int& nbBranches, int& capacity,
                                        const double* start, const double* tangent, VekMathSetOfPointsND**& branches,
                                        const VekMathAttrList* = nullptr);
  // Finds the tracks through all starts, each once, as CleverSolve does. `nbTracks` is the size of the array on entry,
  // and the number of tracks afterwards; unused entries are null. If the starts have vectors, these are the directions.
  // Track 0 never holds the start strictly inside when the start's track was cut at a singular point. Also returns 0
  // when nothing was found.
  virtual VekMathDiagnostic SolveMultipleSolutions(const VekMathIntervalND& domain, int& nbTracks, int nbStarts,
                                                   const VekMathSetOfPointsND& starts,
                                                   VekMathSetOfPointsNDWithVectors**& tracks,
                                                   const VekMathAttrList* = nullptr);
  // Does the same, but appends to the `nbTracks` tracks that are already in the array, and continues their numbering.
  VekMathDiagnostic SolveMoreSolutions(const VekMathIntervalND& domain, int& nbTracks, int nbStarts,
                                       const VekMathSetOfPointsND& starts, VekMathSetOfPointsNDWithVectors**& tracks,
                                       const VekMathAttrList* = nullptr);
  virtual int GetDiagnostic() const;  // a VekMathMarchingDiagnostic
  // Whether a march of the last solve had to end although it still got on, as more points would fill the memory.
  // VekMathTooMuchPoints also tells of marches in regions full of solutions, which need no more.
  bool HasReachedMostPoints() const;
  // Gives the diagnostics at both ends of track i of the last solve.
  void GetStartEndDiagnosticsOfSol(int i, int& start, int& end) const;

  // Sets points that end a march. They are copied; an empty set removes them. With mode 0, a march ends at any of them
  // that equals a point of the curve (EqualPoints). Add 1: its tangent must also lie within 30 degrees of the march.
  // Add 2: points that are no roots are ignored, else they are tried.
  void SetEndPoints(const VekMathSetOfPointsND&, int mode);
  // The same for thousands of points. `getHeight` gives a number for each place: where EqualPoints holds, the numbers
  // differ by no more than `near`.
  void SetEndPoints(const VekMathSetOfPointsND&, int mode, const std::function<double(const double*)>& getHeight,
                    double near);
  int GetIndexEndPoint() const;  // the one that ended the last march, else -1
  void SetIndexEndPoint(int);

  // --- Local solves. They move x to a solution and return 0, or else to the best iterate inside the domain, whose
  // residual is not larger than that of the start. Solutions outside by at most Epsg are clamped and count as inside.

  // Solves f = 0 on the plane normal . x + offset = 0. The normal may have any length.
  virtual VekMathDiagnostic SolveOnHyperPlane(const VekMathIntervalND&, const double* normal, double offset, double* x,
                                              unsigned char flag = 0);
  // Does the same for distant starts: with damped steps, and with a plane that moves to its place step by step.
  virtual VekMathDiagnostic SolveSafeOnHyperPlane(const VekMathIntervalND&, const double* normal, double offset,
                                                  double* x, unsigned char flag = 0);
  // Solves f = 0 together with constraint = 0. Returns VekMathOutOfDomain when that place lies outside the domain;
  // `border` is then the bound that is crossed first: 2k for the low, 2k + 1 for the high bound of unknown k. Otherwise
  // `border` is -1.
  virtual VekMathDiagnostic SolveOnConstraint_Public(const VekMathIntervalND&, double* x, int& border);
  virtual VekMathDiagnostic SolveOnConstraint(const VekMathIntervalND&, double* x, unsigned char flag);
  // Finds the singular point nearest to x. y receives the unit direction of arrival.
  virtual VekMathDiagnostic SolveOnBifurcation(const VekMathIntervalND&, double* x, double* y, unsigned char flag);
  // Finds the nearest solution on a bound of the domain where the curve is singular or runs along that bound.
  virtual VekMathDiagnostic SolveOnBorderSingularity(const VekMathIntervalND&, double* x);
  virtual VekMathDiagnostic SolveOnBorderBifurcation(const VekMathIntervalND&, double tol, double* x,
                                                     bool alreadyScaled = false);
  // Computes the solution m on the plane through weight P0 + (1 - weight) P1 that is orthogonal to P1 - P0. `work` must
  // have room for n values. Returns 0 when solved.
  int ComputeMiddlePoint(const double* P0, const double* P1, double* m, double* work, const VekMathIntervalND&,
                         double weight);

  // --- Evaluation, supplied by the equation. f has n - 1 values; J is an n x n matrix whose rows 0 to n - 2 are
  // filled: the last row belongs to the solver.
  virtual void Eval(const double* x, double* f, VekMathNxNFullMatrix* J);  // by default the two following
  virtual void Eval(const double* x, double* f) = 0;
  virtual void EvalJacobian(const double* x, VekMathNxNFullMatrix* J);  // by default central differences
  virtual void EvalHessian(const double* x, double* H);  // n - 1 blocks of n x n, row by row; by default differences
  // The march stays where g >= 0; by default g is a positive constant. It is a length: what is below Epsg counts as 0
  // where a march begins. The gradient need not be exact.
  virtual void EvalConstraint(const double* x, double& g, double* gradient);
  virtual void EvalConstraint(const double* x, double& g);
  virtual void EvalConstraintJacobian(const double* x, double* gradient);

  // --- Tests
  // Tells them what units of the unknowns are worth in length. The next solve replaces this by its own attributes.
  void SetLengths(const double* lengths);
  virtual bool IsNull(const double* x, double& norm);
  // The only test by which a point is accepted as a solution. `norm` receives |f|^2, or 0 below SquareMinLength, and is
  // compared with the squared solving epsilon, times (1 + |J|^2) when J is given.
  virtual bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J);
  // The rounding error of the equations' values at the last place; smaller residuals are noise. 0 when it is
  // unknown.
  virtual double GetRounding() const { return 0; }
  virtual bool IsRoot(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J);  // polishing test
  virtual bool IsRootSpecific(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J);
  virtual bool EqualPoints(const double* p, const double* q);  // by default |p - q| <= Epsg
  virtual int IsSingularPoint(const double* x);                // by default by the rank of the Jacobian
  // The residual up to which a singular place on the way is a crossing. Where it is larger, branches pass each other.
  virtual double GetCrossingResidual() const { return HUGE_VAL; }
  // Whether x lies on the polyline and, when a tangent is given, the segment there is parallel to it within 10 degrees.
  virtual int IsContaining(const VekMathIntervalND&, const VekMathSetOfPointsND&, const double* x,
                           const double* tangent = nullptr);
  virtual bool IsTangentNull(const VekMathNxNFullMatrix& J);
  bool IsTangentNull(const double* firstRow);  // the first row of an n x n block, stored row by row

  // --- Tangents
  // The unit tangent times the orientation sign. Returns 3 and a null vector where the Jacobian is rank deficient.
  virtual VekMathDiagnostic EvalTangent(const double* x, double* t);
  // Gives up to MaxNumTangents() unit vectors of n values: one for each branch through x, none at an isolated point.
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
  // Marches once in one direction. All solves call it, once for each direction and each continuation. Equations can
  // override it to orient the signs of constraints at the start, and then call this one.
  virtual VekMathDiagnostic Run(const VekMathIntervalND&, const double* start, const double* direction,
                                VekMathSetOfPointsND& track);
  // The longest step allowed from x along the unit tangent.
  virtual double EvalStep(double minStep, double maxStep, const double* x, const double* tangent);
  // Returns whether a step from x1 to x2 is accepted. If not, it is tried again with half the length.
  virtual bool ValidateNextPoint(const double* x1, const double* x2, const double* T1, const double* T2);
  // May improve the predicted point for a step of length h from x along the unit tangent. By default nothing.
  virtual void AdvancedPrediction(const double* x, const double* tangent, double h, double* predicted);
  // Called at a singular point. Returns 2 after it has reversed the march (`tangent` and the orientation sign), which
  // goes on from x; 3, or stop = 1, to end the march; any other value to let the attributes decide.
  virtual int ManageSingularity(const VekMathIntervalND&, double* x, double* tangent, int i, double d1, int& stop,
                                double d2, VekMathSetOfPointsND& track);
  // Finds the point between xa and xc where the constraint vanishes; xb lies between them. -1 without one.
  virtual int FindConstraintChangeOfSign(const VekMathIntervalND&, const double* xa, double ga, const double* xb,
                                         double gb, const double* xc, double gc, double* x, double& g);
  virtual int FindConstraintChangeOfSign(const VekMathIntervalND&, const double* xa, double ga, const double* xc,
                                         double gc, double* x, double& g);
  virtual bool IsConstraintPointOK(const double* x);  // accepts a constraint's zero as an end
  // Removes tangents that are parallel or opposite to an earlier one. m is the number of the remaining ones.
  virtual void RemoveDuplicateTangents(int n, double* tangents, int& m);
  // Computes the tangent before it is normalized, and its reference length. A negative `weight` means undefined.
  virtual void EvalTangentField(const double* x, double* t, double& weight);
  // For the rank test: the length of the vectorial product of the Jacobian's rows, and the product of the rows'
  // lengths. On entry both are those of the whole Jacobian (jacobian_); an equation may restrict them to a part of it.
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
  // Returns false at singular points, also where EvalTangent would return noise. J, when given, must belong to x.
  bool HasTangent(const double* x, double* t, const VekMathNxNFullMatrix* J = nullptr);
  // At a singular point x, replaces t, the direction of a march, by the tangent of its branch.
  void TakeBranchTangent(const double* x, double* t);
  bool Prepare(const VekMathIntervalND& domain, const VekMathAttrList* attributes);
  VekMathDiagnostic SolveFromStarts(const VekMathIntervalND& domain, int& nbTracks, int room, int nbStarts,
                                    const VekMathSetOfPointsND& starts, VekMathSetOfPointsNDWithVectors**& tracks,
                                    const VekMathAttrList* attributes);
  std::unique_ptr<State> state_;
  double differenceScale_;  // length over which the equations are expected to change
};
