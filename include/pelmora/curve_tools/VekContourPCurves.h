#pragma once

#include <memory>
#include <vector>

#include "VekIsoParameter.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekTolerance;

// Chains loose curves of a parameter space and finds the closed chains.
//
// A curve is a row of points with two pairs of parameters each, (u, v) on each of two surfaces. Curves may come in any
// order and sense: one that runs on from the end of a chain joins it, one between two chains makes them one, and one
// that leads from an end of a chain to the other closes it. Ends meet when both pairs agree. A curve that is there
// already is dropped. Chains and curves count from 0.
class PELMORA_EXPORT VekContourPCurves : public VekOzmVirtual {
 public:
  VekContourPCurves(VekSoftwareConfiguration* configuration, double distance);  // within which ends meet
  explicit VekContourPCurves(const VekTolerance& tolerance);                    // within a length that counts
  VekContourPCurves(const VekContourPCurves& other);                            // with copies of its curves
  VekContourPCurves& operator=(const VekContourPCurves& other);
  ~VekContourPCurves() override;

  void Insert(const VekMathSetOfPointsNDTwoTangents* curve);  // a copy; null is a null fault
  void Reset();

  int GetNumberOfConnexComponents() const { return static_cast<int>(chains_.size()); }
  int GetNumberOfPCurves() const;
  int GetComponentSize(int component) const { return static_cast<int>(Get(component).curves.size()); }
  int IsClosed(int component) const { return Get(component).isClosed; }
  void SetOpened(int component) { chains_[static_cast<size_t>(component)].isClosed = 0; }  // may then be joined again
  // The curves of a chain in its order, each with +1 where the chain runs along it and -1 where it runs backwards. Both
  // arrays are the contour's and last until it changes.
  VekMathSetOfPointsNDTwoTangents** GetList(int component, int& size, short** orientations = nullptr) const;
  VekMathSetOfPointsNDTwoTangents* GetPCurve(int i) const;  // over all chains; null for any other number

 private:
  struct Chain {
    std::vector<VekMathSetOfPointsNDTwoTangents*> curves;  // owned by the contour
    std::vector<short> orientations;
    int isClosed = 0;
    const double* GetStart() const;
    const double* GetEnd() const;
    void Reverse();
    void Add(Chain&& other, bool atEnd);
  };
  const Chain& Get(int component) const { return chains_[static_cast<size_t>(component)]; }
  bool Meet(const double* a, const double* b) const;
  bool IsSame(const VekMathSetOfPointsNDTwoTangents& a, const VekMathSetOfPointsNDTwoTangents& b) const;

  VekConfigurationRef configuration_;
  double distance_;
  std::vector<Chain> chains_;
};

// Whether such a curve runs along lines of constant parameter. Returns how many of its four parameters are constant,
// two at most, and reports for each the kind of line, the place where its pair starts (0 or 2), and whether the other
// parameter of the pair increases.
PELMORA_EXPORT int IsAnIsopar(const VekMathSetOfPointsNDTwoTangents* curve, VekIsoParameter iso[2], int pairStart[2],
                              int increasing[2], const VekTolerance& tolerance);
