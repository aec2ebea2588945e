#pragma once

#include <memory>
#include <vector>

#include "VekCurve.h"
#include "VekOzmStream.h"
#include "VekUnicodeString.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

// The common part of the loaders of tools: each reads the values of a record, already at the scale of the replay, and
// hands the finished tool the manager of that scale.

// The first version of most records of numbers that has the scale, and their newest one.
constexpr short kVekToolHasScale = 1;

// A tool that has numbers only: its record begins with the scale.
class VekToolNumbers {
 public:
  VekToolNumbers(VekOzmStream& stream, bool hasScale) : stream_(stream) {
    double scale = 1;
    if (hasScale) VekConnectTool::ReadScaleInfo(stream, scale);
    VekGeoQBRScaleManager* manager = nullptr;
    VekConnectTool::GetScaleManager(scale, manager);
    manager_.reset(manager);
  }
  const VekGeoQBRScaleManager* GetManager() const { return manager_.get(); }  // null when nothing is scaled
  double ReadNumber() {
    double value;
    stream_.ReadDouble(value);
    return value;
  }
  double ReadLength() {
    double length = ReadNumber();
    if (manager_) manager_->ScaleDouble(length);
    return length;
  }
  template <class Tool>
  Tool* Finish(Tool* tool) {
    tool->SetScaleManager(manager_.release());
    return tool;
  }

 private:
  VekOzmStream& stream_;
  std::unique_ptr<VekGeoQBRScaleManager> manager_;
};

// A tool that is built on geometry, of which the first object must be there.
class VekToolGeometry {
 public:
  VekToolGeometry(VekOzmStream& stream, int count) : objects_(static_cast<size_t>(count)) {
    stream.ReadGeometryZ9(objects_.data(), count);
    if (!objects_[0]) return;
    VekGeoQBRScaleManager* manager = nullptr;
    VekConnectTool::GetScaleManager(objects_[0]->GetFactory(), manager);
    manager_.reset(manager);
  }
  bool IsComplete() const { return objects_[0] != nullptr; }
  template <class Geometry>
  Geometry* Get(int i) const {
    return dynamic_cast<Geometry*>(VekGeoQBRScaleManager::GetScaledObject(manager_.get(), objects_[size_t(i)]));
  }
  VekCurve* GetCurve(int i) const { return Get<VekCurve>(i); }
  // The exponents say whether parameter and value of the law are lengths.
  template <class Law>
  Law* GetLaw(int i, int parameterExponent, int valueExponent, const char* name) const {
    VekGeometry* const law = objects_[size_t(i)];
    return law ? dynamic_cast<Law*>(VekGeoQBRScaleManager::GetScaledLaw(manager_.get(), law, parameterExponent,
                                                                        valueExponent, VekUnicodeString(name)))
               : nullptr;
  }
  template <class Tool>
  Tool* Finish(Tool* tool) {
    tool->SetScaleManager(manager_.release());
    return tool;
  }

 private:
  std::vector<VekGeometry*> objects_;
  std::unique_ptr<VekGeoQBRScaleManager> manager_;
};
