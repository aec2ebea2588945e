#pragma once

#include <string>
#include <vector>

class VekGeoFactory;
class VekGeometry;

// One object of every kind that a container can hold, built on each other as models do it. All lengths are multiples of
// the container's scale.
struct FactoryScene {
  explicit FactoryScene(VekGeoFactory* factory);

  VekGeoFactory* factory;
  struct Entry {
    std::string name;
    VekGeometry* object;  // never null
  };
  std::vector<Entry> entries;
  VekGeometry* Find(const std::string& name) const;

  static constexpr int kMarkKey = 5,
                       kLinkKey = 7;  // the intersection curve is marked, the plane linked to the cylinder
};

// What an object answers at many places, as raw numbers: equal for two objects exactly when they evaluate alike.
std::vector<double> Sample(const VekGeometry* object);
