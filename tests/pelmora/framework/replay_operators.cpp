// An operator as families write them, recorded in one process and replayed in others: with the same results, with
// changed ones, at other scales, and from records that can not be read.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "RunElsewhere.h"
#include "TemporaryFolder.h"
#include "VekCartesianPoint.h"
#include "VekEllipse.h"
#include "VekError.h"
#include "VekExtGeoOperator.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekLockCurve.h"
#include "VekMathPlane.h"
#include "VekObjectModel.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekRefuseRecord.h"
#include "VekReplayFile.h"
#include "VekReplayOzmRecord.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace fs = std::filesystem;

namespace {

// By the loader below: the curve that the operator works on, and the scale of its container.
const VekCurve* lastLoaded = nullptr;
// A copy of the number, as the container is closed by the time a test looks. The curve pointer
// above may then point to nothing alive, so the tests only hand it to VekOzmValidObject and never
// follow it.
double lastScale = 0;

// Finds the place at a ratio of a curve, and draws a tangent there.
class HalfwayPtCrv : public VekGeoOperator {
 public:
  // The lock is taken in the name of this operator and given back by the destructor with the same
  // pair, so the operator has to end before the container of the curve is closed.
  HalfwayPtCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve)
      : VekGeoOperator(factory), configuration_(configuration), curve_(curve) {
    VekLockCurve(curve_, this);
  }
  ~HalfwayPtCrv() override { VekUnlockCurve(curve_, this); }
  // The string is static because callers receive a pointer to it. The same name is given to the
  // loader and to the recorder below, and the three have to agree.
  const VekString* GetOperatorId() override {
    static const VekString id("HalfwayPtCrv");
    return &id;
  }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void SetRatio(double ratio) { ratio_ = ratio; }
  void SetLength(double length) { length_ = length; }

  // LoadHalfwayPtCrv reads these in the same order. A new value goes to the end and raises the
  // version, so that records without it can still be read up to where they stop.
  void WriteInput(VekOzmStream& stream) override {
    VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
    VekGeometryPack pack(configuration_.Get(), nullptr);
    pack.AddCurve(curve_);
    pack.Stream(stream);
    stream.WriteDouble(ratio_);
    stream.WriteDouble(length_);  // since version 2
  }
  // The parameter comes first, then the pack, and ValidateOutput has to read them in this order.
  void WriteOutput(VekOzmStream& stream) override {
    stream.WriteCrvParam(param_, curve_);
    VekGeometryPack pack(configuration_.Get(), nullptr);
    pack.AddCurve(tangent_);
    pack.AddPoint(place_);
    pack.Stream(stream);
  }
  // Answers 1 if the run agrees with the record and 0 if not. Recorded values are brought to the
  // present scale while they are read, so both sides are compared at the size of this run.
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
    if (scale && VekGeoQBRScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
    VekCrvParam expected;
    VekGeoQBRScaleManager::ReadCrvParam(scale, stream, curve_, expected);
    // The parameter is checked before the geometry, as a different place on the curve already
    // settles the answer.
    if (std::abs(expected - param_) > GetFactory()->GetResolution()) return 0;
    VekGeometryPack recorded(configuration_.Get(), nullptr), current(configuration_.Get(), nullptr);
    recorded.UnStream(stream, static_cast<VekBoolean>(scale != nullptr));
    current.AddPoint(place_);
    current.AddCurve(tangent_);
    // A mere warning counts as a change as well, so a shift of two resolutions is enough to make
    // the replay invalid.
    return current.Compare(&recorded, &out) == VekCheckOK;
  }

 protected:
  int RunOperator() override {
    param_.SetParam(ratio_, curve_->GetLimits());
    // A change of the results, in resolutions, that another release might have brought.
    const char* change = std::getenv("HALFWAY_CHANGE");
    // Given in resolutions, so the same number means the same change at each scale; unset means
    // none. The point and the tangent move together while the parameter stays, so it is the
    // comparison of the packs that has to notice.
    const VekMathVector shift(0, 0, (change ? std::atof(change) : 0) * GetFactory()->GetResolution());
    const VekMathPoint from = curve_->EvalPoint(param_) + shift;
    VekMathVector along = curve_->EvalFirstDeriv(param_);
    // Brings the derivative to the wanted length. It must not be zero, or there would be no
    // direction to keep.
    along = along * (length_ / along.Norm());
    place_ = GetFactory()->CreateCartesianPoint(from);
    tangent_ = GetFactory()->CreateLine(from, from + along);
    return 0;
  }

 private:
  VekConfigurationRef configuration_;
  VekCurve* curve_;
  // The length of 1 is also what a record of version 1 gets, as it brings none of its own.
  double ratio_ = 0.5, length_ = 1;
  VekCrvParam param_;
  VekPoint* place_ = nullptr;
  VekCurve* tangent_ = nullptr;
};

// Reads what WriteInput wrote and rebuilds the operator in the container that the pack brings. The
// version is looked at before the first read, since the layout of a newer record is unknown. The
// caller receives the operator and has to delete it; null means that nothing was loaded.
VekOzmOperator* LoadHalfwayPtCrv(VekOzmStream& stream, short level, short version) {
  if (version > 2) return VekRefuseRecord(level, version);
  VekSoftwareConfiguration* configuration = nullptr;
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  VekGeometryPack pack(configuration, nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleInput);
  if (pack.GetNumberOfCurves() != 1) {
    VekOzmnull();
    return nullptr;
  }
  VekGeoFactory* factory = pack.GetFactory();
  // The pack ends with this function while the operator lives on and needs the manager again in
  // ValidateOutput. That is why it is kept for the replay and then tied to the operator.
  VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::KeepForReplay(pack.GetScaleManager(1), factory);
  VekCurve* const curve = pack.GetCurve();
  lastLoaded = curve;
  lastScale = factory->GetToleranceObject().Scale();
  // Held by a smart pointer until the end, so that an exception from one of the reads below frees
  // the operator and unlocks the curve.
  auto op = std::make_unique<HalfwayPtCrv>(factory, configuration, curve);
  VekGeoQBRScaleManager::SetScaleManager(op.get(), scale);
  double value = 0;
  // The number after the stream is the power of the scale that applies. A ratio has power 0 and
  // stays 0.37 at scale 100, while the length has power 1 and goes from 25 to 2500.
  VekGeoQBRScaleManager::ReadDouble(scale, stream, 0, value);
  op->SetRatio(value);
  if (version >= 2) {
    VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, value);
    op->SetLength(value);
  }
  return op.release();
}
// Made before main runs, so the loader is known to whichever test asks first. The 2 is the newest
// version and goes with the check at the top of the loader.
const VekReplayLoader loader("HalfwayPtCrv", &LoadHalfwayPtCrv, 2);

// A recorded run over part of an ellipse, not begun at its start.
fs::path Record(const fs::path& folder) {
  VekGeoFactory* factory = VekCreateOzmContainer();
  VekSoftwareConfiguration* configuration = VekCreateSoftwareConfiguration();
  const VekMathPlane plane(VekMathPoint(300, -20, 7), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  {
    // In a block of its own, because the destructor unlocks the curve and so must run before the
    // container is closed.
    HalfwayPtCrv op(factory, configuration, factory->CreateEllipse(120, 45, plane, 0.3, 4.5));
    op.SetRatio(0.37);
    op.SetLength(25);
    // Recording is switched on just for this run and off again after it, so that no other operator
    // of the process writes into the folder.
    VekOzmReplayRecord::Arm(folder.c_str(), "HalfwayPtCrv");
    op.Run();
    VekOzmReplayRecord::Arm(nullptr, nullptr);
  }
  VekSoftwareConfigurationRelease(configuration, nullptr);
  VekCloseOzmContainer(factory);
  // Takes the first entry it meets, so the folder must have been empty before. An empty path tells
  // the test that nothing was recorded.
  for (const auto& entry : fs::directory_iterator(folder)) return entry.path();
  return {};
}

}  // namespace

TEST(ReplayOperators, HostsFindTheReplayObjectsByName) {
  for (const auto& [name, op] :
       {std::pair{"VekGeoStreamFactory", "VekMassProperties1D"}, {"VekGeoImplStreamFactory", "VekConnectSurSur"}}) {
    auto* const replay = static_cast<VekExtOzmReplay*>(VekCreateInstance(name, "VekIOzmStreamFactory"));
    ASSERT_NE(replay, nullptr) << name;
    EXPECT_TRUE(replay->IsAKindOf("VekExtOzmReplay"));
    VekListValVekString ids;
    EXPECT_EQ(replay->GetAvailableOperators(ids), 0);
    // Places in this list count from 1, and a name that is missing does not give a positive one.
    EXPECT_GT(ids.Locate(op), 0);
    const std::unique_ptr<char[]> library(replay->GetSharedlibOfOperator(op));
    EXPECT_STREQ(library.get(), "VekPelmora");
    for (int i = 1; i <= ids.Size(); ++i) {
      const char* const id = ids[i].ConvertToChar();
      EXPECT_NE(VekFindReplayLoader(library.get(), id), nullptr) << id;
    }
    replay->Release();
  }
}

TEST(ReplayOperators, TellsChangedResultsFromRoundingAtEveryScale) {
  const TemporaryFolder folder;
  const std::string record = Record(folder.path);
  ASSERT_FALSE(record.empty());
  for (const char* scale : {"", "0.01", "100"})
    for (const auto& [change, valid] : {std::pair{"0", true}, {"1e-6", true}, {"2", false}, {"6", false}}) {
      // Each combination gets a process of its own, which finds its settings in the environment.
      // The path is quoted for the shell. An empty scale stands for 1, and a change of a millionth
      // of a resolution has to pass as rounding.
      const std::string environment = "RECORD='" + record + "' VekOzmDebug=1 OzmScaleValue=" + scale +
                                      " HALFWAY_CHANGE=" + change + " EXPECTED=" + (valid ? "1" : "0");
      EXPECT_EQ(RunElsewhere(environment, "ReplayElsewhere.DISABLED_Replay"), 0) << scale << " " << change;
    }
}

// The other half of the test above.
TEST(ReplayElsewhere, DISABLED_Replay) {
  // Disabled because it needs RECORD, EXPECTED and OzmScaleValue from the test that starts it;
  // without them it would read null pointers.
  VekOzmOutput out(VekOzmOutput::Standard);
  const VekReplayResult result = VekReplayOzmRecord(std::getenv("RECORD"), out, false);
  EXPECT_TRUE(result.loaded && result.runCode == 0);
  EXPECT_EQ(result.valid, std::atoi(std::getenv("EXPECTED")) != 0);
  const char* scale = std::getenv("OzmScaleValue");
  EXPECT_DOUBLE_EQ(lastScale, *scale ? std::atof(scale) : 1);
  EXPECT_NE(VekOzmValidObject(lastLoaded), 0);  // its container is closed
}

// Scale 1 is no scaling, so nothing is missing then. Only at 100 does an operator without a
// manager have to be reported.
TEST(ReplayOperators, ToldWhenALoaderForgetsTheScale) {
  for (const auto& [scale, count] : {std::pair{"", "0"}, {"1", "0"}, {"100", "1"}})
    EXPECT_EQ(RunElsewhere(std::string("VekOzmDebug=1 OzmScaleValue=") + scale + " EXPECTED=" + count,
                           "ReplayElsewhere.DISABLED_Unscaled"),
              0)
        << scale;
}

TEST(ReplayElsewhere, DISABLED_Unscaled) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  // Has a replay object but is never given a scale manager, which is just what a forgetful loader
  // would leave.
  auto op = std::make_unique<VekGeoOperator>(factory);
  auto* const replay = new VekExtOzmReplay;
  op->RequireExtensible()->SetReplay(replay);
  // The order matters: capture first, then end the operator, then flush, as text still in a buffer
  // would not be among what was captured.
  testing::internal::CaptureStdout();
  op.reset();
  VekOzmOutput::GetOut().Flush();
  const bool isTold = testing::internal::GetCapturedStdout().find("No ScaleManager for operator") != std::string::npos;
  EXPECT_EQ(isTold, std::atoi(std::getenv("EXPECTED")) != 0);
  replay->Release();
  VekCloseOzmContainer(factory);
}

TEST(ReplayOperators, RefusesWhatItCanNotReadAndLeavesNothingBehind) {
  const TemporaryFolder folder;
  const std::string path = Record(folder.path);
  const VekReplayFile sound = VekReplayFile::Load(path.c_str());
  // Sections that are sound in themselves, for another loader.
  VekOzmStream nothing, point;
  // After this one value the stream is at its end, so a loader that goes on reading runs out of
  // data.
  nothing.WriteBoolean(0);
  point.WriteBoolean(0);
  for (const int count : {0, 1, 0}) point.WriteLong(count);  // announces a curve
  VekGeoFactory* factory = VekCreateOzmContainer();
  VekGeometry* object = factory->CreateCartesianPoint(1, 2, 3);
  point.WriteGeometryZ9(&object, 1);
  // The point is already in the stream as bytes, so its container is no longer needed.
  VekCloseOzmContainer(factory);
  const auto bytes = [](const VekOzmStream& stream) {
    std::vector<unsigned char> all(stream.GetLength());
    stream.GetMemoryCopy(all.data(), all.size());
    return all;
  };

  const struct {
    const char* name;
    void (*alter)(VekReplayFile&);
    const std::vector<unsigned char> input;  // empty: the sound one
    const char* told;
  } cases[] = {
      {"older version", [](VekReplayFile& file) { file.versionOfStream = 1; }, {}, "valid"},
      {"unknown version", [](VekReplayFile& file) { file.versionOfStream = 3; }, {}, "HalfwayPtCrv was not loaded"},
      {"unknown operator", [](VekReplayFile& file) { file.id = "Elsewhere"; }, {}, "has no VekLoadElsewhere"},
      {"too short", [](VekReplayFile&) {}, bytes(nothing), "holds the end"},
      {"a point for a curve", [](VekReplayFile&) {}, bytes(point), "a curve"},
  };
  for (const auto& c : cases) {
    // Starts from the sound record each time, so that no case inherits the change of an earlier
    // one, though all are saved to the same path.
    VekReplayFile file = sound;
    c.alter(file);
    if (!c.input.empty()) file.input = c.input;
    ASSERT_TRUE(file.Save(path));
    // Several cases are refused before the loader notes a curve. Without the reset the check at
    // the end would look at the curve of an earlier case.
    lastLoaded = nullptr;
    VekOzmOutput out(VekOzmOutput::Memory);
    std::string told;
    try {
      const VekReplayResult result = VekReplayOzmRecord(path.c_str(), out, true);
      out.Get(told);
      // This only tells that the record was loaded. The older version replays with a length of 1
      // instead of 25, so its results are not asked to agree.
      if (result.loaded) told = "valid";
    } catch (VekError::ThrowSmartPtr& caught) {
      // A refusal may come as a message in the output or as an exception; both end up in one
      // string for the check below.
      told = caught->GetMessageText().ConvertToChar();
    }
    EXPECT_NE(told.find(c.told), std::string::npos) << c.name << ": " << told;
    EXPECT_NE(VekOzmValidObject(lastLoaded), 0) << c.name;  // null, or in a closed container
  }
}
