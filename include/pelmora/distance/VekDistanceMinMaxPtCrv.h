#pragma once

#include <functional>
#include <vector>

#include "VekLists.h"
#include "VekRawColl.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"

// Finds extreme distances between a point and a limited curve, corners of the curve included: the least one, the
// greatest one, or all local ones, as the mode says.
//
// An end of the limits is a local extremum when the curve is perpendicular there to the line from the point, and also
// when no other place is better. If both ends are equally good, both are returned. Places beyond the maximum distance
// are not returned.
class PELMORA_EXPORT VekDistanceMinMaxPtCrv : public VekDistanceMinPtCrvCx2 {
 public:
  enum Mode { GlobalMinimum = 0, GlobalMaximum = 1, LocalMinima = 2, LocalMaxima = 3, LocalExtrema = 4 };
  enum Nature { IsGlobalMinimum = 1, IsLocalMinimum = 2, IsLocalMaximum = 3, IsGlobalMaximum = 4 };

  VekDistanceMinMaxPtCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekCurve* curve, const VekCrvLimits& limits, unsigned mode);
  // Uses the first form of a multi-form, which is borrowed.
  VekDistanceMinMaxPtCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekMathNurbsMultiForm* multiForm, unsigned mode);

  // Each list is emptied first. Minima come before maxima, and each kind in increasing order.
  void GetDistances(VekRawColldouble& distances) const;
  void GetExtremumTypes(VekRawCollint& types) const;    // of Nature
  void GetParams(VekListPtrVekCrvParam& params) const;  // deletes the old parameters; the caller deletes the new ones
  void GetParamValues(VekRawColldouble& parameters) const;  // global values, of a multi-form too
  using VekDistanceMinPtCrvCx2::GetParam;  // as GetDistance: of the best place of the last kind that was searched

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  // Returns 1 when nothing was found, but always 0 in the modes for local minima and for local maxima.
  int RunOperator() override;
  int RunCircle(const VekMathCircle* circle, const VekMathPoint& atLow, const VekMathPoint& atHigh) override;
  int RunLine(const VekMathLine* line, const VekMathPoint& atLow, const VekMathPoint& atHigh) override;
  int InitMultiFormBound(VekMathAttrDoubleValue& limit, VekMathAttrList& attributes) override;
  int ChooseExtremumKind(VekMathAttrString& absolute, VekMathAttrString& interior,
                         VekMathAttrList& attributes) override;
  int MinimizeOnMultiFormArc(int arc, const VekMathFunctionX* distance, const VekMathInterval& interval,
                             VekMathSetOfPointsND& points, const VekMathAttrList* attributes) override;
  int IsArcCandidate(int arc, bool& isCandidate) override;
  int MinimizeOnArcs(int lowArc, int highArc, int arc, VekMathSetOfPointsND& points,
                     const VekMathAttrList* attributes) override;
  void PassArcs(const VekCrvParam& low, const VekCrvParam& high, int sense) override;
  int RunWithInit(const VekMathPoint& atLow, const VekMathPoint& atHigh) override;
  int InitBestFromEnds(const VekMathPoint& atLow, const VekMathPoint& atHigh, VekMathAttrDoubleValue& limit,
                       VekMathAttrList& attributes) override;

 private:
  struct Solution {
    double distance = 0;
    VekCrvParam param;  // on a curve
    double value = 0;   // global
    int nature = 0;
    VekMathPoint point;  // as recorded; set for records only
  };
  struct Record;
  using Place = std::function<Solution(double local)>;

  bool IsGlobal() const { return mode_ == GlobalMinimum || mode_ == GlobalMaximum; }
  void Search(bool isMinimum);
  void SetEnds(const Solution& low, const Solution& high);
  void SearchPiece(const VekMathFunctionX& squareDistance, const VekMathInterval& piece, VekMathSetOfPointsND& points,
                   const VekMathAttrList* attributes, const Place& place);
  void AddLocal();
  void TakeBest(const Solution& best);
  Solution At(const VekCrvParam& param, double squareDistance) const;
  VekMathPoint GetPlace(const Solution& solution) const;
  void TellSolutions(VekOzmOutput& out, unsigned mode, const std::vector<Solution>& solutions) const;

  const unsigned mode_;
  std::vector<Solution> solutions_;

  // --- Of one search
  bool isMinimum_ = true, isClosedForm_ = false, isFirstPiece_ = true;
  Solution ends_[2];
  std::vector<Solution> inner_;  // along the curve
  // A place between two pieces that is an optimum as seen from the piece before; `isSure`: whatever comes after.
  bool isWaiting_ = false, isSure_ = false;
  Solution waiting_;
};
