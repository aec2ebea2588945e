#pragma once

#include "VekLaw.h"

// A quintic spline through points. Where first or second derivatives are not imposed they are those of the C2 cubic
// spline through the points, which has least energy; a closed law is periodic.
class PELMORA_EXPORT VekSplineLaw : public VekLaw {
 public:
  static constexpr unsigned kType = 0x15000002;
  int IsATypeOf(unsigned type) const override { return type == kType || VekLaw::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSplineLaw"; }
  static VekGeometry* Read(VekGeometryReader& in);
  VekSplineLaw(VekGeoFactory* holder, int n, const double* params, const double* values);

  void GetPoints(int& n, double*& params, double*& values) const;  // new arrays, the caller's to delete[]
  void GetOnePoint(int i, double& param, double& value) const;     // from 0
  int GetFirstDeriv(int i, double& d) const;                       // 0: free there; d is then the value it takes
  int GetSecondDeriv(int i, double& d) const;
  void SetOneParam(int i, double param);
  void SetFirstDeriv(int i, double d);
  void SetSecondDeriv(int i, double d);
  void SetClosed(int closed);
  int IsPeriodic() const override { return closed_; }
  VekLaw* CopyInto(VekGeoFactory* factory) const override;
  void ScaleParams(double f) override;  // derivatives follow
  void ScaleValues(double f) override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  std::vector<std::unique_ptr<VekMathFunctionX>> CreateArcs() const override;

 private:
  struct Node {
    double value, d1, d2;
    bool hasD1, hasD2;
  };
  Node& GetNode(int i);
  std::vector<Node> GetCompleteNodes() const;  // free derivatives filled in
  std::vector<Node> nodes_;                    // one a constraint
  int closed_ = 0;
};
