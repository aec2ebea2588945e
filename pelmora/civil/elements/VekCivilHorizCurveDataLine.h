/*
 * Declares the data of transitions that leave a straight line, each class covering one way of
 * fixing them in the plane. The base class does the solving and builds the evaluator, while the
 * derived classes supply a frame of point, direction and side through GetPositionInt. Two of them
 * take the known values as inputs together with such a frame. The other two hand no values to the
 * base constructor and override Run, because their input is geometry alone. Read rebuilds an
 * object from a record, and Clone copies it.
 */
#pragma once

#include "VekCivilHorizCurveDataImp.h"

// Transitions that start straight. Any two of the five values are enough.
class VekCivilHorizCurveDataLine : public VekCivilHorizCurveDataImp {
 public:
  // The classes below do not override this, only IsA, so a kind query on them is answered here.
  int IsAKindOf(const char* name) const override;
  // Callers that know only the base interface come through here and get the evaluator that is not
  // marked as accurate.
  long CreateEvaluator(VekBasis2DCurveEvaluator*& evaluator) const override {
    return CreateEvaluator(evaluator, false);
  }
  // A cubic parabola keeps whether it was built from accurate data.
  long CreateEvaluator(VekBasis2DCurveEvaluator*& evaluator, bool accurate) const;

 protected:
  using VekCivilHorizCurveDataImp::VekCivilHorizCurveDataImp;
  // Protected, since it is one step within the computation that the base class drives.
  CheckParamValue Solve() override;

 private:
  // Hands its results back through the two references; being const, it leaves the stored values
  // for the caller to update.
  CheckParamValue SolveLengthAndRadius(double& length, double& radius) const;
};

// From a point along a direction, to a side.
class VekCivilHorizCurveDataLineParams : public VekCivilHorizCurveDataLine {
 public:
  VekCivilHorizCurveDataLineParams(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                   VekCivilCurveType type, const VekCivilHorizParamSet& inputs,
                                   const VekMathPoint2D& point, const VekMathVector2D& direction,
                                   const VekMathVector2D& side)
      : VekCivilHorizCurveDataLine(configuration, tolerance, type, inputs), frame_{point, direction, side} {}
  // Data must have the constructor used below, which VekCivilHorizCurveDataPtDirEnd gets by
  // inheriting it. The same record layout thus serves both classes, and the caller owns the object
  // returned.
  template <class Data>  // this class, or the next one
  static VekCivilHorizCurveDataImp* Read(const Record& record) {
    // The items go into locals first because the order in which constructor arguments are
    // evaluated is not fixed, while the stream must be read as point, direction, side.
    const VekMathPoint2D point = record.ReadPoint();
    const VekMathVector2D direction = record.ReadVector(), side = record.ReadVector();
    // The tolerance is dereferenced unchecked, so the context of the record must carry one.
    return new Data(record.context.configuration, *record.context.tolerance, record.type, record.inputs, point,
                    direction, side);
  }

  const char* IsA() const override { return "VekCivilHorizCurveDataLineParams"; }
  // Each concrete class needs its own Clone; an inherited one would copy only the parent part and
  // return an object of the wrong class.
  VekCivilHorizCurveDataImp* Clone() const override { return new VekCivilHorizCurveDataLineParams(*this); }
  bool GetInputData_Line(VekMathPoint2D& point, VekMathDirection2D& direction) const override;
  void Visualize(VekGeoFactory* factory, const VekSurface* plane) const override;

 protected:
  // The stored frame is already the one asked for, so this cannot fail and needs no solved values.
  bool GetPositionInt(Frame& frame) const override {
    frame = frame_;
    return true;
  }
  void StreamInputs(VekOzmStream& stream) const override;
  void DumpData(VekOzmOutput& out) const override;

 private:
  // In VekCivilHorizCurveDataPtDirEnd the same field describes the end of the transition instead
  // of its start.
  Frame frame_;
};

// Defined by its end: the point, the tangent there, and the side on which the centre of the end circle lies.
class VekCivilHorizCurveDataPtDirEnd : public VekCivilHorizCurveDataLineParams {
 public:
  using VekCivilHorizCurveDataLineParams::VekCivilHorizCurveDataLineParams;
  const char* IsA() const override { return "VekCivilHorizCurveDataPtDirEnd"; }
  VekCivilHorizCurveDataImp* Clone() const override { return new VekCivilHorizCurveDataPtDirEnd(*this); }
  // The stored point and tangent belong to the end, so there is no input line to report, and the
  // inherited answer would present them as one.
  bool GetInputData_Line(VekMathPoint2D&, VekMathDirection2D&) const override { return false; }

 protected:
  // The inherited version would return the end frame unchanged, so it has to be replaced here.
  bool GetPositionInt(Frame& frame) const override;
};

// From a point along a direction through another point.
class VekCivilHorizCurveDataPtPtDir : public VekCivilHorizCurveDataLine {
 public:
  // No parameter set is passed on, so the object starts without any known value; only the two
  // points and the tangent describe it.
  VekCivilHorizCurveDataPtPtDir(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                VekCivilCurveType type, const VekMathPoint2D& start, const VekMathVector2D& tangent,
                                const VekMathPoint2D& end)
      : VekCivilHorizCurveDataLine(configuration, tolerance, type), start_(start), tangent_(tangent), end_(end) {}
  static VekCivilHorizCurveDataImp* Read(const Record& record);

  const char* IsA() const override { return "VekCivilHorizCurveDataPtPtDir"; }
  VekCivilHorizCurveDataImp* Clone() const override { return new VekCivilHorizCurveDataPtPtDir(*this); }
  CheckParamValue Run() override;
  void Visualize(VekGeoFactory* factory, const VekSurface* plane) const override;

 protected:
  bool GetPositionInt(Frame& frame) const override;
  void StreamInputs(VekOzmStream& stream) const override;
  void DumpData(VekOzmOutput& out) const override;

 private:
  VekMathPoint2D start_;
  VekMathVector2D tangent_;
  VekMathPoint2D end_;
};

// From a line to a circle, both in place.
class VekCivilHorizCurveDataLineCircle : public VekCivilHorizCurveDataLine {
 public:
  // As above, the base gets no values: length and the rest have to follow from the positions of
  // the line and the circle.
  VekCivilHorizCurveDataLineCircle(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                   VekCivilCurveType type, const VekMathPoint2D& origin,
                                   const VekMathVector2D& direction, const VekMathPoint2D& centre, double radius)
      : VekCivilHorizCurveDataLine(configuration, tolerance, type),
        origin_(origin),
        direction_(direction),
        centre_(centre),
        radius_(radius) {}
  static VekCivilHorizCurveDataImp* Read(const Record& record);

  const char* IsA() const override { return "VekCivilHorizCurveDataLineCircle"; }
  VekCivilHorizCurveDataImp* Clone() const override { return new VekCivilHorizCurveDataLineCircle(*this); }
  CheckParamValue Run() override;
  bool GetInputData_Line(VekMathPoint2D& point, VekMathDirection2D& direction) const override;
  // Overridden only by this class in the header, the one that has a circle among its inputs.
  bool GetInputData_Circle(bool first, VekMathPoint2D& centre, double& radius, int& orientation) const override;
  void Visualize(VekGeoFactory* factory, const VekSurface* plane) const override;

 protected:
  bool GetPositionInt(Frame& frame) const override;
  void StreamInputs(VekOzmStream& stream) const override;
  void DumpData(VekOzmOutput& out) const override;

 private:
  VekMathPoint2D origin_;
  // Given as a vector but kept as a direction, the type that GetInputData_Line hands out.
  VekMathDirection2D direction_;
  VekMathPoint2D centre_;
  double radius_;
};
