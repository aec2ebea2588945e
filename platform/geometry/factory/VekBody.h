#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

#include "VekGeometry.h"
#include "VekGeometryUse.h"
#include "VekLists.h"
#include "VekPublished.h"

// A topological body: faces with loops of edges, or wires. It is put together by the Add operations; there are no
// boolean operations.
class PELMORA_EXPORT VekBody : public VekGeometry {
 public:
  static constexpr unsigned kType = 0x8020004;
  VekBody(VekGeoFactory* holder, std::vector<VekGeometryUse<VekDomain>> domains);
  ~VekBody() override;

  int GetNumberOfDomains() const { return static_cast<int>(domains_.size()); }
  VekDomain* GetDomain(int rank) const;  // from 1
  void GetDomains(int dimension, VekListPtrVekDomain& domains) const;
  void GetFaces(VekListPtrVekFace& faces) const;
  void GetFacesAround(const VekEdge* edge, VekListPtrVekFace& faces) const;  // appends them, in the order of the body
  VekDomain* AddDomain(int dimension);                                       // 2: of faces, 1: of edges
  // 0 when every loop closes within the gaps of its edges and every face has one outer loop, else the number of faults.
  int Close();

  unsigned GetType() const override { return kType; }
  int IsATypeOf(unsigned typeId) const override { return typeId == kType || VekGeometry::IsATypeOf(typeId); }
  const char* IsA() const override { return "VekBody"; }
  void GetBoundingBox(VekMathBox& box) const override;
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 private:
  friend class VekDomain;
  // By the curve and the lower parameter on it, so that a new edge is not compared with all. Null: was never made.
  using Edges = std::multimap<std::pair<const VekCurve*, double>, VekEdge*>;
  void TellCells(VekBody* body);  // whose they are
  Edges& GetEdges();              // made on first need; whoever adds an edge to the body adds it here, too
  std::vector<VekGeometryUse<VekDomain>> domains_;
  std::unique_ptr<Edges> edges_;
  // Made by the second question after a change: a host may change the body and ask in turn.
  using FacesOfEdges = std::unordered_map<const VekEdge*, std::vector<VekFace*>>;
  VekPublished<FacesOfEdges> facesOfEdges_;
  mutable std::atomic<bool> wasAsked_{false};
};
