/*
 * Checks the records that a clash writes of its input and its results. Results are written to a
 * byte stream and compared with what is written or computed again, while records of older layouts
 * are put together by hand, field by field, and given to ValidateOutput or to the loader. The
 * tests have to keep exactly the field order of each version, since each read takes whatever comes
 * next in the stream.
 */
#include <gtest/gtest.h>

#include <map>
#include <string>

#include "CurvedBodies.h"
#include "ReplayChecks.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/clash/VekClash2DClashRegion.h"
#include "pelmora/clash/VekClashRegionPenetrationOption.h"
#include "pelmora/clash/VekClashRegionSegmentationOption.h"

extern "C" VekOzmOperator* VekLoadVekClash2D(VekOzmStream& stream, short levelOfRuntime, short version);

namespace {

// Lines, circles and free curves that overlap, abut and touch.
void Fill(CurvedBodies& model, VekClash2D& clash) {
  // Each row is x, y and turn of one body. The last two are discs of radius 8 around (60, 0) and
  // (76, 0), so they touch in (68, 0) alone: 60 + 8 = 76 - 8.
  const double places[][3] = {{0, 0, 0}, {6, 3, 0.4}, {30, 0, 0}, {30, 9, 2}, {60, 0, 0}, {76, 0, 0}};
  for (int i = 0; i < 6; ++i) {
    const double *p = places[i], c = std::cos(p[2]), s = std::sin(p[2]);
    const VekMathTransformation2D placement(VekMath2x2Matrix(c, -s, s, c), VekMathVector2D(p[0], p[1]));
    const int kind = i < 4 ? i : 0;
    ASSERT_TRUE(clash.AddBody(model.MakeBody(model.MakeLoop(kind, 8, model.plane)), i + 1, &placement, 1, true));
  }
}

}  // namespace

TEST(ClashRecords, AreReplayedAtAnyScale) {
  for (const bool isSegmented : {false, true})
    CheckReplay("VekClash2D", [&](bool first) {
      CurvedBodies model;
      auto clash = model.Make();
      Fill(model, *clash);
      const VekClashRegionSegmentationOption option(0.1, 0.3);
      if (isSegmented) clash->SetOption(&option);
      // Only body 2 is placed differently between the two kinds of call, by 1 in x. The discs that
      // touch are bodies 5 and 6, so one clash point is expected either way.
      const VekMathTransformation2D aside(VekMath2x2Matrix(), VekMathVector2D(first ? 0 : 1, 0));
      clash->SetBodyTransformation(2, &aside, 1);
      clash->RequestContainmentData(true);
      clash->Run();
      EXPECT_EQ(clash->GetNumberOfClashPoints(), 1);
    });
}

TEST(ClashRecords, HoldRegionsThatTheCallerDeleted) {
  CurvedBodies model;
  auto clash = model.Make();
  Fill(model, *clash);
  clash->Run();
  const auto write = [&] {
    VekOzmStream out;
    clash->WriteOutput(out);
    std::vector<unsigned char> bytes(out.GetLength());
    out.GetMemoryCopy(bytes.data(), bytes.size());
    return bytes;
  };
  const std::vector<unsigned char> before = write();
  // Without a region the loop below would delete nothing, and equal bytes would prove nothing.
  ASSERT_GT(clash->GetNumberOfRegions(), 0);
  VekClash2DClashRegion* region = nullptr;
  // The caller owns what GetRegion hands out. The delete is the loop's last step, so it runs after
  // the region was fetched and before the next one replaces the pointer.
  for (clash->BeginningRegion(); clash->NextRegion(); delete region) ASSERT_TRUE(clash->GetRegion(region));
  EXPECT_EQ(write(), before);
  VekOzmStream saved(before.data(), before.size());
  EXPECT_TRUE(clash->ValidateOutput(saved, VekOzmOutput::GetOut(), 8));
}

// Results of older records hold less, and parameters with the arcs of their curves.
TEST(ClashRecords, OldResultsAreCompared) {
  CurvedBodies model;
  const std::vector<VekPCurve*> loops[] = {model.MakeLoop(0, 8, model.plane), model.MakeLoop(2, 8, model.plane)};
  auto clash = model.Make();
  std::map<int, const VekPCurve*> curves;  // by the tags of their edges
  const VekMathTransformation2D aside(VekMath2x2Matrix(), VekMathVector2D(5, 3));
  for (int i = 0; i < 2; ++i) {
    VekBody* const body = model.MakeBody(loops[i]);
    for (int k = 1; k <= body->GetDomain(1)->GetNumberOfCells(); ++k) {
      short orientation;
      VekCell* const cell = body->GetDomain(1)->GetCell(k, &orientation);
      if (cell->IsATypeOf(VekEdge::kType))
        curves[static_cast<int>(cell->GetPersistentTag())] =
            static_cast<const VekPCurve*>(static_cast<VekEdge*>(cell)->GetCurve());
    }
    ASSERT_TRUE(clash->AddBody(body, i, i ? &aside : nullptr, 1, true));
  }
  clash->Run();
  // The rewriting below reads one list of borders, and so needs exactly one region.
  ASSERT_EQ(clash->GetNumberOfRegions(), 1);
  VekOzmStream written;
  clash->WriteOutput(written);
  std::vector<unsigned char> bytes(written.GetLength());
  written.GetMemoryCopy(bytes.data(), bytes.size());

  for (const int version : {2, 5})
    for (const double shift : {0., 0.5}) {
      SCOPED_TRACE(version);
      VekOzmStream now(bytes.data(), bytes.size()), old;
      // Passes one integer from the new record to the old one and returns it, so that fields which
      // stay the same are read and written in step.
      const auto copyLong = [&] {
        int value = 0;
        now.ReadLong(value), old.WriteLong(value);
        return value;
      };
      const auto read = [&] {
        double value = 0;
        now.ReadDouble(value);
        return value;
      };
      copyLong(), copyLong();  // classification, regions
      for (int n = copyLong(); n > 0; --n) {
        const VekPCurve* const curve = curves.at(copyLong());
        // Both ends move by the same amount: with a shift of 0.5 the old record keeps its layout
        // but tells another piece of the curve, and has to be refuted.
        const double low = read() + shift, high = read() + shift;
        old.WriteCrvLimits(VekCrvLimits(low, high, curve->GetParamReference()), curve);
      }
      if (version == 5) {
        for (int n = copyLong(); n > 0; --n) {
          // Braces evaluate from left to right, so that both tags are read in order before the two
          // parameters that belong to them.
          const int tags[] = {copyLong(), copyLong()};
          for (const int tag : tags) old.WriteCrvParam(curves.at(tag)->CreateParam(read()), curves.at(tag));
        }
        old.WriteLong(0);  // no depths
      }
      old.WriteLong(0);  // no points
      std::vector<unsigned char> record(old.GetLength());
      old.GetMemoryCopy(record.data(), record.size());
      VekOzmStream saved(record.data(), record.size());
      EXPECT_EQ(clash->ValidateOutput(saved, VekOzmOutput::GetOut(), version) != 0, shift == 0);
    }
}

// Older records say less: what they lack has the value that it had then.
TEST(ClashRecords, OfOldVersionsAreRead) {
  CurvedBodies model;
  VekGeometry* bodies[2] = {model.MakeBody(model.MakeLoop(0, 5, model.plane)),
                            model.MakeBody(model.MakeLoop(1, 5, model.plane))};
  // A depth of 9 is written from version 4 on, so version 1 has to give 0. Tags are written from
  // version 5 on; before that, the bodies get 0 and 1. The empty tags of the last case are equal,
  // which marks a record that must not load.
  const struct {
    short version;
    const char* option;
    int tags[2];
    double depth;
  } cases[] = {{1, "", {0, 1}, 0},
               {4, "", {0, 1}, 9},
               {6, "", {7, 3}, 9},
               {8, "VekClashRegionPenetrationOption", {7, 3}, 9},
               {8, "VekClashRegionOtherOption", {}, 0}};
  for (const auto& one : cases) {
    SCOPED_TRACE(one.version);
    VekOzmStream out;
    out.WriteBoolean(0), out.WriteDouble(0.5);  // no configuration; the tolerance
    if (one.version > 7) out.WriteBoolean(1);
    if (one.version >= 7) out.WriteLong(1), out.WriteString(one.option), out.WriteBoolean(1);
    if (one.version >= 4) out.WriteDouble(9);
    out.WriteLong(2), out.WriteGeometryZ9(bodies, 2);
    out.WriteShort(1), out.WriteShort(1), out.WriteBoolean(1), out.WriteBoolean(0);
    if (one.version >= 5) out.WriteLong(7), out.WriteLong(3), out.WriteLong(0);
    const double placement[] = {1, 0, 0, 1, 2, 0};
    for (int i = 0; i < 2 && one.version >= 2; ++i) out.WriteDouble(placement, 6);

    std::vector<unsigned char> bytes(out.GetLength());
    out.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream in(bytes.data(), bytes.size());
    std::unique_ptr<VekClash2D> clash(static_cast<VekClash2D*>(VekLoadVekClash2D(in, 1, one.version)));
    const bool isKnown = one.tags[0] != one.tags[1];
    ASSERT_EQ(clash != nullptr, isKnown);
    if (!isKnown) continue;
    EXPECT_EQ(clash->GetTolerance(), 0.5);
    EXPECT_EQ(clash->GetMaxPenetrationDepth(), one.depth);
    EXPECT_EQ(clash->IsContainmentDataRequested(), one.version > 7);
    EXPECT_TRUE(clash->IsBodyActive(one.tags[0]));
    EXPECT_FALSE(clash->IsBodyActive(one.tags[1]));
    // The second of the booleans written above left this body inactive; the run needs both bodies
    // for its one region.
    EXPECT_TRUE(clash->ActivateBody(one.tags[1]));
    clash->Run();
    EXPECT_EQ(clash->GetNumberOfRegions(), 1);
    // The clash goes before the container that its bodies were read into.
    clash.reset();
    VekCloseOzmContainer(in.GetFactory());
  }
}
