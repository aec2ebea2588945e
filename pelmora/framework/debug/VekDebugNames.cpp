/*
 * Gives the text names by which channels, flags, drawings, timers and tuning values are picked
 * from the environment. An entry's position is its index everywhere else, so the tables must keep
 * step with the enums in the header and with the numbers that callers pass: SSWI stands at 23
 * among the channels, SSINT_SurfSwap at 2 among the functions. A new name needs its count raised
 * too: an entry too many does not compile, while one too few leaves a null name that the reading
 * code would take for text.
 */
#include "VekDebugNames.h"

// clang-format off

// The last channel has no name.
const char* const VekDebugNames::channels[kChannels] = {
    "EMPTY", "TIMER", "DENV", "STR", "UTILS", "GEOMETRY", "VREM", "MT", "MODEL", "KVEC", "XSCALE", "EXTCRV",
    "EXTECRV", "EXTSUR", "CHK_ECRV", "CHK_SUR", "CONF_PTSPTS", "TCONF_CC", "CONF_CC", "SSTG", "SSTG_Input",
    "SSTG_Output", "SSTG_InterpolPoints", "SSWI", "SSGEN", "SSINT", "PLSINT", "PPINT", "SSINT_MarchedPoints",
    "SSINT_InterpolPoints", "ASINT", "ASINT_SUBDIV", "ASINT_INT", "ASINT_FILTER", "ASINT_PROC", "SSVOB", "CSINT",
    "CSINT_MarchedPoints", "CCINT", "FIL", "SSINT_EQS", "SSINT_INTPL", "QVM", "QVM_OUT", "QVM_LIFE", "QVM_MEM",
    "QVM_VERSION", "QVM_MLK", "QVM_BLEND", "QVM_NURBS", "QVM_VIS", "MSINT", "MSINT_BACK", "MSINT_MEM",
    "MSINT_Output", "MSCUB", "MATH", "PCrvPCrvINT", "INC_PTCRV", "INC_PTSUR", "INC_PTMS", "DIST_PTSUR",
    "DIST_SURSUR", "SSSINT", "SSTAN", "APPROX", "CLASH2D", "CIVIL", "CIVIL_SOLVE", "CIVIL_EVAL", "CIVIL_APX",
    "CIVIL_TSCST", "CIVIL_ITF", "PROJ_CS", "PROJ_PTCRV", "PROJ_CPL", "INTCRVRED", "ECC", "LDCS", "WZF", "WZF_Res",
    "TWIST", "HOMOTOPY", "THINLOOPVSWP", ""};

// Matched as whole items of VremFunctions. Positions 2, 6 and 8 must not move, because the
// switches tie the three SurfSwap flags together by index.
const char* const VekDebugNames::functions[kFunctions] = {
    "TRACE_WARN_MakeAssert", "QBR_Exit", "SSINT_SurfSwap", "SSINT_ConeApex", "SSINT_DumpPrecision",
    "SSINT_NoCleanCurves", "SSGEN_SurfSwap", "SSGEN_LoopInitFilter", "SSWI_SurfSwap", "SSWI_TwoInitDeformation",
    "SSWI_SplitIntersectingCurves", "PPINT_AdmissibleTol", "PCrvPCrvINT_NoCleanPoints", "MSINT_NoBackwardsBackup",
    "MSINT_InitExitSwap", "MSINT_CurveThroughProjectedHelpPoints", "MSINT_OnBorder3D", "MSINT_InterpolModeTrue",
    "MSINT_InterpolModeFalse", "CSINT_AdvBox", "ASINT_OpKO_ForCaptureReplays", "SSINT_EQS_ValidateCubic_PerpTgt",
    "SSINT_EQS_ValidateCubic_ExtraRoots", "EXTECRV_ConsistentMarchInterpol", "QVM_Blend_NoSimplifySpine",
    "QVM_CreateOnInit", "CONF_CRVCRV_GeomPackReplays", "CONF_CRVCRV_SwapInputs", "CONF_PTSPTS_ForceOp"};

// Some names also occur among the channels but have an index of their own here: SSWI is 3 in this
// table and 23 in that one.
const char* const VekDebugNames::visuals[kVisuals] = {
    "ASINT_ALL", "ASINT_SUBDIV", "ASINT_FILTER", "SSWI", "SSGEN", "SSTG", "EXTCRV", "EXTSUR", "SSINT_MarchedPoints",
    "SSINT_InterpolPoints", "MSINT", "SSVOB", "CSINT", "CSINT_MarchedPoints", "CLASH2D_Regions", "CLASH2D_Boxes",
    "CLASH2D_PenData", "QVM_INT_Extrap", "QVM_Ozm_CreateCurve", "QVM_Ozm_CreateSurf", "CIVIL_APX", "FIL_Init",
    "FIL_Piece", "FIL_RadiusLaw", "FIL_Cutter", "FIL_Computer", "FIL_G1Def", "FIL_PointingDeform"};

// The name also goes to the VekGeoOpTimer that the state makes for that index.
const char* const VekDebugNames::timers[kTimers] = {
    "EMPTY", "QVM", "QVM_GLOBAL", "CIVIL", "ASINT", "ASINT_INT", "ASINT_PROC"};

// Each name is an environment variable of its own. The flag decides how the text is parsed and
// which field is filled, so it must agree with the type the caller asks for: with true, "2.7" is
// stored as the integer 2 and the real stays 0; with false, the integer stays 0. A tuning read as
// VekBoolean uses the integer.
const VekDebugNames::Tuning VekDebugNames::tunings[kTunings] = {
    {"QVM_ExtrapSafetyFactor", false}, {"QVM_ExtrapActiveRegionSafetyFactor", false}, {"QVM_TolSmallNURBS", false},
    {"QVM_MemFreq", true}, {"QVM_InitSampleEval", true}, {"MSINT_MaxLoop", true}, {"MSINT_GenericFilletLimit",
    false}, {"MSINT_ExtrapolFrac", false}, {"MSINT_ExtendPercentVal_Inclusion", false},
    {"MSINT_ExtendPercentVal_Extrapolation", false}, {"MSINT_HelpPointOnCurve_MaxDistFactor", false},
    {"MSINT_SingularTangentAngleFactor", false}, {"MSINT_Propagate_TangentTol", false},
    {"SSTG_SmoothSharp_Singular", false}, {"SSINT_AnalyticPole_AngleTol", false}, {"SSGEN_LoopInitNumSamplePts",
    true}, {"SSGEN_MarchingSagFactor", false}, {"SSGEN_TolCCINT", false}, {"SSGEN_TolFilterCCINT", false},
    {"SSWI_InterOp_SecondOrderSingular", true}, {"SSWI_Default_SecondOrderSingular", true},
    {"SSWI_MinStep_SmallDomainFactor", false}, {"ASINT_MergeMaxIterations", true}, {"ASINT_MergeThresholdAngle",
    false}, {"ASINT_ApplyPointFilters", true}, {"ASINT_ApplyCurveFilters", true}, {"SSINT_EQS_CurvIsFlatThreshold",
    false}, {"SSINT_EQS_CurvIsSimilar", false}, {"SSINT_EQS_ThirdDerivIsNull", false},
    {"SSINT_EQS_ThirdDerivIsSimilar", false}, {"CLASH2D_ReplayCapturePenetrationData", true},
    {"CLASH2D_UseGenericIntersectors", true}, {"CLASH2D_TurnOffTaskBoxTest", true}, {"CLASH2D_ForceFilterBody1",
    true}, {"CLASH2D_ForceFilterBody2", true}, {"CIVIL_InitValueCSC", false}, {"CIVIL_Solver_Dump", false},
    {"CSINT_IsSingularAngularTol", false}, {"CSINT_SignatureTol", false}, {"CONF_CC_NumSamples", true},
    {"CSINT_IntersectLineTab_TolFactor", false}};
