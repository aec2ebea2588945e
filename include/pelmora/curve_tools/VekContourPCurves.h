#pragma once

#include <memory>
#include <vector>

#include "VekIsoParameter.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekOzmVirtual.h"
#include "VekPlacesInSpace.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekTolerance;

// Joins loose curves into chains, and finds the closed chains.
//
// A curve is a sequence of points, each with (u, v) on two surfaces. Curves may come in any order and direction. A
// curve that starts or ends where a chain ends is added to it, a curve between two chains joins them, and a curve
// between both ends of a chain closes it. Ends meet when their parameters agree on both surfaces. A curve that was
// added before is ignored. Chains and curves count from 0.
class PELMORA_EXPORT VekContourPCurves : public VekOzmVirtual {
 public:
  VekContourPCurves(VekSoftwareConfiguration* configuration, double distance);  // up to which ends meet; in parameters
  explicit VekContourPCurves(const VekTolerance& tolerance);  // ends meet within the least length that matters
  VekContourPCurves(const VekContourPCurves& other);          // copies the curves, too
  VekContourPCurves& operator=(const VekContourPCurves& other);
  ~VekContourPCurves() override;

  void Insert(const VekMathSetOfPointsNDTwoTangents* curve);  // copies the curve; reports a null pointer
  void Reset();

  int GetNumberOfConnexComponents() const { return static_cast<int>(chains_.size()); }
  int GetNumberOfPCurves() const;
  int GetComponentSize(int component) const { return static_cast<int>(Get(component).curves.size()); }
  int IsClosed(int component) const { return Get(component).isClosed; }
  void SetOpened(int component) { const_cast<Chain&>(Get(component)).isClosed = 0; }  // it can then be continued
  // Returns the curves of a chain in its order, with orientation 1 where the chain runs along the curve and -1 where it
  // runs against it. Both arrays belong to this object and are valid until it changes.
  VekMathSetOfPointsNDTwoTangents** GetList(int component, int& size, short** orientations = nullptr) const;
  VekMathSetOfPointsNDTwoTangents* GetPCurve(int i) const;  // over all chains; null for other numbers

 private:
  struct Chain {
    std::vector<VekMathSetOfPointsNDTwoTangents*> curves;  // owned by the contour
    std::vector<short> orientations;
    int isClosed = 0;
    int number = 0;  // kept as long as it lives; chains stand in the order of their numbers
    const double* GetStart() const;
    const double* GetEnd() const;
    void Reverse();
    void Add(Chain&& other, bool atEnd);
  };
  const Chain& Get(int component) const;  // raises an input error for other numbers
  bool Meet(const double* a, const double* b) const;
  bool IsKnown(const VekMathSetOfPointsNDTwoTangents& curve) const;
  std::vector<int> FindChainsNear(const double* first, const double* last) const;  // in their order, and perhaps others
  void Remember(const VekMathSetOfPointsNDTwoTangents* curve);
  void RememberEnds(const Chain& chain);
  bool IsSame(const VekMathSetOfPointsNDTwoTangents& a, const VekMathSetOfPointsNDTwoTangents& b) const;

  VekConfigurationRef configuration_;
  double distance_;
  std::vector<Chain> chains_;
  // Where curves start, and where chains end or have ended: new ones are compared with those nearby only.
  VekPlacesInSpace starts_, ends_;
  std::vector<const VekMathSetOfPointsNDTwoTangents*> curvesAtStarts_;
  std::vector<int> chainsAtEnds_;  // their numbers
};

// Returns how many of the four parameters are constant along such a curve, two at most. For each constant one it gives
// the kind of line (`iso`), the index at which its pair (u, v) starts, 0 or 2, and whether the other parameter of that
// pair increases.
PELMORA_EXPORT int IsAnIsopar(const VekMathSetOfPointsNDTwoTangents* curve, VekIsoParameter iso[2], int pairStart[2],
                              int increasing[2], const VekTolerance& tolerance);
