/*
 * Keeps the two radii of a fillet and records them behind the scale information, for the loader to
 * make an equal tool.
 */
#include "pelmora/blend/VekFilletR1R2Tool.h"

#include "VekIdOf.h"
#include "VekToolRecord.h"

VekFilletR1R2Tool::VekFilletR1R2Tool(VekSoftwareConfiguration* configuration, double radius1, double radius2)
    : VekConnectTool(configuration), radius1_(radius1), radius2_(radius2) {}

const VekString* VekFilletR1R2Tool::GetOperatorId() { return VekIdOf<"VekFilletR1R2Tool">(); }

void VekFilletR1R2Tool::WriteInput(VekOzmStream& stream) {
  WriteScaleInfo(stream);
  stream.WriteDouble(radius1_);
  stream.WriteDouble(radius2_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekFilletR1R2Tool(VekOzmStream& stream, short, short version) {
  VekToolNumbers record(stream, version >= kVekToolHasScale);
  // The declarators run from left to right, which keeps radius1 first. Read inside the constructor
  // call, the two could change places, for arguments have no fixed order.
  const double radius1 = record.ReadLength(), radius2 = record.ReadLength();
  return record.Finish(new VekFilletR1R2Tool(nullptr, radius1, radius2));
}
static const VekReplayLoader loader("VekFilletR1R2Tool", &VekLoadVekFilletR1R2Tool, kVekToolHasScale);
