#pragma once

// Names of the attributes that callers reach through constants. Solvers accept the constants' own names as well.
inline constexpr const char* AttrFunctionXLimitValue = "LimitValue";
inline constexpr const char* AttrFunctionXAbsoluteExtremum = "AbsoluteExtremum";
inline constexpr const char* AttrFunctionXInteriorExtremum = "InteriorExtremum";
inline constexpr const char* AttrFunctionXSamplingPoints = "SamplingPoints";
inline constexpr const char* AttrFunctionXAbsoluteTolerance = "AbsoluteTolerance";
inline constexpr const char* AttrFunctionXDiscretizationMethod = "DiscretizationMethod";
inline constexpr const char* AttrSystemSamplingPoints = "SamplingPoints";
inline constexpr const char* AttrSystemNoSingularityTreatment = "NoSingularityTreatment";
inline constexpr const char* AttrSystemLightSingularityTreatment = "LightSingularityTreatment";
inline constexpr const char* AttrStopParam = "StopParam";
