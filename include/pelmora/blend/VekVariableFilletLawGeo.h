#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "VekLists.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekBody;
class VekCurve;
class VekEdge;
class VekLaw;
class VekSplineLaw;
class VekSplineLawOp;
class VekSurface;

// Makes the radius law of a variable fillet from radii that are given at places of a chain of edges. The law runs over
// the chain by its length, from 0 to 1; before the first radius and behind the last one it is constant.
//
// A second run, after SetCleanCurve, looks for edges along which the fillet's contact runs backwards on its spine. No
// single law can serve them: each gets one of its own, and so do the stretches between them. All laws belong to the
// factory.
class PELMORA_EXPORT VekVariableFilletLawGeo : public VekOzmOperator {
 public:
  // `edgeOrientations`: negative for an edge that runs against the chain. Each value has its edge (from 0), its place
  // there (0 to 1 in the edge's own sense), the radius, and the slope of the law when it is imposed. The arrays are
  // read by the first run.
  VekVariableFilletLawGeo(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int edgeCount,
                          VekListPtrVekEdge& edges, int* edgeOrientations, int valueCount, int* valueEdges,
                          double* valuePlaces, double* valueRadii, int* isSlopeImposed, double* valueSlopes,
                          int isClosed);
  ~VekVariableFilletLawGeo() override;

  void SetRadiusLawMode(int mode) { radiusLawMode_ = mode; }  // see VekSplineLawOp; 1 at first
  // The fillet's spine, the law from its parameter to the place on the chain, and the body. Open chains alone use them.
  void SetCleanCurve(VekCurve* spine, VekLaw* places, VekBody* body) { spine_ = spine, places_ = places, body_ = body; }

  VekSplineLaw* GetRadiusLaw() const { return radiusLaw_; }
  // The laws of the second run; null and 0 when the single one serves all edges. The array is the operator's.
  VekLaw** GetMultiRadiusLaw(int& count);
  // The rank, from 0, of the law for the edge between two surfaces; -1 before a second run, or without such an edge.
  int GetLawIndex(VekSurface* surface1, VekSurface* surface2) const;
  // The smallest radius that went into any law, and the first and last one of the latest law.
  void GetRadiiExtrema(double& minimum, double& first, double& last) const;
  bool GetDeviation(double& deviation) const {  // laws pass through their values
    deviation = 0;
    return false;
  }

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 protected:
  int RunOperator() override;  // 0

 private:
  struct Value {
    double place;  // on the chain; between twisted edges the parameter of the law
    double radius;
    int isSlopeImposed;
    double slope;
  };
  using Table = std::vector<Value>;
  struct Twist {
    double places[2], mapped[2], radii[2];  // mapped: where the contact is on the spine, in increasing order
  };
  void MeasureEdges();
  void CreateSortedTable();
  VekSplineLaw* CreateLawFromTable(const Table& table);
  std::vector<Twist> FindTwistEdges();
  std::vector<Table> SplitTable(const std::vector<Twist>& twists) const;
  // The place of the spine that belongs to an end of an edge: 0 its start, 1 its end.
  std::optional<double> FindOnSpine(VekEdge* edge, int end, double place) const;
  bool ScalesLaws() const;

  VekConfigurationRef configuration_;
  VekListPtrVekEdge edges_;
  const int* const edgeOrientations_;
  const int valueCount_;
  const int* const valueEdges_;
  const double *const valuePlaces_, *const valueRadii_;
  const int* const isSlopeImposed_;
  const double* const valueSlopes_;
  const bool isClosed_;
  int radiusLawMode_ = 1;
  VekCurve* spine_ = nullptr;
  VekLaw* places_ = nullptr;
  VekBody* body_ = nullptr;

  std::vector<double> bounds_;  // of the edges on the chain, from 0 to 1
  Table table_;
  VekSplineLaw* radiusLaw_ = nullptr;
  std::vector<VekLaw*> laws_;
  std::vector<int> lawOfEdge_;  // empty before a second run
  double minimum_, first_ = 0, last_ = 0;
};
