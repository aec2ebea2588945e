#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VekConnectSupport.h"
#include "VekIPGMConnectTool.h"
#include "VekLocked.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmItfProtectedServices.h"
#include "pelmora/blend/VekConnect.h"

class VekConnectCutter;
struct VekConnectEdge;
class VekConnectTool;
class VekGeoQBRScaleManager;
class VekGeometryPack;
struct VekBlendArc;
struct VekBlendInput;
struct VekBlendKind;
struct VekBlendTrack;
struct VekConnectInput;
enum class VekBlendSupports;

// A tool that its owner has deleted is not given either.
inline bool VekIsGiven(const VekIPGMConnectTool* tool) {
  return VekOzmItfProtectedServices::GetHandledObject(tool) != nullptr;
}

// Base of the drivers, one for each combination of supports: keeps the supports, the tool and what callers set, owns
// the computer and the pieces, and hands the pieces out. A driver runs the computer and makes the pieces.
class VekConnectCx2 : public VekConnect {
 public:
  // An internal error when there is no such blend.
  VekConnectCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekIPGMConnectTool* tool,
                VekBlendSupports supports);
  ~VekConnectCx2() override;

  int GetNumberOfResults() const override { return static_cast<int>(pieces_.size()); }
  int GetNumberOfInits(short kind) const override;
  void Beginning() override { current_ = -1; }
  bool Next() override { return ++current_ < GetNumberOfResults(); }
  VekConnectPieceCx2* GetPiece() override;
  bool IsClosedResult() const override { return IsTurnedBack(current_); }
  int GetAdjacentResults(int& previous, int& next) const override;

  void SetSurfaceLimits(const VekSurLimits* first, const VekSurLimits* second) override;
  void SetSupportLimits(int support, const VekCrvLimits& limits) override;
  void SetSupportLimits(int support, const VekSurLimits& limits) override;
  void SetSupportOrientation(int support, int orientation) override;
  void SetSupportCrvOrientation(int support, int orientation) override;
  bool SetSpineLimits(const VekCrvParam& param, int side) override;
  void SetSpineOrientation(short orientation) override;
  void SetRelaxDomainForInits(bool on) override;
  void SetSupportMaxLimits(int support, const VekCrvLimits& limits) override;
  void SetSupportMaxLimits(int support, const VekSurLimits& limits) override;
  void SetUseMaxLimits(bool) override {}  // only sweeps are made there
  void MarkSupport(int support) override;
  // No blend depends on such points, and on boundaries only those between two surfaces.
  void AddSmoothLimitingPoint(int, VekPointOnEdgeCurve*, short) override {}
  void AddSmoothBoundary(int, VekPCurve*, const VekCrvLimits*, short, VekPCurve*, const VekCrvLimits*) override {}
  void AddSmoothBoundary(VekConnectSmoothBoundaryData* owned) override;
  void SetStartingPoints(const VekMathSetOfPointsND* points, VekIntersectionSign sign, bool creationFlag) override;
  void SetPointingPoint(const double* point) override;
  bool HasPointingDeformation() const override;
  short SetCommonCurve(VekCurve* curve, const VekCrvParam* middle, const short* sides) override;
  void SetCommonCurves(int n12, int n23, VekEdgeCurve* const* curves12, VekEdgeCurve* const* curves23,
                       const VekCrvLimits* limits12, const VekCrvLimits* limits23) override;
  void SetSupportIndexTable(const int* indices) override;
  void SetPreviousSupportDimensionTable(const int*) override {}
  void GetSupportIndex(int position, int& index) const override;
  void GetSupportPosition(int index, int& position) const override;
  bool ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                  const VekCrvLimits* limits) override;
  void SetInitSignature(int) override {}
  void DoResearchInitLoop(bool on) override { researchLoop_ = on; }
  bool AreSupportsCanonical() const override;
  // For operators that work on two blends at once and change their pieces.
  std::vector<std::unique_ptr<VekConnectPieceCx2>>& GetPieces() { return pieces_; }
  VekConnectComputer* CreateComputer() override;  // null when nothing can be blended; the driver's
  int BuildPieces() override;
  void WriteSupports(VekListPtrVekGeometry& objects, VekOzmStream& stream) override;
  bool GetRunFlag() const override { return hasRun_; }
  void SetTopologyCallBacks(VekTopologyCallBacks*) override {}
  void SetG1TrackDeformation(bool) override {}  // between two surfaces only

  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void TakeInput(const VekConnectInput& input);  // for the loaders
  void ReadSpineLimits(VekOzmStream& stream, const VekGeoQBRScaleManager* scale);
  void ReadSupportIndices(VekOzmStream& stream, short version);  // the last in a record
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  std::unique_ptr<VekConnectInput> MakeInput() const;  // what records say of any driver
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  // The geometry that a combination of supports records besides these.
  virtual void AddInputGeometry(VekGeometryPack&) const {}
  virtual void WriteInputData(VekOzmStream&) const {}
  // Reports what it recorded of the results, behind what all drivers do; `count`: of pieces in the record.
  virtual void DumpOutputData(VekOzmStream&, VekOzmOutput&, int /*version*/, int /*count*/) const {}
  int RunOperator() override;                                        // 0, also when there is no blend
  virtual bool RunsOnce() const { return false; }                    // else a new run forgets the last one
  virtual bool CompleteInput(VekBlendInput&) const { return true; }  // false: nothing can be blended
  // Gives the cutter of the current track what else it needs. False: the track makes no piece.
  virtual bool CompleteCutter(VekConnectCutter&) const { return true; }
  // `firsts`: for each track its first piece, or that of the next one when it has none.
  virtual void FinishPieces(const std::vector<int>& /*firsts*/) {}
  // How a piece of the track reports why it ends.
  virtual int TellEnd(const VekBlendTrack&, int code) const { return code; }
  std::unique_ptr<VekConnectComputer> MakeComputer() const;  // null when nothing can be blended
  int GetNumberOfSupports() const;
  void AddContacts(VekGeometryPack& pack) const;

  // For constructors: the first support is this edge. A blend that it holds leaves its first face; an input error
  // without one.
  void HoldOnFace(const VekConnectEdge& edge);
  VekConnectSupport& Support(int index) { return supports_[index >= 1 && index <= 3 ? index : 0]; }
  void LockSupports();   // for constructors: until the driver goes
  void ForgetResults();  // pieces and computer
  // Gives the ends of the pieces from `first` on their numbers: ends at one place share one. Only where the chain comes
  // back to its own start, it ends with a new number.
  void NumberPieceExtremities(int first);

  void WriteSpineLimits(VekOzmStream& stream) const;  // by drivers whose kinds may have a spine

  VekConnectSupport supports_[4];            // behind them the limits of a spine
  VekIPGMConnectTool* const toolInterface_;  // one reference
  VekConnectTool* const tool_;               // behind it
  const VekBlendKind& kind_;
  std::unique_ptr<VekConnectComputer> computer_;
  std::vector<std::unique_ptr<VekConnectPieceCx2>> pieces_;
  int current_ = -1;
  std::unique_ptr<VekMathSetOfPointsND> inits_;  // the caller's; null for none
  VekIntersectionSign initSign_ = VekIntersectionSignUnset;
  std::vector<double> pointingPoint_;  // empty for none
  std::vector<int> supportIndices_;
  bool researchLoop_ = false, hasRun_ = false;
  bool isBallBlocked_ = false;  // where a blend shall end

 private:
  class RecordedGeometry;
  void AddPieces();
  int FindRest(const VekBlendArc& arc) const;
  bool IsTurnedBack(int piece) const;
  void DumpSurface(VekOzmOutput& out, int rank) const;
  std::array<int, 3> CountInits() const;
  unsigned nextExtremity_ = 1;
  VekLocked<const VekCurve> lockedCurves_[3];
  VekLocked<const VekSurface> lockedSurfaces_[3];
};
