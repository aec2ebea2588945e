#pragma once

// Type ids of the surface kinds, as IsATypeOf takes them. An object returns its own id and those of its base kinds,
// never the id of the basic surface behind it. The numbers are stored in files: fixed for good.
enum VekSurfaceTypeId : unsigned {
  VekSurfaceType = 0x6000002,
  VekChamferSurfaceType = 0x6010004,
  VekReservedSurfaceType = 0x6030004,  // no surface has it
  VekDraftSurfaceType = 0x6040004,
  VekCanonicalSurfaceType = 0x6050004,  // cylinder, sphere, cone, torus; a plane is not one
  VekCylinderType = 0x6051005,
  VekSphereType = 0x6052005,
  VekConeType = 0x6053005,
  VekTorusType = 0x6054005,
  VekFilletSurfaceType = 0x6060004,
  VekNurbsSurfaceType = 0x6070004,
  VekOffsetSurfaceType = 0x6080004,
  VekPlaneType = 0x6090004,
  VekRevolutionSurfaceType = 0x60a0004,
  VekRuledSurfaceType = 0x60b0004,
  VekSweepSurfaceType = 0x60c0004,
  VekTabulatedCylinderType = 0x60d0004,
  VekProcOffsetSurfaceType = 0x60e0004,
  VekGenericFilletType = 0x60f0004,
  VekGenericRuledSurfaceType = 0x6100004,
  VekProcSurfaceType = 0x6110004,
  VekTransformedSurfaceType = 0x6120004,
  VekDirectionalSurfaceType = 0x6130004,
  VekForeignSurfaceType = 0x6140004,
  VekSweepSegmentSurfaceType = 0x6150004,
  VekSpecSurfaceType = 0x6160004,
  VekSubdivSurfaceType = 0x6180004,
  VekSubdivGridSurfaceType = 0x6190004
};
