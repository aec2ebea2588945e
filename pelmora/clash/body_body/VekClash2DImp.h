#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "VekClash2DContext.h"
#include "VekClash2DPairResult.h"
#include "VekClash2DRegionBuilder.h"
#include "VekClashBody.h"
#include "VekMathPlane.h"
#include "pelmora/clash/VekClash2D.h"

class VekClash2DIntersector;
class VekGeoQBRScaleManager;

// The boxes of the bodies show which bodies are near each other; the boxes of their edges, which edges have to be
// intersected. The common areas of two bodies then follow from their outlines (VekClash2DOverlay).
class VekClash2DImp : public VekClash2D {
 public:
  VekClash2DImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, double tolerance);
  ~VekClash2DImp() override;

  VekSoftwareConfiguration* GetConfig() const override { return context_.configuration.Get(); }
  double GetTolerance() const override { return context_.clashTolerance; }
  void GetOption(VekClashRegionOption*& option) const override;
  bool IsBodyActive(int tag) const override;
  bool IsContainmentDataRequested() const override { return wantsContainment_; }
  void SetTolerance(double length) override { context_.clashTolerance = length; }
  bool SetOption(const VekClashRegionOption* option) override;
  // Sets the options as a record holds them, with their switches.
  void SetOptions(const std::vector<std::unique_ptr<VekClashRegionOption>>& options);
  bool SetBodyPairFilter(const VekRawCollint& tags1, const VekRawCollint& tags2) override;
  void RemoveBodyPairFilter() override { filter_.clear(); }
  void RequestContainmentData(bool on) override { wantsContainment_ = on; }
  bool AddBody(VekBody* body, int tag, const VekMathTransformation2D* placement, short orientation,
               bool active) override;
  bool AddBodies(int n, VekBody* const* bodies, const int* tags, const VekMathTransformation2D* const* placements,
                 const short* orientations, const bool* active) override;
  bool ActivateBody(int tag) override;
  bool DesactivateBody(int tag) override;
  bool SetBodyTransformation(int tag, const VekMathTransformation2D* placement, int mode) override;
  int GetPairClassification(int tag1, int tag2) const override;
  VekClash2DClassification GetClassification() const override { return classification_; }
  int GetNumberOfRegions() const override { return static_cast<int>(regions_.size()); }
  void BeginningRegion() override { region_ = 0; }
  bool NextRegion() override { return ++region_ <= regions_.size(); }
  bool GetRegion(VekClash2DClashRegion*& region) override;
  int GetNumberOfClashPoints() const override { return static_cast<int>(points_.size()); }
  void BeginningClashPoint() override { point_ = 0; }
  bool NextClashPoint() override { return ++point_ <= points_.size(); }
  bool GetClashPoint(VekMathPoint2D& point) const override;
  bool GetClashPointData(VekBody*& body1, int& tag1, VekEdge*& edge1, VekCrvParam& param1, VekBody*& body2, int& tag2,
                         VekEdge*& edge2, VekCrvParam& param2, VekMathPoint2D& point,
                         VekMathDirection2D& direction) const override;
  bool GetClashPoints(VekListValVekMathPoint2D& points) const override;
  bool GetContainmentData(VekRawCollint& values) const override;
  double GetMaxPenetrationDepth() const override { return builder_.GetPenetrationOption().GetMaxDepth(); }
  bool SetMaxPenetrationDepth(double depth) override;
  void SetRecordName(const char* name) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return GetConfig(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 1, also when regions failed: see the classification

 private:
  using TagPair = std::pair<int, int>;  // the larger one first
  static TagPair MakePair(int a, int b) { return {std::max(a, b), std::min(a, b)}; }
  struct Copies {  // the container of everything that belongs to no caller
    explicit Copies(double resolution);
    ~Copies();
    VekGeoFactory* factory;
  };

  VekClashBody* FindBody(int tag) const;
  const VekClashBodyGeometry* VerifyBody(VekBody* body);
  void ForgetResults();
  void FindPairs();
  void FindRegions();
  void IntersectBodies(VekClash2DPairResult& pair, VekClash2DIntersector& intersector) const;
  void ComputeContainment();
  void DumpCrossings(VekOzmOutput& out) const;
  void DumpContainment(VekOzmOutput& out) const;
  // Whether a record has the same; the first difference is printed.
  bool ComparePoints(VekOzmStream& stream, VekOzmOutput& out, VekGeoQBRScaleManager* scale, double near) const;
  bool CompareContainment(VekOzmStream& stream, VekOzmOutput& out) const;

  Copies copies_;
  VekClash2DContext context_;
  std::map<const VekBody*, VekClashBodyGeometry> geometries_;
  std::vector<std::unique_ptr<VekClashBody>> bodies_;  // in the order of addition
  std::map<int, VekClashBody*> byTag_;
  std::unique_ptr<VekMathPlane> reference_;        // of the first body
  std::map<TagPair, std::pair<int, int>> filter_;  // as given; empty: all pairs
  VekClash2DRegionBuilder builder_;
  bool wantsContainment_ = false, hasRun_ = false;
  std::string recordName_;

  std::map<std::pair<int, int>, std::unique_ptr<VekClash2DPairResult>> known_;  // by places in bodies_, the lower first
  std::vector<VekClash2DPairResult*> pairs_;                                    // whose outlines met in the last run
  std::map<TagPair, const VekClash2DPairResult*> byTags_;
  std::vector<std::unique_ptr<VekClash2DClashRegionImp>> regions_;  // callers get copies
  struct Point {
    const VekClash2DPairResult* pair;
    const VekClash2DCrossing* crossing;
  };
  std::vector<Point> points_;
  std::vector<int> containment_;  // empty: not known
  VekClash2DClassification classification_ = Unknown;
  size_t region_ = 0, point_ = 0;  // from 1
};
