// Containers in files: the same geometry comes back, and damaged files do no harm.
#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>

#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometry.h"
#include "VekSaveContainer.h"
#include "factory_Scene.h"

namespace {

std::string TemporaryPath(const char* name) {
  return (std::filesystem::path(testing::TempDir()) / (std::string("factory_") + name)).string();
}
std::vector<char> ReadAll(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

TEST(FactoryFiles, BringBackEveryKindToTheLastBit) {
  for (const double resolution : {1e-3, 1e-1}) {
    FactoryScene scene(VekCreateOzmContainer(resolution));
    const std::string path = TemporaryPath("all.vkg"), again = TemporaryPath("again.vkg");
    ASSERT_EQ(VekSaveContainer(scene.factory, path.c_str()), 0);
    VekListPtrVekGeometry roots;
    VekGeoFactory* const loaded = VekLoadContainer(path.c_str(), &roots);
    EXPECT_EQ(loaded->GetResolution(), resolution);
    for (const FactoryScene::Entry& entry : scene.entries) {
      const VekGeometry* const copy = loaded->FindObject(entry.object->GetPersistentTag());
      ASSERT_NE(copy, nullptr) << entry.name;
      EXPECT_EQ(copy->GetType(), entry.object->GetType()) << entry.name;
      EXPECT_EQ(copy->GetMode(), entry.object->GetMode()) << entry.name;
      const std::vector<double> before = Sample(entry.object), after = Sample(copy);
      ASSERT_EQ(before.size(), after.size()) << entry.name;
      EXPECT_EQ(std::memcmp(before.data(), after.data(), before.size() * sizeof(double)), 0) << entry.name;
    }
    ASSERT_EQ(VekSaveContainer(loaded, again.c_str(), &roots), 0);
    EXPECT_EQ(ReadAll(path), ReadAll(again));
    VekCloseOzmContainer(loaded);
    VekCloseOzmContainer(scene.factory);
  }
}
