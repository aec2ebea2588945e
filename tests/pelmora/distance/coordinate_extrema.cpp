// The least and greatest coordinates of curves.
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "RandomCurves.h"
#include "TestModel.h"
#include "VekCurve.h"
#include "VekLine.h"
#include "pelmora/distance/VekExtremumCoordCrv.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

TEST(CoordinateExtrema, AreThoseOfADenseSearch) {
  TestModel model;
  RandomCurves random(model.factory, 11);
  // The first entry is a null curve with default limits, so the first group has a gap that the
  // search must pass over.
  std::vector<const VekCurve*> curves{nullptr};
  std::vector<VekCrvLimits> limits(1);
  for (const std::string& kind : RandomCurves::Kinds()) {
    curves.push_back(random.Make(kind));
    VekCrvParam low, high;
    // The stretch from 0.1 to 0.8 of each curve leaves out both ends, so an extremum outside the
    // limits would be noticed.
    low.SetParam(0.1, curves.back()->GetLimits()), high.SetParam(0.8, curves.back()->GetLimits());
    limits.push_back(VekCrvLimits(low, high, 1));
  }
  using Search = VekExtremumCoordCrv;
  for (size_t first = 0; first < curves.size(); first += 4)
    for (int axis = 0; axis < 3; ++axis)
      for (const Search::MinMax kind : {Search::Minimum, Search::Maximum}) {
        // Groups hold four curves, and the last one takes what remains.
        const int count = int(std::min(curves.size() - first, size_t(4)));
        Search search(model.factory, model.newest, &curves[first], count, &limits[first], Search::X, Search::Minimum);
        // The search was created for the least x. What is set here has to replace both direction
        // and kind.
        search.SetSearch(Search::Direction(axis), kind);
        EXPECT_EQ(search.Run(), 0);
        // Turning the sign makes a greatest coordinate a least one, so that one comparison serves
        // both.
        const double sign = kind == Search::Minimum ? 1 : -1;
        double least = HUGE_VAL;
        for (size_t i = first; i < first + size_t(count); ++i)
          for (int k = 0; k <= 2000 && curves[i]; ++k) {
            VekCrvParam at;
            at.SetParam(k / 2000., limits[i]);
            least = std::min(least, sign * curves[i]->EvalPoint(at)[axis]);
          }
        int where;
        VekCrvParam param;
        search.GetPointSolution(where, param);
        // The index counts from the start of the group, hence the offset by first.
        const double found = sign * curves[first + size_t(where)]->EvalPoint(param)[axis];
        EXPECT_NEAR(sign * search.GetCoordinate(), found, 1e-9);
        // Samples can miss the extremum but cannot lie beyond it. The search may therefore be
        // better than they are, but not worse.
        EXPECT_LE(found, least + 1e-9) << first << " " << axis;
        double low, high;
        limits[first + size_t(where)].GetExtremities(low, high);
        EXPECT_TRUE(param.GetParam() >= low && param.GetParam() <= high) << first << " " << axis;
      }
}

TEST(CoordinateExtrema, TheFirstOfEqualCurvesIsNamedAndBadLimitsAreRefused) {
  TestModel model;
  // x runs from 5 to 9, so both entries reach the same maximum at their ends, and the tie has to
  // go to index 0.
  const VekCurve* const line = model.factory->CreateLine(VekMathPoint(5, 1, 2), VekMathPoint(9, 1, 2));
  const VekCurve* const lines[] = {line, line};
  VekCrvLimits limits[] = {line->GetLimits(), line->GetLimits()};
  VekExtremumCoordCrv search(model.factory, model.newest, lines, 2, limits, VekExtremumCoordCrv::X,
                             VekExtremumCoordCrv::Maximum);
  search.Run();
  int curve = -1;
  VekCrvParam param;
  search.GetPointSolution(curve, param);
  EXPECT_EQ(curve, 0);
  EXPECT_NEAR(line->EvalPoint(param)[0], 9, 1e-12);
  // The array is changed after the search was created, and the next Run must notice it. The limits
  // are thus read from the caller's array, which has to live as long as the search.
  limits[1] = VekCrvLimits(line->CreateParam(0), line->CreateParam(std::nan("")));
  EXPECT_THROW(search.Run(), VekGeoOpeInputError::ThrowSmartPtr);
}
