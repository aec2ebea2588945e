/*
 * Turns radii given at places on the edges of a chain into spline laws over the length of the
 * chain, which runs from 0 to 1. A run measures the edges, puts the values into one sorted table
 * and has a VekSplineLawOp make each law. A closed chain, or one without a spine, gets a single
 * law; an open one with a spine is split at its twist edges and gets a law for each part.
 */
#include "pelmora/blend/VekVariableFilletLawGeo.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekBlendTrace.h"
#include "VekBody.h"
#include "VekCurve.h"
#include "VekEdge.h"
#include "VekFace.h"
#include "VekFactoryTools.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekSplineLaw.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekSplineLawOp.h"
#include "pelmora/extension/VekLawUtilities.h"
#include "pelmora/mass/VekMassProperties1D.h"

// The arrays are not copied, so the caller must keep them until the table is built. The smallest
// radius starts at the largest number, so that any real radius replaces it.
VekVariableFilletLawGeo::VekVariableFilletLawGeo(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 int edgeCount, VekListPtrVekEdge& edges, int* edgeOrientations,
                                                 int valueCount, int* valueEdges, double* valuePlaces,
                                                 double* valueRadii, int* isSlopeImposed, double* valueSlopes,
                                                 int isClosed)
    : VekOzmOperator(factory),
      configuration_(configuration),
      edgeOrientations_(edgeOrientations),
      valueCount_(valueCount),
      valueEdges_(valueEdges),
      valuePlaces_(valuePlaces),
      valueRadii_(valueRadii),
      isSlopeImposed_(isSlopeImposed),
      valueSlopes_(valueSlopes),
      isClosed_(isClosed != 0),
      minimum_(std::numeric_limits<double>::max()) {
  for (int k = 1; k <= std::min(edgeCount, edges.Size()); ++k) edges_.Append(edges[k]);
}

VekVariableFilletLawGeo::~VekVariableFilletLawGeo() = default;

// --- The run

bool VekVariableFilletLawGeo::ScalesLaws() const {
  return GetOzmLevel(configuration_.Get(), "VekVariableFilletCleanCurve::Run") >= VekOzmVersionLevel_Sweep_XScaleR32SP1;
}

int VekVariableFilletLawGeo::RunOperator() {
  if (table_.empty()) CreateSortedTable();
  VekLawUtilities utilities(GetFactory(), configuration_.Get());
  // Radii are lengths, places on the chain are not.
  const auto finish = [&](VekSplineLaw* law) {
    if (law && ScalesLaws()) utilities.SetScaleOption(law, 1, 0, 2);
    return law;
  };
  if (!spine_ || isClosed_) {
    radiusLaw_ = finish(CreateLawFromTable(table_));
    return 0;
  }
  const std::vector<Twist> twists = FindTwistEdges();
  laws_.clear();
  if (!twists.empty())
    for (const Table& table : SplitTable(twists)) laws_.push_back(finish(CreateLawFromTable(table)));
  return 0;
}

// --- The table of values by their places on the chain

void VekVariableFilletLawGeo::MeasureEdges() {
  // Edge k lies between bounds k and k + 1, so there is one bound more than edges: lengths 2, 3
  // and 5 give 0, 0.2, 0.5, 1. An edge without a curve counts with length 0 and still gets its
  // bound, which keeps the indices right.
  bounds_.assign(1, 0.);
  for (const VekEdge* edge : edges_) {
    double length = 0;
    const VekCurve* const curve = edge ? edge->GetCurve() : nullptr;
    if (curve) {
      VekCrvParam start, end;
      edge->GetParams(start, end);
      length = std::fabs(VekMassProperties1D(configuration_.Get(), curve).GetLengthFromParams(start, end));
    } else {
      VekOzmnull();
    }
    bounds_.push_back(bounds_.back() + length);
  }
  const double whole = bounds_.back();
  if (whole > 0)
    for (double& bound : bounds_) bound /= whole;
}

static bool AreEqual(double a, double b) {
  return std::fabs(a - b) <= (std::max(std::fabs(a), std::fabs(b)) + 1) * VekGetDefaultTolerance().RelativeEpsilon();
}

void VekVariableFilletLawGeo::CreateSortedTable() {
  MeasureEdges();
  for (int i = 0; i < valueCount_; ++i) {
    const int edge = valueEdges_[i];
    if (edge < 0 || edge >= edges_.Size()) {
      VekOzmnull();
      continue;
    }
    const double low = bounds_[static_cast<size_t>(edge)], high = bounds_[static_cast<size_t>(edge) + 1];
    // On a reversed edge the place counts from the other end: 0.25 on an edge from 0.2 to 0.5
    // becomes 0.75 of it, which is 0.425 on the chain.
    const double part = edgeOrientations_[edge] < 0 ? 1 - valuePlaces_[i] : valuePlaces_[i];
    const Value value{low + part * (high - low), valueRadii_[i], isSlopeImposed_[i], valueSlopes_[i]};
    // Of two values at one place the first one counts.
    const auto isThere = [&](const Value& other) { return AreEqual(other.place, value.place); };
    // Values at the end of one edge and the start of the next fall on one place, and
    // VekSplineLawOp refuses equal parameters.
    if (std::none_of(table_.begin(), table_.end(), isThere)) table_.push_back(value);
  }
  std::sort(table_.begin(), table_.end(), [](const Value& a, const Value& b) { return a.place < b.place; });
  if (isClosed_ || table_.size() < 2) return;
  // Beyond the outermost radii of an open chain the radius stays constant.
  constexpr double kAtEnd = 1e-6;  // of the chain: so far a law may go on by itself
  const Value first{0, table_.front().radius, 1, 0}, last{1, table_.back().radius, 1, 0};
  // Radii 5 at 0.2 and 8 at 0.7 become 5 at 0, 5 at 0.2, 8 at 0.7 and 8 at 1, with slope 0 imposed
  // at both new ends.
  if (table_.front().place > kAtEnd) table_.insert(table_.begin(), first);
  if (table_.back().place < 1 - kAtEnd) table_.push_back(last);
}

// --- A law

VekSplineLaw* VekVariableFilletLawGeo::CreateLawFromTable(const Table& table) {
  if (VekReportIf(table.empty() || !GetFactory())) return nullptr;
  const VekTolerance& tolerance = GetModelTolerance();
  const int count = static_cast<int>(table.size());
  VekSplineLawOp op(GetFactory(), configuration_.Get(), count, isClosed_, radiusLawMode_);
  op.SetContinuityMode(1);
  first_ = table.front().radius, last_ = table.back().radius;
  // The operator needs two points, so a lone radius is set at 0 and at 1 and gives a constant law.
  if (count == 1) {
    minimum_ = first_;
    op.SetPoint(0, 0, first_);
    op.SetPoint(1, 1, first_);
  } else {
    for (int i = 0; i < count; ++i) {
      const Value& value = table[static_cast<size_t>(i)];
      if (value.isSlopeImposed && value.slope != 0)
        VekGetBlendTrace() << "VekVariableFilletLawGeo::CreateLawFromTable slope " << value.slope << "\n";
      // An open end with an imposed slope of 0 also gets second derivative 0, which lets a radius
      // law have a middle point in the stretch beside it.
      const bool isFlatEnd = (i == 0 || i == count - 1) && !isClosed_ && value.isSlopeImposed &&
                             std::fabs(value.slope) < tolerance.RelativeEpsilon();
      op.SetPoint(i, value.place, value.radius);
      op.SetTangent(i, value.slope, value.isSlopeImposed);
      op.SetSecondDerivative(i, 0, isFlatEnd);
      minimum_ = std::min(minimum_, value.radius);
    }
    const Value& first = table.front();
    // A closed law needs its first point again one turn later: a first place of 0.1 returns at
    // 1.1. If the table already reaches that place, nothing is added.
    if (isClosed_ && !AreEqual(first.place + 1, table.back().place)) {
      op.SetPoint(count, first.place + 1, first.radius);
      op.SetTangent(count, first.slope, first.isSlopeImposed);
    }
  }
  op.Run();
  // The operator gives up its law at the end of this scope, so the caller gets a new one made from
  // it, or null where the points were refused.
  return op.GetSplineLaw() ? GetFactory()->CreateSplineLaw(op.GetSplineLaw()) : nullptr;
}

// --- Results

VekLaw** VekVariableFilletLawGeo::GetMultiRadiusLaw(int& count) {
  // The array belongs to this object and holds until the next run clears it; entries can be null.
  count = static_cast<int>(laws_.size());
  return laws_.empty() ? nullptr : laws_.data();
}

int VekVariableFilletLawGeo::GetLawIndex(VekSurface* surface1, VekSurface* surface2) const {
  for (size_t k = 0; k < lawOfEdge_.size(); ++k) {
    const VekEdge* const edge = edges_[static_cast<int>(k) + 1];
    if (!edge || !edge->GetCurve()) continue;
    VekListPtrVekFace faces;
    edge->GetFaces(body_, faces);
    const auto hasFaceOn = [&](const VekSurface* surface) {
      return std::any_of(faces.begin(), faces.end(), [&](const VekFace* f) { return f && f->GetSurface() == surface; });
    };
    // The surfaces are compared by address, and the first edge that has a face on each of them
    // decides.
    if (hasFaceOn(surface1) && hasFaceOn(surface2)) return lawOfEdge_[k];
  }
  return -1;
}

void VekVariableFilletLawGeo::GetRadiiExtrema(double& minimum, double& first, double& last) const {
  minimum = minimum_, first = first_, last = last_;
}
