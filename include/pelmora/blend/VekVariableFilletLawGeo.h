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

// Creates the radius law of a variable fillet from radii at given places of a chain of edges. The parameter of the law
// is the length along the chain, from 0 to 1. Before the first radius and after the last one, the law is constant.
//
// After SetCleanCurve, a second run searches for edges along which the contact of the fillet runs backwards on its
// spine. A single law cannot describe these: each gets its own law, and so do the stretches between them. All laws
// belong to the factory.
class PELMORA_EXPORT VekVariableFilletLawGeo : public VekOzmOperator {
 public:
  // `edgeOrientations`: negative for an edge that runs against the chain. Each value consists of an edge (from 0), the
  // place on it (from 0 to 1 along the edge), the radius, and the slope of the law if that is imposed. The arrays are
  // borrowed until the first run.
  VekVariableFilletLawGeo(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int edgeCount,
                          VekListPtrVekEdge& edges, int* edgeOrientations, int valueCount, int* valueEdges,
                          double* valuePlaces, double* valueRadii, int* isSlopeImposed, double* valueSlopes,
                          int isClosed);
  ~VekVariableFilletLawGeo() override;

  void SetRadiusLawMode(int mode) { radiusLawMode_ = mode; }  // see VekSplineLawOp; 1 by default
  // For open chains: the spine of the fillet, the law from its parameter to the place on the chain, the body.
  void SetCleanCurve(VekCurve* spine, VekLaw* places, VekBody* body) { spine_ = spine, places_ = places, body_ = body; }

  VekSplineLaw* GetRadiusLaw() const { return radiusLaw_; }
  // Returns the laws of the second run; null and 0 when a single law serves all edges. Borrowed.
  VekLaw** GetMultiRadiusLaw(int& count);
  // Returns the index of the law for the edge between two surfaces; -1 without one, or before a second run.
  int GetLawIndex(VekSurface* surface1, VekSurface* surface2) const;
  // Gives the smallest radius of all laws, and the first and the last radius of the latest law.
  void GetRadiiExtrema(double& minimum, double& first, double& last) const;
  bool GetDeviation(double& deviation) const {  // always 0: laws pass through their values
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
