/*
 * Controls the computation of a blend between supports and gives access to its pieces. The setters
 * describe the supports, spine, boundaries and starting points; each support is addressed by a
 * number. Results are read with a cursor, moved by Beginning and Next and read by GetPiece.
 */
#pragma once

#include "VekBasicTypes.h"
#include "VekIPGMOperator.h"
#include "VekIntersectionSign.h"
#include "VekLists.h"

class VekConnectComputer;
class VekConnectPieceCx2;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekGeometry;
class VekMathSetOfPointsND;
class VekOzmStream;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;
class VekSurLimits;

// The protected interface of VekConnect, whose header describes each operation.
class PELMORA_EXPORT VekIPGMConnect : public VekIPGMOperator {
 public:
  virtual void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) = 0;
  virtual int GetNumberOfResults() const = 0;
  // The default is taken from the static type of the pointer; overrides should declare the same
  // one.
  virtual int GetNumberOfInits(short kind = 0) const = 0;
  virtual void Beginning() = 0;
  // The result tells whether there is a piece to read, so test it before calling GetPiece.
  virtual bool Next() = 0;
  virtual VekConnectPieceCx2* GetPiece() = 0;
  virtual bool IsClosedResult() const = 0;
  virtual void SetSurfaceLimits(const VekSurLimits* first, const VekSurLimits* second) = 0;
  // The overloads serve curve and surface supports. A class that overrides just one of them hides
  // the other for calls made through that class.
  virtual void SetSupportLimits(int support, const VekCrvLimits& limits) = 0;
  virtual void SetSupportLimits(int support, const VekSurLimits& limits) = 0;
  virtual void SetSupportOrientation(int support, int orientation) = 0;
  virtual void SetSupportCrvOrientation(int support, int orientation) = 0;
  // Each call sets one end of the spine, chosen by side, so limiting both ends takes two calls.
  virtual bool SetSpineLimits(const VekCrvParam& param, int side) = 0;
  virtual void SetSpineOrientation(short orientation) = 0;
  virtual void SetSupportMaxLimits(int support, const VekCrvLimits& limits) = 0;
  virtual void SetSupportMaxLimits(int support, const VekSurLimits& limits) = 0;
  virtual void SetUseMaxLimits(bool on) = 0;
  virtual void MarkSupport(int support) = 0;
  virtual void AddSmoothLimitingPoint(int support, VekPointOnEdgeCurve* point, short side) = 0;
  virtual void AddSmoothBoundary(int support, VekPCurve* boundary, const VekCrvLimits* limits, short side) = 0;
  virtual void SetStartingPoints(const VekMathSetOfPointsND* points, VekIntersectionSign sign, bool creationFlag) = 0;
  virtual void SetPointingPoint(const double* point) = 0;
  virtual bool HasPointingDeformation() const = 0;
  virtual short SetCommonCurve(VekCurve* curve, const VekCrvParam* middle, const short* sides) = 0;
  // Each pair of neighbouring supports has its own count, curves and limits. With n12 = 2 and n23
  // = 3 the arrays of the first pair need 2 entries and those of the second 3.
  virtual void SetCommonCurves(int n12, int n23, VekEdgeCurve* const* curves12, VekEdgeCurve* const* curves23,
                               const VekCrvLimits* limits12, const VekCrvLimits* limits23) = 0;
  // No length is passed, so the callee cannot check that the table is long enough.
  virtual void SetSupportIndexTable(const int* indices) = 0;
  virtual void SetPreviousSupportDimensionTable(const int* dimensions) = 0;
  virtual void GetSupportIndex(int position, int& index) const = 0;
  // The reverse lookup of GetSupportIndex: one goes from position to index, the other from index
  // to position.
  virtual void GetSupportPosition(int index, int& position) const = 0;
  // The point, param and unmoved are not const, so an implementation can change the values passed
  // in.
  virtual bool ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                          const VekCrvLimits* limits) = 0;
  virtual void SetInitSignature(int signature) = 0;
  virtual void DoResearchInitLoop(bool on) = 0;
  virtual bool AreSupportsCanonical() const = 0;
  virtual VekConnectComputer* CreateComputer() = 0;
  virtual int BuildPieces() = 0;
  virtual void WriteSupports(VekListPtrVekGeometry& objects, VekOzmStream& stream) = 0;
  virtual bool GetRunFlag() const = 0;
};

inline constexpr GUID IID_VekIPGMConnect = VekMakeInterfaceId("VekIPGMConnect");
