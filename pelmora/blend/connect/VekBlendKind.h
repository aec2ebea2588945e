#pragma once

#include <memory>

class VekConnectComputer;
class VekConnectCutter;
class VekConnectPieceCx2;
class VekConnectSupport;
class VekConnectTool;
class VekGeoFactory;
class VekSoftwareConfiguration;
struct VekBlendArc;
struct VekBlendInput;
struct VekBlendLayout;

// Between what a blend lies.
enum class VekBlendSupports {
  SurfaceSurface,
  PointSurface,
  CurveCurve,
  CurveSurface,
  SurfaceCurveCurve,
  SurfaceSurfaceCurve,
  SurfaceSurfaceSurface
};

VekBlendSupports FindBlendSupports(const VekConnectSupport* two);

// What a kind of blend between certain supports consists of. One row of the table in the source file registers it; the
// drivers ask nothing else of a kind.
struct VekBlendKind {
  VekBlendSupports supports;
  int toolType;      // VekConnectToolType
  const char* name;  // of its computer
  // Null in a kind that is known, but not there yet.
  std::unique_ptr<VekConnectComputer> (*createComputer)(const VekBlendInput& input);
  std::unique_ptr<VekConnectCutter> (*createCutter)(VekGeoFactory*, VekSoftwareConfiguration*,
                                                    const VekConnectComputer&, const VekConnectTool&);
  std::unique_ptr<VekConnectPieceCx2> (*createPiece)(VekGeoFactory*, VekSoftwareConfiguration*, const VekBlendLayout&,
                                                     const VekConnectSupport* supports, const VekConnectTool&,
                                                     int configuration, VekBlendArc arc);

  // An internal error with the name of what is missing, when the tool's kind is not there.
  static const VekBlendKind& Find(VekBlendSupports supports, const VekConnectTool& tool);
};

// What marches the blend that the input describes, and borrows all that this names. An internal error names the
// computer that is not there yet. Null, and a report, when something is missing that every blend needs.
std::unique_ptr<VekConnectComputer> CreateConnectComputer(VekBlendSupports supports, const VekBlendInput& input);
