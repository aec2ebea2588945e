// Records of the elements, by each way of making one.

#include <gtest/gtest.h>

#include <array>

#include "CivilReference.h"
#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCivilHorizCurveDataImp.h"
#include "VekMathInterval.h"
#include "VekOzmStream.h"
#include "pelmora/factories/CivilFactories.h"

namespace {

using Def = VekCivilCurveDef;

// Each way of making an element has a record name of its own and is run with the newest
// configuration and with none. The callables change a single value when other is set, so that the
// two runs differ in their input.
TEST(CivilElements, AreReplayed) {
  const TestModel model;
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  VekMathPoint2D origin;
  VekMathInterval domain;
  double length = 0, a = 0;
  VekCivilCurveEvaluator* made = nullptr;
  // Reads made by reference, so it takes over whatever the last call created and deletes it at
  // once. Without it each run would leave an evaluator behind.
  const auto keep = [&] { const CivilElement element(made); };
  for (VekSoftwareConfiguration* const configuration :
       {model.newest, static_cast<VekSoftwareConfiguration*>(nullptr)}) {
    SCOPED_TRACE(configuration ? "newest" : "oldest");
    const auto type = configuration ? VekCivilCurve_Bloss : VekCivilCurve_Clothoide;
    CheckReplay("VekComputeCivilCurveLineParams", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), VekMathVector2D(1, 1),
                                   VekMathVector2D(0, 1), other ? 90 : 80, 300, type, made);
      keep();
    });
    // The line runs at y = 4 and the centre lies 302 away from it, so the circle clears the line
    // by 2, or by 1.5 when other is set. A transition needs such a gap.
    CheckReplay("VekComputeCivilCurveLineCircle", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), VekMathVector2D(1, 0),
                                   VekMathPoint2D(500, 306), other ? 300.5 : 300, type, origin, length, a, made);
      keep();
    });
    // The centres are 167 apart, so the smaller circle lies inside the larger one with a gap of
    // 300 - 120 - 167 = 13, or 12 when other is set.
    CheckReplay("VekComputeCivilCurveCircleCircle", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), 300, CLOCKWISE,
                                   VekMathPoint2D(170, 4), other ? 121 : 120, type, origin, domain, a, made);
      keep();
    });
    // Here the point lies on the first circle, as 3 + 300 = 303, and the length is given instead
    // of being solved for.
    CheckReplay("VekComputeCivilCurveCircleCircleFL", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), 300, CLOCKWISE,
                                   VekMathPoint2D(303, 4), 120, VekCivilCurve_CircleCircleTransition{1},
                                   other ? 60 : 70, type, origin, domain, a, made);
      keep();
    });
    CheckReplay("VekComputeCivilCurveCircleParams", [&](bool other) {
      VekCreateCivilCurveEvaluator(tolerance, configuration, VekMathPoint2D(3, 4), 300, CLOCKWISE,
                                   VekMathPoint2D(303, 4), type, VekCivilCurveParam(Def::LENGTH, other ? 60 : 70),
                                   made);
      keep();
    });
  }
}

// A transition of length 80 to a radius of 300, as records held it over the years.
TEST(CivilElements, AreReadFromOlderRecords) {
  const TestModel model;
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  // The check reads from a second stream over a copy of the bytes, so it sees only what was
  // written. The copy has to live as long as that stream.
  const auto read = [](const auto& write, const auto& check) {
    VekOzmStream written;
    write(written);
    std::vector<char> bytes(written.GetLength());
    written.GetMemoryCopy(bytes.data(), bytes.size());
    VekOzmStream stream(bytes.data(), bytes.size());
    check(stream);
  };
  const auto writePlace = [](VekOzmStream& stream) {
    for (const VekMathVector2D& v : {VekMathVector2D(3, 4), VekMathVector2D(1, 0), VekMathVector2D(0, 1)})
      stream.WriteVector2D(v);
  };
  // One version for each layout: before 3 the results come ahead of the place and without a
  // status, from 3 they follow both, and from 5 the values are packed in another way.
  for (const int version : {2, 4, 9}) {
    SCOPED_TRACE(version);
    // Before version 5 each value is followed by a flag that tells whether it was given. From 5 on
    // there is a count first, then a flag for each value, and only a given one adds a second flag
    // and its number. The values 0, 300, 80, 0, 0 then become 5, false, true, false, 300, true,
    // false, 80, false, false.
    const auto writeValues = [&](VekOzmStream& stream, const std::array<double, 5>& values) {
      if (version >= 5) stream.WriteLong(5);
      for (const double value : values) {
        if (version < 5) stream.WriteDouble(value);
        stream.WriteBoolean(value != 0);
        if (version < 5 || value == 0) continue;
        stream.WriteBoolean(false);
        stream.WriteDouble(value);
      }
    };
    const auto writeResults = [&](VekOzmStream& stream) {
      writeValues(stream, {24000, 300, 80, 80 / 600.0, 0.888});
      stream.WriteDouble(0);
      stream.WriteDouble(80);
    };
    read(
        [&](VekOzmStream& stream) {
          stream.WriteLong(version);
          stream.WriteString("VekCivilHorizCurveDataPtDir");
          writeValues(stream, {0, 300, 80, 0, 0});
          stream.WriteLong(VekCivilCurve_Bloss);
          if (version < 3) writeResults(stream);
          writePlace(stream);
          if (version < 3) return;
          stream.WriteLong(Def::IsOK);
          writeResults(stream);
        },
        [&](VekOzmStream& stream) {
          const std::unique_ptr<VekCivilCurveDataImp> data(
              VekCivilCurveDataImp::UnStream(stream, model.newest, tolerance, nullptr));
          ASSERT_TRUE(data);
          double a2 = 0, length = 0;
          static_cast<VekCivilHorizCurveDataImp&>(*data).GetParams(&a2, &length, nullptr, nullptr, nullptr);
          EXPECT_EQ(a2, 24000);
          EXPECT_EQ(length, 80);
        });
  }
  read(
      [&](VekOzmStream& stream) {
        stream.WriteString("VekClothoideEvaluator");
        stream.WriteDouble(10);
        stream.WriteDouble(70);
        stream.WriteLong(VekCivilCurve_Clothoide);
        writePlace(stream);
        stream.WriteDouble(80);
        stream.WriteDouble(300);
        stream.WriteBoolean(true);
      },
      [&](VekOzmStream& stream) {
        VekCivilCurveEvaluatorImp* made = nullptr;
        ASSERT_EQ(VekReadCivilCurveEvaluator(stream, nullptr, made, tolerance, model.newest), S_OK);
        const CivilElement element(made);
        EXPECT_EQ(element.start, 10);
        // The domain stops at 70, short of the full length of 80, so the curvature there is 70 /
        // (80 * 300) and not yet 1 / 300.
        EXPECT_NEAR(element.End().curvature, 70 / 24000.0, 1e-12);
      });
}

}  // namespace
