#pragma once

#include <functional>
#include <vector>

#include "VekLists.h"
#include "VekRawColl.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"

// One kind of optimum of the distance from a point to a curve within limits: the least, the greatest, or all local
// ones, corners of the curve included.
//
// An end of the limits counts as a local optimum where the curve is perpendicular to the line from the point, and
// always when no other place is better; of two equally good ends both are returned. Nothing beyond the maximum distance
// is returned.
class PELMORA_EXPORT VekDistanceMinMaxPtCrv : public VekDistanceMinPtCrvCx2 {
 public:
  enum Mode { GlobalMinimum = 0, GlobalMaximum = 1, LocalMinima = 2, LocalMaxima = 3, LocalExtrema = 4 };
  enum Nature { IsGlobalMinimum = 1, IsLocalMinimum = 2, IsLocalMaximum = 3, IsGlobalMaximum = 4 };

  VekDistanceMinMaxPtCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekCurve* curve, const VekCrvLimits& limits, unsigned mode);
  // On the first form of a NURBS given as plain data, which is borrowed.
  VekDistanceMinMaxPtCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekMathNurbsMultiForm* multiForm, unsigned mode);

  // Each list is emptied first. Minima come before maxima, the least of them first.
  void GetDistances(VekRawColldouble& distances) const;
  void GetExtremumTypes(VekRawCollint& types) const;        // of Nature
  void GetParams(VekListPtrVekCrvParam& params) const;      // deletes the old ones; the new ones are the caller's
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
  // 1 when nothing was found, except for local minima or maxima alone: 0 then.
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
