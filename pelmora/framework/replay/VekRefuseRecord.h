#pragma once

class VekOzmOperator;

// What a loader does with a record of a level or version that it does not know: a line on the standard trace output,
// and null. The second form is for loaders that look at the level alone.
VekOzmOperator* VekRefuseRecord(short levelOfRuntime, short versionOfStream);
VekOzmOperator* VekRefuseRecord(short levelOfRuntime);
