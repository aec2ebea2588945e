#pragma once

#include <memory>
#include <vector>

#include "VekLocked.h"
#include "VekMathPoint.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekKnotVector;
class VekMathAttrDoubleValue;
class VekMathAttrList;
class VekMathAttrString;
class VekMathCircle;
class VekMathFunctionX;
class VekMathInterval;
class VekMathLine;
class VekMathNurbsMultiForm;
class VekMathSetOfPointsND;
class VekTolerance;

// Solves lines and circles in closed form. On other curves, the ends and a few starts of arcs give a first distance.
// Then only arcs whose boxes are nearer than that are searched, the nearest first. Callers who already know a distance
// should set it as the maximum: a run then searches only for nearer places.
//
// The operator keeps the curve locked, and may be a local variable. The steps of a run are virtual, because the search
// for maxima and for local extrema replaces some of them.
class PELMORA_EXPORT VekDistanceMinPtCrvCx2 : public VekDistanceMinPtCrv {
 public:
  using VekDistanceMinPtCrv::GetParam;
  // Between the current limits of the curve.
  VekDistanceMinPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekCurve* curve);
  VekDistanceMinPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekCurve* curve, const VekCrvLimits& limits);
  // Uses the first form of a multi-form, which is borrowed.
  VekDistanceMinPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                         const VekMathNurbsMultiForm* multiForm);
  ~VekDistanceMinPtCrvCx2() override;

  double GetDistance() override;
  VekCrvParam GetParam() override { return param_; }
  VekPointOnCurve* GetPointOnCurve() override;
  double GetMultiFormParam() override { return multiFormParam_; }
  void SetLimits(const VekCrvLimits& limits) override;
  void SetPoint(const VekMathPoint& point) override;
  void SetMaxDistance(double distance) override { maxSquareDistance_ = distance * distance; }
  void SetPointWithInit(const VekMathPoint& point, const VekCrvParam& start) override;
  bool IsSolution() override { return isSolution_; }
  void SetMaxSqrDist(const double& squareDistance) { maxSquareDistance_ = squareDistance; }
  // The best squared distance of the last run, -1 before the first. When nothing was found below the maximum, it is
  // that of the nearer end.
  double GetSquareDistance() const { return squareDistance_; }

  const VekString* GetOperatorId() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;

  // --- The steps of a run. They return 0 when done, E_INVALIDARG for a missing argument or curve, E_FAIL for a state
  // they cannot work in.
  virtual int RunCircle(const VekMathCircle* circle, const VekMathPoint& atLow, const VekMathPoint& atHigh);
  virtual int RunLine(const VekMathLine* line, const VekMathPoint& atLow, const VekMathPoint& atHigh);
  // Computes a first distance for a multi-form, and adds it to the attributes as the limit of the search.
  virtual int InitMultiFormBound(VekMathAttrDoubleValue& limit, VekMathAttrList& attributes);
  // Adds the attribute that says which extrema are wanted: the best one, or all inner ones.
  virtual int ChooseExtremumKind(VekMathAttrString& absolute, VekMathAttrString& interior, VekMathAttrList& attributes);
  virtual int MinimizeOnMultiFormArc(int arc, const VekMathFunctionX* distance, const VekMathInterval& interval,
                                     VekMathSetOfPointsND& points, const VekMathAttrList* attributes);
  virtual int IsArcCandidate(int arc, bool& isCandidate);  // whether the arc may contain a better place
  // Searches one arc; `lowArc` and `highArc` are those of the limits.
  virtual int MinimizeOnArcs(int lowArc, int highArc, int arc, VekMathSetOfPointsND& points,
                             const VekMathAttrList* attributes);
  // Takes the results on a stretch of arcs along which the distance only grows (sense 1) or only shrinks (-1).
  virtual void PassArcs(const VekCrvParam& /*low*/, const VekCrvParam& /*high*/, int /*sense*/) {}
  // Returns E_FAIL when there is no start parameter, or when it leads to no result: the whole curve is then searched.
  virtual int RunWithInit(const VekMathPoint& atLow, const VekMathPoint& atHigh);
  virtual int InitBestFromEnds(const VekMathPoint& atLow, const VekMathPoint& atHigh, VekMathAttrDoubleValue& limit,
                               VekMathAttrList& attributes);
  virtual int UpdateLimitValue(VekMathAttrDoubleValue& limit);
  bool IsBeyondBound(double squareDistance) const;

  // The interval of local values that the limits leave of an arc; false when nothing is left.
  bool GetArcInterval(int arc, int lowArc, int highArc, double& low, double& high) const;
  // Divides an interval into pieces that can be searched as one, and returns their upper ends; the last is `high`.
  std::vector<double> GetPieceEnds(int arc, double low, double high) const;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

  VekLocked<const VekCurve> curve_;                   // locked; null when a multi-form was given
  const VekMathNurbsMultiForm* multiForm_ = nullptr;  // borrowed
  VekMathPoint point_;
  VekCrvParam low_, high_;              // limits on the curve
  bool hasNoRange_ = false;             // they are empty: nothing is found
  double startKnot_ = 0, endKnot_ = 0;  // limits on the multi-form
  double maxSquareDistance_;            // nothing farther is accepted
  double squareDistance_ = -1;
  VekCrvParam param_;  // the solution
  VekCrvParam start_;  // given by the caller, see initMode_
  double multiFormParam_ = 0;
  bool isSolution_ = false;
  unsigned initMode_ = 0;    // 1: from the start parameter
  bool isNarrowing_ = true;  // whether arcs may be left out as soon as the best one is known
  VekConfigurationRef configuration_;

 private:
  VekDistanceMinPtCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point);
  int RunOnMultiForm();
  bool IsAsNear(double square, const VekCrvParam& place) const;
  bool Accept(double squareDistance);  // whether it is the best so far; remembers it
  VekMathPoint GetPlace() const;       // of the solution parameter; the origin without a curve
  double GetLimit() const;
  void FindPatchCrossings(int arc, double low, double high, std::vector<double>& crossings) const;
  struct Piece {
    double low, high;
  };
  std::vector<Piece> FindNearPieces(int arc, double low, double high);
  const VekMathFunctionX* GetCoordinate(int arcRank, int c) const { return coordinates_[3 * arcRank + c].get(); }
  double GetBoundFrom(double former) const;
  int RunOnArcs(const VekMathPoint& atLow, const VekMathPoint& atHigh);
  int GetResult() const { return IsBeyondBound(squareDistance_) ? 1 : 0; }
  void TakeEnd(const VekMathPoint& atLow, const VekMathPoint& atHigh);  // the nearer end, the low one on a tie

  // The coordinates of a multi-form, three an arc: polynomials, or quotients that use them and the arc's weight.
  std::vector<std::unique_ptr<VekMathFunctionX>> parts_, coordinates_;
  int crowded_ = 0;  // runs that may meet many arcs, as one has before
  struct ManyPieces;
  std::unique_ptr<ManyPieces> manyPieces_;  // of an arc that was cut into many, for the next points
};
