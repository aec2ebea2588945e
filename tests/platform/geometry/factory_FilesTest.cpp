// Containers in files: the same geometry comes back, and damaged files do no harm.
#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <limits>
#include <random>
#include <thread>

#include "MakeKnots.h"
#include "TemporaryFolder.h"
#include "VekByteSink.h"
#include "VekCanonicalSurface.h"
#include "VekCone.h"
#include "VekCrc32c.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometry.h"
#include "VekGeometryKind.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathScaleFunctionX.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekPCurveEquation.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekRevolutionSurface.h"
#include "VekSaveContainer.h"
#include "VekScaledContainer.h"
#include "VekSetOfPointsMapX.h"
#include "VekSimCurve.h"
#include "VekSurEdgeCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTransfoManager.h"
#include "factory_Scene.h"

namespace {

// Saves containers, loads them again and compares the copies with the originals, which are found
// by their persistent tags and reduced to numbers by sampling. Most comparisons go down to the
// last bit, others within a tolerance where a curve or function is only approximated. For damaged
// files the bytes are read whole, altered, given fitting lengths and checksums where the damage
// should get past them, and written back before loading. The helpers work on bytes in memory and
// know just as much of the format as resealing needs.
std::vector<char> ReadAll(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Copies the bytes because numbers in the file may lie at any offset, where reading through a cast
// pointer would be undefined. The caller sees to it that the whole value fits behind the offset.
template <class T>
T Get(const std::vector<uint8_t>& bytes, size_t at) {
  T value;
  std::memcpy(&value, bytes.data() + at, sizeof value);
  return value;
}
// The width written is that of T. Callers name the type, or pass a value that already has it, so
// that no neighbouring bytes are overwritten.
template <class T>
void Put(std::vector<uint8_t>& bytes, size_t at, T value) {
  std::memcpy(bytes.data() + at, &value, sizeof value);
}

// Makes all lengths and checksums fit again, as far as the chunks can be followed.
void Reseal(std::vector<uint8_t>& bytes) {
  // The header has 24 bytes with the total length at 16, followed by 4 bytes of checksum. What is
  // shorter has nothing to reseal.
  if (bytes.size() < 28) return;
  Put<uint64_t>(bytes, 16, bytes.size());
  // The checksum covers the length just written, so it has to come second. The same order holds
  // for the chunks below.
  Put<uint32_t>(bytes, 24, VekCrc32c(bytes.data(), 24));
  for (size_t at = 28; at + 20 <= bytes.size();) {
    // A chunk is 16 bytes of head, its content and 4 bytes of checksum. A forged length is cut to
    // what is left: at 28 in a file of 100 bytes, 1000 becomes 100 - 28 - 20 = 52, the checksum
    // lands at 96, and the walk ends at 100.
    const uint64_t length = std::min<uint64_t>(Get<uint64_t>(bytes, at + 8), bytes.size() - at - 20);
    Put<uint64_t>(bytes, at + 8, length);
    Put<uint32_t>(bytes, at + 16 + length, VekCrc32c(bytes.data() + at, 16 + length));
    at += 20 + length;
  }
}

// Works on its own copy and makes one to three changes. The result can still equal the original,
// as the last case cuts only once in four times.
std::vector<uint8_t> Damage(std::vector<uint8_t> bytes, std::mt19937_64& random) {
  // Leaves at least the given room behind the place, so that a value written there stays inside.
  // The bytes must be more than the room, or the remainder is taken by zero.
  const auto place = [&](size_t room) { return random() % (bytes.size() - room); };
  for (size_t times = 1 + random() % 3; times > 0; --times) {
    switch (random() % 6) {
      case 0:
      case 1:
        bytes[place(0)] ^= static_cast<uint8_t>(1 << random() % 8);
        break;
      case 2: {  // a length, a count, a tag
        const uint32_t forged[] = {
            0, 1, 0x7FFFFFFF, 0xFFFFFFFF, static_cast<uint32_t>(random()), Get<uint32_t>(bytes, place(4))};
        Put(bytes, place(4), forged[random() % 6]);
        break;
      }
      case 3: {  // a number that is possible, but not here
        const double forged[] = {0, -1, 1e-300, 1e300, NAN, INFINITY, Get<double>(bytes, place(8))};
        Put(bytes, place(8), forged[random() % 7]);
        break;
      }
      case 4: {  // a piece of the file in a wrong place
        const size_t length = 1 + random() % 64, from = place(length), to = place(length);
        // The two pieces may overlap, which memcpy does not allow.
        std::memmove(bytes.data() + to, bytes.data() + from, length);
        break;
      }
      default:
        // Keeps at least 40 bytes and cuts off at least one.
        if (random() % 4 == 0) bytes.resize(40 + random() % (bytes.size() - 40));
    }
    // Stops while the next round could still find room for its largest piece of 64 bytes and for a
    // cut above 40. The break stands outside the switch, so it ends the loop.
    if (bytes.size() < 200) break;
  }
  return bytes;
}

}  // namespace

TEST(FactoryFiles, BringBackEveryKindToTheLastBit) {
  const TemporaryFolder folder;
  const std::string path = folder.path / "all.vkg", again = folder.path / "again.vkg";
  for (const double resolution : {1e-3, 1e-1}) {
    FactoryScene scene(VekCreateOzmContainer(resolution));
    ASSERT_EQ(VekSaveContainer(scene.factory, path.c_str()), 0);
    VekListPtrVekGeometry roots;
    // Loading fills the list of roots. It is handed to the second save, so that objects are listed
    // in the same order and the two files can be compared byte by byte.
    VekGeoFactory* const loaded = VekLoadContainer(path.c_str(), &roots);
    EXPECT_EQ(loaded->GetResolution(), resolution);
    for (const FactoryScene::Entry& entry : scene.entries) {
      const VekGeometry* const copy = loaded->FindObject(entry.object->GetPersistentTag());
      ASSERT_NE(copy, nullptr) << entry.name;
      EXPECT_EQ(copy->GetType(), entry.object->GetType()) << entry.name;
      EXPECT_EQ(copy->GetMode(), entry.object->GetMode()) << entry.name;
      const std::vector<double> before = Sample(entry.object), after = Sample(copy);
      // Must stop here when the sizes differ, because the comparison below reads as many numbers
      // from both. Comparing memory also tells 0 from -0, and accepts a NaN that came back
      // unchanged.
      ASSERT_EQ(before.size(), after.size()) << entry.name;
      EXPECT_EQ(std::memcmp(before.data(), after.data(), before.size() * sizeof(double)), 0) << entry.name;
    }
    const auto copyOf = [&](const char* name) { return loaded->FindObject(scene.Find(name)->GetPersistentTag()); };
    EXPECT_NE(copyOf("intersection curve")->GetAttribute(FactoryScene::kMarkKey), nullptr);
    // The link has to lead to the cylinder of the loaded container, not to the one it was saved
    // from.
    EXPECT_EQ(copyOf("plane")->GetLinkedObject(FactoryScene::kLinkKey), copyOf("cylinder"));
    // Goes through the registered kinds, so a new kind fails here until the scene has an object of
    // it.
    for (const VekGeometryKind* kind = nullptr; (kind = VekGeometryKind::Next(kind));)
      EXPECT_GT(loaded->GetNumberOfObjects(kind->type), 0) << kind->name << " is missing in the scene";
    ASSERT_EQ(VekSaveContainer(loaded, again.c_str(), &roots), 0);
    EXPECT_EQ(ReadAll(path), ReadAll(again));
    VekCloseOzmContainer(loaded);
    VekCloseOzmContainer(scene.factory);
  }
}

// Wherever they look: frames are not made anew.
TEST(FactoryFiles, BringBackTurnedFramesToTheLastBit) {
  const TemporaryFolder folder;
  const std::string path = folder.path / "turned";
  VekGeoFactory* const factory = VekCreateOzmContainer();
  std::mt19937_64 random(1);
  std::uniform_real_distribution<double> any(-1, 1);
  VekListPtrVekGeometry roots, loaded;
  for (int i = 0; i < 100; ++i) {
    // The coordinates differ in size by factors of 100, so that rounding would show if anything
    // were computed again.
    const VekMathPoint origin(any(random), 100 * any(random), 1e4 * any(random));
    const VekMathPlane frame(origin, VekMathVector(any(random), any(random), any(random)),
                             VekMathVector(any(random), any(random), any(random)));
    // The random vectors are not at right angles. The directions for the cone and the line are
    // therefore taken from the finished frame.
    const VekMathVector x = frame.GetFirstDirection(), y = frame.GetSecondDirection();
    roots.Append(factory->CreatePlane(frame));
    roots.Append(factory->CreateCone(VekMathAxis(origin, x, y, x ^ y), 2, 0.9, 0, 5, 1, 600));
    roots.Append(factory->CreateLine(origin, VekMathDirection(x)));
  }
  VekSaveContainer(factory, path.c_str(), &roots);
  VekGeoFactory* const other = VekLoadContainer(path.c_str(), &loaded);
  for (int i = 1; i <= roots.Size(); ++i) EXPECT_EQ(Sample(loaded[i]), Sample(roots[i])) << roots[i]->IsA() << " " << i;
  VekCloseOzmContainer(other);
  VekCloseOzmContainer(factory);
}

// What was accepted once stays, although what it stands on was shortened, redefined or is larger than the model space.
TEST(FactoryFiles, BringBackWhatWasChangedBelow) {
  const FactoryScene scene(VekCreateOzmContainer());
  for (const FactoryScene::Entry& entry : scene.entries) {
    if (entry.object->IsATypeOf(VekCurve::kType)) {
      VekCurve* const curve = static_cast<VekCurve*>(entry.object);
      const double low = curve->GetLimits().GetLowParam(), high = curve->GetLimits().GetHighParam();
      // Keeps the part from 30 to 60 percent: limits of 0 and 10 become 3 and 6. Surfaces are
      // shortened in the same way in both directions.
      curve->SetLimits(VekCrvLimits(0.7 * low + 0.3 * high, 0.4 * low + 0.6 * high, curve->GetParamReference()));
    } else if (entry.object->IsATypeOf(VekSurface::kType)) {
      VekSurface* const surface = static_cast<VekSurface*>(entry.object);
      double a, b, c, d;
      surface->GetLimits().GetExtremities(a, b, c, d);
      surface->SetLimits(VekSurLimits(0.7 * a + 0.3 * c, 0.7 * b + 0.3 * d, 0.4 * a + 0.6 * c, 0.4 * b + 0.6 * d,
                                      surface->GetParamReference()));
    }
  }
  // The curves of the intersection have no part in common any more.
  VekSurface* const elsewhere = static_cast<VekSurface*>(scene.Find("draft"));
  double u0, v0, u1, v1;
  elsewhere->GetLimits().GetExtremities(u0, v0, u1, v1);
  static_cast<VekPLine*>(scene.Find("section on the cylinder"))
      ->Set(elsewhere->CreateParam(u0, v0), elsewhere->CreateParam(u1, v0), elsewhere);
  std::vector<VekGeometry*> objects;
  for (const FactoryScene::Entry& entry : scene.entries) objects.push_back(entry.object);
  VekCurve* const bent = static_cast<VekCurve*>(scene.Find("NURBS curve"));
  objects.push_back(scene.factory->CreatePointOnCurve(bent->CreateParam(0.5, 9), bent));  // on an arc that is not there
  objects.push_back(scene.factory->CreateLine(VekMathPoint(), VekMathPoint(1e7, 0, 0)));
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles.Set(i, VekMathPoint(i, i * i, 0));
  VekKnotVector knots = MakeKnots(3, {0, 1e-12, 2});  // nearer to each other than lengths that count
  objects.push_back(scene.factory->CreateNurbsCurve(knots, 0, poles, nullptr));
  // The same knots were accepted a moment ago, so only the offset can be the reason for the
  // refusal.
  knots.SetIndexOffset(7);
  EXPECT_THROW(scene.factory->CreateNurbsCurve(knots, 0, poles, nullptr), VekGeometricObjectsInputError::ThrowSmartPtr);

  // Deeper inside each other than readers believe: a spline goes into the file in their place.
  const double linear[] = {0, 1};
  std::unique_ptr<VekMathFunctionX> nested = std::make_unique<VekMathPolynomX>(1, linear);
  // The deep copy is made while the former function still exists, and only then does reset free
  // that one. Each round adds one more level.
  for (int i = 0; i < 80; ++i) nested.reset(VekMathScaleFunctionX(nested.get(), i % 2 ? 0.5 : 2, 1).DeepDuplicate());
  VekSurface* const plane = static_cast<VekSurface*>(scene.Find("plane"));
  const VekMathPolynomX v(1, linear);
  VekCurve* const deep = scene.factory->CreatePCurveEquation(nested.get(), &v, 0, 1, 0, 1, plane);
  // This curve is not put among the objects, since its spline cannot match to the last bit. Its
  // end is compared within a tolerance further down.
  const unsigned deepTag = deep->GetPersistentTag();

  // A mapping that passed through many curves on its way.
  std::unique_ptr<VekMapX> longWay;
  VekCurve* const start = scene.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(5, 0), plane);
  VekCurve* last = start;
  for (int i = 0; i < 60; ++i) {
    VekCurve* const next = scene.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(5, 0), plane);
    std::unique_ptr<VekMapX> step =
        std::make_unique<VekSetOfPointsMapX>(last, last->GetLimits(), next, next->GetLimits(), 1e-3, nullptr);
    // The first step becomes the way itself and gives up its ownership. Later ones are composed
    // with what has been gathered, and the former way is freed after the new one exists.
    longWay.reset(longWay ? VekMapX::CreateComposition(longWay.get(), step.get()) : step.release());
    last = next;
  }
  std::vector<std::unique_ptr<VekMapX>> maps;
  maps.push_back(std::move(longWay));
  objects.push_back(VekMakeGeometry<VekSurEdgeCurve>(scene.factory, std::move(maps), 0.0, plane));

  // An edge curve becomes shorter when it takes in a shorter curve. What was swept from it does not.
  VekMathSetOfPoints corners(4);
  // The corners are (20, 0), (21, 10), (20, 20) and (21, 30). With knots at 0, 10, 20 and 30 and
  // straight pieces, the parameter equals y.
  for (int i = 0; i < 4; ++i) corners.Set(i, VekMathPoint(20 + i % 2, 10 * i, 0));
  VekCurve* const whole = scene.factory->CreateNurbsCurve(MakeKnots(1, {0, 10, 20, 30}), 0, corners, nullptr);
  VekSimCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(scene.factory)->CreateSimCurve(whole);
  // Taken before the merge, while the edge still reaches from 0 to 30. Both surfaces below are
  // swept over this full length, so they have to be made first as well.
  const VekCrvLimits all = edge->GetLimits();
  objects.push_back(scene.factory->CreateTabulatedCylinder(edge, all, VekMathDirection(0, 0, 1), 0, 5));
  objects.push_back(scene.factory->CreateRevolutionSurface(edge, all, VekMathAxis(), 0, 1));
  // Lies exactly on the piece of the whole curve between the parameters 10 and 20, which is why
  // the merge can match the two.
  VekCurve* const middle = scene.factory->CreateLine(VekMathPoint(21, 10, 0), VekMathPoint(20, 20, 0));
  ASSERT_EQ(edge->MergeCurve(whole, VekCrvLimits(10, 20, whole->GetParamReference()), middle, middle->GetLimits(),
                             nullptr, 1),
            0);
  // Shows that the edge really became shorter. Otherwise the surfaces would prove nothing.
  ASSERT_EQ(edge->GetMaxLimits().GetLowParam(), 10);

  const TemporaryFolder folder;
  const std::string path = folder.path / "changed.vkg";
  VekSaveContainer(scene.factory, path.c_str());
  std::unique_ptr<VekTransfoManager> images;
  // A scaled copy with factor 1 has to pass the same comparison as a file, because nothing may
  // move.
  for (VekGeoFactory* const copy :
       {VekLoadContainer(path.c_str()), VekCreateScaledContainer(scene.factory, 1, images)}) {
    for (const VekGeometry* const object : objects) {
      const VekGeometry* const again = copy->FindObject(object->GetPersistentTag());
      const std::vector<double> before = Sample(object), after = Sample(again);
      ASSERT_EQ(before.size(), after.size()) << object->IsA();
      EXPECT_EQ(std::memcmp(before.data(), after.data(), before.size() * sizeof(double)), 0) << object->IsA();
    }
    const VekCurve* const again = static_cast<const VekCurve*>(copy->FindObject(deepTag));
    EXPECT_LT(again->EvalPoint(again->GetEndLimit()).DistanceTo(deep->EvalPoint(deep->GetEndLimit())), 1e-4);
    VekCloseOzmContainer(copy);
  }
  VekCloseOzmContainer(scene.factory);
}

// Functions of callers have no form in files. This one is flat where its waves begin: at even places.
TEST(FactoryFiles, KeepTheWavesOfFunctionsWithoutForm) {
  // The sine is zero at all multiples of 1/32, and its fourth power is flat there. Sampling only
  // at halves, quarters and so on down to 1/32 would see a function that is zero everywhere,
  // though it reaches 1 at 1/64.
  static constexpr double kTurn = 32 * VekPI;
  class Waves : public VekMathFunctionX {
    const char* IsA() const override { return "Waves"; }
    bool IsOption(int) const override { return true; }
    VekMathFunctionX* Duplicate() const override { return new Waves(*this); }
    double Eval(const double& t) const override { return std::pow(std::sin(kTurn * t), 4); }
    void Eval(const double& t, int, double* f, double* df, double* d2f) const override {
      const double s = std::sin(kTurn * t), c = std::cos(kTurn * t);
      // A caller may pass null for what it does not need. With s' = kTurn * c and c' = -kTurn * s,
      // the second derivative of the fourth power comes to the form below.
      if (f) *f = std::pow(s, 4);
      if (df) *df = 4 * kTurn * std::pow(s, 3) * c;
      if (d2f) *d2f = 4 * kTurn * kTurn * s * s * (3 * c * c - s * s);
    }
  };
  const Waves waves;
  // The functions are private in the class above, so they are called through the base.
  const VekMathFunctionX& given = waves;
  const std::unique_ptr<VekMathFunctionX> kept = VekApproximateByQuintics(given, 0, 1, 1e-6);
  for (int i = 0; i <= 1000; ++i) ASSERT_NEAR(kept->Eval(i / 1000.), given.Eval(i / 1000.), 3e-6) << i;
}

// Roots may be listed in any order: tags come as they are listed, and the container walks in their order all the same.
TEST(FactoryFiles, MayListNewerObjectsFirst) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekListPtrVekGeometry roots;
  std::vector<VekGeometry*> lines;
  for (int i = 0; i < 100; ++i) lines.push_back(factory->CreateLine(VekMathPoint(), VekMathPoint(i + 1, 0, 0)));
  // 37 and 100 have no common factor, so each line is listed exactly once, in the order 0, 37, 74,
  // 11 and so on.
  for (int i = 0; i < 100; ++i) roots.Append(lines[static_cast<size_t>(i * 37 % 100)]);
  const TemporaryFolder folder;
  const std::string path = folder.path / "order.vkg";
  VekSaveContainer(factory, path.c_str(), &roots);
  VekGeoFactory* const loaded = VekLoadContainer(path.c_str());
  // Leaves a gap in the middle that the walk has to step over.
  loaded->Remove(loaded->FindObject(lines[50]->GetPersistentTag()));
  VekGeometry* next = nullptr;
  // The lines were created in the order of their tags. The walk must follow that order, not the
  // one in which the file lists them, and finding by tag must lead to the same objects.
  for (const VekGeometry* const line : lines) {
    if (line == lines[50]) continue;
    next = loaded->Next(next);
    ASSERT_NE(next, nullptr);
    EXPECT_EQ(next->GetPersistentTag(), line->GetPersistentTag());
    EXPECT_EQ(loaded->FindObject(line->GetPersistentTag()), next);
  }
  EXPECT_EQ(loaded->Next(next), nullptr);
  VekCloseOzmContainer(loaded);
  VekCloseOzmContainer(factory);
}

// What was removed while something stands on it is saved, and is no more there than it was.
TEST(FactoryFiles, DoNotBringBackWhatWasRemoved) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  VekPLine* const line = factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(1, 0), plane);
  factory->Remove(plane);
  const TemporaryFolder folder;
  const std::string path = folder.path / "removed.vkg";
  VekSaveContainer(factory, path.c_str());
  std::unique_ptr<VekTransfoManager> images;
  for (VekGeoFactory* const copy : {VekLoadContainer(path.c_str()), VekCreateScaledContainer(factory, 10, images)}) {
    // Only the line counts. The plane came along because the line needs it, but stays removed.
    EXPECT_EQ(copy->GetNumberOfObjects(), 1);
    VekPLine* const again = static_cast<VekPLine*>(copy->FindObject(line->GetPersistentTag()));
    ASSERT_NE(again, nullptr);
    VekSurface* const below = again->GetSurface();
    EXPECT_EQ(VekOzmValidObject(below), 0);
    copy->Remove(again);
    // With the line goes the last thing that stood on the plane, so now the plane itself must be
    // gone and no longer just removed.
    EXPECT_EQ(VekOzmValidObject(below), 2);
    VekCloseOzmContainer(copy);
  }
  VekCloseOzmContainer(factory);
  EXPECT_THROW(VekLoadContainer(folder.path.c_str()), VekGeometricObjectsInputError::ThrowSmartPtr);
}

// Others go on working in the model while it is saved.
TEST(FactoryFiles, HoldTheModelOfOneMoment) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  std::atomic<bool> isSaved{false};
  std::vector<std::thread> threads;
  for (int k = 0; k < 3; ++k)
    threads.emplace_back([&] {
      while (!isSaved) {
        VekPlane* const own = factory->CreatePlane(VekMathPlane());
        // One line stands on a plane of this thread, the other on the plane that all threads
        // share, whose use count therefore changes constantly during the saves.
        VekPLine* const lines[] = {factory->CreatePLine(own->CreateParam(0, 0), own->CreateParam(1, 0), own),
                                   factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(1, 0), plane)};
        // The plane goes first, while its line still stands on it. A save may fall between any two
        // of these steps and must still give a file that loads.
        factory->Remove(own), factory->Remove(lines[0]), factory->Remove(lines[1]);
      }
    });
  const TemporaryFolder folder;
  const std::string path = folder.path / "shared.vkg";
  for (int i = 0; i < 50; ++i) {
    VekSaveContainer(factory, path.c_str());
    VekGeoFactory* const loaded = VekLoadContainer(path.c_str());
    EXPECT_NE(loaded->FindObject(plane->GetPersistentTag()), nullptr);
    VekCloseOzmContainer(loaded);
  }
  // The threads run until the last file has been checked. They have to be joined before the
  // objects are counted and the container is closed.
  isSaved = true;
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(factory->GetNumberOfObjects(), 1);
  // Each line on the shared plane took one use and gave it back. A lost update would leave another
  // number.
  EXPECT_EQ(plane->GetUseCount(), 1);
  VekCloseOzmContainer(factory);
}

// A model that could not be loaded again is not saved, and leaves the former file alone.
TEST(FactoryFiles, AreNotOverwrittenByWhatCannotBeRead) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  factory->CreateLine(VekMathPoint(), VekMathPoint(1, 0, 0));
  const TemporaryFolder folder;
  const std::string path = folder.path / "finite.vkg";
  VekSaveContainer(factory, path.c_str());
  const std::vector<char> former = ReadAll(path);
  constexpr double kMost = std::numeric_limits<double>::max();  // so far up that its end has no place
  // The factory itself accepts the helix, so the error below comes from saving.
  ASSERT_NE(factory->CreateHelix(VekMathAxis(), VekMathPoint(10, 0, 0), 167, 0, kMost), nullptr);
  EXPECT_THROW(VekSaveContainer(factory, path.c_str()), VekGeometricObjectsInputError::ThrowSmartPtr);
  // Comparing the bytes shows that the refusal came before anything was written over the former
  // file.
  EXPECT_EQ(ReadAll(path), former);
  VekCloseOzmContainer(factory);
}

// Loads copies with flipped bits, forged lengths and numbers, moved pieces and cut ends; in half of them the checksums
// were made right again, so that the damage reaches the objects. Each ends in the input error or in sound geometry.
// FACTORY_DAMAGES asks for another number of copies.
TEST(FactoryFiles, DamageEndsInAClearErrorOrSoundGeometry) {
  const char* const asked = std::getenv("FACTORY_DAMAGES");
  const int copies = asked ? std::atoi(asked) : 3000;
  const FactoryScene scene(VekCreateOzmContainer());
  const TemporaryFolder folder;
  const std::string path = folder.path / "sound.vkg";
  VekSaveContainer(scene.factory, path.c_str());
  const std::vector<char> saved = ReadAll(path);
  const std::vector<uint8_t> sound(saved.begin(), saved.end());
  VekCloseOzmContainer(scene.factory);
  int refused = 0;
  // The usual run starts from a fixed seed and repeats the same damages. When a number of copies
  // is asked for, every run tries others.
  std::mt19937_64 random(asked ? std::random_device()() : 1);
  for (int i = 0; i < copies; ++i) {
    std::vector<uint8_t> bytes = Damage(sound, random);
    // Copies with odd numbers are resealed. The others keep checksums that mostly no longer fit.
    if (i % 2) Reseal(bytes);
    // The stream is a temporary and closes at the end of this statement, so the file is complete
    // before it is loaded.
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    VekGeoFactory* loaded = nullptr;
    try {
      // Only the input error is caught. Any other exception leaves the loop and fails the test.
      loaded = VekLoadContainer(path.c_str());
    } catch (const VekGeometricObjectsInputError::ThrowSmartPtr& error) {
      ++refused;
      EXPECT_STRNE(error->GetParameter(1), "");
      continue;
    }
    for (const VekGeometry* object = nullptr; (object = loaded->Next(object));) {
      // The numbers are not looked at. Evaluating every object that was let in is the test, since
      // bad counts or references would show here.
      Sample(object);
      const auto* const surface = dynamic_cast<const VekCanonicalSurface*>(object);
      if (!surface) continue;
      VekMathAxis axis;
      VekMathVector x, y, z;
      surface->GetAxis(axis), axis.GetDirections(x, y, z);
      // The products of directions at right angles are zero. A NaN fails too, because it is not
      // less than anything.
      EXPECT_LT(std::abs(x * y) + std::abs(y * z) + std::abs(z * x), 1e-5) << surface->IsA();
    }
    VekCloseOzmContainer(loaded);
  }
  // About half of the copies have broken checksums, and some of the resealed ones are refused as
  // well. Some must also load, or the checks on objects would never run.
  EXPECT_GT(refused, copies / 2);
  EXPECT_LT(refused, copies);
}

// Of two directions at right angles, one was damaged.
TEST(FactoryFiles, RefuseSkewDirections) {
  const VekMathPlane frame(VekMathPoint(), VekMathVector(0.6, 0.8, 0), VekMathVector(-0.8, 0.6, 0));
  const TemporaryFolder folder;
  const std::string path = folder.path / "skew.vkg";
  for (const bool isPlane : {true, false}) {
    VekGeoFactory* const factory = VekCreateOzmContainer();
    if (isPlane)
      factory->CreatePlane(frame);
    else
      factory->CreateCircle(5, frame);
    VekSaveContainer(factory, path.c_str());
    VekCloseOzmContainer(factory);
    const std::vector<char> saved = ReadAll(path);
    std::vector<uint8_t> bytes(saved.begin(), saved.end());
    // Looks for the first coordinate of the second direction, -0.8, at every byte, as its offset
    // is not known here.
    size_t at = 0;
    while (at + 8 < bytes.size() && Get<double>(bytes, at) != frame.GetSecondDirection()[0]) ++at;
    // The second direction becomes (0.8, 0.6, 0). It still has length 1, but its product with
    // (0.6, 0.8, 0) is now 0.96 instead of 0. With the checksums resealed, only the angle is left
    // as a reason to refuse.
    Put<double>(bytes, at, 0.8), Reseal(bytes);
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    EXPECT_THROW(VekLoadContainer(path.c_str()), VekGeometricObjectsInputError::ThrowSmartPtr) << isPlane;
  }
}
