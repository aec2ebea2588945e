#pragma once

#include <memory>

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekCrvParam;
class VekEdgeCurve;
class VekGeoQBRScaleManager;
class VekMathSetOfLongs;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;
class VekSurLimits;
class VekSurParam;
class VekSurSurTgResultCurve;
struct VekSurSurTgState;

// The intersection of two surfaces that touch, or nearly so, along a contact that is known roughly: by a guide on each
// surface, and by starting points on it, which are called inits here.
//
// Along the guides the surfaces may be tangent or cross, in turn; one curve follows them all along, as exactly as the
// surfaces determine it. It runs from init to init. An end without one is the end of the guides where the surfaces are
// tangent, which takes an init there, and the border of a surface where they cross. Inits beyond the guides' ends give
// a curve each there, or lengthen the main one. At singular inits on the guides the curve is cut.
//
// Set tolerances first, then options, then inits; run once; then read the edges. HasPossibleSolution is false after a
// run without valid inits, or without a contact beside the guides.
class PELMORA_EXPORT VekIntersectionSurSurTg : public VekGeoOperator {
 public:
  enum VekSurSurTgResultCurveType {
    MainEdgeOutStart = 0,  // before the guides
    MainEdgeOutEnd,        // beyond them
    MainEdge,
    MainEdgeMulti1,  // the first of two along the guides
    MainEdgeMulti2
  };

  // The second guide runs against the first when the orientation is -1.
  VekIntersectionSurSurTg(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* first,
                          VekSurface* second, const VekPCurve* guide1, const VekPCurve* guide2,
                          const VekSurLimits& limits1, const VekSurLimits& limits2, const VekCrvLimits& guideLimits1,
                          const VekCrvLimits& guideLimits2, short orientation);
  ~VekIntersectionSurSurTg() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // --- Options
  void SetInputTol(double tolerance);    // of guides and inits; also sets the next one
  void SetQualityTol(double tolerance);  // the widest gap of a result
  void SetThreshold(double sine);        // between the normals, from which on the surfaces cross; 0.005
  void SetExtrapolation(bool on);        // the curve may leave the limits of the surfaces, inside their definition
  void SetExtrapolationValue(double length);
  void SetReconverge(bool on);  // inner inits may be moved by the input tolerance
  // 1: only between two inits; 2: one will do at either end.
  void SetRelimitMode(short mode);
  void SetRespectShapeOut(bool on);    // tangent stretches beyond the guides never lengthen the main curve
  void SetCheckSurfsOverlap(bool on);  // on by default: inits must lie on both surfaces
  void SetArtificialIndices(const short indices[2]);  // inits that the caller has added; -1: none
  void MayTryAgain(bool on);                          // a curve that leaves a surface and comes back gives two

  // --- Inits, in one of two forms that must not be mixed: one at each end of the guides (0 start, 1 end) ...
  void SetInit(short end, const VekSurParam& onFirst, const VekSurParam& onSecond);
  void SetInitType(short end, short type);  // 0: there is one
  // ... or any number of them. `guidePosition`: 0 at the start of the guides, 1 at their end, -1 elsewhere. `kind`: -1
  // and 1 at the start and end, -2 and 2 beyond them, 0 a singular point on the guides, 3 any other. Those from -1 to 1
  // know their parameters on the guides. Returns the number of the init.
  short SetInit(const VekSurParam& onFirst, const VekSurParam& onSecond, short guidePosition, short kind,
                const VekCrvParam& onGuide1, const VekCrvParam& onGuide2);
  // Before SetInit: moves an init onto the intersection. Returns a sum of 1 valid, 2 moved, 4 off it, 8 tangent where
  // the guides end on a crossing.
  int CheckAndReconvergeInit(VekSurParam& onFirst, VekSurParam& onSecond, short guidePosition, short force);
  int CheckAndReconvergeInit(short end, short isMissing, VekSurParam& onFirst, VekSurParam& onSecond);

  // 1 where the surfaces cross at an end of the guides, 0 where they are tangent. `value`: the sine above the
  // threshold.
  short SmoothSharpStatus(short end) const;
  short SmoothSharpStatus(short end, double& value) const;

  // --- Results
  bool HasPossibleSolution() const;
  void BeginningEdge();
  bool NextEdge();
  VekSurSurTgResultCurve* GetResultCurve(bool keep);  // the current one; with `keep` it becomes the caller's
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end);  // of the main curve, or null
  void GetAllInitsCrossed(VekMathSetOfLongs& inits, VekMathSetOfLongs& alongTheCurve);

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale);

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

 private:
  int ValidateInit(VekSurParam params[2], short guidePosition, bool isMoved, bool isForced, int& status);
  bool ValidateInputs();
  short SmoothSharpStatus(const VekSurParam params[2], double threshold) const;

  std::unique_ptr<VekSurSurTgState> state_;  // never null
};
