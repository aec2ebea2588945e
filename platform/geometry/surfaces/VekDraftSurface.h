#pragma once

#include <memory>

#include "VekCrvSide.h"
#include "VekWrappingSurface.h"

class VekCrvLimits;
class VekDraftSurfaceTool;
class VekPCurve;
struct VekDraftSurfaceCreationData;

// The functions on tools of drafts, whose class is defined in a later library: to copy and delete one, to make it from
// the data of a draft, and to get the part of the profile that it covers. The library that defines the class provides
// this once, when it is loaded.
struct VekDraftSurfaceToolOperations {
  VekDraftSurfaceTool* (*copy)(const VekDraftSurfaceTool&);
  VekDraftSurfaceTool* (*create)(const VekDraftSurfaceCreationData&);
  void (*destroy)(VekDraftSurfaceTool*);
  VekCrvLimits (*getLimits)(const VekDraftSurfaceTool&);  // of the profile
};

// A ruled surface that keeps an angle with a pulling direction, with the data that made it. Basic surface: generic
// ruled, plane, cone or cylinder. Kinds of description: 0 one side, 1 both sides between surfaces, 3 both sides between
// curves.
class PELMORA_EXPORT VekDraftSurface : public VekWrappingSurface {
 public:
  VekDraftSurface(VekGeoFactory* holder, const VekDraftSurfaceCreationData& data);  // copies the data
  ~VekDraftSurface() override;
  static constexpr unsigned kType = VekDraftSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekWrappingSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekDraftSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  // Create copies, which the caller deletes. The description has no tool; without tool operations the tool is null.
  VekDraftSurfaceCreationData* CreateDescription() const;
  VekDraftSurfaceTool* CreateTool() const;
  void SetTool(const VekDraftSurfaceTool& tool);
  void SetProfileLimits(const VekCrvLimits& limits);  // of the description, when the draft has grown along its profile
  VekPCurve* CreateEndCurve(VekGeoFactory* factory, VekCrvSide side) const;  // the ruling at an end
  static void SetToolOperations(const VekDraftSurfaceToolOperations& operations);

 private:
  struct Record;
  std::unique_ptr<Record> record_;
};
