#pragma once

#include "VekConnectEdge.h"
#include "VekConnectEquation.h"

// The balls that touch two curves: (t1, t2, centre). With the arm a from the contact to the centre and the curve's unit
// tangent T its equations are (a^2 - r^2) / 2 r and a * T for each curve, all of them lengths.
//
// A ball that leaves an edge by rolling over it onto the face there no longer touches the edge alone: where its centre
// passes the normal plane of a face along the edge, the march ends.
class VekConstantFilletCrvCrvEquation : public VekConnectEquation {
 public:
  VekConstantFilletCrvCrvEquation(VekSoftwareConfiguration* configuration, const VekBlendSide* sides,
                                  const VekConnectEdge* edges, double radius, const VekTolerance& tolerance);

  void Eval(const double* x, double* f) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  int IsSingularPoint(const double* x) override;  // where the section is closed or a half turn
  void EvalConstraint(const double* x, double& g) override;
  void EvalConstraint(const double* x, double& g, double* gradient) override;

  void KeepSides(const double* x) override;  // of the faces
  bool IsOnKeptSides(const double* x) const override;
  bool IsOnWantedSide(const double* x) const override;  // that which the edges ask for
  // The faces in whose normal plane the centre stands: 16, 32 for those of the first edge, 64, 128 for the second's.
  int GetEndCode(const double* x) const override;
  // The same for a start whose contact on an edge was moved: there the ball also stands on the right side of the edge's
  // first face. The sides of the edges count with the first edge alone.
  bool CheckReportedInit(int moved, const double* x) const;

 protected:
  bool EvalBend(const double* x, const double* t, double* bend) const override;

 private:
  // How far the centre stands from the normal plane of a face along its edge; 0 without a face.
  double EvalDistanceAcross(int edge, int face, const double* x) const;
  bool EvalFaceNormal(int edge, int face, const double* x, VekMathVector& normal) const;  // false without a face

  const VekBlendSide sides_[2];
  const VekConnectEdge edges_[2];
  const double radius_;
  int keptSides_[2][2] = {};
};
