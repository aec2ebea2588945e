/*
 * Checks that geometry written to a stream comes back intact, and that an operator's record can be
 * run again and judged against its recorded result. Two small operators carry the replay test:
 * Advance shortens a curve and writes a Step into its own record, and the load functions
 * registered at start-up rebuild both from the stream. Reading must follow the order of writing,
 * and a parameter needs its curve read first. liveOperators and lastLoaded let the test see what a
 * replay has released.
 */
#include <gtest/gtest.h>

#include <limits>
#include <memory>
#include <string>
#include <vector>

#include "TemporaryFolder.h"
#include "VekCrvLimits.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGetEntryPoint.h"
#include "VekGuard.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathPoint.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekReplayFile.h"
#include "VekReplayOzmRecord.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurLimits.h"

namespace {

// Closes its container at the end of a scope, and geometry pointers taken from it must not be used
// after that. Without an argument it opens a new container; given the factory of a stream that was
// read, it takes that one over.
struct Container {
  VekGeoFactory* factory;
  explicit Container(VekGeoFactory* opened = VekCreateOzmContainer()) : factory(opened) {}
  ~Container() { VekCloseOzmContainer(factory); }
};

std::vector<char> GetBytes(const VekOzmStream& stream) {
  std::vector<char> bytes(stream.GetLength());
  stream.GetMemoryCopy(bytes.data(), bytes.size());
  return bytes;
}

// Counted up in the constructors and down in the destructors of Step and Advance, so zero after a
// replay shows that the operator and its tool were both deleted.
int liveOperators = 0;
const VekGeometry* lastLoaded = nullptr;

// A tool that an operator is given, with a record of its own inside the operator's.
class Step : public VekOzmOperator {
 public:
  explicit Step(VekCurve* guide) : VekOzmOperator(nullptr), guide(guide) { ++liveOperators; }
  ~Step() override { --liveOperators; }
  const VekString* GetOperatorId() override {
    static const VekString id("Step");
    return &id;
  }
  void WriteInput(VekOzmStream& stream) override {
    VekGeometry* geometry = guide;
    stream.WriteGeometryZ9(&geometry, 1);
  }
  VekExtOzmReplay* IsRecordable(short& level, short& version) override {
    return level = 1, version = 1, new VekExtOzmReplay;
  }
  VekCurve* guide;
};

// Moves along a curve by a quarter of its length, and leaves the curve shorter than it was.
class Advance : public VekOzmOperator {
 public:
  Advance(VekCurve* along, Step* step, const VekCrvParam& start)
      : VekOzmOperator(along->GetFactory()), curve(along), tool(step), param(start) {
    ++liveOperators;
  }
  ~Advance() override { --liveOperators; }
  const VekString* GetOperatorId() override {
    static const VekString id("Advance");
    return &id;
  }
  // LoadAdvance reads these four parts back in the same order: configuration, tool, curve,
  // parameter. The tool writes its guide too, and RunOperator later tells whether both came back
  // as one object.
  void WriteInput(VekOzmStream& stream) override {
    VekExtOzmReplay::StreamConfig(GetSoftwareConfiguration(), stream);
    VekExtOzmReplay().VekSaveOzmReplay(tool, stream, 999, 1, 0, nullptr);
    VekGeometry* geometry = curve;
    stream.WriteGeometryZ9(&geometry, 1, "InputGeometry");
    stream.WriteCrvParam(param, curve);
  }
  void WriteOutput(VekOzmStream& stream) override {
    VekGeometry* geometry = curve;
    stream.WriteGeometryZ9(&geometry, 1);
    stream.WriteCrvParam(param, curve);
  }
  // Reads in the order of WriteOutput and compares with the members as the new run left them. The
  // recorded curve must be another object than the replayed one, with equal limits; the parameter
  // may differ by less than five resolutions.
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) override {
    VekGeometry* recorded = nullptr;
    VekCrvParam recordedParam;
    stream.ReadGeometryZ9(&recorded, 1);
    stream.ReadCrvParam(recordedParam, static_cast<VekCurve*>(recorded));
    return recorded != curve && static_cast<VekCurve*>(recorded)->GetLimits() == curve->GetLimits() &&
           std::abs(recordedParam - param) < 5 * GetFactory()->GetResolution();
  }

 protected:
  VekExtOzmReplay* IsRecordable(short&, short&) override { return new VekExtOzmReplay; }
  int RunOperator() override {
    // Fetched before the curve is changed. With limits 0 to 8 and a start at 0, the parameter
    // becomes 2 and the curve keeps 2 to 8.
    const VekCrvLimits limits = curve->GetLimits();
    param += (limits.GetHighParam() - limits.GetLowParam()) / 4;
    curve->SetLimits(VekCrvLimits(param, limits.GetHigh()));
    // The run code reports identity, not equality: 1 means that the tool's guide is a second
    // curve.
    return tool->guide == curve ? 0 : 1;
  }

 private:
  VekCurve* curve;
  Step* tool;
  VekCrvParam param;
};

VekOzmOperator* LoadStep(VekOzmStream& stream, short, short) {
  VekGeometry* guide = nullptr;
  stream.ReadGeometryZ9(&guide, 1);
  return new Step(static_cast<VekCurve*>(guide));
}

VekOzmOperator* LoadAdvance(VekOzmStream& stream, short, short) {
  VekSoftwareConfiguration* configuration = nullptr;
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  VekExtOzmReplay* tool = VekExtOzmReplay::VekLoadOzmReplay(stream);
  if (!tool) return nullptr;
  // Hands the tool to the replay context for deletion, because Advance keeps a plain pointer to
  // the Step and does not delete it.
  stream.GetReplayContext()->AddToolsToDelete(tool);
  VekGeometry* geometry = nullptr;
  stream.ReadGeometryZ9(&geometry, 1);
  lastLoaded = geometry;
  auto* curve = static_cast<VekCurve*>(geometry);
  VekCrvParam start;
  stream.ReadCrvParam(start, curve);
  auto* op = new Advance(curve, static_cast<Step*>(tool->GetOperator()), start);
  VekExtGeoOperator::SetConfig(op, configuration, 0);
  return op;
}

struct Loaders {
  // Runs during static initialization through the object declared below. Each name is VekLoad
  // followed by the text that GetOperatorId returns.
  Loaders() {
    VekRegisterEntryPoint("VekPelmora", "VekLoadStep", reinterpret_cast<void*>(&LoadStep));
    VekRegisterEntryPoint("VekPelmora", "VekLoadAdvance", reinterpret_cast<void*>(&LoadAdvance));
  }
} loaders;

}  // namespace

TEST(OperatorsGeometry, ComesBackWithItsSupportsOnceAndWithEveryBit) {
  const Container source;
  VekPlane* plane = source.factory->CreatePlane(VekMathPoint(1, 2, 3), VekMathPoint(4, 2, 3), VekMathPoint(1, 9, 4));
  const VekSurParam corners[3] = {plane->CreateParam(0.1, 0.2), plane->CreateParam(7, 1. / 3),
                                  plane->CreateParam(3, 5)};
  VekGeometry* curves[3] = {source.factory->CreatePLine(corners[0], corners[1], plane), nullptr,
                            source.factory->CreatePLine(corners[1], corners[2], plane)};
  const VekCrvLimits limits = static_cast<VekCurve*>(curves[0])->GetLimits();
  VekOzmStream out;
  // The block holds the first record of curves[0], and later writes name the same curve again.
  // Reading must therefore cope with a curve whose first record lies in a block that was skipped.
  out.OpenWriteStreamHeader(1, "Skipped");
  out.WriteGeometryZ9(curves, 1, "First");
  out.CloseWriteStreamHeader();
  out.WriteGeometryZ9(curves, 3, "All");
  out.WriteGeometryZ9(curves, 1, "Again");
  out.WriteSurParam(corners[1], plane);
  out.WriteCrvLimits(limits, static_cast<VekCurve*>(curves[0]));
  out.WriteSurLimits(VekSurLimits(), plane);
  const std::vector<char> bytes = GetBytes(out);

  for (const bool skips : {false, true}) {
    VekOzmStream in(bytes.data(), bytes.size());
    VekGeometry *first = nullptr, *read[3], *again = nullptr;
    in.OpenReadStreamHeader(1, "");
    if (!skips) in.ReadGeometryZ9(&first, 1);
    in.CloseReadStreamHeader();
    in.ReadGeometryZ9(read, 3);
    in.ReadGeometryZ9(&again, 1);
    const Container copy(in.GetFactory());
    EXPECT_EQ(again, read[0]);
    EXPECT_TRUE(skips || first == read[0]);
    EXPECT_EQ(read[1], nullptr);
    auto* line = static_cast<VekPCurve*>(read[0]);
    VekSurface* support = line->GetSurface();
    EXPECT_EQ(support, static_cast<VekPCurve*>(read[2])->GetSurface());
    EXPECT_EQ(line->GetPersistentTag(), curves[0]->GetPersistentTag());
    // One plane and two lines; a support read twice would make four.
    EXPECT_EQ(copy.factory->GetNumberOfObjects(), 3);
    VekSurParam param;
    VekCrvLimits readLimits;
    // Starts out with real limits, so that IsEmpty can hold below only if the read replaced them.
    VekSurLimits undefined(corners[0], corners[1]);
    in.ReadSurParam(param, support);
    in.ReadCrvLimits(readLimits, line);
    in.ReadSurLimits(undefined, support);
    EXPECT_EQ(param, corners[1]);  // equality is exact
    EXPECT_EQ(param.GetReference(), support->GetParamReference());
    EXPECT_EQ(readLimits, limits);
    EXPECT_TRUE(undefined.IsEmpty());
  }
}

TEST(OperatorsGeometry, KnotsOfAnAlteredRecordAreRefused) {
  constexpr int kHuge = std::numeric_limits<int>::max();
  // The first row is sound: degree 3 with multiplicity 4 at knots 1 and 2. Each other row alters
  // one value: a huge degree, a negative initial degree, a huge offset, degree 0, or a last knot
  // equal to the first.
  const struct {
    int heads[5];  // degree, initial degree, periodic, offsets
    double last;
    bool isSound;
  } cases[] = {{{3, 3, 0, 0, 0}, 2, true},      {{kHuge, 3, 0, 0, 0}, 2, false}, {{3, -1, 0, 0, 0}, 2, false},
               {{3, 3, 0, kHuge, 0}, 2, false}, {{0, 3, 0, 0, 0}, 2, false},     {{3, 3, 0, 0, 0}, 1, false}};
  for (const auto& c : cases) {
    const int multiplicities[2] = {4, 4};
    const double knots[2] = {1, c.last};
    VekOzmStream out;
    out.WriteBoolean(1);
    out.WriteLong(c.heads, 5);
    out.WriteLong(2);
    out.WriteDouble(knots, 2);
    out.WriteLong(multiplicities, 2);
    const std::vector<char> bytes = GetBytes(out);
    VekOzmStream in(bytes.data(), bytes.size());
    VekKnotVector* read = nullptr;
    VekError* error = VekGuard([&] { in.ReadKnotVector(read); });
    const std::unique_ptr<VekKnotVector> owner(read);
    EXPECT_EQ(!error, c.isSound);
    EXPECT_EQ(read != nullptr, c.isSound);
    Flush(error);
  }
}

TEST(OperatorsGeometry, ScaleManagerGoesAfterTheMembersOfItsOperator) {
  // Static, like place below, because a local class and a lambda without captures cannot use
  // automatic variables of the test.
  static const char* last;
  struct Member {
    ~Member() { last = "member"; }
  };
  struct Scaled : VekOzmOperator {
    Scaled() : VekOzmOperator(nullptr) {}
    // Destroyed after the body of the Scaled destructor and before the base class, so a manager
    // that goes later must be discarded from the base class's side.
    Member member;
  };
  static char place;
  auto* const manager = reinterpret_cast<VekGeoQBRScaleManager*>(&place);
  const auto discard = [](VekGeoQBRScaleManager* left) {
    if (reinterpret_cast<char*>(left) == &place && std::string(last) == "member") last = "manager";
  };
  // The temporary dies at the end of this statement, so both destructions are done when last is
  // compared. The lambda writes "manager" only over "member", which turns the order into a value.
  Scaled().RequireExtensible()->SetDataForScaleManager(manager, nullptr, discard);
  EXPECT_STREQ(last, "manager");
  Scaled().RequireExtensible()->SetDataForScaleManager(manager, nullptr);  // kept by somebody else
  EXPECT_STREQ(last, "member");
}

TEST(OperatorsGeometry, ReplayIsValidUnlessTheResultChangedAndLeavesNothingBehind) {
  const TemporaryFolder folder;
  {
    const Container source;
    VekLine* line = source.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(3, 4, 0));
    VekSoftwareConfiguration* configuration = VekCreateSoftwareConfiguration();
    VekSetOzmLevel(configuration, 4321);
    Step step(line);
    Advance op(line, &step, line->GetLimits().GetLow());
    VekExtGeoOperator::SetConfig(&op, configuration, 4000);
    // WriteInput still asks for the configuration during Run, so the operator needs a hold of its
    // own once the test lets go here.
    VekSoftwareConfigurationRelease(configuration, nullptr);
    VekOzmReplayRecord::Arm(folder.path.c_str(), "Advance");
    EXPECT_EQ(op.Run(), 0);
    VekOzmReplayRecord::Arm(nullptr, nullptr);
  }
  ASSERT_EQ(liveOperators, 0);
  const std::string record = folder.Files().front();
  VekOzmOutput out;
  VekReplayResult result = VekReplayOzmRecord(record.c_str(), out, false);
  EXPECT_TRUE(result.loaded && result.valid);
  EXPECT_EQ(result.runCode, 0);  // the tool and the operator got one and the same curve
  EXPECT_EQ(liveOperators, 0);
  EXPECT_NE(VekOzmValidObject(lastLoaded), 0);  // its container was closed

  // The same record with a result that lies six resolutions beside.
  VekReplayFile file = VekReplayFile::Load(record.c_str());
  VekOzmStream in(file.output.data(), file.output.size());
  VekGeometry* geometry = nullptr;
  VekCrvParam param;
  in.ReadGeometryZ9(&geometry, 1);
  const Container container(in.GetFactory());
  in.ReadCrvParam(param, static_cast<VekCurve*>(geometry));
  // ValidateOutput accepts less than five resolutions, so a shift of six must fail although the
  // curve still agrees.
  param += 6 * container.factory->GetResolution();
  VekOzmStream altered;
  altered.WriteGeometryZ9(&geometry, 1);
  altered.WriteCrvParam(param, static_cast<VekCurve*>(geometry));
  const std::vector<char> bytes = GetBytes(altered);
  file.output.assign(bytes.begin(), bytes.end());
  ASSERT_TRUE(file.Save(record));
  result = VekReplayOzmRecord(record.c_str(), out, false);
  EXPECT_TRUE(result.loaded && !result.valid);
  EXPECT_EQ(liveOperators, 0);
}
