#pragma once

#include <memory>

#include "VekCrvSide.h"
#include "VekWrappingSurface.h"

class VekDraftSurfaceTool;
class VekPCurve;
struct VekDraftSurfaceCreationData;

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
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekDraftSurfaceCreationData* CreateDescription() const;  // new copies; the caller deletes them
  VekDraftSurfaceTool* CreateTool() const;
  void SetTool(const VekDraftSurfaceTool& tool);
  VekPCurve* CreateEndCurve(VekGeoFactory* factory, VekCrvSide side) const;  // the ruling at an end
  void Update();

 private:
  struct Record;
  std::unique_ptr<Record> record_;
};
