#pragma once

#include "PelmoraExport.h"
#include "VekTolerance.h"

// Data that all objects of a container share. Read-only for callers.
class PELMORA_EXPORT VekRootSharedDataOzm {
 public:
  VekRootSharedDataOzm(const VekTolerance& tolerance, double resolution, int c1Modeler, int buildVersion)
      : tolerance_(tolerance), resolution_(resolution), c1Modeler_(c1Modeler), buildVersion_(buildVersion) {}
  const VekTolerance& GetToleranceObject() const { return tolerance_; }
  double GetScale() const { return tolerance_.Scale(); }
  double GetResolution() const { return resolution_; }
  int IsC1Modeler() const { return c1Modeler_; }
  int GetBuildVersion() const { return buildVersion_; }  // of the file or record it was read from, else the current one

 private:
  friend class VekGeometryContainer;
  VekTolerance tolerance_;
  double resolution_;
  int c1Modeler_, buildVersion_;
};
