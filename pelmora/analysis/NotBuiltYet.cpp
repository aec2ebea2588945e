// What the makers of this family answer for operators that do not exist yet: an error with the name of the class.
// The definitions are weak: delete the line of a class when its own maker comes.

#include "VekFactoryTools.h"
#include "pelmora/factories/AnalysisFactories.h"
