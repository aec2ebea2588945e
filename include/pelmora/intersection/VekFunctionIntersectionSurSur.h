#pragma once

#include <algorithm>
#include <cmath>

#include "VekMathImplicitSystem.h"

class VekMathFunctionXY;
class VekMathIntervalND;
class VekMathVector;
class VekMathVector2D;
class VekPassedPatches;

// The intersection of two surfaces as a system to be marched: S1(u1, v1) - S2(u2, v2) = 0 in the unknowns
// (u1, v1, u2, v2).
//
// A place is a solution when the gap in space is small, whatever the speed of the parameters. Where the surfaces touch,
// the branches' tangents follow from second derivatives, or from third ones if these agree. Borrows the two triples of
// coordinate functions.
class PELMORA_EXPORT VekFunctionIntersectionSurSur : public VekMathImplicitSystem {
 public:
  enum VekSurSurSingularPointType {
    Unclassified = -1,
    Regular = 0,
    Isolated,  // the surfaces touch in this point alone
    OneTangent,
    TwoTangents,
    ThreeTangents,
    HigherOrder  // they agree to the third order
  };
  enum VekIntSurSurSingularSystemType { SpecialPoints = 0, ConeApex = 1 };

  // Two places within `equalPoints` in space are one. A gap up to `epsSol` makes a solution; 0: the least length of the
  // model.
  VekFunctionIntersectionSurSur(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const first[3],
                                const VekMathFunctionXY* const second[3], double equalPoints, double epsSol,
                                const VekTolerance& tolerance);

  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  void EvalHessian(const double* x, double* H) override;
  bool IsNull(const double* x, double& norm) override;
  bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;
  double GetRounding() const override;
  // The equations also compute with numbers of this size, such as the centre of a large ball, which no point shows.
  void NoteCoordinate(double value) { farthest_ = std::max(farthest_, std::fabs(value)); }
  bool EqualPoints(const double* x, const double* y) override;
  int IsSingularPoint(const double* x) override;
  // The same by the products Su x Sv of both surfaces; one of nearly no length has no direction.
  int IsSingularPoint(const VekMathVector& firstNormal, const VekMathVector& secondNormal) const;
  int MaxNumTangents() const override { return 3; }
  VekMathDiagnostic EvalSingularTangents(const double* x, double* tangents, int& n) override;
  // Refuses a step that passes over a patch in which the curve turns aside.
  bool ValidateNextPoint(const double* x1, const double* x2, const double* T1, const double* T2) override;

  // The tangents at any place: one where it is regular.
  VekMathDiagnostic EvalTangents(const double* x, int& n, double* tangents, int forceSingular = 0);
  // Of the last call that asked for tangents.
  int GetLastSingularPointClassification() const { return classification_; }
  int IsInSingularNeighbourhood(const double* x);  // whether the surfaces nearly touch there: by a fixed angle
  void SetAngularTolForIsSingular(double sine);    // between the normals, below which a place is singular
  double GetAngularTolForIsSingular() const { return singularSine_; }
  // Where the surfaces cross along one branch and only touch along another: whether that one has a tangent, too. Off by
  // default.
  void SetFindsContacts(bool on) { findsContacts_ = on; }
  // For callers that choose how tangents are found where the surfaces touch. There is one way, which gives each of them
  // once: these change no result.
  void SetRemoveDuplicateTangents(bool) {}
  bool GetRemoveDuplicateTangents() const { return true; }
  void SetSingularTangentBackup(bool) {}
  void SetUseBaseClassSingularTangentMethod(bool) {}
  // Lets marches find singular points. A cone's apex needs parameter units per radian and the direction of its axis.
  void BuildSingularSystem(VekIntSurSurSingularSystemType type, const double* value, const double* axis);
  void GetEquations(const VekMathFunctionXY* equations[6]) const;
  // Borrows the patches of the surfaces, which a march shall not overlook. None by default.
  void SetPatches(const VekPassedPatches* patches) { patches_ = patches; }
  const VekPassedPatches* GetPatches() const { return patches_; }
  // Borrows the range of the unknowns. With it, corners are told from poles however many control points are one there.
  void SetDomain(const VekMathIntervalND* domain) { domain_ = domain; }

  // How the surfaces meet around a place where they have a common normal, judged by the gap between them. Gaps up to
  // the resolution count as contact.
  enum VekSurSurMeeting {
    Apart,
    Touching,      // they come that near, in a point or along a curve, and don't cross
    CrossingHere,  // branches cross in the place
    CrossingBeside
  };
  // At a pole, where a surface has no normal, the curvatures are those of the place `beside` it.
  VekSurSurMeeting JudgeMeeting(const double* x, const double* beside = nullptr);
  // How far beside such a place they cross, in the direction in which they part fastest; 0 where they don't.
  double MeasureToCrossing(const double* x, const double* beside = nullptr);
  // Where the surfaces part far more slowly in one direction than across it, gives that one, and the difference of
  // their curvatures along it. 0 elsewhere.
  double EvalRidge(const double* x, double* tangent);

  // Where the surfaces touch: whether two branches cross there. With a tangent of one of them, also gives the second
  // derivatives of its parameters by its length in space.
  bool IsASaddlePoint(const double* x, const double* tangent = nullptr, double* curvature = nullptr);
  // How both surfaces bend along a direction of each parameter plane, towards the normal of the first one; 0 where
  // there is no normal.
  void ComputeCurvaturesAlongDirection(const double* x, const double* directions, double curvatures[2]);

  // Carries a tangent, or the second derivative of a curve, from one parameter plane to the other; `from` is 0 or 1.
  // False where the other surface has no normal.
  bool Transfer2DTangent(short from, const double* x, const VekMathVector2D& tangent, double other[2]);
  bool Transfer2DCurvature(short from, const double* x, const double* tangent, const VekMathVector2D& second,
                           double other[2]);
  // The same between a tangent in space and the unknowns. False where a surface has no normal.
  bool Compute4DTangentFrom3DTangent(const VekMathVector& tangent, const double* x, double* unitTangent);
  // The mean of the unit tangents on both surfaces, made unit. False where one of them stands still.
  bool Compute3DTangentFrom4DTangent(const double* x, const double* tangent, VekMathVector& unitTangent);
  // The same for one surface, 0 or 1, at its own parameters.
  bool Compute2DTangentFrom3DTangent(short side, const VekMathVector& tangent, const double* uv, double* duv);
  bool Compute3DTangentFrom2DTangent(short side, const double* uv, const double* duv, VekMathVector& tangent,
                                     bool normalize);
  // Neither the normals nor their product, along which the intersection runs, are made unit.
  void ComputeNormalsAnd3DTangent(const double* x, VekMathVector& firstNormal, VekMathVector& secondNormal,
                                  VekMathVector& tangent, VekMathVector& su1, VekMathVector& sv1, VekMathVector& su2,
                                  VekMathVector& sv2);
  // Which of up to three tangents runs most along the reference, either way; -1 for none. An aligned one lies within 60
  // degrees of it.
  short FindBestTangentIndex(const double* reference, const double* tangents, int n, bool& hasSameDirection,
                             bool mustBeAligned) const;

  static int ComputeIndexMaxAbsValue(short n, const double* values);  // of up to three; ties go to the later one
  static double ComputeScalarProductND(int n, const double* a, const double* b);

 private:
  struct Contact;
  struct Parting;
  double ComputeSine(const double* x, double* cosine = nullptr) const;  // between the normals; 0 where one vanishes
  VekMathVector EvalCuspEdge(int side, const double* x) const;
  bool ComputeIntersectionCurvature(const Contact& contact, const double* tangent, double* second) const;
  VekMathDiagnostic EvalContactTangents(const double* x, double* tangents, int& n);

  const VekMathFunctionXY* equations_[2][3];
  double squareEpsSol_, squareEqualPoints_;
  double singularSine_;
  double farthest_ = 0;  // coordinate that was used
  int classification_ = Unclassified;
  bool findsContacts_ = false;
  const VekPassedPatches* patches_ = nullptr;
  const VekMathIntervalND* domain_ = nullptr;
};
