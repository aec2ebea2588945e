#pragma once

// How an extension of a surface is asked for.
struct VekExtrapolSurfaceTypes {
  enum VekSurfaceSide {
    LowU = 1,
    HighU,
    LowV,
    HighV,
    LowULowV,
    HighULowV,
    LowUHighV,
    HighUHighV,
    BothU,
    BothV,
    AllSides
  };
  // What the two numbers of the extension are: lengths in space along u and v, or differences of parameters.
  enum VekExtrapolVectForm { LengthForm = 0, ParameterForm = 1, InnerLengthForm = 2 };
};
