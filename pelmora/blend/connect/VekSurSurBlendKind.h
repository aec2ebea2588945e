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
struct VekFilletInput;

// What a kind of blend between two surfaces consists of. One row of the table in the source file registers it; the
// drivers ask nothing else of a kind.
struct VekSurSurBlendKind {
  int toolType;      // VekConnectToolType
  const char* name;  // of its computer
  int unknowns;      // of a start or a pointing point
  // Null in a kind that is known, but not there yet.
  std::unique_ptr<VekConnectComputer> (*createComputer)(const VekFilletInput& input);
  std::unique_ptr<VekConnectCutter> (*createCutter)(VekGeoFactory*, VekSoftwareConfiguration*,
                                                    const VekConnectComputer&, const VekConnectTool&);
  std::unique_ptr<VekConnectPieceCx2> (*createPiece)(VekGeoFactory*, VekSoftwareConfiguration*,
                                                     const VekConnectSupport* supports, const VekConnectTool&,
                                                     int configuration, VekBlendArc arc);

  // An internal error with the name of what is missing, when the tool's kind is not there.
  static const VekSurSurBlendKind& Find(const VekConnectTool& tool);
};
