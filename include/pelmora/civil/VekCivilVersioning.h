#pragma once

#include "PelmoraExport.h"

// Some rules of civil curves have changed. Each function returns 1 when the newer rule applies, and 0 when the older
// one does; this is decided when the library is loaded. While debugging is available, developers switch a rule on by
// setting the environment variable CIVIL_R48_<name> to 1, and off by CIVIL_R48_<name>_OFF; the first query then lists
// all rules on the trace output.
class PELMORA_EXPORT VekCivilVersioning {
 public:
  static unsigned char IsActive_R48_CheckInputs() { return IsActive(kCheckInputs); }
  static unsigned char IsActive_R48_CubicParabolaAngle() { return IsActive(kCubicParabolaAngle); }
  static unsigned char IsActive_R48_CubicParabolaLengthRecognition() {
    return IsActive(kCubicParabolaLengthRecognition);
  }
  static unsigned char IsActive_R48_CubicParabolaFuncXYofL() { return IsActive(kCubicParabolaFuncXYofL); }
  static unsigned char IsActive_R48_SineHalfWaveDimTan() { return IsActive(kSineHalfWaveDimTan); }
  static unsigned char IsActive_R48_SineHalfWaveDimTanTSCST() { return IsActive(kSineHalfWaveDimTanTSCST); }
  static unsigned char IsActive_R48_MaxDomain() { return IsActive(kMaxDomain); }
  static unsigned char IsActive_R48_IR818547() { return IsActive(kIR818547); }
  static unsigned char IsActive_R48_ParametersCSC() { return IsActive(kParametersCSC); }
  static unsigned char IsActive_R48_CivilCurvePosition() { return IsActive(kCivilCurvePosition); }
  static unsigned char IsActive_R48_SineHalfWaveDimTanAngle() { return IsActive(kSineHalfWaveDimTanAngle); }
  static unsigned char IsActive_R48_InitPWJ() { return IsActive(kInitPWJ); }
  static unsigned char IsActive_R48_SolverCSC() { return IsActive(kSolverCSC); }
  static unsigned char IsActive_R48_PerfCSC() { return IsActive(kPerfCSC); }
  static unsigned char IsActive_R48_PerfCSC_Solve() { return IsActive(kPerfCSC_Solve); }
  static unsigned char IsActive_R48_LengthCSC() { return IsActive(kLengthCSC); }
  static unsigned char IsActive_R48_NoEvaluatorOnPoint_TSC() { return IsActive(kNoEvaluatorOnPoint_TSC); }
  static unsigned char IsActive_R48_IR894848() { return IsActive(kIR894848); }
  static unsigned char IsActive_R48_ThetaSpiralCheckInputsCSC() { return IsActive(kThetaSpiralCheckInputsCSC); }
  static unsigned char IsActive_R48_InitLengthPWJ() { return IsActive(kInitLengthPWJ); }
  static unsigned char IsActive_R48_TSCST_RespectInputs() { return IsActive(kTSCST_RespectInputs); }
  static unsigned char IsActive_R48_TSCST_CorrectR() { return IsActive(kTSCST_CorrectR); }
  static unsigned char IsActive_R48_TSCST_ConfusedEndPoints() { return IsActive(kTSCST_ConfusedEndPoints); }
  static unsigned char IsActive_R48_MigrationCSC() { return IsActive(kMigrationCSC); }
  static unsigned char IsActive_R48_MigrationCSC_FL() { return IsActive(kMigrationCSC_FL); }
  static unsigned char IsActive_R48_MigrationANGLE() { return IsActive(kMigrationANGLE); }
  static unsigned char IsActive_R48_ProtectPtPtDir() { return IsActive(kProtectPtPtDir); }
  static unsigned char IsActive_R48_SolverInit() { return IsActive(kSolverInit); }
  static unsigned char IsActive_R48_TSCST_FreeRadiusSelfIntersection() {
    return IsActive(kTSCST_FreeRadiusSelfIntersection);
  }

 protected:
  VekCivilVersioning() = default;

 private:
  enum Flag {
    kCheckInputs,
    kCubicParabolaAngle,
    kCubicParabolaLengthRecognition,
    kCubicParabolaFuncXYofL,
    kSineHalfWaveDimTan,
    kSineHalfWaveDimTanTSCST,
    kMaxDomain,
    kIR818547,
    kParametersCSC,
    kCivilCurvePosition,
    kSineHalfWaveDimTanAngle,
    kInitPWJ,
    kSolverCSC,
    kPerfCSC,
    kPerfCSC_Solve,
    kLengthCSC,
    kNoEvaluatorOnPoint_TSC,
    kIR894848,
    kThetaSpiralCheckInputsCSC,
    kInitLengthPWJ,
    kTSCST_RespectInputs,
    kTSCST_CorrectR,
    kTSCST_ConfusedEndPoints,
    kMigrationCSC,
    kMigrationCSC_FL,
    kMigrationANGLE,
    kProtectPtPtDir,
    kSolverInit,
    kTSCST_FreeRadiusSelfIntersection,
    kFlags
  };
  static unsigned char IsActive(Flag flag);
  static void PrintOneTime();
};
