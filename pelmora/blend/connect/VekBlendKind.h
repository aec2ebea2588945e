#pragma once

#include <memory>

class VekConnectComputer;
class VekConnectCutter;
class VekConnectPieceCx2;
class VekConnectSupport;
class VekConnectTool;
class VekGeoFactory;
class VekOzmOutput;
class VekSoftwareConfiguration;
struct VekBlendArc;
struct VekBlendInput;
struct VekBlendLayout;

// Between what a blend lies, in this order.
enum class VekBlendSupports {
  SurfaceSurface,
  PointSurface,
  CurveCurve,
  CurveSurface,
  SurfaceCurveCurve,
  CurveCurveSurface,
  SurfaceSurfaceCurve,
  SurfaceSurfaceSurface
};

// An internal error when no blend lies between such supports.
VekBlendSupports FindBlendSupports(const VekConnectSupport* supports, int count);

// How a blend meets its supports, as far as reports check it.
enum class VekBlendFit { Unknown, Touches, IsTangent };

struct VekBlendKind;

// What a piece is made of. It copies the supports, but not their geometry, and the sections.
struct VekBlendPieceInput {
  VekGeoFactory* factory;
  VekSoftwareConfiguration* configuration;
  const VekBlendKind& kind;
  const VekConnectSupport* supports;  // as many as the kind has
  const VekConnectTool& tool;
  int rest;  // VekBlendRest
  const VekBlendArc& arc;
};

// The description of a kind of blend between certain supports. One row of the table in the source file registers it.
// The frame uses only this description, and never asks which kind it is.
struct VekBlendKind {
  VekBlendSupports supports;
  int toolType;                 // VekConnectToolType
  const char* title = nullptr;  // what dumps call it
  const char* pieceTitle = nullptr;
  void (*tellSizes)(const VekConnectTool&, VekOzmOutput&) = nullptr;  // in dumps, behind the tool's name
  VekBlendFit fit = VekBlendFit::Unknown;
  bool growsToPoint = false;  // a support grows that ends where the blend shall end
  bool mayDropStart = false;  // older configurations make no section of the start
  bool runsOn = false;        // at smooth boundaries its contacts may run on in those of the next blend
  bool slidesAlong = false;   // of an error, only what lies along a support counts in full
  // The configuration levels from which on its pieces report whether they close, and estimate gaps; `kNever`: in none.
  static constexpr short kNever = -1;
  short closesFrom = 0, estimatesFrom = 0;
  bool isHeld = false;  // by a curve on a face, the first support: it leaves the face there as it does a surface
  const VekBlendLayout* layout = nullptr;
  // For blends between planes, and between a plane and a cylinder that stands on it, whose contacts are known: the
  // distances from both supports of the place of which they are the feet. `cosine`: of the angle between the normals.
  void (*findHeights)(const VekConnectTool&, double cosine, double* heights) = nullptr;
  // Which tools of the type: null for all that no row above takes.
  bool (*isMeant)(const VekConnectTool&) = nullptr;
  std::unique_ptr<VekConnectComputer> (*createComputer)(const VekBlendInput& input) = nullptr;
  std::unique_ptr<VekConnectCutter> (*createCutter)(VekGeoFactory*, VekSoftwareConfiguration*,
                                                    const VekConnectComputer&) = nullptr;
  std::unique_ptr<VekConnectPieceCx2> (*createPiece)(const VekBlendPieceInput& input) = nullptr;

  // An internal error when the tool blends no such supports.
  static const VekBlendKind& Find(VekBlendSupports supports, const VekConnectTool& tool);
  static const VekBlendKind* FindOrNull(VekBlendSupports supports, const VekConnectTool& tool);
};

// Creates the computer for the blend that the input describes. It borrows all geometry of the input. Raises an internal
// error when the tool blends no such supports. Returns null, and reports it, when something is missing that every blend
// needs.
std::unique_ptr<VekConnectComputer> CreateConnectComputer(VekBlendSupports supports, const VekBlendInput& input);
